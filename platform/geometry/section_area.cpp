/*
 * Sums areas by cutting the cross-section into upright slices. areaIn cuts at the offset of every
 * point, so that within an Interval all lines are straight, and then again where two of them
 * cross. Between two such cuts the order from bottom to top is fixed, so the layers found in the
 * middle hold for the whole slice, and each is a trapezium with a simple area and moment. Places
 * inside an Interval are shares from 0 to 1, not offsets.
 */
#include "platform/geometry/section_area.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <iterator>
#include <optional>

using SectionLines = std::vector<CxGePoint2dArray>;

namespace {

/// Elevations of a straight piece at the two ends of an interval that lies within it.
using Heights = std::array<double, 2>;

double at(double place, const Heights& piece) { return std::lerp(piece[0], piece[1], place); }

// The two points may run either way but must differ in offset, or this divides by zero. Both
// callers pick pieces that span the interval.
Heights heightsWithin(const CxGePoint2d& a, const CxGePoint2d& b, double from, double to) {
    const auto height = [&](double x) { return a.y + (b.y - a.y) * (x - a.x) / (b.x - a.x); };
    return {height(from), height(to)};
}

std::optional<Heights> heightsWithin(const SectionLines& lines, double from, double to) {
    // At the ends of the interval two pieces may meet or a line may step up, but the middle
    // belongs to one piece. That piece spans the whole interval, as no point lies inside it. The
    // search needs points sorted by offset.
    const double middle = (from + to) / 2;
    for (const CxGePoint2dArray& line : lines) {
        if (line.size() < 2 || middle < line.front().x || middle > line.back().x) continue;
        const auto after = std::ranges::lower_bound(line, middle, {}, &CxGePoint2d::x);
        return heightsWithin(*std::prev(after), *after, from, to);
    }
    return {};
}

/// What lies between two straight pieces.
struct Layer {
    Heights bottom, top;
};

/// Joins the layers at a place that touch or overlap. They rise then.
std::vector<Layer> united(double place, std::vector<Layer> all) {
    std::vector<Layer> layers;
    // Sorted by bottoms, a layer can only join the last one kept: 0 to 2, 1 to 3 and 5 to 6 become
    // 0 to 3 and 5 to 6.
    std::ranges::sort(all, {}, [&](const Layer& layer) { return at(place, layer.bottom); });
    for (const Layer& layer : all)
        if (layers.empty() || at(place, layer.bottom) > at(place, layers.back().top))
            layers.push_back(layer);
        else if (at(place, layer.top) > at(place, layers.back().top))
            layers.back().top = layer.top;
    return layers;
}

/// What is left of layers at a place without others; all rise.
std::vector<Layer> without(double place, const std::vector<Layer>& layers, const std::vector<Layer>& others) {
    std::vector<Layer> left;
    for (Layer rest : layers) {
        for (const Layer& other : others) {
            if (at(place, other.top) <= at(place, rest.bottom) || at(place, other.bottom) >= at(place, rest.top))
                continue;
            if (at(place, other.bottom) > at(place, rest.bottom)) left.push_back({rest.bottom, other.bottom});
            // The rest shrinks upwards, which needs `others` in rising order and apart, as
            // `united` returns them. From 0 to 10 without 2 to 3 and 6 to 12 leaves 0 to 2 and 3
            // to 6; the rest then starts at 12, above its top, and is dropped.
            rest.bottom = other.top;
        }
        if (at(place, rest.bottom) < at(place, rest.top)) left.push_back(rest);
    }
    return left;
}

/// The straight pieces of surfaces and outlines between two offsets, none of which ends in between.
class Interval {
public:
    Interval(const FilledAreas& areas, double from, double to)
        : from_(from),
          to_(to),
          shapes_(edgesOf(areas.shapes)),
          takenAway_(edgesOf(areas.takenAway)) {
        // An area is kept only where both sides are known, so layersAt can take a highest and a
        // lowest piece without checking for none.
        for (const LinesAround& area : areas.bounded)
            if (Surfaces pieces{piecesOf(area.under), piecesOf(area.over)};
                !pieces.under.empty() && !pieces.over.empty() &&
                (area.needed.empty() || !piecesOf(area.needed).empty()))
                surfaces_.push_back(std::move(pieces));
    }

    /// The places (0 to 1) at which any two pieces cross; with both ends, in order. The layers between two of them lie
    /// in the same order everywhere.
    std::vector<double> crossings() const {
        std::vector<Heights> pieces;
        for (const Surfaces& each : surfaces_)
            for (const auto* side : {&each.under, &each.over})
                pieces.insert(pieces.end(), side->begin(), side->end());
        for (const auto* shapes : {&shapes_, &takenAway_})
            for (const std::vector<Heights>& edges : *shapes)
                pieces.insert(pieces.end(), edges.begin(), edges.end());
        std::vector<double> places{0, 1};
        for (size_t i = 0; i < pieces.size(); ++i)
            for (size_t k = i + 1; k < pieces.size(); ++k) {
                const double before = pieces[i][0] - pieces[k][0], after = pieces[i][1] - pieces[k][1];
                // A difference of 2 at the start and -1 at the end gives 2 / 3. Pieces that only
                // meet at an end give a product of 0 and no new place.
                if (before * after < 0) places.push_back(before / (before - after));
            }
        std::ranges::sort(places);
        return places;
    }

    std::vector<Layer> layersAt(double place) const {
        const auto height = [&](const Heights& piece) { return at(place, piece); };
        std::vector<Layer> layers = layersOf(shapes_, place);
        // The highest line below and the lowest line above bound the area; where they have changed
        // places there is none.
        for (const Surfaces& each : surfaces_)
            if (const Layer layer{*std::ranges::max_element(each.over, {}, height),
                                  *std::ranges::min_element(each.under, {}, height)};
                height(layer.bottom) < height(layer.top))
                layers.push_back(layer);
        // Uniting comes first, so that a part covered twice is counted once and what is taken away
        // goes from surfaces and shapes alike.
        return without(place, united(place, std::move(layers)), united(place, layersOf(takenAway_, place)));
    }

private:
    /// Those around one area.
    struct Surfaces {
        std::vector<Heights> under, over;
    };
    /// The pieces of the outlines of each shape. Their number is even, for every outline leads back to its start.
    using Edges = std::vector<std::vector<Heights>>;

    /// The pieces of those surfaces that are known here.
    std::vector<Heights> piecesOf(const std::vector<SectionLines>& surfaces) const {
        std::vector<Heights> pieces;
        for (const SectionLines& lines : surfaces)
            if (const auto ends = heightsWithin(lines, from_, to_)) pieces.push_back(*ends);
        return pieces;
    }
    Edges edgesOf(const std::vector<SectionLines>& shapes) const {
        Edges edges;
        for (const SectionLines& outlines : shapes) {
            // Outlines and holes of one shape share a list, so that a hole's edges switch the
            // filling off and on again in layersOf.
            std::vector<Heights>& own = edges.emplace_back();
            for (const CxGePoint2dArray& outline : outlines)
                for (size_t i = 0; i < outline.size(); ++i) {
                    const CxGePoint2d &a = outline[i], &b = outline[(i + 1) % outline.size()];
                    // Upright edges never pass, since the interval has a width. Nor does the edge
                    // without length that a repeated first point makes.
                    if (std::min(a.x, b.x) <= from_ && std::max(a.x, b.x) >= to_)
                        own.push_back(heightsWithin(a, b, from_, to_));
                }
        }
        return edges;
    }
    /// What shapes cover: going up, every second edge leads out of one again.
    static std::vector<Layer> layersOf(const Edges& shapes, double place) {
        std::vector<Layer> layers;
        for (std::vector<Heights> edges : shapes) {
            std::ranges::sort(edges, {}, [&](const Heights& edge) { return at(place, edge); });
            // Edges at 0, 2, 3 and 5 give the layers 0 to 2 and 3 to 5, with the hole between
            // them.
            for (size_t i = 1; i < edges.size(); i += 2)
                layers.push_back({edges[i - 1], edges[i]});
        }
        return layers;
    }

    // These must stay declared before the edges: edgesOf reads them while the constructor is still
    // initialising members in this order.
    const double from_, to_; // the offsets
    const Edges shapes_, takenAway_;
    std::vector<Surfaces> surfaces_;
};

} // namespace

SectionArea areaIn(const FilledAreas& areas) {
    std::vector<double> corners;
    const auto addCorners = [&](const std::vector<CxGePoint2dArray>& lines) {
        for (const CxGePoint2dArray& line : lines)
            std::ranges::transform(line, std::back_inserter(corners), &CxGePoint2d::x);
    };
    for (const LinesAround& area : areas.bounded)
        for (const auto* side : {&area.under, &area.over})
            std::ranges::for_each(*side, addCorners);
    for (const auto* shapes : {&areas.shapes, &areas.takenAway})
        std::ranges::for_each(*shapes, addCorners);
    std::ranges::sort(corners);
    // Equal offsets would make intervals without width, on which heightsWithin cannot work.
    corners.erase(std::unique(corners.begin(), corners.end()), corners.end());

    SectionArea sum;
    for (size_t i = 1; i < corners.size(); ++i) {
        const double width = corners[i] - corners[i - 1];
        const Interval interval(areas, corners[i - 1], corners[i]);
        const std::vector<double> places = interval.crossings();
        for (size_t k = 1; k < places.size(); ++k) {
            const double from = places[k - 1], to = places[k];
            for (const Layer& layer : interval.layersAt((from + to) / 2)) {
                const auto height = [&](double place) { return at(place, layer.top) - at(place, layer.bottom); };
                const double before = height(from), after = height(to), length = (to - from) * width;
                const double area = (before + after) / 2 * length;
                const double start = corners[i - 1] + from * width;
                // The second term is the moment about the slice's own start. Heights 0 and 3 over
                // a length of 2 from offset 10 give area 3 and moment 30 + 4 = 34, so the middle
                // is at 11.33.
                sum.add({area, area * start + (before + 2 * after) / 6 * length * length});
            }
        }
    }
    return sum;
}
