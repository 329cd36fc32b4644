#include "content/inline_data.h"

#include <algorithm>
#include <array>
#include <string_view>

#include "foundation/syntax/name.h"
#include "foundation/syntax/scan.h"
#include "foundation/text/chars.h"
#include "images/formats/ccitt.h"
#include "objects/core/standard_names.h"

namespace Vidudi {
namespace {

using namespace DEDIRO;
using Cursor = const uint8_t*;

// The keys that tell the length of the data.
enum Key { Width, Height, Depth, ColorSpace, Filter, kKeyCount };
constexpr std::string_view kKeys[] = {"/Width", "/Height", "/BitsPerComponent", "/ColorSpace", "/Filter"};
constexpr std::string_view kShortKeys[] = {"/W", "/H", "/BPC", "/CS", "/F"};

// Other spaces are resources, and have the components of one of these.
constexpr std::string_view kSpaces[] = {"/DeviceGray", "/DeviceRGB", "/DeviceCMYK", "/Indexed"};
constexpr std::string_view kShortSpaces[] = {"/G", "/RGB", "/CMYK", "/I"};
constexpr uint64_t kComponents[] = {1, 3, 4, 1};

int32_t findEither(std::span<const std::string_view> names, std::span<const std::string_view> shortNames,
                   std::string_view name) {
  return name.empty() ? -1 : std::max(FindName(names, name), FindName(shortNames, name));
}

std::string_view wordAt(Cursor p, Cursor end) { return charsOf({p, SkipName(p, end)}); }

// The first word of each value; empty where the key is missing.
using Values = std::array<std::string_view, kKeyCount>;

Values readValues(std::span<const uint8_t> keys) {
  Values values;
  const Cursor end = keys.data() + keys.size();
  for (Cursor p = SkipSpaceAndComments(keys.data(), end); p < end; p = SkipSpaceAndComments(p, end)) {
    if (*p == '/') {
      const std::string_view name = wordAt(p, end);
      p = SkipSpaceAndComments(p + name.size(), end);
      const int32_t key = findEither(kKeys, kShortKeys, name);
      const Cursor value = p < end && *p == '[' ? SkipSpaceAndComments(p + 1, end) : p;
      if (key >= 0) values[static_cast<size_t>(key)] = wordAt(value, end);
    }
    p = SkipObject(p, end);
  }
  return values;
}

int32_t numberOf(std::string_view word) {
  const std::span<const uint8_t> digits = octetsOf(word);
  return StrToInt(digits.data(), digits.data() + digits.size());
}

bool isEnd(std::span<const uint8_t> data, size_t at) {
  return IsKeyword("EI", data.data() + at, data.data() + data.size());
}

// "EI" behind data of this length, or 0. Some writers put a few bytes too many there, others leave out the
// last one, and most decoders stop in front of the mark that ends the data.
size_t endNear(std::span<const uint8_t> data, size_t length) {
  constexpr size_t kFarthest = 16;
  const size_t last = std::min(length + kFarthest, data.size());
  for (size_t at = length - 1; at < last; ++at) {
    if (isEnd(data, at)) return at;
  }
  return 0;
}

bool isTextByte(uint8_t c) { return (c >= ' ' && c <= '~') || c == '\n' || c == '\r' || c == '\t'; }

// As it does behind an image.
bool textFollows(std::span<const uint8_t> data, size_t at) {
  constexpr size_t kEnough = 8;
  return std::ranges::all_of(data.subspan(at, std::min(kEnough, data.size() - at)), isTextByte);
}

// In text the two letters can be a part of a word. "Q" follows most images.
bool isWord(std::span<const uint8_t> data, size_t at) {
  const Cursor end = data.data() + data.size(), behind = data.data() + at + 2;
  if (IsKeyword("Q", SkipWhiteSpace(behind, end), end)) return true;
  const bool isFirst = at == 0 || IsWhiteSpace(data[at - 1]) || data[at - 1] == '>';
  return isFirst && (behind == end || IsWhiteSpace(*behind));
}

// Such data tell their end, and never give more than they are given.
bool isMarked(uint32_t filter) {
  return filter == dfASCII85Decode || filter == dfASCIIHexDecode || filter == dfDCTDecode;
}

// Text data have no such word in their lines: it ends those without a mark.
size_t endWord(std::span<const uint8_t> text) {
  for (size_t at = 1; at + 2 < text.size(); ++at) {
    if (isEnd(text, at) && IsWhiteSpace(text[at - 1]) && IsWhiteSpace(text[at + 2])) return at;
  }
  return text.size();
}

}  // namespace

// One byte. Some writers put two, which shows where data has a fixed first byte.
size_t spaceBeforeData(std::span<const uint8_t> behindID, uint32_t filter) {
  const bool hasSignature = filter == dfDCTDecode || filter == dfFlateDecode;
  const size_t space = hasSignature && charsOf(behindID).starts_with("\r\n") ? 2 : 1;
  return std::min(space, behindID.size());
}

uint64_t InlineImage::RawLength() const {
  if (width <= 0 || height <= 0) return 0;
  const uint64_t row = (bitsPerPixel * static_cast<uint64_t>(width) + 7) / 8;
  return std::min<uint64_t>(row, UINT32_MAX) * static_cast<uint64_t>(height);
}

size_t ImageEnds::Find(std::span<const uint8_t> data, const InlineImage& image) {
  const size_t end = findByLength(data, image);
  return end > 0 ? end : search(data);
}

size_t ImageEnds::Find(std::span<const uint8_t> behindID, std::span<const uint8_t> keys) {
  const Values values = readValues(keys);
  const bool isRaw = values[Filter].empty();
  const int32_t filter =
      isRaw ? int32_t{dfNone} : findEither(kFilterNames, kShortFilterNames, values[Filter]);
  const int32_t space =
      values[ColorSpace].empty() ? 0 : findEither(kSpaces, kShortSpaces, values[ColorSpace]);
  const std::span<const uint64_t> possible(kComponents);
  const auto depth = static_cast<uint64_t>(std::clamp(numberOf(values[Depth]), 1, UINT8_MAX));
  InlineImage image = {{static_cast<uint32_t>(filter)}, numberOf(values[Width]), numberOf(values[Height])};
  const size_t start = spaceBeforeData(behindID, image.filter.filter);
  const std::span<const uint8_t> data = behindID.subspan(start);
  for (const uint64_t components : space < 0 ? possible : possible.subspan(static_cast<size_t>(space), 1)) {
    image.bitsPerPixel = depth * components;
    if (const size_t end = findByLength(data, image)) return start + end;
  }
  return start + search(data);
}

// 0 where the length is unknown or "EI" does not stand there.
size_t ImageEnds::findByLength(std::span<const uint8_t> data, const InlineImage& image) {
  const uint64_t raw = image.RawLength();
  const uint64_t length = raw == 0 || image.filter.filter == dfNone ? raw : encodedLength(data, image);
  return length > 0 && length < data.size() ? endNear(data, static_cast<size_t>(length)) : 0;
}

// A decoder gets a little of the content, then more until the data end within it.
size_t ImageEnds::markedLength(std::span<const uint8_t> data, uint32_t filter) {
  constexpr size_t kFirstPart = 1024, kGrowth = 8;
  for (size_t size = kFirstPart;; size *= kGrowth) {
    std::span<const uint8_t> part = data.first(std::min(size, data.size()));
    if (part.size() > room_) return 0;
    room_ -= part.size();
    const size_t word = filter == dfDCTDecode ? part.size() : endWord(part);
    const bool isWhole = word < part.size() || part.size() == data.size();
    part = part.first(word);
    TDecodeData record = {.data = part};
    TFilterList filters = {{filter}};
    const auto length =
        static_cast<size_t>(std::max<int64_t>(DecodeFilters(record, 0, filters, true, {}), 0));
    if (isWhole || (length > 0 && length + 1 < part.size())) return length;
  }
}

// What belongs to the first filter. 0 where that cannot tell, or gives more than the image claims.
size_t ImageEnds::claimedLength(std::span<const uint8_t> data, const InlineImage& image) {
  constexpr uint64_t kExcess = 16;  // of small ones that are encoded twice
  constexpr uint64_t kLongest = 3;  // hexadecimal digits with white space, for each byte
  const uint64_t rows = static_cast<uint64_t>(image.height);  // each can have a byte for its predictor
  const uint64_t claimed = image.RawLength() + rows + kExcess;
  const bool isFax = image.filter.filter == dfCCITTFaxDecode;
  if (claimed > room_ / (kLongest + 1) || (isFax && !image.filter.parms)) return 0;
  room_ -= claimed * (kLongest + 1);

  const std::span<const uint8_t> part = data.first(std::min<uint64_t>(claimed * kLongest, data.size()));
  TDecodeData record = {.data = part,
                        .bitsPerPixel = static_cast<int32_t>(image.bitsPerPixel),
                        .width = image.width,
                        .height = image.height,
                        .most = claimed};
  TFilterList filters = {image.filter};
  if (filters[0].parms) filters[0].parms->predictor = 1;  // a wrong one would fail after all has been decoded
  const int64_t used = DecodeFilters(record, 0, filters, true, {.ccitt = &DecodeCCITTFilter});
  const auto length = static_cast<size_t>(std::max<int64_t>(used, 0));
  const bool isCut = length + 1 >= part.size() && part.size() < data.size();  // LZW can leave a byte
  return isCut || record.ownedData.size() > claimed ? 0 : length;
}

size_t ImageEnds::encodedLength(std::span<const uint8_t> data, const InlineImage& image) {
  const size_t length = claimedLength(data, image);
  return length == 0 && isMarked(image.filter.filter) ? markedLength(data, image.filter.filter) : length;
}

// The first with text behind it, else the first at all.
size_t ImageEnds::search(std::span<const uint8_t> data) {
  size_t first = data.size();
  bool isText = true;
  for (size_t at = 0; at < data.size(); ++at) {
    isText = isText && isTextByte(data[at]);
    if (!isEnd(data, at)) continue;
    first = std::min(first, at);
    if (!mayBeLikely_) return first;
    if ((!isText || isWord(data, at)) && textFollows(data, at + 2)) return at;
  }
  mayBeLikely_ = false;
  return first;
}

}  // namespace Vidudi
