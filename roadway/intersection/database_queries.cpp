// What is asked of all intersections of a drawing.
#include "platform/alignments/alignment.h"
#include "platform/framework/dependency_graph.h"
#include "platform/framework/reference_audit.h"
#include "platform/framework/relations.h"
#include "platform/host/db/database.h"
#include "platform/settings/name_templates.h"
#include "platform/settings/settings.h"
#include "roadway/corridor/model/corridor.h"
#include "roadway/intersection/intersection.h"

#include <algorithm>

CxDbObjectIdArray RvcDbIntersection::getIntersectionIds(CxDbDatabase* database) {
    return objectsOf<RvcDbIntersection>(database);
}

NameIndex RvcDbIntersection::getIntersectionNames(CxDbDatabase* database) {
    return namesOf(desc<RvcDbIntersection>(), database);
}

CxDbObjectId RvcDbIntersection::featureSettingsId(CxDbDatabase* database) {
    return commandSettings(database, "RvcIntersection");
}

namespace {

/// Finds the intersection of a corridor whose regions answer a question with yes.
template <class Question> CxDbObjectId findIntersectionOf(CxDbObjectId corridor, Question&& isWanted) {
    if (!corridor.isValid()) return {};
    for (const CxDbObjectId id : RvcDbIntersection::getIntersectionIds(corridor.database())) {
        const auto intersection = open<RvcDbIntersection>(id, Access::read);
        if (intersection && intersection->corridorId() == corridor && isWanted(intersection->getCorridorRegionData()))
            return id;
    }
    return {};
}

} // namespace

CxDbObjectId findIntersectionOfRegion(CxDbObjectId corridor, const Guid& baseline, const Guid& region) {
    return findIntersectionOf(corridor, [&](const auto& regions) { return regions.manages(baseline, region); });
}

CxDbObjectId findIntersectionThatLaidOut(CxDbObjectId corridor, const Guid& baseline, const Guid& region) {
    return findIntersectionOf(corridor, [&](const auto& regions) { return regions.hasRegion(baseline, region); });
}

bool IsIntersectionOfCorridor(CxDbObjectId id, CxDbObjectId corridor) {
    const auto intersection = open<RvcDbIntersection>(id, Access::read);
    return corridor.isValid() && intersection && intersection->corridorId() == corridor;
}

bool IsRegionUpdateOnForCorridorRegion(const Guid& baseline, const Guid& region, CxDbObjectId corridor) {
    const auto intersection =
        open<RvcDbIntersection>(findIntersectionOfRegion(corridor, baseline, region), Access::read);
    return intersection && intersection->getRegionUpdate();
}

bool IsIntersectionDependencyCyclic(CxDbObjectId from, CxDbObjectId to) {
    DependencyGraph graph;
    const auto follows = [&](CxDbObjectId source, CxDbObjectId dependent) {
        if (checkReference(source, desc<RvcDbAlignment>()) || checkReference(dependent, desc<RvcDbAlignment>())) return;
        graph.addEdge(source, dependent);
    };
    for (const CxDbObjectId alignment : objectsOf<RvcDbAlignment>(from.database()))
        for (const CxDbObjectId dependent : dependentsOf(alignment, desc<RvcDbAlignment>()))
            follows(alignment, dependent);
    for (const CxDbObjectId id : RvcDbIntersection::getIntersectionIds(from.database())) {
        const auto intersection = open<RvcDbIntersection>(id, Access::read);
        if (!intersection || intersection->getRoads().size() < 2) continue;
        const auto& main = intersection->getRoads()[0];
        const CxDbObjectId side = intersection->getRoads()[1].alignmentId;
        follows(main.alignmentId, side);
        if (intersection->getCrownMode() != CrownMode::mainRoad) continue;
        follows(main.left.alignmentId, side);
        follows(main.right.alignmentId, side);
    }
    // Other roads may well follow each other in a circle: two that cross twice, each once as the main road.
    const CxDbObjectIdArray followers = graph.dependents({to}, {desc<RvcDbAlignment>()});
    return std::ranges::find(followers, from) != followers.end();
}
