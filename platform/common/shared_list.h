// Long lists of which each edit changes a few entries.
#pragma once

#include "platform/common/copy_on_write.h"

#include <algorithm>
#include <initializer_list>
#include <iterator>
#include <type_traits>
#include <vector>

/// A list whose copies share all entries that nobody has changed since. To copy it costs as much as copying a pointer;
/// the first change of a copy adds a pointer for each entry, and the entry itself.
///
/// Whoever reads an entry of a list that is not const gets one of his own. So long lists are read by a const reference.
template <class T> class SharedList {
    using Entries = std::vector<CopyOnWrite<T>>;

    /// Goes through the entries: through constant ones as they are, through others after making them own ones.
    template <class Place, class Entry> class Iterator {
    public:
        using iterator_category = std::bidirectional_iterator_tag;
        using difference_type = ptrdiff_t;
        using value_type = T;
        using pointer = Entry*;
        using reference = Entry&;

        Iterator() = default;
        explicit Iterator(Place place) : place_(place) {}
        Entry& operator*() const {
            if constexpr (std::is_const_v<Entry>)
                return **place_;
            else
                return place_->write();
        }
        Entry* operator->() const { return &**this; }
        Iterator& operator++() { return ++place_, *this; }
        Iterator& operator--() { return --place_, *this; }
        Iterator operator++(int) { return Iterator(place_++); }
        Iterator operator--(int) { return Iterator(place_--); }
        bool operator==(const Iterator&) const = default;

    private:
        friend class SharedList;
        Place place_{};
    };

public:
    using value_type = T;
    using const_iterator = Iterator<typename Entries::const_iterator, const T>;
    using iterator = Iterator<typename Entries::iterator, T>;

    SharedList() = default;
    explicit SharedList(size_t count) {
        while (count-- > 0)
            push_back({});
    }
    SharedList(std::initializer_list<T> entries) : entries_(Entries(entries.begin(), entries.end())) {}
    SharedList(const_iterator first, const_iterator last) : entries_(Entries(first.place_, last.place_)) {}

    size_t size() const { return entries_->size(); }
    bool empty() const { return entries_->empty(); }
    const T& operator[](size_t place) const { return *(*entries_)[place]; }
    T& operator[](size_t place) { return entries_.write()[place].write(); }
    const_iterator begin() const { return const_iterator(entries_->begin()); }
    const_iterator end() const { return const_iterator(entries_->end()); }
    iterator begin() { return iterator(entries_.write().begin()); }
    iterator end() { return iterator(entries_.write().end()); }

    void push_back(T entry) { entries_.write().emplace_back(std::move(entry)); }
    T& emplace_back(T entry = {}) { return entries_.write().emplace_back(std::move(entry)).write(); }
    void erase(size_t place) {
        Entries& entries = entries_.write();
        entries.erase(entries.begin() + place);
    }
    /// Replaces the entries from one place up to another. The list takes no more memory than it needs: undo may keep
    /// it.
    void replace(size_t first, size_t last, const SharedList& others) {
        const Entries& old = *entries_;
        Entries now;
        now.reserve(first + others.size() + old.size() - last);
        now.insert(now.end(), old.begin(), old.begin() + first);
        now.insert(now.end(), others.entries_->begin(), others.entries_->end());
        now.insert(now.end(), old.begin() + last, old.end());
        entries_ = std::move(now);
    }
    /// Erases the entries of which the test says so. Others are not touched, and the list is not when there are none.
    template <class Test> void eraseIf(Test test) {
        const auto isErased = [&](const CopyOnWrite<T>& entry) { return test(*entry); };
        if (std::ranges::any_of(*entries_, isErased)) std::erase_if(entries_.write(), isErased);
    }

    bool operator==(const SharedList& other) const = default;
    /// Undo keeps the shared entries themselves.
    template <class File> void fields(File& file) { file.value(entries_); }

private:
    CopyOnWrite<Entries> entries_;
};
