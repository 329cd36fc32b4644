/*
 * Checks the text that PDF actions write against a table of expected dictionary entries. Each row
 * pairs an action type with a function that fills the action and the entries it should produce.
 * One test writes the rows one by one under a fixed number, and another links the same rows into a
 * ring and saves them as a PDF. The other tests cover a submit list, a missing destination and
 * scripts read back with pdfinfo. ObjectFrame hands out numbers and collects the output; Text()
 * also empties it, so earlier output must be drained before a comparison.
 */
#include "objects/navigation/action.h"

#include <gtest/gtest.h>

#include <functional>

#include "foundation/errors.h"
#include "objects/annotation/view3d.h"
#include "objects/core/name_tree.h"
#include "objects/form/field.h"
#include "objects/layer/oc_group.h"
#include "support/object_frame.h"
#include "support/pdf_check.h"

using namespace Vidudi;
using DEDIRO::TDualString;

namespace {

// What actions refer to: objects 5 to 8, the last of them deleted.
struct Targets {
  // Numbers follow the order of the Add calls: field 5, group 6, annotation 7, deleted 8. The
  // expected strings name these numbers, so a reordered or inserted Add breaks them.
  explicit Targets(ObjectFrame& frame) {
    group.SetInUse();
    frame.Add(field);
    frame.Add(group);
    frame.Add(annotation);
    frame.Add(deleted);
    // Cleared only after Add, so the field keeps a number but is out of use, and the lists below
    // must leave it out.
    deleted.ClearInUse();
    // The view is never added. It borrows number 5 from the field so that a reference to it, /V 5
    // 0 R, points at an object that exists.
    view.SetNumber(field.GetNumber());
    dest.name.AssignAnsi("chapter");
  }
  CPDFField field{ftText, 0, 0};
  CPDFOCGroup group;
  CPDFAnnotation annotation{atSquare, 0};
  CPDFField deleted{ftText, 1, 0};
  CPDF3DViewDict view;
  CPDFNamedDest dest;
};

// The list holds plain pointers, so the fields must live until the action has been written.
void list(CPDFAction& action, std::vector<CPDFField*> fields) {
  action.fieldList = std::make_shared<CPDFFieldList>();
  action.fieldList->widgets = std::move(fields);
}

struct Case {
  int32_t type;
  // The targets come in as an argument because the table is built before a test has created them.
  std::function<void(CPDFAction&, Targets&)> fill;
  const char* entries;
};

// Rows of one type cover its alternatives and limits: named action 14 gives /N/Quit but 15 gives
// no /N, and a list with only the deleted field gives an empty array.
const Case kCases[] = {
    {atGoTo,
     [](auto& a, auto&) {
       // Page 0 is an index into frame.pageNumbers, which holds just kPage, hence 3 0 R.
       a.dest = {.page = 0, .values = {1, 2, 3}};
     },
     "/S/GoTo/D[3 0 R/XYZ 1 2 3]"},
    {atGoTo, [](auto& a, auto& t) { a.namedDest = &t.dest; }, "/S/GoTo/D(chapter)"},
    {atGoToR, [](auto& a, auto&) { a.text.AssignAnsi("b.pdf"), a.param = 4; },
     "/S/GoToR/F(b.pdf)/D[4/FitH null]/NewWindow true"},
    {atGoToR,
     [](auto& a, auto&) { a.text.AssignAnsi("b.pdf"), a.remoteDest.AssignAnsi("x"), a.newWindow = true; },
     "/S/GoToR/F(b.pdf)/D(x)/NewWindow true"},
    {atHide,
     [](auto& a, auto& t) {
       list(a, {&t.field, &t.deleted}), a.hide = true;
     },
     "/S/Hide/T[5 0 R]/H true"},
    {atHide, [](auto& a, auto& t) { list(a, {&t.deleted}); }, "/S/Hide/T[]/H false"},
    {atImportData, [](auto& a, auto&) { a.text.AssignAnsi("a.fdf"); }, "/S/ImportData/F(a.fdf)"},
    {atJavaScript, [](auto& a, auto&) { a.text.AssignAnsi("beep()"); }, "/S/JavaScript/JS(beep\\(\\))"},
    {atLaunch, [](auto& a, auto&) { a.SetLaunchParams(foOpen, "a.txt", "", ""), a.newWindow = true; },
     "/S/Launch/F(a.txt)/NewWindow true"},
    {atLaunch, [](auto& a, auto&) { a.SetLaunchParams(foPrint, "a.txt", "dir", ""); },
     "/S/Launch/Win<</F(a.txt)/D(dir)/O(print)>>"},
    {atMovie, [](auto& a, auto& t) { a.targetAnnot = &t.annotation, a.param = 2; },
     "/S/Movie/Annotation 7 0 R/Operation/Pause"},
    {atMovie, [](auto& a, auto&) { a.text.AssignAnsi("title"), a.param = 9; },
     "/S/Movie/T(title)/Operation/Play"},
    {atNamed, [](auto& a, auto&) { a.param = 14; }, "/S/Named/N/Quit"},
    {atNamed, [](auto& a, auto&) { a.param = 15; }, "/S/Named"},
    {atReset, [](auto& a, auto& t) { list(a, {&t.field}), a.param = 1; },
     "/S/ResetForm/Fields[5 0 R]/Flags 1"},
    {atReset, [](auto& a, auto& t) { list(a, {&t.deleted}); }, "/S/ResetForm/Fields[]"},
    {atSetOCGState,
     [](auto& a, auto& t) {
       a.ocgStates = std::make_unique<TOCGStateList>();
       a.ocgStates->preserveRB = false;
       // Order and duplicates survive: state 0 gives /OFF 6 0 R, state 1 names the group twice
       // after /ON, and state 2 leaves /Toggle without groups.
       a.ocgStates->entries = {{0, {&t.group}}, {1, {&t.group, &t.group}}, {2, {}}};
     },
     "/S/SetOCGState/PreserveRB false/State[/OFF 6 0 R/ON 6 0 R 6 0 R/Toggle]"},
    {atSubmit, [](auto& a, auto& t) { a.text.AssignAnsi("http://a"), list(a, {&t.field}), a.param = 4; },
     "/S/SubmitForm/F<</FS/URL/F(http://a)>>/Flags 4/Fields[5 0 R]"},
    {atSubmit, [](auto&, auto&) {}, "/S/SubmitForm"},
    {atThread, [](auto& a, auto&) { a.threadDest.AssignAnsi("news"), a.param = CPDFAction::kNoBead; },
     "/S/Thread/D(news)"},
    {atTransition,
     [](auto& a, auto&) {
       a.transition = std::make_unique<TTransition>();
       *a.transition = {.style = 8,
                        .duration = 0.5,
                        .dimension = 2,
                        .motion = 1,
                        .direction = TTransition::kNoDirection,
                        .scale = 2,
                        .opaque = true};
     },
     "/S/Trans/Trans<</S/Fly/D 0.5/Dm/V/M/I/Di/None/SS 2/B true>>"},
    {atTransition,
     [](auto& a, auto&) {
       a.transition = std::make_unique<TTransition>();
       // 45 is not a direction that PDF defines for /Di; no entry is expected for it, so the
       // dictionary stays empty.
       a.transition->direction = 45;
     },
     "/S/Trans/Trans<<>>"},
    {atURI, [](auto& a, auto&) { a.text.AssignAnsi("http://a", true); }, "/S/URI/URI(http://a)"},
    {atGoTo3DView, [](auto& a, auto& t) { a.targetAnnot = &t.annotation, a.view3D = &t.view; },
     "/S/GoTo3DView/TA 7 0 R/V 5 0 R"},
    {atGoTo3DView, [](auto& a, auto& t) { a.targetAnnot = &t.annotation, a.param = 'N'; },
     "/S/GoTo3DView/TA 7 0 R/V/N"},
};

}  // namespace

TEST(Action, EveryTypeWritesItself) {
  ObjectFrame frame;
  frame.pageNumbers = {ObjectFrame::kPage};
  Targets targets(frame);
  std::vector<std::unique_ptr<CPDFAction>> chain;
  frame.Text();
  for (const Case& c : kCases) {
    CPDFAction action(c.type);
    c.fill(action, targets);
    // 9 is the first number after the targets. WriteObject is called directly, so each row can
    // reuse it.
    action.SetNumber(9);
    EXPECT_EQ(action.WriteObject(frame), 0);
    EXPECT_EQ(frame.Text(), "9 0 obj\r<<" + std::string(c.entries) + ">>\rendobj\r");
  }
}

TEST(Action, ChainsAreWrittenOnce) {
  ObjectFrame frame;
  frame.pageNumbers = {ObjectFrame::kPage};
  Targets targets(frame);
  std::vector<std::unique_ptr<CPDFAction>> chain;
  for (const Case& c : kCases) {
    auto action = std::make_unique<CPDFAction>(c.type);
    c.fill(*action, targets);
    if (!chain.empty()) chain.back()->next = action.get();
    chain.push_back(std::move(action));
  }
  // Closes the ring, so writing must stop at an action that it has already reached.
  chain.back()->next = chain.front().get();
  frame.Text();
  EXPECT_EQ(frame.Add(*chain.front()), 0);
  EXPECT_EQ(frame.Add(*chain.back()), 0);
  const std::string text = frame.Text();
  EXPECT_EQ(text.find("9 0 obj"), 0);
  EXPECT_NE(text.find("/Next 10 0 R>>\rendobj\r10 0 obj"), std::string::npos);
  // Object 9 must not come again before object 19. The search starts at 8, past the 7 characters
  // of the first "9 0 obj", and should next hit the tail of "19 0 obj", one character after its
  // start.
  EXPECT_EQ(text.find("9 0 obj", 8), text.find("19 0 obj") + 1);

  const std::string path = TestFile("actions.pdf");
  ASSERT_TRUE(frame.Save(path, {.catalog = "/OpenAction " + ObjectFrame::Ref(*chain.front())}));
  EXPECT_TRUE(IsValidPdf(path));
}

// Without a list the viewer would send every field.
TEST(Action, SubmitsNothingOfAGroupThatIsNotWritten) {
  CPDFField group(ftGroup, 0, 0);
  CPDFAction submit(atSubmit);
  list(submit, {&group});
  ObjectFrame frame;
  EXPECT_EQ(frame.Add(submit), 0);
  // An empty array differs from no entry: the table's atSubmit row without a list expects no
  // /Fields at all.
  EXPECT_PRED_FORMAT2(testing::IsSubstring, "/S/SubmitForm/Fields[]", frame.Text());
}

TEST(Action, GoToNeedsADestination) {
  ObjectFrame frame;
  CPDFAction action(atGoTo);
  EXPECT_EQ(frame.Add(action), DEDIRO::kUnknownError);
  EXPECT_EQ(frame.Text(), "");
}

TEST(Action, AnotherReaderFindsTheScripts) {
  // The script has 19 characters, so the padding makes exactly 128. That length still fits in the
  // action, while 129 below needs a second object.
  const std::string shortScript = "app.alert('short');" + std::string(128 - 19, ' ');
  const std::string longScript = "app.alert('long');" + std::string(129 - 18, ' ');
  std::u16string unicodeScript = u"app.alert('\u0142\u00F3d\u017A');";
  unicodeScript.resize(200, u' ');

  ObjectFrame frame;
  std::vector<std::unique_ptr<CPDFAction>> scripts;
  // Counts the objects a script takes by how far frame.next moves. The scripts stay in the vector
  // because the name tree later reads their names and numbers.
  const auto add = [&](const char* name, TDualString text, uint32_t objects) {
    auto& script = *scripts.emplace_back(std::make_unique<CPDFAction>(atJavaScript));
    script.name.AssignAnsi(name);
    script.text = std::move(text);
    const uint32_t first = frame.next;
    EXPECT_EQ(frame.Add(script), 0);
    EXPECT_EQ(frame.next, first + objects) << name;
  };
  frame.compressLevel = 1;
  add("a", TDualString(shortScript), 1);
  add("b", TDualString(longScript), 2);
  add("c", TDualString(unicodeScript), 2);
  NameTree tree;
  // The nodes take numbers from frame.next on, and the returned value must be stored back so that
  // later objects don't reuse them.
  frame.next = tree.NumberNodes(scripts.size(), frame.next);
  tree.WriteNames(
      frame, [&](size_t i) -> auto& { return scripts[i]->name; },
      [&](size_t i) { return scripts[i]->GetNumber(); });
  const std::string path = TestFile("scripts.pdf");
  ASSERT_TRUE(
      frame.Save(path, {.catalog = "/Names<</JavaScript " + ObjectFrame::Ref(tree.GetRoot()) + ">>"}));
  EXPECT_TRUE(IsValidPdf(path));
  const std::string found = OutputOf("pdfinfo -js " + path);
  for (const char* text :
       {"app.alert('short');", "app.alert('long');", "app.alert('\u0142\u00F3d\u017A');"}) {
    EXPECT_NE(found.find(text), std::string::npos) << text << " in:\n" << found;
  }
}
