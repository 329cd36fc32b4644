/*
 * Builds small PDF files as strings, imports them into a new document and checks what became of
 * their form fields and of the actions that name them. A test either merges a whole file or opens
 * it and takes single pages, may then change fields or pages, and calls close() before it looks at
 * the output with outside tools. As close() finishes the document, loops that go on to another
 * case call SetUp() first. Paths such as "pages/1/Annots/2" count from 1 and follow the order in
 * the output, not that of the input.
 */
#include <algorithm>

#include "import/annotated.h"
#include "import/interactive/default_appearance.h"

using namespace Vidudi;

namespace {

using ImportedFields = ImportedParts;

// The dictionary is left open: whoever uses it appends the other entries and the closing ">>".
const std::string kWidget = "<</Subtype/Widget/F 4";
// The numbers 14 and 15 are those of the two pictures in form(), so this fits no other file.
const std::string kStates = "/AP<</N<</Off 14 0 R/On 15 0 R>>>>";

// A text field below two groups, a radio button whose buttons lie in another order, a list and a reset
// button.
std::string form(const std::string& font = "Courier") {
  // The listed objects are numbered from 6 on: 6 and 7 are the groups, 8 the text field, 9 the
  // radio button with 10 and 11, 12 the list, 13 the reset button, 14 and 15 the pictures. Adding
  // one in the middle shifts every reference behind it.
  return Annotated{
      .annots = "8 0 R 11 0 R 10 0 R 13 0 R",
      .objects = {"<</T(a)/FT/Tx/V(inherited)/Kids[7 0 R]>>", "<</T(b)/Parent 6 0 R/Kids[8 0 R]>>",
                  kWidget + "/T(c)/Parent 7 0 R/Rect[20 20 180 40]/AP<</N 14 0 R>>>>",
                  "<</T(radio)/FT/Btn/Ff 32768/V/On/Opt[(x)(y)]/Kids[10 0 R 11 0 R]>>",
                  kWidget + "/Parent 9 0 R/Rect[20 50 40 70]/AS/On" + kStates + ">>",
                  kWidget + "/Parent 9 0 R/Rect[50 50 70 70]/AS/Off/AP<</N<</Off 14 0 R/Two 15 0 R>>>>>>",
                  kWidget + "/T(list)/FT/Ch/Rect[0 0 90 90]/Opt[()[(e)(E)](f)]/V(e)>>",
                  kWidget + "/T(reset)/FT/Btn/Ff 65536/Rect[20 80 40 99]/AP<</N 15 0 R>>"
                            "/A<</S/ResetForm/Fields[(a.b.c)12 0 R]>>>>",
                  SquarePicture("1 0 0"), SquarePicture("0 1 0")},
      .catalog =
          "/AcroForm<</Fields[6 0 R 9 0 R 12 0 R 13 0 R]/DA(/F 9 Tf .5 g)"
          "/DR<</Font<</F<</Subtype/Type1/BaseFont/" +
          font + "/Encoding/WinAnsiEncoding>>>>>>>>",
      .secondPage = "/Annots[12 0 R]"};
}

TEST_F(ImportedFields, KeepTheirLookNamesAndValues) {
  merge(form());
  close();
  expectLooksLike(form());
  EXPECT_TRUE(has("pages/1/Annots/1", "/FT/Tx/T(c)"));
  // The value stands at the topmost group in the input and has to arrive at the text field itself.
  EXPECT_EQ(show("pages/1/Annots/1/V"), "(inherited)");
  EXPECT_EQ(show("pages/1/Annots/1/Parent/Parent/T"), "(a)");
  // The value "On" is the state of object 10, the first of the Kids, so it means the first entry
  // of Opt, which is x. Counting by the order on the page, where 11 comes first, would give y.
  EXPECT_EQ(show("pages/1/Annots/2/Parent/V"), "/x");
  EXPECT_TRUE(has("pages/2/Annots/1", "/Opt[()[(e)(E)](f)]/V(e)"));
}

TEST_F(ImportedFields, FindTheirFontWhateverItsNameEscapes) {
  std::string file = form();
  // In a PDF name #46 stands for F, so both name the same font. The spaces at the end bring the
  // new text to the same 12 characters, so nothing behind it in the file moves.
  const std::string plain = "/F 9 Tf .5 g", escaped = "/#46 9 Tf   ";
  file.replace(file.find(plain), plain.size(), escaped);
  merge(file);
  TPDFFieldEx field{};
  field.StructSize = sizeof field;
  // Handles are tried from 0 on until a field has a font. Should none have one, the assertion ends
  // the loop at the first handle that does not exist.
  for (uint32_t handle = 0; !field.FieldFont; ++handle) ASSERT_TRUE(rbpdfGetFieldEx(pdf, handle, &field));
  EXPECT_STREQ(field.FieldFont, "Courier");
}

TEST_F(ImportedFields, EachOfTwoMergedFormsKeepsItsFieldsAndFonts) {
  merge(form());
  merge(form("Times-Bold"));
  close();
  // The reference 12 0 R of the input has become the name of the list, like the entry that was a
  // name from the start.
  EXPECT_EQ(show("pages/3/Annots/4/A/Fields"), "[(a.b.c)(list)]");
  const std::string look = OutputOf("mutool show '" + path + "' pages/3/Annots/1/DA");
  // The string begins like "(/F 9 Tf", so this skips the parenthesis and takes the name with its
  // slash up to the first space. The slash then serves as the separator in the path below.
  const std::string fontName = look.substr(1, look.find(' ') - 1);
  EXPECT_EQ(show("trailer/Root/AcroForm/DR/Font" + fontName + "/BaseFont"), "/Times-Bold");
  // The font that came first keeps the name F. The second form has to use another name, or its
  // text would change to Courier.
  EXPECT_EQ(show("trailer/Root/AcroForm/DR/Font/F/BaseFont"), "/Courier");
}

TEST_F(ImportedFields, TakeTheirFontsWithThem) {
  merge(form());
  merge(form("Times-Bold"));
  // The second form is on pages 3 and 4. The higher one goes first, since deleting page 3 would
  // turn page 4 into page 3.
  for (const int32_t page : {4, 3}) EXPECT_TRUE(rbpdfDeletePage(pdf, page));
  close();
  EXPECT_EQ(show("trailer/Root/AcroForm/DR/Font/F/BaseFont"), "/Courier");
  EXPECT_EQ(says("grep -ac Times-Bold"), "0");
}

TEST_F(ImportedFields, AreFilledFromFDFAndComeAgainAfterFlattening) {
  const std::string fdf = "%FDF-1.2\n1 0 obj\n<</FDF<</Fields[<</T(a.b.c)/V(filled)>>]>>>>\nendobj\n";
  merge(form());
  EXPECT_TRUE(rbpdfLoadFDFDataEx(pdf, fdf.data(), static_cast<uint32_t>(fdf.size()), "", 0));
  EXPECT_TRUE(rbpdfFlattenForm(pdf));
  rbpdfAppend(pdf);
  // The input is still open after merge(), so its first page can be taken once more when the
  // fields of the first copy have been flattened.
  rbpdfImportPageEx(pdf, 1, 1, 1);
  rbpdfEndPage(pdf);
  close();
  // The filled value is now plain text of page 1, while the field on page 3 comes from the input
  // again and has its old value.
  EXPECT_TRUE(says("pdftotext -l 1", "-").ends_with("filled"));
  EXPECT_EQ(show("pages/3/Annots/1/V"), "(inherited)");
  EXPECT_EQ(show("trailer/Root/AcroForm/DR/Font/F/BaseFont"), "/Courier");
}

TEST_F(ImportedFields, AreCalculatedAndDrawnAnewAlsoWhenTheyComePageByPage) {
  const std::string sum = "/FT/Tx/Rect[0 0 9 9]/AA<</C<</S/JavaScript/JS(x)>>>>>>";
  // CO lists the second field before the first, the reverse of the order in which their pages are
  // taken.
  open(Annotated{.annots = "6 0 R",
                 .objects = {kWidget + "/T(first)" + sum, kWidget + "/T(last)" + sum},
                 .catalog = "/AcroForm<</Fields[6 0 R 7 0 R]/CO[7 0 R 6 0 R]/NeedAppearances true>>",
                 .secondPage = "/Annots[7 0 R]"});
  for (const uint32_t page : {1, 2}) {
    rbpdfAppend(pdf);
    rbpdfImportPageEx(pdf, page, 1, 1);
    rbpdfEndPage(pdf);
  }
  close();
  // The order of calculation is that of the input, although the field to be calculated first
  // arrived last.
  EXPECT_EQ(show("trailer/Root/AcroForm/CO"),
            "[" + referenceTo("pages/2/Annots/1") + referenceTo("pages/1/Annots/1") + "]");
  EXPECT_EQ(show("trailer/Root/AcroForm/NeedAppearances"), "true");
}

TEST_F(ImportedFields, AreCalculatedInEachCopyOfTheirForm) {
  open(Annotated{.annots = "6 0 R",
                 .objects = {kWidget + "/T(sum)/FT/Tx/Rect[0 0 9 9]/AA<</C<</S/JavaScript/JS(x)>>>>>>"},
                 .catalog = "/AcroForm<</Fields[6 0 R]/CO[6 0 R]>>"});
  // The file has two pages, so its second copy starts at page 3.
  for (const int32_t page : {1, 3}) rbpdfImportPDFFile(pdf, page, 1, 1);
  close();
  EXPECT_EQ(show("trailer/Root/AcroForm/CO"),
            "[" + referenceTo("pages/1/Annots/1") + referenceTo("pages/3/Annots/1") + "]");
}

// Pages 1 to 3 share a field, 4 has the terms of business, and 5 is a cover. Each links to the third.
const std::string kContract = [] {
  std::vector<std::string> objects = {"<</Type/Catalog/Pages 2 0 R/AcroForm<</Fields[8 0 R]>>>>",
                                      "<</Type/Pages/Kids[3 0 R 4 0 R 5 0 R 6 0 R 7 0 R]/Count 5>>"};
  // The pages become objects 3 to 7. Each lists the link first, so a widget, where there is one,
  // is the second annotation.
  for (const char* widget : {" 9 0 R", " 10 0 R", " 11 0 R", "", ""}) {
    objects.push_back(std::string("<</Type/Page/Parent 2 0 R/MediaBox[0 0 200 200]/Annots[12 0 R") + widget +
                      "]>>");
  }
  objects.push_back("<</T(customer)/FT/Tx/Kids[9 0 R 10 0 R 11 0 R]>>");
  // After the field, which is object 8, this adds the same widget three times as objects 9 to 11.
  // The link behind them is then object 12, as the pages expect, and leads to object 5, the third
  // page.
  objects.resize(11, kWidget + "/Parent 8 0 R/Rect[0 0 90 9]>>");
  objects.push_back("<</Subtype/Link/Rect[0 0 9 9]/Dest[5 0 R/Fit]>>");
  return SmallPdf(objects);
}();

TEST_F(ImportedFields, PagesOfALetterStayTogetherWhateverComesAgainBetweenThem) {
  struct Case {
    std::string pages;   // 0 for the whole file
    std::string fields;  // for each page, the first that shows the same field; the pages count from 'a'
    std::string links;   // where they lead
  };
  // In "12313123" the second 1 starts a new letter at output page 4, and the third 1 another at
  // page 6, hence "aaaddfff". Page 3 of each letter lies at places 3, 5 and 8, hence the links
  // "ccceehhh". Covers and terms that come again, as in "142434142434", start no new letter.
  const Case cases[] = {
      {"12313123", "aaaddfff", "ccceehhh"},      {"142434142434", "a.a.a.g.g.g.", "eeeeeekkkkkk"},
      {"5135251", ".bb.e.g", "ccccccc"},         {"12323123", "aaaddfff", "ccceehhh"},
      {"524342434", ".b.b.f.f.", "dddddhhhh"},   {"123321", "aaaddd", "cccddd"},
      {"0231231", "aaa..fffiii", "cccccgggjjj"}, {"05235235", "aaa...gg.jj", "ccccchhhkkk"}};
  for (const auto& [pages, fields, links] : cases) {
    SCOPED_TRACE(pages);
    open(kContract);
    rbpdfSetImportFlags(pdf, ifImportAll | ifAllPageObjects);
    for (const char page : pages) {
      if (page == '0') {
        rbpdfImportPDFFile(pdf, 1, 1, 1);
      } else {
        takePage(static_cast<uint32_t>(page - '0'));
      }
    }
    close();
    std::vector<std::string> numbers, owners;
    std::string foundFields, foundLinks;
    const auto nameIn = [](const std::vector<std::string>& list, const std::string& number) {
      // The letter is the place of the first entry with this number. One that is not in the list
      // gives the letter behind the last, so a wrong link shows up as a difference.
      return static_cast<char>('a' + (std::find(list.begin(), list.end(), number) - list.begin()));
    };
    for (size_t i = 1; i <= fields.size(); ++i) {
      numbers.push_back(numberAt("pages/" + std::to_string(i)));
      // A page without a widget yields "null". It is still added, so that places in the list
      // remain page numbers.
      owners.push_back(numberAt("pages/" + std::to_string(i) + "/Annots/2/Parent"));
      foundFields += owners.back() == "null" ? '.' : nameIn(owners, owners.back());
    }
    // The links are read in a second loop because they may lead forward to pages whose numbers the
    // first loop has not collected yet.
    for (size_t i = 1; i <= links.size(); ++i)
      foundLinks += nameIn(numbers, numberAt("pages/" + std::to_string(i) + "/Annots/1/Dest/1"));
    EXPECT_EQ(foundFields, fields);
    EXPECT_EQ(foundLinks, links);
    SetUp();
  }
}

// A cover is followed by several copies of a form, whose button clears the field on the next page.
TEST_F(ImportedFields, ActionsKeepToTheirCopyOfAFormBehindACover) {
  const std::string page = "<</Type/Page/Parent 2 0 R/MediaBox[0 0 200 200]";
  open(SmallPdf({"<</Type/Catalog/Pages 2 0 R/AcroForm<</Fields[6 0 R 7 0 R]>>>>",
                 "<</Type/Pages/Kids[3 0 R 4 0 R 5 0 R]/Count 3>>", page + ">>", page + "/Annots[6 0 R]>>",
                 page + "/Annots[7 0 R]>>",
                 kWidget + "/T(clear)/FT/Btn/Ff 65536/Rect[0 0 9 9]/A<</S/ResetForm/Fields[7 0 R]>>>>",
                 kWidget + "/T(amount)/FT/Tx/Rect[0 0 9 9]>>"}));
  rbpdfSetImportFlags(pdf, ifImportAll);
  // The cover is taken once and the form twice, which makes pages 2 and 3 the first copy and 4 and
  // 5 the second.
  for (const uint32_t number : {1, 2, 3, 2, 3}) takePage(number);
  close();
  EXPECT_EQ(show("pages/2/Annots/1/A/Fields"), "[(amount)]");
  EXPECT_EQ(show("pages/4/Annots/1/A/Fields"), "[(amount)]");
}

// Without its fields an action would act on all others, unless it was to spare them.
TEST_F(ImportedFields, ActionsDoNothingWhileTheirFieldsStayBehind) {
  const std::string button = kWidget + "/FT/Btn/Ff 65536/Rect[0 0 9 9]";
  // With one page the field "far" never arrives, with two it does. The first button refers to it
  // by object and the others by name.
  for (const int32_t pages : {1, 2}) {
    if (pages > 1) SetUp();
    open(Annotated{.annots = "6 0 R 7 0 R 8 0 R",
                   .objects = {button + "/T(send)/A<</S/SubmitForm/F(http://a.example)/Fields[9 0 R]>>>>",
                               button + "/T(clear)/A<</S/ResetForm/Fields[(far)]>>>>",
                               button + "/T(clear others)/A<</S/ResetForm/Fields[(far)]/Flags 1>>>>",
                               kWidget + "/T(far)/FT/Tx/Rect[0 0 9 9]>>"},
                   .secondPage = "/Annots[9 0 R]"});
    rbpdfSetImportFlags(pdf, ifImportAll);
    for (int32_t page = 1; page <= pages; ++page) takePage(page);
    close();
    const std::string fields = pages == 1 ? "null" : "[(far)]";
    EXPECT_EQ(show("pages/1/Annots/1/A/Fields"), fields);
    EXPECT_EQ(show("pages/1/Annots/2/A/Fields"), fields);
    // A submit or reset action without a list covers the whole form, so it has to go. The third
    // has Flags 1, which turns its list into exceptions, and it can stay.
    EXPECT_EQ(show("pages/1/Annots/1/A/S"), pages == 1 ? "null" : "/SubmitForm");
    EXPECT_EQ(show("pages/1/Annots/3/A/S"), "/ResetForm");
  }
}

// The second letter brings its button before its field, when the first one has a field of that name.
TEST_F(ImportedFields, ActionsThatNameAFieldMeanThatOfTheirOwnInput) {
  const Annotated letter = {
      .annots = "6 0 R",
      .objects = {kWidget + "/FT/Btn/Ff 65536/Rect[0 0 9 9]/T(clear)/A<</S/ResetForm/Fields[(page.far)]>>>>",
                  "<</T(page)/Kids[8 0 R]>>", kWidget + "/Parent 7 0 R/T(far)/FT/Tx/V(x)/Rect[0 0 9 9]>>"},
      .catalog = "/AcroForm<</Fields[6 0 R 7 0 R]>>",
      .secondPage = "/Annots[8 0 R]"};
  // When the button of the second copy arrives, the only "page.far" in the document is that of the
  // first copy. Its own follows with the next page.
  for (int32_t copy = 0; copy < 2; ++copy) {
    open(letter);
    rbpdfSetImportFlags(pdf, ifImportAll);
    for (const int32_t page : {1, 2}) takePage(page);
  }
  close();
  EXPECT_EQ(show("pages/1/Annots/1/A/Fields"), "[(page.far)]");
  EXPECT_EQ(show("pages/3/Annots/1/A/Fields"), "[(page.far)]");
}

// Merged files may have two fields of one name. The one whose page comes is meant.
TEST_F(ImportedFields, ActionsFindTheFieldThatComesOfSeveralWithItsName) {
  const std::string far = kWidget + "/T(far)/FT/Tx/Rect[0 0 9 9]>>";
  // Objects 7 and 8 are both called "far". The first of them is on page 2, which is not taken, so
  // a search that stops at the first match would lose the action's target.
  open(Annotated{
      .annots = "6 0 R 8 0 R",
      .objects = {kWidget + "/FT/Btn/Ff 65536/Rect[0 0 9 9]/T(clear)/A<</S/ResetForm/Fields[(far)]>>>>", far,
                  far},
      .catalog = "/AcroForm<</Fields[6 0 R 7 0 R 8 0 R]>>",
      .secondPage = "/Annots[7 0 R]"});
  rbpdfSetImportFlags(pdf, ifImportAll);
  takePage(1);
  close();
  EXPECT_EQ(show("pages/1/Annots/1/A/Fields"), "[(far)]");
}

// Page 1 has a field and page 2 one in a group, page 3 the button that clears both.
std::string formInParts(const std::string& listed) {
  const std::string page = "<</Type/Page/Parent 2 0 R/MediaBox[0 0 200 200]/Annots[";
  return SmallPdf(
      {"<</Type/Catalog/Pages 2 0 R/AcroForm<</Fields[6 0 R 7 0 R 9 0 R]>>>>",
       "<</Type/Pages/Kids[3 0 R 4 0 R 5 0 R]/Count 3>>", page + "6 0 R]>>", page + "8 0 R]>>",
       page + "9 0 R]>>", kWidget + "/T(a)/FT/Tx/V(x)/Rect[0 0 9 9]>>", "<</T(group)/Kids[8 0 R]>>",
       kWidget + "/Parent 7 0 R/T(b)/FT/Tx/V(x)/Rect[0 0 9 9]>>",
       kWidget + "/T(clear)/FT/Btn/Ff 65536/Rect[0 0 9 9]/A<</S/ResetForm/Fields[" + listed + "]>>>>"});
}

// A digit takes a page, 'o' opens the file anew, 'r' renames the latest field "a", 'x' deletes the first
// page.
TEST_F(ImportedFields, ActionsFindTheirFieldsHoweverThePagesCome) {
  const struct {
    const char* steps;
    const char* lists;  // of the buttons
  } kCases[] = {
      {"123", "[(a)(group.b)]"},
      {"321", "[(a)(group.b)]"},
      {"1o2o3", "[(a)(group.b)]"},
      {"3o2o1", "[(a)(group.b)]"},
      {"123xo1", "[(a)(group.b)]"},      // a page is replaced
      {"12r3", "[(renamed)(group.b)]"},  //
      {"123123r", "[(a)(group.b)][(renamed)(group.b)]"},
      {"1231r23", "[(a)(group.b)][(renamed)(group.b)]"},
      {"213rx213", "[(renamed)][(a)(group.b)]"},  // what one letter lost is not that of the other
      {"13", "[(a)]"},
      {"3", "null"},
  };
  const std::string form = formInParts("(a)7 0 R");
  for (const auto& test : kCases) {
    SCOPED_TRACE(test.steps);
    open(form);
    rbpdfSetImportFlags(pdf, ifImportAll);
    // Mirrors the pages of the output by their numbers in the input, so that the buttons can be
    // found again after deletions.
    std::string pages;
    for (const char step : std::string(test.steps)) {
      if (step == 'o') {
        open(form);
      } else if (step == 'x') {
        rbpdfDeletePage(pdf, 1);
        pages.erase(0, 1);
      } else if (step == 'r') {
        // Searches from the highest handle down, which finds the latest "a" when several letters
        // have one. If there is none, the handle falls below 0 and the assertion ends the test.
        int32_t field = rbpdfGetFieldCount(pdf);
        for (const void* name = ""; std::string_view(static_cast<const char*>(name)) != "a";)
          ASSERT_GE(rbpdfGetFieldName(pdf, --field, &name), 0);
        EXPECT_TRUE(rbpdfSetFieldName(pdf, field, "renamed"));
      } else {
        takePage(static_cast<uint32_t>(step - '0'));
        pages += step;
      }
    }
    close();
    std::string lists;
    for (size_t i = 0; i < pages.size(); ++i) {
      // The lists are joined in the order of the output pages, without a separator.
      if (pages[i] == '3') lists += show("pages/" + std::to_string(i + 1) + "/Annots/1/A/Fields");
    }
    EXPECT_EQ(lists, test.lists);
    SetUp();
  }
}

// Chrome ignores references here. Each page may come from a file that was opened anew.
TEST_F(ImportedFields, ActionsHideAllOfAFieldWhateverPageItIsOn) {
  const std::string page = "<</Type/Page/Parent 2 0 R/MediaBox[0 0 200 200]/Annots[";
  const std::string hide = "/FT/Btn/Ff 65536/Rect[0 0 9 9]/A<</S/Hide/T";
  const std::string form =
      SmallPdf({"<</Type/Catalog/Pages 2 0 R/AcroForm<</Fields[5 0 R 8 0 R 9 0 R]>>>>",
                "<</Type/Pages/Kids[3 0 R 4 0 R]/Count 2>>", page + "6 0 R 8 0 R 9 0 R]>>", page + "7 0 R]>>",
                "<</T(name)/FT/Tx/Kids[6 0 R 7 0 R]>>", kWidget + "/Parent 5 0 R/Rect[0 0 9 9]>>",
                kWidget + "/Parent 5 0 R/Rect[0 0 9 9]>>", kWidget + "/T(all)" + hide + " 5 0 R>>>>",
                kWidget + "/T(one)" + hide + " 6 0 R>>>>"});
  rbpdfSetImportFlags(pdf, ifImportAll);
  // The file is opened again for the second page, so its widget has to be joined to a field that
  // came from an earlier opening.
  for (const uint32_t number : {1, 2}) {
    open(form);
    takePage(number);
  }
  close();
  // The first button hides the whole field, which has a widget on the other page too, so it uses
  // the name. The second hides just one widget, for which a name would be too much, so it keeps a
  // reference.
  EXPECT_EQ(show("pages/1/Annots/2/A/T"), "[(name)]");
  EXPECT_EQ(show("pages/1/Annots/3/A/T"), "[" + referenceTo("pages/1/Annots/1") + "]");
}

// An order for several articles: their sheet comes again, and belongs to the customer in front of it.
TEST_F(ImportedFields, ActionsOfAnotherSheetMeanTheFieldsInFrontOfTheFirst) {
  const std::string page = "<</Type/Page/Parent 2 0 R/MediaBox[0 0 200 200]/Annots[";
  open(SmallPdf(
      {"<</Type/Catalog/Pages 2 0 R/AcroForm<</Fields[6 0 R 7 0 R 10 0 R]>>>>",
       "<</Type/Pages/Kids[3 0 R 4 0 R 5 0 R]/Count 3>>", page + "6 0 R]>>", page + "8 0 R]>>",
       page + "9 0 R 10 0 R]>>", kWidget + "/T(customer)/FT/Tx/Rect[0 0 9 9]>>",
       "<</T(article)/FT/Tx/Kids[8 0 R 9 0 R]>>", kWidget + "/Parent 7 0 R/Rect[0 0 9 9]>>",
       kWidget + "/Parent 7 0 R/Rect[0 0 9 9]>>",
       kWidget + "/T(send)/FT/Btn/Ff 65536/Rect[0 0 9 9]/A<</S/SubmitForm/F(x)/Fields[(customer)]>>>>"}));
  rbpdfSetImportFlags(pdf, ifImportAll);
  for (const uint32_t number : {1, 2, 3, 1}) takePage(number);
  // The last field is the customer that has just arrived on page 4. With a new name it can be told
  // from the one on page 1.
  EXPECT_TRUE(rbpdfSetFieldName(pdf, rbpdfGetFieldCount(pdf) - 1, "second"));
  // Pages 5 to 8 are two sheets without a customer page between them, so the buttons on pages 6
  // and 8 both have to find the one on page 4.
  for (const uint32_t number : {2, 3, 2, 3}) takePage(number);
  close();
  EXPECT_EQ(show("pages/3/Annots/2/A/Fields"), "[(customer)]");
  for (const char* number : {"6", "8"})
    EXPECT_EQ(show("pages/" + std::string(number) + "/Annots/2/A/Fields"), "[(second)]") << number;
}

TEST_F(ImportedFields, ActionsMeanAFieldAlsoWhereAGroupHasItsName) {
  merge(Annotated{
      .annots = "7 0 R 8 0 R 9 0 R",
      .objects = {"<</T(a)/Kids[7 0 R]>>", kWidget + "/Parent 6 0 R/T(b)/FT/Tx/V(x)/Rect[0 0 9 9]>>",
                  kWidget + "/T(a)/FT/Tx/V(x)/Rect[0 0 9 9]>>",
                  kWidget + "/T(x)/FT/Btn/Ff 65536/Rect[0 0 9 9]/A<</S/ResetForm/Fields[(a)]>>>>"},
      .catalog = "/AcroForm<</Fields[6 0 R 8 0 R 9 0 R]>>"});
  close();
  // The name "a" fits a group and a field. The group is replaced by the field below it, and both
  // are listed.
  EXPECT_EQ(show("pages/1/Annots/3/A/Fields"), "[(a.b)(a)]");
}

// Forms of one publisher have their fields below a group of one name.
TEST_F(ImportedFields, ActionsLeaveTheFieldsOfOtherFormsAlone) {
  open(formInParts("7 0 R"));
  rbpdfSetImportFlags(pdf, ifImportAll);
  for (const uint32_t page : {2, 3}) takePage(page);
  const std::string other = kWidget + "/Rect[0 0 9 9]";
  merge(Annotated{.annots = "7 0 R 8 0 R",
                  .objects = {"<</T(group)/Kids[7 0 R]>>", other + "/Parent 6 0 R/T(c)/FT/Tx/V(x)>>",
                              other + "/T(x)/FT/Btn/Ff 65536/A<</S/ResetForm/Fields[6 0 R]>>>>"},
                  .catalog = "/AcroForm<</Fields[6 0 R 8 0 R]>>"});
  close();
  // Both groups are called "group" in the output. Listing that name would make each button reset
  // the fields of both forms, so the fields are written out instead.
  EXPECT_EQ(show("pages/2/Annots/1/A/Fields"), "[(group.b)]");
  EXPECT_EQ(show("pages/3/Annots/2/A/Fields"), "[(group.c)]");
}

// Writing out all of its fields for each of them would take all memory.
TEST_F(ImportedFields, ActionsListALargeGroupItselfWhenManyDo) {
  // The buttons are objects 7 to 1706 and all belong to group 6. Written out, 1700 lists of 1700
  // names would make 2,890,000 entries.
  constexpr int32_t kFirst = 7, kButtons = 1700;
  std::string buttons;
  // The empty entry keeps the number 6 for the group, whose Kids are known only after the loop.
  std::vector<std::string> objects = {""};
  for (int32_t number = kFirst; number < kFirst + kButtons; ++number) {
    const std::string reference = std::to_string(number) + " 0 R ";
    buttons += reference;
    objects.push_back(kWidget + "/Rect[0 0 9 9]/Parent 6 0 R/FT/Btn/Ff 65536/T(" + std::to_string(number) +
                      ")/A<</S/ResetForm/Fields[6 0 R " + reference + "]>>>>");
  }
  objects.front() = "<</T(group)/Kids[" + buttons + "]>>";
  merge(Annotated{.annots = buttons, .objects = objects});
  close();
  EXPECT_TRUE(has("pages/1/Annots/1/A/Fields", "(group.7)(group.8)("));
  // The early lists are written out. By the last button the group is given by reference, and only
  // the button's own entry is still a name.
  EXPECT_EQ(show("pages/1/Annots/1700/A/Fields"),
            "[(group.1706)" + referenceTo("pages/1/Annots/1/Parent") + "]");
}

// Each needs a copy of its own, as something else follows behind them.
TEST_F(ImportedFields, ActionsThatLeadIntoOneLongChainDoNotTakeAllMemory) {
  // Copying the chain for each button would make 1500 times 300, or 450,000 actions, which is
  // above the limit checked below.
  constexpr int32_t kFirst = 7, kButtons = 1500, kLast = kFirst + kButtons, kScripts = 300;
  std::string buttons;
  std::vector<std::string> objects = {"<</S/JavaScript/JS(last)>>"};
  for (int32_t number = kFirst; number < kLast; ++number) {
    buttons += std::to_string(number) + " 0 R ";
    // Next leads to the long chain and then to object 6. That second entry is what follows behind
    // the chain.
    objects.push_back(kWidget + "/Rect[0 0 9 9]/FT/Btn/Ff 65536/T(" + std::to_string(number) +
                      ")/A<</S/JavaScript/JS(first)/Next[" + std::to_string(kLast) + " 0 R 6 0 R]>>>>");
  }
  for (int32_t number = kLast; number < kLast + kScripts; ++number)
    objects.push_back("<</S/JavaScript/JS(x)/Next " + std::to_string(number + 1) + " 0 R>>");
  merge(Annotated{.annots = buttons, .objects = objects});
  EXPECT_LT(rbpdfGetActionCount(pdf), 300'000);
  // Only actions may be cut short: every button arrives, and the loss is reported as an error.
  EXPECT_EQ(rbpdfGetFieldCount(pdf), kButtons);
  EXPECT_NE(pdf.TakeErrors(), "");
}

// Fields that are gone for good take the actions along that name them: what comes later is another form.
TEST_F(ImportedFields, ActionsGoWithTheLastOneOfTheForm) {
  const std::string field = kWidget + "/Rect[0 0 9 9]/FT/Tx/T";
  const std::string form =
      Annotated{.annots = "6 0 R 7 0 R 8 0 R",
                .objects = {"<</Subtype/Link/Rect[0 0 9 9]/A<</S/ResetForm/Fields[(a)]>>>>", field + "(a)>>",
                            field + "(b)>>"},
                .catalog = "/AcroForm<</Fields[7 0 R 8 0 R]>>"};
  const struct {
    const char* steps;  // a and b delete a field, A deletes all; n makes a new one, m merges the form again
    const char* page;
    // The case "ab" leaves no field, so the action goes and the next merge does not revive it. In
    // "nab" the new field keeps the form alive, and the "a" merged later is taken for the one
    // deleted.
    const char* action;
  } kCases[] = {{"ab", "1", "null"},        {"ba", "1", "null"},         {"nab", "1", "/ResetForm"},
                {"anb", "1", "/ResetForm"}, {"aAmb", "3", "/ResetForm"}, {"aAm", "1", "null"}};
  for (const auto& test : kCases) {
    merge(form);
    for (const char step : std::string(test.steps)) {
      if (step == 'A') {
        rbpdfDeleteAcroForm(pdf);
      } else if (step == 'm') {
        merge(form);
      } else if (step == 'n') {
        rbpdfAppend(pdf);
        rbpdfCreateTextField(pdf, "new", -1, false, 0, 0, 0, 9, 9);
        rbpdfEndPage(pdf);
      } else {
        EXPECT_TRUE(rbpdfDeleteFieldEx(pdf, std::string(1, step).c_str()));
      }
    }
    // This last merge brings the names back and shows whether older actions take hold of them.
    merge(form);
    close();
    EXPECT_EQ(show("pages/" + std::string(test.page) + "/Annots/1/A/S"), test.action) << test.steps;
    SetUp();
  }
}

std::string box(const std::string& state, bool isOn, const std::string& more) {
  // Only the chosen state has a picture. A box that is off therefore names a state that its AP
  // does not contain.
  return kWidget + "/Rect[0 0 9 9]/AS/" + (isOn ? state : "Off") + "/AP<</N<</" + state + " 6 0 R>>>>" +
         more + ">>";
}

// A check box of three widgets, a single one, and a radio button that does not list its widgets.
std::string buttonsWithOptions() {
  return Annotated{
      "9 0 R 8 0 R 10 0 R 11 0 R 13 0 R",
      {SquarePicture("1 0 0"), "<</T(a)/FT/Btn/V/1/DV/0/Opt[(x)(y)(z)]/Kids[8 0 R 9 0 R 10 0 R]>>",
       box("0", false, "/Parent 7 0 R"), box("1", true, "/Parent 7 0 R"), box("2", false, "/Parent 7 0 R"),
       box("On", true, "/T(b)/FT/Btn/Opt[(agreed)]"), "<</T(c)/FT/Btn/Ff 32768/Opt[(one)(two)]>>",
       box("1", true, "/Parent 12 0 R")}};
}

TEST_F(ImportedFields, ButtonsKeepTheirExportValuesAndDefaults) {
  merge(buttonsWithOptions());
  close();
  // The options move with their boxes into the order of the page, while V and DV go on naming the
  // states.
  EXPECT_TRUE(has("pages/1/Annots/1/Parent", "/Opt[(y)(x)(z)]/DV/0/V/1"));
  EXPECT_EQ(show("pages/1/Annots/4/Opt"), "[(agreed)]");
  // State 1 of the radio button means the second option, counted from 0.
  EXPECT_EQ(show("pages/1/Annots/5/Parent/V"), "/two");
}

TEST_F(ImportedFields, ExportValuesFollowTheChangesOfTheirBoxes) {
  merge(buttonsWithOptions());
  // Handle 3 is the box with z and handle 2 the one with x. Deleting the latter does not move the
  // others: 4 still means the single box below.
  EXPECT_TRUE(rbpdfSetFieldExpValue(pdf, 3, 0, "", "new", false));
  EXPECT_TRUE(rbpdfDeleteField(pdf, 2));
  EXPECT_TRUE(rbpdfSetFieldExpValue(pdf, 4, 0, "", "refused", true));
  close();
  EXPECT_EQ(show("pages/1/Annots/1/Parent/Opt"), "[(y)(new)]");
  EXPECT_EQ(show("pages/1/Annots/3/Opt"), "[(refused)]");
}

TEST_F(ImportedFields, ExportValuesThatNoNameCanHoldStayInTheirList) {
  // The doubled backslash reaches the file as \000, a zero character. A PDF name cannot contain
  // one, so the value remains the state "0" instead of becoming the export value.
  merge(Annotated{"7 0 R", {SquarePicture("1 0 0"), box("0", true, "/T(a)/FT/Btn/Ff 32768/Opt[(a\\000)]")}});
  close();
  EXPECT_EQ(show("pages/1/Annots/1/Parent/V"), "/0");
}

TEST_F(ImportedFields, AParentMayHaveWidgetsAndFields) {
  merge(Annotated{
      "8 0 R 10 0 R 11 0 R",
      {SquarePicture("1 0 0"), "<</T(a)/FT/Btn>>", box("On", false, "/Parent 7 0 R"),
       "<</T(b)/Parent 7 0 R>>", box("On", true, "/Parent 9 0 R"), box("On", true, "/T(c)/Parent 7 0 R")}});
  close();
  // The parent's own widget is off. The chosen boxes below it belong to other fields and must not
  // give it a value.
  EXPECT_EQ(show("pages/1/Annots/1/Parent/V"), "null");
  EXPECT_EQ(show("pages/1/Annots/2/Parent/Parent/T"), "(a)");
  EXPECT_EQ(show("pages/1/Annots/3/V"), "/On");
}

TEST_F(ImportedFields, KeepWhatTheirDictionariesSay) {
  const struct {
    const char* entries;
    const char* key;
    const char* expected;
  } kCases[] = {
      {"/T(a)/FT/Ch/Opt[[(x)(One)][(x)(Two)]]/V(x)/I[1]", "I", "[1]"},
      {"/T(b)/FT/Ch/Opt[(a)(b)]/V(a)/I[1 7]", "I", "[0]"},
      {"/T(c)/FT/Ch/Ff 2097152/Opt[(a)(b)(c)]/V(c)/DV[(a)(b)]", "DV", "[(a)(b)]"},
      {"/T(d)/FT/Ch/Opt[(a)]/V(a)", "DV", "null"},
      {"/T(e)/FT/Btn/Ff 65536/DA(/Helv 9 Tf 2 Tc 90 Tz)/AP<</N 6 0 R>>", "DA", "(/Helv9Tf0g2Tc90Tz)"},
      {"/Parent 7 0 R/V(own)", "V", "(own)"},
  };
  Annotated file{.objects = {SquarePicture("1 0 0"), "<</T(shared)/FT/Tx/V(all)>>"}};
  // The dictionaries stand in the page's list directly, in the order of the cases, so the counter
  // below finds each one again.
  for (const auto& test : kCases) file.annots += kWidget + "/Rect[0 0 90 90]" + test.entries + ">>";
  merge(file);
  close();
  int place = 0;
  for (const auto& test : kCases)
    EXPECT_EQ(show("pages/1/Annots/" + std::to_string(++place) + "/" + test.key), test.expected)
        << test.entries;
}

TEST_F(ImportedFields, TheFirstXFAFormStays) {
  for (const std::string name : {"first", "second"}) {
    merge(Annotated{.objects = {StreamOf("<" + name + ">"), StreamOf("</" + name + ">")},
                    .catalog = "/AcroForm<</Fields[]/XFA[(preamble)6 0 R(postamble)7 0 R]>>"});
  }
  close();
  // Names and streams take turns in the array, so 3 is the second name and 4 its stream. Both must
  // come from the first file.
  EXPECT_EQ(show("trailer/Root/AcroForm/XFA/3"), "(postamble)");
  EXPECT_EQ(says("mutool show -b", "trailer/Root/AcroForm/XFA/4"), "</first>");
}

TEST_F(ImportedFields, RingsOfParentsEndAndSignaturesStayBehind) {
  merge(Annotated{"6 0 R 9 0 R",
                  {kWidget + "/Parent 7 0 R/Rect[0 0 9 9]>>", "<</T(a)/FT/Tx/Parent 8 0 R>>",
                   "<</T(b)/Parent 7 0 R>>", kWidget + "/T(signed)/FT/Sig/V<<>>/Rect[0 0 9 9]>>"}});
  EXPECT_EQ(rbpdfGetFieldCount(pdf), 3);
  close();
  EXPECT_EQ(show("trailer/Root/AcroForm/Fields/1/T"), "(b)");
}

TEST_F(ImportedFields, WhatThePageShowsOfSignaturesAndLostFieldsStays) {
  const std::string picture = "/Rect[20 20 92 92]/F 4/AP<</N 7 0 R>>>>";
  // None of these gives a field: a signature, a widget without a field type, and an annotation of
  // another kind. Their pictures have to remain visible all the same.
  for (const std::string field : {"/Widget/T(signed)/FT/Sig/V<<>>", "/Widget/T(lost)", "/RichMedia"}) {
    const std::string input =
        Annotated{.annots = "6 0 R", .objects = {"<</Subtype" + field + picture, SquarePicture("1 0 0")}};
    merge(input);
    EXPECT_EQ(rbpdfGetFieldCount(pdf), 0) << field;
    close();
    expectLooksLike(input);
    SetUp();
  }
}

// The template is there before the page, the file comes twice, and one page is half as large.
TEST_F(ImportedFields, TheSignatureIsSeenWhereverTheContentOfItsPageGoes) {
  open(Annotated{.annots = "6 0 R",
                 .objects = {kWidget + "/T(signed)/FT/Sig/V<<>>/Rect[0 0 90 90]/AP<</N 7 0 R>>>>",
                             SquarePicture("1 0 0")}});
  rbpdfAppend(pdf);
  rbpdfPlaceTemplate(pdf, rbpdfImportPage(pdf, 1), 0, 0, 200, 200);
  rbpdfEndPage(pdf);
  takePage(1, 0.5);
  // Each import adds two pages, so the copies start at 3 and 5, behind the template's page and the
  // small one.
  for (const int32_t page : {3, 5}) rbpdfImportPDFFile(pdf, page, 1, 1);
  close();
  for (const std::string page : {"1", "2", "3", "5"}) {
    const std::string place = " -r 72 -W 1 -H 1 -x 40 -y ";
    // The tool counts from the top, so each page needs its own row to hit the signature near the
    // bottom. At half size the signature is 45 wide, which still includes column 40.
    const std::string y = page == "1" ? "800" : page == "2" ? "60" : "160";
    // The picture is a single pixel, whose three colour bytes are the last of the output.
    EXPECT_EQ(says("pdftoppm -f " + page + " -l " + page + place + y, "| tail -c 3 | od -An -tx1"), "ff0000")
        << page;
  }
}

// The first button is shown as chosen, but the value is that of the second. The page lists the field too.
TEST_F(ImportedFields, AValueThatViewersAreToDrawDecides) {
  const std::string button = kWidget + "/Parent 6 0 R/F 4/Rect[0 0 9 9]/AP<</N<</Off 9 0 R/";
  merge(Annotated{
      .annots = "7 0 R 8 0 R 6 0 R",
      .objects = {kWidget + "/T(r)/FT/Btn/Ff 49152/V/b/Rect[0 0 0 0]/Kids[7 0 R 8 0 R]>>",
                  button + "a 9 0 R>>>>/AS/a>>", button + "b 9 0 R>>>>/AS/Off>>", SquarePicture("0 g")},
      .catalog = "/AcroForm<</Fields[6 0 R]/NeedAppearances true>>"});
  close();
  // The page lists the field itself as well as its buttons, which must not bring it into the form
  // twice.
  EXPECT_EQ(show("trailer/Root/AcroForm/Fields/2"), "null");
  EXPECT_EQ(show("trailer/Root/AcroForm/Fields/1/V"), "/b");
}

TEST(DefaultAppearances, TakeOnlyOperatorsWithTheirOperands) {
  const struct {
    const char* operators;
    const char* font;
    double size;
    uint32_t color;
  } kCases[] = {{"/Helv 12 Tf 0 .5 1.01 rg", "/Helv", 12, 0xFF7F00},
                {"/A 0 Tf 1 0 0 0 k/B 10 Tf", "/B", 10, 0xFF000000},
                {"/F1 10 12 Tf .5 g 1 G", "", -1, 127},
                {"(/X 3 Tf)/G gs %1 g\n g )]>", "", -1, 0}};
  for (const auto& test : kCases) {
    DefaultAppearance look;
    look.Parse(test.operators);
    EXPECT_EQ(look.fontName, test.font) << test.operators;
    EXPECT_EQ(look.fontSize.value_or(-1), test.size) << test.operators;
    EXPECT_EQ(look.color.value().packed, test.color) << test.operators;
  }
}

}  // namespace
