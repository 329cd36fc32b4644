/*
 * Makes image files with command-line tools in a temporary folder and brings their pixels into one
 * comparable form. A Workshop creates the folder and its source picture first; commands then run
 * inside it and exchange files by name. Files and byte arrays take the same path through
 * decodeStream. A decoded image and the output of a reference tool both end as tightly packed RGB,
 * so that differenceTo can compare them sample by sample.
 */
#include "images/codec_support.h"

#include <gtest/gtest.h>

#include <cmath>
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <iterator>

#include "images/pixels/convert.h"

namespace DEDIRO {

// Samples are subtracted as int, so 10 against 250 gives 240 and does not wrap. Real differences
// end at 255, which leaves 256 free for pictures that cannot be compared.
int Picture::differenceTo(const Picture& other) const {
  if (width != other.width || height != other.height || rgb.size() != other.rgb.size()) return 256;
  int greatest = 0;
  for (size_t i = 0; i < rgb.size(); ++i) greatest = std::max(greatest, std::abs(rgb[i] - other.rgb[i]));
  return greatest;
}

// mkdtemp replaces the six X in place, so folder_ holds the real name only after the call, and
// path() must not be used before it.
Workshop::Workshop() : folder_((std::filesystem::temp_directory_path() / "codecXXXXXX").string()) {
  if (!mkdtemp(folder_.data())) throw std::runtime_error("no temporary folder");
  constexpr int kWidth = 61, kHeight = 47;
  std::ofstream out(path("src.ppm"), std::ios::binary);
  out << "P6\n" << kWidth << ' ' << kHeight << "\n255\n";
  for (int y = 0; y < kHeight; ++y) {
    for (int x = 0; x < kWidth; ++x) {
      // A disc of flat colour, radius about 14, gives sharp edges among soft gradients. Red
      // reaches 255 in the last column (60 * 255 / 60), while blue climbs to 252 and falls back to
      // 0 every 64 steps.
      const bool isInDisc = (x - 20) * (x - 20) + (y - 20) * (y - 20) < 200;
      out.put(static_cast<char>(x * 255 / (kWidth - 1)));
      out.put(static_cast<char>(isInDisc ? 30 : y * 255 / (kHeight - 1)));
      out.put(static_cast<char>(isInDisc ? 220 : (x + y) % 64 * 4));
    }
  }
}

Workshop::~Workshop() { std::filesystem::remove_all(folder_); }

// The command ends up inside single quotes, so it cannot contain any itself. The parentheses send
// the error output of all its parts to errors.txt, and pipefail makes a failure in any stage of
// the last pipeline count. The failure is recorded without stopping the test, so callers carry on.
void Workshop::run(const std::string& command) const {
  const std::string inFolder = "cd " + folder_ + " && (" + command + ") 2>errors.txt";
  if (std::system(("bash -o pipefail -c '" + inFolder + "'").c_str()) == 0) return;
  std::ifstream errors(path("errors.txt"));
  ADD_FAILURE() << command << '\n' << std::string(std::istreambuf_iterator<char>(errors), {});
}

std::vector<uint8_t> Workshop::read(const std::string& name) const {
  std::ifstream in(path(name), std::ios::binary);
  return {std::istreambuf_iterator<char>(in), {}};
}

void Workshop::write(const std::string& name, std::span<const uint8_t> bytes) const {
  std::ofstream out(path(name), std::ios::binary);
  out.write(reinterpret_cast<const char*>(bytes.data()), static_cast<std::streamsize>(bytes.size()));
}

Picture Workshop::pictureFrom(const std::string& command) const {
  // The two filters bring gray, bitmap or 16-bit output to raw RGB with 8 bits, the one layout
  // read below.
  run("(" + command + ") | pamdepth 255 | ppmtoppm > reference.ppm");
  std::ifstream in(path("reference.ppm"), std::ios::binary);
  std::string magic;
  int most = 0;
  Picture picture;
  in >> magic >> picture.width >> picture.height >> most;
  // Exactly one whitespace byte separates the header from the samples. Skipping more could swallow
  // samples that happen to equal a space or a line break.
  in.get();
  picture.rgb.assign(std::istreambuf_iterator<char>(in), {});
  EXPECT_EQ(magic + std::to_string(most), "P6255") << command;
  return picture;
}

namespace {

// When no decoder is made, the code of CreateDecoder stands; otherwise the code of Decode replaces
// it.
Decoded decodeStream(CStream& stream, int32_t page) {
  Decoded result;
  result.code = CreateDecoder(stream, result.decoder);
  if (result.decoder) result.code = result.decoder->Decode(stream, page);
  return result;
}

}  // namespace

// The stream ends with this function, and only the decoder lives on in the result.
Decoded decodeFile(const std::string& path, int32_t page) {
  CStream stream;
  EXPECT_TRUE(stream.Open(path.c_str(), "rb")) << path;
  return decodeStream(stream, page);
}

Decoded decodeBytes(std::span<const uint8_t> bytes, int32_t page) {
  CStream stream(1);
  stream.SetBuffer(bytes.data(), static_cast<int64_t>(bytes.size()));
  return decodeStream(stream, page);
}

Picture toPicture(const TImageBuffer& image) {
  Picture picture{image.width, image.height, {}};
  const RowReader rows(image, 0);
  // The size of the reader is the length of one RGB row in bytes, so row y starts at y times that
  // size, without padding.
  picture.rgb.resize(rows.size() * image.height);
  for (uint32_t y = 0; y < image.height; ++y) rows.read(y, picture.rgb.data() + y * rows.size());
  return picture;
}

}  // namespace DEDIRO
