// Work of others in places that must go on whatever it does: the end of a command, the closing of an object, news.
#pragma once

#include <utility>

/// Prints the exception that is being handled on the command line.
void printException() noexcept;

/// Calls the work. An exception ends only that: it is printed, and the answer is false.
template <class Work> bool contain(Work&& work) noexcept {
    try {
        std::forward<Work>(work)();
        return true;
    } catch (...) {
        printException();
        return false;
    }
}
