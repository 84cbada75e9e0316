// What an entity drew under each marker, a table for each view.
#pragma once

#include "platform/framework/entity.h"

#include <map>
#include <utility>

/// Numbers rise over all views and never repeat before `clear`. Each class begins at a number of its own, so that a
/// marker tells what drew it; all stay below 2^31.
template <class Record> class MarkerTables {
public:
    /// The first marker is start + 1.
    explicit MarkerTables(int64_t start) : start_(start), last_(start) {}

    int64_t add(int64_t viewKey, Record record) {
        auto& records = tables_[viewKey];
        records.emplace_hint(records.end(), ++last_, std::move(record));
        return last_;
    }
    /// Null when absent.
    const Record* find(int64_t marker) const {
        for (const auto& [view, records] : tables_)
            if (const auto found = records.find(marker); found != records.end()) return &found->second;
        return nullptr;
    }
    /// noViewKey when absent.
    int64_t viewOf(int64_t marker) const {
        for (const auto& [view, records] : tables_)
            if (records.contains(marker)) return view;
        return noViewKey;
    }
    /// Null when nothing is recorded for the view.
    const std::map<int64_t, Record>* table(int64_t viewKey) const {
        const auto found = tables_.find(viewKey);
        return found == tables_.end() ? nullptr : &found->second;
    }
    /// Only what is recorded for the view, or for the lowest one when that has nothing.
    const Record* findInView(int64_t viewKey, int64_t marker) const {
        const auto* records = table(viewKey);
        if (!records && !tables_.empty()) records = &tables_.begin()->second;
        const auto found = records ? records->find(marker) : decltype(records->end())();
        return records && found != records->end() ? &found->second : nullptr;
    }
    void drop(int64_t viewKey) { tables_.erase(viewKey); }
    void clear() {
        tables_.clear();
        last_ = start_;
    }

private:
    int64_t start_, last_;
    std::map<int64_t, std::map<int64_t, Record>> tables_;
};
