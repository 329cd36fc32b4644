/*
 * Fills one shading of each kind, places them in a grid of cells on one PDF page and has
 * Ghostscript paint the page. The middle pixel of each cell must then differ from white paper. The
 * colours come from functions for the first three kinds and from packed vertex data for the four
 * mesh kinds. A second test expects an error for shadings that are unknown or have nothing set but
 * their type.
 */
#include "objects/graphics/shading.h"

#include <gtest/gtest.h>

#include <initializer_list>

#include "objects/color/color_space_cie.h"
#include "support/object_frame.h"
#include "support/pdf_check.h"

using namespace Vidudi;

// Packs a mesh with 8 bits for each value. The domain maps a byte of 0 to 255 onto 0 to 50 for x
// and y, and onto 0 to 1 for three colour components. The shading type must be set before the
// call, as the size of the flag depends on it.
static void setData(CPDFShading& shading, std::initializer_list<uint8_t> bytes) {
  shading.bitsPerCoordinate = shading.bitsPerComponent = 8;
  shading.bitsPerFlag = shading.shadingType == stLatticeFormGouraud ? 2 : 8;
  shading.domain = {0, 50, 0, 50, 0, 1, 0, 1, 0, 1};
  shading.data.Write(bytes.begin(), static_cast<int64_t>(bytes.size()));
}

// Each type once, painted on one page.
TEST(Shading, EveryTypeIsRendered) {
  CRGBColorSpace rgb;
  CCalRGBColorSpace calRGB;
  calRGB.SetPoints({0.9505f, 1, 1.089f});
  CExponentialFunction redToBlue;
  redToBlue.InitFromColors(1, 0x0000FF, 0xFF0000, 3);
  CPostScriptFunction plane;
  // The two inputs x and y stay on the stack and the program adds a 0, which gives the three
  // components of a colour.
  plane.program.Write("{0}");
  plane.InitDomainAndRange(2, 3, false);

  CPDFShading shadings[8];
  for (int32_t type = stFunctionBased; type <= stTensorProduct; ++type) {
    shadings[type].shadingType = type;
    shadings[type].colorSpace = type % 2 ? static_cast<IPDFColorSpace*>(&rgb) : &calRGB;
  }
  shadings[stFunctionBased].functions = {&plane};
  // Stretches the unit square of the function to the 50 by 50 points of a cell.
  shadings[stFunctionBased].matrix = {50, 0, 0, 50, 0, 0};
  shadings[stAxial].functions = {&redToBlue};
  shadings[stAxial].coords = {10, 0, 40, 0};
  shadings[stAxial].extendStart = true;
  shadings[stAxial].background = {0, 1, 0};
  shadings[stAxial].bbox = {0, 0, 50, 50};
  shadings[stRadial].functions = {&redToBlue};
  shadings[stRadial].coords = {25, 25, 0, 25, 25, 25};
  shadings[stRadial].antiAlias = true;
  // Six bytes for a vertex: flag, x, y and the colour. The 18 bytes are a triangle with red at (0,
  // 0), green at (50, 0) and blue near (25, 50).
  setData(shadings[stFreeFormGouraud], {0, 0, 0, 255, 0, 0, 0, 255, 0, 0, 255, 0, 0, 127, 255, 0, 0, 255});
  // A lattice has no flags, so five bytes make a vertex and 20 bytes make the four corners.
  setData(shadings[stLatticeFormGouraud],
          {0, 0, 255, 0, 0, 255, 0, 0, 255, 0, 0, 255, 0, 0, 255, 255, 255, 255, 255, 0});
  // One patch takes 37 bytes: a flag, twelve control points and four corner colours. The tensor
  // patch below has four inner points more and takes 45.
  setData(shadings[stCoonsPatch],
          {0,   20, 20,  0, 80, 40, 160, 20, 230, 80, 255, 160, 200, 230, 230, 255, 160, 200, 80,
           230, 20, 160, 0, 80, 40, 255, 0,  0,   0,  255, 0,   0,   0,   255, 255, 255, 0});
  setData(shadings[stTensorProduct], {0,   20,  20,  0,   80,  40, 160, 20,  230, 80, 255, 160, 200, 230, 230,
                                      255, 160, 200, 80,  230, 20, 160, 0,   80,  40, 80,  80,  80,  160, 160,
                                      160, 160, 80,  255, 0,   0,  0,   255, 0,   0,  0,   255, 255, 255, 0});

  ObjectFrame frame;
  std::string resources = "/Shading<<", content;
  for (int32_t type = stFunctionBased; type <= stTensorProduct; ++type) {
    shadings[type].SetInUse();
    ASSERT_EQ(frame.Add(shadings[type]), 0);
    const std::string name = "/SH" + std::to_string(type);
    resources += name + " " + ObjectFrame::Ref(shadings[type]);
    // The clip holds the painting within its cell; without it the extended axial shading could
    // colour its neighbours and hide a failure there.
    content += "q 1 0 0 1 " + std::to_string(type % 4 * 50) + " " + std::to_string(type / 4 * 50) +
               " cm 0 0 50 50 re W n " + name + " sh Q\n";
  }
  EXPECT_NE(frame.Text().find("/Coords[10 0 40 0]/Extend[true false]/Function "), std::string::npos);
  const std::string path = TestFile("shadings.pdf");
  ASSERT_TRUE(frame.Save(path, {.resources = resources + ">>", .content = content}));
  EXPECT_TRUE(IsValidPdf(path));

  OutputOf("gs -q -dBATCH -dNOPAUSE -sDEVICE=ppmraw -r72 -o '" + path + ".ppm' '" + path + "'");
  const std::string picture = ReadFile(path + ".ppm");
  ASSERT_GT(picture.size(), 200u * 200 * 3);
  for (int32_t type = stFunctionBased; type <= stTensorProduct; ++type) {
    // Rows of the picture run from the top, PDF coordinates from the bottom. Type 5 sits at x = 75
    // and row 199 - 50 - 25 = 124.
    const auto x = static_cast<size_t>(type % 4 * 50 + 25), y = static_cast<size_t>(199 - type / 4 * 50 - 25);
    // Counting from the end of the file makes the length of the picture's header irrelevant. For
    // type 5 the pixel begins (40000 - 24875) * 3 = 45375 bytes before the end.
    const std::string middle = picture.substr(picture.size() - (200 * 200 - (y * 200 + x)) * 3, 3);
    EXPECT_NE(middle, "\xFF\xFF\xFF") << type;
  }
}

TEST(Shading, RefusesWhatCannotBePainted) {
  CPDFShading shading;
  ObjectFrame frame;
  // Axial and Coons are valid types, but here they lack coordinates, functions and data.
  for (int32_t type : {stUnknown, stAxial, stCoonsPatch, TShadingType{8}}) {
    shading.shadingType = type;
    EXPECT_EQ(shading.WriteObject(frame), DEDIRO::kUnknownError) << type;
  }
}
