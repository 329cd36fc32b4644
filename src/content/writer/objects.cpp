// Images, templates and shadings; layers and tags.
#include <algorithm>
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

// Places images, forms and shadings in the page content and keeps the list of the layers and tags
// that are open in it. Text, decorations and clips wait in buffers of the writer, so a method here
// first sends them to the output and then writes its own operators behind them. The list marks_
// matches the marks that still need an "EMC"; implicit tags are not in it, since the code that
// opens one closes it at once. KeepMarks, CloseContent and ContinueMarks together carry open marks
// over to other content.
bool isTag(const OpenMark& mark) { return !mark.layer; }

}  // namespace

// Text comes before the clip, as it was drawn before the clip was set. Without fills or strokes,
// only the extended graphics state is brought up to date.
CStream& CContentWriter::BeginOperators() {
  Flush();
  CommitClip();
  applyPaintState(out_, false, false);
  return out_;
}

void CContentWriter::PlaceImage(const Matrix& matrix, CBaseResource& image, ImageKind kind) {
  BeginOperators();
  // A stencil has no colours of its own and is painted in the fill colour.
  if (kind == ImageKind::Stencil) applyPaintState(out_, true, false);
  const bool isTagged = openImplicitTag(btFigure);
  writeSaveAndMatrix(out_, matrix * matrix_);
  writeNamed(out_, image, isTagged ? " Do\nQ\nEMC\n" : " Do\nQ\n");
}

void CContentWriter::PlaceTemplate(const Matrix& matrix, CPDFPage& form, const Box* visiblePart) {
  beginTemplate(matrix * matrix_, form, {}, {});
  if (visiblePart) {
    const auto [left, bottom, right, top] = *visiblePart;
    // Written behind the "cm", so the box is in the form's own coordinates. A box of 10, 20, 110,
    // 70 becomes "10 20 100 50 re", and the "Q" ends this clip.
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

// Does not record what it writes in emitted_. Around a template the "Q" brings the former values
// back, so emitted_ stays right.
void CContentWriter::WriteInitialState(const TColorValue& fill, const TColorValue& stroke) {
  if (!inheritsColors_) {
    writeColor(out_, Side::Stroke, stroke, nullptr);
    writeColor(out_, Side::Fill, fill, nullptr);
  }
  writeLineStyle(out_, {}, emitted_.lineStyle);
  out_.Write("1 w\n0 Tc\n0 Tw\n0 Tr\n100 Tz\n");
}

// "sh" fills the whole current clip, so a waiting clip has to be in the output first.
void CContentWriter::PaintShading(CBaseResource& shading) { writeNamed(BeginOperators(), shading, " sh\n"); }

// ---- marked content --------------------------------------------------------------------------------------

void CContentWriter::BeginLayer(CBaseResource& layer) {
  const std::string operation = "/OC" + page_.MakeResName(layer) + " BDC\n";
  Flush();
  CommitClip();
  marks_.push_back({.layer = &layer});
  out_.Write(operation);
}

// False when no such mark is open.
bool CContentWriter::closeMark(bool isLayer) {
  const auto last = std::find_if(marks_.rbegin(), marks_.rend(),
                                 [&](const OpenMark& mark) { return isTag(mark) != isLayer; });
  if (last == marks_.rend()) return false;
  // base() points one element behind a reverse iterator, hence the step with next.
  marks_.erase(std::next(last).base());
  return true;
}

int32_t CContentWriter::EndLayer() {
  if (!closeMark(true)) return kNoOpenLayer;
  Flush();
  CommitClip();
  out_.Write("EMC\n");
  return 0;
}

CPDFStructTreeRoot* CContentWriter::structureTree() const {
  return structure_ ? structure_->tree.get() : nullptr;
}

// What has been drawn so far belongs in front of the mark.
void CContentWriter::finishBeforeTag() {
  // Marked content must not begin or end between the building of a path and its painting.
  if (segments_ > 0) Stroke();
  Flush();
  endLine();
  if (clipPaints_) CommitClip();
}

bool CContentWriter::HasOpenTag() const { return std::ranges::any_of(marks_, isTag); }

int32_t CContentWriter::BeginTag(int32_t tag, const StructTexts& texts) {
  return openTag(tag, texts, nullptr);
}

int32_t CContentWriter::openTag(int32_t tag, const StructTexts& texts, CPDFStructElem* element) {
  if (!structureTree()) return kNoStructureTree;
  finishBeforeTag();
  CommitClip();  // its "q" must not come inside of the tag and its "Q" behind it
  if (const int32_t code = structureTree()->OpenContentTag(page_, tag, texts, &element); code < 0)
    return code;
  marks_.push_back({.tag = tag, .element = element});
  return 0;
}

int32_t CContentWriter::EndTag() {
  if (!HasOpenTag()) return kNoOpenTag;
  // The tag must still be in the list here. Otherwise waiting text would find no open tag and get
  // an implicit one.
  finishBeforeTag();
  closeMark(false);
  out_.Write("EMC\n");
  return 0;
}

// True obliges the caller to write the "EMC".
bool CContentWriter::openImplicitTag(int32_t tag) {
  return structureTree() && !HasOpenTag() && structureTree()->OpenContentTag(page_, tag) == 0;
}

// The caller owns the list, which stays empty until CloseContent fills it. If the caller has let
// go of it by then, nothing is copied.
std::shared_ptr<const OpenMarks> CContentWriter::KeepMarks() {
  const auto kept = std::make_shared<OpenMarks>();
  keptMarks_ = kept;
  return kept;
}

void CContentWriter::ContinueMarks(const OpenMarks& marks) {
  if (!marks_.empty()) return;
  for (const OpenMark& mark : marks) {
    if (mark.layer) {
      BeginLayer(*mark.layer);
    } else {
      openTag(mark.tag, {}, mark.element);
    }
  }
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
  marks_.clear();
  ResetState();
}

void CContentWriter::CloseContent() {
  Flush();
  RestoreTo(0);
  // Copied before the loop below empties the list.
  if (const auto kept = keptMarks_.lock()) *kept = marks_;
  for (; !marks_.empty(); marks_.pop_back()) out_.Write("EMC\n");
}

}  // namespace Vidudi
