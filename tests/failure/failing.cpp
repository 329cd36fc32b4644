/*
 * Makes chosen allocations and writes fail and judges how a scene takes it. The replaced malloc,
 * calloc, realloc, fwrite and operator new ask fails(), which counts the uses of one resource and
 * compares them with the plan. play() sets that plan, runs a scene from creating the instance to
 * deleting it and reports errors, uses and file size. SurvivesFailures() first plays the scene
 * undisturbed, then counts its uses, then plays it again with failures at these places. Plan and
 * counter are global, so scenes have to run one after another.
 */
#include "failure/failing.h"

#include <cerrno>
#include <cstdio>
#include <cstdlib>
#include <filesystem>
#include <new>

#include "support/pdf_check.h"

namespace {

enum class Resource { None, Memory, Disk };

struct Plan {
  Resource resource = Resource::None;
  int64_t first = 0;  // the use that fails, from 1; 0 for none
  bool lasts = false;
};
Plan plan;
int64_t uses = 0;

// With first = 3 the third use fails and the fourth works again; if the failure lasts, the fourth
// fails too. With first = 0 uses are counted, but none fails.
bool fails(Resource resource) {
  if (resource != plan.resource) return false;
  ++uses;
  return plan.first > 0 && (plan.lasts ? uses >= plan.first : uses == plan.first);
}

struct Outcome {
  int errors = 0;
  int64_t uses = 0;
  uintmax_t size = 0;  // without compression it does not depend on random names
};

Outcome play(const std::function<void(IPDF*)>& scene, const std::string& path, const Plan& failure) {
  Outcome outcome;
  // A file from the run before would otherwise be measured as the result of this one.
  std::filesystem::remove(path);
  IPDF* pdf = rbpdfCreateInstance();
  rbpdfSetUseSystemFonts(pdf, false);
  rbpdfSetCompressionLevel(pdf, Vidudi::clNone);
  rbpdfSetOnErrorProc(pdf, &outcome, [](const void* data, int32_t, const char*, int32_t) {
    ++static_cast<Outcome*>(const_cast<void*>(data))->errors;
    return 0;
  });
  // Counting starts only now, so the instance and its settings are made without failures.
  uses = 0;
  plan = failure;
  rbpdfCreateNewPDFWfile(pdf, path.c_str());
  scene(pdf);
  if (rbpdfHaveOpenDoc(pdf)) rbpdfCloseFile(pdf);
  rbpdfDeleteInstance(pdf);
  // Ends the failures before the file is examined, since the library calls below may allocate as
  // well.
  plan = {};
  outcome.uses = uses;
  if (std::filesystem::exists(path)) outcome.size = std::filesystem::file_size(path);
  return outcome;
}

}  // namespace

// The linker leads the engine's calls of these functions here.
extern "C" {
// The linker's wrap option binds these names to the original functions.
void* __real_malloc(size_t size);
void* __real_calloc(size_t count, size_t size);
void* __real_realloc(void* block, size_t size);
size_t __real_fwrite(const void* data, size_t size, size_t count, FILE* file);

void* __wrap_malloc(size_t size) { return fails(Resource::Memory) ? nullptr : __real_malloc(size); }
void* __wrap_calloc(size_t count, size_t size) {
  return fails(Resource::Memory) ? nullptr : __real_calloc(count, size);
}
void* __wrap_realloc(void* block, size_t size) {
  return fails(Resource::Memory) ? nullptr : __real_realloc(block, size);
}
size_t __wrap_fwrite(const void* data, size_t size, size_t count, FILE* file) {
  if (!fails(Resource::Disk)) return __real_fwrite(data, size, count, file);
  // Looks to the caller like a full disk: nothing written, and the matching error number.
  errno = ENOSPC;
  return 0;
}
}

// malloc may answer a size of 0 with null, which would look like a failure, so one byte is
// requested.
void* operator new(size_t size, const std::nothrow_t&) noexcept { return __wrap_malloc(size ? size : 1); }
void* operator new(size_t size) {
  if (void* block = __wrap_malloc(size ? size : 1)) return block;
  throw std::bad_alloc();
}
void* operator new[](size_t size) { return operator new(size); }
void* operator new[](size_t size, const std::nothrow_t& tag) noexcept { return operator new(size, tag); }
// All forms of new above get their blocks from malloc, so all forms of delete have to give them to
// free.
void operator delete(void* block) noexcept { std::free(block); }
void operator delete(void* block, size_t) noexcept { std::free(block); }
void operator delete[](void* block) noexcept { std::free(block); }
void operator delete[](void* block, size_t) noexcept { std::free(block); }

testing::AssertionResult SurvivesFailures(const std::function<void(IPDF*)>& scene) {
  constexpr int64_t kMostRuns = 600;  // a longer scene is sampled
  const std::string path = TestFile("scene.pdf");
  const Outcome sound = play(scene, path, {});  // also makes the tables that are made once
  if (sound.errors > 0) return testing::AssertionFailure() << "the scene itself has errors";
  for (const Resource resource : {Resource::Memory, Resource::Disk}) {
    // A plan without a position fails nothing and just counts the uses.
    const int64_t count = play(scene, path, {resource}).uses;
    // With 500 uses the step is 1 and each is tried; with 1500 it is 1 + 2 = 3, which makes 500
    // positions.
    for (int64_t n = 1; n <= count; n += 1 + count / kMostRuns) {
      for (const bool lasts : {false, true}) {
        const Outcome outcome = play(scene, path, {resource, n, lasts});
        // A run is good if an error was reported or the file has its full size. A different size
        // without an error means that something was lost unnoticed.
        if (outcome.errors > 0 || outcome.size == sound.size) continue;
        return testing::AssertionFailure()
               << (resource == Resource::Memory ? "allocation " : "write ") << n << " of " << count
               << " failed" << (lasts ? " for good" : " once") << " in silence: " << outcome.size << " of "
               << sound.size << " bytes";
      }
    }
  }
  return testing::AssertionSuccess();
}
