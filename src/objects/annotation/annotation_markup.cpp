/*
 * Turns the fields of each kind of markup annotation into dictionary entries of the PDF. A
 * writeKeys calls that of its base class and adds its own entries to the same KeyWriter; polygons
 * go through the circle's version and so get its border effect and inner colour too. Points pass
 * through Placed on their way out. Kinds that hold a further object refer to it in writeKeys and
 * hand it to the visitor in VisitParts, so both must name the same object.
 */
#include "objects/annotation/annotation_markup.h"

#include <utility>

#include "objects/core/standard_names.h"

namespace Vidudi {
namespace {

// Four zeros mean that the drawing fills the rectangle, and /RD is left out.
void writeDifferences(KeyWriter& keys, const RectDifferences& differences) {
  if (differences != RectDifferences{}) keys.Reals("/RD", differences);
}

}  // namespace

void TBorderEffect::Write(KeyWriter& keys) const {
  if (style != 1) return;
  SubDict effect = keys.Dict("/BE");
  effect.Name("/S", "/C");
  effect.Real("/I", intensity);
}

void CPDFCaretAnnot::writeKeys(KeyWriter& keys) const {
  CPDFAnnotation::writeKeys(keys);
  writeDifferences(keys, rectDiff);
  if (paragraph) keys.Name("/Sy", "/P");
}

void CPDFCircleAnnot::writeKeys(KeyWriter& keys) const {
  CPDFAnnotation::writeKeys(keys);
  writeDifferences(keys, rectDiff);
  keys.Color("/IC", backColor);
  borderEffect.Write(keys);
}

void CPDFPolyLAnnot::writeKeys(KeyWriter& keys) const {
  CPDFCircleAnnot::writeKeys(keys);
  keys.Reals("/Vertices", Placed(vertices));
}

void CPDFLineAnnot::writeKeys(KeyWriter& keys) const {
  CPDFAnnotation::writeKeys(keys);
  keys.Reals("/L", Placed(line));
  keys.Color("/IC", backColor);
  // /LE is an array of two names, so a line with only one ending set is written without either.
  if (startStyle.empty() || endStyle.empty()) return;
  DEDIRO::CStream& out = keys.Raw("/LE[");
  startStyle.Write(out);
  endStyle.Write(out);
  out.Write("]");
}

// The order matters: the points are stored as placed for the old rectangle before drawnFor_ is
// cleared and the new rectangle takes over.
void CPDFHighlightAnnot::Enclose(const std::array<double, 4>& newRect) {
  quadPoints = Placed(std::move(quadPoints));
  drawnFor_.reset();
  rect = newRect;
}

void CPDFHighlightAnnot::writeKeys(KeyWriter& keys) const {
  CPDFAnnotation::writeKeys(keys);
  keys.Reals("/QuadPoints", Placed(quadPoints));
}

void CPDFInkAnnot::writeKeys(KeyWriter& keys) const {
  CPDFAnnotation::writeKeys(keys);
  // The empty key makes each stroke a bare inner array, between the brackets that are written
  // here; without strokes the entry is "/InkList[]".
  DEDIRO::CStream& out = keys.Raw("/InkList[");
  for (const std::vector<float>& stroke : strokes) keys.Reals("", Placed(stroke), 2);
  out.Write("]");
}

void CPDFStampAnnot::writeKeys(KeyWriter& keys) const {
  CPDFAnnotation::writeKeys(keys);
  if (stampName.empty()) {
    keys.Name("/Name", kStampNames, stampType);
  } else {
    keys.Name("/Name", stampName);
  }
}

void CPDFTextAnnot::writeKeys(KeyWriter& keys) const {
  CPDFAnnotation::writeKeys(keys);
  // A value outside the table falls back to aiNote, so the index below always fits.
  const bool isKnown = icon >= 0 && icon < std::ssize(kNoteIcons);
  keys.Name("/Name", kNoteIcons[isKnown ? icon : aiNote]);
  // The model is written only along with a state; alone it would say nothing.
  if (state.empty()) return;
  keys.Text("/State", state);
  keys.Text("/StateModel", stateModel);
}

void CPDFFreeTextAnnot::writeKeys(KeyWriter& keys) const {
  CPDFAnnotation::writeKeys(keys);
  writeDifferences(keys, rectDiff);
  borderEffect.Write(keys);
  keys.String("/DA", defaultAppearance);
  keys.Int("/Q", align > taRight ? taLeft : align);  // annotations know no justified text
}

void CPDFFileAttachAnnot::writeKeys(KeyWriter& keys) const {
  CPDFAnnotation::writeKeys(keys);
  keys.Ref("/FS", fileSpec.get());
  keys.Name("/Name", kFileIcons, icon);
}

// The visitor is called even when no file is set, and then gets a null pointer.
void CPDFFileAttachAnnot::VisitParts(const PartVisitor& visit) {
  CPDFAnnotation::VisitParts(visit);
  visit(fileSpec.get());
}

// The class is its own stream: EndWithStream closes the dictionary and takes the samples from this
// same object.
int32_t CPDFSoundStream::WriteObject(ObjectWriter& writer) {
  ObjectDict keys(writer, GetNumber());
  keys.Name("/Type", "/Sound");
  keys.Real("/R", rate);
  keys.Int("/B", bits, 8);
  keys.Int("/C", channels, 1);
  keys.Name("/E", encoding);
  keys.Name("/CO", compression);
  return keys.EndWithStream(*this);
}

void CPDFSoundAnnot::writeKeys(KeyWriter& keys) const {
  CPDFAnnotation::writeKeys(keys);
  keys.Ref("/Sound", &sound);
  keys.Name("/Name", icon);
}

void CPDFSoundAnnot::VisitParts(const PartVisitor& visit) {
  CPDFAnnotation::VisitParts(visit);
  visit(&sound);
}

void CPDFWatermarkAnnot::writeKeys(KeyWriter& keys) const {
  CPDFAnnotation::writeKeys(keys);
  if (!fixedPrint) return;
  SubDict entries = keys.Dict("/FixedPrint");
  entries.Name("/Type", "/FixedPrint");
  if (const auto& m = fixedPrint->matrix) entries.Reals("/Matrix", {m->a, m->b, m->c, m->d, m->e, m->f});
  entries.Real("/H", fixedPrint->horizontal, 0);
  entries.Real("/V", fixedPrint->vertical, 0);
}

// The row of atUnknown in kinds.cpp has an empty subtype, so the imported name is written here,
// ahead of the common entries.
void CPDFUnknownAnnot::writeKeys(KeyWriter& keys) const {
  keys.Name("/Subtype", subtype);
  CPDFAnnotation::writeKeys(keys);
}

}  // namespace Vidudi
