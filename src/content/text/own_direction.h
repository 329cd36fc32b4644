// The direction of texts that viewers show too: values of fields, and comments.
#pragma once

#include <string_view>

#include "document/context.h"
#include "fontdriver/text/bidi.h"
#include "public/constants.h"

namespace Vidudi {

// Such a text is stored as it is read, and viewers show it so, also where the caller puts the text of pages
// into the order in which it is seen. While this lives, text runs as the first letter of this one asks.
class OwnDirection {
 public:
  OwnDirection(Context& context, std::u16string_view text) : mode_(context.settings.bidiMode) {
    if (mode_ != bmNone) return;
    if (const auto level = DRV_FONT::naturalLevel(text)) mode_ = *level == 0 ? bmLeftToRight : bmRightToLeft;
  }
  OwnDirection(const OwnDirection&) = delete;
  OwnDirection& operator=(const OwnDirection&) = delete;
  ~OwnDirection() { mode_ = before_; }

 private:
  int32_t& mode_;
  int32_t before_ = mode_;
};

}  // namespace Vidudi
