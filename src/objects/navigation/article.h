// Articles: text that runs over several places of the document. A thread lists these places, its beads, in
// the order in which they are read.
//
//   TArticleThread& thread = articles.Add();
//   thread.AddBead(&page, {50, 50, 300, 800});
//
// The ring of the beads and the pages' lists of them are made by Link, before the document is numbered.
#pragma once

#include <array>
#include <cstdint>
#include <memory>
#include <vector>

#include "foundation/text/text.h"
#include "objects/core/object.h"

namespace Vidudi {

class CPDFPage;
class TArticleThread;

class TArticleBead : public DEDIRO::CBaseObject {
 public:
  int32_t WriteObject(ObjectWriter& writer) override;

  CPDFPage* page = nullptr;      // a bead without one is left out
  std::array<double, 4> rect{};  // x1, y1, x2, y2

  // Of an imported bead: its object number in that file, and that of the bead behind it. They give the order
  // when the beads arrive page by page.
  uint32_t inputNumber = 0;
  uint32_t inputNext = 0;

 private:
  friend class TArticleThread;
  const TArticleThread* thread_ = nullptr;
  const TArticleBead* next_ = nullptr;
  const TArticleBead* previous_ = nullptr;
};

class TArticleThread : public DEDIRO::CBaseObject {
 public:
  TArticleBead& AddBead(CPDFPage* page, const std::array<double, 4>& rect);
  // Closes the ring, which begins with the first bead of the list, and enters each bead on its page.
  void Link();

  int32_t WriteObject(ObjectWriter& writer) override;
  void VisitParts(const PartVisitor& visit) override;

  DEDIRO::TDualString title;
  std::vector<std::unique_ptr<TArticleBead>> beads;

 private:
  void followInputOrder();
};

// The threads of a document. As an object it is the array of the catalogue's "/Threads".
class ArticleThreads : public DEDIRO::CBaseObject {
 public:
  TArticleThread& Add() { return *threads.emplace_back(std::make_unique<TArticleThread>()); }
  // Threads without beads are no longer in use afterwards, and without any other thread the array is not.
  void Link();

  int32_t WriteObject(ObjectWriter& writer) override;
  void VisitParts(const PartVisitor& visit) override;

  std::vector<std::unique_ptr<TArticleThread>> threads;  // the index is the handle
};

}  // namespace Vidudi
