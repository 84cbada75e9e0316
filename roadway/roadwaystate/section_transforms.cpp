#include "roadway/roadwaystate/section_transforms.h"

#include "platform/geometry/fuzzy.h"
#include "platform/host/db/field_list.h"

#include <cmath>

using namespace RvcGeUtils;

void RvcSectionTransform::fields(FieldList& file) {
    file.value(matrix);
    file.value(point);
    file.valueSince(1220, edgeDrop, 0);
}

namespace {

constexpr double rounding = 1e-6; // far from the origin of the drawing

CxGePoint2d between(const CxGePoint2d& from, const CxGePoint2d& to, double share) {
    return {std::lerp(from.x, to.x, share), std::lerp(from.y, to.y, share)};
}

} // namespace

auto RvcSectionSideTransforms::moved(const CxGePoint3d& point, double offset, const CxGePoint2d& centre) const
    -> std::optional<Moved> {
    const double tolerance = CxGeContext::gTol.equalPoint;
    const bool isLeft = offset < 0;
    const std::optional<RvcSectionTransform>& side = isLeft ? left : right;
    if (!side || fuzzyEqual(offset, 0, tolerance)) return {};
    const double bound = isLeft ? -excludedLow : excludedHigh, beside = std::abs(offset);
    const CxGePoint2d edge = between(centre, point.inPlan(), bound / beside), newEdge = side->matrix * edge;
    if (excludes && isAbsolute && fuzzyLessThanEq(beside, bound, tolerance)) {
        if (!(bound < 1e100) || (side->edgeDrop == 0 && edge.isEqualTo(newEdge, rounding)))
            return {}; // all of it stays
        const PlanVector way = (newEdge - edge) * (beside / bound);
        return Moved{{point.x + way.x, point.y + way.y, point.z - side->edgeDrop * beside / bound}, false};
    }
    const CxGePoint2d plan = side->matrix * point.inPlan(), end = side->point.inPlan();
    if (isAbsolute && (bound >= 0 || !excludes)) {
        if (plan.isEqualTo(end, rounding)) return Moved{side->point, true};
        const double lowered =
            side->edgeDrop != 0 ? side->edgeDrop * plan.distanceTo(end) / newEdge.distanceTo(end) : 0;
        return Moved{{plan.x, plan.y, point.z - lowered}, false};
    }
    const double reach = centre.distanceTo(end);
    const double share = reach > tolerance ? std::min(centre.distanceTo(plan) / reach, 1.0) : 1;
    return Moved{{plan.x, plan.y, point.z - share * side->point.z}, false};
}

void RvcSectionSideTransforms::fields(FieldList& file) {
    file.optional(left);
    file.optional(right);
    file.value(excludedLow);
    file.value(excludedHigh);
    file.value(isAbsolute);
    file.value(excludes);
}
