// What a file calls the values of some constants, in their order. Writers and readers use the same lists.
#pragma once

#include <string_view>

namespace Vidudi {

// From riAbsoluteColorimetric on.
inline constexpr std::string_view kRenderingIntents[] = {"/AbsoluteColorimetric", "/Perceptual",
                                                         "/RelativeColorimetric", "/Saturation"};

// From bmNormal on.
inline constexpr std::string_view kBlendModes[] = {"/Normal",  "/Color",      "/ColorBurn",  "/ColorDodge",
                                                   "/Darken",  "/Difference", "/Exclusion",  "/HardLight",
                                                   "/Hue",     "/Lighten",    "/Luminosity", "/Multiply",
                                                   "/Overlay", "/Saturation", "/Screen",     "/SoftLight"};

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

}  // namespace Vidudi
