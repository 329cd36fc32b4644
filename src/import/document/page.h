// One page of an input, read into a page or a template of the document.
#pragma once

#include <cstdint>

#include "import/document/import.h"
#include "objects/page/page.h"

namespace Vidudi {

// The roles, in the object map, of the page or template into which the content of a page went, and of the
// template of a page that shows nothing: that one is empty by itself.
struct ImportedPage {};
struct BlankPage {};

// Boxes, resources and content go to `canvas`; rotation, annotations and the like to import.targetPage, which
// must be set. Throws when the page cannot be shown. What it can be shown without is reported and left out.
void readPage(Import& importer, const TImportedPage& page, CPDFPage& canvas);

// As the file has them; a box that it lacks is all zeros. Page numbers count from 1. Both throw.
Box getPageBBox(const CPDFFile& file, uint32_t pageNumber, int32_t boundary);
int32_t getPageOrientation(const CPDFFile& file, uint32_t pageNumber);

// Throws kNoSuchPage.
const TImportedPage& pageByNumber(const CPDFFile& file, uint32_t pageNumber);

}  // namespace Vidudi
