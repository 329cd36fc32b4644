/*
 * Judges an ICC profile by the 132 bytes at its start and by the signatures in them.
 * CheckICCProfile runs the header check, which fills colorKind and components, and then walks the
 * tag table for the description. That walk has no seek of its own at the start: it relies on
 * readHeader having left the stream right behind the tag count. A malformed profile ends in a code
 * that is returned, or in a CDrvException that CheckICCProfile turns into one.
 */
#include "objects/color/icc_header.h"

#include <algorithm>
#include <string_view>

#include "foundation/bytes.h"
#include "foundation/text/chars.h"
#include "foundation/text/encoding.h"

namespace Vidudi {

using DEDIRO::ByteReader;
using DEDIRO::Bytes;
using DEDIRO::CStream;

namespace {

struct DataSpace {
  std::string_view signature;
  int32_t kind;
  uint32_t components;
};
// Signatures are four bytes long and the padding blank counts, so "RGB" without it would match
// nothing.
constexpr DataSpace kDataSpaces[] = {
    {"CMYK", esDeviceCMYK, 4},
    {"RGB ", esDeviceRGB, 3},
    {"GRAY", esDeviceGray, 1},
    {"Lab ", esLab, 3},
};
constexpr std::string_view kDeviceClasses[] = {"scnr", "mntr", "prtr", "spac"};

// The count fills the last four bytes of the 132 in info.header, so the first entry begins at 132.
constexpr size_t kTagCountAt = 128;
constexpr int64_t kTagEntrySize = 12;
constexpr uint64_t kTextStart = 12;  // of a "desc" tag: signature, 4 reserved bytes, count

// subspan does not check its range: the data must hold at least `at` + 4 bytes.
std::string_view signature(std::span<const uint8_t> data, size_t at) {
  return DEDIRO::charsOf(data.subspan(at, 4));
}

bool readHeader(TICCProfileInfo& info, CStream& profile) {
  const auto size = static_cast<int64_t>(info.header.size());
  profile.SetPos(0);
  return profile.Read(info.header.data(), size) == size;
}

// The tag that holds the description. Every entry up to it must lie inside the profile.
int32_t readDescriptionTag(const TICCProfileInfo& info, CStream& profile, Bytes& tag) {
  const int64_t size = profile.GetSize();
  uint8_t entry[kTagEntrySize];
  const ByteReader fields(entry, kInvalidICCProfile);
  // The count comes from the file, but a huge one does no harm: each round reads an entry, and the
  // first short read ends the loop.
  for (uint32_t left = ByteReader(info.header, kInvalidICCProfile).u32(kTagCountAt); left > 0; --left) {
    if (profile.Read(entry, kTagEntrySize) != kTagEntrySize) return kInvalidICCProfile;
    // In 64 bits the sum below cannot wrap. In 32 bits, 0xFFFFFFF0 + 0x20 would become 0x10 and
    // pass.
    const int64_t offset = fields.u32(4);
    const int64_t length = fields.u32(8);
    // With at least 12 bytes, the signature and the count at 8, which descriptionOf reads, lie
    // inside the tag.
    if (offset + length > size || length < kTagEntrySize) return kInvalidICCProfile;
    if (signature(entry, 0) != "desc") continue;
    tag.resize(static_cast<size_t>(length));
    // This loses the place in the table, so the function has to return here in either case.
    profile.SetPos(offset);
    return profile.Read(tag.data(), length) == length ? 0 : kReadFailed;
  }
  return kInvalidICCProfile;
}

// Version 4 profiles hold the text in several languages; the first is taken.
std::string firstLocalText(const ByteReader& tag) {
  constexpr uint64_t kFirstRecord = 16;
  if (tag.u32(8) == 0) return {};
  // The length stands at 20 and the offset, counted from the start of the tag, at 24.
  const std::span<const uint8_t> text = tag.bytes(tag.u32(kFirstRecord + 8), tag.u32(kFirstRecord + 4));
  return DEDIRO::UnicodeToAnsi(DEDIRO::DecodeNameString(true, text));
}

std::string descriptionOf(std::span<const uint8_t> data) {
  const ByteReader tag(data, kInvalidICCProfile);
  if (signature(data, 0) == "mluc") return firstLocalText(tag);
  const std::span<const uint8_t> text = tag.bytes(kTextStart, tag.u32(8));
  // The text ends before its first zero byte, or with the count when there is none.
  return {text.begin(), std::find(text.begin(), text.end(), 0)};
}

}  // namespace

int32_t ReadICCHeader(TICCProfileInfo& info, CStream& profile) {
  return readHeader(info, profile) ? info.header[8] : kInvalidICCProfile;
}

int32_t CheckICCProfileHeader(TICCProfileInfo& info, CStream& profile) {
  if (!readHeader(info, profile) || signature(info.header, 36) != "acsp") return kInvalidICCProfile;
  if (std::ranges::find(kDeviceClasses, signature(info.header, 12)) == std::end(kDeviceClasses)) {
    return kUnsupportedICCClass;
  }
  const auto* space = std::ranges::find(kDataSpaces, signature(info.header, 16), &DataSpace::signature);
  if (space == std::end(kDataSpaces)) return kUnsupportedICCColorSpace;
  // Set only after all checks: on failure both keep their old values, although the header has been
  // overwritten.
  info.colorKind = space->kind;
  info.components = space->components;
  return 0;
}

int32_t CheckICCProfile(TICCProfileInfo& info, CStream& profile) {
  // Cleared first, so that a failure leaves no description of an earlier profile.
  info.description.clear();
  if (const int32_t code = CheckICCProfileHeader(info, profile); code < 0) return code;
  try {
    Bytes tag;
    if (const int32_t code = readDescriptionTag(info, profile, tag); code < 0) return code;
    info.description = descriptionOf(tag);
    return 0;
  } catch (const DEDIRO::CDrvException& exception) {
    return exception.code();
  }
}

}  // namespace Vidudi
