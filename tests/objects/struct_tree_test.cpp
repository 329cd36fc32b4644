/*
 * Tags page content, templates and annotations through a structure tree and checks the objects
 * that result. Opening a tag writes the marked content operator, creates an element and enters it
 * in the parent tree under the key of its page. Larger cases save a file and compare the structure
 * that pdfinfo reads back; smaller ones compare the written objects directly. Other tests fill
 * elements, maps and parent trees by hand, as an import would, including cycles and gaps.
 */
#include "objects/structure/struct_tree.h"

#include <gtest/gtest.h>

#include <string>

#include "objects/annotation/annotation.h"
#include "objects/layer/oc_group.h"
#include "objects/page/page.h"
#include "support/object_frame.h"
#include "support/pdf_check.h"

using namespace Vidudi;
using DEDIRO::ResourceKind;
using DEDIRO::TDualString;

namespace {

// One of the standard fonts of PDF, so the dictionary needs neither widths nor a font file.
struct Helvetica : DEDIRO::CBaseResource {
  Helvetica() : CBaseResource(ResourceKind::Font) { SetResName("/F"); }
  int32_t WriteObject(ObjectWriter& writer) override {
    ObjectDict font(writer, GetNumber());
    font.Name("/Type", "/Font");
    font.Name("/Subtype", "/Type1");
    font.Name("/BaseFont", "/Helvetica");
    return font.End();
  }
};

// Pages with tagged text, and the structure behind them.
struct TaggedFile {
  // Gives out a reference into the deque. It stays valid while further pages are added, which the
  // tests need when they hold two pages at once.
  CPDFPage& AddPage() {
    CPDFPage& page = pages.emplace_back();
    page.parentNode = ObjectFrame::kPages;
    page.index = static_cast<int32_t>(pages.size()) - 1;
    return page;
  }
  // Writes one line of text between the BDC of OpenContentTag and its own EMC, so a call leaves no
  // tag open. The content may be a page or a template. Each call moves 20 points down, also when
  // the next text goes to another page.
  void Text(CPDFPage& content, int32_t tag, const std::string& text, const StructTexts& texts = {}) {
    EXPECT_EQ(tree.OpenContentTag(content, tag, texts), 0);
    font.SetInUse();
    content.AddResource(font);
    y -= 20;
    content.content.Write("BT/F 12 Tf 20 " + std::to_string(y) + " Td(" + text + ")Tj ET\nEMC\n");
  }
  // Showing a template takes two steps: the page gets the resource and the Do operator, and the
  // tree learns where the tagged content of the form appears. Text for the form should be written
  // before, as PlaceTemplate has nothing to do for a form without tags.
  void Place(CPDFPage& form, CPDFPage& page) {
    form.SetInUse();
    page.AddResource(form);
    page.content.Write(form.GetResName() + " Do\n");
    tree.PlaceTemplate(form, page);
  }
  // Writes the file and returns the structure as another program reads it.
  std::string Read(const std::string& name) {
    const std::string path = TestFile(name);
    std::string more;
    // Pages are added before the tree, and their references are collected for the page list of the
    // file.
    for (CPDFPage& page : pages) {
      frame.Add(page);
      more += " " + ObjectFrame::Ref(page);
    }
    frame.Add(tree);
    // The count is one more than the pages here because Save brings a page of its own.
    EXPECT_TRUE(frame.Save(
        path, {.catalog = "/StructTreeRoot " + ObjectFrame::Ref(tree) + "/MarkInfo<</Marked true>>",
               .pages = more,
               .pageCount = 1 + static_cast<int>(pages.size())}));
    EXPECT_TRUE(IsValidPdf(path));
    // It warns of trees without a /Document at their top.
    return OutputOf("(pdfinfo -struct-text " + path + " 2>/dev/null)");
  }

  ObjectFrame frame;
  std::deque<CPDFPage> pages;
  CPDFStructTreeRoot tree;
  Helvetica font;
  int y = 800;
};

// Writes an object into a fresh frame, where numbering starts at 5. The expected object numbers in
// the tests below rest on that.
std::string writtenForm(DEDIRO::CBaseObject& object) {
  ObjectFrame frame;
  frame.Add(object);
  return frame.Text();
}

}  // namespace

TEST(StructTree, OneTaggedParagraph) {
  ObjectFrame frame;
  CPDFStructTreeRoot tree;
  CPDFPage page;
  // An artifact is no part of the structure: it gets no MCID, creates no element and leaves the
  // page without a key in the parent tree.
  EXPECT_EQ(tree.OpenContentTag(page, btArtifact), 0);
  EXPECT_TRUE(tree.empty());
  EXPECT_EQ(page.structParents, -1);
  EXPECT_EQ(tree.OpenContentTag(page, btP), 0);
  EXPECT_EQ(page.structParents, 0);
  // One past the last tag is refused, and the content compared below shows that nothing was
  // written for it.
  EXPECT_LT(tree.OpenContentTag(page, btTOCEntry + 1), 0);
  const auto content = page.content.Contents();
  EXPECT_EQ(std::string(content.begin(), content.end()), "/Artifact\nBMC\n/P<</MCID 0>>BDC\n");

  // Number only reserves object 5 for the page, so that /Pg can refer to it while the page itself
  // stays out of the text. The tree then becomes 6, its element 7, the parent tree 8 and the array
  // of the page 9.
  frame.Number(page);
  frame.Add(tree);
  EXPECT_EQ(frame.Text(),
            "6 0 obj\r<</Type/StructTreeRoot/K 7 0 R/ParentTree 8 0 R/ParentTreeNextKey 1>>\rendobj\r"
            "7 0 obj\r<</K 0/P 6 0 R/Pg 5 0 R/S/P>>\rendobj\r"
            "8 0 obj\r<</Nums[0 9 0 R]>>\rendobj\r"
            "9 0 obj\r[7 0 R]\rendobj\r");
}

TEST(StructTree, EachPageHasOneArray) {
  TaggedFile file;
  CPDFPage& first = file.AddPage();
  CPDFPage& second = file.AddPage();
  file.Text(first, btH1, "Heading one");
  file.Text(second, btP, "On the second page");
  // The first page is tagged again after the second. The new element must join the array that the
  // page has already, so there are two entries, and the first holds two elements.
  file.Text(first, btP, "Back on the first",
            {.language = TDualString("en"), .alternate = TDualString(u"\u0142")});
  EXPECT_EQ(file.tree.parentTree.entries.size(), 2);
  EXPECT_EQ(file.tree.parentTree.FindChildren(first.structParents)->elements.size(), 2);
  EXPECT_EQ(file.Read("pages.pdf"),
            "H1 (block)\n  \"Heading one\"\nP (block)\n  \"Back on the first\"\nP (block)\n  \"On the second "
            "page\"\n")
      << "read in the order of the pages";
}

TEST(StructTree, TextInATemplate) {
  TaggedFile file;
  CPDFPage& first = file.AddPage();
  CPDFPage& second = file.AddPage();
  CPDFPage form(512, ResourceKind::Template);
  form.SetResName("/X");
  form.parent = &first;  // begun on the first page, shown on the second
  file.Text(first, btP, "On the page");
  file.Text(form, btP, "In the template");
  file.Text(second, btP, "Below the template");
  CPDFPage untagged(512, ResourceKind::Template);
  // Without tagged content there is nothing to connect with the page, which the result tells.
  EXPECT_FALSE(file.tree.PlaceTemplate(untagged, second));
  // The form is shown twice, but its text is expected only once in the structure.
  file.Place(form, second);
  file.Place(form, first);
  EXPECT_EQ(file.Read("template.pdf"),
            "P (block)\n  \"On the page\"\nP (block)\n  \"In the template\"\nP (block)\n  \"Below the "
            "template\"\n");
}

TEST(StructTree, TextInATemplateWithinAnother) {
  TaggedFile file;
  CPDFPage& first = file.AddPage();
  CPDFPage& second = file.AddPage();
  CPDFPage logo(512, ResourceKind::Template), letterhead(512, ResourceKind::Template);
  logo.SetResName("/Logo");
  letterhead.SetResName("/Head");
  logo.parent = letterhead.parent = &first;
  file.Text(letterhead, btP, "Letterhead");
  file.Text(logo, btP, "Founded");
  // The logo is placed before its letterhead is on a page, and it is never placed on a page
  // itself. The later call for the letterhead must therefore reach the logo as well.
  file.Place(logo, letterhead);
  file.Place(letterhead, second);
  EXPECT_EQ(file.Read("nested.pdf"), "P (block)\n  \"Letterhead\"\nP (block)\n  \"Founded\"\n");
}

// A page that was taken out of a tagged file.
TEST(StructTree, MarksWithoutElementsKeepTheirNumbers) {
  CPDFStructTreeRoot tree;
  CPDFPage page;
  // A property list with /MCID 2, stored as alternating keys and values. The content names it as
  // /M, so the number can be found only through the resources of the page.
  CPDFOCGroup named(CPDFOCGroup::Kind::Placeholder);
  named.properties.push_back(std::make_unique<CPDFDataName>(TPDFName("MCID")));
  named.properties.push_back(std::make_unique<CPDFDataNumber>(2));
  named.SetInUse();
  page.AddResourceAs(named, "/M");
  // The data of the inline image is a single bracket. Read as the start of a string, it would
  // swallow the marks behind it. The numbers in use are 0, written in the content, and 2, behind
  // /M.
  page.content.Write("BI/W 1/H 1/BPC 8/CS/G ID ( EI /H1<</MCID 0>>BDC EMC /P/M BDC EMC\n");
  // New tags take the free numbers: first 1, then 3. The array of the page has to cover 0 to 3,
  // with empty places at 0 and 2 where marks have no element.
  EXPECT_EQ(tree.OpenContentTag(page, btP), 0);
  EXPECT_EQ(tree.OpenContentTag(page, btP), 0);
  const auto content = page.content.Contents();
  EXPECT_TRUE(std::string(content.begin(), content.end()).ends_with("/P<</MCID 1>>BDC\n/P<</MCID 3>>BDC\n"));
  const auto& elements = tree.parentTree.FindChildren(page.structParents)->elements;
  ASSERT_EQ(elements.size(), 4);
  EXPECT_FALSE(elements[0] || elements[2]);
}

TEST(StructTree, TemplateThatIsNotShown) {
  TaggedFile file;
  CPDFPage& page = file.AddPage();
  CPDFPage form(512, ResourceKind::Template);
  CPDFPage pattern(512, ResourceKind::Pattern);
  file.Text(form, btP, "Nowhere");
  file.Text(pattern, btP, "Pattern");
  file.Text(page, btP, "Here");
  // Three tags are opened but two elements are listed, and just the one on the page has text.
  EXPECT_EQ(file.Read("unused.pdf"), "P (block)\nP (block)\n  \"Here\"\n");
}

TEST(StructTree, Annotations) {
  TaggedFile file;
  CPDFPage& page = file.AddPage();
  CPDFLinkAnnot link(atWebLink, 0), deleted(atWebLink, 1);
  for (CPDFLinkAnnot* annotation : {&link, &deleted}) {
    annotation->target = "http://example.org/";
    annotation->rect = {10, 10, 50, 50};
    // The result is the key of the annotation in the parent tree. Annotations and pages draw from
    // one row of keys: the links take 0 and 1, and the page gets 2 with its first tag.
    annotation->structParent = file.tree.AddAnnotElem(*annotation, page);
    page.AddAnnot(*annotation);
  }
  // The annotation goes out of use after its element was made. The element stays in the tree, but
  // must not refer to the object any more, as that would give the invalid reference 0 0 R.
  deleted.ClearInUse();
  file.Text(page, btP, "Text");
  EXPECT_EQ(link.structParent, 0);
  EXPECT_EQ(page.structParents, 2);
  EXPECT_EQ(file.Read("annotations.pdf"),
            "Annot (inline)\n  Object 6 0\nAnnot (inline)\nP (block)\n  \"Text\"\n");
  const std::string text = file.frame.Text();
  const std::string object = ObjectFrame::Ref(link), where = ObjectFrame::Ref(page);
  EXPECT_NE(text.find("/K<</Type/OBJR/Obj " + object + "/Pg " + where + ">>/P "), std::string::npos);
  EXPECT_EQ(text.find("/Obj 0 0 R"), std::string::npos);
}

TEST(StructTree, MoreTagsThanANodeHolds) {
  TaggedFile file;
  std::string expected;
  for (int i = 0; i < 65; ++i) {
    // Back to the top for each page. Otherwise y would reach 0 after 40 pages and the text would
    // run off the paper.
    file.y = 800;
    file.Text(file.AddPage(), btP, "Page " + std::to_string(i));
    expected += "P (block)\n  \"Page " + std::to_string(i) + "\"\n";
  }
  EXPECT_EQ(file.Read("large.pdf"), expected);
  // The keys 0 to 64 do not fit into one node: the first takes 64 of them, up to key 63, and the
  // last key needs a second node.
  EXPECT_NE(file.frame.Text().find("/Limits[0 63]/Nums[0 "), std::string::npos);
}

// As a damaged file may bring it.
TEST(StructTree, DeepTreeWithCycles) {
  CPDFStructTreeRoot tree;
  CPDFStructElem* parent = &tree.AddElement();
  // The topmost element is its own parent, so a walk upwards never meets the root.
  parent->parent = parent;
  // A walk that calls itself for each level could exhaust the stack at this depth.
  for (int i = 0; i < 100'000; ++i) {
    CPDFStructElem& kid = tree.AddElement();
    kid.parent = parent;
    kid.kids = {CPDFStructElemRef{parent}};
    // This replaces the link upwards that the parent got in the round before. In the end the kids
    // lead down the chain, and only the last element has its parent as a kid.
    parent->kids = {CPDFStructElemRef{&kid}};
    parent = &kid;
  }
  // The tree is object 5 and the first element 6, so the last of 100000 further ones is 100006.
  // Its /K and /P name the same object.
  EXPECT_NE(writtenForm(tree).find("100006 0 obj\r<</K 100005 0 R/P 100005 0 R>>"), std::string::npos);
}

TEST(StructTree, MarkInfo) {
  ObjectFrame frame;
  CPDFStructTreeRoot tree;
  KeyWriter keys(frame);
  // /Marked is written even when it is false, the other two flags only when they are true.
  tree.WriteMarkInfo(keys);
  tree.marked = tree.suspects = tree.userProperties = true;
  tree.WriteMarkInfo(keys);
  EXPECT_EQ(frame.Text(),
            "/MarkInfo<</Marked false>>/MarkInfo<</Marked true/Suspects true/UserProperties true>>");
}

TEST(StructTree, ElementEntries) {
  ObjectFrame frame;
  CPDFStructTreeRoot tree;
  CPDFStructElem& element = tree.AddElement();
  element.parent = &tree;
  element.type.Assign("/Table");
  // Content marks and elements may be mixed, and their order must be kept. The element refers to
  // itself here, which must not lead to a second copy of it.
  element.kids = {CPDFStructMCID{4}, CPDFStructElemRef{&element}, CPDFStructMCID{5}};
  StructDetails& more = element.AddDetails();
  more.actualText = TDualString("a");
  more.expansion = TDualString("e");
  more.title = TDualString("t");
  more.revision = 3;
  // Revisions are optional: the 2 follows its class, while Two has no number behind it. The
  // attribute objects below follow the same pattern.
  more.classes = {{TPDFName("One"), 2}, {TPDFName("Two"), {}}};
  CPDFStructElemAttr attributes[2];
  for (CPDFStructElemAttr& attribute : attributes) {
    attribute.entries.push_back(std::make_unique<CPDFDataName>(TPDFName("O")));
    attribute.entries.push_back(std::make_unique<CPDFDataName>(TPDFName("Layout")));
  }
  // An attribute object with a stream is written with its entries as the stream's dictionary, and
  // /Length is added.
  attributes[1].stream = std::make_unique<DEDIRO::CStream>(16);
  attributes[1].stream->Write("data");
  CPDFStructElemAttrs list;
  list.items = {{&attributes[0], 1}, {&attributes[1]}};
  more.attributes = &list;
  // The tree gets its number first, so that /P of the element has an object to point to.
  frame.Number(tree);
  frame.Add(element);
  EXPECT_EQ(
      frame.Text(),
      "6 0 obj\r<</A[7 0 R 1 8 0 R]/ActualText(a)/C[/One 2/Two]/E(e)/K[4 6 0 R 5]/P 5 0 R/R 3/S/Table/T(t)>>"
      "\rendobj\r7 0 obj\r<</O/Layout>>\rendobj\r"
      "8 0 obj\r<</O/Layout/Length 4>>stream\r\ndata\nendstream\r\nendobj\r");
}

TEST(StructTree, ParentTreeOfAnImport) {
  ObjectFrame frame;
  CPDFStructTreeRoot tree;
  CPDFStructElem& element = tree.AddElement();
  // An entry holds either an array of elements, as for the content of a page, or a single element,
  // as for an annotation. The keys come out in ascending order, whatever order they were entered
  // in.
  auto& entry = tree.parentTree.entries[7];
  entry.children = std::make_unique<CPDFStructElemChildren>();
  // Gaps must be written as null, since the position in the array is the MCID: here element 1 has
  // to stay at place 1.
  entry.children->elements = {nullptr, &element, nullptr};
  tree.parentTree.entries[3].element = &element;
  CPDFPage page;
  EXPECT_EQ(tree.AddAnnotElem(page, page), 8) << "behind the highest key";
  frame.Add(tree);
  const std::string text = frame.Text();
  EXPECT_NE(text.find("/Nums[3 6 0 R 7 9 0 R 8 7 0 R]"), std::string::npos) << text;
  EXPECT_NE(text.find("9 0 obj\r[null 6 0 R null]\r"), std::string::npos) << text;

  // With the highest possible key taken there is no next one, and the call throws instead of
  // overflowing.
  tree.parentTree.entries[INT32_MAX].element = &element;
  EXPECT_THROW(tree.AddAnnotElem(page, page), DEDIRO::CDrvException);
}

// Attributes such as /Headers refer to IDs by their bytes: these must not change.
TEST(StructTree, IDsAreSortedByTheirBytes) {
  CPDFStructTreeRoot tree;
  // In PDF the string with the Polish letter begins with the bytes FE FF. It therefore sorts
  // behind (B), although its first letter is an A.
  for (const TDualString& id : {TDualString(u"A\u0142"), TDualString("B"), TDualString("A")}) {
    tree.AddElement().AddDetails().id = id;
  }
  tree.AddElement();
  const std::string text = writtenForm(tree);
  EXPECT_NE(text.find("/Names[(A)8 0 R(B)7 0 R(\xFE\xFF"), std::string::npos) << text;
}

// Attributes are given by number and written by name: 23 becomes /Placement, for example, while 99
// has no name and is left out. The colour 0x0000FF has red in its lowest byte and becomes [1 0 0].
TEST(StructTree, Maps) {
  CPDFStructClassMap map;
  const auto add = [&](const char* name, std::vector<std::vector<CPDFStructClassValue>> sets) {
    CPDFStructClassMapping& mapping = map.mappings.emplace_back();
    mapping.className.Assign(name);
    for (auto& set : sets) {
      mapping.attributes.push_back(std::make_unique<CPDFStructClassMapArray>());
      mapping.attributes.back()->values = std::move(set);
    }
  };
  add("Bold", {{{23, TPDFName("Block")}, {40, 2.5}, {9, 3.0}, {99, 1.0}}});
  add("Red", {{{0, CPDFStructClassColor{0x0000FF}}, {2, CPDFStructClassBBox{1, 2, 3.5, 4}}}});
  add("List", {{{16, CPDFStructClassArray{TPDFName("a"), {}, 1.0, TDualString("t")}}}});
  // Two sets of attributes for one class become an array of separate objects, and the empty set is
  // kept as <<>>. A class with a single set has it written in place.
  add("Two", {{{13, TDualString("x")}}, {}});
  EXPECT_EQ(writtenForm(map),
            "5 0 obj\r<</Bold<</Placement/Block/Width 2.5/ColSpan 3>>"
            "/Red<</BackgroundColor[1 0 0]/BBox[1 2 3.5 4]>>"
            "/List<</Headers[/a null 1(t)]>>/Two[6 0 R 7 0 R]>>\rendobj\r"
            "6 0 obj\r<</Desc(x)>>\rendobj\r7 0 obj\r<<>>\rendobj\r");

  CPDFStructTreeRoot tree;
  // A role without a target is mapped to /Null.
  tree.roleMap.mappings = {{TPDFName("Heading"), TPDFName("H1")}, {TPDFName("Odd"), {}}};
  EXPECT_EQ(writtenForm(tree),
            "5 0 obj\r<</Type/StructTreeRoot/RoleMap 6 0 R>>\rendobj\r"
            "6 0 obj\r<</Heading/H1/Odd/Null>>\rendobj\r");
}
