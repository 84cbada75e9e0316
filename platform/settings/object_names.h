// The names that the objects of a drawing have, kept for all who ask: an answer costs the same however many there are.
#pragma once

#include "platform/host/db/changed_objects.h"

#include <set>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

/// The names of the objects of one class. Letter case does not count.
class ObjectNames {
public:
    /// The names of a class in a drawing, as they are now. They stay up to date until an object changes.
    static const ObjectNames& of(const CxRxClass* objects, CxDbDatabase& drawing);

    ObjectNames(const CxRxClass* objects, CxDbDatabase& drawing) : changes_(objects, drawing) {}

    /// The objects that have the name, in handle order.
    const std::set<CxDbObjectId>& having(std::string_view name) const;
    /// The first number from `from` on with which no object has the name "base (number)"; one object does not count.
    int64_t freeNumber(std::string_view base, int64_t from, CxDbObjectId except) const;

private:
    void update();
    void add(CxDbObjectId id, std::string name);
    void remove(CxDbObjectId id);

    ChangedObjects changes_;
    std::unordered_map<CxDbObjectId, std::string> names_; // in lower case, as all that follow
    std::unordered_map<std::string, std::set<CxDbObjectId>> objects_;
    std::unordered_map<std::string, std::vector<int64_t>> numbers_; // ascending, by what stands before the number
};
