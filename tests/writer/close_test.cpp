// Whole documents, put together from their objects, as other programs read them.
#include "writer/close.h"

#include <gtest/gtest.h>

#include <filesystem>
#include <string>

#include "content/canvas.h"
#include "document/life.h"
#include "document/page_list.h"
#include "document/state/annotations.h"
#include "document/state/catalog.h"
#include "document/state/forms.h"
#include "document/state/layers.h"
#include "document/state/navigation.h"
#include "document/state/resources.h"
#include "document/state/structure.h"
#include "document/tagging.h"
#include "objects/annotation/annotation_markup.h"
#include "support/pdf_check.h"

namespace {

using namespace Vidudi;
using DEDIRO::TDualString;
using testing::IsNotSubstring;
using testing::IsSubstring;

// The tests fill the state of the document directly, without the public calls, then close it and
// question the file with other programs. The instance is declared before the context that is built
// on it, and doc is only a reference into the context.
class Close : public testing::Test {
 protected:
  // A failed assertion here keeps the body of the test from running on a document that was not
  // created.
  void SetUp() override { ASSERT_EQ(createDocument(context, path.c_str()), 0); }
  void addPages(int count) {
    for (int i = 0; i < count; ++i) newPage(context);
  }
  // The parent is the index of a bookmark in the order of adding, or -1 for the top level. Pages
  // count from 0 here, but from 1 in what outline() returns.
  TBookmark& addBookmark(const char* title, int32_t parent, int32_t page = 0) {
    TBookmark& bookmark = doc.navigation->outlines.Add();
    bookmark.title.AssignAnsi(title);
    bookmark.parent = parent;
    bookmark.dest = {.page = page, .type = dtFit};
    return bookmark;
  }
  // Null when the name is already taken.
  CPDFNamedDest* addDest(TDualString name, int32_t page) {
    NamedDestList& dests = doc.navigation->namedDests;
    return dests.Find(dests.Add(std::move(name), {.page = page, .type = dtFit}));
  }
  // The action is only made; a test has to hang it on a link, a bookmark, an event or the
  // catalogue.
  CPDFAction& goTo(int32_t page) {
    CPDFAction& action = doc.annotations->AddAction(atGoTo);
    action.dest = {.page = page, .type = dtFit};
    return action;
  }
  // Link and page have to know each other: the link names its page, and the page lists the link.
  CPDFLinkAnnot& addLink(CPDFPage& page) {
    auto& link = doc.annotations->AddAnnot<CPDFLinkAnnot>(atPageLink);
    link.rect = {10, 10, 50, 50};
    link.page = &page;
    page.AddAnnot(link);
    return link;
  }
  CPDFField& addTextField(const char* name, CPDFPage& page) {
    CPDFField& field = doc.forms->AddField(ftText, &page);
    field.data.name.AssignAnsi(name);
    field.rect = {10, 100, 200, 120};
    // The template has the size of the rectangle: 200 - 10 = 190 by 120 - 100 = 20.
    field.appearance = &newTemplate(context, {0, 0, 190, 20});
    field.appearance->SetInUse();
    page.AddField(field);
    return field;
  }
  // The given name serves as the key and as the Unicode file name, while the plain file name is
  // "file" for all. The caller fills in the content through the result.
  CPDFEmbeddedFile& attach(TDualString name) {
    CPDFFileSpec& spec = createIn<CPDFFileSpec>(doc.catalog->attachments.files);
    spec.name = spec.unicodeFileName = std::move(name);
    spec.fileName.AssignAnsi("file");
    return spec.AddFile();
  }

  // The file, after three readers have found no fault with it.
  std::string close() {
    EXPECT_EQ(closeDocument(context), 0);
    EXPECT_TRUE(IsValidPdf(path));
    // The order of the redirections matters: messages go where the output went before, and only
    // then is the output dropped. An empty result thus means that the tool had no complaint.
    EXPECT_EQ(run("mutool info", "2>&1 >/dev/null"), "");
    const std::string file = ReadFile(path);
    // Object 0 is never a real object, so such a reference would come from something that was used
    // but got no number.
    EXPECT_PRED_FORMAT2(IsNotSubstring, " 0 0 R", file);
    // The entry of object 0 has this form, and so has that of a number without an object. Finding
    // it first and last at the same place means there is just one.
    EXPECT_EQ(file.find("65535 f"), file.rfind("65535 f")) << "an object was numbered and not written";
    return file;
  }
  std::string run(const std::string& tool, const std::string& rest = "") {
    return OutputOf("(" + tool + " '" + path + "' " + rest + ")");
  }
  // An object by its way from the catalogue.
  std::string show(const std::string& way) { return run("mutool show -g", "Root/" + way); }
  // "title>page" for each bookmark, indented by its depth.
  std::string outline() {
    // The sed script takes off the first character and its tab, drops the quotes, turns the page
    // link into ">5" and removes the "(null)" of a bookmark without a destination. The raw string
    // lets the backslashes reach sed untouched.
    return run(
        "mutool show",
        R"(outline 2>/dev/null | sed -E 's/^.\t//; s/"//g; s/\t#page=([0-9]+).*/>\1/; s/\t\(null\)$//')");
  }

  Instance instance;
  Context context{instance, "CloseFile"};
  Document& doc = context.doc;
  const std::string path = TestFile("out.pdf");
};

TEST_F(Close, WritesAllKindsOfObjectsTogether) {
  addPages(12);
  CPDFPage& first = *doc.pages[0];
  CPDFPage& second = *doc.pages[1];
  ASSERT_EQ(createStructureTree(doc), 0);

  // One action in both cross-reference sections' parts of the document.
  CPDFAction& shared = goTo(4);
  doc.catalog->openAction = &shared;
  CPDFLinkAnnot& link = addLink(second);
  link.action = &shared;
  link.structParent = doc.structure->tree->AddAnnotElem(link, second);
  addBookmark("shared", -1).action = &shared;
  addBookmark("named", -1).namedDest = addDest(TDualString("there"), 11);
  doc.catalog->pageMode = pmUseOutlines;
  // Two actions for one event: a dictionary can hold the key /WP only once, which the last line of
  // the test checks.
  doc.catalog->actions = {{&goTo(0), oeOnBeforePrinting}, {&goTo(1), oeOnBeforePrinting}};
  doc.catalog->AddJavaScript(TDualString(u"ж"), TDualString("var a = 1;" + std::string(200, ' ')));
  doc.catalog->AddJavaScript(TDualString("a"), TDualString("var b;"));
  doc.catalog->AddJavaScript(TDualString("empty"), {});
  attach(TDualString("notes")).Write("attached text");
  doc.catalog->attachments.collection = std::make_unique<CPDFCollection>();

  CPDFOCGroup& layer = doc.layers->Add();
  layer.name.AssignAnsi("Layer");
  layer.SetInUse();
  doc.layers->properties.AddOCGToDefaultConfig(layer, true, true);
  link.optionalContent = &layer;
  // Added before "name" although it is on the later page; the fields are expected in the order of
  // adding, not of pages.
  CPDFField& sum = addTextField("sum", second);
  sum.data.valueEvents = {{&doc.annotations->AddAction(atJavaScript), oeOnCalc}};
  doc.forms->calcOrder = {&sum};
  addTextField("name", first);
  createIn<CPDFPage>(doc.resources->namedTemplates, 512u, DEDIRO::ResourceKind::NamedTemplate)
      .templateName.AssignAnsi("extra");
  auto& intent = createIn<CPDFOutputIntent>(doc.resources->outputIntents);
  // The test needs this profile on the machine; its three components are those of RGB.
  intent.profile.Write(ReadFile("/usr/share/color/icc/sRGB.icc"));
  intent.profile.components = 3;
  doc.resources->intentsForPDFA = true;

  const std::string file = close();
  // Page indices 4 and 11 come out as pages 5 and 12.
  EXPECT_EQ(outline(), "shared>5\nnamed>12\n");
  EXPECT_EQ(run("mutool show -b", "Root/Names/EmbeddedFiles/Names/2/EF/F"), "attached text");
  // mutool counts entries from 1, and names alternate with values, so 2 is the value of the first
  // name. "a" was added second but sorts first, as its byte 61 is below the FE that begins the
  // Unicode name. The empty script is not listed, hence no fifth entry.
  EXPECT_EQ(show("Names/JavaScript/Names/2/JS"), "(var b;)\n");
  EXPECT_EQ(show("Names/JavaScript/Names/3"), "<FEFF0436>\n");
  EXPECT_EQ(show("Names/JavaScript/Names/5"), "null\n");
  EXPECT_EQ(run("pdftk", "dump_data_fields | grep FieldName"), "FieldName: sum\nFieldName: name\n");
  EXPECT_PRED_FORMAT2(IsSubstring, "/T(sum)", show("AcroForm/CO/1"));
  EXPECT_PRED_FORMAT2(IsSubstring, "/Name(Layer)", show("OCProperties/OCGs/1"));
  EXPECT_PRED_FORMAT2(IsSubstring, "/S/GTS_PDFA1", show("OutputIntents/1"));
  EXPECT_PRED_FORMAT2(IsSubstring, "/Type/Template", show("Names/Templates/Names/2"));
  EXPECT_PRED_FORMAT2(IsSubstring, "Annot", run("pdfinfo -struct"));
  EXPECT_PRED_FORMAT2(IsSubstring, "/Tabs/S", file);
  EXPECT_PRED_FORMAT2(IsSubstring, "/Collection ", file);
  EXPECT_EQ(file.find("/WP "), file.rfind("/WP "));
}

TEST_F(Close, AnEmptyStructureLeavesNoTrace) {
  addPages(1);
  createStructureTree(doc);
  doc.pages[0]->structParents = 3;
  addLink(*doc.pages[0]).structParent = 4;
  // The fragment covers the tree's root as well as the keys /StructParents and /StructParent,
  // whose numbers were set above and would lead nowhere without a tree.
  EXPECT_PRED_FORMAT2(IsNotSubstring, "/Struct", close());
}

TEST_F(Close, OutlinesCountWhatIsVisible) {
  addPages(1);
  addBookmark("a", -1).open = true;
  addBookmark("a1", 0).open = true;
  addBookmark("a2", 0);
  addBookmark("a1x", 1).open = true;  // without children
  addBookmark("a1y", 1);
  addBookmark("a2x", 2);
  close();
  EXPECT_EQ(outline(), "a>1\n\ta1>1\n\t\ta1x>1\n\t\ta1y>1\n\ta2>1\n\t\ta2x>1\n");
  // Visible are a, a1, a1x, a1y and a2, which makes 5; a2 is closed and hides a2x. Below a there
  // are 4 of them, and the closed a2 has its one child counted as -1. Although a1x is marked open,
  // it has no children and so no count.
  EXPECT_EQ(show("Outlines/Count"), "5\n");
  EXPECT_EQ(show("Outlines/First/Count"), "4\n");
  EXPECT_EQ(show("Outlines/First/Last/Count"), "-1\n");
  EXPECT_EQ(show("Outlines/First/First/First/Count"), "null\n");
}

TEST_F(Close, EveryBookmarkIsReachedWhateverItsParent) {
  addPages(1);
  // The indices are late 0, b 1, c 2, self 3 and orphan 4. So late names a parent that comes after
  // it, b and c are each other's parent, self is its own, and 99 does not exist. The circle is cut
  // at c, which moves to the top level with b below it, and so do self and orphan.
  addBookmark("late", 3);
  addBookmark("b", 2);
  addBookmark("c", 1);
  addBookmark("self", 3);
  addBookmark("orphan", 99);
  close();
  EXPECT_EQ(outline(), "c>1\n\tb>1\nself>1\n\tlate>1\norphan>1\n");
}

TEST_F(Close, LargeNameTreesAreSearchable) {
  addPages(3);
  // 7919 shares no factor with 5000, so the product modulo 5000 meets each number from 0 to 4999
  // once, in scattered order: 0, 2919, 838 and so on. The names are thus distinct but not sorted
  // when they are added.
  for (int i = 0; i < 5000; ++i) addDest(TDualString("n" + std::to_string(i * 7919 % 5000)), 0);
  addBookmark("euro", -1).namedDest = addDest(TDualString("\x80"), 1);
  addBookmark("wide", -1).namedDest = addDest(TDualString(u"値"), 2);
  // The same name as the "n7" from the loop, only in wide characters, so it is refused.
  EXPECT_EQ(addDest(TDualString(u"n7"), 0), nullptr);
  close();
  // 5000 names from the loop, two more for the bookmarks, and the heading of the list.
  EXPECT_EQ(run("pdfinfo -dests", "| wc -l"), "5003\n");
  EXPECT_EQ(outline(), "euro>2\nwide>3\n");
  EXPECT_EQ(run("qpdf --json --json-key=outlines", "2>&1 >/dev/null"), "");  // it checks the limits
}

TEST_F(Close, ScriptsAndTemplatesOfOneNameAreAllListed) {
  addPages(1);
  for (const char* name : {"a", "b"}) {
    // Added under different names and renamed afterwards, so that each list really holds two
    // entries of one name.
    doc.catalog->AddJavaScript(TDualString(name), TDualString("var b;")).name.AssignAnsi("same");
    createIn<CPDFPage>(doc.resources->namedTemplates, 512u, DEDIRO::ResourceKind::NamedTemplate)
        .templateName.AssignAnsi("same");
  }
  close();
  // The keys of a name tree must differ, so the second entry gets a number added. Each line
  // appears twice, once for the scripts and once for the templates.
  EXPECT_EQ(run("qpdf --json", "| grep -o 'u:same[^\"]*' | sort"),
            "u:same\nu:same\nu:same (2)\nu:same (2)\n");
}

TEST_F(Close, DestinationsFollowTheirPages) {
  addPages(6);
  for (int32_t page = 0; page < 6; ++page) addBookmark(std::to_string(page).c_str(), -1, page);
  addBookmark("named", -1).namedDest = addDest(TDualString("four"), 4);
  addBookmark("action", -1).action = &goTo(5);
  CPDFLinkAnnot& link = addLink(*doc.pages[0]);
  link.dest = {.page = 3};
  TImportRef raw;
  raw.AddPage(3);
  // The list holds only a pointer, so raw has to live until the document is closed.
  doc.navigation->rawPageReferences.push_back(&raw);

  movePage(doc, 0, 3);   // 123045
  movePage(doc, 5, 1);   // 152304
  SwapPages(doc, 0, 5);  // 452301
  deletePage(doc, 5);    // 45230
  deletePage(doc, 2);    // 4530
  // Called by hand, so that the link and the raw reference can be looked at before closing. Both
  // meant page 3, which is now third in 4530 and so has index 2.
  followDeletions(doc);
  EXPECT_EQ(link.dest->page, 2);
  EXPECT_EQ(raw.entries[0].number, 2u);
  close();
  // Each bookmark bears the number of its first page: 4, 5, 3 and 0 are now pages 1 to 4. The
  // bookmarks of the deleted pages 1 and 2 stay, but without a destination.
  EXPECT_EQ(outline(), "0>4\n1\n2\n3>3\n4>1\n5>2\nnamed>1\naction>2\n");
}

TEST_F(Close, NothingLeadsToADeletedPage) {
  addPages(2);
  CPDFPage& kept = *doc.pages[0];
  CPDFPage& deleted = *doc.pages[1];
  addLink(kept).dest = {.page = 1};
  addLink(kept).action = &goTo(1);
  addLink(kept).namedDest = addDest(TDualString("gone"), 1);
  addBookmark("action", -1).action = &goTo(1);
  CPDFAction& circle = goTo(1);
  // An action that follows itself: a walk along the chain has to notice that, or closing would
  // never end.
  circle.next = &circle;
  kept.actions.push_back({&circle, oeOnOpen});
  CPDFAction& chain = goTo(1);
  chain.next = &doc.annotations->AddAction(atSound);
  chain.next->next = &doc.annotations->AddAction(atNamed);
  doc.catalog->openAction = &chain;
  addLink(deleted);
  doc.navigation->articles.Add().AddBead(&deleted, {0, 0, 9, 9});
  // A group has no page of its own; once its only kid is gone with the page, the group and with it
  // the whole form must go too.
  CPDFField& group = doc.forms->AddField(ftGroup, nullptr);
  group.kids = {&addTextField("kid", deleted)};
  group.kids[0]->parent = &group;

  deletePage(doc, 1);
  const std::string file = close();
  for (const char* key : {"/Dest", "/GoTo", "/Sound", "/AA", "/Threads", "/AcroForm", "/Names"}) {
    EXPECT_PRED_FORMAT2(IsNotSubstring, key, file);
  }
  // Of the chain only the third action is left, and it has moved to the head.
  EXPECT_EQ(show("OpenAction/N"), "/FirstPage\n");
}

TEST_F(Close, BeadsFormARing) {
  addPages(2);
  ArticleThreads& articles = doc.navigation->articles;
  // This thread stays empty and is not written, so "Story" is the first in the file.
  articles.Add();
  TArticleThread& thread = articles.Add();
  thread.title.AssignAnsi("Story");
  // As an importer meets them: page by page, not in the order of reading.
  const struct {
    uint32_t number, next;
    size_t page;
  } kBeads[] = {{1, 2, 0}, {3, 1, 0}, {2, 3, 1}};
  for (const auto& input : kBeads) {
    // The height is ten times the bead's number, so the top edge tells below which bead was
    // reached.
    TArticleBead& bead = thread.AddBead(doc.pages[input.page].get(), {0, 0, 10, 10.0 * input.number});
    bead.inputNumber = input.number;
    bead.inputNext = input.next;
  }
  close();
  EXPECT_EQ(show("Threads/1/I/Title"), "(Story)\n");
  // The links make the order 1, 2, 3. Three steps forward lead back to the first bead, and one
  // step back from it leads to the third.
  for (const auto& [way, top] : {std::pair("", "10\n"), {"/N", "20\n"}, {"/N/N/N", "10\n"}, {"/V", "30\n"}}) {
    EXPECT_EQ(show(std::string("Threads/1/F") + way + "/R/4"), top) << way;
  }
  // The first page holds beads 1 and 3, so its second entry is bead 3.
  EXPECT_EQ(show("Pages/Kids/1/B/2/R/4"), "30\n");
}

TEST_F(Close, SeparationsListThePagesThatAreLeft) {
  addPages(4);
  auto& info = createIn<CPDFSeparationInfo>(doc.resources->separationInfos);
  info.deviceColorant.Assign("Cyan");
  for (const size_t page : {0, 1, 3}) doc.pages[page]->separationInfo = &info;
  deletePage(doc, 1);
  SwapPages(doc, 0, 2);
  close();
  // Deleting page 1 leaves 0, 2, 3, and the swap makes that 3, 2, 0. The original page 2 had no
  // separation, so the first and the third place are listed, in the new order.
  EXPECT_EQ(info.pages, (std::vector<DEDIRO::CBaseObject*>{doc.pages[0].get(), doc.pages[2].get()}));
}

// It writes five gigabytes: test_writer --gtest_also_run_disabled_tests
TEST_F(Close, DISABLED_AFileAboveFourGiB) {
  addPages(2);
  const std::vector<uint8_t> block(size_t{128} << 20, 'x');
  for (int i = 0; i < 40; ++i) {
    attach(TDualString(std::to_string(i + 10))).SetBuffer(block.data(), std::ssize(block));
  }
  attach(TDualString("last")).Write("the end");
  ASSERT_EQ(closeDocument(context), 0);
  // Forty blocks of 128 MiB are exactly 5 GiB; the rest of the file takes it above that.
  EXPECT_GT(std::filesystem::file_size(path), uint64_t{5} << 30);
  EXPECT_TRUE(IsValidPdf(path));
  EXPECT_EQ(run("qpdf --show-attachment=last"), "the end");
}

}  // namespace
