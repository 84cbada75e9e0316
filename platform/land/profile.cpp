#include "platform/land/profile.h"

#include "platform/base/attribute_ids.h"
#include "platform/base/style.h"
#include "platform/framework/relations.h"
#include "platform/land/alignment.h"

CxDbObjectId RvcDbVAlignment::alignmentId() const {
    assertReadEnabled();
    return alignment_;
}

Crvx::ErrorStatus RvcDbVAlignment::setPoints(std::vector<ProfilePoint> points) {
    if (!ProfileCurve::areValid(points)) return Crvx::eInvalidInput;
    if (points == curve_.points()) return Crvx::eOk;
    assertWriteEnabled();
    curve_ = ProfileCurve(std::move(points));
    return Crvx::eOk;
}

void RvcDbVAlignment::copyPoints(const RvcDbVAlignment& other) {
    if (other.points() == curve_.points()) return;
    assertWriteEnabled();
    curve_ = other.curve();
}

std::optional<double> RvcDbVAlignment::stationOf(const CxGePoint3d& point) const {
    const auto alignment = open<RvcDbAlignment>(alignmentId(), Access::read);
    const auto place = alignment ? alignment->stationOffsetOf(point) : std::nullopt;
    return place ? std::optional(place->station) : std::nullopt;
}

int RvcDbVAlignment::kind() const { return flags() & followsSurface ? sampled : designed; }

uint32_t RvcDbVAlignment::flags() const {
    return valueOf(*this, attr::samplesSurface, false) ? followsSurface | hasFixedPoints : 0u;
}

void RvcDbVAlignment::collectReferences(ReferenceCollector& references) const {
    LandEntity::collectReferences(references);
    references.add(alignment_);
}

const StyleClass* RvcDbVAlignment::styleClass() const { return &styles::profile; }

void RvcDbVAlignment::fields(FieldList& file) {
    LandEntity::fields(file);
    file.hardPointer(alignment_);
    if (file.reading()) {
        std::vector<ProfilePoint> points;
        file.list(points);
        curve_ = ProfileCurve(std::move(points));
    } else
        file.value(curve_.points());
}
