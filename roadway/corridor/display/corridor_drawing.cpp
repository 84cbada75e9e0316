/*
 * Gathers what one draw of a corridor needs and hands it to the functions that draw the separate
 * kinds of pieces. On the usual path prepare fills the data, then drawPrepared draws the pieces
 * and calls the hooks of other modules. drawParts enters halfway, with data that already names a
 * corridor, and leaves the hooks out.
 */
#include "roadway/corridor/display/corridor_drawing.h"

#include "platform/common/command_line.h"
#include "platform/framework/resource_texts.h"
#include "roadway/common/draw_hooks.h"
#include "roadway/corridor/model/corridor.h"
#include "roadway/styles/code_set_style.h"

static constexpr ResourceText hatchFailed{1383};

int64_t RvcDispRepTDataCorridor::addMarker(CorridorMarker piece) const {
    return corridor->addMarker(stream->viewKey(), stream->suppressMarkers(), std::move(piece));
}

const DisplayStyle* RvcDispRepTDataCorridor::shownComponent(const RvcDbStyle& style, int component) const {
    return ::shownComponent(*stream, style, component, view);
}

int RvcDbViewCorridor::prepare(RvcDispRepTDataCorridor& data, RvcDbCorridor& corridor) {
    data.corridor = &corridor;
    data.view = styleView(*data.stream);
    // If the code set style does not open, drawing goes on without code styles.
    if (const auto codeSet = open<RvcDbRoadwayStyleSet>(corridor.codeSetStyleId(), Access::read))
        data.codeStyles = codeSet->styles();
    return ready;
}

void RvcDbViewCorridor::drawPieces(RvcDispRepTDataCorridor& data) {
    if (data.stream->omitDetail()) return;
    drawLinkAreas(data);
    drawCrossSections(data);
    drawFeatureLines(data);
    drawSlopePatterns(data);
    drawRegions(data);
    // Comes after all pieces, so several failed hatches give one message.
    if (data.lacksHatch) cxutPrintf("%s\n", resourceText(hatchFailed).c_str());
}

void RvcDbViewCorridor::drawPrepared(RvcDispRepTDataCorridor& data, RvcDbCorridor& corridor) {
    drawPieces(data);
    if (!data.stream->omitDetail()) corridorDrawHooks().call(corridor, *data.stream);
}

bool RvcDbViewCorridor::drawParts(TesStreamCxGi& stream, bool isPlanView, RvcDispRepTDataCorridor& data) {
    if (!data.corridor) return false;
    data.stream = &stream;
    // Overrides the view that prepare took from the stream, as the caller decides here.
    data.view = isPlanView ? StyleView::plan : StyleView::model;
    drawPieces(data);
    return true;
}
