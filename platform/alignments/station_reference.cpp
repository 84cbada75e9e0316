#include "platform/alignments/station_reference.h"

#include "platform/alignments/alignment.h"

void RvcHAGeometryLocation::fields(FieldList& file) {
    const Guid key; // drawings have room for one
    file.value(station_);
    file.value(key);
    file.softPointer(alignment_);
    if (file.kind() == FilerKind::file) fileElement(file);
}

/// Files where the station lies on its element, as drawings have it. Without an alignment there are no elements.
void RvcHAGeometryLocation::fileElement(FieldList& file) const {
    uint32_t count = 0, element = 0;
    double share = 0;
    CxGePoint3d point;
    if (const auto alignment = open<RvcDbAlignment>(file.reading() ? CxDbObjectId() : alignment_, Access::read))
        if (const auto place = alignment->placeAt(station_, true)) {
            count = static_cast<uint32_t>(alignment->path().elements.size());
            element = static_cast<uint32_t>(place->element);
            share = place->parameter;
            point = *alignment->pointAt(station_);
        }
    file.value(count);
    file.value(element);
    file.value(share);
    file.value(point);
}
