// CTextFormatter: fills lines with words and gaps, aligns each finished line and writes it.
//
// It lives for one call of the formatted-text writer and knows nothing of commands or pages: whoever changes
// the graphics state calls Restyle, and whoever finds the baseline below the rectangle finds another place
// and calls MoveTo. Nothing of a line is written before it is finished, because larger or raised characters
// lower its baseline. Coordinates are bottom-up.
#pragma once

#include <algorithm>
#include <cstddef>
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "content/formatted/line.h"
#include "content/formatted/source_text.h"
#include "foundation/math/matrix.h"
#include "foundation/text/text.h"

namespace Vidudi {

class CTextFormatter {
 public:
  // What stands behind a word.
  struct Gap {
    double width = 0;
    bool isSpace = false;
  };
  struct Word {  // taken off a line, to be added again
    SourceText::Span text;
    double width;
    Gap gap;
    TextStyle style;
  };
  enum class Fit {
    Placed,
    Wrapped,  // the line is full; what is left of the word wants to be added again
    TooWide,  // a single character is wider than a whole line
  };

  CTextFormatter(const SourceText& text, TGraphicState& state, int32_t alignment, uint32_t decorations);

  // Where lines go from now on, with what is on the open one: the first baseline is `leading` below the top.
  // Without a writer they are only measured.
  void MoveTo(CContentWriter* writer, double left, double right, double top, double leading);
  void Restyle();
  const TextStyle& GetStyle() const { return line_.styles.back(); }
  void UseStyle(const TextStyle& style);

  // Takes from `word` what it has placed. An empty word is a gap in the current style.
  Fit AddWord(SourceText::Span& word, Gap gap);
  // The words of the open line from here on, in their order. Where it has moved to may be too narrow for
  // them.
  std::vector<Word> TakeWords(size_t from = 0);
  bool IsTooLong() const;
  void AdvanceSpace();
  void AdvanceTab(double width);
  // Ends a paragraph: its last line is not justified.
  void FinishLine() { finishLine(Stretch::No); }

  int32_t PushIndent(double amount);
  bool IsInList() const { return !indents_.empty(); }
  void PopIndent() { indents_.pop_back(); }
  // In the active font, at this distance from the left edge. It takes no room on the line.
  void AddBullet(double offset, std::string bullet);

  // A bookmark leads to the line of the next word, or to the open one, which must not move any more.
  void AddBookmark(DEDIRO::TDualString title, size_t at) { bookmarks_.push_back({std::move(title), at}); }
  void PlaceBookmarks();
  // Those of the lines that are finished.
  struct Bookmark {
    DEDIRO::TDualString title;
    size_t at = 0;   // in the text
    double top = 0;  // of its line
  };
  std::vector<Bookmark> TakeBookmarks();

  // To be told of each new font size: it needs its room above the baseline.
  void FitFontSize(double size);

  int32_t GetAlignment() const { return alignment_; }
  void SetAlignment(int32_t alignment) { alignment_ = alignment; }
  uint32_t GetDecorations() const { return decorations_; }
  void SetDecorations(uint32_t decorations) { decorations_ = decorations; }
  bool IsEmpty() const { return !hasWords() && bullets_.empty(); }
  bool IsFirstLine() const { return isFirstLine_; }
  double GetSpaceWidth() const { return spaceWidth_; }
  double GetBaseline() const { return top_ - std::max(leading_, room_); }
  double GetLowestBaseline() const { return lowest_; }
  // Of the last line that was finished here.
  std::optional<DEDIRO::Point> GetLineEnd() const { return lineEnd_; }
  // The top of the letters on the last line there that is not blank.
  std::optional<double> GetTopOfLetters() const { return topOfLetters_; }
  // The last font that lacked a character; null when none did.
  DRV_FONT::IFont* GetMissingGlyphFont() const { return missingGlyphFont_; }

 private:
  enum class Stretch { No, Yes };
  struct Head {  // the start of a word
    size_t end;
    double width;
  };

  struct Bullet {
    std::string text;
    double x;  // from the left edge of the rectangle
    TextStyle style;
  };

  bool hasWords() const { return lineHeight_ > 0; }
  double height() const { return hasWords() ? lineHeight_ : state_.fontSize; }
  double availableWidth() const { return right_ - left_ - indent(); }
  double indent() const { return indents_.empty() ? 0 : indents_.back(); }
  Head headThatFits(SourceText::Span word, double room) const;
  Head headToSplitOff(SourceText::Span word, Head longest, bool cutsLetters) const;
  void addRun(SourceText::Span text, double width, Gap gap);
  void AddEmptyRun(size_t at, Gap gap);
  void wrapBefore(size_t next);
  size_t startOfLine() const;
  size_t endOfLineBefore(size_t next) const;
  void makeRoom();
  void advance(double width) { (nextStart_ > 0 ? nextStart_ : x_) += width; }
  void SoftBreak() { finishLine(Stretch::Yes); }
  void finishLine(Stretch stretch);
  double alignLine(Stretch stretch);
  void writeLine(double start, Stretch stretch);
  void noteLineEnd();
  void placeBookmarks(size_t count);
  void noteMissingGlyphs(DRV_FONT::IFont& font);

  const SourceText& text_;
  TGraphicState& state_;
  CContentWriter* writer_ = nullptr;
  int32_t alignment_;
  uint32_t decorations_;
  double left_ = 0;
  double right_ = 0;
  std::vector<double> indents_;  // of each open list, from the left edge of the rectangle
  double spaceWidth_ = 0;
  double lowest_ = 0;
  std::optional<DEDIRO::Point> lineEnd_;
  std::optional<double> topOfLetters_;
  DRV_FONT::IFont* missingGlyphFont_ = nullptr;

  std::vector<Bookmark> bookmarks_;
  size_t reachedBookmarks_ = 0;  // the word behind them is on a line
  size_t placedBookmarks_ = 0;   // and that is finished

  TextLine line_;  // its last style is the current one
  std::vector<Bullet> bullets_;
  bool isFirstLine_ = true;  // of its place
  bool isFull_ = false;      // it ends within a word
  double x_ = 0;             // from the start of the line
  double nextStart_ = 0;     // of the next line, for tabs that had no room on this one
  double lineWidth_ = 0;     // without the gaps at the end
  double lineHeight_ = 0;    // of the tallest word, from the baseline
  double lowestRise_ = 0;
  // The baseline lies below the top by the leading, or by what the words need if that is more.
  double top_ = 0;
  double leading_ = 0;
  double room_ = 0;
  double changedSize_ = 0;  // a font size that was set behind the first word
};

}  // namespace Vidudi
