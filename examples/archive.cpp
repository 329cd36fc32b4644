// Turns a PDF file into PDF/A-1b, or tells why that cannot be done.
//
//   archive IN OUT
//
// Fonts that the file only names are replaced by the Liberation and URW fonts, whose widths are those of the
// standard fonts. The ICC profiles are those of Ghostscript, the CMaps those of poppler-data.
#include <cstdio>
#include <filesystem>
#include <string>
#include <string_view>

#include "api/rbpdf.h"
#include "write_beside.h"

using namespace Vidudi;

namespace {

constexpr const char* kCMapFolder = "/usr/share/poppler/cMap";
constexpr const char* kProfileFolder = "/usr/share/color/icc/ghostscript/";
constexpr const char* kProfiles[] = {"sgray.icc", "srgb.icc", "default_cmyk.icc", "lab.icc"};  // ictGray ...

// The first row whose word is part of the name of a font.
struct StandIn {
  std::string_view word;
  const char* family;
};
constexpr StandIn kStandIns[] = {
    {"Dingbats", "D050000L"},
    {"Symbol", "Standard Symbols PS"},
    {"Courier", "Liberation Mono"},
    {"Mono", "Liberation Mono"},
    {"Narrow", "Liberation Sans Narrow"},
    {"Condensed", "Liberation Sans Narrow"},
    {"Arial", "Liberation Sans"},
    {"Helvetica", "Liberation Sans"},
    {"Sans", "Liberation Sans"},
    {"Verdana", "DejaVu Sans"},
    {"", "Liberation Serif"},
};

IPDF* instanceOf(const void* data) { return static_cast<IPDF*>(const_cast<void*>(data)); }
std::string profileOf(int32_t type) { return std::string(kProfileFolder) + kProfiles[type]; }

// After a warning the content of the pages is whole. What can have gone are actions, attachments, form fields
// that do not print, and annotations that PDF/A does not take or that have no appearance of their own, such
// as shapes that only the viewer draws. Any other error ends the work.
int32_t onError(const void*, int32_t, const char* message, int32_t type) {
  std::fprintf(stderr, "%s\n", message);
  return type != E_WARNING;
}

int32_t onFontNotFound(const void* data, const void* font, const char* name, uint32_t style, int32_t,
                       int32_t) {
  const StandIn* standIn = kStandIns;
  while (std::string_view(name).find(standIn->word) == std::string_view::npos) ++standIn;
  return instanceOf(data)->ReplaceFontA(font, standIn->family, style, true);
}

// PDF/A-1 knows profiles up to version 2. A space without one is for plain colours, of which nobody has said
// what they mean.
int32_t onReplaceProfile(const void* data, int32_t type, int32_t colorSpace) {
  TPDFColorSpaceObj space;
  if (rbpdfGetColorSpaceObj(instanceOf(data), colorSpace, &space) && space.BufferSize > 0) {
    std::fprintf(stderr,
                 "Pictures may change their colours: %s takes the place of a profile that is too new!\n",
                 kProfiles[type]);
  }
  return rbpdfReplaceICCProfile(instanceOf(data), colorSpace, profileOf(type).c_str());
}

bool archive(IPDF* pdf, const char* input, const char* output) {
  rbpdfSetOnErrorProc(pdf, nullptr, onError);
  if (std::filesystem::exists(kCMapFolder)) rbpdfSetCMapDir(pdf, kCMapFolder, true);
  if (!rbpdfCreateNewPDFWfile(pdf, nullptr)) return false;
  rbpdfSetImportFlags(pdf, ifImportAll | ifImportAsPage | ifPrepareForPDFA);
  if (rbpdfOpenImportFileWfile(pdf, input, ptOpen, nullptr) < 0) return false;
  if (rbpdfImportPDFFile(pdf, 1, 1.0, 1.0) < 0) return false;

  // Without their transfer functions pictures could turn into negatives.
  constexpr uint32_t kOptions = coDefault & ~uint32_t{coDeleteTransferFuncs};
  const int32_t needed =
      rbpdfCheckConformance(pdf, ctPDFA_1b_2005, kOptions, pdf, onFontNotFound, onReplaceProfile);
  if (needed < 0) return false;
  // An RGB intent serves gray too.
  const std::string intent = profileOf(needed == niCMYK ? ictCMYK : ictRGB);
  if (needed != niNone && rbpdfAddRenderingIntent(pdf, intent.c_str()) < 0) return false;
  return writeBeside(output,
                     [&](const char* path) { return rbpdfOpenOutputFile(pdf, path) && rbpdfCloseFile(pdf); });
}

}  // namespace

int main(int count, char** arguments) {
  if (count != 3) {
    std::fprintf(stderr, "usage: archive IN OUT\n");
    return 2;
  }
  IPDF* pdf = rbpdfCreateInstance();
  const bool isSaved = archive(pdf, arguments[1], arguments[2]);
  rbpdfDeleteInstance(pdf);
  return isSaved ? 0 : 1;
}
