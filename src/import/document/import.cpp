/*
 * Records failures that an import survives and limits how deep and how often readers try.
 */
#include "import/document/import.h"

#include "document/context.h"

namespace Vidudi {
namespace {

using namespace DEDIRO;

constexpr uint32_t kMaxDepth = 200;
constexpr uint8_t kMaxFailures = 16;

}  // namespace

void Import::Report(int32_t code) {
  if (code >= 0) return;
  record.lastError = code;
  context.Warn(code);
}

Nesting::Nesting(Import& importer) : Nesting(importer, kBadObject) {}

Nesting::Nesting(Import& importer, int32_t code) : depth_(importer.depth) {
  // Checked before the count goes up, as the destructor does not run after a throw here.
  if (depth_ >= kMaxDepth) throw CDrvException(code);
  ++depth_;
}

void refuseAfterFailures(const ObjectMap::Entry& entry) {
  if (entry.failures >= kMaxFailures) throw CDrvException(kBadObject);
}

}  // namespace Vidudi
