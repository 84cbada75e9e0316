/*
 * Hangs labels on a tower that offers anchor places and checks where their texts stand when the
 * tower or the label moves. The fixture builds a tower at (10, 20), a style that shows its name,
 * and a label with the offset 5; drawing the label asks the tower for the place and the style for
 * the words. Other tests use a group that makes a label for each place it finds, and a note with a
 * fixed place.
 */
#include "platform/labels/label.h"

#include "platform/attributes/attribute_ids.h"
#include "platform/host/db/database.h"
#include "platform/host/gi/picture.h"
#include "platform/labels/label_style.h"
#include "platform/settings/name_templates.h"
#include "tests/support/reopened.h"

#include <gtest/gtest.h>

namespace {

/// An entity with a place for labels of the kind 7, so many units behind its own as the anchor says.
class Tower : public RvcDbGeo {
public:
    std::optional<AnchorPlacement> getAnchorPlacement(const RvcFeatureAnchorDefinition& anchor) const override {
        // Any other kind has no place here, which the group test uses to see that such an anchor
        // gives no label.
        if (anchor.kind != 7) return {};
        return AnchorPlacement{location() + CxGeVector3d{valueOf(anchor, attr::offset, 0.0), 0, 0}, {0, 1, 0}};
    }
};

class TowerLabel : public RvcDbFeatureLabel {};

/// A label group with one label for each floor.
struct ImpTowerLabels : RvcImpSectionLabeling {
    Crvx::ErrorStatus anchors(std::vector<RvcFeatureAnchorDefinition>& all) const override {
        for (const double offset : {1.0, 2.0}) {
            // Sets the offset on the anchor just added, so the list has three anchors in the end:
            // two of kind 7 at 1 and 2, and one of kind 8 without a place.
            setValue(all.emplace_back(7), attr::offset, offset);
            if (offset == 2) all.emplace_back(8); // no such place
        }
        return Crvx::eOk;
    }
};
struct TowerLabels : RvcDbBridgeImpl<RvcDbSectionLabeling, ImpTowerLabels> {};

struct LabelTest : testing::Test {
    CxDbDatabase drawing;
    // Declared after the drawing, so it ends before the drawing does.
    const WorkingDatabase working{&drawing};
    CxDbObjectId tower, label;

    LabelTest() {
        registerClass({.name = "Tower", .parent = "RvcDbGeo", .create = make<Tower>});
        registerClass({.name = "TowerLabel", .parent = "RvcDbFeatureLabel", .create = make<TowerLabel>});
        const auto built = drawing.add(std::make_unique<Tower>());
        built->setName("Old tower");
        built->setLocation({10, 20, 0});
        tower = built->objectId();

        const auto style = open<RvcDbLabelStyle>(
            findStyle(styles::label(attr::intersectionLabel), "Towers", &drawing, true), Access::write);
        LabelComponent name(LabelComponent::text, "Name");
        // The contents are a field for the name, not the name itself, so the label shows what its
        // tower is called when it is drawn.
        name.set({attr::labelContents, fieldText(attr::name)});
        name.set({attr::textPlace, 6}); // its lower left corner
        style->addComponent(name, attr::labelAnchor);

        const auto made = drawing.add(std::make_unique<TowerLabel>());
        made->setFeatureId(tower);
        made->setLabelStyle(style->objectId());
        RvcFeatureAnchorDefinition anchor(7);
        // Puts the label at x = 10 + 5 = 15 with the tower's y of 20.
        setValue(anchor, attr::offset, 5.0);
        made->setAnchor(anchor);
        label = made->objectId();
    }
    static const Primitive& onlyText(const Picture& picture) {
        EXPECT_EQ(picture.size(), 1u);
        // Stands in for a missing text. It has one point, so callers may read points[0] even after
        // the count above has failed.
        static const Primitive nothing{.points = {{}}};
        return picture.empty() ? nothing : picture[0];
    }
    static CxGePoint3d placeOf(CxDbObjectId id) {
        // The picture lives until the end of this statement; the point is copied out before it
        // goes.
        return onlyText(drawOne(*open<RvcDbFeatureLabel>(id, Access::read))).points[0];
    }
};

} // namespace

TEST_F(LabelTest, StaysWithItsObject) {
    const Picture picture = drawOne(*open<RvcDbFeatureLabel>(label, Access::read));
    EXPECT_EQ(onlyText(picture).words, "Old tower");
    EXPECT_TRUE(picture[0].points[0].isEqualTo({15, 20, 0}, 1e-9));
    EXPECT_NEAR(picture[0].points[1].x, 15, 1e-9) << "it runs along the direction of its anchor";

    // Clears the mark first, so that finding it set afterwards can only come from moving the
    // tower.
    open<RvcDbFeatureLabel>(label, Access::read)->recordGraphicsModified(false);
    open<Tower>(tower, Access::write)->setLocation({0, 0, 0});
    EXPECT_TRUE(open<RvcDbFeatureLabel>(label, Access::read)->isGraphicsModified());
    EXPECT_TRUE(placeOf(label).isEqualTo({5, 0, 0}, 1e-9));

    const auto read = reopened(drawing);
    // Handles survive saving and reading, so the label is looked up by its handle in the new
    // drawing. It must still find its tower there.
    EXPECT_TRUE(placeOf(read->getCxDbObjectId(label.handle())).isEqualTo({5, 0, 0}, 1e-9));
    open<Tower>(tower, Access::write)->erase();
    EXPECT_TRUE(label.isErased());
}

TEST_F(LabelTest, IsDraggedByItselfOnly) {
    const auto move = [&](CxDbObjectIdArray ids) {
        // The command is told which objects it moves, so a label can tell whether its tower moves
        // along.
        const CommandScope command(drawing, "MOVE", ids);
        for (const CxDbObjectId id : ids)
            open<RvcDbEntity>(id, Access::write)->subTransformBy(CxGeMatrix3d::translation({1, 2, 0}));
    };
    move({tower, label});
    // The label moved once, from (15, 20) by (1, 2). If it had added its own move to that of its
    // tower, it would stand at (17, 24).
    EXPECT_TRUE(placeOf(label).isEqualTo({16, 22, 0}, 1e-9));
    move({label});
    // Moved alone, the label adds the drag to its place, and the undo below takes back just this
    // command.
    EXPECT_TRUE(placeOf(label).isEqualTo({17, 24, 0}, 1e-9));
    drawing.undo().undo();
    EXPECT_TRUE(placeOf(label).isEqualTo({16, 22, 0}, 1e-9));

    std::vector<Grip> grips;
    EXPECT_EQ(open<RvcDbLabel>(label, Access::read)->subGetGripPoints({}, grips), Crvx::eOk);
    EXPECT_TRUE(grips.at(0).point.isEqualTo({16, 22, 0}, 1e-9));
    // The grip carries the label 8 further in y, from 22 to 30.
    open<RvcDbLabel>(label, Access::write)->subMoveGripPointsAt(grips, {0, 8, 0});
    EXPECT_TRUE(placeOf(label).isEqualTo({16, 30, 0}, 1e-9));
}

TEST_F(LabelTest, AGroupLabelsEveryPlaceThatItFinds) {
    const auto style = open<RvcDbLabelStyle>(
        findStyle(styles::label(attr::sectionPointLabel), "Floors", &drawing, true), Access::write);
    LabelComponent offset(LabelComponent::text, "Offset");
    offset.set({attr::labelContents, "Floor"});
    offset.set({attr::textPlace, 6});
    style->addComponent(offset, attr::groupPlace);

    registerClass({.name = "TowerLabels", .parent = "RvcDbSectionLabeling"});
    // The group is a local outside of the drawing; it reaches the tower through the reference it
    // is given.
    TowerLabels group;
    group.setLabelStyle(style->objectId());
    group.setSection(TesObjectReference(tower), {});
    group.imp().placeDistance = 3;
    const auto places = [&] {
        CxGePoint3dArray all;
        for (const Primitive& text : drawOne(group))
            all.push_back(text.points[0]);
        return all;
    };
    ASSERT_EQ(places().size(), 2u);
    // The tower's (10, 20) plus the offset 1 in x, and the place distance of 3 along the anchor's
    // direction, which is y.
    EXPECT_TRUE(places()[0].isEqualTo({11, 23, 0}, 1e-9));
    EXPECT_TRUE(places()[1].isEqualTo({12, 23, 0}, 1e-9));
    // Addresses the second label, which goes from 12 to 17, while the first must not move.
    group.setLabelAttribute(2, {attr::dragOffset, CxGeVector3d{5, 0, 0}});
    EXPECT_TRUE(places()[0].isEqualTo({11, 23, 0}, 1e-9));
    EXPECT_TRUE(places()[1].isEqualTo({17, 23, 0}, 1e-9));
}

TEST_F(LabelTest, NotesStandWhereTheyWereWritten) {
    const auto note = drawing.add(std::make_unique<RvcDbNoteLabel>());
    note->setNote("Mind the gap", {3, 4, 0});
    EXPECT_EQ(onlyText(drawOne(*note)).words, "Mind the gap");
    // The given point becomes the lower left corner of the note, with no anchor or object
    // involved.
    EXPECT_TRUE(note->getGeomExtents()->minPoint().isEqualTo({3, 4, 0}, 1e-9));
}
