// What a file calls the values of some constants, in their order. Writers and readers use the same lists.
#pragma once

#include <cstdint>
#include <string_view>

#include "public/constants.h"

namespace Vidudi {

// From riAbsoluteColorimetric on.
inline constexpr std::string_view kRenderingIntents[] = {"/AbsoluteColorimetric", "/Perceptual",
                                                         "/RelativeColorimetric", "/Saturation"};

// From bmNormal on.
inline constexpr std::string_view kBlendModes[] = {"/Normal",  "/Color",      "/ColorBurn",  "/ColorDodge",
                                                   "/Darken",  "/Difference", "/Exclusion",  "/HardLight",
                                                   "/Hue",     "/Lighten",    "/Luminosity", "/Multiply",
                                                   "/Overlay", "/Saturation", "/Screen",     "/SoftLight"};

// From plSinglePage on.
inline constexpr std::string_view kPageLayouts[] = {"/SinglePage",     "/OneColumn",   "/TwoColumnLeft",
                                                    "/TwoColumnRight", "/TwoPageLeft", "/TwoPageRight"};

// From pmUseNone on.
inline constexpr std::string_view kPageModes[] = {"/UseNone",    "/UseOutlines", "/UseThumbs",
                                                  "/FullScreen", "/UseOC",       "/UseAttachments"};

// From dpmNone on.
inline constexpr std::string_view kDuplexModes[] = {"", "/Simplex", "/DuplexFlipShortEdge",
                                                    "/DuplexFlipLongEdge"};

// What a file calls flags of TViewPrefAddVal.
struct NamedPreference {
  uint32_t flag;
  std::string_view name;
};
inline constexpr NamedPreference kNonFullScreenModes[] = {{avNonFullScrUseNone, "/UseNone"},
                                                          {avNonFullScrUseOutlines, "/UseOutlines"},
                                                          {avNonFullScrUseThumbs, "/UseThumbs"},
                                                          {avNonFullScrUseOC, "/UseOC"}};
inline constexpr NamedPreference kPageBoxes[] = {{avViewPrintArtBox, "/ArtBox"},
                                                 {avViewPrintBleedBox, "/BleedBox"},
                                                 {avViewPrintCropBox, "/CropBox"},
                                                 {avViewPrintMediaBox, "/MediaBox"},
                                                 {avViewPrintTrimBox, "/TrimBox"}};

// From plfDecimalArabic on; plfNone has no name.
inline constexpr std::string_view kPageLabelStyles[] = {"/D", "/R", "/r", "/A", "/a"};

inline constexpr std::string_view kTabOrders[] = {"/R", "/C", "/S"};

// The keys of events, from oeOnMouseUp and from oeOnBeforeClosing on.
inline constexpr std::string_view kFieldEvents[] = {"/U", "/E", "/X", "/D",  "/Fo", "/Bl", "/K",
                                                    "/F", "/C", "/V", "/PV", "/PI", "/PO", "/PC"};
inline constexpr std::string_view kDocumentEvents[] = {"/WC", "/WS", "/DS", "/WP", "/DP"};

// By destination type, from dtXY_Zoom on: what a file calls it, and what its numbers are: x, y or the zoom.
struct DestinationKind {
  std::string_view name;
  std::string_view axes;
};
inline constexpr DestinationKind kDestinationKinds[] = {{"/XYZ", "xyz"}, {"/Fit", ""},      {"/FitH", "y"},
                                                        {"/FitV", "x"},  {"/FitR", "xyxy"}, {"/FitB", ""},
                                                        {"/FitBH", "y"}, {"/FitBV", "x"}};

// By action type, from atGoTo on.
inline constexpr std::string_view kActionNames[] = {
    "/GoTo",       "/GoToR",  "/Hide",      "/ImportData", "/JavaScript",  "/Launch",
    "/Movie",      "/Named",  "/Rendition", "/ResetForm",  "/SetOCGState", "/Sound",
    "/SubmitForm", "/Thread", "/Trans",     "/URI",        "/GoTo3DView",  "/GoToE"};

// From naFirstPage on.
inline constexpr std::string_view kNamedActions[] = {
    "/FirstPage",    "/LastPage", "/NextPage",    "/PrevPage",    "/GoBack",
    "/Open",         "/Print",    "/GeneralInfo", "/FontsInfo",   "/SaveAs",
    "/SecurityInfo", "/FitPage",  "/FullScreen",  "/DeletePages", "/Quit"};

// From rsApproved on.
inline constexpr std::string_view kStampNames[] = {
    "/Approved", "/AsIs",     "/Confidential", "/Departmental",     "/Draft",       "/Experimental",
    "/Expired",  "/Final",    "/ForComment",   "/ForPublicRelease", "/NotApproved", "/NotForPublicRelease",
    "/Sold",     "/TopSecret"};

// From aiComment and from faiGraph on.
inline constexpr std::string_view kNoteIcons[] = {"/Comment",      "/Help", "/Insert",   "/Key",
                                                  "/NewParagraph", "/Note", "/Paragraph"};
inline constexpr std::string_view kFileIcons[] = {"/Graph", "/Paperclip", "/PushPin", "/Tag"};

// From bsSolid on.
inline constexpr std::string_view kBorderStyles[] = {"/S", "/B", "/I", "/U", "/D"};

// From hmNone on.
inline constexpr std::string_view kHighlightModes[] = {"/N", "/I", "/O", "/P", "/T"};

// The appearances of a widget: at rest, pressed, under the mouse.
inline constexpr std::string_view kAppearanceKeys[] = {"/N", "/D", "/R"};

// From cisCreationDate and from civNotSet on.
inline constexpr std::string_view kCollectionFields[] = {
    "/CreationDate", "/Desc", "/F", "/ModDate", "/Size", "/D", "/N", "/S", "/CompressedSize"};
inline constexpr std::string_view kCollectionViews[] = {"", "/D", "/T", "/H"};

// Layers: what an action does to them, how a configuration begins, when it is used; what a usage dictionary
// says of the user and of the place on the page; how a membership counts its layers.
inline constexpr std::string_view kLayerActions[] = {"/OFF", "/ON", "/Toggle"};
inline constexpr std::string_view kLayerBaseStates[] = {"/OFF", "/ON", "/Unchanged"};
inline constexpr std::string_view kLayerEvents[] = {"/Export", "/Print", "/View"};
inline constexpr std::string_view kLayerUsers[] = {"/Ind", "/Org", "/Ttl"};
inline constexpr std::string_view kLayerElements[] = {"/BG", "/FG", "/HF", "/L"};
inline constexpr std::string_view kLayerPolicies[] = {"/AllOff", "/AllOn", "/AnyOff", "/AnyOn"};
inline constexpr std::string_view kLayerOperations[] = {"/And", "/Not", "/Or"};

// The colour spaces that are given by their names alone, from esDeviceRGB on.
inline constexpr std::string_view kNamedSpaces[] = {"/DeviceRGB", "/DeviceCMYK", "/DeviceGray", "", "", "",
                                                    "",           "/Pattern"};

// From dfNone on. Readers also take the short names of inline images.
inline constexpr std::string_view kFilterNames[] = {
    "",           "/ASCII85Decode",   "/ASCIIHexDecode", "/CCITTFaxDecode",
    "/DCTDecode", "/FlateDecode",     "/JBIG2Decode",    "/JPXDecode",
    "/LZWDecode", "/RunLengthDecode", "/Crypt"};
inline constexpr std::string_view kShortFilterNames[] = {"", "/A85", "/AHx", "/CCF", "/DCT", "/Fl",
                                                         "", "",     "/LZW", "/RL",  ""};

// The encodings of simple fonts, as BaseEncoding has them, and the kinds of font programs: the keys in the
// order of FontFileKind, the subtypes from ffsType1C on.
inline constexpr std::string_view kBaseEncodings[] = {"/WinAnsiEncoding", "/MacRomanEncoding",
                                                      "/MacExpertEncoding"};
inline constexpr std::string_view kFontFileKeys[] = {"/FontFile", "/FontFile2", "/FontFile3"};
inline constexpr std::string_view kFontFileSubtypes[] = {"/Type1C", "/CIDFontType0C", "/OpenType"};

// By document information entry, from diAuthor on.
inline constexpr std::string_view kInfoKeys[] = {"/Author",  "/Creator", "/Keywords", "/Producer",
                                                 "/Subject", "/Title",   "/Company",  "/GTS_PDFXVersion"};

}  // namespace Vidudi
