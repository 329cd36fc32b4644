// CHostFontList: the fonts that a document can find, by family or PostScript name, and its CMap files.
//
//   CHostFontList hostFonts;                       // nothing is read yet
//   hostFonts.EnsureScanned();                     // before a search: the font folders of the machine
//   HostFontMatch match = hostFonts.FindFont(fbtTrueType, name, style);
//
// The folders of the machine are scanned once a process; every document then shares the result until it adds
// folders of its own.
#pragma once

#include <array>
#include <memory>
#include <string>
#include <unordered_map>
#include <vector>

#include "fontdriver/cmap/cmap_catalogue.h"
#include "fontdriver/host/family_names.h"
#include "fontdriver/host/font_file.h"
#include "fontdriver/host/font_style.h"

namespace DRV_FONT {

// The order of searches: first, last, second, second to last ... Of equal entries the first of them counts.
template <class Visit>
void fromBothEnds(size_t count, Visit visit) {
  for (size_t i = 0, last = count; i < last; ++i) {
    visit(i);
    if (i < --last) visit(last);
  }
}

// Fonts that share one of their names. Not all of them need to have all the names: many a light font bears
// that of the whole family and one of its own.
struct TFontFamily {
  DEDIRO::HashedNameList names;  // of the font that was found first
  std::vector<HostFont> styles;  // that font, then the others, the newest first
};

struct HostFontMatch {
  HostFont font;  // null: none
  bool isExact = false;
};

// The families of one kind of fonts. Complete after sort().
class FontFamilies {
 public:
  void add(const HostFont& font);
  void sort();

  const std::vector<TFontFamily>& all() const { return families_; }
  // By family: of the fonts that bear this very name the one with the nearest style, and only then of the
  // others.
  HostFontMatch find(const FontKey& name, const StyleRequest& style) const;

 private:
  struct Place {
    size_t family;
    size_t style;
  };
  static uint64_t keyOf(const FontKey& name) {
    return uint64_t{name.isPostScriptName} << 40 | static_cast<uint64_t>(name.mode) << 32 | name.hash;
  }

  std::vector<TFontFamily> families_;
  std::unordered_map<uint32_t, size_t> byName_;  // while fonts are added
  std::unordered_map<uint64_t, Place> index_;
};

using HostFontLists = std::array<FontFamilies, 3>;  // by EFontBaseType

// The usual folders for fonts. Fonts of the first ones are preferred.
std::vector<std::string> SystemFontFolders();

class CHostFontList {
 public:
  explicit CHostFontList(std::vector<std::string> systemFolders = SystemFontFolders())
      : systemFolders_(std::move(systemFolders)) {}

  bool GetUseSystemFonts() const { return useSystemFonts_; }
  void SetUseSystemFonts(bool use) { useSystemFonts_ = use; }

  void EnsureScanned();
  // Adds the fonts of a folder at once; a folder that was added before is passed over.
  void AddSearchPath(const std::string& path, bool recursive);
  // Forgets all fonts and folders. The next EnsureScanned looks at the folders of the machine again. The
  // CMaps stay.
  void Clear();

  size_t count() const;
  HostFontMatch FindFont(EFontBaseType type, const FontKey& name, const StyleRequest& style) const;
  // `visit`(family name, font) returns true to stop. Returns the number of calls. The fonts may be cleared
  // meanwhile.
  template <class Visit>
  uint32_t EnumFonts(Visit visit) const;

  CMapCatalogue cmaps;

 private:
  std::vector<std::string> systemFolders_;
  std::vector<std::string> searchPaths_;
  std::shared_ptr<const HostFontLists> lists_;  // null: no fonts
  bool useSystemFonts_ = true;
  bool scanned_ = false;
  bool wasCleared_ = false;
};

template <class Visit>
uint32_t CHostFontList::EnumFonts(Visit visit) const {
  const auto lists = lists_;
  if (!lists) return 0;
  uint32_t count = 0;
  for (const EFontBaseType type : {fbtTrueType, fbtOpenType, fbtType1}) {
    for (const TFontFamily& family : (*lists)[type].all()) {
      for (const HostFont& font : family.styles) {
        ++count;
        if (visit(family.names.front().text, *font)) return count;
      }
    }
  }
  return count;
}

}  // namespace DRV_FONT
