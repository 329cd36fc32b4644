// CPDFExtGState: an extended graphics state, which content selects by its name ("%n gs\n"). Each of its
// parameters may be missing; the page keeps what it had.
#pragma once

#include <cstddef>
#include <cstdint>
#include <optional>
#include <vector>

#include "objects/graphics/halftone.h"
#include "objects/graphics/soft_mask.h"
#include "public/constants.h"
#include "public/records/colors.h"

namespace Vidudi {

struct TGStateDash {
  std::vector<float> lengths;  // none: a solid line
  float phase = 0;
  bool operator==(const TGStateDash&) const = default;
};

struct TGStateFont {
  DEDIRO::CBaseResource* font = nullptr;
  double size = 0;
  bool operator==(const TGStateFont&) const = default;
};

// The parameters. Numbers that are no option are not set while they are negative; flatness, miter limit and
// smoothness also while they are 0. The document owns the objects.
struct ExtGStateValues {
  ExtGStateValues() = default;
  explicit ExtGStateValues(const TPDFExtGState& record);
  bool operator==(const ExtGStateValues&) const = default;
  // Equal for equal values.
  size_t Hash() const;
  // What holds when the other state is set after this one.
  ExtGStateValues Then(const ExtGStateValues& later) const;

  // Transparency.
  std::vector<int32_t> blendModes;  // TBlendMode; a reader takes the first that it knows
  float fillAlpha = -1;
  float strokeAlpha = -1;
  std::optional<bool> alphaIsShape;
  std::optional<bool> textKnockout;
  TObjectOrName<CPDFSoftMask> softMask;

  // Lines and text.
  std::optional<int32_t> lineCap;
  std::optional<int32_t> lineJoin;
  float lineWidth = -1;
  float miterLimit = -1;
  std::optional<TGStateDash> dash;
  TGStateFont font;
  std::optional<bool> strokeAdjustment;

  // Reproduction of colours.
  int32_t renderingIntent = riNone;
  std::optional<bool> fillOverprint;
  std::optional<bool> strokeOverprint;
  std::optional<int32_t> overprintMode;
  float flatness = -1;
  float smoothness = -1;
  TFunctionOrName blackGeneration, blackGeneration2;
  TFunctionOrName undercolorRemoval, undercolorRemoval2;
  std::vector<TFunctionOrName> transfer, transfer2;  // one for all colorants, or one for each
  TObjectOrName<CPDFHalftone> halftone;
};

class CPDFExtGState : public DEDIRO::CBaseResource, public ExtGStateValues {
 public:
  CPDFExtGState() : CBaseResource(DEDIRO::ResourceKind::ExtGState) {}

  int32_t handle = -1;  // the index in the document's list
  // Where `first` is in effect, setting `second` does the same as setting this state.
  struct Steps {
    const CPDFExtGState* first = nullptr;
    CPDFExtGState* second = nullptr;
  };
  Steps steps;

  // Whether the state has the values of the record and no others.
  bool Equals(const TPDFExtGState& record) const { return values() == ExtGStateValues(record); }
  void SetValues(const TPDFExtGState& record) {
    static_cast<ExtGStateValues&>(*this) = ExtGStateValues(record);
  }
  // Whether plain content operators could do the same: the state holds line parameters and a font at most.
  bool IsPlain() const;

  int32_t WriteObject(ObjectWriter& writer) override;
  void VisitParts(const PartVisitor& visit) override;

 private:
  const ExtGStateValues& values() const { return *this; }
};

}  // namespace Vidudi
