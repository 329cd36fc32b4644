/*
 * Lays out and writes name and number trees with a root, leaves and, for many entries, a level
 * between them. NumberNodes has to run first: it divides the entries and reserves consecutive
 * object numbers for root, inner nodes and leaves, in that order. The write methods rely on this
 * layout and fetch keys and values by index, so the entries must still be the same and in the same
 * order. runsOf finds the sorted stretches that NumberNodes keeps in separate leaves.
 */
#include "objects/core/name_tree.h"

#include <numeric>

namespace Vidudi {
namespace {

constexpr size_t kFanOut = 64;

void writeKids(ObjectWriter& writer, uint32_t first, size_t count) {
  writer.Out().Write("/Kids");
  for (size_t i = 0; i < count; ++i) {
    writer.Out().Printf(i == 0 ? "[%lu 0 R" : " %lu 0 R", static_cast<uint64_t>(first + i));
  }
  writer.Out().Write("]");
}

// Some readers compare whole letters, of which those with two units come last, and some compare units.
bool comesFirstByLetters(std::u16string_view a, std::u16string_view b) {
  const auto [inA, inB] = std::ranges::mismatch(a, b);
  if (inA == a.end() || inB == b.end()) return a.size() < b.size();
  const auto isSurrogate = [](char16_t unit) { return unit >= 0xD800 && unit <= 0xDFFF; };
  // Surrogates lie below 0xE000 as units, but their letters come after all others. So U+FB01 comes
  // before U+1F600 here, although 0xFB01 is greater than 0xD83D.
  return isSurrogate(*inA) == isSurrogate(*inB) ? *inA < *inB : isSurrogate(*inB);
}

}  // namespace

struct NameTree::Keys {
  const char* entry;
  // Writes a key; `first` when nothing stands before it in its array.
  std::function<void(size_t i, bool first)> write;
  const char* beforeValue;
};

// Each run into parts of kFanOut.
std::vector<NameTree::Part> NameTree::split(const std::vector<Part>& runs) {
  std::vector<Part> parts;
  for (const Part& run : runs) {
    // A run of 150 gives parts of 64, 64 and 22. An empty run gives none, so no part is ever
    // empty.
    for (size_t begin = run.begin; begin < run.end; begin += kFanOut)
      parts.push_back({begin, std::min(begin + kFanOut, run.end)});
  }
  return parts;
}

uint32_t NameTree::NumberNodes(const Runs& runs, uint32_t next) {
  entries_ = std::accumulate(runs.begin(), runs.end(), size_t{0});
  if (entries_ > kLargest) throw DEDIRO::CDrvException(kNameTreeTooLarge);
  leaves_.clear();
  std::vector<Part> leavesOfRuns;
  size_t begin = 0;
  for (const size_t length : runs) {
    const std::vector<Part> leaves = split({{begin, begin + length}});
    // Positions in leaves_, not entries: runs of 100 and 10 give three leaves and the ranges 0 to
    // 2 and 2 to 3. Inner nodes thus do not cross runs either.
    leavesOfRuns.push_back({leaves_.size(), leaves_.size() + leaves.size()});
    leaves_.insert(leaves_.end(), leaves.begin(), leaves.end());
    begin += length;
  }
  // A single leaf is not worth a node; the root then holds the entries itself.
  if (leaves_.size() <= 1) leaves_.clear();
  // From 4096 entries on. One run of 10000 makes 157 leaves and 3 inner nodes, with the root 161
  // objects.
  inner_ = entries_ >= kFanOut * kFanOut ? split(leavesOfRuns) : std::vector<Part>();
  root_ = next;
  return next + 1 + static_cast<uint32_t>(inner_.size() + leaves_.size());
}

int32_t NameTree::WriteNames(ObjectWriter& writer, const NameOf& name, const ValueOf& value) const {
  // A string ends with its own delimiter, so nothing has to stand before the value; a number needs
  // the space.
  return write(writer, {"/Names[", [&](size_t i, bool) { writer.WriteString(name(i)); }, ""}, value);
}

int32_t NameTree::WriteNumbers(ObjectWriter& writer, const NumberOf& number, const ValueOf& value) const {
  const auto writeKey = [&](size_t i, bool first) { writer.Out().Printf(first ? "%ld" : " %ld", number(i)); };
  return write(writer, {"/Nums[", writeKey, " "}, value);
}

int32_t NameTree::write(ObjectWriter& writer, const Keys& keys, const ValueOf& value) const {
  const uint32_t firstInner = root_ + 1;
  const uint32_t firstLeaf = firstInner + static_cast<uint32_t>(inner_.size());

  // Readers search by the limits; every node but the root has to have them.
  const auto writeLimits = [&](size_t begin, size_t end) {
    writer.Out().Write("/Limits[");
    keys.write(begin, true);
    // Limits include both ends, while `end` is one past the last entry.
    keys.write(end - 1, false);
    writer.Out().Write("]");
  };
  const auto writeEntries = [&](size_t begin, size_t end) {
    writer.Out().Write(keys.entry);
    for (size_t i = begin; i < end; ++i) {
      keys.write(i, i == begin);
      writer.Out().Printf("%s%u 0 R", keys.beforeValue, value(i));
    }
    writer.Out().Write("]");
  };

  writer.BeginObj(root_);
  if (leaves_.empty()) {
    writeEntries(0, entries_);
    return writer.EndObj();
  }
  inner_.empty() ? writeKids(writer, firstLeaf, leaves_.size())
                 : writeKids(writer, firstInner, inner_.size());
  writer.EndObj();

  for (size_t node = 0; node < inner_.size(); ++node) {
    const auto [begin, end] = inner_[node];
    writer.BeginObj(firstInner + static_cast<uint32_t>(node));
    // An inner node counts in leaves, so its limits are the first entry of its first leaf and the
    // last entry of its last.
    writeLimits(leaves_[begin].begin, leaves_[end - 1].end);
    writeKids(writer, firstLeaf + static_cast<uint32_t>(begin), end - begin);
    writer.EndObj();
  }
  for (size_t leaf = 0; leaf < leaves_.size(); ++leaf) {
    const auto [begin, end] = leaves_[leaf];
    writer.BeginObj(firstLeaf + static_cast<uint32_t>(leaf));
    writeLimits(begin, end);
    writeEntries(begin, end);
    writer.EndObj();
  }
  return writer.Out().GetError();
}

void useOneForm(std::span<DEDIRO::TDualString* const> names) {
  constexpr char16_t kLastOfLatin1 = 0xFF;
  // One name that is Unicode already, or has a character above 0xFF, switches all of them, so that
  // the two forms do not mix.
  const bool needsUnicode = std::ranges::any_of(names, [](const DEDIRO::TDualString* name) {
    return name->isUnicode() ||
           std::ranges::any_of(name->toUnicode(), [](char16_t c) { return c > kLastOfLatin1; });
  });
  if (!needsUnicode) return;
  for (DEDIRO::TDualString* name : names) name->ToUnicode();
}

Runs runsOf(std::span<const DEDIRO::TDualString* const> names) {
  Runs runs;
  std::u16string last;
  for (const DEDIRO::TDualString* name : names) {
    std::u16string text = name->toUnicode();
    // A new run begins where either order goes back, which leaves each run sorted for both kinds
    // of reader. Equal neighbours stay together.
    if (runs.empty() || text < last || comesFirstByLetters(text, last)) runs.push_back(0);
    ++runs.back();
    last = std::move(text);
  }
  return runs;
}

}  // namespace Vidudi
