/*
 * Checks a content stream against fixed limits while CContentParser reads it and calls back into
 * this adaptor. Run resets the state and parses one object; RunPage wraps it for pages. For nested
 * content, BeginNested looks up an earlier outcome and skips the content if there is one;
 * otherwise EndNested stores the outcome under the same key. Both work on the stack reading_, so
 * each entry pushed must be popped by exactly one of them.
 */
#include "interpreter/standards/content_limits.h"

#include <algorithm>
#include <bit>
#include <utility>

#include "content/imported_part.h"
#include "content/writer/content_writer.h"
#include "interpreter/parser/content_parser.h"

namespace Vidudi {
namespace {

constexpr double kLargestNumber = 32767;
constexpr size_t kMostOpenStates = 27;

// Whether the ranges of transparent samples are as many as the image needs.
bool colorKeyFits(const CPDFImage& image) {
  // Each component needs a lowest and a highest value, so RGB takes 6 entries; without a space one
  // component is assumed, which takes 2.
  const size_t components = image.colorSpace ? image.colorSpace->GetNumComponents() : 1;
  return !image.hasTransparentColor && image.colorKey.size() == 2 * components;
}

void clampColorKey(CPDFImage& image) {
  const uint16_t bits = image.buffer.bitsPerPixel;
  const bool isLab = bits > 1 && image.colorSpace && image.colorSpace->GetKind() == esLab;
  for (size_t i = 0; i < image.colorKey.size(); ++i) {
    int32_t& value = image.colorKey[i];
    if (isLab) {
      // The first pair belongs to L, which runs from 0 to 100, and the later pairs to a and b.
      value = i < 2 ? std::clamp(value, 0, 100) : std::clamp(value, -128, 127);
    } else {
      value = std::clamp(value, 0, (1 << bits) - 1);
    }
  }
}

// A key with no resources matches the content wherever it is used, which is right only if it took
// nothing from them.
KnownContents::Visit withoutList(KnownContents::Visit visit) {
  std::get<1>(visit) = nullptr;
  return visit;
}

}  // namespace

int32_t ContentLimits::Run(CPDFPage& object) {
  if (const int32_t code = object.LoadContent(); code < 0) return code;
  // What the writer still buffers must reach the content first, or the parser would not see it.
  if (object.writer) static_cast<CContentWriter&>(*object.writer).Flush();
  const uint32_t flags = cpStrictOperators | cpCommentInterpolate | cpCheckType3Widths | cpMendSyntax |
                         (options_ & coDeleteInvRenderingIntent ? cpCommentBadIntents : 0u);
  const StateBracket bracket(*this);
  // A run that failed inside nested content leaves its entries behind.
  reading_.clear();
  usage_ = 0;
  CContentParser parser(object, *this, flags);
  const int32_t code = parser.Parse();
  // What has been read to its end stays known, unless it may draw what has failed around it.
  if (code < 0 && parser.HasMetLoop()) known_.usageOf.clear();
  return code;
}

int32_t ContentLimits::RunPage(Document& doc, CPDFPage& page) {
  if (const int32_t code = page.LoadContent(); code < 0) return code;
  const bool hasImportedPart = findImportedPart(doc, page);
  const int32_t result = Run(page);
  if (hasImportedPart) noteMendedPart(doc, page);
  return result;
}

int32_t ContentLimits::checkNumbers(std::initializer_list<double> numbers) const {
  // Both limits are allowed themselves. NaN fails both comparisons and is refused as well.
  const auto fits = [this](double number) { return number >= smallestNumber_ && number <= kLargestNumber; };
  return std::ranges::all_of(numbers, fits) ? 0 : kNumberExceedsLimits;
}

int32_t ContentLimits::SaveGraphicState() {
  // With 27 states open, the next save is refused.
  return savedStates() == kMostOpenStates ? kSavesTooDeep : CBaseAdaptor::SaveGraphicState();
}

int32_t ContentLimits::RestoreGraphicState() {
  return OpenLevels() == 0 ? kInvalidRestore : CBaseAdaptor::RestoreGraphicState();
}

int32_t ContentLimits::ShowText(const ShownText& text) {
  if (state_.textDrawMode != dmInvisible) state_.font->SetShowsVisibleText();
  for (const TTextRecordA& record : text.records) state_.font->AddUsedCodes({record.Text, record.Length});
  return 0;
}

int32_t ContentLimits::BeginNested(const NestedContent& content) {
  const auto keyOf = [](const PaintColor& color) {
    return KnownContents::ColorKey(color.Kind(), color.Space(), color.Count());
  };
  // The key holds all that the outcome may depend on: inherited font, text mode and colours, and
  // also the depth, as content that fits at 3 open states may exceed the limit at 20.
  KnownContents::Visit visit = {&content.stream, &content.resources, state_.font,         state_.textDrawMode,
                                savedStates(),   keyOf(state_.fill), keyOf(state_.stroke)};
  reading_.push_back(visit);
  auto known = known_.usageOf.find(visit);
  if (known == known_.usageOf.end()) known = known_.usageOf.find(withoutList(std::move(visit)));
  if (known == known_.usageOf.end()) return 0;
  // The caller skips this content, so its entry is taken off here and its usage counted as if it
  // had been read.
  reading_.pop_back();
  usage_ |= known->second;
  return kSkipContent;
}

int32_t ContentLimits::EndNested(const NestedContent& content, bool usedResources) {
  keepOutcome(!usedResources);
  return 0;
}

void ContentLimits::keepOutcome(bool isFree) {
  KnownContents::Visit& visit = reading_.back();
  // Stores usage_ as it stands, so CBuildPDFA calls this before it adds the usage of the outer
  // content.
  known_.usageOf[isFree ? withoutList(std::move(visit)) : std::move(visit)] = usage_;
  reading_.pop_back();
}

void ContentLimits::recodeFax(CPDFImage& image, ImageOrigin origin) const {
  if (origin == ImageOrigin::Resource && options_ & coReplCCITTFaxWithFlate) image.RecodeCCITT();
}

int32_t ContentLimits::repairMask(CPDFImage& image, ImageOrigin origin) {
  if (!image.isDictionary) return 0;
  if (image.colorKey.empty()) {
    if (!image.mask) return 0;
    image.mask->colorKey.clear();
    // A mask may not be masked in turn, so it loses its own masks.
    image.mask->mask = image.mask->softMask = nullptr;
    return image.mask->interpolate ? kInlineImageInterpolates : 0;
  }
  const uint16_t bits = image.buffer.bitsPerPixel;
  // Depths of 1, 2, 4, 8 and 16 pass; 0 does not.
  const bool hasDepth = bits <= 16 && std::has_single_bit(bits);  // JPEG 2000 data tells its own
  if (!hasDepth && !(bits == 0 && image.hasTransparentColor)) return 0;
  if (colorKeyFits(image)) {
    clampColorKey(image);
    return 0;
  }
  // A key of the wrong length is dropped from a resource, but in an inline image it is an error.
  if (origin == ImageOrigin::Inline) return kBadInlineImageMask;
  image.colorKey.clear();
  return 0;
}

}  // namespace Vidudi
