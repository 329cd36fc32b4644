/*
 * Gives imported fonts their names and text metrics, and answers questions about any font by
 * looking at its actual class. A derived font calls describe while it is built; that reads the
 * descriptor where there is one and otherwise goes by the base font name. The free functions cast
 * to the imported, Type 0 or standard class and fall back to what IFont itself tells. The same
 * casts lead a replacement to the font that it is for.
 */
#include "pdffonts/imported/imported_font.h"

#include <algorithm>

#include "foundation/text/encoding.h"
#include "pdffonts/font_flags.h"
#include "pdffonts/imported/type0_font.h"
#include "pdffonts/std14.h"

namespace Vidudi {
namespace {

constexpr float kFixedSpaceWidth = 600;
constexpr float kSpaceWidth = 250;

// Clamped before the cast, as a double out of range has no defined int16_t value. The range is
// symmetric, so a negated metric fits as well: 70000 becomes 32767 and -70000 becomes -32767.
int16_t toMetric(double value) { return static_cast<int16_t>(std::clamp(value, -32767.0, 32767.0)); }
uint16_t toLength(double value) { return static_cast<uint16_t>(std::clamp(value, 0.0, 65535.0)); }

// The order matters, since a metric that is 0 is taken from one set before it. A box of 0 -200
// 1000 900 without other metrics gives ascent 900, descent -200, cap height 900, line height 1100
// and strikeout position 450.
void takeMetrics(const CPDFFontDescriptor& descriptor, DRV_FONT::TFontMetrics& metrics) {
  std::ranges::transform(descriptor.fontBBox, metrics.fontBBox.begin(), toMetric);
  metrics.ascent = descriptor.ascent != 0 ? toMetric(descriptor.ascent) : metrics.fontBBox[3];
  metrics.descent = descriptor.descent != 0 ? toMetric(descriptor.descent) : metrics.fontBBox[1];
  metrics.capHeight = descriptor.capHeight != 0 ? toMetric(descriptor.capHeight) : metrics.ascent;
  // The absolute value lets a descent that was given as positive count the same.
  metrics.lineHeight = toLength(metrics.ascent + std::abs(metrics.descent));
  metrics.strikeoutPosition = static_cast<int16_t>(metrics.capHeight / 2);
  metrics.avgWidth = toMetric(descriptor.avgWidth.value_or(0));
  metrics.xHeight = toLength(descriptor.xHeight.value_or(0));
  metrics.missingWidth = toLength(descriptor.missingWidth.value_or(0));
  metrics.stemV = toLength(descriptor.stemV);
  metrics.italicAngle = descriptor.italicAngle;
  metrics.fixedPitch = descriptor.flags & kFontFixedPitch;
}

}  // namespace

CPDFImportedFont::CPDFImportedFont(uint32_t handle, DRV_FONT::FontKind kind) : IFont(handle, kind) {
  HideFromLookup();  // it may lack the glyphs of a new text
  SetImported();
}

void CPDFImportedFont::describe(const TPDFName& baseFont, const CPDFFontDescriptor* descriptor) {
  // The text of a PDF name begins with its slash, which is no part of the font name.
  const std::string name = baseFont.empty() ? std::string() : baseFont.text().substr(1);
  const DRV_FONT::FontNameAndStyle family =
      descriptor ? GetFontStyleAndName(*descriptor, name) : DRV_FONT::GetFontStyleAndName({name, {}, {}, {}});
  const std::u16string familyName = DEDIRO::AnsiToUnicode(family.name);
  setNames(name, {&familyName, familyName.empty() ? 0u : 1u});
  // Without a descriptor the metrics stay as the caller has set them; CPDFAnsiFontBase puts those
  // of a standard font there first. The lines below replace the underline, strikeout size, style
  // and weight in either case.
  if (descriptor) takeMetrics(*descriptor, metrics_);
  metrics_.underlinePosition = -100;
  metrics_.underlineThickness = metrics_.strikeoutSize = 50;
  metrics_.style = metrics_.fileStyle = DRV_FONT::normaliseStyle(family.style);
  metrics_.weight = static_cast<uint16_t>(DRV_FONT::weightOf(metrics_.style));
}

float CPDFImportedFont::usualSpaceWidth() const { return IsFixedPitch() ? kFixedSpaceWidth : kSpaceWidth; }

const char* GetFontName(const DRV_FONT::IFont& font) {
  const CPDFFontDescriptor* descriptor = GetFontDescriptor(font);
  if (!descriptor || descriptor->fontName.empty()) return font.GetBaseFont().c_str();
  // Steps over the slash. The pointer is into the name of the descriptor, so it does not outlast
  // that.
  return descriptor->fontName.text().c_str() + 1;
}

std::span<const float> GetWidthTable(const DRV_FONT::IFont& font) {
  const auto* composite = dynamic_cast<const CPDFType0*>(&font);
  return composite ? composite->GetDescendant().BuildCIDWidthTable() : font.GetWidths();
}

const CPDFFontDescriptor* GetFontDescriptor(const DRV_FONT::IFont& font) {
  const auto* imported = dynamic_cast<const CPDFImportedFont*>(&font);
  return imported ? imported->GetFontDescriptor() : nullptr;
}

DRV_FONT::FontNameAndStyle GetFontStyleAndName(const CPDFFontDescriptor& descriptor,
                                               const std::string& baseFont) {
  // Either sign is enough for italic: an angle of -12 counts even where the flag is not set.
  return DRV_FONT::GetFontStyleAndName(
      {.baseFont = baseFont,
       .fontName = descriptor.fontName.text(),
       .fontFamily = descriptor.fontFamily.toAnsi(),
       .fontWeight = descriptor.fontWeight,
       .isItalic = (descriptor.flags & kFontItalic) || descriptor.italicAngle != 0});
}

DRV_FONT::FontNameAndStyle BuildFamilyNameAndStyle(const DRV_FONT::IFont& font) {
  constexpr size_t kLongestName = 127;
  if (const CPDFFontDescriptor* descriptor = GetFontDescriptor(font)) {
    return GetFontStyleAndName(*descriptor, font.GetBaseFont());
  }
  // The limit holds for this fallback alone; with a descriptor the whole base font name is passed
  // on.
  return {font.GetBaseFont().substr(0, kLongestName), font.GetFileStyle(), false};
}

void replaceProgram(DRV_FONT::IFont& font, CPDFFontBase& replacement) {
  if (auto* standard = dynamic_cast<CPDFStdFont*>(&font)) return standard->ReplaceWith(replacement);
  auto* imported = dynamic_cast<CPDFImportedFont*>(&font);
  if (!imported) throw DEDIRO::CDrvException(kUnknownError);
  imported->ReplaceWith(replacement);
}

// A font of another kind answers false here, where replaceProgram throws.
bool hasReplacement(const DRV_FONT::IFont& font) {
  if (const auto* standard = dynamic_cast<const CPDFStdFont*>(&font)) return standard->HasReplacement();
  const auto* imported = dynamic_cast<const CPDFImportedFont*>(&font);
  return imported && imported->HasReplacement();
}

}  // namespace Vidudi
