#include "roadway/common/station_range.h"

#include "platform/alignments/alignment.h"

#include <algorithm>
#include <utility>

void StationSpan::fields(FieldList& file) {
    file.value(start);
    file.value(end);
}

std::optional<StationSpan> intersectRanges(const StationSpan& a, const StationSpan& b) {
    const double tolerance = CxGeContext::gTol.equalPoint;
    if (!RvcGeUtils::fuzzyLessThan(b.start, a.end, tolerance) ||
        !RvcGeUtils::fuzzyGreaterThan(b.end, a.start, tolerance))
        return {};
    return StationSpan{std::max(a.start, b.start), std::min(a.end, b.end)};
}

void mergeStationRanges(std::vector<StationSpan>& spans) {
    std::ranges::sort(spans, {}, &StationSpan::start);
    std::vector<StationSpan> merged;
    for (const StationSpan& span : spans)
        if (merged.empty() || RvcGeUtils::fuzzyGreaterThan(span.start, merged.back().end, corridorTolerance))
            merged.push_back(span);
        else
            merged.back().end = std::max(merged.back().end, span.end);
    spans = std::move(merged);
}

std::unique_ptr<RvcHAStationReference> makeStationReference(StationReferenceKind kind, double station,
                                                            CxDbObjectId alignment) {
    if (kind == StationReferenceKind::geometryLocations)
        return std::make_unique<RvcHAGeometryLocation>(station, alignment);
    return std::make_unique<RvcHAStation>(station);
}

StationRange::StationRange(StationReferenceKind kind, CxDbObjectId alignment, StationSpan span)
    : start_(makeStationReference(kind, span.start, alignment)),
      end_(makeStationReference(kind, span.end, alignment)) {}

void StationRange::set(RangeEnd which, double station, bool follows) {
    const bool isStart = which == RangeEnd::start;
    (isStart ? start_ : end_)->setStation(station);
    (isStart ? followsStart : followsEnd) = follows;
}

StationSpan StationRange::on(const RvcDbAlignment* alignment) const {
    return {followsStart && alignment ? alignment->startStation() : start(),
            followsEnd && alignment ? alignment->endStation() : end()};
}

StationSpan StationRange::in(const StationSpan& region) const {
    const auto inside = [&](double station) { return std::min(std::max(station, region.start), region.end); };
    return {followsStart ? region.start : inside(start()), followsEnd ? region.end : inside(end())};
}

void StationRange::convert(StationReferenceKind kind, CxDbObjectId alignment) {
    for (auto* end : {&start_, &end_})
        *end = makeStationReference(kind, (*end)->station(), alignment);
}

void StationRange::move(const StationMove& move) {
    move.exchange(start_, end_);
    move.exchange(followsStart, followsEnd);
    setStart(move(start()));
    setEnd(move(end()));
}

void StationRange::fields(FieldList& file, StationReferenceKind kind) {
    if (file.version() >= 1020) {
        for (auto* end : {&start_, &end_}) {
            if (file.reading()) *end = makeStationReference(kind, 0, {});
            (*end)->fields(file);
        }
    } else {
        for (auto* end : {&start_, &end_}) {
            double station = (*end)->station();
            file.value(station);
            if (file.reading()) *end = std::make_unique<RvcHAStation>(station);
        }
    }
    file.value(followsStart);
    file.value(followsEnd);
}
