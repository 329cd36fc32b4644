#include "protection/file_copy.h"

#include <algorithm>
#include <optional>
#include <span>
#include <string_view>
#include <unordered_map>
#include <unordered_set>
#include <vector>

#include "foundation/syntax/scan.h"
#include "import/file/streams.h"

namespace Vidudi {
namespace {

using namespace DEDIRO;

// Of the catalogue: a signature that lets free viewers save a form. It would not outlive the copy.
constexpr std::string_view kSignedRights = "/Perms";
constexpr uint32_t kMaxDepth = 200;  // of arrays and dictionaries inside each other

// Small objects can share a large text of the input. Without that, no file grows as much as this.
int64_t largestCopyOf(const CPDFFile& input) {
  constexpr int64_t kForAnyFile = 256 << 20;
  constexpr int64_t kUnpackedObjects = 32;
  return kForAnyFile + kUnpackedObjects * std::ssize(input.Contents());
}

// Of an entry that is one item or an array of them, which may hold nulls.
std::vector<Value> itemsOf(const Value& value) {
  std::vector<Value> items;
  if (value && !value.IsArray()) items.push_back(value);
  for (const Value& item : value.AsArray()) items.push_back(item);
  return items;
}

// Behind the data of the stream whose header ends here; 0 when no stream that the file lists does.
size_t endOfStreamAt(const CPDFFile& input, uint32_t number, size_t headerEnd) {
  const std::span<const uint8_t> file = input.Contents();
  const uint8_t* const end = file.data() + file.size();
  const Value object = input.GetObject(number);
  if (!object || object.Identity() != SkipSpaceAndComments(file.data() + headerEnd, end)) return 0;
  const Dict stream = object.AsDict();
  if (!stream.IsStream()) return 0;
  std::span<const uint8_t> data;
  codeOf([&] { data = streamBytes(stream); });  // a damaged one is searched as well
  return data.empty() ? 0 : static_cast<size_t>(data.data() + data.size() - file.data());
}

// The numbers in all "N G obj" of a file, wherever they stand, but for the data of streams: another file can
// be attached there.
std::unordered_set<uint32_t> headersIn(const CPDFFile& input) {
  const std::string_view file = DEDIRO::charsOf(input.Contents());
  constexpr std::string_view kKeyword = " obj";
  constexpr std::string_view kDigits = "0123456789";
  std::unordered_set<uint32_t> numbers;
  for (size_t at = file.find(kKeyword, 1); at != file.npos; at = file.find(kKeyword, at + 1)) {
    const size_t generation = file.find_last_not_of(kDigits, at - 1);
    const size_t end = file.find_last_not_of(" \t\r\n", generation);
    const size_t start = file.find_last_not_of(kDigits, end) + 1;
    const auto* p = reinterpret_cast<const uint8_t*>(file.data() + start);
    uint32_t number = 0;
    if (!DEDIRO::ParseUInt(p, p + (at - start), p, number)) continue;
    numbers.insert(number);
    at = std::max(at, endOfStreamAt(input, number, at + kKeyword.size()));
  }
  return numbers;
}

// The objects of a file that its catalogue and its document information lead to, page by page. The catalogue
// comes first.
class ObjectList {
 public:
  explicit ObjectList(const CPDFFile& input) : input_(input) {
    add(input.Catalog().Self());
    info_ = input.TrailerEntry("/Info");
    if (info_.IsDict()) add(info_);
    while (!waiting_.empty()) {
      const Value object = waiting_.back();
      waiting_.pop_back();
      add(object);
    }
  }

  const std::vector<Value>& All() const { return objects_; }
  // The last number is that of the catalogue: the writer keeps it apart from the others. 0 for an object that
  // the file does not have.
  uint32_t NumberOf(const Value& object) const {
    const auto place = places_.find(object.ObjectNumber());
    return place == places_.end() ? 0 : static_cast<uint32_t>(objects_.size()) - place->second;
  }
  uint32_t InfoNumber() const { return info_.IsDict() ? NumberOf(info_) : 0; }
  bool IsEmbeddedFile(const Dict& stream) const {
    return embeddedFiles_.contains(stream.ObjectNumber()) || stream["/Type"].IsName("/EmbeddedFile");
  }

 private:
  void add(const Value& object) {
    refuseDamaged(object);
    places_[object.ObjectNumber()] = static_cast<uint32_t>(objects_.size());
    objects_.push_back(object);
    const auto parts = std::ssize(waiting_);
    scan(object, 0);
    std::reverse(waiting_.begin() + parts, waiting_.end());
  }

  void scan(const Value& value, uint32_t depth) {
    require(depth <= kMaxDepth, kBadObject);
    for (const Value& item : value.AsArray()) visit(item, depth);
    const Dict dict = value.AsDict();
    require(!dict.Has("/ByteRange") || !dict.Has("/Contents"), kWouldBreakSignature);
    for (const auto& [key, entry] : dict) {
      if (key == "/EF") noteEmbeddedFiles(entry.AsDict());
      if (!isLeftOut(dict, key)) visit(entry, depth);
    }
  }

  bool isLeftOut(const Dict& dict, std::string_view key) const {
    if (key == "/Length") return dict.IsStream();
    return key == kSignedRights && dict.ObjectNumber() == input_.Catalog().ObjectNumber();
  }

  void visit(const Value& value, uint32_t depth) {
    if (value.ObjectNumber() == 0) return scan(value, depth + 1);
    if (value.IsMissingObject()) {
      refuseDamaged(value);
    } else if (places_.emplace(value.ObjectNumber(), 0).second) {
      waiting_.push_back(value);
    }
  }

  // Readers repair a file whose cross-reference data is wrong: they look for the headers of its objects. A
  // copy of the wrong objects, or without those that are not listed, is beyond repair.
  void refuseDamaged(const Value& object) {
    const uint32_t number = object.ObjectNumber();
    require(!input_.IsDamaged(number), kBadReference);
    if (!object.IsMissingObject() || input_.IsListed(number)) return;
    if (!headers_) headers_ = headersIn(input_);
    require(!headers_->contains(number), kBadReference);
  }

  void noteEmbeddedFiles(const Dict& streams) {
    for (const auto& [key, stream] : streams) embeddedFiles_.insert(stream.ObjectNumber());
  }

  const CPDFFile& input_;
  Value info_;  // its object number is 0 where it stands in the trailer
  std::vector<Value> objects_;
  std::vector<Value> waiting_;                     // the next one is the last
  std::unordered_map<uint32_t, uint32_t> places_;  // in `objects_`, by the number in the input
  std::unordered_set<uint32_t> embeddedFiles_;
  std::optional<std::unordered_set<uint32_t>> headers_;  // once they are needed
};

class ObjectCopier {
 public:
  ObjectCopier(const ObjectList& objects, DocumentWriter& writer)
      : objects_(objects), writer_(writer), out_(writer.Out()) {}

  void CopyCatalog(const Dict& catalog) {
    const std::string_view extension = writer_.AdobeExtension();
    writer_.BeginObj(objects_.NumberOf(catalog.Self()));
    for (const auto& [key, value] : catalog) {
      if (key != kSignedRights && (key != "/Extensions" || extension.empty())) writeEntry(key, value);
    }
    if (!extension.empty()) {
      out_.Write("/Extensions<<");
      for (const auto& [key, value] : catalog["/Extensions"].AsDict()) {
        if (key != "/ADBE") writeEntry(key, value);
      }
      out_.Write("/ADBE");
      out_.Write(extension);
      out_.Write(">>");
    }
    throwIfFailed(writer_.EndObj());
  }

  void Copy(const Value& object) {
    writer_.BeginObjRaw(objects_.NumberOf(object));
    const Dict dict = object.AsDict();
    if (dict.IsStream()) return copyStream(dict);
    write(object);
    throwIfFailed(writer_.EndObjRaw());
  }

 private:
  void copyStream(const Dict& stream) {
    const bool isFile = objects_.IsEmbeddedFile(stream);
    // It is written for programs that know no PDF.
    const bool isMetadata = stream["/Type"].IsName("/Metadata");
    const Bytes data =
        isMetadata ? decodeStream(stream, StreamKind::Metadata)
                   : readEncodedStream(stream, isFile ? StreamKind::EmbeddedFile : StreamKind::Ordinary).data;
    out_.Write("<<");
    for (const auto& [key, value] : stream) {
      const bool isWrittenAnew = key == "/Length" || key == "/Filter" || key == "/DecodeParms" ||
                                 (isMetadata && (key == "/Type" || key == "/Subtype"));
      if (!isWrittenAnew) writeEntry(key, value);
    }
    if (!isMetadata) writeFilters(stream, isFile && writer_.EncryptsOnlyFiles());
    CStream source;
    source.SetBuffer(data.data(), std::ssize(data));
    throwIfFailed(writer_.WriteStream(source, {.embeddedFile = isFile, .metadata = isMetadata}));
  }

  // A Crypt filter of the input has been undone.
  void writeFilters(const Dict& stream, bool isEncryptedAlone) {
    std::vector<Value> filters = itemsOf(stream["/Filter"]);
    std::vector<Value> parms = itemsOf(stream["/DecodeParms"]);
    parms.resize(filters.size());
    if (!filters.empty() && filters.front().IsName("/Crypt")) {
      filters.erase(filters.begin());
      parms.erase(parms.begin());
    }
    if (filters.empty() && !isEncryptedAlone) return;
    out_.Write(isEncryptedAlone ? "/Filter[/Crypt" : "/Filter[");
    for (const Value& filter : filters) write(filter);
    out_.Write(isEncryptedAlone ? "]/DecodeParms[<</Name/StdCF>>" : "]/DecodeParms[");
    for (const Value& each : parms) writeItem(each);
    out_.Write("]");
  }

  void writeEntry(std::string_view key, const Value& value) {
    if (!value) return;
    out_.Write(key);
    writeItem(value);
  }

  void writeItem(const Value& value) {
    if (!value || value.ObjectNumber() == 0) return write(value);
    out_.Printf(" %u 0 R", objects_.NumberOf(value));
  }

  void write(const Value& value) {
    switch (value.GetType()) {
      case Value::Type::String:
        writer_.WriteString(value.String());
        return;
      case Value::Type::Array:
        out_.Write("[");
        for (const Value& item : value.AsArray()) writeItem(item);
        out_.Write("]");
        return;
      case Value::Type::Dict:
        out_.Write("<<");
        for (const auto& [key, entry] : value.AsDict()) writeEntry(key, entry);
        out_.Write(">>");
        return;
      case Value::Type::Name:
        out_.Write(value.Source());
        return;
      default:
        out_.Write(" ");
        out_.Write(value.Source());
    }
  }

  const ObjectList& objects_;
  DocumentWriter& writer_;
  CStream& out_;
};

// Tells the progress callback of the pages.
void copyObjects(Context& context, const CPDFFile& input, const ObjectList& objects, ObjectCopier& copier,
                 const CStream& out) {
  const Settings& settings = context.settings;  // a callback may exchange the callbacks
  const auto pages = static_cast<int32_t>(input.GetPageCount());
  if (settings.onProgressStart) settings.onProgressStart(settings.progressData, ptWritePage, pages);
  int32_t page = 0;
  for (const Value& object : std::span(objects.All()).subspan(1)) {
    if (input.FindPageIndex(object) >= 0) {
      const bool isCanceled = settings.onPage && settings.onPage(settings.progressData, ++page) != 0;
      require(!isCanceled && !context.Stopped(), kCanceled);
    }
    copier.Copy(object);
    require(out.GetPos() <= largestCopyOf(input), kReadFailed);
  }
}

}  // namespace

void copyFile(Context& context, const CPDFFile& input, DocumentWriter& writer, int32_t pdfVersion,
              const std::string& id) {
  const ObjectList objects(input);
  const uint32_t root = objects.NumberOf(input.Catalog().Self());
  CBaseObject* encrypt = writer.EncryptDictionary();
  if (encrypt) encrypt->SetNumber(root + 1);
  writer.SetNumbers({.first = root,
                     .end = root + (encrypt ? 2 : 1),
                     .root = root,
                     .info = objects.InfoNumber(),
                     .encrypt = encrypt ? root + 1 : 0});

  if (input.Catalog().Has(kSignedRights)) context.Warn(kSignaturesDeleted);
  ObjectCopier copier(objects, writer);
  throwIfFailed(writer.WriteHeader(pdfVersion));
  copier.CopyCatalog(input.Catalog());
  throwIfFailed(writer.ReserveFirstXRef());
  if (encrypt) throwIfFailed(encrypt->WriteObject(writer));
  copyObjects(context, input, objects, copier, writer.Out());
  throwIfFailed(writer.WriteXRefAndTrailer(id));
}

}  // namespace Vidudi
