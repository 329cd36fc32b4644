// Writing the subset of a program as a complete program of its own.
#include <algorithm>
#include <deque>
#include <map>
#include <tuple>
#include <utility>

#include "fontdriver/cff/cff_program.h"
#include "fontdriver/cff/cff_standard.h"

namespace DRV_FONT {

using DEDIRO::ByteWriter;
using DEDIRO::CDrvException;

namespace {

using Bytes = std::vector<uint8_t>;

constexpr uint8_t kHeaderSize = 4;

// The values of a charset from glyph 1 on, in the shortest of the three formats.
Bytes charsetOf(std::span<const uint16_t> values) {
  struct Run {
    uint16_t first;
    size_t length;
  };
  std::vector<Run> runs;
  size_t shortRuns = 0;
  for (uint16_t value : values) {
    if (runs.empty() || value != runs.back().first + runs.back().length) runs.push_back({value, 0});
    if (runs.back().length++ % 256 == 0) ++shortRuns;
  }
  const size_t sizes[] = {values.size() * 2, shortRuns * 3, runs.size() * 4};
  const auto format = static_cast<uint32_t>(std::ranges::min_element(sizes) - sizes);

  ByteWriter out;
  out.u8(format);
  if (format == 0) {
    for (uint16_t value : values) out.u16(value);
    return out.take();
  }
  const size_t longest = format == 1 ? 256 : 65536;
  for (const Run& run : runs)
    for (size_t done = 0; done < run.length; done += longest) {
      const auto left = static_cast<uint32_t>(std::min(run.length - done, longest) - 1);
      out.u16(static_cast<uint32_t>(run.first + done));
      if (format == 2) out.u8(left >> 8);
      out.u8(left);
    }
  return out.take();
}

size_t totalSize(std::span<const Bytes> elements) {
  size_t total = 0;
  for (const Bytes& element : elements) total += element.size();
  return total;
}

void writeIndexOf(ByteWriter& out, std::span<const Bytes> elements) {
  writeIndex(out, std::vector<std::span<const uint8_t>>(elements.begin(), elements.end()));
}

void writeOffset(ByteWriter& out, size_t offset, uint16_t op) {
  writeDictInt(out, static_cast<int32_t>(offset));
  writeDictOperator(out, op);
}

}  // namespace

class CCFFProgram::SubsetWriter {
 public:
  SubsetWriter(const CCFFProgram& font, bool asCIDFont, bool keepCIDs);
  Bytes write(std::string_view fontName) const;

 private:
  struct Dict {
    TCFFFontDict record;
    Bytes privateData;
  };
  // Where the parts lie that DICTs point to. Offsets and sizes of DICTs depend on each other.
  struct Layout {
    size_t charset = 0;
    size_t encodingOrFDSelect = 0;
    size_t charStrings = 0;
    size_t fontDicts = 0;
    std::vector<size_t> privateDicts;  // of the font DICTs, then of the Top DICT
    size_t end = 0;
    bool operator==(const Layout&) const = default;
  };

  bool isCIDKeyed() const { return !fontDicts_.empty(); }
  void sortByName();
  void collectCodes();
  void selectFontDicts();
  void makeCIDKeyed();
  void composeAccentedGlyphs();
  const TCFFGlyph* composed(const TCFFGlyph& glyph);
  void numberStrings();
  uint16_t newSID(uint16_t sid);
  uint16_t addString(std::string_view text);
  void writeCIDCharset(bool keepCIDs);
  void writePositionCharset();
  void writeEncoding();
  void writeFDSelect();

  Bytes topDict(const Layout& layout) const;
  std::vector<Bytes> fontDicts(const Layout& layout) const;
  Layout place(size_t start, std::span<const Bytes> fontDicts) const;

  const CCFFProgram& font_;
  std::vector<const TCFFGlyph*> glyphs_;            // in the order of writing
  std::deque<TCFFGlyph> composed_;                  // those that differ from the font's
  std::vector<uint16_t> sids_;                      // of glyphs_ after the first, numbered for the subset
  std::map<uint16_t, std::vector<uint8_t>> codes_;  // by glyph, where the program brings its own encoding
  Dict top_;
  std::vector<Dict> fontDicts_;
  std::vector<uint8_t> newFontDict_ = std::vector<uint8_t>(256);  // by number in the loaded font
  std::vector<Bytes> strings_;
  std::map<uint16_t, uint16_t> newSIDs_;
  Bytes charset_;
  Bytes encodingOrFDSelect_;
  size_t charStringsSize_ = 0;
};

CCFFProgram::SubsetWriter::SubsetWriter(const CCFFProgram& font, bool asCIDFont, bool keepCIDs)
    : font_(font), top_{font.top_, {}} {
  if (font.IsCIDKeyed() && !asCIDFont) throw CDrvException(kUnknownError);
  for (const TCFFGlyph& glyph : font.subset_) glyphs_.push_back(&glyph);
  if (asCIDFont) {
    composeAccentedGlyphs();
  } else {
    sortByName();
  }
  if (font.IsCIDKeyed()) selectFontDicts();
  if (!font.IsCIDKeyed() && asCIDFont && keepCIDs) makeCIDKeyed();
  numberStrings();
  for (const TCFFGlyph* glyph : glyphs_) charStringsSize_ += glyph->charString.size();

  if (isCIDKeyed()) {
    writeFDSelect();
    writeCIDCharset(keepCIDs);
  } else if (asCIDFont) {
    writePositionCharset();
  } else {
    charset_ = charsetOf(sids_);
    if (font.hasOwnEncoding_) writeEncoding();
  }
  const auto writePrivate = [](Dict& dict) {
    ByteWriter out;
    writePrivateDict(out, dict.record.privateDict);
    dict.privateData = out.take();
  };
  std::ranges::for_each(fontDicts_, writePrivate);
  writePrivate(top_);
}

// Glyphs with standard names come first. Those without a code come last, as an encoding lists the codes of
// the first glyphs.
void CCFFProgram::SubsetWriter::sortByName() {
  if (font_.hasOwnEncoding_) collectCodes();
  std::ranges::stable_sort(glyphs_, {}, [this](const TCFFGlyph* glyph) {
    const bool isCodeless = font_.hasOwnEncoding_ && glyph->glyph != 0 && !codes_.contains(glyph->glyph);
    return std::tuple(isCodeless, glyph->sid);
  });
}

// The codes for which glyphs were added, and the others that the font's encoding gives them.
void CCFFProgram::SubsetWriter::collectCodes() {
  std::array<uint16_t, 256> glyphOf = font_.codeTable_;
  for (const TCFFGlyph* glyph : glyphs_)
    if (glyph->code > 0 && glyph->code < 256) glyphOf[glyph->code] = glyph->glyph;
  for (size_t code = 0; code < 256; ++code) {
    uint16_t glyph = glyphOf[code];
    if (glyph != 0 && font_.FindGlyph(glyph) >= 0) codes_[glyph].push_back(static_cast<uint8_t>(code));
  }
}

void CCFFProgram::SubsetWriter::selectFontDicts() {
  std::array<bool, 256> isUsed{};
  for (const TCFFGlyph* glyph : glyphs_) isUsed[glyph->fontDict] = true;
  for (size_t i = 0; i < font_.fontDicts_.size() && i < isUsed.size(); ++i) {
    if (!isUsed[i]) continue;
    newFontDict_[i] = static_cast<uint8_t>(fontDicts_.size());
    fontDicts_.push_back({font_.fontDicts_[i], {}});
  }
}

// Readers take the CIDs of a name-keyed program for glyph indexes, whatever its charset says. Where codes are
// to be the CIDs and differ from the indexes, the subset becomes a CID-keyed program.
void CCFFProgram::SubsetWriter::makeCIDKeyed() {
  bool differs = false;
  for (size_t i = 1; i < glyphs_.size(); ++i) differs |= glyphs_[i]->code != i;
  if (!differs) return;
  // The parts of accented glyphs have no CID.
  std::erase_if(glyphs_,
                [&](const TCFFGlyph* glyph) { return glyph != glyphs_.front() && glyph->code == 0; });
  Dict only;
  std::swap(only.record.privateDict, top_.record.privateDict);
  fontDicts_.push_back(std::move(only));
}

// Accented glyphs find their parts by name, and in a CID font readers know no names.
void CCFFProgram::SubsetWriter::composeAccentedGlyphs() {
  for (const TCFFGlyph*& glyph : glyphs_)
    if (glyph->isAccented) glyph = composed(*glyph);
}

// The glyph with the outlines of its parts.
const TCFFGlyph* CCFFProgram::SubsetWriter::composed(const TCFFGlyph& glyph) {
  CGlyphPath path;
  font_.BuildOutline(glyph.glyph, path);
  const int64_t width = font_.interpreterOf(glyph.glyph).ParseGlyph(glyph.charString);
  const int64_t stated = std::clamp<int64_t>(width - font_.top_.privateDict.nominalWidthX, -32768, 32767);
  TCFFGlyph& copy = composed_.emplace_back(glyph);
  copy.charString = charStringOf(path, static_cast<int32_t>(stated));
  return &copy;
}

void CCFFProgram::SubsetWriter::numberStrings() {
  if (!isCIDKeyed())
    for (size_t i = 1; i < glyphs_.size(); ++i) sids_.push_back(newSID(glyphs_[i]->sid));
  if (isCIDKeyed()) top_.record.ros = {addString("Adobe"), addString("Identity"), 0};
  for (const auto member : kDictStrings) top_.record.*member = newSID(top_.record.*member);
  for (Dict& dict : fontDicts_) {
    dict.record.ros = {};
    for (const auto member : kDictStrings) dict.record.*member = newSID(dict.record.*member);
  }
}

uint16_t CCFFProgram::SubsetWriter::newSID(uint16_t sid) {
  if (sid < kStandardStringCount) return sid;
  const std::string_view text = font_.stringOf(sid);
  if (text.empty()) return kNoString;
  const auto [entry, isNew] = newSIDs_.try_emplace(sid);
  if (isNew) entry->second = addString(text);
  return entry->second;
}

uint16_t CCFFProgram::SubsetWriter::addString(std::string_view text) {
  strings_.emplace_back(text.begin(), text.end());
  return static_cast<uint16_t>(kStandardStringCount + strings_.size() - 1);
}

void CCFFProgram::SubsetWriter::writeCIDCharset(bool keepCIDs) {
  std::vector<uint16_t> cids;
  uint16_t highest = 0;
  for (size_t i = 1; i < glyphs_.size(); ++i) {
    cids.push_back(keepCIDs ? glyphs_[i]->code : static_cast<uint16_t>(i));
    highest = std::max(highest, cids.back());
  }
  charset_ = charsetOf(cids);
  top_.record.cidCount = highest + 1;
}

// A name-keyed program in a CID font: the numbers of the glyphs serve as their names, so that readers agree
// on the CIDs.
void CCFFProgram::SubsetWriter::writePositionCharset() {
  for (size_t i = 0; i < sids_.size(); ++i) sids_[i] = static_cast<uint16_t>(i + 1);
  charset_ = charsetOf(sids_);
  const size_t left = std::max<size_t>(glyphs_.size(), 2) - 2;
  encodingOrFDSelect_ = {1, 1, 1, static_cast<uint8_t>(left)};
}

// One code for each glyph from the second on, and a list of further codes with the names of their glyphs.
void CCFFProgram::SubsetWriter::writeEncoding() {
  ByteWriter codes, more;
  for (size_t i = 1; i < glyphs_.size(); ++i) {
    const auto found = codes_.find(glyphs_[i]->glyph);
    if (found == codes_.end()) break;
    for (uint8_t code : found->second) {
      if (code == found->second.front() && codes.size() < 255) {
        codes.u8(code);
      } else {
        more.u8(code);
        more.u16(sids_[i - 1]);
      }
    }
  }
  ByteWriter out;
  out.u8(more.size() ? 0x80 : 0);
  out.u8(static_cast<uint32_t>(codes.size()));
  out.bytes(codes.data());
  if (more.size()) out.u8(static_cast<uint32_t>(more.size() / 3));
  out.bytes(more.data());
  encodingOrFDSelect_ = out.take();
}

void CCFFProgram::SubsetWriter::writeFDSelect() {
  ByteWriter out;
  if (fontDicts_.size() == 1 && glyphs_.size() >= 4) {
    out.u8(3);   // the format of ranges
    out.u16(1);  // one of them,
    out.u16(0);  // from the first glyph on,
    out.u8(0);   // in the first font DICT
    out.u16(static_cast<uint32_t>(glyphs_.size()));
  } else {
    out.u8(0);
    for (const TCFFGlyph* glyph : glyphs_) out.u8(newFontDict_[glyph->fontDict]);
  }
  encodingOrFDSelect_ = out.take();
}

Bytes CCFFProgram::SubsetWriter::topDict(const Layout& layout) const {
  ByteWriter out;
  writeTopDict(out, top_.record);
  if (!isCIDKeyed() || !top_.privateData.empty()) {
    writeDictInt(out, static_cast<int32_t>(top_.privateData.size()));
    writeOffset(out, layout.privateDicts.back(), kOpPrivate);
  }
  writeOffset(out, layout.charset, kOpCharset);
  if (isCIDKeyed()) {
    writeOffset(out, layout.encodingOrFDSelect, kOpFDSelect);
    writeOffset(out, layout.fontDicts, kOpFDArray);
  } else {
    // Without an encoding in the subset the font goes on with the Standard or Expert one.
    writeOffset(out, encodingOrFDSelect_.empty() ? top_.record.encoding : layout.encodingOrFDSelect,
                kOpEncoding);
  }
  writeOffset(out, layout.charStrings, kOpCharStrings);
  return out.take();
}

std::vector<Bytes> CCFFProgram::SubsetWriter::fontDicts(const Layout& layout) const {
  std::vector<Bytes> dicts;
  for (size_t i = 0; i < fontDicts_.size(); ++i) {
    ByteWriter out;
    writeTopDict(out, fontDicts_[i].record);
    writeDictInt(out, static_cast<int32_t>(fontDicts_[i].privateData.size()));
    writeOffset(out, layout.privateDicts[i], kOpPrivate);
    dicts.push_back(out.take());
  }
  return dicts;
}

CCFFProgram::SubsetWriter::Layout CCFFProgram::SubsetWriter::place(size_t start,
                                                                   std::span<const Bytes> fontDicts) const {
  Layout layout;
  size_t at = start;
  const auto take = [&at](size_t size) { return std::exchange(at, at + size); };
  layout.charset = take(charset_.size());
  layout.encodingOrFDSelect = take(encodingOrFDSelect_.size());
  layout.charStrings = take(indexSize(glyphs_.size(), charStringsSize_));
  if (isCIDKeyed()) layout.fontDicts = take(indexSize(fontDicts.size(), totalSize(fontDicts)));
  for (const Dict& dict : fontDicts_) layout.privateDicts.push_back(take(dict.privateData.size()));
  layout.privateDicts.push_back(take(top_.privateData.size()));
  layout.end = at;
  return layout;
}

Bytes CCFFProgram::SubsetWriter::write(std::string_view fontName) const {
  const Bytes name(fontName.begin(), fontName.end());
  const size_t fixedSize =
      kHeaderSize + indexSize(1, name.size()) + indexSize(strings_.size(), totalSize(strings_)) + 2;

  // Offsets only grow from round to round, so this comes to an end.
  Layout layout = place(0, {});
  Bytes top;
  std::vector<Bytes> fonts;
  for (Layout previous; previous != layout;) {
    previous = layout;
    top = topDict(layout);
    fonts = fontDicts(layout);
    layout = place(fixedSize + indexSize(1, top.size()), fonts);
  }

  ByteWriter out;
  out.reserve(layout.end);
  out.u16(font_.data_.u16(0));  // the version
  out.u8(kHeaderSize);
  out.u8(offsetSize(layout.end));
  writeIndexOf(out, {&name, 1});
  writeIndexOf(out, {&top, 1});
  writeIndexOf(out, strings_);
  writeIndexOf(out, {});  // global subroutines
  out.bytes(charset_);
  out.bytes(encodingOrFDSelect_);
  std::vector<std::span<const uint8_t>> charStrings;
  for (const TCFFGlyph* glyph : glyphs_) charStrings.push_back(glyph->charString);
  writeIndex(out, charStrings);
  if (isCIDKeyed()) writeIndexOf(out, fonts);
  for (const Dict& dict : fontDicts_) out.bytes(dict.privateData);
  out.bytes(top_.privateData);
  return out.take();
}

std::vector<uint8_t> CCFFProgram::WriteCFFSubset(std::string_view fontName, bool asCIDFont,
                                                 bool keepCIDs) const {
  RenewBudget();
  return SubsetWriter(*this, asCIDFont, keepCIDs).write(fontName.empty() ? fontName_ : fontName);
}

}  // namespace DRV_FONT
