// A fixture for tests that draw through the flat functions and then look at the file.
#pragma once

#include <array>
#include <cstdint>
#include <cstdlib>
#include <regex>
#include <string>

#include "support/engine.h"
#include "support/pdf_check.h"

using namespace Vidudi::constants;

// Packed colours have red in the low byte.
constexpr uint32_t kRed = 0x0000FF, kGreen = 0x00FF00, kBlue = 0xFF0000, kWhite = 0xFFFFFF, kBlack = 0;

class DrawnPage : public testing::Test {
 protected:
  static constexpr int kSide = 200;

  void SetUp() override {
    rbpdfCreateNewPDFWfile(pdf, path.c_str());
    rbpdfSetPageWidth(pdf, kSide);
    rbpdfSetPageHeight(pdf, kSide);
    rbpdfAppend(pdf);
  }

  void Close() {
    EXPECT_TRUE(rbpdfEndPage(pdf));
    EXPECT_TRUE(rbpdfCloseFile(pdf));
    EXPECT_EQ(pdf.TakeErrors(), "");
    EXPECT_TRUE(IsValidPdf(path));
  }

  void Fill(uint32_t color, double x, double y, double width, double height) {
    rbpdfSetFillColor(pdf, color);
    rbpdfRectangle(pdf, x, y, width, height, fmFill);
  }

  // Resource names without their random letters.
  static std::string Plain(const std::string& text) {
    return std::regex_replace(text, std::regex("/(FT|CS|IM|TL|PT|SH|OC|GS)[A-Za-z]{8}"), "/$1");
  }
  // What the open canvas holds so far.
  std::string Operators() {
    const char* content = nullptr;
    const int32_t size = rbpdfGetContent(pdf, &content);
    return size > 0 ? Plain({content, static_cast<size_t>(size)}) : "";
  }
  // All dictionaries of the closed file, one a line.
  std::string Objects() { return OutputOf("mutool show -g '" + path + "' grep"); }

  // Whether the first page of the closed file, as a viewer shows it, has about this colour at a point that is
  // counted from its lower left corner.
  testing::AssertionResult Shows(uint32_t color, int x, int y) {
    if (picture_.empty()) picture_ = OutputOf("pdftoppm -cropbox -r 72 -l 1 '" + path + "'");
    std::smatch header;
    const std::string start = picture_.substr(0, 20);
    if (!std::regex_search(start, header, std::regex("^P6\n(\\d+) (\\d+)\n255\n"))) {
      return testing::AssertionFailure() << picture_.substr(0, 200);
    }
    const int width = std::stoi(header[1]), height = std::stoi(header[2]);
    const auto pixel = static_cast<size_t>(header.length() + 3 * ((height - 1 - y) * width + x));
    std::array<int, 3> seen;
    bool isNear = true;
    for (size_t i = 0; i < 3; ++i) {
      seen[i] = static_cast<uint8_t>(picture_.at(pixel + i));
      isNear = isNear && std::abs(seen[i] - static_cast<int>(color >> 8 * i & 0xFF)) < 24;
    }
    if (isNear) return testing::AssertionSuccess();
    return testing::AssertionFailure() << "red " << seen[0] << ", green " << seen[1] << ", blue " << seen[2];
  }

  Engine pdf;
  const std::string path = TestFile("page.pdf");

 private:
  std::string picture_;
};
