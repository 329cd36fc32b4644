// Annotations: what lies on a page without being part of its content.
//
//   CPDFBaseAnnot       what all of them have
//     CPDFLinkAnnot     links to pages, web addresses and files
//     CPDFAnnotation    notes, marks, drawings ...: annotation_markup.h, annotation_3d.h
//       CPDFPopupAnnot  the window with the text of another annotation
//
// The document owns the annotations and most of what they point to; each page lists those that lie on it. A
// deleted annotation stays in these lists and is no longer in use. Form fields are no annotations here.
#pragma once

#include <array>
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "foundation/math/color.h"
#include "foundation/text/text.h"
#include "objects/annotation/border.h"
#include "objects/core/key_writer.h"
#include "objects/core/object.h"
#include "objects/navigation/destination.h"
#include "public/constants.h"

namespace Vidudi {

class CPDFAction;
class CPDFOCGroup;
class CPDFPage;

// The value of "/H"; empty for hmInvert, which is what viewers do without one.
std::string_view HighlightName(int32_t mode);

class CPDFBaseAnnot : public DEDIRO::CBaseObject {
 public:
  CPDFBaseAnnot(int32_t annotType, int32_t annotHandle) : type(annotType), handle(annotHandle) {}

  bool IsLink() const { return type == atPageLink || type == atWebLink || type == atFileLink; }

  int32_t WriteObject(ObjectWriter& writer) final;
  void VisitParts(const PartVisitor& visit) override;

  int32_t type;
  int32_t handle;  // index in the list of the document

  std::array<double, 4> rect{};  // x1, y1, x2, y2
  uint32_t color = NO_COLOR;     // packed RGB
  TBorder border;
  int32_t flags = afNone;
  int32_t highlightMode = hmNone;
  float opacity = 1;
  int32_t structParent = -1;  // key in the parent tree of the structure
  DEDIRO::TDualString name;   // unique on its page
  DEDIRO::TDualString modDate;
  CPDFPage* page = nullptr;
  int32_t otherPages = 0;          // that list it too, as some imported ones do
  CPDFPage* appearance = nullptr;  // a template
  CPDFOCGroup* optionalContent = nullptr;

 protected:
  // False when the annotation lacks something without which it cannot be written: kUnknownError.
  virtual bool isComplete() const { return true; }
  // The entries beyond those that all annotations have.
  virtual void writeKeys(KeyWriter& keys) const = 0;
  void writeBorder(KeyWriter& keys) const;

 private:
  void writeLinkBorder(KeyWriter& keys) const;
};

// By its type a link leads to a page, opens a web address or launches a file. A page link does the first that
// it has of: action, namedDest, dest. The others do their action afterwards.
class CPDFLinkAnnot : public CPDFBaseAnnot {
 public:
  CPDFLinkAnnot(int32_t annotType, int32_t annotHandle) : CPDFBaseAnnot(annotType, annotHandle) {
    border.isStated = true;
    highlightMode = hmInvert;
  }
  void VisitParts(const PartVisitor& visit) override;

  CPDFAction* action = nullptr;
  CPDFAction* uriAction = nullptr;  // what the link was before it became a page link
  const CPDFNamedDest* namedDest = nullptr;
  std::optional<CPDFDestination> dest;  // the first page when there is nothing else
  std::string target;                   // web address or file name, 8-bit

 protected:
  void writeKeys(KeyWriter& keys) const override;

 private:
  void writePageTarget(KeyWriter& keys) const;
};

class CPDFPopupAnnot;

// Also used as it is for kinds without entries of their own.
class CPDFAnnotation : public CPDFBaseAnnot {
 public:
  using CPDFBaseAnnot::CPDFBaseAnnot;

  // What the two colours are to a free text and a 3D model, which are boxes.
  uint32_t& Background() { return color; }
  uint32_t Background() const { return color; }
  uint32_t& FrameColor() { return backColor; }
  uint32_t FrameColor() const { return backColor; }

  // The points of marks, lines, polygons and ink go with the rectangle, and are stretched with it.
  void MoveTo(const std::array<double, 4>& newRect);
  // Such points, x and y, as they lie now.
  std::vector<float> Placed(std::vector<float> points) const;
  std::array<double, 4> Placed(std::array<double, 4> points) const;

  DEDIRO::TDualString author;
  DEDIRO::TDualString subject;
  DEDIRO::TDualString contents;
  DEDIRO::TDualString richContents;
  DEDIRO::TDualString creationDate;
  uint32_t backColor = NO_COLOR;  // inside of closed shapes and line endings
  CPDFPopupAnnot* popup = nullptr;
  CPDFAnnotation* inReplyTo = nullptr;
  bool replyGroup = false;  // not an answer: both are to be treated as one

 protected:
  void writeKeys(KeyWriter& keys) const override;

  // The rectangle to which the points belong as they are stored, once it has moved. They stay as they were
  // given, so that their shape comes back after the rectangle had no height.
  std::optional<std::array<double, 4>> drawnFor_;
};

class CPDFPopupAnnot : public CPDFAnnotation {
 public:
  explicit CPDFPopupAnnot(int32_t annotHandle) : CPDFAnnotation(atPopUp, annotHandle) {}

  CPDFAnnotation* parent = nullptr;  // whose text it shows; required
  bool open = false;

 protected:
  bool isComplete() const override { return parent; }
  void writeKeys(KeyWriter& keys) const override;
};

}  // namespace Vidudi
