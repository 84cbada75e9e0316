// Which point of a cross-section something hangs from.
#pragma once

#include <cstdint>
#include <string>
#include <vector>

class FieldList;

/// Tells which point of a cross-section is meant where it has another number: along the road a cut through rock has
/// more points before its end than a plain one, and the bottom of a layer is missing where that has no depth.
struct PointIdentity {
    /// What stands for the number of a point as long as nobody knows how many there will be.
    enum : int32_t { lastPoint = -1, firstPoint = -2 };

    /// Names the point that comes at this rank, from 0 on, among those with the code on one side.
    struct Name {
        std::string code;
        int32_t side = 0; // -1: left of the origin, 0: at its offset, 1: right of it
        uint32_t rank = 0;
        bool operator==(const Name&) const = default;
        void fields(FieldList& file);
    };
    /// The names of the point and of those that were drawn before it, the nearest first: where it is missing, the next
    /// one stands for it. None: the point has no code, and only its number says which one it is.
    std::vector<Name> names;
    uint32_t pointCount = 0; // of the cross-section in which it has its number

    bool operator==(const PointIdentity&) const = default;
    void fields(FieldList& file);
};
