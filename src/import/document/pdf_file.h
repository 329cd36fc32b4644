// CPDFFile: an open input with its catalogue, its pages and its name trees.
//
// It reads the objects of the input as they are asked for. What has been imported from it is kept by the
// document (import/document/import.h), so that it can serve one document after the other.
#pragma once

#include <array>
#include <cstdint>
#include <optional>
#include <string>
#include <unordered_map>
#include <vector>

#include "import/file/object_file.h"
#include "import/file/trees.h"
#include "import/file/value.h"
#include "objects/catalog/doc_info.h"
#include "objects/catalog/viewer_prefs.h"

namespace Vidudi {

// What a page takes from the nodes above it unless it has its own.
struct InheritedAttributes {
  Value resources;
  std::optional<std::array<double, 4>> mediaBox, cropBox;
  int32_t rotate = 0;
};

struct TImportedPage {
  Value object;
  InheritedAttributes inherited;
};

// The trees of the catalogue's /Names.
struct TNameTrees {
  std::vector<TNameTreeEntry> dests, embeddedFiles, javaScript, templates;
};

// An entry of the catalogue's /Dests, the older form of named destinations.
struct TNamedDest {
  TPDFName name;
  Value value;
};

class CPDFFile : public ObjectFile {
 public:
  // Throws CDrvException.
  CPDFFile(DEDIRO::Bytes contents, const Password& password);

  const Dict& Catalog() const { return catalog_; }
  const TNameTrees& GetNameTrees() const { return nameTrees_; }

  uint32_t GetPageCount() const { return static_cast<uint32_t>(pages_.size()); }
  const TImportedPage& GetPage(uint32_t index) const { return pages_[index]; }
  // From 0; -1 for what is no page of the page tree.
  int32_t FindPageIndex(const Value& page) const;

  const std::vector<TNamedDest>& GetNamedDests() const { return namedDests_; }  // descending by name
  // What a name or a string stands for; null if it names no destination.
  Value FindNamedDest(const Value& name) const;

  // Without the dates.
  const std::vector<TDocInfoEntry>& GetDocInfo() const { return docInfo_; }
  const TViewerPreferences& GetViewerPrefs() const { return viewerPrefs_; }
  // The rights that the file withholds; none unless it is encrypted.
  uint32_t GetEncryptionFlags() const;

  bool IsEncrypted() const { return GetDecryption() != nullptr; }
  bool IsTrapped() const { return TrailerEntry("/Info")["/Trapped"].IsName("/True"); }
  // The form allows no change that would break a signature.
  bool IsSigned() const { return catalog_["/AcroForm"]["/SigFlags"].UInt().value_or(0) & 2; }
  bool HasStructTree() const { return catalog_.Has("/StructTreeRoot"); }
  bool IsCollection() const { return catalog_.Has("/Collection"); }
  bool IsXFAForm() const { return static_cast<bool>(catalog_["/AcroForm"]["/XFA"]); }

 private:
  void readPageTree();
  void readNames();

  Dict catalog_;
  std::vector<TImportedPage> pages_;
  std::unordered_map<uint32_t, int32_t> pageIndexes_;  // by object number
  TNameTrees nameTrees_;
  std::vector<TNamedDest> namedDests_;
  std::unordered_map<std::u16string, Value> destsByName_;
  std::vector<TDocInfoEntry> docInfo_;
  TViewerPreferences viewerPrefs_;
};

}  // namespace Vidudi
