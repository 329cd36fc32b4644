/*
 * Turns calls by name into calls of the plug-in's native functions. Host loads the library, fills
 * the shared `state` and runs the entry point; create() then hands out a Value that counts a
 * reference to an Instance. A method call goes through callOneOf(), which parses the declarations
 * of that name, takes the first whose parameters fit and passes it to callNative(). Properties are
 * either read and written in place or reached through a declaration that is built on the spot.
 */
#include "host/script.h"

#include <dlfcn.h>

#include <algorithm>
#include <ostream>

#include "host/objects.h"

namespace script {

namespace {

// A method whose declaration takes the arguments. What a ParamArray takes becomes one list.
bool takes(const Declaration& declaration, Arguments& arguments) {
  // Works on a copy, so a declaration that does not fit leaves the arguments as they were for the
  // next one that callOneOf() tries.
  Arguments fitted = arguments;
  const Parameter* last = declaration.count ? &declaration.parameters[declaration.count - 1] : nullptr;
  if (last && last->isParamArray) {
    // With three parameters, the last a ParamArray, five arguments become two plain ones and a
    // list of three. Two arguments give an empty list; one leaves only two entries, which the
    // count check below refuses.
    const size_t plain = std::min(declaration.count - 1, fitted.size());
    const Value::List rest(fitted.begin() + plain, fitted.end());
    fitted.resize(plain);
    fitted.push_back(rest);
  }
  if (fitted.size() != declaration.count) return false;
  for (size_t i = 0; i < declaration.count; ++i) {
    const Parameter& parameter = declaration.parameters[i];
    Value* const* variable = std::get_if<Value*>(&fitted[i].data());
    if (parameter.isByref != (variable != nullptr)) return false;
    const Value& value = variable ? **variable : fitted[i];
    // A variable may be nil whatever the declared type, so a script can pass an unset one for the
    // method to fill.
    if (!(variable && value.isNil()) && !Variable::accepts(parameter, value)) return false;
  }
  arguments = std::move(fitted);
  return true;
}

Value callOneOf(const plugin::Table<plugin::MethodDefinition>& methods, const std::string& className,
                const std::string& name, HostObject* object, Arguments& arguments) {
  std::string known;
  for (const plugin::MethodDefinition& method : methods) {
    // Reading the declarations of all methods would take longer than most calls.
    if (!std::string_view(method.declaration).starts_with(name)) continue;
    const Declaration declaration = plugin::parseDeclaration(method.declaration);
    // The prefix test above lets longer names through as well: a search for Append also meets
    // AppendPage.
    if (declaration.name != name) continue;
    if (takes(declaration, arguments)) return callNative(method.function, declaration, object, arguments);
    known += std::string("\n  ") + method.declaration;
  }
  if (known.empty()) throw std::invalid_argument(className + " has no method " + name);
  throw std::invalid_argument("the arguments do not fit " + className + "." + name + ":" + known);
}

// Takes no reference of its own: the caller's Value must keep the object alive while the result is
// used. Nil, numbers and host objects such as a Picture throw.
Instance& instanceOf(const Value& value) {
  const auto* object = std::get_if<Value::Object>(&value.data());
  auto* instance = object ? dynamic_cast<Instance*>(object->get()) : nullptr;
  if (!instance) throw std::invalid_argument("no object of a class");
  return *instance;
}

struct Property {
  const plugin::PropertyDefinition& definition;
  Parameter type;
  void* field;  // when the host accesses it itself
};

Property findProperty(Instance& object, const std::string& name) {
  // The object's own class is searched before its supers, and the walk ends at the first class
  // without a definition, such as RuntimeException.
  for (const Class* level = &object.type; level && level->definition; level = level->super)
    for (const auto* table : {&level->definition->properties, &level->definition->moreProperties})
      for (const plugin::PropertyDefinition& property : *table) {
        if (property.name != name) continue;
        Parameter type;
        type.type = property.type;
        type.kind = plugin::kindOf(property.type);
        // The field lies at dataOffset plus `parameter` from the start of the object: 120 and 8
        // give byte 128. This matters only for kDirect access; for a setter function, `parameter`
        // is a value that set() passes on.
        char* data = reinterpret_cast<char*>(&object) + level->definition->dataOffset;
        return {property, type, data + property.parameter};
      }
  throw std::invalid_argument(object.type.name + " has no property " + name);
}

std::vector<std::unique_ptr<Class>> builtInClasses() {
  std::vector<std::unique_ptr<Class>> classes;
  for (const char* name :
       {"RuntimeException", "NilObjectException", "OutOfBoundsException", "OutOfMemoryException"}) {
    classes.push_back(std::make_unique<Class>());
    classes.back()->name = name;
    // The vector holds pointers, so RuntimeException, the first entry, keeps its address while the
    // vector grows and can serve as super of the others.
    if (classes.size() > 1) classes.back()->super = classes.front().get();
  }
  return classes;
}

}  // namespace

Value::Value(const std::string& utf8) {
  // An empty string stays nil, so Value("") equals Value().
  if (!utf8.empty()) data_ = String::adopt(new script::String(utf8, plugin::kUTF8));
}
Value::Value(String string) {
  if (string.get()) data_ = std::move(string);
}
Value::Value(Object object) {
  if (object.get()) data_ = std::move(object);
}
Value Value::variable(Value& variable) {
  Value result;
  // Holds just the address: the variable must outlive this value and its copies.
  result.data_ = &variable;
  return result;
}

double Value::number() const {
  const auto* integer = std::get_if<int64_t>(&data_);
  return integer ? static_cast<double>(*integer) : std::get<double>(data_);
}
std::string Value::bytes() const {
  if (isNil()) return {};
  const HostString* string = std::get<String>(data_).get();
  return {string->bytes, string->length};
}
std::string Value::text() const { return isNil() ? "" : convert(bytes(), encoding(), plugin::kUTF8); }
plugin::Encoding Value::encoding() const {
  return static_cast<plugin::Encoding>(std::get<String>(data_).get()->encoding);
}

bool operator==(const Value& a, const Value& b) {
  // The kinds must match before the values are compared, so the integer 5 and the double 5.0
  // differ.
  if (a.data_.index() != b.data_.index()) return false;
  // Compared as UTF-8, so the same word in UTF-16 and in Mac Roman is equal.
  if (std::holds_alternative<Value::String>(a.data_)) return a.text() == b.text();
  if (const auto* object = std::get_if<Value::Object>(&a.data_))
    return object->get() == std::get<Value::Object>(b.data_).get();
  if (const auto* number = std::get_if<double>(&a.data_)) return *number == std::get<double>(b.data_);
  if (const auto* flag = std::get_if<bool>(&a.data_)) return *flag == std::get<bool>(b.data_);
  if (const auto* integer = std::get_if<int64_t>(&a.data_)) return *integer == std::get<int64_t>(b.data_);
  return !std::holds_alternative<Value::List>(a.data_) || a.list() == b.list();
}

std::ostream& operator<<(std::ostream& out, const Value& value) {
  if (value.isNil()) return out << "nil";
  if (std::holds_alternative<bool>(value.data_)) return out << (value.boolean() ? "true" : "false");
  if (std::holds_alternative<int64_t>(value.data_)) return out << value.integer();
  if (std::holds_alternative<double>(value.data_)) return out << value.number();
  if (std::holds_alternative<Value::String>(value.data_)) return out << value.text();
  if (!std::holds_alternative<Value::List>(value.data_)) return out << "object";
  out << '(';
  for (const Value& element : value.list()) out << (&element == &value.list().front() ? "" : ", ") << element;
  return out << ')';
}

Value Value::callWith(const std::string& method, Arguments arguments) const {
  Instance& object = instanceOf(*this);
  if (!object.type.definition) throw std::invalid_argument(object.type.name + " has no methods");
  return callOneOf(object.type.definition->methods, object.type.name, method, &object, arguments);
}

Value Value::get(const std::string& name) const {
  Instance& object = instanceOf(*this);
  if (object.isA("RuntimeException") && name == "Message") return object.message;
  const Property property = findProperty(object, name);
  if (property.definition.getter == plugin::kDirect) return Variable::load(property.type, property.field);
  Declaration getter;
  getter.name = name;
  getter.result = property.type;
  Arguments none;
  return callNative(property.definition.getter, getter, &object, none);
}

void Value::set(const std::string& name, const Value& value) const {
  Instance& object = instanceOf(*this);
  const Property property = findProperty(object, name);
  if (!property.definition.setter)
    throw std::invalid_argument(object.type.name + "." + name + " is read-only");
  if (!Variable::accepts(property.type, value))
    throw std::invalid_argument(object.type.name + "." + name + " has another type");
  if (property.definition.setter == plugin::kDirect)
    return Variable::store(property.type, property.field, value);
  Declaration setter;
  setter.name = name;
  // A setter function gets two values: the definition's `parameter` as an integer, then the new
  // value.
  setter.count = 2;
  setter.parameters[0].kind = Kind::integer;
  setter.parameters[1] = property.type;
  Arguments arguments = {property.definition.parameter, value};
  callNative(property.definition.setter, setter, &object, arguments);
}

Value string(const std::string& bytes, plugin::Encoding encoding) {
  // A new String already counts one reference, and adopt() takes that one over. The retaining
  // constructor would bring the count to 2, and the string would never go.
  return Value::String::adopt(new String(bytes, encoding));
}
Value file(const std::string& path) { return Value::Object::adopt(new FolderItem(path)); }
Value memory(std::span<const uint8_t> bytes) {
  auto* block = new MemoryBlock;
  block->owned.assign(bytes.begin(), bytes.end());
  block->memory = block->owned.data();
  return Value::Object::adopt(block);
}
Value picture(int32_t width, int32_t height, std::vector<uint32_t> pixels) {
  return Value::Object::adopt(new Picture(width, height, std::move(pixels)));
}

void Host::LibraryCloser::operator()(void* library) const { dlclose(library); }

Host::Host(const std::string& library, double version)
    : library_(dlopen(library.c_str(), RTLD_NOW | RTLD_LOCAL)) {
  if (!library_) throw std::runtime_error(dlerror());
  void* entry = dlsym(library_.get(), "REALPluginMain");
  if (!entry) throw std::runtime_error(library + " is no plug-in: it has no REALPluginMain");
  start(reinterpret_cast<void (*)(plugin::Resolver)>(entry), version);
}

Host::Host(void (*pluginMain)(plugin::Resolver), double version) { start(pluginMain, version); }

void Host::start(void (*pluginMain)(plugin::Resolver), double version) {
  // Refused before `state` is touched. A constructor that throws here runs no ~Host(), so the
  // first host keeps its state.
  if (state) throw std::logic_error("one host at a time");
  state = std::make_unique<State>();
  state->version = version;
  state->classes = builtInClasses();
  // Comes last, so that host functions called from the entry point find `state` and the built-in
  // classes in place.
  pluginMain(&findFunction);
}

// Runs before the member library_ closes the library, so the class records go while the
// definitions they point to are still loaded. Instances refer to these records and must be gone by
// then.
Host::~Host() { state.reset(); }

Value Host::create(const std::string& className, Handlers handlers) {
  const Class& type = state->need(className);
  // Checked before anything is constructed, so a misspelt event name fails here instead of leaving
  // a handler that never runs.
  for (const auto& handler : handlers) {
    const auto isHandled = [&](const auto& event) { return event->declaration.name == handler.first; };
    if (std::none_of(type.events.begin(), type.events.end(), isHandled))
      throw std::invalid_argument(className + " has no event " + handler.first);
  }
  return newInstance(type, std::move(handlers));
}

const plugin::ClassDefinition& Host::definition(const std::string& className) const {
  const Class& type = state->need(className);
  if (!type.definition) throw std::invalid_argument(className + " is no class of the plug-in");
  return *type.definition;
}

Value Host::callSharedWith(const std::string& className, const std::string& method, Arguments arguments) {
  return callOneOf(definition(className).sharedMethods, className, method, nullptr, arguments);
}

// "kName = 5", "kName = &h0000000A", which is a number of 32 bits with its sign, or "kName = "text"".
Value Host::constant(const std::string& className, const std::string& name) const {
  for (const plugin::ConstantDefinition& constant : definition(className).constants) {
    const std::string_view text = constant.declaration;
    // The equals sign belongs to the match, so kPage does not find kPageSize.
    if (!text.starts_with(name + " = ")) continue;
    const std::string value(text.substr(name.size() + 3));
    if (value.starts_with('"')) return value.substr(1, value.size() - 2);
    // The digits are read as unsigned and the cast gives them their sign: &h0000000A is 10, while
    // &hFFFFFFFF is read as 4294967295 and becomes -1.
    if (value.starts_with("&h")) return static_cast<int32_t>(std::stoul(value.substr(2), nullptr, 16));
    return std::stoll(value);
  }
  throw std::invalid_argument(className + " has no constant " + name);
}

}  // namespace script
