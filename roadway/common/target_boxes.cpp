#include "roadway/common/target_boxes.h"

#include "platform/geometry/order_in_plan.h"
#include "platform/host/db/curve.h"
#include "platform/profiles/profile.h"

#include <algorithm>

namespace {

constexpr double margin = 0.1; // what lies on the border of a box counts

struct Piece {
    PlanBox box;
    size_t target;
};

} // namespace

TargetBoxes::TargetBoxes(const std::vector<TesObjectReference>& targets) {
    std::vector<std::pair<uint64_t, Piece>> pieces;
    for (size_t i = 0; i < targets.size(); ++i) {
        const auto curve = open<CxDbCurve>(targets[i].id(), Access::read);
        if (!curve || curve->isA()->derivesFrom(desc<RvcDbVAlignment>())) { // a profile lies along its alignment
            others_.push_back(i);
            continue;
        }
        const CxGeMatrix3d placement = targets[i].placement();
        for (const CurvePiece& each : curve->geometry()) {
            Piece piece{PlanBox::around(extentsOf(each).transformed(placement)), i};
            piece.box.expandBy(margin);
            pieces.emplace_back(orderInPlan(piece.box), piece);
        }
    }
    std::ranges::stable_sort(pieces, {}, &std::pair<uint64_t, Piece>::first);
    std::vector<PlanBox> boxes;
    for (const auto& [order, piece] : pieces) {
        boxes.push_back(piece.box);
        targets_.push_back(piece.target);
    }
    boxes_ = PlanBoxTree(boxes);
}
