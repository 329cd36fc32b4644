/*
 * Brings the annotations of one input page onto the target page. Each wanted entry of /Annots is
 * first looked up in the importer's map, and one that is found there is shared with this page if
 * the scale allows it. Otherwise it is rebuilt: first the entries of its kind, then the common
 * ones, then those of markup annotations, and only then does it get its handle, its page and its
 * place in the map. Links between replies are set in a pass of their own after that, because an
 * annotation may answer one that is listed behind it.
 */
#include "import/interactive/annotations.h"

#include <memory>
#include <optional>
#include <unordered_map>
#include <utility>
#include <vector>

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
  // Rich text is a string, which Get takes, or a stream, which is decoded below. Anything else
  // leaves the member as it was.
  if (value.Get(annotation.richContents) || !value.IsDict()) return;
  annotation.richContents = decodeTextStream(value.AsDict());
}

constexpr KeyRow<CPDFBaseAnnot> kCommonKeys[] = {
    {"/CA", into<&CPDFBaseAnnot::opacity>},
    {"/F", into<&CPDFBaseAnnot::flags>},
    {"/M", into<&CPDFBaseAnnot::modDate>},
    {"/NM", ansiInto<&CPDFBaseAnnot::name>},
    {"/StructParent", into<&CPDFBaseAnnot::structParent>},
};

constexpr KeyRow<CPDFAnnotation> kMarkupKeys[] = {
    {"/Contents", ansiInto<&CPDFAnnotation::contents>},
    {"/CreationDate", into<&CPDFAnnotation::creationDate>},
    {"/RC", readRichContents},
    {"/Subj", ansiInto<&CPDFAnnotation::subject>},
    {"/T", ansiInto<&CPDFAnnotation::author>},
};

void readCommonKeys(Import& importer, const Dict& dict, CPDFBaseAnnot& annotation) {
  readKeys(dict, annotation, kCommonKeys);
  annotation.rect = readAnnotRect(importer, dict["/Rect"]).value_or(Box{});
  annotation.color = readAnnotColor(dict["/C"]);
  annotation.border = readBorder(importer, dict);
  // Without /H the mode from the constructor stays.
  if (dict.Has("/H")) annotation.highlightMode = readHighlightMode(dict["/H"]);
  annotation.optionalContent = readOptionalContent(importer, dict["/OC"]);
  // The rest holds for links alone. It overrides the mode and the border, so it has to come after
  // both have been read.
  if (!annotation.IsLink()) return;
  if (annotation.highlightMode == hmPushUpd) annotation.highlightMode = hmPush;
  // An empty colour is transparent, whereas a link without one gets a black frame.
  if (dict["/C"].IsArray() && dict["/C"].AsArray().empty())
    annotation.border = {.width = 0, .dashPattern = {}, .isStated = true};
}

void readMarkupKeys(Import& importer, const Dict& dict, CPDFAnnotation& annotation) {
  readKeys(dict, annotation, kMarkupKeys);
  annotation.replyGroup = dict["/RT"].IsName("/Group");
  annotation.appearance = readAppearance(importer, dict, "/N");
}

// Only a whole annotation gets a handle.
void addToPage(Import& importer, const Value& source, std::unique_ptr<CPDFBaseAnnot> made) {
  // The reference stays good after the move below: only the owner of the object changes, not its
  // address.
  CPDFBaseAnnot& annotation = *made;
  annotation.handle = addTo(importer.context.doc.annotations->annots, std::move(made));
  annotation.page = importer.targetPage;
  annotation.page->AddAnnot(annotation);
  // From here on attachKnown finds the annotation when another page lists it, and linkReply can
  // use it as either end of a reply.
  importer.map.Set<CPDFBaseAnnot>(source, &annotation);
}

void readPopupAnnot(Import& importer, const Value& value, CPDFAnnotation& parent) {
  const Dict dict = value.AsDict();
  const std::optional<Box> rect = readAnnotRect(importer, dict["/Rect"]);
  // This is also the way out for a parent without /Popup, whose dictionary has no /Rect.
  if (!rect) return;
  auto made = std::make_unique<CPDFPopupAnnot>(kNoHandleYet);
  CPDFPopupAnnot& popup = *made;
  popup.parent = &parent;
  popup.rect = *rect;
  dict["/F"].Get(popup.flags);
  popup.contents = dict["/Contents"].AnsiText();
  popup.open = dict["/Open"].IsTrue();
  addToPage(importer, value, std::move(made));
  // Set last, so that a parent never points to a popup that has no handle and no page yet.
  parent.popup = &popup;
}

void readAnnot(Import& importer, const Value& value) {
  const Dict dict = value.AsDict();
  if (dict["/Subtype"].IsName("/Widget")) return readWidgetAnnot(importer, dict);
  std::unique_ptr<CPDFBaseAnnot> annotation = readAnnotKind(importer, dict);
  if (!annotation) return;
  readCommonKeys(importer, dict, *annotation);
  // Taken before the object is handed over, as it is needed again for the popup. Null for kinds
  // that are not derived from CPDFAnnotation; these get neither markup entries nor a popup.
  auto* markup = dynamic_cast<CPDFAnnotation*>(annotation.get());
  if (markup) readMarkupKeys(importer, dict, *markup);
  addToPage(importer, value, std::move(annotation));
  if (markup) readPopupAnnot(importer, dict["/Popup"], *markup);
}

// An object in the map may have gone out of use since. It then counts as unknown, and the caller
// goes on as if it had never been read.
template <class T>
T* findInUse(const Import& importer, const Value& value) {
  T* known = importer.map.Find<T>(value);
  return known && known->IsInUse() ? known : nullptr;
}

// By how much the annotations of each page of the document were scaled.
struct PageScales : OfOneSet {
  std::unordered_map<const CPDFPage*, std::pair<double, double>> byPage;
};

bool isScaledAlike(Import& importer, const CPDFPage* page) {
  const auto& scales = importer.State<PageScales>().byPage;
  const auto known = scales.find(page);
  // A page without an entry counts as alike, for example one that is being read for the first
  // time, since its scale is entered only at the end of importPageAnnots. Otherwise both factors
  // must be equal: (0.5, 0.5) against (0.5, 1) calls for a separate copy.
  return known == scales.end() || known->second == std::pair(importer.scaleX, importer.scaleY);
}

// An annotation that several pages of a set list is imported once, unless it needs another place on this one.
// A field that is listed beside its own widgets is no widget.
bool attachKnown(Import& importer, const Value& value) {
  CPDFPage& page = *importer.targetPage;
  if (CPDFBaseAnnot* annotation = findInUse<CPDFBaseAnnot>(importer, value)) {
    // False makes the caller read the entry anew, which gives this page an annotation of its own.
    if (!annotation->page || !isScaledAlike(importer, annotation->page)) return false;
    const auto add = [&](CPDFBaseAnnot& shared) {
      page.AddAnnot(shared);
      // Counts the pages beyond the first, which is the one in `page`.
      ++shared.otherPages;
    };
    add(*annotation);
    const auto* markup = dynamic_cast<const CPDFAnnotation*>(annotation);
    // The popup was put on the first page together with its parent, so it has to follow it to this
    // one.
    if (markup && markup->popup && markup->popup->IsInUse()) add(*markup->popup);
    return true;
  }
  CPDFField* field = findInUse<CPDFField>(importer, value);
  if (!field) return false;
  // True means that the entry is dealt with, not that something was added. It keeps the caller
  // from reading the field as an annotation.
  if (!field->page) return true;
  if (!isScaledAlike(importer, field->page)) return false;
  page.AddField(*field);
  return true;
}

// No annotation may answer itself, however long the way round.
bool mayAnswer(const CPDFAnnotation& reply, const CPDFAnnotation* asked) {
  constexpr int kLongestThread = 1000;
  // Walks up from the annotation that is asked and must run out of ancestors. If A already answers
  // B and B is now to answer A, the walk goes from A to B, meets the reply and stops there, so the
  // link is refused. A chain of more than 1000 is refused too.
  for (int steps = 0; asked && asked != &reply && steps < kLongestThread; ++steps) asked = asked->inReplyTo;
  return !asked;
}

void linkReply(const Import& importer, const Value& value) {
  auto* reply = dynamic_cast<CPDFAnnotation*>(findInUse<CPDFBaseAnnot>(importer, value));
  if (!reply) return;
  auto* asked = dynamic_cast<CPDFAnnotation*>(findInUse<CPDFBaseAnnot>(importer, value["/IRT"]));
  // When either end was left out, was damaged or is no markup annotation, the reply stays without
  // a link.
  if (asked && mayAnswer(*reply, asked)) reply->inReplyTo = asked;
}

}  // namespace

void importPageAnnots(Import& importer, const Dict& page) {
  const Value annots = page["/Annots"];
  if (!importer.Wants(ifAllAnnots | ifFormFields) || !annots.IsArray()) return;
  readAcroForm(importer);
  // Lives outside the lambda because the pass over the replies needs it again.
  Array list;
  const auto read = [&](const Value& value) {
    if (!isWantedAnnot(importer, value.AsDict())) return;
    if (!attachKnown(importer, value)) reportFailure(importer, [&] { readAnnot(importer, value); });
  };
  withCopyLimit(importer, [&] {
    list = annots.AsArray();
    std::vector<Value> withKids;  // whose widgets tell whether they are one themselves
    // Entries with /Kids are put off until the others are read. A list of field, widget, widget is
    // thus read as widget, widget, field, and by then attachKnown can find the field instead of
    // taking it for a widget.
    for (const Value& value : list) value["/Kids"] ? withKids.push_back(value) : read(value);
    for (const Value& value : withKids) read(value);
  });
  for (const Value& value : list) linkReply(importer, value);
  importer.State<PageScales>().byPage[importer.targetPage] = {importer.scaleX, importer.scaleY};
}

}  // namespace Vidudi
