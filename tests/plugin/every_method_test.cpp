// The class records are the list: every method and property is called with nil, 0, empty and extreme
// arguments. Nothing may crash, hang or keep a reference; the sanitizers see the rest.
#include <random>
#include <sstream>

#include "plugin/any_call.h"
#include "support/pdf_check.h"

namespace {

using script::Value;

// The methods of the main class are dealt out to this many tests.
constexpr int kShares = 8;

// Deals out the methods of the main class, so that the shares can run as separate tests. Both
// parameterized tests run once per share, but just OnAnOpenPage asks for its methods; InAnyOrder
// uses the parameter for its seed and picks from the whole class.
class EveryMethod : public AnyCall {
 protected:
  std::vector<Method> share() const {
    std::vector<Method> methods;
    // Takes every eighth method from the parameter on. Of 608 methods, share 3 gets 3, 11, 19 and
    // so on up to 603, which makes 76. Together the shares cover each method once.
    for (int i = GetParam(); i < mainClass.methods.count; i += kShares)
      methods.push_back(mainClass.methods.records[i]);
    return methods;
  }
};
INSTANTIATE_TEST_SUITE_P(Share, EveryMethod, testing::Range(0, kShares));

TEST_P(EveryMethod, OnAnOpenPage) {
  for (const Method& method : share()) {
    SCOPED_TRACE(method.declaration);
    // Each method starts with a fresh document, but its variations follow one another on that
    // document, so a later call meets what the earlier ones left behind.
    const Value pdf = openDocument();
    // An error comes as the event or as an exception, never as both.
    for (const auto& arguments : variations(method)) EXPECT_EQ(call(pdf, method, arguments).exception, "");
    finish(pdf);
  }
}

// Calls by chance, also from the handler of errors. --gtest_random_seed gives other ones.
TEST_P(EveryMethod, InAnyOrder) {
  // Gives each share its own sequence: seed 5 leads to 40 for share 0 and to 47 for share 7, and
  // seed 6 goes on with 48.
  std::mt19937 random(GTEST_FLAG_GET(random_seed) * kShares + GetParam());
  Value pdf;
  // Can be entered again: a call may raise an error, whose handler may make another call on the
  // same object. The one chance in eight keeps this from going deep.
  const auto callAny = [&] {
    const Method& method = mainClass.methods.records[random() % mainClass.methods.count];
    const plugin::Declaration& declaration = declarationOf(method);
    if (declaration.name == "SetUseSystemFonts" || declaration.name == "SelfTest") return;  // these take long
    script::Arguments arguments;
    for (size_t i = 0; i < declaration.count; ++i) {
      const plugin::Parameter& parameter = declaration.parameters[i];
      const auto& values = valuesFor(parameter);
      const bool isInteger = parameter.kind == plugin::Kind::integer && !parameter.isArray;
      // At 0 an integer becomes a number from 0 to 15, which often hits a handle that exists. At 1
      // the choice is among all the values, extreme ones included. Otherwise it is one of the
      // first two, nil or 0 and the ordinary one, so that many calls get past the checks of their
      // arguments.
      const size_t luck = random() % 6;
      arguments.push_back(luck == 0 && isInteger ? Value(random() % 16)
                                                 : values[random() % (luck == 1 ? values.size() : 2)]);
    }
    call(pdf, method, arguments);
  };
  for (int document = 0; document < 10; ++document) {
    pdf = openDocument();
    // Set after openDocument, so that the preparation is not disturbed. Now and then the handler
    // frees the document while the method that raised the error is still at work.
    onError = [&] {
      if (random() % 8 == 0) callAny();
      if (random() % 1000 == 0) pdf.call("FreePDF");
      return int{random() % 1000 == 0};
    };
    for (int calls = 0; calls < 100; ++calls) callAny();
    // The handler refers to locals of this test, while `onError` is a member and outlives them. It
    // is therefore replaced here, which also keeps finish free of random calls.
    onError = [] { return 0; };
    finish(pdf);
  }
}

using Everything = AnyCall;

// Pins down the classes in the order of their registration, and the sizes of the main class. A
// class, method or constant that is added or lost shows up here, and an intended change has to be
// entered.
TEST_F(Everything, IsRegisteredInOrder) {
  std::string names;
  for (const auto& type : script::state->classes) {
    if (type->definition) names += type->name + " ";
  }
  EXPECT_EQ(
      names,
      "VidudiPrintSettingsVeva VidudiPDFNamedDestVeva VidudiPDFRectVeva VidudiRectVeva VidudiMatrixVeva "
      "VidudiBookmarkVeva VidudiPDFAnnotationVeva VidudiPDFAnnotationExVeva "
      "VidudiMissingFunctionExceptionVeva VidudiNotInitializedExceptionVeva VidudiErrorExceptionVeva "
      "vidudiFileSpecVeva VidudiExtGStateVeva VidudiExtGState2Veva vidudiFontVeva VaveraZuri "
      "VidudiPDFChoiceValueVeva VidudiCMapVeva VidudiImageVeva VidudiPDFStackVeva VidudiTextRecordAVeva "
      "VidudiTextRecordWVeva VidudiColorSpaceVeva VidudiDeviceNAttributesVeva VidudiPDFFieldVeva "
      "VidudiPDFFieldExVeva VidudiParseInterfaceVeva VidudiPageLabelVeva VidudiPDFSigParmsVeva ");
  EXPECT_EQ(mainClass.methods.count, 608);
  EXPECT_EQ(mainClass.sharedMethods.count, 29);
  EXPECT_EQ(mainClass.constants.count, 880);
}

// No handler for errors is given, so an error has to come as an exception, and just one class is
// allowed for it. Each method gets its own object, so none depends on what another did.
TEST_F(Everything, CanBeCalledWithoutADocument) {
  for (const Method& method : mainClass.methods) {
    const Value pdf = host.create("VaveraZuri");
    pdf.call("SetUseSystemFonts", false);
    for (const auto& arguments : uniform(method)) {
      const std::string exception = call(pdf, method, arguments).exception;
      EXPECT_TRUE(exception.empty() || exception == "VidudiErrorExceptionVeva") << method.declaration;
    }
  }
}

TEST_F(Everything, NeedsAnEngine) {
  // The handle is the first field of the instance data.
  const Value pdf = host.create("VaveraZuri");
  char* object = reinterpret_cast<char*>(std::get<Value::Object>(pdf.data()).get());
  // A reference to the field itself, so that the exchange below changes the object and not a copy.
  void*& handle = *reinterpret_cast<void**>(object + mainClass.dataOffset);
  void* const engine = std::exchange(handle, nullptr);
  for (const Method& method : mainClass.methods) {
    // The last of the uniform lists holds the extreme arguments. Even with these the missing
    // engine has to be what is reported, so it must be noticed before the arguments are.
    const Outcome outcome = call(pdf, method, uniform(method).back());
    EXPECT_EQ(outcome.exception, "VidudiNotInitializedExceptionVeva") << method.declaration;
    const Value& result = outcome.result;
    EXPECT_TRUE(result.isNil() || result == false || result == 0 || result == 0.0) << method.declaration;
  }
  EXPECT_THROW(pdf.get("PageCoords"), script::Exception);
  EXPECT_THROW(pdf.set("PageCoords", 1), script::Exception);
  // Put back before `pdf` is released, so that the object ends with the engine it began with.
  handle = engine;
}

// Their integers are addresses, of which none is good here.
TEST_F(Everything, SharedRaisesNothing) {
  for (const Method& method : mainClass.sharedMethods) {
    for (const auto& arguments : variations(method))
      EXPECT_EQ(call(Value(), method, arguments).exception, "") << method.declaration;
  }
}

TEST_F(Everything, OfAnObjectThatTheScriptMadeCanBeRead) {
  for (const auto& type : script::state->classes) {
    if (!type->definition || type->definition == &mainClass) continue;
    // Index 1 is the ordinary object and the last one is the extreme. The results of the calls are
    // not compared; what counts is that they return.
    const auto& objects = valuesFor({.type = type->name, .kind = plugin::Kind::object});
    read(objects[1]);
    read(objects.back());
    for (const Method& method : type->definition->methods) {
      for (const auto& arguments : variations(method)) call(objects.back(), method, arguments);
    }
  }
}

// Calls the methods with texts that would show in the trace if they were written as they are.
// Passwords must not appear, and a line break in an argument must not begin a new line of the log.
TEST_F(Everything, IsTracedInLinesOfItsOwnAndWithoutPasswords) {
  const Value pdf = host.create("VaveraZuri");
  pdf.call("SetUseSystemFonts", false);
  pdf.set("TraceFile", script::file(TestFile("trace.txt")));
  int passwords = 0;
  for (const Method& method : mainClass.methods) {
    const plugin::Declaration& declaration = declarationOf(method);
    script::Arguments arguments;
    for (size_t i = 0; i < declaration.count; ++i) {
      const plugin::Parameter& parameter = declaration.parameters[i];
      const bool isText = parameter.kind == plugin::Kind::string && !parameter.isArray;
      const bool isPassword = isText && (parameter.name == "Password" || parameter.name.ends_with("Pwd"));
      passwords += isPassword;
      // Written unchanged, the text would leave a line that starts with "forged line", which has
      // none of the beginnings accepted below.
      arguments.push_back(isPassword ? "secret" : isText ? "a\nforged line" : valuesFor(parameter)[0]);
    }
    call(pdf, method, arguments);
  }
  // Passwords are recognized by the names of their parameters. The count shows when a renamed or
  // new one slips through or is added.
  EXPECT_EQ(passwords, 16);
  std::istringstream log(ReadFile(TestFile("trace.txt")));
  for (std::string line; std::getline(log, line);) {
    EXPECT_TRUE(line.starts_with("rbpdf") || line.starts_with("My") || line.starts_with("Raise")) << line;
    EXPECT_EQ(line.find("secret"), std::string::npos) << line;
  }
}

}  // namespace
