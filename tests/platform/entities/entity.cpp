/*
 * Exercises the base entity through two small classes: one that takes a single attribute itself,
 * and one that only draws. Attributes that a class does not take fall through to the base, which
 * stores them, records them for undo and treats object ids among them as dependencies. Other tests
 * explode an entity into the pieces it draws, move one by its location, and use a state object
 * that belongs to a drawing without being one of its objects.
 */
#include "platform/entities/entity.h"

#include "platform/attributes/attribute_ids.h"
#include "platform/framework/drawing_data.h"
#include "platform/framework/relations.h"
#include "platform/host/db/text.h"
#include "platform/host/gi/draw_context.h"
#include "tests/support/undone.h"

#include <gtest/gtest.h>

#include <numbers>

namespace {

constexpr uint32_t width = 0x02047001, target = 0x0F047002; // ids of no class of the platform

/// An entity that takes one attribute itself.
struct Beam : RvcDbGeo {
    double length = 1;
    bool setAttribute(const RvcAttribute& attribute, const RvcAttributeContext& context = {}) override {
        // Whatever is not taken here must go on to the base class, or names, materials and
        // references would be lost.
        if (attribute.id() != width) return RvcDbGeo::setAttribute(attribute, context);
        // An attribute without a double leaves the length as it was, yet still counts as taken.
        length = attribute.get<double>().value_or(length);
        return true;
    }
    // Keeps the latest notice only; an earlier one is overwritten.
    void onRelated(const RelatedChange& change) override { heard = change.what; }
    ChangeList heard;
};

struct BaseEntityTest : testing::Test {
    // The fixture is built anew for each test, so the same class is registered repeatedly within
    // one run.
    BaseEntityTest() { registerClass({"Beam", "RvcDbGeo", "BEAM", 25, 0, make<Beam>}); }
    CxDbDatabase drawing;
};

TEST_F(BaseEntityTest, AttributesAreUndoneOneByOne) {
    const CxDbObjectId id = drawing.add(std::make_unique<Beam>())->objectId();
    // Forgets what adding the beam may have recorded, so that the count below covers the edits
    // alone.
    drawing.undo().clear();
    std::vector<std::string> states{undoBytes(id)};
    const auto step = [&](auto&& change) {
        const CommandScope command(drawing, "EDIT");
        // The opened beam is released at the end of this statement, before its state is read,
        // while the command stays open until the lambda returns.
        change(*open<Beam>(id, Access::write));
        states.push_back(undoBytes(id));
    };
    step([](Beam& beam) { beam.setName("Main beam"); });
    // Three changes in one command make one undo step, including the description that is set
    // twice.
    step([&](Beam& beam) {
        beam.setDescription("long");
        setValue(beam, target, id);
        beam.setDescription("longer");
    });
    // An attribute without a value clears the name.
    step([](Beam& beam) { beam.setAttribute(RvcAttribute(attr::name)); });
    step([](Beam& beam) { beam.setDescription("longer"); });
    EXPECT_EQ(open<Beam>(id, Access::read)->name(), "");
    EXPECT_EQ(drawing.undo().undoCount(), 3u) << "an equal value records nothing";

    // There are five states, but the last edit changed nothing, so the fifth equals the fourth.
    // Three undo steps join the first four.
    expectStates(id, std::span(states).first(4));
}

TEST_F(BaseEntityTest, StoresWhatNoDerivedClassTook) {
    Beam beam;
    EXPECT_TRUE(setValue(beam, width, 4.5));
    EXPECT_EQ(beam.length, 4.5);
    // The beam took the width itself, so the base must not hold a second copy.
    EXPECT_TRUE(beam.imp().attributes().values().empty());
    EXPECT_TRUE(setValue(beam, attr::material, CxDbObjectId(5)));
    EXPECT_EQ(valueOf(beam, attr::material, CxDbObjectId()), CxDbObjectId(5));
    RvcAttribute unknown(0x0204700F);
    EXPECT_FALSE(beam.getAttribute(unknown));
}

TEST_F(BaseEntityTest, DependsOnWhatItsAttributesName) {
    const CxDbObjectId source = drawing.add(std::make_unique<Beam>())->objectId();
    const CxDbObjectId beam = [&] {
        // The pointer is released when the lambda returns, so the beam is no longer open when its
        // source changes.
        auto made = drawing.add(std::make_unique<Beam>());
        setValue(*made, target, source);
        return made->objectId();
    }();
    open<Beam>(source, Access::write)->setName("renamed");
    const ChangeList& heard = open<Beam>(beam, Access::read)->heard;
    EXPECT_TRUE(hasChange(heard, Change::settings, Change::nameOrDescription));
    // Asking without a detail matches any change of settings; asking for a detail that was not
    // sent, as below, does not.
    EXPECT_TRUE(hasChange(heard, Change::settings));
    EXPECT_FALSE(hasChange(heard, Change::settings, Change::attribute));
    EXPECT_FALSE(hasChange(heard, Change::geometry));
}

/// An entity that draws a line and a tilted circle and half circle, and a red text.
struct Wheel : RvcDbEntity {
    // Of unit length, since 0.36 + 0.64 = 1, so a dot product with it is a distance from the plane
    // of the circles.
    static constexpr CxGeVector3d axis{0.6, 0, 0.8};
    struct Hub : CxDbMText {
        Hub() {
            contents = "Hub\n8";
            rotation = 0.5;
        }
    };
    bool subWorldDraw(CxGiWorldDraw& out) override {
        out.line({0, 0, 0}, {1, 2, 3});
        out.circle({5, 0, 1}, 2, axis);
        CxGeCircArc3d half = CxGeCircArc3d::circle({5, 0, 1}, 3, axis);
        half.endAngle = std::numbers::pi;
        out.arc(half);
        // Opened after the curves are drawn, so the red reaches the text alone and the curves keep
        // the colour of the wheel.
        const TraitsScope red(out);
        out.traits.trueColor = CxCmColor::index(1);
        out.text(Hub());
        return true;
    }
};

TEST_F(BaseEntityTest, ExplodesIntoWhatItDraws) {
    Wheel wheel;
    wheel.setColor(CxCmColor::index(4));
    std::vector<std::unique_ptr<CxDbEntity>> pieces;
    EXPECT_EQ(wheel.subExplode(pieces), Crvx::eOk);
    // Pieces come in the order of drawing: line, circle, half circle, text.
    ASSERT_EQ(pieces.size(), 4u);
    const auto* hub = dynamic_cast<CxDbMText*>(pieces[3].get());
    ASSERT_TRUE(hub);
    EXPECT_EQ(hub->color(), CxCmColor::index(1));
    EXPECT_TRUE(hub->corners()[2].isEqualTo(Wheel::Hub().corners()[2], 1e-9));
    EXPECT_TRUE(dynamic_cast<CxDbLine*>(pieces[0].get()));
    // Lengths are in multiples of pi: the full circle of radius 2 has 2 * 2 = 4, the half circle
    // of radius 3 has 3.
    for (const auto& [index, radius, length] : {std::tuple{1, 2.0, 4.0}, {2, 3.0, 3.0}}) {
        const auto& curve = static_cast<const CxDbCurve&>(*pieces[index]);
        EXPECT_EQ(curve.color(), CxCmColor::index(4));
        double whole = 0;
        for (const CurvePiece& piece : curve.geometry()) {
            whole += lengthOf(piece);
            // Checking the radius and the right angle to the axis shows that the curve stayed
            // round and tilted, however many pieces it has.
            const CxGeVector3d spoke = pointAt(piece, 0.3) - CxGePoint3d{5, 0, 1};
            EXPECT_NEAR(spoke.length(), radius, 1e-9);
            EXPECT_NEAR(spoke.dot(Wheel::axis), 0, 1e-9);
        }
        EXPECT_NEAR(whole, length * std::numbers::pi, 1e-9);
    }
}

TEST_F(BaseEntityTest, AnEntityWithAPlaceMoves) {
    const auto beam = drawing.add(std::make_unique<Beam>());
    beam->setLocation({1, 2, 3});
    EXPECT_EQ(beam->subTransformBy(CxGeMatrix3d::translation({10, 0, 0})), Crvx::eOk);
    EXPECT_EQ(beam->location(), CxGePoint3d(11, 2, 3));
}

TEST_F(BaseEntityTest, ARuntimeStateStandsBesideItsDrawing) {
    auto& state = drawingData<RvcDbRuntimeState>(drawing);
    EXPECT_EQ(state.database(), &drawing);
    EXPECT_TRUE(state.objectId().isNull());
    setValue(state, width, 2.0);
    state.codeFile = "lane.dll";
    // A second request must give the same object, or values set through the first would be lost.
    EXPECT_EQ(&drawingData<RvcDbRuntimeState>(drawing), &state);
    state.reset();
    EXPECT_EQ(state.codeFile, "");
}

} // namespace
