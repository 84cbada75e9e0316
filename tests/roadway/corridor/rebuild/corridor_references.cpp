#include "platform/common/command_line.h"
#include "platform/profiles/profile.h"
#include "platform/sections/sample_line.h"
#include "platform/settings/layers.h"
#include "platform/settings/settings.h"
#include "platform/settings/units.h"
#include "platform/surfaces/surface_entity.h"
#include "roadway/corridor/attributes/created_points.h"
#include "roadway/corridor/model/attribute_ids.h"
#include "roadway/corridor/model/region_queries.h"
#include "roadway/corridor/model/surface_definitions.h"
#include "roadway/corridor/rebuild/corridor_creation.h"
#include "roadway/exchange/project_store.h"
#include "roadway/styles/attribute_ids.h"
#include "roadway/styles/code_set_style.h"
#include "roadway/styles/element_styles.h"
#include "tests/roadway/sectioncorridor/section_fixture.h"
#include "tests/support/reopened.h"

namespace {

/// A built road in a file, and a drawing in which it is referred to.
struct CorridorReferences : SectionTest {
    const RvcFilename file = folder / "Road.dwg";
    CxDbDatabase other;
    const WorkingDatabase inOther{&other};
    CxDbObjectId reference;
    int saves = 0;

    CorridorReferences() {
        {
            const auto built = open<RvcDbCorridor>(id, Access::write);
            built->addSurface("Top");
            built->addSurfaceCode(0, Imp::SurfaceCodes::ofLinks, "Top", true);
        }
        save();
        corridorCreationContext() = {.isActive = true, .object = id, .name = "Main road"};
        const CommandScope command(other, "RVCCREATECORRIDORREFERENCE");
        EXPECT_TRUE(referenceKind(ReferenceKind::corridor)->create());
        reference = RvcDbCorridor::getAllCorridorIds(&other).at(0);
    }
    void save() {
        EXPECT_EQ(drawing.save(file.text()), Crvx::eOk);
        std::filesystem::last_write_time(file.local(),
                                         std::filesystem::file_time_type::clock::now() + std::chrono::seconds(++saves));
    }
    /// The offset of the road's edge at station 10.
    double edge() {
        const auto corridor = open<RvcDbCorridor>(reference, Access::read);
        const auto& lines = corridor->getFeatureLines(0, corridor->getFeatureLineOwners(0).at(0))->linesByCode;
        return lines.find("Edge")->second.at(0).points.at(1).location.y;
    }
};

TEST_F(CorridorReferences, ShowWhatTheirSourceIs) {
    const auto corridor = open<RvcDbCorridor>(reference, Access::read);
    EXPECT_EQ(corridor->name(), "Main road");
    EXPECT_EQ(sourceState(*corridor), SourceState::current);
    EXPECT_TRUE(corridor->isCorridorStatic());
    EXPECT_FALSE(corridor->isOutOfDate());
    EXPECT_NEAR(edge(), -4, 1e-9);
    EXPECT_EQ(objectsOf<RvcDbAlignment>(&other).size(), 1u);
    EXPECT_EQ(objectsOf<RvcDbVAlignment>(&other).size(), 1u);
    EXPECT_EQ(objectsOf<RvcDbAssembly>(&other).size(), 2u);
    const CxDbObjectIdArray surfaces = objectsOf<RvcDbSurfaceTin>(&other);
    ASSERT_EQ(surfaces.size(), 1u);
    EXPECT_TRUE(open<RvcDbSurfaceTin>(surfaces[0], Access::read)->elevationAt({10, -2, 0}));
    const auto again = reopened(other);
    const auto read = open<RvcDbCorridor>(again->getCxDbObjectId(reference.handle()), Access::read);
    EXPECT_EQ(sourceState(*read), SourceState::current);
    EXPECT_TRUE(read->regionHasResults(0, 1));
}

TEST_F(CorridorReferences, OfAssembliesHaveTheirSubassemblies) {
    const CxDbObjectId source = drawing.add(std::make_unique<RvcDbAssembly>())->objectId(),
                       here = other.add(std::make_unique<RvcDbAssembly>())->objectId();
    const CxDbObjectId lane = addLane();
    {
        const auto assembly = open<RvcDbAssembly>(source, Access::write);
        assembly->addGroup("Right");
        assembly->addSubassembly(lane, "Right");
    }
    save();
    ASSERT_TRUE(standFor(*open<RvcDbAssembly>(here, Access::write), source));
    const CxDbObjectIdArray lanes = open<RvcDbAssembly>(here, Access::read)->getSubassemblyIdsByGroup();
    ASSERT_EQ(lanes.size(), 1u);
    const auto copy = open<RvcDbSubassembly>(lanes[0], Access::read);
    ASSERT_TRUE(copy);
    EXPECT_EQ(copy->assemblyId(), here);
}

TEST_F(CorridorReferences, AreDrawnAnewWhenTheirProfileChanges) {
    const auto corridor = open<RvcDbCorridor>(reference, Access::read);
    corridor->recordGraphicsModified(false);
    const CxDbObjectId profile = objectsOf<RvcDbVAlignment>(&other).at(0);
    open<RvcDbVAlignment>(profile, Access::write)->setPoints({{0, 50}, {200, 50}});
    EXPECT_TRUE(corridor->isGraphicsModified());
    EXPECT_FALSE(corridor->isOutOfDate());
}

TEST_F(CorridorReferences, FollowTheirSourceWhenAsked) {
    EXPECT_FALSE(RvcCorridorReferenceHandler::synchronizeReference(reference));
    EXPECT_FALSE(RvcCorridorReferenceHandler::synchronizeReference(id)) << "an ordinary corridor";
    const size_t objects = objectsOf<CxDbObject>(&other).size();
    {
        const CommandScope command(drawing, "EDIT");
        widen(0, 6);
    }
    save();
    EXPECT_NEAR(edge(), -4, 1e-9);
    {
        const CommandScope command(other, "EDIT");
        EXPECT_TRUE(referenceKind(ReferenceKind::corridor)->synchronize(reference));
    }
    EXPECT_NEAR(edge(), -6, 1e-9);
    EXPECT_EQ(open<RvcDbCorridor>(reference, Access::read)->name(), "Main road");
    EXPECT_EQ(objectsOf<CxDbObject>(&other).size(), objects) << "nothing comes twice";
    other.undo().undo();
    EXPECT_NEAR(edge(), -4, 1e-9);
    other.undo().redo();
    EXPECT_NEAR(edge(), -6, 1e-9);
}

TEST_F(CorridorReferences, TakeOverNothingInAnotherUnit) {
    widen(0, 6);
    setLinearUnit(drawing, unit::foot);
    save();
    const PrintCapture printed;
    EXPECT_FALSE(referenceKind(ReferenceKind::corridor)->synchronize(reference));
    EXPECT_NE(printed.text(), "");
    EXPECT_NEAR(edge(), -4, 1e-9);
    corridorCreationContext() = {.isActive = true, .object = id, .name = "Again"};
    EXPECT_FALSE(referenceKind(ReferenceKind::corridor)->create());
    EXPECT_EQ(RvcDbCorridor::getAllCorridorIds(&other).size(), 1u);
}

TEST_F(CorridorReferences, GoBackToTheirSourceOnceSomebodyHasEditedThem) {
    const auto state = [&] { return baselineBuildStateAt(*open<RvcDbCorridor>(reference, Access::read), 0); };
    EXPECT_EQ(state(), BuildState::upToDate);
    {
        const CommandScope command(other, "EDIT");
        open<RvcDbCorridor>(reference, Access::write)->setRegionVisible(0, 0, false);
    }
    EXPECT_EQ(state(), BuildState::outOfDate);
    EXPECT_TRUE(referenceKind(ReferenceKind::corridor)->synchronize(reference));
    EXPECT_EQ(state(), BuildState::upToDate);
    EXPECT_EQ(open<RvcDbCorridor>(reference, Access::read)->regionVisible(0, 0), true);
}

TEST_F(CorridorReferences, ShowWhatTheirSourceHasSaved) {
    {
        const CommandScope command(drawing, "EDIT");
        widen(0, 6);
    }
    ASSERT_TRUE(referenceKind(ReferenceKind::corridor)->create());
    reference = RvcDbCorridor::getAllCorridorIds(&other).at(1);
    EXPECT_NEAR(edge(), -4, 1e-9);
}

TEST_F(CorridorReferences, FollowARoadWhoseSubassembliesAreGone) {
    const CxDbObjectId lane = laneOf(0);
    open<RvcDbCorridor>(id, Access::write)
        ->setRegionTargetLayers({0, 0, lane, ParamKind::offsetTargets}, "Kerb", {provideLayer("Kerbs", &drawing)});
    open<RvcDbAssembly>(objectsOf<RvcDbAssembly>(&drawing)[0], Access::write)->removeSubassembly(lane);
    save();
    EXPECT_TRUE(referenceKind(ReferenceKind::corridor)->synchronize(reference));
}

// What came along with one corridor serves the next ones too.
TEST_F(CorridorReferences, ShareAlignmentsAfterTheirFolderHasMoved) {
    const RvcFilename moved = folder / "Moved";
    std::filesystem::create_directory(moved.local());
    EXPECT_EQ(other.save((moved / "Plan.dwg").text()), Crvx::eOk);
    EXPECT_EQ(drawing.save((moved / "Road.dwg").text()), Crvx::eOk);
    std::filesystem::remove(file.local());
    EXPECT_TRUE(referenceKind(ReferenceKind::corridor)->create());
    EXPECT_EQ(RvcDbCorridor::getAllCorridorIds(&other).size(), 2u);
    EXPECT_EQ(objectsOf<RvcDbAlignment>(&other).size(), 1u);
    {
        const CommandScope command(drawing, "EDIT");
        widen(0, 6);
    }
    EXPECT_EQ(drawing.save((moved / "Road.dwg").text()), Crvx::eOk);
    EXPECT_TRUE(referenceKind(ReferenceKind::corridor)->synchronize(reference));
    EXPECT_EQ(objectsOf<RvcDbAlignment>(&other).size(), 1u);
}

TEST_F(CorridorReferences, BringBackWhatWasErasedHere) {
    const auto alignment = [&] { return *open<RvcDbCorridor>(reference, Access::read)->baselineAlignmentId(0); };
    {
        const CommandScope command(other, "ERASE");
        open<CxDbObject>(alignment(), Access::write)->erase();
    }
    EXPECT_EQ(sourceState(*open<CxDbObject>(reference, Access::read)), SourceState::changed);
    EXPECT_TRUE(referenceKind(ReferenceKind::corridor)->synchronize(reference));
    EXPECT_TRUE(alignment().isAlive());
    EXPECT_EQ(sourceState(*open<CxDbObject>(reference, Access::read)), SourceState::current);
}

TEST_F(CorridorReferences, LookAsTheirCommandIsSet) {
    const RvcCommandSettingsEntry command("Test", "RvcCorridor\\RvcCreateCorridorReference",
                                          "RvcCreateCorridorReference");
    const CxDbObjectId corridorStyle = other.add(std::make_unique<RvcDbCorridorStyle>())->objectId(),
                       codeSetStyle = other.add(std::make_unique<RvcDbRoadwayStyleSet>())->objectId();
    {
        const auto settings = open<RvcDbSettings>(commandSettings(&other, command.path), Access::write);
        settings->setAttribute({attr::corridorStyle, corridorStyle});
        settings->setAttribute({attr::codeSetStyle, codeSetStyle});
    }
    EXPECT_TRUE(referenceKind(ReferenceKind::corridor)->create());
    const auto made = open<RvcDbCorridor>(RvcDbCorridor::getAllCorridorIds(&other).at(1), Access::read);
    EXPECT_EQ(made->styleId(), corridorStyle);
    EXPECT_EQ(made->codeSetStyleId(), codeSetStyle);
}

TEST_F(CorridorReferences, AreUpToDateInSections) {
    const CxDbObjectId alignment = *open<RvcDbCorridor>(reference, Access::read)->baselineAlignmentId(0);
    const CxDbObjectId group = other.add(std::make_unique<RvcDbSampleLineGroup>(alignment))->objectId();
    open<RvcDbSampleLineGroup>(group, Access::write)->addSource({{reference}, RvcSampledObjectInfo::corridor});
    {
        const CommandScope command(drawing, "EDIT");
        widen(0, 5);
    }
    save();
    const CxDbObjectId line = other.add(std::make_unique<RvcDbSampleLine>(group, 5.0, 10.0, 10.0))->objectId();
    EXPECT_NEAR(edgeOf(line).x, 5, 1e-9);
}

TEST_F(CorridorReferences, BringProfilesFromTheProject) {
    struct Profiles : RvcPseShareObjectBase {
        std::string sharedClassName() const override { return "RvcDbVAlignment"; }
        std::string createReferenceCommand() const override { return ""; }
    };
    projectStore().offer("Profiles", [] { return std::make_unique<Profiles>(); });
    projectStore().find("RvcDbVAlignment")->entries = {{"Other.xml", road.profile.handle(), 6},
                                                       {"Profile.xml", road.profile.handle(), 7}};
    const RvcPseShareObjectBase& corridors = *projectStore().find("rvcdbcorridor");
    std::vector<RvcPseShareObjectBase::Shortcut> shortcuts;
    corridors.collectDependentShortcuts(&drawing, {"RVCDBCORRIDOR", id.handle(), 7}, shortcuts);
    ASSERT_EQ(shortcuts.size(), 1u);
    EXPECT_EQ(shortcuts[0].path, "Profile.xml");
    EXPECT_EQ(shortcuts[0].name, "Shortcut 2");
    corridors.collectDependentShortcuts(&drawing, {"RvcDbAlignment", id.handle(), 7}, shortcuts);
    EXPECT_EQ(shortcuts.size(), 1u);
    projectStore().withdraw("Profiles");
}

TEST_F(CorridorReferences, GivePointsAlongTheirFirstBaseline) {
    const auto* points =
        dynamic_cast<RvcProtExtCreatePointsBase*>(desc<RvcDbCorridor>()->extension(desc<RvcProtExtCreatePointsBase>()));
    ASSERT_TRUE(points);
    const auto corridor = open<RvcDbCorridor>(id, Access::read);
    const auto point = points->pointAt(*corridor, 10, 3);
    ASSERT_TRUE(point);
    EXPECT_TRUE(point->isEqualTo({10, -3, roadAt(10)}));
    EXPECT_EQ(points->elevationAt(*corridor, {10, 5}), roadAt(10));
    const double beyondTheCentreOfTheBend = 300;
    EXPECT_NEAR(points->pointAt(*corridor, 220, beyondTheCentreOfTheBend)->z, roadAt(220), 1e-9);
    EXPECT_FALSE(points->pointAt(*open<CxDbEntity>(road.alignment, Access::read), 10, 0));
}

} // namespace
