/*
 * Keeps the list of resources that a content uses together with their names, finds them by object
 * or by name, and writes /Resources from that list. A registration goes through useOf, which finds
 * or appends the entry and leaves its place in lastFound_; addToIndex then reads that place, so
 * nothing may search in between. A short list is searched in order, a long one through two hash
 * maps. A removed resource leaves a blank entry, and the bits in kinds_ stay until ClearResources.
 */
#include "objects/page/page_resources.h"

#include <algorithm>
#include <initializer_list>
#include <span>
#include <string>
#include <unordered_map>
#include <utility>

#include "foundation/syntax/name.h"
#include "objects/image/placed_image.h"

namespace Vidudi {
namespace {

using DEDIRO::CBaseResource;
using DEDIRO::ResourceKind;

constexpr size_t kShortList = 16;  // searched without an index

// The sub-dictionaries of /Resources.
struct ResourceDict {
  const char* key;
  std::initializer_list<ResourceKind> kinds;
};
// The order of the rows is the order in which the dictionaries are written and their resources
// visited. A kind without a row makes isTaken throw.
constexpr ResourceDict kResourceDicts[] = {
    {"/Font", {ResourceKind::Font}},
    {"/ColorSpace", {ResourceKind::ColorSpace}},
    {"/ExtGState", {ResourceKind::ExtGState}},
    {"/Pattern", {ResourceKind::Pattern}},
    {"/Shading", {ResourceKind::Shading}},
    {"/XObject", {ResourceKind::Template, ResourceKind::Image, ResourceKind::PostScript}},
    {"/Properties", {ResourceKind::OCGroup}},
};

// A content and its resources need not escape the same letters of a name.
std::string nameKey(ResourceKind kind, std::string_view name) {
  // The leading byte keeps equal names of different kinds apart. Decoding gives /A#42 and /AB the
  // same key.
  return static_cast<char>(kind) + DEDIRO::DecodeName(name);
}

}  // namespace

// Holds places instead of pointers to entries, because uses_ moves its entries when it grows. A
// removal leaves the names here, so a name that is found must still pass ResourceOf.
struct PageResources::Index {
  struct Owner {
    size_t place;
    bool isAlias;
  };

  // Null when the resource has been removed since, or has got another name of its own.
  static CBaseResource* ResourceOf(const Owner& owner, const std::vector<ResourceUse>& uses,
                                   std::string_view name) {
    CBaseResource* resource = uses[owner.place].resource;
    const auto isOwnName = [&] {
      return DEDIRO::DecodeName(resource->GetResName()) == DEDIRO::DecodeName(name);
    };
    // The null test has to come first, as isOwnName dereferences the resource. An alias is stored
    // in the entry and cannot change with the resource, so it needs no comparison.
    return resource && (owner.isAlias || isOwnName()) ? resource : nullptr;
  }
  void AddName(const std::string& name, const Owner& owner, const std::vector<ResourceUse>& uses) {
    const ResourceKind kind = uses[owner.place].resource->GetResType();
    Owner& known = names.try_emplace(nameKey(kind, name), owner).first->second;
    // The first owner keeps a name. It passes to the new one only when the old owner was removed
    // or renamed.
    if (!ResourceOf(known, uses, name)) known = owner;
  }
  // With its own name and its last aliases.
  void Add(size_t place, size_t aliases, const std::vector<ResourceUse>& uses) {
    const ResourceUse& use = uses[place];
    if (!use.resource) return;
    places[use.resource] = place;
    if (use.ownName) AddName(use.resource->GetResName(), {place, false}, uses);
    // The newest aliases stand at the end. `aliases` must not exceed their number, which last()
    // requires.
    for (const std::string& alias : std::span(use.aliases).last(aliases)) AddName(alias, {place, true}, uses);
  }

  std::unordered_map<const CBaseResource*, size_t> places;
  std::unordered_map<std::string, Owner> names;
};

PageResources::PageResources() = default;
PageResources::~PageResources() = default;

// The last hit is tried first, since one registration asks for the same resource several times.
// Returns kNone for a resource that is not in the list.
size_t PageResources::find(const CBaseResource& resource) const {
  // The bound is needed because ClearResources empties the list without resetting lastFound_.
  if (lastFound_ < uses_.size() && uses_[lastFound_].resource == &resource) return lastFound_;
  if (index_) {
    const auto found = index_->places.find(&resource);
    return found == index_->places.end() ? kNone : lastFound_ = found->second;
  }
  for (size_t i = 0; i < uses_.size(); ++i) {
    if (uses_[i].resource == &resource) return lastFound_ = i;
  }
  return kNone;
}

// The reference holds until another entry is appended, which may move the list.
ResourceUse& PageResources::useOf(CBaseResource& resource) {
  size_t place = find(resource);
  if (place == kNone) {
    place = lastFound_ = uses_.size();
    uses_.push_back({.resource = &resource});
    // One bit for each kind: kind 3 sets 1 << 3 = 8, which Uses shifts back by 3.
    kinds_ |= 1u << static_cast<int>(resource.GetResType());
  }
  return uses_[place];
}

// Takes in a new entry, or the newest name of an old one. A file may give one resource thousands of names.
void PageResources::addToIndex(size_t place) {
  const size_t aliases = uses_[place].aliases.size();
  // A registration appends at most one alias, so the last one is enough. Adding a name that is
  // already known changes nothing.
  if (index_) return index_->Add(place, std::min<size_t>(aliases, 1), uses_);
  // The limit counts entries as well as the names of this resource: the 17th of either builds the
  // index over the whole list.
  if (uses_.size() <= kShortList && aliases <= kShortList) return;
  auto index = std::make_unique<Index>();
  for (size_t i = 0; i < uses_.size(); ++i) index->Add(i, uses_[i].aliases.size(), uses_);
  index_ = std::move(index);
}

int32_t PageResources::AddResource(CBaseResource& resource) {
  const ResourceKind kind = resource.GetResType();
  // Relies on the order of ResourceKind: whatever comes after Template is refused.
  if (kind == ResourceKind::Page || kind > ResourceKind::Template) return kUnknownConstant;
  useOf(resource).ownName = true;
  addToIndex(lastFound_);
  return 0;
}

int32_t PageResources::AddResourceAs(CBaseResource& resource, std::string_view name) {
  const ResourceKind kind = resource.GetResType();
  if (kind == ResourceKind::Page || kind > ResourceKind::Template) return kUnknownConstant;
  // The name may belong to this resource or to another of its kind; either way the list stays as
  // it is and the call succeeds.
  if (FindResourceByName(kind, name)) return 0;
  useOf(resource).AddResourceAlias(name);
  addToIndex(lastFound_);
  return 0;
}

// `use` must not be an entry of this same list, because registering can move the entries while its
// aliases are being read.
void PageResources::AddResourceLike(const ResourceUse& use, CBaseResource& resource) {
  if (use.ownName) AddResource(resource);
  for (const std::string& alias : use.aliases) AddResourceAs(resource, alias);
}

void PageResources::AddResourcesOf(const PageResources& other) {
  for (const ResourceUse& use : other.uses_) {
    if (use.resource) AddResourceLike(use, *use.resource);
  }
  // The first intent stays; a later import does not replace it.
  if (!fileIntent) fileIntent = other.fileIntent;
}

// Images and templates share one dictionary, and with it their names.
bool PageResources::isTaken(ResourceKind kind, std::string_view name) const {
  // The bit test spares the lookup for kinds that were never registered.
  const auto hasName = [&](ResourceKind other) { return Uses(other) && FindResourceByName(other, name); };
  for (const ResourceDict& dict : kResourceDicts) {
    if (std::ranges::count(dict.kinds, kind) > 0) return std::ranges::any_of(dict.kinds, hasName);
  }
  throw DEDIRO::CDrvException(DEDIRO::kUnknownConstant);
}

// Prefers a name that the content already has for the resource: its first alias, then its
// registered own name. Otherwise the own name is registered if it is free in the dictionary, and
// failing that a numbered one.
const std::string& PageResources::MakeResName(CBaseResource& resource) {
  // Done on every path, because NextResource passes over resources that are not in use and they
  // would be missing from /Resources.
  resource.SetInUse();
  const std::string& ownName = resource.GetResName();
  if (const ResourceUse* use = FindResourceUse(resource)) {
    if (!use->aliases.empty()) return use->aliases.front();
    if (use->ownName && !ownName.empty()) return ownName;
  }
  const ResourceKind kind = resource.GetResType();
  if (!ownName.empty() && !isTaken(kind, ownName)) {
    AddResource(resource);
    return ownName;
  }
  // With 3 entries the first try is /Res_3; if that is taken, /Res_4 follows.
  for (size_t number = uses_.size();; ++number) {
    const std::string name = "/Res_" + std::to_string(number);
    if (isTaken(kind, name)) continue;
    AddResourceAs(resource, name);
    // The resource had no alias so far, and its own name was empty or taken, so the free name just
    // registered was stored as its first alias.
    return useOf(resource).aliases.front();
  }
}

void PageResources::RemoveResource(const CBaseResource& resource) {
  const size_t place = find(resource);
  if (place == kNone) return;
  // Erasing the entry would shift the later ones, and with them the places in the index and in a
  // running NextResource loop.
  uses_[place] = {};
  if (index_) index_->places.erase(&resource);
}

void PageResources::ClearResources() {
  uses_.clear();
  index_.reset();
  kinds_ = 0;
}

// `place` is left behind the returned entry, so that passing the same variable again continues the
// walk. Blank entries are skipped.
const ResourceUse* PageResources::NextResource(size_t& place, ResourceKind kind) const {
  while (place < uses_.size()) {
    const ResourceUse& use = uses_[place++];
    if (use.resource && use.resource->GetResType() == kind && use.resource->IsInUse()) return &use;
  }
  return nullptr;
}

const ResourceUse* PageResources::FindResourceUse(const CBaseResource& resource) const {
  const size_t place = find(resource);
  return place == kNone ? nullptr : &uses_[place];
}

CBaseResource* PageResources::FindResourceByName(ResourceKind kind, std::string_view name) const {
  if (index_) {
    const auto found = index_->names.find(nameKey(kind, name));
    // An empty name finds nothing, as in the search without an index, where MatchResourceNameStr
    // refuses it.
    if (name.empty() || found == index_->names.end()) return nullptr;
    return Index::ResourceOf(found->second, uses_, name);
  }
  for (const ResourceUse& use : uses_) {
    if (use.resource && use.resource->GetResType() == kind && use.MatchResourceNameStr(name)) {
      return use.resource;
    }
  }
  return nullptr;
}

// Goes by the name alone. In PDF a colour space of this name takes the place of DeviceCMYK, and
// /DefaultRGB that of DeviceRGB.
CBaseResource* PageResources::GetDefaultCMYK() const {
  return FindResourceByName(ResourceKind::ColorSpace, "/DefaultCMYK");
}
CBaseResource* PageResources::GetDefaultRGB() const {
  return FindResourceByName(ResourceKind::ColorSpace, "/DefaultRGB");
}

void PageResources::writeResources(KeyWriter& keys) const {
  SubDict resources = keys.Dict("/Resources");
  resources.Raw("/ProcSet")
      .Write(Uses(ResourceKind::Image)  ? "[/PDF/Text/ImageB/ImageC/ImageI]"
             : Uses(ResourceKind::Font) ? "[/PDF/Text]"
                                        : "[/PDF]");
  for (const ResourceDict& dict : kResourceDicts) {
    SubDict entries = resources.DictIfAny(dict.key);
    for (const ResourceKind kind : dict.kinds) {
      if (!Uses(kind)) continue;
      // Other than /Font, a dictionary stays, empty, when all of its resources have gone out of use.
      if (kind != ResourceKind::Font) entries.Raw("");
      size_t place = 0;
      while (const ResourceUse* use = NextResource(place, kind)) {
        // Object number 0 cannot be referred to in PDF, so such a resource gets no entry.
        if (objectOf(*use->resource).GetNumber() != 0) use->WriteResourceEntries(entries.Raw(""));
      }
    }
  }
}

// Walks the same table and the same resources in use as writeResources, but does not ask for an
// object number.
void PageResources::visitResources(const DEDIRO::CBaseObject::PartVisitor& visit) const {
  for (const ResourceDict& dict : kResourceDicts) {
    for (const ResourceKind kind : dict.kinds) {
      size_t place = 0;
      while (const ResourceUse* use = Uses(kind) ? NextResource(place, kind) : nullptr) {
        visit(&objectOf(*use->resource));
      }
    }
  }
}

}  // namespace Vidudi
