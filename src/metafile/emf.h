// CEMF: one enhanced metafile on its way into the content of a page.
//
//   CEMF picture(settings);
//   picture.LoadFromFile("chart.emf");
//   picture.CalcScaling(200, 0, nullptr);   // 200 wide, as high as that makes it
//   picture.Convert(context, page, placing);
//
// The drawing comes out in the pixels of the device that it was recorded on, y growing downwards; the caller
// places it with a matrix. Failures are thrown as CDrvException. A damaged record is none: it is left out, or
// ends the picture.
#pragma once

#include <cstdint>
#include <span>

#include "foundation/math/matrix.h"
#include "foundation/stream.h"
#include "metafile/playback/record.h"
#include "metafile/state.h"
#include "objects/page/page.h"
#include "public/records/metafile.h"

namespace Vidudi {

class Context;

class CEMF {
 public:
  enum class Extent { Header, Whole };

  explicit CEMF(const MetafileSettings& settings) : settings_(settings) {}

  void LoadFromFile(const char* path, Extent extent = Extent::Whole);
  // The bytes must outlive the converter.
  void LoadFromBuffer(std::span<const uint8_t> bytes);

  // A side of 0 follows from the other one; -1, and 0 for both, stand for a unit to the pixel. With a view,
  // that part of the picture gets the size.
  void CalcScaling(double width, double height, const TIntRect* view);

  TIntRect GetBounds() const;
  double GetWidth() const { return size_.x; }
  double GetHeight() const { return size_.y; }
  double GetScaleX() const { return scale_.x; }
  double GetScaleY() const { return scale_.y; }

  // `placing` takes the pixels of the picture to the page. With mfFullScale it goes into every coordinate;
  // otherwise it must be in force already.
  void Convert(Context& context, CPDFPage& page, const DEDIRO::Matrix& placing) const;

 private:
  emf::Rect CalcBounds() const;

  const MetafileSettings settings_;
  DEDIRO::CStream file_;
  emf::Record data_{{}};
  emf::Rect bounds_;
  DEDIRO::Point size_{1, 1}, scale_{1, 1};
};

}  // namespace Vidudi
