/*
 * Brings the annotations and form fields of a document into the shape that a conformance check
 * demands, and finds those whose appearance cannot be read. The PDF/A steps delete, alter or
 * refuse objects by their kind and flags and note the colours they use. The appearances are read
 * through a pass that the caller supplies and that remembers its answers. Counts gather in the
 * check and are reported later, while what cannot be mended is thrown as an exception. Lost fields
 * have to be noted before the form is flattened.
 */
#include "conformance/annotations.h"

#include <unordered_map>
#include <utility>
#include <vector>

#include "conformance/actions.h"
#include "document/state/forms.h"
#include "interactive/annotations/properties.h"
#include "interactive/forms/appearance/frames.h"
#include "interactive/forms/appearance/text_appearance.h"
#include "interactive/forms/fields/field_delete.h"
#include "interactive/forms/fields/field_tree.h"
#include "interactive/forms/fields/field_values.h"
#include "interpreter/analysis/analysis.h"
#include "objects/annotation/annotation_markup.h"
#include "objects/annotation/kinds.h"

namespace Vidudi {
namespace {

using DEDIRO::CDrvException;

constexpr int32_t kNoPicture = -1;
constexpr int32_t kHidingFlags = afInvisible | afHidden | afNoView;

// A copy, since the list of the page may change.
template <class Object>
std::vector<Object*> listOf(const PageObjects& objects) {
  // The cast is unchecked, so the caller has to name the type that the list really holds.
  std::vector<Object*> list;
  for (DEDIRO::CBaseObject* object : objects) list.push_back(static_cast<Object*>(object));
  return list;
}

// An invisible annotation is not prohibited by that flag alone, since prepareAnnotation clears it
// in those that stay.
bool isProhibited(const CPDFBaseAnnot& annotation) {
  const InArchive rule = kindOf(annotation.type).inArchive;
  return (annotation.flags & (afHidden | afNoView)) || rule == InArchive::Forbidden ||
         (rule == InArchive::WithPicture && !annotation.appearance);
}

// A space that is neither RGB nor CMYK counts as gray. NO_COLOR adds nothing, as nothing is
// painted with it.
void noteColor(Check& check, uint32_t color, int32_t space = esDeviceRGB) {
  if (color == NO_COLOR) return;
  check.stats.colorUsage |= space == esDeviceRGB ? cuRGBSpace : space == esDeviceCMYK ? cuCMYKSpace : cuGray;
}

void setPrintFlag(Check& check, int32_t& flags) {
  // Only a flag that was missing is counted, so the warning gives the number of real changes.
  if (!(flags & afPrint)) ++check.stats.printFlagsSet;
  flags |= afPrint;
}

void prepareLink(Check& check, CPDFLinkAnnot& link) {
  // Without a border the colour is never painted, and noting it could ask for an output intent
  // that nothing needs.
  if (link.border.width > 0) noteColor(check, link.color);
  // Both chains are handled before the results are combined. Calls placed inside the || would skip
  // the second one whenever the first had been dropped.
  const bool lostAction = dropForbiddenChain(check, link.action);
  const bool lostAlternate = dropForbiddenChain(check, link.uriAction);
  // A link that has nothing else would lead to the first page.
  if ((lostAction || lostAlternate) && !link.dest) link.dest = {.page = CPDFDestination::kLostPage};
}

// Its entries from after PDF 1.4 go.
void prepareComment(Check& check, CPDFAnnotation& comment) {
  // The length is measured after the conversion to PDF text, not in the stored form, and a text
  // that is too long ends the conversion instead of being cut.
  if (comment.contents.toPDFText().size() > kLongestPDFString) throw CDrvException(kWrongStringLength);
  comment.richContents.Clear();
  comment.inReplyTo = nullptr;
  noteColor(check, comment.color);
  noteColor(check, comment.backColor);
  if (auto* shape = dynamic_cast<CPDFCircleAnnot*>(&comment)) {
    shape->borderEffect = {};
    shape->rectDiff = {};
  } else if (auto* text = dynamic_cast<CPDFFreeTextAnnot*>(&comment)) {
    text->borderEffect = {};
    text->rectDiff = {};
  } else if (auto* note = dynamic_cast<CPDFTextAnnot*>(&comment)) {
    note->flags |= afNoRotate | afNoZoom;
    note->state.Clear();
    note->stateModel.Clear();
  }
}

void prepareAnnotation(Check& check, CPDFBaseAnnot& annotation) {
  // This comes before the test for refused kinds, so a hidden annotation of such a kind is
  // deleted, while a visible one stops the conversion. Nothing may touch the annotation once it is
  // deleted.
  if (isProhibited(annotation)) {
    const bool isAction = annotation.type == atFileLink;  // it does nothing but launch a file
    ++(isAction ? check.stats.deletedActions : check.stats.prohibitedAnnots);
    return deleteAnnotation(check.context.doc, annotation);
  }
  if (kindOf(annotation.type).inArchive == InArchive::Refused) throw CDrvException(kHas3DAnnotations);
  annotation.flags &= ~afInvisible;
  annotation.opacity = 1;
  setPrintFlag(check, annotation.flags);
  if (auto* link = dynamic_cast<CPDFLinkAnnot*>(&annotation)) prepareLink(check, *link);
  if (auto* comment = dynamic_cast<CPDFAnnotation*>(&annotation)) prepareComment(check, *comment);
}

void prepareSignatureField(Check& check, CPDFField& field) {
  setPrintFlag(check, field.annotFlags);
  field.annotFlags &= ~kHidingFlags;
  // Counted before the lists are cleared: two additional actions, one value event and an action of
  // its own add 4.
  check.stats.deletedActions +=
      static_cast<uint32_t>(field.addActions.size() + field.data.valueEvents.size()) + (field.action ? 1 : 0);
  field.action = nullptr;
  field.addActions.clear();
  field.data.valueEvents.clear();
  noteColor(check, field.backColor, field.backColorSpace);
  noteColor(check, field.borderColor, field.borderColorSpace);
  noteColor(check, field.textColor, field.textColorSpace);
}

// Collects the images of a button, the plain appearance and the on and off pictures of each state,
// without the nulls. One picture may be listed twice, which costs little because the pass
// remembers its answer.
std::vector<CPDFPage*> appearancesOf(const CPDFField& field) {
  std::vector<CPDFPage*> pictures;
  if (const auto* button = dynamic_cast<const CPDFButton*>(&field)) {
    pictures = {button->upImage, button->downImage, button->rolloverImage};
  }
  pictures.push_back(field.appearance);
  for (const TStateAppearance& state : field.stateAppearances)
    pictures.insert(pictures.end(), {state.on, state.off});
  std::erase(pictures, nullptr);
  return pictures;
}

// The picture that the field has in its present state; may be null.
CPDFPage* pictureOf(const CPDFField& field) {
  const TStateAppearance& up = field.stateAppearances[bsUp];
  if (field.fieldType == ftButton) return up.on;
  if (field.fieldType == ftCheckBox) return isOn(field) ? up.on : up.off;
  return field.appearance;
}

// A text, a selection or a mark.
bool hasValue(const CPDFField& field) {
  if (field.fieldType == ftButton) return false;
  if (field.fieldType == ftCheckBox) return isOn(field);
  // The selection is looked up on the owner of the field, not on the field itself.
  return !textInEffect(field, &TFieldData::value).empty() || firstSelected(ownerOf(field));
}

// What a viewer that draws the field anew puts inside the frame without a value.
bool hasContent(const CPDFField& field) {
  if (const auto* button = dynamic_cast<const CPDFButton*>(&field)) {
    return !button->caption.empty() || button->upImage;
  }
  if (field.fieldType == ftCheckBox) return false;
  // The default value counts only when the field has no appearance yet.
  return !shownText(field, field.appearance ? WithoutValue::Nothing : WithoutValue::DefaultValue).empty();
}

// Whether a reader sees anything of the field. Some viewers show its value whatever its picture paints. Most
// fields of a blank form are known by what the page has around them. Where a viewer may draw a new picture,
// it goes by the other entries of the field.
bool showsAnything(const Check& check, const CPDFField& field, const ContentPass& paintsAnything) {
  if (hasValue(field)) return true;
  CPDFPage* picture = pictureOf(field);
  // The result has three cases. Above 0 the picture paints, and the field is seen. At 0 it is
  // blank, and the field counts only when the form asks for new appearances. Below 0 the picture
  // is absent or could not be read, so a viewer may draw one, and the frame and content decide.
  const int32_t paints = picture ? paintsAnything(*picture) : kNoPicture;
  const bool isDrawnAnew = paints < 0 || check.context.doc.forms->needAppearances;
  return paints > 0 || (isDrawnAnew && (hasFrame(field) || hasContent(field)));
}

// The first code of damage, or 0.
int32_t findDamage(const Check& check, const std::vector<CPDFPage*>& appearances, const ContentPass& read) {
  for (CPDFPage* appearance : appearances) {
    const int32_t code = read(*appearance);
    // Asked before the code is judged, so a stop takes precedence over a failed reading.
    check.EndIfStopped();
    if (code < 0) return code;
  }
  return 0;
}

}  // namespace

ContentPass onceForEach(ContentPass read) {
  // The answers live inside the returned function, keyed by the address of the content. Each new
  // pass therefore starts without any, and the contents have to outlive it.
  return [read = std::move(read),
          answers = std::unordered_map<const CPDFPage*, int32_t>()](CPDFPage& content) mutable {
    const auto known = answers.find(&content);
    if (known != answers.end()) return known->second;
    const int32_t code = codeOf([&] { return read(content); });
    // Lack of memory says nothing about the content, so it is thrown on and not remembered as
    // damage.
    if (errorNumber(code) == errorNumber(kOutOfMemory)) throw CDrvException(code);
    answers[&content] = code;
    return code;
  };
}

void PrepareAnnotationsPDFA(Check& check, CPDFPage& page) {
  for (CPDFBaseAnnot* annotation : listOf<CPDFBaseAnnot>(page.annots)) {
    // Tested when its turn comes, not when the list is made, because handling one annotation may
    // change others.
    if (annotation->IsInUse()) prepareAnnotation(check, *annotation);
  }
}

void prepareFieldsPDFA(Check& check) {
  FormState& forms = *check.context.doc.forms;
  forms.needAppearances = false;
  size_t hidden = 0;
  for (const auto& field : forms.fields) {
    if (!field->IsInUse()) continue;
    // Groups are passed over only when the form has been flattened. Without that option a group is
    // refused like any other field that is not a signature.
    const bool holdsOthers = field->fieldType == ftGroup && check.Has(coFlattenFormFields);
    if (holdsOthers) continue;
    if (field->fieldType != ftSignature) throw CDrvException(kHasFormFields);
    // Has to be counted before the field is prepared, which clears these flags.
    if (field->annotFlags & kHidingFlags) ++hidden;
    prepareSignatureField(check, *field);
  }
  if (hidden > 0) check.context.Warn(kSignaturesMadeVisible, hidden);
}

void noteLostFields(Check& check) {
  const ContentPass paints =
      onceForEach([&](CPDFPage& picture) { return paintsAnything(check.context, picture); });
  for (const auto& page : check.context.doc.pages) {
    for (const CPDFField* field : listOf<CPDFField>(page->fields)) {
      const bool isSeen = field->IsInUse() && !(field->annotFlags & (afHidden | afNoView));
      // Signature fields survive flattening and others are drawn if they print. A text field with
      // a value but no print flag is therefore seen on screen and then lost.
      const bool isDrawn = field->fieldType == ftSignature || (field->annotFlags & afPrint);
      if (isSeen && !isDrawn && showsAnything(check, *field, paints)) ++check.lostFields;
    }
  }
}

void readAppearances(Check& check, CPDFPage& page, const ContentPass& read) {
  for (CPDFBaseAnnot* annotation : listOf<CPDFBaseAnnot>(page.annots)) {
    // Links are left out, whatever appearance they have.
    const bool isDrawn = annotation->IsInUse() && annotation->appearance && !annotation->IsLink();
    if (!isDrawn || findDamage(check, {annotation->appearance}, read) == 0) continue;
    ++check.stats.damagedAnnots;
    deleteAnnotation(check.context.doc, *annotation);
  }
  for (CPDFField* field : listOf<CPDFField>(page.fields)) {
    const int32_t damage = field->IsInUse() ? findDamage(check, appearancesOf(*field), read) : 0;
    if (damage == 0) continue;
    // A failure here ends a PDF/A conversion, whereas a damaged annotation above is merely deleted
    // under both conversions.
    if (check.IsForPDFA()) throw CDrvException(damage);
    ++check.stats.damagedAnnots;
    deleteField(check.context.doc, *field);
  }
}

}  // namespace Vidudi
