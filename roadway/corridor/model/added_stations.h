// The stations that users add to a baseline.
#pragma once

#include "platform/common/shared_list.h"
#include "roadway/common/station_range.h"

#include <string>

struct AddedStation {
    double station = 0;
    std::string description;

    /// Whether a rebuild has added the station, because a transition begins or ends there.
    bool isOfTransition() const;
    bool operator==(const AddedStation&) const = default;
    void fields(FieldList& file);
};
using AddedStations = SharedList<AddedStation>;

/// Sorts stations; of equal neighbours one stays.
void sortAddedStations(AddedStations& stations);

/// Keeps the added stations of a baseline as the corridor keeps all its stations.
class RvcHAStationRefCollection {
public:
    explicit RvcHAStationRefCollection(StationReferenceKind kind) : kind_(kind) {}

    const AddedStations& stations() const { return stations_; }
    /// Replaces the stations. Of geometry locations those stay that are still wanted, with the new description.
    void setStations(const AddedStations& stations);
    /// Replaces the stations of a stretch in the same way. Plain stations are sorted then.
    void setStationsIn(const StationSpan& span, AddedStations stations);
    /// Takes the stations for ones of another kind.
    void convert(StationReferenceKind kind) { kind_ = kind; }

    void moveStations(const StationMove& move);

    /// Files the stations as places on the alignment of the baseline, if they are such.
    void fields(FieldList& file, CxDbObjectId alignment, bool withoutDescriptions);
    /// Replaces the stations of transitions by those of another collection of this kind. They belong to the results.
    void keepOfTransitions(const RvcHAStationRefCollection& built);

private:
    StationReferenceKind kind_;
    AddedStations stations_;
};
