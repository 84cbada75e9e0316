#include "platform/hooks/land_hooks.h"

#include "platform/common/reset.h"

LandHooks& landHooks() {
    static LandHooks* hooks = [] {
        auto* made = new LandHooks;
        onPlatformReset([made] { *made = LandHooks(); });
        return made;
    }();
    return *hooks;
}
