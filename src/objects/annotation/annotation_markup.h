// The kinds of markup annotations. Each class adds what only its kind has; see annotation.h for the rest.
#pragma once

#include <array>
#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "foundation/math/matrix.h"
#include "foundation/stream.h"
#include "objects/annotation/annotation.h"
#include "objects/catalog/file_spec.h"
#include "objects/core/pdf_name.h"
#include "public/constants.h"

namespace DRV_FONT {
class IFont;
}

namespace Vidudi {

// What the drawing leaves free between itself and the rectangle: left, bottom, right, top.
using RectDifferences = std::array<double, 4>;

struct TBorderEffect {
  int32_t style = 0;     // 1: the border is drawn as a cloud
  double intensity = 0;  // 0 to 2

  void Write(KeyWriter& keys) const;
};

class CPDFCaretAnnot : public CPDFAnnotation {
 public:
  explicit CPDFCaretAnnot(int32_t annotHandle) : CPDFAnnotation(atCaret, annotHandle) {}

  RectDifferences rectDiff{};
  bool paragraph = false;  // a new paragraph is to begin here

 protected:
  void writeKeys(KeyWriter& keys) const override;
};

// Circle and square.
class CPDFCircleAnnot : public CPDFAnnotation {
 public:
  using CPDFAnnotation::CPDFAnnotation;

  RectDifferences rectDiff{};
  TBorderEffect borderEffect;

 protected:
  void writeKeys(KeyWriter& keys) const override;
};

// Polygon and polyline.
class CPDFPolyLAnnot : public CPDFCircleAnnot {
 public:
  using CPDFCircleAnnot::CPDFCircleAnnot;

  std::vector<float> vertices;  // x, y

 protected:
  void writeKeys(KeyWriter& keys) const override;
};

class CPDFLineAnnot : public CPDFAnnotation {
 public:
  explicit CPDFLineAnnot(int32_t annotHandle) : CPDFAnnotation(atLine, annotHandle) {}

  std::array<double, 4> line{};  // x1, y1, x2, y2
  TPDFName startStyle;           // of the line endings; written when both are set
  TPDFName endStyle;

 protected:
  void writeKeys(KeyWriter& keys) const override;
};

// Highlight, squiggly, strike-out and underline.
class CPDFHighlightAnnot : public CPDFAnnotation {
 public:
  using CPDFAnnotation::CPDFAnnotation;

  // Gives it another rectangle, under which the points stay where they lie.
  void Enclose(const std::array<double, 4>& newRect);

  std::vector<float> quadPoints;  // x, y of four corners for each piece of text

 protected:
  void writeKeys(KeyWriter& keys) const override;
};

class CPDFInkAnnot : public CPDFAnnotation {
 public:
  explicit CPDFInkAnnot(int32_t annotHandle) : CPDFAnnotation(atInk, annotHandle) {}

  std::vector<std::vector<float>> strokes;  // x, y

 protected:
  void writeKeys(KeyWriter& keys) const override;
};

class CPDFStampAnnot : public CPDFAnnotation {
 public:
  explicit CPDFStampAnnot(int32_t annotHandle) : CPDFAnnotation(atStamp, annotHandle) {}

  int32_t stampType = rsDraft;
  TPDFName stampName;  // goes before the type

 protected:
  void writeKeys(KeyWriter& keys) const override;
};

class CPDFTextAnnot : public CPDFAnnotation {
 public:
  explicit CPDFTextAnnot(int32_t annotHandle) : CPDFAnnotation(atText, annotHandle) {}

  int32_t icon = aiNote;
  DEDIRO::TDualString state;  // of a review, with the model to which it belongs
  DEDIRO::TDualString stateModel;

 protected:
  void writeKeys(KeyWriter& keys) const override;
};

class CPDFFreeTextAnnot : public CPDFAnnotation {
 public:
  explicit CPDFFreeTextAnnot(int32_t annotHandle) : CPDFAnnotation(atFreeText, annotHandle) {
    border.isStated = true;
  }

  RectDifferences rectDiff{};
  TBorderEffect borderEffect;
  int32_t align = taLeft;
  std::string defaultAppearance;  // operators that select font and colour
  // The font that these name. Viewers look for it among those of the form, also when that has no fields.
  DRV_FONT::IFont* namedFont = nullptr;

  // From these the appearance is made before the document is written.
  bool needsAppearance = false;
  DRV_FONT::IFont* font = nullptr;
  float fontSize = 0;  // 0 fits the text to the height
  uint32_t fontStyle = 0;
  uint32_t textColor = 0;

 protected:
  void writeKeys(KeyWriter& keys) const override;
};

class CPDFFileAttachAnnot : public CPDFAnnotation {
 public:
  explicit CPDFFileAttachAnnot(int32_t annotHandle) : CPDFAnnotation(atFileAttach, annotHandle) {}
  void VisitParts(const PartVisitor& visit) override;

  std::unique_ptr<CPDFFileSpec> fileSpec;  // with the embedded file
  int32_t icon = faiPushPin;

 protected:
  void writeKeys(KeyWriter& keys) const override;
};

// The samples of a sound, as an object of its own.
class CPDFSoundStream : public DEDIRO::CBaseObject, public DEDIRO::CStream {
 public:
  CPDFSoundStream() : CStream(128) {}
  int32_t WriteObject(ObjectWriter& writer) override;

  double rate = 0;  // samples a second
  int32_t channels = 1;
  int32_t bits = 8;  // of a sample
  TPDFName encoding;
  TPDFName compression;
};

class CPDFSoundAnnot : public CPDFAnnotation {
 public:
  explicit CPDFSoundAnnot(int32_t annotHandle) : CPDFAnnotation(atSoundAnnot, annotHandle) {}
  void VisitParts(const PartVisitor& visit) override;

  CPDFSoundStream sound;
  TPDFName icon;

 protected:
  void writeKeys(KeyWriter& keys) const override;
};

// Where a watermark stands on paper of any size.
struct TFixedPrint {
  std::optional<DEDIRO::Matrix> matrix;
  float horizontal = 0;  // as parts of the paper's width and height
  float vertical = 0;
};

class CPDFWatermarkAnnot : public CPDFAnnotation {
 public:
  explicit CPDFWatermarkAnnot(int32_t annotHandle) : CPDFAnnotation(atWatermark, annotHandle) {}

  std::optional<TFixedPrint> fixedPrint;

 protected:
  void writeKeys(KeyWriter& keys) const override;
};

// An imported annotation of a kind that has no class here.
class CPDFUnknownAnnot : public CPDFAnnotation {
 public:
  explicit CPDFUnknownAnnot(int32_t annotHandle) : CPDFAnnotation(atUnknown, annotHandle) {}

  TPDFName subtype;

 protected:
  void writeKeys(KeyWriter& keys) const override;
};

}  // namespace Vidudi
