// Which pieces of an object the user has picked.
#pragma once

#include "platform/host/db/object_id.h"
#include "platform/host/rx/object.h"

#include <cstdint>
#include <map>
#include <set>

/// The selected graphics markers of each object. The host's system registry has one from the start.
class RvcSubEntServices : public CxRxObject {
public:
    /// The selected markers of the object. Null when nothing is selected; `create` makes an empty selection then.
    std::set<int64_t>* selection(CxDbObjectId object, bool create);
    /// Ends a query of the object's grips: a selection that nobody filled goes.
    void endGripQuery(CxDbObjectId object);
    void dropSelection(CxDbObjectId object);

private:
    std::map<CxDbObjectId, std::set<int64_t>> selections_;
};
