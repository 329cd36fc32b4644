// Reading other PDF and FDF files.
#include "plugin/classes/document_classes.h"
#include "plugin/method_table.h"

namespace plugin {

namespace {

constexpr auto getInBBox = objectFrom<rbpdfGetInBBox, makeRectObject>;
constexpr auto getInNamedDest = objectFrom<rbpdfGetInNamedDest, makeNamedDestObject>;
constexpr auto getInPrintSettings = objectFrom<rbpdfGetInPrintSettings, makePrintSettingsObject>;

constexpr auto getInDocInfo = [](IPDF* pdf, int32_t kind, StringRef* value) {
  const char16_t* text = nullptr;
  const int32_t length = rbpdfGetInDocInfo(pdf, kind, &text);
  *value = BuildHostStringUTF16(text);
  return length;
};

constexpr auto getInDocInfoEx = [](IPDF* pdf, uint32_t index, int32_t* kind, StringRef* key,
                                   StringRef* value) {
  const char* keyText = nullptr;
  const void* text = nullptr;
  int32_t isUnicode = 0;
  const int32_t length = rbpdfGetInDocInfoEx(pdf, index, kind, &keyText, &text, &isUnicode);
  *key = engineText(keyText);
  *value = flaggedText(text, isUnicode);
  return length;
};

const MethodDefinition rows[] = {
    METHOD("OpenImportFile(File as folderitem, PwdType as integer, Password as string) as integer",
           rbpdfOpenImportFileWfile, Trace("%s with file: %s, PwdType: %d\n"), File, DocumentPassword),
    METHOD("OpenImportBuffer(Buffer as string, PwdType as integer, Password as string) as integer",
           rbpdfOpenImportBuffer, Silent, DirectN, DocumentPassword),
    METHOD("CloseImportFile as Boolean", rbpdfCloseImportFile, TraceName),
    METHOD("SetUseExactPwd(value as Boolean) as Boolean", rbpdfSetUseExactPwd, Trace("%s with value: %d\n")),
    METHOD("GetUseExactPwd as Boolean", rbpdfGetUseExactPwd, TraceName),
    METHOD("SetUseGlobalImpFiles(value as Boolean) as Boolean", rbpdfSetUseGlobalImpFiles,
           Trace("%s with value: %d\n")),
    METHOD("GetUseGlobalImpFiles as Boolean", rbpdfGetUseGlobalImpFiles, TraceName),
    METHOD("SetImportFlags(Flags as integer) as Boolean", rbpdfSetImportFlags, Trace("%s with value: %d\n")),
    METHOD("GetImportFlags as integer", rbpdfGetImportFlags, TraceName),
    METHOD("SetImportFlags2(Flags as integer) as Boolean", rbpdfSetImportFlags2, Silent),

    METHOD("ImportPage(PageNum as integer) as integer", rbpdfImportPage, Trace("%s with value: %d\n")),
    METHOD("ImportPageEx(PageNum as integer, ScaleX as double, ScaleY as double) as integer",
           rbpdfImportPageEx, Trace("%s with PageNum: %d, ScaleX: %f, ScaleY: %f\n")),
    METHOD("ImportPDFFile(DestPage as integer, ScaleX as double, ScaleY as double) as integer",
           rbpdfImportPDFFile, Trace("%s with DestPage: %d, ScaleX: %f, ScaleY: %f\n")),
    METHOD("ImportBookmarks as integer", rbpdfImportBookmarks, TraceName),
    METHOD("ImportCatalogObjects as Boolean", rbpdfImportCatalogObjects, Silent),
    METHOD("ImportDocInfo as Boolean", rbpdfImportDocInfo, Silent),

    METHOD("LoadFDFData(FileName as folderitem, Password as string, Flags as integer) as Boolean",
           rbpdfLoadFDFData, Silent, File, DocumentPassword),
    METHOD("LoadFDFDataEx(Buffer as string, Password as string, Flags as integer) as Boolean",
           rbpdfLoadFDFDataEx, Silent, DirectN, DocumentPassword),

    METHOD("GetInPageCount as integer", rbpdfGetInPageCount, TraceName),
    METHOD("GetInPDFVersion as integer", rbpdfGetInPDFVersion, TraceName),
    METHOD("GetInBBox(PageNum as integer, Boundary as integer) as VidudiPDFRectVeva", getInBBox, Silent),
    METHOD("GetInOrientation(PageNum as integer) as integer", rbpdfGetInOrientation,
           Trace("%s with value: %d\n")),
    METHOD("GetInDocInfo(DInfo as Integer, byref value as string) as integer", getInDocInfo, Silent,
           OutString),
    METHOD("GetInDocInfoCount as integer", rbpdfGetInDocInfoCount, Silent),
    METHOD("GetInDocInfoEx(index as integer, byref DInfo as Integer, byref key as string, byref value as "
           "string) as integer",
           getInDocInfoEx, Silent, Out, OutString, OutString),
    METHOD("GetInNamedDestCount as integer", rbpdfGetInNamedDestCount, Silent),
    METHOD("GetInNamedDest(index as integer) as VidudiPDFNamedDestVeva", getInNamedDest, Silent),
    METHOD("GetInPrintSettings as VidudiPrintSettingsVeva", getInPrintSettings, Silent),
    METHOD("GetInIsCollection as Boolean", rbpdfGetInIsCollection, Silent),
    METHOD("GetInIsEncrypted as Boolean", rbpdfGetInIsEncrypted, Silent),
    METHOD("GetInIsSigned as Boolean", rbpdfGetInIsSigned, TraceName),
    METHOD("GetInIsTrapped as boolean", rbpdfGetInIsTrapped, Silent),
    METHOD("GetInIsXFAForm as boolean", rbpdfGetInIsXFAForm, Silent),
    METHOD("GetInEncryptionFlags as integer", rbpdfGetInEncryptionFlags, Silent),
    METHOD("GetUserRights as integer", rbpdfGetUserRights, TraceName),
};

}  // namespace

const std::span<const MethodDefinition> kImportMethods = rows;

}  // namespace plugin
