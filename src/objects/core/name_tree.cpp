#include "objects/core/name_tree.h"

namespace Vidudi {
namespace {

constexpr size_t kFanOut = 64;

size_t groups(size_t items) { return (items + kFanOut - 1) / kFanOut; }
size_t leavesFor(size_t entries) { return entries > kFanOut ? groups(entries) : 0; }
size_t innerFor(size_t entries) { return entries >= kFanOut * kFanOut ? groups(leavesFor(entries)) : 0; }

void writeKids(ObjectWriter& writer, uint32_t first, size_t count) {
  writer.Out().Write("/Kids");
  for (size_t i = 0; i < count; ++i) {
    writer.Out().Printf(i == 0 ? "[%lu 0 R" : " %lu 0 R", static_cast<uint64_t>(first + i));
  }
  writer.Out().Write("]");
}

}  // namespace

struct NameTree::Keys {
  const char* entry;
  // Writes a key; `first` when nothing stands before it in its array.
  std::function<void(size_t i, bool first)> write;
  const char* beforeValue;
};

uint32_t NameTree::NumberNodes(size_t entries, uint32_t next) {
  if (entries > kLargest) throw DEDIRO::CDrvException(kNameTreeTooLarge);
  entries_ = entries;
  root_ = next;
  return next + 1 + static_cast<uint32_t>(innerFor(entries) + leavesFor(entries));
}

int32_t NameTree::WriteNames(ObjectWriter& writer, const NameOf& name, const ValueOf& value) const {
  return write(writer, {"/Names[", [&](size_t i, bool) { writer.WriteString(name(i)); }, ""}, value);
}

int32_t NameTree::WriteNumbers(ObjectWriter& writer, const NumberOf& number, const ValueOf& value) const {
  const auto writeKey = [&](size_t i, bool first) { writer.Out().Printf(first ? "%ld" : " %ld", number(i)); };
  return write(writer, {"/Nums[", writeKey, " "}, value);
}

int32_t NameTree::write(ObjectWriter& writer, const Keys& keys, const ValueOf& value) const {
  const size_t leaves = leavesFor(entries_);
  const size_t inner = innerFor(entries_);
  const uint32_t firstInner = root_ + 1;
  const uint32_t firstLeaf = firstInner + static_cast<uint32_t>(inner);

  // Readers search by the limits; every node but the root has to have them.
  const auto writeLimits = [&](size_t begin, size_t end) {
    writer.Out().Write("/Limits[");
    keys.write(begin, true);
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
  if (leaves == 0) {
    writeEntries(0, entries_);
    return writer.EndObj();
  }
  inner ? writeKids(writer, firstInner, inner) : writeKids(writer, firstLeaf, leaves);
  writer.EndObj();

  for (size_t node = 0; node < inner; ++node) {
    const size_t leaf = node * kFanOut;
    writer.BeginObj(firstInner + static_cast<uint32_t>(node));
    writeLimits(leaf * kFanOut, std::min((leaf + kFanOut) * kFanOut, entries_));
    writeKids(writer, firstLeaf + static_cast<uint32_t>(leaf), std::min(kFanOut, leaves - leaf));
    writer.EndObj();
  }
  for (size_t leaf = 0; leaf < leaves; ++leaf) {
    const size_t begin = leaf * kFanOut;
    const size_t end = std::min(begin + kFanOut, entries_);
    writer.BeginObj(firstLeaf + static_cast<uint32_t>(leaf));
    writeLimits(begin, end);
    writeEntries(begin, end);
    writer.EndObj();
  }
  return writer.Out().GetError();
}

}  // namespace Vidudi
