// Trials: random cases in which several ways lead to the same answer.
//
// A trial draws a case, goes all ways and compares. It has no list of what is right: that any two ways agree is enough.
#pragma once

#include <cstddef>
#include <cstdint>
#include <functional>
#include <random>
#include <span>
#include <string>
#include <vector>

/// What a case chooses: numbers from 0 up, of which 0 stands for the plainest choice. A failing case is told with the
/// fewest and smallest numbers with which it still fails, so each choice should make sense whatever the others are.
class Choices {
public:
    using Numbers = std::vector<uint32_t>;
    using Tell = std::function<void(const std::string&)>;

    /// Random choices, always the same for a number.
    Choices(uint32_t seed, Tell tell) : random_(seed), tell_(std::move(tell)) {}
    /// These choices, and the plainest ones behind them.
    Choices(Numbers numbers, Tell tell) : given_(std::move(numbers)), isGiven_(true), tell_(std::move(tell)) {}

    size_t below(size_t count);
    /// False is the plainer choice.
    bool oneIn(size_t count) { return below(count) + 1 == count; }
    /// A number between two in so many steps; the first one is the plainest.
    double between(double from, double to, size_t steps = 16) {
        return from + (to - from) * static_cast<double>(below(steps + 1)) / static_cast<double>(steps);
    }
    /// An entry of a list; the first one is the plainest.
    template <class All> auto& oneOf(All& all) { return all[below(std::size(all))]; }

    /// Tells a line of the case's story: what a person would do to see the same.
    void tell(const std::string& line) { tell_(line + "\n"); }
    const Numbers& made() const { return made_; }

private:
    std::mt19937 random_;
    Numbers given_, made_;
    bool isGiven_ = false;
    Tell tell_;
};

struct Trial {
    const char* name;
    const char* question; // that all ways answer
    /// Plays a case. Gives what is wrong; "": all ways agree.
    std::string (*play)(Choices& choices);
};

/// All trials; see trials.cpp.
std::span<const Trial> allTrials();
