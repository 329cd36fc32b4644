// The scan over the text of a CMap resource; fills the CCMapParser that makes it.
#pragma once

#include <array>
#include <optional>

#include "fontdriver/cmap/cmap_parser.h"
#include "foundation/syntax/scan.h"

namespace DRV_FONT {

class CCMapParser::Reader {
 public:
  Reader(CCMapParser& cmap, const CMapCatalogue* catalogue, std::span<const uint8_t> text, bool headerOnly)
      : cmap_(cmap),
        catalogue_(catalogue),
        p_(text.data()),
        end_(p_ + text.size()),
        headerOnly_(headerOnly) {}

  // False when it stopped at the first mappings.
  bool run();

 private:
  [[noreturn]] static void fail() { throw DEDIRO::CDrvException(kCMapError); }
  void skipSpace() { p_ = DEDIRO::SkipWhiteSpace(p_, end_); }
  void skipLine();
  std::string_view wordAt(const uint8_t* p) const;
  bool take(std::string_view keyword);
  std::string readString();

  void comment();
  void readCMapName(std::string& name);
  void pushName();
  void skipRestOfName();
  void define();
  void defineSystemInfo();
  void keyword();
  void useCMap();
  void clearOperands();

  // The number or string read last, which must be there; it is used up.
  double number();
  uint32_t unsignedNumber();
  std::string string();

  // The mapping sections (cmap_sections.cpp), each from behind its opening keyword up to the closing one.
  // Comments mean nothing there.
  void nextValue() { p_ = DEDIRO::SkipSpaceAndComments(p_, end_); }
  void ParseCodespaceRanges();
  void ParseNotdefChars();
  void ParseNotdefRanges();
  void ParseCIDChars();
  void ParseCIDRanges();
  void ParseBfChars();
  void ParseBfRanges();
  bool moreEntries();
  uint32_t ReadHexCode(uint32_t& code);
  uint32_t readSpan(uint32_t& first, uint32_t& last);
  uint32_t readCID();
  TCodespaceRange& requireCodespace();
  TCodespaceRange& rangeForCode(TCodespaceRange& current, uint32_t length, uint32_t code);
  TCodespaceRange* rangeForSpan(TCodespaceRange*& current, uint32_t length, uint32_t first, uint32_t last);
  void ReadBfDestination(TCodespaceRange& range, uint32_t first, uint32_t last);
  void AddBfEntry(TCodespaceRange& range, uint32_t first, uint32_t last);

  struct Keyword {
    std::string_view word;
    void (Reader::*read)();
  };
  static const Keyword kSections[7];

  CCMapParser& cmap_;
  const CMapCatalogue* catalogue_;
  const uint8_t* p_;
  const uint8_t* end_;
  bool headerOnly_;

  std::array<std::string_view, 3> names_;  // read last, each with its "/"
  size_t nameCount_ = 0;
  std::optional<double> number_;
  std::optional<std::string> string_;
  int32_t beginDepth_ = 0;
  int32_t openSections_ = 0;
  bool sawBeginCMap_ = false;
  bool sawBeginResource_ = false;
  bool sawEndComments_ = false;
  bool sawEOF_ = false;
  std::string includedCMap_;
  bool sawBfMappings_ = false;
  bool sawCIDMappings_ = false;

  friend class CCMapParser;
};

}  // namespace DRV_FONT
