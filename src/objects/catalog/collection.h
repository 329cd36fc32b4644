// Portable collections: the attachments of a document as a set to browse, with columns, a sort order and a
// first view.
//
// CPDFCollection describes the columns. Some show what is known of every file; the values of the custom ones
// stand in the CPDFCollectionItem of each file specification, under the key of the column.
#pragma once

#include <cstdint>
#include <optional>
#include <vector>

#include "foundation/text/text.h"
#include "objects/core/object.h"
#include "objects/core/pdf_name.h"
#include "public/constants.h"

namespace Vidudi {

struct TCollectionField {
  DEDIRO::TDualString name;  // the title of the column
  TPDFName key;
  std::optional<int32_t> column;  // its place, from 0
  int32_t kind = cisFileName;     // a field of any other kind is not written
  bool editable = false;
  bool visible = true;
};

struct TCollectionSort {
  bool ascending = true;
  TPDFName key;
};

class CPDFFileSpec;

class CPDFCollection : public DEDIRO::CBaseObject {
 public:
  int32_t WriteObject(ObjectWriter& writer) override;

  DEDIRO::TDualString defaultFile;  // the name of the attachment that is shown first
  // That attachment, when a caller chose it: others may have its name.
  const CPDFFileSpec* chosenFile = nullptr;
  std::vector<TCollectionField> schema;
  std::vector<TCollectionSort> sortKeys;
  int32_t view = civNotSet;
};

struct TCollectionValue {
  enum Kind : int32_t { NotSet, Number, Text };

  TPDFName key;
  double number = -1e9;
  DEDIRO::TDualString prefix;  // shown in front of the value
  DEDIRO::TDualString text;    // also of dates, in the form of PDF
  int32_t kind = NotSet;
};

class CPDFCollectionItem : public DEDIRO::CBaseObject {
 public:
  // kUnknownError when a value is not set.
  int32_t WriteObject(ObjectWriter& writer) override;

  std::vector<TCollectionValue> values;  // one for each key
};

}  // namespace Vidudi
