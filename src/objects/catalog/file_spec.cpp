/*
 * Stores attached files with their checksum and length, and writes them as streams, file
 * specifications and a name tree. A specification refers to its streams by number, and the list
 * refers to the specifications through the tree. AssignNumber of the list must run before its
 * WriteObject: it settles the final names and fills sorted_, which the tree then reads by index.
 */
#include "objects/catalog/file_spec.h"

#include <algorithm>
#include <string>
#include <utility>

#include "foundation/text/chars.h"
#include "objects/core/unique_names.h"
#include "security/md5.h"

namespace Vidudi {
namespace {

constexpr int32_t kSmallest = 3;  // mode of CStream::Compress

// The viewer looks for the default file by the bytes of its name.
void nameDefaultFile(CPDFCollection& collection, const std::vector<CPDFFileSpec*>& files) {
  const std::u16string wanted = collection.defaultFile.toUnicode();
  const auto isDefault = [&](const CPDFFileSpec* file) {
    // A file chosen by pointer wins over the name. Otherwise the names are compared as Unicode, so
    // that two encodings of one name still match.
    return collection.chosenFile ? file == collection.chosenFile : file->name.toUnicode() == wanted;
  };
  const auto file = std::ranges::find_if(files, isDefault);
  if (file != files.end()) collection.defaultFile = (*file)->name;
}

}  // namespace

int32_t CPDFEmbeddedFile::SetContents(DEDIRO::Bytes data, bool compressed) {
  // Digest and length are taken before the data is moved away and compressed, so they describe the
  // plain file.
  const DEDIRO::Md5Digest digest = DEDIRO::Md5(data);
  params.checkSum.AssignAnsi(DEDIRO::charsOf(digest), true);
  params.size = decodedLength = static_cast<int64_t>(data.size());
  filters.clear();
  AttachBuffer(std::move(data));
  // An empty file is left without a filter.
  if (!compressed || decodedLength == 0) return 0;
  // The filter is noted only after compression succeeded, so that `filters` does not name a step
  // that was not done.
  if (const int64_t size = Compress(kSmallest, true); size < 0) return static_cast<int32_t>(size);
  filters.push_back({dfFlateDecode});
  return 0;
}

int32_t CPDFEmbeddedFile::WriteObject(ObjectWriter& writer) {
  ObjectDict file(writer, GetNumber());
  file.Name("/Type", "/EmbeddedFile");
  file.Name("/Subtype", subtype);
  file.Int("/DL", decodedLength, 0);
  {
    SubDict keys = file.DictIfAny("/Params");
    keys.Text("/CheckSum", params.checkSum);
    keys.Text("/CreationDate", params.creationDate);
    keys.Text("/ModDate", params.modDate);
    keys.Int("/Size", params.size, 0);
  }
  DEDIRO::StreamOptions options{.embeddedFile = true};
  if (filters.empty() && compressOnWrite) {
    options.compress = kSmallest;
  } else {
    TFilterList written = filters;
    // Readers undo filters from the front, so decryption has to come before for example Flate. The
    // copy leaves the filters of the object as they were.
    if (writer.EncryptsOnlyFiles()) written.insert(written.begin(), {DEDIRO::dfCrypt});
    if (const int32_t code = WriteFilterAndDecodeParms(file, written); code < 0) return code;
  }
  const int32_t result = file.EndWithStream(*this, options);
  Close();
  return result;
}

// JBIG2 globals are objects of their own that are reached only through the decode parameters.
void CPDFEmbeddedFile::VisitParts(const PartVisitor& visit) {
  for (const TFilterEntry& entry : filters) {
    if (entry.parms) visit(entry.parms->jbig2GlobalsObject);
  }
}

// The reference stays good when more files are added, since the vector holds pointers and not the
// streams themselves.
CPDFEmbeddedFile& CPDFFileSpec::AddFile() {
  CPDFEmbeddedFile& file = *embeddedFiles.emplace_back(std::make_unique<CPDFEmbeddedFile>());
  file.efKeys = {TPDFName("/F")};
  return file;
}

int32_t CPDFFileSpec::WriteObject(ObjectWriter& writer) {
  ObjectDict spec(writer, GetNumber());
  spec.Name("/Type", "/Filespec");
  spec.Ref("/CI", collectionItem.get());
  spec.Text("/F", fileName);
  spec.Text("/UF", unicodeFileName);
  spec.Text("/DOS", dosFileName);
  spec.Text("/Mac", macFileName);
  spec.Text("/Unix", unixFileName);
  spec.Text("/Desc", description);
  if (isURL) spec.Name("/FS", "/URL");
  spec.Bool("/V", isVolatile, false);
  {
    SubDict streams = spec.DictIfAny("/EF");
    for (const auto& file : embeddedFiles) {
      // One stream may stand for several names: with "/F" and "/UF" in efKeys, both keys refer to
      // the same object.
      for (const TPDFName& key : file->efKeys) streams.Ref(key.token(), file.get());
    }
  }
  return spec.End();
}

void CPDFFileSpec::VisitParts(const PartVisitor& visit) {
  visit(collectionItem.get());
  for (const auto& file : embeddedFiles) visit(file.get());
}

uint32_t TEmbeddedFileList::AssignNumber(uint32_t next, bool defer, bool assign) {
  // An unchanged number means that the list got none, and then the names are not touched.
  if (CBaseObject::AssignNumber(next, defer, assign) == next) return next;
  sorted_.clear();
  std::vector<DEDIRO::TDualString*> keys;
  for (const auto& file : files) {
    // Files not in use stay out of the tree but keep their index in `files`, which is their
    // handle.
    if (!file->IsInUse()) continue;
    sorted_.push_back(file.get());
    keys.push_back(&file->name);
  }
  // The keys point at the names inside the specifications, which are changed in place. This and
  // the common form must come before sorting, as both alter the bytes that the order depends on,
  // and the default file copies its name last.
  numberRepeatedNames(keys);  // the file names stay
  useOneForm(keys);
  const Runs runs = sortByName(
      sorted_, [](CPDFFileSpec * file) -> auto& { return file->name; });
  if (collection) nameDefaultFile(*collection, sorted_);
  return tree_.NumberNodes(runs, next);
}

int32_t TEmbeddedFileList::WriteObject(ObjectWriter& writer) {
  return tree_.WriteNames(
      writer, [&](size_t i) -> auto& { return sorted_[i]->name; },
      [&](size_t i) { return sorted_[i]->GetNumber(); });
}

void TEmbeddedFileList::VisitParts(const PartVisitor& visit) {
  for (const auto& file : files) visit(file.get());
}

}  // namespace Vidudi
