// How a road leans: cross slopes at the critical stations of an alignment, and what lies between them.
#pragma once

#include "platform/geometry/point.h"

#include <cstdint>
#include <optional>
#include <vector>

class FieldList;
class RvcSignature;

enum class AlignmentSide { bothSides = 0, left = 1, right = 2 };

/// Rise per unit away from the baseline, upwards positive. Only divided roads have inside lanes and shoulders.
struct CrossSlopes {
    double insideShoulder = 0, insideLane = 0, outsideLane = 0, outsideShoulder = 0;
    void fields(FieldList& file);
    bool operator==(const CrossSlopes&) const = default;
};

/// A station at which a cross slope begins or ceases to change.
struct CriticalStation {
    double station = 0;
    uint32_t kind = 0;
    CrossSlopes left, right;
    void fields(FieldList& file);
    bool operator==(const CriticalStation&) const = default;
};

/// What a road turns about at one station.
struct AxisOfRotation {
    /// What the road turns about; other modules know these numbers.
    enum Mode {
        centre = 0,
        centreOfEachRoadway = 1,
        leftEdge = 2,
        rightEdge = 3,
        innerEdge = 4,
        outerEdge = 5,
        unusable = 6
    };
    static constexpr uint32_t undivided = 0x601, divided = 0x602;
    static constexpr uint32_t crown = 0x701, plane = 0x702;

    int mode = centre;
    std::vector<CriticalStation> around;  // the entries before and after the station
    double leftSlope = 0, rightSlope = 0; // of the lanes
    uint32_t road = undivided, shape = crown;
    double lean =
        0; // of the lanes, upwards to the left; where they are as steep on both sides, that of the nearest bend

    bool isEdge() const { return mode >= leftEdge && mode <= outerEdge; }
    /// Whether that is the left edge; false: the right one, or none.
    bool isLeftEdge() const;
};

/// The superelevation of one alignment. Without entries it answers nothing.
struct Superelevation {
    std::vector<CriticalStation> stations; // ascending
    int mode = AxisOfRotation::centre;
    uint32_t road = AxisOfRotation::undivided, shape = AxisOfRotation::crown;

    /// The slopes of one side: straight between the entries, constant beyond them. None for both sides at once.
    std::optional<CrossSlopes> slopesAt(double station, AlignmentSide side) const;
    std::optional<AxisOfRotation> axisOfRotationAt(double station) const;
    /// What brings the point at the second offset back to the level of the first.
    double elevationAdjustment(double station, double firstOffset, double secondOffset) const;
    /// How far the middle of a road with these edges lies above its profile, because the road turns about one of them.
    double rise(double station, double leftEdge, double rightEdge) const;
    /// Exchanges left and right: the road leans as its mirror image does.
    void mirror();
    /// Exchanges left and right, and the order of the entries: the road leans as before when it runs the other way.
    void turnAround();
    /// Adds all that is seen of it between two stations, and nothing of what lies outside.
    void sign(RvcSignature& signature, double from, double to) const;

    void fields(FieldList& file);
    bool operator==(const Superelevation&) const = default;
};
