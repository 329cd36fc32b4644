/*
 * Checks the key operations against three partners: the openssl program, a fake token that logs
 * its calls, and SoftHSM loaded as a shared library. Keys from openssl arrive as unencrypted PKCS
 * #8 files and are decoded into the library's key type before use. The fake token keeps its log in
 * globals of this file, which add up over the operations of a test and are compared at its end.
 * The SoftHSM test needs softhsm2-util and a library at a fixed path, and stops when that cannot
 * be loaded.
 */
#include <dlfcn.h>
#include <gtest/gtest.h>

#include <algorithm>
#include <cstdlib>
#include <string>

#include "security/asn1/der_writer.h"
#include "security/keys/key.h"
#include "support/samples.h"

using namespace Pki;
using Token::Word;

namespace {

// The key also stays behind as "key" in the folder of the test, where later commands of the same
// test read it again.
TKey keyFromOpenssl(const std::string& options) {
  Shell("openssl genpkey -out key " + options +
        " && openssl pkcs8 -topk8 -nocrypt -in key -outform DER -out key.der");
  return Pkcs8DecodePrivateKey(DerRead(Load("key.der")));
}

// A token with one key, named "mine", that gives its input back. It notes each call by a letter.
std::string calls;
// Set when a search starts and then given out as the number of objects found: false is 0, true is
// 1.
bool labelMatches = false;

// Zero is success for a PKCS #11 function, and 1 serves as a failure.
Word note(char call, bool success = true) {
  calls += call;
  return success ? 0 : 1;
}

// The lambdas turn into plain function pointers, so they can capture nothing and have to share
// their state through the globals above.
Token::Functions fakeToken() {
  Token::Functions token{};
  token.C_OpenSession = [](Word, Word, void*, void*, Word*) { return note('O'); };
  token.C_CloseSession = [](Word) { return note('C'); };
  token.C_Login = [](Word, Word, const uint8_t* pin, Word size) {
    return note('L', charsOf({pin, size}) == "1");
  };
  token.C_Logout = [](Word) { return note('l'); };
  token.C_FindObjectsInit = [](Word, Token::Attribute* pattern, Word) {
    // The label has to be the fourth attribute of the search pattern. Whoever changes the order of
    // the attributes in the key code must change this index too.
    labelMatches = std::string(static_cast<const char*>(pattern[3].value), pattern[3].size) == "mine";
    return note('F');
  };
  token.C_FindObjects = [](Word, Word*, Word, Word* count) {
    *count = labelMatches;
    return Word{0};
  };
  token.C_FindObjectsFinal = [](Word) { return note('f'); };
  token.C_EncryptInit = [](Word, Token::Mechanism*, Word) { return note('E'); };
  token.C_DecryptInit = [](Word, Token::Mechanism*, Word) { return note('D'); };
  // One function serves both directions. It adds no letter to the log, and neither does
  // C_FindObjects, so the log shows the steps around them.
  token.C_Encrypt = token.C_Decrypt = [](Word, uint8_t* input, Word size, uint8_t* output, Word*) {
    std::copy_n(input, size, output);
    return Word{0};
  };
  return token;
}

}  // namespace

TEST(Keys, RawRsaKeepsTheSizeOfTheKey) {
  const TKey key = keyFromOpenssl("-algorithm RSA -pkeyopt bits:1024");
  const TKey open = std::get<TRsaPrivateKey>(key).publicKey;
  // The private and the public operation cancel out. A modulus of 1024 bits has 128 bytes, so the
  // 7 comes back behind 127 zeros.
  EXPECT_EQ(KeyRawOp(open, KeyRawOp(key, Octets{7})), joined(Octets(127), Octets{7}));
  EXPECT_TRUE(KeyPairMatches(key, open));
  EXPECT_FALSE(KeyPairMatches(key, TDsaPublicKey()));
  // One byte more than the modulus is refused, and so is a digest of 21 bytes, as SHA-1 gives 20.
  EXPECT_FAILS(KeyRawOp(key, Octets(129)), kBadArgument);
  EXPECT_FAILS(SignDigest(key, Octets(21), OidId::kSha1), kBadArgument);
  EXPECT_FAILS(DigestByAlgorithm(OidId::kMd2, {}), kMd2);
}

TEST(Keys, AreEncodedAsOpensslDoes) {
  Shell("openssl dsaparam -out parameters 1024");
  const auto dsa = std::get<TDsaPrivateKey>(keyFromOpenssl("-paramfile parameters"));
  Shell("openssl dsa -in key -outform DER -out plain.der");
  EXPECT_EQ(DsaEncodePrivateKey(dsa), Load("plain.der"));
  EXPECT_TRUE(X509DecodeDsaParams(DerRead(DsaEncodeParams(dsa.publicKey.params))) == dsa.publicKey.params);

  // Explicit parameters spell the curve out instead of naming it. The seed is left out so that the
  // encodings can be compared byte for byte.
  Shell("openssl ecparam -name prime239v1 -param_enc explicit -no_seed -outform DER -out curve.der");
  const TEcCurve curve = X509DecodeEcParams(DerRead(Load("curve.der")));
  EXPECT_EQ(EcEncodeParameters(curve), Load("curve.der"));
  const auto ec = std::get<TEcPrivateKey>(keyFromOpenssl("-algorithm EC -pkeyopt group:prime239v1"));
  // The decoder gets just the curve and the integer d, without the public point that openssl
  // stored.
  EXPECT_TRUE(KeyPairMatches(DecodeEcPrivateKey(curve, DerRead(DerWriteBigInt(ec.d))), ec.publicKey));
  EXPECT_TRUE(charsOf(EcEncodePrivateKey(ec)).ends_with(charsOf(DerWriteBigInt(ec.d))));
}

TEST(Keys, ParametersThatCannotSignFail) {
  // With g = 0, the value r = (g^k mod p) mod q is 0 for every k, and DSA allows no signature with
  // r = 0. Signing has to fail here instead of drawing k again without end.
  EXPECT_FAILS(DsaSign(DsaNewPrivateKey({23, 11, 0}, 3), Octets{1}), kBadArgument);
}

TEST(Keys, TokensAreLeftClosed) {
  const Token::Functions token = fakeToken();
  TTokenKey key{.size = 4, .module = &token, .pin = {'1'}, .label = "mine"};
  // A key size of 4 bytes turns the input 7 into 0 0 0 7, which the token hands back as it is.
  EXPECT_EQ(KeyRawOp(key, Octets{7}), (Octets{0, 0, 0, 7}));
  key.type = KeyType::kTokenRsaPublic;
  KeyRawOp(key, Octets{7});
  key.label = "other";
  EXPECT_FAILS(KeyRawOp(key, Octets{7}), kTokenFind);
  key.pin = {'2'};
  EXPECT_FAILS(KeyRawOp(key, Octets{7}), kTokenLogin);
  // One line for each operation above. A search without a result still ends the search, logs out
  // and closes; a refused login closes without a logout, since nobody was logged in.
  EXPECT_EQ(calls,
            "OLFfDlC"
            "OLFfElC"
            "OLFlC"
            "OLC");

  EXPECT_FAILS(KeyRawOp(TTokenKey{KeyType::kTokenDsaPublic}, {}), kBadArgument);
  EXPECT_FAILS(KeyRawOp(TTokenKey{KeyType::kTokenDsaPrivate}, {}), kUnsupportedAlgorithm);
}

TEST(Keys, OnARealTokenSignAsInMemory) {
  const TKey inMemory = keyFromOpenssl("-algorithm RSA -pkeyopt bits:2048");
  const std::string settings = Store("token.conf", octetsOf("directories.tokendir = " + Shell("pwd")));
  // Both softhsm2-util and the library read this variable, so it has to be set before either of
  // them starts.
  setenv("SOFTHSM2_CONF", settings.c_str(), 1);
  const std::string said = Shell(
      "softhsm2-util --init-token --free --label token --so-pin 0000 --pin 1234 && "
      "softhsm2-util --import key --token token --label mine --id 01 --pin 1234");
  void* library = dlopen("/usr/lib/softhsm/libsofthsm2.so", RTLD_NOW);
  ASSERT_TRUE(library) << said;
  // The function type is made from the argument, so this must have the very type of the C
  // parameter. That is why the null pointer below is cast to void*.
  const auto call = [&](const char* name, auto argument) {
    return reinterpret_cast<Word (*)(decltype(argument))>(dlsym(library, name))(argument);
  };
  const std::string_view slotIs = "to slot ";
  TTokenKey key{.size = 256,
                .slot = std::stoul(said.substr(said.find(slotIs) + slotIs.size())),
                .pin = {'1', '2', '3', '4'},
                .label = "mine"};
  ASSERT_EQ(call("C_GetFunctionList", &key.module), 0u);
  ASSERT_EQ(call("C_Initialize", static_cast<void*>(nullptr)), 0u);

  // The signatures can be compared byte for byte because nothing random goes into them.
  const Octets signature = SignDigest(key, Pattern(20), OidId::kSha1);
  EXPECT_EQ(signature, SignDigest(inMemory, Pattern(20), OidId::kSha1));
  EXPECT_EQ(TokenPrivateOp(key, TokenPublicOp(key, Octets{7})), joined(Octets(255), Octets{7}));
  key.label = "other";
  EXPECT_FAILS(KeyRawOp(key, Octets{7}), kTokenFind);
  key.pin = {'4', '3', '2', '1'};
  EXPECT_FAILS(KeyRawOp(key, Octets{7}), kTokenLogin);
  EXPECT_EQ(call("C_Finalize", static_cast<void*>(nullptr)), 0u);
}
