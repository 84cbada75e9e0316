// Comparing long lists of which an edit has changed a few entries.
#pragma once

#include <algorithm>
#include <iterator>

/// Two lists that begin and end alike. What lies between may be another thing in each.
template <class List> class EqualEnds {
public:
    EqualEnds(const List& some, const List& others) {
        const auto [begin, otherBegin] = std::ranges::mismatch(some, others);
        const auto end = std::mismatch(std::reverse_iterator(some.end()), std::reverse_iterator(begin),
                                       std::reverse_iterator(others.end()), std::reverse_iterator(otherBegin));
        first_ = std::distance(some.begin(), begin);
        last_ = std::distance(end.first.base(), some.end());
    }
    /// What one of the lists has between its ends.
    List between(const List& list) const { return List(std::next(list.begin(), first_), std::prev(list.end(), last_)); }
    /// Replaces what a list has between its ends.
    void setBetween(List& list, const List& others) const { list.replace(first_, list.size() - last_, others); }

private:
    ptrdiff_t first_, last_; // how many entries are equal there
};
