// What the formats leave to chance: odd files, damaged files, and files that promise more than they hold.
#include <gtest/gtest.h>
#include <malloc.h>

#include <algorithm>
#include <string_view>

#include "images/codec_support.h"
#include "images/decoder_filters.h"
#include "images/encoder.h"
#include "images/formats/bmp.h"
#include "images/formats/jpeg2000/jpeg2000_header.h"
#include "images/pixels/convert.h"
#include "images/pixels/lab.h"

namespace DEDIRO {
namespace {

using namespace std::string_literals;
using namespace std::string_view_literals;

// A view and not a copy: the text has to outlive every use of the span.
std::span<const uint8_t> bytesOf(std::string_view text) {
  return {reinterpret_cast<const uint8_t*>(text.data()), text.size()};
}

// Lowest byte first, and what doesn't fit is dropped: little(0x010203, 4) gives 03 02 01 00,
// little(0x12345, 2) gives 45 23.
std::string little(uint32_t value, int bytes) {
  std::string out;
  for (; bytes > 0; --bytes, value >>= 8) out += static_cast<char>(value);
  return out;
}
std::string big(uint32_t value, int bytes) {
  std::string out = little(value, bytes);
  std::reverse(out.begin(), out.end());
  return out;
}

// Joins the rows from the top down as they are stored, so packed pixels stay packed: a row of ten
// 1-bit pixels adds two bytes.
std::vector<uint8_t> pixels(const Decoded& decoded) {
  std::vector<uint8_t> all;
  for (uint32_t y = 0; y < decoded.image().height; ++y) {
    const auto row = decoded.image().row(y);
    all.insert(all.end(), row.begin(), row.end());
  }
  return all;
}
using Pixels = std::vector<uint8_t>;

// Also checks that detection puts the stream back to its start, where the chosen decoder has to
// begin.
ImageFormat detect(std::string_view head) {
  CStream stream(1);
  const auto bytes = bytesOf(head);
  stream.SetBuffer(bytes.data(), static_cast<int64_t>(bytes.size()));
  const ImageFormat format = DetectFormat(stream);
  EXPECT_EQ(stream.GetPos(), 0);
  return format;
}

// The suffix sv keeps the length of the literal; a plain C string would end at its first zero
// byte. The pairs that differ in one byte show how much of each signature counts. Eight bytes are
// needed even where the signature is shorter, as the last line shows with seven.
TEST(Detection, GoesByTheFirstBytes) {
  EXPECT_EQ(detect("\x89PNG\r\n\x1A\n"sv), ifPNG);
  EXPECT_EQ(detect("8BPS\0\1\0\0"sv), ifPSD);
  EXPECT_EQ(detect("gIf89a.."sv), ifGIF);
  EXPECT_EQ(detect("\xFF\xD8\xFF\xE0...."sv), ifJPEG);
  EXPECT_EQ(detect("\xFF\xD8\xFE\xE0...."sv), ifUnknown);
  EXPECT_EQ(detect("\xFF\x4F\xFF\x51...."sv), ifJPEG2000);
  EXPECT_EQ(detect("\xFF\x4F\xFF\x52...."sv), ifUnknown);
  EXPECT_EQ(detect("\0\0\0\x0CjP  "sv), ifJPEG2000);
  EXPECT_EQ(detect("PG LM  8"sv), ifPGX);
  EXPECT_EQ(detect("P6 1 1 1"sv), ifPNM);
  EXPECT_EQ(detect("P7 1 1 1"sv), ifUnknown);
  EXPECT_EQ(detect("BM......"sv), ifBMP);
  EXPECT_EQ(detect("\x28\0\0\0...."sv), ifDIB);
  EXPECT_EQ(detect("II*\0...."sv), ifUnknown) << "no readable TIFF";
  EXPECT_EQ(detect("BM....."sv), ifUnknown) << "too short";
}

// ---- bitmaps ---------------------------------------------------------------------------------------------

struct Bitmap {
  uint32_t width = 2, height = 1;
  int bits = 24;
  // The compression numbers of the BMP header: 0 is none, 1 and 2 are runs of 8 and 4 bits, 3
  // brings colour masks, 5 is an embedded PNG. A colors of 0 leaves the number of palette entries
  // to the depth.
  uint32_t compression = 0, colors = 0;
  // Written as they are between header and pixels, so palette also serves for masks or 16-bit
  // indexes. The caller has to pad the rows in data to four bytes and put the bottom row first.
  std::string palette = {}, data = {};

  // The 40-byte header, palette and pixels, without a file header. The image size is left 0, and
  // the resolutions are 2835 and 2000 dots per metre.
  std::string dib() const {
    return little(40, 4) + little(width, 4) + little(height, 4) + little(1, 2) +
           little(static_cast<uint32_t>(bits), 2) + little(compression, 4) + little(0, 4) + little(2835, 4) +
           little(2000, 4) + little(colors, 4) + little(0, 4) + palette + data;
  }
  // Puts the 14-byte file header in front. With 8 bytes of pixels and no palette the size is 14 +
  // 40 + 8 = 62, and the pixels start at 62 - 8 = 54.
  std::string file() const {
    const std::string rest = dib();
    const size_t size = 14 + rest.size();
    return "BM"s + little(static_cast<uint32_t>(size), 4) + little(0, 4) +
           little(static_cast<uint32_t>(size - data.size()), 4) + rest;
  }
};

Decoded decode(const std::string& file) { return decodeBytes(bytesOf(file)); }

TEST(Bmp, BlackAndWhitePalettesAreDropped) {
  // Palette entries are stored as blue, green, red and an unused byte, so little(0xFF0000, 4) is
  // 00 00 FF 00, which is red.
  const std::string black(4, '\0'), white = "\xFF\xFF\xFF"s + std::string(1, '\0'), red = little(0xFF0000, 4);
  Bitmap bitmap{.bits = 1, .palette = black + white, .data = "\x40"s + std::string(3, '\0')};
  const std::string blackFirst = bitmap.file();
  bitmap.palette = white + black;
  const std::string whiteFirst = bitmap.file();
  bitmap.palette = red + black;
  const std::string colored = bitmap.file();

  // A palette of just black and white carries nothing but its order, which moves into the inverted
  // flag. A palette with any other colour has to stay, stored as three bytes per entry with red
  // first.
  const Decoded plain = decode(blackFirst), inverted = decode(whiteFirst), red1 = decode(colored);
  EXPECT_EQ(plain.image().paletteCount(), 0u);
  EXPECT_FALSE(plain.image().inverted);
  EXPECT_EQ(inverted.image().paletteCount(), 0u);
  EXPECT_TRUE(inverted.image().inverted);
  EXPECT_EQ(red1.image().palette, (Pixels{255, 0, 0, 0, 0, 0}));
}

TEST(Bmp, FourColorsNeedNoCount) {
  const std::string palette = little(0x010203, 4) + little(0x040506, 4) + little(0x070809, 4) + little(0, 4);
  // The colour count is 0, so the depth decides: 2 bits make 4 entries. The byte 0x1B is 00 01 10
  // 11, one pixel of each colour, and the dots only pad the row.
  const Decoded decoded = decode(Bitmap{.width = 4, .bits = 2, .palette = palette, .data = "\x1B..."}.file());
  EXPECT_EQ(decoded.image().palette, (Pixels{1, 2, 3, 4, 5, 6, 7, 8, 9, 0, 0, 0}));
}

TEST(Bmp, RunsMoveRightAndDown) {
  // Two pixels of 1; one right and one row up; one pixel of 2; the rest is 0.
  const Bitmap runs{.width = 4,
                    .height = 3,
                    .bits = 8,
                    .compression = 1,
                    .colors = 3,
                    .palette = std::string(12, '\0'),
                    .data = std::string("\2\1\0\2\1\1\1\2\0\1", 10)};
  const std::string file = runs.file();
  const Decoded decoded = decode(file);
  ASSERT_EQ(decoded.code, 0);
  // Bitmaps start at the bottom. The two pixels fill x 0 and 1 of the lowest row and leave x at 2;
  // the move leads to x 3 in the middle row, where the 2 goes. The result lists the top row first.
  EXPECT_EQ(pixels(decoded), (Pixels{0, 0, 0, 0, 0, 0, 0, 2, 1, 1, 0, 0}));
}

TEST(Bmp, NibbleRunsStopAtTheBorder) {
  const Bitmap runs{.width = 3,
                    .height = 1,
                    .bits = 4,
                    .compression = 2,
                    .colors = 16,
                    .palette = std::string(64, '\0'),
                    .data = std::string("\1\x50\0\4\x12\x34\0\1", 8)};
  const std::string file = runs.file();
  // The run gives one pixel of 5; the literal part then brings 1, 2, 3 and 4. Only three pixels
  // fit into the row, so 3 and 4 are dropped and 5, 1, 2 are packed into 0x51 0x20, the last half
  // byte being padding.
  EXPECT_EQ(pixels(decode(file)), (Pixels{0x51, 0x20}));
}

// The palette holds 16-bit numbers instead of colours, here 2, 1 and 0. They select entries of
// four bytes from the logical palette, so its last colour comes first. A decoder made without such
// a palette has to fall back on built-in colours.
TEST(Bmp, IndexesIntoTheMetafilesPalette) {
  Bitmap dib{.width = 2,
             .bits = 8,
             .colors = 3,
             .palette = std::string("\2\0\1\0\0\0", 6),
             .data = std::string("\0\1\0\0", 4)};
  const std::string bytes = dib.dib();
  CStream stream(1);
  stream.SetBuffer(bytesOf(bytes).data(), static_cast<int64_t>(bytes.size()));
  const Pixels logical = {1, 2, 3, 0, 4, 5, 6, 0, 7, 8, 9, 0};
  CDIBDecoder decoder(logical);
  ASSERT_EQ(decoder.Decode(stream, 0), 0);
  EXPECT_EQ(decoder.Image().palette, (Pixels{7, 8, 9, 4, 5, 6, 1, 2, 3}));
  // The second decoder has to start at the header again.
  stream.SetPos(0);
  CDIBDecoder alone;
  ASSERT_EQ(alone.Decode(stream, 0), 0);
  EXPECT_EQ(alone.Image().palette, (Pixels{0, 128, 0, 128, 0, 0, 0, 0, 0}));
}

// Alpha-blend records bring colours multiplied by alpha; paper is white.
TEST(Bmp, AlphaBlendsOverWhite) {
  const std::string masks = little(0xFF0000, 4) + little(0xFF00, 4) + little(0xFF, 4);
  // Without compression the channels are at their usual places, and the masks for 3 name the same
  // places, so both have to give the same pixels.
  for (const uint32_t compression : {0, 3}) {
    const Bitmap dib{.width = 2,
                     .bits = 32,
                     .compression = compression,
                     .palette = compression == 3 ? masks : "",
                     .data = little(0x80402010, 4) + little(0x00000000, 4)};
    const std::string bytes = dib.dib();
    CStream stream(1);
    stream.SetBuffer(bytesOf(bytes).data(), static_cast<int64_t>(bytes.size()));
    CDIBDecoder decoder;
    ASSERT_EQ(decoder.Decode(stream, 0x01FF0000), 0);
    const auto row = decoder.Image().row(0);
    // In 0x80402010 alpha is 128 and the colours 0x40, 0x20 and 0x10 are already multiplied by it,
    // so only white's share is added: 255 - 128 = 127. The second pixel has alpha 0 and becomes
    // pure white.
    EXPECT_EQ(Pixels(row.begin(), row.end()), (Pixels{0x40 + 127, 0x20 + 127, 0x10 + 127, 255, 255, 255}));
  }
}

TEST(Bmp, OpensThePictureInside) {
  const Workshop shop;
  shop.run("pnmtopng src.ppm > x");
  const auto png = shop.read("x");
  // The header describes a picture of 2 by 1 pixels with 0 bits, and the data is a complete PNG
  // file.
  const Bitmap bitmap{.bits = 0, .compression = 5, .data = std::string(png.begin(), png.end())};
  for (const std::string& bytes : {bitmap.file(), bitmap.dib()}) {
    CStream stream(1);
    stream.SetBuffer(bytesOf(bytes).data(), static_cast<int64_t>(bytes.size()));
    std::unique_ptr<IDecoder> decoder;
    ASSERT_EQ(CreateDecoder(stream, decoder), 0);
    // A result of 1 says that a picture was found inside; the decoder is then one for that
    // picture. The width of 61 below is that of "src.ppm", not the 2 of the bitmap's header.
    ASSERT_EQ(OpenEmbeddedImage(stream, decoder), 1);
    ASSERT_EQ(decoder->Decode(stream, 1), 0);
    EXPECT_EQ(decoder->Image().width, 61u);
  }
}

TEST(Bmp, ResolutionBelow72IsNone) {
  const std::string file = Bitmap{.data = std::string(8, '\0')}.file();
  CStream stream(1);
  stream.SetBuffer(bytesOf(file).data(), static_cast<int64_t>(file.size()));
  uint32_t x = 0, y = 0;
  // 2835 dots per metre are 72.009 per inch and give 72. 2000 are 50.8, which is below the limit
  // and counts as not told.
  ASSERT_EQ(CBMPDecoder().ReadResolution(stream, 1, x, y), 0);
  EXPECT_EQ(x, 72u);
  EXPECT_EQ(y, 0u);
}

// ---- GIF -------------------------------------------------------------------------------------------------

// A 2 x 2 picture of a four-colour palette; `codes` are the compressed pixels.
std::string gif(std::string_view codes, uint32_t width = 2) {
  // In order: the screen of 2 x 2, a table of four colours, an extension that makes index 3
  // transparent, the image's position and size, the first code length, and one block of codes. The
  // block's length is a single byte, so codes may have up to 255 bytes.
  return "GIF89a"s + little(2, 2) + little(2, 2) + "\x81" + std::string(2, '\0') + std::string(12, '\7') +
         std::string("\x21\xF9\4\1\0\0\3\0", 8) + "," + little(0, 4) + little(width, 2) + little(2, 2) +
         std::string(1, '\0') + "\2" + static_cast<char>(codes.size()) + std::string(codes) +
         std::string(1, '\0') + ";";
}

TEST(Gif, TakesTheScreensSizeAndTheTransparentIndex) {
  // A width of 0 in the image makes the decoder take the screen's 2. Codes are read from the
  // lowest bit: 4, 0, 1 and 2 have three bits each. By then the strings 6 and 7 are known and the
  // table of eight is full, so 3 and the end code 5 have four bits.
  const std::string file = gif("\x44\x34\x05"sv, 0);  // clear, 0, 1, 2, (bits of) 3
  const Decoded decoded = decode(file);
  EXPECT_EQ(decoded.code, 0);
  EXPECT_EQ(decoded.image().width, 2u);
  EXPECT_EQ(decoded.decoder->TransparentIndex(), 3);
}

// The bytes 0x74 0x01 are read as the three-bit codes 4, 6 and 5. The second case, 0x44, holds the
// clear code and a single 0 before the data runs out.
TEST(Gif, ACodeWithoutMeaningIsNoPixel) {
  // Clear, then the next free code 6 before any string is known, then the end.
  EXPECT_EQ(decode(gif("\x74\x01"sv)).code, kDecompressFailed);
  EXPECT_EQ(decode(gif("\x44"sv)).code, kDecompressFailed) << "cut after some pixels";
}

// ---- PNG -------------------------------------------------------------------------------------------------

// Not whatever the memory held before.
TEST(Png, BitsBehindTheLastPixelAreZero) {
  const Workshop shop;
  // 33 pixels need five bytes per row, and only the highest bit of the fifth belongs to a pixel.
  // The other seven are what 0x7F checks below.
  shop.run("pbmmake -black 33 5 | pnmtopng > x");
  mallopt(M_PERTURB, 1);  // new memory is not 0
  const Decoded png = decodeFile(shop.path("x"));
  // Reset before the assertion, which leaves the test on failure; the setting holds for the whole
  // process and would reach the tests after this one.
  mallopt(M_PERTURB, 0);
  ASSERT_EQ(png.code, 0);
  for (uint32_t y = 0; y < 5; ++y) EXPECT_EQ(png.image().row(y)[4] & 0x7F, 0) << y;
}

// ---- PNM -------------------------------------------------------------------------------------------------

TEST(Pnm, ReadsWhatTheFormatAllows) {
  // Plain bitmaps need no spaces between the digits. Four pixels fill the byte from the top, 0101
  // 0000 = 0x50. In this format 1 is black, so the image is marked inverted, unlike the gray one
  // with a maximum of 1 further down.
  EXPECT_EQ(pixels(decode("P1 4 1\n0101")), (Pixels{0x50}));
  EXPECT_TRUE(decode("P1 4 1\n0101").image().inverted);
  // Levels are scaled to 255: of 1023, the value 1023 becomes 255, 4 becomes 1 and 8 becomes 2.
  // Comments may stand in the header and between the pixels.
  EXPECT_EQ(pixels(decode("P2 # a comment\n3 1 1023\n1023 4 # another\n 8")), (Pixels{255, 1, 2}));
  EXPECT_EQ(pixels(decode("P2 2 1 1 1 0")), (Pixels{255, 0}));
  EXPECT_FALSE(decode("P2 2 1 1 1 0").image().inverted);
  // A file that breaks off is still shown if enough of it is there: six of ten bytes pass and the
  // rest is 0, while four of ten are an error.
  EXPECT_EQ(pixels(decode("P5 10 1 255\nabcdef")), (Pixels{'a', 'b', 'c', 'd', 'e', 'f', 0, 0, 0, 0}));
  EXPECT_EQ(decode("P5 10 1 255\nabcd").code, kImageReadError);
  // The maxima accepted above, 1, 255 and 1023, are all one less than a power of two; 100 is not.
  EXPECT_EQ(decode("P2 2 1 100 1 0").code, kImageFormatUnsupported);
  EXPECT_EQ(decode("P3 1 1 1 1 0 1").code, kImageFormatUnsupported);
  EXPECT_EQ(decode("P2 2 1 255 x").code, kImageReadError);
  EXPECT_EQ(decode("P2 "s + std::string(5000, '1')).code, kImageReadError);
}

// ---- PSD -------------------------------------------------------------------------------------------------

std::string psd(uint32_t channels, uint32_t width, uint32_t depth, uint32_t mode, const std::string& data,
                const std::string& colors = "") {
  // Big-endian throughout, with a height fixed at 1. Two empty sections and compression 0 precede
  // the data, which holds one channel after the other and not pixel by pixel.
  return "8BPS"s + big(1, 2) + std::string(6, '\0') + big(channels, 2) + big(1, 4) + big(width, 4) +
         big(depth, 2) + big(mode, 2) + big(static_cast<uint32_t>(colors.size()), 4) + colors + big(0, 4) +
         big(0, 4) + big(0, 2) + data;
}

TEST(Psd, Modes) {
  const Decoded bitmap = decode(psd(1, 10, 1, 0, "\xAA\x40"));
  EXPECT_EQ(pixels(bitmap), (Pixels{0xAA, 0x40}));
  EXPECT_TRUE(bitmap.image().inverted);

  // Inks are stored as complements, so FF becomes 0 and FC becomes 3. The fifth channel is left
  // out of the pixels.
  const Decoded cmyk = decode(psd(5, 1, 8, 4, "\xFF\xFE\xFD\xFC\x77"));  // with alpha
  EXPECT_EQ(pixels(cmyk), (Pixels{0, 1, 2, 3}));
  EXPECT_TRUE(cmyk.image().cmyk);

  // Two lightness values, then two a and two b. An a and b of 0x80 mean no colour, so both pixels
  // come out gray.
  const Decoded lab = decode(psd(3, 2, 8, 9, std::string("\x7F\0\x80\x80\x80\x80", 6)));
  EXPECT_EQ(pixels(lab), (Pixels{108, 108, 108, 0, 0, 0}));

  std::string planes;
  for (int plane = 0; plane < 3; ++plane) {
    // The palette has 256 reds, then the greens, then the blues. Entry 7 is therefore red 7, green
    // 1, blue 2, and PaletteColor returns it with red in the lowest byte.
    for (int i = 0; i < 256; ++i) planes += static_cast<char>(plane == 0 ? i : plane);
  }
  const Decoded indexed = decode(psd(1, 3, 8, 2, "\1\2\3", planes));
  EXPECT_EQ(indexed.image().paletteCount(), 256u);
  EXPECT_EQ(indexed.image().PaletteColor(7), 7u | 1 << 8 | 2 << 16);

  EXPECT_EQ(decode(psd(1, 2, 8, 8, "ab", "ink names")).image().paletteCount(), 0u) << "duotone is gray";
  // Of 16-bit samples only the high byte is kept, so the dots vanish.
  EXPECT_EQ(pixels(decode(psd(1, 2, 16, 1, "a.b."))), (Pixels{'a', 'b'}));
  EXPECT_EQ(decode(psd(2, 2, 8, 1, "abcd")).code, kColorDepthUnsupported);
  EXPECT_EQ(decode(psd(1, 200, 8, 1, "abcd")).code, kImageReadError);
  EXPECT_EQ(decode(psd(1, 2, 8, 5, "abcd")).code, kImageSignatureInvalid);
  std::string zipped = psd(1, 2, 8, 1, "abcd");
  // Four bytes of pixels end the file, so the fifth from the end is the low byte of the
  // compression number.
  zipped[zipped.size() - 5] = 2;
  EXPECT_EQ(decode(zipped).code, kDecompressFailed) << "no noise from an unknown compression";
}

// ---- colours and resolutions through the libraries -------------------------------------------------------

TEST(Lab, RangeIsWhatTheBytesStandFor) {
  Pixels neutral = {127, 128, 128, 0, 128, 128, 255, 128, 128};
  ConvertLabToRGB(neutral, {});
  EXPECT_EQ(neutral, (Pixels{108, 108, 108, 0, 0, 0, 255, 255, 255}));
  // L is 137 * 100 / 255 = 53.7; a and b are 208 - 128 = 80 and 195 - 128 = 67. With a range of
  // -80 to 80, the byte 255 stands for 80 as well, so both triples mean the same colour.
  Pixels red = {137, 208, 195}, same = {137, 255, 255};  // L 54, a 80, b 67
  ConvertLabToRGB(red, {});
  ConvertLabToRGB(same, {.aMin = -80, .aMax = 80, .bMin = -67, .bMax = 67});
  EXPECT_EQ(red, same);
  EXPECT_GT(red[0], 230);
  EXPECT_LT(red[1], 10);
}

TEST(Jpeg, InksAreComplementsOnlyWithTheAdobeMarker) {
  const Workshop shop;
  TImageBuffer image = decodeFile(shop.path("src.ppm")).decoder->TakeImage();
  ConvertToCMYK(image);
  CStream stream(4096);
  ASSERT_EQ(CJPGEncoder(stream).Encode(image, 0, 1, 90), 0);
  std::vector<uint8_t> file(stream.Contents().begin(), stream.Contents().end());
  const Decoded marked = decodeBytes(file);
  EXPECT_TRUE(marked.decoder->StoresInvertedCMYK());

  const auto marker = std::search(file.begin(), file.end(), std::begin("Adobe"), std::end("Adobe") - 1);
  ASSERT_NE(marker, file.end());
  *marker = 'a';
  // The stored samples are unchanged; only the marker's name is spoilt. The decoder then has to
  // hand them out as stored, which makes each ink the complement of the one before.
  const Decoded plain = decodeBytes(file);
  EXPECT_FALSE(plain.decoder->StoresInvertedCMYK());
  Pixels complements = pixels(marked);
  for (uint8_t& ink : complements) ink = static_cast<uint8_t>(~ink);
  EXPECT_EQ(pixels(plain), complements);
}

TEST(Jpeg, ProfilePartsAreJoinedByTheirNumbers) {
  const Workshop shop;
  shop.run("cjpeg src.ppm > x");
  const auto jpeg = shop.read("x");
  const auto part = [](int number, int count, const std::string& text) {
    // The length counts itself, the 12 bytes of the name with its zero, and the two numbers: 2 +
    // 12 + 2 = 16 beside the text.
    return "\xFF\xE2"s + big(static_cast<uint32_t>(text.size() + 16), 2) + std::string("ICC_PROFILE\0", 12) +
           static_cast<char>(number) + static_cast<char>(count) + text;
  };
  const auto profileOf = [&](const std::string& parts) {
    auto file = jpeg;
    // Behind the two bytes that start every JPEG file, where segments may follow.
    file.insert(file.begin() + 2, parts.begin(), parts.end());
    const Decoded decoded = decodeBytes(file);
    EXPECT_EQ(decoded.code, 0);
    const auto profile = decoded.decoder->GetStream().Contents();
    return std::string(profile.begin(), profile.end());
  };
  // Order in the file doesn't matter, only the numbers. If one is missing or comes twice there is
  // no profile at all, yet the picture itself still has to decode, as the check of the code in
  // profileOf demands.
  EXPECT_EQ(profileOf(part(2, 3, "b") + part(3, 3, "c") + part(1, 3, "a")), "abc");
  EXPECT_EQ(profileOf(part(1, 3, "a") + part(3, 3, "c")), "");
  EXPECT_EQ(profileOf(part(1, 2, "a") + part(1, 2, "b")), "");
}

struct ResolutionCase {
  const char* make;
  uint32_t x, y;
};

TEST(Resolution, IsInDotsPerInch) {
  // Metric values are converted and rounded: 118 per centimetre is 299.7 per inch and gives 300,
  // and 5906 per metre gives 150. Files that tell nothing give 0.
  constexpr ResolutionCase kCases[] = {
      {"convert src.ppm -units PixelsPerInch -density 300 jpg:x", 300, 300},
      {"convert src.ppm -units PixelsPerCentimeter -density 118 jpg:x", 300, 300},
      {"cjpeg src.ppm > x", 0, 0},
      {"pnmtopng src.ppm > x", 0, 0},
      {"pnmtopng -size=\"11811 5906 1\" src.ppm > x", 300, 150},
      {"convert src.ppm -units PixelsPerCentimeter -density 300 tiff:x", 762, 762},
      {"pnmtotiff -xresolution 300 -resolutionunit cm src.ppm > x", 300, 300},
      {"cp src.ppm x", 0, 0},
  };
  for (const ResolutionCase& c : kCases) {
    const Workshop shop;
    shop.run(c.make);
    const auto bytes = shop.read("x");
    CStream stream(1);
    stream.SetBuffer(bytes.data(), static_cast<int64_t>(bytes.size()));
    std::unique_ptr<IDecoder> decoder;
    // Started at 1 so that a decoder which never sets them fails the cases that expect 0.
    uint32_t x = 1, y = 1;
    ASSERT_GE(CreateDecoder(stream, decoder), 0) << c.make;
    EXPECT_EQ(decoder->ReadResolution(stream, 1, x, y), 0);
    EXPECT_EQ(x, c.x) << c.make;
    EXPECT_EQ(y, c.y) << c.make;
  }
}

TEST(Tiff, FaxPagesAreTallerThanTheirRows) {
  const Workshop shop;
  shop.run("ppmtopgm src.ppm | pgmtopbm | pnmtotiff -g4 -xresolution 204 -yresolution 98 > x");
  const Decoded decoded = decodeFile(shop.path("x"));
  CStream stream;
  stream.Open(shop.path("x").c_str(), "rb");
  ASSERT_EQ(decoded.decoder->ReadHeader(stream, 1), 0);
  // Twice the 47 rows of "src.ppm": at 204 by 98 dpi each row stands for two. The header has to
  // tell the same height as the finished picture.
  EXPECT_EQ(decoded.image().height, 94u);
}

TEST(Tiff, FloatingPointSamplesAreNotTakenForLevels) {
  const Workshop shop;
  shop.run("convert src.ppm -depth 16 -define quantum:format=floating-point -compress Zip tiff:x");
  EXPECT_EQ(decodeFile(shop.path("x")).code, kColorDepthUnsupported);
}

TEST(Tiff, LabPixelsBecomeTheColorsTheyWere) {
  const Workshop shop;
  shop.run("convert src.ppm -colorspace Lab tiff:x");
  Decoded decoded = decodeFile(shop.path("x"));
  ASSERT_EQ(decoded.code, 0);
  // The decoder hands out Lab values unconverted and says so here. The caller has to convert them,
  // using the range that this decoder reports.
  ASSERT_TRUE(decoded.decoder->IsLab());
  TImageBuffer image = decoded.decoder->TakeImage();
  ConvertLabToRGB(image.writableData(), decoded.decoder->Range());
  // The conversion is a rough one: strong colours are off by up to a quarter.
  EXPECT_LE(toPicture(image).differenceTo(shop.pictureFrom("cat src.ppm")), 70);
}

TEST(Filters, DecodeTheDataOfPDFStreams) {
  const Workshop shop;
  shop.run("cjpeg -grayscale src.ppm > x; opj_compress -i src.ppm -o y.jp2 >&2");
  const auto jpeg = shop.read("x"), jp2 = shop.read("y.jp2");
  // The record's data is both input and output: the filter replaces it with the decoded pixels and
  // returns how many bytes it has read. It is set anew before the next filter.
  TDecodeData record;
  record.data = jpeg;
  EXPECT_EQ(DecodeDCTFilter(record), static_cast<int64_t>(jpeg.size()));
  EXPECT_EQ(record.data.size(), 61u * 47);
  record.data = jp2;
  EXPECT_EQ(DecodeJPXFilter(record), static_cast<int64_t>(jp2.size()));
  EXPECT_EQ(record.bitsPerPixel, 24);
  // On failure the result is negative and the record keeps its input, here the ten bytes.
  record.data = record.data.first(10);
  EXPECT_LT(DecodeJPXFilter(record), 0);
  EXPECT_EQ(record.data.size(), 10u);
}

TEST(Filters, DecodeTwoInksOfJPEG2000) {
  const Workshop shop;
  shop.run("printf abcdABCD > x.raw; opj_compress -i x.raw -F 2,2,2,8,u -n 1 -o x.j2k >&2");
  const auto inks = shop.read("x.j2k");
  EXPECT_EQ(decodeBytes(inks).code, kColorDepthUnsupported);
  TDecodeData record;
  record.data = inks;
  // Two components have no meaning as a plain picture, so the decoder above refuses them. Told
  // that they are inks, the filter accepts them and turns the planes abcd and ABCD into pairs.
  record.colorKind = esDeviceN;
  ASSERT_GT(DecodeJPXFilter(record), 0);
  EXPECT_EQ(std::string(record.data.begin(), record.data.end()), "aAbBcCdD");
}

// ---- files that promise more than they hold --------------------------------------------------------------

TEST(Promises, AreNotBelieved) {
  // At four bytes each, 0x40000000 colours take exactly 2^32 bytes, which becomes 0 in 32-bit
  // arithmetic. The pixel count of the next bitmap, 65536 * 65536, does the same.
  const std::string manyColors =
      Bitmap{.bits = 8, .colors = 0x40000000, .data = std::string(64, '\0')}.file();
  const std::string hugeBitmap =
      Bitmap{.width = 65536, .height = 65536, .bits = 32, .data = std::string(64, '\0')}.file();
  const std::string hugeRuns = Bitmap{.width = 60000,
                                      .height = 30000,
                                      .bits = 8,
                                      .compression = 1,
                                      .colors = 1,
                                      .palette = std::string(4, '\0'),
                                      .data = std::string(64, '\0')}
                                   .file();
  const std::string hugeGIF = "GIF89a"s + std::string(7, '\0') + "," + little(0, 4) + little(65535, 2) +
                              little(30000, 2) + std::string(1, '\0') + "\2\1\x44" + std::string(1, '\0');
  for (const std::string& file :
       {manyColors, hugeBitmap, hugeRuns, hugeGIF, std::string("P5 60000 30000 255\nabc"),
        std::string("P3 60000 10000 255\n1 2 3"), psd(3, 2000000000, 8, 3, "abcd")}) {
    // Any negative code will do, as the files fail at different points.
    EXPECT_LT(decode(file).code, 0) << file.substr(0, 8);
  }

  // The size in the header of real files, made larger.
  const Workshop shop;
  shop.run("cjpeg src.ppm > j; opj_compress -i src.ppm -o a.j2k >&2");
  auto jpeg = shop.read("j"), j2k = shop.read("a.j2k");
  const Pixels frame = {0xFF, 0xC0, 0, 17, 8};
  const auto size = std::search(jpeg.begin(), jpeg.end(), frame.begin(), frame.end());
  ASSERT_NE(size, jpeg.end());
  // Behind the marker, length and depth come height and width with two bytes each. Setting the
  // high bytes to 0x70 adds 28,672 to both, while the compressed data stays that of 61 by 47
  // pixels.
  size[5] = size[7] = 0x70;
  EXPECT_EQ(decodeBytes(jpeg).code, kImageReadError);
  // These bytes belong to the 32-bit width and height of the image and of its tile. Raising all
  // four together keeps it a single tile.
  j2k[9] = j2k[13] = j2k[25] = j2k[29] = 1;  // 65,597 by 65,583, in one tile
  EXPECT_LT(decodeBytes(j2k).code, 0);

  // Comments, and what stands behind the picture, do not make it plausible.
  const auto withComment = [](Pixels file, size_t at, Pixels comment) {
    // 2 bytes of marker and the longest length a segment can have. Four copies add 262,148 bytes,
    // which a check that only weighs the file's size against its pixels would count as picture
    // data.
    comment.resize(2 + 0xFFFF, 'x');
    for (int i = 0; i < 4; ++i)
      file.insert(file.begin() + static_cast<int64_t>(at), comment.begin(), comment.end());
    return file;
  };
  EXPECT_EQ(decodeBytes(withComment(jpeg, 2, {0xFF, 0xFE, 0xFF, 0xFF})).code, kImageReadError);
  EXPECT_EQ(decodeBytes(withComment(jpeg, jpeg.size(), {})).code, kImageReadError);
  j2k[9] = j2k[13] = j2k[25] = j2k[29] = 0;
  j2k[10] = j2k[14] = j2k[26] = j2k[30] = 0x2C;  // some 11,300 each
  // The size segment starts behind the two-byte start marker and its own marker, and its length
  // counts the length field, so the next segment begins at 4 plus that length.
  const size_t behindSize = 4 + (size_t{j2k[4]} << 8 | j2k[5]);
  EXPECT_EQ(decodeBytes(withComment(j2k, behindSize, {0xFF, 0x64, 0xFF, 0xFF, 0, 0})).code, kImageReadError);
  EXPECT_EQ(decodeBytes(withComment(j2k, j2k.size(), {})).code, kImageReadError);
}

// What the library keeps beside the pixels has its place under the same limit.
TEST(Promises, OfCoefficientsHaveALimit) {
  const Workshop shop;
  shop.run("cjpeg -progressive -sample 1x1 src.ppm > p");
  Pixels jpeg = shop.read("p");
  const Pixels frame = {0xFF, 0xC2, 0, 17, 8}, scan = {0xFF, 0xDA};
  const auto size = std::search(jpeg.begin(), jpeg.end(), frame.begin(), frame.end());
  ASSERT_NE(size, jpeg.end());
  // libjpeg has to keep all coefficients of a progressive file, at two bytes each: 16,384 * 16,384
  // * 3 * 2 is about 1.6 GB. Sampling of 1x1 keeps the colour planes at full size.
  size[5] = size[7] = 0x40;  // 16,384 and more each
  const auto firstScan = std::search(jpeg.begin(), jpeg.end(), scan.begin(), scan.end());
  // The scan header of three components is 14 bytes long, so the zeros land in the compressed
  // data. The file is then big enough not to be rejected as implausible, and the limit itself is
  // reached.
  jpeg.insert(firstScan + 14, 100000, 0);  // some of them could be described by so much
  EXPECT_EQ(decodeBytes(jpeg).code, kImageTooLarge);
}

// Small pictures in more pieces than their files can describe.
TEST(Promises, OfPiecesAreNotBelieved) {
  const Workshop shop;
  const std::string size =
      "ff4fff5100290000000007d0000007d00000000000000000000007d0000007d000000000000000000001070101";
  const std::string usual = "ff52000c00000001000004040001", tinyPrecincts = "ff52000d0100000100000000000100";
  const std::string quantization = "ff5c00044040";
  const auto decodeHex = [](const std::string& digits) {
    std::vector<uint8_t> bytes;
    for (size_t i = 0; i < digits.size(); i += 2)
      bytes.push_back(static_cast<uint8_t>(std::stoi(digits.substr(i, 2), nullptr, 16)));
    return decodeBytes(bytes).code;
  };
  const std::string tile = "ff90000a0000000000000001", data = "ff9380ffd9";
  EXPECT_EQ(decodeHex(size + usual + quantization + tile + data), 0);
  const std::string tileWithLength = "ff90000a00000000000f0001";
  // The same bytes that are refused in a header must do no harm behind the end of the data.
  EXPECT_EQ(decodeHex(size + usual + quantization + tileWithLength + data + tinyPrecincts), 0)
      << "what stands behind the end is no header";
  // The precincts are refused wherever they take effect: in the main header, in a tile's header,
  // and in the segment for a single component.
  EXPECT_EQ(decodeHex(size + tinyPrecincts + quantization + tile + data), kImageReadError);
  EXPECT_EQ(decodeHex(size + usual + quantization + tile + tinyPrecincts + data), kImageReadError);
  EXPECT_EQ(decodeHex(size + usual + "ff53000a0001000000000100" + quantization + tile + data),
            kImageReadError);

  // Tag 322 is the tile width. One tile then has 4,194,304 by 2,048 pixels, which is 1 GB even at
  // one bit each, for a picture of 16 by 16.
  shop.run("pbmmake -white 16 16 | pnmtotiff -g4 > a; tiffcp -t -w 16 -l 2048 a t; tiffset -s 322 4194304 t");
  EXPECT_EQ(decodeFile(shop.path("t")).code, kImageReadError);
}

// The counterpart to the refusals above: an even sheet really does compress to very little, so 48
// million pixels in a small file have to pass. Whoever tightens the limits has to keep this
// working.
TEST(Promises, OfBlankSheetsAreKept) {
  const Workshop shop;
  shop.run(
      "pgmmake 1 8000 6000 | cjpeg -arithmetic > j; pgmmake 1 5100 8400 > a.pgm; opj_compress -i a.pgm -o "
      "a.jp2 >&2");
  EXPECT_EQ(decodeFile(shop.path("j")).code, 0);
  CStream sheet;
  ASSERT_TRUE(sheet.Open(shop.path("a.jp2").c_str(), "rb"));
  EXPECT_NO_THROW(checkJPEG2000Cost(sheet));
}

TEST(Jpeg, TheHeaderAloneTellsTheSize) {
  const Workshop shop;
  // Only the first 4096 bytes are kept, so the header has to be enough without the rest of the
  // picture.
  shop.run("pgmmake 1 6000 4000 | cjpeg > a; head -c 4096 a > j");
  CStream file;
  ASSERT_TRUE(file.Open(shop.path("j").c_str(), "rb"));
  std::unique_ptr<IDecoder> decoder;
  ASSERT_GE(CreateDecoder(file, decoder), 0);
  EXPECT_EQ(decoder->ReadHeader(file, 1), 0);
  EXPECT_EQ(decoder->Image().width, 6000u);
}

// The library reports success for them and leaves the buffer as it was.
TEST(Tiff, RowsThatTheDataLackAreWhite) {
  const Workshop shop;
  for (const std::string make :
       {"pbmmake -white 800 16 | pnmtotiff -g4 -rowsperstrip 1000 > x; tiffset -s 278 400 x",
        "pbmmake -white 800 16 | pnmtotiff -g4 > a; tiffcp -t -w 800 -l 16 a x; tiffset -s 323 400 x",
        "pgmmake 1 800 16 | pnmtotiff > a; tiffcp -r 1008 -c jpeg a x; tiffset -s 278 400 x"}) {
    // Tag 257 is the height. The picture now claims 400 rows where the data has 16, once in
    // strips, once in tiles and once in JPEG strips. The 384 rows without data have to come out
    // white, like the rest.
    shop.run(make + "; tiffset -s 257 400 x");
    const Decoded decoded = decodeFile(shop.path("x"));
    ASSERT_EQ(decoded.code, 0) << make;
    EXPECT_EQ(toPicture(decoded.image()).differenceTo(shop.pictureFrom("ppmmake white 800 400")), 0) << make;
  }
}

}  // namespace
}  // namespace DEDIRO
