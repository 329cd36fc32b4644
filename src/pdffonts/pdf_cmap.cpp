/*
 * Reads CMaps into the pair that a font needs, one for its codes and one for their text, and makes
 * stream objects of loaded CMaps. An imported Type 0 font goes through LoadForType0, which reads
 * embedded streams or asks the catalogue, and puts in identity CMaps where nothing usable is
 * found. A CMap that a script names goes through TCMapEntry::Load, which throws instead. Parsed
 * streams are kept in the SharedCMap of their object, so that fonts with the same stream share one
 * result.
 */
#include "pdffonts/pdf_cmap.h"

#include "fontdriver/cmap/cmap_parser.h"
#include "foundation/syntax/scan.h"
#include "objects/core/key_writer.h"

namespace Vidudi {
namespace {

using DEDIRO::throwIfFailed;
using DRV_FONT::CCMapParser;
using DRV_FONT::CMapCatalogue;
using DRV_FONT::ICMap;
using DRV_FONT::TCMapPair;

// A CMap stream of a document. The CMap that it builds upon can be another stream of it.
class CPDFEmbeddedCMap final : public CCMapParser {
 public:
  explicit CPDFEmbeddedCMap(const CPDFCMap& source) : source_(source) {}

 protected:
  void LoadBaseCMap(const CMapCatalogue* catalogue) override {
    // A base that the document holds as an object goes before the lookup of the base class. It is
    // parsed with its own source, so it can build upon a further stream in turn.
    if (!source_.useCMap) return CCMapParser::LoadBaseCMap(catalogue);
    CPDFEmbeddedCMap base(*source_.useCMap);
    ParseBaseCMap(catalogue, base, *source_.useCMap);
  }

 private:
  const CPDFCMap& source_;
};

std::shared_ptr<ICMap> identity(bool isVertical = false) {
  auto cmap = std::make_shared<DRV_FONT::CIdentityCMap2>();
  if (isVertical) cmap->SetVertical();
  return cmap;
}

// The parser, or null when `load` fails with an error that is not fatal.
template <class Load>
std::shared_ptr<CCMapParser> loaded(std::shared_ptr<CCMapParser> parser, Load load) {
  try {
    load(parser);
    return parser;
  } catch (const DEDIRO::CDrvException& e) {
    // Error codes are negative, so the flag is tested on the negated value. A fatal error must not
    // pass for a damaged CMap, or loadEmbedded would keep null for it.
    if (static_cast<uint32_t>(-e.code()) & E_FATAL_ERROR) throw;
    return nullptr;
  }
}

std::shared_ptr<CCMapParser> loadNamed(const CMapCatalogue& catalogue, std::string_view name,
                                       bool keepProgram) {
  // Starts without a parser; the catalogue fills in the pointer through the reference.
  return loaded(nullptr, [&](std::shared_ptr<CCMapParser>& parser) {
    throwIfFailed(catalogue.ShareCMapByName(parser, name, keepProgram));
  });
}

std::shared_ptr<CCMapParser> loadEmbedded(const CMapCatalogue& catalogue, CPDFCMap& source) {
  // Null is kept as well, so a damaged stream is not parsed again until the number of CMaps in the
  // catalogue changes.
  return source.meaning.Get(&catalogue, [&] {
    return loaded(std::make_shared<CPDFEmbeddedCMap>(source), [&](std::shared_ptr<CCMapParser>& parser) {
      parser->Parse(&catalogue, source, false, true);
    });
  });
}

void setUnicode(TCMapPair& pair, std::shared_ptr<ICMap> cmap) {
  // Null changes neither the pair nor the flag. The flag marks a CMap that was read, unlike the
  // identity CMaps that LoadForType0 puts in directly.
  if (!cmap) return;
  pair.unicode = std::move(cmap);
  pair.flags |= TCMapPair::kUnicodeLoaded;
}

// Readers follow either the program or the dictionary around it.
int32_t writingModeOf(const CPDFCMap& cmap) {
  const auto program = cmap.Contents();
  const uint8_t* const end = program.data() + program.size();
  const uint8_t* mode = program.empty() ? nullptr : DEDIRO::FindToken("/WMode", program.data(), end);
  // The program goes first: /WMode 1 there gives 1 even if the dictionary says 0.
  return mode ? DEDIRO::ParseInt(DEDIRO::SkipWhiteSpace(mode, end), end, mode) : cmap.wmode;
}

// Also of a CMap that is not installed, or that builds upon such a one: the names tell.
bool isVertical(const Type0Encoding& source) {
  if (source.cmap) return writingModeOf(*source.cmap) == 1;
  const std::string_view name = source.name.text();
  // By this rule /UniJIS-UTF16-V is vertical and /UniJIS-UTF16-H is not.
  return name == "/V" || name.ends_with("-V");
}

void loadEncoding(TCMapPair& pair, const CMapCatalogue& catalogue, const Type0Encoding& source) {
  if (source.name.text() == "/Identity-H" || source.name.text() == "/Identity-V") {
    pair.encoding = identity(isVertical(source));
    pair.flags |= TCMapPair::kEncodingLoaded;
    // Identity codes are CIDs already, but do not tell the text. For Adobe and Japan1 it comes
    // from Adobe-Japan1-UCS2; the ordering Identity stands for no known characters, so nothing is
    // looked up.
    if (pair.unicode || source.ordering == "Identity") return;
    return setUnicode(pair, loadNamed(catalogue, source.registry + "-" + source.ordering + "-UCS2", false));
  }
  // The catalogue wants the name without its slash. LoadForType0 comes here without a stream only
  // if the name is not empty, so substr(1) stays in range.
  auto parser = source.cmap ? loadEmbedded(catalogue, *source.cmap)
                            : loadNamed(catalogue, std::string_view(source.name.text()).substr(1), true);
  if (!parser) return;
  const std::string unicodeName = parser->GetROSName();
  if (!pair.unicode) {
    // Checked only while the text is still open: after a ToUnicode CMap the collection is not
    // needed.
    if (source.cmap && unicodeName.empty()) throw DEDIRO::CDrvException(kCMapError);
    setUnicode(pair, loadNamed(catalogue, unicodeName, false));
  }
  pair.flags |= TCMapPair::kEncodingLoaded | TCMapPair::kEmbed;
  pair.encoding = std::move(parser);
}

}  // namespace

std::vector<std::unique_ptr<CPDFCMap>> makeCMapStreams(ICMap& source) {
  std::vector<std::unique_ptr<CPDFCMap>> streams;
  for (const DRV_FONT::TCMapProgram& program : source.GetProgramList()) {
    auto cmap = std::make_unique<CPDFCMap>();
    cmap->Write(program.program.data(), std::ssize(program.program));
    cmap->cmapName.Assign(program.cmapName, TPDFName::Form::UTF8);
    cmap->registry.AssignAnsi(program.registry, true);
    cmap->ordering.AssignAnsi(program.ordering, true);
    cmap->supplement = program.supplement;
    cmap->wmode = static_cast<int32_t>(program.wmode);
    // Links the CMap before to this one: of the programs A, B and C, A uses B and B uses C. The
    // pointers stay valid when the vector grows, as only the owners move.
    if (!streams.empty()) streams.back()->useCMap = cmap.get();
    streams.push_back(std::move(cmap));
  }
  return streams;
}

std::shared_ptr<ICMap> CPDFToUnicode::Read(const CMapCatalogue* catalogue) const {
  // Two results are kept because a program that builds upon another can read differently without a
  // catalogue. In a single slot, each kind of caller could displace the result of the other.
  return (catalogue ? withOthers_ : alone_).Get(catalogue, [&] {
    return loaded(std::make_shared<CCMapParser>(), [&](std::shared_ptr<CCMapParser>& parser) {
      parser->Parse(catalogue, Contents(), false, false);
    });
  });
}

void LoadForType0(TCMapPair& pair, const CMapCatalogue& catalogue, const Type0Encoding& source) {
  if (pair.encoding && pair.unicode) return;
  if (source.toUnicode) {
    setUnicode(pair, source.toUnicode->Read(&catalogue));
    // A damaged ToUnicode CMap becomes identity at once, so loadEncoding neither looks for another
    // text CMap nor throws kCMapError.
    if (!pair.unicode) pair.unicode = identity();
  }
  if (source.cmap || !source.name.empty()) loadEncoding(pair, catalogue, source);
  if (!pair.encoding) pair.encoding = identity(isVertical(source));
  if (!pair.unicode) pair.unicode = identity();
}

int32_t CPDFCMap::WriteObject(ObjectWriter& writer) {
  ObjectDict cmap(writer, GetNumber());
  cmap.Name("/Type", "/CMap");
  cmap.Name("/CMapName", cmapName);
  {
    SubDict info = cmap.Dict("/CIDSystemInfo");
    info.Text("/Registry", registry);
    info.Text("/Ordering", ordering);
    info.Int("/Supplement", supplement);
  }
  // Takes the value from the program where that has one, so that the written dictionary agrees
  // with it.
  cmap.Int("/WMode", writingModeOf(*this));
  cmap.Ref("/UseCMap", useCMap);
  // Both forms use the same key, so the name is written only when there is no object.
  if (!useCMap) cmap.Name("/UseCMap", useCMapName);
  return cmap.EndWithStream(*this);
}

std::unique_ptr<TCMapEntry> TCMapEntry::Load(const CMapCatalogue& catalogue, std::string_view name,
                                             bool embed) {
  auto entry = std::make_unique<TCMapEntry>();
  auto encoding = std::make_unique<CCMapParser>();
  throwIfFailed(catalogue.LoadCMapByName(*encoding, name, embed));
  const std::string unicodeName = encoding->GetROSName();
  if (unicodeName.empty()) throw DEDIRO::CDrvException(kNoUnicodeCMap);
  auto unicode = std::make_unique<CCMapParser>();
  const int32_t code = catalogue.LoadCMapByName(*unicode, unicodeName, false);
  // Tells a missing text CMap from a missing CMap of the given name, whose own code is thrown
  // above.
  throwIfFailed(code == kCMapNotFound ? kNoUnicodeCMap : code);

  // Has to come before the move, which leaves the local pointer null.
  entry->programs_ = makeCMapStreams(*encoding);
  entry->encoding = std::move(encoding);
  entry->unicode = std::move(unicode);
  entry->flags = kEncodingLoaded | kUnicodeLoaded | (embed ? kEmbed : 0u);
  return entry;
}

}  // namespace Vidudi
