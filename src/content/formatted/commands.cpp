/*
 * Recognises the commands of formatted text, one token at a time. readFTextToken looks up the
 * three characters after the first in kCommands, cuts the argument at its bracket and has the
 * values parsed and checked for their range. A malformed command raises no error: its token has
 * the default kind and a length that tells how much to pass over.
 */
#include "content/formatted/commands.h"

#include <algorithm>
#include <cmath>

#include "foundation/syntax/scan.h"
#include "public/constants.h"

namespace Vidudi {
namespace {

using enum FTextCommand;

struct CommandRow {
  std::u16string_view name;
  FTextCommand command;
  // 0 stands for a command without an argument. Its token is then complete with the integer of the
  // row, such as taLeft for le#.
  size_t longestArgument = 0;
  int32_t integer = 0;
};

constexpr CommandRow kCommands[] = {
    {u"le#", Align, 0, taLeft},
    {u"ce#", Align, 0, taCenter},
    {u"re#", Align, 0, taRight},
    {u"ju#", Align, 0, taJustify},
    {u"ul#", Decorate, 0, fsUnderlined},
    {u"st#", Decorate, 0, fsStriked},
    {u"us#", Decorate, 0, fsUnderlined | fsStriked},
    {u"np#", NewPage},
    {u"EL#", EndList},
    {u"LI[", ListItem, 25},
    {u"TL[", TabLength, 4},
    {u"LD[", Leading, 10},
    {u"CS[", CharacterSpacing, 10},
    {u"TR[", TextRise, 10},
    {u"FT[", Font, 64},
    {u"FS[", FontSize, 10},
    {u"FC[", FillColor, 10},
    {u"TS[", TextScaling, 10},
    {u"BM[", Bookmark, 256},
};

constexpr double kDefaultDistance = 10;

const CommandRow* FindFTextCommand(std::u16string_view text) {
  const auto* row = std::ranges::find(kCommands, text.substr(0, 3), &CommandRow::name);
  return row == std::end(kCommands) ? nullptr : row;
}

// Reads the values of one argument from left to right.
class ArgumentReader {
 public:
  explicit ArgumentReader(std::u16string_view text) : at_(text.data()), end_(at_ + text.size()) {}

  // at_ is passed as both start and result, so the next read goes on where this one stopped.
  bool Number(double& value) { return DEDIRO::ParseDoubleW(at_, end_, at_, value); }
  bool Integer(int32_t& value) { return DEDIRO::ParseIntW(at_, end_, at_, value); }
  bool Comma() {
    skipBlanks();
    if (at_ == end_ || *at_ != ',') return false;
    ++at_;
    skipBlanks();
    return true;
  }

 private:
  void skipBlanks() { at_ = std::find_if_not(at_, end_, DEDIRO::IsWhiteSpace); }

  const char16_t* at_;
  const char16_t* end_;
};

bool parseListItem(ArgumentReader& reader, FTextToken& token) {
  token.integer = FTextToken::kDefaultBullet;
  token.distance = kDefaultDistance;
  // Only the number is required. 20 alone keeps the default bullet and the distance 10; 20,149,5
  // sets all three. A bullet of 10 or a distance of -1 is ignored, and the default stays.
  if (!reader.Number(token.number)) return false;
  if (!reader.Comma()) return true;
  int32_t bullet = 0;
  if (reader.Integer(bullet) && bullet >= ' ' && (bullet < 256 || bullet >= FTextToken::kFirstListNumber)) {
    token.integer = bullet;
  }
  double distance = 0;
  if (reader.Comma() && reader.Number(distance) && distance >= 0) token.distance = distance;
  return true;
}

bool ParseFTextCommandArgs(std::u16string_view argument, FTextToken& token) {
  ArgumentReader reader(argument);
  switch (token.command) {
    case ListItem:
      return parseListItem(reader, token);
    case TabLength:
      return reader.Integer(token.integer) && token.integer >= 1 && token.integer <= 255;
    case Leading:
      return reader.Number(token.number) && token.number >= 0;
    case FontSize:
    case TextScaling:
      return reader.Number(token.number) && token.number > 0;
    case CharacterSpacing:
    case TextRise:
      return reader.Number(token.number) && std::abs(token.number) < 100;
    case FillColor:
      return reader.Integer(token.integer);
    case Font:
      // Does not fail: 12 gives 12, while Arial gives -1. front() needs a non-empty argument,
      // which readFTextToken ensures by testing for close == 0.
      if (!DEDIRO::IsDigit(argument.front()) || !reader.Integer(token.integer)) token.integer = -1;
      return true;
    default:
      return true;
  }
}

}  // namespace

FTextToken readFTextToken(std::u16string_view text) {
  constexpr size_t kName = FTextToken::kNameLength;
  if (text.starts_with(u"\\\\")) {
    // Two backslashes are an escape only before a known command name. Elsewhere they form a token
    // of length 2 with the default kind.
    if (FindFTextCommand(text.substr(2))) return {.kind = FTextToken::kEscape, .length = kName + 1};
    return {.length = 2};
  }
  // The first character is skipped unseen, so the text must have at least one: substr(1) throws on
  // an empty view.
  const CommandRow* row = FindFTextCommand(text.substr(1));
  if (!row) return {};
  FTextToken token{
      .kind = FTextToken::kCommand, .length = kName, .command = row->command, .integer = row->integer};
  if (row->longestArgument == 0) return token;

  // One character more than the longest argument, so that the bracket after it is still found: FS[
  // allows 10, the slice has 11, and a bracket at index 10 counts. Further away it is taken as
  // missing, and the token covers just the name.
  const std::u16string_view reach = text.substr(kName, row->longestArgument + 1);
  const size_t close = reach.find(u']');
  if (close == reach.npos) return {.length = kName};
  token.length = kName + close + 1;
  // An empty or refused argument, as in FS[0], is passed over together with its bracket.
  if (close == 0 || !ParseFTextCommandArgs(reach.substr(0, close), token)) return {.length = token.length};
  return token;
}

}  // namespace Vidudi
