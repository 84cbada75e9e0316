#include "roadway/solids/solid_section.h"

#include "roadway/common/stopwatches.h"
#include "roadway/solids/region_solids.h"

std::vector<CutLinePiece> cutLinePieces(std::span<const CxGePoint2d> vertices, double startOffset) {
    std::vector<CutLinePiece> pieces;
    double offset = startOffset;
    for (size_t i = 1; i < vertices.size(); ++i) {
        const CxGePoint2d &from = vertices[i - 1], &to = vertices[i];
        const PlanVector along = to - from;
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
    explicit SectionMaker(const CodeNumbers& codes) : codes_(codes) {}

    RvcSubassemblyData& section() { return section_; }
    void add(const SweptBody& swept, const Kgm::Wire& cut, const CutLinePiece& line) {
        const double length = line.start.distanceTo(line.end);
        const PlanVector along = (line.end - line.start) * (1 / length);
        const auto pointAt = [&](const Kgm::Vertex& vertex) {
            const CxGePoint3d& place = vertex.position;
            return pointOf({0, line.offset + along.dot(place.inPlan() - line.start), place.z},
                           codes_.codesOf(vertex.tags));
        };
        if (swept.kind == ElementKind::point) {
            const uint32_t point = pointAt(cut.edges.front().start);
            addCodes(ElementKind::point, point, swept.codes);
            return;
        }
        std::vector<uint32_t> links;
        for (const Kgm::Edge& edge : cut.edges) {
            const uint32_t start = pointAt(edge.start), end = pointAt(edge.end);
            const uint32_t link = section_.addLink(start, end);
            links.push_back(link);
            const bool isLink = swept.kind == ElementKind::link;
            addCodes(ElementKind::link, link, isLink ? swept.codes : codes_.codesOf(edge.tags));
        }
        if (swept.kind != ElementKind::shape || !cut.isClosed()) return;
        const uint32_t shape = section_.addShape();
        for (const uint32_t link : links)
            section_.addLinkToShape(shape, link);
        addCodes(ElementKind::shape, shape, swept.codes);
    }

private:
    /// One for each place.
    uint32_t pointOf(const CxGePoint3d& place, const CodeList& codes) {
        const auto [known, isNew] = points_.try_emplace({place.y, place.z}, section_.pointCount());
        if (isNew) section_.addPoint(place.y, place.z);
        addCodes(ElementKind::point, known->second, codes);
        return known->second;
    }
    void addCodes(ElementKind kind, uint32_t index, const CodeList& codes) {
        for (const std::string& code : codes)
            kind == ElementKind::point  ? section_.addPointCode(index, code)
            : kind == ElementKind::link ? section_.addLinkCode(index, code)
                                        : section_.addShapeCode(index, code);
    }

    RvcSubassemblyData section_;
    const CodeNumbers& codes_;
    std::map<std::pair<double, double>, uint32_t> points_;
};

} // namespace

std::optional<RvcRoadwayStateData> cutRegion(const CorridorBaseline& baseline, uint32_t region,
                                             std::string_view assemblyBaseline, const StationSpan& stations,
                                             std::span<const CutLinePiece> line) {
    const auto& results = baseline.regions[region].stationData();
    const auto first = results.lower_bound(stations.start - corridorTolerance);
    if (first == results.end()) return {};
    const RvcAssemblyBaseline* owner = first->second.getAssemblyData().findBaseline(assemblyBaseline);
    if (!owner) return {};

    CodeNumbers codes;
    SweepOptions options;
    options.span = stations;
    options.codes = &codes;
    options.withPoints = true;
    const RegionSolids solids = sweepRegion(baseline, region, options);

    const RvcStopwatchScope timing(&roadwayStopwatches().slicingSolids);
    RvcRoadwayStateData section;
    section.setAssemblyData(first->second.getAssemblyData());
    section.set(RvcRoadwayStateData::sectionCut);
    std::map<CxDbObjectId, SectionMaker> makers;
    for (const SweptBody& swept : solids.bodies) {
        if (swept.owner.isMain != assemblyBaseline.empty() || swept.owner.guid != owner->guid) continue;
        const CxDbExtents box = swept.body.extents();
        for (const CutLinePiece& piece : line)
            for (const Kgm::Wire& cut :
                 slice(swept.body, piece.start, piece.end, box.minPoint().z - 1, box.maxPoint().z + 1))
                makers.try_emplace(swept.subassembly, codes).first->second.add(swept, cut, piece);
    }
    if (makers.empty()) return {};
    for (auto& [subassembly, maker] : makers)
        section.setSubassemblyData(subassembly, std::move(maker.section()));
    return section;
}
