// The canvas: the page, template or pattern that drawing goes to. Canvases are a stack: a template can be
// begun on an open page, and when it ends, the page goes on with the graphics state that it had.
//
// An area that draws in the middle of its own work uses a scope:
//
//   CPDFPage& appearance = newTemplate(context, {0, 0, width, height});
//   DrawingScope canvas(context, appearance);
//   rectangle(context, 0, 0, width, height, fmStroke);
#pragma once

#include "content/writer/content_writer.h"
#include "document/context.h"

namespace Vidudi {

// The writer of the open canvas. Throws kNoOpenPage.
CContentWriter& openWriter(Context& context);

// A page of the document's format behind the last one, and an empty template with the next handle (its
// `index`). Neither is opened.
CPDFPage& newPage(Context& context);
CPDFPage& newTemplate(Context& context, const Box& box);

// Makes this the canvas, with the graphics state of a new page; the coordinate mode, the origin of text and
// the flags stay. Drawing follows the content that is there. Fails for a canvas that is open already.
int32_t openCanvas(Context& context, CPDFPage& page);
// Ends the last canvas, also when that fails. An open path is dropped with a warning.
int32_t closeCanvas(Context& context);

// Append: a new page that is open.
int32_t appendPage(Context& context);

// Tells the writer the caller's coordinates, after their mode, their matrix or the page's size have changed.
void UpdatePageMatrix(Context& context);

// Draws on a canvas with a fresh graphics state and bottom-up coordinates. On every way out it closes what
// was opened since, and puts back the canvas, the graphics state, the size and style of the active font, the
// coordinates and the text rectangle. The canvas may be the open one. If closing fails, the operation does.
class DrawingScope {
 public:
  DrawingScope(Context& context, CPDFPage& page);
  DrawingScope(const DrawingScope&) = delete;
  DrawingScope& operator=(const DrawingScope&) = delete;
  ~DrawingScope();

 private:
  void leave();

  Context& context_;
  OpenCanvas before_;
  Box textRect_;
  size_t canvases_;
  size_t savedStates_;
};

}  // namespace Vidudi
