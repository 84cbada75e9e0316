// The feature lines of a corridor: which points of its cross-sections belong together along the road.
#pragma once

#include "roadway/corridor/model/feature_line_address.h"
#include "roadway/corridor/model/imp_corridor.h"

#include <array>
#include <span>

/// Joins the points that carry one code from station to station. Where a code ends for a while the line has a gap:
/// it falls into pieces.
struct RvcCorridorFeatureLine {
    struct Point {
        double station = 0; // on the alignment along which the line was formed
        CxGePoint3d location;
        bool endsPiece = false; // the line goes on behind a gap: never set on its last point
        // Old drawings say neither of these
        bool isLeft = false; // on this side of the baseline of its assembly
        double offset = 0;   // from the alignment, positive to the right

        bool operator==(const Point&) const = default;
        void fields(FieldList& file);
    };
    using FEATURE_LINE_POINT_INFO = Point; // the name by which other modules know it
    std::vector<Point> points;

    /// The pieces of what lies between two stations, ends included. Those of fewer points are left out.
    std::vector<std::span<const Point>> pieces(const StationSpan& span = everywhere, size_t leastPoints = 1) const {
        return piecesOf(points, span, leastPoints);
    }
    static std::vector<std::span<const Point>> piecesOf(std::span<const Point> points, const StationSpan& span,
                                                        size_t leastPoints = 1);
    /// The points between two stations. Where one of these lies between two points of a piece, there is one, too.
    std::vector<Point> part(const StationSpan& span) const;
    /// The piece beside a place; in a gap the next one.
    std::span<const Point> pieceNear(const CxGePoint3d& place) const;
    static CxGePoint3dArray placesOf(std::span<const Point> points);
    struct Stretch {
        Point first, last;
        double length = 0; // only of what lies inside the boundary
    };
    /// The stretch of each piece between two stations, and inside the boundary if there is one.
    std::vector<Stretch> stretches(bool inPlan, const StationSpan& span,
                                   std::span<const CxGePoint2d> boundary = {}) const;
    /// The length of all pieces together.
    double length(bool inPlan, const StationSpan& span = everywhere, std::span<const CxGePoint2d> boundary = {}) const;
    /// Whether it lies on the alignment along which it was formed, from end to end.
    bool isCentreLine() const;
    void transformBy(const CxGeMatrix3d& matrix);

    bool operator==(const RvcCorridorFeatureLine&) const = default;
    void fields(FieldList& file) { file.list(points); }
};

/// A line on its way from one module to another, with what these say to each other about its source.
struct RvcCorridorFeatureLineEx : RvcCorridorFeatureLine {
    std::string text;
    CxDbObjectId sourceId, secondId;
    Guid guid;
    bool flag = false;
    std::array<uint32_t, 6> numbers{};
    std::array<double, 2> values{};
    CxGePoint3dArray sourcePoints;

    /// Whether both lines have the same source: its object, and its points within the tolerance.
    bool operator==(const RvcCorridorFeatureLineEx& other) const;
};

/// The lines of one assembly baseline along a baseline of the corridor.
struct BaselineFeatureLines {
    FeatureLineOwner owner;
    std::map<std::string, std::vector<RvcCorridorFeatureLine>, std::less<>> linesByCode;

    /// Finds a line by its place, or by its number while nobody has noted that. Null: it is away.
    const RvcCorridorFeatureLine* find(const FeatureLineAddress& address) const;
    /// Whether it is known on which side lines lie: old drawings do not say it.
    bool areSidesKnown() const;
    /// The place of a line by its number. None: there is no such line, or its side is not known.
    std::optional<LinePlace> placeOf(std::string_view code, uint32_t line) const;
    void transformBy(const CxGeMatrix3d& matrix);
    void fields(FieldList& file);
};

/// The places of each piece of each line by code, one line after the other.
using RvcBaselineFeatureLineRuns = std::map<std::string, std::vector<std::vector<CxGePoint3d>>>;

/// A stretch of a feature line, as masks and slope patterns use it.
struct RvcFeatureLineReference {
    FeatureLineAddress address;
    bool isReversed = false; // walked from its last point to its first
    StationSpan span;
    bool fromStart = false, toEnd = false; // an end that is set is that of the line, whatever the span says
    std::string offsetName;                // of an offset baseline without an alignment

    /// Moves the stretch along with the alignment of the line, which may run the other way from now on.
    void moveStations(const StationMove& move) {
        move(span.start, span.end);
        move.exchange(fromStart, toEnd);
        isReversed ^= move.isReversed;
    }
    bool operator==(const RvcFeatureLineReference&) const = default;
};
