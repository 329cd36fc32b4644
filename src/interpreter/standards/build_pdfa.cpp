// Preparing content for PDF/A-1: no transparency, and no colour whose meaning is left to the device.
#include <algorithm>
#include <utility>
#include <vector>

#include "interpreter/parser/content_parser.h"
#include "interpreter/standards/content_limits.h"
#include "interpreter/standards/standards.h"
#include "objects/color/color_space_special.h"

namespace Vidudi {
namespace {

// By the kind of a space that is built on no other.
constexpr uint32_t kUsageOfKind[] = {cuRGBSpace, cuCMYKSpace, cuGray, cuCalGray, cuCalRGB, cuLab, cuICCBased};
// By the kind of a device space that is named as such.
constexpr uint32_t kUsageOfDevice[] = {cuDeviceRGB, cuDeviceCMYK, cuGray};

struct DefaultSpace {
  uint32_t usage;
  uint32_t indirectUsage;  // of the same colours behind another space
  std::string_view name;
  int32_t kind;
};
constexpr DefaultSpace kDefaultSpaces[] = {
    {cuDeviceCMYK, cuCMYKSpace, "/DefaultCMYK", esDeviceCMYK},
    {cuDeviceRGB, cuRGBSpace, "/DefaultRGB", esDeviceRGB},
};

bool isDeviceKind(int32_t kind) { return kind >= esDeviceRGB && kind <= esDeviceGray; }
bool hasBoth(uint32_t usage, uint32_t flags) { return (usage & flags) == flags; }

// Throws for a Pattern space, which can be that of neither a shading nor an image, and for more inks than
// PDF 1.4 has.
uint32_t usageOf(const IPDFColorSpace& space) {
  constexpr size_t kMostInks = 8;
  if (space.GetKind() == esPattern || space.GetNumComponents() > kMostInks) {
    throw DEDIRO::CDrvException(kInvalidColorSpace);
  }
  if (space.GetKind() <= esICCBased) return kUsageOfKind[space.GetKind()];
  if (space.GetBase()) return usageOf(*space.GetBase());
  return isDeviceKind(space.GetDeviceType()) ? kUsageOfKind[space.GetDeviceType()] : 0;
}

uint32_t usageOf(const PaintColor& color) {
  if (color.IsPattern() && color.Count() == 0) return cuGray;  // validators ask for an intent
  if (color.Kind() == esPattern) {
    if (color.Count() == 2 || color.Count() > 4) throw DEDIRO::CDrvException(kInvalidColorSpace);
    return color.Count() == 1 ? cuGray : color.Count() == 3 ? cuDeviceRGB : cuDeviceCMYK;
  }
  if (!color.Space()) return kUsageOfDevice[color.Kind()];
  const auto* pattern = dynamic_cast<const CPatternColorSpace*>(color.Space());
  return usageOf(pattern ? *pattern->GetPatternBase() : *color.Space());
}

// Of a colour that may never be painted with, and so is not judged.
uint32_t usageOfChoice(const PaintColor& color) {
  const IPDFColorSpace* space = color.Space();
  while (space && space->GetKind() > esICCBased && space->GetBase()) space = space->GetBase();
  const int32_t kind = space ? space->GetKind() : color.Kind();
  return isDeviceKind(kind) ? kUsageOfDevice[kind] : 0;
}

bool isTransparent(const CPDFExtGState& state) {
  const auto isPartial = [](float alpha) { return alpha >= 0 && alpha != 1; };
  return std::ranges::any_of(state.blendModes, [](int32_t mode) { return mode != bmNormal; }) ||
         isPartial(state.fillAlpha) || isPartial(state.strokeAlpha) ||
         (state.softMask.object && state.softMask.name.empty());
}

int32_t findForbidden(const CPDFImage& image) {
  if (!image.alternates.empty()) return kHasAlternateImage;
  if (image.interpolate) return kInlineImageInterpolates;
  if (image.softMask) return kHasTransparency;
  for (const DEDIRO::TFilterEntry& entry : image.filters) {
    if (entry.filter == dfJPXDecode) return kHasJPEG2000;
    if (entry.filter == dfLZWDecode) return kHasLZWInlineImage;
  }
  if (image.isDictionary && image.buffer.bitsPerPixel > 8) return kColorDepthUnsupported;  // new in PDF 1.5
  return !image.isDictionary && image.compression == cfJP2K ? kHasJPEG2000 : 0;
}

// In a font of the machine, which also stands in for one without a program, that code is the default glyph.
bool showsCodeZero(const DRV_FONT::IFont& font, const ShownText& text) {
  if (font.IsImported() && (font.IsCIDFont() || font.IsEmbedded())) return false;  // their programs know
  const std::string_view zero("\0\0", font.IsCIDFont() ? 2 : 1);
  return std::ranges::any_of(text.records, [zero](const TTextRecordA& record) {
    const std::string_view codes(record.Text, record.Length);
    size_t place = 0;
    while (place < codes.size() && !codes.substr(place).starts_with(zero)) place += zero.size();
    return place < codes.size();
  });
}

class CBuildPDFA : public ContentLimits {
 public:
  CBuildPDFA(Context& context, uint32_t options, const DefaultSpaceSource& defaults, KnownContents* known)
      : ContentLimits(options, -32768, known), context_(context), defaults_(defaults) {}

  uint32_t ColorUsage() const { return usage_; }

  // Takes the flag of each device space out of `usage` that has a default space in `resources` afterwards.
  // Validators also object to a colour that is only chosen: it gets a default space if one is to be had,
  // unless the output intent will cover it.
  int32_t AddDefaultSpaces(PageResources& resources, uint32_t& usage) {
    const uint32_t chosen = std::exchange(chosen_, 0);
    for (const DefaultSpace& wanted : kDefaultSpaces) {
      if (!((usage | chosen) & wanted.usage) && !(usage & wanted.indirectUsage)) continue;
      if (!resources.FindResourceByName(DEDIRO::ResourceKind::ColorSpace, wanted.name)) {
        const PlainColors::Use use = usage & wanted.usage           ? PlainColors::Painted
                                     : usage & wanted.indirectUsage ? PlainColors::BehindOtherSpaces
                                                                    : PlainColors::OnlyChosen;
        IPDFColorSpace* space = nullptr;
        const int32_t result = defaults_({wanted.kind, use, resources}, space);
        if (context_.Stopped()) return kCanceled;
        if (result < -1) return result;
        if (result != 0) continue;
        space->SetInUse();
        if (const int32_t code = resources.AddResourceAs(*space, wanted.name); code < 0) return code;
      }
      usage &= ~wanted.usage;
    }
    return 0;
  }

  int32_t BezierTo1(double x1, double y1, double x3, double y3) override {
    return checkNumbers({x1, y1, x3, y3});
  }
  int32_t BezierTo2(double x2, double y2, double x3, double y3) override {
    return checkNumbers({x2, y2, x3, y3});
  }
  int32_t BezierTo3(double x1, double y1, double x2, double y2, double x3, double y3) override {
    return checkNumbers({x1, y1, x2, y2, x3, y3});
  }

  // Gray has no default space: the output intent covers it, also where nothing is painted with it.
  void ColorSpaceChosen(Paint paint) override {
    const uint32_t usage = usageOfChoice(Color(paint));
    chosen_ |= usage;
    usage_ |= usage & cuGray;
  }
  int32_t ClosePath(int32_t fillMode) override { return noteColors(sidesOfPath(fillMode)); }
  int32_t ClipPath(bool, int32_t fillMode) override { return ClosePath(fillMode); }

  int32_t DrawShading(CPDFShading& shading) override {
    if (shading.colorSpace) usage_ |= usageOf(*shading.colorSpace);
    return 0;
  }

  int32_t ApplyPattern(CPDFPattern& pattern, Paint) override {
    const auto* state = dynamic_cast<const CPDFExtGState*>(pattern.extGState);
    if (state && isTransparent(*state)) return kHasTransparency;
    auto* shading = dynamic_cast<CPDFShading*>(pattern.shading);
    return shading ? DrawShading(*shading) : 0;
  }

  int32_t SetExtGState(const CPDFExtGState& state) override {
    if (isTransparent(state)) return kHasTransparency;
    const int32_t code = checkNumbers({state.font.size});
    return code < 0 ? code : ContentLimits::SetExtGState(state);
  }

  int32_t SetTextScale(double percent) override { return checkNumbers({percent}); }

  int32_t ShowText(const ShownText& text) override {
    for (const TTextRecordA& record : text.records) {
      if (const int32_t code = checkNumbers({record.Advance}); code < 0) return code;
      if (record.Length > kLongestPDFString) return kWrongStringLength;
    }
    if (state_.textDrawMode != dmInvisible && showsCodeZero(*state_.font, text)) return kMissingGlyph;
    noteColors(sidesOfText(state_.textDrawMode));
    return ContentLimits::ShowText(text);
  }

  int32_t InsertImage(CPDFImage& image, ImageOrigin origin) override {
    recodeFax(image, origin);
    if (const int32_t code = findForbidden(image); code < 0) return code;
    if (const int32_t code = repairMask(image, origin); code < 0) return code;
    if (isStencil(image)) return noteColors({.fill = true});
    if (image.colorSpace) {
      const int32_t kind = image.colorSpace->GetValueType();
      // Validators know default spaces, but not for inline images.
      const bool hasDefault = isDeviceKind(kind) && origin == ImageOrigin::Resource;
      usage_ |= hasDefault ? kUsageOfDevice[kind] : usageOf(*image.colorSpace);
    } else if (!image.isDictionary && isDeviceKind(image.colorKind)) {
      const bool isBitmap = image.buffer.bitsPerPixel == 1 && image.buffer.paletteCount() == 0;
      usage_ |= isBitmap ? cuGray : kUsageOfDevice[image.colorKind];
    }
    return 0;
  }

  // Each content needs the default spaces for its own colours in its own resources.
  int32_t BeginNested(const NestedContent& content) override {
    if (const int32_t answer = ContentLimits::BeginNested(content); answer != 0) return answer;
    outer_.push_back({std::exchange(usage_, 0), std::exchange(chosen_, 0)});
    return 0;
  }

  int32_t EndNested(const NestedContent& content, bool usedResources) override {
    // An empty list of its own is where readers look; but filling it would hide what the content inherits.
    const bool hasOwnList = content.object && !content.object->borrowsResources && !usedResources;
    const bool needsList = !hasOwnList && (usage_ | chosen_) & ~uint32_t{cuGray};
    const int32_t code = AddDefaultSpaces(hasOwnList ? *content.object : content.resources, usage_);
    if (code < 0) return code;
    keepOutcome(!usedResources && !needsList);
    usage_ |= outer_.back().usage;
    chosen_ = outer_.back().chosen;
    outer_.pop_back();
    return 0;
  }

 private:
  int32_t noteColors(PaintedSides sides) {
    if (sides.fill) usage_ |= usageOf(state_.fill);
    if (sides.stroke) usage_ |= usageOf(state_.stroke);
    return 0;
  }

  struct OuterColors {
    uint32_t usage;
    uint32_t chosen;
  };

  Context& context_;
  const DefaultSpaceSource& defaults_;
  uint32_t chosen_ = 0;  // by the innermost content
  std::vector<OuterColors> outer_;
};

int32_t buildPage(Context& context, CBuildPDFA& adaptor, CPDFPage& page, TConformanceStats& stats,
                  const PageStep& step) {
  removePageEntriesPDFA(page, stats);
  if (const int32_t code = step(page); code < 0) return code;
  if (const int32_t code = adaptor.RunPage(context.doc, page); code < 0) return code;

  uint32_t usage = adaptor.ColorUsage();
  if (hasBoth(stats.colorUsage | usage, cuRGBSpace | cuCMYKSpace)) return kMixedDeviceSpaces;
  if (const int32_t code = adaptor.AddDefaultSpaces(page, usage); code < 0) return code;
  stats.colorUsage |= usage;
  if (hasBoth(stats.colorUsage, cuDeviceRGB | cuDeviceCMYK)) return kMixedDeviceSpaces;
  return 0;
}

}  // namespace

void removePageEntriesPDFA(CPDFPage& page, TConformanceStats& stats) {
  page.transparencyGroup = nullptr;
  page.thumbnail = nullptr;
  page.tabOrder = toNone;
  stats.deletedActions += static_cast<uint32_t>(page.actions.size());
  page.actions.clear();
}

int32_t buildPDFAPages(Context& context, TConformanceStats& stats, uint32_t options,
                       const DefaultSpaceSource& defaults, const PageStep& step, KnownContents* known) {
  CBuildPDFA adaptor(context, options, defaults, known);
  for (size_t i = 0; i < context.doc.pages.size(); ++i) {
    CPDFPage& page = *context.doc.pages[i];
    if (const int32_t code = buildPage(context, adaptor, page, stats, step); code < 0) return code;
  }
  return 0;
}

int32_t buildPDFAContent(Context& context, CPDFPage& object, uint32_t options, uint32_t& colorUsage,
                         const DefaultSpaceSource& defaults, KnownContents* known) {
  CBuildPDFA adaptor(context, options, defaults, known);
  if (const int32_t code = adaptor.Run(object); code < 0) return asFatal(code);
  uint32_t usage = adaptor.ColorUsage();
  // An object that is written without resources has no place for a default space.
  const int32_t code = object.borrowsResources ? 0 : adaptor.AddDefaultSpaces(object, usage);
  if (code < 0) return code;
  colorUsage |= usage;
  return 0;
}

}  // namespace Vidudi
