// How everybody names an object of a drawing.
#pragma once

#include <compare>
#include <cstdint>
#include <functional>
#include <string>
#include <vector>

class CxDbDatabase;
class CxDbObject;
class CxRxClass;

/// Number of an object in its drawing: fixed for its life, kept by save and load, never used again.
struct CxDbHandle {
    static constexpr int bits = 40;

    uint64_t value = 0; // below 2^40

    /// The handle in upper-case hexadecimal without leading zeros.
    std::string getIntoAsciiBuffer() const;
    auto operator<=>(const CxDbHandle&) const = default;
};

/// A plain number that never dangles: drawing number, then handle. Ids of one drawing are ordered by handle, so walks
/// in id order give the same result in every run. It holds in this process only: file it as an id, never as a number.
///
/// A drawing's number is never used again. An id that outlives its drawing is not valid, has no class and no drawing,
/// and opens with eNoDrawing.
class CxDbObjectId {
public:
    constexpr CxDbObjectId() = default;
    constexpr explicit CxDbObjectId(uint64_t value) : value_(value) {}
    constexpr CxDbObjectId(uint32_t drawing, CxDbHandle handle)
        : value_(uint64_t{drawing} << CxDbHandle::bits | handle.value) {}

    constexpr uint64_t value() const { return value_; }
    constexpr bool isNull() const { return value_ == 0; }
    constexpr CxDbHandle handle() const { return {value_ & ((uint64_t{1} << CxDbHandle::bits) - 1)}; }
    constexpr uint32_t drawing() const { return static_cast<uint32_t>(value_ >> CxDbHandle::bits); }

    /// Whether the id names an object of an open drawing, erased or not.
    bool isValid() const;
    bool isErased() const;
    /// Whether the id is valid and its object not erased.
    bool isAlive() const;
    /// The exact class of the object; of a proxy the proxy class; null when not valid.
    CxRxClass* runtimeClass() const;
    /// The drawing of the object; null when not valid.
    CxDbDatabase* database() const;

    constexpr auto operator<=>(const CxDbObjectId&) const = default;

private:
    uint64_t value_ = 0;
};

using CxDbObjectIdArray = std::vector<CxDbObjectId>;

/// Leaves out the ids that name no living object.
CxDbObjectIdArray livingOf(CxDbObjectIdArray ids);

template <> struct std::hash<CxDbObjectId> {
    size_t operator()(CxDbObjectId id) const noexcept {
        return std::hash<uint64_t>()(id.value() * 0x9E3779B97F4A7C15u);
    }
};
