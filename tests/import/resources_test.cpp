/*
 * Builds small PDF files as strings, imports them through the ImportedPage fixture and checks what
 * becomes of the resources their pages use. The short builders wrap a colour space, shading,
 * graphics state or XObject into a page. The objects passed along with it are numbered from 5,
 * which is why the snippets refer to 5 0 R and 6 0 R. Sound input goes through merge, then the
 * output is closed, and after that it is compared by looks or searched for single objects. Damaged
 * input has to end in a particular error message instead.
 */
#include <algorithm>

#include "import/one_page.h"

using namespace Vidudi;

namespace {

// Runs linearly from red to blue, so a tint of .3 gives the colour .7 0 .3.
const std::string kRamp = "<</FunctionType 2/Domain[0 1]/N 1/C0[1 0 0]/C1[0 0 1]>>";
// The colours run from x = 50 to x = 150. Extend continues the red to the left of 50 but paints
// nothing to the right of 150, so a swapped or lost Extend shows in the picture.
const std::string kAxial =
    "<</ShadingType 2/ColorSpace/DeviceRGB/Coords[50 0 150 0]/Extend[true false]/Function" + kRamp + ">>";
const std::string kFill = " 20 20 160 160 re f";
// An image fills the unit square, which this matrix enlarges to 200 by 200 units.
const std::string kPlace = "200 0 0 200 0 0 cm/X Do";

// Resources are absent unless the keys supply them. Several tests depend on this, because such a
// form falls back on the resources of its page.
std::string form(const std::string& content, const std::string& keys) {
  return StreamOf(content, "/Subtype/Form/BBox[0 0 200 200]" + keys);
}
// The data must suit two pixels in one row: two bytes for 8-bit gray, six for RGB, or one byte for
// a mask, of which the two highest bits count. The mask "@" is 01000000, so its first pixel is
// painted and its second is not.
std::string image(const std::string& data, const std::string& keys) {
  return StreamOf(data, "/Subtype/Image/Width 2/Height 1" + keys);
}
// The space is pasted directly behind the name /C. A reference therefore needs a leading blank, as
// in " 5 0 R", or the name would become /C5. The text may also carry further entries, which is how
// one sample gets /C into the dictionary twice.
std::string spaceOf(const std::string& space, const std::string& color,
                    const std::vector<std::string>& more = {}) {
  return PageWith("<</ColorSpace<</C" + space + ">>>>", "/C cs " + color + " scn" + kFill, more);
}
// The shading becomes object 5 and the other object 6, to which functions inside the shading can
// refer.
std::string shadingOf(const std::string& shading, const std::string& other = {}) {
  return PageWith("<</Shading<</S 5 0 R>>>>", "/S sh", {shading, other});
}
// The first rectangle is painted before the state applies and partly lies under the second, so
// blending and opacity have a backdrop to act on. The operator B fills and also strokes, which
// brings out ca as well as CA, line width and dashes.
std::string stateOf(const std::string& keys, const std::vector<std::string>& more = {}) {
  return PageWith("<</ExtGState<</G<<" + keys + ">>>>>>",
                  "1 .5 0 rg 0 0 99 99 re f/G gs 0 .6 1 rg 20 20 160 160 re B", more);
}
std::string xobjectOf(const std::vector<std::string>& objects, const std::string& content = kPlace) {
  return PageWith("<</XObject<</X 5 0 R>>>>", content, objects);
}

// The file member holds a whole PDF, not a path.
struct Sample {
  const char* name;
  std::string file;
};
// googletest calls this to print a parameter, and PrintToStringParamName builds the test names
// from it. Names must therefore be unique and consist of letters, digits and underscores.
void PrintTo(const Sample& sample, std::ostream* out) { *out << sample.name; }

// Several samples reach the same modest size on the page through extreme numbers, each with the
// scale in another place. The form in huge units has 150000 * .001 = 150, the one that enlarges
// its content 900 * 100 * .002 = 180, and the pattern with a tiny factor 10000000 * .0000149 =
// 149. Rounding such a factor or cutting off such a coordinate would visibly change the picture.
// In the colour key sample, "az" is the gray values 97 and 122, so Mask[97 97] hides just the left
// pixel.
const Sample kSamples[] = {
    {"NamedDeviceSpace", spaceOf("/DeviceCMYK", "1 0 .5 0")},
    {"CalGray", spaceOf("[/CalGray<</WhitePoint[.9505 1 1.089]/Gamma .5>>]", ".3")},
    {"CalRGB", spaceOf("[/CalRGB<</WhitePoint[.95 1 1.08]/Gamma[2 2 2]/Matrix[.4 .2 0 .4 .7 .1 .2 .1 .9]>>]",
                       ".8 .3 .1")},
    {"Lab", spaceOf("[/Lab<</WhitePoint[.96 1 .82]/Range[-128 127 -128 127]>>]", "50 110 -20")},
    {"IndexedOverSeparation",
     spaceOf("[/Indexed[/Separation/Deep#20Red/DeviceRGB" + kRamp + "]2<0080FF>]", "2")},
    {"DeviceNWithInlineAlternate",
     spaceOf("[/DeviceN[/A/B][/CalRGB<</WhitePoint[1 1 1]>>]5 0 "
             "R<</Subtype/NChannel/Colorants<</A[/Separation/A/DeviceRGB" +
                 kRamp + "]>>/MixingHints<</Solidities<</A 1>>/PrintingOrder[/A/B]>>>>]",
             ".2 .9", {StreamOf("{dup}", "/FunctionType 4/Domain[0 1 0 1]/Range[0 1 0 1 0 1]")})},
    {"SampledFunction",
     spaceOf(
         "[/Separation/A/DeviceGray 5 0 R]", ".5",
         {StreamOf("20E0>",
                   "/FunctionType 0/Domain[0 1]/Range[0 1]/Size[2]/BitsPerSample 8/Filter/ASCIIHexDecode")})},
    {"AxialShading", shadingOf(kAxial)},
    {"StitchedRadialShading", shadingOf("<</ShadingType 3/ColorSpace/DeviceRGB/Coords[99 99 9 99 99 "
                                        "90]/Function<</FunctionType 3/Domain[0 1]"
                                        "/Bounds[.3]/Encode[0 1 1 0]/Functions[6 0 R 6 0 R]>>>>",
                                        kRamp)},
    {"FunctionShadingWithFineMatrix",
     shadingOf("<</ShadingType 1/ColorSpace/DeviceGray/Domain[0 50000 0 50000]/Matrix[.004 0 0 .003 0 "
               "0]/Function 6 0 R>>",
               StreamOf("{pop 50000 div}", "/FunctionType 4/Domain[0 50000 0 50000]/Range[0 1]"))},
    {"Mesh", shadingOf(StreamOf(
                 "000000FF0000 00FF0000FF00 0080FF0000FF>",
                 "/ShadingType 4/ColorSpace/DeviceRGB/BitsPerCoordinate 8/BitsPerComponent 8/BitsPerFlag 8"
                 "/Decode[0 200 0 200 0 1 0 1 0 1]/Filter/ASCIIHexDecode"))},
    {"ShadingPattern",
     PageWith("<</Pattern<</P<</PatternType 2/Matrix[0 1 1 0 0 0]/Shading" + kAxial + ">>>>>>",
              "/Pattern cs/P scn" + kFill)},
    {"UncolouredPatternOverInlineSpace",
     PageWith(
         "<</ColorSpace<</C[/Pattern[/CalRGB<</WhitePoint[1 1 1]>>]]>>/Pattern<</P 5 0 R>>>>",
         "/C cs 1 0 0/P scn" + kFill,
         {StreamOf("0 0 5 5 re f",
                   "/PatternType 1/PaintType 2/TilingType 1/BBox[0 0 8 8]/XStep 12/YStep 9/Resources<<>>")})},
    {"BlendingAndLines", stateOf("/BM[/Unknown/Multiply]/ca .7/CA 1.5/LW 9/LJ 1/D[[20 8]3]/TR/Identity")},
    {"SoftMask",
     stateOf("/SMask<</S/Luminosity/BC[.2]/G 5 0 R>>",
             {form("1 g 50 50 99 99 re f", "/Group<</S/Transparency/CS/DeviceGray>>/Resources<<>>")})},
    {"Halftones", stateOf("/HT<</HalftoneType 5/Default 5 0 R/Cyan 5 0 R>>",
                          {"<</HalftoneType 1/Frequency 60/Angle 45/SpotFunction/Round>>"})},
    {"FontOfGraphicsState", PageWith("<</ExtGState<</G<</Font[5 0 R 40]>>>>>>", "/G gs BT 20 90 Td(Hi)Tj ET",
                                     {"<</Type/Font/Subtype/Type1/BaseFont/Times-Bold>>"})},
    {"FormWithTheResourcesOfItsPage",
     PageWith("<</XObject<</X 5 0 R>>/Shading<</S" + kAxial + ">>>>", "/X Do", {form("/S sh", "")})},
    {"FormThatListsSomeOfItsResources",
     PageWith("<</XObject<</X 5 0 R>>/Shading<</S" + kAxial + ">>>>", "/X Do",
              {form("/G gs/S sh", "/Resources<</ExtGState<</G<</LW 3>>>>>>")})},
    {"SoftMaskWithTheResourcesOfItsPage",
     PageWith("<</ExtGState<</G<</SMask<</S/Luminosity/G 5 0 R>>>>>>/Shading<</S" + kAxial + ">>>>",
              "/G gs" + kFill, {form("/S sh", "/Group<</S/Transparency/CS/DeviceRGB>>")})},
    {"GlyphWithTheResourcesOfItsPage",
     PageWith("<</Font<</F 5 0 R>>/XObject<</X 7 0 R>>>>", "BT/F 1 Tf(a)Tj ET",
              {"<</Type/Font/Subtype/Type3/FontBBox[0 0 200 200]/FontMatrix[1 0 0 1 0 0]/FirstChar 97"
               "/LastChar 97/Widths[200]/Encoding<</Differences[97/a]>>/CharProcs<</a 6 0 R>>>>",
               StreamOf("200 0 d0/X Do"), form("1 0 0 rg" + kFill, "/Resources<<>>")})},
    {"FormInHugeUnits",
     xobjectOf({StreamOf("0 0 150000 90000 re f",
                         "/Subtype/Form/BBox[0 0 200000 200000]/Matrix[.001 0 0 .001 0 0]")},
               "/X Do")},
    {"FormThatItsPageShrinks",
     xobjectOf({StreamOf("0 0 150000 90000 re f", "/Subtype/Form/BBox[0 0 200000 200000]")},
               ".001 0 0 .001 0 0 cm/X Do")},
    {"FormThatEnlargesItsContent",
     xobjectOf({StreamOf("100 0 0 100 0 0 cm 0 0 900 900 re f", "/Subtype/Form/BBox[0 0 90000 90000]")},
               ".002 0 0 .002 0 0 cm/X Do")},
    {"FormFarFromItsOrigin",
     xobjectOf({StreamOf("50000 50000 150 150 re f",
                         "/Subtype/Form/BBox[50000 50000 50100 50100]/Matrix[1 0 0 1 -50000 -50000]")},
               "/X Do")},
    {"PatternWithOneTinyFactor",
     PageWith("<</Pattern<</P<</PatternType 2/Matrix[.0000149 0 0 2000 0 0]/Shading<</ShadingType 2"
              "/ColorSpace/DeviceRGB/Coords[0 0 10000000 0]/Function" +
                  kRamp + ">>>>>>>>",
              "/Pattern cs/P scn" + kFill)},
    {"DashesThatBeginAtAFraction",
     PageWith("<</ExtGState<</G<</D[[.75 .5].5]/LW .25>>>>>>", "20 0 0 20 0 0 cm/G gs 1 1 8 8 re S")},
    {"NameThatOccursTwice", spaceOf("/DeviceGray/C[/Separation/A/DeviceRGB" + kRamp + "]", ".3")},
    {"ImageWithSoftMask",
     xobjectOf({image("abcxyz", "/ColorSpace/DeviceRGB/BitsPerComponent 8/Decode[1 0 0 1 0 1]/SMask 6 0 R"),
                image("\x40\xF0", "/ColorSpace/DeviceGray/BitsPerComponent 8")})},
    {"ImageWithColourKey", xobjectOf({image("az", "/ColorSpace/DeviceGray/BitsPerComponent 8/Mask[97 97]")})},
    {"ImageMask", xobjectOf({image("@", "/ImageMask true")}, "1 0 0 rg " + kPlace)},
};

class Resources : public ImportedPage, public testing::WithParamInterface<Sample> {};

// The output has to be closed before the comparison, as the file is complete only then.
TEST_P(Resources, LookAsBefore) {
  EXPECT_EQ(merge(GetParam().file), 1);
  close();
  expectLooksLike(GetParam().file);
}
// With the empty prefix, a test is called Resources.LookAsBefore/Mesh, for example.
INSTANTIATE_TEST_SUITE_P(, Resources, testing::ValuesIn(kSamples), testing::PrintToStringParamName());

// Many inputs contain themselves: a colour space, an Indexed base, an ICC alternate, a stitching
// function and a halftone default each lead back to object 5, so following them without a check
// would not end. Others break a count. An Indexed space over RGB with 255 as its highest index
// needs 256 * 3 = 768 bytes but gets two, and one bound in a stitching function calls for two
// functions where one is given. An image that names an external file is refused too.
TEST_F(ImportedPage, IsRefusedForADamagedResource) {
  const std::string space = "Error reading color space!", function = "Error reading PDF function!";
  const std::string file = "Error reading file!", picture = "Error reading image!";
  const std::pair<std::string, std::string> cases[] = {
      {spaceOf(" 5 0 R", "0", {"[5 0 R]"}), space},
      {spaceOf(" 5 0 R", "0", {"[/Indexed 5 0 R 0<00>]"}), space},
      {spaceOf("[/Indexed/Pattern 0<00>]", "0"), space},
      {spaceOf("[/Indexed/DeviceRGB 255<0000>]", "0"), space},
      {spaceOf("[/ICCBased 5 0 R]", "0", {StreamOf("x", "/N 2")}), space},
      {spaceOf("[/ICCBased 5 0 R]", "0", {StreamOf("x", "/N 1/Alternate[/ICCBased 5 0 R]")}), space},
      {spaceOf(" 9 0 R", "0"), "Object number is greater than expected!"},
      {spaceOf("[/Separation/A/DeviceRGB 5 0 R]", "0",
               {"<</FunctionType 3/Domain[0 1]/Bounds[]/Encode[0 1]/Functions[5 0 R]>>"}),
       function},
      {spaceOf("[/Separation/A/DeviceRGB<</FunctionType 3/Domain[0 1]/Bounds[.5]/Encode[0 1]/Functions[" +
                   kRamp + "]>>]",
               "0"),
       function},
      {shadingOf("<</ShadingType 8/ColorSpace/DeviceRGB>>"), file},
      {shadingOf("<</ShadingType 2/ColorSpace/DeviceRGB/Coords[0 0 1 1]/Function[]>>"), file},
      {stateOf("/HT 5 0 R", {"<</HalftoneType 5/Default 5 0 R>>"}), file},
      {xobjectOf({form("", "/Group<</S/Knockout>>")}), file},
      {xobjectOf({image("ab", "/F(/etc/passwd)")}), picture},
      {xobjectOf({image("", "/ImageMask true")}), picture},
  };
  // Messages repeat among the cases, so a failure also prints the input to tell which one it was.
  for (const auto& [input, message] : cases) EXPECT_EQ(refusal(input), message) << input;
  close();
}

// Object 5 names itself as both kinds of mask. The import succeeds without them, and the one
// search covers both keys because /SMask contains the word Mask as well.
TEST_F(ImportedPage, DropsAMaskThatIsItsOwnImage) {
  EXPECT_EQ(
      merge(xobjectOf({image("az", "/ColorSpace/DeviceGray/BitsPerComponent 8/SMask 5 0 R/Mask 5 0 R")})), 1);
  close();
  EXPECT_EQ(show("pages/1/Resources/XObject/X").find("Mask"), std::string::npos);
}

// Each form refers back to the list that contains it. Walking the list anew for each form would
// mean 250 * 250 = 62500 entries at the second level alone, and going on from there would never
// end.
TEST_F(ImportedPage, TakesManyFormsThatShareItsResources) {
  constexpr int kForms = 250;
  std::string entries;
  // The extra element is the first one, object 5, which the list replaces below.
  std::vector<std::string> objects(kForms + 1, form("0 0 50 50 re f", "/Resources 5 0 R"));
  // Forms follow the list, so /X0 is object 6 and /X249, which the page draws, is object 255.
  for (int i = 0; i < kForms; ++i) entries += "/X" + std::to_string(i) + " " + std::to_string(6 + i) + " 0 R";
  objects[0] = "<</XObject<<" + entries + ">>>>";
  const std::string file = PageWith(" 5 0 R", "/X249 Do", objects);
  EXPECT_EQ(merge(file), 1);
  EXPECT_TRUE(rbpdfCloseFile(pdf));
  expectLooksLike(file);
}

// Two pages with one long list. The second draws /X7, which has the given keys and draws /X9.
std::string pagesSharingAList(const std::string& keysOfForm) {
  constexpr int kForms = 300;
  const std::string page = "<</Type/Page/Parent 2 0 R/MediaBox[0 0 200 200]/Resources 5 0 R/Contents ";
  // Object n stands at index n - 1. The empty string holds the place of object 5, the shared list,
  // until the numbers of the forms are known. In the last stream, #37 is the escaped digit 7, so
  // the name drawn there is /X7 and has to be decoded before it is looked up.
  std::vector<std::string> objects = {"<</Type/Catalog/Pages 2 0 R>>",
                                      "<</Type/Pages/Kids[3 0 R 4 0 R]/Count 2>>",
                                      page + "6 0 R>>",
                                      page + "[7 0 R]>>",
                                      "",
                                      StreamOf("/X1 Do"),
                                      StreamOf("/X#37 Do")};
  std::string entries;
  for (int i = 0; i < kForms; ++i) {
    objects.push_back(i == 7 ? form("/X9 Do", keysOfForm) : form("0 0 50 50 re f", "/Resources 5 0 R"));
    // The size is taken after the push and so equals the number of the form just added: /X0 is
    // object 8 and /X7 object 15.
    entries += "/X" + std::to_string(i) + " " + std::to_string(objects.size()) + " 0 R";
  }
  objects[4] = "<</XObject<<" + entries + ">>>>";
  return SmallPdf(objects);
}

// Both files go into one output, and merge returns the pages so far. Page 2 is thus the second
// page of the first file, and page 4 that of the second.
TEST_F(ImportedPage, TakesOfASharedListWhatItNames) {
  EXPECT_EQ(merge(pagesSharingAList("/Resources 5 0 R")), 2);
  EXPECT_EQ(merge(pagesSharingAList("")), 4);
  EXPECT_TRUE(rbpdfCloseFile(pdf));
  // One slash means one entry: /X7 alone is left of the 300. /X9 is not needed here, since /X7 has
  // resources of its own, where the next line finds it.
  EXPECT_EQ(std::ranges::count(show("pages/2/Resources/XObject"), '/'), 1);
  EXPECT_NE(show("pages/2/Resources/XObject/X7/Resources/XObject/X9"), "null");
  EXPECT_NE(show("pages/4/Resources/XObject/X9"), "null") << "a form without resources has those of its page";
}

// The form has a resource dictionary, but /X9 is not in it. The page must then keep /X9 although
// its own content names just /X7.
TEST_F(ImportedPage, KeepsOfASharedListWhatAFormWithEmptyResourcesNames) {
  EXPECT_EQ(merge(pagesSharingAList("/Resources<</ProcSet[/PDF]>>")), 2);
  EXPECT_TRUE(rbpdfCloseFile(pdf));
  EXPECT_NE(show("pages/2/Resources/XObject/X9"), "null");
}

// The page content is empty, so what can be seen comes from the stamp, whose appearance paints /S
// without having resources itself.
TEST_F(ImportedPage, LendsItsResourcesToItsAppearances) {
  const std::string file =
      PageWith("<</Shading<</S" + kAxial + ">>>>/Annots[5 0 R]", "",
               {"<</Subtype/Stamp/F 4/Rect[0 0 200 200]/AP<</N 6 0 R>>>>", form("/S sh", "")});
  // Runs once with the page imported as a template by default and once with ifImportAsPage.
  for (const uint32_t asPage : {uint32_t{0}, uint32_t{ifImportAsPage}}) {
    rbpdfSetImportFlags(pdf, ifImportAll | asPage);
    open(file);
    EXPECT_EQ(rbpdfImportPDFFile(pdf, 1, 1, 1), 1);
    close();
    expectLooksLike(file);
    // Closing ended the document, so the next round needs a new one.
    rbpdfCreateNewPDFWfile(pdf, path.c_str());
  }
}

TEST_F(ImportedPage, HasAnObjectOnceThatTheFileListsUnderManyNumbers) {
  std::string file =
      PageWith("<</XObject<</X 5 0 R/Y 6 0 R>>>>", "/X Do/Y Do", {form("0 0 50 50 re f", ""), form("", "")});
  // Finds entry 0, where the cross-reference table begins. Entries are 20 bytes long, so entry n
  // starts n * 20 bytes further on.
  const size_t entries = file.find("0000000000 65535 f");
  constexpr size_t kEntrySize = 20;
  // Copies entry 5 over entry 6. Both numbers now lead to the same bytes, and /X and /Y are one
  // form. The length stays the same, so no other offset moves.
  file.replace(entries + 6 * kEntrySize, kEntrySize, file.substr(entries + 5 * kEntrySize, kEntrySize));
  EXPECT_EQ(merge(file), 1);
  close();
  // The option -c counts matching lines, and -a makes grep read the binary file as text.
  EXPECT_EQ(says("grep -ac /Form"), "1");
}

// The spaces share a table of 1 MiB, so a copy for each of the 2000 would take about 2 GB. The
// content selects them all by name, because the import leaves out entries that a page does not
// name.
TEST_F(ImportedPage, IsRefusedWhenManySpacesCopyOneHugeTable) {
  std::string spaces, content;
  for (int i = 0; i < 2000; ++i) {
    const std::string name = "/C" + std::to_string(i);
    spaces += name + "[/Indexed/DeviceRGB 255 5 0 R]";
    content += name + " cs ";
  }
  EXPECT_EQ(
      refusal(PageWith("<</ColorSpace<<" + spaces + ">>>>", content, {StreamOf(std::string(1 << 20, 'x'))})),
      "Error reading file!");
}

TEST_F(ImportedPage, CutsBackAHugeBoxThatNothingFills) {
  merge(xobjectOf({StreamOf("0 0 9.123456 9 re f", "/Subtype/Form/BBox[-99999 0 50000 100]")}));
  close();
  // The output of show has no blanks between numbers: this reads -32768, 0, 32767, 100. The sides
  // beyond that range are cut back, and the others stay.
  EXPECT_EQ(show("pages/1/Resources/XObject/X/BBox"), "[-32768032767100]");
}

TEST_F(ImportedPage, BlendsNormallyInAnUnknownMode) {
  merge(stateOf("/BM[/Unknown]"));
  close();
  EXPECT_EQ(show("pages/1/Resources/ExtGState/G/BM"), "/Normal");
}

// The fault lies one level down: form 5 draws form 6, whose shading is the bare number 7. The
// second attempt must fail like the first and not pick up a form left behind by it.
TEST_F(ImportedPage, NeverGetsAFormWhoseResourcesFailed) {
  const std::string file = xobjectOf(
      {form("/Y Do", "/Resources<</XObject<</Y 6 0 R>>>>"), form("/S sh", "/Resources<</Shading<</S 7>>>>")});
  open(file);
  EXPECT_LT(rbpdfImportPage(pdf, 1), 0);
  EXPECT_LT(rbpdfImportPage(pdf, 1), 0);
}

// The profile is reached from two named spaces and from the image, yet a single line of the output
// may mention ICCBased. The test needs the sRGB profile to exist at this path.
TEST_F(ImportedPage, HasAnObjectOnceUnderAllItsNames) {
  const std::string profile = ReadFile("/usr/share/color/icc/sRGB.icc");
  EXPECT_EQ(
      merge(PageWith(
          "<</XObject<</X 5 0 R/Other 5 0 R>>/ColorSpace<</A[/ICCBased 6 0 R]/B[/ICCBased 6 0 R]>>>>",
          kPlace + "/Other Do/A cs/B cs",
          {image("abcxyz", "/ColorSpace[/ICCBased 6 0 R]/BitsPerComponent 8"), StreamOf(profile, "/N 3")})),
      1);
  close();
  // Equal text means that both names refer to the same object.
  EXPECT_EQ(show("pages/1/Resources/XObject/X"), show("pages/1/Resources/XObject/Other"));
  EXPECT_EQ(says("grep -ac ICCBased"), "1");
}

// Otherwise readers would blend print colours in those of the page below. RGB goes on blending with that
// page.
TEST_F(ImportedPage, IsIsolatedAsATemplateWhereItBlendsInOtherColours) {
  for (const char* space : {"/DeviceCMYK", "/DeviceRGB"}) {
    rbpdfFreePDF(pdf);
    rbpdfCreateNewPDFWfile(pdf, path.c_str());
    // The text closes the resource dictionary first, so Group becomes a key of the page itself.
    open(PageWith("<<>>/Group<</S/Transparency/CS" + std::string(space) + ">>", kFill));
    rbpdfAppend(pdf);
    EXPECT_TRUE(rbpdfPlaceTemplate(pdf, rbpdfImportPage(pdf, 1), 0, 0, 200, 200));
    rbpdfEndPage(pdf);
    close();
    const bool isIsolated = says("mutool show", "grep").find("/Itrue") != std::string::npos;
    // Comparing with a string_view compares the characters, where two plain pointers would compare
    // addresses.
    EXPECT_EQ(isIsolated, space == std::string_view("/DeviceCMYK")) << space;
  }
}

}  // namespace
