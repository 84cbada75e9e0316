#include "roadway/corridor/rebuild/corridor_creation.h"

#include "platform/styles/style.h"
#include "tests/roadway/corridor/model/corridor_fixture.h"
#include "tests/support/scratch_folder.h"

TEST(CorridorCreation, AddsACorridorWithTheDefaultsOfItsDrawing) {
    const LoadedModule module;
    CxDbDatabase drawing, other;
    ReferenceCreationContext& context = corridorCreationContext();
    RvcCorridorCreationRecord record{.context = &context, .name = "Main road", .layer = "0", .database = &drawing};
    EXPECT_TRUE(record.execute().isNull());

    record.setStyleId(defaultStyle(styles::marker, &other, true));
    EXPECT_TRUE(record.styleId.isNull());
    record.setStyleId(defaultStyle(styles::marker, &drawing, true));
    EXPECT_FALSE(record.isValid()) << "nothing to stand for";
    context = {.isActive = true, .object = other.add(std::make_unique<RvcDbCorridor>())->objectId()};
    EXPECT_TRUE(record.execute().isNull()) << "nobody will find the source again";
    const ScratchFolder folder;
    other.save((folder / "Other.dwg").text());
    const auto corridor = open<RvcDbCorridor>(record.execute(), Access::read);
    ASSERT_TRUE(corridor);
    EXPECT_EQ(corridor->name(), "Main road");
    EXPECT_EQ(corridor->styleId(), record.styleId);
    EXPECT_EQ(RvcDbCorridor::getAllCorridorIds(&drawing), CxDbObjectIdArray{corridor->objectId()});
}
