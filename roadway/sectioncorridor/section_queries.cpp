/*
 * Answers questions about corridor sections by their ids, and clips section lines to what a
 * section view shows. The id queries open the objects for reading and copy out what was asked; a
 * failure comes back as a status, or from the name functions as a fallback text. Of a point's
 * three coordinates the geometry here uses offset and elevation. appendClippedSectionSegments()
 * sends each segment through clipSegmentToRange() and joins what is seen into one chain.
 */
#include "roadway/sectioncorridor/section_queries.h"

#include "platform/geometry/box_clip.h"
#include "roadway/corridor/model/corridor.h"
#include "roadway/sectioncorridor/section_corridor.h"
#include "roadway/sections/shape_boundary.h"

#include <algorithm>

namespace {

std::vector<CxGePoint2d> inSection(const CxGePoint3dArray& points) {
    std::vector<CxGePoint2d> flat;
    for (const CxGePoint3d& point : points)
        flat.push_back({point.y, point.z});
    return flat;
}

} // namespace

Crvx::ErrorStatus collectSectionCorridorShapes(CxDbObjectId id, const std::string& code, ShapeLines& boundaries,
                                               ShapeLines& outlines) {
    if (id.isNull()) return Crvx::eNullId;
    const auto section = open<RvcDbSectionCorridor>(id, Access::read);
    // Opened before the section is checked, so a null id stands in when there is no section.
    const auto corridor = open<RvcDbCorridor>(section ? section->sourceId() : CxDbObjectId(), Access::read);
    if (!section) return Crvx::eInvalidInput;
    int number = 0;
    section->forEachSection([&](const RvcSectionCorridorDataKey& key, const RvcRoadwayStateData& piece) {
        // A piece counts only while its baseline has an alignment. If the corridor does not open,
        // every piece is passed over and the result is eOk with nothing collected.
        if (!corridor || corridor->baselineAlignmentId(key.baselineIndex).value_or(CxDbObjectId()).isNull()) return;
        for (const auto& [subassembly, data] : piece.records())
            for (const uint32_t shape : data.getShapesWithCode(code)) {
                const IndexList& links = data.shape(shape)->linkIndices;
                // Skipped before the number is raised, so the numbers have no gaps: of three
                // shapes whose second is open, the others get 0 and 1.
                if (!isClosedBoundary(data, links)) continue;
                // One flag for each link. Turning the flagged ones round makes each line start
                // where the one before it ended.
                const std::vector<bool> backwards = data.linkChainDirections(links);
                for (size_t i = 0; i < backwards.size(); ++i) {
                    CxGePoint3dArray points = data.linkPointLocations(links[i]);
                    if (backwards[i]) std::ranges::reverse(points);
                    boundaries[number].push_back(inSection(points));
                }
                outlines[number].push_back(inSection(data.getOuterOutline(shape)));
                for (const CxGePoint3dArray& hole : data.getInnerLoopOutlines(shape))
                    outlines[number].push_back(inSection(hole));
                ++number;
            }
    });
    return Crvx::eOk;
}

Crvx::ErrorStatus sectionCorridorSourceQuery(CxDbObjectId id, CxDbObjectId& source,
                                             std::vector<std::string>& shapeCodes) {
    const auto section = open<RvcDbSectionCorridor>(id, Access::read);
    // On failure neither output is touched.
    if (!section) return section.status();
    source = section->sourceId();
    shapeCodes = section->codes(ElementKind::shape);
    return Crvx::eOk;
}

Crvx::ErrorStatus isSectionOfCorridor(CxDbObjectId id, CxDbObjectId corridor) {
    if (id.isNull()) return Crvx::eNullId;
    // A section that does not open gives eInvalidInput too, the same as one of another corridor.
    const auto section = open<RvcDbSectionCorridor>(id, Access::read);
    return section && section->sourceId() == corridor ? Crvx::eOk : Crvx::eInvalidInput;
}

static std::string alignmentName(std::optional<CxDbObjectId> id, std::string otherwise) {
    const auto alignment = open<RvcDbAlignment>(id.value_or(CxDbObjectId()), Access::read);
    return alignment ? alignment->name() : otherwise;
}

std::string getSectionBaselineDisplayName(CxDbObjectId id, uint32_t baseline) {
    const auto corridor = open<RvcDbCorridor>(id, Access::read);
    if (!corridor) return {};
    // Baseline 2 without an alignment that opens is called "2 (section baseline index)".
    return alignmentName(corridor->baselineAlignmentId(baseline), formatText("%d (section baseline index)", baseline));
}

std::string getOffsetBaselineDisplayName(CxDbObjectId id, const RvcSectionCorridorDataKey& piece) {
    if (piece.kind != RvcSectionCorridorDataKey::offsetBaseline) return {};
    const auto corridor = open<RvcDbCorridor>(id, Access::read);
    const auto& name = piece.offsetBaselineName;
    // If the corridor does not open, the name kept in the piece is still returned.
    return alignmentName(corridor ? corridor->getOffsetBaselineAlignmentId(piece.baselineIndex, piece.regionIndex, name)
                                  : std::nullopt,
                         name);
}

std::optional<std::pair<CxGePoint2d, CxGePoint2d>> clipSegmentToRange(const GraphFrame& frame, const CxGePoint3d& from,
                                                                      const CxGePoint3d& to) {
    // Both ends go to drawing coordinates first, because the box of the frame is compared with
    // them there.
    const auto placed = [&](const CxGePoint3d& point) {
        const CxGePoint2d place = frame.toDrawing(point.y, point.z).point;
        return CxGePoint3d{place.x, place.y, 0};
    };
    const auto seen = RvcGeUtils::clipSegment(frame.box(), placed(from), placed(to));
    return seen ? std::optional(std::pair(seen->first.inPlan(), seen->second.inPlan())) : std::nullopt;
}

void appendClippedSectionSegments(const GraphFrame& frame, std::span<const CxGePoint3d> line, CxGePoint3dArray& chain) {
    const auto append = [&](const CxGePoint2d& place) {
        const CxGePoint3d point{place.x, place.y, 0};
        // Neighbouring segments share a point, which must enter once: A-B and B-C, both in view,
        // give A, B, C. This also holds for a line that begins where the chain so far ends.
        if (chain.empty() || !chain.back().isEqualTo(point)) chain.push_back(point);
    };
    for (size_t i = 1; i < line.size(); ++i)
        if (const auto seen = clipSegmentToRange(frame, line[i - 1], line[i])) {
            append(seen->first);
            append(seen->second);
        }
}

std::optional<AlignmentSide> allPointsOnOneSide(const RvcSubassemblyData& section) {
    constexpr double apart = 0.01;
    std::optional<AlignmentSide> side;
    for (const RvcSubassemblyPointData& point : section.points()) {
        // Measured from the first point, not from the baseline: offsets 5, 5.005 and 8 give right,
        // since 0.005 decides nothing and 3 does. Without points the loop never runs, so front()
        // is not reached.
        const double offset = point.y - section.points().front().y;
        if (!side && std::abs(offset) <= apart) continue;
        const AlignmentSide here = offset < 0 ? AlignmentSide::left : AlignmentSide::right;
        if (side && *side != here) return {};
        side = here;
    }
    return side;
}
