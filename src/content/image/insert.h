// Images on the open canvas. As a size, -1 stands for one unit a pixel, 0 for a length in proportion to the
// other side; a negative size mirrors. Inserting gives the handle of the image, or a negative code.
#pragma once

#include "document/context.h"

namespace Vidudi {

int32_t insertImageEx(Context& context, double x, double y, double width, double height, const char* path,
                      int32_t index);
int32_t insertImageFromBuffer(Context& context, double x, double y, double width, double height,
                              const void* buffer, size_t size, int32_t index);
int32_t placeImage(Context& context, int32_t handle, double x, double y, double width, double height);

// What the document wants of a new image in this kind of colours.
DEDIRO::ImageSettings imageSettingsOf(Context& context, int32_t colorKind);

}  // namespace Vidudi
