/*
 * Brings two copies of one random job to the same end by different ways and compares what they
 * measure. The first copy gets its entries one after another on the road as it is. The other gets
 * the same entries from last to first, some before a detour and some during it, and then the
 * detour is taken back. An entry holds distances from where the road first began, and a Course
 * turns them into the stations that are valid at that moment. Entries and detours run on whichever
 * job they are handed, so they look up its objects each time they run.
 */
#include "platform/alignments/alignment.h"
#include "platform/common/text.h"
#include "platform/host/db/clone.h"
#include "platform/host/db/undo.h"
#include "platform/profiles/profile.h"
#include "platform/settings/units.h"
#include "platform/surfaces/surface_entity.h"
#include "roadway/assembly/assembly.h"
#include "roadway/corridor/editing/region_split.h"
#include "roadway/corridor/model/baseline.h"
#include "roadway/corridor/model/corridor.h"
#include "roadway/corridor/model/surface_definitions.h"
#include "roadway/subassembly/subassembly.h"
#include "roadway/transitions/transition.h"
#include "tests/trials/random_job.h"
#include "tests/trials/trials.h"

#include <algorithm>
#include <cmath>

namespace {

using Work = std::function<void(RandomJob&)>;

// The job's drawing is the working one before the command starts and until after it ends, because
// locals go in reverse order. What the work throws passes through, and both scopes still close.
void edit(RandomJob& job, const Work& work) {
    const WorkingDatabase working(&job.drawing());
    const CommandScope command(job.drawing(), "EDIT");
    work(job);
}

Opened<RvcDbCorridor> corridorOf(const RandomJob& job) {
    return open<RvcDbCorridor>(job.road->corridor, Access::write);
}
Opened<RvcDbAlignment> lineOf(const RandomJob& job) {
    return open<RvcDbAlignment>(job.road->road.alignment, Access::write);
}

// ---- What people enter along a road

/// How stations count while somebody is on a detour.
struct Course {
    // Distances are then taken back from the end station, since the first beginning has become the
    // end.
    bool isTurned = false;
    double before = 0; // how much earlier the road begins
};

/// The station at a distance from where the road began at first.
double stationAt(const RandomJob& job, const Course& course, double distance) {
    // The line is read anew each time, so a changed start station is taken in without a Course.
    // Take a distance of 100 on a road from 0 to 300. Turned, it is at 300 - 100 = 200. If the
    // road begins 20 earlier at station -20, it is at -20 + 20 + 100 = 100, and if it begins 20
    // earlier but still at station 0, it is at 120.
    const auto line = lineOf(job);
    return course.isTurned ? line->endStation() - distance : line->startStation() + course.before + distance;
}

struct Entry {
    /// What it is about. Of several entries for one topic the last one counts, so a road gets one.
    enum Topic { crossSection, gate, widths, edge, slopes, masks, regions };
    Topic topic;
    std::string what;
    // Runs once on each of the two jobs, so it may hold numbers and shapes but must take object
    // ids from the job it gets.
    std::function<void(RandomJob&, const Course&)> make;
};

/// The first lane at the first cross-section behind a place that no user has asked for.
RvcDbCorridor::StationElement laneBehind(const RandomJob& job, const RvcDbCorridor& corridor, double distance) {
    // The empty Course fits because these entries are made in both jobs before any detour.
    const double place = stationAt(job, {}, distance);
    if (const auto index = corridor.regionIndexAtStation(0, place)) {
        const CorridorRegion& region = corridor.imp().baselines[0].regions[*index];
        // Rounds up to the next multiple of the spacing: with a spacing of 25, place 37 gives 50,
        // and place 50 stays 50.
        const double apart = region.stations.tangentFrequency, station = std::ceil(place / apart) * apart;
        const auto found = findStation(region.stationSet, station);
        if (found != region.stationSet.end())
            return {.station = *found, .subassembly = region.assemblyData.getSubassemblyIds().front(), .region = index};
    }
    // Station -1 stands for no cross-section: either the place is in no region, or the region has
    // no station at that multiple.
    return {.station = -1};
}

Entry anyCrossSectionEntry(Choices& choices, double from) {
    const auto entry = [&](const std::string& what,
                           const std::function<void(RvcDbCorridor&, const RvcDbCorridor::StationElement&)>& make) {
        // The inner function copies the distance and the edit, because it is kept and called after
        // this function has returned.
        return Entry{Entry::crossSection, formatText("At the cross-section behind %.2f ", from) + what,
                     [=](RandomJob& job, const Course&) {
                         const auto corridor = corridorOf(job);
                         make(*corridor, laneBehind(job, *corridor, from));
                     }};
    };
    if (choices.oneIn(2))
        return entry("a link is removed by hand",
                     [](RvcDbCorridor& corridor, const auto& lane) { corridor.removeLinkAtStation(lane); });
    return entry("the lane is 5 wide", [](RvcDbCorridor& corridor, const auto& lane) {
        // There may be no such parameter to override, and then the cross-section stays as it is.
        if (auto* width = corridor.overrideSubassemblyParamAtStation(lane, "Width", ParamKind::real)) width->set(5.0);
    });
}

/// The region that contains a distance from where the road began at first.
std::optional<uint32_t> regionAt(const RandomJob& job, const Course& course, double distance) {
    // Empty when no region contains the place. Callers then leave the job unchanged.
    return corridorOf(job)->regionIndexAtStation(0, stationAt(job, course, distance));
}

/// The first lane of the assembly that a region has now.
CxDbObjectId laneOf(const RvcDbCorridor& corridor, uint32_t region) {
    const CxDbObjectId assembly = corridor.imp().baselines[0].regions[region].assemblyId;
    return open<RvcDbAssembly>(assembly, Access::read)->getSubassemblyIdsByGroup().front();
}

Entry anyEntry(Choices& choices, const RandomJob& job) {
    const double length = job.road->length;
    // The start is at most 0.9 of the length and the reach at least 0.1, so the range never
    // shrinks to nothing, even when its end is cut to the road. On a road of 300, a start of 150
    // and a reach of 240 give 150 to 300, with the middle at 225.
    const double from = length * choices.between(0, 0.9, 18),
                 to = std::min(length, from + length * choices.between(0.1, 0.9, 8));
    const double middle = (from + to) / 2;
    const std::string where = formatText("Between %.2f and %.2f ", from, to);
    // Wraps a mask that names no station, which is why the Course goes unused. The name of the
    // surface is read from the job at hand.
    const auto toSurface = [](const std::function<void(RvcDbCorridor&, const std::string& surface)>& add) {
        return [=](RandomJob& job, const Course&) {
            const auto corridor = corridorOf(job);
            add(*corridor, corridor->surfaces()[0].name);
        };
    };
    switch (choices.below(8)) {
    case 0: {
        const double width = choices.between(3, 6, 6);
        return {Entry::widths, where + formatText("the road gets %g wide", width),
                [=](RandomJob& job, const Course& course) {
                    // The range may touch several regions. The one at its middle decides which
                    // lane is widened, and the group below names just that region.
                    const auto index = regionAt(job, course, middle);
                    if (!index) return;
                    const auto corridor = corridorOf(job);
                    const CxDbObjectId lane = laneOf(*corridor, *index);
                    RvcCorridorTransition taper{.param = "Width",
                                                .startStation = stationAt(job, course, from),
                                                .endStation = stationAt(job, course, to),
                                                .startValue = 4.0,
                                                .endValue = width};
                    // On a turned road the range begins at its far end, so stations and widths are
                    // swapped together. On a road of 300, a taper from 60 to 180 that widens from
                    // 4 to 5 lands on 240 and 120, and becomes 120 to 240, narrowing from 5 to 4.
                    // Swapping one pair alone would put the wide end in the wrong place.
                    if (course.isTurned) {
                        std::swap(taper.startStation, taper.endStation);
                        std::swap(taper.startValue, taper.endValue);
                    }
                    RvcCorridorTransitionGroup group;
                    group.baseline = *corridor->getBaselineGuid(0);
                    group.saName = open<RvcDbSubassembly>(lane, Access::read)->subassemblyName();
                    group.saByRegion.emplace(*corridor->getRegionGuid(0, *index), lane);
                    group.transitions = {taper};
                    corridor->setTransitionGroups(group.baseline, {group});
                }};
    }
    case 1: {
        const double slope = choices.between(-0.05, 0.05, 10);
        return {Entry::slopes, where + formatText("the road begins to lean by %g", slope),
                [=](RandomJob& job, const Course& course) {
                    // Left and right change places when the road is turned, so the sign flips to
                    // keep the same side of the ground high. A slope of 0.03 gives left 0.03 and
                    // right -0.03, or the reverse when turned. The crowned station is the same on
                    // both sides and needs no such care.
                    const double left = course.isTurned ? -slope : slope;
                    const CriticalStation crowned{.station = stationAt(job, course, from),
                                                  .left = {.outsideLane = -0.02},
                                                  .right = {.outsideLane = -0.02}},
                        leaning{.station = stationAt(job, course, to),
                                .left = {.outsideLane = left},
                                .right = {.outsideLane = -left}};
                    lineOf(job)->setSuperelevation({.stations = {crowned, leaning}});
                }};
    }
    case 2:
        return {Entry::masks, where + "the surface has a hole", [=](RandomJob& job, const Course& course) {
                    std::vector<CxGePoint3d> hole;
                    // The offsets lie evenly about the line, so a turned road yields the same four
                    // corners, only in the other order around. They are kept as points in plan and
                    // do not follow the line if it moves later.
                    for (const auto& [distance, offset] : {std::pair(from, -3.0), {to, -3.0}, {to, 3.0}, {from, 3.0}})
                        hole.push_back(*lineOf(job)->pointAt(stationAt(job, course, distance), offset));
                    const auto corridor = corridorOf(job);
                    corridor->addSurfacePolygonMask(corridor->surfaces()[0].name, "Hole", hole, 0);
                }};
    case 3:
        return {Entry::masks, "The surface ends at the edge of the works",
                toSurface([](RvcDbCorridor& corridor, const std::string& surface) {
                    corridor.addSurfaceExtentsMask(surface, "Works");
                })};
    case 4:
        return {Entry::masks, "The surface has a hole between the edges of the road",
                toSurface([](RvcDbCorridor& corridor, const std::string& surface) {
                    corridor.addSurfaceMaskFromFeatureLineCode(surface, "Road", "ETW");
                })};
    case 5:
        return {Entry::gate, formatText("There is a gate at %.2f", from + 0.37),
                [=](RandomJob& job, const Course& course) {
                    corridorOf(job)->setBaselineAddedStations(0, {{stationAt(job, course, from + 0.37), "Gate"}});
                }};
    case 6: {
        const double beside = choices.between(3, 6, 6);
        // The curve is worked out once, from the road of the first job before any detour, and
        // copied into the entry. Both jobs therefore aim at the same line in plan, even if one
        // road has been turned meanwhile. Each adds an alignment of its own to its drawing.
        const auto edge = lineOf(job)->curve().parallel(0, length, beside);
        return {Entry::edge, formatText("At %.2f the lane ends at a line that runs %g beside the road", middle, beside),
                [=](RandomJob& job, const Course& course) {
                    const auto index = regionAt(job, course, middle);
                    if (!edge || !index) return;
                    const CxDbObjectId line = job.drawing().add(std::make_unique<RvcDbAlignment>(*edge))->objectId();
                    const auto corridor = corridorOf(job);
                    const CxDbObjectId lane = laneOf(*corridor, *index);
                    // A target belongs to one region. After a split each piece that has this lane
                    // must get it, as the undivided region would have. Other regions with the same
                    // lane get it as well.
                    for (uint32_t region = 0; region < corridor->regionCount(0); ++region) // it may be split by now
                        if (laneOf(*corridor, region) == lane)
                            corridor->setRegionTarget({0, region, lane, ParamKind::offsetTargets}, "Lane Edge", {line});
                }};
    }
    default:
        return {Entry::regions, formatText("A region is split at %.2f", from + 1),
                [=](RandomJob& job, const Course& course) {
                    const double station = stationAt(job, course, from + 1);
                    // With no region at the station the loop does nothing.
                    for (const RvcStationRangeRecord& region : rangesAtStation(job.road->corridor, 0, station))
                        splitRegionAtStation(region, station);
                }};
    }
}

// ---- Detours

/// A change, and what takes it back by hand.
struct Detour {
    std::string what;
    // The second must undo the first on the same job, also after a rebuild or a reopening. When
    // the detour is open it must leave alone the entries made in between.
    Work out, back;
    bool isOpen = true; // to other edits on the way
    // Needed where the beginning of the road moves along it or changes ends. A shifted start
    // station alone is seen by stationAt itself.
    Course course = {};
};

Work ofLine(const std::function<void(AlignmentPath&)>& change) {
    return [=](RandomJob& job) {
        // The change works on a copy, which goes back in one piece. A result from setPath means
        // that the path was refused, and the throw ends the trial instead of comparing a road that
        // was not changed.
        const auto line = lineOf(job);
        AlignmentPath path = line->path();
        change(path);
        if (line->setPath(std::move(path))) throw std::runtime_error("There is no such line.");
    };
}
Work ofProfile(const std::function<void(const RvcDbVAlignment&, std::vector<ProfilePoint>&)>& change) {
    return [=](RandomJob& job) {
        const auto profile = open<RvcDbVAlignment>(job.road->road.profile, Access::write);
        std::vector<ProfilePoint> points = profile->points();
        // The change edits a copy of the points while the profile keeps its old shape, so it can
        // still ask for elevations on the way.
        change(*profile, points);
        profile->setPoints(std::move(points));
    };
}

/// Lets a road begin earlier, or later again.
Work beginEarlier(double by, bool keepsStations) {
    // Moving the start back by the length of the added piece leaves the rest of the road where it
    // was. With 20 and direction 0, a start at x 0 goes to -20, and the call with -20 returns it
    // to 0. That second call drops the first element, so it must follow the one that put it there.
    // When stations are kept, the start station goes from 0 to -20 and the old beginning is still
    // 0.
    return ofLine([=](AlignmentPath& path) {
        if (by > 0)
            path.elements.insert(path.elements.begin(), {by, 0, 0});
        else
            path.elements.erase(path.elements.begin());
        path.start.x -= by * std::cos(path.direction);
        path.start.y -= by * std::sin(path.direction);
        if (keepsStations) path.startStation -= by;
    });
}

// The road given here belongs to the first job, but the works run on the other one. They carry
// over numbers such as the street or the profile points, and find the objects through the job they
// receive.
Detour anyDetour(Choices& choices, const RandomRoad& road) {
    const double by = choices.between(5, 45, 8);
    const size_t street = choices.below(road.assemblies.size());
    const auto longer = [](double by) {
        return ofLine([=](AlignmentPath& path) { path.elements.back().length += by; });
    };
    const size_t kind = choices.below(15);
    switch (kind) {
    case 0: {
        // Reversing twice gives the first direction again, so one work serves both ways.
        const Work turn = [](RandomJob& job) { lineOf(job)->reverse(); };
        return {"The road runs the other way", turn, turn, true, {.isTurned = true}};
    }
    case 1: {
        const auto count = [](double from) { return ofLine([=](AlignmentPath& path) { path.startStation += from; }); };
        return {formatText("The stations count from %g more", 10 * by), count(10 * by), count(-10 * by)};
    }
    case 2: return {formatText("The road is %g longer", by), longer(by), longer(-by)};
    // Closed to entries, because a place near the end may be gone: a road of 300 cut by 45 ends at
    // 255.
    case 3: return {formatText("The road is %g shorter", by), longer(-by), longer(by), false};
    case 4:
    case 5: {
        const bool keepsStations = kind == 4;
        return {formatText("The road begins %g earlier", by) +
                    (keepsStations ? "" : ", and its stations count from there"),
                beginEarlier(by, keepsStations),
                beginEarlier(-by, keepsStations),
                true,
                {.before = by}};
    }
    case 6: {
        // Closed to entries, because the corners of a hole are taken from the line as it lies and
        // would stay behind when it moves back.
        const auto move = [](double by) { return ofLine([=](AlignmentPath& path) { path.start.y += by; }); };
        return {formatText("The road lies %g further to the north", by), move(by), move(-by), false};
    }
    case 7:
        return {"The profile has a point more",
                ofProfile([=](const RvcDbVAlignment& profile, std::vector<ProfilePoint>& points) {
                    const double station = profile.startStation() + by;
                    // The new point lies 1 above the profile as it was. Index 1 keeps the order as
                    // long as the old second point is further than this from the start. No entry
                    // touches the profile, so the way back can erase index 1.
                    points.insert(points.begin() + 1, {station, *profile.elevationAt(station) + 1});
                }),
                ofProfile([](const auto&, std::vector<ProfilePoint>& points) { points.erase(points.begin() + 1); })};
    case 8: {
        const auto widen = [street](double factor) {
            return [=](RandomJob& job) {
                const auto assembly = open<RvcDbAssembly>(job.road->assemblies[street], Access::read);
                const auto lane = open<RvcDbSubassembly>(assembly->getSubassemblyIdsByGroup().front(), Access::write);
                // Doubling and halving are exact for floating-point numbers, so the width returns
                // without a rounding error.
                lane->setDoubleParam("Width", factor * *lane->getDoubleParam("Width"));
            };
        };
        return {formatText("The lane of street %d is twice as wide", int(street + 1)), widen(2), widen(0.5)};
    }
    case 9: {
        // The work flips whatever state it finds, so running it again restores the first one. The
        // change of unit below works alike between metre and foot.
        const Work turn = [](RandomJob& job) {
            const auto corridor = corridorOf(job);
            corridor->setCorridorStatic(!corridor->isCorridorStatic());
        };
        return {"The corridor is frozen", turn, turn};
    }
    case 10: {
        const Work turn = [](RandomJob& job) {
            const bool isMetre = linearUnit(&job.drawing()) == unit::metre;
            setLinearUnit(job.drawing(), isMetre ? unit::foot : unit::metre);
        };
        return {"The drawing is in another unit", turn, turn};
    }
    case 11: {
        const auto runAlong = [](CxDbObjectId alignment) {
            return [=](RandomJob& job) { corridorOf(job)->setBaselineAlignment(0, alignment); };
        };
        return {"The corridor runs along another line",
                [=](RandomJob& job) {
                    // The other line is as long as the road was at first. It stays in the drawing
                    // afterwards, and the way back only points the baseline at the road's own
                    // alignment again.
                    const AlignmentPath path{{0, 500}, 0, 0, {{job.road->length}}};
                    runAlong(job.drawing().add(std::make_unique<RvcDbAlignment>(path))->objectId())(job);
                },
                [=](RandomJob& job) { runAlong(job.road->road.alignment)(job); }, false};
    }
    case 12: {
        // Two points replace the whole profile, and the ones between them cannot be worked out
        // again. The full list is therefore kept from before the detour.
        const auto whole = open<RvcDbVAlignment>(road.road.profile, Access::read)->points();
        return {formatText("The profile ends %g earlier", by),
                ofProfile([=](const RvcDbVAlignment& profile, std::vector<ProfilePoint>& points) {
                    const double end = profile.endStation() - by;
                    points = {points.front(), {end, *profile.elevationAt(end)}};
                }),
                ofProfile([=](const auto&, std::vector<ProfilePoint>& points) { points = whole; })};
    }
    case 13: {
        // The way out fills this list and the way back reads it. Both are copied as functions, so
        // they share it through a pointer. It holds places in the list of assemblies and not ids,
        // which lets each step use the ids the job has then. The regions are matched by index, so
        // none may be split in between, and the detour is closed.
        const auto before = std::make_shared<std::vector<size_t>>(); // the streets that the regions belong to
        return {formatText("All regions have the assembly of street %d", int(street + 1)),
                [=](RandomJob& job) {
                    const auto corridor = corridorOf(job);
                    const CxDbObjectIdArray& assemblies = job.road->assemblies;
                    for (uint32_t region = 0; region < corridor->regionCount(0); ++region) {
                        before->push_back(std::ranges::find(assemblies, *corridor->regionAssembly(0, region)) -
                                          assemblies.begin());
                        corridor->setRegionAssembly(0, region, assemblies[street]);
                    }
                },
                [=](RandomJob& job) {
                    for (uint32_t region = 0; region < before->size(); ++region)
                        corridorOf(job)->setRegionAssembly(0, region, job.road->assemblies[before->at(region)]);
                },
                false};
    }
    default:
        return {formatText("The lane of street %d is replaced by one like it", int(street + 1)),
                [=](RandomJob& job) {
                    const auto assembly = open<RvcDbAssembly>(job.road->assemblies[street], Access::write);
                    const CxDbObjectId old = assembly->getSubassemblyIdsByGroup().front();
                    // The clone takes the place of the old lane for good. Being alike, it should
                    // measure the same, so nothing needs to be taken back.
                    assembly->replaceSubassembly(old, cloneObjects({old}).find(old));
                },
                [](RandomJob&) {}};
    }
}

/// Measures all that a job has, and its surface by what is left of it: the order of its points says nothing.
Measures measure(RandomJob& job) {
    Measures all = job.measure();
    const auto corridor = open<RvcDbCorridor>(job.road->corridor, Access::read);
    const CorridorSurface& formation = corridor->surfaces()[0];
    const auto shown = open<RvcDbSurfaceTin>(formation.surfaceEntityId, Access::read);
    std::vector<double>& amounts = all["the surface " + formation.name];
    // The first amount is the area in plan, the second the volume down to elevation 0. Both are
    // sums over triangles, so their order does not matter. Without a surface both stay 0.
    amounts = {0, 0};
    for (uint32_t i = 0; shown && i < shown->surface().triangleCount(); ++i) {
        const RvcSurfaceTin& tin = shown->surface();
        // Deleted triangles still have an index and would otherwise count towards the surface.
        if (tin.getDeletedFlag(i)) continue;
        const auto corners = tin.getPoints(i);
        const CxGePoint3d a = tin.getPoint3d(corners[0]), b = tin.getPoint3d(corners[1]),
                          c = tin.getPoint3d(corners[2]);
        const double area = std::abs((b - a).inPlan().cross((c - a).inPlan())) / 2;
        amounts[0] += area;
        // Area times mean height is the exact volume under a flat triangle: an area of 6 with
        // corners at 1, 2 and 3 gives 12.
        amounts[1] += area * (a.z + b.z + c.z) / 3;
    }
    return all;
}

} // namespace

std::string playDetours(Choices& choices) {
    // The copy is made before any entry, so both jobs start out equal.
    RandomJob job(choices, {.hasCorners = choices.oneIn(3), .hasPaths = true}), other(job);
    for (size_t count = choices.below(3); count > 0; --count) {
        const Entry entry = anyCrossSectionEntry(choices, job.road->length * choices.between(0, 0.9, 18));
        choices.tell("Both: " + entry.what);
        for (RandomJob* each : {&job, &other}) {
            edit(*each, [&](RandomJob& at) { entry.make(at, {}); });
            each->rebuild();
        }
    }
    std::vector<Entry> entries;
    for (size_t count = choices.below(4); count > 0; --count) {
        const Entry entry = anyEntry(choices, job);
        // A second entry for a topic is dropped. The other job works from last to first, so a
        // different one of the two would win there.
        if (std::ranges::count(entries, entry.topic, &Entry::topic) > 0) continue;
        entries.push_back(entry);
        choices.tell("One of two: " + entry.what);
        edit(job, [&](RandomJob& at) { entry.make(at, {}); });
        job.rebuild();
    }

    const Detour detour = anyDetour(choices, *job.road);
    const auto makeEntry = [&](const Course& course) {
        // The entry is moved out first, because pop_back destroys the element. Taking from the
        // back gives the reverse order.
        const Entry entry = std::move(entries.back());
        entries.pop_back();
        choices.tell("The other one: " + entry.what);
        edit(other, [&](RandomJob& at) { entry.make(at, course); });
    };
    // A closed detour gets all entries beforehand. With an open one a choice before each entry
    // decides whether to go on: of A, B and C, C may come now, and B and A during the detour.
    while (!entries.empty() && (!detour.isOpen || choices.oneIn(2)))
        makeEntry({});
    choices.tell("The other one: " + detour.what);
    edit(other, detour.out);
    if (choices.oneIn(2)) {
        choices.tell("He builds his road");
        other.rebuild();
    }
    if (choices.oneIn(3)) {
        choices.tell("He closes his drawing and opens it again");
        other.reopen();
    }
    // What is left is made while the detour lasts, so its stations go by the detour's Course.
    while (!entries.empty())
        makeEntry(detour.course);
    choices.tell("He takes that detour back");
    edit(other, detour.back);
    // Both are built once more after the last edit, so that neither is measured with results from
    // an earlier state.
    job.rebuild();
    other.rebuild();
    constexpr double folded = 1e-3; // a strip that is twisted has two ways to fold
    return difference(measure(job), measure(other), 0.001, folded);
}
