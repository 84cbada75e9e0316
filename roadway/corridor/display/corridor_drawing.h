// How a corridor shows itself in plans and models.
#pragma once

#include "platform/styles/display.h"
#include "platform/styles/style.h"
#include "roadway/common/station_range.h"
#include "roadway/styles/code_set_style_data.h"

#include <functional>
#include <string_view>

class RvcDbCorridor;
class RvcImpCorridor;
struct CorridorMarker;
struct FeatureLineOwner;
struct LinkCodeArea;

/// One draw of one corridor.
struct RvcDispRepTDataCorridor : TesDispRepTData {
    RvcDbCorridor* corridor = nullptr;
    RvcRoadwayStyleSetData codeStyles; // of its code set style; empty when that does not open
    int view = StyleView::plan;        // whose components of styles count
    bool lacksHatch = false;           // one could not be made; the user is told so once

    /// Gives a drawn piece its marker; 0: the piece cannot be picked.
    int64_t addMarker(CorridorMarker piece) const;
    /// How a component is drawn here; null: the style does not show it.
    const DisplayStyle* shownComponent(const RvcDbStyle& style, int component) const;
};

/// Draws from the bottom to the top the areas of link codes, cross-sections, feature lines, slope patterns, and what
/// the style of the corridor shows of its regions. Each piece lies under a marker of its own (see model/markers.h),
/// except for areas and patterns.
class RvcDbViewCorridor : public RvcDbDispRepOf<RvcDbCorridor, RvcDispRepTDataCorridor> {
public:
    // ---- What only other modules call
    /// Draws the pieces of a corridor for which the data was prepared, in the look that styles give them in plans or in
    /// models, and nothing that others add. False: the data names no corridor.
    bool drawParts(TesStreamCxGi& stream, bool isPlanView, RvcDispRepTDataCorridor& data);

protected:
    int prepare(RvcDispRepTDataCorridor& data, RvcDbCorridor& corridor) override;
    void drawPrepared(RvcDispRepTDataCorridor& data, RvcDbCorridor& corridor) override;
    virtual void drawPieces(RvcDispRepTDataCorridor& data);
};

struct ShownRegion {
    uint32_t index = 0;
    StationSpan span; // along these feature lines
};
std::vector<ShownRegion> shownRegions(const RvcImpCorridor& corridor, uint32_t baseline, const FeatureLineOwner& owner);

// Drawing the pieces of a corridor, a source file each
void drawLinkAreas(RvcDispRepTDataCorridor& data);
void drawCrossSections(RvcDispRepTDataCorridor& data);
/// Draws feature lines, cut into one piece for each region that is shown.
void drawFeatureLines(const RvcDispRepTDataCorridor& data);
/// Draws each slope pattern in its own style, where the regions along its upper line are shown.
void drawSlopePatterns(const RvcDispRepTDataCorridor& data);
/// Draws region outlines, and lines across: at each station, at those with changed parameters, at those edited by hand.
void drawRegions(const RvcDispRepTDataCorridor& data);

// ---- What only other modules call
/// What links with one code sweep along a region.
struct CorridorArea {
    CxDbObjectId material, linkStyle;
    const LinkCodeArea& area;
};
/// Visits the areas of codes with a material, for modules that show them themselves, until the visitor answers false.
/// False: the working drawing has no corridor of this name.
bool collectCorridorLinkCodeAreas(std::string_view corridor, const std::function<bool(const CorridorArea&)>& visit);
