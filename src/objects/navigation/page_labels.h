// PageLabels: what a viewer shows in place of the plain page numbers, such as "iv" or "A-3".
//
// Each label holds from its page up to the next label. The first one begins with the first page.
#pragma once

#include <cstddef>
#include <cstdint>
#include <optional>
#include <vector>

#include "foundation/text/text.h"
#include "objects/core/object.h"

namespace Vidudi {

struct TPageLabel {
  int32_t startPage = 0;            // from 0
  int32_t style = 0;                // plfDecimalArabic ... plfNone
  int32_t firstNumber = -1;         // with which the counting begins; below 1: with 1
  DEDIRO::TDualString prefix = {};  // stands before the number

  // Who numbers the pages of a merged document has the last word: that numbering goes on through the files
  // that come later, and takes the place of those that they have brought.
  enum class Origin { File, LaterFile, Caller };
  Origin origin = Origin::File;

  // Of a file that only counts its pages: `firstNumber` follows the last mere number in front of it.
  bool goesOn = false;
};

class PageLabels : public DEDIRO::CBaseObject {
 public:
  // Replaces the label that begins on the same page. Otherwise the new one takes the place of all that begin
  // behind it. Returns its index. Those of later files go in either case, but stay behind a mere name.
  size_t Set(TPageLabel label);
  // Takes the place of the labels that begin with this one or behind it.
  void Append(std::vector<TPageLabel> labels);
  // That of one page: its `firstNumber` is the number of the page.
  TPageLabel LabelOf(int32_t page) const;
  // Labels the page on which it begins. All others keep theirs; there are `pages` in all.
  void SetForPage(TPageLabel label, int32_t pages);
  // The pages behind it keep their labels. `pagesLeft` is the number of pages afterwards.
  void RemovePage(int32_t page, int32_t pagesLeft);
  // Whether the labels say no more than that the pages count from 1.
  bool IsPlain() const;
  // The same, however they say it: with a first number, or with a label for each of the `pages`.
  bool CountFromOne(int32_t pages) const;

  uint32_t AssignNumber(uint32_t next, bool defer, bool assign) override;
  int32_t WriteObject(ObjectWriter& writer) override;

  std::vector<TPageLabel> ranges;  // ascending by their pages

 private:
  size_t placeOf(int32_t page) const;  // of the first that begins there or later
  std::optional<int32_t> numberOf(int32_t page) const;
  bool continuesRange(const TPageLabel& label) const;
  void countFrom(size_t place);
  void replaceAt(int32_t page, TPageLabel label);
};

}  // namespace Vidudi
