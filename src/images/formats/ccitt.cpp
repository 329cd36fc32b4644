#include "images/formats/ccitt.h"

#include <algorithm>
#include <bit>
#include <cstring>
#include <utility>
#include <vector>

#include "images/formats/ccitt_codes.h"
#include "images/pixels/pixel_buffer.h"

namespace DEDIRO {

namespace {

using namespace ccitt;

// Up to this size a picture is made whatever the data holds, beyond it the data must be able to fill it.
constexpr size_t kUnquestionedSize = 64 << 20;

// Looks at bits without moving; those behind the end are 0.
class Bits {
 public:
  explicit Bits(std::span<const uint8_t> data) : data_(data), end_(uint64_t{data.size()} * 8) {}

  bool atEnd() const { return position_ >= end_; }
  uint64_t bytesUsed() const { return (position_ + 7) / 8; }
  void skip(uint64_t count) { position_ = std::min(position_ + count, end_); }
  void alignToByte() { position_ = (position_ + 7) & ~uint64_t{7}; }

  // At least 57 bits, from the highest one on.
  uint64_t window() const {
    const size_t byte = static_cast<size_t>(position_ / 8);
    uint64_t bits = 0;
    if (byte + 8 <= data_.size()) {
      std::memcpy(&bits, data_.data() + byte, 8);
      if constexpr (std::endian::native == std::endian::little) bits = __builtin_bswap64(bits);
    } else {
      for (size_t i = byte; i < data_.size(); ++i) bits |= uint64_t{data_[i]} << (56 - 8 * (i - byte));
    }
    return bits << position_ % 8;
  }
  uint32_t peek(unsigned count) const { return static_cast<uint32_t>(window() >> (64 - count)); }

 private:
  std::span<const uint8_t> data_;
  uint64_t position_ = 0;
  uint64_t end_;
};

void setBits(uint8_t* row, size_t from, size_t to) {
  if (from >= to) return;
  const auto firstMask = static_cast<uint8_t>(0xFF >> from % 8);
  const auto lastMask = static_cast<uint8_t>(~(0xFF >> to % 8));
  const size_t first = from / 8, last = to / 8;
  if (first == last) {
    row[first] |= firstMask & lastMask;
    return;
  }
  row[first] |= firstMask;
  std::memset(row + first + 1, 0xFF, last - first - 1);
  if (lastMask) row[last] |= lastMask;
}

class FaxDecoder {
 public:
  FaxDecoder(std::span<const uint8_t> data, uint32_t columns, const TDecodeParms& parms)
      : bits_(data), columns_(columns), parms_(parms), twoDimensional_(parms.k < 0) {
    line_.assign(4, columns);  // the line before the first one is white
    takeEndOfLineAndTag();
  }

  // False when the data has ended in front of the row.
  bool decodeRow() {
    std::swap(reference_, line_);
    line_.assign(1, 0);
    black_ = false;
    if (bits_.atEnd() || finished_) return false;
    if (!twoDimensional_) {
      decodeRuns();
    } else if (!decodeModes()) {
      return false;
    }
    endLine();
    finishRow();
    return true;
  }

  // The white runs of the row, cut at `width`.
  void pack(uint8_t* row, uint32_t width) const {
    uint32_t start = 0;
    for (size_t i = 0; i < line_.size(); i += 2) {
      setBits(row, start, std::min(line_[i], width));
      if (i + 1 < line_.size()) start = line_[i + 1];
    }
  }
  uint64_t bytesUsed() const { return bits_.bytesUsed(); }

 private:
  uint64_t position() const { return line_.back(); }

  // Continues the line up to column `end`. A run of no length leaves no trace, so that each entry is a real
  // change of colour and no line has more entries than columns.
  void extend(bool black, uint64_t end) {
    if (end > columns_) {
      damaged_ = true;
      end = columns_;
    }
    if (end <= position()) return;
    if ((line_.size() % 2 == 0) != black) line_.push_back(0);
    line_.back() = static_cast<uint32_t>(end);
  }

  // A short line ends in the colour that was due; then the entries that the next line may look at behind the
  // end.
  void endLine() {
    if (position() < columns_) {
      damaged_ = true;
      extend(black_, columns_);
    }
    line_.insert(line_.end(), 3, columns_);
  }

  // The sum of the codes of a run. An end of line in its place carries the run past the end and is left to
  // finishRow; a damaged code costs one bit.
  uint64_t readRun(bool black) {
    for (uint64_t run = 0;;) {
      const Code code = black ? kBlackRuns[bits_.peek(13)] : kWhiteRuns[bits_.peek(12)];
      if (code.length == 0) {
        damaged_ = true;
        bits_.skip(1);
        return run + 1;
      }
      if (code.value == kEndOfLine) return uint64_t{columns_} + 1;
      bits_.skip(code.length);
      run += static_cast<uint64_t>(code.value);
      if (code.value < 64) return run;
    }
  }

  void decodeRuns() {
    while (position() < columns_ && !bits_.atEnd()) {
      extend(black_, position() + readRun(black_));
      black_ = !black_;
    }
  }

  // b1 of the standard is reference_[next_]: the first change behind the position to the colour that is not
  // due.
  void advance() {
    while (reference_[next_] <= position() && reference_[next_] < columns_) next_ += 2;
  }

  // False for a code that is no mode: an end of line, an extension, the end of the data.
  bool decodeModes() {
    next_ = 0;
    while (position() < columns_) {
      const Code code = kModes[bits_.peek(7)];
      if (code.length == 0 || bits_.atEnd()) return false;
      bits_.skip(code.length);
      if (code.value == kPass) {
        if (reference_[next_] >= columns_) continue;
        extend(black_, reference_[next_ + 1]);
        next_ += 2;
      } else if (code.value == kHorizontal) {
        const uint64_t start = position(), first = readRun(black_), second = readRun(!black_);
        if (first + second == 0) continue;
        extend(black_, start + first);
        extend(!black_, start + first + second);
        advance();
      } else {
        vertical(code.value - kVertical0);
      }
    }
    return true;
  }

  void vertical(int distance) {
    const int64_t change = int64_t{reference_[next_]} + distance;
    const bool atStart = position() == 0 && !black_;
    if (change < 0 || change >= columns_) {
      damaged_ |= change < 0;
      extend(black_, columns_);
      return;
    }
    if (distance < 0 && change <= static_cast<int64_t>(position()) && !(atStart && change == 0)) return;
    extend(black_, static_cast<uint64_t>(change));
    black_ = !black_;
    next_ = distance < 0 && next_ > 0 ? next_ - 1 : next_ + 1;
    advance();
  }

  // Skips fill bits and takes the end-of-line code behind them, if there is one.
  bool takeEndOfLine() {
    while (bits_.peek(12) == 0 && !bits_.atEnd()) {
      const uint64_t window = bits_.window();
      bits_.skip(window ? static_cast<uint64_t>(std::countl_zero(window)) - 11 : 45);
    }
    if (bits_.peek(12) != 1) return false;
    bits_.skip(12);
    return true;
  }

  // Mixed data tells in front of each line how it is coded.
  void readTag() {
    if (parms_.k <= 0) return;
    twoDimensional_ = !bits_.atEnd() && bits_.peek(1) == 0;
    bits_.skip(1);
  }

  bool takeEndOfLineAndTag() {
    if (!takeEndOfLine()) return false;
    readTag();
    return true;
  }

  // What stands between two lines.
  void finishRow() {
    // Fill bits may make an end-of-line code end on a byte boundary; then it begins in front of one.
    bool found = parms_.endOfLine && takeEndOfLine();
    if (!found) {
      if (parms_.encodedByteAlign) bits_.alignToByte();
      found = takeEndOfLine();
    }
    if (bits_.atEnd()) return;
    readTag();
    if (found && parms_.endOfBlock && bits_.peek(12) == 1) return endBlock();
    if (!found && damaged_ && parms_.endOfLine) findEndOfLine();
  }

  // Two codes in a row end a Group 4 picture, six one of Group 3; only another part that begins with an end
  // of line may follow the latter.
  void endBlock() {
    for (int i = 0; i < 5 && bits_.peek(12) == 1; ++i) {
      bits_.skip(12);
      if (parms_.k < 0) break;
      readTag();
    }
    finished_ = parms_.k < 0 || !takeEndOfLineAndTag();
  }

  void findEndOfLine() {
    do {
      bits_.skip(1);
    } while (bits_.peek(12) != 1 && !bits_.atEnd());
    takeEndOfLineAndTag();
  }

  Bits bits_;
  const uint32_t columns_;
  const TDecodeParms& parms_;
  // Where the colour changes, beginning with the end of the first white run (0 when the line begins black),
  // and closed by entries of the column count.
  std::vector<uint32_t> line_;
  std::vector<uint32_t> reference_;  // the line before
  size_t next_ = 0;
  bool black_ = false;  // the colour that is due
  bool twoDimensional_;
  bool damaged_ = false;
  bool finished_ = false;
};

// The filter can pack samples of any depth: its columns are then the bits of a row, not its pixels.
bool carriesDeepSamples(const TDecodeData& record, uint64_t columns) {
  const auto width = static_cast<uint64_t>(record.width);
  if (record.bitsPerPixel <= 1 || columns <= width) return false;
  return (columns + 7) / 8 == (width * static_cast<uint64_t>(record.bitsPerPixel) + 7) / 8;
}

}  // namespace

TFaxImage DecodeCCITTFax(std::span<const uint8_t> data, uint32_t width, uint32_t rows,
                         const TDecodeParms& parms) {
  const size_t size = pixelBytes(width, rows, 1), rowSize = rowBytes(width, 1);
  const uint32_t columns = parms.columns ? parms.columns : width;
  if ((uint64_t{columns} + 7) / 8 > rowSize) throw CDrvException(kImageReadError);
  // A row takes one bit at the least.
  if (size > kUnquestionedSize && data.size() < rows / 8) throw CDrvException(kImageReadError);

  TFaxImage image{Bytes(size), 0};
  uint8_t* row = image.pixels.data();
  FaxDecoder decoder(data, columns, parms);
  uint32_t y = 0;
  for (; y < rows && decoder.decodeRow(); ++y, row += rowSize) {
    std::memset(row, 0, rowSize);
    decoder.pack(row, width);
    if (!parms.blackIs1) setBits(row, columns, width);
  }
  std::memset(row, parms.blackIs1 ? 0 : 0xFF, (rows - y) * rowSize);
  image.consumed = static_cast<size_t>(decoder.bytesUsed());
  return image;
}

int64_t DecodeCCITTFilter(TDecodeData& record, const TDecodeParms* parms) {
  if (record.width <= 0 || record.height <= 0) return kImageReadError;
  try {
    const bool isDeep = parms && carriesDeepSamples(record, parms->columns);
    const uint32_t width = isDeep ? parms->columns : static_cast<uint32_t>(record.width);
    const auto height = static_cast<uint32_t>(record.height);
    TFaxImage image = DecodeCCITTFax(record.data, width, height, parms ? *parms : TDecodeParms());
    record.TakeData(std::move(image.pixels));
    if (!isDeep) record.bitsPerPixel = 1;
    record.stride = static_cast<int64_t>(rowBytes(width, 1));
    if (parms && parms->blackIs1) record.minIsWhite = record.minIsWhite == 0;
    return static_cast<int64_t>(image.consumed);
  } catch (const CDrvException& failure) {
    return failure.code();
  }
}

}  // namespace DEDIRO
