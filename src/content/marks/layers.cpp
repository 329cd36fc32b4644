/*
 * Makes layers and the rules that combine them, and ties drawn content or whole objects to them.
 * Both kinds share one list and its handles, so either can be given to beginLayer or
 * addObjectToLayer. These two mark the layer as used, along with the groups that a rule names.
 */
#include "content/marks/layers.h"

#include <algorithm>
#include <utility>
#include <vector>

#include "content/canvas.h"
#include "document/state/annotations.h"
#include "document/state/forms.h"
#include "document/state/layers.h"

namespace Vidudi {
namespace {

template <class Object>
int32_t putOnLayer(Object* object, CPDFOCGroup& layer) {
  // Callers hand over the result of their search untested, and a failed one becomes an error here.
  if (!object) return kInvalidHandle;
  object->optionalContent = &layer;
  markLayerInUse(layer);
  return 0;
}

}  // namespace

int32_t createOCG(Context& context, DEDIRO::TDualString name, const LayerOptions& options) {
  if (name.empty()) return kEmptyText;
  LayerState& layers = *context.doc.layers;
  CPDFOCGroup& layer = layers.Add();
  layer.CreateResName("OC", context.names);
  layer.name = std::move(name);
  layer.intent = options.intent;
  layers.properties.AddOCGToDefaultConfig(layer, options.isListed, options.isVisible);
  // Optional content belongs to PDF 1.5 and later. A higher version stays as it is.
  context.doc.pdfVersion = std::max<int32_t>(context.doc.pdfVersion, pvPDF_1_5);
  return layers.Count() - 1;
}

int32_t createOCMD(Context& context, int32_t policy, std::span<const int32_t> members) {
  if (members.empty()) return kInvalidValue;
  LayerState& layers = *context.doc.layers;
  std::vector<CPDFOCGroup*> groups;
  for (const int32_t handle : members) {
    CPDFOCGroup* group = layers.Find(handle);
    // A rule cannot be a member of another rule. All handles are tested before Add, so a wrong one
    // leaves no unfinished entry in the list.
    if (!group || group->kind != CPDFOCGroup::Kind::Group) return kInvalidHandle;
    groups.push_back(group);
  }
  CPDFOCGroup& rule = layers.Add(CPDFOCGroup::Kind::Membership);
  rule.CreateResName("OC", context.names);
  rule.membership = {std::move(groups), policy};
  return layers.Count() - 1;
}

void markLayerInUse(CPDFOCGroup& layer) {
  layer.SetInUse();
  // A rule depends on the state of its groups, so they count as used even when nothing is drawn on
  // them directly.
  for (CPDFOCGroup* group : layer.membership.groups) group->SetInUse();
  for (const TOCVisibilityNode& node : layer.membership.visibility) {
    for (CPDFOCGroup* group : node.groups) group->SetInUse();
  }
}

int32_t beginLayer(Context& context, int32_t handle) {
  CContentWriter& writer = openWriter(context);
  CPDFOCGroup* layer = context.doc.layers->Find(handle);
  if (!layer) return kInvalidHandle;
  markLayerInUse(*layer);
  writer.BeginLayer(*layer);
  return 0;
}

int32_t addObjectToLayer(Context& context, int32_t handle, int32_t objectType, int32_t object) {
  Document& doc = context.doc;
  CPDFOCGroup* layer = doc.layers->Find(handle);
  if (!layer) return kInvalidHandle;
  switch (objectType) {
    case ooAnnotation: {
      CPDFBaseAnnot* annotation = doc.annotations->FindAnnot(object);
      // A null annotation goes on to putOnLayer and gives kInvalidHandle; only an existing pop-up
      // gets the other code.
      return annotation && annotation->type == atPopUp ? kWrongAnnotationType
                                                       : putOnLayer(annotation, *layer);
    }
    case ooField:
      return putOnLayer(doc.forms->FindField(object), *layer);
    case ooImage:
      // The handle of a placed image puts that placement on the layer, not the image behind it.
      // Other handles are looked up among the images themselves.
      if (PlacedImage* placed = doc.images.list.FindPlaced(object)) return putOnLayer(placed, *layer);
      return putOnLayer(doc.images.list.Find(object), *layer);
    case ooTemplate:
      return putOnLayer(byHandle(doc.templates, object), *layer);
    default:
      return kUnknownConstant;
  }
}

}  // namespace Vidudi
