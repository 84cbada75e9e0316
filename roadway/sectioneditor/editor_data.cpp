#include "roadway/sectioneditor/editor_data.h"

#include "platform/base/attribute_ids.h"
#include "platform/math/fuzzy.h"
#include "platform/surface/surface_entity.h"
#include "roadway/corridor/model/corridor.h"
#include "roadway/sectioneditor/attribute_ids.h"
#include "roadway/styles/attribute_ids.h"

#include <algorithm>
#include <ranges>

using Data = RvcCSVEditorData;
using State = RvcCSVEditorState;
using Stations = std::vector<double>;
using Station = std::optional<double>;

static void fields(FieldList& file, StationSpan& span) {
    file.value(span.start);
    file.value(span.end);
}

namespace {

double tolerance() { return CxGeContext::gTol.equalPoint; }

Stations::const_iterator firstAfter(const Stations& stations, double station) {
    return std::ranges::partition_point(
        stations, [&](double each) { return !RvcGeUtils::fuzzyGreaterThan(each, station, tolerance()); });
}
Stations::const_iterator firstNotBefore(const Stations& stations, double station) {
    return std::ranges::partition_point(
        stations, [&](double each) { return RvcGeUtils::fuzzyLessThan(each, station, tolerance()); });
}
bool holds(const Stations& stations, double station) {
    const auto found = firstNotBefore(stations, station);
    return found != stations.end() && RvcGeUtils::fuzzyEqual(*found, station, tolerance());
}

/// The start of the first region that lies beyond the station. None also when nothing stands at its end.
template <class Regions, class Comparison>
Station regionStart(Regions&& regions, double station, Comparison isBeyond, const Stations& ends) {
    const auto found = std::ranges::find_if(
        regions, [&](const StationSpan& region) { return isBeyond(region.start, station, tolerance()); });
    return found != regions.end() && holds(ends, found->end) ? Station(found->start) : Station();
}

void findAlignments(const RvcDbCorridor* corridor, State& state) {
    state.baselineAlignmentId = state.offsetAlignmentId = {};
    if (!corridor) return;
    state.baselineAlignmentId = corridor->baselineAlignmentId(state.baselineIndex).value_or(CxDbObjectId());
    if (const auto region = corridor->regionIndexAtStation(state.baselineIndex, state.currentStation))
        state.offsetAlignmentId =
            corridor->getOffsetBaselineAlignmentId(state.baselineIndex, *region, state.offsetBaselineName)
                .value_or(CxDbObjectId());
}

/// False: the offset baseline that is shown ends before the station, or begins behind it.
bool reachesStation(const RvcDbCorridor& corridor, const State& state) {
    const auto region = corridor.regionIndexAtStation(state.baselineIndex, state.currentStation);
    const auto span = region ? corridor.imp().offsetBaselineSpan(state.baselineIndex, *region, state.offsetBaselineName)
                             : std::nullopt;
    return !span || (RvcGeUtils::fuzzyGreaterThanEq(state.currentStation, span->start, tolerance()) &&
                     RvcGeUtils::fuzzyLessThanEq(state.currentStation, span->end, tolerance()));
}

} // namespace

static constexpr NameHandle editorDataName = 388;

CxDbObjectId Data::create(CxDbObjectId corridor) {
    const auto root = open<RvcDbTreeNode>(treeRoot(corridor.database(), true), Access::write);
    auto data = std::make_unique<Data>(corridor);
    data->setNodeName(editorDataName);
    return root ? root->add(std::move(data)) : CxDbObjectId();
}

CxDbObjectId Data::find(CxDbDatabase* database) {
    const auto root = open<RvcDbTreeNode>(treeRoot(database, false), Access::read);
    return root ? root->child(editorDataName) : CxDbObjectId();
}

const State& Data::state() const {
    assertReadEnabled();
    return state_;
}

void Data::setState(State state) {
    if (state == this->state()) return;
    assertWriteEnabled();
    state_ = std::move(state);
}

const RvcParameterTable& Data::parameters() const {
    assertReadEnabled();
    return parameters_;
}

void Data::setParameters(RvcParameterTable parameters) {
    assertWriteEnabled();
    parameters_ = std::move(parameters);
}

void Data::reset() {
    RvcViewportEditorData::reset();
    setState({});
}

// ---- Moving on

void Data::moveToStation(double station) {
    State moved = state();
    if (station == moved.currentStation) return;
    moved.currentStation = station;
    if (!holds(moved.sectionStations, station) && !holds(moved.visitedStations, station))
        moved.visitedStations.insert(firstAfter(moved.visitedStations, station), station);
    const auto corridor = open<RvcDbCorridor>(editedObjectId(), Access::read);
    if (corridor && !reachesStation(*corridor, moved)) moved.offsetBaselineName.clear();
    findAlignments(corridor.get(), moved);
    setState(std::move(moved));
}

void Data::setBaseline(uint32_t index, std::string offsetName) {
    State chosen = state();
    chosen.baselineIndex = index;
    chosen.offsetBaselineName = std::move(offsetName);
    const auto corridor = open<RvcDbCorridor>(editedObjectId(), Access::read);
    if (corridor && !chosen.offsetBaselineName.empty()) {
        const auto sections = corridor->getBaselineSectionStations(index, chosen.offsetBaselineName);
        if (!sections.empty() && findStation(sections, chosen.currentStation) == sections.end())
            chosen.currentStation = *sections.begin();
    }
    findAlignments(corridor.get(), chosen);
    setState(std::move(chosen));
}

bool Data::setUseFlaggedStations(bool use) {
    State chosen = state();
    if (use && chosen.flaggedStations.empty()) return false;
    chosen.useFlaggedStations = use;
    setState(std::move(chosen));
    const Stations& stations = getActiveStations();
    if (!stations.empty() && !holds(stations, state_.currentStation)) moveToStation(stations.front());
    return true;
}

// ---- Where the user can go

const Stations& Data::getActiveStations() const {
    return state().useFlaggedStations ? state_.flaggedStations : state_.sectionStations;
}

Station Data::unlessCurrent(Station station) const { return station == state_.currentStation ? Station() : station; }

Station Data::getFirstStation() const {
    const Stations& stations = getActiveStations();
    return stations.empty() ? Station() : unlessCurrent(stations.front());
}

Station Data::getLastStation() const {
    const Stations& stations = getActiveStations();
    return stations.empty() ? Station() : unlessCurrent(stations.back());
}

Stations Data::stops() const {
    Stations stops = getActiveStations();
    if (state_.useFlaggedStations) return stops;
    const auto sections = stops.insert(stops.end(), state_.visitedStations.begin(), state_.visitedStations.end());
    std::ranges::inplace_merge(stops, sections);
    return stops;
}

Station Data::getNextStation() const {
    const Stations all = stops();
    const auto found = firstAfter(all, state_.currentStation);
    return found == all.end() ? Station() : *found;
}

Station Data::getPreviousStation() const {
    const Stations all = stops();
    const auto found = firstNotBefore(all, state_.currentStation);
    return found == all.begin() ? Station() : found[-1];
}

double Data::getNearestStation(double station) const {
    const Stations& stations = getActiveStations();
    if (stations.empty() || holds(stations, station)) return station;
    const auto after = firstNotBefore(stations, station);
    if (after == stations.end()) return stations.back();
    if (after == stations.begin()) return *after;
    return station - after[-1] <= *after - station ? after[-1] : *after;
}

Station Data::getNextRegionStart() const {
    return regionStart(state().regionRanges, state_.currentStation, RvcGeUtils::fuzzyGreaterThan, getActiveStations());
}

Station Data::getPreviousRegionStart() const {
    return regionStart(state().regionRanges | std::views::reverse, state_.currentStation, RvcGeUtils::fuzzyLessThan,
                       getActiveStations());
}

// ---- What can be seen

const RvcCSVVisibilityFilter& Data::hidden() const {
    assertReadEnabled();
    return hidden_;
}

void Data::setHidden(RvcCSVVisibilityFilter hidden) {
    if (hidden == this->hidden()) return;
    assertWriteEnabled();
    hidden_ = std::move(hidden);
}

bool Data::isObjectVisible(CxDbObjectId object) const {
    const CxRxClass* objects = object.runtimeClass();
    if (!objects) return true;
    return objects == desc<RvcDbSurfaceTin>() ? !hidden().objectIds.contains(object)
                                              : !hidden().classNames.contains(objects->name());
}

// ---- Attributes

bool Data::getAttribute(RvcAttribute& attribute, const RvcAttributeContext& context) const {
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
    default: return RvcViewportEditorData::getAttribute(attribute, context);
    }
}

bool Data::setAttribute(const RvcAttribute& attribute, const RvcAttributeContext&) {
    if (!attribute.hasValue()) return false;
    State chosen = state();
    switch (attribute.id()) {
    case attr::station: moveToStation(*attribute.get<double>()); return true;
    case attr::editedBaseline: setBaseline(static_cast<uint32_t>(*attribute.get<int32_t>()), {}); return true;
    case attr::editedOffsetBaseline: setBaseline(chosen.baselineIndex, *attribute.get<std::string>()); return true;
    case attr::codeSetStyle:
        chosen.styleId = *attribute.get<CxDbObjectId>();
        setState(std::move(chosen));
        return true;
    default: return false;
    }
}

void Data::listAttributeIds(std::vector<uint32_t>& ids) const {
    RvcViewportEditorData::listAttributeIds(ids);
    ids.insert(ids.end(), {attr::editsCorridor, attr::station, attr::editedAlignment, attr::editedBaseline,
                           attr::editsMainBaseline, attr::editedOffsetAlignment, attr::editedOffsetBaseline,
                           attr::codeSetStyle, attr::gridStart, attr::gridEnd});
}

// ---- Filing

void RvcCSVVisibilityFilter::fields(FieldList& file) {
    file.value(classNames);
    file.value(keys);
    file.softPointers(objectIds);
}

void RvcCSVBaselineChoice::fields(FieldList& file) {
    file.softPointers(ids);
    file.value(names);
}

void State::fields(FieldList& file) {
    file.value(currentStation);
    file.value(baselineIndex);
    file.value(offsetBaselineName);
    for (CxDbObjectId* id : {&baselineAlignmentId, &offsetAlignmentId, &watchedObjectId, &styleId, &linkedObjectId})
        file.softPointer(*id);
    for (Stations* stations : {&sectionStations, &flaggedStations, &visitedStations})
        file.value(*stations);
    file.value(useFlaggedStations);
    file.value(regionRanges);
    file.value(baselineChoices);
}

void Data::fields(FieldList& file) {
    RvcViewportEditorData::fields(file);
    if (file.kind() == FilerKind::undo) {
        file.value(state_);
        file.value(parameters_);
    }
    if (file.kind() == FilerKind::undo || file.kind() == FilerKind::file) file.value(hidden_);
}
