// What an entity drew under each marker, a table for each view.
#pragma once

#include "platform/framework/entity.h"

#include <algorithm>
#include <deque>
#include <map>
#include <utility>

/// Records of what was drawn under markers. Numbers rise over all views and never repeat before `clear`. Each class
/// begins at a number of its own, so that a marker tells what drew it; all stay below 2^31.
///
/// A piece whose records can tell it from others (`isSamePiece`) keeps its marker when its view is drawn again: a user
/// may drag it meanwhile. The search for it makes that fit for some hundred pieces, not for thousands.
template <class Record> class MarkerTables {
public:
    /// Makes empty tables; the first marker is start + 1.
    explicit MarkerTables(int64_t start) : start_(start), last_(start) {}

    /// The records of one view, by rising markers.
    using Table = std::deque<std::pair<int64_t, Record>>;

    int64_t add(int64_t viewKey, Record record) {
        Table& records = tables_[viewKey];
        const int64_t marker = markerOf(viewKey, records, record);
        if (records.empty() || records.back().first < marker) // as nearly always
            records.emplace_back(marker, std::move(record));
        else
            records.emplace(std::ranges::upper_bound(records, marker, {}, &Table::value_type::first), marker,
                            std::move(record));
        return marker;
    }
    /// The record of a marker, from any view; null when absent.
    const Record* find(int64_t marker) const {
        for (const auto& [view, records] : tables_)
            if (const Record* found = findIn(records, marker)) return found;
        return nullptr;
    }
    /// The view for which the marker was drawn; noViewKey when absent.
    int64_t viewOf(int64_t marker) const {
        for (const auto& [view, records] : tables_)
            if (findIn(records, marker)) return view;
        return noViewKey;
    }
    /// The records of a view; null when nothing is recorded for it.
    const Table* table(int64_t viewKey) const {
        const auto found = tables_.find(viewKey);
        return found == tables_.end() ? nullptr : &found->second;
    }
    /// Lets `revise` change each record, and drops those for which it answers false.
    template <class Revise> void revise(Revise revise) {
        for (auto& [view, records] : tables_)
            std::erase_if(records, [&](auto& entry) { return !revise(entry.second); });
    }
    void drop(int64_t viewKey) { tables_.erase(viewKey); }
    void clear() {
        tables_.clear();
        held_.clear();
        last_ = start_;
    }

private:
    /// The marker that the piece has had in the view, else a new one.
    int64_t markerOf(int64_t viewKey, const Table& drawn, const Record& record) {
        if constexpr (requires { record.isSamePiece(record); }) {
            Table& held = held_[viewKey];
            for (const auto& [marker, known] : held)
                if (record.isSamePiece(known) && !findIn(drawn, marker)) return marker;
            held.emplace_back(last_ + 1, record);
        }
        return ++last_;
    }
    static const Record* findIn(const Table& records, int64_t marker) {
        const auto found = std::ranges::lower_bound(records, marker, {}, &Table::value_type::first);
        return found != records.end() && found->first == marker ? &found->second : nullptr;
    }

    int64_t start_, last_;
    std::map<int64_t, Table> tables_, held_; // what is drawn, and all that was
};
