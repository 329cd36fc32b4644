/*
 * Finds or makes the copy of a shared content or Type 3 font that belongs to one kind of change,
 * and exchanges it for the original in the owner's resources. Known copies are held in maps of the
 * interpreter under the original and the change. Each copy is also entered as the copy of itself,
 * so that meeting it again does not copy it once more. Copies of pages are renewed when the shared
 * content has changed, which a hash of its bytes reveals.
 */
#include "interpreter/analysis/own_copies.h"

#include <functional>
#include <memory>
#include <string_view>
#include <unordered_map>
#include <utility>
#include <vector>

#include "content/canvas.h"
#include "document/state/resources.h"
#include "document/state/structure.h"
#include "foundation/text/chars.h"
#include "interpreter/text/text_walk.h"
#include "pdffonts/imported/type3_font.h"

namespace Vidudi {
namespace {

using DEDIRO::CBaseResource;

size_t hashOf(const DEDIRO::CStream& content) {
  return std::hash<std::string_view>()(DEDIRO::charsOf(content.Contents()));
}

CPDFPattern& newPattern(Context& context) {
  auto& patterns = context.doc.resources->patterns;
  CPDFPattern& pattern = createIn<CPDFPattern>(patterns);
  // The pattern is in the list by now, so its own handle is the one before the next.
  pattern.index = nextHandle(patterns) - 1;
  pattern.SetSwapFile(context.doc.swapFile.get());
  return pattern;
}

CPDFPage& emptyCopyOf(Context& context, const CPDFPage& object) {
  // Patterns are told from templates by their PatternEntries, which the new pattern receives here.
  // The entries common to both kinds follow in copyOf.
  const auto* entries = dynamic_cast<const PatternEntries*>(&object);
  if (!entries) return newTemplate(context, object.mediaBox);
  CPDFPattern& pattern = newPattern(context);
  static_cast<PatternEntries&>(pattern) = *entries;
  return pattern;
}

void copyContent(const DEDIRO::CStream& from, DEDIRO::CStream& to) {
  to.Write(from.Contents().data(), std::ssize(from.Contents()));
  // Write reports no failure here by itself, so the stream is asked for its error before the copy
  // is used.
  DEDIRO::throwIfFailed(to.GetError());
}

CPDFPage& copyOf(Context& context, const CPDFPage& object) {
  CPDFPage& copy = emptyCopyOf(context, object);
  // This assigns the form entries alone. Name, resources and content are separate and have to be
  // carried over one by one below.
  static_cast<FormEntries&>(copy) = object;
  copy.SetResName(object.GetResName());
  copy.SetInUse();
  copy.AddResourcesOf(object);
  copyContent(object.content, copy.content);
  return copy;
}

DRV_FONT::IFont& copyOf(Context& context, const CPDFType3& font) {
  FontList& fonts = context.doc.fonts;
  Type3Glyphs glyphs = font.GetGlyphs();
  std::vector<TGlyphProcedure> procedures = glyphs.table->procedures;
  std::unordered_map<const CPDFStreamObj*, CPDFStreamObj*> copies;  // glyphs may share their content
  for (TGlyphProcedure& glyph : procedures) {
    // A stream met for the second time finds its copy in the map: two glyphs with one stream still
    // share one after copying. A glyph without content keeps its null pointer.
    CPDFStreamObj*& copy = copies[glyph.content];
    if (!copy && glyph.content) {
      copy = &context.doc.Create<CPDFStreamObj>();
      copyContent(*glyph.content, *copy);
    }
    glyph.content = copy;
  }
  // The copy gets a table of its own, because the original font goes on using the old one with the
  // old streams.
  glyphs.table = std::make_shared<const GlyphTable>(std::move(procedures));
  auto copy = std::make_unique<CPDFType3>(fonts.nextHandle(), font.GetRecord(), std::move(glyphs));
  copy->SetResName(font.GetResName());
  copy->AddResourcesOf(font);
  return fonts.Add(std::move(copy));
}

// Under the names that the content has for it.
void replaceResource(PageResources& owner, CBaseResource& shared, CBaseResource& copy) {
  const ResourceUse* found = owner.FindResourceUse(shared);
  if (!found) return;
  // The use is copied before the removal, which may invalidate what the pointer refers to.
  const ResourceUse use = *found;
  owner.RemoveResource(shared);
  owner.AddResourceLike(use, copy);
}

}  // namespace

CPDFPage& replaceByOwnCopy(Context& context, CPDFPage& shared, PageResources& owner, uint32_t change) {
  // The content must be loaded before it is hashed or copied.
  DEDIRO::throwIfFailed(shared.LoadContent());
  auto& copies = context.doc.interpreter->copies;
  OwnCopy& known = copies[{&shared, change}];
  // The object is itself a copy made for this change and already stands in its place.
  if (known.page == &shared) return shared;
  const size_t hash = hashOf(shared.content);
  // The hash is taken from the shared content and not from the copy, whose own bytes may have been
  // changed since.
  if (!known.page || known.hashOfShared != hash) {
    known = {&copyOf(context, shared), hash};
    // `known` is used after this insertion, so the map has to keep references to its elements
    // valid. The 0 is not compared, as the lookup of a copy returns before the hash.
    copies[{known.page, change}] = {known.page, 0};
  }
  replaceResource(owner, shared, *known.page);
  CPDFStructTreeRoot* structure = context.doc.structure->tree.get();
  CPDFPage* page = currentCanvas(context).GetPage();
  // The structure tree refers to templates too, and has to follow the exchange on this page. A
  // canvas that is no page has nothing to exchange there.
  if (structure && page) structure->ReplaceTemplate(shared, *known.page, *page);
  return *known.page;
}

DRV_FONT::IFont& replaceByOwnCopy(Context& context, DRV_FONT::IFont& shared, PageResources& owner,
                                  uint32_t change) {
  const auto* font = dynamic_cast<const CPDFType3*>(&shared);
  if (!font) return shared;
  auto& copies = context.doc.interpreter->fontCopies;
  DRV_FONT::IFont*& known = copies[{&shared, change}];
  if (known == &shared) return shared;
  // No hash is compared for fonts: the first copy serves all later calls with the same change.
  if (!known) {
    known = &copyOf(context, *font);
    copies[{known, change}] = known;
  }
  replaceResource(owner, shared, *known);
  return *known;
}

}  // namespace Vidudi
