// How the feature lines of a corridor are named.
#pragma once

#include "platform/host/db/object_id.h"
#include "platform/windows/guid.h"

#include <string>

/// The baseline of an assembly whose points make a set of feature lines.
struct FeatureLineOwner {
    bool isMain = true;
    CxDbObjectId
        alignmentId; // along which the lines run; null: an assembly offset beside the alignment of the baseline
    Guid guid;       // of the assembly baseline

    /// The main one is known by being it, an assembly offset by its alignment, without one by its GUID.
    bool isSameAs(const FeatureLineOwner& other) const;
    bool operator==(const FeatureLineOwner&) const = default;
};

/// Names one feature line of a corridor.
struct FeatureLineAddress {
    uint32_t baseline = 0;
    FeatureLineOwner owner;
    std::string code;
    uint32_t line = 0; // among those with this code

    /// Names the same line after a baseline has gone; one that lay along it names none.
    void baselineRemoved(uint32_t removed);
    bool operator==(const FeatureLineAddress&) const = default;
};
