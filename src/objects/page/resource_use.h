// ResourceUse: one resource of a page (or of another content) with the names under which the content refers
// to it. A content stream from a file keeps its own names, so that a resource can have several.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "foundation/stream.h"
#include "objects/core/object.h"

namespace Vidudi {

struct ResourceUse {
  DEDIRO::CBaseResource* resource = nullptr;  // belongs to the document
  bool ownName = false;                       // the content also uses the name of the resource itself
  std::vector<std::string> aliases = {};      // PDF tokens, as they stand in the content

  void AddResourceAlias(std::string_view name);
  // Whether `content` begins with one of the names, as a whole token. It may escape other letters.
  bool MatchResourceName(std::string_view content) const;
  bool MatchResourceNameStr(std::string_view name) const;
  // The entries of a resource dictionary: "%s %d 0 R" for each name.
  int32_t WriteResourceEntries(DEDIRO::CStream& out) const;
};

}  // namespace Vidudi
