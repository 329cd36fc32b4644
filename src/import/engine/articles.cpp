/*
 * Rebuilds the article threads of an input from the beads found on its pages. ReadPageBeads stores
 * the beads as pages come in, and ImportArticleThreads has to run after the last of them, since it
 * groups what is stored by then. threadOf finds the thread of a bead by walking the ring and
 * remembers the answer for the beads it passed. Beads keep the order in which they were collected,
 * except that the first one of a thread is moved to the front.
 */
#include "import/engine/articles.h"

#include <algorithm>
#include <string>
#include <utility>

#include "document/context.h"
#include "document/state/navigation.h"

namespace Vidudi {
namespace {

using namespace DEDIRO;

// Viewers list articles by their titles, so each gets one of its own.
TDualString titleOf(const Value& thread, size_t beadIndex, std::unordered_set<std::u16string>& taken) {
  const Value title = thread["/I"]["/Title"];
  if (!title.IsString()) {
    return TDualString("Restored thread object " + std::to_string(thread.ObjectNumber()) +
                       " 0 obj by Vidudi!");
  }
  // Titles already in the document count as taken too. A second "News" met at bead 7 becomes
  // "Duplicate title index 7 changed by Vidudi!".
  if (taken.insert(title.Text().toUnicode()).second) return title.Text();
  return TDualString("Duplicate title index " + std::to_string(beadIndex) + " changed by Vidudi!");
}

void beginWith(TArticleThread& thread, uint32_t firstBead) {
  const auto isFirst = [&](const auto& bead) { return bead->inputNumber == firstBead; };
  const auto first = std::ranges::find_if(thread.beads, isFirst);
  // Only this bead moves: with C as the first, A B C D becomes C A B D. If it was not collected,
  // the order stays.
  if (first != thread.beads.end()) std::rotate(thread.beads.begin(), first, first + 1);
}

}  // namespace

void ArticleCollector::ReadPageBeads(const Value& beads, CPDFPage& page) {
  for (const Value& object : beads.AsArray()) {
    const Dict bead = object.AsDict();
    const std::optional<Box> rect = bead["/R"].Rect();
    if (!rect || !bead["/N"].ObjectNumber() || !bead["/V"].ObjectNumber()) continue;
    // The number is entered only after the other checks. A bead listed on two pages belongs to the
    // one read first.
    if (object.ObjectNumber() == 0 || !collected_.insert(object.ObjectNumber()).second) continue;
    const double sx = import_.scaleX;
    const double sy = import_.scaleY;
    beads_.push_back({object, &page, {(*rect)[0] * sx, (*rect)[1] * sy, (*rect)[2] * sx, (*rect)[3] * sy}});
  }
}

// Only the first bead of a thread has to name it; the others lead there along the ring.
Value ArticleCollector::threadOf(Value bead) {
  std::vector<uint32_t> passed;
  Value thread;
  for (; !thread && bead.ObjectNumber() != 0; bead = bead["/N"]) {
    const auto [known, isNew] = threadsOfBeads_.try_emplace(bead.ObjectNumber());
    // Either an earlier walk entered this bead and its answer holds here too, or this walk did.
    // Then the ring has closed without a /T, and the value found is still null.
    if (!isNew) {
      thread = known->second;
      break;
    }
    passed.push_back(bead.ObjectNumber());
    thread = bead["/T"];
  }
  for (const uint32_t number : passed) threadsOfBeads_[number] = thread;
  return thread;
}

void ArticleCollector::ImportArticleThreads() {
  if (beads_.empty()) return;
  ArticleThreads& articles = import_.context.doc.navigation->articles;
  std::unordered_set<std::u16string> titles;
  for (const auto& thread : articles.threads) titles.insert(thread->title.toUnicode());

  std::unordered_map<uint32_t, TArticleThread*> threads;
  for (size_t i = 0; i < beads_.size(); ++i) {
    const Bead& source = beads_[i];
    const Value object = threadOf(source.object);
    if (object.ObjectNumber() == 0) continue;
    TArticleThread*& thread = threads[object.ObjectNumber()];
    if (!thread) {
      thread = &articles.Add();
      thread->title = titleOf(object, i, titles);
    }
    TArticleBead& bead = thread->AddBead(source.page, source.rect);
    // Kept so that beginWith can find the bead that /F names.
    bead.inputNumber = source.object.ObjectNumber();
    bead.inputNext = source.object["/N"].ObjectNumber();
  }
  for (const auto& [number, thread] : threads)
    beginWith(*thread, import_.file.GetObject(number)["/F"].ObjectNumber());
}

}  // namespace Vidudi
