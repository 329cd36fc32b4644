// The operations that change, describe and delete annotations.
#include <utility>

#include "content/canvas.h"
#include "document/cpdf.h"
#include "interactive/annotations/annot_record.h"
#include "interactive/annotations/new_annot.h"
#include "interactive/annotations/properties.h"
#include "interactive/checks.h"
#include "interactive/navigation/destinations.h"
#include "objects/annotation/annotation_markup.h"

namespace Vidudi {

using DEDIRO::dualText;

int32_t CPDF::SetAnnotFlagsEx(int32_t handle, int32_t flags) {
  return Guarded("SetAnnotFlagsEx", [&](Context& context) { annotAt(context.doc, handle).flags = flags; });
}

int32_t CPDF::SetAnnotHighlightMode(int32_t handle, int32_t mode) {
  return Guarded("SetAnnotHighlightMode",
                 [&](Context& context) { annotAt(context.doc, handle).highlightMode = mode; });
}

int32_t CPDF::SetAnnotBorderStyle(int32_t handle, int32_t style) {
  return Guarded("SetAnnotBorderStyle", [&](Context& context) {
    setAnnotBorderStyle(context, annotAt(context.doc, handle), style);
  });
}

int32_t CPDF::SetAnnotBorderWidth(int32_t handle, double width) {
  return Guarded("SetAnnotBorderWidth", [&](Context& context) {
    setAnnotBorderWidth(context, annotAt(context.doc, handle), width);
  });
}

int32_t CPDF::SetAnnotColor(int32_t handle, int32_t colorType, int32_t space, uint32_t color) {
  return Guarded("SetAnnotColor", [&](Context& context) {
    const uint32_t rgb = color == NO_COLOR ? color : DEDIRO::ConvertColor(space, esDeviceRGB, color);
    setAnnotColor(context, annotAt(context.doc, handle), colorType, rgb);
  });
}

int32_t CPDF::SetAnnotIcon(int32_t handle, int32_t icon) {
  return Guarded("SetAnnotIcon", [&](Context& context) {
    auto* note = dynamic_cast<CPDFTextAnnot*>(&annotAt(context.doc, handle));
    require(note, kWrongAnnotationType);
    if (std::exchange(note->icon, icon) != icon) note->appearance = nullptr;
  });
}

int32_t CPDF::SetAnnotOpenState(int32_t handle, bool open) {
  return AnswerNumber("SetAnnotOpenState", [&](Context& context) {
    return setAnnotOpenState(annotAt(context.doc, handle), open) ? 0 : -1;
  });
}

int32_t CPDF::SetAnnotStringA(int32_t handle, int32_t stringType, const char* text) {
  return Guarded("SetAnnotString", [&](Context& context) {
    setAnnotString(annotAt(context.doc, handle), stringType, dualText(text));
  });
}

int32_t CPDF::SetAnnotStringW(int32_t handle, int32_t stringType, const char16_t* text) {
  return Guarded("SetAnnotString", [&](Context& context) {
    setAnnotString(annotAt(context.doc, handle), stringType, dualText(text));
  });
}

int32_t CPDF::SetAnnotSubjectA(int32_t handle, const char* subject) {
  return Guarded("SetAnnotSubject", [&](Context& context) {
    setAnnotSubject(context.doc, annotAt(context.doc, handle), dualText(subject));
  });
}

int32_t CPDF::SetAnnotSubjectW(int32_t handle, const char16_t* subject) {
  return Guarded("SetAnnotSubject", [&](Context& context) {
    setAnnotSubject(context.doc, annotAt(context.doc, handle), dualText(subject));
  });
}

int32_t CPDF::ChangeAnnotNameA(int32_t handle, const char* name) {
  return Guarded("ChangeAnnotName",
                 [&](Context& context) { annotAt(context.doc, handle).name = dualText(name); });
}

int32_t CPDF::ChangeAnnotNameW(int32_t handle, const char16_t* name) {
  return Guarded("ChangeAnnotName",
                 [&](Context& context) { annotAt(context.doc, handle).name = dualText(name); });
}

int32_t CPDF::ChangeAnnotPos(int32_t handle, double x, double y, double width, double height) {
  return Guarded("ChangeAnnotPos", [&](Context& context) {
    const Box rect = CalcAnnotRect(context, {x, y, width, height});
    moveAnnotation(annotAt(context.doc, handle), rect);
  });
}

int32_t CPDF::DeleteAnnotation(int32_t handle) {
  return Guarded("DeleteAnnotation",
                 [&](Context& context) { deleteAnnotation(context.doc, annotAt(context.doc, handle)); });
}

int32_t CPDF::CreateAnnotAP(int32_t handle) {
  return Guarded("CreateAnnotAP", [&](Context& context) {
    return beginAnnotAppearance(context, annotAt(context.doc, handle));
  });
}

int32_t CPDF::GetAnnotCount() {
  return Answer("GetAnnotCount",
                [](Context& context) { return nextHandle(context.doc.annotations->annots); });
}

int32_t CPDF::GetPageAnnotCount() {
  return Guarded("GetPageAnnotCount", [](Context& context) { return currentCanvas(context).annots.size(); });
}

int32_t CPDF::GetAnnotType(int32_t handle) {
  return Guarded("GetAnnotType", [&](Context& context) { return annotAt(context.doc, handle).type; });
}

int32_t CPDF::GetAnnotBBox(int32_t handle, TPDFRect* box) {
  return Guarded("GetAnnotBBox", [&](Context& context) {
    TPDFRect& result = outputAt(box);
    result = rectRecord(annotAt(context.doc, handle).rect);
  });
}

int32_t CPDF::GetAnnot(int32_t handle, TPDFAnnotation* record) {
  return Guarded("GetAnnot", [&](Context& context) {
    const CPDFBaseAnnot& annotation = annotAt(context.doc, handle);
    FillAnnotRecord(annotation, outputAt(record));
  });
}

int32_t CPDF::GetAnnotEx(int32_t handle, TPDFAnnotationEx* record) {
  return Guarded("GetAnnotEx", [&](Context& context) {
    const CPDFBaseAnnot& annotation = annotAt(context.doc, handle);
    FillAnnotExRecord(context.doc, annotation, outputAt(record));
  });
}

int32_t CPDF::GetPageAnnot(int32_t index, TPDFAnnotation* record) {
  return Guarded("GetPageAnnot", [&](Context& context) {
    const CPDFBaseAnnot& annotation = pageAnnotAt(context, index);
    FillAnnotRecord(annotation, outputAt(record));
  });
}

int32_t CPDF::GetPageAnnotEx(int32_t index, TPDFAnnotationEx* record) {
  return Guarded("GetPageAnnotEx", [&](Context& context) {
    const CPDFBaseAnnot& annotation = pageAnnotAt(context, index);
    FillAnnotExRecord(context.doc, annotation, outputAt(record));
  });
}

}  // namespace Vidudi
