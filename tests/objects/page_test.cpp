/*
 * Checks how pages, forms and patterns collect their resources, boxes and other properties and how
 * these are written. An ObjectFrame takes a page, adds the objects it refers to and gives them
 * numbers; the tests then compare its text, or save a PDF and have other programs check and render
 * it. TestResource and StandIn supply simple objects for the page to refer to. The remaining tests
 * work on the page alone: finding resources by name, scaling, clipping and turning boxes, and
 * sorting fields.
 */
#include "objects/page/page.h"

#include <gtest/gtest.h>

#include "objects/core/object_tree.h"
#include "objects/core/raw_object.h"
#include "objects/graphics/transparency_group.h"
#include "objects/image/image.h"
#include "objects/layer/oc_group.h"
#include "objects/page/pattern.h"
#include "support/object_frame.h"
#include "support/pdf_check.h"

using namespace Vidudi;
using DEDIRO::CBaseResource;
using DEDIRO::ResourceKind;

namespace {

// A resource whose dictionary is given as text; with data it is a stream.
struct TestResource : CBaseResource {
  // Marked as in use at once, because a released resource is not written.
  TestResource(ResourceKind kind, const char* name, std::string keys = {}, std::string streamData = {})
      : CBaseResource(kind), entries(std::move(keys)), data(std::move(streamData)) {
    SetResName(name);
    SetInUse();
  }
  int32_t WriteObject(ObjectWriter& writer) override {
    // The entries are given without their brackets. EndObj or WriteStream completes the dictionary
    // and the object, so exactly one of the two may be called.
    writer.BeginObj(GetNumber());
    writer.Out().Write(entries);
    if (data.empty()) return writer.EndObj();
    DEDIRO::CStream stream(64);
    stream.Write(data);
    return writer.WriteStream(stream, {});
  }
  std::string entries;
  std::string data;
};

// The objects of the page as text, numbered from 5.
std::string written(CPDFPage& page) {
  ObjectFrame frame;
  page.parentNode = ObjectFrame::kPages;
  EXPECT_EQ(frame.Add(page), 0);
  return frame.Text();
}

// Returns nothing because ASSERT_ macros leave the function with a plain return.
void save(ObjectFrame& frame, CPDFPage& page, const std::string& path) {
  page.parentNode = ObjectFrame::kPages;
  ASSERT_EQ(frame.Add(page), 0);
  // The frame brings a page of its own, so the saved document has two and the page under test is
  // the second.
  ASSERT_TRUE(frame.Save(path, {.pages = " " + ObjectFrame::Ref(page), .pageCount = 2}));
  EXPECT_TRUE(IsValidPdf(path));
}

}  // namespace

TEST(Page, NewPage) {
  CPDFPage page;
  page.content.Write("n");
  // The length of 1 counts only the "n". The line break before endstream does not belong to the
  // data.
  EXPECT_EQ(written(page),
            "5 0 obj\r<</Type/Page/Parent 2 0 R/Contents 6 0 R/MediaBox[0 0 595 842]"
            "/Resources<</ProcSet[/PDF]>>>>\rendobj\r"
            "6 0 obj\r<</Length 1>>stream\r\nn\nendstream\r\nendobj\r");
  EXPECT_EQ(page.content.GetCapacity(), 0);  // released
}

// Each kind of resource fills a square of its own, 20 points wide, with its colour.
TEST(Page, UsesEveryKindOfResource) {
  TestResource font(ResourceKind::Font, "/F0", "/Type/Font/Subtype/Type1/BaseFont/Helvetica");
  // A colour space is an array rather than a dictionary, so it is written as a raw object, without
  // the brackets that BeginObj would add. Its palette has blue at index 0 and red at index 1; "1
  // sc" therefore selects red.
  struct SpaceObject : TestResource {
    using TestResource::TestResource;
    int32_t WriteObject(ObjectWriter& writer) override {
      writer.BeginObjRaw(GetNumber());
      writer.Out().Write("[/Indexed/DeviceRGB 1<0000FFFF0000>]");
      return writer.EndObjRaw();
    }
  } indexed(ResourceKind::ColorSpace, "/CS0");
  TestResource state(ResourceKind::ExtGState, "/GS0", "/LW 20");
  // Both ends of the shading have the same colour, and it extends beyond its coordinates of 0 to
  // 1, so it fills whatever it is clipped to with even cyan.
  TestResource shading(ResourceKind::Shading, "/SH0",
                       "/ShadingType 2/ColorSpace/DeviceRGB/Coords[0 0 1 0]/Extend[true true]"
                       "/Function<</FunctionType 2/N 1/Domain[0 1]/C0[0 1 1]/C1[0 1 1]>>");
  // The length is needed because the last byte is zero and would otherwise be taken for the end of
  // the string.
  TestResource image(ResourceKind::Image, "/IM0",
                     "/Subtype/Image/Width 1/Height 1/BitsPerComponent 8/ColorSpace/DeviceRGB",
                     std::string("\xFF\xFF\0", 3));
  TestResource group(ResourceKind::OCGroup, "/OC0", "/Type/OCG/Name(Layer)");

  CPDFPage form(64, ResourceKind::Template);
  form.SetResName("/TL0");
  form.mediaBox = {0, 0, 20, 10};
  // Turned by 90 degrees, a point (x, y) goes to (10 - y, x). The form of 20 by 10 becomes 10 wide
  // and 20 high, so two copies at 100 and 110 fill one square.
  form.SetRotationMatrix(90, 20, 10);
  form.content.Write("1 0 1 rg 0 0 20 10 re f");
  CPDFPage postScript(64, ResourceKind::PostScript);
  postScript.SetResName("/PS0");
  postScript.content.Write("showpage");
  CPDFPattern tiles, shaded;
  tiles.SetResName("/PT0");
  tiles.Init(nullptr, ptColored, ttNoDistortion, 4, 4);
  // The pattern has resources of its own: the name /CS0 in its content is looked up there and not
  // in the page.
  tiles.AddResource(indexed);
  tiles.content.Write("/CS0 cs 1 sc 0 0 4 4 re f");
  shaded.SetResName("/PT1");
  shaded.patternType = ptShadingPattern;
  shaded.shading = &shading;

  CPDFPage page;
  page.mediaBox = {0, 0, 200, 20};
  for (CBaseResource* resource : std::initializer_list<CBaseResource*>{
           &font, &indexed, &state, &shading, &image, &group, &form, &postScript, &tiles, &shaded}) {
    EXPECT_EQ(page.AddResource(*resource), 0);
    resource->UseResName();
  }
  // The image now has two names, and the content uses only this one, not /IM0.
  page.AddResourceAs(image, "/FromFile");
  page.content.Write(
      "/CS0 cs 1 sc 0 0 20 20 re f\n"                                // red, an indexed colour
      "q /GS0 gs 0 1 0 RG 20 10 m 40 10 l S Q\n"                     // green, a line 20 wide
      "q 40 0 20 20 re W n /SH0 sh Q\n"                              // cyan
      "q 20 0 0 20 60 0 cm /FromFile Do Q\n"                         // yellow
      "/OC/OC0 BDC 0 0 1 rg 80 0 20 20 re f EMC\n"                   // blue
      "q 1 0 0 1 100 0 cm /TL0 Do Q q 1 0 0 1 110 0 cm /TL0 Do Q\n"  // magenta, standing upright
      "/Pattern cs /PT0 scn 120 0 20 20 re f\n"                      // red
      "/PT1 scn 140 0 20 20 re f\n"                                  // cyan
      "0 g BT /F0 10 Tf 160 5 Td (Text) Tj ET");

  ObjectFrame frame;
  const std::string path = TestFile("resources.pdf");
  save(frame, page, path);
  EXPECT_NE(TextOf(path).find("Text"), std::string::npos);
  // The PostScript object is not named in the content and cannot be seen in the picture, so its
  // entry among the resources is looked for instead.
  EXPECT_EQ(OutputOf("qpdf --json '" + path + "' | grep -c /PS0"), "1\n");

  // At 72 dpi one point becomes one pixel, which gives a picture of 200 by 20. The page is the
  // second of the document.
  OutputOf("pdftoppm -r 72 -f 2 -l 2 -singlefile '" + path + "' '" + path + "'");
  const std::string picture = ReadFile(path + ".ppm");
  const std::string header = "P6\n200 20\n255\n";
  ASSERT_EQ(picture.substr(0, header.size()), header);
  // After the header come the rows from top to bottom with three bytes for each pixel. For x = 9
  // in row 10 the offset is (2000 + 9) * 3 = 6027.
  const auto colorAt = [&](size_t x) { return picture.substr(header.size() + (10 * 200 + x) * 3, 3); };
  const std::string red("\xFF\0\0", 3), green("\0\xFF\0", 3), blue("\0\0\xFF", 3), cyan("\0\xFF\xFF", 3),
      yellow("\xFF\xFF\0", 3), magenta("\xFF\0\xFF", 3);
  const std::string expected[] = {red, green, cyan, yellow, blue, magenta, red, cyan};
  // Looks near the middle of the first eight squares, at 9, 29 and so on up to 149. The ninth
  // holds the text, which was checked above.
  for (size_t i = 0; i < std::size(expected); ++i) EXPECT_EQ(colorAt(i * 20 + 9), expected[i]) << i;
}

TEST(Page, ResourceNames) {
  CPDFPage page;
  TestResource a(ResourceKind::Image, "/A"), b(ResourceKind::Image, "/B"), font(ResourceKind::Font, "/F");
  page.AddResource(a);
  page.AddResource(a);
  page.AddResourceAs(a, "/X");
  page.AddResourceAs(a, "/Y");
  // A name that is taken is no error: the call returns 0, but b is not added.
  EXPECT_EQ(page.AddResourceAs(b, "/X"), 0);  // the name is taken
  EXPECT_EQ(page.FindResourceUse(b), nullptr);
  page.AddResourceAs(font, "/X");  // free among the fonts
  EXPECT_EQ(page.FindResourceByName(ResourceKind::Image, "/X"), &a);
  EXPECT_EQ(page.FindResourceByName(ResourceKind::Font, "/X"), &font);
  // AddResourceAs enters only the given name, not the resource's own.
  EXPECT_EQ(page.FindResourceByName(ResourceKind::Font, "/F"), nullptr);
  const std::string text = written(page);
  // The image was added several times but is one object with the number 8. Its other names come
  // first, then its own.
  EXPECT_NE(text.find("/Font<</X 7 0 R>>/XObject<</X 8 0 R/Y 8 0 R/A 8 0 R>>"), std::string::npos) << text;

  // Pages and named templates are not kinds that a resource list accepts.
  EXPECT_EQ(page.AddResource(page), kUnknownConstant);
  CPDFPage other(64, ResourceKind::NamedTemplate);
  EXPECT_EQ(page.AddResourceAs(other, "/N"), kUnknownConstant);
}

// A released resource leaves an empty dictionary, except a font.
TEST(Page, ReleasedResources) {
  CPDFPage page;
  TestResource space(ResourceKind::ColorSpace, "/C"), font(ResourceKind::Font, "/F");
  page.AddResource(space);
  page.AddResource(font);
  space.ClearInUse();
  font.ClearInUse();
  // For the font not even an empty dictionary is left, though /Text stays in the list of procedure
  // sets.
  EXPECT_NE(written(page).find("/Resources<</ProcSet[/PDF/Text]/ColorSpace<<>>>>"), std::string::npos);
  page.RemoveResource(space);
  // Removing the last colour space does not reset the mark that the kind is used; only
  // ClearResources does.
  EXPECT_TRUE(page.Uses(ResourceKind::ColorSpace));
  page.ClearResources();
  EXPECT_FALSE(page.Uses(ResourceKind::ColorSpace));
}

// Long lists are found through an index, which has to follow every change.
TEST(Page, ManyResources) {
  constexpr size_t kCount = 10'000;
  std::vector<std::unique_ptr<TestResource>> images;
  CPDFPage page;
  for (size_t i = 0; i < kCount; ++i) {
    const std::string number = std::to_string(i);
    images.push_back(std::make_unique<TestResource>(ResourceKind::Image, ("/I" + number).c_str()));
    // Only images with an odd number are also added under their own name. The search for "/I" must
    // therefore fail for the even ones.
    if (i % 2) page.AddResource(*images[i]);
    page.AddResourceAs(*images[i], "/First" + number);
    page.AddResourceAs(*images[i], "/Second" + number);
  }
  for (size_t i = 0; i < kCount; ++i) {
    const std::string number = std::to_string(i);
    EXPECT_EQ(page.FindResourceByName(ResourceKind::Image, "/First" + number), images[i].get());
    EXPECT_EQ(page.FindResourceByName(ResourceKind::Image, "/Second" + number), images[i].get());
    EXPECT_EQ(page.FindResourceByName(ResourceKind::Image, "/I" + number), i % 2 ? images[i].get() : nullptr);
  }
  page.RemoveResource(*images[5000]);
  EXPECT_EQ(page.FindResourceUse(*images[5000]), nullptr);
  EXPECT_EQ(page.FindResourceByName(ResourceKind::Image, "/First5000"), nullptr);
  // Removing an image frees its names, so another image can take one of them over.
  page.AddResourceAs(*images[0], "/First5000");
  EXPECT_EQ(page.FindResourceByName(ResourceKind::Image, "/First5000"), images[0].get());
  // The place is the position from which the next call goes on. Resources are counted, not names:
  // there are about 25,000 names but one step for each image.
  size_t place = 0, count = 0;
  while (page.NextResource(place, ResourceKind::Image)) ++count;
  EXPECT_EQ(count, kCount - 1);
}

// Some makers of files think up a new name for each use of a resource.
TEST(Page, ManyNamesOfOneResource) {
  constexpr size_t kCount = 50'000;
  TestResource state(ResourceKind::ExtGState, "/Own");
  CPDFPage page;
  // Goes through the names twice. The second round finds all of them present and must not add any,
  // so 50,000 remain.
  for (size_t i = 0; i < 2 * kCount; ++i) page.AddResourceAs(state, "/G" + std::to_string(i % kCount));
  EXPECT_EQ(page.FindResourceUse(state)->aliases.size(), kCount);
  EXPECT_EQ(page.FindResourceByName(ResourceKind::ExtGState, "/G0"), &state);
  EXPECT_EQ(page.FindResourceByName(ResourceKind::ExtGState, "/Own"), nullptr);
  page.AddResource(state);
  EXPECT_EQ(page.FindResourceByName(ResourceKind::ExtGState, "/Own"), &state);
  // After a change of its own name, the resource must no longer be found under the old one,
  // although the page was not told.
  state.SetResName("/Other");
  EXPECT_EQ(page.FindResourceByName(ResourceKind::ExtGState, "/Own"), nullptr);
}

TEST(Page, Boxes) {
  CPDFPage page;
  for (const int32_t kind : {pbArtBox, pbBleedBox, pbCropBox, pbTrimBox}) {
    EXPECT_FALSE(page.GetBox(kind)) << kind;
    page.SetBox(kind, {10, 20, 700, 800});
    EXPECT_EQ(page.GetBox(kind), (Box{10, 20, 700, 800})) << kind;
  }
  CPDFPage copy;
  page.CopyBoxesScaled(copy, 0.5, 2);
  // Widths are halved and heights doubled: 595 becomes 297.5 and 842 becomes 1684.
  EXPECT_EQ(copy.mediaBox, (Box{0, 0, 297.5, 1684}));
  EXPECT_EQ(copy.GetBox(pbTrimBox), (Box{5, 40, 350, 1600}));

  page.SetBox(pbArtBox, {600, 0, 700, 800});
  page.ClipBoxesToMediaBox();
  // The right edge of 700 is cut to the page width of 595; the other edges lie inside.
  EXPECT_EQ(page.GetBox(pbCropBox), (Box{10, 20, 595, 800}));
  EXPECT_FALSE(page.GetBox(pbArtBox));  // it was outside the page

  // A box half a point wide is too small. Setting it removes an optional box, but a page cannot do
  // without its media box, which keeps its old value.
  for (const int32_t kind : {pbArtBox, pbBleedBox, pbCropBox, pbTrimBox, pbMediaBox}) {
    page.SetBox(kind, {0, 0, 0.5, 800});
    EXPECT_EQ(page.GetBox(kind).has_value(), kind == pbMediaBox) << kind;
  }
  EXPECT_EQ(page.GetBox(pbMediaBox), (Box{0, 0, 595, 842}));
}

TEST(Page, Orientation) {
  CPDFPage page;
  page.SetBox(pbTrimBox, {10, 20, 500, 800});
  page.SetOrientation(180);
  // Half a turn mirrors both axes: 595 - 500 = 95 and 842 - 800 = 42 give the new lower left
  // corner.
  EXPECT_EQ(page.GetBox(pbTrimBox), (Box{95, 42, 585, 822}));
  // Angles count from the original position, not from the last one, and -270 is the same as 90.
  // The original box turns into y from 20 to 800 and 595 - x from 95 to 585.
  page.SetOrientation(-270);
  EXPECT_EQ(page.mediaBox, (Box{0, 0, 842, 595}));
  EXPECT_EQ(page.GetBox(pbTrimBox), (Box{20, 95, 800, 585}));
  page.ResetOrientation();
  EXPECT_EQ(page.mediaBox, (Box{0, 0, 595, 842}));
  EXPECT_EQ(page.GetBox(pbTrimBox), (Box{10, 20, 500, 800}));
  EXPECT_FALSE(page.IsOrientationApplied());
}

TEST(Page, RotationMatrix) {
  const struct {
    int32_t angle;
    DEDIRO::Matrix expected;
  } cases[] = {
      {0, {}},
      {90, {0, 1, -1, 0, 200, 0}},
      {-270, {0, 1, -1, 0, 200, 0}},
      {180, {-1, 0, 0, -1, 100, 200}},
      {-90, {0, -1, 1, 0, 0, 100}},
  };
  for (const auto& c : cases) {
    CPDFPage form;
    form.SetRotationMatrix(c.angle, 100, 200);
    EXPECT_EQ(form.matrix, c.expected) << c.angle;
  }
}

// An object of the right class that writes an empty dictionary.
template <typename Object>
struct StandIn : Object {
  using Object::Object;
  // The page asks for pointers to particular classes, while the test looks only at the reference
  // to the object, so the contents can stay empty.
  int32_t WriteObject(ObjectWriter& writer) override { return ObjectDict(writer, this->GetNumber()).End(); }
};

TEST(Page, EveryKeyOfAPage) {
  const auto object = [](const char* keys) { return TestResource(ResourceKind::Image, "", keys); };
  CPDFAction open(atNamed), again(atNamed), unusedAction(atNamed);
  unusedAction.ClearInUse();
  TestResource link = object("/Subtype/Link/Rect[0 0 9 9]"), unused = object(""),
               widget = object("/Subtype/Widget/FT/Tx/T(a)/Rect[0 0 9 9]");
  StandIn<TImportRef> transition;
  CPDFTransparencyGroup group, otherGroup;
  StandIn<CPDFOCGroup> layer;
  layer.SetInUse();
  unused.ClearInUse();
  StandIn<CPDFImage> thumbnail;
  thumbnail.ClearInUse();  // as every image that no content names
  CPDFStreamObj metadata;
  metadata.isMetadata = true;
  metadata.Write("<x/>");

  CPDFPage from, page;
  // Both pages have an action for event 1, which is written as /O; event 2 is /C. After the move
  // the page skips its released action, takes "open" for /O as the first usable one, and gets only
  // /C from the other page.
  from.actions = {{&again, 1}, {&again, 2}};
  from.transition = &transition;
  from.transparencyGroup = &otherGroup;
  page.transparencyGroup = &group;
  page.actions = {{&unusedAction, 1}, {&open, 1}};
  from.MovePageObjectsTo(page);
  EXPECT_TRUE(from.actions.empty());
  EXPECT_EQ(from.transparencyGroup, nullptr);

  page.SetBox(pbTrimBox, {10, 10, 100, 100});
  page.SetBox(pbCropBox, {0, 0, 1, 100});  // too narrow to be written
  page.rotate = -90;
  page.lastModified.AssignAnsi("D:2024");
  // Zero is a valid value here and for the duration below, so both keys must be written.
  page.structParents = 0;
  page.tabOrder = toStructure;
  page.userUnit = 2;
  page.AddAnnot(link);
  page.AddAnnot(unused);
  // Adding an annotation a second time has no effect. /Annots holds the link once, leaves out the
  // released one and ends with the field.
  page.AddAnnot(link);
  page.AddField(widget);
  page.duration = 0;
  page.metadata = &metadata;
  page.optionalContent = &layer;
  // The thumbnail is written although it is not marked as in use, unlike the released annotation
  // and action.
  page.thumbnail = &thumbnail;
  // Leaves out the /Resources key, which a page otherwise writes even when it has no resources.
  page.borrowsResources = true;

  ObjectFrame frame;
  save(frame, page, TestFile("page.pdf"));
  const std::string text = frame.Text();
  const std::string keys = text.substr(0, text.find("endobj"));
  EXPECT_EQ(
      keys,
      "5 0 obj\r<</Type/Page/Parent 2 0 R/Contents 10 0 R/MediaBox[0 0 595 842]/TrimBox[10 10 100 100]"
      "/Rotate -90/LastModified(D:2024)/StructParents 0/Tabs/S/UserUnit 2/AA<</O 6 0 R/C 7 0 R>>"
      "/Annots[8 0 R 9 0 R]/Metadata 11 0 R/Trans 12 0 R/Thumb 13 0 R/Dur 0/OC 14 0 R/Group 15 0 R>>\r");
}

// A form without resources keeps its group and its layer.
TEST(Page, TemplateKeys) {
  CPDFTransparencyGroup group;
  CPDFPage form(64, ResourceKind::Template);
  form.SetInUse();
  form.borrowsResources = true;
  form.transparencyGroup = &group;
  form.structParent = 3;
  // The 77 characters end right after the first digit of the length.
  EXPECT_EQ(written(form).substr(0, 77),
            "5 0 obj\r<</Subtype/Form/BBox[0 0 595 842]/StructParent 3/Group 6 0 R/Length 0");
  form.structParents = 4;  // its content is tagged
  CPDFPage nested(64, ResourceKind::Template);
  nested.parent = &form;
  // GetPage climbs through the parents until it meets a page. The outer form has no parent yet, so
  // there is none to find.
  EXPECT_EQ(nested.GetPage(), nullptr);
  CPDFPage page;
  form.parent = &page;
  EXPECT_EQ(nested.GetPage(), &page);
}

TEST(Page, SortsFields) {
  struct Field : EmptyObject<DEDIRO::CBaseObject> {
    Field(int32_t at, const char* text) : position(at), name(text) {}
    int32_t position;
    DEDIRO::TDualString name;
  } b(3, "b"), a(2, "a"), none(1, "");
  // The cast is valid because only objects of type Field are added to this page.
  const auto field = [](const DEDIRO::CBaseObject& object) { return static_cast<const Field*>(&object); };
  CPDFPage page;
  for (Field* each : {&b, &a, &none}) page.AddField(*each);
  page.SortFieldsByName([&](auto& object) -> auto& { return field(object)->name; });
  EXPECT_EQ(std::vector(page.fields.begin(), page.fields.end()),
            (std::vector<DEDIRO::CBaseObject*>{&none, &a, &b}));
  // By name the fields already stand in the order of their positions. Moving one to the end gives
  // the second sort something to do.
  page.fields.Remove(none);
  page.AddField(none);
  page.SortFieldsByPosition([&](auto& object) { return field(object)->position; });
  EXPECT_EQ(page.fields[0], &none);
}

TEST(Pattern, RefusesWhatCannotBeWritten) {
  ObjectFrame frame;
  CPDFPattern pattern;
  pattern.SetInUse();
  pattern.patternType = ptShadingPattern;
  // A shading pattern without a shading is refused before anything of it reaches the output.
  EXPECT_EQ(frame.Add(pattern), DEDIRO::kUnknownError);
  EXPECT_EQ(frame.Text(), "");
}
