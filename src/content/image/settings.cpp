// What holds for the images inserted from now on, and the swap file.
#include <algorithm>

#include "document/cpdf.h"

namespace Vidudi {

using namespace DEDIRO;

namespace {

constexpr int32_t kMaxQuality = 1000;

}  // namespace

int32_t CPDF::SetCompressionFilter(int32_t filter) {
  const bool isKnown = (filter >= cfFlate && filter <= cfCCITT4) || filter == cfJP2K;
  if (!isKnown) return ReportError(kUnknownConstant, "SetCompressionFilter");
  return settings_.images.compression = filter, 0;
}
int32_t CPDF::GetCompressionFilter() { return settings_.images.compression; }

int32_t CPDF::SetDefBitsPerPixel(int32_t value) {
  if (value < 4 || value > 24) return ReportError(kInvalidValue, "SetDefBitsPerPixel");
  return settings_.images.defBitsPerPixel = value, 0;
}
int32_t CPDF::GetDefBitsPerPixel() { return settings_.images.defBitsPerPixel; }

int32_t CPDF::SetJPEGQuality(int32_t value) {
  if (value == 0 || value < -kMaxQuality || value > kMaxQuality) {
    return ReportError(kInvalidValue, "SetJPEGQuality");
  }
  return settings_.images.jpegQuality = value, 0;
}
int32_t CPDF::GetJPEGQuality() { return settings_.images.jpegQuality; }

int32_t CPDF::SetResolution(int32_t value) {
  if (value < 72 || value > 4800) return ReportError(kInvalidValue, "SetResolution");
  return settings_.images.resolution = value, 0;
}
int32_t CPDF::GetResolution() { return settings_.images.resolution; }

int32_t CPDF::SetSaveNewImageFormat(bool value) { return doc_->images.allowResample = value, 0; }
int32_t CPDF::GetSaveNewImageFormat() { return doc_->images.allowResample; }
int32_t CPDF::SetUseTransparency(bool value) { return doc_->images.useTransparency = value, 0; }
int32_t CPDF::GetUseTransparency() { return doc_->images.useTransparency; }

int32_t CPDF::SetTransparentColor(uint32_t color) {
  doc_->images.transparentColor = color;
  doc_->images.transparentKind = doc_->gState.fillColor.kind;
  return 0;
}
uint32_t CPDF::GetTransparentColor() { return doc_->images.transparentColor; }

int32_t CPDF::SetGStateFlags(uint32_t flags, bool reset) {
  doc_->gState.flags = reset ? flags : doc_->gState.flags | flags;
  return 0;
}
uint32_t CPDF::GetGStateFlags() { return doc_->gState.flags; }

int32_t CPDF::SetUseSwapFile(bool contents, int32_t limit) {
  return SetUseSwapFileEx(contents, limit, nullptr);
}

// An open document that has a swap file keeps it as it is.
int32_t CPDF::SetUseSwapFileEx(bool contents, int32_t limit, const char* folder) {
  return Guarded("SetUseSwapFile", [&] {
    settings_.swapContents = contents;
    settings_.swapLimit = int64_t{1024} * std::max(limit, 0);
    settings_.swapFolder = folder ? folder : "";
    return openSwapFile();
  });
}

int32_t CPDF::openSwapFile() {
  if (doc_->swapFile || settings_.swapLimit == 0) return 0;
  auto file = std::make_unique<TSwapFile>();
  const char* folder = settings_.swapFolder.empty() ? nullptr : settings_.swapFolder.c_str();
  const int32_t code = file->Create(folder, settings_.swapLimit);
  if (code == 0) doc_->swapFile = std::move(file);
  return code;
}

}  // namespace Vidudi
