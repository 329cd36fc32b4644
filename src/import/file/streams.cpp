#include "import/file/streams.h"

#include <algorithm>
#include <string_view>
#include <utility>

#include "foundation/errors.h"
#include "foundation/syntax/scan.h"
#include "foundation/text/chars.h"
#include "import/file/decryption.h"
#include "import/file/keys.h"
#include "import/file/object_file.h"
#include "objects/core/standard_names.h"
#include "security/md5.h"

namespace Vidudi {
namespace {

using namespace DEDIRO;
using Cursor = const uint8_t*;

constexpr std::string_view kEndStream = "endstream";

constexpr KeyRow<TDecodeParms> kPredictorKeys[] = {
    {"/BitsPerComponent", into<&TDecodeParms::bitsPerComponent>},
    {"/Colors", into<&TDecodeParms::colors>},
    {"/Columns", into<&TDecodeParms::columns>},
    {"/EarlyChange", [](const Value& value, TDecodeParms& parms) { parms.earlyChange = value.Int() == 1; }},
    {"/Predictor", into<&TDecodeParms::predictor>},
};

constexpr KeyRow<TDecodeParms> kFaxKeys[] = {
    {"/BlackIs1", into<&TDecodeParms::blackIs1>},
    {"/Columns", into<&TDecodeParms::columns>},
    {"/DamagedRowsBeforeError", into<&TDecodeParms::damagedRowsBeforeError>},
    {"/EncodedByteAlign", into<&TDecodeParms::encodedByteAlign>},
    {"/EndOfBlock", into<&TDecodeParms::endOfBlock>},
    {"/EndOfLine", into<&TDecodeParms::endOfLine>},
    {"/K", into<&TDecodeParms::k>},
    {"/Rows", into<&TDecodeParms::rows>},
};

struct NamedFilter {
  EFilter filter;
  Dict parms;
};

EFilter filterOf(const Value& name) {
  const int32_t filter = std::max(name.NameIndex(kFilterNames), name.NameIndex(kShortFilterNames));
  if (filter < 0) throw CDrvException(kFilterUnsupported);
  return static_cast<EFilter>(filter);
}

// Both keys hold one value or an array of them.
std::vector<NamedFilter> namedFilters(const Dict& stream) {
  constexpr size_t kMaxFilters = 32;
  const Value names = stream["/Filter"];
  const Value parms = stream["/DecodeParms"];
  if (names.IsMissingObject()) throw CDrvException(kObjectNumberTooLarge);
  const Array parmsList = parms.AsArray();
  std::vector<NamedFilter> filters;
  const auto add = [&](const Value& name) {
    const Value own = parms.IsDict() && filters.empty() ? parms : parmsList[filters.size()];
    filters.push_back({filterOf(name), own.AsDict()});
  };
  if (names.IsName()) add(names);
  for (const Value& name : names.AsArray()) {
    if (!name.IsName()) break;
    if (filters.size() == kMaxFilters) throw CDrvException(kFilterUnsupported);
    add(name);
  }
  return filters;
}

// Those of JBIG2 need a document for their global segments.
std::optional<TDecodeParms> readDecodeParms(const NamedFilter& named) {
  TDecodeParms parms;
  if (!named.parms) return std::nullopt;
  switch (named.filter) {
    case dfFlateDecode:
    case dfLZWDecode:
      readKeys(named.parms, parms, kPredictorKeys);
      return parms;
    case dfCCITTFaxDecode:
      readKeys(named.parms, parms, kFaxKeys);
      return parms;
    case dfDCTDecode:
      return named.parms["/ColorTransform"].Get(parms.colorTransform) ? std::optional(parms) : std::nullopt;
    default:
      return std::nullopt;
  }
}

Cursor skipToData(Cursor p, Cursor end) {
  const auto isLineEnd = [end](Cursor at) { return at < end && (*at == '\r' || *at == '\n'); };
  while (p < end && *p == ' ') ++p;
  if (!isLineEnd(p)) return p;
  return p[0] == '\r' && p + 1 < end && p[1] == '\n' ? p + 2 : p + 1;
}

std::string_view textOf(Cursor p, Cursor end) { return charsOf({p, std::max(p, end)}); }

Bytes undoFilter(std::span<const uint8_t> data, const TFilterEntry& entry) {
  constexpr size_t kEmptyFlateSize = 6;  // without its checksum, which some writers leave out
  constexpr size_t kCannotGrowTooLarge = 512 * 1024;
  if (data.empty()) return {};
  TFilterList filters = {entry};
  TDecodeData record;
  record.data = data;
  const int64_t used = DecodeFilters(record, 0, filters, false, {});
  // A stream that is too large for a decoder is a fault of the input, and must not cost the document.
  const bool isTooLarge = used == kOutOfMemory && data.size() > kCannotGrowTooLarge;
  if (isTooLarge || record.stopFilter != dfNone || entry.filter == dfCrypt) {
    throw CDrvException(kDecompressFailed);
  }
  throwIfFailed(used);
  const bool gaveUpAtOnce = static_cast<size_t>(used) < std::min(data.size(), kEmptyFlateSize);
  if (entry.filter == dfFlateDecode && record.ownedData.empty() && gaveUpAtOnce) {
    throw CDrvException(kDecompressFailed);
  }
  return std::move(record.ownedData);
}

// Each filter of a chain can multiply the size by a thousand.
void refuseBomb(size_t stored, size_t grown, const TFilterEntry& next) {
  constexpr size_t kHarmless = 64 * 1024;
  constexpr size_t kUsualRatio = 16;
  const bool expands = next.filter != dfASCII85Decode && next.filter != dfASCIIHexDecode;
  if (expands && grown > kHarmless && grown / kUsualRatio > stored) throw CDrvException(kDecompressFailed);
}

Bytes undoFilters(std::span<const uint8_t> data, const TFilterList& filters) {
  const size_t stored = data.size();
  Bytes plain;
  for (const TFilterEntry& entry : filters) {
    refuseBomb(stored, data.size(), entry);
    plain = undoFilter(data, entry);
    data = plain;
  }
  return filters.empty() ? Bytes(data) : std::move(plain);
}

// Whether these are the contents that the dictionary of an embedded file describes.
bool isAsDescribed(const Dict& file, const TFilterList& filters, std::span<const uint8_t> data) {
  const std::string checkSum = file["/Params"]["/CheckSum"].String();
  try {
    const Bytes contents = undoFilters(data, filters);
    return checkSum.empty() || charsOf(Md5(contents)) == checkSum;
  } catch (const CDrvException&) {
    return false;
  }
}

// What the filters and the key work on: the bytes in the file until one of them has made others.
class StreamData {
 public:
  StreamData(const Dict& stream, StreamKind kind) : view_(streamBytes(stream)) {
    std::vector<NamedFilter> named = namedFilters(stream);
    std::optional<TPDFName> cryptFilter;
    if (!named.empty() && named.front().filter == dfCrypt) {
      if (const Value name = named.front().parms["/Name"]; name.IsName()) cryptFilter = name.Name();
      named.erase(named.begin());
    }
    for (const NamedFilter& entry : named) filters.push_back({entry.filter, readDecodeParms(entry)});

    const Holder& holder = stream.Self().GetHolder();
    if (const Decryption* decryption = holder.file->GetDecryption()) {
      const auto isSound = [&](std::span<const uint8_t> data) {
        return isAsDescribed(stream, filters, data);
      };
      Take(decryption->DecryptStream(holder.key, view_, kind, cryptFilter, isSound));
    }
  }

  std::span<const uint8_t> View() const { return view_; }
  void Take(Bytes data) {
    owned_ = std::move(data);
    view_ = owned_;
  }
  Bytes Release() { return owned_.empty() ? Bytes(view_) : std::move(owned_); }
  Bytes TakeOwned() { return std::move(owned_); }  // to keep the view valid

  TFilterList filters;

 private:
  Bytes owned_;
  std::span<const uint8_t> view_;
};

}  // namespace

// A /Length that does not lead to "endstream" gives way to the keyword.
std::span<const uint8_t> streamBytes(const Dict& stream) {
  if (stream.Self().IsMissingObject()) throw CDrvException(kObjectNumberTooLarge);
  const Value length = stream["/Length"];
  const Cursor keywordEnd = stream.StreamKeywordEnd();
  if (!keywordEnd) {
    if (!stream || length.UInt().value_or(0) > 0) throw CDrvException(kStreamTooShort);
    return {};
  }
  const Holder& holder = stream.Self().GetHolder();
  const Cursor fileEnd = holder.file->Contents().data() + holder.file->Contents().size();
  const Cursor data = skipToData(keywordEnd, fileEnd);
  const std::optional<uint32_t> size = length.UInt();
  const bool fits = size && *size <= static_cast<size_t>(fileEnd - data);
  if (fits && textOf(SkipWhiteSpace(data + *size, fileEnd), fileEnd).starts_with(kEndStream))
    return {data, *size};

  std::string_view found = textOf(data, holder.end);
  const size_t keyword = found.find(kEndStream);
  if (keyword == std::string_view::npos) {
    if (fits) return {data, *size};
    throw CDrvException(size ? kStreamTooShort : kReadFailed);
  }
  found = found.substr(0, keyword);
  if (found.ends_with('\n')) found.remove_suffix(1);
  if (found.ends_with('\r')) found.remove_suffix(1);
  return {data, found.size()};
}

Dict decodeParmsOf(const Dict& stream, EFilter filter) {
  for (const NamedFilter& named : namedFilters(stream)) {
    if (named.filter == filter) return named.parms;
  }
  return {};
}

EncodedStream readEncodedStream(const Dict& stream, StreamKind kind) {
  stream.Self().ChargeCopy();
  StreamData data(stream, kind);
  stream.Self().NoteCopy(data.View().size());
  return {data.Release(), std::move(data.filters)};
}

ZlibView viewZlibStream(const Dict& stream) {
  StreamData data(stream, StreamKind::Ordinary);
  const bool isFlateAlone =
      data.filters.size() == 1 && data.filters[0].filter == dfFlateDecode && !data.filters[0].parms;
  if (!isFlateAlone) return {};
  const std::span<const uint8_t> view = data.View();
  return {view, data.TakeOwned()};
}

void undoFirstFilter(EncodedStream& stream) {
  stream.data = undoFilter(stream.data, stream.filters.front());
  stream.filters.erase(stream.filters.begin());
}

Bytes decodeStream(const Dict& stream, StreamKind kind) {
  stream.Self().ChargeCopy();
  StreamData data(stream, kind);
  if (!data.filters.empty()) data.Take(undoFilters(data.View(), data.filters));
  stream.Self().NoteCopy(data.View().size());
  return data.Release();
}

TDualString decodeTextStream(const Dict& stream) {
  const Bytes bytes = decodeStream(stream);
  return decodeTextString({bytes.data(), bytes.data() + bytes.size()});
}

}  // namespace Vidudi
