#include "platform/alignments/station_reference.h"

#include "platform/alignments/alignment.h"

#include <algorithm>

namespace {
constexpr double samePlace = 1e-7; // stations that are computed anew differ by their rounding
constexpr double onLine = 1e-6;    // and points by more
} // namespace

RvcHAGeometryLocation::RvcHAGeometryLocation(double station, CxDbObjectId alignment)
    : station_(station),
      alignment_(alignment) {
    bind();
}

RvcHAGeometryLocation::RvcHAGeometryLocation(const RvcHAGeometryLocation& other)
    : RvcHAStationReference(other),
      station_(other.station_),
      alignment_(other.alignment_),
      elementCount_(other.elementCount_),
      element_(other.element_),
      share_(other.share_),
      point_(other.point_) {}

std::unique_ptr<RvcHAStationReference> RvcHAGeometryLocation::clone() const {
    return std::unique_ptr<RvcHAStationReference>(new RvcHAGeometryLocation(*this));
}

void RvcHAGeometryLocation::setStation(double station) {
    station_ = station;
    bind();
}

void RvcHAGeometryLocation::setAlignment(CxDbObjectId alignment) {
    alignment_ = alignment;
    bind();
}

void RvcHAGeometryLocation::bind() {
    elementCount_ = 0;
    if (alignment_.isNull()) return;
    if (const auto alignment = open<RvcDbAlignment>(alignment_, Access::read)) bindTo(alignment->curve());
}

void RvcHAGeometryLocation::bindTo(const AlignmentCurve& curve) {
    elementCount_ = 0;
    const auto place = curve.placeAt(station_, true);
    if (!place) return;
    elementCount_ = static_cast<uint32_t>(curve.path().elements.size());
    element_ = static_cast<uint32_t>(place->element);
    share_ = place->parameter;
    point_ = *curve.pointAt(station_);
}

double RvcHAGeometryLocation::stationOn(const RvcDbAlignment& alignment) const {
    const AlignmentCurve& curve = alignment.curve();
    const bool hasElement = curve.path().elements.size() == elementCount_ && alignment.objectId() == alignment_;
    const double atShare = hasElement ? curve.stationAt({element_, share_}).value_or(station_) : station_;
    // The alignment may pass the place more than once: the old station or element tells which passage is meant.
    for (const double station : {station_, atShare})
        if (const auto there = curve.pointAt(station); there && there->planDistanceTo(point_) <= onLine) return station;
    if (const auto there = curve.stationOf(point_, onLine)) return *there;
    if (hasElement) return atShare;
    return std::clamp(curve.stationOffsetOf(point_)->station, curve.startStation(), curve.endStation());
}

Crvx::ErrorStatus RvcHAGeometryLocation::follow(const RvcDbAlignment& alignment) {
    if (alignment.curve().isEmpty()) return Crvx::eInvalidInput;
    if (alignment.isReleased(key_)) return Crvx::eOk;
    if (elementCount_ > 0) {
        const double station = stationOn(alignment);
        if (std::abs(station - station_) > samePlace) station_ = station;
    }
    if (!alignment.objectId().isNull()) alignment_ = alignment.objectId();
    bindTo(alignment.curve());
    return Crvx::eOk;
}

void RvcHAGeometryLocation::fields(FieldList& file) {
    file.value(station_);
    file.value(key_);
    file.softPointer(alignment_);
    file.value(elementCount_);
    file.value(element_);
    file.value(share_);
    file.value(point_);
    const bool isCopy = file.kind() == FilerKind::copy || file.kind() == FilerKind::wblockClone;
    if (file.reading() && isCopy) key_ = Guid::create();
}
