// Links: rectangles of the open page that lead to a page, a web address or a file. The creators give the
// handle. Whatever is refused throws.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

#include "interactive/annotations/new_annot.h"

namespace Vidudi {

int32_t createPageLink(Context& context, const AnnotPlace& place, const CPDFDestination& dest);
int32_t createNamedLink(Context& context, const AnnotPlace& place, const CPDFNamedDest& dest);
// atWebLink or atFileLink.
int32_t createTargetLink(Context& context, const AnnotPlace& place, int32_t type, std::string_view target);

// The target of a web or file link, or the address of a page link with a URI action. Null when it is empty.
const char* linkTarget(CPDFBaseAnnot& annotation);
void changeLinkTarget(CPDFBaseAnnot& annotation, std::string_view target);
// The first link in use, or -1.
int32_t findLink(const Document& doc, std::string_view target);

}  // namespace Vidudi
