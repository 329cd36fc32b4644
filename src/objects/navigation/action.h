// CPDFAction: what a viewer does when something happens, such as going to a page or running a script.
//
// The document owns the actions. Bookmarks, links, fields, pages and the catalogue refer to the first action
// of a chain; `next` leads on. A chain may be shared, or lead back to itself.
//
//   auto action = std::make_unique<CPDFAction>(atURI);
//   action->text.AssignAnsi("https://example.com", true);
#pragma once

#include <cstddef>
#include <cstdint>
#include <memory>
#include <optional>
#include <string_view>
#include <vector>

#include "foundation/text/text.h"
#include "objects/core/object.h"
#include "objects/navigation/destination.h"
#include "objects/page/transition.h"
#include "public/constants.h"

namespace Vidudi {

class CPDF3DViewDict;
class CPDFBaseAnnot;
class CPDFField;
class CPDFOCGroup;
struct ImportedList;

// How a program is started, for viewers on Windows.
struct TWinLaunchParams {
  DEDIRO::TDualString file;
  DEDIRO::TDualString directory;
  DEDIRO::TDualString parameters;
  bool print = false;
};

struct TOCGStateEntry {
  int32_t state = 1;  // 0 off, 1 on, 2 toggle
  std::vector<CPDFOCGroup*> groups;
};

struct TOCGStateList {
  bool preserveRB = true;  // switching a layer on switches off those that exclude it
  std::vector<TOCGStateEntry> entries;
};

// The fields of an action as they stand in the file. Actions that act on the same fields share it.
class CPDFFieldList : public DEDIRO::CBaseObject {
 public:
  size_t size() const { return named.size() + widgets.size(); }
  void WriteArray(ObjectWriter& writer) const;
  int32_t WriteObject(ObjectWriter& writer) override;

  std::vector<CPDFField*> named;  // as viewers know them: only some find fields by reference
  // Without a name, or hidden alone of all with their name; and groups that are too large to be resolved.
  std::vector<CPDFField*> widgets;
};

class CPDFAction : public DEDIRO::CBaseObject {
 public:
  explicit CPDFAction(int32_t actionType) : type(actionType), scriptStream_(*this) {}

  // For atLaunch. Opening a file without further parameters works on every system.
  void SetLaunchParams(int32_t operation, std::string_view file, std::string_view directory,
                       std::string_view parameters);

  // A go-to action without a destination is refused with kUnknownError.
  int32_t WriteObject(ObjectWriter& writer) override;
  void VisitParts(const PartVisitor& visit) override;

  // Where a go-to action leads. Null for all others.
  const CPDFDestination* Destination() const;
  // atReset, atSubmit: it acts on all fields but those that it lists.
  bool SparesFields() const;
  // A long list that several actions have stands in the file once.
  bool SharesFields() const;

  static constexpr int32_t kNoBead = 0x7FFFFFFF;

  int32_t type;
  CPDFAction* next = nullptr;
  int32_t timesAttached = 0;  // to events and other actions, which share what follows it

  // The script, the URI, the URL of a submit action, the title of a movie; otherwise the name of a file.
  DEDIRO::TDualString text;
  // atGoToR      page of the other file, from 0, unless it has a remoteDest
  // atNamed      0 first page, 1 last page, 2 next page ... 14 quit
  // atMovie      0 play, 1 stop, 2 pause, 3 resume
  // atThread     index of the bead, or kNoBead
  // atReset      not 0: the fields are those that keep their values
  // atSubmit     the flags of the format
  // atGoTo3DView without a view3D, which of the annotation's views: 'D', 'F', 'L', 'N', 'P' or 0
  int32_t param = 0;

  std::optional<CPDFDestination> dest;       // atGoTo, unless it has a namedDest
  const CPDFNamedDest* namedDest = nullptr;  // atGoTo
  DEDIRO::TDualString remoteDest;            // atGoToR: a destination that the other file knows by name
  DEDIRO::TDualString threadDest;            // atThread
  DEDIRO::TDualString name;                  // of a script that belongs to the document, in its name tree
  bool newWindow = false;                    // atGoToR with a remoteDest, atLaunch
  bool hide = false;                         // atHide: hides the fields, or shows them
  std::vector<CPDFField*> fields;            // atHide, atReset, atSubmit: what the caller listed
  const ImportedList* imported = nullptr;    // further ones, which may not be in the document (yet)
  bool listsFields = false;                  // none of them is not the same as all
  std::shared_ptr<CPDFFieldList> fieldList;  // all that were named, if any, when the document is written
  CPDFBaseAnnot* targetAnnot = nullptr;      // atGoTo3DView, atMovie
  CPDF3DViewDict* view3D = nullptr;          // atGoTo3DView
  std::unique_ptr<TWinLaunchParams> winLaunch;
  std::unique_ptr<TOCGStateList> ocgStates;
  std::unique_ptr<TTransition> transition;

 private:
  // A long script stands behind its action, as a stream that can be compressed.
  class ScriptStream : public DEDIRO::CBaseObject {
   public:
    explicit ScriptStream(const CPDFAction& action) : action_(action) {}
    int32_t WriteObject(ObjectWriter& writer) override;

   private:
    const CPDFAction& action_;
  };

  bool hasScriptStream() const;
  void writeJavaScript(KeyWriter& keys) const;

  ScriptStream scriptStream_;
};

// What a field, a page or the document does on an event: the first action of a chain.
struct TEventAction {
  CPDFAction* action;
  int32_t event;  // TObjEvent
};

}  // namespace Vidudi
