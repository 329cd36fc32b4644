// The report, closed with AES-256 and without.
#include <algorithm>

#include "report.h"

// Writes the same report to one path with and without a password. The two take turns in five
// rounds and the best time of each counts, so a slow spell of the machine hardly favours one of
// them.
int main(int, char** argv) {
  const std::string path = std::string(argv[0]) + ".pdf";
  const std::vector<std::string> texts = reportTexts();
  double plain = 1e9, encrypted = 1e9;
  for (int round = 0; round < 5; ++round) {
    plain = std::min(plain, seconds([&] { writeReport(path.c_str(), kPages, texts); }));
    encrypted = std::min(encrypted, seconds([&] { writeReport(path.c_str(), kPages, texts, "secret"); }));
  }
  std::remove(path.c_str());
  std::printf("%d pages: %.3f s; with AES-256: %.3f s; ratio %.2f (at most 1.3)\n", kPages, plain, encrypted,
              encrypted / plain);
  return encrypted / plain > 1.3;
}
