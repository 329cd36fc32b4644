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

// Room is made for the pixels at once. A damaged image can claim any size.
bool isPlausibleSize(const InlineData& image) {
  constexpr uint64_t kUsualRatio = 8;  // of compression
  if (image.width <= 0 || image.height <= 0) return false;
  const uint64_t row = image.bitsPerPixel * static_cast<uint64_t>(image.width) / 8;
  return row <= image.rest.size() * kUsualRatio / static_cast<uint64_t>(image.height);
}

// The decoders stop in front of it.
std::string_view endMarkOf(uint32_t filter) {
  if (filter == dfASCII85Decode) return "~>";
  if (filter == dfASCIIHexDecode) return ">";
  return filter == dfRunLengthDecode ? "\x80" : "";
}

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

// "EI" behind data of this length, or null. Some writers put a byte too many in front of the data, others
// leave out its last one.
Cursor endBehind(std::span<const uint8_t> data, size_t length) {
  const Cursor end = data.data() + data.size();
  for (size_t at = length - 1; length > 0 && at <= length + 1 && at < data.size(); ++at) {
    const Cursor p = SkipWhiteSpace(&data[at], end);
    if (IsKeyword("EI", p, end)) return p;
  }
  return nullptr;
}

Cursor endOfRaw(InlineData image, std::string_view spaceName) {
  const int32_t space = spaceName.empty() ? 0 : findEither(kSpaces, kShortSpaces, spaceName);
  const std::span<const uint64_t> possible(kComponents);
  const uint64_t depth = image.bitsPerPixel;
  image.rest = image.rest.subspan(spaceBeforeData(image.rest, dfNone));
  for (const uint64_t components : space < 0 ? possible : possible.subspan(static_cast<size_t>(space), 1)) {
    image.bitsPerPixel = depth * components;
    if (const Cursor found = endBehind(image.rest, rawLength(image))) return found;
  }
  return nullptr;
}

// Whether text follows, as it does behind an image.
bool isText(std::string_view bytes) {
  constexpr size_t kEnough = 8;
  return std::ranges::all_of(bytes.substr(0, kEnough), [](char c) {
    return (c >= ' ' && c <= '~') || c == '\n' || c == '\r' || c == '\t';
  });
}

// Whether it is more than two letters that stand there by chance.
bool isLikelyEnd(Cursor p, Cursor end) {
  return IsWhiteSpace(p[-1]) || isText(charsOf({p, end}).substr(std::string_view("EI").size()));
}

}  // namespace

// One byte. Some writers put two, which shows where data has a fixed first byte.
size_t spaceBeforeData(std::span<const uint8_t> behindID, uint32_t filter) {
  const bool hasSignature = filter == dfDCTDecode || filter == dfFlateDecode;
  const size_t space = hasSignature && charsOf(behindID).starts_with("\r\n") ? 2 : 1;
  return std::min(space, behindID.size());
}

size_t rawLength(const InlineData& image) {
  if (image.width <= 0 || image.height <= 0) return 0;
  const uint64_t row = (image.bitsPerPixel * static_cast<uint64_t>(image.width) + 7) / 8;
  const uint64_t rows = static_cast<uint64_t>(image.height);
  return row > image.rest.size() / rows ? 0 : row * rows;
}

int64_t encodedLength(const InlineData& image, const TFilterEntry& filter) {
  TFilterList filters = {filter};
  TDecodeData record;
  record.data = image.rest;
  if (filter.filter == dfCCITTFaxDecode || isPlausibleSize(image)) {
    record.bitsPerPixel = static_cast<int32_t>(image.bitsPerPixel);
    record.width = image.width;
    record.height = image.height;
  }
  const int64_t used = DecodeFilters(record, 0, filters, true, {.ccitt = &DecodeCCITTFilter});
  if (used < 0) return used;
  const size_t length = std::min(static_cast<size_t>(used), image.rest.size());
  const std::string_view mark = endMarkOf(filter.filter);
  const bool isMarked = charsOf(image.rest.subspan(length)).starts_with(mark);
  return static_cast<int64_t>(length + (isMarked ? mark.size() : 0));
}

const uint8_t* ImageEnds::Find(std::span<const uint8_t> keys, const uint8_t* behindID) {
  const Values values = readValues(keys);
  const auto depth = static_cast<uint64_t>(std::clamp(numberOf(values[Depth]), 1, UINT8_MAX));
  const InlineData image = {{behindID, end_}, numberOf(values[Width]), numberOf(values[Height]), depth};
  const Cursor found =
      values[Filter].empty() ? endOfRaw(image, values[ColorSpace]) : findByFilter(image, values[Filter]);
  return found ? found : guess(behindID);
}

const uint8_t* ImageEnds::findByFilter(InlineData image, std::string_view filterName) {
  const int32_t filter = findEither(kFilterNames, kShortFilterNames, filterName);
  // Fax data cannot be read without its parameters.
  if (filter < 0 || filter == dfCCITTFaxDecode || room_ < image.rest.size()) return nullptr;
  const auto kind = static_cast<uint32_t>(filter);
  image.rest = image.rest.subspan(spaceBeforeData(image.rest, kind));
  const int64_t length = encodedLength(image, {kind});
  const Cursor found = length > 0 ? endBehind(image.rest, static_cast<size_t>(length)) : nullptr;
  if (!found) room_ -= image.rest.size();
  return found;
}

// The first that is likely, else the first.
const uint8_t* ImageEnds::guess(const uint8_t* p) {
  const auto findFrom = [&](Cursor from, auto&& isWanted) {
    while (from < end_ && !(IsKeyword("EI", from, end_) && isWanted(from))) ++from;
    return from;
  };
  if (!likely_ || likely_ < p) likely_ = findFrom(p, [&](Cursor at) { return isLikelyEnd(at, end_); });
  return likely_ < end_ ? likely_ : findFrom(p, [](Cursor) { return true; });
}

}  // namespace Vidudi
