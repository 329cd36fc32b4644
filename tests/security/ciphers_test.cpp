/*
 * Runs the same pattern through the library's ciphers and the openssl command and expects equal
 * bytes. Each text is processed in two calls that share one chaining block, so the carry from call
 * to call is tested too. The last test brings a random pool from too little entropy to fully
 * seeded and draws from it twice.
 */
#include <gtest/gtest.h>

#include "security/ciphers/aes.h"
#include "security/ciphers/des.h"
#include "security/ciphers/rc2.h"
#include "security/random_pool.h"
#include "support/samples.h"

using namespace DEDIRO;
using namespace Pki;

namespace {

const Octets kPlain = Pattern(4096);

// The vector is all zeros.
Octets encryptedByOpenssl(const std::string& cipher, OctetView key, size_t blockSize) {
  Store("plain", kPlain);
  // -nopad needs whole blocks, and 4096 bytes are a multiple of 8 and of 16. Naming one provider
  // stops the default one from loading by itself, so both are named.
  Shell("openssl enc -provider legacy -provider default -nopad -in plain -out cipher -" + cipher + " -K " +
        upperHexOf(key) + " -iv " + std::string(2 * blockSize, '0'));
  return Load("cipher");
}

template <typename Cipher>
void expectDecrypts(const std::string& name, size_t keySize) {
  for (size_t shift : {0, 100, 1000}) {
    const OctetView key = OctetView(kPlain).subspan(shift, keySize);
    Octets text = encryptedByOpenssl(name, key, sizeof(Block64));
    ASSERT_EQ(text.size(), kPlain.size());
    Block64 chain{};
    // Two blocks go first; the rest comes out right only if this call leaves its last cipher block
    // in chain.
    CbcDecrypt(Cipher(key), chain, std::span(text).first(16));
    CbcDecrypt(Cipher(key), chain, std::span(text).subspan(16));
    EXPECT_TRUE(text == kPlain) << name;
  }
}

}  // namespace

TEST(Ciphers, AesEqualsOpensslWithAndWithoutTheProcessor) {
  for (size_t keySize : {16, 32}) {
    const Octets key = Pattern(keySize);
    const Octets cipher =
        encryptedByOpenssl("aes-" + std::to_string(8 * keySize) + "-cbc", key, kAesBlockSize);
    for (bool tables : {false, true}) {
      const auto run = [&](auto setKey, auto operation, Octets text) {
        TAesContext aes;
        setKey(aes, key);
        // Can only switch the processor off. Where AesSet... left it off already, both rounds take
        // the same path.
        aes.useProcessor &= !tables;
        AesBlock chain{};
        operation(aes, chain, OctetView(text).first(32), &text[0]);
        operation(aes, chain, OctetView(text).subspan(32), &text[32]);
        return text;
      };
      ASSERT_TRUE(run(AesSetEncryptKey, AesCbcEncrypt, kPlain) == cipher) << keySize << tables;
      EXPECT_TRUE(run(AesSetDecryptKey, AesCbcDecrypt, cipher) == kPlain) << keySize << tables;
    }
  }
}

TEST(Ciphers, DesAndRc2UndoOpenssl) {
  expectDecrypts<TDesKey>("des-cbc", 8);
  expectDecrypts<TDes3Key>("des-ede-cbc", 16);
  expectDecrypts<TDes3Key>("des-ede3-cbc", 24);
  expectDecrypts<TRc2Key>("rc2-40-cbc", 5);
  expectDecrypts<TRc2Key>("rc2-64-cbc", 8);
  expectDecrypts<TRc2Key>("rc2-cbc", 16);
  EXPECT_FAILS(TDes3Key(Pattern(7)), kBadArgument);
  EXPECT_FAILS(TDes3Key(Pattern(25)), kBadArgument);
}

TEST(RandomPool, GivesBytesOnceItIsSeeded) {
  // Small sizes are raised: 10 becomes 100, and 150 below becomes 160.
  EXPECT_EQ(RandInit(10, 1).bytes.size(), 100u);
  TRandPool pool = RandInit(150, 100);
  EXPECT_EQ(pool.bytes.size(), 160u);
  Octets first(25), second(25);
  RandAddEntropy(pool, Pattern(30), 30);
  EXPECT_FAILS(RandGenerate(pool, first), kNotSeeded);
  EXPECT_EQ(LibGetError().state, 770u | 3 << 16);
  // The error stays in the low 16 bits, while the location replaces what is above: 80 in bits 16
  // to 23 and 7 from bit 24.
  LibSetErrorLocation(Module::kParsing, 7);
  EXPECT_EQ(LibGetError().state, 770u | 80 << 16 | 7 << 24);

  RandSeed(pool);
  RandGenerate(pool, first);
  EXPECT_EQ(pool.position, 80u);
  // The 25 bytes handed out are deducted from the 160 of the full pool.
  EXPECT_EQ(RandEntropyBits(pool), 8 * (160 - 25));
  RandGenerate(pool, second);
  EXPECT_NE(first, second);
}
