#include "platform/surfaces/tin_triangles.h"

#include <utility>

void TinTriangles::make() const {
    nearby_.reset();
    auto [data, boundaries, uncut, longestSide, widestAngle] = std::exchange(source_, {});
    if (!uncut) {
        const auto made = std::make_shared<TinBuilder>(data->points);
        for (const auto& [first, count] : data->breaklines)
            made->addLine(first, count);
        made->endLines();
        uncut = made;
    }
    const bool areLimited = widestAngle || longestSide;
    TriangleMesh mesh;
    if (areLimited || boundaries.empty()) mesh = uncut->mesh();
    if (widestAngle) mesh.deleteWideAngles(*widestAngle);
    if (longestSide) mesh.deleteLongSides(*longestSide);
    if (!boundaries.empty()) {
        source_.uncut = uncut;
        TinBuilder builder = *uncut;
        if (areLimited) builder.deleteAsIn(mesh);
        const BoundaryEffects effects(boundaries);
        builder.cut(effects.edges());
        builder.deleteHidden([&](const CxGePoint2d& place) { return effects.isVisible(place); });
        mesh = builder.mesh();
    }
    all_.emplace(std::move(mesh));
}

std::vector<CxGePoint3dArray> TinTriangles::cutAlong(const CxGePoint3d& from, const CxGePoint3d& to) const {
    constexpr size_t many = 20000; // points; the triangles of fewer are made before anybody notices
    constexpr size_t share = 8;    // of the points, for the cuts that do without all triangles: they take half as long
    const size_t count = source_.data->points.size();
    if (!all_ && count >= many && !source_.longestSide && !source_.widestAngle) {
        if (!nearby_) nearby_.emplace(*source_.data, source_.boundaries, count / share);
        if (auto cut = nearby_->cutAlong(from, to)) return *std::move(cut);
    }
    return all().cutAlong(from, to);
}
