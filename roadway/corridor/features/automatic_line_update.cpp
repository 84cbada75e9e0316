// How automatic feature lines find their points in a corridor again.
#include "platform/alignments/alignment.h"
#include "platform/alignments/line_beside.h"
#include "platform/alignments/station_places.h"
#include "platform/attributes/attribute_ids.h"
#include "platform/common/command_line.h"
#include "platform/geometry/polygon.h"
#include "platform/host/db/curve_points.h"
#include "platform/settings/settings.h"
#include "roadway/corridor/features/arc_vertices.h"
#include "roadway/corridor/features/automatic_feature_line.h"
#include "roadway/corridor/model/corridor.h"

#include <algorithm>

namespace {

/// Where a stretch was picked, on the baseline as it is now.
CxGePoint3d pickedPlace(const RvcDbCorridor& corridor, const FollowedStretch& stretch) {
    const auto id = corridor.baselineAlignmentId(stretch.line.baseline);
    const auto alignment = open<RvcDbAlignment>(id.value_or(CxDbObjectId()), Access::read);
    if (!alignment || alignment->curve().isEmpty()) return {};
    const double station = std::clamp(stretch.station, alignment->startStation(), alignment->endStation());
    return *alignment->pointAt(station, stretch.offset);
}

/// One of the stretches of a line inside a closed curve.
CxGePoint3dArray stretchInside(CxDbObjectId polygon, const CxGePoint3dArray& line, uint32_t number) {
    constexpr double tolerance = 1; // a user has drawn it roughly around the stretch
    const auto curve = open<CxDbCurve>(polygon, Access::read);
    if (!curve || !curve->isClosed()) return {};
    const CxGePoint2dArray boundary = RvcGeUtils::inPlan(pointsOf(*curve, tolerance));
    if (boundary.size() < 3) return {};
    const auto stretches = RvcGeUtils::clipPolyline(boundary, line);
    return number < stretches.size() ? stretches[number] : CxGePoint3dArray();
}

/// The points that a stretch has now; empty: it is away.
CxGePoint3dArray pointsOfStretch(const RvcDbCorridor& corridor, const FollowedStretch& stretch, CxDbObjectId polygon) {
    const CxGePoint3dArray piece = stretch.pointsOfPiece(corridor);
    return stretch.pick == FollowedStretch::withinPolygon ? stretchInside(polygon, piece, stretch.piece) : piece;
}

/// Joins stretches one after the other, up to the first that does not go on where the one before ends.
CxGePoint3dArray joined(const std::vector<CxGePoint3dArray>& stretches) {
    CxGePoint3dArray points;
    for (const CxGePoint3dArray& stretch : stretches) {
        if (stretch.empty()) return {};
        if (!points.empty() && !points.back().isEqualTo(stretch.front())) return points;
        points.insert(points.end(), stretch.begin(), stretch.end());
    }
    return points;
}

double arcTolerance(CxDbDatabase* drawing) {
    constexpr std::string_view command = "RvcCorridor\\RvcFeatureLinesFromCorridor";
    return setting(drawing, command, attr::arcTolerance, 0.01);
}

const char* pickText(FollowedStretch::Pick pick, const char* directly) {
    switch (pick) {
    case FollowedStretch::byRegion: return "By Region";
    case FollowedStretch::withinPolygon: return "Within Polygon";
    case FollowedStretch::all: return "All";
    default: return directly;
    }
}

} // namespace

// ---- Pieces

using Piece = std::span<const RvcCorridorFeatureLine::Point>;

/// The pieces of its line among which a stretch is one.
static std::vector<Piece> piecesAround(const RvcDbCorridor& corridor, const FollowedStretch& stretch) {
    const RvcCorridorFeatureLine* line = corridor.getFeatureLine(stretch.line);
    if (!line) return {};
    if (stretch.pick == FollowedStretch::directly && !line->points.empty())
        return {line->pieceNear(pickedPlace(corridor, stretch))};
    if (stretch.pick != FollowedStretch::byRegion) return line->pieces();
    const auto region = stretch.regionIn(corridor);
    const auto span =
        region ? corridor.imp().regionAlongLines(stretch.line.baseline, *region, stretch.line.owner) : std::nullopt;
    return span ? line->pieces(*span, 2) : std::vector<Piece>();
}

/// Where a piece lies along the baseline, also when its line has an alignment of its own.
static PieceReach reachOf(const RvcDbCorridor& corridor, const FollowedStretch& stretch, Piece piece) {
    const RvcImpCorridor& model = corridor.imp();
    const uint32_t baseline = stretch.line.baseline;
    const FeatureLineOwner& owner = stretch.line.owner;
    const auto region = stretch.pick == FollowedStretch::byRegion ? stretch.regionIn(corridor) : std::nullopt;
    StationSpan whole{everywhere.end, everywhere.start};
    for (uint32_t i = region.value_or(0); i < (region ? *region + 1 : corridor.regionCount(baseline)); ++i)
        if (const auto span = model.regionAlongLines(baseline, i, owner))
            whole = {std::min(whole.start, span->start), std::max(whole.end, span->end)};
    const auto [start, end] = std::minmax(piece.front().station, piece.back().station);
    PieceReach reach{{start, end}, StationSpan{start, end}.covers(whole)};
    const CxDbObjectId road = corridor.baselineAlignmentId(baseline).value_or(CxDbObjectId());
    if (model.alignmentOfLines(baseline, owner) == road) return reach;
    const auto alignment = open<RvcDbAlignment>(road, Access::read);
    const auto from = alignment ? alignment->stationOffsetOf(piece.front().location) : std::nullopt;
    const auto to = alignment ? alignment->stationOffsetOf(piece.back().location) : std::nullopt;
    if (from && to) std::tie(reach.span.start, reach.span.end) = std::minmax(from->station, to->station);
    return reach;
}

CxGePoint3dArray FollowedStretch::pointsOfPiece(const RvcDbCorridor& corridor) const {
    const std::vector<Piece> pieces = piecesAround(corridor, *this);
    if (!reach) return piece < pieces.size() ? RvcCorridorFeatureLine::placesOf(pieces[piece]) : CxGePoint3dArray();
    Piece found;
    double most = 0;
    for (const Piece& each : pieces)
        if (const double shared = reach->sharedWith(reachOf(corridor, *this, each)); shared > most) {
            most = shared;
            found = each;
        }
    return RvcCorridorFeatureLine::placesOf(found);
}

void FollowedStretch::note(const RvcDbCorridor& corridor) {
    if (region && regionGuid.isNull()) regionGuid = corridor.getRegionGuid(line.baseline, *region).value_or(Guid());
    corridor.imp().updateLineAddress(line);
    if (reach) return;
    const std::vector<Piece> pieces = piecesAround(corridor, *this);
    if (piece < pieces.size()) reach = reachOf(corridor, *this, pieces[piece]);
}

// ---- The line

CxGePoint3dArray RvcDbAutoCorridorFeatureLine::followedPoints(const RvcDbCorridor& corridor) const {
    const CxDbObjectId polygon = imp().polygonId();
    if (imp().joinedLineId().isNull()) return pointsOfStretch(corridor, imp().wholeSource(), polygon);
    const auto line = open<RvcDbJoinedFeatureLine>(imp().joinedLineId(), Access::read);
    if (!line) return {};
    std::vector<CxGePoint3dArray> stretches;
    for (FollowedStretch member : line->members) {
        member.line.code = imp().source.line.code;
        stretches.push_back(pointsOfStretch(corridor, member, polygon));
    }
    return joined(stretches);
}

void RvcDbAutoCorridorFeatureLine::updateFromCorridor() {
    const auto corridor = open<RvcDbCorridor>(getCorridorId(), Access::read);
    if (!corridor || !isLinked()) return;
    const CxGePoint3dArray points = followedPoints(*corridor);
    if (points.empty() || !imp().isEditable()) return reportMissing();
    replaceVertices(imp().smoothing.isOn ? joinIntoArcs(points, arcTolerance(database()))
                                         : std::vector<FeatureVertex>(points.begin(), points.end()));
}

void RvcDbAutoCorridorFeatureLine::replaceVertices(std::vector<FeatureVertex> vertices) {
    if (vertices == imp().vertices()) return;
    const auto road = open<RvcDbAlignment>(getBaselineAlignmentId(), Access::read);
    if (!road) return FeatureLineEdit(*this).setVertices(std::move(vertices));
    auto& points = imp().enteredPoints;
    const std::vector<ElevationPoint> shown = imp().elevationPoints();
    for (FeatureLineEdit edit(*this); !imp().elevationPoints().empty();)
        edit.removeElevationPoint(0);
    noteElevationPoints(shown, *road);
    goAlongWith(*road);
    {
        FeatureLineEdit edit(*this);
        edit.setVertices(std::move(vertices));
        for (EnteredElevationPoint& point : points)
            point.shown = placeOnLine(point, *road);
        for (const EnteredElevationPoint& point : points)
            edit.addElevationPoint(point.shown);
    }
    for (EnteredElevationPoint& point : points) // the edit has dropped those without room
        if (!std::ranges::count(imp().elevationPoints(), point.shown)) point.shown = {};
    imp().road = road->path();
}

void RvcDbAutoCorridorFeatureLine::goAlongWith(const RvcDbAlignment& road) {
    AlignmentCurve old(imp().road);
    road.eachCourseSince(imp().road, [&](const AlignmentCurve& now) {
        const LineBeside beside(old, RvcDbAlignment::fromCurve(*this)->curve());
        const StationMove move = moveAlong(now, old);
        std::vector<FeatureVertex> vertices = imp().vertices();
        const CurvePath pieces = planPath();
        double length = 0;
        for (size_t i = 0; i < vertices.size(); ++i) {
            if (const auto place = beside.placeOf(length)) {
                const double station = std::clamp(move(place->station), now.startStation(), now.endStation());
                const CxGePoint3d point = *now.pointAt(station, move.isReversed ? -place->offset : place->offset);
                vertices[i].point = {point.x, point.y, vertices[i].point.z};
            }
            if (i < pieces.size()) length += lengthOf(pieces[i]);
        }
        FeatureLineEdit(*this).setVertices(std::move(vertices));
        tellRelated();
        old = now;
    });
}

void RvcDbAutoCorridorFeatureLine::noteElevationPoints(const std::vector<ElevationPoint>& shown,
                                                       const RvcDbAlignment& road) {
    auto& points = imp().enteredPoints;
    std::erase_if(points, [&](const EnteredElevationPoint& point) {
        return point.shown != ElevationPoint() && !std::ranges::count(shown, point.shown);
    });
    const AlignmentCurve old(imp().road);
    std::vector<EnteredElevationPoint> entered;
    for (const ElevationPoint& point : shown) {
        if (std::ranges::count(points, point, &EnteredElevationPoint::shown)) continue;
        const CxGePoint3d below = *pointAt(point.parameter);
        if (const auto beside = old.stationOffsetOf(below))
            entered.push_back({beside->station, beside->offset, point.elevation, below.z, point});
    }
    const auto corridor = open<RvcDbCorridor>(getCorridorId(), Access::read);
    if (!entered.empty() && corridor &&
        corridor->imp().stationReferenceKind == StationReferenceKind::geometryLocations) {
        StationPlaces places(old);
        road.eachCourseSince(imp().road, [&](const AlignmentCurve& line) {
            places.follow(line, [&](const StationMove& move) {
                for (EnteredElevationPoint& point : entered)
                    point.station = move(point.station);
            });
        });
    }
    points.insert(points.end(), entered.begin(), entered.end());
}

ElevationPoint RvcDbAutoCorridorFeatureLine::placeOnLine(const EnteredElevationPoint& point,
                                                         const RvcDbAlignment& road) const {
    constexpr double samePlace = 1e-6;
    const auto place = road.pointAt(point.station, point.offset);
    const auto parameter = place ? parameterOf(*place) : std::nullopt;
    if (!parameter) return {};
    const CxGePoint3d below = *pointAt(*parameter);
    const bool isAsEntered = below.isEqualTo({place->x, place->y, point.elevationOfLine}, samePlace);
    return {*parameter, isAsEntered ? point.elevation : below.z};
}

void RvcDbAutoCorridorFeatureLine::reportMissing() const {
    const FollowedStretch stretch = imp().wholeSource();
    const std::string lineName = name();
    const char* const code = stretch.line.code.c_str();
    if (const auto line = open<RvcDbJoinedFeatureLine>(imp().joinedLineId(), Access::read)) {
        cxutPrintf("\r\nJoined feature line \"%s\" couldn't be found and won't update.\r\n", lineName.c_str());
        if (!line->members.empty()) cxutPrintf("\t\tMember Feature lines:\r\n");
        for (size_t i = 0; i < line->members.size(); ++i) {
            const FollowedStretch& member = line->members[i];
            cxutPrintf("\t\t\t%zu:\r\n\t\t\tPick Method:%s\r\n\t\t\tCode:%s\r\n", i,
                       pickText(member.pick, "Pick Directly"), code);
            if (member.pick == FollowedStretch::byRegion)
                cxutPrintf("\t\t\tRegionIndex:%u\r\n", member.region.value_or(RvcDbCorridor::noIndex));
            cxutPrintf("\t\t\tFeatureLineIndex:%u\r\n\t\t\tSubFeatureLineIndex: %u\r\n\r\n", member.line.line,
                       member.piece);
        }
        return;
    }
    cxutPrintf(
        "\r\nFeature line \"%s\" couldn't be found and won't update.\r\n\t\t\tPick Method:%s\r\n\t\t\tCode: %s\r\n",
        lineName.c_str(), pickText(stretch.pick, "Picked Directly"), code);
    if (stretch.pick == FollowedStretch::byRegion)
        cxutPrintf("\t\t\tRegionIndex: %u\r\n", stretch.region.value_or(RvcDbCorridor::noIndex));
    cxutPrintf("\t\t\tFeatureLineIndex: %u\r\n\t\t\tSubFeatureLineIndex: %u\r\n", stretch.line.line, stretch.piece);
}
