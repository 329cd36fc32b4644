// ContentLimits: what normalising and the preparation for PDF/A have in common.
#pragma once

#include <cstdint>
#include <initializer_list>
#include <vector>

#include "interpreter/parser/base_adaptor.h"
#include "interpreter/standards/standards.h"

namespace Vidudi {

struct Document;

class ContentLimits : public CBaseAdaptor {
 public:
  // Loads and reads a page, form or appearance, which begins in the initial state.
  int32_t Run(CPDFPage& object);
  // The same for a page of the document, which goes on knowing what of it came from a file.
  int32_t RunPage(Document& doc, CPDFPage& page);

  int32_t MoveTo(double x, double y) override { return checkNumbers({x, y}); }
  int32_t LineTo(double x, double y) override { return checkNumbers({x, y}); }
  int32_t Rectangle(double x, double y, double width, double height) override {
    return checkNumbers({x, y, width, height});
  }
  int32_t MulMatrix(const DEDIRO::Matrix& m) override { return checkNumbers({m.a, m.b, m.c, m.d, m.e, m.f}); }
  int32_t SetCharSpacing(double spacing) override { return checkNumbers({spacing}); }
  int32_t SetWordSpacing(double spacing) override { return checkNumbers({spacing}); }
  int32_t SetRenderingIntent(std::optional<int32_t> intent) override {
    return intent ? 0 : kBadRenderingIntent;
  }
  int32_t SaveGraphicState() override;
  int32_t RestoreGraphicState() override;
  int32_t ShowText(const ShownText& text) override;
  int32_t ShowEmptyText() override { return ContentLimits::ShowText({}); }  // validators ask for its font too
  int32_t BeginNested(const NestedContent& content) override;
  int32_t EndNested(const NestedContent& content, bool usedResources) override;

 protected:
  // Without contents that are known already the object remembers its own.
  ContentLimits(uint32_t options, double smallestNumber, KnownContents* known = nullptr)
      : options_(options), smallestNumber_(smallestNumber), known_(known ? *known : own_) {}

  // The innermost content has been read to its end. `isFree` when no list of resources played a part.
  void keepOutcome(bool isFree);

  int32_t checkNumbers(std::initializer_list<double> numbers) const;
  void recodeFax(CPDFImage& image, ImageOrigin origin) const;
  static int32_t repairMask(CPDFImage& image, ImageOrigin origin);

  uint32_t usage_ = 0;  // TColorUsage, of the innermost content; only the preparation for PDF/A asks for it

 private:
  const uint32_t options_;
  const double smallestNumber_;
  KnownContents own_;
  KnownContents& known_;
  std::vector<KnownContents::Visit> reading_;  // the innermost last
};

}  // namespace Vidudi
