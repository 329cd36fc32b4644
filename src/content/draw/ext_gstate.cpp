#include "content/draw/ext_gstate.h"

#include <algorithm>

#include "content/canvas.h"
#include "content/content_state.h"
#include "document/state/resources.h"

namespace Vidudi {
namespace {

// With one value for "not set", so that equal states are found.
float limited(float value, float largest) { return value >= 0 ? std::min(value, largest) : -1; }

// Strict readers refuse a page with values outside of their ranges.
ExtGStateValues valuesOf(TPDFExtGState record) {
  constexpr float kLargestFlatness = 100;
  record.FlatnessTol = limited(record.FlatnessTol, kLargestFlatness);
  for (float* share : {&record.SmoothnessTol, &record.FillAlpha, &record.StrokeAlpha}) {
    *share = limited(*share, 1);
  }
  if (record.OverPrintMode != TPDFExtGState::kNotSet) record.OverPrintMode = record.OverPrintMode != 0;
  return ExtGStateValues(record);
}

// Imports add states to the list too.
const auto& statesByHash(Document& doc) {
  const auto& all = doc.resources->extGStates;
  ContentState& known = *doc.content;
  for (size_t& next = known.hashedExtGStates; next < all.size(); ++next) {
    known.extGStatesByHash.emplace(all[next]->Hash(), all[next].get());
  }
  return known.extGStatesByHash;
}

CPDFExtGState& stateWith(Context& context, const ExtGStateValues& values) {
  const auto [first, end] = statesByHash(context.doc).equal_range(values.Hash());
  const auto known = std::find_if(first, end, [&](const auto& entry) {
    return static_cast<const ExtGStateValues&>(*entry.second) == values;
  });
  if (known != end) return *known->second;
  CPDFExtGState& state = context.doc.resources->AddExtGState();
  static_cast<ExtGStateValues&>(state) = values;
  state.CreateResName("GS", context.names);
  return state;
}

CPDFExtGState& sumOf(Context& context, const CPDFExtGState& present, CPDFExtGState& next) {
  CPDFExtGState*& sum = context.doc.content->extGStateSums[{&present, &next}];
  if (!sum) sum = &stateWith(context, present.Then(next));
  sum->steps = {&present, &next};
  return *sum;
}

}  // namespace

int32_t createExtGState(Context& context, const TPDFExtGState& record) {
  const ExtGStateValues values = valuesOf(record);
  return values == ExtGStateValues() ? kEmptyGraphicsState : stateWith(context, values).handle;
}

int32_t setExtGState(Context& context, int32_t handle) {
  CContentWriter& writer = openWriter(context);
  CPDFExtGState* state = byHandle(context.doc.resources->extGStates, handle);
  if (!state) return kInvalidHandle;
  writer.Flush();  // text that waits keeps the old state
  // One state stands for all that were set: the earlier ones may not have been written, or on another page.
  CPDFExtGState*& present = context.doc.gState.extGState;
  present = present ? &sumOf(context, *present, *state) : state;
  // What is set inside of a save level ends with it, so the level needs a "q". One is enough for all.
  const bool isSaved = context.doc.canvas->savedStates > 0;
  if (isSaved && writer.GetLevel() == context.doc.savedStates.back().level) writer.BeginLevel();
  return 0;
}

}  // namespace Vidudi
