#include "writer/acro_form.h"

#include <algorithm>
#include <string_view>
#include <unordered_set>

#include "document/document.h"
#include "document/state/annotations.h"
#include "document/state/forms.h"

namespace Vidudi {

AcroForm::AcroForm(Document& doc) : form_(*doc.forms) {
  // Free-text annotations name fonts of the form too.
  const bool lendsFonts =
      !doc.annotations->annots.empty() &&
      (std::ranges::any_of(form_.fonts.all(), &DRV_FONT::IFont::IsInUse) || !form_.borrowedFonts.empty());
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
  const auto list = [&](DRV_FONT::IFont& font) {
    const std::string_view name = font.GetResName();
    if (font.IsInUse() && !name.empty() && names.insert(name).second) fonts.Ref(name, &font);
  };
  for (const auto& font : form_.fonts.all()) list(*font);
  for (DRV_FONT::IFont* font : form_.borrowedFonts) list(*font);
}

void AcroForm::VisitParts(const PartVisitor& visit) {
  for (const auto& font : form_.fonts.all()) visit(font.get());
  for (DRV_FONT::IFont* font : form_.borrowedFonts) visit(font);
  for (const auto& packet : form_.xfa) visit(packet.get());
}

}  // namespace Vidudi
