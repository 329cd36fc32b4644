/*
 * Turns the engine's records of annotations, bookmarks and embedded files into script objects that
 * own what they show. A make function wraps the record in a struct derived from it, whose member
 * initializers convert the texts that the record only points at into host strings. makeObject then
 * moves that struct into a new host object, and the property tables read its members from there.
 * The record and its pointers therefore have to be valid only until the make function returns.
 */
#include "plugin/classes/interactive_classes.h"

#include "plugin/classes/record_class.h"

namespace plugin {

using Vidudi::TPDFAnnotation;
using Vidudi::TPDFAnnotationEx;
using Vidudi::TPDFBookmark;
using Vidudi::TPDFFileSpec;

namespace {

// Adds the four texts that both kinds of annotation carry in two forms, one member for each pair.
// The initializers run after the base has been copied from the record, so they find its pointers
// in place. They also run for an object that the script makes itself, then on an empty record.
template <typename Record>
struct WithAnnotationTexts : Record {
  StringRef Author = eitherText(Record::AuthorA, Record::AuthorW);
  StringRef Content = eitherText(Record::ContentA, Record::ContentW);
  StringRef Name = eitherText(Record::NameA, Record::NameW);
  StringRef Subject = eitherText(Record::SubjectA, Record::SubjectW);
};

struct Annotation : WithAnnotationTexts<TPDFAnnotation> {
  // Ties the data to its script class: makeObject creates an object of this class, and dataOf
  // finds the data in an object through it. It is a reference, so it may be bound here although
  // the class is defined further down.
  static constexpr ClassDefinition& kClass = annotationClass;
};

PropertyDefinition annotationProperties[] = {
    GET(Annotation, Subject, String),        GET(Annotation, Type, Integer),
    GET(Annotation, Deleted, Integer),       GET(Annotation, BBox, VidudiPDFRectVeva),
    GET(Annotation, BorderWidth, Double),    GET(Annotation, BorderColor, Integer),
    GET(Annotation, BorderStyle, Integer),   GET(Annotation, BackColor, Integer),
    GET(Annotation, Handle, Integer),        GET(Annotation, PageNum, Integer),
    GET(Annotation, HighlightMode, Integer), GET(Annotation, Author, String),
    GET(Annotation, Content, String),        GET(Annotation, Name, String),
};

// These members hide the pointers of the same name in the record. The qualified names in the
// initializers are needed for that reason: a bare DestFile would mean the member that is just
// being initialized. The helper differs with the text, since some may be UTF-8 or ANSI and others
// are the engine's own strings.
struct AnnotationEx : WithAnnotationTexts<TPDFAnnotationEx> {
  static constexpr ClassDefinition& kClass = annotationExClass;
  StringRef DestFile = utf8OrAnsiText(TPDFAnnotationEx::DestFile);
  StringRef StampName = utf8OrAnsiText(TPDFAnnotationEx::StampName);
  StringRef CreateDate = engineText(TPDFAnnotationEx::CreateDate);
  StringRef ModDate = engineText(TPDFAnnotationEx::ModDate);
  StringRef State = engineText(TPDFAnnotationEx::State);
  StringRef StateModel = engineText(TPDFAnnotationEx::StateModel);
  StringRef Subtype = engineText(TPDFAnnotationEx::Subtype);
};

// The declared type decides the conversion. Integer goes through int32_t, so an unsigned
// 0x80000000 would read as -2147483648; AnnotFlags is declared UInt32 and keeps its top bit as a
// positive value.
PropertyDefinition annotationExProperties[] = {
    GET(AnnotationEx, Subtype, String),
    GET(AnnotationEx, Type, Integer),
    GET(AnnotationEx, Deleted, Integer),
    GET(AnnotationEx, BBox, VidudiPDFRectVeva),
    GET(AnnotationEx, BorderWidth, Double),
    GET(AnnotationEx, BorderColor, Integer),
    GET(AnnotationEx, BorderStyle, Integer),
    GET(AnnotationEx, BackColor, Integer),
    GET(AnnotationEx, Handle, Integer),
    GET(AnnotationEx, PageNum, Integer),
    GET(AnnotationEx, HighlightMode, Integer),
    GET(AnnotationEx, DestPage, Integer),
    GET(AnnotationEx, DestType, Integer),
    GET(AnnotationEx, DestPos, VidudiPDFRectVeva),
    GET(AnnotationEx, Icon, Integer),
    GET(AnnotationEx, AnnotFlags, UInt32),
    GET(AnnotationEx, Grouped, Boolean),
    GET(AnnotationEx, Open, Boolean),
    GET(AnnotationEx, Parent, Integer),
    GET(AnnotationEx, PopUp, Integer),
    GET(AnnotationEx, EmbeddedFileHandle, Integer),
    GET(AnnotationEx, Author, String),
    GET(AnnotationEx, Content, String),
    GET(AnnotationEx, Name, String),
    GET(AnnotationEx, Subject, String),
    GET(AnnotationEx, DestFile, String),
    GET(AnnotationEx, StampName, String),
    GET(AnnotationEx, CreateDate, String),
    GET(AnnotationEx, ModDate, String),
    GET(AnnotationEx, State, String),
    GET(AnnotationEx, StateModel, String),
};

struct Bookmark : TPDFBookmark {
  static constexpr ClassDefinition& kClass = bookmarkClass;
  // The length comes from the record, so the title is not measured by a terminator. Unicode tells
  // which form the pointer has. TitleLen itself stays the record's number and is not recomputed
  // from the copied string.
  StringRef Title = sizedText(TPDFBookmark::Title, TitleLen, Unicode);
};

PropertyDefinition bookmarkProperties[] = {
    GET(Bookmark, ColorValue, Integer),
    GET(Bookmark, DestPage, Integer),
    GET(Bookmark, DestPos, VidudiPDFRectVeva),
    GET(Bookmark, DestType, Integer),
    GET(Bookmark, Open, Boolean),
    GET(Bookmark, Parent, Integer),
    GET(Bookmark, Style, Integer),
    GET(Bookmark, TitleLen, Integer),
    GET(Bookmark, Title, String),
};

struct FileSpec : TPDFFileSpec {
  static constexpr ClassDefinition& kClass = fileSpecClass;
  static constexpr size_t kChecksumSize = 16;
  // The content is copied as raw bytes by its size, so that zero bytes inside a file do not cut it
  // short.
  StringRef Buffer = BuildHostString(TPDFFileSpec::Buffer, BufferSize, kBytes);
  StringRef Name = flaggedText(TPDFFileSpec::Name, NameUnicode);
  StringRef FileName = utf8OrAnsiText(TPDFFileSpec::FileName);
  StringRef UnicodeFileName = flaggedText(TPDFFileSpec::UnicodeFileName, UFileNameUnicode);
  StringRef Description = flaggedText(TPDFFileSpec::Description, DescUnicode);
  StringRef MIMEType = engineText(TPDFFileSpec::MIMEType);
  StringRef CreateDate = engineText(TPDFFileSpec::CreateDate);
  StringRef ModDate = engineText(TPDFFileSpec::ModDate);
  // The checksum is a block of fixed length without a terminator, hence always 16 bytes are taken,
  // zero bytes included.
  StringRef Checksum = BuildHostString(TPDFFileSpec::Checksum, kChecksumSize, kASCII);
};

// Unlike the other classes here, this one lets a script write. A setter changes its own member and
// nothing else: assigning a Buffer of 10 bytes leaves BufferSize, FileSize and Checksum as they
// were.
PropertyDefinition fileSpecProperties[] = {
    GET_SET(FileSpec, Buffer, String),      GET_SET(FileSpec, BufferSize, Integer),
    GET_SET(FileSpec, Compressed, Boolean), GET_SET(FileSpec, ColItem, Integer),
    GET_SET(FileSpec, Name, String),        GET_SET(FileSpec, FileName, String),
    GET_SET(FileSpec, IsURL, Boolean),      GET_SET(FileSpec, UnicodeFileName, String),
    GET_SET(FileSpec, Description, String), GET_SET(FileSpec, FileSize, Integer),
    GET_SET(FileSpec, MIMEType, String),    GET_SET(FileSpec, CreateDate, String),
    GET_SET(FileSpec, ModDate, String),     GET_SET(FileSpec, Checksum, String),
};

}  // namespace

// recordClass supplies the constructor and destructor that build and destroy the struct inside the
// host object, which the string members need to keep their references balanced.
ClassDefinition annotationClass = recordClass<Annotation>("VidudiPDFAnnotationVeva", annotationProperties);
ClassDefinition annotationExClass =
    recordClass<AnnotationEx>("VidudiPDFAnnotationExVeva", annotationExProperties);
ClassDefinition bookmarkClass = recordClass<Bookmark>("VidudiBookmarkVeva", bookmarkProperties);
ClassDefinition fileSpecClass = recordClass<FileSpec>("vidudiFileSpecVeva", fileSpecProperties);

// The outer braces are for Annotation, the inner ones for its base WithAnnotationTexts, whose
// first element is the record. The text members are left out, and so their initializers run.
ObjectRef makeAnnotationObject(const TPDFAnnotation& record) { return makeObject(Annotation{{record}}); }
ObjectRef makeAnnotationExObject(const TPDFAnnotationEx& record) {
  return makeObject(AnnotationEx{{record}});
}
// One pair of braces is enough here and for FileSpec, because these derive directly from the
// record.
ObjectRef makeBookmarkObject(const TPDFBookmark& record) { return makeObject(Bookmark{record}); }
ObjectRef makeFileSpecObject(const TPDFFileSpec& record) { return makeObject(FileSpec{record}); }

}  // namespace plugin
