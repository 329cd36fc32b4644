// The operations on formatted text, and the conversions of text that the engine offers its callers.
#include <string>
#include <utility>

#include "content/formatted/formatted_text.h"
#include "content/formatted/state.h"
#include "document/cpdf.h"
#include "fontdriver/text/bidi.h"
#include "fontdriver/text/cjk.h"
#include "fontdriver/text/code_pages.h"
#include "fontdriver/text/unicode.h"
#include "foundation/text/view.h"

namespace Vidudi {
namespace {

using DEDIRO::viewOrEmpty;

constexpr char16_t kFirstSymbol = 0xF000;

// Empty for a code page that has no table.
std::u16string ConvertCodePageText(std::string_view text, int32_t codePage) {
  // CJK encodings may use more than one byte per character, so these pages leave before the lookup
  // below, which turns each byte into one unit.
  if (DRV_FONT::isCJKCodePage(codePage)) return DRV_FONT::ConvertCJKText(codePage, text);
  // The range is tested first, so that the short circuit below never asks InitCodePageMap for any
  // other number, negative ones included.
  const bool hasTable =
      (codePage >= 0 && codePage < cpUnicode) || codePage == cpMacRoman || codePage == cpDingbats;
  DRV_FONT::EncodingMap map{};
  if (!hasTable || !DRV_FONT::InitCodePageMap(codePage, kFirstSymbol, map)) return {};
  std::u16string result;
  // Control codes pass unchanged whatever the table holds: 0x0A stays U+000A, while 0x41 is looked
  // up. Reading the bytes as uint8_t keeps 0x80 to 0xFF from becoming negative indexes.
  for (const uint8_t code : text) result += code < ' ' ? char16_t{code} : map[code];
  // This works on the finished UTF-16 text, so it has to follow the loop.
  if (codePage == cp862) DRV_FONT::BidiReorderText(result, 1);
  return result;
}

}  // namespace

// All four writers pass Guarded the same operation name, whatever their suffix. The height
// functions pass their own full names.
int32_t CPDF::WriteFTextA(int32_t align, const char* text) {
  return Guarded("WriteFText",
                 [&](Context& context) { return writeFormattedText(context, align, viewOrEmpty(text)); });
}
int32_t CPDF::WriteFTextW(int32_t align, const char16_t* text) {
  return Guarded("WriteFText",
                 [&](Context& context) { return writeFormattedText(context, align, viewOrEmpty(text)); });
}
int32_t CPDF::WriteFTextExA(double x, double y, double width, double height, int32_t align,
                            const char* text) {
  return Guarded("WriteFText", [&](Context& context) {
    return writeFormattedText(context, x, y, width, height, align, viewOrEmpty(text));
  });
}
int32_t CPDF::WriteFTextExW(double x, double y, double width, double height, int32_t align,
                            const char16_t* text) {
  return Guarded("WriteFText", [&](Context& context) {
    return writeFormattedText(context, x, y, width, height, align, viewOrEmpty(text));
  });
}

double CPDF::GetFTextHeightA(int32_t align, const char* text) {
  return AnswerOrCode("GetFTextHeightA", [&](Context& context) {
    return formattedTextHeight(context, align, viewOrEmpty(text));
  });
}
double CPDF::GetFTextHeightW(int32_t align, const char16_t* text) {
  return AnswerOrCode("GetFTextHeightW", [&](Context& context) {
    return formattedTextHeight(context, align, viewOrEmpty(text));
  });
}
double CPDF::GetFTextHeightExA(double width, int32_t align, const char* text) {
  return AnswerOrCode("GetFTextHeightExA", [&](Context& context) {
    return formattedTextHeight(context, width, align, viewOrEmpty(text));
  });
}
double CPDF::GetFTextHeightExW(double width, int32_t align, const char16_t* text) {
  return AnswerOrCode("GetFTextHeightExW", [&](Context& context) {
    return formattedTextHeight(context, width, align, viewOrEmpty(text));
  });
}

int32_t CPDF::SetListFont(uint32_t handle) {
  return Guarded("SetListFont", [&](Context& context) {
    // The handle is unsigned, so a caller's -1 becomes a huge number and fails this one
    // comparison. With no fonts loaded every handle fails.
    if (handle >= context.doc.fonts.size()) return kInvalidHandle;
    // What is kept is the address of the list's element, not the handle, so that element must stay
    // where it is while listFont is in use.
    context.doc.formattedText->listFont = &context.doc.fonts[handle];
    return 0;
  });
}

const char16_t* CPDF::CodePageToUnicode(const char* text, int32_t codePage) {
  return Answer("CodePageToUnicode", [&](Context& context) {
    std::u16string result = ConvertCodePageText(viewOrEmpty(text), codePage);
    // Null stands for an empty text as well as for a code page without a table. The string is
    // moved into returnedTexts because the local one ends with this lambda, while the caller goes
    // on reading the pointer.
    return result.empty() ? nullptr : context.doc.returnedTexts.Keep(std::move(result)).c_str();
  });
}

const char32_t* CPDF::ConvUtf16ToUtf32(const char16_t* text) {
  return Answer("ConvUtf16ToUtf32", [&](Context& context) {
    // There is no test for an empty result here: unlike CodePageToUnicode, an empty text is kept
    // and returned like any other.
    return context.doc.returnedTexts.Keep(DRV_FONT::Utf16ToUtf32(viewOrEmpty(text))).c_str();
  });
}

}  // namespace Vidudi
