/*
 * Finds the objects of an input by number and hands them out as values that point into the
 * contents or into a decoded object stream. Parse reads the cross-reference data, corrects the
 * recorded places and then opens the encryption. After that GetObject follows references through
 * locate, which goes either to the file or to an object stream that is decoded at its first use
 * and kept. An object's text is bounded by the start of the next known one, so the sorted starts_
 * must agree with places_.
 */
#include "import/file/object_file.h"

#include <algorithm>
#include <string_view>
#include <utility>

#include "foundation/errors.h"
#include "foundation/syntax/scan.h"
#include "import/file/decryption.h"
#include "import/file/streams.h"
#include "import/file/xref.h"

namespace Vidudi {
namespace {

using namespace DEDIRO;
using Cursor = const uint8_t*;

constexpr size_t kShortestFile = 100;
// Counted from the recorded offset, so white space and comments before the header use it up too.
constexpr size_t kLongestObjectHeader = 64;
constexpr int kMaxReferenceChain = 32;
// The /Length of an object stream may stand in another one.
constexpr uint32_t kMaxStreamsBeingLoaded = 8;

}  // namespace

struct ObjectFile::TObjStream {
  struct Member {
    uint32_t number;
    uint64_t offset;
  };

  // Objects that cannot be read are not members.
  void Read(const Dict& stream) {
    const uint32_t count = stream["/N"].UInt().value_or(0);
    const uint64_t first = stream["/First"].UInt().value_or(0);
    data = decodeStream(stream);
    const Cursor end = data.end();
    Cursor p = data.begin();
    // /N is only an upper limit: the list ends at the first token that is no number, so a huge
    // count reserves no memory.
    for (uint32_t number = 0, offset = 0; members.size() < count;) {
      if (!ParseUInt(SkipSpaceAndComments(p, end), end, p, number)) break;
      if (!ParseUInt(SkipSpaceAndComments(p, end), end, p, offset)) break;
      // Offsets count from /First: with a /First of 20, the pair "7 35" puts object 7 at 55. One
      // beyond the data is cut to its size, which locateInStream takes as no object.
      members.push_back({number, std::min<uint64_t>(first + offset, data.size())});
    }
  }

  Bytes data;
  std::vector<Member> members;
};

// Reads a header such as "12 0 obj" and sets body to the first token after it; on failure body is
// left alone. Number 0 is refused. Nothing has to separate the keyword from the body, so "12 0
// obj<<" is read as well.
std::optional<TObjRef> parseObjectHeader(const uint8_t* p, const uint8_t* end, const uint8_t*& body) {
  constexpr std::string_view kKeyword = "obj";
  TObjRef ref;
  if (!ParseUInt(SkipSpaceAndComments(p, end), end, p, ref.number) || ref.number == 0) return std::nullopt;
  if (!ParseUInt(SkipWhiteSpace(p, end), end, p, ref.generation)) return std::nullopt;
  p = SkipWhiteSpace(p, end);
  if (static_cast<size_t>(end - p) < kKeyword.size() || !std::equal(kKeyword.begin(), kKeyword.end(), p)) {
    return std::nullopt;
  }
  body = SkipSpaceAndComments(p + kKeyword.size(), end);
  return ref;
}

ObjectFile::ObjectFile(Bytes contents) : contents_(std::move(contents)) {}
ObjectFile::~ObjectFile() = default;

void ObjectFile::Parse(const Password& password) {
  if (contents_.size() < kShortestFile) throw CDrvException(kShortBuffer);
  CrossReferences references = readCrossReferences(*this);
  version_ = references.version;
  trailers_ = std::move(references.trailers);
  // Must precede readEncryptDict, since /Encrypt may be a reference that is resolved through the
  // places.
  setPlaces(std::move(references.places));
  decryption_ = readEncryptDict(*this, password);
  objStreams_.clear();  // none that was opened without the key
  knownPlaces_ = std::make_unique<KnownPlaces>();
  // The catalogue has to be a reference. This is checked last, so a password that does not fit is
  // reported first.
  if (TrailerEntry("/Root").ObjectNumber() == 0) throw CDrvException(kBadTrailer);
}

void ObjectFile::setPlaces(ObjectPlaces places) {
  places_ = std::move(places);
  starts_.clear();
  for (auto& [number, place] : places_) {
    if (place.kind != ObjectPlace::InFile) continue;
    // An entry that is wrong must not cut a sound object short.
    const Cursor end =
        contents_.data() + std::min<uint64_t>(place.offset + kLongestObjectHeader, contents_.size());
    const Cursor header = SkipSpaceAndComments(contents_.data() + place.offset, end);
    Cursor body = header;
    // A digit just before the header means that the offset points into a number: "112 0 obj"
    // entered at its second digit would pass for object 12. Such an entry keeps its offset but
    // marks no boundary.
    if (!parseObjectHeader(header, end, body) || (header > contents_.data() && IsDigit(header[-1]))) continue;
    place.offset = static_cast<uint64_t>(header - contents_.data());
    starts_.push_back(place.offset);
  }
  // locateInFile searches by bisection, which needs ascending order.
  std::ranges::sort(starts_);
}

Value ObjectFile::TrailerEntry(std::string_view key) const {
  for (const Dict& trailer : trailers_) {
    const Value value = trailer[key];
    // The first trailer that has the key decides, even if its value refers to a missing object.
    if (value || value.IsMissingObject()) return value;
  }
  return {};
}

Value ObjectFile::GetObject(uint32_t number) const {
  // An object may consist of nothing but a reference, which is followed. The limit ends a ring
  // such as 5 to 6 to 5; the result is then a value without text.
  for (int hops = 0; hops < kMaxReferenceChain; ++hops) {
    const Body body = locate(number);
    if (!body.text) break;
    Cursor next = body.text;
    const std::optional<TObjRef> ref = parseObjRef(body.text, body.holder.end, next);
    if (!ref) return Value(body.holder, body.text, number);
    number = ref->number;
  }
  return Value({this}, nullptr, number);
}

// An object that is unlisted or free is not damaged. One that is listed is, if nothing can be read
// at its place or if the header there bears another number, as when the entry of 12 leads to "13 0
// obj".
bool ObjectFile::IsDamaged(uint32_t number) const {
  const auto place = places_.find(number);
  if (place == places_.end() || place->second.kind == ObjectPlace::Free) return false;
  const Body body = locate(number);
  const uint32_t found = body.holder.key.number;  // 0 in an object stream, where the number has been compared
  return !body.text || (found != 0 && found != number);
}

ObjectFile::Body ObjectFile::locate(uint32_t number) const {
  const auto found = places_.find(number);
  if (number == 0 || found == places_.end()) return {};
  const ObjectPlace& place = found->second;
  if (place.kind == ObjectPlace::InStream) return locateInStream(number, place);
  return place.kind == ObjectPlace::InFile ? locateInFile(place.offset) : Body();
}

// The number in the header is not held against the one asked for. It is the one that decrypts the object.
ObjectFile::Body ObjectFile::locateInFile(uint64_t offset) const {
  // With starts at 100, 400 and 900, the object at 400 ends at 900 at the latest. A lower bound
  // would find 400 itself and leave no text.
  const auto next = std::ranges::upper_bound(starts_, offset);
  const Cursor end = next == starts_.end() ? contents_.end() : contents_.data() + *next;
  Cursor text = nullptr;
  const std::optional<TObjRef> header = parseObjectHeader(contents_.data() + offset, end, text);
  return header ? Body{{this, end, *header}, text} : Body();
}

ObjectFile::Body ObjectFile::locateInStream(uint32_t number, const ObjectPlace& place) const {
  // For an object in a stream, offset holds the number of that stream and index the place among
  // its members.
  const TObjStream* stream =
      place.offset <= UINT32_MAX ? loadObjectStream(static_cast<uint32_t>(place.offset)) : nullptr;
  if (!stream || place.index >= stream->members.size()) return {};
  const TObjStream::Member& member = stream->members[place.index];
  if (member.number != number || member.offset == stream->data.size()) return {};
  const size_t next = size_t{place.index} + 1;
  // The next member is a boundary only if it starts later; where offsets do not ascend, the object
  // may run to the end of the data.
  const bool hasNext = next < stream->members.size() && stream->members[next].offset > member.offset;
  const Cursor end = hasNext ? stream->data.data() + stream->members[next].offset : stream->data.end();
  // No object number goes into the holder: the strings were decrypted along with the whole stream.
  return {{this, end}, SkipSpaceAndComments(stream->data.data() + member.offset, end)};
}

// The stream is known, without members, before it is read: it may refer to itself, and it fails only once.
const ObjectFile::TObjStream* ObjectFile::loadObjectStream(uint32_t number) const {
  if (const auto known = objStreams_.find(number); known != objStreams_.end()) return known->second.get();
  const auto place = places_.find(number);
  if (place == places_.end() || place->second.kind != ObjectPlace::InFile) return nullptr;
  // Refused before the stream is entered in objStreams_, so it can still be loaded later from a
  // lesser depth.
  if (streamsBeingLoaded_ == kMaxStreamsBeingLoaded) return nullptr;

  // Reading may load further streams and so insert into objStreams_; the reference stays valid
  // because the map holds pointers.
  TObjStream& stream = *objStreams_.emplace(number, std::make_unique<TObjStream>()).first->second;
  const Body body = locateInFile(place->second.offset);
  int32_t failure = 0;
  ++streamsBeingLoaded_;
  try {
    stream.Read(Dict(Value(body.holder, body.text, number)));
  } catch (const CDrvException& exception) {
    // Kept until the counter is back down. A failure that is not fatal leaves the stream cached
    // with the members it has, so only its objects are lost.
    failure = exception.code();
  }
  --streamsBeingLoaded_;
  if (isFatal(failure)) throw CDrvException(failure);
  return &stream;
}

}  // namespace Vidudi
