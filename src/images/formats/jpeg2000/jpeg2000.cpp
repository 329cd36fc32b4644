/*
 * Decodes JPEG 2000 through the library and PGX by hand, and gives both as components of 8 bits.
 * The first two bytes of the stream choose the way, for the header as for the pixels. A JPEG 2000
 * picture is checked for its cost, decoded whole into planes of integers and sorted by its
 * colours; then a Component for each plane writes its samples between those of the others, row by
 * row, and YCC rows become RGB in place. Each step reads from the stream's position, so what looks
 * ahead has to put it back.
 */
#include "images/formats/jpeg2000/jpeg2000.h"

#include <algorithm>
#include <array>
#include <string>
#include <vector>

#include "foundation/bytes.h"
#include "images/decoder_input.h"
#include "images/formats/jpeg2000/jpeg2000_header.h"
#include "images/formats/jpeg2000/jpeg2000_library.h"

namespace DEDIRO {
namespace {

[[noreturn]] void fail(int32_t code) { throw CDrvException(code); }

OpjImage decodeImage(CStream& stream) {
  std::array<uint8_t, 4> first{};
  readExactly(stream, first.data(), 4, kImageReadError);
  // OpjStream takes the position at its making as its zero, so the four bytes are given back
  // first.
  stream.SetPos(stream.GetPos() - 4);
  const bool hasBoxes = ByteReader(first, kImageReadError).u32(0) == kJP2SignatureBox;

  const OpjStream source(stream, true);
  const OpjCodec codec(opj_create_decompress(hasBoxes ? OPJ_CODEC_JP2 : OPJ_CODEC_J2K));
  if (!codec) fail(kOutOfMemory);
  opj_dparameters_t parameters;
  opj_set_default_decoder_parameters(&parameters);
  opj_image_t* raw = nullptr;
  const bool hasHeader =
      opj_setup_decoder(codec.get(), &parameters) && opj_read_header(source.get(), codec.get(), &raw);
  // Owns the image before the results are looked at, so that a failure in a later step frees it
  // too.
  OpjImage image(raw);
  if (!hasHeader || !opj_decode(codec.get(), source.get(), raw) ||
      !opj_end_decompress(codec.get(), source.get())) {
    fail(kImageReadError);
  }
  return image;
}

enum class Colors { Gray, RGB, YCC, Two, Four };

Colors colorsOf(const opj_image_t& image) {
  const uint32_t count = image.numcomps, precision = count ? image.comps[0].prec : 0;
  // A second component with a step other than 1 beside a first one of equal steps counts as YCC
  // whatever colour space is named: steps of 1, 2, 2 are the usual halved chroma.
  const bool isSubsampled = count == 3 && image.comps[0].dx == image.comps[0].dy && image.comps[1].dx != 1;
  if (count == 1 && image.color_space != OPJ_CLRSPC_SYCC) return Colors::Gray;
  if (count == 3 && precision == 8 && (image.color_space == OPJ_CLRSPC_SYCC || isSubsampled))
    return Colors::YCC;
  const bool isOther = image.color_space == OPJ_CLRSPC_GRAY || image.color_space == OPJ_CLRSPC_SYCC ||
                       image.color_space == OPJ_CLRSPC_EYCC;
  if (count == 3 && precision > 7 && !isOther) return Colors::RGB;
  const bool areInks = precision == 8 && !isOther && image.color_space != OPJ_CLRSPC_SRGB;
  if (count == 2 && areInks) return Colors::Two;
  if (count == 4 && areInks) return Colors::Four;
  fail(kColorDepthUnsupported);
}

// Rows of one component as bytes of the image's size. Components may have fewer samples than the image has
// pixels: they are repeated.
class Component {
 public:
  Component(const opj_image_t& image, const opj_image_comp_t& component, uint32_t width)
      : in_(component), top_(image.y0) {
    // colorsOf looked at the precision of the first component alone, so one that differs is
    // refused here.
    if (!in_.data || in_.w == 0 || in_.h == 0 || in_.dx == 0 || in_.dy == 0 ||
        in_.prec != image.comps[0].prec) {
      fail(kImageReadError);
    }
    columns_.resize(width);
    for (uint32_t x = 0; x < width; ++x) columns_[x] = place(image.x0 + x, in_.dx, in_.x0, in_.w);
    most_ = (int64_t{1} << in_.prec) - 1;
    offset_ = in_.sgnd ? int64_t{1} << (in_.prec - 1) : 0;
  }

  void read(uint32_t y, uint8_t* to, size_t step) const {
    const OPJ_INT32* row = in_.data + size_t{place(top_ + y, in_.dy, in_.y0, in_.h)} * in_.w;
    for (const uint32_t column : columns_) {
      *to = toByte(row[column]);
      to += step;
    }
  }

 private:
  // `at` counts in the image's grid, `first` in that of the component. With a step of 2 and
  // `first` 0, pixels 0 to 3 take the samples 0, 0, 1, 1; what lies past either edge takes the
  // outermost sample.
  static uint32_t place(uint64_t at, uint32_t step, uint32_t first, uint32_t count) {
    const uint64_t index = at / step;
    return index <= first ? 0 : static_cast<uint32_t>(std::min<uint64_t>(index - first, count - 1));
  }
  uint8_t toByte(int64_t value) const {
    // Clamping catches values that lossy coding drove out of range. 12 bits lose their lowest
    // four, 4 bits are stretched with rounding: 7 becomes (7 * 255 + 7) / 15 = 119.
    value = std::clamp<int64_t>(value + offset_, 0, most_);
    return static_cast<uint8_t>(in_.prec >= 8 ? value >> (in_.prec - 8) : (value * 255 + most_ / 2) / most_);
  }

  const opj_image_comp_t& in_;
  const uint32_t top_;
  std::vector<uint32_t> columns_;
  int64_t most_, offset_;
};

void convertYCC(std::span<uint8_t> row) {
  const auto clamped = [](int v) { return static_cast<uint8_t>(std::clamp(v, 0, 255)); };
  for (size_t i = 0; i + 2 < row.size(); i += 3) {
    // All three are taken before the first is overwritten. Y 100, Cb 128, Cr 228 give 240, 29,
    // 100.
    const int y = row[i], cb = row[i + 1] - 128, cr = row[i + 2] - 128;
    row[i] = clamped(y + static_cast<int>(1.402 * cr));
    row[i + 1] = clamped(y - static_cast<int>(0.344 * cb + 0.714 * cr));
    row[i + 2] = clamped(y + static_cast<int>(1.772 * cb));
  }
}

struct PGXHeader {
  bool isBigEndian = true, isSigned = false;
  uint32_t precision = 0, width = 0, height = 0;
  uint32_t sampleBytes() const { return precision <= 8 ? 1 : precision <= 16 ? 2 : 4; }
};

// "PG ML + 8 640 480" and a line end; the samples begin behind it.
PGXHeader readPGXHeader(CStream& stream) {
  std::string line;
  // Byte by byte, so that the stream stops right behind the line end.
  for (char c = 0; line.size() < 128 && stream.Read(&c, 1) == 1 && c != '\n';) line += c;
  PGXHeader header;
  if (line.size() < 6) fail(kImageReadError);
  header.isBigEndian = line[3] == 'M';
  header.isSigned = line.find('-') != std::string::npos;
  std::array<uint32_t*, 3> numbers = {&header.precision, &header.width, &header.height};
  size_t at = 5;
  for (uint32_t* number : numbers) {
    // Without a further digit `at` is npos, and this number and those after it stay 0.
    at = line.find_first_of("0123456789", at);
    int digits = 0;
    for (; at < line.size() && line[at] >= '0' && line[at] <= '9'; ++at) {
      if (++digits > 9) fail(kImageReadError);
      *number = *number * 10 + static_cast<uint32_t>(line[at] - '0');
    }
  }
  return header;
}

bool isPGX(CStream& stream) {
  char head[2] = {};
  const int64_t start = stream.GetPos();
  stream.Read(head, 2);
  stream.SetPos(start);
  return head[0] == 'P' && head[1] == 'G';
}

}  // namespace

void CJP2Decoder::readHeader(CStream& stream, int32_t) {
  if (isPGX(stream)) {
    const PGXHeader header = readPGXHeader(stream);
    return describe(header.width, header.height, header.precision);
  }
  const JPEG2000Size size = readJPEG2000Size(stream);
  describe(size.width, size.height, std::min(size.precision * size.components, 0xFFFFu));
}

void CJP2Decoder::decode(CStream& stream, int32_t page) {
  if (isPGX(stream)) return decodePGX(stream);
  checkJPEG2000Cost(stream);
  const OpjImage image = decodeImage(stream);
  const Colors colors = colorsOf(*image);
  if (colors == Colors::Two && page != kAsInks) fail(kColorDepthUnsupported);
  image_.Allocate(image->x1 - image->x0, image->y1 - image->y0, static_cast<uint16_t>(8 * image->numcomps));
  image_.cmyk = colors == Colors::Four;
  std::vector<Component> components;
  for (uint32_t c = 0; c < image->numcomps; ++c)
    components.emplace_back(*image, image->comps[c], image_.width);
  for (uint32_t y = 0; y < image_.height; ++y) {
    const auto row = image_.writableRow(y);
    for (size_t c = 0; c < components.size(); ++c) components[c].read(y, row.data() + c, components.size());
    if (colors == Colors::YCC) convertYCC(row);
  }
}

void CJP2Decoder::decodePGX(CStream& stream) {
  const PGXHeader header = readPGXHeader(stream);
  // A precision of 0 would make `most` 0 and divide by it; more than 32 bits do not fit the four
  // bytes of a sample.
  if (header.precision == 0 || header.precision > 32) fail(kColorDepthUnsupported);
  const int64_t size =
      static_cast<int64_t>(pixelBytes(header.width, header.height, 8 * header.sampleBytes()));
  // The loop below reads without looking at the end, so all samples must be there.
  if (bytesLeft(stream) < size) fail(kImageReadError);
  const RestOfStream rest(stream);
  const uint8_t* from = rest.bytes().data();

  image_.Allocate(header.width, header.height, 8);
  const uint32_t count = header.sampleBytes();
  const uint64_t most = (uint64_t{1} << header.precision) - 1, offset = header.isSigned ? most / 2 + 1 : 0;
  for (uint8_t& to : image_.writableData()) {
    uint64_t value = 0;
    for (uint32_t i = 0; i < count; ++i) value = value << 8 | from[header.isBigEndian ? i : count - 1 - i];
    from += count;
    // The mask also drops the copies of the sign: -2048 in 12 bits, stored as F800, becomes F800 +
    // 800 = 10000 and so 0.
    value = (value + offset) & most;  // signed samples are moved up by half their range
    to = static_cast<uint8_t>(header.precision >= 8 ? value >> (header.precision - 8)
                                                    : (value * 255 + most / 2) / most);
  }
}

}  // namespace DEDIRO
