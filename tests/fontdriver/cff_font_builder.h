// Builds small CFF fonts for tests. A charstring is written as text: "300 50 hstem 10 20 rmoveto endchar".
#pragma once

#include <cstdint>
#include <map>
#include <memory>
#include <sstream>
#include <string>
#include <vector>

#include "fontdriver/cff/cff_dict.h"
#include "fontdriver/cff/cff_index.h"
#include "fontdriver/font_types.h"

namespace cff_test {

using Bytes = std::vector<uint8_t>;

// Encodes one word after another: a name from the table becomes its operator, #n the plain byte n,
// as hint masks need it, and anything else a number. Operators above 255 stand for two bytes, so
// flex, 291, is written as 12 35. Numbers must fit into 16 bits, because the longer DICT form
// starts with byte 29, which means callgsubr here.
inline Bytes charString(const std::string& text) {
  static const std::map<std::string, int> operators = {
      {"hstem", 1},       {"vstem", 3},       {"vmoveto", 4},    {"rlineto", 5},    {"hlineto", 6},
      {"vlineto", 7},     {"rrcurveto", 8},   {"callsubr", 10},  {"return", 11},    {"endchar", 14},
      {"hstemhm", 18},    {"hintmask", 19},   {"rmoveto", 21},   {"hmoveto", 22},   {"vstemhm", 23},
      {"rcurveline", 24}, {"rlinecurve", 25}, {"vvcurveto", 26}, {"hhcurveto", 27}, {"callgsubr", 29},
      {"vhcurveto", 30},  {"hvcurveto", 31},  {"and", 259},      {"or", 260},       {"not", 261},
      {"abs", 265},       {"add", 266},       {"sub", 267},      {"div", 268},      {"neg", 270},
      {"eq", 271},        {"drop", 274},      {"put", 276},      {"get", 277},      {"ifelse", 278},
      {"random", 279},    {"mul", 280},       {"sqrt", 282},     {"dup", 283},      {"exch", 284},
      {"index", 285},     {"roll", 286},      {"hflex", 290},    {"flex", 291},     {"hflex1", 292},
      {"flex1", 293}};
  DEDIRO::ByteWriter out;
  std::istringstream words(text);
  for (std::string word; words >> word;) {
    const auto found = operators.find(word);
    if (word[0] == '#')
      out.u8(static_cast<uint32_t>(std::stoi(word.substr(1))));  // a byte as it is
    else if (found == operators.end())
      DRV_FONT::writeDictInt(out, std::stoi(word));
    else if (found->second > 255)
      out.u8(12), out.u8(static_cast<uint32_t>(found->second - 256));
    else
      out.u8(static_cast<uint32_t>(found->second));
  }
  return out.take();
}

inline Bytes index(const std::vector<Bytes>& elements) {
  DEDIRO::ByteWriter out;
  DRV_FONT::writeIndex(out, std::vector<std::span<const uint8_t>>(elements.begin(), elements.end()));
  return out.take();
}

inline Bytes bytesOf(const std::string& text) { return {text.begin(), text.end()}; }

// DICT data of numbers and operators; operators are marked by op() and escaped().
constexpr int kOperatorMark = 1 << 24;
// Numbers must stay below 2^24 to be told from operators: op(17) is 2^24 + 17, and escaped(30) is
// 2^24 + 3102, whose low half is written as 12 30.
constexpr int op(int number) { return kOperatorMark + number; }
constexpr int escaped(int number) { return kOperatorMark + (12 << 8 | number); }
inline Bytes dict(const std::vector<int>& tokens) {
  DEDIRO::ByteWriter out;
  for (int token : tokens)
    if (token >= kOperatorMark)
      DRV_FONT::writeDictOperator(out, static_cast<uint16_t>(token - kOperatorMark));
    else
      DRV_FONT::writeDictInt(out, token);
  return out.take();
}

// Collects the parts of a font as plain values and lays them out in build(). Charset, encoding and
// fdSelect are raw tables including their format byte.
struct Builder {
  struct FontDict {
    Bytes values;
    Bytes privateValues;
    std::vector<Bytes> subrs;
  };

  std::string name = "Test";
  // The first gets string number 391, after the standard ones.
  std::vector<std::string> strings;
  Bytes topValues;  // written first, as ROS must be
  std::vector<Bytes> charStrings;
  std::vector<Bytes> globalSubrs;
  Bytes charset;   // empty: ISOAdobe
  Bytes encoding;  // empty: Standard
  Bytes privateValues;
  std::vector<Bytes> subrs;
  std::vector<FontDict> fontDicts;  // with these the font is CID-keyed
  Bytes fdSelect;

  Bytes build() const {
    std::vector<Bytes> texts;
    for (const std::string& text : strings) texts.push_back(bytesOf(text));
    Bytes head = {1, 0, 4, 2};
    append(head, index({bytesOf(name)}));

    // Offsets are written in five bytes, so that the sizes are known.
    const size_t offsets = 6 + 6 + 6 + 11 + (fontDicts.empty() ? 0 : 7 + 7);
    const size_t topSize = topValues.size() + offsets;
    // The body starts behind the Top DICT INDEX: count 2, offset size 1, two offsets and the data.
    // The last offset is topSize + 1, so above 254 bytes the offsets take two bytes each.
    size_t at = head.size() + 2 + 1 + 2 * (topSize + 1 > 255 ? 2 : 1) + topSize;
    Bytes body;
    append(body, index(texts));
    append(body, index(globalSubrs));
    // Returns where the part starts in the finished file, or 0 for an empty one, which selects the
    // default. The order of calls is the order in the file.
    const auto place = [&](const Bytes& part) {
      const size_t offset = part.empty() ? 0 : at + body.size();
      append(body, part);
      return offset;
    };

    Bytes top = topValues;
    offset(top, place(charset), 15);
    offset(top, place(encoding), 16);
    offset(top, place(index(charStrings)), 17);
    const auto writePrivate = [&](Bytes& out, const Bytes& values, const std::vector<Bytes>& localSubrs) {
      Bytes data = values;
      // The offset of the subroutines counts from the start of the Private DICT and includes its
      // own 6 bytes: 4 bytes of values give 10. Their INDEX must therefore follow the data at
      // once.
      if (!localSubrs.empty()) offset(data, data.size() + 6, 19);
      offset(out, data.size(), -1);
      offset(out, place(data), 18);
      if (!localSubrs.empty()) place(index(localSubrs));
    };
    writePrivate(top, privateValues, subrs);
    if (!fontDicts.empty()) {
      std::vector<Bytes> dicts;
      for (const FontDict& fontDict : fontDicts) {
        dicts.push_back(fontDict.values);
        writePrivate(dicts.back(), fontDict.privateValues, fontDict.subrs);
      }
      // Written after the Private DICTs, because each font DICT holds the offset of its own.
      offset(top, place(index(dicts)), 12 << 8 | 36);
      offset(top, place(fdSelect), 12 << 8 | 37);
    }
    append(head, index({top}));
    append(head, body);
    return head;
  }
  DRV_FONT::FontData file() const { return std::make_shared<const DRV_FONT::FontBytes>(build()); }

 private:
  static void append(Bytes& to, const Bytes& part) { to.insert(to.end(), part.begin(), part.end()); }
  static void offset(Bytes& to, size_t value, int number) {
    DEDIRO::ByteWriter out;
    out.u8(29), out.u32(static_cast<uint32_t>(value));
    // A negative number leaves the operator out, so that a second operand can follow.
    if (number >= 0) DRV_FONT::writeDictOperator(out, static_cast<uint16_t>(number));
    append(to, out.take());
  }
};

// Glyphs of a simple shape that tells them apart.
inline std::vector<Bytes> squares(int count) {
  // Glyph 2 is 502 wide and starts at x = 2; the width is the extra operand before the first move.
  std::vector<Bytes> glyphs;
  for (int i = 0; i < count; ++i)
    glyphs.push_back(charString(std::to_string(500 + i) + " " + std::to_string(i) +
                                " 0 rmoveto 100 hlineto 100 vlineto -100 hlineto endchar"));
  return glyphs;
}

}  // namespace cff_test
