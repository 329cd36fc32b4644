// The flat functions that take a font in place of an instance.
#include <algorithm>

#include "api/rbpdf.h"
#include "content/fonts/describe.h"
#include "document/context.h"
#include "pdffonts/imported/imported_font.h"

namespace Vidudi::api {

// codeOf turns an exception into a code, so none reaches the caller. A code other than 0 becomes
// the answer 0.
int32_t rbpdfGetFont(const void* font, TPDFFont* record) {
  const LiveFont live = FindLiveFont(font);
  if (!live.font || !record) return 0;
  return codeOf([&] { *record = DescribeFont(live); }) == 0;
}

// A failure while measuring leaves the width at 0, the same answer as for a font that does not
// live.
double rbpdfGetSpaceWidth(const void* font, double fontSize) {
  const LiveFont live = FindLiveFont(font);
  double width = 0;
  if (live.font) codeOf([&] { width = live.font->GetSpaceWidth(fontSize); });
  return width;
}

int32_t rbpdfTranslateRawCode(const void* font, const char* codes, uint32_t length, double* width,
                              char16_t* text, uint32_t* textLength, uint32_t* decoded, float charSpacing,
                              float wordSpacing, float textScale) {
  constexpr size_t kRoom = 32;
  const LiveFont live = FindLiveFont(font);
  if (!live.font) return DEDIRO::kInvalidHandle;
  if (!codes || !width || !text || !textLength || !decoded) return DEDIRO::kNullPointer;
  std::u16string characters;
  // The width is handed on by reference, so it may be written even when the call fails. The text,
  // its length and `decoded` are stored only after success.
  const int32_t taken = codeOf([&] {
    const DRV_FONT::TextSpacing spacing = {charSpacing, wordSpacing, textScale};
    return static_cast<int32_t>(live.font->MeasureNextChar({codes, length}, *width, characters, spacing));
  });
  // A negative code goes to the caller as it is. After success, copy tells how many units it
  // stored: 40 decoded units would give a length of 32, and no closing zero is added.
  if (taken < 0) return taken;
  *textLength = static_cast<uint32_t>(characters.copy(text, kRoom));
  *decoded = !characters.empty();
  return std::max(taken, 1);  // a caller's loop always moves on
}

int32_t rbpdfTranslateString(const void* font, const char* codes, uint32_t length, char16_t* text,
                             uint32_t capacity) {
  const LiveFont live = FindLiveFont(font);
  if (!live.font || !codes || !text) return 0;
  std::u16string characters;
  if (codeOf([&] { live.font->MeasureTextUnicode({codes, length}, characters, {}); }) < 0) return 0;
  // No closing zero is stored. With 10 units of text and a capacity of 4, the first 4 are copied
  // and 10 is returned, so a result above the capacity tells the caller that the text was cut.
  characters.copy(text, capacity);
  return static_cast<int32_t>(characters.size());
}

int32_t rbpdfBuildFamilyNameAndStyle(const void* font, char* name, uint32_t* style) {
  constexpr size_t kLongestName = 127;
  const LiveFont live = FindLiveFont(font);
  if (!live.font || !name || !style) return 0;
  DRV_FONT::FontNameAndStyle found;
  if (codeOf([&] { found = BuildFamilyNameAndStyle(*live.font); }) < 0) return 0;
  // The number of bytes copied is also the index of the closing zero. A name of 200 bytes is cut
  // to 127 and closed at index 127, the last of the 128 bytes.
  name[found.name.copy(name, kLongestName)] = 0;
  *style = found.style;
  return found.isFamily;
}

}  // namespace Vidudi::api
