// Actions, bookmarks, destinations, articles and scripts: what callers pass in and receive.
#pragma once

#include <cstddef>
#include <cstdint>

#include "public/constants.h"
#include "public/records/common.h"

namespace Vidudi {

struct TPDFBookmark {
  uint32_t ColorValue;
  int32_t DestPage;
  TPDFRect DestPos;  // the four values of the destination, in the coordinates of the page
  int32_t DestType;
  uint32_t Open;
  int32_t Parent;
  uint32_t Style;     // 1 italic, 2 bold
  const void* Title;  // valid until it changes
  uint32_t TitleLen;
  uint32_t Unicode;
};

}  // namespace Vidudi
