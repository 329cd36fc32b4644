/*
 * Writes a signature dictionary with zeros and blanks where the signature and byte range will go,
 * and records their file positions for the signer. The positions come from counting characters, so
 * anything written after "/Contents" must keep its exact length.
 */
#include "objects/form/sig_dict.h"

#include <algorithm>
#include <string>

#include "foundation/text/chars.h"
#include "objects/core/key_writer.h"

namespace Vidudi {

int32_t CPDFSigDict::WriteObject(ObjectWriter& writer) {
  static constexpr std::string_view kSubFilters[] = {"/adbe.x509.rsa_sha1", "/adbe.pkcs7.sha1",
                                                     "/adbe.pkcs7.detached"};
  ObjectDict keys(writer, GetNumber());
  keys.Name("/Type", "/Sig");
  keys.Name("/Filter", "/Adobe.PPKLite");
  // The array follows the order of Format, whose value is the index.
  keys.Name("/SubFilter", kSubFilters[static_cast<size_t>(format)]);
  keys.Text("/ContactInfo", contactInfo);
  keys.Text("/Name", name);
  keys.Text("/Reason", reason);
  keys.Text("/Location", location);
  keys.Text("/M", writer.writeDate);

  int64_t digits = 2 * signatureSize;
  if (format == Format::RSA) {
    digits += 6;  // the signature is wrapped in a DER octet string
    keys.Int("/R", 65539);
    if (!certificate.empty()) {
      keys.String("/Cert", DEDIRO::charsOf(certificate));
    }
  }
  DEDIRO::CStream& out = keys.Raw("/Contents");
  contentsStart = out.GetPos();
  out.Write("<");
  const std::string zeros(4096, '0');
  for (int64_t left = digits; left > 0; left -= std::ssize(zeros)) {
    out.Write(zeros.data(), std::min(left, std::ssize(zeros)));
  }
  out.Write(">");
  // The 2 counts the angle brackets: 8192 digits make contentsEnd contentsStart + 8194.
  contentsEnd = contentsStart + digits + 2;
  out.Write("/ByteRange[0 ");
  // 13 is the length of "/ByteRange[0 ", so byteRange points at the first blank.
  byteRange = contentsEnd + 13;
  out.Write(std::string(kByteRangeSize, ' '));
  return keys.End();
}

}  // namespace Vidudi
