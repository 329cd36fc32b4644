// The canvas: the page, template or pattern that drawing goes to. Canvases are a stack: a template can be
// begun on an open page, and when it ends, the page goes on with the graphics state that it had.
//
// An area that draws in the middle of its own work uses a scope:
//
//   CPDFPage& appearance = newTemplate(context, {0, 0, width, height});
//   DrawingScope canvas(context, appearance);
//   rectangle(context, 0, 0, width, height, fmStroke);
#pragma once

#include <cstdint>
#include <memory>
#include <span>
#include <vector>

#include "content/writer/content_writer.h"
#include "document/context.h"

namespace Vidudi {

// The open canvas and its writer. Both throw kNoOpenPage.
CPDFPage& currentCanvas(Context& context);
CContentWriter& openWriter(Context& context);
// Whether there is an open canvas and it is of this kind.
bool isOpen(const Context& context, DEDIRO::ResourceKind kind);

// A page of the document's format behind the last one, and an empty template with the next handle (its
// `index`). Neither is opened.
CPDFPage& newPage(Context& context);
CPDFPage& newTemplate(Context& context, const Box& box);

// Makes this the canvas, with the graphics state of a new page; the coordinate mode, the origin of text and
// the flags stay. Drawing follows the content that is there, which is enclosed in "q" and "Q" so that its
// state ends with it. Fails for a canvas that is open already.
[[nodiscard]] int32_t openCanvas(Context& context, CPDFPage& page);
// Ends the last canvas, also when that fails. An open path is dropped with a warning; an open tag is fatal.
[[nodiscard]] int32_t closeCanvas(Context& context);

// Append: a new page that is open, with the automatic templates on it.
[[nodiscard]] int32_t appendPage(Context& context);
// EndPage: ends the templates and patterns that are open on the page, and then the page.
[[nodiscard]] int32_t endPage(Context& context);

// Exchanges the operators of a page, template or pattern, which may be open. With none it also forgets its
// resources. The bytes may be a part of the old content.
[[nodiscard]] int32_t replaceContent(Context& context, CPDFPage& page, std::span<const uint8_t> content);

// Tells the writer the caller's coordinates, after their mode, their matrix or the page's size have changed.
void UpdatePageMatrix(Context& context);

// Draws on a canvas with a fresh graphics state and the coordinates of the content itself. Text in a template
// is not tagged. On every way out it closes what was opened since, and puts back the canvas, the graphics
// state, the coordinates and the text rectangle. The canvas may be the open one. If closing fails, the
// operation does.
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
  DEDIRO::Matrix pageMatrix_;
  bool useVisibleCoords_;
  Box textRect_;
  size_t canvases_;
  size_t savedStates_;
};

// For text that goes on on another canvas: what the caller has open on this one. Until it is destroyed, the
// canvas may end with an open tag.
class OpenParts {
 public:
  explicit OpenParts(Context& context);
  // Opens the layers and tags again, and saves the graphics states. Does nothing on the same canvas, and not
  // what the caller has done himself.
  void Continue() const;

 private:
  Context& context_;
  uint64_t edition_;
  std::vector<SavedState> savedStates_;
  std::shared_ptr<const OpenMarks> marks_;
};

}  // namespace Vidudi
