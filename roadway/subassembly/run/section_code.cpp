#include "roadway/subassembly/run/section_code.h"

#include "platform/host/db/curve.h"
#include "platform/land/alignment.h"
#include "platform/land/profile.h"
#include "platform/surface/surface_entity.h"
#include "roadway/assembly/axis_of_rotation.h"
#include "roadway/roadwaystate/roadway_state.h"

#include <stdexcept>

namespace Subassembly {

RvcVantrelParamValue& Declaration::add(std::string_view name, ParamKind kind, uint32_t usage) {
    RvcVantrelParamValue& value = *record_.setRunParam(name, kind, false);
    value.usage = usage;
    ParamDescription description = value.description();
    description.displayName = name;
    description.order = ++count_;
    value.describe(std::move(description));
    return value;
}

void Declaration::add(const Choice& choice) {
    RvcVantrelParamValue& value = add(choice.name, ParamKind::integer, Usage::input);
    value.set(choice.otherwise);
    ParamDescription description = value.description();
    for (const std::string_view text : choice.values)
        if (!text.empty())
            description.choices.push_back(
                {std::string(text), std::string(text), static_cast<int32_t>(description.choices.size())});
    value.describe(std::move(description));
}

void Declaration::add(const Target& target) {
    add(target.name, ParamKind::integer, Usage::input).set(static_cast<int32_t>(target.kind));
}

CrossSection::CrossSection(RvcSubassemblyData& record, const Place& place, const RvcRoadwayStateData* others)
    : record_(record),
      others_(others),
      place_(place),
      direction_((*this)[side] == 1 ? -1 : 1) {
    if (const auto alignment = open<RvcDbAlignment>(place.alignment, Access::read))
        frame_ = alignment->frameAt(place.station);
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
    if (!others_) return std::nullopt;
    for (const auto& [id, record] : others_->records()) {
        const auto found = record.findParam(name, ParamKind::point);
        const auto place = found ? found.value->get<CxGePoint3d>() : std::nullopt;
        if (place) return Point{direction_ * (place->y - place_.offset), place->z - place_.elevation, noIndex};
    }
    return std::nullopt;
}

std::optional<CrossSlopes> CrossSection::superelevation(AlignmentSide side) const {
    const auto alignment = open<RvcDbAlignment>(place_.alignment, Access::read);
    return alignment ? alignment->crossSlopesAt(place_.station, side) : std::nullopt;
}

std::optional<CrossSlopes> CrossSection::superelevation() const {
    return superelevation(direction_ < 0 ? AlignmentSide::left : AlignmentSide::right);
}

void CrossSection::turnWithRoad(const Point& left, const Point& right) {
    turnWithRoad();
    const auto alignment = open<RvcDbAlignment>(place_.alignment, Access::read);
    const auto axis = alignment ? alignment->axisOfRotationAt(place_.station) : std::nullopt;
    if (!axis) return;
    axisOfRotation_.hasOffsets = true;
    axisOfRotation_.secondOffset = isPivotLeft(*axis) ? left.offset : right.offset;
}

/// What the user has chosen; of several the run setup has left one.
CxDbObjectId CrossSection::object(const Target& target) const {
    constexpr ParamKind kinds[] = {ParamKind::surface, ParamKind::alignment, ParamKind::profile,
                                   ParamKind::offsetTargets, ParamKind::elevationTargets};
    const auto found = record_.findParam(target.name, kinds[target.kind - 1]);
    if (!found) return {};
    if (const auto* id = found.value->getIf<CxDbObjectId>()) return *id;
    const auto* ids = found.value->getIf<std::vector<TesObjectReference>>();
    return ids && !ids->empty() ? ids->front().id() : CxDbObjectId();
}

/// Where the line straight across the road meets a target, first on one side of the alignment, then on the other.
std::optional<CxGePoint3d> CrossSection::across(CxDbObjectId target, int towards) const {
    const auto entity = open<CxDbEntity>(target, Access::read);
    if (!entity || !frame_) return std::nullopt;
    const CxGeVector3d right{frame_->direction.y, -frame_->direction.x, 0};
    for (const double way : {direction_ * towards, -direction_ * towards}) {
        const CxDbRay ray(frame_->point, {way * right.x, way * right.y, 0});
        const auto hits = entity->intersectWith(ray, Extend::none, Plane());
        if (!hits.points.empty()) return hits.points.front();
    }
    return std::nullopt;
}

std::optional<double> CrossSection::offsetOf(const Target& target, int towards) const {
    const auto place = across(object(target), towards);
    if (!place) return std::nullopt;
    const CxGeVector3d right{frame_->direction.y, -frame_->direction.x, 0};
    return direction_ * ((*place - frame_->point).dot(right) - place_.offset);
}

std::optional<double> CrossSection::elevationOf(const Target& target) const {
    const CxDbObjectId id = object(target);
    if (const auto profile = open<RvcDbVAlignment>(id, Access::read)) {
        const auto alignment = open<RvcDbAlignment>(place_.alignment, Access::read);
        const auto other = open<RvcDbAlignment>(profile->alignmentId(), Access::read);
        const auto station = alignment && other ? alignment->stationOn(*other, place_.station) : std::nullopt;
        const auto elevation = station ? profile->elevationAt(*station) : std::nullopt;
        return elevation ? std::optional(*elevation - place_.elevation) : std::nullopt;
    }
    const auto place = across(id, 1);
    return place ? std::optional(place->z - place_.elevation) : std::nullopt;
}

CxGePoint3d CrossSection::inDrawing(double offset, double elevation) const {
    CxGePoint3d point = AlignmentCurve::offsetPoint(*frame_, place_.offset + direction_ * offset);
    point.z = place_.elevation + elevation;
    return point;
}

std::optional<double> CrossSection::ground(const Target& surface, double offset) const {
    const auto ground = open<RvcDbSurfaceTin>(object(surface), Access::read);
    if (!ground || !frame_) return std::nullopt;
    const auto elevation = ground->elevationAt(inDrawing(offset, 0));
    return elevation ? std::optional(*elevation - place_.elevation) : std::nullopt;
}

std::optional<CrossSection::Point> CrossSection::meet(const Target& surface, const Point& from, double slope,
                                                      int towards) const {
    const auto ground = open<RvcDbSurfaceTin>(object(surface), Access::read);
    if (!ground || !frame_) return std::nullopt;
    const CxGePoint3d start = inDrawing(from.offset, from.elevation);
    const double way = direction_ * towards;
    const CxGeVector3d along{way * frame_->direction.y, -way * frame_->direction.x, slope};
    const auto hit = ground->surface().firstHit(start, along);
    if (!hit) return std::nullopt;
    const double distance = std::hypot(hit->x - start.x, hit->y - start.y);
    return Point{from.offset + towards * distance, hit->z - place_.elevation, noIndex};
}

bool Code::run(std::string_view method, CxDbObject& roadwayState) {
    RvcImpRoadwayState& state = static_cast<RvcDbRoadwayState&>(roadwayState).imp();
    const RvcCurrentRoadwayState& context = state.context;
    RvcSubassemblyData& record = state.data.provideSubassemblyData(context.subassemblyId);
    if (method == "Draw") {
        const bool isOnRoad = state.runMode == RunMode::corridor;
        CrossSection section(
            record,
            {isOnRoad ? context.alignmentId : CxDbObjectId(), context.station, context.offset, context.elevation},
            &state.data);
        draw(section);
        state.context.axisOfRotation = section.axisOfRotation();
        return true;
    }
    Declaration declare(record);
    if (method == "GetLogicalNames") targets(declare);
    if (method == "GetInputParameters") inputs(declare);
    if (method == "GetOutputParameters") outputs(declare);
    return true;
}

} // namespace Subassembly
