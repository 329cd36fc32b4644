/*
 * Makes the images, patterns, shadings and opacity states for the playback, and looks for an image
 * or pattern in the document before it makes a new one. A bitmap brush goes from BitmapPattern
 * through tile and Image to imageOf, which loads the pixels; tile then draws the image into a
 * pattern cell. Images that have to be made are paid from pixelBytesLeft_, and spend throws
 * kTooEntangled when that is used up. Hatches and cells are remembered with the document, brushes_
 * only with this object.
 */
#include "metafile/playback/resources.h"

#include <algorithm>
#include <cmath>
#include <memory>
#include <vector>

#include "content/color/patterns.h"
#include "content/color/shadings.h"
#include "content/draw/ext_gstate.h"
#include "content/image/insert.h"
#include "document/context.h"
#include "document/state/resources.h"
#include "metafile/state.h"
#include "objects/page/pattern.h"

namespace Vidudi::emf {

using DEDIRO::CBaseResource;

namespace {

constexpr double kLargestCell = 14400;  // as large as a page can be

// What all pictures and brushes of a metafile may take, unpacked.
constexpr int64_t kFreePixelBytes = 512 << 20;
constexpr int64_t kPixelBytesPerByte = 512;  // of the records; a scan that is nearly white has 150 and more
constexpr uint64_t kBestPacking = 1024;      // a damaged size that claims more costs nothing
constexpr uint64_t kCostOfStored = 16;  // pixels go when they are packed; what is packed already may stay

// Two bitmaps with the same key share one image, so each field that changes the pixels has to be
// in here. Width and height are left out because imageOf hands the size to the search separately.
ImageList::Key keyOf(const TEMFImage& image) {
  const DEDIRO::TEMFBitmap& r = image.record;
  const DEDIRO::TCropRect crop = image.crop.value_or(DEDIRO::TCropRect());
  return ImageKey(crop.x1, crop.y1, crop.x2, crop.y2, r.kind, r.rasterOperation, r.stretchMode, r.flipsRows,
                  r.isTopDown, r.isTransparent, r.transparentColor, r.colorOne, r.colorZero, r.palette,
                  image.dib.info, image.dib.bits);
}

}  // namespace

// Records of 1 MiB add another 512 MiB to the free 512 MiB.
Resources::Resources(Context& context, size_t recordBytes)
    : context_(context),
      pixelBytesLeft_(kFreePixelBytes + kPixelBytesPerByte * static_cast<int64_t>(recordBytes)) {}

// A few bytes can stand for a blank sheet, and one brush can be selected with any number of colours.
void Resources::spend(uint64_t pixelBytes) {
  pixelBytesLeft_ -= static_cast<int64_t>(pixelBytes);
  if (pixelBytesLeft_ < 0) throw DEDIRO::CDrvException(kTooEntangled);
}

// Finds the image in the document's list, or makes it.
CPDFImage& Resources::imageOf(const TEMFImage& source, CPDFImage* mask) {
  Document& doc = context_.doc;
  const int32_t colorKind = ColorKind();
  DEDIRO::TEMFBitmap record = source.record;
  DEDIRO::ImageSettings settings = imageSettingsOf(context_, colorKind);
  // With a mask, the mask alone decides what shows, and the transparent colour is not used.
  settings.useTransparency = record.isTransparent && !mask;
  settings.transparentColor = record.transparentColor;
  // A mask and a transparent colour have to stay exactly what they are.
  const bool isExact = settings.useTransparency || record.kind == DEDIRO::bkMask;
  // Lossy compression would shift colours, so that pixels no longer match the transparent colour
  // or a mask gets grey edges. Flate keeps them as they are.
  if (isExact && ReadDIBFormat(source.dib).bitsPerPixel != 1) settings.compression = cfFlate;

  const DEDIRO::PlacedSize size{record.width, record.height,
                                static_cast<double>(context_.settings.images.resolution)};
  // Built after the compression has been settled, so that the key describes the image as it will
  // be stored. The mask is part of it: the same bitmap with another mask is another image.
  const ImageList::Key key = ImageKey(keyOf(source), mask, colorKind, settings.compression,
                                      settings.jpegQuality, settings.defBitsPerPixel, settings.allowResample);
  // Returns before anything is spent, so a bitmap that is repeated at a size the list accepts
  // costs nothing.
  if (CPDFImage* known = doc.images.list.FindSource(key, size)) return *known;

  std::vector<uint8_t> room;
  record.bitmap = source.dib.Joined(room);
  const uint64_t stored = record.bitmap.size(), claimed = UnpackedSizeOf(record.bitmap);
  // 1,000 stored bytes that claim 10,000,000 are charged 1,024,000 here, plus 16,000 for the
  // stored bytes, before any pixel is unpacked.
  const uint64_t held = std::min(claimed, kBestPacking * stored);
  spend(held + kCostOfStored * stored);
  auto image = std::make_unique<CPDFImage>(settings, doc.swapFile.get(), &doc.images.store);
  image->CreateResName("IM", context_.names);
  image->LoadFromDIBRecord(record, size.resolution, colorKind, source.crop ? &*source.crop : nullptr);
  const DEDIRO::TImageBuffer& scaled = image->buffer;  // a narrow picture may have grown
  // The rest of the claim is paid only now. If loading throws, this line is not reached, and a
  // false size has cost no more than the part above.
  spend(claimed - held + DEDIRO::pixelBytes(scaled.width, scaled.height, scaled.bitsPerPixel));
  if (mask) mask->SetMaskOf(*image);
  return *doc.images.list.Find(
      doc.images.list.Add(ImageKey(key, size.width, size.height), key, std::move(image)));
}

int32_t Resources::ColorKind() const { return context_.doc.gState.fillColor.kind; }

TEMFOutput::BlackAndWhite Resources::BlackAndWhite() const {
  return context_.doc.gState.flags & gfNativeBlackWhite ? TEMFOutput::BlackAndWhite::AsColors
                                                        : TEMFOutput::BlackAndWhite::AsGray;
}

CPDFImage& Resources::Image(const TEMFImage& image, const TEMFImage* mask) {
  // The mask is made first, because its address goes into the key of the image.
  return imageOf(image, mask ? &imageOf(*mask, nullptr) : nullptr);
}

CBaseResource* Resources::Opacity(double opacity) {
  if (opacity >= 1) return nullptr;
  const int32_t handle = createExtGState(context_, {.FillAlpha = static_cast<float>(opacity)});
  // A failed call throws before its result can be used as an index.
  return context_.doc.resources->extGStates[static_cast<size_t>(DEDIRO::throwIfFailed(handle))].get();
}

CBaseResource& Resources::Shading(Point from, Point to, uint32_t fromColor, uint32_t toColor) {
  return createShadingObj(context_, from, to,
                          {.startColor = DEDIRO::RGBToColorSpace(fromColor, ColorKind()),
                           .endColor = DEDIRO::RGBToColorSpace(toColor, ColorKind())});
}

CBaseResource* Resources::HatchPattern(uint32_t hatch, uint32_t color, double distance) {
  constexpr double kLineWidth = 0.5;
  constexpr double kLeastDistance = 1.01;  // the lines must leave a gap as wide as they are
  // A hatch that could not be made leaves a null entry, and the next brush with it tries again.
  // The kind of colour is in the key because the entries outlive this metafile.
  CPDFPattern*& known = context_.doc.metafile->hatchPatterns[{hatch, color, ColorKind(), distance}];
  const CPDFPage& canvas = *context_.doc.canvas;
  if (known) return &known->For(canvas);
  const bool isDiagonal = hatch == 2 || hatch == 3 || hatch == 5;
  // A distance of 4 gives a step of 2 for the diagonal hatches. A distance of 1.5 would give 0.75,
  // which is raised to 1.01.
  const double step = std::clamp(isDiagonal ? distance / 2 : distance, kLeastDistance, kLargestCell / 16);
  Attempt([&] {
    const int32_t handle = createStdPattern(context_, static_cast<int32_t>(hatch), kLineWidth, step, color,
                                            NO_COLOR, ColorKind());
    known = context_.doc.resources->patterns[static_cast<size_t>(DEDIRO::throwIfFailed(handle))].get();
  });
  return known ? &known->For(canvas) : nullptr;
}

// Only the bitmap of a monochrome brush takes its colours from the device context.
CBaseResource* Resources::BitmapPattern(const Brush& brush, MonoColors colors,
                                        std::span<const uint8_t> palette, Point scale) {
  const bool isMono = brush.kind == Brush::Kind::MonoBitmap;
  // With fixed colours, a brush that has its own keeps one entry however often the text colour
  // changes.
  if (!isMono) colors = {kWhite, kBlack};
  // The key holds addresses and not contents, so equal bitmaps in two records miss each other here
  // and meet only in tile. The entry is null until the pattern is made; one that fails stays null
  // and is not tried again.
  const auto [place, isNew] =
      brushes_.try_emplace({brush.bitmap.info.data(), palette.data(), colors.one, colors.zero});
  if (!isNew) return place->second;

  const TEMFImage image{brush.bitmap,
                        {.kind = isMono ? DEDIRO::bkMonoBrush : DEDIRO::bkPatternBrush,
                         .colorOne = colors.one,
                         .colorZero = colors.zero,
                         .palette = palette}};
  CBaseResource*& pattern = place->second;
  Attempt([&] { pattern = tile(image, scale); });
  return pattern;
}

CBaseResource* Resources::tile(TEMFImage image, Point scale) {
  const DIBFormat format = ReadDIBFormat(image.dib);
  // The cell has whole points and at least one: 8 pixels at a scale of 0.75 give 6, and a single
  // pixel at 0.24 gives 1 instead of 0.
  const double width = image.record.width = std::clamp(std::round(format.width * scale.x), 1.0, kLargestCell);
  const double height = image.record.height =
      std::clamp(std::round(format.height * scale.y), 1.0, kLargestCell);
  CPDFImage& picture = Image(image, nullptr);
  // The pattern takes over the turn of the canvas as its matrix, so a canvas that is turned
  // otherwise needs a cell of its own.
  const Matrix& turn = context_.doc.canvas->GetTurn();
  CBaseResource*& known =
      context_.doc.metafile
          ->bitmapPatterns[ImageKey(&picture, width, height, turn.a, turn.b, turn.e, turn.f)];
  if (known) return known;

  auto& pattern = context_.doc.Create<CPDFPattern>();
  pattern.Init(context_.doc.swapFile.get(), ptColored, ttNoDistortion, width, height);
  pattern.matrix = turn;
  pattern.CreateResName("PT", context_.names);
  TEMFOutput(pattern, ColorKind(), BlackAndWhite()).PlaceImage(picture, {width, 0, 0, height}, {});
  DEDIRO::throwIfFailed(pattern.content.GetError());
  // Set last, so that a cell whose content failed is not found by a later brush.
  known = &pattern;
  return known;
}

}  // namespace Vidudi::emf
