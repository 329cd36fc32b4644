// Whatever text a script sets arrives whole: it reads back from the document and from the file, or the call
// fails. No letter becomes a question mark.
#include <dlfcn.h>

#include <cstring>
#include <fstream>
#include <functional>
#include <memory>
#include <set>

#include "plugin/any_call.h"
#include "public/constants.h"
#include "support/pdf_check.h"

namespace {

using namespace Vidudi::constants;
using script::ref;
using script::Value;

// Beyond Latin-1, and at its edges, where it differs from the 8-bit text of PDF.
const std::string kTexts[] = {"Łódź – Київ – 東京 – €", "50 € – l’été", "Größe"};

// One way to put a text into a document, and how to read it back. The getter runs twice: on the
// document itself and on a second one that imported the written file. It therefore cannot rely on
// handles from the setter and has to find its target by index or by name.
struct TextCase {
  const char* name;
  std::function<void(const Value& pdf, const std::string& text)> set;
  std::function<Value(const Value& pdf, const std::string& text)> get;
};

// Combo and list boxes take the same parameters, so the name of the creating method is passed in;
// text fields take others and have their own helper.
Value field(const Value& pdf, const char* kind, const std::string& name) {
  return pdf.call(kind, name, false, -1, 10.0, 10.0, 100.0, 20.0);
}
Value textField(const Value& pdf, const std::string& name) {
  return pdf.call("CreateTextField", name, -1, false, 0, 10.0, 10.0, 100.0, 20.0);
}

// Looks for a custom entry whose key is the wanted text. Entries of other kinds are passed over,
// and without a match the result is nil, which fails the comparison. A damaged key is thus noticed
// as well as a damaged value.
Value infoEntry(const Value& pdf, const std::string& wanted) {
  Value kind, key, value;
  for (int i = 0; i < pdf.call("GetDocInfoCount").integer(); ++i) {
    pdf.call("GetDocInfoEx", i, ref(kind), ref(key), ref(value));
    if (kind == diCustom && key.text() == wanted) return value;
  }
  return {};
}

// The property of the first annotation.
auto ofAnnotation(const char* property) {
  // Just the pointer is captured, so the property has to be a string literal or something else
  // that lives as long as kCases.
  return [=](const Value& pdf, const std::string&) { return pdf.call("GetAnnotEx", 0).get(property); };
}
auto ofField(const char* getter) {
  return [=](const Value& pdf, const std::string&) { return pdf.call(getter, 0); };
}
auto ofAttachment(const char* property) {
  return [=](const Value& pdf, const std::string&) {
    Value file;
    pdf.call("GetEmbeddedFile", 0, ref(file), true);
    return file.get(property);
  };
}
Value exportValue(const Value& pdf, const std::string&) { return pdf.call("GetFieldExpValue", 0); }

// The setters ignore what their calls return. A failure shows through the Error handler of
// newDocument or because the text does not read back.
const TextCase kCases[] = {
    {"SetDocInfo", [](auto& pdf, auto& text) { pdf.call("SetDocInfo", diTitle, text); },
     [](auto& pdf, auto&) { return pdf.call("GetDocInfo", diTitle); }},
    {"SetDocInfoAnsi", [](auto& pdf, auto& text) { pdf.call("SetDocInfoAnsi", diTitle, text); },
     [](auto& pdf, auto&) { return pdf.call("GetDocInfo", diTitle); }},
    {"SetDocInfoEx", [](auto& pdf, auto& text) { pdf.call("SetDocInfoEx", diCustom, text, text); },
     infoEntry},
    {"AddPageLabelAnsi",
     [](auto& pdf, auto& text) { pdf.call("AddPageLabelAnsi", 1, plfDecimalArabic, text, 1); },
     [](auto& pdf, auto&) {
       Value label;
       pdf.call("GetPageLabel", 0, ref(label));
       return label.get("Prefix");
     }},
    {"CreateTextField", [](auto& pdf, auto& text) { textField(pdf, text); },
     [](auto& pdf, auto& text) { return pdf.call("GetFieldName", pdf.call("FindFieldAnsi", text)); }},
    {"SetFieldName", [](auto& pdf, auto& text) { pdf.call("SetFieldName", textField(pdf, "a"), text); },
     ofField("GetFieldName")},
    {"SetTextFieldValueAnsiEx",
     [](auto& pdf, auto& text) { pdf.call("SetTextFieldValueAnsiEx", textField(pdf, "a"), text); },
     [](auto& pdf, auto&) {
       Value value, initial;
       pdf.call("GetTextFieldValue", 0, ref(value), ref(initial));
       return value;
     }},
    {"SetFieldToolTip", [](auto& pdf, auto& text) { pdf.call("SetFieldToolTip", textField(pdf, "a"), text); },
     ofField("GetFieldToolTip")},
    {"SetFieldMapNameAnsi",
     [](auto& pdf, auto& text) { pdf.call("SetFieldMapNameAnsi", textField(pdf, "a"), text); },
     ofField("GetFieldMapName")},
    {"CreateButtonAnsi",
     [](auto& pdf, auto& text) { pdf.call("CreateButtonAnsi", "a", text, -1, 10.0, 10.0, 100.0, 20.0); },
     [](auto& pdf, auto&) { return pdf.call("GetField", 0).get("Value"); }},
    {"CreateCheckBox",
     [](auto& pdf, auto& text) { pdf.call("CreateCheckBox", "a", text, true, -1, 10.0, 10.0, 20.0, 20.0); },
     exportValue},
    {"CreateRadioButton",
     [](auto& pdf, auto& text) {
       // The group gets a second, unselected button with a non-Latin value of its own, so that the
       // first one has to be told apart from a neighbour.
       const Value group = pdf.call("CreateRadioButton", "a", text, true, -1, 10.0, 10.0, 20.0, 20.0);
       pdf.call("CreateCheckBox", "", "да", false, group, 40.0, 10.0, 20.0, 20.0);
     },
     [](auto& pdf, auto&) {
       Value value, name, selected;
       // The group may come first or second among the fields, and its index need not be the same
       // in the document and in its copy. If field 0 is no radio group, field 1 is taken.
       const int64_t group = pdf.call("GetFieldGroupType", 0) == ftRadioBtn ? 0 : 1;
       pdf.call("GetFieldExpValueEx", group, 0, ref(value), ref(name), ref(selected));
       // The text counts only if its button is still the selected one; otherwise nil makes the
       // comparison fail.
       return selected.boolean() ? name : Value();
     }},
    {"SetFieldExpValue of a check box",
     [](auto& pdf, auto& text) {
       const Value box = pdf.call("CreateCheckBox", "a", "on", true, -1, 10.0, 10.0, 20.0, 20.0);
       // For a check box the text goes into the fourth argument and the third stays empty; for a
       // combo box, further down, it is the other way round.
       pdf.call("SetFieldExpValue", box, 0, "", text, true);
     },
     exportValue},
    {"AddValToChoiceField",
     [](auto& pdf, auto& text) {
       pdf.call("AddValToChoiceField", field(pdf, "CreateComboBox", "a"), "", text, true);
     },
     exportValue},
    {"AddValToChoiceField of a list box",
     [](auto& pdf, auto& text) {
       // The text is the value here and "shown" is what the user sees, the reverse of the combo
       // box case above.
       pdf.call("AddValToChoiceField", field(pdf, "CreateListBox", "a"), text, "shown", true);
     },
     exportValue},
    {"SetFieldExpValue",
     [](auto& pdf, auto& text) {
       const Value box = field(pdf, "CreateComboBox", "a");
       // The choice starts with another value, so reading back the text proves that it was
       // replaced.
       pdf.call("AddValToChoiceField", box, "", "old", false);
       pdf.call("SetFieldExpValue", box, 0, text, "", true);
     },
     [](auto& pdf, auto&) { return pdf.call("GetFieldChoiceValue", 0, 0).get("Value"); }},
    {"FileAttachAnnot",
     [](auto& pdf, auto& text) {
       pdf.call("FileAttachAnnot", 10.0, 10.0, 0, "me", text, script::file(TestFile("file")), true);
     },
     ofAnnotation("Content")},
    {"TextAnnotAnsi",
     [](auto& pdf, auto& text) { pdf.call("TextAnnotAnsi", 10.0, 10.0, 50.0, 50.0, text, "note", 0, false); },
     ofAnnotation("Author")},
    {"SetAnnotStringAnsi",
     [](auto& pdf, auto& text) {
       const Value note = pdf.call("TextAnnot", 10.0, 10.0, 50.0, 50.0, "me", "note", 0, false);
       pdf.call("SetAnnotStringAnsi", note, asSubject, text);
     },
     ofAnnotation("Subject")},
    {"ChangeAnnotNameAnsi",
     [](auto& pdf, auto& text) {
       const Value note = pdf.call("TextAnnot", 10.0, 10.0, 50.0, 50.0, "me", "note", 0, false);
       pdf.call("ChangeAnnotNameAnsi", note, text);
     },
     ofAnnotation("Name")},
    {"AddBookmarkAnsi", [](auto& pdf, auto& text) { pdf.call("AddBookmarkAnsi", text, -1, 1, true); },
     [](auto& pdf, auto& text) {
       return pdf.call("GetBookmark", pdf.call("FindBookmarkAnsi", 0, text)).get("Title");
     }},
    {"AddJavaScript", [](auto& pdf, auto& text) { pdf.call("AddJavaScript", text, text + ";"); },
     [](auto& pdf, auto& text) {
       const std::string script = pdf.call("GetJavaScriptEx", text).text();
       // Name and script are checked together: the name is returned only if the script found under
       // it is whole, including the semicolon that makes it differ from the name.
       return script == text + ";" ? pdf.call("GetJavaScriptName", 0) : Value();
     }},
    {"AddJavaScriptAnsi", [](auto& pdf, auto& text) { pdf.call("AddJavaScriptAnsi", text, text); },
     [](auto& pdf, auto& text) { return pdf.call("GetJavaScriptEx", text); }},
    {"AttachFile",
     [](auto& pdf, auto& text) { pdf.call("AttachFile", script::file(TestFile("file")), text, true); },
     ofAttachment("Description")},
    {"AttachFileEx",
     [](auto& pdf, auto& text) { pdf.call("AttachFileEx", "bytes", script::file("/" + text), "", true); },
     ofAttachment("Name")},
    {"CreateSeparationCSAnsi",
     [](auto& pdf, auto& text) {
       pdf.call("SetExtColorSpace", pdf.call("CreateSeparationCSAnsi", text, esDeviceRGB, 0, 255));
       // Fills a rectangle with the new colour space, so that the page uses it and importing the
       // page brings it into the copy.
       pdf.call("SetFillColor", 255);
       pdf.call("Rectangle", 10.0, 10.0, 10.0, 10.0, fmFill);
     },
     [](auto& pdf, auto&) {
       Value space;
       for (int i = 0; i < pdf.call("GetColorSpaceCount").integer(); ++i) {
         pdf.call("GetColorSpaceObj", i, ref(space));
         // The copy may hold other colour spaces too, at other indexes. The separation is
         // recognised by having a single colorant.
         if (space.get("ColorantsCount").integer() == 1) return space.call("Colorants", 0);
       }
       return Value();
     }},
};

class Texts : public testing::Test {
 protected:
  // The cases that attach a file read this one, so it has to exist before they run.
  void SetUp() override { std::ofstream(TestFile("file")) << "bytes"; }
  Value newDocument(const Value& file) {
    // Warnings are let through; an error of any other type fails the test, even where a setter
    // drops the result of its call.
    const Value pdf = host.create("VaveraZuri", {{"Error", [](auto& arguments) {
                                                    EXPECT_EQ(arguments[2].integer(), E_WARNING)
                                                        << arguments[1];
                                                    return 0;  // the standard fonts lack some letters
                                                  }}});
    pdf.call("SetUseSystemFonts", false);
    pdf.call("CreateNewPDF", file);
    return pdf;
  }
  script::Host host{PLUGIN_LIBRARY, 2011.0};
};

// Each pair of case and text gets a new document, so nothing from an earlier pair can be read back
// by mistake. The text is read once before the file is written and once from a document in memory
// that imported it, since a text may be whole in one and damaged in the other.
TEST_F(Texts, ReadBackFromTheDocumentAndFromTheFile) {
  for (const auto& [name, set, get] : kCases) {
    for (const std::string& text : kTexts) {
      SCOPED_TRACE(name);
      const Value file = script::file(TestFile("texts.pdf"));
      const Value pdf = newDocument(file);
      pdf.call("Append");
      set(pdf, text);
      EXPECT_EQ(get(pdf, text).text(), text);
      pdf.call("EndPage");
      // The file has to be complete before the copy opens it.
      EXPECT_TRUE(pdf.call("CloseFile").boolean());
      const Value copy = newDocument(Value());
      copy.call("SetImportFlags", int64_t{ifImportAll});
      copy.call("OpenImportFile", file, ptOpen, "");
      copy.call("ImportPDFFile", 1, 1.0, 1.0);
      // The document information comes with a call of its own; the getters of the SetDocInfo cases
      // depend on it.
      copy.call("ImportDocInfo");
      EXPECT_EQ(get(copy, text).text(), text) << "from the file";
    }
  }
}

TEST_F(Texts, ARefusalIsTheLastError) {
  const Value pdf = host.create("VaveraZuri");
  pdf.set("RaiseException", false);
  pdf.call("CreateNewPDF", Value());
  pdf.call("Append");
  // Fails for want of a start position and so leaves an older error, which the refusal by
  // SetLanguage has to replace. The same call afterwards shows that a later error replaces the
  // refusal in turn.
  pdf.call("LineTo", 1.0, 1.0);
  EXPECT_FALSE(pdf.call("SetLanguage", "Ж").boolean());
  EXPECT_EQ(pdf.call("GetErrorMessage").text(), "Invalid value!");
  pdf.call("LineTo", 1.0, 1.0);
  EXPECT_TRUE(pdf.call("GetErrorMessage").text().starts_with("No start position!"));
}

// Some hosts write no question mark where an encoding lacks a letter: they make no string at all.
plugin::Resolver standIn;

// Stands in for the host's conversion: it asks the real one and turns any result with a question
// mark into null. A question mark of the text's own has the same effect, so texts passed through
// here should have none.
plugin::HostString* convertOrFail(plugin::HostString* text, uint32_t encoding) {
  const auto convert = reinterpret_cast<decltype(&convertOrFail)>(standIn(plugin::REALConvertString.name()));
  plugin::HostString* converted = convert(text, encoding);
  if (!std::strchr(converted->bytes, '?')) return converted;
  // The converted string belongs to this function until it is returned, so it is released before
  // null is given back.
  script::release(converted);
  return nullptr;
}

void* resolveForStrictHost(const char* name) {
  // Compares the characters, not the pointers. Only the conversion is replaced; any other name
  // goes on to the real resolver.
  const bool converts = std::string_view(name) == plugin::REALConvertString.name();
  return converts ? reinterpret_cast<void*>(&convertOrFail) : standIn(name);
}

TEST(StrictHost, APasswordIsRefusedAndATextIsKept) {
  // Static, so that the lambda below can use it without a capture.
  static void* library = nullptr;
  // Declared before the host and the document, so it is destroyed after them: the library must
  // stay loaded as long as objects made by its code exist.
  const std::unique_ptr<void, int (*)(void*)> closer(library = dlopen(PLUGIN_LIBRARY, RTLD_NOW), &dlclose);
  script::Host host(
      [](plugin::Resolver resolver) {
        // Set before the plug-in's entry point runs, because resolveForStrictHost needs it from
        // the first name that is looked up.
        standIn = resolver;
        reinterpret_cast<void (*)(plugin::Resolver)>(dlsym(library, "REALPluginMain"))(&resolveForStrictHost);
      },
      2011.0);
  const Value pdf = host.create("VaveraZuri");
  pdf.call("SetUseSystemFonts", false);
  pdf.call("CreateNewPDF", Value());
  // A conversion that yields nothing must not cost a title its letter, since a document can store
  // it in another way. A password has no such way, so the call below has to fail, and without an
  // Error handler that is an exception.
  pdf.call("SetDocInfoAnsi", diTitle, "Ж");
  EXPECT_EQ(pdf.call("GetDocInfo", diTitle).text(), "Ж");
  EXPECT_THROW(pdf.call("CloseFileEx", "пароль", "владелец", kl128bit, 0), script::Exception);
}

// Every method, also those that nobody has thought of here.
class AnyText : public AnyCall {
 protected:
  // What an open document becomes by the call, and the errors.
  std::pair<std::string, std::string> written(const Method& method, const script::Arguments& arguments) {
    const Value pdf = openDocument();
    // Without compression the stored texts stand in the file as they are, where
    // storesQuestionMarks can search for them.
    pdf.call("SetCompressionLevel", 0);
    std::string errors;
    // Messages are joined in the order of the errors, one per line, so that a caller can compare
    // the whole outcome of a call as one string.
    onError = [&] {
      errors += pdf.call("GetErrorMessage").text() + "\n";
      return 0;
    };
    call(pdf, method, arguments);
    // The handler refers to local variables, so it is replaced before they go. It also keeps
    // errors raised while finishing the document out of the result, which is about the one call.
    onError = [] { return 0; };
    return {finish(pdf), errors};
  }
};

// Drawn text is another matter: it has the letters of its font, and a warning tells of others.
bool storesQuestionMarks(std::string_view file) {
  for (size_t at = 0; (at = file.find("????", at)) != file.npos; at += 4) {
    const std::string_view behind = file.substr(at + 4);
    if (!behind.starts_with(")Tj") && !behind.starts_with(")]TJ")) return true;
  }
  return false;
}

// Tries each text parameter of each method with letters that single bytes cannot hold. The outcome
// may be a file without lost letters or a refusal, and the methods that refuse are compared with a
// fixed list.
TEST_F(AnyText, IsKeptOrRefused) {
  std::set<std::string> refusing;
  for (const Method& method : mainClass.methods) {
    const plugin::Declaration& declaration = declarationOf(method);
    for (size_t i = 0; i < declaration.count; ++i) {
      const plugin::Parameter& parameter = declaration.parameters[i];
      // Texts handed back by reference are results, not input, so they are not tried.
      if (parameter.kind != plugin::Kind::string || parameter.isByref) continue;
      // Nothing here tells which integers are handles, so all plain ones get the same value in
      // turn: -1, as for no parent, and then the first two indexes.
      for (const int handle : {-1, 0, 1}) {
        // A fresh set for each handle, so no change from the round before remains.
        script::Arguments arguments = uniform(method)[1];
        for (size_t other = 0; other < declaration.count; ++other) {
          const plugin::Parameter& each = declaration.parameters[other];
          if (each.kind == plugin::Kind::integer && !each.isByref && !each.isArray) arguments[other] = handle;
        }
        // Replaces the one text under test and leaves the other arguments alone. Each use runs on
        // a newly opened document, so two outcomes can be compared.
        const auto with = [&](const char* text) {
          arguments[i] = parameter.isArray ? script::list({text}) : Value(text);
          return written(method, arguments);
        };
        const auto [file, errors] = with("ЖЖЖЖ");
        EXPECT_FALSE(storesQuestionMarks(file)) << method.declaration;
        // The message alone is not enough, as another argument may be the invalid one. Only if
        // "Plain" in the same place gives a different outcome was it the letters that were
        // refused. The second document is made only when the first gave just this message.
        if (errors == "Invalid value!\n" && with("Plain").second != errors)
          refusing.insert(std::string(declaration.name));
      }
    }
  }
  // The set holds each name once and in alphabetical order, however many parameters or handles led
  // to it.
  std::string names;
  for (const std::string& name : refusing) names += name + " ";
  // A method that starts or stops refusing such letters has to be entered or removed here, in
  // alphabetical order and with a space after each name.
  EXPECT_EQ(
      names,
      "CloseAndSignFile CloseAndSignFileEx CloseFileEx CreateDeviceNColorSpace CreateDeviceNColorSpaceAnsi "
      "CreateLaunchAction DecryptPDF EncryptPDF LoadFDFData LoadFDFDataEx OpenImportBuffer OpenImportFile "
      "ReEncryptPDF ReplacePageText ReplacePageTextExAnsi Set3DAnnotScriptAnsi SetCIDFont SetLanguage ")
      << "passwords, and what has to be single bytes";
}

}  // namespace
