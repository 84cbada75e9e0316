// Stations that others keep: a plain number, or a place that is known to an alignment. Whoever keeps them moves them
// when the alignment changes, see station_places.h.
#pragma once

#include "platform/host/db/field_list.h"

/// A station that somebody keeps and owns. The two kinds file different things: the owner remembers which one it has.
class RvcHAStationReference {
public:
    virtual ~RvcHAStationReference() = default;

    virtual double station() const = 0;
    virtual void setStation(double station) = 0;
    virtual void fields(FieldList& file) = 0;
};

/// A plain number, which means no place.
class RvcHAStation : public RvcHAStationReference {
public:
    explicit RvcHAStation(double station = 0) : station_(station) {}

    double station() const override { return station_; }
    void setStation(double station) override { station_ = station; }
    void fields(FieldList& file) override { file.value(station_); }

private:
    double station_;
};

/// A place on an alignment.
class RvcHAGeometryLocation : public RvcHAStationReference {
public:
    explicit RvcHAGeometryLocation(double station = 0, CxDbObjectId alignment = {})
        : station_(station),
          alignment_(alignment) {}

    double station() const override { return station_; }
    void setStation(double station) override { station_ = station; }
    void fields(FieldList& file) override;

private:
    void fileElement(FieldList& file) const;

    double station_;
    CxDbObjectId alignment_;
};
