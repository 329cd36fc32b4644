/*
 * Builds a PDF file in memory around single objects. Numbers 1 to 4 are reserved for the
 * catalogue, the page tree, the page and its content, which Finish writes after the objects under
 * test. The positions collected by recordObject then become the cross-reference table. Save calls
 * Finish itself, so a frame needs just one of the two.
 */
#include "support/object_frame.h"

#include <algorithm>
#include <fstream>

#include "objects/core/object_tree.h"

// The base is constructed before file_, so its constructor may keep the stream but not use it.
ObjectFrame::ObjectFrame() : ObjectWriter(file_) {
  file_.Write("%PDF-1.7\n%\xE2\xE3\xCF\xD3\n");
  seen_ = file_.GetSize();
}

uint32_t ObjectFrame::Number(DEDIRO::CBaseObject& object) {
  next = object.AssignNumber(next, false, true);
  return object.GetNumber();
}

int32_t ObjectFrame::Add(DEDIRO::CBaseObject& root) {
  // All parts get their numbers before the first is written, since an object may refer to a later
  // one.
  next = Vidudi::NumberObjects(root, next);
  return Vidudi::WriteObjects(root, *this);
}

std::string ObjectFrame::Text() {
  const auto bytes = file_.Contents().subspan(static_cast<size_t>(seen_));
  seen_ = file_.GetSize();
  return std::string(bytes.begin(), bytes.end());
}

void ObjectFrame::Finish(const Parts& parts) {
  const auto dictionary = [&](uint32_t number, const std::string& entries) {
    BeginObj(number);
    file_.Write(entries);
    EndObj();
  };
  dictionary(kCatalog, "/Type/Catalog/Pages " + Ref(kPages) + parts.catalog);
  // The count is not derived from parts.pages: whoever adds a reference there must raise pageCount
  // too.
  dictionary(kPages, "/Type/Pages/Count " + std::to_string(parts.pageCount) + "/Kids[" + Ref(kPage) +
                         parts.pages + "]");
  dictionary(kPage, "/Type/Page/MediaBox[0 0 200 200]/Parent " + Ref(kPages) + "/Contents " + Ref(kContent) +
                        "/Resources<<" + parts.resources + ">>" + parts.page);
  DEDIRO::CStream content(256);
  content.Write(parts.content);
  BeginObj(kContent);
  WriteStream(content, {});

  // Numbers that nobody wrote are free entries.
  const int64_t start = file_.GetPos();
  uint32_t size = next;
  for (auto [number, position] : positions_) size = std::max(size, number + 1);
  // Each entry has exactly 20 bytes with its line end, as readers find entry n by its offset.
  std::vector<std::string> entries(size, "0000000000 00000 f\r\n");
  entries[0] = "0000000000 65535 f\r\n";
  for (auto [number, position] : positions_) {
    const std::string digits = std::to_string(position);
    // Position 345 becomes 0000000345.
    entries[number] = std::string(10 - digits.size(), '0') + digits + " 00000 n\r\n";
  }
  file_.Write("xref\n0 " + std::to_string(size) + "\n");
  for (const std::string& entry : entries) file_.Write(entry);
  file_.Write("trailer\n<</Size " + std::to_string(size) + "/Root " + Ref(kCatalog) + ">>\nstartxref\n" +
              std::to_string(start) + "\n%%EOF\n");
}

bool ObjectFrame::Save(const std::string& path, const Parts& parts) {
  Finish(parts);
  const auto bytes = file_.Contents();
  std::ofstream file(path, std::ios::binary);
  file.write(reinterpret_cast<const char*>(bytes.data()), std::ssize(bytes));
  return file.good();
}
