/*
 * Reads the objects that font dictionaries refer to and creates them in the document. Most readers
 * open a slot for the value, return what an earlier reading left there, and otherwise keep their
 * result once it is complete. Descriptors are filled from a table of keys and then get their
 * program, encodings are also merged by content, and CMaps follow the chain of those they build
 * on. The widths and vertical metrics of CID fonts share one parser, which a small syntax type
 * adapts to the numbers of each.
 */
#include "import/resources/font_parts.h"

#include <algorithm>
#include <array>
#include <memory>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "document/context.h"
#include "document/state/fonts.h"
#include "import/document/shared_streams.h"
#include "import/file/keys.h"
#include "import/resources/required.h"
#include "objects/core/standard_names.h"

namespace Vidudi {
namespace {

// Also the largest value of 16 bits, which is what lets readCID narrow its result.
constexpr int32_t kLastCID = 0xFFFF;

// Descriptors.

template <auto member>
constexpr auto metricInto = [](const Value& value, FontDescriptorValues& descriptor) {
  readRequired(value, descriptor.*member, kBadFontDictionary);
};
// Differs from metricInto only in the error code that it passes on.
template <auto member>
constexpr auto optionalMetricInto = [](const Value& value, FontDescriptorValues& descriptor) {
  readRequired(value, descriptor.*member, kReadFailed);
};

// The rows ascend by key. /CIDSet and the font programs have none, because readFontDescriptor
// reads them with the importer, which these functions are not given.
constexpr KeyRow<FontDescriptorValues> kDescriptorKeys[] = {
    {"/Ascent", metricInto<&FontDescriptorValues::ascent>},
    {"/AvgWidth", optionalMetricInto<&FontDescriptorValues::avgWidth>},
    {"/CapHeight", metricInto<&FontDescriptorValues::capHeight>},
    {"/CharSet", into<&FontDescriptorValues::charSet>},
    {"/Descent", metricInto<&FontDescriptorValues::descent>},
    {"/Flags", into<&FontDescriptorValues::flags>},
    {"/FontBBox", metricInto<&FontDescriptorValues::fontBBox>},
    {"/FontFamily", into<&FontDescriptorValues::fontFamily>},
    {"/FontName", into<&FontDescriptorValues::fontName>},
    {"/FontStretch", into<&FontDescriptorValues::fontStretch>},
    {"/FontWeight", optionalMetricInto<&FontDescriptorValues::fontWeight>},
    {"/ItalicAngle", metricInto<&FontDescriptorValues::italicAngle>},
    {"/Leading", optionalMetricInto<&FontDescriptorValues::leading>},
    {"/MaxWidth", optionalMetricInto<&FontDescriptorValues::maxWidth>},
    {"/MissingWidth", optionalMetricInto<&FontDescriptorValues::missingWidth>},
    {"/StemH", optionalMetricInto<&FontDescriptorValues::stemH>},
    {"/StemV", metricInto<&FontDescriptorValues::stemV>},
    {"/XHeight", optionalMetricInto<&FontDescriptorValues::xHeight>},
};

// Readers cut the glyphs off at a box that is too small.
void repairBox(std::array<double, 4>& box) {
  // The whole box is replaced, not just the short side: [0 -200 90 800] is only 90 wide and
  // becomes [0 -250 1000 900]. Corners in the wrong order give a negative size and are replaced as
  // well.
  if (box[2] - box[0] < 100 || box[3] - box[1] < 500) box = {0, -250, 1000, 900};
}

// Simple fonts say by their type what their program is, whatever key names it.
void setFileType(CPDFFontFile& file, FontFileKind key, const Value& subtype, EFontType type) {
  file.kind = key;
  // A TrueType font with its program under /FontFile is thus filed as FontFile2, and a Type 1 font
  // with /FontFile2 as FontFile. The subtype is not looked at in these cases.
  if (key != FontFileKind::FontFile3 && type != ftType0 && type != ftType3) {
    file.kind = type == ftTrueType ? FontFileKind::FontFile2 : FontFileKind::FontFile;
    return;
  }
  const int32_t index = subtype.NameIndex(kFontFileSubtypes);
  if (index >= 0) file.subtype = static_cast<EFontFileSubtype>(index);
  // /FontFile3 needs a subtype that is known, since the key alone does not tell the format.
  // /FontFile2 passes with any, and /FontFile with a known one or none.
  require(index >= 0 || key == FontFileKind::FontFile2 || (key == FontFileKind::FontFile && !subtype),
          kBadFontDictionary);
}

// Null for an empty one.
CPDFFontFile* readFontFile(Import& importer, const Value& value, FontFileKind key, EFontType type) {
  MapSlot<CPDFFontFile> slot(importer, value);
  if (slot.Known()) return slot.Known();
  const Dict dict = requireDict(value, kBadFontDictionary);
  auto& file = importer.context.doc.Create<CPDFFontFile>();
  setFileType(file, key, dict["/Subtype"], type);
  readOptional(dict["/Length1"], file.lengths[0], kBadFontDictionary);
  readOptional(dict["/Length2"], file.lengths[1], kBadFontDictionary);
  readOptional(dict["/Length3"], file.lengths[2], kBadFontDictionary);
  file.AttachBuffer(decodeStream(dict));
  // Nothing is kept for an empty program, and the null makes readProgram stay with what another
  // key gave.
  if (file.GetMemSize() == 0) return nullptr;
  // For this kind the first length is that of the whole decoded program, so the real size replaces
  // whatever the input stated.
  if (file.kind == FontFileKind::FontFile2) file.lengths[0] = static_cast<uint32_t>(file.GetMemSize());
  file.metadata = readMetadata(importer, dict["/Metadata"]);
  return slot.Keep(file);
}

CPDFFontFile* readProgram(Import& importer, const Dict& descriptor, EFontType type) {
  CPDFFontFile* program = nullptr;
  // All three keys are tried and the last usable one wins, so /FontFile3 goes before /FontFile2
  // and that before /FontFile. A direct value is passed over, because a stream has to be an object
  // of its own.
  for (const FontFileKind kind : {FontFileKind::FontFile, FontFileKind::FontFile2, FontFileKind::FontFile3}) {
    const Value value = descriptor[kFontFileKeys[static_cast<size_t>(kind)]];
    if (!value || value.ObjectNumber() == 0) continue;
    if (CPDFFontFile* file = readFontFile(importer, value, kind, type)) program = file;
  }
  return program;
}

// Encodings.

BaseEncoding baseEncodingOf(const Value& name) {
  // The index serves as the enumerator, so kBaseEncodings has to keep the order of BaseEncoding.
  // An unknown or absent name means no base.
  const int32_t index = name.NameIndex(kBaseEncodings);
  return index >= 0 ? static_cast<BaseEncoding>(index) : BaseEncoding::None;
}

// The runs ascend afterwards. Of two names for a code the later one holds.
void readDifferences(Import& importer, const Value& value, CPDFEncoding& encoding) {
  using Differences = decltype(encoding.differences);
  MapSlot<Differences> slot(importer, value);
  if (slot.Known()) {
    // Encodings that name the same array each get a copy of its runs.
    encoding.differences = *slot.Known();
    return;
  }
  requireObject(value);
  require(!value || value.IsArray(), kBadFontDictionary);
  // Names are collected by code first, which sorts them and settles duplicates: [66 /B 65 /A 66
  // /C] leaves A at 65 and C at 66.
  std::array<TPDFName, 256> names;
  // Negative until the first number, so that a name without a code before it is refused. The wide
  // type lets the count go on past the largest code that readCount can return.
  int64_t code = -1;
  for (const Value& item : value.AsArray()) {
    if (!item.IsName()) {
      code = readCount(item, kBadFontDictionary);
      continue;
    }
    require(code >= 0, kBadFontDictionary);
    // Names for codes above 255 are dropped without an error, but still counted.
    if (code < std::ssize(names)) names[static_cast<size_t>(code)] = item.Name();
    ++code;
  }
  for (size_t i = 0; i < names.size(); ++i) {
    if (!names[i].empty()) encoding.Add(static_cast<uint8_t>(i), names[i].text());
  }
  if (value.ObjectNumber() != 0) slot.Keep(importer.context.doc.Create<Differences>(encoding.differences));
}

// The same for equal encodings, and for no others.
std::string keyOf(const CPDFEncoding& encoding) {
  // Each run adds a blank, its first code and its names. The key is empty only without a base name
  // and without runs, which readEncoding takes as an encoding that says nothing.
  std::string key(encoding.BaseName());
  for (const CPDFEncoding::Run& run : encoding.differences) {
    key += ' ' + std::to_string(run.firstCode);
    for (const TPDFName& name : run.names) key += name.token();
  }
  return key;
}

// The metrics of CID fonts.

int16_t toOrigin(float value) { return static_cast<int16_t>(std::clamp(value, -32768.0f, 32767.0f)); }

// How many numbers make one value, and the value.
template <class Metrics>
struct MetricsSyntax;
template <>
struct MetricsSyntax<float> {
  static constexpr size_t kNumbers = 1;
  static float Make(const float* numbers) { return numbers[0]; }
};
template <>
struct MetricsSyntax<VerticalMetrics> {
  static constexpr size_t kNumbers = 3;
  // The first number stays as it is, while the two of the origin lose their fraction and are held
  // within 16 bits: 12.7 becomes 12, and 40000 becomes 32767.
  static VerticalMetrics Make(const float* numbers) {
    return {numbers[0], toOrigin(numbers[1]), toOrigin(numbers[2])};
  }
};

uint16_t readCID(const Value& value) {
  const int32_t cid = readCount(value, kBadFontDictionary);
  // Tested before the cast, which would turn 65536 into 0.
  require(cid <= kLastCID, kBadFontDictionary);
  return static_cast<uint16_t>(cid);
}

template <class Metrics>
std::vector<Metrics> readMetricsArray(const Value& array) {
  using Syntax = MetricsSyntax<Metrics>;
  const std::vector<float> numbers = array.Numbers<float>();
  std::vector<Metrics> values;
  // Only whole groups count: of seven numbers, vertical metrics make two values and leave the last
  // number out.
  for (size_t i = 0; i + Syntax::kNumbers <= numbers.size(); i += Syntax::kNumbers) {
    values.push_back(Syntax::Make(&numbers[i]));
  }
  return values;
}

// "first [value ...]" and "first last value", in any order.
template <class Metrics>
CIDMetrics<Metrics> readCIDMetrics(const Value& value) {
  using Syntax = MetricsSyntax<Metrics>;
  constexpr size_t kMostValues = 16 * (size_t{kLastCID} + 1);  // one array can be named again and again
  require(!value || value.IsArray(), kBadFontDictionary);
  const Array items = value.AsArray();
  CIDMetrics<Metrics> metrics;
  size_t count = 0;
  for (size_t at = 0; at < items.size();) {
    const Value start = items[at++];
    // Where a group should begin, anything but a number is skipped.
    if (!start.IsNumber()) continue;
    const uint16_t first = readCID(start);
    const Value second = items[at++];
    // In [10 [500 600] 20 29 700] the array gives 500 to CID 10 and 600 to 11, and then 20 to 29
    // all get 700.
    if (second.IsArray()) {
      std::vector<Metrics> values = readMetricsArray<Metrics>(second);
      count += values.size();
      // Only values from arrays are counted. A range takes its numbers from the list itself and so
      // cannot outgrow it.
      require(count <= kMostValues, kBadFontDictionary);
      metrics.AddArray(first, std::move(values));
      continue;
    }
    const uint16_t last = readCID(second);
    require(first <= last, kBadFontDictionary);
    float numbers[Syntax::kNumbers] = {};
    for (float& number : numbers) readRequired(items[at++], number, kBadFontDictionary);
    metrics.AddRange(first, last, Syntax::Make(numbers));
  }
  // Groups can come unsorted, so this waits until the last one has been added.
  metrics.Finish();
  return metrics;
}

template <class Stream>
Stream* readStreamAs(Import& importer, const Value& value) {
  // Local to the function and different for each stream type, so a stream read as plain data and
  // as a ToUnicode map has a slot for each, apart from those of other readers.
  struct PlainRole {};
  MapSlot<Stream, PlainRole> slot(importer, value);
  if (slot.Known()) return slot.Known();
  const Dict dict = value.AsDict();
  if (!dict.IsStream()) return nullptr;
  // Decoded before the object is created, so that a failure leaves no empty stream in the
  // document.
  DEDIRO::Bytes data = decodeStream(dict);
  auto& stream = importer.context.doc.Create<Stream>();
  stream.AttachBuffer(std::move(data));
  return slot.Keep(stream);
}

}  // namespace

CPDFFontDescriptor* readFontDescriptor(Import& importer, const Value& value, EFontType type) {
  requireObject(value);
  if (!value) return nullptr;
  MapSlot<CPDFFontDescriptor> slot(importer, value);
  if (slot.Known()) return slot.Known();
  const Dict dict = value.AsDict();
  auto& descriptor = importer.context.doc.Create<CPDFFontDescriptor>();
  readKeys(dict, descriptor, kDescriptorKeys);
  descriptor.isOfType3 = type == ftType3;
  // Type 3 fonts define a glyph space of their own, in which a small box can be right. A box that
  // is absent is not repaired either.
  if (!descriptor.isOfType3 && dict.Has("/FontBBox")) repairBox(descriptor.fontBBox);
  descriptor.cidSet = readPlainStream(importer, dict["/CIDSet"]);
  descriptor.fontFile = readProgram(importer, dict, type);
  return slot.Keep(descriptor);
}

CPDFEncoding* readEncoding(Import& importer, const Value& value) {
  requireObject(value);
  if (!value) return nullptr;
  MapSlot<CPDFEncoding> slot(importer, value);
  if (slot.Known()) return slot.Known();
  require(value.IsName() || value.IsDict(), kBadFontDictionary);
  // A name is the base encoding itself, while a dictionary states it under a key and may add
  // differences.
  auto encoding =
      std::make_unique<CPDFEncoding>(baseEncodingOf(value.IsName() ? value : value["/BaseEncoding"]));
  readDifferences(importer, value["/Differences"], *encoding);
  std::string key = keyOf(*encoding);
  if (key.empty()) return nullptr;
  auto& known = importer.context.doc.importedFonts->encodings;
  // When the key is known, the older encoding is returned and the new one is discarded with its
  // pointer. Two objects with the same base and the same runs thus end up as one.
  return slot.Keep(*known.try_emplace(std::move(key), std::move(encoding)).first->second);
}

CPDFStreamObj* readPlainStream(Import& importer, const Value& value) {
  return readStreamAs<CPDFStreamObj>(importer, value);
}

CPDFToUnicode* readToUnicode(Import& importer, const Value& value) {
  return readStreamAs<CPDFToUnicode>(importer, value);
}

TCIDSystemInfo readCIDSystemInfo(const Value& value) {
  require(value.IsDict(), kBadFontDictionary);
  const Dict dict = value.AsDict();
  const auto readText = [&](std::string_view key, std::string& target) {
    const DEDIRO::TDualString text = dict[key].Text();
    // Absent or empty texts leave the defaults of the structure in place.
    if (!text.empty()) target = text.isUnicode() ? text.toAnsi() : text.ansi();
  };
  TCIDSystemInfo info;
  readText("/Registry", info.registry);
  readText("/Ordering", info.ordering);
  info.supplement = std::max(dict["/Supplement"].Int().value_or(0), 0);
  return info;
}

TCMapRef readCMap(Import& importer, const Value& value) {
  if (value.IsName()) return {.name = value.Name()};
  MapSlot<CPDFCMap> slot(importer, value, kBadFontDictionary);
  // A cycle is no error here: the reference comes back without a CMap, so one that uses itself is
  // kept without a base.
  if (slot.Known() || slot.IsCycle()) return {.cmap = slot.Known()};
  const Dict dict = value.AsDict();
  require(dict.IsStream(), kBadFontDictionary);
  auto& cmap = importer.context.doc.Create<CPDFCMap>();
  readRequired(dict["/CMapName"], cmap.cmapName, kBadFontDictionary);
  const TCIDSystemInfo info = readCIDSystemInfo(dict["/CIDSystemInfo"]);
  cmap.registry.AssignAnsi(info.registry, true);
  cmap.ordering.AssignAnsi(info.ordering, true);
  cmap.supplement = info.supplement;
  dict["/WMode"].Get(cmap.wmode);
  cmap.AttachBuffer(decodeStream(dict));
  if (dict.Has("/UseCMap")) {
    TCMapRef base = readCMap(importer, dict["/UseCMap"]);
    // Charges the whole chain below and not just the next link. If C uses B and B uses A, reading
    // B charges for A, and reading C charges for B and A again.
    for (const CPDFCMap* copied = base.cmap; copied; copied = copied->useCMap) {  // when it is read
      importer.copyLimit->Charge(copied);
      importer.copyLimit->Note(copied, 2 * copied->Contents().size());
    }
    // The base is either a CMap read from a stream or a mere name, so one of the two stays empty.
    cmap.useCMap = base.cmap;
    cmap.useCMapName = std::move(base.name);
  }
  return {.cmap = slot.Keep(cmap)};
}

// The type of the metrics decides how many numbers belong to a value: one here, three for the
// vertical ones.
CIDWidths readCIDWidths(const Value& value) { return readCIDMetrics<float>(value); }
CIDVerticalMetrics readCIDVerticalMetrics(const Value& value) {
  return readCIDMetrics<VerticalMetrics>(value);
}

}  // namespace Vidudi
