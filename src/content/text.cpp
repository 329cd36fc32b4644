// Text at a point, continued text, and the settings that go with them.
#include <string>

#include "content/content_writer.h"
#include "document/cpdf.h"
#include "fontdriver/text/cjk.h"

namespace Vidudi {
namespace {

using namespace DEDIRO;

// Codes for ReportError. In writeText the first ends the call, while the other two end it only
// when discarded_ is set after the report.
constexpr int32_t kNeedsAnsiForm = errorCode(E_SYNTAX_ERROR, 257);
constexpr int32_t kPathLost = errorCode(E_SYNTAX_ERROR, 299);
constexpr int32_t kGlyphsMissing = errorCode(E_WARNING, 400);

}  // namespace

// Shared body of both public forms. Empty or null text succeeds before the font is looked at, so
// it needs neither a font nor a page.
template <typename Char>
int32_t CPDF::writeText(double x, double y, const Char* text, uint32_t length) {
  if (!text || length == 0) return 0;
  if (!doc_->gState.font) return ReportError(kNoActiveFont, "WriteText");
  // The size test limits this to UTF-16 text: a font with a CJK code page takes text only in the
  // 8-bit form.
  if (sizeof(Char) == 2 && DRV_FONT::isCJKCodePage(doc_->gState.font->GetCodePage())) {
    return ReportError(kNeedsAnsiForm, "WriteText");
  }
  // HasOpenPage must come first, as the writer is used right after it. A path that has segments is
  // dropped, since the text cannot go into it.
  if (HasOpenPage() && doc_->contentWriter->HasSegments()) {
    const int32_t code = ReportError(kPathLost, "WriteText");
    // Looked at only after the report, which can set it. The path is then left as it is.
    if (discarded_) return code;
    doc_->contentWriter->DiscardPath();
  }
  const int32_t code = OnPage("WriteText", [&](CContentWriter& page) {
    const std::basic_string_view<Char> characters(text, length);
    int64_t written;
    if constexpr (std::is_same_v<Char, char>) {
      written = page.WriteTextRunA(x, y, characters, settings_.bidiMode);
    } else {
      written = page.WriteTextRunW(x, y, characters, settings_.bidiMode);
    }
    // Negative results are error codes. Others become 0 rather than being narrowed: 3000000000 as
    // int32_t would be -1294967296 and look like an error.
    return written < 0 ? static_cast<int32_t>(written) : 0;
  });
  return code < 0 ? code : reportMissingGlyphs("WriteText");
}

// The text stands, with replacements for the missing characters; only a caller who stops at warnings fails.
int32_t CPDF::reportMissingGlyphs(const char* operation) {
  // Callers must have checked the font, which is used here without a test.
  DRV_FONT::IFont& font = *doc_->gState.font;
  if (font.GetNewMissingGlyphs() == 0) return 0;
  const int32_t code = ReportError(kGlyphsMissing, operation, font.GetBaseFont().c_str(),
                                   static_cast<int32_t>(font.GetMissingGlyphs()));
  return discarded_ ? code : 0;
}

int32_t CPDF::WriteTextA(double x, double y, const char* text, uint32_t length) {
  return writeText(x, y, text, length);
}
int32_t CPDF::WriteTextW(double x, double y, const char16_t* text, uint32_t length) {
  return writeText(x, y, text, length);
}

// Without a font the error is reported and 0 returned, the same value as for null text.
double CPDF::GetTextWidthA(const char* text, uint32_t length) {
  if (!doc_->gState.font) return ReportError(kNoActiveFont, "GetTextWidth"), 0;
  return text ? doc_->gState.font->GetTextWidth({text, length}, doc_->gState.spacing) : 0;
}

double CPDF::GetTextWidthW(const char16_t* text, uint32_t length) {
  if (!doc_->gState.font) return ReportError(kNoActiveFont, "GetTextWidth"), 0;
  if (DRV_FONT::isCJKCodePage(doc_->gState.font->GetCodePage())) {
    // Here the code itself is returned as the width, unlike the 0 for a missing font.
    return ReportError(kNeedsAnsiForm, "GetTextWidth");
  }
  const double width = text ? doc_->gState.font->GetTextWidthW({text, length}, doc_->gState.spacing) : 0;
  // The result is ignored: the width is returned even when the report asks to stop.
  reportMissingGlyphs("GetTextWidth");
  return width;
}

int32_t CPDF::BeginContinueText(double x, double y) {
  if (!doc_->gState.font) return ReportError(kNoActiveFont, "BeginContinueText");
  // The replaced leading stays in the graphics state: with font size 12 and leading 0, GetLeading
  // gives 12 afterwards.
  if (doc_->gState.leading == 0) doc_->gState.leading = static_cast<float>(doc_->gState.font->GetFontSize());
  continuePosition_ = {x, y};
  return 0;
}

// Writes one line and moves to the next. Null or empty text writes nothing but still moves on,
// which makes a blank line.
template <typename Char>
int32_t CPDF::addContinueText(const Char* text) {
  const auto length = text ? static_cast<uint32_t>(std::char_traits<Char>::length(text)) : 0;
  const int32_t code = writeText(continuePosition_.x, continuePosition_.y, text, length);
  // A failed line does not move the position, so the next call starts at the same place.
  if (code < 0) return code;
  const double step = doc_->gState.leading;
  // Columns of 8-bit text advance in x. The font is tested because empty text gets this far
  // without one.
  if (sizeof(Char) == 1 && doc_->gState.font && doc_->gState.font->IsVertical()) {
    return continuePosition_.x += step, 0;
  }
  // From y 100 with leading 12, the next line is at 112 top-down and at 88 bottom-up.
  continuePosition_.y += doc_->gState.pageCoords == pcTopDown ? step : -step;
  return 0;
}
int32_t CPDF::AddContinueTextA(const char* text) { return addContinueText(text); }
int32_t CPDF::AddContinueTextW(const char16_t* text) { return addContinueText(text); }
int32_t CPDF::EndContinueText() { return 0; }  // closes nothing; scripts call it for symmetry

int32_t CPDF::SetCharacterSpacing(double value) {
  return doc_->gState.spacing.character = static_cast<float>(value), 0;
}
double CPDF::GetCharacterSpacing() { return doc_->gState.spacing.character; }
int32_t CPDF::SetWordSpacing(double value) {
  return doc_->gState.spacing.word = static_cast<float>(value), 0;
}
double CPDF::GetWordSpacing() { return doc_->gState.spacing.word; }
int32_t CPDF::SetTextScaling(double percent) {
  // Written as a negation so that NaN is refused too, along with 0 and negative values.
  if (!(percent > 0)) return ReportError(kInvalidValue, "SetTextScaling");
  return doc_->gState.spacing.scaling = static_cast<float>(percent), 0;
}
double CPDF::GetTextScaling() { return doc_->gState.spacing.scaling; }
int32_t CPDF::SetLeading(double value) { return doc_->gState.leading = static_cast<float>(value), 0; }
double CPDF::GetLeading() { return doc_->gState.leading; }
int32_t CPDF::SetTextDrawMode(int32_t mode) { return doc_->gState.textDrawMode = mode, 0; }
int32_t CPDF::GetTextDrawMode() { return doc_->gState.textDrawMode; }
int32_t CPDF::SetBidiMode(int32_t mode) {
  // Relies on bmLeftToRight being the lowest and bmNone the highest of the constants.
  if (mode < bmLeftToRight || mode > bmNone) return ReportError(kUnknownConstant, "SetBidiMode");
  return settings_.bidiMode = mode, 0;
}
int32_t CPDF::GetBidiMode() { return settings_.bidiMode; }

}  // namespace Vidudi
