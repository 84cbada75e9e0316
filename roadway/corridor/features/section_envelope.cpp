#include "roadway/corridor/features/section_envelope.h"

#include <algorithm>
#include <cmath>
#include <functional>

namespace {

constexpr double samePlace = 1e-6; // far from the origin coordinates are no finer than 1e-9

} // namespace

SectionEnvelope::Node SectionEnvelope::nodeAt(const CxGePoint3d& place) const {
    return {(place - origin_).dot(across_), place};
}

CxGePoint3d SectionEnvelope::Link::at(double offset) const {
    const double share = (right.offset - offset) / (right.offset - left.offset);
    return right.place + (left.place - right.place) * std::clamp(share, 0.0, 1.0);
}

void SectionEnvelope::addLink(const CxGePoint3d& from, const CxGePoint3d& to, uint32_t plane) {
    Link link{nodeAt(from), nodeAt(to), plane};
    if (link.right.offset < link.left.offset) std::swap(link.right, link.left);
    (link.right.offset - link.left.offset > samePlace ? sloped_ : upright_).push_back(link);
}

/// The offsets between which no two links change places, from the largest on.
std::vector<double> SectionEnvelope::breaks() const {
    std::vector<double> offsets;
    for (size_t i = 0; i < sloped_.size(); ++i) {
        const Link& a = sloped_[i];
        offsets.insert(offsets.end(), {a.right.offset, a.left.offset});
        for (size_t j = 0; j < i; ++j) {
            const Link& b = sloped_[j];
            const double right = std::min(a.right.offset, b.right.offset),
                         left = std::max(a.left.offset, b.left.offset);
            if (right - left <= samePlace) continue;
            const double atRight = a.at(right).z - b.at(right).z, atLeft = a.at(left).z - b.at(left).z;
            if (atRight * atLeft < 0) offsets.push_back(right + (left - right) * atRight / (atRight - atLeft));
        }
    }
    std::ranges::sort(offsets, std::greater());
    const auto isSame = [](double a, double b) { return a - b <= samePlace; };
    offsets.erase(std::unique(offsets.begin(), offsets.end(), isSame), offsets.end());
    return offsets;
}

std::vector<CxGePoint3dArray> SectionEnvelope::outline(Side side) const {
    const double up = side == Side::upper ? 1 : -1;
    std::vector<CxGePoint3dArray> lines;
    const auto add = [&](const CxGePoint3d& place) {
        if (lines.back().empty() || !lines.back().back().isEqualTo(place, samePlace)) lines.back().push_back(place);
    };
    const std::vector<double> offsets = breaks();
    const Link* last = nullptr;
    for (size_t i = 0; i + 1 < offsets.size(); ++i) {
        const double right = offsets[i], left = offsets[i + 1], middle = (right + left) / 2;
        const Link* outermost = nullptr;
        for (const Link& link : sloped_)
            if (link.left.offset < middle && middle < link.right.offset &&
                (!outermost || up * link.at(middle).z > up * outermost->at(middle).z))
                outermost = &link;
        if (!outermost) continue;
        if (outermost == last)
            lines.back().back() = outermost->at(left); // the same link goes on
        else {
            if (!last || last->plane != outermost->plane) lines.emplace_back();
            add(outermost->at(right));
            add(outermost->at(left));
        }
        last = outermost;
    }

    // An upright link at either end belongs to it: the face of a curb at the edge of the road.
    for (const bool atRight : {true, false})
        for (const Link& link : upright_) {
            if (lines.empty()) break;
            CxGePoint3dArray& line = atRight ? lines.front() : lines.back();
            const CxGePoint3d end = atRight ? line.front() : line.back();
            const bool isRight = link.right.place.isEqualTo(end, samePlace),
                       isLeft = link.left.place.isEqualTo(end, samePlace);
            if (isRight == isLeft) continue;
            line.insert(atRight ? line.begin() : line.end(), isRight ? link.left.place : link.right.place);
            break;
        }
    return lines;
}
