// Files that the document carries: its attachments, and those of annotations. A FileToEmbed is read or copied
// first, so that a file that is refused leaves nothing behind.
//
//   const int32_t handle = attachFile(doc, readFileToEmbed(path), description, Compression::Flate);
//
// Whatever is refused throws.
#pragma once

#include <cstdint>
#include <ctime>
#include <memory>
#include <span>
#include <string>
#include <string_view>

#include "objects/catalog/file_spec.h"
#include "public/records/files.h"

namespace Vidudi {

struct Document;

// Set in the handle of an annotation, it names that annotation's file.
constexpr int32_t kFileOfAnnotation = 0x40000000;

struct FileToEmbed {
  DEDIRO::Bytes bytes;
  DEDIRO::TDualString name;
  std::string_view mimeType;
  std::string creationDate;
  std::string modDate;
};

// It is named without its folder.
FileToEmbed readFileToEmbed(const char* path);
FileToEmbed copyFileToEmbed(std::span<const uint8_t> bytes, std::string_view name);

enum class Compression { None, Flate };
inline Compression compressionOf(bool compress) { return compress ? Compression::Flate : Compression::None; }

std::unique_ptr<CPDFFileSpec> embedFile(FileToEmbed file, Compression compression);
// The handle.
int32_t attachFile(Document& doc, FileToEmbed file, DEDIRO::TDualString description, Compression compression);
CPDFFileSpec& attachmentAt(const Document& doc, int32_t handle);
// Later attachments move to lower handles.
void deleteEmbeddedFile(Document& doc, int32_t handle);

// An attachment, or the file of an annotation.
CPDFFileSpec& embeddedFileAt(const Document& doc, int32_t handle);
// Undoes Flate filters until another one comes. The file is compressed again when it is written.
void decompressEmbeddedFile(CPDFEmbeddedFile& file);
TPDFFileSpec describeFileSpec(const CPDFFileSpec& spec, int32_t handle);

}  // namespace Vidudi
