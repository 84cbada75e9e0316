// Junctions of all forms, edited between rebuilds: every place of their roads is paved once, without a step.
#include "sample/junctions.h"

#include "platform/alignments/alignment.h"
#include "platform/attributes/attribute_ids.h"
#include "platform/common/text.h"
#include "platform/framework/relations.h"
#include "platform/host/db/clone.h"
#include "platform/host/db/database.h"
#include "platform/host/db/undo.h"
#include "platform/profiles/profile.h"
#include "platform/services/event_log.h"
#include "platform/settings/name_templates.h"
#include "platform/settings/settings.h"
#include "platform/settings/units.h"
#include "platform/surfaces/surface_entity.h"
#include "roadway/assembly/assembly.h"
#include "roadway/corridor/editing/region_split.h"
#include "roadway/corridor/model/baseline.h"
#include "roadway/corridor/model/corridor.h"
#include "roadway/corridor/model/region.h"
#include "roadway/intersection/attribute_ids.h"
#include "roadway/intersection/creation.h"
#include "roadway/intersection/quadrants.h"
#include "roadway/intersection/upkeep.h"
#include "roadway/subassembly/subassembly.h"
#include "tests/support/pavement.h"
#include "tests/trials/random_road.h"
#include "tests/trials/trials.h"

#include <array>
#include <cmath>
#include <numbers>
#include <optional>

namespace {

// Angles are given in degrees and multiplied by the first constant, so 90 becomes half of pi. The
// second one is the length in metres of a road on one side of the junction.
constexpr double degree = std::numbers::pi / 180, reach = 150;
// These names also serve as prefixes: the corridors of the roads and the level of a ground are
// recognized by how a name begins, so one with something added to it still counts.
constexpr std::string_view lowGround = "Low ground", highGround = "High ground", roadCorridor = "Roads";

/// The assemblies that come with the product for junctions with traffic on a side.
RvcIntersectionAssemblySet assembliesFor(IntersectionType traffic) {
    RvcIntersectionAssemblySet assemblies;
    // The default files are searched for the one whose name belongs to this side of traffic, and
    // its path is set before the set is loaded from it.
    for (const RvcFilename& file : RvcIntersectionAssemblySet::FindDefaultAssemblySetFiles())
        if (file.name() == RvcIntersectionAssemblySet::stockFileFor(traffic)) assemblies.filePath = file;
    assemblies.loadFromXml(false);
    return assemblies;
}

// A drawing with two or three roads that meet, the junction made of them and the random edits done
// to it. The constructor draws the roads, make() adds the junction, buildRoads() may follow, then
// come calls of edit() and at last faults(). roads_, junction_ and wanted_ must name objects of
// the same drawing, so whatever replaces the drawing or its objects goes through goOnWith().
class RandomJunction {
public:
    explicit RandomJunction(Choices& choices) : choices_(choices) {
        if (choices_.oneIn(5)) {
            choices_.tell("The drawing is in feet");
            // The unit and the site are settled before anything is drawn, because roads, grounds
            // and widths are computed in metres and multiplied by metre_.
            metre_ = convertUnits(1, unit::metre, unit::foot);
            setLinearUnit(*file_, unit::foot);
        }
        if (choices_.oneIn(2)) {
            choices_.tell("The roads lie far from the origin");
            site_ = {siteOfRoads.x, siteOfRoads.y};
        }
        // The order is fixed: the grounds and the roads must be there before chooseForm(), which
        // picks one of the grounds and takes the roads over into wanted_.
        addRoads();
        addGrounds();
        chooseForm();
        leanRoads();
    }

    /// Makes the junction. False: the user was told why there is none.
    bool make() {
        const CommandScope command(*file_, "MAKE");
        const auto settings =
            open<RvcDbSettings>(commandSettings(file_.get(), createIntersectionSettings), Access::read);
        wanted_.assemblySet = stockJunctionAssemblies();
        // createIntersection() gives a true value when it fails. The last event then holds the
        // reason, which goes into the story of the trial. After a success the last junction in the
        // list is taken for the new one.
        if (RvcIntersectionCreator::createIntersection(wanted_, *settings, file_.get())) {
            choices_.tell(eventLog(file_.get()).back().message);
            return false;
        }
        junction_ = RvcDbIntersection::getIntersectionIds(file_.get()).back();
        return true;
    }

    /// Builds the roads up to the junction in a corridor of their own, as users do.
    void buildRoads() {
        choices_.tell("The roads are built up to the junction");
        areRoadsBuilt_ = true;
        areEndsTyped_ = choices_.oneIn(2);
        if (areEndsTyped_) choices_.tell("with two decimals, as stations are shown");
        // Rounding moves an end by up to 0.005: 123.456 is entered as 123.46. gapsBesideJunction()
        // allows for that with a wider tolerance when areEndsTyped_ is set.
        const auto entered = [&](double station) { return areEndsTyped_ ? std::round(station * 100) / 100 : station; };
        const bool areParted = choices_.oneIn(3);
        if (areParted) choices_.tell("before it by one corridor, behind it by another one");
        const CommandScope command(*file_, "BUILD");
        CxDbObjectIdArray corridors;
        // One corridor is made, or two when the roads are parted. They are given the same name,
        // and front() and back() are the same corridor when there is just one.
        while (corridors.size() < (areParted ? 2 : 1)) {
            corridors.push_back(file_->add(std::make_unique<RvcDbCorridor>())->objectId());
            open<RvcDbCorridor>(corridors.back(), Access::write)->setName(roadCorridor);
        }
        const CxDbObjectId street = RvcDbAssembly::FindAssemblyByName("Street", file_.get());
        for (const IntersectionRoad& road : junction(Access::read)->getRoads()) {
            const auto& there = junction(Access::read)->imp();
            // A road that ends at the junction is measured by its whole range in there, a road
            // that passes through by the range of its curb returns.
            const StationSpan inside = road.endsAtJunction() ? *there.getStationRange(road.alignmentId)
                                                             : *there.rangeOfCurbReturns(road.alignmentId);
            const auto line = open<RvcDbAlignment>(road.alignmentId, Access::read);
            // Two stretches remain of a road: from its start to the junction and from there to its
            // end. A stretch no longer than 1 gets no region, which also leaves out the missing
            // side of a road that ends at the junction.
            for (const StationSpan& span :
                 {StationSpan{line->startStation(), entered(inside.start)}, {entered(inside.end), line->endStation()}})
                if (span.end > span.start + 1) {
                    const bool isBefore = span.start == line->startStation();
                    const auto corridor =
                        open<RvcDbCorridor>(isBefore ? corridors.front() : corridors.back(), Access::write);
                    // A road that passes through gets one baseline with two regions if both
                    // stretches lie in the same corridor, because the second call finds the
                    // baseline made by the first.
                    const uint32_t b = provideBaseline(*corridor, road);
                    const uint32_t r =
                        corridor->insertRegionWithRange(b, street, RvcRegionFrequency::ofDrawing(file_.get()), span);
                    aimAtEdges(*corridor, b, r, road);
                }
        }
    }

    /// Changes something, each time as a command.
    void edit() {
        using Edit = void (RandomJunction::*)();
        constexpr std::array<Edit, 20> edits{&RandomJunction::rebuild,         &RandomJunction::moveRoad,
                                             &RandomJunction::lengthenRoad,    &RandomJunction::reverse,
                                             &RandomJunction::turnRoad,        &RandomJunction::changeCrown,
                                             &RandomJunction::assign,          &RandomJunction::widen,
                                             &RandomJunction::changeCorner,    &RandomJunction::undo,
                                             &RandomJunction::makeAgain,       &RandomJunction::eraseForAWhile,
                                             &RandomJunction::reopen,          &RandomJunction::editProfile,
                                             &RandomJunction::changeTraffic,   &RandomJunction::changeSide,
                                             &RandomJunction::repair,          &RandomJunction::splitRegion,
                                             &RandomJunction::freezeForAWhile, &RandomJunction::goOnWithCopy};
        const Edit chosen = choices_.oneOf(edits);
        // The log is emptied so that what it holds later comes from this edit. faults() and
        // moveThree() draw conclusions from it.
        eventLog(file_.get()).clear();
        // After makeAgain() has failed there is no junction left, and the remaining edits pass
        // without effect.
        if (junction_.isAlive()) (this->*chosen)();
    }

    std::string faults() {
        // What was noticed during an edit comes first, since later edits may have covered its
        // traces.
        if (!silence_.empty()) return silence_;
        // Roads that have parted, or that ask for another layout of corners, give nothing to
        // compare the pavement with. That is no fault.
        if (!isThere()) return "";
        freeze(false); // undo may have frozen it again
        const auto corridor =
            open<RvcDbCorridor>(open<RvcDbIntersection>(junction_, Access::read)->corridorId(), Access::write);
        if (!corridor) return "The corridor is gone.";
        corridor->rebuildAll(false);
        // An empty description means that no ground was chosen, and slopes then have nothing to
        // aim at. Messages from cross-sections, which begin with a bracket, count as faults only
        // when there is a ground. The rest are told but don't fail the trial.
        const bool hasGround = !junction(Access::read)->description().empty();
        for (const RvcEvent& event : eventLog(file_.get())) {
            if (event.message.starts_with("[") && hasGround) return event.message; // from a cross-section
            if (!event.message.starts_with("[")) choices_.tell("  > " + event.message);
        }
        if (!haveCornersRoom(*junction(Access::read))) return "";
        // Pavement goes straight from one section to the next: beside the bend of a road, and in corners a little
        // beside the lines at which their sections end.
        const double slack = (areBent_ ? 0.05 : 0.01) * metre_;
        // The checks return their findings as text, and the findings are joined. An empty result
        // means that none of them found a fault.
        return Pavement(*corridor, slack).faultsOf(*junction(Access::read)) + slopesBesideGround(*corridor) +
               gapsBesideJunction() + stepsBesideJunction(*corridor);
    }

private:
    /// The baseline of a corridor along a road. Makes it when there is none.
    static uint32_t provideBaseline(RvcDbCorridor& corridor, const IntersectionRoad& road) {
        for (uint32_t b = 0; b < corridor.baselineCount(); ++b)
            if (corridor.baselineAlignmentId(b) == road.alignmentId) return b;
        const uint32_t b = corridor.addBaseline(road.alignmentId);
        corridor.setBaselineProfile(b, road.profileId);
        return b;
    }
    /// Lets the lanes of a region be as wide as those of the junction.
    static void aimAtEdges(RvcDbCorridor& corridor, uint32_t b, uint32_t r, const IntersectionRoad& road) {
        // A lane is recognized by the beginning of its name. It is given the edges on both sides
        // of the road as targets, whichever side it lies on itself.
        for (const CxDbObjectId id : corridor.imp().baselines[b].regions[r].assemblyData.getSubassemblyIds())
            if (open<RvcDbSubassembly>(id, Access::read)->subassemblyName().starts_with("Lane"))
                corridor.setRegionTarget({b, r, id, ParamKind::offsetTargets}, "Lane Edge",
                                         {road.left.alignmentId, road.right.alignmentId});
    }
    /// Whether there is a junction. Not so when its roads have parted, or make another kind of junction: then it waits.
    bool isThere() const {
        // The layout of corners is computed from the roads as they lie now and compared with the
        // one stored in the junction. An erased junction doesn't open, so the first test guards
        // the others.
        const auto junction = open<RvcDbIntersection>(junction_, Access::read);
        return junction && junction->imp().hasJunction() &&
               buildQuadrants(junction->getIntersectionType(), junction->getRoads())
                   .isLike(junction->getQuadrantLayoutCode(), junction->getQuadrants());
    }

    /// Says where the roads that were built up to the junction do not reach it, or lie over it.
    std::string gapsBesideJunction() {
        std::string gaps;
        for (const CxDbObjectId id : objectsOf<RvcDbCorridor>(file_.get())) {
            const auto corridor = open<RvcDbCorridor>(id, Access::read);
            if (!corridor->name().starts_with(roadCorridor)) continue;
            for (const CorridorBaseline& baseline : corridor->imp().baselines) {
                if (!junction(Access::read)->imp().roadAlong(baseline.alignmentId)) continue; // made again without it
                // Gaps are measured from the range of the curb returns as it is now, not as it was
                // when the roads were built. A junction that has moved since must therefore have
                // pulled the regions along.
                const StationSpan inside = *junction(Access::read)->imp().rangeOfCurbReturns(baseline.alignmentId);
                std::optional<double> before, behind; // the least gaps: the junction may have passed a region
                for (uint32_t r = 0; r < baseline.regions.size(); ++r) {
                    const StationSpan span = baseline.regionSpan(r);
                    // A region that lies wholly inside the junction cannot make room. The user is told to delete it.
                    if (span.start >= inside.start && span.end <= inside.end) continue;
                    // Comparing the sums compares the middles. For a junction from 140 to 160, a
                    // region from 0 to 139 has the sum 139 against 300 and lies before it, with a
                    // gap of 140 - 139 = 1. A region that reaches into the junction has a negative
                    // gap.
                    const bool isBefore = span.start + span.end < inside.start + inside.end;
                    const double gap = isBefore ? inside.start - span.end : span.start - inside.end;
                    std::optional<double>& least = isBefore ? before : behind;
                    // The first region on a side is compared with itself, later ones with the
                    // least so far. An overlap is less than any distance, so it can't be hidden by
                    // a region farther away.
                    least = std::min(gap, least.value_or(gap));
                }
                // A side without a region counts as 0, for a road may end at the junction. The
                // tolerance for typed ends is just above 0.005, the most that rounding to two
                // decimals can add.
                for (const double gap : {before.value_or(0), behind.value_or(0)})
                    if (std::abs(gap) > (areEndsTyped_ ? 0.0051 : 0.001))
                        gaps +=
                            formatText("a gap of %.3f beside the junction on %s; ", gap, nameOf(baseline.alignmentId));
            }
        }
        return gaps;
    }

    struct Lanes {
        std::optional<double> crown; // its elevation
        CxGePoint3dArray edges;
    };
    /// The lanes in a section of a region; none where it has no section.
    static Lanes lanesAt(const CorridorBaseline& baseline, const CorridorRegion& region, double station) {
        Lanes lanes;
        const RvcRoadwayStateData* result = region.dataAtStation(station);
        if (!result) return lanes;
        // The result is copied because transformToAlignment() changes it in place, and what is
        // stored in the region has to stay as it is.
        RvcRoadwayStateData placed = *result;
        placed.transformToAlignment(baseline.alignmentId, baseline.profileId, "", false, false);
        for (const auto& [subassembly, section] : placed.records())
            for (const auto& point : section.points()) {
                // Points are picked by their codes: one crown, for which the last point found
                // counts, and as many edges as the section has. Without a crown
                // stepsBesideJunction() has nothing to compare.
                if (point.codes.contains("Crown")) lanes.crown = point.z;
                if (point.codes.contains("ETW")) lanes.edges.push_back({point.x, point.y, point.z});
            }
        return lanes;
    }
    /// Says where a road that was built up to the junction lies higher or lower than that. A road of another width may:
    /// its lanes aim at edges that were made anew since.
    std::string stepsBesideJunction(const RvcDbCorridor& junctions) {
        std::string steps;
        const auto compare = [&](const CorridorBaseline& road, const CorridorRegion& region,
                                 const CorridorBaseline& inside, double station) {
            const IntersectionRoad& now = *junction(Access::read)->imp().roadAlong(road.alignmentId);
            // An edge point counts when it is within 1 mm of the left or the right edge of the
            // road as it is now. An edge whose alignment doesn't open matches nothing.
            const auto liesOnEdge = [&](const CxGePoint3d& place) {
                return std::ranges::any_of(std::array{now.left, now.right}, [&](const auto& edge) {
                    const auto line = open<RvcDbAlignment>(edge.alignmentId, Access::read);
                    return line && std::abs(line->stationOffsetOf(place)->offset) < 0.001 * metre_;
                });
            };
            const Lanes here = lanesAt(road, region, station);
            // A section is left out when one of its edge points lies elsewhere. One without edge
            // points passes this test, and its crown is compared.
            if (!here.crown || !std::ranges::all_of(here.edges, liesOnEdge)) return;
            // The station is looked up in the regions of the junction one after another. Those
            // without a section there yield no crown and are passed over, as usually happens at
            // the far end of a road.
            for (const CorridorRegion& other : inside.regions)
                if (const Lanes there = lanesAt(inside, other, station);
                    there.crown && std::abs(*there.crown - *here.crown) > 0.001 * metre_)
                    steps += formatText("a step of %.3f to the junction on %s; ", *there.crown - *here.crown,
                                        nameOf(road.alignmentId));
        };
        for (const CxDbObjectId id : objectsOf<RvcDbCorridor>(file_.get())) {
            if (!nameOf(id).starts_with(roadCorridor)) continue;
            const auto roads = open<RvcDbCorridor>(id, Access::write);
            // The length of the log is noted before the rebuild and restored after it, which
            // removes the messages of this rebuild and keeps the earlier ones.
            const size_t told = eventLog(file_.get()).size();
            roads->rebuildAll(false);
            eventLog(file_.get()).resize(told); // its slopes aim at nothing
            // Baselines of both corridors are matched by their alignment, for which the condition
            // of the inner loop serves as a filter. Both ends of a region are tried, because
            // either may be the one at the junction.
            for (const CorridorBaseline& road : roads->imp().baselines)
                for (const CorridorBaseline& inside : junctions.imp().baselines)
                    for (uint32_t r = 0; r < road.regions.size() && inside.alignmentId == road.alignmentId; ++r)
                        for (const double station : {road.regionSpan(r).start, road.regionSpan(r).end})
                            compare(road, road.regions[r], inside, station);
        }
        return steps;
    }

    /// Says how many slopes do not end on the ground that the user has chosen last.
    std::string slopesBesideGround(const RvcDbCorridor& corridor) {
        const std::string ground = junction(Access::read)->description();
        size_t slopes = 0, beside = 0;
        for (const CorridorBaseline& baseline : corridor.imp().baselines)
            for (const CorridorRegion& region : baseline.regions)
                for (const auto& [station, result] : region.stationData()) {
                    // As in lanesAt(), a copy is placed, so that looking at the slopes leaves the
                    // corridor unchanged.
                    RvcRoadwayStateData placed = result;
                    placed.transformToAlignment(baseline.alignmentId, baseline.profileId, "", false, false);
                    for (const auto& [subassembly, section] : placed.records())
                        for (const auto& point : section.points()) {
                            if (!point.codes.contains("Daylight")) continue;
                            ++slopes;
                            // Both grounds are flat, so one level is enough to test against: 47
                            // metres for the low one, about 154.2 in a drawing in feet. The
                            // comparison adds 1 for a slope that misses it.
                            beside += std::abs(point.z - levelOf(ground) * metre_) > 0.001;
                        }
                }
        // With a ground chosen, having no slopes at all is a fault too, reported as 0 of 0.
        // Without one whatever the slopes do is accepted.
        if (ground.empty() || (slopes > 0 && beside == 0)) return "";
        return formatText("%zu of %zu slopes do not end on the %s; ", beside, slopes, ground);
    }

    /// One half of a road, from the junction on: a bend, unless the curvature is 0, and a tangent.
    static AlignmentPath halfOf(double direction, double length, double curvature) {
        constexpr double tangent = 30;
        AlignmentPath half{{}, direction, 0, {{length}}};
        // The bend begins right at the junction and the tangent of 30 follows it: a half of 150
        // has 120 in the bend. The direction given is therefore the one in which the road leaves
        // the meeting point.
        if (curvature != 0) half.elements = {{length - tangent, curvature, curvature}, {tangent}};
        return half;
    }
    CxDbObjectId addRoad(const char* name, double degrees, double before, double after, double fall, double radius) {
        const double direction = degrees * degree, curvature = radius == 0 ? 0 : 1 / radius;
        AlignmentPath path = halfOf(direction, after, curvature);
        if (before > 0) {
            const AlignmentPath behind = path;
            // The part before the junction is drawn from there outwards, in the opposite direction
            // and with the opposite curvature, and then turned round. It so arrives at the
            // junction with the given direction and the same bend as the part behind.
            path = AlignmentCurve(halfOf(direction + std::numbers::pi, before, -curvature)).reversed();
            // Two straight halves become one element, 150 and 150 a tangent of 300. Halves with
            // bends are appended one after the other.
            if (after > 0 && curvature == 0)
                path.elements.front().length += after;
            else if (after > 0)
                path.append(behind);
        }
        // The site is added in metres, before the road is scaled, so it is scaled along with the
        // rest of the path.
        path.start = path.start + site_;
        const double end = before + after;
        const auto road = file_->add(std::make_unique<RvcDbAlignment>(path));
        road->setName(name);
        // The profile passes the junction at a level of 50 whatever the fall, so that the roads
        // meet in height as well. With a fall of 0.01 and 150 on either side it begins at 51.5 and
        // ends at 48.5. The grounds lie 3 below and 3 above the meeting point.
        const auto profile = file_->add(std::make_unique<RvcDbVAlignment>(
            road->objectId(), std::vector<ProfilePoint>{{0, 50 + fall * before}, {end, 50 - fall * after}}));
        road->scaleBy(metre_);
        profile->scaleBy(metre_);
        choices_.tell(formatText("%s: at %g degrees, %g before and %g behind the junction, falling by %g%s", name,
                                 degrees, before, after, fall,
                                 radius == 0 ? "" : formatText(", in a bend with a radius of %g", radius)));
        areBent_ |= radius != 0;
        return road->objectId();
    }

    void addRoads() {
        // Forms 0 to 2 let both roads pass through, with 3 and 4 the side road ends at the
        // junction, with 5 the main road, and with 6 both do. With 7 a third road is added, and
        // whether a road ends is drawn for each of the three.
        const size_t form = choices_.below(8); // 7: three roads meet
        const bool areThree = form == 7, mainEnds = form == 5 || form == 6 || (areThree && choices_.oneIn(4)),
                   sideEnds = form == 3 || form == 4 || form == 6 || (areThree && choices_.oneIn(3));
        const std::array angles{90.0, 75.0, 105.0, 60.0, 120.0, 45.0, 135.0, 82.5, 40.0, 30.0, 22.5};
        const std::array falls{0.0, 0.01, -0.02, 0.03};
        const std::array radii{0.0, 0.0, 0.0, 0.0, 250.0, -250.0, 600.0, -600.0}; // with these two roads meet once
        const double angle = choices_.oneOf(angles);
        const bool isFromOtherSide = choices_.oneIn(2);
        // A road that ends has a length of 0 on one side of the junction, and a draw decides which
        // side. It may thus start there or stop there. Three roads stay straight.
        const auto add = [&](const char* name, double degrees, bool ends) {
            const double fall = choices_.oneOf(falls), radius = areThree ? 0 : choices_.oneOf(radii);
            return choices_.oneIn(2) ? addRoad(name, degrees, ends ? 0 : reach, reach, fall, radius)
                                     : addRoad(name, degrees, reach, ends ? 0 : reach, fall, radius);
        };
        // Braced values are evaluated from left to right, so the draws for the main road come
        // before those for the side road. Written as arguments of a call their order would not be
        // fixed, and the same choices could give different roads.
        roads_ = {add("Main", 0, mainEnds), add("Side", angle + (isFromOtherSide ? 180 : 0), sideEnds)};
        // The direction of the third road depends on the side road, so that they can't lie on one
        // line. They come closest with a side road at 82.5 degrees and the third at 120, which is
        // 37.5 apart.
        if (areThree) roads_.push_back(add("Third", angle < 90 ? 120 : 45, choices_.oneIn(3)));
    }

    static double levelOf(std::string_view ground) { return ground.starts_with(lowGround) ? 47 : 53; }
    void addGrounds() {
        for (const std::string_view name : {lowGround, highGround}) {
            // A ground is a flat square of 4000 metres around the place where the roads meet, far
            // larger than the roads themselves. Slopes find it wherever the edits move a road.
            const double far = 2000 * metre_, x = site_.x * metre_, y = site_.y * metre_, z = levelOf(name) * metre_;
            const auto ground = open<RvcDbSurfaceTin>(RvcDbSurfaceTin::create(*file_, name), Access::write);
            ground->editSurface().addPointArray(CxGePoint3dArray{
                {x - far, y - far, z}, {x + far, y - far, z}, {x + far, y + far, z}, {x - far, y + far, z}});
        }
    }
    /// Chooses the ground at which slopes aim. None: they stay as they are.
    CxDbObjectId anyGround() {
        // Number 0 leaves the choice open, 1 and 2 stand for the first two surfaces of the
        // drawing. at() throws if there are fewer. After goOnWithCopy() there may be more, and the
        // first two are still the ones to choose from.
        const size_t number = choices_.below(3);
        if (number == 0) return {};
        const CxDbObjectId ground = objectsOf<RvcDbSurfaceTin>(file_.get()).at(number - 1);
        choices_.tell("Slopes aim at the " + nameOf(ground));
        return ground;
    }

    /// The description of a junction says which ground was chosen, so that this is undone and saved with it.
    void chooseGround() {
        wanted_.regionOption = anyGround();
        wanted_.description = nameOf(wanted_.regionOption);
    }

    void chooseForm() {
        const bool isOnTheLeft = choices_.oneIn(2);
        // The side of traffic is written into the settings of the drawing before ofDrawing()
        // proposes the data for the junction.
        setValue(*open<RvcDbSettings>(commandSettings(file_.get(), createIntersectionSettings), Access::write),
                 attr::trafficSide, int32_t{isOnTheLeft});
        wanted_ = RvcIntersectionCreationData::ofDrawing(roads_, {});
        wanted_.crownMode = choices_.oneIn(2) ? CrownMode::everyRoad : CrownMode::mainRoad;
        choices_.tell(formatText("Traffic keeps to the %s; crown mode %d", isOnTheLeft ? "left" : "right",
                                 int(wanted_.crownMode)));
        const std::array widths{4.0, 3.5, 5.0, 3.0};
        const std::array slopes{-0.02, -0.035, 0.01};
        for (size_t i = 0; i < roads_.size(); ++i) {
            auto& [left, right] = wanted_.offsetProfiles[i];
            const double toLeft = choices_.oneOf(widths), toRight = choices_.oneOf(widths);
            // Widths are lengths and are converted to the unit of the drawing. Slopes are ratios
            // and stay as they are.
            wanted_.roads[i].left.offset = toLeft * metre_;
            wanted_.roads[i].right.offset = toRight * metre_;
            left.slope = choices_.oneOf(slopes);
            right.slope = choices_.oneOf(slopes);
            choices_.tell(formatText("Road %d is %g wide on the left (slope %g), %g on the right (%g)", int(i), toLeft,
                                     left.slope, toRight, right.slope));
        }
        chooseGround();
        // The form that corners share is drawn in any case. In one case out of three it is
        // dropped, and the corners get forms of their own.
        const CurbReturnForm all = randomCorner();
        const bool areAlike = !choices_.oneIn(3);
        for (auto& corner : wanted_.curbReturns)
            corner.form = areAlike ? all : randomCorner();
    }

    /// Lets roads lean, and turn about their middle or one of their edges. How far they lean changes evenly all along:
    /// sections of a corner show no bend in the edge of a road.
    void leanRoads() {
        constexpr std::array modes{AxisOfRotation::centre, AxisOfRotation::leftEdge, AxisOfRotation::rightEdge,
                                   AxisOfRotation::innerEdge, AxisOfRotation::outerEdge};
        constexpr std::array slopes{std::pair{-0.02, -0.02}, std::pair{-0.04, 0.04}, std::pair{0.03, -0.03}};
        for (const CxDbObjectId id : roads_) {
            if (!choices_.oneIn(4)) continue;
            const auto mode = choices_.oneOf(modes);
            const auto& [left, right] = choices_.oneOf(slopes);
            // A single critical station gives the road the same lean from end to end. It lies at
            // 300 metres, the full length of a road that passes through.
            std::vector<CriticalStation> stations{
                {2 * reach * metre_, 0, {.outsideLane = left}, {.outsideLane = right}}};
            const bool beginsLevel = choices_.oneIn(2);
            // With a second station at 0 the lean changes between the two. From -0.02 at the start
            // to -0.04 at 300 metres, it is -0.03 in the middle. A road that ends at the junction
            // is 150 metres long and gets only half of the change.
            if (beginsLevel) stations.insert(stations.begin(), {0, 0, {.outsideLane = -0.02}, {.outsideLane = -0.02}});
            open<RvcDbAlignment>(id, Access::write)->setSuperelevation({.stations = stations, .mode = mode});
            choices_.tell(formatText("%s leans by %g and %g%s, turned in mode %d", nameOf(id), left, right,
                                     beginsLevel ? " at its end" : "", mode));
        }
    }

    CurbReturnForm randomCorner() {
        const std::array types{CurbReturnForm::fillet, CurbReturnForm::chamfer, CurbReturnForm::threeArcs};
        const std::array lengths{8.0, 10.0, 5.0, 12.0, 3.0, 15.0, 1.0};
        // The proposed form is the starting point, so what isn't set below keeps the proposed
        // value. This is why wanted_ must have been filled before the first call.
        CurbReturnForm form = wanted_.curbReturns.front().form;
        form.type = choices_.oneOf(types);
        // The three lengths are drawn for each type of curb return, including those it has no use
        // for. The number of draws doesn't depend on the type.
        const double radius = choices_.oneOf(lengths), incoming = choices_.oneOf(lengths),
                     outgoing = choices_.oneOf(lengths);
        form.radius = radius * metre_;
        form.chamferIncoming = incoming * metre_;
        form.chamferOutgoing = outgoing * metre_;
        for (CurbReturnLane* lane : {&form.incoming, &form.outgoing}) {
            // The measures of the widened lane are set even where widening is off. Only the flag
            // decides whether they count.
            lane->widening = choices_.oneIn(3);
            lane->widenedOffset = 6.5 * metre_;
            lane->segmentLength = 6 * metre_;
            lane->transitionLength = 8 * metre_;
        }
        choices_.tell(formatText("Curb return of type %d: radius %g, chamfer %g and %g, widened %d and %d", form.type,
                                 radius, incoming, outgoing, int(form.incoming.widening), int(form.outgoing.widening)));
        return form;
    }

    // ---- Edits

    Opened<RvcDbIntersection> junction(Access access = Access::write) {
        return open<RvcDbIntersection>(junction_, access);
    }
    // The text is told before the work starts, so that the story names an edit even if it throws.
    template <class Work> void command(const std::string& what, Work&& work) {
        choices_.tell(what);
        const CommandScope running(*file_, "EDIT");
        work();
    }
    void editPath(const std::string& what, const std::function<void(AlignmentPath&, size_t)>& change) {
        // The first number drawn stands for road 1, the second for road 0. A change works on a
        // copy of the path, which is set as a whole afterwards. If it returns early, the same path
        // is set again.
        const std::array<size_t, 3> numbers{1, 0, 2};
        const size_t number = numbers[choices_.below(roads_.size())];
        command(formatText("Road %d %s", int(number), what), [&] {
            const auto road = open<RvcDbAlignment>(roads_[number], Access::write);
            AlignmentPath path = road->path();
            change(path, number);
            road->setPath(path);
        });
    }

    // faults() rebuilds the corridor and compares it in the middle of the trial. What it finds
    // here is only told, and the verdict is that of the last call.
    void rebuild() { choices_.tell("Rebuilt: " + faults()); }
    /// Moves three roads together, for one alone would miss the place where the others meet. That is only played for a
    /// while.
    void moveThree(double by) {
        constexpr double aside = 22 * degree; // a road that is moved along itself leaves its profile behind
        // For a move by 20 this is about 18.5 along x and 7.5 along y.
        const PlanVector way = PlanVector{std::cos(aside), std::sin(aside)} * (by * metre_);
        const auto move = [&](CxDbObjectId id, const PlanVector& way) {
            const auto road = open<RvcDbAlignment>(id, Access::write);
            AlignmentPath path = road->path();
            path.start = path.start + way;
            road->setPath(path);
        };
        if (choices_.oneIn(2)) {
            const size_t number = choices_.below(3);
            command(formatText("Road %d is moved away by %g %g", int(number), way.x / metre_, way.y / metre_),
                    [&] { move(roads_[number], way); });
            // The junction itself may be the part that eraseForAWhile() has taken away, in which
            // case nobody has to be told. Otherwise a road that no longer meets the others must
            // have left a message in the log.
            if (junction_.isAlive() && !isThere() && eventLog(file_.get()).empty())
                silence_ = "The roads do not meet, and nobody says so.";
            // The road goes back before the next edit, so the trial doesn't end with a junction
            // that merely waits. What was noticed in between is kept in silence_.
            command("It is moved back", [&] { move(roads_[number], way * -1); });
        } else
            command(formatText("All roads are moved by %g %g", way.x / metre_, way.y / metre_), [&] {
                for (const CxDbObjectId road : roads_)
                    move(road, way);
            });
    }
    void moveRoad() {
        const std::array ways{5.0, -5.0, 20.0, -20.0, 60.0, -60.0};
        const double by = choices_.oneOf(ways);
        // The rest of this method finds the other road as 1 - number, which works for exactly two
        // roads.
        if (roads_.size() > 2) return moveThree(by);
        editPath(formatText("is moved by %g", by), [&](AlignmentPath& path, size_t number) {
            // Along the other road, so that a road which ends there still does.
            const double along = open<RvcDbAlignment>(roads_[1 - number], Access::read)->path().direction;
            path.start = path.start + PlanVector{std::cos(along), std::sin(along)} * (by * metre_);
        });
    }
    void lengthenRoad() {
        // This scope encloses the two commands below, so that the road and its profile change
        // together.
        const CommandScope together(*file_, "EDIT");
        size_t lengthened = 0;
        editPath("begins 40 earlier", [&](AlignmentPath& path, size_t number) {
            // The profile may be the part that is erased at the moment. The number then stays 0,
            // and the second command works on road 0, where nothing changes if its profile begins
            // where the road does.
            if (!wanted_.roads[number].profileId.isAlive()) return; // it would stay too short
            const PlanVector back{std::cos(path.direction), std::sin(path.direction)};
            // The start moves back by 40 metres against the first direction, and the path gets as
            // much longer at its front: by a longer first tangent, or by a new one before a bend.
            // What follows keeps its place.
            path.start = path.start - back * (40 * metre_);
            if (path.elements.front().isTangent())
                path.elements.front().length += 40 * metre_;
            else
                path.elements.insert(path.elements.begin(), {40 * metre_});
            lengthened = number;
        });
        command("Its profile, too", [&] {
            const auto profile = open<RvcDbVAlignment>(wanted_.roads[lengthened].profileId, Access::write);
            if (!profile) return;
            std::vector<ProfilePoint> points = profile->points();
            const double start = open<RvcDbAlignment>(roads_[lengthened], Access::read)->startStation();
            // The first point slides along the grade it has there. If the road now starts at -40
            // instead of 0 and the grade is -0.01, the point rises by 0.4. The level is computed
            // before the station is overwritten, because it needs the old one.
            points.front().elevation += *profile->gradeAt(points.front().station) * (start - points.front().station);
            points.front().station = start;
            profile->setPoints(std::move(points));
        });
    }
    void reverse() {
        const size_t number = choices_.below(roads_.size());
        command(formatText("Road %d runs the other way", int(number)),
                [&] { open<RvcDbAlignment>(roads_[number], Access::write)->reverse(); });
    }
    void turnRoad() {
        const std::array turns{5.0, -5.0, 10.0, -15.0, 180.0};
        const double by = choices_.oneOf(turns);
        editPath(formatText("is turned by %g degrees around the junction", by), [&](AlignmentPath& path, size_t) {
            const CxGePoint3d middle = junction(Access::read)->getLocationPoint();
            const PlanVector from{path.start.x - middle.x, path.start.y - middle.y};
            // For a straight road this splits the length at the junction. Half a turn is carried
            // out when the junction is at an end or exactly in the middle. After 40 metres were
            // added at the front, 190 and 150 no longer match, and the road is left as it is.
            const double turn = by * degree, before = from.length(), behind = AlignmentCurve(path).length() - before;
            // Half a turn around another place leaves a straight road that looks as if it had been reversed and moved
            // along itself. Nobody can tell these apart, and a profile stays at its place on the ground.
            const bool isAtEnd = std::min(before, behind) < 0.001;
            if (by == 180 && !isAtEnd && std::abs(before - behind) > 0.001) return;
            // The start is turned about the meeting point, and the direction by the same angle,
            // which turns the whole path as one rigid piece. A start 150 to the left of it lies
            // 150 to the right after half a turn.
            path.start = {middle.x + from.x * std::cos(turn) - from.y * std::sin(turn),
                          middle.y + from.x * std::sin(turn) + from.y * std::cos(turn)};
            path.direction += turn;
        });
    }
    void assignAnew(CrownMode crown) {
        const auto there = junction();
        // The assemblies are chosen by the type that the junction has now, so changeSide() must
        // set the new type before it calls this. The caller provides the command.
        auto set = assembliesFor(there->getIntersectionType());
        const CxDbObjectId ground = anyGround();
        // When no ground is drawn the description keeps the former one, and slopesBesideGround()
        // goes on testing against it, because the slopes are expected to stay there.
        if (!ground.isNull()) there->setDescription(nameOf(ground));
        there->setCrownMode(crown);
        there->assignCorridor(there->corridorId(), ground,
                              collectRegionAssemblies(there->getQuadrantLayoutCode(), crown, set, *file_));
    }
    void changeCrown() {
        const bool onlyMain = junction(Access::read)->getCrownMode() == CrownMode::mainRoad;
        command(onlyMain ? "Every road keeps its crown" : "The main road keeps its crown",
                [&] { assignAnew(onlyMain ? CrownMode::everyRoad : CrownMode::mainRoad); });
    }
    void assign() {
        command("The corridor is given anew", [&] { assignAnew(junction(Access::read)->getCrownMode()); });
    }
    void widen() {
        const std::array widths{4.5, 3.2, 5.5};
        // Roads and edges are counted from 1 here, as the attribute expects: edge 1 is the left
        // one, edge 2 the right one.
        const int64_t road = 1 + int64_t(choices_.below(roads_.size())), side = 1 + int64_t(choices_.below(2));
        const double width = choices_.oneOf(widths);
        command(formatText("Edge %d of road %d lies %g out", int(side), int(road), width), [&] {
            if (road < 3) {
                setValue(*junction(), attr::ixOffsetDistance, width * metre_, {.first = road, .second = side});
                return;
            }
            // A third road is not among the properties of a junction: its edge is moved itself.
            const IntersectionRoad third = junction(Access::read)->getRoads().back();
            const auto edge = open<RvcDbAlignment>((side == 1 ? third.left : third.right).alignmentId, Access::write);
            if (!edge || !edge->offsetData()) return;
            OffsetAlignmentData data = *edge->offsetData();
            // The sign tells on which side of the road the edge lies and has to survive: -4
            // becomes -4.5, not 4.5. wanted_ isn't changed, so makeAgain() returns to the earlier
            // widths.
            data.offset = std::copysign(width * metre_, data.offset);
            edge->setOffsetData(std::move(data));
        });
    }
    void changeCorner() {
        const auto corners = junction(Access::read)->getQuadrants();
        const size_t number = choices_.below(corners.size());
        command(formatText("Corner %d gets another curb return", int(number)), [&] {
            const auto line = open<RvcDbAlignment>(corners[number].curbReturnAlignmentId(), Access::write);
            // The curb return may be missing, since edits can leave a corner without one. A true
            // value from setCurbReturnData() means that the form was refused, which is told and is
            // no fault.
            if (!line || !line->curbReturnData()) return;
            CurbReturn data = *line->curbReturnData();
            data.form = randomCorner();
            if (line->setCurbReturnData(data)) choices_.tell("  it did not fit");
        });
    }
    /// Undoes some steps, and takes some of them back: as many as it needs for a whole junction.
    void undo() {
        UndoStack& stack = file_->undo();
        size_t undone = 0, redone = 0;
        // Between 1 and 4 steps are asked for, but it stops at whole_, below which parts of the
        // junction would be missing.
        for (size_t wanted = 1 + choices_.below(4); undone < wanted && stack.undoCount() > whole_; ++undone)
            stack.undo();
        const auto junctions = [&] { return dependentsOf(roads_.front(), desc<RvcDbIntersection>()); };
        // At least the number drawn is redone, and more as long as no junction depends on the
        // first road. With 3 steps undone and 1 drawn, the second and the third follow if the
        // first doesn't bring a junction back.
        for (const size_t wanted = choices_.below(undone + 1); redone < undone; ++redone) {
            if (redone >= wanted && !junctions().empty()) break;
            stack.redo();
        }
        // makeAgain() gives the junction a new id. Undoing may revive the one before, so the id is
        // looked up anew.
        junction_ = junctions().back();
        if (undone > 0) choices_.tell(formatText("%zu steps are undone, then %zu redone", undone, redone));
    }
    /// Where the roads met when a corner was laid last.
    CxGePoint3d placeOfCorners() {
        const auto there = junction(Access::read);
        for (const IntersectionQuadrant& each : there->getQuadrants()) {
            const auto line = open<RvcDbAlignment>(each.curbReturnAlignmentId(), Access::read);
            // The first corner that still has its data answers. Without such a corner the present
            // meeting point takes its place.
            if (line && line->curbReturnData()) return line->curbReturnData()->junction;
        }
        return there->getLocationPoint();
    }
    void makeAgain() {
        // This is read before the erasing, after which the old corners can't be asked any more.
        const CxGePoint3d old = placeOfCorners();
        command("The junction is erased and made again", [&] {
            // What the new junction takes over from the old one is read before that is erased. If
            // a new corridor is wanted the old one goes as well, otherwise its id is handed on to
            // be used again.
            wanted_.crownMode = junction(Access::read)->getCrownMode();
            wanted_.newCorridor = choices_.oneIn(2);
            wanted_.corridorId = junction(Access::read)->corridorId();
            chooseGround();
            wanted_.pickPoint = junction(Access::read)->getLocationPoint();
            if (wanted_.newCorridor) open<RvcDbCorridor>(junction(Access::read)->corridorId(), Access::write)->erase();
            junction()->erase();
            // The edges belonged to the old junction. With null ids the new one isn't tied to
            // them.
            for (auto& road : wanted_.roads)
                road.left.alignmentId = road.right.alignmentId = {};
        });
        // The corners of the old junction had stayed where its roads met. Nobody can tell that one far from there takes
        // its place, so the roads are built up to that anew.
        constexpr double far = 10;
        // make() comes first in the condition and so runs in any case. If it fails, junction_
        // keeps the id of the erased junction, and edit() and faults() have nothing more to do.
        if (!make() || !areRoadsBuilt_ || junction(Access::read)->getLocationPoint().planDistanceTo(old) < far * metre_)
            return;
        for (const CxDbObjectId id : objectsOf<RvcDbCorridor>(file_.get()))
            if (nameOf(id).starts_with(roadCorridor)) open<RvcDbCorridor>(id, Access::write)->erase();
        buildRoads();
    }
    void reopen() {
        choices_.tell("The drawing is saved, closed and opened again");
        std::string bytes;
        auto opened = std::make_unique<CxDbDatabase>();
        if (file_->writeBytes(bytes) || opened->readBytes(std::move(bytes)))
            throw std::runtime_error("The drawing cannot be opened again.");
        // The working database refers to the old drawing and is given up before that is destroyed.
        // Only then is the new one put in its place and made the working one.
        working_.reset();
        file_ = std::move(opened);
        working_ = std::make_unique<WorkingDatabase>(file_.get());
        // Ids belong to a drawing in memory, while handles are saved with it. By these the roads
        // and the junction are found again.
        goOnWith([&](CxDbObjectId old) { return file_->getCxDbObjectId(old.handle()); });
    }
    /// Copies everything to another place, and goes on there. The originals may go.
    void goOnWithCopy() {
        // The list is made before the copying, so it holds the originals alone. They are cloned in
        // a single call, and the map leads from each original to its copy.
        const CxDbObjectIdArray all = objectsOf<CxDbEntity>(file_.get());
        const bool isMoved = choices_.oneIn(2);
        std::optional<IdMap> copies;
        command(isMoved ? "All is copied, and the original erased" : "All is copied", [&] {
            copies = cloneObjects(all);
            const CxGeMatrix3d way = CxGeMatrix3d::translation({500 * metre_, 300 * metre_, 0});
            for (const CxDbObjectId id : all) {
                // An object without a copy gives nothing to open and is passed over. The copies
                // are shifted by 500 and 300 metres, and the originals stay in place unless they
                // are erased.
                if (const auto copy = open<CxDbEntity>(copies->find(id), Access::write)) copy->subTransformBy(way);
                if (const auto old = open<CxDbEntity>(id, Access::write); old && isMoved) old->erase();
            }
        });
        // This comes after the command has ended, so that the copying is among the steps counted
        // into whole_.
        goOnWith([&](CxDbObjectId old) { return copies->find(old); });
    }
    /// Goes on with what stands for the roads and the junction of before. Undo does not lead back behind this.
    void goOnWith(const std::function<CxDbObjectId(CxDbObjectId)>& find) {
        for (CxDbObjectId& road : roads_)
            road = find(road);
        junction_ = find(junction_);
        whole_ = file_->undo().undoCount();
        // The old data names objects that may be gone, so it is proposed anew for the roads of
        // now. Widths, slopes and corner forms are carried over. The crown mode, the ground and
        // the assemblies are set again by makeAgain() and make().
        auto wanted = RvcIntersectionCreationData::ofDrawing(roads_, {});
        for (size_t i = 0; i < roads_.size(); ++i) {
            wanted.roads[i].left.offset = wanted_.roads[i].left.offset;
            wanted.roads[i].right.offset = wanted_.roads[i].right.offset;
            wanted.offsetProfiles[i].left.slope = wanted_.offsetProfiles[i].left.slope;
            wanted.offsetProfiles[i].right.slope = wanted_.offsetProfiles[i].right.slope;
        }
        for (size_t i = 0; i < wanted.curbReturns.size(); ++i)
            wanted.curbReturns[i].form = wanted_.curbReturns[i].form;
        wanted_ = std::move(wanted);
    }
    void editProfile() {
        const size_t number = choices_.below(roads_.size());
        const bool isWhole = choices_.oneIn(2);
        const std::array heights{1.0, -1.0, 4.0};
        const double by = choices_.oneOf(heights);
        command(formatText("Road %d %s %g higher", int(number), isWhole ? "lies" : "ends", by), [&] {
            const auto profile = open<RvcDbVAlignment>(wanted_.roads[number].profileId, Access::write);
            // The profile of a road can be missing while eraseForAWhile() runs.
            if (!profile) return;
            std::vector<ProfilePoint> points = profile->points();
            // Either the whole profile is raised, or just its last point, which tilts the last
            // stretch and leaves the points before it alone.
            for (ProfilePoint& point : points)
                if (isWhole || &point == &points.back()) point.elevation += by * metre_;
            profile->setPoints(std::move(points));
        });
    }
    /// Has no effect on the junction, only on one that is made again.
    void changeTraffic() {
        command("Traffic keeps to the other side from now on", [&] {
            const auto settings =
                open<RvcDbSettings>(commandSettings(file_.get(), createIntersectionSettings), Access::write);
            // The setting is 0 or 1, and 1 minus it is the other side.
            setValue(*settings, attr::trafficSide, 1 - valueOf(*settings, attr::trafficSide, int32_t{0}));
        });
    }
    void changeSide() {
        command("Traffic keeps to the other side in this junction", [&] {
            const auto there = junction();
            using enum IntersectionType;
            there->setIntersectionType(there->getIntersectionType() == trafficOnTheLeft ? trafficOnTheRight
                                                                                        : trafficOnTheLeft);
            assignAnew(there->getCrownMode());
        });
    }
    /// Splits a region of the junction, as users do who want another assembly from there on.
    void splitRegion() {
        const CxDbObjectId corridor = junction(Access::read)->corridorId();
        const auto baseline =
            static_cast<uint32_t>(choices_.below(open<RvcDbCorridor>(corridor, Access::read)->baselineCount()));
        const auto regions = collectBaselineRegionStationRanges(corridor, baseline, false);
        if (regions.empty()) return;
        const RvcStationRangeRecord& region = choices_.oneOf(regions);
        // The cut lies at four tenths of the region, so the parts are unequal: one from 100 to 150
        // is cut at 120.
        command("A region is split",
                [&] { splitRegionAtStation(region, std::lerp(region.span.start, region.span.end, 0.4)); });
    }
    /// Erases a line around the junction for good, and has what is missing then made again.
    void repair() {
        const auto there = junction(Access::read);
        const auto& edges = there->getRoads()[choices_.below(2)];
        const auto& edge = choices_.oneIn(2) ? edges.right : edges.left;
        const IntersectionQuadrant& corner = there->getQuadrants()[choices_.below(there->getQuadrants().size())];
        const std::pair<const char*, CxDbObjectId> lines[]{{"curb return", corner.curbReturnAlignmentId()},
                                                           {"profile of a curb return", corner.curbReturnProfileId()},
                                                           {"edge of a road", edge.alignmentId},
                                                           {"profile of an edge", edge.profileId}};
        const auto& [what, line] = choices_.oneOf(lines);
        if (!line.isAlive()) return;
        UndoStack& stack = file_->undo();
        const size_t before = stack.undoCount();
        command(formatText("The %s is erased", what), [&] { open<CxDbObject>(line, Access::write)->erase(); });
        bool isWhole = true;
        command("What is missing is made again", [&] {
            RepairCount count;
            // The order matters, since profiles need the lines on which they lie, and curb returns
            // run between the edges of roads. The result is whole only if as much was created as
            // was missing after each of the four.
            for (auto* const each : {repairIntersectionOffsetAlignments, repairIntersectionOffsetProfiles,
                                     repairIntersectionCurbReturns, repairIntersectionCurbReturnProfiles}) {
                each(junction_, true, count);
                isWhole &= count.created == count.missing;
            }
        });
        // A corner has no place while the roads don't meet, or where they end too near for the proposed radius.
        if (!isWhole) choices_.tell("That is not possible now, and undone");
        // Going back to the count from before the erasing undoes both commands, the failed repair
        // and the erasing.
        while (!isWhole && stack.undoCount() > before)
            stack.undo();
        // From here on undo() can't return to the moment at which the line was erased and not yet
        // replaced.
        whole_ = file_->undo().undoCount();
    }
    /// Chooses something of the junction that a user may erase.
    std::pair<const char*, CxDbObjectId> anyPart() {
        const auto there = junction(Access::read);
        const IntersectionRoad& road = there->getRoads()[choices_.below(roads_.size())];
        const IntersectionQuadrant& corner = there->getQuadrants()[choices_.below(there->getQuadrants().size())];
        const auto corridor = open<RvcDbCorridor>(there->corridorId(), Access::read);
        // The first region of the first baseline stands for the ground at which slopes aim. Where
        // there is no ground or no assembly the entry has a null id, which eraseForAWhile()
        // recognizes as not alive.
        const auto grounds = corridor->imp().regionSurfaceTargets(0, 0);
        const auto& assemblies = there->imp().regionAssemblies; // none while a frozen corridor has no regions yet
        const std::pair<const char*, CxDbObjectId> parts[]{
            {"junction", junction_},
            {"corridor", there->corridorId()},
            {"profile of a road", road.profileId},
            {"edge of a road", road.left.alignmentId},
            {"profile of an edge", road.left.profileId},
            {"curb return", corner.curbReturnAlignmentId()},
            {"profile of a curb return", corner.curbReturnProfileId()},
            {"ground", grounds.empty() ? CxDbObjectId() : grounds[0]},
            {"assembly", assemblies.empty() ? CxDbObjectId() : assemblies[0].assemblyId}};
        return choices_.oneOf(parts);
    }
    size_t sectionCount() {
        size_t count = 0;
        const auto corridor = open<RvcDbCorridor>(junction(Access::read)->corridorId(), Access::read);
        for (const CorridorBaseline& baseline : corridor->imp().baselines)
            for (const CorridorRegion& region : baseline.regions)
                count += region.stationData().size();
        return count;
    }
    void freeze(bool isFrozen) {
        const CxDbObjectId corridor = junction(Access::read)->corridorId();
        // Nothing happens, and no command is recorded, when the corridor is gone or is already in
        // the wanted state. faults() can therefore call this without knowing the state.
        if (!corridor.isAlive() || open<RvcDbCorridor>(corridor, Access::read)->isCorridorStatic() == isFrozen) return;
        command(isFrozen ? "The corridor is frozen" : "It is thawed",
                [&] { open<RvcDbCorridor>(corridor, Access::write)->setCorridorStatic(isFrozen); });
    }
    /// Freezes the corridor, which keeps what it has until it is thawed.
    void freezeForAWhile() {
        freeze(true);
        // The sections are counted after the freezing and again after up to three edits. A
        // different number shows that a frozen corridor was built nevertheless, and silence_
        // carries this to the next call of faults().
        const size_t before = sectionCount();
        // Edits that replace the junction or its drawing, or go back in time, are left out: after
        // these the two counts would not belong to the same frozen corridor.
        constexpr std::array<void (RandomJunction::*)(), 9> edits{
            &RandomJunction::assign,     &RandomJunction::changeCrown,  &RandomJunction::moveRoad,
            &RandomJunction::reverse,    &RandomJunction::changeCorner, &RandomJunction::widen,
            &RandomJunction::changeSide, &RandomJunction::repair,       &RandomJunction::eraseForAWhile};
        for (size_t count = 1 + choices_.below(3); count > 0; --count)
            (this->*choices_.oneOf(edits))();
        if (const size_t now = sectionCount(); now != before)
            silence_ = formatText("The frozen corridor had %zu sections, and has %zu.", before, now);
        freeze(false);
    }
    void eraseForAWhile() {
        const auto [what, part] = anyPart();
        if (!part.isAlive()) return;
        const auto erase = [id = part](bool erasing) {
            // To bring an object back it has to be opened while it is erased, which needs the
            // extra option. The same call serves both ways.
            open<CxDbObject>(id, Access::write, {.acceptErased = true})->erase(erasing);
        };
        command(formatText("The %s is erased", what), [&] { erase(true); });
        // These change the roads and their profiles, not the junction, and so can be carried out
        // whichever part is missing. When the part returns it has to catch up with them.
        constexpr std::array<void (RandomJunction::*)(), 4> edits{
            &RandomJunction::moveRoad, &RandomJunction::lengthenRoad, &RandomJunction::reverse,
            &RandomJunction::editProfile};
        for (size_t count = 1 + choices_.below(3); count > 0; --count)
            (this->*choices_.oneOf(edits))();
        eventLog(file_.get()).clear(); // what was missing in a road that was built meanwhile
        command("It comes back", [&] { erase(false); });
        // Steps from the time without the part are put out of reach of undo().
        whole_ = file_->undo().undoCount();
    }

    std::unique_ptr<CxDbDatabase> file_ = std::make_unique<CxDbDatabase>();
    // Declared after file_, so it is destroyed before the drawing to which it refers.
    std::unique_ptr<WorkingDatabase> working_ = std::make_unique<WorkingDatabase>(file_.get());
    Choices& choices_;
    double metre_ = 1; // in units of the drawing
    PlanVector site_;  // where the roads meet, in metres
    CxDbObjectIdArray roads_;
    CxDbObjectId junction_;
    // What make() builds the junction from. It is kept up to date as far as makeAgain() needs it,
    // and edits such as widen() leave it alone.
    RvcIntersectionCreationData wanted_;
    bool areRoadsBuilt_ = false; // up to the junction
    bool areEndsTyped_ = false;  // of these roads
    bool areBent_ = false;       // some of them
    std::string silence_;        // what was wrong at once, as where the user should have been told something
    // repair(), eraseForAWhile() and goOnWith() set this anew whenever going back further would
    // lead to a state that undo() can't continue from.
    size_t whole_ = 1;           // with so many steps to undo all of the junction is there
};

} // namespace

std::string playJunctions(Choices& choices) {
    RandomJunction junction(choices);
    // That no junction could be made is an accepted outcome, for which the user was told a reason.
    // The trial ends without a fault.
    if (!junction.make()) return {};
    if (choices.oneIn(3)) junction.buildRoads();
    // Up to 15 edits follow, perhaps none, in which case the junction is tested as it was made.
    for (size_t count = choices.below(16); count > 0; --count)
        junction.edit();
    return junction.faults();
}
