/*
 * Measures what two pieces share.
 */
#include "roadway/common/piece_reach.h"

#include "platform/host/db/field_list.h"

#include <algorithm>

double PieceReach::sharedWith(const PieceReach& now) const {
    if (isWhole && now.isWhole) return now.span.end - now.span.start;
    // Spans 10 to 50 and 40 to 90 share 50 - 40 = 10; separate ones give less than 0, hence the
    // limit.
    return std::max(0.0, std::min(span.end, now.span.end) - std::max(span.start, now.span.start));
}

void PieceReach::fields(FieldList& file) {
    file.value(span);
    file.value(isWhole);
}
