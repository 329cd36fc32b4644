// Fonts, graphics states and images as the callbacks of a parse receive them.
#pragma once

#include <cstdint>
#include <string>
#include <utility>
#include <vector>

#include "objects/graphics/ext_gstate.h"
#include "objects/image/image.h"
#include "pdffonts/font.h"
#include "public/records/interpreter.h"

namespace Vidudi {

struct FontDescription {
  std::string name;
  uint32_t style = 0;
  bool isEmbedded = false;
};
FontDescription describeFont(const DRV_FONT::IFont& font);

// Points into the state.
TPDFExtGState2 describeExtGState(const CPDFExtGState& state);

// Owns the bytes that the record points to, so that they outlast whatever a callback does with the document.
class ImageDescription {
 public:
  // Throws CDrvException.
  ImageDescription(CPDFImage& image, uint32_t flags);
  ImageDescription(const ImageDescription&) = delete;
  ImageDescription& operator=(const ImageDescription&) = delete;

  TPDFImage record;

 private:
  // A callback may have the same image described again. Afterwards the image has the first pixels back.
  class OuterPixels {
   public:
    explicit OuterPixels(CPDFImage& image) : image_(image), pixels_(std::exchange(image.GetDecoded(), {})) {}
    ~OuterPixels() { image_.GetDecoded() = std::move(pixels_); }

   private:
    CPDFImage& image_;
    DEDIRO::TImageBuffer pixels_;
  };

  void keep(const uint8_t*& bytes, size_t size);

  OuterPixels outer_;
  std::vector<DEDIRO::Bytes> kept_;
};

}  // namespace Vidudi
