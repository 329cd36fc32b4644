// The operations on layers and tags.
#include <span>

#include "content/canvas.h"
#include "content/marks/layers.h"
#include "document/cpdf.h"
#include "objects/structure/struct_tree.h"

namespace Vidudi {
namespace {

using DEDIRO::dualText;

template <typename Char>
int32_t createLayer(Context& context, const Char* name, const LayerOptions& options) {
  return createOCG(context, dualText(name), options);
}

template <typename Char>
int32_t openTag(Context& context, int32_t tag, const char* language, const Char* alternate,
                const Char* expansion) {
  if (tag < btArt || tag > btTOCEntry) return kUnknownConstant;
  return openWriter(context).BeginTag(tag, {dualText(language), dualText(alternate), dualText(expansion)});
}

}  // namespace

int32_t CPDF::CreateOCGA(const char* name, bool isListed, bool isVisible, int32_t intent) {
  return Guarded("CreateOCGroup", createLayer<char>, name, LayerOptions{isListed, isVisible, intent});
}
int32_t CPDF::CreateOCGW(const char16_t* name, bool isListed, bool isVisible, int32_t intent) {
  return Guarded("CreateOCGroup", createLayer<char16_t>, name, LayerOptions{isListed, isVisible, intent});
}

int32_t CPDF::CreateOCMD(int32_t policy, const int32_t* layers, uint32_t count) {
  return Guarded("CreateOCMD", createOCMD, policy, std::span(layers, layers ? count : 0));
}

int32_t CPDF::BeginLayer(int32_t handle) { return Guarded("BeginLayer", beginLayer, handle); }

int32_t CPDF::EndLayer() {
  return Guarded("EndLayer", [](Context& context) { return openWriter(context).EndLayer(); });
}

int32_t CPDF::AddObjectToLayer(int32_t handle, int32_t objectType, int32_t object) {
  return Guarded("AddObjectToLayer", addObjectToLayer, handle, objectType, object);
}

int32_t CPDF::OpenTagA(int32_t tag, const char* language, const char* alternate, const char* expansion) {
  return Guarded("OpenTag", openTag<char>, tag, language, alternate, expansion);
}
int32_t CPDF::OpenTagW(int32_t tag, const char* language, const char16_t* alternate,
                       const char16_t* expansion) {
  return Guarded("OpenTag", openTag<char16_t>, tag, language, alternate, expansion);
}

int32_t CPDF::CloseTag() {
  return Guarded("CloseTag", [](Context& context) { return openWriter(context).EndTag(); });
}

}  // namespace Vidudi
