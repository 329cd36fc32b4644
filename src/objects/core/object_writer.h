// ObjectWriter: what the objects see of the document writer.
//
// An object opens itself with BeginObj, writes its keys (objects/core/key_writer.h does most of that) and
// closes itself with EndObj, or with WriteStream when it is a stream. Strings are encrypted with the number
// of the object in which they stand; the writer remembers it. Write errors stick in the output stream, so
// that only the end of an object has to look at them.
//
// The document implements this interface: it records the positions of the objects and, in an encrypted
// document, replaces the string and the stream output.
#pragma once

#include <cstdint>
#include <string_view>
#include <vector>

#include "foundation/errors.h"
#include "foundation/stream.h"
#include "foundation/syntax/plain_writer.h"
#include "foundation/text/encoding.h"
#include "foundation/text/text.h"
#include "objects/core/object.h"

namespace Vidudi {

using DEDIRO::StreamOptions;

class ObjectWriter {
 public:
  explicit ObjectWriter(DEDIRO::CStream& out) : out_(out) {}
  ObjectWriter(const ObjectWriter&) = delete;
  ObjectWriter& operator=(const ObjectWriter&) = delete;
  virtual ~ObjectWriter() = default;

  DEDIRO::CStream& Out() { return out_; }
  uint32_t GetObjNumber() const { return object_; }

  void BeginObj(uint32_t number);     // "%d 0 obj\r<<"
  void BeginObjRaw(uint32_t number);  // "%d 0 obj\r", for objects that are no dictionary
  int32_t EndObj();                   // ">>\rendobj\r"; returns the error of the output
  int32_t EndObjRaw();                // "\rendobj\r"

  // Strings with their delimiters.
  int32_t WriteString(std::string_view bytes) { return putString(bytes, object_); }
  int32_t WriteString(std::u16string_view text) { return putString(DEDIRO::UnicodeToPDFText(text), object_); }
  int32_t WriteString(const DEDIRO::TDualString& text);

  // Completes the open dictionary, writes the data and ends the object. 0 or a negative code; throws
  // CDrvException when the compression fails or the source has lost a write. The source is a memory stream
  // and stays as it is.
  int32_t WriteStream(const DEDIRO::CStream& source, const StreamOptions& options) {
    DEDIRO::throwIfFailed(source.GetError());
    return putStream(source, options, object_);
  }
  // The same, compressed as the document is set.
  int32_t WriteStreamObj(const DEDIRO::CStream& source) {
    return WriteStream(source, {.compress = GetCompressLevel()});
  }
  virtual int32_t GetCompressLevel() const = 0;
  // Of all the document only embedded files are encrypted; each names the filter that does it.
  virtual bool EncryptsOnlyFiles() const { return false; }

  // What objects have to know of the document in which they stand. The document sets both before it writes.
  std::vector<uint32_t> pageNumbers;  // the object numbers of its pages
  DEDIRO::TDualString writeDate;      // for entries that have no date of their own; FormatPDFDate

 protected:
  // Called with the position of each "obj" line before it is written.
  virtual void recordObject(uint32_t number, int64_t position) = 0;

  // Plain output. An encrypted document overrides both; `object` selects the key.
  virtual int32_t putString(std::string_view bytes, uint32_t object);
  virtual int32_t putStream(const DEDIRO::CStream& source, const StreamOptions& options, uint32_t object);

 private:
  DEDIRO::CStream& out_;
  uint32_t object_ = 0;
};

}  // namespace Vidudi
