#include "platform/json/dom.h"

namespace qjx {

Dom FromString(std::string_view utf8) {
    constexpr int deepest = 500; // copying and writing a value recurse
    bool tooDeep = false;
    const auto watch = [&](int depth, Dom::parse_event_t, const Dom&) {
        tooDeep |= depth > deepest;
        return !tooDeep;
    };
    Dom value = Dom::parse(utf8.begin(), utf8.end(), watch, false);
    return value.is_discarded() || tooDeep ? Dom() : value;
}

std::string ToJson(const Dom& value, bool pretty) {
    const std::string text = value.dump(pretty ? 1 : -1, '\t', false, Dom::error_handler_t::replace);
    if (!pretty) return text;
    std::string lines;
    for (const char c : text)
        lines += c == '\n' ? "\r\n" : std::string(1, c);
    return lines;
}

const Dom& member(const Dom& object, std::string_view name) {
    static const Dom none;
    if (!object.is_object()) return none;
    const auto found = object.find(std::string(name));
    return found == object.end() ? none : *found;
}

std::string asString(const Dom& value, std::string_view otherwise) {
    return value.is_string() ? value.get_ref<const std::string&>() : std::string(otherwise);
}

int64_t asInt(const Dom& value, int64_t otherwise) {
    return value.is_number_integer() ? value.get<int64_t>() : otherwise;
}

double asDouble(const Dom& value, double otherwise) { return value.is_number() ? value.get<double>() : otherwise; }

bool asBool(const Dom& value, bool otherwise) { return value.is_boolean() ? value.get<bool>() : otherwise; }

} // namespace qjx
