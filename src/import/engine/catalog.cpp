/*
 * Brings what belongs to the input as a whole into the document: viewer settings, outlines, named
 * destinations, document information, page labels and more. importCatalog runs a table of steps
 * once for each import record, and finishImport then settles what has to wait until the objects
 * are read. What the document already holds mostly wins over the input. Page labels take the
 * longest path: importPageLabels may set them before any page exists, labelPageCopy replaces them
 * as pages are placed, and labelLaterFile appends those of a file that follows others. The state
 * they share is the ranges kept with the import and labelsOfInput in the document.
 */
#include "import/engine/catalog.h"

#include <algorithm>
#include <set>
#include <unordered_set>
#include <utility>
#include <vector>

#include "document/state/catalog.h"
#include "document/state/navigation.h"
#include "document/state/resources.h"
#include "document/state/structure.h"
#include "import/document/destinations.h"
#include "import/document/page_copies.h"
#include "import/document/records.h"
#include "import/engine/input.h"
#include "import/engine/pages.h"
#include "import/file/keys.h"
#include "import/interactive/actions.h"
#include "import/interactive/fields.h"
#include "import/interactive/files.h"
#include "import/interactive/layers.h"
#include "import/resources/output_intents.h"
#include "import/structure/structure_tree.h"

namespace Vidudi {
namespace {

using namespace DEDIRO;
using LabelsOfInput = NavigationState::LabelsOfInput;

// A value of the document wins over that of the input, and each is tested against its own mark for
// not set. The flags and their additional values move together, since the values say which choice
// a flag stands for.
void mergeViewerPrefs(const TViewerPreferences& input, TViewerPreferences& own) {
  if (own.duplexMode == dpmNone) own.duplexMode = input.duplexMode;
  if (own.flags == 0) {
    own.flags = input.flags;
    own.additionalValues = input.additionalValues;
  }
  if (own.numCopies < 0) own.numCopies = input.numCopies;
  if (own.pickTrayByPDFSize == -1) own.pickTrayByPDFSize = input.pickTrayByPDFSize;
  if (own.printScaling == psAppDefault) own.printScaling = input.printScaling;
  if (own.printRanges.empty()) own.printRanges = input.printRanges;
}

// The pages that are to be printed, from 1, where they stand in the document.
std::vector<int32_t> placedRanges(const Import& importer, const std::vector<int32_t>& ranges) {
  if (!hasPageCopies(importer)) return ranges;
  // One more than the page count, because the ranges count from 1 and entry 0 stays unused.
  std::vector<bool> isPrinted(importer.file.GetPageCount() + 1);
  for (size_t i = 0; i + 1 < ranges.size(); i += 2) {
    const auto last = std::min(ranges[i + 1], static_cast<int32_t>(importer.file.GetPageCount()));
    for (int32_t page = std::max(ranges[i], 1); page <= last; ++page)
      isPrinted[static_cast<size_t>(page)] = true;
  }
  std::set<int32_t> numbers;
  for (const auto& [index, copy] : importer.record.copies.all) {
    // The map counts input pages from 0, hence the added 1. A copy with a negative index has no
    // place in the document and is passed over.
    if (isPrinted[static_cast<size_t>(index) + 1] && copy->index >= 0) numbers.insert(copy->index + 1);
  }
  std::vector<int32_t> placed;
  for (const int32_t number : numbers) {
    // A gap opens a new pair with the number as both ends, and the next line moves the end along:
    // 3, 4, 5, 9 become 3, 5, 9, 9.
    if (placed.empty() || placed.back() + 1 != number) placed.insert(placed.end(), 2, number);
    placed.back() = number;
  }
  return placed;
}

void importViewerSettings(Import& importer) {
  const Dict& input = importer.file.Catalog();
  CatalogState& own = *importer.context.doc.catalog;
  if (own.language.empty()) own.language = input["/Lang"].AnsiText();
  if (own.pageMode == pmUseNone) own.pageMode = readPageMode(input["/PageMode"]);
  if (own.pageLayout == plDefault) own.pageLayout = readPageLayout(input["/PageLayout"]);
  TViewerPreferences prefs = importer.file.GetViewerPrefs();
  // Translated before the merge, as the ranges of the input count its own pages and not those of
  // the document.
  prefs.printRanges = placedRanges(importer, prefs.printRanges);
  mergeViewerPrefs(prefs, own.viewerPreferences);
}

void readOutlineItem(Import& importer, const Dict& dict, TBookmark& bookmark) {
  constexpr uint32_t kStyles = 3;  // italic and bold
  bookmark.title = dict["/Title"].AnsiText();
  bookmark.color = dict["/C"].RGBColor().value_or(0);
  bookmark.style = dict["/F"].UInt().value_or(0) & kStyles;
  // Only a positive count opens the item; zero, a negative count and a missing one leave it
  // closed.
  bookmark.open = dict["/Count"].Int() > 0;
  const std::optional<CPDFDestination> dest = readDest(importer, dict["/Dest"]);
  // Without a readable /Dest the bookmark leads to the place of the input's first page, and
  // isHeading records that this target is a substitute.
  bookmark.dest = dest.value_or(CPDFDestination{.page = placeOfPage(importer, 0)});
  bookmark.isHeading = !dest;
  bookmark.action = readAction(importer, dict["/A"]);
}

// In the order in which a viewer shows them. An item that was met before ends its chain.
void importOutlines(Import& importer) {
  if (!importer.Wants(ifBookmarks)) return;
  const Value root = importer.file.Catalog()["/Outlines"];
  struct Waiting {
    Value item;
    int32_t parent;
  };
  std::vector<Waiting> waiting = {{root["/First"], TBookmark::kTopLevel}};
  // Number 0 is in from the start, so an item that is not an indirect object ends its chain, as
  // does one that leads back to the root.
  std::unordered_set<uint32_t> seen = {0, root.ObjectNumber()};
  while (!waiting.empty()) {
    // A copy, since pop_back destroys the entry.
    const auto [item, parent] = waiting.back();
    waiting.pop_back();
    if (!item.IsDict() || !seen.insert(item.ObjectNumber()).second) continue;
    const Dict dict = item.AsDict();
    Outlines& outlines = importer.context.doc.navigation->outlines;
    // Pushed first and so taken last: for A with the child A1 and the next item B, the order is A,
    // A1, B.
    waiting.push_back({dict["/Next"], parent});
    // The item itself is added just below, so the present size is its index and thus the parent of
    // its children.
    waiting.push_back({dict["/First"], static_cast<int32_t>(outlines.items.size())});
    TBookmark& bookmark = outlines.Add();
    bookmark.parent = parent;
    readOutlineItem(importer, dict, bookmark);
  }
}

// For links from other files. Those of the input itself hold their destinations, so a name that the document
// has already can keep its meaning.
void importNamedDests(Import& importer) {
  if (!importer.Wants(ifLink)) return;
  const auto add = [&](TDualString name, const Value& value) {
    const std::optional<CPDFDestination> dest = readDest(importer, value);
    if (dest && !dest->IsLost() && !name.empty())
      importer.context.doc.navigation->namedDests.Add(std::move(name), *dest);
  };
  for (const auto& [name, value] : importer.file.GetNameTrees().dests) add(name, value);
  // These names are name objects, so the leading slash is cut off to match the strings of the name
  // tree.
  for (const auto& [name, value] : importer.file.GetNamedDests())
    add(TDualString(name.text().substr(1), true), value);
}

void importOutputIntents(Import& importer) {
  OwnedList<CPDFOutputIntent>& intents = importer.context.doc.resources->outputIntents;
  if (intents.empty()) readOutputIntents(importer, intents);
}

void addDocInfo(Import& importer) {
  if (!importer.Wants(ifDocInfo)) return;
  constexpr size_t kMaxCustomEntries = 1000;  // each is held against all others
  size_t custom = 0;
  for (const TDocInfoEntry& entry : importer.file.GetDocInfo()) {
    // Only custom entries are counted, so standard ones behind the limit still come through. With
    // 1003 custom entries, 1000 are added and one warning is reported for the other three.
    if (entry.key == diCustom && ++custom > kMaxCustomEntries) continue;
    importer.context.doc.info.AddImportedDocInfoEntry(entry);
  }
  if (custom > kMaxCustomEntries) importer.Report(withType(E_WARNING, kBadDictionary));
}

// The labels of the input, while the document takes them. Each page brings its own.
struct ImportedLabels {
  PageLabels labels;
};

// `page` is that of the document.
void setLabel(Import& importer, int32_t index, int32_t page) {
  Document& doc = importer.context.doc;
  TPageLabel label = importer.State<ImportedLabels>().labels.LabelOf(index);
  label.startPage = page;
  doc.navigation->pageLabels.SetForPage(std::move(label), static_cast<int32_t>(doc.pages.size()));
}

// Those behind the last page say nothing.
std::vector<TPageLabel> readLabels(const Import& importer, int32_t pages) {
  std::vector<TPageLabel> labels = readPageLabels(importer.file.Catalog()["/PageLabels"]);
  std::erase_if(labels, [&](const TPageLabel& label) { return label.startPage >= pages; });
  return labels;
}

void importPageLabels(Import& importer) {
  PageLabels& own = importer.context.doc.navigation->pageLabels;
  if (!importer.Wants(ifPageLabels) || !own.ranges.empty()) return;
  PageLabels input;
  input.ranges = readLabels(importer, static_cast<int32_t>(importer.file.GetPageCount()));
  if (input.IsPlain()) return;
  ImportedLabels& state = importer.State<ImportedLabels>();
  // The import keeps ranges of its own, because setLabel looks labels up by input index even after
  // those in the document have been cleared or changed.
  state.labels.ranges = input.ranges;
  const bool areAhead = !hasPageCopies(importer);
  // Without page copies the ranges stand in the document ahead of its pages and wait. Otherwise
  // the loop below labels the copies that exist already.
  if (areAhead) own.ranges = std::move(input.ranges);
  importer.context.doc.navigation->labelsOfInput =
      areAhead ? LabelsOfInput::AwaitPages : LabelsOfInput::ComeWithPages;
  for (const auto& [index, copy] : importer.record.copies.all) labelPageCopy(importer, index, *copy);
}

// A name is for a page of the caller's own, a number for all that follow. Either holds that was set ahead.
bool isNumberedByCaller(const TPageLabel& last, int32_t firstPage) {
  // With firstPage 10, a caller's range without a style does not count if it starts at 4 but does
  // if it starts at 12. One with a numbering style counts wherever it starts.
  return last.origin == TPageLabel::Origin::Caller && (last.style != plfNone || last.startPage >= firstPage);
}

bool hasOnlyCopies(const Import& importer) {
  // More pages than copies means that at least one page came from elsewhere, so the search can be
  // spared.
  if (importer.context.doc.pages.size() > importer.record.copies.all.size()) return false;
  std::unordered_set<const CPDFPage*> copies;
  for (const auto& copy : importer.record.copies.all) copies.insert(copy.page);
  return std::ranges::all_of(importer.context.doc.pages,
                             [&](const auto& page) { return copies.contains(page.get()); });
}

// The mark speaks for all pages. What the caller has said of them stays.
void adoptTrappedMark(Import& importer) {
  if (!hasPageCopies(importer)) return;
  std::optional<bool>& own = importer.context.doc.info.trapped;
  bool& isFromFiles = importer.context.doc.import->isMarkedTrapped;
  // If the mark differs from what earlier files would have left, the caller has set it.
  if (own != (isFromFiles ? std::optional(true) : std::nullopt)) return;
  // The mark can begin only while all pages are copies of this input. A later file without it
  // clears it again: true after a marked file, unset after an unmarked one.
  isFromFiles = importer.file.IsTrapped() && (isFromFiles || hasOnlyCopies(importer));
  own = isFromFiles ? std::optional(true) : std::nullopt;
}

// Layers come with the first thing that lies on one. Who asks for everything gets them in any case.
void importUnusedLayers(Import& importer) {
  // Compared with the whole mask, because a test for a nonzero result would be met by any single
  // flag in it.
  if ((importer.flags & ifImportAll) == ifImportAll) readOCProperties(importer);
}

// Two structures are not merged. Afterwards the document is locked unless it may take the one of the input.
void dropClashingStructure(Import& importer) {
  StructureState& structure = *importer.context.doc.structure;
  if (structure.locked || (structure.tree && importer.file.HasStructTree())) structure.DeleteTree();
}

enum class OnFailure { Stop, GoOn };

struct Step {
  void (*run)(Import&);
  OnFailure onFailure;
};

// The steps run in the order listed, across each row and then down. A failure in a Stop step is
// thrown on and ends the import of the catalog; in a GoOn step the code is dropped and the next
// step runs.
constexpr Step kSteps[] = {
    {importViewerSettings, OnFailure::GoOn}, {importXFA, OnFailure::Stop},
    {importOutlines, OnFailure::GoOn},       {importNamedDests, OnFailure::GoOn},
    {importEmbeddedFiles, OnFailure::GoOn},  {importCollection, OnFailure::Stop},
    {importJavaScripts, OnFailure::GoOn},    {importCatalogActions, OnFailure::GoOn},
    {importOutputIntents, OnFailure::GoOn},  {importPageTemplates, OnFailure::Stop},
    {importUnusedLayers, OnFailure::GoOn},   {addDocInfo, OnFailure::GoOn},
    {importPageLabels, OnFailure::GoOn},     {importStructTreeRoot, OnFailure::Stop},
};

}  // namespace

void importCatalog(Import& importer) {
  if (importer.record.catalogImported) return;
  // Returns before the mark is set, so a later full import still runs the steps.
  if (importer.Wants(ifEnumFonts)) return importPageTemplates(importer);
  // Set before the steps, so that a failure in one of them does not lead to a second run that adds
  // the same things again.
  importer.record.catalogImported = true;
  dropClashingStructure(importer);
  for (const Step& step : kSteps) {
    int32_t code = 0;
    withCopyLimit(importer, [&] { code = attempt([&] { step.run(importer); }); });
    if (step.onFailure == OnFailure::Stop) throwIfFailed(code);
  }
  StructureState& structure = *importer.context.doc.structure;
  // With the lock set, dropClashingStructure deletes this tree when the catalog of another input
  // follows.
  if (structure.tree) structure.locked = true;
  noteFindings(importer);
}

void labelPageCopy(Import& importer, int32_t index, const CPDFPage& copy) {
  ImportedLabels& state = importer.State<ImportedLabels>();
  NavigationState& navigation = *importer.context.doc.navigation;
  if (state.labels.ranges.empty() || navigation.labelsOfInput == LabelsOfInput::StayBehind || copy.index < 0)
    return;
  // The first placed copy ends the wait. The ranges set ahead were counted by input pages, so they
  // are cleared, and the templates get theirs again at an unchanged index. After that a copy adds
  // its own label: input page 5 placed at index 0 takes the label of page 5.
  if (std::exchange(navigation.labelsOfInput, LabelsOfInput::ComeWithPages) == LabelsOfInput::AwaitPages) {
    navigation.pageLabels.ranges.clear();
    for (const int32_t placed : importer.record.copies.templates) setLabel(importer, placed, placed);
  }
  setLabel(importer, index, copy.index);
}

void labelLaterFile(Import& importer, int32_t firstPage) {
  const Document& doc = importer.context.doc;
  PageLabels& own = doc.navigation->pageLabels;
  const int32_t pages = static_cast<int32_t>(doc.pages.size()) - firstPage;
  if (!importer.Wants(ifPageLabels) || firstPage == 0 || pages <= 0 || own.ranges.empty()) return;
  if (doc.navigation->labelsOfInput == LabelsOfInput::AwaitPages) return;
  if (isNumberedByCaller(own.ranges.back(), firstPage)) return;
  PageLabels input;
  input.ranges = importer.State<ImportedLabels>().labels.ranges;
  // Ranges in the state mean that importPageLabels took the labels of this input, so they are not
  // read a second time.
  const bool isFirst = !input.ranges.empty();
  const auto read = [&] { input.ranges = readLabels(importer, pages); };
  if (!isFirst) withCopyLimit(importer, [&] { attempt(read); });  // those that cannot be read count as none
  // Where CountFromOne holds, a single range marked goesOn replaces them all.
  if (input.CountFromOne(pages)) {
    input.ranges = {{.goesOn = true}};
  } else if (isFirst) {
    return;  // each page has brought its own
  }
  for (TPageLabel& label : input.ranges) {
    // From pages of the input to pages of the document: with firstPage 10, ranges at 0 and 4 start
    // at 10 and 14.
    label.startPage += firstPage;
    label.origin = isFirst ? TPageLabel::Origin::File : TPageLabel::Origin::LaterFile;
  }
  own.Append(std::move(input.ranges));
}

void finishImport(Import& importer) {
  // Both callers here come to this after the import proper, when the actions whose targets are
  // wanted have been read.
  forOpenSets(importer, ResolveActionTargets);
  importFormSettings(importer);
  adoptTrappedMark(importer);
}

void importCatalogObjects(Context& context) {
  const OpenInput input = openInput(context);
  Import importer =
      beginImport(context, input, context.settings.import->flags, context.settings.import->flags2);
  importCatalog(importer);
  finishImport(importer);
}

int32_t importBookmarks(Context& context) {
  const OpenInput input = openInput(context);
  Import importer = beginImport(context, input, ifBookmarks, 0);
  withCopyLimit(importer, [&] {
    importOutlines(importer);
    finishImport(importer);
  });
  // Counts all bookmarks of the document, including those it had before this import.
  return static_cast<int32_t>(context.doc.navigation->outlines.items.size());
}

void importDocInfo(Context& context) {
  const OpenInput input = openInput(context);
  Import importer = beginImport(context, input, ifDocInfo, 0);
  addDocInfo(importer);
}

}  // namespace Vidudi
