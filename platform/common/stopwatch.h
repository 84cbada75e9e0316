// Time spent in one kind of work.
#pragma once

#include <chrono>
#include <cstdint>
#include <string>

/// Adds up all runs between `start` and `stop`. Runs may nest: the outermost one counts.
class Stopwatch {
public:
    void start();
    void stop();
    /// The time of all runs, in nanoseconds.
    int64_t elapsed() const;
    /// The time of all runs like "1.234 s"; with `reset` the next ones begin at 0.
    std::string text(bool reset);

private:
    using Clock = std::chrono::steady_clock;
    Clock::duration total_{};
    Clock::time_point begin_;
    int running_ = 0;
};
