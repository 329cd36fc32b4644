// The first bytes choose a chain of filters and its parameters, the rest is the data.
#include "foundation/filters/filters.h"

using namespace DEDIRO;

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  constexpr size_t kHead = 6;
  if (size < kHead) return 0;
  const TDecodeParms parms{.predictor = data[2] % 17u,
                           .colors = data[3] % 33u,
                           .bitsPerComponent = 1u << data[4] % 5,
                           .earlyChange = data[4] / 128u,
                           .columns = data[5]};
  TFilterList filters;
  for (size_t i = 0; i < 2; ++i) filters.push_back({data[i] % 10u, parms});
  TDecodeData record;
  record.data = {data + kHead, size - kHead};
  DecodeFilters(record, 0, filters, true, {});
  return 0;
}
