/*
 * Locates the array of form fields while the object is constructed. The header fixes where the
 * objects begin, the last trailer names the catalogue, and the objects are then walked in file
 * order until that number turns up. As nothing is indexed, each object passed on the way has to be
 * measured: by its /Length if it is a stream, otherwise by the next endobj. A walk that breaks off
 * throws.
 */
#include "import/fdf/fdf_file.h"

#include <string_view>
#include <utility>

#include "foundation/errors.h"
#include "foundation/syntax/scan.h"
#include "foundation/text/chars.h"

namespace Vidudi {
namespace {

using namespace DEDIRO;
using Cursor = const uint8_t*;

// The header is a comment at the start of a line.
size_t findHeader(std::string_view text) {
  constexpr std::string_view kHeader = "%FDF-1.";
  for (size_t at = text.find(kHeader); at != std::string_view::npos; at = text.find(kHeader, at + 1)) {
    // Any white space before the match will do, not just a line end.
    if (at == 0 || IsWhiteSpace(static_cast<uint8_t>(text[at - 1]))) return at;
  }
  throw CDrvException(kReadFailed);
}

Cursor skipKeyword(std::string_view keyword, Cursor p, Cursor end, int32_t failure) {
  p = SkipSpaceAndComments(p, end);
  if (!IsKeyword(keyword, p, end)) throw CDrvException(failure);
  return p + keyword.size();
}

// The end follows from /Length, not from a search, since the data itself may contain the word
// endobj.
Cursor skipStream(const Dict& stream, Cursor end) {
  const std::optional<uint32_t> length = stream["/Length"].UInt();
  if (!length) throw CDrvException(kReadFailed);
  Cursor p = stream.StreamKeywordEnd();
  while (p < end && *p == ' ') ++p;
  if (p < end && *p == '\r') ++p;
  if (p < end && *p == '\n') ++p;
  if (*length > static_cast<size_t>(end - p)) throw CDrvException(kStreamTooShort);
  p = skipKeyword("endstream", p + *length, end, kStreamTooShort);
  return skipKeyword("endobj", p, end, kStreamTooShort);
}

}  // namespace

CFDFFile::CFDFFile(Bytes contents) : ObjectFile(std::move(contents)) {
  const size_t header = findHeader(charsOf(Contents()));
  const Dict catalog = findObject(Contents().data() + header, readTrailer()).AsDict();
  if (!catalog) throw CDrvException(kReadFailed);
  const Value data = catalog["/FDF"];
  // Without /FDF the fields stay null, which is no error; a reference to a missing object goes on
  // to the array check.
  if (!data && !data.IsMissingObject()) return;
  fields_ = data["/Fields"];
  if (!fields_.IsArray()) throw CDrvException(kReadFailed);
}

// The number of the catalogue. Without a trailer that is the first object.
uint32_t CFDFFile::readTrailer() const {
  constexpr std::string_view kKeyword = "trailer";
  const size_t at = charsOf(Contents()).rfind(kKeyword);
  if (at == std::string_view::npos) return 1;
  const Cursor end = Contents().data() + Contents().size();
  const Value trailer({this, end}, SkipSpaceAndComments(Contents().data() + at + kKeyword.size(), end));
  const uint32_t root = trailer["/Root"].ObjectNumber();
  return root != 0 ? root : 1;
}

Value CFDFFile::findObject(const uint8_t* p, uint32_t number) const {
  const Cursor end = Contents().data() + Contents().size();
  for (Cursor body = p; const std::optional<TObjRef> object = parseObjectHeader(p, end, body);) {
    const Value value({this, end, *object}, body);
    // Returned before its end is looked for, so the catalogue needs no endobj. Of two objects with
    // this number the first counts.
    if (object->number == number) return value;
    const Dict dict = value.AsDict();
    p = dict.IsStream() ? skipStream(dict, end) : FindToken("endobj", body, end);
    if (!p) break;
  }
  throw CDrvException(kReadFailed);
}

}  // namespace Vidudi
