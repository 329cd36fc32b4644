// The script classes that describe an annotation, a bookmark and an embedded file. They are copies: a script
// may keep them longer than the document.
#pragma once

#include "plugin/host_interface.h"
#include "plugin/script_values.h"
#include "public/records/annotations.h"
#include "public/records/files.h"
#include "public/records/navigation.h"

namespace plugin {

extern ClassDefinition annotationClass;
extern ClassDefinition annotationExClass;
extern ClassDefinition bookmarkClass;
extern ClassDefinition fileSpecClass;

// New objects; nil when the host cannot make them.
ObjectRef makeAnnotationObject(const Vidudi::TPDFAnnotation& record);
ObjectRef makeAnnotationExObject(const Vidudi::TPDFAnnotationEx& record);
ObjectRef makeBookmarkObject(const Vidudi::TPDFBookmark& record);
ObjectRef makeFileSpecObject(const Vidudi::TPDFFileSpec& record);

}  // namespace plugin
