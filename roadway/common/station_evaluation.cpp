#include "roadway/common/station_evaluation.h"

#include "platform/geometry/matrix.h"
#include "platform/profiles/profile.h"

bool StationEvaluation::evaluateAtStation(double station) {
    station_ = station;
    elevation_ = 0;
    valid_ = false;
    if (!alignment_) return false;
    if (!elevationOnly_) {
        line_ = lineAt(station);
        if (!line_) return false;
    }
    elevation_ = profileElevation(station);
    valid_ = true;
    return true;
}

double StationEvaluation::elevationAtStationOffset(const CxGePoint3d& local) const { return local.z + levelAt(local); }

/// The elevation of the profile from which a local point counts.
double StationEvaluation::levelAt(const CxGePoint3d& local) const {
    if (turnsAtCorners_ && alignment_ && !alignment_->curve().corners().empty())
        if (const auto line = lineAt(local.x)) return profileElevation(line->stationAt(local.y));
    return remembers(local.x) ? elevation_ : profileElevation(local.x);
}

StationEvaluation::Placement StationEvaluation::locationAtStationOffset(const CxGePoint3d& local) const {
    const bool known = remembers(local.x) && !elevationOnly_;
    const std::optional<SectionLine> other = known ? std::nullopt : lineAt(local.x);
    const std::optional<SectionLine>& line = known ? line_ : other;
    if (!line) return {false, {}, {0, 0, 1}};

    CxGePoint3d location = line->pointAt(local.y);
    location.z = elevationAtStationOffset(local);
    return {true, location, line->direction()};
}

std::optional<SectionLine> StationEvaluation::lineAt(double station) const {
    if (alignment_ && turnsAtCorners_) return SectionLine::at(alignment_->curve(), station);
    const auto frame = alignment_ ? alignment_->frameAt(station) : std::nullopt;
    return frame ? std::optional(SectionLine::across(*frame)) : std::nullopt;
}

StationEvaluation::Placement StationEvaluation::transformPointAndResetElevation(CxGePoint3d point,
                                                                                const CxGeMatrix3d& transform,
                                                                                double above,
                                                                                bool elevationOnly) const {
    point.transformBy(transform);
    Placement result{true, point, {}};
    if (!alignment_) return result;

    if (elevationOnly)
        result.location.z = elevationAtStationOffset(point);
    else
        result = locationAtStationOffset(point);
    result.location.z += above;
    return result;
}

double StationEvaluation::profileElevation(double station) const {
    return profile_ ? profile_->elevationAt(station).value_or(0) : 0;
}
