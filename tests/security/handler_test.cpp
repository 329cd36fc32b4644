/*
 * Tests PDF encryption from both sides. writeFile builds a small PDF through a CSecurityHandler,
 * and qpdf, mutool, pdfinfo and pdftotext have to open it; in turn, dictOf parses files encrypted
 * by qpdf and the handler decrypts them. Other tests need no file: readerOf gives a writer's
 * dictionary to a new handler, which sets up its crypt filters and must then be unlocked before it
 * can decrypt. Many tests run at several levels, because ciphers, keys and password rules differ
 * between them.
 */
#include <gtest/gtest.h>

#include <string>
#include <vector>

#include "foundation/errors.h"
#include "public/constants.h"
#include "security/handler/security_handler.h"
#include "support/samples.h"

using namespace DEDIRO;
using namespace Vidudi;
using testing::IsNotSubstring;
using testing::IsSubstring;

namespace {

const std::string kId = "00112233445566778899AABBCCDDEEFF";
const std::string kContent = "BT/F 12 Tf 10 10 Td(Hidden words)Tj ET";
// The mark at the end shows whether the tail of a long attachment survives.
const std::string kAttached = std::string(40'000, 'x') + "end";

// A page, a title, metadata and an attachment.
void writeFile(const std::string& name, CSecurityHandler& handler) {
  CStream out(4096);
  std::vector<int64_t> positions;
  // Counts the object before writing it, so positions.size() is its number from here on. The
  // references below are literal, which fixes the order of the objects: 4 is the content, 5 the
  // title, 6 the metadata, 7 the attachment and 8 the encryption dictionary.
  const auto begin = [&](std::string_view keys) {
    positions.push_back(out.GetPos());
    out.Printf("%d 0 obj\r<<", static_cast<int>(positions.size()));
    out.Write(keys);
  };
  // A string is encrypted for the object that contains it, hence the current number.
  const auto string = [&](std::string_view text) { handler.WriteString(out, text, positions.size()); };
  const auto end = [&](std::string_view keys = "") { out.Write(std::string(keys) + ">>\rendobj\r"); };
  // No end() follows: WriteStream gets the dictionary still open and has to finish both it and the
  // object.
  const auto stream = [&](std::string_view keys, std::string_view data, StreamOptions options) {
    CStream source(128);
    source.Write(data);
    begin(keys);
    handler.WriteStream(out, source, options, positions.size());
  };
  out.Write("%PDF-1.7\n");
  begin("/Type/Catalog/Pages 2 0 R/Metadata 6 0 R/Names<</EmbeddedFiles<</Names[");
  string("a");
  out.Write("<</Type/Filespec/F");
  string("a");
  end("/EF<</F 7 0 R>>>>]>>>>");
  begin("/Type/Pages/Count 1/Kids[3 0 R]");
  end();
  begin("/Type/Page/Parent 2 0 R/MediaBox[0 0 200 200]/Contents 4 0 R");
  end("/Resources<</Font<</F<</Type/Font/Subtype/Type1/BaseFont/Helvetica>>>>>>");
  stream("", kContent, {.compress = 1});
  begin("/Title");
  string("Sixteen letters!");
  end();
  stream("", "<x>metadata</x>", {.metadata = true});
  stream("/Type/EmbeddedFile", kAttached, {.compress = 1, .embeddedFile = true});
  // Comes last, so that objects 1 to 7 have the same numbers with and without encryption.
  if (handler.IsEncrypted()) {
    begin("");
    handler.WriteEncryptDict(out);
    end();
  }
  const int64_t start = out.GetPos();
  const std::string size = std::to_string(positions.size() + 1);
  out.Write("xref\n0 " + size + "\n0000000000 65535 f\r\n");
  // Adding 10,000,000,000 and dropping the first digit pads the position to ten digits: 123
  // becomes 0000000123. An entry must be exactly 20 bytes long, line end included.
  for (int64_t position : positions)
    out.Write(std::to_string(10'000'000'000 + position).substr(1) + " 00000 n\r\n");
  out.Write("trailer<</Size " + size + "/Root 1 0 R/Info 5 0 R/ID[<" + kId + "><" + kId + ">]");
  out.Write((handler.IsEncrypted() ? "/Encrypt 8 0 R>>\nstartxref\n" : ">>\nstartxref\n") +
            std::to_string(start) + "\n%%EOF\n");
  Store(name, out.Contents());
}

CSecurityHandler encrypted(int32_t level, std::string_view user, std::string_view owner,
                           uint32_t restrictions = 0) {
  CSecurityHandler handler;
  EXPECT_EQ(handler.InitEncryption(level, kId, user, owner, restrictions), 0);
  return handler;
}

// Only the dictionary is copied, not the key, so the reader starts where someone opening the file
// would. The filters are set up before Unlock is called.
CSecurityHandler readerOf(const CSecurityHandler& writer) {
  CSecurityHandler reader;
  reader.dict = writer.dict;
  EXPECT_EQ(reader.SetupCryptFilters(), 0);
  return reader;
}

// What follows `key` in the text, up to `end`.
std::string after(std::string_view text, std::string_view key, std::string_view end) {
  const size_t at = text.find(key);
  if (at == text.npos) return "";
  text.remove_prefix(at + key.size());
  // If end does not occur, find returns npos and the whole rest is taken.
  return std::string(text.substr(0, text.find(end)));
}

// qpdf writes the dictionary in one line, its strings in hexadecimal.
TEncryptDict dictOf(std::string_view file) {
  // Starting at /Filter keeps short keys such as /R and /P from matching earlier in the file. The
  // crypt method and /EncryptMetadata are sought in the whole file instead.
  const std::string keys = after(file, "/Filter /Standard", "endobj");
  TEncryptDict dict;
  dict.version = std::stoi(after(keys, "/V ", " "));
  dict.revision = std::stoi(after(keys, "/R ", " "));
  dict.permissions = std::stoi(after(keys, "/P ", " "));
  // The file states bits and the handler counts bytes: 128 becomes 16.
  dict.keyLength = std::stoi(after(keys, "/Length ", " ")) / 8;
  dict.metadataUnencrypted = after(file, "/EncryptMetadata ", " ") == "false";
  // An entry that the revision lacks, such as /OE before revision 5, is stored from an empty
  // string.
  const auto store = [&](std::span<uint8_t> entry, const char* key) {
    TEncryptDict::Store(entry, charsOf(FromHex(after(keys, key, ">"))));
  };
  store(dict.o, "/O <");
  store(dict.u, "/U <");
  store(dict.oe, "/OE <");
  store(dict.ue, "/UE <");
  store(dict.perms, "/Perms <");
  // Files below version 4 have no /CFM, which gives kIdentity here.
  const std::string method = after(file, "/CFM /", " ");
  dict.streamFilter.method = method == "AESV3"   ? CryptMethod::kAes256
                             : method == "AESV2" ? CryptMethod::kAes128
                             : method == "V2"    ? CryptMethod::kRc4
                                                 : CryptMethod::kIdentity;
  dict.stringFilter = dict.fileFilter = dict.streamFilter;
  return dict;
}

class EachLevel : public testing::TestWithParam<int32_t> {};
// Range leaves out its end, so the levels are 0 to 4.
INSTANTIATE_TEST_SUITE_P(Handler, EachLevel, testing::Range(0, 5));

}  // namespace

TEST_P(EachLevel, OpensElsewhereWithItsPasswordsOnly) {
  // The user password is given in Mac Roman, where the last three bytes are ü, ß and •. The
  // commands below pass the same text in UTF-8.
  auto handler = encrypted(GetParam(), "gr\x9F\xA7\xA5", "owner", rsPrint);
  writeFile("a.pdf", handler);
  for (const std::string password : {"grüß•", "owner"}) {
    EXPECT_PRED_FORMAT2(IsSubstring, "No syntax or stream encoding errors",
                        Shell("qpdf --check a.pdf --password=" + password));
    EXPECT_EQ(Shell("qpdf --show-attachment=a a.pdf --password=" + password), kAttached);
    EXPECT_PRED_FORMAT2(IsSubstring, "Hidden words", Shell("mutool draw -F txt -p " + password + " a.pdf"));
  }
  const std::string info = Shell("pdfinfo -opw owner a.pdf");
  EXPECT_PRED_FORMAT2(IsSubstring, "Sixteen letters!", info);
  // rsPrint takes away printing but leaves copying allowed.
  EXPECT_PRED_FORMAT2(IsSubstring, "print:no copy:yes", info);
  EXPECT_PRED_FORMAT2(IsSubstring, "invalid password", Shell("qpdf --check a.pdf"));
  // The metadata is not compressed, so its text would show in the file if it were not encrypted.
  EXPECT_PRED_FORMAT2(IsNotSubstring, "<x>", std::string(charsOf(Load("a.pdf"))));
}

TEST_P(EachLevel, AnOpenPasswordAloneProtects) {
  auto handler = encrypted(GetParam(), "secret", "");
  writeFile("a.pdf", handler);
  EXPECT_PRED_FORMAT2(IsSubstring, "invalid password", Shell("qpdf --check a.pdf"));
  EXPECT_PRED_FORMAT2(IsNotSubstring, "Hidden words", Shell("pdftotext a.pdf -; mutool draw -F txt a.pdf"));
  EXPECT_PRED_FORMAT2(IsSubstring, "Hidden words", Shell("pdftotext -upw secret a.pdf -"));
}

TEST_P(EachLevel, PasswordsAreTriedAsTheirType) {
  const Octets id = FromHex(kId);
  auto reader = readerOf(encrypted(GetParam(), "u", "o"));
  // With kEmptyFirst and no password given, the empty one is tried. Its failure asks for a
  // password instead of calling one wrong.
  EXPECT_EQ(reader.Unlock(id, ptOpen, nullptr, PasswordMatch::kEmptyFirst), kPasswordNeeded);
  // kExact tries a password only as the type named, so the owner password fails as open password
  // and the other way round. Type 7 is neither and gets the general error.
  EXPECT_EQ(reader.Unlock(id, ptOpen, "o", PasswordMatch::kExact), kWrongOpenPassword);
  EXPECT_EQ(reader.Unlock(id, ptOwner, "u", PasswordMatch::kExact), kWrongOwnerPassword);
  EXPECT_EQ(reader.Unlock(id, 7, "", PasswordMatch::kExact), kWrongPassword);
  // Failed attempts must leave no key behind.
  EXPECT_FALSE(reader.HasKey());
  EXPECT_EQ(reader.Unlock(id, ptOwner, "o", PasswordMatch::kExact), 0);

  auto open = readerOf(encrypted(GetParam(), "", "o"));
  EXPECT_EQ(open.Unlock(id, ptOwner, nullptr, PasswordMatch::kExact), kPasswordNeeded);
  // The empty user password already opens the file, so under kEmptyFirst the text typed does not
  // matter, even where the owner password is asked for.
  EXPECT_EQ(open.Unlock(id, ptOwner, "anything", PasswordMatch::kEmptyFirst), 0);

  // Passwords are cut at 32 bytes, or at 127 with AES-256, so the extra letters given to the
  // writer have no effect.
  const std::string longest(GetParam() == klAES256 ? 127 : 32, 'p');
  EXPECT_EQ(readerOf(encrypted(GetParam(), longest + "more", "o"))
                .Unlock(id, ptOpen, longest.c_str(), PasswordMatch::kExact),
            0);
}

TEST_P(EachLevel, StringsOfAnyLengthComeBack) {
  auto writer = encrypted(GetParam(), "u", "o");
  auto reader = readerOf(writer);
  ASSERT_EQ(reader.Unlock(FromHex(kId), ptOpen, "u", PasswordMatch::kExact), 0);
  // 15, 16 and 17 lie around the AES block size; a text of whole blocks gets a further block of
  // padding.
  for (uint32_t length : {0, 1, 15, 16, 17, 16'384, 40'001}) {
    const std::string plain(charsOf(Pattern(length)));
    std::string text = writer.EncryptString(plain, length + 1);
    // AES texts begin with a random vector, so encrypting twice gives two results, even for an
    // empty string. RC4 uses the same key for the same object and repeats itself.
    EXPECT_EQ(text != writer.EncryptString(plain, length + 1), GetParam() >= klAES128);
    // The object number has to be the one used for encryption, because it enters the key at the
    // levels below AES-256.
    reader.DecryptString(text, length + 1, 0);
    EXPECT_EQ(text, plain) << length;
  }
}

TEST(Handler, ReadsWhatQpdfWrites) {
  CSecurityHandler none;
  writeFile("plain.pdf", none);
  for (const std::string variant : {"40", "128 --use-aes=n", "128 --force-V4",
                                    "128 --use-aes=y --cleartext-metadata", "256 --force-R5", "256"}) {
    SCOPED_TRACE(variant);
    // Uncompressed streams let the decrypted bytes be compared with kContent directly.
    Shell("qpdf --allow-weak-crypto --stream-data=uncompress --encrypt üser owner " + variant +
          " -- plain.pdf a.pdf");
    const std::string file(charsOf(Load("a.pdf")));
    CSecurityHandler handler;
    handler.dict = dictOf(file);
    // 256 by itself makes revision 6, which the handler refuses; --force-R5 makes the 256-bit form
    // it reads.
    ASSERT_EQ(handler.SetupCryptFilters(), variant == "256" ? kEncryptionUnsupported : 0);
    if (variant == "256") continue;
    EXPECT_EQ(handler.Unlock(FromHex(kId), ptOwner, "owner", PasswordMatch::kExact), 0);
    EXPECT_EQ(handler.Unlock(FromHex(kId), ptOpen, "\x9Fser", PasswordMatch::kExact), 0);

    // qpdf numbers the objects anew, so the number is taken from the page instead of being assumed
    // to be 4. Decryption needs it for the key.
    const std::string number = after(file, "/Contents ", " ");
    // The leading newline keeps 4 from matching the end of 14.
    const std::string object = after(file, "\n" + number + " 0 obj", "\nendobj");
    CStream content(128);
    // Cutting at /Length drops a line break before endstream, which is not part of the data.
    content.Write(
        after(object, "stream\n", "endstream").substr(0, std::stoi(after(object, "/Length ", " "))));
    handler.DecryptStreamEx(content, handler.dict.streamFilter, std::stoi(number), 0);
    EXPECT_EQ(charsOf(content.Contents()), kContent);
  }
}

TEST(Handler, MetadataCanStayReadable) {
  for (int32_t level : {kl128bitEx, klAES128, klAES256}) {
    auto handler = encrypted(level, "u", "o", rsExlMetadata);
    writeFile("a.pdf", handler);
    EXPECT_PRED_FORMAT2(IsSubstring, "<x>metadata</x>", std::string(charsOf(Load("a.pdf"))));
    EXPECT_PRED_FORMAT2(IsSubstring, "<x>metadata</x>", Shell("pdfinfo -upw u -meta a.pdf"));
    // Object 6 is the metadata. qpdf must learn from the dictionaries not to decrypt it, or the
    // text would come out garbled.
    EXPECT_EQ(Shell("qpdf --password=u --show-object=6 --filtered-stream-data a.pdf"), "<x>metadata</x>");
  }
}

TEST(Handler, AttachmentsAloneCanBeEncrypted) {
  for (int32_t level : {kl128bitEx, klAES128, klAES256}) {
    auto handler = encrypted(level, "u", "o", rsEmbFilesOnly | rsPrint);
    // -4 has all bits set but the lowest two: when only attachments are encrypted, rsPrint takes
    // nothing away.
    EXPECT_EQ(handler.dict.permissions, -4);
    writeFile("a.pdf", handler);
    EXPECT_PRED_FORMAT2(IsSubstring, "Sixteen letters!", std::string(charsOf(Load("a.pdf"))));
    EXPECT_TRUE(Shell("qpdf --password=u --show-attachment=a a.pdf") == kAttached) << level;
    EXPECT_TRUE(Shell("mutool show -p u -b a.pdf 7") == kAttached) << level;

    auto reader = readerOf(handler);
    // The document itself opens without a password, but this yields no key, so the attachments
    // remain locked.
    EXPECT_EQ(reader.Unlock(FromHex(kId), ptOpen, nullptr, PasswordMatch::kExact), 0);
    EXPECT_FALSE(reader.HasKey());
  }
}

TEST(Handler, AttachmentsUnderTheBareFileKeyAreRead) {
  CSecurityHandler reader = readerOf(encrypted(klAES128, "u", "o", rsEmbFilesOnly));
  ASSERT_EQ(reader.Unlock(FromHex(kId), ptOpen, "u", PasswordMatch::kExact), 0);
  TAesContext aes;
  // AES-128 normally derives a key from the file key and the object number. Here the file key
  // itself encrypts the data.
  AesSetEncryptKey(aes,
                   *RecoverFileKey(reader.dict, FromHex(kId), PasswordKind::kUser, "u", PasswordForm::kRaw));
  const auto decrypted = [&](uint8_t vector, const CSecurityHandler::PlainCheck& isSound) {
    // After the 16-byte vector come 13 characters and three padding bytes of value 3, exactly one
    // block.
    std::string data = std::string(16, static_cast<char>(vector)) + "attached data\3\3\3";
    const auto bytes = writableOctetsOf(data);
    AesBlock chain;
    chain.fill(vector);
    AesCbcEncrypt(aes, chain, bytes.subspan(16), &bytes[16]);
    // The plain text ends up at the front, over the vector, and the returned length cuts off the
    // rest.
    data.resize(reader.DecryptStream(reader.dict.fileFilter, bytes, 9, 0, isSound));
    return data;
  };
  EXPECT_EQ(decrypted(0, {}), "attached data");

  // Under some vectors the key of the object leaves a sound padding, too.
  int ambiguous = 0;
  for (int vector = 0; vector < 256; ++vector) {
    // Counts how often the handler asks. When the padding cannot tell the two keys apart, the
    // content has to decide.
    const auto isSound = [&](OctetView plain) { return ++ambiguous, charsOf(plain) == "attached data"; };
    EXPECT_EQ(decrypted(static_cast<uint8_t>(vector), isSound), "attached data") << vector;
  }
  // Makes sure the loop met at least one such vector; without it the check would never have been
  // exercised.
  EXPECT_GT(ambiguous, 0);

  Octets noise(48);
  EXPECT_THROW(reader.DecryptStream(reader.dict.fileFilter, noise, 9, 0), CDrvException);
}

TEST(Handler, DamagedAesDataLosesNoBytesAsPadding) {
  auto handler = encrypted(klAES256, "u", "o");
  const std::string cipher = handler.EncryptString(std::string(32, 'A'), 1);
  // The full cipher has 64 bytes: vector, two blocks of letters and one of padding. Cut to 48, it
  // ends in the letter A (65), which is no valid padding, so all 32 letters stay. At 50 the two
  // stray bytes are ignored, and 31 bytes hold no whole block after the vector.
  for (auto [kept, expected] : {std::pair{48, 32}, {50, 32}, {31, 0}}) {
    std::string text = cipher.substr(0, kept);
    handler.DecryptString(text, 1, 0);
    EXPECT_EQ(text, std::string(expected, 'A'));
  }
}

TEST(Handler, RefusesWhatItCannotDo) {
  CSecurityHandler handler;
  EXPECT_EQ(handler.InitEncryption(5, kId, "u", "o", 0), kInvalidValue);
  EXPECT_EQ(handler.InitEncryption(-1, kId, "u", "o", 0), kInvalidValue);
  // kl128bit cannot encrypt attachments alone, unlike kl128bitEx and the AES levels.
  EXPECT_EQ(handler.InitEncryption(kl128bit, kId, "u", "o", rsEmbFilesOnly), kInvalidValue);
  EXPECT_FALSE(handler.IsEncrypted());
  // -64 is 0xFFFFFFC0 and -3904 is 0xFFFFF0C0: kl128bit also clears bits 8 to 11, which kl40bit
  // leaves set.
  EXPECT_EQ(encrypted(kl40bit, "", "", rsDenyAll).dict.permissions, -64);
  EXPECT_EQ(encrypted(kl128bit, "", "", rsDenyAll).dict.permissions, -3904);

  struct Case {
    uint32_t version, revision, stated, keyLength;
  };
  // A keyLength of 0 marks a refusal. Version 1 means 5 bytes whatever is stated; version 2 takes
  // the stated 12, uses 5 if nothing is stated and refuses 4 and 17. With nothing stated, versions
  // 4 and 5 give 16 and 32. The last four rows pair versions and revisions that are not supported.
  for (const Case& c : {Case{1, 2, 16, 5},
                        {2, 3, 0, 5},
                        {2, 3, 12, 12},
                        {4, 4, 0, 16},
                        {5, 5, 0, 32},
                        {2, 3, 4, 0},
                        {2, 3, 17, 0},
                        {0, 2, 5, 0},
                        {3, 3, 16, 0},
                        {5, 4, 32, 0},
                        {6, 5, 32, 0}}) {
    // Assigning a whole new dictionary clears what the previous row left in it.
    handler.dict = {.version = c.version, .revision = c.revision, .keyLength = c.stated};
    EXPECT_EQ(handler.SetupCryptFilters(), c.keyLength ? 0 : kEncryptionUnsupported);
    EXPECT_EQ(handler.dict.keyLength, c.keyLength);
    EXPECT_EQ(handler.EncryptsOnlyFiles(), c.keyLength && c.version >= 4);  // /Identity stays what it is
  }
}
