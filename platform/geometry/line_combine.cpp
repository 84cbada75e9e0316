#include "platform/geometry/line_combine.h"

#include <algorithm>
#include <cstdint>
#include <optional>

namespace {

using Segments = std::vector<std::pair<CxGePoint3d, CxGePoint3d>>;

/// Finds the segments that end at a point. Most come in their order, one behind the other. For the others all ends are
/// sorted along a slanting line, where roads seldom run, so that hardly more than the wanted ones are looked at.
class Ends {
public:
    explicit Ends(const Segments& segments) : segments_(segments), used_(segments.size(), false) {}

    bool isUsed(size_t segment) const { return used_[segment]; }
    void use(size_t segment) {
        used_[segment] = true;
        while (firstUnused_ < used_.size() && used_[firstUnused_])
            ++firstUnused_;
    }

    /// The far end of the first unused segment that ends at the point; the segment is used then.
    std::optional<CxGePoint3d> follow(const CxGePoint3d& point) {
        if (firstUnused_ == segments_.size()) return {};
        if (const auto other = otherEnd(firstUnused_, point)) {
            use(firstUnused_);
            return other;
        }
        if (ends_.empty()) sortEnds();
        const double reach = 2 * CxGeContext::gTol.equalPoint + 1e-12 * std::abs(keyOf(point));
        std::optional<uint32_t> found;
        for (auto end = std::ranges::lower_bound(ends_, keyOf(point) - reach, {}, &End::key);
             end != ends_.end() && end->key <= keyOf(point) + reach; ++end)
            if (!used_[end->segment] && (!found || end->segment < *found) && otherEnd(end->segment, point))
                found = end->segment;
        if (!found) return {};
        use(*found);
        return otherEnd(*found, point);
    }

private:
    struct End {
        double key;
        uint32_t segment;
    };
    static double keyOf(const CxGePoint3d& point) { return point.x + 0.6180339887 * point.y + 0.3247179572 * point.z; }

    void sortEnds() {
        ends_.reserve(2 * segments_.size());
        for (uint32_t i = 0; i < segments_.size(); ++i)
            for (const CxGePoint3d* end : {&segments_[i].first, &segments_[i].second})
                ends_.push_back({keyOf(*end), i});
        std::ranges::sort(ends_, {}, &End::key);
    }

    std::optional<CxGePoint3d> otherEnd(uint32_t segment, const CxGePoint3d& point) const {
        const auto& [from, to] = segments_[segment];
        if (from.isEqualTo(point)) return to;
        if (to.isEqualTo(point)) return from;
        return {};
    }

    const Segments& segments_;
    std::vector<bool> used_;
    uint32_t firstUnused_ = 0;
    std::vector<End> ends_;
};

} // namespace

void RvcLineCombine::go(const CxGePoint3d& from, const CxGePoint3d& to) {
    if (!from.isEqualTo(to)) segments_.push_back({from, to});
}

std::vector<CxGePoint3dArray> RvcLineCombine::flush() {
    std::vector<CxGePoint3dArray> lines;
    Ends ends(segments_);
    for (size_t seed = 0; seed < segments_.size(); ++seed) {
        if (ends.isUsed(seed)) continue;
        ends.use(seed);
        CxGePoint3dArray line{segments_[seed].first, segments_[seed].second}, before;
        while (auto next = ends.follow(line.back()))
            line.push_back(*next);
        while (auto next = ends.follow(before.empty() ? line.front() : before.back()))
            before.push_back(*next);
        line.insert(line.begin(), before.rbegin(), before.rend());
        lines.push_back(std::move(line));
    }
    segments_.clear();
    return lines;
}
