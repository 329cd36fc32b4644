// Check: one run of CheckConformance, which all its steps share.
//
// The steps change the document in place, and throw CDrvException at the first thing that they may not delete
// and cannot repair. Such a failure is fatal, so nothing has to be rolled back. A callback may add to any
// list of the document: steps that call back walk their lists by index.
#pragma once

#include <cstdint>
#include <functional>

#include "document/context.h"
#include "interpreter/standards/standards.h"
#include "public/records/conformance.h"

namespace Vidudi {

struct Check {
  bool IsForPDFA() const { return type == ctPDFA_1b_2005; }
  bool Has(uint32_t option) const { return options & option; }
  // Something stands in the way: the check goes on only where the option allows to delete it.
  void Require(uint32_t option, int32_t refusal) const {
    if (!Has(option)) throw DEDIRO::CDrvException(refusal);
  }
  // After a callback.
  void EndIfStopped() const {
    if (context.Stopped()) throw DEDIRO::CDrvException(kCanceled);
  }

  Context& context;
  int32_t type;
  uint32_t options;
  const void* data;
  TOnFontNotFoundProc onFontNotFound;
  TOnReplaceICCProfile onReplaceProfile;
  TConformanceStats stats = {};
  uint32_t lostFields = 0;      // that are seen, and go because they do not print
  bool intentMisleads = false;  // plain colours of some file would change under the document's output intent
};

// Reads one page, form or appearance. 0 or a negative code.
using ContentPass = std::function<int32_t(CPDFPage& content)>;

}  // namespace Vidudi
