/*
 * Feeds hand-made bytes to the ASN.1 code and compares values, written bytes or the reason of a
 * failure. The reader takes loose forms such as open lengths, whereas the writer gives the
 * shortest one. Object identifiers and times go through both directions, so reader and writer also
 * check each other.
 */
#include <gtest/gtest.h>

#include <utility>

#include "security/asn1/der_writer.h"
#include "security/asn1/oids.h"
#include "security/asn1/times.h"
#include "support/samples.h"

using namespace Pki;

TEST(Der, ReadsValues) {
  // Both sequences have an open length and end at 0000. The outer one takes 11 bytes with its own
  // end, and the FF after it does not belong to it.
  EXPECT_EQ(DerRead(FromHex("3080 3080 0000 020105 0000 FF")).whole.size(), 11u);
  // The value is read as unsigned, so FF is 255 and not -1; of five bytes the next line keeps the
  // lower four.
  EXPECT_EQ(DerReadSmallInt(DerRead(FromHex("02 8400000001 FF"))), 255u);
  EXPECT_EQ(DerReadSmallInt(DerRead(FromHex("0205 0102030405"))), 0x02030405u);
  // The pieces "ab" and "c" are joined, though the second lies one level deeper.
  EXPECT_EQ(charsOf(DerReadOctetString(DerRead(FromHex("2480 04026162 2403 040163 0000")))), "abc");
  // Seven of the eight bits are declared unused and are cleared, which leaves 80.
  EXPECT_EQ(DerReadBitString(DerRead(FromHex("030207FF"))), Octets{0x80});
  EXPECT_FAILS(DerReadSmallInt(DerRead(FromHex("0400"))), kNoInteger);
  EXPECT_FAILS(DerReadBool(DerRead(FromHex("0100"))), kNoBoolean);
  EXPECT_FAILS(DerReadBitString(DerRead(FromHex("0300"))), kNoBitString);
}

TEST(Der, DamageNeverLeavesTheBuffer) {
  using enum Reason;
  const std::pair<const char*, Reason> cases[] = {{"30", kBadLength},
                                                  {"3005 0201", kBadLength},
                                                  {"3085 0000000001 00", kBadLength},
                                                  {"3084 FFFFFFFF", kBadLength},
                                                  {"3082 01", kBadLength},
                                                  {"3080 020105 00", kBadLength},
                                                  {"0480 0000", kBadLength},
                                                  {"3003 020205 05", kBadLength},
                                                  {"3000", kBadStructure},
                                                  {"6100", kUnsupportedParameter},
                                                  {"2300", kBadTag},
                                                  {"B800", kBadTag}};
  // Damage may show at any of the three steps. In "3003 020205 05" the integer would need a byte
  // that is in the buffer but beyond the end of its sequence.
  for (const auto& c : cases)
    EXPECT_EQ(FailureOf([&] { DerRead(FromHex(c.first)).Enter().Next(); }), c.second) << c.first;

  Octets open, pieced = DerWriteOctetString({});
  // The lengths are all correct here, so it is the depth of 1000 levels that is refused.
  for (int i = 0; i < 1000; ++i) {
    open = joined(Octets{kSequence, 0x80}, open, Octets{0, 0});
    pieced = DerWrap(kOctetString | kConstructed, pieced);
  }
  EXPECT_FAILS(DerRead(open), kBadLength);
  EXPECT_FAILS(DerReadOctetString(DerRead(pieced)), kBadStructure);
}

TEST(Der, WritesTheShortestForm) {
  EXPECT_EQ(DerWriteSmallInt(0), FromHex("020100"));
  // Without the leading zero byte, 80 would be a negative number.
  EXPECT_EQ(DerWriteSmallInt(0x80), FromHex("02020080"));
  EXPECT_EQ(DerWriteLength(127), FromHex("7F"));
  EXPECT_EQ(DerWriteLength(128), FromHex("8180"));
  EXPECT_EQ(DerWriteLength(300), FromHex("82012C"));
  EXPECT_EQ(DerWriteLength(16'777'216), FromHex("8401000000"));
  EXPECT_FAILS(DerWritePrintableString("a@b"), kNoPrintableString);
  EXPECT_FAILS(DerWriteIA5String("\xE9"), kNoIA5String);
}

TEST(Oids, GoBothWays) {
  int count = 0;
  for (int32_t id = 3000; id < 11'010; ++id) {
    Octets der;
    // Numbers without an identifier fail and are passed over. The thousands give the length of the
    // encoded identifier: 9005 would have nine bytes.
    if (id % 1000 > 200 || FailureOf([&] { der = IdToOid(OidId{id}); }) != Reason::kNone) continue;
    ++count;
    EXPECT_EQ(der[1], id / 1000) << id;
    EXPECT_EQ(OidToId(DerRead(der)), OidId{id});
  }
  // Has to be raised with each identifier that is added in this range.
  EXPECT_EQ(count, 164);
  EXPECT_EQ(OidToId(DerRead(FromHex("0609 2B0601050507300105"))), OidId::kOcspNoCheck);
  EXPECT_EQ(OidToId(DerRead(FromHex("0609 2B0601050507302B05"))), OidId::kUnknown);
  EXPECT_EQ(OidToText(DerRead(IdToOid(OidId::kUserId))), "0.9.2342.19200300.100.1.1");
  // 88 37 is 8 * 128 + 55 = 1079, and less 80 that gives 999 under the first arc 2.
  EXPECT_EQ(OidToText(DerRead(FromHex("0602 8837"))), "2.999");
  // The last part is 2 to the power of 64, one more than 64 bits can hold.
  EXPECT_EQ(OidToText(DerRead(FromHex("060B 69 82808080808080808000"))), "2.25.18446744073709551616");
}

TEST(Times, AreReadAndWrittenAgain) {
  const auto again = [](uint8_t kind, std::string_view text) {
    const Octets der = Asn1TimeEncode(Asn1TimeToTm(DerRead(DerWrap(kind, octetsOf(text)))));
    return std::string(charsOf(der).substr(2));
  };
  // Two digits stand for 1950 to 2049. Years in that span are written in the short form, and 2050
  // needs the long one, without its fraction.
  EXPECT_EQ(again(kUtcTime, "491231235959Z"), "491231235959Z");
  EXPECT_EQ(again(kGeneralizedTime, "19500101000000Z"), "500101000000Z");
  EXPECT_EQ(again(kGeneralizedTime, "20500101000000.5Z"), "20500101000000Z");
  // 12:30 at an offset of +12:30 is midnight in UTC.
  EXPECT_EQ(again(kUtcTime, "5001021230+1230"), "500102123000Z");
  // Month 13, day 32, hour 25, minute 61 and second 61 are not refused; each comes back as 01.
  EXPECT_EQ(again(kUtcTime, "201332256161-0500"), "200101010101Z");
  EXPECT_FAILS(again(kUtcTime, "201"), kBadStructure);
  EXPECT_FAILS(again(kInteger, "491231235959Z"), kBadStructure);

  const Octets asWritten = DerWritePrintableString("20381219031407Z");
  const std::tm time = Asn1TimeToTm(DerRead(asWritten));
  // The full year, unlike in the C library, where tm_year counts from 1900.
  EXPECT_EQ(time.tm_year, 2038);
  EXPECT_EQ(TmToAsn1Time(time, kPrintableString), asWritten);
}
