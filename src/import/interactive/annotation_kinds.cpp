/*
 * Turns the dictionary of an input annotation into an object of the class for its /Subtype, with
 * the entries that are peculiar to that kind. One table, searched by subtype, gives both the
 * import flag that has to be asked for and the function that builds the object; a subtype without
 * a row goes to a reader for unknown kinds. That function makes the object without a handle, lets
 * the matching `read` overload fill it, and drops it when the overload returns false. Some rows
 * hold no function, so a caller has to ask isWantedAnnot first and must take widgets elsewhere.
 */
#include "import/interactive/annotation_kinds.h"

#include <algorithm>
#include <optional>
#include <string_view>
#include <vector>

#include "import/document/destinations.h"
#include "import/file/keys.h"
#include "import/file/streams.h"
#include "import/interactive/actions.h"
#include "import/interactive/artwork3d.h"
#include "import/interactive/default_appearance.h"
#include "import/interactive/files.h"
#include "import/interactive/look.h"
#include "objects/annotation/annotation_3d.h"
#include "objects/annotation/annotation_markup.h"
#include "objects/core/standard_names.h"

namespace Vidudi {
namespace {

// /I counts only beside the style /C. An intensity outside 0 to 2 becomes 0, not the nearest
// bound: 2 stays 2, while 2.5 and -1 both give 0.
TBorderEffect readBorderEffect(const Value& value) {
  constexpr double kLargestIntensity = 2;
  if (!value["/S"].IsName("/C")) return {};
  const double intensity = value["/I"].Real().value_or(0);
  return {.style = 1, .intensity = intensity < 0 || intensity > kLargestIntensity ? 0 : intensity};
}

RectDifferences readDifferences(const Import& importer, const Dict& dict) {
  return readAnnotRect(importer, dict["/RD"]).value_or(RectDifferences{});
}

// Each reader tells whether the annotation has all that it needs.

bool read(Import& importer, const Dict& dict, CPDFLinkAnnot& link) {
  // A missing /Rect is let through, and readCommonKeys then gives the link an empty box. A /Rect
  // that is there but is no rectangle costs the link.
  if (dict.Has("/Rect") && !dict["/Rect"].Rect()) return false;
  // Null may mean that there was no /A or that its kind is left out. The return below tells the
  // two apart by asking for /A itself.
  link.action = readAction(importer, dict["/A"]);
  link.uriAction = readAction(importer, dict["/PA"]);
  // A link without a destination leads nowhere, not to the first page.
  link.dest = readDest(importer, dict["/Dest"]).value_or(CPDFDestination{.page = CPDFDestination::kLostPage});
  // One whose action is left out stays only for its frame.
  return link.action || !link.dest->IsLost() || !dict.Has("/A") || readBorder(importer, dict).width > 0;
}

bool read(Import& importer, const Dict& dict, CPDFCaretAnnot& caret) {
  caret.rectDiff = readDifferences(importer, dict);
  caret.paragraph = dict["/Sy"].IsName("/P");
  return true;
}

bool read(Import& importer, const Dict& dict, CPDFCircleAnnot& shape) {
  shape.backColor = readAnnotColor(dict["/IC"]);
  shape.borderEffect = readBorderEffect(dict["/BE"]);
  shape.rectDiff = readDifferences(importer, dict);
  return true;
}

// Serves polygons and polylines alike. An empty /Vertices is accepted; only a value that is no
// array makes the annotation fail.
bool read(Import& importer, const Dict& dict, CPDFPolyLAnnot& polygon) {
  polygon.backColor = readAnnotColor(dict["/IC"]);
  polygon.borderEffect = readBorderEffect(dict["/BE"]);
  polygon.vertices = readPoints(importer, dict["/Vertices"]);
  return dict["/Vertices"].IsArray();
}

bool read(Import& importer, const Dict& dict, CPDFLineAnnot& line) {
  // /L holds the two end points as four numbers, so the reader for rectangles can take it. Without
  // them there is no line to draw.
  const std::optional<Box> ends = readAnnotRect(importer, dict["/L"]);
  if (!ends) return false;
  line.line = *ends;
  const Array styles = dict["/LE"].AsArray();
  line.startStyle = styles[0].Name();
  line.endStyle = styles[1].Name();
  line.backColor = readAnnotColor(dict["/IC"]);
  return true;
}

bool read(Import& importer, const Dict& dict, CPDFHighlightAnnot& mark) {
  constexpr size_t kNumbersOfQuad = 8;
  mark.quadPoints = readPoints(importer, dict["/QuadPoints"]);
  // The integer division cuts off an unfinished quadrilateral: 20 numbers give 20 / 8 * 8 = 16,
  // which is two whole ones. Fewer than 8 leave nothing, and the annotation is refused.
  mark.quadPoints.resize(mark.quadPoints.size() / kNumbersOfQuad * kNumbersOfQuad);
  return !mark.quadPoints.empty();
}

bool read(Import& importer, const Dict& dict, CPDFInkAnnot& ink) {
  for (const Value& stroke : dict["/InkList"].AsArray()) {
    // The first entry that is no array ends the list. The strokes before it stay, those after it
    // are lost, and the annotation itself is kept.
    if (!stroke.IsArray()) break;
    ink.strokes.push_back(readPoints(importer, stroke));
  }
  return dict["/InkList"].IsArray();
}

bool read(Import& importer, const Dict& dict, CPDFFreeTextAnnot& text) {
  text.borderEffect = readBorderEffect(dict["/BE"]);
  text.rectDiff = readDifferences(importer, dict);
  // A /Q that is missing or lies beyond taRight leaves the alignment as the constructor set it.
  if (const auto align = dict["/Q"].UInt(); align && *align <= taRight)
    text.align = static_cast<int32_t>(*align);
  readFreeTextDA(importer, dict["/DA"], text);
  return true;
}

bool read(Import& importer, const Dict& dict, CPDFFileAttachAnnot& attachment) {
  if (!dict.Has("/FS")) return false;
  attachment.fileSpec = readFileSpec(importer, dict["/FS"]);
  indexInto<&CPDFFileAttachAnnot::icon, kFileIcons>(dict["/Name"], attachment);
  return true;
}

// These are looked up in the dictionary of the sound stream, not in that of the annotation.
constexpr KeyRow<CPDFSoundStream> kSoundKeys[] = {
    {"/B", into<&CPDFSoundStream::bits>},         {"/C", into<&CPDFSoundStream::channels>},
    {"/CO", into<&CPDFSoundStream::compression>}, {"/E", into<&CPDFSoundStream::encoding>},
    {"/R", into<&CPDFSoundStream::rate>},
};

bool read(Import&, const Dict& dict, CPDFSoundAnnot& annotation) {
  Dict sound = dict["/Sound"].AsDict();
  // Where /Sound leads to something other than a stream, its own /Sound is tried, one level down
  // and no deeper.
  if (!sound.IsStream()) sound = sound["/Sound"].AsDict();
  if (!sound.IsStream() || !sound.Has("/R")) return false;
  readKeys(sound, annotation.sound, kSoundKeys);
  annotation.sound.AttachBuffer(decodeStream(sound));
  annotation.icon = dict["/Name"].Name();
  // Data that decode to nothing cost the annotation, just as a missing stream does.
  return annotation.sound.GetMemSize() > 0;
}

bool read(Import&, const Dict& dict, CPDFStampAnnot& stamp) {
  const Value name = dict["/Name"];
  // A stamp without a name is valid and keeps the type it was constructed with.
  if (!name) return true;
  const bool hasOldSpelling = name.IsName("/TopSecred");
  // A name that is not in kStampNames gives a negative index. The stamp then becomes a
  // user-defined one below and carries the name itself, so the name is not lost.
  stamp.stampType = hasOldSpelling ? rsTopSecred : name.NameIndex(kStampNames);
  if (stamp.stampType >= 0) return true;
  stamp.stampType = rsUserDefined;
  stamp.stampName = name.Name();
  return true;
}

bool read(Import&, const Dict& dict, CPDFTextAnnot& note) {
  indexInto<&CPDFTextAnnot::icon, kNoteIcons>(dict["/Name"], note);
  note.stateModel = dict["/StateModel"].Text();
  // A state has a meaning only within its model, so /State is ignored when /StateModel is missing
  // or empty.
  if (!note.stateModel.empty()) note.state = dict["/State"].Text();
  return true;
}

constexpr KeyRow<TFixedPrint> kFixedPrintKeys[] = {
    {"/H", into<&TFixedPrint::horizontal>},
    {"/Matrix", into<&TFixedPrint::matrix>},
    {"/V", into<&TFixedPrint::vertical>},
};

bool read(Import&, const Dict& dict, CPDFWatermarkAnnot& watermark) {
  if (const Dict fixed = dict["/FixedPrint"].AsDict()) {
    // The optional needs an object before readKeys can write into it. Without /FixedPrint it stays
    // unset, which differs from one that holds defaults.
    watermark.fixedPrint = TFixedPrint();
    readKeys(fixed, *watermark.fixedPrint, kFixedPrintKeys);
  }
  return true;
}

bool read(Import& importer, const Dict& dict, CPDF3DAnnot& annotation) {
  // read3DArtwork throws when the model is damaged. `attempt` turns that into a number other than
  // 0, so such an annotation is refused like one that lacks an entry.
  return attempt([&] { read3DArtwork(importer, dict, annotation); }) == 0;
}

bool read(Import&, const Dict& dict, CPDFUnknownAnnot& annotation) {
  annotation.subtype = dict["/Subtype"].Name();
  return !annotation.subtype.empty();
}

// `type` is given for the classes that serve several kinds.
template <class Annotation, int32_t... type>
std::unique_ptr<CPDFBaseAnnot> make(Import& importer, const Dict& dict) {
  // The pack is empty or holds one kind: make<CPDFCircleAnnot, atSquare> constructs with
  // (atSquare, kNoHandleYet), make<CPDFInkAnnot> with (kNoHandleYet) alone. The real handle is
  // given later, by addToPage.
  auto annotation = std::make_unique<Annotation>(type..., kNoHandleYet);
  // The static type of the annotation picks the overload. It has to be declared above this
  // template, because the lookup at instantiation does not reach into an unnamed namespace.
  if (!read(importer, dict, *annotation)) return nullptr;
  return annotation;
}

// Of these only the picture on the page is kept.
std::unique_ptr<CPDFBaseAnnot> makePicture(Import& importer, const Dict& dict) {
  // Without a normal appearance nothing would be left to keep, so the annotation is refused.
  return dict["/AP"]["/N"] ? make<CPDFUnknownAnnot>(importer, dict) : nullptr;
}

// How a kind is read. What else holds for it stands in objects/annotation/kinds.cpp.
struct AnnotReader {
  std::string_view subtype;
  uint32_t flag;  // 0: left out
  std::unique_ptr<CPDFBaseAnnot> (*read)(Import&, const Dict&);
};

// The rows with flag 0 are needed. Without its row a /Movie or /Redact would match nothing, fall
// to kUnknownReader and be imported as an unknown annotation.
constexpr AnnotReader kReaders[] = {
    {"/Link", ifLink, make<CPDFLinkAnnot, atPageLink>},
    {"/3D", if3DAnnot, make<CPDF3DAnnot>},
    {"/Caret", ifOtherAnnots, make<CPDFCaretAnnot>},
    {"/Circle", ifOtherAnnots, make<CPDFCircleAnnot, atCircle>},
    {"/FileAttachment", ifOtherAnnots, make<CPDFFileAttachAnnot>},
    {"/FreeText", ifFreeText, make<CPDFFreeTextAnnot>},
    {"/Highlight", ifOtherAnnots, make<CPDFHighlightAnnot, atHighlight>},
    {"/Ink", ifOtherAnnots, make<CPDFInkAnnot>},
    {"/Line", ifOtherAnnots, make<CPDFLineAnnot>},
    {"/Movie", 0, nullptr},
    {"/Polygon", ifOtherAnnots, make<CPDFPolyLAnnot, atPolygon>},
    {"/PolyLine", ifOtherAnnots, make<CPDFPolyLAnnot, atPolyLine>},
    {"/Popup", 0, nullptr},  // comes with its parent
    {"/PrinterMark", ifOtherAnnots, makePicture},
    {"/Redact", 0, nullptr},
    {"/RichMedia", 0, nullptr},
    {"/Screen", ifOtherAnnots, makePicture},
    {"/Sound", ifOtherAnnots, make<CPDFSoundAnnot>},
    {"/Square", ifOtherAnnots, make<CPDFCircleAnnot, atSquare>},
    {"/Squiggly", ifOtherAnnots, make<CPDFHighlightAnnot, atSquiggly>},
    {"/Stamp", ifStamp, make<CPDFStampAnnot>},
    {"/StrikeOut", ifOtherAnnots, make<CPDFHighlightAnnot, atStrikeOut>},
    {"/Text", ifTextAnnot, make<CPDFTextAnnot>},
    {"/TrapNet", 0, nullptr},
    {"/Underline", ifOtherAnnots, make<CPDFHighlightAnnot, atUnderline>},
    {"/Watermark", ifOtherAnnots, make<CPDFWatermarkAnnot>},
    {"/Widget", ifFormFields, nullptr},  // fields.cpp reads it
};
// Stands outside the table, so it is reached only when no row matches, and it is subject to the
// flag for other annotations.
constexpr AnnotReader kUnknownReader = {{}, ifOtherAnnots, make<CPDFUnknownAnnot>};

const AnnotReader& readerOf(const Dict& dict) {
  const Value subtype = dict["/Subtype"];
  const auto* row = std::ranges::find_if(
      kReaders, [&](const AnnotReader& reader) { return subtype.IsName(reader.subtype); });
  return row == std::end(kReaders) ? kUnknownReader : *row;
}

}  // namespace

bool isWantedAnnot(const Import& importer, const Dict& dict) { return importer.Wants(readerOf(dict).flag); }

std::unique_ptr<CPDFBaseAnnot> readAnnotKind(Import& importer, const Dict& dict) {
  return readerOf(dict).read(importer, dict);
}

uint32_t readAnnotColor(const Value& value) {
  const std::optional<DeviceColor> color = value.Color();
  if (!color) return NO_COLOR;
  // An RGB colour is packed already. For gray and CMYK, `packed` belongs to their own space, so
  // the components are packed again as esDeviceRGB.
  return color->space == esDeviceRGB ? color->packed : DEDIRO::PackColor(value.Numbers(), esDeviceRGB);
}

}  // namespace Vidudi
