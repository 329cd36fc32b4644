/*
 * Hand-written PDFs with optional content or a structure tree are merged into one document, which
 * is then closed and questioned through tools. The builders layered and tagged splice a test's own
 * text into otherwise fixed objects, so a case differs from its neighbour by one string. The
 * engine and the output path come from the fixture. Questions about the result have to follow the
 * closing, because they read the file on disk.
 */
#include "import/annotated.h"

using namespace Vidudi;

namespace {

using ImportedLayers = ImportedParts;
using ImportedTags = ImportedParts;

// The objects count from 6: two groups, the membership dictionary 8 and the order 9, which
// contains itself, so an importer has to break that circle. The text in config lands inside the
// dictionary /D.
std::string layered(const std::string& name, const std::string& config,
                    const std::string& rule = "/P/AllOn/OCGs[6 0 R 7 0 R]") {
  return Annotated{
      .objects = {"<</Type/OCG/Name(" + name + "1)/Usage<</Zoom<</min 2>>>>>>",
                  "<</Type/OCG/Name(" + name + "2)>>", "<</Type/OCMD" + rule + ">>",
                  "[6 0 R[(More)7 0 R]9 0 R]"},
      .catalog = "/OCProperties<</OCGs[6 0 R 7 0 R]/D<</Order 9 0 R" + config + ">>>>",
      .firstPage = "/Resources<</Properties<</A 6 0 R/B 7 0 R/C 8 0 R>>>>",
      .content = "/OC/A BDC 0 0 9 9 re f EMC/OC/B BDC 20 0 9 9 re f EMC/OC/C BDC 40 0 9 9 re f EMC"};
}

// The groups become layers 1 to 4. The second file turns all off but its second group, so layer 3
// joins layer 2 in /OFF.
TEST_F(ImportedLayers, StayOnAndOffWhateverIsMergedBehindThem) {
  const std::string first = layered("a", "/OFF[7 0 R]");
  merge(first);
  merge(layered("b", "/BaseState/OFF/ON[7 0 R]"));
  close();
  expectLooksLike(first);
  const auto layer = [&](int n) {
    return referenceTo("trailer/Root/OCProperties/OCGs/" + std::to_string(n));
  };
  EXPECT_EQ(show("trailer/Root/OCProperties/D/OFF"), "[" + layer(2) + layer(3) + "]");
  EXPECT_EQ(show("trailer/Root/OCProperties/D/Order"),
            "[" + layer(1) + "[(More)" + layer(2) + "]" + layer(3) + "[(More)" + layer(4) + "]]");
  EXPECT_EQ(show("trailer/Root/OCProperties/OCGs/1/Usage/Zoom/min"), "2");
}

// Deleting the two pages of the first file brings the loose group's page to the front. The first
// file's /BaseState must not hide it.
TEST_F(ImportedLayers, ThatNoCatalogueListsStayVisible) {
  const std::string file = Annotated{.objects = {"<</Type/OCG/Name(loose)>>"},
                                     .firstPage = "/Resources<</Properties<</A 6 0 R>>>>",
                                     .content = "/OC/A BDC 0 0 9 9 re f EMC"};
  merge(layered("a", "/BaseState/OFF"));
  merge(file);
  rbpdfDeletePage(pdf, 1);
  rbpdfDeletePage(pdf, 1);
  close();
  expectLooksLike(file);
}

// The first file names no intent, which means /View.
TEST_F(ImportedLayers, ForViewingStayInForceBesideThoseForDesign) {
  merge(layered("a", "/OFF[7 0 R]"));
  merge(layered("b", "/Intent/Design"));
  close();
  EXPECT_EQ(show("trailer/Root/OCProperties/D/Intent"), "[/Design/View]");
}

// The text closes /D early, adds /Configs beside it and opens /Unused, which takes the closing
// brackets that follow.
TEST_F(ImportedLayers, KeepEmptyListsOfAnAlternateConfiguration) {
  merge(layered("a", "/RBGroups[[6 0 R 7 0 R]]>>/Configs[<</Order[]/RBGroups[]>>]/Unused<<"));
  close();
  EXPECT_TRUE(has("trailer/Root/OCProperties/Configs/1", "/Order[]/RBGroups[]"));
}

// The nested list is entry 2, so the new layer is entry 3; flattened, it would be entry 4.
TEST_F(ImportedLayers, KeepTheirSublayersWhenANewOneIsListed) {
  merge(layered("a", ""));
  rbpdfAppend(pdf);
  rbpdfBeginLayer(pdf, rbpdfCreateOCGA(pdf, "new", true, true, oiView));
  rbpdfEndLayer(pdf);
  rbpdfEndPage(pdf);
  close();
  EXPECT_EQ(show("trailer/Root/OCProperties/D/Order/3/Name"), "(new)");
}

// Object 7 is off, so /Or is false, /Not true and /And true: the third rectangle shows.
TEST_F(ImportedLayers, KeepRulesOfAnyDepth) {
  const std::string file = layered("a", "/OFF[7 0 R]", "/VE[/And[/Not[/Or 7 0 R]]6 0 R]");
  merge(file);
  EXPECT_TRUE(rbpdfCloseFile(pdf));  // Ghostscript complains of every such rule
  expectLooksLike(file);
  EXPECT_TRUE(has("pages/1/Resources/Properties/C/VE", "R[/Not[/Or"));
}

// Page 3 is the first page of the second file. Its /OFF does not switch off the layer already
// there.
TEST_F(ImportedLayers, OfOneNameBecomeOneWhenAsked) {
  rbpdfSetImportFlags2(pdf, if2MergeLayers);
  merge(layered("a", ""));
  merge(layered("a", "/OFF[6 0 R]"));
  close();
  EXPECT_EQ(numberAt("pages/3/Resources/Properties/A"), numberAt("pages/1/Resources/Properties/A"));
  EXPECT_EQ(show("trailer/Root/OCProperties/D/OFF"), "null");
}

// Object 7 lists itself and a kid on 5 0 R beside the real paragraph 8. A test can put the same
// reference on object 7 itself.
std::string tagged(const std::string& pageOfDocument) {
  return Annotated{
      .annots = "9 0 R",
      .objects =
          {"<</K 7 0 R/ParentTree<</Nums[0[8 0 R null]1 8 0 R]>>/RoleMap<</Para/P>>"
           "/ClassMap<</Wide<</O/Layout/Padding .5/Color[1 0 0]/Odd 1>>>>>>",
           "<</S/Document/P 6 0 R/K[8 0 R 7 0 R<</Type/MCR/MCID 3/Pg 5 0 R>>]" + pageOfDocument + ">>",
           "<</S/Para/P 7 0 R/Pg 3 0 R/ID(p)/Alt(Words)/C[/Wide 2/Tall]/A[<</O/Layout/Mine 1>>3<</O/Table>>]"
           "/K[0<</Type/OBJR/Obj 9 0 R>>]>>",
           "<</Subtype/Link/Rect[0 0 9 9]/StructParent 1>>"},
      .catalog = "/StructTreeRoot 6 0 R/MarkInfo<</Marked true>>",
      .firstPage = "/StructParents 0/Resources<</Properties<</M<</MCID 0>>>>>>",
      .content = "/P/M BDC 0 0 9 9 re f EMC"};
}

// Without the two bad kids the paragraph stands directly in /K, not in an array.
TEST_F(ImportedTags, ComeWithoutTheirDamagedKids) {
  merge(tagged(""));
  close();
  const std::string paragraph = "trailer/Root/StructTreeRoot/K/K";
  EXPECT_TRUE(has(paragraph,
                  "/Alt(Words)/C[/Wide2/Tall]/ID(p)/K[0<</Type/OBJR/Obj" + referenceTo("pages/1/Annots/1")));
  EXPECT_EQ(show(paragraph + "/A/1/Mine"), "1");
  EXPECT_TRUE(has("trailer/Root/StructTreeRoot/ParentTree/Nums/2", "[" + referenceTo(paragraph) + "null]"));
  // The brackets right after /Color show that /Odd was left out.
  EXPECT_TRUE(has("trailer/Root/StructTreeRoot/ClassMap", "/Padding.5/Color[100]>>"));
  EXPECT_EQ(show("pages/1/Resources/Properties/M/MCID"), "0");
  EXPECT_EQ(show("trailer/Root/MarkInfo/Marked"), "true");
}

// The pages still come.
TEST_F(ImportedTags, AreDroppedWhenTheirTopIsDamaged) {
  EXPECT_EQ(merge(tagged("/Pg 5 0 R")), 2);
  close();
  EXPECT_EQ(show("trailer/Root/StructTreeRoot"), "null");
}

// The catalogue is imported here without any page.
TEST_F(ImportedTags, DoNotDescribeThePagesOfOthers) {
  rbpdfAppend(pdf);
  rbpdfEndPage(pdf);
  open(tagged(""));
  EXPECT_TRUE(rbpdfImportCatalogObjects(pdf));
  close();
  EXPECT_EQ(show("trailer/Root/StructTreeRoot"), "null");
}

// Closing also proves that no error was reported.
TEST_F(ImportedTags, OfTwoFilesAreNotJoined) {
  merge(tagged(""));
  merge(tagged(""));
  close();
  EXPECT_EQ(show("trailer/Root/StructTreeRoot"), "null");
}

TEST_F(ImportedTags, GoWithoutAWordWhenThereAreNone) {
  merge(Annotated{.catalog = "/StructTreeRoot<</Type/StructTreeRoot>>"});
  merge(tagged(""));
  close();
}

// Two pages are taken, yet the warning comes once.
TEST_F(ImportedTags, EndThoseOfTheDocumentWithOneWarning) {
  rbpdfCreateStructureTree(pdf);
  open(tagged(""));
  EXPECT_GT(takePage(1), -1);
  EXPECT_GT(takePage(2), -1);
  EXPECT_EQ(
      pdf.TakeErrors(),
      "ImportPageEx: Cannot create structure tree. Incomplete structure data has already been imported!\n");
  close();
  EXPECT_EQ(show("trailer/Root/StructTreeRoot"), "null");
}

}  // namespace
