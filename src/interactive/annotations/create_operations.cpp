// The operations that make links and comments, and the settings that these take.
#include "document/cpdf.h"
#include "foundation/text/caller_text.h"
#include "foundation/text/encoding.h"
#include "foundation/text/view.h"
#include "interactive/annotations/links.h"
#include "interactive/annotations/markup.h"
#include "interactive/annotations/properties.h"
#include "interactive/checks.h"
#include "interactive/navigation/destinations.h"
#include "objects/navigation/url.h"

namespace Vidudi {

using DEDIRO::UnicodeToUTF8;
using DEDIRO::viewOrEmpty;
using DEDIRO::withoutMark;

// Flags add up over calls: with 4 held, passing 64 leaves 68. Passing afNone is the one way to
// drop flags; to remove a single flag, clear them and set the rest again.
int32_t CPDF::SetAnnotFlags(int32_t flags) {
  return Guarded("SetAnnotFlags", [&](Context& context) {
    int32_t& known = context.doc.annotations->annotFlags;
    known = flags == afNone ? flags : known | flags;
  });
}

int32_t CPDF::GetAnnotFlags() {
  return Answer("GetAnnotFlags", [](Context& context) { return context.doc.annotations->annotFlags; });
}

// The value is a default for what comes later. createNote and createFileAnnot copy it into the
// annotation as they make it, so a change does not recolour notes and attachments that already
// exist.
int32_t CPDF::SetIconColor(uint32_t color) {
  return Guarded("SetIconColor", [&](Context& context) { context.doc.annotations->iconColor = color; });
}

uint32_t CPDF::GetIconColor() {
  return Answer("GetIconColor", [](Context& context) { return context.doc.annotations->iconColor; });
}

// beginLink copies the mode into each new link; links made earlier keep the one they got. The
// number is stored as it comes, without a check of its range.
int32_t CPDF::SetLinkHighlightMode(int32_t mode) {
  return Guarded("SetLinkHighlightMode",
                 [&](Context& context) { context.doc.annotations->linkHighlightMode = mode; });
}

int32_t CPDF::GetLinkHighlightMode() {
  return Answer("GetLinkHighlightMode",
                [](Context& context) { return context.doc.annotations->linkHighlightMode; });
}

int32_t CPDF::PageLink(double x, double y, double width, double height, int32_t page) {
  return Guarded("PageLink", [&](Context& context) {
    // This stands first so that whatever it refuses about the page is reported ahead of a fault in
    // the destination, and before any link is begun.
    pageForAnnot(context);
    return createPageLink(context, {x, y, width, height}, {.page = pageIndexOf(page)});
  });
}

int32_t CPDF::PageLink2(double x, double y, double width, double height, int32_t namedDest) {
  return Guarded("PageLink2", [&](Context& context) {
    pageForAnnot(context);
    // The link will keep the address of the entry found here, not a copy of it.
    return createNamedLink(context, {x, y, width, height}, namedDestAt(context.doc, namedDest));
  });
}

int32_t CPDF::PageLinkEx(double x, double y, double width, double height, int32_t destType, int32_t page,
                         double a, double b, double c, double d) {
  return Guarded("PageLinkEx", [&](Context& context) {
    pageForAnnot(context);
    // The destination is made while the arguments are evaluated, thus before createPageLink begins
    // the annotation. A type or page that makeDestination refuses therefore leaves no half-made
    // link behind.
    return createPageLink(context, {x, y, width, height},
                          makeDestination(context.doc, page, destType, {a, b, c, d}));
  });
}

int32_t CPDF::WebLinkA(double x, double y, double width, double height, const char* url) {
  return Guarded("WebLink", [&](Context& context) {
    pageForAnnot(context);
    // The test is on the pointer alone: null ends the call with kEmptyText before the address is
    // read.
    require(url, kEmptyText);
    return createTargetLink(context, {x, y, width, height}, atWebLink, urlBytes(viewOrEmpty(url)));
  });
}

int32_t CPDF::WebLinkW(double x, double y, double width, double height, const char16_t* url) {
  // Both variants give Guarded the same name, without the closing letter, so whatever uses that
  // name sees one operation. The same holds for the other pairs below.
  return Guarded("WebLink", [&](Context& context) {
    pageForAnnot(context);
    return createTargetLink(context, {x, y, width, height}, atWebLink, urlBytes(requireText(url)));
  });
}

int32_t CPDF::FileLink(double x, double y, double width, double height, const char* file) {
  return Guarded("FileLink", [&](Context& context) {
    pageForAnnot(context);
    // A file name does not go through urlBytes as a web address does. changeLinkTarget draws the
    // same line between the two kinds, so a change to one has to be made in the other.
    return createTargetLink(context, {x, y, width, height}, atFileLink, withoutMark(viewOrEmpty(file)));
  });
}

int32_t CPDF::FileLinkW(double x, double y, double width, double height, const char16_t* file) {
  return Guarded("FileLink", [&](Context& context) {
    pageForAnnot(context);
    // A link keeps its target as one byte string, whichever variant made it, so the wide name
    // becomes UTF-8 here. findLink includes the UTF-8 form of the wanted text in its comparison
    // for such names.
    return createTargetLink(context, {x, y, width, height}, atFileLink, UnicodeToUTF8(viewOrEmpty(file)));
  });
}

int32_t CPDF::ChangeLinkAnnot(int32_t handle, const char* url) {
  return Guarded("ChangeLinkAnnot", [&](Context& context) {
    // The handle is looked up before the text is tested, so with both wrong the caller hears of
    // the handle.
    CPDFBaseAnnot& link = annotAt(context.doc, handle);
    changeLinkTarget(link, requireText(url));
  });
}

int32_t CPDF::FindLinkAnnot(const char* url) {
  // Finding nothing is an ordinary result here and not an error: findLink gives -1 for it, and
  // also for an empty address.
  return AnswerNumber("FindLinkAnnot",
                      [&](Context& context) { return findLink(context.doc, viewOrEmpty(url)); });
}

const char* CPDF::GetAnnotLink(int32_t handle) {
  // The pointer from linkTarget leads into the string that the annotation or its action keeps. It
  // holds until that string is changed, for example by ChangeLinkAnnot, or destroyed; a caller who
  // needs the text longer has to copy it.
  return Answer("GetAnnotLink", [&](Context& context) { return linkTarget(annotAt(context.doc, handle)); });
}

int32_t CPDF::TextAnnotA(double x, double y, double width, double height, const char* author,
                         const char* text, int32_t icon, bool open) {
  return Guarded("TextAnnot", [&](Context& context) {
    // commentOf is a template over the character type, so the narrow and the wide variant differ
    // in nothing but their pointers. The subject is left at its default, null.
    return createNote(context, {x, y, width, height}, commentOf(author, text), icon, open);
  });
}

int32_t CPDF::TextAnnotW(double x, double y, double width, double height, const char16_t* author,
                         const char16_t* text, int32_t icon, bool open) {
  return Guarded("TextAnnot", [&](Context& context) {
    return createNote(context, {x, y, width, height}, commentOf(author, text), icon, open);
  });
}

int32_t CPDF::StampAnnotA(int32_t stamp, double x, double y, double width, double height, const char* author,
                          const char* subject, const char* text) {
  return Guarded("StampAnnot", [&](Context& context) {
    // commentOf takes the text second and the subject last, while the caller gives the subject
    // before the text. All three are pointers of one type, so the compiler would not notice if
    // they were swapped.
    return createStamp(context, {x, y, width, height}, commentOf(author, text, subject), stamp);
  });
}

int32_t CPDF::StampAnnotW(int32_t stamp, double x, double y, double width, double height,
                          const char16_t* author, const char16_t* subject, const char16_t* text) {
  return Guarded("StampAnnot", [&](Context& context) {
    return createStamp(context, {x, y, width, height}, commentOf(author, text, subject), stamp);
  });
}

int32_t CPDF::FreeTextAnnotA(double x, double y, double width, double height, const char* author,
                             const char* text, int32_t align) {
  return Guarded("FreeTextAnnot", [&](Context& context) {
    // Empty text and a box that is too small are refused in createFreeText, which serves both
    // variants; here the values are only passed on.
    return createFreeText(context, {x, y, width, height}, commentOf(author, text), align);
  });
}

int32_t CPDF::FreeTextAnnotW(double x, double y, double width, double height, const char16_t* author,
                             const char16_t* text, int32_t align) {
  return Guarded("FreeTextAnnot", [&](Context& context) {
    return createFreeText(context, {x, y, width, height}, commentOf(author, text), align);
  });
}

int32_t CPDF::HighlightAnnotA(int32_t type, double x, double y, double width, double height, uint32_t color,
                              const char* author, const char* subject, const char* text) {
  return Guarded("HighlightAnnot", [&](Context& context) {
    // The order changes twice here: the subject moves behind the text for commentOf, and the type
    // moves from the front to the place before the colour. createTextMark checks that the type is
    // one of a text mark.
    return createTextMark(context, {x, y, width, height}, commentOf(author, text, subject), type, color);
  });
}

int32_t CPDF::HighlightAnnotW(int32_t type, double x, double y, double width, double height, uint32_t color,
                              const char16_t* author, const char16_t* subject, const char16_t* text) {
  return Guarded("HighlightAnnot", [&](Context& context) {
    return createTextMark(context, {x, y, width, height}, commentOf(author, text, subject), type, color);
  });
}

int32_t CPDF::FileAttachAnnot(double x, double y, int32_t icon, const char* author, const char* description,
                              const char* path, bool compress) {
  return Guarded("FileAttachAnnot", [&](Context& context) {
    // The description becomes the text of the comment; when it is empty, createFileAnnot puts the
    // file name there. No size is asked for, since the icon determines it.
    return createFileAnnot(context, {x, y}, commentOf(author, description), icon, path,
                           compressionOf(compress));
  });
}

int32_t CPDF::FileAttachAnnotW(double x, double y, int32_t icon, const char16_t* author,
                               const char16_t* description, const char16_t* path, bool compress) {
  return Guarded("FileAttachAnnot", [&](Context& context) {
    // The UTF-8 path is a temporary that lives until createFileAnnot has returned. The pointer
    // must not be kept beyond that call.
    return createFileAnnot(context, {x, y}, commentOf(author, description), icon,
                           UnicodeToUTF8(viewOrEmpty(path)).c_str(), compressionOf(compress));
  });
}

}  // namespace Vidudi
