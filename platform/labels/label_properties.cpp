#include "platform/labels/label_properties.h"

#include "platform/attributes/attribute_ids.h"
#include "platform/framework/subentity_services.h"
#include "platform/host/db/field_list.h"
#include "platform/host/rx/services.h"
#include "platform/labels/label_place.h"

void RvcLabel::fields(FieldList& file) {
    file.value(labelKind_);
    RvcAttributeBucket::fields(file);
}

Crvx::ErrorStatus RvcIDbLabelProperties::getLabelAttribute(int64_t marker, RvcAttribute& attribute) const {
    RvcLabel settings;
    if (const auto status = getLabelData(marker, settings)) return status;
    const RvcAttribute* setting = settings.find(attribute.id());
    if (!setting) return Crvx::eNotFound;
    attribute = *setting;
    return Crvx::eOk;
}

Crvx::ErrorStatus RvcIDbLabelProperties::setLabelAttribute(int64_t marker, const RvcAttribute& attribute) {
    RvcLabel settings;
    if (const auto status = getLabelData(marker, settings)) return status;
    settings.set(attribute);
    return setLabelData(marker, settings);
}

bool RvcIDbLabelProperties::toggleLabelFlag(int64_t marker) {
    RvcAttribute flipped(attr::labelFlipped);
    if (getLabelAttribute(marker, flipped)) return false;
    const bool isFlipped = !flipped.get<bool>().value_or(false);
    return setLabelAttribute(marker, {attr::labelFlipped, isFlipped}) == Crvx::eOk && isFlipped;
}

bool RvcIDbLabelProperties::appendLabelGrips(std::vector<Grip>& grips) const {
    auto* services = service<RvcSubEntServices>();
    const auto* picked = services ? services->selection(labelledId(), false) : nullptr;
    const size_t others = grips.size();
    for (const int64_t marker : picked ? *picked : std::set<int64_t>()) {
        const auto place = labelPlaceAt(marker);
        if (!place) continue;
        auto data = std::make_shared<RvcDbGripData2>();
        data->appearance = RvcDbGripData::moves;
        data->marker = marker;
        grips.push_back({*place, std::move(data)});
    }
    return grips.size() > others;
}

void RvcIDbLabelProperties::dragLabel(int64_t marker, const CxGeVector3d& offset) {
    RvcAttribute dragged(attr::dragOffset);
    getLabelAttribute(marker, dragged);
    setLabelAttribute(marker,
                      {attr::dragOffset, draggedFurther(dragged.get<CxGeVector3d>().value_or(CxGeVector3d()), offset)});
}

bool RvcIDbLabelProperties::dragLabels(std::span<const Grip> grips, const CxGeVector3d& offset) {
    bool areAllOfLabels = true;
    for (const Grip& grip : grips) {
        const auto* ofLabel = dynamic_cast<const RvcDbGripData2*>(grip.data.get());
        if (ofLabel && ofLabel->marker != 0)
            dragLabel(ofLabel->marker, offset);
        else
            areAllOfLabels = false;
    }
    return areAllOfLabels;
}
