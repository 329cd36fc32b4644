// Text at a point, through a matrix or at an angle, continued text, and the settings that go with them.
#include <algorithm>
#include <cmath>
#include <numbers>
#include <string>

#include "content/writer/content_writer.h"
#include "document/cpdf.h"
#include "fontdriver/text/cjk.h"

namespace Vidudi {
namespace {

using namespace DEDIRO;

// The text rectangle: a line that just fits must not fail by rounding.
constexpr double kSlack = 1.1920928955078125e-7;
constexpr double kNoLowerEdge = -1e8;

// Right angles are exact.
Matrix turnedAbout(Point center, double degrees) {
  const auto snapped = [](double value) { return std::abs(value) < 0.0001 ? 0 : value; };
  const double angle = degrees * std::numbers::pi / 180;
  const double sine = snapped(std::sin(angle)), cosine = snapped(std::cos(angle));
  return {cosine, sine, -sine, cosine, center.x, center.y};
}

// Letters of right-to-left scripts and directional controls.
bool needsReordering(char16_t c) {
  constexpr std::pair<char16_t, char16_t> kRanges[] = {{0x0590, 0x074F}, {0x0780, 0x07BF}, {0x200E, 0x200F},
                                                       {0x202A, 0x202E}, {0xFB1D, 0xFB4F}, {0xFB50, 0xFDFF},
                                                       {0xFE70, 0xFEFE}};
  return std::ranges::any_of(kRanges,
                             [c](const auto& range) { return c >= range.first && c <= range.second; });
}

}  // namespace

int32_t CPDF::beginText(const char* operation, bool isUtf16) {
  const DRV_FONT::IFont* font = doc_->gState.font;
  if (!font) return ReportError(kNoActiveFont, operation);
  if (isUtf16 && DRV_FONT::isCJKCodePage(font->GetCodePage())) return ReportError(kNeedsAnsiForm, operation);
  if (!HasOpenPage() || !doc_->contentWriter->HasSegments()) return 0;
  doc_->contentWriter->DiscardPath();
  const int32_t code = ReportError(kPathLost, operation);
  return discarded_ || !doc_->gState.font ? code : 0;  // the callback may have ended the page
}

template <typename Char>
int32_t CPDF::writeText(double x, double y, const Char* text, uint32_t length) {
  if (!text || length == 0) return 0;
  if (const int32_t code = beginText("WriteText", sizeof(Char) == 2); code < 0) return code;
  const int32_t code = OnPage("WriteText", [&](CContentWriter& page) {
    if constexpr (sizeof(Char) == 1) {
      page.WriteTextRunA(x, y, {text, length}, settings_.bidiMode);
    } else {
      page.WriteTextRunW(x, y, {text, length}, settings_.bidiMode);
    }
    return 0;
  });
  return code < 0 ? code : reportMissingGlyphs("WriteText");
}

// The text stands, with replacements for the missing characters; only a caller who stops at warnings fails.
int32_t CPDF::reportMissingGlyphs(const char* operation) {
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

template <typename Char>
int32_t CPDF::writeTextMatrix(const TPDFMatrix* matrix, const Char* text, uint32_t length) {
  if (!text || length == 0) return 0;
  if (!matrix) return ReportError(kNullPointer, "WriteTextMatrix");
  if (const int32_t code = beginText("WriteTextMatrix", sizeof(Char) == 2); code < 0) return code;
  return OnPage("WriteTextMatrix", [&](CContentWriter& page) {
    const DRV_FONT::IFont& font = *doc_->gState.font;
    // The glyphs of a column stand centred on its line.
    const TPDFMatrix start = TPDFMatrix{.e = font.IsVertical() ? font.GetFontSize() / 2 : 0} * *matrix;
    if constexpr (sizeof(Char) == 1) {
      page.WriteMatrixRunA(start, {text, length}, settings_.bidiMode);
    } else {
      page.WriteMatrixRunW(start, {text, length}, settings_.bidiMode);
    }
    return 0;
  });
}
int32_t CPDF::WriteTextMatrixA(const TPDFMatrix* matrix, const char* text, uint32_t length) {
  return writeTextMatrix(matrix, text, length);
}
int32_t CPDF::WriteTextMatrixW(const TPDFMatrix* matrix, const char16_t* text, uint32_t length) {
  return writeTextMatrix(matrix, text, length);
}

template <typename Char>
int32_t CPDF::writeAngleText(const Char* text, double angle, Point center, Point start) {
  if (!text || !*text) return 0;
  if (const int32_t code = beginText("WriteAngleText", sizeof(Char) == 2); code < 0) return code;
  const int32_t code = OnPage("WriteAngleText", [&](CContentWriter& page) {
    const Matrix turned = turnedAbout(center, doc_->gState.pageCoords == pcTopDown ? -angle : angle);
    const Matrix matrix = page.PlaceText(start.x, start.y) * turned;
    if constexpr (sizeof(Char) == 1) {
      page.WriteMatrixRunA(matrix, text, settings_.bidiMode);
    } else {
      const double width = page.WriteMatrixRunW(matrix, text, settings_.bidiMode).width;
      doc_->currPage->lastTextX = start.x + width;  // from where the next text can go on
      doc_->currPage->lastTextY = start.y;
    }
    return 0;
  });
  return code < 0 ? code : reportMissingGlyphs("WriteAngleText");
}
int32_t CPDF::WriteAngleTextA(const char* text, double angle, double x, double y, double radius,
                              double yOrigin) {
  return writeAngleText(text, angle, {x, y}, {radius, yOrigin});
}
int32_t CPDF::WriteAngleTextW(const char16_t* text, double angle, double x, double y, double radius,
                              double yOrigin) {
  return writeAngleText(text, angle, {x, y}, {radius, yOrigin});
}

template <typename Char>
double CPDF::textWidth(const Char* text, uint32_t length) {
  DRV_FONT::IFont* font = doc_->gState.font;
  if (!font) return ReportError(kNoActiveFont, "GetTextWidth"), 0;
  if (sizeof(Char) == 2 && DRV_FONT::isCJKCodePage(font->GetCodePage())) {
    return ReportError(kNeedsAnsiForm, "GetTextWidth");
  }
  if (!text) return 0;
  double width = 0;
  const int32_t code = Guarded("GetTextWidth", [&] {
    if constexpr (sizeof(Char) == 1) {
      width = font->GetTextWidth({text, length}, doc_->gState.spacing);
    } else {
      width = font->GetTextWidthW({text, length}, doc_->gState.spacing);
    }
    return 0;
  });
  if (code == 0) reportMissingGlyphs("GetTextWidth");
  return width;
}
double CPDF::GetTextWidthA(const char* text, uint32_t length) { return textWidth(text, length); }
double CPDF::GetTextWidthW(const char16_t* text, uint32_t length) { return textWidth(text, length); }

double CPDF::GetLastTextPosX() {
  return HasOpenPage() ? doc_->currPage->lastTextX : ReportError(kNoOpenPage, "GetLastTextPosX");
}
double CPDF::GetLastTextPosY() {
  return HasOpenPage() ? doc_->currPage->lastTextY : ReportError(kNoOpenPage, "GetLastTextPosY");
}

int32_t CPDF::BeginContinueText(double x, double y) {
  if (!doc_->gState.font) return ReportError(kNoActiveFont, "BeginContinueText");
  if (doc_->gState.leading == 0) doc_->gState.leading = static_cast<float>(doc_->gState.font->GetFontSize());
  continuePosition_ = {x, y};
  return 0;
}

template <typename Char>
int32_t CPDF::addContinueText(const Char* text) {
  const auto length = text ? static_cast<uint32_t>(std::char_traits<Char>::length(text)) : 0;
  const int32_t code = writeText(continuePosition_.x, continuePosition_.y, text, length);
  if (code < 0) return code;
  const double step = doc_->gState.leading;
  if (sizeof(Char) == 1 && doc_->gState.font && doc_->gState.font->IsVertical()) {
    return continuePosition_.x += step, 0;
  }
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
  if (!(percent > 0)) return ReportError(kInvalidValue, "SetTextScaling");
  return doc_->gState.spacing.scaling = static_cast<float>(percent), 0;
}
double CPDF::GetTextScaling() { return doc_->gState.spacing.scaling; }
int32_t CPDF::SetLeading(double value) { return doc_->gState.leading = static_cast<float>(value), 0; }
double CPDF::GetLeading() { return doc_->gState.leading; }
int32_t CPDF::SetTextRise(double value) { return doc_->gState.textRise = static_cast<float>(value), 0; }
double CPDF::GetTextRise() { return doc_->gState.textRise; }
int32_t CPDF::SetTextDrawMode(int32_t mode) { return doc_->gState.textDrawMode = mode, 0; }
int32_t CPDF::GetTextDrawMode() { return doc_->gState.textDrawMode; }
int32_t CPDF::SetBidiMode(int32_t mode) {
  if (mode < bmLeftToRight || mode > bmNone) return ReportError(kUnknownConstant, "SetBidiMode");
  return settings_.bidiMode = mode, 0;
}
int32_t CPDF::GetBidiMode() { return settings_.bidiMode; }
int32_t CPDF::IsBidiText(const char16_t* text) {
  const std::u16string_view characters = text ? text : u"";
  const auto found = std::ranges::find_if(characters, needsReordering);
  return found == characters.end() ? -1 : static_cast<int32_t>(found - characters.begin());
}

int32_t CPDF::SetTextRect(double x, double y, double width, double height) {
  return OnPage("SetTextRect", [&](CContentWriter&) {
    const double leading = doc_->gState.leading;
    if (height > 0 && leading > 0 && leading > height - kSlack) return kHeightBelowLeading;
    const double top = doc_->gState.pageCoords == pcTopDown ? doc_->currPage->mediaBox[3] - y : y;
    settings_.textRect = {x, height > 0 ? top - height - kSlack : kNoLowerEdge,
                          x + (width < 0 ? 1 : width) + kSlack, top};
    return 0;
  });
}
int32_t CPDF::GetTextRect(double* left, double* bottom, double* right, double* top) {
  if (!left || !bottom || !right || !top) return ReportError(kNullPointer, "GetTextRect");
  const Box& rect = settings_.textRect;
  return *left = rect[0], *bottom = rect[1], *right = rect[2], *top = rect[3], 0;
}

int32_t CPDF::SetTabLen(int32_t spaces) {
  if (spaces < 1 || spaces > 256) return ReportError(kInvalidValue, "SetTabLen");
  return settings_.tabLength = spaces, 0;
}
int32_t CPDF::GetTabLen() { return settings_.tabLength; }

}  // namespace Vidudi
