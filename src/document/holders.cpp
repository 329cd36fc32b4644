/*
 * Walks through the document's actions, scripts, events, fields, bookmarks, named destinations and
 * links, and hands a visitor a reference to each action pointer or destination they hold. The
 * visitor can therefore repair or clear what it finds in place, without knowing where it is
 * stored.
 */
#include "document/holders.h"

#include <vector>

#include "document/document.h"
#include "document/state/annotations.h"
#include "document/state/catalog.h"
#include "document/state/forms.h"
#include "document/state/navigation.h"
#include "document/state/resources.h"

namespace Vidudi {
namespace {

// Asked of every annotation whenever a page goes: a dynamic_cast is too slow for that.
CPDFLinkAnnot* asLink(CPDFBaseAnnot& annotation) {
  // The static_cast checks nothing, so IsLink must be true for link annotations alone.
  return annotation.IsLink() ? static_cast<CPDFLinkAnnot*>(&annotation) : nullptr;
}

}  // namespace

void visitActionLinks(Document& doc, const ActionVisitor& visit) {
  using Kind = ActionHolder::Kind;
  const auto visitEvents = [&](std::vector<TEventAction>& events, Kind kind) {
    for (TEventAction& entry : events) visit(entry.action, {kind});
    // Erased only after the whole list was visited, since erasing within the loop would invalidate
    // its iterators.
    std::erase_if(events, [](const TEventAction& entry) { return !entry.action; });
  };

  const auto& actions = doc.annotations->actions;
  // Suppose A leads to B and B to C, listed in that order, and the visitor replaces a pointer to B
  // or C by what follows it. From behind, B loses C first and A then gets null; from the front, A
  // would be left with C.
  for (auto action = actions.rbegin(); action != actions.rend(); ++action)
    visit((*action)->next, {Kind::Action});
  CatalogState& catalog = *doc.catalog;
  for (const auto& script : catalog.javaScripts) visit(script->next, {Kind::Action});
  visit(catalog.openAction, {Kind::Opening});
  visitEvents(catalog.actions, Kind::Event);
  for (const auto& page : doc.pages) visitEvents(page->actions, Kind::Event);
  for (const auto& page : doc.resources->namedTemplates) visitEvents(page->actions, Kind::Event);
  for (const auto& field : doc.forms->fields) {
    visit(field->action, {Kind::Field});
    visitEvents(field->addActions, Kind::Field);
    visitEvents(field->data.valueEvents, Kind::Field);
  }
  for (const auto& bookmark : doc.navigation->outlines.items)
    visit(bookmark->action, {Kind::Bookmark, bookmark.get()});
  for (const auto& annotation : doc.annotations->annots) {
    CPDFLinkAnnot* link = asLink(*annotation);
    if (!link) continue;
    visit(link->action, {.kind = Kind::Link, .link = link});
    // Passed without the link, so the visitor can tell it from the link's current action.
    visit(link->uriAction, {Kind::Link});
  }
}

void visitDestinations(Document& doc, const std::function<void(CPDFDestination&)>& visit) {
  for (const auto& bookmark : doc.navigation->outlines.items) visit(bookmark->dest);
  for (const auto& named : doc.navigation->namedDests.all()) visit(*named);
  for (const auto& action : doc.annotations->actions) {
    if (action->dest) visit(*action->dest);
  }
  for (const auto& annotation : doc.annotations->annots) {
    CPDFLinkAnnot* link = asLink(*annotation);
    if (link && link->dest) visit(*link->dest);
  }
}

}  // namespace Vidudi
