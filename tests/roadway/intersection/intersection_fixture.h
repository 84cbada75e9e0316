// A corridor whose second region belongs to a junction, where a side road crosses at station 40.
#pragma once

#include "roadway/intersection/intersection.h"
#include "tests/roadway/corridor/model/corridor_fixture.h"

struct IntersectionTest : CorridorTest {

    const CxDbObjectId side = addLine({{40, -50}, {40, 50}});
    const CxDbObjectId curbReturn = addLine({{60, 0}, {40, 15}});
    const CxDbObjectId junctionId =
        drawing
            .add(std::make_unique<RvcDbIntersection>(IntersectionType::trafficOnTheLeft,
                                                     CxDbObjectIdArray{road.alignment, side}, CxGePoint3d()))
            ->objectId();
    Opened<RvcDbIntersection> junction = open<RvcDbIntersection>(junctionId, Access::write);

    IntersectionTest() {
        addBaseline({{0, 30}, {30, 50}, {50, 200}});
        IntersectionQuadrant corner;
        corner.number = 1;
        corner.position = 242;
        corner.name = "NE";
        corner.isOutgoingForward = false;
        corner.setLegs({road.alignment, side});
        corner.setCurbReturnAlignment(curbReturn);
        corner.setCurbReturnProfile(road.profile);
        corner.setAngle(1.5);
        junction->setQuadrants({corner});
        junction->imp().corridorId = id;
        junction->imp().corridorRegions.baselines = {{.regions = {{.type = RegionType::throughRoad,
                                                                   .guid = *corridor->getRegionGuid(0, 1),
                                                                   .addedStations = {35}}},
                                                      .guid = *corridor->getBaselineGuid(0),
                                                      .alignmentId = road.alignment}};
    }

    CxDbObjectId addLine(const std::vector<PlanVertex>& corners) {
        return drawing.add(std::make_unique<RvcDbAlignment>(AlignmentPath::through(corners)))->objectId();
    }
};
