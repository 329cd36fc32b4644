/*
 * Builds the pairs of scripts that format a text field in the viewer and attaches them. A date,
 * time or number format becomes the argument list of two calls, one for the keystroke and one for
 * the display. Before they are attached, the format calls already there are cut out of the action
 * chains of the field and its widgets, while other actions stay.
 */
#include "interactive/forms/fields/field_formats.h"

#include <algorithm>
#include <cstdio>
#include <iterator>
#include <unordered_set>

#include "foundation/syntax/scan.h"
#include "interactive/actions/action_chains.h"
#include "interactive/forms/fields/field_tree.h"

namespace Vidudi {
namespace {

// By df constant. The time formats follow; the viewer knows them by number.
constexpr std::string_view kDatePatterns[] = {
    "m/d",      "m/d/yy", "mm/dd/yy", "mm/yy",       "d-mmm",        "d-mmm-yy",       "dd-mmm-yy",
    "yy-mm-dd", "mmm-yy", "mmmm-yy",  "mmm d, yyyy", "mmmm d, yyyy", "m/d/yy h:MM tt", "m/d/yy HH:MM"};
// The df constant is the index into the table, so the table has to end exactly where the time
// formats begin.
static_assert(std::size(kDatePatterns) == df24HR_MM);

bool startsWithUnicodeEscape(std::string_view text) {
  return text.size() >= 6 && text.starts_with("\\u") &&
         std::ranges::all_of(text.substr(2, 4), [](uint8_t c) { return DEDIRO::HexDigit(c) >= 0; });
}

// As a string of JavaScript, out of which no text can break.
std::string scriptString(std::string_view text) {
  std::string result = "\"";
  for (; !text.empty(); text.remove_prefix(1)) {
    const char c = text.front();
    if (c == '"' || c == '\r' || c == '\n' || (c == '\\' && !startsWithUnicodeEscape(text))) result += '\\';
    result += c == '\r' ? 'r' : c == '\n' ? 'n' : c;
  }
  return result + '"';
}

// Letters that a WinAnsi script cannot have.
std::string escaped(std::string_view text) {
  const DEDIRO::TDualString whole(text);
  std::string result = whole.ansi();
  for (const char16_t unit : whole.unicode()) {
    char escape[8];
    std::snprintf(escape, sizeof escape, unit < 0x80 ? "%c" : "\\u%04X", unit);
    result += escape;
  }
  return result;
}

FormatScripts calls(const std::string& keystroke, const std::string& format, const std::string& arguments) {
  return {keystroke + "(" + arguments + ");", format + "(" + arguments + ");"};
}

// Behind the closing quote.
std::string_view behindString(std::string_view text) {
  // The text must begin with a quote. A backslash skips the character after it, so an escaped
  // quote does not end the string. If the closing quote is missing, nothing is left, and
  // isFormatCall says no.
  const char quote = text.front();
  size_t end = 1;
  while (end < text.size() && text[end] != quote) end += text[end] == '\\' ? 2 : 1;
  return text.substr(std::min(end + 1, text.size()));
}

// Whether the script is one call of a form function for formats, and nothing else.
bool isFormatCall(const CPDFAction& action) {
  constexpr std::string_view kFunctions[] = {"AFNumber_", "AFPercent_", "AFDate_", "AFTime_", "AFSpecial_"};
  constexpr std::string_view kBlanks = " \t\r\n";
  if (action.type != atJavaScript) return false;
  const std::string script = action.text.toAnsi();
  std::string_view rest = script;
  rest.remove_prefix(std::min(rest.find_first_not_of(kBlanks), rest.size()));
  const auto isCalled = [&](std::string_view function) { return rest.starts_with(function); };
  if (std::ranges::none_of(kFunctions, isCalled)) return false;
  rest.remove_prefix(std::min(rest.find('('), rest.size()));
  // Strings are skipped whole, so a parenthesis in a currency text does not end the call. The
  // first one outside a string does: AFDate_FormatEx("m/d"); is a format call, but with more code
  // behind it, or with a nested call among the arguments, the script is kept.
  while (!rest.empty() && rest.front() != ')') {
    const bool isString = rest.front() == '"' || rest.front() == '\'';
    rest = isString ? behindString(rest) : rest.substr(1);
  }
  return !rest.empty() && rest.find_first_not_of(";" + std::string(kBlanks), 1) == rest.npos;
}

// A viewer would run the old format too, and refuse what only the new one allows. Scripts that others share
// are copied: what follows them from now on belongs to this field alone.
void dropFormats(AnnotationState& annotations, std::vector<TEventAction>& events) {
  for (TEventAction& entry : events) {
    if (entry.event != oeOnKeyStroke && entry.event != oeOnFormat) continue;
    std::unordered_set<const CPDFAction*> seen;  // an imported chain may be a ring
    bool isShared = false;
    // `link` is the place that points at the current action, be it the event or the action before.
    // Cutting one out redirects that place and does not move on, so the next action is tested in
    // turn.
    for (CPDFAction** link = &entry.action; *link && seen.insert(*link).second;) {
      const CPDFAction& action = **link;
      // Stays set for the rest of the chain: whoever shares one action also reaches all that
      // follow it.
      isShared |= action.timesAttached > 1;
      if (isFormatCall(action)) {
        *link = action.next;
        continue;
      }
      if (isShared && action.type == atJavaScript) {
        CPDFAction& copy = annotations.AddAction(atJavaScript);
        copy.text = action.text;
        copy.next = action.next;
        *link = &copy;
      }
      link = &(*link)->next;
    }
  }
  // An event whose chain held nothing but formats is dropped altogether.
  std::erase_if(events, [](const TEventAction& entry) { return !entry.action; });
}

int32_t attachScript(AnnotationState& annotations, CPDFField& field, int32_t event, std::string_view script) {
  CPDFAction& action = annotations.AddAction(atJavaScript);
  action.text.AssignAnsi(script);
  return SetListEntryByKey(field.data.valueEvents, event, action);
}

}  // namespace

// Dates pass their pattern, times their distance from df24HR_MM as a string. With 14 patterns,
// format 13 gives "m/d/yy HH:MM" and format 14 gives "0".
std::optional<FormatScripts> dateTimeScripts(int32_t format) {
  if (format < 0 || format > df12HR_MM_SS) return std::nullopt;
  if (format < df24HR_MM)
    return calls("AFDate_KeystrokeEx", "AFDate_FormatEx", scriptString(kDatePatterns[format]));
  return calls("AFTime_Keystroke", "AFTime_Format", scriptString(std::to_string(format - df24HR_MM)));
}

// The viewer's functions go by position. Two decimals, zero for separators and negative style, and
// a leading dollar sign give 2, 0, 0, 0, "$", true. Letters are escaped before quoting, as
// scriptString leaves finished escapes alone.
FormatScripts numberScripts(const NumberFormat& format) {
  std::string arguments;
  for (const int32_t number : {format.decimals, format.separators, format.negativeStyle, 0}) {
    arguments += std::to_string(number) + ", ";
  }
  arguments += scriptString(escaped(format.currency)) + (format.currencyFirst ? ", true" : ", false");
  return calls("AFNumber_Keystroke", "AFNumber_Format", arguments);
}

// Old formats can sit on the owner or on any of its widgets, so both are searched, but the new
// ones go to the owner only. A negative code from the first script is returned at once, and the
// second is not attached.
int32_t attachFormat(AnnotationState& annotations, CPDFField& field, const FormatScripts& scripts) {
  CPDFField& owner = ownerOf(field);
  dropFormats(annotations, owner.data.valueEvents);
  for (CPDFField* widget : owner.kids) dropFormats(annotations, widget->data.valueEvents);
  const int32_t code = attachScript(annotations, owner, oeOnKeyStroke, scripts.keystroke);
  return code < 0 ? code : attachScript(annotations, owner, oeOnFormat, scripts.format);
}

}  // namespace Vidudi
