#include "interactive/actions/scripts.h"

#include <string>
#include <utility>

#include "document/document.h"
#include "document/holders.h"
#include "document/state/annotations.h"
#include "document/state/catalog.h"
#include "interactive/checks.h"
#include "interactive/retire.h"

namespace Vidudi {
namespace {

bool isDetached(const CPDFAction& action, ActionHolder::Kind holder) {
  if (holder == ActionHolder::Kind::Action || holder == ActionHolder::Kind::Field) return false;
  return holder == ActionHolder::Kind::Event || action.type == atJavaScript;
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
  visitActionLinks(doc, [](CPDFAction*& action, const ActionHolder& holder) {
    if (!action || !isDetached(*action, holder.kind)) return;
    action = nullptr;
    // An imported link that had nothing else would lead to the first page.
    if (holder.link && !holder.link->dest) holder.link->dest = {.page = CPDFDestination::kLostPage};
  });
}

}  // namespace Vidudi
