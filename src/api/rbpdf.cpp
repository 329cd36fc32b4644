#include "api/rbpdf.h"

#include "document/cpdf.h"

namespace Vidudi::api {

namespace {

template <typename FlatResult, typename Result>
Flat<FlatResult> flatResult(Result result) {
  if constexpr (std::is_same_v<FlatResult, Success>) {
    return result == 0;
  } else {
    return static_cast<Flat<FlatResult>>(result);
  }
}

}  // namespace

#define ARGUMENT(type, name) name
#define OPERATION(Result, FlatResult, flat, name, ...)                                                     \
  Flat<FlatResult> rbpdf##flat(IPDF* pdf __VA_OPT__(, ) VIDUDI_EACH(VIDUDI_FLAT_PARAMETER, __VA_ARGS__)) { \
    if (!pdf) return Flat<FlatResult>();                                                                   \
    return flatResult<FlatResult>(pdf->name(VIDUDI_EACH(ARGUMENT, __VA_ARGS__)));                          \
  }
#define DIRECT(...)
#include "public/operations/all.inc"

IPDF* rbpdfCreateInstance() { return new CPDF; }  // the caller owns it until rbpdfDeleteInstance

int32_t rbpdfDeleteInstance(IPDF* pdf) {
  if (!pdf) return 0;
  static_cast<CPDF*>(pdf)->DeleteWhenIdle();
  return 1;
}

const char* rbpdfGetVidudiVersion() { return VIDUDI_VERSIONSTRING; }

}  // namespace Vidudi::api
