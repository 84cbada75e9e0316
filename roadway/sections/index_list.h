// Positions in a list.
#pragma once

#include <algorithm>
#include <cstdint>
#include <initializer_list>
#include <span>
#include <utility>

/// A vector of 32-bit numbers that keeps up to four of them without memory of its own: nearly all links and shapes of a
/// cross-section have no more, and there are millions of them.
class IndexList {
public:
    using value_type = uint32_t;

    IndexList() = default;
    IndexList(std::initializer_list<uint32_t> indices) : IndexList(std::span(indices.begin(), indices.size())) {}
    // Sizes the list first, so that the copy has its memory: four entries stay in place, five get
    // memory for eight.
    explicit IndexList(std::span<const uint32_t> indices) {
        resize(indices.size());
        std::ranges::copy(indices, begin());
    }
    IndexList(const IndexList& other) : IndexList(std::span<const uint32_t>(other)) {}
    // Leaves the other list empty and in place again, so that its destructor does not free the
    // memory that has moved here.
    IndexList(IndexList&& other) noexcept : items_(std::exchange(other.items_, {})) {}
    // Takes its argument by value: the copy is complete before the swap, and the old memory goes
    // with the argument. That also covers assigning a list to itself.
    IndexList& operator=(IndexList other) noexcept {
        std::swap(items_, other.items_);
        return *this;
    }
    ~IndexList() {
        if (!isInPlace()) delete[] items_.elsewhere;
    }

    uint32_t* data() { return isInPlace() ? items_.inPlace : items_.elsewhere; }
    const uint32_t* data() const { return isInPlace() ? items_.inPlace : items_.elsewhere; }
    uint32_t size() const { return items_.size; }
    bool empty() const { return size() == 0; }
    uint32_t* begin() { return data(); }
    uint32_t* end() { return data() + size(); }
    const uint32_t* begin() const { return data(); }
    const uint32_t* end() const { return data() + size(); }
    uint32_t& operator[](size_t position) { return data()[position]; }
    uint32_t operator[](size_t position) const { return data()[position]; }
    uint32_t& front() { return *begin(); }
    uint32_t& back() { return end()[-1]; }
    uint32_t front() const { return *begin(); }
    uint32_t back() const { return end()[-1]; }
    operator std::span<const uint32_t>() const { return {data(), size()}; }

    void clear() { items_.size = 0; }
    /// Changes the number of entries; new ones are 0.
    void resize(size_t size);
    void push_back(uint32_t index) {
        resize(size() + size_t{1});
        back() = index;
    }
    // `position` may be at most the old size. Inserting 6 at 1 into 5, 7, 9 appends it, then turns
    // 7, 9, 6 into 6, 7, 9.
    void insert(size_t position, uint32_t index) {
        push_back(index);
        std::rotate(begin() + position, end() - 1, end());
    }

    bool operator==(const IndexList& other) const { return std::ranges::equal(*this, other); }

private:
    static constexpr uint32_t few = 4;
    struct Items {
        uint32_t size = 0, capacity = few;
        // `capacity` tells which member counts: 4 means `inPlace`. Memory on the heap has room for
        // at least 8, so the two cannot be confused.
        union {
            uint32_t inPlace[few] = {};
            uint32_t* elsewhere;
        };
    };
    bool isInPlace() const { return items_.capacity == few; }

    Items items_;
};

inline void IndexList::resize(size_t size) {
    if (size > items_.capacity) {
        const size_t capacity = std::max<size_t>(size, 2 * size_t{items_.capacity});
        auto* moved = new uint32_t[capacity];
        // The entries are copied before `elsewhere` is written, since that lies over the first
        // entries in place.
        std::ranges::copy(*this, moved);
        if (!isInPlace()) delete[] items_.elsewhere;
        items_.elsewhere = moved;
        items_.capacity = static_cast<uint32_t>(capacity);
    }
    // Shrinking leaves old numbers behind the end, so growing within the capacity has to fill with
    // 0 too.
    if (size > this->size()) std::fill(end(), data() + size, 0);
    items_.size = static_cast<uint32_t>(size);
}
