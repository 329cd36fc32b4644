/*
 * Copies form fields and choice entries into script objects, with their texts turned into host
 * strings. The kids of a field are the exception: the object keeps only the address and handle of
 * each, and kidAt asks the engine again when the script wants one. That makes a new object with
 * its own list of kids, so a tree of fields is read one level at a time.
 */
#include "plugin/classes/field_classes.h"

#include <vector>

#include "plugin/classes/record_class.h"
#include "plugin/method_table.h"

namespace plugin {

using Vidudi::TPDFChoiceValue;
using Vidudi::TPDFField;
using Vidudi::TPDFFieldEx;

namespace {

// That of a check box is the name of its state.
StringRef valueOf(const TPDFField& field) {
  // Here the length and the Unicode flag of the record are not consulted; the value is taken as a
  // narrow string.
  if (field.FieldType == Vidudi::ftCheckBox)
    return engineText(static_cast<const char*>(field.Value), kWindowsLatin1);
  return sizedText(field.Value, field.ValueLen, field.ValUnicode, kWindowsLatin1);
}

struct Field : TPDFField {
  static constexpr ClassDefinition& kClass = fieldClass;
  StringRef FieldName = sizedText(TPDFField::FieldName, FieldNameLen, FieldNameUnicode, kWindowsLatin1);
  StringRef Font = engineText(TPDFField::Font);
  // Passing the whole object is fine at this point: valueOf sees it as the base record, which is
  // complete, and reads the engine's Value there, not the member being set.
  StringRef Value = valueOf(*this);
  StringRef ToolTip = sizedText(TPDFField::ToolTip, ToolTipLen, ToolTipUnicode, kWindowsLatin1);
};

PropertyDefinition fieldProperties[] = {
    GET(Field, ToolTip, String),    GET(Field, FieldType, Integer),
    GET(Field, Deleted, Boolean),   GET(Field, BBox, VidudiPDFRectVeva),
    GET(Field, FieldName, String),  GET(Field, FieldNameLen, Integer),
    GET(Field, BackCS, Integer),    GET(Field, TextCS, Integer),
    GET(Field, BackColor, Integer), GET(Field, BorderColor, Integer),
    GET(Field, TextColor, Integer), GET(Field, Checked, Integer),
    GET(Field, Parent, Integer),    GET(Field, KidCount, Integer),
    GET(Field, Handle, Integer),    GET(Field, Font, String),
    GET(Field, FontSize, Double),   GET(Field, Value, String),
};

// The address of a field is checked whenever it is used; the handle tells it from a later field at that
// address.
struct Kid {
  const void* address;
  int32_t handle;
};

// Runs while the engine's record is still valid, as it follows the record's own Kids pointer. Each
// kid gets an entry whatever the call answers, so that index i stays kid i and the indices run
// from 0 to KidCount - 1.
std::vector<Kid> kidsOf(const TPDFFieldEx& field) {
  std::vector<Kid> kids;
  for (int32_t i = 0; i < field.KidCount; ++i) {
    // A new record in each round, so that no handle of the previous kid can remain in it.
    TPDFFieldEx kid{.StructSize = sizeof(TPDFFieldEx)};
    rbpdfGetFieldExKid(field.Kids[i], &kid);
    kids.push_back({field.Kids[i], kid.Handle});
  }
  return kids;
}

struct FieldEx : TPDFFieldEx {
  static constexpr ClassDefinition& kClass = fieldExClass;
  StringRef EditFont = engineText(TPDFFieldEx::EditFont, kWindowsLatin1);
  StringRef FieldFont = engineText(TPDFFieldEx::FieldFont, kWindowsLatin1);
  StringRef DefValue = eitherText(DefValueA, DefValueW, kWindowsLatin1);
  StringRef ExpValue = engineText(ExpValueA, kWindowsLatin1);  // of a check box
  StringRef MapName = eitherText(MapNameA, MapNameW, kWindowsLatin1);
  StringRef UniqueName = eitherText(UniqueNameA, UniqueNameW, kWindowsLatin1);
  // Hides the engine's array of addresses, which kidsOf reads through the base.
  std::vector<Kid> Kids = kidsOf(*this);
};

// Nil when the document is gone.
HostObject* kidAt(HostObject* object, intptr_t index) {
  const Kid* kid = elementAt(dataOf<FieldEx>(object).Kids, index, "Index out of bounds.");
  TPDFFieldEx record{.StructSize = sizeof(TPDFFieldEx)};
  // The order matters: the entry must exist before its address is used, and the handle means
  // something only after the engine has accepted the address. If the list holds handle 12 and the
  // field now at that address has handle 7, the answer is nil.
  if (!kid || !rbpdfGetFieldExKid(kid->address, &record) || record.Handle != kid->handle) return nullptr;
  // Built from the record just read, so the kid shows its present values and not those from the
  // time its parent was copied.
  return makeFieldExObject(record).release();
}

PropertyDefinition fieldExProperties[] = {
    GET(FieldEx, MaxLen, Integer),         GET(FieldEx, FieldType, Integer),
    GET(FieldEx, GroupType, Integer),      GET(FieldEx, Deleted, Boolean),
    GET(FieldEx, BBox, VidudiPDFRectVeva), GET(FieldEx, BackColorSP, Integer),
    GET(FieldEx, TextColorSP, Integer),    GET(FieldEx, BackColor, Integer),
    GET(FieldEx, BorderColor, Integer),    GET(FieldEx, TextColor, Integer),
    GET(FieldEx, Checked, Integer),        GET(FieldEx, Parent, Integer),
    GET(FieldEx, KidCount, Integer),       GET(FieldEx, Handle, Integer),
    GET(FieldEx, FontSize, Double),        GET(FieldEx, BorderColorSP, Integer),
    GET(FieldEx, BorderStyle, Integer),    GET(FieldEx, BorderWidth, Double),
    GET(FieldEx, CharSpacing, Double),     GET(FieldEx, WordSpacing, Double),
    GET(FieldEx, TextScaling, Double),     GET(FieldEx, CheckBoxChar, Integer),
    GET(FieldEx, DefState, Integer),       GET(FieldEx, EditFont, String),
    GET(FieldEx, HighlightMode, Integer),  GET(FieldEx, IsCalcField, Boolean),
    GET(FieldEx, ExpValCount, Integer),    GET(FieldEx, PageNum, Integer),
    GET(FieldEx, Rotate, Integer),         GET(FieldEx, TextAlign, Integer),
    GET(FieldEx, FieldFlags, Integer),     GET(FieldEx, IEditFont, Integer),
    GET(FieldEx, IFieldFont, Integer),     GET(FieldEx, DefValue, String),
    GET(FieldEx, ExpValue, String),        GET(FieldEx, MapName, String),
    GET(FieldEx, UniqueName, String),      GET(FieldEx, FieldFont, String),
};
MethodDefinition fieldExMethods[] = {FUNCTION("Kids(index as integer) as VidudiPDFFieldExVeva", &kidAt)};

// The script may write all three properties, but it changes the strings and the flag of this
// object, not the engine's entry.
struct Choice : TPDFChoiceValue {
  static constexpr ClassDefinition& kClass = choiceValueClass;
  StringRef ExpValue = eitherText(ExpValueA, ExpValueW, kWindowsLatin1);
  StringRef Value = eitherText(ValueA, ValueW, kWindowsLatin1);
};

PropertyDefinition choiceProperties[] = {
    GET_SET(Choice, ExpValue, String),
    GET_SET(Choice, Value, String),
    GET_SET(Choice, Selected, Boolean),
};

}  // namespace

ClassDefinition fieldClass = recordClass<Field>("VidudiPDFFieldVeva", fieldProperties);
ClassDefinition fieldExClass =
    recordClass<FieldEx>("VidudiPDFFieldExVeva", fieldExProperties, fieldExMethods);
ClassDefinition choiceValueClass = recordClass<Choice>("VidudiPDFChoiceValueVeva", choiceProperties);

ObjectRef makeFieldObject(const TPDFField& field) { return makeObject(Field{field}); }
ObjectRef makeFieldExObject(const TPDFFieldEx& field) { return makeObject(FieldEx{field}); }
ObjectRef makeChoiceValueObject(const TPDFChoiceValue& entry) { return makeObject(Choice{entry}); }

}  // namespace plugin
