// CCMapParser: the CMap that a PostScript CMap resource describes, a file of the CMap folder or a CMap stream
// of a document.
//
// Create one, Parse once, then use it as an ICMap. Reading is one forward scan that knows the keywords of
// CMap resources and skips all else; deviations it can live with set IsIrregular. Malformed text throws
// kCMapError, and the object is then to be thrown away.
#pragma once

#include "fontdriver/cmap/cmap.h"
#include "fontdriver/cmap/cmap_catalogue.h"
#include "fontdriver/cmap/cmap_mappings.h"

namespace DRV_FONT {

class CCMapParser : public ICMap {
 public:
  // The catalogue finds the CMap named by "usecmap"; without one such a CMap fails with kBaseCMapNotFound.
  // `headerOnly` stops before the mappings. `keepProgram` keeps the text for embedding (GetProgramList).
  void Parse(const CMapCatalogue* catalogue, std::span<const uint8_t> text, bool headerOnly,
             bool keepProgram);
  // The whole stream, from its start: its buffer, or its file, which is loaded into the buffer.
  void Parse(const CMapCatalogue* catalogue, DEDIRO::CStream& stream, bool headerOnly, bool keepProgram);

  const TCMapHeader& header() const { return header_; }
  TCMapHeader TakeHeaderInfo() { return std::move(header_); }
  // The name of the CMap that gives the text of this CMap's CIDs, "Adobe-Japan1-UCS2". Empty without a
  // Registry or an Ordering, or when the name would be too long.
  std::string GetROSName() const;

  bool IsValid() const override { return parsed_; }
  bool IsIdentity() const override { return header_.ordering == "Identity"; }
  // Empties all but the kept programs.
  void Reset() override;
  size_t GetCID(std::span<const uint8_t> text, uint16_t& cid) const override;
  size_t GetCIDW(std::u16string_view text, uint16_t& cid) const override;
  uint32_t CodeToCID(uint32_t code) const override;
  std::u16string CodeToUnicode(uint32_t code) const override;
  int64_t GetSpaceCode() const override { return mappings_.findSpace(); }
  int64_t WriteUnicode(uint32_t code, DEDIRO::CStream& out) const override;
  std::string_view GetCMapName() const override { return header_.cmapName; }
  std::string_view GetRegistry() const override { return header_.registry; }
  std::string_view GetOrdering() const override { return header_.ordering; }
  int32_t GetSupplement() const override { return header_.supplement; }
  uint32_t GetCMapNameHash() const override { return header_.nameHash; }
  uint32_t GetROSHash() const override { return header_.rosHash; }
  uint32_t GetWMode() const override { return static_cast<uint32_t>(header_.writingMode); }
  void SetVertical() override { header_.writingMode = 1; }
  bool IsIrregular() const override { return irregular_; }
  bool IsCodespaceExtended() const override { return mappings_.isCodespaceExtended(); }
  std::span<TCMapProgram> GetProgramList() override { return programs_; }

 protected:
  // Called at "usecmap": finds the CMap header().baseCMap and hands it to ParseBaseCMap. CMaps embedded in a
  // document look there first.
  virtual void LoadBaseCMap(const CMapCatalogue* catalogue);
  // Parses the base with an empty parser and takes over its mappings, which those read from now on override.
  void ParseBaseCMap(const CMapCatalogue* catalogue, CCMapParser& base, DEDIRO::CStream& stream);

 private:
  class Reader;

  void AttachBaseCMap(CCMapParser& base);
  void setHashes();
  template <class Text>
  size_t decode(const Text& text, uint32_t unitSize, uint16_t& cid) const;
  uint16_t cidIn(const TCodespaceRange& range, uint32_t code) const;
  void appendText(uint16_t cid, size_t codeLength, char16_t unmapped, std::u16string& out) const override;

  TCMapHeader header_;
  CMapMappings mappings_;
  std::vector<TCMapProgram> programs_;
  uint32_t depth_ = 0;  // CMaps that build upon this one
  bool parsed_ = false;
  bool irregular_ = false;
  bool keepProgram_ = false;
};

}  // namespace DRV_FONT
