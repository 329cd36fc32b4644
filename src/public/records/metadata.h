// Document information, page labels, viewer preferences and print settings: what callers pass in and receive.
#pragma once

#include <cstddef>
#include <cstdint>

#include "public/constants.h"
#include "public/records/common.h"

namespace Vidudi {

// The pointers of both records lead into the document, and are valid until the value is set again.

struct TPDFPageLabel {
  int32_t StartRange;  // the first page, from 1
  int32_t Format;      // plfDecimalArabic ... plfNone
  int32_t FirstPageNum;
  const void* Prefix;  // null when there is none
  uint32_t PrefixLen;
  int32_t PrefixUni;  // 1: the prefix is UTF-16
};

struct TPDFPrintSettings {
  int32_t DuplexMode;
  int32_t NumCopies;
  int32_t PickTrayByPDFSize;
  const int32_t* PrintRanges;  // pairs of a first and a last page
  uint32_t PrintRangesCount;   // of pairs
  int32_t PrintScaling;
  uint32_t Reserved[10] = {};
};

}  // namespace Vidudi
