// What crosses the border between the plug-in and its host: values, the records that describe the script
// classes, and the host's functions.
//
// The host keeps the class records that it is given and fills two fields in them: where an object's instance
// data begins, and a token for each event. Records and values have their natural layout.
#pragma once

#include <cstddef>
#include <cstdint>

namespace plugin {

// An object of any class: also arrays, memory blocks, pictures and folder items. Counted references.
struct HostObject;

// Text encodings, as strings carry them.
enum Encoding : uint32_t {
  kMacRoman = 0,
  kUTF16 = 0x100,  // in the machine's byte order
  kWindowsLatin1 = 0x500,
  kASCII = 0x600,
  kBytes = 0xFFFF,  // no text
  kUTF8 = 0x08000100,
  kUTF32 = 0x0C000100,
};

// Counted references; null is the empty string.
struct HostString {
  const char* bytes;  // followed by a zero byte that `length` does not count
  size_t length;
  uint32_t encoding;
};

// How a value of each declared type is passed: Integer as intptr_t (scripts keep object addresses in it),
// Int32, UInt32, Double and Single as themselves, Boolean as a uint32_t of which the low byte counts, String
// as HostString*, everything else as HostObject*. A byref parameter is the address of the script's variable;
// there a Boolean has one byte. Arguments stay the caller's, a result passes to the caller.
using NativeFunction = void (*)();
template <typename Function>
NativeFunction native(Function* function) {
  return reinterpret_cast<NativeFunction>(function);
}

// As getter or setter: the host accesses the field itself, at the offset `parameter` of the instance data.
inline const NativeFunction kDirect = reinterpret_cast<NativeFunction>(~uintptr_t{0});

struct PropertyDefinition {
  const char* reserved = nullptr;
  const char* name;
  const char* type;
  uint32_t flags = 6;
  NativeFunction getter;            // value(object)
  NativeFunction setter = nullptr;  // void(object, parameter, value); null: read-only
  intptr_t parameter = 0;
  intptr_t reserved2[3] = {};
};

// Rows of a property table. A field is read, and unless it is read-only written, by the host itself.
#define FIELD(label, declaredType, data, member)                                               \
  {                                                                                            \
    .name = label, .type = declaredType, .getter = plugin::kDirect, .setter = plugin::kDirect, \
    .parameter = offsetof(data, member)                                                        \
  }
#define READ_ONLY_FIELD(label, declaredType, data, member) \
  { .name = label, .type = declaredType, .getter = plugin::kDirect, .parameter = offsetof(data, member) }
// The host reads the field itself, a function sets it.
#define SET_FIELD(label, declaredType, data, member, set)                                          \
  {                                                                                                \
    .name = label, .type = declaredType, .getter = plugin::kDirect, .setter = plugin::native(set), \
    .parameter = offsetof(data, member)                                                            \
  }
#define READ_ONLY(label, declaredType, get) \
  { .name = label, .type = declaredType, .getter = plugin::native(get) }
#define PROPERTY(label, declaredType, get, set) \
  { .name = label, .type = declaredType, .getter = plugin::native(get), .setter = plugin::native(set) }

// Flags of classes and members whose bit has another place on hosts before 2010.029 (FixMemberFlagsForHost).
constexpr uint32_t kFlag4OnNewHosts = 0x40000;
constexpr uint32_t kFlag8OnNewHosts = 0x80000;

struct MethodDefinition {
  NativeFunction function;  // the object first; a shared method has none
  NativeFunction setter = nullptr;
  const char* declaration;
  uint32_t flags = 4;
};

struct EventDefinition {
  const char* declaration;
  void* token = nullptr;  // from the host, for GetEventInstance
};

struct ConstantDefinition {
  const char* declaration;  // "kName = value"
  void* reserved = nullptr;
  uintptr_t value = 0;
};

template <typename Record>
struct Table {
  Record* records = nullptr;
  int32_t count = 0;

  Table() = default;
  template <size_t Count>
  Table(Record (&array)[Count]) : records(array), count(Count) {}
  template <typename Container>
  Table(Container& container) : records(container.data()), count(static_cast<int32_t>(container.size())) {}
  Record* begin() const { return records; }
  Record* end() const { return records + count; }
};

struct ClassDefinition {
  int32_t version = 9;
  const char* name;
  const char* super = nullptr;
  int32_t dataSize = 0;
  int32_t dataOffset = 0;  // from the host: bytes from an object to its instance data, which starts as zeros
  void (*constructor)(HostObject*) = nullptr;
  void (*destructor)(HostObject*) = nullptr;
  Table<PropertyDefinition> properties = {};
  Table<MethodDefinition> methods = {};
  Table<EventDefinition> events = {};
  Table<void*> reserved = {};
  const char* reservedText = nullptr;
  Table<void*> reserved2 = {};
  [[no_unique_address]] Table<ConstantDefinition> constants = {};  // the flags follow its count at once
  uint32_t flags = 4;
  Table<PropertyDefinition> moreProperties = {};
  Table<MethodDefinition> sharedMethods = {};
};
// To the host a table is two members of the record, so nothing may lie between its count and the next member.
static_assert(offsetof(ClassDefinition, flags) ==
              offsetof(ClassDefinition, constants) + sizeof(void*) + sizeof(int32_t));

// A file or folder that exists, by its absolute path in UTF-8.
struct HostFileReference {
  char path[4096];
};
struct HostFileName {
  uint16_t length;
  char16_t units[255];
};

// The pixels of a picture: rows from the top, each pixel one word with blue in its low byte, then green, red.
struct HostPictureDescription {
  int32_t kind;  // kRowTable
  int32_t width;
  int32_t height;
  const uint32_t* const* rows;
};
constexpr int32_t kRowTable = 10;

// Element types of RuntimeArrayCreateSingleDimBoundedArray.
enum ElementType : int32_t { kIntegers = 0, kObjects = 4, kUInt32s = 9 };

using Resolver = void* (*)(const char* name);
inline Resolver resolver = nullptr;

// One function of the host, looked up by name when it is first called. Calling one that this host does not
// have gives 0, null or nothing.
template <typename Signature>
class HostFunction;
template <typename Result, typename... Arguments>
class HostFunction<Result(Arguments...)> {
 public:
  using Pointer = Result (*)(Arguments...);
  constexpr explicit HostFunction(const char* name) : name_(name) {}

  Result operator()(Arguments... arguments) { return *this ? function_(arguments...) : Result(); }
  explicit operator bool() {
    if (!wasLookedUp_ && resolver) {
      function_ = reinterpret_cast<Pointer>(resolver(name_));
      wasLookedUp_ = true;
    }
    return function_ != nullptr;
  }
  const char* name() const { return name_; }

 private:
  const char* name_;
  Pointer function_ = nullptr;
  bool wasLookedUp_ = false;
};

#define HOST_FUNCTION(name, ...) inline HostFunction<__VA_ARGS__> name{#name};

HOST_FUNCTION(RegisterPluginVersion, void(int32_t version))
HOST_FUNCTION(REALGetRBVersion, double())
HOST_FUNCTION(PluginRegisterClass, void(ClassDefinition* definition))

HOST_FUNCTION(PluginNewInstance, HostObject*(const char* className))
HOST_FUNCTION(REALLockObject, void(HostObject* object))
HOST_FUNCTION(REALUnlockObject, void(HostObject* object))
HOST_FUNCTION(GetEventInstance, NativeFunction(HostObject* object, void* token))
HOST_FUNCTION(REALGetPropValueInt, bool(HostObject* object, const char* name, intptr_t* value))
HOST_FUNCTION(REALSetPropValueString, bool(HostObject* object, const char* name, HostString* value))
HOST_FUNCTION(RuntimeRaiseException, void(HostObject* exception))

HOST_FUNCTION(REALBuildString, HostString*(const char* bytes, size_t length))
HOST_FUNCTION(REALSetStringEncoding, void(HostString* string, uint32_t encoding))
HOST_FUNCTION(REALConvertString, HostString*(HostString* string, uint32_t encoding))
HOST_FUNCTION(REALLockString, void(HostString* string))
HOST_FUNCTION(REALUnlockString, void(HostString* string))

HOST_FUNCTION(RuntimeUBound, intptr_t(HostObject* array))
HOST_FUNCTION(RuntimeDirectReadIntArray, intptr_t(HostObject* array, intptr_t index))
HOST_FUNCTION(RuntimeDirectReadStringArray,
              HostString*(HostObject* array, intptr_t index))  // a new reference
// These two give a function for the array's own element type: value(array, index), void(array, index, value).
HOST_FUNCTION(RuntimeArrayDirectGetGetProc, NativeFunction(HostObject* array))
HOST_FUNCTION(RuntimeArrayDirectGetInsertProc, NativeFunction(HostObject* array))
HOST_FUNCTION(RuntimeArrayCreateSingleDimBoundedArray, HostObject*(int32_t elementType, intptr_t lastIndex))

HOST_FUNCTION(newMemoryBlock, HostObject*(intptr_t size))
HOST_FUNCTION(memoryBlockGetPtr, void*(HostObject* block))
HOST_FUNCTION(PtrToMemoryBlock, HostObject*(void* memory))  // the memory stays its owner's

HOST_FUNCTION(newPicture, HostObject*(int32_t width, int32_t height, int32_t depth))
HOST_FUNCTION(lockPictureDescription, bool(HostObject* picture, HostPictureDescription* description))
HOST_FUNCTION(unlockPictureDescription, void(HostObject* picture))

// With a leaf name: the reference of the parent folder, and the item's name in it. Serves files to be made.
HOST_FUNCTION(REALFSRefFromFolderItem,
              bool(HostObject* item, HostFileReference* reference, HostFileName* leaf))

#undef HOST_FUNCTION

}  // namespace plugin
