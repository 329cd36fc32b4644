#include "writer/acro_form.h"

#include <algorithm>
#include <string_view>
#include <unordered_set>

#include "document/document.h"
#include "document/state/annotations.h"
#include "document/state/forms.h"
#include "objects/annotation/annotation_markup.h"

namespace Vidudi {
namespace {

using DRV_FONT::IFont;

// An imported form brings fonts for what viewers may add. They stay until fields are deleted: nobody knows to
// which of several forms such a font belongs.
std::vector<IFont*> fontsOfFields(const FormState& form) {
  std::vector<IFont*> fonts;
  for (const auto& font : form.fonts.all()) fonts.push_back(font.get());
  fonts.insert(fonts.end(), form.borrowedFonts.begin(), form.borrowedFonts.end());
  const bool isWhole = std::ranges::all_of(form.fields, &CPDFField::IsInUse);
  if (isWhole || !form.xfa.empty()) return fonts;
  std::unordered_set<const IFont*> named;
  for (const auto& field : form.fields) {
    if (field->IsInUse()) named.insert(field->font);
  }
  std::erase_if(fonts, [&](const IFont* font) { return !named.contains(font); });
  return fonts;
}

// What a comment names may have come with a form that was deleted.
std::vector<IFont*> fontsOf(const Document& doc) {
  std::vector<IFont*> fonts = fontsOfFields(*doc.forms);
  std::unordered_set<const IFont*> listed(fonts.begin(), fonts.end());
  for (const auto& annotation : doc.annotations->annots) {
    const auto* text = dynamic_cast<const CPDFFreeTextAnnot*>(annotation.get());
    if (text && text->IsInUse() && text->namedFont && listed.insert(text->namedFont).second)
      fonts.push_back(text->namedFont);
  }
  return fonts;
}

}  // namespace

AcroForm::AcroForm(Document& doc) : form_(*doc.forms), fonts_(fontsOf(doc)) {
  const bool lendsFonts = !doc.annotations->annots.empty() && std::ranges::any_of(fonts_, &IFont::IsInUse);
  const bool hasFields = std::ranges::any_of(form_.fields, &CPDFField::IsInUse);
  if (!hasFields && form_.xfa.empty() && !lendsFonts) ClearInUse();
}

int32_t AcroForm::WriteObject(ObjectWriter& writer) {
  ObjectDict keys(writer, GetNumber());
  keys.Bool("/NeedAppearances", form_.needAppearances, false);
  keys.Int("/SigFlags", form_.sigFlags, 0);
  writeFields(keys);
  writeFonts(keys);
  if (const int32_t code = WriteXFA(keys, form_.xfa); code < 0) return code;
  return keys.End();
}

void AcroForm::writeFields(KeyWriter& keys) const {
  bool calculates = false;
  keys.Raw("/Fields[");  // required, also when it is empty
  for (const auto& field : form_.fields) {
    if (!field->IsInUse()) continue;
    if (!field->parent) keys.RefIfNumbered("", *field);  // a group without widgets is not in the file
    calculates |= field->IsCalcField();
  }
  keys.Raw("]");
  if (calculates) keys.Refs("/CO", form_.calcOrder);
}

void AcroForm::writeFonts(KeyWriter& keys) const {
  SubDict resources = keys.DictIfAny("/DR");
  SubDict fonts = resources.DictIfAny("/Font");
  std::unordered_set<std::string_view> names;  // merged forms may bring one name twice
  for (const IFont* font : fonts_) {
    const std::string_view name = font->GetResName();
    if (font->IsInUse() && !name.empty() && names.insert(name).second) fonts.Ref(name, font);
  }
}

void AcroForm::VisitParts(const PartVisitor& visit) {
  for (IFont* font : fonts_) visit(font);
  for (const auto& packet : form_.xfa) visit(packet.get());
}

}  // namespace Vidudi
