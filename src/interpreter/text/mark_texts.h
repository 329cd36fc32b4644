// What marked content, and its element in the structure, says in the place of the text that it shows: readers
// copy, search and read aloud this instead. It has to go when that text is replaced.
#pragma once

#include <cstdint>
#include <vector>

#include "document/context.h"
#include "interpreter/parser/tokenizer.h"
#include "objects/layer/oc_group.h"
#include "objects/page/page.h"

namespace Vidudi {

class MarkTexts {
 public:
  explicit MarkTexts(CPDFPage& page) : page_(page) {}

  // A mark with these properties, a dictionary or the name of one, has got another text. Returns the entries
  // that must not stand in the changed content, in their order.
  std::vector<ByteRange> Outdate(ByteRange properties);
  // Takes out what stands elsewhere.
  void Forget(Context& context);

 private:
  CPDFPage& page_;
  std::vector<int32_t> contents_;     // by the identifiers that the structure has for them
  std::vector<CPDFOCGroup*> shared_;  // lists of properties
};

}  // namespace Vidudi
