#include "roadway/roadwaystate/section_frame.h"

#include "platform/alignments/alignment.h"
#include "platform/geometry/fuzzy.h"

std::optional<CxGeMatrix3d> sectionTransformBetweenAlignments(CxDbObjectId otherId, CxDbObjectId alignmentId,
                                                              double station) {
    if (otherId == alignmentId) return {};
    const auto alignment = open<RvcDbAlignment>(alignmentId, Access::read);
    const auto other = open<RvcDbAlignment>(otherId, Access::read);
    const auto frame = alignment && other ? alignment->frameAt(station) : std::nullopt;
    const auto place = frame ? other->stationOffsetOf(frame->point) : std::nullopt;
    if (!place) return {};

    const double tolerance = CxGeContext::gTol.equalPoint;
    const auto there = other->frameAt(place->station);
    const bool runsAgainst = there && RvcGeUtils::fuzzyLessThan(there->direction.dot(frame->direction), 0, tolerance);
    const bool liesBeside = !RvcGeUtils::fuzzyEqual(place->offset, 0, tolerance);
    if (!runsAgainst && !liesBeside) return {};
    CxGeMatrix3d transform;
    if (runsAgainst) transform(1, 1) = -1;
    if (liesBeside) transform(1, 3) = place->offset;
    return transform;
}
