#include "import/document/import.h"

namespace Vidudi {
namespace {

using namespace DEDIRO;

constexpr uint32_t kMaxDepth = 200;
constexpr uint8_t kMaxFailures = 16;

}  // namespace

Nesting::Nesting(Import& import) : Nesting(import, kBadObject) {}

Nesting::Nesting(Import& import, int32_t code) : depth_(import.depth) {
  if (depth_ >= kMaxDepth) throw CDrvException(code);
  ++depth_;
}

void refuseAfterFailures(const ObjectMap::Entry& entry) {
  if (entry.failures >= kMaxFailures) throw CDrvException(kBadObject);
}

}  // namespace Vidudi
