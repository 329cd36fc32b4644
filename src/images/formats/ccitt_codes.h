// The code words of ITU-T T.4 and T.6 as look-up tables, built when the program is compiled: the next bits of
// the data are the index.
#pragma once

#include <array>
#include <cstdint>
#include <string_view>

namespace DEDIRO::ccitt {

// Negative, so that it can't be mistaken for a run length. It is also below 64, so readRun has to
// test for it before it takes a value under 64 as the end of a run.
constexpr int16_t kEndOfLine = -1;

// A default entry has length 0. Readers check for that before they skip, since skipping 0 bits
// would leave them at the same place.
struct Code {
  int16_t value = 0;   // a run length, kEndOfLine, or a Mode
  uint8_t length = 0;  // in bits; 0: no code begins like this
};

// Runs 0 to 63, then 64, 128 ... 1728.
constexpr std::array<std::string_view, 91> kWhiteCodes = {
    "00110101", "000111", "0111", "1000", "1011", "1100", "1110", "1111", "10011", "10100", "00111", "01000",
    "001000", "000011", "110100", "110101", "101010", "101011", "0100111", "0001100", "0001000", "0010111",
    "0000011", "0000100", "0101000", "0101011", "0010011", "0100100", "0011000", "00000010", "00000011",
    "00011010", "00011011", "00010010", "00010011", "00010100", "00010101", "00010110", "00010111",
    "00101000", "00101001", "00101010", "00101011", "00101100", "00101101", "00000100", "00000101",
    "00001010", "00001011", "01010010", "01010011", "01010100", "01010101", "00100100", "00100101",
    "01011000", "01011001", "01011010", "01011011", "01001010", "01001011", "00110010", "00110011",
    "00110100",
    // 64 and on
    "11011", "10010", "010111", "0110111", "00110110", "00110111", "01100100", "01100101", "01101000",
    "01100111", "011001100", "011001101", "011010010", "011010011", "011010100", "011010101", "011010110",
    "011010111", "011011000", "011011001", "011011010", "011011011", "010011000", "010011001", "010011010",
    "011000", "010011011"};

// In the same order as kWhiteCodes. The longest words here have 13 digits, so the black table
// needs one index bit more than the white one, whose longest entries are the 12 digits of
// kLongCodes and the end of line.
constexpr std::array<std::string_view, 91> kBlackCodes = {
    "0000110111", "010", "11", "10", "011", "0011", "0010", "00011", "000101", "000100", "0000100", "0000101",
    "0000111", "00000100", "00000111", "000011000", "0000010111", "0000011000", "0000001000", "00001100111",
    "00001101000", "00001101100", "00000110111", "00000101000", "00000010111", "00000011000", "000011001010",
    "000011001011", "000011001100", "000011001101", "000001101000", "000001101001", "000001101010",
    "000001101011", "000011010010", "000011010011", "000011010100", "000011010101", "000011010110",
    "000011010111", "000001101100", "000001101101", "000011011010", "000011011011", "000001010100",
    "000001010101", "000001010110", "000001010111", "000001100100", "000001100101", "000001010010",
    "000001010011", "000000100100", "000000110111", "000000111000", "000000100111", "000000101000",
    "000001011000", "000001011001", "000000101011", "000000101100", "000001011010", "000001100110",
    "000001100111",
    // 64 and on
    "0000001111", "000011001000", "000011001001", "000001011011", "000000110011", "000000110100",
    "000000110101", "0000001101100", "0000001101101", "0000001001010", "0000001001011", "0000001001100",
    "0000001001101", "0000001110010", "0000001110011", "0000001110100", "0000001110101", "0000001110110",
    "0000001110111", "0000001010010", "0000001010011", "0000001010100", "0000001010101", "0000001011010",
    "0000001011011", "0000001100100", "0000001100101"};

// Runs 1792, 1856 ... 2560 of both colours.
constexpr std::array<std::string_view, 13> kLongCodes = {
    "00000001000",  "00000001100",  "00000001101",  "000000010010", "000000010011",
    "000000010100", "000000010101", "000000010110", "000000010111", "000000011100",
    "000000011101", "000000011110", "000000011111"};

enum Mode : int16_t {
  kPass,
  kHorizontal,
  kVertical
};  // kVertical + distance, -3 to 3, is stored from here on
// Equals 5: distances -3 to 3 are stored as 2 to 8, clear of kPass (0) and kHorizontal (1). The
// decoder subtracts it again to get the signed distance.
constexpr int16_t kVertical0 = kVertical + 3;

// Each word fills all the entries whose index begins with it, so a single look-up finds a code
// before its length is known. No word may be longer than `bits`, or `free` in add would wrap
// around.
template <size_t bits>
class CodeTable {
 public:
  // Fails to compile when two codes overlap, as a mistyped one would.
  constexpr void add(std::string_view word, int value) {
    size_t first = 0;
    for (char digit : word) first = first * 2 + (digit == '1' ? 1 : 0);
    const size_t free = bits - word.size();
    // With 7 bits, "001" gives first = 1 and free = 4, so entries 16 to 31 are filled.
    for (size_t i = first << free; i < (first + 1) << free; ++i) {
      if (codes_[i].length != 0) throw "overlapping codes";
      // The length is that of the word, not of the index, so the reader skips just the code and
      // keeps the bits behind it.
      codes_[i] = {static_cast<int16_t>(value), static_cast<uint8_t>(word.size())};
    }
  }
  constexpr const Code& operator[](size_t nextBits) const { return codes_[nextBits]; }

 private:
  std::array<Code, size_t{1} << bits> codes_{};
};

template <size_t bits>
constexpr CodeTable<bits> runTable(const std::array<std::string_view, 91>& codes) {
  CodeTable<bits> table;
  // Entry 63 is run 63, entry 64 is run 64 and entry 90 is 27 * 64 = 1728. Values from 64 on make
  // readRun continue: a run of 100 is 64 and then 36.
  for (int i = 0; i < 91; ++i) table.add(codes[static_cast<size_t>(i)], i < 64 ? i : (i - 63) * 64);
  for (int i = 0; i < 13; ++i) table.add(kLongCodes[static_cast<size_t>(i)], 1792 + i * 64);
  table.add("000000000001", kEndOfLine);
  return table;
}

// Entries 0 and 1 stay empty. Six zeros in front, as in an end of line, lead there, and
// decodeModes stops.
constexpr CodeTable<7> modeTable() {
  CodeTable<7> table;
  table.add("0001", kPass);
  table.add("001", kHorizontal);
  table.add("1", kVertical0);
  table.add("011", kVertical0 + 1);
  table.add("000011", kVertical0 + 2);
  table.add("0000011", kVertical0 + 3);
  table.add("010", kVertical0 - 1);
  table.add("000010", kVertical0 - 2);
  table.add("0000010", kVertical0 - 3);
  return table;
}

// The index widths must agree with the peek calls of FaxDecoder: 12 bits for white, 13 for black,
// 7 for modes. A wider peek would index past the table, a narrower one would find wrong entries.
inline constexpr auto kWhiteRuns = runTable<12>(kWhiteCodes);
inline constexpr auto kBlackRuns = runTable<13>(kBlackCodes);
inline constexpr auto kModes = modeTable();

}  // namespace DEDIRO::ccitt
