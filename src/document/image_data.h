// The part of a document that has to do with images, and what its images take from the settings.
#pragma once

#include <cstdint>
#include <memory>
#include <optional>

#include "document/image_list.h"
#include "images/encoder.h"
#include "objects/image/image_color_spaces.h"

namespace Vidudi {

// Goes with the document.
struct ImageData {
  ImageStore store;
  ImageList list;

  bool allowResample = true;
  bool useTransparency = true;
  // Without one white is transparent, whatever the colour space.
  struct ChosenColor {
    uint32_t packed;
    const IPDFColorSpace* space;  // that filled when it was chosen
  };
  std::optional<ChosenColor> transparentColor;

  // The image file that CreateImage began. The encoder goes before its stream.
  std::unique_ptr<DEDIRO::CStream> output;
  std::unique_ptr<DEDIRO::IEncoder> encoder;
};

// Holds for all documents.
struct ImagePreferences {
  int32_t compression = cfJPEG;
  int32_t defBitsPerPixel = 24;
  int32_t jpegQuality = 70;
  int32_t resolution = 150;
};

}  // namespace Vidudi
