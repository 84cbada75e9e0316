// Global state of the platform: made on first use, so that static initialisers of any module may call it, and put back
// by tests.
#pragma once

#include <functional>
#include <optional>

/// Puts all global state back to where the static initialisers of the program left it. Drawings must be closed. The
/// first call only notes what is there: a test program makes it before its first test.
void resetPlatform();

/// Lets `resetPlatform` call this, the latest first. For state that `globalState` does not fit.
void onPlatformReset(std::function<void()> putBack);

/// Whether `resetPlatform` has been called.
bool isPlatformStarted();

/// The one State of the process, which `resetPlatform` puts back. It is never destroyed.
template <class State> State& globalState() {
    static State& state = []() -> State& {
        auto* made = new State();
        std::optional<State> atStart;
        if (isPlatformStarted()) atStart = *made;
        onPlatformReset([made, atStart]() mutable { atStart ? void(*made = *atStart) : void(atStart = *made); });
        return *made;
    }();
    return state;
}
