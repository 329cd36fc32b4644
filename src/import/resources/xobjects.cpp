/*
 * Reads the external objects of an input: forms and PostScript become templates, images go to the
 * document's image list. The subtype decides on the reader, and each reader asks a MapSlot first,
 * so that an object used in many places is made once. Forms and images can lead back to
 * themselves, a form through its resources and an image through its masks or alternates, and the
 * slots stop that recursion. When only fonts are enumerated, images are skipped and forms lose
 * their content, but the names in it are still followed.
 */
#include "import/resources/xobjects.h"

#include <algorithm>
#include <cmath>
#include <memory>
#include <span>
#include <string_view>
#include <utility>

#include "content/canvas.h"
#include "foundation/syntax/scan.h"
#include "foundation/text/chars.h"
#include "import/document/shared_streams.h"
#include "import/interactive/layers.h"
#include "import/resources/color_spaces.h"
#include "import/resources/graphics_states.h"
#include "import/resources/required.h"
#include "import/resources/resources.h"

namespace Vidudi {
namespace {

using DEDIRO::throwIfFailed;

// Keeps the slots of PostScript apart from those of forms, as both hold a CPDFPage.
struct PostScriptRole {};

// Forms.

constexpr double kLargestCoordinate = 32767;  // that old readers know

// Counts digits before a decimal point only: 12345 is found, 1234.56789 and 0.12345 are not. Five
// digits are the fewest that can exceed 32767.
bool hasFiveDigitNumber(const DEDIRO::Bytes& content) {
  int32_t digits = 0;
  bool isFraction = false;
  for (const uint8_t c : std::span(content.data(), content.size())) {
    if (!DEDIRO::IsDigit(c)) {
      digits = 0;
      isFraction = c == '.';
    } else if (!isFraction && ++digits == 5) {
      return true;
    }
  }
  return false;
}

// Any "cm" counts, even inside a name or a string. A false hit merely favours keeping the box.
bool changesUnits(const DEDIRO::Bytes& content) {
  return DEDIRO::charsOf(content).find("cm") != std::string_view::npos;
}

// A huge box mostly stands for "no limit", and is cut back to what old readers know. But a form in small
// units, or far from its origin, really draws out there. PDF/A allows no such box.
Box limitedBox(const Import& importer, const Dict& form, Box box, const DEDIRO::Bytes& content) {
  if (std::ranges::all_of(box, [](double value) { return std::abs(value) <= kLargestCoordinate; }))
    return box;
  // At a scale of 0.1 a box 100000 wide covers just 10000 units outside the form, so it is kept,
  // even for PDF/A.
  const bool isShrunk = form["/Matrix"].Matrix().value_or(DEDIRO::Matrix()).scale() < 1;
  const bool mayReachFar = hasFiveDigitNumber(content) || changesUnits(content) ||
                           !form["/Resources"]["/XObject"].AsDict().empty();
  if (isShrunk || (mayReachFar && !importer.Wants(ifPrepareForPDFA))) return box;
  // The range is that of a signed 16-bit number: -100000 0 100000 500 becomes -32768 0 32767 500.
  for (double& value : box) value = std::clamp(value, -kLargestCoordinate - 1, kLargestCoordinate);
  return box;
}

CPDFPage& createTemplate(Import& importer, const Box& box, DEDIRO::Bytes content) {
  CPDFPage& form = newTemplate(importer.context, box);
  form.content.AttachBuffer(std::move(content));
  form.content.SetMemPos(form.content.GetMemSize());  // drawing on it goes on behind
  throwIfFailed(form.SwapOutContent());
  return form;
}

CPDFPage* readPostScript(Import& importer, const Value& value) {
  MapSlot<CPDFPage, PostScriptRole> slot(importer, value);
  if (slot.Known()) return slot.Known();
  // PostScript has no /BBox, so its template gets an empty box.
  CPDFPage& code = createTemplate(importer, {}, decodeStream(value.AsDict()));
  code.SetResType(DEDIRO::ResourceKind::PostScript);
  return slot.Keep(code);
}

// Images.

void readImageMask(Import& importer, const Value& mask, CPDFImage& image) {
  // /Mask is either an image or an array of colour ranges, which is why both are tried.
  if (mask.IsDict()) image.mask = readImage(importer, mask);
  image.colorKey = mask.Numbers<int32_t>();
}

void readAlternateImages(Import& importer, const Value& alternates, CPDFImage& image) {
  require(!alternates || alternates.IsArray(), kObjectNumberTooLarge);
  for (const Value& entry : alternates.AsArray()) {
    require(entry["/Image"].IsDict(), kImageReadError);
    CPDFImage* alternate = readImage(importer, entry["/Image"]);
    // An image that is still being read, such as one listed among its own alternates, comes back
    // as null and is left out.
    if (!alternate) continue;
    alternate->isDefaultForPrinting = entry["/DefaultForPrinting"].IsTrue();
    // readImage has already set the layer from the alternate's own /OC, which is overridden only
    // if this entry has one.
    if (auto* layer = readOptionalContent(importer, entry["/OC"])) alternate->optionalContent = layer;
    image.alternates.push_back(alternate);
  }
}

void readSamples(const Import& importer, const Dict& dict, CPDFImage& image) {
  const int32_t width = readCount(dict["/Width"], kImageReadError);
  const int32_t height = readCount(dict["/Height"], kImageReadError);
  // Image masks and JPEG 2000 data may leave out the depth; 0 then stands for "not given".
  const int32_t bits =
      dict.Has("/BitsPerComponent") ? readCount(dict["/BitsPerComponent"], kImageReadError) : 0;
  // The upper limit on the bits keeps the cast to 16 bits below from cutting off a larger number.
  require(width > 0 && height > 0 && bits <= UINT16_MAX, kImageReadError);
  image.SetImageSize(static_cast<uint32_t>(width), static_cast<uint32_t>(height),
                     static_cast<uint16_t>(bits));
  image.hasTransparentColor = dict["/ImageMask"].IsTrue();
  // PDF/A forbids interpolation, so the wish for it is dropped there.
  image.interpolate = dict["/Interpolate"].IsTrue() && !importer.Wants(ifPrepareForPDFA);
  image.intent = readRenderingIntent(dict["/Intent"]);
  readOptional(dict["/Decode"], image.decode, kObjectNumberTooLarge);
  readOptional(dict["/Matte"], image.matte, kObjectNumberTooLarge);
  readOptional(dict["/SMaskInData"], image.sMaskInData, kImageReadError);
  dict["/StructParent"].Get(image.structParent);
}

void readImageParts(Import& importer, const Dict& dict, CPDFImage& image) {
  const Value space = dict["/ColorSpace"];
  // A reference to a missing object tests as empty, but must not pass for an image without a
  // colour space. It is handed on to the reader.
  if (space || space.IsMissingObject()) image.colorSpace = readColorSpace(importer, space);
  readImageMask(importer, dict["/Mask"], image);
  if (dict["/SMask"].IsDict()) image.softMask = readImage(importer, dict["/SMask"]);
  readAlternateImages(importer, dict["/Alternates"], image);
  image.metadata = readMetadata(importer, dict["/Metadata"]);
  image.optionalContent = readOptionalContent(importer, dict["/OC"]);
  if (dict.Has("/OPI")) importer.file.Note(kFoundInImage);
}

}  // namespace

DEDIRO::CBaseResource* readXObject(Import& importer, const Value& value) {
  // Streams are always indirect objects in a PDF, so a direct value cannot be an external object.
  if (value.ObjectNumber() == 0) return nullptr;
  const Value subtype = value["/Subtype"];
  if (subtype.IsName("/Form")) return readFormXObject(importer, value);
  if (subtype.IsName("/Image")) return readImage(importer, value);
  return subtype.IsName("/PS") ? readPostScript(importer, value) : nullptr;
}

CPDFPage* readFormXObject(Import& importer, const Value& value, const Value& otherResources) {
  MapSlot<CPDFPage, FormRole> slot(importer, value);
  // A form met again while it is being read ends the recursion here.
  if (slot.Known() || slot.IsCycle()) return slot.Known();
  const Dict dict = value.AsDict();
  const auto box = dict["/BBox"].Rect();
  // A form without a usable /BBox is passed over instead of failing the import.
  if (!box) return nullptr;
  // Group and layer are read before the template is made, so an exception from them leaves no
  // half-filled template behind.
  auto* group = readTransparencyGroup(importer, dict["/Group"]);
  auto* layer = readOptionalContent(importer, dict["/OC"]);

  DEDIRO::Bytes content = dict.IsStream() ? decodeStream(dict) : DEDIRO::Bytes();
  // Has to precede the lines that empty or move the content, as the resources below are chosen by
  // these names.
  ContentNames names = namesIn(content);
  const Box limited = limitedBox(importer, dict, *box, content);
  if (importer.Wants(ifEnumFonts)) content = {};
  CPDFPage& form = createTemplate(importer, limited, std::move(content));
  dict["/Matrix"].Get(form.matrix);
  form.transparencyGroup = group;
  form.optionalContent = layer;
  form.metadata = readMetadata(importer, dict["/Metadata"]);
  dict["/LastModified"].Get(form.lastModified);
  dict["/StructParent"].Get(form.structParent);
  dict["/StructParents"].Get(form.structParents);

  // The form must be known to its slot before its resources are read, since these may name it
  // again.
  slot.Enter(form);
  const Value resources = dict["/Resources"];
  names = readResources(importer, resources, names, form);
  // Only names still open are looked up here. If the content names /F1 and /Im2 and the form's own
  // dictionary lists /F1, this call searches for /Im2 alone, along with whatever the contents
  // drawn so far left open.
  if (otherResources) names = readResources(importer, otherResources, names, form);
  // True only if the form has no dictionary of its own and nothing was found for it elsewhere
  // either.
  form.borrowsResources = !resources && !form.HasResources();
  leaveOpen(importer, form, std::move(names));
  form.SetInUse();
  return slot.Keep(form);
}

CPDFImage* readImage(Import& importer, const Value& value) {
  if (!value || importer.Wants(ifEnumFonts)) return nullptr;
  MapSlot<CPDFImage> slot(importer, value, kImageReadError);
  if (slot.Known() || slot.IsCycle()) return slot.Known();
  const Dict dict = requireDict(value, kImageReadError);
  // Data in another file is never fetched.
  require(!dict.Has("/F") && !dict.Has("/FFilter") && !dict.Has("/FDecodeParms"), kImageReadError);
  require(dict.IsStream() && dict.Has("/Length"), kImageReadError);

  Document& doc = importer.context.doc;
  auto image = std::make_unique<CPDFImage>(DEDIRO::ImageSettings(), doc.swapFile.get());
  readSamples(importer, dict, *image);
  readImageParts(importer, dict, *image);
  // The data is taken over together with its filters, so neither may be changed without the other.
  EncodedStream stream = passStream(importer, dict);
  require(stream.data.size() > 0, kImageReadError);
  image->SetImportedData(std::move(stream.data), std::move(stream.filters));
  // Added last, so that an image that fails on the way never enters the list.
  return slot.Keep(doc.images.list.AddImported(std::move(image)));
}

}  // namespace Vidudi
