// Curb returns: the lines that join the edges of two roads around a corner.
//
// A curb return comes along the edge of one road, turns in the corner that lies outside both roads, and goes on along
// the edge of the other. It leaves and meets both edges tangentially; a chamfer cuts the corner off in a straight line.
// The corners of that are rounded by a few centimetres: sections fan out from there to the lines in which the roads
// meet. Where a lane widens, the curve joins the widened edge, to which the edge of the road leads straight or in
// curves.
#pragma once

#include "platform/alignments/alignment_path.h"
#include "platform/alignments/offset_alignment.h"

#include <optional>
#include <span>

/// How a curb return leaves one edge.
struct CurbReturnLane {
    bool widening = false;
    double widenedOffset = 0; // of the widened edge from the middle of the road
    double segmentLength = 0; // along the widened edge
    /// How the edge gets to the widened lane: straight; in one or two curves and a reverse one; in two equal curves.
    enum Transition : int32_t { straight = 1, curveAndReverse = 2, twoCurvesAndReverse = 4, equalCurves = 5 };
    int32_t transitionType = straight;
    int32_t linearType = 0; // 0: the straight way has this length; 1: it is this much longer than the lane widens
    double transitionLength = 0, taperRatio = 0;
    double radius1 = 0, radius2 = 0, reverseRadius = 0;
    bool extendProfile = false;
    double profileExtension = 0; // goes on along the edge this far beyond the curb return

    void fields(FieldList& file);
    bool operator==(const CurbReturnLane&) const = default;
};

/// The form of a curb return. A copy fits any corner.
struct CurbReturnForm {
    enum Type : int32_t { chamfer = 1, fillet = 2, threeArcs = 3 };
    int32_t type = fillet;
    double radius = 0;                               // of a fillet
    double chamferIncoming = 0, chamferOutgoing = 0; // from where the edges meet
    double radius1 = 0, radius2 = 0, radius3 = 0;    // of three arcs: the middle one takes what the others leave
    double length1 = 0, length3 = 0;
    CurbReturnLane incoming, outgoing;

    void fields(FieldList& file);
    bool operator==(const CurbReturnForm&) const = default;
};

/// One of the two roads at a corner.
struct CornerRoad {
    const AlignmentCurve* middle;
    const AlignmentCurve* edge;
};

struct CurbReturnPath {
    AlignmentPath path;
    /// The corner lies between these stations: up to there sections beside the curb return would cross those of the
    /// other road. Widened lanes may lie in it.
    double cornerStart = 0, cornerEnd = 0;
};

/// Why there is no curb return.
enum class CurbReturnFault {
    none,
    edgesDoNotMeet, // near the junction
    noRoom,         // on the edges for a curve of this size
    noCurve,        // such radii and lengths make none
};

/// Lays the way around a corner, between two edges that meet near the junction. On failure it says why, and is empty.
/// `behind`: the edges of further roads through the junction that pass behind the corner. It reaches up to them, and
/// the curb return has to lie outside.
CurbReturnFault layCurbReturn(const CornerRoad& incoming, const CornerRoad& outgoing, const CxGePoint3d& junction,
                              const CurbReturnForm& form, CurbReturnPath& laid,
                              std::span<const AlignmentCurve> behind = {});

/// A curb return of a drawing: the roads that it joins, and its form.
struct CurbReturn {
    static constexpr double rounding = 0.05; // the radius at the corners of a chamfer

    CxDbObjectId incomingRoad, outgoingRoad; // alignments
    CxDbObjectId incomingEdge, outgoingEdge; // offset alignments of these, or other lines along them
    CxGePoint3d junction;                    // of the crossings of the roads it is the one nearest to here
    CurbReturnForm form;
    double cornerStart = 0, cornerEnd = 0;
    /// The edges of further roads behind the corner, see `layCurbReturn`: that of the junction's main road, if it is
    /// one of them, and all others.
    CxDbObjectId edgeBehind;
    CxDbObjectIdArray otherEdgesBehind;

    /// Lets it run the other way around the same corner.
    void turnAround();
    /// Lays the path, and takes over where the roads cross now.
    CurbReturnFault lay(AlignmentPath& path);
    /// Where a place of the curb return lies beside one of its roads or an edge of that, on the leg at the junction.
    std::optional<StationOffset> placeBeside(const AlignmentCurve& road, const CxGePoint3d& place) const;
    void fields(FieldList& file);
    bool operator==(const CurbReturn&) const = default;
};

struct RvcCurbReturnCreationData : EdgeLook {
    CurbReturn curbReturn;
};
/// Makes a curb return in no drawing; null: there is none with that form, see `CurbReturn::lay`.
std::unique_ptr<RvcDbAlignment> makeCurbReturn(const CurbReturn& wanted);
