/*
 * Cuts the bodies that a corridor sweeps along a line in plan, and turns the cuts into points,
 * links and shapes with codes. cutRegion takes straight pieces of the line, gets the bodies from
 * solidsToCut and slices each body with each piece. One SectionMaker for each subassembly collects
 * the wires and merges points and links that coincide. Swept bodies are kept with the baseline's
 * findings and used again while stations and revision stay the same.
 */
#include "roadway/solids/solid_section.h"

#include "platform/common/usage.h"
#include "platform/geometry/polygon.h"
#include "roadway/common/stopwatches.h"
#include "roadway/solids/diagnostics.h"
#include "roadway/solids/region_solids.h"
#include "roadway/solids/solid_settings.h"

// Vertices (0,0), (3,0), (5,0), (5,4) with a start offset of 10 give two pieces: (0,0) to (5,0) at
// 10, and (5,0) to (5,4) at 15.
std::vector<CutLinePiece> cutLinePieces(std::span<const CxGePoint2d> vertices, double startOffset) {
    std::vector<CutLinePiece> pieces;
    double offset = startOffset;
    for (size_t i = 1; i < vertices.size(); ++i) {
        const CxGePoint2d &from = vertices[i - 1], &to = vertices[i];
        const PlanVector along = to - from;
        // A parallel step joins the last piece only if it goes the same way; one that turns back
        // starts a new piece. A repeated vertex has no length and does neither, so no piece has
        // length zero, which pointOf needs for its division.
        if (!pieces.empty() && (pieces.back().end - pieces.back().start).isParallelTo(along) &&
            (pieces.back().end - pieces.back().start).dot(along) > 0)
            pieces.back().end = to;
        else if (along.length() > 0)
            pieces.push_back({from, to, offset});
        offset += along.length();
    }
    return pieces;
}

namespace {

/// Turns what is cut out of the bodies of one subassembly into elements.
class SectionMaker {
public:
    // Keeps only a reference, so the code numbers must outlive the maker. In cutRegion they belong
    // to the shared solids, held until it returns.
    explicit SectionMaker(const CodeNumbers& codes) : codes_(codes) {}

    RvcSubassemblyData& section() { return section_; }
    /// Adds all that a piece of the line cuts out of a body.
    void add(const SweptBody& swept, const std::vector<Kgm::Wire>& cuts, const CutLinePiece& line) {
        std::vector<Loop> outlines, holes;
        for (const Kgm::Wire& cut : cuts) {
            if (swept.kind == ElementKind::point) {
                addCodes(ElementKind::point, pointOf(cut.edges.front().start, line), swept.codes);
                continue;
            }
            Loop loop = addLinks(swept, cut, line);
            // Links stay in the section even if no shape comes of them. An area above 0 marks an
            // outline, anything else a hole.
            if (swept.kind != ElementKind::shape || !cut.isClosed()) continue;
            (RvcGeUtils::polygonArea(loop.corners, false) > 0 ? outlines : holes).push_back(std::move(loop));
        }
        for (const Loop& outline : outlines) {
            const uint32_t shape = section_.addShape();
            for (const uint32_t link : outline.links)
                section_.addLinkToShape(shape, link);
            addCodes(ElementKind::shape, shape, swept.codes);
            const CxGePoint2dArray border = RvcGeUtils::inPlan(outline.corners);
            // Runs after all wires are sorted, as a hole may come before its outline. Only the
            // first corner is tested, so a hole must lie wholly inside or outside.
            for (const Loop& hole : holes)
                if (RvcGeUtils::isInPolygon(hole.corners.front().inPlan(), border))
                    section_.shape(shape)->addInnerList(hole.links);
        }
    }

private:
    struct Loop {
        std::vector<uint32_t> links;
        CxGePoint3dArray corners; // (offset, elevation, 0)
    };

    Loop addLinks(const SweptBody& swept, const Kgm::Wire& cut, const CutLinePiece& line) {
        Loop loop;
        for (const Kgm::Edge& edge : cut.edges) {
            const uint32_t start = pointOf(edge.start, line), end = pointOf(edge.end, line);
            const uint32_t link = loop.links.emplace_back(linkBetween(start, end));
            // Only the start of each edge is noted, so a closed wire does not repeat its first
            // corner. Reading the place back from the section gives the merged point.
            loop.corners.push_back({section_.point(start)->y, section_.point(start)->z, 0});
            addCodes(ElementKind::link, link,
                     swept.kind == ElementKind::link ? swept.codes : codes_.codesOf(edge.tags));
        }
        return loop;
    }
    /// Gives the link between two points: neighbouring shapes share it.
    uint32_t linkBetween(uint32_t start, uint32_t end) {
        // The smaller number comes first in the key: 7 to 4 and 4 to 7 are both (4, 7) and give
        // one link. The 0 holds the place until the link is added.
        const auto [known, isNew] = links_.try_emplace({std::min(start, end), std::max(start, end)}, 0);
        if (isNew) known->second = section_.addLink(start, end);
        return known->second;
    }
    /// Gives the point at a place, one for each place, with the codes of the vertex.
    uint32_t pointOf(const Kgm::Vertex& vertex, const CutLinePiece& line) {
        // The way along the piece, with length 1. For a piece from (0,0) to (10,0) at offset 5, a
        // vertex at (3,0,102) gets offset 8 and elevation 102.
        const PlanVector along = (line.end - line.start) * (1 / line.start.distanceTo(line.end));
        const double offset = line.offset + along.dot(vertex.position.inPlan() - line.start);
        const uint32_t point = pointAt({offset, vertex.position.z});
        addCodes(ElementKind::point, point, codes_.codesOf(vertex.tags));
        return point;
    }
    /// Gives the point at an offset and elevation. Neighbouring bodies are cut one by one, and meet there but for the
    /// last digits.
    uint32_t pointAt(const CxGePoint2d& place) {
        // Searches the offsets within leastLength on both sides, then compares elevations, since
        // points above one another share an offset. The first match keeps its own place.
        auto near = points_.lower_bound(place.x - Kgm::leastLength);
        for (; near != points_.end() && near->first <= place.x + Kgm::leastLength; ++near)
            if (std::abs(section_.point(near->second)->z - place.y) <= Kgm::leastLength) return near->second;
        return points_.emplace_hint(near, place.x, section_.addPoint(place.x, place.y))->second;
    }
    void addCodes(ElementKind kind, uint32_t index, const CodeList& codes) {
        for (const std::string& code : codes)
            kind == ElementKind::point  ? section_.addPointCode(index, code)
            : kind == ElementKind::link ? section_.addLinkCode(index, code)
                                        : section_.addShapeCode(index, code);
    }

    RvcSubassemblyData section_;
    const CodeNumbers& codes_;
    std::multimap<double, uint32_t> points_;                  // by their offsets
    std::map<std::pair<uint32_t, uint32_t>, uint32_t> links_; // by their points
};

/// The numbers of counters in UsageGroup::sections; times are in nanoseconds.
enum Counter { sweeps = 8, sweepsSaved = 9, timeSaved = 10 };

} // namespace

/// What one assembly baseline sweeps between two stations, with all codes.
struct SolidsToCut {
    StationSpan stations;
    uint64_t revision = 0; // see `revisionBetween`
    CodeNumbers codes;
    RegionSolids solids;
    int64_t buildTime = 0;
};

std::vector<uint32_t> regionsBetween(const CorridorBaseline& baseline, uint32_t first, const StationSpan& stations) {
    std::vector<uint32_t> regions{first};
    const auto& ofFirst = baseline.regions[first].stationData();
    if (ofFirst.empty() || ofFirst.rbegin()->first > stations.end - corridorTolerance) return regions;
    // With regions from 0 to 100, 100 to 150 and 150 to 200, stations 80 to 120 give the first
    // two. A neighbour without results ends the row.
    while (const auto next = baseline.regionBeside(regions.back(), RangeEnd::end)) {
        const auto& results = baseline.regions[*next].stationData();
        if (results.empty() || results.begin()->first > stations.end - corridorTolerance) break;
        regions.push_back(*next);
    }
    return regions;
}

uint64_t revisionBetween(const CorridorBaseline& baseline, uint32_t first, const StationSpan& stations) {
    uint64_t revision = 0;
    for (const uint32_t region : regionsBetween(baseline, first, stations))
        revision = combinedRevision(revision, baseline.regions[region].stamp());
    return revision;
}

/// Sample lines that follow each other along the road cut the same stretch as a rule: the last one is kept.
static std::shared_ptr<const SolidsToCut> solidsToCut(const CorridorBaseline& baseline, uint32_t region,
                                                      const RvcAssemblyBaseline& owner, const StationSpan& stations) {
    auto& known = baseline.findingsInPlan(baseline.regions[region]).toCut[owner.name];
    const uint64_t revision = revisionBetween(baseline, region, stations);
    if (known && known->stations == stations && known->revision == revision) {
        countUsage(UsageGroup::sections, sweepsSaved);
        countUsage(UsageGroup::sections, timeSaved, known->buildTime);
        return known;
    }
    const auto made = std::make_shared<SolidsToCut>();
    Stopwatch time;
    time.start();
    made->stations = stations;
    made->revision = revision;
    SectionWalk::Results further;
    // The first region's own results stay out, as sweepRegion gets that region itself. The step
    // past the first result is allowed because regionsBetween takes no neighbour without results.
    for (const uint32_t each : regionsBetween(baseline, region, stations))
        if (const auto& results = baseline.regions[each].stationData(); each != region)
            further.insert(std::next(results.begin()), results.end()); // the region before has the first one too
    made->solids =
        sweepRegion(baseline, region,
                    {.span = stations, .only = &owner, .further = further, .codes = &made->codes, .withPoints = true});
    time.stop();
    made->buildTime = time.elapsed();
    countUsage(UsageGroup::sections, sweeps);
    // Reached only after a new sweep, so solids that are used again are not added a second time.
    if (RvcCorridorSolidSettings().addLoftedSolids)
        for (const SweptBody& swept : made->solids.bodies)
            addBodyToDatabase(swept.body);
    known = made;
    return made;
}

RegionCut cutRegion(const CorridorBaseline& baseline, uint32_t region, std::string_view assemblyBaseline,
                    const StationSpan& stations, std::span<const CutLinePiece> line) {
    const auto& results = baseline.regions[region].stationData();
    // The first result from the start on, give or take the tolerance, supplies the assembly data
    // for the whole section. Without it, or without the named baseline in it, nothing is cut.
    const auto first = results.lower_bound(stations.start - corridorTolerance);
    if (first == results.end()) return {};
    const RvcAssemblyBaseline* owner = first->second.getAssemblyData().findBaseline(assemblyBaseline);
    if (!owner) return {};

    const bool isBehindBorder = baseline.isBehindBorder(region, assemblyBaseline, stations.start);
    const auto toCut = solidsToCut(baseline, region, *owner, stations);

    const RvcStopwatchScope timing(&roadwayStopwatches().slicingSolids);
    const RvcCorridorSolidSettings switches;
    const auto journal = kernelJournal(switches.recordJournalForSlice, switches.journalDir);
    RvcRoadwayStateData section;
    section.setAssemblyData(first->second.getAssemblyData());
    section.set(RvcRoadwayStateData::sectionCut);
    std::map<CxDbObjectId, SectionMaker> makers;
    for (const SweptBody& swept : toCut->solids.bodies) {
        const CxDbExtents box = swept.body.extents();
        // False only for bodies that begin where the stretch does, when that is behind a border.
        // For a stretch from 50 behind a border, a body from 50 gets false and one from 60 gets
        // true.
        const bool hasStart = !isBehindBorder || swept.span.start - stations.start > corridorTolerance;
        for (const CutLinePiece& piece : line) {
            // The slice reaches 1 beyond the lowest and highest elevation of the body, so it has
            // some height even for a flat one.
            const std::vector<Kgm::Wire> cuts =
                slice(swept.body, piece.start, piece.end, box.minPoint().z - 1, box.maxPoint().z + 1, hasStart);
            if (cuts.empty()) continue;
            // A maker is made with the first cut, so subassemblies that the line misses stay out
            // of the section. Later bodies and pieces use the same one and can share its points.
            makers.try_emplace(swept.subassembly, toCut->codes).first->second.add(swept, cuts, piece);
            if (switches.addSlicedSolids) addBodyToDatabase(Kgm::wireBody(cuts));
        }
    }
    if (makers.empty()) return {{}, toCut->solids.problems};
    for (auto& [subassembly, maker] : makers)
        section.setSubassemblyData(subassembly, std::move(maker.section()));
    return {std::move(section), toCut->solids.problems};
}
