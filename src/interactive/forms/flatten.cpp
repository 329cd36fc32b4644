/*
 * Turns form fields and annotations into plain page content and then deletes the interactive
 * objects. Both entry points work in two passes: every page is drawn first, and only when that has
 * succeeded are the objects removed. Each page is drawn through a FlatPage, which either places an
 * existing appearance as a template or hands out a canvas on which the widget is drawn from its
 * properties. An exception while drawing ends the first pass and comes back as a fatal code, with
 * the fields or annotations still in place.
 */
#include "interactive/forms/flatten.h"

#include <algorithm>
#include <optional>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "content/canvas.h"
#include "document/removal.h"
#include "document/state/annotations.h"
#include "document/state/catalog.h"
#include "document/state/forms.h"
#include "document/state/structure.h"
#include "interactive/annotations/appearances.h"
#include "interactive/annotations/free_text.h"
#include "interactive/forms/appearance/button_appearance.h"
#include "interactive/forms/appearance/picture_text.h"
#include "interactive/forms/appearance/text_appearance.h"
#include "interactive/forms/fields/field_delete.h"
#include "interactive/forms/fields/field_tree.h"
#include "interactive/forms/fields/field_values.h"
#include "interactive/retire.h"
#include "objects/annotation/kinds.h"
#include "objects/layer/oc_group.h"

namespace Vidudi {
namespace {

// A page that is opened when the first thing is drawn on it.
class FlatPage {
 public:
  FlatPage(Context& context, CPDFPage& page) : context_(context), page_(page) {}

  // What belongs to a layer stays in it.
  template <typename Draw>
  void DrawInLayer(CPDFOCGroup* layer, Draw draw) {
    // Asking for the writer opens the page, so a widget in a layer opens it even if nothing is
    // drawn after all.
    if (layer) writer().BeginLayer(*layer);
    draw();
    if (layer) writer().EndLayer();
  }

  // The colours are those with which the template starts.
  void Place(CPDFPage& appearance, const Box& rect, const TColorValue& fill = {},
             const TColorValue& stroke = {}) {
    // The name is made once per template; later placements use it again.
    if (appearance.GetResName().empty()) appearance.CreateResName("TP", context_.names);
    writer().PlaceTemplateOnPage(CalcAPMatrix(rect, appearance.mediaBox, appearance.matrix), appearance, fill,
                                 stroke);
  }

  template <typename Draw>
  void DrawWidget(const CPDFField& widget, Draw draw) {
    writer().BeginOperators();
    WidgetCanvas canvas(context_, widget, page_);
    draw(canvas);
    canvas.Finish();
  }

 private:
  CContentWriter& writer() {
    // The first call opens the page and sets the graphics state to known values: black for fill
    // and stroke, filled text, no extra spacing, leading or rise, and normal text width. Otherwise
    // settings left by earlier page content could alter what is drawn. Later calls return the
    // writer of the open page.
    if (scope_) return openWriter(context_);
    scope_.emplace(context_, page_);
    openWriter(context_).BeginOperators().Write("0 g\n0 G\n0 Tr\n0 Tc\n0 Tw\n0 Ts\n0 TL\n100 Tz\n");
    return openWriter(context_);
  }

  Context& context_;
  CPDFPage& page_;
  std::optional<DrawingScope> scope_;
};

void PlaceTemplateForFlatten(FlatPage& page, const CPDFField& widget, CPDFPage& appearance) {
  page.Place(appearance, widget.rect, deviceColor(widget.textColor, widget.textColorSpace),
             deviceColor(widget.borderColor, widget.borderColorSpace));
}

void FlattenButton(FlatPage& page, CPDFButton& button) {
  CPDFPage* picture = button.stateAppearances[bsUp].on;
  if (!picture) {
    return page.DrawWidget(button, [&](WidgetCanvas& canvas) {
      drawButton(canvas, button, Press::Up, button.upImage, button.caption);
    });
  }
  DEDIRO::throwIfFailed(picture->LoadContent());
  // An empty picture gives way to the image of the button. If there is none either, nothing is
  // drawn.
  if (picture->content.GetMemSize() == 0) picture = button.upImage;
  if (picture) PlaceTemplateForFlatten(page, button, *picture);
}

// Only an imported box has pictures by now. They may show an outline or a mark of which its properties know
// nothing.
void FlattenCheckBox(const FormState& forms, FlatPage& page, const CPDFField& box) {
  const TStateAppearance& up = box.stateAppearances[bsUp];
  CPDFPage* picture = isOn(box) ? up.on : up.off;
  // The picture has to be the one for the present state. If it is missing, or the form wants its
  // fields drawn anew, the box is drawn from its properties.
  if (picture && !forms.needAppearances) return PlaceTemplateForFlatten(page, box, *picture);
  // An unchecked box without a frame has nothing to show.
  if (!isOn(box) && !hasFrame(box)) return;
  page.DrawWidget(box, [&](WidgetCanvas& canvas) {
    drawCheckBox(canvas, box, Press::Up, isOn(box) ? Mark::On : Mark::Off);
  });
}

// Only the picture has what a script made of the value.
bool showsFormattedValue(const CPDFField& widget) {
  const auto isFormatted = [](const CPDFField& field) {
    return std::ranges::count(field.data.valueEvents, int32_t{oeOnFormat}, &TEventAction::event) > 0;
  };
  if (!isFormatted(widget) && !isFormatted(ownerOf(widget))) return false;
  // The caller must have made sure that there is an appearance; hasValidAppearance does so first.
  DEDIRO::throwIfFailed(widget.appearance->LoadContent());
  const auto content = widget.appearance->content.Contents();
  // BT is the operator that begins a text object in PDF content. A picture without it shows no
  // text of its own and cannot hold the formatted value.
  constexpr std::string_view kBeginText = "BT";
  return std::search(content.begin(), content.end(), kBeginText.begin(), kBeginText.end()) != content.end();
}

// A form that asks viewers to draw its fields anew may have pictures that are blank or show an old value.
bool hasValidAppearance(const FormState& forms, const CPDFField& widget) {
  // Without needAppearances, having a picture is enough. With it, the picture is used only if it
  // shows a formatted value or the text that the field has now.
  if (!widget.appearance || !forms.needAppearances) return widget.appearance;
  return showsFormattedValue(widget) ||
         showsText(*widget.appearance, shownText(widget, WithoutValue::Nothing));
}

void flattenVariableText(Context& context, FlatPage& page, CPDFField& widget) {
  if (hasValidAppearance(*context.doc.forms, widget))
    return PlaceTemplateForFlatten(page, widget, *widget.appearance);
  settleValue(widget);
  // A picture that was turned down above means that the field had an appearance, so an empty value
  // stays empty. Without any picture the default value may stand in.
  const std::u16string text =
      drawnText(context, widget, widget.appearance ? WithoutValue::Nothing : WithoutValue::DefaultValue);
  if (text.empty() && !hasFrame(widget)) return;
  page.DrawWidget(widget, [&](WidgetCanvas& canvas) {
    drawVariableText(canvas, widget, PrepareFieldFont(context, widget, canvas.Size(), text), text);
  });
}

void flattenField(Context& context, FlatPage& page, CPDFField& widget) {
  switch (widget.fieldType) {
    case ftButton:
      return FlattenButton(page, static_cast<CPDFButton&>(widget));
    case ftCheckBox:
      return FlattenCheckBox(*context.doc.forms, page, widget);
    case ftComboBox:
    case ftListBox:
    case ftText:
      return flattenVariableText(context, page, widget);
    // Other kinds, such as groups, have nothing to draw.
    default:
      return;
  }
}

// Returns whether the page has a signature field.
bool flattenFields(Context& context, CPDFPage& target) {
  FlatPage page(context, target);
  bool hasSignature = false;
  for (DEDIRO::CBaseObject* object : target.fields) {
    auto& widget = static_cast<CPDFField&>(*object);
    if (!widget.IsInUse()) continue;
    // Signature fields are not drawn, because they may outlive the form. They lose their actions
    // and value events, and the caller learns that there is one.
    if (widget.fieldType == ftSignature) {
      hasSignature = true;
      widget.action = nullptr;
      widget.addActions.clear();
      widget.data.valueEvents.clear();
    } else if ((widget.annotFlags & afPrint) && !(widget.annotFlags & afHidden)) {
      page.DrawInLayer(widget.optionalContent, [&] { flattenField(context, page, widget); });
    }
  }
  target.actions.clear();
  return hasSignature;
}

bool isKept(const CPDFBaseAnnot& annotation, uint32_t flags) {
  if (!(flags & affMarkupAnnots)) return false;
  return kindOf(annotation.type).isOpened;
}

bool isSeen(const CPDFBaseAnnot& annotation, uint32_t flags) {
  // No picture or the hidden flag rules an annotation out. Otherwise the print flag is enough; one
  // without it is drawn only if affUseViewState is given and afNoView is not set. This decides the
  // drawing alone: removeAnnots also takes away those that were not drawn.
  if (!annotation.IsInUse() || !annotation.appearance || (annotation.flags & afHidden)) return false;
  return (annotation.flags & afPrint) || ((flags & affUseViewState) && !(annotation.flags & afNoView));
}

// An imported free text or mark may leave its drawing to the viewer. Without a picture it would be lost.
void drawMissingPictures(Context& context) {
  for (const auto& annotation : context.doc.annotations->annots) {
    if (!annotation->IsInUse() || annotation->appearance) continue;
    // Free texts are only marked here and get their pictures in the one call after the loop, while
    // marks are drawn at once.
    if (auto* text = dynamic_cast<CPDFFreeTextAnnot*>(annotation.get())) text->needsAppearance = true;
    if (auto* mark = dynamic_cast<CPDFHighlightAnnot*>(annotation.get())) {
      // A mark without a colour gets one before it is drawn: yellow for a highlight, black for the
      // other kinds.
      if (mark->color == NO_COLOR) mark->color = mark->type == atHighlight ? PDF_YELLOW : PDF_BLACK;
      HighlightAnnotQuads(context, *mark);
    }
  }
  createFreeTextAppearances(context);
}

void drawAnnots(Context& context, CPDFPage& target, uint32_t flags) {
  FlatPage page(context, target);
  for (DEDIRO::CBaseObject* object : target.annots) {
    const auto& annotation = static_cast<const CPDFBaseAnnot&>(*object);
    if (isKept(annotation, flags) || !isSeen(annotation, flags) || annotation.type == atPopUp) continue;
    page.DrawInLayer(annotation.optionalContent,
                     [&] { page.Place(*annotation.appearance, annotation.rect); });
  }
}

void removeAnnots(CPDFPage& page, uint32_t flags) {
  // The list of the page is emptied as a whole, so the annotations that stay are collected first
  // and added again in their old order.
  std::vector<CPDFBaseAnnot*> kept;
  for (DEDIRO::CBaseObject* object : page.annots) {
    auto& annotation = static_cast<CPDFBaseAnnot&>(*object);
    if (isKept(annotation, flags)) {
      kept.push_back(&annotation);
      continue;
    }
    removeAnnotation(annotation);
  }
  page.annots.Clear();
  for (CPDFBaseAnnot* annotation : kept) page.AddAnnot(*annotation);
}

}  // namespace

int32_t flattenForm(Context& context, Signatures signatures) {
  Document& doc = context.doc;
  if (doc.forms->fields.empty()) return 0;
  // Pages are opened one after another below, which cannot be done while the caller has one open.
  if (doc.canvas) return kPageIsOpen;
  if (!context.HasDocument()) return kNoDocument;
  doc.structure->DeleteTree();
  bool hasSignature = false;
  const int32_t code = codeOf([&] {
    for (const auto& page : doc.pages) hasSignature |= flattenFields(context, *page);
  });
  if (code < 0) return asFatal(code);  // some fields would be there twice

  // Signatures survive only if the caller wants them and a page has one in use; otherwise the
  // whole form goes.
  if (hasSignature && signatures == Signatures::Keep) {
    deleteAllButSignatures(doc);
  } else {
    deleteAcroForm(doc);
  }
  // Scripts, document actions and the open action go in both cases, even when signatures are kept.
  retireAll(doc, doc.catalog->javaScripts);
  doc.catalog->actions.clear();
  doc.catalog->openAction = nullptr;
  return 0;
}

int32_t flattenAnnots(Context& context, uint32_t flags) {
  Document& doc = context.doc;
  if (doc.canvas) return kPageIsOpen;
  doc.structure->DeleteTree();
  drawMissingPictures(context);
  // All are drawn first: several pages may list one annotation.
  const int32_t code = codeOf([&] {
    for (const auto& page : doc.pages) drawAnnots(context, *page, flags);
  });
  if (code < 0) return asFatal(code);  // some annotations would be there twice
  for (const auto& page : doc.pages) removeAnnots(*page, flags);
  auto& annotations = doc.annotations->annots;
  // Counts in the list of the document and not page by page, so an annotation listed by several
  // pages counts once. The list itself is retired only when nothing in it is in use.
  const auto remaining = std::ranges::count_if(annotations, &CPDFBaseAnnot::IsInUse);
  if (remaining == 0) retireAll(doc, annotations);
  return static_cast<int32_t>(remaining);
}

}  // namespace Vidudi
