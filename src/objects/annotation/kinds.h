// What holds for each kind of annotation: one row for each constant of TAnnotType. Whoever has to tell kinds
// apart asks here, so that a new one is missed nowhere. How each is read from a file stands in a table of its
// own (import/interactive/annotation_kinds.cpp).
#pragma once

#include <cstdint>
#include <string_view>

#include "public/constants.h"

namespace Vidudi {

// What a viewer draws a kind from. When that changes, the old picture would hide it.
enum class DrawnFrom : uint8_t {
  Picture,        // nobody could draw it again: the picture stays
  Color,          // the main colour alone
  AllProperties,  // colours and border
};

// What PDF/A-1 says to a kind.
enum class InArchive : uint8_t {
  Allowed,
  WithPicture,  // or each viewer would draw it in its own way
  Forbidden,    // by PDF/A, or as something that PDF 1.4 does not have: it is deleted
  Refused,      // too much would be lost: the document cannot become an archive
};

// Lines and colours over text. The compiler asks for a drawing of each
// (interactive/annotations/appearances.cpp).
enum class TextMark : uint8_t { None, Highlight, Squiggly, StrikeOut, Underline };

struct AnnotKind {
  int32_t type;
  std::string_view subtype;  // empty: the annotation writes its own
  DrawnFrom drawnFrom;
  InArchive inArchive;
  bool isDated;   // always: viewers sort and filter these by their date
  bool isOpened;  // by the reader, to get at what it leads to or holds; flattened, it would be of no use
  TextMark textMark = TextMark::None;
};

// Of an unknown type, the row of atUnknown.
const AnnotKind& kindOf(int32_t annotType);

}  // namespace Vidudi
