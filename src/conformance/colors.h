// Colour under a conformance check: transfer functions, ICC profiles and output intents.
#pragma once

#include "conformance/check.h"

namespace Vidudi {

void deleteTransferFunctions(Check& check);
// The caller is asked to replace each profile that is newer than version 2, or does not suit its space.
void checkProfileVersions(Check& check);
// Those of the document, or else new ones with the caller's profiles.
DefaultSpaceSource defaultSpacesOf(Check& check);

// Of several intents none stays, nor does one whose profile is too new.
void deleteUnusableIntents(Document& doc);
// Also deletes an intent that does not cover the colours, TColorUsage. RGB beside CMYK is thrown.
TNeededIntent settleIntentForPDFA(Document& doc, uint32_t colorUsage);

}  // namespace Vidudi
