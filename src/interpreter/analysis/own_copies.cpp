#include "interpreter/analysis/own_copies.h"

#include <functional>
#include <string_view>

#include "content/canvas.h"
#include "document/state/resources.h"
#include "interpreter/text/text_walk.h"

namespace Vidudi {
namespace {

using DEDIRO::CBaseResource;
using DEDIRO::ResourceKind;

constexpr ResourceKind kKinds[] = {
    ResourceKind::ColorSpace, ResourceKind::ExtGState, ResourceKind::Font,
    ResourceKind::Image,      ResourceKind::Pattern,   ResourceKind::PostScript,
    ResourceKind::OCGroup,    ResourceKind::Shading,   ResourceKind::Template};

size_t hashOf(const DEDIRO::CStream& content) {
  const auto bytes = content.Contents();
  return std::hash<std::string_view>()({reinterpret_cast<const char*>(bytes.data()), bytes.size()});
}

// Under the names that the content has for it.
void addAs(PageResources& resources, const ResourceUse& use, CBaseResource& resource) {
  if (use.ownName) resources.AddResource(resource);
  for (const std::string& alias : use.aliases) resources.AddResourceAs(resource, alias);
}

CPDFPattern& newPatternLike(Context& context, const CPDFPattern& pattern) {
  auto& patterns = context.doc.resources->patterns;
  CPDFPattern& copy = createIn<CPDFPattern>(patterns);
  copy.index = nextHandle(patterns) - 1;
  copy.SetSwapFile(context.doc.swapFile.get());
  copy.patternType = pattern.patternType;
  copy.tilingType = pattern.tilingType;
  copy.xStep = pattern.xStep;
  copy.yStep = pattern.yStep;
  copy.colorSpace = pattern.colorSpace;
  return copy;
}

CPDFPage& copyOf(Context& context, CPDFPage& object) {
  const auto* pattern = dynamic_cast<const CPDFPattern*>(&object);
  CPDFPage& copy = pattern ? newPatternLike(context, *pattern) : newTemplate(context, object.mediaBox);
  copy.SetResName(object.GetResName());
  copy.SetInUse();
  copy.mediaBox = object.mediaBox;
  copy.matrix = object.matrix;
  copy.transparencyGroup = object.transparencyGroup;
  copy.optionalContent = object.optionalContent;
  copy.parent = object.parent;
  if (object.HasNoResources()) copy.SetNoResources();
  for (const ResourceKind kind : kKinds) {
    size_t place = 0;
    while (const ResourceUse* use = object.NextResource(place, kind)) addAs(copy, *use, *use->resource);
  }
  copy.content.Write(object.content.Contents().data(), std::ssize(object.content.Contents()));
  DEDIRO::throwIfFailed(copy.content.GetError());
  return copy;
}

}  // namespace

CPDFPage& replaceByOwnCopy(Context& context, CPDFPage& shared, PageResources& owner, uint32_t change) {
  DEDIRO::throwIfFailed(shared.LoadContent());
  auto& copies = context.doc.interpreter->copies;
  OwnCopy& known = copies[{&shared, change}];
  if (known.page == &shared) return shared;
  const size_t hash = hashOf(shared.content);
  if (!known.page || known.hashOfShared != hash) {
    known = {&copyOf(context, shared), hash};
    copies[{known.page, change}] = {known.page, 0};
  }
  if (const ResourceUse* found = owner.FindResourceUse(shared)) {
    const ResourceUse use = *found;
    owner.RemoveResource(shared);
    addAs(owner, use, *known.page);
  }
  return *known.page;
}

}  // namespace Vidudi
