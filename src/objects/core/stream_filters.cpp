/*
 * Turns a list of filters into the two dictionary entries that tell a reader how to decode bytes
 * that are already encoded. The list is first reduced to entries that have a name in the table,
 * then refused as a whole if a JBIG2 entry is incomplete, and only then written. The names come
 * first and the parameters after them in the same order, because readers pair the two by position.
 */
#include "objects/core/stream_filters.h"

#include <algorithm>
#include <iterator>
#include <string_view>

#include "foundation/errors.h"
#include "objects/core/object.h"
#include "objects/core/standard_names.h"

namespace Vidudi {
namespace {

using namespace DEDIRO;

bool isWritten(const TFilterEntry& entry) {
  return entry.filter != dfNone && entry.filter < std::size(kFilterNames);
}
// A crypt filter counts even without parms, because writeParms gives it a fixed name and reads
// nothing from the entry.
bool hasParms(const TFilterEntry& entry) { return entry.parms || entry.filter == dfCrypt; }
bool lacksGlobals(const TFilterEntry& entry) {
  return entry.filter == dfJBIG2Decode && entry.parms && !entry.parms->jbig2GlobalsObject;
}

void writePredictor(KeyWriter& keys, const TDecodeParms& parms) {
  if (parms.predictor > 1) {
    keys.Int("/Predictor", parms.predictor);
    keys.Int("/BitsPerComponent", parms.bitsPerComponent, 8);
    if (parms.colors > 1) keys.Int("/Colors", parms.colors);
    if (parms.columns > 1) keys.Int("/Columns", parms.columns);
  }
  keys.Int("/EarlyChange", parms.earlyChange, 1);
}

void writeFax(KeyWriter& keys, const TDecodeParms& parms) {
  keys.Bool("/BlackIs1", parms.blackIs1, false);
  keys.Int("/Columns", parms.columns, 0);
  keys.Int("/DamagedRowsBeforeError", parms.damagedRowsBeforeError, 0);
  keys.Bool("/EncodedByteAlign", parms.encodedByteAlign, false);
  keys.Bool("/EndOfBlock", parms.endOfBlock, true);
  keys.Bool("/EndOfLine", parms.endOfLine, false);
  keys.Int("/K", parms.k, 0);
  keys.Int("/Rows", parms.rows, 0);
}

// Runs only for entries that pass hasParms, so parms can be null for dfCrypt alone. A filter
// without a case here adds no keys.
void writeParms(KeyWriter& keys, const TFilterEntry& entry) {
  switch (entry.filter) {
    case dfFlateDecode:
    case dfLZWDecode:
      return writePredictor(keys, *entry.parms);
    case dfCCITTFaxDecode:
      return writeFax(keys, *entry.parms);
    case dfDCTDecode:
      return keys.Int("/ColorTransform", entry.parms->colorTransform);
    case dfJBIG2Decode:
      return keys.Ref("/JBIG2Globals", entry.parms->jbig2GlobalsObject);
    case dfCrypt:
      return keys.Name("/Name", "/StdCF");
  }
}

}  // namespace

int32_t WriteFilterAndDecodeParms(KeyWriter& keys, const TFilterList& filters) {
  TFilterList written;
  std::copy_if(filters.begin(), filters.end(), std::back_inserter(written), isWritten);
  if (written.empty()) return 0;
  // Checked before the first output, so that a failure leaves no half-written entry in the
  // dictionary.
  if (std::any_of(written.begin(), written.end(), lacksGlobals)) return kUnknownError;

  // Some readers look for the name of a crypt filter only in an array.
  const bool asArray = written.size() > 1 || written.front().filter == dfCrypt;
  // Names bring their own slash and need no spaces: one gives /Filter/FlateDecode, two give
  // /Filter[/ASCII85Decode/FlateDecode].
  CStream& out = keys.Raw(asArray ? "/Filter[" : "/Filter");
  for (const TFilterEntry& entry : written) out.Write(kFilterNames[entry.filter]);
  if (asArray) out.Write("]");
  if (std::none_of(written.begin(), written.end(), hasParms)) return 0;

  out.Write(asArray ? "/DecodeParms[" : "/DecodeParms");
  // Filters without parameters hold their place with null. Two nulls in a row need a space or they
  // would read as one word, while brackets separate themselves: two plain filters before one with
  // parameters give [null null<<...>>].
  bool afterNull = false;
  for (const TFilterEntry& entry : written) {
    if (hasParms(entry)) {
      SubDict parms = keys.Dict("");
      writeParms(parms, entry);
    } else {
      out.Write(afterNull ? " null" : "null");
    }
    afterNull = !hasParms(entry);
  }
  if (asArray) out.Write("]");
  return 0;
}

}  // namespace Vidudi
