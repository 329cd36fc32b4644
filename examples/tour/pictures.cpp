// Pictures and metafiles. Both are made here, so that the tour needs no files.
#include <cmath>
#include <cstdint>
#include <string>
#include <utility>
#include <vector>

#include "tour.h"

namespace tour {
namespace {

// A picture of the host: hills under an evening sky.
Value makePicture(int width, int height) {
  std::vector<uint32_t> pixels;
  for (int y = 0; y < height; ++y) {
    for (int x = 0; x < width; ++x) {
      // The far ridge stays between 0.54 and 0.70 of the height and the near one between 0.71 and
      // 0.85, so they do not cross.
      const double far = 0.62 + 0.08 * std::sin(x * 0.021), near = 0.78 + 0.07 * std::sin(x * 0.034 + 2);
      const double row = static_cast<double>(y) / height;
      const auto sky = static_cast<uint32_t>(90 + 150 * row);
      // At 720 by 480 the centre is 504, 192 and the radius 43.2 pixels.
      const bool sun = std::hypot(x - 0.7 * width, y - 0.4 * height) < 0.09 * height;
      // The order of the tests is the order of depth: the near hills hide the far ones, and both
      // would hide the sun. In the sky only the middle byte changes with the row, from 90 at the
      // first to 150 at 0.4 of the height.
      pixels.push_back(row > near  ? 0x20384A
                       : row > far ? 0x4A6A80
                       : sun       ? 0xFFF0C0
                                   : 0xF00000 | sky << 8 | 120);
    }
  }
  return script::picture(width, height, std::move(pixels));
}

// The darkest places of a mask are seen, the lightest are not.
Value makeRoundMask(int width, int height) {
  std::vector<uint32_t> pixels;
  for (int y = 0; y < height; ++y) {
    for (int x = 0; x < width; ++x) {
      // The circle is as wide as the picture is high. At 720 by 480 its radius is 240, so 120
      // columns on either side stay hidden.
      const bool inside = std::hypot(x - width / 2.0, y - height / 2.0) < height / 2.0;
      pixels.push_back(inside ? 0x000000 : 0xFFFFFF);
    }
  }
  return script::picture(width, height, std::move(pixels));
}

// The records of an enhanced metafile of 400 by 260 pixels, as an office program would export them.
class Metafile {
 public:
  // The numbers are those of the record types in the enhanced metafile format, so they must not be
  // changed.
  enum Type {
    kHeader = 1,
    kEnd = 14,
    kBkMode = 18,
    kTextAlign = 22,
    kSelect = 37,
    kBrush = 39,
    kRectangle = 43,
    kPie = 47,
    kSmallText = 108
  };
  enum BrushStyle { kSolid = 0, kHatched = 2 };

  Metafile() {
    constexpr int kSignature = 0x464D4520, kVersion = 0x10000, kTransparent = 1, kCentred = 6;
    // The frame is given in hundredths of a millimetre and has to agree with the bounds in pixels.
    // A device of 1280 pixels over 320 mm turns 400 pixels into 100 mm, which is 10000, and 260
    // pixels likewise into 6500. The 2 counts the handles, of which the format reserves number 0.
    add(kHeader, {0, 0, 400, 260, 0,    0,   10000, 6500, kSignature, kVersion, 0, 0,
                  2, 0, 0,   0,   1280, 960, 320,   240,  0,          0,        0});
    add(kBkMode, {kTransparent});
    add(kTextAlign, {kCentred});
  }
  void add(Type type, std::vector<int> words) {
    // A record starts with its type and its length in bytes, and the two words for these take 8.
    // kSelect has one word of its own, so its length is 12. The size is read before the insertion.
    words.insert(words.begin(), {type, 8 + 4 * static_cast<int>(words.size())});
    // Each word is written with its lowest byte first, as the format demands, whatever the byte
    // order of the machine.
    for (const int word : words)
      for (int shift = 0; shift < 32; shift += 8) bytes_ += static_cast<char>(word >> shift);
  }
  // Each brush takes handle 1 again, so the table of two handles in the header is enough for any
  // number of them. A solid brush ignores the hatch.
  void selectBrush(BrushStyle style, int color) {
    constexpr int kHandle = 1, kDiagonal = 3;
    add(kBrush, {kHandle, style, color, kDiagonal});
    add(kSelect, {kHandle});
  }
  void addLabel(int x, int y, char first, char second) {
    constexpr int kBytesWithoutBox = 0x300, kAdvancedMode = 2;
    // Both characters share one word, a byte each, and the two bytes left over pad the record to a
    // multiple of four. 'Q' and '1' give 0x3151, which is stored with the Q first.
    add(kSmallText, {x, y, 2, kBytesWithoutBox, kAdvancedMode, 0, 0, first | second << 8});
  }
  Value finish() {
    // The last word of this record repeats its length, 8 + 3 * 4 = 20. Whatever is added later
    // would stand behind the end.
    add(kEnd, {0, 16, 20});
    return script::string(bytes_, plugin::kBytes);
  }

 private:
  std::string bytes_;
};

Value makeChart() {
  Metafile chart;
  const int heights[] = {90, 140, 120, 210};
  for (int i = 0; i < 4; ++i) {
    chart.selectBrush(i < 3 ? Metafile::kSolid : Metafile::kHatched, kBlue);
    // Here y grows downwards, so a bar stands on 230 and rises by its height: the last one reaches
    // from 230 up to 20. Bars are 35 wide with gaps of 15, and the label is centred at 28.
    chart.add(Metafile::kRectangle, {10 + 50 * i, 230 - heights[i], 45 + 50 * i, 230});
    chart.addLabel(28 + 50 * i, 236, 'Q', static_cast<char>('1' + i));
  }
  chart.selectBrush(Metafile::kSolid, kOrange);
  // A pie runs counterclockwise between the rays through its last two points. This one goes from
  // straight up round to the lower right, about 246 degrees. The second pie has the same rays in
  // reverse and fills the rest, moved 6 to the right and 4 up.
  chart.add(Metafile::kPie, {230, 50, 390, 210, 310, 0, 400, 170});
  chart.selectBrush(Metafile::kSolid, kPaper);
  chart.add(Metafile::kPie, {236, 46, 396, 206, 406, 166, 316, 0});
  return chart.finish();
}

}  // namespace

void drawPictures(Tour& tour) {
  const Value& pdf = tour.pdf;
  constexpr int kColumns = 720, kRows = 480;
  const Value picture = makePicture(kColumns, kRows);
  tour.section(695, "Compressed as JPEG");
  pdf.call("SetCompressionFilter", cfJPEG);
  pdf.call("SetJPEGQuality", 90);
  // A width of 483 gives a height of 483 * 480 / 720 = 322. The handle lets the same stored
  // picture be placed again below.
  const Value handle = pdf.call("InsertPicture", picture, kLeft, 355.0, kWidth, kWidth * kRows / kColumns);

  tour.section(315, "Placed again, stored once; and without loss, through a mask");
  for (const double x : {kLeft, kLeft + 130}) {
    for (const double y : {110.0, 200.0}) pdf.call("PlaceImage", handle, x, y, 120.0, 80.0);
  }
  // The filter holds for pictures inserted from now on, so the copies above remain JPEG.
  pdf.call("SetCompressionFilter", cfFlate);
  pdf.call("InsertPicture", picture, makeRoundMask(kColumns, kRows), 310.0, 110.0, 255.0, 170.0);
}

void drawMetafiles(Tour& tour) {
  const Value& pdf = tour.pdf;
  // A height of 0 leaves it to follow from the width: the chart of 400 by 260 becomes about 314
  // high at 483.
  constexpr double kInProportion = 0;
  const Value chart = makeChart();
  tour.section(695, "An enhanced metafile");
  pdf.call("InsertMetafileEx", chart, kLeft, 365.0, kWidth, kInProportion);

  tour.section(315, "Smaller, and a part of it enlarged");
  pdf.call("InsertMetafileEx", chart, kLeft, 110.0, 230.0, kInProportion);
  const Value view = tour.host.create("VidudiRectVeva");
  // The part is given in pixels of the metafile, 115 by 90, and holds the last two bars with their
  // labels. At 210 wide it is drawn at about 1.8 times its size, while the whole chart beside it
  // is at 0.575.
  view.set("Left", 100);
  view.set("Top", 170);
  view.set("Right", 215);
  view.set("Bottom", 260);
  pdf.call("SetMetaConvFlags", mfClipView);
  pdf.call("InsertMetafileExtEx", chart, view, kRight - 210, 100.0, 210.0, kInProportion);
}

}  // namespace tour
