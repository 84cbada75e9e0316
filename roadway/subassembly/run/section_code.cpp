#include "roadway/subassembly/run/section_code.h"

#include "platform/base/units.h"
#include "platform/framework/texts.h"
#include "platform/land/alignment.h"
#include "platform/surface/surface_entity.h"
#include "roadway/common/pivot_side.h"
#include "roadway/roadwaystate/roadway_state.h"
#include "roadway/subassembly/run/target_choice.h"

#include <stdexcept>

namespace Subassembly {

/// As drawings keep it: the number of the text, or the text itself.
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
        frame_ = alignment->frameAt(place.station);
}

double CrossSection::operator[](const Length& length) const {
    const auto found = record_.findParam(length.name, ParamKind::real);
    const double* given = found ? found.value->getIf<double>() : nullptr;
    return given ? *given : drawingLength(state_ ? state_->database() : nullptr, length.metres, length.feet);
}

CrossSection::Point CrossSection::point(double offset, double elevation, const CodeList& codes) {
    const uint32_t index = record_.addPoint(direction_ * offset, elevation);
    record_.point(index)->codes = codes;
    return {offset, elevation, index};
}

uint32_t CrossSection::link(const Point& from, const Point& to, const CodeList& codes) {
    const uint32_t index = record_.addLink(from.index, to.index);
    if (index == noIndex) throw std::invalid_argument("A link needs two points of its cross-section.");
    record_.link(index)->codes = codes;
    return index;
}

uint32_t CrossSection::shape(std::span<const uint32_t> links, const CodeList& codes) {
    const uint32_t index = record_.addShape();
    record_.shape(index)->linkIndices = IndexList(links);
    record_.shape(index)->codes = codes;
    return index;
}

void CrossSection::leaveOutFollowing() { record_.setRunStatus({RvcSubassemblyRunStatus::stopDependents}); }

/// Marks are point parameters in the frame of the baseline.
void CrossSection::mark(std::string_view name, const Point& point) {
    auto* parameter = record_.setRunParam(name, ParamKind::point, false);
    parameter->usage = Usage::output;
    parameter->set(CxGePoint3d{0, place_.offset + direction_ * point.offset, place_.elevation + point.elevation});
}

std::optional<CrossSection::Point> CrossSection::marked(std::string_view name) const {
    const auto place = state_ ? state_->getPointParam(name, true) : std::nullopt;
    if (!place) return std::nullopt;
    return Point{direction_ * (place->y - place_.offset), place->z - place_.elevation, noIndex};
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

/// What the user has chosen; of several the run setup has left one.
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
    const TesObjectReference aim = frame_ ? object(target) : TesObjectReference();
    if (aim.isEmpty()) return std::nullopt;
    const TargetPoint found = closestPointOnEitherSide(aim, place_.alignment, place_.station, sideTowards(towards));
    if (found.status != Crvx::eOk) return std::nullopt;
    const CxGeVector3d right{frame_->direction.y, -frame_->direction.x, 0};
    return direction_ * ((found.point - frame_->point).dot(right) - place_.offset);
}

std::optional<double> CrossSection::elevationOf(const Target& target) const {
    const TesObjectReference aim = frame_ ? object(target) : TesObjectReference();
    if (aim.isEmpty()) return std::nullopt;
    const TargetValue found = targetElevationAtStation(aim, place_.alignment, place_.station, sideTowards(1));
    return found.status == Crvx::eOk ? std::optional(found.value - place_.elevation) : std::nullopt;
}

std::optional<double> CrossSection::ground(const Target& surface, double offset) const {
    const auto ground = open<RvcDbSurfaceTin>(object(surface).id(), Access::read);
    if (!ground || !frame_) return std::nullopt;
    const auto elevation =
        ground->elevationAt(AlignmentCurve::offsetPoint(*frame_, place_.offset + direction_ * offset));
    return elevation ? std::optional(*elevation - place_.elevation) : std::nullopt;
}

std::optional<CrossSection::Point> CrossSection::meet(const Target& surface, const Point& from, double slope,
                                                      int towards) const {
    const SectionPlace start{place_.station, place_.offset + direction_ * from.offset,
                             place_.elevation + from.elevation};
    const bool toRight = sideTowards(towards) == AlignmentSide::right;
    const auto [status, hit] =
        RvcDbRoadwayState::slopeToSurface(object(surface).id(), place_.alignment, start, toRight, slope);
    if (!hit) return std::nullopt;
    return Point{direction_ * (hit->offset - place_.offset), hit->elevation - place_.elevation, noIndex};
}

bool Code::run(std::string_view method, CxDbObject& roadwayState) {
    auto& state = static_cast<RvcDbRoadwayState&>(roadwayState);
    RvcCurrentRoadwayState& context = state.imp().context;
    RvcSubassemblyData& record = state.imp().data.provideSubassemblyData(context.subassemblyId);
    if (method == "Draw") {
        CxDbObjectId alignment;
        if (state.imp().runMode == RunMode::corridor)
            alignment = context.alignmentId.isNull() ? context.baselineAlignmentId : context.alignmentId;
        CrossSection section(record, {alignment, context.station, context.offset, context.elevation}, &state);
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
