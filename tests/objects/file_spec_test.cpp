/*
 * Checks file specifications, the files embedded in them and the name tree that lists them. The
 * first tests compare the written text, including the filters of an embedded file. The others
 * attach files to a TEmbeddedFileList, save a document and let qpdf and pdfdetach find them again,
 * which proves the tree usable and not just well formed. There the list is added to the frame
 * first, as the catalogue entries need its number.
 */
#include "objects/catalog/file_spec.h"

#include <gtest/gtest.h>

#include <string>

#include "foundation/text/encoding.h"
#include "support/object_frame.h"
#include "support/pdf_check.h"

using namespace Vidudi;
using namespace DEDIRO;

namespace {

Bytes bytesOf(std::string_view text) {
  return Bytes(std::span(reinterpret_cast<const uint8_t*>(text.data()), text.size()));
}

// One name serves as key in the tree and as both file names. The list owns the specification
// through a pointer, so the returned reference survives further calls.
CPDFFileSpec& attach(TEmbeddedFileList& list, const TDualString& name, std::string_view data,
                     bool compressed = false) {
  CPDFFileSpec& spec = *list.files.emplace_back(std::make_unique<CPDFFileSpec>());
  spec.name = spec.fileName = spec.unicodeFileName = name;
  EXPECT_EQ(spec.AddFile().SetContents(bytesOf(data), compressed), 0);
  return spec;
}

// The names and the collection in the catalogue.
std::string entriesOf(const TEmbeddedFileList& list) {
  std::string entries = "/Names<</EmbeddedFiles " + ObjectFrame::Ref(list) + ">>";
  if (list.collection) entries += "/Collection " + ObjectFrame::Ref(*list.collection);
  return entries;
}

// Matches do not overlap, as the search goes on behind each one. The part must not be empty, or
// the position would never advance.
size_t count(const std::string& text, const std::string& part) {
  size_t result = 0;
  for (size_t at = text.find(part); at != std::string::npos; at = text.find(part, at + part.size())) ++result;
  return result;
}

// A document in which only embedded files are encrypted. The frame leaves them plain.
struct FilesOnlyFrame : ObjectFrame {
  bool EncryptsOnlyFiles() const override { return true; }
};

}  // namespace

TEST(FileSpec, WrittenForms) {
  ObjectFrame frame;
  CPDFFileSpec plain;
  plain.fileName = TDualString("a.txt");
  frame.Add(plain);
  EXPECT_EQ(frame.Text(), "5 0 obj\r<</Type/Filespec/F(a.txt)>>\rendobj\r");

  CPDFFileSpec full;
  full.fileName = TDualString("a.txt");
  full.unicodeFileName = TDualString("b.txt");
  full.dosFileName = TDualString("c");
  full.macFileName = TDualString("d");
  full.unixFileName = TDualString("e");
  full.description = TDualString("f");
  full.isURL = full.isVolatile = true;
  // The deleted file gets no number and no entry in /EF. The next one therefore becomes object 7,
  // and its empty key is written as /Null.
  full.AddFile().ClearInUse();
  full.AddFile().efKeys = {TPDFName()};
  frame.Add(full);
  const std::string text = frame.Text();
  EXPECT_EQ(text.substr(0, text.find("7 0 obj")),
            "6 0 obj\r<</Type/Filespec/F(a.txt)/UF(b.txt)/DOS(c)/Mac(d)/Unix(e)/Desc(f)/FS/URL/V true"
            "/EF<</Null 7 0 R>>>>\rendobj\r");
}

TEST(FileSpec, EmbeddedFileKeepsItsFilters) {
  const auto write = [](ObjectFrame& frame, TFilterList filters, bool compress) {
    CPDFEmbeddedFile file;
    file.filters = std::move(filters);
    file.compressOnWrite = compress;
    file.Write(std::string(100, 'x'));
    frame.Add(file);
    // The data is released once it has been written.
    EXPECT_EQ(file.GetMemSize(), 0);
    const std::string text = frame.Text();
    // 13 is the length of the text searched for. What lies between it and the length is the
    // filters and their parameters.
    const size_t begin = text.find("/EmbeddedFile") + 13;
    return text.substr(begin, text.find("/Length") - begin);
  };
  ObjectFrame frame;
  FilesOnlyFrame encrypted;
  // Just the second filter has parameters. The array then needs a null for the first, because
  // filters and parameters are matched by position.
  const TFilterList two = {{dfASCII85Decode}, {dfFlateDecode, TDecodeParms{.predictor = 12, .columns = 5}}};
  EXPECT_EQ(write(frame, {}, false), "");
  EXPECT_EQ(write(frame, {}, true), "/Filter/FlateDecode");
  // Data that already has this filter is not compressed a second time, so a single filter is
  // written.
  EXPECT_EQ(write(frame, {{dfFlateDecode, TDecodeParms()}}, true), "/Filter/FlateDecode/DecodeParms<<>>");
  // An entry for no filter is left out and takes no place in the array.
  EXPECT_EQ(write(frame, {{dfASCII85Decode}, {dfNone}, {dfFlateDecode}}, false),
            "/Filter[/ASCII85Decode/FlateDecode]");
  EXPECT_EQ(write(frame, two, false),
            "/Filter[/ASCII85Decode/FlateDecode]/DecodeParms[null<</Predictor 12/Columns 5>>]");
  // Encryption is applied last when writing, so its filter must come first for reading, and the
  // parameters move along by one place. Even as the only filter it is written in an array.
  EXPECT_EQ(write(encrypted, two, false),
            "/Filter[/Crypt/ASCII85Decode/FlateDecode]/DecodeParms[<</Name/StdCF>>null<</Predictor "
            "12/Columns 5>>]");
  EXPECT_EQ(write(encrypted, {}, false), "/Filter[/Crypt]/DecodeParms[<</Name/StdCF>>]");
}

TEST(FileSpec, WhatIsKnownOfAFile) {
  ObjectFrame frame;
  TEmbeddedFileList list;
  CPDFFileSpec& spec = attach(list, TDualString("notes.txt"), "some notes", true);
  spec.description = TDualString("Notes");
  // Set after the contents; the saved file has to show this type and date along with the
  // description.
  spec.embeddedFiles[0]->subtype.Assign("text/plain");
  spec.embeddedFiles[0]->params.modDate = TDualString("D:20240102030405Z");
  frame.Add(list);
  const std::string path = TestFile("known.pdf");
  ASSERT_TRUE(frame.Save(path, {.catalog = entriesOf(list)}));
  EXPECT_TRUE(IsValidPdf(path));
  EXPECT_EQ(OutputOf("qpdf --show-attachment=notes.txt " + path), "some notes");
  const std::string known = OutputOf("qpdf --list-attachments --verbose " + path);
  // The checksum is not set anywhere here, yet the saved file must contain that of the plain
  // contents and not of the compressed ones. The output of md5sum starts with its 32 digits.
  const std::string sum = OutputOf("printf 'some notes' | md5sum").substr(0, 32);
  for (const std::string& part :
       {std::string("Notes"), std::string("text/plain"), std::string("D:20240102030405Z"), sum}) {
    EXPECT_NE(known.find(part), std::string::npos) << known;
  }
}

TEST(FileSpec, EveryAttachmentIsFound) {
  constexpr size_t kCount = 4097;
  ObjectFrame frame;
  TEmbeddedFileList list;
  for (size_t i = 0; i < kCount; ++i) {
    const std::string number = std::to_string(i);
    // The tree is sorted by text and not by number: "file 10" comes before "file 2". The order in
    // the list is thus not the order in the tree.
    attach(list, TDualString("file " + number), "data of " + number);
  }
  frame.Add(list);
  const std::string path = TestFile("many.pdf");
  ASSERT_TRUE(frame.Save(path, {.catalog = entriesOf(list)}));
  EXPECT_TRUE(IsValidPdf(path));
  const std::string listed = OutputOf("pdfdetach -list " + path);
  EXPECT_EQ(listed.substr(0, 19), "4097 embedded files");
  // The colon leaves out the heading, which also contains the word.
  EXPECT_EQ(count(listed, ": file "), kCount);
  // One run of qpdf for each would take minutes: all of the list, and some through the limits of the nodes.
  EXPECT_EQ(count(OutputOf("qpdf --list-attachments " + path), "file "), kCount);
  for (size_t i : {0, 63, 999, 4096}) {
    const std::string number = std::to_string(i);
    EXPECT_EQ(OutputOf("qpdf '--show-attachment=file " + number + "' " + path), "data of " + number);
  }
}

// Programs look them up by their letters: a name from a file may be UTF-16 without need.
TEST(FileSpec, AreFoundByNameWhateverFormTheirNamesHave) {
  // The names are sorted before and behind the UTF-16 name, and one of them starts with a byte
  // whose character has quite a different code in Unicode. Readers search the tree by order, so a
  // key out of place could be listed and still not be found.
  for (const char* own : {"delivery.csv", "\x85.csv", "z\xFC.csv"}) {
    ObjectFrame frame;
    TEmbeddedFileList list;
    attach(list, TDualString(u"factur-x.xml"), "invoice");
    attach(list, TDualString(own), "own");
    attach(list, TDualString("\xE9.csv"), "other");
    frame.Add(list);
    const std::string path = TestFile("found.pdf");
    ASSERT_TRUE(frame.Save(path, {.catalog = entriesOf(list)}));
    const auto contentOf = [&](const std::string& name) {
      return OutputOf("qpdf '--show-attachment=" + name + "' " + path);
    };
    EXPECT_EQ(contentOf("factur-x.xml"), "invoice");
    // The command line takes UTF-8, whatever form the name has in the document.
    EXPECT_EQ(contentOf(DEDIRO::UnicodeToUTF8(TDualString(own).toUnicode())), "own");
    EXPECT_EQ(contentOf("é.csv"), "other");
  }
}

TEST(FileSpec, TheDefaultFileIsNamedAsInTheTree) {
  ObjectFrame frame;
  TEmbeddedFileList list;
  attach(list, TDualString(u"b"), "1");
  attach(list, TDualString(u"\u0142"), "2");
  attach(list, TDualString("a"), "3");
  // Deleted before writing, so three files remain for the tree and for the list at the end.
  attach(list, TDualString("gone"), "4").ClearInUse();
  list.collection = std::make_unique<CPDFCollection>();
  list.collection->defaultFile = TDualString("b");
  frame.Add(list);
  frame.Add(*list.collection);
  EXPECT_EQ(list.files[0]->name.unicode(), u"b") << "handles stay as they were";
  // It was set in single bytes, while the file has its name in UTF-16. Writing changes the default
  // to the form of the key, since the two must agree for the file to be recognised.
  EXPECT_TRUE(list.collection->defaultFile.isUnicode());
  const std::string path = TestFile("names.pdf");
  ASSERT_TRUE(frame.Save(path, {.catalog = entriesOf(list)}));
  EXPECT_TRUE(IsValidPdf(path));
  EXPECT_EQ(OutputOf("qpdf --show-attachment=a " + path), "3");
  EXPECT_EQ(OutputOf("qpdf --show-attachment=\u0142 " + path), "2");
  EXPECT_EQ(OutputOf("pdfdetach -list " + path).substr(0, 16), "3 embedded files");
}
