// One colour space of each family, complete and valid.
#pragma once

#include <string>

#include "gtest/gtest.h"
#include "objects/color/color_space_cie.h"
#include "objects/color/color_space_special.h"
#include "support/pdf_check.h"

// Members refer to each other by address, as bases, tint functions and colorants, so a copy would
// still point into the struct it was copied from.
struct ColorSamples {
  Vidudi::CGrayColorSpace gray;
  Vidudi::CRGBColorSpace rgb;
  Vidudi::CCMYKColorSpace cmyk;
  Vidudi::CCalGrayColorSpace calGray;
  Vidudi::CCalRGBColorSpace calRGB;
  Vidudi::CLabColorSpace lab;
  Vidudi::CICCBasedColorSpace icc;
  Vidudi::CPatternColorSpace pattern;
  Vidudi::CIndexedColorSpace indexed;       // red, green and blue
  Vidudi::CSeparationColorSpace orange;     // over CMYK
  Vidudi::CSeparationColorSpace labOrange;  // over Lab
  Vidudi::CDeviceNColorSpace inks;          // orange and black over CMYK
  Vidudi::CSampledFunction orangeTint, labTint;
  Vidudi::CPostScriptFunction mix;

  ColorSamples() {
    using namespace Vidudi;
    calGray.SetPoints({0.9505f, 1, 1.089f});
    calGray.SetGamma(2.2f);
    calRGB.SetPoints({0.9505f, 1, 1.089f}, std::array{0.f, 0.f, 0.f});
    calRGB.gamma = {2.2f, 2.2f, 2.2f};
    calRGB.matrix = {0.4124f, 0.2126f, 0.0193f, 0.3576f, 0.71519f, 0.1192f, 0.1805f, 0.0722f, 0.9505f};
    lab.SetPoints({0.9642f, 1, 0.8249f});
    lab.range = {-128, 127, -128, 127};
    icc.SetBase(&rgb);
    // The profile is read from an installed Ghostscript, so each test that builds the samples
    // depends on this path.
    icc.profile.Write(ReadFile("/usr/share/color/icc/ghostscript/srgb.icc"));
    pattern.SetBase(&calRGB);
    indexed.SetBase(&rgb);
    // This is the highest index, not the count: entries 0 to 2 of three bytes make the nine bytes
    // of the table.
    indexed.hival = 2;
    indexed.SetLookup(std::array<uint8_t, 9>{255, 0, 0, 0, 255, 0, 0, 0, 255});
    orange.colorant.Assign("Orange");
    orange.SetBase(&cmyk);
    // Cyan is the top byte, so full tint is 0, 128, 255, 0 in CMYK.
    orangeTint.InitTintTransform(0x0080FF00, 4, false);
    orange.tintTransform = &orangeTint;
    labOrange.colorant.Assign("Lab Orange");
    labOrange.SetBase(&lab);
    // Here the first component is the lowest byte: L 70, a 40, b 70.
    labTint.InitTintTransform(70 | 40 << 8 | 70 << 16, 3, true);
    labOrange.tintTransform = &labTint;
    inks.AddColorant("Orange", true);
    inks.AddColorant("Black", true);
    inks.SetBase(&cmyk);
    // Turns orange o and black k into the CMYK values 0, o / 2, o, k. Tints 0.8 and 0.3 give 0,
    // 0.4, 0.8, 0.3.
    mix.program.Write("{exch dup 0.5 mul exch 0 3 1 roll 4 -1 roll}");
    mix.InitDomainAndRange(2, 4, false);
    inks.tintTransform = &mix;
    inks.SetNChannel();
    CDeviceNOptions& attributes = inks.MakeAttributes();
    attributes.colorants = {{TPDFName("Orange"), &orange}, {TPDFName("Spare"), nullptr}};
    attributes.process = {&cmyk,
                          {TPDFName("Cyan"), TPDFName("Magenta"), TPDFName("Yellow"), TPDFName("Black")}};
    attributes.mixingHints = {{{TPDFName("Orange"), 0.5}}, {TPDFName("Orange"), TPDFName("Black")}, {}};
    // Runs last because the spaces are valid only once their bases, tables and tint functions are
    // set.
    for (IPDFColorSpace* space : All()) EXPECT_EQ(space->Validate(), 0) << space->GetKind();
  }
  std::vector<Vidudi::IPDFColorSpace*> All() {
    return {&gray, &rgb,     &cmyk,    &calGray, &calRGB,    &lab,
            &icc,  &pattern, &indexed, &orange,  &labOrange, &inks};
  }
};
