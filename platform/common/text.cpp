#include "platform/common/text.h"

#include "platform/common/plain_language.h"
#include "platform/common/unicode.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <cstdio>
#include <optional>
#include <stdexcept>

namespace {

/// One conversion of a pattern, like "%2$-8.3lf".
struct Conversion {
    size_t length = 0;      // in the pattern; 0: this is none
    size_t argument = 0;    // from 1; 0: the next one
    std::string_view flags; // flags, width and precision
    char letter = 0;
};

Conversion conversionAt(std::string_view pattern) {
    size_t at = 1;
    const auto skip = [&](std::string_view any) {
        while (at < pattern.size() && any.find(pattern[at]) != std::string_view::npos)
            ++at;
    };
    constexpr std::string_view digits = "0123456789";

    Conversion found;
    skip(digits);
    if (at > 1 && at < pattern.size() && pattern[at] == '$') {
        std::from_chars(pattern.data() + 1, pattern.data() + at, found.argument);
        ++at;
    } else {
        at = 1;
    }
    const size_t flags = at;
    skip("-+ #0");
    const size_t width = at;
    skip(digits);
    size_t longest = at - width;
    if (at < pattern.size() && pattern[at] == '.') {
        const size_t precision = ++at;
        skip(digits);
        longest = std::max(longest, at - precision);
    }
    found.flags = pattern.substr(flags, at - flags);
    skip("hlqjztL");
    constexpr size_t longestNumber = 3; // a width beyond 999 is a mistake
    if (at >= pattern.size() || longest > longestNumber) return {};
    found.letter = pattern[at];
    if (std::string_view("sdiuxXocfFeEgG").find(found.letter) == std::string_view::npos) return {};
    found.length = at + 1;
    return found;
}

template <class Number> std::string printed(const std::string& format, Number number) {
    const PlainLanguage plain;
    std::string text(static_cast<size_t>(std::snprintf(nullptr, 0, format.c_str(), number)), '\0');
    std::snprintf(text.data(), text.size() + 1, format.c_str(), number);
    return text;
}

/// The text cut to the precision and padded to the width, both counted in characters.
std::string fitted(std::string text, std::string_view flags) {
    const size_t point = std::min(flags.find('.'), flags.size());
    if (point < flags.size()) {
        size_t precision = 0;
        std::from_chars(flags.data() + point + 1, flags.data() + flags.size(), precision);
        std::string_view rest = text;
        for (; precision > 0 && !rest.empty(); --precision)
            takeCharacter(rest);
        text.resize(text.size() - rest.size());
    }
    const size_t begin = std::min(flags.find_first_not_of("-+ #0"), point);
    size_t width = 0;
    std::from_chars(flags.data() + begin, flags.data() + point, width);
    const size_t length = characterCount(text);
    if (width > length) {
        const bool left = flags.substr(0, begin).find('-') != std::string_view::npos;
        text.insert(left ? text.size() : 0, width - length, ' ');
    }
    return text;
}

std::string shortest(double number) {
    char buffer[32];
    return {buffer, std::to_chars(std::begin(buffer), std::end(buffer), number).ptr};
}

int64_t rounded(double number) {
    constexpr double limit = 9.2e18;
    return std::isnan(number) ? 0 : std::llround(std::clamp(number, -limit, limit));
}

} // namespace

std::string TextArgument::written(std::string_view flags, char conversion) const {
    const std::string begin = '%' + std::string(flags);
    if (conversion == 'c' && kind_ == Kind::whole) {
        std::string character;
        appendCharacter(character, static_cast<char32_t>(bits_));
        return fitted(character, flags);
    }
    if (conversion == 's' || conversion == 'c' || kind_ == Kind::text) {
        const std::string text = kind_ == Kind::text   ? std::string(text_)
                                 : kind_ == Kind::real ? shortest(real_)
                                 : isUnsigned_         ? std::to_string(bits_)
                                                       : std::to_string(whole_);
        return fitted(text, conversion == 's' ? flags : flags.substr(0, flags.find('.')));
    }
    if (std::string_view("fFeEgG").find(conversion) != std::string_view::npos) {
        const double number = kind_ == Kind::real ? real_ : isUnsigned_ ? double(bits_) : double(whole_);
        return printed(begin + conversion, number);
    }
    if (conversion == 'd' || conversion == 'i') {
        if (kind_ == Kind::whole && isUnsigned_) return printed(begin + "llu", static_cast<unsigned long long>(bits_));
        return printed(begin + "lld", static_cast<long long>(kind_ == Kind::real ? rounded(real_) : whole_));
    }
    const uint64_t bits = kind_ == Kind::real ? static_cast<uint64_t>(rounded(real_)) : bits_;
    return printed(begin + "ll" + conversion, static_cast<unsigned long long>(bits));
}

std::string formatText(std::string_view pattern, std::span<const TextArgument> arguments) {
    std::string text;
    for (size_t next = 0; !pattern.empty();) {
        const size_t plain = std::min(pattern.find('%'), pattern.size());
        text += pattern.substr(0, plain);
        pattern.remove_prefix(plain);
        if (pattern.empty()) break;
        if (pattern.starts_with("%%")) {
            text += '%';
            pattern.remove_prefix(2);
            continue;
        }
        const Conversion conversion = conversionAt(pattern);
        const size_t argument = conversion.argument ? conversion.argument - 1 : next;
        if (conversion.length && !conversion.argument) ++next;
        if (conversion.length && argument < arguments.size())
            text += arguments[argument].written(conversion.flags, conversion.letter);
        else
            text += pattern.substr(0, std::max<size_t>(conversion.length, 1));
        pattern.remove_prefix(std::max<size_t>(conversion.length, 1));
    }
    return text;
}

bool sameText(std::string_view a, std::string_view b) {
    while (!a.empty() && !b.empty())
        if (upperCase(takeCharacter(a)) != upperCase(takeCharacter(b))) return false;
    return a.empty() && b.empty();
}

std::string lowerCase(std::string_view text) {
    std::string result;
    while (!text.empty())
        appendCharacter(result, lowerCase(takeCharacter(text)));
    return result;
}

std::string upperCase(std::string_view text) {
    std::string result;
    while (!text.empty())
        appendCharacter(result, upperCase(takeCharacter(text)));
    return result;
}

bool addOnce(std::vector<std::string>& list, std::string text) {
    if (std::find(list.begin(), list.end(), text) != list.end()) return false;
    list.push_back(std::move(text));
    return true;
}

const std::string& textAt(const std::vector<std::string>& list, size_t index) {
    if (index >= list.size()) throw std::invalid_argument("invalid nIndex argument");
    return list[index];
}

std::string join(const std::vector<std::string>& list, std::string_view between) {
    std::string result;
    for (size_t i = 0; i < list.size(); ++i) {
        if (i) result += between;
        result += list[i];
    }
    return result;
}
