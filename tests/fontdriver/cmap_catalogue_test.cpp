/*
 * Checks how CMapCatalogue finds CMap files in a folder and loads them by name or hash, with the
 * CMaps that they build upon. CMapFolder writes small files into a temporary folder of its own and
 * removes them afterwards. InstalledCMaps reads the real collections of poppler-data and skips its
 * tests where they are absent. In both, SetCMapDir has to fill the catalogue before anything can
 * be loaded from it.
 */
#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>

#include "fontdriver/cmap/cmap_parser.h"

namespace DRV_FONT {
namespace {

class CMapFolder : public testing::Test {
 protected:
  CMapFolder() { std::filesystem::create_directories(root_); }
  // remove_all deletes a symbolic link itself and does not follow it, so a link back to the root
  // does no harm here.
  ~CMapFolder() override { std::filesystem::remove_all(root_); }

  // The supplement is also the CID of code 41, so a loaded CMap shows which file it came from. The
  // body stands before the codespace, where usecmap belongs.
  void write(const std::string& path, const std::string& name, int supplement,
             const std::string& ordering = "Test", const std::string& body = "") {
    std::filesystem::create_directories((root_ / path).parent_path());
    // The stream is a temporary and closes at the end of the statement, so the file is complete
    // when a catalogue reads it.
    std::ofstream(root_ / path)
        << "%!PS-Adobe-3.0 Resource-CMap\nbegincmap /CIDSystemInfo <</Registry (Adobe) /Ordering ("
        << ordering << ") /Supplement " << supplement << ">> def /CMapName /" << name << " def " << body
        << " 1 begincodespacerange <00> <FF> endcodespacerange 1 begincidchar <41> " << supplement
        << " endcidchar endcmap";
  }

  // Named after the running test, so that tests do not see each other's files. It is initialized
  // before the body of the constructor uses it.
  std::filesystem::path root_ = std::filesystem::path(testing::TempDir()) /
                                testing::UnitTest::GetInstance()->current_test_info()->name();
};

TEST_F(CMapFolder, ListsFilesOnce) {
  write("one", "Both-H", 2);
  write("sub.folder/two", "Both-H", 4);
  write("sub.folder/three", "BOTH-H", 9, "Other");
  write("with.ext", "Hidden", 1);
  std::ofstream(root_ / "text") << "no CMap, but longer than the line that begins one";
  // A deep search that followed this link without a check would not end.
  std::filesystem::create_directory_symlink(root_, root_ / "circle");

  CMapCatalogue flat;
  flat.SetCMapDir(root_.string(), false);
  // Only "one" counts: the subfolder is not entered, a file name with an extension is passed over,
  // and "text" does not start like a CMap.
  ASSERT_EQ(flat.count(), 1u);
  EXPECT_EQ(flat.at(0).supplement, 2);
  EXPECT_EQ(flat.at(0).fileName(), "one");

  CMapCatalogue deep;
  deep.SetCMapDir(root_.string() + "/", true);
  // Three files share a name, as case does not matter, and one entry remains. Supplement 4 wins
  // over 2, but the 9 of another ordering does not win.
  ASSERT_EQ(deep.count(), 1u);
  EXPECT_EQ(deep.at(0).supplement, 4);

  CCMapParser cmap;
  EXPECT_EQ(deep.LoadCMapByName(cmap, "both-h", false), 0);
  // CID 4 proves that the file with supplement 4 was read.
  EXPECT_EQ(cmap.CodeToCID(0x41), 4u);
  EXPECT_EQ(deep.LoadCMapByName(cmap, "Hidden", false), kCMapNotFound);

  write("one", "Changed-H", 3);
  CMapCatalogue again;
  again.SetCMapDir(root_.string(), false);
  ASSERT_EQ(again.count(), 1u);
  EXPECT_EQ(again.at(0).cmapName, "Changed-H");
  // The catalogue filled earlier keeps its entry although the file has changed.
  EXPECT_EQ(flat.at(0).cmapName, "Both-H");
}

TEST_F(CMapFolder, RefusesACircleOfBases) {
  write("a", "A", 1, "Test", "/B usecmap");
  write("b", "B", 1, "Test", "/A usecmap");
  write("c", "C", 1, "Test", "/None usecmap");
  CMapCatalogue catalogue;
  catalogue.SetCMapDir(root_.string(), false);
  CCMapParser circle, missing;
  // A needs B, which needs A again: this ends with an error and not in endless loading. A base
  // that does not exist has its own code, other than that of a missing CMap.
  EXPECT_EQ(catalogue.LoadCMapByName(circle, "A", false), kCMapError);
  EXPECT_EQ(catalogue.LoadCMapByName(missing, "C", false), kBaseCMapNotFound);
}

// The CMaps of the CJK character collections, from the package poppler-data.
class InstalledCMaps : public testing::Test {
 protected:
  void SetUp() override {
    catalogue_.SetCMapDir("/usr/share/poppler/cMap", true);
    if (catalogue_.count() == 0) GTEST_SKIP() << "poppler-data is not installed";
  }
  CMapCatalogue catalogue_;
};

TEST_F(InstalledCMaps, AllParse) {
  EXPECT_GT(catalogue_.count(), 230u);
  for (size_t i = 0; i < catalogue_.count(); ++i) {
    const TCMapFile& file = catalogue_.at(i);
    // These give bytes of old encodings in place of text.
    const std::string_view name = file.cmapName;
    // Accepts names such as Adobe-Japan1-UCS2 and Adobe-Japan1-2, whose last character is a digit
    // behind a hyphen. The check of the size protects the access to the last but one character,
    // since CMaps named just H and V exist.
    const bool isCollection =
        name.ends_with("-UCS2") || (name.size() > 1 && name[name.size() - 2] == '-' && name.back() <= '9');
    if (name.starts_with("UCS2-") || (name.starts_with("Adobe-") && !isCollection)) continue;
    CCMapParser cmap;
    EXPECT_EQ(catalogue_.LoadCMapByHash(cmap, file.nameHash, false), 0) << file.filePath;
    // The name and the hash that the catalogue noted must agree with those of the full parse.
    EXPECT_EQ(cmap.GetCMapName(), file.cmapName);
    EXPECT_EQ(cmap.GetROSHash(), file.rosHash);
  }
}

// Text in every encoding goes to CIDs and comes back as the same characters.
TEST_F(InstalledCMaps, TextSurvives) {
  const struct {
    const char* encoding;
    const char* unicode;
    std::string text;
    std::u16string expected;
  } cases[] = {
      {"UniJIS-UTF16-H",
       "Adobe-Japan1-UCS2",
       {"\x30\x42\x4E\x9C\x71\x99\xD8\x42\xDF\xB7\x00\x41", 12},
       u"あ亜熙𠮷A"},
      {"UniJIS-UTF8-H", "Adobe-Japan1-UCS2", "あ亜熙𠮷A", u"あ亜熙𠮷A"},
      {"90ms-RKSJ-H", "Adobe-Japan1-UCS2", "A\x82\xA0\x88\x9F", u"Aあ亜"},
      {"EUC-H", "Adobe-Japan1-UCS2", "A\xA4\xA2\xB0\xA1", u"Aあ亜"},
      {"UniGB-UTF16-H", "Adobe-GB1-UCS2", "\x4E\x2D\x65\x87", u"中文"},
      {"UniCNS-UTF16-V", "Adobe-CNS1-UCS2", "\x4E\x2D\x65\x87\xD8\x40\xDC\x21", u"中文\xD840\xDC21"},
      {"KSCms-UHC-H", "Adobe-Korea1-UCS2", "\xC7\xD1\xB1\xDB", u"한글"},
  };
  for (const auto& c : cases) {
    CCMapParser encoding, unicode;
    ASSERT_EQ(catalogue_.LoadCMapByName(encoding, c.encoding, false), 0);
    ASSERT_EQ(catalogue_.LoadCMapByName(unicode, c.unicode, false), 0);
    std::u16string text;
    double width;
    // The encoding turns bytes into CIDs, and the CMap on which the method is called turns these
    // into text. The first sample states its length of 12 because it contains a zero byte.
    unicode.DecodeString({reinterpret_cast<const uint8_t*>(c.text.data()), c.text.size()}, encoding, text,
                         width, {}, 1000);
    EXPECT_EQ(text, c.expected) << c.encoding;
  }
}

}  // namespace
}  // namespace DRV_FONT
