/*
 * Lists the solids of each corridor with their materials and volumes, and sums the volumes by
 * material over the whole drawing. Solids that the drawing holds already are used again, otherwise
 * they are made and handed to the solid manager. The rows are read back from the solid entities
 * and their property sets, and each row also adds to the shared sums, which are printed after the
 * last corridor. At the end the drawing is saved, because solids may have been added to it.
 */
#include "platform/common/text.h"
#include "platform/framework/resource_texts.h"
#include "platform/settings/name_templates.h"
#include "platform/settings/property_sets.h"
#include "platform/solid/solid_entity.h"
#include "roadhost/commands.h"
#include "roadhost/opened_drawing.h"
#include "roadhost/table.h"
#include "roadway/corridor/model/corridor.h"
#include "roadway/solids/region_solids.h"
#include "roadway/solids/solid_export.h"
#include "roadway/solids/solid_manager.h"
#include "roadway/solids/solid_properties.h"

#include <algorithm>
#include <cstdio>

namespace {

/// Makes solids that follow the corridor, unless the drawing has some already.
void provideSolids(CxDbObjectId corridor, RvcDbCorridorSolidMgr& manager) {
    // Without this check a second run on the same drawing would export the solids once more.
    if (!manager.solidsOf(corridor).empty()) return;
    RvcCorridorSolidExportRequest request(corridor);
    request.exportLinks = false;
    request.selectAll();
    request.settings.selection.refreshFlag = 0; // new regions get solids too
    exportSolids(request);
    // An export without results leaves no entry with the manager, so the next run tries again.
    if (!request.results.empty()) manager.keep(corridor, request.settings, std::move(request.results));
}

/// What a property set says of a solid.
std::string propertyOf(const CxDbEntity& solid, const ResourceText& name) {
    // The first set with a text that is not empty wins. An empty result means that no set says
    // anything, which print takes as "no material".
    for (const CxDbObjectId id : propertySets(solid))
        if (std::string text = open<PropertySet>(id, Access::read)->text(resourceText(name)); !text.empty())
            return text;
    return {};
}

using Volumes = std::vector<std::pair<std::string, double>>; // by material, in the order of their first layers

/// Prints a row for each solid, and adds its volume to that of its material.
void print(const RvcDbCorridor& corridor, const std::vector<RvcCorridorSolidRecord>& solids, Volumes& volumes) {
    using namespace solidProperty;
    Table table({{"Alignment", Table::left},
                 {"From"},
                 {"To"},
                 {"Subassembly", Table::left},
                 {"Codes", Table::left},
                 {"Material", Table::left},
                 {volumeHeading("Volume")}});
    for (const RvcCorridorSolidRecord& record : solids) {
        const auto solid = open<BodyEntity>(record.solidId, Access::read);
        // A record whose solid cannot be opened gets no row and adds nothing to the sums.
        if (!solid) continue;
        const std::string codes = join(record.codes.names(), ", "), material = propertyOf(*solid, codeDescriptions);
        const double volume = solid->body().volume();
        table.add({nameOf(corridor.baselineAlignmentId(record.baselineIndex).value_or(CxDbObjectId())),
                   propertyOf(*solid, startStation), propertyOf(*solid, endStation), nameOf(record.subassemblyId),
                   codes, material, rounded(volume, 3)});
        // Solids without a material are summed under their joined codes, so their volume still
        // appears in the sums.
        const std::string& name = material.empty() ? codes : material;
        // A plain search keeps the order of first appearance, which a sorted map would lose.
        // Volumes of 2 for concrete, 1 for asphalt and 3 for concrete give concrete 5, then
        // asphalt 1. The iterator is taken anew from insert, since growing the vector makes the
        // old one invalid.
        auto sum = std::ranges::find(volumes, name, &Volumes::value_type::first);
        if (sum == volumes.end()) sum = volumes.insert(sum, {name, 0});
        // Adds the volume before rounding. Two solids of 0.0004 each show as 0.000 in their rows,
        // but as 0.001 in the sum.
        sum->second += volume;
    }
    std::printf("%s\n", corridor.name().c_str());
    table.print();
    std::puts("");
}

void print(const Volumes& volumes) {
    Table table({{"Material", Table::left}, {volumeHeading("Volume")}});
    for (const auto& [material, volume] : volumes)
        table.add({material, rounded(volume, 3)});
    std::puts("Sums");
    table.print();
}

// Goes through the regions of every baseline and writes their problems to the error stream, so
// that redirected tables do not contain them.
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
    // Solids are not made from corridors that are not built, so the command ends here before it
    // changes anything.
    if (!areCorridorsBuilt(*drawing)) return 1;
    Volumes volumes;
    const auto manager =
        open<RvcDbCorridorSolidMgr>(RvcDbCorridorSolidMgr::getManagerId(*drawing, true), Access::write);
    for (const CxDbObjectId id : objectsOf<RvcDbCorridor>(&*drawing)) {
        provideSolids(id, *manager);
        // Opened only after provideSolids has returned, so this read access is not held while the
        // export runs.
        const auto corridor = open<RvcDbCorridor>(id, Access::read);
        print(*corridor, manager->solidsOf(id), volumes);
        printProblems(*corridor);
    }
    print(volumes);
    if (const auto status = drawing->save()) return failed("The drawing was not saved", status);
    return 0;
}
