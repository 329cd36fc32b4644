// 3D models and the views from which they are shown. Annotations put a model on a page: annotation_3d.h.
#pragma once

#include <array>
#include <cstdint>
#include <memory>
#include <optional>
#include <vector>

#include "foundation/math/color.h"
#include "foundation/text/text.h"
#include "objects/core/key_writer.h"
#include "objects/core/object.h"
#include "objects/core/stream_object.h"
#include "public/constants.h"

namespace Vidudi {

class CPDFPage;

struct T3DScale {
  int32_t kind = st3DWidth;
  double value = 1;  // for st3DValue: the diameter in points of what the camera sees
};

// How the scene is projected onto the view, and how the view is fitted into the annotation.
struct T3DProjection {
  int32_t type = pt3DOrthographic;
  double fieldOfView = 0;  // of a perspective projection, in degrees
  double orthoScale = 0;   // of an orthographic projection; 0 leaves it to the viewer
  std::optional<T3DScale> scale;
  bool clipping = false;  // by these two distances, otherwise by the viewer
  double nearDistance = 0;
  double farDistance = 0;

  void Write(KeyWriter& keys) const;
};

struct T3DBackground {
  int32_t colorSpace = esDeviceRGB;  // a device space
  uint32_t color = 0xFFFFFF;
  bool entireAnnot = false;  // also behind what the view box leaves free

  void Write(KeyWriter& keys) const;
};

class CPDF3DViewDict : public DEDIRO::CBaseObject {
 public:
  int32_t WriteObject(ObjectWriter& writer) override;
  void VisitParts(const PartVisitor& visit) override;

  DEDIRO::TDualString name;          // for the user
  DEDIRO::TDualString internalName;  // by which actions and annotations refer to it
  int32_t matrixSource = 0;  // where the camera stands: 1 by `matrix`, 2 by the model's `path`; 0 unknown
  std::optional<std::array<double, 12>> matrix;  // from camera to world coordinates
  std::vector<DEDIRO::TDualString> path;         // of nodes in the model
  double camDistance = 0;                        // from the camera to the centre of its orbit
  std::optional<T3DProjection> projection;
  std::optional<T3DBackground> background;
  int32_t renderMode = rmNotSet;
  int32_t lightingScheme = lsNotSet;
  CPDFPage* overlay = nullptr;  // a template that is drawn over the view

 private:
  void writeCamera(KeyWriter& keys) const;
};

// The view with which a model is shown first: a view that belongs to this record, or one of the model's own
// by its internal name, or by a letter (D default, F first, L last). The first that is set counts.
struct T3DViewRef {
  std::unique_ptr<CPDF3DViewDict> view;
  DEDIRO::TDualString internalName;
  char letter = 'D';

  void Write(std::string_view key, KeyWriter& keys) const;
};

// The model itself.
class CPDF3DStream : public CPDFStreamObj {
 public:
  int32_t WriteObject(ObjectWriter& writer) override;
  void VisitParts(const PartVisitor& visit) override;

  bool isPRC = false;  // otherwise its format is U3D
  std::vector<std::unique_ptr<CPDF3DViewDict>> views;
  std::optional<T3DViewRef> defaultView;
  DEDIRO::CBaseObject* resources = nullptr;
  std::unique_ptr<CPDFStreamObj> onInstantiate;  // a script that runs when the model comes to life
};

}  // namespace Vidudi
