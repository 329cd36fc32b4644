// The part of a page that came from a file and that the caller may have drawn beside. PDF/A has to tell them
// apart where the plain colours of the file mean something else than those that are drawn here.
#pragma once

#include <cstddef>
#include <string>

#include "content/content_state.h"
#include "document/context.h"

namespace Vidudi {

// Null where there is none, and where it has been changed since.
const ContentState::ImportedPart* findImportedPart(Document& doc, const CPDFPage& page);
// It reaches to the end of the content, as it is now. Does nothing on a page without
// PageResources::fileIntent.
void noteImportedPart(Document& doc, const CPDFPage& page, size_t start);
// After its bytes have been mended where they stand. It has to have been found before.
void noteMendedPart(Document& doc, const CPDFPage& page);
// Whether nothing has been drawn behind it yet.
bool endsWithImport(Document& doc, const CPDFPage& page);

// Finds the part again after a change of the content, when what is drawn beside it is still there.
class ImportedPartKeeper {
 public:
  ImportedPartKeeper(Document& doc, const CPDFPage& page);
  void FollowChange() const;

 private:
  Document& doc_;
  const CPDFPage& page_;
  bool isKnown_;
  std::string before_, behind_;
};

// Whether something is drawn beside it. Never in a tagged document: tags would have to follow their marks.
bool isDrawnBesideImport(Document& doc, CPDFPage& page);
// Then the part can become a template, and the page keeps what is drawn here.
void separateImportedPart(Context& context, CPDFPage& page);

}  // namespace Vidudi
