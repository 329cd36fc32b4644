/*
 * Writes dictionaries, streams and strings into an ObjectFrame and compares the exact bytes.
 * Text() hands out what was written since its last call, so one test can look at several objects
 * in turn. An ObjectDict finishes its object on End, on EndWithStream or when it leaves its scope,
 * and the text is complete only after that.
 */
#include "objects/core/key_writer.h"

#include <gtest/gtest.h>

#include <memory>

#include "objects/core/pdf_text.h"
#include "objects/page/resource_use.h"
#include "support/object_frame.h"

using namespace Vidudi;
using Object = EmptyObject<DEDIRO::CBaseObject>;
using DEDIRO::TDualString;
using namespace std::string_view_literals;

TEST(KeyWriter, LeavesOutWhatIsNotSet) {
  ObjectFrame frame;
  Object unused;
  frame.Number(unused);
  // The object keeps its number but is not in use, so a reference to it would lead nowhere and has
  // to be left out.
  unused.ClearInUse();
  {
    ObjectDict keys(frame, 9);
    // The last argument is the default; a value equal to it is not written.
    keys.Int("/Rotate", 0, 0);
    keys.Real("/CA", 1.0, 1.0);
    keys.Bool("/Open", false, false);
    keys.Name("/S", "");
    keys.Name("/NM", TPDFName());
    // The index picks a name from the array. Here it picks the empty one, and the -1 below picks
    // none.
    keys.Name("/Tabs", std::array{"/R"sv, ""sv}, 1);
    keys.Name("/Tabs", std::array{"/R"sv}, -1);
    keys.Text("/T", TDualString());
    keys.Ref("/P", 0u);
    keys.Ref("/P", nullptr);
    keys.Ref("/P", &unused);
    keys.Refs("/Kids", std::vector{&unused});
    keys.Reals("/Rect", std::vector<float>());
    keys.Color("/C", Vidudi::NO_COLOR);
    // Such a dictionary opens only when something is put into it, so two empty ones leave no
    // trace.
    SubDict empty = keys.DictIfAny("/AP");
    SubDict inner = empty.DictIfAny("/N");
  }
  EXPECT_EQ(frame.Text(), "9 0 obj\r<<>>\rendobj\r");
}

TEST(KeyWriter, RefusesToLoseAnObjectThatNobodyHasNumbered) {
  ObjectFrame frame;
  const Object forgotten;
  ObjectDict keys(frame, 9);
  keys.RefIfNumbered("/ToUnicode", forgotten);
  // Leaving the key out silently would lose the object, so Ref throws, while RefIfNumbered accepts
  // the missing number. The key is not begun before the throw, and the dictionary can still be
  // ended properly.
  EXPECT_THROW(keys.Ref("/P", &forgotten), DEDIRO::CDrvException);
  keys.End();
  EXPECT_EQ(frame.Text(), "9 0 obj\r<<>>\rendobj\r");
}

TEST(KeyWriter, WritesValues) {
  ObjectFrame frame;
  std::vector<std::unique_ptr<Object>> kids;
  for (int i = 0; i < 2; ++i) frame.Number(*kids.emplace_back(std::make_unique<Object>()));
  ObjectDict keys(frame, 9);
  keys.Int("/Rotate", -90, 0);
  keys.Real("/CA", 0.5, 1.0);
  keys.Bool("/Open", true);
  keys.Name("/S", "/URI");
  keys.Name("/N", TPDFName("A B"));
  // The parenthesis is escaped, and the euro sign moves from 0x80 to 0xA0, its place in
  // PDFDocEncoding.
  keys.Text("/T", TDualString("a(\x80"sv));
  // A letter outside that encoding turns the string into UTF-16 behind the mark FE FF.
  keys.Text("/U", TDualString(u"\u0142"sv));
  // Unlike Name and Text, String writes an empty value too.
  keys.String("/DA", "");
  keys.Ref("/P", kids[0].get());
  keys.Refs("/Kids", kids);
  keys.Reals("/Rect", {0, 1.5, 1e3, 2});
  keys.Ints("/D", std::array{3, -2});
  keys.Color("/C", 0x0000FF);
  {
    SubDict outer = keys.DictIfAny("/AP");
    SubDict inner = outer.DictIfAny("/N");
    // This first key opens both waiting dictionaries; they close in reverse order at the end of
    // the block.
    inner.Ref("/On", 7);
  }
  keys.Dict("/MK");
  keys.Raw("/Dest").Printf("[%d]", 1);
  EXPECT_EQ(keys.End(), 0);
  EXPECT_EQ(
      frame.Text(),
      "9 0 obj\r<</Rotate -90/CA 0.5/Open true/S/URI/N/A#20B/T(a\\(\xA0)/U(\xFE\xFF\x01\x42)/DA()/P 5 0 R"
      "/Kids[5 0 R 6 0 R]/Rect[0 1.5 1000 2]/D[3 -2]/C[1 0 0]/AP<</N<</On 7 0 "
      "R>>>>/MK<<>>/Dest[1]>>\rendobj\r");
}

TEST(KeyWriter, Streams) {
  ObjectFrame frame;
  DEDIRO::CStream data(64);
  data.Write(std::string(500, 'x'));
  // An offset of 497 leaves the last 3 of 500 bytes.
  ObjectDict(frame, 5).EndWithStream(data, {.offset = 497, .metadata = true});
  EXPECT_EQ(frame.Text(),
            "5 0 obj\r<</Type/Metadata/Subtype/XML/Length 3>>stream\r\nxxx\nendstream\r\nendobj\r");
  frame.compressLevel = 1;
  ObjectDict(frame, 6).EndWithStream(data);
  EXPECT_NE(frame.Text().find("<</Filter/FlateDecode/Length "), std::string::npos);
  EXPECT_EQ(data.GetSize(), 500);  // the source stays as it is
  // An empty stream gets no filter, although compression is still on.
  ObjectDict(frame, 7).EndWithStream(DEDIRO::CStream(64));
  EXPECT_EQ(frame.Text(), "7 0 obj\r<</Length 0>>stream\r\n\nendstream\r\nendobj\r");
}

TEST(PdfText, RecordsKeepTheirFormWhenWritten) {
  ObjectFrame frame;
  const TDualString euro("\x80"sv);
  WriteEntry(euro, "/V", frame);
  WriteRaw(euro, frame.Out());
  EXPECT_EQ(frame.Text(), "/V(\xA0)\xA0");
  // The conversion to 0xA0 happens on the way out; the record keeps its 0x80.
  EXPECT_EQ(euro.ansi(), "\x80");
  EXPECT_EQ(DEDIRO::EscapePDFString("a(b)\\c\r\n\t\b\f"), "(a\\(b\\)\\\\c\\r\\n\\t\\b\\f)");
  EXPECT_EQ(DEDIRO::EscapePDFString("a)", false), "a\\)");
  // Without the second argument's parentheses an empty string would vanish, so it gets them all
  // the same.
  EXPECT_EQ(DEDIRO::EscapePDFString("", false), "()");
}

TEST(ResourceUse, NamesOfOneResource) {
  EmptyObject<DEDIRO::CBaseResource> font(DEDIRO::ResourceKind::Font);
  font.SetResName("/Fo1");
  font.SetNumber(12);
  ResourceUse use{&font, false, {}};
  use.AddResourceAlias("/F1");
  // Once there is an alias, the resource's own name no longer matches unless it is added as well.
  EXPECT_FALSE(use.MatchResourceNameStr("/Fo1"));
  use.AddResourceAlias("/Fo1");
  EXPECT_TRUE(use.MatchResourceName("/F1 12 Tf"));
  EXPECT_TRUE(use.MatchResourceName("/Fo1"));
  EXPECT_TRUE(use.MatchResourceName("/F1[]"));
  // The name must end where the alias ends, at a space, a delimiter or the end of the text; /F12
  // is another name.
  EXPECT_FALSE(use.MatchResourceName("/F12 12 Tf"));
  EXPECT_FALSE(use.MatchResourceName(""));
  ObjectFrame frame;
  use.WriteResourceEntries(frame.Out());
  EXPECT_EQ(frame.Text(), "/F1 12 0 R/Fo1 12 0 R");
}
