#include "roadway/roadwaystate/section_transforms.h"

#include "platform/host/db/field_list.h"
#include "platform/math/fuzzy.h"

using namespace RvcGeUtils;

void RvcSectionTransform::fields(FieldList& file) {
    file.value(matrix);
    file.value(point);
}

const RvcSectionTransform* RvcSectionSideTransforms::at(double offset) const {
    const double tolerance = CxGeContext::gTol.equalPoint;
    const std::optional<RvcSectionTransform>& side = offset < 0 ? left : right;
    const bool isExcluded = excludes && isAbsolute && fuzzyGreaterThanEq(offset, excludedLow, tolerance) &&
                            fuzzyLessThanEq(offset, excludedHigh, tolerance);
    return side && !isExcluded && !fuzzyEqual(offset, 0, tolerance) ? &*side : nullptr;
}

std::optional<RvcSectionSideTransforms::Moved> RvcSectionSideTransforms::moved(const CxGePoint3d& point,
                                                                               double offset) const {
    const RvcSectionTransform* side = at(offset);
    if (!side) return {};
    constexpr double rounding = 1e-6; // far from the origin of the drawing
    const CxGePoint2d plan = side->matrix * point.inPlan();
    Moved result{{plan.x, plan.y, point.z}, false};
    if (plan.isEqualTo(side->point.inPlan(), rounding)) {
        result.hasFixedElevation = isAbsolute;
        result.point.z = isAbsolute ? side->point.z : point.z - side->point.z;
    }
    return result;
}

void RvcSectionSideTransforms::fields(FieldList& file) {
    file.optional(left);
    file.optional(right);
    file.value(excludedLow);
    file.value(excludedHigh);
    file.value(isAbsolute);
    file.value(excludes);
}
