#include "platform/profiles/profile_curve.h"

#include "platform/alignments/alignment_path.h"
#include "platform/alignments/station_list.h"
#include "platform/common/signature.h"
#include "platform/geometry/fuzzy.h"
#include "platform/geometry/measure.h"
#include "platform/host/db/field_list.h"

#include <algorithm>
#include <cmath>
#include <utility>

namespace {

constexpr double endTolerance = 0.01; // as exactly as people are shown stations, and enter them
constexpr double sliver = 1e-7;       // rounding, where curves follow each other without a straight grade
constexpr double level = 1e-12;       // a grade that only rounding keeps from being 0

double gradeBetween(const ProfilePoint& a, const ProfilePoint& b) {
    return (b.elevation - a.elevation) / (b.station - a.station);
}

} // namespace

bool ProfileCurve::areValid(std::span<const ProfilePoint> points) {
    if (points.size() < 2 || points.front().curveLength != 0 || points.back().curveLength != 0) return false;
    if (!(points.back().station - points.front().station > sliver)) return false;
    for (const auto& [station, elevation, curveLength] : points)
        if (!areMeasures({station, elevation, curveLength}) || curveLength < 0) return false;
    for (size_t i = 1; i < points.size(); ++i) {
        const auto &before = points[i - 1], &after = points[i];
        const double distance = after.station - before.station;
        if (!(distance > 0) || !std::isfinite(gradeBetween(before, after)) ||
            (before.curveLength + after.curveLength) / 2 > distance + sliver)
            return false;
    }
    return true;
}

ProfileCurve::ProfileCurve(std::vector<ProfilePoint> points) {
    if (!areValid(points)) return;
    points_ = std::move(points);
    for (size_t i = 0; i + 1 < points_.size(); ++i) {
        const auto &point = points_[i], &next = points_[i + 1];
        const double grade = gradeBetween(point, next), half = point.curveLength / 2;
        if (half > 0) {
            const double before = gradeBetween(points_[i - 1], point);
            stretches_.push_back(
                {point.station - half, point.elevation - before * half, before, (grade - before) / point.curveLength});
        }
        const bool touchesCurve = half > 0 || next.curveLength > 0;
        if (!touchesCurve || next.station - next.curveLength / 2 > point.station + half + sliver)
            stretches_.push_back({point.station + half, point.elevation + grade * half, grade, 0});
    }
}

double ProfileCurve::endOf(size_t stretch) const {
    return stretch + 1 < stretches_.size() ? stretches_[stretch + 1].station : endStation();
}

const ProfileCurve::Stretch* ProfileCurve::stretchAt(double station) const {
    if (points_.empty() || !RvcGeUtils::fuzzyBetween(station, startStation(), endStation(), endTolerance)) return {};
    const auto next = std::upper_bound(stretches_.begin() + 1, stretches_.end(), station,
                                       [](double value, const Stretch& stretch) { return value < stretch.station; });
    return &*std::prev(next);
}

std::optional<double> ProfileCurve::elevationAt(double station) const {
    const Stretch* stretch = stretchAt(station);
    return stretch ? std::optional(stretch->elevationAt(station)) : std::nullopt;
}

std::optional<double> ProfileCurve::gradeAt(double station) const {
    const Stretch* stretch = stretchAt(station);
    return stretch ? std::optional(stretch->gradeAt(station)) : std::nullopt;
}

std::vector<double> ProfileCurve::sampleStations(uint32_t kinds, double curveFrequency, double from, double to) const {
    from = std::max(from, startStation());
    to = std::min(to, endStation());
    if (points_.empty() || !(from <= to)) return {};

    StationList stations(from, to);
    if (kinds & StationKind::profileGeometry) {
        for (const auto& stretch : stretches_)
            stations.add(stretch.station);
        stations.add(endStation());
    }
    double lastGrade = 0; // that was not level
    const auto turnsTo = [&lastGrade](double grade) {
        if (std::abs(grade) < level) return false;
        return std::exchange(lastGrade, grade) * grade < 0;
    };
    for (size_t i = 0; i < stretches_.size(); ++i) {
        const auto& stretch = stretches_[i];
        const double end = endOf(i);
        if (kinds & StationKind::profileExtremes) {
            if (turnsTo(stretch.grade)) stations.add(stretch.station);
            if (turnsTo(stretch.gradeAt(end))) stations.add(stretch.station - stretch.grade / stretch.change);
        }
        if (kinds & StationKind::profileCurves && stretch.change != 0)
            stations.addMultiples(curveFrequency, stretch.station, end);
    }
    return stations.take();
}

uint64_t ProfileCurve::fingerprint(double from, double to) const {
    // Rounded, so that the last digits of sums do not count. Grades and their change act over long distances.
    RvcSignature signature;
    const auto add = [&signature](double value, double unit) { signature.add(std::round(value / unit)); };
    if (const auto elevation = elevationAt(from)) add(*elevation, 1e-6); // all that a range without length has
    for (size_t i = 0; i < stretches_.size(); ++i) {
        const auto& stretch = stretches_[i];
        const double start = std::max(from, stretch.station), end = std::min(to, endOf(i));
        if (!(end - start > sliver)) continue;
        add(start, 1e-6);
        add(end, 1e-6);
        add(stretch.elevationAt(start), 1e-6);
        add(stretch.gradeAt(start), 1e-9);
        add(stretch.change, 1e-12);
    }
    return signature.value();
}

void ProfilePoint::fields(FieldList& file) {
    for (double* value : {&station, &elevation, &curveLength})
        file.value(*value);
}
