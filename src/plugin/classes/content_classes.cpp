#include "plugin/classes/content_classes.h"

#include <string>
#include <vector>

#include "plugin/classes/main_class.h"
#include "plugin/method_table.h"

namespace plugin {

using Vidudi::TPDFImage;
using Vidudi::TPDFStack;
using Vidudi::TTextRecordA;
using Vidudi::TTextRecordW;

namespace {

constexpr const char* kNoRecord = "Handle is nil.";

// A member of a record as the script's type.
template <typename Script, typename Value>
Script toScript(const Value& value) {
  if constexpr (std::is_same_v<Value, DEDIRO::Matrix>)
    return makeMatrixObject(value).release();
  else if constexpr (std::is_pointer_v<Value>)
    return reinterpret_cast<intptr_t>(value);
  else if constexpr (std::is_same_v<Value, uint32_t>)
    return static_cast<int32_t>(value);  // signed, as the constants are
  else
    return static_cast<Script>(value);
}

// Properties over a record that `find` gives, or raises the lack of.
template <auto find, auto member, typename Script>
Script get(HostObject* object) {
  const auto* record = find(object);
  return record ? toScript<Script>(record->*member) : Script();
}
template <auto find, auto member, typename Script>
void set(HostObject* object, intptr_t, Script value) {
  auto* record = find(object);
  if (!record) return;
  using Member = std::remove_reference_t<decltype(record->*member)>;
  if constexpr (std::is_same_v<Member, bool>)
    record->*member = Truth(value).value;
  else
    record->*member = static_cast<Member>(toInt32(value));
}

// The native types of the declared ones.
using Integer = intptr_t;
using Boolean = uint32_t;
using Double = double;
using Single = float;
using VidudiMatrixVeva = HostObject*;

HostString* newBytes(const void* bytes, size_t size, Encoding encoding = kBytes) {
  return BuildHostString(static_cast<const char*>(bytes), size, encoding).release();
}

// ---- VidudiPDFStackVeva

struct KeptStack {
  TPDFStack record;
  std::string text;
  std::u16string characters;
  std::vector<TTextRecordA> rawKerning;
  std::vector<TTextRecordW> kerning;
};

KeptStack*& keptStack(HostObject* object) { return instanceData<KeptStack*>(object, stackClass); }

void StackConstructor(HostObject* object) { keptStack(object) = new (std::nothrow) KeptStack(); }
void StackDestructor(HostObject* object) { delete std::exchange(keptStack(object), nullptr); }

TPDFStack* findStack(HostObject* object) {
  TPDFStack* stack = stackOf(object);
  if (!stack) RaiseNilObjectException(kNoRecord);
  return stack;
}

// An empty record where there is none.
template <auto table>
auto kerningAt(HostObject* object, intptr_t index) {
  using Record = typename std::remove_reference_t<decltype(std::declval<KeptStack>().*table)>::value_type;
  if (!findStack(object)) return Record();
  const auto& records = keptStack(object)->*table;
  if (index >= 0 && index < std::ssize(records)) return records[static_cast<size_t>(index)];
  RaiseOutOfBoundsException("index out of bounds");
  return Record();
}
constexpr auto rawAt = kerningAt<&KeptStack::rawKerning>;
constexpr auto decodedAt = kerningAt<&KeptStack::kerning>;

HostString* stackText(HostObject* object) {
  const TPDFStack* stack = findStack(object);
  return stack ? newBytes(stack->Text, stack->TextLen) : nullptr;
}

#define STACK(name, type) READ_ONLY(#name, #type, (&get<findStack, &TPDFStack::name, type>))
#define STACK_SETTING(name, type) \
  PROPERTY(#name, #type, (&get<findStack, &TPDFStack::name, type>), (&set<findStack, &TPDFStack::name, type>))

PropertyDefinition stackProperties[] = {
    STACK(ctm, VidudiMatrixVeva),
    STACK(tm, VidudiMatrixVeva),
    STACK(x, Double),
    STACK(y, Double),
    STACK(FontSize, Double),
    STACK(CharSP, Double),
    STACK(WordSP, Double),
    STACK(HScale, Double),
    STACK(TextRise, Double),
    STACK(Leading, Double),
    STACK(LineWidth, Double),
    STACK(DrawMode, Integer),
    STACK(FillCS, Integer),
    STACK(StrokeCS, Integer),
    STACK(FillColor, Integer),
    STACK(StrokeColor, Integer),
    STACK(CIDFont, Boolean),
    STACK(TextLen, Integer),
    STACK(IFont, Integer),
    STACK(KerningCount, Integer),
    STACK(Embedded, Boolean),
    STACK(TextWidth, Double),
    STACK(SpaceWidth, Double),
    STACK_SETTING(ConvColors, Boolean),
    STACK_SETTING(DestSpace, Integer),
    STACK_SETTING(DeleteKerningAt, Integer),
    READ_ONLY("Text", "String", &stackText),
    STACK_SETTING(FontFlags, Integer),
};

MethodDefinition stackMethods[] = {
    FUNCTION("RawKernAdvance(index as integer) as double",
             [](HostObject* stack, intptr_t index) -> double { return rawAt(stack, index).Advance; }),
    FUNCTION("RawKernText(index as integer) as string",
             [](HostObject* stack, intptr_t index) {
               const TTextRecordA record = rawAt(stack, index);
               return newBytes(record.Text, record.Length);
             }),
    FUNCTION("RawKernLength(index as integer) as integer",
             [](HostObject* stack, intptr_t index) -> intptr_t { return rawAt(stack, index).Length; }),
    FUNCTION("KerningAdvance(index as integer) as double",
             [](HostObject* stack, intptr_t index) -> double { return decodedAt(stack, index).Advance; }),
    FUNCTION("KerningText(index as integer) as string",
             [](HostObject* stack, intptr_t index) {
               const TTextRecordW record = decodedAt(stack, index);
               return BuildHostStringUTF16({record.Text, record.Length}).release();
             }),
    FUNCTION("KerningLength(index as integer) as integer",
             [](HostObject* stack, intptr_t index) -> intptr_t { return decodedAt(stack, index).Length; }),
    FUNCTION("KerningWidth(index as integer) as double",
             [](HostObject* stack, intptr_t index) -> double { return decodedAt(stack, index).Width; }),
};

// Copies the records and their texts, which stand one after another.
template <typename Record, typename Text>
void keepRecords(const Record* given, size_t count, std::vector<Record>& records, Text& text) {
  records.assign(given, given + count);
  text.clear();
  for (const Record& record : records) text.append(record.Text, record.Length);
  size_t start = 0;
  for (Record& record : records) record.Text = text.data() + std::exchange(start, start + record.Length);
}

// ---- VidudiImageVeva

const TPDFImage*& imageRecord(HostObject* object) {
  return instanceData<const TPDFImage*>(object, imageClass);
}

const TPDFImage* findImage(HostObject* object) {
  if (!imageRecord(object)) RaiseNilObjectException(kNoRecord);
  return imageRecord(object);
}

#define IMAGE(name, type) READ_ONLY(#name, #type, (&get<findImage, &TPDFImage::name, type>))

PropertyDefinition imageProperties[] = {
    IMAGE(MetadataSize, Integer), IMAGE(NumComponents, Integer), IMAGE(JBIG2GlobalsSize, Integer),
    IMAGE(BitsPerPixel, Integer), IMAGE(SMaskInData, Integer),   IMAGE(ColorCount, Integer),
    IMAGE(Width, Integer),        IMAGE(Height, Integer),        IMAGE(ScanLineLength, Integer),
    IMAGE(BufSize, Integer),      IMAGE(Filter, Integer),        IMAGE(OrgFilter, Integer),
    IMAGE(Intent, Integer),       IMAGE(ColorSpace, Integer),    IMAGE(MinIsWhite, Boolean),
    IMAGE(InlineImage, Boolean),  IMAGE(Interpolate, Boolean),   IMAGE(Transparent, Boolean),
    IMAGE(ResolutionX, Single),   IMAGE(ResolutionY, Single),
};

MethodDefinition imageMethods[] = {
    FUNCTION("BufferString as string",
             [](HostObject* object) {
               const TPDFImage* image = findImage(object);
               return image ? newBytes(image->Buffer, image->BufSize) : nullptr;
             }),
    FUNCTION("BufferMemory as memoryblock",
             [](HostObject* object) {
               const TPDFImage* image = findImage(object);
               return image ? BytesToMemoryBlock({image->Buffer, image->BufSize}).release() : nullptr;
             }),
};

// ---- VidudiTextRecordAVeva and VidudiTextRecordWVeva

struct TextRecordData {
  HostString* Text;
  intptr_t Length;
  float Advance, Width;
};

template <ClassDefinition& definition>
void TextRecordDestructor(HostObject* object) {
  StringRef::adopt(std::exchange(instanceData<TextRecordData>(object, definition).Text, nullptr));
}

ObjectRef makeTextRecord(ClassDefinition& definition, StringRef text, uint32_t length, float advance,
                         float width) {
  ObjectRef object = ObjectRef::adopt(PluginNewInstance(definition.name));
  if (object)
    instanceData<TextRecordData>(object.get(), definition) = {text.release(), length, advance, width};
  return object;
}

PropertyDefinition textRecordAProperties[] = {
    FIELD("Length", "Integer", TextRecordData, Length),
    FIELD("Text", "String", TextRecordData, Text),
    READ_ONLY_FIELD("Advance", "Single", TextRecordData, Advance),
};
PropertyDefinition textRecordWProperties[] = {
    FIELD("Length", "Integer", TextRecordData, Length),
    FIELD("Text", "String", TextRecordData, Text),
    READ_ONLY_FIELD("Advance", "Single", TextRecordData, Advance),
    READ_ONLY_FIELD("Width", "Single", TextRecordData, Width),
};

// ---- VidudiExtGState2Veva

struct ExtGState2Data {
  intptr_t AlphaIsShape, AutoStrokeAdjust, BlackGen, BlackGen2, BlendModeCount, Halftone, OverPrintFill;
  intptr_t OverPrintStroke, OverPrintMode, RenderingIntent, SoftMask, TextKnockout;
  float FillAlpha, FlatnessTol, SmoothnessTol, StrokeAlpha;
  std::vector<int32_t>* blendModes;  // null for an object that the script made
};

ExtGState2Data& stateData(HostObject* object) {
  return instanceData<ExtGState2Data>(object, extGState2Class);
}

void ExtGState2Destructor(HostObject* object) { delete std::exchange(stateData(object).blendModes, nullptr); }

// The script can write the count, so the table has the last word.
intptr_t blendModeAt(HostObject* object, intptr_t index) {
  const ExtGState2Data& state = stateData(object);
  if (!state.blendModes || index < 0 ||
      index >= std::min(state.BlendModeCount, std::ssize(*state.blendModes))) {
    return 0;
  }
  return (*state.blendModes)[static_cast<size_t>(index)];
}

#define STATE(name, type) FIELD(#name, #type, ExtGState2Data, name)

PropertyDefinition extGState2Properties[] = {
    STATE(AlphaIsShape, Integer),    STATE(AutoStrokeAdjust, Integer), STATE(BlackGen, Integer),
    STATE(BlackGen2, Integer),       STATE(BlendModeCount, Integer),   STATE(FillAlpha, Single),
    STATE(FlatnessTol, Single),      STATE(Halftone, Integer),         STATE(OverPrintFill, Integer),
    STATE(OverPrintStroke, Integer), STATE(OverPrintMode, Integer),    STATE(RenderingIntent, Integer),
    STATE(SmoothnessTol, Single),    STATE(SoftMask, Integer),         STATE(StrokeAlpha, Single),
    STATE(TextKnockout, Integer),
};
MethodDefinition extGState2Methods[] = {FUNCTION("BlendMode(index as integer) as integer", &blendModeAt)};

}  // namespace

ClassDefinition stackClass = {.name = "VidudiPDFStackVeva",
                              .dataSize = sizeof(KeptStack*),
                              .constructor = &StackConstructor,
                              .destructor = &StackDestructor,
                              .properties = stackProperties,
                              .methods = stackMethods};
ClassDefinition imageClass = {.name = "VidudiImageVeva",
                              .dataSize = sizeof(TPDFImage*),
                              .properties = imageProperties,
                              .methods = imageMethods};
ClassDefinition textRecordAClass = {.name = "VidudiTextRecordAVeva",
                                    .dataSize = sizeof(TextRecordData),
                                    .destructor = &TextRecordDestructor<textRecordAClass>,
                                    .properties = textRecordAProperties};
ClassDefinition textRecordWClass = {.name = "VidudiTextRecordWVeva",
                                    .dataSize = sizeof(TextRecordData),
                                    .destructor = &TextRecordDestructor<textRecordWClass>,
                                    .properties = textRecordWProperties};
ClassDefinition extGState2Class = {.name = "VidudiExtGState2Veva",
                                   .dataSize = sizeof(ExtGState2Data),
                                   .destructor = &ExtGState2Destructor,
                                   .properties = extGState2Properties,
                                   .methods = extGState2Methods};

TPDFStack* stackOf(HostObject* stack) {
  return stack && keptStack(stack) ? &keptStack(stack)->record : nullptr;
}

void keepStackText(HostObject* stack) {
  KeptStack& kept = *keptStack(stack);
  TPDFStack& record = kept.record;
  if (record.Text == kept.text.data()) return;  // the engine has refused the record

  // Should memory run out, the record must not be left pointing into the engine.
  const TPDFStack given = record;
  record.TextLen = record.KerningCount = 0;
  keepRecords(given.RawKern, given.KerningCount, kept.rawKerning, kept.text);
  keepRecords(given.Kerning, given.KerningCount, kept.kerning, kept.characters);
  record = given;
  record.Text = kept.text.data();
  record.RawKern = kept.rawKerning.data();
  record.Kerning = kept.kerning.data();
}

LentImage::LentImage(const TPDFImage& record)
    : object_(ObjectRef::adopt(PluginNewInstance(imageClass.name))) {
  if (object_) imageRecord(object_.get()) = &record;
}

LentImage::~LentImage() {
  if (object_) imageRecord(object_.get()) = nullptr;
}

const TPDFImage* imageOf(HostObject* image) { return image ? imageRecord(image) : nullptr; }

ObjectRef makeTextRecordObject(const TTextRecordA& record) {
  return makeTextRecord(textRecordAClass, BuildHostString(record.Text, record.Length, kWindowsLatin1),
                        record.Length, record.Advance, 0);
}

ObjectRef makeTextRecordObject(const TTextRecordW& record) {
  return makeTextRecord(textRecordWClass, BuildHostStringUTF16({record.Text, record.Length}), record.Length,
                        record.Advance, record.Width);
}

ObjectRef makeExtGState2Object(const Vidudi::TPDFExtGState2& state) {
  ObjectRef object = ObjectRef::adopt(PluginNewInstance(extGState2Class.name));
  if (!object) return object;
  stateData(object.get()) = {
      .AlphaIsShape = state.AlphaIsShape,
      .AutoStrokeAdjust = state.AutoStrokeAdjust,
      .BlackGen = toScript<Integer>(state.BlackGen),
      .BlackGen2 = toScript<Integer>(state.BlackGen2),
      .BlendModeCount = state.BlendModeCount,
      .Halftone = toScript<Integer>(state.Halftone),
      .OverPrintFill = state.OverPrintFill,
      .OverPrintStroke = state.OverPrintStroke,
      .OverPrintMode = state.OverPrintMode,
      .RenderingIntent = state.RenderingIntent,
      .SoftMask = toScript<Integer>(state.SoftMask),
      .TextKnockout = state.TextKnockout,
      .FillAlpha = state.FillAlpha,
      .FlatnessTol = state.FlatnessTol,
      .SmoothnessTol = state.SmoothnessTol,
      .StrokeAlpha = state.StrokeAlpha,
      .blendModes = new std::vector<int32_t>(state.BlendModes, state.BlendModes + state.BlendModeCount),
  };
  return object;
}

}  // namespace plugin
