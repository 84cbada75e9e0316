// Long lists of large records: each edit changes one of them, and asks something about all.
#pragma once

#include "platform/common/findings.h"
#include "roadway/common/revision.h"

#include <algorithm>
#include <functional>
#include <iterator>
#include <memory>
#include <ranges>
#include <utility>
#include <vector>

/// A list that knows what its records come to together. Records stay in place in memory while others come and go.
///
/// The list lies in parts of a few dozen records. Each part keeps the `Sum` of these until somebody takes one of them
/// to write to it, by `edit`: so an edit costs a look at a few records, however many there are. Whoever has taken a
/// record may go on writing to it until `release` is called; till then nothing is kept of its part.
///
/// A `Sum` begins empty, and `add` takes in a record. `isLasting` says whether it is still true, as far as it follows
/// from anything but the records. `sources` stands for the objects that the records have to follow: it is another
/// number as soon as one of these has changed, and 0 while one is being changed.
template <class T, class Sum> class SummedList {
    struct Part {
        size_t end = 0;                        // the place behind it
        mutable bool isTaken = true;           // somebody may be writing to its records
        mutable std::unique_ptr<Sum> sum = {}; // null: not known
        mutable Findings findings = {};        // empty while it is taken
        mutable uint64_t knownSources = 0;     // see `placesWithNews`
    };
    static constexpr size_t most = 64; // records of a part

    class Iterator {
    public:
        using iterator_category = std::forward_iterator_tag;
        using difference_type = ptrdiff_t;
        using value_type = T;
        using pointer = const T*;
        using reference = const T&;

        Iterator() = default;
        Iterator(const SummedList& list, size_t place) : list_(&list), place_(place) {}
        const T& operator*() const { return (*list_)[place_]; }
        const T* operator->() const { return &**this; }
        Iterator& operator++() { return ++place_, *this; }
        Iterator operator++(int) { return {*list_, place_++}; }
        ptrdiff_t operator-(const Iterator& other) const { return static_cast<ptrdiff_t>(place_ - other.place_); }
        bool operator==(const Iterator&) const = default;

    private:
        const SummedList* list_ = nullptr;
        size_t place_ = 0;
    };

public:
    using value_type = T;
    using const_iterator = Iterator;

    size_t size() const { return records_.size(); }
    bool empty() const { return records_.empty(); }
    const T& operator[](size_t place) const { return *records_[place]; }
    const T& front() const { return (*this)[0]; }
    const T& back() const { return (*this)[size() - 1]; }
    Iterator begin() const { return {*this, 0}; }
    Iterator end() const { return {*this, size()}; }

    /// Takes a record to write to it.
    T& edit(size_t place) {
        take(parts_[partOf(place)]);
        return *records_[place];
    }
    /// Takes all records, one by one as a loop comes to them.
    auto editAll() {
        return std::views::iota(size_t{0}, size()) |
               std::views::transform([this](size_t place) -> T& { return edit(place); });
    }

    /// Makes a record before the one with this place, or as the last one.
    template <class... Arguments> T& emplace(size_t place, Arguments&&... arguments) {
        records_.insert(records_.begin() + place, std::make_unique<T>(std::forward<Arguments>(arguments)...));
        if (parts_.empty()) parts_.emplace_back();
        const size_t part = std::min(partOf(place), parts_.size() - 1);
        moveEnds(part, 1);
        const size_t start = startOf(part), end = parts_[part].end;
        if (end - start > most) // a list that grows at its end has full parts
            parts_.insert(parts_.begin() + part, Part{.end = place + 1 == end ? place : start + most / 2});
        return *records_[place];
    }
    template <class... Arguments> T& emplace_back(Arguments&&... arguments) {
        return emplace(size(), std::forward<Arguments>(arguments)...);
    }
    void push_back(T record) { emplace_back(std::move(record)); }
    void erase(size_t place) {
        const size_t part = partOf(place);
        records_.erase(records_.begin() + place);
        moveEnds(part, -1);
        if (parts_[part].end == startOf(part)) parts_.erase(parts_.begin() + part);
    }
    template <class Test> void eraseIf(Test test) {
        for (size_t place = size(); place-- > 0;)
            if (std::invoke(test, *records_[place])) erase(place);
    }
    void clear() { *this = SummedList(); }

    /// What the records of each part come to. It stays in place until the next question.
    std::vector<const Sum*> sums() const {
        std::vector<const Sum*> sums;
        for (size_t part = 0; part < parts_.size(); ++part)
            sums.push_back(&sumOf(part));
        return sums;
    }
    /// What a `Found` makes of the records of each part, `Found(records)`. It is kept like the sums, so it follows from
    /// the records alone. In place of a sum it serves questions that cost more, or less, than a look at all references.
    template <class Found> auto findings() const {
        return std::views::iota(size_t{0}, parts_.size()) |
               std::views::transform([this](size_t part) -> const Found& { return findingOf<Found>(part); });
    }
    /// Whether the sum of any part says yes.
    template <class Question> bool any(Question question) const { return std::ranges::any_of(sums(), question); }
    /// The places of all records that a question may concern: those of parts whose sum says yes, and those to which
    /// somebody may be writing.
    template <class Question> std::vector<uint32_t> placesWhere(Question question) const {
        return placesOf([&](size_t part) { return std::invoke(question, sumOf(part)); });
    }
    /// The same with what a `Found` makes of each part.
    template <class Found, class Question> std::vector<uint32_t> placesWhereFound(Question question) const {
        return placesOf([&](size_t part) { return std::invoke(question, findingOf<Found>(part)); });
    }
    /// The places of all records that may have to follow something: since the last call somebody has taken one of their
    /// part, or a source has changed. `others` stands for sources that the sums do not know.
    std::vector<uint32_t> placesWithNews(uint64_t others) const {
        return placesOf([&](size_t part) {
            const uint64_t own = sumOf(part).sources(), now = own && others ? combinedRevision(own, others) : 0;
            return now == 0 || now != std::exchange(parts_[part].knownSources, now);
        });
    }

    /// Edits all records to which somebody may be writing, and some beside them.
    template <class Edit> void editTaken(Edit edit) {
        for (size_t part = 0; part < parts_.size(); ++part)
            for (size_t place = startOf(part); place < parts_[part].end && parts_[part].isTaken; ++place)
                std::invoke(edit, *records_[place]);
    }
    /// Says that nobody writes any more to records that he has taken. Calls a function for each of them.
    template <class Release> void release(Release ofRecord) const {
        for (size_t part = 0; part < parts_.size(); ++part) {
            if (!std::exchange(parts_[part].isTaken, false)) continue;
            parts_[part].sum.reset();
            parts_[part].findings.forget();
            for (size_t place = startOf(part); place < parts_[part].end; ++place)
                std::invoke(ofRecord, (*this)[place]);
        }
    }

private:
    size_t partOf(size_t place) const {
        return std::ranges::upper_bound(parts_, place, {}, &Part::end) - parts_.begin();
    }
    size_t startOf(size_t part) const { return part == 0 ? 0 : parts_[part - 1].end; }
    static void take(Part& part) {
        part.isTaken = true;
        part.knownSources = 0;
    }
    /// Follows a record that has come into a part, or has gone.
    void moveEnds(size_t part, ptrdiff_t by) {
        take(parts_[part]);
        for (; part < parts_.size(); ++part)
            parts_[part].end += by;
    }
    const Sum& sumOf(size_t part) const {
        const auto& [end, isTaken, sum, findings, sources] = parts_[part];
        if (sum && !isTaken && sum->isLasting()) return *sum;
        sum = std::make_unique<Sum>();
        for (size_t place = startOf(part); place < end; ++place)
            sum->add((*this)[place]);
        return *sum;
    }
    template <class Found> const Found& findingOf(size_t part) const {
        if (parts_[part].isTaken) parts_[part].findings.forget();
        const const_iterator first(*this, startOf(part)), last(*this, parts_[part].end);
        return parts_[part].findings.template get<Found>(std::ranges::subrange(first, last));
    }
    template <class Test> std::vector<uint32_t> placesOf(Test isWanted) const {
        std::vector<uint32_t> places;
        for (size_t part = 0; part < parts_.size(); ++part)
            if (parts_[part].isTaken || isWanted(part))
                for (size_t place = startOf(part); place < parts_[part].end; ++place)
                    places.push_back(static_cast<uint32_t>(place));
        return places;
    }

    std::vector<std::unique_ptr<T>> records_;
    std::vector<Part> parts_;
};
