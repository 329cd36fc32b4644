#include "import/resources/resources.h"

#include <algorithm>
#include <deque>
#include <string_view>
#include <unordered_map>
#include <utility>
#include <vector>

#include "import/interactive/layers.h"
#include "import/resources/color_spaces.h"
#include "import/resources/fonts.h"
#include "import/resources/graphics_states.h"
#include "import/resources/patterns.h"
#include "import/resources/required.h"
#include "import/resources/resource_list.h"
#include "import/resources/xobjects.h"

namespace Vidudi {
namespace {

using DEDIRO::CBaseResource;

constexpr size_t kLongestName = 127;  // that PDF/A allows
constexpr size_t kLongList = 200;

struct ResourceKindRow {
  std::string_view key;
  CBaseResource* (*read)(Import&, const Value&);  // null: the entry is passed over
};

template <auto read>
CBaseResource* asResource(Import& importer, const Value& value) {
  return read(importer, value);
}

// For those that get a copy of the tables and the arrays of numbers that they refer to.
template <auto read>
CBaseResource* asCopyingResource(Import& importer, const Value& value) {
  CBaseResource* resource = nullptr;
  withCopyLimit(importer, [&] { resource = read(importer, value); });
  return resource;
}

constexpr ResourceKindRow kResourceKinds[] = {
    {"/ColorSpace", asCopyingResource<readColorSpaceResource>},
    {"/ExtGState", asCopyingResource<readExtGState>},
    {"/Font", asResource<readFont>},
    {"/Pattern", asCopyingResource<readPattern>},
    {"/Properties", asResource<readPropertyList>},
    {"/Shading", asCopyingResource<readShading>},
    {"/XObject", asCopyingResource<readXObject>},
};

// Many writers list the pictures and forms of all pages in one dictionary. A copy of it for each page would
// grow with the square of their number: the first content gets the whole list, the others what they name.
struct SharedResources {
  std::unordered_map<const void*, ResourceList> longLists;  // that have been read whole
  std::unordered_map<const void*, Dict> dictionaries;       // with such a list
  bool areInherited = false;  // a form or Type 3 font has no resources, and may name any of its page
  // Nested contents whose dictionary lists nothing: they inherit if they name any.
  std::vector<Value> unlisted;
};

struct Job {
  Value resources;
  Value contents;
  PageResources* target;
  bool isNested;
};
struct SharedListJob : Job {
  const ResourceKindRow* kind;
  const ResourceList* list;
};

// What waits to be read, and the entries of the map that count on it.
struct PendingResources {
  bool isBusy = false;
  std::deque<Job> jobs;
  std::deque<SharedListJob> sharedLists;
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
    pending_.sharedLists.clear();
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

void readEntries(Import& importer, const ResourceKindRow& kind, const std::vector<Dict::Entry>& entries,
                 PageResources& target) {
  for (const auto& [name, value] : entries) {
    if (name.size() > kLongestName) importer.file.Note(kFoundLongName);
    if (!value && !value.IsMissingObject()) continue;
    CBaseResource* resource = kind.read(importer, value);
    if (!resource || isTarget(*resource, target)) continue;  // a form cannot draw itself
    resource->SetInUse();
    DEDIRO::throwIfFailed(target.AddResourceAs(*resource, name));
  }
}

// True for a long list.
bool readList(Import& importer, const ResourceKindRow& kind, const Value& entries, const Job& job) {
  if (kind.key != "/Properties") requireObject(entries);
  if (!entries.IsDict()) return false;
  auto& longLists = importer.State<SharedResources>().longLists;
  if (const auto known = longLists.find(entries.Identity()); known != longLists.end()) {
    importer.State<PendingResources>().sharedLists.push_back({job, &kind, &known->second});
    return true;
  }
  ResourceList list(entries);
  readEntries(importer, kind, list.All(), *job.target);
  if (list.size() <= kLongList) return false;
  longLists.emplace(entries.Identity(), std::move(list));
  return true;
}

void readDictionary(Import& importer, const Job& job) {
  requireObject(job.resources);
  auto& dictionaries = importer.State<SharedResources>().dictionaries;
  const auto known = dictionaries.find(job.resources.Identity());
  const Dict resources = known != dictionaries.end() ? known->second : job.resources.AsDict();
  for (const ResourceKindRow& kind : kResourceKinds) {
    if (readList(importer, kind, resources[kind.key], job))
      dictionaries.try_emplace(job.resources.Identity(), resources);
  }
  const bool sharesLongList = dictionaries.contains(job.resources.Identity());
  if (job.isNested && !sharesLongList && !job.target->HasResources())
    importer.State<SharedResources>().unlisted.push_back(job.contents);
}

void readSharedList(Import& importer, const SharedListJob& job) {
  SharedResources& shared = importer.State<SharedResources>();
  if (!shared.areInherited) shared.areInherited = std::ranges::any_of(shared.unlisted, hasNames);
  shared.unlisted.clear();
  const bool needsAll = !job.contents || shared.areInherited;
  readEntries(importer, *job.kind, needsAll ? job.list->All() : job.list->NeededBy(job.contents),
              *job.target);
}

}  // namespace

void noteBorrowingAppearances(Import& importer, const Value& annotations) {
  SharedResources& shared = importer.State<SharedResources>();
  if (shared.longLists.empty() || shared.areInherited) return;
  const auto note = [&](const Value& picture) {
    if (picture.AsDict().IsStream() && !picture["/Resources"]) shared.unlisted.push_back(picture);
  };
  for (const Value& annotation : annotations.AsArray()) {
    for (const auto& [mode, appearance] : annotation["/AP"].AsDict()) {
      note(appearance);
      if (appearance.AsDict().IsStream()) continue;
      for (const auto& [state, picture] : appearance.AsDict()) note(picture);
    }
  }
}

void readResources(Import& importer, const Value& resources, const Value& contents, PageResources& target) {
  PendingResources& pending = importer.State<PendingResources>();
  if (pending.isBusy && !resources) importer.State<SharedResources>().areInherited = true;
  pending.jobs.push_back({resources, contents, &target, pending.isBusy});
  if (pending.isBusy) return;
  Batch batch(pending);
  // The shared lists come last, when it is known whether some content inherits them.
  while (!pending.jobs.empty() || !pending.sharedLists.empty()) {
    if (!pending.jobs.empty()) {
      readDictionary(importer, pending.jobs.front());
      pending.jobs.pop_front();
    } else {
      readSharedList(importer, pending.sharedLists.front());
      pending.sharedLists.pop_front();
    }
  }
  batch.Keep();
}

void forgetOnFailure(Import& importer, ObjectMap::Entry& entry) {
  PendingResources& pending = importer.State<PendingResources>();
  if (pending.isBusy) pending.dependents.push_back(&entry);
}

}  // namespace Vidudi
