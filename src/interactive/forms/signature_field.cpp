/*
 * Builds the picture of a signature field: a bare frame while its owner has no signature, and a
 * stack of named templates inside an outer one once it has. CreateSigFieldAppearance decides
 * between the two and drawSigned does the stacking. Text is first collected, then given a font,
 * then fitted to the box, and only then written. A caller may put a drawing in place of the text
 * and choose the place of the icon; both are kept in the widget and must be set before the final
 * picture is made, since that picture replaces the caller's layer in `appearance`.
 */
#include "interactive/forms/signature_field.h"

#include <algorithm>
#include <cmath>
#include <ctime>
#include <string>
#include <vector>

#include "content/fonts/form_fonts.h"
#include "content/templates/templates.h"
#include "interactive/forms/appearance/field_font.h"
#include "interactive/forms/appearance/frames.h"
#include "interactive/forms/appearance/widget_canvas.h"
#include "interactive/forms/fields/field_tree.h"

namespace Vidudi {
namespace {

using namespace DEDIRO;
using DRV_FONT::IFont;

// The name is also the mark by which hasCallersLayer knows the caller's layer again, so
// beginSignatureLayer and placeLayer must use the same one.
constexpr const char* kTextLayer = "/n2";
constexpr double kIconSize = 100;
// The path is scaled to a tenth and moved: x from 60 to 556 becomes 25.2 to 74.8, y from 0 to 727
// becomes 13.65 to 86.35, the middle of a square of kIconSize. The last Q closes the q that
// iconColor writes, and B fills with the color set there, so this must follow it.
constexpr std::string_view kQuestionMark =
    "0.3 G\n0 J 0 j 4 M\n0.1 0 0 0.1 19.2 13.65 cm\n1.2 w\n242 208 m\n242 304 252 346 344 411 c\n"
    "383 438 406 469 406 510 c\n406 588 351 609 309 609 c\n219 609 206 541 201 494 c\n201 493 l\n60 493 l\n"
    "60 667 191 727 300 727 c\n360 727 556 709.97 556 514 c\n556 433 512 385 435 330 c\n"
    "392 299 374 280 374 208 c\n242 208 l\nh\n238 0 146 141 re\nB\nQ";

// From the top. All but the subject are one line each.
struct SignatureText {
  std::u16string signedBy;
  std::u16string subject;
  std::u16string date;
  std::vector<std::u16string> remarks;  // reason and location
};

// Local time, or an empty line if it can't be had. The format yields digits and plain ASCII only,
// so each char may be widened to a char16_t as it is.
std::u16string dateLine(std::time_t time) {
  std::tm local{};
  char text[64];
  if (!localtime_r(&time, &local)) return {};
  return {text, text + std::strftime(text, sizeof text, "Date: %d.%m.%Y %H:%M:%S", &local)};
}

SignatureText textOf(const CPDFSigDict& signature) {
  // The date is the moment of drawing, not one stored in the signature.
  SignatureText text = {.subject = signature.subject, .date = dateLine(std::time(nullptr))};
  if (!signature.name.empty()) text.signedBy = u"Digitally signed by " + signature.name.toUnicode();
  if (!signature.reason.empty()) text.remarks.push_back(u"Reason: " + signature.reason.toUnicode());
  if (!signature.location.empty()) text.remarks.push_back(u"Location: " + signature.location.toUnicode());
  return text;
}

// Size and height of the subject belong together: setSize changes both, because the subject wraps
// differently at each size.
struct Fit {
  double fontSize;
  double width;
  double subjectHeight;
};

// Begins with the size at which each part fills one line of the height, then only shrinks: for
// single lines that are too wide, for a subject of more than three lines, and at last for the
// height that the wrapped subject really takes.
Fit FitSigFieldFontSize(Context& context, const CPDFField& widget, IFont& font, const SignatureText& text) {
  constexpr double kSmallest = 0.1;
  constexpr double kSubjectLines = 3;  // at most
  constexpr double kDescent = 0.2;     // of the last line, as a part of the font size
  const BoxSize box = uprightSize(widget.rect, widget.rotate);
  const bool isRaised = widget.border.style == bsBevelled || widget.border.style == bsInset;
  // Bevelled and inset borders are drawn with a second edge inside the first, hence twice the
  // width.
  const double border = widget.border.width * (isRaised ? 2 : 1);
  // Signer, subject and date are counted even when empty; a missing subject is taken off again by
  // extraLines.
  const double lines = 3 + static_cast<double>(text.remarks.size());
  // One unit stays free on each side of the text. The minimum of 1 keeps a tiny box from giving a
  // width of 0 or less to wrap in.
  Fit fit = {0, std::max(box.width - 2 * border - 2, 1.0), 0};
  const auto setSize = [&](double size) {
    fit.fontSize = std::max(size, kSmallest);
    fit.subjectHeight = 0;
    if (text.subject.empty()) return;
    const TGraphicState state{.font = &font, .fontSize = fit.fontSize};
    fit.subjectHeight = textBlockHeight(context, state, fit.width, text.subject);
  };
  const auto fitLine = [&](const std::u16string& line) {
    if (const double width = measureLine(context, font, line, fit.fontSize, {}); width > fit.width)
      setSize(fit.fontSize * fit.width / width);
  };

  setSize((box.height - border) / lines);
  fitLine(text.signedBy);
  fitLine(text.date);
  for (const std::u16string& remark : text.remarks) fitLine(remark);
  // Lines of the block are one font size apart, so the height divided by it is their number;
  // without a subject it is 0.
  const auto subjectLines = [&] { return std::round(fit.subjectHeight / fit.fontSize); };
  // A subject of five lines gives 2, one line gives 0, and none gives -1, which removes the line
  // counted for it above.
  const double extraLines = std::min(subjectLines(), kSubjectLines) - 1;
  // Point by point; a size that only a huge field has falls faster.
  while (subjectLines() > kSubjectLines && fit.fontSize > 1)
    setSize(std::max(fit.fontSize - std::max(1.0, fit.fontSize / 100), 1.0));
  // For a box 60 high with a plain border of 1, no remarks and a subject of three lines this is 58
  // / 5.2, about 11.15.
  const double largest = (box.height - 2 * border) / (lines + extraLines + kDescent);
  if (fit.fontSize > largest) setSize(largest);
  return fit;
}

// The default appearance gets size 0, not the fitted one, which is only used for drawing.
IFont& chooseFont(Context& context, CPDFField& widget) {
  IFont& font = fontOfField(context, widget);
  setDefaultAppearance(widget, font, 0);
  return font;
}

// A field has the font that was active when it was made, which may be one of symbols. And the text is drawn
// after the conversion to PDF/A, which has embedded standard and imported fonts only for the text it saw.
IFont& usableFont(Context& context, IFont& font) {
  if (context.doc.pdfVersion != pvPDFA_2005) return font.IsSymbolic() ? defaultFormFont(context) : font;
  const bool isWholeFile = font.IsEmbedded() && !font.IsImported() && font.GetFontIndex() < 0;
  return isWholeFile && !font.IsSymbolic() ? font : embeddedFormFont(context);
}

CPDFPage& drawFrame(Context& context, const CPDFField& widget) {
  WidgetCanvas canvas(context, widget);
  DrawFieldFrame(canvas.Operators(), widget, canvas.Size(), Press::Up);
  return canvas.Finish();
}

CPDFPage& drawText(Context& context, CPDFField& widget, const SignatureText& text) {
  // The font is chosen by all the characters together and before fitting, since widths measured
  // with another font would not hold.
  std::u16string characters = text.signedBy + text.subject + text.date;
  for (const std::u16string& remark : text.remarks) characters += remark;
  IFont& font = fontForText(context, usableFont(context, chooseFont(context, widget)), characters);
  const Fit fit = FitSigFieldFontSize(context, widget, font, text);

  WidgetCanvas canvas(context, widget);
  canvas.SetText(font, fit.fontSize);
  const double x = widget.border.width + 1;
  // The first baseline lies one font size below the border: height 60, border 1 and size 10 give
  // 49.
  double y = canvas.Size().height - widget.border.width - fit.fontSize;
  if (!text.signedBy.empty()) canvas.WriteText(x, y, text.signedBy);
  if (!text.subject.empty()) canvas.WriteBlock({.left = x, .top = y, .width = fit.width}, text.subject);
  // The subject hangs below the first baseline. If it is 20 high, the date goes from 49 down to
  // 19. The signer's line stays free when there is no signer.
  y -= fit.fontSize + fit.subjectHeight;
  canvas.WriteText(x, y, text.date);
  for (const std::u16string& remark : text.remarks) {
    y -= fit.fontSize;
    canvas.WriteText(x, y, remark);
  }
  return canvas.Finish();
}

CPDFPage& newIcon(Context& context) {
  auto& icon = context.doc.Create<CPDFPage>(512, ResourceKind::Template);
  icon.mediaBox = {0, 0, kIconSize, kIconSize};
  return icon;
}

// Without a place of its own it is the largest square in the middle.
Matrix iconMatrix(const CPDFField& widget) {
  if (!widget.iconRect) {
    // A box of 200 by 50 gives a side of 50, so a scale of 0.5 and a shift of 75 to the right.
    const BoxSize box = uprightSize(widget.rect, widget.rotate);
    const double side = std::min(box.width, box.height);
    return {side / kIconSize, 0, 0, side / kIconSize, (box.width - side) / 2, (box.height - side) / 2};
  }
  const auto& [left, bottom, right, top] = *widget.iconRect;
  // A side of 0 follows the other one.
  double across = (right - left) / kIconSize, up = (top - bottom) / kIconSize;
  // If both sides are 0, `across` becomes 1 here and `up` copies it below, which shows the icon at
  // its full 100 by 100.
  if (across == 0) across = up == 0 ? 1 : up;
  if (up == 0) up = across;
  return {across, 0, 0, up, left, bottom};
}

// Only scale and shift of the matrix are written, so a layer can't be turned by it. The name is
// set before the layer is entered in the resources, as the Do operator has to use it.
void placeLayer(CPDFPage& appearance, CPDFPage& layer, const char* name, const Matrix& m = {}) {
  layer.matrix = {};  // the appearance as a whole is turned
  layer.SetResName(name);
  appearance.content.Printf("q\n%f 0 0 %f %f %f cm\n%s Do\nQ\n", m.a, m.d, m.e, m.f,
                            std::string(appearance.MakeResName(layer)).c_str());
}

bool hasCMYKColor(const CPDFField& widget) {
  return widget.backColorSpace == esDeviceCMYK || widget.borderColorSpace == esDeviceCMYK ||
         widget.textColorSpace == esDeviceCMYK;
}

// Yellow, but the output intent of PDF/A may allow nothing but gray.
std::string_view iconColor(const Context& context, const CPDFField& widget) {
  // The color space of the background decides. Each string opens a q that the question mark
  // closes.
  if (widget.backColorSpace == esDeviceCMYK) return "q\n0 0 0.6 0 k\n";
  const bool isGray = widget.backColorSpace == esDeviceGray && context.doc.pdfVersion == pvPDFA_2005;
  return isGray ? "q\n0.9 g\n" : "q\n1 1 0.4 rg\n";
}

// Not an appearance that came with an imported field, which shows it empty.
bool hasCallersLayer(const CPDFField& widget) {
  return widget.appearance && widget.appearance->GetResName() == kTextLayer;
}

CPDFPage& drawSigned(Context& context, CPDFField& widget, const CPDFSigDict& signature) {
  // The outer picture starts empty, and the order of the calls below is the order of painting:
  // frame, text, icon.
  CPDFPage& appearance = WidgetCanvas(context, widget).Finish();
  placeLayer(appearance, drawFrame(context, widget), "/n0");
  placeLayer(appearance,
             hasCallersLayer(widget) ? *widget.appearance : drawText(context, widget, textOf(signature)),
             kTextLayer);
  // Here the picture ends after frame and text, with neither of the two icon layers.
  if (context.doc.pdfVersion == pvPDFA_2005 && hasCMYKColor(widget)) return appearance;
  CPDFPage& icon = newIcon(context);
  icon.content.Write(iconColor(context, widget));
  icon.content.Write(kQuestionMark);
  placeLayer(appearance, icon, "/n1", iconMatrix(widget));
  // The last layer is an empty template in the same place.
  placeLayer(appearance, newIcon(context), "/n3", iconMatrix(widget));
  return appearance;
}

}  // namespace

int32_t beginSignatureLayer(Context& context, CPDFField& widget) {
  if (widget.fieldType != ftSignature) return kInvalidHandle;
  const BoxSize box = uprightSize(widget.rect, widget.rotate);
  // The template has the size of the unturned box, so the caller draws upright. On failure the
  // widget is left as it was.
  const int32_t handle = beginTemplate(context, {0, 0, box.width, box.height});
  if (handle < 0) return handle;
  widget.appearance = &templateByHandle(context, handle);
  widget.appearance->SetResName(kTextLayer);
  widget.appearance->SetInUse();
  return handle;
}

int32_t placeValidateIcon(CPDFField& widget, double x, double y, double width, double height) {
  if (widget.fieldType != ftSignature) return kWrongFieldType;
  const BoxSize box = uprightSize(widget.rect, widget.rotate);
  // The negated form also refuses NaN. In a box 200 wide, a width of 50 fits at x 150 but not at
  // 151.
  if (!(x >= 0 && x + width <= box.width && y >= 0 && y + height <= box.height)) return kInvalidValue;
  widget.iconRect = {x, y, x + width, y + height};
  return 0;
}

void CreateSigFieldAppearance(Context& context, CPDFField& widget) {
  // The signature is kept by the owner, while the picture belongs to the widget.
  if (const CPDFSigDict* signature = ownerOf(widget).sigDict.get()) {
    widget.appearance = &drawSigned(context, widget, *signature);
    return;
  }
  // The caller's layer shows only with a signature; an imported appearance stays.
  if (widget.appearance && !hasCallersLayer(widget)) return;
  widget.appearance = &drawFrame(context, widget);
  chooseFont(context, widget);
}

}  // namespace Vidudi
