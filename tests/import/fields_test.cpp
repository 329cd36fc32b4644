#include "import/annotated.h"
#include "import/interactive/default_appearance.h"

using namespace Vidudi;

namespace {

using ImportedFields = ImportedParts;

const std::string kWidget = "<</Subtype/Widget/F 4";
const std::string kStates = "/AP<</N<</Off 14 0 R/On 15 0 R>>>>";

// A text field below two groups, a radio button whose buttons lie in another order, a list and a reset
// button.
std::string form(const std::string& font = "Courier") {
  return Annotated{
      .annots = "8 0 R 11 0 R 10 0 R 13 0 R",
      .objects = {"<</T(a)/FT/Tx/V(inherited)/Kids[7 0 R]>>", "<</T(b)/Parent 6 0 R/Kids[8 0 R]>>",
                  kWidget + "/T(c)/Parent 7 0 R/Rect[20 20 180 40]/AP<</N 14 0 R>>>>",
                  "<</T(radio)/FT/Btn/Ff 32768/V/On/Opt[(x)(y)]/Kids[10 0 R 11 0 R]>>",
                  kWidget + "/Parent 9 0 R/Rect[20 50 40 70]/AS/On" + kStates + ">>",
                  kWidget + "/Parent 9 0 R/Rect[50 50 70 70]/AS/Off/AP<</N<</Off 14 0 R/Two 15 0 R>>>>>>",
                  kWidget + "/T(list)/FT/Ch/Rect[0 0 90 90]/Opt[()[(e)(E)](f)]/V(e)>>",
                  kWidget + "/T(reset)/FT/Btn/Ff 65536/Rect[20 80 40 99]/AP<</N 15 0 R>>"
                            "/A<</S/ResetForm/Fields[(a.b.c)12 0 R]>>>>",
                  SquarePicture("1 0 0"), SquarePicture("0 1 0")},
      .catalog =
          "/AcroForm<</Fields[6 0 R 9 0 R 12 0 R 13 0 R]/DA(/F 9 Tf .5 g)"
          "/DR<</Font<</F<</Subtype/Type1/BaseFont/" +
          font + "/Encoding/WinAnsiEncoding>>>>>>>>",
      .secondPage = "/Annots[12 0 R]"};
}

TEST_F(ImportedFields, KeepTheirLookNamesAndValues) {
  merge(form());
  close();
  expectLooksLike(form());
  EXPECT_TRUE(has("pages/1/Annots/1", "/FT/Tx/T(c)"));
  EXPECT_EQ(show("pages/1/Annots/1/V"), "(inherited)");
  EXPECT_EQ(show("pages/1/Annots/1/Parent/Parent/T"), "(a)");
  EXPECT_EQ(show("pages/1/Annots/2/Parent/V"), "/x");
  EXPECT_TRUE(has("pages/2/Annots/1", "/Opt[()[(e)(E)](f)]/V(e)"));
}

TEST_F(ImportedFields, EachOfTwoMergedFormsKeepsItsFieldsAndFonts) {
  merge(form());
  merge(form("Times-Bold"));
  close();
  EXPECT_EQ(show("pages/3/Annots/4/A/Fields"),
            "[" + referenceTo("pages/3/Annots/1") + referenceTo("pages/4/Annots/1") + "]");
  const std::string look = OutputOf("mutool show '" + path + "' pages/3/Annots/1/DA");
  const std::string fontName = look.substr(1, look.find(' ') - 1);
  EXPECT_EQ(show("trailer/Root/AcroForm/DR/Font" + fontName + "/BaseFont"), "/Times-Bold");
  EXPECT_EQ(show("trailer/Root/AcroForm/DR/Font/F/BaseFont"), "/Courier");
}

TEST_F(ImportedFields, AreFilledFromFDFAndComeAgainAfterFlattening) {
  const std::string fdf = "%FDF-1.2\n1 0 obj\n<</FDF<</Fields[<</T(a.b.c)/V(filled)>>]>>>>\nendobj\n";
  merge(form());
  EXPECT_TRUE(rbpdfLoadFDFDataEx(pdf, fdf.data(), static_cast<uint32_t>(fdf.size()), "", 0));
  EXPECT_TRUE(rbpdfFlattenForm(pdf));
  rbpdfAppend(pdf);
  rbpdfImportPageEx(pdf, 1, 1, 1);
  rbpdfEndPage(pdf);
  close();
  EXPECT_TRUE(says("pdftotext -l 1", "-").ends_with("filled"));
  EXPECT_EQ(show("pages/3/Annots/1/V"), "(inherited)");
  EXPECT_EQ(show("trailer/Root/AcroForm/DR/Font/F/BaseFont"), "/Courier");
}

TEST_F(ImportedFields, RingsOfParentsEndAndSignaturesStayBehind) {
  merge(Annotated{"6 0 R 9 0 R",
                  {kWidget + "/Parent 7 0 R/Rect[0 0 9 9]>>", "<</T(a)/FT/Tx/Parent 8 0 R>>",
                   "<</T(b)/Parent 7 0 R>>", kWidget + "/T(signed)/FT/Sig/V<<>>/Rect[0 0 9 9]>>"}});
  EXPECT_EQ(rbpdfGetFieldCount(pdf), 3);
  close();
  EXPECT_EQ(show("trailer/Root/AcroForm/Fields/1/T"), "(b)");
}

TEST(DefaultAppearances, TakeOnlyOperatorsWithTheirOperands) {
  const struct {
    const char* operators;
    const char* font;
    double size;
    uint32_t color;
  } kCases[] = {{"/Helv 12 Tf 0 .5 1.01 rg", "/Helv", 12, 0xFF7F00},
                {"/A 0 Tf 1 0 0 0 k/B 10 Tf", "/B", 10, 0xFF000000},
                {"/F1 10 12 Tf .5 g 1 G", "", -1, 127},
                {"(/X 3 Tf)/G gs %1 g\n g )]>", "", -1, 0}};
  for (const auto& test : kCases) {
    DefaultAppearance look;
    look.Parse(test.operators);
    EXPECT_EQ(look.fontName, test.font) << test.operators;
    EXPECT_EQ(look.fontSize.value_or(-1), test.size) << test.operators;
    EXPECT_EQ(look.color.value().packed, test.color) << test.operators;
  }
}

}  // namespace
