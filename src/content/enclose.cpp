#include "content/enclose.h"

#include <algorithm>
#include <span>

#include "foundation/buffer.h"
#include "foundation/syntax/scan.h"

namespace Vidudi {
namespace {

using namespace DEDIRO;
using Cursor = const uint8_t*;

// Of saved graphics states, counted from the start of the content.
struct Levels {
  int64_t lowest = 0;
  int64_t last = 0;
};

Cursor skipImageData(Cursor p, Cursor end) {
  for (; p < end; ++p) {
    if (IsWhiteSpace(*p) && IsKeyword("EI", p + 1, end)) break;
  }
  return p;
}

Levels countLevels(std::span<const uint8_t> content) {
  Levels levels;
  const Cursor end = content.data() + content.size();
  for (Cursor p = SkipSpaceAndComments(content.data(), end); p < end; p = SkipSpaceAndComments(p, end)) {
    if (IsKeywordEnd(*p)) {
      p = *p == '(' || *p == '/' ? SkipObject(p, end) : p + 1;
      continue;
    }
    const Cursor word = p;
    while (p < end && !IsKeywordEnd(*p)) ++p;
    if (p - word == 1 && *word == 'q') ++levels.last;
    if (p - word == 1 && *word == 'Q') levels.lowest = std::min(levels.lowest, --levels.last);
    if (*word == 'I' && IsKeyword("ID", word, end)) p = skipImageData(p, end);
  }
  return levels;
}

}  // namespace

int32_t encloseFrom(CStream& content, size_t start) {
  const Bytes rest(content.Contents().subspan(start));
  if (rest.empty()) return 0;
  const Levels levels = countLevels(rest);
  const int64_t saves = 1 - levels.lowest;
  content.SetMemPos(static_cast<int64_t>(start));
  for (int64_t i = 0; i < saves; ++i) content.Write("q\n");
  content.Write(rest.data(), std::ssize(rest));
  if (rest[rest.size() - 1] != '\n') content.Write("\n");
  for (int64_t i = 0; i < saves + levels.last; ++i) content.Write("Q\n");
  return content.GetError();
}

}  // namespace Vidudi
