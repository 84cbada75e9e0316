/*
 * Builds transforms, chains them, inverts them and reads properties back from them. Rotations,
 * scalings and mirrorings are first filled in as if about the origin, then about() shifts them to
 * their real centre. Space and plan share one template for products. The questions about a matrix
 * in space take its columns as axes, through getCoordSystem().
 */
#include "platform/geometry/matrix.h"

#include "platform/geometry/plane.h"

namespace {

/// The transform that does the same, but about the centre in place of the origin.
CxGeMatrix3d about(const CxGePoint3d& centre, const CxGeMatrix3d& transform) {
    // Read from the right: the centre goes to the origin, the transform acts there, and the centre
    // goes back. Scaling by 2 about x = 3 takes x = 5 to 2, then 4, then 7.
    const CxGeVector3d offset = centre - CxGePoint3d{};
    return CxGeMatrix3d::translation(offset) * transform * CxGeMatrix3d::translation(-offset);
}

CxGeMatrix2d about(const CxGePoint2d& centre, const CxGeMatrix2d& transform) {
    const PlanVector offset = centre - CxGePoint2d{};
    return CxGeMatrix2d::translation(offset) * transform * CxGeMatrix2d::translation(-offset);
}

template <int size, class Matrix> Matrix product(const Matrix& a, const Matrix& b) {
    // The result is a separate matrix, so an operand may be multiplied by itself; its identity
    // entries are all overwritten.
    Matrix result;
    for (int row = 0; row < size; ++row)
        for (int column = 0; column < size; ++column) {
            double sum = 0;
            for (int k = 0; k < size; ++k)
                sum += a(row, k) * b(k, column);
            result(row, column) = sum;
        }
    return result;
}

// The negated comparison makes not-a-number differ from everything, even from itself.
template <int size, class Matrix> bool areEqual(const Matrix& a, const Matrix& b, double tolerance) {
    for (int row = 0; row < size; ++row)
        for (int column = 0; column < size; ++column)
            if (!(std::abs(a(row, column) - b(row, column)) <= tolerance)) return false;
    return true;
}

} // namespace

CxGeMatrix3d CxGeMatrix3d::translation(const CxGeVector3d& offset) {
    CxGeMatrix3d result;
    result(0, 3) = offset.x;
    result(1, 3) = offset.y;
    result(2, 3) = offset.z;
    return result;
}

CxGeMatrix3d CxGeMatrix3d::rotation(double angle, const CxGeVector3d& axis, const CxGePoint3d& centre) {
    // The formula needs an axis of unit length, otherwise it would also distort. For a quarter
    // turn about z, c = 0, s = 1 and t = 1, so the first column becomes (0, 1, 0): x turns to y.
    const CxGeVector3d a = axis.normalized(0);
    const double c = std::cos(angle), s = std::sin(angle), t = 1 - c;
    CxGeMatrix3d result;
    result.entries_ = {{{t * a.x * a.x + c, t * a.x * a.y - s * a.z, t * a.x * a.z + s * a.y, 0},
                        {t * a.x * a.y + s * a.z, t * a.y * a.y + c, t * a.y * a.z - s * a.x, 0},
                        {t * a.x * a.z - s * a.y, t * a.y * a.z + s * a.x, t * a.z * a.z + c, 0},
                        {0, 0, 0, 1}}};
    return about(centre, result);
}

CxGeMatrix3d CxGeMatrix3d::scaling(double factor, const CxGePoint3d& centre) {
    CxGeMatrix3d result;
    // The last diagonal entry stays 1, so that translations keep their size. A factor of 0 takes
    // everything to the centre, and inverse() then gives none.
    for (int axis = 0; axis < 3; ++axis)
        result(axis, axis) = factor;
    return about(centre, result);
}

CxGeMatrix3d CxGeMatrix3d::mirroring(const Plane& plane) {
    // Takes away twice the part along the normal. For the normal (0, 0, 1) only z changes its
    // sign, and the opposite normal gives the same matrix.
    const CxGeVector3d n = plane.normal.normalized(0);
    CxGeMatrix3d result;
    result.entries_ = {{{1 - 2 * n.x * n.x, -2 * n.x * n.y, -2 * n.x * n.z, 0},
                        {-2 * n.x * n.y, 1 - 2 * n.y * n.y, -2 * n.y * n.z, 0},
                        {-2 * n.x * n.z, -2 * n.y * n.z, 1 - 2 * n.z * n.z, 0},
                        {0, 0, 0, 1}}};
    return about(plane.origin, result);
}

CxGeMatrix3d CxGeMatrix3d::fromCoordSystem(const CoordSystem& system) {
    // The axes become columns as they are, neither normalized nor checked for right angles;
    // getCoordSystem() reads them back.
    const auto& [o, x, y, z] = system;
    CxGeMatrix3d result;
    result.entries_ = {{{x.x, y.x, z.x, o.x}, {x.y, y.y, z.y, o.y}, {x.z, y.z, z.z, o.z}, {0, 0, 0, 1}}};
    return result;
}

CxGeMatrix3d CxGeMatrix3d::operator*(const CxGeMatrix3d& first) const { return product<4>(*this, first); }

std::optional<CxGeMatrix3d> CxGeMatrix3d::inverse() const {
    // Gauss-Jordan with the largest pivot of each column.
    CxGeMatrix3d left = *this, right;
    // Each step that turns the left matrix into the identity is repeated on the right one, which
    // starts as the identity and so ends as the inverse.
    for (int column = 0; column < 4; ++column) {
        int pivot = column;
        for (int row = column + 1; row < 4; ++row)
            if (std::abs(left(row, column)) > std::abs(left(pivot, column))) pivot = row;
        // Only an exact zero counts as singular: a scaling by 1e-300 still has an inverse, with
        // entries of about 1e300.
        if (left(pivot, column) == 0 || !std::isfinite(left(pivot, column))) return {};
        // A quarter turn about z has 0 in its first diagonal entry, so without the exchange of
        // rows the division below would fail.
        std::swap(left.entries_[pivot], left.entries_[column]);
        std::swap(right.entries_[pivot], right.entries_[column]);
        const double scale = 1 / left(column, column);
        for (int k = 0; k < 4; ++k) {
            left(column, k) *= scale;
            right(column, k) *= scale;
        }
        for (int row = 0; row < 4; ++row) {
            // Copied beforehand, because the loop overwrites this entry when k reaches the column.
            const double factor = left(row, column);
            if (row == column || factor == 0) continue;
            for (int k = 0; k < 4; ++k) {
                left(row, k) -= factor * left(column, k);
                right(row, k) -= factor * right(column, k);
            }
        }
    }
    return right;
}

CxGeMatrix3d::CoordSystem CxGeMatrix3d::getCoordSystem() const {
    const auto column = [this](int k) { return CxGeVector3d{entries_[0][k], entries_[1][k], entries_[2][k]}; };
    return {CxGePoint3d{} + column(3), column(0), column(1), column(2)};
}

bool CxGeMatrix3d::isEqualTo(const CxGeMatrix3d& other, double tolerance) const {
    return areEqual<4>(*this, other, tolerance);
}

bool CxGeMatrix3d::isUniformOrthogonal() const {
    const auto [origin, x, y, z] = getCoordSystem();
    // Dot products grow with the square of the scale, lengths only with the scale. At a scale of
    // 1000 lengths may differ by 1e-6 and dot products may reach 1e-3.
    const double size = x.length(), tolerance = 1e-9 * size * size;
    return size > 0 && std::abs(y.length() - size) <= 1e-9 * size && std::abs(z.length() - size) <= 1e-9 * size &&
           std::abs(x.dot(y)) <= tolerance && std::abs(x.dot(z)) <= tolerance && std::abs(y.dot(z)) <= tolerance;
}

std::optional<double> CxGeMatrix3d::uprightScale() const {
    constexpr double rounding = 1e-9;
    const CxGeVector3d up = getCoordSystem().z;
    // A z axis that points down is refused too, since no length is below a negative bound. A
    // mirroring in plan passes; mirrorsPlan() tells it apart.
    if (!isUniformOrthogonal() || std::hypot(up.x, up.y) > rounding * up.z) return {};
    return std::abs(up.z - 1) > rounding ? up.z : 1;
}

bool CxGeMatrix3d::mirrorsPlan() const {
    const auto [origin, x, y, z] = getCoordSystem();
    // This is the determinant of the plan part, so heights have no say. Mirroring x gives -1; a
    // plan squeezed to a line gives 0 and does not count as mirrored.
    return x.cross(y).z < 0;
}

CxGeMatrix2d CxGeMatrix2d::translation(const PlanVector& offset) {
    CxGeMatrix2d result;
    result(0, 2) = offset.x;
    result(1, 2) = offset.y;
    return result;
}

CxGeMatrix2d CxGeMatrix2d::rotation(double angle, const CxGePoint2d& centre) {
    const double c = std::cos(angle), s = std::sin(angle);
    CxGeMatrix2d result;
    // A positive angle turns the x axis towards the y axis.
    result.entries_ = {{{c, -s, 0}, {s, c, 0}, {0, 0, 1}}};
    return about(centre, result);
}

CxGeMatrix2d CxGeMatrix2d::scaling(double factor, const CxGePoint2d& centre) {
    CxGeMatrix2d result;
    result(0, 0) = result(1, 1) = factor;
    return about(centre, result);
}

CxGeMatrix2d CxGeMatrix2d::operator*(const CxGeMatrix2d& first) const { return product<3>(*this, first); }

CxGePoint2d CxGeMatrix2d::operator*(const CxGePoint2d& p) const {
    // The bottom row is not read: it is taken to be 0, 0, 1, as the functions here build it.
    const auto& m = entries_;
    return {m[0][0] * p.x + m[0][1] * p.y + m[0][2], m[1][0] * p.x + m[1][1] * p.y + m[1][2]};
}
