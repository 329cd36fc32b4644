/*
 * Lists the CMap files of folders and parses them on demand. Headers pass through a cache that the
 * whole process shares, and add() decides which file a name hash stands for. The loading methods
 * all end in LoadCMapByHash, which gives the parser this catalogue, so that a "usecmap" finds its
 * base among the folders set so far, and turns exceptions into codes.
 */
#include "fontdriver/cmap/cmap_catalogue.h"

#include <new>

#include "fontdriver/cmap/cmap_parser.h"
#include "fontdriver/font_name.h"
#include "fontdriver/host/header_cache.h"
#include "foundation/immortal.h"
#include "foundation/stream.h"

namespace DRV_FONT {

namespace {

using CMapFile = std::shared_ptr<const TCMapFile>;

// None when the file is no CMap resource.
CMapFile readHeader(const std::string& path) {
  constexpr std::string_view kHeaderLine = "%!PS-Adobe-3.0 Resource-CMap";
  DEDIRO::CStream stream;
  char line[kHeaderLine.size()];
  if (!stream.Open(path.c_str(), "rb") || stream.ReadFile(line, sizeof line) != sizeof line ||
      std::string_view(line, sizeof line) != kHeaderLine) {
    return nullptr;
  }
  try {
    CCMapParser parser;
    parser.Parse(nullptr, stream, true, false);
    // Parse rejects an incomplete header only when its scan reports itself complete; the other
    // case is caught here.
    if (!parser.header().isComplete()) return nullptr;
    return std::make_shared<const TCMapFile>(TCMapFile{parser.TakeHeaderInfo(), path});
  } catch (const DEDIRO::CDrvException& e) {
    // Codes are negative, so the flag is tested on the negated value. Errors that are not fatal
    // only leave this file out of the list.
    if (-static_cast<int64_t>(e.code()) & E_FATAL_ERROR) throw;
    return nullptr;
  }
}

uint32_t hashOf(std::string_view name) {
  uint32_t running = DEDIRO::kNameHashStart;
  return DEDIRO::CalcNameHash(running, DEDIRO::NameHash::LowerCase, name);
}

}  // namespace

void CMapCatalogue::SetCMapDir(const std::string& path, bool recursive) {
  static DEDIRO::Immortal<HeaderCache<CMapFile>> headers;
  for (const FoundFile& found : filesOf(path, recursive)) {
    if (found.name().find('.') != std::string::npos) continue;  // CMap files have no extension
    if (CMapFile file = headers->get(found, readHeader)) add(std::move(file));
  }
}

void CMapCatalogue::add(CMapFile file) {
  // A new file can change what a name stands for, so later requests must parse again; those who
  // hold a shared CMap keep it.
  shared_.clear();
  const auto [known, isNew] = byName_.try_emplace(file->nameHash, files_.size());
  if (isNew) {
    files_.push_back(std::move(file));
    return;
  }
  // Replacing in place keeps the positions in byName_ right. Supplement 6 replaces 4, and a later
  // 5 changes nothing; with another Registry or Ordering the earlier file stays.
  CMapFile& earlier = files_[known->second];
  if (earlier->rosHash == file->rosHash && earlier->supplement < file->supplement) earlier = std::move(file);
}

const TCMapFile* CMapCatalogue::FindCMap(uint32_t nameHash) const {
  const auto found = byName_.find(nameHash);
  return found == byName_.end() ? nullptr : files_[found->second].get();
}

int32_t CMapCatalogue::LoadCMapByHash(CCMapParser& parser, uint32_t nameHash, bool keepProgram) const {
  const TCMapFile* file = FindCMap(nameHash);
  if (!file) return kCMapNotFound;
  try {
    DEDIRO::CStream stream;
    if (!stream.Open(file->filePath.c_str(), "rb")) return kCannotOpenFile;
    parser.Parse(this, stream, false, keepProgram);
    return 0;
  } catch (const DEDIRO::CDrvException& e) {
    return e.code();
  } catch (const std::bad_alloc&) {
    return kOutOfMemory;
  } catch (...) {
    return kUnknownError;
  }
}

int32_t CMapCatalogue::LoadCMapByName(CCMapParser& parser, std::string_view name, bool keepProgram) const {
  return LoadCMapByHash(parser, hashOf(name), keepProgram);
}

int32_t CMapCatalogue::ShareCMapByName(std::shared_ptr<CCMapParser>& cmap, std::string_view name,
                                       bool keepProgram) const {
  std::weak_ptr<CCMapParser>& shared = shared_[{hashOf(name), keepProgram}];
  cmap = shared.lock();
  if (cmap) return 0;
  cmap = std::make_shared<CCMapParser>();
  const int32_t code = LoadCMapByHash(*cmap, hashOf(name), keepProgram);
  // Only a weak reference is kept, so the CMap goes with its last user. After an error nothing is
  // remembered, yet `cmap` holds the failed parser, so callers must look at the code first.
  if (code >= 0) shared = cmap;
  return code;
}

}  // namespace DRV_FONT
