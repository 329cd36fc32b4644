// Reading the PostScript text of Type 1 fonts: what the scanner of PDF syntax does not know.
#pragma once

#include <cstdint>
#include <functional>
#include <string_view>

namespace DRV_FONT {

[[noreturn]] void failType1(int32_t code);

// The characters up to the next white space, delimiter or brace.
std::string_view wordAt(const uint8_t* p, const uint8_t* end);
void skipWord(const uint8_t*& p, const uint8_t* end);
// The keyword at p with the white space and comments behind it.
bool takeWord(std::string_view word, const uint8_t*& p, const uint8_t* end);

// An unsigned number, also with a radix: 16#1F. False when none stands there.
bool readUnsigned(const uint8_t*& p, const uint8_t* end, uint32_t& value);
// A real number, also with an exponent.
bool readReal(const uint8_t*& p, const uint8_t* end, double& value);

// Goes through the keys of a dictionary up to `end` or to "eexec", which it returns. `read` is called with
// the key and p at its value; it returns false for a key that it leaves alone.
using ReadKey = std::function<bool(std::string_view key, const uint8_t*& p)>;
const uint8_t* scanKeys(const uint8_t* p, const uint8_t* end, const ReadKey& read);

}  // namespace DRV_FONT
