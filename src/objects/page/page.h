// CPDFPage: a page, and everything else that has a box, a content stream and resources of its own.
//
// The resource kind says which of them it is:
//   Page           a page of the document
//   NamedTemplate  a page that is kept under a name, for forms that add it later
//   Template       a form XObject, placed on pages
//   PostScript     a PostScript XObject
//   Pattern        a tiling or shading pattern: CPDFPattern, objects/page/pattern.h
// The first two write a dictionary and their content as an object behind it, the others are streams
// themselves.
//
// The document owns the pages and all that they refer to. Drawing operations append to `content` through the
// content writer of the open page and register what they use (AddResource). What a caller may set freely is a
// plain member; an entry with its default is not written.
#pragma once

#include <array>
#include <cstdint>
#include <memory>
#include <optional>
#include <vector>

#include "foundation/math/matrix.h"
#include "foundation/text/text.h"
#include "objects/core/pdf_name.h"
#include "objects/core/stream_object.h"
#include "objects/navigation/action.h"
#include "objects/page/page_objects.h"
#include "objects/page/page_resources.h"
#include "objects/page/page_swap.h"
#include "public/constants.h"

namespace Vidudi {

class CPDFImage;
class CPDFOCGroup;
class CPDFPage;
class CPDFSeparationInfo;
class CPDFTransparencyGroup;
class TImportRef;

using Box = std::array<double, 4>;  // x1, y1, x2, y2

// In whichever order its corners stand.
constexpr bool hasArea(const Box& box) { return box[0] != box[2] && box[1] != box[3]; }
// The media box of a page, or what readers take for one without an area. As the box of a template, that would
// hide all of it.
Box shownBox(const Box& mediaBox);
// The upright box around the box as the matrix leaves it.
Box mappedBox(const Box& box, const DEDIRO::Matrix& matrix);
// Moves and stretches one box into the other. A side without length is only moved.
DEDIRO::Matrix matrixBetween(const Box& from, const Box& to);

// The content stream. It may wait in the swap file of the document, and what was imported may stay
// compressed: Load it before it is read or continued.
class PageContent : public CPDFStreamObj {
 public:
  explicit PageContent(uint32_t growBy) : CPDFStreamObj(growBy) {}
  int32_t Load();
  int32_t WriteObject(ObjectWriter& writer) override;

  // Notes the zlib stream of which the present content was made. It takes the place of the content in
  // ReturnToOriginal, or else in the output, unless something has been drawn or changed until then.
  void NoteOriginal(DEDIRO::Bytes original);
  bool HasOriginal() const { return !original_.empty(); }
  void ReturnToOriginal();

  // Loads it in the form in which it goes to the output, and tells which that is.
  int32_t LoadForOutput(const ObjectWriter& writer, StreamOptions& options);

  size_t HashOfStart(size_t size) const;

  SwappedData swapped;
  // The start of the content that is known to leave the graphics state as it found it, while its hash fits.
  size_t enclosedSize = 0;
  size_t enclosedHash = 0;

 private:
  int32_t unpack();

  DEDIRO::Bytes original_;
  size_t sizeOfPlain_ = 0;  // of the content that the original stands for
  size_t hashOfPlain_ = 0;
  bool isPacked_ = false;  // the stream holds the original
};

// What turns drawing calls into the operators of one page; content/ has the only kind.
class PageWriter {
 public:
  virtual ~PageWriter() = default;
  // Negative once something that was drawn has been lost.
  virtual int32_t GetError() const = 0;
};

// What a template or a pattern says of its content. A copy for one page takes all of it over.
struct FormEntries {
  Box mediaBox = {0, 0, 595, 842};   // the bounding box of templates and patterns
  DEDIRO::Matrix matrix;             // of templates and patterns
  DEDIRO::TDualString lastModified;  // a date

  // Keys of the structure's parent tree: for the marked content in here, and for a template as a whole.
  int32_t structParents = -1;
  int32_t structParent = -1;

  CPDFTransparencyGroup* transparencyGroup = nullptr;
  CPDFStreamObj* metadata = nullptr;
  CPDFOCGroup* optionalContent = nullptr;
  CPDFPage* parent = nullptr;     // what was open when this template or pattern was begun
  bool borrowsResources = false;  // the content has no /Resources of its own, and uses those of its page
};

class CPDFPage : public DEDIRO::CBaseResource, public PageResources, public FormEntries {
 public:
  explicit CPDFPage(uint32_t growBy = 512, DEDIRO::ResourceKind kind = DEDIRO::ResourceKind::Page);

  // Boxes. An absent box has no value; the media box is always there. A box less than one unit wide removes
  // the one that is set, and is ignored as a media box.
  std::optional<Box> GetBox(int32_t kind) const;
  void SetBox(int32_t kind, const Box& box);
  Box ClipRectToMediaBox(const Box& box) const;
  void ClipBoxesToMediaBox();
  // The media and the crop box are replaced; the others stay as they are where this page has none.
  void CopyBoxesScaled(CPDFPage& destination, double sx, double sy) const;

  // Turns the page clockwise together with the coordinates for its content, by a multiple of 90 degrees from
  // where it was at first. Until ResetOrientation all boxes are those of the turned page.
  void SetOrientation(int32_t angle);
  void ResetOrientation();
  bool IsOrientationApplied() const { return orientationApplied_; }
  // From the coordinates of the turned page to those of its content.
  const DEDIRO::Matrix& GetTurn() const { return turn_; }
  // For a template of this size: the matrix that turns it by a multiple of 90 degrees into its own corner.
  void SetRotationMatrix(int32_t angle, double width, double height);

  // The page itself, or the one on which this template or pattern was begun; may be null.
  CPDFPage* GetPage();

  void AddAnnot(DEDIRO::CBaseObject& annotation) { annots.Add(annotation); }
  void AddField(DEDIRO::CBaseObject& field) { fields.Add(field); }
  // Ascending; the functions give the key of a field. Fields without a name come first.
  template <class PositionOf>
  void SortFieldsByPosition(PositionOf positionOf) {
    fields.Sort([&](const auto* a, const auto* b) { return positionOf(*a) < positionOf(*b); });
  }
  template <class NameOf>
  void SortFieldsByName(NameOf nameOf) {
    fields.Sort([&](const auto* a, const auto* b) { return DEDIRO::textLess(nameOf(*a), nameOf(*b)); });
  }

  // Forgets also the transparency group and the separation information.
  void ClearResources();
  // What is drawn on a template that borrows its resources needs a list of its own, with all that it has
  // used.
  void KeepBorrowedResources(const PageResources& lender);

  // Gives the destination what it does not have itself: group, transition, thumbnail and so on; and all
  // actions.
  void MovePageObjectsTo(CPDFPage& destination);

  // The content of a finished page may leave the memory. Load it before it is read or continued; the writer
  // does so by itself.
  int32_t SwapOutContent() { return content.swapped.SwapOut(content); }
  int32_t LoadContent() { return content.Load(); }
  void SetSwapFile(TSwapFile* file) { content.swapped.SetSwapFile(file); }

  int32_t WriteObject(ObjectWriter& writer) override;
  void VisitParts(const PartVisitor& visit) override;

  Box cropBox{};  // counts as set when it is wider than 1
  std::optional<Box> artBox, bleedBox, trimBox;
  int32_t rotate = 0;  // degrees
  double userUnit = 1;

  PageObjects annots;
  PageObjects fields;
  std::vector<DEDIRO::CBaseObject*> beads;  // of article threads, which number and write them
  std::vector<TEventAction> actions;
  int32_t duration = -1;  // seconds
  int32_t tabOrder = toNone;
  DEDIRO::TDualString templateName;  // under which the document lists a NamedTemplate
  TPDFName templateInstantiated;

  CPDFSeparationInfo* separationInfo = nullptr;
  TImportRef* boxColorInfo = nullptr;  // these two as they stood in an imported file
  TImportRef* transition = nullptr;
  CPDFImage* thumbnail = nullptr;

  int32_t index = -1;       // in the document's list, where the creator notes it
  uint32_t parentNode = 0;  // object number of the page-tree node
  PageContent content;
  std::unique_ptr<PageWriter> writer;  // while the page is open

  // Where the last text ended.
  double lastTextX = 0;
  double lastTextY = 0;
  uint32_t savedStates = 0;  // graphics states saved on this page and not restored

 protected:
  void writeMatrix(KeyWriter& keys) const;
  // "/Resources" and the keys that all kinds share.
  void writeCommonKeys(KeyWriter& keys) const;
  // Ends an object that is the content stream itself, as LoadForOutput has left it.
  int32_t endWithContent(ObjectDict& object, const StreamOptions& options);
  void visitCommonParts(const PartVisitor& visit) const;

 private:
  bool hasOwnContentObject() const;
  void writePageKeys(KeyWriter& keys) const;
  void writeTemplateKeys(KeyWriter& keys) const;
  void mapBoxes(const DEDIRO::Matrix& matrix);

  bool orientationApplied_ = false;
  DEDIRO::Matrix turn_;
};

}  // namespace Vidudi
