// JPEG files placed unchanged.
#include <gtest/gtest.h>

#include <algorithm>

#include "images/codec_support.h"
#include "images/formats/jpeg/jpeg.h"

namespace DEDIRO {
namespace {

// The code is what TransferJPEGCoefficients returned, 0 for success; the bytes are what it wrote,
// and the profile is what the decoder's own stream held afterwards.
struct Copy {
  int32_t code = 0;
  std::vector<uint8_t> bytes, profile;
};

// Both results are copied into vectors because the streams and the decoder end with this function.
// The profile is read after the transfer, which is the call that fills it.
Copy copyFile(const std::string& path) {
  CStream source, out(4096);
  EXPECT_TRUE(source.Open(path.c_str(), "rb"));
  CJPGDecoder decoder;
  Copy copy;
  copy.code = TransferJPEGCoefficients(decoder, source, out);
  copy.bytes.assign(out.Contents().begin(), out.Contents().end());
  const auto profile = decoder.GetStream().Contents();
  copy.profile.assign(profile.begin(), profile.end());
  return copy;
}

struct Case {
  const char* name;
  const char* make;  // writes "x"
};

void PrintTo(const Case& c, std::ostream* out) { *out << c.name; }

class JpegCopyTest : public testing::TestWithParam<Case> {};

// The code is asserted first, since comparing the output of a failed copy would say nothing.
TEST_P(JpegCopyTest, KeepsEveryCoefficientAndNoMetadata) {
  const Workshop shop;
  shop.run(GetParam().make);
  const Copy copy = copyFile(shop.path("x"));
  ASSERT_EQ(copy.code, 0);
  shop.write("y", copy.bytes);
  // Run through the same jpegtran, both files get the same coding and markers, so a difference
  // left for cmp lies in the coefficients. The semicolons let cmp alone decide: jpegtran also
  // returns a nonzero status for mere warnings, as a file cut short gives.
  shop.run("jpegtran -copy none x > a; jpegtran -copy none y > b; cmp a b");
  // Equal coefficients can still be shown in other colours if the markers that tell the colour
  // space differ, which matters for the RGB and CMYK cases.
  shop.run("convert x rgb:a; convert y rgb:b; cmp a b");  // the colours mean the same
  // The exclamation mark turns the status round, so finding one of the words fails the test; -a
  // makes grep search the binary file as text.
  shop.run("! grep -qa -e Exif -e secret -e ICC_PROFILE y");
}

// Each command must leave its file in "x". The cut file keeps just its first 3000 bytes and still
// has to copy with code 0.
constexpr Case kCases[] = {
    {"Baseline", "cjpeg -restart 2 src.ppm > x"},
    {"WithMetadata", "convert src.ppm -set comment secret -profile /usr/share/color/icc/sRGB.icc jpg:x"},
    {"Gray", "cjpeg -grayscale src.ppm > x"},
    {"Progressive", "cjpeg -progressive src.ppm > x"},
    {"Arithmetic", "cjpeg -arithmetic src.ppm > x"},
    {"RgbByNames", "cjpeg -rgb src.ppm > x"},
    {"Cmyk", "convert src.ppm -colorspace CMYK jpg:x"},
    {"Cut", "cjpeg -quality 95 src.ppm | head -c 3000 > x"},
    {"FollowedByOtherData", "cjpeg src.ppm > x; cat src.ppm >> x"},
};

// The names become parts of test names, so they must be unique and made of letters and digits.
INSTANTIATE_TEST_SUITE_P(Files, JpegCopyTest, testing::ValuesIn(kCases),
                         [](const testing::TestParamInfo<Case>& info) {
                           return std::string(info.param.name);
                         });

TEST(JpegCopy, CopiesTheCompressedDataAsItIs) {
  const Workshop shop;
  shop.run("cjpeg -optimize src.ppm > x; cat src.ppm >> x");  // cameras append previews and films
  const auto source = shop.read("x");
  const Copy copy = copyFile(shop.path("x"));
  ASSERT_EQ(copy.code, 0);
  // The copy has to be a beginning of the source, which may go on after it. The next check wants
  // the second byte of the end marker FF D9 last, so the appended picture must not be copied
  // along.
  EXPECT_TRUE(std::equal(copy.bytes.begin(), copy.bytes.end(), source.begin()));
  EXPECT_EQ(copy.bytes.back(), 0xD9);
}

TEST(JpegCopy, HandsTheColorProfileOver) {
  const Workshop shop;
  // The second round makes a progressive file; the profile has to come out byte for byte in both.
  for (const char* kind : {"", "-interlace JPEG"}) {
    shop.run("cp /usr/share/color/icc/sRGB.icc p.icc; convert src.ppm -profile p.icc " + std::string(kind) +
             " jpg:x");
    EXPECT_EQ(copyFile(shop.path("x")).profile, shop.read("p.icc"));
  }
}

// No reader could show it, and a PDF with it would count as damaged.
TEST(JpegCopy, RefusesAPictureWithoutItsTables) {
  const Workshop shop;
  shop.run("cjpeg src.ppm > x");
  auto file = shop.read("x");
  constexpr uint8_t kQuantisation[] = {0xFF, 0xDB};
  const auto table =
      std::search(file.begin(), file.end(), std::begin(kQuantisation), std::end(kQuantisation));
  ASSERT_NE(table, file.end());
  // Offsets 0 and 1 hold the marker, 2 and 3 the length, and 4 the precision in its high half and
  // the number in its low half. Writing 3 thus keeps 8-bit entries and changes nothing but the
  // number.
  table[4] = 3;  // the number of the first table; the frame asks for 0
  shop.write("x", file);
  EXPECT_EQ(copyFile(shop.path("x")).code, kReadFailed);
}

// The file opens normally but starts with "P6" instead of a JPEG marker; the refusal comes back as
// a code, not as an exception.
TEST(JpegCopy, NotAJpeg) {
  const Workshop shop;
  EXPECT_EQ(copyFile(shop.path("src.ppm")).code, kReadFailed);
}

}  // namespace
}  // namespace DEDIRO
