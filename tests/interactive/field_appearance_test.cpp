// What fields look like, in a viewer and flattened.
#include <algorithm>
#include <fstream>
#include <string>

#include "content/canvas.h"
#include "content/fonts/form_fonts.h"
#include "content/formatted/formatted_text.h"
#include "document/life.h"
#include "document/state/annotations.h"
#include "interactive/clipped_text.h"
#include "interactive/form_support.h"
#include "interactive/forms/flatten.h"
#include "interactive/widget_geometry.h"
#include "objects/annotation/annotation_markup.h"

using namespace Vidudi;

namespace {

// The gallery is built twice by the same code, once kept as a form and once flattened, and the two
// files are then compared as images.
class FieldAppearance : public FormTest {
 protected:
  // A column for each border style, a row for each kind of field.
  void makeGallery() {
    const std::string icon = TestFile("icon.ppm");
    // A picture of two pixels in plain text; the temporary stream closes the file before the
    // buttons load it.
    std::ofstream(icon) << "P3 2 1 255 255 128 0 255 200 0\n";
    rbpdfSetPageCoords(pdf, pcTopDown);
    // The styles serve as numbers too: they pick the column, the colours, the font and the
    // alignments, so their values have to be consecutive.
    for (int32_t style = bsSolid; style <= bsDashed; ++style) {
      rbpdfSetBorderStyle(pdf, style);
      rbpdfSetFieldBackColor(pdf, style % 2 ? 0xE0D0C0u : uint32_t{NO_COLOR});
      rbpdfSetFieldTextColor(pdf, style == bsInset ? 0x0000A0 : 0);
      rbpdfSetLineWidth(pdf, style == bsInset ? 2 : 1);
      rbpdfSetFontA(pdf, style < bsUnderline ? "Helvetica" : "Times", 0, style % 2 ? 1 : 10, false, cp1252);
      // The group is named after the style, which lets the columns reuse the same field names.
      // Fields are 100 wide and columns 112 apart, so 12 units stay free.
      makeColumn(rbpdfCreateGroupField(pdf, std::to_string(style).c_str(), -1), 20 + 112 * style, style,
                 icon);
    }
  }

  void makeColumn(int32_t group, double x, int32_t style, const std::string& icon) {
    // Hands the field back, so that creating it, filling it and setting its flags can be nested in
    // one statement.
    const auto value = [&](int32_t field, const char16_t* text, int32_t align = taLeft) {
      rbpdfSetTextFieldValueW(pdf, field, text, nullptr, align);
      return field;
    };
    value(rbpdfCreateTextField(pdf, "line", group, false, 0, x, 20, 100, 20), u"Größe 5 €", style % 3);
    value(rbpdfCreateTextField(pdf, "long", group, false, 0, x, 50, 100, 20),
          u"A value that is much too long for it");
    // Text of several lines has four alignments to go through, a single line only three.
    value(rbpdfCreateTextField(pdf, "lines", group, true, 0, x, 80, 100, 50),
          u"Several lines of text that wrap at the edge of the field.\nAnd a last one.", style % 4);
    // Four characters in five cells leave one cell empty.
    rbpdfSetFieldFlags(pdf,
                       value(rbpdfCreateTextField(pdf, "comb", group, false, 5, x, 140, 100, 20), u"1234"),
                       ffComb, false);
    rbpdfSetFieldFlags(pdf,
                       value(rbpdfCreateTextField(pdf, "pin", group, false, 0, x, 170, 100, 20), u"secret"),
                       ffPassword, false);
    const int32_t comboBox = rbpdfCreateComboBox(pdf, "combo", true, group, x, 200, 100, 20);
    const int32_t listBox = rbpdfCreateListBox(pdf, "list", true, group, x, 230, 100, 50);
    for (const std::string entry : {"Red", "Green", "Blue", "Yellow", "Cyan", "Black"}) {
      for (const int32_t field : {comboBox, listBox})
        rbpdfAddValToChoiceField(pdf, field, "", entry.c_str(), entry == "Red");
    }
    // A field that does not print is left out when flattening, so without this flag the button
    // could be missing from the flat file.
    rbpdfSetFieldFlags(pdf, rbpdfCreateButtonA(pdf, "push", "Send", group, x, 290, 100, 24), ffPrint, false);
    const int32_t pictured = rbpdfCreateButtonA(pdf, "icon", "", group, x, 324, 100, 36);
    rbpdfSetFieldFlags(pdf, pictured, ffPrint, false);
    for (const int32_t state : {bsUp, bsDown})
      rbpdfAddButtonImage(pdf, pictured, state, "Icon", icon.c_str());
    // The marks fill a grid four wide: mark 5 lies at x + 25 and y 370 + 25 = 395. The one past
    // ccStar is created unchecked, which covers the off state.
    for (int32_t mark = ccCheck; mark <= ccStar + 1; ++mark) {
      rbpdfSetCheckBoxChar(pdf, mark);
      rbpdfCreateCheckBox(pdf, std::to_string(mark).c_str(), "Yes", mark <= ccStar, group, x + mark % 4 * 25,
                          370 + mark / 4 * 25, 20, 20);
    }
    rbpdfSetCheckBoxChar(pdf, ccCircle);
    const int32_t buttons = rbpdfCreateRadioButton(pdf, "radio", "A", false, group, x, 450, 20, 20);
    // The parent is the first button and the name is empty, which makes this a second choice of
    // the same radio group and not a field of its own.
    rbpdfCreateCheckBox(pdf, "", "B", true, buttons, x + 25, 450, 20, 20);
    // The angle repeats with every fourth style: 0, 90, 180, 270.
    rbpdfSetFieldOrientation(
        pdf, value(rbpdfCreateTextField(pdf, "turned", group, false, 0, x + 50, 550, 50, 20), u"Turned"),
        style % 4 * 90);
  }

  // The largest difference, of 255, between the pages of two files, seen a little blurred.
  static int difference(const std::string& first, const std::string& second) {
    const auto render = [](const std::string& file) {
      // At 144 dpi a point is two pixels wide, and grey output takes one byte per pixel.
      OutputOf("mutool draw -q -r 144 -c gray -F pgm -o " + file + ".pgm " + file);
      return ReadFile(file + ".pgm");
    };
    constexpr size_t kWidth = 2 * 595;
    const std::string a = render(first);
    const std::string b = render(second);
    // Different sizes, or fewer bytes than a hundred rows, mean that rendering failed or the pages
    // do not match; 255 then fails any limit.
    if (a.size() != b.size() || a.size() < 100 * kWidth) return 255;
    int largest = 0;
    // Averages blocks of two by two pixels and steps through the raw bytes, header included. Where
    // a block runs over the end of a row it does so in both files alike. The bound keeps the
    // fourth pixel inside the data.
    for (size_t i = 0; i + kWidth + 1 < a.size(); i += 2) {
      int sum = 0;
      // The differences are added with their signs, so an edge that is off by one pixel can cancel
      // out: +200 and -200 give 0. A single pixel off by 200 gives 50, below the limit of 64 that
      // the test sets; two of them give 100.
      for (const size_t at : {i, i + 1, i + kWidth, i + kWidth + 1}) sum += uint8_t(a[at]) - uint8_t(b[at]);
      largest = std::max(largest, std::abs(sum) / 4);
    }
    return largest;
  }
};

TEST_F(FieldAppearance, IsTheSameFlattened) {
  makeGallery();
  close();
  const std::string flat = TestFile("flat.pdf");
  // The second document gets a file of its own, since the first is still needed for the
  // comparison.
  start(flat);
  makeGallery();
  flattenAndClose();
  EXPECT_EQ(pdf.TakeErrors(), "");
  EXPECT_TRUE(IsValidPdf(path));
  EXPECT_TRUE(IsValidPdf(flat));
  EXPECT_LT(difference(path, flat), 64);
  EXPECT_EQ(ReadFile(flat).find("/AcroForm"), std::string::npos);
  for (const std::string& file : {path, flat}) {
    // The password must not be found in either file. qpdf unpacks the streams and tr removes zero
    // bytes, so UTF-16 text is caught as well; the long number is the start of the word in
    // hexadecimal UTF-16. Two asterisks in a row are not allowed either. grep counts the matching
    // lines.
    EXPECT_EQ(
        OutputOf("qpdf --qdf " + file + " - | tr -d '\\0' | grep -ac 'secret\\|0073006500630072\\|\\*\\*'"),
        "0\n");
  }
}

TEST_F(FieldAppearance, OfARowOfCellsFillsThemFromTheSideOfItsAlignment) {
  // Eight cells on a width of 160 are 20 each. Aligned left, the two digits take the cells at 100
  // and 120, aligned right those at 220 and 240; each digit starts about 5 inside its cell.
  for (const int32_t align : {taLeft, taRight}) {
    const int32_t amount = rbpdfCreateTextField(pdf, std::to_string(align).c_str(), -1, false, 8, 100,
                                                700 - 50 * align, 160, 20);
    rbpdfSetFieldFlags(pdf, amount, ffComb, false);
    rbpdfSetTextFieldValueA(pdf, amount, "12", nullptr, align);
  }
  flattenAndClose();
  // sed keeps the whole part of each word's left edge; the dot after the equals sign skips the
  // quotation mark.
  const std::string words =
      OutputOf("pdftotext -bbox " + path + " - | sed -n 's/.*xMin=.\\([0-9]*\\).*/\\1/p'");
  EXPECT_EQ(words, "105\n125\n225\n245\n");
}

TEST_F(FieldAppearance, ShowsEveryScriptAndObeysNoCommand) {
  rbpdfAddFontSearchPath(pdf, "/usr/share/fonts/truetype/dejavu", false);
  rbpdfAddFontSearchPath(pdf, "/usr/share/fonts/truetype/droid", false);
  // Runs twice, once for a form and once for a flattened file, as the two ways of drawing have to
  // show the same text.
  const auto fill = [&] {
    rbpdfSetTextFieldValueExW(pdf, text("a"), u"Καλημέρα κόσμε");
    rbpdfSetTextFieldValueExW(pdf, text("b"), u"Съешь ещё булок");
    rbpdfSetTextFieldValueExW(pdf, text("c"), u"吾輩は猫である");
    // The backslash sequences and the brackets look like formatting commands but are data. The
    // byte 80 is the euro sign in code page 1252.
    rbpdfSetTextFieldValueExA(pdf, text("d"), "C:\\ul#\\np#\\BM[x] \x80");
  };
  fill();
  close();
  EXPECT_EQ(values(), ";a=Καλημέρα κόσμε;b=Съешь ещё булок;c=吾輩は猫である;d=C:\\ul#\\np#\\BM[x] €");
  start(path);
  fill();
  flattenAndClose();
  // One line for each field, then the form feed with which pdftotext ends a page.
  EXPECT_EQ(OutputOf("pdftotext -raw " + path + " -"),
            "Καλημέρα κόσμε\nСъешь ещё булок\n吾輩は猫である\nC:\\ul#\\np#\\BM[x] €\n\f");
  EXPECT_EQ(pdf.TakeErrors(), "");
}

// Neither of the two fonts has the letters of the other.
TEST_F(FieldAppearance, MixesScriptsThatNoOneFontHas) {
  rbpdfAddFontSearchPath(pdf, "/usr/share/fonts/truetype/dejavu", false);
  rbpdfAddFontSearchPath(pdf, "/usr/share/fonts/truetype/droid", false);
  const char16_t* mixed = u"Tokyo東京Ωμέγα";
  rbpdfSetTextFieldValueW(pdf, text("line"), mixed, nullptr, taRight);
  rbpdfSetTextFieldValueExW(pdf, rbpdfCreateTextField(pdf, "lines", -1, true, 0, 50, nextY(), 300, 20),
                            mixed);
  static_cast<IPDF*>(pdf)->AddValToChoiceFieldW(combo("combo"), "", mixed, true);
  rbpdfFreeTextAnnotW(pdf, 50, nextY(), 300, 20, nullptr, mixed, taCenter);
  close();
  EXPECT_EQ(pdf.TakeErrors(), "");
  // Four lines have to match in full: the single line, the field of several lines, the combo box
  // and the free text. If a change of font split the words, fewer would be found.
  EXPECT_EQ(OutputOf("pdftotext -raw " + path + " - | grep -c '^Tokyo東京Ωμέγα$'"), "4\n");
  // The field ends at 350, its text 3 before.
  EXPECT_EQ(OutputOf("pdftotext -bbox " + path + " - | grep -c 'xMax=\"34\\(7.0\\|6.9\\)'"), "1\n");
}

// A field of one line cannot wrap, so either kind of line end is shown as a blank and the text
// after it stays visible, in the value of a combo box too.
TEST_F(FieldAppearance, OfOneLineShowsWhatFollowsALineEnd) {
  rbpdfSetTextFieldValueExA(pdf, text("a"), "one\rtwo\nthree");
  rbpdfAddValToChoiceField(pdf, combo("b"), "", "four\nfive", true);
  flattenAndClose();
  EXPECT_EQ(OutputOf("pdftotext -raw " + path + " -"), "one two three\nfour five\n\f");
}

TEST_F(FieldAppearance, ADefaultShowsOnPaperUntilTheFieldIsEmptied) {
  // Each letter stands for one call, so a case like "TDT" spells out a sequence on a single field.
  const auto call = [&](int32_t field, char step) {
    if (step == 'T') rbpdfSetTextFieldValueA(pdf, field, "Graz", "Vienna", taLeft);  // text and default
    if (step == 'D') rbpdfSetTextFieldValueA(pdf, field, "", "Vienna", taLeft);      // default alone
    if (step == 'E') rbpdfSetTextFieldValueExA(pdf, field, "");                      // emptied
  };
  // In these cases a default alone shows as long as the field never had a text, even after an
  // emptying ("ED", "DEDD"). Once there was a text, setting the default alone empties the field
  // and the default stays unseen ("TD", "TED"). A text set last wins ("TDT").
  const std::pair<std::string, std::string> cases[] = {{"D", "Vienna"},    {"DE", ""},     {"ED", "Vienna"},
                                                       {"DEDD", "Vienna"}, {"TD", ""},     {"TDD", ""},
                                                       {"TED", ""},        {"TDT", "Graz"}};
  for (const auto& [steps, shown] : cases) {
    start(path);
    const int32_t field = text("town");
    for (const char step : steps) call(field, step);
    flattenAndClose();
    EXPECT_EQ(OutputOf("pdftotext " + path + " - | tr -d '\n\f'"), shown) << steps;
  }
}

TEST_F(FieldAppearance, IsFlattenedOnlyWhereItPrints) {
  rbpdfSetTextFieldValueA(pdf, text("default"), nullptr, "default", taLeft);
  // The field holds at most 3 characters, so "12345" is cut to "123".
  rbpdfSetTextFieldValueExA(pdf, rbpdfCreateTextField(pdf, "cut", -1, false, 3, 50, nextY(), 99, 20),
                            "12345");
  const int32_t cleared = text("cleared");
  rbpdfSetTextFieldValueA(pdf, cleared, "value", "default", taLeft);
  rbpdfSetTextFieldValueExA(pdf, cleared, "");
  // Hidden outweighs print, and without the print flag a field is for the screen only; neither may
  // reach the flattened page. The last argument of SetFieldFlags replaces the flags, as otherwise
  // passing 0 would change nothing.
  for (const uint32_t flags : {uint32_t{ffHidden | ffPrint}, 0u}) {
    const int32_t field = text(flags ? "hidden" : "screen");
    rbpdfSetTextFieldValueExA(pdf, field, "unseen");
    rbpdfSetFieldFlags(pdf, field, flags, true);
  }
  EXPECT_FALSE(rbpdfFlattenForm(pdf)) << "the page is open";
  flattenAndClose();
  EXPECT_EQ(OutputOf("pdftotext -raw " + path + " -"), "default\n123\n\f");
}

TEST_F(FieldAppearance, IsFlattenedForAnArchiveThatCanStillBeSigned) {
  rbpdfAddFontSearchPath(pdf, "/usr/share/fonts/truetype/dejavu", false);
  // The font is embedded, which PDF/A demands.
  rbpdfSetFontA(pdf, "DejaVu Sans", 0, 9, true, cp1252);
  const int32_t group = rbpdfCreateGroupField(pdf, "group", -1);
  rbpdfSetTextFieldValueExA(pdf, text("text", group), "stays as text");
  const int32_t signature = rbpdfCreateSigField(pdf, "signed", group, 50, nextY(), 99, 20);
  // PDF/A allows no scripts, so the action has to go while the signature field that carries it
  // stays.
  rbpdfAddActionToObj(pdf, otField, oeOnBlur, rbpdfCreateJSActionA(pdf, "x"), signature);
  rbpdfEndPage(pdf);
  // The check flattens the text field but must keep the signature field, under its group and with
  // its old handle, or nothing could be signed later.
  EXPECT_GE(rbpdfCheckConformance(pdf, ctPDFA_1b_2005, coFlattenFormFields, nullptr, nullptr, nullptr), 0);
  EXPECT_EQ(rbpdfFindFieldA(pdf, "group.signed"), signature);
  ASSERT_TRUE(rbpdfCloseFile(pdf)) << pdf.TakeErrors();
  EXPECT_EQ(values(), ";group.signed");
  EXPECT_EQ(OutputOf("pdftotext -raw " + path + " -"), "stays as text\n\f");
  // Removing fields and the action may not leave references to them.
  EXPECT_TRUE(EveryReferenceLeadsSomewhere(ReadFile(path)));
  EXPECT_EQ(objects().find("/JavaScript"), std::string::npos);
  EXPECT_NE(objects().find("/DR<</Font<</"), std::string::npos) << "the font that its /DA names";
}

TEST_F(FieldAppearance, NamesItsFontInTheFormAndAmongThoseOfTheDocument) {
  rbpdfSetFontA(pdf, "Courier", 0, 9, false, cp1252);
  // Spacing and scaling are expected in the /DA of the text field as 1.5 Tc and 90 Tz.
  rbpdfSetCharacterSpacing(pdf, 1.5);
  rbpdfSetTextScaling(pdf, 90);
  const int32_t before = rbpdfEnumDocFonts(pdf, nullptr, nullptr);
  text("spaced");
  // Creating the field adds its font to those of the document, so the count rises by exactly one.
  EXPECT_EQ(rbpdfEnumDocFonts(pdf, nullptr, nullptr), before + 1);
  // The new size applies to the check box only: 10 in its /DA, while the text field keeps 9. The
  // box takes over neither spacing nor scaling.
  rbpdfChangeFontSize(pdf, 10);
  box("box", "Yes", true);
  close();
  // Reads the raw file, because the blanks inside these strings matter.
  const std::string file = ReadFile(path);
  for (const char* part : {"(/Cour 9 Tf 0 g 1.5 Tc 90 Tz)", "(/ZaDb 10 Tf 0 g)", "/DR<</Font<</Cour "}) {
    EXPECT_NE(file.find(part), file.npos) << part;
  }
}

TEST_F(FieldAppearance, IsInTheActiveFontAlsoWhenThatCameFromMemory) {
  std::string file = ReadFile("/usr/share/fonts/truetype/dejavu/DejaVuSerif.ttf");
  // Under a name that no font of the host has.
  for (const auto& [name, other] : {std::pair<std::string, std::string>{"DejaVu", "OurOwn"},
                                    {{"D\0e\0j\0a\0V\0u", 11}, {"O\0u\0r\0O\0w\0n", 11}}}) {
    // The new name is exactly as long as the old one, so the offsets inside the font stay valid.
    // The loop ends because the new name does not contain the old one.
    for (size_t at; (at = file.find(name)) != std::string::npos;) file.replace(at, name.size(), other);
  }
  rbpdfLoadFont(pdf, file.data(), static_cast<uint32_t>(file.size()), fsRegular, 12, true, cp1252);
  for (const char* name : {"first", "last"}) rbpdfSetTextFieldValueExA(pdf, text(name), "Meier");
  close();
  // The font is found under the changed name, so it came from memory, and two fields share one
  // copy of it.
  EXPECT_EQ(OutputOf("pdffonts " + path + " | grep -c OurOwnSerif"), "1\n");
}

TEST_F(FieldAppearance, IsDrawnInTheDirectionOfItsText) {
  rbpdfAddFontSearchPath(pdf, "/usr/share/fonts/truetype/dejavu", false);
  std::string seen[2];
  // Both modes have to give the same drawing, since the direction comes from the text of the field
  // or annotation and not from the mode of the document.
  for (const int32_t mode : {bmRightToLeft, bmNone}) {
    start(path);
    rbpdfSetBidiMode(pdf, mode);
    rbpdfSetTextFieldValueExW(pdf, text("a"), u"שלום 12");
    rbpdfFreeTextAnnotW(pdf, 50, nextY(), 200, 20, nullptr, u"7 עולם", taLeft);
    flattenAndClose();
    // Index 0 holds the result for bmRightToLeft and index 1 the one for bmNone. The trace lists
    // the characters in the order in which they are drawn.
    seen[mode == bmNone] = OutputOf("mutool draw -F trace " + path + " | grep -o 'unicode=.*'");
  }
  // Without this, two empty traces would pass as equal.
  EXPECT_NE(seen[0], "");
  EXPECT_EQ(seen[0], seen[1]);
}

TEST_F(FieldAppearance, NeedsItsFontOnceHoweverOftenItIsFlattened) {
  rbpdfAddFontSearchPath(pdf, "/usr/share/fonts/truetype/dejavu", false);
  for (int i = 0; i < 4; ++i) {
    if (i > 0) rbpdfAppend(pdf);
    rbpdfSetFontA(pdf, "DejaVu Sans", 0, 10, true, cp1252);
    rbpdfSetTextFieldValueExA(pdf, text("a"), "value");
    rbpdfEndPage(pdf);
    // The first three forms are flattened one after another, the fourth stays. All of them have to
    // share one font, and the remaining form must still find it in /DR.
    if (i < 3) rbpdfFlattenForm(pdf);
  }
  ASSERT_TRUE(rbpdfCloseFile(pdf)) << pdf.TakeErrors();
  EXPECT_EQ(OutputOf("pdffonts " + path + " | grep -c DejaVu"), "1\n");
  EXPECT_NE(objects().find("/DR<</Font<</"), std::string::npos) << "the last form names it too";
}

TEST_F(FieldAppearance, OfAButtonWithAnImageForThePressAloneShowsBeforeIt) {
  const std::string icon = TestFile("icon.ppm");
  std::ofstream(icon) << "P3 1 1 255 255 128 0\n";
  const int32_t button = rbpdfCreateButtonA(pdf, "b", "Press me", -1, 10, 10, 100, 30);
  // Only the pressed state gets an image. The normal state needs an appearance of its own, or the
  // button would show nothing until it is pressed.
  ASSERT_TRUE(rbpdfAddButtonImage(pdf, button, bsDown, "Pressed", icon.c_str()));
  close();
  EXPECT_PRED_FORMAT2(testing::IsSubstring, "/AP<</N ", ReadFile(path));
  EXPECT_PRED_FORMAT2(testing::IsSubstring, "Press me", TextOf(path));
}

TEST_F(FieldAppearance, OfAButtonImageFailsWithoutHarm) {
  const int32_t button = rbpdfCreateButtonA(pdf, "b", "Caption", -1, 10, 10, 40, 8);
  EXPECT_FALSE(rbpdfAddButtonImage(pdf, button, bsUp, "", "/no/such.png"));
  // State 3 is refused before the file is looked at, which is why the message names the constant
  // although the file is missing as well.
  EXPECT_FALSE(rbpdfAddButtonImage(pdf, button, 3, "", "/no/such.png"));
  EXPECT_FALSE(rbpdfAddButtonImage(pdf, text("t"), bsUp, "", "/no/such.png"));
  // The bevelled border takes so much of the height of 8 that no room is left for an image. With
  // the former border the same call came as far as opening the file.
  rbpdfSetFieldBorderStyle(pdf, button, bsBevelled);
  EXPECT_FALSE(rbpdfAddButtonImage(pdf, button, bsUp, "", "/no/such.png"));
  EXPECT_EQ(pdf.TakeErrors(),
            "AddButtonImage: Cannot open file!\n"
            "AddButtonImage: Enum constant is not defined!\n"
            "AddButtonImage: Operation or property is not defined for the selected field type!\n"
            "AddButtonImage: The field width or height is too small!\n");
  close();
  EXPECT_TRUE(IsValidPdf(path));
}

// The field has the background and the size of a rectangle that is drawn on the page of another file.
TEST_F(FieldAppearance, LiesWhereARectangleIsDrawnOnATurnedPage) {
  const std::string drawn = TestFile("drawn.pdf");
  // Drops the document that the fixture has opened, as this test creates its own two.
  rbpdfFreePDF(pdf);
  const auto bounds = [](const std::string& file) {
    // The bbox device of Ghostscript writes to the error stream, hence the redirection; the
    // pattern keeps one line for each page.
    return OutputOf("gs -q -dNOPAUSE -dBATCH -sDEVICE=bbox " + file + " 2>&1 | grep %%Bound");
  };
  for (const std::string& file : {path, drawn}) {
    rbpdfCreateNewPDFWfile(pdf, file.c_str());
    rbpdfSetFieldBackColor(pdf, 0);
    // The page number encodes the case: its lowest bit is the coordinate system, the next two the
    // angle, and the upper half uses the other orientation function. Page 5 has coordinate system
    // 1 and 5 / 2 % 4 * 90 = 180 degrees.
    for (int page = 0; page < 16; ++page) {
      rbpdfAppend(pdf);
      rbpdfSetPageCoords(pdf, page % 2);
      (page < 8 ? rbpdfSetOrientationEx : rbpdfSetOrientation)(pdf, page / 2 % 4 * 90);
      if (file == path) rbpdfCreateTextField(pdf, "t", -1, false, 0, 100.5, 50.5, 80, 20);
      if (file == drawn) rbpdfRectangle(pdf, 100.5, 50.5, 80, 20, fmFill);
      rbpdfEndPage(pdf);
    }
    ASSERT_TRUE(rbpdfCloseFile(pdf));
  }
  EXPECT_EQ(bounds(path), bounds(drawn));
  // Rules out that the results are equal merely because both are empty or incomplete.
  EXPECT_EQ(std::ranges::count(bounds(path), '\n'), 16);
}

TEST(WidgetGeometry, FitsTheWholeOfATurnedAppearanceIntoItsRectangle) {
  // Turns by 45 degrees and enlarges by the root of 2. The box of 10 by 10 then spans -10 to 10
  // and 0 to 20, so the placing matrix has to halve it and move it to fit into 100 to 110.
  const DEDIRO::Matrix turned{1, 1, -1, 1, 0, 0};
  const DEDIRO::Matrix placed = CalcAPMatrix({100, 100, 110, 110}, {0, 0, 10, 10}, turned);
  EXPECT_EQ(mappedBox({0, 0, 10, 10}, turned * placed), (Box{100, 100, 110, 110}));
}

// Text that a field cannot show is kept at first and cut only once too much has been drawn. The
// context carries that memory, so the order of the calls below matters.
TEST(ClippedText, IsDrawnUntilThereIsTooMuch) {
  Instance instance;
  Context context(instance, "Test");
  const std::u16string value(5'000'000, u'a');
  const auto drawn = [&](BoxSize box) {
    // A fresh copy for each call, since the function shortens the text in place.
    std::u16string text = value;
    cutUnseenText(context, box, 9, text);
    return text.size();
  };
  for (int i = 0; i < 3; ++i) EXPECT_EQ(drawn({90, 20}), value.size()) << "a search is to find it";
  // After three whole values of five million characters the next one is cut to roughly what fits
  // into the box.
  EXPECT_GT(drawn({90, 20}), 200);
  EXPECT_LT(drawn({90, 20}), 1000);
  EXPECT_EQ(drawn({9000, 9000}), value.size()) << "this box shows it";
}

// The font size of a field is chosen by this.
TEST(TextBlock, IsMeasuredUntilItIsTallEnough) {
  Instance instance;
  Context context(instance, "Test");
  TGraphicState state{.font = &defaultFormFont(context)};
  // Covers line breaks at the end and at the start, wrapping at blanks, and a word too long for
  // the width of 20.
  for (const std::u16string_view text :
       {u"a", u"a\n\n\n", u"\n\n\na", u"a b c d e f g", u"aaaaaaaaaaaaaaaaaa"}) {
    for (state.fontSize = 1; state.fontSize < 12; state.fontSize += 0.7) {
      const double height = textBlockHeight(context, state, 20, text);
      // Starts below 0, so that limits which any text exceeds are covered too.
      for (double enough = -2; enough < 60; enough += 1.5)
        EXPECT_EQ(textBlockHeight(context, state, 20, text, enough) > enough, height > enough);
    }
  }
}

TEST(FlattenedAnnotations, AreThoseThatShowAndLeaveTheLinks) {
  Instance instance;
  Context context(instance, "FlattenAnnots");
  ASSERT_EQ(createDocument(context, nullptr), 0);
  CPDFPage& page = newPage(context);
  const auto stamp = [&](double x, int32_t flags) -> CPDFBaseAnnot& {
    auto& annotation = context.doc.annotations->AddAnnot<CPDFStampAnnot>();
    annotation.rect = {x, 0, x + 10, 10};
    annotation.flags = flags;
    // The template is 20 by 20 and starts at 10, the rectangle is 10 by 10. That gives a scale of
    // 0.5 and an offset of x - 0.5 * 10, so the stamp at 100 is placed at 95 and -5.
    annotation.appearance = &newTemplate(context, {10, 10, 30, 30});
    page.AddAnnot(annotation);
    return annotation;
  };
  stamp(100, afPrint);
  stamp(200, afNone);
  stamp(300, afNoView);
  stamp(400, afPrint | afHidden);
  // This stamp would be visible but counts as deleted, so it must not be drawn.
  stamp(500, afPrint).ClearInUse();
  page.AddAnnot(context.doc.annotations->AddAnnot<CPDFLinkAnnot>(atWebLink));

  // The view state decides here and not the print flag, so the stamps at 100 and 200 are drawn,
  // while those that are not viewed, hidden or deleted are not. The result is the number of
  // annotations left: 1, the link, which is no markup.
  EXPECT_EQ(flattenAnnots(context, affUseViewState | affMarkupAnnots), 1);
  const std::string content(reinterpret_cast<const char*>(page.content.GetBuffer()),
                            page.content.GetMemSize());
  for (const int x : {95, 195, 295, 395, 495}) {
    EXPECT_EQ(content.find("0.5 0 0 0.5 " + std::to_string(x) + " -5 cm") != content.npos, x < 200)
        << content;
  }
  // Without the restriction to markup the link goes as well, and nothing is left on the page.
  EXPECT_EQ(flattenAnnots(context, affNone), 0);
  EXPECT_TRUE(page.annots.empty());
}

}  // namespace
