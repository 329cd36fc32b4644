/*
 * Collects the names of one resource, compares them with names from a content and writes one
 * dictionary entry for each. Matching works on decoded names, while the entries are written with
 * the tokens as stored.
 */
#include "objects/page/resource_use.h"

#include <algorithm>

#include "foundation/syntax/name.h"
#include "objects/core/pdf_name.h"
#include "objects/image/placed_image.h"

namespace Vidudi {

// PageResources has looked the name up, and adds only those that are new.
void ResourceUse::AddResourceAlias(std::string_view name) {
  // Compared as spelled, so another escaping of the own name is kept as an alias.
  if (name == resource->GetResName()) {
    ownName = true;
  } else {
    aliases.emplace_back(name);
  }
}

bool ResourceUse::MatchResourceName(std::string_view content) const {
  return MatchResourceNameStr(nameAtStart(content));
}

bool ResourceUse::MatchResourceNameStr(std::string_view name) const {
  if (name.empty()) return false;
  const std::string plain = DEDIRO::DecodeName(name);
  const auto matches = [&](const std::string& token) { return DEDIRO::IsSameName(token, plain); };
  // The own name counts only if it was registered for this content.
  return (ownName && matches(resource->GetResName())) || std::ranges::any_of(aliases, matches);
}

int32_t ResourceUse::WriteResourceEntries(DEDIRO::CStream& out) const {
  const auto write = [&](const std::string& name) {
    out.Write(name);
    out.Printf(" %u 0 R", objectOf(*resource).GetNumber());
  };
  for (const std::string& alias : aliases) write(alias);
  if (ownName) write(resource->GetResName());
  return out.GetError();
}

}  // namespace Vidudi
