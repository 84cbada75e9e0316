#include "platform/host/db/clone.h"
#include "platform/settings/name_templates.h"
#include "roadway/assembly/assembly.h"
#include "tests/roadway/subassembly/subassembly_fixture.h"
#include "tests/support/property_values.h"
#include "tests/support/reopened.h"

#include <numbers>

namespace {

struct SubassemblyInAssembly : SubassemblyTest {
    CxDbObjectId road, lane;

    SubassemblyInAssembly() {
        lane = addLane("Lane", {1, 2, 0})->objectId();
        const auto assembly = drawing.add(std::make_unique<RvcDbAssembly>());
        road = assembly->objectId();
        assembly->setDatabaseDefaults(&drawing);
        assembly->setLocation({100, 50, 0});
        EXPECT_TRUE(assembly->addSubassembly(lane, assembly->addGroup("Right")));
    }

    CxGePoint3d placeOf(CxDbObjectId id) { return open<RvcDbSubassembly>(id, Access::read)->location(); }
    void move(CxDbObjectId id, const CxGeVector3d& offset, const char* command, const CxDbObjectIdArray& objects) {
        const CommandScope scope(drawing, command, objects);
        for (const CxDbObjectId each : objects)
            if (each == id) open<CxDbEntity>(each, Access::write)->subTransformBy(CxGeMatrix3d::translation(offset));
    }
};

} // namespace

TEST_F(SubassemblyInAssembly, HangsThereAndNowhereElse) {
    EXPECT_EQ(placeOf(lane), (CxGePoint3d{100, 50, 0}));
    EXPECT_TRUE(RvcDbSubassembly::getUnattachedSubassemblyIds().empty());
    open<RvcDbAssembly>(road, Access::write)->setCodeVisible(ElementKind::link, "Top", false);
    EXPECT_FALSE(open<RvcDbSubassembly>(lane, Access::read)->isCodeSwitchOn(ElementKind::link, "Top"));

    open<RvcDbSubassembly>(lane, Access::read)->recordGraphicsModified(false);
    open<RvcDbAssembly>(road, Access::write)->setLocation({100, 60, 0});
    EXPECT_TRUE(open<RvcDbSubassembly>(lane, Access::read)->isGraphicsModified()) << "it lies elsewhere";

    const auto other = drawing.add(std::make_unique<RvcDbAssembly>());
    other->setCodeSetStyleId(drawing.layers());
    const std::string before = content();
    EXPECT_FALSE(open<RvcDbSubassembly>(lane, Access::write)->attachToAssembly(*other));
    EXPECT_EQ(content(), before);
}

TEST_F(SubassemblyInAssembly, TakesOverTheStyleOfItsCodes) {
    const auto styleOfLane = [&] { return open<RvcDbSubassembly>(lane, Access::read)->codeSetStyleId(); };
    const CxDbObjectId before = styleOfLane(), style = drawing.currentLayer(); // any object serves
    {
        const CommandScope command(drawing, "EDIT");
        open<RvcDbAssembly>(road, Access::write)->setCodeSetStyleId(style);
    }
    EXPECT_EQ(styleOfLane(), style);
    drawing.undo().undo();
    EXPECT_EQ(styleOfLane(), before);
    drawing.undo().redo();
    EXPECT_EQ(styleOfLane(), style);
}

TEST_F(SubassemblyInAssembly, GoesAndComesBackWithIt) {
    const std::string before = content();
    {
        const CommandScope command(drawing, "EDIT");
        open<RvcDbAssembly>(road, Access::write)->erase();
    }
    EXPECT_TRUE(lane.isErased());
    drawing.undo().undo();
    EXPECT_FALSE(lane.isErased());
    EXPECT_EQ(content(), before);
}

TEST_F(SubassemblyInAssembly, StandsAloneWhenItIsBroughtBackByItself) {
    open<RvcDbSubassembly>(lane, Access::write)->erase();
    const std::string before = content();
    {
        const CommandScope command(drawing, "EDIT");
        open<CxDbObject>(lane, Access::write, {.acceptErased = true})->erase(false);
    }
    EXPECT_EQ(RvcDbSubassembly::getUnattachedSubassemblyIds(), CxDbObjectIdArray{lane});
    drawing.undo().undo();
    EXPECT_EQ(content(), before);
    drawing.undo().redo();
    const auto assembly = open<RvcDbAssembly>(road, Access::write);
    EXPECT_TRUE(assembly->addSubassembly(lane, assembly->addGroup("Right")));
}

TEST_F(SubassemblyInAssembly, MovesWithinIt) {
    const auto shifted = [&] { return open<RvcDbSubassembly>(lane, Access::read)->hasAttachmentShift(); };
    move(lane, {3, 4, 5}, "MOVE", {road, lane}); // the assembly carries it
    EXPECT_FALSE(shifted());
    move(lane, {3, 4, 5}, "MOVE", {lane});
    EXPECT_EQ(placeOf(lane), (CxGePoint3d{103, 54, 0}));
    EXPECT_TRUE(shifted());

    const auto opened = open<RvcDbSubassembly>(lane, Access::write);
    const std::vector<Grip> grips(3);
    opened->subMoveGripPointsAt(grips, {1, 1, 0});
    EXPECT_EQ(placeOf(lane), (CxGePoint3d{104, 55, 0}));
    opened->resetAttachmentShift();
    EXPECT_EQ(placeOf(lane), (CxGePoint3d{100, 50, 0}));
}

TEST_F(SubassemblyInAssembly, MovesOnceWithWhatItHangsFrom) {
    const CxDbObjectId shoulder = addLane("Shoulder")->objectId();
    open<RvcDbSubassembly>(lane, Access::write)->setAttachPoint(true, 1);
    open<RvcDbAssembly>(road, Access::write)->attachSubassembly(shoulder, lane, RvcDbAssembly::AttachTo::lastPoint);
    const auto width = [&](CxDbObjectId inner, CxDbObjectId outer) { return placeOf(outer).x - placeOf(inner).x; };
    const std::vector<Grip> grips(1);
    std::vector<Grip> insertion;
    open<RvcDbAssembly>(road, Access::read)->subGetGripPoints({}, insertion);
    std::erase_if(insertion, [&](const Grip& grip) { return grip.point != CxGePoint3d(100, 50, 0); });
    for (const CxDbObjectIdArray& objects : {CxDbObjectIdArray{shoulder, lane, road}, {road, lane}, {shoulder, lane}})
        for (const bool isDrag : {false, true}) {
            const CxGePoint3d before = placeOf(lane);
            {
                const CommandScope command(drawing, isDrag ? "GRIP_STRETCH" : "MOVE", objects);
                for (const CxDbObjectId id : objects) {
                    const auto object = open<CxDbEntity>(id, Access::write);
                    if (isDrag)
                        object->subMoveGripPointsAt(id == road ? insertion : grips, {10, 0, 0});
                    else
                        object->subTransformBy(CxGeMatrix3d::translation({10, 0, 0}));
                }
            }
            EXPECT_NEAR(placeOf(lane).x, before.x + 10, 1e-9) << objects.size() << isDrag;
            EXPECT_NEAR(width(lane, shoulder), 3.5, 1e-9) << objects.size() << isDrag;
            EXPECT_FALSE(open<RvcDbSubassembly>(shoulder, Access::read)->hasAttachmentShift());
        }

    const CommandScope command(drawing, "MIRROR", {road, lane, shoulder});
    const IdMap copies = cloneObjects({road, lane, shoulder});
    const CxGePoint3d source = open<RvcDbAssembly>(road, Access::read)->location(), hung = placeOf(lane);
    for (const auto& [from, copy] : copies.all())
        open<CxDbEntity>(copy, Access::write)->subTransformBy(CxGeMatrix3d::mirroring({{0, 0, 0}, {0, 1, 0}}));
    const auto copy = open<RvcDbAssembly>(copies.find(road), Access::read);
    EXPECT_TRUE(placeOf(copies.find(lane)).isEqualTo(copy->location() + (hung - source)));
    EXPECT_NEAR(width(copies.find(lane), copies.find(shoulder)), 3.5, 1e-9);
}

TEST_F(SubassemblyInAssembly, GoesWhereATurnTakesItsPlace) {
    const CxGePoint3d place = placeOf(lane);
    for (const auto& [centre, expected] :
         {std::pair(place, place), {place - CxGeVector3d{1, 0, 0}, place + CxGeVector3d{-1, 1, 0}}}) {
        const CommandScope command(drawing, "ROTATE", {lane});
        open<RvcDbSubassembly>(lane, Access::write)
            ->subTransformBy(CxGeMatrix3d::rotation(std::numbers::pi / 2, {0, 0, 1}, centre));
        EXPECT_TRUE(placeOf(lane).isEqualTo(expected)) << placeOf(lane).x;
    }
}

TEST_F(SubassemblyInAssembly, KnowsItsPlaceAfterItsAssemblyHasMoved) {
    move(road, {100, 0, 0}, "MOVE", {road});
    const auto edge = [&] {
        const auto opened = open<RvcDbSubassembly>(lane, Access::read);
        return opened->location().x + *opened->getPointOffset(1);
    };
    const double before = edge();
    open<RvcDbSubassembly>(lane, Access::write)->moveLayoutOrigin({201, 50, 0});
    EXPECT_NEAR(edge(), before, 1e-9);
    EXPECT_NEAR(placeOf(lane).x, 201, 1e-9);
    open<RvcDbAssembly>(road, Access::write)->removeSubassembly(lane);
    open<CxDbObject>(lane, Access::write, {.acceptErased = true})->erase(false);
    EXPECT_NEAR(edge(), before, 1e-9);
}

TEST_F(SubassemblyInAssembly, ComesBackWithAnAssemblyThatWasErasedWithIt) {
    for (const CxDbObjectIdArray& objects : {CxDbObjectIdArray{road}, {lane, road}, {road, lane}}) {
        const auto eachIn = [&](const char* name, bool erasing) {
            const CommandScope command(drawing, name, objects);
            for (const CxDbObjectId id : objects)
                open<CxDbObject>(id, Access::write, {.acceptErased = true})->erase(erasing);
        };
        eachIn("ERASE", true);
        EXPECT_TRUE(lane.isErased());
        eachIn("OOPS", false);
        EXPECT_TRUE(lane.isAlive());
        EXPECT_EQ(placeOf(lane), (CxGePoint3d{100, 50, 0}));
        EXPECT_TRUE(open<RvcDbAssembly>(road, Access::read)->getSubassemblyEntry(lane)) << objects.size();
    }
}

TEST_F(SubassemblyInAssembly, StaysInPlaceWhenTheDrawingIsReopened) {
    const CxDbObjectId shoulder = addLane("Shoulder")->objectId();
    open<RvcDbSubassembly>(lane, Access::write)->setAttachPoint(true, 1);
    ASSERT_TRUE(open<RvcDbAssembly>(road, Access::write)
                    ->attachSubassembly(shoulder, lane, RvcDbAssembly::AttachTo::lastPoint));
    move(lane, {3, 4, 0}, "MOVE", {lane});
    EXPECT_TRUE(placeOf(shoulder).isEqualTo({106.5, 53.93, 0}));

    const auto copy = reopened(drawing);
    for (const CxDbObjectId id : {lane, shoulder})
        EXPECT_EQ(placeOf(copy->getCxDbObjectId(id.handle())), placeOf(id));
}

TEST_F(SubassemblyInAssembly, IsCopiedAloneOrWithIt) {
    move(lane, {3, 4, 0}, "MOVE", {lane});
    const CxDbObjectId alone = cloneObjects({lane}).find(lane);
    EXPECT_EQ(placeOf(alone), placeOf(lane));
    EXPECT_TRUE(open<RvcDbSubassembly>(alone, Access::read)->assemblyId().isNull());
    EXPECT_EQ(nameOf(alone), "Lane (2)");
    move(alone, {1, 0, 0}, "COPY", {alone});
    EXPECT_EQ(placeOf(alone), (CxGePoint3d{104, 54, 0}));

    const IdMap copies = cloneObjects({lane, road});
    const auto together = open<RvcDbSubassembly>(copies.find(lane), Access::read);
    EXPECT_EQ(together->assemblyId(), copies.find(road));
    EXPECT_EQ(together->location(), placeOf(lane));
    EXPECT_EQ(together->subassemblyData().subassemblyId(), together->objectId());
    EXPECT_EQ(together->subassemblyName(), "Lane");

    const auto elsewhere = writeOut({lane});
    const auto written = objectsOf<RvcDbSubassembly>(elsewhere.get());
    ASSERT_EQ(written.size(), 1u);
    EXPECT_EQ(placeOf(written[0]), placeOf(lane));
}

TEST_F(SubassemblyInAssembly, IsListedWithIt) {
    open<RvcDbSubassembly>(lane, Access::write)->setDescription("On the right");
    std::map<std::string, std::string> values = propertyValues(road);
    EXPECT_EQ(values["Lane: Description"], "On the right");
    EXPECT_EQ(values["Name"], nameOf(road));
    for (const auto& [name, value] : values)
        EXPECT_EQ(value.find("???"), std::string::npos) << name;
    EXPECT_FALSE(propertiesOf(lane).empty());
}
