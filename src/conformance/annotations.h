// Annotations and form fields under a conformance check.
#pragma once

#include "conformance/check.h"

namespace Vidudi {

// Removes those that PDF/A forbids, and from the others what it forbids. What remains prints and is opaque.
void PrepareAnnotationsPDFA(Check& check, CPDFPage& page);
// PDF/A takes signature fields alone, and these have to be visible.
void prepareFieldsPDFA(Check& check);

// Flattening draws what prints. This notes the fields that a reader sees and that go without a trace.
void noteLostFields(Check& check);

// The pass reads each content once and then repeats its answer: many annotations and fields may share one.
ContentPass onceForEach(ContentPass read);

// Reads the appearances of the annotations and fields of a page. One whose appearance fails is deleted and
// counted as damaged, except for a signature field of PDF/A, whose failure is thrown.
void readAppearances(Check& check, CPDFPage& page, const ContentPass& read);

}  // namespace Vidudi
