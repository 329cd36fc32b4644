// Streams that readers of several kinds bring into the document.
#pragma once

#include "import/document/import.h"
#include "import/file/streams.h"

namespace Vidudi {

class CPDFStreamObj;

// For images and embedded files, which go to the output as they are: decrypted and without their leading
// text filters. LZW becomes Flate when the import prepares for PDF/A or normalises. The global segments of
// JBIG2 data become an object of the document.
EncodedStream passStream(Import& importer, const Dict& stream, StreamKind kind = StreamKind::Ordinary);

// The value of a /Metadata key. Null when it is absent or unreadable, and when the import prepares for PDF/A.
CPDFStreamObj* readMetadata(Import& importer, const Value& value);

}  // namespace Vidudi
