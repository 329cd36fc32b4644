// Images that stand in the content itself: "BI", their keys, "ID", their data, "EI".
#include <algorithm>
#include <limits>
#include <span>
#include <utility>

#include "content/inline_data.h"
#include "foundation/filters/filters.h"
#include "foundation/syntax/name.h"
#include "foundation/text/chars.h"
#include "interpreter/parser/content_parser.h"
#include "interpreter/parser/repairs.h"
#include "objects/color/color_space_special.h"
#include "objects/core/standard_names.h"

namespace Vidudi {

using namespace DEDIRO;

namespace {

// Names have a short form in inline images.
template <class Value>
struct Named {
  std::string_view name;
  // Empty where a key has no short form; findNamed then compares the full name alone.
  std::string_view abbreviation;
  Value value;
};

// The table is searched from its top and the first entry that fits by either form wins. An unknown
// name gives no value, which is not an error in itself: the callers skip the value, ask the
// resources or throw.
template <class Value, size_t count>
std::optional<Value> findNamed(const Named<Value> (&table)[count], std::string_view name) {
  for (const Named<Value>& entry : table) {
    const bool isShort = !entry.abbreviation.empty() && IsSameName(name, entry.abbreviation);
    if (isShort || IsSameName(name, entry.name)) return entry.value;
  }
  return std::nullopt;
}

// By its full or its short name. Inline images are not encrypted by themselves.
std::optional<uint32_t> findFilter(std::string_view name) {
  // What FindName returns is taken as the filter constant for both lists, so the full and the
  // short names have to stand in the same order.
  for (const std::span<const std::string_view> names :
       {std::span(kFilterNames), std::span(kShortFilterNames)}) {
    const int32_t filter = FindName(names, name);
    // Crypt is a known filter that does nothing here. It becomes dfNone rather than "not found",
    // so that it keeps its place in the list until describe() has paired filters with parameters.
    if (filter >= 0) return filter == dfCrypt ? uint32_t{dfNone} : static_cast<uint32_t>(filter);
  }
  return std::nullopt;
}

// A name that is not in here makes readColorSpace look among the resources of the content.
constexpr Named<int32_t> kSpaces[] = {
    {"/DeviceGray", "/G", esDeviceGray},
    {"/DeviceRGB", "/RGB", esDeviceRGB},
    {"/DeviceCMYK", "/CMYK", esDeviceCMYK},
    {"/Indexed", "/I", esIndexed},
};

// Pointers to members let one loop in readParms store a number under whichever key it stands.
// These keys have no short forms.
constexpr Named<uint32_t TDecodeParms::*> kParmNumbers[] = {
    {"/BitsPerComponent", "", &TDecodeParms::bitsPerComponent},
    {"/Colors", "", &TDecodeParms::colors},
    {"/ColorTransform", "", &TDecodeParms::colorTransform},
    {"/Columns", "", &TDecodeParms::columns},
    {"/DamagedRowsBeforeError", "", &TDecodeParms::damagedRowsBeforeError},
    {"/EarlyChange", "", &TDecodeParms::earlyChange},
    {"/Predictor", "", &TDecodeParms::predictor},
    {"/Rows", "", &TDecodeParms::rows},
};

constexpr Named<bool TDecodeParms::*> kParmFlags[] = {
    {"/BlackIs1", "", &TDecodeParms::blackIs1},
    {"/EncodedByteAlign", "", &TDecodeParms::encodedByteAlign},
    {"/EndOfBlock", "", &TDecodeParms::endOfBlock},
    {"/EndOfLine", "", &TDecodeParms::endOfLine},
};

std::string_view readWord(ContentTokenizer& tokens) { return tokens.Text(tokens.ReadWord()); }
// Anything but the exact word "true" counts as false.
bool readFlag(ContentTokenizer& tokens) { return readWord(tokens) == "true"; }

// If no number comes next, the answer is 0 whatever `least` is, and nothing is consumed. Otherwise
// the number is clamped before the cast, since converting a double that does not fit into an
// int32_t is undefined. With the default bound "-5" gives 0 and "3.7" gives 3.
int32_t readInteger(ContentTokenizer& tokens, double least = 0) {
  if (!startsNumber(tokens.Peek())) return 0;
  return static_cast<int32_t>(std::clamp<double>(tokens.ReadNumber(), least, INT32_MAX));
}

// Expects to stand on "<<", which the Advance steps over. The loop ends at the first token that is
// not a name, and the closing ">>" is not consumed; that does no harm because the caller passes a
// copy of its tokenizer.
TDecodeParms readParms(ContentTokenizer& tokens) {
  TDecodeParms parms;
  tokens.Advance(2);
  for (tokens.SkipSpaceAndComments(); tokens.Peek() == '/'; tokens.SkipSpaceAndComments()) {
    const std::string_view key = readWord(tokens);
    if (const auto number = findNamed(kParmNumbers, key)) {
      // The lower bound of 0 keeps the cast from wrapping: "-1" is stored as 0 and not as
      // 4294967295.
      parms.** number = static_cast<uint32_t>(readInteger(tokens));
    } else if (const auto flag = findNamed(kParmFlags, key)) {
      parms.** flag = readFlag(tokens);
    } else if (key == "/K") {
      // Of these numbers only /K may be negative: for CCITT data a value below zero selects Group
      // 4 coding. So it needs its own lower bound.
      parms.k = readInteger(tokens, INT32_MIN);
    } else {
      // The whole value has to go, or a name that is the value of an unknown key would be read as
      // the next key.
      tokens.SkipValue();
    }
  }
  return parms;
}

}  // namespace

// Reads one image, and owns it and its colour space for the time of the event. Throws CDrvException.
class CContentParser::InlineImageReader {
 public:
  // tokens_ is a reference to the tokenizer of the parser, so whatever is read here moves the
  // parser on as well.
  explicit InlineImageReader(CContentParser& parser) : parser_(parser), tokens_(parser.tokens_) {
    image_.isDictionary = true;
    // An image without a colour space is read as gray. The pointer leads to a member, so the
    // reader has to live as long as the image is in use.
    image_.colorSpace = &gray_;
  }

  // The order matters. The keys may come in any order, so filters and parameters are paired only
  // once all of them are read, and takeData needs the size, the filters and the colour space that
  // describe() has settled.
  CPDFImage& Read() {
    readKeys();
    describe();
    takeData();
    return image_;
  }

 private:
  using KeyReader = void (InlineImageReader::*)();

  // Goes from key to key until an "I" stands where a key should. Bytes that start neither are
  // stepped over one at a time, which also disposes of the "]" that the readers of arrays leave
  // behind.
  void readKeys() {
    // "/I" means Interpolate as a key but Indexed as a colour space, so the two tables must stay
    // apart.
    static constexpr Named<KeyReader> kKeys[] = {
        {"/BitsPerComponent", "/BPC", &InlineImageReader::readDepth},
        {"/BitsPerSample", "", &InlineImageReader::readDepth},
        {"/ColorSpace", "/CS", &InlineImageReader::readColorSpace},
        {"/Decode", "/D", &InlineImageReader::readDecode},
        {"/DecodeParms", "/DP", &InlineImageReader::noteDecodeParms},
        {"/Filter", "/F", &InlineImageReader::readFilters},
        {"/Height", "/H", &InlineImageReader::readHeight},
        {"/ImageMask", "/IM", &InlineImageReader::readMaskFlag},
        {"/Intent", "", &InlineImageReader::readIntent},
        {"/Interpolate", "/I", &InlineImageReader::readInterpolate},
        {"/Width", "/W", &InlineImageReader::readWidth},
    };
    for (tokens_.SkipSpaceAndComments(); tokens_.Peek() != 'I'; tokens_.SkipSpaceAndComments()) {
      // Keys that break off before "ID" end here, as no "I" would ever come to end the loop.
      if (tokens_.AtEnd()) throw CDrvException(kImageReadError);
      if (tokens_.Peek() != '/') {
        tokens_.Advance(1);
        continue;
      }
      // Kept for takeOutKey, which has to blot out the key along with its value.
      keyStart_ = tokens_.Offset();
      if (const auto reader = findNamed(kKeys, readWord(tokens_))) {
        (this->**reader)();
      } else {
        tokens_.SkipValue();
      }
    }
    if (tokens_.Peek(1) != 'D') throw CDrvException(kInvalidOperators);
    tokens_.Advance(2);
    // The first filter is the one the bytes in the stream are encoded with, so it is the one that
    // spaceBeforeData is given.
    const uint32_t filter = image_.filters.empty() ? uint32_t{dfNone} : image_.filters.front().filter;
    tokens_.Advance(spaceBeforeData(tokens_.Rest(), filter));
  }

  // Unlike a size, a depth that does not start with a digit is an error. The rest is forced into 1
  // to 255: "0" becomes 1 and "300" becomes 255.
  void readDepth() {
    if (!IsDigit(tokens_.Peek())) throw CDrvException(kInvalidOperators);
    bits_ = static_cast<uint16_t>(std::clamp(readInteger(tokens_), 1, UINT8_MAX));
  }
  void readWidth() { width_ = readSize(); }
  void readHeight() { height_ = readSize(); }
  void readMaskFlag() { isMask_ = readFlag(tokens_); }

  void readIntent() {
    const std::optional<int32_t> intent = findIntent(readWord(tokens_));
    image_.intent = intent.value_or(riNone);
    if (intent) return;
    // The key vanishes from the stream and the adaptor hears nothing of it. Without the flag the
    // adaptor gets the empty intent, and a failure it returns is thrown.
    if (parser_.flags_ & cpCommentBadIntents) return takeOutKey();
    throwIfFailed(parser_.adaptor_.SetRenderingIntent(intent));
  }

  // The fraction goes before the number is read, because taking it out changes the text under the
  // tokenizer. The size is the same either way, as readInteger cuts "120.7" to 120; only the
  // stream differs.
  int32_t readSize() {
    if (parser_.flags_ & cpMendSyntax) takeOutFraction();
    return readInteger(tokens_);
  }

  // Some readers refuse a size that has one.
  void takeOutFraction() {
    // The range counts from the start of the stream but Peek from the current position, hence the
    // subtractions. For "612.50" at offset 100 the start moves to 103, where the point is, and the
    // end to 106.
    ByteRange fraction = {tokens_.Offset()};
    while (IsDigit(tokens_.Peek(fraction.start - tokens_.Offset()))) ++fraction.start;
    if (tokens_.Peek(fraction.start - tokens_.Offset()) == '.') {
      fraction.end = fraction.start + 1;
      while (IsDigit(tokens_.Peek(fraction.end - tokens_.Offset()))) ++fraction.end;
      overwrite(parser_.stream_, fraction, "");
      // The stream was changed under the tokenizer, so its buffer has to be renewed before more is
      // read.
      parser_.refreshBuffer();
    }
  }

  // The value is read first even if it is to be thrown away, since takeOutKey covers everything up
  // to the current position.
  void readInterpolate() {
    image_.interpolate = readFlag(tokens_);
    if (!(parser_.flags_ & cpCommentInterpolate)) return;
    image_.interpolate = false;
    takeOutKey();
  }

  // With its value, which has been read.
  void takeOutKey() {
    commentOut(parser_.stream_, {keyStart_, tokens_.Offset()});
    parser_.refreshBuffer();
  }

  void readDecode() {
    // A second /Decode replaces the first instead of adding to it.
    image_.decode.clear();
    tokens_.Accept('[');
    while (startsNumber(tokens_.Peek())) image_.decode.push_back(narrowOperand(tokens_.ReadNumber()));
  }

  // An empty or any other kind, Indexed included, gives null. That is why an indexed space cannot
  // have another indexed one as its base.
  IPDFColorSpace* deviceSpace(std::optional<int32_t> kind) {
    if (kind == esDeviceGray) return &gray_;
    if (kind == esDeviceRGB) return &rgb_;
    return kind == esDeviceCMYK ? &cmyk_ : nullptr;
  }

  void readColorSpace() {
    tokens_.Accept('[');
    const std::string_view name = readWord(tokens_);
    const std::optional<int32_t> kind = findNamed(kSpaces, name);
    if (kind == esIndexed) return readIndexedSpace();
    // A resource that is missing and one that is no colour space both end as null, and are refused
    // below.
    image_.colorSpace =
        kind ? deviceSpace(kind)
             : dynamic_cast<IPDFColorSpace*>(parser_.findResource({ResourceKind::ColorSpace}, name));
    if (!image_.colorSpace) throw CDrvException(kBadInlineColorSpace);
  }

  void readIndexedSpace() {
    // Made anew for each such key; the image gets a pointer to it only once the lookup table has
    // been accepted.
    CIndexedColorSpace& indexed = indexed_.emplace();
    IPDFColorSpace* base = deviceSpace(findNamed(kSpaces, readWord(tokens_)));
    // The base has to be one of the three device spaces, and the highest index has to follow it
    // directly.
    if (!base || !IsDigit(tokens_.Peek()) || indexed.SetBase(base) < 0) {
      throw CDrvException(kBadInlineColorSpace);
    }
    indexed.hival = readInteger(tokens_);
    if (indexed.hival > UINT8_MAX || (tokens_.Peek() != '(' && tokens_.Peek() != '<')) {
      throw CDrvException(kBadInlineColorSpace);
    }
    std::string colors;
    tokens_.ReadString(colors);
    // There is one entry for each index from 0 to hival: with hival 3 over RGB that is 4 * 3 = 12
    // bytes. A string that is too short is filled up with zeros, a longer one is cut off.
    colors.resize(static_cast<size_t>(indexed.hival + 1) * base->GetNumComponents());
    const int32_t code = indexed.SetLookup(octetsOf(colors));
    if (code < 0) throw CDrvException(code);
    image_.colorSpace = &indexed;
  }

  void readFilters() {
    constexpr size_t kMostFilters = 8;
    const bool isArray = tokens_.Accept('[');
    while (tokens_.Peek() == '/') {
      const std::optional<uint32_t> filter = findFilter(readWord(tokens_));
      // The limit is tested before the filter is added, so eight are accepted and the ninth
      // throws, just as an unknown name does.
      if (!filter || image_.filters.size() == kMostFilters) throw CDrvException(kUnknownImageFilter);
      image_.filters.push_back({*filter});
      // Without an array the next name is already the next key of the image, not another filter.
      if (!isArray) return;
    }
  }

  // The parameters may stand in front of their filters.
  void noteDecodeParms() {
    // Only the place is noted; readDecodeParms comes back to it when the filters are known.
    parmsPlace_ = tokens_.Offset();
    tokens_.SkipValue();
  }

  void readDecodeParms() {
    // By now the parser stands at the data of the image. A copy goes back to the parameters, so
    // that this position is not lost.
    ContentTokenizer values = tokens_;
    values.MoveTo(*parmsPlace_);
    const bool isArray = values.Accept('[');
    // Filters and parameters are walked side by side. An array entry that is no dictionary, such
    // as null, leaves its filter without parameters but still uses up a place.
    for (TFilterEntry& entry : image_.filters) {
      if (entry.filter == dfJBIG2Decode) throw CDrvException(kUnknownConstant);
      // Yet another copy, because readParms stops inside the dictionary while SkipValue below has
      // to start in front of it.
      if (ContentTokenizer parms = values; parms.Peek() == '<') entry.parms = readParms(parms);
      // The ASCII filters take no parameters. So a dictionary outside an array is not used up by
      // them and is offered to the next filter too: with [/A85 /Fl] it reaches /Fl.
      if (!isArray && (entry.filter == dfASCII85Decode || entry.filter == dfASCIIHexDecode)) continue;
      values.SkipValue();
      if (!isArray || values.Peek() == ']') return;
    }
  }

  void describe() {
    // A size that was not given is still 0 and is refused here as well.
    if (width_ == 0 || height_ == 0) throw CDrvException(kImageReadError);
    if (parmsPlace_) readDecodeParms();
    // Only after the pairing, or the parameters in an array would slip to the wrong filter. From
    // here on an empty list means raw data, which takeData relies on.
    std::erase_if(image_.filters, [](const TFilterEntry& entry) { return entry.filter == dfNone; });
    image_.hasTransparentColor = isMask_;
    image_.SetImageSize(static_cast<uint32_t>(width_), static_cast<uint32_t>(height_), bits_);
    // A mask has no colour space, even if its keys name one. The null pointer also makes
    // bitsPerPixel count a single component.
    if (image_.hasTransparentColor) image_.colorSpace = nullptr;
  }

  // RGB with 8 bits gives 24; a mask with the depth left at 1 gives 1.
  uint64_t bitsPerPixel() const {
    return bits_ * (image_.colorSpace ? uint64_t{image_.colorSpace->GetNumComponents()} : 1);
  }

  // The data stays encoded: most adaptors never look at it.
  void takeData() {
    const std::span<const uint8_t> rest = tokens_.Rest();
    InlineImage image = {{}, width_, height_, bitsPerPixel()};
    const bool isRaw = image_.filters.empty();
    if (!isRaw) image.filter = image_.filters.front();
    // Find gets default parameters where the image has none.
    if (!image.filter.parms) image.filter.parms.emplace();
    // Raw data has a known length, and something must be left behind it for the "EI".
    if (isRaw && image.RawLength() >= rest.size()) throw CDrvException(kImageReadError);
    const size_t end = parser_.imageEnds_.Find(rest, image);
    // Raw data ends at its computed length, or earlier if the end was found before it. Encoded
    // data reaches up to the end that was found, so its gap is empty.
    const size_t length = isRaw ? std::min(end, static_cast<size_t>(image.RawLength())) : end;
    image_.encoded.AttachBuffer(Bytes(rest.first(length)));

    const ByteRange gap = {tokens_.Offset() + length, tokens_.Offset() + end};
    // The gap ends where "EI" begins; the two bytes of that are stepped over here.
    tokens_.MoveTo(gap.end + 2);
    // Nothing but plain space may be overwritten: if other bytes stand between the data and "EI",
    // the stream stays as it is.
    const bool isMended = parser_.flags_ & cpMendSyntax && isRaw &&
                          std::ranges::all_of(rest.subspan(length, gap.size()), isPlainSpace);
    // No refresh is needed here, since readOperator renews the buffer when the operator is done.
    if (isMended) overwrite(parser_.stream_, gap, "", '\n');
  }

  CContentParser& parser_;
  ContentTokenizer& tokens_;
  // image_ points to one of these spaces. They are declared in front of it and so are destroyed
  // after it.
  CGrayColorSpace gray_;
  CRGBColorSpace rgb_;
  CCMYKColorSpace cmyk_;
  std::optional<CIndexedColorSpace> indexed_;
  CPDFImage image_;
  int32_t width_ = 0;
  int32_t height_ = 0;
  uint16_t bits_ = 1;
  bool isMask_ = false;
  size_t keyStart_ = 0;
  std::optional<size_t> parmsPlace_;
};

int32_t CContentParser::readInlineImage() {
  // The image lives only until InsertImage returns; an adaptor that needs it for longer must not
  // hold on to the reference.
  InlineImageReader reader(*this);
  return adaptor_.InsertImage(reader.Read(), ImageOrigin::Inline);
}

}  // namespace Vidudi
