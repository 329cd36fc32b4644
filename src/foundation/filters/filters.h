// The decoders of PDF stream filters, and the chain that runs them one after the other.
//
// Every decoder reads a span and puts its result into `output`, with a zero byte behind it; `consumed`
// receives the input bytes that belong to the data. It returns the length of the output or a negative engine
// code and never throws. Data that ends early or is damaged later on gives what could be read.
//
// The image codecs live two floors up: DecodeFilters calls them through TImageDecoders.
#pragma once

#include <cstddef>
#include <cstdint>
#include <optional>
#include <span>
#include <vector>

#include "foundation/buffer.h"
#include "public/constants.h"

namespace DEDIRO {

class CBaseObject;

constexpr EFilter dfCrypt{10};

// The entries of a /DecodeParms dictionary, with the defaults of the PDF standard.
struct TDecodeParms {
  // Flate and LZW.
  uint32_t predictor = 1;
  uint32_t colors = 1;
  uint32_t bitsPerComponent = 8;
  uint32_t earlyChange = 1;
  // Flate, LZW and CCITT. 0: not given; that is 1 for a predictor and the width of the image for CCITT.
  uint32_t columns = 0;
  // CCITT.
  int32_t k = 0;
  uint32_t rows = 0;
  uint32_t damagedRowsBeforeError = 0;
  bool endOfLine = false;
  bool encodedByteAlign = false;
  bool endOfBlock = true;
  bool blackIs1 = false;
  // DCT.
  uint32_t colorTransform = 1;
  // JBIG2: the decoded global segments, and the stream object that holds them (owned by the document).
  std::span<const uint8_t> jbig2Globals = {};
  CBaseObject* jbig2GlobalsObject = nullptr;
};

struct TFilterEntry {
  uint32_t filter = dfNone;
  std::optional<TDecodeParms> parms = {};
};
using TFilterList = std::vector<TFilterEntry>;

// No caller could address more with 32 bits.
constexpr uint64_t kMostDecoded = 0x7FFFFFFF;

// The record that travels through the chain. `data` and `palette` begin as the caller's bytes; a decoder
// replaces them by buffers that the record owns.
struct TDecodeData {
  std::span<const uint8_t> data;
  uint32_t stopFilter = dfNone;     // the filter in front of which decoding stopped
  uint32_t currentFilter = dfNone;  // the filter reached last
  std::span<const uint8_t> jbig2Globals;

  // The image; its decoders fill this in.
  int32_t bitsPerPixel = 0;
  int32_t colorKind = 0;  // esDeviceRGB, esDeviceCMYK or esDeviceGray (foundation/math/color.h)
  std::span<const uint8_t> palette;
  uint32_t paletteEntries = 0;
  int32_t width = 0;
  int32_t height = 0;
  int64_t stride = 0;       // bytes in a row of decoded pixels
  uint32_t minIsWhite = 0;  // toggled by the CCITT decoder for /BlackIs1

  uint64_t most = kMostDecoded;  // bytes that RunLength, Flate and LZW data may give
  Bytes ownedData;

  bool OwnsData() const { return ownedData.data() != nullptr; }
  void TakeData(Bytes decoded) {
    ownedData = std::move(decoded);
    data = ownedData;
  }
};

// Each decodes record.data, hands the pixels over with TakeData and fills in the image fields that it knows.
// Returns the number of input bytes used, or a negative engine code, with the record unchanged. A decoder
// that is missing stops the chain in front of its filter.
struct TImageDecoders {
  int64_t (*ccitt)(TDecodeData& record, const TDecodeParms* parms) = nullptr;
  int64_t (*dct)(TDecodeData& record) = nullptr;
  int64_t (*jpx)(TDecodeData& record) = nullptr;
};

// Flags of DecodeFilters: bits of the parse flags of content streams, the rest of which it ignores.
constexpr uint32_t kDecodeAllImages = 2;   // decode DCT and JPEG 2000 data too, in place of stopping there
constexpr uint32_t kKeepJPX = 4;           // with it, still stop in front of JPEG 2000 data
constexpr uint32_t kFilterInfoOnly = 128;  // only name the last filter, as the stop filter, and return -1

// Runs the filters over the record. JBIG2 data is never decoded: the chain stops there. Returns how many
// bytes of the caller's data belong to the first filter (a reader of inline images goes on behind them), 0 if
// none was applied, or a negative code. With `markDone` the entries that were applied become dfNone, so that
// the list names what is still to be done.
int64_t DecodeFilters(TDecodeData& record, uint32_t flags, TFilterList& filters, bool markDone,
                      const TImageDecoders& decoders);

int64_t ASCII85Decode(std::span<const uint8_t> input, Bytes& output, size_t* consumed = nullptr);
int64_t ASCIIHexDecode(std::span<const uint8_t> input, Bytes& output, size_t* consumed = nullptr);
// These three can give many times what they are given. Beyond `most` bytes they fail.
int64_t RunLengthDecode(std::span<const uint8_t> input, Bytes& output, size_t* consumed = nullptr,
                        uint64_t most = kMostDecoded);
int64_t LZWDecode(std::span<const uint8_t> input, uint32_t earlyChange, Bytes& output,
                  size_t* consumed = nullptr, uint64_t most = kMostDecoded);
// `expected` is the size of the output where the caller knows it. A wrong one costs time, nothing else.
int64_t FlateDecode(std::span<const uint8_t> input, Bytes& output, size_t* consumed = nullptr,
                    uint64_t expected = 0, uint64_t most = kMostDecoded);
// The same for data that are whole and undamaged: the length of the zlib stream, or 0 for any other.
size_t InflateIntact(std::span<const uint8_t> input, Bytes& output, uint64_t expected = 0);

// Reverses a TIFF or PNG predictor in place. Returns the new length or a negative code.
int64_t UndoPredictor(std::span<uint8_t> data, uint32_t predictor, uint32_t bitsPerComponent, uint32_t colors,
                      uint32_t columns);

// The length of the JPEG file at the start of the data, its end marker included; all of the data without one.
size_t JPEGLength(std::span<const uint8_t> data);

// Bits of a byte range, most significant first. Bits behind the end are 0.
struct TBitReader {
  explicit TBitReader(std::span<const uint8_t> data) : next(data.data()), end(data.data() + data.size()) {}
  const uint8_t* next;
  const uint8_t* end;
  uint32_t bitsUsed = 0;  // of *next
};
// The next n bits, at most 32.
uint32_t ReadBits(TBitReader& reader, uint32_t n);

}  // namespace DEDIRO
