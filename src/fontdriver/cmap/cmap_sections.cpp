// The mapping sections of a CMap resource.
#include "fontdriver/cmap/cmap_reader.h"

namespace DRV_FONT {

// The count in front of the opening keyword is not consulted: entries go on until an "e", the
// start of "endbfchar" and its like. p_ stays on it, so that keyword() can read the closing word.
bool CCMapParser::Reader::moreEntries() {
  nextValue();
  return p_ < end_ && *p_ != 'e';
}

// A code like <8140>; returns its length in bytes.
uint32_t CCMapParser::Reader::ReadHexCode(uint32_t& code) {
  if (p_ == end_ || *p_ != '<') fail();
  code = 0;
  size_t digits = 0;
  for (++p_; p_ < end_ && *p_ != '>'; ++p_) {
    const int digit = DEDIRO::HexDigit(*p_);
    if (digit < 0) continue;
    code = code << 4 | static_cast<uint32_t>(digit);
    ++digits;
  }
  // Whole bytes only, and four at most, as the code has to fit into 32 bits. Leading zeros count
  // towards the length: <41> gives 1 and <0041> gives 2.
  if (p_ == end_ || digits == 0 || digits > 8 || digits % 2 != 0) fail();
  ++p_;
  nextValue();
  return static_cast<uint32_t>(digits / 2);
}

// Both ends need the same number of bytes, so <00> <FFFF> fails. A last code below the first is
// let through here and turned away in rangeForSpan().
uint32_t CCMapParser::Reader::readSpan(uint32_t& first, uint32_t& last) {
  const uint32_t length = ReadHexCode(first);
  if (ReadHexCode(last) != length) fail();
  return length;
}

uint32_t CCMapParser::Reader::readCID() {
  uint32_t cid;
  if (!DEDIRO::ParseUInt(p_, end_, p_, cid)) fail();
  nextValue();
  return cid;
}

void CCMapParser::Reader::ParseCodespaceRanges() {
  while (moreEntries()) {
    uint32_t low, high;
    const uint32_t length = readSpan(low, high);
    cmap_.mappings_.addCodespaceRange(low, high, length);
  }
}

void CCMapParser::Reader::ParseNotdefChars() {
  while (moreEntries()) {
    uint32_t code;
    const uint32_t length = ReadHexCode(code);
    cmap_.mappings_.addNotdefRange({code, code, length, static_cast<uint16_t>(readCID())});
  }
}

void CCMapParser::Reader::ParseNotdefRanges() {
  while (moreEntries()) {
    uint32_t first, last;
    const uint32_t length = readSpan(first, last);
    cmap_.mappings_.addNotdefRange({first, last, length, static_cast<uint16_t>(readCID())});
  }
}

// Mappings are added to a codespace range, so a section fails if there is none yet. The first
// range is only where the search starts.
TCodespaceRange& CCMapParser::Reader::requireCodespace() {
  TCodespaceRange* range = cmap_.mappings_.firstRange();
  if (!range) fail();
  return *range;
}

// Files list their mappings in order, so the range used last mostly holds the next one.
TCodespaceRange& CCMapParser::Reader::rangeForCode(TCodespaceRange& current, uint32_t length, uint32_t code) {
  // The length is compared too, since <41> and <0041> have the same value but are different codes.
  if (current.length == length && current.contains(code)) return current;
  return cmap_.mappings_.FitRangeForCode(length, code);
}

// None: no range can take the span, or it holds no code.
TCodespaceRange* CCMapParser::Reader::rangeForSpan(TCodespaceRange*& current, uint32_t length, uint32_t first,
                                                   uint32_t last) {
  if (last < first) return nullptr;
  if (current->length == length && current->contains(first)) return current;
  TCodespaceRange* range = cmap_.mappings_.FitRangeForSpan(length, first, last);
  // A failed search leaves current as it was, so the next span still has a range to try first.
  if (range) current = range;
  return range;
}

void CCMapParser::Reader::ParseCIDChars() {
  TCodespaceRange* range = &requireCodespace();
  sawCIDMappings_ = true;
  while (moreEntries()) {
    uint32_t code;
    const uint32_t length = ReadHexCode(code);
    range = &rangeForCode(*range, length, code);
    const uint32_t cid = readCID();
    // The CID is stored as a single 16-bit unit, so 65535 is the highest that fits.
    if (cid > 0xFFFF) fail();
    const char16_t unit = static_cast<char16_t>(cid);
    cmap_.mappings_.add(*range, code, code, {&unit, 1});
  }
}

void CCMapParser::Reader::ParseCIDRanges() {
  TCodespaceRange* current = &requireCodespace();
  sawCIDMappings_ = true;
  while (moreEntries()) {
    uint32_t first, last;
    const uint32_t length = readSpan(first, last);
    TCodespaceRange* range = rangeForSpan(current, length, first, last);
    // Read even when no range was found, to bring p_ behind the entry. The limit is thus tested
    // only for spans that are stored.
    const uint32_t cid = readCID();
    if (!range) continue;
    if (cid > 0xFFFF) fail();
    const char16_t unit = static_cast<char16_t>(cid);
    cmap_.mappings_.add(*range, first, last, {&unit, 1}, first != last);
  }
}

void CCMapParser::Reader::ParseBfChars() {
  TCodespaceRange* range = &requireCodespace();
  sawBfMappings_ = true;
  while (moreEntries()) {
    uint32_t code;
    const uint32_t length = ReadHexCode(code);
    range = &rangeForCode(*range, length, code);
    ReadBfDestination(*range, code, code);
  }
}

void CCMapParser::Reader::ParseBfRanges() {
  TCodespaceRange* current = &requireCodespace();
  sawBfMappings_ = true;
  while (moreEntries()) {
    uint32_t first, last;
    const uint32_t length = readSpan(first, last);
    if (TCodespaceRange* range = rangeForSpan(current, length, first, last)) {
      ReadBfDestination(*range, first, last);
    } else {
      // The text or array still has to be passed, or the next round would read it as the start of
      // a span.
      p_ = DEDIRO::SkipObject(p_, end_);
      nextValue();
    }
  }
}

// One text for the whole span, or an array with one for each code.
void CCMapParser::Reader::ReadBfDestination(TCodespaceRange& range, uint32_t first, uint32_t last) {
  if (p_ == end_) return;
  if (*p_ != '[') return AddBfEntry(range, first, last);
  ++p_;
  nextValue();
  // The counter has 64 bits because last may be 0xFFFFFFFF, where a 32-bit one would wrap to 0 and
  // never finish. <00> <02> [<0041> <0042> <0043>] gives the codes 0, 1 and 2 one text each; an
  // array with too few texts fails in AddBfEntry().
  for (uint64_t code = first; code <= last; ++code) {
    AddBfEntry(range, static_cast<uint32_t>(code), static_cast<uint32_t>(code));
  }
  if (p_ < end_) ++p_;
  nextValue();
}

// A text of no letter or more than 16, as a ligature for a whole phrase has it, leaves its codes without one.
void CCMapParser::Reader::AddBfEntry(TCodespaceRange& range, uint32_t first, uint32_t last) {
  if (p_ == end_ || *p_ != '<') fail();
  std::array<char16_t, 16> units;
  size_t digits = 0;
  for (++p_; p_ < end_ && *p_ != '>'; ++p_) {
    const int digit = DEDIRO::HexDigit(*p_);
    if (digit < 0) continue;
    // Four digits make one unit: <00660069> puts 0x0066 into units[0] and 0x0069 into units[1].
    // Digits beyond the sixteenth unit are not stored but still counted, so that the length shows
    // below.
    const size_t place = digits++ / 4;
    if (place >= units.size()) continue;
    // The first digit of each unit starts from 0, as the array is not initialised.
    units[place] = static_cast<char16_t>((digits % 4 == 1 ? 0 : units[place] << 4) | digit);
  }
  if (p_ == end_ || digits == 2 || digits % 2 != 0) fail();
  ++p_;
  nextValue();
  // Six digits give 1, which drops the half unit at the end; 68 digits give 17 and so an empty
  // text.
  const size_t count = digits / 4;
  cmap_.mappings_.add(range, first, last, {units.data(), count <= units.size() ? count : 0});
}

}  // namespace DRV_FONT
