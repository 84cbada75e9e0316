// Comparing long lists of which an edit has changed a few entries.
#pragma once

#include <algorithm>
#include <iterator>
#include <vector>

/// Two lists that begin and end alike. What lies between may be another thing in each.
template <class T> class EqualEnds {
public:
    EqualEnds(const std::vector<T>& some, const std::vector<T>& others) {
        const auto [begin, otherBegin] = std::ranges::mismatch(some, others);
        const auto end = std::mismatch(some.rbegin(), std::reverse_iterator(begin), others.rbegin(),
                                       std::reverse_iterator(otherBegin));
        first_ = begin - some.begin();
        last_ = end.first - some.rbegin();
    }
    /// What one of the lists has between its ends.
    std::vector<T> between(const std::vector<T>& list) const { return {list.begin() + first_, list.end() - last_}; }

private:
    ptrdiff_t first_, last_; // how many entries are equal there
};
