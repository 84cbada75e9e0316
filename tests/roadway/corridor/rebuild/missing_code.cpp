// Roads whose subassemblies have lost their code for a day.
#include "platform/common/text.h"
#include "platform/host/db/polyline.h"
#include "platform/services/event_log.h"
#include "roadway/corridor/rebuild/target_parameters.h"
#include "tests/roadway/corridor/rebuild/rebuild_fixture.h"
#include "tests/support/reopened.h"

namespace {

using namespace Subassembly;

/// What the user has written himself: a shoulder with a parameter and a target that the stock library knows nothing of.
struct OwnShoulder : Code {
    static constexpr Input<double> width{"Width", 2}, drop{"Drop", 0.1};
    static constexpr Target edge{"Edge", Target::offset};
    void inputs(Declaration& declare) const override { declare(width, drop); }
    void targets(Declaration& declare) const override { declare(edge); }
    void draw(CrossSection& section) const override {
        const double end = section.offsetOf(edge).value_or(section[width]);
        section.link({section.point(0, 0), section.point(end, -section[drop], {"Verge"})}, {"Grass"});
    }
};

struct StockShoulder : Code {
    static constexpr Input<double> width{"Width", 1.5};
    void inputs(Declaration& declare) const override { declare(width); }
    void draw(CrossSection& section) const override {
        section.link({section.point(0, 0), section.point(section[width], 0, {"ES"})}, {"Top"});
    }
};

struct OwnLibrary : RebuildTest {
    const RvcFilename own = folder.write("jobs/Own.dll", "stands for the class above");
    CxDbObjectId shoulder;

    OwnLibrary() {
        RvcWin32Utils::setEnvironment("RVCCONTENT_DIR", (folder.path() / "content").string());
        RvcDotNetUtils::offer(own, {{"Shoulder", makeCode<OwnShoulder>}});
        const auto made = open<RvcDbSubassembly>(
            RvcDbSubassembly::createInDatabase("Shoulder", own, "OwnTexts.dll", "", &drawing), Access::write);
        shoulder = made->objectId();
        made->setSubassemblyName("Soft shoulder");
        made->setHelpInfo({"Own.pdf", "", "Shoulder"});
        made->setDoubleParam("Drop", 0.3);
        const auto assembly = drawing.add(std::make_unique<RvcDbAssembly>());
        assembly->addSubassembly(shoulder, assembly->addGroup("Right"));
        assembly->setCodeVisible(ElementKind::point, "Verge", false);
        assembly->updateSubassemblyLayouts();
        addRoad({assembly->objectId(), assembly->objectId()});
        const auto edge = drawing.add(std::make_unique<CxDbPolyline>());
        edge->vertices = {{{-5, -5}}, {{60, -5}}};
        RvcParameterTable rows = collectTargetParameters(*corridor, 0, 1);
        EXPECT_EQ(rows.size(), 1u);
        rows.at(0).layers = {drawing.currentLayer()};
        EXPECT_TRUE(corridor->applyTargetParameterRecords(rows, true).offsets);
    }

    /// All that the drawing knows of the shoulder, and its sections in the corridor.
    std::string content(CxDbDatabase& file) const {
        const auto here = [&](CxDbObjectId object) { return file.getCxDbObjectId(object.handle()); };
        std::string all = filedBytes(here(shoulder));
        const auto built = open<RvcDbCorridor>(here(id), Access::read);
        for (const CorridorRegion& region : built->imp().baselines[0].regions)
            for (const auto& [station, result] : region.stationData())
                for (const auto& point : result.records().begin()->second.points())
                    all += formatText("\n%f: %f %f", station, point.y, point.z);
        return all;
    }
};

} // namespace

TEST_F(OwnLibrary, SurvivesADayWithoutIt) {
    ASSERT_EQ(corridor->rebuildAll(true), Crvx::eOk);
    corridor.close();
    const std::string before = content(drawing);
    for (const bool hasStock : {false, true}) {
        if (hasStock)
            RvcDotNetUtils::offer(folder.write("content/VTRStockSubassemblies.dll", "another library"),
                                  {{"Shoulder", makeCode<StockShoulder>}});
        const std::filesystem::path away = folder.path() / "away.dll";
        std::filesystem::rename(own.local(), away);
        eventLog(&drawing).clear();
        open<RvcDbCorridor>(id, Access::write)->rebuildAll(true);
        std::string told;
        for (const RvcEvent& event : eventLog(&drawing))
            told += event.message + "\n";
        EXPECT_NE(told.find(own.text()), std::string::npos) << told;
        EXPECT_NE(told.find("Soft shoulder"), std::string::npos) << told;
        open<RvcDbAssembly>(open<RvcDbSubassembly>(shoulder, Access::read)->assemblyId(), Access::write)
            ->updateSubassemblyLayouts();
        open<RvcDbSubassembly>(shoulder, Access::write)->upgradeSubassemblyParams();
        const auto later = reopened(drawing);

        std::filesystem::rename(away, own.local());
        const WorkingDatabase working(later.get());
        open<RvcDbCorridor>(later->getCxDbObjectId(id.handle()), Access::write)->rebuildAll(false);
        EXPECT_EQ(content(*later), before) << hasStock;
    }
}
