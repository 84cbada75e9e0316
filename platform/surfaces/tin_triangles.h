// The triangles of a surface, made when somebody asks for them.
#pragma once

#include "platform/surfaces/nearby_triangles.h"
#include "platform/surfaces/tin_builder.h"

#include <memory>
#include <optional>

/// The triangles that follow from data as they were at one time. All copies of a surface share them.
class TinTriangles {
public:
    struct Source {
        CopyOnWrite<TinData> data;
        RvcSurface::Boundaries boundaries;
        std::shared_ptr<const TinBuilder> uncut; // the triangles before boundaries cut them, if they are known
        std::optional<double> longestSide = {}, widestAngle = {}; // that triangles at the border may have
    };
    explicit TinTriangles(Source source) : source_(std::move(source)) {}
    explicit TinTriangles(TriangleMesh mesh) : all_(std::move(mesh)) {}

    const SurfaceMesh& all() const {
        if (!all_) make();
        return *all_;
    }
    /// See SurfaceMesh::cutAlong. The first cuts make only the triangles nearby.
    std::vector<CxGePoint3dArray> cutAlong(const CxGePoint3d& from, const CxGePoint3d& to) const;
    /// The triangles before boundaries cut them. Null: they are not made yet, or nothing cuts them.
    const std::shared_ptr<const TinBuilder>& uncut() const { return source_.uncut; }

private:
    void make() const;

    mutable Source source_;
    mutable std::optional<SurfaceMesh> all_;
    mutable std::optional<NearbyTriangles> nearby_; // until all are made
};
