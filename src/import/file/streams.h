// The data of the streams of an input. Failures are thrown as CDrvException.
//
// Data that goes to the output still encoded is read by passStream (import/document/shared_streams.h).
#pragma once

#include <span>

#include "foundation/buffer.h"
#include "foundation/filters/filters.h"
#include "import/file/value.h"

namespace Vidudi {

// Decides which crypt filter applies to a stream that names none.
enum class StreamKind { Ordinary, Metadata, EmbeddedFile, CrossReference };

struct EncodedStream {
  DEDIRO::Bytes data;
  DEDIRO::TFilterList filters;  // that are still to be undone, in the order of decoding
};

// Decrypted, with all filters undone; a filter for images is an error here.
DEDIRO::Bytes decodeStream(const Dict& stream, StreamKind kind = StreamKind::Ordinary);

// A stream that stands for a text string: UTF-16 or raw PDFDocEncoding.
DEDIRO::TDualString decodeTextStream(const Dict& stream);

// Decrypted and nothing else. The list has no Crypt filter any more.
EncodedStream readEncodedStream(const Dict& stream, StreamKind kind = StreamKind::Ordinary);

// Likewise, but without a copy of what is not encrypted. The view is empty where other filters than Flate
// have to be undone.
struct ZlibView {
  std::span<const uint8_t> data;
  DEDIRO::Bytes decrypted;
};
ZlibView viewZlibStream(const Dict& stream);

// Undoes the first filter and takes it from the list.
void undoFirstFilter(EncodedStream& stream);

// The bytes as they stand in the file.
std::span<const uint8_t> streamBytes(const Dict& stream);

// The /DecodeParms of the first filter of this kind; empty without them.
Dict decodeParmsOf(const Dict& stream, DEDIRO::EFilter filter);

}  // namespace Vidudi
