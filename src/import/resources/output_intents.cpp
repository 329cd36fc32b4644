#include "import/resources/output_intents.h"

#include <algorithm>
#include <memory>
#include <unordered_set>
#include <utility>

#include "document/context.h"
#include "document/state/resources.h"
#include "import/file/keys.h"
#include "import/file/streams.h"
#include "objects/color/icc_header.h"

namespace Vidudi {
namespace {

using namespace DEDIRO;

constexpr KeyRow<CPDFOutputIntent> kIntentKeys[] = {
    {"/OutputConditionIdentifier", into<&CPDFOutputIntent::conditionIdentifier>},
    {"/Info", into<&CPDFOutputIntent::info>},
    {"/OutputCondition", into<&CPDFOutputIntent::condition>},
    {"/RegistryName", into<&CPDFOutputIntent::registryName>},
};

void readIntentProfile(const Dict& stream, CPDFOutputIntent& intent) {
  intent.profile.AttachBuffer(decodeStream(stream));
  TICCProfileInfo header;
  throwIfFailed(CheckICCProfileHeader(header, intent.profile));
  intent.colorKind = header.colorKind;
  if (!stream["/N"].Get(intent.profile.components)) throw CDrvException(kBadDictionary);
  intent.profile.components = static_cast<int32_t>(header.components);  // /N may be wrong
}

struct IntentOfInput {
  CPDFOutputIntent* intent = nullptr;
};

}  // namespace

void readOutputIntents(Import& importer, OwnedList<CPDFOutputIntent>& intents) {
  std::unordered_set<uint32_t> profiles;
  for (const Value& value : importer.file.Catalog()["/OutputIntents"].AsArray()) {
    const Dict dict = value.AsDict();
    if (!dict.Has("/OutputConditionIdentifier")) return;
    auto intent = std::make_unique<CPDFOutputIntent>();
    intent->isImported = true;
    readKeys(dict, *intent, kIntentKeys);
    if (const Value profile = dict["/DestOutputProfile"]) {
      // Intents that share a profile differ in their standard alone, which the document decides.
      if (!profiles.insert(profile.ObjectNumber()).second) continue;
      readIntentProfile(profile.AsDict(), *intent);
    }
    intents.push_back(std::move(intent));
  }
}

CPDFOutputIntent* intentOfColors(Import& importer) {
  if (!importer.Wants(ifPrepareForPDFA)) return nullptr;
  CPDFOutputIntent*& known = importer.State<IntentOfInput>().intent;
  if (known) return known;
  OwnedList<CPDFOutputIntent> own;
  const int32_t code = attempt([&] { readOutputIntents(importer, own); });
  // Several profiles contradict each other.
  auto intent = code == 0 && own.size() == 1 ? std::move(own[0]) : std::make_unique<CPDFOutputIntent>();
  auto& intents = importer.context.doc.resources->fileIntents;
  const auto same = std::ranges::find_if(intents, [&](const auto& other) {
    return std::ranges::equal(other->profile.Contents(), intent->profile.Contents());
  });
  known = same == intents.end() ? intents.emplace_back(std::move(intent)).get() : same->get();
  return known;
}

}  // namespace Vidudi
