#include "platform/geometry/pairing.h"

/// How far a thing moves, and grows.
static double movement(const PlanBox& from, const PlanBox& to) {
    return from.low.distanceTo(to.low) + from.high.distanceTo(to.high);
}
/// How far a thing without a partner grows, out of nothing or into that.
static double growth(const PlanBox& alone) { return alone.low.distanceTo(alone.high); }

std::vector<std::pair<size_t, size_t>> pairInOrder(std::span<const PlanBox> from, std::span<const PlanBox> to) {
    const bool isLess = to.size() < from.size();
    const auto &shorter = isLess ? to : from, &longer = isLess ? from : to;
    const size_t spare = longer.size() - shorter.size();
    // The least movement of the first entries when so many of the longer row were passed over
    std::vector<std::vector<double>> least(shorter.size() + 1, std::vector<double>(spare + 1));
    const auto whenPassed = [&](size_t i, size_t passed) {
        return least[i][passed - 1] + growth(longer[i + passed - 1]);
    };
    for (size_t i = 0; i <= shorter.size(); ++i)
        for (size_t passed = 0; passed <= spare; ++passed) {
            double& sum = least[i][passed];
            if (i > 0) sum = least[i - 1][passed] + movement(shorter[i - 1], longer[i - 1 + passed]);
            if (passed > 0) sum = i > 0 ? std::min(sum, whenPassed(i, passed)) : whenPassed(i, passed);
        }
    std::vector<std::pair<size_t, size_t>> pairs(shorter.size());
    size_t passed = spare;
    for (size_t i = shorter.size(); i > 0; --i) {
        while (passed > 0 && least[i][passed] == whenPassed(i, passed))
            --passed;
        const size_t partner = i - 1 + passed;
        pairs[i - 1] = isLess ? std::pair(partner, i - 1) : std::pair(i - 1, partner);
    }
    return pairs;
}
