// What a change says about itself.
#pragma once

#include <cstdint>
#include <vector>

/// What a change means to others; flags and kinds: `Change` in platform/entities/entity.h.
struct CxDbChangeInformation {
    uint32_t flags = 0, kind = 0;
    bool operator==(const CxDbChangeInformation&) const = default;
};
using ChangeList = std::vector<CxDbChangeInformation>;
