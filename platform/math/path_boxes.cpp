#include "platform/math/path_boxes.h"

#include <algorithm>

PlanBoxTree boxesAround(const CurvePath& path, double margin) {
    std::vector<PlanBox> boxes;
    for (const CurvePiece& piece : path) {
        const CxDbExtents extents = extentsOf(piece);
        boxes.push_back({extents.minPoint().inPlan(), extents.maxPoint().inPlan()});
        boxes.back().expandBy(margin);
    }
    return PlanBoxTree(boxes);
}

std::vector<size_t> boxesAlong(const PlanBoxTree& boxes, const CxGePoint2d& from, const PlanVector& along) {
    const LineDirection direction(along);
    std::vector<size_t> passed;
    const auto bound = [&](const PlanBox& box) {
        const LineStretch stretch = box.stretchOf(from, direction);
        return stretch.start <= stretch.end ? 0 : PlanBox::nowhere;
    };
    boxes.search(0, bound, [&](size_t number) {
        passed.push_back(number);
        return 0.0;
    });
    std::ranges::sort(passed);
    return passed;
}
