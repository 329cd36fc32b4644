// CPDFFontManager: turns the name and the style that a caller asks for into a font of the document.
//
//   int32_t error;
//   IFont* font = manager.SelectFont(doc.fonts, {.name = name, .style = style}, error);
//
// A font that the document has already is used again. Otherwise the kinds of host fonts are searched in the
// order that the caller has set, and the font with the nearest style is loaded. The settings and the
// catalogue of host fonts outlive a document.
#pragma once

#include <array>
#include <cstdint>
#include <memory>
#include <span>
#include <vector>

#include "fontdriver/host/catalogue.h"
#include "pdffonts/font.h"
#include "pdffonts/host_font.h"
#include "pdffonts/pdf_cmap.h"
#include "pdffonts/std14.h"

namespace Vidudi {

// Owns fonts. The handle of a font is its index.
class FontList {
 public:
  FontList() = default;
  FontList(const FontList&) = delete;
  ~FontList();

  size_t size() const { return fonts_.size(); }
  uint32_t nextHandle() const { return static_cast<uint32_t>(fonts_.size()); }
  DRV_FONT::IFont& operator[](size_t handle) const { return *fonts_[handle]; }
  std::span<const std::unique_ptr<DRV_FONT::IFont>> all() const { return fonts_; }
  // `file` is null for fonts that come from no file.
  DRV_FONT::IFont& Add(std::unique_ptr<DRV_FONT::IFont> font, DRV_FONT::HostFont file = nullptr);
  // The fonts of the other list move to the end of this one, and get new handles.
  void TakeAll(FontList& other);

 private:
  std::vector<std::unique_ptr<DRV_FONT::IFont>> fonts_;
};

// Scripts hold fonts by their addresses. `font` is null for an address where no font of any document lives.
struct LiveFont {
  DRV_FONT::IFont* font = nullptr;
  DRV_FONT::HostFont file = nullptr;
};
LiveFont FindLiveFont(const void* address);

struct FontRequest {
  DRV_FONT::FontKey name;
  uint32_t style = 0;
  bool embed = false;
  int32_t codePage = cp1252;
  TCMapEntry* cmaps = nullptr;  // external CMap, in place of a code page
};

class CPDFFontManager {
 public:
  static constexpr std::array<int32_t, 4> kDefaultOrder = {fbtTrueType, fbtOpenType, fbtType1, fbtStdFont};

  // Null, with the reason in `error`, when there is none.
  DRV_FONT::IFont* SelectFont(FontList& fonts, const FontRequest& request, int32_t& error);
  // A new font from a file of the host, whatever the list has already. Null when there is none.
  DRV_FONT::IFont* LoadHostFont(FontList& fonts, const FontRequest& request);
  // Throws CDrvException.
  DRV_FONT::IFont& LoadFont(FontList& fonts, const FontSource& source);
  // For the text of form fields. Without such a font it falls back on Arial or Helvetica. `pdfDocEncoding` is
  // shared by all these fonts.
  DRV_FONT::IFont* FindSubstituteFont(FontList& formFonts, std::string_view name, uint32_t style,
                                      int32_t codePage, bool forPDFA, CPDFEncoding& pdfDocEncoding);

  DRV_FONT::CHostFontList hostFonts;
  CPDFStdFntHdlr stdFonts;
  std::array<int32_t, 4> searchOrder = kDefaultOrder;  // EFontBaseType
  int32_t selMode = smFamilyName;

  // From a conversion to the end of its document a font has to come from a file, and to have the very style:
  // neither a standard font nor one with a near style serves.
  void BeginConversion() noexcept;
  void EndConversion() noexcept;

 private:
  using StyleRequest = DRV_FONT::StyleRequest;

  // Whether fonts may serve that are loaded already, or need no file.
  enum class Search { AnyFont, FilesOnly };
  DRV_FONT::IFont* select(FontList& fonts, const FontRequest& request, Search search, int32_t& error);
  DRV_FONT::IFont* createHostFont(FontList& fonts, const DRV_FONT::HostFont& file, const FontRequest& request,
                                  int32_t& error);
  DRV_FONT::IFont* createStdFont(FontList& fonts, const FontRequest& request, int32_t& error);

  bool converts_ = false;
  bool usedStdFonts_ = false;  // before the conversion
};

}  // namespace Vidudi
