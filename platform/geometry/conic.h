// Circles and ellipses under one formula, for the files that compute with curves.
#pragma once

#include "platform/geometry/curves.h"

#include <array>
#include <span>

/// An arc of centre + u * cos(angle) + v * sin(angle). The axes need not be perpendicular.
struct Conic {
    CxGePoint3d centre;
    CxGeVector3d u, v;
    double from = 0, sweep = 0;

    explicit Conic(const CxGeCircArc3d& arc);
    explicit Conic(const EllipseArc& arc);
    Conic(const CxGePoint3d& centre, const CxGeVector3d& u, const CxGeVector3d& v, double from, double sweep)
        : centre(centre),
          u(u),
          v(v),
          from(from),
          sweep(sweep) {}

    double angleAt(double share) const { return from + sweep * share; }
    CxGePoint3d at(double angle) const { return centre + u * std::cos(angle) + v * std::sin(angle); }
    CxGeVector3d derivative(double angle) const { return v * std::cos(angle) - u * std::sin(angle); }
    CxGeVector3d normal() const { return u.cross(v).normalized(0); }
    /// The share at which the arc has this angle; none for one outside the arc.
    std::optional<double> shareOf(double angle) const;
    bool isCircle() const;
    /// Whether it is seen from its edge: all of it lies on one line.
    bool isFlat() const;
    /// The shares 0 and 1, and between them those at which a flat arc turns back.
    std::vector<double> turningShares() const;
};

/// The function constant + c1 cos(a) + s1 sin(a) + c2 cos(2a) + s2 sin(2a): distances from conics, and conics in one
/// another's equations, come down to it.
struct TrigPolynomial {
    double constant = 0, c1 = 0, s1 = 0, c2 = 0, s2 = 0;

    double operator()(double angle) const;
    TrigPolynomial derivative() const { return {0, s1, -c1, 2 * s2, -2 * c2}; }

    /// The angles from one to another at which the value is 0, in order, of one turn at most. None when it is 0
    /// everywhere; where it only touches 0 the root may be missing, but the derivative has one there.
    struct Roots {
        std::array<double, 8> angles;
        size_t count = 0;
        const double* begin() const { return angles.data(); }
        const double* end() const { return angles.data() + count; }
    };
    Roots roots(double from, double to) const;
};
