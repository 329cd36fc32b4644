/*
 * Keeps the information entries of a document in a list, in the order they were added, and writes
 * them out as one dictionary. An entry is identified by its key together with its name; setting,
 * importing, looking up and removing all search through find. Writing goes over the list once and
 * adds what is derived rather than stored: the PDF/X keys from pdfVersion, both dates from the
 * writer, and the trapping state. Custom entries that would repeat a key are held back at that
 * point, not when they are set.
 */
#include "objects/catalog/doc_info.h"

#include <algorithm>
#include <utility>

#include "foundation/text/caller_text.h"
#include "objects/core/key_writer.h"
#include "objects/core/name_text.h"
#include "objects/core/standard_names.h"

namespace Vidudi {
namespace {

// By entry; a PDF/X version is never stored, custom entries have keys of their own.
constexpr auto kKeys = std::span(kInfoKeys).first<diPDFX_Ver>();
// What the document itself says.
constexpr std::string_view kOwnKeys[] = {"/CreationDate", "/ModDate", "/Trapped", "/GTS_PDFXVersion",
                                         "/GTS_PDFXConformance"};

// From pvPDFX1a_2001 on.
constexpr PDFXVersion kPDFXVersions[] = {{"PDF/X-1:2001", "PDF/X-1a:2001"},
                                         {"PDF/X-1:2003", "PDF/X-1a:2003"},
                                         {"PDF/X-3:2002", {}},
                                         {"PDF/X-3:2003", {}}};

// For other keys the name is dropped whatever the caller passed, so that find matches them by key
// alone. A custom entry without a name is kept as "/".
TPDFName nameOf(int32_t key, std::string_view name) {
  if (key != diCustom) return {};
  return TPDFName(name.empty() ? "/" : name);
}

}  // namespace

// The distance from pvPDFX1a_2001 is the index: two above it gives "PDF/X-3:2002" with an empty
// conformance.
PDFXVersion pdfxVersionOf(int32_t pdfVersion) {
  const bool isPDFX = pdfVersion >= pvPDFX1a_2001 && pdfVersion - pvPDFX1a_2001 < std::ssize(kPDFXVersions);
  return isPDFX ? kPDFXVersions[pdfVersion - pvPDFX1a_2001] : PDFXVersion();
}

// Returns entries_.size() when nothing matches, so callers must compare before they use the index.
size_t CPDFDocInfo::find(int32_t key, const TPDFName& name) const {
  const auto entry = std::find_if(entries_.begin(), entries_.end(), [&](const TDocInfoEntry& candidate) {
    return candidate.key == key && isSameName(candidate.name, name);
  });
  return static_cast<size_t>(entry - entries_.begin());
}

// The pointer leads into the vector and is good only until entries are added or removed.
const TDocInfoEntry* CPDFDocInfo::FindDocInfoEntry(int32_t key, std::string_view name) const {
  const size_t index = find(key, nameOf(key, name));
  return index < entries_.size() ? &entries_[index] : nullptr;
}

void CPDFDocInfo::SetDocInfoEntry(int32_t key, std::string_view name, DEDIRO::TDualString value) {
  if (value.empty()) return RemoveDocInfoEntry(key, name);
  DEDIRO::handOut(value);  // callers may hold it while the entries move
  TPDFName entryName = nameOf(key, name);
  const size_t index = find(key, entryName);
  if (index < entries_.size()) {
    // Replacing in place keeps the position of the entry in the written dictionary.
    entries_[index].value = std::move(value);
  } else {
    entries_.push_back({key, std::move(entryName), std::move(value)});
  }
}

void CPDFDocInfo::RemoveDocInfoEntry(int32_t key, std::string_view name) {
  const size_t index = find(key, nameOf(key, name));
  if (index < entries_.size()) entries_.erase(entries_.begin() + static_cast<ptrdiff_t>(index));
}

void CPDFDocInfo::AddImportedDocInfoEntry(TDocInfoEntry entry) {
  // The PDF/X version follows from pdfVersion at writing time, so an imported one is dropped.
  if (entry.value.empty() || entry.key == diPDFX_Ver) return;
  DEDIRO::handOut(entry.value);
  if (find(entry.key, entry.name) == entries_.size()) entries_.push_back(std::move(entry));
}

// A custom entry may be named like one of the others; a key must not come twice.
bool CPDFDocInfo::isWrittenOtherwise(const TPDFName& name) const {
  // These names are refused even when the key itself stays out of the file, as "/Trapped" may.
  if (std::find(std::begin(kOwnKeys), std::end(kOwnKeys), name.text()) != std::end(kOwnKeys)) return true;
  // The position in the table is also the entry's key. A custom entry with a standard name is
  // therefore held back only while that standard entry is set.
  const auto key = std::find(std::begin(kKeys), std::end(kKeys), name.text()) - std::begin(kKeys);
  return key < std::ssize(kKeys) && FindDocInfoEntry(static_cast<int32_t>(key));
}

int32_t CPDFDocInfo::WriteObject(ObjectWriter& writer) {
  ObjectDict keys(writer, GetNumber());
  const PDFXVersion pdfx = pdfxVersionOf(pdfVersion);
  const bool isPDFX = !pdfx.version.empty();
  if (isPDFX) keys.String("/GTS_PDFXVersion", pdfx.version);
  if (!pdfx.conformance.empty()) keys.String("/GTS_PDFXConformance", pdfx.conformance);
  for (const TDocInfoEntry& entry : entries_) {
    // An entry whose key is neither in the table nor diCustom is passed over without an error.
    if (entry.key >= 0 && entry.key < std::ssize(kKeys)) {
      keys.Text(kKeys[entry.key], entry.value);
    } else if (entry.key == diCustom && !isWrittenOtherwise(entry.name)) {
      keys.Text(entry.name.token(), entry.value);
    }
  }
  keys.Text("/CreationDate", writer.writeDate);
  keys.Text("/ModDate", writer.writeDate);
  // PDF/X wants to know; everybody else only when it was said.
  if (trapped || isPDFX) keys.Name("/Trapped", trapped.value_or(false) ? "/True" : "/False");
  return keys.End();
}

}  // namespace Vidudi
