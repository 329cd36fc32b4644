// The bases of everything that becomes an indirect PDF object.
//
// CBaseObject carries the object number and the marks that decide whether the object is numbered and written.
// CBaseResource is an object that content streams refer to by name (fonts, images, colour spaces ...). The
// document owns the objects; references between them are plain pointers.
//
// An object says how it writes itself (WriteObject) and which objects it refers to (VisitParts).
// objects/core/object_tree.h numbers and writes whole trees of them, each object once.
#pragma once

#include <cstdint>
#include <functional>
#include <string>
#include <string_view>
#include <utility>

namespace Vidudi {
class ObjectWriter;  // objects/core/object_writer.h
}

namespace DEDIRO {

class CBaseObject {
 public:
  CBaseObject() = default;
  CBaseObject(const CBaseObject&) = delete;
  CBaseObject& operator=(const CBaseObject&) = delete;
  virtual ~CBaseObject() = default;

  // The numbering rule. Takes the next free object number and returns the next one after it.
  //   defer and assign    the first visit marks the object as pending, a later one numbers it
  //   assign alone        numbers the object unless it is pending
  // Objects that are numbered already, or not in use, are left alone. The objects behind this one are
  // numbered by whoever walks the tree.
  virtual uint32_t AssignNumber(uint32_t next, bool defer, bool assign);

  // Writes this object alone, from "obj" to "endobj". 0 or a negative code.
  virtual int32_t WriteObject(Vidudi::ObjectWriter& writer) = 0;

  // Shows the indirect objects that this one refers to, in the order in which they follow it in the file.
  // Null is allowed. Numbering and writing walk the same list, so that they cannot drift apart.
  using PartVisitor = std::function<void(CBaseObject*)>;
  virtual void VisitParts(const PartVisitor& visit) {}

  uint32_t GetNumber() const { return word_ & kNumber; }
  void SetNumber(uint32_t number) { word_ = (word_ & ~kNumber) | (number & kNumber); }
  bool IsNumbered() const { return word_ & kNumbered; }
  void SetNumbered() { word_ |= kNumbered; }
  bool IsPending() const { return word_ & kPending; }
  void SetPending() { word_ |= kPending; }
  // Only objects in use are numbered, referred to and written.
  bool IsInUse() const { return word_ & kInUse; }
  void SetInUse() { word_ |= kInUse; }
  void ClearInUse() { word_ &= ~kInUse; }
  // Sets the written mark; false when the object has been written before.
  bool beginWriting() { return !(std::exchange(word_, word_ | kWritten) & kWritten); }

 private:
  static constexpr uint32_t kNumber = 0x0FFFFFFF;
  static constexpr uint32_t kNumbered = 1u << 28;
  static constexpr uint32_t kPending = 1u << 29;
  static constexpr uint32_t kInUse = 1u << 30;
  static constexpr uint32_t kWritten = 1u << 31;

  uint32_t word_ = kInUse;
};

// The random part of resource names. Each engine owns one; not for anything that must be hard to guess.
class RandomNames {
 public:
  explicit RandomNames(uint64_t seed) : state_(seed) {}
  // "/", the prefix (two characters) and eight letters.
  std::string MakeRandomResName(std::string_view prefix);

 private:
  uint64_t state_;
};

enum class ResourceKind : int32_t {
  ColorSpace,
  ExtGState,
  Font,
  Image,
  Page,
  Pattern,
  PostScript,
  OCGroup,
  Shading,
  Template,
  NamedTemplate,
};

// A resource is not in use until a content stream refers to it. Its names are PDF tokens: with their "/", and
// escaped once when they are set (Vidudi::TPDFName::token). Everybody writes them as they stand, with "%s".
class CBaseResource : public CBaseObject {
 public:
  explicit CBaseResource(ResourceKind kind) : kind_(kind) { ClearInUse(); }

  ResourceKind GetResType() const { return kind_; }
  void SetResType(ResourceKind kind) { kind_ = kind; }

  const std::string& GetResName() const { return name_; }
  size_t GetResNameLen() const { return name_.size(); }
  // A name that replaces the resource name where the resource is used; may be empty.
  const std::string& GetAltName() const { return alternative_; }

  // Both mark the resource in use. UseName prefers the alternative name.
  const std::string& UseResName() {
    SetInUse();
    return name_;
  }
  const std::string& UseName() {
    SetInUse();
    return alternative_.empty() ? name_ : alternative_;
  }

  // Both drop the alternative name; an empty token leaves the resource without a name.
  void CreateResName(std::string_view prefix, RandomNames& names);
  void SetResName(std::string token);
  void SetAltName(std::string token) { alternative_ = std::move(token); }
  // Exchanges the names; numbers and marks stay.
  void SwapNames(CBaseResource& other);

 private:
  std::string name_;
  std::string alternative_;
  ResourceKind kind_;
};

}  // namespace DEDIRO
