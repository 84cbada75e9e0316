#include "roadway/solids/outline_runs.h"

#include "platform/geometry/pairing.h"

#include <algorithm>

void OutlineRuns::goOn(double station, std::vector<Outline>&& outlines) {
    if (outlines.size() != open_.size()) open_ = runsOf(outlines);
    for (size_t i = 0; i < outlines.size(); ++i) {
        if (open_[i] == none) {
            open_[i] = runs_.size();
            runs_.emplace_back();
        }
        runs_[open_[i]].stations.push_back(station);
        runs_[open_[i]].outlines.push_back(std::move(outlines[i]));
    }
}

std::vector<size_t> OutlineRuns::runsOf(std::span<const Outline> outlines) const {
    std::vector<PlanBox> before, now;
    for (const size_t run : open_)
        before.push_back(runs_[run].outlines.back().reach);
    for (const Outline& outline : outlines)
        now.push_back(outline.reach);
    std::vector<size_t> runs(outlines.size(), none);
    for (const auto& [last, next] : pairInOrder(before, now))
        runs[next] = open_[last];
    return runs;
}

// ---- Gaps

template <class Visit> static void forEachVertex(Outline& outline, const Visit& visit) {
    for (Kgm::Edge& edge : outline.wire.edges)
        for (Kgm::Vertex* vertex : {&edge.start, &edge.end})
            visit(vertex->position);
    for (Outline& hole : outline.holes)
        forEachVertex(hole, visit);
}

static bool areInOnePlace(const Outline& outline, const Outline& other) {
    const auto isSame = [](const Kgm::Edge& a, const Kgm::Edge& b) {
        return a.start.position.isEqualTo(b.start.position, Kgm::leastLength) &&
               a.end.position.isEqualTo(b.end.position, Kgm::leastLength);
    };
    return std::ranges::equal(outline.wire.edges, other.wire.edges, isSame);
}

void GapFiller::join(const CxGePoint3d& before, const CxGePoint3d& now) {
    onwards_.push_back({before, now});
    back_.push_back({now, before});
}

void GapFiller::add(const CodeList& codes, OutlineRuns& runs) {
    for (OutlineRun& run : runs.all()) {
        const size_t count = run.stations.size();
        const bool isNow = run.stations.back() == now_;
        if (count == 1 || !isNow) {
            if (isNow)
                begun_.push_back({&codes, &run});
            else if (run.stations.back() == before_ && !run.isProlonged)
                ended_.push_back({&codes, &run});
            continue;
        }
        const auto &before = run.outlines[count - 2].wire.edges, &now = run.outlines[count - 1].wire.edges;
        join(before.back().end.position, now.back().end.position);
        for (size_t i = 0; i < (before.size() == now.size() ? now.size() : 1); ++i)
            join(before[i].start.position, now[i].start.position);
    }
}

void GapFiller::fill(const DrawnSection& before, const DrawnSection& now) {
    const CxGePoint3dArray placesNow = placesInOther(before, now), placesBefore = placesInOther(now, before);
    for (size_t i = 0; i < placesNow.size(); ++i)
        onwards_.push_back({before.points[i], placesNow[i]});
    for (size_t i = 0; i < placesBefore.size(); ++i)
        back_.push_back({now.points[i], placesBefore[i]});
    // Of two that go on as each other one is enough: that of the richer cross-section.
    const bool isReversed = now.data.pointCount() > before.data.pointCount();
    const auto &first = isReversed ? begun_ : ended_, &second = isReversed ? ended_ : begun_;
    for (const Loose& each : first)
        prolong(*each.run);
    const auto outlineThere = [&](const OutlineRun& run) -> const Outline& {
        return isReversed ? run.outlines.front() : run.outlines.back();
    };
    for (const Loose& each : second)
        if (std::ranges::none_of(first, [&](const Loose& other) {
                return *other.codes == *each.codes &&
                       areInOnePlace(outlineThere(*other.run), each.run->outlines.back());
            }))
            prolong(*each.run);
}

void GapFiller::prolong(OutlineRun& run) const {
    const bool begins = run.stations.back() == now_;
    const std::vector<Move>& moves = begins ? back_ : onwards_;
    Outline outline = run.outlines.back();
    CxGeVector3d last;
    forEachVertex(outline, [&](CxGePoint3d& corner) {
        const auto move = std::ranges::find_if(
            moves, [&](const Move& each) { return corner.isEqualTo(each.here, Kgm::leastLength); });
        if (move == moves.end()) { // only the line that stands for a point has an end without one: it moves as a whole
            corner = corner + last;
            return;
        }
        last = move->there - move->here;
        corner = move->there;
    });
    run.isProlonged |= !begins;
    run.stations.insert(begins ? run.stations.begin() : run.stations.end(), begins ? before_ : now_);
    run.outlines.insert(begins ? run.outlines.begin() : run.outlines.end(), std::move(outline));
}
