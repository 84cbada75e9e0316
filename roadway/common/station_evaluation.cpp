#include "roadway/common/station_evaluation.h"

#include "platform/geometry/matrix.h"
#include "platform/profiles/profile.h"

bool StationEvaluation::evaluateAtStation(double station) {
    station_ = station;
    valid_ = false;
    if (!alignment_) return false;
    if (!elevationOnly_) {
        line_ = lineAt(station);
        if (!line_) return false;
    }
    elevation_ = levelAt(station);
    valid_ = true;
    return true;
}

double StationEvaluation::elevationAtStationOffset(const CxGePoint3d& local) const {
    const bool mayTurn = turnsAtCorners_ && alignment_ && !alignment_->curve().corners().empty();
    const std::optional<SectionLine> line = mayTurn ? lineAt(local.x) : std::nullopt;
    return local.z + levelAt(line ? line->stationAt(local.y) : local.x);
}

StationEvaluation::Placement StationEvaluation::locationAtStationOffset(const CxGePoint3d& local) const {
    if (remembers(local.x) && line_) return placeOn(*line_, local);
    const std::optional<SectionLine> line = lineAt(local.x);
    return line ? placeOn(*line, local) : Placement{false, {}, {0, 0, 1}};
}

StationEvaluation::Placement StationEvaluation::placeOn(const SectionLine& line, const CxGePoint3d& local) const {
    auto [location, station] = line.placeAt(local.y);
    location.z = local.z + levelAt(station);
    return {true, location, line.direction()};
}

std::optional<SectionLine> StationEvaluation::lineAt(double station) const {
    if (alignment_ && turnsAtCorners_) return SectionLine::at(alignment_->curve(), station);
    const auto frame = alignment_ ? alignment_->frameAt(station) : std::nullopt;
    return frame ? std::optional(SectionLine::across(*frame, station)) : std::nullopt;
}

StationEvaluation::Placement StationEvaluation::transformPointAndResetElevation(CxGePoint3d point,
                                                                                const CxGeMatrix3d& transform,
                                                                                double above,
                                                                                bool elevationOnly) const {
    point = transform * point;
    Placement result{true, point, {}};
    if (!alignment_) return result;

    if (elevationOnly)
        result.location.z = elevationAtStationOffset(point);
    else
        result = locationAtStationOffset(point);
    result.location.z += above;
    return result;
}

double StationEvaluation::levelAt(double station) const {
    return remembers(station) ? elevation_ : levelOf(profile_, station);
}
