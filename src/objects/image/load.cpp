// From a picture to the data of an image XObject: which colour space it gets, and what that asks of its
// pixels.
#include <algorithm>
#include <utility>

#include "images/formats/image_dib.h"
#include "images/formats/jpeg/jpeg.h"
#include "images/formats/png/png.h"
#include "images/pixels/key_color.h"
#include "images/pixels/resample.h"
#include "images/pixels/samples.h"
#include "images/row_filters.h"
#include "objects/color/icc_header.h"
#include "objects/color/sample_ranges.h"
#include "objects/image/image.h"

namespace Vidudi {

using namespace DEDIRO;

namespace {

constexpr CBaseCIEColorSpace::Triple kD50 = {0.9642f, 1, 0.8249f};

// One bit with a palette is not a bitmap here: its two values are indexes and take the path of the
// palettes.
bool isBitmap(const TImageBuffer& image) { return image.bitsPerPixel == 1 && image.paletteCount() == 0; }

// Of the colours, not of the indexes.
size_t componentsOf(const TImageBuffer& image) {
  if (image.paletteCount() > 0) return image.paletteEntrySize;
  if (image.bitsPerPixel <= 8) return 1;
  return image.bitsPerPixel == 32 && image.cmyk ? 4 : 3;
}

int32_t deviceKind(size_t components) {
  return components == 3 ? esDeviceRGB : components == 4 ? esDeviceCMYK : esDeviceGray;
}

CLabColorSpace::Range rangeOf(IDecoder& decoder) {
  const LabRange& r = decoder.Range();
  return {static_cast<float>(r.aMin), static_cast<float>(r.aMax), static_cast<float>(r.bMin),
          static_cast<float>(r.bMax)};
}

// The samples fill the range of their file. None is needed when that is the range of the space.
std::vector<float> labDecode(const CLabColorSpace::Range& range, const IPDFColorSpace& space) {
  // Throws std::bad_cast for a space of another class, so callers must have made sure of esLab
  // first.
  if (dynamic_cast<const CLabColorSpace&>(space).range == range) return {};
  // Pairs of lowest and highest value for L, a and b. A file with a and b from -128 to 127 in a
  // space of -100 to 100 yields {0, 100, -128, 127, -128, 127}.
  return {0, 100, range[0], range[1], range[2], range[3]};
}

// Values that say how much ink there is, where those of the picture say how much light.
bool countsInk(const IPDFColorSpace& space) {
  // A DeviceN space of four components is left out because its pixels come as CMYK, which counts
  // ink already.
  return space.GetKind() == esSeparation || (space.GetKind() == esDeviceN && space.GetNumComponents() <= 3);
}

// Whether the pixels mean something in the space.
bool fits(const TImageBuffer& image, const IPDFColorSpace& space) {
  const size_t components = space.GetNumComponents();
  switch (space.GetKind()) {
    case esCalGray:
    case esSeparation:
      return image.isGray() || isBitmap(image);
    case esLab:
      return image.bitsPerPixel == 24;
    case esIndexed:
      return image.bitsPerPixel <= 8;
    case esDeviceN:
      return components == 1 || components == 3 || components == 4;
    case esCalRGB:
    case esICCBased:
      // A one-component space accepts palettes of other colours too, since EncodeForColorSpace
      // expands them to gray first.
      return componentsOf(image) == components || (components == 1 && image.bitsPerPixel <= 8);
    default:
      return false;
  }
}

// A JPEG has the right values for the target already.
bool canCopy(const TImageBuffer& image, const ImageTarget& target) {
  // Gray of 8 bits gives 1, RGB 3, CMYK 4. Two components, or more than four, match no device
  // space.
  const size_t components = image.bitsPerPixel / 8;
  if (components == 2 || components > 4) return false;
  if (target.ownSpaces) return true;
  switch (target.kind) {
    case esDeviceRGB:
    case esDeviceCMYK:
    case esDeviceGray:
      return deviceKind(components) == target.kind;
    case esCalGray:
    case esCalRGB:
    case esICCBased:
      return target.space && target.space->GetNumComponents() == components && !holdsLab(*target.space);
    default:
      return false;
  }
}

// The same of a PNG, whose gray stays gray. Indexes keep their palette in RGB; bitmaps may be stencils.
bool canCopyRows(const TImageBuffer& image, const ImageTarget& target) {
  if (isBitmap(image)) return false;
  if (image.paletteCount() > 0) return target.kind == esDeviceRGB && !target.ownSpaces;
  // Gray rows may be copied even for an RGB target as long as no space is given; encode then sets
  // the kind to gray.
  return (image.isGray() && !target.space) || canCopy(image, target);
}

}  // namespace

void CPDFImage::LoadFromStream(CStream& stream, int32_t index, const PlacedSize& size,
                               const ImageTarget& target) {
  colorKind = target.ownSpaces ? int32_t{esDeviceRGB} : target.kind;
  colorSpace = target.ownSpaces ? nullptr : target.space;
  std::unique_ptr<IDecoder> decoder;
  OpenDecoder(stream, decoder, index);
  // A copy that declines may have filled the buffer from the header by then. It leaves isCopied_
  // alone, and that flag is what later tells encode whether the data is ready.
  if (!copyJPEG(*decoder, stream, index, size, target) && !copyPNG(*decoder, stream, size, target))
    Decode(*decoder, stream, index, size);
  // Needs the decoder alive, for its profile and Lab range, and must precede encode, which goes by
  // colorSpace and colorKind.
  chooseColors(*decoder, target);
  decoder.reset();
  encode();
}

bool CPDFImage::copyJPEG(IDecoder& decoder, CStream& stream, int32_t index, const PlacedSize& size,
                         const ImageTarget& target) {
  if (decoder.GetFormat() != ifJPEG || settings().jpegQuality < 0) return false;
  throwIfFailed(decoder.ReadHeader(stream, index));
  buffer = decoder.TakeImage();
  setSource(size);
  // The header has told size and depth, enough to decide. Resampling needs pixels, and a wrong
  // component count would need conversion, so both leave the picture to Decode.
  if (resampleSize() || !canCopy(buffer, target)) return false;
  throwIfFailed(TransferJPEGCoefficients(decoder, stream, encoded));
  isCopied_ = true;
  invertedInks_ = decoder.StoresInvertedCMYK();
  compression = cfJPEG;
  return true;
}

bool CPDFImage::copyPNG(IDecoder& decoder, CStream& stream, const PlacedSize& size,
                        const ImageTarget& target) {
  auto* png = dynamic_cast<CPNGDecoder*>(&decoder);
  if (!png || png->ReadHeader(stream, 1) < 0) return false;
  buffer = png->TakeImage();
  setSource(size);
  if (resampleSize() || !canCopyRows(buffer, target) || EffectiveFilter(buffer, compression) != cfFlate)
    return false;
  if (hasTransparentColor && IsRepeated(buffer, colorKind, transparentColor)) return false;
  if (!png->CopyRows(stream, encoded)) return false;
  buffer = png->TakeImage();
  isCopied_ = true;
  compression = kFlateOfFilteredRows;
  return true;
}

void CPDFImage::chooseColors(IDecoder& decoder, const ImageTarget& target) {
  if (!target.ownSpaces) {
    const bool wantsLab = colorSpace && holdsLab(*colorSpace);
    if (!decoder.IsLab()) {
      // A bitmap for a Lab profile may still become a stencil, which needs no space. If it has no
      // transparent colour, fits refuses it later with the same error, as one component does not
      // match three.
      const bool canBeStencil = isBitmap(buffer) && colorKind == esICCBased;
      if (wantsLab && !canBeStencil) throw CDrvException(kInvalidBaseColorSpace);
    } else if (colorKind == esLab) {
      decode = labDecode(rangeOf(decoder), *colorSpace);
    } else if (colorKind != esICCBased) {
      ConvertLabToRGB(buffer.writableData(), decoder.Range());
    } else if (!wantsLab) {
      throw CDrvException(kInvalidBaseColorSpace);
    }
    return;
  }
  // The order is the preference: profile, Lab range, plain device space. A profile that
  // takeProfile declines falls through to the others.
  if (!target.ignoresProfiles && decoder.HasData() &&
      takeProfile(decoder.GetStream(), decoder.IsLab(), *target.ownSpaces)) {
    return;
  }
  if (decoder.IsLab()) {
    colorSpace = &target.ownSpaces->FindLabColorSpace(kD50, rangeOf(decoder));
    colorKind = esLab;
    return;
  }
  colorKind = deviceKind(componentsOf(buffer));
  if (transparentColor != NO_COLOR) transparentColor = RGBToColorSpace(transparentColor, colorKind);
}

// Files carry profiles that are damaged or made for other pixels. The picture then does without.
bool CPDFImage::takeProfile(CStream& profile, bool isLab, ImageColorSpaces& spaces) {
  TICCProfileInfo info;
  if (CheckICCProfileHeader(info, profile) < 0) return false;
  // Compares colours, not indexes: an 8-bit picture with an RGB palette wants a profile of three
  // components.
  if (info.components != componentsOf(buffer) || (info.colorKind == esLab) != isLab) return false;
  const int32_t handle = spaces.CreateICCColorSpaceObj(profile);
  // A picture that the document's standard forbids is refused; the document goes on.
  if (handle == kICCVersionUnsupported) throw CDrvException(withType(E_FILE_ERROR, kICCVersionUnsupported));
  // Has to be tested before the general case below, which would drop the profile and carry on.
  if (handle == kOutOfMemory) throw CDrvException(handle);
  if (handle < 0) return false;
  colorSpace = &spaces[handle];
  colorKind = esICCBased;
  return true;
}

void CPDFImage::LoadRaw(const TRawImage& raw, const PlacedSize& size, const ImageTarget& target) {
  colorKind = target.kind;
  colorSpace = target.space;
  TakeRaw(raw, size);
  if (colorSpace) {
    const size_t bits = raw.bitsPerPixel;
    // Raw pixels are not converted to fit, so the depth must match exactly: three components ask
    // for 24 bits. One bit passes for a Separation only.
    const bool isFitting =
        bits == 8 * colorSpace->GetNumComponents() || (colorKind == esSeparation && bits == 1);
    if (!isFitting) throw CDrvException(kColorDepthUnsupported);
  }
  encode();
}

void CPDFImage::LoadFromDIBRecord(const TEMFBitmap& record, double resolution, int32_t kind,
                                  const TCropRect* crop) {
  CImage::LoadFromDIBRecord(record, resolution, kind, crop);
  putAway();
}

void CPDFImage::encode() {
  if (isCopied_) {
    if (buffer.isGray() && !colorSpace) setGray();
  } else if (colorSpace) {
    EncodeForColorSpace();
  } else {
    Compress();
  }
  putAway();
}

void CPDFImage::EncodeForColorSpace() {
  if (isBitmap(buffer) && hasTransparentColor && colorKind != esLab) {  // a stencil has no colours
    colorSpace = nullptr;
    colorKind = esDeviceGray;
    return Compress();
  }
  if (!fits(buffer, *colorSpace)) throw CDrvException(kInvalidBaseColorSpace);

  // Must come while the pixels are still indexes; expanding them below would leave nothing to
  // compare transparentIndex with.
  if (transparentIndex >= 0) takeTransparentPixels();
  const size_t components = colorSpace->GetNumComponents();
  const int32_t device = deviceKind(components);
  if (colorKind == esIndexed) {  // the indexes must stay what they are
    buffer.palette.clear();
    compression = cfFlate;
    NormalizeRows(buffer);
  } else {
    if (buffer.paletteCount() > 0 || componentsOf(buffer) != components) ExpandPixels(buffer, device);
    NormalizeRows(buffer);
    // Inverts when exactly one side holds. An inverted bitmap in a Separation space counts ink
    // already and stays; the same bitmap in CalGray is inverted, as is a plain gray picture in a
    // Separation.
    if (countsInk(*colorSpace) != (isBitmap(buffer) && buffer.inverted)) InvertPixels(buffer);
    buffer.inverted = false;
    if (resampleSize() && !holdsLab(*colorSpace)) {
      Resample(buffer, resampleSize()->width, resampleSize()->height, device);
    }
  }
  CompressImage(buffer, encoded, device, compression, settings().compressionLevel, jpegQuality());
}

void CPDFImage::makeMask() {
  if (!transparentPixels.hasPixels()) return;
  ownMask_ = std::make_unique<CPDFImage>(ImageSettings{.compression = cfFlate, .useTransparency = false});
  // Empties transparentPixels, so a second call finds nothing and leaves the mask as it is.
  ownMask_->buffer = std::exchange(transparentPixels, {});
  ownMask_->colorKind = esDeviceGray;
  ownMask_->Compress();
  ownMask_->SetMaskOf(*this);
}

void CPDFImage::putAway() {
  makeMask();
  throwIfFailed(swapped_.SwapOut(encoded));
  // The hold must live as long as the stream, which looks into the block from here on. It stays
  // null for data below 256 KiB, and encoded then keeps its own buffer.
  if (store_) stored_ = store_->Keep(encoded);
  encoded.Shrink();
}

}  // namespace Vidudi
