#include "platform/land/corner_records.h"

#include "platform/land/alignment.h"

#include <algorithm>
#include <numbers>

namespace {

constexpr double smallestTurn = 1e-6;
constexpr double largestTurn = 2.8; // beyond it the edges meet far off, or never
/// How far beyond a station a corner can matter, as a multiple of the width of the road.
constexpr double farthest = 8;

/// The way between two corners, or between a corner and an end of the alignment.
struct Leg {
    bool isStraight = true, endsInBend = false;
    double head = 0, tail = 0; // how far it runs straight on from one corner, and how far straight towards the next

    /// Adds an element. A bend right next to a corner counts as straight there.
    void add(const AlignmentElement& element) {
        const bool isTangent = element.isTangent();
        if (isStraight && (isTangent || head == 0)) head += element.length;
        tail = isTangent && !endsInBend ? tail + element.length : element.length;
        isStraight &= isTangent;
        endsInBend = !isTangent;
    }
};

struct Corner {
    double station = 0, turn = 0; // left positive
    CxGePoint2d point;
    PlanVector before, after; // directions
    Leg leg;                  // that ends here
};

CxGePoint2d moved(const CxGePoint2d& from, const PlanVector& along, double distance) {
    return {from.x + along.x * distance, from.y + along.y * distance};
}
double along(const PlanVector& direction, const CxGePoint2d& from, const CxGePoint2d& to) {
    return direction.dot({to.x - from.x, to.y - from.y});
}

/// Goes along an alignment, and round and round if that is closed.
class CornerWalk {
public:
    explicit CornerWalk(const AlignmentCurve& curve) : curve_(curve), elements_(curve.path().elements) {
        if (!curve.isClosed()) return;
        const PlanVector last = directionAt(curve.endStation()), first = directionAt(curve.startStation());
        closingTurn_ = std::atan2(last.cross(first), last.dot(first));
    }

    /// The corners between two stations, which may lie beyond the ends of a closed alignment, and the leg behind them.
    std::vector<Corner> corners(double from, double to, Leg& rest) const {
        std::vector<Corner> found;
        const double length = curve_.length();
        double round = 0; // where the present round begins
        if (curve_.isClosed())
            round = std::floor((from - curve_.startStation()) / length) * length;
        else
            from = std::max(from, curve_.startStation()), to = std::min(to, curve_.endStation());
        const auto place = curve_.placeAt(std::clamp(from - round, curve_.startStation(), curve_.endStation()), false);
        if (!place) return found;

        Leg leg;
        size_t element = place->element;
        double station = round + *curve_.stationAt({element, 0});
        for (bool isFirst = true; station <= to; isFirst = false) {
            const double turn = element == 0 ? closingTurn_ : elements_[element].corner;
            if (std::abs(turn) > smallestTurn && (!isFirst || element == 0)) {
                found.push_back(cornerAt(station, station - round, turn, leg));
                leg = {};
            }
            leg.add(elements_[element]);
            station += elements_[element].length;
            if (++element < elements_.size()) continue;
            if (!curve_.isClosed()) break;
            element = 0;
            round += length;
            station = round + curve_.startStation();
        }
        rest = leg;
        return found;
    }

private:
    PlanVector directionAt(double station) const {
        const CxGeVector3d direction = curve_.frameAt(station)->direction;
        return {direction.x, direction.y};
    }
    Corner cornerAt(double station, double onCurve, double turn, const Leg& leg) const {
        const auto frame = curve_.frameAt(onCurve);
        const PlanVector after{frame->direction.x, frame->direction.y};
        const double cosine = std::cos(turn), sine = std::sin(turn);
        const PlanVector before{after.x * cosine + after.y * sine, after.y * cosine - after.x * sine};
        return {station, turn, frame->point.inPlan(), before, after, leg};
    }

    const AlignmentCurve& curve_;
    const std::vector<AlignmentElement>& elements_;
    double closingTurn_ = 0;
};

/// Follows one edge of a road around the corners.
class Edge {
public:
    Edge(const std::vector<Corner>& corners, const Leg& rest) : corners_(corners), rest_(rest) {}

    /// Adds each corner in turn, with the offset that the edge has there.
    void add(size_t corner, double offset) {
        offsets_.resize(corner + 1);
        offsets_[corner] = offset;
        if (offset == 0 || std::abs(corners_[corner].turn) > largestTurn) return;
        const double half = corners_[corner].turn / 2;
        const PlanVector& ahead = corners_[corner].after;
        const PlanVector right{ahead.y * std::cos(half) - ahead.x * std::sin(half),
                               -ahead.x * std::cos(half) - ahead.y * std::sin(half)};
        Meeting meeting{corner, corner, moved(corners_[corner].point, right, offset / std::cos(half)), 2 * half};
        while (!meetings_.empty() && isGone(meetings_.back(), meeting)) {
            meeting = together(meetings_.back(), meeting);
            meetings_.pop_back();
        }
        meetings_.push_back(meeting);
    }

    std::vector<CornerRecord> records(double from, double to) const {
        std::vector<CornerRecord> all;
        for (const Meeting& each : meetings_) {
            const Corner &first = corners_[each.first], &last = corners_[each.last];
            const Leg& behind = each.last + 1 < corners_.size() ? corners_[each.last + 1].leg : rest_;
            CornerRecord record{.first = first.station, .last = last.station, .point = each.point};
            record.start = first.station + std::clamp(footBefore(each), -first.leg.tail, 0.0);
            record.end = last.station + std::clamp(footBehind(each), 0.0, behind.head);
            if (!all.empty() && all.back().end > record.start) // only on a bend between them
                all.back().end = record.start = (all.back().end + record.start) / 2;
            all.push_back(record);
        }
        std::erase_if(all, [&](CornerRecord& each) {
            each.start = std::max(each.start, from);
            each.end = std::min(each.end, to);
            return each.start > each.end;
        });
        return all;
    }

private:
    /// Where the edges of the legs before and behind some neighbouring corners meet.
    struct Meeting {
        size_t first, last; // corners
        CxGePoint2d point;
        double turn; // of all corners together
    };

    /// How far ahead of the corner a meeting lies, along the leg before the first one or behind the last one.
    double footBefore(const Meeting& each) const {
        return along(corners_[each.first].before, corners_[each.first].point, each.point);
    }
    double footBehind(const Meeting& each) const {
        return along(corners_[each.last].after, corners_[each.last].point, each.point);
    }
    /// Whether nothing is left of the edge along the leg between two meetings.
    bool isGone(const Meeting& before, const Meeting& behind) const {
        const Corner& corner = corners_[behind.first];
        return before.last + 1 == behind.first && corner.leg.isStraight &&
               corner.station + footBefore(behind) <= corners_[before.last].station + footBehind(before);
    }
    Meeting together(const Meeting& before, const Meeting& behind) const {
        const Corner &first = corners_[before.first], &last = corners_[behind.last];
        const double share =
            static_cast<double>(behind.last + 1 - behind.first) / static_cast<double>(behind.last + 1 - before.first);
        const CxGePoint2d middle{std::lerp(before.point.x, behind.point.x, share),
                                 std::lerp(before.point.y, behind.point.y, share)};
        const Meeting both{before.first, behind.last, middle, before.turn + behind.turn};
        // The edges of legs that turn back, or run side by side, meet far off or never: the middle of all has to do.
        if (std::abs(both.turn) > largestTurn) return both;
        const double offset = offsets_[both.first], offsetBehind = offsets_[both.last];
        const CxGePoint2d edge = moved(first.point, {first.before.y, -first.before.x}, offset),
                          edgeBehind = moved(last.point, {last.after.y, -last.after.x}, offsetBehind);
        const PlanVector between{edgeBehind.x - edge.x, edgeBehind.y - edge.y};
        const CxGePoint2d crossing =
            moved(edge, first.before, between.cross(last.after) / first.before.cross(last.after));
        const bool isNear = crossing.distanceTo(middle) < farthest * std::max(std::abs(offset), std::abs(offsetBehind));
        return isNear ? Meeting{both.first, both.last, crossing, both.turn} : both;
    }

    const std::vector<Corner>& corners_;
    const Leg& rest_;
    std::vector<double> offsets_; // by corner
    std::vector<Meeting> meetings_;
};

} // namespace

CornerRecords cornerRecords(const RvcDbAlignment& alignment, IRvcCorridorCallbacks& corridor, uint32_t baseline,
                            double from, double to) {
    const AlignmentCurve& curve = alignment.curve();
    if (curve.isEmpty() || !(from <= to)) return {};
    const auto reachAt = [&](double station) {
        const auto [left, right] = corridor.getMaxMinOffset(station, baseline);
        return std::min(farthest * std::max(-left, right), curve.length());
    };
    Leg rest;
    const std::vector<Corner> corners = CornerWalk(curve).corners(from - reachAt(from), to + reachAt(to), rest);
    Edge left(corners, rest), right(corners, rest);
    for (size_t i = 0; i < corners.size(); ++i) {
        const auto offsets = corridor.getMaxMinOffset(std::clamp(corners[i].station, from, to), baseline);
        left.add(i, offsets.left);
        right.add(i, offsets.right);
    }
    return {left.records(from, to), right.records(from, to)};
}

const CornerRecord* findCorner(const std::vector<CornerRecord>& records, double station) {
    constexpr double tolerance = 0.0001; // the section at a corner may stand a little beside it
    auto behind = std::ranges::upper_bound(records, station + tolerance, {}, &CornerRecord::start);
    if (behind == records.begin()) return nullptr;
    const CornerRecord* found = &*--behind;
    if (behind != records.begin() && std::prev(behind)->last >= station - tolerance) found = &*std::prev(behind);
    return found->end >= station - tolerance ? found : nullptr;
}
