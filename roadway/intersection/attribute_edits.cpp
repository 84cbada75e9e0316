// What a user changes in the properties of an intersection.
#include "platform/alignments/alignment.h"
#include "platform/attributes/attribute_ids.h"
#include "platform/profiles/profile.h"
#include "platform/settings/settings.h"
#include "roadway/intersection/attribute_ids.h"
#include "roadway/intersection/creation.h"
#include "roadway/intersection/upkeep.h"

#include <algorithm>
#include <cmath>

namespace {

/// The rules with the value of an attribute put in; none when the attribute is none of the rules.
std::optional<RvcIntersectionGradeRules> changedRules(RvcIntersectionGradeRules rules, const RvcAttribute& attribute) {
    // Assigns the attribute's value to a field when the attribute yields one of exactly the
    // field's type, and tells whether it did. The type comes from the field itself, so a rule
    // whose type changes needs no change here.
    const auto take = [&](auto& field) {
        const auto value = attribute.get<std::remove_reference_t<decltype(field)>>();
        if (value) field = *value;
        return value.has_value();
    };
    // `rules` is a copy, handed back only after a value went into it. An attribute with one of
    // these ids but no fitting value ends as none, just like a foreign id, and setAttribute then
    // goes on to its other cases.
    switch (attribute.id()) {
    case attr::ixAppliesGradeRules: return take(rules.apply) ? std::optional(rules) : std::nullopt;
    case attr::ixMaximumGrade: return take(rules.maximumGrade) ? std::optional(rules) : std::nullopt;
    case attr::ixMaximumGradeChange: return take(rules.maximumGradeChange) ? std::optional(rules) : std::nullopt;
    case attr::ixDistanceRuleType: return take(rules.distanceRuleType) ? std::optional(rules) : std::nullopt;
    case attr::ixDistance: return take(rules.distance) ? std::optional(rules) : std::nullopt;
    default: return {};
    }
}

/// The profile that follows the road along an edge, else the first one that follows no surface.
CxDbObjectId profileAlong(CxDbObjectId edge) {
    // Holds the fallback while the search goes on. It stays null when the edge has no designed
    // profile either, so callers must test the result.
    CxDbObjectId other;
    for (const CxDbObjectId id : profilesOf(edge)) {
        const auto profile = open<RvcDbVAlignment>(id, Access::read);
        // Returns at once, because a profile with offset data outranks a designed one even when
        // the designed one came earlier in the list.
        if (profile->offsetData()) return id;
        if (other.isNull() && profile->kind() == RvcDbVAlignment::designed) other = id;
    }
    return other;
}

/// The edge that lies nearest to a road on one side, of those that pass the junction at a station.
CxDbObjectId nearestEdge(const RvcDbAlignment& road, double station, int side) {
    CxDbObjectId nearest;
    // Has no meaning until `nearest` is set, which is why the test below asks for a null `nearest`
    // before it compares with `best`.
    double best = 0;
    for (const CxDbObjectId id : road.offsetAlignments()) {
        // The data is copied, since the temporary that holds the alignment open is gone at the end
        // of this statement.
        const OffsetAlignmentData data = *open<RvcDbAlignment>(id, Access::read)->offsetData();
        // Offsets are negative on the left and positive on the right, so the product is positive
        // on the side that is asked for. With side -1 an offset of -3.5 gives 3.5 and is a
        // candidate; an offset of 3.5 gives -3.5 and is dropped below, as is a line that lies on
        // the road itself. Of two edges equally far away the first stays.
        const double offset = data.offset * side;
        if (!data.range.covers(station) || offset <= CxGeContext::gTol.equalPoint ||
            (!nearest.isNull() && offset >= best))
            continue;
        nearest = id;
        best = offset;
    }
    return nearest;
}

/// Changes one edge of one road of an intersection that is open for write.
class EdgeEdit {
public:
    // Works on its own copy of the roads; `road_` and `edge_` refer into that copy. The
    // intersection learns of a change only through store(). The caller must have checked that
    // there are two roads and that `road` is 0 or 1.
    EdgeEdit(RvcDbIntersection& intersection, size_t road, int side)
        : intersection_(intersection),
          roads_(intersection.getRoads()),
          road_(roads_[road]),
          edge_(side < 0 ? road_.left : road_.right),
          index_(road),
          side_(side) {}

    // The origin, alignment and profile cases change the record of the edge and end in store().
    // Distance and slope belong to the offset line itself, so they are written to that object and
    // the record stays as it is.
    bool apply(const RvcAttribute& attribute) {
        switch (attribute.id()) {
        case attr::ixOffsetOrigin: return setOrigin(attribute, edge_.alignmentOrigin, [&] { return makeAlignment(); });
        case attr::ixOffsetProfileOrigin:
            return setOrigin(attribute, edge_.profileOrigin, [&] { return makeProfile(); });
        case attr::ixOffsetAlignment: return setAlignment(attribute.get<CxDbObjectId>().value_or(CxDbObjectId()));
        case attr::ixOffsetProfile: return setProfile(attribute.get<CxDbObjectId>().value_or(CxDbObjectId()));
        case attr::ixOffsetDistance: return setDistance(attribute.get<double>());
        case attr::ixOffsetProfileSlope: return setSlope(attribute.get<double>());
        default: return false;
        }
    }

private:
    using Request = RvcIntersectionCreationData;

    // Hands back the whole copy of the roads together with the quadrants as they are now, since
    // exchangeLines takes both. It returns true so that setters can end with it.
    bool store() {
        intersection_.exchangeLines(roads_, intersection_.getQuadrants());
        return true;
    }

    // Sets whether an edge line counts as made or assigned. A switch to made first runs `make`,
    // which finds or creates the line; a switch to assigned keeps the present line and changes
    // just the mark. `stored` must refer into `edge_`, or store() would not carry it.
    template <class Make> bool setOrigin(const RvcAttribute& attribute, OffsetLineOrigin& stored, Make&& make) {
        const auto wanted = static_cast<OffsetLineOrigin>(attribute.get<int32_t>().value_or(0));
        if (wanted != OffsetLineOrigin::made && wanted != OffsetLineOrigin::assigned) return false;
        RvcAttribute now(attribute.id());
        // Asks the intersection for the value it reports, with the numbers that setAttribute
        // takes: index 0 and side -1 become 1 and 1, index 1 and side 1 become 2 and 2. When
        // nothing would change, no line is made.
        intersection_.getAttribute(now, {.first = index_ + 1, .second = side_ < 0 ? 1 : 2});
        if (now.get<int32_t>() == static_cast<int32_t>(wanted)) return true;
        // Comes before the mark is set, so that a failure leaves the record in the intersection
        // untouched.
        if (wanted == OffsetLineOrigin::made && !make()) return false;
        stored = wanted;
        return store();
    }

    // The roads go in by the order of the intersection, so that `index_` picks the same road in
    // the request. It needs both roads to be there.
    Request proposal() const { return Request::ofDrawing({roads_[0].alignmentId, roads_[1].alignmentId}, {}); }
    Opened<RvcDbSettings> settings() const {
        return open<RvcDbSettings>(commandSettings(intersection_.database(), createIntersectionSettings), Access::read);
    }

    // Takes the nearest offset line that the road already has on this side at the junction, and
    // creates one from the proposed values only when there is none.
    bool makeAlignment() {
        const auto alignment = open<RvcDbAlignment>(road_.alignmentId, Access::read);
        CxDbObjectId id = alignment ? nearestEdge(*alignment, road_.station, side_) : CxDbObjectId();
        if (id.isNull()) {
            const Request request = proposal();
            const Request::ROAD& wanted = request.roads[index_];
            id = RvcIntersectionCreator::createOffsetAlignment(*settings(), intersection_, road_,
                                                               side_ < 0 ? wanted.left : wanted.right, side_,
                                                               request.offsetsWholeLength);
            if (id.isNull()) return false;
        }
        // Must be set before makeProfile() runs below, which looks for profiles of
        // `edge_.alignmentId`. An edge without a profile that can be opened gets none here.
        edge_.alignmentId = id;
        // The profile of the line that was the edge before does not fit this one.
        if (const auto profile = open<RvcDbVAlignment>(edge_.profileId, Access::read);
            profile && profile->alignmentId() != id && makeProfile())
            edge_.profileOrigin = OffsetLineOrigin::made;
        return true;
    }

    // Sets the profile but not its origin, which is left to the callers.
    bool makeProfile() {
        CxDbObjectId id = profileAlong(edge_.alignmentId);
        // Here a designed profile, which profileAlong gives as second choice, is not enough:
        // without offset data a new profile is created.
        if (const auto known = open<RvcDbVAlignment>(id, Access::read); !known || !known->offsetData()) {
            const Request request = proposal();
            const Request::OFFSET_PROFILE& wanted = request.offsetProfiles[index_];
            id = RvcIntersectionCreator::createOffsetProfile(*settings(), intersection_, road_, edge_.alignmentId,
                                                             side_ < 0 ? wanted.left : wanted.right);
        }
        if (id.isNull()) return false;
        edge_.profileId = id;
        return true;
    }

    bool setAlignment(CxDbObjectId id) {
        if (!open<RvcDbAlignment>(id, Access::read) || id == road_.alignmentId) return false;
        // Choosing the present line again is no change, so a line that was made is not marked as
        // assigned.
        if (id == edge_.alignmentId) return true;
        edge_.alignmentId = id;
        edge_.alignmentOrigin = OffsetLineOrigin::assigned; // the junction must not cut it to its own length
        // A junction that was made without profiles gets none with an edge.
        if (const CxDbObjectId profile = profileAlong(id); !edge_.profileId.isNull() && !profile.isNull()) {
            // May be a designed profile as well as one that follows the road; either way it was
            // found and not made, hence the mark.
            edge_.profileId = profile;
            edge_.profileOrigin = OffsetLineOrigin::assigned;
        }
        return store();
    }

    bool setProfile(CxDbObjectId id) {
        const auto profile = open<RvcDbVAlignment>(id, Access::read);
        // The profile has to belong to the line that is the edge now, so after a change of both,
        // the alignment must be set first.
        if (!profile || id == road_.profileId || profile->alignmentId() != edge_.alignmentId) return false;
        if (id == edge_.profileId) return true;
        edge_.profileId = id;
        return store();
    }

    bool setDistance(std::optional<double> distance) {
        const auto alignment = open<RvcDbAlignment>(edge_.alignmentId, Access::write);
        if (!distance || !alignment || !alignment->offsetData()) return false;
        // setOffsetData takes the data as a whole, so the copy carries the parent and the range
        // along unchanged.
        OffsetAlignmentData data = *alignment->offsetData();
        if (data.parent != road_.alignmentId) return false; // it is the edge of another road
        // The side decides the sign: on the left both 3.5 and -3.5 become -3.5, so an edge cannot
        // cross to the other side of its road.
        data.offset = side_ * std::abs(*distance);
        return alignment->setOffsetData(std::move(data)) == Crvx::eOk;
    }

    bool setSlope(std::optional<double> slope) {
        const auto profile = open<RvcDbVAlignment>(edge_.profileId, Access::write);
        if (!slope || !profile || !profile->offsetData()) return false;
        OffsetProfileData data = *profile->offsetData();
        // Unlike the distance, the slope keeps the sign it was given with.
        data.slope = *slope;
        return profile->setOffsetData(std::move(data)) == Crvx::eOk;
    }

    RvcDbIntersection& intersection_;
    // Must stay declared before `road_` and `edge_`, as members are initialized in that order and
    // these two refer into it. Growing or replacing the vector would leave them dangling.
    std::vector<IntersectionRoad> roads_;
    IntersectionRoad& road_;
    IntersectionRoad::OffsetLine& edge_;
    size_t index_;
    int side_; // -1 left, 1 right
};

} // namespace

bool RvcDbIntersection::setAttribute(const RvcAttribute& attribute, const RvcAttributeContext& context) {
    // Grade rules are tried first and return before followRoads() is called.
    if (const auto rules = changedRules(getGradeRules(), attribute)) {
        setGradeRules(*rules);
        return true;
    }
    // Has to come before the cases below copy the roads or quadrants. They write their copies back
    // whole, so a copy taken earlier would overwrite whatever this call changes in them.
    followRoads();
    switch (attribute.id()) {
    case attr::ixStyle: return setStyleId(attribute.get<CxDbObjectId>().value_or(CxDbObjectId())) == Crvx::eOk;
    case attr::ixQuadrantName: {
        std::vector<IntersectionQuadrant> quadrants = getQuadrants();
        // The quadrant is found by its number, not by its place in the list.
        const auto named = std::ranges::find(quadrants, context.first.value_or(-1), &IntersectionQuadrant::number);
        const auto name = attribute.get<std::string>();
        if (named == quadrants.end() || !name) return false;
        named->name = *name;
        setQuadrants(std::move(quadrants));
        return true;
    }
    case attr::roadProfile: {
        std::vector<IntersectionRoad> roads = getRoads();
        const auto road = std::ranges::find(roads, context.object, &IntersectionRoad::alignmentId);
        const auto profile =
            open<RvcDbVAlignment>(attribute.get<CxDbObjectId>().value_or(CxDbObjectId()), Access::read);
        if (road == roads.end() || !profile || profile->alignmentId() != road->alignmentId) return false;
        // Must be read before the next line overwrites the id.
        const bool isFirst = !road->profileId.isAlive(); // later, what is missing is what users do without
        road->profileId = profile->objectId();
        // Stored first, because makeMissingProfiles works from the intersection and has to find
        // the new profile there.
        exchangeLines(std::move(roads), getQuadrants());
        if (isFirst) makeMissingProfiles(*this);
        return true;
    }
    case attr::ixOffsetOrigin:
    case attr::ixOffsetAlignment:
    case attr::ixOffsetDistance:
    case attr::ixOffsetProfileOrigin:
    case attr::ixOffsetProfile:
    case attr::ixOffsetProfileSlope: {
        // The context counts from 1, and a missing number becomes 0, which the next line rejects.
        // Road 2 with side 1 turns into index 1 and side -1, the left edge of the second road.
        const auto road = context.first.value_or(0), side = context.second.value_or(0);
        if (road < 1 || road > 2 || side < 1 || side > 2 || getRoads().size() < 2) return false;
        return EdgeEdit(*this, static_cast<size_t>(road) - 1, side == 1 ? -1 : 1).apply(attribute);
    }
    default: return RvcDbBridgeImpl::setAttribute(attribute, context);
    }
}
