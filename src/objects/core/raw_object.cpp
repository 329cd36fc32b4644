/*
 * Writes imported objects back from their pieces. WriteObject sends the pieces through one
 * TokenWriter, which splits text into tokens, sets blanks where two would run together and hands
 * strings to the ObjectWriter for encryption. For a stream it also follows the dictionary, so that
 * /Length and the closing ">>" are left to WriteStream.
 */
#include "objects/core/raw_object.h"

#include <string>
#include <utility>

#include "foundation/syntax/scan.h"
#include "foundation/text/chars.h"
#include "objects/navigation/destination.h"

namespace Vidudi {
namespace {

using namespace DEDIRO;

constexpr bool isRegular(char c) {
  const auto byte = static_cast<uint8_t>(c);
  return !IsWhiteSpace(byte) && !IsDelimiter(byte);
}

// Writes the tokens of an object with no more blanks than they need. Of a stream's dictionary it leaves out
// what the stream writer adds: /Length and the end.
class TokenWriter {
 public:
  TokenWriter(ObjectWriter& writer, bool isStream) : writer_(writer), isStream_(isStream) {}

  // The blank in last_ stands only until the first token is written.
  bool IsEmpty() const { return last_ == ' '; }

  void Token(std::string_view token) {
    // Has to see dropped tokens too, since it keeps count of depth and of keys and values.
    if (!admits(token)) return;
    // Behind an empty name, a "/" alone, the next token would become the name.
    if ((isRegular(last_) || last_ == '/') && isRegular(token.front())) writer_.Out().Write(" ");
    writer_.Out().Write(token);
    last_ = token.back();
  }
  void String(std::string_view bytes) {
    // "()" stands for any string: admits only needs to know that a value comes, not its bytes.
    if (!admits("()")) return;
    writer_.WriteString(bytes);
    last_ = ')';
  }
  void Reference(uint32_t number) { Token(std::to_string(number) + " 0 R"); }
  void Text(const Bytes& text) {
    const uint8_t* const end = text.end();
    const uint8_t* p = text.begin();
    while ((p = SkipSpaceAndComments(p, end)) < end) {
      // Tells "<<" and ">>", one token each, from the "<" that opens a hex string.
      const bool isPair = p + 1 < end && p[1] == *p;
      if (*p == '(' || (*p == '<' && !isPair)) {
        // Strings are decoded and written anew, not copied, because the output may encrypt them.
        p = string(p, end);
        continue;
      }
      const uint8_t* next = p + 1;
      if (*p == '/') {
        next = SkipName(p, end);
      } else if (*p == '<' || *p == '>') {
        next += isPair;
      } else if (!IsDelimiter(*p)) {
        while (next < end && isRegular(static_cast<char>(*next))) ++next;
      }
      Token(charsOf({p, next}));
      p = next;
    }
  }

 private:
  const uint8_t* string(const uint8_t* p, const uint8_t* end) {
    TPDFString text = ParsePDFString(p, end);
    if (text.isHex) HexToBin(text.value, text.value);
    String(text.value);
    return text.next;
  }

  // Follows keys and values of a stream's dictionary.
  bool admits(std::string_view token) {
    // With "<</Length 5/Filter/X>>", "<<" sets depth 1 and expects a key. "/Length" starts the
    // dropping, "5" is dropped with it, and the key "/Filter" ends it. "/X" passes as a value, and
    // the last ">>" brings the depth to 0 and is held back. A /Length in a nested dictionary
    // stays, as keys are looked at only at depth 1.
    if (!isStream_) return true;
    if (token == ">>" || token == "]") {
      if (depth_ > 0) --depth_;
      if (depth_ == 1) keyComes_ = true;
      return depth_ > 0 && !dropping_;
    }
    const bool opens = token == "<<" || token == "[";
    if (depth_ == 1) {
      if (keyComes_ && token.front() == '/') {
        keyComes_ = false;
        dropping_ = token == "/Length";
      } else {
        // After a plain value a key is expected, but a reference has more tokens: in "12 0 R" the
        // "0" and "R" are no names, so they leave dropping_ as it is and share the fate of the
        // "12".
        keyComes_ = !opens;
      }
    }
    if (opens && ++depth_ == 1) keyComes_ = true;
    return !dropping_;
  }

  ObjectWriter& writer_;
  char last_ = ' ';
  bool isStream_;
  size_t depth_ = 0;
  bool keyComes_ = false;
  bool dropping_ = false;
};

void writeEntry(const TImportEntry& entry, ObjectWriter& writer, TokenWriter& out) {
  switch (entry.kind) {
    case TImportEntry::Reference: {
      const TImportRef* object = entry.reference;
      // An object without a number is not in the file, so nothing may refer to it.
      if (!object || !object->IsInUse() || object->GetNumber() == 0) return out.Token("null");
      return out.Reference(object->GetNumber());
    }
    case TImportEntry::Page: {
      const auto& pages = writer.pageNumbers;
      if (static_cast<int32_t>(entry.number) == CPDFDestination::kLostPage) return out.Token("null");
      // An index beyond the pages of this document is written as a plain integer.
      if (entry.number >= pages.size()) return out.Token(std::to_string(entry.number));
      return out.Reference(pages[entry.number]);
    }
    case TImportEntry::String:
      return out.String(charsOf(entry.data));
    case TImportEntry::Text:
      return out.Text(entry.data);
    // The data is no token; WriteObject passes it to WriteStream.
    case TImportEntry::Stream:
      return;
  }
}

}  // namespace

TImportEntry& TImportRef::add(TImportEntry entry) {
  entries.push_back(std::move(entry));
  // The reference holds only until the next piece is added, as the vector may move its entries.
  return entries.back();
}

void TImportRef::addData(TImportEntry::Kind kind, std::string_view data) {
  add({.kind = kind, .data = Bytes(octetsOf(data))});
}

void TImportRef::VisitParts(const PartVisitor& visit) {
  // Pieces of other kinds show their null pointer, which visitors have to accept.
  for (const TImportEntry& entry : entries) visit(entry.reference);
}

void TImportRef::WriteValue(ObjectWriter& writer) const {
  // One writer for all pieces, so that blanks are also set where two pieces meet.
  TokenWriter out(writer, false);
  for (const TImportEntry& entry : entries) writeEntry(entry, writer, out);
  if (out.IsEmpty()) out.Token("null");
}

int32_t TImportRef::WriteObject(ObjectWriter& writer) {
  writer.BeginObjRaw(GetNumber());
  const TImportEntry* stream = nullptr;
  for (const TImportEntry& entry : entries) {
    // If there are several stream pieces, the last one counts.
    if (entry.kind == TImportEntry::Stream) stream = &entry;
  }
  if (!stream) {
    WriteValue(writer);
    return writer.EndObjRaw();
  }
  TokenWriter out(writer, true);
  for (const TImportEntry& entry : entries) writeEntry(entry, writer, out);
  // Without any dictionary text, WriteStream still needs an open dictionary to complete.
  if (out.IsEmpty()) out.Token("<<");
  CStream data;
  data.SetBuffer(stream->data.data(), std::ssize(stream->data));
  return writer.WriteStream(data, {});
}

}  // namespace Vidudi
