#include "platform/alignments/alignment.h"
#include "platform/common/text.h"
#include "platform/host/db/undo.h"
#include "roadway/corridor/model/baseline.h"
#include "roadway/corridor/model/corridor.h"
#include "roadway/corridor/model/surface_definitions.h"
#include "roadway/subassembly/subassembly.h"
#include "tests/trials/random_job.h"
#include "tests/trials/trials.h"

#include <cmath>

namespace {

struct Part {
    std::string name;
    CxDbObjectId id;
};

/// Adds a line that follows the road beside it, and lets all lanes reach to that. Gives its handle.
CxDbHandle addEdge(RandomJob& job, double offset) {
    const WorkingDatabase working(&job.drawing());
    const CommandScope command(job.drawing(), "EDGE");
    const auto edge = job.drawing().add(std::make_unique<RvcDbAlignment>());
    const OffsetAlignmentData data{
        .parent = job.road->road.alignment, .offset = offset, .range = {.fromParentStart = true, .toParentEnd = true}};
    if (edge->setOffsetData(data)) throw std::runtime_error("The road has no edge.");
    const auto corridor = open<RvcDbCorridor>(job.road->corridor, Access::write);
    for (uint32_t i = 0; i < corridor->regionCount(0); ++i)
        for (const CxDbObjectId part : corridor->imp().baselines[0].regions[i].assemblyData.getSubassemblyIds())
            if (open<RvcDbSubassembly>(part, Access::read)->subassemblyName().starts_with("Lane"))
                corridor->setRegionTarget({0, i, part, ParamKind::offsetTargets}, "Lane Edge", {edge->objectId()});
    return edge->objectId().handle();
}

/// Something of a job that a user may erase for a while.
Part anyPart(const RandomJob& job, CxDbHandle edge, size_t choice) {
    const RandomRoad& road = *job.road;
    switch (choice) {
    case 0: return {"ground", road.road.ground};
    case 1: return {"profile", road.road.profile};
    case 2: return {"alignment", road.road.alignment};
    case 3: return {"first assembly", road.assemblies.front()};
    case 4: return {"last assembly", road.assemblies.back()};
    case 5: return {"corridor", road.corridor};
    case 6: return {"surface", open<RvcDbCorridor>(road.corridor, Access::read)->surfaces()[0].surfaceEntityId};
    case 7: return {"group of sample lines", job.sampleLines};
    case 8: return {"first sample line", open<RvcDbSampleLineGroup>(job.sampleLines, Access::read)->sampleLines()[0]};
    default: return {"edge of the road", job.drawing().getCxDbObjectId(edge)};
    }
}
constexpr size_t partCount = 10; // without an edge one less

void erase(RandomJob& job, const Part& part, bool erasing) {
    const WorkingDatabase working(&job.drawing());
    const CommandScope command(job.drawing(), erasing ? "ERASE" : "OOPS");
    open<CxDbObject>(part.id, Access::write, {.acceptErased = true})->erase(erasing);
}

void edit(RandomJob& job, const LineEdit& edit) {
    const WorkingDatabase working(&job.drawing());
    const CommandScope command(job.drawing(), "EDIT");
    edit.apply(job.road->road, 1);
}

/// A region of a road, open for write, as long as it is there.
struct OpenRegion {
    Opened<RvcDbCorridor> corridor;
    std::optional<uint32_t> index;

    OpenRegion(const RandomJob& job, const Guid& guid)
        : corridor(open<RvcDbCorridor>(job.road->corridor, Access::write)) {
        if (corridor && corridor->baselineCount() > 0) index = corridor->regionIndexFromGuid(0, guid);
    }
    explicit operator bool() const { return index.has_value(); }
    const CorridorRegion& operator*() const { return corridor->imp().baselines[0].regions[*index]; }
};

/// A change of the road itself, in the region that had this number at first.
struct RoadEdit {
    std::string what;
    size_t region = 0;
    /// Changes the region. False: it lacks what is to be changed.
    std::function<bool(const RandomJob&, OpenRegion&)> apply;
};

RoadEdit anyRoadEdit(Choices& choices, size_t regions) {
    const size_t region = choices.below(regions);
    const auto number = static_cast<int>(region + 1);
    switch (choices.below(5)) {
    case 0: {
        const bool atStart = choices.oneIn(2);
        const double by = choices.between(5, 25, 4);
        return {
            formatText("Region %d %s %g %s", number, atStart ? "begins" : "ends", by, atStart ? "later" : "earlier"),
            region, [=](const RandomJob&, OpenRegion& changed) {
                const auto [start, end] = changed.corridor->imp().baselines[0].regionSpan(*changed.index);
                if (end - start < by + 5) return false;
                return atStart ? changed.corridor->setRegionStartStation(0, *changed.index, start + by, false)
                               : changed.corridor->setRegionEndStation(0, *changed.index, end - by, false);
            }};
    }
    case 1: {
        const size_t other = choices.below(regions);
        return {formatText("Region %d gets the assembly of region %d", number, static_cast<int>(other + 1)), region,
                [=](const RandomJob& job, OpenRegion& changed) {
                    const CxDbObjectId assembly = job.road->assemblies[other];
                    return assembly.isAlive() && changed.corridor->setRegionAssembly(0, *changed.index, assembly);
                }};
    }
    case 2: {
        const double width = choices.between(3, 6, 6);
        return {formatText("The lane of region %d becomes %g wide", number, width), region,
                [=](const RandomJob&, OpenRegion& changed) {
                    const CxDbObjectIdArray all = (*changed).assemblyData.getSubassemblyIds();
                    const auto lane = open<RvcDbSubassembly>(all.front(), Access::write);
                    return lane && lane->setDoubleParam("Width", width);
                }};
    }
    case 3: {
        const double width = choices.between(3, 6, 6), share = choices.between(0, 1, 8);
        return {formatText("At one station of region %d the lane becomes %g wide", number, width), region,
                [=](const RandomJob&, OpenRegion& changed) {
                    const auto& results = (*changed).stationData();
                    if (results.empty()) return false;
                    const auto place = static_cast<ptrdiff_t>(share * static_cast<double>(results.size() - 1));
                    const double station = std::next(results.begin(), place)->first;
                    const CxDbObjectId lane = (*changed).assemblyData.getSubassemblyIds().front();
                    auto* value = changed.corridor->overrideSubassemblyParamAtStation(
                        {.station = station, .subassembly = lane, .region = changed.index}, "Width", ParamKind::real);
                    return value && value->set(width);
                }};
    }
    default: {
        const double share = choices.between(0.1, 0.9, 8);
        return {formatText("Region %d has a gate", number), region, [=](const RandomJob&, OpenRegion& changed) {
                    const auto [start, end] = changed.corridor->imp().baselines[0].regionSpan(*changed.index);
                    return changed.corridor->setBaselineAddedStations(0, {{std::lerp(start, end, share), "Gate"}});
                }};
    }
    }
}

/// Changes a region, if it is there. False: it could not be done.
bool edit(const RandomJob& job, const Guid& region, const RoadEdit& edit) {
    const WorkingDatabase working(&job.drawing());
    const CommandScope command(job.drawing(), "EDIT");
    OpenRegion changed(job, region);
    return changed && edit.apply(job, changed);
}

/// The stations at which a region has results, each with the subassemblies there.
std::vector<std::pair<double, std::vector<CxDbHandle>>> resultsOf(const RandomJob& job, const Guid& guid) {
    std::vector<std::pair<double, std::vector<CxDbHandle>>> all;
    if (const OpenRegion region(job, guid); region)
        for (const auto& [station, result] : (*region).stationData())
            for (all.emplace_back().first = station; const auto& [subassembly, record] : result.records())
                all.back().second.push_back(subassembly.id().handle());
    return all;
}

} // namespace

std::string playReturns(Choices& choices) {
    RandomJob job(choices), other(job);
    std::vector<Guid> regions[2]; // of both, in the order in which they lie at first
    for (const RandomJob* each : {&job, &other})
        for (const CorridorRegion& region :
             open<RvcDbCorridor>(each->road->corridor, Access::read)->imp().baselines[0].regions)
            regions[each == &other].push_back(region.stations.guid);
    std::optional<CxDbHandle> edge;
    if (choices.oneIn(3)) {
        const double offset = choices.between(4, 8, 4);
        choices.tell(formatText("The lanes reach to a line %g beside the road", offset));
        for (RandomJob* each : {&job, &other})
            edge = addEdge(*each, offset);
    }
    for (size_t count = 1 + choices.below(3); count > 0; --count) {
        const Part part = anyPart(other, edge.value_or(CxDbHandle()), choices.below(partCount - !edge));
        choices.tell("One of two erases the " + part.name);
        const size_t before = other.drawing().undo().undoCount();
        erase(other, part, true);
        const bool isUndone = choices.oneIn(4);
        if (choices.oneIn(3)) {
            choices.tell("He builds his road");
            other.rebuild();
        }
        for (size_t edits = choices.below(3); edits > 0; --edits) {
            if (choices.oneIn(2)) {
                const RoadEdit change = anyRoadEdit(choices, regions[0].size());
                if (resultsOf(job, regions[0][change.region]) != resultsOf(other, regions[1][change.region]) ||
                    !edit(other, regions[1][change.region], change))
                    continue;
                choices.tell((isUndone ? "He alone: " : "Both: ") + change.what);
                if (!isUndone && !edit(job, regions[0][change.region], change)) return "Only one of them can do that.";
                continue;
            }
            const LineEdit change = anyLineEdit(choices);
            if (!(other.road->road.*change.changed).isAlive()) continue;
            choices.tell((isUndone ? "He alone: " : "Both: ") + change.what);
            if (!isUndone) edit(job, change);
            edit(other, change);
        }
        if (!isUndone) {
            choices.tell("He brings back the " + part.name);
            erase(other, part, false);
            continue;
        }
        choices.tell("He undoes all that");
        const WorkingDatabase working(&other.drawing());
        while (other.drawing().undo().undoCount() > before)
            other.drawing().undo().undo();
    }
    if (choices.oneIn(3)) {
        choices.tell("He closes his drawing and opens it again");
        other.reopen();
    }
    job.rebuild();
    other.rebuild();
    return difference(job.measure(), other.measure());
}
