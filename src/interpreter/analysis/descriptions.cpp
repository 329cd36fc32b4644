/*
 * Fills the flat values that callbacks take from the richer objects of the document. Fonts are
 * described by value, and a font that has been imported gets its name and style from the best
 * source it has: descriptor, family or base font name. A graphics state becomes a record of
 * pointers into that state, so the state must outlive the record. An image is written to its
 * record first, and then every buffer the record points to is taken over by the ImageDescription,
 * which must live until the callback has returned.
 */
#include "interpreter/analysis/descriptions.h"

#include <optional>

#include "pdffonts/font_flags.h"
#include "pdffonts/imported/imported_font.h"

namespace Vidudi {
namespace {

constexpr size_t kLongestFontName = 127;

uint32_t styleOf(const CPDFFontDescriptor& descriptor) {
  // Either sign is enough: the flag, or an angle other than 0. An angle of -12 without the flag
  // still gives fsItalic.
  const bool isItalic = descriptor.flags & kFontItalic || descriptor.italicAngle != 0;
  const uint32_t weight = descriptor.flags & kFontForceBold ? fsBold : fsRegular;
  return isItalic ? weight | fsItalic : weight;
}

template <class Value>
int32_t numberOf(const std::optional<Value>& value) {
  // kNotSet keeps an absent entry apart from one that is present and false, which becomes 0.
  return value ? static_cast<int32_t>(*value) : TPDFExtGState2::kNotSet;
}

template <class Entry>
const void* addressOf(const Entry& entry) {
  return entry.empty() ? nullptr : &entry;
}

}  // namespace

FontDescription describeFont(const DRV_FONT::IFont& font) {
  if (!font.IsImported()) return {font.GetBaseFont(), font.GetFileStyle(), font.IsEmbedded()};
  const CPDFFontDescriptor* descriptor = GetFontDescriptor(font);
  if (font.GetFontType() == ftType3) {
    // The glyphs of a Type 3 font are contents of the document itself, hence embedded in any case.
    // Without a descriptor the style is plain regular.
    return {font.GetBaseFont(), descriptor ? styleOf(*descriptor) : uint32_t{fsRegular}, true};
  }
  if (!descriptor) {
    const DEDIRO::FontNameStyle parsed = DEDIRO::ParseFontNameStyle(font.GetBaseFont());
    // The name is the last source of a style. If it yields no weight, fsRegular is added, so that
    // the style has one.
    return {parsed.name, DRV_FONT::weightOf(parsed.style) > 0 ? parsed.style : parsed.style | fsRegular,
            false};
  }
  if (const std::string& family = descriptor->fontFamily.ansi(); !family.empty()) {
    return {family.substr(0, kLongestFontName), styleOf(*descriptor), font.IsEmbedded()};
  }
  const DRV_FONT::FontNameAndStyle found = GetFontStyleAndName(*descriptor, font.GetBaseFont());
  return {found.name, found.style, font.IsEmbedded()};
}

TPDFExtGState2 describeExtGState(const CPDFExtGState& state) {
  return {
      .AlphaIsShape = numberOf(state.alphaIsShape),
      .AutoStrokeAdjust = numberOf(state.strokeAdjustment),
      .BlackGen = addressOf(state.blackGeneration),
      .BlackGen2 = addressOf(state.blackGeneration2),
      .BlendModes = state.blendModes.empty() ? nullptr : state.blendModes.data(),
      .BlendModeCount = static_cast<uint32_t>(state.blendModes.size()),
      .FillAlpha = state.fillAlpha,
      .FlatnessTol = state.flatness,
      .Halftone = addressOf(state.halftone),
      .OverPrintFill = numberOf(state.fillOverprint),
      .OverPrintStroke = numberOf(state.strokeOverprint),
      .OverPrintMode = numberOf(state.overprintMode),
      .RenderingIntent = state.renderingIntent,
      .SmoothnessTol = state.smoothness,
      .SoftMask = addressOf(state.softMask),
      .StrokeAlpha = state.strokeAlpha,
      .TextKnockout = numberOf(state.textKnockout),
      .TransferF = addressOf(state.transfer),
      .TransferFCount = static_cast<uint32_t>(state.transfer.size()),
      .TransferF2 = addressOf(state.transfer2),
      .TransferF2Count = static_cast<uint32_t>(state.transfer2.size()),
      .UnderColorRem = addressOf(state.undercolorRemoval),
      .UnderColorRem2 = addressOf(state.undercolorRemoval2),
  };
}

// outer_ is set up first and takes the decoded pixels away from the image, so the description
// starts from an empty buffer. As kept_ is declared after outer_, it is destroyed before the image
// gets its former pixels back.
ImageDescription::ImageDescription(CPDFImage& image, uint32_t flags) : outer_(image) {
  if (image.colorSpace && image.colorSpace->Validate() < 0) throw DEDIRO::CDrvException(kInvalidColorSpace);
  image.FillImageInfo(record, flags);
  keep(record.JBIG2Globals, record.JBIG2GlobalsSize);
  keep(record.Metadata, record.MetadataSize);
  // Bytes per palette entry: 256 colours take 768 bytes in RGB, 1024 in CMYK and 256 in other
  // spaces.
  const size_t entrySize = record.ColorSpace == esDeviceRGB ? 3 : record.ColorSpace == esDeviceCMYK ? 4 : 1;
  keep(record.ColorTable, record.ColorCount * entrySize);
  DEDIRO::TImageBuffer& decoded = image.GetDecoded();
  if (!decoded.hasPixels()) {
    keep(record.Buffer, record.BufSize);
    return;
  }
  // The image goes on looking at its pixels, for AddImage.
  const DEDIRO::Bytes& pixels = kept_.emplace_back(decoded.DetachData());
  // The pixels now belong to kept_, and the image borrows them with the same layout. The record
  // and the image then share one buffer without a second copy.
  decoded.Borrow(pixels, decoded.width, decoded.height, decoded.stride, decoded.bitsPerPixel);
  record.Buffer = pixels.data();
  record.BufSize = pixels.size();
}

void ImageDescription::keep(const uint8_t*& bytes, size_t size) {
  // The pointer is redirected to the kept bytes, and null stays null. Earlier pointers remain in
  // use while kept_ grows, so moving an element must not relocate its bytes.
  if (bytes) bytes = kept_.emplace_back(std::span(bytes, size)).data();
}

}  // namespace Vidudi
