/*
 * Checks how named styles are made, found, copied, filed, undone and carried from one drawing to
 * another. The tests share a small style class, registered under the name by which the StyleClass
 * entry refers to it, and work on fresh databases. Styles are reached by id and opened for reading
 * or writing, and a second class that refers to a style shows what becomes of such references when
 * drawings are read or joined.
 */
#include "platform/styles/style.h"

#include "platform/attributes/attribute_ids.h"
#include "platform/framework/relations.h"
#include "platform/host/db/clone.h"
#include "platform/host/db/database.h"
#include "platform/host/rx/events.h"
#include "tests/support/reopened.h"

#include <gtest/gtest.h>

namespace {

// Has one display component and one hatch component, both in plan. The colour 153 shows later that
// the standard properties were set, and the description "copied" that the hook for copies ran.
class TestStyle : public RvcDbStyle {
public:
    void createDisplayComponents() override { addDisplayComponent(0, StyleView::plan); }
    void setStandardComponentProperties() override { displayComponent(0, StyleView::plan)->colour = 153; }
    void createHatchComponents() override { addHatchComponent(0, StyleView::plan); }
    void duplicateComponents() override { setDescription("copied"); }
};
// Registered while the program starts, before a test can ask for the class by its name.
const CxRxClass* const testStyle =
    registerClass({.name = "TestStyle", .parent = "RvcDbStyle", .create = make<TestStyle>});
const StyleClass tests{"TestStyle", 59999};

} // namespace

TEST(Styles, DefaultIsMadeOnceAndTheCollectionStaysPlain) {
    CxDbDatabase drawing;
    // With false nothing is made, so an empty drawing answers a null id.
    EXPECT_TRUE(defaultStyle(tests, &drawing, false).isNull());
    const CxDbObjectId id = defaultStyle(tests, &drawing, true);
    ASSERT_TRUE(id.isAlive());
    EXPECT_EQ(defaultStyle(tests, &drawing, true), id);
    EXPECT_EQ(id.runtimeClass(), testStyle);
    EXPECT_EQ(styleIds(tests, &drawing), CxDbObjectIdArray{id});
    EXPECT_EQ(open<RvcDbStyle>(id, Access::read)->displayComponent(0, StyleView::plan)->colour, 153);
    EXPECT_EQ(open<RvcDbStyle>(id, Access::read)->displayComponent(0, StyleView::section), nullptr);
    // The collection is opened as a style as well, yet it must not get the components its members
    // have.
    const auto collection = open<RvcDbStyle>(styleCollection(tests, &drawing, false), Access::write);
    EXPECT_EQ(collection->displayComponent(0, StyleView::plan), nullptr);

    // Once another style is set as the default child it is answered instead of the first one,
    // until it is erased.
    const CxDbObjectId other = findStyle(tests, "Other", &drawing, true);
    EXPECT_EQ(collection->setDefaultChild(other), Crvx::eOk);
    EXPECT_EQ(defaultStyle(tests, &drawing, true), other);
    // An object that is no style of this collection is refused, and the default set before stays.
    EXPECT_EQ(collection->setDefaultChild(drawing.layers()), Crvx::eInvalidInput);
    open<RvcDbStyle>(other, Access::write)->erase();
    EXPECT_EQ(defaultStyle(tests, &drawing, true), id);
}

TEST(Styles, NamesAreTakenOnceWhateverTheirCase) {
    CxDbDatabase drawing;
    const CxDbObjectId road = findStyle(tests, "Road", &drawing, true);
    EXPECT_EQ(findStyle(tests, "ROAD", &drawing), road);
    EXPECT_TRUE(findStyle(tests, "Rail", &drawing).isNull());
    const auto collection = open<RvcDbStyle>(styleCollection(tests, &drawing, true), Access::write);
    auto second = std::make_unique<TestStyle>();
    second->setName("road");
    // A name that differs from "Road" in case alone counts as taken, and a style without a name is
    // refused too. Both give a null id.
    EXPECT_TRUE(collection->add(std::move(second)).isNull());
    EXPECT_TRUE(collection->add(std::make_unique<TestStyle>()).isNull());

    const auto style = open<RvcDbStyle>(road, Access::write);
    EXPECT_TRUE(style->copyAs("Road").isNull());
    // The copy takes over the content, such as the colour, and joins the same collection under its
    // new name.
    const auto copy = open<RvcDbStyle>(style->copyAs("Path"), Access::read);
    ASSERT_TRUE(copy);
    EXPECT_EQ(copy->description(), "copied");
    EXPECT_EQ(copy->displayComponent(0, StyleView::plan)->colour, 153);
    EXPECT_EQ(copy->ownerId(), style->ownerId());
    // "path" clashes with the copy named "Path". A refused name leaves the old one in place,
    // without an error to look at.
    for (const char* refused : {"path", ""}) {
        style->setName(refused);
        EXPECT_EQ(style->name(), "Road") << refused;
    }
    // A style does not clash with itself, so it may change the case of its own name.
    style->setName("ROAD");
    EXPECT_EQ(style->name(), "ROAD");
}

TEST(Styles, ChangeWithTheStylesTheyAreDrawnWith) {
    CxDbDatabase drawing;
    const CxDbObjectId marker = findStyle(tests, "Marker", &drawing, true),
                       user = findStyle(tests, "User", &drawing, true);
    // Storing the id of the marker as a value of the user is enough to make the user depend on it.
    setValue(*open<RvcDbStyle>(user, Access::write), 0x10FFC001, marker);
    EXPECT_EQ(dependentsOf(marker), CxDbObjectIdArray{user});

    struct Listener : CxRxEventReactor {
        CxDbObjectIdArray changed;
        void objectModified(CxDbObject& object) override { changed.push_back(object.objectId()); }
    } listener;
    // The host outlives this test and the listener does not, so the listener has to be removed
    // again before the test ends.
    CxRxEvent::host().add(&listener);
    // One change is reported for the marker and then for the user that is drawn with it, in this
    // order.
    open<RvcDbStyle>(marker, Access::write)->setChanged();
    CxRxEvent::host().remove(&listener);
    EXPECT_EQ(listener.changed, (CxDbObjectIdArray{marker, user}));
}

TEST(Styles, FileAndUndoWithTheirContent) {
    CxDbDatabase drawing;
    const CxDbObjectId id = findStyle(tests, "Road", &drawing, true);
    // Drops the steps that made the style, so that one undo takes back the edit below and nothing
    // before it.
    drawing.undo().clear();
    {
        // Declared before the style, so the style is closed first and its changes fall within the
        // command.
        const CommandScope edit(drawing, "EDIT");
        const auto style = open<RvcDbStyle>(id, Access::write);
        style->assertWriteEnabled();
        style->setName("Straße");
        style->setDescription("wide");
        // Colour and hatch name are written through plain pointers and not by a setter of the
        // style. They have to be filed and undone like the rest.
        style->displayComponent(0, StyleView::plan)->colour = 7;
        style->hatchComponent(0, StyleView::plan)->name = "EARTH";
    }
    const auto read = reopened(drawing);
    const auto again = open<RvcDbStyle>(findStyle(tests, "Straße", read.get()), Access::read);
    ASSERT_TRUE(again);
    EXPECT_EQ(again->description(), "wide");
    EXPECT_EQ(again->displayComponent(0, StyleView::plan)->colour, 7);
    EXPECT_EQ(again->hatchComponent(0, StyleView::plan)->name, "EARTH");

    EXPECT_EQ(drawing.undo().undo(), Crvx::eOk);
    const auto style = open<RvcDbStyle>(id, Access::read);
    EXPECT_EQ(style->name(), "Road");
    EXPECT_EQ(style->displayComponent(0, StyleView::plan)->colour, 153);
}

namespace {
/// An object that names a style, and makes one when it reads that it has none.
class StyleUser : public CxDbObject {
public:
    CxDbObjectId style;
    void fields(FieldList& file) override {
        CxDbObject::fields(file);
        file.hardPointer(style);
        // The same method writes and reads. A null style is therefore written as it is, and
        // replaced when the object is read.
        if (file.reading() && style.isNull()) style = defaultStyle(tests, database(), true);
    }
};
const CxRxClass* const styleUser =
    registerClass({.name = "StyleUser", .parent = "CxDbObject", .create = make<StyleUser>});
} // namespace

TEST(Styles, AreMadeWhileAnotherObjectIsBeingRead) {
    CxDbDatabase drawing;
    // Both users are filed without a style. The first to be read makes the default and the second
    // has to find that one.
    for (int i = 0; i < 2; ++i)
        drawing.add(std::make_unique<StyleUser>());
    const auto read = reopened(drawing);
    const CxDbObjectIdArray users = objectsOf<StyleUser>(read.get());
    ASSERT_EQ(users.size(), 2u);
    // Asked with false, so the style can only be there because it was made during the reading.
    const CxDbObjectId made = defaultStyle(tests, read.get(), false);
    EXPECT_TRUE(made.isAlive());
    EXPECT_EQ(open<RvcDbStyle>(made, Access::read)->displayComponent(0, StyleView::plan)->colour, 153);
    for (const CxDbObjectId user : users)
        EXPECT_EQ(open<StyleUser>(user, Access::read)->style, made);
}

TEST(Styles, StayOneWhenDrawingsAreJoined) {
    CxDbDatabase drawing, into;
    const CxDbObjectId road = findStyle(tests, "Road", &drawing, true), path = findStyle(tests, "Path", &drawing, true);
    // No user refers to this style, so it must stay behind when the users are written out.
    findStyle(tests, "Unused", &drawing, true);
    const CxDbObjectId existing = findStyle(tests, "ROAD", &into, true);
    CxDbObjectIdArray users;
    for (const CxDbObjectId style : {road, path}) {
        auto user = std::make_unique<StyleUser>();
        user->style = style;
        users.push_back(drawing.add(std::move(user))->objectId());
    }
    const auto written = writeOut(users);
    EXPECT_EQ(styleIds(tests, written.get()).size(), 2u);
    EXPECT_EQ(open<StyleUser>(objectsOf<StyleUser>(written.get()).at(0), Access::read)->style,
              findStyle(tests, "Road", written.get()));

    insertDrawing(into, *written);
    // "Road" meets "ROAD" in the target, where the existing style wins, and just "Path" is added.
    // The user of "Road" then has to point to the existing style.
    EXPECT_EQ(styleIds(tests, &into), (CxDbObjectIdArray{existing, findStyle(tests, "Path", &into)}));
    EXPECT_EQ(open<StyleUser>(objectsOf<StyleUser>(&into).at(0), Access::read)->style, existing);
}
