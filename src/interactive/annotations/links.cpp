#include "interactive/annotations/links.h"

#include "foundation/text/encoding.h"
#include "interactive/actions/scripts.h"
#include "interactive/checks.h"
#include "interactive/forms/fields/field_create.h"
#include "interactive/record_texts.h"
#include "objects/navigation/file_name.h"

namespace Vidudi {
namespace {

CPDFLinkAnnot& beginLink(Context& context, const AnnotPlace& place, int32_t type) {
  const TGraphicState& state = context.doc.gState;
  const uint32_t color = strokeColorAsRGB(context);
  require(color == NO_COLOR || state.lineWidth <= 0 || fillsWithRGB(context), kOnlyRGBColors);
  auto& link = beginAnnot<CPDFLinkAnnot>(context, place, type);
  link.highlightMode = context.doc.annotations->linkHighlightMode;
  link.color = color;
  link.border.style = context.settings.forms->borderStyle;
  link.border.dashPattern = state.dash;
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

// The name of a file is UTF-8 as a rule, but scripts ask for it in WinAnsi.
bool isTarget(const std::string& own, std::string_view wanted) {
  return own == wanted || (own.size() > wanted.size() && fileNameText(own).CompareA(wanted) == 0);
}

}  // namespace

int32_t createPageLink(Context& context, const AnnotPlace& place, const CPDFDestination& dest) {
  CPDFLinkAnnot& link = beginLink(context, place, atPageLink);
  link.dest = dest;
  return finishAnnot(context, link);
}

int32_t createNamedLink(Context& context, const AnnotPlace& place, const CPDFNamedDest& dest) {
  CPDFLinkAnnot& link = beginLink(context, place, atPageLink);
  link.namedDest = &dest;
  return finishAnnot(context, link);
}

int32_t createTargetLink(Context& context, const AnnotPlace& place, int32_t type, std::string_view target) {
  CPDFLinkAnnot& link = beginLink(context, place, type);
  link.target = target;
  return finishAnnot(context, link);
}

std::string urlBytes(std::u16string_view url) {
  if (const DEDIRO::TDualString narrow = narrowedText(url); !narrow.isUnicode()) return narrow.ansi();
  constexpr std::string_view kDigits = "0123456789ABCDEF";
  std::string bytes;
  for (const char each : DEDIRO::UnicodeToUTF8(url)) {
    const auto byte = static_cast<uint8_t>(each);
    if (byte < 0x80) {
      bytes += each;
    } else {
      bytes += {'%', kDigits[byte / 16], kDigits[byte % 16]};
    }
  }
  return bytes;
}

const char* linkTarget(CPDFBaseAnnot& annotation) {
  const auto [own, ofAction] = targetOf(annotation);
  if (own) return own->empty() ? nullptr : own->c_str();
  require(ofAction, kInvalidHandle);
  // Only an imported address can be UTF-16, which PDF does not allow there.
  if (ofAction->isUnicode()) ofAction->AssignAnsi(urlBytes(ofAction->unicode()), true);
  return ansiOrNull(*ofAction);
}

void changeLinkTarget(CPDFBaseAnnot& annotation, std::string_view target) {
  const auto [own, ofAction] = targetOf(annotation);
  require(own || ofAction, kInvalidHandle);
  if (own) {
    *own = target;
  } else {
    ofAction->AssignAnsi(target, true);
  }
}

int32_t findLink(const Document& doc, std::string_view target) {
  if (target.empty()) return -1;
  for (const auto& annotation : doc.annotations->annots) {
    if (!annotation->IsInUse() || !annotation->IsLink()) continue;
    const auto [own, ofAction] = targetOf(*annotation);
    if (own ? isTarget(*own, target) : ofAction && ofAction->CompareA(target) == 0) return annotation->handle;
  }
  return -1;
}

}  // namespace Vidudi
