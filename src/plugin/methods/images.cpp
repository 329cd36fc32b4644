// Images: from files, from memory and from pictures of the host.
#include <fcntl.h>
#include <sys/syscall.h>
#include <unistd.h>

#include <algorithm>
#include <span>
#include <vector>

#include "foundation/math/color.h"
#include "plugin/method_table.h"

namespace plugin {

namespace {

// ---- pictures of the host --------------------------------------------------------------------------------

constexpr int32_t kNoPicture = -1;  // 0 is the handle of the first image

// The rows of a picture while it is locked.
class LockedPicture {
 public:
  explicit LockedPicture(HostObject* picture) : picture_(picture) {
    if (!picture || !lockPictureDescription(picture, &description_)) return;
    isLocked_ = true;
    const auto& d = description_;
    isUsable_ = d.kind == kRowTable && d.rows && d.width > 0 && d.height > 0 &&
                std::all_of(d.rows, d.rows + d.height, [](const uint32_t* row) { return row != nullptr; });
  }
  LockedPicture(const LockedPicture&) = delete;
  ~LockedPicture() {
    if (isLocked_) unlockPictureDescription(picture_.get());
  }

  explicit operator bool() const { return isUsable_; }
  int32_t width() const { return description_.width; }
  int32_t height() const { return description_.height; }
  // Blue in the low byte, then green and red.
  uint32_t pixel(int32_t x, int32_t y) const { return description_.rows[y][x] & 0xFFFFFF; }

 private:
  ObjectRef picture_;
  HostPictureDescription description_{};
  bool isLocked_ = false;
  bool isUsable_ = false;
};

template <typename PixelAt>
int32_t insertPixels(IPDF* pdf, const LockedPicture& picture, PixelAt pixelAt, double x, double y,
                     double width, double height) {
  std::vector<uint32_t> pixels;
  pixels.reserve(static_cast<size_t>(picture.width()) * static_cast<size_t>(picture.height()));
  for (int32_t row = 0; row < picture.height(); ++row) {
    for (int32_t column = 0; column < picture.width(); ++column) pixels.push_back(pixelAt(column, row));
  }
  return rbpdfInsertRawImage(pdf, pixels.data(), pixels.size() * 4, 32, 0, picture.width(), -picture.height(),
                             x, y, width, height);
}

constexpr auto insertPicture = [](IPDF* pdf, HostObject* object, double x, double y, double width,
                                  double height) -> int32_t {
  const LockedPicture picture(object);
  if (!picture) return kNoPicture;
  return insertPixels(
      pdf, picture, [&](int32_t column, int32_t row) { return picture.pixel(column, row); }, x, y, width,
      height);
};

// The pixels that the engine will not paint: those of the transparent colour, and what is up to three levels
// darker. It compares them when they have become colours of the fill space.
class TransparentPixels {
 public:
  explicit TransparentPixels(IPDF* pdf) {
    const int32_t space = rbpdfGetColorSpace(pdf);
    const uint32_t color = DEDIRO::ConvertColor(space, Vidudi::esDeviceRGB, rbpdfGetTransparentColor(pdf));
    key_ = (color & 0xFF) << 16 | (color & 0xFF00) | (color >> 16 & 0xFF);
    becomeGray_ = space == Vidudi::esDeviceGray;
  }

  uint32_t key() const { return key_; }
  // The pixel, or one that looks the same and is painted.
  uint32_t Avoid(uint32_t pixel) const {
    if (becomeGray_) pixel = DEDIRO::GrayOfRGB(pixel >> 16, pixel >> 8 & 0xFF, pixel & 0xFF) * kGray;
    if (!has(pixel)) return pixel;
    const uint32_t blue = key_ & 0xFF, other = blue > kTolerance ? blue - kTolerance - 1 : blue + 1;
    return becomeGray_ ? other * kGray : (pixel & 0xFFFF00) | other;
  }

 private:
  static constexpr uint32_t kTolerance = 3;
  static constexpr uint32_t kGray = 0x010101;  // times a level

  bool has(uint32_t pixel) const {
    const auto matches = [&](int shift) {
      return (key_ >> shift & 0xFF) - (pixel >> shift & 0xFF) <= kTolerance;  // unsigned: never when brighter
    };
    return matches(0) && matches(8) && matches(16);
  }

  uint32_t key_;
  bool becomeGray_;
};

// Where the mask is light the picture gets the transparent colour, and nowhere else.
constexpr auto insertMaskedPicture = [](IPDF* pdf, HostObject* object, HostObject* maskObject, double x,
                                        double y, double width, double height) -> int32_t {
  const LockedPicture mask(maskObject), picture(object);
  if (!picture || !mask || picture.width() > mask.width() || picture.height() > mask.height())
    return kNoPicture;
  const TransparentPixels transparent(pdf);
  const auto pixelAt = [&](int32_t column, int32_t row) {
    const bool isMasked = mask.pixel(column, row) >> 16 >= 0x80;
    return isMasked ? transparent.key() : transparent.Avoid(picture.pixel(column, row));
  };
  return insertPixels(pdf, picture, pixelAt, x, y, width, height);
};

constexpr MethodDefinition withFlags(MethodDefinition method, uint32_t flags) {
  method.flags = flags;
  return method;
}

// ---- memory ----------------------------------------------------------------------------------------------

// Reads where there may be no memory: the kernel refuses to copy from there into a pipe.
class MemoryProbe {
 public:
  MemoryProbe() : isOpen_(pipe2(pipe_, O_CLOEXEC) == 0) {}
  MemoryProbe(const MemoryProbe&) = delete;
  ~MemoryProbe() {
    if (!isOpen_) return;
    close(pipe_[0]);
    close(pipe_[1]);
  }

  // For a few bytes. The system call itself, because the sanitizers' write() looks at the memory first.
  bool Copy(uintptr_t address, std::span<uint8_t> to) const {
    return isOpen_ && syscall(SYS_write, pipe_[1], address, to.size()) == std::ssize(to) &&
           read(pipe_[0], to.data(), to.size()) == std::ssize(to);
  }
  // How much of the range there is, by one byte of each page.
  size_t ReadableBytes(uintptr_t address, size_t size) const {
    constexpr size_t kPage = 4096;
    uint8_t byte[1];
    size_t readable = 0;
    while (readable < size && Copy(address + readable, byte))
      readable += kPage - (address + readable) % kPage;
    return std::min(readable, size);
  }

 private:
  int pipe_[2];
  bool isOpen_;
};

// A script has only the address. The file tells its size, which is believed as far as there is memory.
constexpr auto insertBMPFromAddress = [](IPDF* pdf, double x, double y, double width, double height,
                                         uintptr_t address) {
  const MemoryProbe probe;
  const auto* bytes = reinterpret_cast<const uint8_t*>(address);
  uint8_t header[6] = {};
  if (!probe.Copy(address, header)) return rbpdfInsertBMPFromBuffer(pdf, x, y, width, height, bytes, 0);
  if (header[0] != 'B' || header[1] != 'M')
    return rbpdfInsertBMPFromBuffer(pdf, x, y, width, height, header, sizeof header);
  const uint32_t fileSize = header[2] | header[3] << 8 | header[4] << 16 | uint32_t{header[5]} << 24;
  const size_t size = probe.ReadableBytes(address, std::max<size_t>(fileSize, sizeof header));
  return rbpdfInsertBMPFromBuffer(pdf, x, y, width, height, bytes, size);
};

constexpr auto insertRawImage = [](IPDF* pdf, MemoryView pixels, uint8_t bits, uint16_t colorCount,
                                   int32_t imageWidth, int32_t imageHeight, double x, double y, double width,
                                   double height) {
  if (!pixels.data) return -1;
  return rbpdfInsertRawImage(pdf, pixels.data, pixels.size, bits, colorCount, imageWidth, imageHeight, x, y,
                             width, height);
};

const MethodDefinition rows[] = {
    withFlags(METHOD("InsertPicture(pic as picture, mask as picture, PosX as double, PosY as double, "
                     "ScaleWidth as double, ScaleHeight as double) as integer",
                     insertMaskedPicture, Silent, Object, Object),
              kFlag4OnNewHosts),
    withFlags(METHOD("InsertPicture(pic as picture, PosX as double, PosY as double, ScaleWidth as double, "
                     "ScaleHeight as double) as integer",
                     insertPicture, Silent, Object),
              kFlag4OnNewHosts),
    METHOD("InsertImage(PosX as double, PosY as double, ScaleWidth as double, ScaleHeight as double, File as "
           "folderitem) as integer",
           rbpdfInsertImage, Silent, File),
    METHOD("InsertImageEx(PosX as double, PosY as double, ScaleWidth as double, ScaleHeight as double, File "
           "as folderitem, index as integer) as integer",
           rbpdfInsertImageExfile,
           Trace("%s with PosX: %f, PosY: %f, ScaleWidth: %f, ScaleHeight: %f, File: %s, Index: %d\n"), File),
    METHOD("InsertImageFromBuffer(PosX as double, PosY as double, ScaleWidth as double, ScaleHeight as "
           "double, Buffer as string, index as integer) as integer",
           rbpdfInsertImageFromBuffer, Silent, DirectN),
    METHOD("InsertBMPFromBuffer(PosX as double, PosY as double, ScaleWidth as double, ScaleHeight as double, "
           "BufferAddress as integer) as integer",
           insertBMPFromAddress, Silent),
    METHOD("InsertBMPFromHandle(PosX as double, PosY as double, ScaleWidth as double, ScaleHeight as double, "
           "hBitmap as integer) as integer",
           rbpdfInsertBMPFromHandle, Silent),
    METHOD("InsertRawImage(Memory as MemoryBlock, BitsPerPixel as integer, ColorCount as integer, ImgWidth "
           "as integer, ImgHeight as integer, PosX as double, PosY as double, ScaleWidth as double, "
           "ScaleHeight as double) as integer",
           insertRawImage, Silent, Memory),
    METHOD("ReadImageFormat(FileName as folderitem, byref Width as Integer, byref Height as Integer, byref "
           "BitsPerPixel as Integer, byref UseZip as Integer) as Boolean",
           rbpdfReadImageFormatfile, Trace("%s with FileName: %s\n"), File, Out, Out, Out, Out),
    METHOD("ReadImageFormat2(FileName as folderitem, Index as integer, byref Width as Integer, byref Height "
           "as Integer, byref BitsPerPixel as Integer, byref UseZip as Integer) as Boolean",
           rbpdfReadImageFormat2, Silent, File, Out, Out, Out, Out),
    METHOD("ReadImageFormatEx(hBitmap as integer, byref Width as Integer, byref Height as Integer, byref "
           "BitsPerPixel as Integer, byref UseZip as Integer) as Boolean",
           rbpdfReadImageFormatEx, Silent, Out, Out, Out, Out),
    METHOD("ReadImageFormatFromBuffer(Buffer as string, Index as integer, byref Width as Integer, byref "
           "Height as Integer, byref BitsPerPixel as Integer, byref UseZip as Integer) as Boolean",
           rbpdfReadImageFormatFromBuffer, Silent, DirectN, Out, Out, Out, Out),
    METHOD("ReadImageResolution(FileName as folderitem, Index as integer, byref ResX as integer, byref ResY "
           "as integer) as Boolean",
           rbpdfReadImageResolutionfile, Trace("%s with file: %s, Index: %d\n"), File, Out, Out),
    METHOD("ReadImageResolutionEx(Buffer as string, Index as integer, byref ResX as integer, byref ResY as "
           "integer) as Boolean",
           rbpdfReadImageResolutionEx, Silent, DirectN, Out, Out),
    METHOD("GetImageCount(File as folderitem) as integer", rbpdfGetImageCount, Silent, File),
    METHOD("GetImageCountEx(Buffer as string) as integer", rbpdfGetImageCountEx, Silent, DirectN),
    METHOD("GetImageWidth(Handle as integer) as integer", rbpdfGetImageWidth, Trace("%s with value: %d\n")),
    METHOD("GetImageHeight(Handle as integer) as integer", rbpdfGetImageHeight, Trace("%s with value: %d\n")),
    METHOD("CalcWidthHeight(OrgWidth as double, OrgHeight as double, ScaledWidth as double, ScaledHeight as "
           "double) as double",
           rbpdfCalcWidthHeight, Silent),
    METHOD("PlaceImage(ImgHandle as integer, PosX as double, PosY as double, Width as double, Height as "
           "double) as Boolean",
           rbpdfPlaceImage, Trace("%s with ImgHandle: %d, PosX: %f, PosY: %f, Width: %f, Height: %f\n")),
    METHOD("SetTransparentColor(ColorValue as integer) as Boolean", rbpdfSetTransparentColor,
           Trace("%s with value: %d\n")),
    METHOD("GetTransparentColor as integer", rbpdfGetTransparentColor, TraceName),
    METHOD("SetUseTransparency(value as Boolean) as Boolean", rbpdfSetUseTransparency,
           Trace("%s with value: %d\n")),
    METHOD("GetUseTransparency as Boolean", rbpdfGetUseTransparency, TraceName),
    METHOD("SetCompressionFilter(Filter as integer) as Boolean", rbpdfSetCompressionFilter,
           Trace("%s with value: %d\n")),
    METHOD("GetCompressionFilter as integer", rbpdfGetCompressionFilter, Silent),
    METHOD("SetResolution(Value as integer) as Boolean", rbpdfSetResolution, Silent),
    METHOD("GetResolution as integer", rbpdfGetResolution, TraceName),
    METHOD("SetJPEGQuality(Value as integer) as Boolean", rbpdfSetJPEGQuality, Trace("%s with value: %d\n")),
    METHOD("GetJPEGQuality as integer", rbpdfGetJPEGQuality, TraceName),
    METHOD("SetSaveNewImageFormat(value as Boolean) as Boolean", rbpdfSetSaveNewImageFormat,
           Trace("%s with value: %d\n")),
    METHOD("GetSaveNewImageFormat as boolean", rbpdfGetSaveNewImageFormat, TraceName),
    METHOD("SetDefBitsPerPixel(value as integer) as Boolean", rbpdfSetDefBitsPerPixel,
           Trace("%s with value: %d\n")),
    METHOD("GetDefBitsPerPixel as integer", rbpdfGetDefBitsPerPixel, Silent),
    METHOD("SetGStateFlags(Flags as integer, Reset as boolean)", rbpdfSetGStateFlags, Silent),
    METHOD("GetGStateFlags as integer", rbpdfGetGStateFlags, Silent),
    METHOD("SetUseSwapFile(SwapContents as Boolean, SwapLimit as integer) as Boolean", rbpdfSetUseSwapFile,
           Trace("%s with SwapContents: %d, SwapLimit: %d \n")),
    METHOD(
        "SetUseSwapFileEx(SwapContents as Boolean, SwapLimit as integer, SwapDir as Folderitem) as Boolean",
        rbpdfSetUseSwapFileExfile, Trace("%s with SwapContents: %d, SwapLimit: %d, SwapDir: %s\n"), Output),
};

}  // namespace

const std::span<const MethodDefinition> kImageMethods = rows;

}  // namespace plugin
