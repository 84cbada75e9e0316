#include "platform/common/progress.h"

#include "platform/common/contain.h"
#include "platform/common/reset.h"

#include <utility>

namespace {

struct Progress {
    RvcProgress* running = nullptr;
    std::function<void(const std::string&, size_t, size_t)> display;
};

Progress& progress() { return globalState<Progress>(); }

} // namespace

RvcProgress::RvcProgress(std::string title, size_t count)
    : title_(std::move(title)),
      count_(count),
      outer_(std::exchange(progress().running, this)) {
    show(0);
}

RvcProgress::~RvcProgress() {
    contain([&] { show(count_); });
    progress().running = outer_;
}

void RvcProgress::setProgressStatus(size_t k) {
    if (progress().running) progress().running->show(k);
}

void RvcProgress::setDisplay(std::function<void(const std::string&, size_t, size_t)> display) {
    progress().display = std::move(display);
}

void RvcProgress::show(size_t k) const {
    if (progress().display) progress().display(title_, k, count_);
}
