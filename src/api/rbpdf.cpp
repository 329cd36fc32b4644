#include "api/rbpdf.h"

#include "content/fonts/describe.h"
#include "document/cpdf.h"

IPDF* rbpdfCreateInstance() { return new Vidudi::CPDF; }  // the caller owns it until rbpdfDeleteInstance

int32_t rbpdfDeleteInstance(IPDF* pdf) {
  if (!pdf) return 0;
  IPDF::DeleteWhenIdle(pdf);
  return 1;
}

const char* rbpdfGetVidudiVersion() { return Vidudi::VIDUDI_VERSIONSTRING; }

int32_t rbpdfGetFont(const void* font, Vidudi::TPDFFont* record) {
  const Vidudi::LiveFont live = Vidudi::FindLiveFont(font);
  if (!live.font || !record) return 0;
  *record = Vidudi::DescribeFont(live);
  return 1;
}

double rbpdfGetSpaceWidth(const void* font, double fontSize) {
  const Vidudi::LiveFont live = Vidudi::FindLiveFont(font);
  return live.font ? live.font->GetSpaceWidth(fontSize) : 0;
}

int32_t rbpdfTranslateRawCode(const void* font, const char* codes, uint32_t length, double* width,
                              char16_t* text, uint32_t* textLength, uint32_t* decoded, float charSpacing,
                              float wordSpacing, float textScale) {
  constexpr size_t kRoom = 32;
  const Vidudi::LiveFont live = Vidudi::FindLiveFont(font);
  if (!live.font || !codes || !width || !text || !textLength || !decoded) return 0;
  std::u16string characters;
  const size_t taken =
      live.font->MeasureNextChar({codes, length}, *width, characters, {charSpacing, wordSpacing, textScale});
  *textLength = static_cast<uint32_t>(characters.copy(text, kRoom));
  *decoded = !characters.empty();
  return static_cast<int32_t>(taken);
}

int32_t rbpdfTranslateString(const void* font, const char* codes, uint32_t length, char16_t* text,
                             uint32_t capacity) {
  const Vidudi::LiveFont live = Vidudi::FindLiveFont(font);
  if (!live.font || !codes || !text) return 0;
  std::u16string characters;
  live.font->MeasureTextUnicode({codes, length}, characters, {});
  characters.copy(text, capacity);
  return static_cast<int32_t>(characters.size());
}
