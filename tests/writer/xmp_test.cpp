/*
 * Checks the metadata packet that is made from the document information by looking for fragments
 * in it, not by comparing it whole. The time is passed in as seconds since 1970, which keeps the
 * dates predictable, and the time zone comes from the environment.
 */
#include "writer/xmp.h"

#include <gtest/gtest.h>

#include <cstdlib>
#include <ctime>
#include <utility>

#include "public/constants.h"

using namespace Vidudi;

TEST(XMP, TheUUIDIsThatOfTheStandard) {
  // A UUID of version 3, made from the name by MD5; the 3 that begins its third group tells the
  // version.
  EXPECT_EQ(CreateUUID("www.example.com"), "5df41881-3aed-3515-88a7-2f4a814cf09e");
}

TEST(XMP, DatesHaveTheirZone) {
  // In TZ the sign is reversed: XYZ-5:30 lies east of Greenwich and is written +05:30. The time
  // 86400 is midnight of January 2nd in UTC.
  const std::pair<const char*, const char*> kZones[] = {{"XYZ-5:30", ">1970-01-02T05:30:00+05:30<"},
                                                        {"XYZ+3:30", ">1970-01-01T20:30:00-03:30<"},
                                                        {"XYZ-0:30", ">1970-01-02T00:30:00Z<"},
                                                        {"UTC", ">1970-01-02T00:00:00Z<"}};
  for (const auto& [zone, date] : kZones) {
    setenv("TZ", zone, 1);
    // Makes the C library take over the changed variable.
    tzset();
    CPDFDocInfo info;
    EXPECT_PRED_FORMAT2(testing::IsSubstring, date, CreateXMPMetadata(info, "id", 86400));
  }
}

TEST(XMP, HasOnlyWhatIsSet) {
  CPDFDocInfo info;
  info.pdfVersion = pvPDFA_2005;
  const std::string packet = CreateXMPMetadata(info, "id", 0);
  EXPECT_PRED_FORMAT2(testing::IsSubstring,
                      "<pdfaid:part>1</pdfaid:part><pdfaid:conformance>B</pdfaid:conformance>", packet);
  // The equals sign is needed, since the prefix of the pdfaid schema also begins with "pdf".
  for (const char* schema : {"xmlns:dc", "xmlns:pdf=", "xmlns:pdfx"})
    EXPECT_EQ(packet.find(schema), packet.npos);
}

// PDF/A requires it.
TEST(XMP, SaysWhatTheInfoDictionarySays) {
  using DEDIRO::TDualString;
  struct Case {
    TDualString title;
    const char* inXML;
    TDualString inInfo;
  };
  const Case kCases[] = {{TDualString("5\x80"), ">5\xE2\x82\xAC<", TDualString("5\x80")},
                         {TDualString("5\xA0m"), ">5\xC2\xA0m<", TDualString(u"5\u00A0m")},
                         {TDualString("5\tm"), ">5 m<", TDualString(u"5 m")},
                         {TDualString(u"5\xFFFF"), ">5\xEF\xBF\xBD<", TDualString(u"5\uFFFD")}};
  // Both places must agree even where a character is replaced: the tab becomes a space, and
  // U+FFFF, which XML does not allow, becomes U+FFFD.
  for (const Case& each : kCases) {
    CPDFDocInfo info;
    info.SetDocInfoEntry(diTitle, {}, each.title);
    EXPECT_PRED_FORMAT2(testing::IsSubstring, each.inXML, CreateXMPMetadata(info, "id", 0));
    EXPECT_EQ(info.FindDocInfoEntry(diTitle)->value.toPDFText(), each.inInfo.toPDFText());
  }
}
