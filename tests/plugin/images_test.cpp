// Images as a script inserts them.
#include <gtest/gtest.h>

#include <sys/mman.h>

#include <cstring>
#include <fstream>

#include "host/script.h"
#include "support/pdf_check.h"

namespace {

using script::file;
using script::Host;
using script::Value;

// Inserts images through the script host and judges the result from outside, with command line
// tools that read the finished PDF. A test puts images on the open page, then calls finish(),
// which closes the file and demands that no error is left; pixels() reads that file and so has to
// come after it. A test that provokes an error must empty errors first. TearDown drops pdf and
// then expects no living reference, while errors still exists for the handler.
class ScriptImages : public testing::Test {
 protected:
  void SetUp() override {
    pdf = host.create("VaveraZuri", {{"Error", [this](auto& a) {
                                        errors += a[1].text() + "\n";
                                        return 0;
                                      }}});
    pdf.call("CreateNewPDF", file(path));
    pdf.call("Append");
    pdf.call("SetCompressionFilter", 0);
  }
  void TearDown() override {
    pdf = Value();
    EXPECT_EQ(Host::living(), 0u) << "references that nobody released";
  }
  // The pixels of an image of the finished document, top row first.
  std::vector<int> pixels(int image) {
    const std::string name = TestFile("image");
    OutputOf("pdfimages '" + path + "' '" + name + "'");
    const std::string ppm = ReadFile(name + "-00" + std::to_string(image) + ".ppm");
    std::vector<int> values;
    // The header ends with 255 and a line feed, after which the pixels start. If that is missing,
    // npos + 4 wraps to 3, and min keeps an empty file from making substr throw.
    for (const char c : ppm.substr(std::min(ppm.size(), ppm.find("255\n") + 4))) {
      values.push_back(static_cast<uint8_t>(c));
    }
    return values;
  }
  void finish() {
    pdf.call("EndPage");
    pdf.call("CloseFile");
    EXPECT_EQ(errors, "");
    EXPECT_TRUE(IsValidPdf(path));
  }

  const std::string path = TestFile("out.pdf");
  Host host{PLUGIN_LIBRARY, 2011.0};
  Value pdf;
  std::string errors;
};

TEST_F(ScriptImages, PicturesOfTheHost) {
  const Value picture = script::picture(2, 2, {0xFF0000, 0x00FF00, 0x0000FF, 0xFFFFFF});
  const Value mask = script::picture(3, 2, {0, 0x7F0000, 0, 0x800000, 0, 0});
  EXPECT_EQ(pdf.call("InsertPicture", picture, 10.0, 10.0, 0.0, 0.0), 0);
  // The same picture again gives the same number, while with a mask it counts as a new image.
  EXPECT_EQ(pdf.call("InsertPicture", picture, 10.0, 10.0, 0.0, 0.0), 0);
  EXPECT_EQ(pdf.call("InsertPicture", picture, mask, 10.0, 10.0, 0.0, 0.0), 1);
  EXPECT_EQ(pdf.call("InsertPicture", mask, picture, 10.0, 10.0, 0.0, 0.0), -1);  // the mask is too small
  EXPECT_EQ(pdf.call("InsertPicture", Value(), 10.0, 10.0, 0.0, 0.0), -1);
  finish();
  EXPECT_EQ(pixels(0), (std::vector{255, 0, 0, 0, 255, 0, 0, 0, 255, 255, 255, 255}));
  // Red 0x7F in the mask keeps the green pixel, 0x80 hides the blue one, which comes out as white.
  // The real white becomes 255 255 251, so that it differs from the hidden one. The third column
  // of the mask has no effect.
  EXPECT_EQ(pixels(2), (std::vector{255, 0, 0, 0, 255, 0, 255, 255, 255, 255, 255, 251}));
}

// On red: a masked pixel beside a white one.
TEST_F(ScriptImages, AMaskHoldsInEveryColourSpace) {
  constexpr int kUseImageColorSpace = 8;
  constexpr size_t kWidth = 80;
  const Value picture = script::picture(2, 1, {0x0000FF, 0xFFFFFF});
  const Value mask = script::picture(2, 1, {0xFFFFFF, 0});
  double x = 0;
  for (const auto& [space, flags] : {std::pair(0, 0), {1, 0}, {2, 0}, {1, kUseImageColorSpace}}) {
    pdf.call("SetColorSpace", 0);
    pdf.call("SetFillColor", 0xFF);
    pdf.call("Rectangle", x, 0.0, 20.0, 10.0, 3);
    pdf.call("SetColorSpace", space);
    pdf.call("SetGStateFlags", flags, true);
    pdf.call("InsertPicture", picture, mask, x, 0.0, 20.0, 10.0);
    x += 20;
  }
  finish();
  const std::string page = OutputOf("pdftoppm -r 72 -x 0 -y 836 -W 80 -H 1 '" + path + "'");
  ASSERT_GE(page.size(), 3 * kWidth);
  // Counted from the end, the last 240 bytes are the row, whatever the length of the header.
  const std::string row = page.substr(page.size() - 3 * kWidth);
  for (size_t at = 0; at < kWidth; at += 20) {
    // Green is near 0 on the red ground and near 255 on white. Column 4 lies in the hidden left
    // half of a square, column 16 in the white right half.
    const auto green = [&](size_t column) { return static_cast<uint8_t>(row[3 * (at + column) + 1]); };
    EXPECT_LT(green(4), 10) << at;
    EXPECT_GT(green(16), 240) << at;
  }
}

TEST_F(ScriptImages, MemoryAndItsEnd) {
  const std::vector<uint8_t> pixels(24, 7);
  EXPECT_EQ(pdf.call("InsertRawImage", script::memory(pixels), 24, 0, 2, 3, 0, 0, 0, 0), 0);
  EXPECT_EQ(pdf.call("InsertRawImage", Value(), 24, 0, 2, 3, 0, 0, 0, 0), -1);
  EXPECT_EQ(errors, "");
  // Rows are padded to four bytes: two pixels of 24 bits take 6 and are counted as 8. Three rows
  // need the 24 bytes that there are, four need 32.
  EXPECT_LT(pdf.call("InsertRawImage", script::memory(pixels), 24, 0, 2, 4, 0, 0, 0, 0).integer(), 0);
  EXPECT_EQ(std::exchange(errors, ""), "InsertRawImage: Buffer length is shorter than expected!\n");
  // 280 and -232 both have 24 in their lowest byte, so cutting them to eight bits would make them
  // pass.
  for (int bits : {256 + 24, 24 - 256}) {
    EXPECT_LT(pdf.call("InsertRawImage", script::memory(pixels), bits, 0, 2, 3, 0, 0, 0, 0).integer(), 0);
  }
  EXPECT_NE(std::exchange(errors, ""), "");

  // A bitmap at the very end of the memory that there is.
  constexpr size_t kPage = 4096;
  auto* memory = static_cast<uint8_t*>(
      mmap(nullptr, 2 * kPage, PROT_READ | PROT_WRITE, MAP_PRIVATE | MAP_ANONYMOUS, -1, 0));
  ASSERT_NE(memory, MAP_FAILED);
  // With the second page gone, a read past the last byte of the bitmap faults.
  munmap(memory + kPage, kPage);
  const std::string name = TestFile("image.bmp");
  OutputOf("convert -size 5x5 xc:red bmp3:'" + name + "'");
  const std::string bitmap = ReadFile(name);
  uint8_t* start = memory + kPage - bitmap.size();
  std::memcpy(start, bitmap.data(), bitmap.size());
  const auto insert = [&](const uint8_t* address) {
    return pdf.call("InsertBMPFromBuffer", 0, 0, 0, 0, reinterpret_cast<intptr_t>(address)).integer();
  };
  EXPECT_EQ(insert(start), 1);
  // Byte 3 belongs to the size field of the header, which now claims at least 65280 bytes.
  start[3] = 0xFF;  // the file claims more
  EXPECT_LT(insert(start), 0);
  EXPECT_LT(insert(memory + kPage), 0);
  EXPECT_LT(insert(nullptr), 0);
  // Unmapped before finish(), so the image already inserted must not need this memory.
  munmap(memory, kPage);
  EXPECT_EQ(std::exchange(errors, ""),
            "InsertBMPFromBuffer: Buffer length is shorter than expected!\n"
            "InsertBMPFromBuffer: Unsupported image format!\n"
            "InsertBMPFromBuffer: Pointer cannot be NULL!\n");
  finish();
}

TEST_F(ScriptImages, FilesAndQuestions) {
  const std::string image = TestFile("image.png");
  OutputOf("convert -size 30x20 -density 150 -units PixelsPerInch xc:red png:'" + image + "'");
  EXPECT_EQ(pdf.call("InsertImage", 10, 10, 0, 0, file(image)), 0);
  EXPECT_EQ(pdf.call("InsertImageEx", 10, 10, 60, 0, file(image), 1), 1);
  const Value bytes = script::string(ReadFile(image), plugin::kBytes);
  EXPECT_EQ(pdf.call("InsertImageFromBuffer", 10, 10, 0, 0, bytes, 1), 2);
  EXPECT_EQ(pdf.call("PlaceImage", 2, 10, 10, 0, 0), true);
  EXPECT_EQ(pdf.call("GetImageWidth", 2), 30);
  // A height of 0 asks for the one in proportion: 60 * 20 / 30 = 40.
  EXPECT_EQ(pdf.call("CalcWidthHeight", 30, 20, 60, 0), 40.0);
  EXPECT_EQ(pdf.call("GetImageCount", file(image)), 1);
  EXPECT_EQ(pdf.call("GetImageCountEx", bytes), 1);
  Value width, height, bits, zip;
  EXPECT_EQ(pdf.call("ReadImageFormat", file(image), ref(width), ref(height), ref(bits), ref(zip)), true);
  EXPECT_EQ(width, 30);
  EXPECT_EQ(height, 20);
  EXPECT_EQ(pdf.call("ReadImageFormat2", file(image), 1, ref(width), ref(height), ref(bits), ref(zip)), true);
  EXPECT_EQ(pdf.call("ReadImageFormatFromBuffer", bytes, 1, ref(width), ref(height), ref(bits), ref(zip)),
            true);
  EXPECT_EQ(pdf.call("ReadImageResolution", file(image), 1, ref(width), ref(height)), true);
  EXPECT_EQ(width, 150);
  EXPECT_EQ(pdf.call("ReadImageResolutionEx", bytes, 1, ref(width), ref(height)), true);
  finish();

  EXPECT_EQ(pdf.call("ReadImageFormat", file("/nowhere"), ref(width), ref(height), ref(bits), ref(zip)),
            false);
  // The failing call clears the variable, which held 150.
  EXPECT_EQ(width, 0);
}

}  // namespace
