#include "import/resources/resources.h"

#include <deque>
#include <string_view>
#include <vector>

#include "import/interactive/layers.h"
#include "import/resources/color_spaces.h"
#include "import/resources/fonts.h"
#include "import/resources/graphics_states.h"
#include "import/resources/patterns.h"
#include "import/resources/required.h"
#include "import/resources/xobjects.h"

namespace Vidudi {
namespace {

using DEDIRO::CBaseResource;

constexpr size_t kLongestName = 127;  // that PDF/A allows

struct ResourceKindRow {
  std::string_view key;
  CBaseResource* (*read)(Import&, const Value&);  // null: the entry is passed over
};

template <auto read>
CBaseResource* asResource(Import& importer, const Value& value) {
  return read(importer, value);
}

constexpr ResourceKindRow kResourceKinds[] = {
    {"/ColorSpace", asResource<readColorSpaceResource>},
    {"/ExtGState", asResource<readExtGState>},
    {"/Font", asResource<readFont>},
    {"/Pattern", asResource<readPattern>},
    {"/Properties", asResource<readPropertyList>},
    {"/Shading", asResource<readShading>},
    {"/XObject", readXObject},
};

// The dictionaries that wait to be read, and the entries of the map that count on them.
struct PendingResources {
  struct Job {
    Value resources;
    PageResources* target;
  };

  bool isBusy = false;
  std::deque<Job> jobs;
  std::vector<ObjectMap::Entry*> dependents;
};

// Ends the work on every way out.
class Batch {
 public:
  explicit Batch(PendingResources& pending) : pending_(pending) { pending_.isBusy = true; }
  Batch(const Batch&) = delete;
  ~Batch() {
    for (ObjectMap::Entry* entry : pending_.dependents) {
      entry->object = nullptr;
      ++entry->failures;
    }
    pending_.dependents.clear();
    pending_.jobs.clear();
    pending_.isBusy = false;
  }

  void Keep() { pending_.dependents.clear(); }

 private:
  PendingResources& pending_;
};

bool isTarget(CBaseResource& resource, const PageResources& target) {
  return resource.GetResType() == DEDIRO::ResourceKind::Template &&
         &static_cast<CPDFPage&>(resource) == &target;
}

void readKind(Import& importer, const ResourceKindRow& kind, const Value& entries, PageResources& target) {
  if (kind.key != "/Properties") requireObject(entries);
  for (const auto& [name, value] : entries.AsDict()) {
    if (name.size() > kLongestName) importer.file.Note(kFoundLongName);
    if (!value && !value.IsMissingObject()) continue;
    CBaseResource* resource = kind.read(importer, value);
    if (!resource || isTarget(*resource, target)) continue;  // a form cannot draw itself
    resource->SetInUse();
    DEDIRO::throwIfFailed(target.AddResourceAs(*resource, name));
  }
}

void readDictionary(Import& importer, const PendingResources::Job& job) {
  requireObject(job.resources);
  const Dict resources = job.resources.AsDict();
  for (const ResourceKindRow& kind : kResourceKinds)
    readKind(importer, kind, resources[kind.key], *job.target);
}

}  // namespace

void readResources(Import& importer, const Value& resources, PageResources& target) {
  PendingResources& pending = importer.State<PendingResources>();
  pending.jobs.push_back({resources, &target});
  if (pending.isBusy) return;
  Batch batch(pending);
  for (; !pending.jobs.empty(); pending.jobs.pop_front()) readDictionary(importer, pending.jobs.front());
  batch.Keep();
}

void forgetOnFailure(Import& importer, ObjectMap::Entry& entry) {
  PendingResources& pending = importer.State<PendingResources>();
  if (pending.isBusy) pending.dependents.push_back(&entry);
}

}  // namespace Vidudi
