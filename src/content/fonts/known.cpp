// Where fonts and CMaps are found, and what there is to know of them.
#include <algorithm>
#include <cmath>

#include "content/fonts/describe.h"
#include "content/fonts/select.h"
#include "document/cpdf.h"
#include "document/state/forms.h"
#include "foundation/text/encoding.h"
#include "pdffonts/imported/imported_font.h"

namespace Vidudi {
namespace {

using namespace DEDIRO;
using DRV_FONT::IFont;

// Null for a text that the file does not have.
const char* textOrNull(const std::string& text) { return text.empty() ? nullptr : text.c_str(); }

// The lengths of the parts of a program are believed as far as it reaches.
void describeProgram(const CPDFFontFile& file, TPDFFont& record) {
  const auto size = static_cast<uint32_t>(file.GetMemSize());
  // Here the field points to the bytes of the program. For a font of the host, DescribeFont puts
  // the path of its file there.
  record.FontFile = file.GetBuffer();
  // A first length of 0 is taken as not stated, and the whole program counts as the first part.
  record.Length1 = file.lengths[0] != 0 ? std::min(file.lengths[0], size) : size;
  // Each part is cut to what the parts before it leave, so the unsigned subtractions cannot wrap.
  // With 1000 bytes and stated lengths of 600, 700 and 50 the record gets 600, 400 and 0.
  record.Length2 = std::min(file.lengths[1], size - record.Length1);
  record.Length3 = std::min(file.lengths[2], size - record.Length1 - record.Length2);
}

// Overwrites what DescribeFont took from the metrics with the values of the font's own descriptor.
// Optional ones that are absent become 0.
void describeImported(const CPDFFontDescriptor& descriptor, TPDFFont& record) {
  const TDualString& family = descriptor.fontFamily;
  record.Ascent = descriptor.ascent;
  record.CapHeight = descriptor.capHeight;
  record.Descent = descriptor.descent;
  record.DefWidth = descriptor.missingWidth.value_or(0);
  record.XHeight = descriptor.xHeight.value_or(0);
  record.FontFamilyUni = family.isUnicode();
  record.FontFamily = textOrNull(family.ansi());
  // One field carries either kind of text, and FontFamilyUni tells the caller whether to read it
  // as UTF-16 or as 8-bit characters.
  if (family.isUnicode()) record.FontFamily = family.unicode().c_str();
  // Without an embedded program the FontFile that DescribeFont set stays.
  if (descriptor.fontFile) describeProgram(*descriptor.fontFile, record);
}

int32_t addFontSearchPath(Context& context, const char* path, bool recursive) {
  context.fonts.hostFonts.AddSearchPath(path, recursive);
  // The result is the count of the whole list after the path was added, not how many fonts the
  // path brought.
  return static_cast<int32_t>(context.fonts.hostFonts.count());
}

int32_t setCMapDir(Context& context, const char* path, bool recursive) {
  context.fonts.hostFonts.cmaps.SetCMapDir(path, recursive);
  // Again the total, here of the CMaps.
  return static_cast<int32_t>(context.fonts.hostFonts.cmaps.count());
}

}  // namespace

int32_t CPDF::SetUseStdFonts(bool use) {
  return Guarded("SetUseStdFonts", [&](Context& context) { context.fonts.stdFonts.SetUseStdFonts(use); });
}
int32_t CPDF::GetUseStdFonts() {
  return Answer("GetUseStdFonts", [](Context& context) { return context.fonts.stdFonts.GetUseStdFonts(); });
}
int32_t CPDF::SetUseSystemFonts(bool use) {
  return Guarded("SetUseSystemFonts",
                 [&](Context& context) { context.fonts.hostFonts.SetUseSystemFonts(use); });
}
int32_t CPDF::GetUseSystemFonts() {
  return Answer("GetUseSystemFonts",
                [](Context& context) { return context.fonts.hostFonts.GetUseSystemFonts(); });
}

int32_t CPDF::SetFontSearchOrder(const int32_t* order) {
  return Guarded("SetFontSearchOrder", [&](Context& context) {
    // Null brings back the default order.
    if (!order) order = CPDFFontManager::kDefaultOrder.data();
    // The pointer comes without a count, so the caller must supply as many entries as searchOrder
    // has, which is four.
    std::copy_n(order, context.fonts.searchOrder.size(), context.fonts.searchOrder.begin());
  });
}
int32_t CPDF::GetFontSearchOrder(int32_t* order) {
  return Guarded("GetFontSearchOrder", [&](Context& context) {
    // The caller's array needs room for the same four entries.
    if (!order) return kNullPointer;
    std::ranges::copy(context.fonts.searchOrder, order);
    return 0;
  });
}

int32_t CPDF::AddFontSearchPath(const char* path, bool recursive) {
  // A null path is passed on as an empty one, so AddSearchPath gets a valid string.
  return Guarded("AddFontSearchPath", addFontSearchPath, path ? path : "", recursive);
}
int32_t CPDF::AddFontSearchPathW(const char16_t* path, bool recursive) {
  return Guarded("AddFontSearchPath", [&](Context& context) {
    // Unlike the 8-bit call, this one refuses a null or empty path itself and leaves the list
    // alone.
    if (!path || !*path) return kNoSuchPath;
    // The converted text is a temporary. It lives until the call returns, which is as long as the
    // pointer is used for the search path here.
    return addFontSearchPath(context, DEDIRO::UnicodeToUTF8(path).c_str(), recursive);
  });
}

int32_t CPDF::ClearHostFonts() {
  return Guarded("ClearHostFonts", [](Context& context) { context.fonts.hostFonts.Clear(); });
}

int32_t CPDF::GetHostFontCount() {
  return Answer("GetHostFontCount",
                [](Context& context) { return static_cast<int32_t>(context.fonts.hostFonts.count()); });
}

int32_t CPDF::EnumHostFonts(const void* data, TEnumHostFontProc onFont) {
  return Guarded("EnumHostFonts", [&](Context& context) {
    // The list of host fonts may not have been read yet, and must be before it is gone through.
    context.fonts.hostFonts.EnsureScanned();
    return static_cast<int32_t>(context.fonts.hostFonts.EnumFonts([&](const auto& family, const auto& font) {
      // A null callback is allowed; the lambda then gives false for each font it is asked about.
      return onFont && onFont(data, family.c_str(), font.postScriptName.c_str(), font.style);
    }));
  });
}

int32_t CPDF::EnumHostFontsEx(const void* data, TEnumHostFontExProc onFont) {
  return Guarded("EnumHostFontsEx", [&](Context& context) {
    context.fonts.hostFonts.EnsureScanned();
    return static_cast<int32_t>(context.fonts.hostFonts.EnumFonts([&](const auto& family, const auto& font) {
      return onFont && onFont(data, family.c_str(), font.postScriptName.c_str(), font.style, font.type,
                              font.isEmbeddable, font.path.c_str());
    }));
  });
}

int32_t CPDF::EnumDocFonts(const void* data, TEnumDocFontProc onFont) {
  return Guarded("EnumDocFonts", [&](Context& context) {
    int32_t count = 0;
    // Goes through one list and tells whether to go on with the next. The count is shared by both
    // lists.
    const auto goesOnAfter = [&](const FontList& fonts, bool areFormFonts) {
      for (size_t i = 0; i < fonts.size(); ++i) {  // a callback may add fonts
        const IFont& font = fonts[i];
        // Fonts that are loaded but not used are neither reported nor counted.
        if (!font.IsInUse()) continue;
        ++count;
        // Without a callback the fonts are just counted.
        if (!onFont) continue;
        const char* name = font.GetBaseFont().c_str();
        const bool stops = onFont(data, &font, font.GetFontType(), name, GetFontName(font), font.IsEmbedded(),
                                  areFormFonts, font.GetFlags());
        // True from the callback ends the enumeration, as does a stopped context. The font just
        // reported is counted already: stopping at the second of three gives 2.
        if (stops || context.Stopped()) return false;
      }
      return true;
    };
    // The form's fonts follow when the first list ran to its end and there are fields that could
    // use them.
    if (goesOnAfter(context.doc.fonts, false) && !context.doc.forms->fields.empty()) {
      goesOnAfter(context.doc.forms->fonts, true);
    }
    return count;
  });
}

int32_t CPDF::GetFontCount() {
  // Counts the document's own fonts whether in use or not, and leaves out those of the form, so it
  // can differ from EnumDocFonts. It is the upper bound for the handles that GetFontEx takes.
  return Answer("GetFontCount",
                [](Context& context) { return static_cast<int32_t>(context.doc.fonts.size()); });
}

int32_t CPDF::GetFontEx(uint32_t handle, TPDFFont* record) {
  return Guarded("GetFontEx", [&](Context& context) {
    // The handle is a position in the document's list. It is checked first, so a bad handle with a
    // null record gives kInvalidHandle.
    if (handle >= context.doc.fonts.size()) return kInvalidHandle;
    if (!record) return kNullPointer;
    *record = DescribeFont(FindLiveFont(&context.doc.fonts[handle]));
    return 0;
  });
}

int32_t CPDF::GetActiveFont() {
  return Answer("GetActiveFont", [](Context& context) {
    // -1 stands for no active font, since 0 is the handle of the first one.
    return context.doc.gState.font ? static_cast<int32_t>(context.doc.gState.font->GetHandle()) : -1;
  });
}
double CPDF::GetAscent() {
  return AnswerOrCode("GetAscent", [](Context& context) {
    return activeFont(context).GetAscent(context.doc.gState.fontSize);
  });
}
double CPDF::GetCapHeight() {
  return AnswerOrCode("GetCapHeight", [](Context& context) {
    return activeFont(context).GetCapHeight(context.doc.gState.fontSize);
  });
}
double CPDF::GetDescent() {
  return AnswerOrCode("GetDescent", [](Context& context) {
    // Given as a length without a sign: -2.1, below the baseline, becomes 2.1.
    return std::abs(activeFont(context).GetDescent(context.doc.gState.fontSize));
  });
}
int32_t CPDF::GetIsFixedPitch() {
  return Guarded("GetIsFixedPitch", [](Context& context) { return activeFont(context).IsFixedPitch(); });
}

const uint32_t* CPDF::GetMissingGlyphs(uint32_t* count) {
  return Answer("GetMissingGlyphs", [&](Context& context) {
    // The result is a pointer and has no room for an error code, so the code is thrown. The count
    // is set to 0 before the font is asked, so the caller reads 0 if there is no active font and
    // that throws.
    if (!count) throw CDrvException(kNullPointer);
    *count = 0;
    *count = activeFont(context).GetMissingGlyphs();
    // Points to the codes where they are kept; the caller must not free them.
    return activeFont(context).GetMissingCodes().data();
  });
}

int32_t CPDF::SetCMapDir(const char* path, bool recursive) {
  return Guarded("SetCMapDir", setCMapDir, path ? path : "", recursive);
}
int32_t CPDF::SetCMapDirW(const char16_t* path, bool recursive) {
  return Guarded("SetCMapDir", [&](Context& context) {
    // Null becomes an empty path, as in the 8-bit call.
    return setCMapDir(context, DEDIRO::UnicodeToUTF8(path ? path : u"").c_str(), recursive);
  });
}
int32_t CPDF::GetCMapCount() {
  return Answer("GetCMapCount",
                [](Context& context) { return static_cast<int32_t>(context.fonts.hostFonts.cmaps.count()); });
}

int32_t CPDF::GetCMap(uint32_t index, TPDFCMap* record) {
  return Guarded("GetCMap", [&](Context& context) {
    if (!record) return kNullPointer;
    // The caller must fill in StructSize before the call. A record of another size would be
    // overrun or left partly unset by the assignment below, so it is refused untouched.
    if (record->StructSize != sizeof(TPDFCMap)) return kWrongStructSize;
    if (index >= context.fonts.hostFonts.cmaps.count()) return kInvalidHandle;
    *record = DescribeCMap(context.fonts.hostFonts.cmaps.at(index));
    return 0;
  });
}

// The handle of the loaded CMap whose name has this hash, or -1.
static int32_t FindCMapByHash(const Document& doc, uint32_t hash) {
  const auto known = std::ranges::find_if(
      doc.cmaps, [&](const auto& cmap) { return cmap->encoding->GetCMapNameHash() == hash; });
  // The position in the list is the handle, so entries must not be moved or removed while callers
  // hold handles.
  return known == doc.cmaps.end() ? -1 : static_cast<int32_t>(known - doc.cmaps.begin());
}

int32_t CPDF::LoadCMap(const char* name, bool embed) {
  return Guarded("LoadCMap", [&](Context& context) {
    if (!name || !*name) return kEmptyText;
    uint32_t running = kNameHashStart;
    // Must be built in the same way as the hash that GetCMapNameHash gives; otherwise a loaded
    // CMap would not be recognised and a repeated call would add it again.
    const uint32_t hash = CalcNameHash(running, NameHash::LowerCase, name);
    // A CMap that the document has already is given with its old handle, and `embed` has no effect
    // then.
    if (const int32_t known = FindCMapByHash(context.doc, hash); known >= 0) return known;
    return addTo(context.doc.cmaps, TCMapEntry::Load(context.fonts.hostFonts.cmaps, name, embed));
  });
}

// The texts are pointers into `file`, so the record is good for as long as that entry is neither
// changed nor freed. Of the texts that a CMap may lack, the base CMap and the DSC comments are
// null when empty, while name, registry and ordering are passed as they are. Paths are given in
// the 8-bit fields; the wide ones stay null.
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

// Fills the record from the metrics first and lets an imported font's descriptor correct it at the
// end. Names and tables are not copied for the caller, so the record must not outlive the font.
TPDFFont DescribeFont(const LiveFont& live) {
  const IFont& font = *live.font;
  const DRV_FONT::TFontMetrics& metrics = font.GetMetrics();
  const auto widths = GetWidthTable(font);
  // The space width is asked for at size 1000, which gives thousandths of the font size, the usual
  // unit of PDF widths. Family names are UTF-16 here, hence FontFamilyUni. The three lengths stay
  // 0 where FontFile is a path, and describeProgram sets them where it is a program.
  TPDFFont record = {
      .Ascent = static_cast<float>(metrics.ascent),
      .BaseFont = font.GetBaseFont().c_str(),
      .CapHeight = static_cast<float>(metrics.capHeight),
      .Descent = static_cast<float>(metrics.descent),
      .Encoding = font.GetEncodingMap().data(),
      .FirstChar = metrics.firstChar,
      .Flags = font.GetFlags(),
      .FontFamily = font.GetFamilyNames().empty() ? nullptr : font.GetFamilyNames().front().text.c_str(),
      .FontFamilyUni = 1,
      .FontName = GetFontName(font),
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
  // Comes last, since its values must win over the metrics. Fonts without a descriptor keep the
  // record as filled above.
  if (const CPDFFontDescriptor* descriptor = GetFontDescriptor(font)) describeImported(*descriptor, record);
  return record;
}

}  // namespace Vidudi
