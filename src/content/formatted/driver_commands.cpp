// What the commands of formatted text do.
#include <algorithm>
#include <string>
#include <utility>

#include "content/fonts/select.h"
#include "content/formatted/driver.h"
#include "content/formatted/state.h"
#include "document/state/navigation.h"
#include "foundation/text/encoding.h"

namespace Vidudi {
namespace {

constexpr std::string_view kBulletFont = "Wingdings-Regular";

// The code of a dot in a text font, or a hyphen where font or code page has none.
char textBullet(const DRV_FONT::IFont& font) {
  constexpr char16_t kDot = 0x2022;
  constexpr uint8_t kWindowsCode = 0x95;  // which Unicode fonts take for 8-bit text too
  // A code page qualifies only if it maps 0x95 to the dot itself. The font must have the character
  // as well, or the bullet becomes "-".
  const bool hasCode = font.GetCodePage() == cpUnicode || font.GetEncodingMap()[kWindowsCode] == kDot;
  return hasCode && font.HasCharacter(kDot) ? static_cast<char>(kWindowsCode) : '-';
}

// The colour space stays; a pattern ends.
void setFillColor(TGraphicState& state, uint32_t packed) {
  TColorValue& color = state.fillColor;
  // `packed` has room for four components of eight bits; a colour with more of them keeps both its
  // values and its pattern.
  if (color.count > 4) return;
  state.fillPattern = {};
  if (color.count == 1) {
    color.components[0] = static_cast<uint8_t>(std::min(packed, 255u));
    return;
  }
  for (uint32_t i = 0; i < color.count; ++i) {
    // Three components are read from the lowest byte up, so 255 gives 255, 0, 0. Otherwise the
    // highest byte comes first: 0xFF000000 gives 255, 0, 0, 0 for four components.
    color.components[i] = static_cast<uint8_t>(packed >> (color.count == 3 ? 8 * i : 24 - 8 * i));
  }
}

template <typename Name>
int32_t setFontByPostScriptName(Context& context, Name name, const FontOptions& options) {
  // The mode belongs to the context, so it is put back whether the font was found or not; later
  // searches would otherwise run in this mode.
  const int32_t mode = std::exchange(context.fonts.selMode, smPostScriptName);
  const int32_t code = codeOf([&] { return setFont(context, name, options); });
  context.fonts.selMode = mode;
  return code;
}

}  // namespace

void FTextDriver::runCommand(const FTextToken& token, size_t at) {
  // For \BM[title] at 10 the length is 10 and the argument runs from 14 to 19, without the
  // brackets. Commands that end in "#" have no argument and must not use it.
  const Span argument{at + FTextToken::kNameLength, at + token.length - 1};
  // Set before the switch because FTextPageBreak passes it on to the callback.
  afterNewPage_ = token.command == FTextCommand::NewPage;
  switch (token.command) {
    case FTextCommand::Align:
      if (token.integer != layout_.GetAlignment()) finishLine();
      layout_.SetAlignment(token.integer);
      return;
    case FTextCommand::ListItem:
      return startListItem(token);
    case FTextCommand::EndList:
      if (!layout_.IsInList()) return;
      finishLine();
      return layout_.PopIndent();
    case FTextCommand::Bookmark:
      if (writer_) layout_.AddBookmark(text_.Plain(argument, *state_.font), at);
      return;
    case FTextCommand::NewPage:
      FTextPageBreak();
      break;
    case FTextCommand::Decorate:  // at the very start of the text it switches on, whatever the font has
      // Exclusive or toggles each bit by itself: both bits, met while only underline is on, leave
      // only strike-out on.
      layout_.SetDecorations((at == 0 ? 0 : layout_.GetDecorations()) ^ static_cast<uint32_t>(token.integer));
      break;
    case FTextCommand::TabLength:
      context_.settings.tabLength = token.integer;
      measureTab();
      break;
    case FTextCommand::Leading:
      state_.leading = static_cast<float>(token.number);
      break;
    case FTextCommand::CharacterSpacing:
      state_.spacing.character = static_cast<float>(token.number);
      break;
    case FTextCommand::TextRise:
      state_.textRise = static_cast<float>(token.number);
      break;
    case FTextCommand::TextScaling:
      state_.spacing.scaling = static_cast<float>(token.number);
      break;
    case FTextCommand::FillColor:
      setFillColor(state_, static_cast<uint32_t>(token.integer));
      break;
    case FTextCommand::Font:
      selectFont(token, argument);
      break;
    case FTextCommand::FontSize:
      setFontSize(token.number);
      break;
  }
  // With pending_ set, the next flushWord hands over even an empty word, so a space right behind
  // the command reaches the layout as a gap and not through AdvanceSpace.
  pending_ = true;
  layout_.Restyle();
}

void FTextDriver::setFontSize(double size) {
  state_.fontSize = size;
  layout_.FitFontSize(size);
  layout_.Restyle();
  // The size replaces the leading, so the order counts: \LD[14]\FS[12] ends with a leading of 12,
  // \FS[12]\LD[14] with 14.
  state_.leading = static_cast<float>(size);
}

// A step that fails is reported under its own name, and the text goes on without it.
bool FTextDriver::goesOnAfter(int32_t code, const char* operation, std::string_view font) {
  if (code >= 0) return true;
  if (isFatal(code)) throw DEDIRO::CDrvException(code);
  const char* outer = std::exchange(context_.operation, operation);
  context_.Warn(code, font);
  context_.operation = outer;
  return false;
}

void FTextDriver::selectFont(const FTextToken& token, Span name) {
  if (token.integer >= 0) {
    goesOnAfter(changeFont(context_, static_cast<uint32_t>(token.integer)), "ChangeFont");
    return;
  }
  const DRV_FONT::IFont& font = *state_.font;
  const FontOptions options{
      .size = state_.fontSize, .embed = font.IsEmbedded(), .codePage = font.GetCodePage()};
  if (text_.HasBytes()) {
    const std::string_view bytes = text_.Bytes(name);
    goesOnAfter(setFontByPostScriptName(context_, bytes, options), "SetFont", bytes);
  } else {
    const std::u16string_view units = text_.Units(name);
    goesOnAfter(setFontByPostScriptName(context_, units, options), "SetFont", DEDIRO::UnicodeToUTF8(units));
  }
}

// Makes the font of the bullet the active one and returns its text.
std::string FTextDriver::selectBullet(int32_t character) {
  // 1003 becomes "3." in the font of the text; only the spacing is reset, until startListItem puts
  // the style back.
  if (character >= FTextToken::kFirstListNumber) {
    state_.spacing = {};
    return std::to_string(character - FTextToken::kFirstListNumber) + ".";
  }
  const double size = state_.fontSize;
  if (DRV_FONT::IFont* font = context_.doc.formattedText->listFont) {
    const FontOptions options{.style = font->GetFileStyle(), .size = size, .embed = font->IsEmbedded()};
    DEDIRO::throwIfFailed(activateFont(context_, *font, options));
    return {static_cast<char>(character)};
  }
  // Once the search has failed it is not repeated, so a text with many items warns once.
  if (!lacksBulletFont_) {
    const FontOptions options{.size = size, .embed = true, .codePage = cpSymbol};
    lacksBulletFont_ =
        !goesOnAfter(setFontByPostScriptName(context_, kBulletFont, options), "SetFont", kBulletFont);
  }
  // In a text font the code of the usual bullet is a letter.
  const bool isReplaced = lacksBulletFont_ && character == FTextToken::kDefaultBullet;
  return {isReplaced ? textBullet(*state_.font) : static_cast<char>(character)};
}

void FTextDriver::startListItem(const FTextToken& token) {
  finishLine();
  // A full page is left before the bullet is added, so that the bullet and its text begin
  // together. When measuring, this may end the run.
  breakIfFull();
  if (done_) return;
  // Has to be taken before selectBullet, which changes font and spacing.
  const TextStyle textStyle = TextStyle::Of(state_, 0);
  std::string bullet = selectBullet(token.integer);
  // Measured and added while the style of the bullet is still active; ApplyTo then returns to that
  // of the text.
  const double width = state_.font->GetTextWidth(bullet, state_.fontSize, state_.spacing);
  layout_.AddBullet(token.number, std::move(bullet));
  textStyle.ApplyTo(state_);
  // With \LI[10,159,5] and a bullet 6 wide, the indent is 21.
  goesOnAfter(layout_.PushIndent(token.number + width + token.distance), context_.operation);
}

// Those that lead to the open page.
void FTextDriver::AddFTextBookmarks() {
  // FTextPageBreak calls this before the page changes, so the open page is still the one the
  // bookmarks stand on. Inside the loop writer_ is not null, since runCommand adds bookmarks only
  // when there is a writer.
  for (CTextFormatter::Bookmark& placed : layout_.TakeBookmarks()) {
    const CPDFPage* page = context_.doc.canvas->GetPage();
    // Without a page, as in a template, the bookmark has no target and is dropped.
    if (!page) continue;
    const DEDIRO::Point place = writer_->GetPageMatrix().apply(0, placed.top);
    TBookmark& bookmark = context_.doc.navigation->outlines.Add();
    bookmark.title = std::move(placed.title);
    bookmark.dest.page = page->index;
    bookmark.dest.values[0] = place.x;
    bookmark.dest.values[1] = place.y;
  }
}

}  // namespace Vidudi
