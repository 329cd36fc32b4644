#include "interactive/actions/scripts.h"

#include <string>
#include <utility>

#include "document/document.h"
#include "document/state/annotations.h"
#include "document/state/catalog.h"
#include "document/state/navigation.h"
#include "document/state/resources.h"
#include "interactive/checks.h"
#include "interactive/retire.h"

namespace Vidudi {
namespace {

bool detachScript(CPDFAction*& action) {
  if (!action || action->type != atJavaScript) return false;
  action = nullptr;
  return true;
}

}  // namespace

int32_t addJavaScript(Document& doc, DEDIRO::TDualString name, DEDIRO::TDualString script) {
  require(!name.empty() && !script.empty(), kEmptyText);
  require(!findJavaScript(doc, name), kDuplicateScriptName);
  doc.catalog->AddJavaScript(std::move(name), std::move(script));
  return nextHandle(doc.catalog->javaScripts) - 1;
}

// Renaming can give two scripts one name: then it is the one that is nearest to an end of the list.
CPDFAction* findJavaScript(const Document& doc, const DEDIRO::TDualString& name) {
  const std::u16string wanted = name.toUnicode();
  const auto& scripts = doc.catalog->javaScripts;
  for (size_t step = 0; step < scripts.size(); ++step) {
    CPDFAction& script = *scripts[step % 2 == 0 ? step / 2 : scripts.size() - 1 - step / 2];
    if (script.name.length() == wanted.size() && script.name.toUnicode() == wanted) return &script;
  }
  return nullptr;
}

void deleteJavaScripts(Document& doc) { retireAll(doc, doc.catalog->javaScripts); }

void detachJavaScriptActions(Document& doc) {
  doc.catalog->actions.clear();
  detachScript(doc.catalog->openAction);
  for (const auto& page : doc.pages) page->actions.clear();
  for (const auto& page : doc.resources->namedTemplates) page->actions.clear();
  for (const auto& bookmark : doc.navigation->outlines.items) detachScript(bookmark->action);
  for (const auto& annotation : doc.annotations->annots) {
    auto* link = dynamic_cast<CPDFLinkAnnot*>(annotation.get());
    // An imported link that had nothing else would lead to the first page.
    if (link && detachScript(link->action) && !link->dest) link->dest = {.page = CPDFDestination::kLostPage};
  }
}

}  // namespace Vidudi
