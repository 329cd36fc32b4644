// Images, templates and shadings; layers and tags.
#include <atomic>
#include <string>

#include "content/writer/content_writer.h"
#include "content/writer/operators.h"
#include "document/state/structure.h"
#include "foundation/errors.h"
#include "objects/structure/struct_tree.h"

namespace Vidudi {
namespace {

using namespace DEDIRO;

}  // namespace

CStream& CContentWriter::BeginOperators() {
  Flush();
  CommitClip();
  applyPaintState(out_, false, false);
  return out_;
}

void CContentWriter::PlaceImage(const Matrix& matrix, CBaseResource& image, ImageKind kind) {
  BeginOperators();
  if (kind == ImageKind::Stencil) applyPaintState(out_, true, false);
  const bool isTagged = openImplicitTag(btFigure);
  writeSaveAndMatrix(out_, matrix * matrix_);
  writeNamed(out_, image, isTagged ? " Do\nQ\nEMC\n" : " Do\nQ\n");
}

void CContentWriter::PlaceTemplate(const Matrix& matrix, CPDFPage& form, const Box* visiblePart) {
  beginTemplate(matrix * matrix_, form, {}, {});
  if (visiblePart) {
    const auto [left, bottom, right, top] = *visiblePart;
    writeOperator(out_, kAllDecimals, "re\nW n\n", left, bottom, right - left, top - bottom);
  }
  writeNamed(out_, form, " Do\nQ\n");
}

void CContentWriter::PlaceTemplateOnPage(const Matrix& matrix, CPDFPage& form, const TColorValue& fill,
                                         const TColorValue& stroke) {
  beginTemplate(matrix, form, fill, stroke);
  writeNamed(out_, form, " Do\nQ\n");
}

// A form takes over the graphics state of its place, but was drawn for that of a new page.
void CContentWriter::beginTemplate(const Matrix& matrix, CPDFPage& form, const TColorValue& fill,
                                   const TColorValue& stroke) {
  BeginOperators();
  if (structureTree()) structureTree()->PlaceTemplate(form, page_);
  writeSaveAndMatrix(out_, matrix);
  WriteInitialState(fill, stroke);
}

void CContentWriter::WriteInitialState(const TColorValue& fill, const TColorValue& stroke) {
  if (!inheritsColors_) {
    writeColor(out_, Side::Stroke, stroke, nullptr);
    writeColor(out_, Side::Fill, fill, nullptr);
  }
  writeLineStyle(out_, {}, emitted_.lineStyle);
  out_.Write("1 w\n0 Tc\n0 Tw\n0 Tr\n100 Tz\n");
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

CPDFStructTreeRoot* CContentWriter::structureTree() const {
  return structure_ ? structure_->tree.get() : nullptr;
}

// What has been drawn so far belongs in front of the mark.
void CContentWriter::finishBeforeTag() {
  if (segments_ > 0) Stroke();
  Flush();
  endLine();
  if (clipPaints_) CommitClip();
}

int32_t CContentWriter::BeginTag(int32_t tag, const StructTexts& texts) {
  if (!structureTree()) return kNoStructureTree;
  finishBeforeTag();
  CommitClip();  // its "q" must not come inside of the tag and its "Q" behind it
  if (const int32_t code = structureTree()->OpenContentTag(page_, tag, texts); code < 0) return code;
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
  return structureTree() && openTags_ == 0 && structureTree()->OpenContentTag(page_, tag) == 0;
}

// ---- the content as a whole ------------------------------------------------------------------------------

// Content that somebody else has written may stop in the middle of a line.
void CContentWriter::endLine() {
  const auto content = out_.Contents();
  if (!content.empty() && content.back() != '\n') out_.Write("\n");
}

void CContentWriter::BeginEdition() {
  static std::atomic<uint64_t> last = 0;
  edition_ = ++last;
}

void CContentWriter::StartOver() {
  BeginEdition();
  dropPath();
  clip_.Truncate(0);
  text_.Truncate(0);
  decorations_.clear();
  savedStates_.clear();
  clipPaints_ = arrayOpen_ = false;
  openTags_ = openLayers_ = 0;
  ResetState();
}

void CContentWriter::CloseContent() {
  Flush();
  RestoreTo(0);
  while (openLayers_ > 0) EndLayer();
}

}  // namespace Vidudi
