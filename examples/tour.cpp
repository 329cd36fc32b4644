// The tour: what a script can do with the plug-in, as one PDF file.
//
//   tour tour.pdf
#include <cmath>
#include <cstdint>
#include <cstdio>
#include <cstdlib>
#include <exception>
#include <string>
#include <utility>
#include <vector>

#include "host/script.h"
#include "public/constants.h"

namespace {

using namespace Vidudi::constants;

// Colours have red in the low byte.
constexpr int kInk = 0x402010, kBlue = 0xB06020, kOrange = 0x2080F0, kPaper = 0xF8F4F0;
constexpr int kUnicode = 39;                            // a code page
constexpr int kFill = 3, kStroke = 4, kFillStroke = 5;  // how a shape is painted

// With a bookmark that leads to it.
void heading(script::Value& pdf, const char* text) {
  pdf.call("AddBookmark", text, -1, pdf.call("GetPageCount"), false);
  pdf.call("SetFont", "Helvetica", 2, 26.0, false, 2);
  pdf.call("SetFillColor", kInk);
  pdf.call("WriteText", 50.0, 770.0, text);
  pdf.call("SetStrokeColor", kOrange);
  pdf.call("SetLineWidth", 2.0);
  pdf.call("MoveTo", 50.0, 758.0);
  pdf.call("LineTo", 545.0, 758.0);
  pdf.call("StrokePath");
}

void textPage(script::Value& pdf) {
  pdf.call("Append");
  heading(pdf, "A script writes a PDF");
  pdf.call("SetLeading", 20.0);
  pdf.call("BeginContinueText", 50.0, 720.0);
  const struct {
    const char *font, *text;
    int style;
  } lines[] = {
      {"Helvetica", "Helvetica, one of the fourteen standard fonts", 0},
      {"Helvetica", "in bold,", 2},
      {"Times", "Times: “quoted”, 100 €, Größe, façade", 0},
      {"Times", "in italics, underlined", 1 + 4},
      {"Courier", "Courier keeps   its   columns", 0},
  };
  for (const auto& line : lines) {
    pdf.call("SetFont", line.font, line.style, 14.0, false, 2);
    pdf.call("AddContinueText", line.text);
  }
  pdf.call("EndPage");
}

// Fonts of the machine, found by name and embedded with the characters in use.
void fontPage(script::Value& pdf) {
  pdf.call("Append");
  heading(pdf, "Fonts of every kind and writing");
  const struct {
    const char *font, *text;
    int style;
    double size;
  } lines[] = {
      {"DejaVu Sans", "TrueType: Ελληνικά, Русский, Tiếng Việt", 0, 16.0},
      {"DejaVu Sans", "and in bold", 2, 16.0},
      {"C059", "OpenType with PostScript outlines: Čeština, ﬁne", 1, 16.0},
      {"Droid Sans Fallback", "日本語のテキスト、中文", 0, 22.0},
      {"DejaVu Sans", "שלום עולם", 0, 22.0},
  };
  double y = 710;
  for (const auto& line : lines) {
    pdf.call("SetBidiMode", 0);
    pdf.call("SetFont", line.font, line.style, line.size, true, kUnicode);
    pdf.call("WriteText", 50.0, y, line.text);
    y -= 36;
  }
  pdf.call("SetFont", "DejaVu Sans", 0, 13.0, true, kUnicode);
  for (int angle = 0; angle < 360; angle += 30) {
    pdf.call("WriteAngleText", "around a point", static_cast<double>(angle), 300.0, 330.0, 45.0, 0.0);
  }
  pdf.call("EndPage");
}

// A picture of the host: hills under an evening sky.
script::Value makePicture(int width, int height) {
  std::vector<uint32_t> pixels;
  for (int y = 0; y < height; ++y) {
    for (int x = 0; x < width; ++x) {
      const double far = 0.62 + 0.08 * std::sin(x * 0.021), near = 0.78 + 0.07 * std::sin(x * 0.034 + 2);
      const double row = static_cast<double>(y) / height;
      const auto sky = static_cast<uint32_t>(90 + 150 * row);
      const bool sun = std::hypot(x - 0.7 * width, y - 0.4 * height) < 0.09 * height;
      pixels.push_back(row > near  ? 0x20384A
                       : row > far ? 0x4A6A80
                       : sun       ? 0xFFF0C0
                                   : 0xF00000 | sky << 8 | 120);
    }
  }
  return script::picture(width, height, std::move(pixels));
}

// The darkest places of a mask are seen, the lightest are not.
script::Value makeRoundMask(int width, int height) {
  std::vector<uint32_t> pixels;
  for (int y = 0; y < height; ++y) {
    for (int x = 0; x < width; ++x) {
      const bool inside = std::hypot(x - width / 2.0, y - height / 2.0) < height / 2.0;
      pixels.push_back(inside ? 0x000000 : 0xFFFFFF);
    }
  }
  return script::picture(width, height, std::move(pixels));
}

void picturePage(script::Value& pdf) {
  constexpr int kWidth = 480, kHeight = 320;
  constexpr int kFlate = 0, kJPEG = 1;
  pdf.call("Append");
  heading(pdf, "Pictures");
  const script::Value picture = makePicture(kWidth, kHeight);
  pdf.call("SetCompressionFilter", kJPEG);
  const int64_t handle = pdf.call("InsertPicture", picture, 50.0, 400.0, 495.0, 330.0).integer();
  for (int i = 0; i < 4; ++i) {  // placed again, stored once
    pdf.call("PlaceImage", handle, 50.0 + 126 * i, 300.0, 117.0, 78.0);
  }
  pdf.call("SetCompressionFilter", kFlate);
  pdf.call("InsertPicture", picture, makeRoundMask(kWidth, kHeight), 150.0, 80.0, 300.0, 200.0);
  pdf.call("EndPage");
}

// A chart as an office program would export it: the records of an enhanced metafile, 400 by 260 pixels.
std::string makeChart() {
  enum Type {
    kHeader = 1,
    kEnd = 14,
    kBkMode = 18,
    kTextAlign = 22,
    kSelect = 37,
    kBrush = 39,
    kRectangle = 43,
    kPie = 47,
    kSmallText = 108
  };
  std::string bytes;
  const auto add = [&](int type, std::vector<int> words) {
    words.insert(words.begin(), {type, 8 + 4 * static_cast<int>(words.size())});
    for (const int word : words)
      for (int shift = 0; shift < 32; shift += 8) bytes += static_cast<char>(word >> shift);
  };
  const auto brush = [&](int style, int color, int hatch) {
    add(kBrush, {1, style, color, hatch});
    add(kSelect, {1});
  };
  add(kHeader, {0, 0, 400, 260, 0,    0,   10000, 6500, 0x464D4520, 0x10000, 0, 0,
                2, 0, 0,   0,   1280, 960, 320,   240,  0,          0,       0});
  add(kBkMode, {1});
  add(kTextAlign, {6});
  const int heights[] = {90, 140, 120, 210};
  for (int i = 0; i < 4; ++i) {
    brush(i < 3 ? 0 : 2, kBlue, 3);  // the last one is hatched
    add(kRectangle, {10 + 50 * i, 230 - heights[i], 45 + 50 * i, 230});
    add(kSmallText, {28 + 50 * i, 236, 2, 0x300, 2, 0, 0, 'Q' | ('1' + i) << 8});
  }
  brush(0, kOrange, 0);
  add(kPie, {230, 50, 390, 210, 310, 0, 400, 170});
  brush(0, kPaper, 0);
  add(kPie, {236, 46, 396, 206, 406, 166, 316, 0});
  add(kEnd, {0, 16, 20});
  return bytes;
}

void metafilePage(script::Value& pdf) {
  pdf.call("Append");
  heading(pdf, "Metafiles stay drawings");
  const script::Value chart = script::string(makeChart(), plugin::kBytes);
  pdf.call("InsertMetafileEx", chart, 50.0, 400.0, 495.0, 0.0);
  for (int i = 0; i < 3; ++i) pdf.call("InsertMetafileEx", chart, 50.0 + 170 * i, 250.0, 155.0, 0.0);
  pdf.call("EndPage");
}

void drawingPage(script::Value& pdf) {
  pdf.call("Append");
  heading(pdf, "Paths and colours");
  pdf.call("SetFillColor", kPaper);
  pdf.call("RoundRect", 50.0, 420.0, 495.0, 310.0, 14.0, kFill);
  pdf.call("SetFillColor", kBlue);
  pdf.call("SetStrokeColor", kInk);
  pdf.call("Rectangle", 80.0, 600.0, 120.0, 90.0, kFillStroke);
  pdf.call("SetFillColor", kOrange);
  pdf.call("DrawCircle", 300.0, 645.0, 45.0, kFillStroke);
  pdf.call("DrawPie", 450.0, 645.0, 120.0, 90.0, 30.0, 330.0, kFillStroke);
  pdf.call("SetLineDashPattern", "8 4", 0);
  pdf.call("Ellipse", 80.0, 460.0, 200.0, 90.0, kStroke);
  pdf.call("ResetLineDashPattern");
  pdf.call("MoveTo", 320.0, 460.0);
  pdf.call("Bezier_1_2_3", 380.0, 620.0, 440.0, 380.0, 510.0, 550.0);
  pdf.call("StrokePath");
  pdf.call("EndPage");
}

void caption(script::Value& pdf, double x, double y, const char* text) {
  pdf.call("SetFont", "Helvetica", 0, 11.0, false, 2);
  pdf.call("SetColorSpace", esDeviceRGB);
  pdf.call("SetFillColor", kInk);
  pdf.call("WriteText", x, y, text);
}

void shadings(script::Value& pdf) {
  caption(pdf, 50, 725, "Shadings, seen through text and through a circle");
  pdf.call("SaveGraphicState");
  pdf.call("SetFont", "Helvetica", 2, 96.0, false, 2);
  pdf.call("SetTextDrawMode", dmClipping);
  pdf.call("WriteText", 46.0, 630.0, "Sunset");
  pdf.call("ApplyShading",
           pdf.call("CreateAxialShading", 50.0, 0.0, 370.0, 0.0, 1.0, kOrange, kBlue, true, true));
  pdf.call("RestoreGraphicState");
  pdf.call("SaveGraphicState");
  pdf.call("DrawCircle", 490.0, 665.0, 50.0, fmNoFill);
  pdf.call("ClipPath", cmWinding, fmNoFill);
  pdf.call("ApplyShading", pdf.call("CreateRadialShading", 470.0, 685.0, 0.0, 490.0, 665.0, 55.0, 0.8, kPaper,
                                    kBlue, true, true));
  pdf.call("RestoreGraphicState");
}

void patternsAndTints(script::Value& pdf) {
  caption(pdf, 50, 580, "Hatching");
  pdf.call("SetLineWidth", 1.0);
  pdf.call("SetStrokeColor", kInk);
  for (int style = spHorizontal; style <= spDiaCross; ++style) {
    pdf.call("ApplyPattern", pdf.call("CreateStdPattern", style, 1.0, 6.0, kBlue, kPaper), cmFill, 0);
    pdf.call("RoundRect", 50.0 + 85 * style, 498.0, 70.0, 70.0, 8.0, kFillStroke);
  }
  caption(pdf, 50, 460, "The tints of a spot colour");
  pdf.call("SetExtColorSpace", pdf.call("CreateSeparationCS", "Tour Orange", esDeviceRGB, 0, kOrange));
  for (int step = 1; step <= 10; ++step) {
    pdf.call("SetFillColor", 255 * step / 10);
    pdf.call("Rectangle", 0.5 + 49.5 * step, 408.0, 49.5, 40.0, kFill);
  }
}

// One petal is stored; it is placed in turned coordinates, half transparent, on a layer.
void flower(script::Host& host, script::Value& pdf) {
  caption(pdf, 50, 370, "One template, turned and transparent, on a layer that the viewer can hide");
  const script::Value petal = pdf.call("BeginTemplate", 150.0, 60.0);
  pdf.call("SetFillColor", kBlue);
  pdf.call("Ellipse", 0.0, 0.0, 150.0, 60.0, kFill);
  pdf.call("EndTemplate");
  const script::Value translucent = host.create("VidudiExtGStateVeva");
  translucent.set("FillAlpha", 0.3);
  pdf.call("SetExtGState", pdf.call("CreateExtGState", translucent));
  pdf.call("BeginLayer", pdf.call("CreateOCG", "Flower", true, true, oiView));
  pdf.call("TranslateCoords", 297.0, 200.0);
  for (int turn = 0; turn < 12; ++turn) {
    pdf.call("RotateCoords", 30.0, 0.0, 0.0);
    pdf.call("PlaceTemplate", petal, 0.0, -30.0, 0.0, 0.0);
  }
  pdf.call("EndLayer");
}

void paintPage(script::Host& host, script::Value& pdf) {
  pdf.call("Append");
  heading(pdf, "Shadings, patterns and templates");
  shadings(pdf);
  patternsAndTints(pdf);
  flower(host, pdf);
  pdf.call("EndPage");
}

// Pages of another document, which is made in memory for the purpose.
void importPage(script::Host& host, script::Value& pdf) {
  script::Value other = host.create("VaveraZuri");
  other.call("CreateNewPDF", script::Value());
  textPage(other);
  drawingPage(other);
  other.call("CloseFile");

  pdf.call("OpenImportBuffer", other.call("GetBuffer"), 0, "");
  pdf.call("Append");
  heading(pdf, "Pages of another file");
  pdf.call("SetStrokeColor", kInk);
  pdf.call("SetLineWidth", 0.5);
  for (int64_t page = 1; page <= pdf.call("GetInPageCount").integer(); ++page) {
    const double x = page == 1 ? 50 : 307;
    pdf.call("PlaceTemplateEx", pdf.call("ImportPage", page), x, 390.0, 238.0, 337.0);
    pdf.call("Rectangle", x, 390.0, 238.0, 337.0, kStroke);
  }
  pdf.call("EndPage");
  pdf.call("CloseImportFile");
}

// Commands in the text change font and colour and make lists.
void paragraphPage(script::Value& pdf) {
  constexpr int kJustified = 3;
  pdf.call("Append");
  heading(pdf, "Formatted text");
  pdf.call("SetFont", "Times", 0, 13.0, false, 2);
  pdf.call("SetLeading", 17.0);
  pdf.call(
      "WriteFTextEx", 50.0, 735.0, 495.0, 680.0, kJustified,
      R"(Paragraphs are broken into lines at spaces and hyphens, justified or aligned, and continued on the )"
      R"(next page when their rectangle is full. A word can be \FT[Times-Bold]bold\FT[Times-Roman], )"
      R"(\FC[2130160]coloured\FC[4202512], \ul#underlined\ul# or \st#struck out\st#, all in one call.)"
      R"(\LI[15,1001]Lists have numbers or bullets, and an item of several lines keeps its indent from the )"
      R"(first of them to the last.\LI[5,1001]They nest six levels deep.\EL#\EL#)"
      R"(\ce#\FT[Times-Italic]And this line stands in the middle.)");
  pdf.call("EndPage");
}

void formPage(script::Value& pdf) {
  constexpr int kTopLevel = -1, kCircle = 1, kBevelled = 1;
  constexpr double kLeft = 170;
  pdf.call("Append");
  heading(pdf, "A form to fill in");
  pdf.call("SetFont", "Helvetica", 0, 12.0, false, 2);
  pdf.call("SetLineWidth", 1.0);
  pdf.call("SetFieldBackColor", kPaper);
  pdf.call("SetFieldBorderColor", kBlue);
  double y = 740;
  const auto label = [&](const char* text) {
    y -= 36;
    pdf.call("WriteText", 50.0, y + 7, text);
  };

  label("Name");
  pdf.call("SetTextFieldValueEx",
           pdf.call("CreateTextField", "name", kTopLevel, false, 0, kLeft, y, 250.0, 22.0), "Zoë Müller");
  label("Country");
  const script::Value country = pdf.call("CreateComboBox", "country", true, kTopLevel, kLeft, y, 250.0, 22.0);
  for (const std::string name : {"Norway", "Chile", "Japan"})
    pdf.call("AddValToChoiceField", country, "", name, name == "Japan");
  label("Newsletter");
  pdf.call("CreateCheckBox", "newsletter", "Yes", true, kTopLevel, kLeft, y, 22.0, 22.0);
  label("Small, medium, large");
  pdf.call("SetCheckBoxChar", kCircle);
  const script::Value size =
      pdf.call("CreateRadioButton", "size", "S", false, kTopLevel, kLeft, y, 22.0, 22.0);
  pdf.call("CreateCheckBox", "", "M", true, size, kLeft + 32, y, 22.0, 22.0);
  pdf.call("CreateCheckBox", "", "L", false, size, kLeft + 64, y, 22.0, 22.0);
  pdf.call("SetBorderStyle", kBevelled);
  pdf.call("CreateButton", "send", "Send", kTopLevel, kLeft, y - 46, 90.0, 26.0);
  pdf.call("SetBorderStyle", 0);
  pdf.call("EndPage");
}

void commentPage(script::Value& pdf) {
  constexpr int kHighlight = 4, kSquiggly = 12, kStrikeOut = 14, kUnderline = 16;
  constexpr int kCommentIcon = 0, kYellow = 0x60F0FF;
  pdf.call("Append");
  heading(pdf, "Links, comments and files");
  pdf.call("SetFont", "Helvetica", 0, 14.0, false, 2);
  double y = 750;
  const auto line = [&](const char* text) {
    y -= 32;
    pdf.call("WriteText", 50.0, y + 4, text);
    return pdf.call("GetTextWidth", text).number();
  };
  const auto mark = [&](int type, int color, const char* text) {
    const double width = line(text);
    pdf.call("HighlightAnnot", type, 50.0, y, width, 17.0, color, "The tour", "",
             "A mark may have a comment.");
  };
  mark(kHighlight, kYellow, "Words can be highlighted,");
  mark(kUnderline, kBlue, "underlined,");
  mark(kSquiggly, kOrange, "doubted");
  mark(kStrikeOut, kOrange, "and struck out.");

  pdf.call("SetLineWidth", 0.0);
  pdf.call("SetFillColor", kBlue);
  double width = line("This link leads back to the first page,");
  pdf.call("PageLink", 50.0, y, width, 17.0, 1);
  width = line("and this one to example.com.");
  pdf.call("WebLink", 50.0, y, width, 17.0, "https://example.com/");

  pdf.call("SetLineWidth", 1.0);
  pdf.call("SetStrokeColor", kInk);
  pdf.call("FreeTextAnnot", 320.0, 660.0, 225.0, 50.0, "The tour",
           "A free text, which readers can edit. The bookmarks and an attached file are in the side bar.", 0);
  pdf.call("TextAnnot", 320.0, 622.0, 200.0, 80.0, "The tour", "A note opens with a click.", kCommentIcon,
           false);
  pdf.call("AttachFileEx", "A document can carry any file.\n", script::file("/hello.txt"), "A greeting",
           true);
  pdf.call("EndPage");
}

std::string besideProgram(const std::string& program, const char* file) {
  return program.substr(0, program.rfind('/') + 1) + file;
}

}  // namespace

int main(int count, char** arguments) try {
  const std::string path = count > 1 ? arguments[1] : "tour.pdf";
  script::Host host(besideProgram(arguments[0], "../libvaverazuri.so"), 2011.0);
  bool failed = false;
  script::Value pdf = host.create("VaveraZuri", {{"Error", [&](auto& error) {
                                                    std::fprintf(stderr, "%s\n", error[1].text().c_str());
                                                    failed = true;
                                                    return 0;
                                                  }}});
  pdf.call("CreateNewPDF", script::file(path));
  textPage(pdf);
  paragraphPage(pdf);
  fontPage(pdf);
  drawingPage(pdf);
  paintPage(host, pdf);
  picturePage(pdf);
  importPage(host, pdf);
  metafilePage(pdf);
  formPage(pdf);
  commentPage(pdf);
  if (!pdf.call("CloseFile").boolean() || failed) return EXIT_FAILURE;
  std::printf("The tour stands in %s\n", path.c_str());
  return EXIT_SUCCESS;
} catch (const std::exception& e) {
  std::fprintf(stderr, "%s\n", e.what());
  return EXIT_FAILURE;
}
