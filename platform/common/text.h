// Texts: filled in, compared, listed.
//
// All text is UTF-8. Texts compare exactly and maps order them by bytes; letter case is ignored only where
// `sameText` is asked.
#pragma once

#include <array>
#include <concepts>
#include <cstdint>
#include <span>
#include <string>
#include <string_view>
#include <type_traits>
#include <vector>

using TesRmCString = std::string;
using TesULongList = std::vector<uint32_t>;

/// One argument of `formatText`; refers to the text that it is made from.
class TextArgument {
public:
    TextArgument(std::string_view text) : kind_(Kind::text), text_(text) {}
    TextArgument(const std::string& text) : TextArgument(std::string_view(text)) {}
    TextArgument(const char* text) : TextArgument(std::string_view(text)) {}
    TextArgument(double number) : kind_(Kind::real), real_(number) {}
    template <std::integral Whole>
    TextArgument(Whole number)
        : kind_(Kind::whole),
          whole_(static_cast<int64_t>(number)),
          bits_(static_cast<uint64_t>(number) & (~uint64_t{0} >> (64 - 8 * sizeof(Whole)))),
          isUnsigned_(std::is_unsigned_v<Whole>) {}

    /// The argument as a conversion like "%-8.3lf" writes it. A number given for text is written in its shortest form,
    /// a text given for a number stays the text.
    std::string written(std::string_view flags, char conversion) const;

private:
    enum class Kind { text, whole, real } kind_;
    std::string_view text_;
    double real_ = 0;
    int64_t whole_ = 0;
    uint64_t bits_ = 0;
    bool isUnsigned_ = false;
};

std::string formatText(std::string_view pattern, std::span<const TextArgument> arguments);

/// Fills a printf-style pattern ("%s", "%d", "%ld", "%.3lf") with texts, whole numbers and doubles; "%3$s" takes the
/// third of them. The decimal sign is always the point. A conversion without an argument stays as it is, and an
/// argument is never read as a pattern.
template <class... Values>
requires(std::convertible_to<const Values&, TextArgument>&&...) std::string
    formatText(std::string_view pattern, const Values&... values) {
    const std::array<TextArgument, sizeof...(Values)> arguments{TextArgument(values)...};
    return formatText(pattern, std::span<const TextArgument>(arguments));
}

/// Whether two texts are equal without regard to letter case, in every alphabet.
bool sameText(std::string_view a, std::string_view b);
std::string lowerCase(std::string_view text);
std::string upperCase(std::string_view text);

/// Appends the text unless the list has exactly the same one; true when it was appended.
bool addOnce(std::vector<std::string>& list, std::string text);
/// Gives the text at a place of the list. Outside of the list it throws std::invalid_argument "invalid nIndex
/// argument".
const std::string& textAt(const std::vector<std::string>& list, size_t index);
std::string join(const std::vector<std::string>& list, std::string_view between = ", ");
