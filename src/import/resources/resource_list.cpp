/*
 * Finds out which entries of a resource dictionary a content may use, by looking for slashes in
 * its bytes instead of parsing it. This can select too much, and unreadable content selects
 * everything. Matches are collected as places in the dictionary, which are sorted at the end to
 * restore the order of the file.
 */
#include "import/resources/resource_list.h"

#include <algorithm>
#include <string_view>
#include <utility>

#include "foundation/syntax/scan.h"
#include "import/document/import.h"
#include "import/file/streams.h"
#include "objects/color/default_spaces.h"

namespace Vidudi {
namespace {

// Undoes escapes, so that /A#42 and /AB are one key. Tokens without a # take the short way.
std::string plainName(std::string_view token) {
  return token.find('#') == std::string_view::npos ? std::string(token) : nameOfToken(token).text();
}

// What only looks like a name, in a string or in the data of an image, is visited too.
template <class Visit>
void forEachName(const DEDIRO::Bytes& content, Visit visit) {
  const uint8_t* end = content.data() + content.size();
  for (const uint8_t* p = std::find(content.data(), end, '/'); p != end; p = std::find(p + 1, end, '/')) {
    visit(std::string_view(reinterpret_cast<const char*>(p),
                           static_cast<size_t>(DEDIRO::SkipName(p, end) - p)));
  }
}

// False when the content cannot be read.
template <class Visit>
bool visitNames(const Value& contents, Visit visit) {
  // Names met before a failure have already been visited, so callers must look at the result
  // before they use what they collected.
  const int32_t code = attempt([&] {
    forEachItem(contents, [&](const Value& stream) { forEachName(decodeStream(stream.AsDict()), visit); });
  });
  return code >= 0;
}

}  // namespace

ResourceList::ResourceList(const Value& entries) : entries_(entries) {
  for (size_t place = 0; place < entries_.size(); ++place) places_[plainName(entries_.KeyAt(place))] = place;
}

std::vector<Dict::Entry> ResourceList::entriesAt(std::vector<size_t> places) const {
  // unique drops only neighbours that are equal, hence the sort: 4, 1, 4 becomes 1, 4.
  std::ranges::sort(places);
  places.erase(std::unique(places.begin(), places.end()), places.end());
  std::vector<Dict::Entry> entries;
  for (const size_t place : places) entries.push_back(entries_.At(place));
  return entries;
}

std::vector<Dict::Entry> ResourceList::All() const {
  std::vector<size_t> places;
  for (const auto& [name, place] : places_) places.push_back(place);
  return entriesAt(std::move(places));
}

std::vector<Dict::Entry> ResourceList::NeededBy(const Value& contents) const {
  std::vector<size_t> places;
  const auto note = [&](std::string_view token) {
    if (const auto found = places_.find(plainName(token)); found != places_.end())
      places.push_back(found->second);
  };
  // Default colour spaces take effect without being named in the content.
  std::ranges::for_each(kDefaultSpaceNames, note);
  return visitNames(contents, note) ? entriesAt(std::move(places)) : All();
}

bool hasNames(const Value& contents) {
  bool isFound = false;
  const bool isRead = visitNames(contents, [&](std::string_view) { isFound = true; });
  // Content that cannot be read counts as having names.
  return isFound || !isRead;
}

}  // namespace Vidudi
