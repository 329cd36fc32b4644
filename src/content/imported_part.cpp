/*
 * Remembers which bytes of a page's content came from a file, as a range and a hash in
 * importedParts. A search accepts an entry only while the hash fits, and follows a save operator
 * put in front. A keeper made before a change of the content renews the entry after it. In the end
 * the part can be cut out into a template, for which its entry has to be current.
 */
#include "content/imported_part.h"

#include <algorithm>
#include <functional>
#include <span>
#include <string>
#include <string_view>

#include "content/canvas.h"
#include "document/state/structure.h"
#include "foundation/text/chars.h"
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
    // A copy, because the entry found here need not outlast the removal of its resource. The space
    // goes back under its other aliases, which the page may still use.
    ResourceUse use = *found;
    std::erase(use.aliases, name);
    page.RemoveResource(*space);
    page.AddResourceLike(use, *space);
  }
}

std::string_view textOf(const CPDFPage& page) { return DEDIRO::charsOf(page.content.Contents()); }

size_t hashOf(std::string_view text) { return std::hash<std::string_view>()(text); }

bool isAt(const ContentState::ImportedPart& part, std::string_view content) {
  return part.end <= content.size() && hashOf(content.substr(part.start, part.end - part.start)) == part.hash;
}

// An empty part would fit anywhere: it stands at the start, where no change can leave it inside an operator.
void note(Document& doc, const CPDFPage& page, size_t start, size_t end) {
  if (start == end) start = end = 0;
  doc.content->importedParts[&page] = {start, end, hashOf(textOf(page).substr(start, end - start))};
}

}  // namespace

const ContentState::ImportedPart* findImportedPart(Document& doc, const CPDFPage& page) {
  constexpr size_t kSave = std::string_view("q\n").size();
  const auto found = doc.content->importedParts.find(&page);
  if (found == doc.content->importedParts.end()) return nullptr;
  ContentState::ImportedPart& part = found->second;
  const std::string_view content = textOf(page);
  if (isAt(part, content)) return &part;
  // A page that is opened again saves the graphics state before what is drawn on it.
  const ContentState::ImportedPart moved = {part.start + kSave, part.end + kSave, part.hash};
  if (!isAt(moved, content)) return nullptr;
  // Stored, so that the next search starts from here: 0 to 100 becomes 2 to 102. One search
  // follows one added "q\n" only.
  part = moved;
  return &part;
}

void noteImportedPart(Document& doc, const CPDFPage& page, size_t start) {
  if (!page.fileIntent) return;
  // A second import widens the first part instead of replacing it. With 0 to 100 noted and new
  // content from 150 to 300, the part becomes 0 to 300, including what was drawn between.
  if (const ContentState::ImportedPart* earlier = findImportedPart(doc, page)) start = earlier->start;
  note(doc, page, start, textOf(page).size());
}

void noteMendedPart(Document& doc, const CPDFPage& page) {
  const ContentState::ImportedPart part = doc.content->importedParts.at(&page);
  // The range stays and only the hash is made anew, so the mending must not change the length.
  if (part.end <= textOf(page).size()) note(doc, page, part.start, part.end);
}

bool endsWithImport(Document& doc, const CPDFPage& page) {
  const ContentState::ImportedPart* part = findImportedPart(doc, page);
  return part && part->end == textOf(page).size();
}

// Has to be made before the change. Both sides are copied, since views would point into a buffer
// that the change can replace.
ImportedPartKeeper::ImportedPartKeeper(Document& doc, const CPDFPage& page) : doc_(doc), page_(page) {
  const ContentState::ImportedPart* part = findImportedPart(doc, page);
  isKnown_ = part;
  if (!part) return;
  before_ = textOf(page).substr(0, part->start);
  behind_ = textOf(page).substr(part->end);
}

void ImportedPartKeeper::FollowChange() const {
  const std::string_view content = textOf(page_);
  // The size test keeps the two sides from sharing bytes: "ab" and "bc" both fit "abc", yet need
  // four.
  const bool isFound = isKnown_ && content.size() >= before_.size() + behind_.size() &&
                       content.starts_with(before_) && content.ends_with(behind_);
  if (isFound) note(doc_, page_, before_.size(), content.size() - behind_.size());
}

bool isDrawnBesideImport(Document& doc, CPDFPage& page) {
  if (!doc.content->importedParts.contains(&page) || doc.structure->tree) return false;
  DEDIRO::throwIfFailed(page.LoadContent());
  const ContentState::ImportedPart* part = findImportedPart(doc, page);
  return part && part->end - part->start < page.content.Contents().size();
}

void separateImportedPart(Context& context, CPDFPage& page) {
  PageContent& content = page.content;
  const auto [start, end, hash] = context.doc.content->importedParts.at(&page);
  // A copy, since Truncate below cuts off text that is written again behind the template.
  const std::string all(content.Contents().begin(), content.Contents().end());

  CPDFPage& form = newTemplate(context, shownBox(page.mediaBox));
  form.content.Write(std::string_view(all).substr(start, end - start));
  // The template takes the resources before the default spaces leave the page, or the plain
  // colours of the file would lose their meaning.
  form.AddResourcesOf(page);
  DEDIRO::throwIfFailed(form.content.GetError());
  page.fileIntent = nullptr;
  dropDefaultSpaces(page);
  // With a part from 2 to 102 in 150 bytes, the page keeps 2 bytes, then draws the template, then
  // gets the last 48 back.
  content.Truncate(static_cast<int64_t>(start));
  content.SetMemPos(content.GetMemSize());
  content.Write(page.MakeResName(form) + " Do\n" + all.substr(end));
  DEDIRO::throwIfFailed(content.GetError());
  context.doc.content->importedParts.erase(&page);
}

}  // namespace Vidudi
