// Stations that others keep: a plain number, or a place on an alignment that moves with it.
#pragma once

#include "platform/alignments/alignment_path.h"
#include "platform/host/db/field_list.h"

#include <memory>

class RvcDbAlignment;

/// A station that somebody keeps and owns. The two kinds file different things: the owner remembers which one it has.
class RvcHAStationReference {
public:
    virtual ~RvcHAStationReference() = default;

    virtual double station() const = 0;
    virtual void setStation(double station) = 0;
    /// The key by which an alignment releases the reference; null when none holds it.
    virtual Guid locationKey() const { return {}; }
    /// Binds the reference to the place that its station has there now. May be repeated.
    virtual void setAlignment(CxDbObjectId /*alignment*/) {}
    /// Goes to the same place on the alignment, which was edited, or is another one now.
    virtual Crvx::ErrorStatus follow(const RvcDbAlignment& /*alignment*/) { return Crvx::eOk; }
    virtual std::unique_ptr<RvcHAStationReference> clone() const = 0;
    virtual void fields(FieldList& file) = 0;
};

/// A plain number, which never moves by itself.
class RvcHAStation : public RvcHAStationReference {
public:
    explicit RvcHAStation(double station = 0) : station_(station) {}

    double station() const override { return station_; }
    void setStation(double station) override { station_ = station; }
    std::unique_ptr<RvcHAStationReference> clone() const override { return std::make_unique<RvcHAStation>(*this); }
    void fields(FieldList& file) override { file.value(station_); }

private:
    double station_;
};

/// Gives back exactly the station that it was given until its alignment changes. Then it stays at its place; once the
/// alignment has left that, at the same share of its element or, among other elements, at the nearest place.
///
/// Without an alignment, or released by it (`RvcDbAlignment::releaseLocations`), it keeps its last station.
class RvcHAGeometryLocation : public RvcHAStationReference {
public:
    explicit RvcHAGeometryLocation(double station = 0, CxDbObjectId alignment = {});

    double station() const override { return station_; }
    void setStation(double station) override;
    Guid locationKey() const override { return key_; }
    void setAlignment(CxDbObjectId alignment) override;
    /// Goes to the same place on the alignment. eInvalidInput: the alignment has no elements.
    Crvx::ErrorStatus follow(const RvcDbAlignment& alignment) override;
    /// Makes a location of its own: releasing one does not release the other.
    std::unique_ptr<RvcHAStationReference> clone() const override;
    void fields(FieldList& file) override;

protected:
    RvcHAGeometryLocation(const RvcHAGeometryLocation& other);

private:
    void bind();
    void bindTo(const AlignmentCurve& curve);
    double stationOn(const RvcDbAlignment& alignment) const;

    double station_;
    CxDbObjectId alignment_;
    Guid key_ = Guid::create();
    // How many elements the alignment had, and on which of them the station lay. No elements: it lay on none.
    uint32_t elementCount_ = 0, element_ = 0;
    double share_ = 0;
    CxGePoint3d point_;
};
