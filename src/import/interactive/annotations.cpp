#include "import/interactive/annotations.h"

#include <memory>
#include <optional>
#include <utility>

#include "document/context.h"
#include "document/state/annotations.h"
#include "import/file/keys.h"
#include "import/file/streams.h"
#include "import/interactive/annotation_kinds.h"
#include "import/interactive/default_appearance.h"
#include "import/interactive/fields.h"
#include "import/interactive/layers.h"
#include "import/interactive/look.h"
#include "objects/form/field.h"

namespace Vidudi {
namespace {

void readRichContents(const Value& value, CPDFAnnotation& annotation) {
  if (value.Get(annotation.richContents) || !value.IsDict()) return;
  const DEDIRO::Bytes text = decodeStream(value.AsDict());
  annotation.richContents = decodeTextString({text.data(), text.data() + text.size()});
}

constexpr KeyRow<CPDFBaseAnnot> kCommonKeys[] = {
    {"/CA", into<&CPDFBaseAnnot::opacity>},
    {"/F", into<&CPDFBaseAnnot::flags>},
    {"/M", into<&CPDFBaseAnnot::modDate>},
    {"/NM", into<&CPDFBaseAnnot::name>},
    {"/StructParent", into<&CPDFBaseAnnot::structParent>},
};

constexpr KeyRow<CPDFAnnotation> kMarkupKeys[] = {
    {"/Contents", ansiInto<&CPDFAnnotation::contents>},
    {"/CreationDate", into<&CPDFAnnotation::creationDate>},
    {"/RC", readRichContents},
    {"/Subj", ansiInto<&CPDFAnnotation::subject>},
    {"/T", ansiInto<&CPDFAnnotation::author>},
};

void readCommonKeys(Import& import, const Dict& dict, CPDFBaseAnnot& annotation) {
  readKeys(dict, annotation, kCommonKeys);
  annotation.rect = readAnnotRect(import, dict["/Rect"]).value_or(Box{});
  annotation.color = readAnnotColor(dict["/C"]);
  annotation.border = readBorder(import, dict);
  annotation.highlightMode = readHighlightMode(dict["/H"]);
  if (annotation.IsLink() && annotation.highlightMode == hmPushUpd) annotation.highlightMode = hmPush;
  annotation.optionalContent = readOptionalContent(import, dict["/OC"]);
}

void readMarkupKeys(Import& import, const Dict& dict, CPDFAnnotation& annotation) {
  readKeys(dict, annotation, kMarkupKeys);
  annotation.replyGroup = dict["/RT"].IsName("/Group");
  annotation.appearance = readAppearance(import, dict, "/N");
}

// Only a whole annotation gets a handle.
void addToPage(Import& import, const Value& source, std::unique_ptr<CPDFBaseAnnot> made) {
  CPDFBaseAnnot& annotation = *made;
  annotation.handle = addTo(import.context.doc.annotations->annots, std::move(made));
  annotation.page = import.targetPage;
  annotation.page->AddAnnot(annotation);
  import.map.Set<CPDFBaseAnnot>(source, &annotation);
}

void readPopupAnnot(Import& import, const Value& value, CPDFAnnotation& parent) {
  const Dict dict = value.AsDict();
  const std::optional<Box> rect = readAnnotRect(import, dict["/Rect"]);
  if (!rect) return;
  auto made = std::make_unique<CPDFPopupAnnot>(kNoHandleYet);
  CPDFPopupAnnot& popup = *made;
  popup.parent = &parent;
  popup.rect = *rect;
  dict["/F"].Get(popup.flags);
  popup.contents = dict["/Contents"].AnsiText();
  popup.open = dict["/Open"].IsTrue();
  addToPage(import, value, std::move(made));
  parent.popup = &popup;
}

void readAnnot(Import& import, const Value& value) {
  const Dict dict = value.AsDict();
  if (dict["/Subtype"].IsName("/Widget")) return readWidgetAnnot(import, dict);
  std::unique_ptr<CPDFBaseAnnot> annotation = readAnnotKind(import, dict);
  if (!annotation) return;
  readCommonKeys(import, dict, *annotation);
  auto* markup = dynamic_cast<CPDFAnnotation*>(annotation.get());
  if (markup) readMarkupKeys(import, dict, *markup);
  addToPage(import, value, std::move(annotation));
  if (markup) readPopupAnnot(import, dict["/Popup"], *markup);
}

template <class T>
T* findInUse(const Import& import, const Value& value) {
  T* known = import.map.Find<T>(value);
  return known && known->IsInUse() ? known : nullptr;
}

// An annotation that several pages list is imported once.
bool attachKnown(Import& import, const Value& value) {
  CPDFPage& page = *import.targetPage;
  if (CPDFBaseAnnot* annotation = findInUse<CPDFBaseAnnot>(import, value)) {
    page.AddAnnot(*annotation);
    return true;
  }
  CPDFField* field = findInUse<CPDFField>(import, value);
  if (!field || !field->page) return false;
  page.AddField(*field);
  return true;
}

// No annotation may answer itself, however long the way round.
bool mayAnswer(const CPDFAnnotation& reply, const CPDFAnnotation* asked) {
  constexpr int kLongestThread = 1000;
  for (int steps = 0; asked && asked != &reply && steps < kLongestThread; ++steps) asked = asked->inReplyTo;
  return !asked;
}

void linkReply(const Import& import, const Value& value) {
  auto* reply = dynamic_cast<CPDFAnnotation*>(findInUse<CPDFBaseAnnot>(import, value));
  if (!reply) return;
  auto* asked = dynamic_cast<CPDFAnnotation*>(findInUse<CPDFBaseAnnot>(import, value["/IRT"]));
  if (asked && mayAnswer(*reply, asked)) reply->inReplyTo = asked;
}

}  // namespace

void importPageAnnots(Import& import, const Value& annots) {
  if (!import.Wants(ifAllAnnots | ifFormFields) || !annots.IsArray()) return;
  readAcroForm(import);
  const Array list = annots.AsArray();
  for (const Value& value : list) {
    if (!attachKnown(import, value)) reportFailure(import, [&] { readAnnot(import, value); });
  }
  for (const Value& value : list) linkReply(import, value);
}

void forgetPageAnnots(Import& import) {
  ObjectMap& map = import.map;
  map.Clear<CPDFBaseAnnot>();
  map.Clear<CPDFField>();
  map.Clear<CPDFAction>();
}

}  // namespace Vidudi
