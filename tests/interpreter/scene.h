// A document with an open page whose content a test writes by hand. It has Helvetica as /F1.
#pragma once

#include <memory>
#include <string>
#include <string_view>

#include "content/canvas.h"
#include "content/fonts/select.h"
#include "document/life.h"
#include "objects/page/pattern.h"

namespace Vidudi {

// Sets up a document with an open page, so that tests can write operators directly and hand the
// context to the engine. The constructor creates the document and adds the first page; the Add
// functions then register resources by name on the page that is open at that moment.
inline std::string textOf(const DEDIRO::CStream& stream) {
  return {stream.Contents().begin(), stream.Contents().end()};
}

struct Scene {
  explicit Scene(std::string_view content = "") {
    // Widths must not depend on the fonts of the machine.
    instance.fonts.hostFonts.SetUseSystemFonts(false);
    createDocument(context, nullptr);
    AddPage(content);
  }

  // A page must be open, as the pointer is not checked.
  CPDFPage& Page() { return *context.doc.canvas; }
  std::string Content() { return textOf(Page().content); }

  CPDFPage& AddPage(std::string_view content) {
    // An open page is closed first, and Page() then means the new one.
    if (context.doc.canvas) DEDIRO::throwIfFailed(closeCanvas(context));
    DEDIRO::throwIfFailed(appendPage(context));
    setFont(context, std::string_view("Helvetica"), {});
    Page().AddResourceAs(activeFont(context), "/F1");
    Page().content.Write(content);
    return Page();
  }

  template <class Resource>
  Resource& Add(std::string_view name) {
    Resource& resource = context.doc.Create<Resource>();
    // Resources are marked as used here because the hand-written content does not do it.
    resource.SetInUse();
    Page().AddResourceAs(resource, name);
    return resource;
  }

  // It takes its resources from the page.
  CPDFPage& AddForm(std::string_view name, std::string_view content) {
    CPDFPage& form = newTemplate(context, {0, 0, 1000, 1000});
    form.content.Write(content);
    form.borrowsResources = true;
    form.SetInUse();
    Page().AddResourceAs(form, name);
    return form;
  }

  CPDFPattern& AddPattern(std::string_view name, std::string_view content) {
    CPDFPattern& pattern = Add<CPDFPattern>(name);
    pattern.content.Write(content);
    return pattern;
  }

  // The context refers to the instance, which must therefore be declared first and destroyed last.
  Instance instance;
  Context context{instance, "Test"};
};

}  // namespace Vidudi
