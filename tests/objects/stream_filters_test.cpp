#include "objects/core/stream_filters.h"

#include "gtest/gtest.h"
#include "support/object_frame.h"

namespace {

using namespace Vidudi;
using DEDIRO::TDecodeParms;

struct FilterCase {
  TFilterList filters;
  const char* expected;
};
TEST(StreamFilters, AreWrittenAsTheyWere) {
  const FilterCase cases[] = {
      {{}, ""},
      {{{DEDIRO::dfFlateDecode, TDecodeParms()}}, "/Filter/FlateDecode/DecodeParms<<>>"},
      {{{DEDIRO::dfASCII85Decode}, {DEDIRO::dfFlateDecode, TDecodeParms{.predictor = 12, .columns = 5}}},
       "/Filter[/ASCII85Decode/FlateDecode]/DecodeParms[null<</Predictor 12/Columns 5>>]"},
      {{{DEDIRO::dfASCII85Decode}, {DEDIRO::dfFlateDecode}}, "/Filter[/ASCII85Decode/FlateDecode]"},
      {{{DEDIRO::dfCrypt}, {DEDIRO::dfFlateDecode}},
       "/Filter[/Crypt/FlateDecode]/DecodeParms[<</Name/StdCF>>null]"},
      {{{DEDIRO::dfLZWDecode, TDecodeParms{.earlyChange = 0}}},
       "/Filter/LZWDecode/DecodeParms<</EarlyChange 0>>"},
      {{{DEDIRO::dfCCITTFaxDecode,
         TDecodeParms{.columns = 8, .k = -1, .endOfBlock = false, .blackIs1 = true}}},
       "/Filter/CCITTFaxDecode/DecodeParms<</BlackIs1 true/Columns 8/EndOfBlock false/K -1>>"},
  };
  for (const FilterCase& test : cases) {
    ObjectFrame frame;
    KeyWriter keys(frame);
    EXPECT_EQ(WriteFilterAndDecodeParms(keys, test.filters), 0);
    EXPECT_EQ(frame.Text(), test.expected);
  }
  ObjectFrame frame;
  KeyWriter keys(frame);
  EXPECT_LT(WriteFilterAndDecodeParms(keys, {{DEDIRO::dfJBIG2Decode, TDecodeParms()}}), 0);
}

}  // namespace
