/*
 * Plays one random trial on a corridor: what is measured on its sections and in a stretch of it
 * must stay the same while things happen to the drawing that should not change the road. The trial
 * builds a road whose lanes run code defined here, measures it, then lets a few events drawn from
 * a table happen and measures again after each. A Desk passes through all of this and its road
 * pointer names the drawing under test, so an event that makes a copy moves the pointer on. At the
 * end one lane is removed by hand, and the stretch is measured whole and in two parts, which must
 * add up.
 */
#include "platform/common/text.h"
#include "platform/host/db/clone.h"
#include "platform/host/db/undo.h"
#include "platform/settings/units.h"
#include "platform/subassemblycode/loader.h"
#include "roadway/codefiles/file_info_cache.h"
#include "roadway/common/station_range.h"
#include "roadway/corridor/model/baseline.h"
#include "roadway/corridor/model/corridor.h"
#include "roadway/quantities/pay_item_quantities.h"
#include "roadway/sectioncorridor/section_corridor.h"
#include "roadway/styles/code_set_style.h"
#include "roadway/subassembly/run/section_code.h"
#include "roadway/subassembly/subassembly.h"
#include "tests/support/scratch_folder.h"
#include "tests/trials/random_job.h"
#include "tests/trials/trials.h"

#include <algorithm>
#include <cmath>
#include <iterator>
#include <memory>
#include <tuple>

namespace {

const RvcPayItemId pavement{"401"};

/// The user's own lane, which is wider where the ground is higher. The stock library has a class of that name too,
/// which draws another one.
struct OwnLane : Subassembly::Code {
    static constexpr Subassembly::Length width{"Width", 3.5, 12};
    static constexpr Subassembly::Target ground{"Ground", Subassembly::Target::surface};
    void inputs(Subassembly::Declaration& declare) const override { declare(Subassembly::side, width); }
    void targets(Subassembly::Declaration& declare) const override { declare(ground); }
    void draw(Subassembly::CrossSection& section) const override {
        // A missing ground counts as 0 and leaves the plain width. With a width of 3.5 and a
        // ground value of 10 the lane ends at 3.5 + 10 / 20 = 4.
        const double end = section[width] + section.ground(ground, 0).value_or(0) / 20;
        const auto crown = section.point(0, 0, {"Crown"}), edge = section.point(end, -0.1, {"ETW"});
        const auto below = section.point(end, -0.6), base = section.point(0, -0.5);
        // The four links close a ring from the crown out to the edge, down, back and up. It is 0.5
        // high at both ends, so a lane that ends at 4 has an area of 2. The top link carries the
        // code that gets the pay item, and the shape carries the same one.
        section.shape({section.link({crown, edge}, {"Top", "Pave1"}), section.link({edge, below}),
                       section.link({below, base}, {"Datum"}), section.link({base, crown})},
                      {"Pave1"});
    }
};

/// The drawing with the road, and those that stand beside it.
struct Desk {
    // Declared first because the library is written into it, and so that it outlives the drawings:
    // members are destroyed in reverse order.
    ScratchFolder folder;
    const RvcFilename library = folder.write("Own.dll", "the user's own lane");
    // Held by pointer, so that a drawing keeps its address when the list grows; the road pointer
    // and references from add() rely on that.
    std::vector<std::unique_ptr<CxDbDatabase>> drawings;
    CxDbDatabase* road = nullptr; // the last copy of it

    // Must be set before the first add(), which reads it for each new drawing.
    bool isInFeet = false;

    CxDbDatabase& add() {
        CxDbDatabase& drawing = *drawings.emplace_back(std::make_unique<CxDbDatabase>());
        if (isInFeet) setLinearUnit(drawing, unit::foot);
        return drawing;
    }
    // Looks the corridor up anew on each call, so it follows the road pointer to a copy. The
    // drawing must hold a corridor, or at() throws.
    Opened<RvcDbCorridor> corridor(Access access = Access::read) const {
        return open<RvcDbCorridor>(objectsOf<RvcDbCorridor>(road).at(0), access);
    }
    // Wraps the work in one command, so that a single undo can take back all of it.
    template <class Work> void command(const Work& work) const {
        const CommandScope command(*road, "EDIT");
        work();
    }
};

/// Lets all lanes run the user's own code.
void useOwnLanes(const Desk& desk) {
    RvcDotNetUtils::trust(desk.folder);
    // The file holds only a line of text; the code for its class is supplied here, and must be
    // before the lanes below are run.
    RvcDotNetUtils::offer(desk.library, {{"Subassembly.Lane", Subassembly::makeCode<OwnLane>}});
    desk.command([&] {
        for (const CxDbObjectId id : objectsOf<RvcDbSubassembly>(desk.road))
            if (const auto lane = open<RvcDbSubassembly>(id, Access::write);
                lane->getAssemblyAndClassName().className == "Subassembly.Lane") {
                lane->setAssemblyAndClassName({desk.library, "Subassembly.Lane"});
                lane->runInLayout();
            }
    });
    // The lanes have only run in their assemblies so far. The corridor takes up their new shape
    // with this rebuild.
    desk.command([&] { desk.corridor(Access::write)->rebuildAll(true); });
}

// ---- What is measured

double pavementIn(const RvcDbCorridor& corridor, const StationSpan& stretch) {
    return getPayItemQuantityTotal(
        corridor, {.item = pavement, .alignment = *corridor.baselineAlignmentId(0), .span = stretch, .inPlan = true});
}

// Has the same signature as pavementIn, so that compareParts can go through both in one loop.
double volumeIn(const RvcDbCorridor& corridor, const StationSpan& stretch) {
    double volume = 0;
    for (const GeneratedSolid& solid : solidsBetween(corridor, stretch))
        volume += solid.body.volume();
    return volume;
}

/// What must stay: the points of all sections, and pavement and solids in a stretch.
Measures measure(const Desk& desk, const StationSpan& stretch) {
    Measures found;
    for (const CxDbObjectId id : objectsOf<RvcDbSectionCorridor>(desk.road)) {
        // The name comes from the count before the insertion: "section 1", then "section 2". A
        // section without points keeps an empty list, which playStretches looks for.
        std::vector<double>& points = found[formatText("section %zu", found.size() + 1)];
        open<RvcDbSectionCorridor>(id, Access::read)->forEachSection([&](const auto&, const auto& section) {
            for (const auto& [subassembly, data] : section.records())
                for (const RvcSubassemblyPointData& point : data.points())
                    points.insert(points.end(), {point.y, point.z});
        });
    }
    found["the pavement"] = {pavementIn(*desk.corridor(), stretch)};
    found["the solids"] = {volumeIn(*desk.corridor(), stretch)};
    return found;
}

/// Takes the first lane out of one cross-section by hand and measures the stretch whole and in two parts.
std::string compareParts(const Desk& desk, const StationSpan& stretch, double middle) {
    desk.command([&] {
        const auto corridor = desk.corridor(Access::write);
        const CorridorRegion& region = corridor->imp().baselines[0].regions[0];
        // Takes the entry in the middle: of 9 stations the one at index 4, with four on either
        // side.
        const double station = std::next(region.stationData().begin(), region.stationData().size() / 2)->first;
        corridor->removeSubassemblyAtStation({0, station, region.assemblyData.getSubassemblyIds().front()});
    });
    // A part that is shorter than stations must lie apart counts for nothing. Where solids are cut, their edges lie on
    // the bend, and not on the straight line between the cross-sections.
    const double shortPart = corridorTolerance / std::max(stretch.end - stretch.start, corridorTolerance);
    // Pavement gets no allowance for bends, solids get 5 percent: with a whole of 200 the parts
    // may differ by 10, plus the share for a short part.
    for (const auto& [what, in, bends] :
         {std::tuple("pavement", &pavementIn, 0.0), std::tuple("solids", &volumeIn, 0.05)}) {
        const double whole = in(*desk.corridor(), stretch);
        const double parts =
            in(*desk.corridor(), {stretch.start, middle}) + in(*desk.corridor(), {middle, stretch.end});
        // The comparison is negated so that a result that is not a number fails as well.
        if (!(std::abs(parts - whole) <= (bends + shortPart) * whole + 1e-6))
            return formatText("Without a lane at one station: %s of %.6f, and %.6f in two parts", what, whole, parts);
    }
    return {};
}

// ---- What happens to the road, though nobody builds it anew

void freeze(Desk& desk) {
    desk.command([&] { desk.corridor(Access::write)->setCorridorStatic(true); });
}
void takeLibraryAway(Desk& desk) {
    // Removing a file that is already gone does no harm, so this event may be drawn twice. From
    // then on isAsBuilt is false, and the events that need a build do nothing.
    std::filesystem::remove(desk.folder.path() / "Own.dll");
    RvcSAFileInfoCache::Instance().clearCacheToSyncManualChanges();
}
void editAssemblies(Desk& desk) {
    desk.command([&] {
        for (const CxDbObjectId id : objectsOf<RvcDbSubassembly>(desk.road))
            if (const auto part = open<RvcDbSubassembly>(id, Access::write); part->setDoubleParam("Width", 7))
                part->runInLayout();
    });
}
/// Whether the road would come out now as it was built.
bool isAsBuilt(const Desk& desk) {
    // Each of these conditions rules out a rebuild that could be compared with the first measures:
    // the lanes' library is gone, the corridor is frozen, or it is not up to date.
    const auto corridor = desk.corridor();
    return std::filesystem::exists(desk.folder.path() / "Own.dll") && !corridor->imp().isCorridorStatic() &&
           corridor->imp().buildState() == BuildState::upToDate;
}
void editSectionsByHand(Desk& desk) {
    if (!isAsBuilt(desk)) return; // nobody could compute again what lay beside the edited section
    const auto& regions = desk.corridor()->imp().baselines[0].regions;
    for (uint32_t region = 0; region < regions.size(); ++region) {
        const auto& results = regions[region].stationData();
        const double station = std::next(results.begin(), results.size() / 2)->first;
        const CxDbObjectId lane = regions[region].assemblyData.getSubassemblyIds().front();
        desk.command([&] {
            desk.corridor(Access::write)->movePointsAtStation({0, station, lane}, std::nullopt, 0.5, -0.5);
        });
        // One undo matches the one command above, so each region is restored before the next one
        // is edited.
        desk.road->undo().undo();
    }
}
/// Does something to the road, builds it, takes that back and builds the road once more.
template <class Work> void buildAndUndo(Desk& desk, const Work& work) {
    if (!isAsBuilt(desk) || desk.drawings.size() > 1) return; // a copy may lack the ground
    const auto build = [&] { desk.command([&] { desk.corridor(Access::write)->rebuildAll(false); }); };
    work(desk);
    build();
    // Goes back until nothing is left to undo, which includes the commands of earlier events, such
    // as a new colour. It stops short of building the road only because playStretches clears the
    // undo list first.
    while (desk.road->undo().undo() == Crvx::eOk) {
    }
    // The undo has restored the inputs, so this build must give the first measures again.
    build();
}
void editAndUndo(Desk& desk) { buildAndUndo(desk, editAssemblies); }
void reverseAndUndo(Desk& desk) {
    buildAndUndo(desk, [](Desk& desk) {
        desk.command([&] { open<RvcDbAlignment>(*desk.corridor()->baselineAlignmentId(0), Access::write)->reverse(); });
    });
}
void writeOutRoad(Desk& desk) {
    CxDbObjectIdArray all = objectsOf<RvcDbCorridor>(desk.road);
    for (const CxDbObjectIdArray& more : {objectsOf<RvcDbSampleLine>(desk.road), objectsOf<RvcDbSection>(desk.road)})
        all.insert(all.end(), more.begin(), more.end());
    // The new drawing becomes the one under test, and the list keeps the older ones alive beside
    // it.
    desk.road = desk.drawings.emplace_back(writeOut(all)).get();
}
void paste(Desk& desk) {
    // add() sets the unit before anything is inserted, so both drawings agree on it.
    CxDbDatabase& other = desk.add();
    insertDrawing(other, *desk.road);
    desk.road = &other;
}
void openBeside(Desk& desk) {
    // The name is the number of drawings so far, "1.road" for the first copy. As each copy adds a
    // drawing, no name comes twice.
    const std::string file = desk.folder.path() / formatText("%zu.road", desk.drawings.size());
    desk.road->save(file);
    CxDbDatabase& other = desk.add();
    other.read(file);
    desk.road = &other;
}
void colour(Desk& desk) {
    desk.command([&] { desk.corridor(Access::write)->setColor(CxCmColor::index(3)); });
}
// An event leaves the road pointer at the drawing to be measured next. Some return at once when
// their conditions do not hold, though their text has been told by then.
struct Event {
    const char* told;
    void (*happen)(Desk& desk);
};
constexpr Event events[]{
    {"The corridor gets another colour", colour},
    {"The corridor is frozen", freeze},
    {"The library goes away", takeLibraryAway},
    {"The assemblies are edited, and nothing is built", editAssemblies},
    {"A point is moved by hand in each region, and that is undone", editSectionsByHand},
    {"The assemblies are edited, the road is built, both are undone, and it is built again", editAndUndo},
    {"The road is reversed and built, both are undone, and it is built again", reverseAndUndo},
    {"The road is written out", writeOutRoad},
    {"The drawing is inserted into another one", paste},
    {"The drawing is saved, and opened beside the first one", openBeside},
};

} // namespace

std::string playStretches(Choices& choices) {
    Desk desk;
    desk.isInFeet = choices.oneIn(5);
    if (desk.isInFeet) choices.tell("The drawings are in feet");
    CxDbDatabase& first = desk.add();
    desk.road = &first;
    const WorkingDatabase working(&first);
    const RandomRoad road(first, choices);
    useOwnLanes(desk);
    {
        // Pavement is counted by pay item, so the code on the lane's top link needs one before the
        // first measurement.
        const auto styles = open<RvcDbRoadwayStyleSet>(desk.corridor()->codeSetStyleId(), Access::write);
        styles->editStyles().of(ElementKind::link).codes["Pave1"].payItems = {pavement};
    }
    for (size_t lines = 1 + choices.below(3); lines > 0; --lines) {
        const double station = choices.between(20, road.length - 20, 997), turn = choices.oneIn(3) ? 0.3 : 0;
        choices.tell(formatText("A sample line at %.6f%s", station, turn == 0 ? "" : ", askew"));
        road.cut(station, turn);
    }
    const double a = choices.between(0, road.length, 991), b = choices.between(road.length, 0, 983);
    // The two stations are drawn independently, and put in order here: 80 and 30 give the stretch
    // from 30 to 80.
    const StationSpan stretch{std::min(a, b), std::max(a, b)};
    choices.tell(formatText("The stretch from %.6f to %.6f", stretch.start, stretch.end));
    // Keeps the undo loop in buildAndUndo from taking back the road, its lanes and its sample
    // lines.
    first.undo().clear();
    const Measures before = measure(desk, stretch);
    if (std::ranges::any_of(before, [](const auto& each) { return each.second.empty(); }))
        return "A line cuts nothing.";
    // Measures whatever drawing the road pointer names at the time of the call, always against the
    // measures of the first one.
    const auto compare = [&] { return difference(before, measure(desk, stretch), 1e-7, 1e-9); };
    for (size_t count = 1 + choices.below(3); count > 0; --count) {
        const Event& event = choices.oneOf(events);
        choices.tell(event.told);
        event.happen(desk);
        // Compared before the colour changes too, so that the message tells whether the event
        // itself or the later update made the difference.
        if (const std::string fault = compare(); !fault.empty()) return fault;
        colour(desk); // what is made from the corridor looks at it again
        if (const std::string fault = compare(); !fault.empty())
            return "After the corridor got another colour: " + fault;
    }
    // Comes last because it removes a lane without undoing that, after which the first measures no
    // longer hold.
    return compareParts(desk, stretch, choices.between(stretch.start, stretch.end, 97));
}
