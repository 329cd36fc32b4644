// What the host keeps behind the references that it hands out, and the classes that the plug-in registered.
#pragma once

#include <ffi.h>

#include <optional>

#include "host/script.h"
#include "plugin/declaration.h"

// The plug-in sees these two only through pointers and the host's functions.
struct plugin::HostObject {
  HostObject();
  HostObject(const HostObject&) = delete;
  virtual ~HostObject();
  virtual bool isA(std::string_view type) const = 0;
  // Runs when the last reference goes, while the object is still whole.
  virtual void finish() {}

  int64_t references = 1;
};

namespace script {

using plugin::Declaration;
using plugin::HostObject;
using plugin::HostString;
using plugin::Kind;
using plugin::Parameter;

struct String : HostString {
  String(std::string bytes, uint32_t encoding);
  ~String();

  std::string content;
  int64_t references = 1;
};
// Replaces what the encoding does not have by question marks.
std::string convert(std::string_view bytes, uint32_t from, uint32_t to);

struct Array : HostObject {
  explicit Array(Kind kind) : kind(kind) {}
  bool isA(std::string_view) const override { return false; }

  Kind kind;
  Value::List elements;
};

struct MemoryBlock : HostObject {
  bool isA(std::string_view type) const override { return plugin::sameWord(type, "MemoryBlock"); }

  std::vector<uint8_t> owned;
  void* memory = nullptr;
};

struct FolderItem : HostObject {
  explicit FolderItem(const std::string& path);
  bool isA(std::string_view type) const override { return plugin::sameWord(type, "FolderItem"); }

  std::string path;
};

struct Picture : HostObject {
  Picture(int32_t width, int32_t height, std::vector<uint32_t> pixels);
  bool isA(std::string_view type) const override { return plugin::sameWord(type, "Picture"); }

  int32_t width;
  int32_t height;
  std::vector<uint32_t> pixels;
  std::vector<const uint32_t*> rows;
};

// An event of a class. `code` is a native function that the plug-in calls with the object and the declared
// values; it runs the object's handler.
struct Event {
  explicit Event(plugin::EventDefinition& definition);
  ~Event() { ffi_closure_free(closure); }
  Event(const Event&) = delete;

  Declaration declaration;
  ffi_cif cif = {};
  std::vector<ffi_type*> types;
  ffi_closure* closure = nullptr;
  void* code = nullptr;
};

struct Class {
  std::string name;
  const Class* super = nullptr;
  plugin::ClassDefinition* definition = nullptr;  // null for the host's own classes
  size_t dataEnd = 0;                             // from the start of an object
  std::vector<std::unique_ptr<Event>> events;

  bool isA(std::string_view type) const;
};

// An object of a registered class, with the class's instance data behind it in memory.
struct Instance : HostObject {
  Instance(const Class& type, Handlers handlers) : type(type), handlers(std::move(handlers)) {}
  static void* operator new(size_t size, const Class& type);
  static void operator delete(void* memory) { ::operator delete(memory); }
  static void operator delete(void* memory, const Class&) { ::operator delete(memory); }
  bool isA(std::string_view name) const override { return type.isA(name); }
  void finish() override;

  const Class& type;
  Handlers handlers;
  Value message;  // of an exception
};

// A variable of a declared type, as native code sees it.
class Variable {
 public:
  explicit Variable(const Parameter& type) : type_(type) {}
  Variable(const Parameter& type, const Value& value) : type_(type) { store(type, data_, value); }
  Variable(const Variable&) = delete;
  ~Variable() { store(type_, data_, Value()); }

  void* address() { return data_; }
  Value value() const { return load(type_, data_); }

  static bool accepts(const Parameter& type, const Value& value);
  static Value load(const Parameter& type, const void* address);
  // Releases what the variable held before.
  static void store(const Parameter& type, void* address, const Value& value);

 private:
  const Parameter& type_;
  alignas(8) unsigned char data_[8] = {};
};

ffi_type* nativeType(const Parameter& parameter);

// Calls a function as declared; `object` is null for a shared method. Throws what the plug-in raised.
Value callNative(plugin::NativeFunction function, const Declaration& declaration, HostObject* object,
                 Arguments& arguments);

// Runs native code, which may raise exceptions and call back, and then throws the first exception that it
// raised.
void runNative(const std::function<void()>& code);

// Exceptions wait here until the plug-in's function has returned.
struct Raised {
  Value exception;
  std::exception_ptr fromHandler;
  bool any() const { return fromHandler || !exception.isNil(); }
};

struct State {
  double version = 0;
  std::vector<std::unique_ptr<Class>> classes;
  Raised raised;

  const Class* find(std::string_view name) const;
  const Class& need(std::string_view name) const;
};
extern std::unique_ptr<State> state;

Value::Object newInstance(const Class& type, Handlers handlers);
// The host's function of that name, or null.
void* findFunction(const char* name);

}  // namespace script
