// Choosing the font of the following text. pdffonts/manager.h finds and loads it.
#include "content/writer/content_writer.h"
#include "document/cpdf.h"

namespace Vidudi {
namespace {

using namespace DEDIRO;
using DRV_FONT::FontKey;
using DRV_FONT::IFont;

// What SetFont and SetFontEx have in common; the code page of scripts ends before the internal ones.
template <typename Char>
int32_t checkRequest(const Char* name, double size, int32_t codePage) {
  if (!(size >= 0.1)) return kBadFontSize;
  const bool isKnown = codePage >= 0 && codePage <= cpAdobeStd;
  if (!isKnown && codePage != cpGlyphIndexes) return kBadCodePage;
  return name && *name ? 0 : kFontNotFound;
}

}  // namespace

template <typename Char>
int32_t CPDF::setFont(const Char* name, uint32_t style, double size, bool embed, int32_t codePage) {
  IFont* font = nullptr;
  const int32_t code = OnPage("SetFont", [&](CContentWriter&) {
    if (const int32_t wrong = checkRequest(name, size, codePage); wrong < 0) return wrong;
    fontManager_.hostFonts.EnsureScanned();
    const bool byName = fontManager_.selMode == smPostScriptName;
    int32_t error;
    font =
        fontManager_.SelectFont(doc_->fonts,
                                {.name = FontKey::of(std::basic_string_view(name), NameHash::Plain, byName),
                                 .style = style,
                                 .size = size,
                                 .embed = embed,
                                 .codePage = codePage},
                                error);
    return font ? 0 : error;
  });
  return code < 0 ? code : activateFont(*font, style, embed);
}
int32_t CPDF::SetFontA(const char* name, uint32_t style, double size, bool embed, int32_t codePage) {
  return setFont(name, style, size, embed, codePage);
}
int32_t CPDF::SetFontW(const char16_t* name, uint32_t style, double size, bool embed, int32_t codePage) {
  return setFont(name, style, size, embed, codePage);
}

template <typename Char>
int32_t CPDF::setFontEx(const Char* name, uint32_t style, double size, bool embed, int32_t codePage) {
  IFont* font = nullptr;
  const int32_t code = OnPage("SetFontEx", [&](CContentWriter&) {
    if (const int32_t wrong = checkRequest(name, size, codePage); wrong < 0) return wrong;
    fontManager_.hostFonts.EnsureScanned();
    const auto select = [&](bool byName) {
      const auto key = FontKey::of(std::basic_string_view(name), NameHash::LowerCaseNoSpaces, byName);
      int32_t error;
      return fontManager_.SelectFont(
          doc_->fonts, {.name = key, .style = style, .size = size, .embed = embed, .codePage = codePage},
          error);
    };
    font = select(style == 0);  // a PostScript name tells the style itself
    if (!font) font = select(style != 0);
    return font ? 0 : kFontNotFound;
  });
  return code < 0 ? code : activateFont(*font, style, embed);
}
int32_t CPDF::SetFontExA(const char* name, uint32_t style, double size, bool embed, int32_t codePage) {
  return setFontEx(name, style, size, embed, codePage);
}
int32_t CPDF::SetFontExW(const char16_t* name, uint32_t style, double size, bool embed, int32_t codePage) {
  return setFontEx(name, style, size, embed, codePage);
}

int32_t CPDF::SetCIDFont(uint32_t cmap, const char* name, uint32_t style, double size, bool embed) {
  IFont* font = nullptr;
  const int32_t code = Guarded("LoadCIDFont", [&] {
    if (cmap >= doc_->cmaps.size()) return kInvalidHandle;
    if (!(size >= 0.1)) return kBadFontSize;
    if (!name || !*name) return kEmptyText;
    fontManager_.hostFonts.EnsureScanned();
    const bool byName = fontManager_.selMode == smPostScriptName;
    int32_t error;
    font = fontManager_.SelectFont(doc_->fonts,
                                   {.name = FontKey::of(std::string_view(name), NameHash::Plain, byName),
                                    .style = style,
                                    .size = size,
                                    .embed = embed,
                                    .codePage = cpExtCMap,
                                    .cmaps = doc_->cmaps[cmap].get()},
                                   error);
    return font ? 0 : error;
  });
  return code < 0 ? code : activateFont(*font, style, embed);
}

int32_t CPDF::LoadFont(const void* buffer, uint32_t length, uint32_t style, double size, bool embed,
                       int32_t codePage) {
  IFont* font = nullptr;
  const int32_t code = Guarded("LoadFont", [&] {
    if (!HasDocument()) return kNoDocument;
    const auto* bytes = static_cast<const uint8_t*>(buffer);
    const uint32_t count = length & 0x0FFFFFFF;
    if (!bytes || count == 0) return kShortBuffer;
    font = &fontManager_.LoadFont(doc_->fonts,
                                  {.data = std::make_shared<const std::vector<uint8_t>>(bytes, bytes + count),
                                   .collectionIndex = static_cast<int32_t>(length >> 28),
                                   .style = DRV_FONT::normaliseStyle(style),
                                   .embed = embed,
                                   .codePage = codePage},
                                  size);
    return 0;
  });
  return code < 0 ? code : activateFont(*font, style, embed);
}

// Without a page the font is only loaded.
int32_t CPDF::activateFont(IFont& font, uint32_t style, bool embed) {
  const int32_t handle = Guarded("SetFont", [&] {
    if (font.GetResName().empty()) font.CreateResName("FT", resourceNames_);
    if (HasOpenPage()) {
      doc_->currPage->AddResource(font);
      doc_->gState.font = &font;
      emulateStyle(style);
    }
    return static_cast<int32_t>(font.GetHandle());
  });
  const bool isRestricted = embed && HasOpenPage() && font.IsEmbeddingRestricted();
  if (handle < 0 || !isRestricted || font.WasRestrictionReported()) return handle;
  font.SetRestrictionReported();
  const int32_t code = ReportError(kNoEmbedding, "SetFont", font.GetBaseFont().c_str());
  return discarded_ ? code : handle;
}

// Where the font has no such style, its text is slanted or drawn with an outline.
void CPDF::emulateStyle(uint32_t style) {
  TGraphicState& state = doc_->gState;
  const uint32_t wanted = DRV_FONT::normaliseStyle(style), present = state.font->GetFileStyle();
  const auto weight = static_cast<int32_t>(DRV_FONT::weightOf(wanted));
  const auto fileWeight = static_cast<int32_t>(DRV_FONT::weightOf(present));
  state.emulateBold = weight - fileWeight > 200 && weight < state.fontWeight;
  state.emulateItalic = (wanted & ~present & fsItalic) != 0;
}

int32_t CPDF::ChangeFont(uint32_t handle) {
  const int32_t code = OnPage("ChangeFont", [&](CContentWriter&) {
    if (handle >= doc_->fonts.size()) return kInvalidHandle;
    if (doc_->gState.font) doc_->fonts[handle].SetFontSize(doc_->gState.font->GetFontSize());
    return 0;
  });
  if (code < 0) return code;
  IFont& font = doc_->fonts[handle];
  return std::min(activateFont(font, font.GetStyle(), font.IsEmbedded()), 0);
}

int32_t CPDF::ChangeFontSize(double size) {
  return Guarded("ChangeFontSize", [&] {
    if (!doc_->gState.font) return kNoActiveFont;
    if (!(size > 0)) return kInvalidValue;
    return doc_->gState.font->SetFontSize(size), 0;
  });
}

int32_t CPDF::ChangeFontStyle(uint32_t style) {
  if (!doc_->gState.font) return ReportError(kNoActiveFont, "ChangeFontStyle");
  return doc_->gState.font->SetStyle(DRV_FONT::normaliseStyle(style)), 0;
}

int32_t CPDF::ChangeFontStyleEx(uint32_t style) {
  if (!doc_->gState.font) return ReportError(kNoActiveFont, "ChangeFontStyleEx");
  doc_->gState.font->SetStyle(DRV_FONT::normaliseStyle(style));
  return emulateStyle(style), 0;
}

int32_t CPDF::SetFontOrigin(int32_t origin) { return doc_->gState.fontOrigin = origin, 0; }
int32_t CPDF::GetFontOrigin() { return doc_->gState.fontOrigin; }
int32_t CPDF::SetFontWeight(int32_t weight) { return doc_->gState.fontWeight = weight, 0; }
int32_t CPDF::GetFontWeight() { return doc_->gState.fontWeight; }

int32_t CPDF::SetFontSelMode(int32_t mode) {
  if (mode != smFamilyName && mode != smPostScriptName) return ReportError(kInvalidValue, "SetFontSelMode");
  return fontManager_.selMode = mode, 0;
}
int32_t CPDF::GetFontSelMode() { return fontManager_.selMode; }

int32_t CPDF::SetItalicAngle(double angle) {
  if (angle < -30 || angle > 30) return ReportError(kInvalidValue, "SetItalicAngle");
  return settings_.italicAngle = angle, 0;
}
double CPDF::GetItalicAngle() { return settings_.italicAngle; }

}  // namespace Vidudi
