// The codes of a text operator as characters and widths. Widths are in text space, with all spacing; in
// vertical writing they run down the column. They go by the size in the state, so that the fonts of the
// document stay as they are.
#pragma once

#include <array>
#include <span>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

#include "interpreter/parser/parse_state.h"
#include "public/records/interpreter.h"

namespace Vidudi {

// The state has a font.
double measureCodes(const ParseState& state, std::string_view codes);
// From the first string's place without its adjustment to the end of the last one.
double measureText(const ParseState& state, std::span<const TTextRecordA> records);

// Keeps its memory, and what it has learnt of the fonts, from one operator to the next.
class TextDecoder {
 public:
  // Returns the width, as measureText does.
  double Decode(const ParseState& state, std::span<const TTextRecordA> records);
  void Clear();

  std::span<const TTextRecordW> Records() const { return records_; }
  std::u16string_view Text() const { return text_; }
  // False for a composite font that knows no character for any of the codes. There is no text then.
  bool IsDecoded() const { return isDecoded_; }

 private:
  // What a font with one byte a code has answered for a code that is one character.
  struct KnownCode {
    float width = 0;
    char16_t character = 0;
    bool isSpace = false;
    bool isKnown = false;
  };
  using KnownCodes = std::array<KnownCode, 256>;

  // Both append the characters and return the width.
  double decodeAny(const ParseState& state, std::string_view codes);
  double decodeBytes(const ParseState& state, std::string_view codes, KnownCodes& known);

  std::unordered_map<const DRV_FONT::IFont*, KnownCodes> known_;
  std::u16string text_;
  std::vector<TTextRecordW> records_;
  bool isDecoded_ = true;
};

}  // namespace Vidudi
