/*
 * Sets up patterns and writes them as PDF objects. A shading pattern consists of references to its
 * shading and graphics state; a tiling pattern is a content stream with a box and steps.
 * VisitParts follows the same division, so that what is visited matches what is written.
 */
#include "objects/page/pattern.h"

namespace Vidudi {

void CPDFPattern::Init(TSwapFile* swapFile, int32_t pattern, int32_t tiling, double width, double height) {
  SetSwapFile(swapFile);
  patternType = pattern;
  tilingType = tiling;
  mediaBox = {0, 0, width, height};
}

int32_t CPDFPattern::WriteObject(ObjectWriter& writer) {
  const bool isShading = patternType == ptShadingPattern;
  if (patternType < ptColored || patternType > ptShadingPattern || (isShading && !shading)) {
    return kUnknownError;
  }
  StreamOptions options;
  // Loaded before the object is begun, so that a failed read does not leave half an object in the
  // output.
  if (const int32_t code = content.LoadForOutput(writer, options); code < 0) return code;
  ObjectDict pattern(writer, GetNumber());
  pattern.Name("/Type", "/Pattern");
  pattern.Int("/PatternType", isShading ? 2 : 1);
  if (isShading) {
    pattern.Ref("/Shading", shading);
    writeMatrix(pattern);
    pattern.Ref("/ExtGState", extGState);
    return pattern.End();
  }
  pattern.Int("/PaintType", patternType == ptColored ? 1 : 2);
  // The stored types count from 0, those of PDF from 1.
  pattern.Int("/TilingType", tilingType + 1);
  pattern.Reals("/BBox", mediaBox);
  const bool hasSteps = xStep != 0 && yStep != 0;
  // If either step is 0, both come from the box: a box of 20 by 10 gives steps of 20 and 10.
  pattern.Real("/XStep", hasSteps ? xStep : mediaBox[2] - mediaBox[0]);
  pattern.Real("/YStep", hasSteps ? yStep : mediaBox[3] - mediaBox[1]);
  writeMatrix(pattern);
  writeCommonKeys(pattern);
  return endWithContent(pattern, options);
}

void CPDFPattern::VisitParts(const PartVisitor& visit) {
  if (patternType != ptShadingPattern) return visitCommonParts(visit);
  for (DEDIRO::CBaseObject* part : {shading, extGState}) {
    if (part) part->SetInUse();  // no content names them: the pattern itself is their use
    visit(part);
  }
}

}  // namespace Vidudi
