#include "platform/profiles/curb_return_profile.h"

#include "platform/alignments/alignment.h"
#include "platform/alignments/line_beside.h"
#include "platform/attributes/attribute.h"
#include "platform/profiles/offset_profile.h"
#include "platform/profiles/profile.h"

#include <algorithm>
#include <cmath>
#include <utility>

namespace {

/// An edge with its profile, which goes on with its last grade where the road ends at the junction. A curb return
/// touches it at a place.
class EdgeElevations {
public:
    EdgeElevations(CxDbObjectId profile, const CxGePoint3d& touch)
        : profile_(open<RvcDbVAlignment>(profile, Access::read)) {
        if (profile_) line_ = open<RvcDbAlignment>(profile_->alignmentId(), Access::read);
        if (const auto place = line_ ? line_->stationOffsetOf(touch) : std::nullopt) touch_ = place->station;
    }
    explicit operator bool() const { return line_ && !profile_->points().empty(); }
    const AlignmentCurve& line() const { return line_->curve(); }
    double touch() const { return touch_; }

    double elevationAt(double station) const {
        const double there = std::clamp(station, profile_->startStation(), profile_->endStation());
        return *profile_->elevationAt(there) + *profile_->gradeAt(there) * (station - there);
    }
    double besideAt(const CxGePoint3d& point, std::optional<double> slope) const {
        const auto [station, offset] = *line().stationOffsetOf(point, touch_);
        return elevationAt(station) + slopeBeyond(*profile_, station, slope) * std::abs(offset);
    }

private:
    Opened<RvcDbVAlignment> profile_;
    Opened<RvcDbAlignment> line_;
    double touch_ = 0; // a station
};

struct Stretch {
    double start, end;
};

/// The stretch of a curb return that leads from one edge to the other. Before and behind it the curb return may run
/// along the edges for a while, and lanes may get wider there.
Stretch betweenEdges(const AlignmentCurve& line, const CurbReturn& curbReturn) {
    constexpr double exact = 1e-6;
    const CurbReturnForm& form = curbReturn.form;
    const bool isChamfer = form.type == CurbReturnForm::chamfer, hasThreeArcs = form.type == CurbReturnForm::threeArcs;
    const double usual = isChamfer ? CurbReturn::rounding : form.radius;
    const Stretch corner{line.startStation() + curbReturn.cornerStart, line.startStation() + curbReturn.cornerEnd};
    std::vector<double> begins, ends, sharp;
    const auto& elements = line.path().elements;
    for (size_t i = 0; i < elements.size(); ++i) {
        const double start = *line.stationAt({i, 0}), end = *line.stationAt({i, 1});
        if (start < corner.start - exact || end > corner.end + exact) continue;
        if (elements[i].corner != 0) sharp.push_back(start);
        const auto isArc = [&](double radius) {
            return elements[i].parallel == 0 && std::abs(std::abs(elements[i].startCurvature) * radius - 1) < exact;
        };
        if (isArc(hasThreeArcs ? form.radius1 : usual)) begins.push_back(start);
        if (isArc(hasThreeArcs ? form.radius3 : usual)) ends.push_back(end);
    }
    if (!begins.empty() && !ends.empty()) return {begins.front(), ends.back()};
    // A chamfer of an older drawing has no arcs at its corners.
    return isChamfer && !sharp.empty() ? Stretch{sharp.front(), sharp.back()} : corner;
}

} // namespace

double slopeBeyond(const RvcDbVAlignment& edge, double station, std::optional<double> given) {
    constexpr double usual = -0.02;
    if (given || !edge.offsetData()) return given.value_or(usual);
    const auto line = open<RvcDbAlignment>(edge.alignmentId(), Access::read);
    const auto level = open<RvcDbVAlignment>(edge.offsetData()->parent, Access::read);
    const auto road = open<RvcDbAlignment>(level ? level->alignmentId() : CxDbObjectId(), Access::read);
    const auto place = road && line ? road->lineBeside(*line)->placeOf(station) : std::nullopt;
    if (!place || place->offset == 0) return usual;
    return edge.offsetData()->rise(place->station, place->offset, road->superelevation()) / std::abs(place->offset);
}

std::vector<ProfilePoint> CurbReturnProfileData::pointsAlong(const RvcDbAlignment& alignment) const {
    constexpr double step = 5, arcStep = 1;
    const AlignmentCurve& line = alignment.curve();
    const auto& curbReturn = alignment.curbReturnData();
    if (!curbReturn || line.isEmpty()) return {};
    const double start = line.startStation(), end = line.endStation();
    const EdgeElevations incoming(incomingProfile, *line.pointAt(start)), outgoing(outgoingProfile, *line.pointAt(end));
    if (!incoming || !outgoing) return {};

    std::vector<ProfilePoint> points;
    /// Lets the profile keep to the edge beyond the end of the curb return.
    const auto extend = [&](const EdgeElevations& edge, double from, double outwards, double length) {
        const auto frame = line.frameAt(from);
        const auto along =
            edge.line().frameAt(std::clamp(edge.touch(), edge.line().startStation(), edge.line().endStation()));
        const double sense = along->direction.dot(frame->direction) * outwards < 0 ? -1 : 1;
        points.push_back({from + outwards * length, edge.elevationAt(edge.touch() + sense * length)});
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
    const Stretch between = betweenEdges(line, *curbReturn);
    addBeside(incoming, incomingSlope, start, between.start);
    addBeside(outgoing, outgoingSlope, between.end, end);
    if (last.extendProfile && last.profileExtension > 0) extend(outgoing, end, 1, last.profileExtension);
    return points;
}

void CurbReturnProfileData::turnAround() {
    std::swap(incomingProfile, outgoingProfile);
    std::swap(incomingSlope, outgoingSlope);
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
