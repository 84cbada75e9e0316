// Transforms of space and plan, for column vectors: a * b does b first.
#pragma once

#include "platform/geometry/point.h"

#include <array>
#include <optional>

struct Plane;

class CxGeMatrix3d {
public:
    struct CoordSystem {
        CxGePoint3d origin;
        CxGeVector3d x, y, z;
    };

    /// The identity.
    CxGeMatrix3d() = default;
    static CxGeMatrix3d translation(const CxGeVector3d& offset);
    static CxGeMatrix3d rotation(double angle, const CxGeVector3d& axis, const CxGePoint3d& centre = {});
    static CxGeMatrix3d scaling(double factor, const CxGePoint3d& centre = {});
    static CxGeMatrix3d mirroring(const Plane& plane);
    /// The transform that takes the standard axes and origin to the given ones.
    static CxGeMatrix3d fromCoordSystem(const CoordSystem& system);

    /// The entry in a row and column; the translation stands in column 3. Singular matrices are allowed.
    double& operator()(int row, int column) { return entries_[row][column]; }
    double operator()(int row, int column) const { return entries_[row][column]; }

    CxGeMatrix3d operator*(const CxGeMatrix3d& first) const;
    CxGePoint3d operator*(const CxGePoint3d& point) const {
        return {along(0, point) + entries_[0][3], along(1, point) + entries_[1][3], along(2, point) + entries_[2][3]};
    }
    /// The vector turned and scaled, but not moved.
    CxGeVector3d operator*(const CxGeVector3d& vector) const {
        return {along(0, vector), along(1, vector), along(2, vector)};
    }

    /// The inverse transform; none for a singular matrix.
    std::optional<CxGeMatrix3d> inverse() const;
    CoordSystem getCoordSystem() const;
    bool isEqualTo(const CxGeMatrix3d& other, double tolerance = CxGeContext::gTol.equalPoint) const;
    /// Whether the transform only turns, moves, mirrors and scales evenly.
    bool isUniformOrthogonal() const;
    /// By how much the transform enlarges everything; exactly 1 where only rounding says otherwise. None: it distorts,
    /// or something upright does not stay so.
    std::optional<double> uprightScale() const;
    /// Whether what turns to the left in plan turns to the right afterwards.
    bool mirrorsPlan() const;
    bool operator==(const CxGeMatrix3d&) const = default;

private:
    template <class Vector> double along(int row, const Vector& vector) const {
        return entries_[row][0] * vector.x + entries_[row][1] * vector.y + entries_[row][2] * vector.z;
    }

    std::array<std::array<double, 4>, 4> entries_{{{1, 0, 0, 0}, {0, 1, 0, 0}, {0, 0, 1, 0}, {0, 0, 0, 1}}};
};

class CxGeMatrix2d {
public:
    CxGeMatrix2d() = default;
    static CxGeMatrix2d translation(const PlanVector& offset);
    static CxGeMatrix2d rotation(double angle, const CxGePoint2d& centre = {});
    static CxGeMatrix2d scaling(double factor, const CxGePoint2d& centre = {});

    /// The entry in a row and column; the translation stands in column 2.
    double& operator()(int row, int column) { return entries_[row][column]; }
    double operator()(int row, int column) const { return entries_[row][column]; }

    CxGeMatrix2d operator*(const CxGeMatrix2d& first) const;
    CxGePoint2d operator*(const CxGePoint2d& point) const;
    bool operator==(const CxGeMatrix2d&) const = default;

private:
    std::array<std::array<double, 3>, 3> entries_{{{1, 0, 0}, {0, 1, 0}, {0, 0, 1}}};
};
