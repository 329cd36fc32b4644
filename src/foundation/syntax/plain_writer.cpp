#include "foundation/syntax/plain_writer.h"

#include <algorithm>

#include "foundation/errors.h"

namespace DEDIRO {
namespace {

// Passes the text on in the longest pieces that need no change.
template <typename Put>
void escape(std::string_view bytes, Put put) {
  size_t begin = 0;
  for (size_t i = 0; i < bytes.size(); ++i) {
    const char escaped = EscapeOf(bytes[i]);
    if (!escaped) continue;
    put(bytes.substr(begin, i - begin));
    const char pair[] = {'\\', escaped};
    put(std::string_view(pair, 2));
    begin = i + 1;
  }
  put(bytes.substr(begin));
}

}  // namespace

std::string EscapePDFString(std::string_view bytes, bool parentheses) {
  std::string result;
  result.reserve(bytes.size() + 2);
  if (parentheses || bytes.empty()) result += '(';
  escape(bytes, [&](std::string_view part) { result += part; });
  if (parentheses || bytes.empty()) result += ')';
  return result;
}

int64_t WriteEscaped(CStream& out, std::string_view bytes) {
  int64_t written = 0;
  escape(bytes, [&](std::string_view part) { written += out.Write(part); });
  return written;
}

int32_t WritePlainString(CStream& out, std::string_view bytes) {
  out.Write(EscapePDFString(bytes));
  return out.GetError();
}

StreamData::StreamData(const CStream& source, const StreamOptions& options) {
  const auto contents = source.Contents();
  bytes_ = contents.subspan(std::min(contents.size(), static_cast<size_t>(options.offset)));
  compressed_ = (options.isCompressed || options.compress != 0) && !bytes_.empty();
  if (!compressed_ || options.isCompressed) return;
  packed_.SetBuffer(bytes_.data(), std::ssize(bytes_));
  const int64_t size = packed_.Compress(options.compress, false);
  if (size < 0) throw CDrvException(static_cast<int32_t>(size));
  bytes_ = packed_.Contents();
}

void BeginStreamData(CStream& out, size_t length) {
  out.Printf("/Length %ld>>stream\r\n", static_cast<int64_t>(length));
}

int32_t EndStreamData(CStream& out) {
  out.Write("\nendstream\r\nendobj\r");
  return out.GetError();
}

int32_t WritePlainStream(CStream& out, const CStream& source, const StreamOptions& options) {
  const StreamData data(source, options);
  if (options.metadata) out.Write(kMetadataKeys);
  if (data.IsCompressed()) out.Write("/Filter/FlateDecode");
  BeginStreamData(out, data.Get().size());
  out.Write(data.Get().data(), std::ssize(data.Get()));
  return EndStreamData(out);
}

}  // namespace DEDIRO
