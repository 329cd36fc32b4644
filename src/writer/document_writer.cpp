#include "writer/document_writer.h"

#include <algorithm>

#include "foundation/errors.h"
#include "foundation/syntax/format.h"

namespace Vidudi {
namespace {

using namespace DEDIRO;

constexpr int64_t kEntrySize = 20;
constexpr int64_t kTrailerRoom = 200;
constexpr int64_t kEncryptRoom = 24;
constexpr int64_t kLargestPosition = 9'999'999'999;  // a cross-reference entry has ten digits

char versionDigit(int32_t pdfVersion) {
  if (pdfVersion <= 9) return static_cast<char>('0' + pdfVersion);
  return pdfVersion <= 13 ? '3' : '4';  // PDF/X, PDF/A
}

}  // namespace

int32_t DocumentWriter::WriteHeader(int32_t pdfVersion) {
  std::string header = "%PDF-1.x\r%\xE2\xE3\xCF\xD3\r\n";
  header[7] = versionDigit(pdfVersion);
  Out().Write(header);
  return Out().GetError();
}

void DocumentWriter::recordObject(uint32_t number, int64_t position) { positions_.at(number) = position; }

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
  std::string room(static_cast<size_t>(count * kEntrySize + trailerRoom), ' ');
  room.back() = '\r';
  Out().Write(room);
  return Out().GetError();
}

int32_t DocumentWriter::writeEntries(uint32_t first, uint32_t end) {
  std::string entries;
  entries.reserve(static_cast<size_t>((end - first) * kEntrySize));
  for (uint32_t number = first; number < end; ++number) {
    const int64_t position = positions_[number];
    if (position == 0) return kObjectsMissing;
    if (position > kLargestPosition) return kCannotWriteFile;
    char entry[] = "0000000000 00000 n\r\n";
    UIntToStrPadded(entry, static_cast<uint64_t>(position), 0);
    entries.append(entry, kEntrySize);
  }
  Out().Write(entries);
  return Out().GetError();
}

int32_t DocumentWriter::WriteXRefAndTrailer(const std::string& id, std::string_view comments) {
  const int64_t lastXRef = Out().GetPos();
  Out().Printf("xref\r0 %u\r0000000000 65535 f\r\n", numbers_.first);
  if (const int32_t code = writeEntries(1, numbers_.first); code < 0) return code;
  Out().Printf("trailer\r<</Size %u/ID[<%s><%s>]>>\rstartxref\r%ld\r", numbers_.first, id.c_str(), id.c_str(),
               firstXRef_);
  Out().Write("%%EOF\r");
  Out().Write(comments);

  if (Out().Seek(firstEntries_) < 0) return kCannotWriteFile;  // a full disk, or a pipe
  if (const int32_t code = writeEntries(numbers_.first, numbers_.end); code < 0) return code;
  Out().Printf("trailer\r<</Size %u/Root %u 0 R/Info %u 0 R/Prev %ld", numbers_.end, numbers_.root,
               numbers_.info, lastXRef);
  if (numbers_.encrypt) Out().Printf("/Encrypt %u 0 R", numbers_.encrypt);
  Out().Printf("/ID[<%s><%s>]>>\rstartxref\r0\r", id.c_str(), id.c_str());
  Out().Write("%%EOF");
  return Out().GetError();
}

}  // namespace Vidudi
