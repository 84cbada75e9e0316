// Nothing that users entered is lost: every edit of a road, and of all that it is built from, is built and undone.
#include "platform/featurelines/feature_line.h"
#include "platform/framework/registry.h"
#include "platform/host/db/polyline.h"
#include "platform/profiles/feature_line_alignment.h"
#include "platform/services/event_log.h"
#include "platform/surfaces/surface_entity.h"
#include "roadway/corridor/editing/region_split.h"
#include "roadway/corridor/model/surface_definitions.h"
#include "roadway/corridor/rebuild/drawing_rebuild.h"
#include "roadway/corridor/rebuild/target_parameters.h"
#include "roadway/styles/code_set_style.h"
#include "tests/roadway/corridor/rebuild/rebuild_fixture.h"
#include "tests/support/reopened.h"
#include "tests/support/road_lines.h"

#include <cstdlib>

namespace {

/// A road of two regions with everything that a user can enter in it.
struct EditedRoad : RebuildTest {
    struct Street : Subassembly::Code {
        static constexpr Subassembly::Target kerb{"Kerb", Subassembly::Target::offset},
            ground{"Ground", Subassembly::Target::surface};
        static constexpr Subassembly::Length width{"Width", 4, 4};
        void targets(Subassembly::Declaration& declare) const override { declare(kerb, ground); }
        void inputs(Subassembly::Declaration& declare) const override { declare(width); }
        void draw(Subassembly::CrossSection& section) const override {
            const double end = section.width(kerb, width);
            const auto edge = section.point(end, -0.02 * end, {"Edge"});
            section.link({section.point(0, 0, {"Crown"}), edge}, {"Top"});
            section.link({edge, section.point(end + 2, section.ground(ground, end + 2).value_or(-1), {"Toe"})},
                         {"Top"});
            section.attachAt(edge);
        }
    };
    using Marked = std::map<std::string, std::string>;

    CxDbObjectId first, second, lane, street, drawn, ground, otherGround, kerb, ditch;
    const CxDbObjectId beside = addStraight(drawing, {0, 50}, 500);

    explicit EditedRoad(bool isAutomatic) {
        RvcDotNetUtils::offer(code, {{"Lane", Subassembly::makeCode<Street>}});
        first = addAssembly();
        second = addAssembly(2);
        lane = open<RvcDbAssembly>(first, Access::read)->getAssemblyData().getSubassemblyIds()[0];
        street = open<RvcDbAssembly>(second, Access::read)->getAssemblyData().getSubassemblyIds()[1];
        addDrawnKerb();
        ground = RvcDbSurfaceTin::create(drawing, "Ground");
        open<RvcDbSurfaceTin>(ground, Access::write)
            ->editSurface()
            .addPointArray(CxGePoint3dArray{{-50, -50, 9}, {100, -50, 9}, {100, 50, 9}, {-50, 50, 9.5}});
        otherGround = RvcDbSurfaceTin::create(drawing, "Other ground");
        kerb = drawing.add(std::make_unique<CxDbPolyline>())->objectId();
        moveKerb(-6);

        addRoad({first, second});
        corridor->setName("Road");
        aim(0, lane, ParamKind::surface, "Ground", ground);
        aim(1, street, ParamKind::surface, "Ground", ground);
        aim(1, street, ParamKind::offsetTargets, "Kerb", kerb);
        RvcCorridorTransitionGroup widening;
        widening.baseline = model.baselines[0].guid;
        widening.saByRegion = {{region(0, 0).stations.guid, lane}};
        widening.transitions = {
            {.param = "Width", .startStation = 0, .endStation = 20, .startValue = 4.0, .endValue = 6.0}};
        corridor->setTransitionGroups(widening.baseline, {widening});
        addRoadAlongDitch();
        corridor->rebuildAll(false);

        corridor->movePointsAtStation({0, 10, lane, 1}, {}, 0, 0.5);
        corridor->movePointsAtStation({0, 30, street, 1}, {}, 0, 0.25);
        corridor->overrideSubassemblyParamAtStation({0, 40, street}, "Width", ParamKind::real)->set(3.0);
        for (const char* name : {"Top", "Toe"}) {
            const uint32_t surface = corridor->addSurface(name) - 1;
            corridor->addSurfaceCode(surface, RvcDbCorridor::SurfaceCodes::ofLinks, "Top");
            corridor->addSurfaceExtentsMask(name, std::string("Mask of ") + name);
        }
        corridor->addSurfacePolygonMask("Top", "Hole", {{5, -1, 0}, {15, -1, 0}, {15, -3, 0}, {5, -3, 0}}, 0);
        corridor->setCodePayItems("Toe", {{"608-01"}});
        corridor->setFeatureLineCodeShown("Edge", false);
        corridor->setRebuildAutomatic(isAutomatic);
        corridor.close();
        for (const CxDbObjectId assembly : {first, second})
            open<RvcDbAssembly>(assembly, Access::write)->updateSubassemblyLayouts();
        rebuild();
        open<RvcDbCorridor>(id, Access::write)->rebuildAll(true);
        drawing.undo().clear();
    }
    void TestBody() override {}

    /// Hangs a subassembly without code from the street.
    void addDrawnKerb() {
        const auto kerbstone = drawing.add(std::make_unique<RvcDbSubassembly>());
        kerbstone->setCodeKind(SubassemblyCodeKind::none);
        kerbstone->addPoint(0, 0, "Kerb");
        kerbstone->addPoint(0.2, 0.1, "Kerb");
        kerbstone->addLinkWithCodes(0, 1, "Kerb");
        drawn = kerbstone->objectId();
        open<RvcDbAssembly>(second, Access::write)
            ->attachSubassembly(drawn, street, RvcAssemblyData::AttachTo::lastPoint);
    }
    void aim(uint32_t index, CxDbObjectId subassembly, ParamKind kind, const char* name, CxDbObjectId id) {
        RvcVantrelParamValue target(kind == ParamKind::surface ? ParamType::object : ParamType::objects);
        if (kind == ParamKind::surface)
            target.set(id);
        else
            target.set(std::vector{TesObjectReference(id)});
        ASSERT_TRUE(corridor->setRegionTarget({0, index, subassembly, kind}, name, target));
    }
    /// The ditch is a feature line, from which the road gets its alignment and profile.
    void addRoadAlongDitch() {
        ditch = drawing.add(std::make_unique<RvcDbFeatureLine>(CxGePoint3dArray{{0, 30, 8}, {40, 30, 8}}))->objectId();
        const auto [alignment, profile] = createFromFeatureLine(ditch, {}, "Ditch", "0");
        corridor->addBaseline(ditch, true);
        corridor->setBaselineAlignment(1, alignment);
        corridor->setBaselineProfile(1, profile);
        corridor->insertRegionWithRange(1, first, {}, {0, 20});
    }
    void moveKerb(double end) {
        const auto line = open<CxDbPolyline>(kerb, Access::write);
        if (!line) return;
        line->assertWriteEnabled();
        line->vertices = {{{-10, -5}}, {{90, end}}};
    }
    void rebuild() {
        const CommandScope command(drawing, "REBUILD");
        ASSERT_TRUE(rebuildCorridorsInDependencyOrder(drawing, false));
    }
    void undoAll() {
        while (drawing.undo().undoCount() > 0)
            drawing.undo().undo();
    }
    void redoAll() {
        while (drawing.undo().redoCount() > 0)
            drawing.undo().redo();
    }
    bool isOutOfDate() const { return open<RvcDbCorridor>(id, Access::read, {.acceptErased = true})->isOutOfDate(); }

    /// The state of the road: what users see of it and what they have entered, by what it is.
    Marked state() {
        const auto road = open<RvcDbCorridor>(id, Access::read, {.acceptErased = true});
        Marked all;
        all["erased"] = id.isErased() ? "yes" : "no";
        const auto note = [&](const std::string& what, auto write) {
            FieldList file(all[what], FilerKind::undo);
            write(file);
        };
        for (size_t b = 0; b < model.baselines.size(); ++b) {
            CorridorBaseline& baseline = model.baselines[b];
            const std::string line = std::to_string(b);
            note("settings of baseline " + line,
                 [&](FieldList& file) { baseline.fileSettings(file, model.stationReferenceKind); });
            for (size_t r = 0; r < baseline.regions.size(); ++r)
                for (const double station : static_cast<const StationMap&>(baseline.regions[r]).stations())
                    note("section " + line + "/" + std::to_string(r) + "/" + std::to_string(station),
                         [&](FieldList& file) { baseline.regions[r].fileStation(file, station); });
            for (size_t r = 0; r < baseline.regions.size(); ++r)
                note("entries away " + line + "/" + std::to_string(r),
                     [&](FieldList& file) { StationMap::fileResults(file, baseline.regions[r].entriesAway); });
            note("feature lines of baseline " + line, [&](FieldList& file) { file.list(baseline.featureLines); });
        }
        note("settings of codes", [&](FieldList& file) { file.map(model.featureLineCodes); });
        for (CorridorSurface& surface : model.surfaceDefinitions) {
            note("surface " + surface.name, [&](FieldList& file) { surface.fields(file); });
            if (const auto shown = open<RvcDbSurfaceTin>(surface.surfaceEntityId, Access::read)) {
                all["name of the surface " + surface.name] = shown->name() + (shown->isOutOfDate() ? ", old" : "");
                note("triangles of " + surface.name, [&](FieldList& file) {
                    RvcSurfaceTin triangles = shown->surface();
                    triangles.name.clear(); // as the surface was called when they were made
                    file.value(triangles);
                });
            }
        }
        for (auto& [surface, masks] : model.surfaceMasks)
            note("masks of " + surface, [&](FieldList& file) { file.value(masks); });
        all["transitions"] = model.transitionText();
        return all;
    }
    std::string differences(const Marked& wanted) {
        const Marked now = state();
        std::string all;
        for (const auto& [what, content] : wanted)
            if (!now.contains(what))
                all += "\n    gone: " + what;
            else if (now.at(what) != content)
                all += "\n    other: " + what;
        for (const auto& [what, content] : now)
            if (!wanted.contains(what)) all += "\n    new: " + what;
        return all;
    }
};

struct Edit {
    const char* what;
    std::function<void(EditedRoad&)> make;
};

template <class Change> std::function<void(EditedRoad&)> inCorridor(Change change) {
    return [change](EditedRoad& road) {
        if (const auto corridor = open<RvcDbCorridor>(road.id, Access::write)) change(*corridor, road);
    };
}
template <class T, class Change>
std::function<void(EditedRoad&)> inObject(CxDbObjectId EditedRoad::*object, Change change) {
    return [=](EditedRoad& road) {
        if (const auto opened = open<T>(road.*object, Access::write)) change(*opened, road);
    };
}
std::function<void(EditedRoad&)> inProfile(std::vector<ProfilePoint> points) {
    return [=](EditedRoad& road) {
        if (const auto profile = open<RvcDbVAlignment>(road.road.profile, Access::write)) profile->setPoints(points);
    };
}
std::function<void(EditedRoad&)> inAlignment(AlignmentPath path) {
    return [=](EditedRoad& road) {
        if (const auto alignment = open<RvcDbAlignment>(road.road.alignment, Access::write)) alignment->setPath(path);
    };
}
/// An object that the road names; asked for while nobody else needs the road. Null once the road is erased.
template <class Question> CxDbObjectId objectOf(const EditedRoad& road, Question question) {
    const auto corridor = open<RvcDbCorridor>(road.id, Access::read);
    return corridor ? question(*corridor) : CxDbObjectId();
}
std::function<void(EditedRoad&)> inSurface(size_t index, std::function<void(RvcDbSurfaceTin&)> change) {
    return [=](EditedRoad& road) {
        const CxDbObjectId id = objectOf(road, [&](const RvcDbCorridor& corridor) {
            const auto& all = corridor.surfaces();
            return index < all.size() ? all[index].surfaceEntityId : CxDbObjectId();
        });
        if (const auto surface = open<RvcDbSurfaceTin>(id, Access::write)) change(*surface);
    };
}
void eraseObject(CxDbObjectId id) {
    if (const auto object = open<CxDbObject>(id, Access::write)) object->erase();
}

using Kind = RvcDbCorridor::SurfaceCodes;
const Edit edits[] = {
    // Regions and baselines
    {"region cut", inCorridor([](auto& c, auto&) { c.setRegionEndStation(0, 0, 5, false); })},
    {"another assembly", inCorridor([](auto& c, auto& road) { c.setRegionAssembly(0, 0, road.second); })},
    {"region renamed", inCorridor([](auto& c, auto&) { c.setRegionName(0, 0, "Bend"); })},
    {"more stations", inCorridor([](auto& c, auto&) { c.setRegionTangentFrequency(0, 0, 5); })},
    {"fewer stations", inCorridor([](auto& c, auto&) { c.setRegionTangentFrequency(0, 0, 20); })},
    {"station added", inCorridor([](auto& c, auto&) { c.setBaselineAddedStations(0, {{13, "Gate"}}); })},
    {"region hidden", inCorridor([](auto& c, auto&) { c.setRegionVisible(0, 1, false); })},
    {"region deleted", inCorridor([](auto& c, auto&) { c.deleteRegion(0, 0); })},
    {"region added",
     inCorridor([](auto& c, auto& road) { c.insertRegionWithRange(0, road.first, {}, {40, 50}); })},
    {"GUID of a region", inCorridor([](auto& c, auto&) { c.setRegionGuid(0, 0, Guid::create()); })},
    {"GUID of the baseline", inCorridor([](auto& c, auto&) { c.setBaselineGuid(0, Guid::create()); })},
    {"baseline switched off", inCorridor([](auto& c, auto&) { c.setBaselineEnabled(0, false); })},
    {"all switched off", inCorridor([](auto& c, auto&) { c.setAllBaselinesEnabled(false, true); })},
    {"baseline deleted", inCorridor([](auto& c, auto&) { c.deleteBaseline(0); })},
    {"baseline added", inCorridor([](auto& c, auto& road) { c.addBaseline(road.beside); })},
    {"no profile", inCorridor([](auto& c, auto&) { c.setBaselineProfile(0, {}); })},
    {"another alignment", inCorridor([](auto& c, auto& road) { c.setBaselineAlignment(0, road.beside); })},
    {"kind of station references",
     inCorridor([](auto& c, auto&) { c.setStationReferenceKind(StationReferenceKind::plainStations); })},
    {"region split",
     [](EditedRoad& road) {
         for (const auto& range : collectBaselineRegionStationRanges(road.id, 0, false))
             if (range.index == 0) splitRegionAtStation(range, 8);
     }},
    // Targets
    {"no ground", inCorridor([](auto& c, auto& road) {
         c.setRegionTargets({0, 0, road.lane, ParamKind::surface}, RvcVantrelScriptParamMap(ParamType::object));
     })},
    {"all targets changed", inCorridor([](auto& c, auto& road) {
         RvcParameterTable rows;
         for (uint32_t region = 0; region < c.regionCount(0); ++region)
             for (RvcParameterData& row : collectTargetParameters(c, 0, region)) {
                 if (row.value.type() == ParamType::object) row.value.set(road.otherGround);
                 rows.push_back(std::move(row));
             }
         c.applyTargetParameterRecords(rows, true);
     })},
    // Stations
    {"point moved",
     inCorridor([](auto& c, auto& road) { c.movePointsAtStation({0, 10, road.lane, 1}, {}, 0, 0.2); })},
    {"code added",
     inCorridor([](auto& c, auto& road) { c.addCodeAtStation(ElementKind::point, {0, 20, road.lane, 1, 0}, "Mine"); })},
    {"subassembly removed at a station",
     inCorridor([](auto& c, auto& road) { c.removeSubassemblyAtStation({0, 30, road.street}); })},
    {"subassembly inserted at a station", inCorridor([](auto& c, auto& road) {
         c.insertSubassemblyAtStation(0, 30, road.lane, road.street);
     })},
    {"station built", inCorridor([](auto& c, auto&) { c.rebuildStation(0, 15); })},
    {"region built", inCorridor([](auto& c, auto&) { c.rebuildRegion(0, 0, true); })},
    {"parameter overruled", inCorridor([](auto& c, auto& road) {
         if (auto* width = c.overrideSubassemblyParamAtStation({0, 30, road.street}, "Width", ParamKind::real))
             width->set(5.0);
     })},
    {"overruled parameters cleared", inCorridor([](auto& c, auto&) { c.clearOverrides(); })},
    {"hand edits cleared", inCorridor([](auto& c, auto&) { c.clearMarks(); })},
    // Transitions, codes, feature lines
    {"no transitions", inCorridor([](auto& c, auto&) { c.setTransitionGroups(*c.getBaselineGuid(0), {}); })},
    {"lines converge", inCorridor([](auto& c, auto&) { c.setOptionFlagA(true, false); })},
    {"no lines of a code", inCorridor([](auto& c, auto&) { c.setFeatureLineCodeFormed("Toe", false, true); })},
    {"pay items", inCorridor([](auto& c, auto&) { c.setCodePayItems("Toe", {}); })},
    {"code set style",
     [](EditedRoad& road) {
         const CxDbObjectId id = objectOf(road, [](auto& corridor) { return corridor.codeSetStyleId(); });
         if (const auto styles = open<RvcDbRoadwayStyleSet>(id, Access::write))
             styles->editStyles().of(ElementKind::point).codes["Edge"].payItems = {{"203-01"}};
     }},
    // Surfaces and masks
    {"mask added", inCorridor([](auto& c, auto&) { c.addSurfacePolygonMask("Toe", "Hole", {{9, -1, 0}, {30, -1, 0}, {9, -3, 0}}, 0); })},
    {"mask removed", inCorridor([](auto& c, auto&) { c.removeSurfaceMask("Top", 1); })},
    {"mask cuts outside", inCorridor([](auto& c, auto&) { c.setSurfaceMaskKind("Top", 1, SurfaceMask::isPolygon | SurfaceMask::outside); })},
    {"surface renamed", inCorridor([](auto& c, auto&) { c.renameSurfaceAt(0, "Finished"); })},
    {"surfaces exchange names",
     [](EditedRoad& road) {
         inSurface(0, [](auto& surface) { surface.setName("Between"); })(road);
         inSurface(1, [](auto& surface) { surface.setName("Top"); })(road);
         inSurface(0, [](auto& surface) { surface.setName("Toe"); })(road);
     }},
    {"surface takes a name",
     [](EditedRoad& road) {
         inSurface(0, [](auto& surface) { surface.setName("Finished"); })(road);
         inSurface(1, [](auto& surface) { surface.setName("Top"); })(road);
     }},
    {"surface erased", inSurface(0, [](auto& surface) { surface.erase(); })},
    {"surface removed", inCorridor([](auto& c, auto&) { c.removeSurface(0); })},
    {"surface added", inCorridor([](auto& c, auto&) { c.addSurface("More"); })},
    {"link code of a surface", inCorridor([](auto& c, auto&) { c.removeSurfaceCode(0, Kind::ofLinks, "Top"); })},
    // What the road is built from
    {"profile raised", inProfile({{0, 11}, {230, 14}})},
    {"profile raised at the end", inProfile({{0, 10}, {25, 10.75}, {120, 18, 20}, {230, 12.5}})},
    {"profile ends in a region", inProfile({{0, 10}, {25, 10.75}})},
    {"profile erased", [](EditedRoad& road) { eraseObject(road.road.profile); }},
    {"alignment bent", inAlignment({{0, 0}, 0, 0, {{25}, {50, -0.01, -0.01}}})},
    {"alignment ends before a region", inAlignment({{0, 0}, 0, 0, {{15}}})},
    {"stations shifted", inAlignment({{0, 0}, 0, 5, {{100}, {130, -0.005, -0.005}}})},
    {"alignment erased", [](EditedRoad& road) { eraseObject(road.road.alignment); }},
    {"lane wider",
     inObject<RvcDbSubassembly>(&EditedRoad::street, [](auto& s, auto&) { s.setDoubleParam("Width", 7); })},
    {"code of a drawn kerb",
     inObject<RvcDbSubassembly>(&EditedRoad::drawn, [](auto& s, auto&) { s.addPointCode(0, "Joint"); })},
    {"code of a drawn link",
     inObject<RvcDbSubassembly>(&EditedRoad::drawn, [](auto& s, auto&) { s.addLinkCode(0, "Joint"); })},
    {"lane removed",
     inObject<RvcDbAssembly>(&EditedRoad::second, [](auto& a, auto& road) { a.removeSubassembly(road.street); })},
    {"lane erased", [](EditedRoad& road) { eraseObject(road.street); }},
    {"lane replaced",
     inObject<RvcDbAssembly>(&EditedRoad::second, [](auto& a, auto& road) { a.replaceSubassembly(road.street, road.addLane()); })},
    {"offset added",
     inObject<RvcDbAssembly>(&EditedRoad::second, [](auto& a, auto&) { a.addOffsetBaseline("Path", 8, 0); })},
    {"assembly erased", [](EditedRoad& road) { eraseObject(road.second); }},
    {"ground moved", inObject<RvcDbSurfaceTin>(&EditedRoad::ground, [](auto& surface, auto&) {
         surface.editSurface().addPointArray(CxGePoint3dArray{{20, -5, 8}});
     })},
    {"ground erased", [](EditedRoad& road) { eraseObject(road.ground); }},
    {"kerb moved", [](EditedRoad& road) { road.moveKerb(-9); }},
    {"kerb erased", [](EditedRoad& road) { eraseObject(road.kerb); }},
    {"ditch moved",
     inObject<RvcDbFeatureLine>(&EditedRoad::ditch, [](auto& line, auto&) {
         FeatureLineEdit(line).setVertices({{{0, 31, 8}}, {{45, 30, 8}}});
     })},
    {"ditch erased", [](EditedRoad& road) { eraseObject(road.ditch); }},
    {"road erased", [](EditedRoad& road) { eraseObject(road.id); }},
};

void make(EditedRoad& road, std::initializer_list<const Edit*> wanted) {
    const CommandScope command(road.drawing, "EDIT");
    for (const Edit* edit : wanted)
        edit->make(road);
}

TEST(Edits, AreUndoneWhateverWasBuiltSince) {
    const char* only = std::getenv("EDIT");
    for (const bool isAutomatic : {false, true})
        for (const Edit& edit : edits) {
            if (only && std::string_view(only) != edit.what) continue;
            const testing::ScopedTrace trace(__FILE__, __LINE__,
                                             edit.what + std::string(isAutomatic ? ", automatic" : ""));
            EditedRoad road(isAutomatic);
            const EditedRoad::Marked before = road.state();
            ASSERT_FALSE(road.isOutOfDate());

            make(road, {&edit});
            road.undoAll();
            EXPECT_EQ(road.differences(before), "") << "undone at once";
            EXPECT_FALSE(road.isOutOfDate()) << "undone at once";

            road.drawing.undo().clear();
            make(road, {&edit});
            road.rebuild();
            const EditedRoad::Marked after = road.state();
            road.undoAll();
            road.redoAll();
            road.rebuild();
            EXPECT_EQ(road.differences(after), "") << "done again, and built";
            road.undoAll();
            road.rebuild();
            EXPECT_EQ(road.differences(before), "") << "undone, and built";
            EXPECT_FALSE(road.isOutOfDate()) << "undone, and built";
        }
}

// Undo of the last step alone: results that count as up to date are those that a forced rebuild gives.
TEST(Edits, AreToldWhereOnlySomeAreUndone) {
    const struct {
        bool isAutomatic;
        std::string_view first, last;
    } cases[] = {
        {false, "profile raised", "build"}, // the surfaces come back, the results stay
        {false, "alignment bent", "build"},
        {false, "baseline switched off", "build"}, // also when the drawing is opened again
        {false, "code of a drawn kerb", "build"},  // which has found the code in the results
        {true, "region hidden", "surface erased"},
        {true, "more stations", "profile erased"}, // which lets the build of the stations fail
    };
    for (const auto& [isAutomatic, first, last] : cases) {
        const testing::ScopedTrace trace(__FILE__, __LINE__, std::string(first) + ", then " + std::string(last));
        EditedRoad road(isAutomatic);
        for (const std::string_view what : {first, last})
            if (const auto edit = std::ranges::find(edits, what, &Edit::what); edit != std::end(edits))
                make(road, {edit});
            else
                road.rebuild();
        road.drawing.undo().undo();
        EXPECT_FALSE(road.isOutOfDate());
        const auto read = reopened(road.drawing);
        EXPECT_FALSE(open<RvcDbCorridor>(read->getCxDbObjectId(road.id.handle()), Access::read)->isOutOfDate());
        const EditedRoad::Marked now = road.state();
        {
            const CommandScope command(road.drawing, "REBUILD");
            open<RvcDbCorridor>(road.id, Access::write)->rebuildAll(true);
        }
        EXPECT_EQ(road.differences(now), "") << "by a forced rebuild";
    }
}

TEST(Edits, LeaveTheRoadUpToDateWhenItsBuildIsDoneAgain) {
    for (const std::string_view what :
         {"alignment bent", "stations shifted", "another alignment", "region split", "region added", "ditch moved"}) {
        const testing::ScopedTrace trace(__FILE__, __LINE__, std::string(what));
        EditedRoad road(false);
        make(road, {std::ranges::find(edits, what, &Edit::what)});
        road.rebuild();
        const EditedRoad::Marked built = road.state();
        road.drawing.undo().undo();
        road.drawing.undo().redo();
        EXPECT_FALSE(road.isOutOfDate());
        EXPECT_EQ(road.differences(built), "");
    }
}

TEST(Edits, StayWithTheirRegionWhenOnlyItsBuildIsUndone) {
    EditedRoad road(false);
    const auto editedStations = [&] { return open<RvcDbCorridor>(road.id, Access::read)->getMarkedStations(0); };
    inAlignment({{0, 0}, 0, 0, {{30}}})(road);
    road.rebuild();
    const std::vector<double> edited = editedStations();
    ASSERT_EQ(edited.size(), 2);
    road.drawing.undo().undo();
    open<RvcDbCorridor>(road.id, Access::write)->rebuildAll(true);
    EXPECT_EQ(editedStations(), edited);
}

TEST(Edits, ComeBackWhenTheRoadReachesThemAgain) {
    EditedRoad road(true);
    const auto sections = [&] {
        EditedRoad::Marked all = road.state();
        std::erase_if(all, [](const auto& entry) { return !entry.first.starts_with("section"); });
        return all;
    };
    const EditedRoad::Marked before = sections();
    const auto points = open<RvcDbVAlignment>(road.road.profile, Access::read)->points();
    const AlignmentPath path = open<RvcDbAlignment>(road.road.alignment, Access::read)->path();
    const std::tuple<const char*, Edit, Edit> cases[]{
        {"profile", {"shorter", inProfile({{0, 10}, {5, 10.15}})}, {"longer", inProfile(points)}},
        {"alignment", {"shorter", inAlignment({{0, 0}, 0, 0, {{5}}})}, {"longer", inAlignment(path)}},
        {"region",
         {"shorter", inCorridor([](auto& c, auto&) { c.setRegionEndStation(0, 0, 5, false); })},
         {"longer", inCorridor([](auto& c, auto&) { c.setRegionEndStation(0, 0, 20, false); })}},
    };
    for (const auto& [what, shorter, longer] : cases) {
        make(road, {&shorter});
        EXPECT_FALSE(open<RvcDbCorridor>(road.id, Access::read)->isMarked({.baseline = 0, .region = 0})) << what;
        make(road, {&longer});
        EXPECT_TRUE(sections() == before) << what;
    }
}

TEST(Edits, OfAnAssemblyReachTheRoadAgainWhenOnlyItsBuildIsUndone) {
    EditedRoad road(false);
    open<RvcDbAssembly>(road.second, Access::write)->addOffsetBaseline("Path", 8, 0);
    road.rebuild();
    road.drawing.undo().undo();
    EXPECT_TRUE(road.isOutOfDate());
    road.rebuild();
    EXPECT_EQ(open<RvcDbCorridor>(road.id, Access::read)->getRegionOffsetBaselineNames(0, 1),
              std::vector<std::string>{"Path"});
}

TEST(Edits, OfAnAssemblyAreToldAgainWhenOnlyTheirBuildIsUndone) {
    EditedRoad road(false);
    open<RvcDbAssembly>(road.second, Access::write)->removeSubassembly(road.street);
    road.rebuild();
    road.drawing.undo().undo();
    EXPECT_TRUE(road.isOutOfDate());
    road.rebuild();
    for (const RvcParameterData& row : collectTargetParameters(*open<RvcDbCorridor>(road.id, Access::read), 0, 1))
        EXPECT_NE(row.subassemblyId, road.street) << row.name << " of a lane that the assembly has lost";
}

/// Makes both edits and builds; takes both back, does them again and takes them back once more. Says what is not as it
/// was then; "" is as it should be.
std::string afterUndo(EditedRoad& road, const EditedRoad::Marked& before, const Edit& first, const Edit& second,
                      bool inOneCommand) {
    road.drawing.undo().clear();
    if (inOneCommand)
        make(road, {&first, &second});
    else {
        make(road, {&first});
        make(road, {&second});
    }
    road.rebuild();
    const EditedRoad::Marked after = road.state();
    std::string wrong;
    const auto compare = [&](const char* when, const EditedRoad::Marked& wanted) {
        if (!road.isOutOfDate())
            if (const std::string other = road.differences(wanted); !other.empty())
                wrong += std::string("\n  ") + when + ", not told:" + other;
        road.rebuild();
        if (const std::string other = road.differences(wanted); !other.empty())
            wrong += std::string("\n  ") + when + ", built:" + other;
    };
    road.undoAll();
    road.redoAll();
    compare("done again", after);
    road.undoAll();
    compare("undone", before);
    if (road.isOutOfDate()) wrong += "\n  still out of date";
    return wrong;
}

/// Pairs of edits that always are tried, for they broke before. Of the others each round tries one for each edit.
constexpr std::pair<std::string_view, std::string_view> onceBroken[] = {
    {"code set style", "point moved"},    {"station built", "code set style"}, {"baseline deleted", "road erased"},
    {"region cut", "alignment bent"},     {"alignment erased", "road erased"}, {"baseline deleted", "baseline added"},
    {"profile raised", "surface erased"}, {"ditch erased", "region cut"},      {"stations shifted", "alignment bent"},
    {"more stations", "region built"},    {"offset added", "station built"},   {"station built", "region added"}};

/// Whether a pair is tried. The variable EDIT names an edit that is paired with all others, or "all": many minutes.
bool isTried(size_t first, size_t second, size_t round) {
    if (const char* wanted = std::getenv("EDIT"))
        return std::string_view(wanted) == "all" || std::string_view(wanted) == edits[first].what;
    constexpr size_t rounds = 4;
    return second == (first + round * std::size(edits) / rounds + 1) % std::size(edits) ||
           std::ranges::count(onceBroken,
                              std::pair<std::string_view, std::string_view>(edits[first].what, edits[second].what)) > 0;
}

TEST(Edits, AreUndoneInPairs) {
    size_t round = 0;
    for (const bool isAutomatic : {false, true})
        for (const bool inOneCommand : {false, true}) {
            std::optional<EditedRoad> road(std::in_place, isAutomatic);
            EditedRoad::Marked before = road->state();
            for (size_t i = 0; i < std::size(edits); ++i)
                for (size_t j = 0; j < std::size(edits); ++j) {
                    if (!isTried(i, j, round)) continue;
                    const std::string wrong = afterUndo(*road, before, edits[i], edits[j], inOneCommand);
                    if (wrong.empty()) continue;
                    ADD_FAILURE() << edits[i].what << ", then " << edits[j].what << (isAutomatic ? ", automatic" : "")
                                  << (inOneCommand ? ", in one command" : "") << wrong;
                    road.emplace(isAutomatic);
                    before = road->state();
                }
            ++round;
        }
}

TEST(Edits, AreRedoneWithWhatEachBuildHasDropped) {
    for (const auto& [first, second] :
         {std::pair("fewer stations", "more stations"), {"lane replaced", "region hidden"}}) {
        EditedRoad road(false);
        for (const std::string_view name : {first, second}) {
            make(road, {std::ranges::find(edits, name, &Edit::what)});
            road.rebuild();
        }
        const EditedRoad::Marked after = road.state();
        road.undoAll();
        road.redoAll();
        road.rebuild();
        EXPECT_EQ(road.differences(after), "") << first << ", then " << second;
    }
}

} // namespace
