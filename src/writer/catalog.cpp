/*
 * Numbers the objects of a document and writes them in three stretches: the front with the
 * catalog, the pages, and the back. The constructor settles what goes to the back, NumberDocument
 * must run next, and then come WriteFront, WritePage for each index and WriteBack. Numbers do not
 * follow the order of writing: the front is written first but numbered last. The outlines go with
 * the first page or to the back, depending on opensWithOutlines_, and listBack, NumberDocument and
 * WritePage must agree on that.
 */
#include "writer/catalog.h"

#include <array>
#include <string_view>
#include <utility>

#include "document/document.h"
#include "document/state/catalog.h"
#include "document/state/layers.h"
#include "document/state/navigation.h"
#include "document/state/resources.h"
#include "document/state/structure.h"
#include "objects/core/object_tree.h"
#include "objects/core/pdf_date.h"
#include "objects/core/standard_names.h"
#include "public/constants.h"
#include "writer/xmp.h"

namespace Vidudi {
namespace {

using DEDIRO::CBaseObject;
using DEDIRO::throwIfFailed;

}  // namespace

Catalog::Catalog(Document& doc, DocumentWriter& writer, std::time_t now)
    : doc_(doc),
      writer_(writer),
      names_(doc),
      form_(doc),
      opensWithOutlines_(doc.catalog->pageMode == pmUseOutlines) {
  writer.writeDate.AssignAnsi(FormatPDFDate(now));
  // CreateXMPMetadata is given this record below, so the version has to be in it by then.
  doc.info.pdfVersion = doc.pdfVersion;
  metadata_.isMetadata = true;
  metadata_.compress = false;  // programs that know no PDF search the file for it
  metadata_.Write(CreateXMPMetadata(doc.info, doc.id, now));
  throwIfFailed(metadata_.GetError());
  behindPages_ = listBack();
}

std::vector<CBaseObject*> Catalog::listBack() {
  std::vector<CBaseObject*> objects;
  if (!opensWithOutlines_) objects.push_back(&doc_.navigation->outlines);
  for (CBaseObject* tree : names_.LargeTrees()) objects.push_back(tree);
  objects.push_back(doc_.structure->tree.get());
  for (const auto& intent : doc_.resources->outputIntents) objects.push_back(intent.get());
  objects.push_back(&doc_.info);
  // The list keeps the address of a member, so the catalog must not be moved once it is made.
  objects.push_back(&metadata_);
  // Some of these are optional, and the loops over the list dereference without asking.
  std::erase(objects, nullptr);
  return objects;
}

// WriteFront writes what is visited here, in this order. The catalog also refers to the outlines,
// the metadata and the structure tree, but they are missing here because they are written with the
// first page or behind the pages.
void Catalog::VisitParts(const PartVisitor& visit) {
  CatalogState& state = *doc_.catalog;
  visit(state.openAction);
  for (const TEventAction& entry : state.actions) visit(entry.action);
  visit(&doc_.navigation->pageLabels);
  visit(writer_.EncryptDictionary());
  visit(&form_);
  visit(&names_);
  visit(state.attachments.collection.get());
  visit(&doc_.navigation->articles);
  visit(&doc_.layers->properties);
}

void Catalog::NumberDocument() {
  const auto& pages = doc_.pages;
  const std::array<CBaseObject*, 3> shared = {&doc_.layers->properties, &form_, pages.front().get()};
  // Putting these off first keeps the loops below from numbering them where they are merely
  // referred to; they get their numbers in the pending pass, behind the catalog. There must be at
  // least one page.
  for (CBaseObject* object : shared) NumberObjects(*object, 0, Numbering::PutOff);

  uint32_t next = 1;
  for (const auto& page : pages) next = NumberObjects(*page, next);
  next = pageTree_.Number(pages, next);
  for (CBaseObject* object : behindPages_) next = NumberObjects(*object, next);

  // The front's numbers start here: if the objects so far took 1 to 40, this is 41. The end handed
  // to the writer is one past the last number given.
  const uint32_t front = next;
  next = NumberObjects(*this, next);
  for (CBaseObject* object : shared) next = NumberObjects(*object, next, Numbering::Pending);
  if (opensWithOutlines_) next = NumberObjects(doc_.navigation->outlines, next);

  const CBaseObject* encrypt = writer_.EncryptDictionary();
  writer_.SetNumbers({.first = front,
                      .end = next,
                      .root = GetNumber(),
                      .info = doc_.info.GetNumber(),
                      .encrypt = encrypt ? encrypt->GetNumber() : 0});
  for (const auto& page : pages) writer_.pageNumbers.push_back(page->GetNumber());
}

int32_t Catalog::WriteFront() {
  beginWriting();
  int32_t result = WriteObject(writer_);
  if (result >= 0) result = writer_.ReserveFirstXRef();
  // A visit cannot be broken off, so after a failure the remaining parts are passed over and the
  // first error is returned.
  VisitParts([&](CBaseObject* part) {
    if (part && result >= 0) result = WriteObjects(*part, writer_);
  });
  return result;
}

int32_t Catalog::WritePage(size_t index) {
  if (const int32_t code = WriteObjects(*doc_.pages[index], writer_); code < 0) return code;
  return index == 0 && opensWithOutlines_ ? WriteObjects(doc_.navigation->outlines, writer_) : 0;
}

int32_t Catalog::WriteBack() {
  // The page tree comes before the list, as it does in the numbering.
  if (const int32_t code = pageTree_.Write(doc_.pages, writer_); code < 0) return code;
  for (CBaseObject* object : behindPages_) {
    if (const int32_t code = WriteObjects(*object, writer_); code < 0) return code;
  }
  return 0;
}

int32_t Catalog::WriteObject(ObjectWriter& writer) {
  const CatalogState& state = *doc_.catalog;
  const NavigationState& navigation = *doc_.navigation;
  ObjectDict keys(writer, GetNumber());
  keys.Name("/Type", "/Catalog");
  keys.Ref("/Pages", pageTree_.GetRoot());
  if (const std::string_view extension = writer_.AdobeExtension(); !extension.empty())
    keys.DictIfAny("/Extensions").Raw("/ADBE").Write(extension);
  keys.Text("/Lang", state.language);
  keys.Name("/PageLayout", kPageLayouts, state.pageLayout);
  if (state.pageMode != pmUseNone) keys.Name("/PageMode", kPageModes, state.pageMode);
  keys.Ref("/Metadata", &metadata_);
  keys.Ref("/OpenAction", state.openAction);
  keys.RefIfNumbered("/PageLabels", navigation.pageLabels);
  keys.Ref("/AcroForm", &form_);
  keys.Ref("/Names", &names_);
  keys.RefIfNumbered("/Outlines", navigation.outlines);
  keys.Ref("/Collection", state.attachments.collection.get());
  if (const CPDFStructTreeRoot* tree = doc_.structure->tree.get()) {
    tree->WriteMarkInfo(keys);
    keys.Ref("/StructTreeRoot", tree);
  }
  writeActions(keys);
  keys.Ref("/Threads", &navigation.articles);
  keys.Refs("/OutputIntents", doc_.resources->outputIntents);
  keys.RefIfNumbered("/OCProperties", doc_.layers->properties);
  state.viewerPreferences.Write(keys);
  return keys.End();
}

void Catalog::writeActions(KeyWriter& keys) const {
  SubDict events = keys.DictIfAny("/AA");
  std::array<bool, std::size(kDocumentEvents)> written{};  // a key must not come twice
  for (const TEventAction& entry : doc_.catalog->actions) {
    if (!entry.action || !entry.action->IsInUse()) continue;
    // An event below oeOnBeforeClosing gives a negative difference, which turns into a huge
    // size_t: -1 becomes the largest value. It fails the comparison and counts as the first event,
    // as does one beyond the end.
    const auto place = static_cast<size_t>(int64_t{entry.event} - oeOnBeforeClosing);
    const size_t event = place < written.size() ? place : 0;
    // The exchange sets the mark and returns the old one, so the first action in use for an event
    // wins and later ones are left out.
    if (!std::exchange(written[event], true)) events.Ref(kDocumentEvents[event], entry.action);
  }
}

}  // namespace Vidudi
