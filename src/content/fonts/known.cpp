// Where fonts and CMaps are found, and what there is to know of them.
#include <algorithm>
#include <cmath>

#include "content/fonts/describe.h"
#include "document/cpdf.h"

namespace Vidudi {
namespace {

using namespace DEDIRO;
using DRV_FONT::IFont;

// Null for a text that the file does not have.
const char* textOrNull(const std::string& text) { return text.empty() ? nullptr : text.c_str(); }

}  // namespace

int32_t CPDF::SetUseStdFonts(bool use) { return fontManager_.stdFonts.SetUseStdFonts(use), 0; }
int32_t CPDF::GetUseStdFonts() { return fontManager_.stdFonts.GetUseStdFonts(); }
int32_t CPDF::SetUseSystemFonts(bool use) { return fontManager_.hostFonts.SetUseSystemFonts(use), 0; }
int32_t CPDF::GetUseSystemFonts() { return fontManager_.hostFonts.GetUseSystemFonts(); }

int32_t CPDF::SetFontSearchOrder(const int32_t* order) {
  if (!order) order = CPDFFontManager::kDefaultOrder.data();
  return std::copy_n(order, fontManager_.searchOrder.size(), fontManager_.searchOrder.begin()), 0;
}
int32_t CPDF::GetFontSearchOrder(int32_t* order) {
  if (!order) return ReportError(kNullPointer, "GetFontSearchOrder");
  return std::ranges::copy(fontManager_.searchOrder, order), 0;
}

int32_t CPDF::AddFontSearchPath(const char* path, bool recursive) {
  return Guarded("AddFontSearchPath", [&] {
    fontManager_.hostFonts.AddSearchPath(path ? path : "", recursive);
    return static_cast<int32_t>(fontManager_.hostFonts.count());
  });
}

int32_t CPDF::ClearHostFonts() { return fontManager_.hostFonts.Clear(), 0; }

int32_t CPDF::EnumHostFonts(const void* data, TEnumHostFontProc onFont) {
  return Guarded("EnumHostFonts", [&] {
    fontManager_.hostFonts.EnsureScanned();
    return static_cast<int32_t>(fontManager_.hostFonts.EnumFonts([&](const auto& family, const auto& font) {
      return onFont && onFont(data, family.c_str(), font.postScriptName.c_str(), font.style);
    }));
  });
}

int32_t CPDF::EnumHostFontsEx(const void* data, TEnumHostFontExProc onFont) {
  return Guarded("EnumHostFontsEx", [&] {
    fontManager_.hostFonts.EnsureScanned();
    return static_cast<int32_t>(fontManager_.hostFonts.EnumFonts([&](const auto& family, const auto& font) {
      return onFont && onFont(data, family.c_str(), font.postScriptName.c_str(), font.style, font.type,
                              font.isEmbeddable, font.path.c_str());
    }));
  });
}

int32_t CPDF::EnumDocFonts(const void* data, TEnumDocFontProc onFont) {
  int32_t count = 0;
  for (size_t i = 0; i < doc_->fonts.size(); ++i) {  // a callback may add fonts
    const IFont& font = doc_->fonts[i];
    if (!font.IsInUse()) continue;
    ++count;
    const char* name = font.GetBaseFont().c_str();
    if (onFont &&
        onFont(data, &font, font.GetFontType(), name, name, font.IsEmbedded(), false, font.GetFlags()))
      break;
  }
  return count;
}

int32_t CPDF::GetFontCount() { return static_cast<int32_t>(doc_->fonts.size()); }

int32_t CPDF::GetFontEx(uint32_t handle, TPDFFont* record) {
  return Guarded("GetFontEx", [&] {
    if (handle >= doc_->fonts.size()) return kInvalidHandle;
    if (!record) return kNullPointer;
    *record = DescribeFont(FindLiveFont(&doc_->fonts[handle]));
    return 0;
  });
}

int32_t CPDF::GetActiveFont() {
  return doc_->gState.font ? static_cast<int32_t>(doc_->gState.font->GetHandle()) : -1;
}
double CPDF::GetAscent() {
  return doc_->gState.font ? doc_->gState.font->GetAscent() : ReportError(kNoActiveFont, "GetAscent");
}
double CPDF::GetCapHeight() {
  return doc_->gState.font ? doc_->gState.font->GetCapHeight() : ReportError(kNoActiveFont, "GetCapHeight");
}
double CPDF::GetDescent() {
  return doc_->gState.font ? std::abs(doc_->gState.font->GetDescent())
                           : ReportError(kNoActiveFont, "GetDescent");
}
int32_t CPDF::GetIsFixedPitch() {
  return doc_->gState.font ? doc_->gState.font->IsFixedPitch()
                           : ReportError(kNoActiveFont, "GetIsFixedPitch");
}

const uint32_t* CPDF::GetMissingGlyphs(uint32_t* count) {
  if (!count) return ReportError(kNullPointer, "GetMissingGlyphs"), nullptr;
  *count = 0;
  if (!doc_->gState.font) return ReportError(kNoActiveFont, "GetMissingGlyphs"), nullptr;
  *count = doc_->gState.font->GetMissingGlyphs();
  return doc_->gState.font->GetMissingCodes().data();
}

int32_t CPDF::SetCMapDir(const char* path, bool recursive) {
  return Guarded("SetCMapDir", [&] {
    fontManager_.hostFonts.cmaps.SetCMapDir(path ? path : "", recursive);
    return GetCMapCount();
  });
}
int32_t CPDF::GetCMapCount() { return static_cast<int32_t>(fontManager_.hostFonts.cmaps.count()); }

int32_t CPDF::GetCMap(uint32_t index, TPDFCMap* record) {
  return Guarded("GetCMap", [&] {
    if (!record) return kNullPointer;
    if (record->StructSize != sizeof(TPDFCMap)) return kWrongStructSize;
    if (index >= fontManager_.hostFonts.cmaps.count()) return kInvalidHandle;
    *record = DescribeCMap(fontManager_.hostFonts.cmaps.at(index));
    return 0;
  });
}

int32_t CPDF::LoadCMap(const char* name, bool embed) {
  return Guarded("LoadCMap", [&] {
    if (!name || !*name) return kEmptyText;
    uint32_t running = kNameHashStart;
    const uint32_t hash = CalcNameHash(running, NameHash::LowerCase, name);
    auto& loaded = doc_->cmaps;
    const auto known = std::ranges::find_if(
        loaded, [&](const auto& cmap) { return cmap->encoding->GetCMapNameHash() == hash; });
    const auto handle = static_cast<int32_t>(known - loaded.begin());
    if (known == loaded.end()) loaded.push_back(TCMapEntry::Load(fontManager_.hostFonts.cmaps, name, embed));
    return handle;
  });
}

TPDFCMap DescribeCMap(const DRV_FONT::TCMapFile& file) {
  return {
      .StructSize = sizeof(TPDFCMap),
      .BaseCMap = textOrNull(file.baseCMap),
      .CIDCount = file.cidCount,
      .CMapName = file.cmapName.c_str(),
      .CMapType = file.cmapType,
      .CMapVersion = file.cmapVersion,
      .DSCBaseCMap = textOrNull(file.dscBaseCMap),
      .DSCCMapVersion = file.dscCMapVersion,
      .DSCResName = textOrNull(file.dscResName),
      .DSCTitle = textOrNull(file.dscTitle),
      .FileNameA = file.fileName().data(),
      .FileNameW = nullptr,
      .FilePathA = file.filePath.c_str(),
      .FilePathW = nullptr,
      .Ordering = file.ordering.c_str(),
      .Registry = file.registry.c_str(),
      .Supplement = file.supplement,
      .WritingMode = file.writingMode,
  };
}

TPDFFont DescribeFont(const LiveFont& live) {
  const IFont& font = *live.font;
  const DRV_FONT::TFontMetrics& metrics = font.GetMetrics();
  const auto widths = font.GetWidths();
  const char* name = font.GetBaseFont().c_str();
  return {
      .Ascent = static_cast<float>(metrics.ascent),
      .BaseFont = name,
      .CapHeight = static_cast<float>(metrics.capHeight),
      .Descent = static_cast<float>(metrics.descent),
      .Encoding = font.GetEncodingMap().data(),
      .FirstChar = metrics.firstChar,
      .Flags = font.GetFlags(),
      .FontFamily = font.GetFamilyNames().empty() ? nullptr : font.GetFamilyNames().front().text.c_str(),
      .FontFamilyUni = 1,
      .FontName = name,
      .FontType = font.GetFontType(),
      .ItalicAngle = metrics.italicAngle,
      .LastChar = metrics.lastChar,
      .SpaceWidth = static_cast<float>(font.GetSpaceWidth(1000)),
      .Widths = widths.data(),
      .WidthsCount = static_cast<uint32_t>(widths.size()),
      .XHeight = static_cast<float>(metrics.xHeight),
      .DefWidth = static_cast<float>(metrics.missingWidth),
      .FontFile = live.file ? live.file->path.c_str() : nullptr,
      .Length1 = 0,
      .Length2 = 0,
      .Length3 = 0,
      .FontFileType = font.GetFontFileType(),
  };
}

}  // namespace Vidudi
