// What a file calls the render modes and lighting schemes of 3D views, in the order of their constants.
#pragma once

#include <string_view>

namespace Vidudi {

inline constexpr std::string_view kRenderModes[] = {"/BoundingBox",
                                                    "/HiddenWireframe",
                                                    "/Illustration",
                                                    "/ShadedIllustration",
                                                    "/ShadedVertices",
                                                    "/ShadedWireframe",
                                                    "/Solid",
                                                    "/SolidOutline",
                                                    "/SolidWireframe",
                                                    "/Transparent",
                                                    "/TransparentBoundingBox",
                                                    "/TransparentBoundingBoxOutline",
                                                    "/TransparentWireframe",
                                                    "/Vertices",
                                                    "/Wireframe"};
inline constexpr std::string_view kLightingSchemes[] = {"/Artwork", "/Blue",    "/CAD",      "/Cube",
                                                        "/Day",     "/Hard",    "/Headlamp", "/Night",
                                                        "/None",    "/Primary", "/Red",      "/White"};

}  // namespace Vidudi
