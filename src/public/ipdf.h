// IPDF: every operation of the engine as an abstract interface; the rows of public/operations declare them.
// An instance comes from rbpdfCreateInstance and goes with rbpdfDeleteInstance. No operation throws.
#pragma once

#include <cstddef>
#include <cstdint>
#include <cstdio>

#include "public/constants.h"
#include "public/parameters.h"
#include "public/records.h"

namespace Vidudi {

class IPDF {
 public:
  virtual ~IPDF() = default;

#define DIRECT(Result, name, ...) virtual Result name(VIDUDI_EACH(VIDUDI_PARAMETER, __VA_ARGS__)) = 0;
#define OPERATION(Result, FlatResult, flat, name, ...) DIRECT(Result, name, __VA_ARGS__)
#include "public/operations/all.inc"
};

}  // namespace Vidudi
