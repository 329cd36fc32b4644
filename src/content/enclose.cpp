#include "content/enclose.h"

#include <algorithm>
#include <span>
#include <string_view>

#include "foundation/buffer.h"
#include "foundation/syntax/scan.h"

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
struct OpenLevels {
  Levels states;        // saved graphics states
  Levels marks;         // marked content: a hidden layer, among others
  size_t enclosed = 0;  // bytes at the start that stand between "q" and "Q" already
};

Cursor skipImageData(Cursor p, Cursor end) {
  for (; p < end; ++p) {
    if (IsWhiteSpace(*p) && IsKeyword("EI", p + 1, end)) break;
  }
  return p;
}

OpenLevels countLevels(std::span<const uint8_t> content) {
  OpenLevels levels;
  const Levels &states = levels.states, &marks = levels.marks;
  bool isEnclosed = true;
  const Cursor end = content.data() + content.size();
  for (Cursor p = SkipSpaceAndComments(content.data(), end); p < end; p = SkipSpaceAndComments(p, end)) {
    isEnclosed &= states.last > 0 || IsKeyword("q", p, end);
    if (IsKeywordEnd(*p)) {
      p = *p == '(' || *p == '/' ? SkipObject(p, end) : p + 1;
      continue;
    }
    const Cursor start = p;
    while (p < end && !IsKeywordEnd(*p)) ++p;
    const std::string_view word(reinterpret_cast<const char*>(start), static_cast<size_t>(p - start));
    if (word == "q") levels.states.Open();
    if (word == "Q") levels.states.Close();
    if (word == "BMC" || word == "BDC") levels.marks.Open();
    if (word == "EMC") levels.marks.Close();
    if (word == "ID") p = skipImageData(p, end);
    if (isEnclosed && states.last == 0 && marks.last == 0 && marks.lowest == 0) {
      const Cursor next = SkipSpaceAndComments(p, end);
      if (IsWhiteSpace(next[-1])) levels.enclosed = static_cast<size_t>(next - content.data());
    }
  }
  return levels;
}

void writeTimes(CStream& content, std::string_view text, int64_t times) {
  for (; times > 0; --times) content.Write(text);
}

}  // namespace

int32_t encloseFrom(CStream& content, size_t start) {
  const auto [states, marks, enclosed] = countLevels(content.Contents().subspan(start));
  start += enclosed;
  const Bytes rest(content.Contents().subspan(start));
  content.SetMemPos(static_cast<int64_t>(start));
  if (rest.empty()) return content.GetError();
  const int64_t saves = 1 - states.lowest;
  writeTimes(content, "q\n", saves);
  writeTimes(content, "/Span BMC\n", -marks.lowest);
  content.Write(rest.data(), std::ssize(rest));
  if (rest[rest.size() - 1] != '\n') content.Write("\n");
  writeTimes(content, "EMC\n", marks.last - marks.lowest);
  writeTimes(content, "Q\n", saves + states.last);
  return content.GetError();
}

}  // namespace Vidudi
