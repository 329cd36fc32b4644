/*
 * Checks what annotations write, first alone and then together in a PDF. Rows of a table make
 * filled annotations of many kinds through a factory, so each test gets fresh objects; one test
 * compares their entries exactly, another puts them on one page and has the saved file checked.
 * The remaining tests follow references between annotations: popups and replies, the order in
 * which a page link picks its target, and a 3D annotation with its model and view. Expected
 * numbers start at 5, and Text() empties the collected output with each call.
 */
#include "objects/annotation/annotation.h"

#include <gtest/gtest.h>

#include <functional>

#include "foundation/errors.h"
#include "objects/annotation/annotation_3d.h"
#include "objects/annotation/annotation_markup.h"
#include "objects/navigation/action.h"
#include "objects/page/page.h"
#include "support/object_frame.h"
#include "support/pdf_check.h"

using namespace Vidudi;

namespace {

// A template that fills its box.
struct Form : CPDFPage {
  // References to objects out of use get dropped, as the tests for replies and links show, so the
  // form marks itself as in use.
  Form() { SetInUse(); }
  int32_t WriteObject(ObjectWriter& writer) override {
    ObjectDict keys(writer, GetNumber());
    keys.Name("/Type", "/XObject");
    keys.Name("/Subtype", "/Form");
    // PDF viewers fit this box to the annotation's rectangle, so on the shared page its 20 by 10
    // is squeezed to 20 by 7.
    keys.Reals("/BBox", {0, 0, 20, 10});
    keys.Dict("/Resources");
    DEDIRO::CStream drawing(64);
    // Sets red as the fill colour and fills the whole box, which needs no fonts or images; the
    // resources can therefore stay empty.
    drawing.Write("1 0 0 rg 0 0 20 10 re f");
    return keys.EndWithStream(drawing);
  }
  // Empty because the form refers to no other objects.
  void VisitParts(const PartVisitor&) override {}
};

struct Case {
  const char* entries;  // the subtype and what follows, without "/Rect"
  // Makes a new annotation on each call, since writing gives an annotation a number that must not
  // carry over to the next test.
  std::function<std::unique_ptr<CPDFBaseAnnot>()> make;
};

template <class Annotation, class Fill>
Case is(const char* entries, Fill fill) {
  // For classes whose constructor takes no annotation type. The lambda copies fill, because the
  // row outlives this call.
  return {entries, [fill] {
            auto annotation = std::make_unique<Annotation>(0);
            fill(*annotation);
            return annotation;
          }};
}
template <class Annotation, class Fill>
Case is(const char* entries, int32_t type, Fill fill) {
  // For classes that serve several annotation types, such as atSquiggly for highlights; the type
  // goes before the 0.
  return {entries, [type, fill] {
            auto annotation = std::make_unique<Annotation>(type, 0);
            fill(*annotation);
            return annotation;
          }};
}

// The entries are compared as one string, so they must stand in the order in which they are
// written. Rows with little or no filling show what a kind writes by default.
const Case kCases[] = {
    is<CPDFCaretAnnot>("/Caret", [](auto&) {}),
    is<CPDFCaretAnnot>("/Caret/RD[1 0 0 0]/Sy/P", [](auto& a) { a.rectDiff[0] = 1, a.paragraph = true; }),
    is<CPDFCircleAnnot>("/Circle/BS<</W 1/S/S>>/C[1 0 0]/IC[0 0 0]/BE<</S/C/I 1.5>>", atCircle,
                        [](auto& a) {
                          // Red is the low byte: 0xFF gives 1 0 0, 0xFFFF gives 1 1 0 and 0xFF0000
                          // gives 0 0 1.
                          a.color = 0xFF;
                          a.backColor = 0;  // black
                          a.borderEffect = {1, 1.5};
                        }),
    is<CPDFPolyLAnnot>("/PolyLine/Vertices[0 1.5 2 3]", atPolyLine,
                       [](auto& a) {
                         // Coordinates lie flat as x, y pairs, so these are the points (0, 1.5)
                         // and (2, 3).
                         a.vertices = {0, 1.5, 2, 3};
                       }),
    is<CPDFLineAnnot>("/Line/M(D:2024)/L[1 2 3 4]/LE[/None/OpenArrow]",
                      [](auto& a) {
                        // A date of its own wins over the frame's writeDate, which appears as
                        // D:2000 in other rows.
                        a.modDate.AssignAnsi("D:2024");
                        a.line = {1, 2, 3, 4};
                        a.startStyle.Assign("None");
                        a.endStyle.Assign("OpenArrow");
                      }),
    is<CPDFHighlightAnnot>("/Squiggly/M(D:2000)/QuadPoints[0 9 9 9 0 0 9 0]", atSquiggly,
                           [](auto& a) { a.quadPoints = {0, 9, 9, 9, 0, 0, 9, 0}; }),
    is<CPDFInkAnnot>("/Ink/InkList[[1 2.25][3 4]]",
                     [](auto& a) {
                       // Each inner list is one stroke of x, y pairs; here both strokes have a
                       // single point.
                       a.strokes = {{1, 2.25}, {3, 4}};
                     }),
    is<CPDFInkAnnot>("/Ink/InkList[]", [](auto&) {}),
    is<CPDFStampAnnot>("/Stamp/M(D:2000)/Name/Draft", [](auto&) {}),
    is<CPDFStampAnnot>("/Stamp/M(D:2000)/Name/TopSecret", [](auto& a) { a.stampType = rsTopSecred; }),
    is<CPDFStampAnnot>("/Stamp/M(D:2000)", [](auto& a) { a.stampType = rsUserDefined; }),
    is<CPDFStampAnnot>("/Stamp/M(D:2000)/Name/Mine", [](auto& a) { a.stampName.Assign("Mine"); }),
    is<CPDFTextAnnot>("/Text/StructParent 3/C[1 1 0]/M(D:2000)/Name/Note/State(Marked)/StateModel(Marked)",
                      [](auto& a) {
                        a.structParent = 3;
                        a.color = 0xFFFF;
                        a.icon = 9;
                        a.state.AssignAnsi("Marked");
                        a.stateModel.AssignAnsi("Marked");
                      }),
    is<CPDFFreeTextAnnot>("/FreeText/BS<</W 2/S/D/D[6]>>/C[1 1 1]/T(me)/Contents(text)/M(D:2000)"
                          "/DA(0 g /Helv 9 Tf)/Q 0",
                          [](auto& a) {
                            // The dash pattern is left empty, yet a dashed border of width 2 is
                            // expected to state /D[6].
                            a.border = {bsDashed, 2, {}};
                            a.color = 0xFFFFFF;
                            a.author.AssignAnsi("me");
                            a.contents.AssignAnsi("text");
                            a.defaultAppearance = "0 g /Helv 9 Tf";
                            // PDF knows only left, centred and right for /Q, so justified text is
                            // written as 0, left.
                            a.align = taJustify;
                          }),
    is<CPDFSoundAnnot>("/Sound/Sound 6 0 R/Name/Mic",
                       [](auto& a) {
                         // The sound is held by the annotation but written as an object of its
                         // own, 6, next to the annotation's 5.
                         a.sound.rate = 8000;
                         a.sound.Write("12345678");
                         a.icon.Assign("Mic");
                       }),
    is<CPDFFileAttachAnnot>("/FileAttachment/M(D:2000)/FS 6 0 R/Name/Tag",
                            [](auto& a) {
                              a.fileSpec = std::make_unique<CPDFFileSpec>();
                              a.icon = faiTag;
                            }),
    is<CPDFWatermarkAnnot>(
        "/Watermark/FixedPrint<</Type/FixedPrint/Matrix[1 0 0 1 0 0]/V 0.5>>",
        [](auto& a) { a.fixedPrint = {.matrix = DEDIRO::Matrix(), .horizontal = 0, .vertical = 0.5}; }),
    is<CPDFUnknownAnnot>("/Projection/Subj(s)",
                         [](auto& a) { a.subtype.Assign("Projection"), a.subject.AssignAnsi("s"); }),
    is<CPDFAnnotation>("/Redact/CA 0.5", atRedact, [](auto& a) { a.opacity = 0.5; }),

    is<CPDFLinkAnnot>("/Link/Border[0 0 1]/A<</S/URI/URI(http://a)>>", atWebLink,
                      [](auto& a) { a.target = "http://a"; }),
    is<CPDFLinkAnnot>("/Link/Border[0 0 1]/A<</S/Launch/F<</F(a.txt)>>/NewWindow true>>", atFileLink,
                      [](auto& a) { a.target = "a.txt"; }),
    is<CPDFLinkAnnot>("/Link/H/O/Border[0 0 0]/BS<</W 0>>/Dest[3 0 R/Fit]", atPageLink,
                      [](auto& a) {
                        a.highlightMode = hmOutline;
                        a.border.width = 0;
                        // Colour 0 leaves out /C here, unlike backColor 0 in the circle row, which
                        // is written as black.
                        a.color = 0;
                        a.dest = {.page = 0, .values = {}, .type = dtFit};
                      }),
    is<CPDFLinkAnnot>("/Link/Border[0 0 2[3 1]]/C[0 0 1]/Dest[3 0 R/XYZ null null null]", atPageLink,
                      [](auto& a) {
                        a.border.width = 2;
                        // A dash pattern goes into the /Border array itself, as [0 0 2[3 1]], and
                        // no /BS is expected.
                        a.border.SetDashPattern({3, 1});
                        a.color = 0xFF0000;
                      }),
    is<CPDFLinkAnnot>("/Link/Border[0 0 1]/BS<</W 1/S/U>>/Dest[3 0 R/XYZ null null null]", atPageLink,
                      [](auto& a) { a.border.style = bsUnderline; }),
    // Viewers have their own borders, and invert a link unless it says otherwise.
    is<CPDFLinkAnnot>("/Link/H/N/A<</S/URI/URI(a)>>", atWebLink,
                      [](auto& a) {
                        a.highlightMode = hmNone;
                        a.border.isStated = false;
                        a.target = "a";
                      }),
};

}  // namespace

TEST(Annotation, EveryKindWritesItself) {
  for (const Case& c : kCases) {
    // A new frame for each row makes every annotation object 5.
    ObjectFrame frame;
    frame.pageNumbers = {ObjectFrame::kPage};
    frame.writeDate.AssignAnsi("D:2000");
    const auto annotation = c.make();
    annotation->rect = {10, 10, 30, 20};
    EXPECT_EQ(frame.Add(*annotation), 0);
    std::string text = frame.Text();
    // Cuts at the end of the first object, which also drops objects written after it, such as the
    // sound.
    text.resize(text.find(">>\rendobj"));
    const std::string rect = "/Rect[10 10 30 20]";
    // Must stop the test on failure, because erasing at npos would throw.
    ASSERT_NE(text.find(rect), std::string::npos);
    text.erase(text.find(rect), rect.size());
    EXPECT_EQ(text, "5 0 obj\r<</Subtype" + std::string(c.entries));
  }
}

TEST(Annotation, AllOnOnePage) {
  ObjectFrame frame;
  frame.pageNumbers = {ObjectFrame::kPage};
  std::vector<std::unique_ptr<CPDFBaseAnnot>> annotations;
  std::string list;
  Form form;
  for (const Case& c : kCases) {
    // Taken before the vector grows, so the rows start at 0. Each is 7 high with a gap of 1: the
    // third spans 16 to 23.
    const double y = 8.0 * static_cast<double>(annotations.size());
    auto& annotation = *annotations.emplace_back(c.make());
    annotation.rect = {10, y, 30, y + 7};
    annotation.flags = afPrint;
    annotation.appearance = &form;
    EXPECT_EQ(frame.Add(annotation), 0);
    // The reference needs the number that Add has just assigned.
    list += " " + ObjectFrame::Ref(annotation);
  }
  const std::string path = TestFile("annotations.pdf");
  ASSERT_TRUE(frame.Save(path, {.page = "/Annots[" + list + "]"}));
  EXPECT_TRUE(IsValidPdf(path));
  EXPECT_NE(OutputOf("pdfinfo -url " + path).find("http://a"), std::string::npos);
}

TEST(Annotation, RepliesAndPopups) {
  ObjectFrame frame;
  CPDFTextAnnot note(0);
  CPDFPopupAnnot popup(1);
  CPDFTextAnnot reply(2);
  // The failed call still uses up number 5, which the popup keeps; that is why the note becomes 6
  // below.
  EXPECT_EQ(frame.Add(popup), DEDIRO::kUnknownError);  // whose?
  note.popup = &popup;
  popup.parent = &note;
  popup.open = true;
  reply.inReplyTo = &note;
  reply.replyGroup = true;
  // The popup is written first and names its parent, so the note needs its number by now.
  frame.Number(note);
  // Number keeps a number that is already there, and calling WriteObject directly lets the same
  // annotation be written again after a change.
  const auto written = [&](CPDFBaseAnnot& annotation) {
    frame.Number(annotation);
    EXPECT_EQ(annotation.WriteObject(frame), 0);
    return frame.Text();
  };
  EXPECT_NE(written(popup).find("/Open true/Parent 6 0 R"), std::string::npos);
  EXPECT_NE(written(note).find("/Popup 5 0 R"), std::string::npos);
  EXPECT_NE(written(reply).find("/IRT 6 0 R/RT/Group"), std::string::npos);
  // The pointers stay set; being out of use is enough to drop /IRT and /Popup.
  note.ClearInUse();
  popup.ClearInUse();
  EXPECT_EQ(written(reply).find("/IRT"), std::string::npos);
  EXPECT_EQ(written(note).find("/Popup"), std::string::npos);
}

// The precedence is action, named destination, then page destination, and only the first of these
// is written. The URI action is separate: it goes to /PA beside whichever is chosen. This frame
// has no page numbers, so pages appear as plain indexes like 4 instead of references.
TEST(Annotation, PageLinksDoTheFirstThatTheyHave) {
  ObjectFrame frame;
  CPDFAction action(atNamed);
  CPDFAction uri(atURI);
  CPDFNamedDest named;
  named.name.AssignAnsi("chapter");
  frame.Add(action);
  frame.Add(uri);
  frame.Text();
  CPDFLinkAnnot link(atPageLink, 0);
  const auto target = [&] {
    EXPECT_EQ(link.WriteObject(frame), 0);
    const std::string text = frame.Text();
    // Finds the end of the default "/Border[0 0 1]"; adding 2 skips "1]" and lands on the slash of
    // the next key. Changing the link's border width would break this.
    const size_t begin = text.find("1]/") + 2;
    return text.substr(begin, text.find(">>") - begin);
  };
  EXPECT_EQ(target(), "/Dest[0/XYZ null null null]");
  link.uriAction = &uri;
  // With a URI action, a destination that was never set is no longer written, though one set
  // explicitly still is.
  EXPECT_EQ(target(), "/PA 6 0 R");
  link.dest = {.page = 4, .values = {}, .type = dtFit};
  EXPECT_EQ(target(), "/PA 6 0 R/Dest[4/Fit]");
  link.namedDest = &named;
  EXPECT_EQ(target(), "/PA 6 0 R/Dest(chapter)");
  link.action = &action;
  EXPECT_EQ(target(), "/PA 6 0 R/A 5 0 R");
  // Actions out of use count as absent, so the link falls back to the named destination.
  action.ClearInUse();
  uri.ClearInUse();
  EXPECT_EQ(target(), "/Dest(chapter)");
}

TEST(Annotation3D, ShowsAModel) {
  ObjectFrame frame;
  CPDF3DAnnot annotation(0);
  // Having no model is not an error: Add returns 0 but writes nothing and assigns no number.
  EXPECT_EQ(frame.Add(annotation), 0);
  EXPECT_EQ(frame.Text(), "");  // no model
  EXPECT_EQ(annotation.GetNumber(), 0u);

  CPDF3DStream model;
  annotation.stream = &model;
  annotation.defaultView.emplace().view = std::make_unique<CPDF3DViewDict>();
  // Expected as /A/PV for 2, /DIS/L for 3, then /TB false and /NP true.
  annotation.activation =
      T3DActivation{.activation = 2, .deactivationState = 3, .toolbar = false, .modelTree = true};
  annotation.interactive = false;
  annotation.viewBox = {0, 10, 20, 30};
  EXPECT_EQ(frame.Add(annotation), 0);
  const std::string text = frame.Text();
  EXPECT_NE(
      text.find("/AP<<>>/3DD 6 0 R/3DV 7 0 R/3DA<</A/PV/DIS/L/TB false/NP true>>/3DI false/3DB[0 8 20 30]>>"),
      std::string::npos)
      << text;

  // Wraps the model reference in a dictionary, <</3DD 6 0 R>>, instead of naming the stream
  // directly.
  annotation.refDict = true;
  // Replaces the earlier default view and destroys the view object it owned; a letter is written
  // as a name, /F, without another object.
  annotation.defaultView.emplace().letter = 'F';
  // With nothing but modelTree given, /3DA is expected to be absent, so /3DI follows the view at
  // once.
  annotation.activation = T3DActivation{.modelTree = true};
  EXPECT_EQ(annotation.WriteObject(frame), 0);
  EXPECT_NE(frame.Text().find("/AP<<>>/3DD<</3DD 6 0 R>>/3DV/F/3DI"), std::string::npos);
}
