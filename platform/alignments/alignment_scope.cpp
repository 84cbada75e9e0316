#include "platform/alignments/alignment_scope.h"

AlignmentScope::AlignmentScope(const std::set<CxDbObjectId>& alignments) {
    for (CxDbObjectId id : alignments)
        if (auto alignment = open<CxDbObject>(id, Access::read)) open_.push_back(std::move(alignment));
}
