/*
 * Draws a line across the road in plan, and one in each suitable profile view, at the station
 * where the section editor stands. At each draw placeOf turns the state in the editor data into an
 * alignment and a station on it, from which both kinds of line are built. Before that, prepare
 * decides whether to draw at all and settles width and colours. The slider names the objects it
 * depends on as its references, and a change that reaches onRelated has it drawn again.
 */
#include "roadway/sectioneditor/station_slider.h"

#include "platform/alignments/alignment.h"
#include "platform/alignments/line_beside.h"
#include "platform/host/db/database.h"
#include "platform/host/db/tables.h"
#include "platform/profiles/profile_view.h"
#include "platform/settings/settings.h"
#include "platform/styles/viewport_editor.h"
#include "roadway/corridor/model/baseline.h"
#include "roadway/corridor/model/corridor.h"
#include "roadway/corridor/model/section_view_settings.h"
#include "roadway/sectioncorridor/section_ranges.h"
#include "roadway/sectioneditor/editor_data.h"

#include <algorithm>

namespace {

/// The alignment that the editor walks along, and its station on that.
struct Place {
    CxDbObjectId alignment;
    double station = 0;
    CxDbObjectId layer; // of the main baseline: it hides the line in plan also beside that
};

// Empty as soon as one link is missing: the data, an edited corridor, the main alignment or,
// beside it, a counterpart of the current station. Callers then have nothing to draw.
std::optional<Place> placeOf(const RvcDbCSVStationSlider& slider) {
    const auto data = open<RvcCSVEditorData>(slider.editorDataId(), Access::read);
    if (!data || data->editedObjectId().isNull()) return {};
    const RvcCSVEditorState& state = data->state();
    const auto main = open<RvcDbAlignment>(state.baselineAlignmentId, Access::read);
    if (!main) return {};
    if (state.offsetAlignmentId.isNull()) return Place{main->objectId(), state.currentStation, main->layerId()};
    const auto corridor = open<RvcDbCorridor>(data->editedObjectId(), Access::read);
    const CorridorBaseline* baseline = corridor ? corridor->imp().baselineAt(state.baselineIndex) : nullptr;
    const auto offset = open<RvcDbAlignment>(state.offsetAlignmentId, Access::read);
    const auto beside = baseline && offset ? baseline->lineBeside(*offset) : nullptr;
    // The state counts its station along the main baseline. An offset alignment has stations of
    // its own, so the value is converted before it is used with that alignment.
    const auto station = beside ? beside->at(state.currentStation) : std::nullopt;
    return station ? std::optional(Place{offset->objectId(), *station, main->layerId()}) : std::nullopt;
}

} // namespace

CxDbObjectId RvcDbCSVStationSlider::findOrCreate(CxDbDatabase& drawing, CxDbObjectId editorData) {
    // A slider that is present is returned before editorData is looked at, so it keeps the data it
    // was made with. openSectionEditor gets a new one because it has closed the editor first.
    if (const auto present = objectsOf<RvcDbCSVStationSlider>(&drawing); !present.empty()) return present.front();
    if (editorData.isNull()) return {};
    auto slider = std::make_unique<RvcDbCSVStationSlider>(editorData);
    slider->setDatabaseDefaults(&drawing);
    const auto added = drawing.add(std::move(slider), drawing.modelSpace());
    return added ? added->objectId() : CxDbObjectId();
}

CxDbObjectId RvcDbCSVStationSlider::editorDataId() const {
    assertReadEnabled();
    return imp().editorDataId;
}

std::map<CxDbObjectId, RvcDbCSVStationSlider::Segment> RvcDbCSVStationSlider::getProfileViewSegments() const {
    std::map<CxDbObjectId, Segment> segments;
    const auto place = placeOf(*this);
    if (!place) return segments;
    // These are the views of the alignment the editor walks along: with an offset alignment in the
    // state, those of the offset alignment and not of the main one.
    for (const CxDbObjectId id : RvcDbProfileView::ofAlignment(place->alignment)) {
        const auto view = open<RvcDbProfileView>(id, Access::read);
        if (!view || !view->isVisible() || !isLayerShown(view->layerId())) continue;
        const auto range = view->elevationRangeAt(place->station);
        const auto low = range ? view->toDrawing(place->station, range->first) : std::nullopt;
        const auto high = range ? view->toDrawing(place->station, range->second) : std::nullopt;
        // Both ends stand at the same station, and the inside flag of the lower one decides for
        // the pair. A view without an elevation range here has neither end and is left out.
        if (low && high && low->inside) segments[id] = {high->point, low->point};
    }
    return segments;
}

Crvx::ErrorStatus RvcDbCSVStationSlider::subErase(bool erasing) {
    const auto data = open<RvcCSVEditorData>(editorDataId(), Access::read);
    // Data that cannot be opened, or that names no corridor, does not hold the slider back.
    const bool isInUse = data && !data->editedObjectId().isNull();
    return isInUse ? Crvx::eEraseRefused : RvcDbBridgeImpl::subErase(erasing);
}

void RvcDbCSVStationSlider::onRelated(const RelatedChange& change) {
    RvcDbBridgeImpl::onRelated(change);
    if (change.source.objectId() == editorDataId()) changed(); // it may stand on another alignment now
    // An alignment that is drawn anew would lie over the line
    if (change.source.isA()->derivesFrom(desc<RvcDbAlignment>()) && hasChange(change.what, Change::drawnAnew))
        if (const auto space = open<CxDbBlockTableRecord>(ownerId(), Access::write)) space->moveToTop({objectId()});
    // Done for whatever has changed: station, width and colours are looked up while drawing, so a
    // new draw is all it takes to show their new values.
    recordGraphicsModified();
}

void RvcImpCSVStationSlider::collectReferences(ReferenceCollector& references) const {
    RvcImpEnt::collectReferences(references);
    references.add(editorDataId);
    references.add(commandSettings(database(), sectionViewSettings, false)); // they say how it looks
    const auto data = open<RvcCSVEditorData>(editorDataId, Access::read);
    if (!data) return;
    // This and the two alignments come from the current state of the data, so the list is a
    // different one once the editor has moved to another alignment.
    references.add(data->editedObjectId()); // the line is as wide as the road
    references.add(data->state().baselineAlignmentId);
    references.add(data->state().offsetAlignmentId);
}

void RvcImpCSVStationSlider::fields(FieldList& file) {
    RvcImpEnt::fields(file);
    // A soft pointer does not own its target, so the data can be erased while the slider still
    // names it, as happens when the editor closes.
    file.softPointer(editorDataId);
}

// ---- Drawing

std::optional<SectionExtents> getCorridorSectionExtentsAtStation(CxDbObjectId id, uint32_t baseline,
                                                                 CxDbObjectId offsetAlignment, double station) {
    const auto corridor = open<RvcDbCorridor>(id, Access::read);
    if (!corridor) return {};
    const SectionRanges ranges = getSectionRangesForAlignment(*corridor, baseline, offsetAlignment, station, true);
    if (!ranges.empty()) {
        // When there are several ranges, the first one alone gives the extents.
        const RvcCorridorSectionRange& range = ranges.begin()->second;
        return SectionExtents{range.left, range.right, range.top - range.bottom};
    }
    // The corridor has no section at this station, so the width from the settings is split evenly:
    // 40 gives -20 to 20, with height 0. If the settings hold no width the result is empty, and
    // prepare falls back on its own ends.
    const RvcAttribute width = settingAttribute(id.database(), sectionViewSettings, attr::widthWithoutRegion);
    if (!width.hasValue()) return {};
    const double half = width.asDouble().value_or(0) / 2;
    return SectionExtents{-half, half, 0};
}

int RvcDbDispRepCSVStationSlider::prepare(RvcDispRepTDataCSVStationSlider& data, RvcDbCSVStationSlider& slider) {
    CxDbDatabase* drawing = slider.database();
    const auto editor = open<RvcCSVEditorData>(slider.editorDataId(), Access::read);
    if (!editor || editor->editedObjectId().isNull()) return notShown;
    if (!setting(drawing, sectionViewSettings, attr::showsSlider, true)) return notShown;
    const RvcCSVEditorState& state = editor->state();
    const auto extents = getCorridorSectionExtentsAtStation(editor->editedObjectId(), state.baselineIndex,
                                                            state.offsetAlignmentId, state.currentStation);
    constexpr double beyondTheRoad = 1.5;
    // Offsets are negative on the left, so scaling pushes each end outwards from the alignment: a
    // section from -12 to 8 gives a line from -18 to 12. Without extents the initial -200 and 200
    // become -300 and 300.
    data.left = beyondTheRoad * (extents ? extents->left : data.left);
    data.right = beyondTheRoad * (extents ? extents->right : data.right);
    // The colours already in the data serve as the fallback when the settings name none.
    data.planColour = setting(drawing, sectionViewSettings, attr::sliderColour, data.planColour);
    data.profileColour = setting(drawing, sectionViewSettings, attr::profileSliderColour, data.profileColour);
    return ready;
}

void RvcDbDispRepCSVStationSlider::drawPrepared(RvcDispRepTDataCSVStationSlider& data, RvcDbCSVStationSlider& slider) {
    constexpr int32_t lineweight = 35;
    TesStreamCxGi& out = *data.stream;
    const TraitsScope traits(out);
    out.traits.lineweight = lineweight;

    const auto place = placeOf(slider);
    // Without a place a null id is opened, so the one test below covers both a missing place and
    // an alignment that cannot be read.
    const auto alignment = open<RvcDbAlignment>(place ? place->alignment : CxDbObjectId(), Access::read);
    if (!alignment) return;
    // This layer governs the plan line alone. The lines in profile views depend on the layers of
    // those views, which getProfileViewSegments has tested.
    if (isLayerShown(place->layer)) {
        const auto left = alignment->pointAt(place->station, data.left);
        const auto right = alignment->pointAt(place->station, data.right);
        out.traits.trueColor = data.planColour;
        // Either end may be missing, and then the plan line is dropped as a whole while the
        // profile lines are still drawn.
        if (left && right) out.line(*left, *right);
    }
    out.traits.trueColor = data.profileColour;
    for (const auto& [view, segment] : slider.getProfileViewSegments())
        out.line({segment.first.x, segment.first.y, 0}, {segment.second.x, segment.second.y, 0});
}
