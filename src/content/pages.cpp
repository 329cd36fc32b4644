#include "content/pages.h"

#include <algorithm>
#include <cmath>
#include <iterator>
#include <optional>
#include <utility>

#include "content/canvas.h"
#include "content/imported_part.h"
#include "document/cpdf.h"
#include "document/life.h"
#include "document/page_list.h"

namespace Vidudi {
namespace {

// Readers know no more than 8,388,607 objects, and a page takes two.
constexpr int32_t kMostPages = 4'000'000;

bool hasPage(const Document& doc, int32_t number) { return number >= 1 && number <= std::ssize(doc.pages); }
size_t indexOf(int32_t number) { return static_cast<size_t>(number) - 1; }

// The graphics state stays as it is.
int32_t appendEmptyPages(Context& context, int32_t count) {
  Document& doc = context.doc;
  if (std::ssize(doc.pages) >= count) return 0;
  TGraphicState state = doc.gState;
  while (std::ssize(doc.pages) < count) {
    if (const int32_t code = appendPage(context); code < 0) return code;
    if (const int32_t code = closeCanvas(context); code < 0) return code;
  }
  doc.gState = std::move(state);
  return 0;
}

// Also the templates that were begun on it. What is unfinished on the page itself is no error any more.
int32_t abandonCanvas(Context& context, const CPDFPage& page) {
  if (!page.writer) return 0;
  while (context.doc.canvas != &page) {
    if (const int32_t code = closeCanvas(context); code < 0) return code;
  }
  context.doc.contentWriter->DiscardPath();
  static_cast<void>(closeCanvas(context));
  return 0;
}

int32_t deletePageNumber(Context& context, int32_t number) {
  Document& doc = context.doc;
  if (!hasPage(doc, number)) return kNoSuchPage;
  if (doc.writing) return checkForPages(context);
  if (const int32_t code = abandonCanvas(context, *doc.pages[indexOf(number)]); code < 0) return code;
  deletePage(doc, indexOf(number));
  return static_cast<int32_t>(doc.pages.size());
}

int32_t checkForReordering(const Context& context, int32_t number) {
  if (context.doc.canvas) return kPageIsOpen;
  return hasPage(context.doc, number) ? checkForPages(context) : kNoSuchPage;
}

int32_t movePageNumber(Context& context, int32_t source, int32_t target) {
  if (const int32_t code = checkForReordering(context, source); code < 0) return code;
  if (target < 1 || target > kMostPages) return kNoSuchPage;
  if (const int32_t code = appendEmptyPages(context, target); code < 0) return code;
  movePage(context.doc, indexOf(source), indexOf(target));
  return 0;
}

int32_t exchangePages(Context& context, int32_t first, int32_t second) {
  for (const int32_t number : {first, second}) {
    if (const int32_t code = checkForReordering(context, number); code < 0) return code;
  }
  SwapPages(context.doc, indexOf(first), indexOf(second));
  return 0;
}

// The media and the crop box hold for the following pages too, which are not turned.
int32_t setBox(Context& context, int32_t kind, Box box) {
  Document& doc = context.doc;
  const bool isForNewPages = kind == pbMediaBox || kind == pbCropBox;
  if (!doc.canvas && !isForNewPages) return kNoOpenPage;
  if (!std::ranges::all_of(box, [](double value) { return std::isfinite(value); })) return kInvalidValue;
  if (box[2] - box[0] > kLongestPageSide || std::abs(box[3] - box[1]) > kLongestPageSide)
    return kInvalidValue;
  // A box without an area removes the one that is set; no page can do without its media box.
  const bool isEmpty = box[2] - box[0] < 1 || std::abs(box[3] - box[1]) < 1;
  if (isEmpty && kind == pbMediaBox) return 0;
  if (isEmpty) box = {};
  if (doc.canvas) doc.canvas->SetBox(kind, box);
  const bool isTurned = doc.canvas && doc.canvas->IsOrientationApplied();
  if (isTurned && !isEmpty) box = mappedBox(box, doc.canvas->GetTurn());
  if (isForNewPages) (kind == pbMediaBox ? doc.pageFormat : doc.cropBox) = box;
  UpdatePageMatrix(context);
  return 0;
}

int32_t getBox(Context& context, int32_t kind, TPDFRect* rect) {
  constexpr int32_t kNoSuchBox = 1;  // an answer, not an error
  if (!context.doc.canvas) return kNoOpenPage;
  if (!rect) return kNullPointer;
  const std::optional<Box> box = context.doc.canvas->GetBox(kind);
  const auto [left, bottom, right, top] = box.value_or(Box{});
  *rect = {left, bottom, right, top};
  return box ? 0 : kNoSuchBox;
}

int32_t setOrientation(Context& context, int32_t degrees) {
  if (degrees % 90 != 0) return kBadOrientation;
  context.doc.orientation = degrees;
  if (context.doc.canvas) context.doc.canvas->rotate = degrees % 360;
  return 0;
}

}  // namespace

int32_t openPage(Context& context, int32_t number) {
  if (const int32_t code = checkForPages(context); code < 0) return code;
  if (hasPage(context.doc, number)) {
    CPDFPage& page = *context.doc.pages[indexOf(number)];
    const int32_t code = openCanvas(context, page);
    if (code >= 0 && !findImportedPart(context.doc, page)) noteImportedPart(context.doc, page, 0);
    return code;
  }
  if (number < 1 || number > kMostPages) return kInvalidPageNumber;
  if (const int32_t code = appendEmptyPages(context, number - 1); code < 0) return code;
  return appendPage(context);
}

int32_t CPDF::EditPage(int32_t number) { return Guarded("EditPage", openPage, number); }
int32_t CPDF::DeletePage(int32_t number) {
  const bool isInCallback = entries_ > 0;
  return Guarded("DeletePage", [=](Context& context) {
    const int32_t left = deletePageNumber(context, number);
    if (isInCallback) followDeletions(context.doc);  // the operation that called back goes on
    return left;
  });
}
int32_t CPDF::MovePage(int32_t source, int32_t target) {
  return Guarded("MovePage", movePageNumber, source, target);
}
int32_t CPDF::ExchangePages(int32_t first, int32_t second) {
  return Guarded("ExchangePages", exchangePages, first, second);
}

int32_t CPDF::GetPageNum() {
  return Guarded("GetPageNum", [](Context& context) {
    const CPDFPage* page = context.doc.canvas ? context.doc.canvas->GetPage() : nullptr;
    return page ? page->index + 1 : kNoOpenPage;
  });
}

int32_t CPDF::SetBBox(int32_t kind, double left, double bottom, double right, double top) {
  return Guarded("SetBBox", setBox, kind, Box{left, bottom, right, top});
}
int32_t CPDF::GetBBox(int32_t kind, TPDFRect* rect) { return Guarded("GetBBox", getBox, kind, rect); }

int32_t CPDF::SetOrientation(int32_t degrees) { return Guarded("SetOrientation", setOrientation, degrees); }
int32_t CPDF::GetOrientation() {
  return Answer("GetOrientation", [](Context& context) {
    return context.doc.canvas ? context.doc.canvas->rotate : context.doc.orientation;
  });
}

}  // namespace Vidudi
