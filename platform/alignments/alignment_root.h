// What all questions to alignments share: how far their ends may miss, and the root search in which those to clothoids
// end.
#pragma once

#include <cmath>
#include <utility>

constexpr double endMiss = 1e-5; // an end that misses by this much still meets

struct ValueAndSlope {
    double value, slope;
};

/// Where a function that runs one way between a and b passes 0: Newton's steps, halving where they would leave the
/// bracket. When both values have one sign it gives the end whose value is nearer to 0.
template <class Function>
double rootBetween(double a, double valueAtA, double b, double valueAtB, Function&& function) {
    if (valueAtA == 0 || (valueAtA > 0) == (valueAtB > 0)) return std::abs(valueAtA) <= std::abs(valueAtB) ? a : b;
    if (valueAtB == 0) return b;
    const bool falls = valueAtA > 0;
    double guess = a + (b - a) * valueAtA / (valueAtA - valueAtB);
    for (int i = 0; i < 100; ++i) {
        const auto [value, slope] = function(guess);
        if (value == 0) return guess;
        ((value > 0) == falls ? a : b) = guess;
        double next = guess - value / slope;
        if (!(next > a && next < b)) next = (a + b) / 2;
        const double step = std::abs(next - guess);
        guess = next;
        if (step < 1e-11 + 1e-15 * std::abs(guess)) break;
    }
    return guess;
}
