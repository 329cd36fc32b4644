// ICMap: maps the codes of a text string, one to four bytes each, to CIDs (an encoding CMap), or codes and
// CIDs to UTF-16 text (a Unicode CMap).
//
// Type 0 fonts, the glyph manager of CID fonts and text extraction see every CMap through it. CCMapParser
// (cmap_parser.h) is the CMap read from a resource, the two identity CMaps stand in where none applies.
// Lookups change nothing, so one CMap may serve several threads.
#pragma once

#include <cstdint>
#include <memory>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "foundation/errors.h"

namespace DEDIRO {
class CStream;
}

namespace DRV_FONT {

// The text of a CMap that is to be embedded, with what its stream dictionary says.
struct TCMapProgram {
  std::vector<uint8_t> program;
  std::string cmapName;
  uint32_t objectNumber = 0;  // not used: the stream that holds it is an object itself
  std::string ordering;
  std::string registry;
  int32_t supplement = 0;
  uint32_t wmode = 0;
};

class ICMap {
 public:
  virtual ~ICMap() = default;

  virtual bool IsValid() const = 0;
  virtual bool IsIdentity() const = 0;
  virtual void Reset() = 0;

  // Decodes the code at the start of the text and returns the bytes (units) it takes. CID 0 for an unknown
  // code. The result is never 0 and, at the end of the text, may lie behind it.
  virtual size_t GetCID(std::span<const uint8_t> text, uint16_t& cid) const = 0;
  virtual size_t GetCIDW(std::u16string_view text, uint16_t& cid) const = 0;

  virtual uint32_t CodeToCID(uint32_t code) const { return code; }
  // At most 32 units. An unknown code gives one unit 0.
  virtual std::u16string CodeToUnicode(uint32_t code) const { return {static_cast<char16_t>(code)}; }
  // The code that means the space character, or -1.
  virtual int64_t GetSpaceCode() const = 0;

  // For a Unicode CMap: `encoding` decodes the next code, this CMap says what it means. Returns the bytes
  // used.
  size_t TranslateCode(std::span<const uint8_t> text, const ICMap& encoding, std::u16string& out) const;
  // The same for a whole string: appends the text, sums the widths (indexed by CID, thousandths of an em) and
  // returns the number of codes. U+FFFD stands for codes without a meaning.
  size_t DecodeString(std::span<const uint8_t> text, const ICMap& encoding, std::u16string& out,
                      double& width, std::span<const float> widths, float defaultWidth) const;
  // Writes the destination of the code's line in a ToUnicode CMap, "<0041>\n". Returns the stream's result.
  virtual int64_t WriteUnicode(uint32_t code, DEDIRO::CStream& out) const = 0;

  virtual std::string_view GetCMapName() const { return {}; }
  virtual std::string_view GetRegistry() const { return {}; }
  virtual std::string_view GetOrdering() const { return {}; }
  virtual int32_t GetSupplement() const { return 0; }
  // Hashes of the name, and of Registry and Ordering together, without regard to case.
  virtual uint32_t GetCMapNameHash() const { return 0; }
  virtual uint32_t GetROSHash() const { return 0; }

  // 0 horizontal, 1 vertical.
  virtual uint32_t GetWMode() const = 0;
  virtual void SetVertical() = 0;

  // A tolerated deviation from the syntax was met; a mapping lay outside the declared codespace.
  virtual bool IsIrregular() const { return false; }
  virtual bool IsCodespaceExtended() const { return false; }

  // The CMap's own program and then those of the CMaps it builds upon; empty unless they were kept.
  virtual std::span<TCMapProgram> GetProgramList() { return {}; }

 protected:
  // What a Unicode CMap says of a CID whose code had `codeLength` bytes; `unmapped` for one without a
  // meaning.
  virtual void appendText(uint16_t cid, size_t, char16_t, std::u16string& out) const {
    out += static_cast<char16_t>(cid);
  }
};

// Codes are CIDs and Unicode values at once.
class CIdentityCMap : public ICMap {
 public:
  bool IsValid() const override { return true; }
  bool IsIdentity() const override { return true; }
  void Reset() override {}
  size_t GetCIDW(std::u16string_view text, uint16_t& cid) const override;
  int64_t GetSpaceCode() const override { return -1; }
  int64_t WriteUnicode(uint32_t code, DEDIRO::CStream& out) const override;
  uint32_t GetWMode() const override { return wmode_; }
  void SetVertical() override { wmode_ = 1; }

 private:
  uint32_t wmode_ = 0;
};

// One byte a code.
class CIdentityCMap1 final : public CIdentityCMap {
 public:
  size_t GetCID(std::span<const uint8_t> text, uint16_t& cid) const override;
};

// Two bytes a code; a last single byte gives 0xFFFD.
class CIdentityCMap2 final : public CIdentityCMap {
 public:
  size_t GetCID(std::span<const uint8_t> text, uint16_t& cid) const override;
};

// The two CMaps of a font: its codes to CIDs, and CIDs to text. Fonts may share them.
struct TCMapPair {
  enum Flags : uint32_t {
    kEncodingLoaded = 1,
    kUnicodeLoaded = 2,
    kEmbed = 4,  // the encoding's programs are written into the document
  };

  std::shared_ptr<ICMap> encoding;
  uint32_t flags = 0;
  std::shared_ptr<ICMap> unicode;
};

// Throws kCMapError unless the encoding is loaded.
void CheckCMapState(const TCMapPair& pair);

}  // namespace DRV_FONT
