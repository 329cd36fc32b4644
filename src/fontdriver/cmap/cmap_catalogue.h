// CMapCatalogue: the CMap files of the folders that a document was given, by name.
//
// Each document has its own list. What the files' headers say is read once a process and kept, so that
// listing a folder again costs a look at its directory only. The host font catalogue holds one of these.
#pragma once

#include <cstdint>
#include <map>
#include <memory>
#include <string>
#include <string_view>
#include <unordered_map>
#include <utility>
#include <vector>

namespace DRV_FONT {

class CCMapParser;

// What the header of a CMap resource says. An absent text is empty.
struct TCMapHeader {
  uint32_t nameHash = 0;  // of cmapName
  std::string baseCMap;   // the CMap named by "usecmap"
  uint32_t cidCount = 0;
  std::string cmapName;
  int32_t cmapType = 1;
  float cmapVersion = 1;
  std::string dscBaseCMap;  // from the structuring comments: the CMap needed, version, name and title
  float dscCMapVersion = 1;
  std::string dscResName;
  std::string dscTitle;
  std::string ordering;
  std::string registry;
  uint32_t rosHash = 0;  // of registry and ordering
  int32_t supplement = -1;
  int32_t writingMode = 0;

  // Names the CMap and its character collection.
  bool isComplete() const {
    return !cmapName.empty() && !registry.empty() && !ordering.empty() && supplement >= 0;
  }
};

struct TCMapFile : TCMapHeader {
  std::string filePath;
  std::string_view fileName() const {
    return std::string_view(filePath).substr(filePath.find_last_of("/\\") + 1);
  }
};

class CMapCatalogue {
 public:
  // Adds the CMap files of a folder; those of earlier folders stay. Of files with one CMap name and character
  // collection that with the highest supplement is kept. Files that are no CMaps are passed over.
  void SetCMapDir(const std::string& path, bool recursive);

  size_t count() const { return files_.size(); }
  const TCMapFile& at(size_t index) const { return *files_.at(index); }
  // None when there is no such CMap. The hash is that of the lower-case name.
  const TCMapFile* FindCMap(uint32_t nameHash) const;

  // Parse a catalogued file into an empty parser; 0 or an error code. `keepProgram` as for
  // CCMapParser::Parse.
  int32_t LoadCMapByHash(CCMapParser& parser, uint32_t nameHash, bool keepProgram) const;
  int32_t LoadCMapByName(CCMapParser& parser, std::string_view name, bool keepProgram) const;
  // The same for those who only look codes up: while somebody has the CMap, all others get that one.
  int32_t ShareCMapByName(std::shared_ptr<CCMapParser>& cmap, std::string_view name, bool keepProgram) const;

 private:
  void add(std::shared_ptr<const TCMapFile> file);

  std::vector<std::shared_ptr<const TCMapFile>> files_;
  std::unordered_map<uint32_t, size_t> byName_;
  mutable std::map<std::pair<uint32_t, bool>, std::weak_ptr<CCMapParser>>
      shared_;  // by hash and `keepProgram`
};

}  // namespace DRV_FONT
