// The command language of formatted text. A command is a backslash, two letters and either "#" or an argument
// in brackets:
//
//   \le# \ce# \re# \ju#   alignment          \ul# \st# \us#   underline, strike-out, both: on or off
//   \FT[name or handle]   font               \FS[12]          font size
//   \FC[255]              fill colour        \CS[1] \TS[90]   character spacing, scaling in percent
//   \LD[14] \TR[3]        leading, rise      \TL[4]           tab length in spaces
//   \np#                  new page           \BM[title]       bookmark
//   \LI[indent, character, distance]  list item, up to \EL#; a character from 1000 on is a number
//
// An item that begins before the \EL# of the last one is nested in it and stands further to the right: items
// of one list have an \EL# each. A font is found by its PostScript name alone ("DejaVuSans"), not by that of
// its family. A second backslash in front of a command makes it text. So does an argument that is not valid.
#pragma once

#include <cstddef>
#include <cstdint>
#include <string_view>

namespace Vidudi {

enum class FTextCommand {
  Align,
  Decorate,
  NewPage,
  ListItem,
  TabLength,
  Leading,
  CharacterSpacing,
  TextRise,
  Font,
  FontSize,
  FillColor,
  TextScaling,
  Bookmark,
  EndList,
};

// What a backslash and the characters behind it stand for.
struct FTextToken {
  enum Kind {
    kText,    // they are printed as they are
    kEscape,  // the backslash is left out; `length` reaches to the end of the command's name
    kCommand,
  };
  static constexpr size_t kNameLength = 4;  // with the backslash and the "#" or "["
  static constexpr int32_t kFirstListNumber = 1000;
  static constexpr int32_t kDefaultBullet = 159;

  Kind kind = kText;
  size_t length = 1;
  FTextCommand command = FTextCommand::Align;
  int32_t integer = 0;  // alignment, style bits, tab length, colour, bullet, or font handle (-1 for a name)
  double number = 0;
  double distance = 0;  // between a bullet and its text
};

// `text` begins with the backslash.
FTextToken readFTextToken(std::u16string_view text);

}  // namespace Vidudi
