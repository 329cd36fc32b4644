#include "plugin/classes/interactive_classes.h"

#include <algorithm>
#include <initializer_list>
#include <string_view>
#include <utility>

#include "plugin/method_table.h"

namespace plugin {

namespace {

// Of both annotation classes; the plain one shows the first part.
struct AnnotationData {
  intptr_t Type, Deleted, BorderColor, BorderStyle, BackColor, Handle, PageNum, HighlightMode;
  double BorderWidth;
  Vidudi::TPDFRect BBox;
  HostString *Author, *Content, *Name, *Subject;

  intptr_t DestPage, DestType, Icon, Parent, PopUp, EmbeddedFileHandle;
  uint32_t AnnotFlags;
  bool Grouped, Open;
  Vidudi::TPDFRect DestPos;
  HostString *DestFile, *StampName, *CreateDate, *ModDate, *State, *StateModel, *Subtype;
};

struct BookmarkData {
  intptr_t ColorValue, DestPage, DestType, Parent, Style, TitleLen;
  bool Open;
  Vidudi::TPDFRect DestPos;
  HostString* Title;
};

struct FileSpecData {
  intptr_t BufferSize, ColItem, FileSize;
  bool Compressed, IsURL;
  HostString *Buffer, *Name, *FileName, *UnicodeFileName, *Description, *MIMEType, *CreateDate, *ModDate,
      *Checksum;
};

template <ClassDefinition& Class>
AnnotationData& annotationData(HostObject* object) {
  return instanceData<AnnotationData>(object, Class);
}
BookmarkData& bookmarkData(HostObject* object) { return instanceData<BookmarkData>(object, bookmarkClass); }
FileSpecData& fileSpecData(HostObject* object) { return instanceData<FileSpecData>(object, fileSpecClass); }

void release(std::initializer_list<HostString**> texts) {
  for (HostString** text : texts) StringRef::adopt(std::exchange(*text, nullptr));
}

template <ClassDefinition& Class>
void AnnotationDestructor(HostObject* object) {
  AnnotationData& data = annotationData<Class>(object);
  release({&data.Author, &data.Content, &data.Name, &data.Subject, &data.DestFile, &data.StampName,
           &data.CreateDate, &data.ModDate, &data.State, &data.StateModel, &data.Subtype});
}

void BookmarkDestructor(HostObject* object) { release({&bookmarkData(object).Title}); }

void FileSpecDestructor(HostObject* object) {
  FileSpecData& data = fileSpecData(object);
  release({&data.Buffer, &data.Name, &data.FileName, &data.UnicodeFileName, &data.Description, &data.MIMEType,
           &data.CreateDate, &data.ModDate, &data.Checksum});
}

template <ClassDefinition& Class>
HostObject* annotationBox(HostObject* object) {
  return makeRectObject(annotationData<Class>(object).BBox).release();
}

HostObject* linkPosition(HostObject* object) {
  return makeRectObject(annotationData<annotationExClass>(object).DestPos).release();
}

HostObject* bookmarkPosition(HostObject* object) {
  return makeRectObject(bookmarkData(object).DestPos).release();
}

PropertyDefinition annotationProperties[] = {
    READ_ONLY_FIELD("Subject", "String", AnnotationData, Subject),
    READ_ONLY_FIELD("Type", "Integer", AnnotationData, Type),
    READ_ONLY_FIELD("Deleted", "Integer", AnnotationData, Deleted),
    READ_ONLY("BBox", "VidudiPDFRectVeva", &annotationBox<annotationClass>),
    READ_ONLY_FIELD("BorderWidth", "Double", AnnotationData, BorderWidth),
    READ_ONLY_FIELD("BorderColor", "Integer", AnnotationData, BorderColor),
    READ_ONLY_FIELD("BorderStyle", "Integer", AnnotationData, BorderStyle),
    READ_ONLY_FIELD("BackColor", "Integer", AnnotationData, BackColor),
    READ_ONLY_FIELD("Handle", "Integer", AnnotationData, Handle),
    READ_ONLY_FIELD("PageNum", "Integer", AnnotationData, PageNum),
    READ_ONLY_FIELD("HighlightMode", "Integer", AnnotationData, HighlightMode),
    READ_ONLY_FIELD("Author", "String", AnnotationData, Author),
    READ_ONLY_FIELD("Content", "String", AnnotationData, Content),
    READ_ONLY_FIELD("Name", "String", AnnotationData, Name),
};

PropertyDefinition annotationExProperties[] = {
    READ_ONLY_FIELD("Subtype", "String", AnnotationData, Subtype),
    READ_ONLY_FIELD("Type", "Integer", AnnotationData, Type),
    READ_ONLY_FIELD("Deleted", "Integer", AnnotationData, Deleted),
    READ_ONLY("BBox", "VidudiPDFRectVeva", &annotationBox<annotationExClass>),
    READ_ONLY_FIELD("BorderWidth", "Double", AnnotationData, BorderWidth),
    READ_ONLY_FIELD("BorderColor", "Integer", AnnotationData, BorderColor),
    READ_ONLY_FIELD("BorderStyle", "Integer", AnnotationData, BorderStyle),
    READ_ONLY_FIELD("BackColor", "Integer", AnnotationData, BackColor),
    READ_ONLY_FIELD("Handle", "Integer", AnnotationData, Handle),
    READ_ONLY_FIELD("PageNum", "Integer", AnnotationData, PageNum),
    READ_ONLY_FIELD("HighlightMode", "Integer", AnnotationData, HighlightMode),
    READ_ONLY_FIELD("DestPage", "Integer", AnnotationData, DestPage),
    READ_ONLY_FIELD("DestType", "Integer", AnnotationData, DestType),
    READ_ONLY("DestPos", "VidudiPDFRectVeva", &linkPosition),
    READ_ONLY_FIELD("Icon", "Integer", AnnotationData, Icon),
    READ_ONLY_FIELD("AnnotFlags", "UInt32", AnnotationData, AnnotFlags),
    READ_ONLY_FIELD("Grouped", "Boolean", AnnotationData, Grouped),
    READ_ONLY_FIELD("Open", "Boolean", AnnotationData, Open),
    READ_ONLY_FIELD("Parent", "Integer", AnnotationData, Parent),
    READ_ONLY_FIELD("PopUp", "Integer", AnnotationData, PopUp),
    READ_ONLY_FIELD("EmbeddedFileHandle", "Integer", AnnotationData, EmbeddedFileHandle),
    READ_ONLY_FIELD("Author", "String", AnnotationData, Author),
    READ_ONLY_FIELD("Content", "String", AnnotationData, Content),
    READ_ONLY_FIELD("Name", "String", AnnotationData, Name),
    READ_ONLY_FIELD("Subject", "String", AnnotationData, Subject),
    READ_ONLY_FIELD("DestFile", "String", AnnotationData, DestFile),
    READ_ONLY_FIELD("StampName", "String", AnnotationData, StampName),
    READ_ONLY_FIELD("CreateDate", "String", AnnotationData, CreateDate),
    READ_ONLY_FIELD("ModDate", "String", AnnotationData, ModDate),
    READ_ONLY_FIELD("State", "String", AnnotationData, State),
    READ_ONLY_FIELD("StateModel", "String", AnnotationData, StateModel),
};

PropertyDefinition bookmarkProperties[] = {
    READ_ONLY_FIELD("ColorValue", "Integer", BookmarkData, ColorValue),
    READ_ONLY_FIELD("DestPage", "Integer", BookmarkData, DestPage),
    READ_ONLY("DestPos", "VidudiPDFRectVeva", &bookmarkPosition),
    READ_ONLY_FIELD("DestType", "Integer", BookmarkData, DestType),
    READ_ONLY_FIELD("Open", "Boolean", BookmarkData, Open),
    READ_ONLY_FIELD("Parent", "Integer", BookmarkData, Parent),
    READ_ONLY_FIELD("Style", "Integer", BookmarkData, Style),
    READ_ONLY_FIELD("TitleLen", "Integer", BookmarkData, TitleLen),
    READ_ONLY_FIELD("Title", "String", BookmarkData, Title),
};

PropertyDefinition fileSpecProperties[] = {
    FIELD("Buffer", "String", FileSpecData, Buffer),
    FIELD("BufferSize", "Integer", FileSpecData, BufferSize),
    FIELD("Compressed", "Boolean", FileSpecData, Compressed),
    FIELD("ColItem", "Integer", FileSpecData, ColItem),
    FIELD("Name", "String", FileSpecData, Name),
    FIELD("FileName", "String", FileSpecData, FileName),
    FIELD("IsURL", "Boolean", FileSpecData, IsURL),
    FIELD("UnicodeFileName", "String", FileSpecData, UnicodeFileName),
    FIELD("Description", "String", FileSpecData, Description),
    FIELD("FileSize", "Integer", FileSpecData, FileSize),
    FIELD("MIMEType", "String", FileSpecData, MIMEType),
    FIELD("CreateDate", "String", FileSpecData, CreateDate),
    FIELD("ModDate", "String", FileSpecData, ModDate),
    FIELD("Checksum", "String", FileSpecData, Checksum),
};

// Signed, as the constants of scripts are.
intptr_t signedWord(uint32_t word) { return static_cast<int32_t>(word); }

HostString* eitherText(const char* ansi, const char16_t* unicode) {
  return unicode ? newText(unicode) : recordText(ansi, false);
}

void copyAnnotation(const Vidudi::TPDFAnnotation& record, AnnotationData& data) {
  data.Type = record.Type;
  data.Deleted = record.Deleted;
  data.BBox = record.BBox;
  data.BorderWidth = record.BorderWidth;
  data.BorderStyle = record.BorderStyle;
  data.Handle = record.Handle;
  data.PageNum = record.PageNum;
  data.HighlightMode = record.HighlightMode;
  data.BorderColor = signedWord(record.BorderColor);
  data.BackColor = signedWord(record.BackColor);
  data.Author = eitherText(record.AuthorA, record.AuthorW);
  data.Content = eitherText(record.ContentA, record.ContentW);
  data.Name = eitherText(record.NameA, record.NameW);
  data.Subject = eitherText(record.SubjectA, record.SubjectW);
}

}  // namespace

ClassDefinition annotationClass = {.name = "VidudiPDFAnnotationVeva",
                                   .dataSize = sizeof(AnnotationData),
                                   .destructor = &AnnotationDestructor<annotationClass>,
                                   .properties = annotationProperties};
ClassDefinition annotationExClass = {.name = "VidudiPDFAnnotationExVeva",
                                     .dataSize = sizeof(AnnotationData),
                                     .destructor = &AnnotationDestructor<annotationExClass>,
                                     .properties = annotationExProperties};
ClassDefinition bookmarkClass = {.name = "VidudiBookmarkVeva",
                                 .dataSize = sizeof(BookmarkData),
                                 .destructor = &BookmarkDestructor,
                                 .properties = bookmarkProperties};
ClassDefinition fileSpecClass = {.name = "vidudiFileSpecVeva",
                                 .dataSize = sizeof(FileSpecData),
                                 .destructor = &FileSpecDestructor,
                                 .properties = fileSpecProperties};

HostString* recordText(const void* text, bool isUnicode) {
  if (!text) return nullptr;
  if (isUnicode) return newText(static_cast<const char16_t*>(text));
  const std::string_view bytes = static_cast<const char*>(text);
  const bool isAscii =
      std::ranges::all_of(bytes, [](char byte) { return static_cast<uint8_t>(byte) < 0x80; });
  return BuildHostString(bytes.data(), bytes.size(), isAscii ? kASCII : kWindowsLatin1).release();
}

ObjectRef makeAnnotationObject(const Vidudi::TPDFAnnotation& record) {
  ObjectRef object = ObjectRef::adopt(PluginNewInstance(annotationClass.name));
  if (object) copyAnnotation(record, annotationData<annotationClass>(object.get()));
  return object;
}

ObjectRef makeAnnotationExObject(const Vidudi::TPDFAnnotationEx& record) {
  ObjectRef object = ObjectRef::adopt(PluginNewInstance(annotationExClass.name));
  if (!object) return object;
  AnnotationData& data = annotationData<annotationExClass>(object.get());
  copyAnnotation(record, data);
  data.DestPage = record.DestPage;
  data.DestPos = record.DestPos;
  data.DestType = record.DestType;
  data.Icon = record.Icon;
  data.AnnotFlags = record.AnnotFlags;
  data.Parent = record.Parent;
  data.PopUp = record.PopUp;
  data.EmbeddedFileHandle = record.EmbeddedFileHandle;
  data.Grouped = record.Grouped != 0;
  data.Open = record.Open != 0;
  data.DestFile = newText(record.DestFile);
  data.StampName = newText(record.StampName);
  data.CreateDate = newText(record.CreateDate);
  data.ModDate = newText(record.ModDate);
  data.State = newText(record.State);
  data.StateModel = newText(record.StateModel);
  data.Subtype = newText(record.Subtype);
  return object;
}

ObjectRef makeBookmarkObject(const Vidudi::TPDFBookmark& record) {
  ObjectRef object = ObjectRef::adopt(PluginNewInstance(bookmarkClass.name));
  if (!object) return object;
  bookmarkData(object.get()) = {.ColorValue = signedWord(record.ColorValue),
                                .DestPage = record.DestPage,
                                .DestType = record.DestType,
                                .Parent = record.Parent,
                                .Style = record.Style,
                                .TitleLen = record.TitleLen,
                                .Open = record.Open != 0,
                                .DestPos = record.DestPos,
                                .Title = recordText(record.Title, record.Unicode)};
  return object;
}

ObjectRef makeFileSpecObject(const Vidudi::TPDFFileSpec& record) {
  constexpr size_t kChecksumSize = 16;
  ObjectRef object = ObjectRef::adopt(PluginNewInstance(fileSpecClass.name));
  if (!object) return object;
  const auto* checksum = reinterpret_cast<const char*>(record.Checksum);
  fileSpecData(object.get()) = {
      .BufferSize = record.BufferSize,
      .ColItem = record.ColItem,
      .FileSize = record.FileSize,
      .Compressed = record.Compressed != 0,
      .IsURL = record.IsURL != 0,
      .Buffer = newText(std::span(record.Buffer, record.BufferSize)),
      .Name = recordText(record.Name, record.NameUnicode),
      .FileName = recordText(record.FileName, false),
      .UnicodeFileName = recordText(record.UnicodeFileName, record.UFileNameUnicode),
      .Description = recordText(record.Description, record.DescUnicode),
      .MIMEType = newText(record.MIMEType),
      .CreateDate = newText(record.CreateDate),
      .ModDate = newText(record.ModDate),
      .Checksum = checksum ? newText(std::string_view(checksum, kChecksumSize)) : nullptr,
  };
  return object;
}

}  // namespace plugin
