// Writing the keys of a dictionary.
//
//   ObjectDict page(writer, number);             // "%d 0 obj\r<<" ... ">>\rendobj\r"
//   page.Name("/Type", "/Page");
//   page.Int("/Rotate", rotate, 0);              // nothing when it is 0
//   page.Text("/Title", title);                  // nothing when it is empty
//   page.Ref("/Parent", parent);                 // nothing for null and for objects not in use
//   page.Reals("/MediaBox", box);
//   {
//     SubDict look = page.DictIfAny("/MK");       // "/MK<<" comes with its first key, ">>" with its end
//     look.Color("/BC", border);
//   }
//   return page.End();                           // or let it close by itself
//
// A value equal to the `unset` argument is left out. Keys are given with their "/". Errors stick in the
// output stream; End returns them.
#pragma once

#include <cstdint>
#include <initializer_list>
#include <span>
#include <string>
#include <string_view>

#include "foundation/math/color.h"
#include "objects/core/object_writer.h"
#include "objects/core/pdf_name.h"

namespace Vidudi {

class SubDict;

// For matrices, whose small factors multiply large numbers.
constexpr int kExactDecimals = 9;

// Writes keys into a dictionary that somebody else opened and will close.
class KeyWriter {
 public:
  explicit KeyWriter(ObjectWriter& writer) : writer_(&writer) {}

  void Int(std::string_view key, int64_t value);
  void Int(std::string_view key, int64_t value, int64_t unset) {
    if (value != unset) Int(key, value);
  }
  void Real(std::string_view key, double value);
  void Real(std::string_view key, double value, double unset) {
    if (value != unset) Real(key, value);
  }
  void Bool(std::string_view key, bool value);
  void Bool(std::string_view key, bool value, bool unset) {
    if (value != unset) Bool(key, value);
  }

  // Names: a constant of the format with its "/", nothing when it is empty; or a value, nothing when it is
  // not set.
  void Name(std::string_view key, std::string_view name);
  void Name(std::string_view key, const TPDFName& name);
  // An entry of a table of names, nothing for a value outside it or for an empty entry.
  void Name(std::string_view key, std::span<const std::string_view> names, int64_t value);

  // Strings, encrypted with the number of the object. An empty text is left out, empty bytes are written
  // "()".
  void Text(std::string_view key, const DEDIRO::TDualString& text);
  void String(std::string_view key, std::string_view bytes);

  // References. Nothing for number 0, for null, and for an object not in use. An object in use that has no
  // number would be lost in silence, so it throws CDrvException: its owner does not show it (VisitParts).
  void Ref(std::string_view key, uint32_t number);
  void Ref(std::string_view key, const DEDIRO::CBaseObject* object);
  // For an object that is in the file only at times: nothing when it has no number.
  void RefIfNumbered(std::string_view key, const DEDIRO::CBaseObject& object) {
    Ref(key, object.GetNumber());
  }

  // Arrays. Nothing when they are empty.
  void Ints(std::string_view key, std::span<const int32_t> values);
  void Reals(std::string_view key, std::span<const double> values, int decimals = 5);
  void Reals(std::string_view key, std::span<const float> values, int decimals = 5);
  void Reals(std::string_view key, std::initializer_list<double> values) {
    Reals(key, std::span(values.begin(), values.size()));
  }
  // Any range of numbers, or of pointers (plain or smart) to objects; objects not in use are left out.
  template <class Range>
  void Refs(std::string_view key, const Range& objects);

  // A packed colour of a device space as an array of its components; nothing for NO_COLOR.
  void Color(std::string_view key, uint32_t color, int32_t space = esDeviceRGB);

  // A value that writes itself behind the key: `keys.Raw("/Dest").Printf(...)`.
  DEDIRO::CStream& Raw(std::string_view key);

  // A dictionary as a value, closed when the result goes out of scope. Write no other key here before that.
  SubDict Dict(std::string_view key);
  SubDict DictIfAny(std::string_view key);  // left out when no key is written into it

  ObjectWriter& writer() { return *writer_; }

 protected:
  KeyWriter(ObjectWriter& writer, KeyWriter* parent, std::string_view opener)
      : writer_(&writer), parent_(parent), opener_(opener) {}
  // The output, behind the openers that were still waiting.
  DEDIRO::CStream& out();
  bool waiting() const { return !opener_.empty(); }

 private:
  template <class T>
  void numbers(std::string_view key, std::span<const T> values, int decimals);
  void item(std::string_view key, uint32_t number, bool& first);
  static uint32_t numberOf(uint32_t number) { return number; }
  template <class Pointer>
  static uint32_t numberOf(const Pointer& object) {
    return object && object->IsInUse() ? object->GetNumber() : 0;
  }

  ObjectWriter* writer_;
  KeyWriter* parent_ = nullptr;
  std::string opener_;
};

// A dictionary inside another one.
class SubDict : public KeyWriter {
 public:
  SubDict(const SubDict&) = delete;
  SubDict& operator=(const SubDict&) = delete;
  ~SubDict();

 private:
  friend class KeyWriter;
  using KeyWriter::KeyWriter;
};

// An indirect object that is a dictionary.
class ObjectDict : public KeyWriter {
 public:
  ObjectDict(ObjectWriter& writer, uint32_t number) : KeyWriter(writer) { writer.BeginObj(number); }
  ObjectDict(const ObjectDict&) = delete;
  ObjectDict& operator=(const ObjectDict&) = delete;
  ~ObjectDict() { End(); }

  // Each ends the object; the second as a stream object. The error of the output, or 0.
  int32_t End();
  int32_t EndWithStream(const DEDIRO::CStream& data, const StreamOptions& options);
  int32_t EndWithStream(const DEDIRO::CStream& data);  // compressed as the document is set

 private:
  bool open_ = true;
};

template <class Range>
void KeyWriter::Refs(std::string_view key, const Range& objects) {
  bool first = true;
  for (const auto& object : objects) item(key, numberOf(object), first);
  if (!first) out().Write("]");
}

}  // namespace Vidudi
