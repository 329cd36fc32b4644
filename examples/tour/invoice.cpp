/*
 * Draws a one-page invoice in a document of its own and carries finished documents over into
 * others. makeInvoice ends the page but leaves the document open, so a caller can still edit or
 * sign it, or choose how to close it. bytesOf closes it and returns the file. Those bytes go
 * either to importPage, whose template placePage scales onto a page, or to reopen, which copies
 * them into a new document.
 */
#include "invoice.h"

#include <cstdint>

namespace tour {
namespace {

constexpr double kInvoiceWidth = 300, kInvoiceHeight = 400;

Tour newDocument(script::Host& host) {
  const Tour document = {host, host.create("VaveraZuri")};
  document.pdf.call("CreateNewPDF", Value());  // nil: in memory
  return document;
}

// Embedded, as an archive demands.
void setFont(const Tour& document, uint32_t style, double size, int color) {
  document.pdf.call("SetFont", "Liberation Sans", style, size, kEmbedded, cp1252);
  document.pdf.call("SetFillColor", color);
}

}  // namespace

Value bytesOf(const Tour& document) {
  document.pdf.call("CloseFile");
  return document.pdf.call("GetBuffer");
}

Tour makeInvoice(script::Host& host) {
  Tour invoice = newDocument(host);
  const Value& pdf = invoice.pdf;
  pdf.call("SetPageWidth", kInvoiceWidth);
  pdf.call("SetPageHeight", kInvoiceHeight);
  pdf.call("Append");
  pdf.call("SetFillColor", kBlue);
  // The band starts at 310 and is 90 high, so it ends at 400, the top edge of the page.
  pdf.call("Rectangle", 0.0, 310.0, kInvoiceWidth, 90.0, fmFill);
  pdf.call("SetFillColor", kOrange);
  pdf.call("DrawCircle", 246.0, 355.0, 24.0, fmFill);
  pdf.call("Rectangle", 30.0, 128.0, 240.0, 2.0, fmFill);
  setFont(invoice, fsBold, 30, PDF_WHITE);
  pdf.call("WriteText", 30.0, 344.0, "Invoice");
  setFont(invoice, fsRegular, 14, kInk);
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
    // The prices end at 270, where the orange rule of 30 + 240 ends too. That rule lies at 128,
    // between the last item at 152 and the total at 100, and 12.50 + 9.80 + 34.00 gives the 56.30.
    invoice.writeRight(270, line.y, line.price);
  }
  pdf.call("EndPage");
  return invoice;
}

Value importPage(Tour& tour, const Value& file, const char* password) {
  tour.pdf.call("OpenImportBuffer", file, ptOpen, password);
  const Value page = tour.pdf.call("ImportPage", 1);
  tour.pdf.call("CloseImportFile");
  return page;
}

void placePage(Tour& tour, const Value& page, Point corner, double width) {
  // The proportions are those of the invoice and are not asked of the template: a width of 195
  // gives 195 * 400 / 300 = 260.
  const double height = width * kInvoiceHeight / kInvoiceWidth;
  // The white sheet comes first, as the template is laid over it and paints only what the page
  // itself draws.
  tour.pdf.call("SetFillColor", PDF_WHITE);
  tour.setLine(1, kLightGray);
  tour.pdf.call("Rectangle", corner.x, corner.y, width, height, fmFillStroke);
  tour.pdf.call("PlaceTemplateEx", page, corner.x, corner.y, width, height);
}

Tour reopen(script::Host& host, const Value& file) {
  const Tour document = newDocument(host);
  document.pdf.call("OpenImportBuffer", file, ptOpen, "");
  document.pdf.call("SetImportFlags", uint32_t{ifImportAll} | ifImportAsPage);
  document.pdf.call("ImportPDFFile", 1, 1.0, 1.0);
  return document;
}

}  // namespace tour
