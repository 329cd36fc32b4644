// What a method call costs on top of its engine function, with the trace off: at most 100 ns. The methods are
// called as a host does it, through the function pointers of the class record.
#include <algorithm>
#include <chrono>
#include <cstdio>
#include <cstdlib>
#include <string_view>

#include "api/rbpdf.h"
#include "host/script.h"

// Measures pairs of calls that do the same to one document: a method of the plugin, and the engine
// function with equal arguments. main opens a document with a page and a font through the script
// host, takes the bare object and the engine's handle out of it, and looks up the methods by the
// start of their declarations. isCheap times both sides of a pair and compares the difference with
// kLimit. One pair above the limit makes the program fail.
extern "C" void REALPluginMain(plugin::Resolver resolver);

namespace {

using plugin::HostObject;
using plugin::HostString;

constexpr double kLimit = 100;

// The best of several rounds: the others were disturbed.
double nanoseconds(auto call) {
  constexpr int kRounds = 25, kCalls = 20'000;
  double best = 1e9;
  for (int round = 0; round < kRounds; ++round) {
    // The clock is read once around 20,000 calls, so its own cost hardly shows in the time of one
    // call.
    const auto start = std::chrono::steady_clock::now();
    for (int i = 0; i < kCalls; ++i) call();
    const std::chrono::duration<double, std::nano> time = std::chrono::steady_clock::now() - start;
    best = std::min(best, time.count() / kCalls);
  }
  return best;
}

// The caller spells out the signature, and the cast takes it as it is: Result and Arguments have
// to match the declaration of the method. The first declaration with this start wins, so the start
// should include the character behind the name: "GetTextWidth(" passes over GetTextWidthAnsi,
// which "GetTextWidth" alone would not.
template <typename Result, typename... Arguments>
auto findMethod(const script::Host& host, std::string_view start) {
  for (const plugin::MethodDefinition& method : host.definition("VaveraZuri").methods) {
    if (std::string_view(method.declaration).starts_with(start))
      return reinterpret_cast<Result (*)(HostObject*, Arguments...)>(method.function);
  }
  // A misspelled name ends the program here, before a null pointer could be called.
  std::abort();
}

bool isCheap(const char* name, auto method, auto function) {
  const double whole = nanoseconds(method), engine = nanoseconds(function);
  std::printf("%-18s %6.1f ns on top of %6.1f ns (at most %.0f)\n", name, whole - engine, engine, kLimit);
  // A method that comes out faster than its function, by noise, gives a negative difference and
  // passes.
  return whole - engine <= kLimit;
}

}  // namespace

int main() {
  using namespace Vidudi::constants;
  script::Host host(&REALPluginMain, 2011.0);
  const script::Value pdf = host.create("VaveraZuri");
  pdf.call("CreateNewPDF", script::Value());
  pdf.call("Append");
  // The widths of text measured below depend on a font, so it is set before the first measurement.
  pdf.call("SetFont", "Helvetica", fsNone, 10.0, false, cp1252);
  // A bare pointer, as is string below. pdf and text are locals of main and outlast the
  // measurements that use them.
  HostObject* object = std::get<script::Value::Object>(pdf.data()).get();
  auto* engine = reinterpret_cast<IPDF*>(pdf.get("Handle").integer());

  constexpr std::string_view kText = "A line of a report, 12.50";
  // The same 25 characters in UTF-16. The method GetTextWidth gets the host's string instead, so
  // whatever it does to hand that on counts as its own cost.
  constexpr std::u16string_view kWideText = u"A line of a report, 12.50";
  const script::Value text = kText.data();
  HostString* string = std::get<script::Value::String>(text.data()).get();

  const auto pageCount = findMethod<intptr_t>(host, "GetPageCount ");
  const auto lineWidth = findMethod<uint32_t, double>(host, "SetLineWidth(");
  const auto textRect = findMethod<uint32_t, double, double, double, double>(host, "SetTextRect(");
  const auto ansiWidth = findMethod<double, HostString*>(host, "GetTextWidthAnsi(");
  const auto wideWidth = findMethod<double, HostString*>(host, "GetTextWidth(");
  // The list is evaluated in order and to its end, so a pair above the limit doesn't keep the
  // later ones from being printed.
  const bool results[] = {
      isCheap(
          "GetPageCount", [&] { pageCount(object); }, [&] { rbpdfGetPageCount(engine); }),
      isCheap(
          "SetLineWidth", [&] { lineWidth(object, 2); }, [&] { rbpdfSetLineWidth(engine, 2); }),
      isCheap(
          "SetTextRect", [&] { textRect(object, 1, 2, 3, 4); },
          [&] { rbpdfSetTextRect(engine, 1, 2, 3, 4); }),
      isCheap(
          "GetTextWidthAnsi", [&] { ansiWidth(object, string); },
          [&] { rbpdfGetTextWidthA(engine, kText.data(), kText.size()); }),
      isCheap(
          "GetTextWidth", [&] { wideWidth(object, string); },
          [&] { rbpdfGetTextWidthW(engine, kWideText.data(), kWideText.size()); }),
  };
  return std::ranges::count(results, false) == 0 ? EXIT_SUCCESS : EXIT_FAILURE;
}
