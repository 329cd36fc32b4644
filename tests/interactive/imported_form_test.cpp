// Forms that other programs have made: filled, renamed, cut down and flattened.
#include <functional>
#include <string>
#include <utility>

#include "import/importing.h"
#include "interactive/form_support.h"

using namespace Vidudi;

namespace {

// The text goes into the string unescaped, so its brackets must balance. A picture with text takes
// its font from object 4, so every form that draws one keeps a font there.
std::string picture(const std::string& text) {
  return StreamOf(text.empty() ? "/Tx BMC EMC" : "BT/Helv 9 Tf 2 5 Td(" + text + ")Tj ET",
                  "/Subtype/Form/BBox[0 0 150 20]/Resources<</Font<</Helv 4 0 R>>>>");
}

// Each row lies 30 points below the one before: row 0 reaches from 250 to 270 and row 1 from 220
// to 240. The size, 150 by 20, is that of a picture's box.
std::string widget(int row, const std::string& keys) {
  return "<</Subtype/Widget/F 4/Rect[9 " + std::to_string(250 - 30 * row) + " 159 " +
         std::to_string(270 - 30 * row) + "]" + keys + ">>";
}

// Three text fields whose pictures do not show their values, and a radio button that exports from a list.
std::string form(const std::string& formKeys) {
  // A script that formats the value can explain why a picture differs from it. The field "stale"
  // has none, so its picture is simply out of date.
  const std::string format = "/AA<</F<</S/JavaScript/JS(x)>>>>";
  // References count the objects by their place in this list, from 1: fields 5 to 8, buttons 9 and
  // 10, pictures 11 to 13, the XFA stream 14. An object put in between would shift them all.
  return SmallPdf(
      {"<</Pages 2 0 R/AcroForm<</Fields[5 0 R 6 0 R 7 0 R 8 0 R]/DA(/Helv 9 Tf)/DR<</Font<</Helv 4 0 R>>>>" +
           formKeys + ">>>>",
       "<</Type/Pages/Kids[3 0 R]/Count 1>>",
       "<</Type/Page/Parent 2 0 R/MediaBox[0 0 300 300]/Annots[5 0 R 6 0 R 7 0 R 9 0 R 10 0 R]>>",
       "<</Type/Font/Subtype/Type1/BaseFont/Helvetica/Encoding/WinAnsiEncoding>>",
       widget(0, "/FT/Tx/T(blank)/V(Alice)/AP<</N 11 0 R>>" + format),
       widget(1, "/FT/Tx/T(stale)/V(new)/AP<</N 12 0 R>>"),
       widget(2, "/FT/Tx/T(sum)/V(7)/AP<</N 13 0 R>>" + format),
       "<</FT/Btn/Ff 32768/T(fruit)/V/0/Opt[(apple)(pear)]/Kids[9 0 R 10 0 R]>>",
       widget(3, "/Parent 8 0 R/AS/0/AP<</N<</0 11 0 R>>>>"),
       widget(4, "/Parent 8 0 R/AS/Off/AP<</N<</1 11 0 R>>>>"), picture(""), picture("old"), picture("7.00"),
       StreamOf("<xdp/>")});
}

class ImportedForm : public Importing {
 protected:
  int32_t field(const char* name) { return rbpdfFindFieldA(pdf, name); }
  // The radio button goes first, so that only the three text fields leave text behind. The pieces
  // come in the order in which they are drawn, and blanks are dropped, so they stand side by side.
  std::string flattenedText() {
    rbpdfDeleteFieldEx(pdf, "fruit");
    rbpdfFlattenForm(pdf);
    close();
    return says("pdftotext -raw", "-");
  }
};

// Without NeedAppearances the pictures count, and only the field set here is drawn anew. The
// second shows "old" though its value is "new", the third "7.00" though its value is 7.
TEST_F(ImportedForm, IsFlattenedWithItsPictures) {
  merge(form(""));
  rbpdfSetTextFieldValueExA(pdf, field("blank"), "Bob");
  EXPECT_EQ(flattenedText(), "Bobold7.00");
}

// A picture that contradicts its value is now replaced: the empty one gives way to "Alice" and
// "old" to "new". The sum keeps "7.00", because its format script accounts for the difference from
// 7.
TEST_F(ImportedForm, IsFlattenedWithItsValuesWhenItAsksForNewPictures) {
  merge(form("/NeedAppearances true"));
  EXPECT_EQ(flattenedText(), "Alicenew7.00");
}

// The picture has its space in another place than the value.
TEST_F(ImportedForm, KeepsAPictureThatShowsTheValue) {
  std::string file = form("/NeedAppearances true");
  // Both replacements are five characters long, like what they replace, so the offsets and stream
  // lengths in the file stay right.
  file.replace(file.find("(new)"), 5, "( od)");
  file.replace(file.find("(old)"), 5, "(o d)");
  merge(file);
  EXPECT_EQ(flattenedText(), "Aliceod7.00");
  // Without blanks, value and picture both read "od", so the check above cannot tell which was
  // drawn. The unpacked file can: the string of the old picture must still be there.
  EXPECT_EQ(says("qpdf --qdf", "- | grep -ac '(o d)Tj'"), "1");
}

TEST_F(ImportedForm, TakesNewNamesAndExportValues) {
  merge(form(""));
  rbpdfSetFieldName(pdf, field("blank"), "name");
  EXPECT_EQ(field("blank"), -1);
  rbpdfDeleteFieldEx(pdf, "stale");
  rbpdfSetFieldExpValue(pdf, field("fruit"), 1, "", "plum", true);
  close();
  EXPECT_EQ(says("pdftk", "dump_data_fields | sed -n 's/^FieldName:/;/p; s/^FieldValue:/=/p'"),
            ";name=Alice;sum=7;fruit=plum");
  // A deleted field must also vanish from the lists that named it, such as Fields and Annots, or a
  // reference would lead nowhere.
  EXPECT_TRUE(EveryReferenceLeadsSomewhere(ReadFile(path)));
}

TEST_F(ImportedForm, CanBeFilledOnceItsXfaIsDeleted) {
  merge(form("/XFA 14 0 R"));
  EXPECT_FALSE(rbpdfSetTextFieldValueExA(pdf, field("stale"), "refused"));
  EXPECT_NE(pdf.TakeErrors().find("XFA"), std::string::npos);
  rbpdfDeleteXFAForm(pdf);
  EXPECT_TRUE(rbpdfSetTextFieldValueExA(pdf, field("stale"), "taken"));
  close();
  EXPECT_EQ(show("trailer/Root/AcroForm/XFA"), "null");
  // The first field still has its empty picture, so the text of the page begins with the second
  // field.
  EXPECT_EQ(says("pdftotext -raw", "-").substr(0, 5), "taken");
}

TEST_F(ImportedForm, ShowsANewColorOfACheckBox) {
  merge(form(""));
  TPDFFieldEx radio{.StructSize = sizeof radio}, button = radio;
  rbpdfGetFieldEx(pdf, field("fruit"), &radio);
  rbpdfGetFieldExKid(radio.Kids[0], &button);
  // The lowest byte of the color is red, so 0x0000FF comes out as ff0000 in the image.
  rbpdfSetFieldColor(pdf, button.Handle, fcBackColor, csDeviceRGB, 0x0000FF);
  close();
  // At 72 dpi a pixel is a point. Row 130 from the top of a page 300 high is 170 from the bottom,
  // inside the first button, which reaches from 160 to 180. The last three bytes of the image are
  // that pixel.
  EXPECT_EQ(says("pdftoppm -x 77 -y 130 -W 1 -H 1 -r 72", "| tail -c 3 | od -An -tx1"), "ff0000");
}

// The second page differs: its widgets keep that only while nobody has changed their fields.
TEST_F(ImportedForm, ShowsNewValuesOnPagesThatComeLater) {
  const std::string page = "<</Type/Page/Parent 2 0 R/MediaBox[0 0 300 300]/Annots[";
  const auto box = [](int row, const std::string& field, const std::string& state, bool isOn) {
    return widget(row, "/Parent " + field + " 0 R/AS/" + (isOn ? state : "Off") + "/AP<</N<</" + state +
                           " 18 0 R/Off 19 0 R>>>>");
  };
  // On the first page the text and choice widgets have no picture and must be drawn from the value
  // "a". Their partners on the second page show "old", and one even has a value of its own.
  const std::string file =
      SmallPdf({"<</Pages 2 0 R/AcroForm<</Fields[6 0 R 7 0 R 8 0 R 9 0 R]>>>>",
                "<</Type/Pages/Kids[3 0 R 5 0 R]/Count 2>>",
                page + "10 0 R 11 0 R 12 0 R 13 0 R]>>",
                "<</Type/Font/Subtype/Type1/BaseFont/Helvetica>>",
                page + "14 0 R 15 0 R 16 0 R 17 0 R]>>",
                "<</FT/Tx/T(text)/V(a)/DA(/Helv 9 Tf)/Kids[10 0 R 14 0 R]>>",
                "<</FT/Ch/Ff 131072/T(choice)/V(a)/Opt[(a)(b)]/DA(/Helv 9 Tf)/Kids[11 0 R 15 0 R]>>",
                "<</FT/Btn/T(box)/V/Yes/Kids[12 0 R 16 0 R]>>",
                "<</FT/Btn/Ff 32768/T(radio)/V/2/Kids[13 0 R 17 0 R]>>",
                widget(0, "/Parent 6 0 R"),
                widget(1, "/Parent 7 0 R"),
                box(2, "8", "Yes", true),
                box(3, "9", "1", false),
                widget(0, "/Parent 6 0 R/V(own)/AP<</N 20 0 R>>"),
                widget(1, "/Parent 7 0 R/AP<</N 20 0 R>>"),
                box(2, "8", "Yes", true),
                box(3, "9", "2", true),
                picture("on"),
                picture("off"),
                picture("old")});
  // Each page yields text, choice, box and radio in turn. Unchanged, that is a, a, on, off, then
  // old, old, on, on. Changed, it is b, b, off, on, then b, b, off, off, since the radio button
  // switched on in the first page takes the answer from the one in the second.
  for (const bool isChanged : {false, true}) {
    rbpdfSetImportFlags(pdf, ifImportAll | ifImportAsPage);
    open(file);
    takePage(1);
    if (isChanged) {
      EXPECT_TRUE(rbpdfSetTextFieldValueExA(pdf, field("text"), "b"));
      EXPECT_TRUE(rbpdfSetFieldExpValue(pdf, field("choice"), 1, "b", "", true));
      // The widgets of a field follow it in the numbering, so + 1 is the first of them, here the
      // one on the page taken so far.
      EXPECT_TRUE(rbpdfSetCheckBoxState(pdf, field("box") + 1, false));
      EXPECT_TRUE(rbpdfSetCheckBoxState(pdf, field("radio") + 1, true));
    }
    takePage(2);
    rbpdfFlattenForm(pdf);
    close();
    EXPECT_EQ(says("pdftotext -raw", "-"), isChanged ? "bboffonbboffoff" : "aaonoffoldoldonon");
    SetUp();
  }
}

TEST_F(Importing, AListBoxKeepsItsDefaultsWhenItGetsASecondWidget) {
  merge(SmallPdf({"<</Pages 2 0 R/AcroForm<</Fields[4 0 R]>>>>", "<</Type/Pages/Kids[3 0 R]/Count 1>>",
                  "<</Type/Page/Parent 2 0 R/MediaBox[0 0 300 300]/Annots[4 0 R]>>",
                  widget(0, "/FT/Ch/Ff 2097152/T(list)/Opt[(a)(b)(c)]/V(c)/DV[(a)(b)]")}));
  rbpdfEditPage(pdf, 1);
  // The name is in use already, so this box becomes a second widget of the same field. The default
  // must stay with the field, still as an array of two.
  rbpdfCreateListBox(pdf, "list", false, -1, 9, 9, 90, 60);
  rbpdfEndPage(pdf);
  close();
  EXPECT_EQ(show("trailer/Root/AcroForm/Fields/1/DV"), "[(a)(b)]");
}

// The export values of the buttons stand in a list, by their places.
// Some files give each widget the scripts that belong to the field.
TEST_F(Importing, ANewFormatReplacesThoseOfTheWidgets) {
  const std::string format = "/Parent 4 0 R/AA<</F<</S/JavaScript/JS(AFNumber_Format\\(2\\);)>>>>";
  merge(SmallPdf({"<</Pages 2 0 R/AcroForm<</Fields[4 0 R]>>>>", "<</Type/Pages/Kids[3 0 R]/Count 1>>",
                  "<</Type/Page/Parent 2 0 R/MediaBox[0 0 300 300]/Annots[5 0 R 6 0 R]>>",
                  "<</FT/Tx/T(sum)/Kids[5 0 R 6 0 R]>>", widget(0, format), widget(1, format)}));
  const int32_t field = rbpdfFindFieldA(pdf, "sum");
  for (const int32_t widget : {field + 1, field + 2})
    EXPECT_EQ(rbpdfGetObjActionCount(pdf, otField, widget), 1);
  // The format is set through one widget but belongs to the field, so both report the same two
  // scripts afterwards. An old script left on a widget would make three.
  EXPECT_TRUE(rbpdfSetNumberFormat(pdf, field + 1, 0, 3, 0, "", false));
  for (const int32_t widget : {field + 1, field + 2})
    EXPECT_EQ(rbpdfGetObjActionCount(pdf, otField, widget), 2);
}

TEST_F(Importing, ARadioButtonKeepsItsAnswerWhenAPageWithOthersOfItsButtonsGoes) {
  const std::string page = "<</Type/Page/Parent 2 0 R/MediaBox[0 0 300 300]/Annots[";
  const std::string pictures = "/Parent 5 0 R/AP<</N<</";
  merge(SmallPdf({"<</Pages 2 0 R/AcroForm<</Fields[5 0 R]>>>>", "<</Type/Pages/Kids[3 0 R 4 0 R]/Count 2>>",
                  page + "6 0 R]>>", page + "7 0 R 8 0 R]>>",
                  "<</FT/Btn/Ff 32768/T(plan)/V/1/Opt[(Basic)(Family)(Premium)]/Kids[6 0 R 7 0 R 8 0 R]>>",
                  widget(0, pictures + "0 9 0 R>>>>/AS/Off"), widget(0, pictures + "1 9 0 R>>>>/AS/1"),
                  widget(1, pictures + "2 9 0 R>>>>/AS/Off"), picture("")}));
  // The value 1 means Family, by its place in the list. The button for Basic goes with this page,
  // and in a list of only Family and Premium the place 1 would mean Premium, so the answer must
  // follow the text.
  EXPECT_EQ(rbpdfDeletePage(pdf, 1), 1);
  close();
  EXPECT_EQ(says("pdftk", "dump_data_fields | grep FieldValue:"), "FieldValue:Family");
}

// Some programs switch on every button and write the answer into the field.
TEST_F(Importing, TheValueDecidesWhereSeveralButtonsAreOn) {
  // First a radio button, then check boxes. Both forms end up in one document, as its fields 1 and
  // 2, and in each all three buttons are on while the field says b.
  for (const std::string kind : {"/Ff 32768", ""}) {
    const auto button = [](int row, const std::string& state) {
      return widget(row, "/Parent 4 0 R/AS/" + state + "/AP<</N<</" + state + " 8 0 R>>>>");
    };
    merge(SmallPdf({"<</Pages 2 0 R/AcroForm<</Fields[4 0 R]>>>>", "<</Type/Pages/Kids[3 0 R]/Count 1>>",
                    "<</Type/Page/Parent 2 0 R/MediaBox[0 0 300 300]/Annots[5 0 R 6 0 R 7 0 R]>>",
                    "<</FT/Btn/T(choice)/V/b/Kids[5 0 R 6 0 R 7 0 R]" + kind + ">>", button(0, "a"),
                    button(1, "b"), button(2, "c"), picture("")}));
  }
  close();
  for (const std::string field : {"1", "2"}) {
    EXPECT_EQ(show("trailer/Root/AcroForm/Fields/" + field + "/V"), "/b");
    for (const std::string kid : {"1", "2", "3"})
      EXPECT_EQ(show("trailer/Root/AcroForm/Fields/" + field + "/Kids/" + kid + "/AS"),
                kid == "2" ? "/b" : "/Off");
  }
}

// The list says that both export the same, though their states can be told apart.
TEST_F(Importing, BoxesThatExportTheSameStayOnTogether) {
  const auto box = [](int row, const std::string& state) {
    return widget(row, "/Parent 4 0 R/AS/" + state + "/AP<</N<</" + state + " 8 0 R>>>>");
  };
  // The value 0 leads to "yes" at the first place of the list, and the third place says "yes" too.
  // All boxes arrive switched on, so only the second, which exports "no", has to go off.
  merge(SmallPdf({"<</Pages 2 0 R/AcroForm<</Fields[4 0 R]>>>>", "<</Type/Pages/Kids[3 0 R]/Count 1>>",
                  "<</Type/Page/Parent 2 0 R/MediaBox[0 0 300 300]/Annots[5 0 R 6 0 R 7 0 R]>>",
                  "<</FT/Btn/T(agreed)/V/0/Opt[(yes)(no)(yes)]/Kids[5 0 R 6 0 R 7 0 R]>>", box(0, "0"),
                  box(1, "1"), box(2, "2"), picture("")}));
  close();
  const auto stateOf = [&](const std::string& kid) {
    return show("trailer/Root/AcroForm/Fields/1/Kids/" + kid + "/AS");
  };
  EXPECT_EQ(stateOf("1") + stateOf("2") + stateOf("3"), "/0/Off/2");
}

// Viewers look among the fonts of the form when somebody edits the comment.
TEST_F(Importing, ACommentKeepsItsFontWhateverBecomesOfTheFields) {
  const auto file = [](const std::string& commentFont) {
    return SmallPdf(
        {"<</Pages 2 0 R/AcroForm<</Fields[5 0 R 6 0 R]/DR<</Font<</Helv 4 0 R/Mine 8 0 R>>>>>>>>",
         "<</Type/Pages/Kids[3 0 R]/Count 1>>",
         "<</Type/Page/Parent 2 0 R/MediaBox[0 0 300 300]/Annots[5 0 R 6 0 R 7 0 R]>>",
         "<</Type/Font/Subtype/Type1/BaseFont/Helvetica>>", widget(0, "/FT/Tx/T(a)/DA(/Helv 9 Tf)"),
         widget(1, "/FT/Tx/T(b)/DA(/Helv 9 Tf)"),
         "<</Subtype/FreeText/F 4/Rect[9 9 99 29]/Contents(Note)/DA(/Mine 9 Tf)/AP<</N 9 0 R>>>>",
         "<</Type/Font/Subtype/Type1/BaseFont/" + commentFont + ">>", picture("")});
  };
  const std::pair<const char*, std::function<void()>> ways[] = {
      {"deleted one", [&] { rbpdfDeleteFieldEx(pdf, "a"); }},
      {"flattened", [&] { rbpdfFlattenForm(pdf); }},
      {"deleted all", [&] { rbpdfDeleteAcroForm(pdf); }}};
  for (const auto& [name, run] : ways) {
    for (const bool hasComment : {true, false}) {
      merge(file("Times-Roman"));
      run();
      // Index 0 is the comment even where field b is still there, so widgets do not count in this
      // numbering. Without the comment nothing uses /Mine, and the font leaves the list.
      if (!hasComment) rbpdfDeleteAnnotation(pdf, 0);
      close();
      EXPECT_EQ(show("trailer/Root/AcroForm/DR/Font/Mine/BaseFont"), hasComment ? "/Times-Roman" : "null")
          << name;
      SetUp();
    }
    // The next form calls another font the same.
    for (const char* font : {"Times-Roman", "Courier"}) {
      merge(file(font));
      run();
    }
    rbpdfDeleteAcroForm(pdf);
    close();
    for (const std::string page : {"1", "2"}) {
      const std::string look = show("pages/" + page + "/Annots/1/DA");  // "(/Mine9Tf)"
      // Two fonts cannot both be Mine in one list, so the name is read from the comment itself. In
      // "(/Mine9Tf)" the 9 is at place 6, so four characters from place 2 on give "Mine".
      const std::string fontName = look.substr(2, look.find('9') - 2);
      EXPECT_EQ(show("trailer/Root/AcroForm/DR/Font/" + fontName + "/BaseFont"),
                page == "1" ? "/Times-Roman" : "/Courier")
          << name;
    }
    SetUp();
  }
}

TEST_F(ImportedForm, StaysEmptyOnPaperWhereItWasEmptied) {
  const std::string field = "/FT/Tx/DA(/Helv 9 Tf)/V()/DV";
  merge(SmallPdf({"<</Pages 2 0 R/AcroForm<</Fields[4 0 R 5 0 R 6 0 R]>>>>",
                  "<</Type/Pages/Kids[3 0 R]/Count 1>>",
                  "<</Type/Page/Parent 2 0 R/MediaBox[0 0 300 300]/Annots[4 0 R 5 0 R 6 0 R]>>",
                  widget(0, field + "(Vienna)/T(town)"), widget(1, field + "(Austria)/T(country)"),
                  widget(2, field + "(Mr)/T(title)")}));
  // All three fields came with an empty value. Setting it once more marks these two as emptied,
  // while the untouched one goes on showing its default, also after saving and reading again.
  for (const char* name : {"town", "title"})
    EXPECT_TRUE(rbpdfSetTextFieldValueExA(pdf, this->field(name), ""));
  close();
  const std::string saved = ReadFile(path);
  EXPECT_EQ(show("trailer/Root/AcroForm/Fields/1/DV"), "(Vienna)") << "for the button that clears the form";
  for (const bool isChanged : {false, true}) {
    SetUp();
    merge(saved);
    if (isChanged) {
      EXPECT_TRUE(rbpdfSetFieldFontSize(pdf, this->field("town"), 8));
      EXPECT_TRUE(rbpdfSetTextFieldValueA(pdf, this->field("title"), "", "Dr", taLeft));
    }
    rbpdfFlattenForm(pdf);
    close();
    EXPECT_EQ(says("pdftotext -raw", "-"), isChanged ? "AustriaDr" : "Austria");
  }
}

// Also where the widgets of one field show different texts.
TEST_F(ImportedForm, ShowsItsDefaultInANewColorOnlyWhereItWasSeen) {
  const std::string field = "/FT/Tx/DA(/Helv 9 Tf)", blank = "/AP<</N 10 0 R>>", filled = "/AP<</N 11 0 R>>";
  const std::string file = SmallPdf(
      {"<</Pages 2 0 R/AcroForm<</Fields[5 0 R 6 0 R 7 0 R]>>>>", "<</Type/Pages/Kids[3 0 R]/Count 1>>",
       "<</Type/Page/Parent 2 0 R/MediaBox[0 0 300 300]/Annots[5 0 R 6 0 R 8 0 R 9 0 R]>>",
       "<</Type/Font/Subtype/Type1/BaseFont/Helvetica>>", widget(0, field + "/T(a)/DV(one)" + blank),
       widget(1, field + "/T(b)/V()/DV(two)" + filled), "<<" + field + "/T(c)/DV(three)/Kids[8 0 R 9 0 R]>>",
       widget(2, "/Parent 7 0 R" + filled), widget(3, "/Parent 7 0 R" + blank), picture(""),
       picture("seen")});
  for (const bool isChanged : {false, true}) {
    merge(file);
    // Unchanged, the loop does not run and the two filled pictures give "seenseen". With the new
    // color b shows "two" and the first widget of c "three", while a and the second widget of c,
    // whose pictures were empty, stay blank.
    for (int32_t i = 0; isChanged && i < rbpdfGetFieldCount(pdf); ++i)
      rbpdfSetFieldColor(pdf, i, fcTextColor, csDeviceRGB, 255);
    rbpdfFlattenForm(pdf);
    close();
    EXPECT_EQ(says("pdftotext -raw", "-"), isChanged ? "twothree" : "seenseen");
    SetUp();
  }
}

// Viewers that show the default still do.
TEST_F(Importing, AFieldWithoutAValueStaysWithoutOneUntilItIsSet) {
  merge(SmallPdf({"<</Pages 2 0 R/AcroForm<</Fields[4 0 R 5 0 R]>>>>", "<</Type/Pages/Kids[3 0 R]/Count 1>>",
                  "<</Type/Page/Parent 2 0 R/MediaBox[0 0 300 300]/Annots[4 0 R 5 0 R]>>",
                  widget(0, "/FT/Ch/Ff 131072/T(untouched)/Opt[(a)]/DV(a)"),
                  widget(1, "/FT/Ch/Ff 131072/T(cleared)/Opt[(a)]/DV(a)")}));
  // Taking the choice back writes an empty value, which is not the same as none: the first field
  // has no V, so its default can still show.
  EXPECT_TRUE(rbpdfSetFieldExpValue(pdf, rbpdfFindFieldA(pdf, "cleared"), 0, "a", "", false));
  close();
  EXPECT_EQ(show("trailer/Root/AcroForm/Fields/1/V"), "null");
  EXPECT_EQ(show("trailer/Root/AcroForm/Fields/2/V"), "()");
}

TEST_F(Importing, ARadioButtonIsStillOffWhenItGetsADefault) {
  merge(SmallPdf({"<</Pages 2 0 R/AcroForm<</Fields[4 0 R]>>>>", "<</Type/Pages/Kids[3 0 R]/Count 1>>",
                  "<</Type/Page/Parent 2 0 R/MediaBox[0 0 300 300]/Annots[5 0 R]>>",
                  "<</FT/Btn/Ff 32768/T(answer)/Kids[5 0 R]>>",
                  widget(0, "/Parent 4 0 R/AS/Off/AP<</N<</yes 6 0 R>>>>"), picture("")}));
  const int32_t button = rbpdfFindFieldA(pdf, "answer") + 1;
  EXPECT_TRUE(rbpdfSetCheckBoxDefState(pdf, button, true));
  close();
  EXPECT_EQ(show("trailer/Root/AcroForm/Fields/1/DV"), "/yes");
  // There was no V before. With a default and no value a viewer could show the button as on, so
  // Off is written out.
  EXPECT_EQ(show("trailer/Root/AcroForm/Fields/1/V"), "/Off");
}

TEST_F(Importing, ACheckBoxThatLosesItsDefaultTakesNoOther) {
  const std::string box = "/Parent 4 0 R/AP<</N<</";
  merge(SmallPdf({"<</Pages 2 0 R/AcroForm<</Fields[4 0 R]>>>>", "<</Type/Pages/Kids[3 0 R]/Count 1>>",
                  "<</Type/Page/Parent 2 0 R/MediaBox[0 0 300 300]/Annots[5 0 R 6 0 R]>>",
                  "<</FT/Btn/T(box)/V/B/DV/A/Kids[5 0 R 6 0 R]>>",
                  widget(0, box + "A 7 0 R/Off 7 0 R>>>>/AS/Off"), widget(1, box + "B 7 0 R>>>>/AS/B"),
                  picture("")}));
  // The first widget becomes a field of its own and takes the default A along. The field it leaves
  // keeps the value B and gets Off as its default, so that B does not turn into one. The last
  // default listed is that of the new field.
  EXPECT_TRUE(rbpdfSetFieldName(pdf, rbpdfFindFieldA(pdf, "box") + 1, "own"));
  close();
  EXPECT_EQ(says("pdftk", "dump_data_fields | grep FieldValue"),
            "FieldValue:BFieldValueDefault:OffFieldValueDefault:A");
}

TEST_F(Importing, WidgetsAndAnnotationsAreFlattenedAsTheyWereSeen) {
  const std::string page = "<</Type/Page/Parent 2 0 R/MediaBox[0 0 300 300]/Annots[6 0 R";
  merge(SmallPdf({"<</Pages 2 0 R/AcroForm<</Fields[7 0 R 8 0 R]>>>>",
                  "<</Type/Pages/Kids[3 0 R 5 0 R]/Count 2>>", page + " 7 0 R 8 0 R]>>",
                  "<</Type/Font/Subtype/Type1/BaseFont/Helvetica>>", page + "]>>",
                  "<</Subtype/Stamp/F 4/Rect[9 9 159 29]/AP<</N 9 0 R>>>>",
                  widget(0, "/FT/Btn/T(a)/V/Yes/AS/Yes/AP<</N<</Yes 10 0 R/Off 11 0 R>>>>"),
                  widget(1, "/FT/Btn/T(b)/AS/Off/AP<</N<</Yes 10 0 R/Off 11 0 R>>>>"), picture("stamp"),
                  picture("yes"), picture("no")}));
  // The form goes first, so "yes" and "no" are drawn before the stamp, although the stamp leads
  // the list of annotations. The stamp is one object named by both pages and must appear on each.
  rbpdfFlattenForm(pdf);
  rbpdfFlattenAnnots(pdf, affNone);
  close();
  EXPECT_EQ(says("pdftotext -raw", "-"), "yesnostampstamp");
}

TEST_F(Importing, AMarkWithoutAPictureIsFlattenedAsViewersDrawIt) {
  merge(SmallPdf({"<</Pages 2 0 R>>", "<</Type/Pages/Kids[3 0 R]/Count 1>>",
                  "<</Type/Page/Parent 2 0 R/MediaBox[0 0 300 300]/Annots[4 0 R]>>",
                  "<</Subtype/Highlight/F 4/C[1 0 0]/Rect[9 9 200 40]/QuadPoints[9 40 200 40 9 9 200 9]>>"}));
  EXPECT_EQ(rbpdfFlattenAnnots(pdf, affNone), 0);
  close();
  // Row 275 from the top is 25 from the bottom, within the mark, which reaches from 9 to 40.
  EXPECT_EQ(says("pdftoppm -x 100 -y 275 -W 1 -H 1 -r 72", "| tail -c 3 | od -An -tx1"), "ff0000");
}

TEST_F(Importing, AFreeTextWithoutAPictureIsFlattenedWithItsText) {
  // This file has no form, and so no font list in which Helv could be found. The text must be
  // drawn all the same.
  merge(SmallPdf({"<</Pages 2 0 R>>", "<</Type/Pages/Kids[3 0 R]/Count 1>>",
                  "<</Type/Page/Parent 2 0 R/MediaBox[0 0 300 300]/Annots[4 0 R]>>",
                  "<</Subtype/FreeText/F 4/Rect[9 9 200 40]/DA(/Helv 9 Tf 1 0 0 rg)/Contents(remark)>>"}));
  EXPECT_EQ(rbpdfFlattenAnnots(pdf, affNone), 0);
  close();
  EXPECT_EQ(says("pdftotext", "-"), "remark");
}

}  // namespace
