#include "roadway/corridor/display/corridor_drawing.h"

#include "platform/framework/texts.h"
#include "platform/host/db/command_line.h"
#include "roadway/corridor/display/code_set_style.h"
#include "roadway/corridor/model/corridor.h"
#include "roadway/frame/app.h"
#include "roadway/frame/draw_hooks.h"

using Data = RvcDispRepTDataCorridor;

static constexpr int32_t hatchFailed = 1383;

int64_t Data::addMarker(CorridorMarker piece) const {
    return corridor->addMarker(stream->viewKey(), stream->suppressMarkers(), std::move(piece));
}

const DisplayStyle* Data::shownComponent(const RvcDbStyle& style, int component) const {
    return ::shownComponent(*stream, style, component, view);
}

CxRxClass* RvcDbViewCorridor::drawnClass() const { return desc<RvcDbCorridor>(); }
CxRxClass* RvcDbViewCorridor::dataClass() const { return desc<Data>(); }

int RvcDbViewCorridor::prepareDrawData(TesStreamCxGi& stream, TesDispRepTData& base) {
    if (const int status = RvcDbDispRep::prepareDrawData(stream, base); status != ready) return status;
    auto& data = static_cast<Data&>(base);
    data.corridor = static_cast<RvcDbCorridor*>(data.entity);
    data.view = stream.isPlanView() ? StyleView::plan : StyleView::model;
    if (const auto codeSet = open<RvcDbRoadwayStyleSet>(data.corridor->codeSetStyleId(), Access::read))
        data.codeStyles = codeSet->styles();
    return ready;
}

bool RvcDbViewCorridor::draw(TesStreamCxGi& stream, TesDispRepTData& base) {
    auto& data = static_cast<Data&>(base);
    if (stream.omitDetail()) return true;
    drawLinkAreas(data);
    drawCrossSections(data);
    drawFeatureLines(data);
    drawSlopePatterns(data);
    drawRegions(data);
    if (data.lacksHatch) cxutPrintf("%s\n", resourceText(roadwayAppName(), hatchFailed).c_str());
    corridorDrawHooks().call(*data.corridor, stream);
    return true;
}

void RvcDbViewCorridor::releaseDrawData(TesStreamCxGi&, TesDispRepTData& base) {
    auto& data = static_cast<Data&>(base);
    data.corridor = nullptr;
    data.codeStyles = {};
}
