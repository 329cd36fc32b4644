// Generic PDF values: what an imported file holds and the engine has no class for. The importer builds such a
// tree, the writer writes it out again. Arrays and dictionaries own their entries.
#pragma once

#include <memory>
#include <vector>

#include "foundation/text/text.h"
#include "objects/core/object_writer.h"
#include "objects/core/pdf_name.h"

namespace Vidudi {

class CPDFDataBase {
 public:
  virtual ~CPDFDataBase() = default;
  // Writes the value so that it can follow anything: it begins with a delimiter or a space.
  virtual void Write(ObjectWriter& writer) const = 0;
};

using DataList = std::vector<std::unique_ptr<CPDFDataBase>>;

struct CPDFDataArray : CPDFDataBase {
  DataList items;
  void Write(ObjectWriter& writer) const override;
};

// Each key, a CPDFDataName, is followed by its value.
struct CPDFDataDictionary : CPDFDataBase {
  DataList items;
  void Write(ObjectWriter& writer) const override;
};

struct CPDFDataBool : CPDFDataBase {
  explicit CPDFDataBool(bool v) : value(v) {}
  bool value;
  void Write(ObjectWriter& writer) const override { writer.Out().Write(value ? " true" : " false"); }
};

struct CPDFDataName : CPDFDataBase {
  explicit CPDFDataName(TPDFName v) : value(std::move(v)) {}
  TPDFName value;
  void Write(ObjectWriter& writer) const override { value.Write(writer.Out()); }
};

struct CPDFDataNull : CPDFDataBase {
  void Write(ObjectWriter& writer) const override { writer.Out().Write(" null"); }
};

struct CPDFDataNumber : CPDFDataBase {
  explicit CPDFDataNumber(double v) : value(v) {}
  double value;
  void Write(ObjectWriter& writer) const override { writer.Out().Printf(" %f", value); }
};

struct CPDFDataString : CPDFDataBase {
  explicit CPDFDataString(DEDIRO::TDualString v) : value(std::move(v)) {}
  DEDIRO::TDualString value;
  void Write(ObjectWriter& writer) const override { writer.WriteString(value); }
};

}  // namespace Vidudi
