#include "platform/profiles/profile_view.h"

#include "platform/alignments/alignment.h"
#include "platform/featurelines/feature_line.h"
#include "platform/framework/relations.h"
#include "platform/hooks/land_hooks.h"
#include "platform/profiles/profile.h"
#include "platform/settings/name_templates.h"
#include "platform/settings/units.h"
#include "platform/styles/display.h"

#include <algorithm>

CxDbObjectIdArray RvcDbProfileView::ofAlignment(CxDbObjectId alignment) {
    return dependentsOf(alignment, desc<RvcDbProfileView>());
}

/// Lists what the view shows, also when the alignment is erased, and the view with it.
CxDbObjectIdArray RvcDbProfileView::content() const {
    CxDbObjectIdArray all = dependentsOf(alignmentId(), desc<RvcDbVAlignment>());
    std::ranges::copy(landHooks().drawnInProfileViews(alignmentId()), std::back_inserter(all));
    return all;
}

/// Stations and elevations of a profile, close enough together for its curves to look round.
static CxGePoint2dArray lineOf(const ProfileCurve& profile) {
    constexpr int piecesOfCurve = 32;
    CxGePoint2dArray line;
    for (const ProfilePoint& point : profile.points()) {
        const int pieces = point.curveLength > 0 ? piecesOfCurve : 0;
        for (int i = 0; i <= pieces; ++i) {
            const double share = pieces ? double(i) / pieces - 0.5 : 0;
            const double station = point.station + share * point.curveLength;
            line.push_back({station, profile.elevationAt(station).value_or(point.elevation)});
        }
    }
    return line;
}

std::optional<GraphFrame> RvcDbProfileView::frame() const {
    const auto alignment = open<RvcDbAlignment>(alignmentId(), Access::read);
    const auto style = open<RvcDbGraphViewStyle>(styleId(), Access::read);
    if (!alignment || !style) return {};
    std::optional<ValueRange> elevations;
    for (const CxDbObjectId id : profilesOf(alignmentId()))
        for (const CxGePoint2d& point : lineOf(open<RvcDbVAlignment>(id, Access::read)->curve())) {
            if (!elevations) elevations = {point.y, point.y};
            elevations = {std::min(elevations->first, point.y), std::max(elevations->second, point.y)};
        }
    return GraphFrame{place(),
                      {alignment->startStation(), alignment->endStation()},
                      roundedElevations(elevations.value_or(ValueRange()), *style),
                      style->verticalFactor()};
}

std::optional<ValueRange> RvcDbProfileView::elevationRangeAt(double station) const {
    const auto shown = frame();
    if (!shown || !shown->contains(station, shown->elevations.first)) return {};
    return shown->elevations;
}

std::string RvcDbProfileView::title() const {
    std::string own = name();
    return own.empty() ? nameOf(alignmentId()) : own;
}

void RvcDbProfileView::drawPaper(TesStreamCxGi& out) const {
    const auto shown = frame();
    const auto style = open<RvcDbGraphViewStyle>(styleId(), Access::read);
    const auto alignment = open<RvcDbAlignment>(alignmentId(), Access::read);
    if (!shown || !style || !alignment) return;
    GraphPaper{*shown, *style, title(), {}, [&](double station) { return alignment->stationText(station, 1); }}.draw(
        out);
}

void RvcDbProfileView::drawLine(TesStreamCxGi& out, const CurvePath& line, CxDbObjectId) const {
    const auto shown = frame();
    const auto alignment = open<RvcDbAlignment>(alignmentId(), Access::read);
    if (!shown || !alignment) return;
    constexpr double deviation = 0.01;
    CxGePoint2dArray places;
    for (const CxGePoint3d& point : pointsAlong(line, deviation))
        if (const auto place = alignment->stationOffsetOf(point)) places.push_back({place->station, point.z});
    for (const CxGePoint3dArray& piece : shown->clip(places))
        out.polyline(piece);
}

namespace {

class RvcDbDispRepProfileView : public RvcDbDispRepOf<RvcDbProfileView> {
protected:
    void drawPrepared(TesDispRepTData& data, RvcDbProfileView& view) override {
        view.drawPaper(*data.stream);
        drawFeatureLinesInView(*data.stream, view, ViewKind::profile);
    }
};

/// Draws a profile, which is seen in the profile views of its alignment only.
class RvcDbDispRepProfile : public RvcDbDispRepOf<RvcDbVAlignment> {
protected:
    void drawPrepared(TesDispRepTData& data, RvcDbVAlignment& profile) override {
        TesStreamCxGi& out = *data.stream;
        const auto style = open<RvcDbStyle>(profile.styleId(), Access::read);
        const DisplayStyle* look = style ? shownComponent(out, *style, 0, StyleView::profile) : nullptr;
        if (!look) return;
        const TraitsScope scope = out.pushDisplayStyle(*look);
        for (const CxDbObjectId id : RvcDbProfileView::ofAlignment(profile.alignmentId())) {
            const auto view = open<RvcDbProfileView>(id, Access::read);
            const auto frame = view && out.isLayerVisible(*view) ? view->frame() : std::nullopt;
            if (!frame) continue;
            for (const CxGePoint3dArray& piece : frame->clip(lineOf(profile.curve())))
                out.polyline(piece);
        }
    }
};

[[maybe_unused]] const bool registered = [] {
    registerClass({"RvcDbProfileView", "RvcDbEntity", "RVC_PROFILE_VIEW", 25, 0, make<RvcDbProfileView>});
    registerClass(
        {"RvcDbProfileViewStyle", "RvcDbGraphViewStyle", "RVC_PROFILE_VIEW_STYLE", 25, 0, make<RvcDbProfileViewStyle>});
    registerClass(
        {"RvcDbDispRepProfileView", "RvcDbDispRep", "RVC_DISP_REP_PROFILE_VIEW", 25, 0, make<RvcDbDispRepProfileView>});
    registerClass({"RvcDbDispRepProfile", "RvcDbDispRep", "RVC_DISP_REP_PROFILE", 25, 0, make<RvcDbDispRepProfile>});
    return true;
}();

} // namespace
