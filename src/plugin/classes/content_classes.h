// Script classes that carry what is read from the content of a page.
#pragma once

#include "plugin/script_values.h"
#include "public/records/interpreter.h"

namespace plugin {

extern ClassDefinition stackClass;
extern ClassDefinition imageClass;
extern ClassDefinition textRecordAClass;
extern ClassDefinition textRecordWClass;
extern ClassDefinition extGState2Class;

// The record that the engine works on; null for nil.
Vidudi::TPDFStack* stackOf(HostObject* stack);
// After a call of the engine: the text of the record becomes the object's own, and outlasts the document.
// What a failed call has left there is dropped.
void keepStackText(HostObject* stack, bool isFilled);

// An image object for the time of one event. If the script keeps it, it has no record afterwards.
class LentImage {
 public:
  explicit LentImage(const Vidudi::TPDFImage& record);
  ~LentImage();
  const ObjectRef& object() const { return object_; }

 private:
  ObjectRef object_;
};
const Vidudi::TPDFImage* imageOf(HostObject* image);  // null for nil, and after its event

// These hold copies.
ObjectRef makeTextRecordObject(const Vidudi::TTextRecordA& record);
ObjectRef makeTextRecordObject(const Vidudi::TTextRecordW& record);
ObjectRef makeExtGState2Object(const Vidudi::TPDFExtGState2& state);

}  // namespace plugin
