#include "roadway/corridor/model/corridor_settings.h"

#include "platform/base/name_templates.h"
#include "platform/base/settings.h"
#include "platform/host/db/database.h"
#include "roadway/corridor/model/attribute_ids.h"

#include <gtest/gtest.h>

TEST(CorridorSettings, NewCorridorsBeginWithTheSameFrequenciesWhateverMakesThem) {
    CxDbDatabase drawing;
    for (const char* command : {"RvcCreateCorridor", "RvcCreateSimpleCorridor", "RvcCreateRehabCorridor"}) {
        const std::string path = std::string("RvcCorridor\\") + command;
        ASSERT_FALSE(commandSettings(&drawing, path).isNull()) << command;
        EXPECT_EQ(setting(&drawing, path, attr::alongTangents, 0.0), 25);
        EXPECT_EQ(setting(&drawing, path, attr::curveMidOrdinate, 0.0), 0.2);
        EXPECT_TRUE(setting(&drawing, path, attr::atProfileExtremes, false));
        EXPECT_FALSE(settingAttribute(&drawing, path, attr::atRangeStart).hasValue()) << "left to the region";
    }
}

TEST(CorridorSettings, DefaultsKeepWhatTheDrawingSays) {
    CxDbDatabase drawing;
    const auto id = commandSettings(&drawing, "RvcCorridor");
    {
        auto settings = open<RvcDbSettings>(id, Access::write);
        setValue(*settings, attr::alongTangents, 10.0);
        settings->removeAttribute(attr::alongCurves);
        EXPECT_TRUE(RvcCsiCorridor::setFrequencyDefaults(settings.get()));
    }
    EXPECT_EQ(setting(&drawing, "RvcCorridor", attr::alongTangents, 0.0), 10);
    EXPECT_EQ(setting(&drawing, "RvcCorridor", attr::alongCurves, 0.0), 25);

    EXPECT_FALSE(RvcCsiCorridor::setFrequencyDefaults(nullptr));
    RvcDbSettings inNoDrawing;
    EXPECT_FALSE(RvcCsiCorridor::setFrequencyDefaults(&inNoDrawing));
    EXPECT_FALSE(inNoDrawing.has(attr::alongTangents));
}

TEST(CorridorSettings, TheFolderNamesNewObjects) {
    CxDbDatabase drawing;
    commandSettings(&drawing, "RvcCorridor");
    const auto text = [&](uint32_t id) { return setting(&drawing, "RvcCorridor", id, std::string()); };
    EXPECT_EQ(text(attr::corridorNameTemplate), "Corridor - (${0400101E})");
    EXPECT_EQ(text(attr::regionNameTemplate), "Region - ${0404A034} - (${0404A035})");
    EXPECT_EQ(text(attr::lineProfileTemplate), "${0404A303}${0404A400}");
}
