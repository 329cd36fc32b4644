// Page content through every adaptor. A "~" divides the input into the page, two forms and a pattern cell.
#include <algorithm>
#include <cstdlib>
#include <string>

#include "../interpreter/scene.h"
#include "interpreter/analysis/analysis.h"
#include "interpreter/parser/base_adaptor.h"
#include "interpreter/standards/standards.h"
#include "interpreter/text/page_text.h"
#include "objects/color/color_space_special.h"

using namespace Vidudi;

namespace {

// Cuts the input at the first "~" and drops the mark: "a~b" returns "a" and leaves "b". Without a
// mark everything is taken, and later calls return empty parts.
std::string_view takePart(std::string_view& input) {
  const std::string_view part = input.substr(0, input.find('~'));
  input.remove_prefix(std::min(input.size(), part.size() + 1));
  return part;
}

// The order of the takePart calls is the order of the parts in the input; the page itself has been
// taken before.
void addResources(Scene& scene, std::string_view input) {
  scene.AddForm("/X", takePart(input));
  // A quarter turn, twice the size, moved by 5 in both directions.
  scene.AddForm("/Y", takePart(input)).matrix = {0, 2, -2, 0, 5, 5};
  scene.AddPattern("/P", takePart(input));
  scene.Add<CPDFExtGState>("/G").font = {&activeFont(scene.context), 7};
  auto& rgb = scene.context.doc.Create<CRGBColorSpace>();
  scene.Add<CPatternColorSpace>("/U").SetBase(&rgb);
  CIndexedColorSpace& palette = scene.Add<CIndexedColorSpace>("/C");
  palette.SetBase(&rgb);
  // Three bytes are one RGB entry, so index 0 is the only one with a colour.
  palette.SetLookup(std::vector<uint8_t>{1, 2, 3});
  CPDFShading& shading = scene.Add<CPDFShading>("/S");
  shading.shadingType = stAxial;
  shading.coords = {0, 0, 9, 9};
}

// Runs the parser with callbacks that do no work of their own.
void parse(Context& context) {
  TPDFParseInterface on;
  on.BeginTemplate = [](const void*, const void*, int32_t, const double*, const TPDFMatrix*) { return 0; };
  on.InsertImage = [](const void*, const TPDFImage*) { return 0; };
  on.SetLineDashPattern = [](const void*, const void*, const double*, uint32_t, int32_t) {};
  parseContent(context, nullptr, on, pfImageInfoOnly);
}

// Replaces the texts of the page one by one, by turns with "(new" and with nothing. The open
// parenthesis has no partner, which a PDF string can hold only if it is escaped.
void replaceTexts(Context& context, size_t size) {
  TPDFStack stack;
  initStack(context, stack);
  for (size_t calls = 0; getPageText(context, stack) != 0; ++calls) {
    // A page of size bytes cannot hold more texts than bytes, so a higher count means that the
    // search stands still.
    if (calls > size) std::abort();  // each call has to move on
    stack.DeleteKerningAt = static_cast<int32_t>(calls % 3);
    replacePageText(context, calls % 2 ? "" : "(new", stack);
  }
  // Comes after the loop, when the last replacement has been made.
  flushPageContent(context, stack);
}

}  // namespace

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  std::string_view input(reinterpret_cast<const char*>(data), size);
  Scene scene(takePart(input));
  addResources(scene, input);
  Context& context = scene.context;

  // The passes share one context, so their order counts: a later one works on what the earlier
  // ones have left, such as the colours turned to grey.
  parse(context);
  TPDFRect box;
  computeBBox(context, box, cbfIgnoreWhiteAreas);
  isColorPage(context, false);
  isEmptyPage(context);
  convertColors(context, ccfRGB_To_Gray);
  replaceTexts(context, size);
  normalizeContent(scene.Page(), coDeleteInvRenderingIntent);
  uint32_t usage = 0;
  // The callback sets no colour space and returns -1.
  buildPDFAContent(context, scene.Page(), 0, usage, [](const PlainColors&, IPDFColorSpace*&) { return -1; });
  return 0;
}
