// Collects the stations at which a road is sampled.
#pragma once

#include <set>
#include <vector>

/// Ascending stations of a range, at least 0.0001 apart: what comes later and too near to another is dropped, and so is
/// what lies outside.
class StationList {
public:
    StationList(double from, double to) : from_(from), to_(to) {}

    /// A list that has more is full, and takes no others: no road of so many cross-sections can be built.
    static constexpr size_t most = 100'000;
    /// Whether a value can be an increment: those below 0.0001 and what is no number give no stations.
    static bool isFrequency(double value);

    void add(double station);
    /// Adds the whole multiples of a frequency between two stations, both included.
    void addMultiples(double frequency, double from, double to);
    std::vector<double> take() const { return {stations_.begin(), stations_.end()}; }

private:
    double from_, to_;
    std::set<double> stations_;
};
