// Importing, reading, rewriting and protecting another document.
#include <cstdio>
#include <string>

#include "invoice.h"
#include "tour.h"

namespace tour {
namespace {

// Calls `visit` with each text of the open page, and with the state that it is drawn in.
void forEachText(const Tour& document, auto visit) {
  // One stack serves the whole page, and `visit` may use it to change the text just found. The
  // page must have been opened with EditPage. The flush comes after the loop, when all the texts
  // have been visited, and the page stays open for the caller.
  Value stack;
  document.pdf.call("InitStack", script::ref(stack));
  while (document.pdf.call("GetPageText", stack).boolean()) visit(stack);
  document.pdf.call("FlushPageContent", stack);
}

// The strings of one text, between which the pen has moved.
std::string piecesOf(const Value& stack) {
  // The bar goes before each piece but the first, so "Te" and "apot" give "Te | apot". A text
  // without pieces gives an empty string.
  std::string pieces;
  for (int i = 0; i < stack.get("KerningCount").integer(); ++i)
    pieces += (i > 0 ? " | " : "") + stack.call("KerningText", i).text();
  return pieces;
}

std::string listTexts(const Tour& document) {
  std::string list = "  x   y  size  text\n";
  forEachText(document, [&](const Value& stack) {
    const Value place = stack.get("tm");
    char numbers[40];
    // The widths match the heading above: 30, 266 and 14 fill three, three and five places.
    // snprintf cuts a longer row off at the size of the array.
    std::snprintf(numbers, sizeof numbers, "%3.0f %3.0f %5.0f  ", place.get("x").number(),
                  place.get("y").number(), stack.get("FontSize").number());
    list += numbers + piecesOf(stack) + "\n";
  });
  return list;
}

// Needs the page open and ends it, so the caller can close the document right afterwards. The
// colours are converted after the replacement, so the new text is on the page by then.
void rewrite(const Tour& document) {
  forEachText(document, [&](const Value& stack) {
    // Of the invoice's texts only "For Zoë Müller" begins like this. piecesOf puts bars between
    // the pieces, so a text that is split within these four characters would not match.
    if (piecesOf(stack).starts_with("For "))
      document.pdf.call("ReplacePageText", "For the collection", stack);
  });
  document.pdf.call("ConvertColors", ccfRGB_To_Gray);
  document.pdf.call("EndPage");
}

// The start of the first stream, in hexadecimal digits.
std::string firstStream(const std::string& file) {
  constexpr size_t kColumns = 12, kRows = 11;
  // The data begins after the line break that follows the keyword, whether or not a carriage
  // return stands before it.
  const size_t start = file.find('\n', file.find("stream")) + 1;
  std::string digits;
  for (size_t i = 0; i < kColumns * kRows; ++i) {
    char byte[4];
    // Without the cast, a byte such as E2 could be a negative char and be printed as FFFFFFE2.
    // at() throws if the file ends before the 132 bytes are read.
    std::snprintf(byte, sizeof byte, "%02X", static_cast<unsigned char>(file.at(start + i)));
    digits += byte;
    digits += (i + 1) % kColumns == 0 ? '\n' : ' ';
  }
  return digits;
}

// With a handler for the event Error, a failure raises no exception.
std::string errorOfWrongPassword(script::Host& host, const Value& file) {
  // The handler writes here through a reference, so the string is declared before the document
  // that holds the handler and outlives it. It stays empty if no error is reported.
  std::string message;
  const Value pdf = host.create("VaveraZuri", {{"Error", [&](script::Arguments& error) {
                                                  message = error[1].text();
                                                  return 0;
                                                }}});
  pdf.call("CreateNewPDF", Value());
  pdf.call("OpenImportBuffer", file, ptOpen, "a guess");
  return message;
}

}  // namespace

void drawImports(Tour& tour) {
  const Value& pdf = tour.pdf;
  // The page is imported once, and all four sheets of this chapter use the same template.
  const Value page = importPage(tour, bytesOf(makeInvoice(tour.host)));
  tour.section(695, "One page, three times");
  tour.panel({kLeft, 345}, kWidth, 330);
  for (const double angle : {24.0, 0.0, -24.0}) {
    // Saving and restoring around each sheet keeps the angles from adding up.
    pdf.call("SaveGraphicState");
    pdf.call("RotateCoords", angle, kLeft + kWidth / 2, 230.0);
    // The corner is counted from the turning point at 297.5, 230. Half of 164 lies to its left,
    // and the lower edge is 185 above it, so the three sheets spread like a fan. The last one
    // drawn lies on top.
    placePage(tour, page, {-82, 185}, 164);
    pdf.call("RestoreGraphicState");
  }

  tour.section(305, "With something on top");
  placePage(tour, page, {kLeft, 70}, 162);
  tour.paragraph({250, 286}, kRight - 250,
                 "Whole files are merged in one call, with their bookmarks, links, form fields, layers and "
                 "attachments. Fonts and images that several pages share are stored once.");
  // Nothing takes this rotation back, so the stamp has to be the last thing drawn here. Its corner
  // and its text are counted from the point 100, 84.
  pdf.call("RotateCoords", 20.0, 100.0, 84.0);
  tour.setLine(2, kOrange);
  pdf.call("RoundRect", 0.0, 0.0, 76.0, 30.0, 5.0, fmStroke);
  tour.setFont("Helvetica", fsBold, 22, kOrange);
  pdf.call("WriteText", 12.0, 7.0, "PAID");
}

void drawReading(Tour& tour) {
  const Value file = bytesOf(makeInvoice(tour.host));
  const Tour copy = reopen(tour.host, file);
  // The page stays open through listTexts and rewrite, and rewrite ends it. The texts are listed
  // first, so the listing shows them as they were before the change.
  copy.pdf.call("EditPage", 1);
  tour.section(695, "A page, and the texts that a script reads from it");
  placePage(tour, importPage(tour, file), {kLeft, 415}, 195);
  tour.listing({275, 415}, kRight - 275, 260, listTexts(copy));

  rewrite(copy);
  tour.section(370, "The same page in gray, with one text replaced");
  placePage(tour, importPage(tour, bytesOf(copy)), {kLeft, 90}, 195);
  tour.paragraph(
      {275, 350}, kRight - 275,
      "GetPageText goes from text to text, and ReplacePageText changes one in its place. "
      "ParseContent raises an event for everything else that a page draws: paths, colours, images.");
}

void drawProtection(Tour& tour) {
  const Value& pdf = tour.pdf;
  constexpr const char* kPassword = "open sesame";
  const Tour invoice = makeInvoice(tour.host);
  invoice.pdf.call("CloseFileEx", kPassword, "the owner's own", klAES256, rsModify);
  // bytesOf would not do here, as it closes the document without a password. CloseFileEx has
  // already closed it, and only the buffer is left to fetch.
  const Value file = invoice.pdf.call("GetBuffer");

  tour.section(695, "An invoice under AES-256: without its password, and with it");
  // A row of 12 bytes has 35 characters, at 6 points each in Courier of size 10. That makes 210,
  // within the 232 that the panel leaves for text, and 11 rows of 20 points fit its height of 260.
  tour.listing({kLeft, 415}, 264, 260, firstStream(file.bytes()));
  placePage(tour, importPage(tour, file, kPassword), {kRight - 195, 415}, 195);

  tour.section(370, "What a guess gets");
  tour.listing({kLeft, 298}, kWidth, 54, errorOfWrongPassword(tour.host, file));

  tour.section(255, "A field that waits for a signature");
  tour.paragraph(
      {275, 236}, kRight - 275,
      "Whoever has a certificate signs here, in a reader that can. The next page shows how a script "
      "signs by itself.");
  tour.setLine(1, kBlue);
  pdf.call("SetFieldBackColor", kPaper);
  pdf.call("SetFieldBorderColor", kBlue);
  pdf.call("CreateSigField", "Signature", kNoParent, kLeft, 156.0, 195.0, 80.0);
}

}  // namespace tour
