#include "roadway/sectioncorridor/section_corridor.h"

#include "platform/attributes/attribute_ids.h"
#include "platform/common/usage.h"
#include "platform/hooks/land_hooks.h"
#include "platform/host/db/audit.h"
#include "platform/host/db/polyline.h"
#include "platform/sections/section_view.h"
#include "platform/services/event_log.h"
#include "platform/settings/settings.h"
#include "roadway/corridor/model/surface_definitions.h"
#include "roadway/corridor/rebuild/drawing_rebuild.h"
#include "roadway/sectioncorridor/section_cutter.h"
#include "roadway/sectioncorridor/section_queries.h"
#include "roadway/styles/attribute_ids.h"
#include "roadway/styles/code_set_style.h"
#include "tests/roadway/sectioncorridor/section_fixture.h"
#include "tests/support/reopened.h"
#include "tests/support/road_lines.h"

#include <algorithm>
#include <numbers>

namespace {

using SectionCorridor = SectionTest;
struct RoadInCircles : RebuildTest {};

/// The number of sections that some work cuts anew.
template <class Work> int64_t cutsOf(Work work) {
    const int64_t before = usageOf(UsageGroup::sections, 4);
    work();
    return usageOf(UsageGroup::sections, 4) - before;
}

} // namespace

TEST_F(SectionCorridor, FollowsTheRoadAndItsLineThroughUndo) {
    const CxDbObjectId line = addLine(10), other = addLine(33);
    drawing.undo().clear();
    EXPECT_NEAR(edgeOf(line).x, 4, 1e-9);
    EXPECT_NEAR(edgeOf(addLine(10, -9, 2)).x, 4, 1e-9) << "a line that begins right of its end";
    drawing.undo().clear();
    {
        const CommandScope command(drawing, "EDIT");
        widen(0, 6);
        EXPECT_NEAR(edgeOf(line).x, 4, 1e-9) << "at the end of the command";
    }
    EXPECT_NEAR(edgeOf(line).x, 6, 1e-9);
    EXPECT_TRUE(eventLog(&drawing).empty()) << "the corridor is rebuilt first";
    EXPECT_EQ(drawing.undo().undo(), Crvx::eOk);
    EXPECT_NEAR(edgeOf(line).x, 4, 1e-9);
    EXPECT_EQ(drawing.undo().redo(), Crvx::eOk);
    EXPECT_NEAR(edgeOf(line).x, 6, 1e-9);

    {
        const CommandScope command(drawing, "MOVE");
        open<RvcDbSampleLine>(line, Access::write)->setPlace(40, 1, 2);
    }
    EXPECT_NEAR(edgeOf(line).y, roadAt(40) - 0.08, 1e-9);
    EXPECT_EQ(sectionOf(line)->upperOffsetLimit(), 2);
    EXPECT_EQ(drawing.undo().undo(), Crvx::eOk);
    EXPECT_NEAR(edgeOf(line).x, 6, 1e-9);

    const auto section = sectionOf(line)->objectId();
    open<RvcDbSampleLine>(line, Access::write)->erase();
    EXPECT_TRUE(section.isErased());
    {
        const CommandScope command(drawing, "ERASE");
        widen(1, 6); // leaves the road out of date
        open<RvcDbCorridor>(id, Access::write)->erase();
    }
    EXPECT_TRUE(sectionOf(other)->dataMap().empty());
}

TEST_F(SectionCorridor, IsAsWideAsAnAskewLineSeesIt) {
    const CxDbObjectId line = addLine(10);
    EXPECT_EQ(open<RvcDbSampleLine>(line, Access::write)->setSkew(2), Crvx::eInvalidInput);
    EXPECT_EQ(open<RvcDbSampleLine>(line, Access::write)->setSkew(std::numbers::pi / 4), Crvx::eOk);
    const CxGePoint2d edge{4 * std::sqrt(2), roadAt(14) - 0.08};
    EXPECT_TRUE(edgeOf(line).isEqualTo(edge, 1e-9));
    const auto read = reopened(drawing);
    const auto again = open<RvcDbSampleLine>(read->getCxDbObjectId(line.handle()), Access::read);
    EXPECT_TRUE(again->planLine()->vertices[1].point.isEqualTo({10 + std::sqrt(50), -std::sqrt(50)}, 1e-9));
}

TEST_F(RoadInCircles, IsSeenOnEveryRoundByALineAcrossItsEnd) {
    constexpr double length = 40, rounds = 1.05, bend = 2 * std::numbers::pi * rounds / length;
    open<RvcDbAlignment>(road.alignment, Access::write)->setPath({{0, 0}, 0, 0, {{length, bend, bend}}});
    RvcRegionFrequency frequency;
    frequency.curveFrequency = 2;
    corridor->insertRegionWithRange(addBaseline(), addAssembly(), frequency, {0, length});
    corridor->rebuildAll(false);
    corridor.close();
    const CxDbObjectId group = drawing.add(std::make_unique<RvcDbSampleLineGroup>(road.alignment))->objectId();
    open<RvcDbSampleLineGroup>(group, Access::write)->addSource({{id}, RvcSampledObjectInfo::corridor});
    const CxDbObjectId line = drawing.add(std::make_unique<RvcDbSampleLine>(group, length, 5, 5))->objectId();
    const CxDbObjectId section = open<RvcDbSampleLine>(line, Access::read)->sections().at(0);
    std::vector<double> edges;
    open<RvcDbSectionCorridor>(section, Access::read)->forEachSection([&](const auto&, const auto& piece) {
        for (const auto& [subassembly, data] : piece.records())
            for (const uint32_t point : data.getPointsWithCode("Edge"))
                edges.push_back(data.point(point)->z);
    });
    std::ranges::sort(edges);
    const auto profile = open<RvcDbVAlignment>(road.profile, Access::read);
    ASSERT_EQ(edges.size(), 2u);
    EXPECT_NEAR(edges[0], *profile->elevationAt(length - length / rounds) - 0.08, 0.001);
    EXPECT_NEAR(edges[1], *profile->elevationAt(length) - 0.08, 1e-6);
}

TEST_F(SectionCorridor, IsRightAgainAfterEveryEditAndAfterUndo) {
    using Shown = std::vector<CxGePoint2d>;
    const auto add = [](Shown& shown, const RvcRoadwayStateData& section) {
        for (const auto& [subassembly, data] : section.records())
            for (const RvcSubassemblyPointData& point : data.points())
                shown.push_back({point.y, point.z});
    };
    const CxDbObjectId lines[] = {addLine(5), addLine(17), addLine(25)};
    const auto stored = [&](CxDbObjectId line) {
        Shown shown;
        sectionOf(line)->forEachSection([&](const auto&, const RvcRoadwayStateData& section) { add(shown, section); });
        return shown;
    };
    const auto cutNow = [&](CxDbObjectId line) {
        const auto road = open<RvcDbCorridor>(id, Access::read);
        RvcSectionCutLine cut{.startOffset = -10, .alignmentId = this->road.alignment};
        const auto way = open<RvcDbSampleLine>(line, Access::read)->planLine();
        for (const auto& vertex : way->vertices)
            cut.vertices.push_back(vertex.point);
        RvcCorridorSectionCutter cutter(*road, cut);
        cutter.run();
        Shown shown;
        for (const RvcSectionCutResult& result : cutter.results())
            add(shown, result.data);
        return shown;
    };

    const CxDbObjectId other = addAssembly(2);
    const auto ofRoad = [&](auto edit) {
        return [=, this] {
            const auto corridor = open<RvcDbCorridor>(id, Access::write);
            edit(*corridor);
            corridor->rebuildAll(false);
        };
    };
    const std::pair<const char*, std::function<void()>> edits[] = {
        {"lane", [&] { widen(0, 6); }},
        {"profile",
         [&] {
             open<RvcDbVAlignment>(road.profile, Access::write)->setPoints({{0, 50}, {300, 80}});
         }},
        {"end of a region", ofRoad([](RvcDbCorridor& road) { road.setRegionEndStation(0, 0, 15, false); })},
        {"assembly", ofRoad([=](RvcDbCorridor& road) { road.setRegionAssembly(0, 1, other); })},
        {"hidden region", ofRoad([](RvcDbCorridor& road) { road.setRegionVisible(0, 0, false); })},
        {"baseline switched off", ofRoad([](RvcDbCorridor& road) { road.setBaselineEnabled(0, false); })},
    };
    for (const auto& [what, edit] : edits) {
        SCOPED_TRACE(what);
        std::vector<Shown> before;
        for (const CxDbObjectId line : lines)
            before.push_back(stored(line));
        {
            const CommandScope command(drawing, "EDIT");
            edit();
        }
        bool hasChanged = false;
        for (size_t i = 0; i < std::size(lines); ++i) {
            EXPECT_EQ(stored(lines[i]), cutNow(lines[i])) << i;
            hasChanged |= stored(lines[i]) != before[i];
        }
        EXPECT_TRUE(hasChanged);
        EXPECT_EQ(drawing.undo().undo(), Crvx::eOk);
        for (size_t i = 0; i < std::size(lines); ++i) {
            EXPECT_EQ(stored(lines[i]), before[i]) << i;
            EXPECT_EQ(stored(lines[i]), cutNow(lines[i])) << i;
        }
    }
}

TEST_F(SectionCorridor, IsRightAgainWhenItComesBackByItself) {
    const CxDbObjectId line = addLine(5), section = sectionOf(line)->objectId();
    drawing.undo().clear();
    const auto erase = [&](bool erasing) {
        const CommandScope command(drawing, "EDIT");
        open<CxDbObject>(section, Access::write, {.acceptErased = true})->erase(erasing);
    };
    erase(true);
    {
        const CommandScope command(drawing, "EDIT");
        open<RvcDbCorridor>(id, Access::write)->deleteRegion(baseline, 0);
        open<RvcDbCorridor>(id, Access::write)->markForRebuild();
    }
    erase(false);
    EXPECT_TRUE(sectionOf(line)->dataMap().empty());
    for (int i = 0; i < 3; ++i)
        EXPECT_EQ(drawing.undo().undo(), Crvx::eOk);
    EXPECT_NEAR(edgeOf(line).x, 4, 1e-9);
}

TEST_F(SectionCorridor, FollowsARoadThatIsRebuiltAfterUndo) {
    const CxDbObjectId line = addLine(10);
    {
        const CommandScope command(drawing, "HIDE");
        open<RvcDbCorridor>(id, Access::write)->setRegionVisible(baseline, 0, false);
    }
    EXPECT_TRUE(sectionOf(line)->dataMap().empty()) << "the road follows its own settings too";
    {
        const CommandScope command(drawing, "EDIT");
        widen(1, 6);
    }
    EXPECT_EQ(drawing.undo().undo(), Crvx::eOk);
    EXPECT_FALSE(open<RvcDbCorridor>(id, Access::read)->isOutOfDate());
    EXPECT_TRUE(sectionOf(line)->dataMap().empty());
    EXPECT_EQ(drawing.undo().undo(), Crvx::eOk);
    EXPECT_NEAR(edgeOf(line).x, 4, 1e-9);
}

TEST_F(SectionCorridor, KeepsWhatItHasUntilItsRoadIsBuilt) {
    const CxDbObjectId line = addLine(10);
    open<RvcDbCorridor>(id, Access::write)->setRebuildAutomatic(false);
    {
        const CommandScope command(drawing, "DELETE");
        open<RvcDbCorridor>(id, Access::write)->deleteBaseline(0);
    }
    const auto piecesIn = [&](CxDbDatabase& opened) {
        const auto there = open<RvcDbSampleLine>(opened.getCxDbObjectId(line.handle()), Access::read);
        return open<RvcDbSectionCorridor>(there->sections().at(0), Access::read)->dataMap().size();
    };
    EXPECT_EQ(piecesIn(drawing), 1u);
    drawing.undo().undo();
    drawing.undo().redo();
    EXPECT_EQ(piecesIn(drawing), 1u);
    const auto read = reopened(drawing);
    open<RvcDbCorridor>(read->getCxDbObjectId(id.handle()), Access::write)->setName("Opened"); // lets it follow
    EXPECT_EQ(piecesIn(*read), 1u);
    open<RvcDbCorridor>(read->getCxDbObjectId(id.handle()), Access::write)->rebuildAll(false);
    EXPECT_EQ(piecesIn(*read), 0u);
}

TEST_F(SectionCorridor, IsCutAnewWhenItsRoadIsUpToDateAgainByUndo) {
    const CxDbObjectId line = addLine(10);
    open<RvcDbCorridor>(id, Access::write)->setRebuildAutomatic(false);
    const double level = edgeOf(line).y;
    {
        const CommandScope command(drawing, "RAISE");
        const auto profile = open<RvcDbVAlignment>(road.profile, Access::write);
        std::vector<ProfilePoint> points = profile->points();
        for (ProfilePoint& point : points)
            point.elevation += 1;
        profile->setPoints(points);
    }
    sectionOf(line, Access::write)->clearSectionData(); // as in an opened drawing nobody knows what it was cut from
    sectionOf(line, Access::write)->changed();
    EXPECT_NE(edgeOf(line).y, level);
    drawing.undo().undo();
    EXPECT_NEAR(edgeOf(line).y, level, 1e-9);
}

TEST_F(SectionCorridor, IsCutAnewOnlyWhereTheRoadHasChanged) {
    for (const double station : {5, 15, 25, 35})
        addLine(station);
    EXPECT_EQ(cutsOf([&] { open<RvcDbCorridor>(id, Access::write)->rebuildRegion(baseline, 0, true); }), 2);
    EXPECT_EQ(cutsOf([&] { open<RvcDbCorridor>(id, Access::write)->setName("Street"); }), 0);
    EXPECT_EQ(cutsOf([&] {
                  const auto hidden = open<RvcDbCorridor>(id, Access::write);
                  hidden->setRegionVisible(baseline, 1, false);
                  hidden->rebuildRegion(baseline, 0, true);
              }),
              4);
}

TEST_F(SectionCorridor, IsCutAnewAfterItWasCleared) {
    const CxDbObjectId line = addLine(10);
    const auto section = sectionOf(line, Access::write);
    section->clearSectionData();
    section->followSources();
    EXPECT_EQ(section->dataMap().size(), 1u);
}

TEST_F(SectionCorridor, KnowsAfterAnUpdateWhetherItsLineIsLocked) {
    const CxDbObjectId line = addLine(10);
    open<RvcDbSampleLine>(line, Access::write)->setLocked(true);
    const auto section = sectionOf(line, Access::write);
    section->followSources();
    EXPECT_EQ(section->isSampleLineLocked(), true);
}

TEST_F(SectionCorridor, HasTheWidthOfItsStationWhereThatChangesAlongTheRoad) {
    widenAlongRoad(baseline, laneOf(0));
    const CxDbObjectId line = addLine(5);
    EXPECT_NEAR(edgeOf(line).x, 4.25, 1e-9) << "there are results at 0 and 10";

    open<RvcDbCorridor>(id, Access::write)->setCorridorStatic(true);
    const auto read = reopened(drawing);
    const CxDbObjectId there = read->getCxDbObjectId(line.handle());
    const auto updatedWidth = [&] {
        const auto section = sectionOf(there, Access::write);
        section->imp().update(open<RvcDbSampleLine>(there, Access::write).get());
        return pointWithCode(section->dataMap().begin()->second.at(0), "Edge").x;
    };
    EXPECT_NEAR(updatedWidth(), 4.25, 1e-9) << "what was computed stays, though nobody can compute it any more";
    sectionOf(there, Access::write)->clearSectionData();
    EXPECT_NEAR(updatedWidth(), 4.5, 1e-9) << "this is what lies between the results";
}

TEST_F(SectionCorridor, GivesQuantitiesTheShapesThatAreClosed) {
    RvcSubassemblyData& section = *region(baseline, 0).dataAtStationForWrite(10)->getSubassemblyData(laneOf(0));
    const uint32_t below = section.addPoint(0, -1), shape = section.addShape("Base");
    for (const uint32_t link : {0u, section.addLink(1, below), section.addLink(below, 0)})
        section.addLinkToShape(shape, link);
    const auto shapesThere = [&] {
        const CxDbObjectId cut = open<RvcDbSampleLine>(addLine(10), Access::read)->sections().at(0);
        ShapeLines boundaries, outlines;
        EXPECT_EQ(collectSectionCorridorShapes(cut, "Base", boundaries, outlines), Crvx::eOk);
        return outlines.size();
    };
    EXPECT_EQ(shapesThere(), 1u);
    section.removeLink(0, true);
    EXPECT_EQ(shapesThere(), 0u) << "as it has no solid";
}

TEST_F(SectionCorridor, LeavesReportsToTheRebuild) {
    Lane::onRun = [] { throw std::runtime_error("There is no ground."); };
    open<RvcDbCorridor>(id, Access::write)->rebuildAll(true);
    const size_t told = eventLog(&drawing).size();
    EXPECT_GT(told, 0u);
    addLine(5);
    EXPECT_EQ(eventLog(&drawing).size(), told);
}

TEST_F(SectionCorridor, WarnsOnceOfOldResults) {
    const CxDbObjectId line = addLine(10);
    open<RvcDbCorridor>(id, Access::write)->setRebuildAutomatic(false);
    widen(0, 6);
    EXPECT_NEAR(edgeOf(line).x, 4, 1e-9);
    for (const double station : {11, 12})
        open<RvcDbSampleLine>(line, Access::write)->setPlace(station, 10, 10);
    ASSERT_EQ(eventLog(&drawing).size(), 1u);
    EXPECT_EQ(eventLog(&drawing)[0].kind, RvcEvent::warning);
    EXPECT_EQ(eventLog(&drawing)[0].place->text, "Road");
}

TEST_F(SectionCorridor, IsMadeForEverySourceThatItsLineLacks) {
    open<RvcDbSampleLineGroup>(group, Access::write)->setName("G");
    const CxDbObjectId line = addLine(10);
    EXPECT_EQ(sectionOf(line)->name(), "G -  - Road");
    EXPECT_EQ(landHooks().isSectionOf(sectionOf(line)->objectId(), id), Crvx::eOk);
    EXPECT_EQ(landHooks().isSectionOf(sectionOf(line)->objectId(), road.alignment), Crvx::eInvalidInput);
    EXPECT_EQ(landHooks().isSectionOf({}, id), Crvx::eNullId);
    {
        const auto opened = open<RvcDbSampleLine>(line, Access::write);
        const auto sources = open<RvcDbSampleLineGroup>(group, Access::write);
        EXPECT_EQ(landHooks().createSection(*opened, *sources, {{id}, RvcSampledObjectInfo::corridor}),
                  Crvx::eSectionExists);
        EXPECT_EQ(landHooks().createSection(*opened, *sources, {{id}, RvcSampledObjectInfo::surface}),
                  Crvx::eInvalidInput);
    }
    const CxDbObjectId ofSurfaces = defaultStyle(styles::section, &drawing, true);
    const CxDbObjectId others = drawing.add(std::make_unique<RvcDbSampleLineGroup>(road.alignment))->objectId();
    open<RvcDbSampleLineGroup>(others, Access::write)
        ->addSource({.object = {id}, .kind = RvcSampledObjectInfo::corridor, .styleId = ofSurfaces});
    const CxDbObjectId across = drawing.add(std::make_unique<RvcDbSampleLine>(others, 10, 10, 10))->objectId();
    EXPECT_EQ(sectionOf(across)->styleId(), sectionOf(line)->styleId());

    // An erased section comes back with the next change of its line, and nobody can bring it back a second time.
    const CxDbObjectId section = sectionOf(line)->objectId();
    sectionOf(line, Access::write)->erase();
    {
        const CommandScope command(drawing, "RVCCREATESECTIONVIEW");
        open<RvcDbSampleLine>(line, Access::write)->setPlace(11, 10, 10);
    }
    EXPECT_TRUE(open<RvcDbSampleLine>(line, Access::read)->sections().empty());
    {
        const CommandScope command(drawing, "MOVE");
        open<RvcDbSampleLine>(line, Access::write)->setPlace(12, 10, 10);
    }
    EXPECT_NEAR(edgeOf(line).y, roadAt(12) - 0.08, 1e-9);
    EXPECT_EQ(open<RvcDbSampleLine>(line, Access::read)->sections(), CxDbObjectIdArray{section});
    EXPECT_EQ(drawing.undo().undo(), Crvx::eOk);
    EXPECT_TRUE(section.isErased());
}

TEST_F(SectionCorridor, ReachesInItsViewsAsFarAsItIsSeen) {
    const CxDbObjectId line = addLine(10, 10, 3);
    const auto section = sectionOf(line);
    EXPECT_EQ(section->offsetRange(), ValueRange(0, 4));
    CxDbExtents extents;
    EXPECT_EQ(section->subGetGeomExtents(extents), Crvx::eNoExtents);
    const CxDbObjectId view = drawing.add(std::make_unique<RvcDbSectionView>(line, CxGePoint2d{100, 100}))->objectId();
    EXPECT_EQ(section->subGetGeomExtents(extents), Crvx::eOk);
    EXPECT_NEAR(extents.minPoint().x, 110, 1e-9);
    EXPECT_NEAR(extents.maxPoint().x, 113, 1e-9);
    const auto context = sectionContext(view);
    ASSERT_TRUE(context);
    EXPECT_EQ(context->corridor, id);
    EXPECT_EQ(context->baselineIndex, baseline);
}

TEST_F(SectionCorridor, IsSavedWithItsPointsAndChangedLabels) {
    const CxDbObjectId line = addLine(10);
    const CxDbObjectId view = drawing.add(std::make_unique<RvcDbSectionView>(line))->objectId();
    const CxDbObjectId id = sectionOf(line)->objectId();
    RvcLabel label;
    label.set({attr::labelFlipped, true});
    const auto source = open<RvcDbCorridor>(sectionOf(line)->sourceId(), Access::read);
    const LabelGroupIdentity lane{0, view, laneOf(0), *source->getBaselineGuid(0)};
    {
        const auto section = sectionOf(line, Access::write);
        section->assertWriteEnabled();
        for (const uint32_t piece : {0, 1})
            section->imp().labelOverrides.of(ElementKind::link).set(lane, {1, piece, "Top"}, label, RvcLabel());
        section->imp().labelOverrides.of(ElementKind::point).set(lane, {1, 0, "Edge"}, label, RvcLabel());
    }
    const auto read = reopened(drawing);
    EXPECT_EQ(filedBytes(read->getCxDbObjectId(id.handle())), filedBytes(id));

    // Old drawings had a section for each baseline, and plain ids of subassemblies.
    for (const uint16_t version : {1210, 1010, 911, 700, 250, 200}) {
        std::string bytes;
        FieldList out(bytes, false, version), in(bytes, true, version);
        sectionOf(line, Access::write)->imp().fields(out);
        RvcDbSectionCorridor again;
        FieldList file(bytes, true, version);
        again.imp().fields(file);
        EXPECT_EQ(file.status(), Crvx::eOk) << version;
        ASSERT_EQ(again.dataMap().size(), 1u) << version;
        EXPECT_EQ(again.hasLabelOverrides(ElementKind::link), version >= 306) << version;
        LabelOverrides& ofLinks = again.imp().labelOverrides.of(ElementKind::link);
        ofLinks.noteBaselines(*source);
        EXPECT_EQ(ofLinks.find(lane, {1, 1, "Top"}) != nullptr, version >= 306) << version;
    }
    open<RvcDbSectionView>(view, Access::write)->erase();
    const auto withoutView = reopened(drawing);
    const CxDbObjectId unseen = withoutView->getCxDbObjectId(id.handle());
    EXPECT_FALSE(open<RvcDbSectionCorridor>(unseen, Access::read)->hasLabelOverrides());
    EXPECT_TRUE(sectionOf(line)->hasLabelOverrides()) << "the view may come back";
}

TEST_F(SectionCorridor, OfAnOldDrawingGetsWhatStandsOnOffsetBaselines) {
    // A path beside the road, which it leaves at an angle.
    const CxDbObjectId path = addStraight(drawing, {0, -10}, 100, -0.2);
    const CxDbObjectId withPath = addAssembly(), pathLane = addPathLane(withPath, 12);
    {
        const auto edited = open<RvcDbCorridor>(id, Access::write);
        edited->insertRegionWithRange(baseline, withPath, {.tangentFrequency = 10}, {40, 60});
        edited->setOffsetBaselineAlignment(baseline, 2, "Path", {path});
        edited->rebuildAll(false);
    }
    const auto section = sectionOf(addLine(50, 10, 40), Access::write);
    const auto edge = [&] {
        CxGePoint2d found{noValue, noValue};
        section->forEachSection([&](const auto&, const RvcRoadwayStateData& piece) {
            if (const RvcSubassemblyData* data = piece.getSubassemblyData(pathLane))
                for (const uint32_t i : data->getPointsWithCode("Edge"))
                    found = {data->point(i)->y, data->point(i)->z};
        });
        return found;
    };
    const CxGePoint2d present = edge();
    EXPECT_NEAR(present.x, 10 + 50 * std::tan(0.2) + 4 / std::cos(0.2), 1e-6);
    std::erase_if(section->imp().dataMap, [](const auto& piece) { return !piece.first.offsetBaselineName.empty(); });
    EXPECT_EQ(edge().x, noValue);
    section->imp().afterLoad(912);
    EXPECT_EQ(edge().x, noValue);
    section->imp().afterLoad(911);
    EXPECT_TRUE(edge().isEqualTo(present, 1e-6)) << edge().x << " " << edge().y;
}

TEST_F(SectionCorridor, TakesItsStyleAndModeAsAttributes) {
    const auto section = sectionOf(addLine(10), Access::write);
    const CxDbObjectId style = drawing.add(std::make_unique<RvcDbRoadwayStyleSet>())->objectId();
    EXPECT_TRUE(setValue(*section, attr::codeSetStyle, style));
    EXPECT_EQ(section->styleId(), style);
    EXPECT_FALSE(setValue(*section, attr::sectionStyle, road.alignment));
    EXPECT_EQ(section->styleId(), style);
    EXPECT_TRUE(setValue(*section, attr::sectionMode, 1));
    EXPECT_EQ(valueOf(*section, attr::sectionMode, 0), 1);
}

TEST_F(SectionCorridor, NoLongerFollowsTheWidthsOfItsLineWhenItsRoadIsGone) {
    const CxDbObjectId line = addLine(10);
    const auto mode = [&] { return valueOf(*sectionOf(line), attr::sectionMode, 0); };
    setValue(*sectionOf(line, Access::write), attr::sectionMode, 1);
    {
        const CommandScope command(drawing, "ERASE");
        open<RvcDbCorridor>(id, Access::write)->erase();
    }
    EXPECT_EQ(mode(), 0);
    EXPECT_EQ(drawing.undo().undo(), Crvx::eOk);
    EXPECT_EQ(mode(), 1);
}

TEST_F(SectionCorridor, IsAudited) {
    const CxDbObjectId line = addLine(10);
    const auto section = sectionOf(line, Access::write);
    EXPECT_EQ(section->setStyleId(road.alignment), Crvx::eInvalidInput);
    section->imp().styleId = {};
    CxDbAuditInfo info;
    info.fixErrors = true;
    EXPECT_EQ(section->audit(info), Crvx::eAuditFixed);
    EXPECT_TRUE(section->styleId().isAlive());
}

TEST_F(SectionCorridor, SampleLinesDoNotKeepTheDrawingFromBeingRebuilt) {
    addLine(10);
    EXPECT_TRUE(rebuildCorridorsInDependencyOrder(drawing, true));
}

TEST_F(SectionCorridor, ShowsTheSurfacesThatItsRoadKeepsAlsoWhileThatWaitsForARebuild) {
    const CxDbObjectId line = addLine(10);
    const auto edit = [&](auto work) {
        const CommandScope command(drawing, "EDIT");
        work(*open<RvcDbCorridor>(id, Access::write));
    };
    edit([](RvcDbCorridor& corridor) {
        corridor.addSurface("Top");
        corridor.addSurfaceCode(0, RvcImpCorridor::SurfaceCodes::ofLinks, "Top");
    });
    open<RvcDbSampleLineGroup>(group, Access::write)
        ->addSource({.object = {id},
                     .kind = RvcSampledObjectInfo::corridorSurface,
                     .surfaceKey = open<RvcDbCorridor>(id, Access::read)->surfaces()[0].guid});
    const CxDbObjectId section = open<RvcDbSampleLine>(line, Access::read)->sections().at(1);
    edit([](RvcDbCorridor& corridor) {
        corridor.setRebuildAutomatic(false);
        corridor.setRegionEndStation(0, 0, 15, false);
    });
    for (const bool keeps : {true, false, true}) {
        edit([&](RvcDbCorridor& corridor) { corridor.setSurfaceKeepsSurface(0, keeps, true); });
        EXPECT_EQ(open<RvcDbSection>(section, Access::read)->elevationAt(2).has_value(), keeps);
    }
}
