#include "platform/sections/earthwork.h"

#include "platform/common/text.h"
#include "platform/geometry/box_clip.h"
#include "platform/geometry/polygon.h"
#include "platform/hooks/land_hooks.h"
#include "platform/sections/section.h"

#include <algorithm>
#include <array>
#include <cmath>

using Data = RvcDbQuantityTakeoffCriteriaData;
using SectionLines = std::vector<CxGePoint2dArray>;

namespace {

bool isUpperBound(int32_t condition) { return condition == Data::below || condition == Data::added; }

/// Elevations of a straight piece at the two ends of an interval that lies within it.
using Ends = std::array<double, 2>;

double at(double place, const Ends& piece) { return std::lerp(piece[0], piece[1], place); }

Ends endsWithin(const CxGePoint2d& a, const CxGePoint2d& b, double from, double to) {
    const auto height = [&](double x) { return a.y + (b.y - a.y) * (x - a.x) / (b.x - a.x); };
    return {height(from), height(to)};
}

std::optional<Ends> endsWithin(const SectionLines& lines, double from, double to) {
    const double middle = (from + to) / 2;
    for (const CxGePoint2dArray& line : lines) {
        if (line.size() < 2 || middle < line.front().x || middle > line.back().x) continue;
        const auto after = std::ranges::lower_bound(line, middle, {}, &CxGePoint2d::x);
        return endsWithin(*std::prev(after), *after, from, to);
    }
    return {};
}

/// What lies between two straight pieces.
struct Layer {
    Ends bottom, top;
};

/// Joins the layers at a place that touch or overlap. They rise then.
std::vector<Layer> united(double place, std::vector<Layer> all) {
    std::vector<Layer> layers;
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
            rest.bottom = other.top;
        }
        if (at(place, rest.bottom) < at(place, rest.top)) left.push_back(rest);
    }
    return left;
}

/// The straight pieces of surfaces and outlines between two offsets, none of which ends in between.
class Interval {
public:
    Interval(const MaterialAreas& areas, double from, double to)
        : from_(from),
          to_(to),
          shapes_(edgesOf(areas.shapes)),
          takenAway_(edgesOf(areas.takenAway)) {
        for (const LinesAround& area : areas.bounded)
            if (Surfaces pieces; collect(area.under, pieces.under) && collect(area.over, pieces.over))
                surfaces_.push_back(std::move(pieces));
    }

    /// The places (0 to 1) at which any two pieces cross; with both ends, in order. The layers between two of them lie
    /// in the same order everywhere.
    std::vector<double> crossings() const {
        std::vector<Ends> pieces;
        for (const Surfaces& each : surfaces_)
            for (const auto* side : {&each.under, &each.over})
                pieces.insert(pieces.end(), side->begin(), side->end());
        for (const auto* shapes : {&shapes_, &takenAway_})
            for (const std::vector<Ends>& edges : *shapes)
                pieces.insert(pieces.end(), edges.begin(), edges.end());
        std::vector<double> places{0, 1};
        for (size_t i = 0; i < pieces.size(); ++i)
            for (size_t k = i + 1; k < pieces.size(); ++k) {
                const double before = pieces[i][0] - pieces[k][0], after = pieces[i][1] - pieces[k][1];
                if (before * after < 0) places.push_back(before / (before - after));
            }
        std::ranges::sort(places);
        return places;
    }

    std::vector<Layer> layersAt(double place) const {
        const auto height = [&](const Ends& piece) { return at(place, piece); };
        std::vector<Layer> layers = layersOf(shapes_, place);
        for (const Surfaces& each : surfaces_)
            if (const Layer layer{*std::ranges::max_element(each.over, {}, height),
                                  *std::ranges::min_element(each.under, {}, height)};
                height(layer.bottom) < height(layer.top))
                layers.push_back(layer);
        return without(place, united(place, std::move(layers)), united(place, layersOf(takenAway_, place)));
    }

private:
    /// Those around one area.
    struct Surfaces {
        std::vector<Ends> under, over;
    };
    /// The pieces of the outlines of each shape. Their number is even, for every outline leads back to its start.
    using Edges = std::vector<std::vector<Ends>>;

    bool collect(const std::vector<SectionLines>& surfaces, std::vector<Ends>& pieces) const {
        return !surfaces.empty() && std::ranges::all_of(surfaces, [&](const SectionLines& lines) {
            const auto ends = endsWithin(lines, from_, to_);
            if (ends) pieces.push_back(*ends);
            return ends.has_value();
        });
    }
    Edges edgesOf(const std::vector<SectionLines>& shapes) const {
        Edges edges;
        for (const SectionLines& outlines : shapes) {
            std::vector<Ends>& own = edges.emplace_back();
            for (const CxGePoint2dArray& outline : outlines)
                for (size_t i = 0; i < outline.size(); ++i) {
                    const CxGePoint2d &a = outline[i], &b = outline[(i + 1) % outline.size()];
                    if (std::min(a.x, b.x) <= from_ && std::max(a.x, b.x) >= to_)
                        own.push_back(endsWithin(a, b, from_, to_));
                }
        }
        return edges;
    }
    /// What shapes cover: going up, every second edge leads out of one again.
    static std::vector<Layer> layersOf(const Edges& shapes, double place) {
        std::vector<Layer> layers;
        for (std::vector<Ends> edges : shapes) {
            std::ranges::sort(edges, {}, [&](const Ends& edge) { return at(place, edge); });
            for (size_t i = 1; i < edges.size(); i += 2)
                layers.push_back({edges[i - 1], edges[i]});
        }
        return layers;
    }

    const double from_, to_; // the offsets
    const Edges shapes_, takenAway_;
    std::vector<Surfaces> surfaces_;
};

/// The sections of one sample line.
class LineSections {
public:
    explicit LineSections(const RvcDbSampleLine& line)
        : station(line.station()),
          acrossTheRoad(std::cos(line.skew())),
          reach_{{-line.width(AlignmentSide::left), -everywhere}, {line.width(AlignmentSide::right), everywhere}} {
        for (const CxDbObjectId id : line.sections())
            if (auto section = open<RvcDbSection>(id, Access::read)) sections_.push_back(std::move(section));
    }

    const double station;
    const double acrossTheRoad; // the part of a length along the sample line that lies square to the road

    /// The lines of a surface; empty: the sample line has no section of it.
    SectionLines surface(const MaterialBoundary& boundary) const {
        for (const auto& section : sections_)
            if (isOf(*section, boundary)) return section->imp().lines();
        return {};
    }

    /// Appends the shapes of a corridor, as far as the line reaches: their section shows the whole road.
    void addShapes(const MaterialBoundary& boundary, std::vector<SectionLines>& shapes) const {
        for (const auto& section : sections_) {
            if (!isOf(*section, boundary)) continue;
            ShapeLines boundaries, found;
            if (landHooks().sectionShapes(section->objectId(), boundary.name, boundaries, found) != Crvx::eOk) continue;
            for (const auto& [number, outlines] : found) {
                SectionLines& seen = shapes.emplace_back();
                for (const CxGePoint2dArray& outline : outlines)
                    seen.push_back(RvcGeUtils::inPlan(RvcGeUtils::clipArea(reach_, RvcGeUtils::inSpace(outline))));
            }
        }
    }

private:
    static bool isOf(const RvcDbSection& section, const MaterialBoundary& boundary) {
        return section.imp().source.objectId() == boundary.object.objectId() &&
               section.imp().surfaceKey == boundary.surfaceKey;
    }

    static constexpr double everywhere = 1e6; // higher and lower than any road

    const PlanBox reach_; // offsets and elevations
    std::vector<Opened<RvcDbSection>> sections_;
};

/// The area of a material. The surfaces of one group bound one area.
SectionArea areaOf(const MaterialResult& result, const LineSections& sections, bool turned) {
    MaterialAreas areas;
    for (const MaterialResult::Group& group : result.groups) {
        LinesAround& lines = areas.bounded.emplace_back();
        for (const MaterialBoundary& surface : group.surfaces)
            (isUpperBound(surface.condition) != turned ? lines.under : lines.over).push_back(sections.surface(surface));
    }
    for (const MaterialBoundary& shape : result.shapes)
        if (!isUpperBound(shape.condition))
            sections.addShapes(shape, areas.takenAway);
        else if (!turned) // it is built once
            sections.addShapes(shape, areas.shapes);
    return areaIn(areas);
}

/// How far the road turns to the left between two stations, be it more than a circle. A corner at the end counts.
double turnBetween(const RvcDbAlignment& alignment, double from, double to) {
    const AlignmentPath way = alignment.curve().part(from, to);
    const auto behind = alignment.frameAt(to);
    if (way.elements.empty() || !behind) return 0;
    const double end = way.endDirection();
    return way.turn() + PlanVector{std::cos(end), std::sin(end)}.turnTo(behind->direction.inPlan());
}

/// How far the road turns to the left on the way to each line from the one before.
std::vector<double> turnsTo(const std::vector<std::pair<double, CxDbObjectId>>& lines, CxDbObjectId alignmentId,
                            const EarthworkMethod& method) {
    std::vector<double> turns(lines.size());
    const auto alignment = open<RvcDbAlignment>(alignmentId, Access::read);
    if (!method.leastTurn || !alignment) return turns;
    for (size_t i = 1; i < turns.size(); ++i)
        turns[i] = turnBetween(*alignment, lines[i - 1].first, lines[i].first);
    for (size_t first = 0, end = 0; first < turns.size(); first = end) {
        double bend = 0;
        for (end = first; end < turns.size() && (end == first || turns[end] * turns[first] > 0); ++end)
            bend += turns[end];
        if (std::abs(bend) < *method.leastTurn) std::fill(turns.begin() + long(first), turns.begin() + long(end), 0);
    }
    return turns;
}

/// The mean of two areas, as a share of their average.
double shareOfAverage(int32_t mean, double a, double b) {
    constexpr double nothing = 1e-6; // areas are sums, with the rounding of sums
    const bool runsOut = std::min(a, b) <= nothing;
    if (a + b <= nothing || (mean != EarthworkMethod::prismoidal && (mean != EarthworkMethod::composite || !runsOut)))
        return 1;
    return 2 * (1 + std::sqrt(std::max(a * b, 0.0)) / (a + b)) / 3;
}

/// Adds up one material from line to line.
class MaterialSum {
public:
    /// `turned`: it lies under what the source lies above, and the other way round.
    MaterialSum(const MaterialResult& source, std::string name, int32_t kind, bool turned)
        : source_(source),
          turned_(turned),
          material_{.name = std::move(name), .kind = Data::Kind(kind)} {}

    /// Takes the sections of the next line, and how far the road turns to the left on the way there.
    void add(const LineSections& line, double turn, int32_t mean) {
        const SectionArea found = areaOf(source_, line, turned_);
        EarthworkStation now{.station = line.station, .area = found.area * line.acrossTheRoad};
        const double moment = found.moment * line.acrossTheRoad * line.acrossTheRoad;
        const double bothMoments = std::exchange(lastMoment_, moment) + moment;
        if (!material_.stations.empty()) {
            const EarthworkStation& before = material_.stations.back();
            now.volume = ((before.area + now.area) * (now.station - before.station) + bothMoments * turn) / 2 *
                         shareOfAverage(mean, before.area, now.area) * factor();
            now.cumulated = before.cumulated + now.volume;
        }
        material_.stations.push_back(now);
    }

    EarthworkMaterial finish() {
        if (material_.kind == Data::cut) material_.reusable = material_.volume() * source_.material.reUseFactor;
        return std::move(material_);
    }

private:
    double factor() const {
        return material_.kind == Data::cut    ? source_.material.cutFactor
               : material_.kind == Data::fill ? source_.material.fillFactor
                                              : 1;
    }

    const MaterialResult& source_;
    bool turned_;
    EarthworkMaterial material_;
    double lastMoment_ = 0;
};

std::vector<MaterialSum> sumsFor(const MaterialList& list) {
    std::vector<MaterialSum> sums;
    for (const MaterialResult& result : list.materials) {
        const auto& material = result.material;
        if (material.kind == Data::both) {
            sums.emplace_back(result, material.nameAs(Data::cut), Data::cut, false);
            sums.emplace_back(result, material.nameAs(Data::fill), Data::fill, true);
        } else
            sums.emplace_back(result, material.name, material.kind, false);
    }
    return sums;
}

} // namespace

SectionArea areaIn(const MaterialAreas& areas) {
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
                sum.add({area, area * start + (before + 2 * after) / 6 * length * length});
            }
        }
    }
    return sum;
}

std::vector<EarthworkMaterial> computeEarthwork(const RvcDbSampleLineGroup& group, const MaterialList& list,
                                                const EarthworkMethod& method) {
    std::vector<std::pair<double, CxDbObjectId>> lines;
    for (const CxDbObjectId id : group.sampleLines())
        if (const auto line = open<RvcDbSampleLine>(id, Access::read); line && line->isPlaced())
            lines.emplace_back(line->station(), id);
    std::ranges::stable_sort(lines, {}, &std::pair<double, CxDbObjectId>::first);

    const std::vector<double> turns = turnsTo(lines, group.alignmentId(), method);
    std::vector<MaterialSum> sums = sumsFor(list);
    for (size_t i = 0; i < lines.size(); ++i) {
        const LineSections sections(*open<RvcDbSampleLine>(lines[i].second, Access::read));
        for (MaterialSum& sum : sums)
            sum.add(sections, turns[i], method.mean);
    }
    std::vector<EarthworkMaterial> materials;
    for (MaterialSum& sum : sums)
        materials.push_back(sum.finish());
    return materials;
}

void writeEarthwork(const RvcDbSampleLineGroup& group, size_t list, const EarthworkMethod& method,
                    const EarthworkUnits& units, const XmlNode& parent) {
    if (list >= group.materialLists().size()) return;
    const MaterialList& materials = group.materialLists()[list];
    const double metres = convertUnits(1, linearUnit(group.database()), unit::metre);
    const auto written = [&](double value, int dimension, Unit metric, Unit wanted) {
        const double size = std::pow(metres, dimension);
        return formatText("%.12g", wanted ? convertUnits(value * size, metric, wanted) : value);
    };
    const auto station = [&](double value) { return written(value, 1, unit::metre, units.station); };
    const auto area = [&](double value) { return written(value, 2, unit::squareMetre, units.area); };
    const auto volume = [&](double value) { return written(value, 3, unit::cubicMetre, units.volume); };
    const XmlNode top = parent.add("SampleLineGroup");
    top.setAttribute("name", group.name());
    if (const auto alignment = open<RvcDbAlignment>(group.alignmentId(), Access::read))
        top.setAttribute("alignment", alignment->name());
    top.setAttribute("materialList", materials.name);
    for (const EarthworkMaterial& material : computeEarthwork(group, materials, method)) {
        const XmlNode element = top.add("Material");
        element.setAttribute("name", material.name);
        element.setAttribute("type", material.kind == Data::cut    ? "cut"
                                     : material.kind == Data::fill ? "fill"
                                                                   : "structure");
        element.setAttribute("volume", volume(material.volume()));
        if (material.kind == Data::cut) element.setAttribute("reusableVolume", volume(material.reusable));
        for (const EarthworkStation& at : material.stations) {
            const XmlNode section = element.add("Section");
            section.setAttribute("station", station(at.station));
            section.setAttribute("area", area(at.area));
            section.setAttribute("volume", volume(at.volume));
            section.setAttribute("cumulativeVolume", volume(at.cumulated));
        }
    }
}
