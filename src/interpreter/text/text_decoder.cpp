/*
 * Turns the codes of a text operator into UTF-16 characters and widths. Both readCodes and
 * decodeBytes add up glyph widths and count spaces, and widthOf makes a length of the sums. The
 * measure functions stop there, while Decode also fills text_ and records_, by decodeBytes for
 * simple fonts and by decodeAny for composite ones. The records point into text_, so they hold
 * only until the next Decode or Clear.
 */
#include "interpreter/text/text_decoder.h"

#include <algorithm>

namespace Vidudi {
namespace {

std::string_view codesOf(const TTextRecordA& record) { return {record.Text, record.Length}; }

// Down a column, spacing pulls back and nothing is scaled.
double widthOf(const ParseState& state, double thousandths, size_t codes, size_t spaces) {
  const double glyphs = thousandths * state.fontSize / 1000;
  const double spacing =
      static_cast<double>(codes) * state.spacing.character + static_cast<double>(spaces) * state.spacing.word;
  // 500 thousandths at size 12 are 6; two codes with a character spacing of 1 make that 8, and a
  // scaling of 50 leaves 4. Down a column the same text gives 6 - 2 = 4.
  return state.font->IsVertical() ? glyphs - spacing : (glyphs + spacing) * state.spacing.scaling / 100;
}

// Shows each code to `take`, and returns the width of them all.
template <class Take>
double readCodes(const ParseState& state, std::string_view codes, Take take) {
  double thousandths = 0;
  size_t count = 0, spaces = 0;
  for (; !codes.empty(); ++count) {
    const DRV_FONT::DecodedCode code = state.font->DecodeCode(codes);
    thousandths += code.width;
    spaces += code.isSpace;
    take(code);
    // A length of 0 still takes one byte, or the loop would not end, and one beyond the rest is
    // cut to what is left.
    codes.remove_prefix(std::clamp<size_t>(code.length, 1, codes.size()));
  }
  return widthOf(state, thousandths, count, spaces);
}

}  // namespace

double measureCodes(const ParseState& state, std::string_view codes) {
  return readCodes(state, codes, [](const DRV_FONT::DecodedCode&) {});
}

double measureText(const ParseState& state, std::span<const TTextRecordA> records) {
  double width = 0;
  for (const TTextRecordA& record : records) {
    width += measureCodes(state, codesOf(record)) + state.Shift(record.Advance);
  }
  return width;
}

void TextDecoder::Clear() {
  text_.clear();
  records_.clear();
}

double TextDecoder::decodeAny(const ParseState& state, std::string_view codes) {
  return readCodes(state, codes, [&](const DRV_FONT::DecodedCode& code) {
    if (code.text.size() > 1) {
      text_ += code.text;
    } else {
      text_.push_back(code.text[0]);  // of an empty text its terminating 0
    }
  });
}

// Most text comes this way, so the font is asked only once for each code.
double TextDecoder::decodeBytes(const ParseState& state, std::string_view codes, KnownCodes& known) {
  const size_t start = text_.size();
  text_.resize(start + codes.size());
  char16_t* next = text_.data() + start;
  double thousandths = 0;
  size_t spaces = 0;
  for (const char& byte : codes) {
    KnownCode& code = known[static_cast<uint8_t>(byte)];
    if (!code.isKnown) {
      const DRV_FONT::DecodedCode answer = state.font->DecodeCode({&byte, 1});
      if (answer.text.size() > 1) {
        // One character a byte no longer holds, so the string is undone and read again from its
        // start. The answers learnt before this code stay in the table.
        text_.resize(start);
        return decodeAny(state, codes);
      }
      code = {answer.width, answer.text[0], answer.isSpace, true};
    }
    *next++ = code.character;
    thousandths += code.width;
    spaces += code.isSpace;
  }
  return widthOf(state, thousandths, codes.size(), spaces);
}

double TextDecoder::Decode(const ParseState& state, std::span<const TTextRecordA> records) {
  Clear();
  KnownCodes* known = state.font->GetFontType() == ftType0 ? nullptr : &known_[state.font];
  double total = 0;
  for (const TTextRecordA& record : records) {
    const size_t before = text_.size();
    const double width =
        known ? decodeBytes(state, codesOf(record), *known) : decodeAny(state, codesOf(record));
    records_.push_back({.Advance = record.Advance,
                        .Length = static_cast<uint32_t>(text_.size() - before),
                        .Width = narrowOperand(width)});
    total += width + state.Shift(record.Advance);
  }

  isDecoded_ = state.font->KnowsCharacters();
  if (!isDecoded_) text_.clear();
  // The pointers are set only now, because text_ may move while it grows. Lengths of 3 and 2 put
  // the records at characters 0 and 3.
  const char16_t* next = text_.data();
  for (TTextRecordW& record : records_) {
    if (!isDecoded_) record.Length = 0;
    record.Text = next;
    next += record.Length;
  }
  return total;
}

}  // namespace Vidudi
