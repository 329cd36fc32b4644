// The conformance check as a script calls it, with its two events.
#include <gtest/gtest.h>

#include <string>

#include "host/script.h"
#include "support/pdf_check.h"

namespace {

using script::Value;

// Runs a check that needs answers from the script and is then cancelled by it. The handlers append
// to one string, so `told` shows the order of the events as well as their values.
TEST(ScriptConformance, AsksTheScriptForProfilesAndFonts) {
  script::Host host(PLUGIN_LIBRARY, 2011.0);
  {
    std::string told;
    // The profile handler calls back into the object that create is still making when the handler
    // is written. The pointer is therefore filled in afterwards, and this has to happen before
    // CheckConformance.
    Value* instance = nullptr;
    Value pdf =
        host.create("VaveraZuri", {{"Error",
                                    [&](auto& values) {
                                      told += values[1].text();
                                      return 0;
                                    }},
                                   {"OnFontNotFound",
                                    [&](auto& values) {
                                      told += values[1].text() + std::to_string(values[3].integer()) + ";";
                                      // The negative answer cancels the check: the font event is
                                      // followed by the message of the cancellation, and
                                      // CheckConformance returns a negative number.
                                      return -1;
                                    }},
                                   {"OnReplaceICCProfile", [&](auto& values) {
                                      told += "profile " + std::to_string(values[0].integer()) + ";";
                                      return instance
                                          ->call("ReplaceICCProfile", values[1],
                                                 script::file("/usr/share/color/icc/sRGB.icc"))
                                          .integer();
                                    }}});
    instance = &pdf;
    pdf.call("SetUseSystemFonts", false);
    pdf.call("CreateNewPDF", script::file(TestFile("script.pdf")));
    pdf.call("Append");
    pdf.call("SetFont", "Helvetica", 0, 12.0, false, 2);
    pdf.call("SetFillColor", 0x2040C0);
    pdf.call("WriteText", 20.0, 20.0, "Text");
    pdf.call("EndPage");
    EXPECT_LT(pdf.call("CheckConformance", 0, 0xFFF).integer(), 0);
    EXPECT_EQ(told, "profile 1;Helvetica4;CheckConformance: Operation canceled!");
  }
  // Counted after the inner block, when the object, its handlers and their arguments are gone
  // while the host still lives.
  EXPECT_EQ(script::Host::living(), 0u);
}

}  // namespace
