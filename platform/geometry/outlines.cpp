#include "platform/geometry/outlines.h"

#include "platform/geometry/plan_box.h"
#include "platform/geometry/polygon.h"

#include <boost/polygon/isotropy.hpp>

/// Computes crossings of edges without rounding. A long double is too short for products of three coordinates: now and
/// then edges came in another order than before, and the library crashed.
template <> struct boost::polygon::high_precision_type<int> { using type = __float128; };

#include <boost/polygon/polygon.hpp>

#include <algorithm>
#include <functional>
#include <map>
#include <set>

namespace {

namespace grid = boost::polygon;
using GridPoint = grid::point_data<int>;

/// A grid of whole numbers, with which polygons can be united without any rounding.
class Grid {
public:
    explicit Grid(std::span<const RvcGeUtils::Outline> outlines) {
        for (const auto& outline : outlines)
            for (const CxGePoint2d& point : outline)
                box_.add(point);
        const double size = std::max(box_.high.x - box_.low.x, box_.high.y - box_.low.y);
        step_ = size > 0 ? size / (1 << 30) : 1;
    }
    GridPoint toGrid(const CxGePoint2d& point) {
        const GridPoint place(static_cast<int>(std::lround((point.x - box_.low.x) / step_)),
                              static_cast<int>(std::lround((point.y - box_.low.y) / step_)));
        exact_.emplace(place, point);
        return place;
    }
    CxGePoint2d fromGrid(const GridPoint& place) const {
        const auto found = exact_.find(place);
        return found != exact_.end() ? found->second
                                     : CxGePoint2d{box_.low.x + place.x() * step_, box_.low.y + place.y() * step_};
    }
    double step() const { return step_; }

private:
    PlanBox box_;
    double step_;
    std::map<GridPoint, CxGePoint2d> exact_;
};

constexpr double narrowest = 0.001; // what is less wide is no hole, and no part of other ground

/// Removes the tips of spikes without width, where a ring runs out and back on one line, and corners that rounding has
/// parted from the next one: it would cross itself there. The tip of a spike with a width stays: cutting it off would
/// move one side of the spike, perhaps across what lies beside it.
void removeSpikes(RvcGeUtils::Outline& ring, double rounding) {
    const auto isTip = [&](size_t i) {
        const PlanVector back = ring[(i + ring.size() - 1) % ring.size()] - ring[i],
                         on = ring[(i + 1) % ring.size()] - ring[i];
        if (on.length() < rounding) return true;
        return back.dot(on) > 0 && std::abs(back.cross(on)) <= rounding * std::max(back.length(), on.length());
    };
    for (size_t i = 0, sound = 0; sound < ring.size() && ring.size() > 3; i = (i + 1) % ring.size()) {
        if (!isTip(i)) {
            ++sound;
            continue;
        }
        ring.erase(ring.begin() + static_cast<ptrdiff_t>(i));
        i = (i + ring.size() - 2) % ring.size(); // its neighbours may be tips now
        sound = 0;
    }
}

using GridRing = std::vector<GridPoint>;

/// Parts a ring where it touches itself in a point: what runs from there and back is a ring of its own.
std::vector<GridRing> partedAtTouches(const grid::polygon_data<int>& ring) {
    std::vector<GridRing> parts;
    GridRing open;
    std::set<GridPoint> passed; // those that are open
    for (const GridPoint& place : ring) {
        if (!passed.insert(place).second) {
            const auto last = std::ranges::find(open, place);
            parts.emplace_back(last, open.end());
            for (auto point = std::next(last); point != open.end(); ++point)
                passed.erase(*point);
            open.erase(last, open.end());
        }
        open.push_back(place);
    }
    if (open.size() > 1) parts.push_back(std::move(open)); // a closed ring ends where it begins
    return parts;
}

/// The rings around the ground of a few outlines, with their areas.
std::vector<std::pair<double, RvcGeUtils::GroundRing>> ringsOf(std::span<const RvcGeUtils::Outline> outlines) {
    Grid places(outlines);
    grid::polygon_set_data<int> ground;
    for (const RvcGeUtils::Outline& outline : outlines) {
        std::vector<GridPoint> points;
        for (const CxGePoint2d& point : outline)
            points.push_back(places.toGrid(point));
        // A set of polygons keeps only what runs the given way round.
        if (!RvcGeUtils::touchesItself(outline)) {
            const auto way = grid::winding(grid::polygon_data<int>(points.begin(), points.end()));
            ground.insert_vertex_sequence(points.begin(), points.end(), way, false);
            continue;
        }
        // The parts of a polygon that crosses itself run both ways.
        for (const auto way : {grid::COUNTERCLOCKWISE, grid::CLOCKWISE}) {
            grid::polygon_set_data<int> parts;
            parts.insert_vertex_sequence(points.begin(), points.end(), way, false);
            parts.clean();
            ground.insert(parts);
        }
    }

    std::vector<grid::polygon_with_holes_data<int>> pieces;
    ground.get(pieces);
    std::vector<std::pair<double, RvcGeUtils::GroundRing>> rings;
    const auto add = [&](const grid::polygon_data<int>& ring, bool isHole) {
        const std::vector<GridRing> parts = partedAtTouches(ring);
        for (const GridRing& part : parts) {
            const grid::polygon_data<int> around(part.begin(), part.end());
            const double area = grid::area(around) * places.step();
            const bool mayBeNarrow = !isHole && parts.size() == 1; // as a thin layer is
            if (!mayBeNarrow && area <= narrowest * grid::perimeter(around) / 2) continue;
            const auto way = grid::winding(around);
            RvcGeUtils::Outline outline;
            for (const GridPoint& place : part)
                outline.push_back(places.fromGrid(place));
            if (way == grid::CLOCKWISE) std::reverse(outline.begin(), outline.end());
            removeSpikes(outline, 4 * places.step());
            // A part that runs the other way round than the ring encloses what that leaves out.
            rings.emplace_back(area * places.step(),
                               RvcGeUtils::GroundRing{std::move(outline), isHole == (way == grid::winding(ring))});
        }
    };
    for (const auto& piece : pieces) {
        add(grid::polygon_data<int>(piece.begin(), piece.end()), false);
        for (auto hole = piece.begin_holes(); hole != piece.end_holes(); ++hole)
            add(grid::polygon_data<int>(hole->begin(), hole->end()), true);
    }
    return rings;
}

/// Gathers outlines that may meet: their boxes touch, or both touch those of others. Along a road there are many groups
/// of few.
std::vector<std::vector<RvcGeUtils::Outline>> groupsOf(std::span<const RvcGeUtils::Outline> outlines) {
    struct Group {
        PlanBox box;
        std::vector<RvcGeUtils::Outline> outlines;
    };
    std::vector<Group> groups;
    for (const RvcGeUtils::Outline& outline : outlines) {
        if (outline.size() < 3) continue;
        Group now{PlanBox::around(outline), {outline}};
        now.box.expandBy(narrowest);
        // A group that has grown may reach others by now.
        const auto meets = [&](const Group& group) { return group.box.touches(now.box); };
        for (auto met = std::ranges::find_if(groups, meets); met != groups.end();
             met = std::ranges::find_if(groups, meets)) {
            now.box.add(met->box);
            std::ranges::move(met->outlines, std::back_inserter(now.outlines));
            *met = std::move(groups.back());
            groups.pop_back();
        }
        groups.push_back(std::move(now));
    }
    std::vector<std::vector<RvcGeUtils::Outline>> all;
    for (Group& group : groups)
        all.push_back(std::move(group.outlines));
    return all;
}

} // namespace

std::vector<RvcGeUtils::GroundRing> RvcGeUtils::uniteOutlines(std::span<const Outline> outlines) {
    return OutlineUnion().unite(outlines);
}

std::vector<RvcGeUtils::GroundRing> RvcGeUtils::OutlineUnion::unite(std::span<const Outline> outlines) {
    std::vector<Group> now;
    for (std::vector<Outline>& group : groupsOf(outlines)) {
        const auto known = std::ranges::find(last_, group, &Group::outlines);
        if (known == last_.end())
            now.push_back({group, ringsOf(group)});
        else
            now.push_back(*known);
    }
    last_ = std::move(now);

    std::vector<std::pair<double, const GroundRing*>> bySize;
    for (const Group& group : last_)
        for (const auto& [size, ring] : group.rings)
            bySize.emplace_back(size, &ring);
    std::ranges::stable_sort(bySize, std::greater(), &std::pair<double, const GroundRing*>::first);
    std::vector<GroundRing> united;
    for (const auto& [size, ring] : bySize)
        united.push_back(*ring);
    return united;
}
