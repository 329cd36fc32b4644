// Values of declared types, and calls in both directions.
#include <cstring>

#include "host/objects.h"

namespace script {

namespace {

// The address need not point to a C++ object of this type, so the bytes are copied instead of
// dereferenced.
template <typename Target>
Target read(const void* address) {
  Target value;
  std::memcpy(&value, address, sizeof(value));
  return value;
}

template <typename Source>
void write(void* address, Source value) {
  std::memcpy(address, &value, sizeof(value));
}

HostString* newString(const Value& value) { return std::get<Value::String>(value.data()).get(); }

// An array parameter carries the kind of its elements. The new Array takes it over, and reader and
// inserter choose their functions by it.
HostObject* newObject(const Parameter& type, const Value& value) {
  const auto* elements = std::get_if<Value::List>(&value.data());
  if (!elements) return Value::Object(std::get<Value::Object>(value.data())).detach();
  auto* array = new Array(type.kind);
  array->elements = *elements;
  return array;
}

bool isReference(const Parameter& type) {
  return type.isArray || type.kind == Kind::object || type.kind == Kind::string;
}

}  // namespace

bool Variable::accepts(const Parameter& type, const Value& value) {
  if (type.isArray) {
    if (value.isNil()) return true;
    const auto* elements = std::get_if<Value::List>(&value.data());
    // The elements are checked against the same type without its array flag. An empty list
    // therefore fits an array of any kind.
    Parameter element = type;
    element.isArray = false;
    return elements && std::all_of(elements->begin(), elements->end(),
                                   [&](const Value& each) { return accepts(element, each); });
  }
  switch (type.kind) {
    case Kind::integer:
    case Kind::int32:
    case Kind::uint32:
      return std::holds_alternative<int64_t>(value.data());
    case Kind::boolean:  // one method takes its five modes so
      return std::holds_alternative<bool>(value.data()) || std::holds_alternative<int64_t>(value.data());
    case Kind::real:
    case Kind::single:
      return std::holds_alternative<double>(value.data()) || std::holds_alternative<int64_t>(value.data());
    case Kind::string:
      return value.isNil() || std::holds_alternative<Value::String>(value.data());
    case Kind::object: {
      const auto* object = std::get_if<Value::Object>(&value.data());
      return value.isNil() || (object && object->get()->isA(type.type));
    }
    case Kind::nothing:
      break;
  }
  return false;
}

Value Variable::load(const Parameter& type, const void* address) {
  if (type.isArray) {
    // Read as HostObject*, the type that store wrote, and only then cast down, since a cast
    // between classes may change the address. Null gives nil, an array without elements an empty
    // list.
    const auto* array = static_cast<const Array*>(read<HostObject*>(address));
    return array ? Value(array->elements) : Value();
  }
  switch (type.kind) {
    case Kind::integer:
      return read<intptr_t>(address);
    case Kind::int32:
      return read<int32_t>(address);
    case Kind::uint32:
      return read<uint32_t>(address);
    case Kind::boolean:
      return read<uint8_t>(address) != 0;
    case Kind::real:
      return read<double>(address);
    case Kind::single:
      return static_cast<double>(read<float>(address));
    case Kind::string:
      return Value::String(read<HostString*>(address));
    case Kind::object:
      return Value::Object(read<HostObject*>(address));
    case Kind::nothing:
      break;
  }
  return {};
}

void Variable::store(const Parameter& type, void* address, const Value& value) {
  if (isReference(type)) {
    const bool isString = type.kind == Kind::string && !type.isArray;
    // The old pointer is released below, so the address must already hold null or a valid
    // reference.
    void* old = read<void*>(address);
    if (value.isNil())
      write<void*>(address, nullptr);
    else if (isString)
      write(address, Value::String(newString(value)).detach());
    else
      write(address, newObject(type, value));
    // Released only after the new pointer is in place: if both are the same object, it keeps a
    // reference throughout.
    if (old && isString)
      release(static_cast<HostString*>(old));
    else if (old)
      release(static_cast<HostObject*>(old));
    return;
  }
  switch (type.kind) {
    case Kind::integer:
      return write<intptr_t>(address, value.isNil() ? 0 : value.integer());
    case Kind::int32:
    case Kind::uint32:
      return write(address, static_cast<uint32_t>(value.isNil() ? 0 : value.integer()));
    case Kind::boolean:
      // An integer keeps its number: mode 3 is stored as the byte 3, where a boolean would give 1.
      if (std::holds_alternative<int64_t>(value.data()))
        return write(address, static_cast<uint8_t>(value.integer()));
      return write<uint8_t>(address, !value.isNil() && value.boolean());
    case Kind::real:
      return write(address, value.isNil() ? 0.0 : value.number());
    case Kind::single:
      return write(address, static_cast<float>(value.isNil() ? 0.0 : value.number()));
    default:
      return;
  }
}

// Whatever is passed by reference travels as one pointer. The kind integer is an intptr_t in load
// and store, so its 64-bit type here presumes a 64-bit platform.
ffi_type* nativeType(const Parameter& parameter) {
  if (parameter.isByref || isReference(parameter)) return &ffi_type_pointer;
  switch (parameter.kind) {
    case Kind::integer:
      return &ffi_type_sint64;
    case Kind::int32:
      return &ffi_type_sint32;
    case Kind::uint32:
    case Kind::boolean:
      return &ffi_type_uint32;
    case Kind::real:
      return &ffi_type_double;
    case Kind::single:
      return &ffi_type_float;
    default:
      return &ffi_type_void;
  }
}

// Gives the code an empty record of raised exceptions and puts the outer one back before throwing,
// so that nested calls do not mix theirs. A handler's exception is thrown again with its own type.
// An object that the plug-in raised must be an Instance; its class name and message become an
// Exception.
void runNative(const std::function<void()>& code) {
  Raised outer = std::exchange(state->raised, {});
  code();
  const Raised raised = std::exchange(state->raised, std::move(outer));
  if (raised.fromHandler) std::rethrow_exception(raised.fromHandler);
  if (raised.exception.isNil()) return;
  const auto* exception = static_cast<Instance*>(std::get<Value::Object>(raised.exception.data()).get());
  throw Exception(exception->type.name, exception->message.text());
}

Value callNative(plugin::NativeFunction function, const Declaration& declaration, HostObject* object,
                 Arguments& arguments) {
  // The list of values keeps the addresses of the variables and of the elements of byrefs. The
  // variables therefore stand on the heap, where a growing vector does not move them, and byrefs
  // has its full size from the start.
  std::vector<std::unique_ptr<Variable>> variables;
  std::vector<void*> byrefs(declaration.count);
  std::vector<ffi_type*> types;
  std::vector<void*> values;
  if (object) {
    types.push_back(&ffi_type_pointer);
    values.push_back(&object);
  }
  for (size_t i = 0; i < declaration.count; ++i) {
    const Parameter& parameter = declaration.parameters[i];
    Value* variable = parameter.isByref ? std::get<Value*>(arguments[i].data()) : &arguments[i];
    variables.push_back(std::make_unique<Variable>(parameter, *variable));
    byrefs[i] = variables[i]->address();
    types.push_back(nativeType(parameter));
    // ffi_call wants the address of each argument. A by-reference argument is itself a pointer, so
    // it takes one more step: the element of byrefs that holds the variable's address.
    values.push_back(parameter.isByref ? &byrefs[i] : byrefs[i]);
  }

  ffi_cif cif;
  if (ffi_prep_cif(&cif, FFI_DEFAULT_ABI, types.size(), nativeType(declaration.result), types.data()) !=
      FFI_OK)
    throw std::runtime_error("cannot call " + std::string(declaration.name));
  // libffi writes a small integer result as a whole ffi_arg, so the variable's storage must have
  // at least that size.
  Variable result(declaration.result);
  // By-reference values are copied back inside the call, before runNative throws, so the caller
  // gets them also when the function raised something.
  runNative([&] {
    ffi_call(&cif, function, result.address(), values.data());
    // The object may be gone by now: a handler can drop the last reference.
    for (size_t i = 0; i < declaration.count; ++i)
      if (declaration.parameters[i].isByref) *std::get<Value*>(arguments[i].data()) = variables[i]->value();
  });
  return result.value();
}

namespace {

// The object stands in values[0], so parameter i is in values[i + 1]. The lookup throws when there
// is no handler; eventHandler gives out the code of an event only when there is one.
Value runHandler(const Event& event, void** values) {
  auto* object = static_cast<Instance*>(read<HostObject*>(values[0]));
  Arguments arguments;
  for (size_t i = 0; i < event.declaration.count; ++i)
    arguments.push_back(Variable::load(event.declaration.parameters[i], values[i + 1]));
  const Value result = object->handlers.at(std::string(event.declaration.name))(arguments);
  if (event.declaration.result.kind == Kind::nothing) return {};
  if (!Variable::accepts(event.declaration.result, result))
    throw std::invalid_argument("the handler of " + std::string(event.declaration.name) +
                                " gives a value of another type");
  return result;
}

// Native code cannot pass a C++ exception on: it waits until the plug-in's function returns.
void onEvent(ffi_cif*, void* result, void** values, void* data) {
  const Event& event = *static_cast<Event*>(data);
  // store may write a single byte, and for strings and objects it releases what stood there
  // before. Clearing the whole ffi_arg fills the other bytes for the first and provides a null for
  // the second.
  if (event.declaration.result.kind != Kind::nothing) std::memset(result, 0, sizeof(ffi_arg));
  Raised outer = std::exchange(state->raised, {});
  try {
    Variable::store(event.declaration.result, result, runHandler(event, values));
  } catch (...) {
    if (!outer.any()) outer.fromHandler = std::current_exception();
  }
  state->raised = std::move(outer);
}

}  // namespace

// libffi and the plug-in keep pointers to this object, its cif and its types, so it must stay in
// place while the closure can be called. The closure is filled in through one address and called
// through another, which is code.
Event::Event(plugin::EventDefinition& definition)
    : declaration(plugin::parseDeclaration(definition.declaration)) {
  types.push_back(&ffi_type_pointer);
  for (size_t i = 0; i < declaration.count; ++i) types.push_back(nativeType(declaration.parameters[i]));
  closure = static_cast<ffi_closure*>(ffi_closure_alloc(sizeof(ffi_closure), &code));
  if (!closure ||
      ffi_prep_cif(&cif, FFI_DEFAULT_ABI, types.size(), nativeType(declaration.result), types.data()) !=
          FFI_OK ||
      ffi_prep_closure_loc(closure, &cif, &onEvent, this, code) != FFI_OK)
    throw std::runtime_error("cannot handle " + std::string(declaration.name));
  definition.token = this;
}

}  // namespace script
