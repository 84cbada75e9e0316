#include "roadway/subassembly/run/section_code.h"

#include "platform/alignments/alignment.h"
#include "platform/common/text.h"
#include "platform/profiles/profile.h"
#include "platform/settings/units.h"
#include "platform/surfaces/surface_entity.h"
#include "roadway/common/pivot_side.h"
#include "roadway/roadwaystate/roadway_state.h"
#include "roadway/subassembly/run/target_choice.h"

#include <stdexcept>

namespace {

struct LinkEnds {
    bool hasLinks = false;
    std::optional<double> lowest; // of those at the offset
};
LinkEnds linkEndsAt(const RvcSubassemblyData& section, double offset, std::string_view code) {
    LinkEnds ends;
    for (const RvcSubassemblyLinkData& link : section.links()) {
        if (!link.codes.contains(code) || link.pointIndices.empty()) continue;
        ends.hasLinks = true;
        for (const uint32_t index : {link.pointIndices.front(), link.pointIndices.back()}) {
            const auto* point = section.point(index);
            if (point && std::abs(point->y - offset) <= CxGeContext::gTol.equalPoint)
                ends.lowest = std::min(ends.lowest.value_or(point->z), point->z);
        }
    }
    return ends;
}

/// Finds where links with a code end in the subassemblies before this one that hang from the same baseline.
std::optional<double> endOfLinksOnBaseline(const RvcRoadwayStateData& sections, CxDbObjectId last,
                                           const PlanVector& hinge, std::string_view code) {
    std::optional<double> lowest;
    for (const RvcAssemblySAGroup& group : sections.getAssemblyData().findSubassembly(last).baseline->groups)
        for (const RvcAssemblyReferencePair& entry : group.entries) {
            if (entry.subassembly.id() == last) return lowest;
            const auto* section =
                entry.parent.isEmpty() ? sections.getSubassemblyData(entry.subassembly.id()) : nullptr;
            if (!section) continue;
            const LinkEnds ends = linkEndsAt(*section, hinge.x - entry.offset, code);
            const double shift = entry.elevation - hinge.y;
            if (ends.lowest) lowest = std::min(lowest.value_or(*ends.lowest + shift), *ends.lowest + shift);
        }
    return lowest;
}

} // namespace

namespace Subassembly {

/// The text of a parameter as drawings keep it: its number, or the text itself.
static std::string textOr(int32_t number, std::string_view otherwise) {
    return number ? std::to_string(number) : std::string(otherwise);
}

RvcVantrelParamValue& Declaration::add(std::string_view name, ParamKind kind, uint32_t usage, const Texts& texts) {
    RvcVantrelParamValue& value = *record_.setRunParam(name, kind, false);
    value.usage = usage;
    ParamDescription description = value.description();
    description.displayName = textOr(texts.name, name);
    description.description = textOr(texts.description, "");
    description.order = ++count_;
    value.describe(std::move(description));
    return value;
}

void Declaration::add(const Length& length) {
    add(length.name, ParamKind::real, Usage::input, length.texts)
        .set(drawingLength(drawing_, length.metres, length.feet));
}

void Declaration::add(const Choice& choice) {
    RvcVantrelParamValue& value = add(choice.name, ParamKind::integer, Usage::input, choice.texts);
    value.set(choice.otherwise);
    ParamDescription description = value.description();
    for (const auto& [name, text] : choice.values)
        if (!name.empty())
            description.choices.push_back(
                {std::string(name), textOr(text, name), static_cast<int32_t>(description.choices.size())});
    value.describe(std::move(description));
}

void Declaration::add(const Target& target) {
    add(target.name, ParamKind::integer, Usage::input).set(static_cast<int32_t>(target.kind));
}

CrossSection::CrossSection(RvcSubassemblyData& record, const Place& place, const RvcDbRoadwayState* state)
    : record_(record),
      state_(state),
      place_(place),
      direction_((*this)[side] == 1 ? -1 : 1) {
    if (const auto alignment = open<RvcDbAlignment>(place.alignment, Access::read))
        line_ = SectionLine::at(alignment->curve(), place.station, place.road);
}

double CrossSection::operator[](const Length& length) const {
    const auto found = record_.findParam(length.name, ParamKind::real);
    const double* given = found ? found.value->getIf<double>() : nullptr;
    return given ? *given : drawingLength(state_ ? state_->database() : nullptr, length.metres, length.feet);
}

bool CrossSection::isDriven(const Length& length) const {
    const auto found = record_.findParam(length.name, ParamKind::real);
    return found && found.value->isDriven;
}

/// Ends code that draws for ever, before it has taken all memory.
static void expectSane(uint32_t index) {
    constexpr uint32_t most = 100'000;
    if (index >= most) throw std::length_error("It draws more than any cross-section has.");
}

CrossSection::Point CrossSection::point(double offset, double elevation, const CodeList& codes) {
    const uint32_t index = record_.addPoint(direction_ * offset, elevation);
    expectSane(index);
    record_.point(index)->codes = codes;
    return {offset, elevation, index};
}

uint32_t CrossSection::link(const Point& from, const Point& to, const CodeList& codes) {
    const uint32_t index = record_.addLink(from.index, to.index);
    if (index == noIndex) throw std::invalid_argument("A link needs two points of its cross-section.");
    expectSane(index);
    record_.link(index)->codes = codes;
    return index;
}

uint32_t CrossSection::shape(std::span<const uint32_t> links, const CodeList& codes) {
    const uint32_t index = record_.addShape();
    expectSane(index);
    record_.shape(index)->linkIndices = IndexList(links);
    record_.shape(index)->codes = codes;
    return index;
}

/// Where links with a code end that were drawn before, straight above or below the point at which the subassembly
/// hangs: in the section from which it hangs, or in the first one up the chain that has such links. On the baseline
/// those that hang there too count.
std::optional<double> CrossSection::endOfLinksBefore(std::string_view code) const {
    if (!state_) return std::nullopt;
    const RvcRoadwayStateData& sections = state_->imp().data;
    const RvcAssemblyData& assembly = sections.getAssemblyData();
    const CxDbObjectId own = state_->imp().context.subassemblyId;

    PlanVector hinge; // as the section sees it that is looked at
    CxDbObjectId id = own;
    for (size_t steps = sections.records().size(); steps > 0; --steps) {
        const RvcAssemblyReferencePair* entry = assembly.findSubassemblyEntry(id);
        if (!entry) return std::nullopt;
        hinge = hinge + PlanVector{entry->offset, entry->elevation};
        id = entry->parent.id();
        if (id.isNull()) return endOfLinksOnBaseline(sections, own, hinge, code);
        const RvcSubassemblyData* section = sections.getSubassemblyData(id);
        if (!section) return std::nullopt;
        if (const auto* point = section->attachmentPoint(entry->pointIndex))
            hinge = hinge + PlanVector{point->y, point->z};
        const LinkEnds ends = linkEndsAt(*section, hinge.x, code);
        if (ends.hasLinks) return ends.lowest ? std::optional(*ends.lowest - hinge.y) : std::nullopt;
    }
    return std::nullopt;
}

void CrossSection::join(const Point& begin, std::string_view code) {
    const std::optional<double> end = endOfLinksBefore(code);
    if (!end || std::abs(*end - begin.elevation) <= CxGeContext::gTol.equalPoint) return;
    const Point foot = point(begin.offset, *end);
    record_.point(foot.index)->setHidden(true); // nothing hangs there
    link(foot, begin, {std::string(code)});
}

/// An offset baseline without an alignment of its own measures its offsets from that of the road, beside which it lies.
bool CrossSection::isOnBaseline() const {
    double offset = place_.offset;
    if (state_ && !state_->imp().context.baselineName.empty())
        if (const auto place = state_->imp().data.offsetElevationAbove({}, state_->imp().context.subassemblyId))
            offset = place->offset;
    return std::abs(offset) <= CxGeContext::gTol.equalPoint;
}

bool CrossSection::isAlongCurbReturn() const {
    const auto line = open<RvcDbAlignment>(place_.alignment, Access::read);
    return line && line->curbReturnData();
}

bool CrossSection::hangsAt(std::string_view code) const {
    if (!state_) return false;
    const RvcRoadwayStateData& sections = state_->imp().data;
    const auto* entry = sections.getAssemblyData().findSubassemblyEntry(state_->imp().context.subassemblyId);
    const auto* parent = entry ? sections.getSubassemblyData(entry->parent.id()) : nullptr;
    const auto* point = parent ? parent->attachmentPoint(entry->pointIndex) : nullptr;
    return point && point->codes.contains(code);
}

void CrossSection::explainBy(Scheme scheme) {
    record_.setLayoutKind(static_cast<uint32_t>(scheme));
    record_.setRunStatus({RvcSubassemblyRunStatus::layoutScheme});
}

void CrossSection::leaveOutFollowing() { record_.setRunStatus({RvcSubassemblyRunStatus::stopDependents}); }

/// Keeps a mark as a point parameter in the coordinates of the drawing, which all baselines share.
void CrossSection::mark(std::string_view name, const Point& point) {
    if (!line_) return;
    CxGePoint3d place = line_->pointAt(place_.offset + direction_ * point.offset);
    place.z = levelAt(point.offset) + point.elevation;
    auto* parameter = record_.setRunParam(name, ParamKind::point, false);
    parameter->usage = Usage::output;
    parameter->set(place);
}

std::optional<CrossSection::Point> CrossSection::marked(std::string_view name) const {
    const auto place = state_ && line_ ? state_->getPointParam(name, true) : std::nullopt;
    if (!place) return std::nullopt;
    return Point{offsetOf(*place), place->z - levelAt(offsetOf(*place)), noIndex};
}

/// The elevation in the drawing from which a point at an offset counts: where the subassembly hangs, or as much above
/// the corner at which sections meet there.
double CrossSection::levelAt(double offset) const {
    const double level = line_ ? line_->stationAt(place_.offset + direction_ * offset) : place_.station;
    if (level == place_.station) return place_.elevation;
    const auto profile = open<RvcDbVAlignment>(place_.profile, Access::read);
    if (!profile) return place_.elevation;
    return place_.elevation + profile->elevationAt(level).value_or(0) -
           profile->elevationAt(place_.station).value_or(0);
}

/// The offset of a place, straight across the road from where the subassembly hangs.
double CrossSection::offsetOf(const CxGePoint3d& place) const {
    return direction_ * (line_->offsetOf(place) - place_.offset);
}

std::optional<CrossSlopes> CrossSection::superelevation(AlignmentSide side) const {
    const auto alignment = open<RvcDbAlignment>(place_.alignment, Access::read);
    return alignment ? alignment->crossSlopesAt(place_.station, side) : std::nullopt;
}

std::optional<CrossSlopes> CrossSection::superelevation() const { return superelevation(sideTowards(1)); }

void CrossSection::turnWithRoad(const Point& crown, const Point& left, const Point& right) {
    turnWithRoad();
    axisOfRotation_.pivotIndex = static_cast<int32_t>(crown.index);
    const auto alignment = open<RvcDbAlignment>(place_.alignment, Access::read);
    const auto axis = alignment ? alignment->axisOfRotationAt(place_.station) : std::nullopt;
    if (!axis) return;
    axisOfRotation_.hasOffsets = true;
    axisOfRotation_.secondOffset = isPivotLeft(*axis) ? left.offset : right.offset;
}

/// The object that the user has chosen for a target; of several the run setup has left one.
TesObjectReference CrossSection::object(const Target& target) const {
    constexpr ParamKind kinds[] = {ParamKind::surface, ParamKind::alignment, ParamKind::profile,
                                   ParamKind::offsetTargets, ParamKind::elevationTargets};
    const auto found = record_.findParam(target.name, kinds[target.kind - 1]);
    if (!found) return {};
    if (const auto* id = found.value->getIf<CxDbObjectId>()) return *id;
    const auto* list = found.value->getIf<std::vector<TesObjectReference>>();
    return list && !list->empty() ? list->front() : TesObjectReference();
}

AlignmentSide CrossSection::sideTowards(int towards) const {
    return direction_ * towards < 0 ? AlignmentSide::left : AlignmentSide::right;
}

std::optional<double> CrossSection::offsetOf(const Target& target, int towards) const {
    const TesObjectReference aim = line_ ? object(target) : TesObjectReference();
    if (aim.isEmpty()) return std::nullopt;
    // The search begins at the baseline, or at the hinge where that lies on the other side of it
    const double from = direction_ * towards * place_.offset < 0 ? place_.offset : 0;
    const TargetPoint found = closestPointOnTargetCached(aim, station(), from, sideTowards(towards));
    if (found.status != Crvx::eOk) return std::nullopt;
    return offsetOf(found.point);
}

double CrossSection::width(const Target& edge, const Length& otherwise, int towards) const {
    const std::optional<double> offset = offsetOf(edge, towards);
    return offset ? std::max(towards * *offset, 0.0) : (*this)[otherwise];
}

std::optional<double> CrossSection::elevationOf(const Target& target) const {
    const TesObjectReference aim = line_ ? object(target) : TesObjectReference();
    if (aim.isEmpty()) return std::nullopt;
    const TargetValue found = targetElevationAtStation(aim, station(), sideTowards(1));
    return found.status == Crvx::eOk ? std::optional(found.value - place_.elevation) : std::nullopt;
}

std::optional<double> CrossSection::ground(const Target& surface, double offset) const {
    const auto ground = open<RvcDbSurfaceTin>(object(surface).id(), Access::read);
    if (!ground || !line_) return std::nullopt;
    const auto elevation = ground->elevationAt(line_->pointAt(place_.offset + direction_ * offset));
    return elevation ? std::optional(*elevation - levelAt(offset)) : std::nullopt;
}

std::vector<CrossSection::Point> CrossSection::groundLine(const Target& surface, double from, double to) const {
    const auto ground = open<RvcDbSurfaceTin>(object(surface).id(), Access::read);
    if (!ground || !line_) return {};
    std::vector<Point> line;
    const std::vector<CxGePoint3d> chain =
        line_->between(place_.offset + direction_ * from, place_.offset + direction_ * to);
    for (size_t i = 1; i < chain.size(); ++i) {
        const std::vector<CxGePoint3dArray> pieces = ground->surface().cutAlong(chain[i - 1], chain[i]);
        if (pieces.size() != 1) return {};
        for (const CxGePoint3d& place : pieces.front())
            line.push_back({offsetOf(place), place.z - levelAt(offsetOf(place)), noIndex});
    }
    return line;
}

std::optional<CrossSection::Point> CrossSection::meet(const Target& surface, const Point& from, double slope,
                                                      int towards) const {
    const SectionPlace start{place_.station, place_.offset + direction_ * from.offset,
                             levelAt(from.offset) + from.elevation};
    const bool toRight = sideTowards(towards) == AlignmentSide::right;
    const auto [status, hit] = RvcDbRoadwayState::slopeToSurface(object(surface).id(), place_.alignment, start, toRight,
                                                                 slope, 0, place_.road, place_.profile);
    if (!hit) return std::nullopt;
    const double offset = direction_ * (hit->offset - place_.offset);
    return Point{offset, hit->elevation - levelAt(offset), noIndex};
}

std::optional<bool> CrossSection::isInCut(const Target& ground) const {
    const std::optional<double> above = this->ground(ground, 0);
    return above ? std::optional(*above > CxGeContext::gTol.equalPoint) : std::nullopt;
}

CrossSection::Point CrossSection::reach(const Target& surface, const Point& from, double slope, int towards) const {
    if (const auto end = meet(surface, from, slope, towards)) return *end;
    // Rounding may put a beginning that lies on the surface behind it
    const auto level = ground(surface, from.offset);
    if (level && std::abs(*level - from.elevation) <= CxGeContext::gTol.equalPoint) return from;
    const char* reason = object(surface).isEmpty() ? "No surface is chosen for \"%s\"."
                                                   : "The slope does not reach the surface that is chosen for \"%s\".";
    throw std::runtime_error(formatText(reason, surface.name));
}

bool Code::run(std::string_view method, CxDbObject& roadwayState) {
    auto& state = static_cast<RvcDbRoadwayState&>(roadwayState);
    RvcCurrentRoadwayState& context = state.imp().context;
    RvcSubassemblyData& record = state.imp().data.provideSubassemblyData(context.subassemblyId);
    if (method == "Draw") {
        RoadStation at = context.place();
        if (state.imp().runMode != RunMode::corridor) at.alignment = {};
        const CxDbObjectId profile = context.isOnOffsetBaseline ? context.profileId : CxDbObjectId();
        CrossSection section(record, {at.alignment, at.station, context.offset, context.elevation, at.road, profile},
                             &state);
        draw(section);
        context.axisOfRotation = section.axisOfRotation();
        return true;
    }
    Declaration declare(record, state.database());
    if (method == "GetLogicalNames") targets(declare);
    if (method == "GetInputParameters") inputs(declare);
    if (method == "GetOutputParameters") outputs(declare);
    return true;
}

} // namespace Subassembly
