#include "writer/close.h"

#include <ctime>

#include "content/canvas.h"
#include "document/cpdf.h"
#include "document/life.h"
#include "objects/core/key_writer.h"
#include "objects/core/object_tree.h"
#include "objects/core/pdf_date.h"
#include "writer/document_writer.h"
#include "writer/page_tree.h"

namespace Vidudi {
namespace {

using namespace DEDIRO;

int32_t writeDocument(Context& context) {
  CStream& out = *context.doc.outStream;
  DocumentWriter writer(out, context.settings.compressLevel);
  if (const int32_t code = writer.WriteHeader(context.doc.pdfVersion); code < 0) return code;

  // The first page and all that it uses are numbered last, together with the catalogue.
  auto& pages = context.doc.pages;
  DocumentWriter::Numbers numbers;
  uint32_t next = NumberObjects(*pages[0], 1, true, false);
  for (size_t i = 1; i < pages.size(); ++i) next = NumberObjects(*pages[i], next, false, true);
  PageTree tree;
  next = tree.Number(pages, next);
  next = NumberObjects(context.doc.info, next, false, true);
  numbers.info = context.doc.info.GetNumber();
  numbers.first = numbers.root = next++;
  numbers.end = NumberObjects(*pages[0], next, true, true);
  for (const auto& page : pages) writer.pageNumbers.push_back(page->GetNumber());
  writer.writeDate.AssignAnsi(FormatPDFDate(std::time(nullptr)));
  writer.SetNumbers(numbers);

  ObjectDict catalogue(writer, numbers.root);
  catalogue.Name("/Type", "/Catalog");
  catalogue.Ref("/Pages", tree.GetRoot());
  catalogue.End();
  if (const int32_t code = writer.ReserveFirstXRef(); code < 0) return code;

  if (context.settings.onProgressStart) {
    context.settings.onProgressStart(context.settings.progressData, 1, static_cast<int32_t>(pages.size()));
  }
  for (size_t i = 0; i < pages.size(); ++i) {
    if (context.settings.onPage &&
        context.settings.onPage(context.settings.progressData, static_cast<int32_t>(i + 1)))
      return kCanceled;
    if (context.Stopped()) return kCanceled;
    if (const int32_t code = WriteObjects(*pages[i], writer); code < 0) return code;
  }
  if (const int32_t code = tree.Write(pages, writer); code < 0) return code;

  context.doc.info.pdfVersion = context.doc.pdfVersion;
  if (const int32_t code = WriteObjects(context.doc.info, writer); code < 0) return code;
  return writer.WriteXRefAndTrailer(context.doc.id);
}

}  // namespace

int32_t closeDocument(Context& context) {
  if (const int32_t code = checkForPages(context); code < 0) return code;
  context.ClearError();
  Document& doc = context.doc;
  if (doc.pages.empty()) {
    throwIfFailed(appendPage(context));
    throwIfFailed(closeCanvas(context));
  }
  doc.writing = true;
  const int32_t result = codeOf([&] {
    throwIfFailed(writeDocument(context));
    context.DeliverWarnings();
    return doc.outStream->CloseFile();  // what the C library still holds back may be what a full disk refuses
  });
  if (result < 0) return asFatal(result);
  doc.closed = true;
  if (!doc.outStream->IsMemoryMode()) context.DiscardDocument();
  return 0;
}

int32_t CPDF::CloseFile() { return Guarded("CloseFile", closeDocument); }

}  // namespace Vidudi
