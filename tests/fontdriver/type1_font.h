// A Type 1 font made of a few charstrings, for tests.
#pragma once

#include <map>
#include <string>
#include <vector>

#include "fontdriver/type1/type1_file.h"
#include "fontdriver/type1/type1_program.h"

namespace DRV_FONT {

// Charstring numbers in their shortest form, and operators.
inline std::string number(int value) {
  const auto bytes = [](int a, int b) { return std::string{static_cast<char>(a), static_cast<char>(b)}; };
  // One byte from 32 to 246; the values below 32 are operators.
  if (value >= -107 && value <= 107) return std::string(1, static_cast<char>(value + 139));
  // Two bytes, the first from 247 to 250. 500 gives 392 = 1 * 256 + 136, so the bytes are 248 and
  // 136.
  if (value >= 108 && value <= 1131) return bytes((value - 108) / 256 + 247, (value - 108) % 256);
  // The same for negative numbers, with a first byte from 251 to 254: -500 becomes 252 and 136.
  if (value >= -1131 && value <= -108) return bytes((-value - 108) / 256 + 251, (-value - 108) % 256);
  // Other values take the byte 255 and four bytes, the highest first: 2000 is FF 00 00 07 D0.
  std::string text(1, '\xFF');
  for (int shift = 24; shift >= 0; shift -= 8) text += static_cast<char>(value >> shift);
  return text;
}

// "0 500 hsbw 100 0 rlineto endchar"
inline std::string charstring(const std::string& source) {
  // Operators of two bytes start with the escape 0x0C.
  static const std::map<std::string, std::string> kOperators = {{"hstem", "\x01"},
                                                                {"vmoveto", "\x04"},
                                                                {"rlineto", "\x05"},
                                                                {"hlineto", "\x06"},
                                                                {"vlineto", "\x07"},
                                                                {"rrcurveto", "\x08"},
                                                                {"closepath", "\x09"},
                                                                {"callsubr", "\x0A"},
                                                                {"return", "\x0B"},
                                                                {"hsbw", "\x0D"},
                                                                {"endchar", "\x0E"},
                                                                {"rmoveto", "\x15"},
                                                                {"hmoveto", "\x16"},
                                                                {"seac", "\x0C\x06"},
                                                                {"sbw", "\x0C\x07"},
                                                                {"div", "\x0C\x0C"},
                                                                {"callothersubr", "\x0C\x10"},
                                                                {"pop", "\x0C\x11"},
                                                                {"setcurrentpoint", "\x0C\x21"}};
  std::string code;
  for (size_t at = 0; at < source.size();) {
    // find returns npos for the last word, and min turns that into the end of the text.
    const size_t end = std::min(source.find(' ', at), source.size());
    const std::string word = source.substr(at, end - at);
    const auto known = kOperators.find(word);
    // A word that is no operator must be a number. std::stoi throws for a misspelled one, and for
    // the empty word between two spaces.
    code += known != kOperators.end() ? known->second : number(std::stoi(word));
    at = end + 1;
  }
  return code;
}

// A test changes the fields and then asks for the text, which is put together anew on each call.
struct TestFont {
  std::string header = "%!PS-AdobeFont-1.0: Test 1.0\n";
  std::string dictionary = "/FontName /Test def\n/Encoding StandardEncoding def\n";
  // The number of filler bytes before a charstring; a negative value leaves charstrings
  // unencrypted.
  int lenIV = 4;
  std::vector<std::string> subrs;
  std::vector<std::pair<std::string, std::string>> glyphs = {{".notdef", "0 250 hsbw endchar"}};
  // Replaces the true number of glyphs in the CharStrings line when it is not empty, so a font can
  // announce a count that it does not keep.
  std::string announcedGlyphs;

  std::string clear() const { return header + dictionary + "currentfile eexec\n"; }

  // Gives the length, RD and the bytes. "0 250 hsbw endchar" is five bytes long, and four filler
  // bytes make it "9 RD " with nine bytes behind it.
  std::string encoded(const std::string& source) const {
    std::string code = charstring(source);
    if (lenIV >= 0) {
      // Goes in before the encryption and counts in the length, because a reader decrypts these
      // bytes and then drops them.
      code.insert(0, static_cast<size_t>(lenIV), 'r');
      encryptType1({reinterpret_cast<uint8_t*>(code.data()), code.size()}, kCharstringKey);
    }
    return std::to_string(code.size()) + " RD " + code;
  }

  // Decrypted.
  std::string privatePart() const {
    // The four leading letters are the filler that eexec discards after decryption.
    std::string text =
        "rrrrdup /Private 8 dict dup begin /RD {string currentfile exch readstring pop} def\n/lenIV " +
        std::to_string(lenIV) + " def\n/Subrs " + std::to_string(subrs.size()) + " array\n";
    for (size_t i = 0; i < subrs.size(); ++i) {
      text.append("dup ").append(std::to_string(i)).append(" ").append(encoded(subrs[i])).append(" NP\n");
    }
    text += "ND\n2 index /CharStrings " +
            (announcedGlyphs.empty() ? std::to_string(glyphs.size()) : announcedGlyphs) + " dict dup begin\n";
    for (const auto& [name, source] : glyphs) {
      text.append("/").append(name).append(" ").append(encoded(source)).append(" ND\n");
    }
    return text + "end\nend\nmark currentfile closefile\n";
  }

  std::string encrypted() const {
    std::string text = privatePart();
    // A second layer: the charstrings inside are already encrypted with their own key.
    encryptType1({reinterpret_cast<uint8_t*>(text.data()), text.size()}, kEexecKey);
    return text;
  }

  static std::string trailer() {
    std::string text;
    // Eight lines of 64 zeros are the 512 that conventionally follow the encrypted part.
    for (int line = 0; line < 8; ++line) text += std::string(64, '0') + "\n";
    return text + "cleartomark\n";
  }

  std::string binary() const { return clear() + encrypted() + trailer(); }
};

inline FontData fontData(const std::string& text) {
  // Copies by length, so zero bytes in the encrypted part are kept.
  return std::make_shared<const FontBytes>(text.begin(), text.end());
}

}  // namespace DRV_FONT
