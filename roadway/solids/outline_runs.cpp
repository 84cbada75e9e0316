// What goes on as what is a best assignment in order, see pairInOrder: of all ways to pair the elements of two stations
// without crossing, that in which they move and grow least.
//
//     station     10     20     30
//     first run   A------A------A
//     second run  B------B                 30 has one element less: the one that is left is nearer to A
//
#include "roadway/solids/outline_runs.h"

#include "platform/geometry/pairing.h"

#include <algorithm>

void OutlineRuns::goOn(double station, std::vector<Outline>&& outlines, GapFiller* gap) {
    // While the number stays the same, outline i goes on as run open_[i] without any look at its
    // position. The pairing must come before the loop below, as that moves the outlines away and
    // appends to the runs whose last outlines are compared.
    if (outlines.size() != open_.size()) open_ = gap ? runsAcross(*gap, outlines) : runsOf(outlines);
    for (size_t i = 0; i < outlines.size(); ++i) {
        // The new run's place is kept in open_, so that the next station with as many outlines
        // goes on with it.
        if (open_[i] == none) {
            open_[i] = runs_.size();
            runs_.emplace_back();
        }
        runs_[open_[i]].stations.push_back(station);
        runs_[open_[i]].outlines.push_back(std::move(outlines[i]));
    }
}

// Pairs by the reach at the last station. An open run that gets no partner is missing from the
// result and so ends; an outline without one keeps `none` and begins a run.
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

std::vector<size_t> OutlineRuns::runsAcross(GapFiller& gap, std::span<const Outline> outlines) const {
    std::vector<size_t> runs(outlines.size(), none);
    // The first fit wins: a run takes one outline at most, and an outline that is taken is passed
    // over by later runs. Unlike in runsOf, what fits nothing stays unpaired, however near it is.
    for (const size_t run : open_)
        for (size_t next = 0; next < outlines.size(); ++next)
            if (runs[next] == none && gap.goesOn(runs_[run].outlines.back(), outlines[next])) {
                runs[next] = run;
                break;
            }
    return runs;
}

// ---- Gaps

template <class Visit> static void forEachVertex(Outline& outline, const Visit& visit) {
    // Neighbouring edges hold a copy each of the corner they share, so both ends have to be
    // visited or the wire would come apart when corners are moved.
    for (Kgm::Edge& edge : outline.wire.edges)
        for (Kgm::Vertex* vertex : {&edge.start, &edge.end})
            visit(vertex->position);
    for (Outline& hole : outline.holes)
        forEachVertex(hole, visit);
}

// Compares edge by edge from the first one: a different number of edges, or the same outline begun
// at another corner, counts as another place. Holes are not compared.
static bool areInOnePlace(const Outline& outline, const Outline& other) {
    const auto isSame = [](const Kgm::Edge& a, const Kgm::Edge& b) {
        return a.start.position.isEqualTo(b.start.position, Kgm::leastLength) &&
               a.end.position.isEqualTo(b.end.position, Kgm::leastLength);
    };
    return std::ranges::equal(outline.wire.edges, other.wire.edges, isSame);
}

// Worked out at the first call and kept. All sections are merged into copies of the first pair, so
// that a corner of one subassembly can also find its move among the points of another.
const GapFiller::Moves& GapFiller::ofPoints() {
    if (ofPoints_) return *ofPoints_;
    DrawnSection before = *sections_[0].before, now = *sections_[0].now;
    for (const Drawn& each : std::span(sections_).subspan(1)) {
        before.add(*each.before);
        now.add(*each.now);
    }
    Moves& moves = ofPoints_.emplace();
    const SectionPairs pairs(before.data, now.data);
    const CxGePoint3dArray placesNow = placesInOther(before, now, pairs.points.ofHere),
                           placesBefore = placesInOther(now, before, pairs.points.ofThere);
    for (size_t i = 0; i < placesNow.size(); ++i)
        moves.onwards.push_back({before.points[i], placesNow[i]});
    for (size_t i = 0; i < placesBefore.size(); ++i)
        moves.back.push_back({now.points[i], placesBefore[i]});
    return moves;
}

// A tie counts as not richer, so the station before then leads. goesOn, add and fill all rely on
// this one answer and must agree about the direction.
bool GapFiller::isNowRicher() const {
    size_t before = 0, now = 0;
    for (const Drawn& each : sections_) {
        before += each.before->data.pointCount();
        now += each.now->data.pointCount();
    }
    return now > before;
}

// Of several moves that start within the tolerance, the first one noted is taken.
const GapFiller::Move* GapFiller::moveOf(const CxGePoint3d& corner, const std::vector<Move>& moves) {
    const auto found =
        std::ranges::find_if(moves, [&](const Move& each) { return corner.isEqualTo(each.here, Kgm::leastLength); });
    return found == moves.end() ? nullptr : &*found;
}

// Checks from the richer section towards the poorer one, since there several corners may fall
// together in one place. With 5 points before and 7 now, the present outline is moved back and
// must land on the earlier one. A corner without a move stays where it is.
bool GapFiller::goesOn(const Outline& before, const Outline& now) {
    const auto leadsInto = [](Outline outline, const std::vector<Move>& moves, const Outline& other) {
        forEachVertex(outline, [&](CxGePoint3d& corner) {
            if (const Move* move = moveOf(corner, moves)) corner = move->there;
        });
        return areInOnePlace(outline, other);
    };
    return isNowRicher() ? leadsInto(now, ofPoints().back, before) : leadsInto(before, ofPoints().onwards, now);
}

void GapFiller::join(const CxGePoint3d& before, const CxGePoint3d& now) {
    ofCorners_.onwards.push_back({before, now});
    ofCorners_.back.push_back({now, before});
}

// Needs the stations exactly as they were given to goOn, as they are compared without tolerance.
// The pointers kept in ended_ and begun_ lead into the vector of runs, so fill has to be called
// before another goOn can make that vector grow.
void GapFiller::add(const CodeList& codes, OutlineRuns& runs) {
    std::vector<Loose> ended, begun;
    for (OutlineRun& run : runs.all()) {
        const size_t count = run.stations.size();
        const bool isNow = run.stations.back() == now_;
        if (count == 1 || !isNow) {
            // A run that fill has prolonged to the end of one gap has its last station where the
            // next gap starts. Without isEndDone it would be taken there for one that has just
            // ended, and be prolonged again and again.
            if (isNow)
                begun.push_back({&codes, &run});
            else if (run.stations.back() == before_ && !run.isEndDone)
                ended.push_back({&codes, &run});
            continue;
        }
        const auto &before = run.outlines[count - 2].wire.edges, &now = run.outlines[count - 1].wire.edges;
        // The end of the last edge is joined separately because an open wire has no edge that
        // starts there. Where the numbers of edges differ, say 4 and 6, corners in between cannot
        // be matched by index, so only the first and the last are joined.
        join(before.back().end.position, now.back().end.position);
        for (size_t i = 0; i < (before.size() == now.size() ? now.size() : 1); ++i)
            join(before[i].start.position, now[i].start.position);
    }
    // Where one takes the place of another, that of the richer cross-section alone shows what lies in between.
    const auto reachesOf = [](const std::vector<Loose>& loose) {
        std::vector<PlanBox> reaches;
        for (const Loose& each : loose)
            reaches.push_back(each.run->outlines.back().reach);
        return reaches;
    };
    for (const auto& [last, next] : pairInOrder(reachesOf(ended), reachesOf(begun)))
        (isNowRicher() ? ended[last] : begun[next]).run = nullptr;
    const auto isLeft = [](const Loose& each) { return each.run != nullptr; };
    std::ranges::copy_if(ended, std::back_inserter(ended_), isLeft);
    std::ranges::copy_if(begun, std::back_inserter(begun_), isLeft);
}

void GapFiller::fill() {
    if (ended_.empty() && begun_.empty()) return;
    // Of two that go on as each other one is enough: that of the richer cross-section.
    const bool isReversed = isNowRicher();
    // The richer side is prolonged first because the check below looks at the outlines which that
    // adds. With begun_ first, their front is now at the station before, where the ended runs have
    // their last outline; with ended_ first, their back is now at the present station. A run of
    // the other side is skipped if one with the same codes has arrived in its place.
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

void GapFiller::prolong(OutlineRun& run) {
    // Has to be read before the stations change, as it also decides at which end the new outline
    // goes in.
    const bool begins = run.stations.back() == now_;
    const auto moveAmong = [&](const CxGePoint3d& corner, const Moves& all) {
        return moveOf(corner, begins ? all.back : all.onwards);
    };
    Outline outline = run.outlines.back();
    forEachVertex(outline, [&](CxGePoint3d& corner) {
        // Corners of elements that go on take precedence, so that the prolonged run stays in touch
        // with its neighbours. The moves of all points are only worked out if a corner is not
        // among them.
        const Move* move = moveAmong(corner, ofCorners_);
        if (!move) move = moveAmong(corner, ofPoints());
        if (move) corner = move->there; // the strip below a point has an end without one, and stays upright
    });
    // Set only for a run that is prolonged onwards; one that begins here is still open at its end.
    run.isEndDone |= !begins;
    run.stations.insert(begins ? run.stations.begin() : run.stations.end(), begins ? before_ : now_);
    run.outlines.insert(begins ? run.outlines.begin() : run.outlines.end(), std::move(outline));
}
