// The document information: title, author and the like, and the comments at the end of the file.
#include <algorithm>
#include <iterator>
#include <string>
#include <string_view>
#include <utility>

#include "document/cpdf.h"
#include "document/state/catalog.h"
#include "foundation/text/caller_text.h"
#include "foundation/text/encoding.h"
#include "foundation/text/utf8.h"

namespace Vidudi {
namespace {

using DEDIRO::dualText;
using DEDIRO::TDualString;

int32_t setStandardEntry(Context& context, int32_t kind, TDualString value) {
  // Relies on the constants from diAuthor to diCompany being consecutive. The entry is named by
  // its kind, so the key stays empty.
  if (kind < diAuthor || kind > diCompany) return kUnknownConstant;
  context.doc.info.SetDocInfoEntry(kind, {}, std::move(value));
  return 0;
}

int32_t setAnyEntry(Context& context, int32_t kind, const char* key, TDualString value) {
  constexpr size_t kLongestKey = 127;  // bytes of a name in PDF/A
  if (kind < 0 || kind == diPDFX_Ver) return kUnknownConstant;
  // The limit counts bytes of UTF-8, not characters: 100 letters of two bytes each take 200 bytes
  // and exceed it. That is why the key goes to UTF-8 and back before it becomes a name. The slash
  // put before it is taken off again by getEntryAt.
  const std::string written = DEDIRO::UnicodeToUTF8(dualText(key).toUnicode(), kLongestKey);
  const std::u16string name = DEDIRO::UTF8ToUnicode(written).value_or(u"");
  context.doc.info.SetDocInfoEntry(kind, "/" + DEDIRO::callerText(name), std::move(value));
  return 0;
}

int32_t getEntry(Context& context, int32_t kind, const char16_t** text) {
  if (!text) return kNullPointer;
  *text = nullptr;
  // A custom entry is answered like a missing one, with null and length 0, since the kind does not
  // say which is meant. Callers reach those by index through getEntryAt.
  const TDocInfoEntry* entry = kind == diCustom ? nullptr : context.doc.info.FindDocInfoEntry(kind);
  if (!entry) return 0;
  std::u16string& returned = context.doc.catalog->returnedInfo[kind];
  // The caller gets a pointer into this string, so it is replaced only when the value has changed.
  // Asking twice for the same unchanged entry leaves the first pointer valid.
  if (std::u16string value = entry->value.toUnicode(); value != returned) returned = std::move(value);
  *text = returned.c_str();
  return static_cast<int32_t>(returned.size());
}

int32_t getEntryAt(Context& context, int32_t index, int32_t* kind, const char** key, const void** value,
                   int32_t* isUnicode) {
  const auto& entries = context.doc.info.GetEntries();
  // Checked before the pointers, so a bad index is reported as such even if they are null too.
  if (index < 0 || index >= std::ssize(entries)) return kInvalidHandle;
  if (!kind || !key || !value || !isUnicode) return kNullPointer;
  const TDocInfoEntry& entry = entries[static_cast<size_t>(index)];
  *kind = entry.key;
  *key = entry.name.empty()
             ? nullptr
             : context.doc.catalog->returnedInfoKeys.insert(entry.name.text().substr(1)).first->c_str();
  *value = entry.value.data();
  *isUnicode = entry.value.isUnicode();
  // The key was copied into the catalog without its slash, so its pointer outlives this call, and
  // a key that comes again finds the same string. The caller needs `isUnicode` to know how to read
  // the value.
  return static_cast<int32_t>(entry.value.length());
}

// Every line is a comment of its own: what a caller writes here can never be read as a part of the file.
int32_t addFileComment(Context& context, const TDualString& comment) {
  if (!context.HasDocument()) return kNoDocument;
  if (comment.empty()) return kEmptyText;
  const std::string whole = DEDIRO::callerText(comment);
  const std::string_view text = DEDIRO::withoutMark(whole);
  std::string lines;
  // "a\r\nb" ends its first line at 1 and continues at 3, because the pair counts as one break;
  // the result is "%a" and "%b". A lone "\r" or "\n" also ends a line, an empty line becomes a
  // bare "%", and a break at the very end adds no further line.
  for (size_t begin = 0; begin < text.size();) {
    const size_t end = std::min(text.find_first_of("\r\n", begin), text.size());
    lines.append("%").append(text.substr(begin, end - begin)).append("\r\n");
    begin = end + (text.compare(end, 2, "\r\n") == 0 ? 2 : 1);
  }
  // Appended, so the comments of several calls follow each other in the order of the calls.
  context.doc.catalog->fileComments += lines;
  return 0;
}

}  // namespace

// Both variants report under the one name without A or W and differ only in the text they take.
// The conversion stands inside the lambda, so it runs when the lambda is called and not before
// Guarded.
int32_t CPDF::SetDocInfoA(int32_t kind, const char* text) {
  return Guarded("SetDocInfo",
                 [&](Context& context) { return setStandardEntry(context, kind, dualText(text)); });
}
int32_t CPDF::SetDocInfoW(int32_t kind, const char16_t* text) {
  return Guarded("SetDocInfo",
                 [&](Context& context) { return setStandardEntry(context, kind, dualText(text)); });
}
int32_t CPDF::SetDocInfoExA(int32_t kind, const char* key, const char* text) {
  return Guarded("SetDocInfoEx",
                 [&](Context& context) { return setAnyEntry(context, kind, key, dualText(text)); });
}
int32_t CPDF::SetDocInfoExW(int32_t kind, const char* key, const char16_t* text) {
  return Guarded("SetDocInfoEx",
                 [&](Context& context) { return setAnyEntry(context, kind, key, dualText(text)); });
}

int32_t CPDF::GetDocInfo(int32_t kind, const char16_t** text) {
  return Guarded("GetDocInfo", getEntry, kind, text);
}
int32_t CPDF::GetDocInfoEx(int32_t index, int32_t* kind, const char** key, const void** value,
                           int32_t* isUnicode) {
  return Guarded("GetDocInfoEx", getEntryAt, index, kind, key, value, isUnicode);
}
int32_t CPDF::GetDocInfoCount() {
  // Indices from 0 to one below this number are valid for GetDocInfoEx.
  return Guarded("GetDocInfoCount", [](Context& context) { return context.doc.info.GetEntries().size(); });
}

int32_t CPDF::SetTrapped(bool trapped) {
  return Guarded("SetTrapped", [&](Context& context) { context.doc.info.trapped = trapped; });
}
int32_t CPDF::GetTrapped() {
  // A value that was never set reads as false, so callers cannot tell it from one set to false.
  return Answer("GetTrapped", [](Context& context) { return context.doc.info.trapped.value_or(false); });
}

int32_t CPDF::AddFileCommentA(const char* text) {
  return Guarded("AddFileComment", [&](Context& context) { return addFileComment(context, dualText(text)); });
}
int32_t CPDF::AddFileCommentW(const char16_t* text) {
  return Guarded("AddFileComment", [&](Context& context) { return addFileComment(context, dualText(text)); });
}

}  // namespace Vidudi
