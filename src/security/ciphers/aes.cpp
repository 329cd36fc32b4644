/*
 * Expands AES keys and runs CBC over whole blocks, by processor instructions or by tables computed
 * at compile time. The key setup fills in the round keys and notes which way to go, and the CBC
 * functions choose by that note. Words hold the first byte of a column lowest, so the same round
 * keys serve both ways. Decryption follows the equivalent inverse cipher and needs a context from
 * AesSetDecryptKey; encryption needs one from AesSetEncryptKey.
 */
#include "security/ciphers/aes.h"

#include <algorithm>
#include <bit>

#ifdef __x86_64__
#include <wmmintrin.h>
#endif

namespace DEDIRO {
namespace {

using Columns = std::array<uint32_t, 4>;

// The product in the field of AES.
constexpr uint8_t multiply(uint8_t a, uint8_t b) {
  uint8_t product = 0;
  // Adds a shifted copy of a for each set bit of b, reducing by 0x1B when a bit leaves at the top:
  // 0x80 times 2 gives 0x1B.
  for (; b != 0; b >>= 1) {
    if (b & 1) product ^= a;
    a = static_cast<uint8_t>(a << 1 ^ (a & 0x80 ? 0x1B : 0));
  }
  return product;
}

// One direction of the cipher.
struct Tables {
  std::array<uint8_t, 256> box;     // SubBytes
  std::array<uint32_t, 256> mixed;  // SubBytes and MixColumns for the first row; the others are rotations
};

constexpr Tables withMixing(const std::array<uint8_t, 256>& box, std::array<uint8_t, 4> factors) {
  Tables tables{box, {}};
  for (size_t byte = 0; byte < 256; ++byte) {
    // Row 0 lands in the lowest byte. Forward, byte 0 has the box value 0x63, whose products with
    // 2, 1, 1 and 3 give 0xA56363C6.
    for (size_t row = 0; row < 4; ++row)
      tables.mixed[byte] |= uint32_t{multiply(box[byte], factors[row])} << 8 * row;
  }
  return tables;
}

constexpr Tables kForward = [] {
  constexpr uint8_t kGenerator = 3;
  constexpr uint8_t kInverseOfGenerator = 0xF6;
  std::array<uint8_t, 256> box{0x63};
  uint8_t element = 1;
  uint8_t inverse = 1;
  // The powers of 3 reach all 255 nonzero elements, and the other factor keeps `inverse` the
  // reciprocal of `element`. Zero has none, so its entry is preset. For element 1 the five
  // rotations give 0x1F, and 0x1F ^ 0x63 = 0x7C.
  for (int i = 0; i < 255; ++i) {
    box[element] = 0x63;
    for (int bits = 0; bits < 5; ++bits) box[element] ^= std::rotl(inverse, bits);
    element = multiply(element, kGenerator);
    inverse = multiply(inverse, kInverseOfGenerator);
  }
  return withMixing(box, {2, 1, 1, 3});
}();

constexpr Tables kBackward = [] {
  std::array<uint8_t, 256> box{};
  for (size_t byte = 0; byte < 256; ++byte) box[kForward.box[byte]] = static_cast<uint8_t>(byte);
  return withMixing(box, {14, 9, 13, 11});
}();

// Both make one column, row by row from the columns a to d.
inline uint32_t substitute(const Tables& tables, uint32_t a, uint32_t b, uint32_t c, uint32_t d) {
  const uint8_t* box = tables.box.data();
  return box[a & 255] | box[b >> 8 & 255] << 8 | box[c >> 16 & 255] << 16 | uint32_t{box[d >> 24]} << 24;
}
inline uint32_t mix(const Tables& tables, uint32_t a, uint32_t b, uint32_t c, uint32_t d) {
  const uint32_t* mixed = tables.mixed.data();
  return mixed[a & 255] ^ std::rotl(mixed[b >> 8 & 255], 8) ^ std::rotl(mixed[c >> 16 & 255], 16) ^
         std::rotl(mixed[d >> 24], 24);
}

uint32_t subWord(uint32_t word) { return substitute(kForward, word, word, word, word); }

uint32_t inverseMixColumn(uint32_t word) {
  const uint32_t boxed = subWord(word);  // the backward table undoes this
  return mix(kBackward, boxed, boxed, boxed, boxed);
}

// kShift is the number of columns by which ShiftRows moves the second row.
template <size_t kShift>
AesBlock runRounds(const Tables& tables, const TAesContext& context, const AesBlock& input) {
  const uint32_t* key = context.roundKeys.data();
  Columns state;
  for (size_t i = 0; i < 4; ++i) state[i] = loadWord<std::endian::little>(&input[4 * i]) ^ key[i];
  const auto step = [&](auto column) {
    key += 4;
    const auto at = [&](size_t i) {
      // With a shift of 1 the rows come from columns i, i+1, i+2 and i+3; with 3, from i, i+3, i+2
      // and i+1, which shifts them back.
      return key[i] ^ column(tables, state[i], state[(i + kShift) % 4], state[(i + 2) % 4],
                             state[(i + 3 * kShift) % 4]);
    };
    // All four columns are computed from the old state before it is replaced.
    state = {at(0), at(1), at(2), at(3)};
  };
  for (uint32_t round = 1; round < context.rounds; ++round) step(mix);
  step(substitute);
  AesBlock output;
  for (size_t i = 0; i < 4; ++i) storeWord<std::endian::little>(&output[4 * i], state[i]);
  return output;
}

void encryptByTables(const TAesContext& context, AesBlock& chain, OctetView input, uint8_t* output) {
  for (size_t at = 0; at + kAesBlockSize <= input.size(); at += kAesBlockSize) {
    for (size_t i = 0; i < kAesBlockSize; ++i) chain[i] ^= input[at + i];
    chain = runRounds<1>(kForward, context, chain);
    std::ranges::copy(chain, output + at);
  }
}

void decryptByTables(const TAesContext& context, AesBlock& chain, OctetView input, uint8_t* output) {
  for (size_t at = 0; at + kAesBlockSize <= input.size(); at += kAesBlockSize) {
    // The cipher text is saved first: it chains into the next block, and `output` may overwrite
    // its place.
    AesBlock cipher;
    std::copy_n(&input[at], kAesBlockSize, cipher.begin());
    const AesBlock plain = runRounds<3>(kBackward, context, cipher);
    for (size_t i = 0; i < kAesBlockSize; ++i) output[at + i] = plain[i] ^ chain[i];
    chain = cipher;
  }
}

#ifdef __x86_64__

bool processorHasAes() { return __builtin_cpu_supports("aes"); }

inline __m128i load(const void* from) { return _mm_loadu_si128(static_cast<const __m128i*>(from)); }
inline void store(void* to, __m128i block) { _mm_storeu_si128(static_cast<__m128i*>(to), block); }

// The attribute allows AES instructions in this function alone, so it may run only after
// processorHasAes() has said yes.
[[gnu::target("aes")]] void encryptByProcessor(const TAesContext& context, AesBlock& chain, OctetView input,
                                               uint8_t* output) {
  const uint32_t* keys = context.roundKeys.data();
  const size_t rounds = context.rounds;
  __m128i block = load(chain.data());
  for (size_t at = 0; at + kAesBlockSize <= input.size(); at += kAesBlockSize) {
    block = _mm_xor_si128(block, _mm_xor_si128(load(&input[at]), load(keys)));
    for (size_t round = 1; round < rounds; ++round) block = _mm_aesenc_si128(block, load(keys + 4 * round));
    block = _mm_aesenclast_si128(block, load(keys + 4 * rounds));
    store(output + at, block);
  }
  store(chain.data(), block);
}

[[gnu::target("aes")]] void decryptByProcessor(const TAesContext& context, AesBlock& chain, OctetView input,
                                               uint8_t* output) {
  const uint32_t* keys = context.roundKeys.data();
  const size_t rounds = context.rounds;
  __m128i previous = load(chain.data());
  for (size_t at = 0; at + kAesBlockSize <= input.size(); at += kAesBlockSize) {
    const __m128i cipher = load(&input[at]);
    __m128i block = _mm_xor_si128(cipher, load(keys));
    // The instruction expects inner round keys that have passed through the inverse MixColumns, as
    // AesSetDecryptKey leaves them.
    for (size_t round = 1; round < rounds; ++round) block = _mm_aesdec_si128(block, load(keys + 4 * round));
    block = _mm_aesdeclast_si128(block, load(keys + 4 * rounds));
    store(output + at, _mm_xor_si128(block, previous));
    previous = cipher;
  }
  store(chain.data(), previous);
}

#else

bool processorHasAes() { return false; }
constexpr auto encryptByProcessor = encryptByTables;
constexpr auto decryptByProcessor = decryptByTables;

#endif

}  // namespace

void AesSetEncryptKey(TAesContext& context, OctetView key) {
  // 16 bytes give 10 rounds and 44 words; 32 give 14 rounds and 60 words, which fill the array. At
  // least 16 bytes must be there.
  const size_t keyWords = key.size() < 32 ? 4 : 8;
  context.rounds = static_cast<uint32_t>(keyWords + 6);
  context.useProcessor = processorHasAes();
  auto& words = context.roundKeys;
  for (size_t i = 0; i < keyWords; ++i) words[i] = loadWord<std::endian::little>(&key[4 * i]);
  uint8_t roundConstant = 1;
  for (size_t i = keyWords; i < 4 * (context.rounds + 1); ++i) {
    uint32_t word = words[i - 1];
    // With 8 key words this also happens halfway through each group, at i = 12, 20 and so on,
    // without rotation or constant.
    if (i % 4 == 0) word = subWord(word);
    if ((i & (keyWords - 1)) == 0) {
      // The first byte is the lowest, so the standard's left rotation of bytes goes to the right
      // here, and the constant falls on the first byte.
      word = std::rotr(word, 8) ^ roundConstant;
      roundConstant = multiply(roundConstant, 2);
    }
    words[i] = words[i - keyWords] ^ word;
  }
}

// The keys of the equivalent inverse cipher.
void AesSetDecryptKey(TAesContext& context, OctetView key) {
  AesSetEncryptKey(context, key);
  uint32_t* const first = context.roundKeys.data();
  uint32_t* const last = first + 4 * context.rounds;
  // Reverses the round keys but not the four words within each. With 10 rounds, five swaps leave
  // round key 5 in the middle.
  for (size_t i = 0; i < 2 * context.rounds; i += 4) std::swap_ranges(first + i, first + i + 4, last - i);
  // The first and last keys stay as they are, since the equivalent cipher moves only the inner
  // ones past a MixColumns.
  std::transform(first + 4, last, first + 4, inverseMixColumn);
}

void AesCbcEncrypt(const TAesContext& context, AesBlock& chain, OctetView input, uint8_t* output) {
  (context.useProcessor ? encryptByProcessor : encryptByTables)(context, chain, input, output);
}

void AesCbcDecrypt(const TAesContext& context, AesBlock& chain, OctetView input, uint8_t* output) {
  (context.useProcessor ? decryptByProcessor : decryptByTables)(context, chain, input, output);
}

}  // namespace DEDIRO
