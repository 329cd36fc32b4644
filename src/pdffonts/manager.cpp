/*
 * Chooses, loads and registers the fonts of a document. A request is compared with the fonts of
 * the list, then taken through the kinds in searchOrder, and a newly loaded font enters the list
 * through FontList::Add. Add also enters its address in a register for the whole process, guarded
 * by a mutex; FindLiveFont reads it and the destructor of the list clears it. A handle equals the
 * index in the list, so a font is made with nextHandle() and has to be added before the next is
 * made.
 */
#include "pdffonts/manager.h"

#include <algorithm>
#include <mutex>
#include <unordered_map>

#include "foundation/immortal.h"
#include "pdffonts/loaded_fonts.h"
#include "pdffonts/type1_font.h"

namespace Vidudi {
namespace {

using DRV_FONT::FontKey;
using DRV_FONT::HostFont;
using DRV_FONT::IFont;
using DRV_FONT::StyleRequest;

// All fonts of this process, by address.
struct LiveFonts {
  std::mutex mutex;
  std::unordered_map<const void*, LiveFont> fonts;
};
LiveFonts& liveFonts() {
  static DEDIRO::Immortal<LiveFonts> live;
  return *live;
}

// A PostScript name tells the style itself.
uint32_t loadedStyle(const FontRequest& request) {
  return request.name.isPostScriptName ? FontSource::kOwnStyle : DRV_FONT::normaliseStyle(request.style);
}

// The supplement is not compared, so a difference there does not rule a font out.
bool hasCollection(const TCMapEntry& cmaps, const DRV_FONT::TCFFCIDInfo& collection) {
  return cmaps.encoding->GetRegistry() == collection.registry &&
         cmaps.encoding->GetOrdering() == collection.ordering;
}

}  // namespace

FontList::~FontList() {
  LiveFonts& live = liveFonts();
  const std::lock_guard lock(live.mutex);
  // This runs before fonts_ is destroyed, so the register does not name a font that is gone. A
  // list emptied by TakeAll removes nothing here, and the entries stay for the new owner.
  for (const auto& font : fonts_) live.fonts.erase(font.get());
}

IFont& FontList::Add(std::unique_ptr<IFont> font, HostFont file) {
  // Refers to the font itself and not to its slot in the vector, so it stays valid when the vector
  // grows.
  IFont& added = *fonts_.emplace_back(std::move(font));
  added.SetLastUse({.style = added.GetStyle()});
  LiveFonts& live = liveFonts();
  const std::lock_guard lock(live.mutex);
  live.fonts[&added] = {&added, std::move(file)};
  return added;
}

void FontList::TakeAll(FontList& other) {
  fonts_.reserve(fonts_.size() + other.size());
  for (auto& font : other.fonts_) {
    // The next handle is the present size, so it must be set before the push: with 3 fonts here
    // and 2 there, the moved ones get 3 and 4. The fonts keep their addresses, so the register
    // needs no change.
    font->SetHandle(nextHandle());
    fonts_.push_back(std::move(font));
  }
  other.fonts_.clear();
}

LiveFont FindLiveFont(const void* address) {
  LiveFonts& live = liveFonts();
  const std::lock_guard lock(live.mutex);
  const auto found = live.fonts.find(address);
  // The entry is copied under the lock, but the lock does not keep the font alive: the pointer
  // holds only as long as the list that owns it.
  return found == live.fonts.end() ? LiveFont() : found->second;
}

IFont* CPDFFontManager::SelectFont(FontList& fonts, const FontRequest& request, int32_t& error) {
  return select(fonts, request, Search::AnyFont, error);
}

IFont* CPDFFontManager::LoadHostFont(FontList& fonts, const FontRequest& request) {
  hostFonts.EnsureScanned();
  int32_t error = 0;
  IFont* font = select(fonts, request, Search::FilesOnly, error);
  // Other error codes end in null, just like a font that is not there.
  if (error == kOutOfMemory) throw DEDIRO::CDrvException(error);
  return font;
}

IFont* CPDFFontManager::select(FontList& fonts, const FontRequest& request, Search search, int32_t& error) {
  const bool takesAny = search == Search::AnyFont;
  // Set beforehand and not cleared on success, so callers must go by the returned pointer and not
  // by this code.
  error = kFontNotFound;
  const StyleRequest style(request.style);
  const auto loaded =
      takesAny ? DRV_FONT::FindLoadedFont(fonts.all(), request.name, style, request.codePage, request.cmaps)
               : DRV_FONT::LoadedFontMatch();
  const auto reuse = [&](IFont& font) {
    // A font that was in use with another code page is switched to the wanted one. An external
    // CMap takes the place of a code page, so there is none to set.
    if (!request.cmaps) font.SetCodePage(request.codePage);
    return &font;
  };
  if (loaded.exact && !loaded.isStandIn) return reuse(*loaded.exact);

  // An exact style ends the search, of others the nearest is kept; of equal ones the later.
  HostFont nearest;
  HostFont unsuited;  // tells what is wrong, when there is no other
  for (const int32_t type : searchOrder) {
    if (type == fbtStdFont && takesAny) {
      if (loaded.exact) return reuse(*loaded.exact);
      if (IFont* font = createStdFont(fonts, request, error)) return font;
    }
    // Depends on the file types being neighbours in the enumeration. Other values in searchOrder
    // are passed over.
    const bool isFile = type >= fbtTrueType && type <= fbtOpenType;
    if (!isFile || (request.cmaps && type == fbtType1)) continue;
    const auto match = hostFonts.FindFont(static_cast<EFontBaseType>(type), request.name, style);
    if (!match.font) continue;
    if (type == fbtType1 && !CPDFType1::TakesCodePage(request.codePage)) {
      unsuited = match.font;
      continue;
    }
    // A file that names no collection is not checked. The code set here is what the caller sees if
    // the search ends without a candidate.
    if (request.cmaps && match.font->collection && !hasCollection(*request.cmaps, *match.font->collection)) {
      error = kOtherCollection;
      continue;
    }
    // Ends the search even when loading fails: the caller then gets null and the error, and no
    // other file is tried.
    if (match.isExact) return createHostFont(fonts, match.font, request, error);
    if (!nearest || style.distance(match.font->style) <= style.distance(nearest->style)) nearest = match.font;
  }
  if (loaded.exact) return reuse(*loaded.exact);
  // At equal distance the font in the list wins, which saves loading a file.
  if (loaded.nearest && !converts_ &&
      (!nearest || style.distance(loaded.nearest->GetFileStyle()) <= style.distance(nearest->style))) {
    return reuse(*loaded.nearest);
  }
  if (!nearest) nearest = unsuited;
  return nearest ? createHostFont(fonts, nearest, request, error) : nullptr;
}

IFont* CPDFFontManager::createHostFont(FontList& fonts, const HostFont& file, const FontRequest& request,
                                       int32_t& error) {
  try {
    auto font = CPDFFontBase::Load(fonts.nextHandle(), {.data = DRV_FONT::loadFontData(*file),
                                                        .offset = file->offset,
                                                        .collectionIndex = file->collectionIndex,
                                                        .style = loadedStyle(request),
                                                        .fileStyle = file->style,
                                                        .embed = request.embed,
                                                        .codePage = request.codePage,
                                                        .cmaps = request.cmaps});
    // Reached only when loading has succeeded, so a failure leaves the list and its next handle as
    // they were.
    return &fonts.Add(std::move(font), file);
  } catch (const DEDIRO::CDrvException& e) {
    error = e.code();
    return nullptr;
  }
}

IFont* CPDFFontManager::createStdFont(FontList& fonts, const FontRequest& request, int32_t& error) {
  if (request.cmaps) return nullptr;
  const int32_t index = stdFonts.FindStdFontByHash(
      request.name.mode, request.name.hash, DRV_FONT::normaliseStyle(request.style), request.codePage,
      request.name.isPostScriptName ? smPostScriptName : smFamilyName);
  // The error is left alone, so the kFontNotFound from select remains.
  if (index < 0) return nullptr;
  try {
    return &fonts.Add(
        std::make_unique<CPDFStdFont>(fonts.nextHandle(), index, loadedStyle(request), request.codePage));
  } catch (const DEDIRO::CDrvException& e) {
    error = e.code();
    return nullptr;
  }
}

IFont& CPDFFontManager::LoadFont(FontList& fonts, const FontSource& source) {
  return fonts.Add(CPDFFontBase::Load(fonts.nextHandle(), source));
}

IFont* CPDFFontManager::FindSubstituteFont(FontList& formFonts, std::string_view name, uint32_t style,
                                           int32_t codePage, bool forPDFA, CPDFEncoding& pdfDocEncoding) {
  hostFonts.EnsureScanned();
  const auto select = [&](std::string_view wanted, bool isPostScriptName, int32_t page) {
    int32_t error;
    IFont* font = SelectFont(formFonts,
                             {.name = FontKey::of(wanted, DEDIRO::NameHash::Plain, isPostScriptName),
                              .style = style,
                              .embed = true,
                              .codePage = page},
                             error);
    if (font) font->InitEncoding(pdfDocEncoding);
    return font;
  };
  // "Times-Roman" is the name of a font, but no family has it.
  const bool nameFirst = style == fsRegular;
  if (IFont* font = select(name, nameFirst, codePage)) return font;
  if (IFont* font = select(name, !nameFirst, codePage)) return font;
  if (codePage != cp1252 || forPDFA) {
    IFont* font = select("Arial", false, cp1252);
    // With cp1252, which gets here only for PDF/A, the search ends without trying Helvetica; other
    // code pages go on to it.
    if (font || codePage == cp1252) return font;
  }
  return select("Helvetica", false, cp1252);
}

void CPDFFontManager::BeginConversion() noexcept {
  // Only the first call saves the setting, as a second would save the false that is set below.
  // Calls are not counted: one EndConversion restores it.
  if (!converts_) usedStdFonts_ = stdFonts.GetUseStdFonts();
  converts_ = true;
  stdFonts.SetUseStdFonts(false);
}

void CPDFFontManager::EndConversion() noexcept {
  if (converts_) stdFonts.SetUseStdFonts(usedStdFonts_);
  converts_ = false;
}

}  // namespace Vidudi
