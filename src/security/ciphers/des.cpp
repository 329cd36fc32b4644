/*
 * Runs DES on single blocks of 8 bytes, and triple DES as three such keys in a row. A constructor
 * expands its key into sixteen round keys of 48 bits; runRounds() then works in either direction,
 * as only the order of these keys differs. Each box is merged at compile time with the permutation
 * behind it.
 */
#include "security/ciphers/des.h"

#include <bit>
#include <span>
#include <utility>

namespace Pki {
namespace {

// The tables of the standard. It counts bits from 1, the highest first.
// clang-format off
constexpr uint8_t kInitial[64] = {
    58, 50, 42, 34, 26, 18, 10, 2, 60, 52, 44, 36, 28, 20, 12, 4, 62, 54, 46, 38, 30, 22, 14, 6,
    64, 56, 48, 40, 32, 24, 16, 8, 57, 49, 41, 33, 25, 17,  9, 1, 59, 51, 43, 35, 27, 19, 11, 3,
    61, 53, 45, 37, 29, 21, 13, 5, 63, 55, 47, 39, 31, 23, 15, 7};
constexpr uint8_t kAfterBoxes[32] = {
    16, 7, 20, 21, 29, 12, 28, 17,  1, 15, 23, 26,  5, 18, 31, 10,
     2, 8, 24, 14, 32, 27,  3,  9, 19, 13, 30,  6, 22, 11,  4, 25};
// Places 8, 16 and so on to 64 are left out, so the lowest bit of each key byte has no effect.
constexpr uint8_t kKeyChoice1[56] = {
    57, 49, 41, 33, 25, 17,  9,  1, 58, 50, 42, 34, 26, 18, 10,  2, 59, 51, 43, 35, 27, 19, 11,  3, 60, 52, 44, 36,
    63, 55, 47, 39, 31, 23, 15,  7, 62, 54, 46, 38, 30, 22, 14,  6, 61, 53, 45, 37, 29, 21, 13,  5, 28, 20, 12,  4};
constexpr uint8_t kKeyChoice2[48] = {
    14, 17, 11, 24,  1,  5,  3, 28, 15,  6, 21, 10, 23, 19, 12,  4, 26,  8, 16,  7, 27, 20, 13,  2,
    41, 52, 31, 37, 47, 55, 30, 40, 51, 45, 33, 48, 44, 49, 39, 56, 34, 53, 46, 42, 50, 36, 29, 32};
constexpr uint8_t kKeyShifts[16] = {1, 1, 2, 2, 2, 2, 2, 2, 1, 2, 2, 2, 2, 2, 2, 1};
// A row of a box is sixteen hexadecimal digits.
constexpr uint64_t kBoxes[8][4] = {
    {0xE4D12FB83A6C5907, 0x0F74E2D1A6CB9538, 0x41E8D62BFC973A50, 0xFC8249175B3EA06D},
    {0xF18E6B34972DC05A, 0x3D47F28EC01A69B5, 0x0E7BA4D158C6932F, 0xD8A13F42B67C05E9},
    {0xA09E63F51DC7B428, 0xD709346A285ECBF1, 0xD6498F30B12C5AE7, 0x1AD069874FE3B52C},
    {0x7DE3069A1285BC4F, 0xD8B56F03472C1AE9, 0xA690CB7DF13E5284, 0x3F06A1D8945BC72E},
    {0x2C417AB6853FD0E9, 0xEB2C47D150FA3986, 0x421BAD78F9C5630E, 0xB8C71E2D6F09A453},
    {0xC1AF92680D34E75B, 0xAF427C9561DE0B38, 0x9EF528C3704A1DB6, 0x432C95FABE17608D},
    {0x4B2EF08D3C975A61, 0xD0B7491AE35C2F86, 0x14BDC37EAF680592, 0x6BD814A7950FE23C},
    {0xD2846FB1A93E50C7, 0x1FD8A374C56B0E92, 0x7B419CE206ADF358, 0x21E74A8DFC90356B}};
// clang-format on

constexpr uint64_t permute(uint64_t bits, int width, std::span<const uint8_t> places) {
  uint64_t result = 0;
  // The first place becomes the highest bit of the result. Of 64 bits, place 58 is reached by a
  // shift of 6.
  for (uint8_t place : places) result = result << 1 | (bits >> (width - place) & 1);
  return result;
}

constexpr auto kFinal = [] {
  std::array<uint8_t, 64> places{};
  // Inverts the initial permutation: its first entry is 58, so entry 58 here is 1.
  for (uint8_t i = 0; i < 64; ++i) places[kInitial[i] - 1] = i + 1;
  return places;
}();

// Each box with the permutation that follows it.
constexpr auto kMixedBoxes = [] {
  std::array<std::array<uint32_t, 64>, 8> mixed{};
  for (int box = 0; box < 8; ++box) {
    for (int input = 0; input < 64; ++input) {
      // The outer two of the six bits choose the row, the inner four the digit. In the first box,
      // 27 (binary 011011) means row 1 and digit 13, which is 5.
      const uint64_t row = kBoxes[box][(input >> 4 & 2) | (input & 1)];
      const uint64_t digit = row >> (60 - 4 * (input >> 1 & 15)) & 15;
      mixed[box][input] = static_cast<uint32_t>(permute(digit << (28 - 4 * box), 32, kAfterBoxes));
    }
  }
  return mixed;
}();

uint32_t feistel(uint32_t half, uint64_t key) {
  uint32_t result = 0;
  // Rotation replaces the standard's expansion: the first box gets bit 32 and bits 1 to 5, and
  // each next one starts four bits on. The boxes fill separate bits, so OR joins them.
  for (int box = 0; box < 8; ++box)
    result |= kMixedBoxes[box][(std::rotl(half, 4 * box + 5) ^ key >> (42 - 6 * box)) & 63];
  return result;
}

uint64_t bitsOf(OctetView bytes) {
  uint64_t bits = 0;
  for (size_t i = 0; i < 8; ++i) bits = bits << 8 | (i < bytes.size() ? bytes[i] : 0);
  return bits;
}

OctetView tripleKey(OctetView key) {
  // Runs before the spans are cut, since first_ is initialised first. With 8 bytes the second key
  // gets none and is all zeros.
  if (key.size() < 8 || key.size() > 24) fail(Reason::kBadArgument, Module::kDes);
  return key;
}

}  // namespace

TDesKey::TDesKey(OctetView key) {
  // Bits 0 and 28, where each half takes in the bit pushed out at its top. What moves above bit 55
  // is never read.
  constexpr uint64_t kLowestOfHalves = 1 << 28 | 1;
  uint64_t halves = permute(bitsOf(key), 64, kKeyChoice1);
  for (size_t round = 0; round < roundKeys_.size(); ++round) {
    // Both halves of 28 bits rotate.
    for (int i = 0; i < kKeyShifts[round]; ++i)
      halves = (halves << 1 & ~kLowestOfHalves) | (halves >> 27 & kLowestOfHalves);
    roundKeys_[round] = permute(halves, 56, kKeyChoice2);
  }
}

Block64 TDesKey::runRounds(const Block64& block, size_t order) const {
  const uint64_t bits = permute(bitsOf(block), 64, kInitial);
  auto left = static_cast<uint32_t>(bits >> 32);
  auto right = static_cast<uint32_t>(bits);
  for (size_t round = 0; round < roundKeys_.size(); ++round)
    left = std::exchange(right, left ^ feistel(right, roundKeys_[round ^ order]));
  Block64 result;
  // The halves go out swapped, which lets the same rounds undo themselves with the keys reversed.
  DEDIRO::storeWord<std::endian::big>(result.data(), permute(uint64_t{right} << 32 | left, 64, kFinal));
  return result;
}

TDes3Key::TDes3Key(OctetView key)
    : first_(tripleKey(key)), second_(key.subspan(8)), third_(key.size() > 16 ? key.subspan(16) : key) {}

}  // namespace Pki
