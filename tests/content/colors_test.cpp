// Colour spaces, spot colours, profiles, patterns and shadings.
#include <filesystem>
#include <fstream>

#include "content/color/profiles.h"
#include "drawn_page.h"

namespace {

using Vidudi::TPDFColorSpaceObj;

constexpr float kD50[] = {0.9642f, 1, 0.8249f};
constexpr float kLabRange[] = {-128, 127, -128, 127};
// Lab colours pack with L in the lowest byte, then a, then b: 54, 81 and 70 give 0x465136. The Lab
// shading further down reads the same value back as 54 81 70.
constexpr uint32_t kLabRed = 54 | 81 << 8 | 70 << 16;
// Reads from the top byte down as C, M, Y, K, so 00 FF 00 00 is full magenta.
constexpr uint32_t kMagentaInk = 0x00FF0000;
constexpr const char* kInks[] = {"Gold", "Teal"};
// The stack starts as gold teal. The first inversion and swap leave (1 - teal) gold, the second
// gives (1 - teal) (1 - gold), and the last 1 is blue. Full Gold without Teal thus yields 1 0 1.
constexpr const char* kTwoInks =
    "{1 exch sub exch 1 exch sub 1}";  // takes red for the second, green for the first

// The tests that call this need the Ghostscript profiles installed under this absolute path.
std::string profile(const char* name) {
  return std::string("/usr/share/color/icc/ghostscript/") + name + ".icc";
}

bool contains(const std::string& text, const std::string& part) {
  return text.find(part) != std::string::npos;
}

using Colors = DrawnPage;

// Draws one 20 by 20 square per space and looks at its colour in the finished page. The list mixes
// spaces of one to three components, so it also pins down how a packed colour is read in them.
TEST_F(Colors, ShowInEverySpace) {
  // Two RGB entries of three bytes: index 0 is black and index 1 is 255 0 0.
  const uint8_t table[] = {0, 0, 0, 255, 0, 0};
  const float gamma[] = {2.2f, 2.2f, 2.2f};
  // Made ahead of the table because two rows use the handle, once directly and once as the
  // alternate space of Soot.
  const int32_t lab = rbpdfCreateCIEColorSpace(pdf, esLab, kD50, nullptr, kLabRange, nullptr);
  const struct {
    int32_t space;
    uint32_t color, seen;
  } cases[] = {
      {rbpdfCreateICCBasedColorSpace(pdf, profile("srgb").c_str()), kGreen, kGreen},
      {rbpdfCreateCIEColorSpace(pdf, esCalGray, kD50, nullptr, gamma, nullptr), 128, 0x808080},
      {lab, 0, kBlack},
      {rbpdfCreateICCBasedColorSpace(pdf, profile("lab").c_str()), kLabRed, kRed},
      {rbpdfCreateIndexedColorSpace(pdf, esDeviceRGB, 0, table, sizeof table, 2), 1, kRed},
      {rbpdfCreateSeparationCS(pdf, "Sky", esDeviceRGB, -1, kBlue), 128, 0xFF8080},
      {rbpdfCreateSeparationCS(pdf, "Soot", esLab, lab, 0), 255, kBlack},
      {rbpdfCreateDeviceNColorSpace(pdf, kInks, 2, kTwoInks, esDeviceRGB, 0), 0xFF000000, 0xFF00FF},
  };
  int x = 0;
  for (const auto& each : cases) {
    ASSERT_TRUE(rbpdfSetExtColorSpace(pdf, each.space)) << pdf.TakeErrors();
    // x grows before it is passed, so the first square covers 20 to 40 and the eighth 160 to 180.
    Fill(each.color, x += 20, 0, 20, 20);
  }
  // The last row is the DeviceN space, and it is still the current one after the loop.
  EXPECT_EQ(rbpdfGetColorSpace(pdf), esDeviceN);
  EXPECT_EQ(rbpdfGetColorSpaceCount(pdf), std::ssize(cases) + 1);  // the alternate of the Lab profile
  Close();
  // Starting from 10 makes the first sample 30, the middle of the square from 20 to 40.
  x = 10;
  for (const auto& each : cases) EXPECT_TRUE(Shows(each.seen, x += 20, 10)) << each.space;
}

// Sets a colour in spaces of one to four components and expects the getter to return the identical
// number. DeviceN values fill the bytes from the top, so three inks use 0x12345600, whereas
// Separation and Lab values start at the lowest byte.
TEST_F(Colors, ComeBackAsTheyWereGiven) {
  constexpr const char* kFour[] = {"A", "B", "C", "D"};
  // The program must reduce its inputs to the single gray value of the alternate space. With count
  // 3 it becomes {pop pop }, which drops two inks and leaves the first.
  const auto inks = [&](uint32_t count) {
    std::string program = "{";
    for (uint32_t i = 1; i < count; ++i) program += "pop ";
    return rbpdfCreateDeviceNColorSpace(pdf, kFour, count, (program + "}").c_str(), esDeviceGray, -1);
  };
  const std::pair<int32_t, uint32_t> cases[] = {
      {inks(1), 0x12000000},
      {inks(2), 0x12340000},
      {inks(3), 0x12345600},
      {inks(4), 0x12345678},
      {rbpdfCreateSeparationCS(pdf, "Sky", esDeviceRGB, -1, kBlue), 0x12},
      {rbpdfCreateCIEColorSpace(pdf, esLab, kD50, nullptr, kLabRange, nullptr), 0x123456}};
  for (const auto& [space, color] : cases) {
    ASSERT_TRUE(rbpdfSetExtColorSpace(pdf, space)) << pdf.TakeErrors();
    rbpdfSetFillColor(pdf, color);
    EXPECT_EQ(rbpdfGetFillColor(pdf), color);
  }
  // A shading takes the same numbers.
  rbpdfSetExtColorSpace(pdf, cases[2].first);
  // The space has three inks, so 0xFF000000 becomes 1 0 0 and 0x0000FF00 becomes 0 0 1; the lowest
  // byte takes no part.
  rbpdfApplyShading(pdf, rbpdfCreateAxialShading(pdf, 0, 0, 9, 0, 1, 0xFF000000, 0x0000FF00, true, true));
  Close();
  EXPECT_TRUE(contains(Objects(), "/C0[1 0 0]/C1[0 0 1]"));
}

// Gives every constructor one argument that breaks a rule, and finally checks that the refusals
// left no space behind.
TEST_F(Colors, RefuseSpacesThatCannotBe) {
  const float black[] = {-0.1f, 0, 0};
  const uint8_t table[3] = {};
  const char* const many[33] = {};
  const int32_t gold = rbpdfCreateSeparationCS(pdf, "Gold", esDeviceCMYK, 0, kMagentaInk);
  const int32_t both = rbpdfCreateDeviceNColorSpace(pdf, kInks, 2, kTwoInks, esDeviceRGB, 0);
  // Serves handles and booleans alike: a refused handle is negative and a refused boolean is 0.
  // Since 0 is also a valid handle, the expected message is needed as well. Errors are taken per
  // call so that one refusal cannot satisfy the check of another.
  const auto refused = [&](int32_t result, const char* message) {
    EXPECT_LE(result, 0) << message;
    const std::string errors = pdf.TakeErrors();
    EXPECT_TRUE(contains(errors, message)) << errors;
  };
  refused(rbpdfCreateCIEColorSpace(pdf, esLab, kD50, black, nullptr, nullptr), "parameter BlackPoint");
  refused(rbpdfCreateCIEColorSpace(pdf, esICCBased, kD50, nullptr, nullptr, nullptr), "Enum constant");
  // An index is at most one byte wide, so 257 entries are too many.
  refused(rbpdfCreateIndexedColorSpace(pdf, esDeviceRGB, 0, table, 3, 257), "Invalid value");
  // Two RGB entries need 6 bytes and the table has 3.
  refused(rbpdfCreateIndexedColorSpace(pdf, esDeviceRGB, 0, table, 3, 2), "Buffer length");
  refused(rbpdfCreateIndexedColorSpace(pdf, esLab, gold, table, 3, 1), "Invalid base");
  refused(rbpdfCreateSeparationCS(pdf, "A", esLab, gold, 0), "Invalid handle");
  // The names are null pointers, yet the complaint is about their number, so the count has to be
  // checked before the names.
  refused(rbpdfCreateDeviceNColorSpace(pdf, many, 33, "{}", esDeviceRGB, 0), "more than 32 colorants");
  // Two inks put two values on the stack, and the third pop finds it empty.
  refused(rbpdfCreateDeviceNColorSpace(pdf, kInks, 2, "{pop pop pop}", esDeviceRGB, 0), "CreateDeviceN");
  // The name list starts at Teal while the handle belongs to Gold; name and Separation space must
  // agree.
  refused(rbpdfAddDeviceNSeparations(pdf, both, kInks + 1, &gold, 1), "\"Teal\" refers to \"Gold\"");
  // CMYK has four components, but two names are given.
  refused(rbpdfAddDeviceNProcessColorants(pdf, both, kInks, 2, esDeviceCMYK, 0), "Number of components");
  refused(rbpdfCreateICCBasedColorSpace(pdf, "/dev/null"), "ICC profile");
  // PDF reserves the colorant name All for every plate at once, so a spot colour cannot take it.
  refused(rbpdfRenameSpotColor(pdf, "Gold", "All"), "Invalid value");
  // Just gold and both exist.
  EXPECT_EQ(rbpdfGetColorSpaceCount(pdf), 2);
}

// Renames an ink after a DeviceN space and the separation info already refer to it, then checks
// that the new name reaches the file and the plates.
TEST_F(Colors, GetAPlateForEachInkByItsLastName) {
  const int32_t gold = rbpdfCreateSeparationCS(pdf, "Gold", esDeviceCMYK, 0, kMagentaInk);
  const int32_t both = rbpdfCreateDeviceNColorSpace(pdf, kInks, 2, kTwoInks, esDeviceRGB, 0);
  ASSERT_TRUE(rbpdfAddDeviceNSeparations(pdf, both, kInks, &gold, 1));
  rbpdfSetExtColorSpace(pdf, both);
  // Paints with both inks, so that the page really uses the plates looked for below.
  rbpdfRectangle(pdf, 0, 0, 50, 50, fmFill);
  ASSERT_TRUE(rbpdfSetSeparationInfo(pdf, static_cast<IPDF*>(pdf)->CreateSeparationInfo(gold)));
  // Two spaces carry the name Gold, the Separation and the DeviceN one, and the call returns 2.
  EXPECT_EQ(rbpdfRenameSpotColor(pdf, "Gold", "Brass"), 2);
  const char* colorant = nullptr;
  int32_t kind = 0;
  ASSERT_TRUE(rbpdfGetSeparationInfo(pdf, &colorant, &kind));
  EXPECT_STREQ(colorant, "Brass");
  Close();
  EXPECT_FALSE(contains(Objects(), "Gold"));
  EXPECT_TRUE(contains(Objects(), "/DeviceColorant/Brass"));
  // The tiffsep device writes one extra file per spot colour and puts the ink name in parentheses
  // after the base name, as in plate(Brass).tif.
  OutputOf("gs -q -sDEVICE=tiffsep -r10 -o '" + TestFile("plate.tif") + "' '" + path + "'");
  for (const char* plate : {"plate(Brass).tif", "plate(Teal).tif"})
    EXPECT_TRUE(std::filesystem::exists(TestFile(plate))) << plate;
}

TEST_F(Colors, AreDescribedOnlyWhileTheyLive) {
  TPDFColorSpaceObj space;
  ASSERT_TRUE(rbpdfGetColorSpaceObj(pdf, rbpdfCreateSeparationCS(pdf, "Sky", esDeviceRGB, 0, kBlue), &space));
  EXPECT_STREQ(space.Colorants[0], "Sky");
  // Kept apart because the next description overwrites the record, and the pointer is needed again
  // after the document is freed.
  const void* address = space.IColorSpaceObj;
  const double tint = 1;
  EXPECT_EQ(rbpdfConvColor(&tint, 1, 0, address, esDeviceRGB), kBlue);
  ASSERT_TRUE(rbpdfGetColorSpaceObjEx(space.IAlternate, &space));
  EXPECT_EQ(space.NumInComponents, 3);
  // From here on the address is stale. The calls must recognise that and return false or 0 instead
  // of reading through it.
  rbpdfFreePDF(pdf);
  EXPECT_FALSE(rbpdfGetColorSpaceObjEx(address, &space));
  EXPECT_EQ(rbpdfConvColor(&tint, 1, 0, address, esDeviceRGB), 0);
}

// Places the same Lab pixel under a narrow and a wide range. If the samples were scaled to the
// range, an a of 40 would shift with it and the two pictures would differ.
TEST_F(Colors, OfALabPictureDoNotDependOnTheRangeOfTheSpace) {
  // A TIFF of one pixel, whose samples follow its header.
  std::string tiff("II*\0\x0C\0\0\0\x80\x28\x28\0\x08\0", 14);
  // Tags ascend, as TIFF requires. 262 = 8 declares CIELab, 273 = 8 points to the samples after
  // the header, and 279 = 3 is their length.
  constexpr uint16_t kTags[][2] = {{256, 1}, {257, 1}, {258, 8}, {259, 1},
                                   {262, 8}, {273, 8}, {277, 3}, {279, 3}};
  for (const auto& [tag, value] : kTags) {
    // One 12-byte entry: tag, type 3 for a 16-bit value, a 32-bit count of 1, and the value padded
    // to four bytes.
    const uint16_t entry[] = {tag, 3, 1, 0, value, 0};
    tiff.append(reinterpret_cast<const char*>(entry), sizeof entry);
  }
  // A next-directory offset of 0 ends the chain.
  tiff.append(4, '\0');
  constexpr float kWideRange[] = {-300, 300, -300, 300};
  double x = 0;
  for (const float* range : {kLabRange, kWideRange}) {
    rbpdfSetExtColorSpace(pdf, rbpdfCreateCIEColorSpace(pdf, esLab, kD50, nullptr, range, nullptr));
    rbpdfInsertImageFromBuffer(pdf, x, 0, 50, 50, tiff.data(), tiff.size(), 1);
    x += 50;
  }
  // A one-pixel binary PPM. Its RGB samples do not fit the Lab profile that is current, so the
  // insertion is refused.
  const std::string rgb = "P6 1 1 255 abc";
  rbpdfSetExtColorSpace(pdf, rbpdfCreateICCBasedColorSpace(pdf, profile("lab").c_str()));
  EXPECT_LT(rbpdfInsertImageFromBuffer(pdf, 0, 0, 50, 50, rgb.data(), rgb.size(), 1), 0);
  EXPECT_EQ(pdf.TakeErrors(), "InsertImageFromBuffer: Invalid base or alternate color space!\n");
  Close();
  for (const int at : {25, 75}) EXPECT_TRUE(Shows(0x3758BF, at, 25)) << at;
}

using Profiles = DrawnPage;

TEST_F(Profiles, AreFoundByUtf16Paths) {
  const std::filesystem::path file = TestFile("Prüfung.icc");
  std::filesystem::copy_file(profile("srgb"), file);
  IPDF& engine = *static_cast<IPDF*>(pdf);
  EXPECT_EQ(engine.CreateICCBasedColorSpaceW(file.u16string().c_str()), 0);
  EXPECT_EQ(engine.ReplaceICCProfileW(0, file.u16string().c_str()), 0);
  EXPECT_EQ(engine.AddRenderingIntentW(file.u16string().c_str()), 0);
  EXPECT_LT(engine.AddRenderingIntentW(nullptr), 0);
  // One message in total: the null path reports an error and the three calls with the UTF-16 name
  // stay silent.
  EXPECT_EQ(pdf.TakeErrors(), "AddRenderingIntent: Cannot open file!\n");
}

// Colour spaces are shared by profile content, output intents by condition; the same pair of
// similar profiles therefore gives two spaces but one intent.
TEST_F(Profiles, AreStoredOnce) {
  const std::string rgb = profile("srgb"), cmyk = profile("default_cmyk");
  const int32_t space = rbpdfCreateICCBasedColorSpace(pdf, rgb.c_str());
  EXPECT_EQ(rbpdfCreateICCBasedColorSpace(pdf, rgb.c_str()), space);
  std::string swapped = ReadFile(rgb);  // red and green, under the same description
  const size_t red = swapped.find("rXYZ"), green = swapped.find("gXYZ");
  // Exchanging the first letters turns rXYZ into gXYZ and the reverse. Size and description stay
  // the same, so a comparison by those alone would take the two profiles for one.
  std::swap(swapped[red], swapped[green]);
  std::ofstream(TestFile("swapped.icc"), std::ios::binary) << swapped;
  EXPECT_NE(rbpdfCreateICCBasedColorSpace(pdf, TestFile("swapped.icc").c_str()), space);
  // The space was made from an RGB profile, and its replacement must have the same kind of
  // components.
  EXPECT_LT(rbpdfReplaceICCProfile(pdf, space, cmyk.c_str()), 0);
  EXPECT_TRUE(contains(pdf.TakeErrors(), "does not support the requied color space"));
  const std::string other = ReadFile(profile("a98"));
  EXPECT_EQ(rbpdfReplaceICCProfile(pdf, space, profile("a98").c_str()), 0);
  TPDFColorSpaceObj record;
  rbpdfGetColorSpaceObj(pdf, space, &record);
  EXPECT_EQ(std::string(record.Buffer, record.Buffer + record.BufferSize), other);
  EXPECT_EQ(rbpdfAddRenderingIntent(pdf, rgb.c_str()), 0);
  // Unlike a colour space, another profile of the same condition is no second intent.
  EXPECT_EQ(rbpdfAddRenderingIntentEx(pdf, swapped.data(), swapped.size()), 0);
  // An ICC header alone takes 128 bytes, so 100 bytes cannot be a profile.
  EXPECT_LT(rbpdfAddRenderingIntentEx(pdf, other.data(), 100), 0);
  pdf.TakeErrors();
  EXPECT_EQ(rbpdfAddRenderingIntentEx(pdf, other.data(), other.size()), 1);
  EXPECT_EQ(rbpdfAddRenderingIntentEx(pdf, other.data(), other.size()), 0);
  Close();
  // Four accepted calls leave two conditions, so the numbering stops at 002.
  EXPECT_TRUE(contains(Objects(), "(ICC 002)"));
  EXPECT_FALSE(contains(Objects(), "(ICC 003)"));
}

TEST_F(Profiles, OfVersion4AreNotForTheStandards) {
  EXPECT_GE(rbpdfCreateICCBasedColorSpace(pdf, profile("ps_rgb").c_str()), 0);
  // Set after the colour space was created: the profile is accepted there, and the intent is
  // refused once the standard applies.
  rbpdfSetPDFVersion(pdf, pvPDFA_2005);
  EXPECT_LT(rbpdfAddRenderingIntent(pdf, profile("ps_rgb").c_str()), 0);
  EXPECT_EQ(pdf.TakeErrors(), "AddRenderingIntent: Unsupported ICC Profile version!\n");
}

// A default space is kept when the callback supplies a profile for the handle it receives. Without
// that, or without a callback, the result is kNoDefaultSpace.
TEST(DefaultSpaces, NeedAProfileFromTheCaller) {
  Vidudi::Instance instance;
  Vidudi::Context context(instance, "Test");
  Vidudi::IPDFColorSpace* space = nullptr;
  // Returns 0 yet replaces no profile, so the return value alone does not count as success.
  const auto decline = [](const void*, int32_t, int32_t) { return 0; };
  EXPECT_EQ(setDefaultRGB(context, nullptr, decline, space), Vidudi::kNoDefaultSpace);
  EXPECT_TRUE(context.doc.colorSpaces.empty());
  // Has no captures, so the context travels through the data pointer, whose const must be cast
  // away to change the profile.
  const auto load = [](const void* data, int32_t, int32_t handle) {
    return replaceICCProfile(*static_cast<Vidudi::Context*>(const_cast<void*>(data)), handle,
                             profile("srgb").c_str());
  };
  ASSERT_EQ(setDefaultRGB(context, &context, load, space), 0);
  EXPECT_EQ(space->GetResName(), "/DefaultRGB");
  EXPECT_EQ(setDefaultCMYK(context, nullptr, nullptr, space), Vidudi::kNoDefaultSpace);
}

using Patterns = DrawnPage;

TEST_F(Patterns, WithoutColorTakeOneOfTheirSpace) {
  rbpdfSetExtColorSpace(pdf, rbpdfCreateSeparationCS(pdf, "Sky", esDeviceRGB, 0, kBlue));
  const int32_t pattern = rbpdfBeginPattern(pdf, ptUnColored, ttConstSpacing, 20, 20);
  Fill(kRed, 0, 0, 10, 20);
  // The cell is uncoloured, so setting kRed writes no colour operator and the path stands alone.
  EXPECT_EQ(Operators(), "0 0 10 20 re\nf\n");
  rbpdfEndPattern(pdf);
  Fill(255, 0, 100, 9, 9);
  rbpdfApplyPattern(pdf, pattern, cmFill, 255);
  rbpdfRectangle(pdf, 0, 0, 200, 50, fmFill);
  Fill(255, 0, 100, 9, 9);
  rbpdfApplyPattern(pdf, pattern, cmFill, 255);
  // This colour supersedes the pattern applied just before, which has not painted yet. The
  // expected operators thus show no second pattern selection, and no repeated colour because 1 scn
  // is still in force.
  const uint8_t full = 255;
  rbpdfSetFillColorEx(pdf, &full, 1);
  rbpdfRectangle(pdf, 0, 110, 9, 9, fmFill);
  const std::string plain = "/CS cs\n1 scn\n0 100 9 9 re\nf\n";
  EXPECT_EQ(Operators(), plain + "/PT cs\n1 /PT scn\n0 0 200 50 re\nf\n" + plain + "0 110 9 9 re\nf\n");
  Close();
  // Cells are 20 wide with the left half painted: 45 lies in the painted part of the cell from 40
  // to 60, and 55 in its empty half.
  EXPECT_TRUE(Shows(kBlue, 45, 25));
  EXPECT_TRUE(Shows(kWhite, 55, 25));
}

TEST_F(Patterns, HatchTheSameInBothCoordinateModes) {
  rbpdfSetPageCoords(pdf, pcTopDown);
  const int32_t pattern = rbpdfCreateStdPattern(pdf, spLDiagonal, 8, 20, kRed, kGreen);
  // Building the hatch must leave the caller's coordinate mode and font origin as they were.
  EXPECT_EQ(rbpdfGetPageCoords(pdf), pcTopDown);
  EXPECT_EQ(rbpdfGetFontOrigin(pdf), orTopLeft);
  rbpdfApplyPattern(pdf, pattern, cmFill, 0);
  rbpdfSetLineDashPattern(pdf, "2 9", 0);  // of the outline alone
  rbpdfRectangle(pdf, 0, 0, 200, 200, fmFillStroke);
  EXPECT_LT(rbpdfCreateStdPattern(pdf, spCross, 5, 10, kRed, NO_COLOR), 0);
  EXPECT_LT(rbpdfBeginPattern(pdf, 3, ttConstSpacing, 10, 10), 0);
  EXPECT_LT(rbpdfBeginPattern(pdf, ptColored, 5, 10, 10), 0);
  EXPECT_LT(rbpdfBeginPattern(pdf, ptColored, ttConstSpacing, 0, 10), 0);
  // The refused BeginPattern calls opened nothing, so there is nothing to end.
  EXPECT_FALSE(rbpdfEndPattern(pdf));
  pdf.TakeErrors();
  Close();
  // The samples keep x - y at 40 and follow one stripe. A stripe dashed 2 on and 9 off would show
  // gaps among them. The green sample at x - y = 20 lies between stripes.
  for (int step = 50; step < 80; step += 3) EXPECT_TRUE(Shows(kRed, step + 40, step));
  EXPECT_TRUE(Shows(kGreen, 70, 50));
}

TEST_F(Patterns, HatchesTurnWithTheDrawing) {
  const int32_t pattern = rbpdfCreateStdPattern(pdf, spHorizontal, 9, 20, kRed, NO_COLOR);
  rbpdfApplyPattern(pdf, pattern, cmFill, 0);
  rbpdfRectangle(pdf, 0, 0, 200, 50, fmFill);  // on the left when the page is turned
  // The pattern stays selected across the turn, so the second rectangle needs no new ApplyPattern.
  rbpdfSetOrientationEx(pdf, 90);
  rbpdfRectangle(pdf, 50, 0, 150, 200, fmFill);
  Close();
  for (const int step : {50, 60, 70, 80}) {
    // Red along y = 90 and white along y = 100, half the line distance away, make the stripes
    // horizontal. In the first rectangle they run up the page at x = 10.
    EXPECT_TRUE(Shows(kRed, 50 + step, 90)) << "across";
    EXPECT_TRUE(Shows(kWhite, 50 + step, 100));
    EXPECT_TRUE(Shows(kRed, 10, step)) << "turned with the page";
  }
}

using Shadings = DrawnPage;

// Shadings are placed from the top down but sampled from the bottom up on a page 200 high, so a
// sample at y = 150 lies 50 below the top.
TEST_F(Shadings, RunFromOneColorToTheOther) {
  rbpdfSetPageCoords(pdf, pcTopDown);
  rbpdfApplyShading(pdf, rbpdfCreateAxialShading(pdf, 0, 0, 0, 100, 1, kRed, kBlue, false, true));
  rbpdfApplyShading(
      pdf, rbpdfCreateRadialShading(pdf, 100, 150, 0, 100, 150, 30, -4, kGreen, kBlack, false, false));
  rbpdfSetExtColorSpace(pdf, rbpdfCreateCIEColorSpace(pdf, esLab, kD50, nullptr, kLabRange, nullptr));
  rbpdfApplyShading(pdf, rbpdfCreateAxialShading(pdf, 0, 190, 0, 200, 1, kLabRed, 100, false, false));
  EXPECT_FALSE(rbpdfApplyShading(pdf, -1));
  EXPECT_EQ(pdf.TakeErrors(), "ShadHandle: Invalid handle!\n");
  const uint8_t table[] = {0, 255};
  // Blending between two palette indexes would not blend their colours, so a shading refuses an
  // Indexed space.
  rbpdfSetExtColorSpace(pdf, rbpdfCreateIndexedColorSpace(pdf, esDeviceGray, 0, table, 2, 2));
  EXPECT_LT(rbpdfCreateAxialShading(pdf, 0, 0, 0, 100, 1, 0, 1, false, false), 0);
  EXPECT_EQ(pdf.TakeErrors(), "CreateAxialShading: Invalid base or alternate color space!\n");
  Close();
  EXPECT_TRUE(Shows(kRed, 10, 198));
  // Halfway along the axis of 100, hence equal parts of red and blue. The sample at 50 lies beyond
  // the end and is blue through the extension.
  EXPECT_TRUE(Shows(0x800080, 10, 150));
  EXPECT_TRUE(Shows(kBlue, 10, 50));
  // A third of the way out the colour is still green; a linear run would already have darkened it
  // by a third.
  EXPECT_TRUE(Shows(kGreen, 110, 50));
  EXPECT_TRUE(contains(Objects(), "/C0[54 81 70]"));
}

TEST_F(Shadings, AreAsTransparentAsTheGraphicsState) {
  const Vidudi::TPDFExtGState half = {.FillAlpha = 0.5};
  rbpdfSetExtGState(pdf, rbpdfCreateExtGState(pdf, &half));
  rbpdfApplyShading(pdf, rbpdfCreateAxialShading(pdf, 0, 0, 0, 100, 1, kRed, kBlue, false, true));
  // The graphics state has to precede sh, which paints at once with the alpha then in force.
  EXPECT_EQ(Operators(), "/GS gs\n/SH sh\n");
}

}  // namespace
