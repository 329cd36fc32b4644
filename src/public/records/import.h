// Reading other PDF and FDF files: what callers pass in and receive.
#pragma once

#include <cstddef>
#include <cstdint>

#include "public/constants.h"
#include "public/records/common.h"

namespace Vidudi {

// A named destination of the open input. It has one of the two names.
struct TPDFNamedDest {
  const char* Name;
  const char16_t* NameW;
  uint32_t NameLen;
  int32_t DestPage;  // from 1
  TPDFRect DestPos;  // the numbers of the type, in their order
  int32_t DestType;
};

}  // namespace Vidudi
