/*
 * Collects the replacement texts of marked content whose shown text changes, and removes them in
 * two stages. While the page is being edited, Outdate returns the entries to cut from the content
 * itself and notes identifiers and shared property lists. Forget then changes those lists and the
 * structure tree, once the new content is in place. Until then nothing outside the content is
 * touched, so an abandoned edit leaves it whole.
 */
#include "interpreter/text/mark_texts.h"

#include <algorithm>
#include <string_view>
#include <utility>

#include "document/state/structure.h"
#include "foundation/syntax/name.h"
#include "interpreter/parser/content_parser.h"

namespace Vidudi {
namespace {

using DEDIRO::ResourceKind;

constexpr std::string_view kTexts[] = {"/ActualText", "/Alt", "/E"};
constexpr std::string_view kIdentifier = "/MCID";

int32_t toIdentifier(double number) {
  // Clamping comes before the cast, which would be undefined for a number out of range: 5e9
  // becomes INT32_MAX, -7 becomes -1, and 3.7 is cut to 3.
  return static_cast<int32_t>(std::clamp<double>(number, -1, INT32_MAX));
}

// Each key of the list is followed by its value.
template <class Visit>
void forEachEntry(DataList& properties, Visit visit) {
  // A last key without a value is skipped.
  for (size_t i = 0; i + 1 < properties.size(); i += 2) {
    const auto* key = dynamic_cast<const CPDFDataName*>(properties[i].get());
    if (key) visit(key->value.text(), properties[i + 1]);
  }
}

}  // namespace

std::vector<ByteRange> MarkTexts::Outdate(ByteRange properties) {
  if (properties.size() == 0) return {};
  ContentTokenizer tokens(page_.content.Contents(), properties.start);
  if (tokens.Peek() == '/') {
    const CPDFPage* holder = findResourcesInForce(page_);
    const std::string_view name = tokens.Text(properties);
    auto* list = holder ? holder->FindResourceByName(ResourceKind::OCGroup, name) : nullptr;
    // A named list lies outside the content, so there is nothing to cut here and it waits for
    // Forget.
    if (list) shared_.push_back(static_cast<CPDFOCGroup*>(list));
    return {};
  }
  std::vector<ByteRange> texts;
  // Steps over the "<<" that opens the dictionary.
  tokens.Advance(2);
  for (tokens.SkipSpaceAndComments(); tokens.Peek() == '/'; tokens.SkipSpaceAndComments()) {
    const size_t start = tokens.Offset();
    const std::string_view key = tokens.Text(tokens.ReadWord());
    tokens.SkipSpaceAndComments();
    if (DEDIRO::IsSameName(key, kIdentifier))
      contents_.push_back(toIdentifier(ContentTokenizer(tokens).ReadNumber()));
    // The number above was read through a copy of the tokenizer, so the value is still ahead and
    // is skipped here for each key alike. For "/MCID 5 /Alt (a)" this notes 5 and returns the
    // range of "/Alt (a)".
    tokens.SkipValue();
    if (DEDIRO::FindName(kTexts, key) >= 0) texts.push_back({start, tokens.Offset()});
  }
  return texts;
}

void MarkTexts::Forget(Context& context) {
  // The lists go first because they can add identifiers for the loop below. Both collections are
  // emptied as they are taken, so a second call finds nothing.
  for (CPDFOCGroup* list : std::exchange(shared_, {})) {
    forEachEntry(list->properties, [&](const std::string& key, std::unique_ptr<CPDFDataBase>& value) {
      const auto* number = dynamic_cast<const CPDFDataNumber*>(value.get());
      if (key == kIdentifier && number) contents_.push_back(toIdentifier(number->value));
      // Null replaces the value alone, which keeps keys and values paired while the list is being
      // walked.
      if (std::ranges::count(kTexts, key) > 0) value = std::make_unique<CPDFDataNull>();
    });
  }
  CPDFStructTreeRoot* tree = context.doc.structure->tree.get();
  for (const int32_t mcid : std::exchange(contents_, {})) {
    if (tree) tree->ForgetTexts(page_, mcid);
  }
}

}  // namespace Vidudi
