// Choosing the font of the following text. pdffonts/manager.h finds and loads it. Each function that selects
// a font gives its handle or a negative code.
#pragma once

#include <string_view>

#include "document/context.h"

namespace Vidudi {

struct FontOptions {
  uint32_t style = fsNone;
  double size = 12;  // 0: that of its last use
  bool embed = false;
  int32_t codePage = cp1252;
};

// Gives the code back, and names the font in its message.
int32_t failWithFont(Context& context, int32_t code, std::string_view name);
int32_t failWithFont(Context& context, int32_t code, std::u16string_view name);

// Throws kNoActiveFont.
DRV_FONT::IFont& activeFont(Context& context);

// By family, or as SetFontSelMode says by PostScript name.
int32_t setFont(Context& context, std::string_view name, const FontOptions& options);
int32_t setFont(Context& context, std::u16string_view name, const FontOptions& options);
// By either, whatever their case and spaces.
int32_t setFontEx(Context& context, std::string_view name, const FontOptions& options);
int32_t setFontEx(Context& context, std::u16string_view name, const FontOptions& options);

// Makes a font of the document the active one, and emulates what it lacks of the style. Without a page it
// only remembers size and style for a later use. `embed` tells whether embedding was asked for.
int32_t activateFont(Context& context, DRV_FONT::IFont& font, const FontOptions& options);

// 0 or a negative code. The style is that of its last use. The size stays with another font.
int32_t changeFont(Context& context, uint32_t handle);
int32_t changeFontSize(Context& context, double size);
// Has the active font remember its present size and style.
void rememberFont(const TGraphicState& state);

}  // namespace Vidudi
