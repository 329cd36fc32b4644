// RGB colours become gray, in place: the operator is overwritten and padded with spaces.
#include <algorithm>
#include <set>
#include <string>
#include <tuple>

#include "content/writer/content_writer.h"
#include "foundation/syntax/format.h"
#include "interpreter/analysis/analysis.h"
#include "interpreter/parser/content_parser.h"
#include "interpreter/parser/repairs.h"
#include "interpreter/prepare.h"

namespace Vidudi {
namespace {

constexpr double kAlmostWhite = 0.995;
constexpr double kAlmostBlack = 0.011;

std::string grayOperator(double gray, int decimals, Paint paint) {
  char number[32];
  DEDIRO::RealToStr(number, gray, decimals);
  return std::string(number) + (paint == Paint::Fill ? " g\n" : " G\n");
}

class CColorConvert : public CBaseAdaptor {
 public:
  explicit CColorConvert(uint32_t flags) : convertsAll_(flags & ccfRGB_To_Gray) {}

  int32_t SetColor(Paint paint, const ColorOperands& color) override {
    if (!color.place || Color(paint).Kind() != esDeviceRGB) return 0;
    const std::optional<double> gray = grayFor(color.components);
    if (!gray) return 0;
    for (const int decimals : {5, 4, 3, 2}) {
      const std::string text = grayOperator(*gray, decimals, paint);
      if (text.size() > color.place->size()) continue;
      overwrite(*color.content, *color.place, text);
      return 0;
    }
    return kInvalidOperators;
  }

  // What a content draws in turn depends on its resources, and on the font that it is handed.
  int32_t BeginNested(const NestedContent& content) override {
    return done_.emplace(&content.stream, &content.resources, state_.font).second ? 0 : kSkipContent;
  }

 private:
  std::optional<double> grayFor(std::span<const double> rgb) const {
    if (convertsAll_) return 0.3 * rgb[0] + 0.59 * rgb[1] + 0.11 * rgb[2];
    if (std::ranges::min(rgb) > kAlmostWhite) return 1;
    if (std::ranges::max(rgb) < kAlmostBlack) return 0;
    return std::nullopt;
  }

  const bool convertsAll_;
  std::set<std::tuple<const void*, const void*, const void*>> done_;
};

}  // namespace

int32_t convertColors(Context& context, uint32_t flags) {
  CPDFPage& page = prepareForParsing(context);
  CColorConvert converter(flags);
  const int32_t result = CContentParser(page, converter).Parse();
  // The colours that the writer remembers are no longer in effect.
  static_cast<CContentWriter&>(*page.writer).ResetState();
  return result;
}

}  // namespace Vidudi
