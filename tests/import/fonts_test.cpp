#include <filesystem>
#include <tuple>

#include "import/one_page.h"
#include "pdffonts/imported/type3_font.h"
#include "pdffonts/manager.h"

using namespace Vidudi;
using DRV_FONT::IFont;

namespace {

constexpr char kLiberationFolder[] = "/usr/share/fonts/truetype/liberation";
constexpr char kLiberation[] = "/usr/share/fonts/truetype/liberation/LiberationSans-Regular.ttf";
constexpr char kNimbus[] = "/usr/share/fonts/opentype/urw-base35/NimbusRoman-Regular.otf";
constexpr char kNimbusType1[] = "/usr/share/fonts/type1/urw-base35/NimbusRoman-Regular.t1";

std::string descriptor(const std::string& keys, int flags = 32) {
  return "<</Type/FontDescriptor/FontName/ABCDEF+Sample/Flags " + std::to_string(flags) +
         "/FontBBox[0 -200 1000 900]/Ascent 900/Descent -200/CapHeight 700/StemV 80/ItalicAngle 0" + keys +
         ">>";
}
// The font is object 5.
std::string textIn(const std::string& codes, const std::vector<std::string>& objects) {
  return PageWith("<</Font<</F 5 0 R>>>>", "BT/F 40 Tf 20 90 Td" + codes + "Tj ET", objects);
}
std::string simpleFont(const std::string& subtype, const std::string& keys) {
  return "<</Type/Font/Subtype" + subtype + "/BaseFont/ABCDEF+Sample/FontDescriptor 6 0 R" + keys + ">>";
}
std::string compositeFont(const std::string& keys, const std::string& descendantKeys) {
  return "<</Type/Font/Subtype/Type0/BaseFont/ABCDEF+Sample" + keys +
         "/DescendantFonts[<</Type/Font/BaseFont/ABCDEF+Sample/FontDescriptor 6 0 R" + descendantKeys +
         ">>]>>";
}
std::string toUnicode(const std::string& range, const std::string& mappings) {
  return StreamOf(
      "/CIDInit/ProcSet findresource begin 12 dict begin begincmap/CMapName/U def 1 begincodespacerange" +
      range + "endcodespacerange 1 beginbfrange" + mappings + "endbfrange endcmap end end");
}

// The table of an OpenType file that is a font program by itself.
std::string cffOf(const std::string& file) {
  const auto number = [&](size_t at) {
    size_t value = 0;
    for (char byte : file.substr(at, 4)) value = value << 8 | static_cast<uint8_t>(byte);
    return value;
  };
  const size_t entry = file.find("CFF ");
  return file.substr(number(entry + 8), number(entry + 12));
}

const std::string kIdentity = "/CIDSystemInfo<</Registry(Adobe)/Ordering(Identity)/Supplement 0>>";
const std::string kJapanese = "/CIDSystemInfo<</Registry(Adobe)/Ordering(Japan1)/Supplement 2>>";
const std::string kABC = "/FirstChar 65/LastChar 67/Widths[700 650.5 700]";

class ImportedFonts : public ImportedPage {
 protected:
  // The last one in use.
  IFont& font() {
    const void* address = nullptr;
    rbpdfEnumDocFonts(pdf, &address, [](const void* data, const void* found, auto...) -> int32_t {
      *static_cast<const void**>(const_cast<void*>(data)) = found;
      return 0;
    });
    return *FindLiveFont(address).font;
  }
  // Text and width at size 1000.
  std::pair<std::u16string, double> decode(std::string_view codes) {
    font().SetFontSize(1000);
    std::u16string text;
    const double width = font().MeasureTextUnicode(codes, text, {});
    return {text, width};
  }
  using Decoded = std::pair<std::u16string, double>;
};

struct Embedded {
  const char* name;
  std::string (*file)();
  std::string codes;
  bool isSubset = true;
};
void PrintTo(const Embedded& sample, std::ostream* out) { *out << sample.name; }

const Embedded kEmbedded[] = {
    {"TrueType",
     [] {
       return textIn("(ABC)", {simpleFont("/TrueType", "/Encoding/WinAnsiEncoding" + kABC),
                               descriptor("/FontFile2 7 0 R"), StreamOf(ReadFile(kLiberation))});
     },
     "ABC"},
    {"TrueTypeWithLowCodes",
     [] {
       return textIn("<010203>",
                     {simpleFont("/TrueType",
                                 "/Encoding<</BaseEncoding/WinAnsiEncoding/Differences[1/Euro/space/x]>>"
                                 "/FirstChar 1/LastChar 3/Widths[556 300 500]"),
                      descriptor("/FontFile2 7 0 R"), StreamOf(ReadFile(kLiberation))});
     },
     "\1\2\3"},
    {"Type1",
     [] {
       return textIn(
           "(ABC)",
           {simpleFont(
                "/Type1",
                "/Encoding<</Differences[66/germandbls]>>/FirstChar 65/LastChar 67/Widths[722 510 667]"),
            descriptor("/FontFile 7 0 R"),
            StreamOf(ReadFile(kNimbusType1), "/Length1 0/Length2 0/Length3 0")});
     },
     "ABC", false},
    {"Type1C",
     [] {
       return textIn(
           "(ABC)",
           {simpleFont(
                "/Type1",
                "/Encoding<</Differences[66/Adieresis]>>/FirstChar 65/LastChar 67/Widths[722 722 667]"),
            descriptor("/FontFile3 7 0 R"), StreamOf(cffOf(ReadFile(kNimbus)), "/Subtype/Type1C")});
     },
     "ABC"},
    {"CIDFontType2",
     [] {
       return textIn("<00010002>",
                     {compositeFont("/Encoding/Identity-H/ToUnicode 9 0 R",
                                    "/Subtype/CIDFontType2/CIDToGIDMap 8 0 R/W[1[700 600]]" + kIdentity),
                      descriptor("/FontFile2 7 0 R"), StreamOf(ReadFile(kLiberation)),
                      StreamOf("000000240025>", "/Filter/ASCIIHexDecode"),
                      toUnicode("<0000><FFFF>", "<0001><0002><0041>")});
     },
     {0, 1, 0, 2}},
    {"GlyphForCIDZero",
     [] {
       return textIn("<00000001>",
                     {compositeFont("/Encoding/Identity-H/ToUnicode 9 0 R",
                                    "/Subtype/CIDFontType2/CIDToGIDMap 8 0 R/W[0[700 600]]" + kIdentity),
                      descriptor("/FontFile2 7 0 R"), StreamOf(ReadFile(kLiberation)),
                      StreamOf("003A0025>", "/Filter/ASCIIHexDecode"),
                      toUnicode("<0000><FFFF>", "<0000><0001><0041>")});
     },
     {0, 0, 0, 1}},
    {"CIDFontType0",
     [] {
       return textIn(
           "<00220030>",
           {compositeFont("/Encoding/Identity-H/ToUnicode 8 0 R", "/Subtype/CIDFontType0/DW 700" + kIdentity),
            descriptor("/FontFile3 7 0 R"), StreamOf(cffOf(ReadFile(kNimbus)), "/Subtype/CIDFontType0C"),
            toUnicode("<0000><FFFF>", "<0022><0030><0041>")});
     },
     {0, 0x22, 0, 0x30}},
};

class EmbeddedFonts : public ImportedFonts, public testing::WithParamInterface<Embedded> {};

TEST_P(EmbeddedFonts, StayAsTheyWere) {
  const std::string file = GetParam().file();
  EXPECT_EQ(merge(file), 1);
  font().LoadFont();  // and is told of no code
  close();
  expectLooksLike(file);
  EXPECT_EQ(TextOf(path), TextOf(saved(file)));
}

TEST_P(EmbeddedFonts, KeepTheGlyphsInUse) {
  const std::string file = GetParam().file();
  EXPECT_EQ(merge(file), 1);
  font().LoadFont();
  font().AddUsedCodes(GetParam().codes);
  EXPECT_THROW(font().AddUsedCodes("\x1F\x1F"), DEDIRO::CDrvException);
  close();
  expectLooksLike(file);
  EXPECT_EQ(TextOf(path), TextOf(saved(file)));
  EXPECT_EQ(std::filesystem::file_size(path) < 12000, GetParam().isSubset);
}
INSTANTIATE_TEST_SUITE_P(, EmbeddedFonts, testing::ValuesIn(kEmbedded), testing::PrintToStringParamName());

TEST_F(ImportedFonts, AreStandardFontsWhereNothingElseIsSaid) {
  const auto indexOf = [&](const std::string& keys) {
    merge(textIn("(A)", {"<</Type/Font/Subtype/Type1" + keys + ">>"}));
    return font().GetFontIndex();
  };
  EXPECT_EQ(indexOf("/BaseFont/Arial,Bold/Encoding/WinAnsiEncoding"), 5);
  EXPECT_EQ(indexOf("/BaseFont/Helvetica-Bold/Encoding/WinAnsiEncoding"), 5);
  EXPECT_EQ(rbpdfGetFontCount(pdf), 1);
  EXPECT_EQ(indexOf("/BaseFont/Helvetica/Encoding<</Differences[65/i 1/W]>>"), 4);
  EXPECT_EQ(decode("A\1"), Decoded(u"iW", 222 + 944));
  EXPECT_EQ(indexOf("/BaseFont/Helvetica/Encoding<</Differences[1/W 65/i]>>"), 4);
  EXPECT_EQ(rbpdfGetFontCount(pdf), 2);
  EXPECT_EQ(indexOf("/BaseFont/Helvetica" + kABC), -1);
  EXPECT_EQ(decode("B"), Decoded(u"B", 650.5));
  close();
}

TEST_F(ImportedFonts, OfOneDescriptorMergeUnlessTheirWidthsDiffer) {
  const auto widths = [](const std::string& keys) { return simpleFont("/Type1", keys); };
  EXPECT_EQ(merge(PageWith("<</Font<</A" + widths(kABC) + "/B" +
                               widths("/FirstChar 67/LastChar 300/Widths[0 444]") + "/C" +
                               widths("/FirstChar 65/LastChar 65/Widths[1]") + ">>>>",
                           "BT/A 1 Tf/B 1 Tf/C 1 Tf ET", {"null", descriptor("/MissingWidth 99")})),
            1);
  EXPECT_EQ(rbpdfGetFontCount(pdf), 2);
  TPDFFont record{};
  rbpdfGetFontEx(pdf, 0, &record);
  EXPECT_EQ(record.LastChar, 68u);
  EXPECT_EQ(std::vector(record.Widths + 67, record.Widths + 70), (std::vector<float>{700, 444, 99}));
  close();
}

TEST_F(ImportedFonts, WithoutAProgramAreThoseOfTheHostIfTheWidthsAgree) {
  rbpdfAddFontSearchPath(pdf, kLiberationFolder, false);
  const auto isImported = [&](const std::string& widths) {
    merge(textIn("(AB)", {simpleFont("/TrueType",
                                     "/Encoding/WinAnsiEncoding/FirstChar 65/LastChar 66/Widths" + widths),
                          descriptor("/FontFamily(Liberation Sans)")}));
    return font().IsImported();
  };
  EXPECT_FALSE(isImported("[667 667]"));
  EXPECT_TRUE(isImported("[667 500]"));
  close();
}

// Code 129 means no letter in this encoding.
TEST_F(ImportedFonts, AreNotThoseOfTheHostWhereThatLacksAGlyph) {
  rbpdfAddFontSearchPath(pdf, kLiberationFolder, false);
  merge(textIn("(\201)",
               {simpleFont("/TrueType", "/Encoding/WinAnsiEncoding/FirstChar 129/LastChar 129/Widths[600]"),
                descriptor("/FontFamily(Liberation Sans)")}));
  EXPECT_TRUE(font().IsImported());
  close();
}

TEST_F(ImportedFonts, DecodeThroughTheirCMaps) {
  rbpdfSetCMapDir(pdf, "/usr/share/poppler/cMap/Adobe-Japan1", false);
  const std::string metrics =
      "/Subtype/CIDFontType0/W[231 389 500]/DW2[880 -900]/W2[3284[-800 500 880]]" + kJapanese;
  merge(textIn("()", {compositeFont("/Encoding/90ms-RKSJ-H", metrics), descriptor("")}));
  EXPECT_EQ(decode("A\x93\xFA"), Decoded(u"A日", 500 + 1000));
  merge(textIn("()", {compositeFont("/Encoding/90ms-RKSJ-V", metrics), descriptor("")}));
  EXPECT_EQ(decode("A\x93\xFA"), Decoded(u"A日", 900 + 800));
  // A ToUnicode CMap is about codes, not CIDs.
  merge(textIn("()", {compositeFont("/Encoding/90ms-RKSJ-H/ToUnicode 7 0 R", metrics), descriptor(""),
                      toUnicode("<00><80>", "<41><42><0078>")}));
  EXPECT_EQ(decode("AB"), Decoded(u"xy", 1000));
  merge(textIn("()",
               {compositeFont("/Encoding/Identity-H", "/Subtype/CIDFontType2" + kIdentity), descriptor("")}));
  EXPECT_FALSE(font().KnowsCharacters());
  merge(textIn("()", {simpleFont("/Type1", kABC + "/ToUnicode 7 0 R"), descriptor(""),
                      toUnicode("<00><FF>", "<41><41><00660069>")}));
  EXPECT_EQ(decode("AB"), Decoded(u"fiB", 1350.5));
  // Browsers map a glyph without a letter so: its code is none either.
  merge(textIn("()", {simpleFont("/Type1", kABC + "/ToUnicode 7 0 R"), descriptor(""),
                      toUnicode("<00><FF>", "<41><41><0000>")}));
  EXPECT_EQ(decode("AB"), Decoded(std::u16string(u"\0B", 2), 1350.5));
}

TEST_F(ImportedFonts, TakeNewText) {
  EXPECT_EQ(merge(kEmbedded[4].file()), 1);
  rbpdfAppend(pdf);
  EXPECT_TRUE(rbpdfChangeFont(pdf, font().GetHandle()));
  EXPECT_TRUE(font().HasCharacter('A'));
  EXPECT_FALSE(font().HasCharacter('C'));
  EXPECT_TRUE(rbpdfWriteTextW(pdf, 50, 50, u"BAB", 3));
  rbpdfEndPage(pdf);
  close();
  EXPECT_EQ(says("pdftotext", "-"), "ABBAB");
}

TEST_F(ImportedFonts, OfType3KeepTheirResourcesAndMayListThemselves) {
  const std::string file = PageWith(
      " 7 0 R", "BT/F 40 Tf 20 90 Td(aba)Tj ET",
      {"<</Type/Font/Subtype/Type3/FontBBox[0 0 2048 2048]/FontMatrix[.00048828125 0 0 .00048828125 0 "
       "0]/FirstChar 97/LastChar 98"
       "/Widths[2048 1024]/Encoding<</Differences[97/box/box]>>/CharProcs<</box 6 0 R>>/Resources 7 0 R>>",
       StreamOf("2048 0 d0/C cs 1 0 0 sc 0 0 900 2000 re f"),
       "<</Font<</F 5 0 R>>/ColorSpace<</C/DeviceRGB>>>>"});
  EXPECT_EQ(merge(file), 1);
  auto& type3 = dynamic_cast<CPDFType3&>(font());
  EXPECT_NEAR(decode("ab").second, 1500, 0.01);
  EXPECT_TRUE(type3.IsGlyphShared('a'));
  EXPECT_EQ(type3.FindGlyphProcedure('c'), nullptr);
  EXPECT_FALSE(type3.SetCharWidth('c', 1));
  close();
  expectLooksLike(file);
}

TEST_F(ImportedFonts, AreReplaced) {
  rbpdfAddFontSearchPath(pdf, kLiberationFolder, false);
  IPDF& engine = *static_cast<IPDF*>(pdf);
  merge(textIn("(ABC)", {simpleFont("/Type1", kABC), descriptor("")}));
  EXPECT_EQ(engine.ReplaceFontA(&font(), "No Such Font", fsRegular, true), kFontNotFound);
  EXPECT_EQ(engine.ReplaceFontA(&engine, "Liberation Sans", fsRegular, true), kInvalidHandle);
  EXPECT_EQ(engine.ReplaceFontExA(&font(), "/no/such/file", true), kCannotOpenFile);
  pdf.TakeErrors();
  EXPECT_EQ(engine.ReplaceFontW(&font(), u"Liberation Sans", fsRegular, true), 0);
  for (const char* file : {kLiberation, kNimbus}) {
    merge(textIn("<00010002>",
                 {compositeFont("/Encoding/Identity-H/ToUnicode 7 0 R", "/Subtype/CIDFontType2" + kIdentity),
                  descriptor(""), toUnicode("<0000><FFFF>", "<0001><0002><0078>")}));
    EXPECT_EQ(engine.ReplaceFontExA(&font(), file, true), 0);
  }
  close();
  EXPECT_EQ(says("pdftotext", "-"), "ABCxyxy");
  EXPECT_EQ(says("pdffonts", "| grep -c 'yes *yes'"), "3");
  // The readers find the glyphs.
  EXPECT_EQ(says("mutool trace", "| grep -c '<g .* glyph=\"\\(0\\|.notdef\\)\"'"), "0");
}

// Each pair of fonts shows the same glyphs under other codes.
TEST_F(ImportedFonts, GiveTheirCodesToAReplacement) {
  struct Text {
    std::string keys, codes;
  };
  const auto drawn = [&](const Text& text, const char* file) {
    merge(textIn(text.codes, {"<</Type/Font/Subtype/Type1" + text.keys + ">>", descriptor("")}));
    EXPECT_EQ(static_cast<IPDF*>(pdf)->ReplaceFontExA(&font(), file, true), 0);
    close();
    const std::string pixels = pixelsOf(path);
    rbpdfCreateNewPDFWfile(pdf, path.c_str());
    return pixels;
  };
  const std::string sans = "/BaseFont/Helvetica/Encoding";
  const Text plain = {sans + "/WinAnsiEncoding", "(A Bx)"};
  const Text changed = {sans + "<</BaseEncoding/WinAnsiEncoding/Differences[0/A/B 97/x]>>", "<00200161>"};
  const std::string symbol = "/BaseFont/Symbol";
  const std::tuple<Text, Text, const char*> cases[] = {
      {plain, changed, kLiberation},
      {plain, changed, "/usr/share/fonts/opentype/urw-base35/NimbusSans-Regular.otf"},
      {plain, changed, "/usr/share/fonts/type1/urw-base35/NimbusSans-Regular.t1"},
      {plain, {sans + "/MacRomanEncoding", "(A\\rBx)"}, kLiberation},
      {{symbol, "(ab)"},
       {symbol + "/Encoding<</Differences[65/alpha/beta]>>", "(AB)"},
       "/usr/share/fonts/type1/urw-base35/StandardSymbolsPS.t1"},
  };
  for (const auto& [one, other, file] : cases) {
    const std::string pixels = drawn(one, file);
    EXPECT_NE(pixels.find_first_not_of('\xFF', 20), pixels.npos) << "blank with " << file;
    EXPECT_TRUE(drawn(other, file) == pixels) << other.keys << " with " << file;
  }
}

TEST_F(ImportedFonts, TellTheirFamily) {
  merge(textIn("(A)", {"<</Subtype/TrueType/BaseFont/Any" + kABC +
                       "/FontDescriptor<</FontName/ABCDEF+Sample,BoldItalic>>>>"}));
  char name[128];
  uint32_t style = 0;
  EXPECT_EQ(rbpdfBuildFamilyNameAndStyle(&font(), name, &style), 1);
  EXPECT_STREQ(name, "Sample");
  EXPECT_EQ(style, fsBold | fsItalic);
  EXPECT_EQ(rbpdfBuildFamilyNameAndStyle(name, name, &style), 0);
}

TEST_F(ImportedFonts, ThatAreDamagedCostOnlyTheirPage) {
  const std::string damaged = "Error reading font dictionary!";
  const std::pair<std::string, std::string> cases[] = {
      {"<</Subtype/CIDFontType0>>", "Unknown font format!"},
      {"<</Subtype/Type1/BaseFont/Foo>>", damaged},
      {simpleFont("/Type1", "/FirstChar 66/LastChar 65/Widths[1]"), damaged},
      {simpleFont("/Type1", kABC + "/Encoding<</Differences[/A 32/B]>>"), damaged},
      {"<</Subtype/Type3/LastChar 1>>", damaged},
      {compositeFont("", "/Subtype/CIDFontType2"), damaged},
      {compositeFont("/Encoding/Identity-H", "/Subtype/CIDFontType2/W[70000[1]]"), damaged},
      {compositeFont("/Encoding/Identity-H", "/Subtype/CIDFontType2/W[5 3 100]"), damaged},
  };
  for (const auto& [dict, message] : cases)
    EXPECT_EQ(refusal(textIn("(A)", {dict, descriptor("")})), message) << dict;
  EXPECT_EQ(rbpdfGetFontCount(pdf), 0);
}

}  // namespace
