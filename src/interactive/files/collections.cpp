#include "interactive/files/collections.h"

#include <algorithm>
#include <memory>
#include <string>
#include <utility>

#include "document/state/catalog.h"
#include "foundation/text/encoding.h"
#include "interactive/checks.h"
#include "interactive/files/attachments.h"

namespace Vidudi {
namespace {

bool isCustom(int32_t kind) {
  return kind == cisCustomDate || kind == cisCustomNumber || kind == cisCustomString;
}

// Imported keys are UTF-8, those of callers WinAnsi.
TCollectionValue* findValue(CPDFCollectionItem& item, const TPDFName& key) {
  const std::string token = key.token();
  const auto found =
      std::ranges::find(item.values, token, [](const TCollectionValue& value) { return value.key.token(); });
  return found == item.values.end() ? nullptr : &*found;
}

TPDFName keyOf(const ColumnRequest& request) {
  if (isCustom(request.kind)) return TPDFName(request.key);
  return TPDFName(DEDIRO::UnicodeToUTF8(request.name.toUnicode()), TPDFName::Form::UTF8);
}

bool fitsColumn(const CPDFFileSpec& file, const TCollectionField& field) {
  const TCollectionValue* value = file.collectionItem ? findValue(*file.collectionItem, field.key) : nullptr;
  if (!value || !isCustom(field.kind)) return true;
  return value->kind == (field.kind == cisCustomNumber ? TCollectionValue::Number : TCollectionValue::Text);
}

}  // namespace

CPDFCollection& ensureCollection(Document& doc, int32_t view) {
  std::unique_ptr<CPDFCollection>& collection = doc.catalog->attachments.collection;
  if (collection) return *collection;
  collection = std::make_unique<CPDFCollection>();
  collection->view = view;
  doc.pdfVersion = std::max<int32_t>(doc.pdfVersion, pvPDF_1_7);
  doc.catalog->pageMode = pmUseAttachments;
  return *collection;
}

CPDFCollection& existingCollection(const Document& doc) {
  require(doc.catalog->attachments.collection != nullptr, kNoCollection);
  return *doc.catalog->attachments.collection;
}

int32_t createCollectionField(Document& doc, ColumnRequest request) {
  require(!request.name.empty() && !(isCustom(request.kind) && request.key.empty()), kEmptyText);
  require(request.kind >= cisCreationDate && request.kind <= cisCompressedSize, kUnknownConstant);
  std::vector<TCollectionField>& schema = ensureCollection(doc, civTile).schema;
  const auto found = std::ranges::find_if(schema, [&](const TCollectionField& field) {
    return field.kind == request.kind || field.column == request.column;
  });
  const bool isNew = found == schema.end();
  // The schema is a dictionary: of two columns with one key, a reader would see only the last.
  const std::string key = keyOf(request).token();
  const auto hasKey = [&](const TCollectionField& other) { return other.key.token() == key; };
  require(!isNew || std::ranges::none_of(schema, hasKey), kDuplicateValue);
  TCollectionField& field = isNew ? schema.emplace_back() : *found;
  if (isNew) field.key = keyOf(request);
  if (isNew || !request.name.isUnicode()) field.kind = request.kind;
  if (request.column >= 0) field.column = request.column;
  field.name = std::move(request.name);
  field.visible = request.visible;
  field.editable = request.editable;
  return isNew ? static_cast<int32_t>(schema.size()) - 1 : 0;
}

void setCollectionValue(Document& doc, int32_t file, std::string_view key, TCollectionValue value) {
  std::unique_ptr<CPDFCollectionItem>& item = attachmentAt(doc, file).collectionItem;
  require(!key.empty() && (value.kind == TCollectionValue::Number || !value.text.empty()), kEmptyText);
  if (!item) item = std::make_unique<CPDFCollectionItem>();
  value.key.Assign(key);
  TCollectionValue* known = findValue(*item, value.key);
  if (!known) return item->values.push_back(std::move(value));
  if (value.prefix.empty()) value.prefix = std::move(known->prefix);
  *known = std::move(value);
}

int32_t checkCollection(Context& context) {
  const TEmbeddedFileList& attachments = context.doc.catalog->attachments;
  if (attachments.files.empty()) return 0;
  if (!attachments.collection) {
    for (const auto& file : attachments.files) file->collectionItem.reset();
    return 0;
  }
  const std::vector<TCollectionField>& schema = attachments.collection->schema;
  for (const TCollectionField& field : schema) {
    if (!std::ranges::all_of(attachments.files, [&](const auto& file) { return fitsColumn(*file, field); })) {
      return context.Fail(kCollectionTypeMismatch, field.key.token().substr(1));
    }
    if (field.column && std::ranges::count(schema, field.column, &TCollectionField::column) > 1) {
      return context.Fail(kDuplicateColumn, *field.column);
    }
  }
  return 0;
}

}  // namespace Vidudi
