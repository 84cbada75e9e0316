/*
 * Settings are looked up by path in a drawing: a command's own value first, then that of its
 * folder, then that of the whole drawing. Defaults come from a table and are filled in when
 * commandSettings makes the object, or at its first use after the drawing was read from a file.
 * The function setting just reads, which lets the tests tell a missing value from a default. The
 * registered entries are static and shared, while each test makes its own drawing.
 */
#include "platform/settings/settings.h"

#include "platform/attributes/attribute_ids.h"
#include "platform/host/db/database.h"
#include "platform/host/db/tables.h"
#include "platform/settings/units.h"
#include "tests/support/reopened.h"

#include <gtest/gtest.h>

constexpr uint32_t width = 0x02FFE001, depth = 0x02FFE002, title = 0x04FFE003, colour = 0x0EFFE004,
                   layerId = 0x10FFE005, old = 0x01FFE006, clip = 0x02FFE007;

// Looked up in the database being filled, so that the reference points into its own drawing.
static CxDbObjectId continuous(CxDbDatabase* database) {
    return open<ObjectDictionary>(database->linetypes(), Access::read)->find("Continuous");
}
// Passes a positive value on and answers 0.1 for zero, a negative or no value: -1 becomes 0.1.
static RvcAttribute positive(const RvcAttribute& value) {
    return value.get<double>().value_or(0) > 0 ? value : RvcAttribute(clip, 0.1);
}
// Pairs hold the value for metric drawings and then the one for feet: width is 3 or 12. Removed
// deletes the attribute if it is there, and Repaired passes the present value to its function and
// stores what comes back.
static const SettingDefault folderRows[] = {
    {width, defaults::Length{3, 12}},
    {depth, defaults::ByUnit{0.5, 2}},
    {title, defaults::Template{"@20739:RvcvBase130@ - (${0400101E})"}},
    {colour, defaults::ColourIndex{5}},
    {layerId, defaults::Reference{continuous}},
    {old, defaults::Removed{}},
    {clip, defaults::Repaired{positive}},
};
static bool fillFolder(RvcDbSettings* settings) { return fillSettings(settings, folderRows); }
static const RvcCommandSettingsEntry folder("Tests", "TestFolder", "TestFolder", fillFolder);
// Registered without a fill function, so what this command lacks comes from the folder above it.
static const RvcCommandSettingsEntry command("Tests", "TestFolder\\TestCommand", "TestCommand");

TEST(Settings, FallThroughFromCommandToFolderToDrawing) {
    CxDbDatabase drawing;
    EXPECT_TRUE(commandSettings(&drawing, "TestFolder\\TestCommand", false).isNull());
    EXPECT_EQ(setting(&drawing, "TestFolder\\TestCommand", width, noValue), noValue); // creates nothing

    const auto own = open<RvcDbSettings>(commandSettings(&drawing, "TestFolder\\TestCommand"), Access::write);
    ASSERT_TRUE(own);
    EXPECT_EQ(valueOf(*own, width, noValue), 3);             // of the folder
    EXPECT_EQ(valueOf(*own, attr::arcTolerance, 0.0), 0.01); // of the drawing
    // The 3 above was looked up in the folder and not copied into the command.
    EXPECT_FALSE(own->has(width));
    setValue(*own, width, 4.0);
    EXPECT_EQ(setting(&drawing, "TestFolder\\TestCommand", width, noValue), 4);
    EXPECT_EQ(setting(&drawing, "TestFolder", width, noValue), 3);
    EXPECT_EQ(setting(&drawing, "TestFolder", title, std::string()), "Left - (${0400101E})");
}

TEST(Settings, UnregisteredPathsHaveNone) {
    CxDbDatabase drawing;
    EXPECT_TRUE(commandSettings(&drawing, "TestFolder\\Unknown").isNull());
    EXPECT_EQ(setting(&drawing, "TestFolder\\Unknown", attr::arcTolerance, noValue), noValue);
    EXPECT_TRUE(commandSettings(nullptr, "TestFolder").isNull()); // no drawing
    EXPECT_FALSE(fillFolder(nullptr));
    RvcDbSettings inNoDrawing;
    EXPECT_FALSE(fillFolder(&inNoDrawing));
}

TEST(Settings, ChangesAreUndone) {
    CxDbDatabase drawing;
    const CxDbObjectId id = commandSettings(&drawing, "TestFolder");
    // Drops the making of the settings from the history, so the one undo below reverts just the
    // edit.
    drawing.undo().clear();
    {
        const CommandScope edit(drawing, "EDIT");
        setValue(*open<RvcDbSettings>(id, Access::write), width, 9.0);
    }
    EXPECT_EQ(setting(&drawing, "TestFolder", width, noValue), 9);
    EXPECT_EQ(drawing.undo().undo(), Crvx::eOk);
    EXPECT_EQ(setting(&drawing, "TestFolder", width, noValue), 3);
    EXPECT_EQ(drawing.undo().redo(), Crvx::eOk);
    EXPECT_EQ(setting(&drawing, "TestFolder", width, noValue), 9);
}

TEST(Settings, DefaultsThatWereUndoneComeBack) {
    CxDbDatabase drawing;
    open<RvcDbSettings>(commandSettings(&drawing, "TestFolder"), Access::write)->removeAttribute(width);
    const auto read = reopened(drawing);
    {
        const CommandScope first(*read, "FIRST");
        commandSettings(read.get(), "TestFolder");
    }
    EXPECT_EQ(read->undo().undo(), Crvx::eOk);
    // The undo took the default out again, and reading does not put it back.
    EXPECT_EQ(setting(read.get(), "TestFolder", width, noValue), noValue);
    // Completion must not count as done once it was undone; this use adds the 3 again.
    commandSettings(read.get(), "TestFolder");
    EXPECT_EQ(setting(read.get(), "TestFolder", width, noValue), 3);
}

TEST(Settings, ObjectsGetTheLayerOfTheirClass) {
    CxDbDatabase drawing;
    const CxRxClass* lines = desc<CxDbEntity>();
    EXPECT_EQ(objectLayer(&drawing, lines, "Road"), "0");
    const auto settings = open<RvcDbSettings>(classSettings(&drawing, lines), Access::write);
    ASSERT_TRUE(settings);
    setValue(*settings, attr::layer, "C-*");
    setValue(*settings, attr::layerText, "-*-new");
    setValue(*settings, attr::layerModifier, 2);
    // The star in the layer and the one in the added text become the name: C-* gives C-R*, and
    // -*-new gives -R*-new. Stars of the name itself are not replaced again.
    EXPECT_EQ(objectLayer(&drawing, lines, "R*"), "C-R*-R*-new");
    EXPECT_EQ(objectLayer(&drawing, desc<CxDbObject>(), "Road"), "0"); // the parent class is asked, not the derived one
}

TEST(Settings, FormatsFollowTheDrawing) {
    CxDbDatabase drawing;
    const CxDbObjectId settings = commandSettings(&drawing, "");
    EXPECT_EQ(formatValue(1234.5, valueFormat(attr::station, settings)), "1+234.50");
    // The settings exist already, yet the station format changes with the unit: two digits after
    // the plus instead of three.
    setLinearUnit(drawing, unit::foot);
    EXPECT_FALSE(isMetric(&drawing));
    EXPECT_EQ(formatValue(1234.5, valueFormat(attr::station, settings)), "12+34.50");
    EXPECT_EQ(formatValue(2, valueFormat(attr::offset, settings)), "2.000");
    setValue(*open<RvcDbSettings>(settings, Access::write),
             formatAttribute(FormatGroup::distance, FormatItem::precision), 1);
    EXPECT_EQ(formatValue(2, valueFormat(attr::offset, settings)), "2.0");
    EXPECT_EQ(formatValue(-0.02, valueFormat(attr::profileSlope, settings)), "-2.00%");

    const WorkingDatabase working(&drawing); // another one, without settings yet, does not take over its feet
    CxDbDatabase other;
    EXPECT_EQ(formatValue(1234.5, valueFormat(attr::station, commandSettings(&other, "", false))), "1+234.50");
}

TEST(Settings, DefaultsNeverOverwriteAndMendWhatIsBroken) {
    CxDbDatabase drawing;
    // The unit has to be set first, as the defaults are chosen by it when they are filled in.
    setLinearUnit(drawing, unit::foot);
    const CxDbObjectId id = commandSettings(&drawing, "TestFolder");
    {
        const auto settings = open<RvcDbSettings>(id, Access::write);
        EXPECT_EQ(valueOf(*settings, width, noValue), 12);
        EXPECT_EQ(valueOf(*settings, depth, noValue), 2);
        EXPECT_EQ(valueOf(*settings, clip, noValue), 0.1);
        // A valid value that must survive, followed by three to be mended: a negative clip, an
        // attribute to be removed and an empty reference.
        setValue(*settings, width, 7.0);
        setValue(*settings, clip, -1.0);
        setValue(*settings, old, 1);
        setValue(*settings, layerId, CxDbObjectId());
    }
    // Settings are completed again at the first use after they came from a file
    const auto read = reopened(drawing);
    const auto settings = open<RvcDbSettings>(commandSettings(read.get(), "TestFolder"), Access::read);
    ASSERT_TRUE(settings);
    EXPECT_EQ(valueOf(*settings, width, noValue), 7);
    EXPECT_EQ(valueOf(*settings, clip, noValue), 0.1);
    EXPECT_FALSE(settings->has(old));
    EXPECT_EQ(valueOf(*settings, layerId, CxDbObjectId()), continuous(read.get()));
    EXPECT_EQ(linearUnit(read.get()), unit::foot);
}
