// Layers of the document, which PDF calls optional content.
//
// A CPDFOCGroup is a layer that the viewer shows or hides, or a membership: a rule over several layers that
// decides for what it is attached to. Contents refer to either by name; annotations, fields, images and
// templates have one as their `optionalContent`. The document keeps both kinds in one list (oc_config.h).
#pragma once

#include <cstdint>
#include <map>
#include <memory>
#include <optional>
#include <utility>
#include <vector>

#include "foundation/text/text.h"
#include "objects/core/data_objects.h"
#include "objects/core/key_writer.h"
#include "objects/core/object.h"
#include "objects/core/pdf_name.h"
#include "public/constants.h"

namespace Vidudi {

class CPDFImage;
class CPDFOCGroup;
class PlacedImage;

// Without oiDesign and oiAll nothing is written, which means viewing.
void WriteOCIntent(KeyWriter& keys, int32_t intent);

// A logical expression. The first node is the operator of the whole, each further one an operand of the last
// node before it that lies less deep.
struct TOCVisibilityNode {
  int32_t operation = 0;  // 0 and, 1 not, 2 or
  std::vector<CPDFOCGroup*> groups;
  int32_t depth = 1;  // of an operand; the first node has none
};

struct TOCMembership {
  std::vector<CPDFOCGroup*> groups;
  int32_t policy = ovNotSet;                       // how the states of the groups decide
  std::vector<TOCVisibilityNode> visibility = {};  // goes before the policy in viewers that know it

  void WriteKeys(KeyWriter& keys) const;
};

struct TOCCreatorInfo {
  DEDIRO::TDualString creator;
  TPDFName subtype;
};
struct TOCLanguage {
  DEDIRO::TDualString language;
  std::optional<bool> preferred;
};
struct TOCPrint {
  TPDFName subtype;
  std::optional<bool> printState;
};
struct TOCUser {
  int32_t type = 3;  // 0 individual, 1 organisation, 2 title, 3 not given
  std::vector<DEDIRO::TDualString> names;
};
struct TOCZoom {
  float min = 0;
  float max = 0;  // 0 for no limit
};

// Hints for viewers that switch layers by themselves: when zooming, printing, exporting ...
struct TOCUsage {
  std::optional<TOCCreatorInfo> creatorInfo;
  std::optional<bool> exportState;
  std::optional<TOCLanguage> language;
  int32_t pageElement = 4;  // 0 background, 1 foreground, 2 header or footer, 3 logo, 4 not given
  std::optional<TOCPrint> print;
  std::optional<TOCUser> user;
  std::optional<bool> viewState;
  std::optional<TOCZoom> zoom;

  // "/Usage", or nothing when nothing is given.
  void Write(KeyWriter& keys) const;
};

class CPDFOCGroup : public DEDIRO::CBaseResource {
 public:
  enum class Kind { Group, Membership, Placeholder };

  explicit CPDFOCGroup(Kind groupKind = Kind::Group)
      : CBaseResource(DEDIRO::ResourceKind::OCGroup), kind(groupKind) {}

  int32_t WriteObject(ObjectWriter& writer) override;
  void VisitParts(const PartVisitor& visit) override;

  Kind kind;  // a placeholder describes marked content that was imported, and is no layer
  DEDIRO::TDualString name;
  int32_t intent = 0;  // TOCGIntent
  std::unique_ptr<TOCUsage> usage;
  TOCMembership membership;
  DataList properties;  // of a placeholder: key and value in turn
  // An image on this layer is shown by one form, however often it is placed.
  std::map<const CPDFImage*, PlacedImage*> imageForms;
};

}  // namespace Vidudi
