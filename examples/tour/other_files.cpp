// Importing, reading, rewriting and protecting another document: an invoice, which is made in memory.
#include <cstdio>
#include <string>

#include "tour.h"

namespace tour {
namespace {

constexpr double kInvoiceWidth = 300, kInvoiceHeight = 400;

Tour newDocument(script::Host& host) {
  const Tour document = {host, host.create("VaveraZuri")};
  document.pdf.call("CreateNewPDF", Value());  // nil: in memory
  return document;
}

Value bytesOf(const Tour& document) {
  document.pdf.call("CloseFile");
  return document.pdf.call("GetBuffer");
}

// The document is still open.
Tour makeInvoice(script::Host& host) {
  Tour invoice = newDocument(host);
  const Value& pdf = invoice.pdf;
  pdf.call("SetPageWidth", kInvoiceWidth);
  pdf.call("SetPageHeight", kInvoiceHeight);
  pdf.call("Append");
  pdf.call("SetFillColor", kBlue);
  pdf.call("Rectangle", 0.0, 310.0, kInvoiceWidth, 90.0, fmFill);
  pdf.call("SetFillColor", kOrange);
  pdf.call("DrawCircle", 246.0, 355.0, 24.0, fmFill);
  pdf.call("Rectangle", 30.0, 128.0, 240.0, 2.0, fmFill);
  invoice.setFont("Helvetica", fsBold, 30, PDF_WHITE);
  pdf.call("WriteText", 30.0, 344.0, "Invoice");
  invoice.setFont("Helvetica", fsRegular, 14, kInk);
  pdf.call("WriteText", 30.0, 266.0, "For Zoë Müller");
  const struct {
    const char *item, *price;
    double y;
  } lines[] = {{"Darjeeling", "12.50", 204},
               {"Sencha", "9.80", 178},
               {"Teapot", "34.00", 152},
               {"Total", "56.30", 100}};
  for (const auto& line : lines) {
    pdf.call("WriteText", 30.0, line.y, line.item);
    invoice.writeRight(270, line.y, line.price);
  }
  pdf.call("EndPage");
  return invoice;
}

// The first page of a file, as a template.
Value importPage(Tour& tour, const Value& file, const char* password = "") {
  tour.pdf.call("OpenImportBuffer", file, ptOpen, password);
  const Value page = tour.pdf.call("ImportPage", 1);
  tour.pdf.call("CloseImportFile");
  return page;
}

// As a sheet of paper.
void placePage(Tour& tour, const Value& page, Point corner, double width) {
  const double height = width * kInvoiceHeight / kInvoiceWidth;
  tour.pdf.call("SetFillColor", PDF_WHITE);
  tour.setLine(1, kLightGray);
  tour.pdf.call("Rectangle", corner.x, corner.y, width, height, fmFillStroke);
  tour.pdf.call("PlaceTemplateEx", page, corner.x, corner.y, width, height);
}

// The invoice as it comes from a file, with its page open for reading and changes.
Tour reopen(script::Host& host, const Value& file) {
  const Tour document = newDocument(host);
  document.pdf.call("OpenImportBuffer", file, ptOpen, "");
  document.pdf.call("SetImportFlags", uint32_t{ifImportAll} | ifImportAsPage);
  document.pdf.call("ImportPDFFile", 1, 1.0, 1.0);
  document.pdf.call("EditPage", 1);
  return document;
}

// Calls `visit` with each text of the open page, and with the state that it is drawn in.
void forEachText(const Tour& document, auto visit) {
  Value stack;
  document.pdf.call("InitStack", script::ref(stack));
  while (document.pdf.call("GetPageText", stack).boolean()) visit(stack);
  document.pdf.call("FlushPageContent", stack);
}

// The strings of one text, between which the pen has moved.
std::string piecesOf(const Value& stack) {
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
    std::snprintf(numbers, sizeof numbers, "%3.0f %3.0f %5.0f  ", place.get("x").number(),
                  place.get("y").number(), stack.get("FontSize").number());
    list += numbers + piecesOf(stack) + "\n";
  });
  return list;
}

void rewrite(const Tour& document) {
  forEachText(document, [&](const Value& stack) {
    if (piecesOf(stack).starts_with("For ")) document.pdf.call("ReplacePageText", "For the archive", stack);
  });
  document.pdf.call("ConvertColors", ccfRGB_To_Gray);
  document.pdf.call("EndPage");
}

void writeListing(Tour& tour, Point corner, double width, double height, const std::string& text) {
  tour.panel(corner, width, height);
  tour.setFont("Courier", fsRegular, 10, kInk);
  tour.pdf.call("SetLeading", 20.0);
  tour.pdf.call("WriteFTextEx", corner.x + 16, corner.y + height - 10, width - 32, height, taLeft, text);
}

// The start of the first stream, in hexadecimal digits.
std::string firstStream(const std::string& file) {
  constexpr size_t kColumns = 12, kRows = 11;
  const size_t start = file.find('\n', file.find("stream")) + 1;
  std::string digits;
  for (size_t i = 0; i < kColumns * kRows; ++i) {
    char byte[4];
    std::snprintf(byte, sizeof byte, "%02X", static_cast<unsigned char>(file.at(start + i)));
    digits += byte;
    digits += (i + 1) % kColumns == 0 ? '\n' : ' ';
  }
  return digits;
}

// With a handler for the event Error, a failure raises no exception.
std::string errorOfWrongPassword(script::Host& host, const Value& file) {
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
  const Value page = importPage(tour, bytesOf(makeInvoice(tour.host)));
  tour.section(695, "One page, three times");
  tour.panel({kLeft, 345}, kWidth, 330);
  for (const double angle : {24.0, 0.0, -24.0}) {
    pdf.call("SaveGraphicState");
    pdf.call("RotateCoords", angle, kLeft + kWidth / 2, 230.0);
    placePage(tour, page, {-82, 185}, 164);
    pdf.call("RestoreGraphicState");
  }

  tour.section(305, "With something on top");
  placePage(tour, page, {kLeft, 70}, 162);
  tour.paragraph({250, 286}, kRight - 250,
                 "Whole files are merged in one call, with their bookmarks, links, form fields, layers and "
                 "attachments. Fonts and images that several pages share are stored once.");
  pdf.call("RotateCoords", 20.0, 100.0, 84.0);
  tour.setLine(2, kOrange);
  pdf.call("RoundRect", 0.0, 0.0, 76.0, 30.0, 5.0, fmStroke);
  tour.setFont("Helvetica", fsBold, 22, kOrange);
  pdf.call("WriteText", 12.0, 7.0, "PAID");
}

void drawReading(Tour& tour) {
  const Value file = bytesOf(makeInvoice(tour.host));
  const Tour copy = reopen(tour.host, file);
  tour.section(695, "A page, and the texts that a script reads from it");
  placePage(tour, importPage(tour, file), {kLeft, 415}, 195);
  writeListing(tour, {275, 415}, kRight - 275, 260, listTexts(copy));

  rewrite(copy);
  tour.section(370, "The same page in gray, with one text replaced");
  placePage(tour, importPage(tour, bytesOf(copy)), {kLeft, 90}, 195);
  tour.paragraph({275, 350}, kRight - 275,
                 "GetPageText goes from text to text, and ReplacePageText changes one in its place. "
                 "ParseContent raises an event for everything else that a page draws: paths, colours, images."
                 "\n\nCheckConformance builds on this to turn a document into PDF/A, the form for archives.");
}

void drawProtection(Tour& tour) {
  const Value& pdf = tour.pdf;
  constexpr const char* kPassword = "open sesame";
  const Tour invoice = makeInvoice(tour.host);
  invoice.pdf.call("CloseFileEx", kPassword, "the owner's own", klAES256, rsModify);
  const Value file = invoice.pdf.call("GetBuffer");

  tour.section(695, "An invoice under AES-256: without its password, and with it");
  writeListing(tour, {kLeft, 415}, 264, 260, firstStream(file.bytes()));
  placePage(tour, importPage(tour, file, kPassword), {kRight - 195, 415}, 195);

  tour.section(370, "What a guess gets");
  writeListing(tour, {kLeft, 298}, kWidth, 54, errorOfWrongPassword(tour.host, file));

  tour.section(255, "A field that waits for a signature");
  tour.paragraph(
      {275, 236}, kRight - 275,
      "CloseAndSignFile signs with the key of a certificate file. CloseAndSignFileExt hands the bytes "
      "to the script, for a key that never leaves its card or its server.");
  tour.setLine(1, kBlue);
  pdf.call("SetFieldBackColor", kPaper);
  pdf.call("SetFieldBorderColor", kBlue);
  pdf.call("CreateSigField", "Signature", kNoParent, kLeft, 156.0, 195.0, 80.0);
}

}  // namespace tour
