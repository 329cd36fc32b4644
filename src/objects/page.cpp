/*
 * Writes a page as a dictionary that holds its /Resources, while the content goes out as a stream
 * object under its own number. AddResource collects the resources in one list in the order of
 * their first use, and a map finds the place of each in it. FindResourceByName, writeResources and
 * VisitParts all go through that list.
 */
#include "objects/page.h"

#include "objects/key_writer.h"

namespace Vidudi {
namespace {

using DEDIRO::ResourceKind;

// The sub-dictionaries of /Resources, in the order in which the resources follow their page.
struct ResourceDict {
  ResourceKind kind;
  const char* key;
};
constexpr ResourceDict kResourceDicts[] = {
    {ResourceKind::Font, "/Font"},
};

}  // namespace

int32_t PageContent::WriteObject(ObjectWriter& writer) {
  writer.BeginObj(GetNumber());
  const int32_t result = writer.WriteStreamObj(*this);
  Close();
  return result;
}

void CPDFPage::AddResource(DEDIRO::CBaseResource& resource) {
  // The index offered here counts only if the resource is new; one that was added before keeps its
  // entry, so it stands once in the list.
  const auto [place, isNew] = useOf_.try_emplace(&resource, uses_.size());
  if (isNew) uses_.push_back({.resource = &resource});
  uses_[place->second].ownName = true;
}

DEDIRO::CBaseResource* CPDFPage::FindResourceByName(ResourceKind kind, std::string_view name) const {
  for (const ResourceUse& use : uses_) {
    if (use.resource->GetResType() == kind && use.MatchResourceNameStr(name)) return use.resource;
  }
  return nullptr;
}

int32_t CPDFPage::WriteObject(ObjectWriter& writer) {
  ObjectDict page(writer, GetNumber());
  page.Name("/Type", "/Page");
  page.Ref("/Parent", parentNode);
  page.Ref("/Contents", &content);
  page.Reals("/MediaBox", mediaBox);
  // An unset crop box is all zeros, so its width of 0 keeps the key out.
  if (cropBox[2] - cropBox[0] > 1) page.Reals("/CropBox", cropBox);
  page.Int("/Rotate", rotate, 0);
  writeResources(writer);
  return page.End();
}

void CPDFPage::writeResources(ObjectWriter& writer) const {
  KeyWriter page(writer);
  SubDict resources = page.Dict("/Resources");
  resources.Raw("/ProcSet").Write("[/PDF/Text]");
  for (const ResourceDict& dict : kResourceDicts) {
    SubDict entries = resources.DictIfAny(dict.key);
    for (const ResourceUse& use : uses_) {
      if (use.resource->GetResType() == dict.kind && use.resource->IsInUse()) {
        use.WriteResourceEntries(entries.Raw(""));
      }
    }
  }
}

void CPDFPage::VisitParts(const PartVisitor& visit) {
  for (const ResourceDict& dict : kResourceDicts) {
    for (const ResourceUse& use : uses_) {
      if (use.resource->GetResType() == dict.kind) visit(use.resource);
    }
  }
  visit(&content);
}

}  // namespace Vidudi
