// TextWalk: the way of one page from InitStack on. The document keeps it between the calls.
#pragma once

#include <cstddef>
#include <cstdint>
#include <map>
#include <optional>
#include <span>
#include <utility>
#include <vector>

#include "document/context.h"
#include "interpreter/parser/content_parser.h"
#include "interpreter/text/mark_texts.h"
#include "interpreter/text/text_decoder.h"

namespace Vidudi {

// Ends the parse at each text.
class CParseText : public CBaseAdaptor {
 public:
  int32_t ShowText(const ShownText& text) override;
  int32_t NextLine() override;
  int32_t BeginMark(const std::optional<ByteRange>& properties) override;
  int32_t EndMark() override;
  bool ExpandType3Glyphs() const override { return false; }
  int32_t BeginTemplate(CPDFPage&) override { return kSkipContent; }
  int32_t BeginPattern(CPDFPattern&, Paint) override { return kSkipContent; }

  void ClearText();
  // The last text in UTF-16, and the state as it is now.
  void Describe(TPDFStack& stack) const;

  // The properties of the marks around the last text; each comes once.
  std::span<const ByteRange> TakeMarks();

  // How far the last text has moved along its line, or down its column.
  double LastAdvance() const { return lastAdvance_; }
  // The last "T*" led to where the text was already.
  bool WasLineBreakIdle() const { return wasLineBreakIdle_; }

 private:
  TextDecoder decoder_;
  DEDIRO::Matrix textStart_;
  double textWidth_ = 0;
  double lastAdvance_ = 0;
  bool wasLineBreakIdle_ = false;
  std::vector<ByteRange> marks_;  // the properties of the open ones; empty where there are none
  size_t takenMarks_ = 0;
};

// Whether something is painted through the clip that a text becomes. The texts that end in this range, both
// ends included, have the same answer.
struct ClipUse {
  ByteRange texts;
  bool isPainted = false;
};

struct TextWalk {
  TextWalk(CPDFPage& walked, uint64_t itsEdition)
      : page(walked), edition(itsEdition), parser(walked, adaptor) {}

  CPDFPage& page;
  const uint64_t edition;
  CParseText adaptor;
  CContentParser parser;
  DEDIRO::CStream edited{4096};  // the content as far as `copyMark`, with the changes
  size_t copyMark = 0;
  MarkTexts markTexts{page};
  std::optional<ClipUse> clipUse;  // found last
};

struct OwnCopy {
  CPDFPage* page = nullptr;
  size_t hashOfShared = 0;  // of the content that was copied
};

struct InterpreterState {
  std::optional<TextWalk> walk;
  // Of forms and patterns, for each way in which pages were changed. The copies stand for themselves.
  std::map<std::pair<const CPDFPage*, uint32_t>, OwnCopy> copies;
  std::map<std::pair<const DRV_FONT::IFont*, uint32_t>, DRV_FONT::IFont*> fontCopies;  // likewise
  uint64_t contentMark = 0;  // counts texts and changes: only the record of the last text may change it, once
};

// Null when the walk was not begun on the content that is open now.
TextWalk* walkOfOpenPage(Context& context);

}  // namespace Vidudi
