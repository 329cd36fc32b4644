// Images for those who read page content: described, and decoded as far as they ask.
#include "public/records/images.h"

#include <algorithm>
#include <array>
#include <bit>
#include <cstring>
#include <numeric>
#include <unordered_set>
#include <utility>

#include "images/decoder_filters.h"
#include "images/formats/ccitt.h"
#include "images/pixels/convert.h"
#include "images/pixels/samples.h"
#include "objects/color/color_space_rows.h"
#include "objects/color/color_space_special.h"
#include "objects/color/sample_ranges.h"
#include "objects/image/image.h"

namespace Vidudi {

using namespace DEDIRO;

namespace {

constexpr TImageDecoders kDecoders = {&DecodeCCITTFilter, &DecodeDCTFilter, &DecodeJPXFilter};
// DecodeFilters results below this are thrown as errors by decodeFor; this one means that there
// are no pixels, and the data is handed out as it is.
constexpr int64_t kInfoOnly = -1;

struct Conversion {
  uint32_t flag;
  int32_t kind;
  ColorTarget target;
};
// The first one that is asked for counts.
constexpr Conversion kConversions[] = {
    {pfDitherImagesToBW, esDeviceGray, ColorTarget::Gray},
    {pfConvImagesToGray, esDeviceGray, ColorTarget::Gray},
    {pfConvImagesToRGB, esDeviceRGB, ColorTarget::RGB},
    {pfConvImagesToCMYK, esDeviceCMYK, ColorTarget::CMYK},
};
// Null if no conversion is asked for. With the flags for dithering and RGB both set, dithering is
// chosen, as it stands first in the table.
const Conversion* conversionOf(uint32_t flags) {
  const auto* found = std::find_if(std::begin(kConversions), std::end(kConversions),
                                   [flags](const Conversion& each) { return flags & each.flag; });
  return found == std::end(kConversions) ? nullptr : found;
}

int32_t kindOf(size_t components) {
  if (components != 1 && components != 3 && components != 4) throw CDrvException(kInvalidColorSpace);
  return components == 1 ? esDeviceGray : components == 3 ? esDeviceRGB : esDeviceCMYK;
}
// Gives 1 for whatever is neither RGB nor CMYK, so callers may divide by the result.
size_t componentsOf(int32_t deviceKind) {
  return deviceKind == esDeviceRGB ? 3 : deviceKind == esDeviceCMYK ? 4 : 1;
}

// The table of an Indexed space in its device space.
std::vector<uint8_t> colorsOf(const CIndexedColorSpace& space) {
  // The table is made by converting a row of all indexes: a hival of 15 gives the samples 0 to 15.
  // The clamp keeps each index within a byte.
  std::vector<uint8_t> indexes(static_cast<size_t>(std::clamp(space.hival, 0, 255)) + 1);
  std::iota(indexes.begin(), indexes.end(), uint8_t{0});
  const ColorRows rows(space, ColorTarget::Device);
  std::vector<uint8_t> colors(indexes.size() * rows.GetNumOutputs());
  rows.Convert(indexes, colors);
  return colors;
}

// The table in the order of the samples, where /Decode gives them other indexes.
std::vector<uint8_t> decodedColors(std::vector<uint8_t> colors, const std::vector<float>& decode,
                                   const TPDFImage& info) {
  if (decode.size() != 2 || info.BitsPerPixel < 1 || info.BitsPerPixel > 8) return colors;
  const uint32_t most = (1u << info.BitsPerPixel) - 1;
  SampleRange indexes = {decode[0], decode[1]};
  // A one-bit image with /Decode [1 0] has MinIsWhite set; swapped back, its range is 0 to 1 and
  // the table stays as it is, instead of being reversed a second time.
  if (info.MinIsWhite) std::swap(indexes.first, indexes.last);  // told already
  if (indexes == SampleRange{0, static_cast<float>(most)}) return colors;
  // info.ColorSpace must already be the device kind of the table, which FillImageInfo sets just
  // before the call.
  const size_t entrySize = componentsOf(info.ColorSpace);
  const size_t last = colors.size() / entrySize - 1;
  std::vector<uint8_t> table;
  for (uint32_t sample = 0; sample <= most; ++sample) {
    // ByteOf takes a sample stretched to a byte: with 4 bits, 3 becomes 51 and 15 becomes 255. An
    // index beyond the table gets its last entry.
    const size_t index = std::min<size_t>(indexes.ByteOf(static_cast<uint8_t>(sample * 255 / most)), last);
    const auto entry = std::span(colors).subspan(index * entrySize, entrySize);
    table.insert(table.end(), entry.begin(), entry.end());
  }
  return table;
}

// Whether the samples are no colours of a device as they stand.
bool needsConversion(const IPDFColorSpace& space) {
  // ICC samples count as device colours with the same number of components, unless the space holds
  // Lab, whose values would make no sense as RGB.
  return holdsLab(space) || (!space.IsDeviceBased() && space.GetKind() != esICCBased);
}

void complement(Bytes& data) {
  for (uint8_t& byte : data) byte = static_cast<uint8_t>(~byte);
}

// The samples of a stream on their way to pixels.
struct Samples {
  Bytes data;
  uint32_t width, height;
  size_t components;
  uint32_t bits;  // of a component

  // What the stream does not have is 0.
  Samples(TDecodeData& record, int32_t expectedComponents)
      : width(static_cast<uint32_t>(record.width)), height(static_cast<uint32_t>(record.height)) {
    const auto pixel = static_cast<uint32_t>(record.bitsPerPixel);
    // An image codec knows better how many there are.
    const bool isPhoto = record.currentFilter == dfDCTDecode || record.currentFilter == dfJPXDecode;
    components = isPhoto ? std::max(pixel / 8, 1u) : static_cast<size_t>(expectedComponents);
    // Fewer bits than components would make the bits of a component 0.
    if (components == 0 || pixel < components) throw CDrvException(kInvalidColorSpace);
    bits = pixel / static_cast<uint32_t>(components);
    // Leaves 1, 2, 4, 8 and 16 bits.
    if (!std::has_single_bit(bits) || bits > 16) throw CDrvException(kWrongColorCount);

    // The available size is taken before the data is moved out of the record. If 100 bytes are
    // needed and 60 are there, bytes 60 to 99 are cleared; data that is too long is cut by the
    // resize.
    const size_t size = pixelBytes(width, height, pixel), available = std::min(size, record.data.size());
    data = record.OwnsData() ? std::move(record.ownedData) : Bytes(record.data.first(available));
    data.resize(size);
    std::memset(data.data() + available, 0, size - available);
  }

  // Makes one byte of each sample, from fewer bits as well as from 16. scale needs this form,
  // since it looks up whole bytes.
  void unpack() {
    data = UnpackSamples(data, width * components, height, bits);
    bits = 8;
  }
  // Needs a range for each component. A table of all 256 values is worked out once per component,
  // then applied to every sample of it by stepping over the others.
  void scale(std::span<const SampleRange> ranges) {
    for (size_t component = 0; component < components; ++component) {
      std::array<uint8_t, 256> table;
      for (size_t i = 0; i < table.size(); ++i) table[i] = ranges[component].ByteOf(static_cast<uint8_t>(i));
      for (size_t at = component; at < data.size(); at += components) data[at] = table[data[at]];
    }
  }
  // Works on one byte per sample, and the number of components may change: afterwards it is that
  // of the target.
  void convert(const IPDFColorSpace& space, ColorTarget target) {
    const ColorRows rows(space, target);
    Bytes converted(pixelBytes(width, height, static_cast<uint32_t>(8 * rows.GetNumOutputs())));
    rows.Convert(data, {converted.data(), converted.size()});
    data = std::move(converted);
    components = rows.GetNumOutputs();
  }
};

}  // namespace

void CPDFImage::loadData() { throwIfFailed(swapped_.Load(encoded)); }

void CPDFImage::FillImageInfo(TPDFImage& info, uint32_t flags) {
  loadData();
  // The caller has set this one before the call, so it must survive the reset of the record.
  const bool isInline = info.InlineImage;
  info = TPDFImage();
  info.InlineImage = isInline;
  info.Image = this;
  info.Width = buffer.width;
  info.Height = buffer.height;
  info.Interpolate = interpolate;
  info.Intent = intent;
  info.SMaskInData = sMaskInData;
  info.OC = optionalContent;
  // A colour key goes before a mask image, as in writing /Mask.
  info.MaskImage = colorKey.empty() ? mask : nullptr;
  info.SoftMask = softMask;
  info.Transparent = hasTransparentColor || mask || !colorKey.empty();
  if (metadata) {
    info.Metadata = metadata->GetBuffer();
    info.MetadataSize = static_cast<size_t>(metadata->GetMemSize());
  }
  // The record points into these members, so pointers from an earlier call end here.
  infoColors_.clear();
  infoColorKey_.clear();
  decoded_ = {};
  partlyDecoded_.clear();
  if (isDictionary) {
    describeDictionary(info);
  } else {
    describePicture(info);
  }
  if (const auto* indexed = dynamic_cast<const CIndexedColorSpace*>(colorSpace)) {
    // The order matters: decodedColors reads the size of an entry from this kind, and the depth
    // and MinIsWhite from the description above.
    info.ColorSpace = kindOf(indexed->GetDeviceComponents());
    infoColors_ = decodedColors(colorsOf(*indexed), decode, info);
  }
  // Taken only now that the key is complete, because adding values can move the memory of the
  // vector.
  info.ColorMask = infoColorKey_.empty() ? nullptr : infoColorKey_.data();
  // Rounds up to whole bytes: 10 pixels of one bit take 2. The 64-bit product does not overflow
  // for wide images.
  info.ScanLineLength = (uint64_t{info.BitsPerPixel} * info.Width + 7) / 8;
  decodeFor(info, flags);
}

void CPDFImage::describeDictionary(TPDFImage& info) {
  info.NumComponents = 1;
  info.ColorSpace = esDeviceGray;
  info.BitsPerPixel = buffer.bitsPerPixel;
  if (colorSpace) {
    info.NumComponents = static_cast<int32_t>(colorSpace->GetNumComponents());
    info.ColorSpace = colorSpace->GetKind();
    // buffer holds the bits of a component here, not of a pixel: 8 bits and 3 components make 24.
    info.BitsPerPixel *= static_cast<uint32_t>(info.NumComponents);
  } else if (hasTransparentColor) {
    info.BitsPerPixel = 1;
  }
  info.MinIsWhite = info.BitsPerPixel == 1 && !decode.empty() && decode[0] > 0.5f;
  // Four components need eight values; a longer key is left out of the record.
  if (colorKey.size() > 8) return;
  for (const int32_t value : colorKey) infoColorKey_.push_back(static_cast<uint8_t>(value));
}

void CPDFImage::describePicture(TPDFImage& info) {
  info.BitsPerPixel = buffer.bitsPerPixel;
  if (colorSpace) {
    info.ColorSpace = colorSpace->GetKind();
    info.NumComponents = static_cast<int32_t>(colorSpace->GetNumComponents());
    return;
  }
  const bool isIndexed = buffer.paletteCount() > 0;
  // A one-bit picture with a palette is no bitmap: its colours come from the table, and inversion
  // is not told for it.
  const bool isBitmap = buffer.bitsPerPixel == 1 && !isIndexed;
  info.ColorSpace = isBitmap ? int32_t{esDeviceGray} : colorKind;
  info.NumComponents = isIndexed ? 1 : static_cast<int32_t>(componentsOf(info.ColorSpace));
  info.MinIsWhite = isBitmap && buffer.inverted;
  infoColors_ = buffer.palette;
  if (isBitmap) return;
  for (const int32_t value : GetColorKey()) infoColorKey_.push_back(static_cast<uint8_t>(value));
}

void CPDFImage::decodeFor(TPDFImage& info, uint32_t flags) {
  TDecodeData record;
  record.data = encoded.Contents();
  // The min keeps the start inside the data when there is less than a header.
  record.data = record.data.subspan(std::min(record.data.size(), static_cast<size_t>(dataStart())));
  record.bitsPerPixel = static_cast<int32_t>(info.BitsPerPixel);
  record.colorKind = info.ColorSpace;
  record.width = static_cast<int32_t>(info.Width);
  record.height = static_cast<int32_t>(info.Height);
  record.minIsWhite = info.MinIsWhite;
  TFilterList coding = isDictionary ? filters : pictureFilters();
  const int64_t result = DecodeFilters(record, flags, coding, false, kDecoders);
  if (result < kInfoOnly) throw CDrvException(static_cast<int32_t>(result));

  info.OrgFilter = record.currentFilter;
  // Pixels are made only if all filters were undone. Otherwise the caller gets the data in front
  // of the filter named in info.Filter, with the colour table to read it by.
  if (result != kInfoOnly && record.stopFilter == dfNone) {
    decodePixels(info, record, flags);
    convertPixels(info, flags);
    return;
  }
  info.Filter = record.stopFilter;
  info.Buffer = record.data.data();
  info.BufSize = record.data.size();
  info.JBIG2Globals = record.jbig2Globals.data();
  info.JBIG2GlobalsSize = record.jbig2Globals.size();
  info.ColorTable = infoColors_.empty() ? nullptr : infoColors_.data();
  info.ColorCount = static_cast<uint32_t>(infoColors_.size() / componentsOf(info.ColorSpace));
  // info.Buffer may point into this memory, so it has to be kept after the record is gone.
  partlyDecoded_ = std::move(record.ownedData);
}

// From the samples of the stream to pixels of a device space.
void CPDFImage::decodePixels(TPDFImage& info, TDecodeData& record, uint32_t flags) {
  // Samples pass through fixed steps: unpack to bytes, undo the complement, apply /Decode, convert
  // the colours. Each step relies on the form the one before leaves, and steps that would change
  // nothing are skipped.
  Samples samples(record, info.NumComponents);
  const bool isIndexed = !infoColors_.empty();
  // If a codec delivers another number of components than the colour space has, the space is
  // ignored and the count alone decides the device kind.
  const bool hasSpace = colorSpace && !isIndexed && samples.components == colorSpace->GetNumComponents();
  std::vector<SampleRange> ranges = hasSpace ? sampleRanges(*colorSpace, decode) : std::vector<SampleRange>();
  // record.minIsWhite already stands for the reversed range, and keeping it here too would invert
  // the samples twice.
  if (hasSpace && info.MinIsWhite) std::swap(ranges[0].first, ranges[0].last);  // told already
  const bool isScaled = std::ranges::any_of(ranges, [](SampleRange range) { return range != SampleRange(); });
  const bool isConverted = hasSpace && needsConversion(*colorSpace);
  const bool needsBytes = samples.components > 1 || isScaled || isConverted;
  // A plain one-bit image stays packed, and its inversion is passed on as a flag below instead of
  // being applied to the bits.
  const bool isBitmap = samples.bits == 1 && !isIndexed && !needsBytes;

  if (samples.bits == 16 || (samples.bits < 8 && needsBytes)) samples.unpack();
  if (!isBitmap && (record.minIsWhite || invertedInks_)) complement(samples.data);
  if (isScaled) samples.scale(ranges);
  if (isConverted) {
    const Conversion* conversion = conversionOf(flags);
    // Converting straight to the wanted target spares a second step: convertPixels then finds the
    // depth it expects.
    samples.convert(*colorSpace, conversion ? conversion->target : ColorTarget::Device);
  }

  // The kind of an indexed image is that of its table and was set in FillImageInfo; the samples
  // are mere indexes with one component.
  if (!isIndexed) info.ColorSpace = kindOf(samples.components);
  const auto bits = static_cast<uint16_t>(samples.bits * samples.components);
  const auto stride = static_cast<int64_t>(rowBytes(samples.width, bits));
  decoded_.Assign(std::move(samples.data), samples.width, samples.height, stride, bits);
  decoded_.inverted = isBitmap && record.minIsWhite;
  decoded_.cmyk = info.ColorSpace == esDeviceCMYK;
  decoded_.palette = infoColors_;
  decoded_.paletteEntrySize = static_cast<uint8_t>(isIndexed ? componentsOf(info.ColorSpace) : 3);
}

void CPDFImage::convertPixels(TPDFImage& info, uint32_t flags) {
  if (const Conversion* conversion = conversionOf(flags)) {
    const bool dithers = conversion->flag == pfDitherImagesToBW, isIndexed = decoded_.paletteCount() > 0;
    // This is the depth that needs no expansion: 24 for RGB, so an 8-bit gray is expanded and a
    // 24-bit image is not. A palette is always resolved. One-bit pixels that are to be dithered
    // may stay as they are.
    const size_t bits = dithers && decoded_.bitsPerPixel == 1 ? 1 : 8 * componentsOf(conversion->kind);
    if (isIndexed || decoded_.bitsPerPixel != bits) ExpandPixels(decoded_, conversion->kind);
    if (dithers) DitherTo1Bit(decoded_);
    info.ColorSpace = conversion->kind;
  }
  // Read from decoded_ after the conversion, which may have changed its size, depth and palette.
  // The pointers are good until decoded_ changes, at the latest with the next FillImageInfo.
  info.Buffer = decoded_.data().data();
  info.BufSize = decoded_.data().size();
  info.BitsPerPixel = decoded_.bitsPerPixel;
  info.Width = decoded_.width;
  info.Height = decoded_.height;
  info.ScanLineLength = static_cast<size_t>(decoded_.stride);
  info.MinIsWhite = decoded_.inverted;
  info.ColorCount = decoded_.paletteCount();
  info.ColorTable = info.ColorCount > 0 ? decoded_.palette.data() : nullptr;
  info.NumComponents = info.ColorCount > 0 ? 1 : static_cast<int32_t>(componentsOf(info.ColorSpace));
}

// ---- fax data --------------------------------------------------------------------------------------------

void CPDFImage::RecodeCCITT() {
  // Files can make masks and alternates refer to each other.
  std::vector<CPDFImage*> images;
  // With null in the set from the start, add passes over missing masks, and each image is handled
  // once even in a circle.
  std::unordered_set<const CPDFImage*> seen = {nullptr};
  const auto add = [&](CPDFImage* image) {
    if (seen.insert(image).second) images.push_back(image);
  };
  add(this);
  while (!images.empty()) {
    CPDFImage& image = *images.back();
    images.pop_back();
    const auto isFax = [](const TFilterEntry& entry) { return entry.filter == dfCCITTFaxDecode; };
    // Only imported images are recoded; the filters of a picture follow from its compression
    // instead of this list.
    if (image.isDictionary && std::any_of(image.filters.begin(), image.filters.end(), isFax)) {
      image.RecodeToFlate();
    }
    add(image.mask);
    add(image.softMask);
    for (CPDFImage* alternate : image.alternates) add(alternate);
  }
}

void CPDFImage::RecodeToFlate() {
  loadData();
  TDecodeData record;
  record.data = encoded.Contents();
  // The depth of a pixel is needed here, while buffer has that of a component; an image mask has
  // no colour space and counts as one.
  record.bitsPerPixel =
      buffer.bitsPerPixel * static_cast<int32_t>(colorSpace ? colorSpace->GetNumComponents() : 1);
  record.width = static_cast<int32_t>(buffer.width);
  record.height = static_cast<int32_t>(buffer.height);
  throwIfFailed(DecodeFilters(record, 0, filters, false, kDecoders));
  // A filter that was not undone would leave encoded data, which must not be packed as if it were
  // rows.
  if (record.stopFilter != dfNone) throw CDrvException(kUnknownError);
  // Flate has no parameter like /BlackIs1, so the inversion goes into the bits themselves.
  if (record.minIsWhite) complement(record.ownedData);
  encoded.AttachBuffer(std::move(record.ownedData));
  throwIfFailed(encoded.Compress(1, true));
  // Replaces the whole list, since all former filters are undone and their parameters no longer
  // describe the data.
  filters = {{dfFlateDecode}};
}

}  // namespace Vidudi
