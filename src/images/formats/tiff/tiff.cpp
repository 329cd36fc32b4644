#include "images/formats/tiff/tiff.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <cstring>

#include "images/decoder_input.h"
#include "images/formats/tiff/tiff_library.h"
#include "images/pixels/paper.h"

namespace DEDIRO {
namespace {

constexpr float kCentimetresPerInch = 2.54f;
// Beyond what any sheet needs, a file must have this share of its picture's bytes.
constexpr uint64_t kBytesPerByte = 4096, kUsualSheet = uint64_t{1} << 27;

[[noreturn]] void fail(int32_t code) { throw CDrvException(code); }

int64_t mostMemoryFor(uint64_t bytes) {
  return static_cast<int64_t>(std::min(bytes * kBytesPerByte + kUsualSheet, kMaxPixelBytes));
}
int64_t mostMemoryFor(CStream& stream) { return mostMemoryFor(static_cast<uint64_t>(stream.GetSize())); }

// The compressed data of the page. Comments and other pages are none.
uint64_t dataBytes(TIFF* file, CStream& stream) {
  const uint32_t count = TIFFIsTiled(file) ? TIFFNumberOfTiles(file) : TIFFNumberOfStrips(file);
  const auto most = static_cast<uint64_t>(stream.GetSize());
  uint64_t total = 0;
  for (uint32_t i = 0; i < count && total < most; ++i)
    total += std::min(most, TIFFGetStrileByteCount(file, i));
  return std::min(total, most);
}

TiffFile openPage(CStream& stream, int32_t page, int32_t failure) {
  TiffFile file = openTIFF(stream, "r", mostMemoryFor(stream));
  if (!file) fail(failure);
  if (page < 1 || (page > 1 && !TIFFSetDirectory(file.get(), static_cast<tdir_t>(page - 1))))
    fail(kInvalidImageIndex);
  return file;
}

struct Resolution {
  float x = 0, y = 0;  // dots per inch, 0 when not told
  bool isLone = false;
};

// A lone horizontal resolution counts for both, whatever its unit. The library gives 0 for the missing one.
Resolution resolutionOf(TIFF* file) {
  Resolution resolution;
  if (!TIFFGetField(file, TIFFTAG_XRESOLUTION, &resolution.x)) return {};
  if (!TIFFGetField(file, TIFFTAG_YRESOLUTION, &resolution.y) || resolution.y == 0) {
    return {resolution.x, resolution.x, true};
  }
  if (tiffValue<uint16_t>(file, TIFFTAG_RESOLUTIONUNIT, RESUNIT_INCH) == RESUNIT_CENTIMETER) {
    resolution.x *= kCentimetresPerInch;
    resolution.y *= kCentimetresPerInch;
  }
  return resolution;
}

uint32_t wholeDots(float dots) { return dots > 0 ? static_cast<uint32_t>(std::min(dots, 4.0e9f)) : 0; }

struct Directory {
  uint32_t width = 0, height = 0;
  uint16_t bits = 1, samples = 1, photometric = PHOTOMETRIC_MINISWHITE, planar = PLANARCONFIG_CONTIG;
  uint16_t compression = COMPRESSION_NONE;
  uint16_t extra = 0;                                      // samples behind those of the colour
  enum { Opaque, Alpha, MultipliedAlpha } cover = Opaque;  // what the first of them is

  bool hasAlpha() const { return cover != Opaque; }

  uint32_t colors() const { return samples - extra; }
  bool isPalette() const { return photometric == PHOTOMETRIC_PALETTE; }
  bool isLab() const {
    return photometric == PHOTOMETRIC_CIELAB || photometric == PHOTOMETRIC_ICCLAB ||
           photometric == PHOTOMETRIC_ITULAB;
  }
};

Directory readSize(TIFF* file) {
  Directory dir;
  TIFFGetField(file, TIFFTAG_IMAGEWIDTH, &dir.width);
  TIFFGetField(file, TIFFTAG_IMAGELENGTH, &dir.height);
  if (dir.width == 0 || dir.height == 0) fail(kImageReadError);
  dir.samples = tiffValue<uint16_t>(file, TIFFTAG_SAMPLESPERPIXEL, 1);
  dir.bits = tiffValue<uint16_t>(file, TIFFTAG_BITSPERSAMPLE, 1);
  return dir;
}

// Samples that are 0 on white paper.
bool isInk(uint16_t photometric) {
  return photometric == PHOTOMETRIC_MINISWHITE || photometric == PHOTOMETRIC_SEPARATED;
}

Directory readDirectory(TIFF* file) {
  uint16_t photometric = PHOTOMETRIC_MINISWHITE;
  TIFFGetField(file, TIFFTAG_PHOTOMETRIC, &photometric);
  const bool isLog = photometric == PHOTOMETRIC_LOGL || photometric == PHOTOMETRIC_LOGLUV;
  if (isLog && !TIFFSetField(file, TIFFTAG_SGILOGDATAFMT, SGILOGDATAFMT_8BIT)) fail(kImageFormatUnsupported);

  Directory dir = readSize(file);
  dir.photometric = photometric;
  dir.planar = tiffValue<uint16_t>(file, TIFFTAG_PLANARCONFIG, PLANARCONFIG_CONTIG);
  dir.compression = tiffValue<uint16_t>(file, TIFFTAG_COMPRESSION, COMPRESSION_NONE);
  uint16_t* kinds = nullptr;
  TIFFGetField(file, TIFFTAG_EXTRASAMPLES, &dir.extra, &kinds);
  const bool isLight = photometric == PHOTOMETRIC_RGB || photometric == PHOTOMETRIC_MINISBLACK;
  const uint16_t kind = dir.extra > 0 && kinds ? kinds[0] : uint16_t{EXTRASAMPLE_UNSPECIFIED};
  // Multiplied inks lie on white already.
  if (kind == EXTRASAMPLE_ASSOCALPHA && isLight) dir.cover = Directory::MultipliedAlpha;
  if (kind == EXTRASAMPLE_UNASSALPHA && (isLight || isInk(photometric))) dir.cover = Directory::Alpha;
  if (dir.bits != 1 && dir.bits != 4 && (dir.bits == 0 || dir.bits % 8 != 0)) fail(kWrongColorCount);
  const auto format = tiffValue<uint16_t>(file, TIFFTAG_SAMPLEFORMAT, SAMPLEFORMAT_UINT);
  if (dir.bits > 16 || format == SAMPLEFORMAT_IEEEFP) fail(kColorDepthUnsupported);
  if (dir.extra >= dir.samples) fail(kImageReadError);

  if (dir.compression == COMPRESSION_OJPEG && dir.bits * dir.samples == 24)
    dir.photometric = PHOTOMETRIC_YCBCR;
  if (dir.compression == COMPRESSION_JPEG && dir.photometric == PHOTOMETRIC_YCBCR &&
      dir.planar == PLANARCONFIG_CONTIG) {
    TIFFSetField(file, TIFFTAG_JPEGCOLORMODE, JPEGCOLORMODE_RGB);
    dir.photometric = PHOTOMETRIC_RGB;
  }
  return dir;
}

std::vector<uint8_t> readColorMap(TIFF* file, const Directory& dir) {
  uint16_t* planes[3] = {};
  if (dir.bits > 8 || dir.colors() != 1 || (dir.bits < 8 && dir.samples > 1) ||
      !TIFFGetField(file, TIFFTAG_COLORMAP, &planes[0], &planes[1], &planes[2])) {
    fail(kImageReadError);
  }
  const size_t count = size_t{1} << dir.bits;
  // Some writers store 8-bit values.
  const bool isWide = std::any_of(planes, planes + 3, [&](const uint16_t* p) {
    return std::any_of(p, p + count, [](uint16_t v) { return v > 255; });
  });
  std::vector<uint8_t> palette(count * 3);
  for (size_t i = 0; i < palette.size(); ++i)
    palette[i] = static_cast<uint8_t>(planes[i % 3][i / 3] >> (isWide ? 8 : 0));
  return palette;
}

// A byte of white pixels as the file has them; with a palette, of its lightest colour.
uint8_t whiteByte(const Directory& dir, std::span<const uint8_t> palette) {
  if (isInk(dir.photometric)) return 0;
  if (palette.empty()) return 0xFF;
  const auto light = [&](size_t i) { return palette[3 * i] + palette[3 * i + 1] + palette[3 * i + 2]; };
  const size_t count = palette.size() / 3;
  size_t lightest = 0;
  for (size_t i = 1; i < count; ++i) {
    if (light(i) > light(lightest)) lightest = i;
  }
  return static_cast<uint8_t>(lightest * (255 / (count - 1)));  // the index in every pixel of the byte
}

// Tiles are decoded whole, however little of them the picture covers.
void checkTiles(TIFF* file, uint64_t mostMemory) {
  constexpr uint64_t kMostOverhang = 4;  // sensible tiles less than double each side
  if (!TIFFIsTiled(file)) return;
  const uint64_t size = TIFFTileSize64(file);
  if (size > mostMemory || size * TIFFNumberOfTiles(file) > kMostOverhang * mostMemory) fail(kImageReadError);
}

// `count` bits to the bit `at` of a row; only tiles of odd widths do not begin at a byte.
void copyBits(const uint8_t* from, uint8_t* row, uint64_t at, uint64_t count) {
  if (at % 8 == 0) {
    std::memcpy(row + at / 8, from, static_cast<size_t>((count + 7) / 8));
    return;
  }
  for (uint64_t i = 0; i < count; ++i, ++at) {
    const int bit = from[i / 8] >> (7 - i % 8) & 1;
    row[at / 8] = static_cast<uint8_t>((row[at / 8] & ~(0x80 >> at % 8)) | bit << (7 - at % 8));
  }
}

// The samples of a plane as the file has them, in packed rows. A plane holds all samples, or one of them when
// the file stores them apart. The library calls a strip or tile whole when its data end early, and leaves the
// rest of the buffer alone: so that is white before.
class PlaneReader {
 public:
  PlaneReader(TIFF* file, const Directory& dir, uint8_t white)
      : file_(file),
        dir_(dir),
        white_(white),
        pixelBits_(dir.planar == PLANARCONFIG_SEPARATE ? dir.bits : uint32_t{dir.bits} * dir.samples),
        stride_(rowBytes(dir.width, pixelBits_)) {
    if (TIFFScanlineSize64(file) < stride_) fail(kImageReadError);  // subsampled colours that nobody converts
  }

  size_t size() const { return stride_ * dir_.height; }
  size_t stride() const { return stride_; }

  void read(uint16_t plane, uint8_t* to) const {
    std::memset(to, white_, size());
    if (TIFFIsTiled(file_)) return readTiles(plane, to);
    if (pixelBits_ == 4) return readRows(plane, to);
    readStrips(plane, to);
  }

 private:
  void readTiles(uint16_t plane, uint8_t* to) const {
    uint32_t width = 0, height = 0;
    TIFFGetField(file_, TIFFTAG_TILEWIDTH, &width);
    TIFFGetField(file_, TIFFTAG_TILELENGTH, &height);
    const auto tileRow = static_cast<size_t>(TIFFTileRowSize(file_));
    const tmsize_t tileSize = TIFFTileSize(file_);
    if (width == 0 || height == 0 || tileSize <= 0 || tileRow < rowBytes(width, pixelBits_))
      fail(kImageReadError);
    Bytes tile(static_cast<size_t>(tileSize));
    for (uint64_t y = 0; y < dir_.height; y += height) {
      for (uint64_t x = 0; x < dir_.width; x += width) {
        const uint32_t index =
            TIFFComputeTile(file_, static_cast<uint32_t>(x), static_cast<uint32_t>(y), 0, plane);
        std::memset(tile.data(), white_, tile.size());
        if (TIFFReadEncodedTile(file_, index, tile.data(), tileSize) < 0) fail(kDecompressFailed);
        const uint64_t rows = std::min<uint64_t>(height, dir_.height - y),
                       columns = std::min<uint64_t>(width, dir_.width - x);
        for (uint64_t row = 0; row < rows && (row + 1) * tileRow <= tile.size(); ++row) {
          copyBits(tile.data() + row * tileRow, to + (y + row) * stride_, x * pixelBits_,
                   columns * pixelBits_);
        }
      }
    }
  }

  void readStrips(uint16_t plane, uint8_t* to) const {
    uint32_t rowsPerStrip = tiffValue<uint32_t>(file_, TIFFTAG_ROWSPERSTRIP, dir_.height);
    rowsPerStrip = std::clamp(rowsPerStrip, 1u, dir_.height);
    for (uint64_t y = 0; y < dir_.height; y += rowsPerStrip) {
      const auto size = static_cast<tmsize_t>(std::min<uint64_t>(rowsPerStrip, dir_.height - y) * stride_);
      const uint32_t strip = TIFFComputeStrip(file_, static_cast<uint32_t>(y), plane);
      if (TIFFReadEncodedStrip(file_, strip, to + y * stride_, size) < 0) fail(kImageReadError);
    }
  }

  // 4-bit pictures of which at least half can be read are shown, the rest white.
  void readRows(uint16_t plane, uint8_t* to) const {
    for (uint32_t y = 0; y < dir_.height; ++y) {
      if (TIFFReadScanline(file_, to + y * stride_, y, plane) >= 0) continue;
      if (y < dir_.height - y) fail(kImageReadError);
      std::memset(to + y * stride_, white_, stride_);
      return;
    }
  }

  TIFF* file_;
  const Directory& dir_;
  const uint8_t white_;
  const uint32_t pixelBits_;
  const size_t stride_;
};

// `count` samples of a packed row as bytes, each `step` behind the other: of 16 bits the high byte, fewer
// bits are stretched. `first` and `every` choose samples of interleaved ones.
void spreadSamples(const uint8_t* row, uint32_t bits, size_t first, size_t every, size_t count, uint8_t* to,
                   size_t step) {
  for (size_t i = 0, at = first; i < count; ++i, at += every, to += step) {
    switch (bits) {
      case 1:
        *to = row[at / 8] >> (7 - at % 8) & 1 ? 255 : 0;
        break;
      case 4:
        *to = static_cast<uint8_t>((row[at / 2] >> (at % 2 ? 0 : 4) & 15) * 17);
        break;
      case 8:
        *to = row[at];
        break;
      default: {
        uint16_t sample;
        std::memcpy(&sample, row + 2 * at, 2);
        *to = static_cast<uint8_t>(sample >> 8);
      }
    }
  }
}

// Multiplied by their alpha, colours lie on black.
void moveFromBlackToWhite(std::span<uint8_t> row, std::span<const uint8_t> alphas) {
  const size_t colors = row.size() / alphas.size();
  for (size_t i = 0; i < row.size(); ++i) {
    row[i] = static_cast<uint8_t>(std::min(row[i] + 255 - alphas[i / colors], 255));
  }
}

// Reads everything but YCbCr.
void readSamples(TIFF* file, const Directory& dir, TImageBuffer& image) {
  const uint32_t colors = dir.colors();
  if (colors != 1 && colors != 3 && colors != 4) fail(kColorDepthUnsupported);
  const bool isApart = dir.planar == PLANARCONFIG_SEPARATE && dir.samples > 1;
  const bool staysPacked = dir.samples == 1 && (dir.bits == 1 || dir.bits == 8 || dir.isPalette());
  const PlaneReader planes(file, dir, whiteByte(dir, image.palette));

  image.Allocate(dir.width, dir.height, static_cast<uint16_t>(staysPacked ? dir.bits : 8 * colors));
  if (staysPacked || (dir.bits == 8 && dir.extra == 0 && !isApart))
    return planes.read(0, image.writableData().data());

  Bytes plane(planes.size());
  std::vector<uint8_t> alphas(dir.width);
  for (uint16_t p = 0; p < (isApart ? colors + dir.hasAlpha() : 1); ++p) {
    planes.read(p, plane.data());
    for (uint32_t y = 0; y < dir.height; ++y) {
      const uint8_t* from = plane.data() + y * planes.stride();
      const auto to = image.writableRow(y);
      if (isApart && p < colors) {
        spreadSamples(from, dir.bits, 0, 1, dir.width, &to[p], colors);
        continue;
      }
      for (uint32_t c = 0; c < colors && !isApart; ++c)
        spreadSamples(from, dir.bits, c, dir.samples, dir.width, &to[c], colors);
      if (!dir.hasAlpha()) continue;
      spreadSamples(from, dir.bits, isApart ? 0 : colors, isApart ? 1 : dir.samples, dir.width, alphas.data(),
                    1);
      if (dir.cover == Directory::MultipliedAlpha) {
        moveFromBlackToWhite(to, alphas);
      } else {
        LayOnPaper(to, alphas, isInk(dir.photometric) ? 0 : 255);
      }
    }
  }
}

// The library converts colours with shared chroma samples; its rows begin at the bottom.
void readYCbCr(TIFF* file, const Directory& dir, TImageBuffer& image) {
  const size_t size = pixelBytes(dir.width, dir.height, 32);
  Bytes raster(size);
  std::memset(raster.data(), 0xFF, size);
  if (!TIFFReadRGBAImage(file, dir.width, dir.height, reinterpret_cast<uint32_t*>(raster.data()), 1))
    fail(kImageReadError);
  image.Allocate(dir.width, dir.height, 24);
  for (uint32_t y = 0; y < dir.height; ++y) {
    const uint8_t* from = raster.data() + size_t{dir.height - 1 - y} * dir.width * 4;
    uint8_t* to = image.writableRow(y).data();
    for (uint32_t x = 0; x < dir.width; ++x, from += 4, to += 3) std::memcpy(to, from, 3);
  }
}

LabRange rangeOf(const Directory& dir) {
  return dir.photometric == PHOTOMETRIC_ITULAB ? LabRange{-85, 85, -75, 124} : LabRange{};
}

}  // namespace

bool OpensAsTIFF(CStream& stream) {
  const int64_t start = stream.GetPos();
  const bool opens = openTIFF(stream, "r", mostMemoryFor(stream)) != nullptr;
  stream.SetPos(start);
  return opens;
}

int32_t CTIFDecoder::countPages(CStream& stream) {
  const TiffFile file = openPage(stream, 1, kImageReadError);
  return static_cast<int32_t>(TIFFNumberOfDirectories(file.get()));
}

void CTIFDecoder::readHeader(CStream& stream, int32_t page) {
  const TiffFile file = openPage(stream, page, kImageReadError);
  const Directory dir = readSize(file.get());
  const uint32_t bits = uint32_t{dir.bits} * dir.samples;
  uint64_t width = dir.width, height = dir.height;
  // Fax pages have fewer rows than columns to the inch.
  const Resolution resolution = resolutionOf(file.get());
  if (bits == 1 && resolution.x > 0 && resolution.y > 0) {
    const float ratio = std::max(resolution.x, resolution.y) / std::min(resolution.x, resolution.y);
    if (ratio < 1000) (resolution.x <= resolution.y ? width : height) *= static_cast<uint64_t>(ratio);
  }
  describe(width, height, std::min(bits, 0xFFFFu));
}

void CTIFDecoder::readResolution(CStream& stream, int32_t page, uint32_t& x, uint32_t& y) {
  const TiffFile file = openPage(stream, page, kImageReadError);
  const Resolution resolution = resolutionOf(file.get());
  x = wholeDots(resolution.x);
  y = wholeDots(resolution.y);
  if (resolution.isLone) return;
  if (x < 72) x = 0;
  if (y < 72) y = 0;
}

void CTIFDecoder::decode(CStream& stream, int32_t page) {
  const TiffFile file = openPage(stream, page, kCannotOpenFile);
  const Directory dir = readDirectory(file.get());
  const Resolution resolution = resolutionOf(file.get());
  resolutionX_ = resolution.x;
  resolutionY_ = resolution.y;
  const auto mostMemory = static_cast<uint64_t>(mostMemoryFor(dataBytes(file.get(), stream)));
  if (pixelBytes(dir.width, dir.height, uint32_t{dir.bits} * dir.samples) > mostMemory) fail(kImageReadError);
  checkTiles(file.get(), mostMemory);
  if (dir.isPalette()) image_.palette = readColorMap(file.get(), dir);

  if (dir.photometric == PHOTOMETRIC_YCBCR) {
    readYCbCr(file.get(), dir, image_);
  } else {
    readSamples(file.get(), dir, image_);
  }

  const auto pixels = image_.writableData();
  isLab_ = dir.isLab() && image_.bitsPerPixel == 24;
  labRange_ = rangeOf(dir);
  if (isLab_ && dir.photometric == PHOTOMETRIC_CIELAB) {
    // a and b are signed here; everywhere else 0 is the least value.
    for (size_t i = 0; i + 2 < pixels.size(); i += 3) {
      pixels[i + 1] ^= 0x80;
      pixels[i + 2] ^= 0x80;
    }
  }
  if (dir.photometric == PHOTOMETRIC_MINISWHITE) complement(pixels);
  image_.cmyk = image_.bitsPerPixel == 32;
  // Four samples that are no inks: RGB with alpha turns into inks with black for what is clear.
  if (image_.cmyk && dir.photometric != PHOTOMETRIC_SEPARATED) complement(pixels);

  uint32_t length = 0;
  void* profile = nullptr;
  if (TIFFGetField(file.get(), TIFFTAG_ICCPROFILE, &length, &profile) &&
      profile_.WriteMem(profile, length) < 0) {
    fail(kOutOfMemory);
  }
}

}  // namespace DEDIRO
