// A line of formatted text between layout and output: runs of text at their places, each in one style.
#pragma once

#include <cstddef>
#include <cstdint>
#include <vector>

#include "content/formatted/source_text.h"
#include "content/writer/content_writer.h"
#include "document/graphics_state.h"

namespace Vidudi {

// What commands can change within a line.
struct TextStyle {
  static TextStyle Of(const TGraphicState& state, uint32_t decorations);
  void ApplyTo(TGraphicState& state) const;
  double SpaceWidth() const { return font->GetSpaceWidth(size) * spacing.scaling * 0.01; }

  DRV_FONT::IFont* font;
  double size;
  uint32_t fontStyle;
  DRV_FONT::TextSpacing spacing;
  float rise;
  float leading;  // to the next line
  bool emulateBold;
  bool emulateItalic;
  TColorValue color;
  TPatternColor pattern;
  uint32_t decorations;  // fsUnderlined, fsStriked
};

// A word, or with an empty text a gap that has a style of its own.
struct TTextRun {
  SourceText::Span text;
  double x;
  double width;
  uint32_t style;        // index in the styles of the line
  bool endsAtSpace;      // justification widens the gap behind it
  bool isBlank = false;  // written as a blank, whatever the text has there

  double end() const { return x + width; }
};

struct TextLine {
  std::vector<TTextRun> runs;  // from left to right
  std::vector<TextStyle> styles;
};

// Who reads the text by its tags knows of no gaps: a blank is written at the start of each, and at the end of
// the line unless a word goes on behind it.
void addBlanks(TextLine& line, const SourceText& text, bool endsParagraph);

// In the current style.
void showBlank(DEDIRO::Point place, const SourceText& text, CContentWriter& writer);

// The line with a run of its own for each part of a word that stands in a fallback font of the text.
TextLine withFallbackFonts(const TextLine& line, const SourceText& text);

// Takes runs that are placed in logical order, from `start` on. They are split where the direction changes.
void reorderLine(TextLine& line, double start, const SourceText& text);

// Writes the runs and their underlines and strike-outs. The state is left in the style of the last one.
void drawLine(const TextLine& line, double baseline, const SourceText& text, TGraphicState& state,
              CContentWriter& writer);

}  // namespace Vidudi
