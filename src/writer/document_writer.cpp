/*
 * Writes the header of a PDF file and its two cross-reference sections. SetNumbers sizes a table
 * of positions, recordObject fills it as objects are written, and writeEntries turns ranges of it
 * into entries. The first section stands ahead of objects whose positions it lists, so
 * ReserveFirstXRef leaves blanks, and WriteXRefAndTrailer seeks back to fill them once the rest is
 * written. The output must therefore be able to seek.
 */
#include "writer/document_writer.h"

#include <algorithm>

#include "foundation/errors.h"
#include "foundation/syntax/format.h"

namespace Vidudi {
namespace {

using namespace DEDIRO;

// Every entry has exactly 20 bytes, line end included. Both the reserved room and the entry texts
// below depend on it.
constexpr int64_t kEntrySize = 20;
constexpr std::string_view kFreeEntry = "0000000000 65535 f\r\n";
constexpr int64_t kTrailerRoom = 200;
constexpr int64_t kEncryptRoom = 24;
constexpr int64_t kLargestPosition = 9'999'999'999;  // a cross-reference entry has ten digits

char versionDigit(int32_t pdfVersion) {
  if (pdfVersion <= 9) return static_cast<char>('0' + pdfVersion);
  return pdfVersion <= 13 ? '3' : '4';  // PDF/X, PDF/A
}

// Readers look for the last "startxref" in the last 1,024 bytes of a file.
bool hidesEnd(std::string_view comments) {
  constexpr size_t kLongestHarmless = 900;
  return comments.size() > kLongestHarmless || comments.find("startxref") != comments.npos ||
         comments.find("%%EOF") != comments.npos;
}

}  // namespace

int32_t DocumentWriter::WriteHeader(int32_t pdfVersion) {
  std::string header = "%PDF-1.x\r%\xE2\xE3\xCF\xD3\r\n";
  header[7] = versionDigit(pdfVersion);
  Out().Write(header);
  return Out().GetError();
}

void DocumentWriter::recordObject(uint32_t number, int64_t position) {
  // Position 0 can stand for "not written" because the header takes the first bytes of the file.
  // Number 0 is refused, so its entry stays the head of the free list.
  if (number == 0 || number >= positions_.size() || positions_[number] != 0)
    throw CDrvException(kObjectsMissing);
  positions_[number] = position;
}

void DocumentWriter::SetNumbers(const Numbers& numbers) {
  numbers_ = numbers;
  positions_.assign(numbers.end, 0);
}

int32_t DocumentWriter::ReserveFirstXRef() {
  firstXRef_ = Out().GetPos();
  const uint32_t count = numbers_.end - numbers_.first;
  Out().Printf("xref\r%u %u\r", numbers_.first, count);
  firstEntries_ = Out().GetPos();
  const int64_t trailerRoom = kTrailerRoom + (numbers_.encrypt ? kEncryptRoom : 0);
  // With first 8 and end 20 this is 12 * 20 + 200 = 440 bytes, or 464 with encryption. What the
  // entries and the trailer do not fill stays blank, which readers skip.
  std::string room(static_cast<size_t>(count * kEntrySize + trailerRoom), ' ');
  room.back() = '\r';
  Out().Write(room);
  firstXRefEnd_ = Out().GetPos();
  return Out().GetError();
}

int32_t DocumentWriter::writeEntries(uint32_t first, uint32_t end) {
  std::string entries;
  entries.reserve(static_cast<size_t>((end - first) * kEntrySize));
  for (uint32_t number = first; number < end; ++number) {
    const int64_t position = positions_[number];
    if (position == 0) {
      entries += kFreeEntry;
      continue;
    }
    if (position > kLargestPosition) return kCannotWriteFile;
    char entry[] = "0000000000 00000 n\r\n";
    UIntToStrPadded(entry, static_cast<uint64_t>(position), 0);
    entries.append(entry, kEntrySize);
  }
  Out().Write(entries);
  return Out().GetError();
}

void DocumentWriter::writeEnd() {
  Out().Printf("startxref\r%ld\r", firstXRef_);
  Out().Write("%%EOF\r");
}

int32_t DocumentWriter::WriteXRefAndTrailer(const std::string& id, std::string_view comments) {
  // Taken before the section is written, because the trailer of the first section names this
  // position as "/Prev".
  const int64_t lastXRef = Out().GetPos();
  Out().Printf("xref\r0 %u\r", numbers_.first);
  if (const int32_t code = writeEntries(0, numbers_.first); code < 0) return code;
  Out().Printf("trailer\r<</Size %u/ID[<%s><%s>]>>\r", numbers_.first, id.c_str(), id.c_str());
  writeEnd();
  Out().Write(comments);
  // Long comments push the end out of the reach of readers, and a marker inside them could be
  // taken for the real one, so the same end is repeated behind them.
  if (hidesEnd(comments)) writeEnd();

  if (Out().Seek(firstEntries_) < 0) return kCannotWriteFile;  // a full disk, or a pipe
  if (const int32_t code = writeEntries(numbers_.first, numbers_.end); code < 0) return code;
  Out().Printf("trailer\r<</Size %u/Root %u 0 R", numbers_.end, numbers_.root);
  if (numbers_.info) Out().Printf("/Info %u 0 R", numbers_.info);
  Out().Printf("/Prev %ld", lastXRef);
  if (numbers_.encrypt) Out().Printf("/Encrypt %u 0 R", numbers_.encrypt);
  Out().Printf("/ID[<%s><%s>]>>\rstartxref\r0\r", id.c_str(), id.c_str());
  Out().Write("%%EOF");
  // A file that was opened for appending has taken all this at its end.
  if (Out().GetPos() > firstXRefEnd_) return kCannotWriteFile;
  return Out().GetError();
}

}  // namespace Vidudi
