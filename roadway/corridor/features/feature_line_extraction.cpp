// Feature lines as points, profiles, polylines and copies, for those who go on working with them.

#include "platform/geometry/polyline.h"
#include "platform/host/db/database.h"
#include "platform/host/db/polyline.h"
#include "roadway/corridor/model/accessors.h"
#include "roadway/corridor/model/surface_definitions.h"

#include <algorithm>
#include <ranges>

using Line = RvcCorridorFeatureLine;
using Points = std::span<const Line::Point>;

namespace {

/// The elevations of points by station.
CxGePoint2dArray profileOf(Points points) {
    CxGePoint2dArray profile;
    for (const Line::Point& point : points)
        profile.push_back({point.station, point.location.z});
    return profile;
}

/// Adds a polyline to the current space; null: there is no drawing for it.
CxDbObjectId addPolyline(const RvcDbCorridor& corridor, Points points) {
    CxDbDatabase* drawing = corridor.database() ? corridor.database() : CxDbDatabase::working();
    if (!drawing) return {};
    auto polyline = std::make_unique<CxDb3dPolyline>(Line::placesOf(points));
    polyline->setDatabaseDefaults(drawing);
    const auto added = drawing->add(std::move(polyline), drawing->currentSpace());
    return added ? added->objectId() : CxDbObjectId();
}

} // namespace

CxDbObjectId RvcImpCorridor::alignmentOfLines(uint32_t baseline, const FeatureLineOwner& owner) const {
    if (!owner.isMain && !owner.alignmentId.isNull()) return owner.alignmentId;
    const CorridorBaseline* record = baselineAt(baseline);
    return record ? record->alignmentId : CxDbObjectId();
}

std::optional<StationSpan> RvcImpCorridor::regionAlongLines(uint32_t baseline, uint32_t index,
                                                            const FeatureLineOwner& owner) const {
    const CorridorRegion* region = regionAt(baseline, index);
    if (!region) return {};
    if (owner.isMain || owner.alignmentId.isNull()) return baselines[baseline].regionSpan(index);
    for (const OffsetBaseline& offset : region->offsetBaselines) {
        if (offset.offsetAlignmentId != owner.alignmentId || offset.stationValues.empty()) continue;
        const auto [first, last] = std::ranges::minmax(offset.stationValues | std::views::values);
        return StationSpan{first, last};
    }
    return {};
}

// ---- Points

CxGePoint3dArray RvcDbCorridor::getFeatureLinePoints(const FeatureLineAddress& address) const {
    const Line* line = getFeatureLine(address);
    return line ? Line::placesOf(line->points) : CxGePoint3dArray();
}

CxGePoint3dArray RvcDbCorridor::getFeatureLinePoints(const FeatureLineAddress& address, uint32_t piece) const {
    const Line* line = getFeatureLine(address);
    if (!line) return {};
    const auto pieces = line->pieces();
    return piece < pieces.size() ? Line::placesOf(pieces[piece]) : CxGePoint3dArray();
}

CxGePoint3dArray RvcDbCorridor::getFeatureLinePoints(const FeatureLineAddress& address, uint32_t region,
                                                     uint32_t piece) const {
    const Line* line = getFeatureLine(address);
    const auto span = line ? imp().regionAlongLines(address.baseline, region, address.owner) : std::nullopt;
    if (!span) return {};
    const auto pieces = line->pieces(*span, 2);
    return piece < pieces.size() ? Line::placesOf(pieces[piece]) : CxGePoint3dArray();
}

CxGePoint3dArray RvcDbCorridor::getFeatureLinePoints(const FeatureLineAddress& address,
                                                     const CxGePoint3d& place) const {
    const Line* line = getFeatureLine(address);
    if (!line) return {};
    return Line::placesOf(line->pieceNear(place));
}

CxGePoint2dArray RvcDbCorridor::getFeatureLineStationElevations(const FeatureLineAddress& address) const {
    const Line* line = getFeatureLine(address);
    return line ? profileOf(line->points) : CxGePoint2dArray();
}

CxGePoint2dArray RvcDbCorridor::getFeatureLineStationElevations(const FeatureLineAddress& address,
                                                                const CxGePoint3d& place) const {
    const Line* line = getFeatureLine(address);
    if (!line) return {};
    return profileOf(line->pieceNear(place));
}

RvcBaselineFeatureLineRuns RvcDbCorridor::getBaselineFeatureLineRuns(uint32_t baseline) const {
    RvcBaselineFeatureLineRuns runs;
    if (const auto* set = getFeatureLines(baseline, {}))
        for (const auto& [code, lines] : set->linesByCode)
            for (auto& ofCode = runs[code]; const Line& line : lines)
                for (const Points piece : line.pieces())
                    ofCode.push_back(Line::placesOf(piece));
    return runs;
}

// ---- Polylines

CxDbObjectIdArray RvcDbCorridor::exportFeatureLinePolylines(const FeatureLineAddress& address) const {
    const Line* line = getFeatureLine(address);
    CxDbObjectIdArray added;
    if (line)
        for (const Points piece : line->pieces())
            if (const CxDbObjectId id = addPolyline(*this, piece); !id.isNull()) added.push_back(id);
    return added;
}

CxDbObjectId RvcDbCorridor::exportFeatureLinePolylines(const FeatureLineAddress& address,
                                                       const CxGePoint3d& place) const {
    const Line* line = getFeatureLine(address);
    if (!line || line->points.empty()) return {};
    return addPolyline(*this, line->pieceNear(place));
}

// ---- Picked lines

std::vector<int64_t> RvcDbCorridor::getCoincidentFeatureLineMarkers(const CxGePoint3d& pick, int64_t marker,
                                                                    double tolerance) const {
    auto address = featureLineAtMarker(marker);
    const Line* picked = address ? getFeatureLine(*address) : nullptr;
    if (!picked) return {};
    const CxGePoint3dArray there =
        RvcGeUtils::getPositionOfPointOnPolyline(Line::placesOf(picked->points), pick, tolerance);
    const auto isThere = [&](const Line::Point& point, size_t end) {
        return point.location.isEqualTo(there[end], tolerance);
    };
    const auto passes = [&](const Line& line) {
        if (there.size() == 1) return std::ranges::any_of(line.points, [&](auto& point) { return isThere(point, 0); });
        return std::ranges::adjacent_find(line.points, [&](auto& from, auto& to) {
                   return isThere(from, 0) && isThere(to, 1);
               }) != line.points.end();
    };
    std::vector<int64_t> markers;
    if (there.empty()) return markers;
    const BaselineFeatureLines& set = *getFeatureLines(address->baseline, address->owner);
    for (const auto& [code, lines] : set.linesByCode)
        for (uint32_t i = 0; i < lines.size(); ++i) {
            if (!passes(lines[i])) continue;
            address->code = code;
            address->line = i;
            address->place = set.placeOf(code, i);
            if (const auto drawn = findFeatureLineMarker(imp().markers.viewOf(marker), *address))
                markers.push_back(*drawn);
        }
    return markers;
}

std::optional<RvcFeatureLineReference> RvcDbCorridor::featureLineReferenceFromMarker(int64_t marker) const {
    const auto address = featureLineAtMarker(marker);
    if (!address) return {};
    RvcFeatureLineReference line{.address = *address, .fromStart = true, .toEnd = true};
    if (!address->owner.isMain && address->owner.alignmentId.isNull())
        line.offsetName = findAssemblyOffsetNameByGuid(address->owner.guid).value_or("");
    return line;
}

// ---- Copies

std::map<std::string, std::vector<Line>> RvcDbCorridor::copyBaselineFeatureLines(uint32_t baseline) const {
    std::map<std::string, std::vector<Line>> copies;
    if (const CorridorBaseline* record = readable(*this).baselineAt(baseline))
        for (const auto& set : record->featureLines)
            for (const auto& [code, lines] : set.linesByCode)
                if (!lines.empty()) copies[code].insert(copies[code].end(), lines.begin(), lines.end());
    return copies;
}

std::set<std::pair<double, double>> RvcDbCorridor::collectOffsetBaselineStationPairs(uint32_t baseline,
                                                                                     CxDbObjectId alignment) const {
    std::set<std::pair<double, double>> pairs;
    const CorridorBaseline* record = readable(*this).baselineAt(baseline);
    if (!record || alignment.isNull()) return pairs;
    for (const CorridorRegion& region : record->regions)
        for (const OffsetBaseline& offset : region.offsetBaselines)
            if (offset.offsetAlignmentId == alignment)
                pairs.insert(offset.stationValues.begin(), offset.stationValues.end());
    return pairs;
}

void RvcImpCorridor::copyFeatureLinesFrom(const CorridorBaseline& other, uint32_t baseline,
                                          const std::function<CxDbObjectId(CxDbObjectId)>& idInCopy) {
    auto& lines = baselines[baseline].featureLines = other.featureLines;
    for (BaselineFeatureLines& each : lines)
        if (!each.owner.alignmentId.isNull()) each.owner.alignmentId = idInCopy(each.owner.alignmentId);
}
