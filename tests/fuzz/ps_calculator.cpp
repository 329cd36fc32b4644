/*
 * Runs the input as a PostScript calculator function of two arguments with one to four results,
 * once from bytes and once from floats far outside the usual range.
 */
#include "objects/function/function.h"

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  Vidudi::CPostScriptFunction function;
  function.program.SetBuffer(data, static_cast<int64_t>(size));
  for (size_t outputs = 1; outputs <= 4; ++outputs) {
    if (function.InitDomainAndRange(2, outputs, false) < 0) continue;
    const uint8_t bytes[] = {255, 100};
    const float values[] = {1e30f, -0.5f};
    uint8_t result[4];
    function.Evaluate(bytes, {result, outputs});
    function.EvaluateF(values, std::span(result, outputs));
  }
  return 0;
}
