// ObjectFile: the bytes of a PDF or FDF file, as numbered objects.
//
// It holds the whole input, knows from the cross-reference data where each object stands, unpacks object
// streams when an object in them is first asked for, and has the key of an encrypted file. It knows nothing
// of pages or of the document being built. The values that it hands out point into it.
#pragma once

#include <cstdint>
#include <memory>
#include <span>
#include <string>
#include <unordered_map>
#include <unordered_set>
#include <utility>
#include <vector>

#include "foundation/buffer.h"
#include "import/file/value.h"

namespace Vidudi {

class CopyLimit;
class Decryption;

struct Password {
  const char* text = nullptr;  // Mac Roman; null: the caller has none
  int32_t type = 0;            // ptOpen or ptOwner
  bool exact = true;           // otherwise the empty password is tried first
};

// What the conformance checks want to know of an input; the bits are those of the document's flags.
enum Finding : uint32_t {
  kFoundLongName = 0x4,
  kFoundSignature = 0x20,
  kFoundInImage = 0x400,
  kFoundMetadata = 0x10000,
};

struct ObjectPlace {
  enum Kind : uint8_t { Free, InFile, InStream };

  Kind kind = Free;
  uint32_t index = 0;   // inside its object stream
  uint64_t offset = 0;  // in the file, or the number of its object stream
};
using ObjectPlaces = std::unordered_map<uint32_t, ObjectPlace>;

class ObjectFile {
 public:
  explicit ObjectFile(DEDIRO::Bytes contents);
  ObjectFile(const ObjectFile&) = delete;
  ObjectFile& operator=(const ObjectFile&) = delete;
  ~ObjectFile();

  // Reads the header, the cross-reference data and the encryption dictionary. Throws CDrvException; damaged
  // cross-reference data is not repaired.
  void Parse(const Password& password);

  std::span<const uint8_t> Contents() const { return contents_; }
  int32_t GetPDFVersion() const { return version_; }  // 4 for "%PDF-1.4"
  // The entry of the newest trailer that has one.
  Value TrailerEntry(std::string_view key) const;
  // Null if the file does not have it.
  Value GetObject(uint32_t number) const;
  // Whether the cross-reference data knows the object, be it as free.
  bool IsListed(uint32_t number) const { return places_.contains(number); }
  // Whether the cross-reference data has a place for the object and something else stands there.
  bool IsDamaged(uint32_t number) const;
  // Null unless the file is encrypted.
  const Decryption* GetDecryption() const { return decryption_.get(); }

  // Null while there is none. The limit stays its caller's.
  CopyLimit* GetCopyLimit() const { return copyLimit_; }
  void SetCopyLimit(CopyLimit* limit) const { copyLimit_ = limit; }

  // Keys that a file writes with needless escapes, as all others are written.
  std::string_view KeepKey(std::string key) const { return *keys_.insert(std::move(key)).first; }

  // Null until the file has been parsed: objects may still get other bounds.
  KnownPlaces* GetKnownPlaces() const { return knownPlaces_.get(); }

  void Note(Finding finding) const { findings_ |= finding; }
  uint32_t GetDocFlags() const { return findings_; }

 private:
  struct Body {
    Holder holder;
    const uint8_t* text = nullptr;
  };
  struct TObjStream;

  void setPlaces(ObjectPlaces places);
  Body locate(uint32_t number) const;
  Body locateInFile(uint64_t offset) const;
  Body locateInStream(uint32_t number, const ObjectPlace& place) const;
  const TObjStream* loadObjectStream(uint32_t number) const;

  DEDIRO::Bytes contents_;
  int32_t version_ = 0;
  ObjectPlaces places_;
  std::vector<uint64_t> starts_;  // of the objects, ascending: each ends where the next one begins
  std::vector<Dict> trailers_;    // the newest first
  std::unique_ptr<Decryption> decryption_;
  mutable std::unordered_map<uint32_t, std::unique_ptr<TObjStream>> objStreams_;
  mutable std::unordered_set<std::string> keys_;
  std::unique_ptr<KnownPlaces> knownPlaces_;
  mutable uint32_t streamsBeingLoaded_ = 0;
  mutable uint32_t findings_ = 0;
  mutable CopyLimit* copyLimit_ = nullptr;
};

// "N G obj" at p, behind white space and comments; `body` receives the start of the object's value.
std::optional<TObjRef> parseObjectHeader(const uint8_t* p, const uint8_t* end, const uint8_t*& body);

}  // namespace Vidudi
