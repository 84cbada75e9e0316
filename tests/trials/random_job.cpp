/*
 * Builds a corridor job in a drawing from drawn numbers, and lets it be copied, reopened, rebuilt
 * and measured. The constructor keeps the numbers that build used up, and the copy constructor
 * feeds them to build again in a fresh drawing. Results leave a job through measure, as a map of
 * numbers by name, and difference compares two such maps. Ids belong to one drawing, so a change
 * of drawing goes through goOnIn, which translates them. The edits from anyLineEdit act on the
 * lines and the ground alone; rebuild then brings the corridors up to date.
 */
#include "tests/trials/random_job.h"

#include "platform/common/text.h"
#include "platform/geometry/fuzzy.h"
#include "platform/host/db/undo.h"
#include "platform/profiles/profile.h"
#include "platform/sections/earthwork.h"
#include "platform/solid/solid_entity.h"
#include "platform/surfaces/surface_entity.h"
#include "roadway/corridor/model/baseline.h"
#include "roadway/corridor/model/corridor.h"
#include "roadway/corridor/model/surface_definitions.h"
#include "roadway/corridor/rebuild/drawing_rebuild.h"
#include "roadway/quantities/criteria.h"
#include "roadway/quantities/name_mapping.h"
#include "roadway/solids/solid_export.h"
#include "roadway/solids/solid_manager.h"

#include <algorithm>
#include <cmath>

// Stops at the first mismatch. The tolerance is the larger of the length and the share of the
// number in one: with the defaults 50 may be off by 0.001, as its share is only 0.0005, and 1000
// by 0.01.
std::string difference(const Measures& one, const Measures& other, double length, double share) {
    for (const auto& [name, numbers] : one) {
        const auto found = other.find(name);
        if (found == other.end()) return "Only one has " + name;
        const std::vector<double>& others = found->second;
        if (numbers.size() != others.size())
            return formatText("%s: %zu numbers in one, %zu in the other", name, numbers.size(), others.size());
        // The comparison is negated instead of turned around, so that a NaN on either side counts
        // as a difference.
        for (size_t i = 0; i < numbers.size(); ++i)
            if (!(std::abs(numbers[i] - others[i]) <= std::max(length, share * std::abs(numbers[i]))))
                return formatText("%s: %.9g in one, %.9g in the other (number %zu)", name, numbers[i], others[i], i);
    }
    // Here the other has all names of one. If the sizes still differ it has more, and the call
    // with both exchanged returns at the first of those at the latest, so it goes no deeper.
    return one.size() == other.size() ? "" : difference(other, one, length, share);
}

// The choices may have served others before, so only the numbers that build itself draws are kept.
RandomJob::RandomJob(Choices& choices, const RandomRoad::Kind& kind) : kind_(kind) {
    const auto before = static_cast<ptrdiff_t>(choices.made().size());
    build(choices);
    made_.assign(choices.made().begin() + before, choices.made().end());
}

// The file gets a new database from its default initialiser, and build fills the rest. The result
// is the job as it was first built, without later edits. The kind has to go along, because it
// decides which numbers the road draws at all.
RandomJob::RandomJob(const RandomJob& other) : kind_(other.kind_), made_(other.made_) {
    Choices again(made_, [](const std::string&) {});
    build(again);
}

void RandomJob::build(Choices& choices) {
    const WorkingDatabase working(&drawing());
    road.emplace(drawing(), choices, kind_);
    {
        const auto corridor = open<RvcDbCorridor>(road->corridor, Access::write);
        // addSurface returns the new count of surfaces, so one less is the index of this one.
        corridor->addSurfaceCode(corridor->addSurface("Formation") - 1, RvcDbCorridor::SurfaceCodes::ofLinks, "Datum",
                                 true);
        corridor->rebuildAll(false);
    }
    RvcCorridorSolidExportRequest request(road->corridor);
    request.exportLinks = false;
    request.selectAll();
    request.settings.selection.refreshFlag = 0; // new regions get solids too
    exportSolids(request);
    open<RvcDbCorridorSolidMgr>(RvcDbCorridorSolidMgr::getManagerId(drawing(), true), Access::write)
        ->keep(road->corridor, request.settings, std::move(request.results));

    // Two to four sample lines at multiples of a twentieth of the length, clear of both ends.
    for (size_t count = 2 + choices.below(3); count > 0; --count)
        road->cut(road->length * choices.between(0.05, 0.95, 18));
    sampleLines = objectsOf<RvcDbSampleLineGroup>(&drawing()).front();
    addEarthwork(sampleLines, road->road.ground, road->corridor);
}

// The new drawing is read before goOnIn lets go of the old one. If saving or reading fails, the
// exception leaves the job on its old drawing, with ids that still fit.
void RandomJob::reopen() {
    auto opened = std::make_unique<CxDbDatabase>();
    std::string bytes;
    const std::string name = drawing().fileName(); // others are looked for beside it
    const bool isOpen = name.empty() ? !drawing().writeBytes(bytes) && !opened->readBytes(std::move(bytes))
                                     : !drawing().save() && !opened->read(name);
    if (!isOpen) throw std::runtime_error("The drawing cannot be opened again.");
    goOnIn(std::move(opened));
}

// The copy must have kept the handles, for they alone link an old id to a new one. The file is
// assigned last, because that destroys the drawing to which the ids belong until then.
void RandomJob::goOnIn(std::unique_ptr<CxDbDatabase> copy) {
    road->moveTo(*copy);
    sampleLines = copy->getCxDbObjectId(sampleLines.handle());
    file = std::move(copy);
}

void RandomJob::rebuild() {
    const WorkingDatabase working(&drawing());
    const CommandScope command(drawing(), "REBUILD");
    rebuildCorridorsInDependencyOrder(drawing(), false);
}

Measures RandomJob::measure() {
    const WorkingDatabase working(&drawing());
    Measures measures;
    for (const CxDbObjectId each : objectsOf<RvcDbCorridor>(&drawing()))
        measureRoad(*open<RvcDbCorridor>(each, Access::read), measures);
    measureEarthwork(sampleLines, measures);
    const auto manager =
        open<RvcDbCorridorSolidMgr>(RvcDbCorridorSolidMgr::getManagerId(drawing(), true), Access::read);
    for (const RvcCorridorSolidRecord& record : manager->solidsOf(road->corridor)) {
        // Solids with the same codes add up to one number, so two of 30 and 20 measure like one of
        // 50. The first resize puts a zero there, later ones leave the sum alone.
        std::vector<double>& volume = measures["the solids of " + join(record.codes.names(), ", ")];
        volume.resize(1);
        volume[0] += open<BodyEntity>(record.solidId, Access::read)->body().volume();
    }
    return measures;
}

void measureRoad(const RvcDbCorridor& corridor, Measures& measures) {
    const auto add = [&](const std::string& name, const CxGePoint3d& point) {
        measures[name].insert(measures[name].end(), {point.x, point.y, point.z});
    };
    // The reference stays valid while add brings in new names, since a std::map does not move its
    // elements.
    std::vector<double>& stations = measures["the sections"];
    std::map<std::string, std::vector<const RvcCorridorFeatureLine*>> lines;
    for (const CorridorBaseline& baseline : corridor.imp().baselines) {
        for (const CorridorRegion& region : baseline.regions)
            for (const auto& [station, result] : region.stationData())
                stations.push_back(station);
        // Lines without points are left out because beginsBefore reads the first point.
        for (const BaselineFeatureLines& set : baseline.featureLines)
            for (const auto& [code, ofCode] : set.linesByCode)
                for (const RvcCorridorFeatureLine& line : ofCode)
                    if (!line.points.empty()) lines[code].push_back(&line);
    }
    // Regions, and lines with them, are numbered in the order in which they came. Here lines stand as they begin in
    // plan. Rounding must not decide: lines that begin side by side have the same x but for that.
    const auto beginsBefore = [](const RvcCorridorFeatureLine* a, const RvcCorridorFeatureLine* b) {
        constexpr RvcGeUtils::FuzzyLess isLess{0.01};
        const CxGePoint3d &one = a->points.front().location, &other = b->points.front().location;
        return isLess(one.x, other.x) || (!isLess(other.x, one.x) && isLess(one.y, other.y));
    };
    for (auto& [code, ofCode] : lines) {
        std::ranges::stable_sort(ofCode, beginsBefore);
        for (const RvcCorridorFeatureLine* line : ofCode)
            for (const auto& point : line->points)
                add("the line " + code, point.location);
    }
    std::ranges::sort(stations);
    for (const CorridorSurface& surface : corridor.surfaces()) {
        const auto shown = open<RvcDbSurfaceTin>(surface.surfaceEntityId, Access::read);
        for (uint32_t i = 0; shown && i < shown->surface().getNumberOfPoints(); ++i)
            add("the surface " + surface.name, shown->surface().getPoint3d(i));
    }
}

void measureEarthwork(CxDbObjectId sampleLines, Measures& measures) {
    const auto group = open<RvcDbSampleLineGroup>(sampleLines, Access::read);
    const CxDbObjectId criteria = RvcDbQuantityTakeoffCriteria::getDefaultCriteriaId(sampleLines.database(), true);
    for (const EarthworkMaterial& material : computeEarthwork(*group, makeMaterialList(criteria, sampleLines)))
        for (const EarthworkStation& at : material.stations) {
            // Each station gives three numbers. When difference names number 7, counted from 0, it
            // means the area at the third station.
            std::vector<double>& table = measures["the table of " + material.name];
            table.insert(table.end(), {at.station, at.area, at.cumulated});
        }
}

std::vector<GeneratedSolid> solidsBetween(const RvcDbCorridor& corridor, const StationSpan& stretch) {
    RvcCorridorSolidBaselineEntry entry = buildBaselineEntry(corridor, 0, {});
    // Each region is clipped to the stretch first and judged afterwards. For a stretch from 30 to
    // 60, a region from 40 to 100 becomes 40 to 60, while one from 100 to 150 becomes 100 to 60, a
    // negative length, and is dropped.
    for (RvcCorridorSolidRegionGroup& group : entry.groups)
        std::erase_if(group.regions, [&](RvcCorridorSolidRegionEntry& region) {
            region.span = {std::max(region.span.start, stretch.start), std::min(region.span.end, stretch.end)};
            return region.span.end - region.span.start < corridorTolerance;
        });
    return generateSolids(corridor, {entry}).solids;
}

void addEarthwork(CxDbObjectId sampleLines, CxDbObjectId ground, CxDbObjectId corridor) {
    const auto group = open<RvcDbSampleLineGroup>(sampleLines, Access::write);
    group->addSource({.object = {ground}});
    // The corridor must have a surface by now: the first one is taken, by its guid.
    group->addSource({.object = {corridor},
                      .kind = RvcSampledObjectInfo::corridorSurface,
                      .surfaceKey = open<RvcDbCorridor>(corridor, Access::read)->surfaces()[0].guid});
}

LineEdit anyLineEdit(Choices& choices) {
    using Path = std::function<void(AlignmentPath&, double metre)>;
    // Wraps a change of the path into an edit that takes the path out, changes it and sets it as a
    // whole. Everything is captured by value, so the edit outlives this function.
    const auto ofPath = [](const std::string& what, const Path& change) -> LineEdit {
        return {what, &SampleRoad::alignment, false, [=](const SampleRoad& road, double metre) {
                    const auto alignment = open<RvcDbAlignment>(road.alignment, Access::write);
                    AlignmentPath path = alignment->path();
                    change(path, metre);
                    alignment->setPath(std::move(path));
                }};
    };
    const auto ofProfile = [](const std::string& what,
                              const std::function<void(std::vector<ProfilePoint>&, double metre)>& change) -> LineEdit {
        return {what, &SampleRoad::profile, false, [=](const SampleRoad& road, double metre) {
                    const auto profile = open<RvcDbVAlignment>(road.profile, Access::write);
                    std::vector<ProfilePoint> points = profile->points();
                    change(points, metre);
                    profile->setPoints(std::move(points));
                }};
    };
    switch (choices.below(7)) {
    case 0: {
        const double more = choices.between(5, 45, 8);
        return ofPath(formatText("The road is %g longer", more),
                      [=](AlignmentPath& path, double metre) { path.elements.back().length += more * metre; });
    }
    case 1: {
        // Never as much as a few edits before may have added at the other end: a straight road looks then as if it had
        // been moved along itself, and who refers to it cannot tell.
        const double less = choices.between(5.5, 45.5, 8);
        // The last part of a new road is at least 49.9997 long, so where a metre is one unit,
        // taking off 45.5 still leaves more than 4.
        return ofPath(formatText("The road is %g shorter", less),
                      [=](AlignmentPath& path, double metre) { path.elements.back().length -= less * metre; });
    }
    case 2: {
        const double by = choices.between(1, 9, 8);
        // The elements hold only lengths, curvatures and corners, so moving the start moves the
        // whole line and leaves the stations as they are.
        LineEdit edit = ofPath(formatText("The road lies %g further to the north", by),
                               [=](AlignmentPath& path, double metre) { path.start.y += by * metre; });
        edit.movesRoad = true;
        return edit;
    }
    case 3: {
        const double by = choices.between(100, 900, 8);
        return ofPath(formatText("The stations count from %g more", by),
                      [=](AlignmentPath& path, double metre) { path.startStation += by * metre; });
    }
    case 4: {
        const double by = choices.between(0.5, 2, 3);
        // Only the last point rises, so the grade changes from the point before it: 10 to 14 over
        // 200 is 0.02, and 2 higher makes it 0.03.
        return ofProfile(
            formatText("The road ends %g higher", by),
            [=](std::vector<ProfilePoint>& points, double metre) { points.back().elevation += by * metre; });
    }
    case 5: {
        const double level = choices.between(7, 15, 8);
        return {formatText("A new survey: the ground lies at %g", level), &SampleRoad::ground, false,
                [=](const SampleRoad& road, double metre) {
                    const auto ground = open<RvcDbSurfaceTin>(road.ground, Access::write);
                    // Hills go with the old points; the four new corners give level ground.
                    ground->editSurface().clearData();
                    ground->editSurface().addPointArray(groundOfSite(level * metre, 0, metre));
                }};
    }
    default:
        return {"The road runs the other way", &SampleRoad::alignment, true,
                [](const SampleRoad& road, double) { open<RvcDbAlignment>(road.alignment, Access::write)->reverse(); }};
    }
}
