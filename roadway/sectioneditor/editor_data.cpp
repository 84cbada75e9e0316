/*
 * Keeps what the section editor of a corridor shows and where its user stands. There are two
 * states: the chosen one, as last set, and the shown one, which followSources derives from it
 * again when the corridor may have changed. Moves to a station or baseline work on a copy of the
 * shown state, let followCorridor complete it and hand it to setState, which makes it both chosen
 * and shown. Each replacement is compared with the state before, and the differences are queued as
 * changes for those who depend on this object. Station lists are kept ascending, as all lookups
 * are binary searches with one common tolerance.
 */
#include "roadway/sectioneditor/editor_data.h"

#include "platform/attributes/attribute_ids.h"
#include "platform/entities/entity.h"
#include "platform/geometry/fuzzy.h"
#include "platform/services/application_parts.h"
#include "platform/services/user_interface.h"
#include "platform/settings/settings.h"
#include "platform/surfaces/surface_entity.h"
#include "roadway/common/edited_corridor.h"
#include "roadway/corridor/model/corridor.h"
#include "roadway/corridor/model/intersection_hooks.h"
#include "roadway/corridor/model/section_view_settings.h"
#include "roadway/sectioneditor/attribute_ids.h"
#include "roadway/sectioneditor/corridor_queries.h"
#include "roadway/sectioneditor/grid/grid.h"
#include "roadway/sectioneditor/session.h"
#include "roadway/styles/attribute_ids.h"

#include <algorithm>
#include <ranges>

using State = RvcCSVEditorState;
using Stations = std::vector<double>;
using Station = std::optional<double>;

namespace {

double tolerance() { return CxGeContext::gTol.equalPoint; }

// In {10, 20, 30}, station 20 gives 30 here, and so does one that differs from 20 by less than the
// tolerance.
Stations::const_iterator firstAfter(const Stations& stations, double station) {
    return std::ranges::partition_point(
        stations, [&](double each) { return !RvcGeUtils::fuzzyGreaterThan(each, station, tolerance()); });
}
// In {10, 20, 30}, station 20 gives 20 itself. The two functions differ only for a station that
// the list holds.
Stations::const_iterator firstNotBefore(const Stations& stations, double station) {
    return std::ranges::partition_point(
        stations, [&](double each) { return RvcGeUtils::fuzzyLessThan(each, station, tolerance()); });
}
/// The start of the first region that lies beyond the station; none also when no station stands at the region's end.
template <class Regions, class Comparison>
Station regionStart(Regions&& regions, double station, Comparison isBeyond, const Stations& ends) {
    // Takes the first match in the order given, which is the nearest only if the regions are
    // passed in the direction of travel.
    const auto found = std::ranges::find_if(
        regions, [&](const StationSpan& region) { return isBeyond(region.start, station, tolerance()); });
    return found != regions.end() && holdsStation(ends, found->end) ? Station(found->start) : Station();
}

/// Whether the offset baseline that is shown, if there is one, runs beside the station.
bool reachesStation(const RvcDbCorridor& corridor, const State& state, double station) {
    // The main baseline is taken to reach everywhere, even where no region lies.
    if (state.offsetBaselineName.empty()) return true;
    const auto region = corridor.regionIndexAtStation(state.baselineIndex, station);
    const auto span = region ? corridor.imp().offsetBaselineSpan(state.baselineIndex, *region, state.offsetBaselineName)
                             : std::nullopt;
    return span && span->covers(station, tolerance());
}

// The index of the first region that covers the station, so at a shared boundary that of the
// earlier one. Where none does, it is the number of regions, so all stations outside count as one
// and the same region.
uint32_t regionOf(const State& state, double station) {
    const auto covers = [&](const StationSpan& region) { return region.covers(station, tolerance()); };
    return std::ranges::find_if(state.regionRanges, covers) - state.regionRanges.begin();
}

/// The kinds of changes to announce when one state takes the place of another.
uint32_t changesBetween(const State& old, const State& now) {
    uint32_t kinds = 0;
    // Adds the kind if at least one of the members differs; the kinds are bits and can be
    // combined.
    const auto compare = [&](uint32_t kind, auto... members) {
        if (((old.*members != now.*members) || ...)) kinds |= kind;
    };
    compare(EditorChange::baseline, &State::baselineIndex, &State::offsetBaselineName, &State::baselineAlignmentId,
            &State::offsetAlignmentId);
    compare(EditorChange::stations, &State::sectionStations, &State::flaggedStations, &State::rehabStations,
            &State::visitedStations, &State::useFlaggedStations);
    compare(EditorChange::choices, &State::baselineChoices);
    compare(EditorChange::style, &State::styleId);
    compare(EditorChange::linkedObject, &State::linkedObjectId);
    compare(EditorChange::regions, &State::regionRanges);
    compare(EditorChange::watchedObject, &State::watchedObjectId);
    compare(EditorChange::corridorName, &State::corridorName);
    if (old.currentStation != now.currentStation) {
        // Both stations are looked up in the new regions, since indices from two different lists
        // could not be compared. With regions 0 to 100 and 100 to 200, going from 20 to 80 stays
        // in a region, and going from 80 to 150 does not.
        const bool isSameRegion = regionOf(now, old.currentStation) == regionOf(now, now.currentStation);
        kinds |= isSameRegion ? EditorChange::stationInRegion : EditorChange::stationInOtherRegion;
    }
    return kinds;
}

} // namespace

bool holdsStation(const Stations& stations, double station) {
    // Needs an ascending list. The first station not before the given one is the only candidate
    // that has to be compared.
    const auto found = firstNotBefore(stations, station);
    return found != stations.end() && RvcGeUtils::fuzzyEqual(*found, station, tolerance());
}

CxDbObjectId RvcCSVEditorData::create(CxDbObjectId corridor) {
    if (!open<RvcDbCorridor>(corridor, Access::read)) return {};
    const auto root = open<RvcDbTreeNode>(treeRoot(corridor.database(), true), Access::write);
    auto data = std::make_unique<RvcCSVEditorData>(corridor);
    // The fixed name is how find gets the data back from the tree.
    data->setNodeName(sectionEditorName);
    return root ? root->add(std::move(data)) : CxDbObjectId();
}

CxDbObjectId RvcCSVEditorData::find(CxDbDatabase* database) {
    const auto root = open<RvcDbTreeNode>(treeRoot(database, false), Access::read);
    return root ? root->child(sectionEditorName) : CxDbObjectId();
}

const State& RvcCSVEditorData::state() const {
    assertReadEnabled();
    return state_;
}

void RvcCSVEditorData::setState(State state) {
    // Returns before write access is needed, so setting the same state again neither touches the
    // object nor announces anything.
    if (state == this->state()) return;
    assertWriteEnabled();
    // Kept apart from what is shown, because show alone is used when only the corridor has
    // changed.
    chosen_ = state;
    show(std::move(state));
}

void RvcCSVEditorData::show(State state) {
    // Must run before the assignment, as it compares with the state that is about to be replaced.
    announce(changesBetween(state_, state));
    state_ = std::move(state);
}

void RvcCSVEditorData::announce(uint32_t kinds) {
    // Splits the bits into single changes: kinds 5 gives one change for 1 and one for 4. A change
    // that is already waiting is not added again, so several moves before the queue is taken leave
    // one entry for each kind.
    for (uint32_t kind = 1; kind <= kinds; kind <<= 1)
        if (const CxDbChangeInformation change{Change::settings, kind};
            (kinds & kind) && !std::ranges::count(changes_, change))
            changes_.push_back(change);
}

const RvcParameterTable& RvcCSVEditorData::parameters() const {
    assertReadEnabled();
    return parameters_;
}

void RvcCSVEditorData::setParameters(RvcParameterTable parameters) {
    assertWriteEnabled();
    announce(EditorChange::parameters);
    parameters_ = std::move(parameters);
}

void RvcCSVEditorData::reset() {
    RvcViewportEditorData::reset();
    // Goes through setState, so the return to an empty state is announced like any other change.
    setState({});
}

// ---- Following the corridor

bool RvcCSVEditorData::waitsForResults(const RvcDbCorridor& corridor) const {
    // The rebuild lays out waiting regions of junctions, which undo has to know: outside of commands they go on
    // waiting.
    const bool canBeBuilt = CommandScope::isRunning() || !intersectionHooks().hasWaitingRegions(corridor.objectId());
    // Waiting makes sense only if a rebuild can run now, is needed and has not been given up. With
    // automatic rebuilding switched off, the setting for section views can still ask for it.
    return canBeBuilt && corridor.isOutOfDate() && !corridor.isLeftAsBuilt() && // another rebuild would fail, too
           (corridor.isAutoRebuildEnabled() || setting(database(), sectionViewSettings, attr::rebuildsOnEdit, true));
}

void RvcCSVEditorData::followSources() {
    const auto corridor = open<RvcDbCorridor>(editedObjectId(), Access::read);
    if (!corridor) return;
    // Results about to be replaced are not worth following. If the corridor does not accept the
    // mark, no rebuild will come, and the editor follows what is there.
    if (waitsForResults(*corridor)) {
        corridor->markForRebuild();
        if (corridor->isMarkedForRebuild()) return; // until the end of the command
    }
    // Starts from the chosen state rather than the shown one. An offset baseline that vanishes in
    // one rebuild and returns in the next is therefore shown again, provided that the user has not
    // moved on in between.
    State followed = followCorridor(*corridor, chosen_);
    const WriteAccess access(*this);
    if (followed == state_ || !access) return;
    assertWriteEnabled();
    // Not setState, which would overwrite the choice with what happens to be available now.
    show(std::move(followed));
}

void RvcCSVEditorData::collectReferences(ReferenceCollector& references) const {
    references.add(editedObjectId());
    references.add(state().watchedObjectId);
    references.add(state().baselineAlignmentId); // where there are no regions its stations come from the lines
    references.add(state().baselineProfileId);
}

void TesObjRelGraphNotificationProtocolRvcCSVEditorData::notify(CxDbObject* target, const RelatedChange& change) {
    // Only the erasure of the edited corridor is acted on here, not that of a baseline's alignment
    // or of the watched object, which are dependencies as well.
    const bool isGone = change.kind == RelatedChange::Kind::erased &&
                        change.source.objectId() == static_cast<RvcCSVEditorData*>(target)->editedObjectId();
    // While ids are in flux, a match with the edited corridor says nothing reliable, so the editor
    // is not closed.
    if (isGone && !target->isCxDbObjectIdsInFlux()) closeSectionEditor(*target->database());
}
void TesObjRelGraphNotificationProtocolRvcCSVEditorData::collectDependencies(const CxDbObject* target,
                                                                             ReferenceCollector& references) {
    static_cast<const RvcCSVEditorData*>(target)->collectReferences(references);
}
ChangeList TesObjRelGraphNotificationProtocolRvcCSVEditorData::takeChanges(CxDbObject* source) {
    return static_cast<RvcCSVEditorData*>(source)->takeChanges();
}

// Ties the protocol above to the class of the editor data, so that the graph of related objects
// can reach it.
static RvcProtocolExtensionManagerT<TesObjRelGraphNotificationProtocol,
                                    TesObjRelGraphNotificationProtocolRvcCSVEditorData, RvcCSVEditorData>
    protocolManager("RvcRoadway130");

// ---- Moving on

void RvcCSVEditorData::moveToStation(double station) {
    State moved = state();
    if (station == moved.currentStation) return;
    const auto corridor = open<RvcDbCorridor>(editedObjectId(), Access::read);
    // An offset baseline that does not run beside the station is left for the main one. This has
    // to be followed at once, so that the test below looks at the sections of the main baseline.
    if (corridor && !reachesStation(*corridor, moved, station)) {
        moved.offsetBaselineName.clear();
        moved = followCorridor(*corridor, std::move(moved));
    }
    // Set after following, which may have moved the state to the first station of the new list.
    moved.currentStation = station;
    // A place without a section is remembered, so that the user can step back to it. With sections
    // at 0, 10 and 20, going to 12.5 adds it to the visited ones, at the position that keeps them
    // ascending.
    if (!holdsStation(moved.sectionStations, station) && !holdsStation(moved.visitedStations, station))
        moved.visitedStations.insert(firstAfter(moved.visitedStations, station), station);
    // Follows once more, because the offset alignment and the choices of baselines depend on the
    // region at the new station.
    setState(corridor ? followCorridor(*corridor, std::move(moved)) : std::move(moved));
}

void RvcCSVEditorData::setBaseline(uint32_t index, std::string offsetName) {
    State chosen = state();
    const auto corridor = open<RvcDbCorridor>(editedObjectId(), Access::read);
    if (!corridor || index != chosen.baselineIndex) {
        chosen.baselineIndex = index;
        chosen.offsetBaselineName.clear();
        // Without this, followBaseline would search for the former alignment and undo the change
        // of index.
        chosen.baselineAlignmentId = {};
        // Has to happen before the offset name is set: following clears the name when the
        // alignment changes, and the new one would be lost.
        if (corridor) chosen = followCorridor(*corridor, std::move(chosen));
    }
    chosen.offsetBaselineName = std::move(offsetName);
    // Otherwise a name without sections could be taken for a renamed baseline and replaced by the
    // offset that was shown before.
    chosen.offsetAlignmentId = {};
    setState(corridor ? followCorridor(*corridor, std::move(chosen)) : std::move(chosen));
}

Crvx::ErrorStatus RvcCSVEditorData::setCurrentStation(uint32_t baseline, double station) {
    const auto corridor = open<RvcDbCorridor>(editedObjectId(), Access::read);
    if (!corridor) return corridor.status();
    // The baseline goes first, since changing it may move the editor to the first station of the
    // new list. The station then has the last word.
    setBaseline(baseline, {});
    moveToStation(station);
    return Crvx::eOk;
}

bool RvcCSVEditorData::setUseFlaggedStations(bool use) {
    State chosen = state();
    // With no flagged stations there would be nowhere to go, so the mode is refused and the state
    // stays as it is.
    if (use && chosen.flaggedStations.empty()) return false;
    chosen.useFlaggedStations = use;
    setState(std::move(chosen));
    const Stations& stations = getActiveStations();
    // setState does not move the user, so this is done here if the current place is not in the
    // list just chosen. The station is passed as a value, because the move replaces the list that
    // it comes from.
    if (!stations.empty() && !holdsStation(stations, state_.currentStation)) moveToStation(stations.front());
    return true;
}

// ---- Where the user can go

const Stations& RvcCSVEditorData::getActiveStations() const {
    // Refers into the shown state, so the reference must not be kept across a call that replaces
    // it.
    return state().useFlaggedStations ? state_.flaggedStations : state_.sectionStations;
}

Station RvcCSVEditorData::unlessCurrent(Station station) const {
    // The first or last station is no destination for a user who already stands there. The
    // comparison is exact.
    return station == state_.currentStation ? Station() : station;
}

Station RvcCSVEditorData::getFirstStation() const {
    const Stations& stations = getActiveStations();
    return stations.empty() ? Station() : unlessCurrent(stations.front());
}

Station RvcCSVEditorData::getLastStation() const {
    const Stations& stations = getActiveStations();
    return stations.empty() ? Station() : unlessCurrent(stations.back());
}

Stations RvcCSVEditorData::stops() const {
    Stations stops = getActiveStations();
    // Among flagged stations, visited places are no stops.
    if (state_.useFlaggedStations) return stops;
    // Two ascending lists now stand one behind the other, with the returned iterator at the seam;
    // merging needs both to be sorted. {0, 10, 20} and {12.5} become {0, 10, 12.5, 20}.
    const auto sections = stops.insert(stops.end(), state_.visitedStations.begin(), state_.visitedStations.end());
    std::ranges::inplace_merge(stops, sections);
    return stops;
}

Station RvcCSVEditorData::getNextStation() const {
    const Stations all = stops();
    // The current station need not be a stop itself: from 12 between stops at 10 and 20, the next
    // is 20.
    const auto found = firstAfter(all, state_.currentStation);
    return found == all.end() ? Station() : *found;
}

Station RvcCSVEditorData::getPreviousStation() const {
    const Stations all = stops();
    const auto found = firstNotBefore(all, state_.currentStation);
    // Beyond the last stop the iterator is at the end, and the one before it is the last stop. An
    // empty list has its beginning at its end and gives none.
    return found == all.begin() ? Station() : found[-1];
}

double RvcCSVEditorData::getNearestStation(double station) const {
    const Stations& stations = getActiveStations();
    // A station that the list holds within the tolerance comes back as it was given, not as the
    // list has it.
    if (stations.empty() || holdsStation(stations, station)) return station;
    const auto after = firstNotBefore(stations, station);
    if (after == stations.end()) return stations.back();
    if (after == stations.begin()) return *after;
    // Between stations 10 and 20, 16 gives 20, while 15 is equally far from both and gives the
    // earlier one, 10.
    return station - after[-1] <= *after - station ? after[-1] : *after;
}

Station RvcCSVEditorData::getNextRegionStart() const {
    // With regions 0 to 100, 100 to 200 and 200 to 300, station 150 leads to 200, provided that
    // the active stations include 300. If they do not, the result is none; regions further on are
    // not tried.
    return regionStart(state().regionRanges, state_.currentStation, RvcGeUtils::fuzzyGreaterThan, getActiveStations());
}

Station RvcCSVEditorData::getPreviousRegionStart() const {
    // Reversed, so that the first match is the nearest start behind: from 150 it is 100, and from
    // 100 itself it is 0.
    return regionStart(state().regionRanges | std::views::reverse, state_.currentStation, RvcGeUtils::fuzzyLessThan,
                       getActiveStations());
}

// ---- What can be seen

const RvcCSVVisibilityFilter& RvcCSVEditorData::hidden() const {
    assertReadEnabled();
    return hidden_;
}

void RvcCSVEditorData::setHidden(RvcCSVVisibilityFilter hidden) {
    if (hidden == this->hidden()) return;
    assertWriteEnabled();
    announce(EditorChange::visibility);
    hidden_ = std::move(hidden);
}

bool RvcCSVEditorData::isObjectVisible(CxDbObjectId object) const {
    const CxRxClass* objects = object.runtimeClass();
    if (!objects) return true;
    // TIN surfaces are hidden one by one, objects of other classes all together by the name of
    // their class.
    return objects == desc<RvcDbSurfaceTin>() ? !hidden().objectIds.contains(object)
                                              : !hidden().classNames.contains(objects->name());
}

// ---- Attributes

bool RvcCSVEditorData::getAttribute(RvcAttribute& attribute, const RvcAttributeContext& context) const {
    const auto answer = [&](const auto& value) { return attribute.set(value) == Crvx::eOk; };
    switch (attribute.id()) {
    case attr::station: return answer(state().currentStation);
    case attr::editsCorridor: return answer(true);
    case attr::editsMainBaseline: return answer(state().offsetBaselineName.empty());
    case attr::editedBaseline: return answer(state().baselineIndex);
    case attr::editedOffsetBaseline: return answer(state().offsetBaselineName);
    case attr::editedAlignment: return answer(state().baselineAlignmentId);
    case attr::editedOffsetAlignment: return answer(state().offsetAlignmentId);
    case attr::codeSetStyle: return answer(state().styleId);
    case attr::gridStart:
    case attr::gridEnd: {
        // Both corners come from the grid object. Without one, or while it has no corners, the
        // attribute is left unanswered.
        const auto grid = open<RvcDbCSVGrid>(RvcDbCSVGrid::find(database(), false), Access::read);
        const auto corners = grid ? grid->getGridCorners() : std::nullopt;
        return corners && answer(attribute.id() == attr::gridStart ? corners->first : corners->second);
    }
    default: return RvcViewportEditorData::getAttribute(attribute, context);
    }
}

bool RvcCSVEditorData::setAttribute(const RvcAttribute& attribute, const RvcAttributeContext&) {
    // The cases below dereference the value without testing it again.
    if (!attribute.hasValue()) return false;
    State chosen = state();
    switch (attribute.id()) {
    case attr::station: moveToStation(*attribute.get<double>()); return true;
    case attr::editedBaseline: setBaseline(static_cast<uint32_t>(*attribute.get<int32_t>()), {}); return true;
    // Keeps the index, so that only the offset changes and the main baseline is not followed anew
    // first.
    case attr::editedOffsetBaseline: setBaseline(chosen.baselineIndex, *attribute.get<std::string>()); return true;
    case attr::codeSetStyle:
        chosen.styleId = *attribute.get<CxDbObjectId>();
        setState(std::move(chosen));
        return true;
    default: return false;
    }
}

void RvcCSVEditorData::listAttributeIds(std::vector<uint32_t>& ids) const {
    RvcViewportEditorData::listAttributeIds(ids);
    // Has to name the same ids that getAttribute answers itself; those of the base class are
    // already in the list.
    ids.insert(ids.end(), {attr::editsCorridor, attr::station, attr::editedAlignment, attr::editedBaseline,
                           attr::editsMainBaseline, attr::editedOffsetAlignment, attr::editedOffsetBaseline,
                           attr::codeSetStyle, attr::gridStart, attr::gridEnd});
}

// ---- Filing

void RvcCSVVisibilityFilter::fields(FieldList& file) {
    // The same calls read and write, so their order is the layout of the filed data: a field that
    // is moved or inserted no longer matches what was written before.
    file.value(classNames);
    file.value(keys);
    file.softPointers(objectIds);
}

void RvcCSVBaselineChoice::fields(FieldList& file) {
    file.softPointers(ids);
    file.value(names);
}

void RvcCSVEditorState::fields(FieldList& file) {
    file.value(currentStation);
    file.value(baselineIndex);
    file.value(offsetBaselineName);
    // Soft pointers, as the editor refers to these objects without owning them.
    for (CxDbObjectId* id :
         {&baselineAlignmentId, &baselineProfileId, &offsetAlignmentId, &watchedObjectId, &styleId, &linkedObjectId})
        file.softPointer(*id);
    for (Stations* stations : {&sectionStations, &flaggedStations, &visitedStations, &rehabStations})
        file.value(*stations);
    file.value(useFlaggedStations);
    file.value(regionRanges);
    file.value(baselineChoices);
    file.value(corridorName);
}

void RvcCSVEditorData::fields(FieldList& file) {
    RvcViewportEditorData::fields(file);
    if (file.kind() == FilerKind::undo) {
        // Undo keeps only the chosen state. After reading, it is also the shown one, until the
        // corridor is followed again.
        file.value(chosen_);
        file.value(parameters_);
        if (file.reading()) state_ = chosen_;
    }
    // What is hidden is the only part besides the base class that is also saved in drawings; the
    // place of the user is not.
    if (file.kind() == FilerKind::undo || file.kind() == FilerKind::file) file.value(hidden_);
}
