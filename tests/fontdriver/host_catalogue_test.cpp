#include "fontdriver/host/catalogue.h"

#include <gtest/gtest.h>

#include "fontdriver/host/font_headers.h"
#include "fontdriver/host/header_cache.h"
#include "fontdriver/host_font_folder.h"
#include "fontdriver/type1_font.h"
#include "pdffonts/loaded_fonts.h"

namespace DRV_FONT {
namespace {

using DEDIRO::NameHash;
using sfnt_test::Bytes;

uint32_t style(uint32_t weight, uint32_t bits = 0) { return weight << kWeightShift | bits; }

// What a search finds: the PostScript name, with a "~" for a style that is not the one asked for.
std::string found(const CHostFontList& fonts, std::string_view family, uint32_t wanted,
                  EFontBaseType type = fbtTrueType) {
  const auto match = fonts.FindFont(type, FontKey::of(family, NameHash::Plain, false), StyleRequest(wanted));
  return match.font ? (match.isExact ? "" : "~") + match.font->postScriptName : "none";
}

std::vector<std::string> allFonts(const CHostFontList& fonts) {
  std::vector<std::string> names;
  fonts.EnumFonts([&](const auto&, const auto& font) { return names.push_back(font.postScriptName), false; });
  return names;
}

TEST(HostFonts, FindsTheNearestStyle) {
  const FontFolder folder;
  folder.add("a.ttf", {"Book", "Book-Regular", 400});
  folder.add("b.ttf", {"Book", "Book-Bold", 700, 0x20});
  folder.add("c.ttf", {"Book", "Book-Italic", 400, 1});
  folder.add("d.ttf", {"Heavy", "Heavy-Bold", 400, 0x20});
  CHostFontList fonts({folder.path()});
  EXPECT_EQ(found(fonts, "Book", fsRegular), "none") << "nothing is scanned yet";
  fonts.EnsureScanned();

  const struct {
    const char* family;
    uint32_t style;
    const char* font;
  } cases[] = {
      {"Book", 0, "Book-Regular"},
      {"Book", kBoldBit, "Book-Bold"},
      {"Book", fsItalic | fsUnderlined, "Book-Italic"},
      {"Book", style(700, fsItalic), "~Book-Italic"},
      {"Book", style(900), "~Book-Bold"},
      {"Book", style(500), "~Book-Regular"},
      {"Book", style(300), "~Book-Regular"},
      {"Book", style(900, 0x800), "~Book-Bold"},  // a width class
      {"Heavy", fsRegular, "none"},               // regular text is not set in a bold font
      {"Heavy", kBoldBit, "Heavy-Bold"},
      {"book", fsRegular, "none"},
  };
  for (const auto& each : cases) EXPECT_EQ(found(fonts, each.family, each.style), each.font) << each.style;

  const auto byName = [&](std::string_view name, NameHash mode) {
    return fonts.FindFont(fbtTrueType, FontKey::of(name, mode, true), StyleRequest(0)).font != nullptr;
  };
  EXPECT_TRUE(byName("Book-Italic", NameHash::Plain));
  EXPECT_TRUE(byName("BOOK - italic", NameHash::LowerCaseNoSpaces));
  EXPECT_FALSE(byName("BOOK-italic", NameHash::NoSpaces));
}

// Many makers call all their fonts by one name on the Macintosh, and give the light ones a family of their
// own on Windows.
TEST(HostFonts, PrefersTheFontThatBearsTheName) {
  for (const auto& [light, regular] : {std::pair("a.ttf", "b.ttf"), std::pair("b.ttf", "a.ttf")}) {
    const FontFolder folder;
    folder.add(light, {"Probe Light", "Probe-Light", 300, 0x40, 0, "Probe"});
    folder.add(regular, {"Probe", "Probe-Regular", 400, 0x40, 0, "Probe"});
    folder.add("c.ttf", {"Probe", "Probe-Bold", 700, 0x20, 0, "Probe"});
    CHostFontList fonts({folder.path()});
    fonts.EnsureScanned();
    EXPECT_EQ(found(fonts, "Probe Light", fsRegular), "~Probe-Light") << light;
    EXPECT_EQ(found(fonts, "Probe", fsRegular), "Probe-Regular") << light;
    EXPECT_EQ(found(fonts, "Probe", kBoldBit), "Probe-Bold") << light;
  }
}

TEST(HostFonts, ReadsHeadersOfAllKinds) {
  const FontFolder folder;
  const auto headers = [&](const std::string& name, const Bytes& file) {
    folder.addFile(name, file);
    auto fonts = readFontHeaders(folder.path() + "/" + name);
    return fonts.empty() ? TFontFileRecord() : fonts.front();
  };
  auto font = headers("a.ttf", makeFont({"My Font", "My Font Bold", 6, 0, 2}));
  EXPECT_EQ(font.postScriptName, "MyFontBold");
  EXPECT_EQ(font.style, style(600));
  EXPECT_FALSE(font.isEmbeddable);
  EXPECT_EQ(headers("a.ttf", makeFont({"F", "F", 400, 0x21})).style, style(700, kBoldBit | fsItalic));
  EXPECT_EQ(headers("a.ttf", makeFont({"F", "F", 0})).style, style(400));

  sfnt_test::Tables tables(makeFont({"F", "F", 900}));
  tables[sfntTag("OS/2")].resize(77);
  tables[sfntTag("head")].at(45) = 3;
  EXPECT_EQ(headers("a.ttf", *tables.font()).style, style(700, kBoldBit | fsItalic)) << "by the head table";
  tables.erase(sfntTag("cmap"));
  EXPECT_EQ(headers("a.ttf", *tables.font()).postScriptName, "") << "of no use for text";

  const TestFont type1{.dictionary =
                           "/FontName /Old-Bold def\n/FullName (Old Bold) def\n/FamilyName (Old) def\n"
                           "/Weight (Bold) def\n/Encoding StandardEncoding def\n"};
  const std::string program = type1.binary();
  font = headers("a.pfa", {program.begin(), program.end()});
  EXPECT_EQ(font.type, fbtType1);
  EXPECT_EQ(font.familyNames.at(0).text, u"Old");
  EXPECT_EQ(font.style, style(700, kBoldBit));

  EXPECT_EQ(headers("a.ttf", {'n', 'o', ' ', 'f', 'o', 'n', 't'}).postScriptName, "");
  EXPECT_EQ(headers("a.ttf", {}).postScriptName, "");
  EXPECT_TRUE(readFontHeaders(folder.path() + "/missing").empty());
}

// A collection whose members all lead to one font.
Bytes makeCollection(uint32_t members, uint32_t lastOffset) {
  const Bytes font = makeFont({"Many", "Many"});
  sfnt_test::Tables tables(font);
  const size_t start = 12 + 4 * members;
  DEDIRO::ByteWriter out;
  for (uint32_t field : {sfntTag("ttcf"), 0x00010000u, members}) out.u32(field);
  for (uint32_t i = 0; i < members; ++i)
    out.u32(i + 1 == members ? lastOffset : static_cast<uint32_t>(start));
  out.bytes(font);
  // The offsets of the tables count from the beginning of the file.
  for (size_t i = 0; i < tables.size(); ++i) {
    const size_t at = start + 12 + 16 * i + 8;
    out.setU32(at, DEDIRO::ByteReader(out.data(), -1).u32(at) + static_cast<uint32_t>(start));
  }
  return out.take();
}

TEST(HostFonts, ReadsCollectionsAndResourceFiles) {
  const FontFolder folder;
  folder.addFile("20.ttc", makeCollection(20, 92));
  EXPECT_EQ(readFontHeaders(folder.path() + "/20.ttc").size(), 16u);
  folder.addFile("3.ttc", makeCollection(3, 0xFFFFFF00));
  const auto members = readFontHeaders(folder.path() + "/3.ttc");
  ASSERT_EQ(members.size(), 2u) << "those before the damage";
  EXPECT_EQ(members[1].collectionIndex, 1);

  // Two 'sfnt' resources, of which the first is no font: header, length and data, then the map.
  const Bytes font = makeFont({"Mac", "Mac"});
  DEDIRO::ByteWriter out;
  const auto size = static_cast<uint32_t>(font.size());
  for (uint32_t field : {16u, 20 + size, 4 + size, 62u, size}) out.u32(field);
  out.bytes(font);
  for (int i = 0; i < 12; ++i) out.u16(0);
  for (uint32_t field : {28u, 62u, 0u}) out.u16(field);  // places of types and names, one type
  out.u32(sfntTag("sfnt"));
  for (uint32_t field : {1u, 10u}) out.u16(field);  // two references, their place
  for (uint32_t field : {129u, 0xFFFFu, 0u, size + 4, 0u, 0u}) out.u16(field);
  for (uint32_t field : {128u, 0xFFFFu, 0u, 0u, 0u, 0u}) out.u16(field);
  folder.addFile("mac.dfont", out.data());
  CHostFontList fonts({folder.path()});
  fonts.EnsureScanned();
  const auto match = fonts.FindFont(fbtTrueType, FontKey::of("Mac", NameHash::Plain, false), StyleRequest(0));
  ASSERT_TRUE(match.font);
  EXPECT_EQ(match.font->offset, 20u);
  EXPECT_EQ(match.font->size, size);
}

TEST(HostFonts, ListsEachFontOnce) {
  const FontFolder mine("mine"), system("system");
  const FontNames regular{"Twice", "Twice-Regular"};
  Bytes larger = makeFont(regular);
  larger.resize(larger.size() + 100);
  mine.add("Twice.ttf", regular);
  system.addFile("sub/TWICE.TTF", larger);        // another version of the file: mine counts
  system.add("Regular.ttf", {"Other", "Other"});  // another font under a common name
  mine.add("Regular.ttf", {"Mine", "Mine"});
  mine.add("notes.txt", regular);
  mine.add(".hidden.ttf", {"Hidden", "Hidden"});
  mine.add("plain", {"Plain", "Plain"});
  std::filesystem::create_directory_symlink(mine.path(), mine.path() + "/circle");

  CHostFontList fonts({mine.path(), system.path()});
  fonts.EnsureScanned();
  EXPECT_EQ(allFonts(fonts), (std::vector<std::string>{"Mine", "Other", "Plain", "Twice-Regular"}));
  const FontKey name = FontKey::of("Twice", NameHash::Plain, false);
  EXPECT_EQ(fonts.FindFont(fbtTrueType, name, StyleRequest(0)).font->path, mine.path() + "/Twice.ttf");

  const FontFolder more("more");
  more.addFile("New.ttf", larger);
  fonts.AddSearchPath(more.path(), false);
  fonts.AddSearchPath(more.path(), false);
  EXPECT_EQ(fonts.count(), 4u);
  EXPECT_EQ(fonts.FindFont(fbtTrueType, name, StyleRequest(0)).font->path, more.path() + "/New.ttf");
}

TEST(HostFonts, ScansTheMachineOnceAProcess) {
  const FontFolder system("system"), mine("mine");
  system.add("a.ttf", {"A", "A"});
  mine.add("m.ttf", {"M", "M"});
  CHostFontList first({system.path()});
  first.EnsureScanned();
  EXPECT_EQ(first.count(), 1u);

  system.add("b.ttf", {"B", "B"});
  CHostFontList second({system.path()});
  second.AddSearchPath(mine.path(), true);
  second.EnsureScanned();
  EXPECT_EQ(allFonts(second), (std::vector<std::string>{"A", "M"}));
  second.Clear();
  EXPECT_EQ(second.count(), 0u);
  second.EnsureScanned();
  EXPECT_EQ(allFonts(second), (std::vector<std::string>{"A", "B"}));
  EXPECT_EQ(first.count(), 1u) << "a document keeps what it has";

  CHostFontList none({system.path()});
  none.SetUseSystemFonts(false);
  none.EnsureScanned();
  EXPECT_EQ(none.count(), 0u);
}

TEST(HostFonts, SharesFontFiles) {
  const FontFolder folder;
  folder.add("a.ttf", {"A", "A"});
  const auto font = readFontHeaders(folder.path() + "/a.ttf").at(0);
  const FontData data = loadFontData(font);
  EXPECT_EQ(loadFontData(font), data);
  folder.add("a.ttf", {"Another", "Another"});
  EXPECT_NE(loadFontData(font), data) << "the file has changed";
  std::filesystem::remove(font.path);
  EXPECT_EQ(sfnt_test::errorOf([&] { loadFontData(font); }), DEDIRO::kCannotOpenFile);
}

// As of a service that unpacks the fonts of each job into a new folder.
TEST(HeaderCache, ForgetsDeletedFiles) {
  static int known = 0;
  struct Header {
    Header() { ++known; }
    ~Header() { --known; }
  };
  HeaderCache<std::shared_ptr<Header>> cache;
  for (int job = 0; job < 10'000; ++job) {
    cache.get({"/gone/" + std::to_string(job), {}}, [](const auto&) { return std::make_shared<Header>(); });
  }
  EXPECT_LE(known, 1000);
}

TEST(FontStyle, IsToldByTheName) {
  const struct {
    FontDescription font;
    const char* name;
    uint32_t style;
    bool isFamily;
  } cases[] = {
      {{.baseFont = "Times-BoldItalic"}, "Times-BoldItalic", style(700, fsItalic), false},
      {{.baseFont = "Arial,Bold"}, "Arial", style(700), true},
      {{.fontName = "/ABCDEF+Arial,Italic"}, "Arial", style(400, fsItalic), true},
      {{.baseFont = "Arial,"}, "Arial", style(400), true},
      {{.baseFont = "FooExtraBold"}, "Foo", style(800), true},
      {{.baseFont = "Foo-Black", .fontWeight = 300.f}, "Foo-Black", style(300), false},
      {{.baseFont = "x", .fontFamily = "Foo Sans", .fontWeight = 600.f, .isItalic = true},
       "Foo Sans",
       style(600, fsItalic),
       true},
  };
  for (const auto& each : cases) {
    const FontNameAndStyle result = GetFontStyleAndName(each.font);
    EXPECT_EQ(result.name, each.name);
    EXPECT_EQ(result.style, each.style) << each.name;
    EXPECT_EQ(result.isFamily, each.isFamily) << each.name;
  }
}

TEST(FontStyle, KnowsStandIns) {
  const SubstituteFamily* found = FindSubstituteFamily("helvetica-boldoblique");
  ASSERT_TRUE(found);
  EXPECT_EQ(found->family, "Arial");
  EXPECT_EQ(found->style, style(700, fsItalic));
  EXPECT_FALSE(FindSubstituteFamily("Helvetica-Narrow"));
}

}  // namespace
}  // namespace DRV_FONT
