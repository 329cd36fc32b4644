// Form fields: their tree, their values, and what is left when they are deleted.
#include <algorithm>
#include <array>
#include <cmath>
#include <functional>
#include <random>
#include <vector>

#include "document/document.h"
#include "document/state/annotations.h"
#include "document/state/forms.h"
#include "document/state/navigation.h"
#include "interactive/actions/action_chains.h"
#include "interactive/form_support.h"
#include "interactive/forms/fields/field_delete.h"
#include "interactive/forms/fields/field_formats.h"
#include "interactive/forms/fields/field_tree.h"

using namespace Vidudi;

namespace {

using Fields = FormTest;

// A second field of the same name becomes another widget below a common parent. Value and
// alignment belong to that parent, whichever widget they are set through.
TEST_F(Fields, OfOneNameShareAParentAndItsValue) {
  EXPECT_EQ(text("a"), 0);
  rbpdfSetTextFieldValueExA(pdf, 0, "first");
  // The parent is made along with the second widget, right behind it. So the widgets get 0, 1 and
  // 3, and 2 is the parent that a search by name returns.
  EXPECT_EQ(text("a"), 1);
  EXPECT_EQ(text("a"), 3);
  EXPECT_EQ(rbpdfFindFieldA(pdf, "a"), 2);
  EXPECT_EQ(record(2).KidCount, 3);
  EXPECT_STREQ(static_cast<const char*>(record(0).FieldName), "a");
  EXPECT_STREQ(static_cast<const char*>(record(2).Value), "first");
  rbpdfSetTextFieldValueW(pdf, 3, u"shared", nullptr, taRight);
  EXPECT_EQ(rbpdfGetFieldTextAlign(pdf, 0), taRight);

  combo("c");
  combo("c");
  const int32_t shared = rbpdfFindFieldA(pdf, "c");
  // The flags asked for lack ffCombo and contain ffRadio. The result is the other way round,
  // because the kind of a field can't be changed through its flags.
  rbpdfSetFieldFlags(pdf, shared, ffReadOnly | ffPrint | ffRadio, true);
  EXPECT_EQ(rbpdfGetFieldFlags(pdf, shared), ffCombo | ffReadOnly | ffPrint);
  rbpdfAddValToChoiceField(pdf, shared - 1, "x", "Ex", true);
  close();
  EXPECT_TRUE(IsValidPdf(path));
  EXPECT_EQ(values(), ";a=shared;c=x");
  EXPECT_EQ(pdf.TakeErrors(), "");
}

// A refused call must not leave a half-made field behind, so the count taken after the allowed
// fields is compared again once the refusals are through.
TEST_F(Fields, AreRefusedWithoutATrace) {
  const int32_t plain = text("t");
  const int32_t group = rbpdfCreateGroupField(pdf, "g", -1);
  const int32_t buttons = radio("r", "A", true);
  rbpdfCreateGroupField(pdf, "inner", group);
  const int32_t count = rbpdfGetFieldCount(pdf);
  EXPECT_EQ(box("t", "Yes", false), kDuplicateFieldName);
  EXPECT_EQ(radio("r", "B", false), kDuplicateFieldName);
  EXPECT_EQ(rbpdfCreateGroupField(pdf, "inner", group), kDuplicateFieldName);
  EXPECT_EQ(text("a.b", group), kPeriodInFieldName);
  // Handles start at 0, so the count is the first one without a field. A plain text field gives
  // the same error as a parent, while a radio button group gives another.
  EXPECT_EQ(text("x", count), kNoParentField);
  EXPECT_EQ(text("x", plain), kNoParentField);
  EXPECT_EQ(text("x", buttons), kBadParentField);
  EXPECT_EQ(box("", "Yes", false), kEmptyFieldName);
  EXPECT_EQ(box("b", "", false), kEmptyExportValue);
  EXPECT_EQ(rbpdfCreateButtonA(pdf, "b", "", -1, 0, 0, 4.9, 10), kFieldTooSmall);
  EXPECT_EQ(rbpdfCreateButtonA(pdf, "b", "", -1, NAN, 0, 10, 10), kInvalidValue);
  EXPECT_FALSE(rbpdfSetFieldName(pdf, plain, "a.b"));
  // This comes last because the font stays selected, and text fields are refused as long as it is.
  rbpdfSetFontA(pdf, "Helvetica", 0, 10, false, cpMacRoman);
  EXPECT_EQ(text("x"), kFieldNeedsCodePage1252);
  EXPECT_EQ(rbpdfGetFieldCount(pdf), count);
  close();
  EXPECT_TRUE(IsValidPdf(path)) << "with groups that stayed empty";
}

TEST_F(Fields, AreFoundByTheirFullName) {
  const int32_t inA = text("t", rbpdfCreateGroupField(pdf, "g", rbpdfCreateGroupField(pdf, "a", -1)));
  const int32_t inTop = text("t", rbpdfCreateGroupField(pdf, "g", -1));
  const int32_t inB = text("t", rbpdfCreateGroupField(pdf, "g", rbpdfCreateGroupField(pdf, "b", -1)));
  // The exact full name wins, so g.t is the field at the top and not a.g.t. The leading x in
  // x.b.g.t matches nothing and is passed over, and of the three fields called t the last one made
  // is returned. An unknown or empty last part finds nothing.
  const std::pair<const char*, int32_t> cases[] = {
      {"a.g.t", inA}, {"b.g.t", inB}, {"g.t", inTop}, {"x.b.g.t", inB}, {"t", inB}, {"g.x", -1}, {"t.", -1}};
  for (const auto& [name, handle] : cases) EXPECT_EQ(rbpdfFindFieldA(pdf, name), handle) << name;
  EXPECT_EQ(rbpdfCheckFieldNames(pdf), -1);
  // The handles run from 0 to 7, so inB - 2 is 5, the group b. Once it is called a, two groups at
  // the top share that name, and the check returns the later one.
  rbpdfSetFieldName(pdf, inB - 2, "a");
  EXPECT_EQ(rbpdfCheckFieldNames(pdf), inB - 2);
  EXPECT_EQ(rbpdfFindFieldW(pdf, u"b"), -1);
  EXPECT_EQ(pdf.TakeErrors(), "");
}

TEST_F(Fields, AreFoundBeforeOthersOfTheirNameInGroups) {
  text("first");
  const int32_t name = text("name");
  const int32_t inGroup = text("name", rbpdfCreateGroupField(pdf, "group", -1));
  EXPECT_EQ(rbpdfFindFieldA(pdf, "name"), name);
  rbpdfDeleteFieldEx(pdf, "name");
  EXPECT_EQ(rbpdfFindFieldA(pdf, "name"), inGroup);
}

// Renaming one widget splits it off as a field of its own. It takes the current value and flags
// with it, and later changes to the old name no longer reach it.
TEST_F(Fields, LeaveThoseOfTheirNameWhenTheyAreRenamed) {
  for (const char* name : {"a", "a", "a"}) rbpdfSetTextFieldValueExA(pdf, text(name), "value");
  rbpdfSetFieldFlags(pdf, rbpdfFindFieldA(pdf, "a"), ffRequired, false);
  // The widgets are 0, 1 and 3, with the parent at 2. Widget 1 leaves before the value becomes
  // new, so the file has b=value, while 0 and 3 leave later and give c=new and d=new.
  EXPECT_TRUE(rbpdfSetFieldName(pdf, 1, "b"));
  EXPECT_TRUE(rbpdfSetFieldName(pdf, 0, "a")) << "which it has already";
  rbpdfSetTextFieldValueExA(pdf, rbpdfFindFieldA(pdf, "a"), "new");
  EXPECT_EQ(rbpdfGetFieldFlags(pdf, 1) & ffRequired, ffRequired);
  EXPECT_TRUE(rbpdfSetFieldName(pdf, 0, "c"));
  EXPECT_TRUE(rbpdfSetFieldName(pdf, 3, "d")) << "the last widget, and so the field";
  const int32_t buttons = radio("r", "A", true);
  EXPECT_FALSE(rbpdfSetFieldName(pdf, buttons + 1, "e"));
  constexpr double kMarkSize = 9;
  rbpdfSetFontA(pdf, "Helvetica", fsNone, kMarkSize, false, cp1252);
  box("x", "Yes", false);
  const int32_t second = box("x", "Yes", true);
  rbpdfSetFieldName(pdf, second, "y");
  EXPECT_EQ(record(second).FontSize, kMarkSize);
  close();
  EXPECT_EQ(values(), ";c=new;b=value;d=new;r=A;y=Yes;x");
}

TEST_F(Fields, ShareTheirToolTip) {
  text("t");
  text("t");
  const int32_t buttons = radio("r", "A", true);
  for (const int32_t field : {0, 1, buttons + 1}) {
    rbpdfSetFieldToolTipA(pdf, field, "8-bit");
    EXPECT_STREQ(static_cast<const char*>(record(field).ToolTip), "8-bit");
    rbpdfSetFieldToolTipW(pdf, field, u"UTF-16");
    const void* tip = nullptr;
    uint32_t isUnicode = 0;
    EXPECT_EQ(rbpdfGetFieldToolTip(pdf, field, &tip, &isUnicode), 6);
    EXPECT_TRUE(isUnicode);
  }
}

// Viewers take the flags of the widget for those of the field.
TEST_F(Fields, StayWhatTheyAreWhenOneOfTheirWidgetsGetsFlags) {
  combo("c");
  rbpdfSetFieldFlags(pdf, combo("c"), ffReadOnly, false);
  rbpdfSetFieldFlags(pdf, radio("r", "A", true) + 1, ffReadOnly, false);
  close();
  // The number behind /Ff is the sum of the flags, so it is found only if ffReadOnly was added to
  // the flags of the kind instead of replacing them.
  EXPECT_NE(objects().find("/Ff" + std::to_string(ffCombo | ffReadOnly)), std::string::npos);
  EXPECT_NE(objects().find("/Ff" + std::to_string(ffRadio | ffNoToggleToOff | ffReadOnly)),
            std::string::npos);
}

TEST_F(Fields, AreReadBehindTheirLabels) {
  rbpdfCreateStructureTree(pdf);
  rbpdfSetFontA(pdf, "Helvetica", fsNone, 12, false, cp1252);
  rbpdfWriteTextA(pdf, 50, 700, "Name", 4);
  text("name");
  rbpdfWriteTextA(pdf, 50, 650, "Town", 4);
  rbpdfWebLinkA(pdf, 50, 640, 90, 20, "https://example.com");
  close();
  EXPECT_EQ(
      OutputOf("pdfinfo -struct-text " + path + " 2>/dev/null | grep -oE 'Name|Town|Object' | tr -d '\\n'"),
      "NameObjectTownObject");
}

TEST_F(Fields, AreSortedOnTheirPage) {
  for (const char* name : {"b", "a", "c"}) text(name);
  const auto order = [&] {
    std::string names;
    TPDFField field{};
    for (uint32_t i = 0; i < 3 && rbpdfGetPageField(pdf, i, &field); ++i)
      names += static_cast<const char*>(field.FieldName);
    return names;
  };
  rbpdfSortFieldsByName(pdf);
  EXPECT_EQ(order(), "cba");
  // Only a gets a new index, and -5 puts it first. The other two return to the order in which they
  // were made, although the sort by name had put c before b.
  rbpdfSetFieldIndex(pdf, 1, -5);
  rbpdfSortFieldsByIndex(pdf);
  EXPECT_EQ(order(), "abc");
  EXPECT_EQ(rbpdfGetFieldIndex(pdf, 1), -5);
  EXPECT_EQ(pdf.TakeErrors(), "") << "a negative index is no error";
}

TEST_F(Fields, RadioButtonsSwitchTogetherByTheirValue) {
  const int32_t group = radio("r", "A", true);
  box("", "B", true, group);
  box("", "A", false, group);
  const auto states = [&] { return std::vector{record(1).Checked, record(2).Checked, record(3).Checked}; };
  // Handles 1 to 3 export A, B and A. B was made checked after the first A and took the check from
  // it. Checking 1 then turns on 3 as well and clears 2.
  EXPECT_EQ(states(), (std::vector{0u, 1u, 0u}));
  rbpdfSetCheckBoxState(pdf, 1, true);
  EXPECT_EQ(states(), (std::vector{1u, 0u, 1u}));
  // Index 2 is the third button, counted from 0. It now exports C instead of A, so it no longer
  // follows button 1, and its default state stays 0 below.
  rbpdfSetFieldExpValue(pdf, group, 2, nullptr, "C", true);
  rbpdfSetCheckBoxState(pdf, 2, true);
  rbpdfSetCheckBoxDefState(pdf, 1, true);
  rbpdfSetCheckBoxDefState(pdf, 2, false);
  EXPECT_EQ(rbpdfGetCheckBoxDefState(pdf, 1), 1);
  EXPECT_EQ(rbpdfGetCheckBoxDefState(pdf, 3), 0);

  box("s", "One", false);
  const int32_t second = box("s", "Two", true);
  rbpdfSetCheckBoxState(pdf, rbpdfFindFieldA(pdf, "s"), false);
  EXPECT_FALSE(record(second).Checked);
  rbpdfSetCheckBoxState(pdf, second, true);
  close();
  EXPECT_EQ(values(), ";r=B;s=Two");
}

// Viewers reset a field to its own default, not to those of its widgets.
TEST_F(Fields, AreResetToTheDefaultButton) {
  // The inner call runs first and returns the group that the new button joins. The button made
  // checked is the default until another one is set, as B is in the second group.
  box("", "B", false, radio("as made", "A", true));
  rbpdfSetCheckBoxDefState(pdf, box("", "B", false, radio("changed", "A", true)), true);
  box("shared", "A", true);
  box("shared", "B", false);
  close();
  EXPECT_EQ(OutputOf("mutool show " + path + " 'trailer/Root/AcroForm/Fields/*/DV' 2>/dev/null"),
            "/A\n/B\n/A\n");
}

// Browsers show the default of a field that says nothing about its value.
TEST_F(Fields, SayThatTheyAreEmptyWhereTheyHaveADefault) {
  // The value is empty and the default is Germany, so the file needs an empty string as value. The
  // plain field has no default and gets neither key.
  rbpdfSetTextFieldValueA(pdf, text("text"), "", "Germany", taLeft);
  text("plain");
  const int32_t button = radio("radio", "A", false);
  rbpdfSetCheckBoxDefState(pdf, button + 1, true);
  close();
  const auto show = [&](const std::string& key) {
    return OutputOf("mutool show " + path + " 'trailer/Root/AcroForm/Fields/*/" + key + "' 2>/dev/null");
  };
  EXPECT_EQ(show("V"), "()\nnull\n/Off\n");
  EXPECT_EQ(show("DV"), "(Germany)\nnull\n/A\n");
}

TEST_F(Fields, ChoicesKeepTheirEntriesUniqueAndTheirSelectionWhole) {
  const int32_t many = list("l");
  rbpdfSetFieldFlags(pdf, many, ffMultiSelect, false);
  const std::string longValue(600, 'x');
  EXPECT_TRUE(rbpdfAddValToChoiceField(pdf, many, longValue.c_str(), "Red", true));
  EXPECT_TRUE(rbpdfAddValToChoiceField(pdf, many, nullptr, "red", true));
  EXPECT_FALSE(rbpdfAddValToChoiceField(pdf, many, nullptr, "Red", false));
  EXPECT_FALSE(rbpdfSetFieldExpValue(pdf, many, 1, "Red", "", true));
  const void* value = nullptr;
  // The selected values come in one buffer, each ended by a null byte, with one more null at the
  // end. The length leaves out the last two: 600 + 1 + 3 = 604, so 606 bytes are compared. The
  // literal is given its length of 6 because it starts with a null.
  const int32_t length = rbpdfGetFieldExpValue(pdf, many, &value);
  EXPECT_EQ(std::string(static_cast<const char*>(value), length + 2),
            longValue + std::string("\0red\0\0", 6));
  EXPECT_TRUE(rbpdfSetFieldExpValue(pdf, many, 0, "", "", false));
  EXPECT_TRUE(rbpdfAddValToChoiceField(pdf, many, nullptr, "Red", false)) << "it was deleted";

  const int32_t one = combo("c");
  for (const char* entry : {"a", "b"}) rbpdfAddValToChoiceField(pdf, one, nullptr, entry, true);
  EXPECT_STREQ(static_cast<const char*>(record(one).Value), "b");
  rbpdfSetFieldExpValue(pdf, one, PDF_MAX_INT, "typed", nullptr, false);
  close();
  EXPECT_EQ(values(), ";l=red;c=typed");
}

TEST_F(Fields, TurnAboutTheirCornerAndBack) {
  const int32_t field = rbpdfCreateTextField(pdf, "t", -1, false, 0, 100, 200, 40, 10);
  // Each angle counts from the field as it was made, not from the step before. Bottom up, 90
  // degrees about the lower left corner (100, 200) turns the width of 40 upwards and the height of
  // 10 to the left: {90, 200, 100, 240}. Top down, the upper left corner (100, 210) stays in place
  // instead.
  const struct {
    int32_t coords;
    int32_t angle;
    std::array<double, 4> rect;
  } steps[] = {{pcBottomUp, 90, {90, 200, 100, 240}},   {pcBottomUp, 180, {60, 190, 100, 200}},
               {pcBottomUp, -90, {100, 160, 110, 200}}, {pcTopDown, 90, {100, 210, 110, 250}},
               {pcTopDown, 180, {60, 210, 100, 220}},   {pcTopDown, 270, {90, 170, 100, 210}},
               {pcBottomUp, 0, {100, 200, 140, 210}}};
  for (const auto& step : steps) {
    rbpdfSetPageCoords(pdf, step.coords);
    rbpdfSetFieldOrientation(pdf, field, step.angle);
    const TPDFRect rect = record(field).BBox;
    EXPECT_EQ((std::array{rect.Left, rect.Bottom, rect.Right, rect.Top}), step.rect) << step.angle;
    EXPECT_EQ(rbpdfGetFieldOrientation(pdf, field), step.angle);
  }
  EXPECT_EQ(pdf.TakeErrors(), "");
}

TEST(FieldFormats, AreCallsThatNoTextCanBreakOutOf) {
  EXPECT_EQ(dateTimeScripts(dfM_D_YY_HH_MM)->format, "AFDate_FormatEx(\"m/d/yy HH:MM\");");
  EXPECT_EQ(dateTimeScripts(df12HR_MM)->keystroke, "AFTime_Keystroke(\"1\");");
  EXPECT_FALSE(dateTimeScripts(18));
  EXPECT_EQ(numberScripts({0, 2, 1, "\\u20AC\");x\n\\", true}).format,
            R"js(AFNumber_Format(2, 0, 1, 0, "\u20AC\");x\n\\", true);)js");
}

// Viewers look for these scripts where the field has its name.
TEST_F(Fields, KeepTheirScriptsWhenTheyGetASecondWidget) {
  const int32_t price = text("price");
  rbpdfSetNumberFormat(pdf, price, dsDotComma, 2, nsMinusBlack, " DM", false);
  // The format brought two scripts, and these make four. They mention AFDate_Format only inside a
  // string, so they must not be taken for format scripts and removed when the format is replaced.
  for (const int32_t event : {oeOnFormat, oeOnCalc})
    rbpdfAddActionToObj(pdf, otField, event, rbpdfCreateJSActionA(pdf, "check(\"AFDate_Format\")"), price);
  const int32_t twin = text("price");
  EXPECT_EQ(rbpdfGetObjActionCount(pdf, otField, twin), 4);
  rbpdfSetNumberFormat(pdf, price, dsDotComma, 2, nsMinusBlack, " EUR)", false);
  EXPECT_EQ(rbpdfGetObjActionCount(pdf, otField, twin), 4) << "the new format replaces the old one";
  close();
  const auto show = [&](const std::string& place) {
    return OutputOf("mutool show " + path + " trailer/Root/AcroForm/" + place + " 2>/dev/null");
  };
  EXPECT_NE(show("Fields/1/AA/K/JS").find("EUR"), std::string::npos);
  EXPECT_NE(show("Fields/1/AA/F/JS").find("check"), std::string::npos);
  // The old format stood before check in the chain. The new one is appended, so check runs first
  // and the format follows it.
  EXPECT_NE(show("Fields/1/AA/F/Next/JS").find("EUR"), std::string::npos);
  EXPECT_EQ(show("CO/1/T"), "(price)\n");
}

// One action object serves both fields. If the format of amount were chained to that object, name
// would get it too. So name must stay at 1, while amount has the script and two more.
TEST_F(Fields, KeepTheirFormatFromOthersThatShareAScript) {
  const int32_t name = text("name");
  const int32_t amount = text("amount");
  const int32_t script = rbpdfCreateJSActionA(pdf, "count();");
  for (const int32_t field : {name, amount}) rbpdfAddActionToObj(pdf, otField, oeOnKeyStroke, script, field);
  rbpdfSetNumberFormat(pdf, amount, 0, 2, 0, "", false);
  EXPECT_EQ(rbpdfGetObjActionCount(pdf, otField, name), 1);
  EXPECT_EQ(rbpdfGetObjActionCount(pdf, otField, amount), 3);
  rbpdfSetDateTimeFormat(pdf, name, dfM_D_YY);
  EXPECT_EQ(rbpdfGetObjActionCount(pdf, otField, amount), 3);
}

// By reference, some viewers find only single widgets, and others none.
TEST_F(Fields, AreNamedInActions) {
  const int32_t group = rbpdfCreateGroupField(pdf, "order", -1);
  const int32_t single = text("single", group);
  text("twice", group);
  const int32_t twin = text("twice", group);
  const int32_t clear = rbpdfCreateResetAction(pdf);
  rbpdfAddFieldToFormAction(pdf, clear, group, true);
  rbpdfAddActionToObj(pdf, otField, oeOnMouseUp, clear, single);
  rbpdfAddActionToObj(pdf, otField, oeOnMouseUp, rbpdfCreateHideAction(pdf, twin, true), single);
  close();
  const std::string action = "mutool show " + path + " trailer/Root/AcroForm/Fields/1/Kids/1/A/";
  EXPECT_EQ(OutputOf(action + "Fields"), "[ (order.single) (order.twice) ]\n");
  // A widget that shares its field has no name of its own, so hiding just one of them takes an
  // object reference.
  EXPECT_TRUE(std::regex_match(OutputOf(action + "Next/T"), std::regex(R"(\[ \d+ 0 R \]\n)")))
      << "it hides one of the two";
}

TEST_F(Fields, OfALongListStandInTheFileOnce) {
  const int32_t group = rbpdfCreateGroupField(pdf, "order", -1);
  for (int32_t i = 0; i < 20; ++i) text(("line" + std::to_string(i)).c_str(), group);
  for (const char* name : {"clear", "empty"}) {
    const int32_t clear = rbpdfCreateResetAction(pdf);
    rbpdfAddFieldToFormAction(pdf, clear, group, true);
    rbpdfAddActionToObj(pdf, otField, oeOnMouseUp, clear, text(name));
  }
  close();
  const std::string file = objects();
  EXPECT_NE(file.find("(order.line19)"), std::string::npos);
  EXPECT_EQ(file.find("(order.line19)"), file.rfind("(order.line19)"));
  for (const char* button : {"2", "3"}) {
    // mutool counts from 1 and the names start at 0, so entry 20 is line19. The group is field 1,
    // and the buttons are 2 and 3.
    const std::string list =
        "mutool show " + path + " trailer/Root/AcroForm/Fields/" + button + "/A/Fields/20";
    EXPECT_EQ(OutputOf(list), "(order.line19)\n");
  }
}

// It would clear all others.
TEST_F(Fields, AreNotResetInPlaceOfAnEmptyGroup) {
  const int32_t clear = rbpdfCreateResetAction(pdf);
  rbpdfAddFieldToFormAction(pdf, clear, rbpdfCreateGroupField(pdf, "empty", -1), true);
  rbpdfAddActionToObj(pdf, otField, oeOnMouseUp, clear, text("button"));
  close();
  EXPECT_EQ(OutputOf("mutool show " + path + " trailer/Root/AcroForm/Fields/1/A"), "null\n");
}

// Deletion goes down to the fields below the named group and up through parents that have nothing
// else left. Here outer held only inner, so it goes as well, and stays is untouched.
TEST_F(Fields, TakeTheirKidsAndTheirEmptiedParentsWithThem) {
  const int32_t outer = rbpdfCreateGroupField(pdf, "outer", -1);
  const int32_t inner = rbpdfCreateGroupField(pdf, "inner", outer);
  const int32_t deep = text("t", rbpdfCreateGroupField(pdf, "deep", inner));
  rbpdfSetNumberFormat(pdf, text("stays"), 0, 2, 0, "$", true);
  EXPECT_TRUE(rbpdfDeleteFieldEx(pdf, "outer.inner"));
  EXPECT_TRUE(record(deep).Deleted);
  EXPECT_TRUE(record(outer).Deleted);
  EXPECT_EQ(rbpdfGetPageFieldCount(pdf), 1);
  EXPECT_FALSE(rbpdfDeleteFieldEx(pdf, "t"));
  EXPECT_EQ(record(text("outer")).Parent, -1) << "the name is free again";
  close();
  EXPECT_TRUE(IsValidPdf(path));
  EXPECT_EQ(OutputOf("pdftk " + path + " dump_data_fields | grep -c FieldName:"), "2\n");
}

// With an empty list browsers submit the whole form.
TEST_F(Fields, ThatAreDeletedDoNotMakeAnActionSubmitAllOthers) {
  const int32_t gone = text("gone");
  const int32_t submit = rbpdfCreateSubmitAction(pdf, sfNone, "http://a");
  rbpdfAddActionToObj(pdf, otField, oeOnBlur, submit, text("secret"));
  rbpdfDeleteField(pdf, gone);
  // Adding the field after its deletion must not bring it back. The action then has nothing to
  // send and is left out of the file.
  rbpdfAddFieldToFormAction(pdf, submit, gone, true);
  close();
  EXPECT_EQ(objects().find("/SubmitForm"), std::string::npos);
}

// The action is given widget 0, whose page is deleted. The field lives on in the widget on the
// other page, so the action must keep it by its name.
TEST_F(Fields, StayInActionsWhenThePageOfTheListedWidgetGoes) {
  const int32_t total = text("total");
  rbpdfEndPage(pdf);
  rbpdfAppend(pdf);
  text("total");
  const int32_t clear = rbpdfCreateResetAction(pdf);
  rbpdfAddFieldToFormAction(pdf, clear, total, true);
  rbpdfAddActionToObj(pdf, otField, oeOnMouseUp, clear, text("button"));
  rbpdfEndPage(pdf);
  EXPECT_EQ(rbpdfDeletePage(pdf, 1), 1);
  close();
  EXPECT_EQ(OutputOf("mutool show " + path + " pages/1/Annots/2/A/Fields"), "[ (total) ]\n");
}

// Likewise a button that resets the fields of a page would then empty the whole form.
TEST_F(Fields, TakeTheActionsThatListedThemAloneAlsoWhenTheirPageGoes) {
  const int32_t button = rbpdfCreateButtonA(pdf, "clear", "Clear page 2", -1, 50, 600, 100, 20);
  text("sum");
  rbpdfEndPage(pdf);
  rbpdfAppend(pdf);
  const int32_t reset = rbpdfCreateResetAction(pdf);
  rbpdfAddFieldToFormAction(pdf, reset, text("extra"), true);
  rbpdfAddActionToObj(pdf, otField, oeOnMouseUp, reset, button);
  rbpdfEndPage(pdf);
  EXPECT_EQ(rbpdfDeletePage(pdf, 2), 1);
  EXPECT_EQ(rbpdfGetObjActionCount(pdf, otField, button), 0);
  ASSERT_TRUE(rbpdfCloseFile(pdf));
  EXPECT_EQ(objects().find("/ResetForm"), std::string::npos);
}

TEST_F(Fields, ExportOffOnlyAsRadioButtons) {
  EXPECT_EQ(box("box", "Off", true), kInvalidValue);
  EXPECT_FALSE(rbpdfSetFieldExpValue(pdf, box("box", "Yes", true), 0, "", "Off", true));
  EXPECT_GE(radio("light", "Off", true), 0);
  close();
  EXPECT_TRUE(IsValidPdf(path));
}

// Off is the name PDF uses for the unchecked state, so a checked button can't use its export value
// as the name of its state here. Both twins get the state 1 instead, and the value still reads
// Off.
TEST_F(Fields, ExportOffAlsoFromRadioButtonsInUnison) {
  const int32_t buttons = radio("r", "On", false);
  rbpdfSetFieldFlags(pdf, buttons, ffRadioIsUnion, false);
  for (int twins = 0; twins < 2; ++twins) box("", "Off", true, buttons);
  close();
  EXPECT_TRUE(IsValidPdf(path));
  EXPECT_EQ(values(), ";r=Off");
  EXPECT_EQ(OutputOf("mutool show " + path + " 'pages/1/Annots/*/AS' 2>/dev/null"), "/Off\n/1\n/1\n");
}

TEST(DeletedFields, TakeTheActionsWithThemThatListedNoOther) {
  Document doc;
  CPDFField& gone = *doc.forms->FindField(InsertFieldObj(*doc.forms, ftText, "gone", -1, nullptr));
  CPDFField& button = *doc.forms->FindField(InsertFieldObj(*doc.forms, ftButton, "button", -1, nullptr));
  CPDFAction& submit = doc.annotations->AddAction(atSubmit);
  CPDFAction& reset = doc.annotations->AddAction(atReset);
  CPDFAction& hide = doc.annotations->AddAction(atHide);
  CPDFAction& resetOthers = doc.annotations->AddAction(atReset);
  // With this flag the list holds the fields to leave alone. When it runs empty, the action still
  // rightly resets all fields, so it must survive the deletion.
  resetOthers.param = sfExlude;
  submit.fields = hide.fields = resetOthers.fields = {&gone};
  reset.fields = {&gone, &button};
  // The chain runs from submit to reset and on to resetOthers. When submit goes, the button has to
  // point to reset, or the rest would be lost with it.
  appendToChain(button.action, submit);
  appendToChain(button.action, reset);
  EXPECT_EQ(appendToChain(reset.next, submit), kSameAction) << "a ring";
  appendToChain(reset.next, resetOthers);
  auto& link = doc.annotations->AddAnnot<CPDFLinkAnnot>(atPageLink);
  // One action has two owners here. The link stays and only loses its action, while the outline
  // item is removed altogether.
  link.action = doc.navigation->outlines.Add().action = &hide;
  deleteField(doc, gone);
  EXPECT_EQ(button.action, &reset);
  EXPECT_EQ(reset.next, &resetOthers) << "it has nothing left to spare";
  EXPECT_EQ(reset.fields, std::vector{&button});
  EXPECT_EQ(link.action, nullptr);
  EXPECT_TRUE(doc.navigation->outlines.items.empty());
}

// Random calls, many of them refused, must still end in a file where each object referred to
// exists. The seed in the failure message is enough to repeat a run with the same build.
TEST_F(Fields, LeaveNoLooseEndsWhateverIsDoneToThem) {
  rbpdfFreePDF(pdf);
  for (uint32_t seed = 0; seed < 40; ++seed) {
    std::mt19937 random(seed);
    const auto any = [&](int32_t count) {
      return static_cast<int32_t>(random() % static_cast<uint32_t>(count));
    };
    start(path);
    if (seed % 3 == 0) rbpdfCreateStructureTree(pdf);
    for (int step = 0; step < 40; ++step) {
      const char name[] = {static_cast<char>('a' + any(3)), 0};
      // The range goes one past the last handle, so that bad handles occur too. It also keeps the
      // argument of any() above zero while there are no fields, where the remainder would be a
      // division by zero.
      const int32_t field = any(rbpdfGetFieldCount(pdf) + 1);
      const int32_t parent = any(2) ? field : -1;
      const std::function<void()> steps[] = {
          [&] { text(name, parent); },
          [&] { box(name, name, any(2), parent); },
          [&] { radio(name, name, any(2)); },
          [&] { rbpdfCreateGroupField(pdf, name, parent); },
          [&] { rbpdfCreateButtonA(pdf, name, name, parent, 10, 10, 30, 20); },
          [&] { rbpdfAddValToChoiceField(pdf, any(2) ? list(name) : field, "", name, any(2)); },
          [&] { rbpdfSetFieldName(pdf, field, name); },
          [&] { rbpdfSetCheckBoxState(pdf, field, any(2)); },
          [&] { rbpdfSetTextFieldValueExA(pdf, field, name); },
          [&] { rbpdfSetDateTimeFormat(pdf, field, any(18)); },
          [&] { rbpdfDeleteField(pdf, field); },
          [&] {
            rbpdfEndPage(pdf);
            if (any(5) == 0) rbpdfFlattenForm(pdf);
            if (any(5) == 0) rbpdfDeleteAcroForm(pdf);
            if (any(3) == 0) rbpdfDeletePage(pdf, 1);
            rbpdfAppend(pdf);
          },
      };
      steps[any(std::ssize(steps))]();
    }
    // Refused calls are expected here, and their messages would otherwise be printed as the reason
    // if close() failed.
    pdf.TakeErrors();
    close();
    ASSERT_TRUE(EveryReferenceLeadsSomewhere(ReadFile(path))) << "seed " << seed;
  }
}

}  // namespace
