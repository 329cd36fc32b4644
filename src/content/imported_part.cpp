#include "content/imported_part.h"

#include <algorithm>
#include <string>

#include "content/canvas.h"
#include "document/state/structure.h"
#include "objects/color/default_spaces.h"

namespace Vidudi {
namespace {

using DEDIRO::CBaseResource;
using DEDIRO::ResourceKind;

// They stand for the colours of the file alone.
void dropDefaultSpaces(CPDFPage& page) {
  for (const std::string_view name : kDefaultSpaceNames) {
    CBaseResource* space = page.FindResourceByName(ResourceKind::ColorSpace, name);
    const ResourceUse* found = space ? page.FindResourceUse(*space) : nullptr;
    if (!found) continue;
    ResourceUse use = *found;
    std::erase(use.aliases, name);
    page.RemoveResource(*space);
    page.AddResourceLike(use, *space);
  }
}

}  // namespace

const ContentState::ImportedPart* findImportedPart(const Document& doc, const CPDFPage& page) {
  const auto found = doc.content->importedParts.find(&page);
  if (found == doc.content->importedParts.end()) return nullptr;
  const ContentState::ImportedPart& part = found->second;
  const PageContent& content = page.content;
  const bool isIntact = part.end <= content.Contents().size() && content.HashOfStart(part.end) == part.hash;
  return isIntact ? &part : nullptr;
}

void noteImportedPart(Document& doc, const CPDFPage& page, size_t start) {
  if (!page.fileIntent) return;
  if (const ContentState::ImportedPart* earlier = findImportedPart(doc, page)) start = earlier->start;
  const size_t end = page.content.Contents().size();
  doc.content->importedParts[&page] = {start, end, page.content.HashOfStart(end)};
}

bool isDrawnBesideImport(const Document& doc, CPDFPage& page) {
  if (!doc.content->importedParts.contains(&page) || doc.structure->tree) return false;
  DEDIRO::throwIfFailed(page.LoadContent());
  const ContentState::ImportedPart* part = findImportedPart(doc, page);
  return part && part->end - part->start < page.content.Contents().size();
}

void separateImportedPart(Context& context, CPDFPage& page) {
  PageContent& content = page.content;
  const auto [start, end, hash] = context.doc.content->importedParts.at(&page);
  const std::string all(content.Contents().begin(), content.Contents().end());

  CPDFPage& form = newTemplate(context, page.mediaBox);
  form.content.Write(std::string_view(all).substr(start, end - start));
  form.AddResourcesOf(page);
  DEDIRO::throwIfFailed(form.content.GetError());
  page.fileIntent = nullptr;
  dropDefaultSpaces(page);
  content.Truncate(static_cast<int64_t>(start));
  content.SetMemPos(content.GetMemSize());
  content.Write(page.MakeResName(form) + " Do\n" + all.substr(end));
  DEDIRO::throwIfFailed(content.GetError());
  context.doc.content->importedParts.erase(&page);
}

}  // namespace Vidudi
