#include "platform/land/hooks.h"

#include "platform/host/reset.h"

LandHooks& landHooks() {
    static LandHooks* hooks = [] {
        auto* made = new LandHooks;
        onPlatformReset([made] { *made = LandHooks(); });
        return made;
    }();
    return *hooks;
}
