// Chains, outlines, areas and transforms of a cross-section.
#include "platform/geometry/curves.h"
#include "platform/geometry/fuzzy.h"
#include "platform/geometry/polygon.h"
#include "roadway/common/station_evaluation.h"
#include "roadway/sections/subassembly_data.h"

#include <algorithm>
#include <ranges>

namespace {

using Point = RvcSubassemblyPointData;
using Link = RvcSubassemblyLinkData;

// A missing point shares its place with nothing, so callers that want to accept equal point
// numbers compare those separately.
bool areInOnePlace(const Point* a, const Point* b) { return a && b && a->position().isEqualTo(b->position()); }

/// Whether a point and an end of a link that follows it are the same point, or lie in one place.
bool meets(const RvcSubassemblyData& data, uint32_t point, const Link& link) {
    // The numbers are compared first, so a link also follows through a point that is missing from
    // the section. The link must have at least one point, since front() and back() are read
    // unchecked.
    return std::ranges::any_of(
        std::initializer_list{link.pointIndices.front(), link.pointIndices.back()},
        [&](uint32_t end) { return point == end || areInOnePlace(data.point(point), data.point(end)); });
}

// Compares every segment of one polyline with every segment of the other. No closing segment is
// added: a ring must repeat its first point at the end, as linkChainToPoints does when the last
// link leads back to the start.
bool touch(const std::vector<CxGePoint2d>& a, const std::vector<CxGePoint2d>& b) {
    const double tolerance = CxGeContext::gTol.equalPoint;
    for (size_t i = 1; i < a.size(); ++i) {
        for (size_t j = 1; j < b.size(); ++j) {
            if (segmentCrossing(a[i - 1], a[i], b[j - 1], b[j], tolerance)) return true;
        }
    }
    return false;
}

/// Whether each link of a ring shares a point with the one before it, and the first with the last.
bool areInOrder(const std::vector<Link>& all, std::span<const uint32_t> ring) {
    // Starting from the last link makes the first pass of the loop test the closing joint too. The
    // list must not be empty, and each link in it must exist and have points; linksAround checks
    // that before it calls.
    uint32_t from = all[ring.back()].pointIndices.front(), to = all[ring.back()].pointIndices.back();
    for (const uint32_t index : ring) {
        const uint32_t start = all[index].pointIndices.front(), end = all[index].pointIndices.back();
        // Only point numbers count here, not places. With links 0-1, 1-2, 2-3 and 3-0, the order
        // 0-1, 2-3 fails because neither 2 nor 3 is an end of 0-1.
        if (to != start && to != end && from != start && from != end) return false;
        from = start;
        to = end;
    }
    return true;
}

} // namespace

// ---- Chains

IndexList RvcSubassemblyData::linksAround(IndexList links) const {
    const std::vector<Link>& all = this->links();
    const auto isUsable = [&](uint32_t index) { return index < all.size() && !all[index].pointIndices.empty(); };
    // The order of these tests matters: areInOrder reads the last link and the ends of all links
    // without checks of its own.
    if (links.empty() || !std::ranges::all_of(links, isUsable) || areInOrder(all, links)) return links;

    IndexList ring = links;
    const IndexList& first = link(ring.front())->pointIndices;
    // The end at which the first link is left. If neither end leads to the second given link, the
    // first link counts as walked forwards, and the search goes on from its last point.
    uint32_t end = linkChainDirections(links).front() ? first.front() : first.back();
    for (auto next = ring.begin() + 1; next != ring.end(); ++next) {
        const auto found =
            std::find_if(next, ring.end(), [&](uint32_t index) { return meets(*this, end, *link(index)); });
        if (found == ring.end()) return links;
        // Brings the found link to this place and keeps the others in their relative order. Links
        // 0-1, 2-3, 1-2, 3-0 become 0-1, 1-2, 2-3, 3-0: after point 1 the search passes over 2-3
        // and takes 1-2.
        std::rotate(next, found, found + 1);
        const IndexList& points = link(*next)->pointIndices;
        const bool isForwards = end == points.front() || areInOnePlace(point(end), point(points.front()));
        end = isForwards ? points.back() : points.front();
    }
    // The walk must come back to the first link; an open chain is returned in its given order.
    return meets(*this, end, *link(ring.front())) ? ring : links;
}

// Walks the chain once and carries along the point where the previous usable link was left. The
// result has one entry for each given link, so callers can use the same positions; missing links
// and links without points keep false and don't interrupt the chain.
std::vector<bool> RvcSubassemblyData::linkChainDirections(std::span<const uint32_t> links) const {
    const auto isUsable = [&](uint32_t index) { return link(index) && !link(index)->pointIndices.empty(); };
    std::vector<bool> backwards(links.size());
    size_t position = std::ranges::find_if(links, isUsable) - links.begin();
    if (position == links.size()) return backwards;

    // The first link runs forwards, unless only its other end leads on to the second.
    const IndexList& first = link(links[position])->pointIndices;
    const auto second = std::find_if(links.begin() + position + 1, links.end(), isUsable);
    backwards[position] = second != links.end() && !meets(*this, first.back(), *link(*second)) &&
                          meets(*this, first.front(), *link(*second));
    uint32_t end = backwards[position] ? first.front() : first.back();

    while (++position < links.size()) {
        if (!isUsable(links[position])) continue;
        const IndexList& next = link(links[position])->pointIndices;
        // A missing point can't be compared by place, so it counts as fitting and the link keeps
        // its stored direction unless its last number matches.
        const bool fits = end == next.front() || areInOnePlace(point(end), point(next.front())) || !point(end) ||
                          !point(next.front());
        // An equal number at the far end decides before a mere match in place at the near end.
        // After link 1-2, link 3-2 is walked backwards and the chain goes on from 3.
        backwards[position] = end == next.back() || !fits;
        end = backwards[position] ? next.front() : next.back();
    }
    return backwards;
}

CxGePoint3dArray RvcSubassemblyData::linkChainToPoints(std::span<const uint32_t> links, bool keepRepeats) const {
    const std::vector<bool> backwards = linkChainDirections(links);
    CxGePoint3dArray chain;
    uint32_t previous = noIndex;
    const auto append = [&](uint32_t index) {
        // Repeats are recognised by number and only directly after each other. Links 1-2 and 3-2
        // give points 1, 2, 3, or 1, 2, 2, 3 with repeats kept. Two different points in one place
        // both stay, and a ring ends with its first point again.
        if (index == previous && !keepRepeats) return;
        if (const Point* found = point(index)) chain.push_back(found->position());
        previous = index;
    };
    for (size_t i = 0; i < links.size(); ++i) {
        const Link* found = link(links[i]);
        if (!found) continue;
        if (backwards[i]) {
            std::ranges::for_each(std::views::reverse(found->pointIndices), append);
        } else {
            std::ranges::for_each(found->pointIndices, append);
        }
    }
    return chain;
}

CxGePoint3dArray RvcSubassemblyData::linkPointLocations(uint32_t link) const {
    // A chain of one link has nothing to follow, so the points come in their stored order.
    return linkChainToPoints(std::span(&link, 1), true);
}

// ---- Outlines and areas

CxGePoint3dArray RvcSubassemblyData::getOuterOutline(uint32_t shape) const {
    const Shape* found = this->shape(shape);
    return found ? linkChainToPoints(found->linkIndices) : CxGePoint3dArray();
}

CxGePoint3dArray RvcSubassemblyData::getInnerLoopOutline(uint32_t shape, uint32_t loop) const {
    const Shape* found = this->shape(shape);
    const bool exists = found && loop < found->innerLinkLists.size();
    return exists ? linkChainToPoints(found->innerLinkLists[loop]) : CxGePoint3dArray();
}

std::vector<CxGePoint3dArray> RvcSubassemblyData::getInnerLoopOutlines(uint32_t shape) const {
    std::vector<CxGePoint3dArray> outlines;
    if (const Shape* found = this->shape(shape)) {
        for (const IndexList& loop : found->innerLinkLists)
            outlines.push_back(linkChainToPoints(loop));
    }
    return outlines;
}

bool RvcSubassemblyData::isInnerLoopClear(uint32_t shape, std::span<const uint32_t> links) const {
    const CxGePoint3dArray outline = getOuterOutline(shape);
    // The plane comes from the outer outline and serves for both sides, so that boundary and loop
    // are compared in the same plane coordinates.
    const RvcGeUtils::PolygonPlane plane(outline);
    const std::vector<CxGePoint2d> boundary = plane.seen(outline);
    return std::ranges::none_of(links,
                                [&](uint32_t link) { return touch(boundary, plane.seen(linkPointLocations(link))); });
}

double RvcSubassemblyData::innerLoopsArea(uint32_t shape) const {
    const Shape* found = this->shape(shape);
    double area = 0;
    // The conditional yields a temporary copy of the lists, which lives until the loop ends.
    for (const IndexList& loop : found ? found->innerLinkLists : std::vector<IndexList>()) {
        if (isInnerLoopClear(shape, loop)) area += RvcGeUtils::polygonArea(linkChainToPoints(loop), true);
    }
    return area;
}

double RvcSubassemblyData::shapeArea(uint32_t shape) const {
    // A 10 by 4 outline with a clear 2 by 1 hole gives 38; if the hole touches the boundary,
    // innerLoopsArea leaves it out and the result is 40.
    return this->shape(shape) ? RvcGeUtils::polygonArea(getOuterOutline(shape), true) - innerLoopsArea(shape) : 0;
}

CxDbExtents RvcSubassemblyData::getExtents(const CxGeMatrix3d& transform) const {
    CxDbExtents extents;
    // Uses the stored positions; the elevation offset is not added here.
    for (const Point& point : points_)
        extents.addPoint(transform * point.position());
    return extents;
}

// ---- Links

void RvcSubassemblyData::avoidVerticalSegments() {
    constexpr double tilt = 0.01; // sideways for each unit of height
    for (const Link& link : links()) {
        for (size_t i = 1; i < link.pointIndices.size(); ++i) {
            Point* from = point(link.pointIndices[i - 1]);
            Point* to = point(link.pointIndices[i]);
            if (!from || !to || !RvcGeUtils::fuzzyEqual(from->y, to->y, CxGeContext::gTol.equalPoint)) continue;
            // The lower end moves. For a segment at offset 5 that rises by 2, the first point goes
            // to 5.02; for one that falls by 2, the second goes to 4.98. The points themselves
            // move, so other links that use them follow.
            const double rise = to->z - from->z;
            (rise >= 0 ? from : to)->y += rise * tilt;
        }
    }
}

std::optional<CxGePoint3d> RvcSubassemblyData::intersectRayWithLinks(const CxGePoint3d& start, bool toTheRight,
                                                                     double slope, std::string_view code) const {
    constexpr double length = 10000;
    const double tolerance = CxGeContext::gTol.equalPoint;
    const CxGePoint2d from{start.y, start.z};
    // The slope is the rise for each unit travelled, whichever way the ray runs: 0.5 to the left
    // ends 10000 to the left and 5000 higher. Links beyond that distance are not hit.
    const CxGePoint2d to = from + PlanVector{toTheRight ? length : -length, length * slope};
    for (const Link& link : links()) {
        if (!code.empty() && !link.codes.contains(code)) continue;
        for (size_t i = 1; i < link.pointIndices.size(); ++i) {
            const Point* a = point(link.pointIndices[i - 1]);
            const Point* b = point(link.pointIndices[i]);
            if (!a || !b) continue;
            const auto hit = segmentCrossing(from, to, {a->y, a->z}, {b->y, b->z}, tolerance);
            // A hit at the start is passed over and the search goes on, so a ray may begin on a
            // link. The x of the link points plays no part; the result keeps that of the start.
            if (hit && !hit->isEqualTo(from, tolerance)) return CxGePoint3d{start.x, hit->x, hit->y};
        }
    }
    return {};
}

uint32_t RvcSubassemblyData::splitLink(uint32_t link, std::string_view code) {
    const Link* whole = this->link(link);
    if (!whole || whole->pointIndices.size() < 2) return noIndex;
    const Point* from = point(whole->pointIndices[0]);
    const Point* to = point(whole->pointIndices[1]);
    if (!from || !to) return noIndex;
    // Adding the point may move the list in memory, so `from` and `to` must not be used after
    // this.
    const uint32_t middle = addPoint((from->x + to->x) / 2, (from->y + to->y) / 2, (from->z + to->z) / 2, code);

    // The rest of the link goes on from the middle, also in the boundaries that the link is part of.
    const uint32_t rest = linkCount();
    const auto insertRest = [&](IndexList& boundary) {
        const size_t position = std::ranges::find(boundary, link) - boundary.begin();
        if (position == boundary.size()) return;
        // The direction must be found while the link still has its old ends. If link 3 is split
        // and the rest is 8, boundary 3, 7 becomes 3, 8, 7 when 3 is walked forwards and 8, 3, 7
        // when backwards.
        const bool isBackwards = linkChainDirections(boundary)[position];
        boundary.insert(isBackwards ? position : position + 1, rest);
    };
    auto& [links, shapes] = outline_.write();
    for (Shape& shape : shapes) {
        insertRest(shape.linkIndices);
        std::ranges::for_each(shape.innerLinkLists, insertRest);
    }
    // Copied before the original is cut, so it keeps the codes and the later points. Link 4-5-6
    // with new point 9 becomes 4-9 and 9-5-6.
    Link second = links[link];
    second.pointIndices.front() = middle;
    second.setMarked(true);
    links[link].pointIndices.resize(2);
    links[link].pointIndices.back() = middle;
    links[link].setMarked(true);
    // Comes last, since appending may move the links in memory.
    links.push_back(std::move(second));
    return middle;
}

// ---- Transforms

void RvcSubassemblyData::transformBy(const CxGeMatrix3d& matrix, bool keepNormal) {
    // The offset keeps its value, so a second transform passes it to the points again.
    for (Point& point : points_)
        point.transformBy(matrix, elevationOffset_);
    if (!keepNormal) normal_ = matrix * normal_;
}

bool RvcSubassemblyData::transformByStationFrame(const CxGeMatrix3d& matrix, const StationEvaluation& frame,
                                                 bool elevationOnly) {
    CxGeVector3d direction;
    // Works on a copy, so that a point that can't be placed leaves the whole section as it was,
    // even if earlier points were placed.
    std::vector<Point> placed = points_;
    for (Point& point : placed) {
        const auto place =
            frame.transformPointAndResetElevation(point.position(), matrix, elevationOffset_, elevationOnly);
        if (!place.placed) return false;
        point.setLocation(place.location);
        // Each point overwrites this, so the normal comes from the last point.
        direction = place.direction;
    }
    points_ = std::move(placed);
    if (!elevationOnly) normal_ = direction;
    return true;
}
