// WidgetCanvas: where the picture of one widget is drawn, upright and from 0, 0: into a new template, which
// becomes its appearance, or straight into a page that is flattened.
//
//   WidgetCanvas canvas(context, field);
//   canvas.BeginContent(DrawFieldFrame(canvas.Operators(), field, canvas.Size(), Press::Up));
//   canvas.SetText(font, 12);
//   canvas.WriteText(2, 4, u"value");
//   field.appearance = &canvas.Finish();
//
// It has a writer and a graphics state of its own: those of the document do not change.
#pragma once

#include <string_view>

#include "content/formatted/formatted_text.h"
#include "content/writer/content_writer.h"
#include "document/context.h"
#include "interactive/widget_geometry.h"
#include "objects/form/field.h"

namespace Vidudi {

constexpr double kNeverWraps = 1e6;  // as the width of a block of text

// A packed colour of a device space; black for NO_COLOR.
TColorValue deviceColor(uint32_t packed, int32_t space);

class WidgetCanvas {
 public:
  WidgetCanvas(Context& context, const CPDFField& widget);
  // The page's own writer must have nothing held back, and the content must be in its initial state.
  WidgetCanvas(Context& context, const CPDFField& widget, CPDFPage& page);

  Context& GetContext() const { return context_; }
  BoxSize Size() const { return size_; }
  DEDIRO::CStream& Operators() { return writer_.BeginOperators(); }
  CContentWriter& Writer() { return writer_; }

  // What follows is clipped. In the appearance of a text or choice field it is the part that viewers replace.
  void BeginContent(const Box& clip);
  void Fill(const Box& box, uint32_t rgb);
  // In the text colour and with the spacing of the widget.
  void SetText(DRV_FONT::IFont& font, double size, double leading = 0);
  double TextWidth(std::u16string_view text) const;
  void WriteText(double x, double y, std::u16string_view text);
  void WriteBlock(const TextBlock& block, std::u16string_view text);

  // Returns the template or the page. Throws when a write has failed.
  CPDFPage& Finish();

 private:
  Context& context_;
  const CPDFField& widget_;
  BoxSize size_;
  CPDFPage& page_;
  bool isAppearance_;
  bool isClipped_ = false;
  bool isMarked_ = false;
  TGraphicState state_;
  CContentWriter writer_{page_, state_};
};

}  // namespace Vidudi
