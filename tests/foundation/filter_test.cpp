/*
 * Checks the stream decoders one by one and then the chain that runs them. Expected results are
 * worked out by hand, made with zlib or encoded by Ghostscript. Damaged or shortened input mostly
 * has to give whatever could be read before the damage. The chain tests also cover where decoding
 * stops for images and how much inline data was used, which tells a caller where the content
 * continues.
 */
#include <gtest/gtest.h>
#include <zlib.h>

#include <filesystem>
#include <fstream>
#include <iterator>
#include <string>

#include "foundation/filters/filters.h"
#include "foundation/math/color.h"
#include "support/pdf_check.h"

using namespace DEDIRO;
using namespace std::literals;

namespace {

std::span<const uint8_t> bytesOf(std::string_view text) {
  return {reinterpret_cast<const uint8_t*>(text.data()), text.size()};
}
std::string textOf(std::span<const uint8_t> bytes) { return {bytes.begin(), bytes.end()}; }

using Decoder = int64_t (*)(std::span<const uint8_t>, Bytes&, size_t*);

// The return value must be the number of bytes decoded. The bytes consumed exclude the end marker:
// "414>x" uses 3.
void expectDecoded(Decoder decode, std::string_view input, std::string_view expected, size_t consumed) {
  Bytes output;
  size_t used = 0;
  EXPECT_EQ(decode(bytesOf(input), output, &used), std::ssize(expected)) << input;
  EXPECT_EQ(textOf(output), expected) << input;
  EXPECT_EQ(used, consumed) << input;
}

// compressBound gives enough room for the worst case; compress then stores the real length, and
// the rest is cut off.
std::string deflated(std::string_view text) {
  std::string result(compressBound(text.size()), '\0');
  uLongf length = result.size();
  compress(reinterpret_cast<Bytef*>(result.data()), &length, bytesOf(text).data(), text.size());
  result.resize(length);
  return result;
}

// Words in no order: enough of them to fill an LZW table several times.
std::string sampleText(size_t size) {
  std::string text;
  // The fixed start value gives the same text on every run, with the arithmetic wrapping at 32
  // bits. The top ten bits supply a number from 0 to 1023, and the highest bit selects what
  // follows it.
  for (uint32_t state = 1; text.size() < size; state = state * 1664525 + 1013904223) {
    text += std::to_string(state >> 22) + (state >> 31 ? " 0 R\n" : "aaaaaaaaaaaa");
  }
  text.resize(size);
  return text;
}

}  // namespace

TEST(Filters, ASCIIHex) {
  expectDecoded(ASCIIHexDecode, "414>x", "A@", 3);
  // A missing last digit counts as 0, so the single 4 becomes 40, the character @.
  expectDecoded(ASCIIHexDecode, "414", "A@", 3);
  expectDecoded(ASCIIHexDecode, "41 42>", "AB", 5);
  Bytes output;
  EXPECT_EQ(ASCIIHexDecode(bytesOf(">"), output), kDecompressFailed);
  EXPECT_EQ(ASCIIHexDecode({}, output), 0);
}

TEST(Filters, ASCII85) {
  // Fourteen digits are two full groups of five and one of four, which give 4 + 4 + 3 = 11 bytes.
  expectDecoded(ASCII85Decode, "87cURD]j7BEbo7~>", "Hello world", 14);
  expectDecoded(ASCII85Decode, "87cUR\nD]j7BEbo7", "Hello world", 15);
  expectDecoded(ASCII85Decode, "z~>", "\0\0\0\0"sv, 1);
  expectDecoded(ASCII85Decode, "~>", "", 0);
}

TEST(Filters, RunLength) {
  const Decoder runLength = [](std::span<const uint8_t> data, Bytes& output, size_t* used) {
    return RunLengthDecode(data, output, used);
  };
  // 02 copies the next three bytes, FE repeats its byte 257 - 254 = 3 times, and 80 ends the data.
  expectDecoded(runLength, "\x02\x41\x42\x43\xFE\x44\x80 EI"sv, "ABCDDD", 6);
  expectDecoded(runLength, "\x05\x41\x42", "AB", 3);
  expectDecoded(runLength, "\xFE", "", 1);
}

TEST(Filters, LZWEndsAtDamage) {
  const auto decode = [](std::string_view input) {
    Bytes output;
    EXPECT_GE(LZWDecode(bytesOf(input), 1, output), 0);
    return textOf(output);
  };
  EXPECT_EQ(decode("\x80\x0B\x60\x50\x22\x0C\x0C\x85\x01"), "-----A---B");  // the example of the PDF standard
  EXPECT_EQ(decode("\x80\x0B\x60"), "-");
  // Read in groups of 9 bits, this is the clear code 256 followed by 259, which the freshly
  // cleared table doesn't contain yet.
  EXPECT_EQ(decode("\x80\x40\xC0"), "");  // an entry of the table right behind the clear code
}

TEST(Filters, FlateGivesWhatCanBeRead) {
  const std::string text = sampleText(100'000);
  const std::string data = deflated(text);
  Bytes output;
  size_t used = 0;
  // The expected size is only a hint: whether absent, far too small, exact or absurdly large, it
  // must not change the result.
  for (uint64_t expected : {0ull, 1ull, 100'000ull, ~0ull}) {
    EXPECT_EQ(FlateDecode(bytesOf(data + "trailing"), output, &used, expected), 100'000);
    EXPECT_EQ(textOf(output), text);
    EXPECT_EQ(used, data.size());
  }
  const int64_t half = FlateDecode(bytesOf(data).first(data.size() / 2), output, &used);
  EXPECT_GT(half, 30'000);
  EXPECT_EQ(textOf(output), text.substr(0, static_cast<size_t>(half)));
  EXPECT_EQ(FlateDecode(bytesOf("no zlib data"), output), 0);
}

TEST(Filters, Predictors) {
  // Decodes a copy in place and returns either the decoded bytes or the error code as text, so one
  // comparison covers both outcomes.
  const auto undo = [](std::string data, uint32_t predictor, uint32_t bits, uint32_t colors,
                       uint32_t columns) {
    const int64_t length = UndoPredictor({reinterpret_cast<uint8_t*>(data.data()), data.size()}, predictor,
                                         bits, colors, columns);
    return length < 0 ? std::to_string(length) : data.substr(0, static_cast<size_t>(length));
  };
  EXPECT_EQ(undo("\x02\x01\x02\x03\x02\x01\x01\x01", 12, 8, 1, 3), "\x01\x02\x03\x02\x03\x04");
  // The rows use the PNG filters Sub, Average and Paeth. In the second, 4 + (0 + 1) / 2 = 4, then
  // 1 + (4 + 3) / 2 = 4 and 1 + (4 + 6) / 2 = 6, rounding down.
  EXPECT_EQ(undo("\x01\x01\x02\x03\x03\x04\x01\x01\x04\x01\x01\x01", 15, 8, 1, 3),
            "\x01\x03\x06\x04\x04\x06\x05\x06\x07");
  EXPECT_EQ(undo("\x02\x01\x02\x03\x02\x01", 12, 8, 1, 3), "\x01\x02\x03\x02");  // cut short
  EXPECT_EQ(undo("\x01\x02\x01\x01\x01\x01", 2, 8, 1, 3), "\x01\x03\x04\x01\x02\x03");
  // With one bit per pixel, each pixel adds its left neighbour modulo 2, so a single leading 1
  // fills the row. The next row starts afresh.
  EXPECT_EQ(undo("\x80\x80", 2, 1, 1, 8), "\xFF\xFF");
  EXPECT_EQ(undo("ab", 1, 8, 1, 1), "ab");
  EXPECT_EQ(undo("\x05\x01", 10, 8, 1, 1), std::to_string(kInvalidStreamValues));
  // The row size of 32 * 65536 * 65536 bits exceeds 32-bit arithmetic and must be rejected.
  EXPECT_EQ(undo("ab", 12, 32, 0x10000, 0x10000), std::to_string(kInvalidStreamValues));
  EXPECT_EQ(undo("ab", 2, 16, 1, 1), std::to_string(kDecompressFailed));
  EXPECT_EQ(undo("ab", 3, 8, 1, 1), std::to_string(kDecompressFailed));
}

TEST(Filters, DecodesWhatGhostscriptEncodes) {
  const std::string folder = TestFile("files");
  std::filesystem::create_directory(folder);
  const std::string text = sampleText(60'000);
  std::ofstream(folder + "/in", std::ios::binary) << text;
  // Each output file is named after its filter number, which the loop below uses to open it. The
  // script closes the filter before the file, so that the encoder writes out its remaining data.
  std::ofstream(folder + "/encode.ps") << R"(
    /data (in) (r) file 65000 string readstring pop def
    /save { dup data writestring closefile closefile } def
    (8) (w) file dup /LZWEncode filter save
    (9) (w) file dup 0 /RunLengthEncode filter save
    (1) (w) file dup /ASCII85Encode filter save
    (2) (w) file dup /ASCIIHexEncode filter save
    (5) (w) file dup <</Predictor 15/Columns 101/Colors 3/BitsPerComponent 8>> /FlateEncode filter save)";
  ASSERT_EQ(OutputOf("cd '" + folder + "' && gs -q -dNOSAFER -dNODISPLAY -dBATCH encode.ps"), "");
  for (uint32_t filter : {1, 2, 5, 8, 9}) {
    std::ifstream file(folder + "/" + std::to_string(filter), std::ios::binary);
    const std::string data{std::istreambuf_iterator<char>(file), {}};
    TFilterList filters{{filter, {}}};
    if (filter == dfFlateDecode)
      filters[0].parms = TDecodeParms{.predictor = 15, .colors = 3, .columns = 101};
    TDecodeData record;
    record.data = bytesOf(data);
    EXPECT_GT(DecodeFilters(record, 0, filters, false, {}), 0) << filter;
    EXPECT_TRUE(textOf(record.data) == text) << filter;
  }
  std::filesystem::remove_all(folder);
}

TEST(FilterChain, RunsTheFiltersInOrderAndMarksThem) {
  const std::string data = "789C4B4C4A0600024D0127>  EI";  // "abc"
  TFilterList filters{{dfASCIIHexDecode, {}}, {dfCrypt, {}}, {dfFlateDecode, {}}, {dfJBIG2Decode, {}}};
  const std::string globals = "globals";
  filters[3].parms = TDecodeParms{.jbig2Globals = bytesOf(globals)};
  TDecodeData record;
  record.data = bytesOf(data);
  // The result counts the input used by the first filter: 22 hex digits, without the end marker.
  // Finished filters are set to dfNone, while JBIG2 stays in the list for the caller.
  EXPECT_EQ(DecodeFilters(record, 0, filters, true, {}), 22);
  EXPECT_EQ(textOf(record.data), "abc");
  EXPECT_EQ(record.stopFilter, dfJBIG2Decode);
  EXPECT_EQ(textOf(record.jbig2Globals), globals);
  EXPECT_EQ(filters[0].filter, dfNone);
  EXPECT_EQ(filters[2].filter, dfNone);
  EXPECT_EQ(filters[3].filter, dfJBIG2Decode);
}

TEST(FilterChain, StopsInFrontOfImagesUnlessAskedToDecodeThem) {
  static constexpr auto kPixels = [](TDecodeData& record) -> int64_t {
    record.TakeData(Bytes(bytesOf("pixels")));
    return 5;
  };
  static constexpr auto kBroken = [](TDecodeData&) -> int64_t { return kReadFailed; };
  const TImageDecoders decoders{.dct = kPixels, .jpx = kBroken};
  // Packs result, data and stop filter into one string. The 5 is what the decoder returned, not
  // the size of its data. DCT images in CMYK are decoded even without the flag, and a failing
  // decoder leaves the data untouched and its filter as the stop.
  const auto run = [&](uint32_t filter, uint32_t flags, int32_t kind) {
    TFilterList filters{{filter, {}}};
    TDecodeData record;
    record.data = bytesOf("image");
    record.colorKind = kind;
    const int64_t result = DecodeFilters(record, flags, filters, false, decoders);
    return std::to_string(result) + " " + textOf(record.data) + " " + std::to_string(record.stopFilter);
  };
  EXPECT_EQ(run(dfDCTDecode, 0, esDeviceRGB), "0 image 4");
  EXPECT_EQ(run(dfDCTDecode, 0, esDeviceCMYK), "5 pixels 0");
  EXPECT_EQ(run(dfDCTDecode, kDecodeAllImages, esDeviceRGB), "5 pixels 0");
  EXPECT_EQ(run(dfJPXDecode, 0, esDeviceCMYK), "0 image 7");
  EXPECT_EQ(run(dfJPXDecode, kDecodeAllImages, esDeviceRGB), "0 image 7");
  EXPECT_EQ(run(dfDCTDecode, kFilterInfoOnly, esDeviceRGB), "-1 image 4");
}

TEST(FilterChain, FindsTheEndOfAnInlineJPEG) {
  // An end marker inside a segment (a thumbnail) is not the end.
  const std::string jpeg =
      "\xFF\xD8\xFF\xE1\x00\x06\xFF\xD9zz\xFF\xDA\x00\x02scan\xFF\x00\xFF\xD0scan\xFF\xD9"s;
  // The length 6 of the first segment covers its own two bytes and the false end marker. Within
  // the scan, FF 00 is an escaped data byte and FF D0 a restart marker, so neither ends the image.
  TFilterList filters{{dfDCTDecode, {}}};
  TDecodeData record;
  const std::string page = jpeg + "\nEI Q";
  record.data = bytesOf(page);
  EXPECT_EQ(DecodeFilters(record, 0, filters, true, {}), std::ssize(jpeg));
  EXPECT_EQ(textOf(record.data), jpeg);
}

TEST(Filters, ReadBits) {
  const uint8_t data[] = {0xAB, 0xCD, 0xEF};
  TBitReader reader(data);
  EXPECT_EQ(ReadBits(reader, 12), 0xABCu);
  EXPECT_EQ(ReadBits(reader, 3), 6u);
  // Nine bits are left, 1 1110 1111. They move to the top of the result and zeros fill the rest;
  // past the end, only zeros follow.
  EXPECT_EQ(ReadBits(reader, 32), 0xF7800000u);
  EXPECT_EQ(ReadBits(reader, 32), 0u);
}
