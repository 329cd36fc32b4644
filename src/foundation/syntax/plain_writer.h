// PDF strings and stream bodies as they stand in a file without encryption.
#pragma once

#include <cstdint>
#include <span>
#include <string>
#include <string_view>

#include "foundation/stream.h"

namespace DEDIRO {

// What stands behind the backslash for this byte of a string; 0 for bytes that need none.
constexpr char EscapeOf(char c) {
  switch (c) {
    case '\b':
      return 'b';
    case '\t':
      return 't';
    case '\n':
      return 'n';
    case '\f':
      return 'f';
    case '\r':
      return 'r';
    case '(':
    case ')':
    case '\\':
      return c;
    default:
      return 0;
  }
}

// The bytes with these escapes, in parentheses on request.
std::string EscapePDFString(std::string_view bytes, bool parentheses = true);
// Appends the bytes with these escapes, without parentheses; returns how many bytes that made.
int64_t WriteEscaped(CStream& out, std::string_view bytes);

int32_t WritePlainString(CStream& out, std::string_view bytes);

struct StreamOptions {
  int64_t offset = 0;         // where the data begins in the source
  int32_t compress = 0;       // mode of CStream::Compress, 0 for none
  bool isCompressed = false;  // the source is a zlib stream, which goes out as it is
  bool embeddedFile = false;  // encryption can be limited to embedded files
  bool metadata = false;      // adds /Type/Metadata/Subtype/XML
};

// Completes the open dictionary of a stream object (/Filter, /Length), writes the data and ends the object.
// The source is a memory stream and stays as it is. Returns 0 or the error of the output; throws
// CDrvException when the compression fails.
int32_t WritePlainStream(CStream& out, const CStream& source, const StreamOptions& options);

// The steps of WritePlainStream, for a writer that encrypts between them.
class StreamData {
 public:
  // The bytes of the source from the offset on, compressed as the options ask.
  StreamData(const CStream& source, const StreamOptions& options);
  std::span<const uint8_t> Get() const { return bytes_; }
  bool IsCompressed() const { return compressed_; }

 private:
  CStream packed_;
  std::span<const uint8_t> bytes_;
  bool compressed_;
};
constexpr std::string_view kMetadataKeys = "/Type/Metadata/Subtype/XML";
void BeginStreamData(CStream& out, size_t length);
int32_t EndStreamData(CStream& out);

}  // namespace DEDIRO
