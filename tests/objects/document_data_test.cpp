// What the catalogue and the trailer refer to: information, preferences, output intents, signatures.
#include <gtest/gtest.h>

#include <fstream>
#include <memory>

#include "objects/catalog/doc_info.h"
#include "objects/catalog/viewer_prefs.h"
#include "objects/color/color_space_cie.h"
#include "objects/color/output_intent.h"
#include "objects/form/field.h"
#include "objects/form/sig_dict.h"
#include "objects/form/xfa_stream.h"
#include "support/object_frame.h"
#include "support/pdf_check.h"

using namespace Vidudi;
using DEDIRO::TDualString;

namespace {

// Gives the keys of an object as written to a frame of its own. The fixed date makes the text
// predictable. The cut stops at the first end of an object, so objects written after the first
// one, such as a profile, are left out of the comparison.
std::string entriesOf(DEDIRO::CBaseObject& object) {
  ObjectFrame frame;
  frame.writeDate.AssignAnsi("D:2000");
  EXPECT_EQ(frame.Add(object), 0);
  const std::string text = frame.Text();
  const size_t begin = text.find("<<") + 2;
  return text.substr(begin, text.find(">>\rendobj") - begin);
}

// No test sets these two entries: they are written in any case, with the date of the frame, after
// the entries that were set.
const std::string kDates = "/CreationDate(D:2000)/ModDate(D:2000)";

}  // namespace

TEST(DocInfo, OneEntryForEachKey) {
  CPDFDocInfo info;
  // A key set again keeps its place and takes the new value, so the title stays first and becomes
  // "second". "/Room" and "Room" are one key, "room" is another, as names are case-sensitive.
  info.SetDocInfoEntry(diTitle, {}, TDualString("first"));
  info.SetDocInfoEntry(diCustom, "Room", TDualString("1"));
  info.SetDocInfoEntry(diCustom, "/Room", TDualString("2"));
  info.SetDocInfoEntry(diCustom, "room", TDualString("3"));
  info.SetDocInfoEntry(diTitle, {}, TDualString("second"));
  info.SetDocInfoEntry(diCompany, {}, TDualString("gone"));
  // An empty value removes the entry, so the company does not count among the four entries below.
  info.SetDocInfoEntry(diCompany, {}, {});
  // Imported entries fill gaps and never replace what was set: of these three, just the author is
  // new.
  info.AddImportedDocInfoEntry({diTitle, {}, TDualString("imported")});
  info.AddImportedDocInfoEntry({diCustom, TPDFName("Room"), TDualString("imported")});
  info.AddImportedDocInfoEntry({diAuthor, {}, TDualString("imported")});
  EXPECT_EQ(info.GetEntries().size(), 4u);
  EXPECT_EQ(info.FindDocInfoEntry(diCustom, "Room")->value.ansi(), "2");
  EXPECT_EQ(entriesOf(info), "/Title(second)/Room(2)/room(3)/Author(imported)" + kDates);
}

TEST(DocInfo, NoKeyComesTwice) {
  CPDFDocInfo info;
  info.trapped = true;
  // Custom entries may bear the names of standard keys. Title gives way to the entry set as
  // diTitle, ModDate to the date of the frame and Trapped to the flag. Subject has no such rival
  // and stays.
  for (const char* name : {"Title", "Subject", "ModDate", "Trapped"}) {
    info.SetDocInfoEntry(diCustom, name, TDualString("custom"));
  }
  info.SetDocInfoEntry(diTitle, {}, TDualString("title"));
  TPDFName imported;
  // C3 9F is the UTF-8 form of the letter that is DF in a single byte. The empty value set below
  // must reach this imported entry although it is spelt differently, otherwise the entry would
  // show up in the text.
  std::string_view token = "/Ma#C3#9F";
  imported.Parse(token);
  info.AddImportedDocInfoEntry({diCustom, imported, TDualString("old")});
  info.SetDocInfoEntry(diCustom, "Ma\xDF", {});
  EXPECT_EQ(entriesOf(info), "/Subject(custom)/Title(title)" + kDates + "/Trapped/True");
}

TEST(DocInfo, PDFXVersions) {
  CPDFDocInfo x1, x3;
  // Version 10 writes a conformance key beside the version key, version 13 the version key alone.
  // With either of them Trapped is written even when it is false, while the first test, which has
  // no version, gets no such key.
  x1.pdfVersion = 10;
  x3.pdfVersion = 13;
  x3.trapped = true;
  EXPECT_EQ(entriesOf(x1),
            "/GTS_PDFXVersion(PDF/X-1:2001)/GTS_PDFXConformance(PDF/X-1a:2001)" + kDates + "/Trapped/False");
  EXPECT_EQ(entriesOf(x3), "/GTS_PDFXVersion(PDF/X-3:2003)" + kDates + "/Trapped/True");
}

TEST(ViewerPreferences, WrittenWhenSet) {
  const auto written = [](const TViewerPreferences& preferences) {
    ObjectFrame frame;
    KeyWriter keys(frame);
    preferences.Write(keys);
    return frame.Text();
  };
  EXPECT_EQ(written({}), "");
  EXPECT_EQ(written({.flags = vpHideToolBar}), "/ViewerPreferences<</HideToolbar true>>");
  // Each of these is unusable: an area without a box to go with it, six copies, and a print range
  // without its second page. As nothing remains, the dictionary itself is left out too.
  EXPECT_EQ(written({.flags = vpViewArea, .numCopies = 6, .printRanges = {1}}), "");
  // With both boxes given, the crop box wins over the trim box. The ranges are pairs, pages 1 to 2
  // and 5 to 9. A tray setting of 0 is written as false, so it differs from one that was never
  // set.
  EXPECT_EQ(written({.flags = vpDirection | vpFitWindow | vpNonFullScrPageMode | vpViewArea | vpPrintClip,
                     .additionalValues = avNonFullScrUseOC | avViewPrintCropBox | avViewPrintTrimBox,
                     .duplexMode = dpmFlipLongEdge,
                     .numCopies = 5,
                     .pickTrayByPDFSize = 0,
                     .printScaling = psNone,
                     .printRanges = {1, 2, 5, 9}}),
            "/ViewerPreferences<</FitWindow true/NonFullScreenPageMode/UseOC/Direction/R2L/ViewArea/CropBox"
            "/PrintClip/CropBox/Duplex/DuplexFlipLongEdge/NumCopies 5/PickTrayByPDFSize false"
            "/PrintPageRange[1 2 5 9]/PrintScaling/None>>");
}

TEST(OutputIntent, WithItsProfile) {
  ObjectFrame frame;
  CPDFOutputIntent intent;
  intent.conditionIdentifier.AssignAnsi("ICC 001");
  intent.condition.AssignAnsi("Coated");
  intent.profile.components = 3;
  intent.profile.Write("profile");
  // The intent becomes object 5 and its profile object 6, although the profile is never added by
  // itself. Info is not set and repeats the condition.
  EXPECT_EQ(frame.Add(intent), 0);
  const std::string text = frame.Text();
  EXPECT_EQ(text.substr(0, text.find(">>")),
            "5 0 obj\r<</Type/OutputIntent/S/GTS_PDFX/DestOutputProfile 6 0 R"
            "/OutputConditionIdentifier(ICC 001)/OutputCondition(Coated)/Info(Coated)");
  EXPECT_NE(text.find("6 0 obj\r<</N 3"), std::string::npos);
  const std::string path = TestFile("intent.pdf");
  ASSERT_TRUE(frame.Save(path, {.catalog = "/OutputIntents[" + ObjectFrame::Ref(intent) + "]"}));
  EXPECT_TRUE(IsValidPdf(path));

  // That of a colour space goes before it.
  EmptyObject<DEDIRO::CBaseObject> shared;
  // Neither identifier nor condition is set: the identifier then reads Custom, while
  // OutputCondition and Info are left out. The pdfA flag changes the subtype.
  CPDFOutputIntent second;
  second.pdfA = true;
  second.profile.Write("profile");
  second.sharedProfile = &shared;
  EXPECT_EQ(entriesOf(second),
            "/Type/OutputIntent/S/GTS_PDFA1/DestOutputProfile 6 0 R/OutputConditionIdentifier(Custom)");
}

TEST(OutputIntent, SharesTheProfileOfASpaceThatIsNotWritten) {
  CLabColorSpace lab;
  CICCBasedColorSpace space;
  space.SetBase(&lab);
  space.profile.Write("profile");
  CPDFOutputIntent intent;
  // The colour space is never added to the frame, so the intent has to see to it that the profile
  // gets a number. An object without one would be referred to as " 0 0 R"; the leading space keeps
  // a valid "10 0 R" from matching.
  intent.sharedProfile = &space.profile;
  ObjectFrame frame;
  EXPECT_EQ(frame.Add(intent), 0);
  EXPECT_PRED_FORMAT2(testing::IsNotSubstring, " 0 0 R", frame.Text());
}

// Signs as the signing operation does, with zeros for a signature.
TEST(Signature, HasRoomForWhatComesLater) {
  using Format = CPDFSigDict::Format;
  // Every byte of the signature takes two hex digits: 4096 bytes need 8192 and 5000 need 10000.
  // RSA gets six digits more than the 256 of its 128 bytes.
  for (const auto& [format, size, digits, subFilter] :
       {std::tuple(Format::RSA, 128, 262, "/SubFilter/adbe.x509.rsa_sha1"),
        std::tuple(Format::PKCS7, 4096, 8192, "/SubFilter/adbe.pkcs7.sha1"),
        std::tuple(Format::PKCS7Detached, 5000, 10000, "/SubFilter/adbe.pkcs7.detached")}) {
    ObjectFrame frame;
    frame.writeDate.AssignAnsi("D:20000101000000Z");
    CPDFField field(ftSignature, 0, 0);
    field.data.name.AssignAnsi("signature");
    field.annotFlags = afHidden;
    field.sigDict = std::make_unique<CPDFSigDict>();
    CPDFSigDict& signature = *field.sigDict;
    signature.format = format;
    signature.signatureSize = size;
    signature.certificate = {'c', 'e', 'r', 't'};
    signature.name.AssignAnsi("Signer");
    signature.reason.AssignAnsi("Reason");
    EXPECT_EQ(frame.Add(field), 0);
    const std::string path = TestFile("signed.pdf");
    ASSERT_TRUE(
        frame.Save(path, {.catalog = "/AcroForm<</SigFlags 3/Fields[" + ObjectFrame::Ref(field) + "]>>",
                          .page = "/Annots[" + ObjectFrame::Ref(field) + "]"}));
    std::string file = ReadFile(path);
    // Both are offsets in the saved file, and the span includes the angle brackets.
    const size_t start = static_cast<size_t>(signature.contentsStart);
    const size_t end = static_cast<size_t>(signature.contentsEnd);
    EXPECT_EQ(file.substr(start, end - start), "<" + std::string(static_cast<size_t>(digits), '0') + ">");
    // The opening bracket and the 0 are in the file already; this supplies the other three
    // numbers. With start 700, end 964 and 2000 bytes in all it is "700 964 1036] ": the last
    // number is a length, not a position.
    const std::string range =
        std::to_string(start) + " " + std::to_string(end) + " " + std::to_string(file.size() - end) + "] ";
    const size_t place = static_cast<size_t>(signature.byteRange);
    // The reserved blanks reach up to the end of the dictionary. The closing bracket comes with
    // the numbers, as its place depends on their digits.
    EXPECT_EQ(file.substr(place - 1, CPDFSigDict::kByteRangeSize + 3),
              " " + std::string(CPDFSigDict::kByteRangeSize, ' ') + ">>");
    // Replaces as many bytes as it writes, so the file keeps its length and all offsets in it stay
    // valid.
    file.replace(place, range.size(), range);
    std::ofstream(path, std::ios::binary) << file;
    EXPECT_TRUE(IsValidPdf(path));
    // pdfsig reports where each signed part starts and ends, so the second part ends at the file
    // size rather than showing its length.
    const std::string ranges = "[0 - " + std::to_string(start) + "], [" + std::to_string(end) + " - " +
                               std::to_string(file.size()) + "]";
    const std::string report = OutputOf("pdfsig -nocert " + path);
    EXPECT_NE(report.find(ranges), std::string::npos) << report;
    EXPECT_NE(file.find(subFilter), std::string::npos);
    EXPECT_EQ(file.find("/Cert(cert)") != std::string::npos, format == Format::RSA);
  }
}

TEST(XFA, PacketsWithTheirNames) {
  ObjectFrame frame;
  XFAPackets packets;
  const auto written = [&] {
    // Text() returns what was written since the last call. Calling it first drops the packets
    // added in between, so that just the key remains.
    frame.Text();
    KeyWriter form(frame);
    const int32_t code = WriteXFA(form, packets);
    return code < 0 ? std::to_string(code) : frame.Text();
  };
  EXPECT_EQ(written(), "");
  for (const char* name : {"template", "datasets"}) {
    packets.push_back(std::make_unique<CPDFXFAStream>());
    packets.back()->Write("<x/>");
    ASSERT_EQ(frame.Add(*packets.back()), 0);
    packets.back()->name.AssignAnsi(name);
  }
  EXPECT_EQ(written(), "/XFA[(template) 5 0 R(datasets) 6 0 R]");
  // Among several packets each needs a name, since the array consists of pairs of name and
  // reference. One without a name fails the whole key.
  packets[0]->name.Clear();
  EXPECT_EQ(written(), std::to_string(DEDIRO::kUnknownError));
  packets.pop_back();
  EXPECT_EQ(written(), "/XFA 5 0 R");  // needs no name
}
