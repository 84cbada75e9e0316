// What lies along the roads of an intersection: their edges, and the curb returns between these.
#include "platform/alignments/alignment.h"
#include "platform/attributes/attribute_ids.h"
#include "platform/common/text.h"
#include "platform/entities/anchor.h"
#include "platform/framework/resource_texts.h"
#include "platform/profiles/profile.h"
#include "platform/services/event_log.h"
#include "platform/settings/name_templates.h"
#include "roadway/intersection/given_lines.h"
#include "roadway/intersection/intersection.h"
#include "roadway/intersection/quadrants.h"
#include "roadway/intersection/upkeep.h"

#include <algorithm>

namespace {

/// Whether a corner of the intersection is one that was built anew.
using IsSameCorner = bool (*)(const IntersectionQuadrant& corner, const IntersectionQuadrant& fresh);

/// Gives corners the legs, the place and the angle that they have now. Each takes them from one fresh corner: the tests
/// say from which, the surest test first.
void takeOver(std::vector<IntersectionQuadrant>& corners, std::vector<IntersectionQuadrant> fresh,
              std::initializer_list<IsSameCorner> tests) {
    std::vector<IntersectionQuadrant*> left;
    for (IntersectionQuadrant& corner : corners)
        if (corner.legs()) left.push_back(&corner);
    for (const IsSameCorner isSame : tests)
        std::erase_if(left, [&](IntersectionQuadrant* corner) {
            const auto found = std::ranges::find_if(
                fresh, [&](const IntersectionQuadrant& candidate) { return isSame(*corner, candidate); });
            if (found == fresh.end()) return false;
            corner->setLegs(*found->legs());
            corner->isIncomingForward = found->isIncomingForward;
            corner->isOutgoingForward = found->isOutgoingForward;
            corner->position = found->position;
            corner->setAngle(found->angle());
            fresh.erase(found);
            return true;
        });
}

bool haveSameLegs(const IntersectionQuadrant& a, const IntersectionQuadrant& b) { return a.legs() == b.legs(); }
bool haveSameArms(const IntersectionQuadrant& a, const IntersectionQuadrant& b) {
    return haveSameLegs(a, b) && a.isIncomingForward == b.isIncomingForward &&
           a.isOutgoingForward == b.isOutgoingForward;
}
/// Whether both are corners, or both none: between two roads that end at the junction lies one on one side only.
bool areBothCorners(const IntersectionQuadrant& a, const IntersectionQuadrant& b) {
    return (a.angle() == 0) == (b.angle() == 0);
}
bool haveSamePosition(const IntersectionQuadrant& a, const IntersectionQuadrant& b) { return a.position == b.position; }

} // namespace

Crvx::ErrorStatus RvcDbIntersection::updateFromAlignments() {
    assertWriteEnabled();
    const GivenLines ofRegions(imp());
    const auto stations = imp().updateFromAlignments();
    const auto status = stations ? stations : refreshQuadrants();
    // Each time: when a corner got other edges there may have been no room for its curb return between them.
    connectLines();
    ofRegions.replace(*this); // what lay on the left of a reversed road lies on its right
    constexpr ResourceText noLongerCross{2095}, isOtherKind{2090};
    if (status == Crvx::eNotImplemented || (stations && getRoads().size() > 1))
        postEvent({RvcEvent::warning, name(), resourceText(stations ? noLongerCross : isOtherKind, name())},
                  database());
    if (stations) return stations;
    fitOffsetAlignments();
    lockByCrown();
    reportLostCurbReturns();
    return status;
}

Crvx::ErrorStatus RvcDbIntersection::refreshQuadrants() {
    const BuiltQuadrants fresh = buildQuadrants(getIntersectionType(), getRoads());
    if (fresh.status) return fresh.status;
    if (!fresh.isLike(getQuadrantLayoutCode(), getQuadrants())) return Crvx::eNotImplemented;
    // A road that has turned past another one has none of its old corners left: these go on in the new ones.
    takeOver(imp().quadrants, fresh.quadrants,
             {[](const IntersectionQuadrant& a, const IntersectionQuadrant& b) {
                  return haveSameArms(a, b) && areBothCorners(a, b);
              },
              areBothCorners});
    return Crvx::eOk;
}

void RvcDbIntersection::completeDirections() {
    if (!imp().lacksDirections) return;
    assertWriteEnabled();
    // Corners across from each other have the same legs, and their positions may come from before a road was moved.
    takeOver(imp().quadrants, buildQuadrants(getIntersectionType(), getRoads()).quadrants,
             {[](const IntersectionQuadrant& a, const IntersectionQuadrant& b) {
                  return haveSameLegs(a, b) && haveSamePosition(a, b);
              },
              haveSameLegs});
    imp().lacksDirections = false;
}

RvcImpIntersection::Edges RvcImpIntersection::edgesOf(const IntersectionQuadrant& quadrant) const {
    const auto legs = quadrant.legs();
    if (!legs) return {};
    const auto edge = [&](CxDbObjectId leg, bool isIncoming,
                          bool isForward) -> std::optional<IntersectionRoad::OffsetLine> {
        const IntersectionRoad* road = roadAlong(leg);
        if (!road) return {};
        return joinsRightEdge(type, isIncoming, isForward) ? road->right : road->left;
    };
    return {edge(legs->incoming, true, quadrant.isIncomingForward),
            edge(legs->outgoing, false, quadrant.isOutgoingForward)};
}

const IntersectionRoad::OffsetLine* RvcImpIntersection::edgeBehind(const IntersectionQuadrant& quadrant,
                                                                   const IntersectionRoad& road) const {
    constexpr double beyond = 1;
    const auto legs = quadrant.legs();
    if (!legs || legs->incoming == road.alignmentId || legs->outgoing == road.alignmentId || road.endsAtJunction())
        return nullptr;
    const auto middle = open<RvcDbAlignment>(road.alignmentId, Access::read);
    const auto offsetOf = [&](CxDbObjectId id, bool isForward) {
        const IntersectionRoad* leg = roadAlong(id);
        const auto line = open<RvcDbAlignment>(leg ? id : CxDbObjectId(), Access::read);
        const auto point = line ? line->pointAt(leg->station + (isForward ? beyond : -beyond)) : std::nullopt;
        const auto place = middle && point ? middle->stationOffsetOf(*point) : std::nullopt;
        return place ? place->offset : 0;
    };
    const double incoming = offsetOf(legs->incoming, quadrant.isIncomingForward),
                 outgoing = offsetOf(legs->outgoing, quadrant.isOutgoingForward);
    if (incoming * outgoing <= 0) return nullptr;
    return incoming < 0 ? &road.left : &road.right;
}

void RvcImpIntersection::connectToEdges(const IntersectionQuadrant& quadrant, CurbReturn& curbReturn) const {
    const auto [incoming, outgoing] = edgesOf(quadrant);
    if (!incoming || !outgoing) return;
    curbReturn.incomingRoad = quadrant.legs()->incoming;
    curbReturn.outgoingRoad = quadrant.legs()->outgoing;
    curbReturn.incomingEdge = incoming->alignmentId;
    curbReturn.outgoingEdge = outgoing->alignmentId;
    curbReturn.edgeBehind = {};
    curbReturn.otherEdgesBehind.clear();
    for (const IntersectionRoad& road : roads) {
        const IntersectionRoad::OffsetLine* behind = edgeBehind(quadrant, road);
        if (behind && &road == &roads.front())
            curbReturn.edgeBehind = behind->alignmentId;
        else if (behind)
            curbReturn.otherEdgesBehind.push_back(behind->alignmentId);
    }
}

std::optional<CurbReturn> RvcDbIntersection::curbReturnOf(const IntersectionQuadrant& quadrant,
                                                          const CurbReturnForm& form) const {
    CurbReturn found;
    found.form = form;
    model().connectToEdges(quadrant, found);
    if (!found.incomingEdge.isValid() || !found.outgoingEdge.isValid()) return {};
    const auto middle = open<RvcDbAlignment>(found.incomingRoad, Access::read);
    const auto junction = middle ? middle->pointAt(model().roadAlong(found.incomingRoad)->station) : std::nullopt;
    if (!junction) return {};
    found.junction = *junction;
    return found;
}

void RvcDbIntersection::fitOffsetAlignments() {
    constexpr double margin = 0.001; // of the length of the junction
    for (const IntersectionRoad& road : getRoads()) {
        auto range = getStationRange(road.alignmentId);
        if (!range || range->length() <= corridorTolerance) continue; // there are no curb returns
        const double pad = (range->end - range->start) * margin;
        for (const IntersectionRoad::OffsetLine* edge : {&road.left, &road.right}) {
            if (edge->alignmentOrigin != OffsetLineOrigin::made) continue;
            const auto alignment = open<RvcDbAlignment>(edge->alignmentId, Access::write);
            if (!alignment || !alignment->offsetData()) continue;
            OffsetAlignmentData data = *alignment->offsetData();
            data.range.start = range->start - pad;
            data.range.end = range->end + pad;
            alignment->setOffsetData(std::move(data));
        }
    }
}

void RvcDbIntersection::reportLostCurbReturns() const {
    for (const IntersectionQuadrant& quadrant : getQuadrants()) {
        const auto alignment = open<RvcDbAlignment>(quadrant.curbReturnAlignmentId(), Access::read);
        if (!alignment || !alignment->curbReturnData()) continue;
        auto wanted = curbReturnOf(quadrant, alignment->curbReturnData()->form);
        AlignmentPath path;
        if (!wanted || wanted->lay(path) != CurbReturnFault::none)
            postEvent({RvcEvent::warning, name(), resourceText(noRoomForCurbReturn, quadrant.name)}, database());
    }
}

void RvcDbIntersection::rebaseOffsetProfiles(CxDbObjectId before, CxDbObjectId now) {
    if (before.isNull() || before == now) return;
    for (const IntersectionRoad& road : getRoads())
        for (const IntersectionRoad::OffsetLine* edge : {&road.left, &road.right}) {
            const auto profile = open<RvcDbVAlignment>(edge->profileId, Access::write);
            if (!profile || !profile->offsetData() || profile->offsetData()->parent != before) continue;
            OffsetProfileData data = *profile->offsetData();
            data.parent = now;
            profile->setOffsetData(std::move(data));
        }
}

void RvcDbIntersection::exchangeLines(std::vector<IntersectionRoad> roads,
                                      std::vector<IntersectionQuadrant> quadrants) {
    const GivenLines ofRegions(imp());
    const std::vector<IntersectionRoad> before = getRoads();
    setRoads(std::move(roads));
    setQuadrants(std::move(quadrants));
    for (const IntersectionRoad& road : before)
        if (const IntersectionRoad* now = imp().roadAlong(road.alignmentId))
            rebaseOffsetProfiles(road.profileId, now->profileId);
    connectLines();
    fitOffsetAlignments();
    connect(ofRegions);
}

void RvcDbIntersection::connect(const GivenLines& ofRegions) {
    ofRegions.replace(*this);
    provideActions();
}

/// Makes the profile of a crown that looks like that of its road.
static CxDbObjectId createCrown(const RvcDbVAlignment& road, const OffsetProfileData& data) {
    constexpr ResourceText crownOf{2097};
    return createOffsetProfile(
        {{resourceText(crownOf, road.name()), nameOf(road.layerId()), road.containerId(), road.styleId()},
         road.alignmentId(),
         data});
}

void RvcDbIntersection::provideCrowns() {
    const auto offsetOf = [](const IntersectionRoad::OffsetLine& edge) {
        const auto line = open<RvcDbAlignment>(edge.alignmentId, Access::read);
        return line && line->offsetData() ? line->offsetData()->offset : 0;
    };
    std::vector<IntersectionRoad> roads = getRoads();
    for (IntersectionRoad& road : roads) {
        const auto line = open<RvcDbAlignment>(road.alignmentId, Access::read);
        const auto profile = open<RvcDbVAlignment>(road.profileId, Access::read);
        const auto axis = line ? line->axisOfRotationAt(road.station) : std::nullopt;
        const auto crown = open<RvcDbVAlignment>(road.ownCrown, Access::write);
        if (!profile || (!crown && !(axis && axis->isEdge()))) continue;
        OffsetProfileData data{.range = {0, 0, true, true}};
        if (crown && crown->offsetData()) data = *crown->offsetData();
        data.parent = road.profileId;
        data.leftEdge = offsetOf(road.left);
        data.rightEdge = offsetOf(road.right);
        if (crown && data == crown->offsetData()) continue;
        if (crown)
            crown->setOffsetData(std::move(data));
        else if (road.ownCrown = createCrown(*profile, data); !road.ownCrown.isNull())
            rebaseOffsetProfiles(road.profileId, road.ownCrown);
    }
    setRoads(std::move(roads));
}

/// Lets the curb returns join the edges that the roads have, also those that were left free while the intersection was
/// erased, and the side roads the profiles that the main road has. The profile that was made for an edge follows that
/// of its road when the one that it followed is gone: a user may delete the profile of a crown as one too many.
void RvcDbIntersection::connectLines() {
    constexpr int32_t followsEdges = 0;
    const auto place = imp().hasJunction() ? std::optional(getLocationPoint()) : std::nullopt;
    provideCrowns();
    for (const IntersectionRoad& road : getRoads())
        for (const IntersectionRoad::OffsetLine* edge : {&road.left, &road.right}) {
            const auto profile = open<RvcDbVAlignment>(edge->profileId, Access::write);
            if (!profile || !profile->offsetData() || edge->profileOrigin != OffsetLineOrigin::made) continue;
            OffsetProfileData data = *profile->offsetData();
            if (data.parent.isAlive()) continue;
            data.parent = road.crownProfileId();
            profile->setOffsetData(std::move(data));
        }
    if (const auto lock = open<RvcDbAssocPviLocking>(findIntersectionPviLocking(objectId()), Access::write))
        lock->setProfiles(lockedProfiles(*this));
    for (const IntersectionQuadrant& quadrant : getQuadrants()) {
        const auto [incoming, outgoing] = edgesOf(quadrant);
        if (!incoming || !outgoing) continue;
        const auto line = open<RvcDbAlignment>(quadrant.curbReturnAlignmentId(), Access::write);
        if (line && line->curbReturnData()) {
            CurbReturn data = *line->curbReturnData();
            imp().connectToEdges(quadrant, data);
            if (place) data.junction = *place;
            const bool wasFree = valueOf(*line, attr::startFollows, followsEdges) != followsEdges;
            for (const uint32_t end : {attr::startFollows, attr::endFollows})
                if (wasFree) setValue(*line, end, followsEdges);
            if (wasFree || data != *line->curbReturnData()) line->setCurbReturnData(std::move(data));
        }
        const auto profile = open<RvcDbVAlignment>(quadrant.curbReturnProfileId(), Access::write);
        if (profile && profile->curbReturnData()) {
            CurbReturnProfileData data = *profile->curbReturnData();
            data.incomingProfile = incoming->profileId;
            data.outgoingProfile = outgoing->profileId;
            if (data != *profile->curbReturnData()) profile->setCurbReturnData(std::move(data));
        }
    }
}

CxGePoint3d RvcDbIntersection::getLocationPoint() const {
    if (getRoads().empty()) return {};
    const auto main = open<RvcDbAlignment>(getRoads().front().alignmentId, Access::read);
    return main ? main->pointAt(getRoads().front().station).value_or(CxGePoint3d()) : CxGePoint3d();
}

std::optional<AnchorPlacement> RvcDbIntersection::getAnchorPlacement(const RvcFeatureAnchorDefinition& anchor) const {
    if (anchor.kind != RvcFeatureAnchorDefinition::intersection && anchor.kind != 0) return {};
    if (getRoads().empty()) return {};
    const auto main = open<RvcDbAlignment>(getRoads().front().alignmentId, Access::read);
    const auto frame = main ? main->frameAt(getRoads().front().station) : std::nullopt;
    return frame ? std::optional(AnchorPlacement{frame->point}) : std::nullopt;
}
