#include "roadway/intersection/region_glyph.h"

#include "platform/alignments/alignment.h"
#include "platform/geometry/curves.h"
#include "platform/geometry/fuzzy.h"
#include "roadway/intersection/upkeep.h"

#include <algorithm>
#include <cmath>

namespace {

void use(DrawContext& out, const RvcIntersectionRegionGlyph::Pen& pen) {
    out.traits.trueColor = CxCmColor::index(static_cast<uint16_t>(pen.colour));
    out.traits.lineweight = pen.lineweight;
}

CxGeVector3d unit(const CxGeVector3d& vector) { return vector * (1 / vector.length()); }

/// The direction in the middle of the way from one to another, against the clock.
CxGeVector3d directionBetween(const CxGeVector3d& from, const CxGeVector3d& to) {
    const double start = std::atan2(from.y, from.x), turn = RvcGeUtils::normalizeAngle(std::atan2(to.y, to.x) - start);
    return {std::cos(start + turn / 2), std::sin(start + turn / 2), 0};
}

/// One road, as it leaves the junction into the quadrant.
struct Leg {
    const AlignmentCurve& line;
    double station;
    double sense; // 1 with rising stations

    double stationAt(double beyond) const {
        return std::clamp(station + sense * beyond, line.startStation(), line.endStation());
    }
    double farEnd() const { return sense > 0 ? line.endStation() : line.startStation(); }
    AlignmentFrame frameAt(double beyond) const {
        AlignmentFrame frame = *line.frameAt(stationAt(beyond));
        frame.direction = frame.direction * sense;
        return frame;
    }
    /// The point at a distance beside the leg, on the side towards the other leg.
    CxGePoint3d besideAt(double beyond, double distance, const CxGeVector3d& towards) const {
        const AlignmentFrame frame = frameAt(beyond);
        const CxGeVector3d left = -frame.right();
        return frame.point + left * (left.dot(towards) < 0 ? -distance : distance);
    }
};

} // namespace

void RvcIntersectionRegionGlyph::subViewportDraw(CxGiViewportDraw& out) {
    if (drawMode != quadrant && drawMode != quadrantWithLeg) return;
    const auto stored = open<RvcDbIntersection>(intersectionId, Access::read);
    const RvcDbIntersection* shown = stored ? stored.get() : intersection;
    if (!shown) return;
    const auto& quadrants = shown->getQuadrants();
    const auto chosen = std::ranges::find(quadrants, quadrantNumber, &IntersectionQuadrant::number);
    const auto legs = chosen == quadrants.end() ? std::nullopt : chosen->legs();
    const auto orientation = getQuadrantOrientation(*shown, quadrantNumber);
    const auto incoming = open<RvcDbAlignment>(legs ? legs->incoming : CxDbObjectId(), Access::read),
               outgoing = open<RvcDbAlignment>(legs ? legs->outgoing : CxDbObjectId(), Access::read);
    if (!orientation || !incoming || !outgoing) return;
    const Leg first{incoming->curve(), orientation->incomingStation, chosen->isIncomingForward ? 1.0 : -1.0},
        second{outgoing->curve(), orientation->outgoingStation, chosen->isOutgoingForward ? 1.0 : -1.0};
    if (!first.line.frameAt(first.station) || !second.line.frameAt(second.station)) return;

    const CxGePoint3d junction = first.frameAt(0).point;
    const double pixel = pixelSize(out), size = RvcPointGlyph(junction, {0, 1, 0}).worldSize(pixel);
    const TraitsScope before(out);
    use(out, centerPen);
    drawWide(out, CxGeCircArc3d::circle(junction, size / 2), pixel);

    const auto drawArrow = [&](const CxGePoint3d& place, const CxGeVector3d& direction, double scale) {
        const TraitsScope ofArrow(out);
        use(out, arrowPen);
        RvcPointGlyph arrow(place, direction);
        arrow.filled = true;
        arrow.scale = scale;
        arrow.drawInto(out);
    };
    const AlignmentFrame alongFirst = first.frameAt(3 * size), alongSecond = second.frameAt(3 * size);
    drawArrow(alongFirst.point, -alongFirst.direction, 1);
    drawArrow(alongSecond.point, alongSecond.direction, 1);
    const double reach = 5 * size;
    const CxGeVector3d onFirst = first.frameAt(reach).point - junction,
                       onSecond = second.frameAt(reach).point - junction;
    const CxGeVector3d into = shown->getIntersectionType() == IntersectionType::trafficOnTheLeft
                                  ? directionBetween(onSecond, onFirst)
                                  : directionBetween(onFirst, onSecond);
    drawArrow(junction, into, 3);

    // Both ends of the arc lie equally far from the junction, a little inside the corner.
    use(out, cornerPen);
    const double inside = std::min(size, 10.0);
    const CxGeVector3d toFirst = first.besideAt(reach, inside, into) - junction,
                       toSecond = second.besideAt(reach, inside, into) - junction;
    const double radius = std::min(toFirst.length(), toSecond.length());
    const CxGePoint3d start = junction + unit(toFirst) * radius, end = junction + unit(toSecond) * radius;
    // The arc bends towards the junction, whatever the angle.
    const double chord = (start + (end - start) * 0.5).planDistanceTo(junction);
    const CxGePoint3d apex = junction + into * (chord < 0.6 * radius ? 0.8 * chord : 0.6 * radius);
    if (const auto arc = CxGeCircArc3d::through(start, apex, end)) drawWide(out, *arc, pixel);

    if (drawMode != quadrantWithLeg) return;
    for (const auto& [id, leg] : {std::pair(legs->incoming, &first), {legs->outgoing, &second}}) {
        if (id != highlightAlignmentId) continue;
        const auto [low, high] = std::minmax({leg->station, leg->farEnd()});
        const CxGePoint3dArray points = pointsAlong(AlignmentCurve(leg->line.part(low, high)).geometry(), pixel);
        drawWide(out, points, pixel);
        break;
    }
}
