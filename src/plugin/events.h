// The events of VaveraZuri, and the engine callbacks that raise them.
//
//   int32_t result = raise<"Progress">(object, page);   0 when the script does not handle the event
#pragma once

#include "plugin/native_type.h"
#include "plugin/script_values.h"

namespace plugin {

inline constexpr const char* kMainEvents[] = {
    "EnumHostFont(FamiliyName as string, PostScriptName as string, Style as integer) as integer",
    "Error(ErrorCode as integer, ErrorMessage as string, ErrorType as integer) as integer",
    "PageBreak(LastPosX as double, LastPosY as double, PageBreak as boolean) as integer",
    "InitProgress(ProgType as integer, MaxCount as integer)",
    "Progress(ActivePage as integer) as integer",
    "EnumDocFont(PDFFontPtr as integer, Type as integer, BaseFont as string, Fontname as string, "
    "Embedded as boolean, IsFormFont as boolean, Flags as integer) as integer",
    "EnumHostFontEx(FamiliyName as string, PostScriptName as string, Style as integer, BaseType as integer, "
    "Embeddable as boolean, FilePath as string) as integer",
    "OnFontNotFound(PDFFontPtr as integer, FontName as string, Style as integer, StdFontIndex as integer, "
    "IsSymbolFont as boolean) as integer",
    "OnReplaceICCProfile(Type as integer, ColorSpace as integer) as integer",
};

// The events of one class, from their declarations. The host fills the records' tokens.
template <const auto& Declarations>
class EventTable {
 public:
  static inline std::array<EventDefinition, std::size(Declarations)> records = [] {
    std::array<EventDefinition, std::size(Declarations)> records;
    for (size_t i = 0; i < records.size(); ++i) records[i].declaration = Declarations[i];
    return records;
  }();

  // The script's handler of the event, or null.
  template <FixedString Name>
  static auto handler(HostObject* object) {
    using Pointer = typename Native<Entry<Name>>::template Pointer<HostObject*>;
    return reinterpret_cast<Pointer>(GetEventInstance(object, records[Entry<Name>::index()].token));
  }

  // The object lives on while its handler runs. Strings are released afterwards.
  template <FixedString Name, typename... Values>
  static auto raise(HostObject* object, const Values&... values) {
    using Result = typename Native<Entry<Name>>::Result;
    const auto function = handler<Name>(object);
    if (!function) return Result();
    const ObjectRef running(object);
    return function(object, toNative(values)...);
  }

 private:
  template <FixedString Name>
  struct Entry {
    static constexpr size_t index() {
      for (size_t i = 0; i < std::size(Declarations); ++i)
        if (parseDeclaration(Declarations[i]).name == Name.view()) return i;
      throw std::invalid_argument("no such event");
    }
    static constexpr Declaration declaration() { return parseDeclaration(Declarations[index()]); }
  };
};

using MainEvents = EventTable<kMainEvents>;

// The user data of every engine callback.
inline HostObject* scriptObject(const void* data) {
  return static_cast<HostObject*>(const_cast<void*>(data));
}
// Callbacks for the engine.
int32_t MyTOnPageBreakProc(const void* data, double lastX, double lastY, int32_t pageBreak);
void MyInitProgressProc(const void* data, int32_t kind, int32_t maximum);
int32_t MyProgressProc(const void* data, int32_t page);

}  // namespace plugin
