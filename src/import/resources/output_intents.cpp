/*
 * Reads output intents for two purposes: as a list for the caller, and as the one intent that
 * gives the plain colours of an input their meaning. Both start from the same selection of
 * dictionaries. The second purpose shares intents between inputs through the document's
 * fileIntents, comparing the packed profile first and the unpacked one after that. Its answer is
 * remembered for each input, and a failure to read ends in an intent without a profile instead of
 * an exception.
 */
#include "import/resources/output_intents.h"

#include <algorithm>
#include <memory>
#include <span>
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
  // A missing /N is an error, a wrong one is not: if it says 3 and the header 4, components ends
  // up as 4.
  if (!stream["/N"].Get(intent.profile.components)) throw CDrvException(kBadDictionary);
  intent.profile.components = static_cast<int32_t>(header.components);  // /N may be wrong
}

// Intents that share a profile differ in their standard alone, which the document decides: the first counts.
std::vector<Dict> intentsIn(const CPDFFile& file) {
  std::vector<Dict> intents;
  std::unordered_set<uint32_t> profiles;
  for (const Value& value : file.Catalog()["/OutputIntents"].AsArray()) {
    const Dict dict = value.AsDict();
    // The first intent without an identifier ends the list; those before it stay.
    if (!dict.Has("/OutputConditionIdentifier")) break;
    const Value profile = dict["/DestOutputProfile"];
    // Two intents that refer to object 12 as their profile give one entry. Intents without a
    // profile are all kept.
    if (!profile || profiles.insert(profile.ObjectNumber()).second) intents.push_back(dict);
  }
  return intents;
}

std::unique_ptr<CPDFOutputIntent> readIntent(const Dict& dict) {
  auto intent = std::make_unique<CPDFOutputIntent>();
  intent->isImported = true;
  readKeys(dict, *intent, kIntentKeys);
  if (const Value profile = dict["/DestOutputProfile"]) readIntentProfile(profile.AsDict(), *intent);
  return intent;
}

// Remembers the answer for one input. The pointer does not own: the intent belongs to the
// document's fileIntents.
struct IntentOfInput {
  CPDFOutputIntent* intent = nullptr;
};

// An empty view matches nothing, because findOrAdd does not store empty packed profiles.
CPDFOutputIntent* findPacked(const std::vector<FileIntent>& intents, std::span<const uint8_t> profile) {
  const auto isSame = [&](const Bytes& packed) { return std::ranges::equal(std::span(packed), profile); };
  const auto same = std::ranges::find_if(
      intents, [&](const FileIntent& known) { return std::ranges::any_of(known.packedProfiles, isSame); });
  return same == intents.end() ? nullptr : same->intent.get();
}

// The same profile may be packed differently in two files. Then the second file finds the intent
// by its contents and adds its packed form, so a third file like it is recognised without
// unpacking. Intents with an empty profile are equal too and share one entry.
CPDFOutputIntent* findOrAdd(std::vector<FileIntent>& intents, std::unique_ptr<CPDFOutputIntent> intent,
                            Bytes packedProfile) {
  auto known = std::ranges::find_if(intents, [&](const FileIntent& other) {
    return std::ranges::equal(other.intent->profile.Contents(), intent->profile.Contents());
  });
  if (known == intents.end()) known = intents.insert(known, FileIntent{std::move(intent)});
  if (!packedProfile.empty()) known->packedProfiles.push_back(std::move(packedProfile));
  return known->intent.get();
}

}  // namespace

void readOutputIntents(Import& importer, OwnedList<CPDFOutputIntent>& intents) {
  for (const Dict& dict : intentsIn(importer.file)) intents.push_back(readIntent(dict));
}

CPDFOutputIntent* intentOfColors(Import& importer) {
  if (!importer.Wants(ifPrepareForPDFA)) return nullptr;
  CPDFOutputIntent*& known = importer.State<IntentOfInput>().intent;
  if (known) return known;
  auto& intents = importer.context.doc.resources->fileIntents;
  // Stays as it is, without a profile, if the input has no single intent or reading it fails.
  auto intent = std::make_unique<CPDFOutputIntent>();
  Bytes packedProfile;
  attempt([&] {
    const std::vector<Dict> own = intentsIn(importer.file);
    if (own.size() != 1) return;  // several profiles contradict each other
    // Many files may come with the same large profile: it need not be unpacked for each of them.
    const Dict profile = own[0]["/DestOutputProfile"].AsDict();
    // Without a usable /N the view is empty and matches nothing, so the profile goes through
    // readIntent and its checks.
    const ZlibView packed = profile["/N"].Int() ? viewZlibStream(profile) : ZlibView();
    known = findPacked(intents, packed.data);
    if (known) return;
    intent = readIntent(own[0]);
    packedProfile = Bytes(packed.data);
  });
  if (!known) known = findOrAdd(intents, std::move(intent), std::move(packedProfile));
  return known;
}

}  // namespace Vidudi
