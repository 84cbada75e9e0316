// What a corridor shows of itself.

#include "platform/host/gi/draw_context.h"
#include "roadway/corridor/features/feature_lines.h"
#include "roadway/corridor/model/baseline.h"
#include "roadway/corridor/model/corridor.h"
#include "roadway/corridor/model/region.h"

namespace {

constexpr int lineColour = 3, sectionColour = 8; // green, grey

void drawFeatureLines(const RvcImpCorridor::BASELINE& baseline, CxGiWorldDraw& out) {
    for (const auto& set : baseline.featureLines)
        for (const auto& [code, lines] : set.linesByCode)
            for (const RvcCorridorFeatureLine& line : lines)
                for (const auto piece : line.pieces()) {
                    CxGePoint3dArray points;
                    for (const auto& point : piece)
                        points.push_back(point.location);
                    out.polyline(points);
                }
}

/// The top of each section, from the drawn links.
void drawSections(const RvcImpCorridor::BASELINE& baseline, CxGiWorldDraw& out) {
    for (const RvcImpCorridor::ASSEMBLY_INFO& region : baseline.regions)
        for (const auto& [station, result] : region.stationData()) {
            RvcRoadwayStateData placed = result;
            if (!placed.transformToAlignment(baseline.alignmentId, baseline.profileId, "", false, false)) continue;
            for (const CxDbObjectId id : placed.getBaselineSubassemblyIds("")) {
                const RvcSubassemblyData* record = placed.getSubassemblyData(id);
                if (!record) continue;
                for (const uint32_t link : record->getLinksWithCode("Top"))
                    out.polyline(record->linkPointLocations(link));
            }
        }
}

} // namespace

bool RvcDbCorridor::subWorldDraw(CxGiWorldDraw& out) {
    assertReadEnabled();
    const TraitsScope traits(out);
    for (const RvcImpCorridor::BASELINE& baseline : imp().baselines) {
        out.traits.trueColor = CxCmColor::index(sectionColour);
        drawSections(baseline, out);
        out.traits.trueColor = CxCmColor::index(lineColour);
        drawFeatureLines(baseline, out);
    }
    return true;
}
