// Import: what every reader gets, and the guards that every reader uses.
//
// A reader is a free function that turns a Value of the input into an object of the document. It throws
// CDrvException when it cannot, and never reports. Most begin and end alike:
//
//   CPDFFontFile* readFontFile(Import& importer, const Value& value) {
//     MapSlot<CPDFFontFile> slot(importer, value);
//     if (slot.Known()) return slot.Known();
//     if (slot.IsCycle()) throw DEDIRO::CDrvException(kReadFailed);
//     auto& file = importer.context.doc.Create<CPDFFontFile>();
//     file.AttachBuffer(decodeStream(value.AsDict()));
//     return slot.Keep(file);
//   }
#pragma once

#include <cstdint>
#include <exception>
#include <memory>
#include <set>
#include <unordered_set>
#include <vector>

#include "foundation/errors.h"
#include "import/document/knowledge.h"
#include "import/document/pdf_file.h"
#include "import/file/copy_limit.h"

namespace Vidudi {

class CPDFPage;
class Context;

// Of all coordinates on a page.
struct PageScale {
  double scaleX = 1;
  double scaleY = 1;
};

// Where the pages of an input went: see import/document/page_copies.h.
struct PageCopies {
  struct Copy {
    int32_t index;  // in the input
    const CPDFPage* page;
  };
  std::vector<Copy> all;                  // also those that have been deleted
  ImportedSet::Pages pages;               // of all sets
  std::shared_ptr<ImportedSet> set;       // the current one
  std::shared_ptr<ImportedSet> repeated;  // inside it; null until a page comes again there
  size_t wholeFiles = 0;                  // the number of copies when the last whole file has come
  std::set<int32_t> templates;  // the indexes of pages that became templates, which the caller places
};

// What one document knows of one open input. It ends when either of them does.
struct TImportFileRec {
  ObjectMaps map;
  PageCopies copies = {.set = map.set};
  PageScale scale;  // of the last import
  bool catalogImported = false;
  std::unordered_set<const void*> pagesRead;
  uint64_t pageBytes = 0;     // that these have unpacked, each counted once
  uint64_t contentBytes = 0;  // the same with all that the running operation has unpacked
  int32_t lastError = 0;      // after which an import went on: something of the input is missing
};

// Lives for one import operation.
struct Import : PageScale {
  Import(Context& owner, const CPDFFile& input, TImportFileRec& known)
      : PageScale(known.scale), context(owner), file(input), record(known), map(known.map) {}

  // Whether any of these import flags is set.
  bool Wants(uint32_t anyOf) const { return flags & anyOf; }
  bool Wants2(uint32_t anyOf) const { return flags2 & anyOf; }

  // Also for what is imported later and leads to these pages.
  void SetScale(const PageScale& scale) {
    static_cast<PageScale&>(*this) = scale;
    record.scale = scale;
  }

  // Tells the caller of a failure after which the import goes on. 0 is none.
  void Report(int32_t code);

  // A record that a family of readers keeps beside the map, made on first use: "the layers have been read".
  template <class Record>
  Record& State() {
    return map.For<Record>().template RecordOf<Record>();
  }

  Context& context;
  const CPDFFile& file;
  TImportFileRec& record;
  ObjectMaps& map;
  std::shared_ptr<CopyLimit> copyLimit = std::make_shared<CopyLimit>(file.Contents().size());
  uint32_t flags = 0;
  uint32_t flags2 = 0;
  CPDFPage* targetPage = nullptr;  // receives annotations and fields; null when there is no page for them
  Value pageResources;             // of the page of the input that is being read
  uint32_t depth = 0;              // see Nesting
};

// One level of a reader that may come back to itself. Throws the code when the levels become too many.
class Nesting {
 public:
  explicit Nesting(Import& importer);
  Nesting(Import& importer, int32_t code);
  Nesting(const Nesting&) = delete;
  ~Nesting() { --depth_; }

 private:
  uint32_t& depth_;
};

// Throws for an object that has failed so often that the input is out to keep the readers busy.
void refuseAfterFailures(const ObjectMap::Entry& entry);

// The place of a value in the object map while a reader works on it, and one level of Nesting. Unless Keep is
// called the place is empty again afterwards. A direct value has no place: it is never known and never a
// cycle.
template <class T, class Role = T>
class MapSlot {
 public:
  MapSlot(Import& importer, const Value& value) : nesting_(importer), entry_(entryOf(importer, value)) {
    claim();
  }
  MapSlot(Import& importer, const Value& value, int32_t tooDeep)
      : nesting_(importer, tooDeep), entry_(entryOf(importer, value)) {
    claim();
  }
  ~MapSlot() {
    if (!isReader_) return;
    entry_.beingRead = false;
    if (kept_) return;
    entry_.object = nullptr;
    if (std::uncaught_exceptions() > exceptions_) ++entry_.failures;
  }

  // The object that was imported before, or that a reader further up has entered.
  T* Known() const { return static_cast<T*>(entry_.object); }
  // A reader further up is at work on this very object.
  bool IsCycle() const { return !isReader_ && entry_.beingRead; }

  // Makes the unfinished object known, for those that may refer to themselves.
  void Enter(T& object) { entry_.object = &object; }
  T* Keep(T* object) {
    entry_.object = object;
    kept_ = true;
    return object;
  }
  T* Keep(T& object) { return Keep(&object); }

 private:
  ObjectMap::Entry& entryOf(Import& importer, const Value& value) {
    return ObjectMap::HasPlace(value) ? importer.map.template For<Role>().map.template EntryOf<Role>(value)
                                      : direct_;
  }
  void claim() {
    if (entry_.object || entry_.beingRead) return;
    refuseAfterFailures(entry_);
    entry_.beingRead = true;
    isReader_ = true;
  }

  Nesting nesting_;
  ObjectMap::Entry direct_;
  ObjectMap::Entry& entry_;
  int exceptions_ = std::uncaught_exceptions();
  bool isReader_ = false;
  bool kept_ = false;
};

// Runs a reader whose failure costs only its own object. Returns 0 or the code; a fatal one is thrown on.
template <class Reader>
int32_t attempt(Reader&& read) {
  try {
    read();
    return 0;
  } catch (const DEDIRO::CDrvException& failure) {
    if (isFatal(failure.code())) throw;
    return failure.code();
  }
}

// The same, and the caller is told: of an error, or where no page is the worse for it, of a warning.
template <class Reader>
void reportFailure(Import& running, Reader&& read) {
  running.Report(attempt(read));
}
template <class Reader>
void warnOfFailure(Import& running, Reader&& read) {
  if (const int32_t code = attempt(read); code < 0) running.Report(withType(E_WARNING, code));
}

// Runs readers that copy what several of their objects share, under the operation's CopyLimit. They may pass
// over what they cannot read, so the caller is told here when the limit is reached.
template <class Reader>
void withCopyLimit(Import& running, Reader&& read) {
  if (running.file.GetCopyLimit()) return read();
  const bool wasExceeded = running.copyLimit->IsExceeded();
  const auto lift = [](const CPDFFile* file) { file->SetCopyLimit(nullptr); };
  const std::unique_ptr<const CPDFFile, decltype(lift)> limited(&running.file, lift);
  limited->SetCopyLimit(running.copyLimit.get());
  read();
  if (!wasExceeded && running.copyLimit->IsExceeded()) running.Report(kReadFailed);
}

}  // namespace Vidudi
