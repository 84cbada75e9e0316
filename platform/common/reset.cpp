#include "platform/common/reset.h"

#include "platform/geometry/point.h"

#include <ranges>
#include <vector>

namespace {

bool started = false;

std::vector<std::function<void()>>& steps() {
    static std::vector<std::function<void()>> all{[] { CxGeContext::gTol = Tolerance(); }};
    return all;
}

} // namespace

void onPlatformReset(std::function<void()> putBack) { steps().push_back(std::move(putBack)); }

bool isPlatformStarted() { return started; }

void resetPlatform() {
    for (const auto& putBack : steps() | std::views::reverse)
        putBack();
    started = true;
}
