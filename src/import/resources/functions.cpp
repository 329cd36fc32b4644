/*
 * Builds function objects from input dictionaries, one for each input object. readFunction first
 * lets readByType read what is particular to the type, then adds the /Domain that every type needs
 * and gives the function to the resources of the document. A stitching function reads its parts
 * through readFunctionArray, which calls readFunction again, so both look for cycles. The readers
 * for transfer functions also accept names.
 */
#include "import/resources/functions.h"

#include <memory>
#include <utility>

#include "document/context.h"
#include "document/state/resources.h"
#include "import/file/streams.h"
#include "import/resources/required.h"

namespace Vidudi {
namespace {

// There is no type 1; like other unknown numbers it ends in the exception of readByType.
enum FunctionType : int32_t { kSampled = 0, kExponential = 2, kStitching = 3, kCalculator = 4 };

// For entries that must be there: an absent one is a bad function, while one that cannot be read
// gives the other error.
void readNumbers(const Value& value, std::vector<float>& numbers) {
  require(static_cast<bool>(value), kBadFunction);
  readRequired(value, numbers, kObjectNumberTooLarge);
}

std::unique_ptr<IPDFFunction> readSampled(const Dict& dict) {
  constexpr int32_t kCubic = 3;
  auto function = std::make_unique<CSampledFunction>();
  require(dict.IsStream(), kBadFunction);
  readNumbers(dict["/Range"], function->range);
  function->size = dict["/Size"].Numbers<int32_t>();
  function->bitsPerSample = readCount(dict["/BitsPerSample"], kBadFunction);
  // Only 3 selects cubic interpolation; an absent or different order is read as linear.
  function->order = dict["/Order"].Int() == kCubic ? kCubic : 1;
  const size_t limits = dict["/Domain"].Numbers().size();
  // Each input has a lower and an upper limit, so a /Size of two numbers needs a /Domain of four.
  // Only the count is used here; readFunction stores the domain.
  require(2 * function->size.size() == limits, kBadFunction);
  require(function->bitsPerSample >= 1 && function->bitsPerSample <= 32, kBadFunction);
  // Optional, but when present it needs a pair for each input, as /Decode needs one for each
  // output.
  if (dict["/Encode"].Get(function->encode)) require(function->encode.size() == limits, kBadFunction);
  if (dict["/Decode"].Get(function->decode))
    require(function->decode.size() == function->range.size(), kBadFunction);
  function->samples.AttachBuffer(decodeStream(dict));
  return function;
}

std::unique_ptr<IPDFFunction> readExponential(const Dict& dict) {
  auto function = std::make_unique<CExponentialFunction>();
  readRequired(dict["/N"], function->n, kBadFunction);
  readOptional(dict["/C0"], function->c0, kObjectNumberTooLarge);
  readOptional(dict["/C1"], function->c1, kObjectNumberTooLarge);
  dict["/Range"].Get(function->range);
  return function;
}

std::unique_ptr<IPDFFunction> readStitching(Import& importer, const Dict& dict) {
  auto function = std::make_unique<CStitchingFunction>();
  readNumbers(dict["/Bounds"], function->bounds);
  readNumbers(dict["/Encode"], function->encode);
  dict["/Range"].Get(function->range);
  require(dict["/Functions"].IsArray(), kBadFunction);
  function->functions = readFunctionArray(importer, dict["/Functions"]);
  // The bounds separate the functions: 0.3 and 0.7 make three intervals and need three functions.
  require(function->functions.size() == function->bounds.size() + 1, kBadFunction);
  return function;
}

std::unique_ptr<IPDFFunction> readCalculator(const Dict& dict) {
  auto function = std::make_unique<CPostScriptFunction>();
  // Required here, while exponential and stitching functions may omit it.
  readNumbers(dict["/Range"], function->range);
  function->program.AttachBuffer(decodeStream(dict));
  return function;
}

std::unique_ptr<IPDFFunction> readByType(Import& importer, const Dict& dict) {
  switch (readCount(dict["/FunctionType"], kBadFunction)) {
    case kSampled:
      return readSampled(dict);
    case kExponential:
      return readExponential(dict);
    case kStitching:
      return readStitching(importer, dict);
    case kCalculator:
      return readCalculator(dict);
    default:
      throw DEDIRO::CDrvException(kBadFunction);
  }
}

}  // namespace

IPDFFunction* readFunction(Import& importer, const Value& value) {
  MapSlot<IPDFFunction> slot(importer, value, kBadFunction);
  if (slot.Known()) return slot.Known();
  // The function is still being read further up, so it contains itself and would recurse without
  // end.
  require(!slot.IsCycle(), kBadFunction);
  const Dict dict = requireDict(value, kBadFunction);
  std::unique_ptr<IPDFFunction> function = readByType(importer, dict);
  readNumbers(dict["/Domain"], function->domain);
  require(function->domain.size() >= 2, kBadFunction);
  // The list owns the function; the pointer kept in the map stays good when the list grows, as
  // only the owning pointers move.
  return slot.Keep(*importer.context.doc.resources->functions.emplace_back(std::move(function)));
}

std::vector<IPDFFunction*> readFunctionArray(Import& importer, const Value& value) {
  // A single function gives a list of one, so callers need not tell the cases apart.
  if (!value.IsArray()) return {readFunction(importer, value)};
  // An array that is an object of its own can lead back to itself through functions that are none.
  struct ArrayRole {};
  MapSlot<std::vector<IPDFFunction*>, ArrayRole> slot(importer, value, kBadFunction);
  if (slot.Known()) return *slot.Known();
  require(!slot.IsCycle(), kBadFunction);
  std::vector<IPDFFunction*> functions;
  for (const Value& item : value.AsArray()) functions.push_back(readFunction(importer, item));
  // The document keeps a copy for the next reference to this array. An array written in place has
  // the number 0 and is not kept.
  if (value.ObjectNumber() != 0)
    slot.Keep(importer.context.doc.Create<std::vector<IPDFFunction*>>(functions));
  return functions;
}

TFunctionOrName readFunctionOrName(Import& importer, const Value& value) {
  requireObject(value);
  if (!value || value.IsName()) return {.name = value.Name()};
  // A function is a dictionary or a stream here; an array or a number fails.
  require(value.IsDict(), kObjectNumberTooLarge);
  return {.object = readFunction(importer, value)};
}

std::vector<TFunctionOrName> readTransferFunctions(Import& importer, const Value& value) {
  constexpr size_t kColorants = 4;
  if (!value) return {};
  if (!value.IsArray()) return {readFunctionOrName(importer, value)};
  const Array items = value.AsArray();
  std::vector<TFunctionOrName> functions;
  for (size_t i = 0; i < kColorants; ++i) {
    // Fewer than four entries fail, and those after the fourth are not read.
    require(static_cast<bool>(items[i]), kObjectNumberTooLarge);
    functions.push_back(readFunctionOrName(importer, items[i]));
  }
  return functions;
}

}  // namespace Vidudi
