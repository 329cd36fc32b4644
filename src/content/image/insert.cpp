/*
 * Puts images on the page from files, memory, plain pixels or a handle that already exists. The
 * inserting functions check their input and pack the place, a key for the source and a loader into
 * one ImageInsertion. insertImage first looks for the same source in the same size, then for the
 * same source alone, and runs the loader only when both searches fail. Both it and placeImage end
 * in place, which builds the matrix and hands the image to the content writer. The document's
 * image list is shared by all calls, and the graphics state supplies the fill colour, the colour
 * flags and the direction of the page.
 */
#include "content/image/insert.h"

#include <functional>

#include "content/canvas.h"
#include "content/color/spaces.h"
#include "content/numbers.h"
#include "document/cpdf.h"
#include "document/state/layers.h"
#include "document/state/resources.h"
#include "images/formats/image_raw.h"

namespace Vidudi {

using namespace DEDIRO;

namespace {

// One request to insertImage. The loaders refer to local variables of the functions that create
// them, so a request must not be kept beyond the call.
struct ImageInsertion {
  double x, y;
  double width, height;
  ImageList::Key picture;  // what it is made from
  // Called at most once per insertion, and not at all when the image list already has the source.
  // Failure is reported by an exception.
  std::function<void(CPDFImage&, const PlacedSize&, const ImageTarget&)> load;
  bool isRaw = false;  // plain pixels, which tell of no colour space
};

constexpr uint32_t kMaxPaletteColors = 256;

void setPixelSize(double& width, double& height) {
  // Two zeros ask for the size in pixels, which the rest of the code writes as -1. A single zero
  // stays, because it means that this side follows from the other: 0 and 0 become -1 and -1, but 0
  // and 50 remain.
  if (width == 0 && height == 0) width = height = -1;
}

// A negative length mirrors the image in its place.
void place(Context& context, int32_t handle, Point at, double width, double height) {
  const ImageList& images = context.doc.images.list;
  // Moves the origin to the far edge, from where the negative length leads back. With x = 200 and
  // width = -100 the origin becomes 300, and the mirrored image covers 200 to 300. The value -1 is
  // left out because it stands for the size in pixels.
  if (width < -1) at.x -= width;
  if (height < -1) at.y -= height;
  const bool isTopDown = context.doc.gState.pageCoords == pcTopDown;
  // With y growing downwards the image would stand on its head, so its height is negated and the
  // origin moved to the other edge. For y = 50 and a height of 20 the matrix starts at 70 and runs
  // back to 50.
  const Matrix matrix =
      isTopDown ? Matrix{width, 0, 0, -height, at.x, at.y + height} : Matrix{width, 0, 0, height, at.x, at.y};
  CPDFImage& image = *images.Find(handle);
  PlacedImage* placed = images.FindPlaced(handle);
  // A handle may stand for a placing that shares the pixels of another image. Then the placing is
  // what gets drawn, though the image still tells whether it is a stencil.
  CBaseResource& drawn = placed ? static_cast<CBaseResource&>(*placed) : image;
  using Kind = CContentWriter::ImageKind;
  openWriter(context).PlaceImage(matrix, drawn, image.IsStencil() ? Kind::Stencil : Kind::Picture);
}

std::span<const uint8_t> bytesOf(const void* buffer, size_t size) {
  return {static_cast<const uint8_t*>(buffer), size};
}

uint32_t read32(const uint8_t* p) {
  // The lowest byte comes first: 36 0C 00 00 in hexadecimal gives 0x0C36, or 3126. The last byte
  // is made unsigned before the shift, since 0x80 and above would otherwise reach the sign bit of
  // an int.
  return p[0] | p[1] << 8 | p[2] << 16 | static_cast<uint32_t>(p[3]) << 24;
}

int32_t insertImage(Context& context, const ImageInsertion& insertion) {
  checkNumbers(insertion.x, insertion.y, insertion.width, insertion.height);
  const TGraphicState& state = context.doc.gState;
  const TColorValue& fill = state.fillColor;
  ImageList& images = context.doc.images.list;
  // The resolution grows with the scale of the page's matrix: a setting of 150 at a scale of 2
  // gives 300.
  PlacedSize size = {insertion.width, insertion.height,
                     context.settings.images.resolution * state.matrix.scale()};
  // Has to come before the keys are built, so that 0 by 0 and -1 by -1 count as the same placing.
  setPixelSize(size.width, size.height);

  // Plain pixels are read in the current fill colour space even when the flag is set.
  const bool ownColors = !insertion.isRaw && state.flags & gfUseImageColorSpace;
  const bool noProfiles = state.flags & gfIgnoreICCProfiles;
  // The colour kind decides in which device space the transparent colour is looked up: RGB when
  // the image brings its own colours, otherwise that of the fill colour.
  const ImageSettings settings = imageSettingsOf(context, ownColors ? int32_t{esDeviceRGB} : fill.kind);
  // All that the pixels depend on but for the size.
  const ImageList::Key source =
      ImageKey(insertion.picture, fill.kind, fill.space, ownColors, noProfiles, settings.compression,
               settings.compressionLevel, settings.defBitsPerPixel, settings.jpegQuality,
               settings.allowResample, settings.useTransparency, settings.transparentColor);
  const ImageList::Key placing = ImageKey(source, size.width, size.height, size.resolution);
  // In a document with layers each picture gets a handle of its own: the caller may put it on one of them.
  const bool mayShareHandle = context.doc.layers->Count() == 0;
  // The -1 skips the search for an equal placing, but the pixels can still be shared through
  // FindSource below.
  int32_t handle = mayShareHandle ? images.FindPlacing(placing) : -1;
  if (handle < 0) {
    // The source is known, only the placing is new: it gets another handle, and nothing is loaded.
    if (CPDFImage* same = images.FindSource(source, size)) {
      handle = images.AddPlacing(placing, *same);
    } else {
      auto image =
          std::make_unique<CPDFImage>(settings, context.doc.swapFile.get(), &context.doc.images.store);
      image->CreateResName("IM", context.names);
      ImageColorSpaces spaces(context.doc.colorSpaces, context.names, context.doc.pdfVersion);
      // The list takes the image only after this has returned. If the loader throws, the
      // unique_ptr frees the image and the list has no entry for it. The colour spaces are a local
      // object, lent for the time of loading.
      insertion.load(*image, size, {fill.kind, fill.space, ownColors ? &spaces : nullptr, noProfiles});
      handle = images.Add(placing, source, std::move(image));
    }
  }
  CPDFImage& image = *images.Find(handle);
  image.SetOutputSize(size.width, size.height);
  // The lengths come from the image and not from `size`, which may still hold -1 or 0.
  place(context, handle, {insertion.x, insertion.y}, image.GetOutputWidth(), image.GetOutputHeight());
  return handle;
}

}  // namespace

// The values become part of the source key in insertImage. A new setting that changes the pixels
// must be added to that key as well, or an image loaded with the old value would be reused.
ImageSettings imageSettingsOf(Context& context, int32_t colorKind) {
  const Settings& settings = context.settings;
  const ImageData& images = context.doc.images;
  return {.compression = settings.images.compression,
          .compressionLevel = settings.compressLevel,
          .defBitsPerPixel = settings.images.defBitsPerPixel,
          .jpegQuality = settings.images.jpegQuality,
          .allowResample = images.allowResample,
          .useTransparency = images.useTransparency,
          .transparentColor = transparentColorIn(context, context.doc.resources->DeviceSpace(colorKind))};
}

int32_t insertImageEx(Context& context, double x, double y, double width, double height, const char* path,
                      int32_t index) {
  if (!context.doc.canvas) return kNoOpenPage;
  if (!path || !*path) return kCannotOpenFile;
  // The file is opened inside the loader, so inserting a known source again does not load it a
  // second time.
  const auto load = [&](CPDFImage& image, const PlacedSize& size, const ImageTarget& target) {
    CStream file;
    if (!file.Open(path, "rb")) throw CDrvException(kCannotOpenFile);
    image.LoadFromStream(file, index, size, target);
  };
  const ImageList::Key file = context.doc.images.list.KeyOfFile(path);
  // The index belongs to the key, since two pages of one TIFF are different pictures.
  return insertImage(context, {x, y, width, height, ImageKey(file, index), load});
}

int32_t insertImageFromBuffer(Context& context, double x, double y, double width, double height,
                              const void* buffer, size_t size, int32_t index) {
  if (!context.doc.canvas) return kNoOpenPage;
  if (!buffer) return kNullPointer;
  const auto bytes = bytesOf(buffer, size);
  // Capturing by reference is enough, because insertImage runs the loader before it returns.
  const auto load = [&](CPDFImage& image, const PlacedSize& placed, const ImageTarget& target) {
    CStream stream(1);
    stream.SetBuffer(bytes.data(), std::ssize(bytes));
    image.LoadFromStream(stream, index, placed, target);
  };
  return insertImage(context, {x, y, width, height, ImageKey(index, bytes), load});
}

int32_t placeImage(Context& context, int32_t handle, double x, double y, double width, double height) {
  openWriter(context);
  const CPDFImage* image = context.doc.images.list.Find(handle);
  if (!image) return kInvalidHandle;
  checkNumbers(x, y, width, height);
  setPixelSize(width, height);
  const double pixelWidth = image->GetPlacingWidth(), pixelHeight = image->GetPlacingHeight();
  // Each side is replaced by itself: -1 by 50 gives the width in pixels and a height of 50.
  if (width == -1) width = pixelWidth;
  if (height == -1) height = pixelHeight;
  // A single zero keeps the proportions: for 400 by 200 pixels, 0 by 50 gives a width of 100. As
  // -1 has been replaced by now, 0 by -1 gives the full 400 by 200.
  if (width == 0 && height > 0) {
    width = height / pixelHeight * pixelWidth;
  } else if (height == 0 && width > 0) {
    height = width / pixelWidth * pixelHeight;
  }
  place(context, handle, {x, y}, width, height);
  return 0;
}

int32_t CPDF::InsertImage(double x, double y, double width, double height, const char* path) {
  return InsertImageEx(x, y, width, height, path, 1);
}

int32_t CPDF::InsertImageEx(double x, double y, double width, double height, const char* path,
                            int32_t index) {
  return Guarded("InsertImageEx", insertImageEx, x, y, width, height, path, index);
}

int32_t CPDF::InsertImageFromBuffer(double x, double y, double width, double height, const void* buffer,
                                    size_t size, int32_t index) {
  return Guarded("InsertImageFromBuffer", insertImageFromBuffer, x, y, width, height, buffer, size, index);
}

int32_t CPDF::InsertBMPFromBuffer(double x, double y, double width, double height, const void* buffer,
                                  size_t size) {
  return Guarded("InsertBMPFromBuffer", [&](Context& context) {
    constexpr size_t kSizeEnd = 6;
    const auto* bytes = static_cast<const uint8_t*>(buffer);
    if (!context.doc.canvas) return kNoOpenPage;
    if (!buffer) return kNullPointer;
    // The size is tested first, so that the signature and the four length bytes behind it are
    // there to be read.
    if (size < kSizeEnd || bytes[0] != 'B' || bytes[1] != 'M') return kImageSignatureInvalid;
    if (read32(bytes + 2) > size) return kShortBuffer;
    // From here on the context carries the name of the general function. The checks above still
    // run under the name of this one.
    context.operation = "InsertImageFromBuffer";
    // Passes the length that the header states, not that of the buffer: of 4096 bytes with a
    // stated length of 3126, the last 970 are left out.
    return insertImageFromBuffer(context, x, y, width, height, buffer, read32(bytes + 2), 1);
  });
}

int32_t CPDF::InsertRawImage(const void* buffer, size_t size, uint8_t bitsPerPixel, uint16_t colorCount,
                             int32_t imageWidth, int32_t imageHeight, double x, double y, double width,
                             double height) {
  return Guarded("InsertRawImage", [&](Context& context) -> int32_t {
    if (!buffer) return kNullPointer;
    if (!context.doc.canvas) return kNoOpenPage;
    if (bitsPerPixel < 1 || bitsPerPixel > 32) return kBitsOutOfRange;
    if (imageWidth == 0 || imageHeight == 0) return kInvalidValue;
    // The limit holds for depths of 2 to 15 bits only; at other depths the colour count is not
    // checked here.
    if (bitsPerPixel >= 2 && bitsPerPixel <= 15 && colorCount > kMaxPaletteColors) return kWrongColorCount;
    const TRawImage raw = {bytesOf(buffer, size), bitsPerPixel, colorCount, imageWidth, imageHeight};
    if (size < raw.size()) return kShortBuffer;
    const auto load = [&](CPDFImage& image, const PlacedSize& placed, const ImageTarget& target) {
      image.LoadRaw(raw, placed, target);
    };
    // Only the bytes that the picture needs enter the key, so surplus bytes at the end of a buffer
    // do not matter. first() requires that there are that many, which the size check above
    // ensures.
    const ImageList::Key picture =
        ImageKey(bitsPerPixel, colorCount, imageWidth, imageHeight, raw.bytes.first(raw.size()));
    return insertImage(context, {x, y, width, height, picture, load, true});
  });
}

int32_t CPDF::PlaceImage(int32_t handle, double x, double y, double width, double height) {
  return Guarded("PlaceImage", placeImage, handle, x, y, width, height);
}

int32_t CPDF::GetImageWidth(int32_t handle) {
  return Guarded("GetImageWidth", [&](Context& context) {
    const CPDFImage* image = context.doc.images.list.Find(handle);
    return image ? static_cast<int32_t>(image->GetWidth()) : kInvalidHandle;
  });
}
int32_t CPDF::GetImageHeight(int32_t handle) {
  return Guarded("GetImageHeight", [&](Context& context) {
    const CPDFImage* image = context.doc.images.list.Find(handle);
    return image ? static_cast<int32_t>(image->GetHeight()) : kInvalidHandle;
  });
}

double CPDF::CalcWidthHeight(double originalWidth, double originalHeight, double width, double height) {
  // Written as a negation so that NaN is refused along with zero and negative sizes.
  if (!(originalWidth > 0) || !(originalHeight > 0)) return -1;
  // Exactly one side must be 0, and it is calculated from the other: 400 by 200 with a width of
  // 100 and a height of 0 gives 50. If both or neither are 0, the answer is -1.
  if (width == 0 && height != 0) return height / originalHeight * originalWidth;
  if (height == 0 && width != 0) return width / originalWidth * originalHeight;
  return -1;
}

int32_t CPDF::InsertBMPFromHandle(double, double, double, double, intptr_t) {
  return Guarded("InsertBMPFromHandle", [&](Context&) { return kWindowsOnly; });
}

}  // namespace Vidudi
