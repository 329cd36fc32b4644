// DocumentWriter: the frame of a PDF file around its objects.
//
//   header, catalogue                           readers look for an object behind the header
//   first cross-reference section and trailer   filled in at the end: the catalogue, the first page and all
//                                               that it uses, so that a reader can show it early
//   objects
//   last cross-reference section and trailer    all other objects
//
// A reader starts at the last "startxref", which names the first section; that one leads on to the last.
// Objects may be written in any order: both sections are made from a table by object number.
#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "objects/core/key_writer.h"
#include "objects/core/object_writer.h"

namespace Vidudi {

class DocumentWriter : public ObjectWriter {
 public:
  DocumentWriter(DEDIRO::CStream& out, int32_t compressLevel)
      : ObjectWriter(out), compressLevel_(compressLevel) {}

  struct Numbers {
    uint32_t first = 1;  // of the first section; below it are the objects of the last one
    uint32_t end = 1;    // the next free object number
    uint32_t root = 0;
    uint32_t info = 0;     // 0 for none
    uint32_t encrypt = 0;  // the Encrypt dictionary; 0 for none
  };

  int32_t WriteHeader(int32_t pdfVersion);
  // Before the first object is written all of them are numbered.
  void SetNumbers(const Numbers& numbers);
  // Leaves room for the first section.
  int32_t ReserveFirstXRef();
  // A number whose object was not written is listed as free. The comments, lines that begin with "%", follow
  // the end of the file.
  int32_t WriteXRefAndTrailer(const std::string& id, std::string_view comments = {});

  int32_t GetCompressLevel() const override { return compressLevel_; }

  // For an encrypted document, whose writer also replaces the output of strings and streams: the object that
  // tells how it is encrypted, and "/ADBE" of the catalogue's "/Extensions" where the cipher needs it.
  virtual DEDIRO::CBaseObject* EncryptDictionary() { return nullptr; }
  virtual std::string_view AdobeExtension() const { return {}; }

 protected:
  // Throws CDrvException for a number that was not announced or has been written before.
  void recordObject(uint32_t number, int64_t position) override;

 private:
  int32_t writeEntries(uint32_t first, uint32_t end);
  void writeEnd();

  int32_t compressLevel_;
  Numbers numbers_;
  std::vector<int64_t> positions_;  // by object number; 0 for none
  int64_t firstXRef_ = 0;
  int64_t firstEntries_ = 0;
  int64_t firstXRefEnd_ = 0;  // of the room that is reserved
};

}  // namespace Vidudi
