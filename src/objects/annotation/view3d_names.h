// What a file calls the values of 3D views and their activation, in the order of their constants. The empty
// name stands for "not given".
#pragma once

#include <string_view>

namespace Vidudi {

// Translates the constants of 3D views and of their activation into the names of PDF, with the
// constant as index. The order is therefore fixed: an entry inserted in the middle would shift the
// meaning of those after it. Render modes and lighting schemes have no empty name; there the
// length of the table, 15 or 12, means "not set".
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
// "/None" is a choice of its own, a scene without lights, and differs from no entry at all.
inline constexpr std::string_view kLightingSchemes[] = {"/Artwork", "/Blue",    "/CAD",      "/Cube",
                                                        "/Day",     "/Hard",    "/Headlamp", "/Night",
                                                        "/None",    "/Primary", "/Red",      "/White"};
// st3DValue has no name here, as a perspective projection writes its number instead.
inline constexpr std::string_view k3DScales[] = {"", "/W", "/H", "/Min", "/Max"};
inline constexpr std::string_view k3DActivations[] = {"", "/PO", "/PV", "/XA"};
inline constexpr std::string_view k3DActivationStates[] = {"", "/I", "/L"};
inline constexpr std::string_view k3DDeactivations[] = {"", "/PC", "/PI", "/XD"};
// Not the activation states with one more: 1 is "/U" here but "/I" there.
inline constexpr std::string_view k3DDeactivationStates[] = {"", "/U", "/I", "/L"};

}  // namespace Vidudi
