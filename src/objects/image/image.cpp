/*
 * Keeps the state of an image and writes it as an image XObject with its data. WriteObject brings
 * the data back from the swap file, writes the keys and ends with the stream. isDictionary chooses
 * the way: the keys of a picture are worked out from its buffer, compression and colours, those of
 * an imported image come from the members as they were set. SetImportedData sets that flag, and it
 * also decides which filters are named, so flag, filters and data have to change together.
 */
#include "objects/image/image.h"

#include <algorithm>
#include <iterator>
#include <string_view>
#include <utility>

#include "foundation/text/chars.h"
#include "images/row_filters.h"
#include "objects/core/standard_names.h"
#include "objects/core/stream_filters.h"

namespace Vidudi {

using namespace DEDIRO;

CPDFImage::CPDFImage(const ImageSettings& settings, TSwapFile* swapFile, ImageStore* store)
    : CBaseResource(ResourceKind::Image), CImage(settings), store_(store) {
  swapped_.SetSwapFile(swapFile);
}

void CPDFImage::SetMaskOf(CPDFImage& image) {
  // A gray buffer is accepted before the depth is looked at; whatever else comes must have one
  // bit, and the exception leaves both images unchanged.
  if (buffer.isGray()) {
    image.softMask = this;
    return;
  }
  if (buffer.bitsPerPixel != 1) throw CDrvException(kColorDepthUnsupported);
  isMask_ = true;
  image.mask = this;
}

void CPDFImage::SetImageSize(uint32_t width, uint32_t height, uint16_t bitsPerComponent) {
  buffer.Free();
  buffer.width = width;
  buffer.height = height;
  buffer.bitsPerPixel = bitsPerComponent;
  // For an imported image this flag means an image mask, which has one bit, so a deeper image must
  // lose it.
  if (bitsPerComponent > 1) hasTransparentColor = false;
}

void CPDFImage::SetImportedData(Bytes data, TFilterList dataFilters) {
  isDictionary = true;
  filters = std::move(dataFilters);
  encoded.AttachBuffer(std::move(data));
  throwIfFailed(swapped_.SwapOut(encoded));
}

void CPDFImage::ClearFilters() {
  filters.clear();
  encoded.Close();
  decode.clear();
  interpolate = false;
}

// The references are the use of what they lead to.
void CPDFImage::VisitParts(const PartVisitor& visit) {
  const auto use = [&](CPDFImage* image) {
    if (image) image->SetInUse();
    visit(image);
  };
  IPDFColorSpace::VisitSpace(visit, colorSpace);
  visit(optionalContent);
  use(mask);
  use(softMask);
  visit(metadata);
  for (CPDFImage* alternate : alternates) use(alternate);
  for (const TFilterEntry& entry : filters) {
    if (entry.parms) visit(entry.parms->jbig2GlobalsObject);
  }
}

bool CPDFImage::isFax() const {
  return !isDictionary && (compression == cfCCITT3 || compression == cfCCITT4);
}

// The encoder puts a header in front of the fax data that is no part of a PDF stream; writing and
// decoding both start behind it.
int64_t CPDFImage::dataStart() const { return isFax() ? CCCITTFaxEncoder::kHeaderSize : 0; }

// Each row tells the filter that it went through.
TDecodeParms CPDFImage::rowFilters() const {
  constexpr uint32_t kOwnOfEachRow = 15;
  TDecodeParms parms;
  // 24 bits give 3 colours of 8 bits and 4 bits give one colour of 4, so colours times bits is
  // again the size of a pixel.
  parms.predictor = kOwnOfEachRow;
  parms.colors = buffer.bitsPerPixel < 24 ? 1 : buffer.bitsPerPixel / 8;
  parms.bitsPerComponent = buffer.bitsPerPixel / parms.colors;
  parms.columns = buffer.width;
  return parms;
}

TFilterList CPDFImage::pictureFilters() const {
  switch (compression) {
    case cfJPEG:
      return {{dfDCTDecode}};
    case cfJP2K:
      return {{dfJPXDecode}};
    case cfCCITT3:
    case cfCCITT4: {
      TDecodeParms parms;
      // A K of 0 stands for one-dimensional Group 3 coding, a negative one for Group 4.
      parms.k = compression == cfCCITT3 ? 0 : -1;
      parms.columns = buffer.width;
      parms.blackIs1 = true;
      if (compression == cfCCITT3) {  // it has no code for its end
        parms.endOfBlock = false;
        parms.rows = buffer.height;
      }
      return {{dfCCITTFaxDecode, parms}};
    }
    case kFlateOfFilteredRows:
      return {{dfFlateDecode, rowFilters()}};
    default:
      return {{dfFlateDecode}};
  }
}

int32_t CPDFImage::WriteObject(ObjectWriter& writer) {
  if (const int32_t code = swapped_.Load(encoded); code < 0) return code;
  // Fax data no longer than its header holds no rows. Like a failed load, this returns before the
  // object is begun.
  if (isFax() && encoded.GetMemSize() <= dataStart()) return kCompressFailed;
  ObjectDict object(writer, GetNumber());
  object.Name("/Type", "/XObject");
  object.Name("/Subtype", "/Image");
  object.Int("/Width", buffer.width);
  object.Int("/Height", buffer.height);
  if (!isDictionary) writePictureKeys(object);
  // Both cases give a temporary list, the first a copy of filters, and the reference keeps it
  // alive to the end of the function.
  const TFilterList& coding = isDictionary ? filters : pictureFilters();
  int32_t result = isDictionary ? writeDictionaryKeys(object) : 0;
  // An error does not return here: the object is still ended and the memory released, and then
  // this error is returned instead of the result of the stream.
  if (result == 0) result = WriteFilterAndDecodeParms(object, coding);
  const bool isPlain = coding.empty();
  const int32_t written = object.EndWithStream(encoded, {.offset = dataStart(), .compress = isPlain ? 1 : 0});
  // The memory of encoded may belong to the store, so encoded lets go of it before the hold is
  // given up.
  encoded.Close();
  stored_.reset();
  return result < 0 ? result : written;
}

void CPDFImage::writePictureKeys(KeyWriter& keys) {
  if (colorSpace) {
    const size_t components = colorSpace->GetNumComponents();
    keys.Int("/BitsPerComponent", static_cast<int64_t>(buffer.bitsPerPixel / components));
    colorSpace->WriteRef(keys.Raw("/ColorSpace"));
    keys.Reals("/Decode", decode);
  } else {
    writeDeviceColors(keys);
  }
  // Four reversed pairs, one for each ink, undo the complement: a stored 255 is read as 0.
  if (invertedInks_) keys.Ints("/Decode", std::array{1, 0, 1, 0, 1, 0, 1, 0});
  keys.Ref("/Mask", mask);
  keys.Ref("/SMask", softMask);
  keys.Ref("/OC", optionalContent);
  keys.Int("/StructParent", structParent, -1);
}

void CPDFImage::writeDeviceColors(KeyWriter& keys) {
  const uint32_t bits = buffer.bitsPerPixel, colors = buffer.paletteCount();
  keys.Int("/BitsPerComponent", std::min(bits, 8u));
  if (bits == 1 && (isMask_ || colors == 0)) {
    // An image used as /Mask has to be an image mask. A stencil with a mask of its own cannot be
    // one, as PDF allows no /Mask there, and becomes a gray image.
    if (isMask_ || (IsStencil() && !mask)) {
      keys.Bool("/ImageMask", true);
    } else {
      keys.Name("/ColorSpace", kNamedSpaces[esDeviceGray]);
    }
    if (buffer.inverted) keys.Ints("/Decode", std::array{1, 0});
    return;
  }
  if (colors > 0) {
    // Indexed wants the highest index, not the count: 16 colours give 15.
    keys.Raw("/ColorSpace").Printf("[/Indexed%s %u", kNamedSpaces[colorKind].data(), colors - 1);
    keys.writer().WriteString(charsOf(buffer.palette));
    keys.Raw("").Write("]");
  } else {
    keys.Name("/ColorSpace", kNamedSpaces[colorKind]);
  }
  // /Mask holds either an image or a colour key. writePictureKeys adds the image after this call,
  // and a soft mask overrides both.
  if (mask || softMask) return;
  std::vector<int32_t> key = GetColorKey();
  if (invertedInks_) {  // values are compared as they are stored
    for (int32_t& value : key) value = 255 - value;
    // Complementing turns a range round: 10 to 20 becomes 245 and 235, and the swap restores the
    // order of minimum and maximum, 235 to 245.
    for (size_t i = 0; i < key.size(); i += 2) std::swap(key[i], key[i + 1]);
  }
  keys.Ints("/Mask", key);
}

int32_t CPDFImage::writeDictionaryKeys(KeyWriter& keys) {
  keys.Int("/BitsPerComponent", buffer.bitsPerPixel, 0);
  // An image mask has no colour space in PDF, so being a stencil also suppresses /ColorSpace.
  const bool isStencil = hasTransparentColor || isMask_;
  if (colorSpace && !isStencil) colorSpace->WriteRef(keys.Raw("/ColorSpace"));
  keys.Reals("/Decode", decode);
  keys.Bool("/ImageMask", isStencil, false);
  keys.Name("/Intent", kRenderingIntents, intent);
  keys.Bool("/Interpolate", interpolate, false);
  // A colour key consists of pairs, so a shorter list is none and the mask image gets the entry.
  if (colorKey.size() > 1) {
    keys.Ints("/Mask", colorKey);
  } else {
    keys.Ref("/Mask", mask);
  }
  keys.Reals("/Matte", matte);
  keys.Int("/SMaskInData", sMaskInData, kNoSMaskInData);
  keys.Ref("/OC", optionalContent);
  keys.Ref("/SMask", softMask);
  keys.Ref("/Metadata", metadata);
  keys.Int("/StructParent", structParent, -1);
  if (alternates.empty()) return 0;
  CStream& out = keys.Raw("/Alternates[");
  for (const CPDFImage* alternate : alternates) {
    SubDict entry = keys.Dict("");
    entry.Ref("/Image", alternate);
    entry.Bool("/DefaultForPrinting", alternate->isDefaultForPrinting, false);
    entry.Ref("/OC", alternate->optionalContent);
  }
  out.Write("]");
  return out.GetError();
}

}  // namespace Vidudi
