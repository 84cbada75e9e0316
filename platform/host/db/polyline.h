// Lines through vertices. The three kinds are classes that class tests tell apart.
#pragma once

#include "platform/host/db/curve.h"

#include <memory>

/// A light line in one plane, with arcs and widths. Vertices lie in the plane with this normal, at this elevation.
class CxDbPolyline : public CxDbCurve {
public:
    struct Vertex {
        CxGePoint2d point;
        /// The tangent of a quarter of the angle of the segment that begins here, positive counter-clockwise.
        double bulge = 0;
        double startWidth = -1, endWidth = -1; // -1: the constant width
        int64_t marker = 0;                    // names the segment while it is drawn; not stored
        void fields(FieldList& file);
    };
    std::vector<Vertex> vertices;
    bool closed = false;
    bool linetypeAlongWhole = false; // dashes run on over the vertices
    double elevation = 0, constantWidth = 0;
    CxGeVector3d normal{0, 0, 1};

    /// The number of segments: one for each vertex that has a next one; a segment without length is a point.
    size_t segmentCount() const;
    CurvePiece segment(size_t index) const;
    /// The transform from the coordinates of the vertices, with the elevation as z, into the world.
    CxGeMatrix3d toWorld() const;

    CurvePath geometry() const override;
    bool subWorldDraw(CxGiWorldDraw& out) override;
    /// Transforms the line. eNotUniform: its arcs would not stay round.
    Crvx::ErrorStatus subTransformBy(const CxGeMatrix3d& transform) override;
    void fields(FieldList& file) override;
};

class CxDb2dPolyline : public CxDbCurve {
public:
    std::vector<CxDbPolyline::Vertex> vertices;
    bool closed = false;
    double elevation = 0;

    /// Makes a polyline with the same look, in no drawing.
    std::unique_ptr<CxDbPolyline> toPolyline() const;

    CurvePath geometry() const override { return toPolyline()->geometry(); }
    bool subWorldDraw(CxGiWorldDraw& out) override;
    /// Transforms the line. eNotUniform: it would not stay level, or its arcs not round.
    Crvx::ErrorStatus subTransformBy(const CxGeMatrix3d& transform) override;
    void fields(FieldList& file) override;
};

/// A line of straight segments in space. One point is allowed.
class CxDb3dPolyline : public CxDbCurve {
public:
    explicit CxDb3dPolyline(CxGePoint3dArray points = {}, bool closed = false)
        : points(std::move(points)),
          closed(closed) {}
    CxGePoint3dArray points;
    bool closed = false;

    /// The area of the line as if closed, in its own plane; none below three points.
    std::optional<double> area() const;

    CurvePath geometry() const override;
    Crvx::ErrorStatus subGetGeomExtents(CxDbExtents& extents) const override;
    Crvx::ErrorStatus subTransformBy(const CxGeMatrix3d& transform) override;
    void fields(FieldList& file) override;
};

/// Whether an object is a polyline of any kind.
bool isPolyline(CxDbObjectId id);
