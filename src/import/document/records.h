// The small records of an input that concern the file as a whole. What cannot be read keeps its default.
#pragma once

#include <cstdint>
#include <vector>

#include "import/file/value.h"
#include "objects/catalog/doc_info.h"
#include "objects/catalog/viewer_prefs.h"
#include "objects/navigation/page_labels.h"

namespace Vidudi {

int32_t readPageLayout(const Value& name);
int32_t readPageMode(const Value& name);
TViewerPreferences readViewerPrefs(const Dict& dict);
std::vector<TDocInfoEntry> readDocInfo(const Dict& info);

// Throws kBadDictionary when the labels do not begin with the first page or have an unknown style.
std::vector<TPageLabel> readPageLabels(const Value& tree);

}  // namespace Vidudi
