/*
 * Carries streams of an input into the document, either still encoded or decoded into an object of
 * their own. passStream peels off or replaces the outer filters and leaves the rest of the
 * encoding alone. JBIG2 segments and metadata are looked up in the importer's map first, so that
 * several users of one input stream share one object.
 */
#include "import/document/shared_streams.h"

#include <utility>

#include "document/context.h"
#include "objects/core/stream_object.h"
#include "public/constants.h"

namespace Vidudi {
namespace {

using namespace DEDIRO;

// Roles in the object map.
struct MetadataStream {};
// An empty type that serves only as a template argument and keeps the entries of one role apart
// from those of another.
struct JBIG2Globals {};

CPDFStreamObj& createStream(Import& importer, Bytes data) {
  CPDFStreamObj& stream = importer.context.doc.Create<CPDFStreamObj>();
  stream.AttachBuffer(std::move(data));
  return stream;
}

std::optional<TDecodeParms> readJBIG2Params(Import& importer, const Dict& parms) {
  const Value globals = parms["/JBIG2Globals"];
  if (!globals.IsDict()) return std::nullopt;
  MapSlot<CPDFStreamObj, JBIG2Globals> slot(importer, globals);
  CPDFStreamObj* stream = slot.Known();
  if (!stream) {
    Bytes data = decodeStream(globals.AsDict());
    // Tested before the object is created, so unreadable segments leave no empty stream in the
    // document.
    if (data.empty()) return std::nullopt;
    stream = slot.Keep(createStream(importer, std::move(data)));
  }
  return TDecodeParms{.jbig2Globals = stream->Contents(), .jbig2GlobalsObject = stream};
}

void replaceLZWByFlate(EncodedStream& stream) {
  constexpr int32_t kSmallest = 3;
  undoFirstFilter(stream);
  CStream packed(1);
  packed.AttachBuffer(std::move(stream.data));
  const int64_t size = throwIfFailed(packed.Compress(kSmallest, true));
  stream.data = packed.DetachBuffer();
  // Compress returns the packed length, and the detached buffer is cut to it.
  stream.data.resize(static_cast<size_t>(size));
  stream.filters.insert(stream.filters.begin(), {dfFlateDecode});
}

bool beginsWith(const EncodedStream& stream, EFilter filter) {
  return !stream.filters.empty() && stream.filters.front().filter == filter;
}

}  // namespace

EncodedStream passStream(Import& importer, const Dict& dict, StreamKind kind) {
  EncodedStream stream = readEncodedStream(dict, kind);
  while (beginsWith(stream, dfASCIIHexDecode) || beginsWith(stream, dfASCII85Decode)) undoFirstFilter(stream);
  if (beginsWith(stream, dfRunLengthDecode)) undoFirstFilter(stream);
  const bool avoidsLZW = importer.Wants(ifPrepareForPDFA) || importer.Wants2(if2Normalize);
  // The text filters are gone by now, so LZW beneath them is seen as well: ASCII85 over LZW ends
  // as Flate alone.
  if (avoidsLZW && beginsWith(stream, dfLZWDecode)) replaceLZWByFlate(stream);
  for (TFilterEntry& entry : stream.filters) {
    if (entry.filter == dfJBIG2Decode)
      entry.parms = readJBIG2Params(importer, decodeParmsOf(dict, dfJBIG2Decode));
  }
  return stream;
}

CPDFStreamObj* readMetadata(Import& importer, const Value& value) {
  if (!value.IsDict()) return nullptr;
  if (importer.Wants(ifPrepareForPDFA)) {
    importer.file.Note(kFoundMetadata);
    return nullptr;
  }
  if (CPDFStreamObj* known = importer.map.Find<CPDFStreamObj, MetadataStream>(value)) return known;
  Bytes data;
  // A failure ends here and leaves the data empty, which gives null and no entry in the map.
  attempt([&] { data = decodeStream(value.AsDict(), StreamKind::Metadata); });
  if (data.empty()) return nullptr;
  CPDFStreamObj& metadata = createStream(importer, std::move(data));
  metadata.isMetadata = true;
  importer.map.Set<CPDFStreamObj, MetadataStream>(value, &metadata);
  return &metadata;
}

}  // namespace Vidudi
