// Comments on the open page: notes, stamps, free text, marks over text and attached files. Each creator gives
// the handle; that of the pop-up window, where there is one, is the next. Whatever is refused throws.
#pragma once

#include <cstdint>

#include "interactive/annotations/new_annot.h"
#include "interactive/files/attachments.h"

namespace Vidudi {

struct Comment {
  DEDIRO::TDualString author;
  DEDIRO::TDualString subject;
  DEDIRO::TDualString text;
};

template <typename Char>
Comment commentOf(const Char* author, const Char* text, const Char* subject = nullptr) {
  return {DEDIRO::dualText(author), DEDIRO::dualText(subject), DEDIRO::dualText(text)};
}

// The place is that of the window; the icon stands at its corner.
int32_t createNote(Context& context, const AnnotPlace& place, Comment comment, int32_t icon, bool open);
int32_t createStamp(Context& context, const AnnotPlace& place, Comment comment, int32_t stampType);
int32_t createFreeText(Context& context, const AnnotPlace& place, Comment comment, int32_t align);
// `type` is that of a text mark (objects/annotation/kinds.h).
int32_t createTextMark(Context& context, const AnnotPlace& place, Comment comment, int32_t type,
                       uint32_t color);
// The size is that of the icon.
int32_t createFileAnnot(Context& context, DEDIRO::Point corner, Comment comment, int32_t icon,
                        const char* path, Compression compression);

}  // namespace Vidudi
