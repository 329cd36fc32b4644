// Catalog: the root object of the file, with the objects that exist only while the document is written.
//
// It also knows where things stand in the file. A viewer should be able to show the first page without
// reading the rest, so there are two groups of objects, each with a cross-reference section of its own:
//
//   front   the catalogue, what a viewer needs to open the document, the first page and all that it uses
//   back    the other pages, then the page tree, large name trees, the structure and the metadata
//
// The back is numbered first. What both groups use belongs to the front.
#pragma once

#include <cstddef>
#include <cstdint>
#include <ctime>
#include <vector>

#include "objects/core/key_writer.h"
#include "objects/core/object.h"
#include "objects/core/stream_object.h"
#include "writer/acro_form.h"
#include "writer/document_writer.h"
#include "writer/names.h"
#include "writer/page_tree.h"

namespace Vidudi {

struct Document;

class Catalog : public DEDIRO::CBaseObject {
 public:
  // The document has at least one page. Throws CDrvException.
  Catalog(Document& doc, DocumentWriter& writer, std::time_t now);

  // Numbers every object of the document, and tells the writer. Throws CDrvException.
  void NumberDocument();

  // In this order. Each returns 0 or a negative code.
  int32_t WriteFront();
  int32_t WritePage(size_t index);
  int32_t WriteBack();

  int32_t WriteObject(ObjectWriter& writer) override;
  void VisitParts(const PartVisitor& visit) override;

 private:
  std::vector<DEDIRO::CBaseObject*> listBack();
  void writeActions(KeyWriter& keys) const;

  Document& doc_;
  DocumentWriter& writer_;
  PageTree pageTree_;
  NamesDictionary names_;
  AcroForm form_;
  CPDFStreamObj metadata_;
  bool opensWithOutlines_;
  std::vector<DEDIRO::CBaseObject*> behindPages_;
};

}  // namespace Vidudi
