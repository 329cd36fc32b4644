/*
 * Parses CMaps given as text and checks how codes split into bytes, which CIDs and Unicode texts
 * they map to, how a CMap overrides its base, and which errors bad input gives. TestCMap parses in
 * its constructor and can take its base from a second text in place of a catalogue, so nearly all
 * tests are one construction followed by queries. The helpers decode, destination and parseError
 * reduce an answer to a value that can be compared. SpanIndex and the identity CMaps are tested
 * directly.
 */
#include <gtest/gtest.h>

#include "fontdriver/cmap/cmap_parser.h"
#include "foundation/stream.h"

namespace DRV_FONT {
namespace {

std::span<const uint8_t> bytes(std::string_view text) {
  return {reinterpret_cast<const uint8_t*>(text.data()), text.size()};
}

// A CMap that may build upon another text.
class TestCMap : public CCMapParser {
 public:
  // base_ has to be set before Parse, which can lead to LoadBaseCMap. Parsing here and not in the
  // constructor of the parent also makes that virtual call reach the override below.
  explicit TestCMap(std::string_view text, std::string_view base = {}, bool keepProgram = false)
      : base_(base) {
    Parse(nullptr, bytes(text), false, keepProgram);
  }

 protected:
  void LoadBaseCMap(const CMapCatalogue* catalogue) override {
    // Without a base text the usual way is taken. As the catalogue is null, /None usecmap then
    // ends in kBaseCMapNotFound.
    if (base_.empty()) return CCMapParser::LoadBaseCMap(catalogue);
    CCMapParser base;
    DEDIRO::CStream stream(0);
    stream.Write(base_);
    ParseBaseCMap(catalogue, base, stream);
  }

 private:
  std::string_view base_;
};

// 0 means that the text was parsed without an error.
int32_t parseError(std::string_view text) {
  try {
    TestCMap cmap(text);
  } catch (const DEDIRO::CDrvException& e) {
    return e.code();
  }
  return 0;
}

// {CID, bytes used} of the first code.
using Code = std::pair<uint16_t, size_t>;
Code decode(const ICMap& cmap, std::string_view text) {
  // The start value makes it visible if GetCID leaves the CID unset.
  Code code{0xDEAD, 0};
  code.second = cmap.GetCID(bytes(text), code.first);
  return code;
}

std::string destination(const ICMap& cmap, uint32_t code) {
  DEDIRO::CStream stream(0);
  cmap.WriteUnicode(code, stream);
  const auto text = stream.Contents();
  return {text.begin(), text.end()};
}

// A CMap with all the usual comments around it. The free remark contains a /CMapName and an open
// parenthesis, which would swallow the text behind it if remarks were read as code.
constexpr std::string_view kShiftJIS =
    "%!PS-Adobe-3.0 Resource-CMap\n"
    "%%DocumentNeededResources: ProcSet (CIDInit)\n"
    "%%BeginResource: CMap (Test-H)\n%%Title: (Test-H Adobe Japan1 2)\n%%Version: 10.5\n%%EndComments\n"
    "% a free remark /CMapName (\n"
    "/CIDInit /ProcSet findresource begin 12 dict begin begincmap\n"
    "/CIDSystemInfo 3 dict dup begin /Registry (Adobe) def /Ordering (Japan1) def /Supplement 2 def end def\n"
    "%%Pages:\n/CMapName /Test-H def /CMapVersion 10.5 def /CMapType 1 def /XUID [1 10 25343] def /WMode 0 "
    "def\n"
    "2 begincodespacerange <00> <80> <8140> <9FFC> endcodespacerange\n"
    "1 beginnotdefrange <00> <1f> 231 endnotdefrange\n"
    "2 begincidrange <20> <7e> 231 <8140> <817e> 633 endcidrange\n"
    "1 begincidchar <9FFC> 5 endcidchar\n"
    "endcmap CMapName currentdict /CMap defineresource pop end end\n%%EndResource\n%%EOF\n";

TEST(CMap, ReadsHeaderAndCodesOfMixedLength) {
  const TestCMap cmap(kShiftJIS);
  EXPECT_FALSE(cmap.IsIrregular());
  EXPECT_FALSE(cmap.IsCodespaceExtended());
  EXPECT_EQ(cmap.GetCMapName(), "Test-H");
  EXPECT_EQ(cmap.GetROSName(), "Adobe-Japan1-UCS2");
  EXPECT_EQ(cmap.GetSupplement(), 2);
  EXPECT_EQ(cmap.header().dscTitle, "Test-H Adobe Japan1 2");
  EXPECT_EQ(cmap.header().dscResName, "Test-H");
  EXPECT_FLOAT_EQ(cmap.header().dscCMapVersion, 10.5f);

  // 41 lies 0x21 = 33 codes behind the start of its range at 20, so its CID is 231 + 33 = 264.
  EXPECT_EQ(decode(cmap, "A"), Code(264, 1));
  EXPECT_EQ(decode(cmap, "\x81\x41"), Code(634, 2));
  EXPECT_EQ(decode(cmap, "\x9F\xFC"), Code(5, 2));
  // Unlike a CID range, a notdef range does not count up: 01 gets 231 just as 00 does.
  EXPECT_EQ(decode(cmap, "\x01"), Code(231, 1));         // the notdef CID
  EXPECT_EQ(decode(cmap, "\xFF\x41 more"), Code(0, 2));  // starts no code
  EXPECT_EQ(decode(cmap, "\x81"), Code(0, 1));           // cut
  // Even an empty text reports one byte as used, so a caller has to check for the end itself and
  // cannot take the count as proof that a byte was there.
  EXPECT_EQ(decode(cmap, ""), Code(0, 1));
  EXPECT_EQ(decode(CCMapParser(), "AB"), Code(0, 2));  // never parsed

  uint16_t cid = 0;
  // GetCIDW takes the code from UTF-16 units and returns the number of units used, not of bytes.
  EXPECT_EQ(cmap.GetCIDW(u"A", cid), 1u);
  EXPECT_EQ(cid, 264);
  EXPECT_EQ(cmap.GetCIDW(u"\x8141", cid), 1u);
  EXPECT_EQ(cid, 634);
}

// A byte that is a whole code of one length must not end a code of another length.
TEST(CMap, CodeEndsOnlyInARangeOfItsLength) {
  const TestCMap cmap(
      "3 begincodespacerange <0000> <D7FF> <D800DC00> <DBFFDFFF> <E000> <FFFF> endcodespacerange "
      "2 begincidchar <3042> 843 <d842dfb7> 13706 endcidchar");
  EXPECT_EQ(decode(cmap, "\x30\x42"), Code(843, 2));
  // D842 lies in none of the ranges of two bytes, so reading goes on to four. Compared by its
  // first byte alone, the code would be no different from one that is cut.
  EXPECT_EQ(decode(cmap, "\xD8\x42\xDF\xB7"), Code(13706, 4));
  uint16_t cid = 0;
  EXPECT_EQ(cmap.GetCIDW(u"\xD842\xDFB7", cid), 2u);
  EXPECT_EQ(cid, 13706);
}

// GB 18030: 82 30 lies between 81 40 and FE FE, but its second byte belongs to a code of four bytes.
TEST(CMap, EachByteOfACodeHasItsOwnBounds) {
  const TestCMap cmap(
      "3 begincodespacerange <00> <7F> <81308130> <FE39FE39> <8140> <FEFE> endcodespacerange "
      "2 begincidrange <8240> <827E> 100 <82308130> <82308139> 22690 endcidrange");
  // The second byte decides: 30 fits only the range of four bytes (30 to 39), 41 only that of two
  // (40 to FE), and 20 neither, which gives CID 0 and skips two bytes.
  EXPECT_EQ(decode(cmap, "\x82\x30\x81\x31 more"), Code(22691, 4));
  EXPECT_EQ(decode(cmap, "\x82\x41"), Code(101, 2));
  EXPECT_EQ(decode(cmap, "\x82\x20 more"), Code(0, 2));
  uint16_t cid = 0;
  EXPECT_EQ(cmap.GetCIDW(u"\x8230\x8131", cid), 2u);
  EXPECT_EQ(cid, 22691);
}

TEST(CMap, UnicodeDestinations) {
  const TestCMap cmap(
      "1 begincodespacerange <0000> <FFFF> endcodespacerange "
      "3 beginbfrange <0001> <005F> <0020> <0100> <0102> <D840DC0B> <0200> <0201> [<00660066> <0066006C69>] "
      "endbfrange "
      "1 beginbfchar <0300> <FB01> endbfchar");
  // 0x22 lies 0x21 behind the start of its range, and 0x20 + 0x21 = 0x41, the letter A.
  EXPECT_EQ(cmap.CodeToUnicode(0x22), u"A");
  EXPECT_EQ(cmap.CodeToUnicode(0x102), u"\xD840\xDC0D");  // counts up the last unit
  EXPECT_EQ(cmap.CodeToUnicode(0x200), u"ff");
  EXPECT_EQ(cmap.CodeToUnicode(0x201), u"fl");  // half a unit is dropped
  // A code without a mapping gives one U+0000 here, while WriteUnicode and DecodeString put U+FFFD
  // in its place.
  EXPECT_EQ(cmap.CodeToUnicode(0x999), std::u16string(1, u'\0'));
  // The space code is the one that maps to U+0020, here the first of the first range.
  EXPECT_EQ(cmap.GetSpaceCode(), 1);

  EXPECT_EQ(destination(cmap, 0x102), "<D840DC0D>\n");
  EXPECT_EQ(destination(cmap, 0x999), "<FFFD>\n");
  EXPECT_EQ(destination(cmap, 0), "<0000>\n");

  std::u16string text;
  double width = 0;
  // Widths exist only for CIDs below 0x100; the others take the default of 1000.
  const std::vector<float> widths(0x100, 500);
  EXPECT_EQ(
      cmap.DecodeString(bytes({"\0\x22\x01\x02\x09\x99\0", 7}), CIdentityCMap2(), text, width, widths, 1000),
      4u);
  EXPECT_EQ(text, u"A\xD840\xDC0D\xFFFD\xFFFD");
  EXPECT_EQ(width, 3500);
}

// Such texts stand for an unused phrase of an Arabic font, or for nothing. The rest of the map counts.
TEST(CMap, TextsOfOtherLengthsLeaveOnlyTheirCodesWithoutOne) {
  std::string phrase;
  // 18 UTF-16 units, too long for a destination.
  for (int i = 0; i < 18; ++i) phrase += "0635";
  const TestCMap cmap("1 begincodespacerange <00> <FF> endcodespacerange 4 beginbfchar <01> <0041> <02> <" +
                      phrase +
                      "> <03> <> <04> <0042> endbfchar 1 beginbfrange <05> <06> [<> <0043>] endbfrange");
  const std::u16string none(1, u'\0');
  const std::u16string expected[] = {u"A", none, none, u"B", none, u"C"};
  for (uint32_t code = 1; code <= 6; ++code) EXPECT_EQ(cmap.CodeToUnicode(code), expected[code - 1]) << code;
}

TEST(CMap, SystemInfoForms) {
  const std::string_view mappings =
      " 1 begincodespacerange <00> <FF> endcodespacerange 1 beginbfchar <41> <0041> endbfchar";
  // The same three entries as a dictionary, without spaces and with a foreign key between them,
  // and as a sequence of def.
  for (std::string_view info : {
           "/CIDSystemInfo <</Registry (Adobe) /Ordering (UCS) /Supplement 0>> def",
           "/CIDSystemInfo<</Registry(Adobe)/Other 12/Ordering(UCS)/Supplement 0>>def",
           "/CIDSystemInfo 3 dict dup begin /Registry (Adobe) def /Ordering (UCS) def /Supplement 0 def end "
           "def",
       }) {
    const TestCMap cmap(std::string(info) + std::string(mappings));
    EXPECT_EQ(cmap.GetROSName(), "Adobe-UCS-UCS2") << info;
    EXPECT_EQ(cmap.GetSupplement(), 0) << info;
    EXPECT_EQ(cmap.CodeToUnicode(0x41), u"A") << info;
  }
  // An array of dictionaries must not disturb the entries that follow it.
  const TestCMap list("/CIDSystemInfo [<</Registry (A)>>] def /CMapName /Listed def /WMode 1 def");
  EXPECT_EQ(list.GetCMapName(), "Listed");
  EXPECT_EQ(list.GetWMode(), 1u);
  // A registry without an ordering makes the CMap an irregular identity. The ordering "identity"
  // in small letters does not.
  const TestCMap noOrdering("/Registry (Adobe) def");
  EXPECT_TRUE(noOrdering.IsIdentity());
  EXPECT_TRUE(noOrdering.IsIrregular());
  EXPECT_FALSE(TestCMap("/Ordering (identity) def").IsIdentity());
}

TEST(CMap, RosNameHasALimit) {
  const auto name = [](size_t registry, size_t ordering) {
    return TestCMap("/Registry (" + std::string(registry, 'r') + ") def /Ordering (" +
                    std::string(ordering, 'o') + ") def")
        .GetROSName()
        .size();
  };
  // The name is registry, hyphen, ordering and "-UCS2": 61 + 1 + 60 + 5 = 127 characters, the most
  // that is kept. One more gives an empty name, not a shortened one.
  EXPECT_EQ(name(61, 60), 127u);
  EXPECT_EQ(name(61, 61), 0u);
  EXPECT_EQ(name(122, 1), 0u);
}

TEST(CMap, MappingsOutsideTheCodespace) {
  const std::string codespace = "2 begincodespacerange <8140> <817E> <A0> <DF> endcodespacerange ";
  {
    const TestCMap cmap(codespace + "1 begincidrange <8180> <8190> 100 endcidrange");
    // The span lies wholly outside, so the codespace grows and its codes can be found.
    EXPECT_TRUE(cmap.IsCodespaceExtended());
    EXPECT_EQ(cmap.CodeToCID(0x8181), 101u);
  }
  {
    // The first range holds the start of the span, which thus stays in it.
    const TestCMap cmap(codespace + "1 begincidrange <8170> <8190> 100 endcidrange");
    EXPECT_FALSE(cmap.IsCodespaceExtended());
    EXPECT_EQ(cmap.CodeToCID(0x8171), 101u);
    EXPECT_EQ(cmap.CodeToCID(0x8190), 0u);
  }
  {
    const TestCMap cmap(codespace + "2 begincidrange <A0> <A1> 1 <8170> <8190> 100 endcidrange");
    // The same span as in the block before, but behind a mapping in the other range. Now the
    // codespace is extended, and 0x8190 gets 100 + 0x20 = 132.
    EXPECT_TRUE(cmap.IsCodespaceExtended());
    EXPECT_EQ(cmap.CodeToCID(0x8190), 132u);
  }
  {
    // The first span would run into the second range: it is left out, with the whole of its number.
    const TestCMap cmap(
        "2 begincodespacerange <1000> <1FFF> <3000> <3FFF> endcodespacerange "
        "3 begincidrange <3000> <3001> 9 <1F00> <3005> 1234 <1000> <1001> 7 endcidrange");
    EXPECT_EQ(cmap.CodeToCID(0x1F00), 0u);
    // The last mapping is still read correctly, so skipping the bad span also skipped its 1234.
    EXPECT_EQ(cmap.CodeToCID(0x1001), 8u);
  }
}

TEST(CMap, OwnMappingsReplaceThoseOfTheBase) {
  constexpr std::string_view kBase =
      "/CMapName /Base def 1 begincodespacerange <8140> <9FFC> endcodespacerange "
      "1 begincidrange <8140> <817E> 633 endcidrange 1 beginbfrange <9000> <90FF> <D840DC00> endbfrange";
  // The own text has no codespace and takes that of the base. Its codes cut the span of the base
  // at both ends and in the middle.
  TestCMap cmap(
      "/Base usecmap /CMapName /User def 3 begincidchar <8150> 7000 <8140> 1 <817e> 2 endcidchar "
      "1 begincidrange <8160> <8161> 3 endcidrange 1 beginbfchar <9001> <0041> endbfchar",
      kBase, true);
  // The codes that remain keep their distance from the old start of the span: 0x8151 is 633 + 17 =
  // 650 although 0x8150 has been replaced.
  const std::pair<uint32_t, uint32_t> expected[] = {
      {0x8140, 1}, {0x8141, 634}, {0x814F, 648}, {0x8150, 7000}, {0x8151, 650}, {0x815F, 664},
      {0x8160, 3}, {0x8161, 4},   {0x8162, 667}, {0x817D, 694},  {0x817E, 2}};
  for (const auto& [code, cid] : expected) EXPECT_EQ(cmap.CodeToCID(code), cid) << std::hex << code;
  EXPECT_EQ(cmap.CodeToUnicode(0x9000), u"\xD840\xDC00");
  EXPECT_EQ(cmap.CodeToUnicode(0x9001), u"A");
  EXPECT_EQ(cmap.CodeToUnicode(0x9002), u"\xD840\xDC02");
  EXPECT_EQ(cmap.header().baseCMap, "Base");

  // The programs are kept because the last argument of TestCMap asks for it. The CMap itself comes
  // first, then its base with its whole text.
  const std::span<TCMapProgram> programs = cmap.GetProgramList();
  ASSERT_EQ(programs.size(), 2u);
  EXPECT_EQ(programs[0].cmapName, "User");
  EXPECT_EQ(programs[1].cmapName, "Base");
  EXPECT_EQ(programs[1].program.size(), kBase.size());
}

// A vertical CMap replaces a span where its base has one entry for each code, and repeats the codespace.
TEST(CMap, OwnSpanReplacesSeveralEntriesOfTheBase) {
  constexpr std::string_view kCodespace =
      "3 begincodespacerange <20> <7E> <A0> <DF> <8140> <9FFC> endcodespacerange ";
  const std::string base = std::string(kCodespace) +
                           "4 begincidchar <20> 1 <A1> 7 <8150> 98 <8151> 96 endcidchar "
                           "1 begincidrange <8152> <8160> 633 endcidrange";
  // The second own range lies inside the first and, being later, wins for 0x8151.
  const TestCMap cmap("/Base usecmap " + std::string(kCodespace) +
                          "2 begincidrange <8150> <8153> 12173 <8151> <8151> 5 endcidrange",
                      base);
  // 0x8154 is the first code behind the own span and still counts from the start of the base
  // range: 633 + 2 = 635.
  const std::pair<uint32_t, uint32_t> expected[] = {
      {0x20, 1}, {0xA1, 7}, {0x8150, 12173}, {0x8151, 5}, {0x8152, 12175}, {0x8153, 12176}, {0x8154, 635}};
  for (const auto& [code, cid] : expected) EXPECT_EQ(cmap.CodeToCID(code), cid) << std::hex << code;
}

// Ghostscript writes a wide range and, behind it, what it has learnt of single codes.
TEST(CMap, OfSeveralMappingsTheLastCounts) {
  const TestCMap cmap(
      "1 begincodespacerange <0000> <FFFF> endcodespacerange "
      "3 beginbfrange <00FF> <01FF> <0E0B> <0130> <0130> <0041> <0200> <0200> <0042> endbfrange");
  EXPECT_EQ(cmap.CodeToUnicode(0x130), u"A");
  // Behind the replaced code the wide range goes on as if nothing had been cut out: 0E0B + 0x32 =
  // 0E3D.
  EXPECT_EQ(cmap.CodeToUnicode(0x131), u"\u0E3D");
}

TEST(CMap, Errors) {
  const std::string codespace = "1 begincodespacerange <0000> <FFFF> endcodespacerange ";
  // Both ends of a codespace range need the same length, and the next line shows that codes of
  // five bytes are refused.
  EXPECT_EQ(parseError("1 begincodespacerange <00> <FFFF> endcodespacerange"), kCMapError);
  EXPECT_EQ(parseError("1 begincodespacerange <0000000000> <FFFFFFFFFF> endcodespacerange"), kCMapError);
  EXPECT_EQ(parseError("1 begincidchar <0000> 1 endcidchar"), kCMapError);  // no codespace
  // A CID has 16 bits, so 65535 is the largest.
  EXPECT_EQ(parseError(codespace + "1 begincidchar <0001> 70000 endcidchar"), kCMapError);
  // The code has only three hexadecimal digits, not the length of the codespace.
  EXPECT_EQ(parseError(codespace + "1 begincidchar <001> 7 endcidchar"), kCMapError);
  // A destination is UTF-16 and needs at least one whole unit.
  EXPECT_EQ(parseError(codespace + "1 beginbfchar <0001> <41> endbfchar"), kCMapError);
  // Three codes, but only two texts in the array.
  EXPECT_EQ(parseError(codespace + "1 beginbfrange <0001> <0003> [<0041> <0042>] endbfrange"), kCMapError);
  // The text ends inside the string.
  EXPECT_EQ(parseError(codespace + "1 beginbfchar <0001> <0041"), kCMapError);
  EXPECT_EQ(parseError("/CIDSystemInfo <</Registry <41>>> def"), kCMapError);
  EXPECT_EQ(parseError("/CIDCount def"), kCMapError);
  EXPECT_EQ(parseError("beginusematrix"), kCMapUseMatrix);
  EXPECT_EQ(parseError("beginrearrangedfont"), kCMapRearrangedFont);
  EXPECT_EQ(parseError("/None usecmap"), kBaseCMapNotFound);
  EXPECT_THROW(CheckCMapState(TCMapPair{}), DEDIRO::CDrvException);
}

// Overlapping mappings are decided by the order 0, n-1, 1, n-2, ...
TEST(CMap, SpanIndexKeepsTheSearchOrder) {
  // The list includes nested and overlapping spans, one that ends at the largest code, where the
  // end plus one would overflow, and a reversed one, {70, 60}, which contains no code.
  const std::vector<std::pair<uint32_t, uint32_t>> spans = {{10, 90},         {5, 20},  {50, 60}, {0, 100},
                                                            {95, 0xFFFFFFFF}, {55, 97}, {70, 60}};
  std::vector<SpanIndex::Span> ranked;
  for (uint32_t i = 0; i < spans.size(); ++i) {
    ranked.push_back(
        {spans[i].first, spans[i].second, static_cast<uint32_t>(twoEndedRank(i, spans.size())), i});
  }
  SpanIndex index;
  index.build(ranked);
  // The same order written out, as a check on twoEndedRank. At 96 the spans 5, 4 and 3 all match,
  // and 5 wins because it comes first here.
  constexpr uint32_t kOrder[] = {0, 6, 1, 5, 2, 4, 3};
  for (uint32_t code :
       {0u, 4u, 5u, 9u, 10u, 50u, 57u, 90u, 91u, 94u, 96u, 97u, 98u, 100u, 101u, 0xFFFFFFFFu}) {
    // A plain search in that order gives the expected answer. It always finds one, since each code
    // in the list lies in some span.
    const auto* winner = std::find_if(kOrder, std::end(kOrder), [&](uint32_t i) {
      return spans[i].first <= code && code <= spans[i].second;
    });
    EXPECT_EQ(index.find(code), *winner) << code;
  }
  // An index that was never built finds nothing.
  EXPECT_FALSE(SpanIndex().find(0));
}

TEST(CMap, IdentityCMaps) {
  CIdentityCMap2 two;
  EXPECT_EQ(decode(two, "\x12\x34"), Code(0x1234, 2));
  // A single byte gives U+FFFD and still reports two bytes as used, more than there were.
  EXPECT_EQ(decode(two, "\x12"), Code(0xFFFD, 2));
  EXPECT_EQ(decode(CIdentityCMap1(), "\x12\x34"), Code(0x12, 1));
  EXPECT_EQ(destination(two, 0x20AC), "<20AC>\n");
  two.SetVertical();
  EXPECT_EQ(two.GetWMode(), 1u);
  std::u16string text;
  double width = 0;
  // Two codes, 0102 and the lone 03. Without a table of widths each takes the default, so the sum
  // is 2 * 250 = 500.
  EXPECT_EQ(two.DecodeString(bytes("\x01\x02\x03"), two, text, width, {}, 250), 2u);
  EXPECT_EQ(text, u"\x0102\xFFFD");
  EXPECT_EQ(width, 500);
}

}  // namespace
}  // namespace DRV_FONT
