/*
 * Joins the links of a shape into one closed ring of points, and notes what is wrong with it.
 * `chainShapeLinks` hands the links in their order to a `Chain`, which turns and trims them;
 * `close` then joins the end to the beginning. `isClosedBoundary` runs the same steps and keeps
 * only the answer.
 */
#include "roadway/sections/shape_boundary.h"

#include <algorithm>

namespace {

// Serves one boundary: `add` for the links in order, then `close` once, which gives the links
// away. `last_` is the point where the chain ends, `noIndex` as long as no link has given one.
class Chain {
public:
    Chain(const RvcSubassemblyData& section, std::vector<BoundaryDefect>& defects)
        : section_(section),
          defects_(defects) {}

    /// Appends a link to the chain, which decides on its direction; the first one is told. False: the link does not go
    /// on where the chain ends.
    bool add(uint32_t index, bool isBackwards) {
        const auto* link = std::as_const(section_).link(index);
        if (!link) return note(BoundaryDefect::linkMissing, index);
        std::vector<uint32_t> points(link->pointIndices.begin(), link->pointIndices.end());
        if (points.size() < 2) return note(BoundaryDefect::tooFewPoints, index);
        if (last_ == noIndex) {
            if (isBackwards) std::ranges::reverse(points);
        } else if (!join(points)) {
            note(BoundaryDefect::gap, index);
            return false;
        }
        dropRepeated(points, index);
        // A link that shrinks to one point is not added, but its point still carries the chain on.
        if (!points.empty()) last_ = points.back();
        if (points.size() < 2) return note(BoundaryDefect::tooFewPoints, index);
        links_.push_back({index, std::move(points)});
        return true;
    }

    std::vector<BoundaryLink> close() {
        if (links_.empty()) {
            note(BoundaryDefect::noLinks);
            return {};
        }
        const uint32_t first = links_.front().points.front();
        uint32_t& last = links_.back().points.back();
        if (first != last && !isSamePlace(first, last)) {
            note(BoundaryDefect::notClosed);
            return {};
        }
        // The ring ends with the number it began with, even where two points share a place: 1-2,
        // 2-3, 3-4 with 4 on 1 ends in 1.
        last = first;
        return std::move(links_);
    }

private:
    /// Notes a defect; true, because the chain goes on.
    bool note(BoundaryDefect::Code code, uint32_t link = noIndex) {
        defects_.push_back({code, link});
        return true;
    }

    bool isSamePlace(uint32_t a, uint32_t b) const {
        const auto *first = section_.point(a), *second = section_.point(b);
        return first && second && first->position().isEqualTo(second->position());
    }

    /// Turns the link so that it begins where the chain ends, and lets it begin with the same point.
    bool join(std::vector<uint32_t>& points) const {
        // Common numbers go before places. Where the chain ends at 3, the link 5-3 is turned to
        // 3-5.
        if (points.front() != last_ && points.back() != last_) {
            if (isSamePlace(points.front(), last_))
                points.front() = last_;
            else if (isSamePlace(points.back(), last_))
                points.back() = last_;
            else
                return false;
        }
        if (points.front() != last_) std::ranges::reverse(points);
        return true;
    }

    void dropRepeated(std::vector<uint32_t>& points, uint32_t link) {
        size_t kept = 0;
        for (const uint32_t point : points) {
            // Missing points, and the same number twice in a row, go without a note: 1, 1, 2
            // becomes 1, 2. `kept` never passes the reading position, so the list can be packed in
            // place.
            if (!section_.point(point) || (kept > 0 && points[kept - 1] == point)) continue;
            if (kept > 0 && isSamePlace(points[kept - 1], point))
                note(BoundaryDefect::repeatedPoint, link);
            else
                points[kept++] = point;
        }
        points.resize(kept);
    }

    const RvcSubassemblyData& section_;
    std::vector<BoundaryDefect>& defects_;
    std::vector<BoundaryLink> links_;
    uint32_t last_ = noIndex;
};

} // namespace

std::vector<BoundaryLink> chainShapeLinks(const RvcSubassemblyData& section, std::span<const uint32_t> links,
                                          std::vector<BoundaryDefect>& defects) {
    Chain chain(section, defects);
    const std::vector<bool> backwards = section.linkChainDirections(links);
    for (size_t i = 0; i < links.size(); ++i)
        if (!chain.add(links[i], backwards[i])) return {};
    return chain.close();
}

bool isClosedBoundary(const RvcSubassemblyData& section, std::span<const uint32_t> links) {
    std::vector<BoundaryDefect> defects;
    // An empty chain leaves at least one defect, so `back()` exists, and the last one is what
    // ended it. No links left, as with links within one point, counts as closed.
    return !chainShapeLinks(section, links, defects).empty() || defects.back().code == BoundaryDefect::noLinks;
}
