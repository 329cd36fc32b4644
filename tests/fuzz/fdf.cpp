// Form data for a document with a field of each kind, which is written afterwards.
#include "api/rbpdf.h"

using namespace Vidudi;

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  IPDF* pdf = rbpdfCreateInstance();
  // Without system fonts the result does not depend on the machine.
  rbpdfSetUseSystemFonts(pdf, false);
  rbpdfSetCompressionLevel(pdf, clNone);
  rbpdfCreateNewPDFWfile(pdf, nullptr);
  rbpdfAppend(pdf);
  // The parent -1 puts a field at the top level. The next two fields both become "group.text", so
  // one name in the data meets two fields.
  const int32_t group = rbpdfCreateGroupField(pdf, "group", -1);
  rbpdfCreateTextField(pdf, "text", group, true, 0, 10, 10, 90, 20);
  rbpdfCreateTextField(pdf, "text", group, false, 0, 10, 40, 90, 20);
  rbpdfCreateCheckBox(pdf, "box", "Yes", false, -1, 10, 70, 20, 20);
  const int32_t radio = rbpdfCreateRadioButton(pdf, "radio", "a", true, -1, 10, 100, 20, 20);
  // Has no name of its own and hangs on the radio button before it, as a second choice of that
  // group.
  rbpdfCreateCheckBox(pdf, "", "b", false, radio, 40, 100, 20, 20);
  rbpdfAddValToChoiceField(pdf, rbpdfCreateListBox(pdf, "list", false, -1, 10, 130, 90, 40), "x", "X", false);
  rbpdfAddValToChoiceField(pdf, rbpdfCreateComboBox(pdf, "combo", false, -1, 10, 180, 90, 20), "", "y",
                           false);
  rbpdfEndPage(pdf);
  // Loaded before the file is closed, so that closing writes the fields as the data left them.
  rbpdfLoadFDFDataEx(pdf, data, static_cast<uint32_t>(size), "", 0);
  rbpdfCloseFile(pdf);
  rbpdfDeleteInstance(pdf);
  return 0;
}
