// The 8-bit texts that pass between the engine and its callers, both ways: WinAnsi or, for a text that has
// other letters too, UTF-8 behind its byte-order mark.
//
// TDualString and TPDFName take such a text as it comes: no operation has to tell the two apart.
#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "foundation/text/text.h"

namespace DEDIRO {

// The UTF-8 behind the mark; nothing for WinAnsi text.
std::optional<std::string_view> markedUTF8(std::string_view text);

// Without the mark, if there is one. For the names of files, which are UTF-8 as a rule also without it.
std::string_view withoutMark(std::string_view text);

// The 8-bit text that says the same.
std::string callerText(std::u16string_view text);
std::string callerText(const TDualString& text);

// 8-bit text, which is half the size, unless WinAnsi lacks a letter. So one text has one form, in which
// readers of a file can look it up, whoever gave it.
TDualString narrowedText(std::u16string_view text);

// What a caller's record points to: null when there is no text. It stays where it is until the text changes,
// also when the text record moves.
const void* handOut(TDualString& text);

}  // namespace DEDIRO
