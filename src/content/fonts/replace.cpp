// ReplaceFont: the caller's answer to a font that has to be embedded and cannot be found.
#include <memory>
#include <string_view>
#include <vector>

#include "content/fonts/select.h"
#include "document/cpdf.h"
#include "document/state/fonts.h"
#include "document/state/forms.h"
#include "pdffonts/imported/imported_font.h"

namespace Vidudi {
namespace {

using DEDIRO::CDrvException;
using DRV_FONT::IFont;

// Null throws kNullPointer; a font that belongs neither to this document nor to its forms, or that
// needs no program, throws kInvalidHandle. Both callers run this first, so a bad font is reported
// before a bad name or path.
IFont& fontToReplace(Context& context, const void* address) {
  if (!address) throw CDrvException(kNullPointer);
  IFont* font = FindLiveFont(address).font;
  // The handle is an index into one list, and a font of another list can have the same one. So the
  // bound is tested first, then the address found there must be the font itself. Handle 3 in a
  // list of three fails at the bound.
  const auto holds = [&](const FontList& fonts) {
    return font->GetHandle() < fonts.size() && &fonts[font->GetHandle()] == font;
  };
  const bool isOurs = font && (holds(context.doc.fonts) || holds(context.doc.forms->fonts));
  // Fonts that were made from a file have their program, and Type 3 fonts need none.
  const bool needsProgram = isOurs && !dynamic_cast<CPDFFontBase*>(font) && font->GetFontType() != ftType3;
  if (!needsProgram) throw CDrvException(kInvalidHandle);
  return *font;
}

int32_t codePageFor(const IFont& font) { return font.IsCIDFont() ? cpUnicode : cp1252; }

int32_t substitute(Context& context, IFont& font, IFont& replacement, bool embed) {
  // Stands before replaceProgram so that a refused replacement leaves the font as it was. With
  // embed false, which only ReplaceFontEx can pass, the restriction is not looked at.
  if (embed && replacement.IsEmbeddingRestricted())
    return context.Fail(kNoEmbedding, replacement.GetBaseFont());
  // The cast is unchecked: whatever comes out of the replacements list has to be a CPDFFontBase.
  replaceProgram(font, static_cast<CPDFFontBase&>(replacement));
  return 0;
}

template <typename Char>
int32_t replaceByName(Context& context, const void* address, const Char* name, uint32_t style,
                      bool isFamily) {
  IFont& font = fontToReplace(context, address);
  // Must precede the string views below, which read the name up to its terminator and cannot take
  // null.
  if (!name) return kFontNotFound;
  // isFamily is inverted because the last argument of the key tells whether the name is a
  // PostScript name.
  const FontRequest request{
      .name = DRV_FONT::FontKey::of(std::basic_string_view(name), DEDIRO::NameHash::Plain, !isFamily),
      .style = style,
      .embed = true,
      .codePage = codePageFor(font)};
  IFont* replacement = context.fonts.LoadHostFont(context.doc.importedFonts->replacements, request);
  if (!replacement) return failWithFont(context, kFontNotFound, std::basic_string_view(name));
  return substitute(context, font, *replacement, request.embed);
}

bool openFile(DEDIRO::CStream& file, const char* path) { return file.Open(path, "rb"); }
bool openFile(DEDIRO::CStream& file, const char16_t* path) { return file.OpenW(path, "rb"); }

template <typename Char>
int32_t replaceByFile(Context& context, const void* address, const Char* path, bool embed) {
  IFont& font = fontToReplace(context, address);
  DEDIRO::CStream file;
  if (!path || !openFile(file, path)) return kCannotOpenFile;
  DEDIRO::throwIfFailed(file.LoadFile());
  const auto bytes = file.Contents();
  // The bytes are copied into shared memory, as the file is a local that ends with this call.
  const FontSource source{.data = std::make_shared<const DRV_FONT::FontBytes>(bytes.begin(), bytes.end()),
                          .embed = embed,
                          .codePage = codePageFor(font)};
  IFont& replacement = context.fonts.LoadFont(context.doc.importedFonts->replacements, source);
  return substitute(context, font, replacement, embed);
}

}  // namespace

int32_t CPDF::ReplaceFontA(const void* font, const char* name, uint32_t style, bool nameIsFamily) {
  return Guarded("ReplaceFont", replaceByName<char>, font, name, style, nameIsFamily);
}
int32_t CPDF::ReplaceFontW(const void* font, const char16_t* name, uint32_t style, bool nameIsFamily) {
  return Guarded("ReplaceFont", replaceByName<char16_t>, font, name, style, nameIsFamily);
}
int32_t CPDF::ReplaceFontExA(const void* font, const char* path, bool embed) {
  return Guarded("ReplaceFontEx", replaceByFile<char>, font, path, embed);
}
int32_t CPDF::ReplaceFontExW(const void* font, const char16_t* path, bool embed) {
  return Guarded("ReplaceFontEx", replaceByFile<char16_t>, font, path, embed);
}

}  // namespace Vidudi
