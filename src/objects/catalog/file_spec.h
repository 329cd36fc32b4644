// Files that a document carries or refers to.
//
//   auto spec = std::make_unique<CPDFFileSpec>();
//   spec->name = spec->fileName = spec->unicodeFileName = TDualString("notes.txt");
//   spec->AddFile().SetContents(std::move(data), true);
//   attachments.files.push_back(std::move(spec));
//
// CPDFFileSpec names the file and owns its streams. It belongs to the attachments of the document
// (TEmbeddedFileList) or to an annotation.
#pragma once

#include <cstdint>
#include <memory>
#include <vector>

#include "foundation/buffer.h"
#include "foundation/text/text.h"
#include "objects/catalog/collection.h"
#include "objects/core/name_tree.h"
#include "objects/core/pdf_name.h"
#include "objects/core/stream_filters.h"
#include "objects/core/stream_object.h"

namespace Vidudi {

struct TEmbeddedFileParams {
  DEDIRO::TDualString checkSum;  // MD5 of the file as it was attached: 16 raw bytes
  DEDIRO::TDualString creationDate;
  DEDIRO::TDualString modDate;
  int64_t size = 0;  // 0: not known
};

// The bytes of a file, as `filters` say.
class CPDFEmbeddedFile : public CPDFStreamObj {
 public:
  // Takes the bytes of a file and notes what is known of them: length and checksum. 0 or a negative code.
  int32_t SetContents(DEDIRO::Bytes data, bool compressed);

  // Releases the bytes.
  int32_t WriteObject(ObjectWriter& writer) override;
  void VisitParts(const PartVisitor& visit) override;

  bool compressOnWrite = false;  // bytes without a filter get one, however the document is set
  int64_t decodedLength = 0;     // 0: not known
  TFilterList filters;
  std::vector<TPDFName> efKeys;  // for which of the file names it stands: "/F", "/UF" ...
  TPDFName subtype;              // the MIME type
  TEmbeddedFileParams params;
};

class CPDFFileSpec : public DEDIRO::CBaseObject {
 public:
  // A new stream for the file with the plain name.
  CPDFEmbeddedFile& AddFile();

  int32_t WriteObject(ObjectWriter& writer) override;
  void VisitParts(const PartVisitor& visit) override;

  std::unique_ptr<CPDFCollectionItem> collectionItem;
  DEDIRO::TDualString name;  // among the attachments
  DEDIRO::TDualString description;
  DEDIRO::TDualString fileName;
  DEDIRO::TDualString unicodeFileName;
  DEDIRO::TDualString dosFileName;
  DEDIRO::TDualString macFileName;
  DEDIRO::TDualString unixFileName;
  bool isURL = false;  // the file name is a web address
  bool isVolatile = false;
  std::vector<std::unique_ptr<CPDFEmbeddedFile>> embeddedFiles;
};

// The attachments of a document. As an object it is the name tree of the catalogue's "/EmbeddedFiles", to be
// numbered and written when there are files. The collection is an object of its own.
class TEmbeddedFileList : public DEDIRO::CBaseObject {
 public:
  // Sorts the names. When one of them is UTF-16, all become so. Throws CDrvException(kNameTreeTooLarge).
  uint32_t AssignNumber(uint32_t next, bool defer, bool assign) override;
  int32_t WriteObject(ObjectWriter& writer) override;
  void VisitParts(const PartVisitor& visit) override;

  std::vector<std::unique_ptr<CPDFFileSpec>> files;  // the index is the handle of an attachment
  std::unique_ptr<CPDFCollection> collection;        // how they are shown; may be null

 private:
  std::vector<CPDFFileSpec*> sorted_;
  NameTree tree_;
};

}  // namespace Vidudi
