// The functions that the plug-in looks up by name.
#include <cstring>
#include <filesystem>

#include "host/objects.h"

namespace script {

namespace {

void registerVersion(int32_t) {}
double version() { return state->version; }

// The class keeps the address of the definition, which must therefore stay in place. A superclass
// has to be known already. Event writes its token into the plug-in's definition, which is why the
// loop takes references.
void registerClass(plugin::ClassDefinition* definition) {
  auto type = std::make_unique<Class>();
  type->name = definition->name;
  type->definition = definition;
  if (definition->super) type->super = &state->need(definition->super);
  // The plug-in's data follows the Instance, or the data of the superclass if that ends later. The
  // start is rounded up to a multiple of 16: 100 becomes 115 / 16 * 16 = 112.
  const size_t start = std::max(sizeof(Instance), type->super ? type->super->dataEnd : 0);
  definition->dataOffset = static_cast<int32_t>((start + 15) / 16 * 16);
  type->dataEnd = definition->dataOffset + definition->dataSize;
  for (auto& event : definition->events) type->events.push_back(std::make_unique<Event>(event));
  state->classes.push_back(std::move(type));
}

HostObject* makeInstance(const char* className) {
  const Class* type = state->find(className);
  return type ? newInstance(*type, {}).detach() : nullptr;
}

// Null means that the instance has no handler for the event. The token is the Event itself, as its
// constructor left it in the definition.
plugin::NativeFunction eventHandler(HostObject* object, void* token) {
  const auto* event = static_cast<Event*>(token);
  const auto* instance = static_cast<Instance*>(object);
  const bool isHandled = instance->handlers.count(std::string(event->declaration.name)) > 0;
  return isHandled ? reinterpret_cast<plugin::NativeFunction>(event->code) : nullptr;
}

// False leaves the value untouched. Size counts the bytes that a block owns, so a block from
// wrapMemory reports 0.
bool integerProperty(HostObject* object, const char* name, intptr_t* value) {
  const auto* picture = dynamic_cast<Picture*>(object);
  const auto* block = dynamic_cast<MemoryBlock*>(object);
  if (picture && plugin::sameWord(name, "Width"))
    *value = picture->width;
  else if (picture && plugin::sameWord(name, "Height"))
    *value = picture->height;
  else if (block && plugin::sameWord(name, "Size"))
    *value = static_cast<intptr_t>(block->owned.size());
  else
    return false;
  return true;
}

// The message set here is the one that runNative puts into the C++ exception.
bool setStringProperty(HostObject* object, const char* name, HostString* value) {
  auto* exception = dynamic_cast<Instance*>(object);
  if (!exception || !exception->isA("RuntimeException") || !plugin::sameWord(name, "Message")) return false;
  exception->message = Value::String(value);
  return true;
}

// The first exception counts: later ones follow from it.
void raise(HostObject* exception) {
  // This only records: the plug-in's function runs on until it returns, and runNative then throws.
  if (!state->raised.any()) state->raised.exception = Value::Object(exception);
}

HostString* buildString(const char* bytes, size_t length) {
  // The length is explicit, so zero bytes can be part of the text.
  return new String(std::string(bytes, length), plugin::kMacRoman);
}
// Changes the label alone and leaves the bytes; convertString makes a new string with converted
// bytes.
void setEncoding(HostString* string, uint32_t encoding) { string->encoding = encoding; }
HostString* convertString(HostString* string, uint32_t encoding) {
  return new String(convert({string->bytes, string->length}, string->encoding, encoding), encoding);
}

Array& arrayOf(HostObject* object) { return dynamic_cast<Array&>(*object); }
// The last index, -1 for an empty array. The size is made signed before 1 is taken off, or 0 would
// wrap around.
intptr_t upperBound(HostObject* array) { return static_cast<intptr_t>(arrayOf(array).elements.size()) - 1; }
intptr_t readInteger(HostObject* array, intptr_t index) {
  return arrayOf(array).elements.at(index).integer();
}
double readNumber(HostObject* array, intptr_t index) { return arrayOf(array).elements.at(index).number(); }
// The copy is detached, so the caller receives a reference of its own; nil becomes null.
HostString* readString(HostObject* array, intptr_t index) {
  const Value& element = arrayOf(array).elements.at(index);
  return element.isNil() ? nullptr : Value::String(std::get<Value::String>(element.data())).detach();
}
// The caller must use the signature that belongs to the array's kind, because a double and an
// integer are commonly returned in different registers.
plugin::NativeFunction reader(HostObject* array) {
  return arrayOf(array).kind == Kind::real ? plugin::native(&readNumber) : plugin::native(&readInteger);
}

// The index may run from 0 to the number of elements, where it appends.
void insert(HostObject* array, intptr_t index, Value value) {
  auto& elements = arrayOf(array).elements;
  elements.insert(elements.begin() + index, std::move(value));
}
void insertInteger(HostObject* array, intptr_t index, intptr_t value) { insert(array, index, value); }
void insertUInt32(HostObject* array, intptr_t index, uint32_t value) { insert(array, index, value); }
void insertObject(HostObject* array, intptr_t index, HostObject* value) {
  insert(array, index, Value::Object(value));
}
plugin::NativeFunction inserter(HostObject* array) {
  switch (arrayOf(array).kind) {
    case Kind::object:
      return plugin::native(&insertObject);
    case Kind::uint32:
      return plugin::native(&insertUInt32);
    default:
      return plugin::native(&insertInteger);
  }
}
HostObject* makeArray(int32_t elementType, intptr_t lastIndex) {
  const bool isObject = elementType == plugin::kObjects;
  auto* array = new Array(isObject                          ? Kind::object
                          : elementType == plugin::kUInt32s ? Kind::uint32
                                                            : Kind::integer);
  // The argument is the last index, not the count: 4 makes five elements and -1 none. Objects
  // start as nil, numbers as 0.
  array->elements.resize(lastIndex + 1, isObject ? Value() : Value(0));
  return array;
}

HostObject* makeMemory(intptr_t size) {
  auto* block = new MemoryBlock;
  block->owned.resize(size);
  block->memory = block->owned.data();
  return block;
}
void* memoryOf(HostObject* block) { return dynamic_cast<MemoryBlock&>(*block).memory; }
// The block only refers to the memory, which must outlive its use.
HostObject* wrapMemory(void* memory) {
  auto* block = new MemoryBlock;
  block->memory = memory;
  return block;
}

HostObject* makePicture(int32_t width, int32_t height, int32_t) { return new Picture(width, height, {}); }
// The description points at the picture's own rows, not at a copy. It holds while the picture
// lives, and unlockPicture has nothing to undo.
bool lockPicture(HostObject* object, plugin::HostPictureDescription* description) {
  const auto* picture = dynamic_cast<Picture*>(object);
  if (!picture) return false;
  *description = {plugin::kRowTable, picture->width, picture->height, picture->rows.data()};
  return true;
}
void unlockPicture(HostObject*) {}

// Without a leaf the item itself must exist. With one, only its folder must: /docs/a.pdf gives the
// path /docs and the leaf a.pdf, which need not exist yet. A bare name has an empty folder path,
// which does not exist, and gives false.
bool fileReference(HostObject* object, plugin::HostFileReference* reference, plugin::HostFileName* leaf) {
  const auto* item = dynamic_cast<FolderItem*>(object);
  if (!item) return false;
  const std::filesystem::path path = item->path;
  const std::string found = leaf ? path.parent_path() : path;
  std::error_code unknown;  // a name that is too long, or a folder that may not be read
  // A path of exactly the array's size is refused too, because strcpy adds a zero.
  if (found.size() >= sizeof(reference->path) || !std::filesystem::exists(found, unknown)) return false;
  std::strcpy(reference->path, found.c_str());
  if (!leaf) return true;
  const std::string name = convert(path.filename().string(), plugin::kUTF8, plugin::kUTF16);
  // The units need no final zero, as their number is stored: a.pdf takes 10 bytes and gives 5.
  if (name.size() > sizeof(leaf->units)) return false;
  leaf->length = name.size() / sizeof(char16_t);
  std::memcpy(leaf->units, name.data(), name.size());
  return true;
}

struct Function {
  const char* name;
  void* address;
};
// Both arguments share one Signature, so an implementation with other parameters does not compile;
// after the cast to void* nothing would show the mismatch. It also selects the overload where a
// name has several.
template <typename Signature>
Function offer(const plugin::HostFunction<Signature>& function, Signature* implementation) {
  return {function.name(), reinterpret_cast<void*>(implementation)};
}

}  // namespace

// Names must match exactly, case included; an unknown one gives null. The table is built at the
// first call.
void* findFunction(const char* name) {
  static const Function functions[] = {
      offer(plugin::RegisterPluginVersion, &registerVersion),
      offer(plugin::REALGetRBVersion, &version),
      offer(plugin::PluginRegisterClass, &registerClass),
      offer(plugin::PluginNewInstance, &makeInstance),
      offer(plugin::REALLockObject, &retain),
      offer(plugin::REALUnlockObject, &release),
      offer(plugin::GetEventInstance, &eventHandler),
      offer(plugin::REALGetPropValueInt, &integerProperty),
      offer(plugin::REALSetPropValueString, &setStringProperty),
      offer(plugin::RuntimeRaiseException, &raise),
      offer(plugin::REALBuildString, &buildString),
      offer(plugin::REALSetStringEncoding, &setEncoding),
      offer(plugin::REALConvertString, &convertString),
      offer(plugin::REALLockString, &retain),
      offer(plugin::REALUnlockString, &release),
      offer(plugin::RuntimeUBound, &upperBound),
      offer(plugin::RuntimeDirectReadIntArray, &readInteger),
      offer(plugin::RuntimeDirectReadStringArray, &readString),
      offer(plugin::RuntimeArrayDirectGetGetProc, &reader),
      offer(plugin::RuntimeArrayDirectGetInsertProc, &inserter),
      offer(plugin::RuntimeArrayCreateSingleDimBoundedArray, &makeArray),
      offer(plugin::newMemoryBlock, &makeMemory),
      offer(plugin::memoryBlockGetPtr, &memoryOf),
      offer(plugin::PtrToMemoryBlock, &wrapMemory),
      offer(plugin::newPicture, &makePicture),
      offer(plugin::lockPictureDescription, &lockPicture),
      offer(plugin::unlockPictureDescription, &unlockPicture),
      offer(plugin::REALFSRefFromFolderItem, &fileReference),
  };
  for (const Function& function : functions)
    if (std::strcmp(function.name, name) == 0) return function.address;
  return nullptr;
}

}  // namespace script
