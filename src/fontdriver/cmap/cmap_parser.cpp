/*
 * Runs the scan of a CMap resource, completes what it found and answers lookups from the result.
 * Parse lets Reader fill the header and the mappings; at "usecmap" the base is parsed by a second
 * parser, whose mappings replace those read so far. Hashes and indexes are made after the scan, so
 * lookups have to wait for Parse to return. A lookup finds the codespace range first, then an
 * entry in it, and then falls back on the notdef ranges.
 */
#include "fontdriver/cmap/cmap_parser.h"

#include <algorithm>

#include "fontdriver/cmap/cmap_reader.h"
#include "fontdriver/font_name.h"
#include "foundation/stream.h"

namespace DRV_FONT {

namespace {

constexpr int64_t kHeaderSize = 4096;  // of a file that is read for its header only
constexpr uint32_t kMostCMaps = 16;    // in a chain of "usecmap"

}  // namespace

void CCMapParser::Parse(const CMapCatalogue* catalogue, DEDIRO::CStream& stream, bool headerOnly,
                        bool keepProgram) {
  if (parsed_) return;
  if (!stream.IsMemoryMode()) {
    const int64_t loaded = headerOnly ? stream.LoadFileMax(kHeaderSize) : stream.LoadFile();
    if (loaded < 0) throw DEDIRO::CDrvException(static_cast<int32_t>(loaded));
  }
  Parse(catalogue, stream.Contents(), headerOnly, keepProgram);
}

void CCMapParser::Parse(const CMapCatalogue* catalogue, std::span<const uint8_t> text, bool headerOnly,
                        bool keepProgram) {
  if (parsed_) return;
  // Set before the scan, so after an exception a second Parse does nothing until Reset is called.
  parsed_ = true;
  keepProgram_ = keepProgram && !headerOnly;
  // A position and not a reference, because attaching base CMaps can reallocate the list. It need
  // not be 0, since Reset keeps earlier programs.
  const size_t place = programs_.size();
  if (keepProgram_) programs_.emplace_back().program.assign(text.begin(), text.end());

  const bool complete = Reader(*this, catalogue, text, headerOnly).run();
  if (complete && headerOnly && !header_.isComplete()) throw DEDIRO::CDrvException(kCMapError);
  // Has to precede setHashes, as the Ordering is part of rosHash. The value also makes IsIdentity
  // true.
  if (complete && !header_.registry.empty() && header_.ordering.empty()) {
    header_.ordering = "Identity";
    irregular_ = true;
  }
  setHashes();
  if (headerOnly) return;

  mappings_.finish();
  // finish() has dropped the ranges without mappings, so a CMap that declares a codespace but maps
  // nothing counts as irregular too.
  if (!mappings_.hasCodespace()) irregular_ = true;
  if (!keepProgram_) return;
  TCMapProgram& own = programs_[place];
  own.cmapName = header_.cmapName;
  own.registry = header_.registry;
  own.ordering = header_.ordering;
  own.supplement = header_.supplement;
  own.wmode = GetWMode();
}

void CCMapParser::setHashes() {
  uint32_t running = DEDIRO::kNameHashStart;
  header_.nameHash = DEDIRO::CalcNameHash(running, DEDIRO::NameHash::LowerCase, header_.cmapName);
  running = DEDIRO::kNameHashStart;
  // The running value is carried on into the Ordering, so that one hash covers both texts.
  DEDIRO::CalcNameHash(running, DEDIRO::NameHash::LowerCase, header_.registry);
  header_.rosHash = DEDIRO::CalcNameHash(running, DEDIRO::NameHash::LowerCase, header_.ordering);
}

void CCMapParser::LoadBaseCMap(const CMapCatalogue* catalogue) {
  uint32_t running = DEDIRO::kNameHashStart;
  const uint32_t hash = DEDIRO::CalcNameHash(running, DEDIRO::NameHash::LowerCase, header_.baseCMap);
  const TCMapFile* file = catalogue ? catalogue->FindCMap(hash) : nullptr;
  if (!file) throw DEDIRO::CDrvException(kBaseCMapNotFound);
  DEDIRO::CStream stream;
  if (!stream.Open(file->filePath.c_str(), "rb")) throw DEDIRO::CDrvException(kCannotOpenFile);
  CCMapParser base;
  ParseBaseCMap(catalogue, base, stream);
}

void CCMapParser::ParseBaseCMap(const CMapCatalogue* catalogue, CCMapParser& base, DEDIRO::CStream& stream) {
  base.depth_ = depth_ + 1;
  // Checked before parsing, so a CMap that builds upon itself ends here instead of recursing on.
  // The first CMap has depth 0 and the base that would get 16 is refused, which leaves 16 CMaps in
  // a chain.
  if (base.depth_ == kMostCMaps) throw DEDIRO::CDrvException(kCMapError);
  base.Parse(catalogue, stream, false, keepProgram_);
  AttachBaseCMap(base);
}

void CCMapParser::AttachBaseCMap(CCMapParser& base) {
  // Ranges declared before "usecmap" are lost when the base moves in. The base's header is not
  // taken over, so name, collection and writing mode remain those of this CMap.
  if (mappings_.hasCodespace()) irregular_ = true;
  std::ranges::move(base.programs_, std::back_inserter(programs_));
  mappings_.useBase(base.mappings_);
}

void CCMapParser::Reset() {
  // The two hashes outlive the reset, so the CMap can still be identified by them.
  TCMapHeader empty;
  empty.nameHash = header_.nameHash;
  empty.rosHash = header_.rosHash;
  header_ = std::move(empty);
  mappings_ = {};
  parsed_ = irregular_ = false;
}

std::string CCMapParser::GetROSName() const {
  const std::string name = header_.registry + '-' + header_.ordering;
  // The suffix adds five characters, so the longest result has 127.
  if (header_.registry.empty() || header_.ordering.empty() || header_.registry.size() > 121 ||
      name.size() > 122) {
    return {};
  }
  return name + "-UCS2";
}

uint16_t CCMapParser::cidIn(const TCodespaceRange& range, uint32_t code) const {
  // An entry wins even if it gives CID 0; notdef ranges count only for codes without an entry.
  if (const TCMapEntry* entry = mappings_.findEntry(range, code)) {
    return static_cast<uint16_t>(mappings_.cid(*entry, code));
  }
  return mappings_.findNotdef(code).value_or(0);
}

size_t CCMapParser::GetCID(std::span<const uint8_t> text, uint16_t& cid) const {
  cid = 0;
  const size_t longest = mappings_.longestCode();
  // Where all codes have two bytes the value alone decides. This gives what decode would, since
  // that also accepts a code that only fits by value.
  if (longest == 2 && mappings_.shortestCode() == 2) {
    if (text.size() < 2) return 1;
    const uint32_t code = text[0] << 8 | text[1];
    if (const TCodespaceRange* range = mappings_.findRange(code)) cid = cidIn(*range, code);
    return 2;
  }
  // Only before finish() is the longest length 0, as after a header-only Parse.
  if (longest == 0) return text.empty() ? 1 : 2;
  return decode(text, 1, cid);
}

// A unit is two bytes of a code, or a code of one byte.
size_t CCMapParser::GetCIDW(std::u16string_view text, uint16_t& cid) const {
  cid = 0;
  // With one-byte codes only, decode would look at 1 / 2 = 0 units and could return 0, which
  // callers must never get.
  return mappings_.longestCode() < 2 ? 1 : decode(text, 2, cid);
}

// Byte by byte, as the codespace is declared, or where that gives no code, by the whole value. An unknown
// code has the longest length there is.
template <class Text>
size_t CCMapParser::decode(const Text& text, uint32_t unitSize, uint16_t& cid) const {
  struct {
    const TCodespaceRange* range = nullptr;
    uint32_t code = 0;
    size_t units = 0;
  } loose;
  const size_t most = std::min<size_t>(mappings_.longestCode() / unitSize, text.size());
  uint32_t code = 0;
  for (size_t units = 1; units <= most; ++units) {
    code = code << 8 * unitSize | text[units - 1];
    const TCodespaceRange* range = mappings_.findRange(code, static_cast<uint32_t>(units * unitSize));
    // A unit up to 0xFF may also be a one-byte code, which the search by length 2 does not find.
    if (!range && unitSize == 2 && code <= 0xFF) range = mappings_.findRange(code, 1);
    if (!range) continue;
    if (range->containsBytes(code)) {
      cid = cidIn(*range, code);
      return units;
    }
    // The first match by value is only remembered, because a longer code that fits byte by byte
    // takes precedence.
    if (!loose.range) loose = {range, code, units};
  }
  if (loose.range) {
    cid = cidIn(*loose.range, loose.code);
    return loose.units;
  }
  // If the text ends within the longest length, only one unit is skipped and the rest gets its own
  // try. With codes of up to two bytes, three unknown bytes give 2 and two give 1. Empty text
  // gives 1 as well.
  return most == text.size() ? 1 : most;
}

uint32_t CCMapParser::CodeToCID(uint32_t code) const {
  const TCodespaceRange* range = mappings_.findRange(code);
  if (!range) return 0;
  if (const TCMapEntry* entry = mappings_.findEntry(*range, code)) return mappings_.cid(*entry, code);
  // Notdef ranges are never asked about code 0, nor about a code outside the codespace, which has
  // returned already.
  return code == 0 ? 0 : mappings_.findNotdef(code).value_or(0);
}

std::u16string CCMapParser::CodeToUnicode(uint32_t code) const {
  const TCodespaceRange* range = mappings_.findRange(code);
  if (!range) return {u'\0'};
  std::u16string text;
  if (const TCMapEntry* entry = mappings_.findEntry(*range, code)) {
    mappings_.appendText(*entry, code, text);
  } else {
    text = code == 0 ? u'\0' : static_cast<char16_t>(mappings_.findNotdef(code).value_or(0));
  }
  return text;
}

void CCMapParser::appendText(uint16_t cid, size_t codeLength, char16_t unmapped, std::u16string& out) const {
  const TCodespaceRange* range = mappings_.findRange(cid);
  if (!range) {
    out += u'\xFFFD';
  } else if (const TCMapEntry* entry = mappings_.findEntry(*range, cid)) {
    mappings_.appendText(*entry, cid, out);
  } else {
    // The length is that of the code in the encoding CMap, so only notdef ranges declared for such
    // codes apply.
    const uint16_t notdef = mappings_.findNotdef(cid, static_cast<uint32_t>(codeLength)).value_or(0);
    out += notdef == 0 ? unmapped : static_cast<char16_t>(notdef);
  }
}

int64_t CCMapParser::WriteUnicode(uint32_t code, DEDIRO::CStream& out) const {
  const TCodespaceRange* range = mappings_.findRange(code);
  std::u16string text;
  if (const TCMapEntry* entry = range ? mappings_.findEntry(*range, code) : nullptr) {
    mappings_.appendText(*entry, code, text);
  } else if (code == 0) {
    text = u'\0';
  } else {
    const uint16_t notdef = range ? mappings_.findNotdef(code).value_or(0) : 0;
    // Unlike CodeToUnicode, which gives 0, a code without a meaning is written as U+FFFD; only
    // code 0 becomes <0000>.
    text = notdef == 0 ? u'\xFFFD' : static_cast<char16_t>(notdef);
  }
  std::string line = "<";
  for (char16_t unit : text) {
    // Four digits a unit, highest first, so the units D840 DC02 become <D840DC02>.
    for (int shift = 12; shift >= 0; shift -= 4) line += "0123456789ABCDEF"[unit >> shift & 15];
  }
  return out.Write(line += ">\n");
}

}  // namespace DRV_FONT
