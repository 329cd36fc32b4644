#include "content/templates/templates.h"

#include <unordered_set>
#include <vector>

#include "content/canvas.h"
#include "content/numbers.h"
#include "document/state/handles.h"
#include "document/state/structure.h"

namespace Vidudi {

using DEDIRO::CDrvException;
using DEDIRO::ResourceKind;

int32_t beginTemplate(Context& context, Box box, DEDIRO::Matrix matrix) {
  for (double& edge : box) edge = checkedOperand(edge);
  for (double* value : {&matrix.a, &matrix.b, &matrix.c, &matrix.d, &matrix.e, &matrix.f}) {
    *value = checkedOperand(*value);
  }
  CPDFPage& form = newTemplate(context, box);
  form.matrix = withAnArea(matrix);
  const int32_t code = openCanvas(context, form);
  return code < 0 ? code : form.index;
}

int32_t endTemplate(Context& context) {
  return isOpen(context, ResourceKind::Template) ? closeCanvas(context) : kNoOpenTemplate;
}

void deleteTemplate(Context& context, CPDFPage& form) {
  DEDIRO::throwIfFailed(replaceContent(context, form, {}));
  context.doc.structure->DeleteTree();
}

CPDFPage& templateByHandle(Context& context, int32_t handle) {
  CPDFPage* form = byHandle(context.doc.templates, handle);
  if (!form) throw CDrvException(kInvalidHandle);
  return *form;
}

int32_t countPlacedTemplates(Context& context) {
  const CPDFPage& canvas = currentCanvas(context);
  int32_t count = 0;
  for (size_t place = 0; canvas.NextResource(place, ResourceKind::Template);) ++count;
  return count;
}

CPDFPage& placedTemplateAt(Context& context, int32_t index) {
  const CPDFPage& canvas = currentCanvas(context);
  size_t place = 0;
  for (int32_t count = 0; const ResourceUse* use = canvas.NextResource(place, ResourceKind::Template);
       ++count) {
    if (count == index) return dynamic_cast<CPDFPage&>(*use->resource);
  }
  throw CDrvException(kInvalidTemplateIndex);
}

bool containsCanvas(const CPDFPage& form, const CPDFPage& canvas) {
  if (&form == &canvas) return true;
  // Nothing shows a page, or what is not in use yet.
  if (canvas.GetResType() == ResourceKind::Page || !canvas.IsInUse()) return false;
  std::unordered_set<const CPDFPage*> seen = {&form};
  for (std::vector<const CPDFPage*> waiting = {&form}; !waiting.empty();) {
    const CPDFPage& outer = *waiting.back();
    waiting.pop_back();
    for (const ResourceKind kind : {ResourceKind::Template, ResourceKind::Pattern}) {
      size_t place = 0;
      while (const ResourceUse* use = outer.NextResource(place, kind)) {
        const auto* inner = dynamic_cast<const CPDFPage*>(use->resource);
        if (inner == &canvas) return true;
        if (inner && seen.insert(inner).second) waiting.push_back(inner);
      }
    }
  }
  return false;
}

}  // namespace Vidudi
