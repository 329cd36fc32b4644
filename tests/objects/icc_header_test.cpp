/*
 * Builds small ICC profiles in memory and checks what the header check and the full check accept
 * and report. profile() lays out the header, the tag table and the tag data, and check() puts the
 * bytes into a stream and runs one of the two checks. The header check does not look at the tags,
 * so a broken or missing tag fails only the full one. The last test reads installed profiles from
 * disk and is skipped where they are absent.
 */
#include "objects/color/icc_header.h"

#include <gtest/gtest.h>

#include <filesystem>
#include <map>

#include "foundation/bytes.h"

using namespace Vidudi;

namespace {

struct Tag {
  std::string signature;
  std::string data;
  uint32_t extraSize = 0;  // the entry claims that much more than there is
};

// ICC numbers have their highest byte first: 258 becomes 00 00 01 02.
std::string big(uint32_t value) {
  std::string bytes;
  for (int shift = 24; shift >= 0; shift -= 8) bytes += static_cast<char>(value >> shift);
  return bytes;
}

// The kind and the space must have exactly four characters, padded as in "RGB ", or the
// replacements would shift the signature at offset 36.
std::string profile(const std::string& kind, const std::string& space, const std::vector<Tag>& tags) {
  std::string bytes(128, '\0');
  bytes[8] = 2;
  bytes.replace(12, 4, kind);
  bytes.replace(16, 4, space);
  bytes.replace(36, 4, "acsp");
  bytes += big(static_cast<uint32_t>(tags.size()));
  std::string data;
  for (const Tag& tag : tags) {
    bytes += tag.signature;
    // Offsets count from the start of the profile: 128 bytes of header, 4 for the tag count and 12
    // for each entry. With two tags the first data lies at 156, and if it has 12 bytes the second
    // lies at 168.
    bytes += big(static_cast<uint32_t>(132 + 12 * tags.size() + data.size()));
    bytes += big(static_cast<uint32_t>(tag.data.size()) + tag.extraSize);
    data += tag.data;
  }
  return bytes + data;
}

// The count is written as given, not taken from the text, so that a case can claim more than there
// is.
std::string description(uint32_t count, const std::string& text) {
  std::string data = "desc";
  data += big(0) + big(count);
  return data + text;
}

int32_t check(const std::string& bytes, TICCProfileInfo& info, bool headerOnly = false) {
  DEDIRO::CStream stream(128);
  stream.Write(bytes);
  return headerOnly ? CheckICCProfileHeader(info, stream) : CheckICCProfile(info, stream);
}

}  // namespace

TEST(ICCHeader, ReadsKindAndDescription) {
  TICCProfileInfo info;
  const Tag other{"cprt", std::string(12, 'x')};
  // The explicit length keeps the zero byte inside the text. The count of 5 includes that zero,
  // where the description has to end. The other tag comes first, so the right one must be searched
  // for.
  EXPECT_EQ(
      check(profile("mntr", "RGB ", {other, {"desc", description(5, std::string("sRGB\0rest", 9))}}), info),
      0);
  EXPECT_EQ(info.colorKind, Vidudi::esDeviceRGB);
  EXPECT_EQ(info.components, 3u);
  EXPECT_EQ(info.description, "sRGB");

  // Version 4: one record, its text at offset 28.
  std::string text = "mluc";
  // The text is big-endian UTF-16 with two letters, 0x0041 and 0x03A9; the second has no ASCII
  // form and becomes a question mark.
  text += big(0) + big(1) + big(12) + "enUS" + big(4) + big(28) + std::string("\0A\x03\xA9", 4);
  EXPECT_EQ(check(profile("prtr", "CMYK", {{"desc", text}}), info), 0);
  EXPECT_EQ(info.components, 4u);
  EXPECT_EQ(info.description, "A?");
}

TEST(ICCHeader, RefusesWhatCannotBeEmbedded) {
  const std::string good = profile("mntr", "RGB ", {{"desc", description(1, "x")}});
  const std::string noText = profile("mntr", "RGB ", {{"cprt", std::string(12, 'x')}});
  std::string noSignature = good;
  noSignature[36] = 'x';
  struct Case {
    std::string bytes;
    int32_t code;
    int32_t headerCode;
  };
  // The tag that claims 12 + 999 bytes reaches past the end of a profile of 181 bytes and spoils
  // it, although the description behind it is good. A count of 0xFFFFFFFF must not wrap round when
  // it is added to an offset.
  const Case cases[] = {
      {good, 0, 0},
      {good.substr(0, 100), kInvalidICCProfile, kInvalidICCProfile},
      {noSignature, kInvalidICCProfile, kInvalidICCProfile},
      {noText, kInvalidICCProfile, 0},
      {profile("link", "RGB ", {}), kUnsupportedICCClass, kUnsupportedICCClass},
      {profile("mntr", "XYZ ", {}), kUnsupportedICCColorSpace, kUnsupportedICCColorSpace},
      {profile("mntr", "RGB ", {{"cprt", "123456789012", 999}, {"desc", description(1, "x")}}),
       kInvalidICCProfile, 0},
      {profile("mntr", "RGB ", {{"desc", description(0xFFFFFFFF, "x")}}), kInvalidICCProfile, 0},
  };
  for (const Case& c : cases) {
    TICCProfileInfo info;
    // The difference of the addresses is the index of the case, which names it when it fails.
    EXPECT_EQ(check(c.bytes, info), c.code) << &c - cases;
    EXPECT_EQ(check(c.bytes, info, true), c.headerCode) << &c - cases;
  }
}

TEST(ICCHeader, ReadsTheProfilesOfGhostscript) {
  const std::filesystem::path folder = "/usr/share/color/icc/ghostscript";
  if (!std::filesystem::exists(folder)) GTEST_SKIP() << "libgs-common is not installed";
  const std::map<std::string, uint32_t> components = {{"default_rgb.icc", 3},
                                                      {"default_cmyk.icc", 4},
                                                      {"default_gray.icc", 1},
                                                      {"lab.icc", 3},
                                                      {"a98.icc", 3}};
  for (const auto& [name, count] : components) {
    DEDIRO::CStream stream;
    ASSERT_TRUE(stream.Open((folder / name).c_str(), "rb")) << name;
    TICCProfileInfo info;
    EXPECT_EQ(CheckICCProfile(info, stream), 0) << name;
    EXPECT_EQ(info.components, count) << name;
    EXPECT_FALSE(info.description.empty()) << name;
    EXPECT_GE(ReadICCHeader(info, stream), 2) << name;
  }
}
