// A page with text in one font, for tests that read it back.
#pragma once

#include <string>
#include <string_view>

#include "pdffonts/font.h"

constexpr char kLiberation[] = "/usr/share/fonts/truetype/liberation/LiberationSans-Regular.ttf";
constexpr char kDejaVu[] = "/usr/share/fonts/truetype/dejavu/DejaVuSans.ttf";
constexpr char kNimbus[] = "/usr/share/fonts/opentype/urw-base35/NimbusRoman-Regular.otf";
constexpr char kNimbusType1[] = "/usr/share/fonts/type1/urw-base35/NimbusRoman-Regular.t1";
constexpr char kNimbusPFB[] = "/usr/share/fonts/X11/Type1/NimbusSans-Regular.pfb";
constexpr char kNotoCJK[] = "/usr/share/fonts/opentype/noto/NotoSansCJK-Regular.ttc";

// Null when the machine does not have the font.
DRV_FONT::FontData readFont(const std::string& path);

class FontPage {
 public:
  explicit FontPage(DRV_FONT::IFont& font) : font_(font) {}

  // One line each.
  void write(std::string_view text) { addLine(text); }
  void write(std::u16string_view text) { addLine(text); }
  void save(const std::string& path);
  double width() const { return width_; }  // of the last line

  DRV_FONT::TextSpacing spacing;

 private:
  template <class Text>
  void addLine(Text text) {
    constexpr double kSize = 10;
    content_.Write("1 0 0 1 10 ");
    content_.Printf("%d Tm[(", y_);
    width_ = font_.WriteText(content_, text, kSize, spacing).width;
    content_.Write(")]TJ\n");
    y_ -= 12;
  }

  DRV_FONT::IFont& font_;
  DEDIRO::CStream content_{1024};
  int y_ = 180;
  double width_ = 0;
};
