/*
 * Draws a corridor as a section view in space shows it. prepare finds the section of the view;
 * without one, the drawing methods leave the work to the base class. Otherwise either a fresh cut
 * through the corridor or the assembly that the editor watches is drawn, followed by slope
 * patterns, feature line markers and the registered hooks. Both ways first look for the middle of
 * the view and then pass each result, with its place, to one StandingSection. That one draws
 * shapes, points and links at once but gathers the labels, which are drawn when all results are
 * known.
 */
#include "roadway/sectioneditor/corridor_section_drawing.h"

#include "platform/styles/marker_style.h"
#include "roadway/common/draw_hooks.h"
#include "roadway/corridor/display/section_label_drawing.h"
#include "roadway/corridor/model/accessors.h"
#include "roadway/corridor/model/offset_baseline.h"
#include "roadway/corridor/model/section_walk.h"
#include "roadway/roadwaystate/state_data_reader.h"
#include "roadway/sectioncorridor/section_cutter.h"
#include "roadway/sectioneditor/editor_data.h"
#include "roadway/sectioneditor/watched_assembly.h"
#include "roadway/styles/code_set_style.h"
#include "roadway/styles/element_drawing.h"

#include <algorithm>

namespace {

using Data = RvcDispRepTDataCorridorSection;

/// The place of a cross-section, and what it is a section of.
struct Place {
    // The region is noIndex for an assembly that is shown where no region applies it.
    uint32_t baseline = 0, region = 0;
    double station = 0;
    AlignmentFrame frame;   // from which its offsets count
    bool isOfSolid = false; // its elements are not those that the subassemblies drew: they have no numbers there
};

/// Draws results whose points have their places in the drawing.
class StandingSection : public ElementDrawing {
public:
    StandingSection(const Data& data, const AlignmentFrame& middle)
        : ElementDrawing(*data.stream, data.codeStyles, data.view),
          data_(data),
          labels_(data, middle) {}

    void draw(const Place& place, const RvcRoadwayStateData& result) {
        // The overrides below read the place and the subassembly from members, so both must be set
        // before anything of a section is drawn.
        place_ = place;
        for (const auto& [subassembly, section] : result.records()) {
            subassembly_ = subassembly.id();
            drawShapes(section);
            drawPoints(section);
            drawLinks(section);
            // The links of each section are reported as obstacles, so that labels, which may come
            // from another section, can keep clear of them.
            for (uint32_t link = 0; link < section.linkCount(); ++link)
                labels_.keepClearOf(section.linkPointLocations(link));
        }
    }
    // To be called once, after the last result is drawn: only then are all labels and all links
    // known.
    void drawLabels() { labels_.draw(); }

protected:
    bool isCodeOn(ElementKind kind, std::string_view code) const override {
        return data_.corridor->isCodeOn(kind, code);
    }
    int64_t addMarker(ElementKind kind, uint32_t index) override {
        // Sections of solids get no marker, because there is no element of a subassembly that it
        // could lead to.
        return place_.isOfSolid ? 0 : data_.addMarker({element(kind, index)});
    }
    CxGePoint3d locationOf(const RvcSubassemblyPointData& point) const override { return point.position(); }
    CxGeVector3d normal() const override { return place_.frame.direction; }

    bool hasLabels() const override { return true; }
    void drawLabel(ElementLabel label, CxDbObjectId style) override {
        labels_.add(element(label.kind, label.index), label, style, place_.frame);
    }
    // Counts from the place of the baseline that the result belongs to, which need not be the
    // middle of the view.
    double offsetOf(const CxGePoint3d& place) const override { return place_.frame.offsetOf(place); }

private:
    CorridorMarker::Element element(ElementKind kind, uint32_t index) const {
        // Labels of solids still pass through here, and must not carry a number that would point
        // at some other element.
        if (place_.isOfSolid) index = noIndex;
        return {kind, place_.baseline, place_.region, place_.station, subassembly_, index};
    }

    const Data& data_;
    StandingLabels labels_;
    Place place_;
    CxDbObjectId subassembly_;
};

/// An alignment that the view runs across, and the place on it.
struct Crossing {
    CxDbObjectId alignment;
    double station = 0;
    AlignmentFrame frame;
};

/// Where the view meets an alignment. Its sample line may belong to another one, which has other stations.
std::optional<Crossing> crossingWith(CxDbObjectId id, const SectionContext& section) {
    const auto own = open<RvcDbAlignment>(section.alignment, Access::read),
               met = open<RvcDbAlignment>(id, Access::read);
    if (!own || !met) return {};
    // The station of the sample line holds only along its own alignment. At 250 on that one the
    // view may meet another alignment at 80, so the station is converted unless both are the same.
    // There is no crossing if the conversion or the frame at the result fails.
    const auto station =
        id == section.alignment ? std::optional(section.station) : own->stationOn(*met, section.station);
    const auto frame = station ? met->frameAt(*station) : std::nullopt;
    return frame ? std::optional(Crossing{id, *station, *frame}) : std::nullopt;
}

/// Draws a circle at the level of the profile, where there is no road.
void drawGradePoint(TesStreamCxGi& out, const Crossing& place, CxDbObjectId profileId) {
    const auto profile = open<RvcDbVAlignment>(profileId, Access::read);
    const auto elevation = profile ? profile->elevationAt(place.station) : std::nullopt;
    // Without a profile, or where it has no elevation at the station, there is no level to show.
    if (!elevation) return;
    const TraitsScope ofCircle(out);
    out.traits.trueColor = CxCmColor::index(1);
    out.traits.lineweight = 35;
    // The direction of the alignment is the normal of the circle, so it stands upright and faces a
    // view that looks along the road.
    out.circle({place.frame.point.x, place.frame.point.y, *elevation}, 1, place.frame.direction);
}

/// The middle of the view: on the offset baseline that it shows, else on the alignment of its sample line.
std::optional<Crossing> crossingOf(const SectionContext& section) {
    const auto main = open<RvcDbAlignment>(section.alignment, Access::read);
    const auto frame = main ? main->frameAt(section.station) : std::nullopt;
    if (!frame) return {};
    // An offset alignment that cannot be opened falls back to the main one. One that opens but is
    // not met by the view does not: the result is then none, and nothing is drawn around a wrong
    // middle.
    const bool isOnOffset = !section.offsetName.empty() && open<RvcDbAlignment>(section.offsetAlignment, Access::read);
    return isOnOffset ? crossingWith(section.offsetAlignment, section)
                      : std::optional(Crossing{section.alignment, section.station, *frame});
}

/// The point where the view meets the alignment of a baseline, from which offsets count; else the middle of the view.
CxGePoint3d originOf(const RvcDbCorridor& corridor, uint32_t baseline, const AlignmentFrame& middle) {
    const auto alignment =
        open<RvcDbAlignment>(corridor.baselineAlignmentId(baseline).value_or(CxDbObjectId()), Access::read);
    // Searches along the line of the view, to the side of its middle.
    const auto hit = alignment ? alignment->hit(middle.point, middle.right(), true) : std::nullopt;
    // Only the place in plan comes from the alignment; the height stays that of the middle.
    return hit ? CxGePoint3d{hit->point.x, hit->point.y, middle.point.z} : middle.point;
}

void drawCut(const Data& data) {
    const SectionContext& section = *data.section;
    const RvcDbCorridor& corridor = *data.corridor;
    const auto crossing = crossingOf(section);
    if (!crossing) return;
    const uint32_t b = section.baselineIndex;
    // The baseline may run along another alignment than the sample line, so whether a region lies
    // here has to be asked with its own station.
    const auto onBaseline = crossingWith(corridor.baselineAlignmentId(b).value_or(CxDbObjectId()), section);
    if (onBaseline && !corridor.regionIndexAtStation(b, onBaseline->station)) {
        // Beyond the regions a path has the profile that it has in the last one
        const uint32_t regions = corridor.regionCount(b).value_or(0);
        // Of three regions, the one with index 2 is asked; without any regions the index is 0.
        const auto ofOffset = corridor.getOffsetBaselineProfileId(b, regions > 0 ? regions - 1 : 0, section.offsetName);
        // The circle of an offset baseline stands at the middle of the view, that of the main
        // baseline where the view meets its alignment. The main profile is also taken when the
        // offset has none.
        if (!section.offsetName.empty() && ofOffset && !ofOffset->isNull())
            drawGradePoint(*data.stream, *crossing, *ofOffset);
        else
            drawGradePoint(*data.stream, *onBaseline, corridor.baselineProfileId(b).value_or(CxDbObjectId()));
    }

    constexpr double reach = 2000; // in feet, too, no road is as wide
    // The cut runs straight across the alignment, as far to the left as to the right. As it starts
    // at offset -2000, a point 2010 along it has the offset 10, and the crossing itself has 0.
    RvcCorridorSectionCutter cutter(
        corridor, {.vertices = {crossing->frame.pointAt(-reach).inPlan(), crossing->frame.pointAt(reach).inPlan()},
                   .startOffset = -reach,
                   .alignmentId = crossing->alignment,
                   .takesNearest = true});
    cutter.run();
    // One drawing serves all results, so that the labels of different baselines and solids can
    // avoid each other.
    StandingSection drawing(data, crossing->frame);
    for (RvcSectionCutResult& cut : cutter.results()) {
        const uint32_t baseline = cut.key.baselineIndex;
        const bool isOfSolid = cut.source == RvcSectionCutResult::solid;
        if (isOfSolid)
            if (const auto met = crossingWith(*corridor.baselineAlignmentId(baseline), section))
                cut.station = met->station;
        // Has to come before drawing, because StandingSection takes the position of a point as its
        // final place in the drawing.
        RvcDbCorridor::placeAssemblyPointsAtStation(crossing->alignment, crossing->station, {&cut.data, 1});
        // The direction is that of the view for all results, while the origin is found for each
        // baseline, so that labelled offsets count from its own alignment.
        drawing.draw({baseline,
                      cut.key.regionIndex,
                      cut.station,
                      {originOf(corridor, baseline, crossing->frame), crossing->frame.direction},
                      isOfSolid},
                     cut.data);
    }
    drawing.drawLabels();
}

/// Places the result of an assembly that no region applies on a baseline.
RvcRoadwayStateDataReader placedBesideRegions(const RvcRoadwayStateData& result, const CorridorBaseline& baseline) {
    RvcRoadwayStateDataReader reader(result);
    // No region supplies targets here, so the alignment and the profile of the baseline are the
    // only path to place the result on.
    reader.place({{"", baseline.alignmentId, baseline.profileId}}, false);
    return reader;
}

void drawWatchedAssembly(const Data& data, CxDbObjectId assembly) {
    const RvcDbCorridor& corridor = *data.corridor;
    const auto middle = crossingOf(*data.section);
    if (!middle) return;
    StandingSection drawing(data, middle->frame);
    // All baselines that the view crosses are drawn, not just the one being edited.
    for (uint32_t b = 0; b < corridor.baselineCount(); ++b) {
        const CorridorBaseline& baseline = corridor.imp().baselines[b];
        const auto crossing = crossingWith(baseline.alignmentId, *data.section);
        if (!crossing) continue;
        const double station = crossing->station;
        const AlignmentFrame seen{originOf(corridor, b, middle->frame), middle->frame.direction};
        const auto draw = [&](uint32_t region, const RvcRoadwayStateDataReader& placed) {
            // Works on a copy in which the sections are exchanged for their placed geometry, since
            // drawing does not transform points. A subassembly without placed geometry keeps its
            // data as it is.
            RvcRoadwayStateData sections = placed.stateData();
            for (const CxDbObjectId id : placed.subassemblyDataListOf())
                if (const RvcSubassemblyData* section = placed.placedGeometry(id))
                    sections.setSubassemblyData(id, *section);
            drawing.draw({b, region, station, seen}, sections);
        };
        // Two separate questions: a region can cover the station although the assembly yields no
        // result there. Being covered suppresses the circle, being drawn suppresses the attempt
        // without a region.
        bool isCovered = false, isDrawn = false;
        for (uint32_t r = 0; r < baseline.regions.size(); ++r) {
            const auto& results = baseline.regions[r].stationData();
            // Regions with results from 100 to 200 and from 200 to 300 both count as covering 200.
            // The test for no results must come first, as the others read the first and the last
            // one.
            if (results.empty() || station < results.begin()->first - corridorTolerance ||
                station > results.rbegin()->first + corridorTolerance)
                continue;
            isCovered = true;
            if (auto result = evaluateStateDataAtStation(corridor, b, r, station, assembly)) {
                isDrawn = true;
                draw(r, *corridor.makeStateDataReader(b, {r, std::move(*result), station}));
            }
        }
        // Shows the watched assembly even beyond the regions, but only on the edited baseline; it
        // would otherwise appear along baselines that nobody asked about.
        if (!isDrawn && b == data.section->baselineIndex)
            if (const auto result = evaluateStateDataAtStation(corridor, b, noIndex, station, assembly))
                draw(noIndex, placedBesideRegions(*result, baseline));
        // Also drawn beside an assembly that was just shown without a region.
        if (!isCovered) drawGradePoint(*data.stream, *crossing, baseline.profileId);
    }
    drawing.drawLabels();
}

// ---- Feature lines

/// The station on the alignment along which the lines run; none when they do not pass the station of the baseline.
std::optional<double> stationAlong(const CorridorBaseline& baseline, const FeatureLineOwner& owner, double station) {
    // Lines of the main baseline have the same stations as the baseline.
    if (owner.isMain || owner.alignmentId.isNull()) return station;
    for (const CorridorRegion& region : baseline.regions)
        for (const OffsetBaseline& offset : region.offsetBaselines) {
            if (offset.offsetAlignmentId != owner.alignmentId) continue;
            // The pairs translate a station of the baseline into one along the offset: with the
            // pair 100 and 98.5, station 100 gives 98.5. Nothing is interpolated, so a station
            // between two pairs gives none. The search then goes on in the other regions, which
            // may have the same alignment.
            for (const auto& [onBaseline, onOffset] : offset.stationValues)
                if (std::abs(onBaseline - station) <= corridorTolerance) return onOffset;
        }
    return {};
}

void drawFeatureLineMarkers(const Data& data) {
    const SectionContext& section = *data.section;
    const RvcImpCorridor& corridor = data.corridor->imp();
    const CorridorBaseline* baseline = corridor.baselineAt(section.baselineIndex);
    const auto crossing = baseline ? crossingWith(baseline->alignmentId, section) : std::nullopt;
    if (!crossing) return;
    TesStreamCxGi& out = *data.stream;
    const double scale = data.corridor->drawingScale(out);
    for (const auto& set : baseline->featureLines) {
        // Lines that run along an offset store the stations of that offset, so the station of the
        // view is translated once for each set.
        const auto station = stationAlong(*baseline, set.owner, crossing->station);
        if (!station) continue;
        for (const auto& [code, lines] : set.linesByCode) {
            const auto style = shownStyleOf(corridor.featureLineCodes, code);
            const DisplayStyle* look = style ? shownComponent(out, *style, 1, StyleView::section) : nullptr;
            const auto marker = open<RvcDbMarkerStyle>(look ? look->markerStyle : CxDbObjectId(), Access::read);
            // Must stand before the look is dereferenced: a code without a shown component has
            // none.
            if (!marker) continue;
            const TraitsScope ofCode = out.pushDisplayStyle(*look);
            for (const RvcCorridorFeatureLine& line : lines) {
                // Only a point stored at this very station gets a marker; between two points of a
                // line nothing is drawn.
                const auto point = std::ranges::find_if(line.points, [&](const RvcCorridorFeatureLine::Point& each) {
                    return std::abs(each.station - *station) <= corridorTolerance;
                });
                if (point != line.points.end())
                    marker->drawMarker(out, point->location, marker->markerSize() * scale, StyleView::section,
                                       &crossing->frame.direction);
            }
        }
    }
}

} // namespace

int RvcDbViewCorridorSection::prepare(RvcDispRepTDataCorridor& base, RvcDbCorridor& corridor) {
    // The base class goes first, because the code styles that it may set are replaced below.
    const int status = RvcDbViewCorridor::prepare(base, corridor);
    auto& data = static_cast<Data&>(base);
    data.section = sectionContext(data.stream->viewObject());
    // A view of another corridor's section counts as no section, so this corridor is then drawn as
    // a whole.
    if (data.section && data.section->corridor != corridor.objectId()) data.section.reset();
    if (!data.section) return status;
    // If the style of the view cannot be opened, the code styles stay as the base class left them.
    if (const auto codeSet = open<RvcDbRoadwayStyleSet>(data.section->codeSetStyle, Access::read))
        data.codeStyles = codeSet->styles();
    return status;
}

void RvcDbViewCorridorSection::drawPieces(RvcDispRepTDataCorridor& base) {
    const auto& data = static_cast<Data&>(base);
    if (!data.section) return RvcDbViewCorridor::drawPieces(base);
    const auto editor = open<RvcCSVEditorData>(RvcCSVEditorData::find(data.corridor->database()), Access::read);
    const CxDbObjectId watched = editor ? editor->state().watchedObjectId : CxDbObjectId();
    // The watched assembly may have been erased since it was chosen; the view then returns to the
    // regular cut.
    if (watched.isAlive())
        drawWatchedAssembly(data, watched);
    else
        drawCut(data);
    drawSlopePatterns(data);
}

void RvcDbViewCorridorSection::drawPrepared(RvcDispRepTDataCorridor& base, RvcDbCorridor& corridor) {
    const auto& data = static_cast<Data&>(base);
    if (!data.section) return RvcDbViewCorridor::drawPrepared(base, corridor);
    // Markers and hooks are added only here, so a caller of drawPieces alone gets the sections and
    // slope patterns without them.
    drawPieces(base);
    drawFeatureLineMarkers(data);
    corridorDrawHooks().call(corridor, *data.stream);
}
