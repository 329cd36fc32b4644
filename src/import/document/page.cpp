#include "import/document/page.h"

#include <optional>
#include <string_view>
#include <unordered_map>
#include <utility>
#include <vector>

#include "content/canvas.h"
#include "content/enclose.h"
#include "content/imported_part.h"
#include "document/context.h"
#include "document/state/resources.h"
#include "import/document/raw_copy.h"
#include "import/document/shared_streams.h"
#include "import/file/keys.h"
#include "import/interactive/actions.h"
#include "import/interactive/annotations.h"
#include "import/resources/color_spaces.h"
#include "import/resources/graphics_states.h"
#include "import/resources/output_intents.h"
#include "import/resources/resources.h"
#include "import/resources/xobjects.h"
#include "objects/core/standard_names.h"

namespace Vidudi {
namespace {

using namespace DEDIRO;

// By TPageBoundary.
constexpr std::string_view kBoxKeys[] = {"/ArtBox", "/BleedBox", "/CropBox", "/TrimBox", "/MediaBox"};

constexpr std::pair<std::string_view, ResourceKind> kResourceKinds[] = {
    {"/ColorSpace", ResourceKind::ColorSpace},
    {"/ExtGState", ResourceKind::ExtGState},
    {"/Font", ResourceKind::Font},
    {"/Pattern", ResourceKind::Pattern},
    {"/Properties", ResourceKind::OCGroup},
    {"/Shading", ResourceKind::Shading},
    {"/XObject", ResourceKind::Image},
    {"/XObject", ResourceKind::Template},
};

void readUserUnit(const Value& value, CPDFPage& page) {
  constexpr double kLargestUnit = 75;
  const double unit = value.Real().value_or(1);
  page.userUnit = unit < 1 || unit > kLargestUnit ? 1 : unit;
}

// What only a page can have, also when its content goes to a template.
constexpr KeyRow<CPDFPage> kPageKeys[] = {
    {"/Dur", into<&CPDFPage::duration>},
    {"/Tabs", indexInto<&CPDFPage::tabOrder, kTabOrders>},
    {"/TemplateInstantiated", into<&CPDFPage::templateInstantiated>},
    {"/UserUnit", readUserUnit},
};

Dict dictOf(const TImportedPage& page) {
  if (!page.object) throw CDrvException(kObjectNumberTooLarge);
  if (!page.object.IsDict()) throw CDrvException(kBadDictionary);
  return page.object.AsDict();
}

int32_t rotationOf(const Dict& dict, const InheritedAttributes& inherited) {
  return dict["/Rotate"].Int().value_or(inherited.rotate);
}

void readBoxes(const Dict& dict, const InheritedAttributes& inherited, CPDFPage& canvas) {
  const std::optional<Box> mediaBox = dict["/MediaBox"].OrderedRect();
  if (!mediaBox && !(inherited.mediaBox && (*inherited.mediaBox)[2] - (*inherited.mediaBox)[0] >= 1)) {
    throw CDrvException(kNoMediaBox);
  }
  canvas.mediaBox = mediaBox ? *mediaBox : *inherited.mediaBox;
  canvas.cropBox = dict["/CropBox"].OrderedRect().value_or(inherited.cropBox.value_or(Box{}));
  for (const int32_t kind : {pbArtBox, pbBleedBox, pbTrimBox}) {
    if (const std::optional<Box> box = dict[kBoxKeys[kind]].OrderedRect()) canvas.SetBox(kind, *box);
  }
  canvas.ClipBoxesToMediaBox();
}

std::vector<Value> contentStreamsOf(const Value& contents) {
  if (!contents.IsArray())
    return contents || contents.IsMissingObject() ? std::vector{contents} : std::vector<Value>();
  std::vector<Value> streams;
  for (const Value& stream : contents.AsArray()) {
    if (stream.ObjectNumber() != 0) streams.push_back(stream);
  }
  return streams;
}

// A small file can name one large stream over and over. Without that, no file unpacks to more than this.
void checkContentTotal(const Import& importer) {
  constexpr uint64_t kForAnyFile = 1 << 30;
  constexpr uint64_t kBestDeflateRatio = 1032;
  if (importer.record.contentBytes > kForAnyFile + kBestDeflateRatio * importer.file.Contents().size()) {
    throw CDrvException(kDecompressFailed);
  }
}

bool isFlateAlone(const TFilterList& filters) {
  return filters.size() == 1 && filters[0].filter == dfFlateDecode &&
         (!filters[0].parms || filters[0].parms->predictor <= 1);
}

// The data of a content stream and, where it is a sound zlib stream, that one as well.
struct ContentData {
  Bytes plain;
  Bytes original;
};

ContentData decodeContent(Import& importer, const Value& stream) {
  checkContentTotal(importer);
  ContentData data;
  reportFailure(importer, [&] {
    if (stream.ObjectNumber() == 0) throw CDrvException(kBadReference);
    EncodedStream encoded = readEncodedStream(stream.AsDict());
    if (isFlateAlone(encoded.filters)) {
      encoded.data.resize(InflateIntact(encoded.data, data.plain));
      data.original = std::move(encoded.data);
    }
    if (data.original.empty()) data.plain = decodeStream(stream.AsDict());
  });
  importer.record.contentBytes += data.plain.size();
  return data;
}

// The streams of the page as one. It is enclosed in "q" and "Q" unless it begins with "q" by itself. Returns
// the zlib stream of a page that has a single one.
Bytes joinContents(Import& importer, const Value& contents, CStream& out) {
  constexpr std::string_view kSave = "q\n";
  constexpr std::string_view kRestore = "Q\n";
  std::optional<bool> isEnclosed;
  Bytes original;
  const size_t start = out.Contents().size();
  out.SetMemPos(out.GetMemSize());
  for (const Value& stream : contentStreamsOf(contents)) {
    auto [data, packed] = decodeContent(importer, stream);
    if (data.empty()) continue;
    original = isEnclosed ? Bytes() : std::move(packed);
    if (!isEnclosed) {
      isEnclosed = data[0] != 'q';
      throwIfFailed(
          out.Reserve(out.GetMemSize() + std::ssize(data) + std::ssize(kSave) + std::ssize(kRestore) + 1));
      if (*isEnclosed) out.Write(kSave);
    }
    // The line end keeps the last token, or a comment, apart from what follows.
    const uint8_t last = data[data.size() - 1];
    out.Write(data.data(), std::ssize(data) - (last == '\r' || last == '\n' || last == ' '));
    out.Write("\n");
  }
  // A stream of its own may stay as it is: it is closed when somebody draws behind it.
  if (original.empty()) throwIfFailed(closeFrom(out, start));
  if (isEnclosed == true) out.Write(kRestore);
  throwIfFailed(out.GetError());
  return original;
}

bool hasNameOf(const CPDFPage& canvas, const Dict& resources) {
  for (const auto& [key, kind] : kResourceKinds) {
    if (!canvas.Uses(kind)) continue;
    const Dict list = resources[key].AsDict();
    for (size_t i = 0; i < list.size(); ++i) {
      if (canvas.FindResourceByName(kind, list.KeyAt(i))) return true;
    }
  }
  return false;
}

constexpr uint64_t kSizeOfName = 256;  // with what the page keeps for it

// A content whose resources cannot be read is left out.
void readContent(Import& importer, const Value& resources, const Value& contents, CPDFPage& canvas) {
  PageContent& out = canvas.content;
  const size_t start = out.Contents().size();
  Bytes original = joinContents(importer, contents, out);
  const ContentNames names = namesIn(out.Contents().subspan(start));
  importer.record.contentBytes += kSizeOfName * names.size();
  const int32_t code = attempt([&] { readResources(importer, resources, names, canvas); });
  const bool isWanted = code >= 0 && !importer.Wants(ifEnumFonts);
  if (!isWanted) out.Truncate(static_cast<int64_t>(start));
  throwIfFailed(code);
  if (isWanted && start == 0) out.NoteOriginal(std::move(original));
  if (!canvas.writer) out.ReturnToOriginal();  // otherwise when the page is complete
}

// What the caller has drawn with must not colour the content that follows, nor the reverse.
void handOver(CContentWriter& writer, const PageContent& content) {
  writer.BeginOperators();
  if (content.Contents().size() > content.enclosedSize) writer.WriteInitialState();
  writer.ResetState();
}

// Where an earlier import has given the same names to other resources, or its plain colours another meaning,
// the content gets a template of its own. So it does behind something that was drawn since.
void addContent(Import& importer, const Value& resources, const Value& contents, CPDFPage& canvas) {
  CContentWriter* writer =
      &canvas == importer.context.doc.canvas ? importer.context.doc.contentWriter : nullptr;
  const bool meansOtherColors = canvas.fileIntent && (canvas.fileIntent != intentOfColors(importer) ||
                                                      !endsWithImport(importer.context.doc, canvas));
  if (writer && (meansOtherColors || hasNameOf(canvas, resources.AsDict()))) {
    CPDFPage& form = newTemplate(importer.context, shownBox(canvas.mediaBox));
    readContent(importer, resources, contents, form);
    if (canvas.fileIntent) {  // PDF/A refuses what restores more than it saves
      throwIfFailed(form.LoadContent());
      throwIfFailed(encloseFrom(form.content, 0));
    }
    return writer->PlaceTemplateOnPage({}, form);
  }
  if (writer) handOver(*writer, canvas.content);
  readContent(importer, resources, contents, canvas);
}

struct Separations : OfOneSet {
  struct Original {
    const CPDFSeparationInfo* firstPlate = nullptr;
    size_t plates = 0;
  };
  std::unordered_map<const void*, Original> byFirstPage;
};

// The plates of an original all list the same pages.
void joinOriginal(Import& importer, const Array& pages, CPDFSeparationInfo& info) {
  constexpr size_t kMostPlates = 100;  // as each of them lists all
  auto& [firstPlate, plates] = importer.State<Separations>().byFirstPage[pages[0].Identity()];
  if (plates++ % kMostPlates == 0) firstPlate = &info;
  info.original = firstPlate;
}

CPDFSeparationInfo* readSeparationInfo(Import& importer, const Value& value) {
  MapSlot<CPDFSeparationInfo> slot(importer, value);
  if (slot.Known()) return slot.Known();
  const Dict dict = value.AsDict();
  const Value colorant = dict["/DeviceColorant"];
  if (!dict["/Pages"].IsArray()) return nullptr;
  if (colorant.IsString()) throw CDrvException(kInvalidColorSpace);
  if (colorant.NameToken().size() <= 1) return nullptr;

  IPDFColorSpace* space = dict.Has("/CS") ? readColorSpace(importer, dict["/CS"]) : nullptr;
  auto& info = createIn<CPDFSeparationInfo>(importer.context.doc.resources->separationInfos);
  info.deviceColorant = colorant.Name();
  info.colorSpace = space;
  if (const Array pages = dict["/Pages"].AsArray(); !pages.empty()) joinOriginal(importer, pages, info);
  return slot.Keep(info);
}

// The objects of which a page has one. It keeps those that it has.
void readPageObjects(Import& importer, const Dict& dict, CPDFPage& page) {
  const auto take = [&](std::string_view key, auto*& object, auto read) {
    const Value value = dict[key];
    if (!object && value.IsDict()) reportFailure(importer, [&] { object = read(importer, value); });
  };
  if (importer.Wants(ifBoxColorInfo)) take("/BoxColorInfo", page.boxColorInfo, copyRawObject);
  const bool isPlaced = page.GetResType() == ResourceKind::Template;
  take("/Group", page.transparencyGroup, isPlaced ? readGroupOfPlacedPage : readTransparencyGroup);
  take("/Metadata", page.metadata, readMetadata);
  take("/SeparationInfo", page.separationInfo, readSeparationInfo);
  if (importer.Wants(ifThumbs)) take("/Thumb", page.thumbnail, readImage);
  if (importer.Wants(ifTransition)) take("/Trans", page.transition, copyRawObject);
}

}  // namespace

void readPage(Import& importer, const TImportedPage& page, CPDFPage& canvas) {
  const Dict dict = dictOf(page);
  CPDFPage& target = *importer.targetPage;
  readBoxes(dict, page.inherited, canvas);
  const int32_t rotation = rotationOf(dict, page.inherited) % 360;
  canvas.rotate = rotation % 90 == 0 ? rotation : 0;
  target.rotate = canvas.rotate;
  readKeys(dict, target, kPageKeys);
  canvas.userUnit = target.userUnit;
  dict["/StructParents"].Get(canvas.structParents);

  importer.pageResources = dict["/Resources"] ? dict["/Resources"] : page.inherited.resources;
  TImportFileRec& record = importer.record;
  const uint64_t before = record.contentBytes;
  if (!importer.Wants(ifNoContent)) addContent(importer, importer.pageResources, dict["/Contents"], canvas);
  if (record.pagesRead.insert(dict.Self().Identity()).second)
    record.pageBytes += record.contentBytes - before;
  readPageObjects(importer, dict, target);
  if (importer.Wants(ifPageActions))
    readAdditionalActions(importer, dict["/AA"], EventsOf::Page, target.actions);
  importPageAnnots(importer, dict);
}

const TImportedPage& pageByNumber(const CPDFFile& file, uint32_t pageNumber) {
  if (pageNumber == 0 || pageNumber > file.GetPageCount()) throw CDrvException(kNoSuchPage);
  return file.GetPage(pageNumber - 1);
}

Box getPageBBox(const CPDFFile& file, uint32_t pageNumber, int32_t boundary) {
  const TImportedPage& page = pageByNumber(file, pageNumber);
  const Dict dict = dictOf(page);
  if (boundary < pbArtBox || boundary > pbMediaBox) throw CDrvException(kNoSuchBox);
  if (const Value own = dict[kBoxKeys[boundary]]) {
    if (!own.Rect()) throw CDrvException(kReadFailed);
    return *own.Rect();
  }
  if (boundary == pbCropBox) return page.inherited.cropBox.value_or(Box{});
  return boundary == pbMediaBox ? page.inherited.mediaBox.value_or(Box{}) : Box{};
}

int32_t getPageOrientation(const CPDFFile& file, uint32_t pageNumber) {
  const TImportedPage& page = pageByNumber(file, pageNumber);
  return rotationOf(dictOf(page), page.inherited);
}

}  // namespace Vidudi
