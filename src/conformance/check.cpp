// CheckConformance: the conversion to PDF/A-1b and the normalisation, step by step.
#include "conformance/check.h"

#include <algorithm>
#include <utility>
#include <vector>

#include "conformance/actions.h"
#include "conformance/annotations.h"
#include "conformance/colors.h"
#include "conformance/fonts.h"
#include "conformance/used_resources.h"
#include "content/imported_part.h"
#include "document/cpdf.h"
#include "document/state/annotations.h"
#include "document/state/catalog.h"
#include "document/state/findings.h"
#include "document/state/forms.h"
#include "document/state/layers.h"
#include "document/state/resources.h"
#include "interactive/annotations/free_text.h"
#include "interactive/forms/flatten.h"
#include "interactive/retire.h"

namespace Vidudi {
namespace {

using DEDIRO::CDrvException;
using DEDIRO::ResourceKind;
using DEDIRO::throwIfFailed;

// What both conversions do.

void checkNamesAndSignatures(Check& check) {
  const Findings& found = *check.context.doc.findings;
  // A name that is too long ends the conversion, while signature fields lead only to a warning.
  if (found.longName) throw CDrvException(kNameTooLong);
  if (found.signatureFields) check.context.Warn(kSignaturesDeleted);
}

// From now on a font that the caller selects is one that can be embedded.
void beginConversion(Context& context) {
  context.doc.resources->intentsForPDFA = true;
  context.fonts.BeginConversion();
}

// What would be drawn when the document is closed is drawn now, so that it is checked too.
void settleAppearances(Check& check) {
  if (check.IsForPDFA()) {  // it knows no transparency
    // The opacity is set before the free texts are drawn below, so their new appearances are made
    // opaque.
    for (const auto& annotation : check.context.doc.annotations->annots) annotation->opacity = 1;
  }
  createFreeTextAppearances(check.context);
  if (!check.Has(coFlattenFormFields)) return;
  // The order matters: flattening takes away the fields that have to be noted, and the note reads
  // needAppearances, which is therefore reset last.
  noteLostFields(check);
  throwIfFailed(flattenForm(check.context, Signatures::Keep));
  check.context.doc.forms->needAppearances = false;
}

// Content that is written although no page draws it by name.
std::vector<CPDFPage*> contentsBesidePages(const Check& check) {
  const ResourceState& resources = *check.context.doc.resources;
  std::vector<CPDFPage*> contents;
  for (const auto& page : resources.namedTemplates) {
    if (page->IsInUse()) contents.push_back(page.get());
  }
  if (check.IsForPDFA()) return contents;  // it has no soft masks
  // A group shared by several states is listed once for each of them. The passes then repeat their
  // answer instead of reading it again.
  for (const auto& state : resources.extGStates) {
    const CPDFSoftMask* mask = state->IsInUse() ? state->softMask.object : nullptr;
    if (auto* group = dynamic_cast<CPDFPage*>(mask ? mask->group : nullptr)) contents.push_back(group);
  }
  return contents;
}

void readWithAppearances(Check& check, CPDFPage& content, const ContentPass& read) {
  // The appearances go first, so that damaged ones are removed where that is allowed. A failure of
  // the content itself is always thrown.
  readAppearances(check, content, read);
  throwIfFailed(read(content));
}

// The subsets get their glyphs, and fonts that nothing selects are left out.
void collectGlyphs(Check& check, UsedResources& used) {
  // One pass and one `used` serve all pages and the contents beside them. Fonts are removed only
  // after the last reading, since an earlier removal would take a font that only a later page
  // selects.
  const ContentPass read = onceForEach([&](CPDFPage& content) { return used.Read(content); });
  for (const auto& page : check.context.doc.pages) readWithAppearances(check, *page, read);
  for (CPDFPage* content : contentsBesidePages(check)) readWithAppearances(check, *content, read);
  used.RemoveUnused(ResourceKind::Font);
}

void reportDeletions(Check& check) {
  const TConformanceStats& stats = check.stats;
  if (stats.deletedActions > 0) {
    check.Require(coDeleteActionsAndScripts, kHasProhibitedActions);
    check.context.Warn(kActionsDeleted, stats.deletedActions);
  }
  // Only prohibited annotations call for the option; lost fields merely add to the warning. With 2
  // prohibited annotations and 3 lost fields the option is required and the warning says 5, and
  // with the 3 fields alone there is just a warning.
  if (stats.prohibitedAnnots > 0) check.Require(coDeleteMultiMediaContents, kHasMultimedia);
  if (const uint32_t count = stats.prohibitedAnnots + check.lostFields; count > 0) {
    check.context.Warn(kAnnotationsDeleted, count);
  }
  if (stats.damagedAnnots > 0) check.context.Warn(kDamagedAnnotationsDeleted, stats.damagedAnnots);
  if (stats.printFlagsSet > 0) check.context.Warn(kPrintFlagsChanged, stats.printFlagsSet);
}

// PDF/A.

void checkImport(Check& check) {
  Document& doc = check.context.doc;
  checkNamesAndSignatures(check);
  if (doc.findings->metadataStreams) check.context.Warn(kMetadataDeleted);
  TEmbeddedFileList& attachments = doc.catalog->attachments;
  if (doc.findings->embeddedFiles || !attachments.files.empty()) {
    check.Require(coDeleteEmbeddedFiles, kHasEmbeddedFiles);
    retireAll(doc, attachments.files);
    check.context.Warn(kEmbeddedFilesDeleted);
  }
  // The collection leaves the catalog, and the document's list of objects takes it over.
  if (attachments.collection) doc.objects.push_back(std::move(attachments.collection));
  if (doc.findings->opiComments) {
    check.Require(coDeleteOPIComments, kHasOPIComments);
    check.context.Warn(kOPICommentsDeleted);
  }
}

// Layers, an XFA form and PostScript objects have no option that would remove them, so each ends
// the conversion. This runs before any content is rebuilt.
void refuseWhatCannotBeDeleted(Document& doc) {
  if (doc.layers->properties.HasContent()) throw CDrvException(kHasLayers);
  if (!doc.forms->xfa.empty()) throw CDrvException(kHasXFAForm);
  const auto isPostScript = [](const auto& form) { return form->GetResType() == ResourceKind::PostScript; };
  if (std::ranges::any_of(doc.templates, isPostScript)) throw CDrvException(kHasPostScript);
}

void buildContentsBy(Check& check, ColorMeaning meaning) {
  const DefaultSpaceSource defaults = defaultSpacesFor(check, meaning);
  // The known contents and the pass belong to one attempt. Another meaning starts with fresh ones
  // and builds the contents again instead of repeating answers found under the former meaning.
  KnownContents known;
  const ContentPass build = onceForEach([&](CPDFPage& content) {
    return buildPDFAContent(check.context, content, check.options, check.stats.colorUsage, defaults, &known);
  });
  // Annotations are prepared first, so that the appearances of deleted ones are not built. The
  // step returns 0 because its failures are thrown.
  const PageStep step = [&](CPDFPage& page) {
    PrepareAnnotationsPDFA(check, page);
    if (isDrawnBesideImport(check.context.doc, page) && hasOwnMeaning(check, meaning, page)) {
      separateImportedPart(check.context, page);
    }
    readAppearances(check, page, build);
    return 0;
  };
  throwIfFailed(buildPDFAPages(check.context, check.stats, check.options, defaults, step, &known));
  // The pass over the pages does not reach these contents, so their page entries are removed here
  // and they are built one by one.
  for (CPDFPage* page : contentsBesidePages(check)) {
    removePageEntriesPDFA(*page, check.stats);
    step(*page);
    throwIfFailed(build(*page));
  }
}

// Imported content starts in black, and need not say so.
uint32_t colorUsageOf(const Check& check) {
  return check.stats.colorUsage | (check.context.doc.findings->pagesImported ? cuGray : 0u);
}

// False when the colours cannot all have this meaning: then another pass has to give them a different one.
bool tryToBuild(Check& check, ColorMeaning meaning) {
  // Kept so that a failed attempt leaves no trace: colours it noted would otherwise count in the
  // next attempt and could ask for the wrong intent.
  const uint32_t before = check.stats.colorUsage;
  bool isRight = false;
  const int32_t code = codeOf([&] {
    buildContentsBy(check, meaning);
    const bool isCovered = isCoveredByIntent(check.context.doc, colorUsageOf(check));
    // Only the present intent can turn out wrong after a build that succeeded, by not covering the
    // colours used or by misleading. With another meaning a finished build is right.
    isRight = meaning != ColorMeaning::OfIntent || (isCovered && !check.intentMisleads);
  });
  // Mixed device spaces are the one failure that another meaning may cure. Any other code ends the
  // conversion.
  if (code < 0 && errorNumber(code) != errorNumber(kMixedDeviceSpaces)) throw CDrvException(code);
  if (!isRight) check.stats.colorUsage = before;
  return isRight;
}

// Builds the contents once for most documents, and again where the output intent leaves some colours out or
// would change them, or where a caller without profiles has colours of several kinds.
void buildContents(Check& check) {
  // Without an intent or a callback, the contents are first built for a single coming intent. If
  // they mix device spaces, they are built again for any profile, and a failure then is final.
  // With a callback there is no such second try.
  const bool hasIntent = !check.context.doc.resources->outputIntents.empty();
  if (hasIntent && tryToBuild(check, ColorMeaning::OfIntent)) return;
  if (check.onReplaceProfile) return buildContentsBy(check, ColorMeaning::OfComingIntent);
  if (!tryToBuild(check, ColorMeaning::OfComingIntent)) buildContentsBy(check, ColorMeaning::OfAnyProfile);
}

void removeUncheckedParts(const UsedResources& used) {
  // Fonts are missing from this list because collectGlyphs has removed them already. `used` must
  // have read all contents by now, or resources still needed would go.
  for (const ResourceKind kind : {ResourceKind::ColorSpace, ResourceKind::ExtGState, ResourceKind::Image,
                                  ResourceKind::Pattern, ResourceKind::Shading, ResourceKind::Template}) {
    used.RemoveUnused(kind);
  }
  for (CPDFPage* content : used.Contents()) {
    content->transparencyGroup = nullptr;  // all that is drawn has been found opaque
    content->lastModified.Clear();         // it dates private data, which is not imported
  }
}

int32_t convertToPDFA(Check& check) {
  Document& doc = check.context.doc;
  checkImport(check);
  // The version changes before the steps that follow, so that they work under PDF/A. The former
  // one is kept in case the result may not be called PDF/A.
  const int32_t formerVersion = std::exchange(doc.pdfVersion, pvPDFA_2005);
  beginConversion(check.context);
  refuseWhatCannotBeDeleted(doc);
  checkBookmarkActions(check);
  // Flattening comes before prepareFieldsPDFA, which refuses every field that is not a signature
  // and accepts groups only on the assumption that the form was flattened.
  settleAppearances(check);
  prepareFieldsPDFA(check);
  checkDocumentActions(check);
  deleteTransferFunctions(check);
  checkProfileVersions(check);

  // Done before the build, which takes any intent still present as the one to try first.
  deleteUnusableIntents(doc);
  buildContents(check);
  const bool hasAllFonts = embedFonts(check);
  UsedResources used(check.options);
  collectGlyphs(check, used);
  // Comes after the unused fonts are gone, so that a font nothing selects cannot fail the check.
  checkFontsPDFA(doc);
  removeUncheckedParts(used);

  // Retired first, so that settling the intent does not find one that would change the colours.
  if (check.intentMisleads) retireAll(doc, doc.resources->outputIntents);
  const TNeededIntent needed = settleIntentForPDFA(doc, colorUsageOf(check));
  // The counters are complete only here, after annotations, actions and appearances have all been
  // handled.
  reportDeletions(check);
  // Without font embedding and without an intent the call is a mere check, so the document keeps
  // its former version, as it does when a font could not be embedded.
  const bool isOnlyChecked = check.Has(coNoFontEmbedding) && doc.resources->outputIntents.empty();
  if (isOnlyChecked || !hasAllFonts) doc.pdfVersion = formerVersion;
  return needed;
}

// Normalisation.

void normalizeContents(Check& check) {
  KnownContents known;
  const ContentPass normalize =
      onceForEach([&](CPDFPage& content) { return normalizeContent(content, check.options, &known); });
  // Unlike the step for PDF/A, this one prepares no annotations; it only deletes those whose
  // appearance fails.
  const PageStep step = [&](CPDFPage& page) {
    readAppearances(check, page, normalize);
    return 0;
  };
  throwIfFailed(normalizePages(check.context, check.stats, check.options, step, &known));
  for (CPDFPage* content : contentsBesidePages(check)) readWithAppearances(check, *content, normalize);
}

int32_t normalizeDocument(Check& check) {
  Document& doc = check.context.doc;
  // A document without imported content is left as it is, and the answer is 0.
  if (!doc.findings->importedContent) return 0;
  checkNamesAndSignatures(check);
  beginConversion(check.context);
  settleAppearances(check);
  checkDocumentActions(check);
  if (check.Has(coDeleteTransferFuncs)) deleteTransferFunctions(check);
  checkProfileVersions(check);

  normalizeContents(check);
  embedFonts(check);
  UsedResources used(check.options);
  collectGlyphs(check, used);

  // Reported after all readings, as collectGlyphs may still find damaged appearances.
  reportDeletions(check);
  deleteUnusableIntents(doc);
  return 0;
}

int32_t checkConformance(Check check) {
  if (!check.context.HasDocument()) return kNoDocument;
  if (check.type != ctPDFA_1b_2005 && check.type != ctNormalize) return kUnknownConstant;
  Document& doc = check.context.doc;
  // Kept here as well, because an exception in convertToPDFA skips the line there that would
  // restore the version.
  const int32_t formerVersion = doc.pdfVersion;
  const int32_t result =
      codeOf([&] { return check.IsForPDFA() ? convertToPDFA(check) : normalizeDocument(check); });
  // Results from 0 upwards are no failures: for PDF/A they tell the caller which output intent is
  // still needed.
  if (result >= 0) return result;
  doc.pdfVersion = formerVersion;
  return asFatal(result);
}

}  // namespace

int32_t CPDF::CheckConformance(int32_t type, uint32_t options, const void* data,
                               TOnFontNotFoundProc onFontNotFound, TOnReplaceICCProfile onReplaceProfile) {
  return Guarded("CheckConformance", [&](Context& context) {
    // Subsets are always requested, whatever options the caller passes.
    return checkConformance(
        {context, type, options | coEmbedSubsets, data, onFontNotFound, onReplaceProfile});
  });
}

}  // namespace Vidudi
