/*
 * Creates the fields of the form on the open page, in the order of their handles. A create
 * function first gets the page and runs its checks, which throw, and only then links the field
 * into the tree, so that a refused call does not leave half a field. After that the field takes
 * its rectangle, colours and border from the graphics state and the form settings as they are at
 * that moment, and last come the settings of its kind. What all widgets of one field share is
 * written to its owner, the rest to the new widget itself.
 */
#include "interactive/forms/fields/field_create.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "content/canvas.h"
#include "content/fonts/form_fonts.h"
#include "content/marks/annotation_tags.h"
#include "document/state/annotations.h"
#include "document/state/forms.h"
#include "interactive/forms/fields/field_access.h"
#include "interactive/forms/fields/field_tree.h"
#include "interactive/forms/fields/field_values.h"

namespace Vidudi {
namespace {

using DEDIRO::CDrvException;

constexpr double kSmallestField = 4;
constexpr double kSmallestButton = 5;
constexpr double kSmallestFontSize = 1.01;  // below it the size is automatic

// No active font is fine, as the field then gets a font in another way. Only a chosen font with
// another code page is refused.
void checkCodePage(const Context& context) {
  const DRV_FONT::IFont* font = context.doc.gState.font;
  require(!font || font->GetCodePage() == cp1252, kFieldNeedsCodePage1252);
}

// The limit applies to the caller's units, before the page matrix is applied. NaN as a width or
// height fails the first test, because every comparison with it is false. One test of the sum is
// enough for the rest: an infinite or NaN part makes the sum infinite or NaN as well. The colour
// space is checked here because InitFieldDefaults stores it with all three colours of the field.
void checkSizeAndColors(const Context& context, const FieldPlace& place, double smallest) {
  require(place.size.width >= smallest && place.size.height >= smallest, kFieldTooSmall);
  require(std::isfinite(place.x + place.y + place.size.width + place.size.height), kInvalidValue);
  const int32_t space = context.doc.gState.fillColor.kind;
  require(space == esDeviceRGB || space == esDeviceCMYK || space == esDeviceGray, kInvalidColorSpace);
}

// InsertFieldObj answers with a handle or an error code. The code becomes an exception here, so
// the lookup only ever sees a handle that was just given out.
CPDFField& insertField(Context& context, int32_t type, const FieldPlace& place, CPDFPage* page) {
  FormState& forms = *context.doc.forms;
  return *forms.FindField(DEDIRO::throwIfFailed(InsertFieldObj(forms, type, place.name, place.parent, page)));
}

// Sets the field up from the current state. It does not add the field to the page's list, which is
// why a radio group can use it too.
void InitFieldDefaults(Context& context, CPDFField& field, CPDFPage& page, const FieldPlace& place) {
  const FormSettings& settings = *context.settings.forms;
  const TGraphicState& state = context.doc.gState;
  field.page = &page;
  field.rect = CalcFieldRect(openWriter(context).GetPageMatrix(), place.x, place.y, place.size);
  field.rotate = page.rotate;
  field.rotateCoords = state.pageCoords;
  field.backColor = settings.backColor;
  field.borderColor = settings.borderColor;
  field.textColor = settings.textColor;
  // The colours of the settings carry no space of their own, so they are read in the space of the
  // current fill colour.
  field.backColorSpace = field.borderColorSpace = field.textColorSpace = state.fillColor.kind;
  // Width and colour have to be set before isStated is derived from them. A width of 1 with colour
  // 0 is stated; a width of 0, or NO_COLOR, is not.
  field.border.width = state.lineWidth;
  field.border.style = settings.borderStyle;
  // Some viewers draw even the usual border only where its style is stated.
  field.border.isStated = field.border.width > 0 && field.borderColor != NO_COLOR;
}

// Zero stands for automatic. With a font, 12 stays 12 and 1 becomes 0; without a font the result
// is 0 whatever the size.
double activeFontSize(const Context& context) {
  const TGraphicState& state = context.doc.gState;
  return state.font && state.fontSize >= kSmallestFontSize ? state.fontSize : 0;
}

// Without an active font, a further widget takes the font its owner already has. That can still be
// none, hence the test before SetInUse.
void takeActiveFont(Context& context, CPDFField& field) {
  const DRV_FONT::IFont* font = context.doc.gState.font;
  field.font = font ? formFontLike(context, *font) : ownerOf(field).font;
  if (field.font) field.font->SetInUse();
  field.fontSize = activeFontSize(context);
}

// In the font ZapfDingbats.
char CheckBoxStyleChar(int32_t style) {
  // Style 2 gives '5'. Styles such as -1 or 9 lie outside the nine characters and fall back to
  // '4'; the range is tested before the cast to an unsigned index.
  constexpr std::string_view kCharacters = "4l5678unH";  // by cc constant
  return style >= 0 && style < std::ssize(kCharacters) ? kCharacters[static_cast<size_t>(style)]
                                                       : kCharacters[0];
}

}  // namespace

// Called first by the create functions, so an XFA form or a missing page is reported before any
// fault in the arguments. A missing canvas and a canvas without a page give the same error.
CPDFPage& pageForField(Context& context) {
  requireEditableForm(context);
  CPDFPage* page = context.doc.canvas ? context.doc.canvas->GetPage() : nullptr;
  if (!page) throw CDrvException(kNoOpenPage);
  return *page;
}

// Tagging comes last, when the field already has its page and rectangle. The result is the new
// widget, which need not be the owner of the shared data: callers go through ownerOf for that.
CPDFField& addWidget(Context& context, CPDFPage& page, int32_t type, const FieldPlace& place) {
  CPDFField& field = insertField(context, type, place, &page);
  page.AddField(field);
  InitFieldDefaults(context, field, page, place);
  field.structParent = tagAnnotation(context, field, page);
  return field;
}

CPDFField& createButton(Context& context, const FieldPlace& place, DEDIRO::TDualString caption) {
  CPDFPage& page = pageForField(context);
  checkCodePage(context);
  require(!place.name.empty(), kEmptyFieldName);
  checkSizeAndColors(context, place, kSmallestButton);
  // The cast relies on ftButton fields being CPDFButton objects, the type that holds the caption.
  auto& button = static_cast<CPDFButton&>(addWidget(context, page, ftButton, place));
  button.caption = std::move(caption);
  takeActiveFont(context, button);
  return button;
}

CPDFField& createCheckBox(Context& context, const FieldPlace& place, std::string_view exportValue,
                          bool checked) {
  CPDFPage& page = pageForField(context);
  // A name or a parent is enough. A radio group passes its handle and no name for its buttons.
  require(!place.name.empty() || place.parent >= 0, kEmptyFieldName);
  checkExportValue(exportValue, context.doc.forms->FindField(place.parent));
  checkSizeAndColors(context, place, kSmallestField);
  CPDFField& box = addWidget(context, page, ftCheckBox, place);
  box.SetExpValue(exportValue);
  box.checked = checked;
  box.highlightMode = hmPush;
  box.checkBoxChar = CheckBoxStyleChar(context.settings.forms->checkBoxStyle);
  // The mark has to fit between the borders. A box of 20 by 10 with a border of 1 leaves 10 - 2 =
  // 8: size 8 is kept, 12 becomes 0, which is automatic.
  const double room = std::min(place.size.width, place.size.height) - 2 * box.border.width;
  box.fontSize = activeFontSize(context) <= room ? activeFontSize(context) : 0;
  // Done at the end, when the box has its export value and its state.
  joinCheckBoxes(box);
  return box;
}

CPDFField& createRadioButton(Context& context, const FieldPlace& place, std::string_view exportValue,
                             bool checked) {
  CPDFPage& page = pageForField(context);
  require(!place.name.empty() && !exportValue.empty(), kEmptyFieldName);
  checkSizeAndColors(context, place, kSmallestButton);
  // The group is inserted without a page and is not added to the page's list, since only the check
  // boxes below it are widgets. It still gets the same colours, border and rectangle as its first
  // button.
  CPDFField& radio = insertField(context, ftRadioBtn, place, nullptr);
  InitFieldDefaults(context, radio, page, place);
  radio.data.fieldFlags = ffRadio | ffNoToggleToOff;
  // The empty name and the group's handle make the box a child of the group. The caller gets the
  // group back, not the box.
  createCheckBox(context, {{}, radio.handle, place.x, place.y, place.size}, exportValue, checked);
  return radio;
}

CPDFField& createChoiceField(Context& context, int32_t type, const FieldPlace& place, bool sorted) {
  CPDFPage& page = pageForField(context);
  require(!place.name.empty(), kEmptyFieldName);
  checkCodePage(context);
  checkSizeAndColors(context, place, kSmallestField);
  CPDFField& field = addWidget(context, page, type, place);
  // The flags are added to those of the owner, so another widget of the same field never takes
  // away its sorting.
  if (type == ftComboBox) ownerOf(field).data.fieldFlags |= ffCombo;
  if (sorted) ownerOf(field).data.fieldFlags |= ffSorted;
  takeActiveFont(context, field);
  return field;
}

CPDFField& createTextField(Context& context, const FieldPlace& place, bool multiline, int32_t maxLength) {
  CPDFPage& page = pageForField(context);
  require(!place.name.empty(), kEmptyFieldName);
  checkCodePage(context);
  checkSizeAndColors(context, place, kSmallestField);
  CPDFField& field = addWidget(context, page, ftText, place);
  // The flags are built anew for the whole field, and only ffPassword survives from before: a
  // second widget made with `multiline` false turns off ffMultiline for the first one too.
  int32_t& flags = ownerOf(field).data.fieldFlags;
  // One more widget must not lay a password open.
  flags = (flags & ffPassword) | ffDoNotSpellCheck | (multiline ? ffMultiline : 0);
  // Zero or less leaves the limit of the field as it is.
  if (maxLength > 0) setMaxLength(field, maxLength);
  const DRV_FONT::TextSpacing& spacing = context.doc.gState.spacing;
  field.charSpacing = spacing.character;
  field.wordSpacing = spacing.word;
  field.textScaling = spacing.scaling;
  takeActiveFont(context, field);
  return field;
}

CPDFField& createSignatureField(Context& context, const FieldPlace& place) {
  constexpr double kSmallestSignature = 4;
  CPDFPage& page = pageForField(context);
  require(!place.name.empty(), kEmptyFieldName);
  checkSizeAndColors(context, place, kSmallestSignature);
  CPDFField& field = addWidget(context, page, ftSignature, place);
  FormState& forms = *context.doc.forms;
  // Later signature fields do not replace the first one.
  if (forms.sigField == FormState::kNoField) forms.sigField = field.handle;
  forms.sigFlags |= 1;
  field.highlightMode = context.doc.annotations->linkHighlightMode;
  takeActiveFont(context, field);
  return field;
}

CPDFField& createGroupField(Context& context, std::string_view name, int32_t parent) {
  CPDFPage& page = pageForField(context);
  require(!name.empty(), kEmptyFieldName);
  // The group is made with the open page, but then lets go of it, as it has no widget to show
  // there.
  CPDFField& group = insertField(context, ftGroup, {name, parent, 0, 0, {}}, &page);
  group.page = nullptr;
  return group;
}

}  // namespace Vidudi
