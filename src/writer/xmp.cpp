/*
 * Builds the XMP packet as one string of nested XML elements and derives the UUID that stands in
 * it. CreateXMPMetadata() joins one rdf:Description for each schema, and the entries of the Info
 * dictionary reach it through xmlValue(). That function also writes a text back to `info` where
 * the dictionary would otherwise show another one, so a dictionary written before this call would
 * lack those changes. Empty content gives an empty string at each level, and a block without
 * entries leaves no trace.
 */
#include "writer/xmp.h"

#include <cstdio>
#include <cstdlib>

#include "fontdriver/text/unicode.h"
#include "foundation/clock.h"
#include "foundation/errors.h"
#include "foundation/text/chars.h"
#include "foundation/text/encoding.h"
#include "public/constants.h"
#include "security/md5.h"

namespace Vidudi {
namespace {

using namespace DEDIRO;

struct Schema {
  std::string_view prefix, uri;
};
constexpr Schema kPDF = {"pdf", "http://ns.adobe.com/pdf/1.3/"};
// The prefix is the older one for this namespace. Readers of XML go by the URI, so it means the
// same as "xmp".
constexpr Schema kBasic = {"xap", "http://ns.adobe.com/xap/1.0/"};
constexpr Schema kDublinCore = {"dc", "http://purl.org/dc/elements/1.1/"};
constexpr Schema kPDFX = {"pdfx", "http://ns.adobe.com/pdfx/1.3/"};
constexpr Schema kPDFA = {"pdfaid", "http://www.aiim.org/pdfa/ns/id/"};
constexpr Schema kMediaManagement = {"xmpMM", "http://ns.adobe.com/xap/1.0/mm/"};

// The maker's web address follows the name and the version of the toolkit, where a build gives one.
#ifdef VIDUDI_WEB_ADDRESS
constexpr std::string_view kWebAddress = ", " VIDUDI_WEB_ADDRESS;
#else
constexpr std::string_view kWebAddress;
#endif

// What has no content is left out, so that an entry that is not set takes its wrappers with it.
std::string element(std::string_view name, std::string_view content, std::string_view attributes = {}) {
  if (content.empty()) return {};
  std::string xml = "<";
  return xml.append(name).append(attributes).append(">").append(content).append("</").append(name) + ">";
}

std::string description(const Schema& schema, std::string_view content) {
  if (content.empty()) return {};
  std::string attributes = " rdf:about=\"\" xmlns:";
  attributes.append(schema.prefix).append("=\"").append(schema.uri).append("\"");
  return element("rdf:Description", content, attributes) + "\n";
}

// Halves of surrogate pairs, and the two codes that are no characters.
void replaceForbidden(std::u16string& text) {
  using DRV_FONT::isHighSurrogate, DRV_FONT::isLowSurrogate;
  for (size_t i = 0; i < text.size(); ++i) {
    // A complete pair is one character of two units, so its second half is passed over here.
    // Otherwise the next turn would take that half for a stray one: D83D DE00 stays as it is,
    // while D83D alone becomes U+FFFD.
    if (DRV_FONT::characterLength(std::u16string_view(text).substr(i)) > 1) {
      ++i;
    } else if (isHighSurrogate(text[i]) || isLowSurrogate(text[i]) || text[i] >= 0xFFFE) {
      text[i] = u'\uFFFD';
    }
  }
}

// What a reader finds in the Info dictionary: a tab, for one, where toUnicode() gives a space. For text that
// PDFDocEncoding cannot hold this is no text, and the record takes it as UTF-16.
std::u16string asWritten(const TDualString& value) {
  return value.isUnicode() ? value.unicode() : PDFDocToUnicode(value.toPDFText());
}

std::string xmlValue(CPDFDocInfo& info, int32_t key) {
  const TDocInfoEntry* entry = info.FindDocInfoEntry(key);
  if (!entry) return {};
  std::u16string text = entry->value.toUnicode();
  replaceForbidden(text);
  std::string xml = DRV_FONT::UnicodeToXmlUtf8(text);
  // Set only on a difference, so that an entry which already reads the same keeps its value and
  // encoding.
  if (text != asWritten(entry->value)) info.SetDocInfoEntry(key, {}, TDualString(text));
  return xml;
}

// "2024-01-31T23:59:00+01:00"; less than an hour from UTC counts as UTC.
std::string xmpDate(std::time_t time) {
  std::tm local{};
  int32_t zone = 0;
  if (!GetLocalTimeEx(local, time, zone)) throw CDrvException(kUnknownError);
  char text[64];
  // strftime() returns the length without the final zero, which bounds the string. The date is
  // copied out here because the buffer is used again for the zone.
  const std::string date(text, std::strftime(text, sizeof text, "%Y-%m-%dT%H:%M:%S", &local));
  const int32_t hours = zone / 3600;
  if (hours == 0) return date + "Z";
  std::snprintf(text, sizeof text, "%+03d:%02d", hours, std::abs(zone % 3600));
  return date + text;
}

std::string describePDF(CPDFDocInfo& info) {
  return description(kPDF, element("pdf:Keywords", xmlValue(info, diKeywords)) +
                               element("pdf:Producer", xmlValue(info, diProducer)));
}

// One moment serves as creation, change and metadata date. As it is not empty, this block is there
// even without a creator.
std::string describeOrigin(CPDFDocInfo& info, const std::string& date) {
  return description(kBasic, element("xap:CreateDate", date) +
                                 element("xap:CreatorTool", xmlValue(info, diCreator)) +
                                 element("xap:MetadataDate", date) + element("xap:ModifyDate", date));
}

std::string describeContent(CPDFDocInfo& info) {
  const std::string author = element("rdf:li", xmlValue(info, diAuthor));
  // XMP keeps title and description as lists of alternatives by language. This mark makes the one
  // entry the default for readers of any language.
  constexpr std::string_view kAnyLanguage = " xml:lang=\"x-default\"";
  const std::string subject = element("rdf:li", xmlValue(info, diSubject), kAnyLanguage);
  const std::string title = element("rdf:li", xmlValue(info, diTitle), kAnyLanguage);
  const std::string entries = element("dc:creator", element("rdf:Seq", author)) +
                              element("dc:description", element("rdf:Alt", subject)) +
                              element("dc:title", element("rdf:Alt", title));
  // The format is a constant, so it is added only after this test. Otherwise a document without
  // author, subject and title would still get the block.
  return entries.empty() ? entries
                         : description(kDublinCore, element("dc:format", "application/pdf") + entries);
}

std::string describeStandard(int32_t pdfVersion) {
  if (pdfVersion == pvPDFA_2005) {
    return description(kPDFA, element("pdfaid:part", "1") + element("pdfaid:conformance", "B"));
  }
  const PDFXVersion pdfx = pdfxVersionOf(pdfVersion);
  return description(kPDFX, element("pdfx:GTS_PDFXVersion", pdfx.version) +
                                element("pdfx:GTS_PDFXConformance", pdfx.conformance));
}

}  // namespace

std::string CreateUUID(std::string_view name) {
  // The name space of RFC 4122 for domain names, hashed ahead of the name. Other octets would give
  // every document another UUID.
  constexpr uint8_t kNameSpaceDNS[] = {0x6B, 0xA7, 0xB8, 0x10, 0x9D, 0xAD, 0x11, 0xD1,
                                       0x80, 0xB4, 0x00, 0xC0, 0x4F, 0xD4, 0x30, 0xC8};
  CMd5 md5;
  md5.Update(kNameSpaceDNS);
  md5.Update(octetsOf(name));
  Md5Digest bytes = md5.Final();
  // Four bits are given up for the version: 0xA7 becomes 0x37. Below, two bits go to the variant:
  // 0xE2 becomes 0xA2.
  bytes[6] = static_cast<uint8_t>((bytes[6] & 0x0F) | 0x30);  // the version
  bytes[8] = static_cast<uint8_t>((bytes[8] & 0x3F) | 0x80);  // the variant

  constexpr std::string_view kDigits = "0123456789abcdef";
  std::string text;
  for (size_t i = 0; i < bytes.size(); ++i) {
    // Hyphens before these octets give groups of 8, 4, 4, 4 and 12 digits, 36 characters in all.
    if (i == 4 || i == 6 || i == 8 || i == 10) text += '-';
    text += kDigits[bytes[i] >> 4];
    text += kDigits[bytes[i] & 0x0F];
  }
  return text;
}

std::string CreateXMPMetadata(CPDFDocInfo& info, std::string_view id, std::time_t time) {
  // The value of `begin` is U+FEFF in UTF-8, from which a program that scans the file for packets
  // learns the encoding.
  std::string packet = "<?xpacket begin=\"\xEF\xBB\xBF\" id=\"W5M0MpCehiHzreSzNTczkc9d\"?>\n";
  packet += "<x:xmpmeta xmlns:x=\"adobe:ns:meta/\" x:xmptk=\"Vidudi ";
  packet.append(VIDUDI_VERSIONSTRING).append(kWebAddress).append("\">\n");
  packet += "<rdf:RDF xmlns:rdf=\"http://www.w3.org/1999/02/22-rdf-syntax-ns#\">\n";
  packet += describePDF(info);
  packet += describeOrigin(info, xmpDate(time));
  packet += describeContent(info);
  packet += describeStandard(info.pdfVersion);
  // Derived from `id` alone, so the same identifier gives the same DocumentID each time.
  packet += description(kMediaManagement, element("xmpMM:DocumentID", "uuid:" + CreateUUID(id)));
  return packet + "</rdf:RDF>\n</x:xmpmeta>\n<?xpacket end=\"w\"?>";
}

}  // namespace Vidudi
