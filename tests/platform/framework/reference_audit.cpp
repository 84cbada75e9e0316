/*
 * Runs one audit over a good, a wrong and a null reference, first only reporting and then
 * repairing. Both runs must find and print the same errors and differ only in repairs and result.
 */
#include "platform/framework/reference_audit.h"

#include "platform/common/command_line.h"
#include "platform/host/db/audit.h"
#include "platform/host/db/database.h"
#include "platform/host/db/tables.h"

#include <gtest/gtest.h>

TEST(ReferenceAudit, CountsBadReferencesAndRepairsThemWhenAsked) {
    CxDbDatabase drawing;
    const CxRxClass* layers = desc<LayerRecord>();
    const auto audit = [&](bool fixErrors) {
        const PrintCapture printed;
        CxDbAuditInfo info;
        info.fixErrors = fixErrors;
        ReferenceAudit references(info, Crvx::eOk);
        references.check(drawing.currentLayer(), layers);
        EXPECT_EQ(references.result(), Crvx::eOk);
        // Model space is no layer, and no repair is offered, so this error can only be counted.
        references.check(drawing.modelSpace(), layers);
        // This repair would succeed but counts only when fixing is asked for. Hence 2 found and 1
        // fixed, and the result is eAuditFixed although one error remains.
        references.check({}, layers, [] { return true; });
        EXPECT_EQ(info.found(), 2);
        EXPECT_EQ(info.fixed(), fixErrors ? 1 : 0);
        EXPECT_EQ(printed.text(), "LayerRecord: eWrongClass\nLayerRecord: eNullId\n");
        return references.result();
    };
    EXPECT_EQ(audit(false), Crvx::eAuditLeft);
    EXPECT_EQ(audit(true), Crvx::eAuditFixed);
}
