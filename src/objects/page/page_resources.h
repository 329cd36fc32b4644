// PageResources: what the content of a page, template or pattern uses, with the names under which it does.
//
// The resources belong to the document. They are found by the names that they had when they were registered:
// a resource that gets another name is registered again.
#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "foundation/errors.h"
#include "objects/core/key_writer.h"
#include "objects/core/object.h"
#include "objects/page/resource_use.h"

namespace Vidudi {

class CPDFOutputIntent;

class PageResources {
 public:
  PageResources();
  ~PageResources();

  // Register a use under the resource's own name, or under the name token of a content that came from a file.
  // A name that the content has given to another resource of the kind stays with that one. Pages cannot be
  // used as resources: kUnknownConstant.
  int32_t AddResource(DEDIRO::CBaseResource& resource);
  int32_t AddResourceAs(DEDIRO::CBaseResource& resource, std::string_view name);
  // Registers the resource under the names that a content has for another one, and all that another content
  // uses under the names that they have there.
  void AddResourceLike(const ResourceUse& use, DEDIRO::CBaseResource& resource);
  void AddResourcesOf(const PageResources& other);
  // Registers the resource, marks it in use and returns the name under which this content refers to it: its
  // own, or a new one where another resource has that here. Valid until the next resource is registered.
  const std::string& MakeResName(DEDIRO::CBaseResource& resource);
  void RemoveResource(const DEDIRO::CBaseResource& resource);
  void ClearResources();

  bool HasResources() const { return kinds_ != 0; }
  // Whether a resource of this kind was ever registered.
  bool Uses(DEDIRO::ResourceKind kind) const { return kinds_ >> static_cast<int>(kind) & 1; }
  // The next resource of the kind that is in use; null behind the last one. `place` starts at 0.
  const ResourceUse* NextResource(size_t& place, DEDIRO::ResourceKind kind) const;
  const ResourceUse* FindResourceUse(const DEDIRO::CBaseResource& resource) const;
  DEDIRO::CBaseResource* FindResourceByName(DEDIRO::ResourceKind kind, std::string_view name) const;
  DEDIRO::CBaseResource* GetDefaultCMYK() const;
  DEDIRO::CBaseResource* GetDefaultRGB() const;

  // Says what the plain colours of an imported content mean, or has no profile when the file does not say.
  // Null for what is drawn here.
  CPDFOutputIntent* fileIntent = nullptr;

 protected:
  void writeResources(KeyWriter& keys) const;  // "/Resources"
  void visitResources(const DEDIRO::CBaseObject::PartVisitor& visit) const;

 private:
  struct Index;
  static constexpr size_t kNone = SIZE_MAX;
  size_t find(const DEDIRO::CBaseResource& resource) const;
  ResourceUse& useOf(DEDIRO::CBaseResource& resource);
  void addToIndex(size_t place);
  bool isTaken(DEDIRO::ResourceKind kind, std::string_view name) const;

  std::vector<ResourceUse> uses_;  // a removed one leaves an empty entry
  std::unique_ptr<Index> index_;   // of a long list
  mutable size_t lastFound_ = 0;
  uint32_t kinds_ = 0;
};

}  // namespace Vidudi
