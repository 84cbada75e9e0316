#include "platform/host/rx/events.h"

#include "platform/common/reset.h"

#include <algorithm>

CxRxEvent& CxRxEvent::host() { return globalState<CxRxEvent>(); }

void CxRxEvent::add(CxRxEventReactor* reactor) {
    if (reactor && !std::ranges::count(reactors_, reactor)) reactors_.push_back(reactor);
}

void CxRxEvent::remove(CxRxEventReactor* reactor) {
    std::ranges::replace(reactors_, reactor, nullptr);
    if (telling_ == 0) std::erase(reactors_, nullptr);
}
