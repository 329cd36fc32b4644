/*
 * Checks how the encoding of a composite font becomes a pair of CMaps, one from codes to CIDs and
 * one from CIDs to Unicode. The fixture sends a single code through both and stores the flags and
 * the writing mode of that lookup, so they describe the latest call of textOf. The encodings come
 * from names, from streams and from streams that extend others.
 */
#include "pdffonts/pdf_cmap.h"

#include "support/object_frame.h"
#include "support/pdf_check.h"

namespace {

using namespace Vidudi;

class Type0CMaps : public testing::Test {
 protected:
  void SetUp() override {
    catalogue_.SetCMapDir("/usr/share/poppler/cMap/Adobe-Japan1", false);
    if (catalogue_.count() == 0) GTEST_SKIP() << "poppler-data is not installed";
  }
  // The text of one code.
  std::u16string textOf(const Type0Encoding& source, std::vector<uint8_t> code) {
    DRV_FONT::TCMapPair pair;
    LoadForType0(pair, catalogue_, source);
    uint16_t cid = 0;
    pair.encoding->GetCID(code, cid);
    flags_ = pair.flags;
    wmode_ = pair.encoding->GetWMode();
    return pair.unicode->CodeToUnicode(cid);
  }
  DRV_FONT::CMapCatalogue catalogue_;
  uint32_t flags_ = 0, wmode_ = 0;
};

TEST_F(Type0CMaps, ComeByName) {
  const auto japanese = [](const char* name) {
    return Type0Encoding{.name = TPDFName(name), .registry = "Adobe", .ordering = "Japan1"};
  };
  EXPECT_EQ(textOf(japanese("/90ms-RKSJ-V"), {0x93, 0xFA}), u"日");
  EXPECT_EQ(wmode_, 1u);
  EXPECT_EQ(flags_, 7u);
  // Code 0x0022 is CID 34, which is A in Adobe-Japan1.
  EXPECT_EQ(textOf(japanese("/Identity-V"), {0x00, 0x22}), u"A");
  EXPECT_EQ(wmode_, 1u);
  EXPECT_EQ(textOf(japanese("/NoSuchCMap"), {0x00, 0x41}), u"A");  // two identities
  EXPECT_EQ(wmode_, 0u);
  // A CMap that cannot be loaded still gets vertical writing from the ending of its name.
  for (const char* name : {"/NotInstalled-V", "/V"}) {
    textOf(japanese(name), {0x00, 0x41});
    EXPECT_EQ(wmode_, 1u) << name;
  }
  EXPECT_EQ(textOf({.name = TPDFName("/Identity-H"), .registry = "Adobe", .ordering = "Identity"}, {0, 0x41}),
            u"A");
  EXPECT_EQ(flags_, 1u);
}

TEST_F(Type0CMaps, ComeFromStreamsThatBuildUponOthers) {
  const auto write = [](CPDFCMap& cmap, std::string_view use, std::string_view mapping) {
    cmap.Write("/CIDSystemInfo<</Registry(Adobe)/Ordering(Japan1)/Supplement 0>>def\n/CMapName/Own def\n");
    cmap.Write(use);
    cmap.Write("begincmap 1 begincodespacerange<00><FF>endcodespacerange 1 begincidchar");
    cmap.Write(mapping);
    cmap.Write("endcidchar endcmap");
  };
  CPDFCMap base, cmap;
  write(base, "", "<01>34");
  write(cmap, "/Other usecmap ", "<02>35");
  cmap.useCMap = &base;
  EXPECT_EQ(textOf({.cmap = &cmap}, {0x01}), u"A");
  EXPECT_EQ(textOf({.cmap = &cmap}, {0x02}), u"B");
  CPDFToUnicode toUnicode;
  toUnicode.Write(
      "begincmap 1 begincodespacerange<00><FF>endcodespacerange 1 beginbfchar<22><0058>endbfchar");
  // Code 01 gives CID 34 by way of the base. The ToUnicode map is then asked for that number,
  // 0x22, and answers X in place of A.
  EXPECT_EQ(textOf({.cmap = &cmap, .toUnicode = &toUnicode}, {0x01}), u"X");
}

// Readers follow either of them.
TEST(CMapStream, HasTheWritingModeOfItsProgram) {
  CPDFCMap cmap;
  // The mode in the comment must be ignored; the one that the program defines has to appear in the
  // stream's dictionary.
  cmap.Write("%/WMode 0\n/WMode 1 def begincmap endcmap");
  ObjectFrame frame;
  frame.Add(cmap);
  EXPECT_NE(frame.Text().find("/WMode 1/"), std::string::npos);
}

}  // namespace
