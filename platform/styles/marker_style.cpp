#include "platform/styles/marker_style.h"

#include "platform/attributes/attribute_ids.h"
#include "platform/settings/units.h"
#include "platform/styles/display.h"

double RvcDbMarkerStyle::markerSize() const {
    const double size = valueOf(*this, attr::markerSize, 0.0);
    return size > 0 ? size : plotSize(database(), 2.5, 0.1);
}

void RvcDbMarkerStyle::drawMarker(TesStreamCxGi& out, const CxGePoint3d& place, double size, int view,
                                  const CxGeVector3d* section) const {
    const DisplayStyle* display = shownComponent(out, *this, 0, view);
    const double radius = size / 2;
    if (!display || radius <= 0) return;

    const TraitsScope traits = out.pushDisplayStyle(*display);
    const CxGeVector3d normal = section ? section->normalized() : CxGeVector3d{0, 0, 1};
    const CxGeVector3d level = section ? normal.perpVector().normalized() : CxGeVector3d{1, 0, 0};
    const CxGeVector3d upright = normal.cross(level);
    const double turn = valueOf(*this, attr::markerRotation, 0.0);
    const CxGeVector3d across = (level * std::cos(turn) + upright * std::sin(turn)) * radius;
    const CxGeVector3d up = normal.cross(across);
    out.circle(place, radius, normal);
    out.line(place - across, place + across);
    out.line(place - up, place + up);
}

bool RvcDbMarkerStyle::createFor(RvcDbStyle& owner, uint32_t attributeId, CxDbObjectId copied,
                                 const std::function<void(RvcDbMarkerStyle&)>& look) {
    const std::string name = Guid::create().text();
    CxDbObjectId id;
    if (const auto source = open<RvcDbMarkerStyle>(copied, Access::read)) id = source->copyAs(name);
    const bool isNew = id.isNull();
    if (isNew) id = findStyle(styles::marker, name, owner.database(), true);
    const auto marker = open<RvcDbMarkerStyle>(id, Access::write);
    if (!marker) return false;
    if (isNew) {
        look(*marker);
        marker->setChanged();
    }
    setValue(*marker, attr::belongsToOther, true);
    return setValue(owner, attributeId, id);
}

void RvcDbMarkerStyle::createDisplayComponents() {
    for (const int view : {StyleView::plan, StyleView::model, StyleView::section})
        addDisplayComponent(0, view);
}
