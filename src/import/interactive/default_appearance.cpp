/*
 * Parses the operators of a default appearance and applies them to a form field or a free-text
 * annotation. Parse cuts the text into numbers and tokens and hands each token to apply with the
 * operands gathered before it. The two readers then scale the font size, carry over the colour and
 * look for a font: first among the form's fonts, which are kept in the importer's state, later
 * among the standard fonts, and at last the default one.
 */
#include "import/interactive/default_appearance.h"

#include <algorithm>
#include <string>
#include <utility>
#include <vector>

#include "content/fonts/form_fonts.h"
#include "document/context.h"
#include "document/state/forms.h"
#include "foundation/syntax/format.h"
#include "foundation/syntax/scan.h"
#include "import/resources/fonts.h"
#include "interactive/forms/appearance/field_font.h"
#include "objects/annotation/annotation_markup.h"
#include "objects/color/color_operator.h"

namespace Vidudi {
namespace {

using namespace DEDIRO;
using DRV_FONT::IFont;

// The number of operands picks the colour space: one is gray, three are RGB, four are CMYK.
DeviceColor colorOf(const std::vector<double>& operands) {
  const auto part = [&](size_t i) { return colorByte(operands[i]); };
  if (operands.size() == 3) return {esDeviceRGB, PackRGB(part(0), part(1), part(2))};
  if (operands.size() == 4) return {esDeviceCMYK, PackCMYK(part(0), part(1), part(2), part(3))};
  return {esDeviceGray, operands.size() == 1 ? part(0) : 0u};
}

void apply(std::string_view word, std::string_view name, const std::vector<double>& operands,
           DefaultAppearance& look) {
  if (word == "g" || word == "rg" || word == "k") look.color = colorOf(operands);
  // Colours are dealt with above because they may take three or four operands; what follows takes
  // exactly one.
  if (operands.size() != 1) return;
  if (word == "Tc") look.charSpacing = operands[0];
  if (word == "Tw") look.wordSpacing = operands[0];
  if (word == "Tz") look.scaling = operands[0];
  if (word != "Tf") return;
  look.fontSize = operands[0];
  if (name.empty()) return;
  look.fontName = name;
  // Both views lie in the same text, so their distance is the length: in "/Helv 12 Tf" this covers
  // "/Helv 12 ", with the last space.
  look.fontOperands = {name.data(), static_cast<size_t>(word.data() - name.data())};
}

std::string sizeText(double size) {
  char text[32];
  return {text, static_cast<size_t>(RealToStr(text, size, 2))};
}

// Needs p < end. The result lies beyond p, so Parse moves on with each token and may look at its
// first character.
const uint8_t* endOfToken(const uint8_t* p, const uint8_t* end) {
  if (*p == '(' || *p == '<' || *p == '[') return std::max(SkipObject(p, end), p + 1);
  return std::find_if(p + 1, end, IsKeywordEnd);
}

IFont* standardFont(Context& context, std::string_view shortName) {
  for (int32_t index = 0; index < kStandardFonts; ++index) {
    const StandardFontInfo& font = GetStdFontInfo(index);
    if (font.formName != shortName) continue;
    // Must live until the search below has returned.
    const StandardFontsFirst preference(context.fonts);
    return FindSubstituteFont(context, font.name, fsRegular, cpPDFDocEnc);
  }
  return nullptr;
}

struct FormFonts {
  std::optional<NamedFonts> fonts;
  size_t deletedFields = 0;  // when they were read: a form that is deleted gives its fonts away
};

IFont* findFont(const NamedFonts& fonts, std::string_view name) {
  const auto found = fonts.find(nameOfToken(name).text());
  return found == fonts.end() ? nullptr : found->second;
}

// Reading the form first fills the optional that is dereferenced here.
IFont* findFormFont(Import& importer, std::string_view name) {
  readAcroForm(importer);
  return findFont(*importer.State<FormFonts>().fonts, name);
}

// Check boxes and radio buttons get the check mark font, whatever name they give. For others the
// form's fonts go before the field's own resources.
IFont& fontOfField(Import& importer, const CPDFField& field, std::string_view name, const Value& resources) {
  if (field.groupType == ftCheckBox || field.groupType == ftRadioBtn) return checkMarkFont(importer.context);
  IFont* font = findFormFont(importer, name);
  if (!font) font = findFont(readFormFonts(importer, resources), name);
  if (!font) font = standardFont(importer.context, name);
  return font ? *font : defaultFormFont(importer.context);
}

}  // namespace

void DefaultAppearance::Parse(std::string_view operators) {
  const auto* start = reinterpret_cast<const uint8_t*>(operators.data());
  const uint8_t* end = start + operators.size();
  std::vector<double> operands;
  std::string_view name;
  for (const uint8_t* p = start; (p = SkipSpaceAndComments(p, end)) < end;) {
    const uint8_t* next = p;
    // Numbers pile up until a token comes; one that takes up no characters is left to endOfToken.
    if (double number = 0; ParseDouble(p, end, next, number) && next > p) {
      operands.push_back(number);
      p = next;
      continue;
    }
    next = endOfToken(p, end);
    const std::string_view token =
        operators.substr(static_cast<size_t>(p - start), static_cast<size_t>(next - p));
    p = next;
    apply(token, name, operands, *this);
    // A name lasts only until the next token that is no number. In "/Helv 12 Tf 0 g" it reaches
    // "Tf" but not "g".
    name = token[0] == '/' ? token : std::string_view();
    operands.clear();
  }
}

void readAcroForm(Import& importer) {
  FormFonts& state = importer.State<FormFonts>();
  const size_t deletedFields = importer.context.doc.forms->deletedFields.size();
  // The fonts are read again once the count of deleted fields has changed.
  if (state.fonts && state.deletedFields == deletedFields) return;
  importer.map.form = {};
  importer.State<FormFonts>() = {readFormFonts(importer, importer.file.Catalog()["/AcroForm"]["/DR"]),
                                 deletedFields};
}

void readFieldDA(Import& importer, std::string_view operators, const Value& resources, CPDFField& field) {
  DefaultAppearance look;
  look.Parse(operators);
  // Size and spacings become 0 when their operators are missing, while scaling and colour keep
  // what the field had.
  field.fontSize = look.fontSize.value_or(0) * importer.scaleY;
  field.charSpacing = static_cast<float>(look.charSpacing.value_or(0));
  field.wordSpacing = static_cast<float>(look.wordSpacing.value_or(0));
  field.textScaling = static_cast<float>(look.scaling.value_or(field.textScaling));
  if (look.color) {
    field.textColor = look.color->packed;
    field.textColorSpace = look.color->space;
  }
  if (!look.fontName.empty()) {
    field.font = &fontOfField(importer, field, look.fontName, resources);
    setDefaultAppearance(field, *field.font, field.fontSize);
  } else if (look.color && field.fieldType == ftButton) {
    field.defaultAppearance = ColorOperator(field.textColor, field.textColorSpace, Paint::Fill);
  }
  if (field.fieldType == ftButton) addSpacingOperators(field);
}

void readFreeTextDA(Import& importer, const Value& operators, CPDFFreeTextAnnot& annotation) {
  const std::string text = operators.Text().toAnsi();
  DefaultAppearance look;
  // The views in look point into this local text, so it has to outlive them.
  look.Parse(text);
  annotation.defaultAppearance = text;
  annotation.fontSize = static_cast<float>(look.fontSize.value_or(0) * importer.scaleY);
  if (look.color) annotation.textColor = ConvertColor(look.color->space, esDeviceRGB, look.color->packed);
  annotation.FrameColor() = annotation.textColor;  // viewers take it for the border too

  annotation.font = findFormFont(importer, look.fontName);
  // Set before the fallbacks below, so it is null when the form has no such font.
  annotation.namedFont = annotation.font;
  if (!look.fontOperands.empty()) {
    const std::string name(annotation.font ? annotation.font->UseResName() : look.fontName);
    // The annotation's string is still an equal copy of text, so an offset in one holds in the
    // other. For "/Helv 12 Tf 0 g" nine characters from offset 0 give way to the new name and
    // scaled size, and "Tf 0 g" stays.
    const auto place = static_cast<size_t>(look.fontOperands.data() - text.data());
    annotation.defaultAppearance.replace(place, look.fontOperands.size(),
                                         name + ' ' + sizeText(annotation.fontSize) + ' ');
  }
  if (!annotation.font) annotation.font = standardFont(importer.context, look.fontName);
  if (!annotation.font) annotation.font = &defaultFormFont(importer.context);
}

}  // namespace Vidudi
