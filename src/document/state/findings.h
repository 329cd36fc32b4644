// Findings: what the importer has met in its input and the conformance check has to know of, although it may
// not have come into the document.
//
// A reader keeps a record of its own for its file and adds it to that of the document when something is
// imported from there.
#pragma once

namespace Vidudi {

struct Findings {
  void Add(const Findings& other) {
    pagesImported |= other.pagesImported;
    importedContent |= other.importedContent;
    longName |= other.longName;
    signatureFields |= other.signatureFields;
    embeddedFiles |= other.embeddedFiles;
    opiComments |= other.opiComments;
    metadataStreams |= other.metadataStreams;
  }

  bool pagesImported = false;
  bool importedContent = false;  // content streams that this engine has not written
  bool longName = false;         // a name of more than 127 bytes
  bool signatureFields = false;
  bool embeddedFiles = false;
  bool opiComments = false;      // of an image
  bool metadataStreams = false;  // left out in preparation for PDF/A
};

}  // namespace Vidudi
