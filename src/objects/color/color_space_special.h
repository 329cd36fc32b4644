// The colour spaces that are built on others: Pattern, Indexed, Separation and DeviceN. SetBase gives them
// the base or alternate space.
#pragma once

#include <algorithm>
#include <memory>
#include <optional>
#include <span>
#include <string_view>
#include <vector>

#include "objects/color/color_space.h"
#include "objects/core/pdf_name.h"
#include "objects/function/function.h"

namespace Vidudi {

// The colours of an uncoloured pattern are those of its base, if it has one. Nothing is converted here.
class CPatternColorSpace : public IPDFColorSpace {
 public:
  CPatternColorSpace() : IPDFColorSpace(esPattern) {}

  IPDFColorSpace* GetPatternBase() const { return base(); }
  size_t GetNumComponents() const override { return 0; }
  size_t Convert(const uint8_t*, ColorTarget, uint8_t*) const override { return 0; }
  int32_t WriteObject(ObjectWriter& writer) override;
};

class CIndexedColorSpace : public IPDFColorSpace {
 public:
  CIndexedColorSpace() : IPDFColorSpace(esIndexed) {}

  // The colours of the base, one after another. They stay when the table has been written.
  class Table : public DEDIRO::CBaseObject, public DEDIRO::CStream {
   public:
    Table() : CStream(256) {}
    int32_t WriteObject(ObjectWriter& writer) override;
  };

  int32_t hival = 0;  // the highest index
  Table lookup;

  // 0 or the error of the stream.
  int32_t SetLookup(std::span<const uint8_t> colors);
  size_t GetNumComponents() const override { return 1; }
  int32_t Validate() override;
  // An index behind the end selects the last colour.
  size_t Convert(const uint8_t* in, ColorTarget to, uint8_t* out) const override;
  size_t ConvertF(const float* in, ColorTarget to, uint8_t* out) const override;
  int32_t WriteObject(ObjectWriter& writer) override;
  void VisitParts(const PartVisitor& visit) override;
};

// Amounts of ink, which a function turns into a colour of the alternate space.
class CInkColorSpace : public IPDFColorSpace {
 public:
  IPDFFunction* tintTransform = nullptr;

  int32_t Validate() override;
  size_t Convert(const uint8_t* in, ColorTarget to, uint8_t* out) const override;
  size_t ConvertF(const float* in, ColorTarget to, uint8_t* out) const override;
  void VisitParts(const PartVisitor& visit) override;

 protected:
  using IPDFColorSpace::IPDFColorSpace;
  bool isComplete() const { return GetBase() && tintTransform; }
};

class CSeparationColorSpace : public CInkColorSpace {
 public:
  CSeparationColorSpace() : CInkColorSpace(esSeparation) {}
  TPDFName colorant;

  size_t GetNumComponents() const override { return 1; }
  int32_t WriteObject(ObjectWriter& writer) override;
};

class CDeviceNColorSpace;

// What viewers and presses may know about the inks of a DeviceN space beyond their alternate colour. The
// spaces and functions belong to the document.
class CDeviceNOptions : public DEDIRO::CBaseObject {
 public:
  explicit CDeviceNOptions(const CDeviceNColorSpace& space) : space_(space) {}

  struct TColorantEntry {
    TPDFName name;
    IPDFColorSpace* space = nullptr;  // as a rule a Separation
  };
  struct TSolidityEntry {
    TPDFName name;
    double value = 0;
  };
  struct TDotGainEntry {
    TPDFName name;
    IPDFFunction* function = nullptr;
  };
  struct TMixingHints {
    std::vector<TSolidityEntry> solidities;
    std::vector<TPDFName> printingOrder;
    std::vector<TDotGainEntry> dotGain;
  };
  struct TProcessColorants {
    IPDFColorSpace* space = nullptr;  // required
    std::vector<TPDFName> components;
  };
  std::vector<TColorantEntry> colorants;
  TMixingHints mixingHints;
  std::optional<TProcessColorants> process;

  int64_t FindColorant(const TPDFName& name) const;  // -1 when it is absent
  int32_t WriteObject(ObjectWriter& writer) override;
  void VisitParts(const PartVisitor& visit) override;

 private:
  const CDeviceNColorSpace& space_;
  DEDIRO::Alive<CDeviceNOptions> alive_{this};  // callers get the address
};

class CDeviceNColorSpace : public CInkColorSpace {
 public:
  CDeviceNColorSpace() : CInkColorSpace(esDeviceN) {}
  std::vector<TPDFName> colorants;  // at most kMaxColorants

  // The name is UTF-8 or WinAnsi. 0 or a negative code.
  int32_t AddColorant(std::string_view name, bool utf8);
  int64_t FindColorant(std::string_view name, bool utf8) const;  // -1 when it is absent

  void SetNChannel() { setKind(esNChannel); }
  CDeviceNOptions* GetAttributes() { return attributes_.get(); }  // may be null
  CDeviceNOptions& MakeAttributes();                              // on first need

  size_t GetNumComponents() const override { return std::min(colorants.size(), kMaxColorants); }
  int32_t WriteObject(ObjectWriter& writer) override;
  void VisitParts(const PartVisitor& visit) override;

 private:
  std::unique_ptr<CDeviceNOptions> attributes_;
};

}  // namespace Vidudi
