/*
 * Moves through PDF and PostScript text without building objects: functions take a position and
 * the end of the range and return the position behind what they passed, or tell where a keyword or
 * key stands. Small helpers skip strings and comments, and skipBrackets combines them, so that a
 * bracket inside a string or comment does not count. KeyWalker uses the same helpers to stay on
 * the top level of one dictionary. A string or bracket that is not closed ends the skip at the end
 * of the range. The helpers read at p without a null check, so the exported functions test the
 * range before calling them.
 */
#include <array>
#include <cstring>

#include "foundation/syntax/scan.h"
#include "foundation/text/chars.h"

namespace DEDIRO {
namespace {

using Cursor = const uint8_t*;

bool isEmpty(Cursor p, Cursor end) { return !p || !end || p >= end; }

bool startsWith(std::string_view text, Cursor p, Cursor end) {
  // The length is compared first, so memcmp stays within the range.
  return static_cast<size_t>(end - p) >= text.size() && std::memcmp(p, text.data(), text.size()) == 0;
}

// Behind the comment lines and the white space between and after them; p stands at "%".
Cursor skipComments(Cursor p, Cursor end) {
  while (p < end && *p == '%') {
    while (p < end && *p != '\r' && *p != '\n') ++p;
    while (p < end && IsWhiteSpace(*p)) ++p;
  }
  return p;
}

Cursor find(char c, Cursor p, Cursor end) {
  return static_cast<Cursor>(std::memchr(p, c, static_cast<size_t>(end - p)));
}

Cursor skipLiteralString(Cursor p, Cursor end) {
  // Most strings have neither escapes nor parentheses in them.
  const Cursor close = find(')', p, end);
  // The first ")" closes the string only if no backslash and no second "(" stands before it. In
  // "(a(b)c)" it belongs to the inner pair, and the loop below has to count.
  if (close && !find('\\', p, close) && !find('(', p + 1, close)) return close + 1;
  size_t depth = 0;
  for (; p < end; ++p) {
    if (*p == '\\') {
      // The byte behind a backslash is stepped over, so an escaped parenthesis does not change the
      // depth.
      if (++p == end) return end;
    } else if (*p == '(') {
      ++depth;
    } else if (*p == ')' && --depth == 0) {
      return p + 1;
    }
  }
  return end;
}

Cursor skipHexString(Cursor p, Cursor end) {
  const Cursor close = find('>', p, end);
  return close ? close + 1 : end;
}

// The brackets that are open. A closing one counts only when it fits the innermost.
class BracketStack {
 public:
  bool push(uint8_t open) {
    if (depth_ == open_.size()) return false;
    open_[depth_++] = open;
    return true;
  }
  void close(uint8_t open) {
    // Needs an open bracket. skipBrackets begins at an opening one and returns once the last is
    // closed, so the stack is not empty here. In "[<<]>>]" the first "]" does not fit "<" and is
    // ignored.
    if (open_[depth_ - 1] == open) --depth_;
  }
  bool empty() const { return depth_ == 0; }

 private:
  std::array<uint8_t, 4096> open_;
  size_t depth_ = 0;
};

// From an opening bracket, or a "<" of either kind, to behind the one that closes it. Braces are brackets in
// PostScript text only. Nesting that no real file has ends the skip at the end of the range.
Cursor skipBrackets(Cursor p, Cursor end, bool postScript) {
  BracketStack open;
  while (p < end) {
    const uint8_t c = *p;
    const bool isPair = p + 1 < end && p[1] == c;
    // A single "<" starts a hex string, a double one a dictionary. With nothing open the string is
    // the whole object, and the skip ends behind it.
    if (c == '(' || (c == '<' && !isPair)) {
      p = c == '(' ? skipLiteralString(p, end) : skipHexString(p, end);
      if (open.empty()) return p;
      continue;
    }
    if (c == '%') {
      p = skipComments(p, end);
      continue;
    }
    const bool brace = postScript && (c == '{' || c == '}');
    if (c == '[' || c == '<' || (brace && c == '{')) {
      // A full stack gives up at the end of the range.
      if (!open.push(c)) return end;
    } else if (c == ']' || (c == '>' && isPair) || brace) {
      // An opening brace was taken by the branch above, so a brace that gets here is "}".
      open.close(c == ']' ? '[' : c == '>' ? '<' : '{');
      if (open.empty()) return p + (c == '>' ? 2 : 1);
    }
    // Both bytes of "<<" or ">>" are passed together, or the second could pair up with the byte
    // behind it. In "[[" each bracket counts for itself.
    p += isPair && (c == '<' || c == '>') ? 2 : 1;
  }
  return end;
}

// Steps through the top level of a dictionary, key by key.
class KeyWalker {
 public:
  KeyWalker(Cursor p, Cursor end) : p_(p), end_(end) {}

  // The next key with its "/"; value() is then the position behind it. False behind the last key.
  bool next(std::string_view& key) {
    while (p_ < end_) {
      switch (*p_) {
        case '%':
          p_ = skipComments(p_, end_);
          break;
        case '(':
          p_ = skipLiteralString(p_, end_);
          break;
        case '[':
          p_ = skipBrackets(p_, end_, false);
          break;
        case '<':
          // depth_ counts single "<" bytes, so the "<<" of the dictionary itself brings it to 2.
          // Whatever opens after that is a value, a nested dictionary or a hex string, and is
          // skipped whole.
          if (depth_ >= 2) {
            p_ = skipBrackets(p_, end_, false);
          } else {
            ++depth_;
            ++p_;
          }
          break;
        case '>':
          // The closing ">>" takes the depth from 2 to 0 in two steps, and the second ends the
          // walk.
          if (--depth_ <= 0) return false;
          ++p_;
          break;
        case '/': {
          const Cursor start = p_;
          p_ = value_ = SkipName(p_, end_);
          // The key is a view into the range and lives no longer than the range does.
          key = charsOf({start, value_});
          // A name value must not be taken for the next key.
          p_ = SkipSpaceAndComments(p_, end_);
          // In "/Type /Page /Count 3" this passes "/Page", so the next key is "/Count".
          if (p_ < end_ && *p_ == '/') p_ = SkipName(p_, end_);
          return true;
        }
        default:
          ++p_;
      }
    }
    return false;
  }
  Cursor value() const { return value_; }

 private:
  Cursor p_;
  Cursor end_;
  Cursor value_ = nullptr;
  int depth_ = 0;
};

}  // namespace

bool IsKeyword(std::string_view keyword, const uint8_t* p, const uint8_t* end) {
  if (isEmpty(p, end) || !startsWith(keyword, p, end)) return false;
  p += keyword.size();
  // Something must end the keyword, or it would also match the start of a longer word.
  return p == end || IsKeywordEnd(*p);
}

// Tests the table from both ends towards the middle, in the order 0, 3, 1, 2 for four entries. The
// table need not be sorted, but of two equal entries the later one may be returned.
int32_t FindKeyword(std::span<const std::string_view> table, const uint8_t* p, const uint8_t* end) {
  if (isEmpty(p, end)) return -1;
  for (size_t first = 0, last = table.size(); first < last; ++first) {
    if (IsKeyword(table[first], p, end)) return static_cast<int32_t>(first);
    if (--last > first && IsKeyword(table[last], p, end)) return static_cast<int32_t>(last);
  }
  return -1;
}

int32_t MatchKeyword(std::span<const std::string_view> table, const uint8_t*& p, const uint8_t* end) {
  if (isEmpty(p, end)) return -1;
  const int32_t index = FindKeyword(table, p, end);
  // After a hit p stands at what follows the keyword and its white space. After a miss the name
  // and the object behind it are passed, though of a number SkipObject takes just one byte.
  p = index < 0 ? SkipNameObject(p, end) : SkipWhiteSpace(p + table[static_cast<size_t>(index)].size(), end);
  return index;
}

const uint8_t* FindToken(std::string_view keyword, const uint8_t* p, const uint8_t* end) {
  if (isEmpty(p, end) || keyword.empty()) return nullptr;
  while (p < end) {
    // Tested before the skips, so a keyword that itself begins with "%" or "(" can match where p
    // stands. The result lies behind the keyword.
    if (*p == static_cast<uint8_t>(keyword[0]) && IsKeyword(keyword, p, end)) return p + keyword.size();
    if (*p == '(') {
      p = skipLiteralString(p, end);
    } else if (*p == '%') {
      p = skipComments(p, end);
    } else {
      ++p;
    }
  }
  return nullptr;
}

// Searches from end down to start and returns the position behind the last match outside arrays
// and dictionaries. Going backwards, "]" and ">>" open a level and "[" and "<<" close it: in
// "/Length 5 <</Length 9>>" the first "/Length" is found. More than 20 levels give null.
const uint8_t* FindKeywordBack(std::string_view keyword, const uint8_t* end, const uint8_t* start) {
  if (isEmpty(start, end) || keyword.empty()) return nullptr;
  constexpr size_t kMaxLevels = 20;
  std::array<uint8_t, kMaxLevels> open;
  size_t depth = 0;
  for (Cursor p = end; p > start;) {
    --p;
    const bool escaped = p > start && p[-1] == '\\';
    const bool isDouble = p > start && p[-1] == *p;
    const uint8_t c = *p;
    if (!escaped && (c == ']' || (c == '>' && isDouble))) {
      if (depth == kMaxLevels) return nullptr;
      open[depth++] = c;
      // Steps onto the other half of the pair, so that it is not read as part of another one.
      if (c == '>') --p;
    } else if (!escaped && depth > 0 && (c == '[' || (c == '<' && isDouble))) {
      if (open[depth - 1] == (c == '[' ? ']' : '>')) --depth;
      if (c == '<') --p;
    } else if (depth == 0 && c == static_cast<uint8_t>(keyword[0])) {
      if (IsKeyword(keyword, p, end)) return p + keyword.size();
    }
  }
  return nullptr;
}

const uint8_t* SkipWhiteSpace(const uint8_t* p, const uint8_t* end) {
  while (p < end && IsWhiteSpace(*p)) ++p;
  return p;
}

const uint8_t* SkipSpaceAndComments(const uint8_t* p, const uint8_t* end) {
  // skipComments leaves p alone when no "%" stands there, and takes the white space behind each
  // comment itself.
  return skipComments(SkipWhiteSpace(p, end), end);
}

const uint8_t* SkipName(const uint8_t* p, const uint8_t* end) {
  if (p < end && *p == '/') ++p;
  while (p < end && !IsKeywordEnd(*p)) ++p;
  return p;
}

const uint8_t* SkipString(const uint8_t* p, const uint8_t* end) {
  if (isEmpty(p, end)) return p;
  return *p == '(' ? skipLiteralString(p, end) : *p == '<' ? skipHexString(p, end) : p;
}

const uint8_t* SkipArray(const uint8_t* p, const uint8_t* end) {
  return !isEmpty(p, end) && *p == '[' ? skipBrackets(p, end, false) : p;
}

const uint8_t* SkipDict(const uint8_t* p, const uint8_t* end) {
  // A hex string passes here too, since skipBrackets tells "<" from "<<".
  return !isEmpty(p, end) && *p == '<' ? skipBrackets(p, end, false) : p;
}

const uint8_t* SkipObject(const uint8_t* p, const uint8_t* end) {
  if (isEmpty(p, end)) return p;
  switch (*p) {
    case '(':
      return skipLiteralString(p, end);
    case '/':
      return SkipName(p, end);
    case '<':
    case '[':
      return skipBrackets(p, end, false);
    default:
      // A number or keyword is not passed whole; one byte at least moves a calling loop on.
      return p + 1;
  }
}

const uint8_t* SkipNameObject(const uint8_t* p, const uint8_t* end) {
  if (isEmpty(p, end)) return p;
  if (*p == '/') p = SkipName(p, end);
  return SkipObject(SkipWhiteSpace(p, end), end);
}

void SkipNameAndValue(const uint8_t*& p, const uint8_t* end) {
  if (isEmpty(p, end)) return;
  if (*p == '/') p = SkipName(p, end);
  p = SkipSpaceAndComments(p, end);
  // Other values, such as numbers, leave p standing in front of them.
  if (p == end) return;
  if (*p == '(' || *p == '/') {
    p = SkipObject(p, end);
  } else if (*p == '<' || *p == '[' || *p == '{') {
    p = skipBrackets(p, end, true);
  }
}

const uint8_t* SkipPSArray(const uint8_t* p, const uint8_t* end) {
  return !isEmpty(p, end) && (*p == '[' || *p == '{') ? skipBrackets(p, end, true) : p;
}

// The key is given with its "/". The first of equal keys wins, keys of nested dictionaries do not
// count, and the result still has the white space before the value.
const uint8_t* FindDictValue(std::string_view key, const uint8_t* p, const uint8_t* end) {
  if (isEmpty(p, end)) return nullptr;
  KeyWalker keys(p, end);
  for (std::string_view found; keys.next(found);) {
    if (found == key) return keys.value();
  }
  return nullptr;
}

}  // namespace DEDIRO
