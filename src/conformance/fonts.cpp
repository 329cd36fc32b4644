#include "conformance/fonts.h"

#include <algorithm>
#include <array>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "document/state/fonts.h"
#include "document/state/forms.h"
#include "pdffonts/font_flags.h"
#include "pdffonts/imported/simple_font.h"
#include "pdffonts/imported/type0_font.h"
#include "pdffonts/loaded_fonts.h"
#include "pdffonts/std14.h"
#include "pdffonts/symbol_widths.h"

namespace Vidudi {
namespace {

using DEDIRO::CDrvException;
using DEDIRO::NameHash;
using DRV_FONT::FontKey;
using DRV_FONT::IFont;

using SearchOrder = std::array<int32_t, 4>;
// fbtDisabled fills the places that are left over. The two orders for CID fonts leave Type 1 out.
constexpr SearchOrder kType1First = {fbtType1, fbtOpenType, fbtTrueType, fbtDisabled};
constexpr SearchOrder kTrueTypeFirst = {fbtTrueType, fbtOpenType, fbtType1, fbtDisabled};
constexpr SearchOrder kCompactCIDFirst = {fbtOpenType, fbtTrueType, fbtDisabled, fbtDisabled};
constexpr SearchOrder kTrueTypeCIDFirst = {fbtTrueType, fbtOpenType, fbtDisabled, fbtDisabled};

constexpr int32_t kCallerCancels = -1;

// A program of the font's own kind is the most likely to have its glyphs and widths.
const SearchOrder& searchOrderFor(const IFont& font) {
  if (!font.IsCIDFont()) return font.GetFontType() == ftTrueType ? kTrueTypeFirst : kType1First;
  return font.GetFontFileType() == ffsCIDFontType2 ? kTrueTypeCIDFirst : kCompactCIDFirst;
}

// Holds also for what the caller's callback selects.
class SearchOrderScope {
 public:
  // The old order is taken out and put back by the destructor, also when the search or the
  // caller's callback ends in an exception. A copy would put it back a second time, so copying is
  // forbidden.
  SearchOrderScope(CPDFFontManager& fonts, const SearchOrder& order)
      : fonts_(fonts), before_(std::exchange(fonts.searchOrder, order)) {}
  SearchOrderScope(const SearchOrderScope&) = delete;
  SearchOrderScope& operator=(const SearchOrderScope&) = delete;
  ~SearchOrderScope() { fonts_.searchOrder = before_; }

 private:
  CPDFFontManager& fonts_;
  SearchOrder before_;
};

struct Candidate {
  FontKey name;
  uint32_t style;
};

// An imported one is still a standard font when it has a text map, or widths, of its own.
int32_t standardIndexOf(const IFont& font) {
  // An imported simple font without a descriptor is looked up by its base font name. The rest,
  // Type 3 included, answer with their own index. A negative result means that the font is no
  // standard font.
  const auto* imported = dynamic_cast<const CPDFAnsiFontBase*>(&font);
  const bool isBare = imported && !imported->GetFontDescriptor() && font.GetFontType() != ftType3;
  return isBare ? FindStdFontIndexByName(imported->GetRecord().baseFont) : font.GetFontIndex();
}

// Its names, and then the family that usually stands in for it.
std::vector<Candidate> candidatesFor(const IFont& font, const DRV_FONT::FontNameAndStyle& wanted) {
  constexpr NameHash kLoose = NameHash::LowerCaseNoSpaces;
  std::vector<Candidate> candidates;
  // The order counts, because replaceFromHost takes the first that is found. The last argument of
  // FontKey::of tells the name of a single font (true) from that of a family (false). For a simple
  // font with wanted.isFamily set, the family is tried first and the full name second; for a CID
  // font it is the other way round.
  if (const int32_t index = standardIndexOf(font); index >= 0) {
    candidates = {{FontKey::of(wanted.name, NameHash::Plain, true), wanted.style},
                  {FontKey::of(GetStdFontInfo(index).family, NameHash::Plain, false), wanted.style}};
  } else {
    const bool familyFirst = wanted.isFamily && !font.IsCIDFont();
    candidates = {{FontKey::of(wanted.name, kLoose, !familyFirst), wanted.style},
                  {FontKey::of(wanted.name, kLoose, familyFirst), wanted.style}};
  }
  const auto* substitute = font.IsCIDFont() ? nullptr : DRV_FONT::FindSubstituteFamily(font.GetBaseFont());
  // The substitute brings its own style instead of the wanted one.
  if (substitute) candidates.push_back({FontKey::of(substitute->family, kLoose, false), substitute->style});
  return candidates;
}

// Returns normally for a restricted font when the option is set, so callers have to test the
// restriction again before they embed.
void checkLicence(const Check& check, const IFont& font) {
  if (font.IsEmbeddingRestricted()) check.Require(coNoFontEmbedding, kEmbeddingForbidden);
}

bool replaceFromHost(Check& check, IFont& font, const DRV_FONT::FontNameAndStyle& wanted) {
  Context& context = check.context;
  for (const Candidate& candidate : candidatesFor(font, wanted)) {
    const FontRequest request{.name = candidate.name,
                              .style = candidate.style,
                              .embed = true,
                              .codePage = font.IsCIDFont() ? cpUnicode : cp1252};
    IFont* found = context.fonts.LoadHostFont(context.doc.importedFonts->replacements, request);
    if (!found) continue;
    checkLicence(check, *found);
    // Getting here with a restricted font means that coNoFontEmbedding is set. The search ends
    // without trying the other names, and replaceFont then returns false instead of asking the
    // caller.
    if (found->IsEmbeddingRestricted()) return false;
    replaceProgram(font, static_cast<CPDFFontBase&>(*found));
    return true;
  }
  return false;
}

void askCaller(Check& check, IFont& font, const DRV_FONT::FontNameAndStyle& wanted) {
  if (!check.onFontNotFound) throw CDrvException(kFontNotEmbedded);
  const int32_t index = standardIndexOf(font);
  const bool isSymbolic = index >= 0 ? index >= kFirstSymbolFont : (font.GetFlags() & kFontSymbolic) != 0;
  const int32_t answer =
      check.onFontNotFound(check.data, &font, wanted.name.c_str(), wanted.style, index, isSymbolic);
  // The order decides which error is reported. A stop comes first, then the caller's -1, both as
  // kCanceled. An answer that leaves the font without a replacement is kFontNotEmbedded, even if
  // it was 0 or another error; the code of the answer itself counts only when a replacement is
  // there.
  check.EndIfStopped();
  if (answer == kCallerCancels) throw CDrvException(kCanceled);
  if (!hasReplacement(font)) throw CDrvException(kFontNotEmbedded);
  DEDIRO::throwIfFailed(answer);
}

// A standard font, or an imported one without a program.
bool replaceFont(Check& check, IFont& font) {
  // With the option, standard and CID fonts are left alone without a search, while others are
  // still looked for on the machine. Without it, a CID font that is not found throws at once: the
  // caller is not asked about those.
  const bool mayStay = check.Has(coNoFontEmbedding);
  if (mayStay && (standardIndexOf(font) >= 0 || font.IsCIDFont())) return false;
  const SearchOrderScope order(check.context.fonts, searchOrderFor(font));
  const DRV_FONT::FontNameAndStyle wanted = BuildFamilyNameAndStyle(font);
  if (replaceFromHost(check, font, wanted)) return true;
  if (mayStay) return false;
  if (font.IsCIDFont()) throw CDrvException(kCIDFontNotEmbedded);
  askCaller(check, font, wanted);
  return true;
}

bool embedHostFont(Check& check, CPDFFontBase& font) {
  // Comes before the test for an embedded program, so a restricted font that is already embedded
  // needs the option too.
  checkLicence(check, font);
  if (font.IsEmbedded()) return true;
  if (font.IsEmbeddingRestricted()) return false;
  if (font.IsCIDFont()) throw CDrvException(kCIDFontNotEmbedded);
  font.Embed();
  return true;
}

// A viewer writes new text with the fonts of a form, so their glyphs have to stay.
bool sharesGlyphsWithForm(const Document& doc, const IFont& font) {
  const auto* composite = dynamic_cast<const CPDFType0*>(&font);
  // Compared by address: the page and the form may have different Type 0 fonts around one
  // descendant, which holds the glyphs.
  return composite && std::ranges::any_of(doc.forms->fonts.all(), [&](const auto& formFont) {
           const auto* other = dynamic_cast<const CPDFType0*>(formFont.get());
           return other && &other->GetDescendant() == &composite->GetDescendant();
         });
}

bool embedFont(Check& check, IFont& font) {
  if (!font.ShowsVisibleText() || font.GetFontType() == ftType3) return true;
  if (auto* hostFont = dynamic_cast<CPDFFontBase*>(&font)) return embedHostFont(check, *hostFont);
  // Such a font is left untouched here, and no replacement is sought if it has no program.
  if (!check.IsForPDFA() && sharesGlyphsWithForm(check.context.doc, font)) return font.IsEmbedded();
  if (!font.IsEmbedded() && !hasReplacement(font) && !replaceFont(check, font)) return false;
  font.LoadFont();
  return true;
}

bool embedAll(Check& check, const FontList& fonts) {
  bool isComplete = true;
  // &= does not stop at the first false, so the fonts that follow are embedded as well. The size
  // is read anew, because askCaller may add fonts.
  for (size_t handle = 0; handle < fonts.size(); ++handle) isComplete &= embedFont(check, fonts[handle]);
  return isComplete;
}

void checkFontPDFA(const IFont& font) {
  const auto* imported = dynamic_cast<const CPDFImportedFont*>(&font);
  // Fonts that are not imported, and those without visible text, pass without a look.
  if (!imported || !font.ShowsVisibleText()) return;
  if (imported->UsesDefaultGlyph()) throw CDrvException(kMissingGlyph);
  const auto* composite = dynamic_cast<const CPDFType0*>(&font);
  if (composite && !composite->SuitsItsCMap()) throw CDrvException(kOtherCollection);
}

// The caller may have chosen stand-ins that are only named. Those for Type 0 fonts lend their programs.
bool embedStandIns(Check& check) {
  bool isComplete = true;
  for (const auto& font : check.context.doc.importedFonts->replacements.all()) {
    if (!font->IsInUse() || font->IsCIDFont()) continue;
    // The cast holds only while everything in this list derives from CPDFFontBase, as
    // replaceFromHost expects of the fonts loaded into it.
    isComplete &= embedHostFont(check, static_cast<CPDFFontBase&>(*font));
  }
  return isComplete;
}

}  // namespace

bool embedFonts(Check& check) {
  const Document& doc = check.context.doc;
  bool isComplete = embedAll(check, doc.fonts);
  if (check.IsForPDFA() || check.Has(coFlattenFormFields)) isComplete &= embedAll(check, doc.forms->fonts);
  // embedStandIns stands on the left so that it runs even when isComplete is already false.
  return embedStandIns(check) && isComplete;
}

void checkFontsPDFA(const Document& doc) {
  for (const auto& font : doc.fonts.all()) checkFontPDFA(*font);
  for (const auto& font : doc.forms->fonts.all()) checkFontPDFA(*font);
}

}  // namespace Vidudi
