#include "platform/solid/skin.h"

#include <algorithm>

namespace Kgm {

namespace {

/// Cuts a flat area with holes into triangles. A loop that touches or crosses itself gives some triangles too.
class AreaTriangles {
public:
    AreaTriangles(const Skin& skin, std::span<const std::span<const Skin::Use>> loops) {
        CxGeVector3d normal;
        for (const Skin::Use use : loops.front())
            normal =
                normal + (skin.points[skin.startOf(use)] - skin.points[skin.startOf(loops.front().front())])
                             .cross(skin.points[skin.endOf(use)] - skin.points[skin.startOf(loops.front().front())]);
        const CxGeVector3d across =
            (std::abs(normal.x) + std::abs(normal.y) > std::abs(normal.z) / 1000 ? normal.perpVector()
                                                                                 : CxGeVector3d{1, 0, 0});
        const CxGeVector3d up = normal.normalized(0).cross(across);
        const CxGePoint3d origin = skin.points[skin.startOf(loops.front().front())];
        for (const auto loop : loops) {
            std::vector<Corner> corners;
            for (const Skin::Use use : loop) {
                const CxGeVector3d offset = skin.points[skin.startOf(use)] - origin;
                corners.push_back({int32_t(skin.startOf(use)), {offset.dot(across), offset.dot(up)}});
            }
            outline_.empty() ? void(outline_ = std::move(corners)) : addHole(corners);
        }
    }

    void addTo(std::vector<int32_t>& faces) {
        size_t at = 0, refused = 0;
        while (outline_.size() > 2) {
            const size_t count = outline_.size();
            const Corner &before = outline_[(at + count - 1) % count], &corner = outline_[at % count],
                         &after = outline_[(at + 1) % count];
            if (refused < count && !isEar(before, corner, after)) {
                ++at, ++refused;
                continue;
            }
            if (area(before.place, corner.place, after.place) != 0)
                faces.insert(faces.end(), {3, before.point, corner.point, after.point});
            outline_.erase(outline_.begin() + long(at % count));
            refused = 0;
        }
    }

private:
    struct Corner {
        int32_t point;
        CxGePoint2d place;
    };
    static double area(const CxGePoint2d& a, const CxGePoint2d& b, const CxGePoint2d& c) {
        return (b - a).cross(c - a);
    }

    bool isEar(const Corner& a, const Corner& b, const Corner& c) const {
        if (area(a.place, b.place, c.place) <= 0) return area(a.place, b.place, c.place) == 0;
        return std::ranges::none_of(outline_, [&](const Corner& other) {
            const CxGePoint2d& p = other.place;
            if (p == a.place || p == b.place || p == c.place) return false;
            return area(a.place, b.place, p) >= 0 && area(b.place, c.place, p) >= 0 && area(c.place, a.place, p) >= 0;
        });
    }

    bool isInTheWay(const CxGePoint2d& from, const CxGePoint2d& to, const std::vector<Corner>& loop) const {
        for (size_t i = 0; i < loop.size(); ++i) {
            const CxGePoint2d &a = loop[i].place, &b = loop[(i + 1) % loop.size()].place;
            if (a == from || a == to || b == from || b == to) continue;
            if (area(from, to, a) * area(from, to, b) <= 0 && area(a, b, from) * area(a, b, to) <= 0) return true;
        }
        return false;
    }

    /// Joins a hole to the outline by a cut there and back, the shortest one that crosses nothing.
    void addHole(const std::vector<Corner>& hole) {
        size_t bestCorner = 0, bestOfHole = 0;
        double best = std::numeric_limits<double>::max();
        for (size_t i = 0; i < outline_.size(); ++i)
            for (size_t k = 0; k < hole.size(); ++k) {
                const double distance = outline_[i].place.distanceTo(hole[k].place);
                if (distance >= best || isInTheWay(outline_[i].place, hole[k].place, outline_) ||
                    isInTheWay(outline_[i].place, hole[k].place, hole))
                    continue;
                best = distance;
                bestCorner = i;
                bestOfHole = k;
            }
        std::vector<Corner> detour;
        for (size_t k = 0; k <= hole.size(); ++k)
            detour.push_back(hole[(bestOfHole + k) % hole.size()]);
        detour.push_back(outline_[bestCorner]);
        outline_.insert(outline_.begin() + long(bestCorner) + 1, detour.begin(), detour.end());
    }

    std::vector<Corner> outline_;
};

} // namespace

Mesh Body::mesh() const {
    Mesh mesh;
    if (!content_) return mesh;
    mesh.points = skin_->points;
    forEachPatch(*skin_, [&](const Skin::Patch& patch, std::span<const std::span<const Skin::Use>> loops) {
        if (patch.isRuled) {
            const auto [a, b, c, d] = patch.corners;
            for (const auto& [p, q, r] : {std::array{a, b, c}, std::array{a, c, d}})
                mesh.faces.insert(mesh.faces.end(), {3, int32_t(p), int32_t(q), int32_t(r)});
        } else
            AreaTriangles(*skin_, loops).addTo(mesh.faces);
    });
    return mesh;
}

} // namespace Kgm
