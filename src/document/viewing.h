// How a viewer shows, counts and prints the pages, as callers are told it.
#pragma once

#include "objects/catalog/viewer_prefs.h"
#include "public/records/metadata.h"

namespace Vidudi {

// The ranges of the record are those of the preferences, not a copy.
TPDFPrintSettings describePrintSettings(const TViewerPreferences& preferences);

}  // namespace Vidudi
