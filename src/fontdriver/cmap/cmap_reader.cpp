/*
 * Scans the PostScript text of a CMap in one pass, without running it as a program. run() picks a
 * method by the first byte of each token; names, one number and one string wait as operands until
 * a keyword such as "def" uses or drops them. keyword() also counts open sections and calls their
 * parsers through kSections. The methods share the cursor p_, which each leaves behind what it has
 * read. Oddities that can be read past set irregular_, while text that cannot be used throws
 * through fail().
 */
#include "fontdriver/cmap/cmap_reader.h"

#include <algorithm>
#include <limits>
#include <utility>

#include "foundation/text/chars.h"

namespace DRV_FONT {

// The words come without "begin" or "end", which keyword() cuts off first, so one row serves both
// ends of a section.
const CCMapParser::Reader::Keyword CCMapParser::Reader::kSections[7] = {
    {"codespacerange", &Reader::ParseCodespaceRanges},
    {"notdefchar", &Reader::ParseNotdefChars},
    {"notdefrange", &Reader::ParseNotdefRanges},
    {"cidchar", &Reader::ParseCIDChars},
    {"cidrange", &Reader::ParseCIDRanges},
    {"bfchar", &Reader::ParseBfChars},
    {"bfrange", &Reader::ParseBfRanges},
};

bool CCMapParser::Reader::run() {
  constexpr std::string_view kHeaderLine = "%!PS-Adobe-3.0 Resource-CMap";
  if (DEDIRO::IsKeyword(kHeaderLine, p_, end_)) p_ += kHeaderLine.size();

  while (p_ < end_) {
    const uint8_t c = *p_;
    if (DEDIRO::IsWhiteSpace(c)) {
      ++p_;
    } else if (c == '%') {
      comment();
    } else if (c == '(') {
      string_ = readString();
    } else if (DEDIRO::IsDigit(c) || c == '+' || c == '-' || c == '.') {
      if (!DEDIRO::ParseDouble(p_, end_, p_, number_.emplace())) fail();
    } else if (c == '/') {
      pushName();
    } else if (c == '>' || c == ']') {
      ++p_;
      cmap_.irregular_ = true;
    } else if (c == '[' || c == '{') {
      p_ = DEDIRO::SkipPSArray(p_, end_);
    } else {
      keyword();
      // "begincmap" makes the count 1 and the first section behind it, say "begincodespacerange",
      // makes it 2. A header-only scan ends there, without the balance check below.
      if (headerOnly_ && openSections_ > 1) return false;
    }
  }
  // Both counts must come back to 0: "findresource begin" and "12 dict begin" raise beginDepth_ to
  // 2, and two "end" lower it again.
  if (beginDepth_ != 0 || openSections_ != 0 || (sawBfMappings_ && sawCIDMappings_)) cmap_.irregular_ = true;
  return true;
}

void CCMapParser::Reader::skipLine() {
  p_ = std::find_if(p_, end_, [](uint8_t c) { return c == '\r' || c == '\n'; });
  skipSpace();
}

std::string_view CCMapParser::Reader::wordAt(const uint8_t* p) const {
  const uint8_t* behind = std::find_if(p, end_, [](uint8_t c) { return DEDIRO::IsKeywordEnd(c); });
  return DEDIRO::charsOf({p, behind});
}

// On a mismatch p_ stays where it is, so callers can try one keyword after another at the same
// place.
bool CCMapParser::Reader::take(std::string_view keyword) {
  if (!DEDIRO::IsKeyword(keyword, p_, end_)) return false;
  p_ += keyword.size();
  skipSpace();
  return true;
}

std::string CCMapParser::Reader::readString() {
  DEDIRO::TPDFString text = DEDIRO::ParsePDFString(p_, end_);
  if (!text.found || text.isHex) fail();
  p_ = text.next;
  skipSpace();
  return std::move(text.value);
}

// Structuring comments begin with "%%"; all others say nothing.
void CCMapParser::Reader::comment() {
  if (end_ - p_ < 2 || p_[1] != '%') return skipLine();
  const std::string_view key = wordAt(p_ + 2);
  TCMapHeader& header = cmap_.header_;
  p_ += 2 + key.size();
  while (p_ < end_ && (*p_ == ' ' || *p_ == '\t')) ++p_;

  if (key == "BeginResource:") {
    if (std::exchange(sawBeginResource_, true)) cmap_.irregular_ = true;
    if (!take("CMap")) fail();
    header.dscResName = readString();
  } else if (key == "DocumentNeededResources:") {
    readCMapName(header.dscBaseCMap);
  } else if (key == "IncludeResource:") {
    readCMapName(includedCMap_);
  } else if (key == "EndComments") {
    if (std::exchange(sawEndComments_, true)) cmap_.irregular_ = true;
  } else if (key == "EndResource") {
    if (!sawBeginResource_) cmap_.irregular_ = true;
  } else if (key == "EOF") {
    if (std::exchange(sawEOF_, true)) cmap_.irregular_ = true;
  } else if (key == "Title:") {
    // A second title replaces the first.
    if (!header.dscTitle.empty()) cmap_.irregular_ = true;
    header.dscTitle = readString();
  } else if (key == "Version:") {
    DEDIRO::ParseFloat(p_, end_, p_, header.dscCMapVersion);
    skipLine();
  } else {
    skipLine();
  }
}

// "CMap (name)"; other resources are of no interest.
void CCMapParser::Reader::readCMapName(std::string& name) {
  if (!take("CMap")) return skipLine();
  if (!name.empty()) cmap_.irregular_ = true;
  name = readString();
}

void CCMapParser::Reader::pushName() {
  const std::string_view name = DEDIRO::charsOf({p_, 1 + wordAt(p_ + 1).size()});
  p_ += name.size();
  // With three names held and a fourth arriving, the three are handled as if "def" had come, and
  // the new name starts the next entry.
  if (nameCount_ == names_.size()) {
    cmap_.irregular_ = true;
    define();
  }
  names_[nameCount_++] = name;
  if (nameCount_ == 2 && names_[0] == "/CMapName") skipRestOfName();
}

// Some writers name a CMap after the path of a font file, blanks and all.
void CCMapParser::Reader::skipRestOfName() {
  // Behind "/CMapName /My" the rest " Font def" has its "def" at 6 and a size of 9, so p_ moves on
  // to the "def" and the name stays "My". A line with only blanks before "def" is the normal case
  // and returns early, as does one that does not end in its first "def".
  constexpr size_t kLongestPath = 256;
  const std::string_view rest = DEDIRO::charsOf({p_, end_});
  const std::string_view near = rest.substr(0, kLongestPath);
  const std::string_view line = near.substr(0, near.find_first_of("\r\n%"));
  const size_t def = line.find("def");
  if (def == std::string_view::npos || def + 3 != line.size() || line.find_first_not_of(" \t") == def) return;
  cmap_.irregular_ = true;
  p_ += def;
}

// The value is moved out, so a later key without a number of its own fails instead of taking this
// one again.
double CCMapParser::Reader::number() {
  if (!number_) fail();
  return *std::exchange(number_, std::nullopt);
}

uint32_t CCMapParser::Reader::unsignedNumber() {
  // The clamp comes before the cast, which is undefined for a double outside the range: -1 gives 0
  // and 5e9 gives 4294967295.
  return static_cast<uint32_t>(std::clamp(number(), 0.0, double{std::numeric_limits<uint32_t>::max()}));
}

std::string CCMapParser::Reader::string() {
  if (!string_) fail();
  return *std::exchange(string_, std::nullopt);
}

void CCMapParser::Reader::clearOperands() {
  nameCount_ = 0;
  number_.reset();
}

// The first name is the key; the value is the number, string or name read behind it.
void CCMapParser::Reader::define() {
  const size_t count = std::exchange(nameCount_, 0);
  if (count == 0) return;
  const std::string_view key = names_[0];
  TCMapHeader& header = cmap_.header_;
  const auto signedNumber = [&] {
    // Negative numbers are already 0 here; 3000000000 becomes 2147483647.
    return static_cast<int32_t>(std::min<uint32_t>(unsignedNumber(), INT32_MAX));
  };

  if (key == "/CMapName") {
    if (count < 2) fail();
    if (count > 2) cmap_.irregular_ = true;
    header.cmapName = names_[1].substr(1);
  } else if (key == "/CIDSystemInfo") {
    // Reached from a "<<" behind the key, as keyword() drops this key before it calls define() for
    // a "def".
    defineSystemInfo();
  } else if (key == "/CIDCount") {
    header.cidCount = unsignedNumber();
  } else if (key == "/CMapType") {
    header.cmapType = signedNumber();
  } else if (key == "/CMapVersion") {
    header.cmapVersion = static_cast<float>(number());
  } else if (key == "/Ordering") {
    header.ordering = string();
  } else if (key == "/Registry") {
    header.registry = string();
  } else if (key == "/Supplement") {
    header.supplement = signedNumber();
  } else if (key == "/WMode") {
    header.writingMode = signedNumber();
  } else {
    // The value of an unknown key is dropped, or it would wait and be taken by a later key that
    // has none.
    number_.reset();
    string_.reset();
  }
}

// "<</Registry (Adobe) /Ordering (Japan1) /Supplement 2>> def", from behind the "<<" or before it, or the
// same keys with "def" behind each value and "end" behind the last.
void CCMapParser::Reader::defineSystemInfo() {
  skipSpace();
  if (end_ - p_ >= 2 && p_[0] == '<' && p_[1] == '<') p_ += 2;
  for (skipSpace(); p_ < end_; skipSpace()) {
    if (*p_ == '>') {
      while (p_ < end_ && *p_ == '>') ++p_;
      break;
    }
    // The "begin" of this dictionary is taken below and its "end" here, so beginDepth_ does not
    // change.
    if (take("end")) break;
    if (take("/Registry")) {
      cmap_.header_.registry = readString();
    } else if (take("/Ordering")) {
      cmap_.header_.ordering = readString();
    } else if (take("/Supplement")) {
      uint32_t supplement;
      if (!DEDIRO::ParseUInt(p_, end_, p_, supplement)) fail();
      cmap_.header_.supplement = static_cast<int32_t>(std::min<uint32_t>(supplement, INT32_MAX));
    } else if (*p_ == '/' || *p_ == '(' || *p_ == '[') {
      p_ = DEDIRO::SkipObject(p_, end_);
    } else if (DEDIRO::IsDigit(*p_)) {
      p_ += wordAt(p_).size();
    } else if (!take("def") && !take("dict") && !take("dup") && !take("begin")) {
      // An unknown token ends the dictionary and is left for run(); without the break the loop
      // would stay on it for ever.
      break;
    }
  }
  skipSpace();
  take("def");
}

// A CMap has one base: with several, a few short files could ask for endless work.
void CCMapParser::Reader::useCMap() {
  if (nameCount_ == 0 || names_[0].size() < 2 || !cmap_.header_.baseCMap.empty()) fail();
  cmap_.header_.baseCMap = names_[0].substr(1);
  nameCount_ = 0;
  if (!headerOnly_) cmap_.LoadBaseCMap(catalogue_);
}

void CCMapParser::Reader::keyword() {
  std::string_view word = wordAt(p_);
  if (word.empty()) {
    // "<<" acts as a "def" for the names before it: behind "/CIDSystemInfo" it makes define() read
    // the dictionary that follows.
    if (end_ - p_ >= 2 && p_[0] == '<' && p_[1] == '<') {
      p_ += 2;
      return define();
    }
    p_ = DEDIRO::SkipObject(p_, end_);
    return clearOperands();
  }
  p_ += word.size();
  skipSpace();

  if (word == "begin") {
    ++beginDepth_;
  } else if (word == "end") {
    --beginDepth_;
  } else if (word == "begincmap") {
    ++openSections_;
    if (std::exchange(sawBeginCMap_, true)) cmap_.irregular_ = true;
  } else if (word == "endcmap") {
    --openSections_;
    if (!sawBeginCMap_) cmap_.irregular_ = true;
  } else if (word == "def") {
    // A list of dictionaries, one for each font, has been passed over; no other follows the "def".
    if (nameCount_ > 0 && names_[0] == "/CIDSystemInfo") nameCount_ = 0;
    define();
  } else if (word == "dict") {
    // The number was the size of the dictionary, as in "12 dict", and must not become the value of
    // a later key.
    number_.reset();
    if (nameCount_ > 1 || (nameCount_ == 1 && names_[0] != "/CIDSystemInfo")) fail();
    nameCount_ = 0;
  } else if (word == "findresource") {
    if (nameCount_ != 2) fail();
    nameCount_ = 0;
  } else if (word == "defineresource") {
    nameCount_ = 0;
  } else if (word == "usecmap") {
    useCMap();
  } else if (word == "usefont") {
    unsignedNumber();
  } else if (word == "CIDSystemInfo") {
    defineSystemInfo();
    clearOperands();
  } else if (word == "beginrearrangedfont") {
    // This and the next keyword are tested before the general "begin" case, which would pass over
    // them as unknown sections.
    throw DEDIRO::CDrvException(kCMapRearrangedFont);
  } else if (word == "beginusematrix") {
    throw DEDIRO::CDrvException(kCMapUseMatrix);
  } else if (word != "CMapName" && word != "currentdict" && word != "dup" && word != "pop") {
    const bool opens = word.starts_with("begin");
    if (!opens && !word.starts_with("end")) return clearOperands();
    word.remove_prefix(opens ? 5 : 3);
    const Keyword* section = std::ranges::find(kSections, word, &Keyword::word);
    if (section == std::end(kSections)) return clearOperands();
    openSections_ += opens ? 1 : -1;
    // The parser stops on the closing keyword without taking it; run() then brings that back here
    // to lower openSections_.
    if (opens && !headerOnly_) (this->*section->read)();
  }
}

}  // namespace DRV_FONT
