#include "interactive/files/attachments.h"

#include <sys/stat.h>

#include <algorithm>
#include <cctype>
#include <cstdio>
#include <utility>

#include "document/document.h"
#include "document/state/annotations.h"
#include "document/state/catalog.h"
#include "interactive/checks.h"
#include "interactive/record_texts.h"
#include "interactive/retire.h"
#include "objects/annotation/annotation_markup.h"
#include "objects/core/pdf_date.h"
#include "objects/navigation/file_name.h"

namespace Vidudi {
namespace {

constexpr int64_t kLargestFile = UINT32_MAX;  // what TPDFFileSpec can state
constexpr size_t kChecksumSize = 16;

std::string_view mimeTypeOf(std::string_view name) {
  const auto lowerCase = [](char letter) { return std::tolower(static_cast<uint8_t>(letter)); };
  const std::string_view extension = DEDIRO::GetFileExt(name).value_or("");
  return std::ranges::equal(extension, std::string_view("pdf"), {}, lowerCase) ? "application/pdf" : "";
}

void inflate(CPDFEmbeddedFile& file, const TFilterEntry& flate) {
  DEDIRO::TDecodeData record;
  record.data = file.Contents();
  TFilterList filter = {flate};
  const int64_t result = DEDIRO::DecodeFilters(record, 0, filter, false, {});
  // Also for data that grows beyond all bounds: a foreign attachment is no reason to give up the document.
  require(result >= 0, kDecompressFailed);
  file.AttachBuffer(std::move(record.ownedData));
  file.compressOnWrite = true;
}

void describeContents(const CPDFEmbeddedFile& file, TPDFFileSpec& record) {
  const TEmbeddedFileParams& params = file.params;
  const int64_t knownSize = params.size > 0 ? params.size : file.decodedLength;
  require(file.GetMemSize() <= kLargestFile, kInvalidValue);
  record.Buffer = file.GetBuffer();
  record.BufferSize = static_cast<uint32_t>(file.GetMemSize());
  record.Compressed = !file.filters.empty();
  record.FileSize = record.Compressed ? static_cast<uint32_t>(std::clamp<int64_t>(knownSize, 0, kLargestFile))
                                      : record.BufferSize;
  record.MIMEType = nameOrNull(file.subtype);
  record.CreateDate = ansiOrNull(params.creationDate);
  record.ModDate = ansiOrNull(params.modDate);
  const std::string& checksum = params.checkSum.ansi();
  if (checksum.size() == kChecksumSize) record.Checksum = reinterpret_cast<const uint8_t*>(checksum.data());
}

bool isDefaultFile(const CPDFCollection& collection, const CPDFFileSpec& spec) {
  if (collection.chosenFile) return collection.chosenFile == &spec;
  return collection.defaultFile.toUnicode() == spec.name.toUnicode();
}

}  // namespace

FileToEmbed readFileToEmbed(const char* path) {
  DEDIRO::CStream stream;
  require(path && stream.Open(path, "rb"), kCannotOpenFile);
  require(stream.GetFileSize() <= kLargestFile, kInvalidValue);
  const int64_t size = stream.LoadFile();
  require(size >= 0, static_cast<int32_t>(size));
  require(size > 0, kFileTooShort);

  const std::string_view whole = path;
  const std::string_view name = whole.substr(whole.find_last_of("/\\") + 1);
  FileToEmbed file;
  file.name = fileNameText(name);
  file.mimeType = mimeTypeOf(name);
  if (struct stat status; fstat(fileno(stream.GetFile()), &status) == 0) {
    file.creationDate = FormatPDFDate(status.st_ctime);
    file.modDate = FormatPDFDate(status.st_mtime);
  }
  file.bytes = stream.DetachBuffer();
  return file;
}

FileToEmbed copyFileToEmbed(std::span<const uint8_t> bytes, std::string_view name) {
  require(!name.empty(), kEmptyText);
  require(!bytes.empty(), kShortBuffer);
  FileToEmbed file;
  file.bytes = DEDIRO::Bytes(bytes);
  file.name = fileNameText(name);
  file.creationDate = FormatPDFDate(std::time(nullptr));
  file.modDate = file.creationDate;
  return file;
}

std::unique_ptr<CPDFFileSpec> embedFile(FileToEmbed file, Compression compression) {
  auto spec = std::make_unique<CPDFFileSpec>();
  spec->fileName.AssignAnsi(file.name.toAnsi(), file.name.isUnicode());
  spec->unicodeFileName = std::move(file.name);
  CPDFEmbeddedFile& stream = spec->AddFile();
  stream.subtype.Assign(file.mimeType);
  stream.params.creationDate.AssignAnsi(file.creationDate);
  stream.params.modDate.AssignAnsi(file.modDate);
  DEDIRO::throwIfFailed(stream.SetContents(std::move(file.bytes), compression == Compression::Flate));
  return spec;
}

int32_t attachFile(Document& doc, FileToEmbed file, DEDIRO::TDualString description,
                   Compression compression) {
  std::unique_ptr<CPDFFileSpec> spec = embedFile(std::move(file), compression);
  spec->name = spec->unicodeFileName;
  if (doc.pdfVersion >= pvPDF_1_6 && doc.pdfVersion <= pvPDF_1_9) spec->name.ToUnicode();
  spec->description = std::move(description);
  return addTo(doc.catalog->attachments.files, std::move(spec));
}

CPDFFileSpec& attachmentAt(const Document& doc, int32_t handle) {
  return objectAt(doc.catalog->attachments.files, handle);
}

void deleteEmbeddedFile(Document& doc, int32_t handle) {
  TEmbeddedFileList& attachments = doc.catalog->attachments;
  CPDFFileSpec& spec = attachmentAt(doc, handle);
  CPDFCollection* collection = attachments.collection.get();
  if (collection && isDefaultFile(*collection, spec)) {
    collection->defaultFile.Clear();
    collection->chosenFile = nullptr;
  }
  retire(doc, attachments.files, static_cast<size_t>(handle), 1);
  for (const auto& file : spec.embeddedFiles) file->FreeBuffer();
}

CPDFFileSpec& embeddedFileAt(const Document& doc, int32_t handle) {
  if (!(handle & kFileOfAnnotation)) return attachmentAt(doc, handle);
  auto* annotation =
      dynamic_cast<CPDFFileAttachAnnot*>(doc.annotations->FindAnnot(handle & ~kFileOfAnnotation));
  require(annotation && annotation->fileSpec, kInvalidHandle);
  return *annotation->fileSpec;
}

void decompressEmbeddedFile(CPDFEmbeddedFile& file) {
  for (TFilterList& filters = file.filters; !filters.empty(); filters.erase(filters.begin())) {
    if (filters.front().filter == dfFlateDecode) {
      inflate(file, filters.front());
    } else if (filters.front().filter != dfNone) {
      return;
    }
  }
  file.decodedLength = file.GetMemSize();
  file.params.size = file.decodedLength;
}

TPDFFileSpec describeFileSpec(const CPDFFileSpec& spec, int32_t handle) {
  TPDFFileSpec record{};
  record.ColItem = spec.collectionItem ? static_cast<uint32_t>(handle) + 1 : 0;
  record.Name = spec.name.data();
  record.NameUnicode = spec.name.isUnicode();
  record.FileName = ansiOrNull(spec.fileName);
  record.IsURL = spec.isURL;
  record.UnicodeFileName = spec.unicodeFileName.data();
  record.UFileNameUnicode = spec.unicodeFileName.isUnicode();
  record.Description = spec.description.data();
  record.DescUnicode = spec.description.isUnicode();
  if (!spec.embeddedFiles.empty()) describeContents(*spec.embeddedFiles.front(), record);
  return record;
}

}  // namespace Vidudi
