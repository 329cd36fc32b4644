/*
 * Brings the embedded files and the collection of an input into the attachments of the document's
 * catalogue. importEmbeddedFiles walks the input's name tree, has readFileSpec build one
 * specification for each dictionary in it, and adds those whose checksums the document did not yet
 * hold. readFileSpec goes on to readEFDict for the streams, which stay encoded. importCollection
 * reads the schema and sort order and hands over the finished collection in one step. Both
 * importers write to the same attachment list, and under ifPrepareForPDFA both add nothing to it
 * and only record a finding.
 */
#include "import/interactive/files.h"

#include <algorithm>
#include <string>
#include <string_view>
#include <unordered_map>
#include <unordered_set>
#include <utility>
#include <vector>

#include "document/context.h"
#include "document/state/catalog.h"
#include "document/state/findings.h"
#include "import/document/shared_streams.h"
#include "import/file/keys.h"
#include "import/resources/required.h"
#include "objects/core/standard_names.h"

namespace Vidudi {
namespace {

// Files.

void readParams(const Dict& dict, TEmbeddedFileParams& params) {
  constexpr size_t kCheckSumSize = 16;
  // A checksum of any other length is ignored. The checksum matters beyond this record, since
  // isAmong finds files that the document already has by it.
  if (const std::string sum = dict["/CheckSum"].String(); sum.size() == kCheckSumSize)
    params.checkSum.AssignAnsi(sum, true);
  params.creationDate = dict["/CreationDate"].Text();
  params.modDate = dict["/ModDate"].Text();
  params.size = dict["/Size"].UInt().value_or(0);
}

void readEmbeddedFile(Import& importer, const Value& value, CPDFEmbeddedFile& file) {
  const Dict dict = value.AsDict();
  // These keys say that the data lies in another file, so the stream itself would not hold it.
  const bool isExternal = dict.Has("/F") || dict.Has("/FFilter") || dict.Has("/FDecodeParms");
  require(dict.IsStream() && dict.Has("/Length") && !isExternal, kReadFailed);
  file.decodedLength = dict["/DL"].UInt().value_or(0);
  file.subtype = dict["/Subtype"].Name();
  readParams(dict["/Params"].AsDict(), file.params);
  // The data is still encoded, so its filters have to travel with it: without them nobody could
  // decode the buffer.
  EncodedStream stream = passStream(importer, dict, StreamKind::EmbeddedFile);
  file.filters = std::move(stream.filters);
  file.AttachBuffer(std::move(stream.data));
}

// Most writers name one stream for each form of the file name.
void readEFDict(Import& importer, const Value& value, CPDFFileSpec& spec) {
  constexpr size_t kMostNames = 5;
  // Maps each stream to the file made for it. If /F and /UF name the same stream, the first key
  // creates and reads the file, and the second only adds itself to efKeys, so the data is held
  // once.
  std::unordered_map<const void*, CPDFEmbeddedFile*> known;
  size_t names = 0;
  for (const auto& [key, stream] : requireDict(value, kObjectNumberTooLarge)) {
    if (stream.ObjectNumber() == 0) continue;
    // Counts indirect entries, not different streams. The sixth ends the reading, and the files of
    // the first five stay.
    if (++names > kMostNames) return;
    // A reference into the map: it is null for a stream not met before, and the assignment below
    // records the new file for later keys.
    CPDFEmbeddedFile*& file = known[stream.Identity()];
    if (file) {
      file->efKeys.push_back(nameOfToken(key));
      continue;
    }
    file = &spec.AddFile();
    file->efKeys = {nameOfToken(key)};
    readEmbeddedFile(importer, stream, *file);
  }
}

// An item is either the bare value or a dictionary with the value in /D and a prefix in /P.
// Anything that is neither number nor string is passed over before an entry is made.
void readCollectionItem(const Value& item, CPDFFileSpec& spec) {
  spec.collectionItem = std::make_unique<CPDFCollectionItem>();
  const Dict dict = item.AsDict();
  dict.ChargeCopy();
  for (const auto& [key, value] : dict) {
    const Value data = value.IsDict() ? value["/D"] : value;
    if (!data.IsNumber() && !data.IsString()) continue;
    TCollectionValue& entry = spec.collectionItem->values.emplace_back();
    entry.key = nameOfToken(key);
    // Get both tests and stores: it fills the number and so settles the kind. The text is taken in
    // either case.
    entry.kind = data.Get(entry.number) ? TCollectionValue::Number : TCollectionValue::Text;
    entry.text = data.Text();
    entry.prefix = value["/P"].Text();
  }
}

// Entries that need no more than a copy or a reader of their own. /FS and /EF are missing because
// readFileSpec treats them itself after this table.
constexpr KeyRow<CPDFFileSpec> kFileSpecKeys[] = {
    {"/CI", readCollectionItem},
    {"/Desc", ansiInto<&CPDFFileSpec::description>},
    {"/DOS", into<&CPDFFileSpec::dosFileName>},
    {"/F", into<&CPDFFileSpec::fileName>},
    {"/Mac", into<&CPDFFileSpec::macFileName>},
    {"/UF", ansiInto<&CPDFFileSpec::unicodeFileName>},
    {"/Unix", into<&CPDFFileSpec::unixFileName>},
    {"/V", into<&CPDFFileSpec::isVolatile>},
};

using CheckSums = std::unordered_set<std::string>;

CheckSums checkSumsOf(const TEmbeddedFileList& list) {
  CheckSums sums;
  for (const auto& spec : list.files) {
    // A specification that is no longer in use does not count, so its file can be imported again.
    if (!spec->IsInUse()) continue;
    for (const auto& file : spec->embeddedFiles) sums.insert(file->params.checkSum.ansi());
  }
  sums.erase("");
  return sums;
}

// One matching file is enough to make the whole specification count as known.
bool isAmong(const CPDFFileSpec& spec, const CheckSums& sums) {
  return std::ranges::any_of(spec.embeddedFiles,
                             [&](const auto& file) { return sums.contains(file->params.checkSum.ansi()); });
}

// PDF/A has no attachments; its check is to know of them.
bool leavesOutForPDFA(const Import& importer) {
  // Has a side effect, so callers ask it last: the finding is to be recorded only when the input
  // really has something that would otherwise be imported.
  if (!importer.Wants(ifPrepareForPDFA)) return false;
  Findings& findings = *importer.context.doc.findings;
  findings.embeddedFiles = true;
  return true;
}

// Collections.

TCollectionField readCollectionField(std::string_view key, const Dict& dict) {
  // Without /Subtype the field counts as cisSize. A subtype that is not in kCollectionFields has a
  // negative index and fails the import of the collection.
  const int32_t kind = dict.Has("/Subtype") ? dict["/Subtype"].NameIndex(kCollectionFields) : cisSize;
  require(kind >= 0, kReadFailed);
  return {.name = dict["/N"].Text(),
          .key = nameOfToken(key),
          .column = dict["/O"].Int(),
          .kind = kind,
          .editable = dict["/E"].IsTrue(),
          .visible = !dict.Has("/V") || dict["/V"].IsTrue()};
}

// /S is one name or an array of names, and /A one boolean or an array of them. With /S [/a /b] and
// /A [false true], a gets false and b gets true.
std::vector<TCollectionSort> readCollectionSort(const Value& sort) {
  std::vector<TCollectionSort> keys;
  forEachItem(sort["/S"], [&](const Value& name) {
    if (name.IsName()) keys.push_back({.key = name.Name()});
  });
  // A single boolean applies to the first key alone; the others keep their default direction.
  if (!keys.empty()) sort["/A"].Get(keys[0].ascending);
  const Array directions = sort["/A"].AsArray();
  for (size_t i = 0; i < keys.size(); ++i) directions[i].Get(keys[i].ascending);
  return keys;
}

}  // namespace

std::unique_ptr<CPDFFileSpec> readFileSpec(Import& importer, const Value& value) {
  auto spec = std::make_unique<CPDFFileSpec>();
  // A plain string is the file name itself and leaves nothing else to read. Get fails for a
  // dictionary, which then has to be one or the reader throws.
  if (!value.Get(spec->fileName)) {
    const Dict dict = requireDict(value, kObjectNumberTooLarge);
    readKeys(dict, *spec, kFileSpecKeys);
    spec->isURL = dict["/FS"].IsName("/URL");
    if (dict.Has("/EF")) readEFDict(importer, dict["/EF"], *spec);
  }
  if (spec->fileName.isUnicode()) {
    // Must happen before the conversion below, which gives up the Unicode form. A name that /UF
    // stated is kept.
    if (spec->unicodeFileName.empty()) spec->unicodeFileName = spec->fileName;
    spec->fileName.ToAnsi();
  }
  return spec;
}

void importEmbeddedFiles(Import& importer) {
  const std::vector<TNameTreeEntry>& entries = importer.file.GetNameTrees().embeddedFiles;
  if (!importer.Wants(ifEmbeddedFiles) || entries.empty() || leavesOutForPDFA(importer)) return;
  TEmbeddedFileList& list = importer.context.doc.catalog->attachments;
  // Taken once, before the loop adds anything. Two files of the input with equal checksums
  // therefore both come in; only what the document held earlier is compared.
  const CheckSums earlier = checkSumsOf(list);
  for (const TNameTreeEntry& entry : entries) {
    std::unique_ptr<CPDFFileSpec> spec;
    // If the reader throws, the assignment does not happen and spec stays null, which the next
    // line takes as a reason to go on with the next entry.
    if (entry.value.IsDict()) warnOfFailure(importer, [&] { spec = readFileSpec(importer, entry.value); });
    if (!spec || isAmong(*spec, earlier)) continue;
    // The name comes from the key in the name tree, not from the specification.
    spec->name = entry.name;
    if (spec->name.isRaw()) spec->name.PDFDocToAnsi();
    list.files.push_back(std::move(spec));
  }
}

void importCollection(Import& importer) {
  const Dict dict = importer.file.Catalog()["/Collection"].AsDict();
  TEmbeddedFileList& list = importer.context.doc.catalog->attachments;
  // The document's own collection wins, and the input's is then not even read.
  if (!dict || list.collection || !importer.Wants(ifFileCollections) || leavesOutForPDFA(importer)) return;
  // Built apart from the document, because a bad schema field throws: the document then stays
  // without a collection instead of having half of one.
  auto collection = std::make_unique<CPDFCollection>();
  collection->defaultFile = dict["/D"].Text();
  indexInto<&CPDFCollection::view, kCollectionViews>(dict["/View"], *collection);
  for (const auto& [key, field] : dict["/Schema"].AsDict()) {
    if (field.IsDict()) collection->schema.push_back(readCollectionField(key, field.AsDict()));
  }
  collection->sortKeys = readCollectionSort(dict["/Sort"]);
  list.collection = std::move(collection);
}

}  // namespace Vidudi
