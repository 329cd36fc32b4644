#include "import/resources/xobjects.h"

#include <algorithm>
#include <cmath>
#include <memory>
#include <utility>

#include "content/canvas.h"
#include "import/document/shared_streams.h"
#include "import/interactive/layers.h"
#include "import/resources/color_spaces.h"
#include "import/resources/graphics_states.h"
#include "import/resources/required.h"
#include "import/resources/resources.h"

namespace Vidudi {
namespace {

using DEDIRO::throwIfFailed;

struct PostScriptRole {};

// Forms.

// Old readers know no larger numbers. A form that its matrix makes smaller may well fill such a box.
Box limitedBox(Box box, const DEDIRO::Matrix& matrix) {
  constexpr double kLimit = 32767;
  const bool isTooLarge = std::ranges::any_of(box, [](double value) { return std::abs(value) > kLimit; });
  if (!isTooLarge || matrix.scale() < 1) return box;
  for (double& value : box) value = std::clamp(value, -kLimit - 1, kLimit);
  return box;
}

CPDFPage& createTemplate(Import& import, const Box& box, DEDIRO::Bytes content) {
  CPDFPage& form = newTemplate(import.context, box);
  form.content.AttachBuffer(std::move(content));
  form.content.SetMemPos(form.content.GetMemSize());  // drawing on it goes on behind
  throwIfFailed(form.SwapOutContent());
  return form;
}

DEDIRO::Bytes contentOf(const Import& import, const Dict& form) {
  return form.IsStream() && !import.Wants(ifEnumFonts) ? decodeStream(form) : DEDIRO::Bytes();
}

CPDFPage* readPostScript(Import& import, const Value& value) {
  MapSlot<CPDFPage, PostScriptRole> slot(import, value);
  if (slot.Known()) return slot.Known();
  CPDFPage& code = createTemplate(import, {}, decodeStream(value.AsDict()));
  code.SetResType(DEDIRO::ResourceKind::PostScript);
  return slot.Keep(code);
}

// Images.

void readImageMask(Import& import, const Value& mask, CPDFImage& image) {
  if (mask.IsDict()) image.mask = readImage(import, mask);
  image.colorKey = mask.Numbers<int32_t>();
}

void readAlternateImages(Import& import, const Value& alternates, CPDFImage& image) {
  require(!alternates || alternates.IsArray(), kObjectNumberTooLarge);
  for (const Value& entry : alternates.AsArray()) {
    require(entry["/Image"].IsDict(), kImageReadError);
    CPDFImage* alternate = readImage(import, entry["/Image"]);
    if (!alternate) continue;
    alternate->isDefaultForPrinting = entry["/DefaultForPrinting"].IsTrue();
    if (auto* layer = readOptionalContent(import, entry["/OC"])) alternate->optionalContent = layer;
    image.alternates.push_back(alternate);
  }
}

void readSamples(const Import& import, const Dict& dict, CPDFImage& image) {
  const int32_t width = readCount(dict["/Width"], kImageReadError);
  const int32_t height = readCount(dict["/Height"], kImageReadError);
  const int32_t bits =
      dict.Has("/BitsPerComponent") ? readCount(dict["/BitsPerComponent"], kImageReadError) : 0;
  require(width > 0 && height > 0 && bits <= UINT16_MAX, kImageReadError);
  image.SetImageSize(static_cast<uint32_t>(width), static_cast<uint32_t>(height),
                     static_cast<uint16_t>(bits));
  image.hasTransparentColor = dict["/ImageMask"].IsTrue();
  image.interpolate = dict["/Interpolate"].IsTrue() && !import.Wants(ifPrepareForPDFA);
  image.intent = readRenderingIntent(dict["/Intent"]);
  readOptional(dict["/Decode"], image.decode, kObjectNumberTooLarge);
  readOptional(dict["/Matte"], image.matte, kObjectNumberTooLarge);
  readOptional(dict["/SMaskInData"], image.sMaskInData, kImageReadError);
  dict["/StructParent"].Get(image.structParent);
}

void readImageParts(Import& import, const Dict& dict, CPDFImage& image) {
  const Value space = dict["/ColorSpace"];
  if (space || space.IsMissingObject()) image.colorSpace = readColorSpace(import, space);
  readImageMask(import, dict["/Mask"], image);
  if (dict["/SMask"].IsDict()) image.softMask = readImage(import, dict["/SMask"]);
  readAlternateImages(import, dict["/Alternates"], image);
  image.metadata = readMetadata(import, dict["/Metadata"]);
  image.optionalContent = readOptionalContent(import, dict["/OC"]);
  if (dict.Has("/OPI")) import.file.Note(kFoundInImage);
}

}  // namespace

DEDIRO::CBaseResource* readXObject(Import& import, const Value& value) {
  if (value.ObjectNumber() == 0) return nullptr;
  const Value subtype = value["/Subtype"];
  if (subtype.IsName("/Form")) return readFormXObject(import, value);
  if (subtype.IsName("/Image")) return readImage(import, value);
  return subtype.IsName("/PS") ? readPostScript(import, value) : nullptr;
}

CPDFPage* readFormXObject(Import& import, const Value& value) {
  MapSlot<CPDFPage, FormRole> slot(import, value);
  if (slot.Known() || slot.IsCycle()) return slot.Known();
  const Dict dict = value.AsDict();
  const auto box = dict["/BBox"].Rect();
  if (!box) return nullptr;
  const DEDIRO::Matrix matrix = dict["/Matrix"].Matrix().value_or(DEDIRO::Matrix());
  auto* group = readTransparencyGroup(import, dict["/Group"]);
  auto* layer = readOptionalContent(import, dict["/OC"]);

  CPDFPage& form = createTemplate(import, limitedBox(*box, matrix), contentOf(import, dict));
  form.matrix = matrix;
  form.transparencyGroup = group;
  form.optionalContent = layer;
  form.metadata = readMetadata(import, dict["/Metadata"]);
  dict["/LastModified"].Get(form.lastModified);
  dict["/StructParent"].Get(form.structParent);
  dict["/StructParents"].Get(form.structParents);

  slot.Enter(form);
  forgetOnFailure<FormRole>(import, value);
  const Value resources = dict["/Resources"];
  if (!resources) form.SetNoResources();
  readResources(import, resources, form);
  form.SetInUse();
  return slot.Keep(form);
}

CPDFImage* readImage(Import& import, const Value& value) {
  if (!value || import.Wants(ifEnumFonts)) return nullptr;
  MapSlot<CPDFImage> slot(import, value, kImageReadError);
  if (slot.Known() || slot.IsCycle()) return slot.Known();
  const Dict dict = requireDict(value, kImageReadError);
  // Data in another file is never fetched.
  require(!dict.Has("/F") && !dict.Has("/FFilter") && !dict.Has("/FDecodeParms"), kImageReadError);
  require(dict.IsStream() && dict.Has("/Length"), kImageReadError);

  Document& doc = import.context.doc;
  auto image = std::make_unique<CPDFImage>(DEDIRO::ImageSettings(), doc.swapFile.get());
  readSamples(import, dict, *image);
  readImageParts(import, dict, *image);
  EncodedStream stream = passStream(import, dict);
  require(stream.data.size() > 0, kImageReadError);
  image->SetImportedData(std::move(stream.data), std::move(stream.filters));
  return slot.Keep(doc.images.list.AddImported(std::move(image)));
}

}  // namespace Vidudi
