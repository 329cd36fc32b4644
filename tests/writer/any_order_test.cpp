// Whatever the order of calls and whatever their values, a document that closed with success is sound. The
// calls are drawn by lot from the rows of all operations, so that a new one is among them by itself.
//
// For a longer hunt: ANY_ORDER_FIRST=100 ANY_ORDER_ROUNDS=500, and ANY_ORDER_TRACE=1 to see the calls.
#include <algorithm>
#include <array>
#include <cmath>
#include <cstdlib>
#include <fstream>
#include <iostream>
#include <random>
#include <regex>
#include <string>
#include <string_view>
#include <tuple>
#include <vector>

#include "foundation/errors.h"
#include "support/engine.h"
#include "support/pdf_check.h"

using namespace Vidudi;

namespace {

// An unset variable gives the usual value, while a set one goes through atoi, so text that is no
// number counts as 0. ANY_ORDER_TRACE=0 therefore leaves the trace off, just as leaving it out
// does.
int fromEnvironment(const char* name, int usual) {
  const char* value = std::getenv(name);
  return value ? std::atoi(value) : usual;
}

// Arguments: mostly such as a caller would give, so that handles meet their objects.
class Lot {
 public:
  // All choices of a round, of operations as well as of arguments, come from this one generator. A
  // failing round is repeated by giving its number as ANY_ORDER_FIRST with ANY_ORDER_ROUNDS=1, and
  // an added or dropped draw changes all that follow it.
  explicit Lot(uint32_t seed) : random_(seed) {}

  // Gives 0 to end - 1; end must not be zero, as it is the divisor.
  size_t Below(size_t end) { return random_() % end; }

  template <typename Type>
  Type Draw(std::string_view name) {
    // Drawn first and printed before the operation runs, with a flush, so that after a crash the
    // trace ends with the call that caused it. The unary plus makes one-byte integers print as
    // numbers instead of characters. Records and wide strings are left out of the trace.
    const Type value = draw<Type>(name);
    if constexpr (std::is_arithmetic_v<Type> || std::is_same_v<Type, const char*>) {
      if (trace) *trace << ' ' << name << '=' << +value << std::flush;
    }
    return value;
  }

  bool isHuge = false;  // some numbers are
  std::string picturePath;
  std::ostream* trace = nullptr;

 private:
  template <typename Type>
  Type oneOf(std::initializer_list<Type> values) {
    return values.begin()[Below(values.size())];
  }

  // About one number in twenty is odd: zero, tiny, negative, large or not a number. In huge rounds
  // another one in twenty is far out of range or infinite. Scales are otherwise 1, so that
  // repeated scaling does not soon push everything off the page.
  double number(std::string_view name) {
    if (isHuge && Below(20) == 0) return oneOf({4e5, 1e300, -1e300, HUGE_VAL});
    if (Below(20) == 0) return oneOf({0.0, 1e-9, -20.0, 2000.0, std::nan("")});
    return name.starts_with("scale") ? 1 : oneOf({1.0, 12.0, 40.0, 90.0, 150.0});
  }

  // Small numbers make handles meet their objects: three draws in four lie in 0 to 3, the others
  // in 0 to 21. A parent is -1 at least two times in three, angles are 0, 90, 180 or 270, and
  // flags get a single bit, at most bit 30, so that the shift stays within a positive int.
  int32_t whole(std::string_view name) {
    if (name == "parent" && Below(3) != 0) return -1;
    if (name == "degrees" || name == "angle") return 90 * static_cast<int32_t>(Below(4));
    if (name == "codePage") return oneOf<int32_t>({cp1252, cpUnicode});
    if (name == "flags") return 1 << Below(31);
    return static_cast<int32_t>(Below(Below(4) == 0 ? 22 : 4));
  }

  // Zeros follow, for the operations that take a length or fill a record.
  template <typename Element>
  Element* room(std::string_view text = {}) {
    // Thirty-two buffers are used in turn, so a pointer keeps its content until 32 more have been
    // drawn. The elements are uint64_t for the sake of alignment, as records are laid over them,
    // and 4096 of them leave 32 KiB of zeros.
    auto& bytes = rooms_[nextRoom_++ % rooms_.size()];
    bytes.assign(4096, 0);
    auto* elements = reinterpret_cast<Element*>(bytes.data());
    if constexpr (std::is_integral_v<Element>) std::copy(text.begin(), text.end(), elements);
    if constexpr (requires { elements->StructSize; }) elements->StructSize = sizeof(Element);
    if constexpr (std::is_same_v<Element, TPDFMatrix>) {
      // One matrix in eight stays all zeros, which squeezes everything into a point. The others
      // only scale and shift, and the names given here are what number() chooses its values by.
      if (Below(8) != 0) *elements = {number("scale"), 0, 0, number("scale"), number("x"), number("y")};
    }
    if constexpr (std::is_same_v<Element, TPDFRect>) *elements = {0, 0, number("right"), number("top")};
    return elements;
  }

  // The order of the branches matters. intptr_t is itself an integral type and must be caught
  // before whole() would make a small number of it; like callbacks, it gets null. The strings have
  // to come before the last branch, which takes any other pointer for a record to be filled.
  template <typename Type>
  Type draw(std::string_view name) {
    using Element = std::remove_const_t<std::remove_pointer_t<Type>>;
    if constexpr (std::is_same_v<Type, bool>) {
      return Below(2) == 0;
    } else if constexpr (std::is_floating_point_v<Type>) {
      return number(name);
    } else if constexpr (std::is_same_v<Type, intptr_t> || std::is_function_v<Element>) {
      return {};
    } else if constexpr (std::is_integral_v<Type>) {
      return static_cast<Type>(whole(name));
    } else if constexpr (std::is_same_v<Type, const char*> || std::is_same_v<Type, const char16_t*>) {
      // A path leads to the small picture that Round has written, so that operations that read a
      // file find one.
      if (name == "path" || name.ends_with("Path")) return room<Element>(picturePath);
      // Few and short, so that names recur. Among them are the empty text, a byte above 127,
      // parentheses, which delimit strings in PDF, and a line break.
      return room<Element>(oneOf({"", "a", "b", "Caf\xE9 (1)", "Helvetica", "Courier", "two\rlines"}));
    } else if constexpr (std::is_void_v<Element>) {
      return room<char>("bytes");
    } else {
      return room<Element>();
    }
  }

  std::mt19937 random_;
  std::array<std::vector<uint64_t>, 32> rooms_;
  size_t nextRoom_ = 0;
};

// The call is a plain function pointer, so the lambdas behind it capture nothing and get the
// engine and the lot as arguments.
struct Operation {
  std::string name;
  void (*call)(IPDF&, Lot&);
};

std::vector<Operation> listOperations() {
// The parameter's name goes along as text, since number(), whole() and draw() choose by it.
#define DRAW(type, name) lot.Draw<type>(#name)
// The braces matter: a braced list is evaluated from left to right, whereas the order of a
// function's arguments is left to the compiler. Drawing into the tuple first makes a seed give the
// same arguments everywhere.
#define DIRECT(Result, name, ...)                                             \
  {#name, [](IPDF& pdf, [[maybe_unused]] Lot& lot) {                          \
     const std::tuple inOrder{VIDUDI_EACH(DRAW, __VA_ARGS__)};                \
     std::apply([&](auto... arguments) { pdf.name(arguments...); }, inOrder); \
   }},
#define OPERATION(Result, FlatResult, flat, name, ...) DIRECT(Result, name, __VA_ARGS__)
  std::vector<Operation> operations = {
#include "public/operations/all.inc"
  };
  // These end the document (a destination does when its name is taken), write files, search the machine, or
  // take the caller's bytes for content.
  const std::regex apart(
      "(CreateNamedDest|CreateNewPDF|BeginDoc|OpenOutputFile|CloseFile|CloseAndSign|GetSignatureDigest|"
      "FreePDF|SetErrorMode|"
      "SetOn|SetProgressProc|EncryptPDF|ReEncryptPDF|DecryptPDF|SelfTest|CreateImage|SetUseSystemFonts|"
      "SetUseStdFonts|SetFontSearchOrder|AddFontSearchPath|SetContent|OpenImport|CloseImport|CheckConf).*");
  // The whole name has to match, but the pattern ends in .*, so each alternative works as a
  // prefix: SetOn removes all operations that begin with it.
  std::erase_if(operations, [&](const Operation& each) { return std::regex_match(each.name, apart); });
  return operations;
}

struct Round {
  // Every fourth seed is a huge round; among the usual eight these are 3 and 7. The picture has
  // two by two grey pixels, the bytes a to d, and the temporary stream closes it before any
  // operation can open it.
  explicit Round(uint32_t seed) : lot(seed) {
    lot.isHuge = seed % 4 == 3;
    lot.picturePath = TestFile("picture.pgm");
    std::ofstream(lot.picturePath) << "P5 2 2 255\nabcd";
    if (fromEnvironment("ANY_ORDER_TRACE", 0)) lot.trace = &std::cerr;
  }

  // The open document is checked before each call, since a fatal error may have ended it in the
  // middle of the loop.
  void Call(int times) {
    static const std::vector<Operation> operations = listOperations();
    for (int i = 0; i < times && rbpdfHaveOpenDoc(pdf); ++i) {
      const Operation& operation = operations[lot.Below(operations.size())];
      if (lot.trace) *lot.trace << '\n' << operation.name << std::flush;
      operation.call(*pdf, lot);
    }
  }

  void EndAll() {
    while (rbpdfCloseTag(pdf)) continue;
    while (rbpdfEndPage(pdf)) continue;
  }

  // False when a fatal error has ended the document.
  bool Write(const std::string& path) {
    // Each of the four pages gets 300 calls while it is open and 60 more after EndAll, which begin
    // outside a page. The font is set anew each time, so that text operations have one to work
    // with.
    rbpdfCreateNewPDFWfile(pdf, path.c_str());
    for (int page = 0; page < 4; ++page) {
      rbpdfAppend(pdf);
      // The names 0 to 3 are used once each, because a name that is taken would end the document.
      rbpdfCreateNamedDestA(pdf, std::to_string(page).c_str(), page + 1, dtFit, 0, 0, 0, 0);
      rbpdfSetFontA(pdf, "Helvetica", fsNone, 10, false, cp1252);
      Call(300);
      EndAll();
      Call(60);
      EndAll();
    }
    // Also a progress callback may call whatever it likes.
    if (lot.Below(2) == 0) {
      // The round passes itself as the user data and is cast back in the callback, which cannot
      // capture. The calls then run from inside CloseFile.
      rbpdfSetProgressProc(pdf, this, nullptr, [](const void* round, int32_t) {
        static_cast<Round*>(const_cast<void*>(round))->Call(100);
        return 0;
      });
    }
    if (lot.trace) *lot.trace << "\nCloseFile\n";
    return rbpdfCloseFile(pdf);
  }

  // Declared before the engine and so destroyed after it: pointers into the lot's buffers stay
  // valid as long as the engine exists.
  Lot lot;
  Engine pdf;
};

// Ghostscript gives up where a drawing leaves the range of its fixed-point numbers, though the file is sound.
testing::AssertionResult isReadable(const std::string& path) {
  // The word is printed only if all three tools succeed, and their normal output is dropped.
  // Warnings may precede it, hence the test of the end alone.
  const std::string output = OutputOf("( (qpdf --check '" + path + "' && pdftotext '" + path +
                                      "' - && mutool trace '" + path + "') >/dev/null && echo readable)");
  return output.ends_with("readable\n") ? testing::AssertionSuccess() : testing::AssertionFailure() << output;
}

TEST(AnyOrderOfCalls, GivesASoundFile) {
  const int first = fromEnvironment("ANY_ORDER_FIRST", 0);
  const int rounds = fromEnvironment("ANY_ORDER_ROUNDS", 8);
  int closed = 0;
  for (int seed = first; seed < first + rounds; ++seed) {
    Round round(static_cast<uint32_t>(seed));
    const std::string path = TestFile("round" + std::to_string(seed) + ".pdf");
    const bool isClosed = round.Write(path);
    if (round.lot.trace) *round.lot.trace << round.pdf.TakeErrors();
    // A round that a fatal error has ended leaves no file to judge.
    if (!isClosed) continue;
    ++closed;
    EXPECT_TRUE(round.lot.isHuge ? isReadable(path) : IsValidPdf(path)) << "round " << seed;
  }
  // Keeps the test from passing because hardly any round got as far as a file: of 8 rounds at
  // least 8 / 3 = 2 must close.
  EXPECT_GE(closed, rounds / 3);
}

TEST(AnyOrderOfCalls, WhatHasNoAreaOrNoNameDoesNoHarm) {
  Engine pdf;
  const std::string path = TestFile("flat.pdf");
  rbpdfCreateNewPDFWfile(pdf, path.c_str());
  EXPECT_FALSE(rbpdfSetPageWidth(pdf, 1e6));
  EXPECT_FALSE(rbpdfSetBBox(pdf, pbMediaBox, 0, 0, 100, 1e300));
  rbpdfAppend(pdf);
  EXPECT_EQ(rbpdfCreateSigField(pdf, "", -1, 10, 10, 100, 50), kEmptyFieldName);
  // Placed at a height of 50, this template asks for a ratio of 50 / 1e-9 = 5e10.
  const int32_t thin = rbpdfBeginTemplate(pdf, 50, 1e-9);
  rbpdfRectangle(pdf, 0, 0, 50, 50, fmStroke);
  rbpdfEndTemplate(pdf);
  EXPECT_TRUE(rbpdfPlaceTemplate(pdf, thin, 10, 10, 50, 50));
  rbpdfSetFontA(pdf, "Helvetica", fsNone, 10, false, cp1252);
  rbpdfSetCharacterSpacing(pdf, 2);
  const TPDFRect box = {0, 0, 50, 50};
  // The first scale is 0, so every x falls on 0 and the matrix has no inverse.
  const TPDFMatrix flat = {0, 0, 0, 1, 0, 0};
  const int32_t flattened = rbpdfBeginTemplateEx(pdf, &box, &flat);
  rbpdfSetFontA(pdf, "Helvetica", fsNone, 10, false, cp1252);
  rbpdfWriteTextA(pdf, 10, 10, "flat", 4);
  rbpdfEndTemplate(pdf);
  EXPECT_TRUE(rbpdfPlaceTemplate(pdf, flattened, 10, 10, 50, 50));
  rbpdfScaleCoords(pdf, 1e-9, 1);
  EXPECT_TRUE(rbpdfWriteTextA(pdf, 10, 10, "flat", 4));
  EXPECT_GE(rbpdfCreateCheckBox(pdf, "box", "Yes", true, -1, 10, 10, 20, 20), 0);
  rbpdfEndPage(pdf);
  ASSERT_TRUE(rbpdfCloseFile(pdf)) << pdf.TakeErrors();
  EXPECT_TRUE(IsValidPdf(path));
}

}  // namespace
