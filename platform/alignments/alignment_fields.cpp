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
