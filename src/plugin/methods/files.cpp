// Attachments and collections.
#include <cstring>

#include "plugin/classes/interactive_classes.h"
#include "plugin/method_table.h"

namespace plugin {

namespace {

// Lets scripts attach files to a document, read and delete them, and arrange them as a collection
// with fields and items. Simple operations go directly from their row to the engine. Reading an
// attachment fills an engine record first and then makes a script object from it, and it succeeds
// only if both steps do. Attaching from memory shortens the given path to a bare name on the way
// to the engine.
constexpr auto getEmbeddedFile = [](IPDF* pdf, int32_t handle, ObjectRef* file, bool decompress) {
  Vidudi::TPDFFileSpec record{};
  // The output has not been assigned yet, so a failure leaves it as it came.
  if (!rbpdfGetEmbeddedFile(pdf, handle, &record, decompress)) return false;
  *file = makeFileSpecObject(record);
  // False in this place means that the engine delivered the record but no object came of it.
  return file->get() != nullptr;
};

// A folder item always has a whole path. As the name of an attachment that would tell of the author's
// folders, and some programs would save the file there.
constexpr auto attachBytes = [](IPDF* pdf, const void* bytes, uint32_t size, const char* path,
                                const char* description, bool compress) {
  const char* slash = path ? std::strrchr(path, '/') : nullptr;
  // Starts one past the last slash: /work/letters/offer.pdf becomes offer.pdf. A path without a
  // slash goes through whole, a null path stays null, and a path that ends in a slash gives an
  // empty name.
  return rbpdfAttachFileEx(pdf, bytes, size, slash ? slash + 1 : path, description, compress);
};

// DirectN fills two parameters, the address and the size, so attachBytes takes five values after
// the document although the script passes four. The other conversions follow the order of the
// texts: CreateColItemString has an Ansi key but a Utf16 value and prefix, while its Ansi twin
// takes the three of them as Ansi.
const MethodDefinition rows[] = {
    METHOD("AttachFile(File as folderitem, Description as string, Compress as boolean) as integer",
           rbpdfAttachFile, Silent, File, Ansi),
    METHOD("AttachFileEx(Buffer as string, File as folderitem, Description as string, Compress as boolean) "
           "as integer",
           attachBytes, Silent, DirectN, File, Ansi),
    METHOD("GetEmbeddedFile(Handle as integer, byref FileSpec as vidudiFileSpecVeva, Decompress as boolean) "
           "as boolean",
           getEmbeddedFile, Silent, OutObject),
    METHOD("GetEmbeddedFileCount as integer", rbpdfGetEmbeddedFileCount, Silent),
    METHOD("CreateCollection(View as integer) as boolean", rbpdfCreateCollection, Silent),
    METHOD("CreateCollectionField(ColType as integer, Column as integer, Name as String, Key as string, "
           "Visible as boolean, Editable as boolean) as integer",
           rbpdfCreateCollectionFieldW, Silent, Utf16, Ansi),
    METHOD("CreateCollectionFieldAnsi(ColType as integer, Column as integer, Name as String, Key as string, "
           "Visible as boolean, Editable as boolean) as integer",
           rbpdfCreateCollectionFieldA, Silent, Ansi, Ansi),
    METHOD(
        "CreateColItemDate(EmbFile as integer, Key as string, Value as Integer, Prefix as string) as boolean",
        rbpdfCreateColItemDate, Silent, Ansi, Ansi),
    METHOD("CreateColItemNumber(EmbFile as integer, Key as string, Value as Double, Prefix as string) as "
           "boolean",
           rbpdfCreateColItemNumber, Silent, Ansi, Ansi),
    METHOD("CreateColItemString(EmbFile as integer, Key as string, Value as string, Prefix as string) as "
           "boolean",
           rbpdfCreateColItemStringW, Silent, Ansi, Utf16, Utf16),
    METHOD("CreateColItemStringAnsi(EmbFile as integer, Key as string, Value as string, Prefix as string) as "
           "boolean",
           rbpdfCreateColItemStringA, Silent, Ansi, Ansi, Ansi),
    METHOD("SetColDefFile(EmbFile as integer) as boolean", rbpdfSetColDefFile, Silent),
    METHOD("SetColSortField(ColField as integer, AscendingOrder as boolean) as boolean", rbpdfSetColSortField,
           Silent),
    METHOD("CheckCollection as Boolean", rbpdfCheckCollection, Silent),
    METHOD("DeleteEmbeddedFile(handle as integer) as boolean", rbpdfDeleteEmbeddedFile, Silent),
};

}  // namespace

// The span takes its length from the array, so a new row is published without a change here.
const std::span<const MethodDefinition> kFileMethods = rows;

}  // namespace plugin
