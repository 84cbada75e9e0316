// Globally unique identifiers.
#pragma once

#include <array>
#include <compare>
#include <cstdint>
#include <functional>
#include <optional>
#include <string>
#include <string_view>

/// 16 bytes, filed raw and compared as unsigned bytes in this order. All 0 is the null GUID. The first three groups of
/// the text (32, 16 and 16 bits) lie little-endian in the bytes.
struct Guid {
    std::array<uint8_t, 16> bytes{};

    /// Makes a random GUID, never the null one.
    static Guid create();
    /// Reads only the form of `text()`, in either letter case.
    static std::optional<Guid> parse(std::string_view text);
    /// The GUID like "{6F9619FF-8B86-D011-B42D-00C04FC964FF}": 38 characters, upper case.
    std::string text() const;
    /// The 36 characters between the braces of `text()`, in lower case.
    std::string plainText() const;
    bool isNull() const { return *this == Guid(); }

    auto operator<=>(const Guid&) const = default;
};

template <> struct std::hash<Guid> {
    size_t operator()(const Guid& guid) const noexcept {
        return std::hash<std::string_view>()({reinterpret_cast<const char*>(guid.bytes.data()), guid.bytes.size()});
    }
};
