#include "platform/alignments/station_list.h"

#include "platform/geometry/fuzzy.h"

#include <algorithm>
#include <cmath>

namespace {
constexpr double apart = 0.0001;
}

bool StationList::isFrequency(double value) { return std::isfinite(value) && value >= 0.0001; }

void StationList::add(double station) {
    if (stations_.size() > most || !RvcGeUtils::fuzzyBetween(station, from_, to_, apart)) return;
    station = std::clamp(station, from_, to_);
    const auto next = stations_.lower_bound(station);
    if (next != stations_.end() && *next - station < apart) return;
    if (next != stations_.begin() && station - *std::prev(next) < apart) return;
    stations_.insert(next, station);
}

void StationList::addMultiples(double frequency, double from, double to) {
    if (!isFrequency(frequency)) return;
    from = std::max(from, from_);
    to = std::min(to, to_);
    const double first = std::ceil((from - apart) / frequency), last = std::floor((to + apart) / frequency);
    for (double step = 0; step <= std::min(last - first, double(most)); ++step)
        add((first + step) * frequency);
}
