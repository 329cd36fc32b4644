// Annotations as callers read them. The texts of a record are the annotation's own.
#pragma once

#include "objects/annotation/annotation.h"
#include "public/records/annotations.h"

namespace Vidudi {

struct Document;

void FillAnnotRecord(const CPDFBaseAnnot& annotation, TPDFAnnotation& record);
void FillAnnotExRecord(const Document& doc, const CPDFBaseAnnot& annotation, TPDFAnnotationEx& record);

}  // namespace Vidudi
