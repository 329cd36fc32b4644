// Form fields.
#include <optional>

#include "foundation/text/text.h"
#include "plugin/classes/field_classes.h"
#include "plugin/method_table.h"

namespace plugin {

namespace {

using Vidudi::TPDFChoiceValue;
using Vidudi::TPDFField;
using Vidudi::TPDFFieldEx;

// Fetches one entry of a choice field, or nothing if the engine refuses the field or the index.
// The functions below use it to learn whether an entry is selected and which of its texts are
// UTF-16.
std::optional<TPDFChoiceValue> choiceAt(IPDF* pdf, uint32_t field, uint32_t index) {
  // StructSize has to be set before the engine sees the record, and TPDFFieldEx further down gets
  // the same treatment. The other members start out zeroed.
  TPDFChoiceValue entry{.StructSize = sizeof(TPDFChoiceValue)};
  // The index is not checked here, so callers must test the result before they read it. The
  // optional holds a copy of the record, but the texts that it points to are not copied.
  return rbpdfGetFieldChoiceValue(pdf, field, index, &entry) ? std::optional(entry) : std::nullopt;
}

// Serves reading by handle as well as by page index, since the two differ only in the engine
// function and give the same kind of record.
template <auto Get>
constexpr auto fieldFrom = objectFrom<Get, makeFieldObject>;
// The same for the extended record, which needs its own maker.
template <auto Get>
constexpr auto fieldExAt = objectFrom<Get, makeFieldExObject>;
// Takes two numbers from the script, the field and the index of the entry, where the field getters
// above take one.
constexpr auto getChoiceValue = objectFrom<rbpdfGetFieldChoiceValue, makeChoiceValueObject>;

// For engine functions that report the encoding along with the text. The result must be above 0
// for the text to be looked at; otherwise the script gets an empty string.
template <auto& getText>
constexpr auto textFrom = [](IPDF* pdf, uint32_t field) {
  const void* text = nullptr;
  uint32_t isUnicode = 0;
  // The condition is evaluated first, so text and isUnicode have been filled by the time
  // flaggedText reads them.
  return getText(pdf, field, &text, &isUnicode) > 0 ? flaggedText(text, isUnicode) : StringRef();
};

// Reads the value and the default value in one call, each with an encoding flag of its own, so one
// may be UTF-16 while the other is not.
constexpr auto getTextFieldValue = [](IPDF* pdf, uint32_t field, StringRef* value, StringRef* defaultValue) {
  // Place 0 belongs to the value and place 1 to the default. They start as null and 0, because
  // they are converted below even if the engine fails and leaves them alone.
  const void* texts[2] = {};
  uint32_t areUnicode[2] = {};
  const int32_t success =
      rbpdfGetTextFieldValue(pdf, field, &texts[0], &areUnicode[0], &texts[1], &areUnicode[1]);
  *value = flaggedText(texts[0], areUnicode[0]);
  *defaultValue = flaggedText(texts[1], areUnicode[1]);
  // Both strings have been assigned by now, also on failure, so the script must go by this result
  // and not by the strings.
  return success;
};

// For the names of states, as check boxes have them. The engine delivers these through an untyped
// pointer, but they are narrow text and need no flag.
StringRef stateText(const void* name) { return engineText(static_cast<const char*>(name)); }

// The next three operations do not say whether their texts are UTF-16, as those of imported fields may be.
// The records of the field do.

constexpr auto getFieldName = [](IPDF* pdf, uint32_t field) {
  const void* name = nullptr;
  TPDFField record{};
  // Both calls have to succeed. The record is fetched only if there is a name, and without the
  // record the encoding is unknown, so an empty string is returned instead of a guess.
  const bool hasName = rbpdfGetFieldName(pdf, field, &name) > 0 && rbpdfGetField(pdf, field, &record);
  return hasName ? flaggedText(name, record.FieldNameUnicode) : StringRef();
};

// Finds the encoding by comparing addresses, not characters: if the text is the very pointer that
// a record holds as its W member, it is UTF-16. The caller must therefore pass the pointer just as
// rbpdfGetFieldExpValue gave it, since a copy of the text would match nothing.
bool isUnicodeTextOfComboBox(IPDF* pdf, uint32_t field, const void* text) {
  const int32_t entries = rbpdfGetFieldExpValCount(pdf, field);
  // A count of 0 or less skips the loop and leaves the decision to the record of the field.
  for (int32_t i = 0; i < entries; ++i) {
    const auto entry = choiceAt(pdf, field, static_cast<uint32_t>(i));
    // The first selected entry decides, even when neither pointer matches; the text is then taken
    // as narrow. Both members are compared because the text may be the export value or the shown
    // value. Entries that cannot be read are passed over.
    if (entry && entry->Selected) return text == entry->ExpValueW || text == entry->ValueW;
  }
  // Reached when no entry is selected, as with a value that was typed into the box and is not in
  // its list.
  TPDFFieldEx record{.StructSize = sizeof(TPDFFieldEx)};
  rbpdfGetFieldEx(pdf, field, &record);
  // A field in a group can leave its value to its parent, as PDF allows. If the record has neither
  // form of the value, the parent's record takes its place, one level up and no further.
  if (!record.ValueA && !record.ValueW) rbpdfGetFieldExKid(record.Parent, &record);
  // A null ValueW differs from a text that is there, so the answer is then false, which means
  // narrow.
  return text == record.ValueW;
}

// Each with a zero between it and the next.
StringRef textsOfListBox(std::string_view values) {
  // Collects UTF-16 whatever the single values are. They are converted one by one, so narrow and
  // wide values can stand in the same list and still end up in one string with one encoding.
  std::u16string texts;
  // Cuts off one value per round. For a, zero, b the loop adds a and a zero, and b is left over.
  // Removing zero + 1 characters takes the separator away too; with one less, the loop would find
  // the same zero again and not end. Two zeros in a row give an empty value between them.
  for (size_t zero; (zero = values.find('\0')) != values.npos; values.remove_prefix(zero + 1))
    texts += DEDIRO::TDualString(values.substr(0, zero)).toUnicode() + u'\0';
  // The last value has no zero behind it, so it is added here. Without any zero this is the whole
  // text, and after a closing zero it is empty.
  return BuildHostStringUTF16(texts + DEDIRO::TDualString(values).toUnicode());
}

// The engine gives only an address and a length, and the kind of the field tells how to read them.
// A check box has the name of a state, a combo box one text whose encoding must be found out, and
// the remaining kinds are read as a list with zeros between the values.
constexpr auto getExpValue = [](IPDF* pdf, uint32_t field) {
  const void* text = nullptr;
  const int32_t length = rbpdfGetFieldExpValue(pdf, field, &text);
  // Leaves before the text is touched, because the pointer may still be null when there is no
  // value.
  if (length <= 0) return StringRef();
  const int32_t kind = rbpdfGetFieldGroupType(pdf, field);
  if (kind == Vidudi::ftCheckBox) return stateText(text);
  // Passes the pointer on unchanged, as the helper compares it with those in the records.
  if (kind == Vidudi::ftComboBox) return flaggedText(text, isUnicodeTextOfComboBox(pdf, field, text));
  // The length is needed in this case, since a zero inside the text separates values and cannot
  // mark the end.
  return textsOfListBox({static_cast<const char*>(text), static_cast<size_t>(length)});
};

// Reads one entry by its index, with both texts and its state, where getExpValue gives the current
// value of the field.
constexpr auto getExpValueEx = [](IPDF* pdf, uint32_t field, uint32_t index, StringRef* value,
                                  StringRef* exportValue, bool* selected) {
  const void* texts[2] = {};
  // The engine writes 32 bits, so it gets a variable of that size and not the script's Boolean.
  uint32_t isSelected = 0;
  // On failure none of the three outputs is assigned, unlike in getTextFieldValue, which stores
  // its strings either way.
  if (!rbpdfGetFieldExpValueEx(pdf, field, index, &texts[0], &texts[1], &isSelected)) return false;
  const int32_t kind = rbpdfGetFieldGroupType(pdf, field);
  // Entries exist for combo and list boxes; for other kinds, or if the record cannot be read, both
  // texts are taken as names of states. In the next lines the W pointers serve as flags: a ValueW
  // that is not null says that the first text is UTF-16, and ExpValueW says the same of the
  // second. The two are judged separately.
  const auto entry =
      kind == Vidudi::ftComboBox || kind == Vidudi::ftListBox ? choiceAt(pdf, field, index) : std::nullopt;
  *value = entry ? flaggedText(texts[0], entry->ValueW) : stateText(texts[0]);
  *exportValue = entry ? flaggedText(texts[1], entry->ExpValueW) : stateText(texts[1]);
  *selected = isSelected != 0;
  // Also true for an entry that is not selected; that answer is in the third output.
  return true;
};

// The mode is declared as a Boolean, but scripts pass all five.
uint32_t setHighlightMode(HostObject* object, intptr_t field, uint32_t mode) {
  using AsInteger =
      METHOD_TYPE("SetFieldHighlightMode(AField as integer, HighlightMode as integer) as Boolean",
                  rbpdfSetFieldHighlightMode, Trace("%s with AField: %d, mode: %d\n"));
  // Keeps the low byte, which is the part that a Boolean argument fills: 0x0103 becomes 3.
  // AsInteger declares the mode as an integer, so that 2, 3 and 4 reach the engine as they are and
  // do not shrink to true. This declaration differs on purpose from the one in the FUNCTION row;
  // making them alike would lose these modes or change what scripts see.
  return AsInteger::run(object, field, static_cast<intptr_t>(mode & 0xFF));
}

// Texts go to the W functions as Utf16 and to the A functions as Ansi. The name of a method does
// not settle which: CreateTextField has no Ansi in its name but takes an Ansi text, because its
// engine function has just that form, so look at the conversion in the row. OutString, OutTruth
// and Out stand for byref arguments and are listed in order with the others. A trace format may
// print fewer values than the method has, as SetFieldBBox does, which leaves out the rectangle,
// but those it prints must match in type and order.
const MethodDefinition rows[] = {
    METHOD("FlattenAnnots(AnnotFlattenFlags as integer) as integer", rbpdfFlattenAnnots, Silent),
    METHOD("GetPageFieldEx(Index as integer) as VidudiPDFFieldExVeva", fieldExAt<rbpdfGetPageFieldEx>,
           Silent),
    METHOD("GetFieldEx(Handle as integer) as VidudiPDFFieldExVeva", fieldExAt<rbpdfGetFieldEx>, Silent),
    METHOD("GetFieldChoiceValue(AField as integer, ValIndex as integer) as VidudiPDFChoiceValueVeva",
           getChoiceValue, Silent),
    METHOD("GetCheckBoxCharEx(AField as integer) as Integer", rbpdfGetCheckBoxCharEx, Silent),
    METHOD("GetTextFieldValue(AField as integer, byref Value as string, byref DefValue as string) as Boolean",
           getTextFieldValue, Silent, OutString, OutString),
    METHOD("GetFieldExpValueEx(AField as integer, ValIndex as integer, byref Value as string, byref ExpValue "
           "as string, byref Selected as boolean) as Boolean",
           getExpValueEx, Silent, OutString, OutString, OutTruth),
    METHOD("GetNeedAppearance as boolean", rbpdfGetNeedAppearance, Silent),
    METHOD("SetNeedAppearance(value as boolean)", rbpdfSetNeedAppearance, Silent),
    METHOD("DeleteAcroForm", rbpdfDeleteAcroForm, Silent),
    METHOD("DeleteXFAForm", rbpdfDeleteXFAForm, Silent),
    METHOD("CreateTextField(Name as string, Parent as integer, Multiline as boolean, MaxLen as integer, PosX "
           "as double, PosY as double, Width as double, Height as double) as integer",
           rbpdfCreateTextField, Silent, Ansi),
    METHOD("CreateCheckBox(Name as string, ExpValue as string, Checked as boolean, Parent as integer, PosX "
           "as double, PosY as double, Width as double, Height as double) as integer",
           rbpdfCreateCheckBox, Silent, Ansi, Ansi),
    METHOD("CreateRadioButton(Name as string, ExpValue as string, Checked as boolean, Parent as integer, "
           "PosX as double, PosY as double, Width as double, Height as double) as integer",
           rbpdfCreateRadioButton, Silent, Ansi, Ansi),
    METHOD("CreateComboBox(Name as string, Sort as boolean, Parent as integer, PosX as double, PosY as "
           "double, Width as double, Height as double) as integer",
           rbpdfCreateComboBox, Silent, Ansi),
    METHOD("CreateListBox(Name as string, Sort as boolean, Parent as integer, PosX as double, PosY as "
           "double, Width as double, Height as double) as integer",
           rbpdfCreateListBox, Silent, Ansi),
    METHOD("CreateButton(Name As String, Caption as string, Parent as integer, PosX as double, PosY as "
           "double, Width as double, Height as double) as integer",
           rbpdfCreateButtonW, Silent, Ansi, Utf16),
    METHOD("CreateButtonAnsi(Name As String, Caption as string, Parent as integer, PosX as double, PosY as "
           "double, Width as double, Height as double) as integer",
           rbpdfCreateButtonA, Silent, Ansi, Ansi),
    METHOD("CreateGroupField(Name as string, Parent as integer) as integer", rbpdfCreateGroupField, Silent,
           Ansi),
    METHOD("AddButtonImage(BtnHandle as integer, State as integer, Caption as string, ImgFile as Folderitem) "
           "as boolean",
           rbpdfAddButtonImage, Silent, Ansi, File),
    METHOD("AddButtonImageEx(BtnHandle as integer, State as integer, Caption as string, hbitmap as integer) "
           "as boolean",
           rbpdfAddButtonImageEx, Silent, Ansi),
    METHOD("AddValToChoiceField(Field as integer, ExpValue as string, Value as string, Selected as Boolean) "
           "as Boolean",
           rbpdfAddValToChoiceField, Silent, Ansi, Ansi),
    METHOD("DeleteField(AField as integer) as Boolean", rbpdfDeleteField, Silent),
    METHOD("DeleteFieldEx(URL as string) as Boolean", rbpdfDeleteFieldEx, Silent, Ansi),
    METHOD("FindField(Name as string) as integer", rbpdfFindFieldW, Silent, Utf16),
    METHOD("FindFieldAnsi(Name as string) as integer", rbpdfFindFieldA, Silent, Ansi),
    METHOD("FlattenForm as Boolean", rbpdfFlattenForm, Silent),
    METHOD("SortFieldsByIndex as Boolean", rbpdfSortFieldsByIndex, TraceName),
    METHOD("SortFieldsByName as Boolean", rbpdfSortFieldsByName, TraceName),
    METHOD("CheckFieldNames as integer", rbpdfCheckFieldNames, Silent),
    METHOD("SetCheckBoxState(AField as integer, Checked as Boolean) as Boolean", rbpdfSetCheckBoxState,
           Trace("%s with Field: %d Checked: %d\n")),
    METHOD("SetCheckBoxDefState(AField as integer, Checked as Boolean) as Boolean", rbpdfSetCheckBoxDefState,
           Trace("%s with Field: %d Checked: %d\n")),
    METHOD("GetCheckBoxDefState(AField as integer) as integer", rbpdfGetCheckBoxDefState, Silent),
    METHOD("SetCheckBoxChar(CheckBoxChar as integer) as Boolean", rbpdfSetCheckBoxChar,
           Trace("%s with CheckBoxChar: %d\n")),
    METHOD("GetCheckBoxChar as integer", rbpdfGetCheckBoxChar, Silent),
    METHOD("SetTextFieldValue(Field as integer, Value as string, DefValue as string, Align as integer) as "
           "Boolean",
           rbpdfSetTextFieldValueW, Silent, Utf16, Utf16),
    METHOD("SetTextFieldValueAnsi(Field as integer, Value as string, DefValue as string, Align as integer) "
           "as Boolean",
           rbpdfSetTextFieldValueA, Silent, Ansi, Ansi),
    METHOD("SetTextFieldValueEx(Field as integer, Value as string) as Boolean", rbpdfSetTextFieldValueExW,
           Silent, Utf16),
    METHOD("SetTextFieldValueAnsiEx(Field as integer, Value as string) as Boolean", rbpdfSetTextFieldValueExA,
           Silent, Ansi),
    METHOD("SetFieldExpValue(AField as integer, ValIndex as integer, Value as string, ExpValue as string, "
           "Selected as boolean) as Boolean",
           rbpdfSetFieldExpValue, Silent, Ansi, Ansi),
    METHOD("GetFieldExpValue(AField as integer) as string", getExpValue, Silent),
    METHOD("GetFieldExpValCount(AField as integer) as integer", rbpdfGetFieldExpValCount,
           Trace("%s with value: %d\n")),
    METHOD("GetField(Handle as integer) as VidudiPDFFieldVeva", fieldFrom<rbpdfGetField>, Silent),
    METHOD("GetPageField(Index as integer) as VidudiPDFFieldVeva", fieldFrom<rbpdfGetPageField>, Silent),
    METHOD("GetPageFieldCount as integer", rbpdfGetPageFieldCount, TraceName),
    METHOD("GetFieldCount as integer", rbpdfGetFieldCount, Silent),
    METHOD("GetFieldType(AField as integer) as integer", rbpdfGetFieldType, Trace("%s with value: %d\n")),
    METHOD("GetFieldGroupType(AField as integer) as integer", rbpdfGetFieldGroupType, Silent),
    METHOD("SetNumberFormat(TxtField as integer, Sep as integer, DecPlaces as integer, NegStyle as integer, "
           "CurrStr as string, Prepend as boolean) as Boolean",
           rbpdfSetNumberFormat, Silent, Ansi),
    METHOD("SetDateTimeFormat(TxtField as integer, Fmt as integer) as Boolean", rbpdfSetDateTimeFormat,
           Silent),
    METHOD("SetMaxFieldLen(TxtField as integer, MaxLen as integer) as Boolean", rbpdfSetMaxFieldLen,
           Trace("%s with TxtField: %d, MaxLen: %d\n")),
    METHOD("GetMaxFieldLen(TxtField as integer) as integer", rbpdfGetMaxFieldLen, Silent),
    METHOD("SetFieldBackColor(ColorValue as integer) as Boolean", rbpdfSetFieldBackColor,
           Trace("%s with value: %d\n")),
    METHOD("GetFieldBackColor as integer", rbpdfGetFieldBackColor, TraceName),
    METHOD("SetFieldBorderColor(ColorValue as integer) as Boolean", rbpdfSetFieldBorderColor,
           Trace("%s with value: %d\n")),
    METHOD("GetFieldBorderColor as integer", rbpdfGetFieldBorderColor, TraceName),
    METHOD("SetFieldBorderStyle(AField as integer, Style as integer) as Boolean", rbpdfSetFieldBorderStyle,
           Trace("%s with Field: %d Style: %d\n")),
    METHOD("GetFieldBorderStyle(AField as integer) as integer", rbpdfGetFieldBorderStyle,
           Trace("%s with value: %d\n")),
    METHOD("SetFieldBorderWidth(AField as integer, LineWidth as double) as Boolean", rbpdfSetFieldBorderWidth,
           Trace("%s with Field: %d LineWidth: %f\n")),
    METHOD("GetFieldBorderWidth(aField as integer) as double", rbpdfGetFieldBorderWidth, Silent),
    METHOD("SetFieldColor(AField as integer, ColorType as integer, ColorSpace as integer, ColorValue as "
           "integer) as Boolean",
           rbpdfSetFieldColor, Silent),
    METHOD("GetFieldColor(AField as integer, ColorType as integer, byref ColorSpace as integer, byref "
           "ColorValue as integer) as integer",
           rbpdfGetFieldColor, Silent, Out, Out),
    METHOD("SetFieldBBox(Handle as integer, rect as VidudiPDFRectVeva) as Boolean", rbpdfSetFieldBBox,
           Trace("%s with Field: %d\n"), RectArg),
    METHOD("SetFieldFlags(AField as integer, Flags as integer, Reset as boolean) as Boolean",
           rbpdfSetFieldFlags, Silent),
    METHOD("GetFieldFlags(AField as integer) as integer", rbpdfGetFieldFlags, Trace("%s with value: %d\n")),
    METHOD("SetFieldFontSize(aField as integer, FontSize as double) as Boolean", rbpdfSetFieldFontSize,
           Trace("%s with Field: %d, FontSize: %f\n")),
    FUNCTION("SetFieldHighlightMode(AField as integer, HighlightMode as Boolean) as Boolean",
             &setHighlightMode),
    METHOD("GetFieldHighlightMode(AField as integer) as integer", rbpdfGetFieldHighlightMode, Silent),
    METHOD("SetFieldIndex(AField as integer, Index as integer) as Boolean", rbpdfSetFieldIndex,
           Trace("%s with Field: %d Index: %d\n")),
    METHOD("GetFieldIndex(AField as integer) as integer", rbpdfGetFieldIndex, Trace("%s with value: %d\n")),
    METHOD("SetFieldMapName(Field as integer, Name as string) as Boolean", rbpdfSetFieldMapNameW, Silent,
           Utf16),
    METHOD("SetFieldMapNameAnsi(Field as integer, Name as string) as Boolean", rbpdfSetFieldMapNameA, Silent,
           Ansi),
    METHOD("GetFieldMapName(AField as integer) as string", textFrom<rbpdfGetFieldMapName>, Silent),
    METHOD("SetFieldName(Field as integer, NewName as string) as Boolean", rbpdfSetFieldName, Silent, Ansi),
    METHOD("GetFieldName(AField as integer) as string", getFieldName, Silent),
    METHOD("SetFieldOrientation(AField as integer, Value as integer) as Boolean", rbpdfSetFieldOrientation,
           Silent),
    METHOD("GetFieldOrientation(AField as integer) as integer", rbpdfGetFieldOrientation,
           Trace("%s with value: %d\n")),
    METHOD("SetFieldTextAlign(AField as integer, Align as integer) as Boolean", rbpdfSetFieldTextAlign,
           Silent),
    METHOD("GetFieldTextAlign(AField as integer) as integer", rbpdfGetFieldTextAlign,
           Trace("%s with value: %d\n")),
    METHOD("SetFieldTextColor(ColorValue as integer) as Boolean", rbpdfSetFieldTextColor,
           Trace("%s with value: %d\n")),
    METHOD("GetFieldTextColor as integer", rbpdfGetFieldTextColor, TraceName),
    METHOD("SetFieldToolTip(Field as integer, Value as string) as Boolean", rbpdfSetFieldToolTipW, Silent,
           Utf16),
    METHOD("SetFieldToolTipAnsi(Field as integer, Value as string) as Boolean", rbpdfSetFieldToolTipA, Silent,
           Ansi),
    METHOD("GetFieldToolTip(AField as integer) as string", textFrom<rbpdfGetFieldToolTip>, Silent),
    METHOD("SetBorderStyle(Style as integer) as Boolean", rbpdfSetBorderStyle, Trace("%s with value: %d\n")),
    METHOD("GetBorderStyle as integer", rbpdfGetBorderStyle, Silent),
};

}  // namespace

// Covers the FUNCTION row as well, so readers of the table need not know which methods have code
// of their own.
const std::span<const MethodDefinition> kFormMethods = rows;

}  // namespace plugin
