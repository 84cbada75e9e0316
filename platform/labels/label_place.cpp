#include "platform/labels/label_place.h"

#include "platform/attributes/attribute_ids.h"

CxGeVector3d draggedFurther(const CxGeVector3d& offset, const CxGeVector3d& way) {
    constexpr double rounding = 1e-6;
    const CxGeVector3d sum = offset + way;
    return sum.isZero(rounding) ? CxGeVector3d() : sum;
}

template <class V> static V settingOf(const RvcAttributeBucket& settings, uint32_t id, V otherwise) {
    const RvcAttribute* setting = settings.find(id);
    return setting ? setting->get<V>().value_or(otherwise) : otherwise;
}

bool LabelPlace::getAttribute(RvcAttribute& attribute, const RvcAttributeBucket& settings) const {
    const CxGeVector3d dragged = settingOf(settings, attr::dragOffset, CxGeVector3d());
    const auto is = [&](const auto& value) { return attribute.set(value) == Crvx::eOk; };
    switch (attribute.id()) {
    case attr::linkStart:
    case attr::placedStart: return isLink_ && is(start_ + dragged);
    case attr::linkMiddle:
    case attr::placedMiddle: return isLink_ && is(middle() + dragged);
    case attr::linkEnd:
    case attr::placedEnd: return isLink_ && is(end_ + dragged);
    case attr::labelAnchor: return !isLink_ && is(start_ + dragged);
    case attr::labelPlace:
    case attr::labelPlace2: return is(middle() + dragged);
    case attr::anchorUndragged: return is(middle());
    case attr::labelDirection: return isLink_ && is(direction());
    case attr::isDragged: return is(!dragged.isZero());
    case attr::labelVisible: return is(settingOf(settings, attr::labelVisible, true));
    case attr::labelFlipped: return is(settingOf(settings, attr::labelFlipped, false));
    }
    return false;
}
