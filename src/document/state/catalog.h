// CatalogState: what belongs to the document as a whole: how a viewer opens and prints it, its scripts and
// its attachments.
#pragma once

#include <cstdint>
#include <map>
#include <set>
#include <string>
#include <utility>
#include <vector>

#include "document/state/handles.h"
#include "foundation/text/text.h"
#include "objects/catalog/file_spec.h"
#include "objects/catalog/viewer_prefs.h"
#include "objects/navigation/action.h"
#include "public/constants.h"

namespace Vidudi {

struct CatalogState {
  // A script that runs when the document is opened. Its handle is its index in `javaScripts`.
  CPDFAction& AddJavaScript(DEDIRO::TDualString name, DEDIRO::TDualString script) {
    CPDFAction& action = createIn<CPDFAction>(javaScripts, atJavaScript);
    action.name = std::move(name);
    action.text = std::move(script);
    return action;
  }

  int32_t pageLayout = plDefault;
  int32_t pageMode = pmUseNone;
  TViewerPreferences viewerPreferences;  // with the print settings
  DEDIRO::TDualString language;
  // What callers hold of the document information. Its entries move, and have other forms.
  std::map<int32_t, std::u16string> returnedInfo;  // by entry
  std::set<std::string> returnedInfoKeys;

  CPDFAction* openAction = nullptr;   // these are among the document's actions
  std::vector<TEventAction> actions;  // before and after saving, printing and closing
  OwnedList<CPDFAction> javaScripts;  // those without a script are not written

  TEmbeddedFileList attachments;  // with the collection that shows them

  std::string fileComments;  // lines that begin with "%", behind the end of the file
};

}  // namespace Vidudi
