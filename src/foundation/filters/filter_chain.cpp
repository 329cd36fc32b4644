/*
 * Passes the data of a record through a list of stream filters, the output of one becoming the
 * input of the next, until the list ends, a filter fails or one is reached whose data stay
 * encoded. The record carries the data between the steps and tells the caller where the chain
 * stopped. Image data go to decoders supplied by the caller; where one is missing, the chain
 * stops. A marker walk that measures JPEG data and a reader of single bits stand beside the chain.
 */
#include <algorithm>

#include "foundation/errors.h"
#include "foundation/filters/filters.h"
#include "foundation/math/color.h"

namespace DEDIRO {
namespace {

// Good for one run, since consumed_, applied_ and stopped_ are not reset. The record and the
// decoders are held by reference and must outlive it.
class FilterChain {
 public:
  FilterChain(TDecodeData& record, uint32_t flags, bool markDone, const TImageDecoders& decoders)
      : record_(record), flags_(flags), markDone_(markDone), decoders_(decoders) {}

  int64_t run(TFilterList& filters) {
    for (TFilterEntry& entry : filters) {
      // Entries outside this range are passed over: they neither stop the chain nor count as
      // applied.
      if (entry.filter < dfASCII85Decode || entry.filter > dfRunLengthDecode) continue;
      record_.currentFilter = entry.filter;
      const int64_t used = apply(entry);
      if (used < 0) return fail(used);
      // Only the first filter reads the caller's bytes. The counts of later ones refer to decoded
      // data and would mislead a caller that goes on reading behind the stream.
      if (!applied_) consumed_ = used;
      if (stopped_) {
        record_.stopFilter = entry.filter;
        break;
      }
      applied_ = true;
      if (markDone_) entry.filter = dfNone;
    }
    return consumed_;
  }

 private:
  int64_t fail(int64_t code) {
    // Half-decoded data are dropped, but a record that still points to the caller's bytes keeps
    // them.
    if (record_.OwnsData()) record_.TakeData({});
    return code;
  }

  // Stopping is no error: the data stay encoded in the record, and `used` is reported like the
  // count of a decoder.
  int64_t stop(size_t used = 0) {
    stopped_ = true;
    return static_cast<int64_t>(used);
  }

  // The input bytes used, or a negative code.
  int64_t apply(const TFilterEntry& entry) {
    Bytes output;
    size_t used = 0;
    int64_t result = 0;
    const TDecodeParms* parms = entry.parms ? &*entry.parms : nullptr;
    switch (entry.filter) {
      case dfASCII85Decode:
        result = ASCII85Decode(record_.data, output, &used);
        break;
      case dfASCIIHexDecode:
        result = ASCIIHexDecode(record_.data, output, &used);
        break;
      case dfRunLengthDecode:
        result = RunLengthDecode(record_.data, output, &used, record_.most);
        break;
      case dfFlateDecode:
        result = FlateDecode(record_.data, output, &used, expectedSize(), record_.most);
        break;
      case dfLZWDecode:
        result = LZWDecode(record_.data, parms ? parms->earlyChange : 1, output, &used, record_.most);
        break;
      case dfCCITTFaxDecode:
        return decoders_.ccitt ? decoders_.ccitt(record_, parms) : stop();
      case dfDCTDecode:
        return decodeDCT();
      case dfJPXDecode:
        return decodeJPX();
      default:  // JBIG2
        // The data stay encoded, so the global segments go along in the record for whoever decodes
        // them.
        if (parms) record_.jbig2Globals = parms->jbig2Globals;
        return stop();
    }
    if (result >= 0 && parms && (entry.filter == dfFlateDecode || entry.filter == dfLZWDecode)) {
      result = UndoPredictor({output.data(), output.size()}, parms->predictor, parms->bitsPerComponent,
                             parms->colors, parms->columns ? parms->columns : 1);
      // The predictor worked in place and may have shortened the data, so the same buffer is
      // adopted again with the new length.
      if (result >= 0) output = Bytes::adopt(output.release(), static_cast<size_t>(result));
    }
    if (result < 0) return result;
    // This comes last because record_.data, which the decoder has just read, may point into the
    // buffer that is replaced here.
    record_.TakeData(std::move(output));
    return static_cast<int64_t>(used);
  }

  // Of the pixels, with the byte that a predictor puts in front of each row.
  uint64_t expectedSize() const {
    // 0 means unknown; FlateDecode then guesses from the size of the input.
    if (record_.width <= 0 || record_.height <= 0 || record_.bitsPerPixel <= 0) return 0;
    const uint64_t row =
        (static_cast<uint64_t>(record_.width) * static_cast<uint64_t>(record_.bitsPerPixel) + 7) / 8;
    // With the row capped at 32 bits and a height below 2^31 the product fits 64 bits. A width of
    // 10 at 1 bit per pixel gives 2 + 1 = 3 bytes a row.
    return std::min<uint64_t>(row + 1, UINT32_MAX) * static_cast<uint64_t>(record_.height);
  }

  int64_t decodeDCT() {
    // Inline image data is followed by the rest of the page.
    size_t used = 0;
    if (markDone_ && !record_.OwnsData()) {
      used = JPEGLength(record_.data);
      record_.data = record_.data.first(used);
    }
    // RGB and gray JPEG data stay encoded unless all images are asked for; other colour kinds are
    // decoded whenever there is a decoder.
    const bool keepable = record_.colorKind == esDeviceRGB || record_.colorKind == esDeviceGray;
    if ((keepable && !(flags_ & kDecodeAllImages)) || !decoders_.dct) return stop(used);
    return decoders_.dct(record_);
  }

  int64_t decodeJPX() {
    if (!(flags_ & kDecodeAllImages) || flags_ & kKeepJPX || !decoders_.jpx) return stop();
    const int64_t result = decoders_.jpx(record_);
    // Data that the decoder cannot handle are left encoded, as if there were no decoder. Only a
    // lack of memory is reported as a failure.
    return result < 0 && result != kOutOfMemory ? stop() : result;
  }

  TDecodeData& record_;
  const uint32_t flags_;
  const bool markDone_;
  const TImageDecoders& decoders_;
  int64_t consumed_ = 0;
  bool applied_ = false;
  bool stopped_ = false;
};

}  // namespace

int64_t DecodeFilters(TDecodeData& record, uint32_t flags, TFilterList& filters, bool markDone,
                      const TImageDecoders& decoders) {
  record.stopFilter = dfNone;
  if (flags & kFilterInfoOnly) {
    record.stopFilter = record.currentFilter = filters.empty() ? dfNone : filters.back().filter;
    return -1;
  }
  return FilterChain(record, flags, markDone, decoders).run(filters);
}

size_t JPEGLength(std::span<const uint8_t> data) {
  constexpr uint8_t kEndOfImage = 0xD9;
  // These markers have no length field behind them, so the walk must not skip a segment after
  // them.
  const auto standsAlone = [](uint8_t marker) {
    return marker == 0x01 || (marker >= 0xD0 && marker <= 0xD8);
  };
  size_t at = 0;
  while (true) {
    while (at < data.size() && data[at] != 0xFF) ++at;
    while (at < data.size() && data[at] == 0xFF) ++at;
    if (at >= data.size()) return data.size();
    const uint8_t marker = data[at++];
    if (marker == kEndOfImage) return at;
    if (marker == 0 || standsAlone(marker)) continue;
    // The length counts its own two bytes, so less than 2 is raised to 2. One that points behind
    // the end makes the next pass return the whole size.
    if (data.size() - at < 2) return data.size();
    // A segment may hold anything, an end marker too. The scan data behind it cannot: there FF is followed by
    // 0.
    at += std::max<size_t>(static_cast<size_t>(data[at] << 8 | data[at + 1]), 2);
  }
}

uint32_t ReadBits(TBitReader& reader, uint32_t n) {
  uint32_t value = 0;
  for (n = std::min(n, 32u); n > 0;) {
    const uint32_t taken = std::min(n, 8 - reader.bitsUsed);
    const uint32_t byte = reader.next < reader.end ? *reader.next : 0;
    // Takes what the current byte still has, at most n bits. With 6 bits used and n = 5, the first
    // pass takes the last 2 bits and the second the top 3 of the next byte.
    value = value << taken | (byte >> (8 - reader.bitsUsed - taken) & ((1u << taken) - 1));
    reader.bitsUsed += taken;
    n -= taken;
    if (reader.bitsUsed == 8) {
      reader.bitsUsed = 0;
      if (reader.next < reader.end) ++reader.next;
    }
  }
  return value;
}

}  // namespace DEDIRO
