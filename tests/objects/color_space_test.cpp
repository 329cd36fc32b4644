/*
 * Tests the colour spaces from conversion to output. Most tests build a fresh ColorSamples and
 * compare byte and float conversions, row conversion, answers about type and components, and
 * written text with fixed values or with each other. Others feed in cycles, mismatched bases and
 * short tables, where sizes and error codes matter more than colours. The last test paints a page
 * in the sample spaces and compares a Ghostscript rendering with the library's own RGB values.
 */
#include "objects/color/color_space.h"

#include <gtest/gtest.h>

#include <cmath>
#include <random>

#include "color_samples.h"
#include "objects/color/color_space_rows.h"
#include "objects/color/color_space_separation.h"
#include "objects/color/color_value.h"
#include "support/object_frame.h"

using namespace Vidudi;
using namespace DEDIRO;
using Bytes8 = std::vector<uint8_t>;

// Convert returns the number of bytes it wrote, and the buffer is cut to that, so comparing the
// result checks the component count as well as the values. No target here needs more than the
// eight bytes provided.
static Bytes8 convert(const IPDFColorSpace& space, ColorTarget to, const Bytes8& in) {
  Bytes8 out(8);
  out.resize(space.Convert(in.data(), to, out.data()));
  return out;
}

// Takes components in the range of the space itself, such as L up to 100, where the byte form
// takes whole bytes.
static Bytes8 convertF(const IPDFColorSpace& space, ColorTarget to, const std::vector<float>& in) {
  Bytes8 out(8);
  out.resize(space.ConvertF(in.data(), to, out.data()));
  return out;
}

TEST(ColorSpace, ConvertsColors) {
  const ColorSamples s;
  using enum ColorTarget;
  struct Case {
    const IPDFColorSpace& space;
    ColorTarget to;
    Bytes8 in, out;
  };
  // Pure red becomes gray 54 because its luminance weight is 0.2126 and 0.2126 * 255 = 54.2. Full
  // CMYK black becomes the dark RGB 35, 31, 32 rather than zero, and a pattern space has no
  // components, so it yields no bytes.
  for (const Case& c : {
           Case{s.gray, CMYK, {255}, {0, 0, 0, 0}},
           {s.gray, CMYK, {0}, {0, 0, 0, 255}},
           {s.gray, RGB, {7}, {7, 7, 7}},
           {s.rgb, CMYK, {255, 0, 0}, {0, 255, 255, 0}},
           {s.rgb, Gray, {255, 255, 255}, {255}},
           {s.rgb, Gray, {255, 0, 0}, {54}},
           {s.cmyk, Gray, {0, 0, 0, 0}, {255}},
           {s.cmyk, Gray, {0, 0, 0, 255}, {0}},
           {s.cmyk, Gray, {255, 255, 255, 0}, {0}},
           {s.cmyk, RGB, {0, 0, 0, 0}, {255, 255, 255}},
           {s.cmyk, RGB, {0, 0, 0, 255}, {35, 31, 32}},
           {s.cmyk, Device, {1, 2, 3, 4}, {1, 2, 3, 4}},
           {s.calGray, CMYK, {0}, {0, 0, 0, 255}},
           {s.calRGB, Device, {1, 2, 3}, {1, 2, 3}},
           {s.lab, Gray, {0, 128, 128}, {0}},
           {s.icc, CMYK, {0, 0, 0}, {0, 0, 0, 255}},
           {s.indexed, RGB, {1}, {0, 255, 0}},
           {s.indexed, Device, {200}, {0, 0, 255}},  // behind the end
           {s.indexed, CMYK, {0}, {0, 255, 255, 0}},
           {s.orange, CMYK, {0}, {0, 0, 0, 0}},
           {s.orange, Device, {255}, {0, 128, 255, 0}},
           {s.pattern, RGB, {}, {}},
       }) {
    EXPECT_EQ(convert(c.space, c.to, c.in), c.out) << c.space.GetKind() << " to " << static_cast<int>(c.to);
  }
  EXPECT_EQ(convertF(s.rgb, CMYK, {0, 0, 0}), (Bytes8{0, 0, 0, 255}));
  // Values outside 0 to 1 are clamped, and NaN counts as 0.
  EXPECT_EQ(convertF(s.rgb, Device, {-1, 2, NAN}), (Bytes8{0, 255, 0}));
  // A float index is a fraction of 255 and is not rounded up: 0.002 * 255 = 0.51 still selects
  // entry 0, red.
  EXPECT_EQ(convertF(s.indexed, RGB, {0.002f}), (Bytes8{255, 0, 0}));
  // L is held to 100 and a to the upper end of the sample's range, 127.
  EXPECT_EQ(convertF(s.lab, RGB, {150, 500, 0}), convertF(s.lab, RGB, {100, 127, 0}));
}

// The CIE spaces give what a colour management system gives, as far as a square root is the gamma of RGB.
TEST(ColorSpace, ConvertsCIEColors) {
  const ColorSamples s;
  // The tolerance covers the square root: L 53.39 is a luminance of ((53.39 + 16) / 116)^3 =
  // 0.214, whose root is 0.463 or 118 of 255, where 127 is wanted.
  const auto near = [](const Bytes8& got, const Bytes8& wanted) {
    for (size_t i = 0; i < 3; ++i) EXPECT_NEAR(got[i], wanted[i], 16) << i;
  };
  near(convertF(s.lab, ColorTarget::RGB, {100, 0, 0}), {255, 255, 255});
  near(convertF(s.lab, ColorTarget::RGB, {53.39f, 0, 0}), {127, 127, 127});
  near(convertF(s.lab, ColorTarget::RGB, {54.29f, 80.8f, 69.9f}), {255, 0, 0});
  near(convert(s.calGray, ColorTarget::RGB, {128}), {128, 128, 128});
}

TEST(ColorSpace, SpotColorOverLab) {
  const ColorSamples s;
  // Tint 0 must be near white and tint 1 near the Lab colour 70, 40, 70 packed into the sample's
  // tint function. Byte 255 and float 1 are the same tint and must agree exactly.
  const Bytes8 white = convert(s.labOrange, ColorTarget::RGB, {0});
  const Bytes8 full = convertF(s.labOrange, ColorTarget::RGB, {1});
  const Bytes8 lab = convertF(s.lab, ColorTarget::RGB, {70, 40, 70});
  for (size_t i = 0; i < 3; ++i) {
    EXPECT_GE(white[i], 250);
    EXPECT_NEAR(full[i], lab[i], 12);
  }
  EXPECT_EQ(convert(s.labOrange, ColorTarget::RGB, {255}), full);
}

TEST(ColorSpace, Answers) {
  ColorSamples s;
  CIndexedColorSpace overSpot;
  overSpot.SetBase(&s.orange);
  CSeparationColorSpace overICC;
  overICC.SetBase(&s.icc);
  struct Case {
    const IPDFColorSpace& space;
    int32_t device, value;
    size_t components, deviceComponents;
    bool additive, deviceBased;
  };
  // The device type follows the bases down to what is finally painted, while the value type tells
  // how components are to be read. An indexed space over a spot colour thus reports CMYK and
  // Separation, and the pattern space reports its CalRGB base as value type.
  for (const Case& c : {
           Case{s.gray, esDeviceGray, esDeviceGray, 1, 1, true, true},
           {s.cmyk, esDeviceCMYK, esDeviceCMYK, 4, 4, false, true},
           {s.lab, esLab, esLab, 3, 3, true, false},
           {s.icc, esDeviceRGB, esICCBased, 3, 3, true, false},
           {s.indexed, esDeviceRGB, esDeviceRGB, 1, 3, true, true},
           {overSpot, esDeviceCMYK, esSeparation, 1, 4, false, false},
           {overICC, esDeviceRGB, esSeparation, 1, 3, false, false},
           {s.inks, esDeviceCMYK, esNChannel, 2, 4, false, false},
           {s.pattern, esPattern, esCalRGB, 0, 0, false, false},
       }) {
    SCOPED_TRACE(c.space.GetKind());
    EXPECT_EQ(c.space.GetDeviceType(), c.device);
    EXPECT_EQ(c.space.GetValueType(), c.value);
    EXPECT_EQ(c.space.GetNumComponents(), c.components);
    EXPECT_EQ(c.space.GetDeviceComponents(), c.deviceComponents);
    EXPECT_EQ(c.space.IsAdditive(), c.additive);
    EXPECT_EQ(c.space.IsDeviceBased(), c.deviceBased);
  }
  EXPECT_EQ(s.inks.FindColorant("Black", true), 1);
  // Cyan is only a process component of the inks, not one of their colorants, so it is not found.
  EXPECT_EQ(s.inks.FindColorant("Cyan", false), -1);
  EXPECT_EQ(s.inks.GetAttributes()->FindColorant(TPDFName("Spare")), 1);
  EXPECT_TRUE(s.lab.IsEqual({0.9642f, 1, 0.8249f}, {-128, 127, -128, 127}));
  EXPECT_FALSE(s.lab.IsEqual({0.9642f, 1, 0.8249f}, {-100, 100, -100, 100}));
}

TEST(ColorSpace, RefusesCyclesAndTowers) {
  CICCBasedColorSpace spaces[20];
  // A space may not be its own base, directly or through another. The refused call leaves the base
  // null, and the space still accepts a proper base afterwards.
  EXPECT_EQ(spaces[0].SetBase(&spaces[0]), kInvalidColorSpace);
  // An importer meets the half-built outer space again while it reads the inner one.
  EXPECT_EQ(spaces[1].SetBase(&spaces[0]), 0);
  EXPECT_EQ(spaces[0].SetBase(&spaces[1]), kInvalidColorSpace);
  EXPECT_EQ(spaces[0].GetBase(), nullptr);
  CRGBColorSpace rgb;
  EXPECT_EQ(spaces[0].SetBase(&rgb), 0);
  // Counting starts at 1 because spaces[1] already stands on spaces[0]. The loop stacks further
  // spaces until SetBase refuses one; the bound keeps it inside the array should no refusal come.
  size_t height = 1;
  while (height + 1 < std::size(spaces) && spaces[height + 1].SetBase(&spaces[height]) == 0) ++height;
  EXPECT_LT(height, 10u);
}

// Half-read spaces and alternates that do not fit are converted without reading or writing too far.
TEST(ColorSpace, SurvivesWhatFilesHold) {
  ColorSamples s;
  CICCBasedColorSpace icc;
  icc.SetBase(&s.cmyk);  // has four components, the profile three
  // The profile's own count wins over that of the base, so three bytes go in and three come out.
  EXPECT_EQ(icc.GetDeviceComponents(), 3u);
  EXPECT_EQ(convert(icc, ColorTarget::Device, {1, 2, 3}), (Bytes8{1, 2, 3}));

  CICCBasedColorSpace wide;
  // An absurd component count must neither change the three bytes of an RGB result nor push the
  // count of a colour value past its fixed array.
  wide.components = 100'000;
  CSeparationColorSpace overWide;
  overWide.SetBase(&wide);
  overWide.tintTransform = &s.orangeTint;
  EXPECT_EQ(convert(overWide, ColorTarget::RGB, {9}).size(), 3u);
  TColorValue color;
  InitColorConverter(color, wide);
  EXPECT_LE(color.count, color.components.size());

  // With neither base nor tint function the space is invalid, yet converting it must still fill
  // three bytes.
  CSeparationColorSpace spot;
  EXPECT_EQ(spot.Validate(), kInvalidColorSpace);
  EXPECT_EQ(convert(spot, ColorTarget::RGB, {9}).size(), 3u);
  spot.SetBase(&s.indexed);  // over a space that is itself built on another
  // This function takes two inputs and gives four outputs, while the space has one tint and a base
  // with one component. Validation must fail, but the output keeps the size of the RGB space
  // below.
  spot.tintTransform = &s.mix;
  EXPECT_EQ(convert(spot, ColorTarget::Device, {9}).size(), 3u);
  EXPECT_LT(spot.Validate(), 0);

  CDeviceNColorSpace inks;
  for (size_t i = 0; i < kMaxColorants; ++i) EXPECT_EQ(inks.AddColorant(std::to_string(i), true), 0);
  EXPECT_EQ(inks.AddColorant("more", true), kTooManyColorants);
  CIndexedColorSpace indexed;
  indexed.SetBase(&inks);
  indexed.hival = 255;
  // Index 255 starts at byte 255 * kMaxColorants, far behind these 40 bytes, so the lookup has to
  // cope with a table that ends early.
  indexed.SetLookup(std::array<uint8_t, 40>{});
  EXPECT_EQ(convert(indexed, ColorTarget::CMYK, {255}).size(), 4u);

  ObjectFrame frame;
  spot.tintTransform = nullptr;
  EXPECT_EQ(spot.WriteObject(frame), kUnknownError);
}

TEST(ColorSpace, Rows) {
  const ColorSamples s;
  // The fixed seed makes each run use the same samples. They are only 0, 127 or 254, so colours
  // repeat often, and for the indexed space the two larger values lie behind its last entry.
  std::mt19937 random(1);
  const Bytes8 samples = [&] {
    Bytes8 bytes(400);
    for (uint8_t& byte : bytes) byte = static_cast<uint8_t>(random() % 3 * 127);
    return bytes;
  }();
  for (const IPDFColorSpace* space : std::initializer_list<const IPDFColorSpace*>{
           &s.gray, &s.cmyk, &s.lab, &s.indexed, &s.orange, &s.labOrange, &s.inks}) {
    for (ColorTarget to : {ColorTarget::CMYK, ColorTarget::Gray, ColorTarget::Device, ColorTarget::RGB}) {
      const ColorRows rows(*space, to);
      // Only whole pixels count: with three components, 400 bytes are 133 pixels and the last byte
      // is ignored.
      const size_t pixels = samples.size() / space->GetNumComponents();
      Bytes8 got(pixels * rows.GetNumOutputs()), wanted;
      EXPECT_EQ(rows.Convert(samples, got), pixels);
      for (size_t i = 0; i < pixels; ++i) {
        uint8_t color[4];
        // Converting pixel by pixel gives the reference that the row converter has to match
        // exactly.
        const size_t size = space->Convert(&samples[i * space->GetNumComponents()], to, color);
        wanted.insert(wanted.end(), color, color + size);
      }
      EXPECT_EQ(got, wanted) << space->GetKind();
    }
  }
  // Without components there is no pixel size to divide by, so the answer must be 0 pixels.
  EXPECT_EQ(ColorRows(s.pattern, ColorTarget::RGB).Convert(samples, std::span<uint8_t>()), 0u);
}

TEST(ColorSpace, WrittenForms) {
  ColorSamples s;
  ObjectFrame frame;
  const auto written = [&](IPDFColorSpace& space) {
    space.SetInUse();
    frame.Number(space);
    // Text hands over what was written so far and empties it, so the next call returns this object
    // alone. The line with the object number is then cut off at the first carriage return.
    frame.Text();
    EXPECT_EQ(space.WriteObject(frame), 0);
    const std::string text = frame.Text();
    return text.substr(text.find('\r') + 1);
  };
  EXPECT_EQ(written(s.rgb), "/DeviceRGB\rendobj\r");
  EXPECT_EQ(written(s.calGray), "[/CalGray<</WhitePoint[0.9505 1 1.089]/Gamma 2.2>>]\rendobj\r");
  EXPECT_EQ(written(s.lab), "[/Lab<</WhitePoint[0.9642 1 0.8249]/Range[-128 127 -128 127]>>]\rendobj\r");
  // Without a range of its own the space writes -100 to 100 for both a and b.
  s.lab.range.reset();
  EXPECT_EQ(written(s.lab), "[/Lab<</WhitePoint[0.9642 1 0.8249]/Range[-100 100 -100 100]>>]\rendobj\r");
  EXPECT_EQ(written(s.pattern), "[/Pattern 0 0 R]\rendobj\r");  // its base has no number yet
  EXPECT_EQ(written(s.indexed), "[/Indexed/DeviceRGB 2 0 0 R]\rendobj\r");
  EXPECT_EQ(written(s.icc), "[/ICCBased 0 0 R]\nendobj\n");
  s.orange.colorant.Clear();
  EXPECT_EQ(written(s.orange), "[/Separation/Null/DeviceCMYK 0 0 R]\rendobj\r");
  // The two references at the end are the tint function and the attributes, neither of which has a
  // number yet.
  EXPECT_EQ(written(s.inks), "[/DeviceN[/Orange/Black]/DeviceCMYK 0 0 R 0 0 R]\rendobj\r");
}

TEST(ColorValue, Operators) {
  ColorSamples s;
  struct Case {
    IPDFColorSpace& space;
    std::vector<uint8_t> components;  // none: the initial colour
    std::string fill;
  };
  // Most bytes are divided by 255, so 51 is written as 0.2, but an index stays whole. Lab bytes
  // are not scaled either, and b is signed: 236 - 256 = -20.
  for (const Case& c : {
           Case{s.rgb, {}, "0 g\n"},
           {s.rgb, {255, 255, 255}, "1 g\n"},
           {s.rgb, {255, 0, 51}, "1 0 0.2 rg\n"},
           {s.cmyk, {}, "1 1 1 1 k\n"},
           {s.gray, {51}, "0.2 g\n"},
           {s.calGray, {51}, "0.2 sc\n"},
           {s.lab, {60, 20, 236}, "60 20 -20 sc\n"},
           {s.icc, {}, "0 0 0 scn\n"},
           {s.indexed, {2}, "2 sc\n"},
           {s.orange, {}, "1 scn\n"},
           {s.inks, {}, "1 1 scn\n"},
           {s.pattern, {}, ""},
       }) {
    TColorValue color;
    // This sets the initial colour, so a case without components keeps it and the copy below
    // changes nothing.
    InitColorConverter(color, c.space);
    std::copy(c.components.begin(), c.components.end(), color.components.begin());
    CStream out(64);
    WriteFillColor(color, out, false);
    const std::span<const uint8_t> text = out.Contents();
    EXPECT_EQ(std::string(text.begin(), text.end()), c.fill) << c.space.GetKind();
  }
  CStream out(64);
  // With the last argument true, black keeps its three components, where the cases above shorten
  // it to "0 g".
  WriteFillColor({}, out, true);
  WriteStrokeColor({}, out, true);
  const std::span<const uint8_t> text = out.Contents();
  EXPECT_EQ(std::string(text.begin(), text.end()), "0 0 0 rg\n0 0 0 RG\n");
}

// A page painted in every space, read by another program.
TEST(ColorSpace, EverySpaceIsRendered) {
  ColorSamples s;
  struct Patch {
    IPDFColorSpace& space;
    std::string operands;
    std::vector<float> color;
  };
  // Operands and floats must name the same colour, since one goes to the page and the other to
  // ToRGBF. The indexed space needs 1 in the page but 1 / 255 as a float.
  const std::vector<Patch> patches = {
      {s.gray, "0.5", {0.5f}},
      {s.rgb, "1 0.5 0", {1, 0.5f, 0}},
      {s.cmyk, "1 0 0 0", {1, 0, 0, 0}},
      {s.calGray, "0.5", {0.5f}},
      {s.calRGB, "0 0.5 1", {0, 0.5f, 1}},
      {s.lab, "60 60 -40", {60, 60, -40}},
      {s.icc, "0.5 1 0.5", {0.5f, 1, 0.5f}},
      {s.indexed, "1", {1 / 255.f}},
      {s.orange, "1", {1}},
      {s.labOrange, "1", {1}},
      {s.inks, "0.8 0.3", {0.8f, 0.3f}},
  };
  ObjectFrame frame;
  frame.compressLevel = 1;
  std::string resources = "/ColorSpace<<", content;
  for (size_t i = 0; i < patches.size(); ++i) {
    const std::string name = "/CS" + std::to_string(i);
    patches[i].space.SetInUse();
    ASSERT_EQ(frame.Add(patches[i].space), 0);
    resources += name + " " + ObjectFrame::Ref(patches[i].space);
    // Patches are squares of 50 points, four to a row from the bottom left; patch 5 starts at 50,
    // 50.
    content += name + " cs " + patches[i].operands + " scn " + std::to_string(i % 4 * 50) + " " +
               std::to_string(i / 4 * 50) + " 50 50 re f\n";
  }
  s.pattern.SetInUse();
  ASSERT_EQ(frame.Add(s.pattern), 0);
  resources += "/CSP " + ObjectFrame::Ref(s.pattern) + ">>";
  CPDFSeparationInfo info;
  info.deviceColorant.Assign("Black");
  ASSERT_EQ(frame.Add(info), 0);
  const std::string path = TestFile("spaces.pdf");
  ASSERT_TRUE(frame.Save(
      path,
      {.page = "/SeparationInfo " + ObjectFrame::Ref(info), .resources = resources, .content = content}));
  EXPECT_TRUE(IsValidPdf(path));

  OutputOf("gs -q -dBATCH -dNOPAUSE -sDEVICE=ppmraw -r72 -o '" + path + ".ppm' '" + path + "'");
  const std::string picture = ReadFile(path + ".ppm");
  ASSERT_GT(picture.size(), 200u * 200 * 3);
  // At 72 dpi a point is a pixel, so the last 200 * 200 * 3 bytes are the picture, however long
  // the header is.
  const std::string pixels = picture.substr(picture.size() - 200 * 200 * 3);
  for (size_t i = 0; i < patches.size(); ++i) {
    // Samples the middle of the patch. Picture rows run from the top, so patch 5 is read at x 75
    // and y 199 - 75 = 124.
    const size_t x = i % 4 * 50 + 25, y = 199 - (i / 4 * 50 + 25);
    uint8_t rgb[3];
    patches[i].space.ToRGBF(patches[i].color.data(), rgb);
    for (size_t c = 0; c < 3; ++c) {
      EXPECT_NEAR(rgb[c], static_cast<uint8_t>(pixels[(y * 200 + x) * 3 + c]), 40) << i << " " << c;
    }
  }
}
