// The elevation of a road along its alignment: straight grades between points, rounded by parabolas.
#pragma once

#include <cstdint>
#include <optional>
#include <span>
#include <vector>

class FieldList;

/// Where two grades meet. The parabola is centred on the point, half its length to each side, and touches both grades.
struct ProfilePoint {
    double station = 0, elevation = 0, curveLength = 0;
    void fields(FieldList& file);
    bool operator==(const ProfilePoint&) const = default;
};

/// Answers questions about a profile, in logarithmic time. Its first and last grades go on for 0.01 beyond the ends: a
/// profile whose stations were entered rounded reaches as far as its road. Farther out nothing is prolonged.
class ProfileCurve {
public:
    /// Makes a profile without points: every question is answered by none.
    ProfileCurve() = default;
    /// Makes a profile from points; invalid ones give a profile without points.
    explicit ProfileCurve(std::vector<ProfilePoint> points);

    /// Whether there are two or more, stations rise (by over 1e-7 in all), no curve overlaps or ends it, all is finite.
    static bool areValid(std::span<const ProfilePoint> points);

    const std::vector<ProfilePoint>& points() const { return points_; }
    double startStation() const { return points_.empty() ? 0 : points_.front().station; }
    double endStation() const { return points_.empty() ? 0 : points_.back().station; }

    std::optional<double> elevationAt(double station) const;
    /// The grade at a station; at a point without curve that of the stretch that begins there.
    std::optional<double> gradeAt(double station) const;

    /// Stations of the profile's kinds (see StationKind) in a range, ascending, at least 0.0001 apart. The frequency
    /// holds along the curves.
    std::vector<double> sampleStations(uint32_t kinds, double curveFrequency, double from, double to) const;
    /// A number for the geometry of a range, the same in every session: only changes inside the range change it.
    uint64_t fingerprint(double from, double to) const;

private:
    /// A stretch on which the grade changes evenly, or not at all.
    struct Stretch {
        double station, elevation, grade, change;
        double elevationAt(double at) const {
            return elevation + (at - station) * (grade + change * (at - station) / 2);
        }
        double gradeAt(double at) const { return grade + change * (at - station); }
    };
    const Stretch* stretchAt(double station) const; // null: the profile does not reach there
    double endOf(size_t stretch) const;

    std::vector<ProfilePoint> points_;
    std::vector<Stretch> stretches_;
};
