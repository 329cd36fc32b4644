/*
 * Takes a laid-out line through its last steps to the page: filling gaps with written blanks,
 * giving fallback fonts runs of their own, putting bidirectional text into visual order, and
 * writing. The formatter calls them in that order on runs that already have page positions, and
 * skips the steps a text does not need. Each step reads what the one before left in the runs.
 * Writing goes through the shared graphics state, which takes on the style of whatever is shown,
 * so a caller has to put its own style back.
 */
#include "content/formatted/line.h"

#include <algorithm>
#include <optional>
#include <string>
#include <utility>

#include "fontdriver/text/unicode.h"
#include "public/constants.h"

namespace Vidudi {
namespace {

// A part of a line that has one direction.
struct Piece {
  TTextRun run;
  // Even levels read from left to right, odd ones from right to left.
  uint8_t level;
  bool isGap;
};

// The last piece gets the width that the others leave, so the pieces add up to the run and nothing
// behind it shifts. Their x is still that of the run; reorderLine sets it.
void splitByLevel(const TTextRun& run, const TextStyle& style, const SourceText& text,
                  std::vector<Piece>& pieces) {
  TTextRun rest = run;
  for (size_t at = run.text.begin + 1; at < run.text.end; ++at) {
    if (text.Level(at) == text.Level(rest.text.begin)) continue;
    TTextRun head = rest;
    head.text.end = at;
    head.width = text.Advance(head.text, *style.font, style.size, style.spacing);
    pieces.push_back({head, text.Level(head.text.begin), false});
    rest.text.begin = at;
    rest.width -= head.width;
  }
  pieces.push_back({rest, text.Level(rest.text.begin), false});
}

// From the highest level down, every sequence that is at that level or above is turned round.
void reverseByLevel(std::vector<Piece>& pieces) {
  // Needs at least one piece. With levels 0 1 2 2 1, A b C D e becomes A b D C e at level 2 and A
  // e C D b at level 1, so that C D reads forwards again.
  for (int level = std::ranges::max(pieces, {}, &Piece::level).level; level > 0; --level) {
    const auto isInside = [level](const Piece& piece) { return piece.level >= level; };
    for (auto end = pieces.begin(); end != pieces.end();) {
      const auto begin = std::find_if(end, pieces.end(), isInside);
      end = std::find_if_not(begin, pieces.end(), isInside);
      std::reverse(begin, end);
    }
  }
}

std::u16string reversed(std::u16string_view text) {
  std::u16string result(text.rbegin(), text.rend());
  for (size_t i = 1; i < result.size(); ++i) {
    // Turning the text round puts the low half of a surrogate pair first: A H L becomes L H A, and
    // the swap makes it H L A.
    if (!DRV_FONT::isLowSurrogate(result[i - 1]) || !DRV_FONT::isHighSurrogate(result[i])) continue;
    std::swap(result[i - 1], result[i]);
    ++i;
  }
  return result;
}

void showRun(const TTextRun& run, double y, const SourceText& text, CContentWriter& writer) {
  if (run.isBlank) return showBlank({run.x, y}, text, writer);
  const DEDIRO::Matrix place{1, 0, 0, 1, run.x, y};
  if (text.HasBytes()) {
    // The level of the first character stands for the whole run, as reorderLine has split
    // bidirectional text where it changes.
    writer.ShowTextRuns(place, text.Bytes(run.text));
  } else if (text.Level(run.text.begin) % 2 != 0) {
    writer.ShowTextRuns(place, reversed(text.Units(run.text)));
  } else {
    writer.ShowTextRuns(place, text.Units(run.text));
  }
}

bool sameDecoration(const TextStyle& a, const TextStyle& b) {
  return a.font == b.font && a.size == b.size && a.rise == b.rise && a.color == b.color;
}

// One line runs on across the gaps between decorated words; where their style changes, the next begins.
void DrawDecorations(const TextLine& line, uint32_t kind, double baseline, TGraphicState& state,
                     CContentWriter& writer) {
  constexpr double kShortest = 0.01;
  const TextStyle* open = nullptr;
  double from = 0;
  double to = 0;
  double unseen = 0;  // the space behind the last letter
  const auto draw = [&] {
    if (!open || to - from <= kShortest) return;
    open->ApplyTo(state);
    const DRV_FONT::IFont& font = *open->font;
    const bool isUnderline = kind == fsUnderlined;
    const double size = open->size;
    const double y =
        baseline + open->rise + (isUnderline ? font.GetUnderlinePos(size) : font.GetStrikeoutPos(size));
    writer.AddDecorationLine({from, y}, {to, y},
                             isUnderline ? font.GetUnderlineThickness(size) : font.GetStrikeoutSize(size));
  };
  for (const TTextRun& run : line.runs) {
    // Blanks that were added for tagged text must not alter where a decoration starts or ends.
    if (run.isBlank) continue;
    const TextStyle& style = line.styles[run.style];
    const bool isDecorated = (style.decorations & kind) != 0;
    if (!isDecorated || !open || !sameDecoration(*open, style)) {
      draw();
      // The new line starts where the last one ended, which leaves no hole at a change of style:
      // if one word ends at 50 and a larger one starts at 55, the second line starts at 50.
      from = open ? to : run.x;
      open = isDecorated ? &style : nullptr;
    }
    to = run.end();
    unseen = run.text.empty() ? 0 : style.spacing.BehindCharacter();
  }
  to -= unseen;
  draw();
}

}  // namespace

TextStyle TextStyle::Of(const TGraphicState& state, uint32_t decorations) {
  // The values must keep the order of the fields: rise and leading have the same type, and so do
  // the two bold and italic flags, so a mix-up would compile.
  return {state.font,      state.fontSize,    state.fontStyle,   state.spacing,
          state.textRise,  state.leading,     state.emulateBold, state.emulateItalic,
          state.fillColor, state.fillPattern, decorations};
}

void TextStyle::ApplyTo(TGraphicState& state) const {
  state.font = font;
  state.fontSize = size;
  state.fontStyle = fontStyle;
  state.spacing = spacing;
  state.textRise = rise;
  state.leading = leading;
  state.emulateBold = emulateBold;
  state.emulateItalic = emulateItalic;
  state.fillColor = color;
  state.fillPattern = pattern;
}

void showBlank(DEDIRO::Point place, const SourceText& text, CContentWriter& writer) {
  const DEDIRO::Matrix matrix{1, 0, 0, 1, place.x, place.y};
  text.HasBytes() ? writer.ShowTextRuns(matrix, " ") : writer.ShowTextRuns(matrix, u" ");
}

void addBlanks(TextLine& line, const SourceText& text, bool endsParagraph) {
  const auto isWord = [](const TTextRun& run) { return !run.text.empty(); };
  const auto lastWord = std::find_if(line.runs.rbegin(), line.runs.rend(), isWord);
  if (lastWord == line.runs.rend()) return;
  std::vector<TTextRun> runs;
  const auto addBlank = [&](const TTextRun& word, size_t at, double width) {
    runs.push_back({{at, at + 1}, word.end(), width, word.style, false, true});
  };
  // The new runs are collected apart because lastWord points into the old ones until the end.
  for (const TTextRun& run : line.runs) {
    runs.push_back(run);
    if (!isWord(run) || &run == &*lastWord) continue;
    const size_t next = text.SkipCommands(run.text.end);
    if (text.IsBlank(next)) addBlank(run, next, line.styles[run.style].SpaceWidth());
  }
  const size_t next = text.SkipCommands(lastWord->text.end);
  // This blank has no width and goes behind any trailing gaps, since reorderLine looks for it in
  // the last run.
  if (text.IsBlank(next) || (endsParagraph && next < text.Units().size())) addBlank(*lastWord, next, 0);
  line.runs = std::move(runs);
}

TextLine withFallbackFonts(const TextLine& line, const SourceText& text) {
  TextLine result;
  for (TTextRun rest : line.runs) {
    const TextStyle& style = line.styles[rest.style];
    // A length above zero is needed for the loop to get on. Gaps lose their runs here, but their
    // room remains as the distance between the words.
    while (!rest.text.empty()) {
      const auto [font, length] = text.Fallbacks().FirstRun(*style.font, text.Units(rest.text));
      TTextRun head = rest;
      head.text.end = head.text.begin + length;
      head.width = text.Advance(head.text, *style.font, style.size, style.spacing);
      // The index is taken before the style is added, so it points at the new one.
      head.style = static_cast<uint32_t>(result.styles.size());
      result.runs.push_back(head);
      result.styles.push_back(style);
      result.styles.back().font = &font;
      rest.text.begin = head.text.end;
      rest.x = head.end();
    }
  }
  return result;
}

void reorderLine(TextLine& line, double start, const SourceText& text) {
  // The blank at the end of the line leads to the next one.
  std::optional<TTextRun> lastBlank;
  if (!line.runs.empty() && line.runs.back().isBlank) {
    lastBlank = line.runs.back();
    line.runs.pop_back();
  }
  std::vector<Piece> pieces;
  double x = start;
  uint8_t gapLevel = text.BaseLevel();
  for (const TTextRun& run : line.runs) {
    TTextRun gap{};
    // Room between runs becomes a piece of its own, so that it turns round along with the words.
    gap.width = run.x - x;
    pieces.push_back({gap, gapLevel, true});
    splitByLevel(run, line.styles[run.style], text, pieces);
    x = run.end();
    // A gap takes the level of the character behind the word, or of the blank itself if that was
    // written.
    gapLevel = text.Level(run.isBlank ? run.text.begin : run.text.end);
  }
  // What is blank at the end of the line does not move to its start.
  while (!pieces.empty() && pieces.back().run.text.empty()) pieces.pop_back();
  if (pieces.empty()) return;
  reverseByLevel(pieces);

  line.runs.clear();
  // Two words at level 1, 30 wide at 100 and 20 wide at 140, end up with the second at 100 and the
  // first at 130: the gap of 10 stays between them.
  x = start;
  for (Piece& piece : pieces) {
    piece.run.x = x;
    x += piece.run.width;
    if (!piece.isGap) line.runs.push_back(piece.run);
  }
  if (!lastBlank) return;
  lastBlank->x = x;
  line.runs.push_back(*lastBlank);
}

void drawLine(const TextLine& line, double baseline, const SourceText& text, TGraphicState& state,
              CContentWriter& writer) {
  const TextStyle* current = nullptr;
  for (const TTextRun& run : line.runs) {
    if (run.text.empty()) continue;
    const TextStyle& style = line.styles[run.style];
    // Styles are compared by address, so runs that share an entry set the state once.
    if (&style != current) style.ApplyTo(state);
    current = &style;
    showRun(run, baseline + style.rise, text, writer);
  }
  // Decorations follow all the text because drawing them changes the state as well.
  if (std::ranges::none_of(line.styles, &TextStyle::decorations)) return;
  DrawDecorations(line, fsUnderlined, baseline, state, writer);
  DrawDecorations(line, fsStriked, baseline, state, writer);
}

}  // namespace Vidudi
