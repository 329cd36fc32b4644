// FTextDriver: reads one formatted text from start to end. It hands words and gaps to the formatter, carries
// out the commands, and finds the next page when the rectangle is full. Failures are thrown.
#pragma once

#include <cstddef>
#include <cstdint>
#include <string>
#include <string_view>

#include "content/formatted/commands.h"
#include "content/formatted/formatter.h"
#include "content/formatted/source_text.h"
#include "document/context.h"

namespace Vidudi {

class FTextDriver {
 public:
  // Without a writer the text is only measured, as far as the rectangle reaches. Text that has commands or a
  // lower edge needs the open canvas and the graphics state of the document.
  FTextDriver(Context& context, const SourceText& text, TGraphicState& state, CContentWriter* writer,
              const Box& rect, int32_t align);

  void Run();
  // Tells the open canvas where the last line has ended.
  void NoteLastPosition();
  // Whether the end of the text can nowhere be seen, for want of room.
  bool LeavesTextOut() const;
  const CTextFormatter& Layout() const { return layout_; }

 private:
  using Span = SourceText::Span;
  using Gap = CTextFormatter::Gap;

  // driver.cpp: words and gaps.
  void findWordEnd();
  void flushWord(Gap gap = {});
  void readSpace();
  void readTab();
  void readLineEnd();
  void readBackslash();
  void skip(size_t units);

  // driver_commands.cpp
  void runCommand(const FTextToken& token, size_t at);
  void setFontSize(double size);
  void selectFont(const FTextToken& token, Span name);
  void startListItem(const FTextToken& token);
  std::string selectBullet(int32_t character);
  void AddFTextBookmarks();
  bool goesOnAfter(int32_t code, const char* operation, std::string_view font = {});

  // driver_pages.cpp
  void enter(const Box& rect, double leading);
  bool isBelowBottom() const;
  void finishLine();
  bool isRestUnseen();
  size_t endOfBlanks(size_t at) const;
  void breakIfFull();
  void FTextPageBreak();
  void askForNextPage();
  void appendNextPage();
  void goOnAs(const TGraphicState& before);
  void breakLineAnew();
  void measureTab();

  Context& context_;
  const SourceText& text_;
  TGraphicState& state_;
  CContentWriter* writer_;
  CTextFormatter layout_;
  double bottom_ = 0;
  double tabWidth_ = 0;

  Span word_;                  // it ends where reading goes on
  size_t blanksEnd_ = 0;       // as far as isRestUnseen has looked
  bool pending_ = false;       // a command has changed the style since the last word
  bool afterNewPage_ = false;  // the last command was that for a new page
  bool lacksBulletFont_ = false;
  bool isTooNarrow_ = false;
  bool done_ = false;
};

}  // namespace Vidudi
