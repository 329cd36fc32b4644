/*
 * Chooses the fonts in which form fields and annotations show their text. The searches go through
 * chosenOnce, which keeps their results in FormState under name, code page and style. fontForText
 * looks for one font that has a whole text, and fallbackFontsFor gathers several where there is
 * none. When the form goes, releaseFormFonts hands its fonts to the document and remembers them,
 * so that a later form borrows them instead of loading them again.
 */
#include "content/fonts/form_fonts.h"

#include <algorithm>
#include <string>

#include "content/fonts/wide_families.h"
#include "document/state/forms.h"
#include "fontdriver/text/unicode.h"
#include "foundation/text/encoding.h"
#include "pdffonts/host_font.h"

namespace Vidudi {
namespace {

using DRV_FONT::IFont;

// Searching the host's fonts for each of many fields would take most of their time.
template <typename Search>
IFont* chosenOnce(Context& context, std::u16string name, uint32_t style, int32_t codePage, Search search) {
  FormState& forms = *context.doc.forms;
  // Underlining and striking out do not call for another font, so such text shares the entry of
  // the plain style.
  style &= ~static_cast<uint32_t>(fsUnderlined | fsStriked);
  // The code page becomes the last character of the key: one name asked for with cp1252 and with
  // cpUnicode has two entries.
  name += static_cast<char16_t>(codePage);
  if (const auto known = forms.chosenFonts.find({name, style}); known != forms.chosenFonts.end())
    return known->second;
  // A font of an earlier form belongs to the document by now. It is noted as borrowed and not
  // loaded a second time.
  const auto released = forms.releasedFonts.find({name, style});
  IFont* font = released == forms.releasedFonts.end() ? search(forms, style)
                                                      : forms.borrowedFonts.emplace_back(released->second);
  if (font && font->GetResName().empty()) font->CreateResName("FT", context.names);
  // A null is stored as well, so a search that failed is not repeated for the next field.
  forms.chosenFonts[{name, style}] = font;
  return font;
}

IFont* unicodeFont(Context& context, std::u16string_view family, uint32_t wanted) {
  return chosenOnce(
      context, std::u16string(family), wanted, cpUnicode, [&](FormState& forms, uint32_t style) {
        context.fonts.hostFonts.EnsureScanned();
        int32_t error = 0;
        IFont* font =
            context.fonts.SelectFont(forms.fonts,
                                     {.name = DRV_FONT::FontKey::of(family, DEDIRO::NameHash::Plain, false),
                                      .style = style,
                                      .embed = true,
                                      .codePage = cpUnicode},
                                     error);
        // Anything but a CID font that may be embedded counts as not found, and chosenOnce
        // remembers it as null. The error code of SelectFont is not passed on.
        return font && font->IsCIDFont() && !font->IsEmbeddingRestricted() ? font : nullptr;
      });
}

// "ABCDEF+Name". A subset has the glyphs of some old text only, often under codes of its own.
constexpr size_t kSubsetTag = 7;
// The first "+" must stand at index 6, as in "ABCDEF+Name"; "AB+Name" is an ordinary name.
bool isSubset(const IFont& font) { return font.GetBaseFont().find('+') == kSubsetTag - 1; }

// The PDFDocEncoding that the Type 1 fonts of the form share.
CPDFEncoding& FindStdType1Encoding(Document& doc) {
  // A reference to the pointer in the form state, so the assignment below fills it for the next
  // caller.
  CPDFEncoding*& shared = doc.forms->pdfDocEncoding;
  if (shared) return *shared;
  const std::shared_ptr<CPDFEncoding> encoding = CPDFEncoding::PDFDoc();
  // The document's list keeps the encoding alive. The form state has a plain pointer, which would
  // dangle once the local shared pointer is gone.
  doc.objects.push_back(encoding);
  shared = encoding.get();
  return *shared;
}

// The host does not know a font that came from memory. Its bytes tell it from others of its name.
IFont* formFontOf(Context& context, const CPDFFontBase& loaded) {
  // The address goes into the key, not the content: two buffers with equal bytes give two entries.
  const auto bytes = reinterpret_cast<uintptr_t>(loaded.GetSource().data.get());
  const std::string name = loaded.GetBaseFont() + '/' + std::to_string(bytes);
  return chosenOnce(context, DEDIRO::AnsiToUnicode(name), loaded.GetStyle(), loaded.GetCodePage(),
                    [&](FormState& forms, uint32_t) {
                      // A copy, so that asking for embedding does not change the loaded font's own
                      // source.
                      FontSource source = loaded.GetSource();
                      source.embed = true;
                      IFont& font = context.fonts.LoadFont(forms.fonts, source);
                      font.InitEncoding(FindStdType1Encoding(context.doc));
                      return &font;
                    });
}

IFont& standardFormFont(Context& context, std::string_view name, int32_t codePage) {
  // Must live until the search is done, as its destructor puts the caller's search order and modes
  // back, also when the line below throws.
  const StandardFontsFirst preference(context.fonts);
  IFont* font = FindSubstituteFont(context, name, fsRegular, codePage);
  if (!font) throw DEDIRO::CDrvException(context.Fail(kFontNotFound, name));
  return *font;
}

}  // namespace

IFont* FindSubstituteFont(Context& context, std::string_view name, uint32_t wanted, int32_t codePage) {
  return chosenOnce(context, DEDIRO::AnsiToUnicode(name), wanted, codePage,
                    [&](FormState& forms, uint32_t style) {
                      const bool forPDFA = context.doc.pdfVersion == pvPDFA_2005;
                      return context.fonts.FindSubstituteFont(forms.fonts, name, style, codePage, forPDFA,
                                                              FindStdType1Encoding(context.doc));
                    });
}

IFont* formFontLike(Context& context, const IFont& model) {
  // A font without a host file came from memory and is loaded again from its bytes. Other kinds of
  // font, for which the cast gives null, are looked up by name, so `loaded` is not null where it
  // is dereferenced.
  const auto* loaded = dynamic_cast<const CPDFFontBase*>(&model);
  const bool isOfHost = !loaded || FindLiveFont(&model).file;
  return isOfHost ? FindSubstituteFont(context, model.GetBaseFont(), model.GetStyle(), model.GetCodePage())
                  : formFontOf(context, *loaded);
}

IFont& defaultFormFont(Context& context) { return standardFormFont(context, "Helvetica", cpPDFDocEnc); }

IFont& checkMarkFont(Context& context) { return standardFormFont(context, "ZapfDingbats", cpSymbol); }

IFont& fontForText(Context& context, IFont& font, std::u16string_view text) {
  const std::u32string characters = DRV_FONT::Utf16ToUtf32(text);
  IFont* best = &font;
  // An imported subset is replaced even if it seems to have the characters, and a full imported
  // font only if some are missing. The name is searched without its tag: "ABCDEF+Name" becomes
  // "Name".
  if (font.IsImported() && !text.empty() && (isSubset(font) || countMissing(font, characters) > 0)) {
    const std::string_view name =
        std::string_view(font.GetBaseFont()).substr(isSubset(font) ? kSubsetTag : 0);
    best = FindSubstituteFont(context, name, font.GetStyle(), cp1252);
    if (!best) best = &defaultFormFont(context);
  }
  if (countMissing(*best, characters) == 0) return *best;
  const auto completeFont = [&](std::u16string_view family) {
    IFont* other = family.empty() ? nullptr : unicodeFont(context, family, font.GetStyle());
    return other && countMissing(*other, characters) == 0 ? other : nullptr;
  };
  // The family of the best font so far comes first, to keep the look, then the wide families in
  // their order.
  if (IFont* other = completeFont(best->GetFamilyName())) return *other;
  for (const std::u16string_view family : kWideFamilies) {
    if (IFont* other = completeFont(family)) return *other;
  }
  // Still lacks characters here. The caller can fill the gaps with fallbackFontsFor.
  return *best;
}

FallbackFonts fallbackFontsFor(Context& context, const IFont& font, std::u16string_view text) {
  std::u32string missing = DRV_FONT::Utf16ToUtf32(text);
  // Strikes out what the source has and tells whether that was anything. With "abc" missing, a
  // font that has "a" and "b" leaves "c" and gives true.
  const auto takeFrom = [&](const IFont& source) {
    return std::erase_if(missing, [&](char32_t character) { return source.HasCharacter(character); }) > 0;
  };
  takeFrom(font);
  FallbackFonts fallbacks;
  for (const std::u16string_view family : kWideFamilies) {
    if (missing.empty()) break;
    IFont* other = unicodeFont(context, family, font.GetStyle());
    // A font that adds nothing is left out, so the runs are not split for its sake.
    if (other && takeFrom(*other)) fallbacks.Add(*other);
  }
  return fallbacks;
}

double measureLine(Context& context, IFont& font, std::u16string_view text, double size,
                   const DRV_FONT::TextSpacing& spacing) {
  return fallbackFontsFor(context, font, text).TextWidth(font, text, size, spacing);
}

IFont& embeddedFormFont(Context& context) {
  for (const std::u16string_view family : kWideFamilies) {
    if (IFont* font = unicodeFont(context, family, fsRegular)) return *font;
  }
  throw DEDIRO::CDrvException(context.Fail(kFontNotFound, DEDIRO::UnicodeToUTF8(kWideFamilies[0])));
}

void releaseFormFonts(Document& doc) {
  FormState& forms = *doc.forms;
  // The names are noted while the form's list still has the fonts, before TakeAll hands them over.
  for (const auto& font : forms.fonts.all()) {
    if (!font->GetResName().empty()) forms.releasedNames.emplace(font->GetResName(), font.get());
  }
  doc.fonts.TakeAll(forms.fonts);
  // A null among the released fonts would be handed out by chosenOnce as the answer, and a later
  // form would not search again.
  std::erase_if(forms.chosenFonts, [](const auto& chosen) { return !chosen.second; });
  // Merging leaves behind the entries whose key is known already, hence the clear that follows.
  forms.releasedFonts.merge(forms.chosenFonts);
  forms.chosenFonts.clear();
  forms.borrowedFonts.clear();
}

IFont* SelectTextFont(Context& context, std::string_view name, IFont* font, double size) {
  if (!font) font = FindSubstituteFont(context, name, fsRegular, cp1252);
  TGraphicState& state = context.doc.gState;
  // Set even when nothing was found: the state then has no active font, but keeps its old size and
  // style.
  state.font = font;
  if (!font) return nullptr;
  state.fontSize = size;
  state.fontStyle = font->GetStyle();
  font->SetInUse();
  return font;
}

}  // namespace Vidudi
