// A line sweeps upwards and stops at the height of each vertex. In the beam between two stops the edges are
// straight and go right through, so counting them from the left tells which of them bound the result. That
// changes only at a stop or where two edges cross. The stretches of boundary found in this way, and the level
// ones where the inside below a stop differs from that above, are joined end to end at last.
#include "metafile/geometry/polygon_clipper.h"

#include <algorithm>
#include <cmath>
#include <numeric>
#include <queue>
#include <tuple>
#include <utility>

#include "foundation/errors.h"

namespace Vidudi {
namespace {

constexpr double kMaxCoordinate = 1e100;  // products of two stay finite
constexpr int64_t kFreeSteps = 20'000'000;
constexpr int64_t kStepsPerEdge = 64;
constexpr int64_t kStepsPerCrossing = 32;
constexpr int64_t kStepsToSort = 50;  // an edge, or a segment of the result

// How often the contours of the subject and of the clip polygon wind round a place.
struct Winding {
  int32_t subject = 0;
  int32_t clip = 0;
  Winding operator+(const Winding& other) const { return {subject + other.subject, clip + other.clip}; }
};

struct Edge {
  TVertex bottom, top;
  Winding step;  // from its left to its right

  double XAt(double y) const {
    if (y >= top.y) return top.x;
    return bottom.x + (top.x - bottom.x) * ((y - bottom.y) / (top.y - bottom.y));
  }
};

// A piece of the result's boundary; the inside is on its right.
struct Segment {
  TVertex from, to;
};

// An edge within one beam, or several that coincide there.
struct Bundle {
  const Edge* edge;
  double xBottom, xTop;
  Winding step;
  Winding left = {};
  int32_t side = 0;    // 1: the result begins at it, -1: ends, 0: it is no boundary
  TVertex since = {};  // where it took this side
};

bool isBefore(TVertex a, TVertex b) { return std::tie(a.y, a.x) < std::tie(b.y, b.x); }

bool isInside(InsideRule rule, int32_t winding) {
  return rule == InsideRule::NonZero ? winding != 0 : winding % 2 != 0;
}

class Sweep {
 public:
  Sweep(TPolygonOp operation, InsideRule subjectRule, InsideRule clipRule)
      : operation_(operation), subjectRule_(subjectRule), clipRule_(clipRule) {}

  // Contours that do not touch `limit`, when there is one, and edges above or below it cannot change the
  // result.
  void AddEdges(const TPolygon& polygon, Winding unit, const TBounds* limit);
  std::vector<Segment> Run();
  int64_t StepsTaken() const { return stepsTaken_; }

 private:
  struct Crossing {
    double along;  // 0 at the bottom of the beam, 1 at its top
    size_t place;  // of the left bundle
    const Edge *left, *right;
    bool operator<(const Crossing& other) const { return along > other.along; }
  };

  bool isInResult(Winding winding) const;
  int32_t sideOf(const Bundle& bundle) const {
    return isInResult(bundle.left + bundle.step) - isInResult(bundle.left);
  }
  void enterBeam(double bottom, double top);
  void joinBeams(double y);
  void crossBundles(double bottom, double top);
  void noteCrossing(size_t place);
  void endStretch(const Bundle& bundle, TVertex at);
  void spend(int64_t steps);

  TPolygonOp operation_;
  InsideRule subjectRule_, clipRule_;
  std::vector<Edge> edges_;  // by their lower ends
  size_t nextEdge_ = 0;
  std::vector<Bundle> active_;         // one for each edge of the beam
  std::vector<Bundle> below_, above_;  // from left to right, on the two sides of the stop
  std::priority_queue<Crossing> crossings_;
  std::vector<Segment> boundary_;
  int64_t stepsTaken_ = 0, mostSteps_ = kFreeSteps;
};

void Sweep::AddEdges(const TPolygon& polygon, Winding unit, const TBounds* limit) {
  const auto isSane = [](TVertex v) {
    return std::abs(v.x) < kMaxCoordinate && std::abs(v.y) < kMaxCoordinate;
  };
  for (const TContour& contour : polygon.contours) {
    if (contour.size() < 3 || !std::all_of(contour.begin(), contour.end(), isSane)) continue;
    TBounds bounds;
    for (const TVertex& vertex : contour) bounds.Add(vertex);
    if (limit && !limit->Touches(bounds)) continue;

    TVertex from = contour.back();
    for (const TVertex& to : contour) {
      const bool isBeside =
          limit && (std::max(from.y, to.y) < limit->yMin || std::min(from.y, to.y) > limit->yMax);
      if (from.y < to.y && !isBeside) edges_.push_back({from, to, unit});
      if (from.y > to.y && !isBeside) edges_.push_back({to, from, {-unit.subject, -unit.clip}});
      from = to;
    }
  }
}

std::vector<Segment> Sweep::Run() {
  stepsTaken_ = kStepsToSort * std::ssize(edges_);
  mostSteps_ += kStepsPerEdge * std::ssize(edges_) + stepsTaken_;
  std::stable_sort(edges_.begin(), edges_.end(),
                   [](const Edge& a, const Edge& b) { return a.bottom.y < b.bottom.y; });
  std::vector<double> stops;
  for (const Edge& edge : edges_) stops.insert(stops.end(), {edge.bottom.y, edge.top.y});
  std::sort(stops.begin(), stops.end());
  stops.erase(std::unique(stops.begin(), stops.end()), stops.end());

  for (size_t i = 0; i < stops.size(); ++i) {
    const double top = stops[std::min(i + 1, stops.size() - 1)];
    enterBeam(stops[i], top);
    joinBeams(stops[i]);
    crossBundles(stops[i], top);
    std::swap(below_, above_);
  }
  stepsTaken_ += kStepsToSort * std::ssize(boundary_);
  return std::move(boundary_);
}

bool Sweep::isInResult(Winding winding) const {
  const bool subject = isInside(subjectRule_, winding.subject);
  const bool clip = isInside(clipRule_, winding.clip);
  switch (operation_) {
    case poDifference:
      return subject && !clip;
    case poIntersection:
      return subject && clip;
    case poXor:
      return subject != clip;
    default:
      return subject || clip;
  }
}

void Sweep::enterBeam(double bottom, double top) {
  std::erase_if(active_, [&](const Bundle& one) { return one.edge->top.y <= bottom; });
  for (; nextEdge_ < edges_.size() && edges_[nextEdge_].bottom.y <= bottom; ++nextEdge_) {
    const Edge& edge = edges_[nextEdge_];
    active_.push_back({.edge = &edge, .xBottom = 0, .xTop = edge.bottom.x, .step = edge.step});
  }
  for (Bundle& one : active_) one.xBottom = std::exchange(one.xTop, one.edge->XAt(top));
  const auto isLeftOf = [](const Bundle& a, const Bundle& b) {
    return std::tie(a.xBottom, a.xTop, a.edge) < std::tie(b.xBottom, b.xTop, b.edge);
  };
  if (!std::is_sorted(active_.begin(), active_.end(), isLeftOf))
    std::sort(active_.begin(), active_.end(), isLeftOf);
  spend(std::ssize(active_));

  above_.clear();
  for (const Bundle& one : active_) {
    if (!above_.empty() && above_.back().xBottom == one.xBottom && above_.back().xTop == one.xTop)
      above_.back().step = above_.back().step + one.step;
    else
      above_.push_back(one);
  }
  Winding winding;
  for (Bundle& bundle : above_) {
    bundle.left = std::exchange(winding, winding + bundle.step);
    bundle.side = sideOf(bundle);
    bundle.since = {bundle.xBottom, bottom};
  }
}

// Walks along a stop, past the bundles that arrive from below and those that leave upwards.
void Sweep::joinBeams(double y) {
  auto lower = below_.begin();
  auto upper = above_.begin();
  int32_t excess = 0;  // 1: only the place below the stop is inside, -1: only that above
  TVertex last;
  const auto passTo = [&](double x, int32_t change) {
    const TVertex here{x, y};
    if (excess != 0 && here != last)
      boundary_.push_back(excess > 0 ? Segment{last, here} : Segment{here, last});
    last = here;
    excess += change;
  };

  while (lower != below_.end() || upper != above_.end()) {
    const bool hasBoth = lower != below_.end() && upper != above_.end();
    if (hasBoth && excess == 0 && lower->edge == upper->edge && lower->side == upper->side) {
      (upper++)->since = (lower++)->since;
    } else if (hasBoth ? lower->xTop <= upper->xBottom : lower != below_.end()) {
      endStretch(*lower, {lower->xTop, y});
      if (lower->side != 0) passTo(lower->xTop, lower->side);
      ++lower;
    } else {
      if (upper->side != 0) passTo(upper->xBottom, -upper->side);
      ++upper;
    }
  }
}

// Lets neighbours change places, the lowest crossing first, until the bundles stand as at the top of the
// beam.
void Sweep::crossBundles(double bottom, double top) {
  for (size_t place = 0; place + 1 < above_.size(); ++place) noteCrossing(place);
  while (!crossings_.empty()) {
    const Crossing crossing = crossings_.top();
    crossings_.pop();
    Bundle& left = above_[crossing.place];
    Bundle& right = above_[crossing.place + 1];
    if (left.edge != crossing.left || right.edge != crossing.right) continue;
    spend(kStepsPerCrossing);

    const Bundle& steeper =
        std::abs(left.xTop - left.xBottom) < std::abs(right.xTop - right.xBottom) ? left : right;
    const TVertex at{std::lerp(steeper.xBottom, steeper.xTop, crossing.along),
                     std::lerp(bottom, top, crossing.along)};
    std::swap(left, right);
    left.left = right.left;
    right.left = left.left + left.step;
    for (Bundle* bundle : {&left, &right}) {
      if (sideOf(*bundle) == bundle->side) continue;
      endStretch(*bundle, at);
      bundle->side = sideOf(*bundle);
      bundle->since = at;
    }
    if (crossing.place > 0) noteCrossing(crossing.place - 1);
    if (crossing.place + 2 < above_.size()) noteCrossing(crossing.place + 1);
  }
}

void Sweep::noteCrossing(size_t place) {
  const Bundle& left = above_[place];
  const Bundle& right = above_[place + 1];
  if (left.xTop <= right.xTop) return;
  const double gap = right.xBottom - left.xBottom;
  crossings_.push({gap / (gap + (left.xTop - right.xTop)), place, left.edge, right.edge});
}

void Sweep::endStretch(const Bundle& bundle, TVertex at) {
  if (bundle.side == 0 || bundle.since == at) return;
  boundary_.push_back(bundle.side > 0 ? Segment{bundle.since, at} : Segment{at, bundle.since});
}

void Sweep::spend(int64_t steps) {
  stepsTaken_ += steps;
  if (stepsTaken_ > mostSteps_) throw DEDIRO::CDrvException(kTooEntangled);
}

bool isStraight(TVertex a, TVertex b, TVertex c) {
  return (b.x - a.x) * (c.y - b.y) == (b.y - a.y) * (c.x - b.x);
}

// Adds a loop without the vertices at which it goes straight on; its highest vertex comes last.
void addLoop(TPolygon& polygon, TContour loop) {
  std::rotate(loop.begin(), std::max_element(loop.begin(), loop.end(), isBefore) + 1, loop.end());
  TContour corners;
  for (size_t i = 0; i + 1 < loop.size(); ++i)
    if (!isStraight(corners.empty() ? loop.back() : corners.back(), loop[i], loop[i + 1]))
      corners.push_back(loop[i]);
  corners.push_back(loop.back());
  if (corners.size() >= 3) polygon.contours.push_back(std::move(corners));
}

// As many segments leave a vertex as arrive at it, so following them always leads back to a vertex of the
// trail, and what lies between is a contour. A vertex is known by the index of the first segment that leaves
// it.
TPolygon joinSegments(std::vector<Segment> segments) {
  std::stable_sort(segments.begin(), segments.end(),
                   [](const Segment& a, const Segment& b) { return isBefore(a.from, b.from); });
  const auto vertexAt = [&](TVertex point) {
    const auto first = std::partition_point(segments.begin(), segments.end(), [&](const Segment& segment) {
      return isBefore(segment.from, point);
    });
    return static_cast<size_t>(first - segments.begin());
  };
  std::vector<size_t> nextExit(segments.size() + 1);
  std::iota(nextExit.begin(), nextExit.end(), size_t{0});
  const auto hasExit = [&](size_t vertex) {
    return nextExit[vertex] < segments.size() && segments[nextExit[vertex]].from == segments[vertex].from;
  };

  TPolygon polygon{.rule = InsideRule::NonZero};
  std::vector<size_t> trail;
  std::vector<bool> isOnTrail(segments.size() + 1);
  for (size_t start = 0; start < segments.size(); ++start) {
    if (start > 0 && segments[start].from == segments[start - 1].from) continue;
    for (size_t vertex = start; hasExit(vertex);) {
      trail.push_back(vertex);
      isOnTrail[vertex] = true;
      vertex = vertexAt(segments[nextExit[vertex]++].to);

      TContour loop;
      for (; isOnTrail[vertex]; trail.pop_back()) {
        loop.push_back(segments[trail.back()].from);
        isOnTrail[trail.back()] = false;
      }
      std::reverse(loop.begin(), loop.end());
      if (!loop.empty()) addLoop(polygon, std::move(loop));
    }
  }
  return polygon;
}

}  // namespace

void AddContour(TPolygon& polygon, std::span<const TVertex> contour) {
  polygon.contours.emplace_back(contour.begin(), contour.end());
}

TBounds PolygonBounds(const TPolygon& polygon) {
  TBounds bounds;
  for (const TContour& contour : polygon.contours)
    for (const TVertex& vertex : contour) bounds.Add(vertex);
  return bounds;
}

TPolygon ClipPolygons(TPolygonOp operation, const TPolygon& subject, const TPolygon& clip,
                      int64_t* stepsLeft) {
  const TBounds subjectBounds = PolygonBounds(subject);
  const TBounds clipBounds = PolygonBounds(clip);
  const bool staysInSubject = operation == poIntersection || operation == poDifference;
  Sweep sweep(operation, subject.rule, clip.rule);
  sweep.AddEdges(subject, {.subject = 1}, operation == poIntersection ? &clipBounds : nullptr);
  sweep.AddEdges(clip, {.clip = 1}, staysInSubject ? &subjectBounds : nullptr);
  std::vector<Segment> boundary = sweep.Run();
  if (stepsLeft && (*stepsLeft -= sweep.StepsTaken()) < 0) throw DEDIRO::CDrvException(kTooEntangled);
  return joinSegments(std::move(boundary));
}

}  // namespace Vidudi
