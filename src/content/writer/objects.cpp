// Images, templates and shadings; layers and tags.
#include <string>

#include "content/writer/content_writer.h"
#include "content/writer/operators.h"
#include "foundation/errors.h"
#include "objects/structure/struct_tree.h"

namespace Vidudi {
namespace {

using namespace DEDIRO;

constexpr std::string_view kFieldContent = "/Tx BMC\n";

}  // namespace

CStream& CContentWriter::BeginOperators() {
  Flush();
  CommitClip();
  applyPaintState(out_, false, false);
  return out_;
}

void CContentWriter::PlaceXObject(const Matrix& matrix, std::string_view name, bool isStencil, bool) {
  BeginOperators();
  if (isStencil) applyPaintState(out_, true, false);
  const bool isTagged = openImplicitTag(btFigure);
  writeSaveAndMatrix(out_, matrix * matrix_);
  out_.Write(name);
  out_.Write(isTagged ? " Do\nQ\nEMC\n" : " Do\nQ\n");
}

void CContentWriter::PlaceImage(const Matrix& matrix, CBaseResource& image, ImageKind kind) {
  BeginOperators();
  if (kind == ImageKind::Stencil) applyPaintState(out_, true, false);
  const bool isTagged = openImplicitTag(btFigure);
  writeSaveAndMatrix(out_, matrix * matrix_);
  writeNamed(out_, image, isTagged ? " Do\nQ\nEMC\n" : " Do\nQ\n");
}

void CContentWriter::PlaceTemplate(const Matrix& matrix, CPDFPage& form) {
  PlaceTemplateOnPage(matrix * matrix_, form);
}

// A form takes over the graphics state of its place, but was drawn for that of a new page.
void CContentWriter::PlaceTemplateOnPage(const Matrix& matrix, CPDFPage& form, const TColorValue& fill,
                                         const TColorValue& stroke) {
  BeginOperators();
  if (structure_) structure_->PlaceTemplate(form, page_);
  writeSaveAndMatrix(out_, matrix);
  if (!inheritsColors_) {
    writeColor(out_, Side::Stroke, stroke, nullptr);
    writeColor(out_, Side::Fill, fill, nullptr);
  }
  writeLineStyle(out_, {}, emitted_.lineStyle);
  out_.Write("1 w\n0 Tc\n0 Tw\n0 Tr\n100 Tz\n");
  writeNamed(out_, form, " Do\nQ\n");
}

void CContentWriter::PaintShading(CBaseResource& shading) { writeNamed(BeginOperators(), shading, " sh\n"); }

// ---- marked content --------------------------------------------------------------------------------------

void CContentWriter::BeginLayer(CBaseResource& layer) {
  const std::string operation = "/OC" + page_.MakeResName(layer) + " BDC\n";
  Flush();
  CommitClip();
  ++openLayers_;
  out_.Write(operation);
}

int32_t CContentWriter::EndLayer() {
  if (openLayers_ == 0) return kNoOpenLayer;
  Flush();
  CommitClip();
  --openLayers_;
  out_.Write("EMC\n");
  return 0;
}

// What has been drawn so far belongs in front of the mark.
void CContentWriter::finishBeforeTag() {
  if (segments_ > 0) Stroke();
  Flush();
  if (clipPaints_) CommitClip();
}

int32_t CContentWriter::BeginTag(int32_t tag, const StructTexts& texts) {
  if (!structure_) return kNoStructureTree;
  finishBeforeTag();
  if (const int32_t code = structure_->OpenContentTag(page_, tag, texts); code < 0) return code;
  ++openTags_;
  return 0;
}

int32_t CContentWriter::EndTag() {
  if (openTags_ == 0) return kNoOpenTag;
  finishBeforeTag();
  --openTags_;
  out_.Write("EMC\n");
  return 0;
}

bool CContentWriter::openImplicitTag(int32_t tag) {
  return structure_ && openTags_ == 0 && structure_->OpenContentTag(page_, tag) == 0;
}

void CContentWriter::BeginFieldContent() {
  Flush();
  if (!fieldContentOpen_) out_.Write(kFieldContent);
  fieldContentOpen_ = true;
  CommitClip();
}

// ---- the content as a whole ------------------------------------------------------------------------------

void CContentWriter::StartOver() {
  dropPath();
  clip_.Truncate(0);
  text_.Truncate(0);
  decorations_.clear();
  savedStates_.clear();
  clipPaints_ = arrayOpen_ = fieldContentOpen_ = false;
  openTags_ = openLayers_ = 0;
  ResetState();
}

void CContentWriter::CloseContent() {
  Flush();
  RestoreTo(0);
  while (openLayers_ > 0) EndLayer();
  if (!fieldContentOpen_) return;
  fieldContentOpen_ = false;
  if (out_.GetMemSize() == std::ssize(kFieldContent)) return out_.Truncate(0);
  out_.Write("EMC\n");
}

}  // namespace Vidudi
