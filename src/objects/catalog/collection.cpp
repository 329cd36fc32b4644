/*
 * Writes the collection dictionary, with its columns, sort order and first view, and the items
 * that hold a file's values for the custom columns. Column and item meet in the key: the name
 * under which a field stands in /Schema is the one under which an item stores its value.
 */
#include "objects/catalog/collection.h"

#include <algorithm>
#include <iterator>
#include <string>
#include <string_view>
#include <unordered_set>

#include "foundation/errors.h"
#include "objects/core/key_writer.h"
#include "objects/core/standard_names.h"

namespace Vidudi {
namespace {

void writeField(KeyWriter& schema, const TCollectionField& field) {
  // Checked before the dictionary is opened, so a column of an unknown kind leaves no trace.
  if (field.kind < 0 || field.kind >= std::ssize(kCollectionFields)) return;
  SubDict keys = schema.Dict(field.key.token());
  keys.Name("/Subtype", kCollectionFields, field.kind);
  keys.Raw("/N");
  keys.writer().WriteString(field.name);
  if (field.column) keys.Int("/O", *field.column);
  keys.Bool("/V", field.visible, true);
  keys.Bool("/E", field.editable, false);
}

void writeSort(KeyWriter& collection, const std::vector<TCollectionSort>& sortKeys) {
  if (sortKeys.empty()) return;
  SubDict keys = collection.Dict("/Sort");
  // One key is written as a plain name and boolean, several as arrays that run in parallel.
  if (sortKeys.size() == 1) {
    sortKeys[0].key.Write(keys.Raw("/S"));
    keys.Bool("/A", sortKeys[0].ascending, true);
    return;
  }
  DEDIRO::CStream& out = keys.Raw("/S[");
  for (const TCollectionSort& sort : sortKeys) sort.key.Write(out);
  out.Write("]");
  // Ascending is the default, so /A is needed only when some key descends. Two keys, the second
  // descending, give "/A[true false]".
  if (std::all_of(sortKeys.begin(), sortKeys.end(), [](const auto& sort) { return sort.ascending; })) return;
  out.Write("/A[");
  for (const TCollectionSort& sort : sortKeys) {
    if (&sort != &sortKeys.front()) out.Write(" ");
    out.Write(sort.ascending ? "true" : "false");
  }
  out.Write("]");
}

// Any kind but Number is written as text; the caller has ruled out NotSet.
void writeValue(KeyWriter& keys, std::string_view key, const TCollectionValue& value) {
  if (value.kind == TCollectionValue::Number) return keys.Real(key, value.number);
  keys.Raw(key);
  keys.writer().WriteString(value.text);
}

}  // namespace

int32_t CPDFCollection::WriteObject(ObjectWriter& writer) {
  ObjectDict collection(writer, GetNumber());
  collection.Text("/D", defaultFile);
  if (!schema.empty()) {
    SubDict fields = collection.Dict("/Schema");
    std::unordered_set<std::string> written;  // a key must not come twice
    for (const TCollectionField& field : schema) {
      // Of several columns with the same key, the first counts.
      if (written.emplace(field.key.token()).second) writeField(fields, field);
    }
  }
  writeSort(collection, sortKeys);
  collection.Name("/View", kCollectionViews, view);
  return collection.End();
}

int32_t CPDFCollectionItem::WriteObject(ObjectWriter& writer) {
  // All values are checked before the object is begun, so a failure writes nothing.
  for (const TCollectionValue& value : values) {
    if (value.kind != TCollectionValue::Number && value.kind != TCollectionValue::Text) {
      return kUnknownError;
    }
  }
  ObjectDict item(writer, GetNumber());
  for (const TCollectionValue& value : values) {
    if (value.prefix.empty()) {
      writeValue(item, value.key.token(), value);
      continue;
    }
    // A prefix turns the value into a dictionary, with the value as /D and the prefix as /P.
    SubDict pair = item.Dict(value.key.token());
    writeValue(pair, "/D", value);
    pair.Text("/P", value.prefix);
  }
  return item.End();
}

}  // namespace Vidudi
