/*
 * Checks how names are converted between text, their stored form and the token written to a PDF.
 * The stored text is UTF-8 with a leading slash; tokens escape special characters as # and two hex
 * digits, and Parse reverses that.
 */
#include "objects/core/pdf_name.h"

#include <gtest/gtest.h>

#include "foundation/errors.h"

using Vidudi::TPDFName;
using Form = TPDFName::Form;

TEST(PdfName, Tokens) {
  struct Case {
    const char* text;
    Form form;
    const char* token;
  };
  for (const Case& c : {Case{"Type", Form::WinAnsi, "/Type"},
                        {"/Type", Form::UTF8, "/Type"},
                        {"A B", Form::WinAnsi, "/A#20B"},
                        {"Caf\xE9", Form::WinAnsi, "/Caf#C3#A9"},
                        {"Caf\xC3\xA9", Form::UTF8, "/Caf#C3#A9"},
                        {"\x85", Form::Raw, "/#83"},
                        {"(1)#/", Form::UTF8, "/#281#29#23#2F"},
                        {"", Form::UTF8, "/Null"}}) {
    EXPECT_EQ(TPDFName(c.text, c.form).token(), c.token);
  }
}

TEST(PdfName, Parse) {
  struct Case {
    std::string_view source;
    int32_t length;
    const char* text;
    const char* rest;
  };
  // The length counts decoded characters without the slash: "/A#20B" gives 3. Parsing stops in
  // front of the next delimiter, and a # without two hex digits stays as it is.
  for (const Case& c : {Case{"/A#20B/", 3, "/A B", "/"},
                        {"/(", 0, "/", "("},
                        {"/A#2", 3, "/A#2", ""},
                        {"/A#G1 1", 4, "/A#G1", " 1"},
                        {"/#", 1, "/#", ""}}) {
    std::string_view source = c.source;
    TPDFName name;
    EXPECT_EQ(name.Parse(source), c.length);
    EXPECT_EQ(name.text(), c.text);
    EXPECT_EQ(source, c.rest);
  }
  std::string_view nothing = " /A";
  EXPECT_EQ(TPDFName().Parse(nothing), DEDIRO::errorCode(Vidudi::E_VALUE_ERROR, 150));
}

TEST(PdfName, Compare) {
  const TPDFName name("Cyan");
  EXPECT_EQ(name.Compare("Cyan"), 0);
  EXPECT_EQ(name.Compare("/Cyan"), 0);
  // The sign is the reverse of strcmp: negative when the argument sorts before the name.
  EXPECT_EQ(name.Compare("Black"), -1);
  EXPECT_EQ(name.Compare("Magenta"), 1);
  TPDFName accent;
  accent.AssignText("Caf\xE9", false);
  EXPECT_EQ(accent.text(), "/Caf\xC3\xA9");
  // The flag says whether the argument is UTF-8, so both spellings of the accent match.
  EXPECT_EQ(accent.CompareText("/Caf\xE9", false), 0);
  EXPECT_EQ(accent.CompareText("Caf\xC3\xA9", true), 0);
  EXPECT_NE(accent.CompareText("Cafe", false), 0);
}
