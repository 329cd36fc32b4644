// Portable collections (objects/catalog/collection.h): their columns, and what each attachment shows in them.
// Whatever is refused throws.
#pragma once

#include <cstdint>
#include <string_view>

#include "document/context.h"
#include "objects/catalog/collection.h"

namespace Vidudi {

// The one that is there, or a new one with this view.
CPDFCollection& ensureCollection(Document& doc, int32_t view);
CPDFCollection& existingCollection(const Document& doc);

struct ColumnRequest {
  int32_t kind;
  int32_t column;  // negative: no place of its own
  DEDIRO::TDualString name;
  std::string_view key;  // of a custom column
  bool visible;
  bool editable;
};

// The index of the new field, or 0 when there was one of this kind or column, which is changed. A UTF-16 name
// leaves its kind as it was.
int32_t createCollectionField(Document& doc, ColumnRequest request);

// Without a prefix the one stays that the file has under this key.
void setCollectionValue(Document& doc, int32_t file, std::string_view key, TCollectionValue value);

// 0 or a fatal code. Without a collection the files lose their values.
int32_t checkCollection(Context& context);

}  // namespace Vidudi
