// Alignments that are made from other curves.
#include "platform/alignments/alignment.h"
#include "platform/featurelines/feature_line.h"

#include <cmath>

namespace {

void appendPiece(const CurvePiece& piece, std::vector<PlanVertex>& vertices) {
    if (const auto* arc = std::get_if<CxGeCircArc3d>(&piece)) {
        vertices.push_back({pointAt(piece, 0).inPlan(), std::copysign(std::tan(arc->sweep() / 4), arc->normal.z)});
        return;
    }
    // The piece is an ellipse, which only a tilted arc becomes in plan: chords take its place.
    CxGePoint3dArray points = pointsAlong({piece}, 0.0001);
    points.pop_back();
    for (const CxGePoint3d& point : points)
        vertices.push_back({point.inPlan()});
}

std::vector<PlanVertex> verticesOf(const CurvePath& plan) {
    std::vector<PlanVertex> vertices;
    for (const CurvePiece& piece : plan)
        appendPiece(piece, vertices);
    if (!plan.empty()) vertices.push_back({pointAt(plan.back(), 1).inPlan()});
    return vertices;
}

} // namespace

std::shared_ptr<RvcDbAlignment> RvcDbAlignment::fromCurve(const CxDbEntity& entity, const CxGeMatrix3d& placement) {
    CurvePath plan;
    if (const auto* line = dynamic_cast<const RvcDbFeatureLine*>(&entity))
        plan = line->planPath(); // its elevation points are no vertices
    else if (const auto* curve = dynamic_cast<const CxDbCurve*>(&entity))
        plan = inPlan(curve->geometry());
    if (placement != CxGeMatrix3d()) plan = inPlan(transformed(plan, placement));
    const auto vertices = verticesOf(plan);
    return std::make_shared<RvcDbAlignment>(AlignmentPath::through(vertices));
}
