/*
 * Replaces bytes of a content stream in place and puts its position back, so that offsets behind
 * the range still hold.
 */
#include "interpreter/parser/repairs.h"

#include <string>

#include "foundation/errors.h"

namespace Vidudi {

void overwrite(DEDIRO::CStream& content, ByteRange range, std::string_view text, char filler) {
  // A text longer than the range is cut, so the bytes behind it stay untouched.
  std::string bytes(text);
  bytes.resize(range.size(), filler);
  // Written through the stream, which first copies memory that is only borrowed.
  const int64_t position = content.GetMemPos();
  content.SetMemPos(static_cast<int64_t>(range.start));
  content.Write(bytes);
  content.SetMemPos(position);
  if (content.GetError() < 0) throw DEDIRO::CDrvException(content.GetError());
}

void commentOut(DEDIRO::CStream& content, ByteRange range) {
  std::string comment(ContentTokenizer(content.Contents()).Text(range));
  // "ab\ncd" is blanked, since a comment would end at the line break; "/P gs" becomes "%P g" and a
  // line feed, which keeps the comment from swallowing what follows.
  if (comment.size() < 2 || comment.find_first_of("\r\n") < comment.find_last_not_of("\r\n \t")) {
    return overwrite(content, range, "");
  }
  comment.front() = '%';
  comment.back() = '\n';
  overwrite(content, range, comment);
}

}  // namespace Vidudi
