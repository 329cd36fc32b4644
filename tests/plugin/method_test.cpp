// What a method's row makes: the plug-in is linked in here, and its methods go to functions of the test.
#include <gtest/gtest.h>

#include <sstream>

#include "host/script.h"
#include "plugin/method_table.h"
#include "plugin/registration.h"
#include "support/pdf_check.h"

// Calls methods of a probe class through the host and checks what reaches the C++ function and
// what returns to the script. startProbe() runs the plug-in's entry point, then registers Probe
// and Broken with the table rows in place of the real methods. A row joins a declaration to a
// function and names converters for its parameters; functions that take arguments mostly write
// them to received, which sent() empties before the call and returns after it. The last tests look
// at registration and at the parser of declarations without the fixture.
extern "C" void REALPluginMain(plugin::Resolver resolver);

namespace {

using namespace plugin;
using script::list;
using script::Value;

// What reached the engine's side.
std::ostringstream received;

// Units go out in hex and the stream returns to decimal at once, since lengths are written to it
// too.
void print(std::u16string_view text) {
  for (char16_t unit : text) received << std::hex << static_cast<int>(unit) << std::dec << ' ';
}
constexpr auto takeNumbers = [](IPDF*, int32_t a, uint32_t b, double c, bool d) {
  received << a << ' ' << b << ' ' << c << ' ' << d;
  return 7;
};
// A null pointer is written as a word, as a stream cannot take one. The comma makes 1 the result,
// which counts as success.
constexpr auto takeText = [](IPDF*, const char* text) { return received << (text ? text : "null"), 1; };
constexpr auto takeTextN = [](IPDF*, const char* text, uint32_t length) {
  return received << std::string_view(text ? text : "null", text ? length : 4) << ' ' << length, 1;
};
// Expects a zero unit behind the text although the length is passed too.
constexpr auto takeWideN = [](IPDF*, const char16_t* text, uint32_t length) {
  EXPECT_TRUE(!text || text[length] == 0);
  return print(text ? std::u16string_view(text, length) : u"null"), received << length, 1;
};
// *a is set without being read, while *b is added to, so Out and Ref show their difference. The
// result of 0 becomes false.
constexpr auto fillNumbers = [](IPDF*, int32_t* a, double* b) { return *a = -3, *b += 0.5, 0; };
constexpr auto takeMemory = [](IPDF*, MemoryView view, uint32_t count) {
  return received << (view.elements<uint16_t>(count) ? "enough" : "null"), 1;
};
constexpr auto giveWide = [](IPDF*) -> const char16_t* { return u"Zoë"; };
constexpr auto giveNothing = [](IPDF*) -> const char* { return nullptr; };
constexpr auto giveColor = [](IPDF*) { return 0xFFFFFFF1u; };
constexpr auto giveCode = [](IPDF*) { return Vidudi::kNoOpenPage; };
constexpr auto giveAccents = [](IPDF*) { return "Zo\xEB"; };
constexpr auto runOut = [](IPDF*) -> int32_t { throw std::bad_alloc(); };

// Plain numbers need no converter; the others are listed in the order of the parameters. FUNCTION
// takes the host's object as it is, without conversion.
const MethodDefinition rows[] = {
    METHOD("Numbers(a as integer, b as UInt32, c as double, d as boolean) as boolean", takeNumbers,
           Trace("%s with a: %d, b: %d, c: %f, d: %d\n")),
    METHOD("Ansi(text as string) as boolean", takeText, TraceAs("other", "%s with Text: %s\n"), Ansi),
    METHOD("Latin1N(text as string) as boolean", takeTextN, Silent, Latin1N),
    METHOD("Latin1OrNull(text as string) as boolean", takeText, Silent, Latin1OrNull),
    METHOD("Utf8(text as string) as boolean", takeText, Silent, Utf8),
    METHOD("MacRoman(text as string) as boolean", takeText, Silent, DocumentPassword),
    METHOD("DirectN(text as string) as boolean", takeTextN, Silent, DirectN),
    METHOD("Utf16N(text as string) as boolean", takeWideN, Silent, Utf16N),
    METHOD("Codes(codes() as integer) as boolean", takeWideN, Silent, Codes16N),
    METHOD("Codes8(codes() as integer) as boolean", takeTextN, Silent, Codes8N),
    METHOD("File(item as folderitem) as boolean", takeText, Silent, File),
    METHOD("Memory(block as memoryblock, count as integer) as boolean", takeMemory, Silent, Memory),
    METHOD("Fill(byref a as integer, byref b as double) as boolean", fillNumbers, Silent, Out, Ref),
    METHOD("Wide as string", giveWide, Silent),
    METHOD("Nothing as string", giveNothing, Silent),
    METHOD("Color as integer", giveColor, Silent),
    METHOD("RunOut as boolean", runOut, Silent),
    METHOD("Code as boolean", giveCode, Silent),
    METHOD("Accents as string", giveAccents, Silent),
    FUNCTION("ByHand as integer", [](HostObject*) -> intptr_t { throw std::bad_alloc(); }),
};

// VaveraZuri with other methods; the second class is one whose engine could not be created.
ClassDefinition probe;
ClassDefinition broken;

void startProbe(Resolver resolver) {
  REALPluginMain(resolver);
  // The rows are constant, while a definition's methods can have their flags changed for the host,
  // so it gets a copy, made once for the hosts of the run.
  static std::vector<MethodDefinition> methods(std::begin(rows), std::end(rows));
  probe = mainClass;
  probe.name = "Probe";
  probe.methods = methods;
  broken = probe;
  broken.name = "Broken";
  broken.constructor = nullptr;
  RegisterClassDefinition(probe);
  RegisterClassDefinition(broken);
}

class Method : public testing::Test {
 protected:
  void TearDown() override {
    object = Value();
    EXPECT_EQ(script::Host::living(), 0u);
  }
  std::string sent(const std::string& method, script::Arguments arguments) {
    received.str("");
    EXPECT_EQ(object.callWith(method, std::move(arguments)), true) << method;
    return received.str();
  }

  script::Host host{&startProbe, 2011.0};
  Value object = host.create("Probe");
};

TEST_F(Method, passesNumbers) {
  EXPECT_EQ(sent("Numbers", {-1, 4000000000u, 2.5, true}), "-1 4000000000 2.5 1");
  // 0xFFFFFFF1 is taken as the same 32 bits, -15. The number after it does not fit, and the
  // highest value is passed instead of the 1 that cutting would leave.
  EXPECT_EQ(sent("Numbers", {0xFFFFFFF1, 0, 1, false}), "-15 0 1 0");
  // Not a valid number in disguise.
  EXPECT_EQ(sent("Numbers", {0x100000001, 0, 1, false}), "2147483647 0 1 0");
}

TEST_F(Method, passesTexts) {
  const Value zoe = "Zoë€";
  // Codes of the Windows code page: EB for ë and 80 for the euro sign. Ж is not among them, so the
  // next text goes as UTF-8 with a byte order mark.
  EXPECT_EQ(sent("Ansi", {zoe}), "Zo\xEB\x80");
  EXPECT_EQ(sent("Ansi", {"Жë"}), "\uFEFFЖë");
  EXPECT_EQ(sent("Latin1N", {zoe}), "Zo\xEB\x80 4");
  EXPECT_EQ(sent("MacRoman", {zoe}), "Zo\x91\xDB");
  EXPECT_EQ(sent("Utf8", {script::string("Zo\xEB", kWindowsLatin1)}), "Zoë");
  // The length is in bytes: 2 for the plain letters, 2 for ë and 3 for the euro sign.
  EXPECT_EQ(sent("DirectN", {zoe}), "Zoë€ 7");
  // The clef lies above FFFF and takes two units, so the length is 3.
  EXPECT_EQ(sent("Utf16N", {"a𝄞"}), "61 d834 dd1e 3");
  EXPECT_EQ(sent("Utf16N", {"\uFEFFa"}), "61 1");
  // What a script reads from a page or a file has no encoding.
  const auto read = [](std::string_view text) { return script::string(std::string(text), kBytes); };
  // EB 80 at the end is not valid UTF-8, so the bytes are read as Windows text.
  EXPECT_EQ(sent("Utf16N", {read("Zo\xEB\x80")}), "5a 6f eb 20ac 4");
  EXPECT_EQ(sent("Utf16N", {read("\uFEFFЖ")}), "416 1");
  // Zeros in every other byte show UTF-16 with the low byte first. The length is given since the
  // literal contains zeros.
  EXPECT_EQ(sent("Utf16N", {read({"a\0b\0", 4})}), "61 62 2");
  EXPECT_EQ(sent("Utf16N", {read({"a\0", 2})}), "61 1");
  // One such zero is enough: 16 04 becomes 0416.
  EXPECT_EQ(sent("Utf16N", {read({"\x16\x04z\0", 4})}), "416 7a 2");
  EXPECT_EQ(sent("Utf16N", {read({"\x44\x0Ez\0", 4})}), "e44 7a 2");
  EXPECT_EQ(sent("Utf16N", {read({"Zo\xEB\0\0\0", 6})}), "5a 6f eb 3");  // filled up to a fixed length
  EXPECT_EQ(sent("Utf16N", {read("\xFF\xFE\x16\x04")}), "416 1");
  EXPECT_EQ(sent("Utf16N", {read("\xFE\xFF\x04\x16")}), "416 1");
}

TEST_F(Method, passesNil) {
  EXPECT_EQ(sent("Ansi", {Value()}), "");
  // Here empty text becomes null, while nil for the other text rows arrives as an empty text.
  EXPECT_EQ(sent("Latin1OrNull", {""}), "null");
  EXPECT_EQ(sent("DirectN", {Value()}), " 0");
  EXPECT_EQ(sent("Utf16N", {Value()}), "0");
  EXPECT_EQ(sent("Codes8", {Value()}), "null 0");
  EXPECT_EQ(sent("Codes8", {list({})}), "null 0");
  EXPECT_EQ(sent("File", {Value()}), "null");
  EXPECT_EQ(sent("Memory", {Value(), 0}), "null");
}

TEST_F(Method, passesArraysFilesAndMemory) {
  EXPECT_EQ(sent("Codes", {list({65, 300})}), "41 12c 2");
  // 300 is cut to its low byte, 44, a comma.
  EXPECT_EQ(sent("Codes8", {list({65, 300})}), "A, 2");
  EXPECT_EQ(sent("File", {script::file("/tmp/../tmp/new é.pdf")}), "/tmp/new é.pdf");
  const uint8_t bytes[5] = {};
  EXPECT_EQ(sent("Memory", {script::memory(bytes), 2}), "enough");
  // Three elements of two bytes need 6 of the 5 bytes there are, and -1 becomes 4294967295
  // elements. Both throw before the function gets to write.
  for (const int tooMany : {3, -1}) {
    received.str("");
    EXPECT_THROW(object.call("Memory", script::memory(bytes), tooMany), script::Exception);
    EXPECT_EQ(received.str(), "");
  }
}

TEST_F(Method, fillsVariables) {
  Value a = 9, b = 2.0;
  // False comes from the 0 that the function returns, and the variables are filled all the same.
  EXPECT_EQ(object.call("Fill", script::ref(a), script::ref(b)), false);
  EXPECT_EQ(a, -3);
  EXPECT_EQ(b, 2.5);
}

TEST_F(Method, convertsResults) {
  EXPECT_EQ(object.call("Wide"), "Zoë");
  EXPECT_EQ(object.call("Wide").encoding(), kUTF8);
  EXPECT_EQ(object.call("Nothing"), Value());
  EXPECT_EQ(object.call("Color"), host.constant("VaveraZuri", "kNO_COLOR"));
  EXPECT_EQ(object.call("Code"), false);
  EXPECT_EQ(object.call("Accents"), "Zoë");
}

TEST_F(Method, refusesTextsThatWouldLoseLetters) {
  // A letter without a code throws and is not sent as a question mark, while a real question mark
  // passes.
  EXPECT_THROW(object.call("Latin1N", "Жë"), script::Exception);
  EXPECT_THROW(object.call("MacRoman", "пароль"), script::Exception);
  // A C string would end at the leading zero and the password would be empty.
  EXPECT_THROW(object.call("MacRoman", std::string("\0secret", 7)), script::Exception);
  EXPECT_EQ(sent("MacRoman", {"why?"}), "why?");
}

TEST_F(Method, byHandFailsWithAnExceptionOfTheHost) {
  EXPECT_THROW(object.call("ByHand"), script::Exception);
}

TEST_F(Method, reportsExhaustedMemory) {
  try {
    object.call("RunOut");
    FAIL() << "no exception";
  } catch (const script::Exception& e) {
    EXPECT_STREQ(e.what(), "Error 0000000D of type 20000000: RunOut: Out of memory!");
  }
}

TEST_F(Method, needsAnEngine) {
  const std::string log = TestFile("trace.txt");
  Value instance = host.create("Broken");
  instance.set("TraceFile", script::file(log));
  Value a = 9, b = 2.0;
  received.str("");
  const std::pair<const char*, script::Arguments> calls[] = {
      {"Numbers", {1, 2, 3, true}}, {"Ansi", {"text"}}, {"Fill", {script::ref(a), script::ref(b)}}};
  for (const auto& [name, arguments] : calls) {
    try {
      instance.callWith(name, arguments);
      ADD_FAILURE() << "no exception";
    } catch (const script::Exception& e) {
      EXPECT_EQ(e.className(), "VidudiNotInitializedExceptionVeva");
      EXPECT_STREQ(e.what(), "vidudi not initialized.");
    }
  }
  EXPECT_EQ(received.str(), "");
  // The Out variable is cleared before the refusal, the Ref variable keeps its value.
  EXPECT_EQ(a, 0);
  EXPECT_EQ(b, 2.0);
  // Numbers logs its arguments under the name of the C++ function before it is refused; the Ansi
  // row with TraceAs leaves no such line.
  EXPECT_EQ(ReadFile(log),
            "takeNumbers with a: 1, b: 2, c: 3.000000, d: 1\n"
            "RaiseNotInitializedFunction\nRaiseNotInitializedFunction\nRaiseNotInitializedFunction\n");
}

TEST_F(Method, makesArraysAndMemory) {
  // An upper bound of -1 is an empty array. adopt takes over the reference that the call returns.
  const ObjectRef numbers = ObjectRef::adopt(RuntimeArrayCreateSingleDimBoundedArray(kUInt32s, -1));
  const auto insert = reinterpret_cast<void (*)(HostObject*, intptr_t, uint32_t)>(
      RuntimeArrayDirectGetInsertProc(numbers.get()));
  insert(numbers.get(), 0, 4000000000u);
  // Inserted in front, so the large number moves to index 1, where it must not read as negative.
  insert(numbers.get(), 0, 1);
  EXPECT_EQ(RuntimeUBound(numbers.get()), 1);
  EXPECT_EQ(RuntimeDirectReadIntArray(numbers.get(), 1), 4000000000);

  const uint8_t bytes[] = {1, 2, 3};
  const ObjectRef block = BytesToMemoryBlock(bytes);
  const MemoryView view = Memory::viewMemory(block.get());
  EXPECT_EQ(view.size, 3u);
  EXPECT_EQ(view.elements<uint8_t>(3)[2], 3);
  EXPECT_FALSE(BytesToMemoryBlock({}));
}

TEST_F(Method, readsPictures) {
  const Value picture = script::picture(2, 2, {0xFF0000, 1, 2, 3});
  HostPictureDescription description;
  ASSERT_TRUE(lockPictureDescription(std::get<Value::Object>(picture.data()).get(), &description));
  EXPECT_EQ(description.kind, kRowTable);
  EXPECT_EQ(description.rows[0][0], 0xFF0000u);
  EXPECT_EQ(description.rows[description.height - 1][description.width - 1], 3u);
}

TEST(Registration, adaptsToTheHost) {
  const auto methodCount = [](double version) {
    return script::Host(&REALPluginMain, version).definition("VaveraZuri").methods.count;
  };
  EXPECT_EQ(methodCount(2007.99), methodCount(2008.0) - 2);

  const auto flags = [](double version, uint32_t given) {
    // The version is not passed on below, so the host must exist before the flags are adapted.
    script::Host host(&REALPluginMain, version);
    MethodDefinition method[] = {{.function = nullptr, .declaration = "A", .flags = given}};
    ClassDefinition definition = {.name = "A", .methods = method};
    FixMemberFlagsForHost(definition);
    return method[0].flags;
  };
  EXPECT_EQ(flags(2010.028, 0x40000), 0x40000u);
  // From 2010.029 on, 0x40000 brings 4 with it and 0x80000 brings 8; the plain 6 stays as it is.
  EXPECT_EQ(flags(2010.029, 0x40000), 0x40004u);
  EXPECT_EQ(flags(2010.029, 0xC0000), 0xC000Cu);
  EXPECT_EQ(flags(2010.029, 6), 6u);
}

TEST(Registration, roundsInstanceData) {
  script::Host host(&REALPluginMain, 2011.0);
  // Rounded up to a multiple of 16: 68 becomes 80, while 48 and 0 fit already.
  for (const auto& [size, registered] : {std::pair(0, 0), {48, 48}, {68, 80}}) {
    ClassDefinition definition = {.name = "A", .dataSize = size};
    RegisterClassDefinition(definition);
    EXPECT_EQ(definition.dataSize, registered);
  }
}

TEST(Declaration, isParsed) {
  // constexpr, so the good declaration is parsed by the compiler, while the wrong ones below throw
  // at run time.
  constexpr Declaration text =
      parseDeclaration("A(byref x as Double, y() as integer, ParamArray z as Integer) as UInt32()");
  static_assert(text.count == 3 && text.parameters[0].isByref && text.parameters[1].isArray);
  static_assert(text.parameters[2].isParamArray && text.result.isArray && text.result.kind == Kind::uint32);
  for (const char* wrong : {"", "A(", "A(x)", "A(x as)", "A() as", "A as x y", "A(x as y,)"})
    EXPECT_THROW(parseDeclaration(wrong), std::invalid_argument) << wrong;
}

}  // namespace
