#include "roadway/corridor/attributes/created_points.h"

#include "platform/alignments/alignment.h"
#include "platform/profiles/profile.h"
#include "roadway/corridor/model/corridor.h"

/// Opens a line of the first baseline. Not open: the object is no corridor, or its first baseline has no such line.
template <class Line>
static Opened<Line> firstLine(const CxDbEntity& object,
                              std::optional<CxDbObjectId> (RvcDbCorridor::*lineOf)(uint32_t) const) {
    const auto* corridor = dynamic_cast<const RvcDbCorridor*>(&object);
    return open<Line>(corridor ? (corridor->*lineOf)(0).value_or(CxDbObjectId()) : CxDbObjectId(), Access::read);
}

std::optional<double> RvcProtExtCreatePointsCorridor::elevationAt(const CxDbEntity& object,
                                                                  const CxGePoint2d& place) const {
    const auto profile = firstLine<RvcDbVAlignment>(object, &RvcDbCorridor::baselineProfileId);
    const auto station = profile ? profile->stationOf({place.x, place.y, 0}) : std::nullopt;
    return station ? profile->elevationAt(*station) : std::nullopt;
}

std::optional<CxGePoint3d> RvcProtExtCreatePointsCorridor::pointAt(const CxDbEntity& object, double station,
                                                                   double offset) const {
    const auto alignment = firstLine<RvcDbAlignment>(object, &RvcDbCorridor::baselineAlignmentId);
    auto point = alignment ? alignment->pointAt(station, offset) : std::nullopt;
    if (!point) return {};
    // Not the elevation at the place: another stretch of the road may lie nearer to it.
    const auto profile = firstLine<RvcDbVAlignment>(object, &RvcDbCorridor::baselineProfileId);
    const auto elevation = profile ? profile->elevationAt(station) : std::optional(0.0);
    if (!elevation) return {};
    point->z = *elevation;
    return point;
}
