// Value, Dict and Array: how every reader of the import sees the objects of a PDF file.
//
// A Value is a place in the text of the input. References are followed before a reader gets it and strings
// are decrypted when they are read, so a reader asks only for what it wants:
//
//   const Dict font = resources["/Font"]["/F1"].AsDict();   // empty if a step on the way is missing
//   if (font["/Subtype"].IsName("/Type3")) ...
//   font["/FirstChar"].Get(firstChar);                      // unchanged unless a number stands there
//   for (const Value& width : font["/Widths"].AsArray()) ...
//   for (const auto& [name, glyph] : font["/CharProcs"].AsDict()) ...
//
// What is absent, the keyword null and a reference to an object that the file does not have are all the null
// value, which tests false. No getter throws, except under a CopyLimit. Keys and names are written with their
// "/". All three classes point into their file and may be copied and kept as long as that lives.
// import/file/streams.h reads the data of streams.
#pragma once

#include <array>
#include <cstdint>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <type_traits>
#include <unordered_map>
#include <vector>

#include "foundation/math/color.h"
#include "foundation/math/matrix.h"
#include "foundation/text/text.h"
#include "import/file/copy_limit.h"
#include "objects/core/pdf_name.h"

namespace Vidudi {

class Array;
class Dict;
class ObjectFile;

struct TObjRef {
  uint32_t number = 0;
  uint32_t generation = 0;
};

// The indirect object in whose text a value stands.
struct Holder {
  const ObjectFile* file = nullptr;
  const uint8_t* end = nullptr;  // of the text
  TObjRef key = {};              // that decrypts its strings and its stream; number 0: they are in the clear
};

struct DeviceColor {
  DEDIRO::EColorSpace space;
  uint32_t packed;
};

class Value {
 public:
  enum class Type : uint8_t { Null, Bool, Number, Name, String, Array, Dict };

  Value() = default;
  // The value whose text begins at p. `number` is that of the indirect object whose whole body it is.
  Value(const Holder& holder, const uint8_t* p, uint32_t number = 0);
  // The same where "N G R" may stand at p.
  static Value Resolve(const Holder& holder, const uint8_t* p);

  Type GetType() const { return type_; }
  explicit operator bool() const { return type_ != Type::Null; }
  bool IsBool() const { return type_ == Type::Bool; }
  bool IsNumber() const { return type_ == Type::Number; }
  bool IsName() const { return type_ == Type::Name; }
  bool IsString() const { return type_ == Type::String; }
  bool IsArray() const { return type_ == Type::Array; }
  bool IsDict() const { return type_ == Type::Dict; }  // also that of a stream

  // Not 0 for a value that is an indirect object by itself, even if the file lacks that object.
  uint32_t ObjectNumber() const { return number_; }
  bool IsMissingObject() const { return number_ != 0 && !text_; }

  bool IsTrue() const { return IsBool() && *text_ == 't'; }
  bool IsFalse() const { return IsBool() && *text_ == 'f'; }

  std::optional<double> Real() const;
  std::optional<int32_t> Int() const;    // without the fraction
  std::optional<uint32_t> UInt() const;  // none for a negative number

  bool IsName(std::string_view name) const;
  // The place of this name in the table; -1 for another name and for what is no name.
  int32_t NameIndex(std::span<const std::string_view> names) const;
  TPDFName Name() const;               // with its escapes undone; empty for what is no name
  std::string_view NameToken() const;  // as it stands in the file

  // All three are empty for what is no string.
  std::string String() const;            // the bytes
  DEDIRO::TDualString Text() const;      // UTF-16 or raw PDFDocEncoding: written again as it was read
  DEDIRO::TDualString AnsiText() const;  // WinAnsi in place of PDFDocEncoding, UTF-16 where that falls short

  // Empty for a value of another type.
  Dict AsDict() const;
  Array AsArray() const;
  // One entry of a dictionary. To read several, take AsDict().
  Value operator[](std::string_view key) const;

  // The numbers with which an array begins, at most so many.
  template <class Number = double>
  std::vector<Number> Numbers(size_t most = SIZE_MAX) const;
  std::optional<std::array<double, 4>> Rect() const;  // the corners in the order in which they are written
  std::optional<std::array<double, 4>> OrderedRect() const;  // left, bottom, right, top
  std::optional<DEDIRO::Matrix> Matrix() const;
  std::optional<DeviceColor> Color() const;  // an array of one, three or four components
  std::optional<uint32_t> RGBColor() const;  // of any array; components that it lacks are 0
  // A string, or an array of strings.
  std::vector<DEDIRO::TDualString> Texts() const;

  // Stores the value if it is of the target's kind, and tells whether it was.
  bool Get(bool& target) const;
  bool Get(int32_t& target) const;
  bool Get(uint32_t& target) const;
  bool Get(float& target) const;
  bool Get(double& target) const;
  bool Get(TPDFName& target) const;
  bool Get(std::string& target) const;          // the bytes of a string
  bool Get(DEDIRO::TDualString& target) const;  // as Text()
  bool Get(std::array<double, 4>& target) const;
  bool Get(DEDIRO::Matrix& target) const;
  bool Get(std::vector<float>& target) const;
  bool Get(std::vector<double>& target) const;
  template <class T>
  bool Get(std::optional<T>& target) const {
    T value{};
    if (!Get(value)) return false;
    target = std::move(value);
    return true;
  }

  // The text of the value as the file has it, its strings encrypted.
  std::string_view Source() const;
  const Holder& GetHolder() const { return holder_; }
  // The same for all Values of one place in the file, and for no others.
  const void* Identity() const { return text_; }

  // Before and after reading what may be large, for the file's CopyLimit.
  void ChargeCopy() const;
  void NoteCopy(size_t size) const;

 private:
  friend class Array;
  friend class Dict;

  Holder holder_;
  const uint8_t* text_ = nullptr;
  uint32_t number_ = 0;
  Type type_ = Type::Null;
};

// Steps through the places of an Array or a Dict; each item is looked up when the loop reaches it.
template <class Container, auto at>
struct ItemIterator {
  const Container* container;
  size_t index;

  auto operator*() const { return (container->*at)(index); }
  void operator++() { ++index; }
  bool operator==(const ItemIterator&) const = default;
};

class Array {
 public:
  using Places = std::vector<const uint8_t*>;

  Array() = default;
  explicit Array(const Value& value);
  // The items with which it begins, at most so many. The file does not remember these.
  Array(const Value& value, size_t most) : holder_(value.GetHolder()) { scan(value, most); }

  size_t size() const { return places().size(); }
  bool empty() const { return places().empty(); }
  Value operator[](size_t index) const;  // null behind the last item

  using Iterator = ItemIterator < Array, &Array::operator[]>;
  Iterator begin() const { return {this, 0}; }
  Iterator end() const { return {this, size()}; }

 private:
  const Places& places() const { return known_ ? *known_ : own_; }
  const uint8_t* scan(const Value& value, size_t most);  // returns where it stopped

  Holder holder_;
  Places own_;
  const Places* known_ = nullptr;  // of a large array: the file has them
};

class Dict {
 public:
  struct Entry {
    std::string_view key;  // a name token: only what must be escaped is
    Value value;           // may be null
  };
  struct Place {
    std::string_view key;
    const uint8_t* value;
  };
  struct Places {
    std::vector<Place> entries;
    const uint8_t* textEnd = nullptr;
    bool hasEscapedKeys = false;
    std::unordered_map<std::string_view, const uint8_t*> byKey;  // of a large dictionary
  };

  Dict() = default;
  explicit Dict(const Value& value);

  // Whether the value was a dictionary, even an empty one.
  explicit operator bool() const { return self_.IsDict(); }
  const Value& Self() const { return self_; }
  uint32_t ObjectNumber() const { return self_.ObjectNumber(); }

  // Of a key that occurs twice the last one counts.
  Value operator[](std::string_view key) const;
  bool Has(std::string_view key) const { return static_cast<bool>((*this)[key]); }

  bool IsStream() const { return StreamKeywordEnd() != nullptr; }
  // Behind the keyword "stream"; null without one.
  const uint8_t* StreamKeywordEnd() const;

  size_t size() const { return places().entries.size(); }
  bool empty() const { return places().entries.empty(); }
  Entry At(size_t index) const;
  std::string_view KeyAt(size_t index) const { return places().entries[index].key; }

  // Before all entries are copied, for the file's CopyLimit.
  void ChargeCopy(size_t entrySize = CopyLimit::kItemSize) const;

  using Iterator = ItemIterator<Dict, &Dict::At>;
  Iterator begin() const { return {this, 0}; }
  Iterator end() const { return {this, size()}; }

 private:
  const Places& places() const { return known_ ? *known_ : own_; }
  void scan();

  Value self_;
  Places own_;
  const Places* known_ = nullptr;  // of a large dictionary: the file has them
};

// Where the parts of large values stand that are looked at often. Thousands of others may refer to one, and
// each look would scan it anew.
struct KnownPlaces {
  template <class Places>
  struct Scanned {
    const uint8_t* end;  // of the object; a damaged file may have the same text in two
    Places places;
  };
  std::unordered_map<const void*, Scanned<Array::Places>> arrays;  // both by Value::Identity()
  std::unordered_map<const void*, Scanned<Dict::Places>> dicts;
  std::unordered_map<const void*, uint32_t> looks;  // at those that are not here yet
  size_t room = 256 << 20;                          // bytes that they may still take
};

template <class Number>
std::vector<Number> Value::Numbers(size_t most) const {
  std::vector<Number> numbers;
  for (const Value& item : most == SIZE_MAX ? AsArray() : Array(*this, most)) {
    Number number{};
    if (!item.Get(number)) break;
    numbers.push_back(number);
  }
  return numbers;
}

// For an entry that is one item or an array of them. Null is passed over.
template <class Visit>
void forEachItem(const Value& value, Visit visit) {
  if (value && !value.IsArray()) visit(value);
  for (const Value& item : value.AsArray()) {
    if (item) visit(item);
  }
}

// A name token, such as the key of an entry, with its escapes undone.
TPDFName nameOfToken(std::string_view token);

// The bytes of a text string: UTF-16 behind a byte-order mark, otherwise raw PDFDocEncoding.
DEDIRO::TDualString decodeTextString(std::string bytes);

// A colour component of 0 to 1 as a byte; what lies outside is cut off.
uint8_t colorByte(double component);

// "N G R" at p; `next` receives the position behind it.
std::optional<TObjRef> parseObjRef(const uint8_t* p, const uint8_t* end, const uint8_t*& next);

}  // namespace Vidudi
