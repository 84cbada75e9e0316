#include "platform/json/dom.h"

#include <nlohmann/json.hpp>

namespace qjx {

namespace {

using Text = nlohmann::json; // reads and writes text; its own values can end the program when memory is short

/// Builds a value from what the text has, one after the other.
class Builder : public nlohmann::json_sax<Text> {
public:
    Dom value;

    bool null() override { return add({}); }
    bool boolean(bool value) override { return add(value); }
    bool number_integer(int64_t value) override { return add(value); }
    bool number_unsigned(uint64_t value) override { return add(value); }
    bool number_float(double value, const std::string&) override { return add(value); }
    bool string(std::string& value) override { return add(std::move(value)); }
    bool binary(Text::binary_t&) override { return false; }
    bool start_array(size_t) override { return open(Array()); }
    bool start_object(size_t) override { return open(Object()); }
    bool key(std::string& name) override {
        open_.back()->as<Object>()->emplace_back(std::move(name), Dom());
        return true;
    }
    bool end_array() override { return close(); }
    bool end_object() override { return close(); }
    bool parse_error(size_t, const std::string&, const nlohmann::detail::exception&) override { return false; }

private:
    static constexpr size_t deepest = 500; // copying, writing and ending a value recurse

    Dom& place() {
        if (open_.empty()) return value;
        if (auto* elements = open_.back()->as<Array>()) return elements->emplace_back();
        return open_.back()->as<Object>()->back().second;
    }
    bool add(Dom added) {
        place() = std::move(added);
        return true;
    }
    bool open(Dom container) {
        Dom& opened = place();
        opened = std::move(container);
        open_.push_back(&opened);
        return open_.size() <= deepest;
    }
    bool close() {
        open_.pop_back();
        return true;
    }

    std::vector<Dom*> open_; // from the outermost to the innermost
};

class Writer {
public:
    explicit Writer(bool pretty) : pretty_(pretty) {}

    void write(const Dom& value) {
        std::visit([this](const auto& each) { write(each); }, value.value());
    }
    std::string text;

private:
    template <class Scalar> void write(const Scalar& value) {
        text += Text(value).dump(-1, ' ', false, Text::error_handler_t::replace);
    }
    void write(const Array& elements) {
        writeList('[', elements, ']', [this](const Dom& element) { write(element); });
    }
    void write(const Object& members) {
        writeList('{', members, '}', [this](const auto& member) {
            write(member.first);
            text += pretty_ ? ": " : ":";
            write(member.second);
        });
    }
    template <class List, class Each> void writeList(char start, const List& list, char end, const Each& writeEach) {
        text += start;
        ++depth_;
        for (const auto& each : list) {
            if (&each != &list.front()) text += ',';
            startLine();
            writeEach(each);
        }
        --depth_;
        if (!list.empty()) startLine();
        text += end;
    }
    void startLine() {
        if (pretty_) text.append("\r\n").append(depth_, '\t');
    }

    bool pretty_;
    size_t depth_ = 0;
};

} // namespace

Dom FromString(std::string_view utf8) {
    Builder builder;
    if (!Text::sax_parse(utf8.begin(), utf8.end(), &builder)) return {};
    return std::move(builder.value);
}

std::string ToJson(const Dom& value, bool pretty) {
    Writer writer(pretty);
    writer.write(value);
    return std::move(writer.text);
}

const Array& elements(const Dom& array) {
    static const Array none;
    const auto* elements = array.as<Array>();
    return elements ? *elements : none;
}

const Dom* findMember(const Dom& object, std::string_view name) {
    if (const auto* members = object.as<Object>())
        for (auto each = members->rbegin(); each != members->rend(); ++each)
            if (each->first == name) return &each->second;
    return nullptr;
}

const Dom& member(const Dom& object, std::string_view name) {
    static const Dom none;
    const Dom* found = findMember(object, name);
    return found ? *found : none;
}

std::string asString(const Dom& value, std::string_view otherwise) {
    const auto* text = value.as<std::string>();
    return text ? *text : std::string(otherwise);
}

int64_t asInt(const Dom& value, int64_t otherwise) {
    if (const auto* number = value.as<uint64_t>()) return static_cast<int64_t>(*number);
    const auto* number = value.as<int64_t>();
    return number ? *number : otherwise;
}

double asDouble(const Dom& value, double otherwise) {
    if (const auto* number = value.as<double>()) return *number;
    if (const auto* number = value.as<uint64_t>()) return static_cast<double>(*number);
    const auto* number = value.as<int64_t>();
    return number ? static_cast<double>(*number) : otherwise;
}

bool asBool(const Dom& value, bool otherwise) {
    const auto* flag = value.as<bool>();
    return flag ? *flag : otherwise;
}

} // namespace qjx
