#include "roadway/intersection/curb_return_stations.h"

#include "platform/alignments/alignment.h"
#include "platform/profiles/profile.h"
#include "platform/settings/units.h"
#include "roadway/common/target_points.h"

#include <algorithm>
#include <cmath>
#include <map>
#include <set>
#include <utility>

namespace {

/// A cross-section of a curb return, and where it ends. None: it meets no line.
struct Section {
    double station;
    std::optional<CxGePoint3d> end;
};

class StationSearch {
public:
    StationSearch(const RvcDbAlignment& curbReturn, const StationSpan& stretch, AlignmentSide pavement,
                  const std::vector<TesObjectReference>& lines, const std::vector<TesObjectReference>& profiles)
        : curbReturn_(curbReturn),
          stretch_(stretch),
          pavement_(pavement),
          lines_(lines) {
        for (const TesObjectReference& each : profiles)
            if (const auto profile = open<RvcDbVAlignment>(each.id(), Access::read))
                profiles_.emplace(profile->alignmentId(), each.id());
    }

    std::vector<double> find() {
        follow(sectionAt(stretch_.start), sectionAt(stretch_.end));
        return {found_.begin(), found_.end()};
    }

private:
    /// Adds a station, in place of those that count as the same.
    void add(double station) {
        if (station <= stretch_.start + corridorTolerance || station >= stretch_.end - corridorTolerance) return;
        for (auto same = findStation(found_, station); same != found_.end(); same = findStation(found_, station))
            found_.erase(same);
        found_.insert(station);
    }
    Section sectionAt(double station) const {
        const RoadStation at{curbReturn_.objectId(), station, {stretch_.start, stretch_.end}};
        const auto line = targetByDistance(lines_, at, 0, pavement_);
        if (!line) return {station, {}};
        return {station, closestPointOnTargetCached(lines_[*line], at, 0, pavement_).point};
    }
    Section between(const Section& before, const Section& behind) const {
        return sectionAt((before.station + behind.station) / 2);
    }

    /// How far a place lies from a line, and how high the line is there: 0 without a profile.
    struct Beside {
        double distance, elevation;
    };
    Beside besideOf(const RvcDbAlignment& line, const CxGePoint3d& place) const {
        const StationOffset there = *line.stationOffsetOf(place);
        const auto known = profiles_.find(line.objectId());
        if (known == profiles_.end()) return {std::abs(there.offset), 0};
        const auto profile = open<RvcDbVAlignment>(known->second, Access::read);
        return {std::abs(there.offset), profile->elevationAt(there.station).value_or(0)};
    }
    /// How far the straight way between the ends of two sections leaves the line on which both lie. Where it lies
    /// higher or lower that counts more: a step shows sooner than a bend. None: they lie on different lines.
    std::optional<double> bulgeBetween(const Section& before, const Section& behind) const {
        if (!before.end || !behind.end) return {};
        for (const TesObjectReference& each : lines_) {
            const auto line = open<RvcDbAlignment>(each.id(), Access::read);
            if (!line) continue;
            const Beside from = besideOf(*line, *before.end), to = besideOf(*line, *behind.end);
            if (from.distance >= corridorTolerance || to.distance >= corridorTolerance) continue;
            constexpr double weight = 5;
            const Beside middle = besideOf(*line, *before.end + (*behind.end - *before.end) / 2);
            return std::max(middle.distance, weight * std::abs(middle.elevation - (from.elevation + to.elevation) / 2));
        }
        return {};
    }

    /// Finds where a condition ends that holds from one section on towards another: the sections on both sides.
    template <class Condition>
    std::pair<Section, Section> endOf(const Condition& holds, Section from, Section to) const {
        constexpr double exact = 1e-7;
        while (std::abs(to.station - from.station) > exact) {
            const Section middle = between(from, to);
            (holds(middle) ? from : to) = middle;
        }
        return {from, to};
    }
    /// Finds the sections around a place where their ends pass from one line to another. They jump where a bend hides
    /// the place in which the two meet. Then the longer one passes the bend at a little distance: if it touched that,
    /// it would lie higher or lower.
    std::pair<Section, Section> aroundChange(const Section& before, const Section& behind) const {
        const auto isOnLine = [&](const Section& section) { return bulgeBetween(before, section).has_value(); };
        auto [last, next] = endOf(isOnLine, before, behind);
        if (next.end && last.end->planDistanceTo(*next.end) < flat_) return {last, next}; // the lines meet in sight
        const CxGePoint2d start = curbReturn_.pointAt(last.station)->inPlan();
        const auto reach = [&](const Section& section) {
            return section.end ? section.end->inPlan() - start : PlanVector();
        };
        const bool isLastLonger = reach(last).length() > reach(next).length();
        const PlanVector touching = reach(isLastLonger ? last : next);
        const auto isClose = [&](const Section& section) {
            return std::abs(touching.cross(reach(section))) < flat_ * touching.length();
        };
        if (isLastLonger) {
            last = endOf(isClose, last, before).second;
            next = sectionAt(std::max(next.station, last.station + least_));
        } else {
            next = endOf(isClose, next, behind).second;
            last = sectionAt(std::min(last.station, next.station - least_));
        }
        return {last, next};
    }

    /// Adds sections between two others until the way from end to end follows the lines.
    void follow(const Section& before, const Section& behind) {
        if (!before.end || !behind.end || behind.station - before.station < 2 * least_) return;
        const auto bulge = bulgeBetween(before, behind);
        if (bulge && *bulge < flat_) return;
        const Section middle = between(before, behind);
        const auto [last, next] = bulge ? std::pair(middle, middle) : aroundChange(before, behind);
        add(last.station);
        add(next.station);
        follow(before, last);
        follow(next, behind);
    }

    const RvcDbAlignment& curbReturn_;
    const StationSpan stretch_;
    const AlignmentSide pavement_;
    const std::vector<TesObjectReference>& lines_;
    std::map<CxDbObjectId, CxDbObjectId> profiles_; // of the lines
    const double least_ = 2 * corridorTolerance,    // between two stations
        flat_ = drawingLength(curbReturn_.database(), 0.01, 0.03);
    std::set<double> found_;
};

} // namespace

std::vector<double> stationsAlong(const RvcDbAlignment& curbReturn, const StationSpan& stretch, AlignmentSide pavement,
                                  const std::vector<TesObjectReference>& lines,
                                  const std::vector<TesObjectReference>& profiles) {
    return StationSearch(curbReturn, stretch, pavement, lines, profiles).find();
}
