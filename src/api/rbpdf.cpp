#include "api/rbpdf.h"

#include "document/cpdf.h"

namespace Vidudi::api {

namespace {

// Where the row says no more than done or not, the code of the operation becomes 1 or 0.
template <typename FlatResult, typename Result>
VIDUDI_FLAT(FlatResult)
flatResult(Result result) {
  if constexpr (std::is_same_v<FlatResult, bool> && !std::is_same_v<Result, bool>) {
    return result == 0;
  } else {
    return static_cast<VIDUDI_FLAT(FlatResult)>(result);
  }
}

}  // namespace

#define ARGUMENT(type, name) name
#define OPERATION(Result, FlatResult, flat, name, ...)                                    \
  VIDUDI_FLAT(FlatResult)                                                                 \
  rbpdf##flat(IPDF* pdf __VA_OPT__(, ) VIDUDI_EACH(VIDUDI_FLAT_PARAMETER, __VA_ARGS__)) { \
    if (!pdf) return VIDUDI_FLAT(FlatResult)();                                           \
    return flatResult<FlatResult>(pdf->name(VIDUDI_EACH(ARGUMENT, __VA_ARGS__)));         \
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
