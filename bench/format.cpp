// How many numbers the formatter writes in a second on one core: at least ten million.
#include <chrono>
#include <cstdio>
#include <vector>

#include "foundation/syntax/format.h"

// Formats five million pairs of numbers into one buffer and fails if the rate is too low.
int main() {
  constexpr int kCalls = 5'000'000;
  std::vector<double> values(1024);
  // The values have up to three decimals and lie between -100 and 741.996: i = 1 gives 7919 / 1000
  // - 100 = -92.081.
  for (size_t i = 0; i < values.size(); ++i) values[i] = static_cast<double>(i * 7919 % 841'997) / 1000 - 100;
  char text[128];
  int64_t length = 0;
  const auto start = std::chrono::steady_clock::now();
  for (size_t i = 0; i < kCalls; ++i) {
    // The sum of the lengths is printed at the end, so the results are used.
    length += DEDIRO::FormatStr(text, text + 127, "%f %f m\n", values[i % 1024], values[i * 3 % 1024]);
  }
  const double seconds = std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count();
  const double millions = 2 * kCalls / seconds / 1e6;
  std::printf("%.1f million numbers a second (at least 10), %lld bytes\n", millions,
              static_cast<long long>(length));
  return millions < 10;
}
