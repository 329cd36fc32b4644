/*
 * Converts and writes the spaces that rest on another space. A colour takes two steps: an index is
 * looked up in the table, or inks go through the tint transform, and the result is handed to the
 * base or alternate space. Lab values take a path of their own on the way. Indexed, Separation and
 * DeviceN refuse to be written, before any output, while a required part is absent. Their arrays
 * refer to parts by object number, and VisitParts passes those same parts on.
 */
#include "objects/color/color_space_special.h"

#include <algorithm>

#include "foundation/list.h"
#include "objects/color/color_space_cie.h"
#include "objects/color/sample_ranges.h"
#include "objects/core/key_writer.h"

namespace Vidudi {

using namespace DEDIRO;

namespace {

void writeNames(const std::vector<TPDFName>& names, CStream& out) {
  out.Write("[");
  for (const TPDFName& name : names) name.Write(out);
  out.Write("]");
}

// Whether the values of the space are L*, a* and b*, which do not fit into bytes that stand for 0..1.
bool takesLab(const IPDFColorSpace& space) {
  if (space.GetKind() != esICCBased) return space.GetKind() == esLab;
  // The cast relies on the line above, which has already returned for every kind but ICCBased.
  return space.GetDeviceType() == esLab && !static_cast<const CICCBasedColorSpace&>(space).range.empty();
}

}  // namespace

// Pattern --------------------------------------------------------------------------------------------------

int32_t CPatternColorSpace::WriteObject(ObjectWriter& writer) {
  writer.BeginObjRaw(GetNumber());
  writer.Out().Write("[/Pattern");
  // The base is optional: without one the array holds just the name.
  if (base()) base()->WriteRef(writer.Out());
  writer.Out().Write("]");
  return writer.EndObjRaw();
}

// Indexed --------------------------------------------------------------------------------------------------

int32_t CIndexedColorSpace::Table::WriteObject(ObjectWriter& writer) {
  writer.BeginObj(GetNumber());
  return writer.WriteStreamObj(*this);
}

int32_t CIndexedColorSpace::SetLookup(std::span<const uint8_t> colors) {
  lookup.SetGrowBy(static_cast<uint32_t>(colors.size()));
  lookup.Write(colors.data(), std::ssize(colors));
  return lookup.GetError();
}

int32_t CIndexedColorSpace::Validate() { return GetBase() ? GetBase()->Validate() : kInvalidColorSpace; }

// Looks the entry up in the table and lets the base convert it. The index is limited twice, by
// hival and by the whole entries that the table really holds, so a short table is not read past
// its end.
size_t CIndexedColorSpace::Convert(const uint8_t* in, ColorTarget to, uint8_t* out) const {
  static constexpr uint8_t kNoColor[kMaxColorants] = {};
  const IPDFColorSpace& base = through();
  const std::span<const uint8_t> table = lookup.Contents();
  const size_t width = base.GetNumComponents();
  // Without one whole entry, the base converts a colour of zeros. The test for a width of 0 also
  // protects the division below.
  if (width == 0 || table.size() < width) return base.Convert(kNoColor, to, out);
  // Ten bytes of a three-component base hold 3 whole entries, so last is 2 even if hival is 5;
  // index 7 then reads from byte 6. A negative hival counts as 0, as it would become a huge number
  // when cast to size_t.
  const size_t last = std::min(table.size() / width - 1, static_cast<size_t>(std::max(hival, 0)));
  const uint8_t* entry = &table[std::min<size_t>(in[0], last) * width];
  // For a base that holds Lab, each table byte is first recoded by the range of its component.
  // Three ranges are used, so another width goes to the base unchanged.
  if (!holdsLab(base) || width != 3) return base.Convert(entry, to, out);
  const std::vector<SampleRange> ranges = sampleRanges(base);
  const uint8_t lab[] = {ranges[0].ByteOf(entry[0]), ranges[1].ByteOf(entry[1]), ranges[2].ByteOf(entry[2])};
  return base.Convert(lab, to, out);
}

// Takes the index as a fraction of 255: 0.02 gives 5.1 and so index 5. Values too large for the
// cast to int, and NaN, which fails both comparisons, become 255, and Convert limits that to the
// last colour.
size_t CIndexedColorSpace::ConvertF(const float* in, ColorTarget to, uint8_t* out) const {
  const float scaled = in[0] * 255;
  const auto index = static_cast<uint8_t>(scaled > -65536 && scaled < 65536 ? static_cast<int>(scaled) : 255);
  return Convert(&index, to, out);
}

int32_t CIndexedColorSpace::WriteObject(ObjectWriter& writer) {
  if (!GetBase()) return kUnknownError;
  writer.BeginObjRaw(GetNumber());
  writer.Out().Write("[/Indexed");
  GetBase()->WriteRef(writer.Out());
  // The table is a stream object of its own, so the array holds only its number, which must be
  // assigned by now.
  writer.Out().Printf(" %d %u 0 R]", hival, lookup.GetNumber());
  return writer.EndObjRaw();
}

void CIndexedColorSpace::VisitParts(const PartVisitor& visit) {
  visit(&lookup);
  VisitSpace(visit, GetBase());
}

// Separation and DeviceN -----------------------------------------------------------------------------------

int32_t CInkColorSpace::Validate() {
  // Both pointers are used below, so this test has to come first.
  if (!isComplete()) return kInvalidColorSpace;
  const int32_t code = GetBase()->Validate();
  // The function must take one input for each ink and give one output for each component of the
  // alternate space. An error of that space is reported before this is checked.
  return code < 0 ? code : tintTransform->CheckDimensions(GetNumComponents(), GetBase()->GetNumComponents());
}

size_t CInkColorSpace::Convert(const uint8_t* in, ColorTarget to, uint8_t* out) const {
  const IPDFColorSpace& alternate = through();
  const size_t inks = GetNumComponents();
  // The function's results would not fit into bytes here, so the inks become floats, 255 turning
  // into 1.0, and ConvertF does the rest.
  if (takesLab(alternate)) {
    float values[kMaxColorants] = {};
    std::transform(in, in + inks, values, [](uint8_t byte) { return static_cast<float>(byte) / 255.0f; });
    return ConvertF(values, to, out);
  }
  // Stays all zeros if there is no tint transform; the alternate space then converts that colour.
  uint8_t color[kMaxColorants] = {};
  if (tintTransform) tintTransform->Evaluate({in, inks}, {color, alternate.GetNumComponents()});
  return alternate.Convert(color, to, out);
}

size_t CInkColorSpace::ConvertF(const float* in, ColorTarget to, uint8_t* out) const {
  const IPDFColorSpace& alternate = through();
  const std::span inks(in, GetNumComponents());
  if (takesLab(alternate)) {
    // Three floats suffice, as this branch is for L*, a* and b* alone. They reach the alternate
    // space unscaled.
    float color[3] = {};
    if (tintTransform) tintTransform->EvaluateF(inks, std::span<float>(color));
    return alternate.ConvertF(color, to, out);
  }
  uint8_t color[kMaxColorants] = {};
  if (tintTransform) {
    // The type of the output span selects the form of EvaluateF that gives bytes; its length is
    // the number of components that the alternate space reads.
    tintTransform->EvaluateF(inks, std::span<uint8_t>(color, alternate.GetNumComponents()));
  }
  return alternate.Convert(color, to, out);
}

void CInkColorSpace::VisitParts(const PartVisitor& visit) {
  VisitSpace(visit, GetBase());
  visit(tintTransform);
}

int32_t CSeparationColorSpace::WriteObject(ObjectWriter& writer) {
  if (!isComplete()) return kUnknownError;
  writer.BeginObjRaw(GetNumber());
  writer.Out().Write("[/Separation");
  colorant.Write(writer.Out());
  GetBase()->WriteRef(writer.Out());
  writer.Out().Printf(" %u 0 R]", tintTransform->GetNumber());
  return writer.EndObjRaw();
}

int32_t CDeviceNColorSpace::AddColorant(std::string_view name, bool utf8) {
  // Convert and ConvertF of the ink spaces use buffers of kMaxColorants entries, and
  // GetNumComponents stops there too, so a further name would have no effect on the colour.
  if (colorants.size() >= kMaxColorants) return kTooManyColorants;
  colorants.emplace_back().AssignText(name, utf8);
  return 0;
}

int64_t CDeviceNColorSpace::FindColorant(std::string_view name, bool utf8) const {
  return findFromBothEnds(colorants, [&](const TPDFName& own) { return own.CompareText(name, utf8) == 0; });
}

CDeviceNOptions& CDeviceNColorSpace::MakeAttributes() {
  // Created once and then kept, so later calls return the same object. It holds a reference to
  // this space and asks it for its kind only when it is written.
  if (!attributes_) attributes_ = std::make_unique<CDeviceNOptions>(*this);
  return *attributes_;
}

int32_t CDeviceNColorSpace::WriteObject(ObjectWriter& writer) {
  if (!isComplete() || colorants.empty()) return kUnknownError;
  CStream& out = writer.Out();
  writer.BeginObjRaw(GetNumber());
  out.Write("[/DeviceN");
  writeNames(colorants, out);
  GetBase()->WriteRef(out);
  out.Printf(" %u 0 R", tintTransform->GetNumber());
  // The optional last element of the array; it is left out if MakeAttributes was never called.
  if (attributes_) out.Printf(" %u 0 R", attributes_->GetNumber());
  out.Write("]");
  return writer.EndObjRaw();
}

void CDeviceNColorSpace::VisitParts(const PartVisitor& visit) {
  CInkColorSpace::VisitParts(visit);
  // Passes null if there are no attributes, so the visitor has to accept that.
  visit(attributes_.get());
}

// Attributes of DeviceN ------------------------------------------------------------------------------------

int64_t CDeviceNOptions::FindColorant(const TPDFName& name) const {
  return findFromBothEnds(colorants, [&](const auto& entry) { return entry.name.text() == name.text(); });
}

int32_t CDeviceNOptions::WriteObject(ObjectWriter& writer) {
  // Tested before the dictionary is begun, so a failure leaves nothing half written.
  if (process && !process->space) return kUnknownError;
  ObjectDict keys(writer, GetNumber());
  if (space_.GetKind() == esNChannel) keys.Name("/Subtype", "/NChannel");
  {
    // The blocks here and below end the life of each SubDict before the next key of the outer
    // dictionary is begun.
    SubDict entries = keys.DictIfAny("/Colorants");
    for (const TColorantEntry& entry : colorants) {
      // An entry without a space gets no key at all.
      if (entry.space) entry.space->WriteRef(entries.Raw(entry.name.token()));
    }
  }
  if (process) {
    SubDict entries = keys.Dict("/Process");
    process->space->WriteRef(entries.Raw("/ColorSpace"));
    writeNames(process->components, entries.Raw("/Components"));
  }
  {
    SubDict hints = keys.DictIfAny("/MixingHints");
    {
      SubDict solidities = hints.DictIfAny("/Solidities");
      for (const TSolidityEntry& entry : mixingHints.solidities) {
        solidities.Real(entry.name.token(), entry.value);
      }
    }
    if (!mixingHints.printingOrder.empty()) {
      writeNames(mixingHints.printingOrder, hints.Raw("/PrintingOrder"));
    }
    // Declared after hints and therefore destroyed before it, so the inner dictionary ends first
    // without a block of its own.
    SubDict dotGain = hints.DictIfAny("/DotGain");
    for (const TDotGainEntry& entry : mixingHints.dotGain) dotGain.Ref(entry.name.token(), entry.function);
  }
  return keys.End();
}

// Solidities and the printing order hold just names and numbers, so there is nothing in them to
// visit.
void CDeviceNOptions::VisitParts(const PartVisitor& visit) {
  for (const TColorantEntry& entry : colorants) IPDFColorSpace::VisitSpace(visit, entry.space);
  if (process) IPDFColorSpace::VisitSpace(visit, process->space);
  for (const TDotGainEntry& entry : mixingHints.dotGain) visit(entry.function);
}

}  // namespace Vidudi
