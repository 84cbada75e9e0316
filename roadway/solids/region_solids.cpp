#include "roadway/solids/region_solids.h"

#include "platform/geometry/polygon.h"
#include "roadway/common/stopwatches.h"
#include "roadway/sections/hand_edits.h"
#include "roadway/sections/shape_boundary.h"
#include "roadway/solids/diagnostics.h"
#include "roadway/solids/outline_crossings.h"
#include "roadway/solids/solid_settings.h"

#include <algorithm>
#include <array>
#include <tuple>

Kgm::Tags CodeNumbers::of(const CodeList& codes) {
    Kgm::Tags numbers;
    for (const std::string& code : codes) {
        const auto known = std::ranges::find(names_, code);
        numbers.push_back(static_cast<int32_t>(known - names_.begin()));
        if (known == names_.end()) names_.push_back(code);
    }
    return numbers;
}

CodeList CodeNumbers::codesOf(const Kgm::Tags& numbers) const {
    CodeList codes;
    for (const int32_t number : numbers)
        if (number >= 0 && static_cast<size_t>(number) < names_.size()) codes.add(names_[static_cast<size_t>(number)]);
    return codes;
}

namespace {

/// The positions, below a count, that none of the lists names.
template <class Lists> std::vector<uint32_t> unused(uint32_t count, Lists forEachList) {
    std::vector<bool> isUsed(count);
    forEachList([&](const IndexList& indices) {
        for (const uint32_t index : indices)
            if (index < count) isUsed[index] = true;
    });
    std::vector<uint32_t> result;
    for (uint32_t i = 0; i < count; ++i)
        if (!isUsed[i]) result.push_back(i);
    return result;
}

} // namespace

std::vector<uint32_t> collectFreeLinkIndices(const RvcSubassemblyData& section,
                                             const std::vector<uint32_t>& openShapes) {
    return unused(section.linkCount(), [&](auto use) {
        for (uint32_t i = 0; i < section.shapeCount(); ++i) {
            if (std::ranges::count(openShapes, i)) continue;
            const auto& shape = section.shapes()[i];
            use(shape.linkIndices);
            for (const IndexList& hole : shape.innerLinkLists)
                use(hole);
        }
    });
}

std::vector<uint32_t> collectFreePointIndices(const RvcSubassemblyData& section) {
    return unused(section.pointCount(), [&](auto use) {
        for (const auto& link : section.links())
            use(link.pointIndices);
    });
}

namespace {

/// Makes outlines of the elements of one placed section.
class OutlineMaker {
public:
    OutlineMaker(const PlacedSection& section, const SweepOptions& options)
        : section_(section),
          data_(*section.data),
          options_(options) {}

    std::optional<Outline> shape(uint32_t index, std::vector<BoundaryDefect>& defects) const {
        const auto& shape = data_.shapes()[index];
        auto outline = closedOutline(shape.linkIndices, defects);
        if (!outline || options_.withoutHoles) return outline;
        for (const IndexList& links : shape.innerLinkLists) {
            const std::vector<uint32_t> loop(links.begin(), links.end());
            std::vector<BoundaryDefect> ofHole;
            if (!data_.isInnerLoopClear(index, loop)) continue;
            if (auto hole = closedOutline(links, ofHole)) outline->holes.push_back(std::move(*hole));
        }
        return outline;
    }
    /// Makes the outline of a link, together with the other parts when a user has split it.
    std::optional<Outline> link(uint32_t index) const {
        std::vector<Kgm::Edge> edges;
        PlanBox reach;
        for (std::optional<uint32_t> part = index; part && edges.size() <= data_.linkCount(); part = nextPart(*part)) {
            const IndexList& points = data_.links()[*part].pointIndices;
            addEdges(edges, data_.links()[*part], {points.begin(), points.end()});
            reach.add(reachOf(points));
        }
        return outlineOf(makeWire(std::move(edges)), reach);
    }
    /// The link that follows another one as a part of the same, and has the same codes. What is cut has each alone.
    std::optional<uint32_t> nextPart(uint32_t link) const {
        const RvcSubassemblyLinkData& part = data_.links()[link];
        if (options_.codes || part.pointIndices.empty() || part.pointIndices.back() < firstOfSplits_) return {};
        const uint32_t next = data_.linkCount() - data_.pointCount() + part.pointIndices.back();
        return next < data_.linkCount() && data_.links()[next].codes == part.codes ? std::optional(next) : std::nullopt;
    }
    std::optional<Outline> point(uint32_t index) const {
        const CxGePoint3d place = section_.locationOf(data_.points()[index]);
        return outlineOf(Kgm::makeWire(CxGePoint3dArray{place, place - CxGeVector3d{0, 0, 1}}), reachOf({index}));
    }

private:
    static std::optional<Outline> outlineOf(std::optional<Kgm::Wire> wire, const PlanBox& reach) {
        if (!wire) return {};
        return Outline{std::move(*wire), {}, reach};
    }
    PlanBox reachOf(const IndexList& points) const {
        PlanBox reach;
        for (const uint32_t index : points)
            if (const auto* point = data_.point(index)) reach.add(CxGePoint2d{point->y, point->z});
        return reach;
    }

    /// Makes the outline of a closed chain of links. One without length keeps its place among the edges, so that
    /// corners are joined to the same corners where a shape gets narrow and ends, be it in a single point.
    std::optional<Outline> closedOutline(const IndexList& links, std::vector<BoundaryDefect>& defects) const {
        const std::vector<uint32_t> indices(links.begin(), links.end());
        const std::vector<BoundaryLink> chain = chainShapeLinks(data_, indices, defects);
        const bool isPoint = chain.empty() && defects.back().code == BoundaryDefect::noLinks;
        if (chain.empty() && !isPoint) return {};
        const auto* here = isPoint ? firstPoint(indices) : data_.point(chain.front().points.front());
        if (!here) return {};
        std::vector<Kgm::Edge> edges;
        CxGePoint2dArray corners;
        edges.reserve(indices.size());
        corners.reserve(indices.size());
        PlanBox reach;
        Kgm::Vertex last{section_.locationOf(*here), {}};
        auto next = chain.begin();
        for (const uint32_t index : indices) {
            const auto* link = data_.link(index);
            if (next != chain.end() && next->link == index) {
                addEdges(edges, *link, next->points, &corners);
                if (const auto* end = data_.point(next->points.back())) here = end;
                ++next;
            } else if (link) {
                edges.push_back({last, last, tagsOf(link->codes)});
                corners.push_back({here->y, here->z});
            }
            if (!edges.empty()) last.position = edges.back().end.position;
            if (link) reach.add(reachOf(link->pointIndices));
        }
        auto outline = outlineOf(makeWire(std::move(edges)), reach);
        if (outline) outline->corners = std::move(corners);
        return outline;
    }

    /// The first point that the links have; null when they have none.
    const RvcSubassemblyPointData* firstPoint(const std::vector<uint32_t>& links) const {
        for (const uint32_t index : links)
            if (const auto* link = data_.link(index))
                for (const uint32_t point : link->pointIndices)
                    if (const auto* found = data_.point(point)) return found;
        return nullptr;
    }

    /// Appends the edges of a link. A point that does not exist leaves a gap.
    void addEdges(std::vector<Kgm::Edge>& edges, const RvcSubassemblyLinkData& link,
                  const std::vector<uint32_t>& points, CxGePoint2dArray* corners = nullptr) const {
        const Kgm::Tags tags = tagsOf(link.codes);
        for (size_t i = 0; i + 1 < points.size(); ++i) {
            const auto *start = data_.point(points[i]), *end = data_.point(points[i + 1]);
            if (!start || !end) continue;
            const Kgm::Vertex from{section_.locationOf(*start), {}};
            auto edge = Kgm::straightEdge(from.position, section_.locationOf(*end));
            if (!edge) edge = Kgm::Edge{from, from, {}};
            edge->tags = tags;
            edge->start.tags = tagsOf(start->codes);
            edge->end.tags = tagsOf(end->codes);
            edge->start.dividesEdge = points[i] >= firstOfSplits_;
            edge->end.dividesEdge = points[i + 1] >= firstOfSplits_;
            edges.push_back(std::move(*edge));
            if (corners) corners->push_back({start->y, start->z});
        }
    }
    Kgm::Tags tagsOf(const CodeList& codes) const { return options_.codes ? options_.codes->of(codes) : Kgm::Tags(); }

    const PlacedSection& section_;
    const RvcSubassemblyData& data_;
    const SweepOptions& options_;
    const uint32_t firstOfSplits_ = data_.pointCount() - splitCount(data_); // of the points that users have added
};

struct Stretch {
    std::span<const double> stations;
    std::span<Outline> outlines;
};

/// Whether a shape has an area anywhere between two stations. On the way there the area is a quadratic function: it is
/// nothing everywhere when it is nothing at three places.
bool hasArea(const Outline& outline, const Outline& next) {
    const auto &edges = outline.wire.edges, &nextEdges = next.wire.edges;
    if (edges.size() != nextEdges.size()) return true;
    return std::ranges::any_of(std::array{0.0, 0.5, 1.0}, [&](double way) {
        CxGePoint3dArray corners;
        corners.reserve(edges.size());
        for (size_t i = 0; i < edges.size(); ++i)
            corners.push_back(edges[i].start.position + (nextEdges[i].start.position - edges[i].start.position) * way);
        return RvcGeUtils::polygonFacing(corners).length() > Kgm::leastLength;
    });
}

/// The stretches along which there is something of a shape; no two have an outline in common. A run in which it never
/// has an area comes as a whole.
std::vector<Stretch> solidStretches(OutlineRun& run) {
    std::vector<Stretch> stretches;
    const size_t count = run.stations.size();
    for (size_t first = 0, last = 0; first + 1 < count; first = std::max(last, first + 1)) {
        for (last = first; last + 1 < count && hasArea(run.outlines[last], run.outlines[last + 1]);)
            ++last;
        if (last > first)
            stretches.push_back({std::span(run.stations).subspan(first, last - first + 1),
                                 std::span(run.outlines).subspan(first, last - first + 1)});
    }
    if (stretches.empty()) stretches.push_back({run.stations, run.outlines});
    return stretches;
}

/// The elements of one subassembly with the same codes.
struct Track {
    uint32_t line = 0; // of the assembly baseline
    SweptBody element; // what all runs have in common
    OutlineRuns runs;
    std::vector<Outline> found; // at the present station
};

class Sweeper {
public:
    Sweeper(const CorridorBaseline& baseline, uint32_t region, const SweepOptions& options)
        : walk_(baseline, region, options.span, options.further),
          options_(options) {
        if (options.codes) walk_.includeMissing();
    }

    RegionSolids sweep() {
        std::optional<double> before;
        for (; walk_.nextStation(); before = walk_.station()) {
            const DrawnSections drawnBefore = std::exchange(drawn_, {});
            while (const PlacedSection* section = walk_.nextSection())
                addSection(*section);
            if (options_.codes && before) {
                goOnAcrossGaps(*before, drawnBefore);
                continue;
            }
            for (Track& track : tracks_)
                track.runs.goOn(walk_.station(), std::exchange(track.found, {}));
        }
        result_.problems.hasNoSections = !before;
        // The main assembly baseline is the first line.
        std::ranges::stable_sort(tracks_, {},
                                 [](const Track& track) { return std::pair(track.line, track.element.subassembly); });
        for (Track& track : tracks_)
            for (OutlineRun& run : track.runs.all())
                if (track.element.kind != ElementKind::shape)
                    sweepStretch(track, {run.stations, run.outlines});
                else
                    for (OutlineRun& part : partAtCrossings(std::move(run)))
                        for (const Stretch& stretch : solidStretches(part))
                            sweepStretch(track, stretch);
        return std::move(result_);
    }

private:
    void addSection(const PlacedSection& section) {
        const SectionWalk::Line& line = walk_.lines()[section.line];
        if (!line.isInPlace() || (options_.only && line.owner.guid != options_.only->guid)) return;
        const RvcSubassemblyData& data = *section.data;
        if (options_.codes) drawn_.emplace(SubassemblyOnLine(section.line, section.subassembly), drawnAs(section));
        const OutlineMaker outlines(section, options_);
        std::vector<uint32_t> openShapes;
        for (uint32_t i = 0; i < data.shapeCount(); ++i) {
            std::vector<BoundaryDefect> defects;
            auto outline = outlines.shape(i, defects);
            if (!outline && options_.codes) openShapes.push_back(i);
            add(section, ElementKind::shape, data.shapes()[i].codes, i, std::move(outline), std::move(defects));
        }
        std::vector<uint32_t> links = collectFreeLinkIndices(data, openShapes), further;
        for (const uint32_t link : links)
            if (const auto next = outlines.nextPart(link)) further.push_back(*next);
        std::erase_if(links, [&](uint32_t link) { return std::ranges::count(further, link) > 0; });
        for (uint32_t i = 0; i < links.size(); ++i)
            add(section, ElementKind::link, data.links()[links[i]].codes, i, outlines.link(links[i]), {});
        if (!options_.withPoints) return;
        for (const uint32_t point : collectFreePointIndices(data))
            add(section, ElementKind::point, data.points()[point].codes, point, outlines.point(point), {});
    }

    void add(const PlacedSection& section, ElementKind kind, const CodeList& codes, uint32_t index,
             std::optional<Outline> outline, std::vector<BoundaryDefect> defects) {
        if (!outline) {
            result_.problems.sections.push_back(
                {section.subassembly, codes, index, walk_.station(), std::move(defects)});
            return;
        }
        auto track = std::ranges::find_if(tracks_, [&](const Track& each) {
            return each.line == section.line && each.element.subassembly == section.subassembly &&
                   each.element.kind == kind && each.element.codes == codes;
        });
        if (track == tracks_.end()) {
            track = tracks_.emplace(tracks_.end());
            track->line = section.line;
            track->element.owner = walk_.lines()[section.line].owner;
            track->element.subassembly = section.subassembly;
            track->element.kind = kind;
            track->element.codes = codes;
            track->element.index = index;
        }
        track->found.push_back(std::move(*outline));
    }

    using DrawnSections = std::map<SubassemblyOnLine, DrawnPart>;

    static DrawnPart drawnAs(const PlacedSection& section) {
        return {section.group,
                {*section.data, section.origin, [&](const auto& point) { return section.locationOf(point); }}};
    }

    /// Goes on to the present station, and lets what subassemblies draw at one of the two only grow up to that.
    void goOnAcrossGaps(double before, const DrawnSections& drawnBefore) {
        std::vector<GapFiller> gaps;
        std::map<SubassemblyOnLine, size_t> gapOf;
        for (const std::vector<SubassemblyOnLine>& together : findTurns(drawnBefore, drawn_)) {
            std::vector<GapFiller::Drawn> drawn;
            for (const SubassemblyOnLine& each : together) {
                gapOf.emplace(each, gaps.size());
                drawn.push_back({&drawnBefore.at(each).section, &drawn_.at(each).section});
            }
            gaps.emplace_back(before, walk_.station(), std::move(drawn));
        }
        for (Track& track : tracks_) {
            const auto found = gapOf.find({track.line, track.element.subassembly});
            GapFiller* gap = found == gapOf.end() ? nullptr : &gaps[found->second];
            track.runs.goOn(walk_.station(), std::exchange(track.found, {}), gap);
            if (gap) gap->add(track.element.codes, track.runs);
        }
        for (GapFiller& gap : gaps)
            gap.fill();
    }

    /// Sweeps the outlines of a stretch, which are used up.
    void sweepStretch(const Track& track, const Stretch& stretch) {
        const SweptBody& element = track.element;
        const bool isShape = element.kind == ElementKind::shape, isSingle = stretch.stations.size() < 2;
        if (!isShape && isSingle) return;
        std::vector<Kgm::Wire> wires;
        wires.reserve(stretch.outlines.size());
        for (Outline& outline : stretch.outlines)
            wires.push_back(std::move(outline.wire));
        Kgm::Body body = ruledLoft(wires, isShape ? Kgm::Loft::solid : Kgm::Loft::sheet);
        if (body) takeOutHoles(body, stretch);
        if (!body && body.fault() != Kgm::Fault::noVolume) // a layer that has no thickness is no problem
            result_.problems.sweeps.push_back(
                {element.subassembly, element.codes, stretch.stations.front(), body.fault()});
        if (isSingle) return; // no stretch of road lacks it
        const StationSpan span{stretch.stations.front(), stretch.stations.back()};
        const auto liesBeside = [&](const SweptBody& other) {
            return std::tie(other.subassembly, other.kind, other.codes) ==
                       std::tie(element.subassembly, element.kind, element.codes) &&
                   intersectRanges(other.span, span);
        };
        const auto rank =
            std::ranges::count_if(result_.bodies, liesBeside) + std::ranges::count_if(result_.failed, liesBeside);
        SweptBody& swept = (body ? result_.bodies : result_.failed).emplace_back(element);
        swept.occurrence = occurrences_[{track.line, element.kind, element.codes.names()}]++;
        swept.rank = static_cast<uint32_t>(rank);
        swept.span = span;
        swept.body = std::move(body);
    }

    static void takeOutHoles(Kgm::Body& body, const Stretch& stretch) {
        OutlineRuns holes;
        for (size_t i = 0; i < stretch.outlines.size(); ++i)
            holes.goOn(stretch.stations[i], std::move(stretch.outlines[i].holes));
        for (const OutlineRun& run : holes.all()) {
            if (run.outlines.size() < 2 || !body) continue;
            std::vector<Kgm::Wire> wires;
            for (const Outline& hole : run.outlines)
                wires.push_back(hole.wire);
            const Kgm::Body taken = ruledLoft(wires, Kgm::Loft::solid);
            if (taken.fault() == Kgm::Fault::noVolume) continue; // the hole encloses nothing there
            body = taken ? subtract(body, taken) : taken;
        }
    }

    SectionWalk walk_;
    const SweepOptions& options_;
    RegionSolids result_;
    std::vector<Track> tracks_; // a few, in the order of their first station
    std::map<std::tuple<uint32_t, ElementKind, std::vector<std::string>>, uint32_t> occurrences_;
    DrawnSections drawn_;
};

} // namespace

RegionSolids sweepRegion(const CorridorBaseline& baseline, uint32_t region, const SweepOptions& options) {
    const RvcStopwatchScope timing(&roadwayStopwatches().creatingSolids);
    const RvcCorridorSolidSettings switches;
    const auto journal = kernelJournal(switches.recordJournalForLoft, switches.journalDir);
    return Sweeper(baseline, region, options).sweep();
}

std::shared_ptr<const RegionSolids> solidsOfRegion(const CorridorBaseline& baseline, uint32_t region) {
    const CorridorRegion& results = baseline.regions[region];
    if (const auto known = baseline.findingsInPlan(results).solids) return known;
    const auto swept = std::make_shared<const RegionSolids>(sweepRegion(baseline, region, {}));
    baseline.findingsInPlan(results).solids = swept;
    return swept;
}
