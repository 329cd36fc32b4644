/*
 * Keeps the table of annotation kinds and looks up rows in it. The type itself is the index, so
 * the rows must follow the values of TAnnotType without a gap. Two checks at compile time hold the
 * table to that, one for the number of rows and one for their order. The rows are constants, so a
 * reference from kindOf stays valid as long as the program runs.
 */
#include "objects/annotation/kinds.h"

#include <iterator>

namespace Vidudi {
namespace {

// clang-format off
constexpr AnnotKind kKinds[] = {
    // type, subtype, drawn from, in PDF/A, dated, opened, and for marks of text which
    {atCaret,      "/Caret",          DrawnFrom::Picture,       InArchive::Forbidden,   false, false},
    {atCircle,     "/Circle",         DrawnFrom::AllProperties, InArchive::WithPicture, false, false},
    {atFileLink,   "/Link",           DrawnFrom::Picture,       InArchive::Forbidden,   false, true},
    {atFreeText,   "/FreeText",       DrawnFrom::AllProperties, InArchive::WithPicture, true,  false},
    {atHighlight,  "/Highlight",      DrawnFrom::Color,         InArchive::WithPicture, true,  false, TextMark::Highlight},
    {atInk,        "/Ink",            DrawnFrom::AllProperties, InArchive::WithPicture, false, false},
    {atLine,       "/Line",           DrawnFrom::AllProperties, InArchive::WithPicture, false, false},
    {atPageLink,   "/Link",           DrawnFrom::Picture,       InArchive::Allowed,     false, true},
    {atPolygon,    "/Polygon",        DrawnFrom::AllProperties, InArchive::Forbidden,   false, false},
    {atPolyLine,   "/PolyLine",       DrawnFrom::AllProperties, InArchive::Forbidden,   false, false},
    {atPopUp,      "/Popup",          DrawnFrom::Picture,       InArchive::Allowed,     false, false},
    {atSquare,     "/Square",         DrawnFrom::AllProperties, InArchive::WithPicture, false, false},
    {atSquiggly,   "/Squiggly",       DrawnFrom::Color,         InArchive::WithPicture, true,  false, TextMark::Squiggly},
    {atStamp,      "/Stamp",          DrawnFrom::Picture,       InArchive::WithPicture, true,  false},
    {atStrikeOut,  "/StrikeOut",      DrawnFrom::Color,         InArchive::WithPicture, true,  false, TextMark::StrikeOut},
    {atText,       "/Text",           DrawnFrom::Color,         InArchive::Allowed,     true,  false},
    {atUnderline,  "/Underline",      DrawnFrom::Color,         InArchive::WithPicture, true,  false, TextMark::Underline},
    {atWebLink,    "/Link",           DrawnFrom::Picture,       InArchive::Allowed,     false, true},
    {atWidget,     "/Widget",         DrawnFrom::Picture,       InArchive::Allowed,     false, false},
    {at3D,         "/3D",             DrawnFrom::Picture,       InArchive::Refused,     false, false},
    {atSoundAnnot, "/Sound",          DrawnFrom::Picture,       InArchive::Forbidden,   false, true},
    {atFileAttach, "/FileAttachment", DrawnFrom::Picture,       InArchive::Forbidden,   true,  true},
    {atRedact,     "/Redact",         DrawnFrom::Picture,       InArchive::Forbidden,   false, false},
    {atWatermark,  "/Watermark",      DrawnFrom::Picture,       InArchive::Forbidden,   false, false},
    {atUnknown,    "",                DrawnFrom::Picture,       InArchive::Forbidden,   false, false},
};
// clang-format on

// The number of constants in each family.
struct Count {
// The list of constants is included with macros that count instead of declare. A family of three
// constants expands to "static constexpr int32_t name = 0 +1 +1 +1;".
#define FAMILY(name, type) static constexpr int32_t name = 0
// The value is ignored: this counts entries, whatever numbers they have.
#define CONSTANT(name, value) +1
// Ends the sum that FAMILY began.
#define END_FAMILY ;
#include "public/constants.inc"
#undef FAMILY
#undef CONSTANT
#undef END_FAMILY
};

// True when each row stands at the index that equals its type. Row 0 must be atCaret and row 4
// atHighlight; swapping two rows makes it false.
constexpr bool standsAtItsType() {
  for (int32_t type = 0; type < std::ssize(kKinds); ++type) {
    if (kKinds[type].type != type) return false;
  }
  return true;
}
// A constant that is added to TAnnotType without a row here stops the build.
static_assert(std::ssize(kKinds) == Count::TAnnotType, "each type of annotation needs a row");
// The count alone would let swapped rows pass, and kindOf would then answer with the traits of
// another kind.
static_assert(standsAtItsType());

}  // namespace

// Negative and too large values get the row of atUnknown, whose subtype is empty, so callers need
// not check the range first.
const AnnotKind& kindOf(int32_t annotType) {
  const bool isKnown = annotType >= 0 && annotType < std::ssize(kKinds);
  return kKinds[isKnown ? annotType : atUnknown];
}

}  // namespace Vidudi
