/*
 * Copies an annotation into the flat records that callers read. FillAnnotRecord writes what all
 * annotations share and the texts of a comment; FillAnnotExRecord calls it and then adds the
 * details of links and of the various comments. Which details apply is found by dynamic_cast, not
 * from the type number. The records hold pointers to texts of the document, so they are good only
 * while the annotation and its action keep them.
 */
#include "interactive/annotations/annot_record.h"

#include "foundation/text/encoding.h"
#include "interactive/files/attachments.h"
#include "interactive/navigation/destinations.h"
#include "interactive/record_texts.h"
#include "objects/annotation/annotation_markup.h"
#include "objects/navigation/action.h"
#include "objects/page/page.h"

namespace Vidudi {
namespace {

// Stands for a missing object wherever a record holds a handle or an icon.
constexpr int32_t kNone = -1;

int32_t handleOf(const CPDFBaseAnnot* annotation) { return annotation ? annotation->handle : kNone; }

// Writes both pointers each time, so neither is left over from another text.
void setPair(const DEDIRO::TDualString& text, const char*& ansi, const char16_t*& unicode) {
  ansi = ansiOrNull(text);
  unicode = unicodeOrNull(text);
}

// The destination of the action wins over a named one, and that over the link's own. An action
// without a destination, such as one that opens a web address, falls through to the other two.
CPDFDestination destinationOf(const CPDFLinkAnnot& link) {
  const CPDFDestination* ofAction = link.action ? link.action->Destination() : nullptr;
  if (ofAction) return *ofAction;
  if (link.namedDest) return *link.namedDest;
  return link.dest.value_or(CPDFDestination());
}

void describeLink(const Document& doc, const CPDFLinkAnnot& link, TPDFAnnotationEx& record) {
  const CPDFDestination dest = destinationOf(link);
  record.DestPage = pageNumberOf(doc, dest);
  record.DestPos = rectRecord(dest.values);
  record.DestType = dest.type;
  if (!link.target.empty()) record.DestFile = link.target.c_str();
  // Only a page link is renamed after its action. Without an action, or with an empty text, it
  // stays a page link with the destination written above.
  CPDFAction* action = link.type == atPageLink ? link.action : nullptr;
  if (!action || action->text.empty()) return;
  if (action->type == atURI) {
    record.Type = atWebLink;
  } else if (action->type == atGoToR || action->type == atLaunch) {
    record.Type = atFileLink;
    // An imported name can be UTF-16. It is written the same in either form.
    if (action->text.isUnicode())
      action->text.AssignAnsi(DEDIRO::UnicodeToUTF8(action->text.unicode()), true);
  } else {
    // Other actions keep the type and any DestFile taken from the link's target.
    return;
  }
  // Read after the conversion, which replaces the text in the action itself. A converted local
  // copy would be gone when the caller reads the pointer.
  record.DestFile = ansiOrNull(action->text);
}

void describeComment(const CPDFAnnotation& comment, TPDFAnnotationEx& record) {
  record.CreateDate = ansiOrNull(comment.creationDate);
  record.Grouped = comment.replyGroup;
  record.PopUp = handleOf(comment.popup);
  // Parent has two meanings: for a popup it is the popup's parent, for a note the comment it
  // replies to.
  if (const auto* popup = dynamic_cast<const CPDFPopupAnnot*>(&comment)) {
    record.Open = popup->open;
    record.Parent = handleOf(popup->parent);
  } else if (const auto* note = dynamic_cast<const CPDFTextAnnot*>(&comment)) {
    record.Icon = note->icon;
    record.Parent = handleOf(note->inReplyTo);
    record.State = ansiOrNull(note->state);
    record.StateModel = ansiOrNull(note->stateModel);
  } else if (const auto* stamp = dynamic_cast<const CPDFStampAnnot*>(&comment)) {
    record.Icon = stamp->stampType;
    record.StampName = nameOrNull(stamp->stampName);
  } else if (const auto* file = dynamic_cast<const CPDFFileAttachAnnot*>(&comment)) {
    record.Icon = file->icon;
    // The flag marks the handle as that of an annotation's file. Without a file the member keeps
    // kNone.
    if (file->fileSpec) record.EmbeddedFileHandle = file->handle | kFileOfAnnotation;
  } else if (const auto* unknown = dynamic_cast<const CPDFUnknownAnnot*>(&comment)) {
    record.Subtype = nameOrNull(unknown->subtype);
  }
}

}  // namespace

void FillAnnotRecord(const CPDFBaseAnnot& annotation, TPDFAnnotation& record) {
  const auto* comment = dynamic_cast<const CPDFAnnotation*>(&annotation);
  record = {};
  record.Type = annotation.type;
  record.Deleted = !annotation.IsInUse();
  record.BBox = rectRecord(annotation.rect);
  record.BorderWidth = annotation.border.width;
  record.BorderColor = annotation.color;
  record.BorderStyle = annotation.border.style;
  record.BackColor = comment ? comment->backColor : NO_COLOR;
  record.Handle = annotation.handle;
  // The index counts from 0 and the record from 1, so 0 is free to mean that the annotation is on
  // no page.
  record.PageNum = annotation.page ? annotation.page->index + 1 : 0;
  record.HighlightMode = annotation.highlightMode;
  setPair(annotation.name, record.NameA, record.NameW);
  // For a link and others that are no comments, the remaining texts stay as the reset left them.
  if (!comment) return;
  setPair(comment->author, record.AuthorA, record.AuthorW);
  setPair(comment->contents, record.ContentA, record.ContentW);
  setPair(comment->subject, record.SubjectA, record.SubjectW);
}

void FillAnnotExRecord(const Document& doc, const CPDFBaseAnnot& annotation, TPDFAnnotationEx& record) {
  // FillAnnotRecord sees only the basic part and resets no more than that; the added members need
  // this reset.
  record = {};
  FillAnnotRecord(annotation, record);
  record.AnnotFlags = static_cast<uint32_t>(annotation.flags);
  record.ModDate = ansiOrNull(annotation.modDate);
  // Must come before the two calls below, which write these members only where they apply. The
  // reset has left them at 0, which would read as a handle.
  for (int32_t* member : {&record.Icon, &record.Parent, &record.PopUp, &record.EmbeddedFileHandle})
    *member = kNone;
  if (const auto* link = dynamic_cast<const CPDFLinkAnnot*>(&annotation)) describeLink(doc, *link, record);
  if (const auto* comment = dynamic_cast<const CPDFAnnotation*>(&annotation))
    describeComment(*comment, record);
}

}  // namespace Vidudi
