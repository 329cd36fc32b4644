// Annotations as callers read them. The texts of a record are the annotation's own.
#pragma once

#include "objects/annotation/annotation.h"
#include "public/records/annotations.h"

namespace Vidudi {

void FillAnnotRecord(const CPDFBaseAnnot& annotation, TPDFAnnotation& record);
void FillAnnotExRecord(const CPDFBaseAnnot& annotation, TPDFAnnotationEx& record);

}  // namespace Vidudi
