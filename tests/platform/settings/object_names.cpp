/*
 * Tests the lookup of object names in a drawing, which must stay right while objects are added,
 * renamed, erased, restored or undone. freeNumber asks it for the lowest unused number from 2 on
 * for the name Ditch, whatever the case of its letters, and can leave one object out of account.
 */
#include "platform/settings/object_names.h"

#include "platform/featurelines/feature_line.h"
#include "platform/host/db/database.h"
#include "platform/host/db/undo.h"
#include "platform/settings/name_templates.h"

#include <gtest/gtest.h>

namespace {

CxDbObjectId addDitch(CxDbDatabase& drawing, const std::string& name) {
    const auto ditch = drawing.add(std::make_unique<RvcDbFeatureLine>(CxGePoint3dArray{{0, 0, 0}, {9, 0, 0}}));
    ditch->setName(name);
    return ditch->objectId();
}

int64_t freeNumber(CxDbDatabase& drawing, CxDbObjectId except = {}) {
    return ObjectNames::of(desc<RvcDbFeatureLine>(), drawing).freeNumber("ditch", 2, except);
}

} // namespace

TEST(ObjectNames, FollowTheDrawing) {
    CxDbDatabase drawing;
    const auto having = [&](const char* name) {
        return ObjectNames::of(desc<RvcDbFeatureLine>(), drawing).having(name).size();
    };
    addDitch(drawing, "Ditch");
    // A name without a number takes none, so 2 is free.
    EXPECT_EQ(freeNumber(drawing), 2);
    for (int i = 2; i <= 700; ++i) // more than the drawing remembers one by one
        addDitch(drawing, "Ditch (" + std::to_string(i) + ")");
    const CxDbObjectId third = findByName("DITCH (3)", desc<RvcDbFeatureLine>(), &drawing);
    EXPECT_EQ(freeNumber(drawing), 701);
    EXPECT_EQ(freeNumber(drawing, third), 3) << "its own number is free for it";
    {
        const CommandScope rename(drawing, "RENAME");
        open<RvcDbFeatureLine>(third, Access::write)->setName("Drain");
    }
    EXPECT_EQ(freeNumber(drawing), 3);
    EXPECT_EQ(having("drain"), 1u);
    drawing.undo().undo();
    EXPECT_EQ(freeNumber(drawing), 701);
    EXPECT_EQ(having("drain"), 0u);
    open<RvcDbFeatureLine>(third, Access::write)->erase();
    addDitch(drawing, "Ditch (5)");
    // Erasing the third gives its number back; that 5 is now held twice makes no difference.
    EXPECT_EQ(freeNumber(drawing), 3);
    EXPECT_EQ(having("Ditch (5)"), 2u);
    open<RvcDbFeatureLine>(findByName("Ditch (5)", desc<RvcDbFeatureLine>(), &drawing), Access::write)->erase();
    // Restores the third, which takes its number 3 again; being erased, it is opened with
    // acceptErased.
    open<CxDbObject>(third, Access::write, {.acceptErased = true})->erase(false);
    EXPECT_EQ(freeNumber(drawing), 701) << "one of two that have the number is left";
}

TEST(ObjectNames, CountWhileTheirObjectIsStillOpen) {
    CxDbDatabase drawing;
    const auto ditch = drawing.add(std::make_unique<RvcDbFeatureLine>(CxGePoint3dArray{{0, 0, 0}, {9, 0, 0}}));
    // The object is held open all along, so a new name has to count before it is closed. Returning
    // to the first name shows that a number once given up is taken again.
    for (const char* name : {"Ditch (2)", "Drain", "Ditch (2)"}) {
        ditch->setName(name);
        EXPECT_EQ(freeNumber(drawing), std::string(name) == "Drain" ? 2 : 3);
    }
}
