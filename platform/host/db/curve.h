// Entities that are a line in space, and the simplest of them.
#pragma once

#include "platform/geometry/crossings.h"
#include "platform/host/db/entity.h"

/// An entity that is a line in space. It says where it runs (`geometry`); all else follows from that. A parameter is
/// the number of a piece plus the share on it.
class CxDbCurve : public CxDbEntity {
public:
    /// The pieces of the curve in order; empty: no curve.
    virtual CurvePath geometry() const { return {}; }
    /// The curve as others cross it; `extended`: its open ends reach on along their tangents.
    virtual ReachingPath reach(bool extended) const { return {geometry(), extended, extended}; }

    virtual double endParameter() const;
    /// The point at a parameter; none outside the curve.
    virtual std::optional<CxGePoint3d> pointAtParameter(double parameter) const;
    /// The first derivative at a parameter; none outside the curve.
    virtual std::optional<CxGeVector3d> tangentAtParameter(double parameter) const;

    /// The point of the curve that is closest to this one; none: no curve.
    std::optional<CxGePoint3d> closestPointTo(const CxGePoint3d& point) const;
    /// How far the point is from the start, along the curve; none: the point is not on the curve.
    std::optional<double> distanceAtPoint(const CxGePoint3d& point) const;
    bool isClosed() const { return ::isClosed(geometry()); }

    bool subWorldDraw(CxGiWorldDraw& out) override;
    Crvx::ErrorStatus subGetGeomExtents(CxDbExtents& extents) const override;
    /// Gives the points where the two curves meet. An entity that is no single curve is asked for its crossings with
    /// this one.
    Crossings subIntersectWith(const CxDbEntity& other, Extend extend, const std::optional<Plane>& projection,
                               int64_t thisMarker, int64_t otherMarker) const override;
    /// Gives snap points. Modes other than `end` answer for the piece that, seen in the view, is nearest to the pick.
    Crvx::ErrorStatus subGetOsnapPoints(const SnapRequest& request, CxGePoint3dArray& points) const override;
};

class CxDbLine : public CxDbCurve {
public:
    explicit CxDbLine(const CxGePoint3d& start = {}, const CxGePoint3d& end = {}) : start(start), end(end) {}
    CxGePoint3d start, end;

    CurvePath geometry() const override { return {LineSegment{start, end}}; }
    Crvx::ErrorStatus subTransformBy(const CxGeMatrix3d& transform) override;
    void fields(FieldList& file) override;
};

/// A line that runs from its base without end. It has no size.
class CxDbRay : public CxDbCurve {
public:
    explicit CxDbRay(const CxGePoint3d& base = {}, const CxGeVector3d& direction = {1, 0, 0})
        : base(base),
          direction(direction) {}
    CxGePoint3d base;
    CxGeVector3d direction;

    CurvePath geometry() const override;
    ReachingPath reach(bool extended) const override { return {geometry(), extended, false}; }
    Crvx::ErrorStatus subGetGeomExtents(CxDbExtents&) const override { return Crvx::eNoExtents; }
    Crvx::ErrorStatus subTransformBy(const CxGeMatrix3d& transform) override;
    void fields(FieldList& file) override;
};

class CxDbPoint : public CxDbEntity {
public:
    explicit CxDbPoint(const CxGePoint3d& position = {}) : position(position) {}
    CxGePoint3d position;

    bool subWorldDraw(CxGiWorldDraw& out) override;
    Crvx::ErrorStatus subGetGeomExtents(CxDbExtents& extents) const override;
    Crvx::ErrorStatus subGetOsnapPoints(const SnapRequest& request, CxGePoint3dArray& points) const override;
    Crvx::ErrorStatus subTransformBy(const CxGeMatrix3d& transform) override;
    void fields(FieldList& file) override;
};
