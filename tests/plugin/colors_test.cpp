// A script works with colour spaces, graphics states, matrices, templates and layers.
#include <gtest/gtest.h>

#include <string>
#include <utility>
#include <vector>

#include "host/script.h"
#include "public/constants.h"
#include "support/pdf_check.h"

namespace {

using namespace Vidudi::constants;
using script::list;
using script::ref;
using script::Value;

// Gives the bytes of the floats as they lie in memory, 4 for each value: floats({2}) makes a block
// of 4 bytes, three values make 12. The vector ends with the call, so the result must not refer to
// it.
Value floats(std::vector<float> values) {
  return script::memory({reinterpret_cast<const uint8_t*>(values.data()), values.size() * sizeof(float)});
}

// Gives a test a new document with an open page. Error messages gather in `errors`, one to a line,
// and TearDown wants it empty, so a test that provokes errors has to take them out first. Close
// ends the page before the file; what a test reads from the file has to come after it.
class ScriptColors : public testing::Test {
 protected:
  void SetUp() override {
    pdf.call("CreateNewPDF", script::file(path));
    pdf.call("Append");
  }
  void TearDown() override { EXPECT_EQ(errors, ""); }
  void Close() {
    pdf.call("EndPage");
    EXPECT_EQ(pdf.call("CloseFile"), true);
    EXPECT_TRUE(IsValidPdf(path));
  }

  const std::string path = TestFile("colors.pdf");
  std::string errors;
  script::Host host{PLUGIN_LIBRARY, 2011.0};
  // The handler writes to `errors` through `this`. Members go in reverse order, so `errors` has to
  // stay declared above `host` and `pdf` to be there until both are gone.
  Value pdf = host.create("VaveraZuri", {{"Error", [this](auto& a) {
                                            errors += a[1].text() + "\n";
                                            return 0;
                                          }}});
};

TEST_F(ScriptColors, DescribeInksAlsoAfterTheDocument) {
  const Value inks = list({"Grün", "Black"});
  const Value green = pdf.call("CreateSeparationCS", "Grün", esDeviceRGB, -1, 0x00FF00);
  // The function turns the two tints into CMYK. With g and k on the stack, the zeros make g k 0 0,
  // and the roll lifts k over them: g 0 0 k. Tints 1 and 0.5 thus become cyan 1 and black 0.5.
  const Value both = pdf.call("CreateDeviceNColorSpaceAnsi", inks, "{0 0 3 -1 roll}", esDeviceCMYK, 0);
  // Two names against one colour space are refused, one against one is accepted. The refusal
  // raises no error event, or TearDown would fail.
  EXPECT_EQ(pdf.call("AddDeviceNSeparations", both, inks, list({green})), false);
  EXPECT_EQ(pdf.call("AddDeviceNSeparations", both, list({"Grün"}), list({green})), true);
  EXPECT_EQ(pdf.call("AddDeviceNProcessColorants", both, list({"Black"}), esDeviceGray, 0), true);
  Value space, separation;
  ASSERT_EQ(pdf.call("GetColorSpaceObj", both, ref(space)), true);
  const Value attributes =
      host.callShared("VaveraZuri", "GetDeviceNAttributes", space.get("AttributesHandle"));
  // This is the address of a colour space inside the document, not a record. It serves the shared
  // methods while the document is open and is refused after Close.
  const Value address = attributes.call("Separations", 0);
  ASSERT_EQ(host.callShared("VaveraZuri", "GetColorSpaceObjEx", address, ref(separation)), true);
  // The full tint of the separation gives back the colour it was created with.
  EXPECT_EQ(host.callShared("VaveraZuri", "ConvColor", list({1.0}), address, esDeviceRGB), 0x00FF00);
  pdf.call("SetExtColorSpace", both);
  pdf.call("Rectangle", 0.0, 0.0, 50.0, 50.0, fmFill);
  Close();
  // The records were fetched before Close and still answer after it. The failing fetch has to stay
  // last, since it sets `separation` to nil.
  EXPECT_EQ(space.get("Type"), esDeviceN);
  EXPECT_EQ(space.call("Colorants", 0).text(), "Grün");
  EXPECT_EQ(separation.call("Colorants", 0).text(), "Grün");
  EXPECT_EQ(attributes.call("ProcessColorants", 0).text(), "Black");
  EXPECT_THROW(space.call("Colorants", 2), script::Exception);
  EXPECT_EQ(host.callShared("VaveraZuri", "GetColorSpaceObjEx", address, ref(separation)), false);
  EXPECT_TRUE(separation.isNil());
}

TEST_F(ScriptColors, ReadNoFurtherThanTheirBlocks) {
  const Value white = floats({0.95f, 1, 1.09f}), gamma = floats({2});
  // CalRGB takes three gamma values, 12 bytes, but the block has 4. CalGray needs a single one, so
  // the same block does for it below.
  EXPECT_LT(pdf.call("CreateCIEColorSpace", esCalRGB, white, Value(), gamma, Value()).integer(), 0);
  Value space;
  pdf.call("GetColorSpaceObj", pdf.call("CreateCIEColorSpace", esCalGray, white, Value(), gamma, Value()),
           ref(space));
  EXPECT_EQ(space.get("HasGamma"), true);
  EXPECT_EQ(space.get("HasBlackPoint"), false);
  EXPECT_EQ(space.call("Gamma", 0), 2.0);
  EXPECT_THROW(space.call("Gamma", 1), script::Exception);
  // An RGB table takes 3 bytes per entry, so 4 bytes hold just one whole entry.
  EXPECT_LT(pdf.call("CreateIndexedColorSpace", esDeviceRGB, 0, gamma, 2).integer(), 0);
  // Takes the messages out so that TearDown finds none. There are exactly two, so the CalGray
  // space was made without complaint.
  EXPECT_EQ(std::exchange(errors, ""),
            "CreateCIEColorSpace: Buffer length is shorter than expected!\n"
            "CreateIndexedColorSpace: Buffer length is shorter than expected!\n");
}

TEST_F(ScriptColors, DrawThroughMatricesStatesTemplatesAndLayers) {
  const Value state = host.create("VidudiExtGStateVeva"), box = host.create("VidudiPDFRectVeva");
  // An alpha of -1 stands for one that is not set: the state found in the file below has the fill
  // alpha and nothing else.
  EXPECT_EQ(state.get("FillAlpha"), -1.0);
  state.set("FillAlpha", 0.25);
  box.set("Right", 30.0);
  box.set("Top", 20.0);
  const Value form = pdf.call("BeginTemplateEx", box, Value());
  // The content belongs to the template as long as that is open, so this has to come before
  // EndTemplate.
  EXPECT_EQ(pdf.call("SetContent", "0 0 9 9 re f"), true);
  EXPECT_EQ(pdf.call("GetContent").bytes(), "0 0 9 9 re f");
  pdf.call("EndTemplate");
  EXPECT_EQ(pdf.call("GetTemplHeight", form), 20.0);

  Value moved, scaled;
  pdf.call("TranslateCoords", 5.0, 7.0);
  pdf.call("GetMatrix", ref(moved));
  pdf.call("ScaleCoords", 2.0, 2.0);
  pdf.call("GetMatrix", ref(scaled));
  // `moved` is a factor and the target at once, so the product must not be spoilt by writing over
  // its own input.
  EXPECT_EQ(host.callShared("VaveraZuri", "MultiplyMatrix", scaled, moved, moved), true);
  EXPECT_EQ(moved.get("x"), 20.0);

  const Value layer = pdf.call("CreateOCG", "Ebene ä", true, true, oiView);
  pdf.call("BeginLayer", pdf.call("CreateOCMD", ovAnyOn, list({layer})));
  // The state has to be set before the template is placed, as it applies to what is drawn after
  // it.
  pdf.call("SetExtGState", pdf.call("CreateExtGState", state));
  pdf.call("PlaceTemplate", form, 0.0, 0.0, 0.0, 0.0);
  Close();
  const std::string objects = OutputOf("mutool show -g '" + path + "' grep");
  for (const char* part : {"<</Type/ExtGState/ca .25>>", "/P/AnyOn", "/BBox[0 0 30 20]"}) {
    EXPECT_NE(objects.find(part), std::string::npos) << part << objects;
  }
}

}  // namespace
