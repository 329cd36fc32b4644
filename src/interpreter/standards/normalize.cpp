// Normalising: the limits and repairs, and nothing is forbidden.
#include "interpreter/standards/content_limits.h"
#include "interpreter/standards/standards.h"

namespace Vidudi {
namespace {

class CNormalizePDF : public ContentLimits {
 public:
  // The base class is handed `known` as it comes: when it is null, the adaptor remembers contents
  // in a record of its own.
  CNormalizePDF(uint32_t options, KnownContents* known) : ContentLimits(options, -32767, known) {}

  // The mask is repaired first, and a negative code from that ends the pass before the image is
  // recoded.
  int32_t InsertImage(CPDFImage& image, ImageOrigin origin) override {
    if (const int32_t code = repairMask(image, origin); code < 0) return code;
    recodeFax(image, origin);
    return 0;
  }
};

}  // namespace

int32_t normalizePages(Context& context, TConformanceStats& stats, uint32_t options, const PageStep& step,
                       KnownContents* known) {
  // One adaptor serves the whole loop, so what it remembers of nested contents carries over from
  // page to page even without `known`.
  CNormalizePDF adaptor(options, known);
  for (size_t i = 0; i < context.doc.pages.size(); ++i) {
    CPDFPage& page = *context.doc.pages[i];
    if (options & coDeleteActionsAndScripts) {
      stats.deletedActions += static_cast<uint32_t>(page.actions.size());
      page.actions.clear();
    }
    // The step runs after the actions are gone and before the content is read. An error leaves the
    // earlier pages changed and counted.
    if (const int32_t code = step(page); code < 0) return code;
    if (const int32_t code = adaptor.RunPage(context.doc, page); code < 0) return code;
  }
  return 0;
}

int32_t normalizeContent(CPDFPage& object, uint32_t options, KnownContents* known) {
  const int32_t code = CNormalizePDF(options, known).Run(object);
  return code < 0 ? asFatal(code) : 0;
}

}  // namespace Vidudi
