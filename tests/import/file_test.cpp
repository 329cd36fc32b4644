// The layer that turns the bytes of a file into objects.
#include <gtest/gtest.h>

#include <fstream>
#include <map>
#include <string>
#include <vector>

#include "document/context.h"
#include "import/document/pdf_file.h"
#include "import/file/hints.h"
#include "import/file/streams.h"
#include "security/octets.h"
#include "support/pdf_check.h"
#include "support/small_pdf.h"

using namespace Vidudi;
using namespace DEDIRO;

namespace {

const std::vector<std::string> kOnePage = {"<</Type/Catalog/Pages 2 0 R>>",
                                           "<</Type/Pages/Kids[3 0 R]/Count 1>>",
                                           "<</Type/Page/Parent 2 0 R/MediaBox[0 0 99 99]>>"};

// The further objects count from 4.
std::string withObjects(const std::vector<std::string>& more, const std::string& trailerKeys = {}) {
  std::vector<std::string> objects = kOnePage;
  objects.insert(objects.end(), more.begin(), more.end());
  return SmallPdf(objects, trailerKeys);
}

CPDFFile open(const std::string& text, const Password& password = {}) {
  return {Bytes(octetsOf(text)), password};
}

int32_t failureOf(const std::string& text, const Password& password = {}) {
  return codeOf([&] { open(text, password); });
}

std::string replaced(std::string text, const std::string& old, const std::string& with) {
  return text.replace(text.rfind(old), old.size(), with);
}

std::string dataOf(const Value& stream) { return std::string(charsOf(decodeStream(stream.AsDict()))); }

// What qpdf makes of the file.
std::string rewritten(const std::string& text, const std::string& options) {
  const std::string in = TestFile("in.pdf");
  const std::string out = TestFile("out.pdf");
  std::ofstream(in, std::ios::binary) << text;
  EXPECT_EQ(OutputOf("qpdf " + options + " '" + in + "' '" + out + "'"), "");
  return ReadFile(out);
}

TEST(Values, AreReadInPlaceAndBehindReferences) {
  const CPDFFile file =
      open(withObjects({"<</A 5 0 R/B[1 -2.5 .5 6 0 R]%comment >>\n/C/D#20e/E(a\\051(b))/F<41 4>"
                        "/G<FEFF0041>/H null/I 99 0 R/J true/K#4B 7/A2<</A 1>>/L 7 0 R>>",
                        "6 0 R", "12", "7 0 R"}));
  const Dict dict = file.GetObject(4).AsDict();
  EXPECT_EQ(dict["/A"].Int(), 12);
  EXPECT_EQ(dict["/A"].ObjectNumber(), 6u);
  EXPECT_EQ(dict["/B"].Numbers(), (std::vector<double>{1, -2.5, 0.5, 12}));
  EXPECT_FALSE(dict["/B"].AsArray()[1].UInt());
  EXPECT_TRUE(dict["/C"].IsName("/D e"));
  EXPECT_EQ(dict["/E"].String(), "a)(b)");
  EXPECT_EQ(dict["/F"].String(), "A@");
  EXPECT_EQ(dict["/G"].Text().unicode(), u"A");
  EXPECT_FALSE(dict["/H"]);
  EXPECT_TRUE(dict["/I"].IsMissingObject());
  EXPECT_TRUE(dict["/J"].IsTrue());
  EXPECT_EQ(dict["/KK"].Int(), 7);
  EXPECT_FALSE(dict["/L"]) << "a reference to itself";
  EXPECT_FALSE(dict["/Size"]) << "a key of the trailer";
}

TEST(Values, OfLargeDictionariesAreFoundLikeOthers) {
  std::string entries = "/A 1/B#43 2/D 3/D 4";
  for (int i = 0; i < 500; ++i) entries += "/K" + std::to_string(i) + ' ' + std::to_string(i);
  const CPDFFile file = open(withObjects({"<<" + entries + "/BC 5/E#20F 6>>"}));
  for (int look = 0; look < 20; ++look) {  // its parts are remembered meanwhile
    const Dict dict = file.GetObject(4).AsDict();
    EXPECT_EQ(dict.size(), 506u);
    EXPECT_EQ(dict.At(505).key, "/E#20F");
    for (const auto& [key, number] : std::map<std::string, int32_t>{
             {"/A", 1}, {"/BC", 5}, {"/D", 4}, {"/E F", 6}, {"/E#20F", 6}, {"/K499", 499}}) {
      EXPECT_EQ(dict[key].Int(), number) << key;
    }
    EXPECT_FALSE(dict.Has("/K500"));
  }
}

TEST(Values, EndWithTheirObject) {
  const CPDFFile file = open(withObjects({"<</A(never closed", "<</B 1>>"}));
  EXPECT_EQ(file.GetObject(4)["/A"].String().find("/B"), std::string::npos);
}

TEST(Values, CutOffColours) {
  const CPDFFile file = open(withObjects({"[1.01 -1 0.5]", "[0 0 0 1]", "[1 0]"}));
  EXPECT_EQ(file.GetObject(4).RGBColor(), 0x7F00FFu);
  EXPECT_EQ(file.GetObject(5).Color()->packed, 0xFFu);
  EXPECT_FALSE(file.GetObject(6).Color());
}

TEST(Streams, AreDecoded) {
  const struct {
    std::string object, data;
    int32_t failure = 0;
  } cases[] = {
      {StreamOf("41424>", "/Filter/AHx"), "AB@"},
      {StreamOf("02 41 42 43 80>", "/Filter[/ASCIIHexDecode/RunLengthDecode]"), "ABC"},
      {StreamOf("7801 010400FBFF 02410201 00D20047>", "/DecodeParms[null<</Predictor 12>>]/Filter[/AHx/Fl]"),
       "AB"},
      {"<</Length 2>>stream\r\nabcd\r\nendstream", "abcd"},
      {"<</Length 999>>stream\nabcd\nendstream", "abcd"},
      {"<<>>stream\rabcd\nendstream", "abcd"},
      {"<</Length 0>>stream\nendstream", ""},
      {"<</Length 99999>>stream\nabcd", "", kStreamTooShort},
      {"(text)", "", kStreamTooShort},
      {"", "", kObjectNumberTooLarge},
      {StreamOf("x", "/Filter/Foo"), "", kFilterUnsupported},
      {StreamOf("x", "/Filter/DCTDecode"), "", kDecompressFailed},
      {StreamOf("no flate data", "/Filter/FlateDecode"), "", kDecompressFailed},
  };
  for (const auto& row : cases) {
    const CPDFFile file = open(withObjects({row.object}));
    std::string data;
    EXPECT_EQ(codeOf([&] { data = dataOf(file.GetObject(4)); }), row.failure) << row.object;
    EXPECT_EQ(data, row.data) << row.object;
  }
}

TEST(FileStructure, IsRefusedWhenDamaged) {
  const std::string sound = withObjects({});
  const auto withTree = [](const std::string& root, const std::string& more = "null") {
    return SmallPdf({kOnePage[0], root, kOnePage[2], more});
  };
  const std::pair<std::string, int32_t> cases[] = {
      {sound.substr(0, 99), kShortBuffer},
      {replaced(sound, "%PDF-1.4", "%PDF-1.x"), kBadFileHeader},
      {replaced(sound, "startxref", "startxrex"), kNoStartXRef},
      {replaced(sound, "startxref\n", "startxref\n99999999999999999999"), kBadTrailer},
      {replaced(sound, "/Size", "/Sitz"), kBadTrailer},
      {replaced(sound, "/Root", "/Prev 99999/Root"), kBadTrailer},
      {replaced(sound, "0000000009", "0000099999"), kBadXRef},
      {replaced(sound, "/Pages 2", "/Paces 2"), kBadCatalog},
      {withTree("<</Type/Pages/Kids[3 0 R]>>"), kBadPageTree},
      {withTree("<</Kids[3 0 R 3 0 R]/Count 1>>"), kBadPageTree},
      {withTree("<</Kids[4 0 R]/Count 9>>", "<</Kids[2 0 R]>>"), kBadPageTree},
      {withObjects({"<</Filter/Other>>"}, "/Encrypt 4 0 R/ID[(a)(b)]"), kEncryptionUnsupported},
      {withObjects({"<</V 1/R 2>>"}, "/Encrypt 4 0 R"), kNoFileID},
      {sound + "startxref\n%%EOF", 0},
      {std::string(512, '.') + sound, 0},
      {replaced(sound, "/Size 4", "/Size 4000000000"), 0},
      {withTree("<</Kids[3 0 R null]/Count 4000000000>>"), 0},
      {withTree("<</Type/Page>>"), 0},
  };
  for (const auto& [text, code] : cases) EXPECT_EQ(failureOf(text), code) << text;
}

TEST(FileStructure, NewerRevisionsWinAndChainsEnd) {
  std::string text = rewritten(withObjects({"<</Title(old)>>"}, "/Info 4 0 R"), "--object-streams=generate");
  const std::string previous = text.substr(text.rfind("startxref") + 10);
  const CPDFFile old = open(text);
  const std::string info = std::to_string(old.TrailerEntry("/Info").ObjectNumber());
  const std::string object = std::to_string(text.size());
  text += info + " 0 obj<</Title(new)>>endobj\n";
  const std::string table = std::to_string(text.size());
  const auto revised = [&](const std::string& back) {
    return text + "xref\n" + info + " 1\n" + object + " 0 n\ntrailer<</Size 1/Root " +
           std::to_string(old.Catalog().ObjectNumber()) + " 0 R/Prev " + back + ">>\nstartxref\n" + table;
  };
  const CPDFFile file = open(revised(std::to_string(std::stoi(previous))));
  EXPECT_EQ(file.TrailerEntry("/Info")["/Title"].String(), "new");
  EXPECT_EQ(failureOf(revised(table)), kBadCatalog) << "a table that is its own predecessor";
}

const std::string kSecret =
    SmallPdf({kOnePage[0], kOnePage[1], "<</Type/Page/Parent 2 0 R/MediaBox[0 0 9 9]/Contents 4 0 R>>",
              StreamOf("0 0 5 5 re f"), "<</Title(Secret)>>"},
             "/Info 5 0 R");

void expectSecret(const CPDFFile& file) {
  EXPECT_EQ(dataOf(file.GetPage(0).object["/Contents"]), "0 0 5 5 re f");
  EXPECT_EQ(file.GetDocInfo().at(0).value.ansi(), "Secret");
}

TEST(FileStructure, IsReadAlikeInEveryForm) {
  for (const char* form :
       {"--object-streams=generate", "--linearize", "--linearize --object-streams=generate", "--qdf"}) {
    SCOPED_TRACE(form);
    expectSecret(open(rewritten(kSecret, form)));
    expectSecret(open("junk\n" + rewritten(kSecret, form)));
  }
}

TEST(Decryption, OpensWithEitherPassword) {
  for (const std::string form :
       {"40 --print=n", "128 --print=none", "128 --force-V4 --print=none",
        "128 --use-aes=y --print=none --cleartext-metadata", "256 --force-R5 --print=none"}) {
    for (const std::string streams : {"disable", "generate"}) {
      SCOPED_TRACE(form + " " + streams);
      const std::string text = rewritten(
          kSecret, "--allow-weak-crypto --object-streams=" + streams + " --encrypt u o " + form + " --");
      expectSecret(open(text, {"u", ptOpen}));
      expectSecret(open(text, {"o", ptOwner}));
      EXPECT_TRUE(open(text, {"u", ptOpen}).GetEncryptionFlags() & rsPrint);
      EXPECT_EQ(failureOf(text, {"o", ptOpen}), kWrongOpenPassword);
      EXPECT_EQ(failureOf(text, {"x", ptOwner}), kWrongOwnerPassword);
      EXPECT_EQ(failureOf(text), kPasswordNeeded);
    }
  }
  EXPECT_EQ(failureOf(rewritten(kSecret, "--encrypt u o 256 --"), {"u", ptOpen}), kEncryptionUnsupported);

  const std::string unlocked = rewritten(kSecret, "--encrypt '' o 128 --use-aes=y --");
  EXPECT_EQ(failureOf(unlocked, {"any", ptOpen}), kWrongOpenPassword);
  expectSecret(open(unlocked, {.text = "any", .exact = false}));
}

TEST(Decryption, KnowsNoCryptFiltersBeforeVersion4) {
  std::string text =
      rewritten(kSecret, "--allow-weak-crypto --object-streams=disable --encrypt '' o 128 --use-aes=n --");
  const std::string_view entry = "/Filter /Standard";  // of the same length: nothing moves
  text.replace(text.find(entry), entry.size(), "/StmF /StdCF     ");
  expectSecret(open(text));
}

TEST(NameTrees, AreFlattenedWhateverTheirShape) {
  const CPDFFile file = open(withObjects({"<</Kids[5 0 R 4 0 R<</Names[(a)[3]]>>]>>",
                                          "<</Kids[<</Names[(z)<</D 1>>(gone)null 7 8(m)3 0 R]>>5 0 R]>>"}));
  std::string names;
  for (const TNameTreeEntry& entry : readNameTree(file.GetObject(4))) names += entry.name.ansi();
  EXPECT_EQ(names, "zma");
}

TEST(Hints, LeadToTheObjectsOfALinearizedFile) {
  const std::string page = "<</Type/Page/Parent 2 0 R/MediaBox[0 0 9 9]/Contents ";
  const std::string text =
      rewritten(SmallPdf({kOnePage[0], "<</Type/Pages/Kids[3 0 R 4 0 R 5 0 R]/Count 3>>", page + "6 0 R>>",
                          page + "7 0 R>>", page + "7 0 R>>", StreamOf("q Q"), StreamOf("0 0 5 5 re f")}),
                "--linearize");
  const CPDFFile file = open(text);
  const auto objectAt = [&](size_t offset) {
    return file.GetObject(std::stoi(text.substr(offset))).AsDict();
  };
  const Dict head = objectAt(text.rfind('\n', text.find(" 0 obj")));
  const std::vector<uint32_t> place = head["/H"].Numbers<uint32_t>();
  const Dict hints = objectAt(place[0]);
  const auto positions = readPageOffsetHints(decodeStream(hints), *hints["/S"].UInt(),
                                             {*head["/O"].UInt(), *head["/N"].UInt(), place[0], place[1]});
  EXPECT_EQ(positions.size(), 5u);
  for (const auto& [number, position] : positions) {
    EXPECT_EQ(text.find("\n" + std::to_string(number) + " 0 obj") + 1, position) << number;
  }
}

TEST(HybridFiles, HaveTheObjectsThatOnlyTheirStreamLists) {
  const std::string header = "%PDF-1.5\n";
  const std::string hidden = "2 0 obj 42 endobj\n";
  // A column may be wider than its numbers need.
  const std::string entry = {1, static_cast<char>(header.size()), 0, 0, 0, 0, 0, 0};
  std::string text =
      header + hidden + "3 0 obj" + StreamOf(entry, "/W[1 1 6]/Size 4/Index[2 1]") + " endobj\n";
  text += "xref\n0 0\ntrailer<</Size 4/Root 2 0 R/XRefStm " + std::to_string(header.size() + hidden.size()) +
          ">>\nstartxref\n" + std::to_string(text.size());
  ObjectFile file{Bytes(octetsOf(text))};
  file.Parse({});
  EXPECT_EQ(file.GetObject(2).Int(), 42);
}

}  // namespace
