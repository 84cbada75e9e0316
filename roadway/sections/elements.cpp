/*
 * Files the points, links and shapes of a cross-section and holds their less simple operations.
 * Each kind files the common codes and flags first and its own values after them. The version
 * checks follow the layout of older drawings, so the order of the calls must not change.
 */
#include "roadway/sections/elements.h"

#include "platform/geometry/fuzzy.h"
#include "platform/host/db/field_list.h"

void RvcSubassemblyElementData::fields(FieldList& file) {
    codes.fields(file);
    if (file.version() >= 216) file.value(flags);
}

void RvcSubassemblyPointData::transformBy(const CxGeMatrix3d& matrix, double elevationOffset) {
    setLocation(matrix * position());
    z += elevationOffset;
}

// Closeness does not carry over from one pair to the next: a may equal b and b equal c while a
// differs from c. This makes it unfit for hashing or sorting.
bool RvcSubassemblyPointData::operator==(const RvcSubassemblyPointData& other) const {
    if (this == &other) return true;
    const double tolerance = CxGeContext::gTol.equalPoint;
    return RvcGeUtils::fuzzyEqual(x, other.x, tolerance) && RvcGeUtils::fuzzyEqual(y, other.y, tolerance) &&
           RvcGeUtils::fuzzyEqual(z, other.z, tolerance) && RvcSubassemblyElementData::operator==(other);
}

void RvcSubassemblyPointData::fields(FieldList& file, CxGeVector3d& normal) {
    RvcSubassemblyElementData::fields(file);
    file.value(x);
    file.value(y);
    file.value(z);
    if (file.version() < 811) file.value(normal);
}

void RvcSubassemblyLinkData::fields(FieldList& file) {
    RvcSubassemblyElementData::fields(file);
    if (file.version() < 811) {
        // Older drawings hold this option as a value of its own, which on reading overrides the
        // bit in `flags`.
        bool option = isLinkOption();
        file.value(option);
        if (file.reading()) setLinkOption(option);
    }
    if (file.version() < 567) {
        // Keeps the place of a number that the older layout has here; the value read is dropped.
        double unused = 0;
        file.value(unused);
    }
    file.list(pointIndices);
}

uint32_t RvcSubassemblyShapeData::addLinkToInnerList(uint32_t position, uint32_t link) {
    // With two holes, position 1 extends the second, position 2 begins a third and returns 1, and
    // position 3 returns `noIndex`.
    if (position > innerLinkLists.size()) return noIndex;
    if (position == innerLinkLists.size()) innerLinkLists.emplace_back();
    innerLinkLists[position].push_back(link);
    return innerLinkLists[position].size();
}

uint32_t RvcSubassemblyShapeData::addInnerList(std::span<const uint32_t> links) {
    if (links.empty()) return noIndex;
    innerLinkLists.emplace_back(links);
    return links.size();
}

void RvcSubassemblyShapeData::fields(FieldList& file) {
    RvcSubassemblyElementData::fields(file);
    file.list(linkIndices);
    if (file.version() >= 1002) {
        file.list(innerLinkLists);
    } else if (file.reading()) {
        // The older layout has no holes, so those the object had before reading must go.
        innerLinkLists.clear();
    }
}
