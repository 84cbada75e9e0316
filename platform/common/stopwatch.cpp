#include "platform/common/stopwatch.h"

#include "platform/common/text.h"

void Stopwatch::start() {
    if (running_++ == 0) begin_ = Clock::now();
}

void Stopwatch::stop() {
    if (running_ > 0 && --running_ == 0) total_ += Clock::now() - begin_;
}

int64_t Stopwatch::elapsed() const {
    const auto current = running_ > 0 ? Clock::now() - begin_ : Clock::duration{};
    return std::chrono::duration_cast<std::chrono::nanoseconds>(total_ + current).count();
}

std::string Stopwatch::text(bool reset) {
    const std::string text = formatText("%.3f s", static_cast<double>(elapsed()) * 1e-9);
    if (reset) {
        total_ = {};
        begin_ = Clock::now();
    }
    return text;
}
