// Names with a number behind them: "Lane (2)".
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

struct NumberedText {
    std::string_view base; // all of a name without a number
    int64_t number = 1;
    bool isAsNumbered = false; // the number stands there as `numbered` writes it
};

/// Takes a name apart that may have a number behind it.
NumberedText takeApart(std::string_view name);
std::string numbered(std::string_view base, int64_t number);
