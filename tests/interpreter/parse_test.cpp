// What the callbacks of a parse hear of a content, and what becomes of the content.
#include <gtest/gtest.h>
#include <sys/resource.h>
#include <unistd.h>

#include <fstream>
#include <sstream>

#include "interpreter/analysis/analysis.h"
#include "interpreter/parser/base_adaptor.h"
#include "interpreter/scene.h"

namespace Vidudi {
namespace {

using namespace std::string_literals;

// Tests write a content by hand into a Scene, parse it and compare a transcript of what the
// callbacks were told. The callbacks from listener capture nothing, so they append to this one
// stream through note. It is shared by the tests, and eventsOf empties it before a parse and reads
// it afterwards. Tests on memory, on changes to the content or on callbacks that interfere call
// parseContent directly.
std::ostringstream heard;

// An event is its name, the values after blanks, and a semicolon: note("m", 1, 2) adds "m 1 2;".
// Numbers have the six digits that a stream prints by default. The returned 0 lets a callback pass
// it on, so that the parse continues.
template <class... Values>
int32_t note(const char* event, const Values&... values) {
  heard << event;
  ((heard << ' ' << values), ...);
  heard << ';';
  return 0;
}

TPDFParseInterface listener() {
  using P = const void*;
  // Callbacks that are not set below leave no trace in the transcript, so a change of font, for
  // example, shows only in the widths of text.
  TPDFParseInterface on;
  on.MoveTo = [](P, P, double x, double y) { return note("m", x, y); };
  on.LineTo = [](P, P, double x, double y) { return note("l", x, y); };
  on.Rectangle = [](P, P, double x, double y, double w, double h) { return note("re", x, y, w, h); };
  on.ClosePath = [](P, P, int32_t mode) { return note("paint", mode); };
  on.ClipPath = [](P, P, bool evenOdd, int32_t mode) { return note("clip", evenOdd, mode); };
  on.SetLineWidth = [](P, P, double width) { note("w", width); };
  on.SetExtGState = [](P, P, const TPDFExtGState2* state) { note("gs", state->FillAlpha); };
  // The phase arrives as an integer, so 1.9 is heard as 1. A solid line may have no lengths, which
  // is noted as -1.
  on.SetLineDashPattern = [](P, P, const double* lengths, uint32_t count, int32_t phase) {
    note("d", count, phase, lengths ? lengths[0] : -1);
  };
  on.SetFillColor = [](P, P, const double* c, uint32_t count, int32_t kind, P) {
    note("fill", count, kind, c[0]);
  };
  on.BeginTemplate = [](P, P, int32_t, const double*, const TPDFMatrix*) { return note("form"); };
  on.EndTemplate = [](P) { note("end"); };
  // Each string of an array stands in its own parentheses. The adjustments between them are not
  // listed and show only in the width.
  on.ShowTextArrayW = [](P, const TTextRecordA* codes, const TPDFMatrix* m, const TTextRecordW* text,
                         uint32_t count, double width, bool) {
    std::string strings;
    for (uint32_t i = 0; i < count; ++i)
      strings += "(" + std::string(text[i].Text, text[i].Text + text[i].Length) + ")";
    return note("text", strings, m->e, m->f, width);
  };
  on.InsertImage = [](P, const TPDFImage* image) {
    return note("image", image->Width, image->Height, image->BitsPerPixel, image->ResolutionX,
                std::string(image->Buffer, image->Buffer + image->BufSize));
  };
  return on;
}

// The events, and the number of the error that has ended them.
std::string eventsOf(Scene& scene) {
  // Without this the events of an earlier parse would come first.
  heard.str("");
  const int32_t code = parseContent(scene.context, nullptr, listener(), pfNone);
  return heard.str() + (code < 0 ? std::to_string(errorNumber(code)) : "");
}

struct Case {
  std::string content, events;
};
// A fresh Scene for each case keeps state and changed content from reaching the next one. The text
// in before is put ahead of the content but not shown in a failure.
void expectEvents(std::initializer_list<Case> cases, const std::string& before = "") {
  for (const Case& c : cases) {
    Scene scene(before + c.content);
    EXPECT_EQ(eventsOf(scene), c.events) << c.content;
  }
}

std::string repeated(const std::string& text, int count) {
  std::string all;
  while (count-- > 0) all += text;
  return all;
}

TEST(Parse, OperatorsAndTheirOperands) {
  // Surplus operands are ignored, so "1 2 3 4 5 l" uses 1 and 2, but 33 of them are an error.
  // Stray characters such as "}" are skipped without losing the operands before them, while an
  // unknown word ends the parse. A clip with a fill is one event carrying the fill's mode; with a
  // stroke it is a clip of mode 10, as for "n", and then the painting. Error 229 is a Q too many,
  // and 297 a missing resource other than a font.
  expectEvents({
      {"0 0 10 20 re f", "re 0 0 10 20;paint 0;"},
      {"b b* B B* f* F h n s S B",
       "paint 5;paint 7;paint 2;paint 9;paint 8;paint 0;paint 11;paint 10;paint 4;paint 1;paint 2;"},
      {"1 2 3 4 5 l +.5 -3. m", "l 1 2;m 0.5 -3;"},
      {"1 2 xyz% 7 m\n", "230"},
      {"1 2 }\x01 % 7 m\n 3 l", "l 1 2;"},
      {"/P<</A[(>>)]/B<</C 1>>>>BDC 1 2 m EMC", "m 1 2;"},
      {"W n W* f W S", "clip 0 10;clip 1 0;clip 0 10;paint 1;"},
      {"[]3 d [3 2]1.9 d", "d 0 0 -1;d 2 1 3;"},
      {"1 0 0 rg /DeviceCMYK cs 0.5 0 0 0 scn", "fill 3 0 1;fill 4 1 0.5;"},
      {"1 l", "230"},
      {repeated("1 ", 33) + "m", "230"},
      {"[" + repeated("1 ", 33) + "]0 d", "230"},
      {"Wn", "230"},
      {"F*", "230"},
      {"fx", "230"},
      {"]", "230"},
      {"0 d", "230"},
      {"1 1 Td", "230"},
      {"8 Tr", "230"},
      {"-1 J", "230"},
      {"99999999999999999999 j", "230"},
      {"/F2 1 Tf", "230"},
      {"/F1 1 Tf (A) Tj", "230"},
      {"BT (A) Tj", "230"},
      {"Q", "229"},
      {"/G gs", "297"},
      {"/S sh", "297"},
      {"/C cs", "297"},
      {"/F1 Do", "297"},
      {"/P scn", "297"},
  });
}

// The width includes adjustments before and between strings, but not one at the end:
// [(A)-120(B)50] is 6.67 + 1.2 + 6.67 = 14.54 wide, and the next text starts .5 earlier, at 14.04.
// An array without strings is heard as empty text and still moves the next one by 10. In the case
// with the double quote, word spacing 2 and character spacing 1 make 16.12 + 2 + 3 * 1 = 21.12. An
// odd last hex digit gets a 0, so 4 is read as 40, "@".
TEST(Parse, TextHasItsPlaceAndWidth) {
  // A and B are 6.67 wide, the space 2.78.
  expectEvents(
      {
          {"1 0 0 1 100 200 Tm (AB)Tj()Tj(A)Tj", "text (AB) 100 200 13.34;text (A) 113.34 200 6.67;"},
          {"[(A)-120(B)50]TJ (A)Tj", "text (A)(B) 0 0 14.54;text (A) 14.04 0 6.67;"},
          {"[-100 -200(A)]TJ [-1000]TJ (B)Tj", "text (A) 0 0 9.67;text  9.67 0 0;text (B) 19.67 0 6.67;"},
          {"50 Tz [(A)-1000(B)]TJ", "text (A)(B) 0 0 11.67;"},
          {"q 50 Tz 9 TL Q T* (A)Tj", "text (A) 0 0 6.67;"},
          {"5 -12 TD (A)' 2 1(A A)\"", "text (A) 5 -24 6.67;text (A A) 5 -36 21.12;"},
          {"3 Ts <41 4\n2 4>Tj", "text (AB@) 0 3 23.49;"},
          {"(\\101\\\n\\((A))Tj", "text (A((A)) 0 0 23.33;"},
          {"/F1 -10 Tf (A)Tj", "text (A) 0 0 -6.67;"},
      },
      "BT /F1 10 Tf ");
}

TEST(Parse, InlineImages) {
  // Where the size of the data is known, it decides over a chance "EI": 2 * 2 bytes make "a EI"
  // the pixels of the first image. Two pixels across 144 points, or two inches, are a resolution
  // of 1. JBIG2 and DCT data are handed on undecoded. Error 146 covers an image that has no data,
  // a side of 0 or a size too large to count; 292 is an unknown filter, and 298 a bad colour
  // space, such as a table whose last index is above 255.
  expectEvents({
      {"144 0 0 72 0 0 cm BI/W 2/H 2/BPC 8/CS/G ID a EI\nEI f", "image 2 2 8 1 a EI;paint 0;"},
      {"BI /Width 1 /Height 1 /BitsPerComponent 8 /ColorSpace /DeviceRGB ID abcEI f",
       "image 1 1 24 0 abc;paint 0;"},
      {"BI /IM true /W 8 /H 1 /D[1 0] /Foo 12 ID a EI", "image 8 1 1 0 a;"},
      {"BI /DP[null<</Predictor 2/Columns 2>>] /W 2/H 1/BPC 8 /F[/AHx/Fl] ID 789C4B64040000C50063> EI f",
       "image 2 1 8 0 ab;paint 0;"},
      {"BI /W 1/H 1/BPC 8/CS[/I/RGB 97<ff0000>]/F/Crypt ID a EI", "image 1 1 8 0 a;"},
      {"BI /W 1/H 1/F/JBIG2Decode ID xEI yEIz EI f", "image 1 1 1 0 xEI yEIz ;paint 0;"},
      {"BI /W 1/H 1/BPC 8/F/DCT ID\r\n\xFF\xD8\xFF\xD9"
       "EI",
       "image 1 1 8 0 \xFF\xD8\xFF\xD9;"},
      {"BI /W 1/H 1/BPC 8/F/AHx ID 61>EI f", "image 1 1 8 0 a;paint 0;"},
      {"BI /W 1/H 1/BPC 8/F/A85 ID @/~>EI f", "image 1 1 8 0 a;paint 0;"},
      {"BI /W 1 /H 1", "146"},
      {"BI /W 0 /H 1 ID a EI", "146"},
      {"BI /W 2000000000 /H 2000000000 /BPC 16 /CS/CMYK ID a EI", "146"},
      {"BI /F /Foo", "292"},
      {"BI /CS /Foo", "298"},
      {"BI /CS [/I /RGB 256 <00>]", "298"},
  });
}

// Each is followed by a path and a sound image.
TEST(Parse, InlineImagesWhoseDataEndIrregularly) {
  // The images need three bytes. Most of these lack the end mark of their filter, and the last two
  // have bytes to spare, before or after the pixels.
  const std::string images[] = {
      "/F/RL ID \x02"
      "abc\nEI",
      "/F/AHx ID 616263EI",
      "/F/A85 ID @:E^\nEI",
      "/F/Fl ID \x78\x9C\x4B\x4C\x4A\6\0\nEI"s,  // without its checksum
      "/F/CCF/DP<</K -1>> ID \x26\xA0\xFF"
      "9EI",
      " ID \r\nabcEI",
      " ID abc123\nEI",
  };
  for (const std::string& image : images) {
    const std::string content =
        "BI/W 3/H 1/BPC 8" + image + " Q\n0 0 1 1 re f BI/W 1/H 1/BPC 8/F/A85 ID @/~>EI f";
    Scene scene("q " + content);
    const std::string events = eventsOf(scene);
    // If the first image ended too early or too late, the Q, the path or the second image would be
    // lost or misread.
    EXPECT_NE(events.find("paint 0;image 1 1 8 0 a;paint 0;"), events.npos) << image << events;
  }
  // "EI" is chance, and there are two bytes too many.
  expectEvents({{"BI/W 13/H 1/BPC 8 ID a EI Q 1 0 rebc\nEI f", "image 13 1 8 0 a EI Q 1 0 re;paint 0;"}});
}

// Not 2 GB on a page of 3 MB.
TEST(Parse, AFalseSizeOfAnInlineImageTakesNoMemory) {
  Scene scene("BI/W 2000000000/H 2000000000/BPC 8/F/Fl ID \x78\x9C\x4B\x64\x04\0\0\xC5\0\x63\nEI"s +
              std::string(3'000'000, ' '));
  // The first number is the size of the address space in pages. The limit is set 1 GB above it,
  // because what the process has already mapped counts too.
  rlim_t pages = 0;
  std::ifstream("/proc/self/statm") >> pages;
  rlimit limit{};
  getrlimit(RLIMIT_AS, &limit);
  // Only the soft limit is lowered; with the hard one unchanged it can be raised again.
  const rlimit tight = {pages * static_cast<rlim_t>(getpagesize()) + 1'000'000'000, limit.rlim_max};
  setrlimit(RLIMIT_AS, &tight);
  const int32_t result = parseContent(scene.context, nullptr, {}, pfNone);
  // This comes before the check, so that the test framework does not run under the limit.
  setrlimit(RLIMIT_AS, &limit);
  EXPECT_EQ(result, 0);
}

TEST(Parse, ChangesNothingButEndsWhatIsOpen) {
  for (const std::string content : {"BI/W 1/H 1/BPC 8 ID a EI", "BI/W 2.5/H 1/BPC 8 ID ab \rEI",
                                    "BI/W 1/H 1/BPC 8/F/AHx ID 61> EI", "} 0 0 1 1 re f"}) {
    Scene scene(content);
    EXPECT_EQ(parseContent(scene.context, nullptr, {}, pfNone), 0);
    // Even oddities such as a width of 2.5 or a stray "}" stay as they were written.
    EXPECT_EQ(scene.Content(), content);
  }
  Scene scene("q q 0 0 1 1 re f");
  EXPECT_EQ(parseContent(scene.context, nullptr, {}, pfNone), 0);
  // Two levels were left open, and one Q is added for each.
  EXPECT_EQ(scene.Content(), "q q 0 0 1 1 re f\nQ\nQ\n");
}

TEST(Parse, LeavesTheLevelsOfThePagesWriterOpen) {
  Scene scene;
  CContentWriter& writer = openWriter(scene.context);
  writer.Rectangle(0, 0, 5, 5);
  writer.Clip(false, fmNoFill);
  writer.Rectangle(0, 0, 9, 9);
  writer.FillPath(fmFill);
  // The writer may have levels open that it will close itself. A Q added by the parse would close
  // them a second time.
  const std::string drawn = scene.Content();
  eventsOf(scene);
  EXPECT_EQ(scene.Content(), drawn);
}

TEST(Parse, AFormInheritsTheStateAndGivesNothingBack) {
  Scene scene("/F1 10 Tf /X Do BT (A)Tj ET");
  scene.AddForm("/X", "BT (B)Tj ET /F1 20 Tf 5 Tc q");
  // The form has no Tf before its text and so draws with the size 10 of the page. Its own size 20,
  // its spacing and its open q end with it, as "A" is again 6.67 wide.
  EXPECT_EQ(eventsOf(scene), "form;text (B) 0 0 6.67;end;text (A) 0 0 6.67;");

  // #52 is "R" and #58 is "X". The Q inside the form may not close the q of the page, so it counts
  // as one too many although a level is open.
  Scene stray("/Device#52GB cs q /#58 Do Q");
  stray.AddForm("/X", "Q");
  EXPECT_EQ(eventsOf(stray), "form;end;229");
}

TEST(Parse, FormsThatNeverEnd) {
  Scene ring("/A Do");
  ring.AddForm("/A", "/B Do");
  ring.AddForm("/B", "/A Do f");
  // /A is not entered again while it is open, yet the rest of /B is still read.
  EXPECT_EQ(eventsOf(ring), "form;form;paint 0;end;end;");

  // The first pair nests about a hundred forms. In the second each form calls the next ten times
  // over twelve levels, which would be 10^12 runs, so the parse must give up on the amount of work
  // and not only on depth.
  for (const auto& [forms, times] : {std::pair(100, 1), std::pair(12, 10)}) {
    Scene scene("/X0 Do");
    for (int i = 0; i <= forms; ++i) {
      const std::string next = "/X" + std::to_string(i + 1) + " Do ";
      scene.AddForm("/X" + std::to_string(i),
                    i < forms ? repeated(next, times) + "%" + repeated("-", 999) : "");
    }
    EXPECT_EQ(isEmptyPage(scene.context), kInvalidOperators);
  }
}

TEST(Parse, AGraphicsStateComesAsItsParts) {
  Scene scene("/Thin gs /Faint gs BT (A)Tj");
  CPDFExtGState& thin = scene.Add<CPDFExtGState>("/Thin");
  thin.lineWidth = 0;
  thin.dash = {std::vector<float>(70, 2), 1};
  thin.font = {&activeFont(scene.context), 100};
  scene.Add<CPDFExtGState>("/Faint").fillAlpha = 0.5;
  // Of the 70 dash lengths 64 are passed on. The state's font of size 100 makes "A" 66.7 wide.
  // /Thin gives no "gs" event, as its parts have callbacks of their own.
  EXPECT_EQ(eventsOf(scene), "w 0;d 64 1 2;gs 0.5;text (A) 0 0 66.7;");
  EXPECT_EQ(scene.context.doc.gState.fontSize, 12) << "the size that the document draws with";
}

// Any result other than 0 cancels. Closing, discarding or replacing the page cancels as well, so
// the parser has to notice by itself that its content is gone.
TEST(Parse, CallbacksMayEndItOrTakeItsPageAway) {
  const std::pair<int32_t (*)(Scene&), int32_t> cases[] = {
      {[](Scene&) { return 1; }, kCanceled},
      {[](Scene&) { return -1; }, kCanceled},
      {[](Scene& s) { return closeCanvas(s.context); }, kCanceled},
      {[](Scene& s) {
         s.context.DiscardDocument();
         return 0;
       },
       kCanceled},
      {[](Scene& s) { return replaceContent(s.context, s.Page(), std::vector<uint8_t>(99, ']')); },
       kCanceled},
      {[](Scene& s) {
         // Added text does not cancel the parse, but it is not read either: a "]" would be an
         // error.
         s.Page().content.Write(std::string(100'000, ']'));
         return 0;
       },
       0},
  };
  for (const auto& [action, result] : cases) {
    Scene scene("1 2 l 3 4 l 5 6 m");
    // One data pointer has to carry both the action and its scene.
    const auto bound = std::pair(action, &scene);
    TPDFParseInterface on;
    on.LineTo = [](const void* data, const void*, double, double) {
      const auto [run, target] = *static_cast<decltype(&bound)>(data);
      return run(*target);
    };
    EXPECT_EQ(parseContent(scene.context, &bound, on, pfNone), result);
  }
}

}  // namespace
}  // namespace Vidudi
