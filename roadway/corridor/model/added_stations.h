// The stations that users add to a baseline.
#pragma once

#include "roadway/common/station_range.h"

#include <functional>
#include <string>

struct AddedStation {
    double station = 0;
    std::string description;

    /// Whether a rebuild has added the station, because a transition begins or ends there.
    bool isOfTransition() const;
    bool operator==(const AddedStation&) const = default;
    void fields(FieldList& file);
};

/// Sorts stations; of equal neighbours one stays.
void sortAddedStations(std::vector<AddedStation>& stations);

/// Keeps the added stations of a baseline as the corridor keeps all its stations.
class RvcHAStationRefCollection {
public:
    explicit RvcHAStationRefCollection(StationReferenceKind kind) : kind_(kind) {}

    /// Whether a station belongs to the stretch that is meant.
    using Stretch = std::function<bool(double)>;
    static bool everywhere(double /*station*/) { return true; }

    std::vector<AddedStation> getStations(const Stretch& stretch = everywhere) const;
    /// Replaces the added stations of a stretch. Of geometry locations on the alignment, which is that of the baseline,
    /// those stay that are still wanted, with the new description.
    void setStations(const std::vector<AddedStation>& stations, CxDbObjectId alignment,
                     const Stretch& stretch = everywhere);
    /// Converts the stations to another kind.
    void convert(StationReferenceKind kind, CxDbObjectId alignment);

    void moveStations(const StationMove& move);

    void fields(FieldList& file, bool withoutDescriptions);
    /// Replaces the stations of transitions by those of another collection of this kind. They belong to the results.
    void keepOfTransitions(RvcHAStationRefCollection built);

private:
    struct Place {
        std::unique_ptr<RvcHAStationReference> reference;
        std::string description;
    };
    void merge(const std::vector<AddedStation>& stations, CxDbObjectId alignment, const Stretch& stretch);

    StationReferenceKind kind_;
    std::vector<Place> places_;
};
