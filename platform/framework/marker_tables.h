// What an entity drew under each marker, a table for each view.
#pragma once

#include "platform/framework/entity.h"

#include <algorithm>
#include <deque>
#include <map>
#include <utility>

/// Records of what was drawn under markers. Numbers rise over all views and never repeat before `clear`. Each class
/// begins at a number of its own, so that a marker tells what drew it; all stay below 2^31.
template <class Record> class MarkerTables {
public:
    /// Makes empty tables; the first marker is start + 1.
    explicit MarkerTables(int64_t start) : start_(start), last_(start) {}

    /// The records of one view, by rising markers.
    using Table = std::deque<std::pair<int64_t, Record>>;

    int64_t add(int64_t viewKey, Record record) {
        tables_[viewKey].emplace_back(++last_, std::move(record));
        return last_;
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
    /// The record of a marker among those of the view, or of the lowest one when the view has nothing.
    const Record* findInView(int64_t viewKey, int64_t marker) const {
        const Table* records = table(viewKey);
        if (!records && !tables_.empty()) records = &tables_.begin()->second;
        return records ? findIn(*records, marker) : nullptr;
    }
    void drop(int64_t viewKey) { tables_.erase(viewKey); }
    void clear() {
        tables_.clear();
        last_ = start_;
    }

private:
    static const Record* findIn(const Table& records, int64_t marker) {
        const auto found = std::ranges::lower_bound(records, marker, {}, &Table::value_type::first);
        return found != records.end() && found->first == marker ? &found->second : nullptr;
    }

    int64_t start_, last_;
    std::map<int64_t, Table> tables_;
};
