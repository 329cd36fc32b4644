/*
 * Converts between what callers give (page numbers, positions, names) and what the document
 * stores. makeDestination joins pageIndexOf and toPageValues, and createNamedDest puts its result
 * into the list of names after its own checks.
 */
#include "interactive/navigation/destinations.h"

#include <algorithm>
#include <utility>

#include "content/draw/coordinates.h"
#include "document/state/navigation.h"
#include "foundation/text/caller_text.h"
#include "foundation/text/view.h"
#include "interactive/checks.h"

namespace Vidudi {

// Only positions are converted. With d = -1 and f = 842 in the origin matrix, a y of 100 becomes
// 742. The zoom passes unchanged, and values that a type does not use become 0.
DestValues toPageValues(const Document& doc, int32_t type, const DestValues& values) {
  const DEDIRO::Matrix origin = originMatrix(doc);
  const auto x = [&](size_t i) { return values[i] + origin.e; };
  const auto y = [&](size_t i) { return values[i] * origin.d + origin.f; };
  switch (type) {
    case dtXY_Zoom:
      return {x(0), y(1), values[2], 0};
    case dtFitH_Top:
    case dtFitBH_Top:
      return {y(0), 0, 0, 0};
    case dtFitV_Left:
    case dtFitBV_Left:
      return {x(0), 0, 0, 0};
    default:
      return {x(0), y(1), x(2), y(3)};
  }
}

int32_t pageIndexOf(int32_t pageNumber) {
  require(pageNumber >= 1, kNoSuchPage);
  return pageNumber - 1;
}

int32_t pageNumberOf(const Document& doc, const CPDFDestination& dest) {
  // A negative index, for a page that is not there, ends as 0, which is no valid page number.
  return std::max(doc.navigation->IndexOf(dest.page) + 1, 0);
}

CPDFDestination makeDestination(const Document& doc, int32_t pageNumber, int32_t type,
                                const DestValues& values) {
  return {.page = pageIndexOf(pageNumber), .values = toPageValues(doc, type, values), .type = type};
}

DEDIRO::TDualString destName(const char* name) {
  const std::string_view bytes = DEDIRO::viewOrEmpty(name);
  // Marked UTF-8 is decoded and then narrowed like a UTF-16 name, so both spellings of one name
  // give the same bytes.
  if (!DEDIRO::markedUTF8(bytes)) return DEDIRO::TDualString(bytes, true);
  return DEDIRO::narrowedText(DEDIRO::TDualString(bytes).toUnicode());
}

DEDIRO::TDualString destName(const char16_t* name) { return DEDIRO::narrowedText(DEDIRO::viewOrEmpty(name)); }

int32_t createNamedDest(Document& doc, DEDIRO::TDualString name, int32_t pageNumber, int32_t type,
                        const DestValues& values) {
  // Tested ahead of makeDestination, whose pageIndexOf would report kNoSuchPage instead.
  require(pageNumber >= 1, kInvalidPageNumber);
  require(!name.empty(), kEmptyText);
  const int32_t handle =
      doc.navigation->namedDests.Add(std::move(name), makeDestination(doc, pageNumber, type, values));
  require(handle != NamedDestList::kNone, kDuplicateDestination);
  return handle;
}

const CPDFNamedDest& namedDestAt(const Document& doc, int32_t handle) {
  return objectAt(doc.navigation->namedDests.all(), handle);
}

}  // namespace Vidudi
