// Colour spaces: what the numbers of a colour mean, one class for each family of the PDF standard. The device
// spaces stand here, CalGray, CalRGB, Lab and ICCBased in color_space_cie.h, the spaces that are built on
// others in color_space_special.h.
//
//   uint8_t rgb[3];
//   space.ToRGB(components, rgb);       // one colour; for the rows of an image: color_space_rows.h
//   space.WriteRef(keys.Raw("/CS"));    // how other objects refer to it
//
// The document owns its colour spaces, and the functions and other spaces that they refer to. It calls
// Validate once a space is complete and before colours are converted. A conversion keeps nothing in the
// space, so that one space can serve several at a time.
#pragma once

#include <cstddef>
#include <cstdint>

#include "foundation/alive.h"
#include "foundation/math/color.h"
#include "foundation/stream.h"
#include "objects/core/object.h"
#include "objects/core/object_writer.h"

namespace Vidudi {

constexpr size_t kMaxColorants = 32;  // components of a colour, in any space

// What a colour is converted to. Device: the device or CIE-based space in which its values end.
enum class ColorTarget { CMYK, Gray, Device, RGB };

class IPDFColorSpace : public DEDIRO::CBaseResource {
 public:
  int32_t GetKind() const { return kind_; }  // EColorSpace

  // The base or alternate space. Null for device and CIE-based spaces, and for Pattern.
  IPDFColorSpace* GetBase() const { return kind_ == esPattern ? nullptr : base_; }
  // Refuses a space that is built on this one, and a tower of more than a few spaces.
  int32_t SetBase(IPDFColorSpace* base);

  // The kind of the values that the space takes: that of the base for Indexed and Pattern.
  int32_t GetValueType() const;
  // The kind of the device or CIE-based space in which they end.
  int32_t GetDeviceType() const;
  virtual size_t GetNumComponents() const = 0;
  size_t GetDeviceComponents() const;  // what ToDevice writes
  bool IsAdditive() const;
  bool IsDevice() const { return kind_ <= esDeviceGray; }
  bool IsDeviceBased() const;  // also Indexed over a device space

  // 0 when colours can be converted, else a negative code.
  virtual int32_t Validate() { return 0; }

  // Conversion of one colour of GetNumComponents values into bytes. Returns how many were written: 4 for
  // CMYK, 1 for gray, 3 for RGB; none for a pattern. Bytes stand for 0..1, but: Lab takes L* x 2.55, a* + 128
  // and b* + 128, Indexed the index. Floats are 0..1, for Lab the plain values.
  size_t ToCMYK(const uint8_t* in, uint8_t* out) const { return Convert(in, ColorTarget::CMYK, out); }
  size_t ToCMYKF(const float* in, uint8_t* out) const { return ConvertF(in, ColorTarget::CMYK, out); }
  size_t ToGray(const uint8_t* in, uint8_t* out) const { return Convert(in, ColorTarget::Gray, out); }
  size_t ToGrayF(const float* in, uint8_t* out) const { return ConvertF(in, ColorTarget::Gray, out); }
  size_t ToDevice(const uint8_t* in, uint8_t* out) const { return Convert(in, ColorTarget::Device, out); }
  size_t ToDeviceF(const float* in, uint8_t* out) const { return ConvertF(in, ColorTarget::Device, out); }
  size_t ToRGB(const uint8_t* in, uint8_t* out) const { return Convert(in, ColorTarget::RGB, out); }
  size_t ToRGBF(const float* in, uint8_t* out) const { return ConvertF(in, ColorTarget::RGB, out); }
  virtual size_t Convert(const uint8_t* in, ColorTarget to, uint8_t* out) const = 0;
  virtual size_t ConvertF(const float* in, ColorTarget to, uint8_t* out) const;

  // The name of a device space, else a reference.
  void WriteRef(DEDIRO::CStream& out) const;
  void VisitParts(const PartVisitor& visit) override { VisitSpace(visit, base_); }
  // For VisitParts of everything that refers to a colour space with WriteRef: the reference is its use.
  static void VisitSpace(const PartVisitor& visit, IPDFColorSpace* space);

 protected:
  explicit IPDFColorSpace(int32_t kind);
  void setKind(int32_t kind) { kind_ = kind; }
  IPDFColorSpace* base() const { return base_; }
  // What the values are converted through: the base, or a device space when a file gave none that fits.
  const IPDFColorSpace& through() const;

 private:
  int32_t kind_;
  int32_t level_;  // higher than that of the base
  bool isBase_ = false;
  IPDFColorSpace* base_ = nullptr;
  DEDIRO::Alive<IPDFColorSpace> alive_{this};  // callers get the address
};

// A device space as a resource becomes an object that holds its name; everything else refers to it by name.
class CDeviceColorSpace : public IPDFColorSpace {
 public:
  int32_t WriteObject(ObjectWriter& writer) override;

 protected:
  using IPDFColorSpace::IPDFColorSpace;
};

class CGrayColorSpace : public CDeviceColorSpace {
 public:
  CGrayColorSpace() : CDeviceColorSpace(esDeviceGray) {}
  size_t GetNumComponents() const override { return 1; }
  size_t Convert(const uint8_t* in, ColorTarget to, uint8_t* out) const override;
};

class CRGBColorSpace : public CDeviceColorSpace {
 public:
  CRGBColorSpace() : CDeviceColorSpace(esDeviceRGB) {}
  size_t GetNumComponents() const override { return 3; }
  size_t Convert(const uint8_t* in, ColorTarget to, uint8_t* out) const override;
};

class CCMYKColorSpace : public CDeviceColorSpace {
 public:
  CCMYKColorSpace() : CDeviceColorSpace(esDeviceCMYK) {}
  size_t GetNumComponents() const override { return 4; }
  size_t Convert(const uint8_t* in, ColorTarget to, uint8_t* out) const override;
  size_t ConvertF(const float* in, ColorTarget to, uint8_t* out) const override;
};

// The device space of up to 2, 3, or 4 and more components, to convert with. It belongs to no document.
const IPDFColorSpace& DeviceSpaceFor(size_t components);

}  // namespace Vidudi
