// Alignments that stay open while others work with them.
#pragma once

#include "platform/host/db/object.h"

#include <set>
#include <vector>

/// Keeps alignments open for read while it lives; scopes nest. Ids that do not open are passed over.
class AlignmentScope {
public:
    explicit AlignmentScope(const std::set<CxDbObjectId>& alignments);

private:
    std::vector<Opened<CxDbObject>> open_;
};
