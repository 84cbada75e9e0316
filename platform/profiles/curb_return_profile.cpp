#include "platform/profiles/curb_return_profile.h"

#include "platform/alignments/alignment.h"
#include "platform/attributes/attribute.h"
#include "platform/profiles/offset_profile.h"
#include "platform/profiles/profile.h"

#include <algorithm>
#include <cmath>
#include <tuple>

namespace {

/// An edge with its profile, which goes on with its last grade where the road ends at the junction.
class EdgeElevations {
public:
    explicit EdgeElevations(CxDbObjectId profile) : profile_(open<RvcDbVAlignment>(profile, Access::read)) {
        if (profile_) line_ = open<RvcDbAlignment>(profile_->alignmentId(), Access::read);
    }
    explicit operator bool() const { return line_ && !profile_->points().empty(); }
    const AlignmentCurve& line() const { return line_->curve(); }

    double elevationAt(double station) const {
        const double there = std::clamp(station, profile_->startStation(), profile_->endStation());
        return *profile_->elevationAt(there) + *profile_->gradeAt(there) * (station - there);
    }
    double besideAt(const CxGePoint3d& point, std::optional<double> slope) const {
        const auto [station, offset] = *line().stationOffsetOf(point);
        return elevationAt(station) + slopeBeyond(*profile_, station, slope) * std::abs(offset);
    }

private:
    Opened<RvcDbVAlignment> profile_;
    Opened<RvcDbAlignment> line_;
};

} // namespace

double slopeBeyond(const RvcDbVAlignment& edge, double station, std::optional<double> given) {
    constexpr double usual = -0.02;
    if (given || !edge.offsetData()) return given.value_or(usual);
    const auto line = open<RvcDbAlignment>(edge.alignmentId(), Access::read);
    const auto level = open<RvcDbVAlignment>(edge.offsetData()->parent, Access::read);
    const auto road = open<RvcDbAlignment>(level ? level->alignmentId() : CxDbObjectId(), Access::read);
    const auto point = line ? line->pointAt(station) : std::nullopt;
    const auto place = road && point ? road->stationOffsetOf(*point) : std::nullopt;
    if (!place || place->offset == 0) return usual;
    return edge.offsetData()->rise(place->station, place->offset, road->superelevation()) / std::abs(place->offset);
}

std::vector<ProfilePoint> CurbReturnProfileData::pointsAlong(const RvcDbAlignment& alignment) const {
    constexpr double step = 5, arcStep = 1;
    const EdgeElevations incoming(incomingProfile), outgoing(outgoingProfile);
    const AlignmentCurve& line = alignment.curve();
    const auto& curbReturn = alignment.curbReturnData();
    if (!incoming || !outgoing || !curbReturn || line.isEmpty()) return {};

    std::vector<ProfilePoint> points;
    const double start = line.startStation(), end = line.endStation();
    /// Lets the profile keep to the edge beyond the end of the curb return.
    const auto extend = [&](const EdgeElevations& edge, double from, double outwards, double length) {
        const auto frame = line.frameAt(from);
        const double there = edge.line().stationOffsetOf(frame->point)->station;
        const auto along = edge.line().frameAt(std::clamp(there, edge.line().startStation(), edge.line().endStation()));
        const double sense = along->direction.dot(frame->direction) * outwards < 0 ? -1 : 1;
        points.push_back({from + outwards * length, edge.elevationAt(there + sense * length)});
    };
    /// Adds points beside an edge, also where its lane begins and ceases to widen: so the profile keeps to its slope.
    const auto addBeside = [&](const EdgeElevations& edge, std::optional<double> slope, double from, double to) {
        std::vector<double> stations{from};
        for (double station = from + step; station < to; station += step)
            stations.push_back(station);
        for (const auto& joint : line.geometryStations(from, to))
            stations.push_back(joint.station);
        for (const double station : line.sampleStations(StationKind::arcIncrements, {.curve = arcStep}, from, to))
            stations.push_back(station);
        stations.push_back(to);
        std::ranges::sort(stations);
        for (const double station : stations)
            if (points.empty() || station - points.back().station > 0.001)
                points.push_back({station, edge.besideAt(*line.pointAt(station), slope)});
    };
    const CurbReturnLane &first = curbReturn->form.incoming, &last = curbReturn->form.outgoing;
    if (first.extendProfile && first.profileExtension > 0) extend(incoming, start, -1, first.profileExtension);
    double leaves = start + curbReturn->cornerStart, meets = start + curbReturn->cornerEnd;
    if (curbReturn->form.type == CurbReturnForm::chamfer) { // it runs along both edges up to its corners
        std::vector<double> corners;
        for (const AlignmentCorner& corner : line.corners())
            if (corner.station > leaves && corner.station < meets) corners.push_back(corner.station);
        if (corners.size() > 1) std::tie(leaves, meets) = std::pair(corners.front(), corners.back());
    }
    addBeside(incoming, incomingSlope, start, leaves);
    addBeside(outgoing, outgoingSlope, meets, end);
    if (last.extendProfile && last.profileExtension > 0) extend(outgoing, end, 1, last.profileExtension);
    return points;
}

CxDbObjectId createCurbReturnProfile(const RvcCurbReturnProfileCreationData& wanted) {
    auto profile = std::make_unique<RvcDbVAlignment>(wanted.curbReturn);
    if (profile->setCurbReturnData(wanted.data)) return {};
    return addToDrawing(std::move(profile), wanted, wanted.curbReturn.database());
}

void CurbReturnProfileData::fields(FieldList& file) {
    file.softPointer(incomingProfile);
    file.softPointer(outgoingProfile);
    for (std::optional<double>* slope : {&incomingSlope, &outgoingSlope}) {
        double given = slope->value_or(noValue);
        file.value(given);
        *slope = given == noValue ? std::nullopt : std::optional(given);
    }
    file.value(option);
}
