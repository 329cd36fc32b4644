// The look of signature fields. That of a signed one is made of the layers that viewers know: "/n0" is the
// frame, "/n2" the text or the caller's own drawing, "/n1" and "/n3" the icon that tells of its validity.
#pragma once

#include "document/context.h"
#include "objects/form/field.h"

namespace Vidudi {

// Opens the template that takes the place of the text. Its handle, or a negative code.
int32_t beginSignatureLayer(Context& context, CPDFField& widget);
// In the coordinates of the appearance.
int32_t placeValidateIcon(CPDFField& widget, double x, double y, double width, double height);

// Throws.
void CreateSigFieldAppearance(Context& context, CPDFField& widget);

}  // namespace Vidudi
