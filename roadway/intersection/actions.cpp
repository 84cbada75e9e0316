#include "roadway/intersection/actions.h"

#include "platform/common/command_line.h"
#include "platform/common/text.h"
#include "platform/entities/land_entity.h"
#include "platform/framework/resource_texts.h"
#include "platform/services/event_log.h"
#include "roadway/corridor/model/corridor.h"
#include "roadway/intersection/given_lines.h"
#include "roadway/intersection/intersection.h"

namespace {

void listAction(const RvcDbAssocActionBody& action) {
    cxutPrintf("%s        ", action.isA()->name().c_str());
    if (const auto intersection = open<RvcDbIntersection>(action.ownerId(), Access::read))
        cxutPrintf("%s\n", intersection->name().c_str());
}

void detach(RvcDbAssocActionBody& action) {
    action.removeAllDependencies();
    action.setStatus(CxDbAssocActionBody::done);
}

/// Gives the action of an intersection, made when it is missing and freed from the objects that it depended on.
template <class Action> Opened<Action> provideAction(CxDbObjectId intersection) {
    CxDbObjectId id = RvcDbAssocActionBody::find(intersection, desc<Action>());
    if (id.isNull()) id = RvcDbAssocActionBody::create(desc<Action>(), intersection);
    auto action = open<Action>(id, Access::write);
    if (action) {
        action->removeAllDependencies();
        action->setStatus(CxDbAssocActionBody::ready);
    }
    return action;
}

} // namespace

// ---- Roads

bool RvcDbAssocIntersection::isRelevantObjectChange(const RelatedChange& change) { return saysGeometry(change.what); }

Crvx::ErrorStatus RvcDbAssocIntersection::onEvaluate() {
    const auto intersection = open<RvcDbIntersection>(ownerId(), Access::write);
    if (!intersection) return intersection.status();
    return intersection->updateFromAlignments();
}

void RvcDbAssocIntersection::subList() const { listAction(*this); }

// ---- Regions

bool RvcDbAssocIxCorridor::isBuiltFrom(CxDbObjectId id) const {
    const CxRxClass* type = id.runtimeClass();
    return !type || !type->derivesFrom(desc<RvcDbCorridor>());
}

bool RvcDbAssocIxCorridor::isRelevantObjectChange(const RelatedChange& change) { return saysGeometry(change.what); }

Crvx::ErrorStatus RvcDbAssocIxCorridor::onEvaluate() {
    const auto intersection = open<RvcDbIntersection>(ownerId(), Access::write);
    if (!intersection) return Crvx::eOk;
    intersection->beginRegionUpdate();
    intersection->updateCorridorRegions(false);
    return Crvx::eOk;
}

Crvx::ErrorStatus RvcDbAssocIxCorridor::onDependencyErased(CxDbObjectId id) {
    detach(*this);
    const auto intersection = open<RvcDbIntersection>(ownerId(), Access::read);
    constexpr ResourceText lineIsErased{2091};
    if (intersection && id != intersection->corridorId())
        postEvent({RvcEvent::warning, intersection->name(), resourceText(lineIsErased, intersection->name())},
                  database());
    return Crvx::eOk;
}

void RvcDbAssocIxCorridor::subList() const { listAction(*this); }

// ---- Attaching them

void RvcDbIntersection::followRoads() {
    RvcDbAssocActionBody::evaluateIfDue(RvcDbAssocActionBody::find(objectId(), desc<RvcDbAssocIntersection>()));
}

void RvcDbIntersection::provideActions() {
    if (objectId().isNull()) return;
    {
        const auto action = provideAction<RvcDbAssocIntersection>(objectId());
        if (!action) return;
        // The edges reach as far as the curb returns, which depend on how wide the roads are.
        for (const IntersectionRoad& road : getRoads())
            for (const CxDbObjectId id : {road.alignmentId, road.left.alignmentId, road.right.alignmentId})
                action->dependOn(id, RvcDbAssocIntersection::rank);
        for (const IntersectionQuadrant& quadrant : getQuadrants())
            action->dependOn(quadrant.curbReturnAlignmentId(), RvcDbAssocIntersection::rank);
    }
    if (!corridorId().isValid()) return;
    const auto action = provideAction<RvcDbAssocIxCorridor>(objectId());
    if (!action) return;
    CxDbObjectIdArray ids = model().lines();
    ids.insert(ids.end(), {objectId(), corridorId()});
    for (const CxDbObjectId id : ids)
        action->dependOn(id, RvcDbAssocIxCorridor::rank);
}

// ---- What comes back

void RvcDbIntersection::onRelated(const RelatedChange& change) {
    RvcDbBridgeImpl::onRelated(change);
    if (change.kind != RelatedChange::Kind::unerased) return;
    if (!CommandScope::defer(objectId())) commandEnded({});
}

bool RvcDbIntersection::commandEnded(std::string_view command) {
    if (!RvcDbBridgeImpl::commandEnded(command)) return false;
    const WriteAccess write(*this);
    if (!write) return false;
    const GivenLines ofRegions(imp());
    updateFromAlignments();
    connect(ofRegions);
    return true;
}
