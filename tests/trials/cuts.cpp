/*
 * Cuts a random road with a line at a station that was built, and checks the section found there
 * against the built cross-section. The station is drawn from the results of one region, and the
 * least and greatest offset and elevation must agree within 0.001. An empty text means that they
 * do, and another text says what went wrong.
 */
#include "platform/common/text.h"
#include "platform/profiles/profile.h"
#include "roadway/corridor/model/baseline.h"
#include "roadway/corridor/model/corridor.h"
#include "roadway/sectioncorridor/section_corridor.h"
#include "tests/trials/random_road.h"
#include "tests/trials/trials.h"

std::string playCuts(Choices& choices) {
    CxDbDatabase drawing;
    const WorkingDatabase working(&drawing);
    const RandomRoad road(drawing, choices);
    const auto corridor = open<RvcDbCorridor>(road.corridor, Access::read);
    const RegionList& regions = corridor->imp().baselines[0].regions;
    const auto& results = regions[choices.below(regions.size())].stationData();
    if (results.empty()) return "A region was not built.";
    const double station = std::next(results.begin(), choices.below(results.size()))->first;
    choices.tell(formatText("A line across station %.6f", station));

    // Where two regions meet the line shows the earlier one.
    const auto isThere = [&](const CorridorRegion& region) { return region.stationData().contains(station); };
    RvcRoadwayStateData built = std::ranges::find_if(regions, isThere)->stationData().find(station)->second;
    built.transformAllSubassemblies();
    const CxDbExtents extents = built.getExtents();
    const double level = *open<RvcDbVAlignment>(road.road.profile, Access::read)->elevationAt(station);
    const auto section = open<RvcDbSectionCorridor>(road.cut(station), Access::read);
    const auto offsets = section->offsetRange(), elevations = section->elevationRange();
    if (!offsets || !elevations) return "The line cuts nothing.";
    // In the built extents y is the offset and z counts from the profile: at level 100 a section
    // elevation of 102.5 matches a z of 2.5.
    const double differences[]{offsets->first - extents.minPoint().y, offsets->second - extents.maxPoint().y,
                               elevations->first - level - extents.minPoint().z,
                               elevations->second - level - extents.maxPoint().z};
    // The negated comparison also catches a NaN.
    for (const double difference : differences)
        if (!(std::abs(difference) < 0.001)) return formatText("It is %.6f off what was built there.", difference);
    return {};
}
