// The data of an intersection, and the work on it.
//
// The first road is the main one, the second the side road; no alignment is there twice. Between two neighbouring legs
// of the roads lies a quadrant, the corner that a curb return rounds off. In a corridor the intersection keeps the
// regions around the junction up to date.
#pragma once

#include "platform/base/entity.h"
#include "roadway/common/station_range.h"
#include "roadway/intersection/corridor_regions.h"

#include <optional>
#include <string>
#include <vector>

// Numbers that drawings keep

enum class IntersectionType : int32_t { trafficOnTheRight = 0, trafficOnTheLeft = 1 };
/// Whose crown goes on through the junction.
enum class CrownMode : int32_t { everyRoad = 0, mainRoad = 1 };
enum class QuadrantLayout : int32_t { unknown = -1, crossing = 1, tee = 2 };
enum class RoadKind : int32_t { main = 1, side = 2 };
/// Where an offset line of a road comes from: it was made for the intersection, or was there.
enum class OffsetLineOrigin : int32_t { made = 1, assigned = 2 };

/// Limits for the profile of the side road.
struct RvcIntersectionGradeRules {
    bool apply = true;
    double maximumGrade = 0.05, maximumGradeChange = 0.04;
    int32_t distanceRuleType = 1;
    double distance = 100;

    void fields(FieldList& file);
    bool operator==(const RvcIntersectionGradeRules&) const = default;
};

/// What all kinds of intersections have.
class RvcImpIntersectionBase : public RvcImpEnt {
public:
    CxDbObjectId styleId;
    QuadrantLayout quadrantLayout = QuadrantLayout::unknown; // as the quadrants were made

    void collectReferences(ReferenceCollector& references) const override;
    void fields(FieldList& file) override;
};

class RvcImpIntersection : public RvcImpIntersectionBase {
public:
    struct ROAD {
        /// The edge of the road on one side.
        struct OffsetLine {
            CxDbObjectId alignmentId, profileId;
            OffsetLineOrigin alignmentOrigin = OffsetLineOrigin::made, profileOrigin = OffsetLineOrigin::made;
            void fields(FieldList& file);
        };

        CxDbObjectId alignmentId;
        RoadKind kind = RoadKind::side;
        double station = 0; // of the junction
        CxDbObjectId profileId;
        OffsetLine left, right;

        void fields(FieldList& file);
    };

    /// Setters answer 16 for an object that is not there and 46 for one of another class; the old value then stays.
    class QUADRANT {
    public:
        struct Legs {
            CxDbObjectId incoming, outgoing; // the road that the curb return comes from, and the one that it runs into
        };

        int32_t number = 0;
        /// 1 north-west, 2 north-east, 3 south-west, 4 south-east; 240 more where traffic keeps to the left.
        int32_t position = -1;
        std::string name;
        bool isIncomingForward = true, isOutgoingForward = true; // the leg leaves the junction with rising stations

        /// Clockwise from the north-east, from 0.
        std::optional<uint32_t> slotIndex() const;
        CxDbObjectId curbReturnAlignmentId() const { return curbReturnAlignmentId_; }
        Crvx::ErrorStatus setCurbReturnAlignment(CxDbObjectId alignment);
        CxDbObjectId curbReturnProfileId() const { return curbReturnProfileId_; }
        Crvx::ErrorStatus setCurbReturnProfile(CxDbObjectId profile);
        /// None unless both are there.
        std::optional<Legs> legs() const;
        Crvx::ErrorStatus setLegs(const Legs& legs);
        /// Between the legs; 0 in a corner that is none.
        double angle() const { return angle_; }
        /// 3: not between 0 and pi.
        Crvx::ErrorStatus setAngle(double angle);
        /// Of the curb return. None: it has none.
        std::optional<CxDbExtents> extents() const;

        void fields(FieldList& file);

    private:
        CxDbObjectId curbReturnAlignmentId_, curbReturnProfileId_;
        Legs legs_;
        double angle_ = 0;
    };

    /// At what a subassembly aims under a logical name, as the assembly was made for the region type.
    struct TARGET_MAPPING {
        CxDbObjectId subassemblyId;
        int32_t kind = 0; // see LogicalName
        std::string logicalName;
        void fields(FieldList& file);
    };
    struct REGION_ASSEMBLY {
        RegionType type = RegionType::mainRoadTypicalSection;
        CxDbObjectId assemblyId;
        std::vector<TARGET_MAPPING> targets;
        void fields(FieldList& file);
    };

    // ---- The data
    std::vector<ROAD> roads;
    std::vector<QUADRANT> quadrants;
    CrownMode crownMode = CrownMode::mainRoad;
    RvcIntersectionGradeRules gradeRules;
    std::string text; // kept for others
    CxDbObjectId corridorId;
    RvcIxCorridorRegionData corridorRegions;
    std::vector<REGION_ASSEMBLY> regionAssemblies;
    bool updatesRegions = false; // with every change, not only when the corridor is to be rebuilt
    bool isRegionUpdateInProgress = false;
    IntersectionType type = IntersectionType::trafficOnTheRight;

    // ---- Roads, see roads.cpp
    /// Null: it is none of the roads.
    const ROAD* roadAlong(CxDbObjectId alignment) const;
    /// Those that pass through the place at which any of them cross, of several the one nearest in plan. None when an
    /// alignment is there twice.
    static std::vector<ROAD> roadsThroughCrossing(const CxDbObjectIdArray& alignments, const CxGePoint3d& nearTo);
    /// Alignments of roads have changed, and these run the other way now: what lay on their left lies on their right.
    /// Quadrants keep position and angle. 3: a road does not reach the junction any more; its station stays.
    Crvx::ErrorStatus updateFromAlignments(const CxDbObjectIdArray& reversed);

    /// The part of an alignment that lies in the junction: of a road up to the ends of its curb returns, a curb return
    /// as a whole.
    std::optional<StationSpan> getStationRange(CxDbObjectId alignment) const;

    // ---- Framework
    void fields(FieldList& file) override;
    /// Curb returns are left free when it goes.
    Crvx::ErrorStatus erased(bool erasing) override;
    void list() const override;

private:
    CxGePoint3d junctionBefore(const CxDbObjectIdArray& reversed) const;
    void turnAround(const CxDbObjectIdArray& reversed);
    Crvx::ErrorStatus updateStations(const CxGePoint3d& nearTo);
};
