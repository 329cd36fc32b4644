/*
 * Sets bottom-up coordinates once, then draws free text annotations before form fields.
 */
#include "writer/appearances.h"

#include "content/fonts/form_fonts.h"
#include "interactive/annotations/free_text.h"
#include "interactive/forms/appearance/appearances.h"

namespace Vidudi {

int32_t createAppearances(Context& context) {
  // Needs a name: a temporary would be gone before either drawing call.
  const StandardFontsFirst preference(context.fonts);
  context.doc.gState.pageCoords = pcBottomUp;
  context.doc.gState.fontOrigin = orDownLeft;
  createFreeTextAppearances(context);
  CreateFormFields(context);
  return 0;
}

}  // namespace Vidudi
