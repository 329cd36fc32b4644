/*
 * Collects the fonts of folders, groups them into families and answers searches by name and style.
 * FontSearch gathers fonts folder by folder, withFonts puts them into a fresh set of lists and
 * sorts it, and FontFamilies::find looks in the index that sort() built. Finished lists are
 * constant and may be shared between documents, so a change makes a new set. The order in which
 * files are found matters, as the first font of a family gives it its names.
 */
#include "fontdriver/host/catalogue.h"

#include <algorithm>
#include <cstdlib>
#include <map>
#include <mutex>
#include <set>

#include "foundation/immortal.h"

namespace DRV_FONT {
namespace {

// Files without extension are looked into as well.
constexpr std::string_view kFontExtensions[] = {"ttf", "ttc", "otf",   "otc", "pfb",
                                                "pfa", "t1",  "dfont", "suit"};

std::string lowerCase(std::string_view text) {
  std::string lower(text);
  for (char& c : lower) c = c >= 'A' && c <= 'Z' ? static_cast<char>(c + 32) : c;
  return lower;
}

// A copy of a font, by the name of its file, in a later folder stays unseen.
class FontSearch {
 public:
  void addFolder(const std::string& path, bool recursive) {
    for (const FoundFile& file : filesOf(path, recursive)) {
      const std::string name = lowerCase(file.name());
      const size_t dot = name.rfind('.');
      if (dot != name.npos && std::ranges::count(kFontExtensions, name.substr(dot + 1)) == 0) continue;
      for (const HostFont& font : hostFontsOf(file)) {
        // The PostScript name belongs to the key because one file can hold several fonts.
        if (seen_.insert({name, font->postScriptName}).second) fonts.push_back(font);
      }
    }
  }

  std::vector<HostFont> fonts;

 private:
  std::set<std::pair<std::string, std::string>> seen_;
};

// Works on a copy of `old`, which other documents may be reading. The copy still knows its names
// in byName_, so new fonts can join families that are already there.
std::shared_ptr<const HostFontLists> withFonts(const HostFontLists* old, const std::vector<HostFont>& fonts) {
  auto lists = old ? std::make_shared<HostFontLists>(*old) : std::make_shared<HostFontLists>();
  for (const HostFont& font : fonts) (*lists)[font->type].add(font);
  for (FontFamilies& families : *lists) families.sort();
  return lists;
}

struct SystemFonts {
  std::vector<HostFont> fonts;
  std::shared_ptr<const HostFontLists> lists;
};

// Shared by all documents and threads.
SystemFonts systemFonts(const std::vector<std::string>& folders, bool again) {
  static std::mutex mutex;
  static DEDIRO::Immortal<std::map<std::vector<std::string>, SystemFonts>> known;
  // Held through the scan, so that a second document waits for the result and does not scan the
  // same folders itself.
  const std::lock_guard lock(mutex);
  SystemFonts& system = (*known)[folders];
  if (system.lists && !again) return system;
  FontSearch search;
  for (const std::string& folder : folders) search.addFolder(folder, true);
  system.lists = withFonts(nullptr, search.fonts);
  system.fonts = std::move(search.fonts);
  // Copied under the lock: a later scan may replace the entry, while the old lists live on with
  // those who hold them.
  return system;
}

}  // namespace

// A font joins the family that the first of its known names leads to, else it founds one under all
// its names. The further names of a joining font are not entered in byName_, so they draw no other
// fonts into the family.
void FontFamilies::add(const HostFont& font) {
  constexpr auto kPlain = static_cast<size_t>(DEDIRO::NameHash::Plain);
  const auto known = std::ranges::find_if(
      font->familyNames, [&](const auto& name) { return byName_.contains(name.hashes[kPlain]); });
  if (known == font->familyNames.end()) {
    for (const auto& name : font->familyNames) byName_.emplace(name.hashes[kPlain], families_.size());
    families_.push_back({font->familyNames, {font}});
    return;
  }
  auto& styles = families_[byName_[known->hashes[kPlain]]].styles;
  const auto same = std::ranges::find_if(styles, [&](const HostFont& other) {
    // A font in a collection and one in a file of its own are kept apart, even under the same
    // PostScript name.
    return other->postScriptHashes[kPlain] == font->postScriptHashes[kPlain] &&
           (other->collectionIndex < 0) == (font->collectionIndex < 0);
  });
  if (same == styles.end()) {
    // Behind the first font, which stays in front because sort() orders the families by it.
    styles.insert(styles.begin() + 1, font);
  } else if ((*same)->size < font->size) {
    *same = font;  // the larger file has more characters
  }
}

namespace {

bool bears(const HostFont& font, const FontKey& name) {
  return std::ranges::any_of(font->familyNames, [&](const auto& each) {
    return each.hashes[static_cast<size_t>(name.mode)] == name.hash;
  });
}

// An exact style ends the search at once. Otherwise the smallest distance wins, and of equal ones
// the earlier font; if the style accepts none, the match stays empty.
template <class Accepts>
HostFontMatch nearestStyle(const std::vector<HostFont>& fonts, const StyleRequest& style, Accepts accepts) {
  HostFontMatch best;
  for (const HostFont& font : fonts) {
    if (!accepts(font)) continue;
    if (style.isExact(font->style)) return {font, true};
    if (!style.accepts(font->style)) continue;
    if (!best.font || style.distance(font->style) < style.distance(best.font->style)) best.font = font;
  }
  return best;
}

}  // namespace

// Sorting moves the families, so the positions in both maps no longer hold and are built anew. An
// entry that exists is kept, so the order of visits decides which family gets a shared name: with
// five families it is 0, 4, 1, 3, 2.
void FontFamilies::sort() {
  std::ranges::stable_sort(families_, {}, [](const TFontFamily& family) -> const std::string& {
    return family.styles.front()->postScriptName;
  });
  byName_.clear();
  index_.clear();
  fromBothEnds(families_.size(), [&](size_t family) {
    const TFontFamily& each = families_[family];
    for (size_t mode = 0; mode < std::tuple_size_v<DEDIRO::NameHashes>; ++mode) {
      const auto hashMode = static_cast<DEDIRO::NameHash>(mode);
      for (const auto& name : each.names) {
        if (mode == 0) byName_.emplace(name.hashes[0], family);
        index_.try_emplace(keyOf({hashMode, name.hashes[mode], false}), Place{family, 0});
      }
      for (size_t style = 0; style < each.styles.size(); ++style) {
        index_.try_emplace(keyOf({hashMode, each.styles[style]->postScriptHashes[mode], true}),
                           Place{family, style});
      }
    }
  });
  // Behind them the names that only other fonts of a family bear.
  fromBothEnds(families_.size(), [&](size_t family) {
    for (const HostFont& font : families_[family].styles) {
      for (const auto& name : font->familyNames) {
        for (size_t mode = 0; mode < name.hashes.size(); ++mode) {
          index_.try_emplace(keyOf({static_cast<DEDIRO::NameHash>(mode), name.hashes[mode], false}),
                             Place{family, 0});
        }
      }
    }
  });
}

HostFontMatch FontFamilies::find(const FontKey& name, const StyleRequest& style) const {
  const auto place = index_.find(keyOf(name));
  if (place == index_.end()) return {};
  const auto& styles = families_[place->second.family].styles;
  // A PostScript name means one font, which counts as exact whatever style was asked for.
  if (name.isPostScriptName) return {styles[place->second.style], true};
  const HostFontMatch named =
      nearestStyle(styles, style, [&](const HostFont& font) { return bears(font, name); });
  return named.font ? named : nearestStyle(styles, style, [](const HostFont&) { return true; });
}

std::vector<std::string> SystemFontFolders() {
  std::vector<std::string> folders;
  const char* home = std::getenv("HOME");
  const char* data = std::getenv("XDG_DATA_HOME");
  if (home && *home) folders.push_back(std::string(home) + "/.fonts");
  if (data && *data) {
    folders.push_back(std::string(data) + "/fonts");
  } else if (home && *home) {
    folders.push_back(std::string(home) + "/.local/share/fonts");
  }
  folders.insert(folders.end(), {"/usr/local/share/fonts", "/usr/share/fonts"});
  return folders;
}

void CHostFontList::EnsureScanned() {
  if (scanned_ || !useSystemFonts_) return;
  // After Clear() the result stored for the process is passed over and replaced by a new scan.
  const SystemFonts system = systemFonts(systemFolders_, wasCleared_);
  // A document with fonts from its own folders gets a merged copy; any other shares the lists as
  // they are.
  lists_ = lists_ ? withFonts(lists_.get(), system.fonts) : system.lists;
  scanned_ = true;
  wasCleared_ = false;
}

void CHostFontList::AddSearchPath(const std::string& path, bool recursive) {
  if (path.empty() || std::ranges::count(searchPaths_, path) > 0) return;
  FontSearch search;
  search.addFolder(path, recursive);
  lists_ = withFonts(lists_.get(), search.fonts);
  searchPaths_.push_back(path);
}

void CHostFontList::Clear() {
  searchPaths_.clear();
  lists_.reset();
  scanned_ = false;
  wasCleared_ = true;
}

size_t CHostFontList::count() const {
  // The visitor does not stop, so the number of calls is the number of fonts.
  return EnumFonts([](const auto&, const auto&) { return false; });
}

HostFontMatch CHostFontList::FindFont(EFontBaseType type, const FontKey& name,
                                      const StyleRequest& style) const {
  // Before the first scan or added folder there are no lists, and the match is empty.
  return lists_ ? (*lists_)[type].find(name, style) : HostFontMatch();
}

}  // namespace DRV_FONT
