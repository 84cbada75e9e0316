#include "platform/geometry/conic.h"

#include "platform/geometry/fuzzy.h"

#include <algorithm>

namespace {

/// The zeros of a polynomial between -1 and 1, in order.
template <size_t degree> struct Zeros {
    std::array<double, degree> places;
    size_t count = 0;

    /// Finds the zeros. Coefficients go from the constant up. Between two zeros of the derivative lies one at most.
    explicit Zeros(const std::array<double, degree + 1>& polynomial) {
        std::array<double, degree> derivative;
        for (size_t i = 0; i < degree; ++i)
            derivative[i] = double(i + 1) * polynomial[i + 1];
        double from = -1, atFrom = value(polynomial, from);
        const auto goOnTo = [&](double to) {
            const double atTo = value(polynomial, to);
            if ((atFrom >= 0) != (atTo >= 0)) add(between(polynomial, derivative, from, to));
            from = to;
            atFrom = atTo;
        };
        if constexpr (degree > 1) {
            const Zeros<degree - 1> turns(derivative);
            for (size_t i = 0; i < turns.count; ++i)
                goOnTo(turns.places[i]);
        }
        goOnTo(1);
    }

private:
    template <size_t size> static double value(const std::array<double, size>& polynomial, double x) {
        double sum = 0;
        for (size_t i = size; i-- > 0;)
            sum = sum * x + polynomial[i];
        return sum;
    }

    /// The zero in an interval, by Newton's steps, and halving where they leave the interval.
    static double between(const std::array<double, degree + 1>& polynomial,
                          const std::array<double, degree>& derivative, double from, double to) {
        const bool falls = value(polynomial, from) >= 0;
        double zero = (from + to) / 2;
        for (int step = 0; step < 60; ++step) {
            const double here = value(polynomial, zero);
            if (here == 0) break;
            ((here >= 0) == falls ? from : to) = zero;
            double next = zero - here / value(derivative, zero);
            if (!(next > from && next < to)) next = (from + to) / 2;
            const bool done = std::abs(next - zero) <= 1e-16;
            zero = next;
            if (done) break;
        }
        return zero;
    }

    void add(double place) {
        if (count < degree) places[count++] = place;
    }
};

} // namespace

Conic::Conic(const CxGeCircArc3d& arc)
    : centre(arc.centre),
      u(arc.reference * arc.radius),
      v(arc.normal.cross(arc.reference) * arc.radius),
      from(arc.startAngle),
      sweep(arc.sweep()) {}

Conic::Conic(const EllipseArc& arc)
    : centre(arc.centre),
      u(arc.major),
      v(arc.minor),
      from(arc.startAngle),
      sweep(arc.sweep()) {}

std::optional<double> Conic::shareOf(double angle) const {
    const double covered = RvcGeUtils::normalizeAngle(angle - from);
    if (covered <= sweep) return sweep > 0 ? covered / sweep : 0;
    return {};
}

bool Conic::isCircle() const {
    const double a = u.dot(u), b = v.dot(v);
    return std::abs(a - b) <= 1e-10 * a && std::abs(u.dot(v)) <= 1e-10 * a;
}

bool Conic::isFlat() const { return u.cross(v).length() <= 1e-12 * (u.dot(u) + v.dot(v)); }

std::vector<double> Conic::turningShares() const {
    const CxGeVector3d direction = (u.length() > v.length() ? u : v).normalized(0);
    const double farthest = std::atan2(v.dot(direction), u.dot(direction));
    std::vector<double> shares{0};
    for (double angle = farthest + std::numbers::pi * std::ceil((from - farthest) / std::numbers::pi);
         angle < from + sweep; angle += std::numbers::pi)
        if (const double share = (angle - from) / sweep; share > 1e-12 && share < 1 - 1e-12) shares.push_back(share);
    shares.push_back(1);
    return shares;
}

double TrigPolynomial::operator()(double angle) const {
    const double c = std::cos(angle), s = std::sin(angle);
    return constant + c1 * c + s1 * s + c2 * (c - s) * (c + s) + s2 * 2 * c * s;
}

TrigPolynomial::Roots TrigPolynomial::roots(double from, double to) const {
    Roots roots;
    if (c1 == 0 && s1 == 0 && c2 == 0 && s2 == 0) return roots;
    // Written in the tangent of half the angle, the function is a polynomial. Each half of the circle gets one of its
    // own, so that no zero lies far out.
    for (const double side : {1, -1}) {
        const double c = side * c1, s = side * s1;
        const Zeros<4> tangents(
            {constant + c + c2, 2 * s + 4 * s2, 2 * constant - 6 * c2, 2 * s - 4 * s2, constant - c + c2});
        for (size_t i = 0; i < tangents.count; ++i) {
            const double angle = 2 * std::atan(tangents.places[i]) + (side > 0 ? 0 : std::numbers::pi);
            const double placed = from + RvcGeUtils::normalizeAngle(angle - from);
            if (placed <= to && roots.count < roots.angles.size()) roots.angles[roots.count++] = placed;
        }
    }
    std::sort(roots.angles.begin(), roots.angles.begin() + roots.count);
    return roots;
}
