#include "interpreter/text/text_decoder.h"

#include <algorithm>

namespace Vidudi {
namespace {

std::string_view codesOf(const TTextRecordA& record) { return {record.Text, record.Length}; }

double scaled(const ParseState& state, double length) { return length * state.spacing.scaling / 100; }

// Shows each code to `take`, and returns the width of them all.
template <class Take>
double readCodes(const ParseState& state, std::string_view codes, Take take) {
  double thousandths = 0, spacing = 0;
  while (!codes.empty()) {
    const DRV_FONT::DecodedCode code = state.font->DecodeCode(codes);
    thousandths += code.width;
    spacing += state.spacing.character + (code.isSpace ? state.spacing.word : 0);
    take(code);
    codes.remove_prefix(std::clamp<size_t>(code.length, 1, codes.size()));
  }
  return scaled(state, thousandths * state.fontSize / 1000 + spacing);
}

}  // namespace

double measureCodes(const ParseState& state, std::string_view codes) {
  return readCodes(state, codes, [](const DRV_FONT::DecodedCode&) {});
}

double measureText(const ParseState& state, std::span<const TTextRecordA> records) {
  double width = 0;
  for (const TTextRecordA& record : records) {
    width += measureCodes(state, codesOf(record)) - scaled(state, record.Advance);
  }
  return width;
}

void TextDecoder::Clear() {
  text_.clear();
  records_.clear();
}

double TextDecoder::Decode(const ParseState& state, std::span<const TTextRecordA> records) {
  Clear();
  double total = 0;
  for (const TTextRecordA& record : records) {
    const size_t before = text_.size();
    const double width = readCodes(state, codesOf(record), [&](const DRV_FONT::DecodedCode& code) {
      if (code.text.size() > 1) {
        text_ += code.text;
      } else {
        text_.push_back(code.text[0]);  // of an empty text its terminating 0
      }
    });
    records_.push_back({.Advance = record.Advance,
                        .Length = static_cast<uint32_t>(text_.size() - before),
                        .Width = narrowOperand(width)});
    total += width - scaled(state, record.Advance);
  }

  isDecoded_ = state.font->KnowsCharacters();
  if (!isDecoded_) text_.clear();
  const char16_t* next = text_.data();
  for (TTextRecordW& record : records_) {
    if (!isDecoded_) record.Length = 0;
    record.Text = next;
    next += record.Length;
  }
  return total;
}

}  // namespace Vidudi
