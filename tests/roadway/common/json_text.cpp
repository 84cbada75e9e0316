/*
 * Guids and object handles are carried through JSON values and back, and guids are derived from
 * drawing content. Input of the wrong form gives no value or a null id.
 */
#include "roadway/common/json_text.h"

#include "platform/host/db/database.h"
#include "platform/host/db/tables.h"

#include <gtest/gtest.h>

TEST(JsonText, GuidsReadBackInBracesOnly) {
    const Guid guid = Guid::create();
    qjx::Dom value;
    guidToJson(value, guid);
    EXPECT_EQ(guidFromString(value), guid);
    EXPECT_EQ(guidFromString(jsonFromUtf8(guid.plainText())), std::nullopt);
    EXPECT_EQ(guidFromString(7), std::nullopt);
}

TEST(JsonText, HandlesAreIntegers) {
    const CxDbDatabase drawing;
    const CxDbObjectId layers = drawing.layers();
    EXPECT_EQ(objectIdFromJsonHandle(layers.handle().value, drawing), layers);
    // A handle written as text is refused, even though it names an existing object.
    EXPECT_TRUE(objectIdFromJsonHandle(layers.handle().getIntoAsciiBuffer(), drawing).isNull());
    // Zero, a negative number and 2^39, far beyond the handles of a new drawing, all end in a null
    // id.
    for (const int64_t unknown : {int64_t{0}, int64_t{-1}, int64_t{1} << 39})
        EXPECT_TRUE(objectIdFromJsonHandle(unknown, drawing).isNull()) << unknown;
}

TEST(NameBasedGuid, DependsOnDrawingObjectsAndNumbers) {
    const CxDbDatabase drawing, other;
    const CxDbObjectIdArray objects{drawing.layers()};
    const Guid guid = makeNameBasedGuid(drawing, objects, {1, 23});
    // The numbers count as one run of digits: {1, 23} and {12, 3} both read 123, whereas {1, 24}
    // reads 124. Callers cannot rely on the grouping to tell guids apart.
    EXPECT_EQ(guid, makeNameBasedGuid(drawing, objects, {12, 3}));
    EXPECT_NE(guid, makeNameBasedGuid(drawing, objects, {1, 24}));
    EXPECT_NE(guid, makeNameBasedGuid(drawing, {drawing.linetypes()}, {1, 23}));
    EXPECT_NE(guid, makeNameBasedGuid(other, objects, {1, 23}));
}
