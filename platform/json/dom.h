// JSON values.
#pragma once

#include <nlohmann/json.hpp>

#include <cstdint>
#include <string>
#include <string_view>

/// Build and walk values with the type's own interface; members keep their order. Read them through the functions
/// here: they never throw, and a value of another type gives the default.
namespace qjx {

using Dom = nlohmann::ordered_json;

/// Reads a value. Null when the text is no JSON, or is nested deeper than any document of ours; never half a value.
Dom FromString(std::string_view utf8);
/// Writes a value. Pretty: one member a line, a tab for each level, lines parted by "\r\n"; else no white space. Text
/// that is no UTF-8 is written with U+FFFD in its place.
std::string ToJson(const Dom& value, bool pretty);

/// The member of this name; a null value when there is none, or the value is no object.
const Dom& member(const Dom& object, std::string_view name);
std::string asString(const Dom& value, std::string_view otherwise = "");
/// The value when it is an integer. Handles are written as `uint64_t`; from 2^63 on they keep the same 64 bits.
int64_t asInt(const Dom& value, int64_t otherwise = 0);
/// The value as a double, also when it is an integer.
double asDouble(const Dom& value, double otherwise = 0);
bool asBool(const Dom& value, bool otherwise = false);

} // namespace qjx
