// The operations on attachments and collections.
#include <span>
#include <string>
#include <utility>

#include "document/cpdf.h"
#include "document/state/catalog.h"
#include "foundation/text/encoding.h"
#include "foundation/text/view.h"
#include "interactive/checks.h"
#include "interactive/files/attachments.h"
#include "interactive/files/collections.h"
#include "objects/core/pdf_date.h"

namespace Vidudi {
namespace {

using DEDIRO::dualText;
using DEDIRO::UnicodeToUTF8;
using DEDIRO::viewOrEmpty;

// A null pointer gives an empty span whatever the size says, so a null with size 100 has no
// elements. The span only borrows the caller's memory and must not outlive the call.
std::span<const uint8_t> bytesAt(const void* bytes, uint32_t size) {
  return {static_cast<const uint8_t*>(bytes), bytes ? size : 0};
}

// Serves both widths of string, and the dates too. The key is narrow in either case; only text and
// prefix vary in width, and dualText brings both into one type.
template <typename Char>
void setTextValue(Context& context, int32_t file, const char* key, const Char* text, const Char* prefix) {
  setCollectionValue(
      context.doc, file, viewOrEmpty(key),
      {.key = {}, .prefix = dualText(prefix), .text = dualText(text), .kind = TCollectionValue::Text});
}

}  // namespace

int32_t CPDF::AttachFile(const char* path, const char* description, bool compress) {
  return Guarded("AttachFile", [&](Context& context) {
    return attachFile(context.doc, readFileToEmbed(path), dualText(description), compressionOf(compress));
  });
}

int32_t CPDF::AttachFileW(const char16_t* path, const char16_t* description, bool compress) {
  return Guarded("AttachFile", [&](Context& context) {
    // The path goes in as UTF-8 because the reading function takes narrow characters. The
    // converted string is a temporary that lives to the end of this statement, so it covers the
    // call.
    FileToEmbed file = readFileToEmbed(UnicodeToUTF8(viewOrEmpty(path)).c_str());
    // Has to come before the move below, which gives the file and its name away.
    file.name.ToUnicode();
    return attachFile(context.doc, std::move(file), dualText(description), compressionOf(compress));
  });
}

int32_t CPDF::AttachFileEx(const void* bytes, uint32_t size, const char* name, const char* description,
                           bool compress) {
  return Guarded("AttachFileEx", [&](Context& context) {
    FileToEmbed file = copyFileToEmbed(bytesAt(bytes, size), viewOrEmpty(name));
    return attachFile(context.doc, std::move(file), dualText(description), compressionOf(compress));
  });
}

int32_t CPDF::AttachFileExW(const void* bytes, uint32_t size, const char16_t* name,
                            const char16_t* description, bool compress) {
  return Guarded("AttachFileEx", [&](Context& context) {
    FileToEmbed file = copyFileToEmbed(bytesAt(bytes, size), UnicodeToUTF8(viewOrEmpty(name)));
    file.name.ToUnicode();
    return attachFile(context.doc, std::move(file), dualText(description), compressionOf(compress));
  });
}

int32_t CPDF::GetEmbeddedFile(int32_t handle, TPDFFileSpec* record, bool decompress) {
  return Guarded("GetEmbeddedFile", [&](Context& context) {
    // Cleared before the handle is looked up, so that a refused handle leaves an empty record and
    // not the values of an earlier call.
    outputAt(record) = {};
    const CPDFFileSpec& spec = embeddedFileAt(context.doc, handle);
    // Acts on the first embedded file alone, and before the record is filled, so that the
    // description is made from the state after it.
    if (decompress && !spec.embeddedFiles.empty()) decompressEmbeddedFile(*spec.embeddedFiles.front());
    *record = describeFileSpec(spec, handle);
  });
}

int32_t CPDF::GetEmbeddedFileCount() {
  return Answer("GetEmbeddedFileCount",
                [](Context& context) { return nextHandle(context.doc.catalog->attachments.files); });
}

int32_t CPDF::DeleteEmbeddedFile(int32_t handle) {
  return Guarded("DeleteEmbeddedFile", [&](Context& context) { deleteEmbeddedFile(context.doc, handle); });
}

int32_t CPDF::CreateCollection(int32_t view) {
  // The view is assigned again because a collection that is already there comes back with its old
  // one. Called with 1 and then with 2, this leaves one collection with view 2.
  return Guarded("CreateCollection",
                 [&](Context& context) { ensureCollection(context.doc, view).view = view; });
}

int32_t CPDF::CreateCollectionFieldA(int32_t kind, int32_t column, const char* name, const char* key,
                                     bool visible, bool editable) {
  return Guarded("CreateCollectionField", [&](Context& context) {
    return createCollectionField(context.doc,
                                 {kind, column, dualText(name), viewOrEmpty(key), visible, editable});
  });
}

int32_t CPDF::CreateCollectionFieldW(int32_t kind, int32_t column, const char16_t* name, const char* key,
                                     bool visible, bool editable) {
  return Guarded("CreateCollectionField", [&](Context& context) {
    return createCollectionField(context.doc,
                                 {kind, column, dualText(name), viewOrEmpty(key), visible, editable});
  });
}

int32_t CPDF::CreateColItemDate(int32_t file, const char* key, int32_t time, const char* prefix) {
  return Guarded("CreateColItemDate", [&](Context& context) {
    // Called for its check alone; the result is dropped. A bad file handle is thus reported before
    // a bad key or time.
    attachmentAt(context.doc, file);
    requireText(key);
    // Time 0 is refused here with a code of its own. A time that cannot be formatted comes back as
    // an empty string and gets kInvalidDate below.
    require(time != 0, kInvalidValue);
    const std::string date = FormatPDFDate(time);
    require(!date.empty(), kInvalidDate);
    // The date is stored as a text value. The local string outlives the call, so its pointer
    // holds.
    setTextValue(context, file, key, date.c_str(), prefix);
  });
}

int32_t CPDF::CreateColItemNumber(int32_t file, const char* key, double value, const char* prefix) {
  return Guarded("CreateColItemNumber", [&](Context& context) {
    setCollectionValue(context.doc, file, viewOrEmpty(key),
                       {.key = {},
                        .number = value,
                        .prefix = dualText(prefix),
                        .text = {},
                        .kind = TCollectionValue::Number});
  });
}

int32_t CPDF::CreateColItemStringA(int32_t file, const char* key, const char* value, const char* prefix) {
  // Guarded gets the function and its arguments instead of a lambda. The template argument must be
  // written out, since the bare name of a template does not say which width is meant.
  return Guarded("CreateColItemString", setTextValue<char>, file, key, value, prefix);
}

int32_t CPDF::CreateColItemStringW(int32_t file, const char* key, const char16_t* value,
                                   const char16_t* prefix) {
  return Guarded("CreateColItemString", setTextValue<char16_t>, file, key, value, prefix);
}

int32_t CPDF::SetColSortField(int32_t field, bool ascending) {
  return Guarded("SetColSortField", [&](Context& context) {
    CPDFCollection& collection = existingCollection(context.doc);
    // The signed size keeps the comparison right for negative numbers. With three fields in the
    // schema, 0 to 2 pass.
    require(field >= 0 && field < std::ssize(collection.schema), kInvalidHandle);
    // Replaces whatever sort keys there were, so the last call decides. The column is stored by
    // its key and not by its index.
    collection.sortKeys = {{ascending, collection.schema[static_cast<size_t>(field)].key}};
  });
}

int32_t CPDF::SetColDefFile(int32_t file) {
  return Guarded("SetColDefFile", [&](Context& context) {
    CPDFCollection& collection = existingCollection(context.doc);
    // The collection keeps the address of the attachment beside its name, so code that removes or
    // moves attachments has to take chosenFile into account.
    collection.chosenFile = &attachmentAt(context.doc, file);
    collection.defaultFile = collection.chosenFile->name;
  });
}

int32_t CPDF::CheckCollection() { return Guarded("CheckCollection", checkCollection); }

}  // namespace Vidudi
