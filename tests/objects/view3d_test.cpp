/*
 * Sets fields of a 3D view one group at a time and compares the dictionary entries that they
 * produce. Two helpers name the view, write it into a fresh frame and cut away the parts common to
 * the cases. The last test goes further: it writes an annotation with a model, two views and a
 * script, and validates the saved file.
 */
#include "objects/annotation/view3d.h"

#include <gtest/gtest.h>

#include "objects/annotation/annotation_3d.h"
#include "support/object_frame.h"
#include "support/pdf_check.h"

using namespace Vidudi;
using DEDIRO::TDualString;

namespace {

// Returns what stands between the fixed head and the end of the dictionary. The head is checked
// first, since the cut relies on its length.
std::string entriesOf(CPDF3DViewDict& view) {
  ObjectFrame frame;
  EXPECT_EQ(frame.Add(view), 0);
  const std::string text = frame.Text();
  const std::string head = "5 0 obj\r<</Type/3DView/XN(v)";
  EXPECT_EQ(text.substr(0, head.size()), head);
  return text.substr(head.size(), text.find(">>\rendobj") - head.size());
}

// The view has to be named v, because the head that entriesOf expects contains that name.
template <class Fill>
std::string viewWith(Fill fill) {
  CPDF3DViewDict view;
  view.name.AssignAnsi("v");
  fill(view);
  return entriesOf(view);
}

}  // namespace

TEST(View3D, Camera) {
  // The distance of the camera has no meaning without a source for the matrix, so nothing is
  // written.
  EXPECT_EQ(viewWith([](auto& v) { v.camDistance = 3; }), "");
  EXPECT_EQ(viewWith([](auto& v) {
              v.matrixSource = 1;
              // Nine decimals have to survive, while whole numbers are written without a decimal
              // point.
              v.matrix = {1, 0, 0, 0, 1, 0, 0, 0, 1, 0.123456789, 0, -5};
              v.camDistance = 3;
            }),
            "/MS/M/C2W[1 0 0 0 1 0 0 0 1 0.123456789 0 -5]/CO 3");
  EXPECT_EQ(viewWith([](auto& v) {
              // With source 2 the camera comes from the model, and a path of names takes the place
              // of the matrix.
              v.matrixSource = 2;
              v.path = {TDualString("a"), TDualString("b")};
            }),
            "/MS/U3D/U3DPath[(a)(b)]");
}

TEST(View3D, Styles) {
  EXPECT_EQ(viewWith([](auto& v) { v.renderMode = rmSolid, v.lightingScheme = lsWhite; }),
            "/RM<</Type/3DRenderMode/Subtype/Solid>>/LS<</Type/3DLightingScheme/Subtype/White>>");
  // Values out of range fall back to a default of their own: Solid for the render mode and None
  // for the lighting.
  EXPECT_EQ(viewWith([](auto& v) { v.renderMode = 99, v.lightingScheme = -1; }),
            "/RM<</Type/3DRenderMode/Subtype/Solid>>/LS<</Type/3DLightingScheme/Subtype/None>>");
}

TEST(View3D, ProjectionAndBackground) {
  EXPECT_EQ(viewWith([](auto& v) {
              v.projection = {.type = pt3DPerspective, .fieldOfView = 30, .scale = T3DScale{st3DValue, 2}};
              // A background without further settings is white.
              v.background.emplace();
            }),
            "/P<</Subtype/P/FOV 30/PS 2>>/BG<</C[1 1 1]>>");
  EXPECT_EQ(viewWith([](auto& v) {
              // The scale of an orthographic view goes to /OB, by name if it is not a number. The
              // near distance is not set, so /F stands without it.
              v.projection = {
                  .orthoScale = 0.5, .scale = T3DScale{st3DMin}, .clipping = true, .farDistance = 9};
              // The lowest byte holds black: 0xFF becomes 1 as the fourth component.
              v.background = {Vidudi::esDeviceCMYK, 0xFF, true};
            }),
            "/P<</Subtype/O/OS 0.5/OB/Min/CS/XNF/F 9>>/BG<</CS/DeviceCMYK/C[0 0 0 1]/EA true>>");
  // A scale by value that has no value is left out.
  EXPECT_EQ(viewWith([](auto& v) { v.projection = {.scale = T3DScale{st3DValue}}; }), "/P<</Subtype/O>>");
}

TEST(Stream3D, ModelWithViewsAndScript) {
  ObjectFrame frame;
  CPDF3DStream model;
  model.Write("U3D data");
  for (const char* name : {"front", "back"}) {
    model.views.push_back(std::make_unique<CPDF3DViewDict>());
    model.views.back()->name.AssignAnsi(name);
  }
  model.defaultView.emplace().letter = 'F';
  model.onInstantiate = std::make_unique<CPDFStreamObj>();
  model.onInstantiate->Write("runtime.pause();");
  CPDF3DAnnot annotation(0);
  annotation.rect = {10, 10, 90, 90};
  annotation.stream = &model;
  // Adding the annotation is enough. It becomes object 5, the model 6, the views 7 and 8 and the
  // script 9.
  EXPECT_EQ(frame.Add(annotation), 0);
  const std::string text = frame.Text();
  EXPECT_NE(text.find("6 0 obj\r<</Subtype/U3D/DV/F/VA[7 0 R 8 0 R]/OnInstantiate 9 0 R"), std::string::npos)
      << text;
  const std::string path = TestFile("model.pdf");
  ASSERT_TRUE(frame.Save(path, {.page = "/Annots[" + ObjectFrame::Ref(annotation) + "]"}));
  EXPECT_TRUE(IsValidPdf(path));
}
