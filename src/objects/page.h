// CPDFPage: a page with its boxes, its content stream and the resources that the content uses.
//
// The document owns the pages. Drawing operations append to `content` through the content writer of the open
// page and register what they use with AddResource.
#pragma once

#include <array>
#include <cstdint>
#include <memory>
#include <unordered_map>
#include <vector>

#include "foundation/object.h"
#include "foundation/stream.h"
#include "objects/object_writer.h"
#include "objects/resource_use.h"

namespace Vidudi {

using Box = std::array<double, 4>;  // x1, y1, x2, y2

// A content stream as an object of its own. It is released as soon as it has been written.
class PageContent : public DEDIRO::CBaseObject, public DEDIRO::CStream {
 public:
  explicit PageContent(uint32_t growBy) : CStream(growBy) {}
  int32_t WriteObject(ObjectWriter& writer) override;
};

// What turns drawing calls into the operators of one page; content/ has the only kind.
class PageWriter {
 public:
  virtual ~PageWriter() = default;
};

class CPDFPage : public DEDIRO::CBaseResource {
 public:
  explicit CPDFPage(uint32_t growBy = 512) : CBaseResource(DEDIRO::ResourceKind::Page), content(growBy) {
    SetInUse();
  }

  // Registers a use of the resource under its own name.
  void AddResource(DEDIRO::CBaseResource& resource);
  // The resource of that kind which the content knows by this name, or null.
  DEDIRO::CBaseResource* FindResourceByName(DEDIRO::ResourceKind kind, std::string_view name) const;

  int32_t WriteObject(ObjectWriter& writer) override;
  void VisitParts(const PartVisitor& visit) override;

  Box mediaBox = {0, 0, 595, 842};
  Box cropBox{};  // counts as set when it is wider than 1
  int32_t rotate = 0;
  uint32_t parentNode = 0;  // object number of the page-tree node
  PageContent content;
  std::unique_ptr<PageWriter> writer;  // while the page is open

  // Where the last text ended.
  double lastTextX = 0;
  double lastTextY = 0;
  uint32_t savedStates = 0;  // graphics states saved on this page and not restored

 private:
  void writeResources(ObjectWriter& writer) const;

  std::vector<ResourceUse> uses_;
  std::unordered_map<const DEDIRO::CBaseResource*, size_t> useOf_;
};

}  // namespace Vidudi
