// Destinations: a page of the document and how a viewer shows it.
#pragma once

#include <array>
#include <cstdint>

#include "foundation/text/text.h"
#include "objects/core/key_writer.h"
#include "objects/core/object.h"
#include "public/constants.h"

namespace Vidudi {

struct CPDFDestination {
  static constexpr int32_t kLostPage = INT32_MIN;  // the page has been deleted
  bool IsLost() const { return page == kLostPage; }

  int32_t page = 0;                // from 0; it may be a page that does not exist yet
  std::array<double, 4> values{};  // by type, in the order given above, in the coordinates of the page
  int32_t type = dtXY_Zoom;        // any other type counts as dtXY_Zoom

  // "/D[12 0 R/XYZ 100 700 null]". A value of 0 leaves the viewer's setting as it is, except in a rectangle.
  // Nothing for a destination that is lost.
  void Write(std::string_view key, KeyWriter& keys) const;
};

// A destination to which links, bookmarks and actions refer by name. The document owns it and lists it in the
// name tree of its destinations.
class CPDFNamedDest : public DEDIRO::CBaseObject, public CPDFDestination {
 public:
  int32_t WriteObject(ObjectWriter& writer) override;

  DEDIRO::TDualString name;
};

}  // namespace Vidudi
