// The plan geometry of a road: tangents, circular arcs and clothoids, corners between them, and true parallels of all.
//
// One formula serves them all: along an element the curvature changes evenly. AlignmentPath is what is edited and
// stored, AlignmentCurve answers where a station lies and which station belongs to a point.
//
// Looking along rising stations, left is negative and right is positive. Stations are raw: the start station plus the
// length along the curve. Plan points have z 0, and the z of a point handed in is not looked at. Directions are unit
// vectors towards rising stations, angles radians counter-clockwise from the x axis.
#pragma once

#include "platform/alignments/alignment_piece.h"
#include "platform/alignments/superelevation.h"
#include "platform/geometry/curves.h"

#include <cstdint>
#include <optional>
#include <span>
#include <vector>

/// A tangent, a circular arc or a clothoid.
struct AlignmentElement {
    double length = 0; // above 0
    double startCurvature = 0,
           endCurvature = 0; // 1 / radius, left turn positive. Both 0: tangent; equal: arc; else clothoid
    double corner = 0;       // turn before it, left positive; 0: it joins tangentially
    double parallel = 0;     // the element is the parallel of that curve, this far to the right
    bool isAtCorner = false; // of a curb return: it leads around the corner, and is no widened lane beside that

    bool isTangent() const { return startCurvature == 0 && endCurvature == 0; }
    bool isArc() const { return startCurvature == endCurvature && startCurvature != 0; }
    /// Lets the element turn to the other side.
    void mirror();
    void fields(FieldList& file);
    bool operator==(const AlignmentElement&) const = default;
};

/// A corner of a polyline, with the bulge of the segment that begins there: the tangent of a quarter of its turn.
struct PlanVertex {
    CxGePoint2d point;
    double bulge = 0;
};

struct AlignmentPath {
    CxGePoint2d start;
    double direction = 0, startStation = 0;
    std::vector<AlignmentElement> elements;

    /// The path from vertex to vertex. Equal neighbours are one; fewer than two leave a path without elements.
    static AlignmentPath through(std::span<const PlanVertex> vertices);

    /// Whether it has elements, all longer than 1e-12, all values finite, no parallel that reaches the centre of a
    /// curve.
    bool isValid() const;
    /// How far the path turns to the left from its start to its end, be it more than a circle.
    double turn() const;
    /// The direction in which the last element ends.
    double endDirection() const { return direction + turn(); }
    /// Multiplies all lengths: the same path in another unit.
    void scaleBy(double factor);
    /// Moves, turns, mirrors and scales the path in plan. Its stations keep their numbers unless its lengths change.
    void transformBy(const CxGeMatrix3d& transform);
    /// Goes on with a path that starts where this one ends, if need be with a corner between them.
    void append(const AlignmentPath& next);
    void fields(FieldList& file);
    bool operator==(const AlignmentPath&) const = default;
    /// Whether two paths differ by rounding only. One that is computed anew may have other last digits, which would
    /// make what is built on it look changed.
    bool isNearly(const AlignmentPath& other) const;
};

struct AlignmentFrame {
    CxGePoint3d point;
    CxGeVector3d direction;

    /// The level direction to the right of the alignment.
    CxGeVector3d right() const { return {direction.y, -direction.x, 0}; }
    /// The point at an offset, at elevation 0.
    CxGePoint3d pointAt(double offset) const {
        return {point.x + offset * direction.y, point.y - offset * direction.x, 0};
    }
    /// How far to the right another point lies, which may lie ahead or behind too.
    double offsetOf(const CxGePoint3d& other) const { return (other - point).dot(right()); }
};

struct StationOffset {
    double station = 0, offset = 0;
};

struct AlignmentHit {
    double station = 0;
    CxGePoint3d point;
};

/// Where two elements meet.
struct GeometryStation {
    enum Kind { corner = 1, tangentialJoint = 2 };
    double station = 0;
    CxGePoint3d point;
    int kind = tangentialJoint;
};

/// Where the alignment turns on the spot, and a road along it goes around the corner.
struct AlignmentCorner {
    /// Beyond this turn the edges of a road meet far off, or never: it ends there, and another one begins.
    static constexpr double largestTurn = 2.8;

    double station = 0;
    CxGePoint3d point;
    double turn = 0;          // left positive
    PlanVector before, after; // directions
};

/// A place on an element: 0 at its start, 1 at its end.
struct ElementPlace {
    size_t element = 0;
    double parameter = 0;
};

/// Increments for sampling. Those below 0.0001 or not a number give no stations.
struct StationFrequencies {
    double tangent = 0, curve = 0, spiral = 0, midOrdinate = 0;
};

/// Which stations are sampled. Drawings store these numbers.
namespace StationKind {
enum : uint32_t {
    increments = 0x1, // along tangents and clothoids
    geometry = 0x8,   // ends, joints, corners
    rangeStart = 0x20,
    rangeEnd = 0x40,
    superelevation = 0x80, // critical stations
    midOrdinate = 0x400,   // arcs in equal parts whose mid-ordinate is at most the given one
    forTargets = 0x800,    // set for targets; adds nothing
    arcIncrements = 0x1000,
    horizontal = 0x1FFF, // mask of the kinds above
    profileGeometry = 0x20000,
    profileExtremes = 0x40000, // high and low points
    profileCurves = 0x80000,   // increments along vertical curves
};
}

/// Answers questions about a path, accurate to 1e-7 in position. A station is found in logarithmic time of the
/// elements, and so is the place nearest to a point, unless the alignment runs along a circle around it.
///
/// Up to 0.0001 beyond an end a station means the end itself.
class AlignmentCurve {
public:
    /// Makes a curve without elements: every question is answered by none, an empty list or 0.
    AlignmentCurve() = default;
    /// Makes the curve of a path; an invalid one gives a curve without elements.
    explicit AlignmentCurve(AlignmentPath path);

    const AlignmentPath& path() const { return path_; }
    /// Whether this is a copy of the other curve, or both are copies of one. Curves that were made apart are none, also
    /// when their paths are equal.
    bool isCopyOf(const AlignmentCurve& other) const { return number_ == other.number_; }
    bool isEmpty() const { return pieces_.empty(); }
    double length() const { return isEmpty() ? 0 : joints_.back(); }
    double startStation() const { return path_.startStation; }
    double endStation() const { return path_.startStation + length(); }
    /// Whether the curve ends where it starts, and a road along it goes on there: one that turns back is no ring.
    bool isClosed() const { return closed_; }

    /// Point and direction at a station; none beyond the ends. At a joint the element that begins there counts.
    std::optional<AlignmentFrame> frameAt(double station) const;
    /// The point at a station and offset; none beyond the ends. Beyond the radius the same formula answers.
    std::optional<CxGePoint3d> pointAt(double station, double offset = 0) const;

    /// The place nearest to a point, however far away; of several equally near ones that with the lowest station. Of a
    /// point beyond an end both values are measured on the prolonged tangent there (a closed alignment has none).
    /// Outside a corner the station is the corner's. None only without elements.
    std::optional<StationOffset> stationOffsetOf(const CxGePoint3d& point) const;
    /// The place nearest to a point on the leg around a station, which ends where the alignment turns back. Where that
    /// comes back beside itself, another leg may lie nearer than the one that is meant. The nearest place of all, if
    /// the leg has none.
    std::optional<StationOffset> stationOffsetOf(const CxGePoint3d& point, double around) const;
    /// Counts the station of a place on from another one: of a closed alignment it lies in the round that is nearest to
    /// that.
    double countedOn(double from, double station) const;
    /// All places from which a point lies straight aside, in no order: also corners that it lies outside of, and beyond
    /// an end the place on the prolonged tangent. Goes through the whole alignment.
    std::vector<StationOffset> feetOf(const CxGePoint3d& point) const;
    /// The station of a point; none when it is farther away than the tolerance. An end may always miss by 1e-5.
    std::optional<double> stationOf(const CxGePoint3d& point, double tolerance) const;

    /// Where a ray, or the endless line, meets the alignment: the place nearest to `from`, which itself counts. Ends
    /// may miss by 1e-5.
    std::optional<AlignmentHit> hit(const CxGePoint3d& from, const CxGeVector3d& along, bool bothWays) const;
    /// All places where a ray, or the endless line, meets the alignment, in no order. Ends may miss by 1e-5.
    std::vector<AlignmentHit> hits(const CxGePoint3d& from, const CxGeVector3d& along, bool bothWays) const;

    /// Where two alignments cross or touch, in order along this one. Of a common stretch come its two ends. Ends may
    /// miss by 1e-5.
    std::vector<CxGePoint3d> crossings(const AlignmentCurve& other) const;

    /// Stations of the given kinds in a range, which is cut at the ends: ascending, at least 0.0001 apart. Increments
    /// are the whole multiples of their frequency.
    std::vector<double> sampleStations(uint32_t kinds, const StationFrequencies& frequencies, double from, double to,
                                       const Superelevation& superelevation = {}) const;
    /// Stations along the whole length, for targets: the frequency holds for arcs and clothoids, not for tangents.
    std::vector<double> sampleStations(uint32_t kinds, double curveFrequency, double midOrdinate) const;

    /// All corners around which a road goes, by their stations. One between the end of a closed alignment and its start
    /// stands at both.
    const std::vector<AlignmentCorner>& corners() const { return corners_; }
    /// The joints in a range, those on its ends included.
    std::vector<GeometryStation> geometryStations(double from, double to) const;
    /// The place at a station: at a joint on the element that follows, or on the one before.
    std::optional<ElementPlace> placeAt(double station, bool following) const;
    std::optional<double> stationAt(const ElementPlace& place) const;

    /// The path of a range, cut at the ends; without elements when nothing is left.
    AlignmentPath part(double from, double to) const;
    /// The path from its end to its start. Its stations begin at the same number.
    AlignmentPath reversed() const;
    /// The path beside a range, this far to the right: concentric arcs, true parallels of clothoids, mitred corners.
    /// Its stations begin at 0. None when nothing is left of the range, or when the offset reaches the centre of a
    /// curve or takes a whole element away at a corner, and at a corner that turns back.
    std::optional<AlignmentPath> parallel(double from, double to, double offset) const;

    /// A range as lines and arcs: those for clothoids run through their points and are at most 0.0001 off.
    std::vector<PlanVertex> vertices(double from, double to) const;
    CurvePath geometry() const;

    /// A number for the geometry of a range and its superelevation: equal for equal geometry, also in another session;
    /// changed by every change inside the range and by none outside.
    uint64_t fingerprint(double from, double to, const Superelevation& superelevation = {}) const;

private:
    struct Foot;

    CxGePoint2d local(const CxGePoint3d& point) const { return {point.x - path_.start.x, point.y - path_.start.y}; }
    CxGePoint3d world(const CxGePoint2d& point) const { return {point.x + path_.start.x, point.y + path_.start.y, 0}; }
    void addElement(size_t number);
    std::optional<double> distanceOf(double station) const;
    size_t pieceAt(double distance) const;
    PlanFrame localFrameAt(double distance) const;
    bool turnsBackBefore(size_t element) const;
    void findCorners();
    template <class Found> void findFeet(const CxGePoint2d& point, double slack, bool onlyNearest, Found&& found) const;
    /// Searches with more and more slack for rounding, until something is found.
    template <class Found> void withSlack(const CxGePoint3d& point, Found&& hasFound) const;
    std::optional<Foot> footOf(const CxGePoint2d& point, double slack) const;
    std::optional<Foot> nearest(const CxGePoint3d& point) const;
    StationOffset placeOf(const Foot& foot) const;
    /// Whether the alignment leads on from one station to the other, and does not turn back to where it came from.
    bool isOneLeg(double from, double to) const;

    AlignmentPath path_;
    uint64_t number_ = 0; // of all curves that were made; copies have the same one
    std::vector<AlignmentPiece> pieces_;
    std::vector<double> joints_; // distance from the start to the start of each element, and to the end
    PlanBoxTree boxes_;
    std::vector<AlignmentCorner> corners_;
    PlanFrame end_;
    bool closed_ = false;
};
