// The public operations of the import.
#include <functional>
#include <optional>
#include <span>
#include <string>
#include <vector>

#include "document/cpdf.h"
#include "document/viewing.h"
#include "foundation/text/encoding.h"
#include "import/document/destinations.h"
#include "import/document/page.h"
#include "import/engine/catalog.h"
#include "import/engine/input.h"
#include "import/engine/pages.h"
#include "import/engine/whole_file.h"
#include "import/fdf/fdf_import.h"

namespace Vidudi {
namespace {

using namespace DEDIRO;

// A null buffer gives an empty span whatever size says: null with 500 becomes 0 bytes.
std::span<const uint8_t> bytesOf(const void* buffer, uint32_t size) {
  return {static_cast<const uint8_t*>(buffer), buffer ? size : 0};
}

// Texts that a query hands out stay valid while the input is open.
const CPDFFile& inputFile(Context& context) { return *openInput(context).file; }

// Work that answers with a member function of the open input.
template <auto query>
int32_t ask(Context& context) {
  // The copy that openInput returned is already gone here. The file lives on because the document
  // holds it too, so a query must not close the input.
  return static_cast<int32_t>(std::invoke(query, inputFile(context)));
}

// One null among the pointers is enough to throw. It has to run before anything is written through
// them.
template <class... Targets>
void require(const Targets*... targets) {
  if ((!targets || ...)) throw CDrvException(kNullPointer);
}

// Finds the first entry with this key and returns the length of its text in UTF-16 units. A
// missing key and an empty text both return 0, but only the missing key leaves the value null.
int32_t getInDocInfo(Context& context, int32_t key, const char16_t** value) {
  require(value);
  *value = nullptr;
  for (const TDocInfoEntry& entry : inputFile(context).GetDocInfo()) {
    if (entry.key != key) continue;
    // Unicode text is handed out where it lies in the file. Other text has to be converted, and
    // the document keeps the result, since a local string would be gone when the caller reads it.
    const std::u16string& text = entry.value.isUnicode()
                                     ? entry.value.unicode()
                                     : context.doc.returnedTexts.Keep(entry.value.toUnicode());
    *value = text.c_str();
    return static_cast<int32_t>(text.size());
  }
  return 0;
}

// Reads an entry by its position, with the text as it is stored rather than converted. The input
// is asked for before the pointers are checked, so a missing input is reported first.
int32_t getInDocInfoEx(Context& context, uint32_t index, int32_t* kind, const char** key, const void** value,
                       int32_t* unicode) {
  const std::vector<TDocInfoEntry>& entries = inputFile(context).GetDocInfo();
  require(kind, key, value, unicode);
  // Refused before any output is written. A caller's -1 arrives as 4294967295 and ends here as
  // well.
  if (index >= entries.size()) return kInvalidHandle;
  // The key is returned without its first character, the slash of a PDF name, and is null for an
  // entry without a name. The value points to char16_t if unicode is 1 and to char if it is 0, so
  // the caller must look at unicode first.
  const TDocInfoEntry& entry = entries[index];
  *kind = entry.key;
  *key = entry.name.empty() ? nullptr : entry.name.text().c_str() + 1;
  *unicode = entry.value.isUnicode();
  *value = *unicode ? static_cast<const void*>(entry.value.unicode().c_str()) : entry.value.ansi().c_str();
  return static_cast<int32_t>(entry.value.length());
}

// Those of the catalogue's dictionary come first, then those of the name tree.
int32_t getInNamedDest(Context& context, uint32_t index, TPDFNamedDest* record) {
  require(record);
  const CPDFFile& file = inputFile(context);
  const std::vector<TNamedDest>& named = file.GetNamedDests();
  const std::vector<TNameTreeEntry>& tree = file.GetNameTrees().dests;
  // Both lists share one range: with 3 names in the dictionary and 2 in the tree, 0 to 2 are the
  // dictionary's, 3 and 4 the tree's, and 5 is refused.
  if (index >= named.size() + tree.size()) return kInvalidHandle;
  // Null stands for the dictionary from here on. In the example above, index 3 becomes entry 0 of
  // the tree.
  const TNameTreeEntry* entry = index < named.size() ? nullptr : &tree[index - named.size()];
  const std::optional<CPDFDestination> dest = readDest(file, {}, entry ? entry->value : named[index].value);
  // The record is still untouched at this point.
  if (!dest) return kReadFailed;

  // The order of these names must match that of the values. The record is then replaced as a
  // whole, which resets the name fields that are not set below. Its page counts from 1, so page 0
  // of the input becomes 1, and 0 means that the target is lost.
  const auto [left, bottom, right, top] = dest->values;
  *record = {.DestPage = dest->IsLost() ? 0 : dest->page + 1,
             .DestPos = {left, bottom, right, top},
             .DestType = dest->type};
  if (!entry) {
    // A key of the dictionary is a PDF name, returned without its slash: /Intro has 6 characters
    // and gives Intro with a length of 5.
    record->Name = named[index].name.text().c_str() + 1;
    record->NameLen = static_cast<uint32_t>(named[index].name.text().size() - 1);
    return 0;
  }
  // Names of the tree are strings without a slash and are returned whole. Only one of the two
  // pointers is set, and the caller tells the encoding by which one it is.
  if (entry->name.isUnicode()) {
    record->NameW = entry->name.unicode().c_str();
  } else {
    record->Name = entry->name.ansi().c_str();
  }
  record->NameLen = static_cast<uint32_t>(entry->name.length());
  return 0;
}

}  // namespace

int32_t CPDF::OpenImportFile(const char* path, int32_t passwordType, const char* password) {
  // Guarded puts the context in front of the arguments given here, so their order is that of the
  // function it calls.
  return Guarded("OpenImportFile", openImportFile, path, passwordType, password);
}

int32_t CPDF::OpenImportFileW(const char16_t* path, int32_t passwordType, const char* password) {
  return Guarded("OpenImportFileW", [&](Context& context) {
    // The converted path lives until the call returns, which is enough because the file is read
    // whole by then. A null path stays null and fails in readWholeFile with kCannotOpenFile.
    return openImportFile(context, path ? UnicodeToUTF8(path).c_str() : nullptr, passwordType, password);
  });
}

int32_t CPDF::OpenImportBuffer(const void* buffer, uint32_t size, int32_t passwordType,
                               const char* password) {
  return Guarded("OpenImportBuffer", openImportBuffer, bytesOf(buffer, size), passwordType, password);
}

int32_t CPDF::CloseImportFile() { return Guarded("CloseImportFile", closeImportFile); }

int32_t CPDF::ImportPage(uint32_t pageNumber) { return Guarded("ImportPage", importPage, pageNumber); }

int32_t CPDF::ImportPageEx(uint32_t pageNumber, double scaleX, double scaleY) {
  // Without an open page this does the same as ImportPage, or fails if ifImportAsPage is set. The
  // scale must be valid even then, though a template alone does not use it.
  return Guarded("ImportPageEx", importPageEx, pageNumber, scaleX, scaleY);
}

int32_t CPDF::ImportPDFFile(uint32_t destPage, double scaleX, double scaleY) {
  return Guarded("ImportPDFFile", importPDFFile, destPage, scaleX, scaleY);
}

int32_t CPDF::ImportCatalogObjects() { return Guarded("ImportCatalogObjects", importCatalogObjects); }
int32_t CPDF::ImportBookmarks() { return Guarded("ImportBookmarks", importBookmarks); }
int32_t CPDF::ImportDocInfo() { return Guarded("ImportDocInfo", importDocInfo); }

// Form data ------------------------------------------------------------------------------------------------

int32_t CPDF::LoadFDFData(const char* path, const char* password, uint32_t flags) {
  return Guarded("LoadFDFData", [&](Context& context) { loadFDFData(context, readWholeFile(path)); });
}

int32_t CPDF::LoadFDFDataW(const char16_t* path, const char* password, uint32_t flags) {
  return Guarded("LoadFDFData", [&](Context& context) {
    loadFDFData(context, readWholeFile(path ? UnicodeToUTF8(path).c_str() : nullptr));
  });
}

int32_t CPDF::LoadFDFDataEx(const void* buffer, uint32_t size, const char* password, uint32_t flags) {
  return Guarded("LoadFDFData",
                 [&](Context& context) { loadFDFData(context, Bytes(bytesOf(buffer, size))); });
}

// Settings -------------------------------------------------------------------------------------------------

int32_t CPDF::SetImportFlags(uint32_t flags) {
  // Read when an import begins, not when the input is opened: a change counts for the next import
  // from a file that is already open.
  return Guarded("SetImportFlags", [&](Context& context) { context.settings.import->flags = flags; });
}
uint32_t CPDF::GetImportFlags() {
  return Answer("GetImportFlags", [](Context& context) { return context.settings.import->flags; });
}

int32_t CPDF::SetImportFlags2(uint32_t flags) {
  return Guarded("SetImportFlags2", [&](Context& context) { context.settings.import->flags2 = flags; });
}
uint32_t CPDF::GetImportFlags2() {
  return Answer("GetImportFlags2", [](Context& context) { return context.settings.import->flags2; });
}

int32_t CPDF::SetUseExactPwd(bool on) {
  // Handed over with the password, so it counts for later openings and not for the input that is
  // open now.
  return Guarded("SetUseExactPwd", [&](Context& context) { context.doc.import->useExactPassword = on; });
}
int32_t CPDF::GetUseExactPwd() {
  return Answer("GetUseExactPwd", [](Context& context) { return context.doc.import->useExactPassword; });
}

int32_t CPDF::SetUseGlobalImpFiles(bool on) {
  return Guarded("SetUseGlobalImpFiles", setUseGlobalImportFiles, on);
}
int32_t CPDF::GetUseGlobalImpFiles() {
  return Answer("GetUseGlobalImpFiles",
                [](Context& context) { return context.settings.import->useGlobalFiles; });
}

uint32_t CPDF::GetUserRights() {
  // Still answers after the input is closed. A failed opening leaves the value of the one before.
  return Answer("GetUserRights", [](Context& context) { return context.settings.import->userRights; });
}

// Questions about the open input ---------------------------------------------------------------------------

int32_t CPDF::GetInPageCount() { return Guarded("GetInPageCount", ask<&CPDFFile::GetPageCount>); }
int32_t CPDF::GetInPDFVersion() { return Guarded("GetInPDFVersion", ask<&CPDFFile::GetPDFVersion>); }
int32_t CPDF::GetInIsCollection() { return Guarded("GetInIsCollection", ask<&CPDFFile::IsCollection>); }
int32_t CPDF::GetInIsEncrypted() { return Guarded("GetInIsEncrypted", ask<&CPDFFile::IsEncrypted>); }
int32_t CPDF::GetInIsSigned() { return Guarded("GetInIsSigned", ask<&CPDFFile::IsSigned>); }
int32_t CPDF::GetInIsTrapped() { return Guarded("GetInIsTrapped", ask<&CPDFFile::IsTrapped>); }
int32_t CPDF::GetInIsXFAForm() { return Guarded("GetInIsXFAForm", ask<&CPDFFile::IsXFAForm>); }

int32_t CPDF::GetInEncryptionFlags() {
  // Unlike GetUserRights, this needs an open input.
  return Guarded("GetInEncryptionFlags", ask<&CPDFFile::GetEncryptionFlags>);
}

int32_t CPDF::GetInBBox(uint32_t pageNumber, int32_t boundary, TPDFRect* box) {
  return Guarded("GetInBBox", [&](Context& context) {
    const CPDFFile& file = inputFile(context);
    require(box);
    *box = {};
    // The box is cleared first, so that a failure here leaves zeros and not what the caller had in
    // it.
    const auto [left, bottom, right, top] = getPageBBox(file, pageNumber, boundary);
    *box = {left, bottom, right, top};
  });
}

// A rotation may be negative. No code is as small as a whole turn, to which a smaller one is reduced.
int32_t CPDF::GetInOrientation(uint32_t pageNumber) {
  int32_t degrees = 0;
  // The angle leaves by a variable of its own, because as the result of the work a rotation of -90
  // would look like a failure.
  const int32_t code = Guarded("GetInOrientation", [&](Context& context) {
    degrees = getPageOrientation(inputFile(context), pageNumber);
  });
  if (code < 0) return code;
  // The remainder keeps the sign: -450 becomes -90 and -720 becomes 0, while -360 is returned as
  // it is.
  return degrees < -360 ? degrees % 360 : degrees;
}

int32_t CPDF::GetInDocInfo(int32_t key, const char16_t** value) {
  return Guarded("GetInDocInfo", getInDocInfo, key, value);
}

int32_t CPDF::GetInDocInfoCount() {
  return Guarded("GetInDocInfoCount",
                 [](Context& context) { return inputFile(context).GetDocInfo().size(); });
}

int32_t CPDF::GetInDocInfoEx(uint32_t index, int32_t* kind, const char** key, const void** value,
                             int32_t* unicode) {
  return Guarded("GetInDocInfoEx", getInDocInfoEx, index, kind, key, value, unicode);
}

int32_t CPDF::GetInNamedDestsCount() {
  return Guarded("GetInNamedDestsCount", [](Context& context) {
    const CPDFFile& file = inputFile(context);
    // The sum has to cover the same two lists as getInNamedDest, whose indexes run up to it.
    return file.GetNamedDests().size() + file.GetNameTrees().dests.size();
  });
}

int32_t CPDF::GetInNamedDest(uint32_t index, TPDFNamedDest* dest) {
  return Guarded("GetInNamedDest", getInNamedDest, index, dest);
}

int32_t CPDF::GetInPrintSettings(TPDFPrintSettings* settings) {
  return Guarded("GetInPrintSettings", [&](Context& context) {
    require(settings);
    *settings = describePrintSettings(inputFile(context).GetViewerPrefs());
  });
}

}  // namespace Vidudi
