/*
 * Compares the fax decoder with libtiff and feeds it streams written bit by bit, cut off or
 * damaged. makePicture and encode supply rows and the matching code, DecodeCCITTFax turns the code
 * back into rows, and the tests compare the bytes. The random pictures are the same in each run,
 * since the width is their seed. The streams written as digits cover cases that an encoder does
 * not produce, such as runs beyond the end of a row.
 */
#include "images/formats/ccitt.h"

#include <gtest/gtest.h>
#include <tiffio.h>

#include <algorithm>
#include <cstring>
#include <random>
#include <string_view>

#include "images/pixels/pixel_buffer.h"

namespace DEDIRO {
namespace {

using Data = std::vector<uint8_t>;

// A negative k is Group 4, 0 is Group 3 with each line coded by itself, and a positive k is Group
// 3 with lines that may refer to the one above.
TDecodeParms coded(int32_t k, bool endOfLine = false, bool aligned = false, bool blackIs1 = false) {
  TDecodeParms parms;
  parms.k = k;
  parms.endOfLine = endOfLine;
  parms.encodedByteAlign = aligned;
  parms.blackIs1 = blackIs1;
  return parms;
}

// Rows that mostly repeat the one above, as scans do, with white and black lines and noise between. 1 is
// white.
Data makePicture(uint32_t width, uint32_t height) {
  std::mt19937 random(width);
  const size_t rowSize = rowBytes(width, 1);
  Data picture(rowSize * height, 0xFF);
  std::vector<bool> row(width, true);
  for (uint32_t y = 0; y < height; ++y) {
    // Kinds 0 to 3 make the row white, black, noise or a shifted copy; the other twelve keep the
    // row above, apart from the changes below.
    const uint32_t kind = random() % 16;
    if (kind == 0) row.assign(width, true);
    if (kind == 1) row.assign(width, false);
    if (kind == 2) std::generate(row.begin(), row.end(), [&] { return random() % 2 == 0; });
    for (int change = 0; change < 3; ++change) {
      // The length is at most 8 * 399 = 3192 pixels, cut at the end of the row, and may be 0,
      // which changes nothing.
      const uint32_t from = random() % width,
                     to = std::min<uint32_t>(width, from + random() % 9 * (random() % 400));
      std::fill(row.begin() + from, row.begin() + to, random() % 2 == 0);
    }
    // Moves the row left by up to three pixels, the distance that the vertical codes of
    // two-dimensional coding can express. The minimum keeps the rotation inside a row narrower
    // than four pixels.
    if (kind == 3) std::rotate(row.begin(), row.begin() + random() % std::min(width, 4u), row.end());
    uint8_t* out = &picture[y * rowSize];
    std::memset(out, 0, rowSize);
    for (uint32_t x = 0; x < width; ++x) {
      // The first pixel is the highest bit. Unused bits at the end of a row stay 0, and since
      // whole bytes are compared, the decoder has to leave them 0 too.
      if (row[x]) out[x / 8] |= static_cast<uint8_t>(0x80 >> x % 8);
    }
  }
  return picture;
}

// The picture as libtiff codes it, in one strip.
Data encode(const Data& picture, uint32_t width, uint32_t height, int compression, uint32_t options) {
  struct File {
    Data data;
    size_t at = 0;
  } file;
  const auto read = [](thandle_t, void*, tmsize_t) -> tmsize_t { return 0; };
  const auto write = [](thandle_t handle, void* bytes, tmsize_t count) {
    File& f = *static_cast<File*>(handle);
    const auto size = static_cast<size_t>(count);
    // libtiff goes back to fill in the header, so a write inside the file must not shorten it.
    f.data.resize(std::max(f.data.size(), f.at + size));
    std::memcpy(&f.data[f.at], bytes, size);
    f.at += size;
    return count;
  };
  const auto seek = [](thandle_t handle, toff_t offset, int whence) {
    File& f = *static_cast<File*>(handle);
    f.at = static_cast<size_t>(offset) + (whence == SEEK_CUR ? f.at : whence == SEEK_END ? f.data.size() : 0);
    return toff_t{f.at};
  };
  const auto close = [](thandle_t) { return 0; };
  const auto size = [](thandle_t handle) { return toff_t{static_cast<File*>(handle)->data.size()}; };
  TIFF* tiff = TIFFClientOpen("fax", "w", &file, read, write, seek, close, size, nullptr, nullptr);
  TIFFSetField(tiff, TIFFTAG_IMAGEWIDTH, width);
  TIFFSetField(tiff, TIFFTAG_IMAGELENGTH, height);
  TIFFSetField(tiff, TIFFTAG_BITSPERSAMPLE, 1);
  // All rows in one strip keep the code in one piece.
  TIFFSetField(tiff, TIFFTAG_ROWSPERSTRIP, height);
  TIFFSetField(tiff, TIFFTAG_PHOTOMETRIC, PHOTOMETRIC_MINISWHITE);
  TIFFSetField(tiff, TIFFTAG_COMPRESSION, compression);
  // The option belongs to the Group 3 codec, so it is set for that compression only.
  if (compression == COMPRESSION_CCITTFAX3) TIFFSetField(tiff, TIFFTAG_GROUP3OPTIONS, options);
  Data row(rowBytes(width, 1));
  for (uint32_t y = 0; y < height; ++y) {
    // Fax code counts 0 as white.
    for (size_t i = 0; i < row.size(); ++i) row[i] = static_cast<uint8_t>(~picture[y * row.size() + i]);
    TIFFWriteScanline(tiff, row.data(), y, 0);
  }
  TIFFFlushData(tiff);
  // Read between flush and close: the flush has written the strip, and closing adds the directory
  // behind it, which must not count as fax data.
  const size_t end = file.at;
  TIFFClose(tiff);
  // The first 8 bytes are the TIFF header.
  return {file.data.begin() + 8, file.data.begin() + static_cast<ptrdiff_t>(end)};
}

// Packs digits into bytes from the highest bit down. Spaces are skipped and the last byte is
// filled with zeros: "1 1" becomes 0xC0.
Data bits(std::string_view digits) {
  Data data;
  size_t count = 0;
  for (char digit : digits) {
    if (digit == ' ') continue;
    if (count % 8 == 0) data.push_back(0);
    if (digit == '1') data.back() |= static_cast<uint8_t>(0x80 >> count % 8);
    ++count;
  }
  return data;
}

Data pixelsOf(const TFaxImage& image) { return {image.pixels.begin(), image.pixels.end()}; }

TEST(CCITT, ReadsWhatLibtiffWrites) {
  struct {
    const char* name;
    int compression;
    uint32_t options;
    TDecodeParms parms;
  } const cases[] = {
      {"Group 4", COMPRESSION_CCITTFAX4, 0, coded(-1)},
      {"Group 3", COMPRESSION_CCITTFAX3, 0, coded(0)},
      {"Group 3, ends of lines announced", COMPRESSION_CCITTFAX3, 0, coded(0, true)},
      {"Group 3, ends of lines on byte boundaries", COMPRESSION_CCITTFAX3, GROUP3OPT_FILLBITS,
       coded(0, true)},
      {"the same, declared as aligned", COMPRESSION_CCITTFAX3, GROUP3OPT_FILLBITS, coded(0, true, true)},
      {"Group 3 mixed", COMPRESSION_CCITTFAX3, GROUP3OPT_2DENCODING, coded(4)},
      {"Group 3 mixed, filled", COMPRESSION_CCITTFAX3, GROUP3OPT_2DENCODING | GROUP3OPT_FILLBITS, coded(4)},
      {"without ends of lines, aligned", COMPRESSION_CCITTRLE, 0, coded(0, false, true)},
  };
  for (const auto& c : cases) {
    // Two widths within one byte, then 64, where the codes for multiples of 64 begin, the usual
    // 1728 of a fax line, and 9001, where a run can exceed 2560, the longest single code, and
    // needs several.
    for (uint32_t width : {1u, 7u, 64u, 1728u, 9001u}) {
      SCOPED_TRACE(testing::Message() << c.name << ", width " << width);
      const Data picture = makePicture(width, 60);
      const Data data = encode(picture, width, 60, c.compression, c.options);
      const TFaxImage image = DecodeCCITTFax(data, width, 60, c.parms);
      EXPECT_TRUE(pixelsOf(image) == picture);
      // Also fails if more was consumed than there was, since the unsigned difference then wraps
      // to a huge number.
      EXPECT_LE(data.size() - image.consumed, 1u);
    }
  }
}

TEST(CCITT, ReadsGroup4WithAnEndOfLineInFrontOfEachRow) {
  // Four white and four black pixels, then the same again.
  const Data data = bits("000000000001 001 1011 011  000000000001 1 1");
  // 001 announces a pair of runs, 1011 is four white and 011 four black pixels: 11110000, or 0xF0.
  // In the second row each 1 repeats a change of colour from the row above.
  EXPECT_EQ(pixelsOf(DecodeCCITTFax(data, 8, 2, coded(-1, true))), (Data{0xF0, 0xF0}));
}

// Row n has a white and a black run of n pixels.
TEST(CCITT, KnowsTheCodeOfEveryRun) {
  // The runs reach 2623 = 2560 + 63, which takes in each code for a multiple of 64 and each one
  // for a rest. Twice the height as width leaves room for both runs of the last row.
  const uint32_t height = 2624, width = 2 * height, rowSize = width / 8;
  Data picture(size_t{rowSize} * height, 0xFF);
  for (uint32_t y = 0; y < height; ++y) {
    // The picture starts white, so flipping a bit makes it black.
    for (uint32_t x = y; x < 2 * y; ++x) picture[y * rowSize + x / 8] ^= static_cast<uint8_t>(0x80 >> x % 8);
  }
  const Data data = encode(picture, width, height, COMPRESSION_CCITTFAX3, 0);
  EXPECT_TRUE(pixelsOf(DecodeCCITTFax(data, width, height, coded(0))) == picture);
}

TEST(CCITT, WhatIsCutOffIsWhite) {
  const uint32_t width = 1728, height = 100, rowSize = width / 8;
  const Data picture = makePicture(width, height);
  Data data = encode(picture, width, height, COMPRESSION_CCITTFAX4, 0);
  data.resize(data.size() / 2);
  for (bool blackIs1 : {false, true}) {
    const Data cut = pixelsOf(DecodeCCITTFax(data, width, height, coded(-1, false, false, blackIs1)));
    // Counts the leading bytes that agree with the picture, up to where the missing data shows.
    const auto equal =
        static_cast<size_t>(std::mismatch(cut.begin(), cut.end(), picture.begin()).first - cut.begin());
    EXPECT_GT(equal, 20 * rowSize);
    const uint8_t white = blackIs1 ? 0 : 0xFF;  // the caller takes 0 for white then
    // Rounds up to the next row, because the row in which the data ended may be partly decoded.
    // For equal = 5000 and 216 bytes a row, the check starts at row 24.
    EXPECT_TRUE(std::all_of(cut.begin() + static_cast<ptrdiff_t>((equal / rowSize + 1) * rowSize), cut.end(),
                            [white](uint8_t byte) { return byte == white; }));
  }
}

TEST(CCITT, ADamagedLineCostsNoOther) {
  const uint32_t width = 1728, height = 50, rowSize = width / 8;
  const Data picture = makePicture(width, height);
  Data data = encode(picture, width, height, COMPRESSION_CCITTFAX3, 0);
  // Flips bits in three bytes near the middle; the codes that end the lines let the decoder find
  // its place again.
  for (size_t i = 0; i < 3; ++i) data[data.size() / 2 + i] ^= 0x5A;
  const Data repaired = pixelsOf(DecodeCCITTFax(data, width, height, coded(0, true)));
  uint32_t damaged = 0;
  for (size_t row = 0; row < picture.size(); row += rowSize) {
    damaged += std::memcmp(&picture[row], &repaired[row], rowSize) != 0;
  }
  // Three neighbouring bytes can reach from the end of one line into the next, so two may differ.
  EXPECT_LE(damaged, 2u);
}

TEST(CCITT, SmallStreams) {
  TDecodeParms narrow;
  // Five of the twelve pixels are coded. The run of three white pixels is kept, that of three
  // black ones is cut to two at column 5, and the rest is white: 11100111 1111, or 0xE7 0xF0.
  narrow.columns = 5;
  // In the one-dimensional cases 1000 is three white and 000101 eight black pixels. Eight do not
  // fit behind three in a row of 8, so five remain: 11100000, or 0xE0. A line that ends after its
  // three white pixels gives the same byte, since black is due next and fills it.
  struct {
    const char* name;
    Data data;
    TDecodeParms parms;
    uint32_t width;
    Data rows;
  } const cases[] = {
      {"a vertical code to the left starts the line black", bits("0001 1 010"), coded(-1), 8, {0xFF, 0xFF}},
      {"runs beyond the end are cut", bits("1000 000101 1000 11"), coded(0), 8, {0xE0, 0xE7}},
      {"a short line ends in the colour that is due",
       bits("1000 000000000001 10011"),
       coded(0),
       8,
       {0xE0, 0xFF}},
      {"nothing behind the end of the block",
       bits("1 000000000001 000000000001 000010 1"),
       coded(-1),
       8,
       {0xFF, 0xFF}},
      {"columns narrower than the image", bits("1000 10 1000 10"), narrow, 12, {0xE7, 0xF0, 0xE7, 0xF0}},
      {"no data", {}, coded(0), 8, {0xFF, 0xFF}},
  };
  // Two rows are asked for in each case, so a stream that ends early shows how the rest is filled.
  for (const auto& c : cases)
    EXPECT_EQ(pixelsOf(DecodeCCITTFax(c.data, c.width, 2, c.parms)), c.rows) << c.name;
}

TEST(CCITT, FilterTellsTheMeaningOfTheBits) {
  // Each 1 repeats the line above. The first line refers to an imaginary white one, so both rows
  // are white.
  const Data data = bits("1 1");
  TDecodeData record;
  record.data = data;
  record.width = 9;
  record.height = 2;
  TDecodeParms parms = coded(-1, false, false, true);
  EXPECT_EQ(DecodeCCITTFilter(record, &parms), 1);
  EXPECT_EQ(record.minIsWhite, 1u);
  // Nine pixels take two bytes, and two such rows make the four bytes checked next.
  EXPECT_EQ(record.stride, 2);
  EXPECT_EQ(record.data.size(), 4u);
  EXPECT_EQ(record.data[0], 0xFF);

  // No width at all, one column more than the image has, and the largest possible count: each has
  // to be refused.
  for (const auto& [width, columns] : {std::pair(0, 0u), {8, 9u}, {8, 0xFFFFFFFFu}}) {
    record.width = width;
    parms.columns = columns;
    EXPECT_EQ(DecodeCCITTFilter(record, &parms), kImageReadError) << columns;
  }
}

}  // namespace
}  // namespace DEDIRO
