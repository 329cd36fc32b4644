/*
 * Carries objects of the input into the document in two forms. copyRawObject turns an object, and
 * whatever it refers to, into lists of text, strings, references and page numbers, one TImportRef
 * for each object; the import's map lets later calls share these copies. readDataDict builds a
 * tree of data values instead, which has no references, so containers behind references are mostly
 * left out. In both, a part that cannot be read is dropped without failing the whole.
 */
#include "import/document/raw_copy.h"

#include <algorithm>
#include <memory>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "document/context.h"
#include "document/state/navigation.h"
#include "foundation/syntax/format.h"
#include "import/document/destinations.h"
#include "import/document/page_copies.h"
#include "import/file/streams.h"

namespace Vidudi {
namespace {

using namespace DEDIRO;

std::string numberText(double number) {
  char text[32];
  RealToStr(text, number);
  return text;
}

// The objects that a value refers to wait in a list, so that no chain of references is too long.
class RawCopier {
 public:
  explicit RawCopier(Import& importer) : import_(importer) {}

  // The copy enters the map before its body is read. An object that leads back to itself, or is
  // named many times, therefore finds the same copy and is read once.
  TImportRef& Enlist(const Value& object) {
    if (TImportRef* known = import_.map.Find<TImportRef>(object)) return *known;
    TImportRef& copy = import_.context.doc.Create<TImportRef>();
    copy.inputNumber = object.ObjectNumber();
    import_.map.Set<TImportRef>(object, &copy);
    waiting_.emplace_back(object, &copy);
    return copy;
  }

  // An object that cannot be read is written as null.
  void CopyWaiting() {
    while (!waiting_.empty()) {
      // Both are taken out before the body is read, because addBody may enlist more objects and so
      // change the list.
      const Value object = waiting_.back().first;
      TImportRef& copy = *waiting_.back().second;
      waiting_.pop_back();
      // A failure halfway leaves entries behind, and half a dictionary could not be written.
      // Objects enlisted until then stay in the list and are still copied.
      if (attempt([&] { addBody(object, copy); }) < 0) copy.entries.clear();
      notePages(copy);
    }
  }

 private:
  // Direct values and nulls are written in place. A page of the input becomes the number of its
  // place in the document, so a /P or /Parent that leads to a page does not pull in a raw copy of
  // it. Anything else becomes a reference and waits its turn.
  void add(const Value& value, TImportRef& target) {
    if (!value || value.ObjectNumber() == 0) return addBody(value, target);
    if (const int32_t page = import_.file.FindPageIndex(value); page >= 0) {
      return target.AddPage(static_cast<uint32_t>(placeOfPage(import_, page)));
    }
    TImportRef& copy = Enlist(value);
    target.AddReference(value.ObjectNumber()).reference = &copy;
  }

  // A page number may stand for a page that is still to come, so the document keeps a list of the
  // copies that hold such entries. This runs once the body is complete, which lists a copy once
  // however many pages it names.
  void notePages(TImportRef& copy) {
    if (std::ranges::count(copy.entries, TImportEntry::Page, &TImportEntry::kind) == 0) return;
    import_.context.doc.navigation->rawPageReferences.push_back(&copy);
  }

  void addBody(const Value& value, TImportRef& target) {
    // Only direct arrays and dictionaries nest here, as references wait in the list.
    const Nesting nesting(import_);
    switch (value.GetType()) {
      case Value::Type::String:
        return target.AddString(value.String());
      case Value::Type::Number:
        return target.AddText(isInteger(value) ? std::string(value.Source())
                                               : numberText(value.Real().value_or(0)));
      case Value::Type::Name:
        return target.AddText(value.Name().token());
      case Value::Type::Array:
        target.AddText("[");
        for (const Value& item : value.AsArray()) add(item, target);
        return target.AddText("]");
      case Value::Type::Dict:
        return addDict(value.AsDict(), target);
      default:
        return target.AddText(value.Source());
    }
  }

  // Plain digits are copied as they stand, since a double would change long ones: 9007199254740993
  // would end in 2. Numbers with a sign or a point, or longer than 18 characters, go through
  // numberText.
  static bool isInteger(const Value& number) {
    constexpr size_t kMaxDigits = 18;
    const std::string_view text = number.Source();
    return text.size() <= kMaxDigits && text.find_first_not_of("0123456789") == std::string_view::npos;
  }

  void addDict(const Dict& dict, TImportRef& target) {
    const bool isStream = dict.IsStream();
    target.AddText("<<");
    for (const auto& [key, value] : dict) {
      // The length is left out because the bytes added at the end may differ in number from those
      // in the input, as when encryption has been undone.
      if (!value || (isStream && key == "/Length")) continue;
      target.AddText(nameOfToken(key).token());
      if (isStream && (key == "/Filter" || key == "/DecodeParms")) {
        addFilterEntry(dict, value, target);
      } else if (!addMoved(key, value, target)) {
        add(value, target);
      }
    }
    target.AddText(">>");
    if (isStream) target.AddStream(readEncodedStream(dict).data);
  }

  // A leading Crypt filter has been undone.
  void addFilterEntry(const Dict& stream, const Value& value, TImportRef& target) {
    // /Filter and /DecodeParms run in parallel, so both lose their first item. [/Crypt
    // /FlateDecode] becomes [/FlateDecode], and a lone /Crypt becomes an empty array.
    const Value filter = stream["/Filter"];
    if (!filter.IsName("/Crypt") && !filter.AsArray()[0].IsName("/Crypt")) return add(value, target);
    const Array items = value.AsArray();
    target.AddText("[");
    for (size_t i = 1; i < items.size(); ++i) add(items[i], target);
    target.AddText("]");
  }

  // False for what is neither a destination nor a rectangle: /D is also a duration or a dash pattern.
  bool addMoved(std::string_view key, const Value& value, TImportRef& target) {
    // The key is already written, so this must add a whole value or nothing: after false the
    // caller adds the value itself. A dash pattern such as [3 2] has no name as its second item
    // and is not tried as a destination.
    if (key == "/D" || key == "/Dest") {
      const bool mayBeDest = value.IsName() || value.IsString() || value.AsArray()[1].IsName();
      const std::optional<CPDFDestination> dest = mayBeDest ? readDest(import_, value) : std::nullopt;
      if (dest) appendDest(*dest, target);
      return dest.has_value();
    }
    // Rectangles follow the scale of the import: with scaleX 2 and scaleY 0.5, [10 20 30 40]
    // becomes [20 10 60 20].
    if ((key != "/R" && key != "/Rect") || value.AsArray().size() != 4 || !value.Rect()) return false;
    const auto [x1, y1, x2, y2] = *value.Rect();
    target.AddText("[");
    for (const double number :
         {x1 * import_.scaleX, y1 * import_.scaleY, x2 * import_.scaleX, y2 * import_.scaleY}) {
      target.AddText(numberText(number));
    }
    target.AddText("]");
    return true;
  }

  Import& import_;
  std::vector<std::pair<Value, TImportRef*>> waiting_;
};

// These describe how the bytes of a stream are stored. readDataDict takes only the dictionary, so
// they would describe nothing.
constexpr std::string_view kStreamKeys[] = {"/DecodeParms", "/DL",     "/F",     "/FDecodeParms",
                                            "/FFilter",     "/Filter", "/Length"};

// Arrays and dictionaries behind references are refused: they could hold each other many times over.
// A box or a colour. Larger things would be copied once for each reference to them.
bool isFewNumbers(const Value& value) {
  constexpr size_t kFew = 8;
  const size_t count = value.AsArray().size();
  return value.IsArray() && count <= kFew && value.Numbers().size() == count;
}

// A refusal in an array passes up through it, so one bad item costs the whole array. In a
// dictionary it costs just the entry, because readDataDict catches it there.
std::unique_ptr<CPDFDataBase> readData(Import& importer, const Value& value) {
  const Nesting nesting(importer, kObjectNumberTooLarge);
  const bool isContainer = value.IsArray() || value.IsDict();
  if (isContainer && value.ObjectNumber() != 0 && !isFewNumbers(value))
    throw CDrvException(kObjectNumberTooLarge);
  switch (value.GetType()) {
    case Value::Type::Bool:
      return std::make_unique<CPDFDataBool>(value.IsTrue());
    case Value::Type::Number:
      return std::make_unique<CPDFDataNumber>(value.Real().value_or(0));
    case Value::Type::Name:
      return std::make_unique<CPDFDataName>(value.Name());
    case Value::Type::String:
      return std::make_unique<CPDFDataString>(value.Text());
    case Value::Type::Array: {
      auto array = std::make_unique<CPDFDataArray>();
      for (const Value& item : value.AsArray()) array->items.push_back(readData(importer, item));
      return array;
    }
    case Value::Type::Dict: {
      auto dict = std::make_unique<CPDFDataDictionary>();
      dict->items = readDataDict(importer, value.AsDict());
      return dict;
    }
    default:
      return std::make_unique<CPDFDataNull>();
  }
}

}  // namespace

// An object copied by an earlier call is found at once and leaves nothing waiting. Null is
// returned for a missing value and for one whose body could not be read.
TImportRef* copyRawObject(Import& importer, const Value& value) {
  if (!value) return nullptr;
  RawCopier copier(importer);
  TImportRef& copy = copier.Enlist(value);
  copier.CopyWaiting();
  return copy.entries.empty() ? nullptr : &copy;
}

DataList readDataDict(Import& importer, const Dict& dict) {
  // Unlike raw copies, these are built anew on each call, so each call is charged.
  dict.ChargeCopy();
  DataList items;
  const bool isStream = dict.IsStream();
  for (const auto& [key, value] : dict) {
    if (isStream && std::ranges::count(kStreamKeys, key) > 0) continue;
    std::unique_ptr<CPDFDataBase> data;
    // The value is read before its name is stored. The list alternates names and values, and a
    // failed value must not leave a name without a partner.
    if (attempt([&, &given = value] { data = readData(importer, given); }) < 0) continue;
    items.push_back(std::make_unique<CPDFDataName>(nameOfToken(key)));
    items.push_back(std::move(data));
  }
  return items;
}

}  // namespace Vidudi
