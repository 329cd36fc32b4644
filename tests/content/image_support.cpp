/*
 * Makes test pictures with command line tools and checks PDF files by letting other programs read
 * them. A generated PPM picture is the source that shell commands turn into other formats. A
 * document is created with an open page, filled by the test and then finished; its listing,
 * dictionaries and rendering come from the closed file, so Finish() has to run before them.
 */
#include "content/image_support.h"

#include <fstream>
#include <sstream>

std::string MakePicture() {
  const std::string path = TestFile("source.ppm");
  std::ofstream out(path, std::ios::binary);
  out << "P6\n" << kPictureWidth << ' ' << kPictureHeight << "\n255\n";
  for (int y = 0; y < kPictureHeight; ++y) {
    for (int x = 0; x < kPictureWidth; ++x) {
      // A disc of radius 14 around (20, 20).
      const bool isInDisc = (x - 20) * (x - 20) + (y - 20) * (y - 20) < 200;
      out.put(static_cast<char>(x * 4)).put(static_cast<char>(isInDisc ? 30 : y * 5));
      out.put(static_cast<char>(isInDisc ? 220 : (x + y) % 64 * 4));
    }
  }
  return path;
}

std::string MakeImage(const std::string& command, const std::string& name) {
  const std::string source = MakePicture(), file = TestFile(name);
  const std::string errors = OutputOf("(S='" + source + "'; F='" + file + "'; " + command + ")");
  EXPECT_GT(ReadFile(file).size(), 0u) << command << '\n' << errors;
  return file;
}

double Difference(const std::string& a, const std::string& b) {
  const std::string output = OutputOf("(compare -metric MAE '" + a + "' '" + b + "' null: 2>&1)");
  double difference = 0;
  if (!(std::istringstream(output) >> difference)) ADD_FAILURE() << output;
  // As 65535 / 255 = 257, an output of 514 means 2 of 255 levels.
  return difference / 257;  // of 65535 levels
}

ImageDocument::ImageDocument(const std::string& name) : path_(TestFile(name)) {
  EXPECT_TRUE(rbpdfCreateNewPDFWfile(pdf_, path_.c_str()));
  rbpdfAppend(pdf_);
}

std::string ImageDocument::Finish() {
  rbpdfEndPage(pdf_);
  rbpdfCloseFile(pdf_);
  const testing::AssertionResult valid = IsValidPdf(path_);
  return pdf_.TakeErrors() + valid.message();
}

std::string ImageDocument::List() const {
  return OutputOf("pdfimages -list '" + path_ + "' | tail -n +3 | awk '{print $3,$4,$5,$6,$7,$8,$9}'");
}

std::string ImageDocument::Dictionaries() const {
  std::string result;
  const std::string file = ReadFile(path_);
  // 29 is the length of the text searched for; what follows it is kept up to the stream.
  for (size_t at = 0; (at = file.find("<</Type/XObject/Subtype/Image", at)) != std::string::npos; ++at) {
    result += file.substr(at + 29, file.find("stream\r\n", at) - at - 29) + "\n";
  }
  return result;
}

// At 72 dpi a unit is a pixel, and rows count from the top: the picture starts at row 842 - 10 -
// 47 = 785.
std::string ImageDocument::RenderedPicture() const {
  const std::string page = TestFile("page.ppm"), picture = TestFile("picture.ppm");
  const std::string errors =
      OutputOf("gs -q -dNOPAUSE -dBATCH -sDEVICE=ppmraw -r72 -o '" + page + "' '" + path_ + "' && convert '" +
               page + "' -crop " + std::to_string(kPictureWidth) + "x" + std::to_string(kPictureHeight) +
               "+10+" + std::to_string(842 - 10 - kPictureHeight) + " +repage '" + picture + "'");
  EXPECT_EQ(errors, "");
  return picture;
}
