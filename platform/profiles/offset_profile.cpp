#include "platform/profiles/offset_profile.h"

#include "platform/alignments/alignment.h"
#include "platform/alignments/line_beside.h"
#include "platform/attributes/attribute_ids.h"
#include "platform/profiles/profile.h"

#include <algorithm>
#include <cmath>

double OffsetProfileData::slopeAt(double roadStation, double offset, const Superelevation& ofRoad) const {
    const auto slopes = ofRoad.slopesAt(roadStation, offset < 0 ? AlignmentSide::left : AlignmentSide::right);
    return slopes ? slopes->outsideLane : slope;
}

double OffsetProfileData::rise(double roadStation, double offset, const Superelevation& ofRoad) const {
    return ofRoad.rise(roadStation, leftEdge, rightEdge) +
           (method == bySlope ? slopeAt(roadStation, offset, ofRoad) * std::abs(offset) : height);
}

void OffsetProfileData::fields(FieldList& file) {
    file.softPointer(parent);
    file.value(range);
    file.value(method);
    file.value(slope);
    file.value(height);
    file.value(option);
    file.valueSince(1220, leftEdge, 0);
    file.valueSince(1220, rightEdge, 0);
}

namespace {

/// Where the elevation along the line ceases to follow one parabola: at the joints of the line, and across from the
/// points of the road's profile and its critical stations. On clothoids, where stations of the two do not run evenly,
/// so often that the rest stays far below a tenth of a millimetre.
std::vector<double> breaksAlong(const AlignmentCurve& line, const RvcDbAlignment& alignment, const LineBeside& beside,
                                const ProfileCurve& profile, const ParentRange& range) {
    const AlignmentCurve& road = alignment.curve();
    constexpr double step = 5, closest = 0.001;
    const double start = line.startStation(), end = line.endStation();
    std::vector<double> stations{start, end};
    // On the inner side of a corner of the road the line skips a stretch of that, and with it what the road rises
    // there.
    constexpr double beyondCorner = 2 * closest;
    for (const auto& joint : line.geometryStations(start, end))
        for (const double offset : {-beyondCorner, 0.0, beyondCorner})
            if (offset == 0 || joint.kind == GeometryStation::corner) stations.push_back(joint.station + offset);
    for (const double station : line.sampleStations(StationKind::increments, {.spiral = step}, start, end))
        stations.push_back(station);
    const double from = std::max({range.start, profile.startStation(), road.startStation()}),
                 to = std::min({range.end, profile.endStation(), road.endStation()});
    std::vector<double> ofRoad = profile.sampleStations(StationKind::profileGeometry, 0, from, to);
    ofRoad.insert(ofRoad.end(), {from, to});
    for (const CriticalStation& critical : alignment.superelevation().stations)
        if (critical.station > from && critical.station < to) ofRoad.push_back(critical.station);
    // Outside a corner of the road a stretch of the line lies across from that alone.
    constexpr double aside = 2e-4;
    for (const auto& joint : road.geometryStations(from, to))
        if (joint.kind == GeometryStation::corner)
            ofRoad.insert(ofRoad.end(), {joint.station - aside, joint.station + aside});
    for (const double station : ofRoad)
        if (const auto across = beside.at(station)) stations.push_back(*across);
    std::ranges::sort(stations);
    const auto close = std::ranges::unique(stations, [](double a, double b) { return b - a < closest; });
    stations.erase(close.begin(), close.end());
    if (stations.size() > 1 && end - stations.back() > 0) stations.back() = end; // the very end stays
    return stations;
}

} // namespace

std::vector<ProfilePoint> OffsetProfileData::pointsAlong(const AlignmentCurve& line, const RvcDbAlignment& road,
                                                         const ProfileCurve& roadProfile) const {
    constexpr double straight = 1e-9;
    const LineBeside course(road.curve(), line);
    const auto elevationAt = [&](double station) -> std::optional<double> {
        const auto beside = course.placeOf(station);
        if (!beside || !range.covers(beside->station)) return {};
        const auto elevation = roadProfile.elevationAt(beside->station);
        return elevation ? std::optional(*elevation + rise(beside->station, beside->offset, road.superelevation()))
                         : std::nullopt;
    };
    std::vector<ProfilePoint> points;
    std::optional<double> before;
    double last = 0;
    for (const double station : breaksAlong(line, road, course, roadProfile, range)) {
        const auto elevation = elevationAt(station);
        if (elevation && before) {
            // The two ends and the middle of a parabola tell where its tangents meet.
            const double middle = (last + station) / 2, chord = (*before + *elevation) / 2;
            const double bend = 2 * (elevationAt(middle).value_or(chord) - chord);
            if (std::abs(bend) > straight) points.push_back({middle, chord + bend, station - last});
        }
        if (elevation)
            points.push_back({station, *elevation});
        else if (!points.empty())
            break;
        before = elevation;
        last = station;
    }
    return points;
}

CxDbObjectId addToDrawing(std::unique_ptr<RvcDbVAlignment> profile, const EdgeLook& look, CxDbDatabase* drawing) {
    return addWithLook(std::move(profile), look, drawing, attr::profileLabelSet);
}

CxDbObjectId createOffsetProfile(const RvcOffsetProfileCreationData& wanted, CxDbDatabase* drawing) {
    auto profile = std::make_unique<RvcDbVAlignment>(wanted.alignment);
    if (profile->setOffsetData(wanted.offset)) return {};
    return addToDrawing(std::move(profile), wanted, drawing ? drawing : wanted.alignment.database());
}
