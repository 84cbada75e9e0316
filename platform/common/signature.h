// A short number that tells whether a definition has changed.
#pragma once

#include "platform/geometry/point.h"

#include <cstdint>
#include <span>
#include <string_view>

/// A 64-bit FNV-1a hash over a start value and then every item, in the order of adding. Drawings keep the result and
/// compare it after years: what an item adds never changes. All numbers are little-endian; -0.0 counts as 0.0.
class RvcSignature {
public:
    static constexpr uint64_t forDefinitions = 0, forSurfaces = 1'000'000'000;

    explicit RvcSignature(uint64_t start = forDefinitions) { addNumber(start); }

    /// Adds a text: its length in bytes (32 bits) and its UTF-8.
    void add(std::string_view text);
    void add(int32_t number) { addNumber(static_cast<uint32_t>(number)); }
    void add(double number);
    void add(const CxGePoint3d& point);
    /// Adds the count of the points and each of them.
    void add(std::span<const CxGePoint3d> points);
    void addCount(uint32_t count) { addNumber(count); }
    /// Adds what another signature has come to.
    void addSignature(uint64_t other) { addNumber(other); }

    uint64_t value() const { return value_; }

private:
    void addByte(uint8_t byte) { value_ = (value_ ^ byte) * 0x100000001b3; }
    template <class Number> void addNumber(Number number) {
        for (size_t i = 0; i < sizeof(Number); ++i)
            addByte(static_cast<uint8_t>(number >> (8 * i)));
    }

    uint64_t value_ = 0xcbf29ce484222325;
};
