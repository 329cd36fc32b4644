#include "content/formatted/source_text.h"

#include <algorithm>
#include <span>
#include <utility>

#include "content/formatted/commands.h"
#include "fontdriver/text/bidi.h"
#include "fontdriver/text/cjk.h"
#include "fontdriver/text/unicode.h"
#include "foundation/syntax/scan.h"
#include "foundation/text/chars.h"
#include "public/constants.h"

namespace Vidudi {

using DRV_FONT::IFont;

namespace {

// A part of an 8-bit text that is in one code page.
struct Part {
  std::string_view bytes;
  const IFont* font;
};

// Such text has to be Unicode before it can be broken into lines. Some encodings shift between character
// sets, so that a word cannot be read by itself.
bool isConverted(const IFont* font) { return DRV_FONT::isCJKCodePage(font->GetCodePage()) || font->IsBidi(); }

constexpr char16_t kFirstIdeograph = 0x2E80;
// Chinese characters and kana, with their punctuation and the wide forms of letters. The rarer ones are
// pairs.
constexpr bool isIdeograph(char16_t unit) {
  return (unit >= kFirstIdeograph && unit < 0xA4D0) || (unit >= 0xD840 && unit < 0xD8C0) ||
         (unit >= 0xF900 && unit < 0xFB00) || (unit >= 0xFE30 && unit < 0xFE50) ||
         (unit >= 0xFF00 && unit < 0xFFF0);
}

// Marks that belong to what stands before them: no line begins with one.
constexpr std::u16string_view kClosingMarks = u"、。，．：；！？・％）］｝〉》」』】〕〗〙〛〞〟｠｡､･｣";
// Nor with the rest of a word, a mark of another script, or a hard space.
constexpr std::u16string_view kFollowers =
    u"ーｰ々〻ゝゞヽヾ゛゜ﾞﾟ\u3099\u309Aぁぃぅぇぉっゃゅょゎゕゖァィゥェォッャュョヮヵヶｧｨｩｪｫｬｭｮｯ〜～゠"
    u"!%),.:;?]}\"'”’»›…‥–—°′″℃\u00A0\u202F\u2060\uFEFF";
// No line ends with one of these.
constexpr std::u16string_view kOpeningMarks = u"（［｛〈《「『【〔〖〘〚〝｟｢￥＄￡([{“‘«‹";

constexpr bool isOneOf(std::u16string_view marks, char16_t unit) { return marks.find(unit) != marks.npos; }

// In Chinese and Japanese; other scripts are left to their blanks.
bool isTied(char16_t before, char16_t after) {
  if (!isIdeograph(before) && !isIdeograph(after)) return false;
  return isOneOf(kOpeningMarks, before) || isOneOf(kClosingMarks, after) || isOneOf(kFollowers, after);
}

// A number or a Latin word may begin a line behind a closing mark.
bool mayEndBetween(char16_t before, char16_t after) {
  if (!isIdeograph(before) || isTied(before, after)) return false;
  return isIdeograph(after) || (after < kFirstIdeograph && isOneOf(kClosingMarks, before));
}

char16_t characterOf(const IFont& font, uint8_t code) {
  if (code < 0x80) return code;
  const char16_t character = font.GetEncodingMap()[code];
  return character ? character : u'?';
}

// Some code pages have a currency sign in the place of the backslash. Where it begins a command it is one.
void restoreBackslashes(std::u16string& text, char16_t sign) {
  std::u16string typed = text;
  std::ranges::replace(typed, sign, u'\\');
  for (size_t at = typed.find(u'\\'); at != typed.npos; at = typed.find(u'\\', at)) {
    const FTextToken token = readFTextToken(std::u16string_view(typed).substr(at));
    if (token.kind != FTextToken::kText) text[at] = u'\\';
    if (token.kind == FTextToken::kEscape) text[at + 1] = u'\\';
    at += token.length;
  }
}

std::u16string toUnicode(const Part& part) {
  const int32_t codePage = part.font->GetCodePage();
  if (DRV_FONT::isCJKCodePage(codePage)) {
    std::u16string text = DRV_FONT::ConvertCJKText(codePage, part.bytes);
    const std::u16string backslash = DRV_FONT::ConvertCJKText(codePage, "\\");
    if (!backslash.empty() && backslash != u"\\") restoreBackslashes(text, backslash[0]);
    return text;
  }
  std::u16string text(part.bytes.size(), 0);
  std::ranges::transform(part.bytes, text.begin(),
                         [&](uint8_t code) { return characterOf(*part.font, code); });
  return text;
}

// A backslash may also be the second byte of a character, or the one that makes the next a text.
bool isBackslash(const Part& before) {
  const std::u16string text = toUnicode(before), sign = toUnicode({"\\", before.font});
  return (text.size() - (text.find_last_not_of(sign) + 1)) % 2 != 0;
}

// The font that the command at the start of the text selects; null when it is none of the document's.
const IFont* selectedFont(std::string_view text, const FontList& fonts, size_t& length) {
  constexpr size_t kLongest = 70;
  std::u16string units;
  for (const uint8_t code : text.substr(0, kLongest)) units += code;
  const FTextToken token = readFTextToken(units);
  length = token.length;
  const bool hasHandle = token.kind == FTextToken::kCommand && token.integer >= 0;
  return hasHandle && static_cast<size_t>(token.integer) < fonts.size() ? &fonts[token.integer] : nullptr;
}

std::vector<Part> splitAtCodePages(std::string_view text, const IFont& font, const FontList& fonts) {
  const auto hasCharacters = [](const IFont& each) {
    return each.TakesUnicode() || DRV_FONT::isCJKCodePage(each.GetCodePage());
  };
  std::vector<Part> parts = {{text, &font}};
  if (!hasCharacters(font)) return parts;
  for (size_t at = text.find("\\FT["); at != text.npos; at = text.find("\\FT[", at + 1)) {
    Part& last = parts.back();
    size_t length = 0;
    const IFont* next = selectedFont(text.substr(at), fonts, length);
    if (!next || next->GetCodePage() == last.font->GetCodePage() || !hasCharacters(*next)) continue;
    const size_t begin = static_cast<size_t>(last.bytes.data() - text.data());
    if (!isBackslash({text.substr(begin, at + 1 - begin), last.font})) continue;
    last.bytes = text.substr(begin, at + length - begin);
    parts.push_back({text.substr(at + length), next});
  }
  return parts;
}

}  // namespace

SourceText::SourceText(std::string_view text, const IFont& font, const FontList& fonts, int32_t bidiMode,
                       Commands commands)
    : commands_(commands) {
  const std::vector<Part> parts =
      HasCommands() ? splitAtCodePages(text, font, fonts) : std::vector<Part>{{text, &font}};
  if (std::ranges::any_of(parts, isConverted, &Part::font)) {
    for (const Part& part : parts) ownUnits_ += toUnicode(part);
  } else {
    bytes_ = text;
    ownUnits_.resize(text.size());
    std::ranges::transform(text, ownUnits_.begin(), [](uint8_t code) { return char16_t{code}; });
  }
  units_ = ownUnits_;
  if (std::ranges::any_of(parts, &IFont::IsBidi, &Part::font)) resolveDirections(bidiMode);
}

SourceText::SourceText(std::u16string_view text, const IFont& font, int32_t bidiMode, Commands commands,
                       FallbackFonts fallbacks)
    : units_(text), commands_(commands), fallbacks_(std::move(fallbacks)) {
  const bool showsUnicode = font.TakesUnicode() || !fallbacks_.empty();
  if (font.IsBidi() || (bidiMode != bmNone && showsUnicode)) resolveDirections(bidiMode);
}

// The letters of a command must not count as left-to-right text.
std::u16string SourceText::withCommandsMasked() const {
  constexpr char16_t kWithoutDirection = 0x200D;
  std::u16string text(units_);
  if (!HasCommands()) return text;
  for (size_t at = text.find(u'\\'); at != text.npos; at = text.find(u'\\', at)) {
    const FTextToken token = readFTextToken(units_.substr(at));
    if (token.kind == FTextToken::kCommand) text.replace(at, token.length, token.length, kWithoutDirection);
    at += token.length;
  }
  return text;
}

// Levels are those of whole paragraphs. Brackets are mirrored and directional controls dropped here, so that
// words are measured as they will be seen.
void SourceText::resolveDirections(int32_t bidiMode) {
  baseLevel_ = bidiMode == bmRightToLeft;
  const std::u16string masked = withCommandsMasked();
  const std::vector<uint8_t> levels = DRV_FONT::BidiLevels(masked, baseLevel_);
  std::u16string seen;
  for (size_t i = 0; i < units_.size(); ++i) {
    if (DRV_FONT::isBidiControl(units_[i])) continue;
    const bool isMirrored = levels[i] % 2 != 0 && masked[i] == units_[i];
    seen += isMirrored ? DRV_FONT::mirrorImage(units_[i]) : units_[i];
    levels_.push_back(levels[i]);
  }
  ownUnits_ = std::move(seen);
  units_ = ownUnits_;
  if (std::ranges::all_of(levels_, [](uint8_t level) { return level == 0; })) levels_.clear();
}

DEDIRO::TDualString SourceText::Plain(Span span, const IFont& font) const {
  if (!HasBytes()) return DEDIRO::TDualString(Units(span));
  const bool isLatin = font.IsCIDFont() || font.GetCodePage() == cp1252;
  if (isLatin) return DEDIRO::TDualString(Bytes(span));
  return DEDIRO::TDualString(toUnicode({Bytes(span), &font}));
}

bool SourceText::IsBlank(size_t at) const { return at < units_.size() && DEDIRO::IsWhiteSpace(units_[at]); }

bool SourceText::IsSeen(Span word) const {
  return std::ranges::any_of(Units(word), [](char16_t unit) {
    return !DEDIRO::IsWhiteSpace(unit) && unit != 0x00A0 && unit != 0x3000;
  });
}

size_t SourceText::SkipCommands(size_t at) const {
  while (HasCommands() && at < units_.size() && units_[at] == u'\\') {
    const FTextToken token = readFTextToken(units_.substr(at));
    if (token.kind != FTextToken::kCommand) break;
    at += token.length;
  }
  return at;
}

bool SourceText::HasMultiUnitCodes(const IFont& font) const {
  return HasBytes() && font.IsCIDFont() && (font.GetExtCMap() || !font.IsCIDKeyed());
}

size_t SourceText::CharacterLength(size_t at, const IFont& font) const {
  const size_t rest = units_.size() - at;
  if (!HasMultiUnitCodes(font)) return DRV_FONT::characterLength(units_.substr(at));
  size_t length = units_[at] > 0x80 ? 2 : 1;
  if (const auto* cmaps = font.GetExtCMap()) {
    uint16_t cid = 0;
    length = cmaps->encoding->GetCID(DEDIRO::octetsOf(bytes_).subspan(at, rest), cid);
  }
  return std::clamp<size_t>(length, 1, rest);
}

size_t SourceText::LastBreak(Span part) const {
  for (size_t at = part.end; at > part.begin; --at) {
    if (at < units_.size() && mayEndBetween(units_[LastCharacter({part.begin, at})], units_[at])) return at;
  }
  return part.begin;
}

size_t SourceText::LastCharacter(Span part) const {
  const bool isPair = part.size() > 1 && DRV_FONT::isLowSurrogate(units_[part.end - 1]);
  return part.end - (isPair ? 2 : 1);
}

bool SourceText::IsTied(size_t end, size_t next) const {
  return isTied(units_[LastCharacter({0, end})], units_[next]);
}

double SourceText::Advance(Span span, IFont& font, double size, const DRV_FONT::TextSpacing& spacing) const {
  const double width = HasBytes() ? font.GetTextWidth(Bytes(span), size, spacing)
                                  : fallbacks_.TextWidth(font, Units(span), size, spacing);
  return width + spacing.BehindCharacter();
}

}  // namespace Vidudi
