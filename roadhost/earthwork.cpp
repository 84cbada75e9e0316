#include "platform/sections/earthwork.h"

#include "platform/common/text.h"
#include "platform/files/filename.h"
#include "platform/settings/name_templates.h"
#include "roadhost/commands.h"
#include "roadhost/earthwork.h"
#include "roadhost/opened_drawing.h"
#include "roadhost/table.h"
#include "roadway/quantities/criteria.h"
#include "roadway/quantities/earthwork_report.h"
#include "roadway/quantities/name_mapping.h"
#include "roadway/quantities/settings.h"
#include "roadway/roadwaystate/run_reports.h"

#include <cstdio>
#include <stdexcept>

namespace {

/// Gives a sample line group that reports nothing yet the materials of the drawing.
void provideMaterials(CxDbObjectId id) {
    const auto group = open<RvcDbSampleLineGroup>(id, Access::write);
    if (!group->materialLists().empty()) return;
    const CxDbObjectId criteria = RvcDbQuantityTakeoffCriteria::getDefaultCriteriaId(group->database(), true);
    group->setMaterialLists({makeMaterialList(criteria, id)});
}

/// Prints how a material grows from line to line.
void print(const RvcDbSampleLineGroup& group, const EarthworkMaterial& material) {
    std::printf("%s\n", material.name.c_str());
    Table table({{"Station"}, {areaHeading("Area")}, {volumeHeading("Volume")}, {volumeHeading("Sum")}});
    for (const EarthworkStation& at : material.stations)
        table.add({stationText(group.alignmentId(), at.station, group.database()), rounded(at.area, 2),
                   rounded(at.volume, 2), rounded(at.cumulated, 2)});
    table.print();
    std::puts("");
}

} // namespace

void printEarthwork(CxDbDatabase& drawing, bool byStation) {
    for (const CxDbObjectId id : objectsOf<RvcDbSampleLineGroup>(&drawing)) {
        provideMaterials(id);
        const auto group = open<RvcDbSampleLineGroup>(id, Access::read);
        for (const MaterialList& list : group->materialLists()) {
            Table sums({{"Material", Table::left}, {volumeHeading("Volume")}});
            std::vector<std::string> unknown;
            for (const EarthworkMaterial& material : computeEarthwork(*group, list, earthworkMethod(&drawing))) {
                if (byStation && material.isKnown) print(*group, material);
                if (material.isKnown) sums.add({material.name, rounded(material.volume(), 2)});
                if (auto message = whatIsUnknown(*group, material); !message.empty())
                    unknown.push_back(std::move(message));
            }
            std::printf("Volumes along %s (%s)\n", nameOf(group->alignmentId()).c_str(), group->name().c_str());
            sums.print();
            for (const std::string& message : unknown)
                std::puts(message.c_str());
        }
    }
}

int earthwork(std::span<const std::string> arguments) {
    if (arguments.empty() || arguments.size() > 2) return usage();
    if (arguments.size() == 2 && !RvcFilename(arguments[1]).hasExtension(".xml")) {
        std::fprintf(stderr, "%s is no name of a report: it has to end in .xml.\n", arguments[1].c_str());
        return 2;
    }
    OpenedDrawing drawing(arguments[0]);
    if (!drawing) return 1;
    const CxDbObjectIdArray groups = objectsOf<RvcDbSampleLineGroup>(&*drawing);
    if (groups.empty()) {
        std::fprintf(stderr, "The drawing has no sample lines.\n");
        return 1;
    }
    if (!areCorridorsBuilt(*drawing)) return 1;
    printEarthwork(*drawing, true);
    if (arguments.size() == 1) return 0;
    try {
        RvcEarthworkXmlReport report("");
        for (const CxDbObjectId group : groups)
            for (size_t list = 0; list < open<RvcDbSampleLineGroup>(group, Access::read)->materialLists().size();
                 ++list)
                report.add(group, list);
        report.save(arguments[1]);
    } catch (const std::runtime_error&) {
        return failed("The report was not saved", Crvx::eCannotWrite);
    }
    return 0;
}
