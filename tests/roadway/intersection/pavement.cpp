// The pavement of junctions, once their corridor is built: whole, even, and with the sidewalks around it.
#include "platform/common/text.h"
#include "roadway/corridor/model/baseline.h"
#include "roadway/corridor/model/region.h"
#include "tests/roadway/intersection/creation_fixture.h"
#include "tests/support/road_lines.h"

namespace {

/// A piece of the surface between two neighbouring sections.
struct Strip {
    CxGePoint3d corners[4]; // in their order around it
    bool isPavement;
    CxDbExtents box = [this] {
        CxDbExtents all;
        for (const CxGePoint3d& corner : corners)
            all.addPoint(corner);
        return all;
    }();

    bool isNear(const CxGePoint3d& place) const {
        constexpr double slack = 0.01;
        return place.x > box.minPoint().x - slack && place.x < box.maxPoint().x + slack &&
               place.y > box.minPoint().y - slack && place.y < box.maxPoint().y + slack;
    }

    /// Whether a place lies on the strip, at least this far inside its edges.
    bool covers(const CxGePoint3d& place, double inside) const {
        if (!isNear(place)) return false;
        double sides[4];
        for (size_t i = 0; i < 4; ++i) {
            const CxGeVector3d along = corners[(i + 1) % 4] - corners[i], to = place - corners[i];
            const double length = std::hypot(along.x, along.y);
            sides[i] = length > 1e-9 ? (along.x * to.y - along.y * to.x) / length : NAN;
        }
        const auto allBeyond = [&](double sign) {
            return std::ranges::all_of(sides, [&](double side) { return std::isnan(side) || sign * side >= inside; });
        };
        return allBeyond(1) || allBeyond(-1);
    }
    /// The elevations of its edges where these pass a place.
    std::vector<double> elevationsBeside(const CxGePoint3d& place) const {
        constexpr double beside = 5e-4;
        std::vector<double> found;
        if (!isNear(place)) return found;
        for (size_t i = 0; i < 4; ++i) {
            const CxGePoint3d &from = corners[i], &to = corners[(i + 1) % 4];
            const double length = from.planDistanceTo(to);
            if (length < beside) continue;
            const double share =
                ((place.x - from.x) * (to.x - from.x) + (place.y - from.y) * (to.y - from.y)) / (length * length);
            const CxGePoint3d foot = from + (to - from) * std::clamp(share, 0.0, 1.0);
            if (foot.planDistanceTo(place) < beside) found.push_back(foot.z);
        }
        return found;
    }
};

struct JunctionPavement : IntersectionCreation, testing::WithParamInterface<int32_t> {
    std::vector<Strip> strips;

    JunctionPavement() {
        const auto settings = open<RvcDbSettings>(settingsId(), Access::write);
        setValue(*settings, attr::ixWidenedOffset, 6.5);
        setValue(*settings, attr::ixWidenedLength, 6.0);
        setValue(*settings, attr::ixTransitionLength, 8.0);
        for (const uint32_t length : {attr::ixChamferIncoming, attr::ixChamferOutgoing, attr::ixFilletRadius})
            setValue(*settings, length, 8.0);
    }

    /// Adds a road that runs through the origin and falls evenly.
    CxDbObjectId addEvenRoad(std::string_view name, double direction, double before, double after) {
        const CxGePoint2d start{-before * std::cos(direction), -before * std::sin(direction)};
        const AlignmentPath path{start, direction, 0, {{before + after}}};
        const auto road = drawing.add(std::make_unique<RvcDbAlignment>(path));
        road->setName(name);
        addProfile(drawing, road->objectId(), {{0, 51}, {before + after, 50}});
        return road->objectId();
    }
    void addStrips(const CorridorBaseline& baseline, const CorridorRegion& region) {
        std::map<std::pair<CxDbObjectId, uint32_t>, std::array<CxGePoint3d, 2>> before;
        for (const auto& [station, result] : region.stationData()) {
            RvcRoadwayStateData placed = result;
            placed.transformToAlignment(baseline.alignmentId, baseline.profileId, "", false, false);
            for (const auto& [subassembly, section] : placed.records())
                for (uint32_t i = 0; i < section.linkCount(); ++i) {
                    const auto& codes = section.link(i)->codes;
                    if (!codes.contains("Pave") && !codes.contains("Sidewalk")) continue;
                    const auto points = section.linkPointLocations(i);
                    auto& last = before[{subassembly.id(), i}];
                    if (station > region.stationData().begin()->first)
                        strips.push_back({{last[0], last[1], points[1], points[0]}, codes.contains("Pave")});
                    last = {points[0], points[1]};
                }
        }
    }

    /// Places all over the junction that must be paved: those along its roads, and between its curb returns and its
    /// middle.
    static std::vector<CxGePoint3d> placesIn(const RvcDbIntersection& junction) {
        constexpr double step = 1, edge = 0.02;
        std::vector<CxGePoint3d> places;
        for (const IntersectionRoad& road : junction.getRoads()) {
            const auto line = open<RvcDbAlignment>(road.alignmentId, Access::read);
            const StationSpan span = *junction.getStationRange(road.alignmentId);
            const auto offsetOf = [](const IntersectionRoad::OffsetLine& line) {
                return open<RvcDbAlignment>(line.alignmentId, Access::read)->offsetData()->offset;
            };
            const double left = offsetOf(road.left), right = offsetOf(road.right);
            for (double station = span.start + edge; station < span.end; station += step)
                for (double offset = left + edge; offset < right; offset += step)
                    places.push_back(*line->pointAt(station, offset));
        }
        const CxGePoint3d middle = junction.getLocationPoint();
        for (const IntersectionQuadrant& corner : junction.getQuadrants()) {
            const auto line = open<RvcDbAlignment>(corner.curbReturnAlignmentId(), Access::read);
            for (double station = line->startStation() + edge; station < line->endStation(); station += step) {
                const CxGePoint3d from = *line->pointAt(station);
                const double length = from.planDistanceTo(middle);
                for (double along = edge; along < length; along += step)
                    places.push_back(from + (middle - from) * (along / length));
            }
        }
        return places;
    }

    /// What is wrong with the pavement, in words; nothing when it is as it must be.
    std::string faultsOf(CxDbObjectId junctionId) {
        const auto junction = open<RvcDbIntersection>(junctionId, Access::read);
        strips.clear();
        {
            const auto corridor = open<RvcDbCorridor>(junction->corridorId(), Access::write);
            EXPECT_EQ(corridor->rebuildAll(false), Crvx::eOk);
            for (const CorridorBaseline& baseline : corridor->imp().baselines)
                for (const CorridorRegion& region : baseline.regions)
                    addStrips(baseline, region);
        }
        const auto stripsOver = [&](const CxGePoint3d& place, double inside, bool ofPavement) {
            return std::ranges::count_if(strips, [&](const Strip& strip) {
                return strip.isPavement == ofPavement && strip.covers(place, inside);
            });
        };
        const auto pavementOver = [&](const CxGePoint3d& place, double inside) {
            return stripsOver(place, inside, true);
        };
        size_t holes = 0, doubled = 0, covered = 0, crossing = 0;
        CxGePoint3d hole, twice;
        for (const CxGePoint3d& place : placesIn(*junction)) {
            if (pavementOver(place, -2e-3) == 0) {
                ++holes;
                hole = place;
            }
            if (pavementOver(place, 2e-3) > 1) {
                ++doubled;
                twice = place;
            }
        }
        double step = 0;
        CxGePoint3d stepAt;
        for (const Strip& strip : strips) {
            const CxGePoint3d middle = strip.corners[0] + (strip.corners[2] - strip.corners[0]) / 2;
            if (!strip.isPavement) crossing += stripsOver(middle, 2e-3, false) > 1;
            for (const CxGePoint3d& corner : strip.corners) {
                if (!strip.isPavement) {
                    covered += pavementOver(corner, 2e-3);
                    continue;
                }
                for (const Strip& other : strips)
                    if (other.isPavement)
                        for (const double elevation : other.elevationsBeside(corner))
                            if (std::abs(elevation - corner.z) > step) {
                                step = std::abs(elevation - corner.z);
                                stepAt = corner;
                            }
            }
        }
        std::string faults;
        if (holes) faults += formatText("%d holes, as at %.2f %.2f; ", int(holes), hole.x, hole.y);
        if (doubled) faults += formatText("%d places paved twice, as at %.2f %.2f; ", int(doubled), twice.x, twice.y);
        if (step > 1e-3) faults += formatText("a step of %.4f at %.2f %.2f; ", step, stepAt.x, stepAt.y);
        if (covered) faults += formatText("%d points of sidewalks on the pavement; ", int(covered));
        if (crossing) faults += formatText("%d places where sidewalks cross; ", int(crossing));
        return faults;
    }
};

} // namespace

TEST_P(JunctionPavement, IsWholeAndEven) {
    const CxDbObjectId main = addEvenRoad("Main", 0, 100, 100);
    setValue(*open<RvcDbSettings>(settingsId(), Access::write), attr::trafficSide, GetParam());
    RvcIntersectionAssemblySet assemblies;
    assemblies.filePath = RvcIntersectionAssemblySet::FindDefaultAssemblySetFiles().at(0);
    assemblies.loadFromXml(false);
    for (int number = 0; number < 36; ++number) {
        const double angle = std::array{50.0, 90.0, 125.0}[number % 3] * degree;
        const bool isTee = number / 3 % 2, isWidened = (number + number / 12) % 2;
        const auto crown = number / 6 % 2 ? CrownMode::everyRoad : CrownMode::mainRoad;
        const int32_t form = CurbReturnForm::chamfer + number / 12;
        SCOPED_TRACE(formatText("%s at %.0f degrees, crown mode %d, curb return %d%s", isTee ? "tee" : "crossing",
                                angle / degree, int(crown), form, isWidened ? ", widened" : ""));
        const CxDbObjectId side = addEvenRoad("Side", angle, 100, isTee ? 0 : 100);
        auto wanted = request(main, side);
        wanted.crownMode = crown;
        wanted.offsetProfiles[0].right.slope = -0.035; // and -0.02 on the left
        wanted.assemblySet = assemblies;
        for (auto& curbReturn : wanted.curbReturns) {
            curbReturn.form.type = form;
            curbReturn.form.incoming.widening = curbReturn.form.outgoing.widening = isWidened;
        }
        ASSERT_EQ(create(wanted), Crvx::eOk) << eventLog().back().message;
        EXPECT_EQ(faultsOf(intersectionId()), "");
        open<RvcDbAlignment>(side, Access::write)->erase();
        open<RvcDbCorridor>(wanted.corridorId, Access::write)->erase();
    }
}

INSTANTIATE_TEST_SUITE_P(WithTraffic, JunctionPavement, testing::Values(0, 1),
                         [](const auto& side) { return side.param ? "OnTheLeft" : "OnTheRight"; });
