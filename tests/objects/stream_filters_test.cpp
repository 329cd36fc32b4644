/*
 * Runs lists of stream filters through WriteFilterAndDecodeParms and compares the two dictionary
 * entries that it writes. One filter becomes a plain name and several become an array, with the
 * parameters in a second array of the same order.
 */
#include "objects/core/stream_filters.h"

#include "gtest/gtest.h"
#include "support/object_frame.h"

namespace {

using namespace Vidudi;
using DEDIRO::TDecodeParms;

struct FilterCase {
  // Parameters are optional for a filter, and absent ones differ from empty ones: empty ones give
  // <<>>, absent ones give null in an array, or no /DecodeParms when no filter of the list has
  // something to say.
  TFilterList filters;
  const char* expected;
};
TEST(StreamFilters, AreWrittenAsTheyWere) {
  const FilterCase cases[] = {
      {{}, ""},
      {{{Vidudi::dfFlateDecode, TDecodeParms()}}, "/Filter/FlateDecode/DecodeParms<<>>"},
      {{{Vidudi::dfASCII85Decode}, {Vidudi::dfFlateDecode, TDecodeParms{.predictor = 12, .columns = 5}}},
       "/Filter[/ASCII85Decode/FlateDecode]/DecodeParms[null<</Predictor 12/Columns 5>>]"},
      {{{Vidudi::dfASCII85Decode}, {Vidudi::dfFlateDecode}}, "/Filter[/ASCII85Decode/FlateDecode]"},
      {{{DEDIRO::dfCrypt}, {Vidudi::dfFlateDecode}},
       "/Filter[/Crypt/FlateDecode]/DecodeParms[<</Name/StdCF>>null]"},
      {{{Vidudi::dfLZWDecode, TDecodeParms{.earlyChange = 0}}},
       "/Filter/LZWDecode/DecodeParms<</EarlyChange 0>>"},
      {{{Vidudi::dfCCITTFaxDecode,
         TDecodeParms{.columns = 8, .k = -1, .endOfBlock = false, .blackIs1 = true}}},
       "/Filter/CCITTFaxDecode/DecodeParms<</BlackIs1 true/Columns 8/EndOfBlock false/K -1>>"},
  };
  // The Crypt case sets no parameters, yet /Name/StdCF is expected, so that part comes from the
  // writer itself.
  for (const FilterCase& test : cases) {
    ObjectFrame frame;
    KeyWriter keys(frame);
    EXPECT_EQ(WriteFilterAndDecodeParms(keys, test.filters), 0);
    EXPECT_EQ(frame.Text(), test.expected);
  }
  ObjectFrame frame;
  KeyWriter keys(frame);
  // JBIG2 with parameters of this kind is refused with a negative result.
  EXPECT_LT(WriteFilterAndDecodeParms(keys, {{Vidudi::dfJBIG2Decode, TDecodeParms()}}), 0);
}

}  // namespace
