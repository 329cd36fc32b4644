/*
 * Creates links and reads, changes and finds their targets. The creators share beginLink for
 * colour, highlight and border, then set a destination or a target and let finishAnnot give the
 * handle. Reading, changing and searching all ask targetOf whether the target is the link's own
 * string or the text of its URI action, so they agree on where it is kept.
 */
#include "interactive/annotations/links.h"

#include <algorithm>

#include "foundation/text/caller_text.h"
#include "foundation/text/encoding.h"
#include "interactive/checks.h"
#include "interactive/forms/fields/field_create.h"
#include "objects/navigation/url.h"

namespace Vidudi {
namespace {

CPDFLinkAnnot& beginLink(Context& context, const AnnotPlace& place, int32_t type) {
  const TGraphicState& state = context.doc.gState;
  const uint32_t color = strokeColorAsRGB(context);
  // The colour space matters only if a border would show: with NO_COLOR or a line width of 0 any
  // passes. The check precedes beginAnnot, so a refusal adds no annotation.
  require(color == NO_COLOR || state.lineWidth <= 0 || fillsWithRGB(context), kOnlyRGBColors);
  auto& link = beginAnnot<CPDFLinkAnnot>(context, place, type);
  link.highlightMode = context.doc.annotations->linkHighlightMode;
  link.color = color;
  link.border.style = context.settings.forms->borderStyle;
  link.border.SetDashPattern(state.dash);
  return link;
}

// Where a link has its target: in itself, or in its action. Neither for other annotations.
struct TargetPlace {
  std::string* own = nullptr;
  DEDIRO::TDualString* ofAction = nullptr;
};

TargetPlace targetOf(CPDFBaseAnnot& annotation) {
  auto* link = dynamic_cast<CPDFLinkAnnot*>(&annotation);
  if (!link) return {};
  if (link->type != atPageLink) return {.own = &link->target};
  if (link->action && link->action->type == atURI) return {.ofAction = &link->action->text};
  return {};
}

// Null when the link has none. Only an imported address can be UTF-16, which PDF does not allow there.
const std::string* targetText(const TargetPlace& place) {
  if (place.own || !place.ofAction) return place.own;
  // The text is converted in place, because the result must point to bytes that outlive this call.
  // Even a search through a const Document can therefore rewrite an action's text.
  if (place.ofAction->isUnicode()) place.ofAction->AssignAnsi(urlBytes(place.ofAction->unicode()), true);
  return &place.ofAction->ansi();
}

}  // namespace

int32_t createPageLink(Context& context, const AnnotPlace& place, const CPDFDestination& dest) {
  CPDFLinkAnnot& link = beginLink(context, place, atPageLink);
  link.dest = dest;
  return finishAnnot(context, link);
}

int32_t createNamedLink(Context& context, const AnnotPlace& place, const CPDFNamedDest& dest) {
  CPDFLinkAnnot& link = beginLink(context, place, atPageLink);
  // Only the address is kept, so the named destination must stay where it is as long as the link
  // uses it.
  link.namedDest = &dest;
  return finishAnnot(context, link);
}

int32_t createTargetLink(Context& context, const AnnotPlace& place, int32_t type, std::string_view target) {
  CPDFLinkAnnot& link = beginLink(context, place, type);
  link.target = target;
  return finishAnnot(context, link);
}

const char* linkTarget(CPDFBaseAnnot& annotation) {
  const std::string* target = targetText(targetOf(annotation));
  // An annotation without a place for a target is an error, whereas a place that is empty gives
  // null.
  require(target, kInvalidHandle);
  return target->empty() ? nullptr : target->c_str();
}

void changeLinkTarget(CPDFBaseAnnot& annotation, std::string_view target) {
  const auto [own, ofAction] = targetOf(annotation);
  require(own || ofAction, kInvalidHandle);
  if (own) {
    *own = annotation.type == atWebLink ? urlBytes(target) : std::string(DEDIRO::withoutMark(target));
  } else {
    ofAction->AssignAnsi(urlBytes(target), true);
  }
}

int32_t findLink(const Document& doc, std::string_view target) {
  // An empty search would otherwise match the first link whose target is empty.
  if (target.empty()) return -1;
  // An imported address may have other letters than ASCII, and scripts ask for files in WinAnsi.
  const std::string forms[] = {std::string(DEDIRO::withoutMark(target)), urlBytes(target),
                               DEDIRO::UnicodeToUTF8(DEDIRO::TDualString(target).toUnicode())};
  for (const auto& annotation : doc.annotations->annots) {
    if (!annotation->IsInUse() || !annotation->IsLink()) continue;
    const std::string* own = targetText(targetOf(*annotation));
    if (own && std::ranges::count(forms, *own) > 0) return annotation->handle;
  }
  return -1;
}

}  // namespace Vidudi
