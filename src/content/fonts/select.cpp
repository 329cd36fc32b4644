/*
 * Turns a name, a buffer or a handle into the font of the following text. Names are checked, made
 * into a FontKey and looked up, LoadFont goes through loadOnce, and ChangeFont takes its font from
 * the document's list. These paths meet in activateFont, which writes the graphic state. Size and
 * style live twice, there and in the font's last use, so code that changes one has to bring the
 * other in step, as rememberFont does.
 */
#include "content/fonts/select.h"

#include <algorithm>

#include "content/canvas.h"
#include "content/content_state.h"
#include "document/cpdf.h"
#include "foundation/text/encoding.h"
#include "foundation/text/view.h"

namespace Vidudi {
namespace {

using namespace DEDIRO;
using DRV_FONT::FontKey;
using DRV_FONT::IFont;

constexpr double kSmallestSize = 0.1;

// The others are those of imported fonts, and of fonts with a CMap.
bool isCodePageOfCallers(int32_t codePage) {
  return (codePage >= 0 && codePage <= cpAdobeStd) || codePage == cpGlyphIndexes;
}

// What SetFont and SetFontEx have in common.
template <typename Text>
int32_t checkRequest(Context& context, Text name, const FontOptions& options) {
  if (!context.doc.canvas) return kNoOpenPage;
  // The negated comparison refuses NaN too: 0.1 passes, 0.09 and NaN give kBadFontSize.
  if (!(options.size >= kSmallestSize)) return kBadFontSize;
  if (!isCodePageOfCallers(options.codePage)) return kBadCodePage;
  return name.empty() ? kFontNotFound : 0;
}

IFont* select(Context& context, const FontKey& name, const FontOptions& options, int32_t& error,
              TCMapEntry* cmaps = nullptr) {
  context.fonts.hostFonts.EnsureScanned();
  const FontRequest request = {name, options.style, options.embed, options.codePage, cmaps};
  return context.fonts.SelectFont(context.doc.fonts, request, error);
}

template <typename Text>
int32_t selectByMode(Context& context, Text name, const FontOptions& options, TCMapEntry* cmaps = nullptr) {
  const bool byName = context.fonts.selMode == smPostScriptName;
  int32_t error = 0;
  IFont* font = select(context, FontKey::of(name, NameHash::Plain, byName), options, error, cmaps);
  return font ? activateFont(context, *font, options) : failWithFont(context, error, name);
}

template <typename Text>
int32_t selectByAnyName(Context& context, Text name, const FontOptions& options) {
  // Without a style the PostScript name comes first: it tells the style itself.
  for (const bool byName : {options.style == fsNone, options.style != fsNone}) {
    // Each try has its own error, which is dropped: if both fail, the caller gets kFontNotFound.
    // With fsNone the order is PostScript name, then family; with fsItalic it is family, then
    // PostScript name.
    int32_t error = 0;
    IFont* font = select(context, FontKey::of(name, NameHash::LowerCaseNoSpaces, byName), options, error);
    if (font) return activateFont(context, *font, options);
  }
  return failWithFont(context, kFontNotFound, name);
}

template <typename Char>
int32_t setCIDFont(Context& context, uint32_t cmap, const Char* name, const FontOptions& options) {
  // No open page is demanded here, unlike in checkRequest: without one, activateFont just
  // remembers size and style. The index is unsigned, so this one comparison guards the access to
  // cmaps below.
  if (cmap >= context.doc.cmaps.size()) return kInvalidHandle;
  if (!(options.size >= kSmallestSize)) return kBadFontSize;
  if (!name || !*name) return kEmptyText;
  return selectByMode(context, viewOrEmpty(name), options, context.doc.cmaps[cmap].get());
}

// Where the active font has not the style, its text is slanted or drawn with an outline.
void emulateStyle(TGraphicState& state) {
  const uint32_t wanted = state.fontStyle, present = state.font->GetFileStyle();
  // Both conditions must hold for the outline. A file that has the wanted weight is left alone
  // whatever fontWeight says; where it lacks it, the wanted weight must also be below fontWeight.
  state.emulateBold = DRV_FONT::lacksWeight(wanted, present) &&
                      static_cast<int32_t>(DRV_FONT::weightOf(wanted)) < state.fontWeight;
  state.emulateItalic = (wanted & ~present & fsItalic) != 0;
}

// A font that is loaded on each page is the same one, as a font that SetFont finds again.
IFont& loadOnce(Context& context, const FontSource& source, uint32_t style) {
  auto& known = context.doc.content->loadedFonts;
  // The style is part of the match, normalised on both sides, so the same bytes under two styles
  // become two fonts, each with its own last use.
  const auto same = std::ranges::find_if(known, [&](const ContentState::LoadedFont& each) {
    return each.style == DRV_FONT::normaliseStyle(style) && each.source.isSameFont(source);
  });
  if (same != known.end()) return *same->font;
  IFont& font = context.fonts.LoadFont(context.doc.fonts, source);
  // The entry keeps the font's address, so the font must stay in its place as long as the entry
  // exists.
  known.push_back({&font, source, DRV_FONT::normaliseStyle(style)});
  return font;
}

int32_t changeFontStyle(Context& context, uint32_t style) {
  // Called for its exception alone: without an active font it throws before the style is written.
  activeFont(context);
  context.doc.gState.fontStyle = DRV_FONT::normaliseStyle(style);
  rememberFont(context.doc.gState);
  return 0;
}

}  // namespace

int32_t failWithFont(Context& context, int32_t code, std::string_view name) {
  return context.Fail(code, name);
}
int32_t failWithFont(Context& context, int32_t code, std::u16string_view name) {
  return context.Fail(code, UnicodeToUTF8(name));
}

IFont& activeFont(Context& context) {
  if (!context.doc.gState.font) throw CDrvException(kNoActiveFont);
  return *context.doc.gState.font;
}

int32_t setFont(Context& context, std::string_view name, const FontOptions& options) {
  const int32_t code = checkRequest(context, name, options);
  return code < 0 ? code : selectByMode(context, name, options);
}
int32_t setFont(Context& context, std::u16string_view name, const FontOptions& options) {
  const int32_t code = checkRequest(context, name, options);
  return code < 0 ? code : selectByMode(context, name, options);
}

int32_t setFontEx(Context& context, std::string_view name, const FontOptions& options) {
  const int32_t code = checkRequest(context, name, options);
  return code < 0 ? code : selectByAnyName(context, name, options);
}
int32_t setFontEx(Context& context, std::u16string_view name, const FontOptions& options) {
  const int32_t code = checkRequest(context, name, options);
  return code < 0 ? code : selectByAnyName(context, name, options);
}

int32_t activateFont(Context& context, IFont& font, const FontOptions& options) {
  if (font.GetResName().empty()) font.CreateResName("FT", context.names);
  const auto handle = static_cast<int32_t>(font.GetHandle());
  // Zero, a negative size and NaN all fall back to the last use: if that was 14, a request with
  // size 0 gives 14.
  const double size = options.size > 0 ? options.size : font.GetLastUse().size;
  // Stands before the page test so that size and style survive a call without an open page.
  font.SetLastUse({size, DRV_FONT::normaliseStyle(options.style)});
  if (!context.doc.canvas) return handle;
  TGraphicState& state = context.doc.gState;
  state.font = &font;
  state.fontSize = size;
  // Read back from the last use to get the normalised style. emulateStyle reads this and the font,
  // so both are set before it.
  state.fontStyle = font.GetLastUse().style;
  emulateStyle(state);
  // The flag on the font limits the warning to one for each font, however often it is activated.
  if (options.embed && font.IsEmbeddingRestricted() && !font.WasRestrictionReported()) {
    font.SetRestrictionReported();
    context.Warn(kNoEmbedding, font.GetBaseFont());
  }
  return handle;
}

void rememberFont(const TGraphicState& state) {
  if (state.font) state.font->SetLastUse({state.fontSize, state.fontStyle});
}

int32_t changeFont(Context& context, uint32_t handle) {
  Document& doc = context.doc;
  if (!doc.canvas) return kNoOpenPage;
  if (handle >= doc.fonts.size()) return kInvalidHandle;
  IFont& font = doc.fonts[handle];
  // The present size goes along: text at 14 stays at 14 with the other font. With no active font
  // the size is 0, which makes activateFont take that of the font's last use.
  const FontOptions options{.style = font.GetLastUse().style,
                            .size = doc.gState.font ? doc.gState.fontSize : 0,
                            .embed = font.IsEmbedded()};
  // Turns a handle into the promised 0: handle 7 gives 0, while a negative code would pass
  // through.
  return std::min(activateFont(context, font, options), 0);
}

int32_t changeFontSize(Context& context, double size) {
  activeFont(context);
  // A size below kSmallestSize is accepted here: 0.05 passes, though SetFont refuses it. Zero,
  // negative sizes and NaN do not.
  if (!(size > 0)) return kInvalidValue;
  context.doc.gState.fontSize = size;
  rememberFont(context.doc.gState);
  return 0;
}

int32_t CPDF::SetFontA(const char* name, uint32_t style, double size, bool embed, int32_t codePage) {
  return Guarded("SetFont", [&](Context& context) {
    return setFont(context, viewOrEmpty(name), {style, size, embed, codePage});
  });
}
int32_t CPDF::SetFontW(const char16_t* name, uint32_t style, double size, bool embed, int32_t codePage) {
  return Guarded("SetFont", [&](Context& context) {
    return setFont(context, viewOrEmpty(name), {style, size, embed, codePage});
  });
}
int32_t CPDF::SetFontExA(const char* name, uint32_t style, double size, bool embed, int32_t codePage) {
  return Guarded("SetFontEx", [&](Context& context) {
    return setFontEx(context, viewOrEmpty(name), {style, size, embed, codePage});
  });
}
int32_t CPDF::SetFontExW(const char16_t* name, uint32_t style, double size, bool embed, int32_t codePage) {
  return Guarded("SetFontEx", [&](Context& context) {
    return setFontEx(context, viewOrEmpty(name), {style, size, embed, codePage});
  });
}

int32_t CPDF::SetCIDFont(uint32_t cmap, const char* name, uint32_t style, double size, bool embed) {
  return Guarded("LoadCIDFont", setCIDFont<char>, cmap, name, FontOptions{style, size, embed, cpExtCMap});
}
int32_t CPDF::SetCIDFontW(uint32_t cmap, const char16_t* name, uint32_t style, double size, bool embed) {
  return Guarded("LoadCIDFont", setCIDFont<char16_t>, cmap, name, FontOptions{style, size, embed, cpExtCMap});
}

int32_t CPDF::LoadFont(const void* buffer, uint32_t length, uint32_t style, double size, bool embed,
                       int32_t codePage) {
  return Guarded("LoadFont", [&](Context& context) {
    if (!context.HasDocument()) return kNoDocument;
    const auto* bytes = static_cast<const uint8_t*>(buffer);
    // The length carries two values: the low 28 bits count the bytes, the top four are the index
    // in a font collection. 0x20001000 means 4096 bytes and index 2; 0x20000000 has a count of 0
    // and gives kShortBuffer.
    const uint32_t count = length & 0x0FFFFFFF;
    if (!bytes || count == 0) return kShortBuffer;
    if (!isCodePageOfCallers(codePage)) return kBadCodePage;
    const FontSource source{.data = DRV_FONT::keepFontData({bytes, count}),
                            .collectionIndex = static_cast<int32_t>(length >> 28),
                            .embed = embed,
                            .codePage = codePage};
    IFont& font = loadOnce(context, source, style);
    // loadOnce hands back a known font as it is, so the code page of this call is set afterwards.
    font.SetCodePage(codePage);
    return activateFont(context, font, {.style = style, .size = size, .embed = embed});
  });
}

int32_t CPDF::ChangeFont(uint32_t handle) { return Guarded("ChangeFont", changeFont, handle); }
int32_t CPDF::ChangeFontSize(double size) { return Guarded("ChangeFontSize", changeFontSize, size); }

int32_t CPDF::ChangeFontStyle(uint32_t style) { return Guarded("ChangeFontStyle", changeFontStyle, style); }

int32_t CPDF::ChangeFontStyleEx(uint32_t style) {
  return Guarded("ChangeFontStyleEx", [&](Context& context) {
    changeFontStyle(context, style);
    // Must follow changeFontStyle, which writes the style read here and has already thrown if
    // there is no active font. ChangeFontStyle omits this step and leaves the emulation flags as
    // they were.
    emulateStyle(context.doc.gState);
  });
}

int32_t CPDF::SetFontOrigin(int32_t origin) {
  return Guarded("SetFontOrigin", [&](Context& context) { context.doc.gState.fontOrigin = origin; });
}
int32_t CPDF::GetFontOrigin() {
  return Answer("GetFontOrigin", [](Context& context) { return context.doc.gState.fontOrigin; });
}
int32_t CPDF::SetFontWeight(int32_t weight) {
  // Emulated bold is not worked out again here: for it, a new weight counts from the next
  // emulateStyle, as in SetFont or ChangeFontStyleEx.
  return Guarded("SetFontWeight", [&](Context& context) { context.doc.gState.fontWeight = weight; });
}
int32_t CPDF::GetFontWeight() {
  return Answer("GetFontWeight", [](Context& context) { return context.doc.gState.fontWeight; });
}

int32_t CPDF::SetFontSelMode(int32_t mode) {
  return Guarded("SetFontSelMode", [&](Context& context) {
    if (mode != smFamilyName && mode != smPostScriptName) return kInvalidValue;
    // SetFont and SetCIDFont read this mode at each call. SetFontEx tries both kinds of name and
    // ignores it.
    context.fonts.selMode = mode;
    return 0;
  });
}
int32_t CPDF::GetFontSelMode() {
  return Answer("GetFontSelMode", [](Context& context) { return context.fonts.selMode; });
}

int32_t CPDF::SetItalicAngle(double angle) {
  return Guarded("SetItalicAngle", [&](Context& context) {
    // Both ends are valid: 30 is stored, while 30.5 gives kInvalidValue and leaves the former
    // angle.
    if (angle < -30 || angle > 30) return kInvalidValue;
    context.settings.italicAngle = angle;
    return 0;
  });
}
double CPDF::GetItalicAngle() {
  return Answer("GetItalicAngle", [](Context& context) { return context.settings.italicAngle; });
}

}  // namespace Vidudi
