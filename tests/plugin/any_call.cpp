/*
 * Calls plugin methods with ordinary and extreme arguments and checks that they return in time,
 * leak no references and leave returned objects unchanged. valuesFor supplies values by type, and
 * uniform and variations combine them into argument lists. call runs one of these and passes
 * returned objects to keep, which stores them with their text; readKept later compares that text
 * with a fresh reading. openDocument prepares a document for the calls, and finish closes it,
 * rereads the kept objects and opens the written file again.
 */
#include "plugin/any_call.h"

#include <algorithm>
#include <cmath>
#include <ctime>
#include <fstream>
#include <limits>
#include <sstream>
#include <unordered_map>

#include "public/constants.h"
#include "support/pdf_check.h"

using namespace Vidudi::constants;
using plugin::Kind;
using script::list;
using script::Value;

namespace {

constexpr double kInfinity = std::numeric_limits<double>::infinity();

// Two by two pixels.
const std::string kBitmap =
    std::string("BMF\0\0\0\0\0\0\0\x36\0\0\0\x28\0\0\0\2\0\0\0\2\0\0\0\1\0\x18\0", 30) +
    std::string(24, '\0') + std::string(16, '\x40');

// Null for plain values and also for objects that are not instances of a plugin class, so callers
// can pass any value.
script::Instance* instanceOf(const Value& value) {
  const auto* object = std::get_if<Value::Object>(&value.data());
  return object ? dynamic_cast<script::Instance*>(object->get()) : nullptr;
}

Value bytes(const std::string& text) { return script::string(text, plugin::kBytes); }

// The stream is a temporary and closes at the end of its statement, so the content is in the file
// before the handle is returned.
Value fileWith(const std::string& name, const std::string& content) {
  std::ofstream(TestFile(name), std::ios::binary) << content;
  return script::file(TestFile(name));
}

std::string describe(const plugin::MethodDefinition& method, const script::Arguments& arguments) {
  std::ostringstream text;
  text << method.declaration << " with";
  for (const Value& argument : arguments) {
    std::ostringstream one;
    one << argument;
    // Arguments can be strings of 300 characters or a whole PDF, so only the start of each is
    // shown.
    text << ' ' << one.str().substr(0, 24);
  }
  return text.str();
}

}  // namespace

AnyCall::AnyCall() {
  script::Handlers handlers;
  for (const auto& event : host.definition("VidudiParseInterfaceVeva").events) {
    // The handler keeps the objects that an event passes, so they are checked later like the
    // results of calls.
    handlers.emplace(plugin::parseDeclaration(event.declaration).name, [this](script::Arguments& arguments) {
      for (const Value& argument : arguments) keep(argument);
      return 0;
    });
  }
  events_ = host.create("VidudiParseInterfaceVeva", std::move(handlers));

  // input_ is still empty here, so this document imports nothing. Its bytes become input_, and
  // documents opened later import them.
  const Value pdf = openDocument();
  pdf.call("EndPage");
  EXPECT_EQ(pdf.call("CloseFile"), true) << pdf.call("GetErrorMessage");
  input_ = pdf.call("GetBuffer").bytes();
}

AnyCall::~AnyCall() {
  // Members would be destroyed only after this body, so whatever holds references is emptied
  // first; otherwise the count below would include them.
  values_.clear();
  kept_.clear();
  events_ = Value();
  EXPECT_EQ(script::Host::living(), 0u) << "references that nobody released";
}

// Keeps the order that uniform relies on: nil first, an ordinary object second, an extreme one
// last.
std::vector<Value> AnyCall::objectsOf(std::string_view type) {
  if (plugin::sameWord(type, "FolderItem")) {
    return {Value(),
            fileWith("any.bmp", kBitmap),
            fileWith("any.pdf", input_),
            fileWith("empty", ""),
            script::file(TestFile("no/folder")),
            script::file(TestFile("."))};
  }
  if (plugin::sameWord(type, "MemoryBlock")) {
    const auto block = [](size_t size, uint8_t byte) { return script::memory(std::vector(size, byte)); };
    return {Value(), block(1024, 0x3F), block(0, 0), block(1, 1), block(1024, 0), block(1024, 0xFF)};
  }
  if (plugin::sameWord(type, "Picture"))
    return {Value(), script::picture(2, 2, {}), script::picture(0, 0, {})};
  // events_ comes second, as the ordinary value, so that ordinary calls reach the handlers set in
  // the constructor.
  if (type == "VidudiParseInterfaceVeva") return {Value(), events_, host.create(std::string(type))};

  // A new object, and others whose properties all have the same one of their values.
  std::vector<Value> objects = {Value(), host.create(std::string(type))};
  // The index wraps around for types with few values: with choice 3 an integer property gets -1,
  // the fourth of its eight values, and a boolean one gets true, as 3 % 2 is 1.
  for (size_t choice = 1; choice < 8; ++choice) {
    const Value& object = objects.emplace_back(host.create(std::string(type)));
    for (const auto& property : host.definition(std::string(type)).properties) {
      if (!property.setter) continue;
      // This runs while the list for the class itself is still empty, so writable properties must
      // not lead back to their own class, or the recursion would not end.
      const auto& values = valuesFor({.type = property.type, .kind = plugin::kindOf(property.type)});
      object.set(property.name, values[choice % values.size()]);
    }
  }
  return objects;
}

// The first value is nil, zero or false, the second an ordinary one and the last an extreme one;
// uniform picks them by these positions. Lists are made at first use and then shared, so input_
// has to be filled by then, and changes that a call makes to an object stay visible to later
// calls.
const std::vector<Value>& AnyCall::valuesFor(const plugin::Parameter& parameter) {
  // Nested calls below insert into the same map, so this reference has to survive insertions.
  std::vector<Value>& values = values_[std::string(parameter.type) + (parameter.isArray ? "()" : "")];
  if (!values.empty()) return values;
  if (parameter.isArray) {
    const auto& elements = valuesFor({.type = parameter.type, .kind = parameter.kind});
    // Needs at least two element values, since the ordinary array holds the second of them. The
    // extreme one repeats the first 200 times.
    values = {Value(), list({elements[1]}), list({}), list(elements), Value::List(200, elements[0])};
  } else if (parameter.kind == Kind::boolean) {
    values = {false, true};
  } else if (parameter.kind == Kind::real || parameter.kind == Kind::single) {
    values = {0.0, 20.0, -1.0, 1e-300, 3e9, 1e300, -kInfinity, std::nan("")};
  } else if (parameter.kind == Kind::string) {
    // The length is given because the text starts with a zero byte, at which a plain C string
    // would end.
    const std::string zeroAndCommands("\0\xFF(\\LI[1e9,1]\\FS[", 17);
    values = {Value(),        "Helvetica",  "Ω 字 𝄞 שלום\n", bytes(zeroAndCommands), std::string(300, 'x'),
              bytes(kBitmap), bytes(input_)};
  } else if (parameter.kind == Kind::object) {
    values = objectsOf(parameter.type);
  } else {
    values = {0, 1, 2, -1, 300, INT32_MAX, INT32_MIN, INT64_MAX};
  }
  return values;
}

const plugin::Declaration& AnyCall::declarationOf(const Method& method) {
  static std::unordered_map<std::string, plugin::Declaration> parsed;
  auto found = parsed.find(method.declaration);
  if (found == parsed.end()) {
    found = parsed.try_emplace(method.declaration).first;
    // Parsed from the key inside the map, which stays in place when the map grows, so a
    // declaration that refers to its text remains valid.
    found->second = plugin::parseDeclaration(found->first);
  }
  return found->second;
}

// Gives the lists in the order nil, ordinary, extreme, on which variations depends. A method
// without parameters gets a single empty list.
std::vector<script::Arguments> AnyCall::uniform(const Method& method) {
  const plugin::Declaration& declaration = declarationOf(method);
  script::Arguments nil, ordinary, extreme;
  for (size_t i = 0; i < declaration.count; ++i) {
    const auto& values = valuesFor(declaration.parameters[i]);
    nil.push_back(values[0]);
    ordinary.push_back(values[1]);
    extreme.push_back(values.back());
  }
  if (declaration.count == 0) return {nil};
  return {nil, ordinary, extreme};
}

// Changes one argument at a time and leaves the others ordinary, then does the same with the other
// integers at 0, so that handles 0 and 1 are both used. An integer and a boolean parameter give 3
// uniform lists and 2 times 8 + 2 variations, 23 in all.
std::vector<script::Arguments> AnyCall::variations(const Method& method) {
  const plugin::Declaration& declaration = declarationOf(method);
  std::vector<script::Arguments> all = uniform(method);
  if (declaration.count == 0) return all;
  // A copy, because all grows below and a reference into it would be left dangling.
  const script::Arguments ordinary = all[1];
  script::Arguments firstHandles = ordinary;
  for (size_t i = 0; i < declaration.count; ++i) {
    if (declaration.parameters[i].kind == Kind::integer) firstHandles[i] = all[0][i];
  }
  // With one parameter the second base would only repeat the same calls.
  const bool hasBoth = declaration.count > 1 && firstHandles != ordinary;
  for (size_t i = 0; i < declaration.count; ++i) {
    // call replaces such an argument with nil, except for a stack, so varying it would gain
    // little.
    if (declaration.parameters[i].isByref) continue;
    for (const Value& value : valuesFor(declaration.parameters[i])) {
      all.emplace_back(ordinary)[i] = value;
      if (hasBoth) all.emplace_back(firstHandles)[i] = value;
    }
  }
  return all;
}

AnyCall::Outcome AnyCall::call(const Value& object, const Method& method, script::Arguments arguments) {
  const plugin::Declaration& declaration = declarationOf(method);
  // passed refers to the elements of arguments, where the method leaves its output; these are the
  // values kept below.
  script::Arguments passed = arguments;
  for (size_t i = 0; i < declaration.count; ++i) {
    if (!declaration.parameters[i].isByref) continue;
    if (declaration.parameters[i].type != "VidudiPDFStackVeva") arguments[i] = Value();
    passed[i] = script::ref(arguments[i]);
  }

  Outcome outcome;
  // std::clock measures processor time, so waiting for a busy machine does not count towards the
  // ten seconds.
  const std::clock_t start = std::clock();
  try {
    outcome.result = script::callNative(method.function, declaration, instanceOf(object), passed);
  } catch (const script::Exception& exception) {
    outcome.exception = exception.className();
  }
  EXPECT_LT(std::clock() - start, 10 * CLOCKS_PER_SEC) << describe(method, arguments);

  // keep reads an object, and read calls its methods, which leads back here. Leaving out the
  // result of Kids ends the descent there.
  if (declaration.name != "Kids") keep(outcome.result);
  for (size_t i = 0; i < declaration.count; ++i) {
    if (declaration.parameters[i].isByref) keep(arguments[i]);
  }
  return outcome;
}

// Images and stacks change by design.
void AnyCall::keep(const Value& value) {
  const script::Instance* instance = instanceOf(value);
  if (!instance) return;
  // Images and stacks are read as well, which exercises their methods, but their text is not
  // stored for comparison.
  const std::string text = read(value);
  if (!instance->isA("VidudiImageVeva") && !instance->isA("VidudiPDFStackVeva"))
    kept_.emplace_back(value, text);
}

// The value must be a plugin instance. The text consists of the properties alone, with nested
// objects written out; the methods are called afterwards and their results do not enter it.
std::string AnyCall::read(const Value& object) {
  const plugin::ClassDefinition& type = *instanceOf(object)->type.definition;
  std::ostringstream text;
  for (const auto& property : type.properties) {
    try {
      const Value value = object.get(property.name);
      text << property.name << '=' << (instanceOf(value) ? Value(read(value)) : value) << ' ';
    } catch (const script::Exception& exception) {
      // The message becomes part of the text, so a property that raises an exception has to raise
      // the same one when it is read again.
      text << exception.what();
    }
  }
  for (const Method& method : type.methods) {
    if (std::string_view(method.declaration).starts_with("Constructor")) continue;
    for (const auto& arguments : uniform(method)) call(object, method, arguments);
  }
  return text.str();
}

void AnyCall::readKept() {
  // kept_ is emptied before the loop because read calls methods whose results may be added to it;
  // adding to the list being walked would invalidate the loop.
  for (const auto& [object, text] : std::exchange(kept_, {})) EXPECT_EQ(read(object), text);
}

// Needs an open page. It creates objects of many kinds so that small integers passed as handles
// find something. What is used must come first: the font before the text, the template before
// PlaceTemplate names it as 0.
void AnyCall::furnish(const Value& pdf) {
  const auto twice = [&](const char* method, const auto&... arguments) {
    pdf.call(method, arguments...);
    pdf.call(method, arguments...);
  };
  pdf.call("SetFont", "Courier", fsNone, 9.0, false, cp1252);
  pdf.call("SetFont", "Helvetica", fsNone, 9.0, false, cp1252);
  pdf.call("SetTextRect", 50.0, 800.0, 400.0, 700.0);
  pdf.call("WriteText", 50.0, 50.0, "Text");
  pdf.call("InsertImageFromBuffer", 0.0, 0.0, 9.0, 9.0, bytes(kBitmap), 1);
  pdf.call("BeginTemplate", 9.0, 9.0);
  pdf.call("Rectangle", 0.0, 0.0, 9.0, 9.0, fmFill);
  pdf.call("EndTemplate");
  pdf.call("PlaceTemplate", 0, 0.0, 0.0, 9.0, 9.0);
  pdf.call("CreateStdPattern", spCross, 1.0, 4.0, 0, 255);
  pdf.call("CreateAxialShading", 0.0, 0.0, 9.0, 9.0, 1.0, 0, 255, true, true);
  pdf.call("CreateSeparationCS", "Ink", esDeviceRGB, 0, 255);
  pdf.call("CreateDeviceNColorSpace", list({"Ink"}), "{dup dup}", esDeviceRGB, 0);
  pdf.call("SetExtGState", pdf.call("CreateExtGState", host.create("VidudiExtGStateVeva")));
  // Two of them, so that both 0 and 1 can be valid handles.
  twice("CreateOCG", "Layer", true, true, oiView);

  pdf.call("SetTextFieldValueEx", pdf.call("CreateTextField", "text", -1, false, 0, 9.0, 9.0, 90.0, 20.0),
           "é");
  const Value choice = pdf.call("CreateComboBox", "choice", false, -1, 9.0, 39.0, 90.0, 20.0);
  pdf.call("AddValToChoiceField", choice, "a", "A", true);
  const Value radio = pdf.call("CreateRadioButton", "radio", "on", true, -1, 9.0, 69.0, 20.0, 20.0);
  pdf.call("CreateCheckBox", "", "other", false, radio, 39.0, 69.0, 20.0, 20.0);
  pdf.call("TextAnnot", 9.0, 99.0, 90.0, 20.0, "Author", "Note", aiNote, false);
  pdf.call("WebLink", 9.0, 129.0, 90.0, 20.0, "https://example.com/");
  twice("AddBookmark", "Bookmark", -1, 1, true);
  pdf.call("CreateNamedDest", "place", 1, dtFit, 0.0, 0.0, 0.0, 0.0);
  pdf.call("AddActionToObj", otPage, oeOnOpen, pdf.call("CreateJSAction", "open()"), 1);
  pdf.call("CreateResetAction");
  pdf.call("AddJavaScript", "script", "run()");
  pdf.call("AttachFileEx", "bytes", script::file("/file.txt"), "A file", true);
  pdf.call("CreateArticleThread", "Thread");
  pdf.call("AddPageLabel", 1, plfDecimalArabic, "p", 1);
  pdf.call("SetPrintSettings", dpmSimplex, 1, 2, psNone, list({1, 2}));
}

// Leaves a document of two pages, the first furnished and open for editing, the second blank. The
// error handler refers to this object, which therefore has to outlive the document.
Value AnyCall::openDocument() {
  const Value pdf = host.create("VaveraZuri", {{"Error", [this](auto&) { return onError(); }}});
  pdf.call("SetUseSystemFonts", false);
  pdf.call("CreateNewPDF", Value());
  pdf.call("Append");
  furnish(pdf);
  pdf.call("EndPage");
  pdf.call("Append");
  pdf.call("EndPage");
  pdf.call("EditPage", 1);
  pdf.call("SetFont", "Helvetica", fsNone, 9.0, false, cp1252);
  if (!input_.empty()) pdf.call("OpenImportBuffer", bytes(input_), ptOpen, "");
  return pdf;
}

std::string AnyCall::finish(const Value& pdf) {
  // Closes whatever the calls may have left open, with the page last. The results are ignored,
  // since often there is nothing to close.
  for (const char* end : {"StrokePath", "EndLayer", "CloseTag", "EndTemplate", "EndPattern", "EndPage"})
    pdf.call(end);
  const Value written = pdf.call("CloseFile").boolean() ? pdf.call("GetBuffer") : Value();
  pdf.call("FreePDF");
  // Comes after FreePDF on purpose: objects handed out earlier must still read the same when their
  // document is gone.
  readKept();
  // An empty result tells the caller that the file could not be closed; otherwise the written
  // bytes must open again without an error.
  if (written.isNil()) return {};
  pdf.call("CreateNewPDF", Value());
  EXPECT_EQ(pdf.call("OpenImportBuffer", written, ptOpen, ""), 0) << pdf.call("GetErrorMessage");
  return written.bytes();
}
