#include "platform/profiles/pvi_locking.h"

#include "platform/alignments/alignment.h"
#include "platform/common/scope.h"
#include "platform/framework/relations.h"
#include "platform/geometry/polyline.h"

#include <algorithm>

std::vector<PviLock> collectPviLocks(CxDbObjectId roadId, const CxDbObjectIdArray& profiles,
                                     const CxGePoint3d& nearTo) {
    std::vector<PviLock> locks;
    const auto road = open<RvcDbAlignment>(roadId, Access::read);
    if (!road) return locks;
    for (const CxDbObjectId id : profiles) {
        const auto profile = open<RvcDbVAlignment>(id, Access::read);
        const auto line = open<RvcDbAlignment>(profile ? profile->alignmentId() : CxDbObjectId(), Access::read);
        if (!line) continue;
        const auto nearest = RvcGeUtils::getClosestPoint(line->curve().crossings(road->curve()), nearTo);
        if (!nearest) continue;
        if (const auto elevation = profile->elevationAt(line->stationOffsetOf(*nearest)->station))
            locks.push_back({road->stationOffsetOf(*nearest)->station, *elevation});
    }
    std::ranges::stable_sort(locks, {}, &PviLock::station);
    return locks;
}

CxDbObjectId RvcDbAssocPviLocking::create(const Profiles& profiles, int32_t kind, CxDbObjectId intersection,
                                          const CxGePoint3d& nearTo) {
    const auto main = open<RvcDbVAlignment>(profiles.main, Access::read),
               side = open<RvcDbVAlignment>(profiles.side, Access::read);
    if (!main || !side) return {};
    const auto crossings = RvcDbAlignment::crossings({main->alignmentId(), side->alignmentId()});
    if (crossings.empty()) return {};
    const CxDbObjectId id = RvcDbAssocActionBody::create(desc<RvcDbAssocPviLocking>(), intersection, kind);
    const auto action = open<RvcDbAssocPviLocking>(id, Access::write);
    if (!action) return {};
    action->profiles_ = profiles;
    action->junction_ = nearTo;
    action->dependOnRoads();
    return action->onEvaluate() ? CxDbObjectId() : id;
}

void RvcDbAssocPviLocking::dependOnRoads() {
    removeAllDependencies();
    for (const CxDbObjectId id : {profiles_.left, profiles_.main, profiles_.right, profiles_.side}) {
        dependOn(id, rank);
        if (const auto profile = open<RvcDbVAlignment>(id, Access::read)) dependOn(profile->alignmentId(), rank);
    }
}

Crvx::ErrorStatus RvcDbAssocPviLocking::setProfiles(const Profiles& profiles) {
    if (profiles == profiles_ && status() != done) return Crvx::eOk;
    assertWriteEnabled();
    const CxDbObjectId left = std::exchange(profiles_, profiles).side;
    dependOnRoads();
    setStatus(ready); // it was done when one of them had been erased
    if (left != profiles.side) leadThroughLocks(left);
    return onEvaluate();
}

bool RvcDbAssocPviLocking::isLocked() const {
    assertReadEnabled();
    return isLocked_;
}

Crvx::ErrorStatus RvcDbAssocPviLocking::setLocked(bool locked) {
    assertWriteEnabled();
    isLocked_ = locked;
    return locked ? onEvaluate() : leadThroughLocks(profiles_.side);
}

std::vector<PviLock> RvcDbAssocPviLocking::locks() const {
    const auto side = open<RvcDbVAlignment>(profiles_.side, Access::read);
    if (!isLocked_ || !side) return {};
    CxDbObjectIdArray lines{profiles_.main};
    if (kind() == throughEdges) lines = {profiles_.left, profiles_.main, profiles_.right};
    return collectPviLocks(side->alignmentId(), lines, junction_);
}

Crvx::ErrorStatus RvcDbAssocPviLocking::leadThroughLocks(CxDbObjectId sideProfile, std::vector<PviLock> further) {
    const auto side = open<RvcDbVAlignment>(sideProfile, Access::write);
    if (!side) return side.status();
    std::vector<PviLock> all;
    for (const CxDbObjectId id : dependentsOf(sideProfile, desc<RvcDbAssocPviLocking>())) {
        const auto action = open<RvcDbAssocPviLocking>(id, Access::read);
        if (!action || action->profiles_.side != sideProfile) continue;
        std::ranges::copy(action->locks(), std::back_inserter(all));
    }
    std::ranges::copy(further, std::back_inserter(all));
    std::ranges::stable_sort(all, {}, &PviLock::station);
    return side->applyLocks(all);
}

Crvx::ErrorStatus RvcDbAssocPviLocking::subErase(bool erasing) {
    if (erasing)
        freeProfile();
    else if (isLocked_)
        leadThroughLocks(profiles_.side, locks());
    return RvcDbAssocActionBody::subErase(erasing);
}

void RvcDbAssocPviLocking::freeProfile() {
    if (!isLocked_) return;
    const ValueScope off(isLocked_, false);
    leadThroughLocks(profiles_.side);
}

Crvx::ErrorStatus RvcDbAssocPviLocking::onEvaluate() {
    if (!isLocked_) return Crvx::eOk;
    const auto side = open<RvcDbVAlignment>(profiles_.side, Access::read);
    if (!side) return side.status();
    const auto main = open<RvcDbVAlignment>(profiles_.main, Access::read);
    const auto crossings =
        main ? RvcDbAlignment::crossings({main->alignmentId(), side->alignmentId()}) : std::vector<CxGePoint3d>();
    const auto nearest = RvcGeUtils::getClosestPoint(crossings, junction_);
    if (!nearest) return Crvx::eInvalidInput;
    if (!nearest->isEqualTo(junction_)) {
        assertWriteEnabled();
        junction_ = *nearest;
    }
    // While it is being made nobody knows yet that it depends on the profile.
    const bool isKnown = std::ranges::count(dependentsOf(profiles_.side), objectId()) != 0;
    return leadThroughLocks(profiles_.side, isKnown ? std::vector<PviLock>() : locks());
}

Crvx::ErrorStatus RvcDbAssocPviLocking::onDependencyErased(CxDbObjectId id) {
    if (id != profiles_.main && id != profiles_.side) return Crvx::eOk; // an edge may come back
    removeAllDependencies();
    setStatus(done);
    freeProfile();
    return Crvx::eOk;
}

bool RvcDbAssocPviLocking::isRelevantObjectChange(const RelatedChange& change) {
    return isLocked_ && saysGeometry(change.what);
}

void RvcDbAssocPviLocking::fields(FieldList& file) {
    RvcDbAssocActionBody::fields(file);
    for (CxDbObjectId* id : {&profiles_.left, &profiles_.main, &profiles_.right, &profiles_.side})
        file.softPointer(*id);
    file.value(junction_);
    file.value(isLocked_);
}
