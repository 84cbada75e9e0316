/*
 * Puts the pieces of a path into a tree of boxes and picks boxes with yes-or-no tests; the numbers
 * found are places in the path.
 */
#include "platform/geometry/path_boxes.h"

#include <algorithm>

PlanBoxTree boxesAround(const CurvePath& path, double margin) {
    std::vector<PlanBox> boxes;
    for (const CurvePiece& piece : path) {
        boxes.push_back(PlanBox::around(extentsOf(piece)));
        boxes.back().expandBy(margin);
    }
    return PlanBoxTree(boxes);
}

template <class Test> static std::vector<size_t> boxesThatPass(const PlanBoxTree& boxes, Test passes) {
    std::vector<size_t> found;
    // A box that fails costs infinity, which drops its whole branch, so a test must pass a box if
    // it passes any inside it. The limit stays 0, so no hit ends the search.
    boxes.search(
        0, [&](const PlanBox& box) { return passes(box) ? 0 : PlanBox::nowhere; },
        [&](size_t number) {
            found.push_back(number);
            return 0.0;
        });
    std::ranges::sort(found);
    return found;
}

std::vector<size_t> boxesAlong(const PlanBoxTree& boxes, const CxGePoint2d& from, const PlanVector& along) {
    return boxesThatPass(boxes, [&, direction = LineDirection(along)](const PlanBox& box) {
        const LineStretch stretch = box.stretchOf(from, direction);
        // Equal ends count too: the line may just touch a corner.
        return stretch.start <= stretch.end;
    });
}

std::vector<size_t> boxesTouching(const PlanBoxTree& boxes, const PlanBox& other) {
    return boxesThatPass(boxes, [&](const PlanBox& box) { return box.touches(other); });
}
