#include "platform/base/name_templates.h"
#include "platform/framework/property_sets.h"
#include "platform/framework/texts.h"
#include "platform/solid/solid_entity.h"
#include "roadhost/commands.h"
#include "roadhost/opened_drawing.h"
#include "roadway/common/texts.h"
#include "roadway/corridor/model/corridor.h"
#include "roadway/solids/region_solids.h"
#include "roadway/solids/solid_export.h"
#include "roadway/solids/solid_manager.h"

#include <cstdio>

namespace {

/// Makes solids that follow the corridor, unless the drawing has some already.
void provideSolids(CxDbObjectId corridor, RvcDbCorridorSolidMgr& manager) {
    if (!manager.solidsOf(corridor).empty()) return;
    RvcCorridorSolidExportRequest request(corridor);
    request.exportLinks = false;
    request.selectAll();
    request.settings.selection.refreshFlag = 0; // new regions get solids too
    exportSolids(request);
    if (!request.results.empty()) manager.keep(corridor, request.settings, std::move(request.results));
}

/// What a property set says of a solid, by the number of the property's name.
std::string propertyOf(const CxDbEntity& solid, int32_t name) {
    for (const CxDbObjectId id : propertySets(solid))
        if (std::string text = open<PropertySet>(id, Access::read)->text(roadwayText(name)); !text.empty()) return text;
    return {};
}

void print(const RvcCorridorSolidRecord& record) {
    constexpr int32_t codeDescriptions = 1717, startStation = 1785, endStation = 1786;
    const auto solid = open<BodyEntity>(record.solidId, Access::read);
    if (!solid) return;
    std::printf("%s\t%s\t%s\t%s\t%s\t%.3f\n", nameOf(record.subassemblyId).c_str(),
                join(record.codes.names(), ",").c_str(), propertyOf(*solid, codeDescriptions).c_str(),
                propertyOf(*solid, startStation).c_str(), propertyOf(*solid, endStation).c_str(),
                solid->body().volume());
}

void printProblems(const RvcDbCorridor& corridor) {
    for (const CorridorBaseline& baseline : corridor.imp().baselines)
        for (uint32_t region = 0; region < baseline.regions.size(); ++region)
            for (const std::string& line : sentencesOf(solidsOfRegion(baseline, region)->problems))
                std::fprintf(stderr, "%s\n", line.c_str());
}

} // namespace

int solids(std::span<const std::string> arguments) {
    if (arguments.size() != 1) return usage();
    OpenedDrawing drawing(arguments[0]);
    if (!drawing) return 1;
    std::puts("subassembly\tcodes\tmaterial\tfrom\tto\tvolume");
    const auto manager =
        open<RvcDbCorridorSolidMgr>(RvcDbCorridorSolidMgr::getManagerId(*drawing, true), Access::write);
    for (const CxDbObjectId id : objectsOf<RvcDbCorridor>(&*drawing)) {
        provideSolids(id, *manager);
        for (const RvcCorridorSolidRecord& record : manager->solidsOf(id))
            print(record);
        printProblems(*open<RvcDbCorridor>(id, Access::read));
    }
    if (const auto status = drawing->save()) return failed("The drawing was not saved", status);
    return 0;
}
