// Installed fonts as the catalogue knows them: what the headers of their files say, without loading them.
//
//   for (const HostFont& font : hostFontsOf(file)) ...     // a collection holds several
//   source.data = loadFontData(*font);                     // when the font is used
//
// Headers and font files are read once a process, for all documents and threads.
#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <span>
#include <string>
#include <vector>

#include "fontdriver/cff/cff_program.h"
#include "fontdriver/font_name.h"
#include "fontdriver/font_types.h"
#include "fontdriver/host/folder.h"
#include "fontdriver/type1/type1_program.h"
#include "public/constants.h"

namespace DRV_FONT {

struct TFontFileRecord {
  DEDIRO::HashedNameList familyNames;  // never empty, the main one first
  std::string postScriptName;
  DEDIRO::NameHashes postScriptHashes{};
  uint32_t style = 0;  // weight, italic and bold bit
  EFontBaseType type = fbtTrueType;
  bool isEmbeddable = true;
  std::optional<TCFFCIDInfo> collection;  // characters of a CID-keyed font

  std::string path;
  uint64_t offset = 0;           // where the font begins in the file
  uint64_t size = 0;             // of the file, or of the resource that holds the font
  int32_t collectionIndex = -1;  // below 0: the file is no collection
  TPOSTResources resources;      // a Type 1 font in a Macintosh resource file
};
using HostFont = std::shared_ptr<const TFontFileRecord>;

// Empty for files that are no fonts, or damaged ones.
std::vector<HostFont> hostFontsOf(const FoundFile& file);

// The bytes in which the font begins at `offset`. Throws kCannotOpenFile, kReadFailed.
FontData loadFontData(const TFontFileRecord& font);
// A font file that a caller has in memory. Equal bytes are kept once.
FontData keepFontData(std::span<const uint8_t> bytes);

}  // namespace DRV_FONT
