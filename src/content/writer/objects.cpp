// Images, templates, shadings and layers.
#include "content/writer/content_writer.h"
#include "foundation/errors.h"

namespace Vidudi {
namespace {

using namespace DEDIRO;

// A template begins with black, lines of width 1 and plain text.
constexpr std::string_view kTemplateState = "0 G\n0 g\n1 w\n0 Tc\n0 Tw\n0 Tr\n100 Tz\n";

}  // namespace

void CContentWriter::PlaceXObject(const Matrix& matrix, std::string_view name, bool isStencil, bool isImage) {
  flush();
  commitClip();
  if (isStencil) applyFillState(out_, state_);
  const Matrix m = matrix * matrix_;
  out_.Printf("q\n%f %f %f %f %f %f cm\n", m.a, m.b, m.c, m.d, m.e, m.f);
  if (!isImage) out_.Write(kTemplateState);
  out_.Write(name);
  out_.Write(" Do\nQ\n");
}

int32_t CContentWriter::PaintShading(CBaseResource& shading) {
  if (const int32_t code = page_.AddResource(shading); code < 0) return code;
  flush();
  commitClip();
  out_.Write(shading.UseResName());
  out_.Write(" sh\n");
  return 0;
}

int32_t CContentWriter::BeginLayer(CBaseResource& layer) {
  if (const int32_t code = page_.AddResource(layer); code < 0) return code;
  flush();
  commitClip();
  ++openLayers_;
  out_.Write("/OC");
  out_.Write(layer.UseName());
  out_.Write(" BDC\n");
  return 0;
}

int32_t CContentWriter::EndLayer() {
  if (openLayers_ == 0) return kNoOpenLayer;
  flush();
  commitClip();
  --openLayers_;
  out_.Write("EMC\n");
  return 0;
}

}  // namespace Vidudi
