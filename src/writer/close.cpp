/*
 * Closes a document in three phases: beginClose makes sure there is a page, writeDocument settles,
 * numbers and writes everything, and finishClose delivers the warnings and closes the output.
 * Inside the second phase failures travel up from throwIfFailed to codeOf, which gives them back
 * as a code. Callbacks run in between, so the context is asked whether it has stopped before the
 * document is used again.
 */
#include "writer/close.h"

#include <ctime>
#include <string_view>
#include <utility>

#include "content/canvas.h"
#include "document/cpdf.h"
#include "document/life.h"
#include "document/state/catalog.h"
#include "writer/appearances.h"
#include "writer/catalog.h"
#include "writer/settle.h"

namespace Vidudi {
namespace {

using DEDIRO::throwIfFailed;

// A callback may exchange the callbacks, or discard the document.
int32_t writePages(Context& context, Catalog& catalog) {
  const Settings& settings = context.settings;
  const auto count = static_cast<int32_t>(context.doc.pages.size());
  if (settings.onProgressStart) settings.onProgressStart(settings.progressData, ptWritePage, count);
  for (int32_t number = 1; number <= count; ++number) {
    // The callback gets the page number, counted from 1, before that page is written. Stopped is
    // asked even when it returns 0, because it may have discarded the document that the catalog
    // refers to.
    const bool canceled = settings.onPage && settings.onPage(settings.progressData, number) != 0;
    if (canceled || context.Stopped()) return kCanceled;
    if (const int32_t code = catalog.WritePage(static_cast<size_t>(number) - 1); code < 0) return code;
  }
  return 0;
}

int32_t runPhases(Context& context, DocumentWriter& writer) {
  Document& doc = context.doc;
  throwIfFailed(createAppearances(context));
  settleDocument(doc);

  // Made only after settling, because it collects the objects as they stand now. All numbers are
  // given before the first byte goes out, so that objects can refer to others that are written
  // later.
  Catalog catalog(doc, writer, std::time(nullptr));
  catalog.NumberDocument();

  throwIfFailed(writer.WriteHeader(doc.pdfVersion));
  throwIfFailed(catalog.WriteFront());
  throwIfFailed(writePages(context, catalog));
  throwIfFailed(catalog.WriteBack());
  // PDF/A allows nothing behind the end of the file.
  std::string_view comments = doc.catalog->fileComments;
  // The exchange writes the comments here, before the last cross-reference section, and leaves
  // none to follow the end.
  if (doc.pdfVersion == pvPDFA_2005) writer.Out().Write(std::exchange(comments, {}));
  return writer.WriteXRefAndTrailer(doc.id, comments);
}

}  // namespace

int32_t beginClose(Context& context) {
  if (const int32_t code = checkForPages(context); code < 0) return code;
  context.ClearError();
  if (!context.doc.pages.empty()) return 0;
  if (const int32_t code = appendPage(context); code < 0) return code;
  return closeCanvas(context);
}

int32_t writeDocument(Context& context, DocumentWriter& writer) {
  context.doc.writing = true;
  const int32_t result = codeOf([&] { return runPhases(context, writer); });
  return result < 0 ? asFatal(result) : 0;
}

int32_t finishClose(Context& context) {
  Document& doc = context.doc;
  context.DeliverWarnings();
  if (context.Stopped()) return asFatal(kCanceled);
  // What the C library still holds back may be what a full disk refuses.
  if (const int32_t code = doc.outStream->CloseFile(); code < 0) return asFatal(code);
  doc.closed = true;
  // The document is not touched after it has been discarded.
  if (!doc.outStream->IsMemoryMode()) context.DiscardDocument();
  return 0;
}

int32_t closeDocument(Context& context) {
  if (const int32_t code = beginClose(context); code < 0) return code;
  DocumentWriter writer(*context.doc.outStream, context.settings.compressLevel);
  if (const int32_t code = writeDocument(context, writer); code < 0) return code;
  return finishClose(context);
}

int32_t CPDF::CloseFile() { return Guarded("CloseFile", closeDocument); }

}  // namespace Vidudi
