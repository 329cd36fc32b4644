/*
 * Holds the parameters of a graphics state, compares and combines them, and writes them as a
 * dictionary. Values start unset, and the constructor converts a caller's record, with its markers
 * for missing entries, into that form. Hash and the comparison recognise equal states, Then merges
 * two that are set in succession, and WriteObject leaves out the keys of unset parameters.
 * VisitParts passes on the objects that the dictionary refers to.
 */
#include "objects/graphics/ext_gstate.h"

#include <algorithm>
#include <array>
#include <functional>
#include <string_view>
#include <type_traits>

#include "objects/core/standard_names.h"

namespace Vidudi {
namespace {

std::optional<int32_t> number(int32_t value) {
  return value == TPDFExtGState::kNotSet ? std::nullopt : std::optional(value);
}
// Only 1 is true; other values that are set count as false.
std::optional<bool> flag(int32_t value) {
  return value == TPDFExtGState::kNotSet ? std::nullopt : std::optional(value == 1);
}

void writeFlag(KeyWriter& keys, std::string_view key, std::optional<bool> value) {
  if (value) keys.Bool(key, *value);
}
void writeNumber(KeyWriter& keys, std::string_view key, std::optional<int32_t> value) {
  if (value) keys.Int(key, *value);
}
void writePositive(KeyWriter& keys, std::string_view key, float value) {
  if (value > 0) keys.Real(key, value);
}
// For parameters where 0 is a real setting: an alpha of 0 is fully transparent, a line width of 0
// the thinnest line.
void writeFromZero(KeyWriter& keys, std::string_view key, float value) {
  if (value >= 0) keys.Real(key, value);
}

// A key without a value would take the next key for it: modes that the format does not have are left out
// first.
void writeBlendModes(KeyWriter& keys, const std::vector<int32_t>& modes) {
  std::vector<std::string_view> names;
  for (int32_t mode : modes) {
    // The table starts at bmNormal, so the range must be checked before the mode becomes an index.
    if (mode > bmNotSet && mode <= bmSoftLight) names.push_back(kBlendModes[mode - bmNormal]);
  }
  if (names.size() == 1) return keys.Name("/BM", names[0]);
  if (names.empty()) return;
  keys.Raw("/BM").Write("[");
  // Nothing is written between the names; each has to bring its own slash.
  for (std::string_view name : names) keys.writer().Out().Write(name);
  keys.writer().Out().Write("]");
}

void writeTransfer(KeyWriter& keys, std::string_view key, const std::vector<TFunctionOrName>& functions) {
  if (functions.size() == 1) return functions[0].Write(keys, key);
  if (functions.empty()) return;
  keys.Raw(key).Write("[");
  // The blank takes the place of the key, so each function becomes an element of the array.
  for (const TFunctionOrName& function : functions) function.Write(keys, " ");
  keys.writer().Out().Write("]");
}

}  // namespace

ExtGStateValues::ExtGStateValues(const TPDFExtGState& record)
    : fillAlpha(record.FillAlpha),
      strokeAlpha(record.StrokeAlpha),
      alphaIsShape(flag(record.AlphaIsShape)),
      textKnockout(flag(record.TextKnockout)),
      strokeAdjustment(flag(record.AutoStrokeAdjust)),
      renderingIntent(record.RenderingIntent),
      fillOverprint(flag(record.OverPrintFill)),
      strokeOverprint(flag(record.OverPrintStroke)),
      overprintMode(number(record.OverPrintMode)),
      flatness(record.FlatnessTol),
      smoothness(record.SmoothnessTol) {
  // A record knows one blend mode at most. Members it does not cover, such as the soft mask or the
  // font, stay unset.
  if (record.BlendMode != bmNotSet) blendModes = {record.BlendMode};
}

// Those that callers can set are enough to tell nearly all states apart.
size_t ExtGStateValues::Hash() const {
  size_t hash = 0;
  const auto add = [&](const auto& value) {
    // Multiplying before adding makes the order count, so that swapped fill and stroke alphas give
    // different sums. Members left out here may collide, which the comparison has to settle.
    hash = hash * 1'000'003 + std::hash<std::remove_cvref_t<decltype(value)>>()(value);
  };
  add(blendModes.empty() ? int32_t{bmNotSet} : blendModes.front());
  for (const float number : {fillAlpha, strokeAlpha, flatness, smoothness}) add(number);
  for (const auto& flag : {alphaIsShape, textKnockout, strokeAdjustment, fillOverprint, strokeOverprint})
    add(flag);
  add(renderingIntent);
  add(overprintMode);
  return hash;
}

ExtGStateValues ExtGStateValues::Then(const ExtGStateValues& later) const {
  using V = ExtGStateValues;
  // A state with nothing set serves as the measure of "unset" for every member, whatever its type.
  const ExtGStateValues kNone;
  ExtGStateValues both = later;
  // Members that stand for one thing are replaced together.
  const auto keep = [&](auto... members) {
    // Starts from the later state and fills its gaps: a fill alpha of 0.5 survives a later -1.
    // With several members, one that is set in the later state keeps all the earlier ones out.
    if (((later.*members == kNone.*members) && ...)) ((both.*members = this->*members), ...);
  };
  keep(&V::blendModes);
  keep(&V::fillAlpha);
  keep(&V::strokeAlpha);
  keep(&V::alphaIsShape);
  keep(&V::textKnockout);
  keep(&V::softMask);
  keep(&V::lineCap);
  keep(&V::lineJoin);
  keep(&V::lineWidth);
  keep(&V::miterLimit);
  keep(&V::dash);
  keep(&V::font);
  keep(&V::strokeAdjustment);
  keep(&V::renderingIntent);
  // With an earlier "/op false" and a later "/OP true", keeping the first would stop the
  // overprinting of fills that the second turns on.
  if (!later.strokeOverprint) keep(&V::fillOverprint);  // "/OP" without "/op" is for filling too
  keep(&V::strokeOverprint);
  keep(&V::overprintMode);
  keep(&V::flatness);
  keep(&V::smoothness);
  // Readers prefer the key that ends in 2, so an earlier /BG2 kept beside a later /BG would
  // override it. The same holds for the next two pairs.
  keep(&V::blackGeneration, &V::blackGeneration2);
  keep(&V::undercolorRemoval, &V::undercolorRemoval2);
  keep(&V::transfer, &V::transfer2);
  keep(&V::halftone);
  return both;
}

bool CPDFExtGState::IsPlain() const {
  // Copies just the permitted members into an empty state; anything else that is set makes the
  // comparison fail, including members added later.
  ExtGStateValues plain;
  plain.lineCap = lineCap;
  plain.lineJoin = lineJoin;
  plain.lineWidth = lineWidth;
  plain.miterLimit = miterLimit;
  plain.dash = dash;
  plain.font = font;
  return values() == plain;
}

int32_t CPDFExtGState::WriteObject(ObjectWriter& writer) {
  ObjectDict keys(writer, GetNumber());
  keys.Name("/Type", "/ExtGState");
  writeFlag(keys, "/AIS", alphaIsShape);
  blackGeneration.Write(keys, "/BG");
  blackGeneration2.Write(keys, "/BG2");
  writeBlendModes(keys, blendModes);
  writeFromZero(keys, "/CA", strokeAlpha);
  writeFromZero(keys, "/ca", fillAlpha);
  // Lengths a and b with phase p become [[a b ]p]. An empty list is written too, since it switches
  // back to a solid line, while a missing dash changes nothing.
  if (dash) {
    DEDIRO::CStream& out = keys.Raw("/D");
    out.Write("[[");
    for (float length : dash->lengths) out.Printf("%f ", length);
    out.Printf("]%f]", dash->phase);
  }
  writePositive(keys, "/FL", flatness);
  if (font.font) keys.Raw("/Font").Printf("[%u 0 R %f]", font.font->GetNumber(), font.size);
  halftone.Write(keys, "/HT");
  writeNumber(keys, "/LC", lineCap);
  writeNumber(keys, "/LJ", lineJoin);
  writeFromZero(keys, "/LW", lineWidth);
  writePositive(keys, "/ML", miterLimit);
  writeNumber(keys, "/OPM", overprintMode);
  writeFlag(keys, "/OP", strokeOverprint);
  writeFlag(keys, "/op", fillOverprint);
  keys.Name("/RI", kRenderingIntents, renderingIntent);
  writeFlag(keys, "/SA", strokeAdjustment);
  writePositive(keys, "/SM", smoothness);
  softMask.Write(keys, "/SMask");
  writeFlag(keys, "/TK", textKnockout);
  writeTransfer(keys, "/TR", transfer);
  writeTransfer(keys, "/TR2", transfer2);
  undercolorRemoval.Write(keys, "/UCR");
  undercolorRemoval2.Write(keys, "/UCR2");
  return keys.End();
}

// Has to cover each object that WriteObject refers to. The visitor also receives null, for
// instance when no font is set.
void CPDFExtGState::VisitParts(const PartVisitor& visit) {
  blackGeneration.Visit(visit);
  blackGeneration2.Visit(visit);
  if (font.font) font.font->SetInUse();  // no text names it: the state itself is its use
  visit(font.font);
  halftone.Visit(visit);
  softMask.Visit(visit);
  for (const auto* functions : {&transfer, &transfer2}) {
    for (const TFunctionOrName& function : *functions) function.Visit(visit);
  }
  undercolorRemoval.Visit(visit);
  undercolorRemoval2.Visit(visit);
}

}  // namespace Vidudi
