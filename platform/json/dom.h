// JSON values.
#pragma once

#include <concepts>
#include <cstdint>
#include <initializer_list>
#include <string>
#include <string_view>
#include <utility>
#include <variant>
#include <vector>

/// Read values through the functions here: a value of another type gives the default.
namespace qjx {

class Dom;
using Array = std::vector<Dom>;
using Object = std::vector<std::pair<std::string, Dom>>; // in the order of the text

/// A JSON value, null at first. It needs no memory to end, so that whoever runs out of memory over a value can go on.
class Dom {
public:
    using Value = std::variant<std::nullptr_t, bool, int64_t, uint64_t, double, std::string, Array, Object>;

    Dom() = default;
    template <std::same_as<bool> Flag> Dom(Flag flag) : value_(flag) {}
    template <std::signed_integral Number> Dom(Number number) : value_(int64_t{number}) {}
    template <std::unsigned_integral Number>
    requires(!std::same_as<Number, bool>) Dom(Number number) : value_(uint64_t{number}) {}
    Dom(double number) : value_(number) {}
    Dom(std::string text) : value_(std::move(text)) {}
    Dom(const char* text) : value_(std::string(text)) {}
    Dom(Array elements) : value_(std::move(elements)) {}
    Dom(Object members) : value_(std::move(members)) {}
    Dom(std::initializer_list<Object::value_type> members) : value_(Object(members)) {}

    const Value& value() const { return value_; }
    template <class Type> const Type* as() const { return std::get_if<Type>(&value_); }
    template <class Type> Type* as() { return std::get_if<Type>(&value_); }
    bool isNull() const { return as<std::nullptr_t>() != nullptr; }

private:
    Value value_;
};

/// Reads a value. Null when the text is no JSON, or is nested deeper than any document of ours; never half a value.
Dom FromString(std::string_view utf8);
/// Writes a value. Pretty: one member a line, a tab for each level, lines parted by "\r\n"; else no white space. Text
/// that is no UTF-8 is written with U+FFFD in its place.
std::string ToJson(const Dom& value, bool pretty);

/// The elements of an array, and none of any other value.
const Array& elements(const Dom& array);
/// The member of this name, the last one if there are several. Null when there is none, or the value is no object.
const Dom* findMember(const Dom& object, std::string_view name);
/// The member of this name; a null value in place of one that is missing.
const Dom& member(const Dom& object, std::string_view name);
std::string asString(const Dom& value, std::string_view otherwise = "");
/// The value when it is an integer. Handles are written as `uint64_t`; from 2^63 on they keep the same 64 bits.
int64_t asInt(const Dom& value, int64_t otherwise = 0);
/// The value as a double, also when it is an integer.
double asDouble(const Dom& value, double otherwise = 0);
bool asBool(const Dom& value, bool otherwise = false);

} // namespace qjx
