/*
 * Loads font files into shared memory, and wraps the lines collected so far in one BT/ET text
 * object that selects the font as F0, the name under which the resources list it.
 */
#include "pdffonts/font_page.h"

#include "support/object_frame.h"
#include "support/pdf_check.h"

DRV_FONT::FontData readFont(const std::string& path) {
  const std::string bytes = ReadFile(path);
  return bytes.empty() ? nullptr : std::make_shared<const DRV_FONT::FontBytes>(bytes.begin(), bytes.end());
}

void FontPage::save(const std::string& path) {
  ObjectFrame frame;
  font_.SetInUse();
  ASSERT_GE(frame.Add(font_), 0);
  const auto text = content_.Contents();
  ASSERT_TRUE(frame.Save(path, {.resources = "/Font<</F0 " + frame.Ref(font_) + ">>",
                                .content = "BT/F0 10 Tf\n" + std::string(text.begin(), text.end()) + "ET"}));
}
