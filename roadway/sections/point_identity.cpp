/*
 * Finds a point of a cross-section again after its number may have changed. `identityOfPoint`
 * names a point, and those before it, by first code, side and rank; `findPoint` looks such a name
 * up in another section. `attachmentPoint` builds on this and falls back step by step.
 */
#include "roadway/sections/point_identity.h"

#include "platform/host/db/field_list.h"
#include "roadway/sections/subassembly_data.h"

#include <algorithm>

void PointIdentity::Name::fields(FieldList& file) {
    file.value(code);
    file.value(side);
    file.value(rank);
}

void PointIdentity::fields(FieldList& file) {
    file.value(names);
    file.value(pointCount);
}

// Offsets up to 1e-6 from the origin count as 0, so rounding does not change the side; -0.5 gives
// 0 - 1 = -1.
static int32_t sideOf(const RvcSubassemblyPointData& point) {
    constexpr double rounding = 1e-6;
    return (point.y > rounding) - (point.y < -rounding);
}

/// Whether a point has the code, and lies on the side, of a name.
static bool fits(const RvcSubassemblyPointData& point, const PointIdentity::Name& name) {
    return point.codes.contains(name.code) && sideOf(point) == name.side;
}

const RvcSubassemblyPointData* RvcSubassemblyData::findPoint(const PointIdentity::Name& name) const {
    uint32_t rank = 0;
    // `rank` counts up only at points that fit, since `&&` stops before it at others: rank 1 gives
    // the second one that fits.
    const auto found =
        std::ranges::find_if(points_, [&](const Point& point) { return fits(point, name) && rank++ == name.rank; });
    return found == points_.end() ? nullptr : &*found;
}

const RvcSubassemblyPointData* RvcSubassemblyData::findPoint(uint32_t index, const PointIdentity& identity) const {
    if (identity.names.empty()) return point(index);
    const PointIdentity::Name& name = identity.names.front();
    // With another total the numbers may have shifted, so the number counts only where the totals
    // agree.
    const Point* numbered = pointCount() == identity.pointCount ? point(index) : nullptr;
    if (numbered && fits(*numbered, name)) return numbered; // nearly always
    const Point* named = findPoint(name);
    return named ? named : numbered; // which may have another code here
}

PointIdentity RvcSubassemblyData::identityOfPoint(uint32_t index) const {
    if (index >= pointCount() || points_[index].codes.empty()) return {};
    PointIdentity identity{{}, pointCount()};
    for (size_t i = index + 1; i-- > 0;) {
        if (points_[i].codes.empty()) continue;
        PointIdentity::Name name{points_[i].codes[0], sideOf(points_[i])};
        // The point fits its own name, so some rank reaches it: the third of three alike gets rank
        // 2.
        while (findPoint(name) != &points_[i])
            ++name.rank;
        identity.names.push_back(std::move(name));
    }
    return identity;
}

const RvcSubassemblyPointData* RvcSubassemblyData::attachmentPoint(int32_t pointIndex,
                                                                   const PointIdentity& identity) const {
    // A point set in the section itself goes before what the caller asks for.
    if (isAttachPointSet() && attachPointIndex_ < pointCount()) return point(attachPointIndex_);
    if (pointIndex >= 0) {
        const Point* found = findPoint(pointIndex, identity);
        for (auto before = identity.names.begin(); !found && before != identity.names.end(); ++before)
            found = findPoint(*before);
        return found ? found : point(pointIndex); // a new code for the subassembly may name all points anew
    }
    if (pointIndex == PointIdentity::firstPoint) return point(0);
    // Any other negative number, such as `lastPoint`, means the last point that is not hidden.
    const auto last = std::ranges::find_if_not(points_.rbegin(), points_.rend(), &Point::isHidden);
    return last == points_.rend() ? nullptr : &*last;
}
