#include "content/enclose.h"

#include <algorithm>
#include <span>
#include <string>
#include <string_view>

#include "content/inline_data.h"
#include "foundation/buffer.h"
#include "foundation/syntax/scan.h"
#include "foundation/text/chars.h"

namespace Vidudi {
namespace {

using namespace DEDIRO;
using Cursor = const uint8_t*;

// How deep the brackets of one kind, such as "q" and "Q", are nested: 0 at the start of the content.
struct Levels {
  void Open() { ++last; }
  void Close() { lowest = std::min(lowest, --last); }

  int64_t lowest = 0;
  int64_t last = 0;
};

// The arrays, dictionaries and strings that a content has begun and not ended, as one that was cut off does.
class OpenObjects {
 public:
  // From a delimiter to behind it, or behind the whole name or string.
  Cursor Pass(Cursor p, Cursor end) {
    const bool isPair = end - p > 1 && p[1] == *p;
    if (*p == '/') return SkipName(p, end);
    if (*p == '(' || (*p == '<' && !isPair)) return passString(p, end);
    if (*p == '[') closers_ += ']';
    if (*p == '<') closers_ += ">>";
    if (*p == ']' && closers_.ends_with("]")) closers_.pop_back();
    if (*p == '>' && closers_.ends_with(">")) closers_.pop_back();
    return p + (*p == '<' ? 2 : 1);
  }
  std::string Closers() const { return {closers_.rbegin(), closers_.rend()}; }

 private:
  Cursor passString(Cursor p, Cursor end) {
    const Cursor behind = SkipString(p, end);
    if (behind < end) return behind;
    if (*p == '(') {
      closers_.append(openParentheses(p, end), ')');
    } else if (end[-1] != '>') {
      closers_ += '>';
    }
    return end;
  }

  static size_t openParentheses(Cursor p, Cursor end) {
    size_t depth = 0;
    for (; p < end; ++p) {
      if (*p == '(') ++depth;
      if (*p == ')') --depth;
      if (*p == '\\' && end - p > 1) ++p;
    }
    return depth;
  }

  std::string closers_;  // the innermost last
};

struct ContentEnd {
  Levels states;        // saved graphics states
  Levels marks;         // marked content: a hidden layer, among others
  size_t enclosed = 0;  // bytes at the start that stand between "q" and "Q" already
  size_t size = 0;      // without an image whose data is cut off
  std::string closing;  // ends the objects, the path and the text object that are left open
};

bool leavesPathOpen(std::string_view lastOperator) {
  constexpr std::string_view kPathOperators[] = {"m", "l", "c", "v", "y", "h", "re", "W", "W*"};
  return std::ranges::count(kPathOperators, lastOperator) > 0;
}

ContentEnd readToEnd(std::span<const uint8_t> content) {
  ContentEnd result;
  const Levels &states = result.states, &marks = result.marks;
  OpenObjects objects;
  std::string_view word;
  Cursor imageStart = nullptr;
  bool isEnclosed = true, isInText = false;
  const Cursor end = content.data() + content.size();
  ImageEnds imageEnds(content.size());
  for (Cursor p = SkipSpaceAndComments(content.data(), end); p < end; p = SkipSpaceAndComments(p, end)) {
    isEnclosed = isEnclosed && (states.last > 0 || IsKeyword("q", p, end));
    if (IsKeywordEnd(*p)) {
      p = objects.Pass(p, end);
      continue;
    }
    const Cursor start = p;
    while (p < end && !IsKeywordEnd(*p)) ++p;
    if (*start <= '9') continue;  // a number, as most words are
    word = charsOf({start, p});
    // Keys of the image, or what is dropped with it.
    if (imageStart && word != "ID" && word != "EI") continue;
    if (word == "q") result.states.Open();
    if (word == "Q") result.states.Close();
    if (word == "BMC" || word == "BDC") result.marks.Open();
    if (word == "EMC") result.marks.Close();
    if (word == "BT") isInText = true;
    if (word == "ET") isInText = false;
    if (word == "BI") imageStart = start;
    if (word == "EI") imageStart = nullptr;
    if (word == "ID") p += imageEnds.Find({p, end}, {imageStart ? imageStart : start, start});
    if (isEnclosed && states.last == 0 && marks.last == 0 && marks.lowest == 0) {
      const Cursor next = SkipSpaceAndComments(p, end);
      if (IsWhiteSpace(next[-1])) result.enclosed = static_cast<size_t>(next - content.data());
    }
  }
  result.size = static_cast<size_t>((imageStart ? imageStart : end) - content.data());
  if (const std::string closers = objects.Closers(); !closers.empty() && !imageStart) {
    result.closing = closers + '\n';
  }
  if (leavesPathOpen(word)) result.closing += "n\n";
  if (isInText) result.closing += "ET\n";
  return result;
}

void writeTimes(CStream& content, std::string_view text, int64_t times) {
  for (; times > 0; --times) content.Write(text);
}

void endLine(CStream& content) {
  const std::span<const uint8_t> written = content.Contents();
  if (!written.empty() && written.back() != '\n') content.Write("\n");
}

}  // namespace

int32_t closeFrom(CStream& content, size_t start) {
  const ContentEnd end = readToEnd(content.Contents().subspan(start));
  content.Truncate(static_cast<int64_t>(start + end.size));
  content.SetMemPos(content.GetMemSize());
  if (!end.closing.empty()) endLine(content);
  content.Write(end.closing);
  return content.GetError();
}

int32_t encloseFrom(CStream& content, size_t start) {
  const auto [states, marks, enclosed, size, closing] = readToEnd(content.Contents().subspan(start));
  start += enclosed;
  const Bytes rest(content.Contents().subspan(start, size - enclosed));
  if (rest.empty() && closing.empty()) return content.GetError();
  constexpr int64_t kUsualRoom = 32;  // enough for most contents, whose buffer need not grow in large steps
  content.Reserve(content.GetMemSize() + kUsualRoom);  // if that fails, the writes below tell
  content.Truncate(static_cast<int64_t>(start));
  content.SetMemPos(static_cast<int64_t>(start));
  const int64_t saves = 1 - states.lowest;
  writeTimes(content, "q\n", saves);
  writeTimes(content, "/Span BMC\n", -marks.lowest);
  content.Write(rest.data(), std::ssize(rest));
  endLine(content);
  content.Write(closing);
  writeTimes(content, "EMC\n", marks.last - marks.lowest);
  writeTimes(content, "Q\n", saves + states.last);
  return content.GetError();
}

}  // namespace Vidudi
