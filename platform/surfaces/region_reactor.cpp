/*
 * Turns curves of the drawing into the closed line of a region, and ties the region to those
 * curves. The object holds only their ids and opens the curves anew for each request, so it keeps
 * no outline that could grow stale. The relations registered at the end name the same ids as
 * dependencies.
 */
#include "platform/surfaces/region_reactor.h"

#include "platform/framework/relations.h"
#include "platform/host/db/curve.h"

namespace {

/// Marks a region as changed when one of its curves changes, and so the surface hears of it.
class RegionRelations : public TesObjRelGraphNotificationProtocol {
public:
    void notify(CxDbObject* target, const RelatedChange&) override { target->setModified(); }
    void collectDependencies(const CxDbObject* target, ReferenceCollector& references) override {
        // The cast relies on these relations being registered for this class below.
        for (const CxDbObjectId curve : static_cast<const RvcDbRegionPersistentReactor*>(target)->boundaries)
            references.add(curve);
    }
};

} // namespace

CxGePoint3dArray RvcDbRegionPersistentReactor::boundaryPolygon() const {
    constexpr double deviation = 0.01;
    CurvePath path;
    for (const CxDbObjectId id : boundaries) {
        const auto curve = open<CxDbCurve>(id, Access::read);
        // One missing curve discards the pieces gathered so far, as a line with a gap encloses
        // nothing.
        if (!curve || isErased()) return {};
        const CurvePath pieces = curve->geometry();
        path.insert(path.end(), pieces.begin(), pieces.end());
    }
    return pointsAlong(path, deviation);
}

void RvcDbRegionPersistentReactor::fields(FieldList& file) {
    CxDbObject::fields(file);
    // Filed so that the key outlasts the object in memory; otherwise each new object would have
    // only the fresh one from its construction.
    file.value(guid_);
    file.value(name);
    file.value(description);
    file.softPointer(surface);
    file.softPointers(boundaries);
    file.value(number);
    file.value(distance);
    file.softPointer(source);
    file.value(flag);
}

[[maybe_unused]] static const bool registered = [] {
    registerClass({"RvcDbRegionPersistentReactor", "CxDbObject", "RVC_REGION_PERSISTENT_REACTOR", 25, 0,
                   make<RvcDbRegionPersistentReactor>})
        ->addX(descriptorNamed(typeKey<TesObjRelGraphNotificationProtocol>()), std::make_unique<RegionRelations>());
    return true;
}();
