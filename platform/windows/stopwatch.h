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
    /// In nanoseconds.
    int64_t elapsed() const;
    /// "1.234 s"
    std::string text(bool reset);

private:
    using Clock = std::chrono::steady_clock;
    Clock::duration total_{};
    Clock::time_point begin_;
    int running_ = 0;
};
