// Reading a program, and what follows directly from what was read.
#include "fontdriver/cff/cff_program.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "fontdriver/cff/cff_standard.h"
#include "fontdriver/font_name.h"

namespace DRV_FONT {

using DEDIRO::ByteReader;
using DEDIRO::CDrvException;

namespace {

constexpr TCFFFontDict::Matrix kDefaultMatrix = {0.001, 0, 0, 0.001, 0, 0};

// The parts at the head of a program, which follow one another.
struct Heads {
  // Each INDEX starts where the one before it ends, so the members must stay declared in this
  // order, which is the order of their initialization.
  explicit Heads(const ByteReader& data)
      : names(data, headerSize(data), true),
        topDicts(data, names.end(), true),
        strings(data, topDicts.end(), false) {}

  static uint8_t headerSize(const ByteReader& data) {
    // The header gives its own length, and the names begin behind it even when it is longer than
    // four bytes.
    const uint8_t size = data.u8(2);
    if (data.u8(0) != 1 || size < 4 || data.u8(3) > 4) throw CDrvException(kBadFontDictionary);
    return size;
  }

  TCFFIndex names;
  TCFFIndex topDicts;
  TCFFIndex strings;
};

std::string text(std::span<const uint8_t> bytes) { return {bytes.begin(), bytes.end()}; }

std::string withoutSubsetTag(std::string name) {
  // "ABCDEF+Name" becomes "Name". At least eight characters are asked for, so that something is
  // left behind the tag.
  if (name.size() >= 8 && name[6] == '+') name.erase(0, 7);
  return name;
}

// 0 for a scale that no font uses.
uint16_t unitsOfScale(double scale) {
  // 0.001 gives 1000. A scale of 0 gives infinity, which fails the range check below and ends as
  // 0.
  const double units = std::round(1 / std::abs(scale));
  return units >= 1 && units <= 0xFFFF ? static_cast<uint16_t>(units) : 0;
}

std::string stringOfIndex(const TCFFIndex& strings, double number) {
  if (number >= 0 && number < kStandardStringCount)
    return std::string(standardString(static_cast<uint16_t>(number)));
  // Checked before the cast, since the operand is a double and may lie outside the integer's
  // range.
  if (number < 0 || number > 0xFFFF) throw CDrvException(kBadFontDictionary);
  const auto bytes = strings.element(static_cast<uint32_t>(number) - kStandardStringCount);
  if (bytes.empty()) throw CDrvException(kBadFontDictionary);
  return text(bytes);
}

std::optional<TCFFCIDInfo> readCIDInfo(std::span<const uint8_t> program) {
  const Heads heads(ByteReader(program, kBadFontDictionary));
  const auto topDict = heads.topDicts.element(0);
  if (topDict.empty()) throw CDrvException(kBadFontDictionary);
  DictReader first(topDict);  // a CID-keyed font says so at once
  // Any other first operator means a name-keyed font, which is no error.
  if (!first.next() || first.op() != kOpROS || first.operands().size() != 3) return std::nullopt;

  TCFFCIDInfo info;
  info.registry = stringOfIndex(heads.strings, first.operands()[0]);
  info.ordering = stringOfIndex(heads.strings, first.operands()[1]);
  info.supplement = static_cast<int32_t>(std::clamp(first.operands()[2], 0.0, 65535.0));
  uint32_t running = DEDIRO::kNameHashStart;
  // The hash runs on through `running`, so the ordering continues from the registry.
  DEDIRO::CalcNameHash(running, DEDIRO::NameHash::LowerCase, info.registry);
  info.hash = DEDIRO::CalcNameHash(running, DEDIRO::NameHash::LowerCase, info.ordering);
  return info;
}

}  // namespace

std::string CCFFProgram::ReadFontName(std::span<const uint8_t> program) {
  const ByteReader data(program, kBadFontDictionary);
  return withoutSubsetTag(text(TCFFIndex(data, Heads::headerSize(data), true).element(0)));
}

int32_t CCFFProgram::GetCIDSystemInfo(std::span<const uint8_t> program, std::optional<TCFFCIDInfo>& info) {
  try {
    // Assigned only after a complete read, so a failure leaves `info` as the caller passed it.
    info = readCIDInfo(program);
    return 0;
  } catch (const CDrvException& failure) {
    return failure.code();
  } catch (...) {
    return kUnknownError;
  }
}

CCFFProgram::CCFFProgram(FontData file, uint64_t offset)
    : file_(std::move(file)),
      data_(ByteReader(*file_, kBadFontDictionary).from(offset)),
      budget_(data_.size()) {
  // data_ already begins at the offset; LoadCFF needs it only as the key for the parts kept with
  // the file.
  LoadCFF(offset);
}

// The order matters: the charstrings give numGlyphs(), which charset, encoding and FDSelect rely
// on, and the supplements of an encoding and the glyph names need the charset.
void CCFFProgram::LoadCFF(uint64_t offset) {
  const Heads heads(data_);
  readStrings(heads.strings);
  fontName_ = withoutSubsetTag(text(heads.names.element(0)));
  // The global subroutines have no offset of their own; they follow the String INDEX directly.
  globalSubrs_ = TCFFIndex(data_, heads.strings.end(), false);
  top_ = readFontDict(heads.topDicts.element(0));
  charStrings_ = TCFFIndex(data_, top_.charStrings, true);
  if (top_.isCIDKeyed()) {
    cidMap_ = file_->part<std::vector<uint16_t>>(offset, [this] { return readCIDMap(); });
    readFontDicts();
    fdSelect_ = file_->part<std::vector<uint8_t>>(offset, [this] { return readFDSelect(); });
    unitsPerEm_ = unitsPerEmOf(fontDicts_.front());
    return;
  }
  readCharset();
  // A matrix that only spells out the default is treated as left out.
  if (top_.fontMatrix == kDefaultMatrix) top_.fontMatrix.reset();
  unitsPerEm_ = unitsPerEmOf(top_);
  readEncoding();
  nameGlyphs();
}

void CCFFProgram::readStrings(const TCFFIndex& strings) {
  strings_.resize(strings.count());
  for (uint32_t i = 0; i < strings.count(); ++i) {
    strings_[i] = text(strings.element(i));
    // A placeholder such as "undef3" keeps nameGlyphs from rejecting the font over an empty
    // string.
    if (strings_[i].empty()) strings_[i] = "undef" + std::to_string(i);
  }
}

TCFFFontDict CCFFProgram::readFontDict(std::span<const uint8_t> data) const {
  TCFFFontDict dict;
  parseTopDict(data, dict);
  if (dict.charstringType != 1 && dict.charstringType != 2) throw CDrvException(kUnknownCharstringFormat);
  // Dropping an unusable matrix here keeps unitsPerEmOf from returning 0, by which scaledWidth
  // would divide.
  if (dict.fontMatrix && unitsOfScale((*dict.fontMatrix)[0]) == 0) dict.fontMatrix.reset();

  const auto [size, offset] = dict.privateRange;
  if (size == 0 || offset == 0) return dict;
  parsePrivateDict(data_.bytes(offset, size), dict.privateDict);
  const uint32_t subrs = dict.privateDict.subrs;
  // The offset counts from the start of the Private DICT: a DICT at 1000 with subrs 40 has its
  // subroutines at 1040.
  if (subrs != 0) dict.localSubrs = TCFFIndex(data_, uint64_t{offset} + subrs, false);
  return dict;
}

void CCFFProgram::readCharset() {
  // Values 0 to 2 choose a predefined charset; larger ones are offsets.
  if (top_.charset > 2) return readStoredCharset(top_.charset);
  charset_ = predefinedCharset(top_.charset);
  if (numGlyphs() > charset_.size()) throw CDrvException(kBadFontDictionary);
  charset_.resize(numGlyphs());
}

void CCFFProgram::readStoredCharset(uint64_t offset) {
  const uint8_t format = data_.u8(offset++);
  if (format > 2) throw CDrvException(kBadFontDictionary);
  charset_.reserve(numGlyphs());
  // Glyph 0 is not stored in the font's list, so its entry is supplied here.
  charset_.push_back(0);
  while (charset_.size() < numGlyphs()) {
    uint32_t value = data_.u16(offset);
    // Format 0 lists single values; formats 1 and 2 list ranges, with the number of further glyphs
    // in one or two bytes. First value 34 with 2 left gives 34, 35 and 36. An entry thus takes 2 +
    // format bytes.
    uint32_t left = format == 0 ? 0 : format == 1 ? data_.u8(offset + 2) : data_.u16(offset + 2);
    offset += 2 + format;
    for (++left; left > 0 && charset_.size() < numGlyphs(); --left)
      charset_.push_back(static_cast<uint16_t>(value++));
  }
}

std::vector<uint16_t> CCFFProgram::readCIDMap() {
  readCharset();
  // For a CID-keyed font the charset holds CIDs. Taking it out leaves charset_ empty, and so
  // glyphName gives no names.
  const std::vector<uint16_t> cids = std::exchange(charset_, {});
  std::vector<uint16_t> glyphs(size_t{*std::ranges::max_element(cids)} + 1);
  // CIDs 0, 5, 9 give a table of ten entries with 1 at 5 and 2 at 9. Gaps stay 0, and of glyphs
  // with the same CID the last one counts.
  for (size_t glyph = 0; glyph < cids.size(); ++glyph) glyphs[cids[glyph]] = static_cast<uint16_t>(glyph);
  return glyphs;
}

void CCFFProgram::readFontDicts() {
  const TCFFIndex dicts(data_, top_.fdArray, true);
  const uint32_t count = std::min(dicts.count(), 256u);  // a glyph names its DICT in one byte
  for (uint32_t i = 0; i < count; ++i) fontDicts_.push_back(readFontDict(dicts.element(i)));
}

std::vector<uint8_t> CCFFProgram::readFDSelect() const {
  std::vector<uint8_t> dicts(numGlyphs());
  const uint64_t offset = top_.fdSelect;
  const uint8_t format = data_.u8(offset);
  if (format == 0) {
    std::ranges::copy(data_.bytes(offset + 1, numGlyphs()), dicts.begin());
  } else if (format == 3) {
    // Each range takes three bytes, its first glyph and its DICT; two more bytes at the end hold
    // the glyph behind the last range.
    const ByteReader ranges = data_.part(offset + 3, data_.u16(offset + 1) * uint64_t{3} + 2);
    size_t first = ranges.u16(0);
    for (uint64_t at = 3; at < ranges.size(); at += 3) {
      const size_t next = ranges.u16(at);
      // A falling start would make the fill below run backwards.
      if (next < first) throw CDrvException(kBadFontDictionary);
      // Both ends are cut to the number of glyphs. The DICT number, at - 1, belongs to the range
      // that ends at `next`; whether that DICT exists is checked in dictOf.
      std::fill(dicts.begin() + std::min(first, dicts.size()), dicts.begin() + std::min(next, dicts.size()),
                ranges.u8(at - 1));
      first = next;
    }
  }
  return dicts;
}

void CCFFProgram::readEncoding() {
  // The standard encodings are left to the names of the glyphs.
  if (top_.encoding < 2) return;
  hasOwnEncoding_ = true;
  const uint64_t supplements = readStoredEncoding(top_.encoding);
  // The high bit of the format byte announces supplements, which start where the main table ends.
  if (data_.u8(top_.encoding) & 0x80) readSupplements(supplements);
}

uint64_t CCFFProgram::readStoredEncoding(uint64_t offset) {
  const uint8_t format = data_.u8(offset) & 0x7F, count = data_.u8(offset + 1);
  if (format > 1) throw CDrvException(kBadFontDictionary);
  offset += 2;
  uint16_t glyph = 1;
  // The loop goes on when the glyphs have run out, because the returned offset must lie behind all
  // entries for the supplements to be found.
  for (int i = 0; i < count; ++i, offset += 1 + format) {
    const int first = data_.u8(offset), last = first + (format == 1 ? data_.u8(offset + 1) : 0);
    // Glyphs are numbered upwards from 1 in the order of the codes: a first range of 65 with 2
    // more maps 65, 66 and 67 to glyphs 1, 2 and 3.
    for (int code = first; code <= std::min(last, 255) && glyph < numGlyphs(); ++code)
      codeTable_[static_cast<size_t>(code)] = glyph++;
  }
  return offset;
}

void CCFFProgram::readSupplements(uint64_t offset) {
  const uint8_t count = data_.u8(offset++);
  // Each supplement gives a further code to a glyph found by its string number; one that names no
  // glyph leaves the code as it was.
  for (int i = 0; i < count; ++i, offset += 3)
    if (const uint16_t glyph = glyphOfSID(data_.u16(offset + 1))) codeTable_[data_.u8(offset)] = glyph;
}

std::string_view CCFFProgram::stringOf(uint16_t sid) const {
  if (sid < kStandardStringCount) return standardString(sid);
  const size_t i = sid - size_t{kStandardStringCount};
  return i < strings_.size() ? std::string_view(strings_[i]) : std::string_view();
}

uint16_t CCFFProgram::glyphOfSID(uint16_t sid) const {
  const auto found = std::ranges::find(charset_, sid);
  return found == charset_.end() ? 0 : static_cast<uint16_t>(found - charset_.begin());
}

uint8_t CCFFProgram::fontDictOf(uint16_t glyph) const {
  return fdSelect_ && glyph < fdSelect_->size() ? (*fdSelect_)[glyph] : 0;
}

const TCFFFontDict& CCFFProgram::dictOf(uint16_t glyph) const {
  if (!IsCIDKeyed()) return top_;
  const uint8_t i = fontDictOf(glyph);
  if (i >= fontDicts_.size()) throw CDrvException(kBadFontDictionary);
  return fontDicts_[i];
}

// The matrices of a CID-keyed font multiply. Some fonts repeat the whole scale in both places; then that of
// the font DICT counts, as no font has a million units.
uint16_t CCFFProgram::unitsPerEmOf(const TCFFFontDict& dict) const {
  if (!dict.fontMatrix) return top_.fontMatrix ? unitsOfScale((*top_.fontMatrix)[0]) : 1000;
  const double scale = (*dict.fontMatrix)[0];
  // Without the comparison with top_, a name-keyed font would have its own scale multiplied by
  // itself.
  if (&dict == &top_ || !top_.fontMatrix) return unitsOfScale(scale);
  // Scales 1 and 0.001 give 1000. With 0.001 in both places the product stands for 1000000 units,
  // which yields 0, and the font DICT alone gives 1000.
  const uint16_t both = unitsOfScale(scale * (*top_.fontMatrix)[0]);
  return both ? both : unitsOfScale(scale);
}

CType2CharString CCFFProgram::interpreterOf(uint16_t glyph) const {
  const TCFFFontDict& dict = dictOf(glyph);
  // Type 1 charstrings pass when the font is loaded and are refused only here, when a glyph is
  // interpreted.
  if (dict.charstringType != 2) throw CDrvException(kNotImplemented);
  return {globalSubrs_, dict, budget_};
}

uint16_t CCFFProgram::CIDToGlyph(uint16_t glyphOrCID) const {
  if (IsCIDKeyed()) return glyphOrCID < cidMap_->size() ? (*cidMap_)[glyphOrCID] : 0;
  return glyphOrCID < numGlyphs() ? glyphOrCID : 0;
}

int32_t CCFFProgram::scaledWidth(uint16_t glyph, int32_t fontUnits) const {
  // In 64 bits, as the product can exceed 32. A width of 1024 at 2048 units per em gives 500;
  // negative widths become 0.
  const int64_t width = int64_t{fontUnits} * 1000 / unitsPerEmOf(dictOf(glyph));
  return static_cast<int32_t>(std::clamp<int64_t>(width, 0, 0xFFFF));
}

uint16_t CCFFProgram::GetGlyphWidth(uint16_t glyph) const {
  if (glyph >= numGlyphs()) return 0;
  // -1 marks a glyph not yet measured; scaledWidth gives nothing below 0, so the two cannot be
  // confused. If the interpreter throws, the mark stays and the next call tries again.
  if (widths_.empty()) widths_.assign(numGlyphs(), -1);
  int32_t& width = widths_[glyph];
  if (width < 0) width = scaledWidth(glyph, interpreterOf(glyph).ParseGlyph(charStrings_.element(glyph)));
  return static_cast<uint16_t>(width);
}

void CCFFProgram::BuildOutline(uint16_t glyph, CGlyphPath& path) const {
  const auto draw = [&](uint16_t part, CGlyphPath::Point origin) {
    return interpreterOf(part).BuildOutline(charStrings_.element(part), path, origin);
  };
  const std::optional<TAccentParts> accent = draw(glyph, {});
  // The parts are found through string numbers, which a CID-keyed font does not have.
  if (!accent || IsCIDKeyed()) return;
  // The base is drawn at the origin, then the accent at its offset. A part that is itself accented
  // is an error, which limits the depth to one level.
  const bool nested =
      draw(standardGlyph(accent->baseCode), {}) || draw(standardGlyph(accent->accentCode), accent->offset);
  if (nested) throw CDrvException(kBadFontDictionary);
}

// The glyph of a code in StandardEncoding, by which accented glyphs name their parts.
uint16_t CCFFProgram::standardGlyph(uint16_t code) const {
  const uint16_t sid = code < 256 ? predefinedEncoding(0)[code] : 0;
  const uint16_t glyph = sid ? glyphOfSID(sid) : 0;
  // A missing part is an error, so glyph 0 is not drawn in its place.
  if (glyph == 0) throw CDrvException(kBadFontDictionary);
  return glyph;
}

}  // namespace DRV_FONT
