/*
 * Holds the out-of-line parts of the object bases: the numbering rule, and the making, setting and
 * swapping of resource names.
 */
#include "objects/core/object.h"

namespace DEDIRO {

uint32_t CBaseObject::AssignNumber(uint32_t next, bool defer, bool assign) {
  if (IsNumbered() || !IsInUse()) return next;
  // The first deferred visit only leaves the mark and uses up no number; the second falls through
  // to the assignment below.
  if (defer && !IsPending()) {
    SetPending();
    return next;
  }
  // A pending object waits for a deferring pass. A skipped object hands back `next` unchanged: 12
  // stays 12, while a numbered one takes 12 and returns 13.
  if ((!defer && IsPending()) || !assign) return next;
  SetNumber(next);
  SetNumbered();
  return next + 1;
}

std::string RandomNames::MakeRandomResName(std::string_view prefix) {
  static constexpr std::string_view kLetters = "ABCDEFGHIJKLMNOPQRSTUWXYZabcdefghijklmnopqrstuvwxyz";
  std::string name = "/";
  name += prefix;
  for (int i = 0; i < 8; ++i) {
    // SplitMix64: any seed gives a good sequence.
    uint64_t bits = state_ += 0x9E3779B97F4A7C15;
    bits = (bits ^ (bits >> 30)) * 0xBF58476D1CE4E5B9;
    bits = (bits ^ (bits >> 27)) * 0x94D049BB133111EB;
    name += kLetters[(bits ^ (bits >> 31)) % kLetters.size()];
  }
  return name;
}

void CBaseResource::CreateResName(std::string_view prefix, RandomNames& names) {
  SetResName(names.MakeRandomResName(prefix));
}

void CBaseResource::SetResName(std::string token) {
  name_ = std::move(token);
  alternative_.clear();
}

void CBaseResource::SwapNames(CBaseResource& other) {
  name_.swap(other.name_);
  alternative_.swap(other.alternative_);
}

}  // namespace DEDIRO
