// Opening and closing the document, its output and its settings.
#include "document/error_reporter.h"
#include "plugin/method_table.h"

namespace plugin {

namespace {

// Offers scripts the calls that create, open, close and configure a document, largely by tying a
// declaration straight to an engine function. Errors have two sources: a code of the plugin's own,
// kept in ownError, and the engine's last message. Creating and closing a document clear the
// plugin's code first. The finished document is handed out as a span over the engine's bytes,
// which is empty when the engine gives no pointer, whatever size it reports.
constexpr auto getBuffer = [](IPDF* pdf) {
  uint32_t size = 0;
  const char* bytes = rbpdfGetBuffer(pdf, &size);
  return std::span(reinterpret_cast<const uint8_t*>(bytes), bytes ? size : 0);
};

constexpr auto getErrorMessage = [](Caller caller) {
  // A nonzero ownError wins over the engine's message. The engine is asked only when it is 0, so
  // an old code left standing would hide later engine errors.
  const int32_t own = pdfData(caller.object).ownError;
  return utf8OrAnsiText(own ? Vidudi::lastErrorMessage({.last = own}) : rbpdfGetErrorMessage(caller));
};

// A new document begins without an error, and so does its end.
template <auto work>
constexpr auto forgettingErrors = [](Caller caller, auto... arguments) {
  // Cleared before the work and not after it, so that an error recorded during the work can still
  // be read.
  pdfData(caller.object).ownError = 0;
  return work(caller, arguments...);
};

const MethodDefinition rows[] = {
    METHOD("GetErrorMessage as string", getErrorMessage, Silent),
    METHOD("CreateNewPDF(OutPDF as folderitem) as boolean", forgettingErrors<rbpdfCreateNewPDFWfile>,
           TraceAs("rbpdfCreateNewPDFWfile", "%s with file: %s\n"), Output),
    METHOD("OpenOutputFile(File as folderitem) as Boolean", rbpdfOpenOutputFile, Silent, File),
    METHOD("CloseFile as Boolean", forgettingErrors<rbpdfCloseFile>, TraceAs("rbpdfCloseFile", "%s\n")),
    METHOD("FreePDF as Boolean", rbpdfFreePDF, Silent),
    METHOD("HaveOpenDoc as Boolean", rbpdfHaveOpenDoc, TraceName),
    METHOD("GetBuffer as string", getBuffer, Silent),
    METHOD("SetCompressionLevel(CompressLevel as integer) as Boolean", rbpdfSetCompressionLevel,
           Trace("%s with value: %d\n")),
    METHOD("GetCompressionLevel as integer", rbpdfGetCompressionLevel, Silent),
    METHOD("SetPDFVersion(Version as integer) as Boolean", rbpdfSetPDFVersion, Trace("%s with value: %d\n")),
    METHOD("GetPDFVersion as integer", rbpdfGetPDFVersion, TraceName),
    METHOD("SetAllocBy(Value as integer) as integer", rbpdfSetAllocBy, Trace("%s with value: %d\n")),
    METHOD("GetAllocBy as integer", rbpdfGetAllocBy, Silent),
    METHOD("SetErrorMode(ErrMode as integer) as Boolean", rbpdfSetErrorMode, Trace("%s with value: %d\n")),
    METHOD("GetErrorMode as integer", rbpdfGetErrorMode, Silent),
};

}  // namespace

const std::span<const MethodDefinition> kDocumentMethods = rows;

}  // namespace plugin
