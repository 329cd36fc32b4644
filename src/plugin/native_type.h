// The native types behind declarations: NativeFunctionOf<Source> is the type of the function that belongs to
// the declaration which Source::declaration() gives.
#pragma once

#include <type_traits>
#include <utility>

#include "plugin/declaration.h"
#include "plugin/host_interface.h"

namespace plugin {

// Makes the declaration's text part of a type, so that it can serve as the Source of Native and be
// parsed during compilation.
template <FixedString Text>
struct DeclaredBy {
  static constexpr Declaration declaration() { return parseDeclaration(Text.view()); }
};

// An array is passed as a host object whatever its elements are: "glyphs() as integer" gives
// Kind::object, not Kind::integer.
constexpr Kind nativeKindOf(const Parameter& parameter) {
  return parameter.isArray ? Kind::object : parameter.kind;
}

// Returns a type_identity instead of a value, so that void can be an answer too; callers use only
// decltype of the call. A kind without a branch of its own becomes HostObject*.
template <Kind kind, bool isByref = false>
auto nativeType() {
  // This must come before the general byref branch. By value a Boolean is a uint32_t, and the
  // general branch would make it a uint32_t*, four bytes wide where bool* refers to one. Other
  // kinds just gain a pointer: real gives double*.
  if constexpr (isByref && kind == Kind::boolean)
    return std::type_identity<bool*>();
  else if constexpr (isByref)
    return std::type_identity<typename decltype(nativeType<kind>())::type*>();
  else if constexpr (kind == Kind::nothing)
    return std::type_identity<void>();
  else if constexpr (kind == Kind::integer)
    return std::type_identity<intptr_t>();
  else if constexpr (kind == Kind::int32)
    return std::type_identity<int32_t>();
  else if constexpr (kind == Kind::uint32 || kind == Kind::boolean)
    return std::type_identity<uint32_t>();
  else if constexpr (kind == Kind::real)
    return std::type_identity<double>();
  else if constexpr (kind == Kind::single)
    return std::type_identity<float>();
  else if constexpr (kind == Kind::string)
    return std::type_identity<HostString*>();
  else
    return std::type_identity<HostObject*>();
}

// Builds the function pointer type from the parsed declaration. For "GetTemplWidth(Handle as
// integer) as double", Pointer<HostObject*> is double (*)(HostObject*, intptr_t).
template <typename Source>
struct Native {
  static constexpr Declaration kDeclaration = Source::declaration();
  static constexpr size_t kCount = kDeclaration.count;
  using Indexes = std::make_index_sequence<kCount>;

  template <size_t Index>
  using Argument = typename decltype(nativeType<nativeKindOf(kDeclaration.parameters[Index]),
                                                kDeclaration.parameters[Index].isByref>())::type;
  using Result = typename decltype(nativeType<nativeKindOf(kDeclaration.result)>())::type;

  // Declared but not defined, as it is used only inside decltype. First is given explicitly, and
  // Index is deduced from the index sequence, which yields one Argument per declared parameter.
  template <typename... First, size_t... Index>
  static auto pointer(std::index_sequence<Index...>) -> Result (*)(First..., Argument<Index>...);
  // The function's type; First is HostObject* for all but shared methods.
  template <typename... First>
  using Pointer = decltype(pointer<First...>(Indexes()));
};

}  // namespace plugin
