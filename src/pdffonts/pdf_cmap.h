// The CMaps of a document: those that scripts load for CID fonts, and the streams in which CMaps are
// embedded.
#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "fontdriver/cmap/cmap.h"
#include "fontdriver/cmap/cmap_catalogue.h"
#include "foundation/stream.h"
#include "foundation/text/text.h"
#include "objects/core/object.h"
#include "objects/core/object_writer.h"
#include "objects/core/pdf_name.h"
#include "objects/core/stream_object.h"

namespace DRV_FONT {
class CCMapParser;
}

namespace Vidudi {

// What the program of a stream says. Fonts share the stream: the first that asks has it read for all.
class SharedCMap {
 public:
  // `read` gives null for a program that is damaged. The program may build upon CMaps of the catalogue: when
  // that has got more, it is read again.
  template <class Read>
  const std::shared_ptr<DRV_FONT::CCMapParser>& Get(const DRV_FONT::CMapCatalogue* catalogue,
                                                    Read read) const {
    const size_t others = catalogue ? catalogue->count() : 0;
    if (!cmap_ || others != others_) cmap_ = read();
    others_ = others;
    return *cmap_;
  }

 private:
  mutable std::optional<std::shared_ptr<DRV_FONT::CCMapParser>> cmap_;
  mutable size_t others_ = 0;
};

// A CMap as a stream object; the stream holds its program.
class CPDFCMap : public DEDIRO::CBaseObject, public DEDIRO::CStream {
 public:
  CPDFCMap() : CStream(4096) {}

  int32_t WriteObject(ObjectWriter& writer) override;
  void VisitParts(const PartVisitor& visit) override { visit(useCMap); }

  TPDFName cmapName;
  DEDIRO::TDualString registry;
  DEDIRO::TDualString ordering;
  int32_t supplement = 0;
  int32_t wmode = 0;
  // The CMap that this one builds upon: an object, or the name of a predefined one.
  CPDFCMap* useCMap = nullptr;
  TPDFName useCMapName;

  SharedCMap meaning;
};

// A ToUnicode CMap.
class CPDFToUnicode final : public CPDFStreamObj {
 public:
  // Null for one that is damaged. Without a catalogue it can build upon no other.
  std::shared_ptr<DRV_FONT::ICMap> Read(const DRV_FONT::CMapCatalogue* catalogue) const;

 private:
  SharedCMap alone_, withOthers_;
};

// A CMap that a script has loaded, with the one that gives the text of its CIDs. The document keeps the
// entries, fonts refer to them.
class TCMapEntry : public DRV_FONT::TCMapPair {
 public:
  // Throws CDrvException: kCMapNotFound, kNoUnicodeCMap, or what reading them gives.
  static std::unique_ptr<TCMapEntry> Load(const DRV_FONT::CMapCatalogue& catalogue, std::string_view name,
                                          bool embed);

  // The object with which fonts that use the CMap refer to it; null when its name is enough.
  CPDFCMap* program() const { return programs_.empty() ? nullptr : programs_.front().get(); }

 private:
  std::vector<std::unique_ptr<CPDFCMap>> programs_;  // the CMap itself, then those that it builds upon
};

// The programs that a CMap has kept, as streams: its own, then those that it builds upon.
std::vector<std::unique_ptr<CPDFCMap>> makeCMapStreams(DRV_FONT::ICMap& cmap);

// What a Type 0 font of an imported document says about its codes.
struct Type0Encoding {
  TPDFName name;             // /Encoding by name, or
  CPDFCMap* cmap = nullptr;  // as a stream
  const CPDFToUnicode* toUnicode = nullptr;
  std::string registry;  // of the descendant font
  std::string ordering;
};

// Fills the pair of such a font once. CMaps that are missing or damaged are replaced by identity CMaps; only
// fatal errors are thrown, and kCMapError for an embedded CMap that does not name its character collection
// when the text must come from there.
void LoadForType0(DRV_FONT::TCMapPair& pair, const DRV_FONT::CMapCatalogue& catalogue,
                  const Type0Encoding& source);

}  // namespace Vidudi
