// How a corridor recognises feature lines that follow one of its own.
#pragma once

#include "platform/host/db/object_id.h"

#include <optional>

/// A feature line that takes its vertices from a baseline of a corridor.
class CorridorFollower {
public:
    virtual ~CorridorFollower() = default;
    virtual CxDbObjectId getCorridorId() const = 0;
    virtual uint32_t getBaselineIndex() const = 0;
};

/// The baseline that a feature line follows; none when it follows no baseline of this corridor.
std::optional<uint32_t> baselineFollowedBy(CxDbObjectId line, CxDbObjectId corridor);
