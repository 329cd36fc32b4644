/*
 * Places a loaded and scaled metafile on the open canvas. insertMetafile builds a matrix from
 * picture pixels to the page, then has the picture write its operators between q and Q. Unless
 * mfFullScale is set, that matrix goes out as a cm operator. The writer's position is noted first,
 * so a failure can cut the content back to it.
 */
#include "metafile/insert.h"

#include "content/canvas.h"
#include "metafile/geometry/clip_region.h"
#include "metafile/playback/output.h"

namespace Vidudi {

using DEDIRO::Matrix;

namespace {

// From the pixels of the picture to the caller's coordinates.
Matrix placingOf(const CEMF& picture, double x, double y, bool isTopDown) {
  const TIntRect bounds = picture.GetBounds();
  const double sx = picture.GetScaleX();
  const double sy = isTopDown ? picture.GetScaleY() : -picture.GetScaleY();
  // Rows of the picture run downwards, so with bottom-up coordinates the first row lies at y plus
  // the height: y 100 and height 50 put it at 150.
  const double top = isTopDown ? y : y + picture.GetHeight();
  return {sx, 0, 0, sy, x - bounds.Left * sx, top - bounds.Top * sy};
}

}  // namespace

void checkMetafileCanvas(Context& context) {
  openWriter(context);
  if (context.doc.gState.fillColor.kind > esDeviceGray) throw DEDIRO::CDrvException(kInvalidColorSpace);
}

int32_t insertMetafile(Context& context, const CEMF& picture, double x, double y) {
  CContentWriter& writer = openWriter(context);
  const Matrix& toPage = writer.GetPageMatrix();
  const Matrix m = placingOf(picture, x, y, context.doc.gState.pageCoords == pcTopDown) * toPage;
  const uint32_t flags = context.settings.metafile->flags;
  if (!(flags & mfFullScale) && !emf::isInvertibleAsWritten(m)) return kInvalidValue;

  DEDIRO::CStream& out = writer.BeginOperators();
  const int64_t start = out.GetMemPos();
  const int32_t result = codeOf([&] {
    out.Write("q\n");
    if (flags & mfClipView) {
      CClipRegion box;
      // The box uses toPage, not m, because its path is written before cm takes effect.
      box.SetTransformedRect({x, y, x + picture.GetWidth(), y + picture.GetHeight()}, toPage);
      box.WriteClipPath(out);
    }
    if (!(flags & mfFullScale)) out.PrintfMem("%f %f %f %f %f %f cm\n", m.a, m.b, m.c, m.d, m.e, m.f);
    picture.Convert(context, *context.doc.canvas, m);
    out.Write("Q\n");
    return out.GetError();
  });
  // This removes the opening q too, so no unbalanced q is left behind.
  if (result < 0) out.Truncate(start);
  return result;
}

}  // namespace Vidudi
