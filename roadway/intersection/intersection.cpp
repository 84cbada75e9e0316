#include "roadway/intersection/intersection.h"

#include "platform/alignments/alignment.h"
#include "platform/attributes/attribute_ids.h"
#include "platform/common/command_line.h"
#include "platform/common/text.h"
#include "platform/framework/relations.h"
#include "platform/host/db/clone.h"
#include "platform/host/db/database.h"
#include "platform/profiles/profile.h"
#include "platform/services/user_interface.h"
#include "platform/settings/name_templates.h"
#include "platform/settings/settings.h"
#include "roadway/common/numbered_name.h"
#include "roadway/common/texts.h"
#include "roadway/intersection/creation.h"
#include "roadway/intersection/given_lines.h"
#include "roadway/intersection/intersection_style.h"
#include "roadway/intersection/other_builders.h"
#include "roadway/intersection/quadrants.h"
#include "roadway/intersection/upkeep.h"

#include <algorithm>
#include <ranges>

// ---- What all kinds have

CxDbObjectId RvcDbIntersectionBase::styleId() const {
    assertReadEnabled();
    return imp().styleId;
}

Crvx::ErrorStatus RvcDbIntersectionBase::setStyleId(CxDbObjectId style) {
    return storeStyle(*this, imp().styleId, style);
}

QuadrantLayout RvcDbIntersectionBase::getQuadrantLayoutCode() const {
    assertReadEnabled();
    return imp().quadrantLayout;
}

Crvx::ErrorStatus RvcDbIntersectionBase::subGetClassID(Guid& id) const { return automationClassId({1009}, id); }

// ---- The junction

RvcDbIntersection::RvcDbIntersection(IntersectionType type, const CxDbObjectIdArray& alignments,
                                     const CxGePoint3d& nearTo) {
    imp().type = type;
    imp().roads = RvcImpIntersection::roadsThroughCrossing(alignments, nearTo);
    if (imp().roads.empty()) return;
    BuiltQuadrants built = buildQuadrants(type, imp().roads);
    imp().quadrants = std::move(built.quadrants);
    imp().quadrantLayout = built.layout;
}

void RvcDbIntersection::setQuadrants(std::vector<IntersectionQuadrant> quadrants) {
    assertWriteEnabled();
    imp().quadrants = std::move(quadrants);
}

void RvcDbIntersection::setRoads(std::vector<IntersectionRoad> roads) {
    assertWriteEnabled();
    imp().roads = std::move(roads);
}

void RvcDbIntersection::setIntersectionType(IntersectionType type) {
    if (type == getIntersectionType()) return;
    const GivenLines ofRegions(imp());
    storeField(*this, imp().type, type);
    for (IntersectionQuadrant& corner : imp().quadrants) {
        corner.turnAround();
        const auto profile = open<RvcDbVAlignment>(corner.curbReturnProfileId(), Access::write);
        if (profile && profile->curbReturnData()) {
            CurbReturnProfileData data = *profile->curbReturnData();
            data.turnAround();
            profile->setCurbReturnData(std::move(data));
        }
        const auto line = open<RvcDbAlignment>(corner.curbReturnAlignmentId(), Access::write);
        if (!line || !line->curbReturnData()) continue;
        CurbReturn data = *line->curbReturnData();
        data.turnAround();
        line->setCurbReturnData(std::move(data));
    }
    ofRegions.replace(*this);
}
void RvcDbIntersection::setCrownMode(CrownMode mode) {
    if (mode == getCrownMode()) return;
    const GivenLines ofRegions(imp());
    storeField(*this, imp().crownMode, mode);
    ofRegions.replace(*this);
    lockByCrown();
}
void RvcDbIntersection::lockByCrown() {
    const CxDbObjectId lock = objectId().isNull() ? CxDbObjectId() : findIntersectionPviLocking(objectId());
    const auto hasProfile = [](const IntersectionRoad& road) { return road.profileId.isAlive(); };
    if (lock.isNull() || !imp().hasJunction() || !hasProfile(getRoads().front()) ||
        std::ranges::none_of(getRoads() | std::views::drop(1), hasProfile))
        return;
    const int32_t wanted = imp().crownThrough() == CrownMode::mainRoad ? RvcDbAssocPviLocking::throughEdges
                                                                       : RvcDbAssocPviLocking::throughMiddle;
    if (open<RvcDbAssocPviLocking>(lock, Access::read)->kind() == wanted) return;
    const bool isLocked = queryIntersectionPviLocking(objectId());
    RvcIntersectionCreator::createIntersectionPviLocking(this);
    if (!isLocked) unlockIntersectionPvis(objectId());
}
void RvcDbIntersection::setGradeRules(const RvcIntersectionGradeRules& rules) {
    if (rules == getGradeRules()) return;
    storeField(*this, imp().gradeRules, rules);
    queryIntersectionPviLocking(objectId(), true); // which leads the side roads by them
}
void RvcDbIntersection::setText(const std::string& text) { storeField(*this, imp().text, text); }
void RvcDbIntersection::setRegionUpdate(bool always) { storeField(*this, imp().updatesRegions, always); }
void RvcDbIntersection::setRegionUpdateInProgress(bool isInProgress) {
    storeField(*this, imp().isRegionUpdateInProgress, isInProgress, Change::state);
}

RvcUserParamVec RvcDbIntersection::getUserParams() const {
    RvcUserParamVec params;
    for (const IntersectionRoad& road : getRoads())
        params.push_back({road.alignmentId});
    return params;
}

// ---- Host

CxDbObjectIdArray RvcDbIntersection::placedBy() const {
    CxDbObjectIdArray lines;
    for (const IntersectionRoad& road : getRoads())
        lines.push_back(road.alignmentId);
    return lines;
}

int RvcDbIntersection::counterGroup() const { return CounterGroup::intersections; }

/// Takes from a copy in the same drawing the curb returns and the corridor of its original, unless these are copied
/// along. With a corridor of its own the copy shares the curb returns, along which regions lie.
static void leaveToOriginal(RvcImpIntersection& copy, const IdMap& ids) {
    if (ids.covers(copy.corridorId)) return;
    for (IntersectionQuadrant& quadrant : copy.quadrants) {
        if (ids.covers(quadrant.curbReturnAlignmentId())) continue;
        IntersectionQuadrant free;
        free.number = quadrant.number;
        free.position = quadrant.position;
        free.name = quadrant.name;
        free.isIncomingForward = quadrant.isIncomingForward;
        free.isOutgoingForward = quadrant.isOutgoingForward;
        free.setAngle(quadrant.angle());
        if (const auto legs = quadrant.legs()) free.setLegs(*legs);
        quadrant = std::move(free);
    }
    copy.corridorId = {};
    copy.corridorRegions = {};
    copy.assigned = {};
    copy.isRegionUpdateInProgress = false;
}

Opened<CxDbObject> RvcDbIntersection::subDeepClone(CxDbObjectId owner, IdMap& ids, bool primary) {
    constexpr int withoutIntersections[] = {32, 33, 38}; // operations of the host program
    if (std::ranges::count(withoutIntersections, RvcBaseServices::operation(database()))) return Crvx::eOk;
    Opened<CxDbObject> made = RvcDbBridgeImpl::subDeepClone(owner, ids, primary);
    auto* clone = dynamic_cast<RvcDbIntersection*>(made.get());
    if (!clone) return made;
    if (const std::string name = clone->name(); !name.empty())
        clone->setName(nameOfCopy(name, TakenNames(desc<RvcDbIntersection>(), clone->database(), clone->objectId())));
    if (ids.from == ids.to) leaveToOriginal(clone->imp(), ids);
    return made;
}

Crvx::ErrorStatus RvcDbIntersection::subGetClassID(Guid& id) const { return automationClassId({1008}, id); }

/// Whether another intersection has the curb return too.
static bool isUsedByOthers(CxDbObjectId curbReturn, CxDbObjectId intersection) {
    return std::ranges::any_of(dependentsOf(curbReturn, desc<RvcDbIntersection>()), [&](CxDbObjectId id) {
        return id != intersection && findCurbReturnQuadrant(id, curbReturn) != 0;
    });
}

void RvcImpIntersection::setDatabaseDefaults() {
    RvcImpIntersectionBase::setDatabaseDefaults();
    if (styleId.isNull()) styleId = defaultStyle(styles::intersection, database(), true);
}

Crvx::ErrorStatus RvcImpIntersection::erased(bool erasing) {
    if (const auto status = RvcImpIntersectionBase::erased(erasing)) return status;
    if (!erasing) {
        CommandScope::defer(entity()->objectId()); // nobody has told it what became of its roads
        return Crvx::eOk;
    }
    constexpr int32_t followsNothing = 2;
    for (const IntersectionQuadrant& quadrant : quadrants)
        if (const auto curbReturn = open<RvcDbAlignment>(quadrant.curbReturnAlignmentId(), Access::write);
            curbReturn && !isUsedByOthers(curbReturn->objectId(), entity()->objectId()))
            for (const uint32_t end : {attr::startFollows, attr::endFollows})
                setValue(*curbReturn, end, followsNothing);
    reportLeftRegions(*this);
    return Crvx::eOk;
}

void RvcImpIntersection::list() const {
    constexpr ResourceText theName{1403}, description{1396}, style{1406}, theRoads{1388}, alignmentName{1400},
        kind{1402}, station{1401}, primary{1399}, secondary{1405};
    const auto print = [&](const ResourceText& text, const std::string& value) {
        cxutPrintf("%s\n", resourceText(text, value).c_str());
    };
    const auto* intersection = dynamic_cast<const RvcDbIntersection*>(entity());
    if (!intersection) return;
    print(theName, intersection->name());
    print(description, intersection->description());
    print(style, nameOf(styleId));
    print(theRoads, "");
    for (const IntersectionRoad& road : roads) {
        const auto alignment = open<RvcDbAlignment>(road.alignmentId, Access::read);
        if (!alignment) continue;
        print(alignmentName, alignment->name());
        print(kind, resourceText(road.kind == RoadKind::side ? secondary : primary));
        print(station, alignment->stationText(road.station, 0.01));
    }
}
