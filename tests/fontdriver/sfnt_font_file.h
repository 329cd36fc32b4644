// Fonts for tests: the fixtures of data/, and fonts put together from single tables.
#pragma once

#include <fstream>
#include <iterator>
#include <map>
#include <string>

#include "fontdriver/font_types.h"
#include "fontdriver/sfnt/sfnt_tables.h"

namespace sfnt_test {

using Bytes = std::vector<uint8_t>;

inline Bytes readFixture(const std::string& name) {
  std::ifstream in(std::string(TEST_DATA) + "/" + name, std::ios::binary);
  return Bytes(std::istreambuf_iterator<char>(in), {});
}

inline DRV_FONT::FontData share(Bytes bytes) {
  return std::make_shared<const DRV_FONT::FontBytes>(std::move(bytes));
}

// The tables of a font by tag, to be changed and put together again.
struct Tables : std::map<uint32_t, Bytes> {
  explicit Tables(const Bytes& font) {
    for (const auto& table : DRV_FONT::readTableDirectory(font, 0, -1)) {
      (*this)[table.tag] = {table.data.begin(), table.data.end()};
    }
  }

  DRV_FONT::FontData font() const {
    DEDIRO::ByteWriter out;
    out.u32(0x00010000);
    out.u16(static_cast<uint32_t>(size()));
    for (int i = 0; i < 3; ++i) out.u16(0);
    size_t offset = 12 + 16 * size();
    for (const auto& [tag, data] : *this) {
      for (size_t field : {size_t{tag}, size_t{0}, offset, data.size()})
        out.u32(static_cast<uint32_t>(field));
      offset += data.size();
    }
    for (const auto& [tag, data] : *this) out.bytes(data);
    return share(out.take());
  }
};

// Big-endian 16-bit fields.
inline Bytes words(std::initializer_list<uint32_t> values) {
  DEDIRO::ByteWriter out;
  for (uint32_t value : values) out.u16(value);
  return out.take();
}

template <typename Call>
int32_t errorOf(Call call) {
  try {
    call();
  } catch (const DEDIRO::CDrvException& error) {
    return error.code();
  }
  return 0;
}

}  // namespace sfnt_test
