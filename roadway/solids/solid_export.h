// Exporting a corridor to solids of the drawing.
//
//     RvcCorridorSolidExportRequest request(corridor);
//     request.selectAll();
//     const CxDbObjectIdArray solids = exportSolids(request);
#pragma once

#include "roadway/solids/solid_generation.h"

#include <map>

/// Narrows a selection. Codes are searched for in the codes of an element, joined by "_": "Top" is also found in
/// "TopSoil".
struct SolidFilter {
    std::optional<StationSpan> span = {};
    CxDbObjectId subassembly = {};                      // null: all
    std::set<std::string> required = {}, excluded = {}; // an element has all of the first, none of the second
};

/// What is to be exported, and how it is to look. Nothing is selected at first.
class RvcCorridorSolidExportRequest {
public:
    explicit RvcCorridorSolidExportRequest(CxDbObjectId corridor);

    void selectAll(const SolidFilter& filter = {});
    // Functions that select a part answer false, and select nothing, when there is no such part or the filter leaves
    // nothing of it
    bool selectBaseline(uint32_t baseline, const SolidFilter& filter = {});
    /// Selects a region, counted among those that have results. Whole it takes the place of what was selected of the
    /// region; with a filter it comes to that.
    bool selectGroup(uint32_t baseline, uint32_t group, const SolidFilter& filter = {});

    CxDbObjectId corridorId;
    RvcCorridorSolidSettings settings;
    bool exportShapes = true, exportLinks = true;
    std::vector<RvcCorridorSolidRecord> results; // of the last export

    // ---- What only other modules call
    // Layers for all that is selected. Without them layers are named as the drawing's settings say at the export
    void useNamedLayer(const std::string& layer);
    void useLayerTemplate(const std::string& layerTemplate);

private:
    const RvcCorridorSolidBaselineEntry* fullBaselineEntry(uint32_t baseline);
    /// The entry of a baseline that exists. An export removes entries in which nothing is selected.
    RvcCorridorSolidBaselineEntry& selectedEntry(uint32_t baseline);

    std::map<uint32_t, RvcCorridorSolidBaselineEntry> fullEntries_;
};

/// Makes the solids, and gives the new entities in the order of the results. Without a drawing they go to that of the
/// corridor. They do not follow the corridor: see `RvcDbCorridorSolidMgr::keep`.
CxDbObjectIdArray exportSolids(RvcCorridorSolidExportRequest& request, CxDbDatabase* drawing = nullptr);
