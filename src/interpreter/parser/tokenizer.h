// ContentTokenizer: a place in the bytes of a content stream, and the operands that can be read there.
//
// It borrows the bytes and knows no PDF objects. Places are offsets, so that reading can go on after the
// bytes have moved (Rebind). Every read takes the white space behind it along.
#pragma once

#include <algorithm>
#include <cstddef>
#include <cstdint>
#include <span>
#include <string>
#include <string_view>

#include "foundation/syntax/scan.h"

namespace Vidudi {

// The bytes from `start` up to `end` of a content stream.
struct ByteRange {
  size_t start = 0;
  size_t end = 0;
  size_t size() const { return end - start; }
};

constexpr bool startsNumber(uint8_t c) { return DEDIRO::IsDigit(c) || c == '-' || c == '.' || c == '+'; }
// The white space that PDF allows between tokens, but for the rare form feed and zero.
constexpr bool isPlainSpace(uint8_t c) { return c == ' ' || c == '\n' || c == '\r' || c == '\t'; }

class ContentTokenizer {
 public:
  explicit ContentTokenizer(std::span<const uint8_t> content, size_t offset = 0)
      : content_(content), offset_(std::min(offset, content.size())) {}

  void Rebind(std::span<const uint8_t> content) { *this = ContentTokenizer(content, offset_); }

  size_t Offset() const { return offset_; }
  size_t Size() const { return content_.size(); }
  bool AtEnd() const { return offset_ == content_.size(); }
  // 0 behind the end.
  uint8_t Peek(size_t ahead = 0) const {
    return ahead < content_.size() - offset_ ? content_[offset_ + ahead] : uint8_t{0};
  }
  std::span<const uint8_t> Rest() const { return content_.subspan(offset_); }
  std::string_view Text(ByteRange range) const;

  void MoveTo(size_t offset) { offset_ = std::min(offset, content_.size()); }
  void Advance(size_t count) { offset_ += std::min(count, content_.size() - offset_); }
  void SkipWhiteSpace() {
    while (!AtEnd() && DEDIRO::IsWhiteSpace(content_[offset_])) ++offset_;
  }
  void SkipSpaceAndComments();
  // Takes the byte if it is the next one.
  bool Accept(uint8_t byte);
  // A string, name, array or dictionary as a whole; else a number or a keyword.
  void SkipValue();

  // A sign without digits is 0.
  double ReadNumber();
  // A name with its "/", or a keyword; not decoded. At any other delimiter that one byte.
  ByteRange ReadWord();
  // Appends the bytes of the string at "(" or "<". Returns the place behind its closing character.
  size_t ReadString(std::string& bytes);

 private:
  const uint8_t* here() const { return content_.data() + offset_; }
  const uint8_t* end() const { return content_.data() + content_.size(); }
  void moveTo(const uint8_t* place) { offset_ = static_cast<size_t>(place - content_.data()); }
  void readLiteralString(std::string& bytes);
  void readHexString(std::string& bytes);

  std::span<const uint8_t> content_;
  size_t offset_;
};

}  // namespace Vidudi
