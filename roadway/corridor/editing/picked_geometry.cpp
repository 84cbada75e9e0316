// The geometry of what was drawn under a marker: crossings with other objects, and places to snap to.

#include "platform/framework/marker_geometry.h"
#include "platform/geometry/polyline.h"
#include "platform/host/db/polyline.h"
#include "roadway/corridor/model/accessors.h"
#include "roadway/corridor/model/feature_lines.h"
#include "roadway/roadwaystate/state_data_reader.h"

#include <algorithm>
#include <tuple>

using Element = CorridorMarker::Element;
using Lines = std::vector<CxGePoint3dArray>;

namespace {

/// Finds what markers stand for, in its place in the drawing. Several markers of one cross-section cost no more than
/// one.
class DrawnPieces {
public:
    explicit DrawnPieces(const RvcDbCorridor& corridor) : corridor_(corridor) {}

    /// The lines of a drawn piece, see RvcImpCorridor::linesAt.
    Lines linesOf(const CorridorMarker& drawn) {
        // A feature line gives its pieces. An element gives all visible links of its subassembly,
        // whichever point, link or shape the marker stands for. Other kinds of markers give no
        // lines.
        if (const auto* line = drawn.as<CorridorMarker::Line>()) return linesOf(*line);
        const auto* element = drawn.as<Element>();
        const RvcSubassemblyData* section = element ? sectionOf(*element) : nullptr;
        Lines lines;
        // Each link is turned into a chain of one, so neighbouring links stay separate lines. A
        // missing section ends the loop at once.
        for (uint32_t link = 0; section && link < section->linkCount(); ++link)
            if (!section->link(link)->isHidden()) lines.push_back(section->linkChainToPoints({&link, 1}));
        return lines;
    }

    // Collects every point of a feature line's pieces, not just the two ends, or the visible
    // points of an element's whole subassembly.
    CxGePoint3dArray pointsOf(const CorridorMarker& drawn) {
        CxGePoint3dArray points;
        if (const auto* line = drawn.as<CorridorMarker::Line>())
            for (const CxGePoint3dArray& piece : linesOf(*line))
                points.insert(points.end(), piece.begin(), piece.end());
        const auto* element = drawn.as<Element>();
        if (const RvcSubassemblyData* section = element ? sectionOf(*element) : nullptr)
            for (uint32_t i = 0; i < section->pointCount(); ++i)
                if (isSeen(*section, i)) points.push_back(section->point(i)->position());
        return points;
    }

private:
    /// Whether a point or a link that ends there is drawn.
    static bool isSeen(const RvcSubassemblyData& section, uint32_t point) {
        // If point 3 is hidden but a visible link has the indices 2 and 3, point 3 counts as seen,
        // because the end of that link is on the screen.
        return !section.point(point)->isHidden() || std::ranges::any_of(section.links(), [&](const auto& link) {
            return !link.isHidden() && std::ranges::find(link.pointIndices, point) != link.pointIndices.end();
        });
    }

    Lines linesOf(const CorridorMarker::Line& drawn) const {
        const RvcCorridorFeatureLine* line = corridor_.getFeatureLine(*drawn.address);
        Lines lines;
        // The empty vector only gives the loop something to run over when the address leads to no
        // line.
        for (const auto& piece : line ? line->pieces() : std::vector<std::span<const RvcCorridorFeatureLine::Point>>())
            lines.push_back(RvcCorridorFeatureLine::placesOf(piece));
        return lines;
    }

    const RvcSubassemblyData* sectionOf(const Element& element) {
        const auto place = std::tuple(element.baseline, element.region, element.station);
        // The reader is kept as long as baseline, region and station stay the same, so markers are
        // best asked section by section. `place_` starts empty and differs from every place, which
        // makes the first call create a reader. A place without a reader is remembered too and is
        // not tried again. The returned geometry may go with the reader, so it should be used
        // before asking for another section.
        if (place != place_) reader_ = corridor_.makeStateDataReader(element.baseline, element.region, element.station);
        place_ = place;
        return reader_ ? reader_->placedGeometry(element.subassembly) : nullptr;
    }

    // Held by reference: the corridor must outlive this object.
    const RvcDbCorridor& corridor_;
    std::optional<std::tuple<uint32_t, uint32_t, double>> place_;
    std::optional<RvcRoadwayStateDataReader> reader_;
};

/// Several lines that answer like one with gaps.
struct BrokenLine : CxDbCurve {
    explicit BrokenLine(Lines lines) : lines(std::move(lines)) {}
    CurvePath geometry() const override {
        CurvePath path;
        for (const CxGePoint3dArray& line : lines)
            for (size_t i = 1; i < line.size(); ++i)
                path.push_back(LineSegment{line[i - 1], line[i]});
        return path;
    }
    /// Finds the foot in plan: roads climb, and the point from which the perpendicular falls may lie anywhere above.
    std::optional<CxGePoint3d> perpendicularFoot(const SnapRequest& request) const {
        std::optional<CxGePoint3d> foot;
        double least = std::numeric_limits<double>::max();
        for (const CxGePoint3dArray& line : lines) {
            // Line and pick are both put at height 0 to choose the line nearest to the pick. The
            // foot is then computed on the original line with its heights.
            const auto seen = nearest(inPlan(CxDb3dPolyline(line).geometry()), {request.pick.x, request.pick.y, 0});
            // With equal distances the earlier line stays chosen.
            if (!seen || seen->distance >= least) continue;
            least = seen->distance;
            foot = RvcGeUtils::getPerpendicular(line, request.pick, request.last);
        }
        return foot;
    }
    Lines lines;
};

/// Whether two pieces touch wherever both were drawn, so that nobody asks where they cross.
bool belongTogether(const CorridorMarker& a, const CorridorMarker& b) {
    // Elements belong together within one region, even at different stations; feature lines do so
    // along a whole baseline, across its regions. An element and a feature line never do, so
    // crossings between them are always computed.
    const auto *element = a.as<Element>(), *otherElement = b.as<Element>();
    const auto *line = a.as<CorridorMarker::Line>(), *otherLine = b.as<CorridorMarker::Line>();
    if (element && otherElement)
        return element->baseline == otherElement->baseline && element->region == otherElement->region;
    return line && otherLine && line->address->baseline == otherLine->address->baseline;
}

} // namespace

std::vector<CxGePoint3dArray> RvcImpCorridor::linesAt(int64_t marker) const {
    const CorridorMarker* drawn = markers.find(marker);
    const RvcDbCorridor* owner = owningCorridor();
    // An unknown marker gives no lines, and so does a model without an owning corridor. Each call
    // starts with new DrawnPieces, so nothing that was read is carried over to the next one.
    return drawn && owner ? DrawnPieces(*owner).linesOf(*drawn) : Lines();
}

CxDbEntity::Crossings RvcDbCorridor::subIntersectWith(const CxDbEntity& other, Extend extend,
                                                      const std::optional<Plane>& projection, int64_t thisMarker,
                                                      int64_t otherMarker) const {
    const RvcImpCorridor& model = readable(*this);
    Crossings own;
    const CorridorMarker *drawn = model.markers.find(thisMarker), *second = model.markers.find(otherMarker);
    // Crossings of a line with itself are gathered only if both markers were drawn by this
    // corridor, and only for feature lines. With another object, `own` stays empty and the general
    // search below gives the whole result.
    if (&other == this && drawn && second) {
        for (const CorridorMarker* each : {drawn, second})
            if (each->as<CorridorMarker::Line>())
                for (const CxGePoint3dArray& piece : DrawnPieces(*this).linesOf(*each))
                    for (const CxGePoint3d& crossing : selfCrossings(piece))
                        own.points.push_back(crossing);
        // Stopping here keeps the places where neighbouring pieces touch out of the answer.
        if (belongTogether(*drawn, *second)) return own;
    }
    Crossings all = crossingsOf(model.linesAt(thisMarker), other, extend, projection, otherMarker);
    all.points.insert(all.points.begin(), own.points.begin(), own.points.end());
    return all;
}

Crvx::ErrorStatus RvcDbCorridor::subGetOsnapPoints(const SnapRequest& request, CxGePoint3dArray& points) const {
    const RvcImpCorridor& model = readable(*this);
    // Shared by all calls of snapTo, so that successive markers of one cross-section use the same
    // reader.
    DrawnPieces pieces(*this);
    const auto snapTo = [&](const CorridorMarker& drawn) {
        if (request.mode == SnapRequest::end) {
            const CxGePoint3dArray all = pieces.pointsOf(drawn);
            points.insert(points.end(), all.begin(), all.end());
            return;
        }
        const BrokenLine lines(pieces.linesOf(drawn));
        // BrokenLine itself answers only the perpendicular mode; the remaining ones go to what it
        // inherits from CxDbCurve.
        if (request.mode != SnapRequest::perpendicular)
            lines.subGetOsnapPoints(request, points);
        else if (const auto foot = lines.perpendicularFoot(request))
            points.push_back(*foot);
    };
    // Marker 0 means that no piece was singled out, and the whole table of the current view is
    // searched instead. A marker that is not found adds no points, but the call still succeeds.
    if (request.marker != 0) {
        const CorridorMarker* drawn = model.markers.find(request.marker);
        if (drawn) snapTo(*drawn);
        return Crvx::eOk;
    }
    // All elements of a subassembly at one station give the same.
    std::set<std::tuple<uint32_t, uint32_t, double, CxDbObjectId>> seen;
    if (const auto* table = model.markers.table(model.viewKey()))
        for (const auto& [marker, drawn] : *table) {
            const auto* element = drawn.as<Element>();
            // emplace reports false for a combination that is already in the set. A subassembly
            // drawn with five points and four links has nine markers but is asked once. Pieces
            // that are not elements skip the set and are all asked.
            if (!element ||
                seen.emplace(element->baseline, element->region, element->station, element->subassembly).second)
                snapTo(drawn);
        }
    return Crvx::eOk;
}
