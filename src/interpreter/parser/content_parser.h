// CContentParser: reads a content stream in one pass and reports its operators to an adaptor.
//
//   CEmptyPage test;
//   const int32_t result = CContentParser(page, test).Parse();
//
// Forms, pattern cells and the glyphs of Type 3 fonts are read by further parsers, with the same adaptor.
// When an event has ended the parse, Parse goes on behind that operator if it is called again.
//
// The parser borrows page and adaptor. The stream may grow, move or shrink during an event: only what it held
// at the start is read. Without flags no byte of that changes. What they have mended is overwritten and never
// moves. The "Q" that a content lacks are appended.
#pragma once

#include <array>
#include <cstddef>
#include <cstdint>
#include <functional>
#include <initializer_list>
#include <memory>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <unordered_set>
#include <vector>

#include "content/inline_data.h"
#include "interpreter/parser/base_adaptor.h"
#include "interpreter/parser/tokenizer.h"

namespace Vidudi {

class CPDFType3;

enum TContentParserFlags : uint32_t {
  cpStrictOperators = 1u << 26,     // unknown operators that begin with C or M are errors
  cpCommentBadIntents = 1u << 27,   // unknown rendering intents are taken out
  cpCommentInterpolate = 1u << 28,  // and so is /Interpolate of inline images
  cpCheckType3Widths = 1u << 29,    // glyphs must exist and have the widths that their font gives
  // Bytes that belong to no token become spaces, odd strings plain ones. Inline images get whole numbers as
  // their size, and a line end before "EI".
  cpMendSyntax = 1u << 30,
};

// Where the last text operator stands in the content.
struct TextOperatorPlace {
  ByteRange whole;                 // from its first operand to behind the white space that follows it
  std::vector<size_t> stringEnds;  // behind each of its strings
  char quote = 0;                  // ' and " also begin a new line
};

// The object itself, or the nearest one around it that has resources; null when none has any.
CPDFPage* findResourcesInForce(CPDFPage& object);

// The rendering intent of this name.
std::optional<int32_t> findIntent(std::string_view name);

class CContentParser {
 public:
  // The content of `object` has to be loaded.
  CContentParser(CPDFPage& object, CBaseAdaptor& adaptor, uint32_t flags = 0);

  // 0 at the end of the content, a negative code, or what an event returned.
  int32_t Parse();

  // The operand of the last text operator.
  std::string_view TextBytes() const { return textBytes_; }
  std::span<const TTextRecordA> TextRecords() const { return textRecords_; }
  const TextOperatorPlace& TextPlace() const { return textPlace_; }
  void ResetText();

  size_t Size() const { return size_; }
  // Whether a content has been passed over because it was still being read.
  bool HasMetLoop() const { return nesting_->hasLoop; }

 private:
  static constexpr size_t kMostOperands = 32;
  struct Operator;

  // What all the parsers of one parse share.
  struct Nesting {
    std::unordered_set<const DEDIRO::CStream*> seen;
    uint64_t ownBytes = 0;   // of those streams, each counted once
    uint64_t readBytes = 0;  // counted each time
    bool hasLoop = false;    // one of them draws itself, if only by way of others
  };

  CContentParser(const NestedContent& content, CContentParser& parent);

  // The loop (content_parser.cpp).
  int32_t readToken();
  void pushNumber();
  int32_t readString();
  int32_t readArray();
  void addTextRecord(double adjustment);
  void mendHexString(ByteRange place, std::string_view bytes);
  void pointRecordsAtText();
  void skipStrayByte();
  int32_t closeOpenLevels();
  void refreshBuffer();
  DEDIRO::CBaseResource* findResource(std::initializer_list<DEDIRO::ResourceKind> kinds,
                                      std::string_view name);
  std::string_view takeName();
  std::span<const double> operands() const { return {operands_.data(), operandCount_}; }

  // Operators (operators.cpp).
  static std::span<const Operator> operatorsWith(uint8_t first);
  int32_t readOperator();
  int32_t runOperator(const Operator& op);
  int32_t skipUnknownOperator() const;
  int32_t dropOperands();
  int32_t beginMark(bool hasProperties);
  int32_t clip(bool evenOdd);
  int32_t setMiterLimit();
  int32_t setDash();
  int32_t setIntent();
  int32_t setExtGState();
  int32_t setColorSpace(Paint paint);
  int32_t setDeviceColor(Paint paint, int32_t kind);
  int32_t setPlainColor(Paint paint, bool namesSpace);
  int32_t setColor(Paint paint);
  int32_t drawShading();
  int32_t beginText();
  int32_t endText();
  int32_t setGlyphWidth();
  int32_t beginShape();
  int32_t setFont();
  int32_t moveWithLeading();
  int32_t showSpacedLine();
  int32_t showText();
  int32_t showString(char quote);
  int32_t showArray();

  // Forms, patterns and glyphs (nested_content.cpp).
  int32_t drawObject();
  int32_t drawForm(CPDFPage& form);
  int32_t applyPatternColor(Paint paint);
  int32_t runPatternCell(CPDFPattern& pattern, Paint paint);
  int32_t showType3Text(CPDFType3& font);
  int32_t showGlyph(CPDFType3& font, uint8_t code);
  int32_t runObject(CPDFPage& object);
  // `checkWidth` gets the width that a glyph declares.
  int32_t runNested(const NestedContent& content, const std::function<int32_t(float)>& checkWidth = {});
  bool isOpen(const DEDIRO::CStream& stream) const;

  // inline_image.cpp
  class InlineImageReader;
  int32_t readInlineImage();

  CBaseAdaptor& adaptor_;
  DEDIRO::CStream& stream_;
  CPDFPage* const object_;
  PageResources& resources_;
  const CContentParser* const parent_ = nullptr;
  const uint32_t depth_ = 0;
  const uint32_t flags_;
  const size_t size_;
  const std::shared_ptr<Nesting> nesting_;
  ContentTokenizer tokens_;
  ImageEnds imageEnds_;

  std::array<double, kMostOperands> operands_;
  size_t operandCount_ = 0;
  size_t operandStart_ = 0;
  std::optional<ByteRange> name_;
  std::optional<ByteRange> properties_;  // the last dictionary
  bool endsWord_ = false;                // a delimiter followed the operator
  bool hasNumberArray_ = false;
  std::vector<double> arrayNumbers_;
  bool arrayIsOpen_ = false;  // something foreign stood in it, and its "]" is still to come

  bool inText_ = false;
  bool hasText_ = false;  // an operand that no operator has shown yet
  std::string textBytes_;
  std::vector<TTextRecordA> textRecords_;
  double lastAdvance_ = 0;
  TextOperatorPlace textPlace_;

  float glyphWidth_ = 0;
  bool usedResources_ = false;
};

}  // namespace Vidudi
