#include "roadway/corridor/model/corridor_settings.h"

#include "platform/host/db/database.h"
#include "platform/settings/name_templates.h"
#include "platform/settings/settings.h"
#include "roadway/corridor/model/attribute_ids.h"
#include "roadway/corridor/model/section_view_settings.h"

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

TEST(CorridorSettings, SectionsAreClippedAheadAndBehind) {
    CxDbDatabase drawing;
    const auto id = commandSettings(&drawing, sectionViewSettings);
    const auto settings = open<RvcDbSettings>(id, Access::write);
    const auto clipsAt = [&](double front, double back) {
        setValue(*settings, attr::frontClipDistance, front);
        setValue(*settings, attr::backClipDistance, back);
        EXPECT_TRUE(RvcCsiCorridor::setSectionViewDefaults(settings.get(), false));
        return std::pair(valueOf(*settings, attr::frontClipDistance, 0.0),
                         valueOf(*settings, attr::backClipDistance, 0.0));
    };
    EXPECT_EQ(clipsAt(3, -2), std::pair(3.0, -2.0));
    EXPECT_EQ(clipsAt(0, 5), std::pair(0.1, -0.1));

    EXPECT_TRUE(valueOf(*settings, attr::adaptsGrid, false)) << "the first default stays";
    const std::string_view rehab = "RvcCorridor\\RvcCreateRehabCorridor";
    commandSettings(&drawing, rehab);
    EXPECT_FALSE(setting(&drawing, rehab, attr::adaptsGrid, true));
    EXPECT_EQ(setting(&drawing, rehab, attr::widthWithoutRegion, 0.0), 20);
}
