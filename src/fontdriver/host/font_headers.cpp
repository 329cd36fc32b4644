/*
 * Builds catalogue records from the few parts of a font file that name and describe its fonts. The
 * first four bytes choose the route: an sfnt or collection, a Type 1 program, or else a Macintosh
 * resource file, whose contents lead back to the readers of the other two. Finished records go
 * straight into the caller's vector, so an exception midway leaves the earlier ones in place, and
 * readFontHeaders ends it there. All bytes come through one FilePeek, which holds the start of the
 * file and goes to the disk again only for ranges that do not lie wholly inside it.
 */
#include "fontdriver/host/font_headers.h"

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>

#include "fontdriver/host/family_names.h"
#include "fontdriver/sfnt/sfnt_tables.h"
#include "fontdriver/type1/type1_file.h"
#include "foundation/bytes.h"

namespace DRV_FONT {
namespace {

using DEDIRO::ByteReader;
using DEDIRO::CDrvException;

constexpr uint32_t kMostMembers = 16;            // of a collection
constexpr uint64_t kLargestNameTable = 1 << 18;  // its 16-bit offsets reach no further
constexpr uint64_t kType1Sample = 1 << 16;
constexpr uint64_t kLargestResourceFile = 1 << 26;

// Weights are cut down to whole hundreds, so 650 is stored as 600. The shift binds less tightly
// than the arithmetic and more tightly than the `|`.
uint32_t styleWord(uint32_t weight, bool isBold, bool isItalic) {
  return weight / 100 * 100 << kWeightShift | (isBold ? kBoldBit : 0u) | (isItalic ? fsItalic : 0u);
}

uint32_t styleOf(const OS2Table& os2) {
  // This kBoldBit is the one of fsSelection and hides the kBoldBit of style words, which styleWord
  // uses.
  constexpr uint16_t kItalicBit = 1, kBoldBit = 0x20;
  const bool isBold = os2.fsSelection & kBoldBit;
  uint32_t weight = os2.usWeightClass;
  // Some fonts count weights from 1 to 10: 3 becomes 300, and 0 becomes regular. A font of weight
  // 5 with the bold bit ends as 700, by the line below.
  if (weight <= 10) weight = weight == 0 ? 400 : weight * 100;
  if (isBold) weight = std::max(weight, 700u);
  return styleWord(std::min(weight, 1000u), isBold, os2.fsSelection & kItalicBit);
}

uint32_t styleOf(const HeadTable& head) {
  return styleWord(head.macStyle & 1 ? 700 : 400, head.macStyle & 1, head.macStyle & 2);
}

// Hundreds of files are looked into before the first text: few calls of the system for each.
class FilePeek {
 public:
  // Once the delegated constructor is done the object counts as built, so a throw in this body
  // still runs the destructor and closes the file. If open fails, the delegated constructor throws
  // itself and nothing is closed.
  explicit FilePeek(const std::string& path) : FilePeek(open(path.c_str(), O_RDONLY | O_CLOEXEC)) {
    struct stat status {};
    if (fstat(file_, &status) != 0) throw CDrvException(kCannotOpenFile);
    // Has to be set before the first read, which clips its range to it.
    size_ = static_cast<uint64_t>(status.st_size);
    start_ = read(0, kStart);
  }
  // A copy would close the same descriptor a second time.
  FilePeek(const FilePeek&) = delete;
  FilePeek& operator=(const FilePeek&) = delete;
  ~FilePeek() { close(file_); }

  uint64_t size() const { return size_; }
  // Up to `most` bytes; fewer at the end of the file.
  std::vector<uint8_t> readAt(uint64_t offset, uint64_t most) const {
    const ByteReader start(start_, kReadFailed);
    // A range that passes the end of the kept bytes is read anew as a whole. In a file of 3000
    // bytes, a request for 4096 at 0 takes this way and comes back with 3000.
    if (most > kStart || !start.has(offset, most)) return read(offset, most);
    const auto bytes = start.bytes(offset, most);
    return {bytes.begin(), bytes.end()};
  }

 private:
  static constexpr uint64_t kStart = 4096;  // the table directory and the smaller tables

  explicit FilePeek(int file) : file_(file) {
    if (file < 0) throw CDrvException(kCannotOpenFile);
  }

  std::vector<uint8_t> read(uint64_t offset, uint64_t most) const {
    // An offset at or behind the end gives no bytes and no error; the reader laid over the result
    // notices what is lacking. A pread shorter than the clipped range is a failure.
    std::vector<uint8_t> bytes(offset < size_ ? std::min(most, size_ - offset) : 0);
    if (pread(file_, bytes.data(), bytes.size(), static_cast<off_t>(offset)) != std::ssize(bytes)) {
      throw CDrvException(kReadFailed);
    }
    return bytes;
  }

  int file_;
  uint64_t size_ = 0;
  std::vector<uint8_t> start_;
};

class FontHeaders {
 public:
  FontHeaders(const std::string& path, std::vector<TFontFileRecord>& fonts)
      : path_(path), fonts_(fonts), file_(path), size_(file_.size()) {}

  void readFile();

 private:
  std::vector<uint8_t> readAt(uint64_t offset, uint64_t most) const { return file_.readAt(offset, most); }
  uint32_t tagAt(uint64_t offset) { return ByteReader(readAt(offset, 4), kReadFailed).u32(0); }

  void readSfntFile(uint64_t offset, uint64_t size);
  // `directory` is where the font's own list of tables begins: equal to `offset` for a single
  // font, elsewhere for a member of a collection.
  void readFont(uint64_t offset, uint64_t size, uint64_t directory, int32_t collectionIndex);
  void readType1(std::span<const uint8_t> sample, const TPOSTResources& resources);
  void readSfntResource(const ByteReader& file, uint64_t resource);
  void readResourceMap();
  void add(TFontFileRecord font, std::span<const std::u16string> families);

  const std::string& path_;
  std::vector<TFontFileRecord>& fonts_;
  // Must stay declared before size_, which is initialised from it.
  FilePeek file_;
  uint64_t size_;
};

bool isSfnt(uint32_t tag) {
  return tag == 0x00010000 || tag == sfntTag("true") || tag == sfntTag("typ1") || tag == sfntTag("ttcf") ||
         tag == sfntTag("OTTO");
}

void FontHeaders::readFile() {
  const uint32_t tag = tagAt(0);
  constexpr uint32_t kPFBSegment = 0x8001;
  if (isSfnt(tag)) {
    readSfntFile(0, size_);
  } else if (tag >> 16 == kPFBSegment || tag >> 16 == ('%' << 8 | '!')) {
    readType1(readAt(0, kType1Sample), {});
  } else {
    readResourceMap();
  }
}

void FontHeaders::readSfntFile(uint64_t offset, uint64_t size) {
  const auto header = readAt(offset, 12 + 4 * kMostMembers);
  const ByteReader in(header, kReadFailed);
  if (in.u32(0) != sfntTag("ttcf")) return readFont(offset, size, offset, -1);
  const uint32_t members = std::min(in.u32(8), kMostMembers);
  for (uint32_t i = 0; i < members; ++i) {
    // Members' offsets count from the beginning of the collection. An exception in one member also
    // ends the loop for those behind it.
    readFont(offset, size, offset + in.u32(12 + 4 * uint64_t{i}), static_cast<int32_t>(i));
  }
}

// The offsets in the table directory count from the beginning of the sfnt.
void FontHeaders::readFont(uint64_t offset, uint64_t size, uint64_t directory, int32_t collectionIndex) {
  const auto header = readAt(directory, 12);
  const ByteReader in(header, kReadFailed);
  const uint32_t tag = in.u32(0);
  const auto entries = readAt(directory + 12, 16 * uint64_t{in.u16(4)});
  const ByteReader tables(entries, kReadFailed);
  const auto find = [&](uint32_t wanted) -> std::optional<uint64_t> {
    // An entry cut off by the end of the file is passed over.
    for (uint64_t at = 0; tables.has(at, 16); at += 16) {
      if (tables.u32(at) == wanted) return at;
    }
    return {};
  };
  const auto read = [&](uint32_t wanted, uint64_t most) {
    const auto entry = find(wanted);
    if (!entry) return std::vector<uint8_t>();
    return readAt(offset + tables.u32(*entry + 8), std::min<uint64_t>(most, tables.u32(*entry + 12)));
  };

  const bool hasOutlines = find(sfntTag("loca")) || find(sfntTag("CFF "));
  // Fonts with bitmaps alone, or without a map from characters to glyphs, are refused here.
  if (!hasOutlines || !find(sfntTag("cmap"))) throw CDrvException(kReadFailed);
  const SfntNames names = SfntNames::read(read(sfntTag("name"), kLargestNameTable));

  TFontFileRecord font;
  font.offset = offset;
  font.size = size;
  font.collectionIndex = collectionIndex;
  font.postScriptName = names.postScript;
  if (tag == sfntTag("OTTO") || tag == sfntTag("typ1")) font.type = fbtOpenType;
  const auto os2 = read(sfntTag("OS/2"), OS2Table::kSize);
  // Without a full OS/2 table the style comes from `head`, and isEmbeddable keeps its default,
  // true.
  if (os2.size() == OS2Table::kSize) {
    const OS2Table table = OS2Table::read(os2);
    font.style = styleOf(table);
    font.isEmbeddable = !table.restrictsEmbedding();
  } else {
    font.style = styleOf(HeadTable::read(read(sfntTag("head"), 54)));
  }
  if (find(sfntTag("CFF "))) {
    // The names of all glyphs may stand in front; few fonts have so many.
    int32_t code = 0;
    // 16 KB first, and 2 MB only if that does not give 0.
    for (const uint64_t sample : {1 << 14, 1 << 21}) {
      code = CCFFProgram::GetCIDSystemInfo(read(sfntTag("CFF "), sample), font.collection);
      if (code == 0) break;
    }
    if (code < 0) throw CDrvException(code);
  }
  add(std::move(font), names.families);
}

void FontHeaders::readType1(std::span<const uint8_t> sample, const TPOSTResources& resources) {
  TType1Header header;
  if (const int32_t code = CType1Program::Parse(sample, header); code < 0) throw CDrvException(code);
  TFontFileRecord font;
  font.type = fbtType1;
  font.size = size_;
  font.postScriptName = header.postScriptName;
  font.style = header.style;
  font.resources = resources;
  add(std::move(font), {&header.familyName, 1});
}

// A resource begins with its length.
void FontHeaders::readSfntResource(const ByteReader& file, uint64_t resource) {
  try {
    const uint64_t length = file.u32(resource);
    const uint32_t tag = file.u32(resource + 4);
    // The length counts the bytes behind its own four.
    if (!file.has(resource + 4, length) || tag == sfntTag("typ1") || tag == sfntTag("OTTO")) return;
    readSfntFile(resource + 4, length);
  } catch (const CDrvException&) {
    // Suitcases hold fonts that have nothing to do with each other, some without outlines: the next may do.
  }
}

// A list of resource types, each with a list of references to its data.
void FontHeaders::readResourceMap() {
  const auto header = readAt(0, 16);
  const ByteReader start(header, kReadFailed);
  const uint64_t data = start.u32(0), map = start.u32(4);
  // The sum is made in 64 bits and cannot wrap. The size limit matters because the whole file is
  // loaded next.
  if (map + start.u32(12) > size_ || size_ > kLargestResourceFile) return;
  const auto contents = readAt(0, size_);
  const ByteReader in(contents, kReadFailed);
  const uint64_t types = map + in.u16(map + 24);
  const auto find = [&](uint32_t tag) -> TPOSTResources {
    // Counts are stored less one: 0xFFFF wraps to 0, an empty list.
    const uint32_t count = (in.u16(types) + 1u) & 0xFFFF;
    for (uint64_t i = 0; i < count; ++i) {
      const uint64_t at = types + 2 + 8 * i;
      if (in.u32(at) == tag) return {types + in.u16(at + 6), data, in.u16(at + 4) + 1u};
    }
    return {};
  };

  const TPOSTResources sfnts = find(sfntTag("sfnt"));
  for (uint64_t i = 0; i < sfnts.count; ++i) {
    // References take 12 bytes each, with a 24-bit offset into the data at byte 5.
    const uint64_t resource = data + in.u24(sfnts.references + 12 * i + 5);
    readSfntResource(in, resource);
  }
  // A file with sfnt resources is not searched for POST, even if none of them could be used.
  if (sfnts.count > 0) return;
  const TPOSTResources posts = find(sfntTag("POST"));
  if (posts.count == 0) return;
  readType1(joinPOSTResources(contents, posts.references, posts.data, posts.count), posts);
}

void FontHeaders::add(TFontFileRecord font, std::span<const std::u16string> families) {
  for (const std::u16string& family : families) addFamilyName(font.familyNames, family);
  // Hashes the name as it stands, so postScriptName must be set before add is called.
  font.postScriptHashes = DEDIRO::CalcNameHashes(font.postScriptName);
  font.path = path_;
  fonts_.push_back(std::move(font));
}

}  // namespace

std::vector<TFontFileRecord> readFontHeaders(const std::string& path) {
  std::vector<TFontFileRecord> fonts;
  // Only CDrvException ends here; std::bad_alloc, for one, reaches the caller.
  try {
    FontHeaders(path, fonts).readFile();
  } catch (const CDrvException&) {
    // Folders hold many files that are no fonts; what stands before the damage can be used.
  }
  return fonts;
}

}  // namespace DRV_FONT
