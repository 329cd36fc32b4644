// Who holds an action or a destination, told once for everyone who follows, repairs or deletes them.
//
//   visitDestinations(doc, [&](CPDFDestination& dest) { if (dest.page == from) dest.page = to; });
#pragma once

#include <functional>

#include "objects/navigation/action.h"
#include "objects/navigation/destination.h"

namespace Vidudi {

class CPDFLinkAnnot;
class TBookmark;
struct Document;

struct ActionHolder {
  enum class Kind {
    Action,   // or a script of the document, which leads on to the next of its chain
    Opening,  // of the document
    Event,    // of the document or a page
    Field,
    Bookmark,
    Link,
  };
  Kind kind;
  TBookmark* bookmark = nullptr;
  CPDFLinkAnnot* link = nullptr;  // null for what a page link did before it became one
};

// Each pointer to an action; it may be null, and the visitor may change it. Chains are visited from behind.
// An event that is left without an action is removed.
using ActionVisitor = std::function<void(CPDFAction*& action, const ActionHolder& holder)>;
void visitActionLinks(Document& doc, const ActionVisitor& visit);

// Also those that are lost already.
void visitDestinations(Document& doc, const std::function<void(CPDFDestination&)>& visit);

}  // namespace Vidudi
