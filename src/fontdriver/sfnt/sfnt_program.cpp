/*
 * Opens an sfnt font and derives its metrics, style bits, glyph manager and encoding from the
 * tables. Open wraps load, which reads the directory and the headers, lets the take methods fill
 * metrics_, builds the glyph manager, has the deriving class load its outlines, and then settles
 * missing width, style and encoding. Each of these steps uses members that earlier ones have set,
 * so their order matters. Headers and code maps can be shared by programs over one font, whereas
 * hmtx_ makes a copy before the first change of a width. ApplyWidths and the name lookups build on
 * the state that load leaves.
 */
#include "fontdriver/sfnt/sfnt_program.h"

#include <algorithm>
#include <cmath>
#include <new>

#include "fontdriver/cmap/cmap.h"
#include "fontdriver/sfnt/cmap_table.h"
#include "fontdriver/text/glyph_names.h"

namespace DRV_FONT {

using DEDIRO::CDrvException;

namespace {

// Both formats make chooseEncoding settle on cpSymbol, whether or not a symbol base is found.
bool isTrimmedMap(const IGlyphManager& manager) {
  return manager.GetType() == GlyphManagerType::kFormat6 || manager.GetType() == GlyphManagerType::kFormat10;
}

// The sign is dropped and the fraction cut off, so -499.6 becomes 499. Larger values and NaN give
// 0xFFFF, because converting a float outside the range of the target type is undefined.
uint16_t widthOf(float width) {
  return std::abs(width) < 65535 ? static_cast<uint16_t>(std::abs(width)) : uint16_t{0xFFFF};
}

// The usual share of the capitals' height.
uint16_t xHeightOf(int16_t capHeight) { return static_cast<uint16_t>(std::max(0.0, capHeight * 0.7)); }

}  // namespace

// Nothing is read yet. The metrics block is held by reference and filled during Open, so it must
// outlive the program.
CTrueTypeBase::CTrueTypeBase(FontData font, TFontMetrics& metrics, uint32_t outlineTable,
                             int32_t missingOutlines)
    : font_(std::move(font)),
      metrics_(metrics),
      outlineTable_(outlineTable),
      missingOutlines_(missingOutlines) {}

int32_t CTrueTypeBase::Open(const SfntOpenOptions& options) {
  try {
    load(options);
    return 0;
  } catch (const CDrvException& error) {
    // Values set before the failure remain, those in metrics_ included; only a result of 0 means
    // that all steps ran.
    return error.code();
  } catch (const std::bad_alloc&) {
    return kOutOfMemory;
  }
}

std::span<const uint8_t> CTrueTypeBase::table(uint32_t tag) const {
  // The search runs from the end, so of several entries with one tag the last counts.
  const auto entry =
      std::find_if(directory_.rbegin(), directory_.rend(), [tag](const auto& t) { return t.tag == tag; });
  return entry == directory_.rend() ? std::span<const uint8_t>() : entry->data;
}

void CTrueTypeBase::load(const SfntOpenOptions& options) {
  codePage_ = options.codePage;
  embedRequested_ = options.embed;
  cidMode_ = options.cidMode;
  lenient_ = options.lenient;
  directoryAt_ = findDirectory(*font_, options.offset, options.collectionIndex);
  directory_ = readTableDirectory(*font_, options.offset, options.collectionIndex);
  if (!options.cidMap && table(sfntTag("cmap")).empty()) throw CDrvException(kNoCMapTable);
  if (table(outlineTable_).empty()) throw CDrvException(missingOutlines_);

  headers_ = readOnce<SfntHeaders>([this] { return readHeaders(); });
  numGlyphs_ = headers_->numGlyphs;
  // takeHead comes first because scaled divides by unitsPerEm_, and takeHhea must precede
  // createGlyphManager because it makes hmtx_.
  takeHead();
  takeOS2();
  takePost();
  takeHhea();
  createGlyphManager(options);
  const OutlineTraits outlines = loadOutlines();
  setMissingWidth(headers_->hhea.numberOfHMetrics);
  if (options.cidMap && options.cidMap->encoding && options.cidMap->encoding->GetWMode() == 1)
    readVerticalMetrics();
  // This follows the vertical metrics, which may replace the ascent and descent that the line
  // height is computed from.
  finishMetrics();
  chooseEncoding(outlines);
}

SfntHeaders CTrueTypeBase::readHeaders() const {
  SfntHeaders headers;
  try {
    headers.names = SfntNames::read(table(sfntTag("name")));
  } catch (const CDrvException&) {
    if (!lenient_) throw;
  }
  headers.head = HeadTable::read(table(sfntTag("head")));
  const auto os2 = table(sfntTag("OS/2")), post = table(sfntTag("post"));
  // A table that is too short is treated as absent, and the metrics then come from hhea, head and
  // fixed defaults.
  if (os2.size() >= OS2Table::kSize) headers.os2 = OS2Table::read(os2);
  if (post.size() >= PostTable::kSize) {
    headers.post = PostTable::read(post);
  } else if (!lenient_) {
    throw CDrvException(kNoPostTable);
  }
  headers.numGlyphs = readNumGlyphs(table(sfntTag("maxp")));
  headers.hhea = HheaTable::read(table(sfntTag("hhea")), headers.numGlyphs);
  headers.hmtx =
      HorizontalMetrics::read(table(sfntTag("hmtx")), headers.hhea.numberOfHMetrics, headers.numGlyphs);
  return headers;
}

void CTrueTypeBase::takeHead() {
  const HeadTable& head = headers_->head;
  unitsPerEm_ = head.unitsPerEm;
  shortLoca_ = head.indexToLocFormat == 0;
  // From here on scaled yields thousandths of the em: with 2048 units per em, 1434 becomes 700.
  metrics_.fontBBox = {scaled(head.xMin), scaled(head.yMin), scaled(head.xMax), scaled(head.yMax)};
  metrics_.macStyle = head.macStyle;
}

void CTrueTypeBase::takeOS2() {
  if (!os2()) return;
  if (os2()->usWidthClass >= 1 && os2()->usWidthClass <= 9) metrics_.widthClass = os2()->usWidthClass;
  metrics_.weight = os2()->usWeightClass;
  // Weights up to 10 are read as hundreds, so 7 becomes 700, and 0 becomes 400.
  if (metrics_.weight <= 10) metrics_.weight = metrics_.weight == 0 ? 400 : metrics_.weight * 100;
  metrics_.fsSelection = os2()->fsSelection;
  metrics_.stemV = 0;
  metrics_.strikeoutPosition = scaled(os2()->yStrikeoutPosition);
  metrics_.strikeoutSize = scaled(os2()->yStrikeoutSize);
  metrics_.avgWidth = scaled(std::abs(os2()->xAvgCharWidth));

  // These names are references into fontBBox, so the assignments to yMax and yMin below also fit
  // the box to the ascent and descent.
  auto& [xMin, yMin, xMax, yMax] = metrics_.fontBBox;
  metrics_.ascent = scaled(static_cast<int16_t>(os2()->usWinAscent));
  if (metrics_.ascent == 0) metrics_.ascent = yMax;
  yMax = metrics_.ascent;
  // Either sign of the descender gives a value that is not above 0: 200 and -200 both become -200.
  metrics_.descent = static_cast<int16_t>(-std::abs(scaled(os2()->sTypoDescender)));
  if (metrics_.descent == 0) metrics_.descent = yMin;
  yMin = metrics_.descent;
  metrics_.lineHeight = static_cast<uint16_t>(scaled(os2()->usWinDescent) + metrics_.ascent);
  metrics_.lineGap = scaled(os2()->sTypoLineGap);
  metrics_.capHeight = scaled(os2()->sTypoAscender);
  if (metrics_.capHeight == 0) metrics_.capHeight = static_cast<int16_t>(metrics_.ascent + metrics_.descent);
  metrics_.xHeight = xHeightOf(metrics_.capHeight);

  // Codes of the symbol range become byte codes.
  const auto byteCode = [](uint16_t code) {
    // 0xF020 + 0x1000 is 0x10020, of which the cast keeps 0x20.
    return static_cast<uint16_t>(code > 0xEFFF ? code + 0x1000 : code);
  };
  metrics_.firstChar = byteCode(os2()->usFirstCharIndex);
  metrics_.lastChar = byteCode(os2()->usLastCharIndex);
  if (metrics_.firstChar > 254) metrics_.firstChar = 32;
  if (metrics_.lastChar > 254 || metrics_.lastChar <= metrics_.firstChar) metrics_.lastChar = 255;
}

void CTrueTypeBase::takePost() {
  if (!HasPostTable()) return;
  const PostTable& post = *headers_->post;
  metrics_.underlinePosition = scaled(post.underlinePosition);
  metrics_.underlineThickness = scaled(post.underlineThickness);
  if (post.isFixedPitch != 0) metrics_.fixedPitch = true;
  metrics_.italicAngle = static_cast<float>(post.italicAngle >> 16);
  if (std::abs(metrics_.italicAngle) > 15) metrics_.italicAngle = -11;
}

void CTrueTypeBase::takeHhea() {
  if (!os2()) {
    metrics_.ascent = scaled(headers_->hhea.ascender);
    metrics_.descent = scaled(headers_->hhea.descender);
  }
  // The pointer leads to the hmtx member but shares ownership of the whole headers, which keeps
  // the metrics alive. The headers may serve other programs too, so widths are changed through
  // MetricsInUse and never in place.
  hmtx_ = std::make_shared<MetricsInUse>(std::shared_ptr<const HorizontalMetrics>(headers_, &headers_->hmtx));
}

void CTrueTypeBase::createGlyphManager(const SfntOpenOptions& options) {
  const GlyphWidths widths{hmtx_, unitsPerEm_};
  if (lenient_ && options.cidMap) {
    glyphManager_ = CreateCIDGlyphManager(*options.cidMap, widths);
    return;
  }
  const CMapSubtable subtable = FindCMapSubtable(table(sfntTag("cmap")), codePage_, cidMode_);
  // The position of the subtable in the file is its key, so programs that arrive at the same
  // subtable by different code pages share one CodeMap.
  const auto place = static_cast<uint64_t>(subtable.data.data() - font_->data());
  const auto map = font_->part<std::shared_ptr<const CodeMap>>(place, [&] { return ReadCodeMap(subtable); });
  glyphManager_ = CreateGlyphManager(*map, codePage_, widths);
  metrics_.symbolic = subtable.platformID == 3 && subtable.encodingID == 0;
  encodingID_ = subtable.platformID == 3 ? subtable.encodingID : subtable.platformID == 1 ? 1 : 0;
}

// The width of glyphs that the font does not have is that of the last glyph with a width of its own.
void CTrueTypeBase::setMissingWidth(uint16_t longMetrics) {
  metrics_.fixedPitch = longMetrics < 4;
  if (!metrics_.fixedPitch && longMetrics == numGlyphs_) {
    metrics_.missingWidth = glyphManager_->GetCodeWidth(0);
    return;
  }
  // Glyph numbers begin at 0, so 3 long metrics start the search at glyph 2. Only with fewer than
  // four does it step back over zero widths, and it stops at glyph 0 at the latest.
  uint16_t glyph = longMetrics - 1;
  while (metrics_.fixedPitch && glyph > 0 && glyphManager_->GetGlyphWidth(glyph) == 0) --glyph;
  metrics_.missingWidth = metrics_.defaultAdvance = glyphManager_->GetGlyphWidth(glyph);
}

void CTrueTypeBase::readVerticalMetrics() {
  const auto data = table(sfntTag("vhea")), vmtx = table(sfntTag("vmtx"));
  if (data.size() < HheaTable::kSize) return;
  const HheaTable vhea = HheaTable::read(data, numGlyphs_);
  metrics_.ascent = scaled(vhea.ascender);
  metrics_.descent = scaled(vhea.descender);
  if (vmtx.empty()) return;
  // A long record takes 4 bytes and each further glyph 2: with 3 long ones among 10 glyphs that is
  // 12 + 14 = 26, or 2 * (3 + 10).
  if (vmtx.size() < 2 * (size_t{vhea.numberOfHMetrics} + numGlyphs_)) throw CDrvException(kBadHmtxTable);
  setMissingWidth(vhea.numberOfHMetrics);
}

void CTrueTypeBase::finishMetrics() {
  if (os2()) {
    if (metrics_.fsSelection & 0x20) style_ |= kBoldBit;
    if (metrics_.fsSelection & 0x01) style_ |= fsItalic;
  } else {
    if (metrics_.macStyle & 1) style_ |= kBoldBit;
    if (metrics_.macStyle & 2) style_ |= fsItalic;
    metrics_.weight = 400;
    metrics_.firstChar = 32;
    metrics_.lastChar = 255;
    metrics_.capHeight = static_cast<int16_t>(metrics_.ascent - std::abs(metrics_.descent));
    metrics_.xHeight = xHeightOf(metrics_.capHeight);
    metrics_.stemV = 0;
    metrics_.strikeoutPosition = metrics_.capHeight >> 1;
    metrics_.strikeoutSize = 50;
  }
  // The weight is raised before it enters style_, where it is rounded down to hundreds: 450 is
  // stored as 400.
  if (style_ & kBoldBit) metrics_.weight = std::max<uint16_t>(metrics_.weight, 700);
  style_ |= uint32_t{metrics_.widthClass} << kWidthClassShift;
  style_ |= metrics_.weight / 100u * 100u << kWeightShift;
  if (metrics_.lineHeight == 0)
    metrics_.lineHeight = static_cast<uint16_t>(metrics_.ascent - metrics_.descent);
}

// Settles whether the font is a symbol font and how the code map of the embedded font is marked.
void CTrueTypeBase::chooseEncoding(const OutlineTraits& outlines) {
  const auto symbolBase = glyphManager_->IsSymbolic();
  // These fonts end as cpSymbol even when no symbol base is found; the base is then 0.
  if (outlines.hasOwnEncoding || isTrimmedMap(*glyphManager_)) {
    metrics_.symbolic = symbolBase.has_value();
    symbolBase_ = symbolBase.value_or(0);
    codePage_ = cpSymbol;
  } else if (encodingID_ == 0) {
    metrics_.symbolic = symbolBase.has_value();
    symbolBase_ = symbolBase.value_or(0);
    // A caller that works with glyph indexes keeps its code page, since cpSymbol would change what
    // its codes mean.
    if (symbolBase) {
      if (codePage_ != cpGlyphIndexes) codePage_ = cpSymbol;
      embedRequested_ = true;
    } else if (codePage_ == cpSymbol && !outlines.takesSymbolPage) {
      throw CDrvException(kNoSymbolEncoding);
    } else {
      nonSymbolCodes_ = true;
    }
  }

  // Up to here encodingID_ told which subtable was found; now it becomes the encoding to be
  // written. The tests above must therefore come first. The last branch also replaces an earlier
  // embedding request by what the font permits.
  if (cidMode_ || outlines.isCIDKeyed) {
    encodingID_ = 1;
    if (codePage_ != cpExtCMap) embedRequested_ = true;
  } else if (codePage_ == cp1252 || codePage_ == cpMacRoman) {
    encodingID_ = 1;
  } else {
    encodingID_ = 0;
    embedRequested_ = !IsEmbeddingRestricted();
  }
}

bool CTrueTypeBase::ApplyWidths(std::span<const uint16_t> codes, uint16_t first,
                                std::span<const float> widths) {
  // Without codes nothing can be compared, so only an empty list of widths agrees.
  if (codes.empty()) return widths.empty();
  IGlyphManager& manager = *glyphManager_;
  const auto differ = [&](uint16_t glyph, int32_t width) {
    return std::abs(manager.GetGlyphWidth(glyph) - width);
  };
  if (metrics_.fixedPitch && !widths.empty()) {
    const uint16_t width = widthOf(widths[0]);
    // One width speaks for the whole font here: if glyph 0 is within 20 of it, all glyphs receive
    // it.
    if (differ(0, width) > 20) return false;
    metrics_.missingWidth = metrics_.defaultAdvance = width;
    for (uint32_t glyph = 0; glyph < numGlyphs_; ++glyph)
      manager.SetGlyphWidth(static_cast<uint16_t>(glyph), width);
    return true;
  }
  for (size_t i = 0; i < widths.size() && first + i < codes.size(); ++i) {
    const uint16_t width = widthOf(widths[i]);
    if (width == 0) continue;
    const uint16_t glyph = manager.CodeToGlyph(codes[first + i]);
    // A font width of 504 accepts a document width of 500 and is set to it, while 506 is refused.
    // Glyphs that were set before a refusal keep their new widths.
    if (differ(glyph, width) > 5) return false;
    if (differ(glyph, width) != 0 && !manager.SetGlyphWidth(glyph, width)) return false;
  }
  metrics_.missingWidth = manager.GetCodeWidth(codes[0]);
  return true;
}

std::optional<uint16_t> CTrueTypeBase::FindGlyphByName(std::string_view name) const {
  // The map is filled by the first search that finds it empty, although the method is const. Of
  // several glyphs with one name the first stays. The keys are views that own no text, so what
  // glyphNames refers to has to outlast the map.
  if (glyphsByName_.empty() && HasPostTable()) {
    const auto& names = headers_->post->glyphNames;
    for (size_t i = 0; i < names.size(); ++i) glyphsByName_.try_emplace(names[i], static_cast<uint16_t>(i));
  }
  const auto glyph = glyphsByName_.find(name);
  return glyph == glyphsByName_.end() ? std::nullopt : std::optional(glyph->second);
}

uint16_t CTrueTypeBase::GlyphNameToCode(std::string_view name) const {
  const auto glyph = FindGlyphByName(name);
  if (!glyph) return GlyphNameToUnicode(name);
  const uint32_t code = glyphManager_->GlyphToCode(*glyph);
  // Once the font has a glyph of this name, its code decides. A code above 0xFFFF gives 0, and the
  // Unicode value of the name is not tried.
  return code <= 0xFFFF ? static_cast<uint16_t>(code) : 0;
}

}  // namespace DRV_FONT
