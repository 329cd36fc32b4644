// Colour under a conformance check: transfer functions, ICC profiles and output intents.
#pragma once

#include "conformance/check.h"

namespace Vidudi {

void deleteTransferFunctions(Check& check);
// The caller is asked to replace each profile that is newer than version 2, or does not suit its space.
void checkProfileVersions(Check& check);
// What plain colours mean, unless they come from a file whose output intent says something else. Where the
// caller gives profiles, these go before an intent that is still to come.
enum class ColorMeaning {
  OfIntent,        // that the document has
  OfComingIntent,  // that the caller will add
  OfAnyProfile,    // of the document, where colours of several kinds leave no other way
};
DefaultSpaceSource defaultSpacesFor(Check& check, ColorMeaning meaning);
// Whether plain colours of the content can mean something else than those that are drawn here.
bool hasOwnMeaning(const Check& check, ColorMeaning meaning, const CPDFPage& content);

// Of several intents none stays, nor does one whose profile is too new.
void deleteUnusableIntents(Document& doc);
// Whether the document has an intent for all of these colours, TColorUsage. RGB beside CMYK is thrown.
bool isCoveredByIntent(const Document& doc, uint32_t colorUsage);
// Deletes an intent that does not cover the colours, and tells which one is needed.
TNeededIntent settleIntentForPDFA(Document& doc, uint32_t colorUsage);

}  // namespace Vidudi
