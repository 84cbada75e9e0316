// What an intersection answers about itself, its roads, their edges and its quadrants.
#include "platform/alignments/alignment.h"
#include "platform/attributes/attribute_ids.h"
#include "platform/attributes/name_handle.h"
#include "platform/profiles/profile.h"
#include "platform/settings/name_templates.h"
#include "platform/settings/settings.h"
#include "roadway/intersection/attribute_ids.h"
#include "roadway/intersection/intersection.h"

#include <algorithm>
#include <cmath>

namespace {

template <class V> bool answer(RvcAttribute& attribute, V value) {
    return attribute.set(std::move(value)) == Crvx::eOk;
}

std::string descriptionOf(CxDbObjectId id) {
    const auto entity = open<RvcDbEntity>(id, Access::read);
    return entity ? entity->description() : "";
}

std::string stationTextOf(const RvcDbIntersection& intersection, const IntersectionRoad& road) {
    const auto alignment = open<RvcDbAlignment>(road.alignmentId, Access::read);
    const int32_t decimals = setting(intersection.database(), "RvcIntersection", attr::stationDecimals, int32_t{2});
    return alignment ? alignment->stationText(road.station, std::pow(0.1, std::max(decimals, 0))) : "";
}

/// Answers a question about one road.
bool answerOfRoad(const RvcDbIntersection& intersection, const IntersectionRoad* road, RvcAttribute& attribute) {
    if (!road) return false;
    const auto alignment = open<RvcDbAlignment>(road->alignmentId, Access::read);
    switch (attribute.id()) {
    case attr::alignmentName: return answer(attribute, nameOf(road->alignmentId));
    case attr::ixAlignmentName: return answer(attribute, nameHandle(nameOf(road->alignmentId)));
    case attr::ixAlignmentDescription: return answer(attribute, descriptionOf(road->alignmentId));
    case attr::ixProfileName: return answer(attribute, nameHandle(nameOf(road->profileId)));
    case attr::ixProfileDescription: return answer(attribute, descriptionOf(road->profileId));
    case attr::ixProfileElevation: {
        const auto profile = open<RvcDbVAlignment>(road->profileId, Access::read);
        const auto elevation = profile ? profile->elevationAt(road->station) : std::nullopt;
        return elevation && answer(attribute, *elevation);
    }
    case attr::roadProfile: return answer(attribute, road->profileId);
    case attr::rawStation: return answer(attribute, road->station);
    case attr::station: return alignment && answer(attribute, alignment->displayStation(road->station));
    case attr::startStation:
    case attr::endStation: {
        const auto range = intersection.getStationRange(road->alignmentId);
        return range && answer(attribute, attribute.id() == attr::startStation ? range->start : range->end);
    }
    case attr::stationText: return answer(attribute, stationTextOf(intersection, *road));
    default: return false;
    }
}

bool answerOfEdge(const IntersectionRoad& road, const IntersectionRoad::OffsetLine& edge, RvcAttribute& attribute) {
    const auto alignment = open<RvcDbAlignment>(edge.alignmentId, Access::read);
    const auto profile = open<RvcDbVAlignment>(edge.profileId, Access::read);
    const bool followsRoad =
        alignment && alignment->offsetData() && alignment->offsetData()->parent == road.alignmentId;
    const auto origin = [](OffsetLineOrigin stored, bool holds) {
        return static_cast<int32_t>(holds ? stored : OffsetLineOrigin::assigned);
    };
    switch (attribute.id()) {
    case attr::ixOffsetOrigin: return answer(attribute, origin(edge.alignmentOrigin, followsRoad));
    case attr::ixOffsetProfileOrigin:
        return answer(attribute, origin(edge.profileOrigin, profile && profile->offsetData() &&
                                                                profile->alignmentId() == edge.alignmentId));
    case attr::ixOffsetAlignment: return answer(attribute, alignment ? edge.alignmentId : CxDbObjectId());
    case attr::ixOffsetProfile: return answer(attribute, profile ? edge.profileId : CxDbObjectId());
    case attr::ixOffsetDistance: return followsRoad && answer(attribute, std::abs(alignment->offsetData()->offset));
    case attr::ixOffsetProfileSlope: {
        if (!profile) return false;
        RvcAttribute slope(attr::profileSlope);
        return profile->getAttribute(slope) && answer(attribute, slope.get<double>().value_or(noValue));
    }
    default: return false;
    }
}

/// Answers a question about the road beside whose edge the curb return of a quadrant begins or ends.
bool answerOfEnd(const RvcDbIntersection& intersection, const IntersectionQuadrant& quadrant, bool atStart,
                 RvcAttribute& attribute) {
    const auto legs = quadrant.legs();
    const auto edges = intersection.edgesOf(quadrant);
    const auto& edge = atStart ? edges.incoming : edges.outgoing;
    const IntersectionRoad* road =
        legs ? intersection.imp().roadAlong(atStart ? legs->incoming : legs->outgoing) : nullptr;
    if (!edge || !road || !quadrant.curbReturnAlignmentId().isValid()) return false;
    if (attribute.id() == attr::ixRoadKind) return answer(attribute, static_cast<int32_t>(road->kind));
    return answer(attribute, edge->alignmentId == road->right.alignmentId ? 2 : 1);
}

bool answerOfQuadrant(const RvcDbIntersection& intersection, const IntersectionQuadrant& quadrant, bool atStart,
                      RvcAttribute& attribute) {
    const auto legs = quadrant.legs();
    const auto profileOf = [&](CxDbObjectId leg) {
        const IntersectionRoad* road = intersection.imp().roadAlong(leg);
        return road ? road->profileId : CxDbObjectId();
    };
    switch (attribute.id()) {
    case attr::ixAngle: return answer(attribute, quadrant.angle());
    case attr::ixQuadrantName: return answer(attribute, quadrant.name);
    case attr::ixQuadrantLocation:
        return quadrant.slotIndex() && answer(attribute, static_cast<int32_t>(*quadrant.slotIndex()));
    case attr::ixRoadKind:
    case attr::side: return answerOfEnd(intersection, quadrant, atStart, attribute);
    default: break;
    }
    if (!legs) return false;
    switch (attribute.id()) {
    case attr::ixIncomingLeg: return answer(attribute, legs->incoming);
    case attr::ixOutgoingLeg: return answer(attribute, legs->outgoing);
    case attr::ixIncomingLegName: return answer(attribute, nameOf(legs->incoming));
    case attr::ixOutgoingLegName: return answer(attribute, nameOf(legs->outgoing));
    case attr::ixIncomingLegProfile: return answer(attribute, profileOf(legs->incoming));
    case attr::ixOutgoingLegProfile: return answer(attribute, profileOf(legs->outgoing));
    default: return false;
    }
}

} // namespace

bool RvcDbIntersection::getAttribute(RvcAttribute& attribute, const RvcAttributeContext& context) const {
    const auto road = [&](size_t index) { return index < getRoads().size() ? &getRoads()[index] : nullptr; };
    /// Asks the same about the main or the side road; the answer carries the attribute id of that question.
    const auto ofRoad = [&](size_t index, uint32_t id) {
        RvcAttribute asked(id);
        if (!answerOfRoad(*this, road(index), asked)) return false;
        attribute = asked;
        return true;
    };
    switch (attribute.id()) {
    case attr::ixStyle: return answer(attribute, styleId());
    case attr::ixName: return answer(attribute, name());
    case attr::ixAlignments: {
        std::vector<TesObjectReference> alignments;
        for (const IntersectionRoad& each : getRoads())
            alignments.push_back(each.alignmentId);
        return answer(attribute, std::move(alignments));
    }
    case attr::firstAlignment: return road(0) && answer(attribute, road(0)->alignmentId);
    case attr::secondAlignment: return road(1) && answer(attribute, road(1)->alignmentId);
    case attr::ixMainAlignmentName: return ofRoad(0, attr::ixAlignmentName);
    case attr::ixSideAlignmentName: return ofRoad(1, attr::ixAlignmentName);
    case attr::ixMainProfileName: return ofRoad(0, attr::ixProfileName);
    case attr::ixSideProfileName: return ofRoad(1, attr::ixProfileName);
    case attr::ixMainStation: return ofRoad(0, attr::station);
    case attr::ixSideStation: return ofRoad(1, attr::station);
    case attr::ixAppliesGradeRules: return answer(attribute, getGradeRules().apply);
    case attr::ixMaximumGrade: return answer(attribute, getGradeRules().maximumGrade);
    case attr::ixMaximumGradeChange: return answer(attribute, getGradeRules().maximumGradeChange);
    case attr::ixDistanceRuleType: return answer(attribute, getGradeRules().distanceRuleType);
    case attr::ixDistance: return answer(attribute, getGradeRules().distance);
    default: break;
    }
    if (!context.object.isNull() && answerOfRoad(*this, imp().roadAlong(context.object), attribute)) return true;
    if (context.first && context.second) {
        const IntersectionRoad* about = *context.first >= 1 ? road(static_cast<size_t>(*context.first) - 1) : nullptr;
        if (about && *context.first <= 2 && (*context.second == 1 || *context.second == 2) &&
            answerOfEdge(*about, *context.second == 1 ? about->left : about->right, attribute))
            return true;
    }
    if (context.first) {
        const auto quadrant = std::ranges::find(getQuadrants(), *context.first, &IntersectionQuadrant::number);
        if (quadrant != getQuadrants().end() && answerOfQuadrant(*this, *quadrant, context.second == 1, attribute))
            return true;
    }
    return RvcDbBridgeImpl::getAttribute(attribute, context);
}
