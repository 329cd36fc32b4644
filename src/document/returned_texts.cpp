// Conversions for callers whose wide characters have 32 bits, and the lengths of texts.
#include <string>
#include <utility>

#include "document/cpdf.h"
#include "fontdriver/text/unicode.h"

namespace Vidudi {
namespace {

// `length` counts the units of the text, and afterwards those of the result.
template <typename To, typename From, typename Convert>
const To* convertText(Context& context, const From* text, uint32_t* length, Convert convert) {
  if (!length) throw DEDIRO::CDrvException(kNullPointer);
  const uint32_t units = std::exchange(*length, 0);
  if (!text || units == 0) return nullptr;
  const std::basic_string<To>& result = context.doc.returnedTexts.Keep(convert({text, units}));
  *length = static_cast<uint32_t>(result.size());
  return result.c_str();
}

template <typename Char>
uint32_t lengthOf(const Char* text) {
  return text ? static_cast<uint32_t>(std::char_traits<Char>::length(text)) : 0;
}

}  // namespace

const char32_t* CPDF::UTF16ToUTF32Ex(const char16_t* text, uint32_t* length) {
  return Answer("UTF16ToUTF32Ex", [&](Context& context) {
    return convertText<char32_t>(context, text, length, DRV_FONT::Utf16ToUtf32);
  });
}

const char16_t* CPDF::UTF32ToUTF16Ex(const char32_t* text, uint32_t* length) {
  return Answer("UTF32ToUTF16Ex", [&](Context& context) {
    return convertText<char16_t>(context, text, length, DRV_FONT::Utf32ToUtf16);
  });
}

const char16_t* CPDF::UTF32ToUTF16(const char32_t* text) {
  return Answer("UTF32ToUTF16", [&](Context& context) {
    return text ? context.doc.returnedTexts.Keep(DRV_FONT::Utf32ToUtf16(text)).c_str() : nullptr;
  });
}

int32_t CPDF::FreeTextBuffers() {
  return Guarded("FreeTextBuffers", [](Context& context) { context.doc.returnedTexts = {}; });
}

uint32_t CPDF::StrLengthA(const char* text) { return lengthOf(text); }
uint32_t CPDF::StrLengthW(const char16_t* text) { return lengthOf(text); }

}  // namespace Vidudi
