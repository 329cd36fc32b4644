// CPDFImage: an image XObject.
//
// It comes either from a picture, which it converts and compresses for a colour space:
//
//   auto image = std::make_unique<CPDFImage>(settings);
//   image->CreateResName("IM", names);
//   image->LoadFromStream(file, 1, {.width = 200, .height = 0}, {.kind = esDeviceRGB});
//
// or from a PDF (isDictionary): the importer sets the members and puts the data into `encoded`, and all of it
// is written again as it was. Loading throws CDrvException; an image that failed is good for nothing.
//
// The document owns its images, colour spaces and masks. The data may wait in the document's swap file.
#pragma once

#include <array>
#include <cstdint>
#include <memory>
#include <vector>

#include "foundation/filters/filters.h"
#include "images/formats/image_raw.h"
#include "images/image.h"
#include "objects/color/color_space.h"
#include "objects/core/key_writer.h"
#include "objects/core/stream_object.h"
#include "objects/image/image_color_spaces.h"
#include "objects/image/image_store.h"
#include "objects/page/page_swap.h"
#include "public/constants.h"
#include "public/records/images.h"

namespace Vidudi {

// Where the colours of a picture go.
struct ImageTarget {
  int32_t kind = esDeviceRGB;
  IPDFColorSpace* space = nullptr;  // null for the device spaces
  // Not null: never mind the above, the picture keeps the colour space of its file. The transparent colour of
  // the settings is RGB then.
  ImageColorSpaces* ownSpaces = nullptr;
  bool ignoresProfiles = false;  // with ownSpaces, of files
};

class CPDFImage : public DEDIRO::CBaseResource, public DEDIRO::CImage {
 public:
  // The data of a picture goes into the swap file or the store of the document, if it has them.
  explicit CPDFImage(const DEDIRO::ImageSettings& settings = {}, TSwapFile* swapFile = nullptr,
                     ImageStore* store = nullptr);

  // A JPEG that need not change is copied, not decoded.
  void LoadFromStream(DEDIRO::CStream& stream, int32_t index, const DEDIRO::PlacedSize& size,
                      const ImageTarget& target);
  void LoadRaw(const DEDIRO::TRawImage& raw, const DEDIRO::PlacedSize& size, const ImageTarget& target);
  void LoadFromDIBRecord(const DEDIRO::TEMFBitmap& record, double resolution, int32_t kind,
                         const DEDIRO::TCropRect* crop);

  // Where this image of one bit is 1, the other one is not painted. The grays of a deeper one are opacities.
  void SetMaskOf(CPDFImage& image);

  int32_t WriteObject(ObjectWriter& writer) override;
  void VisitParts(const PartVisitor& visit) override;

  // For those who read page content (public/records/images.h). Throws CDrvException.
  void FillImageInfo(TPDFImage& info, uint32_t flags);
  // The pixels of the last FillImageInfo; without any when they were not decoded.
  DEDIRO::TImageBuffer& GetDecoded() { return decoded_; }
  // Some standards have no fax data: packs that of this image and of its masks and alternates anew.
  void RecodeCCITT();

  IPDFColorSpace* colorSpace = nullptr;  // null for the device spaces of a picture, and for image masks
  CPDFImage* mask = nullptr;
  DEDIRO::CBaseObject* optionalContent = nullptr;
  int32_t structParent = -1;

  // Only of images from a PDF. `buffer` has their size and the bits of a component, hasTransparentColor says
  // that it is an image mask.
  bool isDictionary = false;
  DEDIRO::TFilterList filters;
  std::vector<float> decode;
  std::vector<int32_t> colorKey;
  std::vector<float> matte;
  int32_t intent = riNone;
  bool interpolate = false;
  int32_t sMaskInData = kNoSMaskInData;
  CPDFImage* softMask = nullptr;
  CPDFStreamObj* metadata = nullptr;
  std::vector<CPDFImage*> alternates;
  bool isDefaultForPrinting = false;  // as an alternate

  static constexpr int32_t kNoSMaskInData = 0x7FFFFFFF;

  void SetImageSize(uint32_t width, uint32_t height, uint16_t bitsPerComponent);
  // The data may go to the swap file. Throws CDrvException.
  void SetImportedData(DEDIRO::Bytes data, DEDIRO::TFilterList dataFilters);
  // Forgets the data and what tells how to read it.
  void ClearFilters();

 private:
  // Loading (load.cpp).
  bool copyJPEG(DEDIRO::IDecoder& decoder, DEDIRO::CStream& stream, int32_t index,
                const DEDIRO::PlacedSize& size, const ImageTarget& target);
  bool copyPNG(DEDIRO::IDecoder& decoder, DEDIRO::CStream& stream, const DEDIRO::PlacedSize& size,
               const ImageTarget& target);
  void chooseColors(DEDIRO::IDecoder& decoder, const ImageTarget& target);
  bool takeProfile(DEDIRO::CStream& profile, bool isLab, ImageColorSpaces& spaces);
  void encode();
  void makeMask();
  void EncodeForColorSpace();
  void putAway();

  // Writing.
  void writePictureKeys(KeyWriter& keys);
  void writeDeviceColors(KeyWriter& keys);
  int32_t writeDictionaryKeys(KeyWriter& keys);
  bool isFax() const;
  int64_t dataStart() const;
  // How the data of a picture is encoded.
  DEDIRO::TFilterList pictureFilters() const;
  DEDIRO::TDecodeParms rowFilters() const;

  // Describing (image_info.cpp).
  void loadData();
  void describeDictionary(TPDFImage& info);
  void describePicture(TPDFImage& info);
  void decodeFor(TPDFImage& info, uint32_t flags);
  void decodePixels(TPDFImage& info, DEDIRO::TDecodeData& record, uint32_t flags);
  void convertPixels(TPDFImage& info, uint32_t flags);
  void RecodeToFlate();

  SwappedData swapped_;
  ImageStore* const store_;
  ImageStore::Hold stored_;    // the memory of `encoded`, if it is the store's
  bool isCopied_ = false;      // the data are those of the file
  bool invertedInks_ = false;  // a copied JPEG whose values are the complements
  bool isMask_ = false;
  std::unique_ptr<CPDFImage> ownMask_;  // of the transparent pixels

  DEDIRO::TImageBuffer decoded_;
  DEDIRO::Bytes partlyDecoded_;        // data in front of a filter that nobody asked to undo
  std::vector<uint8_t> infoColors_;    // ColorTable
  std::vector<uint8_t> infoColorKey_;  // ColorMask
};

}  // namespace Vidudi
