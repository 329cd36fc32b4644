// TImportRef: an object of an imported file that is carried over as it is, because the engine has no class
// for it.
//
// It is a list of pieces: the text of the object, and between the text what has to be rewritten for the new
// file.
//
//   TImportRef object;
//   object.AddText("<</Type/Foo/Next ");
//   object.AddReference(12).reference = &other;  // 12 is its number in the imported file
//   object.AddText("/Title");
//   object.AddString("decrypted bytes");         // encrypted again when the document is
//   object.AddText(">>");
//
// An explicit destination is text around the reference to its page. A stream is a dictionary followed by
// AddStream; the data stays as the dictionary's own /Filter says, /Length is written anew.
#pragma once

#include <cstdint>
#include <string_view>
#include <vector>

#include "foundation/buffer.h"
#include "objects/core/object.h"
#include "objects/core/object_writer.h"

namespace Vidudi {

class TImportRef;

struct TImportEntry {
  enum Kind : int32_t { Reference, Page, Text, String, Stream };

  Kind kind = Text;
  uint32_t number = 0;              // of the referenced object in the imported file, or the index of the page
  TImportRef* reference = nullptr;  // written as null while it is not set
  DEDIRO::Bytes data = {};
};

class TImportRef : public DEDIRO::CBaseObject {
 public:
  TImportEntry& AddReference(uint32_t number) {
    return add({.kind = TImportEntry::Reference, .number = number});
  }
  void AddPage(uint32_t index) { add({.kind = TImportEntry::Page, .number = index}); }
  // Any part of the object's text that ends between two tokens.
  void AddText(std::string_view text) { addData(TImportEntry::Text, text); }
  void AddString(std::string_view bytes) { addData(TImportEntry::String, bytes); }
  void AddStream(DEDIRO::Bytes data) { add({.kind = TImportEntry::Stream, .data = std::move(data)}); }

  int32_t WriteObject(ObjectWriter& writer) override;
  void VisitParts(const PartVisitor& visit) override;
  // As a value inside another object. That object has to show the parts of this one as its own.
  void WriteValue(ObjectWriter& writer) const;

  uint32_t inputNumber = 0;  // in the imported file
  int32_t subtype = -2;      // set by the importer
  std::vector<TImportEntry> entries;

 private:
  TImportEntry& add(TImportEntry entry);
  void addData(TImportEntry::Kind kind, std::string_view data);
};

}  // namespace Vidudi
