#include "objects/navigation/destination.h"

namespace Vidudi {
namespace {

struct Fit {
  const char* name;
  size_t values;
};
constexpr Fit kFits[] = {{"/XYZ", 3},  {"/Fit", 0},  {"/FitH", 1},  {"/FitV", 1},
                         {"/FitR", 4}, {"/FitB", 0}, {"/FitBH", 1}, {"/FitBV", 1}};

}  // namespace

void CPDFDestination::Write(std::string_view key, KeyWriter& keys) const {
  if (IsLost()) return;
  const auto& pages = keys.writer().pageNumbers;
  const auto index = static_cast<uint32_t>(page);
  const uint32_t number = index < pages.size() ? pages[index] : 0;
  DEDIRO::CStream& out = keys.Raw(key);
  if (number != 0) {
    out.Printf("[%u 0 R", number);
  } else {
    out.Printf("[%d", page);
  }

  const bool isKnown = type >= 0 && type < std::ssize(kFits);
  const Fit& fit = kFits[isKnown ? type : dtXY_Zoom];
  out.Write(fit.name);
  for (size_t i = 0; i < fit.values; ++i) {
    if (values[i] == 0 && type != dtFit_Rect) {
      out.Write(" null");
    } else {
      out.Printf(" %f", values[i]);
    }
  }
  out.Write("]");
}

int32_t CPDFNamedDest::WriteObject(ObjectWriter& writer) {
  ObjectDict keys(writer, GetNumber());
  Write("/D", keys);
  return keys.End();
}

}  // namespace Vidudi
