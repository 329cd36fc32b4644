// What a content draws by name and is content itself: forms, the cells of patterns, the glyphs of Type 3
// fonts.
#include <algorithm>
#include <cmath>
#include <utility>

#include "interpreter/parser/content_parser.h"
#include "objects/image/placed_image.h"
#include "pdffonts/imported/type3_font.h"

namespace Vidudi {

using namespace DEDIRO;

namespace {

// Guards the call stack: each level of content runs a parser of its own inside the one above.
constexpr uint32_t kDeepestNesting = 64;
// A few forms that each draw the next one several times would be read for ever. So all the reading is held in
// proportion to the bytes that there are. Large ones are not drawn that often.
constexpr uint64_t kBytesForFree = 16 << 20;
constexpr uint64_t kMostRepetitions = 1000;
constexpr uint64_t kLargeForms = 1 << 30, kRepetitionsOfLarge = 4;
// Added for every entry, so that even empty streams use up the allowance when they are drawn again
// and again.
constexpr uint64_t kCostOfEntering = 64;

constexpr float kWidthTolerance = 5;  // up to here the width of a glyph corrects that of its font

}  // namespace

int32_t CContentParser::drawObject() {
  const std::string_view name = takeName();
  if (name.empty()) return kInvalidOperators;
  CBaseResource* object =
      findResource({ResourceKind::Image, ResourceKind::Template, ResourceKind::PostScript}, name);
  if (!object) return kResourceNotFound;
  // A placed image is a wrapper; it is opened first so that the test below finds the image inside.
  if (auto* placed = dynamic_cast<PlacedImage*>(object)) object = &placed->image;
  if (auto* image = dynamic_cast<CPDFImage*>(object))
    return adaptor_.InsertImage(*image, ImageOrigin::Resource);
  // PostScript is looked up so that its name is found, but it is then passed over without an
  // error.
  if (object->GetResType() != ResourceKind::Template) return 0;
  return drawForm(adaptor_.ChooseContent(dynamic_cast<CPDFPage&>(*object), resources_));
}

int32_t CContentParser::drawForm(CPDFPage& form) {
  // A form that is being read further up would draw itself without end. It is left out and counts
  // as a success.
  if (isOpen(form.content)) return 0;
  CBaseAdaptor::StateBracket bracket(adaptor_);
  // The matrix of the form applies first, then the one in force where it is drawn.
  bracket.State().ctm = form.matrix * bracket.State().ctm;
  // EndTemplate is called only after an answer of 0. kSkipContent leaves the form out without an
  // error; any other answer ends the reading.
  if (const int32_t answer = adaptor_.BeginTemplate(form); answer != 0) {
    return answer == kSkipContent ? 0 : answer;
  }
  const int32_t result = runObject(form);
  const int32_t ending = adaptor_.EndTemplate();
  // EndTemplate has been called even if the content failed, but the error of the content is the
  // one reported.
  return result != 0 ? result : ending;
}

// The name may lead to a pattern or directly to a shading. A shading is drawn at once, a shading
// pattern goes to the adaptor as a colour, and a pattern with content has its cell run.
int32_t CContentParser::applyPatternColor(Paint paint) {
  CBaseResource* color = findResource({ResourceKind::Pattern, ResourceKind::Shading}, takeName());
  auto* pattern = dynamic_cast<CPDFPattern*>(color);
  auto* shading = dynamic_cast<CPDFShading*>(color);
  if (!pattern && !shading) return kResourceNotFound;
  // Numbers in front of the name are the colour for a pattern that has none itself. Without them
  // the components of an earlier colour must not linger.
  if (operandCount_ == 0) {
    adaptor_.Color(paint).SetComponents({});
  } else if (const int32_t result = setColor(paint); result != 0) {
    return result;
  }
  if (shading) return adaptor_.DrawShading(*shading);
  if (pattern->patternType == ptShadingPattern) return adaptor_.ApplyPattern(*pattern, paint);
  return runPatternCell(dynamic_cast<CPDFPattern&>(adaptor_.ChooseContent(*pattern, resources_)), paint);
}

int32_t CContentParser::runPatternCell(CPDFPattern& pattern, Paint paint) {
  if (isOpen(pattern.content)) return 0;
  if (const int32_t answer = adaptor_.BeginPattern(pattern, paint); answer != 0) {
    return answer == kSkipContent ? 0 : answer;
  }
  CBaseAdaptor::StateBracket bracket(adaptor_);
  // A cell takes nothing over from where it is used, but for the colour of one that has none.
  const PaintColor color = pattern.patternType == ptUnColored ? adaptor_.Color(paint) : PaintColor();
  // The whole state is replaced. The matrix is that of the pattern alone, not multiplied with the
  // current one, and only the clip stays. An uncoloured cell fills and strokes with the same
  // colour, which was copied before this line overwrites the state.
  bracket.State() = {.ctm = pattern.matrix, .clip = bracket.State().clip, .fill = color, .stroke = color};
  const int32_t result = runObject(pattern);
  const int32_t ending = adaptor_.EndPattern();
  return result != 0 ? result : ending;
}

// The glyphs are not put into their places: those who ask for them care about what they paint with.
int32_t CContentParser::showType3Text(CPDFType3& font) {
  // Every byte is one character code. The first glyph that fails ends the text.
  for (const char code : textBytes_) {
    if (const int32_t result = showGlyph(font, static_cast<uint8_t>(code)); result != 0) return result;
  }
  return 0;
}

int32_t CContentParser::showGlyph(CPDFType3& font, uint8_t code) {
  const bool checksWidths = flags_ & cpCheckType3Widths;
  CStream* procedure = font.FindGlyphProcedure(code);
  // A code without a glyph is an error only while widths are being checked; otherwise it paints
  // nothing.
  if (!procedure) return checksWidths ? kMissingGlyph : 0;
  if (isOpen(*procedure)) return 0;

  CBaseAdaptor::StateBracket bracket(adaptor_);
  if (const int32_t result = adaptor_.MulMatrix(font.GetGlyphs().fontMatrix); result != 0) return result;
  // Glyphs use the resources of their font if it has any, and else those of the content that shows
  // the text.
  PageResources& resources = font.GetGlyphs().haveResources && font.HasResources() ? font : resources_;
  // The missing object marks the content as a glyph. The function passed along gets the width that
  // the glyph declares, once its content has been read without error.
  return runNested({*procedure, nullptr, resources}, [&](float declared) {
    const float listed = font.GetCharWidth(code);
    if (!checksWidths || declared == listed) return 0;
    // A listed width of 500 is corrected to a declared 503, but 506 is an error. A shared glyph is
    // not corrected, and SetCharWidth is reached only when both other tests have passed.
    const bool isCorrected = !font.IsGlyphShared(code) && std::abs(declared - listed) <= kWidthTolerance &&
                             font.SetCharWidth(code, declared);
    return isCorrected ? 0 : kInconsistentWidths;
  });
}

int32_t CContentParser::runObject(CPDFPage& object) {
  // Only negative codes are failures here, unlike in most calls around it, where anything but 0
  // is.
  if (const int32_t code = object.LoadContent(); code < 0) return code;
  CPDFPage* holder = findResourcesInForce(object);
  return runNested({object.content, &object, holder ? *holder : resources_});
}

int32_t CContentParser::runNested(const NestedContent& content,
                                  const std::function<int32_t(float)>& checkWidth) {
  if (const int32_t answer = adaptor_.BeginNested(content); answer != 0) {
    return answer == kSkipContent ? 0 : answer;
  }
  Nesting& nesting = *nesting_;
  const size_t size = content.stream.Contents().size();
  // A stream adds to ownBytes the first time it is met, but to readBytes at every entry. The gap
  // between the two is what repetition costs.
  if (nesting.seen.insert(&content.stream).second) nesting.ownBytes += size;
  nesting.readBytes += size + kCostOfEntering;
  // With 1,000 own bytes the allowance is 16,777,216 + 1,000,000. Beyond roughly a megabyte of own
  // bytes the second term becomes the smaller one, and each further byte adds only 4 instead of
  // 1000.
  const uint64_t allowed = kBytesForFree + std::min(kMostRepetitions * nesting.ownBytes,
                                                    kLargeForms + kRepetitionsOfLarge * nesting.ownBytes);
  if (depth_ == kDeepestNesting || nesting.readBytes > allowed) return kInvalidOperators;

  CContentParser parser(content, *this);
  if (const int32_t result = parser.Parse(); result != 0) return result;
  if (const int32_t result = checkWidth ? checkWidth(parser.glyphWidth_) : 0; result != 0) return result;
  // Compared by address: what the inner content used counts for this one only if both work with
  // the very same resources.
  if (&content.resources == &resources_) usedResources_ |= parser.usedResources_;
  // Reached only on success; after an error EndNested is not called.
  return adaptor_.EndNested(content, parser.usedResources_);
}

bool CContentParser::isOpen(const CStream& stream) const {
  for (const CContentParser* parser = this; parser; parser = parser->parent_) {
    // The assignment is meant: it records the loop for the whole nesting and returns true. Streams
    // are compared by address, from this parser up through its parents.
    if (&parser->stream_ == &stream) return nesting_->hasLoop = true;
  }
  return false;
}

}  // namespace Vidudi
