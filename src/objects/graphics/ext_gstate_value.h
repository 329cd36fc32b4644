// TObjectOrName: a value of a graphics state that is an object or a predefined name, such as /Identity for a
// function or /None for a soft mask. The name takes precedence; with neither the value is not set.
#pragma once

#include "objects/core/key_writer.h"
#include "objects/core/pdf_name.h"
#include "objects/function/function.h"

namespace Vidudi {

template <class Object>
struct TObjectOrName {
  Object* object = nullptr;  // belongs to the document
  TPDFName name = {};

  bool empty() const { return !object && name.empty(); }
  bool operator==(const TObjectOrName& other) const {
    return object == other.object && name.text() == other.name.text();
  }
  void Write(KeyWriter& keys, std::string_view key) const {
    if (name.empty()) return keys.Ref(key, object);
    keys.Name(key, name);
  }
  void Visit(const DEDIRO::CBaseObject::PartVisitor& visit) const {
    if (name.empty()) visit(object);
  }
};
using TFunctionOrName = TObjectOrName<IPDFFunction>;

}  // namespace Vidudi
