// A small stand-in for the script host: loads the plug-in and works with its classes as a script would.
//
//   script::Host host("libvaverazuri.so", 2011.0);
//   auto pdf = host.create("VaveraZuri", {{"Error", [](auto& a) { log(a[1]); return 0; }}});
//   pdf.call("CreateNewPDF", script::file("out.pdf"));
//   pdf.call("Append");
//
// Methods, properties, events and constants are used as the plug-in declares them. A wrong name or wrong
// arguments throw std::invalid_argument; an exception that the plug-in raises arrives as script::Exception
// when the call returns. One host at a time, on one thread; it outlives its objects.
#pragma once

#include <cstdint>
#include <functional>
#include <iosfwd>
#include <map>
#include <memory>
#include <span>
#include <stdexcept>
#include <string>
#include <utility>
#include <variant>
#include <vector>

#include "plugin/host_interface.h"

namespace script {

class Value;
using Arguments = std::vector<Value>;

void retain(plugin::HostObject* object);
void release(plugin::HostObject* object);
void retain(plugin::HostString* string);
void release(plugin::HostString* string);

// A counted reference. adopt() takes over one that exists already.
template <typename Target>
class Reference {
 public:
  Reference() = default;
  explicit Reference(Target* target) : target_(target) {
    if (target_) retain(target_);
  }
  static Reference adopt(Target* target) {
    Reference result;
    result.target_ = target;
    return result;
  }
  Reference(const Reference& other) : Reference(other.target_) {}
  Reference(Reference&& other) noexcept : target_(other.detach()) {}
  Reference& operator=(Reference other) noexcept {
    std::swap(target_, other.target_);
    return *this;
  }
  ~Reference() {
    if (Target* target = detach()) release(target);
  }
  Target* get() const { return target_; }
  Target* detach() { return std::exchange(target_, nullptr); }

 private:
  Target* target_ = nullptr;
};

// Any value of a script.
class Value {
 public:
  using String = Reference<plugin::HostString>;
  using Object = Reference<plugin::HostObject>;
  using List = std::vector<Value>;

  Value() = default;
  Value(bool value) : data_(value) {}
  template <typename Integer,
            std::enable_if_t<std::is_integral_v<Integer> || std::is_enum_v<Integer>, int> = 0>
  Value(Integer value) : data_(static_cast<int64_t>(value)) {}
  Value(double value) : data_(value) {}
  Value(const char* utf8) : Value(std::string(utf8)) {}
  Value(const std::string& utf8);
  Value(String string);
  Value(Object object);
  Value(List list) : data_(std::move(list)) {}
  // The variable behind a byref parameter.
  static Value variable(Value& variable);

  bool isNil() const { return data_.index() == 0; }
  bool boolean() const { return std::get<bool>(data_); }
  int64_t integer() const { return std::get<int64_t>(data_); }
  double number() const;
  std::string text() const;           // in UTF-8; empty for nil
  std::string bytes() const;          // as the string holds them
  plugin::Encoding encoding() const;  // of the string
  const List& list() const { return std::get<List>(data_); }
  friend bool operator==(const Value& a, const Value& b);
  friend std::ostream& operator<<(std::ostream& out, const Value& value);

  // Of an object: its methods and properties.
  template <typename... Values>
  Value call(const std::string& method, Values&&... arguments) const {
    return callWith(method, Arguments{Value(std::forward<Values>(arguments))...});
  }
  Value callWith(const std::string& method, Arguments arguments) const;
  Value get(const std::string& property) const;
  void set(const std::string& property, const Value& value) const;

  const auto& data() const { return data_; }

 private:
  std::variant<std::monostate, bool, int64_t, double, String, Object, List, Value*> data_;
};

inline Value list(Value::List values) { return Value(std::move(values)); }
inline Value ref(Value& variable) { return Value::variable(variable); }
// A string of these bytes, tagged as given.
Value string(const std::string& bytes, plugin::Encoding encoding);
Value file(const std::string& path);
Value memory(std::span<const uint8_t> bytes);
// Rows from the top; each pixel has blue in its low byte, then green and red.
Value picture(int32_t width, int32_t height, std::vector<uint32_t> pixels);

// What a script does when an event is raised. Its arguments are those of the event's declaration.
class Handler {
 public:
  template <typename Function, std::enable_if_t<std::is_invocable_v<Function, Arguments&>, int> = 0>
  Handler(Function function)
      : run_([function = std::move(function)](Arguments& arguments) mutable {
          if constexpr (std::is_void_v<decltype(function(arguments))>)
            return function(arguments), Value();
          else
            return Value(function(arguments));
        }) {}
  Value operator()(Arguments& arguments) const { return run_(arguments); }

 private:
  std::function<Value(Arguments&)> run_;
};
using Handlers = std::map<std::string, Handler>;

// An exception of the script, raised by the plug-in.
class Exception : public std::runtime_error {
 public:
  Exception(std::string className, const std::string& message)
      : std::runtime_error(message), className_(std::move(className)) {}
  const std::string& className() const { return className_; }

 private:
  std::string className_;
};

class Host {
 public:
  Host(const std::string& library, double version);
  // For a plug-in that is linked into the program.
  Host(void (*pluginMain)(plugin::Resolver), double version);
  Host(const Host&) = delete;
  ~Host();

  // The handlers stand before the object is constructed.
  Value create(const std::string& className, Handlers handlers = {});
  template <typename... Values>
  Value callShared(const std::string& className, const std::string& method, Values&&... arguments) {
    return callSharedWith(className, method, Arguments{Value(std::forward<Values>(arguments))...});
  }
  Value callSharedWith(const std::string& className, const std::string& method, Arguments arguments);
  Value constant(const std::string& className, const std::string& name) const;
  // The class as the plug-in registered it; throws for an unknown one.
  const plugin::ClassDefinition& definition(const std::string& className) const;

  // Objects and strings that something still refers to.
  static size_t living();

 private:
  void start(void (*pluginMain)(plugin::Resolver), double version);

  struct LibraryCloser {
    void operator()(void* library) const;
  };
  std::unique_ptr<void, LibraryCloser> library_;
};

}  // namespace script
