// The pictures of push buttons, check boxes and the buttons of a radio button.
#pragma once

#include <cstdint>
#include <string_view>

#include "interactive/forms/appearance/frames.h"
#include "interactive/forms/appearance/widget_canvas.h"

namespace Vidudi {

// Frame, icon and caption. The icon may be null. Also sets the default appearance.
void drawButton(WidgetCanvas& canvas, CPDFField& button, Press press, CPDFPage* icon,
                const DEDIRO::TDualString& caption);

enum class Mark { Off, On };
void drawCheckBox(WidgetCanvas& canvas, const CPDFField& box, Press press, Mark mark);

// A widget that has a picture of any state keeps what it has.
void CreateButtonAP(Context& context, CPDFButton& button);
void CreateCheckBoxAP(Context& context, CPDFField& box);

// A button that has been turned shows the pictures that it has as before, turned with it. Others may have the
// same ones, so it gets new ones.
void TurnButtonPictures(Context& context, CPDFField& button, const Box& oldRect, int32_t oldAngle);

// A template of this size with the image in its middle, as large as fits.
CPDFPage& PlaceButtonImage(Context& context, BoxSize size, const char* path);
// Makes the picture of one state (bsUp, bsDown, bsRollOver) at once, from the first image of a file.
int32_t addButtonImage(Context& context, CPDFField& field, int32_t state, std::string_view caption,
                       const char* path);
// What is asked of the button for that.
int32_t checkButtonForImage(const Context& context, const CPDFField& field, int32_t state);

}  // namespace Vidudi
