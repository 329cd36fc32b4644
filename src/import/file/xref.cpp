#include "import/file/xref.h"

#include <algorithm>
#include <array>
#include <string_view>
#include <unordered_set>

#include "foundation/errors.h"
#include "foundation/syntax/scan.h"
#include "foundation/text/chars.h"
#include "import/file/streams.h"

namespace Vidudi {
namespace {

using namespace DEDIRO;
using Cursor = const uint8_t*;

constexpr std::string_view kHeader = "%PDF-1.";
constexpr std::string_view kStartXRef = "startxref";
constexpr std::string_view kXRef = "xref";
constexpr std::string_view kTrailer = "trailer";
constexpr size_t kTrailerSearch = 1024;  // bytes behind a table in which its trailer may begin

// Offsets may pass 32 bits. One that passes 63 stays there.
bool parseOffset(Cursor& p, Cursor end, uint64_t& offset) {
  constexpr uint64_t kLimit = INT64_MAX / 10;
  const Cursor start = p;
  for (offset = 0; p < end && IsDigit(*p); ++p) offset = std::min(offset, kLimit) * 10 + (*p - '0');
  return p != start;
}

uint64_t readXRefField(Cursor& p, uint32_t width) {
  uint64_t value = 0;
  for (; width > 0; --width) value = value << 8 | *p++;
  return value;
}

class XRefReader {
 public:
  explicit XRefReader(const ObjectFile& file)
      : file_(file),
        begin_(file.Contents().data()),
        end_(begin_ + file.Contents().size()),
        text_(charsOf(file.Contents())) {}

  CrossReferences Read() {
    readHeader();
    std::unordered_set<uint64_t> seen;
    for (std::optional<uint64_t> offset = findStartXRef(); offset && seen.insert(*offset).second;) {
      offset = readSection(*offset);
    }
    return std::move(result_);
  }

 private:
  void readHeader() {
    headerOffset_ = text_.find(kHeader);
    if (headerOffset_ == std::string_view::npos) throw CDrvException(kBadFileHeader);
    Cursor p = begin_ + headerOffset_ + kHeader.size();
    if (p == end_ || !IsDigit(*p)) throw CDrvException(kBadFileHeader);
    result_.version = *p - '0';
  }

  // The last keyword, or the one before it when no number follows.
  uint64_t findStartXRef() const {
    size_t at = text_.size();
    for (int tries = 0; tries < 2 && at > 0; ++tries) {
      at = text_.rfind(kStartXRef, at - 1);
      if (at == std::string_view::npos) break;
      Cursor p = SkipSpaceAndComments(begin_ + at + kStartXRef.size(), end_);
      if (uint64_t offset = 0; parseOffset(p, end_, offset)) return offset;
    }
    throw CDrvException(kNoStartXRef);
  }

  // Returns the offset of the section before it. With junk in front of the header, offsets count from the
  // start of the file or from the header, whichever leads to a section.
  std::optional<uint64_t> readSection(uint64_t offset) {
    std::array bases = {size_t{0}, headerOffset_};
    if (offset < text_.size() && IsWhiteSpace(begin_[offset])) std::ranges::reverse(bases);
    for (const uint64_t base : bases) {
      if (offset + base >= text_.size()) continue;
      base_ = base;
      const Cursor p = SkipWhiteSpace(begin_ + offset + base, end_);
      if (IsKeyword(kXRef, p, end_)) {
        const Dict trailer = readTable(p + kXRef.size());
        readHiddenObjects(trailer);
        return previousOf(trailer);
      }
      if (const Dict stream = objectAt(p); stream.Has("/W")) return previousOf(readStream(stream));
    }
    throw CDrvException(kBadTrailer);
  }

  Dict objectAt(Cursor p) const {
    Cursor body = p;
    const std::optional<TObjRef> object = parseObjectHeader(p, end_, body);
    return object ? Dict(Value({&file_, end_, *object}, body)) : Dict();
  }

  // A file for old and new readers alike lists in a stream what only the new ones can read.
  void readHiddenObjects(const Dict& trailer) {
    const double offset = trailer["/XRefStm"].Real().value_or(0);
    if (offset < 1 || offset >= static_cast<double>(text_.size() - base_)) return;
    if (!hiddenSections_.insert(static_cast<uint64_t>(offset)).second) return;
    const Dict stream = objectAt(SkipWhiteSpace(begin_ + base_ + static_cast<uint64_t>(offset), end_));
    if (stream.Has("/W")) readStream(stream);
  }

  std::optional<uint64_t> previousOf(const Dict& trailer) {
    if (result_.trailers.empty() && !trailer["/Size"].UInt()) throw CDrvException(kBadTrailer);
    // An update of a table repeats all that still holds: what it leaves out, such as /Info, was removed.
    const bool isOlderTable = !result_.trailers.empty() && !trailer.IsStream();
    if (!isOlderTable) result_.trailers.push_back(trailer);
    const Value previous = trailer["/Prev"];
    if (!previous) return std::nullopt;
    const double offset = previous.Real().value_or(-1);
    if (offset < 0 || offset >= static_cast<double>(text_.size())) throw CDrvException(kBadTrailer);
    if (offset > 0) return static_cast<uint64_t>(offset);
    if (isOlderTable) throw CDrvException(kBadTrailer);
    return std::nullopt;
  }

  // Returns the trailer.
  Dict readTable(Cursor p) {
    for (p = SkipSpaceAndComments(p, end_); p < end_ && IsDigit(*p); p = SkipSpaceAndComments(p, end_)) {
      uint32_t first = 0;
      uint32_t count = 0;
      ParseUInt(p, end_, p, first);
      if (!ParseUInt(SkipWhiteSpace(p, end_), end_, p, count)) throw CDrvException(kBadTrailer);
      const uint64_t behind = std::min<uint64_t>(uint64_t{first} + count, UINT32_MAX);
      for (uint32_t number = first; number < behind && readTableEntry(number, p);) ++number;
    }
    const auto at = static_cast<size_t>(p - begin_);
    const size_t distance = text_.substr(at, kTrailerSearch).find(kTrailer);
    if (distance == std::string_view::npos) throw CDrvException(kBadTrailer);
    Dict trailer(Value({&file_, end_}, SkipSpaceAndComments(p + distance + kTrailer.size(), end_)));
    if (!trailer) throw CDrvException(kBadTrailer);
    return trailer;
  }

  // False where the table ends before its count. An object that is marked as free keeps the place that an
  // older table gives it.
  bool readTableEntry(uint32_t number, Cursor& p) {
    p = SkipWhiteSpace(p, end_);
    if (p == end_ || *p == kTrailer.front()) return false;
    while (p < end_ && *p == '-') ++p;
    uint64_t offset = 0;
    uint32_t generation = 0;
    if (!parseOffset(p, end_, offset) || !ParseUInt(SkipWhiteSpace(p, end_), end_, p, generation)) {
      throw CDrvException(kBadXRef);
    }
    p = SkipWhiteSpace(p, end_);
    if (p == end_) throw CDrvException(kBadXRef);
    if (*p++ == 'f' || offset == 0 || result_.places.contains(number)) return true;
    if (offset + base_ >= text_.size()) throw CDrvException(kBadXRef);
    result_.places[number] = {.kind = ObjectPlace::InFile, .offset = offset + base_};
    return true;
  }

  const Dict& readStream(const Dict& stream) {
    const std::vector<uint32_t> widths = stream["/W"].Numbers<uint32_t>();
    constexpr uint32_t kWidest = sizeof(uint64_t);
    if (widths.size() < 3 || widths[0] == 0 || std::max({widths[0], widths[1], widths[2]}) > kWidest) {
      throw CDrvException(kBadTrailer);
    }
    objCount_ = std::max(objCount_, stream["/Size"].UInt().value_or(0));
    if (objCount_ == 0) throw CDrvException(kBadTrailer);
    const std::vector<uint32_t> index = subsectionsOf(stream);
    const Bytes data = decodeStream(stream, StreamKind::CrossReference);
    const bool hidesOlderEntries = stream.Has("/Prev");

    size_t entries = data.size() / (widths[0] + widths[1] + widths[2]);
    Cursor p = data.data();
    for (size_t pair = 0; pair < index.size(); pair += 2) {
      for (uint32_t i = 0; i < index[pair + 1] && entries > 0; ++i, --entries) {
        const ObjectPlace place = readStreamEntry(p, widths);
        if (place.kind != ObjectPlace::Free || hidesOlderEntries) enter(index[pair] + i, place);
      }
    }
    return stream;
  }

  // Pairs of a first object number and a count.
  std::vector<uint32_t> subsectionsOf(const Dict& stream) const {
    const Array index = stream["/Index"].AsArray();
    if (!stream.Has("/Index")) return {0, objCount_};
    if (index.empty() || index.size() % 2 != 0) throw CDrvException(kBadTrailer);
    std::vector<uint32_t> pairs;
    for (size_t i = 0; i < index.size(); i += 2) {
      const std::optional<uint32_t> first = index[i].UInt();
      const std::optional<uint32_t> count = index[i + 1].UInt();
      if (!first || !count || uint64_t{*first} + *count > objCount_)
        throw CDrvException(kInvalidStreamValues);
      pairs.insert(pairs.end(), {*first, *count});
    }
    return pairs;
  }

  ObjectPlace readStreamEntry(Cursor& p, std::span<const uint32_t> widths) const {
    const uint64_t type = readXRefField(p, widths[0]);
    const uint64_t second = readXRefField(p, widths[1]);
    const auto third = static_cast<uint32_t>(readXRefField(p, widths[2]));
    if (type > ObjectPlace::InStream) throw CDrvException(kInvalidStreamValues);
    if (type == ObjectPlace::InStream)
      return {.kind = ObjectPlace::InStream, .index = third, .offset = second};
    if (type == ObjectPlace::Free || second == 0 || second >= text_.size() - base_) return {};
    return {.kind = ObjectPlace::InFile, .offset = second + base_};
  }

  // The entry of a newer revision stays. A compressed stream can list far more objects than a file can hold.
  void enter(uint32_t number, const ObjectPlace& place) {
    constexpr size_t kEntriesInAnyFile = 65536;
    if (result_.places.size() > kEntriesInAnyFile + 4 * text_.size())
      throw CDrvException(kInvalidStreamValues);
    result_.places.emplace(number, place);
  }

  const ObjectFile& file_;
  const Cursor begin_;
  const Cursor end_;
  const std::string_view text_;
  size_t headerOffset_ = 0;
  uint64_t base_ = 0;                            // from which the offsets of the current section count
  uint32_t objCount_ = 0;                        // the largest /Size of the streams so far
  std::unordered_set<uint64_t> hiddenSections_;  // by offset, once they are read
  CrossReferences result_;
};

}  // namespace

CrossReferences readCrossReferences(const ObjectFile& file) { return XRefReader(file).Read(); }

}  // namespace Vidudi
