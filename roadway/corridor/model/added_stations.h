// The stations that users add to a baseline.
#pragma once

#include "roadway/corridor/model/station_range.h"

#include <string>

struct AddedStation {
    double station = 0;
    std::string description;
    bool operator==(const AddedStation&) const = default;
};

/// Keeps them as the corridor keeps all its stations.
class RvcHAStationRefCollection {
public:
    explicit RvcHAStationRefCollection(StationReferenceKind kind = StationReferenceKind::plainStations) : kind_(kind) {}

    std::vector<AddedStation> getStations() const;
    /// Plain stations are replaced as they come. Geometry locations that are still wanted stay and get the new
    /// description; the alignment, of the baseline, releases the others.
    void setStations(const std::vector<AddedStation>& stations, CxDbObjectId alignment);
    /// The same stations in the other kind. Release the old keys first.
    void convert(StationReferenceKind kind, CxDbObjectId alignment);

    void collectLocationKeys(std::vector<Guid>& keys) const;
    Crvx::ErrorStatus updateFromAlignment(const RvcDbAlignment& alignment);
    Crvx::ErrorStatus updateFromAlignmentId(CxDbObjectId alignment);

    /// Without the descriptions when those of computed data are left out.
    void fields(FieldList& file, bool withoutDescriptions);

private:
    struct Place {
        std::unique_ptr<RvcHAStationReference> reference;
        std::string description;
    };
    StationReferenceKind kind_;
    std::vector<Place> places_;
};
