// Documents that are to last: the invoice as PDF/A, and with a signature.
#include <cstdlib>
#include <filesystem>
#include <stdexcept>
#include <string>

#include "invoice.h"
#include "tour.h"

namespace tour {
namespace {

constexpr const char* kProfile = "/usr/share/color/icc/ghostscript/srgb.icc";

// Works on a copy, so the bytes passed in stay as they are. The check has to come before bytesOf,
// because a profile can only be added while the document is open. A result above zero is taken to
// mean that one is needed.
Value archive(script::Host& host, const Value& file) {
  const Tour copy = reopen(host, file);
  const bool needsProfile = copy.pdf.call("CheckConformance", ctPDFA_1b_2005, coDefault).integer() > 0;
  if (needsProfile) copy.pdf.call("AddRenderingIntent", script::file(kProfile));
  return bytesOf(copy);
}

// A certificate file with a new key, which openssl makes for this one signature.
class Certificate {
 public:
  static constexpr const char* kPassword = "";

  Certificate() {
    // mkdtemp replaces the six X in place, so from here on folder_ names the real folder, which
    // only its owner may enter. If it fails, the exception leaves the constructor and the
    // destructor does not run, so nothing is removed.
    if (!mkdtemp(folder_.data())) throw std::runtime_error("There is no room for a certificate.");
  }
  ~Certificate() {
    // The overload with an error code is used because an exception must not leave a destructor.
    std::error_code ignored;
    std::filesystem::remove_all(folder_, ignored);
  }

  Value Make() const {
    // The shell stops at the first command that fails, and its status reaches the test below. The
    // first openssl call writes key and crt into the folder, and the second packs both into
    // shop.p12.
    const std::string command =
        "cd " + folder_ +
        " && openssl req -x509 -newkey rsa:1536 -nodes -subj '/CN=The Tea Shop' -keyout key -out crt 2>log"
        " && openssl pkcs12 -export -legacy -inkey key -in crt -passout pass: -out shop.p12";
    if (std::system(command.c_str()) != 0) throw std::runtime_error("openssl has made no certificate.");
    return script::file(folder_ + "/shop.p12");
  }

 private:
  std::string folder_ = "/tmp/tour-XXXXXX";
};

Value sign(script::Host& host) {
  const Tour invoice = makeInvoice(host);
  // makeInvoice has already ended the page, so it is opened again for the field and ended before
  // the document is closed.
  invoice.pdf.call("EditPage", 1);
  invoice.pdf.call("CreateSigField", "Shop", kNoParent, 30.0, 20.0, 240.0, 60.0);
  invoice.pdf.call("EndPage");
  // Lives until the function returns, so the folder is still there while the file is signed. After
  // that the key is deleted with it.
  const Certificate certificate;
  invoice.pdf.call("CloseAndSignFile", certificate.Make(), Certificate::kPassword, "Paid in full", "Hamburg");
  return invoice.pdf.call("GetBuffer");
}

// What stands in the file from `start` up to and with `end`.
std::string excerpt(const Value& file, const std::string& start, char end) {
  // The search for `end` begins behind `start`, so a character within `start` cannot end the
  // excerpt: "/Reason" and ')' give all from the slash to the first closing bracket. If `start` is
  // not in the file, substr throws std::out_of_range. If only `end` is absent, the excerpt runs to
  // the end of the file.
  const std::string bytes = file.bytes();
  const size_t from = bytes.find(start);
  return bytes.substr(from, bytes.find(end, from + start.size()) + 1 - from) + "\n";
}

void attach(Tour& tour, const Value& file, const char* name, const char* description) {
  tour.pdf.call("AttachFileEx", file, script::file(name), description, true);
}

}  // namespace

void drawKeeping(Tour& tour) {
  const Value archived = archive(tour.host, bytesOf(makeInvoice(tour.host)));
  attach(tour, archived, "archived.pdf", "The invoice as PDF/A-1b");
  tour.section(695, "archived.pdf");
  // A width of 195 makes the sheet 260 high, so it reaches from 415 to 675, just below the heading
  // at 695.
  placePage(tour, importPage(tour, archived), {kLeft, 415}, 195);
  tour.paragraph({275, 675}, kRight - 275,
                 "CheckConformance takes out what PDF/A forbids, and tells which colour profile the file "
                 "still needs. The file then says of itself:");
  // The excerpts come from the raw bytes, so this works only while the metadata stands
  // uncompressed in the file.
  tour.listing({275, 520}, kRight - 275, 74,
               excerpt(archived, "<pdfaid:part>", '1') + excerpt(archived, "<pdfaid:conformance>", 'B'));

  // This is a second invoice, made afresh, because bytesOf has closed the first one.
  const Value sealed = sign(tour.host);
  attach(tour, sealed, "signed.pdf", "The invoice with a signature");
  tour.section(370, "signed.pdf");
  tour.paragraph({kLeft, 350}, kWidth,
                 "CloseAndSignFile signs with the key of a certificate file; the one here was made for this "
                 "page, so no reader will know its owner. CloseAndSignFileExt hands the bytes to the script, "
                 "for a key that never leaves its card or its server. The signature covers all of the file "
                 "but itself:");
  tour.listing({kLeft, 165}, kWidth, 114,
               excerpt(sealed, "/ByteRange", ']') + excerpt(sealed, "/Reason", ')') +
                   excerpt(sealed, "/Location", ')') + excerpt(sealed, "/M(", ')'));
}

}  // namespace tour
