// How drawings keep the geometry of alignments.
#include "platform/alignments/alignment_path.h"
#include "platform/host/db/field_list.h"

void AlignmentElement::fields(FieldList& file) {
    for (double* value : {&length, &startCurvature, &endCurvature, &corner, &parallel})
        file.value(*value);
    file.valueSince(1220, isAtCorner, false);
}

void AlignmentPath::fields(FieldList& file) {
    file.value(start);
    file.value(direction);
    file.value(startStation);
    file.list(elements);
    bool wasReversed = false; // drawings have room for these two, which nobody needs
    uint64_t drawnAs = 0;
    file.valueSince(1220, wasReversed, false);
    file.valueSince(1220, drawnAs, uint64_t{0});
}

void CrossSlopes::fields(FieldList& file) {
    for (double* value : {&insideShoulder, &insideLane, &outsideLane, &outsideShoulder})
        file.value(*value);
}

void CriticalStation::fields(FieldList& file) {
    file.value(station);
    file.value(kind);
    file.value(left);
    file.value(right);
}

void Superelevation::fields(FieldList& file) {
    file.list(stations);
    file.valueAs<int32_t>(mode);
    file.value(road);
    file.value(shape);
}
