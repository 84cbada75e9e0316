#include "platform/common/command_line.h"
#include "platform/host/db/audit.h"
#include "platform/styles/style.h"
#include "roadway/corridor/model/surface_definitions.h"
#include "roadway/styles/style_classes.h"
#include "tests/roadway/corridor/model/corridor_fixture.h"

namespace {

TEST_F(CorridorTest, AnAuditFindsStylesThatAreGone) {
    const WorkingDatabase working(&drawing);
    model.ensureDefaultStyles();
    corridor->addSurface("Top");
    model.featureLineCodes["Crown"].styleId = defaultStyle(styles::featureLine, &drawing, true);
    const auto audit = [&](bool fixErrors) {
        const PrintCapture printed;
        CxDbAuditInfo info;
        info.fixErrors = fixErrors;
        corridor->audit(info);
        return std::pair(info.found(), info.fixed());
    };
    EXPECT_EQ(audit(false), std::pair(0, 0));
    model.codeSetStyleId = model.featureLineCodes["Crown"].styleId = model.surfaceDefinitions[0].styleId =
        road.alignment;
    open<CxDbObject>(defaultStyle(styles::surface, &drawing, false), Access::write)->erase();
    EXPECT_EQ(audit(false), std::pair(3, 0));
    EXPECT_EQ(model.codeSetStyleId, road.alignment);
    EXPECT_TRUE(defaultStyle(styles::surface, &drawing, false).isNull()) << "looking makes no styles";
    EXPECT_EQ(audit(true), std::pair(3, 3));
    EXPECT_EQ(model.codeSetStyleId, defaultStyle(styles::codeSet, &drawing, false));
    EXPECT_EQ(audit(false), std::pair(0, 0));
}

} // namespace
