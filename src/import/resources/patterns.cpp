/*
 * Turns the pattern and shading dictionaries of an input into objects that the document's
 * resources own. A pattern is either a tiling, with content and resources of its own, or a wrapper
 * around a shading, which is read by the same function that serves shadings named directly. Both
 * readers ask a MapSlot first, so that an input object met again gives the object made before.
 * Required entries that are absent or of the wrong kind end the reading with an exception.
 */
#include "import/resources/patterns.h"

#include <memory>
#include <utility>

#include "document/context.h"
#include "document/state/resources.h"
#include "import/file/streams.h"
#include "import/resources/color_spaces.h"
#include "import/resources/functions.h"
#include "import/resources/graphics_states.h"
#include "import/resources/required.h"
#include "import/resources/resources.h"

namespace Vidudi {
namespace {

enum PatternType : int32_t { kTiling = 1, kShading = 2 };

// Returns the names in its content.
ContentNames readTiling(Import& importer, const Dict& dict, CPDFPattern& pattern) {
  const int32_t paint = readCount(dict["/PaintType"], kReadFailed);
  const int32_t tiling = readCount(dict["/TilingType"], kReadFailed);
  require(paint == 1 || paint == 2, kReadFailed);
  require(dict.Has("/Resources"), kReadFailed);
  pattern.patternType = paint == 1 ? ptColored : ptUnColored;
  // Values other than 1 and 2 are no error: 3 and 7 both give ttFastConstSpacing.
  pattern.tilingType = tiling == 1 ? ttConstSpacing : tiling == 2 ? ttNoDistortion : ttFastConstSpacing;
  readRequired(dict["/BBox"], pattern.mediaBox, kReadFailed);
  if (dict["/XStep"].Get(pattern.xStep)) dict["/YStep"].Get(pattern.yStep);
  pattern.SetSwapFile(importer.context.doc.swapFile.get());
  pattern.content.AttachBuffer(decodeStream(dict));
  // The names are collected while the content is still in memory, before SwapOutContent hands it
  // to the swap file set above.
  ContentNames names = namesIn(pattern.content.Contents());
  DEDIRO::throwIfFailed(pattern.SwapOutContent());
  return names;
}

void readShadingPattern(Import& importer, const Dict& dict, CPDFPattern& pattern) {
  pattern.patternType = ptShadingPattern;
  if (dict.Has("/ExtGState")) pattern.extGState = readExtGState(importer, dict["/ExtGState"]);
  pattern.shading = readShading(importer, dict["/Shading"]);
}

void readFunctionBased(const Dict& dict, CPDFShading& shading) {
  if (const auto matrix = dict["/Matrix"].Matrix()) {
    shading.matrix = {matrix->a, matrix->b, matrix->c, matrix->d, matrix->e, matrix->f};
  }
}

void readGradient(const Dict& dict, CPDFShading& shading) {
  readRequired(dict["/Coords"], shading.coords, kReadFailed);
  const Array extend = dict["/Extend"].AsArray();
  shading.extendStart = extend[0].IsTrue();
  shading.extendEnd = extend[1].IsTrue();
}

// Meshes keep their coordinates and colours in a stream, so an empty one is refused.
void readMesh(const Dict& dict, CPDFShading& shading) {
  const bool isLattice = shading.shadingType == stLatticeFormGouraud;
  shading.bitsPerCoordinate = readCount(dict["/BitsPerCoordinate"], kReadFailed);
  shading.bitsPerComponent = readCount(dict["/BitsPerComponent"], kReadFailed);
  // A lattice has no edge flags, so this field holds its vertices per row instead: 8 means rows of
  // 8 vertices there, and flags of 8 bits in the other meshes.
  shading.bitsPerFlag = readCount(dict[isLattice ? "/VerticesPerRow" : "/BitsPerFlag"], kReadFailed);
  // The domain field takes /Decode for a mesh and /Domain for the other shadings.
  readRequired(dict["/Decode"], shading.domain, kReadFailed);
  shading.data.AttachBuffer(decodeStream(dict));
  require(shading.data.GetMemSize() > 0, kReadFailed);
}

void readGeometry(Import& importer, const Dict& dict, CPDFShading& shading) {
  if (dict.Has("/Function")) shading.functions = readFunctionArray(importer, dict["/Function"]);
  // This relies on the order of the shading types: 1 to 3 are function-based, axial and radial, 4
  // to 7 are meshes. Meshes leave before the next check because their data can hold the colours
  // itself, which makes a function optional. The others have no colours without one.
  if (shading.shadingType >= stFreeFormGouraud) return readMesh(dict, shading);
  require(!shading.functions.empty(), kReadFailed);
  readOptional(dict["/Domain"], shading.domain, kObjectNumberTooLarge);
  shading.shadingType == stFunctionBased ? readFunctionBased(dict, shading) : readGradient(dict, shading);
}

}  // namespace

CPDFPattern* readPattern(Import& importer, const Value& value) {
  MapSlot<CPDFPattern> slot(importer, value);
  if (slot.Known()) return slot.Known();
  const Dict dict = requireDict(value, kReadFailed);
  const int32_t type = readCount(dict["/PatternType"], kReadFailed);
  require(type == kTiling || type == kShading, kReadFailed);
  auto made = std::make_unique<CPDFPattern>();
  CPDFPattern& pattern = *made;
  dict["/Matrix"].Get(pattern.matrix);
  ContentNames names;
  if (type == kTiling) {
    names = readTiling(importer, dict, pattern);
  } else {
    readShadingPattern(importer, dict, pattern);
  }

  // The reference stays good after the move, since only the ownership changes hands and not the
  // place of the object.
  pattern.index = addTo(importer.context.doc.resources->patterns, std::move(made));
  // Must come before the resources are read: they may name this pattern, or something that leads
  // back to it.
  slot.Enter(pattern);
  // Names that the pattern's dictionary does not list are noted for the contents that paint with
  // it.
  if (type == kTiling)
    leaveOpen(importer, pattern, readResources(importer, dict["/Resources"], names, pattern));
  return slot.Keep(pattern);
}

CPDFShading* readShading(Import& importer, const Value& value) {
  MapSlot<CPDFShading> slot(importer, value);
  if (slot.Known()) return slot.Known();
  const Dict dict = requireDict(value, kReadFailed);
  auto shading = std::make_unique<CPDFShading>();
  shading->shadingType = readCount(dict["/ShadingType"], kReadFailed);
  require(shading->shadingType >= stFunctionBased && shading->shadingType <= stTensorProduct, kReadFailed);
  require(dict.Has("/ColorSpace"), kReadFailed);
  shading->colorSpace = readColorSpace(importer, dict["/ColorSpace"]);
  readOptional(dict["/Background"], shading->background, kObjectNumberTooLarge);
  readOptional(dict["/BBox"], shading->bbox, kReadFailed);
  shading->antiAlias = dict["/AntiAlias"].IsTrue();
  readGeometry(importer, dict, *shading);
  // The shading joins the document only when it is complete; an exception before this line
  // discards it.
  return slot.Keep(*importer.context.doc.resources->shadings.emplace_back(std::move(shading)));
}

}  // namespace Vidudi
