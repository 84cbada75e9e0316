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

void GapFiller::setPoints(const CxGePoint3dArray& before, const CxGePoint3dArray& now) {
    if (before.size() == now.size())
        for (size_t i = 0; i < now.size(); ++i)
            pairs_.push_back({before[i], now[i]});
    else if (before.size() == 1)
        placeBefore_ = before.front();
    else if (now.size() == 1)
        placeNow_ = now.front();
}

void GapFiller::add(OutlineRuns& runs) {
    for (OutlineRun& run : runs.all()) {
        const size_t count = run.stations.size();
        const bool isNow = run.stations.back() == now_;
        if (count == 1 || !isNow) {
            if (isNow || (run.stations.back() == before_ && !run.isProlonged)) loose_.push_back(&run);
            continue;
        }
        const auto &before = run.outlines[count - 2].wire.edges, &now = run.outlines[count - 1].wire.edges;
        pairs_.push_back({before.back().end.position, now.back().end.position});
        for (size_t i = 0; i < (before.size() == now.size() ? now.size() : 1); ++i)
            pairs_.push_back({before[i].start.position, now[i].start.position});
    }
}

void GapFiller::fill() {
    // One may touch another that had to find its place first.
    for (size_t count = loose_.size() + 1; loose_.size() < count;) {
        count = loose_.size();
        std::erase_if(loose_, [this](OutlineRun* run) { return prolong(*run); });
    }
}

/// Gives a run that begins or ends between the stations an outline at the other one: each corner lies where its place
/// is there, or that of the nearest corner that has one. False: it touches nothing that is at both.
bool GapFiller::prolong(OutlineRun& run) {
    const bool begins = run.stations.back() == now_;
    const auto here = begins ? &Pair::now : &Pair::before, there = begins ? &Pair::before : &Pair::now;
    Outline outline = run.outlines.back();
    std::vector<Pair> known;
    if (const auto& place = begins ? placeBefore_ : placeNow_) known.push_back({*place, *place});
    forEachVertex(outline, [&](const CxGePoint3d& corner) {
        const auto pair = std::ranges::find_if(
            pairs_, [&](const Pair& each) { return corner.isEqualTo(each.*here, Kgm::leastLength); });
        if (pair != pairs_.end()) known.push_back(*pair);
    });
    if (known.empty()) return false;
    forEachVertex(outline, [&](CxGePoint3d& corner) {
        const auto distance = [&](const Pair& pair) { return corner.distanceTo(pair.*here); };
        Pair pair;
        pair.*here = corner;
        pair.*there = corner = std::ranges::min(known, {}, distance).*there;
        pairs_.push_back(pair);
    });
    run.isProlonged |= !begins;
    run.stations.insert(begins ? run.stations.begin() : run.stations.end(), begins ? before_ : now_);
    run.outlines.insert(begins ? run.outlines.begin() : run.outlines.end(), std::move(outline));
    return true;
}
