#include "import/resources/resources.h"

#include <map>
#include <memory>
#include <memory_resource>
#include <optional>
#include <string_view>
#include <unordered_map>
#include <unordered_set>
#include <utility>

#include "foundation/immortal.h"
#include "import/interactive/layers.h"
#include "import/resources/color_spaces.h"
#include "import/resources/fonts.h"
#include "import/resources/graphics_states.h"
#include "import/resources/output_intents.h"
#include "import/resources/patterns.h"
#include "import/resources/required.h"
#include "import/resources/xobjects.h"

namespace Vidudi {
namespace {

using DEDIRO::CBaseObject;
using DEDIRO::CBaseResource;

struct ResourceKindRow {
  std::string_view key;
  CBaseResource* (*read)(Import&, const Value&);  // null: the entry is passed over
};

template <auto read>
CBaseResource* asResource(Import& importer, const Value& value) {
  return read(importer, value);
}

// For those that get a copy of the tables, lists and texts that they refer to. Fonts would be charged for
// each page where they stand in its resources themselves.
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
    {"/Properties", asCopyingResource<readPropertyList>},
    {"/Shading", asCopyingResource<readShading>},
    {"/XObject", asCopyingResource<readXObject>},
};

// A dictionary with an index.
class NamedValues {
 public:
  explicit NamedValues(const Value& value) : dict_(value) {
    for (size_t place = 0; place < dict_.size(); ++place)
      places_[nameOfToken(dict_.KeyAt(place)).text()] = place;
  }
  // Of a name that occurs twice the last one counts.
  std::optional<Dict::Entry> Find(const std::string& name) const {
    const auto found = places_.find(name);
    return found == places_.end() ? std::nullopt : std::optional(dict_.At(found->second));
  }

 private:
  Dict dict_;
  std::unordered_map<std::string, size_t> places_;
};

// Pages often share lists that are too long to be indexed again for each of them.
struct RecentLists {
  std::unordered_map<const void*, std::shared_ptr<const NamedValues>> byPlace;
};

std::shared_ptr<const NamedValues> listAt(Import& importer, const Value& value) {
  constexpr size_t kMostKept = 100;
  auto& recent = importer.State<RecentLists>().byPlace;
  if (recent.size() > kMostKept) recent.clear();
  std::shared_ptr<const NamedValues>& list = recent[value.Identity()];
  if (!list) list = std::make_shared<const NamedValues>(value);
  return list;
}

struct ResourceList {
  const ResourceKindRow& kind;
  std::shared_ptr<const NamedValues> entries;
};

std::vector<ResourceList> listsIn(Import& importer, const Value& resources) {
  requireObject(resources);
  const std::shared_ptr<const NamedValues> dictionary = listAt(importer, resources);
  std::vector<ResourceList> lists;
  for (const ResourceKindRow& kind : kResourceKinds) {
    const std::optional<Dict::Entry> list = dictionary->Find(std::string(kind.key));
    if (!list) continue;
    if (kind.key != "/Properties") requireObject(list->value);
    if (list->value.IsDict()) lists.push_back({kind, listAt(importer, list->value)});
  }
  return lists;
}

// What contents name and do not list.
struct OpenNames {
  std::unordered_map<const CBaseObject*, ContentNames> byContent;
};

// Many pages may draw one content that leaves many names open.
const ContentNames& charged(Import& importer, const ContentNames& names) {
  importer.copyLimit->Charge(&names);
  importer.copyLimit->Note(&names, names.size() * CopyLimit::kItemSize);
  return names;
}

const ContentNames& openNamesOf(Import& importer, const CBaseObject& content) {
  static const DEDIRO::Immortal<ContentNames> kNone;
  const auto& open = importer.State<OpenNames>().byContent;
  const auto found = open.find(&content);
  return found == open.end() ? *kNone : charged(importer, found->second);
}

// A graphics state draws the group of its soft mask.
const CBaseObject& contentOf(const CBaseResource& resource) {
  if (resource.GetResType() != DEDIRO::ResourceKind::ExtGState) return resource;
  const CPDFSoftMask* mask = static_cast<const CPDFExtGState&>(resource).softMask.object;
  const CBaseObject* group = mask ? mask->group : nullptr;
  return group ? *group : resource;
}

// Made of entries that stand in the list itself. Pages that share the list share them, as they do all others.
struct DirectResources {
  std::map<std::pair<const ResourceKindRow*, const void*>, CBaseResource*> byPlace;
};

CBaseResource* readOnce(Import& importer, const ResourceKindRow& kind, const Value& value) {
  if (value.ObjectNumber() != 0) return kind.read(importer, value);
  CBaseResource*& known = importer.State<DirectResources>().byPlace[{&kind, value.Identity()}];
  if (!known) known = kind.read(importer, value);
  return known;
}

bool isTarget(CBaseResource& resource, const PageResources& target) {
  return resource.GetResType() == DEDIRO::ResourceKind::Template &&
         &static_cast<CPDFPage&>(resource) == &target;
}

// Null for what the target cannot have.
const CBaseResource* readEntry(Import& importer, const ResourceKindRow& kind, const Dict::Entry& entry,
                               PageResources& target) {
  constexpr size_t kLongestName = 127;  // that PDF/A allows
  if (entry.key.size() > kLongestName) importer.file.Note(kFoundLongName);
  if (!entry.value && !entry.value.IsMissingObject()) return nullptr;
  CBaseResource* resource = readOnce(importer, kind, entry.value);
  if (!resource || isTarget(*resource, target)) return nullptr;  // a form cannot draw itself
  resource->SetInUse();
  DEDIRO::throwIfFailed(target.AddResourceAs(*resource, entry.key));
  return resource;
}

}  // namespace

ContentNames readResources(Import& importer, const Value& resources, const ContentNames& names,
                           PageResources& target) {
  target.fileIntent = intentOfColors(importer);
  const std::vector<ResourceList> lists = listsIn(importer, resources);
  ContentNames open;
  std::pmr::monotonic_buffer_resource memory;  // a content may name many: no allocation for each
  std::pmr::unordered_set<std::string_view> known(&memory);
  std::vector<const std::string*> wanted;  // the known ones, in their order
  const auto want = [&](const ContentNames& more) {
    for (const std::string& name : more) {
      if (known.insert(name).second) wanted.push_back(&name);
    }
  };
  want(names);
  for (size_t next = 0; next < wanted.size(); ++next) {
    const std::string& name = *wanted[next];
    bool isListed = false;
    for (const auto& [kind, entries] : lists) {
      const std::optional<Dict::Entry> entry = entries->Find(name);
      isListed |= entry.has_value();
      const CBaseResource* resource = entry ? readEntry(importer, kind, *entry, target) : nullptr;
      if (resource) want(openNamesOf(importer, contentOf(*resource)));
    }
    if (!isListed) open.push_back(name);
  }
  return open;
}

void leaveOpen(Import& importer, const CBaseObject& content, ContentNames names) {
  importer.State<OpenNames>().byContent[&content] = std::move(names);
}

const ContentNames& namesOf(Import& importer, const CPDFStreamObj& stream) {
  const auto [known, isNew] = importer.State<OpenNames>().byContent.try_emplace(&stream);
  if (isNew) known->second = namesIn(stream.Contents());
  return charged(importer, known->second);
}

}  // namespace Vidudi
