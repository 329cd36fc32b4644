// The tour: what a script can do with the plug-in, as one PDF file. Its chapters stand in tour/.
//
//   tour tour.pdf
#include "tour/tour.h"

#include <cstdio>
#include <cstdlib>
#include <exception>
#include <string>

namespace tour {
namespace {

// Builds the whole tour from one table: each row gives a bookmark, a line in the contents and a
// page drawn by its function. The engine is driven by method names through tour.pdf, as a script
// would do it, and write holds the order: document, cover, chapters, close. The cover comes first
// and lists pages that do not exist yet, so its page numbers are counted from the table. Errors
// leave as exceptions and end in main.
struct Chapter {
  const char* title;
  const char* lead;
  void (*draw)(Tour&);
};

// The order of the rows is the order of the pages. The contents give each row one page, so a
// function that began a second page would make the numbers of all later rows wrong.
constexpr Chapter kChapters[] = {
    {"Text", "Lines go where they are put; paragraphs are broken, aligned and listed by the engine.",
     drawText},
    {"Fonts and writing systems",
     "The fonts of the machine are found by name, and embedded with the characters in use.", drawFonts},
    {"Paths and colours", "Shapes and curves are filled, stroked or both, in RGB, CMYK or a spot colour.",
     drawPaths},
    {"Shadings, patterns, templates",
     "What is stored once can be painted with, or placed, any number of times.", drawPaints},
    {"Pictures", "From the host, from memory, or from JPEG, JPEG 2000, PNG, TIFF, GIF and BMP files.",
     drawPictures},
    {"Metafiles", "A chart from an office program stays a drawing: sharp at any size, and its text is text.",
     drawMetafiles},
    {"Links, comments and files",
     "This page answers to the mouse. Bookmarks and an attachment are in the side bar.", drawComments},
    {"Forms", "Fill it in, and clear it again with the button.", drawForm},
    {"Pages of other files", "An imported page is a template: it can be scaled, turned and drawn over.",
     drawImports},
    {"Reading and rewriting",
     "The text of a page is read with its places, and can be replaced; so can its colours.", drawReading},
    {"Passwords", "Files are encrypted with RC4 or AES, and opened again.", drawProtection},
    {"Archived and signed",
     "The invoice twice more. Both files are attached to this one: try them in your reader.", drawKeeping},
};
// The cover is page 1. Pictures, the fifth row, therefore stands on page 2 + 4 = 6.
constexpr int kFirstChapterPage = 2;

void drawContents(Tour& tour) {
  const Value& pdf = tour.pdf;
  pdf.call("SetLineWidth", 0.0);  // links without a frame
  // Twelve rows, 28 apart, end at 370 - 11 * 28 = 62. There is room for one more at 34, but a
  // fourteenth would fall to 6, at the very edge of the page.
  double y = 370;
  int page = kFirstChapterPage;
  for (const Chapter& chapter : kChapters) {
    tour.setFont("Helvetica", fsBold, 12, kOrange);
    tour.writeRight(kLeft + 16, y, std::to_string(page));
    tour.setTitleFont(15, kInk);
    pdf.call("WriteText", kLeft + 32, y, chapter.title);
    // The link begins 6 below the baseline and is 24 high, which leaves 4 between neighbours, so
    // that no click is claimed by two rows.
    pdf.call("PageLink", kLeft, y - 6, kWidth, 24.0, page++);
    y -= 28;
  }
}

void drawCover(Tour& tour) {
  const Value& pdf = tour.pdf;
  constexpr double kBottom = 420;
  pdf.call("Append");
  pdf.call("AddBookmark", "Contents", kNoParent, 1, false);
  pdf.call("SaveGraphicState");
  // The rectangle is only a path for the clip. It keeps the shading and the flower above kBottom;
  // the flower alone would reach down to 520 - 210 = 310, into the contents.
  pdf.call("Rectangle", 0.0, kBottom, pdf.call("GetPageWidth"), pdf.call("GetPageHeight"), fmNoFill);
  pdf.call("ClipPath", cmWinding, fmNoFill);
  pdf.call("ApplyShading",
           pdf.call("CreateAxialShading", 0.0, 842.0, 400.0, 300.0, 1.0, kInk, kBlue, true, true));
  drawFlower(tour, {470, 520}, 210, kOrange);
  // Ends the clip, without which the contents, from 370 downwards, would not be seen.
  pdf.call("RestoreGraphicState");

  tour.setTitleFont(52, PDF_WHITE);
  pdf.call("WriteText", kLeft, 730.0, "VaveraZuri");
  tour.setFont("Helvetica", fsRegular, 15, PDF_WHITE);
  pdf.call("WriteText", kLeft + 2, 700.0, "A tour of what a script can do with PDF");
  tour.setFont("Helvetica", fsRegular, 10, PDF_WHITE);
  pdf.call("WriteText", kLeft + 2, kBottom + 24,
           "Version " + tour.host.callShared("VaveraZuri", "GetVidudiVersion").text());
  drawContents(tour);
  pdf.call("EndPage");
}

void drawChapter(Tour& tour, const Chapter& chapter) {
  const Value& pdf = tour.pdf;
  pdf.call("Append");
  // Asked from the engine, so bookmark and footer are right even where the count in the contents
  // is not.
  const int64_t page = pdf.call("GetPageNum").integer();
  pdf.call("AddBookmark", chapter.title, kNoParent, page, false);
  pdf.call("SetFillColor", kOrange);
  pdf.call("Rectangle", 0.0, 764.0, kLeft - 16, 22.0, fmFill);
  tour.setTitleFont(28, kInk);
  pdf.call("WriteText", kLeft, 765.0, chapter.title);
  tour.setFont("Helvetica", fsRegular, 11, kGray);
  pdf.call("WriteText", kLeft, 740.0, chapter.lead);
  tour.setFont("Helvetica", fsRegular, 9, kGray);
  pdf.call("WriteText", kLeft, 36.0, "A tour of VaveraZuri");
  tour.writeRight(kRight, 36, std::to_string(page));

  // Whatever clip, colours or coordinates a chapter leaves behind end with it.
  pdf.call("SaveGraphicState");
  chapter.draw(tour);
  pdf.call("RestoreGraphicState");
  pdf.call("EndPage");
}

void write(Tour& tour, const std::string& path) {
  const Value& pdf = tour.pdf;
  pdf.call("CreateNewPDF", script::file(path));
  pdf.call("SetDocInfo", diTitle, "A tour of VaveraZuri");
  pdf.call("SetLanguage", "en-GB");
  pdf.call("SetPageMode", pmUseOutlines);
  drawCover(tour);
  for (const Chapter& chapter : kChapters) drawChapter(tour, chapter);
  pdf.call("CloseFile");
}

std::string besideProgram(const std::string& program, const char* file) {
  // Without a slash rfind gives npos, and npos + 1 is 0: the file is then sought from the working
  // folder. For bin/tour the result is bin/../libvaverazuri.so.
  return program.substr(0, program.rfind('/') + 1) + file;
}

}  // namespace
}  // namespace tour

// The script has no handler for the event Error, so errors come as exceptions.
int main(int count, char** arguments) try {
  const std::string path = count > 1 ? arguments[1] : "tour.pdf";
  script::Host host(tour::besideProgram(arguments[0], "../libvaverazuri.so"), 2011.0);
  // The tour keeps using the host, which is declared before it and so outlives it.
  tour::Tour tour = {host, host.create("VaveraZuri")};
  tour::write(tour, path);
  std::printf("The tour stands in %s\n", path.c_str());
  return EXIT_SUCCESS;
} catch (const std::exception& e) {
  std::fprintf(stderr, "%s\n", e.what());
  return EXIT_FAILURE;
}
