/*
 * Sorts the beads of a thread into reading order, ties them into a ring and writes threads and
 * beads as objects that refer to each other. ArticleThreads::Link has to run before the writing:
 * it sets the links that the beads write and takes empty threads out of use. Each run also appends
 * the beads to the lists of their pages, so a second run would enter them twice.
 */
#include "objects/navigation/article.h"

#include <algorithm>
#include <unordered_map>
#include <utility>

#include "objects/core/key_writer.h"
#include "objects/core/pdf_text.h"
#include "objects/page/page.h"

namespace Vidudi {

int32_t TArticleBead::WriteObject(ObjectWriter& writer) {
  ObjectDict keys(writer, GetNumber());
  keys.Ref("/T", thread_);
  keys.Ref("/N", next_);
  keys.Ref("/V", previous_);
  keys.Ref("/P", page);
  keys.Reals("/R", rect);
  return keys.End();
}

TArticleBead& TArticleThread::AddBead(CPDFPage* page, const std::array<double, 4>& rect) {
  TArticleBead& bead = *beads.emplace_back(std::make_unique<TArticleBead>());
  bead.page = page;
  bead.rect = rect;
  return bead;
}

// Behind each bead come those that followed it in the imported file, as far as they are here.
void TArticleThread::followInputOrder() {
  std::unordered_map<uint32_t, size_t> places;
  for (size_t i = 0; i < beads.size(); ++i) {
    // Beads with number 0 stay out of the map, so an inputNext of 0 leads nowhere.
    if (beads[i]->inputNumber != 0) places.emplace(beads[i]->inputNumber, i);
  }
  if (places.empty()) return;
  std::vector<std::unique_ptr<TArticleBead>> ordered;
  for (size_t start = 0; start < beads.size(); ++start) {
    for (size_t at = start; beads[at];) {
      // Looked up before the move, which empties the place. The walk ends at an empty place, so a
      // closed chain ends too. Beads 10, 11, 12 followed by 12, 10, 11 come out as 10, 12, 11.
      const auto next = places.find(beads[at]->inputNext);
      ordered.push_back(std::move(beads[at]));
      if (next != places.end()) at = next->second;
    }
  }
  beads = std::move(ordered);
}

void TArticleThread::Link() {
  followInputOrder();
  // Done after the sorting, because a bead that is dropped here may still connect its neighbours.
  std::erase_if(beads, [](const auto& bead) { return !bead->page || !bead->page->IsInUse(); });
  if (beads.empty()) return ClearInUse();
  // Starting from the last bead closes the ring; a single bead refers to itself.
  TArticleBead* previous = beads.back().get();
  for (const auto& bead : beads) {
    bead->thread_ = this;
    bead->previous_ = previous;
    previous->next_ = bead.get();
    previous = bead.get();
    bead->page->beads.push_back(bead.get());
  }
}

int32_t TArticleThread::WriteObject(ObjectWriter& writer) {
  ObjectDict keys(writer, GetNumber());
  {
    const SubDict info = keys.Dict("/I");
    WriteEntry(title, "/Title", writer);
  }
  // Needs at least one bead, which Link ensures for threads in use.
  keys.Ref("/F", beads.front().get());
  return keys.End();
}

void TArticleThread::VisitParts(const PartVisitor& visit) {
  for (const auto& bead : beads) visit(bead.get());
}

void ArticleThreads::Link() {
  for (const auto& thread : threads) thread->Link();
  if (std::ranges::none_of(threads, &TArticleThread::IsInUse)) ClearInUse();
}

int32_t ArticleThreads::WriteObject(ObjectWriter& writer) {
  writer.BeginObjRaw(GetNumber());
  KeyWriter(writer).Refs("", threads);
  return writer.EndObjRaw();
}

void ArticleThreads::VisitParts(const PartVisitor& visit) {
  for (const auto& thread : threads) visit(thread.get());
}

}  // namespace Vidudi
