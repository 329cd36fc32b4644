// TEMFOutput: writes the operators of a drawing into the content of a page, and registers the resources that
// they name.
//
// It remembers what is in effect there and writes only what changes. At first it knows nothing: the page may
// have left any colour or dash behind. Runs of text share one text object until something else is drawn.
// Paths and lengths are in the coordinates of the output, colours are RGB.
#pragma once

#include <cstdint>
#include <optional>
#include <span>
#include <string_view>
#include <vector>

#include "foundation/stream.h"
#include "metafile/geometry/path_buffer.h"
#include "metafile/playback/dc_state.h"
#include "objects/color/color_operator.h"
#include "objects/core/object.h"
#include "objects/page/page.h"

namespace Vidudi::emf {

// A colour, unless there is a pattern.
struct Ink {
  uint32_t color = kBlack;
  DEDIRO::CBaseResource* pattern = nullptr;
  // Under the pattern. It is painted in one piece: where the cells of a pattern meet, readers leave seams.
  std::optional<uint32_t> background = {};

  Ink Below() const { return background ? Ink{*background} : *this; }
  bool operator==(const Ink&) const = default;
};

struct LineStyle {
  Ink ink;
  double width = 1;
  LineCap cap = LineCap::Butt;
  LineJoin join = LineJoin::Miter;
  double miterLimit = 10;
  std::vector<double> dash = {};

  LineStyle Below() const {
    LineStyle below = *this;
    below.ink = ink.Below();
    return below;
  }
};

// What can be seen of a drawing.
enum class Marks { None, OutsidePicture, InPicture };

// The numbers are those of PDF.
enum class TextMode : int32_t { Fill, Stroke, FillAndStroke, Clip = 7 };

struct TextStyle {
  DEDIRO::CBaseResource* font = nullptr;
  double size = 0;
  double scaling = 100;
  double characterSpacing = 0;
  TextMode mode = TextMode::Fill;
  Ink fill = {};
  LineStyle outline = {};
};

// Readers refuse a matrix that cannot be inverted, and that goes by the decimals that are written.
bool isInvertibleAsWritten(const Matrix& matrix);

class TEMFOutput {
 public:
  enum class BlackAndWhite { AsGray, AsColors };

  // `colorKind` is the device space that colours are written in.
  TEMFOutput(CPDFPage& page, int32_t colorKind, BlackAndWhite blackAndWhite, const TBounds& picture = {})
      : page_(page),
        out_(page.content),
        colorKind_(colorKind),
        blackAndWhite_(blackAndWhite),
        picture_(picture) {}

  Marks GetMarks() const { return marks_; }

  void Fill(const CPathBuffer& path, const Ink& ink, InsideRule rule);
  void Stroke(const CPathBuffer& path, const LineStyle& style);
  // These two close the last subpath.
  void Outline(const CPathBuffer& path, const LineStyle& style);
  void FillAndOutline(const CPathBuffer& path, const Ink& ink, InsideRule rule, const LineStyle& style);

  // `codes` is the inside of a TJ array without its first "(" and last ")".
  void ShowText(const TextStyle& style, const Matrix& matrix, std::string_view codes);
  void EndText();

  // `stencilColor` is for an image mask, `opacity` a graphics state.
  void PlaceImage(DEDIRO::CBaseResource& image, const Matrix& matrix, std::optional<uint32_t> stencilColor,
                  DEDIRO::CBaseResource* opacity = nullptr);
  void PaintShading(DEDIRO::CBaseResource& shading, const CPathBuffer& area);

  // Each level is a "q". Those that clip for the device context carry the number of its clip.
  void SaveState(uint64_t clipNumber = 0);
  void RestoreState();
  void RestoreAll();
  size_t Depth() const { return saved_.size(); }
  uint64_t ClipNumber() const { return written_.clipNumber; }
  void Clip(const CClipRegion& region);

 private:
  struct WrittenState {
    std::optional<Ink> fill, stroke;
    std::optional<std::vector<double>> dash;
    std::optional<LineCap> cap;
    std::optional<LineJoin> join;
    std::optional<double> lineWidth, miterLimit;
    std::optional<TextMode> textMode;
    std::optional<double> scaling, characterSpacing, wordSpacing;
    DEDIRO::CBaseResource* font = nullptr;
    double fontSize = 0;
    uint64_t clipNumber = 0;
  };

  void mark(std::span<const Point> points);
  const char* nameOf(DEDIRO::CBaseResource& resource) { return page_.MakeResName(resource).c_str(); }
  void writeInk(const Ink& ink, Paint paint);
  void writeColor(uint32_t color, Paint paint);
  void writeLineState(const LineStyle& style);
  void writeTextState(const TextStyle& style);

  CPDFPage& page_;
  DEDIRO::CStream& out_;
  const int32_t colorKind_;
  const BlackAndWhite blackAndWhite_;
  const TBounds picture_;
  Marks marks_ = Marks::None;
  WrittenState written_;
  std::vector<WrittenState> saved_;
  bool isInText_ = false;
};

}  // namespace Vidudi::emf
