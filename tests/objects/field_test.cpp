/*
 * Checks what form fields write into their dictionaries and how fields that belong together depend
 * on each other. A table of cases covers the kinds of field one by one through entriesOf, which
 * adds a field to a fresh frame and strips what widgets have in common. Radio does the same for a
 * group of buttons, whose states may be renamed when they are written. The last test builds a
 * whole form, numbers and writes it in two passes, and has another program read it back. Parents
 * and kids are linked by plain pointers, which the tests set on both sides.
 */
#include "objects/form/field.h"

#include <gtest/gtest.h>

#include <functional>
#include <map>

#include "foundation/errors.h"
#include "objects/core/object_tree.h"
#include "objects/navigation/action.h"
#include "objects/page/page.h"
#include "support/object_frame.h"
#include "support/pdf_check.h"

using namespace Vidudi;

namespace {

// A small red form that serves as appearance or icon. The Radio helper uses it as a page as well,
// where just its identity matters.
struct Template : CPDFPage {
  Template() : CPDFPage(64, DEDIRO::ResourceKind::Template) {
    SetInUse();
    mediaBox = {0, 0, 20, 10};
    content.Write("1 0 0 rg 0 0 20 10 re f");
  }
};

// The dictionary of the field, without what every widget has.
std::string entriesOf(CPDFField& field) {
  ObjectFrame frame;
  frame.writeDate.AssignAnsi("D:2000");
  EXPECT_EQ(frame.Add(field), 0);
  std::string text = frame.Text();
  const size_t begin = text.find("<<") + 2;
  text = text.substr(begin, text.find(">>\rendobj") - begin);
  // A group has no widget of its own, so either text may be missing. The rectangle is all zeros
  // because the fields compared this way never get one.
  for (const std::string_view common : {"/Type/Annot/Subtype/Widget", "/Rect[0 0 0 0]"}) {
    if (const size_t place = text.find(common); place != std::string::npos) text.erase(place, common.size());
  }
  return text;
}

// One field and the text expected for it. The function sets members on a field that was just made
// with the type, so cases cannot influence each other.
struct Case {
  const char* entries;
  int32_t type;
  std::function<void(CPDFField&)> fill;
};

const Case kCases[] = {
    {"/MK<</CA(4)>>/FT/Btn/F 4/H/N/V/Yes/AS/Yes/DV/Off", ftCheckBox,
     [](auto& f) {
       // The present state and the default are independent: checked gives /V and /AS, defState
       // gives /DV. The next case sets neither and gets /AS/Off alone.
       f.expValue.Assign("Yes");
       f.checked = true;
       f.data.defState = cbUnChecked;
     }},
    {"/MK<</CA(4)>>/FT/Btn/F 4/H/N/AS/Off", ftCheckBox, [](auto& f) { f.expValue.Assign("Yes"); }},
    {"/MK<</BG[0.2]/BC[1 0 0 0]/R 90>>/FT/Tx/F 4/Ff 4096/DA(/Helv 0 Tf)/V(a)/DV(b)/MaxLen 9/Q 2", ftText,
     [](auto& f) {
       // 51 of 255 is the grey 0.2. For CMYK the highest byte is cyan, so FF000000 becomes 1 0 0
       // 0.
       f.backColor = 51, f.backColorSpace = Vidudi::esDeviceGray;
       f.borderColor = 0xFF000000, f.borderColorSpace = Vidudi::esDeviceCMYK;
       f.rotate = 90;
       // A text field is written without /H, so this leaves no trace in the expected text.
       f.highlightMode = hmPush;
       f.data.fieldFlags = ffMultiline;
       f.defaultAppearance = "/Helv 0 Tf";
       f.data.value.AssignAnsi("a"), f.data.defValue.AssignAnsi("b");
       f.data.maxLen = 9;
       f.textAlign = 2;
     }},
    // Borders: the usual one only where it is to be stated.
    {"/MK<</BC[0 0 0]>>/FT/Tx/F 4", ftText, [](auto& f) { f.borderColor = 0; }},
    {"/BS<</W 1/S/S>>/MK<</BC[0 0 0]>>/FT/Tx/F 4", ftText,
     [](auto& f) { f.borderColor = 0, f.border.isStated = true; }},
    {"/BS<</W 2/S/S>>/MK<</BC[0 0 0]>>/FT/Tx/F 4", ftText,
     [](auto& f) { f.borderColor = 0, f.border.width = 2; }},
    {"/FT/Tx/F 4", ftText, [](auto& f) { f.borderColor = 0, f.border.width = 0; }},
    {"/BS<</W 1/S/D/D[4 2]>>/FT/Tx/F 4", ftText,
     [](auto& f) {
       // A dash pattern is enough to have the border written, without a colour and with the usual
       // width of 1.
       f.border.SetDashPattern({4, 2});
     }},
    // Names and tool tips.
    {"/FT/Tx/T(n)/NM(u)/TU(tip)/TM(m)/F 4/StructParent 3", ftText,
     [](auto& f) {
       f.data.name.AssignAnsi("n"), f.uniqueName.AssignAnsi("u"), f.data.toolTip.AssignAnsi("tip");
       f.data.mapName.AssignAnsi("m");
       f.structParent = 3;
     }},
    // Two of three lines are selected.
    {"/FT/Ch/F 4/Ff 2097152/H/N/Opt[(a)[(2)(b)](c)]/TI 1/V[(2)(c)]/I[1 2]/DV[(2)(c)]", ftListBox,
     [](auto& f) {
       f.data.fieldFlags = ffMultiSelect;
       f.data.topIndex = 1;
       for (const char* line : {"a", "b", "c"}) {
         // Selects b and c, which are the indices 1 and 2 of the expected /I.
         f.data.choiceValues.push_back({.value = DEDIRO::TDualString(line), .selected = *line != 'a'});
       }
       // An export value makes the option a pair, with the export value first. /V then names the
       // line by it, while c, which has none, goes by its text.
       f.data.choiceValues[1].expValue.AssignAnsi("2");
     }},
    {"/FT/Ch/F 4/H/N/Opt[(a)(b)]/V(a)/DV(x)", ftComboBox,
     [](auto& f) {
       for (const char* line : {"a", "b"}) {
         // Both lines are selected, but a combo box has one value: the first selected line. It
         // also wins over the value set below, so "y" does not appear. The next case has no lines
         // and writes it.
         f.data.choiceValues.push_back({.value = DEDIRO::TDualString(line), .selected = true});
       }
       f.data.value.AssignAnsi("y"), f.data.defValue.AssignAnsi("x");
     }},
    {"/FT/Ch/F 4/H/N/V(y)", ftComboBox, [](auto& f) { f.data.value.AssignAnsi("y"); }},
    {"/FT/Sig/F 4/H/N/M(D:2000)/V 6 0 R", ftSignature,
     [](auto& f) { f.sigDict = std::make_unique<CPDFSigDict>(); }},
    {"/T(group)/F 4", ftGroup, [](auto& f) { f.data.name.AssignAnsi("group"); }},
};

}  // namespace

TEST(Field, EveryKindWritesItself) {
  for (const Case& c : kCases) {
    CPDFField field(c.type, 0, 0);
    c.fill(field);
    EXPECT_EQ(entriesOf(field), c.entries);
  }
}

TEST(Field, PushButton) {
  CPDFButton plain(0, 0), button(0, 0);
  // 65540 is 65536, the flag of a push button, plus 4, which keeps it from being exported.
  EXPECT_EQ(entriesOf(plain), "/FT/Btn/Ff 65540/H/P");

  Template up, icon;
  // The first index is the normal appearance, the second the pressed one, and a button takes
  // either the on or the off form. The same template used twice is one object, number 6, so the
  // icon gets 7.
  button.stateAppearances[0].on = &up;
  button.stateAppearances[1].off = &up;
  button.upImage = &icon;
  button.caption.AssignAnsi("Go");
  button.rolloverCaption.AssignAnsi("!");
  // Just the horizontal position is given; the vertical one stays in the middle, hence [0 0.5].
  button.iconFit = {.scaleWhen = 'N', .posX = 0};
  button.captionPos = 6;
  EXPECT_EQ(entriesOf(button),
            "/MK<</I 7 0 R/CA(Go)/RC(!)/IF<</SW/N/A[0 0.5]>>/TP 6>>/AP<</N 6 0 R/D 6 0 R>>"
            "/FT/Btn/Ff 65540/H/P");
}

TEST(Field, ChoicesKeepTheirAlignment) {
  CPDFField choice(ftComboBox, 0, 0);
  choice.textAlign = taRight;
  EXPECT_PRED_FORMAT2(testing::IsSubstring, "/Q 2", entriesOf(choice));
}

TEST(Field, ActionsByEvent) {
  CPDFAction first(atNamed), second(atNamed), deleted(atNamed);
  // A deleted action is passed over and does not occupy its event, so the second action gets /F.
  deleted.ClearInUse();
  CPDFField field(ftText, 0, 0);
  field.action = &first;
  // The last two share a key with the first of them.
  field.addActions = {{&deleted, 10}, {&second, 10}, {&first, 8}, {&second, 99}, {&first, 3}};
  EXPECT_EQ(entriesOf(field), "/FT/Tx/F 4/A 6 0 R/AA<</F 7 0 R/Bl 6 0 R/U 7 0 R>>");
}

TEST(Field, CheckBoxNeedsANameForItsState) {
  ObjectFrame frame;
  CPDFField nameless(ftCheckBox, 0, 0), box(ftCheckBox, 0, 0);
  EXPECT_EQ(nameless.SetExpValue(""), kEmptyText);
  EXPECT_EQ(frame.Add(nameless), DEDIRO::kUnknownError);
  // The failure has to come before anything is written; half an object would spoil the output.
  EXPECT_EQ(frame.Text(), "");
  // The byte FC is escaped as it stands, not turned into UTF-8.
  EXPECT_EQ(box.SetExpValue("gr\xFCn"), 0);
  box.checked = true;
  EXPECT_NE(entriesOf(box).find("/AS/gr#FCn"), std::string::npos);
}

// One check box in two places, of which the first is deleted.
TEST(Field, ADeletedCheckBoxHasNoValue) {
  for (const bool otherIsOn : {false, true}) {
    CPDFField shared(ftGroup, 0, 0), deleted(ftCheckBox, 1, 0), box(ftCheckBox, 2, 1);
    shared.groupType = ftCheckBox;
    shared.sharedName = box.sharedName = true;
    // The deleted box is still checked and still named as the one that holds the value, though it
    // is no longer among the kids. The value must therefore come from the remaining box: present
    // when that is on, absent when it is off.
    shared.valueKid = &deleted;
    shared.kids = {&box};
    deleted.expValue.Assign("Yes");
    deleted.checked = true;
    deleted.ClearInUse();
    box.parent = &shared;
    box.expValue.Assign("Yes");
    box.checked = otherIsOn;
    EXPECT_EQ(entriesOf(shared).find("/V/Yes") != std::string::npos, otherIsOn);
  }
}

namespace {

// A radio button with the states given, and what it writes about them.
struct Radio {
  CPDFField field{ftRadioBtn, 0, 0};
  std::vector<std::unique_ptr<CPDFField>> buttons;
  Template page, otherPage;

  // Each button points back to the field and the page inside this object, so a Radio has to stay
  // where it was made.
  explicit Radio(std::initializer_list<const char*> states) {
    for (const char* state : states) {
      auto& button = *buttons.emplace_back(std::make_unique<CPDFField>(ftCheckBox, 0, 0));
      button.parent = &field;
      button.sharedName = true;
      button.page = &page;
      button.expValue.Assign(state);
      field.kids.push_back(&button);
    }
  }
  // Adds just the buttons; their parent is written along with them, as its /Opt is found in the
  // text. The result is that list, the value if one follows the list, and the states after
  // writing.
  std::string Values() {
    ObjectFrame frame;
    // Both pages need numbers before the buttons that are on them are written.
    for (Template* target : {&page, &otherPage}) frame.Number(*target);
    for (auto& button : buttons) EXPECT_EQ(frame.Add(*button), 0);
    const std::string text = frame.Text();
    std::string values;
    // The second key starts with the bracket that closes the list. So an expected text without a
    // value lacks that bracket, "/Opt[(a)() /0 /1", and one with a value has it,
    // "/Opt[(a)(a)]/V/1". A value without a list is not reported.
    for (const char* key : {"/Opt[", "]/V/"}) {
      if (const size_t begin = text.find(key); begin != std::string::npos) {
        values += text.substr(begin, text.find_first_of("]>", begin + 1) - begin);
      }
    }
    // Read after writing on purpose: where states clash, writing replaces them by the index of the
    // button.
    for (auto& button : buttons) values += " " + button->expValue.text();
    return values;
  }
};

}  // namespace

TEST(Field, RadioButtonsHaveStatesOfTheirOwn) {
  EXPECT_EQ(Radio({"a", "b"}).Values(), " /a /b");
  {
    // Two buttons on one page with equal states would go on together. They become /0 and /1, and
    // the list keeps the texts they stood for.
    Radio radio({"a", "a"});
    radio.buttons[1]->checked = true;
    EXPECT_EQ(radio.Values(), "/Opt[(a)(a)]/V/1 /0 /1");
  }
  {
    Radio radio({"a", "a"});
    // On different pages equal states are left alone.
    radio.buttons[1]->page = &radio.otherPage;
    EXPECT_EQ(radio.Values(), " /a /a");
  }
  {
    Radio radio({"a", "a"});
    // With this flag buttons of the same state are meant to go on together, so nothing is renamed.
    radio.field.data.fieldFlags |= ffRadioIsUnion;
    EXPECT_EQ(radio.Values(), " /a /a");
  }
  // "Off" is the state of every button that is not on.
  EXPECT_EQ(Radio({"On", "Off"}).Values(), "/Opt[(On)(Off) /0 /1");
  EXPECT_EQ(Radio({"a", ""}).Values(), "/Opt[(a)() /0 /1");  // a nameless one could not be written
  // Export values from a file: names when that is possible, else a list.
  const auto withList = [](std::initializer_list<DEDIRO::TDualString> texts) {
    Radio radio({"0", "1"});
    for (const auto& text : texts) radio.field.data.choiceValues.push_back({.value = text});
    return radio.Values();
  };
  using DEDIRO::TDualString;
  // A text beyond the last button is ignored.
  EXPECT_EQ(withList({TDualString("x"), TDualString("y"), TDualString("z")}), " /x /y");
  EXPECT_EQ(withList({TDualString("x"), TDualString("x")}), "/Opt[(x)(x) /0 /1");
  EXPECT_EQ(withList({TDualString("On"), TDualString("Off")}), "/Opt[(On)(Off) /0 /1");
  // The first button takes "1" from the list and the second falls back to its own state, "1" as
  // well. As the two clash, the list is written.
  EXPECT_EQ(withList({TDualString("1")}), "/Opt[(1)(1) /0 /1");  // the second has only its name
  // The second text does not fit a name, so both go into the list. Just its beginning is compared,
  // as the rest is in another encoding.
  EXPECT_NE(withList({TDualString("x"), TDualString(u"\u0416")}).find("/Opt[(x)("), std::string::npos);
}

// One page with every kind of field, read back by another program.
TEST(Field, AForm) {
  std::vector<std::unique_ptr<CPDFField>> fields;
  Template on, off;
  const auto add = [&](int32_t type, const char* name, CPDFField* parent = nullptr) -> CPDFField& {
    auto field =
        type == ftButton ? std::make_unique<CPDFButton>(0, 0) : std::make_unique<CPDFField>(type, 0, 0);
    field->data.name.AssignAnsi(name);
    field->defaultAppearance = "/Helv 9 Tf 0 g";
    // Every field is 10 high and starts 12 above the one before, so none overlap.
    const double y = 12.0 * static_cast<double>(fields.size());
    field->rect = {10, y, 60, y + 10};
    if (type == ftCheckBox) {
      field->stateAppearances[0] = {&on, &off};
      field->expValue.Assign("Yes");
    } else {
      field->appearance = &on;
    }
    if (parent) {
      field->parent = parent;
      // A kid without a name is another widget of its parent, not a field below it.
      field->sharedName = !*name;
      parent->kids.push_back(field.get());
    }
    // The vector may grow, but it holds pointers, so the references handed out before remain
    // valid.
    return *fields.emplace_back(std::move(field));
  };
  static_cast<CPDFButton&>(add(ftButton, "button")).caption.AssignAnsi("Go");
  add(ftCheckBox, "box").checked = true;
  add(ftText, "text").data.value.AssignUnicode(u"\u0416");

  CPDFField& radio = add(ftRadioBtn, "radio");
  radio.data.fieldFlags = ffRadio | ffNoToggleToOff;
  // Both buttons get the state "Yes" from add. On one page that clashes, so they are written as /0
  // and /1, and the checked one makes the radio's value /1.
  add(ftCheckBox, "", &radio);
  add(ftCheckBox, "", &radio).checked = true;

  CPDFField& group = add(ftGroup, "group");
  CPDFField& list = add(ftListBox, "list", &group);
  list.data.choiceValues = {{.value = DEDIRO::TDualString("one")},
                            {.value = DEDIRO::TDualString("two"), .selected = true}};

  // One field in two places.
  CPDFField& shared = add(ftGroup, "shared", &group);
  shared.groupType = ftText;
  shared.sharedName = true;
  shared.data.value.AssignAnsi("twice");
  add(ftText, "", &shared);
  add(ftText, "", &shared);

  ObjectFrame frame;
  std::string widgets, roots;
  // All numbers are given before anything is written, since parents and kids refer to each other.
  // Groups and the radio field are no widgets: they stay out of the annotations and are reached
  // through their kids.
  for (auto& field : fields) {
    if (field->fieldType != ftGroup && field->fieldType != ftRadioBtn) {
      frame.next = NumberObjects(*field, frame.next);
      widgets += " " + ObjectFrame::Ref(*field);
    }
  }
  for (auto& field : fields) {
    EXPECT_EQ(WriteObjects(*field, frame), 0);
    // The form lists just the top fields; the others are found through their parents.
    if (!field->parent) roots += " " + ObjectFrame::Ref(*field);
  }
  const std::string written = frame.Text();
  const std::string path = TestFile("form.pdf");
  ASSERT_TRUE(frame.Save(path, {.catalog = "/AcroForm<</Fields[" + roots +
                                           "]/DR<</Font<</Helv<</Type/Font/Subtype/Type1/BaseFont/Helvetica"
                                           ">>>>>>>>",
                                .page = "/Annots[" + widgets + "]"}));
  EXPECT_TRUE(IsValidPdf(path));

  const std::string json = OutputOf("qpdf --json --json-key=acroform " + path +
                                    " | python3 -c \"import json, sys\n"
                                    "for f in json.load(sys.stdin)['acroform']['fields']: "
                                    "print(f['fullname'], f['fieldtype'], f['value'])\"");
  // There is one line for each widget, so fields with two widgets come twice, with the same full
  // name and value.
  EXPECT_EQ(json,
            "button /Btn None\n"
            "box /Btn /Yes\n"
            "text /Tx u:\u0416\n"
            "radio /Btn /1\n"
            "radio /Btn /1\n"
            "group.list /Ch u:two\n"
            "group.shared /Tx u:twice\n"
            "group.shared /Tx u:twice\n");
  // The widgets of one field share the operators too: 2 buttons, 3 boxes ... but one for both texts.
  size_t count = 0;
  for (size_t at = 0; (at = written.find("/DA", at)) != std::string::npos; ++at) ++count;
  // Eleven fields were added and all of them were given operators, so nine are expected.
  EXPECT_EQ(count, fields.size() - 2);
}
