#include "platform/alignments/offset_alignment.h"

#include "platform/alignments/alignment.h"
#include "platform/attributes/attribute_ids.h"
#include "platform/host/db/database.h"
#include "platform/settings/layers.h"
#include "platform/settings/name_templates.h"

#include <algorithm>
#include <cmath>

void ParentRange::follow(double parentStart, double parentEnd) {
    if (fromParentStart) start = parentStart;
    if (toParentEnd) end = parentEnd;
}

bool ParentRange::covers(double station) const {
    constexpr double slack = 0.0001;
    return (fromParentStart || station >= start - slack) && (toParentEnd || station <= end + slack);
}

void ParentRange::fields(FieldList& file) {
    file.value(start);
    file.value(end);
    file.value(fromParentStart);
    file.value(toParentEnd);
}

std::optional<AlignmentPath> OffsetAlignmentData::pathBeside(const AlignmentCurve& road) const {
    // The edge of a closed road is as long as the road when it runs past the place where that begins.
    const bool isWhole = road.isClosed() && (range.start < road.startStation() || range.end > road.endStation());
    if (isWhole) return road.parallel(road.startStation(), road.endStation(), offset);
    double from = range.start, to = range.end;
    for (const AlignmentCorner& corner : road.corners()) {
        if (corner.station <= from || corner.station >= to) continue;
        // Inside a corner nothing lies beside the last metres of both legs. An edge that reaches no further than these
        // ends at the corner.
        const double bare = std::min(-offset * std::tan(corner.turn / 2), std::abs(offset));
        if (corner.station - from < bare) from = corner.station;
        if (to - corner.station < bare) to = corner.station;
    }
    return road.parallel(from, to, offset);
}

void OffsetAlignmentData::fields(FieldList& file) {
    file.softPointer(parent);
    file.value(offset);
    file.value(range);
}

CxDbObjectId addWithLook(std::unique_ptr<LandEntity> line, const EdgeLook& look, CxDbDatabase* drawing,
                         uint32_t labelSet) {
    auto added = drawing->add(std::move(line));
    if (!added) return {};
    added->setName(expandToFreeName(look.name, *added, added->isA(), drawing));
    if (!look.layer.empty()) added->setLayer(provideLayer(layerNameFor(look.layer, added->name()), drawing));
    if (!look.container.isNull()) added->setContainerId(look.container);
    if (!look.style.isNull()) added->setStyleId(look.style);
    if (!look.labelSet.isNull()) setValue(*added, labelSet, look.labelSet);
    added->setDatabaseDefaults(drawing);
    return added->objectId();
}

CxDbObjectId addToDrawing(std::unique_ptr<RvcDbAlignment> line, const EdgeLook& look, CxDbDatabase* drawing) {
    return addWithLook(std::move(line), look, drawing, attr::alignmentLabelSet);
}

CxDbObjectId createOffsetAlignment(const RvcOffsetAlignmentCreationData& wanted, CxDbDatabase* drawing) {
    auto edge = std::make_unique<RvcDbAlignment>();
    if (edge->setOffsetData(wanted.offset)) return {};
    return addToDrawing(std::move(edge), wanted, drawing ? drawing : wanted.offset.parent.database());
}
