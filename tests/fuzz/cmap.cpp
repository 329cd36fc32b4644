// A CMap; what follows a zero byte is the CMap that "usecmap" finds.
#include <algorithm>

#include "fontdriver/cmap/cmap_parser.h"
#include "foundation/stream.h"

using namespace DRV_FONT;

namespace {

// A parser whose base CMap comes from memory, whatever the catalogue holds.
class CMapWithBase : public CCMapParser {
 public:
  explicit CMapWithBase(std::span<const uint8_t> base) : base_(base) {}

 protected:
  void LoadBaseCMap(const CMapCatalogue* catalogue) override {
    // The base gets the same bytes as its own base, so a "usecmap" inside it finds them as well.
    CMapWithBase base(base_);
    DEDIRO::CStream stream(0);
    stream.SetBuffer(base_.data(), std::ssize(base_));
    ParseBaseCMap(catalogue, base, stream);
  }

 private:
  // A view without ownership: the bytes have to outlive the parser.
  std::span<const uint8_t> base_;
};

}  // namespace

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  // The input "ab", 0, "cd" gives the text "ab" and the base "cd". Without a zero byte all of it
  // is text and the base is empty.
  const uint8_t* zero = std::find(data, data + size, 0);
  const uint8_t* base = std::min(zero + 1, data + size);
  const std::span<const uint8_t> text(data, zero);
  try {
    CCMapParser().Parse(nullptr, text, true, false);
  } catch (const DEDIRO::CDrvException&) {
  }
  try {
    CMapWithBase cmap({base, data + size});
    cmap.Parse(nullptr, text, false, true);
    std::u16string decoded;
    double width;
    cmap.DecodeString(text, cmap, decoded, width, {}, 1000);
    // Each pair of neighbouring bytes is one code, 0x41 0x42 being 0x4142. Writing the test as at
    // + 1 < size keeps an empty text from wrapping around to a huge limit.
    for (size_t at = 0; at + 1 < text.size(); ++at) {
      uint16_t cid;
      const char16_t units[] = {static_cast<char16_t>(text[at] << 8 | text[at + 1]), text[at]};
      cmap.GetCIDW({units, 2}, cid);
      DEDIRO::CStream out(0);
      cmap.WriteUnicode(units[0], out);
      cmap.CodeToUnicode(cmap.CodeToCID(units[0]));
    }
    cmap.GetSpaceCode();
  } catch (const DEDIRO::CDrvException&) {
  }
  return 0;
}
