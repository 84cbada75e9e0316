#include "roadway/quantities/pay_item_quantities.h"

#include "platform/attributes/attribute_definitions.h"
#include "platform/common/text.h"
#include "platform/framework/resource_texts.h"
#include "platform/geometry/polygon.h"
#include "roadway/corridor/features/link_areas.h"
#include "roadway/corridor/model/accessors.h"
#include "roadway/quantities/pay_items.h"

#include <numeric>
#include <span>

namespace {

using FeatureLine = RvcCorridorFeatureLine;
constexpr double sameLine = 1e-6; // lines that lie nearer to each other are one

/// Whether two lines are one between two sections. Lines above each other, as on a wall, are not. But one of them may
/// have another level at one of the sections alone: that of the region before at a border, or one that a user gave it.
bool isSamePiece(const FeatureLine::Point& from, const FeatureLine::Point& to, const FeatureLine::Point& otherFrom,
                 const FeatureLine::Point& otherTo) {
    return from.location.planDistanceTo(otherFrom.location) <= sameLine &&
           to.location.planDistanceTo(otherTo.location) <= sameLine &&
           (from.location.isEqualTo(otherFrom.location, sameLine) || to.location.isEqualTo(otherTo.location, sameLine));
}

/// Makes gaps in a line where others run too: both lanes may report the centre line of a road. Lines of a code have
/// their points in the order of the stations.
FeatureLine withoutRepeated(FeatureLine line, std::span<const FeatureLine* const> others) {
    for (const FeatureLine* other : others) {
        auto first = other->points.begin();
        for (size_t i = 0; i + 1 < line.points.size(); ++i) {
            FeatureLine::Point& from = line.points[i];
            const FeatureLine::Point& to = line.points[i + 1];
            while (first != other->points.end() && first->station < from.station)
                ++first;
            for (auto at = first; at != other->points.end() && at->station == from.station; ++at)
                from.endsPiece = from.endsPiece || (!at->endsPiece && std::next(at) != other->points.end() &&
                                                    isSamePiece(from, to, *at, *std::next(at)));
        }
    }
    return line;
}

/// Measures a pay item on one baseline after the other.
class Takeoff {
public:
    Takeoff(const RvcImpCorridor& corridor, const PayItemQuery& query, std::set<std::string> codes,
            PayItemMeasure measure)
        : corridor_(corridor),
          query_(query),
          codes_(std::move(codes)),
          span_(query.alignment.isNull() ? everywhere : query.span),
          found_{measure, {}} {}

    PayItemQuantities run() {
        const bool byLength = found_.measure == PayItemMeasure::length;
        constexpr ResourceText linksWithCode{1439}, linesWithCode{1440};
        description_ = resourceText(byLength ? linesWithCode : linksWithCode);
        for (uint32_t i = 0; i < corridor_.baselineCount(); ++i) {
            const CorridorBaseline& baseline = corridor_.baselines[i];
            if (!query_.alignment.isNull() && baseline.alignmentId != query_.alignment) continue;
            alignment_ = open<RvcDbAlignment>(baseline.alignmentId, Access::read);
            if (byLength)
                measureLines(i);
            else if (alignment_)
                for (uint32_t region = 0; region < baseline.regions.size(); ++region)
                    if (baseline.showsResultsOf(baseline.regions[region])) measureRegion(baseline, region);
        }
        return std::move(found_);
    }

private:
    RvcPayItemQuantity& add(const std::string& code, double quantity) {
        return found_.records.emplace_back(RvcPayItemQuantity{
            .item = query_.item, .code = code, .description = formatText(description_, code), .quantity = quantity});
    }

    // ---- Lengths

    void measureLines(uint32_t baseline) {
        const auto* lines = corridor_.getFeatureLines(baseline, {});
        if (!lines) return;
        for (const std::string& code : codes_) {
            const auto ofCode = lines->linesByCode.find(code);
            if (ofCode == lines->linesByCode.end()) continue;
            std::vector<const FeatureLine*> before;
            for (const FeatureLine& line : ofCode->second) {
                measureLine(code, withoutRepeated(line, before));
                before.push_back(&line);
            }
        }
    }

    void measureLine(const std::string& code, const FeatureLine& line) {
        for (const auto& stretch : line.stretches(query_.inPlan, span_, query_.boundary)) {
            RvcPayItemQuantity& record = add(code, stretch.length);
            record.start = placeOf(stretch.first.location, stretch.first.station);
            record.end = placeOf(stretch.last.location, stretch.last.station);
        }
    }

    /// Where a point lies beside the road, on the leg around a station.
    StationOffset placeOf(const CxGePoint3d& point, double station) const {
        const auto place = alignment_ ? alignment_->curve().stationOffsetOf(point, station) : std::nullopt;
        return place.value_or(StationOffset{station, 0});
    }

    // ---- Areas

    void measureRegion(const CorridorBaseline& baseline, uint32_t region) {
        LinkCodeAreas areas(codes_);
        SectionWalk walk(baseline, region);
        walk.includeMissing();
        walk.stayNear(span_);
        for (std::optional<double> before; walk.nextStation(); before = walk.station()) {
            while (const PlacedSection* section = walk.nextSection())
                if (walk.lines()[section->line].isInPlace()) areas.addSection(*section);
            addAreas(areas.endStation(partInSpan(before.value_or(walk.station()), walk.station())));
        }
        addAreas(areas.endRegion());
    }

    /// The part of the way between two stations that lies in the span.
    LinkCodeAreas::Part partInSpan(double from, double to) const {
        const StationSpan part{std::max(span_.start, from), std::min(span_.end, to)};
        if (part.end - part.start <= corridorTolerance) return {0, 0};
        return {(part.start - from) / (to - from), (part.end - from) / (to - from)};
    }

    void addAreas(const std::vector<LinkCodeArea>& areas) {
        for (const LinkCodeArea& area : areas) {
            RvcPayItemQuantity& record = add(area.code, area.area(query_.inPlan));
            const CxGePoint2d centroid = RvcGeUtils::polygonCentroid(RvcGeUtils::inPlan(area.outline()));
            record.start = record.end =
                placeOf({centroid.x, centroid.y, 0}, std::midpoint(area.span.start, area.span.end));
            record.depth = parameter(area, "Depth").value_or(0);
            record.attributes = attributesOf(area);
        }
    }

    RvcAttributeBucket attributesOf(const LinkCodeArea& area) const {
        RvcAttributeBucket attributes;
        for (RvcAttribute attribute : query_.attributes.values()) {
            const AttributeDefinition* definition = attributeDefinition(attribute.id());
            const auto value = definition ? parameter(area, definition->name) : std::nullopt;
            if (!value) continue;
            if (typeOf(attribute.id()) == AttributeType::real) attribute.set(*value);
            attributes.set(attribute);
        }
        return attributes;
    }

    static std::optional<double> parameter(const LinkCodeArea& area, std::string_view name) {
        const auto found = area.section->findParam(name, ParamKind::real, !area.usesRunParams);
        return found ? found.value->get<double>() : std::nullopt;
    }

    const RvcImpCorridor& corridor_;
    const PayItemQuery& query_;
    const std::set<std::string> codes_;
    const StationSpan span_;
    std::string description_;
    Opened<RvcDbAlignment> alignment_; // of the present baseline
    PayItemQuantities found_;
};

} // namespace

PayItemQuantities getPayItemQuantities(const RvcDbCorridor& corridor, const PayItemQuery& query) {
    const auto points = getCodesWithPayItems(corridor, {ElementKind::point}, query.item);
    if (!points.empty()) return Takeoff(readable(corridor), query, points, PayItemMeasure::length).run();
    const auto links = getCodesWithPayItems(corridor, {ElementKind::link}, query.item);
    return Takeoff(readable(corridor), query, links, PayItemMeasure::area).run();
}

double getPayItemQuantityTotal(const RvcDbCorridor& corridor, const PayItemQuery& query) {
    double total = 0;
    for (const RvcPayItemQuantity& record : getPayItemQuantities(corridor, query).records)
        total += record.quantity;
    return total;
}
