/*
 * Gives the script the text state, the images and the text records that the engine reads from a
 * page, in three ways. A stack object contains the record itself: stackOf lends it to the engine,
 * and keepStackText must follow the call to move the texts into the object. An image object holds
 * just a pointer, which LentImage sets and takes back. Text records and extended graphics states
 * are copied whole when their object is made.
 */
#include "plugin/classes/content_classes.h"

#include <span>
#include <string>
#include <utility>
#include <vector>

#include "plugin/classes/record_class.h"
#include "plugin/method_table.h"

namespace plugin {

using Vidudi::TPDFExtGState2;
using Vidudi::TPDFImage;
using Vidudi::TPDFStack;
using Vidudi::TTextRecordA;
using Vidudi::TTextRecordW;

namespace {

// ---- VidudiPDFStackVeva

// The engine works on the record. Between its calls, the record's pointers lead to these copies.
struct Stack : TPDFStack {
  // The record points into the strings and vectors below, and the records in the vectors point
  // into the strings. A copy of a Stack would therefore still point into the buffers of the first
  // one.
  static constexpr ClassDefinition& kClass = stackClass;
  std::string codes;
  std::u16string characters;
  std::vector<TTextRecordA> rawRecords;
  std::vector<TTextRecordW> records;
};

// An empty record where there is none.
template <typename Record>
Record kerningAt(const std::vector<Record>& records, intptr_t index) {
  // The record is returned by value, but its Text still leads into the strings of the Stack. Make
  // the host string from it before the engine or keepStackText touches the stack again.
  const Record* record = elementAt(records, index);
  return record ? *record : Record();
}
TTextRecordA rawAt(HostObject* stack, intptr_t index) {
  return kerningAt(dataOf<Stack>(stack).rawRecords, index);
}
TTextRecordW decodedAt(HostObject* stack, intptr_t index) {
  return kerningAt(dataOf<Stack>(stack).records, index);
}

HostString* stackText(HostObject* stack) {
  const std::string& codes = dataOf<Stack>(stack).codes;
  // The size is passed along, so zero bytes among the codes do not end the string. If the work
  // throws, raising reports it to the host and the result is null.
  return raising([&] { return BuildHostString(codes.data(), codes.size(), kBytes).release(); });
}

// The few fields with GET_SET are how a script steers the engine: they are written straight into
// the record that stackOf hands out. TextLen and KerningCount are those that keepStackText has
// set.
PropertyDefinition stackProperties[] = {
    GET(Stack, ctm, VidudiMatrixVeva),
    GET(Stack, tm, VidudiMatrixVeva),
    GET(Stack, x, Double),
    GET(Stack, y, Double),
    GET(Stack, FontSize, Double),
    GET(Stack, CharSP, Double),
    GET(Stack, WordSP, Double),
    GET(Stack, HScale, Double),
    GET(Stack, TextRise, Double),
    GET(Stack, Leading, Double),
    GET(Stack, LineWidth, Double),
    GET(Stack, DrawMode, Integer),
    GET(Stack, FillCS, Integer),
    GET(Stack, StrokeCS, Integer),
    GET(Stack, FillColor, Integer),
    GET(Stack, StrokeColor, Integer),
    GET(Stack, CIDFont, Boolean),
    GET(Stack, TextLen, Integer),
    GET(Stack, IFont, Integer),
    GET(Stack, KerningCount, Integer),
    GET(Stack, Embedded, Boolean),
    GET(Stack, TextWidth, Double),
    GET(Stack, SpaceWidth, Double),
    GET_SET(Stack, ConvColors, Boolean),
    GET_SET(Stack, DestSpace, Integer),
    GET_SET(Stack, DeleteKerningAt, Integer),
    READ_ONLY("Text", "String", &stackText),
    GET_SET(Stack, FontFlags, Integer),
};

// The Raw functions give the bytes as the page has them, the others the UTF-16 text; both tables
// have KerningCount entries. The numeric lambdas spell out their result type, since a deduced one
// would follow the field of the record and could differ from what the declaration promises.
MethodDefinition stackMethods[] = {
    FUNCTION("RawKernAdvance(index as integer) as double",
             [](HostObject* stack, intptr_t index) -> double { return rawAt(stack, index).Advance; }),
    FUNCTION("RawKernText(index as integer) as string",
             [](HostObject* stack, intptr_t index) {
               const TTextRecordA record = rawAt(stack, index);
               return BuildHostString(record.Text, record.Length, kBytes).release();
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
void keepRecords(std::span<const Record> given, std::vector<Record>& records, Text& text) {
  // All texts are joined before a pointer is set, because a growing string may move its buffer and
  // leave earlier pointers behind.
  for (const Record& record : given) text.append(record.Text, record.Length);
  records.assign(given.begin(), given.end());
  size_t start = 0;
  // The exchange yields the old start and stores the next one. Lengths 3, 2 and 4 put the texts at
  // 0, 3 and 5.
  for (Record& record : records) record.Text = text.data() + std::exchange(start, start + record.Length);
}

// ---- VidudiImageVeva

using Image = const TPDFImage;

// Returns the slot itself and not its value, so that LentImage can write to it.
Image*& imageRecord(HostObject* object) { return instanceData<Image*>(object, imageClass); }

}  // namespace

// Stands outside the unnamed namespace, as a specialization must be in a namespace that encloses
// its template, and before the image tables, as it must be declared before its first use. Raising
// the exception does not leave the function, so callers still get null and have to test for it.
template <>
Image* recordOf<Image>(HostObject* object) {
  if (!imageRecord(object)) RaiseNilObjectException("Handle is nil.");
  return imageRecord(object);
}

namespace {

PropertyDefinition imageProperties[] = {
    GET(Image, MetadataSize, Integer),
    GET(Image, NumComponents, Integer),
    GET(Image, JBIG2GlobalsSize, Integer),
    GET(Image, BitsPerPixel, Integer),
    GET(Image, SMaskInData, Integer),
    GET(Image, ColorCount, Integer),
    GET(Image, Width, Integer),
    GET(Image, Height, Integer),
    GET(Image, ScanLineLength, Integer),
    GET(Image, BufSize, Integer),
    GET(Image, Filter, Integer),
    GET(Image, OrgFilter, Integer),
    GET(Image, Intent, Integer),
    GET(Image, ColorSpace, Integer),
    GET(Image, MinIsWhite, Boolean),
    GET(Image, InlineImage, Boolean),
    GET(Image, Interpolate, Boolean),
    GET(Image, Transparent, Boolean),
    GET(Image, ResolutionX, Single),
    GET(Image, ResolutionY, Single),
};

// Both functions read the buffer through the lent record, so they work only while its event lasts.
MethodDefinition imageMethods[] = {
    FUNCTION("BufferString as string",
             [](HostObject* object) {
               Image* image = recordOf<Image>(object);
               return image ? BuildHostString(image->Buffer, image->BufSize, kBytes).release() : nullptr;
             }),
    FUNCTION("BufferMemory as memoryblock",
             [](HostObject* object) {
               Image* image = recordOf<Image>(object);
               return image ? BytesToMemoryBlock({image->Buffer, image->BufSize}).release() : nullptr;
             }),
};

// ---- VidudiTextRecordAVeva and VidudiTextRecordWVeva

struct TextRecordA : TTextRecordA {
  static constexpr ClassDefinition& kClass = textRecordAClass;
  // Length comes from the base and is a field of its own: when the script writes Text, Length
  // stays as it was.
  StringRef Text = BuildHostString(TTextRecordA::Text, Length, kWindowsLatin1);
};

struct TextRecordW : TTextRecordW {
  static constexpr ClassDefinition& kClass = textRecordWClass;
  StringRef Text = BuildHostStringUTF16({TTextRecordW::Text, Length});
};

PropertyDefinition textRecordAProperties[] = {
    GET_SET(TextRecordA, Length, Integer),
    GET_SET(TextRecordA, Text, String),
    GET(TextRecordA, Advance, Single),
};
PropertyDefinition textRecordWProperties[] = {
    GET_SET(TextRecordW, Length, Integer),
    GET_SET(TextRecordW, Text, String),
    GET(TextRecordW, Advance, Single),
    GET(TextRecordW, Width, Single),
};

// ---- VidudiExtGState2Veva

struct ExtGState2 : TPDFExtGState2 {
  static constexpr ClassDefinition& kClass = extGState2Class;
  std::vector<int32_t> BlendModes = copyOf(TPDFExtGState2::BlendModes, BlendModeCount);
};

// The script can write the count, so the table has the last word.
intptr_t blendModeAt(HostObject* object, intptr_t index) {
  const ExtGState2& state = dataOf<ExtGState2>(object);
  // Both limits count. With 2 modes in the table and a written count of 5, index 3 passes the
  // count but not the table and gives 0; with a count of 1, index 1 gives 0 although the table has
  // it. The signed size keeps the comparison with index signed.
  const bool isInside = index >= 0 && index < state.BlendModeCount && index < std::ssize(state.BlendModes);
  return isInside ? state.BlendModes[static_cast<size_t>(index)] : 0;
}

PropertyDefinition extGState2Properties[] = {
    GET_SET(ExtGState2, AlphaIsShape, Integer),   GET_SET(ExtGState2, AutoStrokeAdjust, Integer),
    GET_SET(ExtGState2, BlackGen, Integer),       GET_SET(ExtGState2, BlackGen2, Integer),
    GET_SET(ExtGState2, BlendModeCount, Integer), GET_SET(ExtGState2, FillAlpha, Single),
    GET_SET(ExtGState2, FlatnessTol, Single),     GET_SET(ExtGState2, Halftone, Integer),
    GET_SET(ExtGState2, OverPrintFill, Integer),  GET_SET(ExtGState2, OverPrintStroke, Integer),
    GET_SET(ExtGState2, OverPrintMode, Integer),  GET_SET(ExtGState2, RenderingIntent, Integer),
    GET_SET(ExtGState2, SmoothnessTol, Single),   GET_SET(ExtGState2, SoftMask, Integer),
    GET_SET(ExtGState2, StrokeAlpha, Single),     GET_SET(ExtGState2, TextKnockout, Integer),
};
MethodDefinition extGState2Methods[] = {FUNCTION("BlendMode(index as integer) as integer", &blendModeAt)};

}  // namespace

ClassDefinition stackClass = recordClass<Stack>("VidudiPDFStackVeva", stackProperties, stackMethods);
// Written out by hand, because the instance data is a bare pointer and not a struct made from a
// record.
ClassDefinition imageClass = {.name = "VidudiImageVeva",
                              .dataSize = sizeof(Image*),
                              .properties = imageProperties,
                              .methods = imageMethods};
ClassDefinition textRecordAClass = recordClass<TextRecordA>("VidudiTextRecordAVeva", textRecordAProperties);
ClassDefinition textRecordWClass = recordClass<TextRecordW>("VidudiTextRecordWVeva", textRecordWProperties);
ClassDefinition extGState2Class =
    recordClass<ExtGState2>("VidudiExtGState2Veva", extGState2Properties, extGState2Methods);

// Points into the object's own data, so it is valid only as long as the object lives.
TPDFStack* stackOf(HostObject* stack) { return stack ? &dataOf<Stack>(stack) : nullptr; }

void keepStackText(HostObject* object, bool isFilled) {
  Stack& stack = dataOf<Stack>(object);
  if (stack.Text == stack.codes.data()) return;  // the engine has left the text alone

  // Should memory run out, the record must not be left pointing into the engine.
  const size_t count = isFilled ? stack.KerningCount : 0;
  // The count is read above, before it is cleared here. With both lengths at 0, a copy that fails
  // below leaves a record that claims no text and no kerning, whatever its pointers say.
  stack.TextLen = stack.KerningCount = 0;
  stack.rawRecords.clear();
  stack.records.clear();
  stack.codes.clear();
  stack.characters.clear();
  keepRecords({stack.RawKern, count}, stack.rawRecords, stack.codes);
  keepRecords({stack.Kerning, count}, stack.records, stack.characters);
  // The pointers change only after both copies have succeeded. This one also makes the test at the
  // top hold until the engine sets a new text.
  stack.Text = stack.codes.data();
  // The text is what the raw records add up to: lengths 3 and 2 give 5.
  stack.TextLen = static_cast<uint32_t>(stack.codes.size());
  stack.RawKern = stack.rawRecords.data();
  stack.Kerning = stack.records.data();
  stack.KerningCount = static_cast<uint32_t>(count);
}

LentImage::LentImage(const TPDFImage& record) : object_(newObject(imageClass)) {
  // Only the address is stored, so the record must outlive this LentImage.
  if (object_) imageRecord(object_.get()) = &record;
}

LentImage::~LentImage() {
  // The body runs before object_ lets go of its reference, so the object still exists here. A
  // script that kept it then finds null in the slot.
  if (object_) imageRecord(object_.get()) = nullptr;
}

// Raises nothing for a lost record, unlike recordOf; the caller has to test for null.
const TPDFImage* imageOf(HostObject* image) { return image ? imageRecord(image) : nullptr; }

ObjectRef makeTextRecordObject(const TTextRecordA& record) { return makeObject(TextRecordA{record}); }
ObjectRef makeTextRecordObject(const TTextRecordW& record) { return makeObject(TextRecordW{record}); }
ObjectRef makeExtGState2Object(const TPDFExtGState2& state) { return makeObject(ExtGState2{state}); }

}  // namespace plugin
