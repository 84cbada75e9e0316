// From a selection of a corridor to solids that can be put into a drawing.
#pragma once

#include "platform/solid/body.h"
#include "roadway/solids/solid_record.h"
#include "roadway/solids/solid_settings.h"

#include <set>

class CxDbDatabase;

/// A solid with its looks, not yet in a drawing.
struct GeneratedSolid {
    RvcCorridorSolidRecord record;
    Kgm::Body body;
    CxCmColor colour, layerColour; // the second for a layer that is made for it
    std::string layer;
    bool isSolid = false; // shown by a CxDb3dSolid, else by a CxDbBody

    /// Adds the entity of the solid to a drawing, and notes it in the record. False: there is none.
    bool addTo(CxDbDatabase& drawing);
};

struct GeneratedSolids {
    std::vector<GeneratedSolid> solids;
    /// The regions for which all was made that can be made: earlier solids that are missing now are to go.
    std::set<Guid> regions;
    /// The solids that failed this time: those of an earlier time are to stay.
    std::vector<RvcCorridorSolidRecord> failed;
    std::vector<std::string> problems; // sentences for the user
};
/// Makes the solids of all selected regions but those `asBefore`.
GeneratedSolids generateSolids(const RvcDbCorridor& corridor, const SolidBaselines& selected,
                               const std::set<Guid>& asBefore = {});

/// Makes an entry in which all that a baseline can give is selected. Regions without results are left out. Looks are
/// taken over from the old entry for the same things, else from the code set style; its options are taken over too.
/// Regions `asBefore` give what they gave to the old entry.
RvcCorridorSolidBaselineEntry buildBaselineEntry(const RvcDbCorridor& corridor, uint32_t baseline,
                                                 const RvcCorridorSolidStyle& defaultStyle,
                                                 RvcCorridorSolidBaselineEntry old = {},
                                                 const std::set<Guid>& asBefore = {});
std::vector<RvcCorridorSolidSubassemblyEntry>
buildSubassemblyEntries(const RvcDbCorridor& corridor, uint32_t baseline, uint32_t region,
                        const RvcCorridorSolidStyle& defaultStyle,
                        const std::vector<RvcCorridorSolidSubassemblyEntry>& oldEntries);
/// The template for layers that the drawing's settings hold.
std::string solidLayerTemplate(const RvcDbCorridor& corridor);
