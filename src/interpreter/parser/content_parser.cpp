// The loop of the parser, and the operands.
#include "interpreter/parser/content_parser.h"

#include <algorithm>
#include <utility>

#include "content/writer/content_writer.h"
#include "foundation/syntax/plain_writer.h"
#include "interpreter/parser/repairs.h"

namespace Vidudi {

using namespace DEDIRO;

namespace {

CPDFPage& resourcesOrSelf(CPDFPage& object) {
  CPDFPage* holder = findResourcesInForce(object);
  // The constructor has to bind a reference, so an object without any resources around it stands
  // in for them itself.
  return holder ? *holder : object;
}

// One that PDF/A forbids: its digits have to come in pairs, with nothing but white space between them.
bool isOddHexString(std::string_view text) {
  if (!text.starts_with('<') || !text.ends_with('>')) return false;
  size_t digits = 0;
  // Looks between the brackets only: "<48 65>" has four digits and passes, "<486>" has three and
  // is odd, and a foreign byte as in "<4x>" settles it at once.
  for (const char c : text.substr(1, text.size() - 2)) {
    const auto byte = static_cast<uint8_t>(c);
    if (HexDigit(byte) >= 0) {
      ++digits;
    } else if (!IsWhiteSpace(byte)) {
      return true;
    }
  }
  return digits % 2 != 0;
}

}  // namespace

CPDFPage* findResourcesInForce(CPDFPage& object) {
  // The limit ends the search even if the chain of parents runs in a circle.
  constexpr int kMostParents = 256;
  CPDFPage* holder = &object;
  for (int i = 0; holder && i < kMostParents; ++i, holder = holder->parent) {
    if (holder->HasResources()) return holder;
  }
  return nullptr;
}

CContentParser::CContentParser(CPDFPage& object, CBaseAdaptor& adaptor, uint32_t flags)
    : adaptor_(adaptor),
      stream_(object.content),
      object_(&object),
      resources_(resourcesOrSelf(object)),
      flags_(flags),
      size_(stream_.Contents().size()),
      nesting_(std::make_shared<Nesting>()),
      tokens_(stream_.Contents()),
      imageEnds_(size_) {
  nesting_->ownBytes = size_;
}

// A nested parser shares adaptor, flags and nesting record with its parent, but starts with
// operands and text state of its own.
CContentParser::CContentParser(const NestedContent& content, CContentParser& parent)
    : adaptor_(parent.adaptor_),
      stream_(content.stream),
      object_(content.object),
      resources_(content.resources),
      parent_(&parent),
      depth_(parent.depth_ + 1),
      flags_(parent.flags_),
      size_(stream_.Contents().size()),
      nesting_(parent.nesting_),
      tokens_(stream_.Contents()),
      imageEnds_(size_) {}

int32_t CContentParser::Parse() {
  try {
    // The stream may have moved since the last call, so the tokenizer needs a new view before it
    // reads on.
    refreshBuffer();
    while (!tokens_.AtEnd()) {
      if (const int32_t result = readToken(); result != 0) return result;
    }
    return closeOpenLevels();
  } catch (const CDrvException& error) {
    return error.code();
  }
}

void CContentParser::refreshBuffer() {
  const auto content = stream_.Contents();
  // Bytes appended during the parse stay out of sight: if 500 bytes have grown to 620, the first
  // 500 are read. If the stream has shrunk, the view shrinks too.
  tokens_.Rebind(content.first(std::min(size_, content.size())));
}

int32_t CContentParser::readToken() {
  const uint8_t first = tokens_.Peek();
  if (startsNumber(first)) {
    pushNumber();
  } else if (first == '/') {
    // Only the last name or dictionary is kept. "/OC /MC0" leaves the name /MC0 and no dictionary;
    // "/Span <<...>>" leaves the dictionary and no name.
    name_ = tokens_.ReadWord();
    properties_.reset();  // of an operator that takes none
  } else if (first == '<' && tokens_.Peek(1) == '<') {
    name_.reset();
    properties_ = {tokens_.Offset()};
    tokens_.SkipValue();
    // The test for "<<" has to come before the one for a hex string, which begins with the same
    // byte. Outside a text object, a single "<" is passed over further down.
    properties_->end = tokens_.Offset();
  } else if (first == '(' || (first == '<' && inText_)) {
    return readString();
  } else if (first == '[') {
    return readArray();
  } else if (first == ']') {
    tokens_.Advance(1);
    // Closes an array that readArray left open at something foreign. Without such an array, a "]"
    // is an error.
    return std::exchange(arrayIsOpen_, false) ? 0 : kInvalidOperators;
  } else if (first == '%') {
    tokens_.SkipSpaceAndComments();
  } else if (isPlainSpace(first) || first == '<') {
    tokens_.Advance(1);
  } else {
    return readOperator();
  }
  return 0;
}

void CContentParser::pushNumber() {
  // A full buffer starts afresh instead of overflowing: after 33 numbers only the last is left,
  // and operandStart_ points at it.
  if (operandCount_ == kMostOperands) operandCount_ = 0;
  if (operandCount_ == 0) operandStart_ = tokens_.Offset();
  operands_[operandCount_++] = tokens_.ReadNumber();
}

void CContentParser::skipStrayByte() {
  const size_t place = tokens_.Offset();
  tokens_.Advance(1);
  if (!(flags_ & cpMendSyntax)) return;
  overwrite(stream_, {place, place + 1}, "");
  // Overwriting may move the bytes of the stream, so the tokenizer must not go on with its old
  // view.
  refreshBuffer();
}

void CContentParser::ResetText() {
  textBytes_.clear();
  textRecords_.clear();
  textPlace_.stringEnds.clear();
  lastAdvance_ = 0;
  hasText_ = false;
}

void CContentParser::addTextRecord(double adjustment) {
  const size_t before = textBytes_.size(), start = tokens_.Offset();
  const size_t end = tokens_.ReadString(textBytes_);
  if (flags_ & cpMendSyntax) mendHexString({start, end}, std::string_view(textBytes_).substr(before));
  textPlace_.stringEnds.push_back(end);
  // The record gets its length but no pointer yet, because later strings of the same array may
  // make textBytes_ move. The adjustment is in thousandths of the font size: 120 at size 10 gives
  // 1.2.
  textRecords_.push_back({.Advance = narrowOperand(adjustment * adaptor_.State().fontSize / 1000),
                          .Length = static_cast<uint32_t>(textBytes_.size() - before)});
}

// Written plainly, the string is never longer: where a digit is missing, its last byte needs no escape.
void CContentParser::mendHexString(ByteRange place, std::string_view bytes) {
  if (!isOddHexString(tokens_.Text(place))) return;
  overwrite(stream_, place, EscapePDFString(bytes));
  refreshBuffer();
}

void CContentParser::pointRecordsAtText() {
  // Runs once all strings are in. The records follow one another in textBytes_ without gaps, so
  // adding up the lengths finds each start.
  const char* text = textBytes_.data();
  for (TTextRecordA& record : textRecords_) {
    record.Text = text;
    text += record.Length;
  }
  hasText_ = true;
}

int32_t CContentParser::readString() {
  if (!inText_ || !adaptor_.GetFont()) {
    // The string is skipped even though this is an error, so that a further call of Parse goes on
    // behind it.
    tokens_.SkipValue();
    return kInvalidOperators;
  }
  ResetText();
  textPlace_.whole.start = tokens_.Offset();
  addTextRecord(0);
  // An empty string leaves no record, yet hasText_ is set below, so it still counts as an operand.
  if (textBytes_.empty()) textRecords_.clear();
  pointRecordsAtText();
  return 0;
}

// The lengths of a dash pattern, or the operand of "TJ": only the operator behind it will tell.
int32_t CContentParser::readArray() {
  ResetText();
  textPlace_.whole.start = tokens_.Offset();
  arrayNumbers_.clear();
  operandCount_ = 0;
  tokens_.Accept('[');
  if (tokens_.AtEnd()) return kInvalidOperators;

  double adjustment = 0;
  for (;; tokens_.SkipSpaceAndComments()) {
    const uint8_t first = tokens_.Peek();
    if (startsNumber(first)) {
      const double number = tokens_.ReadNumber();
      // Numbers in a row add up, and the sum goes to the string behind them: in "[(A) 50 20 (B)]",
      // B gets 70.
      adjustment += number;
      // Stores up to 33 numbers, one above kMostOperands, so that too long a list can be told from
      // a full one.
      if (textRecords_.empty() && arrayNumbers_.size() <= kMostOperands) arrayNumbers_.push_back(number);
    } else if (first == '(' || first == '<') {
      if (!inText_ || !adaptor_.GetFont()) return kInvalidOperators;
      addTextRecord(std::exchange(adjustment, 0));
    } else {
      break;
    }
  }
  // If something foreign ended the loop, the main loop reads it next, and the numbers so far do
  // not count as a number array.
  arrayIsOpen_ = !tokens_.Accept(']');
  hasNumberArray_ = textRecords_.empty() && !arrayIsOpen_;
  // What follows the last string has no record to go to: "[(A) -250]" at size 12 leaves -3 here.
  lastAdvance_ = adjustment * adaptor_.State().fontSize / 1000;
  pointRecordsAtText();
  return 0;
}

std::string_view CContentParser::takeName() {
  // Taking the name clears it, so that a later operator without a name gets an empty one and not
  // this one again. The view points into the stream and lasts only until that changes.
  const std::optional<ByteRange> name = std::exchange(name_, std::nullopt);
  return name ? tokens_.Text(*name) : std::string_view();
}

CBaseResource* CContentParser::findResource(std::initializer_list<ResourceKind> kinds,
                                            std::string_view name) {
  // Set even if nothing is found, since the search itself depends on the resources. The kinds are
  // tried in the order given, and the first match wins.
  usedResources_ = true;
  for (const ResourceKind kind : kinds) {
    if (CBaseResource* resource = resources_.FindResourceByName(kind, name)) return resource;
  }
  return nullptr;
}

// A page that is still being drawn has levels that its writer will close.
int32_t CContentParser::closeOpenLevels() {
  // A content whose size has changed is left as it is. That also keeps a second call of Parse from
  // appending again.
  if (stream_.Contents().size() != size_) return 0;
  auto* writer = object_ ? static_cast<CContentWriter*>(object_->writer.get()) : nullptr;
  const size_t held = writer ? writer->CountWrittenLevels() : 0;
  // With three levels open and one held by the writer, two "Q" are appended.
  if (adaptor_.OpenLevels() <= held) return 0;

  stream_.SetMemPos(stream_.GetMemSize());
  // Without white space between them, the "Q" would merge with the last token.
  if (!isPlainSpace(stream_.Contents().back())) stream_.Write("\n");
  while (adaptor_.OpenLevels() > held) {
    stream_.Write("Q\n");
    adaptor_.DropLevel();
  }
  // The "Q" went to the stream behind the writer's back, so what it remembers of the state no
  // longer holds.
  if (writer) writer->ResetState();
  return stream_.GetError();
}

}  // namespace Vidudi
