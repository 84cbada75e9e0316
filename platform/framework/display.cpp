#include "platform/framework/display.h"

#include "platform/host/db/database.h"
#include "platform/host/db/tables.h"
#include "platform/host/rx/events.h"

#include <cmath>

CxDbDatabase* TesStreamCxGi::database() const {
    CxDbDatabase* drawing = entity_ ? entity_->database() : nullptr;
    return drawing ? drawing : CxDbDatabase::working();
}

CxDbObjectId TesStreamCxGi::viewport() const {
    if (!view().viewport.isNull() || !database()) return view().viewport;
    const auto viewports = open<ObjectDictionary>(database()->viewports(), Access::read);
    return viewports ? viewports->find("*Active") : CxDbObjectId();
}

bool TesStreamCxGi::isPlanView() const {
    const CxGeVector3d towardsEye = view().eyeToWorld * CxGeVector3d{0, 0, 1};
    return viewKind_ == ViewKind::plan && towardsEye.z > 0 && std::hypot(towardsEye.x, towardsEye.y) < 1e-9;
}

bool TesStreamCxGi::isDisplayStyleVisible(const DisplayStyle& style) const {
    return style.visible && isLayerShown(style.layer);
}

bool TesStreamCxGi::isLayerVisible(const CxDbEntity& entity) const { return isLayerShown(entity.layerId()); }

TraitsScope TesStreamCxGi::pushDisplayStyle(const DisplayStyle& style) {
    Traits styled = traits;
    if (!style.layer.isNull()) styled.layer = style.layer;
    if (!style.linetype.isNull()) styled.linetype = style.linetype;
    styled.trueColor = CxCmColor::index(style.colour);
    styled.linetypeScale = style.linetypeScale;
    styled.lineweight = style.lineweight;
    return TraitsScope(*this, styled);
}

CxRxClass* TesDbDispRep::dataClass() const { return desc<TesDispRepTData>(); }

int TesDbDispRep::prepareDrawData(TesStreamCxGi& stream, TesDispRepTData& data) {
    data.stream = &stream;
    data.entity = stream.entity();
    const CxRxClass* type = data.entity ? data.entity->isA() : nullptr;
    return type && type->derivesFrom(drawnClass()) ? ready : otherObject;
}

namespace {

/// Number of steps from the class up to the other one; none when it does not derive from that.
std::optional<int> distance(const CxRxClass* from, const CxRxClass* to) {
    for (int steps = 0; from; from = from->parent(), ++steps)
        if (from == to) return steps;
    return std::nullopt;
}

template <class T> std::unique_ptr<T> makeObject(const CxRxClass* type) {
    std::unique_ptr<CxRxObject> made = type ? type->create() : nullptr;
    std::unique_ptr<T> object(dynamic_cast<T*>(made.get()));
    if (object) made.release();
    return object;
}

std::unique_ptr<TesDbDispRep> representationOf(const CxRxClass* drawn, ViewKind kind) {
    std::unique_ptr<TesDbDispRep> nearest;
    std::optional<int> nearestDistance;
    for (const CxRxClass* type : classesDerivedFrom(desc<TesDbDispRep>())) {
        auto representation = makeObject<TesDbDispRep>(type);
        if (!representation || representation->viewKind() != kind) continue;
        const auto away = distance(drawn, representation->drawnClass());
        if (!away || (nearestDistance && *nearestDistance <= *away)) continue;
        nearest = std::move(representation);
        nearestDistance = away;
    }
    return nearest;
}

/// Has entities forget what a view showed before, which cannot be picked any more.
class MarkerReactor : public CxRxEventReactor {
public:
    MarkerReactor() { CxRxEvent::host().add(this); }
    void viewDropped(CxDbDatabase& drawing, int64_t viewKey) override {
        for (const CxDbObjectId id : objectsOf<TesDbEntity>(&drawing))
            static_cast<TesDbEntity*>(objectBehind(id))->dropMarkers(viewKey);
    }
};
[[maybe_unused]] MarkerReactor& reactor = *new MarkerReactor; // outlives every drawing

} // namespace

std::optional<bool> drawRepresentation(TesDbEntity& entity, TesStreamCxGi& stream) {
    const auto representation = representationOf(entity.isA(), stream.viewKind());
    if (!representation) return std::nullopt;
    const auto data = makeObject<TesDispRepTData>(representation->dataClass());
    if (!data || !representation->appliesTo(stream.viewport(), entity)) return true;
    stream.setEntity(&entity);
    entity.beginView(stream.viewKey());
    const bool isReady = representation->prepareDrawData(stream, *data) == TesDbDispRep::ready;
    return !isReady || representation->draw(stream, *data);
}

bool TesDbEntity::subWorldDraw(CxGiWorldDraw& out) {
    TesStreamCxGi stream(&out);
    const std::optional<bool> drawn = drawRepresentation(*this, stream);
    return drawn ? *drawn : CxDbCurve::subWorldDraw(out);
}
