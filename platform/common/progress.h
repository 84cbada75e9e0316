// Telling the user how far a long task is.
#pragma once

#include <cstddef>
#include <functional>
#include <string>

/// One task; it ends when this goes. Tasks nest: the one begun last is running.
class RvcProgress {
public:
    RvcProgress(std::string title, size_t count);
    ~RvcProgress();
    RvcProgress(const RvcProgress&) = delete;
    RvcProgress& operator=(const RvcProgress&) = delete;

    /// Says that the running task is at step `k`, from 1; nothing without a task. There is no cancelling.
    static void setProgressStatus(size_t k);

    /// Sets the program's display; silent without one. It hears of each task first with k = 0 and last with k = count.
    static void setDisplay(std::function<void(const std::string& title, size_t k, size_t count)> display);

private:
    void show(size_t k) const;

    std::string title_;
    size_t count_;
    RvcProgress* outer_;
};
