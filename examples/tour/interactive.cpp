// Annotations, attachments and form fields.
#include <string>

#include "tour.h"

namespace tour {
namespace {

// Fills the page of annotations and the page of the form. Annotations are laid over text that has
// just been written, with its measured width; the fields stand below each other, at a height that
// Form carries along. Colours, border width and the sign of a check box are settings of the engine
// that are made before the objects they are meant for, so the order of the calls matters.
constexpr const char* kAuthor = "The tour";
constexpr double kLineHeight = 22;

// Writes a line, and gives its width.
double writeLine(Tour& tour, double y, const char* text, int color) {
  // The width is measured in the font that is set, so it must be this one. The baseline lies 6
  // above y, because y is the lower edge of the mark or link that the caller puts over the line.
  tour.setFont("Times", fsRegular, 19, color);
  tour.pdf.call("WriteText", kLeft, y + 6, text);
  return tour.pdf.call("GetTextWidth", text).number();
}

void marks(Tour& tour) {
  const struct {
    int type, color;
    const char* text;
  } marks[] = {
      {atHighlight, rgb(255, 232, 96), "Words can be highlighted,"},
      {atUnderline, kBlue, "underlined,"},
      {atSquiggly, kOrange, "doubted"},
      {atStrikeOut, kOrange, "and struck out."},
  };
  tour.section(695, "Marks");
  double y = 650;
  for (const auto& mark : marks) {
    const double width = writeLine(tour, y, mark.text, kInk);
    tour.pdf.call("HighlightAnnot", mark.type, kLeft, y, width, kLineHeight, mark.color, kAuthor, "",
                  "A mark may have a comment.");
    // Marks are 22 high, which leaves 10 between them.
    y -= 32;
  }
  tour.pdf.call("StampAnnot", rsApproved, 349.0, 585.0, 190.0, 56.0, kAuthor, "", "A stamp");
}

void links(Tour& tour) {
  const Value& pdf = tour.pdf;
  tour.section(505, "Links");
  pdf.call("SetLineWidth", 0.0);  // without a frame
  // The line is written while the arguments are worked out, so it is on the page before the link
  // is made, and the link is exactly as wide. Page 1 is the cover with the contents.
  pdf.call("PageLink", kLeft, 460.0, writeLine(tour, 460, "Back to the contents", kBlue), kLineHeight, 1);
  pdf.call("WebLink", kLeft, 428.0, writeLine(tour, 428, "Out to example.com", kBlue), kLineHeight,
           "https://example.com/");
}

void notes(Tour& tour) {
  const Value& pdf = tour.pdf;
  tour.section(380, "Notes");
  pdf.call("SetIconColor", rgb(255, 200, 64));
  double x = kLeft;
  for (const int icon : {aiComment, aiNote, aiHelp, aiKey}) {
    pdf.call("TextAnnot", x, 325.0, 180.0, 80.0, kAuthor, "A note opens with a click.", icon, false);
    x += 44;
  }
  tour.setFont("Helvetica", fsRegular, 12, kInk);
  tour.setLine(0, kInk);  // the colour of the text
  // A setting for form fields that serves the free text as well. It stays in force; drawForm sets
  // its own before the first field.
  pdf.call("SetFieldBackColor", rgb(255, 244, 228));
  pdf.call("FreeTextAnnot", 299.0, 319.0, 240.0, 34.0, kAuthor,
           "A free text lies on the page like a slip of paper, and readers can edit it.", taCenter);
}

void attachment(Tour& tour) {
  // One string is both printed and attached, so the page and the file cannot differ.
  const std::string table = "quarter,sales\nQ1,90\nQ2,140\nQ3,120\nQ4,210\n";
  tour.section(255, "Attachments");
  tour.paragraph(
      {kLeft, 238}, 220,
      "A document can carry any file. This one has the numbers of the chart with it, as sales.csv.");
  tour.panel({299, 130}, 240, 108);
  tour.setFont("Courier", fsRegular, 11, kInk);
  tour.pdf.call("WriteFTextEx", 315.0, 231.0, 200.0, 120.0, taLeft, table);
  tour.pdf.call("AttachFileEx", table, script::file("sales.csv"), "The numbers of the chart", true);
}

// Fields one below the other, each with a label in front.
class Form {
 public:
  // Keeps references only, so the tour must outlive the form.
  explicit Form(Tour& tour) : tour_(tour), pdf_(tour.pdf) {}

  void texts() {
    pdf_.call("SetTextFieldValueEx", textField("Name", kNoLimit), "Zoë Müller");
    // A comb divides the field into as many cells as it may have characters, hence it needs a
    // limit. The value has just these 8.
    const Value postcode = textField("Postcode", 8);
    pdf_.call("SetFieldFlags", postcode, ffComb, false);
    pdf_.call("SetTextFieldValueEx", postcode, "100-0001");
    // The label has to come first: it moves y_ down to where the field then goes.
    label("Message", 72);
    const Value message =
        pdf_.call("CreateTextField", "Message", kNoParent, true, kNoLimit, kX, y_, kWide, 72.0);
    pdf_.call("SetTextFieldValueEx", message,
              "A field of several lines breaks its text by itself, in the engine as in the reader.");
  }

  void choices() {
    label("Country", kHigh);
    const Value country = pdf_.call("CreateComboBox", "Country", true, kNoParent, kX, y_, kWide, kHigh);
    // As std::string the names are compared by their letters; two const char* would be compared by
    // address.
    for (const std::string name : {"Norway", "Chile", "Japan"})
      pdf_.call("AddValToChoiceField", country, "", name, name == "Japan");
    label("Tea", 62);
    const Value tea = pdf_.call("CreateListBox", "Tea", false, kNoParent, kX, y_, kWide, 62.0);
    for (const std::string name : {"Assam", "Darjeeling", "Oolong", "Sencha"})
      pdf_.call("AddValToChoiceField", tea, "", name, name == "Darjeeling");
  }

  void buttons() {
    label("Small, medium, large", kHigh);
    // Holds for the buttons made after it, so it is set again before the gift box.
    pdf_.call("SetCheckBoxChar", ccCircle);
    const Value size = pdf_.call("CreateRadioButton", "Size", "S", false, kNoParent, kX, y_, kHigh, kHigh);
    // With size as parent these two join the group that the radio button began, and need no name
    // of their own. M is the one that is on.
    pdf_.call("CreateCheckBox", "", "M", true, size, kX + 36, y_, kHigh, kHigh);
    pdf_.call("CreateCheckBox", "", "L", false, size, kX + 72, y_, kHigh, kHigh);
    label("Wrap it as a gift", kHigh);
    pdf_.call("SetCheckBoxChar", ccCheck);
    pdf_.call("CreateCheckBox", "Gift", "Yes", true, kNoParent, kX, y_, kHigh, kHigh);

    // Writes nothing, but makes room for a button 34 high.
    label("", 34);
    // These colours are meant for the button alone. It is the last field, so they need not be set
    // back.
    pdf_.call("SetFieldBackColor", kBlue);
    pdf_.call("SetFieldTextColor", PDF_WHITE);
    const Value clear = pdf_.call("CreateButton", "Clear", "Clear the form", kNoParent, kX, y_, 130.0, 34.0);
    pdf_.call("AddActionToObj", otField, oeOnMouseUp, pdf_.call("CreateResetAction"), clear);
  }

 private:
  static constexpr double kX = 200, kWide = 311, kHigh = 24;
  static constexpr int kNoLimit = 0;

  void label(const char* text, double height) {
    // y_ is the lower edge of the current field. The next one goes below it by its own height and
    // 28 for the space between: the first lands at 696 - 24 - 28 = 644.
    y_ -= height + 28;
    tour_.setFont("Helvetica", fsRegular, 11, kInk);
    // Counted from the upper edge, so that a label stands beside the first line of a high field,
    // too.
    pdf_.call("WriteText", kLeft + 28, y_ + height - 16, text);
  }
  Value textField(const char* name, int mostCharacters) {
    label(name, kHigh);
    return pdf_.call("CreateTextField", name, kNoParent, false, mostCharacters, kX, y_, kWide, kHigh);
  }

  Tour& tour_;
  const Value& pdf_;
  // Only label changes it, and only downwards. After all fields it is 184, and the panel ends at
  // 150: one more field of 24 would begin at 132, outside.
  double y_ = 696;
};

}  // namespace

void drawComments(Tour& tour) {
  marks(tour);
  links(tour);
  notes(tour);
  attachment(tour);
}

void drawForm(Tour& tour) {
  // Painted first, as it would cover the labels otherwise.
  tour.panel({kLeft, 150}, kWidth, 555);
  tour.setLine(1, kBlue);
  tour.pdf.call("SetFieldBackColor", PDF_WHITE);
  tour.pdf.call("SetFieldBorderColor", kBlue);
  tour.pdf.call("SetFieldTextColor", kInk);
  Form form(tour);
  // The order of these calls is the order on the page.
  form.texts();
  form.choices();
  form.buttons();
}

}  // namespace tour
