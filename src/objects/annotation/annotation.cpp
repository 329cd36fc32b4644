/*
 * Writes annotations as PDF dictionaries and names the objects they refer to. WriteObject writes
 * the entries common to all kinds, passes the open dictionary to the writeKeys of the class for
 * the rest, and closes it. VisitParts must cover what these entries refer to where the document
 * does not reach it otherwise. The points of a markup stay as they were given: MoveTo remembers
 * the rectangle they were drawn for, and Placed maps them from there to the present one.
 */
#include "objects/annotation/annotation.h"

#include <utility>

#include "foundation/errors.h"
#include "objects/annotation/kinds.h"
#include "objects/core/standard_names.h"
#include "objects/layer/oc_group.h"
#include "objects/navigation/action.h"
#include "objects/navigation/file_name.h"
#include "objects/page/page.h"

namespace Vidudi {
namespace {

bool isUsed(const DEDIRO::CBaseObject* object) { return object && object->IsInUse(); }

template <class Numbers>
Numbers moved(Numbers points, const DEDIRO::Matrix& move) {
  using Number = typename Numbers::value_type;
  // The numbers are pairs of x and y. An odd one at the end stays as it is, and an empty list is
  // left alone.
  for (size_t i = 0; i + 1 < points.size(); i += 2) {
    const auto [x, y] = move.apply(static_cast<double>(points[i]), static_cast<double>(points[i + 1]));
    points[i] = static_cast<Number>(x);
    points[i + 1] = static_cast<Number>(y);
  }
  return points;
}

}  // namespace

std::string_view HighlightName(int32_t mode) {
  if (mode == hmInvert) return {};
  // Values out of range get the name of hmNone, so the table is never read outside its bounds.
  const bool isKnown = mode > hmNone && mode < std::ssize(kHighlightModes);
  return kHighlightModes[isKnown ? mode : hmNone];
}

int32_t CPDFBaseAnnot::WriteObject(ObjectWriter& writer) {
  if (!isComplete()) return kUnknownError;
  ObjectDict keys(writer, GetNumber());
  if (const std::string_view subtype = kindOf(type).subtype; !subtype.empty()) keys.Name("/Subtype", subtype);
  keys.Reals("/Rect", rect);
  if (flags > 0) keys.Int("/F", flags);
  if (IsLink() || highlightMode != hmNone) keys.Name("/H", HighlightName(highlightMode));
  keys.Real("/CA", opacity, 1);
  keys.Text("/NM", name);
  keys.Ref("/OC", optionalContent);
  if (structParent >= 0) keys.Int("/StructParent", structParent);
  writeKeys(keys);
  return keys.End();
}

void CPDFBaseAnnot::VisitParts(const PartVisitor& visit) {
  // The entries of a link include no appearance, so one set on a link is passed over here too.
  if (!IsLink()) visit(appearance);
  visit(optionalContent);
}

void CPDFBaseAnnot::writeBorder(KeyWriter& keys) const {
  if (type == atText) return;
  if (IsLink()) return writeLinkBorder(keys);
  // The colour of a free text is its background and says nothing about a border. A dashed border
  // counts as seen without a colour.
  const bool hasOwnColor = color != NO_COLOR && type != atFreeText;
  const bool isSeen = border.width > 0 && (hasOwnColor || border.style == bsDashed);
  if (border.isStated || isSeen) border.WriteStyle(keys);
}

void CPDFBaseAnnot::writeLinkBorder(KeyWriter& keys) const {
  if (!border.isStated) return;
  // A dash pattern fits into the "/Border" array itself. A dashed border without one, another
  // style or a colour needs the separate style entry.
  const bool hasPattern = border.style == bsDashed && !border.dashPattern.empty();
  DEDIRO::CStream& out = keys.Raw("/Border");
  out.Printf("[0 0 %f", static_cast<double>(border.width));
  if (hasPattern) keys.Reals("", border.dashPattern);
  out.Write("]");
  const bool hasStyle = border.style != bsSolid || color != NO_COLOR;
  if (hasStyle && !hasPattern) border.WriteStyle(keys);
}

void CPDFLinkAnnot::VisitParts(const PartVisitor& visit) {
  CPDFBaseAnnot::VisitParts(visit);
  visit(action);
  if (type == atPageLink) visit(uriAction);
}

void CPDFLinkAnnot::writeKeys(KeyWriter& keys) const {
  writeBorder(keys);
  if (border.width > 0) keys.Color("/C", color);
  if (type == atPageLink) return writePageTarget(keys);

  SubDict launch = keys.Dict("/A");
  if (type == atWebLink) {
    launch.Name("/S", "/URI");
    launch.String("/URI", target);
  } else {
    launch.Name("/S", "/Launch");
    WriteFileSpec(launch, DEDIRO::TDualString(target, true));
    launch.Bool("/NewWindow", true);
  }
  launch.Ref("/Next", action);
}

void CPDFLinkAnnot::writePageTarget(KeyWriter& keys) const {
  keys.Ref("/PA", uriAction);
  // The order decides: a used action comes before a named destination, and that before a plain
  // one. A named destination no longer in use writes nothing and does not fall back to `dest`. The
  // default destination is written only if there is no usable uriAction either.
  if (isUsed(action)) {
    keys.Ref("/A", action);
  } else if (namedDest) {
    if (namedDest->IsInUse()) keys.Text("/Dest", namedDest->name);
  } else if (dest || !isUsed(uriAction)) {
    dest.value_or(CPDFDestination()).Write("/Dest", keys);
  }
}

void CPDFAnnotation::MoveTo(const Box& newRect) {
  // Only the first move is remembered. After moves from A to B and on to C the points are mapped
  // straight from A to C, so nothing adds up or gets lost in between.
  if (!drawnFor_) drawnFor_ = rect;
  rect = newRect;
}

std::vector<float> CPDFAnnotation::Placed(std::vector<float> points) const {
  return drawnFor_ ? moved(std::move(points), matrixBetween(*drawnFor_, rect)) : points;
}

std::array<double, 4> CPDFAnnotation::Placed(std::array<double, 4> points) const {
  return drawnFor_ ? moved(points, matrixBetween(*drawnFor_, rect)) : points;
}

void CPDFAnnotation::writeKeys(KeyWriter& keys) const {
  writeBorder(keys);
  keys.Color("/C", color);
  keys.Ref("/P", page);
  keys.Text("/T", author);
  keys.Text("/Subj", subject);
  keys.Text("/Contents", contents);
  keys.Text("/RC", richContents);
  keys.Text("/CreationDate", creationDate);
  // A date that was set wins; kinds that are dated otherwise get the time of writing.
  keys.Text("/M", modDate.empty() && kindOf(type).isDated ? keys.writer().writeDate : modDate);
  keys.Ref("/Popup", popup);
  keys.DictIfAny("/AP").Ref("/N", appearance);
  // The reply type means something only beside "/IRT", so both are left out together.
  if (!isUsed(inReplyTo)) return;
  keys.Ref("/IRT", inReplyTo);
  if (replyGroup) keys.Name("/RT", "/Group");
}

// Does not call the version of the base class, so author, dates and appearance are not written.
// WriteObject has made sure of the parent through isComplete.
void CPDFPopupAnnot::writeKeys(KeyWriter& keys) const {
  keys.Bool("/Open", open);
  keys.Color("/C", color);
  keys.Text("/Contents", contents);
  keys.Ref("/Parent", parent);
}

}  // namespace Vidudi
