/*
 * Connects the section code of users with the record of a subassembly in the roadway state.
 * `Code::run` either builds a `Run` from the current place and lets the code draw through a
 * `CrossSection`, or hands it a `Declaration` that writes parameters into the same record. Code
 * counts offsets from the hinge in its own direction and elevations from the level there, while
 * targets, surfaces and marks are met in the coordinates of the baseline or the drawing, so the
 * methods convert both ways. What cannot be drawn leaves as an exception, which `Code::run` passes
 * on. The axis of rotation is handed to the context only after drawing has ended.
 */
#include "roadway/subassembly/run/section_code.h"

#include "platform/alignments/alignment.h"
#include "platform/framework/resource_texts.h"
#include "platform/profiles/profile.h"
#include "platform/settings/name_templates.h"
#include "platform/settings/units.h"
#include "platform/surfaces/surface_entity.h"
#include "roadway/common/events.h"
#include "roadway/roadwaystate/roadway_state.h"
#include "roadway/subassembly/run/section_run.h"
#include "roadway/subassembly/run/target_choice.h"

#include <bit>
#include <stdexcept>

namespace Subassembly {

// Users' code was compiled with these. Who has to change a number here gives the namespace the next one.
static_assert(sizeof(Input<bool>) == 32 && sizeof(Input<int32_t>) == 32 && sizeof(Input<double>) == 32 &&
              sizeof(Input<std::string_view>) == 40 && sizeof(Output<double>) == 24 && sizeof(Length) == 40 &&
              sizeof(Choice) == 128 && sizeof(Target) == 24);
// A `Point` is two doubles and a 32-bit index, 20 bytes padded to 24. `Ends` holds two points,
// which makes 48, and `Slopes` four doubles, which makes 32.
static_assert(sizeof(CrossSection::Point) == 24 && sizeof(CrossSection::Ends) == 48 &&
              sizeof(CrossSection::Slopes) == 32 && sizeof(Codes) == 8);

// Text is the kind for whatever has no line of its own below, so a new value type without one
// would be kept as text.
template <class Value> constexpr ParamKind paramKindOf = ParamKind::text;
template <> constexpr ParamKind paramKindOf<bool> = ParamKind::boolean;
template <> constexpr ParamKind paramKindOf<int32_t> = ParamKind::integer;
template <> constexpr ParamKind paramKindOf<double> = ParamKind::real;
/// What a record holds a value as.
template <class Value> using Held = std::conditional_t<std::same_as<Value, std::string_view>, std::string, Value>;

// ---- Parameters

/// The number of a text as records keep it. Who reads "" shows the name: one like "1" is no number of a text.
static std::string numberOf(int32_t text) { return text ? std::to_string(text) : ""; }

Declaration::Declaration(RvcSubassemblyData& record, const CxDbDatabase* drawing)
    : record_(record),
      drawing_(drawing) {}

RvcVantrelParamValue& Declaration::add(std::string_view name, ParamKind kind, uint32_t usage, const Texts& texts) {
    RvcVantrelParamValue& value = *record_.setRunParam(name, kind, false);
    value.usage = usage;
    // The description is taken out, changed and put back, so fields that are not set here keep
    // what they had.
    ParamDescription description = value.description();
    description.displayName = numberOf(texts.name);
    description.description = numberOf(texts.description);
    // Numbers the parameters in the order in which the code declares them: swapping two
    // declarations swaps their places.
    description.order = ++count_;
    value.describe(std::move(description));
    return value;
}

template <class Value> void Declaration::add(const Input<Value>& input) {
    add(input.name, paramKindOf<Value>, Usage::input, input.texts).set(input.otherwise);
}
// The template is defined only in this source, so users' code links against these instantiations.
// A further value type needs its lines here, at the outputs, at the operators of `CrossSection`,
// and in `paramKindOf`.
template void Declaration::add(const Input<bool>&);
template void Declaration::add(const Input<int32_t>&);
template void Declaration::add(const Input<double>&);
template void Declaration::add(const Input<std::string_view>&);

// Sets no value, unlike an input: an output gets one when the code draws and calls
// `CrossSection::set`.
template <class Value> void Declaration::add(const Output<Value>& output) {
    add(output.name, paramKindOf<Value>, Usage::output, output.texts);
}
template void Declaration::add(const Output<bool>&);
template void Declaration::add(const Output<int32_t>&);
template void Declaration::add(const Output<double>&);
template void Declaration::add(const Output<std::string_view>&);

// The default comes as metres and as feet, and `drawingLength` settles it for the drawing. Reading
// a length in `CrossSection` falls back on the same function, so both must go on passing the same
// pair.
void Declaration::add(const Length& length) {
    add(length.name, ParamKind::real, Usage::input, length.texts)
        .set(drawingLength(drawing_, length.metres, length.feet));
}

void Declaration::add(const Choice& choice) {
    RvcVantrelParamValue& value = add(choice.name, ParamKind::integer, Usage::input, choice.texts);
    value.set(choice.otherwise);
    ParamDescription description = value.description();
    // Entries without a name are skipped and take no number. The number is the size of the list
    // before the entry joins it: the names "A", "" and "B" give A the number 0 and B the number 1.
    for (const auto& [name, text] : choice.values)
        if (!name.empty())
            description.choices.push_back(
                {std::string(name), numberOf(text), static_cast<int32_t>(description.choices.size())});
    value.describe(std::move(description));
}

// A target is declared as an integer whose value is the kind of target asked for, and without
// texts.
void Declaration::add(const Target& target) {
    add(target.name, ParamKind::integer, Usage::input, {}).set(static_cast<int32_t>(target.kind));
}

// ---- Drawing

/// A list of codes is as small as the pointer that users' code keeps of it.
static CodeList listOf(const Codes& codes) { return std::bit_cast<CodeList>(codes); }

// Builds a real `CodeList` and then takes over its bits. `std::bit_cast` compiles only while both
// types have the same size and can be copied as plain bytes, so `CodeList` is bound to the 8 bytes
// asserted for `Codes`.
Codes::Codes(std::span<const std::string_view> names) {
    CodeList list;
    for (const std::string_view name : names)
        list.add(name);
    *this = std::bit_cast<Codes>(list);
}

CrossSection::CrossSection(Run& run) : run_(run) {}

// A text comes back as a view of the string in the record, or of the default. It must not be used
// after that parameter has been set anew.
template <class Value> Value CrossSection::operator[](const Input<Value>& input) const {
    const auto* given = run_.given<Held<Value>>(input.name, paramKindOf<Value>);
    return given ? Value(*given) : input.otherwise;
}
template bool CrossSection::operator[](const Input<bool>&) const;
template int32_t CrossSection::operator[](const Input<int32_t>&) const;
template double CrossSection::operator[](const Input<double>&) const;
template std::string_view CrossSection::operator[](const Input<std::string_view>&) const;

// Reads the choice as a plain integer input. The result is the number of the choice, not its name.
int32_t CrossSection::operator[](const Choice& choice) const {
    return (*this)[Input<int32_t>{choice.name, choice.otherwise}];
}

double CrossSection::operator[](const Length& length) const {
    const double* given = run_.given<double>(length.name, ParamKind::real);
    // There may be no state to ask for a drawing, and `drawingLength` then gets null.
    return given ? *given : drawingLength(run_.state ? run_.state->database() : nullptr, length.metres, length.feet);
}

bool CrossSection::isDriven(const Length& length) const {
    const auto found = run_.record.findParam(length.name, ParamKind::real);
    return found && found.value->isDriven;
}

// Writes only a value that differs from the one held. A NaN equals nothing, not even itself, so it
// is written each time.
template <class Value> void CrossSection::set(const Output<Value>& output, Value value) {
    const auto* held = run_.given<Held<Value>>(output.name, paramKindOf<Value>);
    if (held && *held == value) return; // parameters stay shared between stations
    auto* changed = run_.record.setRunParam(output.name, paramKindOf<Value>, false);
    changed->usage = Usage::output;
    changed->set(value);
}
template void CrossSection::set(const Output<bool>&, bool);
template void CrossSection::set(const Output<int32_t>&, int32_t);
template void CrossSection::set(const Output<double>&, double);
template void CrossSection::set(const Output<std::string_view>&, std::string_view);

// Points, links and shapes are counted apart, each by its own index. Index 99,999 still passes and
// 100,000 is refused.
constexpr uint32_t mostElements = 100'000;

[[noreturn]] static void refuseMore() {
    constexpr ResourceText drawsTooMuch{1884};
    throw std::length_error(resourceText(drawsTooMuch, mostElements));
}

/// Ends code that draws for ever, before it has taken all memory.
static void expectSane(uint32_t index) {
    if (index >= mostElements) refuseMore();
}

// The record gets the offset with the sign of the direction, while the code gets back its own.
// With direction -1, an offset of 3 is stored as -3 and returned as 3.
CrossSection::Point CrossSection::point(double offset, double elevation, const Codes& codes) {
    const uint32_t index = run_.record.addPoint(run_.direction * offset, elevation);
    expectSane(index);
    run_.record.point(index)->codes = listOf(codes);
    return {offset, elevation, index};
}

uint32_t CrossSection::link(const Ends& ends, const Codes& codes) {
    const uint32_t index = run_.record.addLink(ends.from.index, ends.to.index);
    static constexpr ResourceText lacksPoints{1885};
    // Tested before `expectSane`, so that ends without a drawn point are reported as such and not
    // as too many elements.
    if (index == noIndex) throw std::invalid_argument(resourceText(lacksPoints));
    expectSane(index);
    run_.record.link(index)->codes = listOf(codes);
    return index;
}

// Draws one link with several points: the link is made between its ends first, and the bends are
// put between them afterwards. The bends become hidden points without codes.
uint32_t CrossSection::linkThrough(const Ends& ends, std::span<const Point> bends, const Codes& codes) {
    const uint32_t index = link(ends, codes);
    IndexList& points = run_.record.link(index)->pointIndices;
    for (const Point& bend : bends) {
        const uint32_t added = point(bend.offset, bend.elevation).index;
        run_.record.point(added)->setHidden(true);
        // Inserting before the last index keeps the far end last. With ends 0 and 1 and bends 2
        // and 3, the list goes from 0, 1 to 0, 2, 1 and then to 0, 2, 3, 1.
        points.insert(points.size() - 1, added);
    }
    return index;
}

uint32_t CrossSection::shape(std::span<const uint32_t> links, const Codes& codes) {
    const uint32_t index = run_.record.addShape();
    expectSane(index);
    RvcSubassemblyShapeData& shape = *run_.record.shape(index);
    shape.linkIndices = run_.record.linksAround(IndexList(links));
    shape.codes = listOf(codes);
    return index;
}

void CrossSection::addCode(uint32_t link, std::string_view code) { run_.record.addLinkCode(link, code); }

// Closes a step with an upright link between the elevation where links of this code ended before
// and `begin`. If they ended at -0.2 and `begin` is at offset 3 and elevation 0.1, a foot is drawn
// at 3, -0.2 and linked to it. Nothing is drawn when there is no earlier end or both are level
// within the tolerance.
void CrossSection::join(const Point& begin, std::string_view code) {
    const std::optional<double> end = run_.endOfLinksBefore(code);
    if (!end || std::abs(*end - begin.elevation) <= CxGeContext::gTol.equalPoint) return;
    const Point foot = point(begin.offset, *end);
    run_.record.point(foot.index)->setHidden(true); // nothing hangs there
    link({foot, begin}, {code});
}

/// An offset baseline without an alignment of its own measures its offsets from that of the road, beside which it lies.
bool CrossSection::isOnBaseline() const {
    double offset = run_.place.offset;
    // A layout run has an empty baseline name and so keeps the offset of the place.
    if (run_.state && !run_.state->imp().context.baselineName.empty())
        if (const auto place = run_.state->imp().data.offsetElevationAbove({}, run_.state->imp().context.subassemblyId))
            offset = place->offset;
    return std::abs(offset) <= CxGeContext::gTol.equalPoint;
}

bool CrossSection::isAlongCurbReturn() const {
    const auto line = open<RvcDbAlignment>(run_.place.alignment, Access::read);
    return line && line->curbReturnData();
}

// Goes from the entry of the current subassembly to the record of its parent and on to the point
// where it is attached. The answer is no as soon as one of these is not there.
bool CrossSection::hangsAt(std::string_view code) const {
    if (!run_.state) return false;
    const RvcRoadwayStateData& sections = run_.state->imp().data;
    const auto* entry = sections.getAssemblyData().findSubassemblyEntry(run_.state->imp().context.subassemblyId);
    const auto* parent = entry ? sections.getSubassemblyData(entry->parent.id()) : nullptr;
    const auto* point = parent ? parent->attachmentPoint(entry->pointIndex, entry->point) : nullptr;
    return point && point->codes.contains(code);
}

void CrossSection::explainBy(Scheme scheme) {
    run_.record.setLayoutKind(static_cast<uint32_t>(scheme));
    run_.record.setRunStatus({RvcSubassemblyRunStatus::layoutScheme});
}

void CrossSection::attachAt(const Point& point) { run_.record.setAttachPoint(true, point.index); }

// Writes the same run status as `explainBy`, so code that calls both is left with the status of
// the later call.
void CrossSection::leaveOutFollowing() { run_.record.setRunStatus({RvcSubassemblyRunStatus::stopDependents}); }

/// Keeps a mark as a point parameter in the coordinates of the drawing, which all baselines share.
void CrossSection::mark(std::string_view name, const Point& point) {
    if (!run_.line) return;
    // Goes from the offset of the code to that of the baseline: with the hinge at 4 and direction
    // -1, a point at 3 lies at 4 - 3 = 1. `levelAt` still takes the offset as the code counts it.
    CxGePoint3d place = run_.line->pointAt(run_.place.offset + run_.direction * point.offset);
    place.z = run_.levelAt(point.offset) + point.elevation;
    auto* parameter = run_.record.setRunParam(name, ParamKind::point, false);
    parameter->usage = Usage::output;
    parameter->set(place);
}

// Undoes the conversion of `mark` for the place where this section stands. The point has no index
// in this section, so code has to draw it with `point` before it can link to it.
std::optional<CrossSection::Point> CrossSection::marked(std::string_view name) const {
    const auto place = run_.state && run_.line ? run_.state->getPointParam(name, true) : std::nullopt;
    if (!place) return std::nullopt;
    return Point{run_.offsetOf(*place), place->z - run_.levelAt(run_.offsetOf(*place)), noIndex};
}

bool CrossSection::isOnRoad() const { return run_.line.has_value(); }

std::optional<CrossSection::Slopes> CrossSection::superelevation(int towards) const {
    const auto alignment = open<RvcDbAlignment>(run_.place.alignment, Access::read);
    const auto slopes =
        alignment ? alignment->crossSlopesAt(run_.place.station, run_.sideTowards(towards)) : std::nullopt;
    if (!slopes) return std::nullopt;
    return Slopes{slopes->insideShoulder, slopes->insideLane, slopes->outsideLane, slopes->outsideShoulder};
}

// Is kept in the run only. `Code::run` hands it to the context after drawing, so code that throws
// changes nothing there.
void CrossSection::turnWithRoad() { run_.axisOfRotation = {.isSet = true, .hasPivot = true}; }

// The crown is the pivot even when the alignment gives no axis at this station; only the second
// offset is then left out.
void CrossSection::turnWithRoad(const Point& crown, const Point& left, const Point& right) {
    turnWithRoad();
    run_.axisOfRotation.pivotIndex = static_cast<int32_t>(crown.index);
    const auto alignment = open<RvcDbAlignment>(run_.place.alignment, Access::read);
    const auto axis = alignment ? alignment->axisOfRotationAt(run_.place.station) : std::nullopt;
    if (!axis) return;
    run_.axisOfRotation.hasOffsets = true;
    // Takes the offset of the edge on which the axis lies, as the code counts it and not as the
    // baseline does.
    run_.axisOfRotation.secondOffset = axis->isLeftEdge() ? left.offset : right.offset;
}

// Gives the offset from the hinge, in the direction of the code. Where direction and `towards` are
// both 1, a hinge at -2 makes the search begin at -2, and one at 5 makes it begin at the baseline.
// No target, no line or a failed search all give nothing.
std::optional<double> CrossSection::offsetOf(const Target& target, int towards) const {
    const TesObjectReference aim = run_.line ? run_.object(target) : TesObjectReference();
    if (aim.isEmpty()) return std::nullopt;
    // The search begins at the baseline, or at the hinge where that lies on the other side of it
    const double from = run_.direction * towards * run_.place.offset < 0 ? run_.place.offset : 0;
    const TargetPoint found = closestPointOnTargetCached(aim, run_.station(), from, run_.sideTowards(towards));
    if (found.status != Crvx::eOk) return std::nullopt;
    return run_.offsetOf(found.point);
}

/// Tells the user when a subassembly reaches over to another part of the road, which comes by much nearer to its end: a
/// line that is drawn beside one leg of a hairpin is met from the other leg too. Junctions lay out their curb returns:
/// there users have no other region to begin, also while the assemblies are still those of the other traffic side.
static void warnOfOtherPart(const CrossSection::Run& run, double offset) {
    const auto road = open<RvcDbAlignment>(run.place.alignment, Access::read);
    const CxGePoint3d end = run.line->pointAt(offset);
    // Compares how far the end lies from the alignment when measured anew with how far the
    // subassembly reached. For an end at 40, a new offset of 12 is within half of it, 20, and is
    // reported; one of 25 is not.
    if (!run.state || road->curbReturnData() || std::abs(road->stationOffsetOf(end)->offset) > std::abs(offset) / 2)
        return;
    constexpr ResourceText reachesOtherPart{2251};
    RvcDbRoadwayState& state = *RvcDbRoadwayState::getRoadwayState(road->database());
    const CxDbObjectId subassembly = state.imp().context.subassemblyId;
    // The key names the subassembly and the text but no station, so the stations of one
    // subassembly share it.
    state.report({subassembly, reachesOtherPart.number, ""}, [&] {
        const std::string station = stationText(run.place.alignment, run.place.station, state.database());
        return rebuildEvent(RvcEvent::warning, resourceText(reachesOtherPart, nameOf(subassembly), station), end);
    });
}

double CrossSection::width(const Target& edge, const Length& otherwise, int towards) const {
    const std::optional<double> offset = offsetOf(edge, towards);
    const double own = (*this)[otherwise];
    // Along a curb return, a target that is set but not met here gives no width at all. Elsewhere,
    // or without a target, the subassembly's own width holds.
    if (!offset) return isAlongCurbReturn() && !run_.object(edge).isEmpty() ? 0 : own;
    // An edge on the wrong side gives 0, not a negative width. With `towards` -1, an offset of
    // -3.6 gives 3.6, while 0.5 would give -0.5 and ends as 0.
    const double width = std::max(towards * *offset, 0.0);
    constexpr double muchWider = 3; // a lane of usual width may end near another part: where the road crosses itself
    // With a width of 3.5 of its own, the check starts above 10.5. It only warns: the width that
    // was found is returned all the same.
    if (width > muchWider * own) warnOfOtherPart(run_, run_.place.offset + run_.direction * *offset);
    return width;
}

std::optional<double> CrossSection::elevationOf(const Target& target) const {
    const TesObjectReference aim = run_.line ? run_.object(target) : TesObjectReference();
    if (aim.isEmpty()) return std::nullopt;
    const TargetValue found = targetElevationAtStation(aim, run_.station(), run_.sideTowards(1));
    // Counts from the elevation of the hinge, not from `levelAt` as `ground` does.
    return found.status == Crvx::eOk ? std::optional(found.value - run_.place.elevation) : std::nullopt;
}

std::optional<double> CrossSection::ground(const Target& surface, double offset) const {
    const auto ground = open<RvcDbSurfaceTin>(run_.object(surface).id(), Access::read);
    if (!ground || !run_.line) return std::nullopt;
    const auto elevation = ground->elevationAt(run_.line->pointAt(run_.place.offset + run_.direction * offset));
    // Is positive where the surface lies above the level of the section: a surface at 102.5 over a
    // level of 100 gives 2.5.
    return elevation ? std::optional(*elevation - run_.levelAt(offset)) : std::nullopt;
}

std::vector<CrossSection::Point> CrossSection::groundLine(const Target& surface, double from, double to) const {
    const auto ground = open<RvcDbSurfaceTin>(run_.object(surface).id(), Access::read);
    if (!ground || !run_.line) return {};
    std::vector<Point> line;
    // `between` gives a chain of places, so the line is cut piece by piece and can follow a
    // section that bends.
    const std::vector<CxGePoint3d> chain =
        run_.line->between(run_.place.offset + run_.direction * from, run_.place.offset + run_.direction * to);
    for (size_t i = 1; i < chain.size(); ++i) {
        const std::vector<CxGePoint3dArray> pieces = ground->surface().cutAlong(chain[i - 1], chain[i]);
        // A stretch that the surface does not cover in one piece gives up the whole line. Callers
        // get an unbroken line or an empty one.
        if (pieces.size() != 1) return {};
        // Neighbouring stretches share an end, so the place at a bend may come twice in a row.
        for (const CxGePoint3d& place : pieces.front())
            line.push_back({run_.offsetOf(place), place.z - run_.levelAt(run_.offsetOf(place)), noIndex});
    }
    return line;
}

std::optional<CrossSection::Point> CrossSection::meet(const Target& surface, const Point& from, double slope,
                                                      int towards) const {
    // The search works in offsets from the baseline and true elevations, so both are converted
    // here and turned back below.
    const SectionPlace start{run_.place.station, run_.place.offset + run_.direction * from.offset,
                             run_.levelAt(from.offset) + from.elevation};
    const bool toRight = run_.sideTowards(towards) == AlignmentSide::right;
    const auto [status, hit] = RvcDbRoadwayState::slopeToSurface(
        run_.object(surface).id(), run_.place.alignment, start, toRight, slope, 0, run_.place.road, run_.place.profile);
    if (!hit) return std::nullopt;
    // The reverse of the conversion for `start`: with the hinge at 4 and direction -1, a hit at 1
    // gives -(1 - 4) = 3.
    const double offset = run_.direction * (hit->offset - run_.place.offset);
    return Point{offset, hit->elevation - run_.levelAt(offset), noIndex};
}

// Looks at the ground at the hinge only. Empty means that no ground is known there, which is not
// the same as false, so callers must test the optional before its value.
std::optional<bool> CrossSection::isInCut(const Target& ground) const {
    const std::optional<double> above = this->ground(ground, 0);
    return above ? std::optional(*above > CxGeContext::gTol.equalPoint) : std::nullopt;
}

// Is `meet` for code that cannot go on without an end: it returns a point or throws. When `from`
// already lies on the surface it comes back with its own index, whereas an end that `meet` found
// has none and must still be drawn.
CrossSection::Point CrossSection::reach(const Target& surface, const Point& from, double slope, int towards) const {
    if (const auto end = meet(surface, from, slope, towards)) return *end;
    // A fill may begin just below the ground: `isInCut` takes both for level
    const auto level = ground(surface, from.offset);
    if (level && std::abs(*level - from.elevation) <= CxGeContext::gTol.equalPoint) return from;
    constexpr ResourceText noSurface{1886}, doesNotReach{1887};
    // The text depends on whether a surface was set at all or was set and not reached.
    throw std::runtime_error(resourceText(run_.object(surface).isEmpty() ? noSurface : doesNotReach, surface.name));
}

bool Code::run(std::string_view method, CxDbObject& roadwayState) {
    // The cast is not checked at run time: callers have to pass a roadway state.
    auto& state = static_cast<RvcDbRoadwayState&>(roadwayState);
    RvcCurrentRoadwayState& context = state.imp().context;
    RvcSubassemblyData& record = state.imp().data.provideSubassemblyData(context.subassemblyId);
    if (method == "Draw") {
        RoadStation at = context.place();
        // Without an alignment, questions such as `superelevation` and `isAlongCurbReturn` find no
        // road to ask in a layout run.
        if (state.imp().runMode != RunMode::corridor) at.alignment = {};
        // The profile is passed on only for an offset baseline; otherwise the place carries an
        // empty id.
        const CxDbObjectId profile = context.isOnOffsetBaseline ? context.profileId : CxDbObjectId();
        CrossSection::Run run(record, {at.alignment, at.station, context.offset, context.elevation, at.road, profile},
                              &state);
        CrossSection section(run);
        draw(section);
        // Is reached only when `draw` returns. It also overwrites the axis of an earlier run when
        // this code has set none.
        context.axisOfRotation = run.axisOfRotation;
        return true;
    }
    // The queries write into the record that drawing uses too, so defaults take the place of the
    // values held there. A method name that matches none of them declares nothing and still ends
    // as true.
    Declaration declare(record, state.database());
    if (method == "GetLogicalNames") targets(declare);
    if (method == "GetInputParameters") inputs(declare);
    if (method == "GetOutputParameters") outputs(declare);
    return true;
}

} // namespace Subassembly
