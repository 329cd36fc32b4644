/*
 * Checks how bookmarks, destinations, articles, actions and scripts are made, changed, deleted and
 * written. The fixture's helpers read a bookmark, make a small script action and attach an action
 * to an object named by its type and number. Most tests build objects through the library's calls,
 * compare the returned numbers or error codes, then close the document and look at the result with
 * outside tools or in its raw objects. One test works on the document's own structures instead, to
 * build a ring of actions.
 */
#include "document/document.h"
#include "document/state/annotations.h"
#include "document/state/catalog.h"
#include "foundation/errors.h"
#include "interactive/actions/object_actions.h"
#include "interactive/form_support.h"

using namespace Vidudi;

namespace {

class Navigation : public FormTest {
 protected:
  TPDFBookmark bookmark(int32_t handle) {
    TPDFBookmark record{};
    EXPECT_TRUE(rbpdfGetBookmark(pdf, handle, &record));
    return record;
  }
  int32_t script() { return rbpdfCreateJSActionA(pdf, "run()"); }
  bool attach(int32_t type, int32_t object, int32_t action, int32_t event = oeOnMouseUp) {
    return rbpdfAddActionToObj(pdf, type, event, action, object);
  }
};

TEST_F(Navigation, BookmarksAreFoundOnceAlsoWhileTheyAreDeleted) {
  for (const char* title : {"Chapter 1", "CHAPTER 2", "Index", "chapter 3"})
    rbpdfAddBookmarkA(pdf, title, -1, 1, true);
  rbpdfAddBookmarkExW(pdf, u"Ωμέγα", 1, rbpdfCreateNamedDestA(pdf, "end", 2, dtFitH_Top, 100, 0, 0, 0),
                      false);
  EXPECT_EQ(rbpdfFindBookmarkA(pdf, 2, nullptr), 4);
  EXPECT_EQ(rbpdfFindBookmarkA(pdf, 0, ""), -1);
  // Three of the five titles match, whatever their case. Each deletion moves the later bookmarks
  // up a place, and the search must neither skip nor repeat one. Index and Ωμέγα remain, and the
  // latter, having lost its parent, moves to the top level.
  for (int32_t found = rbpdfFindBookmarkW(pdf, 0, u"chap"); found >= 0; found = rbpdfFindNextBookmark(pdf)) {
    rbpdfDeleteBookmark(pdf, found);
  }
  ASSERT_EQ(rbpdfGetBookmarkCount(pdf), 2);
  EXPECT_EQ(bookmark(0).DestPos.Bottom, 842);
  EXPECT_EQ(bookmark(1).Parent, -1);
  EXPECT_EQ(bookmark(1).DestPos.Left, 100);

  rbpdfChangeBookmarkW(pdf, 1, u"漢字", 0, 1, false);
  // Styles add up: bold and then italic leave both flags set, which together make 3.
  rbpdfSetBookmarkStyle(pdf, 0, fsBold, 0xFF);
  rbpdfSetBookmarkStyle(pdf, 0, fsItalic, 0xFF);
  rbpdfExchangeBookmarks(pdf, 0, 1);
  EXPECT_EQ(bookmark(0).Style, 3u);
  EXPECT_EQ(bookmark(1).ColorValue, 0xFFu);
  EXPECT_EQ(pdf.TakeErrors(), "");
  // Only bookmarks 0 and 1 are left, so 2 cannot be a parent.
  EXPECT_EQ(rbpdfAddBookmarkA(pdf, "", 2, 1, false), kNoParentBookmark);
  EXPECT_EQ(rbpdfAddBookmarkA(pdf, "", -1, -3, false), kNoSuchPage);
  EXPECT_FALSE(rbpdfSetBookmarkDest(pdf, 0, 8, 0, 0, 0, 0));
  rbpdfEndPage(pdf);
  rbpdfAppend(pdf);
  close();
  EXPECT_EQ(OutputOf("mutool show " + path + " outline | cut -d'#' -f1"),
            "-\t\"漢字\"\t\n|\t\t\"Index\"\t\n");
  EXPECT_NE(OutputOf("pdfinfo -dests " + path).find("2 [ FitH  100"), std::string::npos);
}

TEST_F(Navigation, ABookmarkLeadsWhereItWasLastSent) {
  const int32_t named = rbpdfCreateNamedDestA(pdf, "first", 1, dtFit, 0, 0, 0, 0);
  const int32_t shared = rbpdfCreateGoToAction(pdf, dtFit, 1, 0, 0, 0, 0);
  const int32_t followed = rbpdfCreateGoToActionEx(pdf, named);
  attach(otAction, followed, script());
  rbpdfAddBookmarkExA(pdf, "named", -1, named, false);
  // Bookmarks 1 and 3 share one action, and that of 2 has a script behind it. Sending 1 elsewhere
  // must leave the shared action as it is, or 3 would move along.
  for (const int32_t action : {shared, followed, shared})
    attach(otBookmark, rbpdfAddBookmarkA(pdf, "action", -1, 1, false), action);
  for (const int32_t moved : {0, 1, 2}) {
    rbpdfChangeBookmarkA(pdf, moved, "moved", -1, 2, false);
    EXPECT_EQ(bookmark(moved).DestPage, 2);
    EXPECT_EQ(bookmark(moved).DestType, dtFit);
    rbpdfSetBookmarkDest(pdf, moved, dtFitH_Top, 50, 0, 0, 0);
  }
  rbpdfChangeBookmarkA(pdf, 3, "renamed", -1, 1, false);
  EXPECT_EQ(rbpdfGetObjActionCount(pdf, otBookmark, 3), 1);
  rbpdfEndPage(pdf);
  rbpdfAppend(pdf);
  close();
  EXPECT_EQ(OutputOf("mutool show " + path + " outline | cut -d'&' -f1"),
            "|\t\"moved\"\t#page=2\n|\t\"moved\"\t#page=2\n|\t\"moved\"\t#page=2\n|\t\"renamed\"\t#page=1\n");
  EXPECT_NE(objects().find("/JS(run"), std::string::npos);
}

TEST_F(Navigation, ANameOfADestinationIsTakenInBothForms) {
  // A refused call does not use up the name: the next one gets it, with the number 0.
  EXPECT_EQ(rbpdfCreateNamedDestA(pdf, "a", 0, dtFit, 0, 0, 0, 0), kInvalidPageNumber);
  EXPECT_EQ(rbpdfCreateNamedDestA(pdf, "a", 1, dtFit, 0, 0, 0, 0), 0);
  EXPECT_EQ(rbpdfCreateNamedDestW(pdf, u"a", 1, dtFit, 0, 0, 0, 0), kDuplicateDestination);
}

TEST_F(Navigation, BeadsGoToTheLastThread) {
  EXPECT_EQ(rbpdfAddArticle(pdf, 0, 0, 9, 9), kNoOpenThread);
  rbpdfCreateArticleThreadA(pdf, "empty");
  EXPECT_EQ(rbpdfCreateArticleThreadW(pdf, u"story"), 1);
  EXPECT_EQ(rbpdfAddArticle(pdf, 1, 2, 3, 4), 0);
  close();
  EXPECT_TRUE(IsValidPdf(path));
  // The bead was given by its corner 1, 2 and its size 3 by 4. The file holds two corners instead:
  // 1 + 3 = 4 and 2 + 4 = 6.
  EXPECT_NE(objects().find("/R[1246]"), std::string::npos);
}

TEST_F(Navigation, ChainsAreSharedAndNeverBecomeRings) {
  const int32_t x = rbpdfAddBookmarkA(pdf, "x", -1, 1, false), y = rbpdfAddBookmarkA(pdf, "y", -1, 1, false);
  const int32_t a = script(), b = rbpdfCreateNamedAction(pdf, naQuit), c = rbpdfCreateResetAction(pdf);
  // x runs a and then b, and y shares b. Putting a behind b would close a ring, so that is
  // refused. Adding c to y puts it behind b, so x now runs three actions as well.
  EXPECT_TRUE(attach(otBookmark, x, a) && attach(otBookmark, x, b) && attach(otBookmark, y, b));
  EXPECT_FALSE(attach(otBookmark, y, a));
  EXPECT_FALSE(attach(otAction, c, c));
  EXPECT_TRUE(attach(otBookmark, y, c));
  EXPECT_EQ(rbpdfGetObjActionCount(pdf, otBookmark, x), 3);
  EXPECT_EQ(rbpdfGetActionTypeEx(pdf, otAction, a, 2), atReset);
  EXPECT_EQ(rbpdfGetActionTypeEx(pdf, otAction, a, 3), kInvalidActionIndex);
  pdf.TakeErrors();
  // This takes b out of the chain behind a. x then runs a and c, and b can no longer be removed
  // from it.
  EXPECT_TRUE(rbpdfDeleteActionFromObjEx(pdf, otAction, a, 0));
  EXPECT_EQ(rbpdfGetActionTypeEx(pdf, otBookmark, x, 1), atReset);
  EXPECT_FALSE(rbpdfDeleteActionFromObj(pdf, otBookmark, b, x));
  EXPECT_EQ(rbpdfGetObjActionCount(pdf, otAnnotation, 99), 0);
  EXPECT_EQ(pdf.TakeErrors(), "");
}

TEST(ObjectActions, CountAndOpenAnImportedRing) {
  Document doc;
  CPDFAction* ring[3];
  for (CPDFAction*& action : ring) action = &doc.annotations->AddAction(atNamed);
  // Each action leads to the next and the last to the first. Counting must stop at 3 instead of
  // going round, and taking out the opening action must leave the other two.
  for (int i = 0; i < 3; ++i) ring[i]->next = ring[(i + 1) % 3];
  doc.catalog->openAction = ring[0];
  ObjectActions actions(doc, otCatalog, 0);
  EXPECT_EQ(actions.Count(), 3);
  EXPECT_TRUE(actions.Detach(*ring[0]));
  EXPECT_EQ(actions.Count(), 2);
}

TEST_F(Navigation, EachObjectHasItsOwnEvents) {
  const int32_t button = rbpdfCreateButtonA(pdf, "b", "", -1, 0, 0, 20, 20);
  const int32_t field = text("t"), check = box("c", "Yes", false), buttons = radio("r", "A", true);
  const int32_t note = rbpdfTextAnnotA(pdf, 0, 0, 9, 9, "", "", 0, false);
  const struct {
    int32_t type, object, event;
    bool isAccepted;
  } cases[] = {
      {otField, button, oeOnBlur, true},
      {otField, button, oeOnKeyStroke, false},
      {otField, check, oeOnValidate, true},
      {otField, check, oeOnCalc, false},
      {otField, buttons, oeOnMouseUp, false},
      {otField, field, oeOnKeyStroke, true},
      {otField, field, oeOnCalc, true},
      {otField, field, oeOnMouseUp, true},
      {otPage, 1, oeOnClose, true},
      {otPage, 0, oeOnClose, false},
      {otPage, 1, oeOnMouseUp, false},
      {otCatalog, 9, oeOnOpen, true},
      {otCatalog, 0, oeOnClose, false},
      {otCatalog, 0, oeOnAfterPrinting, true},
      {otAnnotation, note, oeOnMouseUp, false},
      {otPageLink, note, oeOnMouseUp, false},
  };
  // An action is made even where attaching it is refused, so the number of each action is that of
  // its case.
  for (const auto& each : cases) {
    EXPECT_EQ(attach(each.type, each.object, script(), each.event), each.isAccepted) << &each - cases;
  }
  uint32_t length = 0, isUnicode = 0;
  int32_t event = 0;
  // The keystroke script was attached to the field first but stands second, so the order is not
  // that of attaching.
  EXPECT_STREQ(static_cast<const char*>(
                   rbpdfGetJavaScriptAction2(pdf, otField, field, 1, &length, &isUnicode, &event)),
               "run()");
  EXPECT_EQ(event, oeOnKeyStroke);
  // Action 6 belongs to the calculation of the text field. Without it two scripts remain there,
  // and the file needs no calculation order.
  EXPECT_TRUE(rbpdfDeleteActionFromObj(pdf, otField, 6, field));
  rbpdfDeleteJavaScripts(pdf, true);
  EXPECT_EQ(rbpdfGetObjActionCount(pdf, otCatalog, 0) + rbpdfGetObjActionCount(pdf, otPage, 1), 0);
  EXPECT_EQ(rbpdfGetObjActionCount(pdf, otField, field), 2);
  close();
  EXPECT_EQ(objects().find("/CO"), std::string::npos);
}

TEST_F(Navigation, ActionsAreWrittenWithTheirEntries) {
  const int32_t field = text("t"), layer = rbpdfCreateOCGA(pdf, "layer", true, true, oiAll);
  const int32_t submit = rbpdfCreateSubmitAction(pdf, sfHTML, "https://example.com");
  // In the file HTML adds 4 to the flags, and 1 says that the listed fields are left out, which
  // makes the 5 below.
  rbpdfAddFieldToFormAction(pdf, submit, field, false);
  rbpdfCreateHideAction(pdf, field, false);
  rbpdfCreateGoToRAction(pdf, "other.pdf", 2);
  rbpdfCreateGoToRActionEx(pdf, "é.pdf", "there", true);
  rbpdfCreateImpDataActionA(pdf, "data.fdf");
  rbpdfCreateLaunchAction(pdf, foPrint, "a.txt", "", "", false);
  rbpdfCreateSetOCGStateAction(pdf, nullptr, 0, &layer, 1, nullptr, 0, false);
  for (int32_t action = 0; action < rbpdfGetActionCount(pdf); ++action)
    attach(otCatalog, 0, action, oeOnOpen);
  close();
  EXPECT_EQ(pdf.TakeErrors(), "");
  const std::string all = objects();
  for (const char* piece : {"/Flags5", "/Hfalse", "/D[2/FitHnull]/F(other.pdf)", "/D(there)", "/UF<feff00e9",
                            "/F(data.fdf)", "/O(print)", "/State[/OFF"}) {
    EXPECT_NE(all.find(piece), std::string::npos) << piece;
  }
}

TEST_F(Navigation, ScriptsKeepTheirCharacters) {
  const std::u16string greek = u"alert('Ωμέγα');" + std::u16string(200, u' ');
  EXPECT_EQ(rbpdfAddJavaScriptW(pdf, "greek", greek.c_str()), 0);
  EXPECT_EQ(rbpdfAddJavaScriptW(pdf, "latin", u"alert('€')"), 1);
  EXPECT_EQ(rbpdfAddJavaScriptA(pdf, "greek", "x"), kDuplicateScriptName);
  // The euro sign is 0x80 in code page 1252, so the script comes back with one byte for each
  // character. The flag starts at 1 to show that the call clears it.
  uint32_t length = 0, isUnicode = 1;
  EXPECT_STREQ(static_cast<const char*>(rbpdfGetJavaScriptEx(pdf, "latin", &length, &isUnicode)),
               "alert('\x80')");
  EXPECT_FALSE(isUnicode);
  EXPECT_EQ(rbpdfGetJavaScriptEx(pdf, "none", &length, &isUnicode), nullptr);
  EXPECT_EQ(length, 0u);
  close();
  const std::string scripts = OutputOf("pdfinfo -js " + path);
  EXPECT_NE(scripts.find("alert('Ωμέγα');"), std::string::npos) << scripts;
  EXPECT_NE(scripts.find("alert('€')"), std::string::npos);
}

}  // namespace
