#include "plugin/classes/field_classes.h"

#include <initializer_list>
#include <iterator>
#include <memory>
#include <utility>
#include <vector>

#include "plugin/method_table.h"

namespace plugin {

namespace {

using Vidudi::TPDFFieldEx;

struct FieldData {
  intptr_t FieldType, FieldNameLen, BackCS, TextCS, BackColor, BorderColor, TextColor;
  intptr_t Checked, Parent, KidCount, Handle;
  double FontSize;
  bool Deleted;
  Vidudi::TPDFRect BBox;
  HostString *FieldName, *Font, *Value, *ToolTip;
};

// The address of a field is checked whenever it is used; the handle tells it from a later field at that
// address.
struct Kid {
  const void* address;
  int32_t handle;
};

struct FieldExData {
  intptr_t FieldType, GroupType, Handle, Parent, KidCount, PageNum, Rotate, FieldFlags;
  intptr_t BackColor, BackColorSP, BorderColor, BorderColorSP, TextColor, TextColorSP, BorderStyle;
  intptr_t Checked, CheckBoxChar, DefState, HighlightMode, ExpValCount, MaxLen, TextAlign, IEditFont,
      IFieldFont;
  double FontSize, BorderWidth, CharSpacing, WordSpacing, TextScaling;
  bool Deleted, IsCalcField;
  Vidudi::TPDFRect BBox;
  HostString *EditFont, *FieldFont, *DefValue, *ExpValue, *MapName, *UniqueName;
  std::vector<Kid>* kids;  // null for an object that the script made
};

struct ChoiceData {
  HostString *ExpValue, *Value;
  bool Selected;
};

FieldData& fieldData(HostObject* object) { return instanceData<FieldData>(object, fieldClass); }
FieldExData& fieldExData(HostObject* object) { return instanceData<FieldExData>(object, fieldExClass); }
ChoiceData& choiceData(HostObject* object) { return instanceData<ChoiceData>(object, choiceValueClass); }

void release(std::initializer_list<HostString**> texts) {
  for (HostString** text : texts) StringRef::adopt(std::exchange(*text, nullptr));
}

void FieldDestructor(HostObject* object) {
  FieldData& field = fieldData(object);
  release({&field.FieldName, &field.Font, &field.Value, &field.ToolTip});
}

void FieldExDestructor(HostObject* object) {
  FieldExData& field = fieldExData(object);
  release({&field.EditFont, &field.FieldFont, &field.DefValue, &field.ExpValue, &field.MapName,
           &field.UniqueName});
  const std::unique_ptr<std::vector<Kid>> kids(std::exchange(field.kids, nullptr));
}

void ChoiceDestructor(HostObject* object) {
  release({&choiceData(object).ExpValue, &choiceData(object).Value});
}

HostObject* fieldBox(HostObject* object, intptr_t) {
  return makeRectObject(fieldData(object).BBox).release();
}
HostObject* fieldExBox(HostObject* object, intptr_t) {
  return makeRectObject(fieldExData(object).BBox).release();
}

// Nil when the document is gone.
HostObject* kidAt(HostObject* object, intptr_t index) {
  const std::vector<Kid>* kids = fieldExData(object).kids;
  if (!kids || index < 0 || index >= std::ssize(*kids)) {
    RaiseOutOfBoundsException("Index out of bounds.");
    return nullptr;
  }
  const Kid& kid = (*kids)[static_cast<size_t>(index)];
  TPDFFieldEx record{.StructSize = sizeof(TPDFFieldEx)};
  if (!rbpdfGetFieldExKid(kid.address, &record) || record.Handle != kid.handle) return nullptr;
  try {
    return makeFieldExObject(record).release();
  } catch (const std::bad_alloc&) {
    return nullptr;
  }
}

PropertyDefinition fieldProperties[] = {
    READ_ONLY_FIELD("ToolTip", "String", FieldData, ToolTip),
    READ_ONLY_FIELD("FieldType", "Integer", FieldData, FieldType),
    READ_ONLY_FIELD("Deleted", "Boolean", FieldData, Deleted),
    {.name = "BBox", .type = "VidudiPDFRectVeva", .getter = native(&fieldBox)},
    READ_ONLY_FIELD("FieldName", "String", FieldData, FieldName),
    READ_ONLY_FIELD("FieldNameLen", "Integer", FieldData, FieldNameLen),
    READ_ONLY_FIELD("BackCS", "Integer", FieldData, BackCS),
    READ_ONLY_FIELD("TextCS", "Integer", FieldData, TextCS),
    READ_ONLY_FIELD("BackColor", "Integer", FieldData, BackColor),
    READ_ONLY_FIELD("BorderColor", "Integer", FieldData, BorderColor),
    READ_ONLY_FIELD("TextColor", "Integer", FieldData, TextColor),
    READ_ONLY_FIELD("Checked", "Integer", FieldData, Checked),
    READ_ONLY_FIELD("Parent", "Integer", FieldData, Parent),
    READ_ONLY_FIELD("KidCount", "Integer", FieldData, KidCount),
    READ_ONLY_FIELD("Handle", "Integer", FieldData, Handle),
    READ_ONLY_FIELD("Font", "String", FieldData, Font),
    READ_ONLY_FIELD("FontSize", "Double", FieldData, FontSize),
    READ_ONLY_FIELD("Value", "String", FieldData, Value),
};

PropertyDefinition fieldExProperties[] = {
    READ_ONLY_FIELD("MaxLen", "Integer", FieldExData, MaxLen),
    READ_ONLY_FIELD("FieldType", "Integer", FieldExData, FieldType),
    READ_ONLY_FIELD("GroupType", "Integer", FieldExData, GroupType),
    READ_ONLY_FIELD("Deleted", "Boolean", FieldExData, Deleted),
    {.name = "BBox", .type = "VidudiPDFRectVeva", .getter = native(&fieldExBox)},
    READ_ONLY_FIELD("BackColorSP", "Integer", FieldExData, BackColorSP),
    READ_ONLY_FIELD("TextColorSP", "Integer", FieldExData, TextColorSP),
    READ_ONLY_FIELD("BackColor", "Integer", FieldExData, BackColor),
    READ_ONLY_FIELD("BorderColor", "Integer", FieldExData, BorderColor),
    READ_ONLY_FIELD("TextColor", "Integer", FieldExData, TextColor),
    READ_ONLY_FIELD("Checked", "Integer", FieldExData, Checked),
    READ_ONLY_FIELD("Parent", "Integer", FieldExData, Parent),
    READ_ONLY_FIELD("KidCount", "Integer", FieldExData, KidCount),
    READ_ONLY_FIELD("Handle", "Integer", FieldExData, Handle),
    READ_ONLY_FIELD("FontSize", "Double", FieldExData, FontSize),
    READ_ONLY_FIELD("BorderColorSP", "Integer", FieldExData, BorderColorSP),
    READ_ONLY_FIELD("BorderStyle", "Integer", FieldExData, BorderStyle),
    READ_ONLY_FIELD("BorderWidth", "Double", FieldExData, BorderWidth),
    READ_ONLY_FIELD("CharSpacing", "Double", FieldExData, CharSpacing),
    READ_ONLY_FIELD("WordSpacing", "Double", FieldExData, WordSpacing),
    READ_ONLY_FIELD("TextScaling", "Double", FieldExData, TextScaling),
    READ_ONLY_FIELD("CheckBoxChar", "Integer", FieldExData, CheckBoxChar),
    READ_ONLY_FIELD("DefState", "Integer", FieldExData, DefState),
    READ_ONLY_FIELD("EditFont", "String", FieldExData, EditFont),
    READ_ONLY_FIELD("HighlightMode", "Integer", FieldExData, HighlightMode),
    READ_ONLY_FIELD("IsCalcField", "Boolean", FieldExData, IsCalcField),
    READ_ONLY_FIELD("ExpValCount", "Integer", FieldExData, ExpValCount),
    READ_ONLY_FIELD("PageNum", "Integer", FieldExData, PageNum),
    READ_ONLY_FIELD("Rotate", "Integer", FieldExData, Rotate),
    READ_ONLY_FIELD("TextAlign", "Integer", FieldExData, TextAlign),
    READ_ONLY_FIELD("FieldFlags", "Integer", FieldExData, FieldFlags),
    READ_ONLY_FIELD("IEditFont", "Integer", FieldExData, IEditFont),
    READ_ONLY_FIELD("IFieldFont", "Integer", FieldExData, IFieldFont),
    READ_ONLY_FIELD("DefValue", "String", FieldExData, DefValue),
    READ_ONLY_FIELD("ExpValue", "String", FieldExData, ExpValue),
    READ_ONLY_FIELD("MapName", "String", FieldExData, MapName),
    READ_ONLY_FIELD("UniqueName", "String", FieldExData, UniqueName),
    READ_ONLY_FIELD("FieldFont", "String", FieldExData, FieldFont),
};
MethodDefinition fieldExMethods[] = {FUNCTION("Kids(index as integer) as VidudiPDFFieldExVeva", &kidAt)};

PropertyDefinition choiceProperties[] = {
    FIELD("ExpValue", "String", ChoiceData, ExpValue),
    FIELD("Value", "String", ChoiceData, Value),
    FIELD("Selected", "Boolean", ChoiceData, Selected),
};

HostString* eitherText(const char* ansi, const char16_t* unicode) {
  return (unicode ? BuildHostStringUTF16(unicode) : BuildHostString(ansi, kWindowsLatin1)).release();
}

HostString* flaggedText(const void* text, uint32_t length, bool isUnicode) {
  if (isUnicode) return BuildHostStringUTF16(static_cast<const char16_t*>(text)).release();
  return BuildHostString(static_cast<const char*>(text), length, kWindowsLatin1).release();
}

// Signed, as the constants of scripts are.
intptr_t signedWord(uint32_t word) { return static_cast<int32_t>(word); }

std::unique_ptr<std::vector<Kid>> kidsOf(const TPDFFieldEx& field) {
  auto kids = std::make_unique<std::vector<Kid>>();
  for (int32_t i = 0; i < field.KidCount; ++i) {
    TPDFFieldEx kid{.StructSize = sizeof(TPDFFieldEx)};
    rbpdfGetFieldExKid(field.Kids[i], &kid);
    kids->push_back({field.Kids[i], kid.Handle});
  }
  return kids;
}

}  // namespace

ClassDefinition fieldClass = {.name = "VidudiPDFFieldVeva",
                              .dataSize = sizeof(FieldData),
                              .destructor = &FieldDestructor,
                              .properties = fieldProperties};
ClassDefinition fieldExClass = {.name = "VidudiPDFFieldExVeva",
                                .dataSize = sizeof(FieldExData),
                                .destructor = &FieldExDestructor,
                                .properties = fieldExProperties,
                                .methods = fieldExMethods};
ClassDefinition choiceValueClass = {.name = "VidudiPDFChoiceValueVeva",
                                    .dataSize = sizeof(ChoiceData),
                                    .destructor = &ChoiceDestructor,
                                    .properties = choiceProperties};

ObjectRef makeFieldObject(const Vidudi::TPDFField& field) {
  ObjectRef object = ObjectRef::adopt(PluginNewInstance(fieldClass.name));
  if (!object) return object;
  fieldData(object.get()) = {
      .FieldType = field.FieldType,
      .FieldNameLen = field.FieldNameLen,
      .BackCS = field.BackCS,
      .TextCS = field.TextCS,
      .BackColor = signedWord(field.BackColor),
      .BorderColor = signedWord(field.BorderColor),
      .TextColor = signedWord(field.TextColor),
      .Checked = field.Checked,
      .Parent = field.Parent,
      .KidCount = field.KidCount,
      .Handle = field.Handle,
      .FontSize = field.FontSize,
      .Deleted = field.Deleted != 0,
      .BBox = field.BBox,
      .FieldName = flaggedText(field.FieldName, field.FieldNameLen, field.FieldNameUnicode),
      .Font = BuildHostString(field.Font, kASCII).release(),
      .Value = flaggedText(field.Value, field.ValueLen, field.ValUnicode),
      .ToolTip = flaggedText(field.ToolTip, field.ToolTipLen, field.ToolTipUnicode),
  };
  return object;
}

ObjectRef makeFieldExObject(const TPDFFieldEx& field) {
  auto kids = kidsOf(field);
  ObjectRef object = ObjectRef::adopt(PluginNewInstance(fieldExClass.name));
  if (!object) return object;
  fieldExData(object.get()) = {
      .FieldType = field.FieldType,
      .GroupType = field.GroupType,
      .Handle = field.Handle,
      .Parent = reinterpret_cast<intptr_t>(field.Parent),
      .KidCount = field.KidCount,
      .PageNum = field.PageNum,
      .Rotate = field.Rotate,
      .FieldFlags = signedWord(field.FieldFlags),
      .BackColor = signedWord(field.BackColor),
      .BackColorSP = field.BackColorSP,
      .BorderColor = signedWord(field.BorderColor),
      .BorderColorSP = field.BorderColorSP,
      .TextColor = signedWord(field.TextColor),
      .TextColorSP = field.TextColorSP,
      .BorderStyle = field.BorderStyle,
      .Checked = field.Checked,
      .CheckBoxChar = field.CheckBoxChar,
      .DefState = field.DefState,
      .HighlightMode = field.HighlightMode,
      .ExpValCount = field.ExpValCount,
      .MaxLen = field.MaxLen,
      .TextAlign = field.TextAlign,
      .IEditFont = reinterpret_cast<intptr_t>(field.IEditFont),
      .IFieldFont = reinterpret_cast<intptr_t>(field.IFieldFont),
      .FontSize = field.FontSize,
      .BorderWidth = field.BorderWidth,
      .CharSpacing = field.CharSpacing,
      .WordSpacing = field.WordSpacing,
      .TextScaling = field.TextScaling,
      .Deleted = field.Deleted != 0,
      .IsCalcField = field.IsCalcField != 0,
      .BBox = field.BBox,
      .EditFont = eitherText(field.EditFont, nullptr),
      .FieldFont = eitherText(field.FieldFont, nullptr),
      .DefValue = eitherText(field.DefValueA, field.DefValueW),
      .ExpValue = eitherText(field.ExpValueA, field.ExpValueW),
      .MapName = eitherText(field.MapNameA, field.MapNameW),
      .UniqueName = eitherText(field.UniqueNameA, field.UniqueNameW),
      .kids = kids.release(),
  };
  return object;
}

ObjectRef makeChoiceValueObject(const Vidudi::TPDFChoiceValue& entry) {
  ObjectRef object = ObjectRef::adopt(PluginNewInstance(choiceValueClass.name));
  if (!object) return object;
  choiceData(object.get()) = {.ExpValue = eitherText(entry.ExpValueA, entry.ExpValueW),
                              .Value = eitherText(entry.ValueA, entry.ValueW),
                              .Selected = entry.Selected != 0};
  return object;
}

}  // namespace plugin
