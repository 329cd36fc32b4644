#include "images/formats/jpeg2000/jpeg2000_header.h"

#include <algorithm>
#include <array>

#include "foundation/bytes.h"
#include "images/decoder_input.h"

namespace DEDIRO {
namespace {

constexpr uint32_t kHeaderBox = 0x6A703268;      // "jp2h"
constexpr uint32_t kPaletteBox = 0x70636C72;     // "pclr"
constexpr uint32_t kCodeStreamBox = 0x6A703263;  // "jp2c"
constexpr uint32_t kCodeStreamStart = 0xFF4FFF51;

enum Marker : uint16_t { COD = 0xFF52, COC = 0xFF53, SOT = 0xFF90, SOD = 0xFF93, EOC = 0xFFD9 };
// The low bytes of the markers that the library knows to have a length.
constexpr uint8_t kSegments[] = {0x50, 0x51, 0x52, 0x53, 0x55, 0x57, 0x58, 0x59, 0x5C, 0x5D, 0x5E,
                                 0x5F, 0x60, 0x61, 0x63, 0x64, 0x74, 0x75, 0x77, 0x78, 0x90, 0x91};

constexpr uint32_t kMostComponents = 4;
constexpr uint64_t kLeastTileBytes = 14;  // the two markers that every tile has

// What any file may have, and how many more for each of its bytes.
struct Allowance {
  uint64_t free, perByte;
  uint64_t of(uint64_t bytes) const { return free + perByte * bytes; }
};
constexpr Allowance kSamples = {2 * kBlankSheet, 16384};
constexpr Allowance kPackets = {1 << 16, 2};  // one for each layer of a precinct; an empty one takes a byte
constexpr Allowance kCodeBlocks = {1 << 19, 2};  // the library keeps some 300 bytes for each

[[noreturn]] void fail(int32_t code) { throw CDrvException(code); }

// Moves from the start of a file with boxes to its code stream, through the boxes of the header.
void enterCodeStream(CStream& stream, JPEG2000Size& size) {
  const int64_t end = stream.GetSize();
  for (int64_t box = stream.GetPos();;) {
    std::array<uint8_t, 16> bytes{};
    stream.SetPos(box);
    readExactly(stream, bytes.data(), 8, kImageReadError);
    const ByteReader in(bytes, kImageReadError);
    const bool isLong = in.u32(0) == 1;
    if (isLong) readExactly(stream, bytes.data() + 8, 8, kImageReadError);
    const int64_t header = isLong ? 16 : 8;
    if (in.u32(4) == kCodeStreamBox) return;
    const uint64_t length = isLong ? uint64_t{in.u32(8)} << 32 | in.u32(12) : in.u32(0);
    if (length < static_cast<uint64_t>(header) || length > static_cast<uint64_t>(end - box))
      fail(kImageReadError);
    if (in.u32(4) == kPaletteBox) {
      std::array<uint8_t, 3> counts{};  // of entries, of columns
      readExactly(stream, counts.data(), 3, kImageReadError);
      size.paletteColumns = std::max<uint32_t>(size.paletteColumns, counts[2]);
    }
    box += in.u32(4) == kHeaderBox ? header : static_cast<int64_t>(length);
  }
}

// Into how many pieces the coding styles of a file cut one component. Tiles and components can have styles of
// their own: the finest counts for all.
struct Pieces {
  uint64_t precincts = 0, codeBlocks = 0, layers = 1;
  uint64_t data = 0;  // bytes of all tiles, without what else their headers and that of the file hold
};

uint64_t cells(uint64_t length, uint32_t exponent) { return ((length - 1) >> exponent) + 1; }

// `style` begins at the number of decomposition levels.
void countPieces(const ByteReader& style, bool hasPrecinctSizes, const JPEG2000Size& size, Pieces& pieces) {
  constexpr uint32_t kMostLevels = 32;
  const uint32_t levels = style.u8(0), blockWidth = style.u8(1) + 2u, blockHeight = style.u8(2) + 2u;
  if (levels > kMostLevels) fail(kImageReadError);
  uint64_t precincts = 0, codeBlocks = 0;
  for (uint32_t resolution = 0; resolution <= levels; ++resolution) {
    const uint32_t exponents = hasPrecinctSizes ? style.u8(5 + resolution) : 0xFF;
    const uint32_t across = exponents & 15, down = exponents >> 4;
    const uint64_t width = cells(std::min(size.width, size.tileWidth), levels - resolution);
    const uint64_t height = cells(std::min(size.height, size.tileHeight), levels - resolution);
    precincts += cells(width, across) * cells(height, down);
    // Above the lowest resolution there are three bands of half the size, whose precincts are halved too.
    const uint32_t half = resolution > 0, bands = half ? 3 : 1;
    codeBlocks += bands * cells(width, std::min(blockWidth + half, across)) *
                  cells(height, std::min(blockHeight + half, down));
  }
  pieces.precincts = std::max(pieces.precincts, precincts * size.tiles);
  pieces.codeBlocks = std::max(pieces.codeBlocks, codeBlocks * size.tiles);
}

// Goes through the main header and those of the tiles, and passes what it does not know as the library does.
Pieces readCodingStyles(const ByteReader& in, const JPEG2000Size& size) {
  Pieces pieces;
  uint64_t tileEnd = 0;
  for (uint64_t at = 2; in.has(at, 4);) {
    const uint16_t marker = in.u16(at);
    at += 2;
    if (marker == SOD && tileEnd >= at) {
      pieces.data += kLeastTileBytes + std::min(tileEnd, in.size()) - at;
      at = tileEnd;
      if (in.has(at, 2) && in.u16(at) == EOC) break;  // boxes with any bytes may follow
    }
    if (marker >> 8 != 0xFF || std::ranges::count(kSegments, marker & 0xFF) == 0) continue;
    const ByteReader segment = in.from(at + 2);
    if (marker == SOT) tileEnd = segment.u32(2) == 0 ? in.size() : at - 2 + segment.u32(2);
    if (marker == COC) countPieces(segment.from(2), segment.u8(1) & 1, size, pieces);
    if (marker == COD) {
      pieces.layers = std::max<uint64_t>(pieces.layers, segment.u16(2));
      countPieces(segment.from(5), segment.u8(0) & 1, size, pieces);
    }
    at += in.u16(at);
  }
  return pieces;
}

}  // namespace

JPEG2000Size readJPEG2000Size(CStream& stream) {
  JPEG2000Size size;
  std::array<uint8_t, 43> bytes{};
  readExactly(stream, bytes.data(), 4, kImageReadError);
  if (ByteReader(bytes, kImageReadError).u32(0) == kJP2SignatureBox) {
    stream.SetPos(stream.GetPos() - 4);
    enterCodeStream(stream, size);
    readExactly(stream, bytes.data(), 4, kImageReadError);
  }
  size.codeStream = stream.GetPos() - 4;
  readExactly(stream, bytes.data() + 4, static_cast<int64_t>(bytes.size()) - 4, kImageReadError);
  const ByteReader in(bytes, kImageReadError);
  if (in.u32(0) != kCodeStreamStart) fail(kImageFormatUnsupported);
  const uint64_t right = in.u32(8), bottom = in.u32(12), left = in.u32(16), top = in.u32(20);
  const uint64_t tileWidth = in.u32(24), tileHeight = in.u32(28), tilesLeft = in.u32(32),
                 tilesTop = in.u32(36);
  if (left >= right || top >= bottom || tileWidth == 0 || tileHeight == 0) fail(kImageReadError);
  if (tilesLeft > left || tilesTop > top) fail(kImageReadError);
  size.tileWidth = tileWidth;
  size.tileHeight = tileHeight;
  size.width = right - left;
  size.height = bottom - top;
  size.tiles =
      ((right - tilesLeft + tileWidth - 1) / tileWidth) * ((bottom - tilesTop + tileHeight - 1) / tileHeight);
  size.components = in.u16(40);
  size.precision = (in.u8(42) & 0x7Fu) + 1;
  return size;
}

void checkJPEG2000Cost(CStream& stream) {
  const int64_t start = stream.GetPos();
  const JPEG2000Size size = readJPEG2000Size(stream);
  const uint32_t components = std::max({size.components, size.paletteColumns, 1u});
  if (components > kMostComponents) fail(kColorDepthUnsupported);
  // The library keeps 32 bits for each.
  const uint64_t samples = pixelBytes(size.width, size.height, 32 * components) / 4;

  stream.SetPos(size.codeStream);
  const RestOfStream codeStream(stream);
  stream.SetPos(start);
  const Pieces pieces = readCodingStyles(ByteReader(codeStream.bytes(), kImageReadError), size);
  if (size.tiles > pieces.data / kLeastTileBytes || samples > kSamples.of(pieces.data) ||
      pieces.precincts > kPackets.of(pieces.data) / pieces.layers / components ||
      pieces.codeBlocks > kCodeBlocks.of(pieces.data) / components) {
    fail(kImageReadError);
  }
}

}  // namespace DEDIRO
