// The CIE-based colour spaces: CalGray, CalRGB, Lab and ICCBased.
//
// Colours are converted well enough to show and to compare them, not as a colour management system would:
// the gamma of RGB counts as a square root, CalRGB counts as RGB, and the profile of an ICCBased space is not
// read; its alternate space stands for it.
#pragma once

#include <algorithm>
#include <array>
#include <optional>
#include <vector>

#include "foundation/math/color_cie.h"
#include "objects/color/color_space.h"

namespace Vidudi {

class CBaseCIEColorSpace : public IPDFColorSpace {
 public:
  using Triple = std::array<float, 3>;

  void SetPoints(const Triple& whitePoint, const std::optional<Triple>& blackPoint = {});
  const Triple& GetWhitePoint() const { return whitePoint_; }
  const std::optional<Triple>& GetBlackPoint() const { return blackPoint_; }
  // The values of the dictionary, null for those that the space does not have.
  virtual const float* GetGamma() const { return nullptr; }
  virtual const float* GetMatrix() const { return nullptr; }
  virtual const float* GetRange() const { return nullptr; }

  int32_t WriteObject(ObjectWriter& writer) override;

 protected:
  using IPDFColorSpace::IPDFColorSpace;
  const DEDIRO::CCIEConverter& cie() const { return cie_; }

 private:
  Triple whitePoint_ = {1, 1, 1};
  std::optional<Triple> blackPoint_;
  DEDIRO::CCIEConverter cie_{whitePoint_};
};

class CCalGrayColorSpace : public CBaseCIEColorSpace {
 public:
  CCalGrayColorSpace();
  void SetGamma(float gamma);
  const float* GetGamma() const override { return gamma_ ? &*gamma_ : nullptr; }
  size_t GetNumComponents() const override { return 1; }
  size_t Convert(const uint8_t* in, ColorTarget to, uint8_t* out) const override;

 private:
  std::optional<float> gamma_;
  std::array<float, 256> light_;  // of each byte
};

class CCalRGBColorSpace : public CBaseCIEColorSpace {
 public:
  CCalRGBColorSpace() : CBaseCIEColorSpace(esCalRGB) {}
  std::optional<Triple> gamma;
  std::optional<std::array<float, 9>> matrix;

  const float* GetGamma() const override { return gamma ? gamma->data() : nullptr; }
  const float* GetMatrix() const override { return matrix ? matrix->data() : nullptr; }
  size_t GetNumComponents() const override { return 3; }
  size_t Convert(const uint8_t* in, ColorTarget to, uint8_t* out) const override;
};

class CLabColorSpace : public CBaseCIEColorSpace {
 public:
  using Range = std::array<float, 4>;  // a* from and to, b* from and to

  CLabColorSpace() : CBaseCIEColorSpace(esLab) {}
  std::optional<Range> range;  // -100 to 100 when it is absent

  // Whether the space can serve where one with these values is wanted.
  bool IsEqual(const Triple& whitePoint, const Range& wanted) const;
  const float* GetRange() const override { return range ? range->data() : nullptr; }
  size_t GetNumComponents() const override { return 3; }
  size_t Convert(const uint8_t* in, ColorTarget to, uint8_t* out) const override;
  size_t ConvertF(const float* in, ColorTarget to, uint8_t* out) const override;

 private:
  Range limits() const { return range.value_or(Range{-100, 100, -100, 100}); }
};

class CICCBasedColorSpace : public IPDFColorSpace {
 public:
  CICCBasedColorSpace() : IPDFColorSpace(esICCBased) {}

  // The profile is an object of its own; output intents refer to it as well.
  class Profile : public DEDIRO::CBaseObject, public DEDIRO::CStream {
   public:
    explicit Profile(CICCBasedColorSpace& space) : CStream(128), space_(space) {}
    int32_t WriteObject(ObjectWriter& writer) override;

   private:
    CICCBasedColorSpace& space_;
  };

  size_t components = 3;     // /N; a file may hold any number
  std::vector<float> range;  // empty, or a pair for each component
  DEDIRO::CBaseObject* metadata = nullptr;
  Profile profile{*this};

  size_t GetNumComponents() const override { return std::min(components, kMaxColorants); }
  size_t Convert(const uint8_t* in, ColorTarget to, uint8_t* out) const override;
  size_t ConvertF(const float* in, ColorTarget to, uint8_t* out) const override;
  int32_t WriteObject(ObjectWriter& writer) override;
  void VisitParts(const PartVisitor& visit) override;

 private:
  IPDFColorSpace* writtenAlternate() const;
};

}  // namespace Vidudi
