/*
 * Collects the normal appearances of widgets and later draws them into the content of a page.
 * noteFieldPicture adds to a list in the importer's state, and drawFieldPictures empties it onto
 * the page it is given, so it has to run before widgets of another page are noted.
 */
#include "import/interactive/field_pictures.h"

#include <utility>
#include <vector>

#include "content/canvas.h"
#include "import/interactive/layers.h"
#include "import/interactive/look.h"
#include "interactive/widget_geometry.h"
#include "objects/layer/oc_group.h"

namespace Vidudi {
namespace {

struct FieldPictures {
  struct Picture {
    CPDFPage* appearance;
    Box rect;
    CPDFOCGroup* layer;
  };
  std::vector<Picture> waiting;
};

bool hasArea(const Box& rect) { return rect[0] != rect[2] && rect[1] != rect[3]; }

}  // namespace

void noteFieldPicture(Import& importer, const Dict& widget) {
  // Without a readable /Rect the box is empty, and hasArea turns it down.
  const Box rect = readAnnotRect(importer, widget["/Rect"]).value_or(Box{});
  const bool isHidden = widget["/F"].Int().value_or(0) & (afHidden | afNoView);
  if (isHidden || !hasArea(rect) || importer.Wants(ifNoContent | ifEnumFonts)) return;
  CPDFPage* appearance = readAppearance(importer, widget, "/N");
  if (!appearance) return;
  CPDFOCGroup* layer = readOptionalContent(importer, widget["/OC"]);
  importer.State<FieldPictures>().waiting.push_back({appearance, rect, layer});
}

void drawFieldPictures(Import& importer, CPDFPage& page) {
  // Taking the list out first keeps a picture from being drawn twice.
  const auto pictures = std::exchange(importer.State<FieldPictures>().waiting, {});
  if (pictures.empty()) return;
  const DrawingScope canvas(importer.context, page);
  CContentWriter& writer = openWriter(importer.context);
  for (const auto& [appearance, rect, layer] : pictures) {
    if (layer) writer.BeginLayer(*layer);
    // The matrix fits the appearance's own box, after its own matrix, into the widget's rectangle.
    writer.PlaceTemplateOnPage(CalcAPMatrix(rect, appearance->mediaBox, appearance->matrix), *appearance);
    if (layer) writer.EndLayer();
  }
}

}  // namespace Vidudi
