// RGB colours become gray, in place: the operator is overwritten and padded with spaces.
#include <algorithm>
#include <set>
#include <string>
#include <tuple>

#include "content/imported_part.h"
#include "content/writer/content_writer.h"
#include "foundation/syntax/format.h"
#include "interpreter/analysis/analysis.h"
#include "interpreter/analysis/own_copies.h"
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
  CColorConvert(Context& context, uint32_t flags) : context_(context), convertsAll_(flags & ccfRGB_To_Gray) {}

  // Other pages keep their colours.
  CPDFPage& ChooseContent(CPDFPage& object, PageResources& owner) override {
    return replaceByOwnCopy(context_, object, owner, change());
  }
  DRV_FONT::IFont& ChooseFont(DRV_FONT::IFont& font, PageResources& owner) override {
    return replaceByOwnCopy(context_, font, owner, change());
  }

  // The state has the spaces that the new operators name.
  int32_t SetColor(Paint paint, const ColorOperands& color) override {
    PaintColor& current = Color(paint);
    const bool isRGB = color.namesSpace ? current.Kind() == esDeviceRGB : hasLostSpace(current, color);
    if (!color.place || !isRGB) return 0;
    if (const std::optional<double> gray = grayFor(color.components)) {
      current.SetSpaceKind(esDeviceGray);
      return writeGray(*gray, paint, color);
    }
    if (!color.namesSpace) {
      current.SetSpaceKind(esDeviceRGB);
      nameRGB(paint, color);
    }
    return 0;
  }

  // What a content draws in turn depends on its resources, and on the font that it is handed.
  int32_t BeginNested(const NestedContent& content) override {
    return done_.emplace(&content.stream, &content.resources, state_.font).second ? 0 : kSkipContent;
  }

 private:
  uint32_t change() const { return convertsAll_ ? ccfRGB_To_Gray : ccfBW_To_Gray; }

  // An "sc" for the RGB space of an "rg" that has become a "g".
  static bool hasLostSpace(const PaintColor& current, const ColorOperands& color) {
    return current.Kind() == esDeviceGray && !current.Space() && color.components.size() == 3;
  }

  static int32_t writeGray(double gray, Paint paint, const ColorOperands& color) {
    for (const int decimals : {5, 4, 3, 2}) {
      const std::string text = grayOperator(gray, decimals, paint);
      if (text.size() > color.place->size()) continue;
      overwrite(*color.content, *color.place, text);
      return 0;
    }
    return kInvalidOperators;
  }

  // "sc" and "scn" become "rg".
  static void nameRGB(Paint paint, const ColorOperands& color) {
    std::string text(ContentTokenizer(color.content->Contents()).Text(*color.place));
    const size_t name = text.rfind(paint == Paint::Fill ? "sc" : "SC");
    text.replace(name, 2, paint == Paint::Fill ? "rg" : "RG");
    if (text[name + 2] == (paint == Paint::Fill ? 'n' : 'N')) text[name + 2] = ' ';
    overwrite(*color.content, *color.place, text);
  }

  std::optional<double> grayFor(std::span<const double> rgb) const {
    if (convertsAll_) return 0.3 * rgb[0] + 0.59 * rgb[1] + 0.11 * rgb[2];
    if (std::ranges::min(rgb) > kAlmostWhite) return 1;
    if (std::ranges::max(rgb) < kAlmostBlack) return 0;
    return std::nullopt;
  }

  Context& context_;
  const bool convertsAll_;
  std::set<std::tuple<const void*, const void*, const void*>> done_;
};

}  // namespace

int32_t convertColors(Context& context, uint32_t flags) {
  CPDFPage& page = prepareForParsing(context);
  const ImportedPartKeeper importedPart(context.doc, page);
  CColorConvert converter(context, flags);
  const int32_t result = CContentParser(page, converter).Parse();
  importedPart.FollowChange();
  // The colours that the writer remembers are no longer in effect.
  static_cast<CContentWriter&>(*page.writer).ResetState();
  return result;
}

}  // namespace Vidudi
